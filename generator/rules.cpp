/*
 * Reads the rules of the types and then the callbacks they override; the rules must come first, as
 * an override is refused unless its rule is there.
 */
#include "generator/draft.h"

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
    // A head with arguments is a declaration: int* DVQLoader::Read(int id) gives the operation
    // DVQLoader::Read. Without a blank, * or & before the name, npos + 1 is 0 and the name starts
    // the text.
    if (const auto arguments = head.find('('); arguments != std::string::npos) {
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

void readRules(Draft& draft)
{
    draft.each("rule", readRule);
    draft.each("overrides", readOverrides);
}

} // namespace generator
