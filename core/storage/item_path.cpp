#include "core/storage/item_path.h"

#include "core/notes.h"
#include "core/storage/client_path.h"
#include "platform/database/uid.h"
#include "schema/common/storage/value.h"

#include <algorithm>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

// Saved without one, so that another object could take over the item that was read.
static const char NoItem[] = "\n";

iStorageItem* ItemIn(iStorageItem& root, const TypeFacts& type, const SYS_String& name)
{
    iStorageItem* const section = root.GetChild(type.id->key);
    return section && !name.empty() ? section->GetChild(name.c_str()) : nullptr;
}

bool IsDeleted(const iStorageItem& item)
{
    return item.GetIntAttribute("deleted") && item.GetLevel() >= item.GetLevel("deleted");
}

ItemPath::ItemPath(const StorageTable& table, std::string_view item) : name(item)
{
    if (table.owners.empty())
        return;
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

std::string MarkOf(std::optional<std::int64_t> number)
{
    return '\n' + (number ? std::to_string(*number) : "");
}

std::string EndOf(const TypeFacts& ownerType, const SYS_String& ownerItem)
{
    return std::string("\n") + ownerType.id->key + '\n' + ownerItem.c_str();
}

std::string_view ItemPath::NameWithout(std::optional<std::int64_t> uid) const
{
    const std::string mark = MarkOf(uid);
    return name.ends_with(mark) ? name.substr(0, name.size() - mark.size()) : name;
}

bool HasPath(const StorageTable& table, std::string_view item, std::optional<std::int64_t> uid, std::string_view path)
{
    const auto partsOf = [&](std::string_view each) {
        const ItemPath parts(table, each);
        return std::pair(parts.NameWithout(uid), parts.owner ? parts.owner->item : SYS_String());
    };
    return item == path || partsOf(item) == partsOf(path);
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
    if (table.NameOf(object).c_str()[0] == '\0')
        return {};
    if (SYS_String item = LastItem(object); !item.empty())
        return item;
    return HasLostOwner(table, object) ? "" : PathOf(table, object);
}

bool IsSaved(const StorageTable& table, iDBObject& object)
{
    return table.comesBack && !ItemOf(table, object).empty();
}

iDBObject* OwnerOf(const StorageTable& table, const iDBObject& object)
{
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
    return HasOwner(table, object) && !(uid && *uid < FirstOwnUID) && !OwnerOf(table, object);
}

SYS_String NameInPath(const StorageTable& table, iDBObject& object)
{
    const SYS_String name = StoredName(object);
    return name.empty() ? table.NameOf(object) : name;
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
    Note::Write(&object, Note::ItemSaved, SYS_String());
}

void SetItemSaved(iDBObject& object, const SYS_String& item)
{
    Note::Write(&object, Note::ItemSaved,
                item == LastItemRead(object) ? SYS_String()
                : item.empty()               ? SYS_String(NoItem)
                                             : item);
}

} // namespace sdb
