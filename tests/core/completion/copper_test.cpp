/*
 * Builds copper areas from the strips of a two-layer board and compares them as text. Board's
 * Shape, Plane and Pad draw strips of equal height, so x alone decides what touches, merges or is
 * cut. Build runs BuildCopperAreas on the design and then describes each area through TextOf.
 * Several tests build repeatedly, because areas, and the net made for copper without one, have to
 * be recognized from the last time.
 */
#include "core/completion/steps.h"
#include "core/input_geometry.h"
#include "platform/core/event_source.h"
#include "platform/core/storage_tree.h"
#include "platform/database/author.h"
#include "platform/database/geometry/figure.h"
#include "schema/board/BeoConductiveShape.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPadInstance.h"
#include "schema/board/BeoPlaneData.h"
#include "schema/general/Area.h"
#include "tests/schema/client.h"

#include <cmath>
#include <utility>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

// A strip from y = 0 to 10, in the units of the database.
struct Strip {
    int left, right;
};

class Board : public client::Design {
public:
    Board()
    {
        // Id and number are the same, so one argument can choose both the layer object and the
        // geometry layer in the helpers below.
        for (const int number : {1, 2}) {
            ReceiveLayer(number, number);
            Get<DVQ_BeoLayer>(number).SetName("L" + std::to_string(number));
        }
    }

    // As a client sends it.
    DVQ_BeoNet Net(const char* name)
    {
        // Stays empty for a null name, which is how the tests get copper without a net.
        DVQ_BeoNet net;
        if (name && !net.GetByName(this, name)) {
            // The id comes from the number of nets, so it is unique only as long as no net is
            // deleted before another one is sent. The handle has to be looked up again afterwards.
            Receive({client::Uid<DVQ_BeoNet>(DVQ_BeoNet::GetCount(this) + 100), {client::Name(name)}});
            net.GetByName(this, name);
        }
        return net;
    }

    DVQ_BeoConductiveShape Shape(const char* net, int layer, Strip strip)
    {
        auto shape = Make<DVQ_BeoConductiveShape>(layer, strip);
        Net(net).IncludeBeoConductiveShape(shape);
        Get<DVQ_BeoLayer>(layer).IncludeBeoConductiveShape(shape);
        return shape;
    }
    void Plane(const char* net, int layer, Strip strip)
    {
        auto plane = Make<DVQ_BeoPlaneData>(layer, strip);
        Net(net).IncludeBeoPlaneData(plane);
        Get<DVQ_BeoLayer>(layer).IncludeBeoPlaneData(plane);
    }
    // A pad is tied to its layer by its geometry alone; it gets neither a net nor a layer object.
    void Pad(int layer, Strip strip, const DBUID* key = &DBUID_Antipad) { Make<DVQ_BeoPadInstance>(layer, strip, key); }

    // Builds the areas, and tells of each its net, its layer and from where to where its figures reach.
    std::string Build()
    {
        {
            // Covers only the build, so the edits of a test don't count as the library's.
            const Authorship library(Author::Library);
            sdb::BuildCopperAreas(*this);
        }
        std::string text;
        for (DVQ_Area area; area.GetNext(this);)
            text += (text.empty() ? "" : ", ") + TextOf(area);
        return text;
    }

private:
    template <class T> T Make(int layer, Strip strip, const DBUID* key = nullptr)
    {
        // The input counts ten to a unit of the database: strip 5-20 is drawn from 50 to 200 and
        // read back by TextOf as 5-20.
        const DVQ_Geometry geometry =
            DVQ_Geometry().SetFilled().Add(DVQ_Polyline::Box({10 * strip.left, 0}, {10 * strip.right, 100}));
        DVQ_InputGeomIter shape(&geometry);
        T object;
        object.Create(this);
        object.SetGeometry(&shape, GetGeomLayer(layer), key);
        return object;
    }

