// Sessions in which nothing happens leave both files as they are: the whole design, and what users have decided.

#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoMountingHole.h"
#include "schema/board/BeoNet.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/CompModel.h"
#include "schema/verification/GoHazardData.h"
#include "tests/core/whole/small_board.h"
#include "tests/core/whole/snapshot.h"
#include "tests/folder.h"

#include <fstream>
#include <memory>

using namespace client;
using qor_ns::SCL::cStorageTree;

namespace {

// What a session starts with. The order counts, since the first test turns the numbers 0 to 2 into
// these values.
enum class From { BoardAndFindings, Board, Files };

void ReceiveBoard(Design& design)
{
    design.OnStartLoad();
    for (const Update& update : SmallBoard())
        design.Receive(update);
    design.OnEndLoad();
}

// Builds a session in a fixed order: the board, then the decisions about it, then the findings if
// they are asked for. Findings therefore arrive when the decisions have already been loaded.
std::unique_ptr<Design> Begin(From from, const Folder& folder, bool areUIDsLasting)
{
    auto design = std::make_unique<Design>();
    design->SetLastingUIDs(areUIDsLasting);
    cStorageTree board, decisions;
    if (from == From::Files) {
        EXPECT_TRUE(board.Inherit(folder / "board.xml"));
        design->Load(board.GetRoot());
    } else {
        ReceiveBoard(*design);
    }
    // A new folder has no such file yet. The load then fails and the session goes on without
    // decisions, whereas a missing board.xml fails the test.
    if (decisions.Load(folder / "decisions.xml"))
        design->Load(decisions.GetRoot());
    design->OnEndLoad();
    if (from == From::BoardAndFindings)
        for (const Update& update : SmallFindings())
            design->Receive(update);
    // Ends the load a second time, for the findings that came after the first end.
    design->OnEndLoad();
    return design;
}

// Makes one change of many sorts, so that both files have something of each to keep: new names, a
// flag, a locked attribute, new objects, new relations and deletions.
void Decide(Design& design)
{
    design.Get<DVQ_BeoNet>(3).SetName("Ground");
    design.Get<DVQ_BeoLayer>(3).SetName("Lower");
    design.Get<DVQ_BeoMountingHole>(1).SetPlated(true);
    auto component = design.Get<DVQ_BeoComponent>(1);
    component.SetPartCpn("4711");
    component.SetLocked(1, &SchemaIds::DBUID_BeoComponent_PartCpn);

    DVQ_CompModel model;
    model.Create(&design);
    model.SetName("Driver");
    model.IncludeBeoComponent(component);
    // One attribute is new and the other was there before; both are put under the component, so a
    // made and a moved object are covered.
    DVQ_GoAttribute note, value = design.Get<DVQ_GoAttribute>(1);
    note.Create(&design);
    note.SetName("Note");
    component.IncludeGoAttribute(note);
    component.IncludeGoAttribute(value);
    design.Get<DVQ_GoAttribute>(2).Delete();

    design.Get<DVQ_GoHazardData>(1).SetNotes("fine");
    design.Get<DVQ_GoHazardData>(2).Delete();
    design.OnEndLoad();
}

struct Files {
    std::string board, decisions;
};

// Writes the whole design and then only what was modified, and answers the contents of both files.
// The braces keep this order.
Files Save(Design& design, const Folder& folder)
{
    const auto write = [&](const char* name, bool modifiedOnly) {
        cStorageTree tree;
        design.Save(tree.GetRoot(), modifiedOnly);
        EXPECT_TRUE(tree.Save(folder / name));
        // Reads back what is on the disk, in binary, so that the comparison sees each byte as it
        // was written.
        std::ifstream file(folder / name, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    return {write("board.xml", false), write("decisions.xml", true)};
}

void ExpectSame(const std::string& before, const std::string& now)
{
    const std::size_t place = std::ranges::mismatch(before, now).in1 - before.begin();
    // Goes back to the start of the item in which the texts part. If no item starts before that
    // place, rfind answers npos, and adding 1 wraps to 0, the start of the file.
    const std::size_t begin = before.rfind("\n<item", place) + 1;
    // Compares inside ASSERT_TRUE, so a failure shows 300 characters from each text and not both
    // files in full.
    ASSERT_TRUE(before == now) << "- " << before.substr(begin, 300) << "\n+ " << now.substr(begin, 300);
}

} // namespace

TEST(Decisions, StayTheSameFilesInSessionsWithoutAChange)
{
    // Three beginnings, each without and with lasting UIDs: way 5 gives From(2), which is Files,
    // and lasting UIDs.
    for (int way = 0; way < 6; ++way) {
        const From from = From(way / 2);
        const bool areLasting = way % 2;
        const Folder folder;
        // The first session has the findings whatever the later ones begin with, as Decide writes
        // notes on one and deletes another.
        const auto design = Begin(From::BoardAndFindings, folder, areLasting);
        Decide(*design);
        Save(*design, folder);
        // The objects that users have made come in another place from now on, and traces don't come back from a file.
        // What waits moves once into a document of its own.
        const auto [board, decisions] = Save(*Begin(from, folder, areLasting), folder);
        // Each session starts from the files of the one before but is compared with the same first
        // texts, so a small change that adds up can't slip through.
        for (int session = 1; session <= 10; ++session) {
            SCOPED_TRACE(testing::Message() << "beginning " << int(from) << (areLasting ? " with lasting UIDs" : "")
                                            << ", session " << session);
            const Files files = Save(*Begin(from, folder, areLasting), folder);
            ExpectSame(board, files.board);
            ExpectSame(decisions, files.decisions);
        }
    }
}

TEST(Decisions, AreTheSameOnABoardThatTakesThePlaceOfItsFile)
{
    for (const bool areLasting : {false, true}) {
        const Folder folder;
        const auto first = Begin(From::Board, folder, areLasting);
        Decide(*first);
        Save(*first, folder);

        // Both start with the same decisions. One gets its board sent, the other reads it from the
        // file and has it replaced below; in the end they must be alike.
        const auto expected = Begin(From::Board, folder, areLasting), design = Begin(From::Files, folder, areLasting);
        // Made before the design is cleared and kept throughout: it has to drop to 0 with the
        // Clear and then count the nets of the new board.
        DVQ_BeoNet::Collection nets(design.get(), true);
        const cStorageTree decisions;
        // Has to come before the Clear, which takes the decisions out of the design along with the
        // board.
        design->Save(decisions.GetRoot(), true);
        design->Clear();
        EXPECT_EQ(0, nets.GetSize());
        ReceiveBoard(*design);
        design->Load(decisions.GetRoot());
        design->OnEndLoad();
        EXPECT_EQ(expected->GetCount(&Design::DBUID_BeoNet), nets.GetSize());
        EXPECT_EQ("", Differences(SnapshotOf(*expected), SnapshotOf(*design)));
        // Both saves use the same file names. Each reads its files back before it returns, so the
        // one can't disturb the text of the other.
        ExpectSame(Save(*expected, folder).decisions, Save(*design, folder).decisions);
    }
}
