#pragma once

#include "schema/common/handle.h"

namespace sdb {

// Holds an object of whichever type, without an allocation. The rules of its concrete handle are reached only through
// the tables.
class AnyHandle final : public Handle {
public:
    AnyHandle(const TypeFacts& type, iDBObject* object) : Handle(type.id), m_type(type) { SetHandle(object); }
    const TypeFacts& GetFacts() const override { return m_type; }

private:
    const TypeFacts& m_type;
};

} // namespace sdb
