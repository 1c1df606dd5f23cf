/*
 * Takes the callbacks of the exchange for one type and applies them to a current object, which a
 * single reused handle holds. The callbacks that add or modify an object come first, since
 * attributes and relations are refused while the handle is empty. Codes are looked up in the
 * ExchangeTable of the type, so the class itself needs no knowledge of particular types. Each
 * callback answers with Accepted or Refused.
 */
#pragma once

#include "platform/core/log.h"
#include "platform/exchange/input.h"
#include "schema/common/exchange_table.h"
#include "schema/common/handle.h"

#include <memory>

class SDB_Database;

// Receives the objects of one type. The database object that is being received is the current one.
class DVQ_InputInterface_DB : public DVQ_InputInterface {
public:
    virtual qor_ns::SDBAIF::iDBObject* GetDBObject() const = 0;
};

namespace sdb {

// Receives the objects of whichever type it is made for.
//
// An attribute or relation that the type doesn't know is accepted and ignored. Without a current object, attributes and
// relations are refused.
class ExchangeLoader : public DVQ_InputInterface_DB {
public:
    static constexpr int Accepted = 0;
    static constexpr int Refused = 2;

    // The type must be one of AllTypes, because the lookup of its table throws std::out_of_range
    // for another. The new handle is empty, so the loader starts without a current object.
    ExchangeLoader(SDB_Database* database, const TypeFacts& type)
        : m_database(database), m_object(type.makeHandle()), m_table(ExchangeTable::Of(type))
    {
    }

    // Transactions and commands leave no trace here: the current object is the same before and
    // after them.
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
    // What has been received stays.
    int OnDeleteAttribute(std::int16_t code) override;

    int OnAddChildRelation(DVQ_UID child) override;
    int OnAddStrongChildRelation(DVQ_UID child) override;
    int OnAddParentRelation(DVQ_UID parent) override;
    int OnAddStrongParentRelation(DVQ_UID parent) override;
    int OnDeleteRelation(DVQ_UID object) override;

    int OnAddGeometry(DVQ_Geometry* geometry) override;
    // Accepted without touching the current object, so geometry it has already been given isn't
    // taken away.
    int OnDeleteGeometry() override { return Accepted; }

    // The answer follows the handle, so it may differ after the next object callback.
    iDBObject* GetDBObject() const override { return m_object->GetHandle(); }

private:
    template <class V> const PropertyFacts* Store(std::int16_t code, Kind kind, const V& value);
    int StoreNumber(std::int16_t code, Kind kind, std::int32_t value, const char* kindName);
    // Depends on the current object alone. An unknown code therefore still gives Accepted as long
    // as the handle is valid.
    int Answer() const { return m_object->IsValid() ? Accepted : Refused; }
    int Relate(DVQ_UID uid, bool toParent, const char* logLine);

    SDB_Database* m_database;
    // Owned by the loader. The pointer is const, so the handle is never exchanged for another;
    // only the object in it changes.
    const std::unique_ptr<Handle> m_object; // the current one
    // The table lives in a static map, so the reference stays good for the loader's whole life.
    const ExchangeTable& m_table;
};

} // namespace sdb
