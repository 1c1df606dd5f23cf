#include "schema/constraints/CsoLayer.h"

#include "core/exchange/units.h"

// The height is a length that arrives as a plain number, so the database hasn't brought it into its own unit.
int DVQ_CsoLayer::DVQLoader::OnSetAttributeDouble(std::int16_t code, double value)
{
    const bool isHeight = IsCodeOf(code, SchemaIds::DBUID_CsoLayer_Height);
    return OwnLoader::OnSetAttributeDouble(code, isHeight ? FromExchangeUnits(value) : value);
}
