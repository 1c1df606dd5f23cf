#include "core/storage/own_keys.h"

#include "core/notes.h"
#include "core/storage/client_path.h"

#include <algorithm>

using namespace qor_ns::SDBAIF;

namespace sdb {

void OwnKeys::Learn(iStorageItem& root)
{
    ForSections(root, [&](const TypeFacts& type, iStorageItem& section) {
        ForChildren(section, [&](const iStorageItem& item) {
            if (const SYS_String key = item.GetStringAttribute("own"); !key.empty())
                m_taken[&type].try_emplace(key.c_str(), 1);
        });
    });
}

void OwnKeys::GiveAll(const iDatabase& design)
{
    for (const TypeFacts* type : AllTypes)
        if (StorageTable::Of(*type).comesBack)
            ForChildren(design, type->id, [&](iDBObject& object) {
                if (!IsKnownToClients(object))
                    Give(object);
            });
}

SYS_String OwnKeys::Give(iDBObject& object)
{
    if (const SYS_String known = OwnKeyOf(object); !known.empty() || IsKnownToClients(object))
        return known;
    const std::string path = PathOf(object);
    const std::size_t nameEnd = std::min(path.find('\n'), path.size());
    if (nameEnd == 0)
        return {};
    auto& taken = m_taken[&StorageTable::Of(object).type];
    std::string key = path;
    if (const auto [former, isFree] = taken.try_emplace(path, 1); !isFree) {
        int& next = former->second; // stays where it is
        do
            key = path.substr(0, nameEnd) + "_(" + std::to_string(next++) + ")" + path.substr(nameEnd);
        while (!taken.try_emplace(key, 1).second);
    }
    Note::Write(&object, Note::OwnKey, SYS_String(key));
    return key;
}

std::string OwnKeys::PathOf(iDBObject& object)
{
    const StorageTable& table = StorageTable::Of(object);
    const std::string name = ClientNameOf(table, object).c_str(); // that of an item ends at a zero byte
    iDBObject* const owner = table.owners.empty() ? nullptr : PresentOwnerOf(table, object);
    if (!owner)
        return name;
    const SYS_String key = Give(*owner);
    return name + EndOf(StorageTable::Of(*owner).type, key.empty() ? SYS_String(PathOf(*owner)) : key);
}

} // namespace sdb