    std::string TextOf(const DVQ_Area& area) const
    {
        // Handles that stay empty give empty names, so an area with a net but no layer reads as
        // "Host " with the blank at its end.
        DVQ_BeoNet net;
        DVQ_BeoLayer layer;
        area.GetBeoNet(&net);
        area.GetBeoLayer(&layer);
        std::string text = net.GetName() + " " + layer.GetName();

        SCL::cSharedPtr<iGeomIter> shape;
        SCL::cSharedPtr<iGeomLayer> place;
        // An area can exist without a shape, and its text then ends after the layer.
        if (!area.GetGeometry(shape.Receive(), place.Receive()))
            return text;
        EXPECT_EQ(GetGeomLayer(layer.GetID()), place.get());
        std::vector<std::pair<long, long>> reaches;
        for (const Figure& figure : ReadGeometry(*shape)) {
            // Compares by x but yields whole vertices, hence the .x below.
            const auto [left, right] = std::ranges::minmax(figure.vertices, {}, &Vertex::x);
            reaches.emplace_back(std::lround(left.x), std::lround(right.x));
        }
        // Makes the text independent of the order in which the figures come.
        std::ranges::sort(reaches);
        for (const auto& [left, right] : reaches)
            text += " " + std::to_string(left) + "-" + std::to_string(right);
        return text;
    }
};

} // namespace

TEST(CopperAreas, AreThePiecesOfEachNetOnEachLayer)
{
    Board board;
    EXPECT_EQ("", board.Build());
    // An empty board must not get the net for copper without one.
    EXPECT_EQ(0, DVQ_BeoNet::GetCount(&board));

    board.Net("A");
    board.Plane("C", 1, {0, 100});
    board.Shape("B", 2, {0, 10});
    board.Shape("A", 1, {0, 10});
    board.Shape("B", 1, {5, 20});
    board.Shape("A", 1, {5, 20});
    board.Shape("A", 1, {50, 60});
    board.Plane("A", 1, {15, 30});
    board.Shape("A", 0, {30, 50});                  // on no layer
    board.Shape("A", 1, {30, 50}).RemoveGeometry(); // of no shape
    board.Shape("A", 2, {7, 7});                    // of no size
    // The strips 0-10, 5-20 and the plane 15-30 of A overlap and become one area 0-30, while 50-60
    // lies apart and makes a second. Those of B and C on the same layer overlap them too but stay
    // separate, since only copper of one net is united. The last three strips leave no trace.
    EXPECT_EQ("B L2 0-10, B L1 5-20, A L1 0-30, A L1 50-60, C L1 0-100", board.Build());
    EXPECT_EQ(3, DVQ_BeoNet::GetCount(&board));
}

TEST(CopperAreas, LackTheAntipadsOfTheirLayer)
{
    const struct {
        int layer;
        Strip pad;
        // Only figures under the antipad's key cut. The last row draws the strip of the second one
        // under another key, and the plane stays whole.
        const DBUID* key;
        // A pad from -5 to 105 covers the whole plane: the area remains, but without a shape. A
        // pad beside the plane or on the other layer changes nothing.
        const char* areas;
    } cases[] = {
        {1, {90, 120}, &DVQ_Database::DBUID_Antipad, "A L1 0-90"},
        {1, {40, 60}, &DVQ_Database::DBUID_Antipad, "A L1 0-40 60-100"}, // still one area
        {1, {-5, 105}, &DVQ_Database::DBUID_Antipad, "A L1"},
        {1, {110, 120}, &DVQ_Database::DBUID_Antipad, "A L1 0-100"},
        {2, {40, 60}, &DVQ_Database::DBUID_Antipad, "A L1 0-100"},
        {1, {40, 60}, &SchemaIds::DBUID_BeoPin, "A L1 0-100"},
    };
    for (const auto& [layer, pad, key, areas] : cases) {
        Board board;
        board.Plane("A", 1, {0, 100});
        board.Pad(layer, pad, key);
        EXPECT_EQ(areas, board.Build());
    }
}

