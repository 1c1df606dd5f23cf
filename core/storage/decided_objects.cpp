#include "core/storage/decided_objects.h"

#include "core/database.h"
#include "core/notes.h"
#include "core/storage/object_item.h"
#include "platform/database/author.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/reader.h"

#include <algorithm>

using namespace qor_ns::SDBAIF;

namespace sdb {

bool IsReference(const iStorageItem& item)
{
    return item.GetIntAttribute("sent") || item.GetIntAttribute("made");
}

std::optional<Reference> OwnerTold(const StorageTable& table, const iStorageItem& item)
{
    const SYS_String name = item.GetStringAttribute("owner");
    if (!table.qualifier)
        return ItemPath(table, item.HasAttribute("owner") ? name.c_str() : item.ViewName()).owner;
    const auto owner = std::ranges::find(table.type.parents, table.qualifier, &ParentFacts::relation);
    return name.empty() ? std::nullopt : std::optional(Reference{*owner->type, name, name});
}

// What an item says of its object.
struct DecidedObjects::Sought {
    iStorageItem* item;
    std::string name; // within the owner
    iDBObject* owner;
    std::optional<std::int64_t> uid;
    SYS_String key;          // of what no client has sent
    bool isOwn;              // the host's, be it made here or in a file
    bool goesByUID = false;  // clients still give the UID to the same object
    bool goesByPath = false; // to an object that wasn't there before, if it also goes by its UID
    iDBObject* object = nullptr;
};

// Finds objects of one type that are there. Where several that clients have sent fit, none is taken by mere order.
class DecidedObjects::Search {
public:
    Search(const StorageTable& table, ClientView& view, std::unordered_set<const iDBObject*>& assigned)
        : m_table(table), m_view(view), m_assigned(assigned)
    {
    }

    void Find(std::vector<Sought>& all, iDBObject* (Search::*find)(const Sought&))
    {
        m_passed.clear();
        for (Sought& each : all)
            if (!each.object)
                if (iDBObject* const found = (this->*find)(each); found && m_assigned.insert(found).second)
                    each.object = found;
    }

    // So far, others may only have spoken of an object that clients name.
    iDBObject* ByUID(const Sought& sought)
    {
        iDBObject* const bearer =
            sought.goesByUID ? m_view.design.GetObject()->GetByUID(m_table.type.id, *sought.uid) : nullptr;
        const bool isThere =
            bearer && ClientUIDOf(*bearer) && (sought.name.empty() || !ClientNameOf(m_table, *bearer).empty());
        return isThere ? bearer : nullptr;
    }

    iDBObject* ByKey(const Sought& sought)
    {
        return sought.key.empty() ? nullptr : m_view.OfKey(m_table.type, sought.key);
    }

    iDBObject* ByPath(const Sought& sought)
    {
        if (sought.isOwn)
            return nullptr;
        iDBObject* only = nullptr;
        for (int count = 0; const auto& [key, object, isSent] : Called(sought)) {
            if (!isSent)
                continue;
            if (++count > 1)
                return nullptr;
            only = object;
        }
        const auto uid = only ? ClientUIDOf(*only) : std::nullopt;
        const FormerNumbering& former = m_view.former[&m_table.type];
        const bool wasThere = sought.goesByUID && uid && (former.uids.Holds(*uid) || former.uidsOfLoad.Holds(*uid));
        return wasThere || (only && HadNamesakes(m_table, *only)) ? nullptr : only;
    }

