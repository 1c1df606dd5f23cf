#pragma once

#include "schema/common/facts.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <string>

// Where a type departs from what all types do: in a callback as a whole, with one property, with one type at the other
// end, or without a current object.
using Departures = std::map<std::string_view, std::set<std::string_view>>;

// These are tested with their types.
inline const Departures OwnRules{
    {"BeoComponent", {"OnSetAttributeAngle Orientation"}},
    {"BeoLayer", {"OnAddObject", "OnEndObjectUpdate"}},
    {"BeoMultiboardOutline", {"OnEndObjectUpdate"}},
    {"BeoPadInstance",
     {"OnAddParentRelation without object", "OnAddStrongParentRelation without object", "OnAddGeometry"}},
    {"BeoPin", {"OnSetAttributeString Name"}},
};

// These aren't written yet, and what the types do in their place is nothing to rely on.
inline const Departures RulesToCome{
    {"BeoBoardOutline", {"OnAddGeometry"}},
    {"BeoCellPlacementOutline", {"OnAddGeometry"}},
    {"BeoConductiveShape", {"OnAddGeometry"}},
    {"BeoDrawObject", {"OnAddObject", "OnDeleteObject", "OnModifyObject", "OnEndObjectUpdate"}},
    {"BeoFromTo", {"OnEndObjectUpdate"}},
    {"BeoHole", {"OnAddGeometry"}},
    {"BeoPlacementOutline",
     {"OnAddParentRelation BeoComponent", "OnAddStrongParentRelation BeoComponent", "OnAddGeometry"}},
    {"BeoPlaneData", {"OnEndObjectUpdate", "OnAddGeometry"}},
    {"BeoTeardrop", {"OnAddGeometry"}},
    {"BeoTieleg", {"OnAddObject", "OnAddParentRelation BeoNet", "OnAddGeometry"}},
    {"BeoTrace", {"OnAddParentRelation BeoNet", "OnAddParentRelation BeoTieleg", "OnAddGeometry"}},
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

inline bool IsStandard(const sdb::TypeFacts& type, const std::string& callback, const std::string& subject = "")
{
    return std::ranges::none_of(std::array{&OwnRules, &RulesToCome}, [&](const Departures* departures) {
        const auto own = departures->find(type.name);
        return own != departures->end() &&
               (own->second.contains(callback) || own->second.contains(callback + " " + subject));
    });
}