TEST(CopperAreas, StayUncutWithoutAGeometryLayerOrTheKey)
{
    Board board;
    board.Plane("A", 1, {0, 100});
    board.Pad(1, {40, 60});

    // With an id of -1 the key can't be found. It is static and shared with the other tests, so it
    // is restored right after the build.
    const int id = std::exchange(DVQ_Database::DBUID_Antipad.id, -1);
    EXPECT_EQ("A L1 0-100", board.Build());
    DVQ_Database::DBUID_Antipad.id = id;

    // Now the key is known again, but the layer has no geometry layer whose antipads could be
    // taken.
    board.Get<DVQ_BeoLayer>(1).SetID(-1);
    EXPECT_EQ("A L1 0-100", board.Build());
}

TEST(CopperAreas, ReplaceOnlyTheUnnamedOnesOfTheLastTime)
{
    Board board;
    DVQ_BeoConductiveShape first = board.Shape("A", 1, {0, 10});
    board.Shape("B", 1, {20, 30});
    board.Shape("C", 1, {40, 50});
    board.Build();

    DVQ_Area area;
    board.Net("B").GetNextArea(&area);
    // The name is what protects this area from the next build.
    area.SetName("kept");
    // The handle is also the position of the walk, so it must be emptied before the areas of
    // another net are walked.
    area.Invalidate();
    board.Net("C").GetNextArea(&area);
    area.Delete();
    area.Create(&board); // the host's own, perhaps where the deleted one was
    board.Net("Host").IncludeArea(area);
    // Without its only strip A must lose its area in the next build.
    first.Delete();
    // B appears twice, once as the named area that was kept and once as a newly built one. The
    // host's area has neither layer nor shape and stays as well. The second round shows that
    // nothing piles up.
    for (int round = 0; round < 2; ++round)
        EXPECT_EQ("B L1 20-30, Host , B L1 20-30, C L1 40-50", board.Build());
}

TEST(CopperAreas, StayWhileTheyWouldBecomeTheSame)
{
    Board board;
    board.Shape("A", 1, {0, 10});
    DVQ_BeoConductiveShape second = board.Shape("A", 1, {20, 30});
    // Remembers the areas before a build and checks the handles after it. An area that was deleted
    // and made anew would look the same as text, but its old handle would be invalid.
    const auto doStay = [&] {
        std::vector<DVQ_Area> areas;
        for (DVQ_Area area; area.GetNext(&board);)
            areas.push_back(area);
        board.Build();
        return std::ranges::all_of(areas, &DVQ_Area::IsValid);
    };
    board.Build();
    EXPECT_TRUE(doStay());
    // Brings an area for another net, which must not disturb those that exist.
    board.Shape("B", 1, {0, 10});
    board.Pad(1, {40, 50}); // near none of them
    EXPECT_TRUE(doStay());

    // Each change affects an area in its own way: through a pad that cuts it, the geometry layer,
    // the net of a strip, or the shape of a strip.
    const std::function<void()> changes[] = {
        [&] {
            board.Pad(1, {5, 6});
        },
        [&] { board.Get<DVQ_BeoLayer>(1).SetID(3); },
        [&] { board.Net("B").IncludeBeoConductiveShape(second); },
        [&] { second.RemoveGeometry(); },
    };
    for (const auto& change : changes) {
        change();
        EXPECT_FALSE(doStay());
        // The areas were replaced just before and nothing has changed since, so they must stay
        // again.
        EXPECT_TRUE(doStay());
    }
}

