#include "generator/read/draft.h"

#include <algorithm>

namespace generator {

static void readRule(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    const std::string& head = line.words.front();
    draft.claim(line, "rules of " + type.name, head);

    const auto arguments = std::min(head.find('('), head.size()); // a variable has none
    const auto result = head.find_last_of(" *&", arguments);
    if (result == std::string::npos)
        line.refuse("'" + head + "' is no C++ declaration");
    const Rule& rule =
        type.rules.emplace_back(Rule{head.substr(result + 1, arguments - result - 1), head, line.words.back()});
    if (rule.operation.find("::") != std::string::npos && !rule.isLoaderMember())
        line.refuse("'" + rule.operation + "' is a member neither of the handle nor of its DVQLoader");
    type.hasOwnLoader |= rule.isLoaderMember();
}

static void readLoader(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    draft.claim(line, "loaders", type.name);
    if (line.words.size() > 1)
        line.refuse("a loader has no more than one other name");
    type.hasOwnLoader = true;
    if (!line.words.empty())
        type.loaderAlias = line.words.front();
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
    draft.each("loader", readLoader);
    draft.each("child", checkThen);
}

} // namespace generator
