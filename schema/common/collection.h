#pragma once

#include "platform/core/collection.h"
#include "platform/database/container.h"
#include "platform/utility/typed_property.h"
#include "schema/common/handle.h"

// Live views of the design's objects: those of a type, or the children that one object holds in a relation.
namespace sdb {

std::int64_t CountOf(const TypeFacts& type, const SDB_Database* database);

// Compares two objects by name: below 0 when the first one comes first. Null stands for the empty name.
int CompareNames(const void* a, const void* b);

class NameSort : public qor_ns::SCL::tRefCounted<qor_ns::SCL::iRefCounted>, public qor_ns::SCL::iComparator {
public:
    bool IsLessThan(void* a, void* b) const override { return CompareNames(a, b) < 0; }
};

// All objects of a type, as the database lists them.
template <class T> class TypeContainer : public SYSDB::External::cDBContainer {
public:
    explicit TypeContainer(const SDB_Database* database) : cDBContainer(RootOf(database), T::Facts.id) {}
};

// A collection over a container of its own, which its copies share.
class OwnCollection : public qor_ns::SCL::cCollection {
public:
    // Without a database or a parent there are no objects.
    OwnCollection(const SDB_Database* database, const DBUID& type, bool attached);
    OwnCollection(iDBObject* parent, const DBUID& relation, bool attached);
    OwnCollection(const OwnCollection&) = default;
    ~OwnCollection() override { SetParent(nullptr); }

    // A detached collection is empty.
    void Load(bool attached) { SetParent(attached ? m_container.get() : nullptr); }

private:
    qor_ns::SCL::cSharedPtr<SYSDB::External::cDBContainer> m_container;
};

// The collection is also a property, whose value is the object that it is asked for.
template <class T> class ObjectCollection : public qor_ns::SCC_TypedProperty<T>, public OwnCollection {
    using Property = qor_ns::SCC_TypedProperty<T>;

public:
    using OwnCollection::GetFilter;
    using OwnCollection::OwnCollection;

protected:
    int GetTypedValue(void* object, T& value, typename Property::cStateSaver& saver, void* context) override
    {
        saver.handle = value;
        return SetTypedValue(object, value, context);
    }
    int SetTypedValue(void* object, T& value, void* /*context*/) override { return value.Reach(object); }
};

// All objects of a type, sorted by name.
template <class T> class TypeCollection : public ObjectCollection<T> {
public:
    TypeCollection(const SDB_Database* database, bool attached) : ObjectCollection<T>(database, *T::Facts.id, attached)
    {
        this->SetSort(new NameSort);
    }
};

// All objects of a type, in the order of their creation.
template <class T> class TypeSelector : public OwnCollection {
public:
    explicit TypeSelector(const SDB_Database* database) : OwnCollection(database, *T::Facts.id, true) {}
};

// The children of one object in a relation, in the order of the relation.
template <class T, const DBUID& relation> class ChildCollection : public ObjectCollection<T> {
public:
    ChildCollection(iDBObject* parent, bool attached) : ObjectCollection<T>(parent, relation, attached) {}
};

} // namespace sdb
