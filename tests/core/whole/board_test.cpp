/*
 * Sends the updates of SmallBoard to a design and compares what its schema objects then tell with
 * expected texts. The fixture loads the board once for each test, Each turns all objects of a type
 * into texts, and ExtentsOf, SquareMillimetres and LayerOf put geometry and layers into these. The
 * first tests look at the parts of the loaded board; the last two load again, in full or in part,
 * and compare snapshots, which must not differ.
 */
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/ElecNetDiffPair.h"
#include "schema/analysis/OriginalPath.h"
#include "schema/analysis/Path.h"
#include "schema/board/BeoBoardOutline.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoContour.h"
#include "schema/board/BeoHole.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoMountingHole.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPadInstance.h"
#include "schema/board/BeoPin.h"
#include "schema/general/Area.h"
#include "schema/models/CompGeometryGroup.h"
#include "schema/models/CompPlacementOutline.h"
#include "tests/core/whole/small_board.h"
#include "tests/core/whole/snapshot.h"
#include "tests/platform/database/geometry/figures.h"

#include <cmath>

using namespace qor_ns;

namespace {

// Coordinates and lengths come in units of which 100,000 make a millimetre, so the expected texts
// below can be in millimetres.
constexpr double mm = 100'000;

template <class T> std::string ExtentsOf(const T& object)
{
    SYS_Box box;
    object.GetExtents(&box);
    return FormattedString("%g,%g to %g,%g", box.left / mm, box.bottom / mm, box.right / mm, box.top / mm);
}

// The shape has no arcs.
template <class T> double SquareMillimetres(const T& object)
{
    SCL::cSharedPtr<sdb::iGeomIter> shape;
    if (!object.GetGeometry(shape.Receive()))
        return 0;
    double sum = 0;
    for (const SDBAIF::Figure& figure : SDBAIF::ReadGeometry(*shape)) {
        // Twice the area, from the cross products of neighbouring vertices, starting with the last
        // one to close the figure. A square of 2 x 2 gives 4 + 4 = 8 and so 4. The sign depends on
        // the direction of the vertices, hence the abs; holes count against the rest. A figure
        // needs a vertex, as back() is taken.
        double twice = 0;
        SDBAIF::Vertex from = figure.vertices.back();
        for (const SDBAIF::Vertex& to : figure.vertices) {
            twice += from.x * to.y - to.x * from.y;
            from = to;
        }
        sum += (figure.hole ? -0.5 : 0.5) * std::abs(twice);
    }
    // Divided twice, as an area has the unit squared.
    return sum / mm / mm;
}

// The short name lacks the stackup: Top, where GetName gives DEFAULT_STACKUP.Top.
template <class T> std::string LayerOf(const T& object)
{
    DVQ_BeoLayer layer;
    object.GetBeoLayer(&layer);
    return layer.GetShortName();
}

class WholeBoard : public testing::Test {
protected:
    using Texts = std::vector<std::string>;

    WholeBoard() { Receive(); }

    // Runs one whole load. It may be called again on the same design, as the test of sending again
    // does.
    void Receive()
    {
        design.OnStartLoad();
        for (const client::Update& update : SmallBoard())
            design.Receive(update);
        EXPECT_EQ(0, design.OnEndLoad());
    }
    template <class T, class Tell> Texts Each(Tell tell) const
    {
        Texts told;
        // The object is its own cursor: empty at first, then moved on by each GetNext until there
        // is none left.
        for (T object; object.GetNext(&design);)
            told.push_back(tell(object));
        return told;
    }

    client::Design design;
};

} // namespace

TEST_F(WholeBoard, HasItsStackupAndOutline)
{
    EXPECT_EQ((Texts{"4 (All layers)", "1 DEFAULT_STACKUP.Top", "2 DEFAULT_STACKUP.Core", "3 DEFAULT_STACKUP.Bottom",
                     "8 Mask", "9 Silk", "10 Bodies"}),
              Each<DVQ_BeoLayer>(
                  [](const auto& layer) { return std::to_string(layer.GetStackupIndex()) + " " + layer.GetName(); }));

    const auto outline = design.Get<DVQ_BeoBoardOutline>(1);
    EXPECT_EQ(1, outline.GetStackupCount());
    EXPECT_EQ("0,0 to 44,20", ExtentsOf(outline));
    // The board of 40 x 20 mm and its tab of 4 x 4 mm make 816, and the tab takes the extents to
    // 44.
    EXPECT_DOUBLE_EQ(40 * 20 + 4 * 4, SquareMillimetres(outline));
    EXPECT_EQ(2, DVQ_BeoContour::GetCount(&design));
    EXPECT_EQ("MH3@300000:1600000:GND", design.Get<DVQ_BeoMountingHole>(1).GetName());
    EXPECT_EQ(5 * mm, design.Get<DVQ_BeoHole>(1).GetDrillSize());
}

