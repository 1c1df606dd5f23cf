#pragma once

#include "platform/core/options_tree.h"
#include "schema/verification/RuleParam.h"

#include <optional>

// Rules and their templates both have parameters, and a text that lists them. The owner is one of the two.
namespace sdb {

// By Name, which parameters from a text don't have. Empties the handle when there is none.
bool FindParameter(const Handle& owner, DVQ_RuleParam* parameter, const char* name);

// The item that tells of the owner: the first one within the item of that name, whatever it is called. It belongs to
// the tree. Null for a text without one.
qor_ns::OptionsItem* ReadRuleText(qor_ns::OptionsTree& tree, const char* text, const char* name);

// The "value" of the item's child of that name. Nothing only where that child is missing.
std::optional<SYS_String> ValueIn(qor_ns::OptionsItem& item, const char* name);

// Gives the parameters that the item lists their values, and makes those that the owner lacks. `readMore` takes what
// else the item of a parameter says.
void ImportParameters(const SDB_Database* database, const Handle& owner, qor_ns::OptionsItem& item,
                      void (*readMore)(qor_ns::OptionsItem& item, DVQ_RuleParam& parameter));

} // namespace sdb
