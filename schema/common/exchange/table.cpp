/*
 * Turns the numbers that arrive through the exchange into the facts they stand for, with one table
 * for each type code. The tables are built together on the first call of Of and stay unchanged, so
 * lookups are binary searches over lists that the constructor has sorted. A type code leads to its
 * table, an attribute code to a property, and the type code of the other object to a relation,
 * whose Include then joins the two objects.
 */
#include "schema/common/exchange/table.h"

#include "platform/core/lasting.h"

#include <algorithm>
#include <memory>

namespace sdb {

namespace {

// An object's own attributes go to its relation GoAttribute; no callback makes a reference to another one's.
constexpr std::string_view notExchanged = "AttributeReference";

// A link relation counts from its first end alone; the second end describes the same links from
// the other side.
bool IsExchanged(const ChildFacts& relation)
{
    return relation.form != ChildFacts::Form::SecondEnd && relation.name != notExchanged;
}

} // namespace

const ExchangeTable* ExchangeTable::Of(int typeCode)
{
    static const auto& tables = qor_ns::Lasting([] {
        // The type code is the index, hence the highest code plus one. With the codes 2 and 5
        // there are six places, and the four unused ones stay null.
        std::vector<std::unique_ptr<ExchangeTable>> byCode(std::ranges::max(AllTypes, {}, &TypeFacts::code)->code + 1);
        for (const TypeFacts* type : AllTypes)
            if (type->code >= 0)
                byCode[type->code].reset(new ExchangeTable(*type));
        return byCode;
    });
    // A negative code becomes a huge size_t, so this one comparison rejects it as well as a code
    // beyond the end.
    return std::size_t(typeCode) < tables.size() ? tables[typeCode].get() : nullptr;
}

ExchangeTable::ExchangeTable(const TypeFacts& type) : m_type(type)
{
    for (const PropertyFacts& property : type.properties)
        if (property.code >= 0)
            m_properties.push_back(&property);
    // False sorts before true, so own codes lead among equal ones. If code 7 has an own and an
    // ordinary property of the same kind, the type's own loader gets the own one, while the
    // standard loader skips it and gets the ordinary one.
    std::ranges::sort(m_properties, {},
                      [](const PropertyFacts* each) { return std::pair(each->code, !each->isOwnCode); });

    // A type's relations as a child are listed with the parents' types, so all types have to be
    // walked. A relation of a type to itself enters both lists.
    for (const TypeFacts* parent : AllTypes)
        for (const ChildFacts& relation : parent->children)
            for (const TypeFacts* child : relation.types) {
                if (!IsExchanged(relation))
                    continue;
                if (parent == &type && child->code >= 0)
                    m_children.push_back({child->code, child, &relation});
                if (child == &type && parent->code >= 0)
                    m_parents.push_back({parent->code, parent, &relation});
            }
    std::ranges::sort(m_children, {}, &Relation::code);
    std::ranges::sort(m_parents, {}, &Relation::code);
}

template <class Test> const PropertyFacts* ExchangeTable::FindProperty(int code, Test isMeant) const
{
    // One code may stand for values of several kinds.
    auto found = std::ranges::lower_bound(m_properties, code, {}, &PropertyFacts::code);
    for (; found != m_properties.end() && (*found)->code == code; ++found)
        if (isMeant(**found))
            return *found;
    return nullptr;
}

const PropertyFacts* ExchangeTable::Property(int code, Kind kind, bool isOwnLoader) const
{
    return FindProperty(code, [&](const PropertyFacts& property) {
        return property.kind == kind && (isOwnLoader || !property.isOwnCode);
    });
}

// Compares the address of the id, not its content, and disregards the kind and isOwnCode.
bool ExchangeTable::IsCodeOf(int code, const DBUID& id) const
{
    return FindProperty(code, [&](const PropertyFacts& property) { return property.id == &id; });
}

const ExchangeTable::Relation* ExchangeTable::Find(const std::vector<Relation>& relations, int code)
{
    const auto found = std::ranges::lower_bound(relations, code, {}, &Relation::code);
    return found != relations.end() && found->code == code ? &*found : nullptr;
}

void ExchangeTable::Relation::Include(Handle& parent, Handle& child) const
{
    iDBObject* const parentObject = parent.GetHandle();
    iDBObject* const childObject = child.GetHandle();
    if (!parentObject || !childObject) // deleted by somebody who heard of the other one's making
        return;
    if (facts->include) {
        facts->include(parent, child);
    } else if (facts->link) {
        const Links links{*facts->id, *facts->farEnd, *facts->link->id};
        if (LinksBetween(links, *parentObject, *childObject).empty()) // both ends may announce it
            Link(links, *parentObject, *childObject);
    } else {
        parentObject->Include(facts->id, childObject);
    }
}

} // namespace sdb