    // What the host or an importer has made anew, or a client sends by now.
    iDBObject* NextOfPath(const Sought& sought)
    {
        const ClientView::Namesakes all = Called(sought);
        if (all.empty() || !(sought.isOwn || (all.front().IsOwn() && !sought.uid)))
            return nullptr;
        const bool isDeleted = IsDeleted(*sought.item), isBeside = sought.item->GetIntAttribute("beside");
        const auto fits = [&](const iDBObject* object) {
            if (!object || m_assigned.contains(object) || m_view.doomed.contains(object) || IsDecidedWhole(*object))
                return false;
            return IsKnownToClients(*object) ? !isBeside : !isDeleted; // what users make after a deletion is theirs
        };
        std::ptrdiff_t& passed = m_passed[{all.front().key, isDeleted, isBeside}];
        while (passed < std::ssize(all) && !fits(all[passed].object))
            ++passed;
        return passed < std::ssize(all) ? all[passed].object : nullptr;
    }

private:
    ClientView::Namesakes Called(const Sought& sought)
    {
        if (!sought.goesByPath)
            return {};
        const std::size_t key = m_view.PathKey(sought.name, AsClientObject(sought.owner));
        if (!m_table.qualifier || sought.owner)
            return m_view.Called(m_table.type, key);
        // Without its owner: no two objects share the name, though a user may have given it to another one.
        const Authorship library(Author::Library);
        iDBObject* const bearer = m_view.design.GetObject()->GetByKnownName(m_table.type.id, sought.name.c_str());
        m_bearer = {key, bearer, bearer && !IsOwn(*bearer)};
        return {&m_bearer, bearer ? 1u : 0u};
    }

