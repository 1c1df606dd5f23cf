/*
 * Checks that objects which share a name are matched to the right saved items, above all
 * attributes, which are told apart by their owners. A test usually builds a design, saves it,
 * changes it or builds it again as a client would send it, and then loads the saved tree over it.
 * Receive starts with Forget and so drops the design's former content, while the tree saved before
 * is still there to be loaded. Attributes gives owners and values in the design's order, so it
 * shows wrong matches as well as doubled or lost objects.
 */
#include "platform/database/uid.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPart.h"
#include "schema/board/BeoVia.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoResultData.h"
#include "tests/schema/documents.h"

using namespace documents;

namespace {

class Namesakes : public Documents {
protected:
    // Works for any owner type that has IncludeGoAttribute. The attribute is returned so that a
    // caller can still give it a UID or a value.
    template <class Owner> DVQ_GoAttribute Give(Owner owner, const char* name, const std::string& value)
    {
        auto attribute = Make<DVQ_GoAttribute>(name);
        attribute.SetValue(value);
        owner.IncludeGoAttribute(attribute);
        return attribute;
    }

    // Components R1, R2 … in the order given, each with an attribute "Value" that has the UID unless that is negative.
    struct Sent {
        int component;
        int uid;
    };
    void Receive(const std::vector<Sent>& sent, const std::string& value)
    {
        Forget();
        for (const auto& [component, uid] : sent) {
            const std::string number = std::to_string(component);
            // The value ends with the component's number: "old" for R2 gives "old2". A value that
            // lands on the wrong owner is therefore visible.
            auto attribute = Give(Make<DVQ_BeoComponent>(("R" + number).c_str()), "Value", value + number);
            if (uid >= 0)
                attribute.SetUID(uid);
        }
    }

    // Each attribute as "owner:value", the oldest first.
    Lines Attributes() const
    {
        Lines lines;
        for (DVQ_GoAttribute attribute; attribute.GetNext(design.get());) {
            DVQ_BeoComponent component;
            // The handle stays empty if the parent isn't a component or there is none, and the
            // line then starts with the colon.
            attribute.GetParentHandle(component);
            lines.push_back(component.GetName() + ":" + attribute.GetValue());
        }
        return lines;
    }
};

} // namespace

TEST_F(Namesakes, ThatWereJustSavedAreLoadedFromTheirOwnItems)
{
    Receive({{1, -1}, {2, -1}, {3, -1}}, "v");
    Give(Get<DVQ_BeoComponent>("R1"), "Value", "second");
    Make<DVQ_GoAttribute>("Value").SetValue("loose");
    auto first = Make<DVQ_BeoPart>("P"), second = Make<DVQ_BeoPart>("P");
    first.SetHeight(1);
    second.SetHeight(2);
    const Lines attributes = Attributes();
    SaveAll();

    // The heights are swapped after saving, so matching by value would pair each part with the
    // other's item. The first one must get its height 1 back.
    first.SetHeight(2);
    second.SetHeight(1);
    design->Load(tree.GetRoot());
    EXPECT_EQ(attributes, Attributes());
    EXPECT_EQ((Lines{"P", "P"}), Names<DVQ_BeoPart>());
    EXPECT_EQ(1, first.GetHeight());
}

TEST_F(Namesakes, ADeletionSparesTheSuccessorThatWasJustSaved)
{
    // The inherited item is called "Old" and its part P. Its deletion must not be applied to the
    // new part, which has the same name but an item of its own.
    Load({{"BeoPart/Old/Name=P"}, {}});
    Get<DVQ_BeoPart>("P").Delete();
    const auto successor = Make<DVQ_BeoPart>("P");
    SaveModified();
    design->Load(tree.GetRoot());
    EXPECT_TRUE(successor.IsValid());
    EXPECT_EQ(Lines{"P"}, Names<DVQ_BeoPart>());
}

