#include "schema/verification/GoHazardRule.h"
#include "tests/schema/documents.h"

using namespace documents;

namespace {

class RuleStatus : public Documents {
protected:
    DVQ_GoHazardRule Under(DVQ_GoHazardRule& parent, const char* name, int status)
    {
        auto rule = Make<DVQ_GoHazardRule>(name);
        rule.SetStatus(status);
        parent.IncludeChildRule(rule);
        return rule;
    }
};

} // namespace

TEST_F(RuleStatus, OfAGroupIsTheOneThatItsRulesHaveInCommon)
{
    const std::pair<std::vector<int>, int> cases[] = {{{}, 0},     {{1, 1, 1}, 1},  {{1, 2}, 3},
                                                      {{5, 5}, 0}, {{5, 2, -1}, 2}, {{0, 1}, 3}};
    for (const auto& [statuses, common] : cases) {
        auto group = Make<DVQ_GoHazardRule>("Group");
        for (const int status : statuses)
            Under(group, "Rule", status);
        EXPECT_EQ(common, AggregateChildRuleStatus(group)) << testing::PrintToString(statuses);
    }
}

TEST_F(RuleStatus, GoesUpTheTreeAsFarAsItChangesAnything)
{
    auto top = Make<DVQ_GoHazardRule>("Top");
    auto group = Under(top, "Group", 1);
    auto rule = Under(group, "Rule", 1);

    rule.SetStatus(2, false);
    rule.SetStatus(2, true);
    EXPECT_EQ(1, group.GetStatus());
    rule.SetStatus(1, true);
    EXPECT_EQ(0, top.GetStatus());

    Load({{"GoHazardRule/Rule/Status=2"}});
    EXPECT_EQ(2, group.GetStatus());
    EXPECT_EQ(2, top.GetStatus());
}
