/*
 * Keeps records of deleted objects and finds them by item, by UID or by place, which is the owner,
 * the type and the name. The records live in m_types, while m_places is a sorted index that points
 * at them and views their names, so changes to name, owner or isVoid go through Change. Enter
 * records an object while it is whole, Withdraw voids records without erasing them, and Follow and
 * Repeat deal with what clients have sent again. The UIDs that stay away are kept apart, as they
 * also cover objects that end with the session and get no record.
 */
#include "core/storage/deletions.h"

#include "core/storage/own_keys.h"
#include "platform/database/author.h"

#include <algorithm>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

static bool IsInherited(const iDBObject& object)
{
    bool isInherited = false;
    object.GetFlag(&DBUID_Inherited, WholeObject, isInherited);
    return isInherited;
}

// What the host has given the owner is nobody else's now.
static void LeaveParts(iDBObject& owner)
{
    for (const ChildFacts& relation : StorageTable::Of(owner).type.children)
        ForChildren(owner, relation.id, [&](iDBObject& child) {
            if (PresentOwnerOf(StorageTable::Of(child), child) == &owner && IsKnownToClients(owner) &&
                !IsKnownToClients(child))
                SetClientOwner(child, owner);
        });
}

// Where the owner's name stands in front, only the rest tells the object from others.
Deletions::Place Deletions::PlaceOf(Deletion& deletion)
{
    // For "A.b" with an owner, the place holds "b". Without a dot, rfind gives npos, and adding 1
    // wraps to 0, so the whole name stays. The view points into the deletion's own string and
    // holds only until that changes.
    std::string_view name = deletion.name;
    if (deletion.ownerType && StorageTable::Of(*deletion.type).qualifier)
        name.remove_prefix(name.rfind('.') + 1);
    return {{deletion.ownerType, deletion.ownerUID}, deletion.type, name, deletion.isVoid, &deletion};
}

// The place is a sort key made from the record, so the old one must be erased before the change
// and the new one inserted after it. Otherwise the set would keep a key that no longer matches,
// with a view of a replaced name. For a new record the erase finds nothing.
template <class Do> void Deletions::Change(Deletion& deletion, Do change)
{
    m_places.erase(PlaceOf(deletion));
    change();
    m_places.insert(PlaceOf(deletion));
}

// A record that exists under the item keeps its UID, owner and other facts, and merely stops being
// void.
void Deletions::Register(const TypeFacts& type, const std::string& item, bool isDecided)
{
    const Deletion made{.type = &type, .name = item, .isDecided = isDecided};
    Deletion& deletion = m_types[&type].items.try_emplace(item, made).first->second;
    Change(deletion, [&] { deletion.isVoid = false; });
}

void Deletions::Withdraw(const TypeFacts& type, const std::string& path, const iDatabase& design)
{
    Items& items = m_types[&type].items;
    if (const auto item = items.find(path); item != items.end())
        SetVoid(item->second);
    // Called returns a finished list, so voiding the records, which moves them within m_places,
    // can't disturb its search. Objects that are there yield no record and are passed over.
    for (const ClientObject& object : Called(type, path, design, false))
        if (Deletion* const deletion = WithUID(type, object.uid))
            SetVoid(*deletion);
}

void Deletions::SetVoid(Deletion& deletion)
{
    Change(deletion, [&] { deletion.isVoid = true; });
}

// Resolves the owner first, by calling itself, and then looks for the name within each owner
// found. The result can hold several objects, both deleted and present, since clients may have
// used a name more than once.
std::vector<ClientObject> Deletions::Called(const TypeFacts& type, const std::string& path, const iDatabase& design,
                                            bool isOwner)
{
    const StorageTable& table = StorageTable::Of(type);
    const ItemPath parts(table, path);
    const std::string name(parts.name.substr(0, parts.name.find('\n')));
    // A path with a UID leads to one object at most, and to none if that object now goes by
    // another name.
    if (name.size() < parts.name.size()) { // the UID stands behind it
        const ClientObject object = FindClientObject(&type, std::atoll(&path[name.size() + 1]), design);
        return NameOf(object, design) == name ? std::vector{object} : std::vector<ClientObject>();
    }
    // Starts with a single empty owner, which stands for the design itself, so a name without an
    // owner takes the same loop below.
    std::vector<ClientObject> owners{{}}, called;
    const DBUID* relation = type.id;
    std::string_view within = name;
    const auto qualifier = std::ranges::find(type.parents, table.qualifier, &ParentFacts::relation);
    if (parts.owner) {
        owners = Called(parts.owner->type, parts.owner->item.c_str(), design, true);
        relation = table.OwnerOfType(parts.owner->type)->id;
    } else if (const std::size_t dot = name.rfind('.'); qualifier != type.parents.end() && dot != name.npos) {
        // Without an owner in the path, a qualified name tells it: "A.b" looks up "A" as the owner
        // and then "b" within it.
        owners = Called(*qualifier->type, name.substr(0, dot), design, true);
        relation = table.qualifier;
        within.remove_prefix(dot + 1);
    }
    const Authorship library(Author::Library); // users may have given the name to others
    for (const ClientObject& owner : owners) {
        const Number number(owner.type, owner.uid);
        // Places that differ just in isVoid are neighbours, 0 before 1. An end at 1 leaves the
        // void ones out, and an end at 2 takes them in, so that a part can still be found under an
        // owner whose deletion was taken back.
        const auto end = m_places.lower_bound({number, &type, within, isOwner ? 2 : 1, nullptr});
        for (auto each = m_places.lower_bound({number, &type, within, 0, nullptr}); each != end; ++each)
            if (const auto uid = std::get<Deletion*>(*each)->uid)
                called.push_back(FindClientObject(&type, *uid, design));
        // An owner that is deleted itself has no object to search, so only the records can tell of
        // its parts.
        const iDBObject* const holder = owner.type ? owner.object : &design;
        const iDBObject* const there = holder ? holder->GetByKnownName(relation, name.c_str()) : nullptr;
        if (const auto uid = there ? ClientUIDOf(*there) : std::nullopt)
            called.push_back(FindClientObject(&type, *uid, design));
    }
    return called;
}

