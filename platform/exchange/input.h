#pragma once

#include "platform/exchange/geometry.h"
#include "platform/exchange/values.h"

// Receives design data. An object comes as OnAddObject, OnModifyObject or OnDeleteObject, followed by its attributes,
// relations and geometry, and ends with OnEndObjectUpdate.
class DVQ_InputInterface {
public:
    // Every callback answers one of these.
    static constexpr int Accepted = 0; // or ignored
    static constexpr int Refused = 2;

    virtual ~DVQ_InputInterface() = default;

    virtual int OnStartTransaction(std::uint16_t client) = 0;
    virtual int OnEndTransaction(std::uint16_t client) = 0;
    virtual int OnStartCommand(std::int16_t command, std::uint16_t client) = 0;
    virtual int OnEndCommand() = 0;

    virtual int OnAddObject(DVQ_UID object) = 0;
    virtual int OnDeleteObject(DVQ_UID object) = 0;
    virtual int OnModifyObject(DVQ_UID object) = 0;
    virtual int OnEndObjectUpdate() = 0;

    virtual int OnSetAttributeChar(std::int16_t code, char value) = 0;
    virtual int OnSetAttributeShort(std::int16_t code, std::int16_t value) = 0;
    virtual int OnSetAttributeLong(std::int16_t code, std::int32_t value) = 0;
    virtual int OnSetAttributeString(std::int16_t code, const char* value) = 0;
    virtual int OnSetAttributeDouble(std::int16_t code, double value) = 0;
    virtual int OnSetAttributePoint(std::int16_t code, DVQ_Point value) = 0;
    virtual int OnSetAttributeDateTime(std::int16_t code, const char* value) = 0;
    virtual int OnSetAttributeBool(std::int16_t code, bool value) = 0;
    virtual int OnSetAttributeMeasure(std::int16_t code, DVQ_Measure value) = 0;
    virtual int OnSetAttributeDMeasure(std::int16_t code, DVQ_DMeasure value) = 0;
    virtual int OnSetAttributeAngle(std::int16_t code, DVQ_Angle value) = 0;
    virtual int OnSetAttributeUID(std::int16_t code, DVQ_UID value) = 0;
    virtual int OnDeleteAttribute(std::int16_t code) = 0;

    virtual int OnAddChildRelation(DVQ_UID child) = 0;
    virtual int OnAddStrongChildRelation(DVQ_UID child) = 0;
    virtual int OnAddParentRelation(DVQ_UID parent) = 0;
    virtual int OnAddStrongParentRelation(DVQ_UID parent) = 0;
    virtual int OnDeleteRelation(DVQ_UID object) = 0;

    // The geometry stays the caller's, but the receiver may exchange its contents for others.
    virtual int OnAddGeometry(DVQ_Geometry* geometry) = 0;
    virtual int OnDeleteGeometry() = 0;
};