TEST_F(WholeBoard, HasItsPlacedComponentsWithPinsAndPads)
{
    EXPECT_EQ((Texts{"U1 IC 'DRV100' 0 on Top", "J1 Connector '' 0 on Bottom", "R1 Unknown '' 4700 on Top"}),
              Each<DVQ_BeoComponent>([](const auto& component) {
                  return FormattedString("%s %s '%s' %g on %s", component.GetName().c_str(),
                                         EComponentTypeStrings[int(component.GetReportedType())],
                                         component.GetPartName().c_str(), component.GetSeriesValue(),
                                         LayerOf(component).c_str());
              }));
    EXPECT_EQ(Texts{"9,8 to 11,12"}, Each<DVQ_CompPlacementOutline>(ExtentsOf<DVQ_CompPlacementOutline>));
    EXPECT_EQ(Texts{"Bodies 9,8 to 11,13"},
              Each<DVQ_CompGeometryGroup>([](const auto& group) { return group.GetName() + " " + ExtentsOf(group); }));

    // The pads on the silk screen are gone.
    EXPECT_EQ((Texts{"U1.1 2 SMD", "U1.2 2 SMD", "U1.3 2 SMD", "U1.4 2 SMD", "J1.1 4", "J1.2 4", "R1.1 2 SMD"}),
              Each<DVQ_BeoPin>([](const auto& pin) {
                  return pin.GetName() + " " + std::to_string(pin.GetBeoPadInstanceCount()) +
                         (pin.IsSmdPin() ? " SMD" : "");
              }));
    // Five SMD pins have 2 instances each and the two pins of J1 have 4, which makes 18. The last
    // 2 are in no pin's count above.
    EXPECT_EQ(5 * 2 + 2 * 4 + 2, DVQ_BeoPadInstance::GetCount(&design));
}

TEST_F(WholeBoard, HasItsNetsWithPathsAndCopper)
{
    // A quarter turn of 1 mm radius takes 16 pieces, whose chords are 1.570 mm long together.
    EXPECT_EQ((Texts{"D+: 2 pins, 1 from-tos, 2 steps, 17 paths, 11.570 mm",
                     "D-: 2 pins, 0 from-tos, 1 steps, 1 paths, 20.000 mm",
                     "GND: 2 pins, 0 from-tos, 1 steps, 1 paths, 1.000 mm",
                     "Unconnected pins: 1 pins, 0 from-tos, 0 steps, 0 paths, 0.000 mm",
                     "UnconCondShps: 0 pins, 0 from-tos, 0 steps, 0 paths, 0.000 mm"}),
              Each<DVQ_BeoNet>([](const DVQ_BeoNet& net) {
                  // The sum of straight distances between path ends. For D+ that is 10 mm in one
                  // path and 1.570 mm in the 16 of the turn.
                  double length = 0;
                  for (DVQ_Path path; net.GetNextPath(&path);) {
                      length += std::hypot(path.GetEnd(1).x - path.GetEnd(0).x, path.GetEnd(1).y - path.GetEnd(0).y);
                      EXPECT_EQ(0.2 * mm, path.GetWidth());
                      EXPECT_EQ("Top", LayerOf(path));
                      EXPECT_EQ(net.GetName() == "GND", path.IsTieLeg());
                  }
                  return FormattedString("%s: %d pins, %d from-tos, %d steps, %d paths, %.3f mm", net.GetName().c_str(),
                                         int(net.GetBeoPinCount()), int(net.GetBeoFromToCount()),
                                         int(net.GetOriginalPathCount()), int(net.GetPathCount()), length / mm);
              }));

    // The plane has 38 x 18 mm and 3 x 2 mm in the tab. J1 clears 2 x 2 mm twice, and R2 nothing.
    Texts areas = Each<DVQ_Area>([](const DVQ_Area& area) {
        DVQ_BeoNet net;
        area.GetBeoNet(&net);
        return FormattedString("%s %s %s: %g", net.GetName().c_str(), LayerOf(area).c_str(), ExtentsOf(area).c_str(),
                               SquareMillimetres(area));
    });
    // Sorted, so that the order in which areas are found doesn't matter. For the plane, 684 + 6 -
    // 8 makes 682.
    std::ranges::sort(areas);
    EXPECT_EQ((Texts{"GND Bottom 1,1 to 42,19: 682", "GND Top 13,3 to 15,5: 4", "GND Top 23,3 to 24,4: 1",
                     "UnconCondShps Top 30,2 to 33,3: 3"}),
              areas);
}

TEST_F(WholeBoard, HasItsElectricalNetsAndTheirPair)
{
    EXPECT_EQ(Texts{"USB: USB_P D+ USB_N D-"}, Each<DVQ_ElecNetDiffPair>([](const auto& pair) {
                  std::string text = pair.GetName() + ":";
                  for (DVQ_ElecNet electrical; pair.GetNextNet(&electrical);) {
                      text += " " + electrical.GetName();
                      for (DVQ_BeoNet net; electrical.GetNextBeoNet(&net);)
                          text += " " + net.GetName();
                  }
                  return text;
              }));
    // Both are in the pair above, so there is no electrical net besides.
    EXPECT_EQ(2, DVQ_ElecNet::GetCount(&design));
}

TEST_F(WholeBoard, StaysTheSameWhenItIsCompletedOrSentAgain)
{
    const Snapshot first = SnapshotOf(design);
    // Ends a load a second time with nothing new received.
    design.OnEndLoad();
    EXPECT_EQ("", Differences(first, SnapshotOf(design)));
    for (int again = 0; again < 2; ++again) {
        Receive();
        EXPECT_EQ("", Differences(first, SnapshotOf(design)));
    }
}

TEST_F(WholeBoard, StaysTheSameAfterALoadThatBringsOnlySomeOfItsLayers)
{
    const Snapshot first = SnapshotOf(design);
    const std::vector<client::Update> board = SmallBoard();
    // Places in the list of updates from SmallBoard, which must keep its order for them to hold.
    const int top = 0, bodies = 5;
    for (const std::vector<int>& sent : {std::vector<int>{}, {top}, {bodies}}) {
        // The design isn't reset between rounds: each starts from what the one before has left,
        // and is held against the first snapshot.
        design.OnStartLoad();
        for (const int layer : sent)
            design.Receive(board[layer]);
        design.OnEndLoad();
        EXPECT_EQ("", Differences(first, SnapshotOf(design))) << testing::PrintToString(sent);
    }
}
