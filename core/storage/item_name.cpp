/*
 * Works out under which item name an object is stored, and reads name, owner and UID back from an
 * item. Two notes on the object carry the state: the item it was read from, and the one it was
 * saved to where that differs. LastItem combines them, and ItemOf falls back on PathOf when that
 * yields nothing. A path ends with the item of the owner, so ItemOf, HasLostOwner and OwnerOf call
 * each other up the chain of owners.
 */
#include "core/storage/item_name.h"

#include "core/notes.h"
#include "platform/database/author.h"
#include "platform/database/uid.h"
#include "schema/common/storage/value.h"

#include <algorithm>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

const char NoItem[] = "\n"; // saved without one, so that another object could take over the item that was read

} // namespace

ItemPath::ItemPath(const StorageTable& table, std::string_view item) : name(item)
{
    if (table.owners.empty())
        return;
    // The line feed that ends one part begins the next, so a number behind the name is passed
    // over: with BeoComponent as a possible owner, "Value\n12\nBeoComponent\nC6" splits into
    // "Value\n12" and "C6".
    for (std::size_t begin = item.find('\n'), end; begin != item.npos; begin = end) {
        end = item.find('\n', begin + 1);
        const TypeFacts* const type = end == item.npos ? nullptr : TypeNamed(item.substr(begin + 1, end - begin - 1));
        if (type && table.OwnerOfType(*type)) {
            name = item.substr(0, begin);
            const std::string_view ownerItem = item.substr(end + 1);
            const std::string_view ownerName = ItemPath(StorageTable::Of(*type), ownerItem).name;
            owner.emplace(Reference{*type, std::string(ownerName), std::string(ownerItem)});
            return;
        }
    }
}

SYS_String NameIn(const StorageTable& table, iStorageItem& item)
{
    const iStorageItem* const child = item.GetChild("Name", false, true);
    SYS_String name = child ? child->GetStringAttribute("value") : item.GetStringAttribute("Name");
    return name.empty() ? std::string(ItemPath(table, item.ViewName()).name) : name;
}

std::optional<std::int64_t> UIDIn(iStorageItem& item)
{
    const iStorageItem* const child = item.GetChild("-UID");
    return child ? ReadUID(*child) : std::nullopt;
}

SYS_String ItemOf(const StorageTable& table, iDBObject& object)
{
    // An object without a name has no item, whatever its notes say.
    if (table.NameOf(object).c_str()[0] == '\0')
        return {};
    if (SYS_String item = LastItem(object); !item.empty())
        return item;
    return HasLostOwner(table, object) ? "" : PathOf(table, object);
}

bool HasOwner(const StorageTable& table, const iDBObject& object)
{
    return std::ranges::any_of(table.owners, [&](const auto& owner) { return object.GetParent(owner.id); });
}

bool HasLostOwner(const StorageTable& table, const iDBObject& object)
{
    // A saved UID below FirstOwnUID exempts an object, even when none of its owners has an item.
    const auto uid = SavedUID(object);
    return HasOwner(table, object) && !(uid && *uid < FirstOwnUID) && !OwnerOf(table, object);
}

iDBObject* OwnerOf(const StorageTable& table, const iDBObject& object)
{
    // A parent whose type doesn't come back, or that has no item itself, is passed over for the
    // next relation.
    for (const StorageTable::Entry& entry : table.owners)
        if (iDBObject* owner = object.GetParent(entry.id))
            if (const StorageTable& owners = StorageTable::Of(*owner);
                owners.comesBack && !ItemOf(owners, *owner).empty())
                return owner;
    return nullptr;
}

SYS_String NameInPath(const StorageTable& table, iDBObject& object)
{
    const SYS_String name = StoredName(object);
    return name.empty() ? table.NameOf(object) : name;
}

std::string PathOf(const StorageTable& table, iDBObject& object,
                   SYS_String (*ownerItem)(const StorageTable&, iDBObject&))
{
    iDBObject* const owner = OwnerOf(table, object);
    // The path noted on the object counts only as long as no owner is found.
    if (const SYS_String left = Note::Read<SYS_String>(&object, Note::PathLeft); !left.empty() && !owner)
        return left;
    SYS_String name;
    if (!object.GetProp(&ClientNameID(), name) || name.empty())
        name = NameInPath(table, object);
    std::string path = name.c_str(); // that of an item ends at a zero byte
    if (owner)
        path.append("\n")
            .append(owner->GetTypeID()->key)
            .append("\n")
            .append(ownerItem(StorageTable::Of(*owner), *owner));
    return path;
}

SYS_String LastingItem(const StorageTable& table, iDBObject& object)
{
    const SYS_String last = LastItem(object);
    const std::string path = PathOf(table, object, LastingItem);
    // With the path "C6", a last item "C6\n12" stays with its number, while "C7\n12" gives way to
    // "C6".
    return last.starts_with(path + '\n') ? last : SYS_String(path);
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
    // Otherwise an item saved earlier would still win over the one just read.
    Note::Write(&object, Note::ItemSaved, SYS_String());
}

void SetItemSaved(iDBObject& object, const SYS_String& item)
{
    // An empty note stands for the item that was read, so having none at all needs NoItem. After
    // reading "C6", saving to "C6" notes nothing, saving to "C7" notes "C7", and saving without an
    // item notes NoItem.
    Note::Write(&object, Note::ItemSaved,
                item == LastItemRead(object) ? SYS_String()
                : item.empty()               ? SYS_String(NoItem)
                                             : item);
}

} // namespace sdb
