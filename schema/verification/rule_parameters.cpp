/*
 * Reads the parameters that a rule or template lists in its text, and finds them by name.
 * ReadRuleText gives the owner's item, which points into the caller's tree, so ImportParameters
 * must run while that tree lives. The import matches the listed names against the owner's
 * parameters, makes the missing ones and leaves further details to readMore.
 */
#include "schema/verification/rule_parameters.h"

#include "schema/common/children.h"

#include <unordered_map>
#include <vector>

using namespace qor_ns;

namespace sdb {

namespace {

std::vector<DVQ_RuleParam> ParametersOf(const Handle& owner)
{
    return ChildrenOf<DVQ_RuleParam>(owner, RelationOf(owner, "RuleParam"));
}

// Empty when a listener has deleted the owner.
DVQ_RuleParam AddParameter(const SDB_Database* database, const Handle& owner, const SYS_String& name)
{
    DVQ_RuleParam parameter;
    parameter.Create(database);
    parameter.SetParamName(name);
    IncludeOrDelete(owner, RelationOf(owner, "RuleParam"), parameter);
    return parameter;
}

} // namespace

bool FindParameter(const Handle& owner, DVQ_RuleParam* parameter, const char* name)
{
    if (!parameter)
        return false;
    parameter->Invalidate();
    for (const DVQ_RuleParam& candidate : ParametersOf(owner))
        if (candidate.GetName() == SYS_String(name)) {
            *parameter = candidate;
            return true;
        }
    return false;
}

OptionsItem* ReadRuleText(OptionsTree& tree, const char* text, const char* name)
{
    tree.LoadXML(text);
    const std::vector<OptionsItem*> items = ItemsIn(tree.GetItem(name));
    return items.empty() ? nullptr : items.front();
}

std::optional<SYS_String> ValueIn(OptionsItem& item, const char* name)
{
    const OptionsItem* const child = item.GetChild(name);
    return child ? std::optional(child->GetStringAttribute("value")) : std::nullopt;
}

void ImportParameters(const SDB_Database* database, const Handle& owner, OptionsItem& item,
                      void (*readMore)(OptionsItem&, DVQ_RuleParam&))
{
    std::unordered_map<SYS_String, DVQ_RuleParam> byName;
    // Of several parameters with one name, the first gets the imported values.
    for (const DVQ_RuleParam& parameter : ParametersOf(owner))
        byName.try_emplace(parameter.GetParamName(), parameter);

    for (OptionsItem* listed : ItemsIn(item.GetChild("Parameters"))) {
        // An item called P1 whose Name child has the value Width stands for the parameter Width;
        // without that child it stands for P1.
        const SYS_String name = ValueIn(*listed, "Name").value_or(listed->GetName());
        // A new name gets an empty entry, filled below through the reference, so a repeated name
        // reuses the parameter made for it.
        DVQ_RuleParam& parameter = byName[name];
        if (!parameter.IsValid())
            parameter = AddParameter(database, owner, name);
        if (const auto value = ValueIn(*listed, "Value"))
            parameter.SetValue(*value);
        readMore(*listed, parameter);
    }
}

} // namespace sdb
