/*
 * Checks how categories of both kinds turn the items of a definitions text into attributes, and
 * how these are found by name. Each test runs for both kinds, which supply the types and message
 * codes. Attributes with the same name share one DVQ_AttributeName, so renaming it affects lookups
 * in each category that uses it. Attributes made from a text belong to their category and go with
 * it, unlike those that were sent for themselves.
 */
#include "schema/general/AttributeName.h"
#include "tests/schema/verification/findings.h"

using namespace findings;

template <class Kind> class Categories : public testing::Test {
};
TYPED_TEST_SUITE(Categories, BothKinds);

TYPED_TEST(Categories, DeclareAnAttributeForEachItemOfTheirTexts)
{
    using Category = typename TypeParam::Category;
    const char* const first = "<F><A value='5'/><B value='6'/></F>";
    // A later text adds to the definitions and replaces values: B=6 becomes 7, and C comes last.
    // Within one text the last of two equal names wins. Only the items directly beneath the root
    // count, names are case-sensitive, and a name attribute goes before the tag. A text that is
    // empty or broken changes no definition, not even by the items before the error.
    const struct {
        std::vector<const char*> texts;
        const char* definitions;
    } cases[] = {
        {{first}, "A=5 B=6"},
        {{first, first}, "A=5 B=6"},
        {{first, "<G><C value='4'/><B value='7'/></G>"}, "A=5 B=7 C=4"},
        {{"<F><A value='5'/><B value='6'/><A value='x'/></F>"}, "A=x B=6"},
        {{"<F value='1'><A value='5' width='9'><B value='6'/></A></F>"}, "A=5"},
        {{"<F><A value='5'/><B/></F>"}, "A=5 B="},
        {{"<F><item name='Gap [mm]' value='2'/><a value='1'/><A value='3'/></F>"}, "Gap [mm]=2 a=1 A=3"},
        {{first, ""}, "A=5 B=6"},
        {{first, "no XML"}, "A=5 B=6"},
        {{first, "<F><A value='1'/><C value='2'/>"}, "A=5 B=6"},
    };
    for (const auto& [texts, definitions] : cases) {
        SCOPED_TRACE(texts.back());
        Design design;
        for (const char* text : texts)
            design.Receive({Uid<Category>(1), {Text(TypeParam::DefinitionsCode, text)}});
        const auto category = design.Get<Category>(1);
        EXPECT_EQ(definitions, AttributesOf(category));
        // The text itself is stored even when its items couldn't be used.
        EXPECT_EQ(texts.back(), (category.*TypeParam::GetDefinitions)());
    }
}

TYPED_TEST(Categories, FindADefinitionByItsAttributeName)
{
    using Category = typename TypeParam::Category;
    Design design;
    design.Receive({Uid<Category>(1), {Child(Uid<DVQ_GoAttribute>(7))}}); // it has no name
    for (const int id : {1, 2})
        design.Receive({Uid<Category>(id), {Items(TypeParam::DefinitionsCode, "<A value='5'/><B value='6'/>")}});
    // This second B beneath category 1 has no value, so finding "6" below means that the one from
    // the text was returned. The three B and two A share two names in all.
    design.Receive({Uid<DVQ_GoAttribute>(8), {Name("B"), Parent(Uid<Category>(1))}});
    EXPECT_EQ(2, DVQ_AttributeName::GetCount(&design));
    DVQ_AttributeName name;
    name.GetByName(&design, "A");
    name.SetName("Renamed");

    const auto category = design.Get<Category>(1);
    DVQ_GoAttribute found;
    for (const auto& [sought, value] : {std::pair{"B", "6"}, {"b", ""}, {"Renamed", "5"}, {"A", ""}, {"", ""}}) {
        // The handle is used again for each search, so the empty value also shows that a failed
        // search clears what it held before.
        EXPECT_EQ(*value != 0, category.GetGoAttributeByName(&found, sought)) << sought;
        EXPECT_EQ(value, found.GetValue()) << sought;
    }
    EXPECT_EQ(0, Category().GetGoAttributeByName(&found, "B"));
}

TYPED_TEST(Categories, DeclareWhatTheHostHasRenamed)
{
    // Tries a category with a single definition as well as one with 101.
    for (const int others : {0, 100}) {
        std::string items = "<Old value='9'/>";
        for (int i = 0; i < others; ++i)
            items += qor_ns::FormattedString("<Other%d value='1'/>", i);
        Design design;
        design.Receive({Uid<typename TypeParam::Category>(1), {Items(TypeParam::DefinitionsCode, items)}});
        DVQ_AttributeName name;
        name.GetByName(&design, "Old");
        // The text of the finding still uses the old name after this, and must still give an
        // attribute called Old.
        name.SetName("New");
        design.Receive(
            {Uid<typename TypeParam::Finding>(1),
             {Parent(Uid<typename TypeParam::Category>(1)), Items(TypeParam::TextCode, "<Old value='Top'/>")}});
        EXPECT_EQ("Old=Top>BeoLayer:Top", AttributesOf(design.Get<typename TypeParam::Finding>(1))) << others;
    }
}

TYPED_TEST(Categories, BelongToTheClientThatSentThemLast)
{
    using Category = typename TypeParam::Category;
    Design design;
    for (const std::uint16_t client : {7, 65535, 0}) {
        design.OnStartTransaction(client);
        design.Receive({Uid<Category>(1)});
        EXPECT_EQ(client, design.Get<Category>(1).GetSdvqClientId());
    }
    // Without a category to belong to, the items are turned down with 2 and leave no attribute
    // behind.
    EXPECT_EQ(2, Items(TypeParam::DefinitionsCode, "<A value='5'/>")(design)); // none is current
    EXPECT_EQ(0, DVQ_GoAttribute::GetCount(&design));
}

TYPED_TEST(Categories, TakeAlongTheDefinitionsOfTheirTexts)
{
    using Category = typename TypeParam::Category;
    Design design;
    design.Receive(
        {Uid<Category>(1), {Items(TypeParam::DefinitionsCode, "<A value='5'/>"), Child(Uid<DVQ_GoAttribute>(7))}});
    // Attribute A was made from the text and goes with its category, while 7, which was only
    // linked as a child, stays.
    design.OnDeleteObject(Uid<Category>(1));
    EXPECT_EQ(1, DVQ_GoAttribute::GetCount(&design));
    EXPECT_TRUE(design.Get<DVQ_GoAttribute>(7).IsValid());
}