TEST_F(Namesakes, AnAttributeIsKnownByItsOwnerWhateverItsUID)
{
    // A loaded value shows as "old", an attribute that found no item keeps "new". With another
    // owner R3 keeps "new3", and R1, which is just in the tree, is added at the end. Where UIDs
    // have changed places, the owner still decides.
    const struct {
        const char* what;
        std::vector<Sent> saved, received;
        Lines attributes;
    } cases[] = {
        {"other UIDs", {{1, 1}, {2, 2}}, {{2, 7}, {1, 8}}, {"R2:old2", "R1:old1"}},
        {"each other's UIDs", {{1, 1}, {2, 2}, {3, 3}}, {{1, 2}, {2, 3}, {3, 1}}, {"R1:old1", "R2:old2", "R3:old3"}},
        {"no UIDs", {{1, -1}, {2, -1}}, {{2, -1}, {1, -1}}, {"R2:old2", "R1:old1"}},
        {"another owner", {{1, -1}, {2, -1}}, {{3, -1}, {2, -1}}, {"R3:new3", "R2:old2", "R1:old1"}},
    };
    for (const auto& [what, saved, received, attributes] : cases)
        for (const bool isCopySaved : {false, true}) {
            Receive(saved, "old");
            SaveAll();
            Receive(received, "new");
            if (const qor_ns::SCL::cStorageTree copy; isCopySaved)
                design->Save(copy.GetRoot(), false);
            // The second load must find the objects that the first has matched or made, and add no
            // more.
            for (int load = 0; load < 2; ++load) {
                design->Load(tree.GetRoot());
                EXPECT_EQ(attributes, Attributes()) << what;
            }
        }
}

TEST_F(Namesakes, AnItemTakesNoAttributeOfAnotherOwner)
{
    const std::string parent = " type=BeoComponent";
    // An item without an owner doesn't take an attribute that has one, neither to delete it nor to
    // set its value. With Parent=R2 the deletion does hit that of R2. In the last case UID 2 finds
    // the attribute, which moves to R3 and keeps its value "v2".
    const struct {
        std::vector<Lines> documents;
        Lines attributes;
    } cases[] = {
        {{{"GoAttribute/Value deleted=1"}}, {"R1:v1", "R2:v2", ":v"}},
        {{{"GoAttribute/Value/Parent=R2" + parent}, {"GoAttribute/Value deleted=1"}}, {"R1:v1", ":v"}},
        {{{"GoAttribute/Value/Value=loose"}}, {"R1:v1", "R2:v2", ":v", ":loose"}},
        {{{"GoAttribute/Value/Parent=R3" + parent, "GoAttribute/Value/-UID=2"}}, {"R1:v1", "R3:v2", ":v"}},
    };
    for (const auto& [documents, attributes] : cases) {
        Receive({{1, 1}, {2, 2}}, "v");
        // A nameless component owns this attribute. It shows as ":v" like an ownerless one, but an
        // item without an owner must not take it.
        Give(Make<DVQ_BeoComponent>(""), "Value", "v");
        Load(documents);
        EXPECT_EQ(attributes, Attributes()) << testing::PrintToString(documents);
    }
}

TEST_F(Namesakes, UnderOneOwnerAreKnownByWhatTheClientSent)
{
    const auto receive = [&](std::initializer_list<int> places, int uid) {
        Forget();
        auto net = Make<DVQ_BeoNet>("GND");
        for (const int x : places) {
            auto via = Make<DVQ_BeoVia>("V", ++uid);
            via.SetPosition({x, 0});
            net.IncludeBeoVia(via);
        }
    };
    receive({1, 2, 3}, 0);
    SaveAll();
    // Order and UIDs both differ from the saved ones, so just the positions tell the vias apart.
    // Matching in order would write 1, 2, 3 over 3, 4, 1 and end with 1, 2, 3, 2.
    receive({3, 4, 1, 2}, 10);
    design->Load(tree.GetRoot());
    std::vector<int> places;
    for (DVQ_BeoVia via; via.GetNext(design.get());)
        places.push_back(via.GetPosition().x);
    EXPECT_EQ((std::vector{3, 4, 1, 2}), places);
}

