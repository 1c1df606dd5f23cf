#include "schema/common/storage/relations.h"

#include "schema/common/any_handle.h"
#include "schema/common/storage/value.h"

#include <algorithm>
#include <climits>
#include <map>

using namespace qor_ns;

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

bool IsWhole(const iStorageItem& list)
{
    return list.GetIntAttribute("whole") != 0;
}

// Visits the objects that the child items name. Of a whole list, those that only farther documents have don't count.
template <class Visit> void ForListed(iStorageItem& list, const TypeFacts& type, ItemFinder& finder, Visit visit)
{
    const int farthest = IsWhole(list) ? list.GetLevel("whole") : INT_MAX;
    iStorageItem* child;
    SYS_String name;
    for (SCL::tHandle<void> cursor; list.GetNextChild(cursor, &child, &name);)
        if (!name.empty() && child->GetLevel() <= farthest)
            if (iDBObject* object = finder.FindOrMake({type, name, name}))
                visit(*object, *child);
}

// No item can say that it keeps an object without a name, so none takes it away.
bool HasName(iDBObject& object)
{
    return object.GetTypeID() && !StorageTable::Of(object).NameOf(object).empty();
}

struct Place {
    AnyHandle parent;
    int position;
};

void Enter(const Entry& entry, Handle& object, Place& place)
{
    if (entry.relation && entry.relation->include)
        entry.relation->include(place.parent, object);
    else if (iDBObject* parent = place.parent.GetHandle())
        parent->Include(entry.id, object.GetHandle(), entry.IsIndexed() ? place.position : -1);
}

void Leave(const Entry& entry, Handle& object, iDBObject& parent)
{
    if (!object.IsValid() || !HasName(parent))
        return;
    if (entry.relation && entry.relation->exclude) {
        AnyHandle handle(*entry.parent->type, &parent);
        entry.relation->exclude(handle, object);
    } else {
        parent.Exclude(entry.id, object.GetHandle());
    }
}

std::vector<iDBObject*> NamedParentsOf(const Entry& entry, const Handle& object)
{
    std::vector<iDBObject*> parents;
    if (object.IsValid())
        while (iDBObject* parent = object.GetHandle()->GetParentAt(entry.id, std::ssize(parents)))
            parents.push_back(parent);
    std::erase_if(parents, [](iDBObject* parent) { return !HasName(*parent); });
    return parents;
}

// The links of one object in one relation, while its list is read.
class LinkList {
public:
    LinkList(const Entry& entry, Handle& object, ItemFinder& finder)
        : m_table(StorageTable::Of(*entry.parent->link)), m_links{*entry.id, *entry.relation->farEnd, *m_table.type.id},
          m_object(object), m_finder(finder)
    {
        for (iDBObject* link = object.GetHandle()->GetChild(entry.id, 0); link; link = link->GetNextPeer(entry.id))
            m_unlisted.emplace(link->GetParent(&m_links.far), cHandle())->second.SetHandle(link);
    }

    void Read(Handle& other, const iStorageItem& item)
    {
        // Between objects of one type, the flags at the other end are those of a list of its own.
        const bool wasModified = other.IsModified(&m_links.far);
        const SYS_String linkItem = m_table.linkValues.empty() ? "" : item.GetStringAttribute("link").c_str();
        AnyHandle link(m_table.type, nullptr);
        if (!linkItem.empty())
            link.SetHandle(m_finder.FindOrMake({m_table.type, linkItem, linkItem}));
        iStorageItem* const own = link.IsValid() ? m_finder.Item(m_table.type, linkItem) : nullptr;

        if (!TakeUnlisted(other, link, item.HasAttribute("link")))
            Join(other, link);
        ReadValues(link, item, own);
        other.SetModified(wasModified, &m_links.far);
    }

    void DeleteUnlisted()
    {
        // A link that the list has given another end stays.
        for (const auto& [other, link] : m_unlisted)
            if (link.IsValid() && other && link.GetHandle()->GetParent(&m_links.far) == other && HasName(*other))
                link.GetHandle()->Delete();
    }

private:
    // Finds the link if there is one to find, else any; where the item tells of the link's name, any without one.
    bool TakeUnlisted(const Handle& other, Handle& link, bool isNameTold)
    {
        const auto [first, end] = m_unlisted.equal_range(other.GetHandle());
        const auto found = std::find_if(first, end, [&](const auto& candidate) {
            iDBObject* const present = candidate.second.GetHandle();
            if (link.IsValid())
                return present == link.GetHandle();
            return present && !(isNameTold && m_table.isFoundByName && HasName(*present));
        });
        if (found == end)
            return false;
        link.SetHandle(found->second.GetHandle());
        m_unlisted.erase(found);
        return true;
    }

    void Join(const Handle& other, Handle& link)
    {
        if (!m_object.IsValid() || !other.IsValid())
            return;
        if (!link.IsValid())
            return link.SetHandle(Link(m_links, *m_object.GetHandle(), *other.GetHandle()));
        m_object.GetHandle()->Include(&m_links.near, link.GetHandle());
        if (other.IsValid())
            other.GetHandle()->Include(&m_links.far, link.GetHandle());
    }