bool Deletions::HasAny(const TypeFacts& type)
{
    // Void records stay in the map, so a map that isn't empty proves nothing.
    return std::ranges::any_of(Of(type), [](const auto& each) { return !each.second.isVoid; });
}

Deletions::Deletion* Deletions::WithUID(const TypeFacts& type, std::int64_t uid)
{
    OfOneType& all = m_types[&type];
    const auto known = all.byUID.find(uid);
    const auto found = known == all.byUID.end() ? all.items.end() : all.items.find(known->second);
    // The index may be out of date: if UID 7 led to an item whose record was since overwritten by
    // an object without a UID, the entry for 7 remains. Comparing the UID keeps the wrong record
    // from being returned.
    return found != all.items.end() && found->second.uid == uid ? &found->second : nullptr;
}

SYS_String Deletions::NameOf(const Deletion& deletion, const iDatabase& design)
{
    // Goes up through the owners, so a part of a renamed owner gets the owner's present name in
    // front. The two overloads call each other until an owner is there or has no record.
    return NameBehind(StorageTable::Of(*deletion.type), NameOf(deletion.Owner(design), design), deletion.name);
}

SYS_String Deletions::NameOf(const ClientObject& object, const iDatabase& design)
{
    if (object.object)
        return ClientNameOf(StorageTable::Of(*object.object), *object.object);
    const Deletion* const deletion = Find(object);
    return deletion ? NameOf(*deletion, design) : SYS_String();
}

bool Deletions::Holds(const TypeFacts& type, const SYS_String& name, const iDBObject* owner)
{
    const Number number(owner ? TypeOf(owner->GetTypeID()->id) : nullptr, owner ? SavedUID(*owner).value_or(-1) : -1);
    const auto first = m_places.lower_bound({number, &type, name, 0, nullptr});
    // The first place at or after the key counts only if it sorts before the void ones of the same
    // name.
    return first != m_places.end() && *first < Place(number, &type, name, 1, nullptr);
}

void Deletions::Clear()
{
    // The places point into the records, so neither may be cleared without the other.
    m_types.clear();
    m_places.clear();
}

void Deletions::KeepItemsOf(const iDBObject& object)
{
    if (Authorship::Present() == Author::Library)
        return;
    OfOneType& known = m_types[&StorageTable::Of(object).type];
    // The item last read is kept for good. The latest item joins it unless a client makes the
    // change; then it lasts until ForgetItemsSaved.
    known.itemsKept.insert(LastItemRead(object));
    (Authorship::Present() == Author::Client ? known.itemsSaved : known.itemsKept).insert(LastItem(object));
}

void Deletions::ForgetItemsSaved()
{
    for (auto& [type, known] : m_types)
        known.itemsSaved.clear();
}

void Deletions::Follow(iDBObject& object)
{
    const StorageTable& table = StorageTable::Of(object);
    const auto uid = ClientUIDOf(object);
    if (uid)
        Free(table.type, *uid);
    if (Deletion* const deletion = uid ? WithUID(table.type, *uid) : nullptr) {
        const ClientObject owner = ClientOwnerOf(table, object);
        // Name and owner are part of the place, so they change together inside Change. Whether the
        // deletion is void stays as it was.
        Change(*deletion, [&] {
            deletion->name = ClientNameOf(table, object).c_str();
            deletion->ownerType = owner.type;
            deletion->ownerUID = owner.uid;
        });
    }
}

