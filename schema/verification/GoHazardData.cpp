#include "schema/verification/GoHazardData.h"

#include "schema/verification/ViolationID.h"

using qor_ns::SYS_String;

// What reviewers say of a violation is kept with its identity, which outlives the verification run that found it.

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
    if (!GetViolationID(&identity))
        return SDB_GoHazardData::SetNotes(notes);
    identity.SetNotes(notes);
    return true;
}

bool DVQ_GoHazardData::SetSeverity(const EErrorSeverityType& severity)
{
    DVQ_ViolationID identity;
    if (!GetViolationID(&identity))
        return SDB_GoHazardData::SetSeverity(severity);
    identity.SetSeverity(severity);
    return true;
}

bool DVQ_GoHazardData::SetStatus(const EErrorStatus& status)
{
    DVQ_ViolationID identity;
    if (!GetViolationID(&identity))
        return SDB_GoHazardData::SetStatus(status);
    identity.SetStatus(status);
    return true;
}
