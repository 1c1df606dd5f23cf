/*
 * Loads a design that is written down in text files, saves it again and compares the two item by
 * item. ReadFiles parses the files into a tree of Item, Write puts that into storage for the
 * design to load, and Read turns saved storage back into the same form, so that both sides can be
 * compared as text by Lines. What the files mark as not coming back is left out of that comparison
 * and goes through ThroughLoader instead, which loads and saves one object by itself.
 */
#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"
#include "schema/analysis/NetDiffPair.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/common/storage/loader.h"
#include "schema/common/storage/table.h"
#include "schema/general/GoAttribute.h"

#include <algorithm>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <set>
#include <sstream>

using namespace qor_ns;
using SCL::iStorageItem;

namespace {

// A line of the files in stored/, whose README explains them, with the lines indented under it.
struct Item {
    std::string name;
    std::map<std::string, std::string> attributes;
    bool isFinal = false;
    // False for a line that starts with "~ ". On a section it means that the design doesn't save
    // it again, on an item below an object that Lines leaves it out.
    bool comesBack = true;
    // Set by " ..." after the name: the file shows only some of the children, and ExpectSameObject
    // ignores saved ones that it doesn't list.
    bool isExcerpt = false;
    std::vector<Item> children;

    // Gives the first child of that name, or null. The pointer holds until the children change.
    const Item* Child(const std::string& childName) const
    {
        const auto child = std::ranges::find(children, childName, &Item::name);
        return child == children.end() ? nullptr : &*child;
    }
};

std::string Trimmed(std::string text)
{
    // In a text of blanks alone the search gives npos, and npos + 1 is 0, so everything is erased.
    text.erase(text.find_last_not_of(' ') + 1);
    return text.erase(0, text.find_first_not_of(' '));
}

// Turns "Width = 5 | type = int | final" into the name Width with the attributes value 5 and type
// int, and marks it final. The first field gives the name, and what follows its equals sign is
// stored as "value".
Item ItemOfLine(const std::string& line)
{
    Item item;
    std::istringstream fields(line);
    bool isFirst = true;
    for (std::string field; std::getline(fields, field, '|'); isFirst = false) {
        const auto equals = field.find('=');
        const std::string key = Trimmed(field.substr(0, equals));
        if (isFirst)
            item.name = key;
        if (equals != field.npos)
            item.attributes[isFirst ? "value" : key] = Trimmed(field.substr(equals + 1));
        else if (key == "final")
            item.isFinal = true;
    }
    // Both marks are cut off the name, so that "~ Net ..." is looked up and compared as "Net".
    item.comesBack = !item.name.starts_with("~ ");
    if (!item.comesBack)
        item.name.erase(0, 2);
    item.isExcerpt = item.name.ends_with(" ...");
    if (item.isExcerpt)
        item.name.resize(item.name.size() - 4);
    return item;
}

Item ReadFiles()
{
    Item root;
    for (const auto& entry : std::filesystem::directory_iterator(STORED_DESIGN)) {
        if (entry.path().extension() != ".txt")
            continue;
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);) {
            if (line.empty() || line[0] == '#')
                continue;
            // Starts from the root for every line, since adding to a list may move the items that
            // a kept pointer refers to. Two blanks make a level, and each level leads into the
            // latest item there, so a line may be at most one level deeper than the one before it.
            Item* parent = &root;
            for (auto depth = line.find_first_not_of(' ') / 2; depth > 0; --depth)
                parent = &parent->children.back();
            parent->children.push_back(ItemOfLine(line));
        }
    }
    // The order in which a directory lists its files is unspecified.
    std::ranges::sort(root.children, {}, &Item::name);
    return root;
}

void Write(const Item& item, iStorageItem* stored)
{
    for (const auto& [name, text] : item.attributes)
        stored->SetStringAttribute(name.c_str(), text.c_str());
    for (const Item& child : item.children)
        Write(child, stored->GetChild(child.name.c_str(), true));
    stored->SetFinal(item.isFinal);
}

// Leaves out what only tells objects of one name apart, and the attributes of lists of links.
Item Read(iStorageItem* stored)
{
    Item item;
    item.name = stored->GetName().substr(0, stored->GetName().find('\n'));
    item.isFinal = stored->IsFinal();
    // Attributes other than these six are not compared.
    for (const char* name : {"value", "type", "end", "LayerId", "shape", "deleted"})
        if (stored->HasAttribute(name))
            item.attributes[name] = stored->GetStringAttribute(name).c_str();
    iStorageItem* child;
    for (SCL::tHandle<void> cursor; stored->GetNextChild(cursor, &child);)
        item.children.push_back(Read(child));
    return item;
}

std::string Lines(const Item& item, const std::string& indent = "")
{
    std::string lines = indent + item.name;
    for (const auto& [name, text] : item.attributes)
        lines += " | " + name + " = " + text;
    lines += item.isFinal ? " | final\n" : "\n";
    for (const Item& child : item.children)
        if (child.comesBack)
            lines += Lines(child, indent + "  ");
    return lines;
}

