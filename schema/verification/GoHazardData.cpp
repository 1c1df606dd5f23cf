#include "schema/verification/GoHazardData.h"

#include "core/exchange_database.h"
#include "platform/core/number.h"
#include "platform/database/known_name.h"
#include "schema/common/value_names.h"
#include "schema/verification/GoHazardDrawing.h"
#include "schema/verification/GoHazardRule.h"
#include "schema/verification/GoHazardType.h"
#include "schema/verification/ViolationID.h"
#include "schema/verification/adoption.h"
#include "schema/verification/attribute_import.h"

using qor_ns::NumberIn;
using qor_ns::SYS_String;

namespace {

// Rules of several groups may share a name. A violation that is under one of them stays there.
void PutUnderRule(const SDB_Database& database, DVQ_GoHazardData& violation, const SYS_String& name)
{
    DVQ_GoHazardRule rule;
    if (violation.GetGoHazardRule(&rule) && qor_ns::SDBAIF::KnownNameOf(*rule.GetHandle()) == name)
        return;
    rule.SetHandle(database.GetObject()->GetByKnownName(rule.GetTypeId(), name.c_str()));
    if (rule.IsValid())
        rule.IncludeGoHazardData(violation);
}

// Answers whether the item is used up. Any other becomes an attribute.
bool ApplyKnownHazardItem(const SDB_Database& database, DVQ_GoHazardData& violation, const SYS_String& name,
                          const SYS_String& value)
{
    if (name == "Description") {
        violation.SetDescription(value);
    } else if (name == "Notes") {
        violation.SetNotes(value);
    } else if (name == "Rank") {
        violation.SetRank(NumberIn<double>(value));
    } else if (name == "Timestamp") {
        violation.SetTimestamp(NumberIn<double>(value));
    } else if (name == "Severity") {
        const auto severity = sdb::ValueNamed<EErrorSeverityType>(value, EErrorSeverityTypeStrings);
        if (!severity)
            return false;
        violation.SetSeverity(*severity);
    } else if (name == "Status") {
        const auto status = sdb::ValueNamed<EErrorStatus>(value, EErrorStatusStrings);
        if (!status)
            return false;
        violation.SetStatus(*status);
    } else {
        if (name == "RuleName")
            PutUnderRule(database, violation, value);
        return false;
    }
    return true;
}

void ImportHazardFormatString(const SDB_Database& database, DVQ_GoHazardData& violation, const char* text)
{
    if (DVQ_GoHazardType category; violation.GetGoHazardType(&category))
        sdb::ImportAttributes(database, violation, category, text,
                              [&](const SYS_String& name, const SYS_String& value) {
                                  return ApplyKnownHazardItem(database, violation, name, value);
                              });
}

} // namespace

// Reviews of a violation are kept with its identity, which outlives the verification run that found it.

SYS_String DVQ_GoHazardData::GetNotes() const
{
    DVQ_ViolationID identity;
    return GetViolationID(&identity) ? identity.GetNotes() : SDB_GoHazardData::GetNotes();
}

EErrorSeverityType DVQ_GoHazardData::GetSeverity() const
{
    DVQ_ViolationID identity;
    return GetViolationID(&identity) ? identity.GetSeverity() : SDB_GoHazardData::GetSeverity();
}

EErrorStatus DVQ_GoHazardData::GetStatus() const
{
    DVQ_ViolationID identity;
    return GetViolationID(&identity) ? identity.GetStatus() : SDB_GoHazardData::GetStatus();
}

bool DVQ_GoHazardData::SetNotes(const SYS_String& notes)
{
    DVQ_ViolationID identity;
    return GetViolationID(&identity) ? identity.SetNotes(notes) : SDB_GoHazardData::SetNotes(notes);
}

bool DVQ_GoHazardData::SetSeverity(const EErrorSeverityType& severity)
{
    DVQ_ViolationID identity;
    return GetViolationID(&identity) ? identity.SetSeverity(severity) : SDB_GoHazardData::SetSeverity(severity);
}

bool DVQ_GoHazardData::SetStatus(const EErrorStatus& status)
{
    DVQ_ViolationID identity;
    return GetViolationID(&identity) ? identity.SetStatus(status) : SDB_GoHazardData::SetStatus(status);
}

int DVQ_GoHazardData::DVQLoader::OnAddObject(DVQ_UID uid)
{
    const int answer = OwnLoader::OnAddObject(uid);
    if (answer == Accepted)
        Current().SetSdvqClientId(Exchange().GetOtherClientId());
    return answer;
}

int DVQ_GoHazardData::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    DVQ_GoHazardData& violation = Current();
    if (IsCodeOf(code, SchemaIds::DBUID_GoHazardData_Name)) {
        violation.SetName(value);
        return Answer();
    }
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    if (answer == Accepted && IsCodeOf(code, SchemaIds::DBUID_GoHazardData_HazardFormatString)) {
        ImportHazardFormatString(*m_database, violation, value);
        violation.SetCompleted(1);
    }
    return answer;
}

int DVQ_GoHazardData::DVQLoader::OnAddStrongChildRelation(DVQ_UID child)
{
    const int answer = Answer();
    return sdb::Adopt(Current(), SDB_GoHazardDrawing::Facts, child) ? answer
                                                                    : OwnLoader::OnAddStrongChildRelation(child);
}
