// The road by which a host gets all of a design again: it receives and completes the board, and loads the file over it.

#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/ViolationID.h"
#include "tests/core/whole/small_board.h"
#include "tests/core/whole/snapshot.h"
#include "tests/folder.h"

#include <memory>

using namespace client;

namespace {

void ReceiveBoard(Design& design)
{
    design.OnStartLoad();
    for (const Update& update : SmallBoard())
        design.Receive(update);
    design.OnEndLoad();
}

void Review(Design& design, const char* notes)
{
    auto finding = design.Get<DVQ_GoHazardData>(1);
    if (DVQ_ViolationID identity; !identity.GetFirst(&design)) {
        identity.Create(&design);
        identity.SetName("Gap 1");
        identity.IncludeGoHazardData(finding);
    }
    finding.SetNotes(notes);
    design.Get<DVQ_BeoNet>(3).SetNetClassName(notes);
    design.Get<DVQ_BeoComponent>(1).SetPartName(notes); // the end of a load gives it another one
}

} // namespace

TEST(WholeDesign, ComesBackWhenTheFileIsLoadedOverTheBoard)
{
    for (const bool intoTheSame : {false, true}) {
        const Folder folder;
        auto design = std::make_unique<Design>();
        ReceiveBoard(*design);
        for (const Update& update : SmallFindings())
            design->Receive(update);

        for (const char* notes : {"first", "second"}) {
            SCOPED_TRACE(std::string(notes) + (intoTheSame ? " time into the same database" : " time into a new one"));
            Review(*design, notes);
            const Snapshot before = Filed(SnapshotOf(*design));
            qor_ns::SCL::cStorageTree saved, loaded;
            design->Save(saved.GetRoot(), false);
            ASSERT_TRUE(saved.Save(folder / "design.xml") && loaded.Load(folder / "design.xml"));

            if (!intoTheSame)
                design = std::make_unique<Design>();
            ReceiveBoard(*design);
            design->Load(loaded.GetRoot());
            EXPECT_EQ("", Differences(before, Filed(SnapshotOf(*design))));
            EXPECT_EQ(notes, design->Get<DVQ_GoHazardData>(1).GetNotes());
        }
    }
}
