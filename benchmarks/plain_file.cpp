/*
 * Writes the plain board as XML by copying sample items, and reads it back from items of the same
 * shape. Both directions reach the values through Item and Value, which search by the "name"
 * attribute. Load links the objects by name, so components and nets must be read before the pins
 * and attributes that refer to them.
 */
#include "benchmarks/plain_file.h"

#include <pugixml.hpp>
#include <stdexcept>

namespace {

pugi::xml_node Item(pugi::xml_node parent, const char* name)
{
    return parent.find_child_by_attribute("name", name);
}

// pugixml answers an empty handle where nothing is found, and such a handle reads as 0 or an empty
// string and ignores what is assigned to it.
pugi::xml_attribute Value(pugi::xml_node object, const char* name)
{
    return Item(object, name).attribute("value");
}

// Replaces the objects of a section by those of the table, each filled in like the first one.
template <class Table, class Fill> void WriteSection(pugi::xml_node section, const Table& table, Fill fill)
{
    // The first object is the pattern for each copy, so it is removed last. An empty table
    // therefore leaves an empty section.
    const pugi::xml_node sample = section.first_child();
    while (sample.next_sibling())
        section.remove_child(sample.next_sibling());
    for (const auto& object : table.objects) {
        const pugi::xml_node item = section.append_copy(sample);
        item.attribute("name") = object->name.c_str();
        Value(item, "-UID") = static_cast<long long>(object->uid);
        Value(item, "Name") = object->name.c_str();
        fill(item, *object);
    }
    section.remove_child(sample);
}

// The name comes from the item "Name", because the "name" attribute of a GoAttribute holds its
// owner as well.
template <class Table> auto* Add(Table& table, pugi::xml_node item)
{
    return table.Add({Value(item, "-UID").as_llong(), Value(item, "Name").value()});
}

} // namespace

PlainFileBoard::PlainFileBoard(const BoardPlan& plan) : PlainBoard(plan)
{
    // Attribute i belongs to component i, so the plan may not have more attributes than
    // components.
    for (std::size_t i = 0; i < plan.attributes.size(); ++i) {
        Attribute* const attribute = attributes.Add(plan.attributes[i]);
        attribute->value = BoardPlan::attributeValue;
        attribute->owner = components.objects[i].get();
    }
}

void PlainFileBoard::Save(const std::filesystem::path& path, const std::filesystem::path& sample) const
{
    pugi::xml_document document;
    document.load_file(sample.c_str());
    const pugi::xml_node root = document.first_child();
    const auto nothingElse = [](pugi::xml_node, const auto&) {};
    WriteSection(Item(root, "BeoComponent"), components, nothingElse);
    WriteSection(Item(root, "PhysicalNet"), nets, nothingElse);
    WriteSection(Item(root, "BeoPin"), pins, [](pugi::xml_node item, const Pin& pin) {
        Value(item, "ShortName") = pin.name.c_str();
        Value(item, "BeoComponent") = pin.component->name.c_str();
        Value(item, "BeoNet") = pin.net->name.c_str();
    });
    WriteSection(Item(root, "GoAttribute"), attributes, [&](pugi::xml_node item, const Attribute& attribute) {
        // The owner makes the name distinct: an attribute A of component U1 gets A, BeoComponent
        // and U1, joined by line breaks.
        item.attribute("name") = (attribute.name + "\nBeoComponent\n" + attribute.owner->name).c_str();
        Value(item, "Value") = attribute.value.c_str();
        Value(item, "Parent") = attribute.owner->name.c_str();
    });
    // The empty indent keeps each element on its own line without leading blanks, which matters
    // where the file is compared line by line.
    if (!document.save_file(path.c_str(), ""))
        throw std::runtime_error(path.string() + " can't be written");
}

void PlainFileBoard::Load(const std::filesystem::path& path)
{
    pugi::xml_document document;
    if (!document.load_file(path.c_str()))
        throw std::runtime_error(path.string() + " can't be read");
    const pugi::xml_node root = document.first_child();
    for (const pugi::xml_node item : Item(root, "BeoComponent"))
        Add(components, item);
    for (const pugi::xml_node item : Item(root, "PhysicalNet"))
        Add(nets, item);
    for (const pugi::xml_node item : Item(root, "BeoPin")) {
        Pin* const pin = Add(pins, item);
        // A pin that names a component not read before ends the loading with an exception from
        // at(). The same holds for its net.
        pin->component = components.byName.at(Value(item, "BeoComponent").value());
        pin->component->pins.push_back(pin);
        pin->net = nets.byName.at(Value(item, "BeoNet").value());
        pin->net->pins.push_back(pin);
    }
    for (const pugi::xml_node item : Item(root, "GoAttribute")) {
        Attribute* const attribute = Add(attributes, item);
        attribute->value = Value(item, "Value").value();
        attribute->owner = components.byName.at(Value(item, "Parent").value());
    }
}
