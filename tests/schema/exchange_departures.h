/*
 * Lists where single types depart from the behaviour that the type-wide tests expect, and answers
 * whether a type follows the common rule for a callback. The tests ask IsStandard before they
 * check a result and leave out what is listed. An entry is the name of a callback, alone or
 * followed by one space and a subject, and has to match what the tests pass letter for letter.
 */
#pragma once

#include "schema/common/facts.h"

#include <map>
#include <set>
#include <string>

// Where a type departs from what all types do: in a callback as a whole, with one property, with one type at the other
// end, or without a current object.
using Departures = std::map<std::string_view, std::set<std::string_view>>;

// These are tested with their types.
inline const Departures OwnRules{
    {"BeoBoardOutline", {"OnAddGeometry"}},
    {"BeoCellPlacementOutline", {"OnAddGeometry"}},
    {"BeoComponent", {"OnSetAttributeAngle Orientation"}},
    {"BeoConductiveShape", {"OnAddGeometry"}},
    {"BeoDrawObject", {"OnAddObject", "OnDeleteObject", "OnModifyObject", "OnEndObjectUpdate"}},
    {"BeoFromTo", {"OnEndObjectUpdate"}},
    {"BeoHole", {"OnAddGeometry"}},
    {"BeoLayer", {"OnAddObject", "OnEndObjectUpdate"}},
    {"BeoMultiboardOutline", {"OnEndObjectUpdate"}},
    {"BeoPadInstance",
     {"OnAddParentRelation without object", "OnAddStrongParentRelation without object", "OnAddGeometry"}},
    {"BeoPin", {"OnSetAttributeString Name"}},
    {"BeoPlaneData", {"OnEndObjectUpdate", "OnAddGeometry"}},
    {"BeoTeardrop", {"OnAddGeometry"}},
    {"BeoTieleg", {"OnAddObject", "OnAddGeometry"}},
    {"BeoTrace", {"OnAddGeometry"}},
    {"CsoAttribute", {"OnSetAttributeString LudName"}},
    {"CsoLayer", {"OnSetAttributeDouble Height"}},
    {"CsoPhyNet", {"OnSetAttributeDouble SupplyVoltage"}},
    {"FeoProperty", {"OnSetAttributeString Name", "OnSetAttributeString Value", "OnAddParentRelation"}},
    {"GoHazardData",
     {"OnAddObject", "OnSetAttributeString Name", "OnSetAttributeString HazardFormatString",
      "OnAddStrongChildRelation GoObjectReference", "OnAddStrongChildRelation GoHazardDrawing"}},
    {"GoHazardRule", {"OnEndObjectUpdate", "OnSetAttributeString Name"}},
    {"GoHazardRuleType", {"OnEndObjectUpdate"}},
    {"GoHazardType", {"OnEndObjectUpdate", "OnSetAttributeString HazardDefaultFormatString"}},
    {"GoResultData",
     {"OnAddObject", "OnSetAttributeString ResultFormatString", "OnAddStrongChildRelation without object",
      "OnAddStrongChildRelation GoObjectReference", "OnAddStrongChildRelation GoResultDrawing"}},
    {"GoResultType", {"OnEndObjectUpdate", "OnSetAttributeString ResultDefaultFormatString"}},
};

// An entry for the bare callback covers any subject, one with a subject just that subject. So for
// FeoProperty, OnAddParentRelation is never standard, and OnSetAttributeString isn't with Name.
// Without a subject the latter is standard: the second lookup is then for the callback with a
// trailing space, which no entry has.
inline bool IsStandard(const sdb::TypeFacts& type, const std::string& callback, const std::string& subject = "")
{
    const auto own = OwnRules.find(type.name);
    return own == OwnRules.end() || !(own->second.contains(callback) || own->second.contains(callback + " " + subject));
}
