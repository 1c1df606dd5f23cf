#include "core/storage/decided_objects.h"

#include "core/storage/client_path.h"
#include "platform/database/uid.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

class Search {
public:
    Search(const StorageTable& table, const iDatabase& design, const std::vector<Sought>& all)
        : m_table(table), m_design(design)
    {
        for (const Sought& each : all) {
            if (!each.isOwnerMissing && !(each.isSent && table.type.hasLastingUIDs))
                m_byPath[KeyOf(each)];
            if (!each.isSent)
                m_byItem[each.item->GetName()];
        }
        if (m_byPath.empty())
            return;
        for (iDBObject* object = design.GetChild(table.type.id, 0); object;
             object = object->GetNextPeer(table.type.id)) {
            const std::size_t key = ClientKeyOf(table, *object);
            Enter(key, *object);
            if (table.name->qualifier) // the owner may have been deleted since
                if (const std::size_t whole = ClientKeyOf(ClientNameOf(table, *object), nullptr); whole != key)
                    Enter(whole, *object);
            if (m_byItem.empty() || IsUIDLocked(*object))
                continue;
            if (const auto sought = m_byItem.find(LastItem(*object)); sought != m_byItem.end())
                sought->second = object;
            else if (const auto read = m_byItem.find(LastItemRead(*object)); read != m_byItem.end() && !read->second)
                read->second = object;
        }
    }

    // So far, others may only have spoken of an object that clients name.
    iDBObject* FindByUID(const Sought& sought) const
    {
        iDBObject* const bearer = sought.uid ? m_design.GetByUID(m_table.type.id, *sought.uid) : nullptr;
        const bool isThere =
            bearer && ClientUIDOf(*bearer) && (sought.name.empty() || !ClientNameOf(m_table, *bearer).empty());
        return isThere ? bearer : nullptr;
    }

    iDBObject* FindByPath(const Sought& sought) const
    {
        const auto found = sought.isOwnerMissing || sought.hadNamesakes ? m_byPath.end() : m_byPath.find(KeyOf(sought));
        return found != m_byPath.end() && found->second.objects.size() == 1 ? found->second.objects.front() : nullptr;
    }

    // What the host has made may be there already, from a file or by a client.
    iDBObject* FindMade(const Sought& sought, const std::unordered_set<const iDBObject*>& taken)
    {
        if (iDBObject* last = m_byItem.at(sought.item->GetName()); last && !taken.contains(last))
            return last;
        const auto found = sought.isOwnerMissing ? m_byPath.end() : m_byPath.find(KeyOf(sought));
        if (found == m_byPath.end())
            return nullptr;
        auto& [objects, next] = found->second;
        while (next < objects.size() && taken.contains(objects[next]))
            ++next;
        return next < objects.size() ? objects[next] : nullptr;
    }

private:
    void Enter(std::size_t key, iDBObject& object)
    {
        if (const auto sought = m_byPath.find(key); sought != m_byPath.end())
            sought->second.objects.push_back(&object);
    }
    static std::size_t KeyOf(const Sought& sought) { return ClientKeyOf(sought.name, sought.owner); }

    struct Namesakes {
        std::vector<iDBObject*> objects;
        std::size_t next = 0; // that may still be free
    };
    const StorageTable& m_table;
    const iDatabase& m_design;
    std::unordered_map<std::size_t, Namesakes> m_byPath;  // as clients call them
    std::unordered_map<std::string, iDBObject*> m_byItem; // the last one that they were read from or saved to
};

} // namespace

void FindDecided(const StorageTable& table, const iDatabase& design, std::vector<Sought>& all, bool byUID)
{
    Search search(table, design, all);
    std::unordered_set<const iDBObject*> taken{nullptr};
    const auto find = [&](bool isSent, auto findOne) {
        for (Sought& each : all)
            if (!each.object && each.isSent == isSent)
                if (iDBObject* found = findOne(each); taken.insert(found).second)
                    each.object = found;
    };
    for (const bool isSent : {true, false})
        if (byUID)
            find(isSent, [&](const Sought& each) { return search.FindByUID(each); });
    find(true, [&](const Sought& each) { return search.FindByPath(each); });
    find(false, [&](const Sought& each) { return search.FindMade(each, taken); });
}

} // namespace sdb
