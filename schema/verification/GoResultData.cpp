/*
 * Stamps a new result with the other client's id, turns its format string into attributes, and
 * takes over the drawings and references sent as its children.
 */
#include "schema/verification/GoResultData.h"

#include "core/exchange_database.h"
#include "schema/verification/GoResultDrawing.h"
#include "schema/verification/GoResultType.h"
#include "schema/verification/adoption.h"
#include "schema/verification/attribute_import.h"

int DVQ_GoResultData::DVQLoader::OnAddObject(DVQ_UID uid)
{
    const int answer = OwnLoader::OnAddObject(uid);
    Current().SetSdvqClientId(Exchange().GetOtherClientId());
    return answer;
}

int DVQ_GoResultData::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    // The result needs its type before the string arrives; without one the string makes no
    // attributes.
    if (DVQ_GoResultType category;
        IsCodeOf(code, SchemaIds::DBUID_GoResultData_ResultFormatString) && Current().GetGoResultType(&category))
        sdb::ImportAttributes(*m_database, Current(), category, value);
    return answer;
}

int DVQ_GoResultData::DVQLoader::OnAddStrongChildRelation(DVQ_UID child)
{
    // The base loader sees only the children for which Adopt answers false.
    return sdb::Adopt(Current(), SDB_GoResultDrawing::Facts, child) ? Accepted
                                                                    : OwnLoader::OnAddStrongChildRelation(child);
}
