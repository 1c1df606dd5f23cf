// A verification run as a whole: received, reviewed, saved, loaded and received again.

#include "platform/core/storage_tree.h"
#include "schema/verification/GoHazardRule.h"
#include "schema/verification/ViolationID.h"
#include "tests/folder.h"
#include "tests/schema/verification/findings.h"

#include <iterator>
#include <map>
#include <set>
#include <sstream>

using namespace findings;

namespace {

using Counts = std::map<std::string, std::int64_t>;

constexpr int Named = 4; // violations; one more has no name
constexpr int Rounds = 4;
// Both are rules with ids of their own. The group is the parent of the rule, to which the
// categories belong.
const DVQ_UID group = Uid<DVQ_GoHazardRule>(1);
const DVQ_UID rule = Uid<DVQ_GoHazardRule>(2);

// The order of attributes doesn't come back from storage.
using Words = std::multiset<std::string>;
// Splits at white space, so it suits only attributes without spaces in their values. A multiset
// still notices one that comes twice.
Words WordsIn(const std::string& text)
{
    std::istringstream stream(text);
    return {std::istream_iterator<std::string>(stream), std::istream_iterator<std::string>()};
}

// What the saved run is loaded into: the design that saved it, an empty one, or one that has
// already received the same round again.
enum class Reload { IntoTheSame, IntoANewOne, IntoANewOneThatHasTheRun };

class VerificationRun : public testing::TestWithParam<std::tuple<Reload, bool /*saves only what differs*/>> {
protected:
    // The nets go round among the findings.
    static std::string NetOf(int id, int round) { return "N" + std::to_string((id + round) % Named); }

    // Sends a whole round from the top down, as each object names its parent. Ids stay the same in
    // all rounds, while the gap, descriptions and nets change.
    void Receive(int round)
    {
        const std::string gap = std::to_string(round);
        design->Receive({group, {Name("Board")}});
        design->Receive(
            {rule,
             {Name("Clearance"), Parent(group),
              Text(136, "<Rule><R><Parameters><Gap><Value value='" + gap + "'/></Gap></Parameters></R></Rule>")}});
        Receive<Violations>(round, Named + 1);
        Receive<Results>(round, 2);
    }

    template <class Kind> void Receive(int round, int count)
    {
        const DVQ_UID category = Uid<typename Kind::Category>(1);
        // These UIDs are used again for each finding in turn, yet each violation must end up with
        // two drawings and one reference of its own. Sending -1 anew must therefore not take away
        // the drawing of the finding before.
        const DVQ_UID drawing = Uid<typename Kind::Drawing>(-1);
        const DVQ_UID otherDrawing = Uid<typename Kind::Drawing>(-2);
        const DVQ_UID reference = Uid<DVQ_GoObjectReference>(-1);
        design->Receive(
            {category,
             {Name("Too close"), Parent(rule),
              Items(Kind::DefinitionsCode, "<Net value='5'/><Signal value='4'/><Layer value='9'/><Gap value='0'/>")}});
        for (int id = 0; id < count; ++id) {
            design->Receive({drawing, {Square(id * 1000)}});
            design->Receive({otherDrawing, {Square(id * 1000 + 500)}});
            design->Receive({reference, {Target({id, 2030})}});
            // Ids 0 to 3 are called V0 to V3, and only violation 4 remains nameless.
            const std::string name = id < Named ? "V" + std::to_string(id) : "";
            // Tells rounds and findings apart: violation 3 in round 2 has 23.
            const std::string number = std::to_string(round * 10 + id);
            design->Receive(
                {Uid<typename Kind::Finding>(id),
                 {Name(name.c_str()), Parent(category),
                  Items(Kind::TextCode, "<Description value='" + number + "'/><RuleName value='Clearance'/>" +
                                            "<Net value='" + NetOf(id, round) + "'/><Gap value='" + number + "'/>" +
                                            "<Layer value='Top'/><Signal value='S'><Nets><N0/><N1/></Nets></Signal>"),
                  StrongChild(drawing), StrongChild(otherDrawing), StrongChild(reference)}});
        }
    }

    // The first two violations share an identity, the third has one of its own, and the fourth has none.
    void Review(int round)
    {
        for (int id = 0; id < Named; ++id) {
            auto violation = design->Get<DVQ_GoHazardData>(id);
            if (round == 0 && id < 3) {
                const char* const name = id < 2 ? "shared" : "own";
                DVQ_ViolationID identity;
                // Violation 0 makes the identity "shared" and violation 1 finds it, so two
                // identities serve three violations.
                if (!identity.GetByName(design.get(), name))
                    identity.Create(design.get());
                identity.SetName(name);
                identity.IncludeGoHazardData(violation);
            }
            // Left out on purpose: its notes, severity and status have to come from violation 0
            // through the shared identity.
            if (id == 1)
                continue;
            violation.SetNotes(NotesOf(id, round));
            violation.SetSeverity(EErrorSeverityType(round % 2));
            violation.SetStatus(EErrorStatus(round % 4 + 1));
        }
    }
    static std::string NotesOf(int id, int round) { return std::to_string(round) + " on " + std::to_string(id); }

