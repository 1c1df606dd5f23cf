/*
 * Builds for each type the lists that translate exchange codes into properties and relations, and
 * joins objects by the relation found. All tables are made on the first call of Of, from AllTypes,
 * and are only read after that. Lookups rely on the order by code that the constructor sets up.
 * Include works on two database objects and picks one of three ways to connect them, depending on
 * the facts of the relation.
 */
#include "schema/common/exchange_table.h"

#include <algorithm>
#include <map>
#include <memory>

namespace sdb {

namespace {

// An object's own attributes go to its relation GoAttribute; no callback makes a reference to another one's.
constexpr std::string_view notExchanged = "AttributeReference";

bool IsExchanged(const ChildFacts& relation)
{
    return relation.form != ChildFacts::Form::SecondEnd && relation.name != notExchanged;
}

} // namespace

const ExchangeTable& ExchangeTable::Of(const TypeFacts& type)
{
    // Keyed by the address of the facts, so a copy of a TypeFacts isn't found and at() throws
    // std::out_of_range.
    static const auto tables = [] {
        std::map<const TypeFacts*, std::unique_ptr<ExchangeTable>> made;
        for (const TypeFacts* each : AllTypes)
            made[each].reset(new ExchangeTable(*each));
        return made;
    }();
    return *tables.at(&type);
}

ExchangeTable::ExchangeTable(const TypeFacts& type)
{
    for (const PropertyFacts& property : type.properties)
        if (property.code >= 0)
            m_properties.push_back(&property);
    std::ranges::sort(m_properties, {}, &PropertyFacts::code);

    // Parents are found by going through the children of all types, since that is where a relation
    // and its child types are listed.
    for (const TypeFacts* parent : AllTypes)
        for (const ChildFacts& relation : parent->children)
            for (const TypeFacts* child : relation.types) {
                if (!IsExchanged(relation))
                    continue;
                if (parent == &type && child->code >= 0)
                    m_children.push_back({child->code, child, parent, child, &relation});
                if (child == &type && parent->code >= 0)
                    m_parents.push_back({parent->code, parent, parent, child, &relation});
            }
    std::ranges::sort(m_children, {}, &Relation::code);
    std::ranges::sort(m_parents, {}, &Relation::code);
}

const PropertyFacts* ExchangeTable::Property(int code, Kind kind) const
{
    // The same code may stand for values of several kinds.
    auto found = std::ranges::lower_bound(m_properties, code, {}, &PropertyFacts::code);
    // Goes on through the neighbours with the same code until the kind fits. If code 4 is held by
    // a Double and a Text, asking for Text passes over the Double.
    for (; found != m_properties.end() && (*found)->code == code; ++found)
        if ((*found)->kind == kind)
            return *found;
    return nullptr;
}

const ExchangeTable::Relation* ExchangeTable::Find(const std::vector<Relation>& relations, int code)
{
    const auto found = std::ranges::lower_bound(relations, code, {}, &Relation::code);
    return found != relations.end() && found->code == code ? &*found : nullptr;
}

// Looks from the end that has fewer links.
static bool AreLinked(const Links& links, const iDBObject& object, const iDBObject& other)
{
    // With 200 links here and 3 there, the ends are swapped and at most 3 are walked. The
    // comparison is strict, so the swapped call can't swap back, and equal counts don't recurse.
    if (object.GetCount(&links.near) > other.GetCount(&links.far))
        return AreLinked({links.far, links.near, links.type}, other, object);
    // The children under the near relation are link objects; the object at the other end is the
    // link's parent under the far relation.
    const iDBObject* link = object.GetChild(&links.near, 0);
    while (link && link->GetParent(&links.far) != &other)
        link = link->GetNextPeer(&links.near, &object);
    return link;
}

void ExchangeTable::Relation::Include(iDBObject* parentObject, iDBObject* childObject) const
{
    // A handwritten include takes precedence, even where the relation has a link type. It expects
    // handles, so temporary ones are wrapped around the two objects, each of the type that the
    // relation names for its end.
    if (facts->include) {
        const std::unique_ptr<Handle> parentHandle(parent->makeHandle());
        const std::unique_ptr<Handle> childHandle(child->makeHandle());
        parentHandle->SetHandle(parentObject);
        childHandle->SetHandle(childObject);
        facts->include(*parentHandle, *childHandle);
    } else if (facts->link) {
        const Links links{*facts->id, *facts->farEnd, *facts->link->id};
        if (!AreLinked(links, *parentObject, *childObject)) // both ends may announce it
            Link(links, *parentObject, *childObject);
    } else {
        parentObject->Include(facts->id, childObject);
    }
}

} // namespace sdb
