/*
 * Turns what an item says of an object's parents and links into changes in the database. A list is
 * either whole, and then replaces the named relations that the object has, or it tells single
 * changes: it puts in what it names and takes out what it marks as out. Single changes are also
 * entered in the database's ListDecisions, which later reads consult. A parent that can't be
 * entered yet is tried again in a step postponed through the ItemFinder.
 */
#include "schema/common/storage/relations.h"

#include "platform/database/list_decisions.h"
#include "platform/database/uid.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/value.h"

#include <algorithm>
#include <climits>
#include <functional>
#include <map>
#include <set>

using namespace qor_ns;

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

bool IsWhole(const iStorageItem& list)
{
    return list.GetIntAttribute("whole") != 0;
}

// Visits the objects that the child items name. Of a whole list, those that only farther documents have don't count.
template <class Visit> void ForNamed(iStorageItem& list, const TypeFacts& type, ItemFinder& finder, Visit visit)
{
    // If "whole" was set at level 1, children of levels 0 and 1 count and one of level 2 is passed
    // over. INT_MAX lets children of any level count.
    const int farthest = IsWhole(list) ? list.GetLevel("whole") : INT_MAX;
    ForChildren(list, [&](iStorageItem& child) {
        const SYS_String name = child.GetName();
        if (iDBObject* object = child.GetLevel() <= farthest ? finder.Find({type, name, name}, true) : nullptr)
            visit(*object, child);
    });
}
template <class Visit> void ForListed(iStorageItem& list, const TypeFacts& type, ItemFinder& finder, Visit visit)
{
    ForNamed(list, type, finder, [&](iDBObject& object, const iStorageItem& child) {
        if (!IsTakenOut(child))
            visit(object, child);
    });
}

bool HasName(iDBObject& object)
{
    return !StorageTable::Of(object).NameOf(object).empty();
}

// The position is what the item gives as "end", or -1 where only the item's name tells of the
// parent.
struct Place {
    iDBObject* parent;
    int position;
};

void Enter(const Entry& entry, iDBObject& object, const Place& place)
{
    place.parent->Include(entry.id, &object, place.position);
}

// No item can say that it keeps a parent without a name, so none takes it away.
void Leave(const Entry& entry, iDBObject& object, iDBObject& parent)
{
    if (HasName(parent))
        parent.Exclude(entry.id, &object);
}

std::vector<iDBObject*> NamedParentsOf(const Entry& entry, const iDBObject& object)
{
    // The size of the vector is the index of the next parent, so those without a name may only be
    // dropped after the loop; dropped within it, the index would stand still and the loop not end.
    std::vector<iDBObject*> parents;
    while (iDBObject* parent = object.GetParentAt(entry.id, std::ssize(parents)))
        parents.push_back(parent);
    std::erase_if(parents, [](iDBObject* parent) { return !HasName(*parent); });
    return parents;
}

Links LinksOf(const Entry& list)
{
    return {*list.id, *list.relation->farEnd, *list.parent->link->id};
}

// The links of one object in one relation, while its list is read.
class LinkList {
public:
    LinkList(const Entry& entry, iDBObject& object, ItemFinder& finder)
        : m_table(StorageTable::Of(*entry.parent->link)), m_links(LinksOf(entry)), m_object(object), m_finder(finder)
    {
        // Each present link starts as unlisted, filed under its other end or under null. Read
        // takes out those that the list names; DeleteUnlisted deals with the rest.
        ForChildren(object, entry.id,
                    [&](iDBObject& link) { m_unlisted.emplace(link.GetParent(&m_links.far), &link); });
    }

    // A link already present between the two comes first: the one that the item names, or any if
    // no link is found by that name. Failing that, a link found by name is tied to both ends, and
    // otherwise a new one is made.
    void Read(iDBObject& other, const iStorageItem& item)
    {
        const SYS_String name = item.GetStringAttribute("link");
        iDBObject* link = m_finder.Find({m_table.type, name, name}, true);
        if (iDBObject* present = TakeUnlisted(other, link)) {
            link = present;
        } else if (link) {
            m_object.Include(&m_links.near, link);
            other.Include(&m_links.far, link);
        } else {
            link = Link(m_links, m_object, other);
        }
        ReadValues(*link, item, m_finder.Item(m_table.type, name));
    }

    // To be called after the last Read. A link without another end, or with one that has no name,
    // stays, as no list could have named it.
    void DeleteUnlisted()
    {
        // A link that the list has given another end stays.
        for (const auto& [other, link] : m_unlisted)
            if (other && link->GetParent(&m_links.far) == other && HasName(*other))
                link->Delete();
    }

private:
    // Null stands for any link.
    iDBObject* TakeUnlisted(iDBObject& other, const iDBObject* link)
    {
        const auto [first, end] = m_unlisted.equal_range(&other);
        const auto found = std::find_if(first, end, [&](const auto& each) { return !link || each.second == link; });
        return found == end ? nullptr : m_unlisted.extract(found).mapped();
    }

