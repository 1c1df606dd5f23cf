/*
 * Checks how a violation (DVQ_GoHazardData) gets its values and where it keeps them. Notes, status
 * and severity go to its DVQ_ViolationID while it has one and to itself otherwise, and open lists
 * must follow either change. Its text is a row of items, which are read into properties, a rule or
 * attributes once the violation has a category. KnownValuesOf gives the result as one line, which
 * most of the text tests compare.
 */
#include "schema/verification/GoHazardRule.h"
#include "schema/verification/ViolationID.h"
#include "tests/schema/verification/findings.h"

using namespace findings;

namespace {

const DVQ_UID first = Uid<DVQ_GoHazardData>(1);
const Call inCategory = Parent(Uid<DVQ_GoHazardType>(1));

// The properties that a text can set, where they don't have their defaults.
std::string KnownValuesOf(const DVQ_GoHazardData& violation)
{
    std::string list;
    const auto tell = [&](const char* name, auto get, auto toText) {
        // The default is read from a handle without an object, so a severity of Error is left out
        // and Warning gives "Severity=1". The inner brackets are needed: name and "=" are both
        // plain character pointers and can't be added.
        if ((violation.*get)() != (DVQ_GoHazardData().*get)())
            Append(list, name + ("=" + toText((violation.*get)())));
    };
    // Enumerations are written by number. The format drops needless zeros, so 4.5e4 becomes 45000.
    const auto number = [](auto value) -> std::string { return qor_ns::FormattedString("%g", double(value)); };
    tell("Description", &DVQ_GoHazardData::GetDescription, std::identity());
    tell("Notes", &DVQ_GoHazardData::GetNotes, std::identity());
    tell("Severity", &DVQ_GoHazardData::GetSeverity, number);
    tell("Status", &DVQ_GoHazardData::GetStatus, number);
    tell("Rank", &DVQ_GoHazardData::GetRank, number);
    tell("Timestamp", &DVQ_GoHazardData::GetTimestamp, number);
    if (DVQ_GoHazardRule rule; violation.GetGoHazardRule(&rule))
        Append(list, "Rule=" + rule.GetName());
    return list;
}

} // namespace

TEST(GoHazardData, KeepsWhatReviewersSayWithItsIdentity)
{
    DVQ_Database design(qor_ns::SDBAIF::CreateDatabase().get());
    DVQ_GoHazardData violation;
    DVQ_ViolationID identity;
    EXPECT_EQ(EErrorSeverityType::Error, violation.GetSeverity());
    violation.Create(&design);
    identity.Create(&design);

    violation.SetNotes("own");
    violation.SetStatus(EErrorStatus::Ignored);
    violation.SetSeverity(EErrorSeverityType::Warning);
    // From here the violation answers with what the identity says, which is still the defaults.
    // Its own three values are hidden, not overwritten.
    identity.IncludeGoHazardData(violation);
    EXPECT_EQ("", violation.GetNotes());
    EXPECT_EQ(EErrorStatus::Unknown, violation.GetStatus());
    EXPECT_EQ(EErrorSeverityType::Error, violation.GetSeverity());

    // Set through the violation, but stored in the identity.
    violation.SetNotes("shared");
    violation.SetStatus(EErrorStatus::Approved);
    violation.SetSeverity(EErrorSeverityType::Information);
    EXPECT_EQ("shared", identity.GetNotes());
    EXPECT_EQ(EErrorStatus::Approved, identity.GetStatus());
    EXPECT_EQ(EErrorSeverityType::Information, identity.GetSeverity());

    // The values from before the inclusion come back; those that were shared stay behind with the
    // identity.
    identity.ExcludeGoHazardData(violation);
    EXPECT_EQ("own", violation.GetNotes());
    EXPECT_EQ(EErrorStatus::Ignored, violation.GetStatus());
    EXPECT_EQ(EErrorSeverityType::Warning, violation.GetSeverity());
}

