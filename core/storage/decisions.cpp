#include "core/storage/decisions.h"

#include "core/database.h"
#include "core/storage/object_item.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/reader.h"
#include "schema/common/storage/relations.h"

#include <algorithm>

using namespace qor_ns;

namespace sdb {

using Entry = StorageTable::Entry;

bool IsReference(const iStorageItem& item)
{
    return item.GetIntAttribute("sent") || item.GetIntAttribute("made");
}

std::optional<Reference> OwnerTold(const StorageTable& table, const iStorageItem& item)
{
    if (!table.qualifier)
        return ItemPath(table, item.ViewName()).owner;
    const auto owner = std::ranges::find(table.type.parents, table.qualifier, &ParentFacts::relation);
    const SYS_String name = item.GetStringAttribute("owner");
    return name.empty() ? std::nullopt : std::optional(Reference{*owner->type, name, name});
}

const UIDList& DecisionDocument::FormerUIDsOf(const TypeFacts& type) const
{
    static const UIDList None;
    const auto former = formerUIDs->find(&type);
    return former == formerUIDs->end() ? None : former->second;
}

void Decisions::FindSent()
{
    for (const TypeFacts* type : AllTypes)
        Search(*type);
    m_areSentFound = true;
    m_searched.clear();
}

void Decisions::FindOwn()
{
    for (const TypeFacts* type : AllTypes)
        Search(*type);
}

bool Decisions::HasDue()
{
    bool isDue = false;
    ForItems(document.Root(),
             [&](const TypeFacts& type, iStorageItem& item) { isDue = isDue || IsDue(StorageTable::Of(type), item); });
    return isDue;
}

void Decisions::Apply()
{
    ForSections(document.Root(), [&](const TypeFacts& type, iStorageItem& section) {
        const StorageTable& table = StorageTable::Of(type);
        const std::unique_ptr<Handle> object(type.makeHandle());
        ForChildren(section, [&](iStorageItem& item) {
            if (!IsDue(table, item))
                return;
            object->SetHandle(m_objects[&item].GetHandle());
            if (IsDeleted(item)) {
                LogObject("Deleting", *object);
                object->Delete();
                return;
            }
            if (!item.GetIntAttribute("sent")) {
                SetItemRead(*object->GetHandle(), item.GetName());
                object->GetHandle()->SetMadeByHost(true);
            }
            LogObject("Loading", *object);
            ReadObject(table, *object, item, m_view.design, *this);
        });
        CatchUp();
    });
}

// All of a type at once, before what is decided changes any of them.
void Decisions::Search(const TypeFacts& type)
{
    const StorageTable& table = StorageTable::Of(type);
    iStorageItem* const section = document.Root().GetChild(type.id->key);
    if (!section || !m_searched.insert(&type).second)
        return;
    std::vector<Sought> all;
    ForChildren(*section, [&](iStorageItem& item) {
        if (bool(item.GetIntAttribute("sent")) != m_areSentFound)
            all.push_back(Read(table, item));
    });
    FindDecided(table, m_view, document.FormerUIDsOf(type), !m_areSentFound, all, m_taken);
    for (Sought& each : all) {
        if (each.object && IsDeleted(*each.item))
            m_view.doomed.insert(each.object);
        if (!each.object && table.isFoundByName && !IsReference(*each.item) &&
            (each.owner ? !m_view.doomed.contains(each.owner) : !OwnerTold(table, *each.item)))
            each.object = Make(type, *each.item);
        m_objects[each.item].SetHandle(each.object);
    }
}

iDBObject* Decisions::Make(const TypeFacts& type, iStorageItem& item)
{
    AnyHandle made(type, nullptr);
    made.Create(&m_view.design);
    LogObject("Created", made);
    SetItemRead(*made.GetHandle(), item.GetName()); // another try after a failure finds it again
    m_view.Enter(item.GetName(), *made.GetHandle());
    return made.GetHandle();
}

Sought Decisions::Read(const StorageTable& table, iStorageItem& item)
{
    const ItemPath path(table, item.ViewName());
    const bool isSent = item.GetIntAttribute("sent");
    Sought sought{&item, "", nullptr, UIDIn(item)};
    const std::string_view name = path.NameWithout(sought.uid);
    sought.name = isSent ? std::string(name) : std::string(NameIn(table, item));
    const auto owner = OwnerTold(table, item);
    if (owner)
        sought.owner = Find(*owner);
    if (owner && table.qualifier)
        sought.name = NameWithin(*owner, sought.name);

    const bool onlyUIDTells = isSent && (sought.name.empty() || name != path.name);
    sought.goesByUID =
        sought.uid &&
        (HasLastingUID(table.type, item) ||
         (onlyUIDTells && item.GetParent()->GetStringAttribute("numbering") == m_view.NumberingOf(table.type).checksum));
    const bool mayHaveOtherUID =
        isSent ? !table.type.hasLastingUIDs && !(sought.goesByUID && IsDeleted(item)) : !IsReference(item);
    sought.goesByPath = (!owner || sought.owner) && !onlyUIDTells && mayHaveOtherUID;
    return sought;
}

// The owner's present name, with which that of the object begins, may be another one.
std::string Decisions::NameWithin(const Reference& owner, const std::string& name)
{
    iStorageItem* const item = Item(owner.type, owner.item);
    const ItemPath path(StorageTable::Of(owner.type), owner.item);
    const std::string beginning = std::string(path.NameWithout(item ? UIDIn(*item) : std::nullopt)) + ".";
    return name.starts_with(beginning) ? name.substr(beginning.size()) : name;
}

// Whether clients have given the object its UID for good, and its owner, too.
bool Decisions::HasLastingUID(const TypeFacts& type, const iStorageItem& item)
{
    if (type.hasLastingUIDs)
        return true;
    const auto owner = OwnerTold(StorageTable::Of(type), item);
    const iStorageItem* const ownerItem = owner ? Item(owner->type, owner->item) : nullptr;
    const iStorageItem& section = *item.GetParent();
    return m_view.design.HasLastingUIDs(type.id) &&
           (section.HasAttribute("uids") || !section.HasAttribute("numbering")) &&
           (!ownerItem || HasLastingUID(owner->type, *ownerItem));
}

// Whether the item has something to say to an object that is there.
bool Decisions::IsDue(const StorageTable& table, iStorageItem& item)
{
    if (!table.comesBack || !IsThere(item))
        return false;
    bool isDue = IsDeleted(item) || !IsReference(item);
    ForChildren(item, [&](iStorageItem& child) {
        const Entry* const entry = table.Find(child.ViewName());
        const bool waits = entry && entry->parent && Waits(*entry, child);
        isDue = isDue ||
                (child.ViewName() != "-UID" && (!waits || IsToTakeOut(*entry, *m_objects[&item].GetHandle(), child)));
    });
    return isDue;
}

iDBObject* Decisions::Find(const Reference& reference, bool)
{
    Search(reference.type);
    if (const iStorageItem* item = Item(reference.type, reference.item))
        return m_objects[item].GetHandle();
    // Former documents have no item for what never has a name.
    return reference.item.starts_with('\n') && m_view.design.HasLastingUIDs(reference.type.id)
               ? m_view.design.GetObject()->GetByUID(reference.type.id, std::atoll(reference.item.c_str() + 1))
               : nullptr;
}

bool Decisions::Spares(const Handle& object, const DBUID* id) const
{
    return document.isLate && object.IsModified(id);
}

Decisions::Named Decisions::Count(const Entry& relation, iStorageItem& child, bool isOwnerThere)
{
    Named named;
    ForReferences(relation, child, [&](const Reference& other, iStorageItem& told) {
        const bool isThere = isOwnerThere && Find(other);
        const bool mayCome = Item(other.type, other.item); // no more when the host has deleted its own since
        if (!isThere || !IsTakenOut(told))
            ++(isThere ? named.there : mayCome ? named.awaited : named.gone);
    });
    return named;
}

bool Decisions::Waits(const Entry& relation, iStorageItem& child)
{
    const Named named = Count(relation, child, true);
    const bool isList = child.HasAttribute("whole");
    return !named.there && (named.awaited || (named.gone && !isList));
}

// What users have taken out of a list stays out, also while the list waits.
bool Decisions::IsToTakeOut(const Entry& relation, const iDBObject& object, iStorageItem& child)
{
    bool isIn = false;
    ForReferences(relation, child, [&](const Reference& other, iStorageItem& told) {
        const iDBObject* const found = IsTakenOut(told) ? Find(other) : nullptr;
        isIn |= found && IsIn(relation, object, *found);
    });
    return isIn;
}

} // namespace sdb
