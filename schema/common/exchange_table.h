#pragma once

#include "schema/common/handle.h"

#include <vector>

namespace sdb {

// What the exchange says of one type in numbers: which property has an attribute code, and which relation is meant by
// the type code of the object at its other end.
class ExchangeTable {
public:
    struct Relation {
        int code;                // the type code of the other object
        const TypeFacts* other;  // its type
        const TypeFacts* parent; // the type that holds the relation
        const TypeFacts* child;
        const ChildFacts* facts;

        void Include(iDBObject* parentObject, iDBObject* childObject) const;
    };

    static const ExchangeTable& Of(const TypeFacts& type);

    const PropertyFacts* Property(int code, Kind kind) const;
    const Relation* Child(int code) const { return Find(m_children, code); }
    const Relation* Parent(int code) const { return Find(m_parents, code); }

private:
    explicit ExchangeTable(const TypeFacts& type);
    static const Relation* Find(const std::vector<Relation>& relations, int code);

    std::vector<const PropertyFacts*> m_properties; // by code
    std::vector<Relation> m_children;               // by code, one for each
    std::vector<Relation> m_parents;
};

} // namespace sdb
