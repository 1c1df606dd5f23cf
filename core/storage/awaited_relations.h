#pragma once

#include "platform/database/handle.h"
#include "platform/exchange/input.h"

#include <map>
#include <vector>

namespace sdb {

// What clients have said of objects that the host has deleted. It holds once these are there again.
class AwaitedRelations {
public:
    using DBUID = qor_ns::SDBAIF::DBUID;

    struct Relation {
        const DBUID* id = nullptr;
        SYSDB::External::cHandle sender;
        bool isToOnlyParent = false; // the sender has no other one in the relation
        int (DVQ_InputInterface::*callback)(DVQ_UID) = nullptr;
    };

    // A client that says the same again adds nothing.
    void Add(DVQ_UID awaited, const Relation& relation)
    {
        const Said said{relation.sender.GetHandle(), relation.id};
        if (relation.isToOnlyParent)
            m_parents[said] = KeyOf(awaited);
        OfOneObject& known = m_objects[KeyOf(awaited)];
        const auto [place, isNew] = known.places.try_emplace(said, known.all.size());
        if (isNew)
            known.all.push_back(relation);
        else
            known.all[place->second] = relation; // a new object may have the address of a former one
    }
    std::vector<Relation> Take(DVQ_UID object)
    {
        const auto taken = m_objects.extract(KeyOf(object));
        if (!taken)
            return {};
        std::vector<Relation>& all = taken.mapped().all;
        std::erase_if(all, [&](const Relation& each) { // or else the sender has named another parent since
            return !each.sender.IsValid() ||
                   (each.isToOnlyParent && m_parents[{each.sender.GetHandle(), each.id}] != KeyOf(object));
        });
        return std::move(all);
    }
    void Clear()
    {
        m_objects.clear();
        m_parents.clear();
    }

private:
    using Key = std::pair<std::int16_t, std::int64_t>;
    static Key KeyOf(DVQ_UID object) { return {object.type, object.id}; }
    using Said = std::pair<const qor_ns::SDBAIF::iDBObject*, const DBUID*>; // by whom, in which relation

    struct OfOneObject {
        std::vector<Relation> all;
        std::map<Said, std::size_t> places; // in the list
    };
    std::map<Key, OfOneObject> m_objects;
    std::map<Said, Key> m_parents; // the last that each sender has named
};

} // namespace sdb
