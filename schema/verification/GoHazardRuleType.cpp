/*
 * Fills the parameters of a rule template from the text that it carries once an update of the
 * template ends, and finds a parameter by its name.
 */
#include "schema/verification/GoHazardRuleType.h"

#include "schema/verification/rule_parameters.h"

using namespace qor_ns;

namespace {

void ReadReadonly(OptionsItem& item, DVQ_RuleParam& parameter)
{
    // An item without this child leaves the parameter's flag as it is; a value of 0 clears it.
    if (const OptionsItem* readonly = item.GetChild("Readonly"))
        parameter.SetReadOnly(readonly->GetIntAttribute("value") != 0);
}

void ImportRuleParametersTemplate(const SDB_Database* database, const DVQ_GoHazardRuleType& type, const char* text)
{
    OptionsTree tree;
    if (OptionsItem* item = sdb::ReadRuleText(tree, text, "RuleType"))
        sdb::ImportParameters(database, type, *item, ReadReadonly);
}

} // namespace

int DVQ_GoHazardRuleType::GetRuleParamByName(DVQ_RuleParam* parameter, const char* name) const
{
    return sdb::FindParameter(*this, parameter, name);
}

int DVQ_GoHazardRuleType::DVQLoader::OnEndObjectUpdate()
{
    ImportRuleParametersTemplate(m_database, Current(), Current().GetRuleParametersTemplate().c_str());
    return OwnLoader::OnEndObjectUpdate();
}