    // What the link's own item says, that knows better.
    void ReadValues(iDBObject& link, const iStorageItem& item, iStorageItem* own)
    {
        AnyHandle handle(m_table.type, &link);
        // An equal value isn't set again, so its modified mark stays as it is, too.
        for (const PropertyFacts* property : m_table.linkValues)
            if (item.HasAttribute(property->name) && !handle.IsLocked(property->id) &&
                !(own && own->GetChild(property->name)))
                if (const auto value = ReadValue(item, property->name, *property);
                    value && *value != handle.GetValue(*property)) {
                    handle.SetValue(*property, *value);
                    handle.SetModified(item.GetLevel(property->name) == 0, property->id);
                }
    }

    const StorageTable& m_table; // of the link objects
    const Links m_links;
    iDBObject& m_object;
    ItemFinder& m_finder;
    std::multimap<iDBObject*, iDBObject*> m_unlisted; // by the other end
};

// The parent may still stand below the object, until its own item has been read.
void EnterLaterIfRefused(const Entry& entry, iDBObject& object, const Place& place, ItemFinder& finder)
{
    // Among objects of one type, A can't go below B while B is still below A. IsIncluded tells
    // whether the Enter before this call took effect.
    if (entry.parent->type != TypeOf(object.GetTypeID()->id) || place.parent->IsIncluded(entry.id, &object))
        return;
    const AnyHandle former(*entry.parent->type, object.GetParent(entry.id));
    if (former.IsValid())
        Leave(entry, object, *former.GetHandle());
    // Objects may be deleted before the step runs, so it holds handles and tests them. The entry
    // is held by reference and has to outlive the step.
    finder.Postpone([&entry, former, child = AnyHandle(*entry.parent->type, &object),
                     parent = AnyHandle(*entry.parent->type, place.parent), position = place.position]() mutable {
        if (!child.IsValid() || !parent.IsValid())
            return;
        Enter(entry, *child.GetHandle(), {parent.GetHandle(), position});
        if (parent.GetHandle()->IsIncluded(entry.id, child.GetHandle()))
            return;
        // The client has put the parent below it since: its order stays.
        if (former.IsValid())
            former.GetHandle()->Include(entry.id, child.GetHandle());
        // Takes back the mark that the reader sets for a relation from the document itself, since
        // the object isn't where the document puts it.
        child.SetModified(0, entry.id);
    });
}

} // namespace

std::optional<Reference> ParentIn(const Entry& entry, const iStorageItem& item)
{
    // The "item" attribute counts only if it is from the same level as "value". With the value
    // from level 0 and the item from level 1, they may mean different parents, so the name serves
    // as the item, too.
    const SYS_String name = item.GetStringAttribute("value");
    const SYS_String parentItem =
        item.GetLevel("item") == item.GetLevel("value") ? item.GetStringAttribute("item") : name;
    const TypeFacts* const type =
        entry.parent->type ? entry.parent->type : TypeNamed(item.ViewAttribute("type").value_or(""));
    // One without a name is told by its UID.
    if (!type || !(parentItem.starts_with('\n') || (!name.empty() && StorageTable::Of(*type).isFoundByName)))
        return {};
    return Reference{*type, name, parentItem.c_str()};
}

// Goes through the owner relations in the table's order. For each, a child item comes before the
// item's path, and a child that names no parent leaves the answer to the relations after it.
std::optional<Reference> OwnerIn(const StorageTable& table, iStorageItem& item)
{
    const ItemPath path(table, item.ViewName());
    for (const Entry& entry : table.owners)
        if (const iStorageItem* const child = entry.item.empty() ? nullptr : item.GetChild(entry.item.data())) {
            if (auto owner = ParentIn(entry, *child))
                return owner;
        } else if (path.owner && table.OwnerOfType(path.owner->type) == &entry) {
            return path.owner;
        }
    return {};
}

bool IsTakenOut(const iStorageItem& listed)
{
    return listed.GetIntAttribute("out");
}

bool IsToTakeOut(const Entry& list, iDBObject& object, iDBObject& other, const ItemFinder& finder)
{
    if (finder.IsLate() && object.GetDatabase()->GetListDecisions().Has(object, list.id->id, other))
        return false; // a user may have put it in again
    if (list.form != Entry::Form::Links)
        return other.IsIncluded(list.id, &object);
    return !LinksBetween(LinksOf(list), object, other).empty();
}

static void Remove(const Entry& list, iDBObject& object, iDBObject& other)
{
    if (list.form != Entry::Form::Links)
        other.Exclude(list.id, &object);
    else
        for (iDBObject* link : LinksBetween(LinksOf(list), object, other))
            link->Delete();
}

// Removes what was decided before and the item no longer names: with A and B in the list decisions
// and only B named, A goes. What has no name and is unknown to clients stays, as the item couldn't
// have named it.
void TakeOutFormer(const Entry& list, iDBObject& object, iStorageItem& item, ItemFinder& finder)
{
    std::set<iDBObject*> named;
    ForReferences(list, item, [&](const Reference& other, iStorageItem&) { named.insert(finder.Find(other)); });
    for (iDBObject* const other : object.GetDatabase()->GetListDecisions().Of(object, list.id->id)) {
        const bool canBeNamed = HasName(*other) || SDBAIF::IsKnownToClients(*other);
        if (canBeNamed && !named.contains(other))
            Remove(list, object, *other);
    }
}

