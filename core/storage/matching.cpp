#include "core/storage/matching.h"

#include "platform/core/storage_tree.h"
#include "platform/database/loader.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/value.h"

#include <algorithm>
#include <map>
#include <unordered_map>

using namespace qor_ns;

namespace sdb {

namespace {

class Matching {
public:
    Matching(const StorageTable& table, ItemFinder& finder) : m_table(table), m_finder(finder) {}

    void Gather(iStorageItem& section, const std::vector<iDBObject*>& objects)
    {
        iStorageItem* item;
        for (SCL::tHandle<void> cursor; section.GetNextChild(cursor, &item);) {
            Namesakes& namesakes = m_paths[PathIn(*item)];
            if (!m_finder.Known(m_table.type, item->GetName()))
                namesakes.items.push_back(item);
        }
        for (iDBObject* object : objects)
            if (const auto path = m_paths.find(PathOf(*object)); path != m_paths.end())
                path->second.objects.push_back(object);
    }

    void ByPath()
    {
        for (auto& [path, namesakes] : m_paths) {
            if (namesakes.items.size() + namesakes.objects.size() > 2) {
                MatchBy(namesakes, [&](iStorageItem* item, iDBObject* object) {
                    const auto uid = item ? UIDIn(*item) : SavedUID(*object);
                    return uid ? std::to_string(*uid) : "";
                });
                MatchBy(namesakes, [&](iStorageItem* item, iDBObject* object) { return SentValues(item, object); });
            }
            MatchBy(namesakes, [](iStorageItem*, iDBObject*) { return "any"; });
        }
    }

    void ByUID()
    {
        for (const auto& [path, namesakes] : m_paths)
            for (iStorageItem* item : namesakes.items) {
                const auto uid = IsDeleted(*item) ? std::nullopt : UIDIn(*item);
                iDBObject* const object = uid ? m_finder.FindFree(m_table.type, *uid) : nullptr;
                if (object && !m_paths.contains(PathOf(*object)))
                    m_finder.Assign(m_table.type, *object, item->GetName());
            }
    }

private:
    // What has no partner yet, of one path.
    struct Namesakes {
        std::vector<iStorageItem*> items;
        std::vector<iDBObject*> objects;
    };

    static std::size_t Path(std::string_view name, const void* owner)
    {
        return std::hash<std::string_view>()(name) + 0x9E3779B97F4A7C15 * std::hash<const void*>()(owner);
    }
    std::size_t PathIn(iStorageItem& item) const
    {
        const auto owner = m_finder.OwnerIn(m_table, item);
        const iDBObject* const object = owner ? m_finder.Find(*owner) : nullptr;
        return Path(NameIn(m_table, item), owner && !object ? static_cast<const void*>(this) : object);
    }
    std::size_t PathOf(iDBObject& object) const
    {
        return Path(NameInPath(m_table, object).c_str(), OwnerOf(m_table, object));
    }

    // In their order, but a deletion must not take the object of its successor. An empty key has no partner.
    template <class KeyOf> void MatchBy(Namesakes& namesakes, KeyOf keyOf)
    {
        auto& [items, objects] = namesakes;
        if (items.empty() || objects.empty())
            return;
        std::multimap<std::string, iDBObject*> byKey;
        for (iDBObject* object : objects)
            byKey.emplace(keyOf(nullptr, object), object);
        std::stable_partition(items.begin(), items.end(), [](const iStorageItem* item) { return !IsDeleted(*item); });
        std::erase_if(items, [&](iStorageItem* item) {
            const std::string key = keyOf(item, nullptr);
            const auto found = byKey.lower_bound(key);
            if (key.empty() || found == byKey.end() || found->first != key)
                return false;
            m_finder.Assign(m_table.type, *found->second, item->GetName());
            byKey.erase(found);
            return true;
        });
        std::erase_if(objects, [&](const iDBObject* object) { return m_finder.Item(m_table.type, LastItem(*object)); });
    }

    // The shape and the properties that clients send. Of an item, what it doesn't tell is the default.
    std::string SentValues(iStorageItem* item, iDBObject* object) const
    {
        if (item && IsDeleted(*item))
            return {};
        const AnyHandle handle(m_table.type, object);
        iStorageItem& scratch = *m_scratch.GetRoot();
        std::string values;
        for (const StorageTable::Entry& entry : m_table.entries) {
            const iStorageItem* const told = item ? item->GetChild(entry.item.data()) : nullptr;
            if (entry.form == StorageTable::Entry::Form::Shape) {
                if (!told)
                    SYSDB::External::cLoader::SaveGeometry(&scratch, handle);
                values += (told ? told : &scratch)->ViewAttribute("shape").value_or("");
            } else if (entry.property && entry.property != m_table.name && entry.property->code >= 0) {
                const auto value = told ? ReadValue(*told, "value", *entry.property) : std::nullopt;
                WriteValue(scratch, "value", *entry.property, value ? *value : handle.GetValue(*entry.property));
                values += scratch.ViewAttribute("value").value_or("");
            }
            values += '\0';
        }
        return values;
    }

    const StorageTable& m_table;
    ItemFinder& m_finder;
    std::unordered_map<std::size_t, Namesakes> m_paths; // those that the items tell
    const SCL::cStorageTree m_scratch;
};

} // namespace

void MatchItems(const StorageTable& table, iStorageItem& section, const std::vector<iDBObject*>& objects,
                ItemFinder& finder)
{
    Matching matching(table, finder);
    matching.Gather(section, objects);
    matching.ByPath();
    matching.ByUID();
}

} // namespace sdb