TEST(GoHazardData, StandsInOpenListsByWhatItsIdentitySays)
{
    using namespace qor_ns::SCL;
    struct Reviewed : tRefCounted<iRefCounted>, iFilter {
        // The filter looks at what the violation answers, not at what it stores, so a change in
        // the identity alone can alter the result for each violation under it.
        bool Meets(void* object) const override
        {
            DVQ_GoHazardData violation;
            violation.SetHandle(static_cast<sdb::iDBObject*>(object));
            return !KnownValuesOf(violation).empty();
        }
    };
    struct : tListener<iListener> {
        void OnEvent(int, void*, void*) override { ++events; }
        int events = 0;
    } listener;
    Design design;
    DVQ_ViolationID identity;
    identity.Create(&design);
    for (const char* name : {"a", "b", "c"}) {
        // The character code serves as the id, so Get with 'a' finds the violation named a.
        design.Receive({Uid<DVQ_GoHazardData>(*name), {Name(name)}});
        // The third violation gets no identity and must stay out of the list through all edits.
        if (auto violation = design.Get<DVQ_GoHazardData>(*name); *name != 'c')
            identity.IncludeGoHazardData(violation);
    }
    auto a = design.Get<DVQ_GoHazardData>('a'), b = design.Get<DVQ_GoHazardData>('b');
    DVQ_GoHazardData::Collection reviewed(&design, true);
    reviewed.SetFilter(new Reviewed);
    reviewed.AddListener(&listener);

    // Each edit builds on the ones before. Notes set through a bring in b as well, since both
    // share the identity, and clearing them there removes both. Once a is excluded, it falls back
    // to its own values, which are defaults, so only b follows the identity. When the identity is
    // deleted, b falls back in the same way.
    const std::pair<std::function<void()>, const char*> edits[] = {
        {[&] { a.SetNotes("n"); }, "a b"},
        {[&] { identity.SetNotes(""); }, ""},
        {[&] { b.SetSeverity(EErrorSeverityType::Warning); }, "a b"},
        {[&] { identity.ExcludeGoHazardData(a); }, "b"},
        {[&] { identity.SetSeverity(EErrorSeverityType::Error); }, ""},
        {[&] { b.SetStatus(EErrorStatus::Approved); }, "b"},
        {[&] { identity.Delete(); }, ""},
    };
    for (const auto& [edit, expected] : edits) {
        edit();
        // At least one event must come with each edit, also where the edited object isn't the
        // listed one. The exchange sets the count back for the next edit.
        EXPECT_LT(0, std::exchange(listener.events, 0));
        std::string names;
        for (DVQ_GoHazardData each; reviewed.GetNextHandle(each);)
            Append(names, each.GetName());
        EXPECT_EQ(expected, names);
    }
}

TEST(GoHazardData, TellsWhenItsIdentityRefusesAValue)
{
    struct : sdb::iDBObject {
        // It is mutable because GetParent is const but has to give out a pointer that can be
        // changed.
        mutable iDBObject identity; // takes no value
        iDBObject* GetParent(const sdb::DBUID*) const override { return &identity; }
        // The violation itself would take the value. An answer of true would thus mean that it was
        // stored past the identity, or that the refusal was lost.
        int SetProp(const sdb::DBUID*, std::int32_t, int) override { return 1; }
        int SetProp(const sdb::DBUID*, const qor_ns::SYS_String&, int) override { return 1; }
    } object;
    DVQ_GoHazardData violation;
    violation.SetHandle(&object);
    EXPECT_FALSE(violation.SetNotes("notes"));
    EXPECT_FALSE(violation.SetSeverity(EErrorSeverityType::Warning));
    EXPECT_FALSE(violation.SetStatus(EErrorStatus::Approved));
}

