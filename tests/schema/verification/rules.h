#pragma once

#include "schema/verification/GoHazardRule.h"
#include "schema/verification/GoHazardRuleType.h"
#include "schema/verification/RuleParam.h"

#include <string>

namespace rules {

// "Gap=0.2:Float Unit=mm!": each with its type unless that is String, and with a mark when it is read-only.
template <class Owner> std::string ParametersOf(const Owner& owner)
{
    std::string list;
    for (DVQ_RuleParam parameter; owner.GetNextRuleParam(&parameter);) {
        list += (list.empty() ? "" : " ") + parameter.GetParamName() + "=" + parameter.GetValue();
        if (const EAttribValueType type = parameter.GetValueType(); type != EAttribValueType::String)
            list.append(":").append(EAttribValueTypeStrings[int(type)]);
        list.append(std::size_t(parameter.IsReadOnly()), '!');
    }
    return list;
}

} // namespace rules
