#include "generator/read/draft.h"

#include <algorithm>

namespace generator {

static void readRule(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    const std::string& head = line.words.front();
    draft.claim(line, "rules of " + type.name, head);

    Rule& rule = type.rules.emplace_back();
    rule.operation = head;
    rule.text = line.words.back();
    if (head.find_first_of(" (") != std::string::npos) {
        const auto arguments = std::min(head.find('('), head.size()); // a variable has none
        const auto name = head.find_last_of(" *&", arguments) + 1;
        rule.operation = head.substr(name, arguments - name);
        rule.declaration = head;
    }
}

static void readOverrides(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    draft.claim(line, "overrides", type.name);
    type.hasOwnLoader = true;
    type.overrides = line.words;
    for (const std::string& callback : type.overrides)
        if (std::ranges::find(type.rules, "DVQLoader::" + callback, &Rule::operation) == type.rules.end())
            line.refuse("'" + callback + "' has no rule");
}

// Only loaders of their own follow a relation up, and either end may announce it.
static void checkThen(Draft& draft, const Line& line)
{
    const std::string operation = line.value("then");
    if (operation.empty())
        return;
    const Type& parent = draft.owner(line);
    const Type& child = *std::ranges::find(parent.children, line.words.front(), &Relation::name)->children.front();
    if (!child.replaces(operation))
        line.refuse("'" + child.name + "' has no rule that declares '" + operation + "'");
    for (const Type* end : {&parent, &child})
        if (!end->hasOwnLoader)
            line.refuse("'" + end->name + "' has no loader of its own to call '" + operation + "'");
}

void readRules(Draft& draft)
{
    draft.each("rule", readRule);
    draft.each("overrides", readOverrides);
    draft.each("child", checkThen);
}

} // namespace generator
