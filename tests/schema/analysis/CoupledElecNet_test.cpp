/*
 * Checks how the coupling of two nets is saved, loaded and counted as a change, depending on
 * whether its link has a name. The fixture makes one link of either kind, keeps the saved lines as
 * the reference and reloads, so that the tests start from an unmodified design. They then change a
 * link through a handle or load further lines, and compare what is saved with what the rules for
 * named and unnamed links demand.
 */
#include "schema/analysis/CoupledElecNet.h"
#include "schema/analysis/ElecNet.h"
#include "tests/schema/documents.h"

using namespace documents;

namespace {

// A is coupled to B by a link without a name, and to C by the link L.
class CoupledNets : public Documents {
protected:
    CoupledNets()
    {
        auto a = Make<DVQ_ElecNet>("A"), b = Make<DVQ_ElecNet>("B"), c = Make<DVQ_ElecNet>("C");
        DVQ_CoupledElecNet link;
        a.IncludeCoupledNet(b, &link);
        link.SetCoupledLength(7);
        link.SetCm(0.5);
        // This call points the handle at the new link, so 7 and 0.5 stay with B, while the name
        // and the 2 go to C.
        a.IncludeCoupledNet(c, &link);
        link.SetName("L");
        link.SetLm(2);
        saved = SaveAll("ParentCoupledNet/");
        Inherit();
        Reload();
    }

    // The result is a handle to the link in the design, so a setter called on the returned copy
    // changes the design itself.
    DVQ_CoupledElecNet LinkTo(const char* name) const
    {
        DVQ_CoupledElecNet link;
        EXPECT_TRUE(Get<DVQ_ElecNet>("A").GetCoupledNetLink(Get<DVQ_ElecNet>(name), &link)) << name;
        return link;
    }

    Lines saved;
};

} // namespace

TEST_F(CoupledNets, ComeBackWithTheValuesAndNamesOfTheirLinks)
{
    EXPECT_EQ((Lines{"ElectricalNet/B/ParentCoupledNet/A CoupledLength=7 Cm=0.5 Lm=0 link=",
                     "ElectricalNet/C/ParentCoupledNet/A CoupledLength=0 Cm=0 Lm=2 link=L"}),
              saved);
    const qor_ns::SCL::cStorageTree decisions;
    design->Save(decisions.GetRoot(), true);
    EXPECT_EQ(Lines(), Read(*decisions.GetRoot(), std::regex("")));
    design->Load(tree.GetRoot());
    EXPECT_EQ((Lines{"L", ""}), Names<DVQ_CoupledElecNet>());
    EXPECT_EQ(Lines(), SaveModified());
    EXPECT_FALSE(Get<DVQ_ElecNet>("A").IsModified(&SDB_Database::DBUID_ElecNet_CoupledNet));
    EXPECT_EQ(saved, SaveAll("ParentCoupledNet/"));
}

TEST_F(CoupledNets, CountTheChangeOfALinkWithoutANameAsTheirOwn)
{
    const std::function<void(DVQ_CoupledElecNet)> changes[] = {
        [](auto link) { link.SetCoupledLength(8); }, [](auto link) { link.SetCm(1); }, [](auto link) { link.SetLm(1); },
        [](auto link) { link.SetName("M"); }};
    for (const auto& change : changes) {
        Reload();
        // The link has this value already, and setting an equal one must not count as a change.
        LinkTo("B").SetCm(0.5);
        EXPECT_FALSE(Get<DVQ_ElecNet>("B").IsModified());
        change(LinkTo("B"));
        EXPECT_TRUE(Get<DVQ_ElecNet>("B").IsModified());
        EXPECT_TRUE(Get<DVQ_ElecNet>("B").IsModified(&SDB_Database::DBUID_ElecNet_CoupledNet));
    }
}

TEST_F(CoupledNets, LeaveToTheItemOfANamedLinkTheValuesThatItHas)
{
    LinkTo("C").SetLm(3);
    LinkTo("B").SetName("M");
    EXPECT_EQ((Lines{"CoupledElecNet/L/Lm=3", "CoupledElecNet/M/Name=M"}), SaveModified("^CoupledElecNet"));
    Reload();
    EXPECT_EQ(3, LinkTo("C").GetLm());
    EXPECT_EQ(7, LinkTo("B").GetCoupledLength());
}

TEST_F(CoupledNets, HandOnTheValuesOfALinkThatGetsAName)
{
    Forget();
    Load({saved});
    // The values came in with the loaded lines here, so the new item has to carry 7 and 0.5
    // itself. In the test before, where they were inherited, the name alone was saved.
    LinkTo("B").SetName("M");
    EXPECT_EQ((Lines{"CoupledElecNet/M/Name=M", "CoupledElecNet/M/CoupledLength=7", "CoupledElecNet/M/Cm=0.5"}),
              SaveModified("^CoupledElecNet/M"));
}

TEST_F(CoupledNets, AreLoadedOverThoseThatAreThere)
{
    const std::string listOfB = "ElectricalNet/B/ParentCoupledNet", listOfC = "ElectricalNet/C/ParentCoupledNet";
    const struct {
        const char* what;
        Lines document;
        Lines links;
    } cases[] = {
        {"values that are told and not locked",
         {listOfB + "/A CoupledLength=8 Lm=3"},
         {listOfB + "/A CoupledLength=7 Cm=0.5 Lm=3 link=", saved[1]}},
        {"with a name of its own",
         {"CoupledElecNet/M", listOfB + " whole=1", listOfB + "/A link=M"},
         {listOfB + "/A CoupledLength=0 Cm=0 Lm=0 link=M", saved[1]}},
        {"without its name", {listOfC + " whole=1", listOfC + "/A link="}, saved},
        {"with another end",
         {listOfC + " whole=1", listOfC + "/B link=L"},
         {saved[0], listOfC + "/B CoupledLength=0 Cm=0 Lm=2 link=L"}},
    };
    for (const auto& [what, document, links] : cases) {
        Load({saved, {}});
        Reload();
        // Because of this lock the 8 of the first document leaves the 7 in place, while its Lm=3
        // gets in. In the other cases an empty `link=` doesn't take the name L away, and L keeps
        // its Lm=2 when its other end becomes B.
        LinkTo("B").SetLocked(1, &SDB_Database::DBUID_CoupledElecNet_CoupledLength);
        Load({document});
        EXPECT_EQ(links, SaveAll("ParentCoupledNet/")) << what;
    }
}
