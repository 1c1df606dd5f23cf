/*
 * Works out the name, UID and owner by which clients know an object, from what is recorded on it
 * and, failing that, from its present state. ClientNameOf and ClientOwnerOf depend on each other:
 * a moved object's name is put behind that of its recorded owner, whose own name is found in the
 * same way. SetClientOwner writes the record that both of them read.
 */
#include "core/storage/client_path.h"

#include "core/notes.h"
#include "core/storage/object_item.h"
#include "platform/database/author.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

std::optional<std::int64_t> ClientUIDOf(const iDBObject& object)
{
    const auto uid = SavedUID(object);
    // A UID from FirstOwnUID upwards counts only if it is locked.
    return uid && (*uid < FirstOwnUID || IsUIDLocked(object)) ? uid : std::nullopt;
}

SYS_String ClientNameOf(const StorageTable& table, iDBObject& object)
{
    SYS_String name;
    if (!table.name)
        return name;
    // The recorded name goes first. An empty record means that there is none, so NoName has to
    // stand for a name that is known to be empty.
    object.GetProp(&ClientNameID(), name);
    if (name.empty())
        name = NameInPath(table, object);
    else if (name == NoName)
        name.clear();
    // With a suffix length of 4, "A1_(2)" becomes "A1". A suffix as long as the whole name is left
    // alone, so this never empties a name.
    if (const std::size_t suffix = Note::Read<int>(&object, Note::SuffixLength); suffix < name.size())
        name.resize(name.size() - suffix);
    if (name.empty() && table.name->substitute)
        object.GetProp(table.type.Property(table.name->substitute)->id, name);
    int formerOwner = 0; // a user has moved the object out of it
    if (!table.qualifier || !object.GetProp(&ClientOwnerID(), formerOwner, 1) || !formerOwner)
        return name;
    iDBObject* const owner = ClientOwnerOf(table, object).object;
    return owner ? NameBehind(table, ClientNameOf(StorageTable::Of(*owner), *owner), name) : name;
}

SYS_String NameBehind(const StorageTable& table, const SYS_String& owner, const SYS_String& name)
{
    const bool isRight = !table.qualifier || owner.empty() || name.empty() || name.starts_with(owner + ".");
    // Owner "U2" and name "U1.3" give "U2.3". The dot in the comparison keeps "U1" from passing as
    // the beginning of "U10.3". A name without a dot is kept whole behind the owner, as npos + 1
    // is 0.
    return isRight ? name : SYS_String(owner + "." + name.substr(name.rfind('.') + 1));
}

iDBObject* PresentOwnerOf(const StorageTable& table, const iDBObject& object)
{
    // The first entry that has a parent wins, so the order of the table counts. The qualifier is
    // the last resort.
    for (const StorageTable::Entry& entry : table.owners)
        if (iDBObject* const owner = object.GetParent(entry.id))
            return owner;
    return table.qualifier ? object.GetParent(table.qualifier) : nullptr;
}

ClientObject FindClientObject(const TypeFacts* type, std::int64_t uid, const iDatabase& design)
{
    return {type, uid, type ? design.GetByUID(type->id, uid) : nullptr};
}

ClientObject AsClientObject(iDBObject* object)
{
    std::int64_t uid = -1;
    if (object)
        object->GetUID(uid);
    return {object ? TypeOf(object->GetTypeID()->id) : nullptr, uid, object};
}

ClientObject ClientOwnerOf(const StorageTable& table, const iDBObject& object)
{
    iDBObject* const present = PresentOwnerOf(table, object);
    // Clients know nothing of where one of the host's own is, but the host may have deleted its owner.
    if (int number = 0;
        !(present && !IsKnownToClients(object)) && object.GetProp(&ClientOwnerID(), number, 1) && number) {
        // Index 1 holds the number of the owner's type, where 0 means that nothing is recorded,
        // and index 0 holds its UID.
        std::int64_t uid = -1;
        object.GetProp(&ClientOwnerID(), uid);
        return FindClientObject(TypeOf(number), uid, *object.GetDatabase());
    }
    return AsClientObject(present);
}

void SetClientOwner(iDBObject& object, const iDBObject& owner)
{
    // An owner without a UID leaves the former record as it is.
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
    // If the item's name changes when the UID is taken out, the file needed the UID to tell
    // namesakes apart.
    const ItemPath path(table, item.c_str());
    return path.name != path.NameWithout(SavedUID(object));
}

} // namespace sdb
