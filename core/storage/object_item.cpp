/*
 * Answers which item an object has from two notes on it, the item last read and the item last
 * saved. Without either, ItemOf builds a path from the object's name and the item of its owner, so
 * the question climbs from owner to owner. Renaming therefore doesn't change the item of an object
 * that has one.
 */
#include "core/storage/object_item.h"

#include "core/notes.h"
#include "core/storage/client_path.h"

#include <algorithm>

using namespace qor_ns::SDBAIF;

namespace sdb {

// Saved without one, so that another object could take over the item that was read.
static const char NoItem[] = "\n";

bool IsSaved(const StorageTable& table, iDBObject& object)
{
    return table.comesBack && !ItemOf(table, object).empty();
}

iDBObject* SavedOwnerOf(const StorageTable& table, const iDBObject& object)
{
    // Owners without an item name don't count, here as in HasOwner. HasLostOwner relies on both
    // using the same rule.
    for (const StorageTable::Entry& entry : table.owners)
        if (iDBObject* owner = entry.item.empty() ? nullptr : object.GetParent(entry.id))
            if (IsSaved(StorageTable::Of(*owner), *owner))
                return owner;
    return nullptr;
}

bool HasOwner(const StorageTable& table, const iDBObject& object)
{
    return std::ranges::any_of(table.owners,
                               [&](const auto& owner) { return !owner.item.empty() && object.GetParent(owner.id); });
}

bool HasLostOwner(const StorageTable& table, const iDBObject& object)
{
    const auto uid = SavedUID(object);
    return HasOwner(table, object) && !(uid && *uid < FirstOwnUID) && !SavedOwnerOf(table, object);
}

SYS_String NameInPath(const StorageTable& table, iDBObject& object)
{
    const SYS_String name = StoredName(object);
    return name.empty() ? table.NameOf(object) : name;
}

SYS_String AwaitedNameOf(const iDBObject& object)
{
    // The note holds the present name, a line feed and the awaited name. With "A\nB", an object
    // stored as "A" awaits "B". Once it is renamed to "C", the start no longer fits and nothing is
    // awaited.
    const SYS_String names = Note::Read<SYS_String>(&object, Note::AwaitedName), present = StoredName(object) + "\n";
    return names.starts_with(present) ? SYS_String(names.substr(present.size())) : SYS_String();
}

std::string PathOf(const StorageTable& table, iDBObject& object)
{
    std::string path = ClientNameOf(table, object).c_str(); // that of an item ends at a zero byte
    if (path.empty())
        path = NameInPath(table, object).c_str();
    // The owner that clients know goes first, but an unsaved one has no item to end the path with.
    iDBObject* owner = table.owners.empty() ? nullptr : ClientOwnerOf(table, object).object;
    if (!owner || !IsSaved(StorageTable::Of(*owner), *owner))
        owner = SavedOwnerOf(table, object);
    if (!owner)
        return path;
    const StorageTable& owners = StorageTable::Of(*owner);
    return path + EndOf(owners.type, ItemOf(owners, *owner));
}

SYS_String ItemOf(const StorageTable& table, iDBObject& object)
{
    if (table.NameOf(object).c_str()[0] == '\0')
        return {};
    if (SYS_String item = LastItem(object); !item.empty())
        return item;
    return HasLostOwner(table, object) ? "" : PathOf(table, object);
}

SYS_String LastItem(const iDBObject& object)
{
    const SYS_String saved = Note::Read<SYS_String>(&object, Note::ItemSaved);
    return saved.empty() ? LastItemRead(object) : saved == NoItem ? SYS_String() : saved;
}

SYS_String LastItemRead(const iDBObject& object)
{
    return Note::Read<SYS_String>(&object, Note::ItemRead);
}

void SetItemRead(iDBObject& object, const SYS_String& item)
{
    Note::Write(&object, Note::ItemRead, item);
    // A former save would otherwise hide the item just read.
    Note::Write(&object, Note::ItemSaved, SYS_String());
}

void SetItemSaved(iDBObject& object, const SYS_String& item)
{
    // If "A" was read, saving to "A" notes nothing, saving to "B" notes "B", and saving without an
    // item notes the mark. So an empty note can stand for "as read".
    Note::Write(&object, Note::ItemSaved,
                item == LastItemRead(object) ? SYS_String()
                : item.empty()               ? SYS_String(NoItem)
                                             : item);
}

} // namespace sdb