TEST_F(Namesakes, AnAttributesItemIsNamedAfterItsOwnerAndNotAfterTheDictionary)
{
    auto former = Make<DVQ_BeoComponent>("U1"), next = Make<DVQ_BeoComponent>("U2");
    auto attribute = Give(former, "Size", "1");
    // With a UID the attribute is saved even after its owner has been deleted, as the first
    // expectation needs.
    attribute.SetUID(5);
    // The dictionary now says "Length", yet the key keeps "Size". Afterwards just the new owner is
    // added to it.
    Get<DVQ_AttributeName>("Size").SetName("Length");
    former.Delete();
    const char* const values = "^GoAttribute/[^/]*/Value";
    EXPECT_EQ(Lines{"GoAttribute/Size/Value=1"}, SaveAll(values));
    next.IncludeGoAttribute(attribute);
    EXPECT_EQ(Lines{"GoAttribute/Size\nBeoComponent\nU2/Value=1"}, SaveAll(values));
}

TEST_F(Namesakes, AnAttributeWithoutAUIDIsSavedOnlyWithItsOwner)
{
    DVQ_GoResultData result;
    result.Create(design.get());
    auto finding = Make<DVQ_GoHazardData>("");
    Give(result, "Net", "result");
    Give(finding, "Net", "nameless");
    // A UID from the library's own range doesn't count as one that a client has sent, so this
    // attribute is left out like those without a UID.
    Give(result, "Net", "the library's").SetUID(qor_ns::SDBAIF::FirstOwnUID);
    Give(result, "Net", "sent").SetUID(5);
    const Lines saved = {"GoAttribute/Net/Value=sent"};
    const char* const values = "^GoAttribute/[^/]*/Value";
    EXPECT_EQ(saved, SaveAll(values));
    design->Load(tree.GetRoot());
    EXPECT_EQ(4, DVQ_GoAttribute::GetCount(design.get()));
    EXPECT_EQ(3, result.GetGoAttributeCount());

    finding.SetName("F");
    // Once the finding has a name, its attribute has a path and is saved. When the name goes
    // again, so does the item.
    EXPECT_EQ((Lines{saved[0], "GoAttribute/Net\nViolation\nF/Value=nameless"}), SaveModified(values));
    finding.SetName("");
    EXPECT_EQ(saved, SaveModified(values));

    finding.SetName("F");
    SaveAll();
    Inherit();
    finding.SetName("");
    SaveModified();
    Reload();
    // The two are the sent attribute and the one inherited from the time when the finding was
    // called F. Losing the owner's name doesn't write a deletion.
    EXPECT_EQ(2, DVQ_GoAttribute::GetCount(design.get())) << "what is inherited stays";
}

// Work that grows with the square of the findings takes minutes.
TEST_F(Namesakes, OfManyFindingsOfOneNameStayWithThem)
{
    constexpr int Findings = 10000;
    const auto receive = [&](int firstUID) {
        Forget();
        for (int i = 0; i < Findings; ++i) {
            // The second time the numbers run backwards and the UIDs are all new: number 0 has UID
            // 0 first and 19999 later. Neither order nor UID can match the findings, just their
            // text.
            const std::string number = std::to_string(firstUID ? Findings - 1 - i : i);
            auto finding = Make<DVQ_GoHazardData>("Clearance", firstUID + i);
            finding.SetHazardFormatString(number);
            for (const char* name : {"Net", "Layer"})
                Give(finding, name, number);
        }
    };
    receive(0);
    design->Save(tree.GetRoot(), true);
    receive(Findings);
    design->Load(tree.GetRoot());

    ASSERT_EQ(Findings, DVQ_GoHazardData::GetCount(design.get()));
    ASSERT_EQ(2 * Findings, DVQ_GoAttribute::GetCount(design.get()));
    // The counts above would not show attributes that went to the wrong finding, so each is
    // compared with the number of its own.
    for (DVQ_GoHazardData finding; finding.GetNext(design.get());)
        for (DVQ_GoAttribute attribute; finding.GetNextGoAttribute(&attribute);)
            ASSERT_EQ(finding.GetHazardFormatString(), attribute.GetValue());
}
