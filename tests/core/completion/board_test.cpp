/*
 * Runs designs through OnEndLoad and checks what completion makes of their board data: a default
 * stackup and outline, the numbers and names of layers, the bottom layer, and the union of an
 * outline with the contours. Tests send or make objects, end the load, and often end it again,
 * because a repeated completion must not change its own result. Authorship objects on the stack
 * decide whose change it is: the fixture's client holds for a test, and a narrower scope turns
 * edits into a user's. StackupOf reads layers in the order of the stackup, whereas GetNext on the
 * design reads them in the design's own order.
 */
#include "platform/core/storage_tree.h"
#include "platform/database/known_name.h"
#include "schema/board/BeoBoardOutline.h"
#include "schema/board/BeoContour.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/Stackup.h"
#include "tests/core/completion/completion.h"
#include "tests/platform/database/geometry/figures.h"

using namespace qor_ns;

TEST_F(Completion, GivesAnEmptyDesignAStackupAndAnOutline)
{
    design.OnEndLoad();
    // The second call meets the stackup and the outline of the first and must add no others.
    design.OnEndLoad();
    EXPECT_EQ(Texts{"DEFAULT_STACKUP"}, Names<DVQ_Stackup>());
    EXPECT_EQ(1, DVQ_BeoBoardOutline::GetCount(&design));
    DVQ_Stackup stackup;
    DVQ_BeoBoardOutline outline;
    stackup.GetFirst(&design);
    EXPECT_TRUE(stackup.GetBeoBoardOutline(&outline));
    // Both objects are new, yet neither counts as modified, so they can be told from what a user
    // has changed.
    EXPECT_FALSE(stackup.IsModified() || outline.IsModified());
    // The net for copper without a net is made only when there is such copper.
    EXPECT_EQ(0, DVQ_BeoNet::GetCount(&design));
    EXPECT_EQ(0, design.GetBottomLayer());
}