    // Called after a round has been received on top of the reviewed one before. What the client
    // sends must be new, what the user entered must be old. In round 1, violation 2 has the
    // description 12 and the net N3, but the notes "0 on 2" and the status 1 from round 0.
    void Check(int round)
    {
        for (int id = 0; id <= Named; ++id) {
            SCOPED_TRACE("violation " + std::to_string(id));
            const auto violation = design->Get<DVQ_GoHazardData>(id);
            const std::string number = std::to_string(round * 10 + id);
            const std::string net = NetOf(id, round);
            EXPECT_EQ(number, violation.GetDescription());
            EXPECT_EQ((Words{"RuleName=Clearance", "Net=" + net + ">PhysicalNet:" + net, "Gap=" + number,
                             "Layer=Top>BeoLayer:Top", "Signal=S>ElectricalNet:S"}),
                      WordsIn(AttributesOf(violation)));
            // Not four: the drawings of a new round replace the earlier ones.
            EXPECT_EQ(2, violation.GetGoHazardDrawingCount());
            EXPECT_EQ(1, violation.GetGoObjectReferenceCount());
            // The nameless violation isn't reviewed, so it has nothing to keep.
            if (id == Named)
                continue;
            EXPECT_EQ(NotesOf(id == 1 ? 0 : id, round - 1), violation.GetNotes());
            EXPECT_EQ(EErrorSeverityType((round - 1) % 2), violation.GetSeverity());
            EXPECT_EQ(EErrorStatus((round - 1) % 4 + 1), violation.GetStatus());
        }
        EXPECT_EQ(Named + 1, design->Get<DVQ_GoHazardRule>(rule.id).GetGoHazardDataCount());
    }

    void SaveAndLoad(int round, Reload reload)
    {
        const bool inherits = std::get<bool>(GetParam());
        const std::string path = m_folder / (std::to_string(round) + ".xml");
        // The first save is a whole one, as there is no earlier file to differ from.
        design->Save(m_tree.GetRoot(), inherits && round > 0);
        // A failure here leaves only this function, and the calling test goes on.
        ASSERT_TRUE(m_tree.Save(path) && (inherits ? m_tree.Inherit(path) : m_tree.Load(path))) << m_tree.GetError();
        if (reload != Reload::IntoTheSame)
            design = std::make_unique<Design>();
        // Here the run is received before the load, so the stored review has to find its way to
        // violations that already exist.
        if (reload == Reload::IntoANewOneThatHasTheRun)
            Receive(round);
        design->Load(m_tree.GetRoot());
    }

    // Leaves out types without objects, so comparing two of these maps also shows a type that has
    // appeared or vanished.
    Counts Objects() const
    {
        Counts counts;
        for (const sdb::TypeFacts* type : sdb::AllTypes)
            if (const std::int64_t count = design->GetCount(type->id))
                counts[type->name] = count;
        return counts;
    }

    std::unique_ptr<Design> design = std::make_unique<Design>();

private:
    const Folder m_folder;
    qor_ns::SCL::cStorageTree m_tree;
};

} // namespace

TEST_P(VerificationRun, ComesAgainWithoutGrowingAndGoesWithoutATrace)
{
    const Reload reload = std::get<Reload>(GetParam());
    Receive(0);
    Review(0);
    // Counted after the first review, so that the identities made there are included. Later rounds
    // make none.
    const Counts objects = Objects();
    EXPECT_EQ(Named + 1, objects.at("GoHazardData"));

    for (int round = 1; round <= Rounds; ++round) {
        SCOPED_TRACE("round " + std::to_string(round));
        SaveAndLoad(round - 1, reload);
        Receive(round);
        Check(round);
        EXPECT_EQ(objects, Objects());
        Review(round);
    }

    // Goes through ids 0 to 4 for each type, though not all of them exist, and doesn't look at
    // what the deletion returns.
    for (const sdb::TypeFacts* type : {&SDB_GoHazardData::Facts, &SDB_GoResultData::Facts, &SDB_GoHazardRule::Facts,
                                       &SDB_GoHazardType::Facts, &SDB_GoResultType::Facts})
        for (int id = 0; id <= Named; ++id)
            design->OnDeleteObject({id, type->code});
    // What may outlast the run: no attributes, drawings, references or rule parameters are among
    // it. The nets are N0 to N3, and the electrical net is S.
    const Counts left{{"ViolationID", 2}, {"AttributeName", 6}, {"BeoNet", Named}, {"ElecNet", 1}, {"BeoLayer", 2}};
    EXPECT_EQ(left, Objects());
    // Receiving the run again would bring back what was just deleted, so that way of loading gives
    // place to an empty design. The load itself must not bring anything back either.
    SaveAndLoad(Rounds, reload == Reload::IntoTheSame ? reload : Reload::IntoANewOne);
    EXPECT_EQ(left, Objects());
}

// Three ways of loading, each with whole and with differing saves, make six runs.
INSTANTIATE_TEST_SUITE_P(Loaded, VerificationRun,
                         testing::Combine(testing::Values(Reload::IntoTheSame, Reload::IntoANewOne,
                                                          Reload::IntoANewOneThatHasTheRun),
                                          testing::Bool()));
