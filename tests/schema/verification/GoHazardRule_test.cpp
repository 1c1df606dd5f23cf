/*
 * Checks how the status and the enabled state of rules combine in a tree of groups, and what a
 * rule takes from the texts and relations that a client sends. The RuleStatus tests mostly build
 * the tree by handles or load it from lines, then change one rule and look at those above it. The
 * other tests pass updates to a Design and look the rules up again by their ids. Several of them
 * send a rule twice, since an update may keep, replace or apply again what an earlier one has set.
 */
#include "tests/schema/documents.h"
#include "tests/schema/verification/findings.h"
#include "tests/schema/verification/rules.h"

#include <random>
#include <set>
#include <tuple>

using namespace documents;
using namespace findings;
using enum EGeEnabled;

namespace {

class RuleStatus : public Documents {
protected:
    // Returns a new rule that is already a child of the parent, so that calls can be nested to
    // build a tree from the top down.
    DVQ_GoHazardRule Under(DVQ_GoHazardRule& parent, const char* name, int status)
    {
        auto rule = Make<DVQ_GoHazardRule>(name);
        // The status is set while the rule has no parent yet. On a child, SetStatus also changes
        // the groups above it, and the tests count on a parent that still has the status it was
        // given.
        rule.SetStatus(status);
        parent.IncludeChildRule(rule);
        return rule;
    }
    DVQ_GoHazardRule GroupUnder(DVQ_GoHazardRule& parent, int status)
    {
        auto group = Under(parent, "Group", status);
        // RecomputeRuleStatus goes down only through rules that are marked as groups; without this
        // mark it would stop here.
        group.SetGroup(1);
        return group;
    }
    void Violate(DVQ_GoHazardRule& rule)
    {
        auto violation = Make<DVQ_GoHazardData>("");
        rule.IncludeGoHazardData(violation);
    }
};

DVQ_UID Rule(std::int64_t id)
{
    return Uid<DVQ_GoHazardRule>(id);
}
// Takes a plain int and not an EGeEnabled, so that tests can also send values such as 2, 7 and -1.
Call Enabled(int enabled)
{
    return Long(29, enabled);
}
Call Saying(const std::string& items)
{
    return Text(136, "<Rule><R>" + items + "</R></Rule>");
}

// Does the work for each violation that is told of a change in its relation to its rule.
class OnRankTold : qor_ns::SCL::tListener<qor_ns::SCL::iListener> {
public:
    OnRankTold(const Design& design, std::function<void(DVQ_GoHazardData&)> work) : m_work(std::move(work))
    {
        design.GetObject()->EventsOf(DVQ_GoHazardData::Facts.id)->AddListener(this);
    }

private:
    void OnEvent(int event, void* object, void* mask) override
    {
        // The kind of event is tested first, because the mask is read as an iEventMask only for a
        // change of properties. Changes that don't touch the relation between rule and violation
        // are then left out.
        if (event != qor_ns::SDBAIF::PropertyChanged ||
            !static_cast<qor_ns::SCL::iEventMask*>(mask)->Contains(SchemaIds::DBUID_GoHazardRule_GoHazardData.id))
            return;
        DVQ_GoHazardData violation;
        violation.SetHandle(static_cast<sdb::iDBObject*>(object));
        m_work(violation);
    }

    std::function<void(DVQ_GoHazardData&)> m_work;
};

} // namespace

TEST_F(RuleStatus, OfAGroupIsTheOneThatItsRulesHaveInCommon)
{
    // Differing statuses give 3, as {1, 2} does. The values 5 and -1 have no say: {5, 2, -1} gives
    // 2, and {5, 5} gives 0 just as a group without rules does. A 0 does count, so {0, 1} gives 3.
    const std::pair<std::vector<int>, int> cases[] = {{{}, 0},     {{1, 1, 1}, 1},  {{1, 2}, 3},
                                                      {{5, 5}, 0}, {{5, 2, -1}, 2}, {{0, 1}, 3}};
    for (const auto& [statuses, common] : cases) {
        auto group = Make<DVQ_GoHazardRule>("Group");
        for (const int status : statuses)
            Under(group, "Rule", status);
        EXPECT_EQ(common, AggregateChildRuleStatus(group)) << testing::PrintToString(statuses);
    }
}

