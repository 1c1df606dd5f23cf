/*
 * Matches stored items with objects of one type by keys, going from strict keys to loose ones.
 * Gather turns both lists into bearers, items first, and works out the name and the owner of each.
 * Pair then runs one pass of PairBy for each key. A pair made in one pass is out of reach for the
 * next, so the order of the passes decides the outcome. Owners are compared by identity where the
 * finder can look them up, or else by name.
 */
#include "core/storage/namesakes.h"

#include "core/storage/attributes.h"
#include "core/storage/item_name.h"
#include "platform/core/storage_tree.h"
#include "platform/database/loader.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/value.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>

using namespace qor_ns;

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

// An item or an object.
struct Bearer {
    // Gather sets exactly one of the two, and the methods choose their source by which one that
    // is.
    iStorageItem* item = nullptr;
    iDBObject* object = nullptr;
    std::string name;
    std::string owner; // empty without one
    bool isPaired = false;

    std::string Item() const { return item ? item->GetName() : ItemName(*object); }
    std::string UID() const
    {
        // Without a UID the answer is an empty text, which equals that of another bearer without
        // one. A key that needs a real UID has to test for that itself.
        const iStorageItem* const child = item ? item->GetChild("-UID") : nullptr;
        const auto uid = object ? SavedUID(*object) : child ? ReadUID(*child) : std::nullopt;
        return uid ? std::to_string(*uid) : "";
    }
};

// What an item and its object have in common. A bearer without one is left to the next key.
using Key = std::optional<std::string>;

// Each part ends with a zero byte, so that the borders count: "ab" and "c" give another key than
// "a" and "bc".
template <class... Parts> std::string Joined(const Parts&... parts)
{
    std::string text;
    (text.append(parts).push_back('\0'), ...);
    return text;
}

class Pairing {
public:
    Pairing(const TypeFacts& type, ItemFinder& finder) : m_table(StorageTable::Of(type)), m_finder(finder) {}

    void Gather(const std::vector<iStorageItem*>& items, const std::vector<iDBObject*>& objects)
    {
        // Attributes take part whatever their names. Of other types, just the bearers of an
        // ambiguous name do.
        const bool takesAll = IsAttribute(m_table.type);
        const std::unordered_set<std::string> names = takesAll ? decltype(names)() : SharedNames(items, objects);
        if (!takesAll && names.empty())
            return;
        // The items have to go in before the objects, as PairBy tells from the two ends of the
        // list whether both kinds are left.
        for (iStorageItem* item : items)
            if (SYS_String name = SoughtName(*item); takesAll || names.contains(name))
                m_bearers.push_back({item, nullptr, std::move(name), OwnerIn(*item)});
        for (iDBObject* object : objects)
            if (SYS_String name = m_table.NameOf(*object).c_str(); takesAll || names.contains(name))
                m_bearers.push_back({nullptr, object, std::move(name), OwnerOf(*object)});
    }

    // From the surest sign to the weakest. The owner counts before the UID, which a client may give anew in each run.
    std::vector<std::pair<iStorageItem*, iDBObject*>> Pair()
    {
        const auto place = [](const Bearer& it) { return Joined(it.name, it.owner); };
        const auto ownedPlace = [&](const Bearer& it) { return it.owner.empty() ? Key() : place(it); };
        // Where a single item and a single object share name and owner, nothing else has to agree,
        // not even the UIDs.
        PairBy(ownedPlace, OnlySole);
        // Two missing UIDs agree here, and then the item's name decides.
        PairBy([&](const Bearer& it) { return Joined(place(it), it.UID(), it.Item()); });
        // Now the item's name may differ, so a missing UID must not count as agreement.
        PairBy([&](const Bearer& it) { return it.UID().empty() ? Key() : Joined(place(it), it.UID()); });
        PairBy([&](const Bearer& it) { return Joined(place(it), SentValues(it)); });
        if (IsAttribute(m_table.type))
            PairBy(ownedPlace);

        // An item that is silent about the owner contradicts none.
        const auto isOpen = [](const Bearer& it) { return it.object || it.owner.empty(); };
        // From here on the owner is left out of the key. Objects take part whatever their owner
        // is, but items just if they name none.
        PairBy([&](const Bearer& it) { return isOpen(it) ? Joined(it.name, it.UID(), it.Item()) : Key(); });
        if (IsAttribute(m_table.type))
            PairBy(
                [&](const Bearer& it) { return it.object || (isOpen(it) && !IsMarked(it.Item())) ? it.name : Key(); },
                OnlySole);
        // This empties the member, so a Pairing serves for one call.
        return std::move(m_pairs);
    }

private:
    // InOrder pairs the first item with the first object, and so on. OnlySole leaves a group alone
    // if it has more than two bearers.
    enum Choice { InOrder, OnlySole };

