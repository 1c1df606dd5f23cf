#include "core/storage/matching.h"

#include "platform/core/storage_tree.h"
#include "platform/database/geometry/text.h"
#include "platform/database/loader.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/value.h"

#include <map>

using namespace qor_ns;

namespace sdb {

namespace {

// An item whose owner isn't there has the path of no object.
struct Path {
    std::string name;
    bool hasOwner;
    const iDBObject* owner;

    auto operator<=>(const Path&) const = default;
};

class Matching {
public:
    Matching(const StorageTable& table, iStorageItem& section, const std::vector<iDBObject*>& objects,
             ItemFinder& finder)
        : m_table(table), m_objects(objects), m_finder(finder)
    {
        iStorageItem* item;
        for (SCL::tHandle<void> cursor; section.GetNextChild(cursor, &item);)
            m_items.emplace(PathOf(*item), item);
    }

    // Gives the items the objects of the same path, or else those whose path no item has.
    void ByUID(bool ofSamePath)
    {
        for (const auto& [path, item] : m_items) {
            const auto uid = IsFree(*item) && !IsDeleted(*item) ? UIDIn(*item) : std::nullopt;
            iDBObject* const object = uid ? m_objects[0]->GetDatabase()->GetByUID(m_table.type.id, *uid) : nullptr;
            if (object && m_finder.IsFree(*object) &&
                (ofSamePath ? PathOf(*object) == path : !m_items.contains(PathOf(*object))))
                m_finder.Assign(m_table.type, *object, item->GetName());
        }
    }

    void ByPath()
    {
        std::map<Path, std::vector<iDBObject*>> objectsOfPath;
        for (iDBObject* object : m_objects)
            if (m_finder.IsFree(*object) && !HasLostOwner(m_table, *object))
                objectsOfPath[PathOf(*object)].push_back(object);
        for (auto& [path, namesakes] : objectsOfPath) {
            std::vector<iStorageItem*> items;
            for (auto [item, end] = m_items.equal_range(path); item != end; ++item)
                if (IsFree(*item->second))
                    items.push_back(item->second);
            if (items.size() + namesakes.size() > 2)
                ByValues(items, namesakes);
            for (std::size_t i = 0; i < items.size() && i < namesakes.size(); ++i)
                m_finder.Assign(m_table.type, *namesakes[i], items[i]->GetName());
        }
    }

private:
    Path PathOf(iStorageItem& item) const
    {
        const auto owner = m_finder.OwnerIn(m_table, item);
        return {NameIn(m_table, item).c_str(), owner.has_value(), owner ? m_finder.Find(*owner) : nullptr};
    }
    Path PathOf(iDBObject& object) const
    {
        const iDBObject* const owner = OwnerOf(m_table, object);
        return {NameInPath(m_table, object).c_str(), owner != nullptr, owner};
    }
    bool IsFree(const iStorageItem& item) const { return !m_finder.Known(m_table.type, item.GetName()); }

    // Leaves those that have no match.
    void ByValues(std::vector<iStorageItem*>& items, std::vector<iDBObject*>& objects)
    {
        std::multimap<std::string, iDBObject*> byValues;
        for (iDBObject* object : objects)
            byValues.emplace(SentValues(nullptr, object), object);
        std::erase_if(items, [&](iStorageItem* item) {
            const auto found = byValues.find(SentValues(item, nullptr));
            if (found == byValues.end())
                return false;
            m_finder.Assign(m_table.type, *found->second, item->GetName());
            byValues.erase(found);
            return true;
        });
        std::erase_if(objects, [&](const iDBObject* object) { return !m_finder.IsFree(*object); });
    }

    // The shape and the properties that clients send, rounded as in storage. What an item doesn't tell is the default.
    std::string SentValues(iStorageItem* item, iDBObject* object) const
    {
        const AnyHandle handle(m_table.type, object);
        iStorageItem& rounded = *m_scratch.GetRoot();
        std::string values;
        for (const StorageTable::Entry& entry : m_table.entries) {
            const iStorageItem* const told = item ? item->GetChild(entry.item.data()) : nullptr;
            if (entry.form == StorageTable::Entry::Form::Shape) {
                SYSDB::External::cLoader::SaveGeometry(&rounded, handle);
                std::string shape;
                SDBAIF::ShapeFromText((told ? *told : rounded).GetStringAttribute("shape").c_str(), shape);
                values += shape;
            } else if (entry.property && entry.property != m_table.name && entry.property->code >= 0) {
                const auto value = told ? ReadValue(*told, "value", *entry.property) : std::nullopt;
                WriteValue(rounded, "value", *entry.property, value ? *value : handle.GetValue(*entry.property));
                values += rounded.ViewAttribute("value").value_or("");
            }
            values += '\0';
        }
        return values;
    }

    const StorageTable& m_table;
    const std::vector<iDBObject*>& m_objects; // at least one
    ItemFinder& m_finder;
    std::multimap<Path, iStorageItem*> m_items;
    const SCL::cStorageTree m_scratch;
};

} // namespace

void MatchItems(const StorageTable& table, iStorageItem& section, const std::vector<iDBObject*>& objects,
                ItemFinder& finder)
{
    Matching matching(table, section, objects, finder);
    matching.ByUID(true);
    matching.ByPath();
    matching.ByUID(false);
}

} // namespace sdb