void TakeOut(const Entry& list, iDBObject& object, iStorageItem& item, ItemFinder& finder)
{
    if (!list.parent->type)
        return;
    ForNamed(item, *list.parent->type, finder, [&](iDBObject& other, const iStorageItem& listed) {
        if (!IsTakenOut(listed))
            return;
        // The question comes before the decision is entered; the other way round, a late finder
        // would come upon this very decision and remove nothing.
        if (IsToTakeOut(list, object, other, finder))
            Remove(list, object, other);
        // Also when no client has put it in this time.
        object.GetDatabase()->GetListDecisions().Enter(object, list.id->id, other);
    });
}

// The link must still have its parents when this is called. An end whose type has a list for such
// links gets a decision about the object at the other end.
void NoteDeletedLink(const iDBObject& link)
{
    const TypeFacts& type = StorageTable::Of(link).type;
    for (const ParentFacts& end : type.parents)
        if (iDBObject* const object = link.GetParent(end.relation))
            for (const Entry& list : StorageTable::Of(*object).entries)
                if (list.form == Entry::Form::Links && list.parent->link == &type && list.id == end.relation)
                    if (iDBObject* const other = link.GetParent(list.relation->farEnd))
                        object->GetDatabase()->GetListDecisions().Enter(*object, list.id->id, *other);
}

// Gathers all places before it changes a relation. False means that the item has a value from
// which no parent can be made out; then the relation stays and the reader sets no flags. An empty
// value goes on, and without a "whole" attribute it takes the object from its first parent.
bool ReadParents(const Entry& entry, iDBObject& object, iStorageItem& item, ItemFinder& finder)
{
    std::vector<Place> places;
    if (const auto named = ParentIn(entry, item)) {
        if (iDBObject* parent = finder.Find(*named, true))
            places.push_back({parent, item.GetIntAttribute("end")});
    } else if (!item.ViewAttribute("value").value_or("").empty()) {
        return false;
    }
    const bool hasFirst = !places.empty();
    if (entry.IsShared())
        ForListed(item, *entry.parent->type, finder, [&](iDBObject& parent, const iStorageItem& child) {
            places.push_back({&parent, child.GetIntAttribute("end")});
        });

    // Say the parents are A, B and C, and a whole list has B as its first and A behind it. A is in
    // front now, so all three are left, and then B and A are entered in that order. With A as the
    // first and B behind it, only C is left.
    if (entry.IsShared() && item.HasAttribute("whole")) {
        std::vector<iDBObject*> present = NamedParentsOf(entry, object);
        const auto isListed = [&](iDBObject* parent) { return std::ranges::count(places, parent, &Place::parent) > 0; };
        if (!IsWhole(item)) {
            TakeOut(entry, object, item, finder);
            std::erase_if(present, std::not_fn(isListed));
        }
        // All are left unless the first one stays, so that it is the first again.
        if (hasFirst && !present.empty() && present.front() == places.front().parent)
            std::erase_if(present, isListed);
        for (iDBObject* parent : present)
            Leave(entry, object, *parent);
    } else if (iDBObject* first = hasFirst ? nullptr : object.GetParent(entry.id)) {
        Leave(entry, object, *first);
    }
    for (const Place& place : places) {
        // Parents told without a whole list are entered as decisions, which hold back a late
        // removal and tell TakeOutFormer what to look at.
        if (entry.IsShared() && !IsWhole(item))
            object.GetDatabase()->GetListDecisions().Enter(object, entry.id->id, *place.parent);
        Enter(entry, object, place);
        EnterLaterIfRefused(entry, object, place, finder);
    }
    return true;
}

// Serves an owner that the item's name alone tells; a child item for the relation decides instead.
// If OwnerIn answers with another type, a different owner relation comes first and nothing is
// entered.
void EnterOwnerTold(const StorageTable& table, iDBObject& object, iStorageItem& item, ItemFinder& finder)
{
    const auto told = ItemPath(table, item.ViewName()).owner;
    const Entry* const entry = told ? table.OwnerOfType(told->type) : nullptr;
    if (!entry || item.GetChild(entry->item.data()))
        return;
    const auto owner = OwnerIn(table, item);
    if (iDBObject* parent = owner && &owner->type == &told->type ? finder.Find(*owner) : nullptr)
        Enter(*entry, object, {parent, -1});
}

void ReadLinks(const Entry& entry, iDBObject& object, iStorageItem& list, ItemFinder& finder)
{
    // Has to precede the LinkList, which holds plain pointers to the links it finds and would keep
    // those that are deleted here.
    if (!IsWhole(list))
        TakeOut(entry, object, list, finder);
    LinkList links(entry, object, finder);
    ForListed(list, *entry.parent->type, finder, [&](iDBObject& other, const iStorageItem& item) {
        if (!IsWhole(list))
            object.GetDatabase()->GetListDecisions().Enter(object, entry.id->id, other);
        links.Read(other, item);
    });
    if (IsWhole(list))
        links.DeleteUnlisted();
}

} // namespace sdb
