#pragma once

#include "platform/exchange/input.h"

#include <map>
#include <tuple>
#include <vector>

namespace sdb {

// What clients have said of objects that the host had deleted. It holds once these are sent again.
class AwaitedRelations {
public:
    // The callback with which the sender has named the other object.
    struct Relation {
        DVQ_UID sender;
        int id;
        bool isToParent;
        int (DVQ_InputInterface::*callback)(DVQ_UID);
    };

    bool IsEmpty() const { return m_numbers.empty(); }
    void Add(DVQ_UID awaited, const Relation& relation);
    // In the order in which they were last said.
    std::vector<Relation> Take(DVQ_UID awaited);
    // What the sender has said.
    void Forget(DVQ_UID sender);
    // What the child or its parents have said of the relation, in which it has one parent: another one is named now.
    void ForgetParentOf(DVQ_UID child, int relation);

private:
    using Object = std::pair<std::int16_t, std::int64_t>;
    using Said = std::tuple<Object, bool, int, Object>; // by whom, to a parent, in which relation, of whom
    using Numbers = std::map<Said, std::uint64_t>;
    static Object KeyOf(DVQ_UID uid) { return {uid.type, uid.id}; }
    Numbers::iterator Erase(Numbers::iterator said);

    Numbers m_numbers;                                               // later ones are higher
    std::map<Object, std::map<std::uint64_t, Relation>> m_relations; // by awaited object and number
    std::uint64_t m_lastNumber = 0;
};

} // namespace sdb
