#include "schema/board/BeoPart.h"
#include "schema/verification/RuleParam.h"
#include "tests/schema/documents.h"

using namespace documents;

namespace {

class Items : public Documents {
protected:
    // Each part as "name:height".
    Lines Parts() const
    {
        Lines parts;
        for (DVQ_BeoPart part; part.GetNext(design.get());)
            parts.push_back(part.GetName() + ":" + std::to_string(part.GetHeight()));
        return parts;
    }
};

} // namespace

TEST_F(Items, AreNamedAfterTheirObjectsWithAUIDOrANumberWhereThatIsTaken)
{
    design->RegisterDeletion("BeoPart", "Gone", true);
    Make<DVQ_BeoPart>("P", 7);
    Make<DVQ_BeoPart>("P", 2);
    Make<DVQ_BeoPart>("P");
    Make<DVQ_BeoPart>("P", 2);
    Make<DVQ_BeoPart>("P", -9);
    Make<DVQ_BeoPart>("Gone", 8);
    Make<DVQ_BeoPart>("", 9);
    EXPECT_EQ((Lines{"BeoPart/Gone deleted=1", "BeoPart/P/Name=P", "BeoPart/P\n2/Name=P", "BeoPart/P\n3/Name=P",
                     "BeoPart/P\n4/Name=P", "BeoPart/P\n5/Name=P", "BeoPart/Gone\n8/Name=Gone"}),
              SaveAll("Name|Gone$"));
    Reload();
    EXPECT_EQ((Lines{"P", "P", "P", "P", "P", "Gone"}), Names<DVQ_BeoPart>());
}

TEST_F(Items, KeepTheirNamesOnceLoadedButNotForHavingBeenSaved)
{
    LoadInherited({"BeoPart/A/Height=1", "BeoPart/B/Height=2", "BeoPart/C\n2/Name=C"});
    auto a = Get<DVQ_BeoPart>("A"), b = Get<DVQ_BeoPart>("B");
    a.SetName("B");
    b.SetName("A");
    Get<DVQ_BeoPart>("C").SetHeight(3);
    EXPECT_EQ((Lines{"BeoPart/A/Name=B", "BeoPart/B/Name=A", "BeoPart/C\n2/Name=C", "BeoPart/C\n2/Height=3"}),
              SaveModified());
    Reload();
    EXPECT_EQ((Lines{"B:1", "A:2", "C:3"}), Parts());

    auto made = Make<DVQ_BeoPart>("D");
    SaveAll();
    made.SetName("E");
    EXPECT_EQ(Lines{"BeoPart/E/Name=E"}, SaveAll("/[DE]/Name"));
}

TEST_F(Items, FindTheirObjectsAmongThoseThatAreThere)
{
    const struct {
        Lines document;
        Lines parts; // there are two parts P before, with the UIDs 1 and 2
    } cases[] = {
        {{"BeoPart/P/Height=5"}, {"P:5", "P:0"}},
        {{"BeoPart/P/Height=5", "BeoPart/P/-UID=2"}, {"P:0", "P:5"}},
        {{"BeoPart/P/Height=5", "BeoPart/P/-UID=3"}, {"P:5", "P:0"}},
        {{"BeoPart/X/Name=P", "BeoPart/X/Height=5", "BeoPart/Y/Name=P", "BeoPart/Y/Height=6", "BeoPart/P/Height=7"},
         {"P:5", "P:6", "P:7"}},
        {{"BeoPart/X Name=P", "BeoPart/X/Height=5"}, {"X:5", "P:0"}},
        {{"BeoPart/P\n2/Name=P", "BeoPart/P\n2/Height=5", "BeoPart/P\n2/-UID=2"}, {"P:0", "P:5"}},
        {{"BeoPart/P\n2/Name=P", "BeoPart/P\n2/Height=5"}, {"P:5", "P:0"}},
        {{"BeoPart/Q/Height=5", "BeoPart/Q/-UID=2"}, {"P:0", "Q:5"}},
        {{"BeoPart/Q/Height=5", "BeoPart/Q/-UID=2", "BeoPart/P"}, {"P:0", "P:0", "Q:5"}},
        {{"BeoPart/P deleted=1"}, {"P:0"}},
        {{"BeoPart/P\n2 deleted=1"}, {"P:0", "P:0"}},
    };
    for (const auto& [document, parts] : cases) {
        Forget();
        Make<DVQ_BeoPart>("P", 1);
        Make<DVQ_BeoPart>("P", 2);
        Load({document});
        EXPECT_EQ(parts, Parts()) << testing::PrintToString(document);
    }
}

TEST_F(Items, FindTheObjectsThatWereReadFromThemWhateverTheirNames)
{
    Load({{"BeoPart/P", "BeoPart/P\n2/Name=P"}});
    Get<DVQ_BeoPart>("P").SetName("Q");
    design->Load(tree.GetRoot());
    EXPECT_EQ((Lines{"P", "P"}), Names<DVQ_BeoPart>());
}

TEST_F(Items, AreDeletedUnlessANearerDocumentHoldsThemAgain)
{
    Load({{"BeoPart/Back/Height=1", "BeoPart/Gone"},
          {"BeoPart/Back deleted=1", "BeoPart/Gone deleted=1"},
          {"BeoPart/Back"}});
    EXPECT_EQ(Lines{"Back:1"}, Parts());
    EXPECT_EQ(Lines{"BeoPart/Gone deleted=1"}, SaveAll("^BeoPart/[A-Za-z]*$"));
}

TEST_F(Items, OfDeletedObjectsStayAwayWhateverTheObjectsWereCalledLast)
{
    Load({{"BeoPart/Inherited/Height=1"}, {"BeoPart/Inherited/Height=2", "BeoPart/Own/Height=3"}});
    auto saved = Make<DVQ_BeoPart>("Saved");
    SaveModified();
    for (DVQ_BeoPart part; part.GetFirst(design.get()); part.Delete())
        part.SetName("Renamed");
    Make<DVQ_BeoPart>("Inherited");
    Make<DVQ_BeoPart>("Own");
    EXPECT_EQ((Lines{"BeoPart/Inherited deleted=1", "BeoPart/Inherited\n2/Name=Inherited", "BeoPart/Own/Name=Own"}),
              SaveModified());
}

TEST_F(Items, OfDeletedObjectsAreMarkedOnceTheirDocumentIsInherited)
{
    Load({{"BeoPart/P"}});
    Inherit();
    Get<DVQ_BeoPart>("P").Delete();
    EXPECT_EQ(Lines{"BeoPart/P deleted=1"}, SaveModified());
}

TEST_F(Items, OfRuleParametersTellANameOnlyWhereTheirOwnWontDo)
{
    Make<DVQ_RuleParam>("P");
    Make<DVQ_RuleParam>("P");
    EXPECT_EQ((Lines{"RuleParam/P", "RuleParam/P\n2/Name=P"}), SaveModified());
    for (const std::string name : {"Q", "P"}) {
        Inherit();
        Reload();
        DVQ_RuleParam first;
        first.GetFirst(design.get());
        first.SetName(name);
        EXPECT_EQ(Lines{"RuleParam/P/Name=" + name}, SaveModified());
        Reload();
        EXPECT_EQ((Lines{name, "P"}), Names<DVQ_RuleParam>());
    }

    Forget();
    Load({{"RuleParam/X Name=Sought"}});
    EXPECT_EQ(Lines{"Sought"}, Names<DVQ_RuleParam>());
}
