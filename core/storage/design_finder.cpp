/*
 * Pairs the items of a document with the objects of a design, and makes objects for references on
 * demand. SectionOf prepares a type when it is first asked for: objects keep the item that they
 * had if the document has it with the same UID, and Matching shares out the rest. Find then looks
 * among these pairs, tries substitutes and names, and creates an object if the caller allows it.
 * Matching and Find call each other for owners, so one lookup can prepare the sections of other
 * types. Assign records each new pair.
 */
#include "core/storage/design_finder.h"

#include "platform/core/storage_tree.h"
#include "platform/database/loader.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/value.h"

#include <algorithm>
#include <map>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

// Assigns the objects that belong to no item of a section to those items that have no object yet: by their paths, and
// what is left by UIDs.
class Matching {
public:
    Matching(const StorageTable& table, DesignFinder& finder) : m_table(table), m_finder(finder) {}

    // Goes from strong evidence to weak. Within one owner and name, equal UIDs come first, then
    // equal values, then whatever is free. UIDs across different paths come last, so they can't
    // take an object from an item on its own path.
    void Match(iStorageItem& section, const std::vector<iDBObject*>& objects)
    {
        std::map<std::pair<const iDBObject*, std::string>, Group> ofOnePath;
        Group others;
        ForChildren(section, [&](iStorageItem& item) {
            const auto told = OwnerIn(m_table, item);
            const iDBObject* const owner = told ? m_finder.Find(*told) : nullptr;
            if (owner || !told)
                ofOnePath[{owner, NameIn(m_table, item).c_str()}].items.push_back(&item);
            // Each item also joins the others, since its object may have moved to another path.
            // One whose owner isn't found has no other chance.
            others.items.push_back(&item);
        });
        for (iDBObject* object : objects)
            if (!HasLostOwner(m_table, *object))
                ofOnePath[{SavedOwnerOf(m_table, *object), NameInPath(m_table, *object).c_str()}].objects.push_back(
                    object);

        for (const auto& [path, group] : ofOnePath) {
            By(&Matching::UID, group);
            // With one item and one object, the sum is 2 and there is nothing to choose between,
            // so the costly comparison of values is skipped. Two items and one object make 3 and
            // need it.
            if (group.items.size() + group.objects.size() > 2)
                By(&Matching::SentValues, group);
            By(nullptr, group);
            // Objects on a path that no item has may still match by UID. Where the path has items,
            // surplus objects are left without one.
            if (group.items.empty())
                others.objects.insert(others.objects.end(), group.objects.begin(), group.objects.end());
        }
        By(&Matching::UID, others);
    }

private:
    struct Group {
        std::vector<iStorageItem*> items;
        std::vector<iDBObject*> objects;
    };
    // What tells an item or an object, whichever isn't null, from others.
    using Mark = std::optional<std::string> (Matching::*)(iStorageItem*, iDBObject*) const;

    // Gives the items of a group that are still free the free objects of the same mark, or else any.
    void By(Mark mark, const Group& group)
    {
        std::multimap<std::optional<std::string>, iDBObject*> objects;
        for (iDBObject* object : group.objects)
            if (m_finder.IsFree(*object))
                objects.emplace(mark ? (this->*mark)(nullptr, object) : "", object);
        // Without a mark, two sides must not count as equal. As no object is left under the empty
        // mark, items without one find nothing either. With no mark function, all share the same
        // text, so any object will do.
        objects.erase(std::nullopt);
        for (iStorageItem* item : group.items)
            if (!m_finder.Known(m_table.type, item->GetName()))
                if (const auto found = objects.find(mark ? (this->*mark)(item, nullptr) : ""); found != objects.end()) {
                    m_finder.Assign(m_table.type, *found->second, item->GetName());
                    // An object is given away once, so the next item with the same mark gets
                    // another one or none.
                    objects.erase(found);
                }
    }

    std::optional<std::string> UID(iStorageItem* item, iDBObject* object) const
    {
        // A deleted item has no mark here, so its UID can't claim an object.
        const auto uid = object ? SavedUID(*object) : IsDeleted(*item) ? std::nullopt : UIDIn(*item);
        return uid ? std::optional(std::to_string(*uid)) : std::nullopt;
    }

    // The shape and the properties that clients send, rounded as in storage. What an item doesn't tell is the default.
    std::optional<std::string> SentValues(iStorageItem* item, iDBObject* object) const
    {
        const AnyHandle handle(m_table.type, object);
        iStorageItem& rounded = *m_scratch.GetRoot();
        std::string values;
        for (const StorageTable::Entry& entry : m_table.entries) {
            const iStorageItem* const told = item ? item->GetChild(entry.item.data()) : nullptr;
            if (entry.form == StorageTable::Entry::Form::Shape) {
                SYSDB::External::cLoader::SaveGeometry(&rounded, handle);
                std::string shape;
                SDBAIF::ShapeFromText((told ? *told : rounded).GetStringAttribute("shape").c_str(), shape);
                values += shape;
            } else if (entry.property && entry.property != m_table.name && entry.property->code >= 0) {
                const auto value = told ? ReadValue(*told, "value", *entry.property) : std::nullopt;
                // Values from both sides are written to the scratch item and read back as text.
                // That way an exact value in the design equals the rounded one in the document.
                WriteValue(rounded, "value", *entry.property, value ? *value : handle.GetValue(*entry.property));
                values += rounded.ViewAttribute("value").value_or("");
            }
            // The separator keeps neighbours apart: "1" and "23" would otherwise look the same as
            // "12" and "3".
            values += '\0';
        }
        return values;
    }

