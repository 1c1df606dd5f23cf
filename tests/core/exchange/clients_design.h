#pragma once

#include "tests/schema/client.h"

#include <map>
#include <memory>

// What clients have said of a design and users have decided, as far as it still holds. A relation to an object that the
// host has deleted holds once that is sent again.
class ClientsDesign {
public:
    // Each load begins with three layers of copper.
    static void StartLoad(client::Design& of);
    // The values of the update are told apart by their codes.
    void Send(DVQ_UID object, const std::map<int, client::Call>& values);
    void Relate(DVQ_UID parent, DVQ_UID child, client::Way way);
    void TakeAway(DVQ_UID object);
    void DeleteAsHost(DVQ_UID object);
    // A user gives a value to an object that is there. It lasts while clients take the object away and send it again.
    void Decide(DVQ_UID object, const sdb::PropertyFacts& property, const sdb::Value& value);
    // The end of a load has deleted what isn't there.
    void Follow(const client::Design& design);

    bool IsThere(DVQ_UID object) const;
    bool IsDecided(DVQ_UID object) const;
    bool HasParent(DVQ_UID child) const;
    // Sends all that is there to a new design, and completes it.
    std::unique_ptr<client::Design> New() const;

private:
    struct Decision {
        sdb::Value value;
        bool isWaiting = false;
        bool awaitsName = false; // since the object that went had one
    };
    struct Object {
        bool isThere = false;
        bool wasDeletedByHost = false; // and is only named since
        bool wasOnlyNamed = false;     // when it was made
        bool isSent = false;
        int number = 0; // the first object of a type may be another one than the others
        std::map<int, client::Call> values = {};
        std::map<const sdb::PropertyFacts*, Decision> decided = {};
        bool isNamed = false;
    };
    struct Relation {
        DVQ_UID parent, child;
        const sdb::DBUID* group; // of relations that share one parent; null where there may be several
        client::Way way;
    };
    struct ByNumber {
        bool operator()(DVQ_UID a, DVQ_UID b) const { return std::tie(a.type, a.id) < std::tie(b.type, b.id); }
    };

    void Make(Object& object, bool isOnlyNamed);

    std::map<DVQ_UID, Object, ByNumber> m_objects;
    std::vector<Relation> m_relations; // in the order in which they were said
    int m_lastNumber = 0;
};
