#include "schema/constraints/CsoPhyNet.h"

// The voltage alone wouldn't tell a ground net from one that has none.
int DVQ_CsoPhyNet::DVQLoader::OnSetAttributeDouble(std::int16_t code, double value)
{
    const int answer = OwnLoader::OnSetAttributeDouble(code, value);
    if (IsCodeOf(code, SchemaIds::DBUID_CsoPhyNet_SupplyVoltage))
        Current().SetSupplyVoltageProvided(true);
    return answer;
}