    const StorageTable& m_table;
    DesignFinder& m_finder;
    const SCL::cStorageTree m_scratch;
};

} // namespace

DesignFinder::Section& DesignFinder::SectionOf(const TypeFacts& type)
{
    // The entry is made before it is filled, because the code below comes back here through Item,
    // Find and Assign. Such a call gets the unfinished section instead of starting over.
    const auto [entry, isNew] = m_sections.try_emplace(&type);
    Section& section = entry->second;
    if (!isNew)
        return section;
    // Has to be set before the loop, which looks up items through this very section.
    section.item = m_root ? m_root->GetChild(type.id->key) : nullptr;
    std::vector<iDBObject*> free;
    ForChildren(m_database, type.id, [&](iDBObject& object) {
        const SYS_String last = LastItem(object);
        iStorageItem* const item = Item(type, last);
        // The same item name with another UID, or with a UID on one side only, doesn't mean the
        // same object. The link is cut, and the object is matched afresh.
        const bool isOfOtherDesign = item && UIDIn(*item) != SavedUID(object);
        if (isOfOtherDesign)
            SetItemRead(object, "");
        else if (!last.empty())
            section.objects.Put(last, object);
        // An object whose item the document lacks is both known by that item and free to be given
        // another one.
        if (!item || isOfOtherDesign)
            free.push_back(&object);
    });
    // Runs after the loop, when all objects that keep their items are known, so free ones can't be
    // given an item that is already taken.
    if (section.item && !free.empty())
        Matching(StorageTable::Of(type), *this).Match(*section.item, free);
    return section;
}

bool DesignFinder::IsFree(const iDBObject& object)
{
    return !Item(StorageTable::Of(object).type, LastItem(object));
}

iStorageItem* DesignFinder::Item(const TypeFacts& type, const SYS_String& name)
{
    return ItemIn(SectionOf(type).item, name);
}

void DesignFinder::Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item)
{
    if (LastItemRead(object) == item)
        return;
    SetItemRead(object, item);
    SectionOf(type).objects.Put(item, object);
}

iDBObject* DesignFinder::Find(const TypeFacts& type, iStorageItem& item)
{
    iDBObject* const known = Known(type, item.GetName());
    // What is found by a substitute isn't recorded as a pair here, so a later call searches again
    // unless the caller assigns it.
    return known ? known : FindNameless(StorageTable::Of(type), item);
}

// A user may have named an object that clients send without a name.
iDBObject* DesignFinder::FindNameless(const StorageTable& table, iStorageItem& item)
{
    const char* const substitute = table.name->substitute;
    const iStorageItem* const told = substitute ? item.GetChild(substitute) : nullptr;
    const auto named = told ? OwnerIn(table, item) : std::nullopt;
    const iDBObject* const owner = named ? Find(*named) : nullptr;
    if (!owner)
        return nullptr;
    const DBUID* const relation = table.OwnerOfType(named->type)->id;
    const DBUID* const property = table.type.Property(substitute)->id;
    SYS_String text;
    // Searches only among the owner's children, and takes the first free one whose substitute
    // property has the text that the item tells.
    for (iDBObject* object = owner->GetChild(relation, 0); object; object = object->GetNextPeer(relation))
        if (object->GetProp(property, text) && text == told->GetStringAttribute("value") && IsFree(*object))
            return object;
    return nullptr;
}

// Not where the item's name tells of an owner that neither the document nor the design has.
bool DesignFinder::Makes(const StorageTable& table, iStorageItem& item)
{
    const auto owner = ItemPath(table, item.ViewName()).owner ? OwnerIn(table, item) : std::nullopt;
    if (!owner || owner->item.empty()) // without an item, an owner was there but could not be saved
        return true;
    iStorageItem* const ownerItem = Item(owner->type, owner->item);
    // This may itself create the owner, and its owners in turn, but only those that have an item
    // in the document. An owner that the document deletes is no obstacle.
    return (ownerItem && IsDeleted(*ownerItem)) || Find(*owner, ownerItem != nullptr);
}

iDBObject* DesignFinder::Find(const Reference& reference, bool make)
{
    const TypeFacts& type = reference.type;
    const StorageTable& table = StorageTable::Of(type);
    if (!table.isFoundByName || reference.item.empty())
        return nullptr;
    iStorageItem* const item = Item(type, reference.item);
    // The document comes first. Names in the design are tried only if the reference has neither an
    // item nor a known object, and then within the owner if the path tells one.
    iDBObject* object = item ? Find(type, *item) : Known(type, reference.item);
    if (!object && !item) {
        const auto told = ItemPath(table, reference.item).owner;
        if (!told)
            object = m_database.GetByName(type.id, reference.name.c_str());
        else if (const iDBObject* owner = Find(*told))
            object = owner->GetByName(table.OwnerOfType(told->type)->id, reference.name.c_str());
    }
    // The deletion is checked before Makes, since Makes can create owners, which would be left
    // behind for an object that isn't made.
    if (object || !make || (item && (IsDeleted(*item) || !Makes(table, *item))))
        return object;

    AnyHandle made(type, m_database.Create(type.id));
    made.Assign(*table.name, item ? NameIn(table, *item) : reference.name);
    // What it owns may tell of it by its UID before its own item is read.
    if (const auto uid = item ? UIDIn(*item) : std::nullopt; uid && !m_database.GetByUID(type.id, *uid))
        made.GetHandle()->SetUID(*uid);
    made.GetHandle()->SetMadeByHost(!item || !item->IsInherited());
    // Records the pair at once, so that the next reference to this item finds the new object
    // instead of making a second one.
    Assign(type, *made.GetHandle(), reference.item);
    return made.GetHandle();
}

} // namespace sdb