TEST(GoHazardData, ReadsTheItemsThatItKnowsIntoItsProperties)
{
    // Severity and status are read by their exact names: "Major", "ignored" and even "1" don't fit
    // and become attributes. Numbers are read as far as they go, so "high" gives 0 and " 7,5"
    // gives 7, and neither becomes an attribute. Item names count by case too. RuleName is kept as
    // an attribute even when it finds a rule. Malformed text gives nothing at all, not even the
    // item before the fault.
    const struct {
        const char* items;
        const char* values;
        const char* attributes;
    } cases[] = {
        {"<Description value='d'/><Notes value='n'/><Severity value='Warning'/><Status value='ToBeFixed'/>"
         "<Rank value='2.5'/><Timestamp value='4.5e4'/>",
         "Description=d Notes=n Severity=1 Status=3 Rank=2.5 Timestamp=45000", ""},
        {"<Severity value='Information'/><Status value='Critical'/>", "Severity=0 Status=4", ""},
        {"<Severity value='Major'/><Status value='ignored'/>", "", "Severity=Major Status=ignored"},
        {"<Severity value='1'/><Status/>", "", "Severity=1 Status="},
        {"<Rank value='high'/><Timestamp value=' 7,5'/>", "Rank=0 Timestamp=7", ""},
        {"<Description value='d'/><Notes/>", "Description=d", ""},
        {"<description value='d'/>", "", "description=d"},
        {"<RuleName value='Gap'/>", "Rule=Gap", "RuleName=Gap"},
        {"<RuleName value='Other'/>", "", "RuleName=Other"},
        {"<RuleName/>", "", "RuleName="},
        {"<Description value='d'/><malformed>", "", ""},
    };
    for (const auto& [items, values, attributes] : cases) {
        SCOPED_TRACE(items);
        Design design;
        // This rule has no name, and a RuleName without a value must not find it.
        design.Receive({Uid<DVQ_GoHazardRule>(1)});
        design.Receive({Uid<DVQ_GoHazardRule>(2), {Name("Gap")}});
        // The category has to come before the text, or the text wouldn't be read.
        design.Receive({first, {inCategory, Items(Violations::TextCode, items)}});
        const auto violation = design.Get<DVQ_GoHazardData>(1);
        EXPECT_EQ(values, KnownValuesOf(violation));
        EXPECT_EQ(attributes, AttributesOf(violation));
        EXPECT_EQ(1, violation.IsCompleted());
        // An unknown rule name must not make a new rule.
        EXPECT_EQ(2, DVQ_GoHazardRule::GetCount(&design));
    }
}

TEST(GoHazardData, StaysUnderARuleOfTheNameInItsText)
{
    Design design;
    // Names the group above the rule of a violation, which tells the two rules named Gap apart.
    const auto groupOf = [&](int violation) {
        DVQ_GoHazardRule rule, group;
        return design.Get<DVQ_GoHazardData>(violation).GetGoHazardRule(&rule) && rule.GetGoHazardRule(&group)
                   ? std::string(group.GetName())
                   : "none";
    };
    for (const int group : {1, 2}) {
        design.Receive({Uid<DVQ_GoHazardRule>(group), {Name(group == 1 ? "Top" : "Bottom")}});
        // Rule 11 is the Gap under Top, rule 12 the Gap under Bottom.
        design.Receive({Uid<DVQ_GoHazardRule>(10 + group), {Name("Gap"), Parent(Uid<DVQ_GoHazardRule>(group))}});
    }
    design.Receive({Uid<DVQ_GoHazardRule>(20), {Name("Width"), Parent(Uid<DVQ_GoHazardRule>(2))}});
    const Call text = Items(Violations::TextCode, "<RuleName value='Gap'/>");
    const Call below = Parent(Uid<DVQ_GoHazardRule>(12));
    // The violation is already under rule 12 when its text comes. The name fits, so it stays,
    // although a search would find rule 11 first.
    design.Receive({first, {inCategory, below, text}});
    EXPECT_EQ("Bottom", groupOf(1));
    // Without a rule to begin with, the text decides, and the first Gap is taken.
    design.Receive({Uid<DVQ_GoHazardData>(2), {inCategory, text}});
    EXPECT_EQ("Top", groupOf(2));
    design.Receive({Uid<DVQ_GoHazardData>(2), {below}});
    design.Receive({Uid<DVQ_GoHazardData>(2), {text}});
    EXPECT_EQ("Bottom", groupOf(2)) << "where it was put since";
    // Now the name doesn't fit the present rule, so the violation moves to rule 20.
    design.Receive({first, {Items(Violations::TextCode, "<RuleName value='Width'/>")}});
    // Cuts off "Rule=", the only value expected here. A shorter list would make substr throw.
    EXPECT_EQ("Width", KnownValuesOf(design.Get<DVQ_GoHazardData>(1)).substr(5));

    // The host renames the rule, but the texts still say Width. The first violation must stay
    // there and the second must come over from rule 12.
    design.Get<DVQ_GoHazardRule>(20).SetName("Line width");
    for (const int violation : {1, 2})
        design.Receive({Uid<DVQ_GoHazardData>(violation), {Items(Violations::TextCode, "<RuleName value='Width'/>")}});
    EXPECT_EQ(2, design.Get<DVQ_GoHazardRule>(20).GetGoHazardDataCount()) << "by the name that the client knows";
}

