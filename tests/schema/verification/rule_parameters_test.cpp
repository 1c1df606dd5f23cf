/*
 * Checks how the XML text of a rule or a rule template becomes its parameters. Each test runs for
 * both owners, whose texts differ in the name of the item that holds the parameters. Receive sends
 * a text to the owner with a given id and hands the owner back, so calling it again with the same
 * id tests an update. ParametersOf then gives the parameters as one string.
 */
#include "tests/schema/verification/findings.h"
#include "tests/schema/verification/rules.h"

using namespace findings;
using rules::ParametersOf;

namespace {

struct Rules {
    using Owner = DVQ_GoHazardRule;
    static constexpr std::int16_t TextCode = 136;
    static constexpr auto GetText = &Owner::GetRuleParameters;
    static constexpr const char* Item = "Rule";
    // The item that the other kind of owner reads, which this one must pass over.
    static constexpr const char* OtherItem = "RuleType";
};

struct Templates {
    using Owner = DVQ_GoHazardRuleType;
    static constexpr std::int16_t TextCode = 135;
    static constexpr auto GetText = &Owner::GetRuleParametersTemplate;
    static constexpr const char* Item = "RuleType";
    static constexpr const char* OtherItem = "Rule";
};

std::string In(const std::string& element, const std::string& content)
{
    return "<" + element + ">" + content + "</" + element + ">";
}

template <class Kind> class RuleParameters : public testing::Test {
protected:
    using Owner = typename Kind::Owner;

    // For Rules, "<A/>" becomes "<Rule><Any><Parameters><A/></Parameters></Any></Rule>". The name
    // Any has no meaning, as only the place of that element counts.
    static std::string Listing(const std::string& items) { return In(Kind::Item, In("Any", In("Parameters", items))); }

    Owner Receive(const std::string& text, std::int64_t id = 1)
    {
        design.Receive({Uid<Owner>(id), {Text(Kind::TextCode, text)}});
        return design.Get<Owner>(id);
    }

    Design design;
};

using BothOwners = testing::Types<Rules, Templates>;
TYPED_TEST_SUITE(RuleParameters, BothOwners, );

} // namespace

TYPED_TEST(RuleParameters, AreSoughtInTheFirstChildOfTheirItem)
{
    const std::string item = TypeParam::Item;
    const std::string gap = "<Parameters><Gap/></Parameters>";
    // The item may be the root or a child of the root, but no deeper. Only its first child is
    // searched: an empty A ahead of B hides B's parameters, and Parameters directly below the item
    // is itself taken for that child. Text that isn't well-formed gives no parameters.
    const std::pair<std::string, const char*> cases[] = {
        {In(item, In("A", gap)), "Gap="},
        {In(item, In(item, gap)), "Gap="},
        {In("Options", "<Other/>" + In(item, In("A", gap))), "Gap="},
        {In(item, In("A", gap) + In("B", "<Parameters><Width/></Parameters>")), "Gap="},
        {In(item, In("A", gap + "<Parameters><Width/></Parameters>")), "Gap="},
        {In(item, "<A/>" + In("B", gap)), ""},
        {In(item, gap), ""},
        {In(item, ""), ""},
        {In("Options", In("Deeper", In(item, In("A", gap)))), ""},
        {In(TypeParam::OtherItem, In("A", gap)), ""},
        {"<" + item + ">" + In("A", gap), ""},
        {In(item, In("A", gap)) + "<", ""},
        {"", ""},
    };
    // A new id for each case keeps the parameters of one from showing up in the next.
    for (std::int64_t id = 0; const auto& [text, parameters] : cases) {
        const auto owner = this->Receive(text, ++id);
        EXPECT_EQ(parameters, ParametersOf(owner)) << text;
        // The text is stored as it came, also when nothing could be read from it.
        EXPECT_EQ(text, (owner.*TypeParam::GetText)());
    }
}

