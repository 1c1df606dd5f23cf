#pragma once

#include "schema/common/handle.h"

#include <vector>

namespace sdb {

// The codes of one type in the exchange. An attribute code means a property. The type code of the object at the other
// end means a relation.
class ExchangeTable {
public:
    struct Relation {
        int code;               // the type code of the other object
        const TypeFacts* other; // its type
        const ChildFacts* facts;

        void Include(Handle& parent, Handle& child) const;
    };

    // Null for a code that is no type's.
    static const ExchangeTable* Of(int typeCode);

    const TypeFacts& Type() const { return m_type; }
    bool IsCodeOf(int code, const DBUID& property) const;
    const PropertyFacts* Property(int code, Kind kind, bool isOwnLoader) const;
    const Relation* Child(int code) const { return Find(m_children, code); }
    const Relation* Parent(int code) const { return Find(m_parents, code); }

private:
    explicit ExchangeTable(const TypeFacts& type);
    static const Relation* Find(const std::vector<Relation>& relations, int code);
    template <class Test> const PropertyFacts* FindProperty(int code, Test isMeant) const;

    const TypeFacts& m_type;
    std::vector<const PropertyFacts*> m_properties; // by code
    std::vector<Relation> m_children;               // by code, one for each
    std::vector<Relation> m_parents;
};

} // namespace sdb