TEST(GoHazardData, ReadsItsTextIntoItsIdentityButOnlyOnceItHasACategory)
{
    const Call text = Items(Violations::TextCode, "<Notes value='n'/><Status value='Ignored'/><Rank value='3'/>");
    Design design;
    design.Receive({first});
    auto violation = design.Get<DVQ_GoHazardData>(1);
    DVQ_ViolationID identity;
    identity.Create(&design);
    identity.IncludeGoHazardData(violation);
    EXPECT_EQ(0, violation.IsCompleted());

    // The text comes one call too early and is not read, nor does the category make up for it
    // afterwards. The violation counts as completed all the same.
    design.Receive({first, {text, inCategory}});
    EXPECT_EQ("", KnownValuesOf(violation));
    EXPECT_EQ(1, violation.IsCompleted());

    // Sent again, the text is read. Notes and status go to the identity, while the rank stays with
    // the violation, as the exclusion below shows.
    design.Receive({first, {text}});
    EXPECT_EQ("Notes=n Status=1 Rank=3", KnownValuesOf(violation));
    identity.ExcludeGoHazardData(violation);
    EXPECT_EQ("Rank=3", KnownValuesOf(violation));
}

TEST(GoHazardData, BelongsToTheClientThatMadeIt)
{
    Design design;
    design.OnStartTransaction(7);
    EXPECT_EQ(0, design.OnAddObject(first));
    design.OnStartTransaction(8);
    // The object is already there, so the second client gets 2 instead of 0 and doesn't become its
    // owner.
    EXPECT_EQ(2, design.OnAddObject(first));
    design.Receive({Uid<DVQ_GoHazardData>(2)});
    EXPECT_EQ(7, design.Get<DVQ_GoHazardData>(1).GetSdvqClientId());
    EXPECT_EQ(8, design.Get<DVQ_GoHazardData>(2).GetSdvqClientId());
}

TEST(GoHazardData, TakesItsNameWithoutALogLine)
{
    Design design;
    // Makes the violation the current object, which the calls below are applied to without naming
    // it.
    design.OnAddObject(first);
    EXPECT_EQ("", LogOf([&] { EXPECT_EQ(0, Name("V1")(design)); }));
    EXPECT_EQ("  HazardFormatString -> '<F/>'\n", LogOf([&] { Text(Violations::TextCode, "<F/>")(design); }));
    EXPECT_EQ("V1", design.Get<DVQ_GoHazardData>(1).GetName());
    design.OnEndObjectUpdate();
    // After the end of the update there is no current object, so the name is refused with 2.
    EXPECT_EQ(2, Name("V2")(design));
}