TEST_F(Completion, ReplacesTheOutlineThatItMadeByOneThatComesLater)
{
    for (const bool isTakenByHost : {false, true}) {
        // Both rounds share the fixture's design, so the outline of the first round has to go.
        design.Clear();
        design.OnEndLoad();
        DVQ_BeoBoardOutline made, first;
        made.GetFirst(&design);
        if (isTakenByHost) {
            // Lasts to the end of this block, so what is received below no longer counts as the
            // host's.
            const SDBAIF::Authorship host(SDBAIF::Author::Host);
            made.SetThickness(160'000);
        }
        design.Receive({client::Uid<DVQ_BeoBoardOutline>(1)});
        design.OnEndLoad();

        first.GetFirst(&design);
        // Untouched, the made outline gives way to the one received with id 1. With a thickness
        // set by the host it stays the first one.
        EXPECT_EQ((isTakenByHost ? made : design.Get<DVQ_BeoBoardOutline>(1)).GetHandle(), first.GetHandle());
        // The stackup has to belong to whichever outline comes first, so a replacement must take
        // it over.
        EXPECT_EQ(1, first.GetStackupCount());
    }
}

TEST_F(Completion, ReplacesTheOutlineThatItMadeByOneFromAFile)
{
    SCL::cStorageTree tree;
    client::Design saved;
    saved.OnEndLoad();
    DVQ_BeoBoardOutline outline;
    outline.GetFirst(&saved);
    outline.SetName("Board");
    saved.Save(tree.GetRoot(), false);

    design.OnEndLoad();
    // The design already has a made outline when the one from the file arrives. The next OnEndLoad
    // must leave only the latter, so a single name is expected below.
    design.Load(tree.GetRoot());
    design.OnEndLoad();
    EXPECT_EQ(Texts{"Board"}, Names<DVQ_BeoBoardOutline>());
}

// As a walk meets them.
static std::vector<std::string> StackupOf(const DVQ_Database& design)
{
    // Gives each layer as index and short name, such as "2 GND", so a comparison catches wrong
    // numbers and a wrong order alike.
    std::vector<std::string> layers;
    DVQ_Stackup stackup;
    stackup.GetFirst(&design);
    // The handle is both result and position: each call goes on from the layer that it holds, and
    // the empty one starts at the front.
    for (DVQ_BeoLayer layer; stackup.GetNextBeoLayer(&layer);)
        layers.push_back(std::to_string(layer.GetStackupIndex()) + " " + layer.GetShortName());
    return layers;
}

TEST_F(Completion, NumbersAndNamesTheLayersAsTheyCome)
{
    using namespace client;
    using Sent = std::vector<std::pair<int, const char*>>;
    // Each row is a further load into the same design, and the expected texts follow the ids, not
    // the order of sending. In the second row id 4 comes second and gets 2, while ids 2 and 3 swap
    // GND and PWR. The empty row changes nothing. In the fourth, GND is sent for ids 1 and 2: id 1
    // gets it and id 2 keeps PWR. In the last, names move on by one layer and the new id 5 takes
    // PWR.
    const std::pair<Sent, Texts> loads[] = {
        {{{1, "Top"}, {2, "GND"}, {3, "PWR"}}, {"1 Top", "2 GND", "3 PWR"}},
        {{{1, "Top"}, {4, "New"}, {3, "GND"}, {2, "PWR"}}, {"1 Top", "4 PWR", "3 GND", "2 New"}},
        {{}, {"1 Top", "4 PWR", "3 GND", "2 New"}},
        {{{1, "GND"}, {2, "GND"}, {3, "Top"}, {4, "New"}}, {"1 GND", "2 PWR", "3 Top", "4 New"}},
        {{{1, "GND"}, {5, "PWR"}, {2, "Top"}, {3, "New"}, {4, "Bottom"}},
         {"1 GND", "3 Top", "4 New", "5 Bottom", "2 PWR"}},
    };
    for (const auto& [sent, expected] : loads) {
        design.OnStartLoad();
        // Counts the position in the row from 1, apart from the id, and is sent under both numeric
        // keys.
        for (int number = 0; const auto& [id, name] : sent)
            design.Receive({Uid<DVQ_BeoLayer>(id), {Name(name), Long(45, ++number), Long(2092, number)}});
        design.OnEndLoad();
        Texts found;
        // A design also holds layers outside the stackup, which must not get into the comparison.
        for (DVQ_BeoLayer layer; layer.GetNext(&design);)
            if (DVQ_Stackup stackup; layer.GetStackup(&stackup)) {
                found.push_back(std::to_string(layer.GetStackupIndex()) + " " + layer.GetShortName());
                // The full name is the stackup's name, a dot and the short name.
                EXPECT_EQ("DEFAULT_STACKUP." + layer.GetShortName(), layer.GetName());
            }
        EXPECT_EQ(expected, found) << &sent - &loads[0].first;

        SCL::cStorageTree tree;
        design.Save(tree.GetRoot(), false);
        Design loaded;
        loaded.Load(tree.GetRoot());
        // Sorting as text gives the order of the stackup only while the indexes have one digit, as
        // they do here.
        std::ranges::sort(found);
        EXPECT_EQ(found, StackupOf(design));
        // Compared before and after completing the loaded design: the file alone must bring back
        // numbers and order, and OnEndLoad must not change them.
        EXPECT_EQ(found, StackupOf(loaded));
        loaded.OnEndLoad();
        EXPECT_EQ(found, StackupOf(loaded));
    }
}

// Without a name it would be lost in a file.
TEST_F(Completion, NamesALayerAfterTheStackupAloneThatIsSentWithoutAName)
{
    using namespace client;
    design.OnStartLoad();
    design.ReceiveLayer(1, 1);
    design.ReceiveLayer(2, 2);
    design.OnEndLoad();
    // The short name is empty, so only the stackup's name and the dot remain.
    EXPECT_EQ("DEFAULT_STACKUP.", design.Get<DVQ_BeoLayer>(1).GetName());
    EXPECT_EQ("", design.Get<DVQ_BeoLayer>(2).GetName()) << "two can't share it";
    // The first round frees the shared name by renaming its bearer, the second by deleting it.
    // Layer 2 must not inherit it either time.
    for (const bool isDeleted : {false, true}) {
        auto first = design.Get<DVQ_BeoLayer>(1);
        isDeleted ? first.Delete() : void(first.SetName("GND"));
        design.OnEndLoad();
        EXPECT_EQ("", design.Get<DVQ_BeoLayer>(2).GetName()) << "decisions would go to another one";
    }
}

TEST_F(Completion, NamesLayersAsTheirClientDoesAfterAUserHasSwappedNames)
{
    using namespace client;
    // The position in the list, from 1, serves as id and as number, so sending the names in
    // another order renames the layers without moving them.
    const auto send = [&](std::initializer_list<const char*> names) {
        for (int id = 0; const char* name : names)
            design.Receive({Uid<DVQ_BeoLayer>(++id), {Name(name), Long(45, id), Long(2092, id)}});
        design.OnEndLoad();
    };
    send({"A", "B", "C"});
    {
        const SDBAIF::Authorship user(SDBAIF::Author::Host);
        auto b = design.Get<DVQ_BeoLayer>(2), c = design.Get<DVQ_BeoLayer>(3);
        // The detour over D keeps two layers from bearing the same name at any moment.
        b.SetName("D");
        c.SetName("B");
        b.SetName("C");
    }
    // The layers are now called A, C, B, so each name sent is still borne by another layer: B by
    // 3, A by 1 and C by 2. Going through them one by one and refusing taken names would block
    // this ring, yet each layer must get its name.
    send({"B", "A", "C"});
    EXPECT_EQ((Texts{"1 B", "2 A", "3 C"}), StackupOf(design));
}

TEST_F(Completion, GivesALayerItsSentNameOnceAUsersOwnHasLeftIt)
{
    using namespace client;
    for (const bool isRenamed : {false, true}) {
        design.Clear();
        // Everything in here happens under the host's authorship, which ends on return. The user's
        // layer takes the name first, so the layer sent as Notes has to do without it.
        const auto receiveAndRename = [&] {
            const SDBAIF::Authorship user(SDBAIF::Author::Host);
            const auto own = Make<DVQ_BeoLayer>("Notes");
            design.Receive({Uid<DVQ_BeoLayer>(1), {Name("Notes"), Long(45, 1), Long(2038, 19)}});
            design.OnEndLoad();
            EXPECT_NE("Notes", design.Get<DVQ_BeoLayer>(1).GetName());
            if (isRenamed)
                design.Get<DVQ_BeoLayer>(1).SetName("Remarks");
            return own;
        };
        // Frees the name. It isn't sent again afterwards, so completion must still know what the
        // client had sent.
        receiveAndRename().Delete();
        for (int load = 1; load <= 2; ++load) {
            design.OnEndLoad();
            // A name given by the user wins over the sent one, even when that has become free.
            EXPECT_EQ(isRenamed ? "Remarks" : "Notes", design.Get<DVQ_BeoLayer>(1).GetName());
        }
    }
}

TEST_F(Completion, KnowsALayerByItsFullNameWhileAUsersOwnBearsThat)
{
    using namespace client;
    // Makes the stackup that the user's layer is put into below.
    design.OnEndLoad();
    {
        const SDBAIF::Authorship user(SDBAIF::Author::Host);
        DVQ_Stackup stackup;
        stackup.GetFirst(&design);
        auto own = Make<DVQ_BeoLayer>();
        stackup.IncludeBeoLayer(own);
        own.SetName("Top");
    }
    // The first round brings the layer in and the later ones update it. The known name must be the
    // full one each time, although the user's layer holds on to its name.
    for (int load = 1; load <= 3; ++load) {
        design.Receive({Uid<DVQ_BeoLayer>(1), {Name("Top"), Long(45, 1), Long(2092, 1)}});
        design.OnEndLoad();
        EXPECT_EQ("DEFAULT_STACKUP.Top", KnownNameOf(*design.Get<DVQ_BeoLayer>(1).GetHandle())) << load;
    }
}

TEST_F(Completion, LeavesToTheUserWhatTheUserHasPutIntoTheStackup)
{
    Make<DVQ_BeoLayer>("Top").SetReducedLayerType(ELayerType::Signal);
    auto notes = Make<DVQ_BeoLayer>("Notes");
    design.OnEndLoad();
    DVQ_Stackup stackup;
    stackup.GetFirst(&design);
    {
        const SDBAIF::Authorship user(SDBAIF::Author::Host);
        stackup.IncludeBeoLayer(notes);
    }
    // Made after the user has put Notes into the stackup, yet numbered before it: Bottom gets 2
    // and Notes 5.
    Make<DVQ_BeoLayer>("Bottom").SetReducedLayerType(ELayerType::Signal);
    design.OnEndLoad();
    EXPECT_EQ((Texts{"1 Top", "2 Bottom", "5 Notes"}), StackupOf(design));
    // The link to the stackup still counts as modified, so completion has neither replaced nor
    // reset the user's decision.
    EXPECT_TRUE(notes.IsModified(&SchemaIds::DBUID_Stackup_BeoLayer));
}

TEST_F(Completion, NumbersTheLayersIntoTheStackup)
{
    using enum ELayerType;
    // Signal, Dielectric and Split lead into the stackup, Unknown and the value 6 don't. The last
    // name is the one that Mixed would get, so it is already taken.
    for (const auto& [name, type] : {std::pair{"Top", Signal},
                                     {"Mech", Unknown},
                                     {"Core", Dielectric},
                                     {"Mixed", Split},
                                     {"DEFAULT_STACKUP.Mixed", ELayerType(6)}})
        Make<DVQ_BeoLayer>(name).SetReducedLayerType(type);
    // The second load starts from numbers and names that are already given and must come to the
    // same ones.
    for (int load = 1; load <= 2; ++load) {
        design.OnEndLoad();
        Texts found;
        for (DVQ_BeoLayer layer; layer.GetNext(&design);) {
            DVQ_Stackup stackup;
            found.push_back(FormattedString("%d %s%s", layer.GetStackupIndex(), layer.GetName().c_str(),
                                            layer.GetStackup(&stackup) ? "" : " outside"));
        }
        // Top, Core and Mixed get 1 to 3. Mixed keeps its short name because another layer bears
        // the full one. Layers outside are numbered too, but above 3, so they don't get between
        // those of the stackup.
        EXPECT_EQ((Texts{"4 (All layers) outside", "1 DEFAULT_STACKUP.Top", "6 Mech outside", "2 DEFAULT_STACKUP.Core",
                         "3 Mixed", "9 DEFAULT_STACKUP.Mixed outside"}),
                  found);
    }
}

TEST_F(Completion, TakesTheBottomLayerFromTheNumbersWhenNoneIsElectrical)
{
    design.ReceiveLayer(6, 0);
    design.OnEndLoad();
    EXPECT_EQ(7, design.GetBottomLayer());

    design.OnStartLoad();
    // The same layer is sent again with another number, and the bottom layer must follow it from 7
    // to 2.
    design.ReceiveLayer(6, 2);
    design.OnEndLoad();
    EXPECT_EQ(2, design.GetBottomLayer());
}

TEST(BoardOutline, IsUnitedWithTheContours)
{
    const char* const board = "Polygon closed 0,0 100,0 100,100 0,100";
    // Sticks out of the board from x = 100 to 130. The union keeps the 4 corners of the board and
    // gains 4 where the tab leaves it, at y = 40 and 60, which makes 8.
    const char* const tab = "Polygon closed 90,40 130,40 130,60 90,60";
    const struct {
        const char* outline;
        std::vector<const char*> contours;
        // The right edge, the vertices of all figures together and the number of the layer, or 0,
        // 0 and -1 without a shape. Outlines are drawn on layer 1, so 1 means left as drawn and 0
        // means united. A contour inside adds no corner, and one apart adds its own: 4 + 3 = 7. An
        // outline without a shape stays so, and one of segments isn't united even if they close a
        // triangle. A polygon that ends at its start counts as closed.
        int right, corners, layer;
    } cases[] = {
        {board, {}, 100, 4, 1},
        {board, {"", tab}, 130, 8, 0},
        {board, {"Polygon closed 10,10 20,10 20,20"}, 100, 4, 0},
        {board, {"Polygon closed 200,0 300,0 300,50"}, 300, 7, 0},
        {"", {tab}, 0, 0, -1},
        {"Segment 0,0 100,0", {"Segment 0,9 200,9"}, 100, 2, 1},
        {"Polygon 0,0 100,0 100,100 0,100 0,0", {tab}, 130, 8, 0},
        {"Segment 0,0 100,0 Segment 100,0 100,100 Segment 100,100 0,0",
         {"Polygon closed 10,10 20,10 20,20"},
         100,
         6,
         1},
    };
    const SDBAIF::Authorship sent(SDBAIF::Author::Client); // what a user draws stays as it is
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        client::Design design;
        const auto draw = [&](auto object, const char* text) {
            object.Create(&design);
            object.SetGeometry(SDBAIF::Iterator(text).get(), design.GetGeomLayer(1), nullptr);
            return object;
        };
        const auto outline = draw(DVQ_BeoBoardOutline(), row.outline);
        for (const char* contour : row.contours)
            draw(DVQ_BeoContour(), contour);
        design.OnEndLoad();
        // Unites once more, which must not add corners or move the edge.
        design.OnEndLoad();

        SCL::cSharedPtr<sdb::iGeomIter> shape;
        SCL::cSharedPtr<sdb::iGeomLayer> layer;
        int corners = 0;
        // Without a shape this fails, and corners and layer keep their initial values, which the
        // row with the empty outline expects.
        if (outline.GetGeometry(shape.Receive(), layer.Receive()))
            for (const SDBAIF::Figure& figure : SDBAIF::ReadGeometry(*shape))
                corners += int(figure.vertices.size());
        SYS_Box box;
        EXPECT_EQ(row.right, outline.GetExtents(&box) ? box.right : 0);
        EXPECT_EQ(row.corners, corners);
        EXPECT_EQ(row.layer, layer ? layer->GetNumber() : -1);
        // The contours stay in the design after they have been united with the outline.
        EXPECT_EQ(std::ssize(row.contours), DVQ_BeoContour::GetCount(&design));
    }
}
