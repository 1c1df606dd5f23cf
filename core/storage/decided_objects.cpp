#include "core/storage/decided_objects.h"

#include "core/storage/client_path.h"
#include "platform/database/uid.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

// Where a client numbers its objects anew, the last ones move.
std::vector<Sought> WitnessesAmong(std::vector<Sought> all)
{
    constexpr std::size_t Enough = 5;
    std::erase_if(all, [](const Sought& each) {
        const bool isNumber = each.name.find_first_not_of("0123456789") == std::string::npos;
        return !each.isSent || !each.uid || each.hadNamesakes || each.isOwnerMissing || isNumber;
    });
    std::ranges::sort(all, std::ranges::greater(), &Sought::uid);
    all.resize(std::min(all.size(), Enough));
    return all;
}

struct Votes {
    int kept = 0, anew = 0;

    void Add(const Sought& sought, const iDBObject& bearer)
    {
        if (const auto uid = ClientUIDOf(bearer))
            ++(uid == sought.uid ? kept : anew);
    }
    UIDs Verdict() const { return kept == anew ? UIDs::Unknown : kept > anew ? UIDs::Kept : UIDs::Anew; }
};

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
        }
    }

    UIDs JudgeByPaths(const std::vector<Sought>& all) const
    {
        Votes votes;
        for (const Sought& each : WitnessesAmong(all))
            if (const iDBObject* bearer = OnlyOne(each))
                votes.Add(each, *bearer);
        return votes.Verdict();
    }

    iDBObject* FindSent(const Sought& sought, UIDs uids) const
    {
        iDBObject* const bearer = BearerOf(sought);
        if (m_table.type.hasLastingUIDs ||
            (bearer && !sought.isOwnerMissing && ClientKeyOf(m_table, *bearer) == KeyOf(sought)))
            return bearer;
        const bool hasOwner = sought.owner || sought.isOwnerMissing;
        if (uids == UIDs::Kept && sought.uid && (bearer || !hasOwner))
            return bearer;
        if (iDBObject* only = sought.hadNamesakes ? nullptr : OnlyOne(sought))
            return only;
        const bool isNamedByClients = m_table.name->code >= 0;
        return uids == UIDs::Kept || (uids == UIDs::Unknown && !isNamedByClients) ? bearer : nullptr;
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

    // So far, others may only have spoken of an object that clients name.
    iDBObject* BearerOf(const Sought& sought) const
    {
        iDBObject* const bearer = sought.uid ? m_design.GetByUID(m_table.type.id, *sought.uid) : nullptr;
        const bool isThere =
            bearer && ClientUIDOf(*bearer) && (sought.name.empty() || !ClientNameOf(m_table, *bearer).empty());
        return isThere ? bearer : nullptr;
    }
    iDBObject* OnlyOne(const Sought& sought) const
    {
        const auto found = sought.isOwnerMissing ? m_byPath.end() : m_byPath.find(KeyOf(sought));
        return found != m_byPath.end() && found->second.objects.size() == 1 ? found->second.objects.front() : nullptr;
    }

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

UIDs JudgeByNames(const StorageTable& table, const iDatabase& design, const std::vector<Sought>& all)
{
    const std::vector<Sought> witnesses = WitnessesAmong(all);
    std::vector<std::vector<const iDBObject*>> bearers(witnesses.size());
    for (iDBObject* object = witnesses.empty() ? nullptr : design.GetChild(table.type.id, 0); object;
         object = object->GetNextPeer(table.type.id)) {
        const SYS_String name = ClientNameOf(table, *object);
        for (std::size_t i = 0; i < witnesses.size(); ++i)
            if (name == witnesses[i].name)
                bearers[i].push_back(object);
    }
    Votes votes;
    for (std::size_t i = 0; i < witnesses.size(); ++i)
        if (bearers[i].size() == 1)
            votes.Add(witnesses[i], *bearers[i].front());
    return votes.Verdict();
}

void FindDecided(const StorageTable& table, const iDatabase& design, std::vector<Sought>& all, UIDs& uids, UIDs others)
{
    Search search(table, design, all);
    if (uids == UIDs::Unknown)
        uids = search.JudgeByPaths(all);
    const UIDs verdict = uids == UIDs::Unknown ? others : uids;
    std::unordered_set<const iDBObject*> taken;
    for (const Sought& each : all)
        taken.insert(each.object);
    for (const bool isSent : {true, false})
        for (Sought& each : all)
            if (!each.object && each.isSent == isSent)
                if (iDBObject* found = isSent ? search.FindSent(each, verdict) : search.FindMade(each, taken);
                    taken.insert(found).second)
                    each.object = found;
}

} // namespace sdb
