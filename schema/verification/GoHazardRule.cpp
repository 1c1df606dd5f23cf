#include "schema/verification/GoHazardRule.h"

#include "core/exchange_database.h"
#include "platform/database/author.h"
#include "schema/commands/enums.h"
#include "schema/common/children.h"
#include "schema/common/value_names.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/rule_parameters.h"

#include <algorithm>
#include <climits>
#include <optional>
#include <unordered_set>
#include <vector>

using namespace qor_ns;
using sdb::iDBObject;

namespace {

constexpr int CleanStatus = 1;
constexpr int ViolatedStatus = 2;
constexpr int MixedStatus = 3; // also the highest that is known

// The rule and what groups hold beneath it, each behind its children. A list, since rules may nest deeper than the
// stack, and listeners may change the tree.
std::vector<DVQ_GoHazardRule> FromTheLeavesUp(const DVQ_GoHazardRule& top)
{
    std::vector<DVQ_GoHazardRule> rules{top};
    for (std::size_t i = 0; i < rules.size(); ++i)
        for (DVQ_GoHazardRule rule = rules[i], child; rule.IsGroup() && rule.GetNextChildRule(&child);)
            rules.push_back(child);
    std::ranges::reverse(rules);
    return rules;
}

// A group while the result of its rules is being found.
struct Group {
    DVQ_GoHazardRule rule;
    std::size_t above = 0; // the number of the group that holds it
    bool hasOn = false, hasOff = false;

    void Add(EGeEnabled enabled)
    {
        hasOn |= enabled == EGeEnabled::EnabledOn || enabled == EGeEnabled::EnabledMixed;
        hasOff |= enabled == EGeEnabled::EnabledOff || enabled == EGeEnabled::EnabledMixed;
    }
    EGeEnabled Enabled() const
    {
        return !hasOn ? EGeEnabled::EnabledOff : hasOff ? EGeEnabled::EnabledMixed : EGeEnabled::EnabledOn;
    }
};

// Answers the top of the tree.
DVQ_GoHazardRule MarkGroups(DVQ_GoHazardRule rule)
{
    if (rule.GetChildRuleCount() > 0)
        rule.SetGroup(1);
    for (DVQ_GoHazardRule parent; rule.GetGoHazardRule(&parent); rule = parent)
        parent.SetGroup(1);
    return rule;
}

// Violations are weighed by the rank of their rule, so their listeners have to hear of a new one.
void NotifyViolations(const DVQ_GoHazardRule& rule)
{
    const SDBAIF::DBUID& relation = SchemaIds::DBUID_GoHazardRule_GoHazardData;
    for (const auto& violation : sdb::ChildrenOf<DVQ_GoHazardData>(rule, relation))
        violation.Notify(&relation, SDBAIF::PropertyChanged);
}

void ReadValueType(OptionsItem& item, DVQ_RuleParam& parameter)
{
    const SYS_String name = sdb::ValueIn(item, "ValueType").value_or("");
    if (const auto type = sdb::ValueNamed<EAttribValueType>(name, EAttribValueTypeStrings))
        parameter.SetValueType(*type);
}

void ImportRuleParameters(const SDB_Database* database, DVQ_GoHazardRule& rule, const char* text)
{
    OptionsTree tree;
    OptionsItem* const item = sdb::ReadRuleText(tree, text, "Rule");
    if (!item)
        return;
    if (const OptionsItem* status = item->GetChild("Status"))
        rule.SetStatus(status->GetIntAttribute("value", 0), true);
    if (const OptionsItem* executable = item->GetChild("Executable"))
        rule.SetExecutable(executable->GetIntAttribute("value", 1) != 0);
    if (const OptionsItem* rank = item->GetChild("Rank")) {
        rule.SetRank(rank->GetDoubleAttribute("value", 1.0));
        NotifyViolations(rule);
    }
    sdb::ImportParameters(database, rule, *item, ReadValueType);
}

// A status that follows from a user's decision isn't one itself.
SDBAIF::Author AuthorOfStatus()
{
    const SDBAIF::Author present = SDBAIF::Authorship::Present();
    return present == SDBAIF::Author::Host ? SDBAIF::Author::Nobody : present;
}

// Answers whether the status has changed.
bool DeriveStatus(DVQ_GoHazardRule& group)
{
    const SDBAIF::Authorship author(AuthorOfStatus());
    const int before = group.GetStatus();
    group.SetStatus(AggregateChildRuleStatus(group), false);
    return group.GetStatus() != before;
}

} // namespace

