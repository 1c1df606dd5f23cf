/*
 * Pairs the items of one section with objects that are still free, going from strong evidence to
 * weak. Both are first grouped by owner and name; within a group the UID decides, then the values
 * that clients send, then the shared path alone. What is left over gets a last try by UID across
 * the groups. Each pair goes to the finder, which later passes ask what is still free.
 */
#include "core/storage/matching.h"

#include "platform/core/storage_tree.h"
#include "platform/database/loader.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/value.h"

#include <map>

using namespace qor_ns;

namespace sdb {

namespace {

class Matching {
public:
    Matching(const StorageTable& table, DesignFinder& finder) : m_table(table), m_finder(finder) {}

    void Match(iStorageItem& section, const std::vector<iDBObject*>& objects)
    {
        std::map<std::pair<const iDBObject*, std::string>, Group> ofOnePath;
        Group others;
        ForChildren(section, [&](iStorageItem& item) {
            const auto told = OwnerIn(m_table, item);
            const iDBObject* const owner = told ? m_finder.Find(*told) : nullptr;
            // An item whose owner can't be found stays out, as a null owner here stands for having
            // none.
            if (owner || !told)
                ofOnePath[{owner, NameIn(m_table, item).c_str()}].items.push_back(&item);
            // Even an item that has its object by then is listed, since By skips it.
            others.items.push_back(&item);
        });
        // An object that has lost its owner takes no part at all.
        for (iDBObject* object : objects)
            if (!HasLostOwner(m_table, *object))
                ofOnePath[{SavedOwnerOf(m_table, *object), NameInPath(m_table, *object).c_str()}].objects.push_back(
                    object);

        for (const auto& [path, group] : ofOnePath) {
            By(&Matching::UID, group);
            // One item and one object need no telling apart, so the costlier comparison is left
            // out.
            if (group.items.size() + group.objects.size() > 2)
                By(&Matching::SentValues, group);
            By(nullptr, group);
            // No item has this path, so the UID is all that can still lead the objects to an item,
            // say after a renaming.
            if (group.items.empty())
                others.objects.insert(others.objects.end(), group.objects.begin(), group.objects.end());
        }
        By(&Matching::UID, others);
    }

private:
    struct Group {
        std::vector<iStorageItem*> items;
        std::vector<iDBObject*> objects;
    };
    // What tells an item or an object, whichever isn't null, from others.
    using Mark = std::optional<std::string> (Matching::*)(iStorageItem*, iDBObject*) const;

    // Gives the items of a group that are still free the free objects of the same mark, or else any.
    void By(Mark mark, const Group& group)
    {
        std::multimap<std::optional<std::string>, iDBObject*> objects;
        for (iDBObject* object : group.objects)
            if (m_finder.IsFree(*object))
                objects.emplace(mark ? (this->*mark)(nullptr, object) : "", object);
        // Two missing marks would compare as equal and pair things that have nothing in common.
        objects.erase(std::nullopt);
        for (iStorageItem* item : group.items)
            if (!m_finder.Known(m_table.type, item->GetName()))
                if (const auto found = objects.find(mark ? (this->*mark)(item, nullptr) : ""); found != objects.end()) {
                    m_finder.Assign(m_table.type, *found->second, item->GetName());
                    // No second item of the same mark may get this object.
                    objects.erase(found);
                }
    }

    std::optional<std::string> UID(iStorageItem* item, iDBObject* object) const
    {
        // A deleted item passes for one without a UID, so it can get an object by values or by
        // path, but not by UID.
        const auto uid = object ? SavedUID(*object) : IsDeleted(*item) ? std::nullopt : UIDIn(*item);
        return uid ? std::optional(std::to_string(*uid)) : std::nullopt;
    }

    // The shape and the properties that clients send, rounded as in storage. What an item doesn't tell is the default.
    std::optional<std::string> SentValues(iStorageItem* item, iDBObject* object) const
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
                // Both sides go through the same writing, so a value that storage rounds doesn't
                // make an object differ from its own item.
                WriteValue(rounded, "value", *entry.property, value ? *value : handle.GetValue(*entry.property));
                values += rounded.ViewAttribute("value").value_or("");
            }
            // Without a separator, "1" and "23" would equal "12" and "3".
            values += '\0';
        }
        return values;
    }

    const StorageTable& m_table;
    DesignFinder& m_finder;
    const SCL::cStorageTree m_scratch;
};

} // namespace

void MatchItems(const StorageTable& table, iStorageItem& section, const std::vector<iDBObject*>& objects,
                DesignFinder& finder)
{
    Matching(table, finder).Match(section, objects);
}

} // namespace sdb