TYPED_TEST(RuleParameters, AreFoundAgainOrMade)
{
    // Each case starts from A=1 B=2. A Name inside an item outweighs the item's own: A with Name B
    // and value 5 sets B. An item without a Value child leaves the value alone, so A value='5'
    // changes nothing, while an empty Value clears it. Both items with an empty Name share one
    // nameless parameter, which ends as 6.
    const std::pair<const char*, const char*> cases[] = {
        {"", "A=1 B=2"},
        {"<B><Value value='3'/></B><A><Value value='4'/></A>", "A=4 B=3"},
        {"<C><Value value='3'/></C><a/>", "A=1 B=2 C=3 a="},
        {"<A value='5'/>", "A=1 B=2"},
        {"<A><Value value='5'/></A><B><Value/></B>", "A=5 B="},
        {"<A><Name value='B'/><Value value='5'/></A>", "A=1 B=5"},
        {"<P><Name value='C'/></P><P><Name value='D'/></P>", "A=1 B=2 C= D="},
        {"<A><Name/><Value value='5'/></A><B><Name/><Value value='6'/></B>", "A=1 B=2 =6"},
        {"<C><Value value='3'/></C><C><Value value='4'/></C>", "A=1 B=2 C=4"},
        {"<item name='+5V'><Value value='a&lt;b'/></item>", "A=1 B=2 +5V=a<b"},
    };
    for (std::int64_t id = 0; const auto& [items, parameters] : cases) {
        this->Receive(this->Listing("<A><Value value='1'/></A><B><Value value='2'/></B>"), ++id);
        this->Receive(this->Listing(items), id);
        // Sends the same items a second time, which must neither add parameters nor change them.
        EXPECT_EQ(parameters, ParametersOf(this->Receive(this->Listing(items), id))) << items;
    }
}

TYPED_TEST(RuleParameters, AreSetBackByEveryUpdate)
{
    const auto owner = this->Receive(this->Listing("<A><Value value='1'/></A><B/>"));
    for (DVQ_RuleParam parameter; owner.GetNextRuleParam(&parameter);)
        parameter.SetValue("edited");
    // Carries no text, yet A goes back to 1, so the stored text is applied again. B had no value
    // in it and keeps the edit.
    this->design.Receive({Uid<typename TypeParam::Owner>(1)});
    EXPECT_EQ("A=1 B=edited", ParametersOf(owner));
}

TYPED_TEST(RuleParameters, AreFoundByTheirOwnNameOnly)
{
    const auto owner = this->Receive(this->Listing("<Gap/><B/><C/>"));
    DVQ_RuleParam parameter;
    // The first call steps past Gap, so only B and C are renamed.
    for (owner.GetNextRuleParam(&parameter); owner.GetNextRuleParam(&parameter);)
        parameter.SetName("Named");

    // Two parameters bear this name and the first is given. Its name from the text is still B,
    // since SetName doesn't touch that one.
    EXPECT_EQ(1, owner.GetRuleParamByName(&parameter, "Named"));
    EXPECT_EQ("B", parameter.GetParamName());
    EXPECT_EQ(0, owner.GetRuleParamByName(&parameter, "Gap"));
    // A search in vain also resets the handle, which held B until then.
    EXPECT_FALSE(parameter.IsValid());
    EXPECT_EQ(0, typename TypeParam::Owner().GetRuleParamByName(&parameter, "Named"));
}

TYPED_TEST(RuleParameters, AreDeletedWithTheirOwner)
{
    this->Receive(this->Listing("<A/><B/>"), 1);
    const auto other = this->Receive(this->Listing("<A/>"), 2);
    // Both owners have a parameter A. Only that of owner 1 may go along with it.
    EXPECT_EQ(0, this->design.OnDeleteObject(Uid<typename TypeParam::Owner>(1)));
    EXPECT_EQ(1, DVQ_RuleParam::GetCount(&this->design));
    EXPECT_EQ("A=", ParametersOf(other));
}

TYPED_TEST(RuleParameters, DoNotOutliveAnOwnerThatAListenerDeletes)
{
    auto owner = this->Receive("");
    // Deletes the owner as soon as A is made. B must not follow, since nothing would be left to
    // own it.
    const OnNextMade listener(this->design, DVQ_RuleParam::Facts, [&] { owner.Delete(); });
    this->Receive(this->Listing("<A/><B/>"));
    EXPECT_EQ(0, DVQ_RuleParam::GetCount(&this->design));
}
