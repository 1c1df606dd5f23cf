#pragma once

#include "platform/exchange/input.h"
#include "schema/common/handle.h"

#include <memory>

class DVQ_Database;
class SDB_Database;

// Receives the objects of one type. The database object that is being received is the current one.
class DVQ_InputInterface_DB : public DVQ_InputInterface {
public:
    virtual qor_ns::SDBAIF::iDBObject* GetDBObject() const = 0;
};

namespace sdb {

class ExchangeTable;

// Receives the objects of whichever type it is made for.
//
// An attribute or relation that the type doesn't know is accepted and ignored. Without a current object, attributes and
// relations are refused.
class ExchangeLoader : public DVQ_InputInterface_DB {
public:
    ExchangeLoader(SDB_Database* database, const TypeFacts& type);

    int OnStartTransaction(std::uint16_t) override { return Accepted; }
    int OnEndTransaction(std::uint16_t) override { return Accepted; }
    int OnStartCommand(std::int16_t, std::uint16_t) override { return Accepted; }
    int OnEndCommand() override { return Accepted; }

    int OnAddObject(DVQ_UID uid) override;
    int OnDeleteObject(DVQ_UID uid) override;
    int OnModifyObject(DVQ_UID uid) override;
    int OnEndObjectUpdate() override;

    int OnSetAttributeChar(std::int16_t code, char value) override;
    int OnSetAttributeShort(std::int16_t code, std::int16_t value) override;
    int OnSetAttributeLong(std::int16_t code, std::int32_t value) override;
    int OnSetAttributeString(std::int16_t code, const char* value) override;
    int OnSetAttributeDouble(std::int16_t code, double value) override;
    int OnSetAttributePoint(std::int16_t code, DVQ_Point value) override;
    int OnSetAttributeDateTime(std::int16_t code, const char* value) override;
    int OnSetAttributeBool(std::int16_t code, bool value) override;
    int OnSetAttributeMeasure(std::int16_t code, DVQ_Measure value) override;
    int OnSetAttributeDMeasure(std::int16_t code, DVQ_DMeasure value) override;
    int OnSetAttributeAngle(std::int16_t code, DVQ_Angle value) override;
    int OnSetAttributeUID(std::int16_t code, DVQ_UID value) override;
    // An attribute that has been received stays.
    int OnDeleteAttribute(std::int16_t code) override;

    int OnAddChildRelation(DVQ_UID child) override;
    int OnAddStrongChildRelation(DVQ_UID child) override;
    int OnAddParentRelation(DVQ_UID parent) override;
    int OnAddStrongParentRelation(DVQ_UID parent) override;
    int OnDeleteRelation(DVQ_UID object) override;

    int OnAddGeometry(DVQ_Geometry* geometry) override;
    int OnDeleteGeometry() override { return Accepted; }

    iDBObject* GetDBObject() const override { return m_object->GetHandle(); }

protected:
    enum class Role { Child, StrongChild, Parent, StrongParent }; // of the other object
    enum class Then { Nothing, Rule };                            // what follows: the `then` of the relation

    int Relate(DVQ_UID uid, Role role, Then then = Then::Rule);
    // Makes a new object the current one, whether the UID is known or not.
    void Create(DVQ_UID uid);
    int Answer() const { return m_object->IsValid() ? Accepted : Refused; }
    bool IsCodeOf(std::int16_t code, const DBUID& property) const;
    // False also for a UID of another type than the handle's.
    bool Find(DVQ_UID uid, Handle* object) const;
    // Rules that ask about layers and clients need a database of this type.
    DVQ_Database& Exchange() const;

    SDB_Database* const m_database;
    const std::unique_ptr<Handle> m_object; // the current one, in a concrete handle
    bool m_isOwn = false;                   // that of the type: it knows further codes, and what follows a relation

private:
    template <class V> const PropertyFacts* Store(std::int16_t code, Kind kind, const V& value);
    int StoreNumber(std::int16_t code, Kind kind, std::int32_t value, const char* kindName);
    DVQ_UID CurrentUID() const;
    void Await(DVQ_UID other, const ChildFacts& relation, Role role);

    const ExchangeTable& m_table;
};

// The loader of a generated handle.
template <class T> class StandardLoader : public ExchangeLoader {
public:
    explicit StandardLoader(SDB_Database* database) : ExchangeLoader(database, T::Facts) {}
};

// The loader of a concrete handle, or the base of the one that has its rules.
template <class Concrete> class OwnLoader : public StandardLoader<typename Concrete::Generated> {
public:
    explicit OwnLoader(SDB_Database* database) : StandardLoader<typename Concrete::Generated>(database)
    {
        this->m_isOwn = true;
    }

protected:
    using Role = ExchangeLoader::Role;
    using Then = ExchangeLoader::Then;

    Concrete& Current() const { return static_cast<Concrete&>(*this->m_object); }
};

} // namespace sdb