TEST_F(RuleStatus, GoesUpTheTreeAsFarAsItChangesAnything)
{
    auto top = Make<DVQ_GoHazardRule>("Top");
    auto group = Under(top, "Group", 1);
    auto rule = Under(group, "Rule", 1);

    // With false the rule changes without its group being told. The next call finds the status at
    // 2 already and does nothing, so the group keeps its 1.
    rule.SetStatus(2, false);
    rule.SetStatus(2, true);
    EXPECT_EQ(1, group.GetStatus());
    // The rule goes from 2 to 1, and the group's common status is then the 1 that it already has.
    // The way up ends there, and top keeps its 0 although its only child has 1.
    rule.SetStatus(1, true);
    EXPECT_EQ(0, top.GetStatus());

    // Here both levels differ from the new value, so the loaded 2 passes through the group up to
    // top.
    Load({{"GoHazardRule/Rule/Status=2"}});
    EXPECT_EQ(2, group.GetStatus());
    EXPECT_EQ(2, top.GetStatus());
}

TEST_F(RuleStatus, IsRecomputedFromTheViolations)
{
    // A violated rule gets 2 whatever it had before. Without a violation 1 is the only status that
    // stays; 2, 3 and -1 all become 0.
    const std::tuple<int, bool, int> cases[] = {{0, false, 0},  {1, false, 1}, {2, false, 0}, {3, false, 0},
                                                {-1, false, 0}, {0, true, 2},  {1, true, 2},  {7, true, 2}};
    for (const auto& [before, isViolated, after] : cases) {
        auto top = Make<DVQ_GoHazardRule>("Top");
        auto group = GroupUnder(top, 9);
        auto rule = Under(group, "Rule", before);
        if (isViolated)
            Violate(rule);
        RecomputeRuleStatus(group);
        EXPECT_EQ(after, rule.GetStatus()) << before;
        EXPECT_EQ(after, group.GetStatus()) << before;
        // With {1, false, 1} the rule stays as it is, so the group goes from 9 to 1 but top keeps
        // 0. With {7, true, 2} the rule itself changes, and its 2 reaches top.
        EXPECT_EQ(before == after ? 0 : after, top.GetStatus())
            << "only the change of a rule goes further up: " << before;
    }
}

TEST_F(RuleStatus, IsDecidedOnlyWhereAUserSetsIt)
{
    Load({{"GoHazardRule/Top/Status=1", "GoHazardRule/Group/GoHazardRule=Top", "GoHazardRule/Group/Status=1",
           "GoHazardRule/A/GoHazardRule=Group", "GoHazardRule/A/Status=1", "GoHazardRule/B/GoHazardRule=Group",
           "GoHazardRule/B/Status=1"},
          {}});
    // The decided lines name just the rule on which SetStatus was called, although the groups
    // above it change as well. After A gets 2 beside the 1 of B, both Group and Top show 3. Group
    // is the only child of Top, so its 0 becomes that of Top too.
    const struct {
        const char* rule;
        int status;
        Lines decided;
        int top, group;
    } steps[] = {
        {"A", 2, {"GoHazardRule/A/Status=2"}, 3, 3},
        {"Group", 0, {"GoHazardRule/Group/Status=0"}, 0, 0},
    };
    for (const auto& [rule, status, decided, top, group] : steps) {
        Get<DVQ_GoHazardRule>(rule).SetStatus(status);
        EXPECT_EQ(decided, SaveModified("Status"));
        // The same values must hold right after the change, after a Reload, and after Inherit with
        // another Reload. The Reload at the end of the last round means that the next step starts
        // from what was saved.
        for (const char* time : {"at once", "loaded", "inherited"}) {
            EXPECT_EQ(top, Get<DVQ_GoHazardRule>("Top").GetStatus()) << time;
            EXPECT_EQ(group, Get<DVQ_GoHazardRule>("Group").GetStatus()) << time;
            if (time == std::string("loaded"))
                Inherit();
            Reload();
        }
    }
}

TEST_F(RuleStatus, ThatIsRecomputedIsNoDecision)
{
    Load({{"GoHazardRule/Group/Group=1", "GoHazardRule/A/GoHazardRule=Group", "Violation/V/GoHazardRule=A"}, {}});
    // The violation turns A into 2, but a computed status isn't something to save, so no line is
    // modified.
    RecomputeRuleStatus(Get<DVQ_GoHazardRule>("Group"));
    EXPECT_EQ(2, Get<DVQ_GoHazardRule>("A").GetStatus());
    EXPECT_EQ(Lines(), SaveModified());
}

