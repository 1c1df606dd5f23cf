/*
 * Stamps a category with the other client's id when its update ends, and turns its format string
 * into attribute definitions.
 */
#include "schema/verification/GoHazardType.h"

#include "core/exchange_database.h"
#include "schema/verification/attribute_definitions.h"

int DVQ_GoHazardType::GetGoAttributeByName(DVQ_GoAttribute* definition, const char* name) const
{
    return sdb::FindDefinition(*this, name, definition);
}

int DVQ_GoHazardType::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    // The base loader goes first, and a string that it doesn't accept leaves the definitions as
    // they are.
    if (answer == Accepted && IsCodeOf(code, SchemaIds::DBUID_GoHazardType_HazardDefaultFormatString))
        sdb::ImportDefinitions(Current(), value);
    return answer;
}

int DVQ_GoHazardType::DVQLoader::OnEndObjectUpdate()
{
    Current().SetSdvqClientId(Exchange().GetOtherClientId());
    return OwnLoader::OnEndObjectUpdate();
}