    template <class KeyOf> void PairBy(KeyOf keyOf, Choice choice = InOrder)
    {
        // Erasing moves the bearers, so it has to come before pointers to them are collected. It
        // keeps their order, and the items stay in front.
        std::erase_if(m_bearers, [](const Bearer& bearer) { return bearer.isPaired; });
        if (m_bearers.empty() || !m_bearers.front().item || !m_bearers.back().object)
            return;
        struct Alike {
            std::vector<Bearer*> items, objects;
        };
        // The order of the groups is arbitrary but changes no pair, as a bearer is in one group at
        // most.
        std::unordered_map<std::string, Alike> groups;
        for (Bearer& bearer : m_bearers)
            if (Key key = keyOf(bearer)) {
                Alike& alike = groups[std::move(*key)];
                (bearer.item ? alike.items : alike.objects).push_back(&bearer);
            }
        for (auto& [key, alike] : groups) {
            auto& [items, objects] = alike;
            // Two items and one object make three, and the group waits for a later key. Two items
            // without an object pass this test, but the loop below then pairs nothing.
            if (choice == OnlySole && items.size() + objects.size() > 2)
                continue;
            // A deletion must not take the object of its successor.
            if (items.size() > objects.size())
                std::stable_partition(items.begin(), items.end(),
                                      [](const Bearer* bearer) { return !IsDeleted(*bearer->item); });
            // With three items and two objects, the third item stays unpaired and is tried again
            // with the next key.
            for (std::size_t i = 0; i < std::min(items.size(), objects.size()); ++i) {
                items[i]->isPaired = objects[i]->isPaired = true;
                m_pairs.emplace_back(items[i]->item, objects[i]->object);
            }
        }
    }

    // An item that isn't named after its object may have a namesake among the items.
    std::unordered_set<std::string> SharedNames(const std::vector<iStorageItem*>& items,
                                                const std::vector<iDBObject*>& objects) const
    {
        std::unordered_set<std::string> names;
        for (iStorageItem* item : items)
            if (SYS_String name = SoughtName(*item); name != item->ViewName() || IsMarked(name))
                names.insert(std::move(name));
        // If a lookup by name doesn't lead back to the object, the name isn't enough to tell it.
        for (const iDBObject* object : objects)
            if (SYS_String name = StoredName(*object);
                !name.empty() && object->GetDatabase()->GetByName(m_table.type.id, name.c_str()) != object)
                names.insert(std::move(name));
        return names;
    }

    // The owner is the first of the parents that has a name. Of those of an attribute, only one can be.
    bool MayOwn(const Entry& entry) const
    {
        return entry.form == Entry::Form::Parent && !entry.parent->isItemReadOnly &&
               (!IsAttribute(m_table.type) || entry.item == "Parent");
    }

    // Else the name has to do. So the search never goes deeper than there are types.
    bool IsKnownByItem(const StorageTable& owners) const
    {
        // Items and objects must get the same answer for a type, or an address would be compared
        // with a name.
        return owners.comesBack && !m_finder.IsPairing(owners.type);
    }

    static std::string Known(const TypeFacts& type, const iDBObject* owner)
    {
        // The address serves as identity within this run. An owner that wasn't found gives 0,
        // which no object's owner has, so the item can't match by owner.
        return Joined(type.id->key, std::to_string(reinterpret_cast<std::uintptr_t>(owner)));
    }

    std::string OwnerIn(iStorageItem& item) const
    {
        for (const Entry& entry : m_table.entries)
            if (const iStorageItem* child = MayOwn(entry) ? item.GetChild(entry.item.data()) : nullptr)
                if (const auto owner = ParentIn(entry, *child))
                    return IsKnownByItem(StorageTable::Of(owner->type)) ? Known(owner->type, m_finder.Find(*owner))
                                                                        : Joined(owner->type.id->key, owner->name);
        return {};
    }

    std::string OwnerOf(const iDBObject& object) const
    {
        for (const Entry& entry : m_table.entries)
            if (iDBObject* owner = MayOwn(entry) ? object.GetParent(entry.id) : nullptr) {
                const StorageTable& owners = StorageTable::Of(*owner);
                // A parent that can't be found by name is passed over like a nameless one, and the
                // search goes on with the next entry.
                if (const SYS_String name = owners.isFoundByName ? owners.NameOf(*owner) : ""; !name.empty())
                    return IsKnownByItem(owners) ? Known(owners.type, owner) : Joined(owners.type.id->key, name);
            }
        return {};
    }

    // The shape and the properties that clients send, as storage writes them.
    std::string SentValues(const Bearer& bearer) const
    {
        const AnyHandle object(m_table.type, bearer.object); // for an item it answers the defaults
        std::string values;
        for (const Entry& entry : m_table.entries) {
            const bool isShape = entry.form == Entry::Form::Shape;
            if (!isShape && (!entry.property || entry.property == m_table.name || entry.property->code < 0))
                continue;
            // What the item leaves out is filled in with the default, written in the same form. So
            // an item without a value matches an object that has the default.
            iStorageItem* written = bearer.item ? bearer.item->GetChild(entry.item.data()) : nullptr;
            if (!written) {
                written = m_scratch.GetRoot();
                if (isShape)
                    SYSDB::External::cLoader::SaveGeometry(written, object);
                else
                    WriteValue(*written, "value", *entry.property, object.GetValue(*entry.property));
            }
            values += Joined(written->ViewAttribute(isShape ? "shape" : "value").value_or(""));
        }
        return values;
    }

    const StorageTable& m_table;
    ItemFinder& m_finder;
    std::vector<Bearer> m_bearers; // the items first
    std::vector<std::pair<iStorageItem*, iDBObject*>> m_pairs;
    // Serves to turn values into text, and belongs to no document.
    const SCL::cStorageTree m_scratch;
};

} // namespace

std::vector<std::pair<iStorageItem*, iDBObject*>> PairNamesakes(const TypeFacts& type,
                                                                const std::vector<iStorageItem*>& items,
                                                                const std::vector<iDBObject*>& objects,
                                                                ItemFinder& finder)
{
    Pairing pairing(type, finder);
    pairing.Gather(items, objects);
    return pairing.Pair();
}

} // namespace sdb