    const StorageTable& m_table;
    ClientView& m_view;
    std::unordered_set<const iDBObject*>& m_assigned;
    std::map<std::tuple<std::size_t, bool, bool>, std::ptrdiff_t> m_passed; // of those with one key, by what fits
    ClientView::Known m_bearer{};
};

void DecidedObjects::FindSent()
{
    for (const TypeFacts* type : AllTypes)
        Find(*type);
    m_areSentFound = true;
    m_searched.clear();
}

void DecidedObjects::FindOwn()
{
    for (const TypeFacts* type : AllTypes)
        Find(*type);
}

iDBObject* DecidedObjects::Of(const iStorageItem& item) const
{
    const auto found = m_objects.find(&item);
    return found == m_objects.end() ? nullptr : found->second.GetHandle();
}

iDBObject* DecidedObjects::Of(const Reference& reference)
{
    Find(reference.type);
    if (const iStorageItem* item = m_document.Item(reference))
        return Of(*item);
    // Former documents have no item for what never has a name.
    return reference.item.starts_with('\n') && m_view.design.HasLastingUIDs(reference.type.id)
               ? m_view.design.GetObject()->GetByUID(reference.type.id, std::atoll(reference.item.c_str() + 1))
               : nullptr;
}

void DecidedObjects::Find(const TypeFacts& type)
{
    const StorageTable& table = StorageTable::Of(type);
    iStorageItem* const section = m_document.Root().GetChild(type.id->key);
    if (!section || !m_searched.insert(&type).second)
        return;
    std::vector<Sought> all;
    ForChildren(*section, [&](iStorageItem& item) {
        if (IsSought(table, item))
            all.push_back(Read(table, item));
    });
    Search search(table, m_view, m_assigned);
    for (const auto find : {&Search::ByKey, &Search::ByUID, &Search::ByPath})
        search.Find(all, find);
    if (m_areSentFound)
        search.Find(all, &Search::NextOfPath);
    for (Sought& each : all) {
        if (IsDeleted(*each.item) && m_document.isOfThisSession) {
            if (each.object && !IsOfPath(each)) // its client has taken the deleted one away, and the UID was free
                each.item->SetIntAttribute("deleted", 0);
            each.object = nullptr;
        }
        const Deletions::Deletion* const deletion =
            each.goesByUID ? m_view.deletions.WithUID(type, *each.uid) : nullptr;
        if (each.object && IsDeleted(*each.item))
            m_view.doomed.insert(each.object);
        else if (deletion && !deletion->isVoid && IsDeleted(*each.item))
            each.item->SetIntAttribute("deleted", 0); // done
        const bool isOwnerThere = each.owner ? !m_view.doomed.contains(each.owner) : !OwnerTold(table, *each.item);
        if (!each.object && isOwnerThere && table.isFoundByName && !IsReference(*each.item))
            each.object = Make(type, *each.item);
        if (each.object && each.isOwn) { // another try after a failure finds it again
            Note::Write(each.object, Note::Key, each.key);
            Note::Write(each.object, Note::IsBeside, each.item->GetIntAttribute("beside") != 0);
            if (!each.item->GetIntAttribute("sent"))
                each.object->SetMadeByHost(true);
        }
        m_objects[each.item].SetHandle(each.object);
    }
}

// What clients have sent and the first search hasn't found has to wait, unless it goes by a key, or its owner has been
// found since.
bool DecidedObjects::IsSought(const StorageTable& table, iStorageItem& item)
{
    const bool isSent = item.GetIntAttribute("sent");
    if (!m_areSentFound)
        return isSent;
    if (Of(item))
        return false;
    const auto owner = OwnerTold(table, item);
    return !isSent || !KeyIn(item).empty() || (owner && Of(*owner));
}

bool DecidedObjects::IsOfPath(const Sought& sought) const
{
    const StorageTable& table = StorageTable::Of(*sought.object);
    const bool isWhole = table.qualifier && !sought.owner; // the name, with that of the owner in front
    return m_view.PathKey(ClientNameOf(table, *sought.object),
                          isWhole ? ClientObject() : ClientOwnerOf(table, *sought.object)) ==
           m_view.PathKey(sought.name, AsClientObject(sought.owner));
}

DecidedObjects::Sought DecidedObjects::Read(const StorageTable& table, iStorageItem& item)
{
    const auto owner = OwnerTold(table, item);
    const SYS_String key = KeyIn(item);
    const bool isSent = item.GetIntAttribute("sent");
    Sought sought{&item, "", owner ? Of(*owner) : nullptr, UIDIn(item), key, !isSent || IsOwnKey(key)};
    const ItemPath path(table, item.ViewName());
    const std::string_view name = path.NameWithout(sought.uid);
    sought.name = isSent ? std::string(name) : std::string(NameIn(table, item));
    if (const SYS_String own = NameInOwnKey(sought.name); !own.empty())
        sought.name = own.c_str();
    if (owner && table.qualifier)
        sought.name = NameWithin(*owner, sought.name);

    const bool onlyUIDTells = !sought.isOwn && (sought.name.empty() || name != path.name);
    sought.goesByUID = sought.uid && (HasLastingUID(table.type, item) ||
                                      (onlyUIDTells && item.GetParent()->GetStringAttribute("numbering") ==
                                                           m_view.NumberingOf(table.type).checksum));
    const bool mayHaveOtherUID =
        isSent ? !table.type.hasLastingUIDs && !(sought.goesByUID && IsDeleted(item)) : !IsReference(item);
    sought.goesByPath = (!owner || sought.owner) && !onlyUIDTells && mayHaveOtherUID;
    return sought;
}

// The owner's present name, with which that of the object begins, may be another one.
std::string DecidedObjects::NameWithin(const Reference& owner, const std::string& name) const
{
    iStorageItem* const item = m_document.Item(owner);
    const ItemPath path(StorageTable::Of(owner.type), owner.item);
    const std::string beginning = std::string(path.NameWithout(item ? UIDIn(*item) : std::nullopt)) + ".";
    return name.starts_with(beginning) ? name.substr(beginning.size()) : name;
}

// Whether clients have given the object its UID for good, and its owner, too.
bool DecidedObjects::HasLastingUID(const TypeFacts& type, iStorageItem& item) const
{
    return !m_document.AnyUpwards(type, item, [&](const TypeFacts& each, iStorageItem& told) {
        const iStorageItem& section = *told.GetParent();
        const bool isLasting = m_view.design.HasLastingUIDs(each.id) &&
                               (section.HasAttribute("uids") || !section.HasAttribute("numbering"));
        return !each.hasLastingUIDs && !isLasting && UIDIn(told);
    });
}

iDBObject* DecidedObjects::Make(const TypeFacts& type, iStorageItem& item)
{
    AnyHandle made(type, nullptr);
    made.Create(&m_view.design);
    LogObject("Created", made);
    m_view.OfKey(type, KeyIn(item)) = made.GetHandle();
    return made.GetHandle();
}

} // namespace sdb