void ExpectSameObject(const Item& given, Item saved)
{
    // Drops surplus children of the object itself. Further down, everything must agree. The saved
    // item is a copy, so this doesn't touch the caller's.
    if (given.isExcerpt)
        std::erase_if(saved.children, [&](const Item& item) { return !given.Child(item.name); });
    EXPECT_EQ(Lines(given), Lines(saved));
}

// Sections and objects may stand in any order.
std::set<std::string> Objects(const Item& root)
{
    // What Read returns has comesBack set throughout, so a section that is marked as not coming
    // back but is saved all the same shows up as a difference.
    std::set<std::string> objects;
    for (const Item& section : root.children)
        for (const Item& object : section.children)
            if (section.comesBack)
                objects.insert(section.name + ": " + object.name);
    return objects;
}

class StoredDesign : public testing::Test {
protected:
    void SetUp() override
    {
        design.SetGeomStackup("Main", 8);
        const SCL::cStorageTree tree;
        Write(given, tree.GetRoot());
        design.Load(tree.GetRoot());
    }

    // The item that a new object saves once it has read this one.
    Item ThroughLoader(const sdb::TypeFacts& type, const Item& item)
    {
        const SCL::cStorageTree loaded, saved;
        // The item's attributes and children go onto the root itself, because the loader reads an
        // object from the item it is given.
        Write(item, loaded.GetRoot());
        iStorageItem* const savedItem = saved.GetRoot()->GetChild(item.name.c_str(), true);
        const std::unique_ptr<sdb::Handle> object(type.makeHandle());
        object->Create(&design);
        sdb::StorageLoader loader(&design, type);
        loader.LoadProperties(*object, loaded.GetRoot());
        loader.SaveProperties(*object, savedItem, false);
        return Read(savedItem);
    }

    const Item given = ReadFiles();
    DVQ_Database design{SDBAIF::CreateDatabase().get()};
};

} // namespace

TEST_F(StoredDesign, IsSavedAsItWasLoaded)
{
    const SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    const Item saved = Read(tree.GetRoot());

    std::vector<std::string> onlyInOne;
    std::ranges::set_symmetric_difference(Objects(given), Objects(saved), std::back_inserter(onlyInOne));
    // Must stop the test on a difference, as the loop below dereferences what it finds by name in
    // the given files.
    ASSERT_EQ(std::vector<std::string>(), onlyInOne);

    for (const Item& section : saved.children) {
        SCOPED_TRACE(section.name);
        for (const Item& object : section.children)
            ExpectSameObject(*given.Child(section.name)->Child(object.name), object);
    }
}

TEST_F(StoredDesign, EmptiesTheRuleOfAnAttributeThatHasMovedToAnotherOwner)
{
    const SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    DVQ_GoAttribute attribute;
    attribute.GetByName(&design, "Reviewed");
    DVQ_BeoNet net;
    net.GetByName(&design, "CLK");
    net.IncludeGoAttribute(attribute);
    // Saves into the same tree, over the full save. The old rule's item would stay there with its
    // value if the modified save didn't write an empty one.
    design.Save(tree.GetRoot(), true);

    const Item attributes = Read(tree.GetRoot()->GetChild("GoAttribute"));
    const Item* const saved = attributes.Child("Reviewed");
    ASSERT_TRUE(saved && saved->Child("GoHazardRule"));
    EXPECT_EQ("", saved->Child("GoHazardRule")->attributes.at("value"));
    EXPECT_EQ("CLK", saved->Child("Parent")->attributes.at("value"));
}

TEST_F(StoredDesign, HasEveryType)
{
    for (const sdb::TypeFacts* type : sdb::AllTypes)
        EXPECT_TRUE(given.Child(type->id->key)) << type->name;
}

TEST_F(StoredDesign, GivesTheParentsThatAreReadButNeverWritten)
{
    DVQ_BeoComponent component;
    component.GetByName(&design, "U1");
    DVQ_NetDiffPair pair;
    ASSERT_TRUE(component.GetNonSeriesCause(&pair));
    EXPECT_EQ("USB", pair.GetName());

    DVQ_BeoNet net;
    ASSERT_TRUE(pair.GetChildNet(&net, 1));
    EXPECT_EQ("CLK", net.GetName());
}

TEST_F(StoredDesign, KeepsTheItemsOfTypesThatOnlyTheirLoadersRead)
{
    for (const Item& section : given.children) {
        if (section.comesBack)
            continue;
        SCOPED_TRACE(section.name);
        const sdb::TypeFacts* const type = sdb::TypeNamed(section.name);
        ASSERT_TRUE(type);
        // Has to come before ThroughLoader, which creates an object of this type in the same
        // design.
        if (type->saves == sdb::TypeFacts::Saves::OnlyInFull) {
            EXPECT_FALSE(design.GetObject()->GetChild(type->id, 0)) << "was read back";
        }
        for (const Item& object : section.children)
            ExpectSameObject(object, ThroughLoader(*type, object));
    }
}
