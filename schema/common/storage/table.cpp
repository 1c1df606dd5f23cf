/*
 * Turns the facts of each type into a table of the child items that its objects have in storage.
 * The first call of Of builds all tables together, and their constructor fixes the order of
 * entries from which Find makes its first guess. Callers get them only as const, so the references
 * and entry pointers handed out stay valid.
 */
#include "schema/common/storage/table.h"

#include "platform/core/lasting.h"
#include "schema/common/any_handle.h"

#include <algorithm>
#include <unordered_map>

namespace sdb {

const TypeFacts* TypeNamed(std::string_view schemaName)
{
    static const auto& types = qor_ns::Lasting([] {
        std::unordered_map<std::string_view, const TypeFacts*> byName;
        for (const TypeFacts* type : AllTypes)
            byName[type->id->key] = type;
        return byName;
    });
    const auto found = types.find(schemaName);
    return found == types.end() ? nullptr : found->second;
}

std::optional<std::int64_t> SavedUID(const iDBObject& object)
{
    // Unset until GetUID succeeds, so it must be asked before the sign is tested.
    std::int64_t uid;
    return object.GetUID(uid) && uid >= 0 ? std::optional(uid) : std::nullopt;
}

const StorageTable& StorageTable::Of(const TypeFacts& type)
{
    static const auto& tables = qor_ns::Lasting([] {
        std::unordered_map<const TypeFacts*, StorageTable> made;
        for (const TypeFacts* each : AllTypes)
            made.try_emplace(each, *each);
        return made;
    });
    // Throws std::out_of_range for facts that aren't among AllTypes, since the key is their
    // address.
    return tables.at(&type);
}

// The initializers build on one another in the order in which the header declares the members:
// name, then isFoundByName, then comesBack.
StorageTable::StorageTable(const TypeFacts& facts)
    : type(facts), name(facts.Property("Name")), qualifier(name ? name->qualifier : nullptr),
      isFoundByName(name && name->isStored),
      comesBack(isFoundByName && type.section && type.saves == TypeFacts::Saves::All)
{
    using Form = Entry::Form;
    if (type.saves == TypeFacts::Saves::Nothing)
        return;
    if (type.hasShape)
        entries.push_back({Form::Shape, "-Geom", &qor_ns::SDBAIF::DBUID_Geometry});
    if (type.hasUID)
        entries.push_back({Form::UID, "-UID", nullptr});
    for (const PropertyFacts& property : type.properties) {
        // A name without an item still needs one when the object's item is named otherwise.
        if (property.hasItem || &property == name)
            entries.push_back({Form::Property, property.name, property.id, &property});
        if (property.hasItem && &property != name && type.section)
            linkValues.push_back(&property);
    }
    for (const ParentFacts& parent : type.parents) {
        // A link's relation is looked up among this type's own children, any other among those of
        // the parent's type. It must be there, as the result is dereferenced at once.
        const TypeFacts* const holder = parent.link ? &type : parent.type;
        const ChildFacts* const relation =
            holder ? &*std::ranges::find(holder->children, parent.relation, &ChildFacts::id) : nullptr;
        const Entry entry{parent.link ? Form::Links : Form::Parent,
                          parent.item ? parent.item : "",
                          parent.relation,
                          nullptr,
                          &parent,
                          relation};
        if (parent.item)
            entries.push_back(entry);
        // A copy, so pointers into this list mustn't be given to Find as the last entry.
        if (parent.isOwner)
            owners.push_back(entry);
    }
}

const StorageTable::Entry* StorageTable::Find(std::string_view item, const Entry* last) const
{
    // With the last one at index 2, the search runs from 3 to the end, then from 0 to 2. Without
    // one, the first search covers everything and the second nothing.
    const auto middle = entries.begin() + (last ? last - entries.data() + 1 : 0);
    if (const auto found = std::ranges::find(middle, entries.end(), item, &Entry::item); found != entries.end())
        return &*found;
    const auto found = std::ranges::find(entries.begin(), middle, item, &Entry::item);
    return found == middle ? nullptr : &*found;
}

const StorageTable::Entry* StorageTable::OwnerOfType(const TypeFacts& owner) const
{
    // An entry without a type accepts any owner, so the order of the list decides.
    const auto found = std::ranges::find_if(
        owners, [&](const Entry& entry) { return !entry.parent->type || entry.parent->type == &owner; });
    return found == owners.end() ? nullptr : &*found;
}

SYS_String StorageTable::NameOf(iDBObject& object) const
{
    if (name && name->get)
        return std::get<SYS_String>(name->get(AnyHandle(type, &object)));
    return StoredName(object);
}

} // namespace sdb
