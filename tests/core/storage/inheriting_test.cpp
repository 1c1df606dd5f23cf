#include "platform/database/author.h"
#include "schema/analysis/ElecNet.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPart.h"
#include "schema/board/BeoPin.h"
#include "schema/constraints/CsoPart.h"
#include "schema/constraints/CsoPartPin.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/RuleParam.h"
#include "tests/schema/documents.h"

using namespace documents;

namespace {

class InheritingDocuments : public Documents {
protected:
    template <class T> T First() const
    {
        T object;
        EXPECT_TRUE(object.GetFirst(design.get()));
        return object;
    }
    // Each part as "name:height".
    Lines Parts() const
    {
        Lines parts;
        for (DVQ_BeoPart part; part.GetNext(design.get());)
            parts.push_back(part.GetName() + ":" + std::to_string(part.GetHeight()));
        return parts;
    }
    // There the items may be called otherwise.
    void SaveCopy() { design->Save(qor_ns::SCL::cStorageTree().GetRoot(), false); }
};

} // namespace

// So whatever the inherited one says later of the rest shows.
TEST_F(InheritingDocuments, SayOnlyWhatWasDecidedInThem)
{
    const Lines component = {"BeoComponent/R2/-UID=1", "BeoComponent/R2/Placed=1", "BeoPin/R2.1/-UID=2",
                             "BeoPin/R2.1/BeoComponent=R2"};
    const struct {
        const char* what;
        std::vector<Lines> inherited;
        std::function<void()> session;
        Lines own;
    } cases[] = {
        {"a net that clients call otherwise",
         {{"PhysicalNet/N/Name=M"}},
         [&] { First<DVQ_BeoNet>().SetSensitive(1); },
         {"PhysicalNet/N/Sensitive=1"}},
        {"an attribute that clients call otherwise",
         {{"GoAttribute/Value\nPhysicalNet\nN/Name=Worth", "PhysicalNet/N"}},
         [&] { First<DVQ_GoAttribute>().SetValue("3"); },
         {"GoAttribute/Value\nPhysicalNet\nN/Value=3"}},
        {"a parameter, whose item alone tells the name",
         {{"RuleParam/P/Value=3"}},
         [&] { First<DVQ_RuleParam>().SetValue("4"); },
         {"RuleParam/P/Value=4"}},
        {"what the end of a load takes away",
         {component, {"BeoComponent/R2/Placed=0"}},
         [&] { design->OnEndLoad(); },
         {}},
        {"what an inherited document has deleted", {{"PhysicalNet/N"}, {"PhysicalNet/N deleted=1"}}, [] {}, {}},
        {"coupled nets whose link has a value",
         {{"ElectricalNet/A", "ElectricalNet/B/ParentCoupledNet whole=1", "ElectricalNet/B/ParentCoupledNet/A Cm=0.5"}},
         [] {},
         {}},
        {"a part of what is deleted",
         {{"CsoPart/P", "CsoPartPin/1\nCsoPart\nP/CsoPart=P"}},
         [&] { First<DVQ_CsoPart>().Delete(); },
         {"CsoPart/P deleted=1"}},
        {"a part that the end of a load takes along",
         {component},
         [&] {
             First<DVQ_BeoComponent>().Delete();
             design->OnEndLoad();
         },
         {"BeoComponent/R2 deleted=1"}},
    };
    for (const auto& [what, inherited, session, own] : cases) {
        Forget();
        std::vector<Lines> documents = inherited;
        documents.emplace_back();
        Load(documents);
        session();
        EXPECT_EQ(own, SaveModified()) << what;
        Reload();
        EXPECT_EQ(own, SaveModified()) << what << ", once more";
    }
}

TEST_F(InheritingDocuments, KeepWhatHasLostItsOwner)
{
    Load({{"CsoPart/P", "CsoPartPin/1\nCsoPart\nP/CsoPart=P"}, {}});
    First<DVQ_CsoPart>().Delete();
    SaveModified();
    Reload();
    EXPECT_EQ(Lines{"1"}, Names<DVQ_CsoPartPin>());
    EXPECT_EQ(Lines(), Names<DVQ_CsoPart>());
}

TEST_F(InheritingDocuments, LeaveNoPinsOfDeletedComponents)
{
    Load({{"BeoComponent/R2/-UID=1", "BeoComponent/R2/Placed=1", "BeoPin/R2.1/-UID=2", "BeoPin/R2.1/BeoComponent=R2",
           "BeoPin/R2.1/BeoNet=GND"},
          {}});
    First<DVQ_BeoComponent>().Delete();
    SaveModified();
    Reload();
    design->OnEndLoad();
    EXPECT_EQ(Lines(), Names<DVQ_BeoPin>());
}

TEST_F(InheritingDocuments, TellNewObjectsFromInheritedOnesOfTheirName)
{
    const struct {
        const char* what;
        std::vector<Lines> documents;
        std::function<void()> session;
        Lines parts;
    } cases[] = {
        {"with its UID",
         {{"BeoPart/P/Height=1", "BeoPart/P/-UID=7"}, {}},
         [&] {
             First<DVQ_BeoPart>().Delete();
             SaveModified();
             Make<DVQ_BeoPart>("P", 7);
         },
         {"P:0"}},
        {"once it is deleted, and a copy had it in another item",
         {{"BeoPart/P\n2/Name=P", "BeoPart/P\n2/Height=1"}, {}},
         [&] {
             SaveCopy();
             First<DVQ_BeoPart>().Delete();
             SaveModified();
             Make<DVQ_BeoPart>("P");
         },
         {"P:0"}},
    };
    for (const auto& [what, documents, session, parts] : cases) {
        Forget();
        Load(documents);
        session();
        SaveModified();
        Reload();
        EXPECT_EQ(parts, Parts()) << what;
    }
}

TEST_F(InheritingDocuments, HaveTheirOwnObjectsBesideInheritedOnesOfTheirName)
{
    const Folder folder;
    const std::string base = folder / "base.xml", own = folder / "own.xml";
    Make<DVQ_BeoPart>("P", 1).SetHeight(1);
    SaveAll();
    ASSERT_TRUE(tree.Save(base) && tree.Inherit(base));
    Reload();
    Make<DVQ_BeoPart>("P").SetHeight(2);
    SaveModified();
    ASSERT_TRUE(tree.Save(own) && tree.Load(own));
    Reload();
    SaveCopy();
    ASSERT_TRUE(tree.Inherit(base));
    SaveModified();
    Reload();
    EXPECT_EQ((Lines{"P:1", "P:2"}), Parts());
}

// It may take over the items of former objects, but nothing that these say.
TEST_F(InheritingDocuments, LeaveNothingOldInAWholeDesign)
{
    Load({{"PhysicalNet/N/ElecNet=E", "ElectricalNet/E", "BeoPart/P/Height=1"}});
    First<DVQ_BeoNet>().Delete();
    Make<DVQ_BeoNet>("N");
    First<DVQ_BeoPart>().Delete();
    design->RegisterDeletion("BeoPart", "P\n7", true);
    Make<DVQ_BeoPart>("P", 7);
    Make<DVQ_BeoPart>("P");
    Inherit();
    design->Save(tree.GetRoot(), false);
    Reload();
    EXPECT_EQ(0, First<DVQ_ElecNet>().GetBeoNetCount());
    EXPECT_EQ((Lines{"P:0", "P:0"}), Parts());
}