bool Deletions::Repeat(const iDatabase& design)
{
    // Gathers handles first and deletes afterwards, so the loops over the records have ended
    // before any object goes.
    std::vector<cHandle> again;
    for (const TypeFacts* type : AllTypes)
        for (const auto& [item, deletion] : Of(*type))
            if (iDBObject* const object = deletion.isFormer && !deletion.isVoid ? deletion.SentAgain(design) : nullptr)
                again.emplace_back().SetHandle(object);
    for (const cHandle& object : again)
        if (object.IsValid()) // it may have gone with another one
            object.GetHandle()->Delete();
    return !again.empty();
}

std::vector<Deletions::Deletion*> Deletions::PartsOf(const TypeFacts& type, std::int64_t uid) const
{
    std::vector<Deletion*> parts;
    const Number owner(&type, uid);
    // The owner comes first in a place and the null type sorts lowest, so all parts of one owner
    // stand in a single run from here. Void ones are included.
    for (auto part = m_places.lower_bound({owner, nullptr, {}, 0, nullptr});
         part != m_places.end() && std::get<Number>(*part) == owner; ++part)
        parts.push_back(std::get<Deletion*>(*part));
    return parts;
}

bool Deletions::StaysAway(const TypeFacts& type, std::int64_t uid)
{
    const auto& away = m_types[&type].away;
    // UID 130 is bit 2 of row 2. The cast to unsigned gives negative UIDs a row of their own as
    // well.
    const auto row = away.find(std::uint64_t(uid) / 64);
    return row != away.end() && row->second[std::uint64_t(uid) % 64];
}

void Deletions::SetAway(const TypeFacts& type, std::int64_t uid, bool isAway)
{
    // Flips the bit only if it differs, which makes the flip a plain set or reset and adds no row
    // for a UID that was not away.
    if (isAway != StaysAway(type, uid))
        m_types[&type].away[std::uint64_t(uid) / 64].flip(std::uint64_t(uid) % 64);
}

// As a command or a result does, and whatever belongs to it.
bool Deletions::EndsWithSession(const ClientObject& object)
{
    if (!object.type || !object.type->section)
        return object.type;
    // A present object ends with the session if its owner does, and so on upwards. A deleted one
    // is recognised by its UID being away without a record, which is how Enter leaves it.
    return object.object ? EndsWithSession(ClientOwnerOf(StorageTable::Of(*object.type), *object.object))
                         : Has(object) && !Find(object);
}

void Deletions::Enter(iDBObject& object)
{
    LeaveParts(object);
    const StorageTable& table = StorageTable::Of(object);
    const bool isKnown = IsKnownToClients(object);
    const auto uid = ClientUIDOf(object);
    const SYS_String name = ClientNameOf(table, object), last = LastItem(object);
    if (!(isKnown || IsInherited(object)) || (name.empty() && !(isKnown && uid)))
        return;
    std::string item = last.empty() ? PathOf(table, object) : std::string(last);
    OfOneType& known = m_types[&table.type];
    if (Deletion* const former = uid ? WithUID(table.type, *uid) : nullptr) { // a client has sent it again since
        // The place views the record's name, so it goes before the record. Both go before the
        // search for a namesake, or the object could meet its own former record there.
        m_places.erase(PlaceOf(*former));
        known.items.erase(known.byUID[*uid]);
    }
    const bool followsAnother = Authorship::Present() == Author::Nobody;
    if (uid)
        SetAway(table.type, *uid, !followsAnother);
    if (EndsWithSession({&table.type, -1, &object}))
        return;
    const auto namesake = known.items.find(item);
    // If objects 5 and 9 both had the item "R", the first is recorded under "R" and the second
    // under a key marked with 9. Without a UID there is nothing to mark it with, and the record of
    // the namesake is overwritten.
    if ((item.empty() || (namesake != known.items.end() && namesake->second.uid)) && uid)
        item = Marked(table, item, *uid);
    if (uid)
        known.byUID[*uid] = item;
    const ClientObject owner = ClientOwnerOf(table, object);
    const bool isFormer = Authorship::Present() == Author::Document;
    const Deletion entered{
        .type = &table.type,
        .name = name.c_str(),
        .uid = uid,
        .ownerType = owner.type,
        .ownerUID = owner.uid,
        .wasSent = IsUIDLocked(object),
        .isVoid = followsAnother,
        .isFormer = isFormer,
        .hadNamesakes = HadNamesakes(table, object),
        .key = IsUIDLocked(object) ? SYS_String() : KeyOf(object),
        .isOwn = !uid && IsOwnKey(KeyOf(object)) && (object.IsMadeByHost() || isFormer),
    };
    Deletion& deletion = known.items.try_emplace(item, entered).first->second;
    Change(deletion, [&] { deletion = entered; });
}

} // namespace sdb
