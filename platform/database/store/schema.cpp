#include "platform/database/store/schema.h"

#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

namespace qor_ns::SDBAIF {

const DBUID DBUID_Locked{"?Locked", 1};
const DBUID DBUID_Inherited{"?Inherited", 2};
const DBUID DBUID_Changed{"?Changed", 3};
const DBUID DBUID_Modified{"?Modified", 4};
const DBUID DBUID_UID{"?UID", 5};
const DBUID DBUID_Geometry{"?Geometry", 6};

SchemaFacts Schema::s_facts[Limit];
int Schema::s_count = 1;

int Schema::Number(const char* key, bool create)
{
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    static std::unordered_map<std::string, int> numbers;
    if (numbers.empty())
        for (const DBUID* own :
             {&DBUID_Locked, &DBUID_Inherited, &DBUID_Changed, &DBUID_Modified, &DBUID_UID, &DBUID_Geometry}) {
            numbers[own->key] = s_count;
            s_facts[s_count].record = own;
            s_facts[s_count++].storedAs = own->id;
        }

    if (!key)
        return -1;
    if (const auto known = numbers.find(key); known != numbers.end())
        return known->second;
    if (!create || s_count == Limit)
        return -1;

    const int id = s_count++;
    const std::string& text = numbers.emplace(key, id).first->first;
    SchemaFacts& facts = s_facts[id];
    facts.record = new DBUID{text.c_str(), id}; // for good, like the number
    facts.isType = text.find('\n') == std::string::npos;
    facts.storedAs = id;

    // A type and its property Name may be numbered in either order.
    const std::string_view name = "\nName";
    if (text.ends_with(name)) {
        const auto type = numbers.find(text.substr(0, text.size() - name.size()));
        if (type != numbers.end())
            s_facts[type->second].nameProperty = id;
    } else if (const auto property = numbers.find(text + std::string(name)); property != numbers.end()) {
        facts.nameProperty = property->second;
    }
    return id;
}

void Schema::DeclareRelation(int relation, const RelationFacts& declared)
{
    SchemaFacts& facts = s_facts[relation];
    facts.parentType = declared.parentType ? declared.parentType->id : 0;
    s_facts[facts.parentType].hasChildren = true;
    facts.joined = declared.joinedWith != nullptr;
    facts.shared = declared.shared;
    facts.owned = declared.owned;
    facts.positioned = declared.positioned;
    facts.storedAs = declared.joinedWith ? declared.joinedWith->id : relation;
    facts.flaggedAs = declared.firstEnd ? declared.firstEnd->id : 0;
}

} // namespace qor_ns::SDBAIF