TEST(CopperAreas, WithoutANetGetOneWithAFreeName)
{
    // The plain name is tried first, then numbers from 1. A taken UnconCondShps_1 doesn't matter
    // while the plain one is free, and with both taken it becomes UnconCondShps_2.
    const std::pair<std::vector<const char*>, std::string> cases[] = {
        {{}, "UnconCondShps"},
        {{"UnconCondShps_1"}, "UnconCondShps"},
        {{"UnconCondShps", "UnconCondShps_1"}, "UnconCondShps_2"},
    };
    for (const auto& [taken, name] : cases) {
        Board board;
        for (const char* net : taken)
            board.Net(net);
        const DVQ_BeoConductiveShape shape = board.Shape(nullptr, 1, {0, 10});
        board.Plane(nullptr, 2, {0, 20});
        const std::string areas = name + " L1 0-10, " + name + " L2 0-20";
        EXPECT_EQ(areas, board.Build());
        EXPECT_EQ(1, board.Net(name.c_str()).IsUnconnected());
        DVQ_BeoNet net;
        // Only the areas get the made net; the strip itself stays without one.
        EXPECT_FALSE(shape.GetBeoNet(&net));

        // It is used again, also when a name before its own has become free.
        for (const char* other : taken)
            board.Net(other).Delete();
        EXPECT_EQ(areas, board.Build());
        EXPECT_EQ(1, DVQ_BeoNet::GetCount(&board));
    }
}

TEST(CopperAreas, FindTheirNetAgainWhenAHostHasRenamedIt)
{
    Board board;
    board.Shape(nullptr, 0, {0, 10}); // makes no area, but the net
    EXPECT_EQ("", board.Build());
    DVQ_BeoNet net;
    ASSERT_TRUE(net.GetByName(&board, "UnconCondShps"));

    // From here on the name can't lead to the net any more, so the build must recognize it by
    // something else.
    net.SetName("Shields");
    board.Shape(nullptr, 1, {0, 10});
    EXPECT_EQ("Shields L1 0-10", board.Build());

    net.Delete();
    // Once deleted, the net isn't made again, so the strip on L1 gets no area although it is still
    // there.
    EXPECT_EQ("", board.Build());
    EXPECT_FALSE(net.GetFirst(&board));
}

TEST(CopperAreas, AreNotSavedButTheirNetIsKnownAfterALoad)
{
    SCL::cStorageTree tree;
    Board saved;
    // Takes the plain name, so the made net becomes UnconCondShps_1 and can't be confused with
    // this one after the load.
    saved.Net("UnconCondShps");
    saved.Shape(nullptr, 1, {0, 10}).SetName("S");
    saved.Build();
    saved.Build();
    saved.Save(tree.GetRoot(), false);

    Board loaded;
    loaded.Load(tree.GetRoot());
    EXPECT_EQ(0, DVQ_Area::GetCount(&loaded));
    // The loaded net is used again. If it weren't recognized, the build would go on to
    // UnconCondShps_2 and there would be three nets.
    EXPECT_EQ("UnconCondShps_1 L1 0-10", loaded.Build());
    EXPECT_EQ(2, DVQ_BeoNet::GetCount(&loaded));
}

TEST(CopperAreas, AreNotMadeOfWhatAListenerDeletesMeanwhile)
{
    Board board;
    board.Shape("A", 1, {0, 10});
    board.Shape("A", 2, {0, 10});
    board.Shape("B", 1, {20, 30});
    struct Listener {
        std::vector<sdb::cHandle> doomed;
        // Holds the address of its listener, so the listener is built in place and must not be
        // copied or moved.
        SCL::cEventHook<Listener> hook{this, &Listener::OnEvent};

        void OnEvent(int, void*)
        {
            // Empties the list before it deletes anything, so further events, even ones caused by
            // these deletions, find nothing left to do.
            for (const sdb::cHandle& object : std::exchange(doomed, {}))
                object.GetHandle()->Delete();
        }
    } listener{{board.Get<DVQ_BeoLayer>(2), board.Net("B"), board.Shape("C", 1, {40, 50})}};
    // Fires on changes of areas, so the deletions come in the middle of the build. They take a
    // layer, a net and a strip from copper still to be turned into areas, and only A on L1 is
    // left.
    board.GetObject()->ChangesOf(&SchemaIds::DBUID_Area)->AddListener(&listener.hook);
    EXPECT_EQ("A L1 0-10", board.Build());
}
