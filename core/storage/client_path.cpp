#include "core/storage/client_path.h"

#include "core/notes.h"
#include "core/storage/object_item.h"
#include "platform/database/author.h"

#include <functional>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

std::optional<std::int64_t> ClientUIDOf(const iDBObject& object)
{
    const auto uid = SavedUID(object);
    return IsNumberedByClient(object) || IsUIDLocked(object) ? uid : std::nullopt;
}

SYS_String ClientNameOf(const StorageTable& table, iDBObject& object)
{
    SYS_String name;
    if (!table.name)
        return name;
    object.GetProp(&ClientNameID(), name);
    if (name.empty())
        name = NameInPath(table, object);
    else if (name == NoName)
        name.clear();
    if (const std::size_t suffix = Note::Read<int>(&object, Note::SuffixLength); suffix < name.size())
        name.resize(name.size() - suffix);
    if (name.empty() && table.name->substitute)
        object.GetProp(table.type.Property(table.name->substitute)->id, name);
    int formerOwner = 0; // a user has moved the object out of it
    if (!table.qualifier || !object.GetProp(&ClientOwnerID(), formerOwner, 1) || !formerOwner)
        return name;
    iDBObject* const owner = ClientOwner(table, object).object;
    return owner ? NameBehind(table, ClientNameOf(StorageTable::Of(*owner), *owner), name) : name;
}

SYS_String NameBehind(const StorageTable& table, const SYS_String& owner, const SYS_String& name)
{
    const bool isRight = !table.qualifier || owner.empty() || name.empty() || name.starts_with(owner + ".");
    return isRight ? name : SYS_String(owner + "." + name.substr(name.rfind('.') + 1));
}

iDBObject* PresentOwnerOf(const StorageTable& table, const iDBObject& object)
{
    for (const StorageTable::Entry& entry : table.owners)
        if (iDBObject* const owner = object.GetParent(entry.id))
            return owner;
    return table.qualifier ? object.GetParent(table.qualifier) : nullptr;
}

ClientOwner::ClientOwner(const StorageTable& table, const iDBObject& owned) : object(PresentOwnerOf(table, owned))
{
    // Clients know nothing of where one of the host's own is, but the host may have deleted its owner.
    if (int number = 0; !(object && !IsKnownToClients(owned)) && owned.GetProp(&ClientOwnerID(), number, 1) && number) {
        type = TypeOf(number);
        owned.GetProp(&ClientOwnerID(), uid);
        object = type ? owned.GetDatabase()->GetByUID(type->id, uid) : nullptr;
    } else if (object) {
        type = TypeOf(object->GetTypeID()->id);
        object->GetUID(uid);
    }
}

void SetClientOwner(iDBObject& object, const iDBObject& owner)
{
    if (std::int64_t uid = -1; owner.GetUID(uid))
        SetClientOwner(object, *TypeOf(owner.GetTypeID()->id), uid);
}

void SetClientOwner(iDBObject& object, const TypeFacts& ownerType, std::int64_t ownerUID)
{
    object.SetProp(&ClientOwnerID(), ownerUID, 0);
    object.SetProp(&ClientOwnerID(), ownerType.id->id, 1);
}

bool HadNamesakes(const StorageTable& table, const iDBObject& object)
{
    const SYS_String item = IsUIDLocked(object) ? SYS_String() : LastItemRead(object);
    const ItemPath path(table, item.c_str());
    return path.name != path.NameWithout(SavedUID(object));
}

std::size_t ClientKeyOf(std::string_view name, iDBObject* owner)
{
    if (!owner)
        return std::hash<std::string_view>()(name);
    const SYS_String ownerName = ClientNameOf(StorageTable::Of(*owner), *owner);
    if (name.starts_with(ownerName + "."))
        name.remove_prefix(ownerName.size() + 1);
    return std::hash<std::string_view>()(name) * 31 + std::hash<const void*>()(owner);
}

std::size_t ClientKeyOf(std::string_view name, const ClientOwner& owner)
{
    return ClientKeyOf(name, owner.object) + (owner.object ? 0 : std::size_t(owner.uid + 1));
}

static SYS_String ClientNameIn(const StorageTable& table, iStorageItem& item)
{
    const auto uid = UIDIn(item);
    const SYS_String name(std::string(ItemPath(table, item.ViewName()).NameWithout(uid)));
    const SYS_String told = NameIn(table, item);
    return !uid && name.starts_with(told + "\n") ? told : name; // a number may stand behind it
}

void LearnClientPath(const StorageTable& table, iDBObject& object, iStorageItem& item, const iDBObject* owner)
{
    if (!IsKnownToClients(object) || IsUIDLocked(object)) // then clients tell it themselves
        return;
    const SYS_String name = ClientNameIn(table, item);
    SYS_String knownName;
    if (object.GetProp(&ClientNameID(), knownName); name != (knownName.empty() ? NameInPath(table, object) : knownName))
        object.SetProp(&ClientNameID(), name);
    // The name of a pin begins with that of the component to which its client has given it.
    const iDBObject* const present = table.qualifier ? object.GetParent(table.qualifier) : nullptr;
    const std::size_t end = name.rfind('.');
    if (present && end != name.npos && !name.starts_with(StoredName(*present) + ".")) {
        const Authorship library(Author::Library);
        owner = object.GetDatabase()->GetByKnownName(present->GetTypeID(), name.substr(0, end).c_str());
    }
    if (!owner)
        return;
    if (owner != SavedOwnerOf(table, object))
        return SetClientOwner(object, *owner);
    // Whatever has spoken of the object before its own item has made it without an owner.
    if (int known = 0; object.GetProp(&ClientOwnerID(), known, 1) && known)
        object.SetProp(&ClientOwnerID(), 0, 1);
}

} // namespace sdb