TEST_F(RuleStatus, IsRecomputedThroughGroupsOnly)
{
    auto top = Make<DVQ_GoHazardRule>("Top");
    top.SetGroup(1);
    auto empty = GroupUnder(top, 2);
    Violate(empty);
    auto noGroup = Under(top, "With a child", 1);
    auto hidden = Under(noGroup, "Beneath it", 3);
    Violate(hidden);

    // The group without rules becomes 0 in spite of its own violation. The rule with a child isn't
    // a group: it keeps its 1 as a rule without violations, and the violated one beneath it is
    // never reached and keeps 3. From 0 and 1 top gets 3.
    RecomputeRuleStatus(top);
    EXPECT_EQ((std::vector{3, 0, 1, 3}),
              (std::vector{top.GetStatus(), empty.GetStatus(), noGroup.GetStatus(), hidden.GetStatus()}));
}

TEST(RuleText, SetsStatusExecutableAndRank)
{
    using Values = std::tuple<int, int, double>;
    // An item without a value sets 0, 1 and 1 in turn, while one that can't be read as a number
    // counts up to where it fails: "bad" is 0 and "2,5" is 2. Of two equal items the first wins,
    // and only the first R is read. A text that isn't well-formed changes nothing, not even by the
    // items before the error.
    const std::pair<const char*, Values> cases[] = {
        {"", {1, 0, 4}},
        {"<Status value='2'/><Executable value='5'/><Rank value='0.25'/>", {2, 1, 0.25}},
        {"<Status value='-7'/><Executable value='0'/><Rank value='1e2'/>", {-7, 0, 100}},
        {"<Status/><Executable/><Rank/>", {0, 1, 1}},
        {"<Status value='bad'/><Executable value='yes'/><Rank value='2,5'/>", {0, 0, 2}},
        {"<Status value='2'/><Status value='3'/><rank value='2'/>", {2, 0, 4}},
        {"</R><R><Status value='2'/>", {1, 0, 4}},
        {"<Status value='2'/><Rank value='2'>", {1, 0, 4}},
    };
    Design design;
    for (const auto& [items, values] : cases) {
        // Gives the rule values that differ from those of most cases, so that {1, 0, 4} afterwards
        // means that the second text left them alone.
        design.Receive({Rule(1), {Saying("<Status value='1'/><Executable value='0'/><Rank value='4'/>")}});
        design.Receive({Rule(1), {Saying(items)}});
        const auto rule = design.Get<DVQ_GoHazardRule>(1);
        EXPECT_EQ(values, Values(rule.GetStatus(), rule.IsExecutable(), rule.GetRank())) << items;
    }
}

TEST(RuleText, TellsTheTypesOfParameters)
{
    const std::pair<std::string, const char*> cases[] = {
        {"<ValueType value='String'/>", "Gap="},
        {"<ValueType value='CurrentDensity'/>", "Gap=:CurrentDensity"},
        {"<ValueType value='Length'/>", "Gap=:Float"},
        {"<ValueType value='1'/>", "Gap=:Float"},
        {"<ValueType/>", "Gap=:Float"},
        {"<Readonly value='1'/>", "Gap=:Float"},
    };
    Design design;
    for (const auto& [item, parameters] : cases) {
        // Gap starts as a Float, so the bare "Gap=" for String shows that the second text took the
        // type away. An unlisted type such as Length, or no type at all, ends as Float.
        design.Receive({Rule(1), {Saying("<Parameters><Gap><ValueType value='Float'/></Gap></Parameters>")}});
        design.Receive({Rule(1), {Saying("<Parameters><Gap>" + item + "</Gap></Parameters>")}});
        EXPECT_EQ(parameters, rules::ParametersOf(design.Get<DVQ_GoHazardRule>(1))) << item;
    }
}

TEST(RuleText, SetsTheStatusAgainAtEachUpdate)
{
    Design design;
    design.Receive({Rule(1), {Saying("<Status value='0'/>")}});
    design.Receive({Rule(2), {Parent(Rule(1)), Saying("<Status value='1'/>")}});
    design.Receive({Rule(3), {Parent(Rule(1)), Saying("<Status value='2'/>")}});
    const auto group = design.Get<DVQ_GoHazardRule>(1);
    EXPECT_EQ(3, group.GetStatus());
    // This update has no text, yet the rule's stored one is applied again: its 0 replaces the 3
    // that came from the 1 and 2 of the children.
    design.Receive({Rule(1)});
    EXPECT_EQ(0, group.GetStatus());
}

