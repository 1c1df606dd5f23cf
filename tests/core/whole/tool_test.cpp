// A verification inside the host, which says that it sends what it finds.

#include "platform/database/author.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/sessions.h"

using namespace client;
using namespace qor_ns::SDBAIF;

namespace {

// Looks the rule up by name and creates it only when that fails, so findings made in different
// runs end up under one rule instead of each bringing its own.
DVQ_GoHazardRule Rule(Design& design, const char* name)
{
    DVQ_GoHazardRule rule;
    if (!rule.GetByName(&design, name)) {
        rule.Create(&design);
        rule.SetName(name);
    }
    return rule;
}

// Gives the finding the state that every expected text starts from: for UID 7 that is "Finding 7
// '' Warning, Clearance, 0.1 mm". The notes are left unset, hence the empty quotes. The UID is
// what Verify later recognizes the finding by.
void Make(Design& design, std::int64_t uid)
{
    DVQ_GoHazardData finding;
    finding.Create(&design);
    finding.SetName("Finding " + std::to_string(uid));
    finding.SetUID(uid);
    finding.SetSeverity(EErrorSeverityType::Warning);
    DVQ_GoAttribute gap;
    gap.Create(&design);
    gap.SetName("Gap");
    gap.SetValue("0.1 mm");
    finding.IncludeGoAttribute(gap);
    Rule(design, "Clearance").IncludeGoHazardData(finding);
}

// A run that finds these.
void Verify(Design& design, std::int64_t first, int count)
{
    {
        // Bound to the inner block: deleting and making count as the client's work, and the
        // authorship has ended before OnEndLoad runs.
        const Authorship tool(Author::Client);
        // The UIDs are collected first and deleted afterwards, so that GetNext never has to go on
        // from an object that is already gone.
        std::vector<std::int64_t> fixed;
        // Everything outside first to first + count - 1 counts as fixed. With first 7 and count 1
        // only UID 7 stays; with count 0 every UID is either below 7 or at least 7, so all go. A
        // finding without a UID is passed over.
        for (DVQ_GoHazardData finding; finding.GetNext(&design);)
            if (std::int64_t uid; finding.GetUID(uid) && (uid < first || uid >= first + count))
                fixed.push_back(uid);
        for (const std::int64_t uid : fixed)
            design.OnDeleteObject(Uid<DVQ_GoHazardData>(uid));
        // Only missing findings are made. One that is still there isn't written to again, which is
        // how a changed note or severity gets through another run.
        for (std::int64_t uid = first; uid < first + count; ++uid)
            if (!design.Get<DVQ_GoHazardData>(uid).IsValid())
                Make(design, uid);
    }
    design.OnEndLoad();
}

std::string Findings(const Design& design)
{
    std::string text;
    for (DVQ_GoHazardData finding; finding.GetNext(&design);) {
        // Declared inside the loop, so that a finding without a rule or an attribute can't show
        // those of the finding before it.
        DVQ_GoHazardRule rule;
        DVQ_GoAttribute gap;
        finding.GetGoHazardRule(&rule);
        finding.GetNextGoAttribute(&gap);
        text += finding.GetName() + " '" + finding.GetNotes() + "' " +
                EErrorSeverityTypeStrings[int(finding.GetSeverity())] + ", " + rule.GetName() + ", " + gap.GetValue();
    }
    return text;
}

} // namespace

TEST(Tool, LeavesAReviewAsItIsInLaterRunsAndSessions)
{
    // Each text differs in one place from what Make gives, namely the place that its review
    // changes. The renamed finding keeps UID 7, by which Verify still finds it. The empty text
    // belongs to the deletion.
    struct {
        const char* reviewed;
        void (*review)(Design& design, DVQ_GoHazardData& finding);
    } const cases[] = {
        {"Finding 7 'fine' Warning, Clearance, 0.1 mm", [](Design&, auto& finding) { finding.SetNotes("fine"); }},
        {"Finding 7 '' Information, Clearance, 0.1 mm",
         [](Design&, auto& finding) { finding.SetSeverity(EErrorSeverityType::Information); }},
        {"Known '' Warning, Clearance, 0.1 mm", [](Design&, auto& finding) { finding.SetName("Known"); }},
        {"Finding 7 '' Warning, Own, 0.1 mm",
         [](Design& design, auto& finding) { Rule(design, "Own").IncludeGoHazardData(finding); }},
        {"Finding 7 '' Warning, Clearance, 0.2 mm",
         [](Design&, auto& finding) {
             DVQ_GoAttribute gap;
             finding.GetNextGoAttribute(&gap);
             gap.SetValue("0.2 mm");
         }},
        {"", [](Design&, auto& finding) { finding.Delete(); }},
    };
    for (const auto& [reviewed, review] : cases) {
        SCOPED_TRACE(reviewed);
        Sessions sessions;
        Verify(sessions.Begin(), 7, 1);
        auto finding = sessions.design->Get<DVQ_GoHazardData>(7);
        review(*sessions.design, finding);
        if (*reviewed) // what users have deleted is there again until the next session
            Verify(*sessions.design, 7, 1);
        EXPECT_EQ(reviewed, Findings(*sessions.design));

        // As a count, true is 1 and false is 0. The finding is there in the first session, fixed
        // in the second and back in the third, where it must show the review again although Make
        // has built it anew.
        for (const bool isFound : {true, false, true}) {
            sessions.Save();
            sessions.Begin();
            // The second and third run meet what the first has left, and must change nothing.
            for (int run = 0; run < 3; ++run)
                Verify(*sessions.design, 7, isFound);
            EXPECT_EQ(isFound ? reviewed : "", Findings(*sessions.design));
        }
        sessions.Save();
        // The other order: the tool makes its finding first, and the decisions have to reach an
        // object that already exists.
        Verify(sessions.Open(), 7, 1);
        sessions.LoadDecisions();
        EXPECT_EQ(reviewed, Findings(*sessions.design)) << "run before the load";
    }
}

TEST(Tool, LeavesNothingBehindOfWhatIsFixed)
{
    for (const bool isNewEachDay : {false, true}) {
        Sessions sessions;
        sessions.Begin();
        // What is saved before the first finding is made. Each later save must equal it, so
        // neither findings nor traces of deleted ones may gather there.
        const std::string nothing = sessions.Save();
        for (int day = 1; day <= 10; ++day) {
            if (isNewEachDay)
                sessions.Begin();
            // Day 1 finds 3 to 7 and day 2 finds 6 to 10: 3, 4 and 5 are deleted, 6 and 7 stay, 8
            // to 10 are new.
            Verify(*sessions.design, 3 * day, 5); // two of them for the second time
            EXPECT_EQ(5, DVQ_GoHazardData::GetCount(sessions.design.get()));
            // Each finding has one attribute. If those of the three fixed ones outlived them, day
            // 2 would count 8 within a single session.
            EXPECT_EQ(5, DVQ_GoAttribute::GetCount(sessions.design.get()));
            EXPECT_EQ(nothing, sessions.Save()) << day;
        }
    }
}