    // What the link's own item says, that knows better.
    void ReadValues(Handle& link, const iStorageItem& item, iStorageItem* own)
    {
        for (const PropertyFacts* property : m_table.linkValues)
            if (item.HasAttribute(property->name) && !link.IsLocked(property->id) &&
                !(own && own->GetChild(property->name)))
                if (const auto value = ReadValue(item, property->name, *property))
                    link.SetValue(*property, *value);
        if (link.IsValid() && !own)
            m_finder.SetModified(*link.GetHandle(), item.GetLevel() == 0);
    }

    const StorageTable& m_table; // of the link objects
    const Links m_links;
    Handle& m_object;
    ItemFinder& m_finder;
    std::multimap<iDBObject*, cHandle> m_unlisted; // by the other end
};

// The parent may still stand below the object, until its own item has been read.
void EnterLaterIfRefused(const Entry& entry, Handle& object, const Place& place, ItemFinder& finder)
{
    if (!object.IsValid() || !place.parent.IsValid() || entry.parent->type != &object.GetFacts() ||
        place.parent.GetHandle()->IsIncluded(entry.id, object.GetHandle()))
        return;
    if (iDBObject* former = entry.IsShared() ? nullptr : object.GetHandle()->GetParent(entry.id))
        Leave(entry, object, *former);
    finder.Postpone([&entry, child = AnyHandle(object.GetFacts(), object.GetHandle()), place = Place(place)]() mutable {
        const int isModified = child.IsModified(entry.id);
        Enter(entry, child, place);
        child.SetModified(isModified, entry.id);
    });
}

} // namespace

std::optional<ItemFinder::Reference> ParentIn(const Entry& entry, const iStorageItem& item)
{
    const SYS_String name = item.GetStringAttribute("value");
    const TypeFacts* const type =
        entry.parent->type ? entry.parent->type : TypeNamed(item.ViewAttribute("type").value_or(""));
    if (name.empty() || !type || !StorageTable::Of(*type).isFoundByName)
        return {};
    const SYS_String parentItem =
        item.GetLevel("item") == item.GetLevel("value") ? item.GetStringAttribute("item") : name;
    return ItemFinder::Reference{*type, name, parentItem.c_str()};
}

bool ReadParents(const Entry& entry, Handle& object, iStorageItem& item, ItemFinder& finder)
{
    std::vector<Place> places;
    if (const auto named = ParentIn(entry, item)) {
        if (iDBObject* parent = finder.FindOrMake(*named))
            places.push_back({{named->type, parent}, item.GetIntAttribute("end")});
    } else if (!item.ViewAttribute("value").value_or("").empty()) {
        return false;
    }
    const bool hasFirst = !places.empty();
    if (const TypeFacts* const type = entry.parent->type; entry.IsShared())
        ForListed(item, *type, finder, [&](iDBObject& parent, const iStorageItem& child) {
            places.push_back({{*type, &parent}, child.GetIntAttribute("end")});
        });

    if (entry.IsShared() && IsWhole(item)) {
        // All are left unless all stay, so that the first one is the first again.
        const std::vector<iDBObject*> present = NamedParentsOf(entry, object);
        if (!std::ranges::equal(present, places, {}, {}, [](const Place& place) { return place.parent.GetHandle(); }))
            for (iDBObject* parent : present)
                Leave(entry, object, *parent);
    } else if (iDBObject* first = hasFirst || !object.IsValid() ? nullptr : object.GetHandle()->GetParent(entry.id)) {
        Leave(entry, object, *first);
    }
    for (Place& place : places) {
        Enter(entry, object, place);
        EnterLaterIfRefused(entry, object, place, finder);
    }
    return true;
}

void EnterOwnerTold(const StorageTable& table, Handle& object, iStorageItem& item, ItemFinder& finder)
{
    const ItemPath path(table, item.ViewName());
    const Entry* const entry = path.ownerType ? table.OwnerOfType(*path.ownerType) : nullptr;
    if (!entry || item.GetChild(entry->item.data()) || !object.IsValid())
        return;
    const auto owner = finder.OwnerIn(table, item);
    iDBObject* const parent = owner ? finder.Find(*owner) : nullptr;
    if (parent && object.GetHandle()->GetParent(entry->id) != parent) {
        Place place{{owner->type, parent}, -1};
        Enter(*entry, object, place);
    }
}

void ReadLinks(const Entry& entry, Handle& object, iStorageItem& list, ItemFinder& finder)
{
    if (!object.IsValid())
        return;
    LinkList links(entry, object, finder);
    ForListed(list, *entry.parent->type, finder, [&](iDBObject& found, const iStorageItem& item) {
        AnyHandle other(*entry.parent->type, &found);
        links.Read(other, item);
    });
    if (IsWhole(list))
        links.DeleteUnlisted();
}

} // namespace sdb
