#include "schema/verification/GoHazardRule.h"

#include <optional>

static constexpr int MixedStatus = 3; // also the highest that is known

int AggregateChildRuleStatus(const DVQ_GoHazardRule& rule)
{
    std::optional<int> common;
    for (DVQ_GoHazardRule child; rule.GetNextChildRule(&child);) {
        const int status = child.GetStatus();
        if (status < 0 || status > MixedStatus)
            continue;
        if (common && common != status)
            return MixedStatus;
        common = status;
    }
    return common.value_or(0);
}

void PropagateRuleStatus(DVQ_GoHazardRule rule)
{
    int before;
    do {
        before = rule.GetStatus();
        rule.SetStatus(AggregateChildRuleStatus(rule), false);
    } while (rule.GetStatus() != before && rule.GetGoHazardRule(&rule));
}

bool DVQ_GoHazardRule::SetStatus(int status, bool propagate)
{
    const bool isNew = status != GetStatus();
    if (!SDB_GoHazardRule::SetStatus(status))
        return false;
    if (DVQ_GoHazardRule parent; propagate && isNew && GetGoHazardRule(&parent))
        PropagateRuleStatus(parent);
    return true;
}
