#include "core/storage/matching.h"

#include "platform/core/storage_tree.h"
#include "platform/database/loader.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/value.h"

#include <algorithm>
#include <map>
#include <span>

using namespace qor_ns;

namespace sdb {

namespace {

// An item or an object.
struct Bearer {
    std::size_t path;
    iStorageItem* item;
    iDBObject* object; // of an item: the one that it has
};

class Matching {
public:
    // By the name, or by a property that stands for it.
    Matching(const StorageTable& table, const PropertyFacts& name, ItemFinder& finder)
        : m_table(table), m_name(name), m_finder(finder)
    {
    }

    void Gather(iStorageItem& section, const std::vector<iDBObject*>& objects)
    {
        iStorageItem* item;
        for (SCL::tHandle<void> cursor; section.GetNextChild(cursor, &item);)
            m_bearers.push_back({PathIn(*item), item, m_finder.Known(m_table.type, item->GetName())});
        for (iDBObject* object : objects)
            m_bearers.push_back({PathOf(*object), nullptr, object});
        std::ranges::stable_sort(m_bearers, {}, &Bearer::path);
    }

    void ByPath()
    {
        for (auto first = m_bearers.begin(), last = first; first != m_bearers.end(); first = last) {
            last = std::find_if(first, m_bearers.end(), [&](const Bearer& it) { return it.path != first->path; });
            const auto firstObject = std::find_if(first, last, [](const Bearer& it) { return !it.item; });
            if (first->path && first != firstObject && firstObject != last)
                Match({first, firstObject}, {firstObject, last});
        }
    }

    // The UID takes no object from a path that an item tells.
    void ByUID()
    {
        for (Bearer& bearer : m_bearers) {
            if (!bearer.item || bearer.object || IsDeleted(*bearer.item))
                continue;
            const auto uid = UIDOf(bearer);
            iDBObject* const object = uid ? m_finder.FindFree(m_table.type, *uid) : nullptr;
            if (!object)
                continue;
            const auto namesake = std::ranges::lower_bound(m_bearers, PathOf(*object), {}, &Bearer::path);
            if (namesake == m_bearers.end() || namesake->path != PathOf(*object) || !namesake->item)
                Match(bearer, *object);
        }
    }

private:
    using Key = std::optional<std::string>;

    // 0 without a name.
    static std::size_t Path(std::string_view name, const void* owner)
    {
        return name.empty()
                   ? 0
                   : std::hash<std::string_view>()(name) + 0x9E3779B97F4A7C15 * std::hash<const void*>()(owner);
    }
    std::size_t PathIn(iStorageItem& item) const
    {
        const auto owner = m_finder.OwnerIn(m_table, item);
        const iDBObject* const object = owner ? m_finder.Find(*owner) : nullptr;
        return Path(NameToldBy(item), owner && !object ? static_cast<const void*>(this) : object);
    }
    std::size_t PathOf(iDBObject& object) const
    {
        const SYS_String name = IsByName() ? NameInPath(m_table, object) : TextOf(object);
        return Path(name.c_str(), OwnerOf(m_table, object));
    }

    void Match(Bearer& item, iDBObject& object)
    {
        item.object = &object;
        m_finder.Assign(m_table.type, object, item.item->GetName());
    }

    // A deletion must not take the object of its successor.
    void Match(std::span<Bearer> items, std::span<Bearer> objects)
    {
        const auto isDeletion = [](const Bearer& bearer) { return bearer.item && IsDeleted(*bearer.item); };
        std::ranges::stable_partition(items, std::not_fn(isDeletion));
        if (items.size() + objects.size() > 2) {
            MatchBy(items, objects, [&](const Bearer& it) {
                const auto uid = UIDOf(it);
                return uid ? Key(std::to_string(*uid)) : Key();
            });
            MatchBy(items, objects, [&](const Bearer& it) { return isDeletion(it) ? Key() : SentValues(it); });
        }
        MatchBy(items, objects, [](const Bearer&) { return Key(""); });
    }

    template <class KeyOf> void MatchBy(std::span<Bearer> items, std::span<Bearer> objects, KeyOf keyOf)
    {
        std::multimap<std::string, Bearer*> byKey;
        for (Bearer& bearer : objects)
            if (Key key = bearer.object ? keyOf(bearer) : Key())
                byKey.emplace(std::move(*key), &bearer);
        for (Bearer& bearer : items)
            if (const Key key = bearer.object || byKey.empty() ? Key() : keyOf(bearer))
                if (const auto found = byKey.lower_bound(*key); found != byKey.end() && found->first == *key) {
                    Match(bearer, *std::exchange(found->second->object, nullptr));
                    byKey.erase(found);
                }
    }

    static std::optional<std::int64_t> UIDOf(const Bearer& bearer)
    {
        const iStorageItem* const child = bearer.item ? bearer.item->GetChild("-UID") : nullptr;
        return bearer.item ? (child ? ReadUID(*child) : std::nullopt) : SavedUID(*bearer.object);
    }

    // The shape and the properties that clients send. Of an item, what it doesn't tell is the default.
    std::string SentValues(const Bearer& bearer) const
    {
        const AnyHandle object(m_table.type, bearer.item ? nullptr : bearer.object);
        iStorageItem& scratch = *m_scratch.GetRoot();
        std::string values;
        for (const StorageTable::Entry& entry : m_table.entries) {
            iStorageItem* const told = bearer.item ? bearer.item->GetChild(entry.item.data()) : nullptr;
            if (entry.form == StorageTable::Entry::Form::Shape) {
                if (!told)
                    SYSDB::External::cLoader::SaveGeometry(&scratch, object);
                values += (told ? told : &scratch)->ViewAttribute("shape").value_or("");
            } else if (entry.property && entry.property != m_table.name && entry.property->code >= 0) {
                const auto value = told ? ReadValue(*told, "value", *entry.property) : std::nullopt;
                WriteValue(scratch, "value", *entry.property, value ? *value : object.GetValue(*entry.property));
                values += scratch.ViewAttribute("value").value_or("");
            }
            values += '\0';
        }
        return values;
    }

    bool IsByName() const { return &m_name == m_table.name; }
    SYS_String TextOf(iDBObject& object) const
    {
        return std::get<SYS_String>(AnyHandle(m_table.type, &object).GetValue(m_name));
    }
    SYS_String NameToldBy(iStorageItem& item) const
    {
        const iStorageItem* const child = item.GetChild(m_name.name);
        return IsByName() ? NameIn(m_table, item) : child ? child->GetStringAttribute("value") : "";
    }

    const StorageTable& m_table;
    const PropertyFacts& m_name;
    ItemFinder& m_finder;
    std::vector<Bearer> m_bearers;
    const SCL::cStorageTree m_scratch;
};

} // namespace

void MatchItems(const StorageTable& table, iStorageItem& section, const std::vector<iDBObject*>& objects,
                ItemFinder& finder)
{
    if (!table.name)
        return;
    Matching byName(table, *table.name, finder);
    byName.Gather(section, objects);
    byName.ByPath();
    byName.ByUID();
    // The text of a rule knows its parameters by another name.
    if (const PropertyFacts* other = table.type.Property("ParamName")) {
        std::vector<iDBObject*> rest = objects;
        std::erase_if(rest, [&](const iDBObject* object) { return finder.Item(table.type, LastItem(*object)); });
        Matching byOtherName(table, *other, finder);
        byOtherName.Gather(section, rest);
        byOtherName.ByPath();
    }
}

} // namespace sdb