int DVQ_GoHazardRule::GetRuleParamByName(DVQ_RuleParam* parameter, const char* name) const
{
    return sdb::FindParameter(*this, parameter, name);
}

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
    while (DeriveStatus(rule) && rule.GetGoHazardRule(&rule))
        ;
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

void RecomputeRuleStatus(const DVQ_GoHazardRule& top)
{
    const SDBAIF::Authorship author(AuthorOfStatus());
    for (DVQ_GoHazardRule& rule : FromTheLeavesUp(top)) {
        if (rule.IsGroup())
            rule.SetStatus(AggregateChildRuleStatus(rule), false);
        else if (rule.GetGoHazardDataCount() > 0)
            rule.SetStatus(ViolatedStatus, true);
        else
            rule.SetStatus(rule.GetStatus() == CleanStatus ? CleanStatus : 0, true);
    }
}

// Each update of a rule comes here: it looks at each rule of the tree once.
void AggregateRuleEnabled(const DVQ_GoHazardRule& top)
{
    std::vector<Group> groups;
    if (top.IsGroup())
        groups.push_back({top});
    for (std::size_t i = 0; i < groups.size(); ++i) {
        const DVQ_GoHazardRule group = groups[i].rule;
        for (DVQ_GoHazardRule child; group.GetNextChildRule(&child);)
            if (child.IsGroup())
                groups.push_back({child, i});
            else
                groups[i].Add(child.GetEnabled());
    }
    for (; !groups.empty(); groups.pop_back()) {
        Group& group = groups.back();
        groups[group.above].Add(group.Enabled());
        group.rule.SetEnabled(group.Enabled());
    }
}

// A document that inherits tells the status of a rule on which users have decided, but not how its group follows.
void DVQ_GoHazardRule::OnLoaded(const SDB_Database& database)
{
    const auto levelOf = [&](const DVQ_GoHazardRule& rule) {
        const bool isDecided = rule.IsModified(&SchemaIds::DBUID_GoHazardRule_Status);
        return isDecided ? 0 : database.LevelOf(*rule.GetHandle(), "Status");
    };
    std::unordered_set<const iDBObject*> groups;
    for (DVQ_GoHazardRule rule, group; rule.GetNext(&database);) {
        if (!rule.GetGoHazardRule(&group))
            continue;
        const int level = levelOf(rule);
        if (level < levelOf(group) && groups.insert(group.GetHandle()).second)
            while (level < levelOf(group) && DeriveStatus(group) && group.GetGoHazardRule(&group))
                ;
    }
}

int DVQ_GoHazardRule::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    if (IsCodeOf(code, SchemaIds::DBUID_GoHazardRule_Name) && SYS_String(value) == "Rules" &&
        EGeClient(Exchange().GetClientType(Exchange().GetOtherClientId())) == EGeClient::ClientQuilb)
        value = "Rapid Field Engine";
    return OwnLoader::OnSetAttributeString(code, value);
}

int DVQ_GoHazardRule::DVQLoader::OnEndObjectUpdate()
{
    DVQ_GoHazardRule& rule = Current();
    const DVQ_GoHazardRule top = MarkGroups(rule);
    ImportRuleParameters(m_database, rule, rule.GetRuleParameters().c_str());
    rule.SetSdvqClientId(Exchange().GetOtherClientId());
    if (DVQ_GoHazardRule parent; !rule.GetGoHazardRule(&parent))
        rule.SetRoot(1);
    AggregateRuleEnabled(top);
    return OwnLoader::OnEndObjectUpdate();
}
