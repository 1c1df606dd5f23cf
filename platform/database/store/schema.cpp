/*
 * Numbers schema keys for the whole process and keeps the facts of each number in a fixed table.
 * Numbering fills an entry's basic facts, and the Declare methods add what is known of relations
 * and properties. One mutex orders the writers, while lookups in the table take no lock. Entries
 * therefore stay where they are, and a declaration that brings nothing new writes nothing.
 */
#include "platform/database/store/schema.h"

#include "platform/core/lasting.h"

#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace qor_ns::SDBAIF {

const DBUID DBUID_Locked{"?Locked", LockedID};
const DBUID DBUID_Inherited{"?Inherited", InheritedID};
const DBUID DBUID_Changed{"?Changed", ChangedID};
const DBUID DBUID_Modified{"?Modified", ModifiedID};
const DBUID DBUID_UID{"?UID", UIDID};
const DBUID DBUID_Geometry{"?Geometry", GeometryID};

// Zeroed before any constructor runs, so static objects elsewhere can use it. Numbering never
// fills entry 0, which answers for null and unknown ids.
constinit SchemaFacts Schema::s_facts[Limit] = {};
// The own ids take 1 to 6, so the first key from outside gets 7.
std::atomic<int> Schema::s_count = GeometryID + 1;

namespace {

std::mutex mutex;

} // namespace

bool Schema::Number(DBUID& id, bool create)
{
    const std::lock_guard lock(mutex);
    if (const int number = NumberOf(id.key, create); id.id != number)
        id.id = number;
    return id.id >= 0;
}

int Schema::NumberOf(const char* key, bool create)
{
    // The own ids are entered under their keys, so any other id with such a key gets the same
    // number.
    static auto& numbers = Lasting([] {
        std::unordered_map<std::string, int> known;
        for (const DBUID* own :
             {&DBUID_Locked, &DBUID_Inherited, &DBUID_Changed, &DBUID_Modified, &DBUID_UID, &DBUID_Geometry})
            known[own->key] = own->id;
        return known;
    });

    if (!key)
        return -1;
    if (const auto known = numbers.find(key); known != numbers.end())
        return known->second;
    if (!create || s_count == Limit)
        return -1;

    const int id = s_count++;
    // The record points to the text inside the map. That is sound because an unordered_map doesn't
    // move its keys when it grows.
    const std::string& text = numbers.emplace(key, id).first->first;
    SchemaFacts& facts = s_facts[id];
    facts.record = new DBUID{text.c_str(), id}; // for good, like the number
    facts.isType = text.find('\n') == std::string::npos;
    facts.storedAs = id;

    // A type and its property Name may be numbered in either order.
    const std::string_view name = "\nName";
    // For "Net\nName" the last five characters go and the type "Net" is told of its property. If
    // "Net" is numbered later, the other branch finds the property instead.
    if (text.ends_with(name)) {
        const auto type = numbers.find(text.substr(0, text.size() - name.size()));
        if (type != numbers.end())
            s_facts[type->second].nameProperty = id;
    } else if (const auto property = numbers.find(text + std::string(name)); property != numbers.end()) {
        facts.nameProperty = property->second;
    }
    return id;
}

const SchemaFacts& Schema::Of(int storedAs, int parentType)
{
    for (int id = storedAs; id; id = s_facts[id].nextJoined)
        if (s_facts[id].parentType == s_facts[parentType].record)
            return s_facts[id];
    // Where no joined relation fits the parent's type, the facts of the first one are given.
    return s_facts[storedAs];
}

void Schema::DeclareRelation(int relation, RelationFacts declared)
{
    // Callers' ids are replaced by the table's own records, so that equal keys can be compared by
    // pointer. Unknown ids become null.
    for (const DBUID** id : {&declared.parentType, &declared.joinedWith, &declared.firstEnd})
        *id = Of(*id).record; // which stays
    const std::lock_guard lock(mutex);
    SchemaFacts& facts = s_facts[relation];
    if (facts == declared)
        return;
    const int storedAs = declared.joinedWith ? declared.joinedWith->id : relation;
    // Joins the chain right behind the first relation, and only once. If 10 leads to 12, declaring
    // 15 as joined with 10 gives 10, 15, 12.
    if (storedAs != relation && !facts.joinedWith)
        facts.nextJoined = std::exchange(s_facts[storedAs].nextJoined, relation);
    // Replaces only the declared part; the record and the chain stay.
    static_cast<RelationFacts&>(facts) = declared;
    facts.storedAs = storedAs;
    facts.flaggedAs = declared.firstEnd ? declared.firstEnd->id : 0;
    if (declared.parentType) {
        SchemaFacts& parent = s_facts[declared.parentType->id];
        parent.hasChildren = true;
        // Other relations may have set this for the same type, so it is never taken back.
        parent.tellsChildren |= declared.telling || declared.naming;
    }
}

void Schema::DeclareTransient(int property)
{
    const std::lock_guard lock(mutex);
    if (!s_facts[property].isTransient)
        s_facts[property].isTransient = true;
}

void Schema::DeclareNote(int property)
{
    const std::lock_guard lock(mutex);
    if (!s_facts[property].isNote)
        s_facts[property].isNote = true;
}

} // namespace qor_ns::SDBAIF