TEST(RuleText, TellsEachViolationOnceOfARank)
{
    Design design;
    // The first three violations belong to rule 1 and d to rule 2, so d must not show up in what
    // is told.
    for (const auto& [id, name] : {std::pair{1, "a"}, {2, "b"}, {3, "c"}, {4, "d"}})
        design.Receive({Uid<DVQ_GoHazardData>(id), {Name(name), Parent(Rule(id < 4 ? 1 : 2))}});
    std::string told;
    const OnRankTold listener(design, [&](DVQ_GoHazardData& violation) {
        told += violation.GetName();
        EXPECT_EQ(3, design.Get<DVQ_GoHazardRule>(1).GetRank());
        // Deleting b while it is being told must not end the round: c still gets its turn. The
        // next round then has only a and c, which gives "abcac".
        if (violation.GetName() == "b")
            violation.Delete();
    });

    design.Receive({Rule(1), {Saying("<Status value='2'/>")}});
    EXPECT_EQ("", told);
    design.Receive({Rule(1), {Saying("<Rank value='3'/>")}});
    EXPECT_EQ("abc", told);
    // An update without a text tells the violations again, since the stored text still has a rank.
    design.Receive({Rule(1)});
    EXPECT_EQ("abcac", told);
}

TEST(RuleEnabled, OfAGroupFollowsItsRules)
{
    // A single rule with 2 makes its group mixed, a 7 counts as off, and a -1 beside a 1 leaves
    // the group on.
    const std::pair<std::vector<int>, EGeEnabled> cases[] = {
        {{1, 1}, EnabledOn},  {{1, 0}, EnabledMixed}, {{2}, EnabledMixed},
        {{0, 0}, EnabledOff}, {{7}, EnabledOff},      {{-1, 1}, EnabledOn},
    };
    for (const auto& [states, common] : cases) {
        Design design;
        // Rule 1 is itself sent as enabled, but {0, 0} must still turn it off: its only child is
        // group 2, whose state comes from the rules with the ids from 3 on.
        design.Receive({Rule(1), {Enabled(1), Child(Rule(2))}});
        for (std::int64_t id = 2; const int state : states)
            design.Receive({Rule(++id), {Enabled(state), Parent(Rule(2))}});
        for (const int group : {1, 2})
            EXPECT_EQ(common, design.Get<DVQ_GoHazardRule>(group).GetEnabled()) << testing::PrintToString(states);
    }
}

TEST(RuleEnabled, IsRecomputedInTheWholeTreeButOnlyForGroups)
{
    Design design;
    for (const auto& [id, parent] : {std::pair{2, 1}, {3, 2}, {4, 1}, {5, 1}, {6, 5}})
        design.Receive({Rule(id), {Enabled(1), Parent(Rule(parent))}});
    const auto rule = [&](int id) { return design.Get<DVQ_GoHazardRule>(id); };
    rule(3).Delete();
    rule(5).SetGroup(0);
    rule(6).SetEnabled(EnabledOff);

    // Once rule 4 is updated, the other branches are right as well. Group 2 has lost its only rule
    // and is off. Rule 5 is no longer a group, so it stays on although 6 beneath it is off. Rule 1
    // thus has off, on and on, which is mixed.
    design.Receive({Rule(4)});
    EXPECT_EQ(EnabledOff, rule(2).GetEnabled());
    EXPECT_EQ(EnabledOn, rule(5).GetEnabled());
    EXPECT_EQ(EnabledMixed, rule(1).GetEnabled());
}

