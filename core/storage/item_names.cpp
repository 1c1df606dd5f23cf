#include "core/storage/item_names.h"

#include "core/storage/own_keys.h"

#include <algorithm>
#include <functional>
#include <span>
#include <unordered_map>
#include <unordered_set>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

// Names the items of one section.
class Section {
public:
    Section(const StorageTable& table, iStorageItem* section, bool modifiedOnly, Deletions& deletions)
        : m_table(table), m_section(section), m_modifiedOnly(modifiedOnly), m_deletions(deletions)
    {
    }

    void NameItems(const iDatabase& design)
    {
        std::vector<iDBObject*> rest; // whose items of an earlier save may be what others were read from
        ForChildren(design, m_table.type.id, [&](iDBObject& object) {
            if (!KeepsItemRead(object))
                rest.push_back(&object);
        });
        for (iDBObject* const object : rest)
            if (!KeepsItemSaved(*object))
                m_others.push_back(object);
        for (const auto& [name, deletion] : m_deletions.Of(m_table.type))
            if (iStorageItem* item = !deletion.SentAgain(design) && Take(name) ? Item(name) : nullptr)
                item->Remove();

        // Changes tell only some of an object, so none may take over a former one's item.
        if (m_modifiedOnly)
            RemoveFormerItems();
        NameOthers();
        if (!m_modifiedOnly)
            RemoveFormerItems();
    }

private:
    iStorageItem* Item(const std::string& name) const { return ItemIn(m_section, name); }
    // The object may have had an item of that name in another document, where this one has another object's.
    iStorageItem* ItemOf(const iDBObject& object, const std::string& name) const
    {
        iStorageItem* const item = Item(name);
        const std::string_view told = item ? item->ViewAttribute("key").value_or("") : "";
        const SYS_String key = told.empty() ? SYS_String() : KeyOf(object);
        return key.empty() || key == std::string(told) || key == PathInOwnKey(std::string(told)) ? item : nullptr;
    }
    bool Take(const std::string& name) { return m_taken.try_emplace(name, 2).second; }
    bool IsDue(iDBObject& object) const { return !m_table.NameOf(object).empty() && !HasLostOwner(m_table, object); }

    bool KeepsItemRead(iDBObject& object)
    {
        const SYS_String read = LastItemRead(object);
        iStorageItem* const item = ItemOf(object, read);
        // An inherited one has to be overridden, or the object would come back as it was.
        if (!item || !(IsDue(object) || item->IsInherited()) || !Take(read))
            return false;
        if (IsDeleted(*item))
            item->Remove();
        SetItemSaved(object, read);
        return true;
    }

    bool KeepsItemSaved(iDBObject& object)
    {
        const SYS_String read = LastItemRead(object), saved = LastItem(object);
        const bool isDue = IsDue(object);
        // Maybe an earlier save has put it there. What the host has made since is modified, and gets written again.
        const bool isNew = object.IsMadeByHost() && read.empty();
        iStorageItem* const item = ItemOf(object, saved);
        if (!item || (isDue ? isNew && item->IsInherited() : !item->IsInherited()) || !Take(saved))
            return false;
        if (isDue && (isNew || !m_modifiedOnly))
            item->Remove();
        return true;
    }

    void RemoveFormerItems()
    {
        if (!m_section)
            return;
        std::unordered_set<std::string> left; // by objects that get others
        if (m_modifiedOnly)
            for (const iDBObject* object : m_others)
                left.insert({LastItemRead(*object), LastItem(*object)});
        ForChildren(*m_section, [&](iStorageItem& item) {
            if (m_taken.contains(item.GetName()))
                return;
            const bool isInherited = item.IsInherited(), wasDeleted = IsDeleted(item);
            item.Remove();
            if (!isInherited)
                return;
            const std::string name = item.GetName();
            Take(name);
            if (!m_modifiedOnly || wasDeleted || left.contains(name) || m_deletions.HadItem(m_table.type, name))
                MarkDeleted(item);
        });
    }

    // The mark of one that clients know tells that they call several alike, so the host's own don't count there.
    void NameOthers()
    {
        const auto isKnown = [](const iDBObject* object) { return IsKnownToClients(*object); };
        const auto own = std::stable_partition(m_others.begin(), m_others.end(), isKnown);
        NameAll({m_others.begin(), own});
        NameAll({own, m_others.end()});
    }

    void NameAll(std::span<iDBObject*> objects)
    {
        std::unordered_map<std::string, int> bearers;
        for (iDBObject* object : objects)
            if (IsDue(*object))
                ++bearers[PathOf(m_table, *object)];
        for (iDBObject* object : objects) {
            const std::string name = IsDue(*object) ? FreeName(*object, bearers) : "";
            SetItemSaved(*object, name);
            if (iStorageItem* former = Item(name))
                former->Remove();
        }
    }

    // The path itself, unless several objects share it; or else with the UID, or with a number.
    std::string FreeName(iDBObject& object, const std::unordered_map<std::string, int>& bearers)
    {
        const std::string path = PathOf(m_table, object);
        const auto marked = [&](std::int64_t number) { return Marked(m_table, path, number); };
        const auto uid = SavedUID(object);
        // An attribute of an attribute has another path once its owner has its item.
        const auto sharing = bearers.find(path);
        if (!(uid && sharing != bearers.end() && sharing->second > 1) && Take(path))
            return path;
        if (uid && Take(marked(*uid)))
            return marked(*uid);
        if (Take(path))
            return path;
        std::int64_t& next = m_taken.at(path);
        while (!Take(marked(next)))
            ++next;
        return marked(next);
    }

    const StorageTable& m_table;
    iStorageItem* const m_section;
    const bool m_modifiedOnly;
    Deletions& m_deletions;
    std::vector<iDBObject*> m_others;
    std::unordered_map<std::string, std::int64_t> m_taken; // each with the number that a further bearer may get
};

} // namespace

void NameItems(const iDatabase& design, iStorageItem& root, bool modifiedOnly, Deletions& deletions)
{
    std::unordered_set<const TypeFacts*> named;
    const std::function<void(const TypeFacts&)> name = [&](const TypeFacts& type) {
        const StorageTable& table = StorageTable::Of(type);
        if (!table.comesBack || !named.insert(&type).second)
            return;
        for (const TypeFacts* other : AllTypes) // the name of an item ends with that of its owner
            if (!table.owners.empty() && table.OwnerOfType(*other))
                name(*other);
        Section(table, root.GetChild(type.id->key), modifiedOnly, deletions).NameItems(design);
    };
    for (const TypeFacts* type : AllTypes)
        name(*type);
}

} // namespace sdb
