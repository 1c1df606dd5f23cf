/*
 * Makes filters from the properties of Part and applies them to single objects and to a
 * collection. FilterBy lets the property choose the filter for the type of its field, then sets
 * the relation and the value to compare with. Meets answers for one object, and a collection with
 * a filter passes over the objects that don't meet it. The last test lists the relations that each
 * kind of value offers.
 */
#include "platform/core/collection.h"
#include "tests/platform/utility/parts.h"

#include <gtest/gtest.h>

using namespace qor_ns;

namespace {

template <auto Field> SCC_SharedPointer<SCC_StdPropFilter> FilterBy(SCC_Relation relation, const SCC_Variant& value)
{
    // This reference ends with the function, so the filter needs its own hold on the property.
    const SCC_SharedPointer<SCC_StdProperty> property = new PartProperty<Field>;
    SCC_SharedPointer<SCC_StdPropFilter> filter = property->GetFilter();
    filter->SetCondition(relation, value);
    return filter;
}

TEST(PropFilter, ComparesValuesAsTheirKindAsksFor)
{
    Part part{.name = "U10", .frequency = 5e6, .selected = true};
    using enum SCC_Relation;
    // Names compare by the value of their digits, so U10 is greater than U9, yet U010 isn't equal
    // to U10. Numbers accept text such as 5e6, but with "?" even Different fails. A condition
    // without a value is met by any object.
    struct {
        SCC_SharedPointer<SCC_StdPropFilter> filter;
        bool meets;
    } const cases[] = {
        {FilterBy<&Part::name>(Greater, "U9"), true},        {FilterBy<&Part::name>(Less, "U9"), false},
        {FilterBy<&Part::name>(Contains, "10"), true},       {FilterBy<&Part::name>(Equal, "U010"), false},
        {FilterBy<&Part::frequency>(Equal, "5e6"), true},    {FilterBy<&Part::frequency>(Less, 5000000.5), true},
        {FilterBy<&Part::frequency>(Different, "?"), false}, {FilterBy<&Part::selected>(Equal, 1), true},
        {FilterBy<&Part::selected>(Different, true), false}, {FilterBy<&Part::pins>(Equal, {}), true},
    };
    for (const auto& [filter, meets] : cases)
        EXPECT_EQ(meets, filter->Meets(&part)) << &filter - &cases[0].filter;
}

TEST(PropFilter, ChoosesFromACollection)
{
    Parts parts{Part{.selected = false}, Part{.selected = true}};
    SCL::cCollection selected(&parts);
    // The temporary pointer ends with this statement, and from then on the collection has to keep
    // the filter.
    selected.SetFilter(FilterBy<&Part::selected>(SCC_Relation::Equal, true).get());
    SCL::tHandle<Part> part;
    // Skips the first part, which isn't selected.
    EXPECT_TRUE(selected.GetNextHandle(part));
    EXPECT_EQ(&parts[1], part);
    EXPECT_FALSE(selected.GetNextHandle(part));
}

TEST(PropFilter, OffersTheRelationsOfAKindByName)
{
    const SCC_SharedPointer<SCC_StdProperty> choice = SCC_GetRelations<SYS_String>();
    const auto convertor = choice->GetConvertor();
    SYS_String names;
    SCC_Relation relation;
    // The iterator gives relations as numbers, and the convertor of the choice turns them into the
    // names shown.
    for (SCC_RelationsIter relations = SCC_GetRelationsIter<SYS_String>(); relations.GetNext(relation);)
        names += SYS_String(convertor->Convert(relation, SCC_Convertor::ToDisplay, nullptr)) + " ";
    EXPECT_EQ("= <> < > contains ", names);

    SCC_RelationsIter forFlags = SCC_GetRelationsIterEnum();
    // Exactly two relations: the third call has to fail.
    EXPECT_TRUE(forFlags.GetNext(relation) && forFlags.GetNext(relation) && !forFlags.GetNext(relation));
}

} // namespace