TEST(RuleEnabled, IsRightAfterAnyEdits)
{
    // Works out the state of a rule from the leaves up and compares each group with it on the way.
    // It is a std::function because it calls itself by name. A mixed child makes its group mixed
    // even when it is the only one, through *states.begin().
    const std::function<EGeEnabled(const DVQ_GoHazardRule&)> check = [&](const DVQ_GoHazardRule& rule) {
        if (!rule.IsGroup())
            return rule.GetEnabled();
        std::set<EGeEnabled> states;
        for (DVQ_GoHazardRule child; rule.GetNextChildRule(&child);)
            states.insert(check(child));
        EXPECT_EQ(states.empty() ? EnabledOff : states.size() > 1 ? EnabledMixed : *states.begin(), rule.GetEnabled());
        return rule.GetEnabled();
    };
    Design design;
    // The fixed seed makes each run take the same steps, so a failing step number can be reached
    // again. Only 12 ids are in use, which makes the edits meet often: rules get deleted and sent
    // again, or are put beneath their own children.
    std::mt19937 random(1);
    const auto anyRule = [&] { return Rule(random() % 12); };
    for (int step = 0; step < 5000 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        auto rule = design.Get<DVQ_GoHazardRule>(anyRule().id), other = design.Get<DVQ_GoHazardRule>(anyRule().id);
        switch (random() % 8) {
        case 0:
            rule.SetEnabled(EGeEnabled(random() % 2));
            break;
        case 1:
            rule.SetGroup(!rule.IsGroup());
            break;
        case 2:
            rule.IncludeChildRule(other);
            break;
        case 3:
            rule.ExcludeChildRule(other);
            break;
        case 4:
            rule.Delete();
            break;
        // Three of the eight numbers lead here, the only case that checks. The direct edits before
        // it may leave groups out of date until the next update, so the check starts at the top of
        // the tree of the updated rule. The climb to it ends only if no rule is its own ancestor.
        default:
            const DVQ_UID updated = anyRule();
            design.Receive({updated, {random() % 2 ? Parent(anyRule()) : Enabled(random() % 4 > 0)}});
            for (rule = design.Get<DVQ_GoHazardRule>(updated.id); rule.GetGoHazardRule(&other);)
                rule = other;
            check(rule);
        }
    }
}

TEST(RuleEnabled, FollowsTheGeneratedHandleOnceItsGroupHasAnUpdate)
{
    Design design;
    design.Receive({Rule(1), {Parent(Rule(0))}});
    design.Receive({Rule(2), {Parent(Rule(0))}});
    design.Get<SDB_GoHazardRule>(1).SetEnabled(EnabledOn);
    // The change through SDB_GoHazardRule reaches group 0 with this update of a sibling: rule 1 is
    // on and rule 2 was never enabled, which makes the group mixed.
    design.Receive({Rule(2)});
    EXPECT_EQ(EnabledMixed, design.Get<DVQ_GoHazardRule>(0).GetEnabled());
}

TEST(RuleEnabled, FollowsWhatIsLoaded)
{
    Design design;
    design.Receive({Rule(2), {Name("Rule"), Parent(Rule(1))}});
    const qor_ns::SCL::cStorageTree tree;
    // The line finds rule 2 by its name. Its group takes over the loaded state with the update
    // that follows.
    Write({"GoHazardRule/Rule/Enabled=EnabledOn"}, *tree.GetRoot());
    design.Load(tree.GetRoot());
    design.Receive({Rule(1)});
    EXPECT_EQ(EnabledOn, design.Get<DVQ_GoHazardRule>(1).GetEnabled());
}

TEST(RuleTree, KnowsItsGroupsInEveryOrder)
{
    // Group 2 is sent as off but has rule 3, which is on, so it must end as on even where its own
    // update comes last.
    InEveryOrder({{Rule(1), {Child(Rule(2))}},
                  {Rule(2), {Enabled(0)}},
                  {Rule(3), {Enabled(1), Parent(Rule(2))}},
                  {Rule(4), {Enabled(1), Parent(Rule(1))}}},
                 [](Design& design) {
                     for (const int id : {1, 2, 3, 4}) {
                         EXPECT_EQ(id < 3, design.Get<DVQ_GoHazardRule>(id).IsGroup()) << id;
                         EXPECT_EQ(EnabledOn, design.Get<DVQ_GoHazardRule>(id).GetEnabled()) << id;
                     }
                 });
}

TEST(RuleTree, KeepsRootOnARuleThatOnceHadNoParent)
{
    Design design;
    // Rule 1 is sent without a parent first and stays a root when it gets one. Rule 3 is never
    // sent itself, only named as a parent, and doesn't become a root.
    design.Receive({Rule(1)});
    design.Receive({Rule(1), {Parent(Rule(3))}});
    design.Receive({Rule(2), {Parent(Rule(3))}});
    for (const int id : {1, 2, 3})
        EXPECT_EQ(id == 1, design.Get<DVQ_GoHazardRule>(id).IsRoot()) << id;
}

