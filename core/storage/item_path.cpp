/*
 * Looks up items and sections, tells whether an item is deleted, and takes paths apart and builds
 * them. ItemPath finds where the name ends and the owner begins; Marked, NameWithout and PathsOf
 * rely on that boundary to put a mark in or take it off without touching the owner.
 */
#include "core/storage/item_path.h"

#include "schema/common/storage/value.h"

#include <algorithm>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

iStorageItem* ItemIn(iStorageItem* section, const std::string& name)
{
    return section && !name.empty() ? section->GetChild(name.c_str()) : nullptr;
}

iStorageItem* ItemIn(iStorageItem& root, const TypeFacts& type, const std::string& name)
{
    return ItemIn(root.GetChild(type.id->key), name);
}

iStorageItem* RootAbove(const iStorageItem& objectItem)
{
    const iStorageItem* const section = objectItem.GetParent();
    return section ? section->GetParent() : nullptr;
}

bool IsDeleted(const iStorageItem& item)
{
    // A nonzero mark isn't enough: its level must not be above that of the item.
    return item.GetIntAttribute("deleted") && item.GetLevel() >= item.GetLevel("deleted");
}

void MarkDeleted(iStorageItem& item)
{
    if (!IsDeleted(item))
        item.SetIntAttribute("deleted", 1);
}

ItemPath::ItemPath(const StorageTable& table, std::string_view item) : name(item)
{
    if (table.owners.empty())
        return;
    for (std::size_t begin = item.find('\n'), end; begin != item.npos; begin = end) {
        end = item.find('\n', begin + 1);
        const TypeFacts* const type = end == item.npos ? nullptr : TypeNamed(item.substr(begin + 1, end - begin - 1));
        if (type && table.OwnerOfType(*type)) {
            // Stays a view into the text that was passed in, which has to outlive it; the owner
            // holds copies.
            name = item.substr(0, begin);
            const std::string_view ownerItem = item.substr(end + 1);
            // The owner's item may end with an owner of its own, which isn't part of its name.
            const std::string_view ownerName = ItemPath(StorageTable::Of(*type), ownerItem).name;
            owner.emplace(Reference{*type, std::string(ownerName), std::string(ownerItem)});
            return;
        }
    }
}

std::string MarkOf(std::optional<std::int64_t> number)
{
    // Without a number, the mark is a bare line feed.
    return '\n' + (number ? std::to_string(*number) : "");
}

std::string Marked(const StorageTable& table, const std::string& path, std::int64_t number)
{
    const std::size_t nameEnd = ItemPath(table, path).name.size();
    // For "Value\nBeoComponent\nC6" and 12, the result is "Value\n12\nBeoComponent\nC6".
    return path.substr(0, nameEnd) + MarkOf(number) + path.substr(nameEnd);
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

std::array<std::string, 2> PathsOf(const StorageTable& table, iStorageItem& item)
{
    const auto uid = UIDIn(item);
    const ItemPath path(table, item.ViewName());
    // The UID is taken off first, so that it can't stand there twice: with the UID 12, both "C6"
    // and "C6\n12" give "C6" and "C6\n12".
    const std::string name(path.NameWithout(uid)), end(item.ViewName().substr(path.name.size()));
    return {name + end, name + MarkOf(uid) + end};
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

} // namespace sdb
