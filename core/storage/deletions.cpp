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

// An inherited item may still tell of the owner, and what the host has given it is nobody else's now.
static void LeaveParts(iDBObject& owner)
{
    for (const ChildFacts& relation : StorageTable::Of(owner).type.children)
        ForChildren(owner, relation.id, [&](iDBObject& child) {
            if (SavedOwnerOf(StorageTable::Of(child), child) != &owner)
                return;
            if (IsInherited(child))
                child.SetFlag(&DBUID_Modified, WholeObject, true);
            if (IsKnownToClients(owner) && !IsKnownToClients(child))
                SetClientOwner(child, owner);
        });
}

void Deletions::Register(const TypeFacts& type, const std::string& item, bool isDecided)
{
    const Deletion deletion{.type = &type, .name = item, .isDecided = isDecided};
    m_types[&type].items.try_emplace(item, deletion).first->second.isVoid = false;
}

void Deletions::Withdraw(const TypeFacts& type, const std::string& path, const iDatabase& design)
{
    const StorageTable& table = StorageTable::Of(type);
    Items& items = m_types[&type].items;
    const auto withdraw = [&](auto& deletion, const std::string& known) {
        return !deletion.isVoid && HasPath(table, known, deletion.uid, path) && (deletion.isVoid = true);
    };
    // All items of one name follow each other, and a path that tells the UID is that of one item.
    const auto exact = items.find(path);
    const bool tellsUID =
        exact != items.end() && exact->second.uid && path.find(MarkOf(exact->second.uid)) != path.npos;
    const std::string beginning = tellsUID ? path : path.substr(0, path.find('\n'));
    bool isFound = false;
    for (auto each = items.lower_bound(beginning); each != items.end() && each->first < beginning + '\v'; ++each)
        isFound |= withdraw(each->second, each->first);
    if (isFound)
        return;
    for (auto& [item, deletion] : items) // a client may have sent it again under another name
        if (deletion.uid && !deletion.isVoid)
            withdraw(deletion, PresentPathOf(FindClientObject(&type, *deletion.uid, design), design));
}

std::string Deletions::PresentPathOf(const ClientObject& object, const iDatabase& design)
{
    const Deletion* const deletion = Find(object);
    if (!deletion && !object.object)
        return "";
    const StorageTable& table = StorageTable::Of(*object.type);
    const SYS_String name = NameOf(object, design);
    const ClientObject owner = deletion ? deletion->Owner(design) : ClientOwnerOf(table, *object.object);
    const std::string path = name.empty() ? MarkOf(object.uid) : std::string(name);
    return owner.type && !table.owners.empty() ? path + EndOf(*owner.type, PresentPathOf(owner, design)) : path;
}

bool Deletions::HasAny(const TypeFacts& type)
{
    return std::ranges::any_of(Of(type), [](const auto& each) { return !each.second.isVoid; });
}

Deletions::Deletion* Deletions::WithUID(const TypeFacts& type, std::int64_t uid)
{
    OfOneType& all = m_types[&type];
    const auto known = all.byUID.find(uid);
    const auto found = known == all.byUID.end() ? all.items.end() : all.items.find(known->second);
    return found != all.items.end() && found->second.uid == uid ? &found->second : nullptr;
}

SYS_String Deletions::NameOf(const Deletion& deletion, const iDatabase& design)
{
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
    const std::int64_t ownerUID = owner ? SavedUID(*owner).value_or(-1) : -1;
    return std::ranges::any_of(Of(type), [&](const auto& item) {
        return !item.second.isVoid && item.second.name == name && (!owner || item.second.ownerUID == ownerUID);
    });
}

void Deletions::Clear()
{
    m_types.clear();
    m_parts.clear();
}

void Deletions::Follow(iDBObject& object)
{
    const StorageTable& table = StorageTable::Of(object);
    if (Authorship::Present() == Author::Library)
        m_types[&table.type].byLibrary.insert(LastItem(object));
    const auto uid = ClientUIDOf(object);
    if (Deletion* const deletion = uid ? WithUID(table.type, *uid) : nullptr) {
        const ClientObject owner = ClientOwnerOf(table, object);
        deletion->name = ClientNameOf(table, object).c_str();
        deletion->ownerType = owner.type;
        deletion->ownerUID = owner.uid;
    }
}

std::vector<Deletions::Number> Deletions::PartsOf(const TypeFacts& type, std::int64_t uid) const
{
    std::vector<Number> parts;
    const Number owner{&type, uid};
    for (auto part = m_parts.lower_bound({owner, {}}); part != m_parts.end() && part->first == owner; ++part)
        parts.push_back(part->second);
    return parts;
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
    if (uid && WithUID(table.type, *uid)) // a client has sent it again since
        known.items.erase(known.byUID[*uid]);
    const auto namesake = known.items.find(item);
    if ((item.empty() || (namesake != known.items.end() && namesake->second.uid)) && uid)
        item += MarkOf(uid);
    if (uid)
        known.byUID[*uid] = item;
    const ClientObject owner = ClientOwnerOf(table, object);
    if (uid && owner.type)
        m_parts.insert({{owner.type, owner.uid}, {&table.type, *uid}});
    // Commands and results end with the session, and so does what belongs to them.
    const bool isDecided = isKnown && table.type.section && (!owner.type || owner.type->section);
    known.items.insert_or_assign(item, Deletion{&table.type, name.c_str(), uid, owner.type, owner.uid, isDecided,
                                                IsUIDLocked(object), Authorship::Present() == Author::Nobody, false,
                                                HadNamesakes(table, object), KeyOf(object)});
}

} // namespace sdb
