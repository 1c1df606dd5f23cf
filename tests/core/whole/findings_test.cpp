// What users have decided on findings, from one run of a verification to the next.

#include "platform/core/storage_tree.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/ViolationID.h"
#include "tests/folder.h"
#include "tests/schema/client.h"

#include <fstream>

using namespace client;
using qor_ns::SCL::cStorageTree;

namespace {

// Two findings of one name.
void Verify(Design& design, int firstUid)
{
    for (const int uid : {firstUid, firstUid + 1})
        design.Receive({Uid<DVQ_GoHazardData>(uid), {Name("Too close")}});
    design.OnEndLoad();
}

void Load(Design& design, const std::string& file)
{
    if (cStorageTree tree; tree.Load(file))
        design.Load(tree.GetRoot());
    design.OnEndLoad();
}

std::string Save(Design& design, const std::string& file)
{
    cStorageTree tree;
    design.Save(tree.GetRoot(), true);
    EXPECT_TRUE(tree.Save(file));
    std::ifstream saved(file);
    return {std::istreambuf_iterator<char>(saved), {}};
}

void PutUnder(const char* identity, DVQ_GoHazardData finding, const Design& design)
{
    DVQ_ViolationID known;
    while (known.GetNext(&design) && known.GetName() != identity) {
    }
    if (!known.IsValid()) {
        known.Create(&design);
        known.SetName(identity);
    }
    known.IncludeGoHazardData(finding);
}

} // namespace

TEST(Findings, ThatAreNumberedAnewEachNightLeaveNothingBehind)
{
    const Folder folder;
    std::string first;
    for (int night = 0; night < 4; ++night) {
        SCOPED_TRACE(night);
        Design design;
        Load(design, folder / "decisions.xml");
        const int uid = 100 + 10 * night;
        Verify(design, uid);
        PutUnder("A", design.Get<DVQ_GoHazardData>(uid), design);
        PutUnder("B", design.Get<DVQ_GoHazardData>(uid + 1), design);
        if (night == 0)
            design.Get<DVQ_GoHazardData>(uid).SetNotes("fine");
        EXPECT_EQ("fine", design.Get<DVQ_GoHazardData>(uid).GetNotes());
        const std::string decisions = Save(design, folder / "decisions.xml");
        if (night == 0)
            first = decisions;
        EXPECT_EQ(first.size(), decisions.size()) << decisions;
    }
}

TEST(Findings, ComeBackWhenTheirDeletionIsTakenBack)
{
    const auto deletion = [](const std::string& decisions) {
        const std::size_t mark = decisions.find("deleted"), item = decisions.rfind("<item name=\"", mark) + 12;
        std::string name = decisions.substr(item, decisions.find('"', item) - item);
        if (const std::size_t feed = name.find("&#10;"); feed != name.npos)
            name.replace(feed, 5, "\n");
        return name;
    };
    for (const bool isLater : {false, true}) {
        SCOPED_TRACE(isLater);
        const Folder folder;
        auto design = std::make_unique<Design>();
        Verify(*design, 100);
        Save(*design, folder / "decisions.xml");
        design->Get<DVQ_GoHazardData>(100).Delete();
        const std::string item = deletion(Save(*design, folder / "decisions.xml"));
        if (isLater) {
            design = std::make_unique<Design>();
            Verify(*design, 100);
            Load(*design, folder / "decisions.xml");
            EXPECT_EQ(1, design->GetCount(&Design::DBUID_GoHazardData));
        }
        design->RegisterDeletion("Violation", item.c_str(), false);
        Save(*design, folder / "decisions.xml");

        Design next;
        Verify(next, 100);
        Load(next, folder / "decisions.xml");
        EXPECT_EQ(2, next.GetCount(&Design::DBUID_GoHazardData)) << item;
    }
}
