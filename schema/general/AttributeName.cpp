#include "schema/general/AttributeName.h"

void DVQ_AttributeName::SetAppliedTo(int type, int value)
{
    static constexpr struct {
        const DBUID& type;
        bool (SDB_AttributeName::*set)(const int&);
    } flags[] = {
        {SchemaIds::DBUID_BeoComponent, &SDB_AttributeName::SetApplicableToComp},
        {SchemaIds::DBUID_ElecNet, &SDB_AttributeName::SetApplicableToElecNet},
        {SchemaIds::DBUID_BeoNet, &SDB_AttributeName::SetApplicableToPhysNet},
        {SchemaIds::DBUID_BeoLayer, &SDB_AttributeName::SetApplicableToLayer},
        {SchemaIds::DBUID_GoHazardData, &SDB_AttributeName::SetApplicableToError},
        {SchemaIds::DBUID_EnclosureModel, &SDB_AttributeName::SetApplicableToEnclosureModel},
        {SchemaIds::DBUID_BeoNetClass, &SDB_AttributeName::SetApplicableToNetClass},
        {SchemaIds::DBUID_ElecNetDiffPair, &SDB_AttributeName::SetApplicableToElecNetDiffPair},
        {SchemaIds::DBUID_ObjectList, &SDB_AttributeName::SetApplicableToObjectList},
        {SchemaIds::DBUID_BeoPin, &SDB_AttributeName::SetApplicableToPin},
        {SchemaIds::DBUID_PinPair, &SDB_AttributeName::SetApplicableToPinPair},
        {SchemaIds::DBUID_GoHazardRule, &SDB_AttributeName::SetApplicableToRule},
    };
    for (const auto& flag : flags)
        if (flag.type.id == type)
            (this->*flag.set)(value);
}
