#include "core/storage/item_names.h"

#include "core/database.h"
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
            if (!KeepsItem(object, LastItemRead(object)))
                rest.push_back(&object);
        });
        for (iDBObject* const object : rest)
            if (!KeepsItem(*object, LastItem(*object)))
                m_others.push_back(object);
        for (const auto& [name, deletion] : m_deletions.Of(m_table.type))
            if (!deletion.isGone && !deletion.SentAgain(design) && Take(name))
                if (iStorageItem* const item = Item(name))
                    item->Remove();
        NameOthers();
        RemoveFormerItems();
    }

private:
    iStorageItem* Item(const std::string& name) const { return ItemIn(m_section, name); }
    // The object may have had an item of that name in another document, where this one has another object's.
    iStorageItem* ItemOf(const iDBObject& object, const std::string& name) const
    {
        iStorageItem* const item = Item(name);
        const SYS_String told = item ? item->GetStringAttribute("key") : SYS_String();
        const SYS_String key = told.empty() ? told : KeyOf(object);
        // What a file has without a key may get one of its own later.
        return key.empty() || key == told || IsOwnKey(key) != IsOwnKey(told) ? item : nullptr;
    }
    bool Take(const std::string& name) { return m_taken.insert(name).second; }
    // Changes tell only some of an object, so none may take over what an inherited document says of a former one.
    bool TakeNew(const std::string& name)
    {
        const iStorageItem* const former = m_modifiedOnly ? Item(name) : nullptr;
        return !(former && former->IsInherited()) && Take(name);
    }
    bool IsDue(iDBObject& object) const { return !m_table.NameOf(object).empty() && !HasLostOwner(m_table, object); }

    // The one that it was read from, or that an earlier save has given it, maybe elsewhere.
    bool KeepsItem(iDBObject& object, const SYS_String& name)
    {
        iStorageItem* const item = ItemOf(object, name);
        const SYS_String read = LastItemRead(object);
        const bool isDue = IsDue(object);
        // What the host has made since is modified, and gets written again.
        const bool isNew = isDue && object.IsMadeByHost() && read.empty();
        // An inherited one has to be overridden, or the object would come back as it was.
        if (!item || !(item->IsInherited() ? !isNew : isDue) || !Take(name))
            return false;
        if (IsDeleted(*item) || isNew || (name != read && !m_modifiedOnly))
            item->Remove();
        SetItemSaved(object, name);
        return true;
    }

    // Changes leave alone what others have put into an inherited document since, and what the end of a load has taken
    // away: nobody has decided that.
    void RemoveFormerItems()
    {
        if (!m_section)
            return;
        ForChildren(*m_section, [&](iStorageItem& item) {
            const SYS_String name = item.GetName();
            const bool isInherited = item.IsInherited();
            if (m_taken.contains(name) || (isInherited && m_modifiedOnly && !m_deletions.HadItem(m_table.type, name)))
                return;
            item.Remove();
            if (isInherited)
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
            if (name != LastItem(*object))
                m_deletions.KeepItemsOf(*object);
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
        if (!(uid && sharing != bearers.end() && sharing->second > 1) && TakeNew(path))
            return path;
        if (uid && TakeNew(marked(*uid)))
            return marked(*uid);
        if (TakeNew(path))
            return path;
        std::int64_t& next = m_next.try_emplace(path, 2).first->second;
        while (!TakeNew(marked(next)))
            ++next;
        return marked(next);
    }

    const StorageTable& m_table;
    iStorageItem* const m_section;
    const bool m_modifiedOnly;
    Deletions& m_deletions;
    std::vector<iDBObject*> m_others;
    std::unordered_set<std::string> m_taken;
    std::unordered_map<std::string, std::int64_t> m_next; // the number that a further bearer of a path may get
};

} // namespace

void NameItems(const SDB_Database& design, iStorageItem& root, bool modifiedOnly, Deletions& deletions)
{
    std::unordered_set<const TypeFacts*> named;
    const std::function<void(const TypeFacts&)> name = [&](const TypeFacts& type) {
        const StorageTable& table = StorageTable::Of(type);
        if (!table.comesBack || !named.insert(&type).second)
            return;
        for (const TypeFacts* other : AllTypes) // the name of an item ends with that of its owner
            if (!table.owners.empty() && table.OwnerOfType(*other))
                name(*other);
        iStorageItem* const section = root.GetChild(type.id->key);
        Section(table, section, modifiedOnly, deletions).NameItems(*design.GetObject());
        if (section)
            design.SaveDeleted(type.id, &root); // what belonged to the objects tells nothing of that
    };
    for (const TypeFacts* type : AllTypes)
        name(*type);
}

} // namespace sdb