TEST(RuleTree, HasTheLatestOrderThatItsClientSends)
{
    // Takes the handle by value, because the climb moves it from parent to parent.
    const auto pathOf = [](DVQ_GoHazardRule rule) {
        std::string path = rule.GetName();
        while (rule.GetGoHazardRule(&rule))
            path = rule.GetName() + "/" + path;
        return path;
    };
    const Update a{Rule(2), {Name("A"), Parent(Rule(1))}}, b{Rule(3), {Parent(Rule(2))}};
    for (const std::vector<Update>& again : {std::vector{a, b}, {b, a}, {b}}) {
        Design design;
        design.Receive({Rule(1), {Name("All")}});
        design.Receive(a);
        design.Receive({Rule(3), {Name("B"), Parent(Rule(1))}});
        auto group = design.Get<DVQ_GoHazardRule>(2);
        // Turns the order round by hand: A, which was beside B, is now beneath it. When the client
        // then puts B beneath A, this must be undone, or each would be the parent of the other.
        // That works even if only b is sent again, and the edit no longer counts as a
        // modification.
        design.Get<DVQ_GoHazardRule>(3).IncludeChildRule(group);
        EXPECT_EQ("All/B/A", pathOf(group));
        for (const Update& update : again)
            design.Receive(update);
        EXPECT_EQ("All/A/B", pathOf(design.Get<DVQ_GoHazardRule>(3)));
        EXPECT_FALSE(group.IsModified(&SchemaIds::DBUID_GoHazardRule_ChildRule));
    }
}

TEST(RuleTree, MayBeDeeperThanTheStack)
{
    Design design;
    design.Receive({Rule(1)});
    const auto top = design.Get<DVQ_GoHazardRule>(1);
    DVQ_GoHazardRule leaf = top;
    // With 100,000 levels, a walk that calls itself once for each level would run out of stack.
    // Updates and RecomputeRuleStatus must therefore go through the tree in loops.
    for (int depth = 0; depth < 100'000; ++depth) {
        DVQ_GoHazardRule parent = leaf;
        leaf.Create(&design);
        parent.IncludeChildRule(leaf);
    }
    // The leaf was made by Create, so it needs a known id before the update below can find it.
    leaf.SetUID(2);

    design.Receive({Rule(2), {Enabled(1), Saying("<Status value='2'/>")}});
    EXPECT_EQ(EnabledOn, top.GetEnabled());
    EXPECT_EQ(2, top.GetStatus());
    // The leaf has no violation, so its 2 becomes 0, and this goes all the way up to top.
    RecomputeRuleStatus(top);
    EXPECT_EQ(0, top.GetStatus());
}

TEST(RuleIntake, RenamesTheRulesOfOneKindOfClient)
{
    const std::tuple<int, const char*, const char*> cases[] = {
        {5, "Rules", "Rapid Field Engine"},
        {5, "rules", "rules"},
        {5, "Rules ", "Rules "},
        {5, nullptr, ""},
        {6, "Rules", "Rules"},
        {7, "Rules", "Rules"},
    };
    Design design;
    // Client 5 is of type 7, and only its exact "Rules" is renamed; another case or a trailing
    // space is enough to keep the name. The client with the id 7 has no type here, which shows
    // that the type decides and not the id.
    design.SetClientType(5, 7);
    design.SetClientType(6, 6);
    for (const auto& [client, sent, stored] : cases) {
        design.OnStartTransaction(std::uint16_t(client));
        design.Receive({Rule(1), {Name(sent), Text(136, "Rules")}});
        design.OnEndTransaction(std::uint16_t(client));
        const auto rule = design.Get<DVQ_GoHazardRule>(1);
        EXPECT_EQ(stored, rule.GetName());
        EXPECT_EQ("Rules", rule.GetRuleParameters());
        EXPECT_EQ(client, rule.GetSdvqClientId());
    }
}

TEST(RuleIntake, EndsAnUpdateAlsoWithoutARule)
{
    Design design;
    design.Receive({Rule(1)});
    // The update of rule 1 is over by now, so this call ends one that has no current rule. It
    // still logs the end and returns 0.
    EXPECT_EQ("DVQ Loader: End object update\n", LogOf([&] { EXPECT_EQ(0, design.OnEndObjectUpdate()); }));
}
