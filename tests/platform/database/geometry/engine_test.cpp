/*
 * Tests the geometry engine: extents, strokes, paths built step by step, copies and texts. Input
 * is mostly written as text, and results are read back as text, vertices or extents. A path has to
 * begin with StartPath, after which AddArc and AddLineTo go on from its last point.
 */
#include "tests/platform/database/geometry/figures.h"

#include <cmath>
#include <numbers>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

constexpr double pi = std::numbers::pi;
constexpr double limit = 1066800000;

struct GeomEngine : testing::Test {
    iGeomEngine& engine = *GetGeomEngine();
    SCL::cSharedPtr<iInputGeomIter> path;
};

} // namespace

// Half of a positive width is added on each side, a negative one counts as zero. A vertex with
// five numbers ends an arc: its point, the centre and the radius, positive for counterclockwise.
// So 8,6 to -8,6 with radius 10 runs over the top and, with width 2, reaches 11, while radius -10
// runs below and reaches -11.
TEST_F(GeomEngine, MeasuresExactExtents)
{
    const struct {
        const char* figures;
        double left, bottom, right, top;
    } cases[] = {
        {"Segment width=5 0,0 100,50", -2.5, -2.5, 102.5, 52.5},
        {"Segment width=-5 0,0 100,50", 0, 0, 100, 50},
        {"Circle closed width=2 10,20,5", 4, 14, 16, 26},
        {"Rectangle closed filled 0,0 9,0 9,5 0,5", 0, 0, 9, 5},
        // A quarter to the top, then the same ends the long way round.
        {"Polygon 10,0 0,10,0,0,10", 0, 0, 10, 10},
        {"Polygon 10,0 0,10,0,0,-10", -10, -10, 10, 10},
        {"Polygon width=2 8,6 -8,6,0,0,10", -9, 5, 9, 11},
        {"Polygon width=2 8,6 -8,6,0,0,-10", -11, -11, 11, 7},
        {"Polygon closed -6,8,0,0,-10 6,8", -10, -10, 10, 8},
        {"Polygon closed 10,0,0,0,10", -10, -10, 10, 10},
        {"Segment 0,0 1,1 Segment 5,5 6,9", 0, 0, 6, 9},
        // Only what is filled can have holes.
        {"Circle closed filled 0,0,9 Circle closed filled hole 9,0,3", -9, -9, 9, 9},
        {"Circle closed 0,0,9 Circle closed hole 9,0,3", -9, -9, 12, 9},
        {"Segment width=2000000 -1066800000,-1066800000 1066800000,1066800000", -limit - 1e6, -limit - 1e6, limit + 1e6,
         limit + 1e6},
    };
    for (const auto& [figures, left, bottom, right, top] : cases) {
        double a = 0, b = 0, c = 0, d = 0;
        EXPECT_TRUE(engine.GetExtents(Iterator(figures).get(), a, b, c, d));
        EXPECT_EQ((std::vector{left, bottom, right, top}), (std::vector{a, b, c, d})) << figures;
        // Set back so that the encoded shape cannot pass with the values found through the
        // iterator.
        a = b = c = d = 0;
        EXPECT_TRUE(ShapeExtents(EncodeShape(Figures(figures)), a, b, c, d));
        EXPECT_EQ((std::vector{left, bottom, right, top}), (std::vector{a, b, c, d})) << figures;
    }
    // A call that answers false must leave the numbers as they are.
    double unchanged = 7;
    EXPECT_FALSE(engine.GetExtents(Iterator("").get(), unchanged, unchanged, unchanged, unchanged));
    EXPECT_FALSE(ShapeExtents("", unchanged, unchanged, unchanged, unchanged));
    EXPECT_EQ(7, unchanged);
}

TEST_F(GeomEngine, MakesStrokes)
{
    ASSERT_TRUE(engine.CreateStroke(path.Receive(), 1, 2, 3, 4, 5, true, false));
    EXPECT_EQ("Segment width=5 1,2 3,4", Text(*path));
}

TEST_F(GeomEngine, MakesPathsOfArcsAndLines)
{
    ASSERT_TRUE(engine.StartPath(path.Receive(), 100, 0, 9, true, false));
    EXPECT_TRUE(engine.AddArc(path.get(), 0, 0, pi / 2));
    // An arc starts at the last point and takes its radius from the distance to the centre. From
    // 0,100 round 0,200 a sweep of -pi ends at 0,300 with radius -100, since it runs clockwise.
    EXPECT_TRUE(engine.AddArc(path.get(), 0, 200, -pi));
    EXPECT_TRUE(engine.AddLineTo(path.get(), 50, 300));
    EXPECT_EQ("Polygon width=9 100,0 0,100,0,0,100 0,300,0,200,-100 50,300", Text(*path));

    // The flags false, true make a closed and filled figure, where true, false made an open one.
    // The arc without a sweep adds nothing, and the line back to 100,0 is dropped because closing
    // the figure implies it.
    ASSERT_TRUE(engine.StartPath(path.Receive(), 100, 0, 0, false, true));
    EXPECT_TRUE(engine.AddLineTo(path.get(), 100, 100));
    EXPECT_TRUE(engine.AddArc(path.get(), 50, 50, 0));
    EXPECT_TRUE(engine.AddLineTo(path.get(), 0, 100));
    EXPECT_TRUE(engine.AddLineTo(path.get(), 100, 0));
    EXPECT_EQ("Polygon closed filled 100,0 100,100 0,100", Text(*path));

    ASSERT_TRUE(engine.StartPath(path.Receive(), 0.1, 0.2, 0, true, false));
    EXPECT_TRUE(engine.AddArc(path.get(), 0.3, 0.7, 2 * pi));
    double left, bottom, right, top;
    EXPECT_TRUE(engine.GetExtents(path.get(), left, bottom, right, top));
    EXPECT_NEAR(2 * std::hypot(0.2, 0.5), right - left, 1e-9);
}

// Traces name the point where an arc ends, which the sweep reaches only nearly. No speck of a line may come of it.
TEST_F(GeomEngine, EndsAnArcWhereTheLineAfterItWouldBeMereRounding)
{
    ASSERT_TRUE(engine.StartPath(path.Receive(), 866, 500, 9, true, false));
    // The sweep leads from about 30 to about 60 degrees and ends within rounding of 500,866. The
    // line then adds no vertex, but the end of the arc takes its exact coordinates.
    engine.AddArc(path.get(), 0, 0, std::atan2(866, 500) - std::atan2(500, 866));
    engine.AddLineTo(path.get(), 500, 866);
    const Geometry geometry = ReadGeometry(*path);
    ASSERT_EQ(2u, geometry[0].vertices.size());
    EXPECT_EQ(500, geometry[0].vertices[1].x);
    EXPECT_EQ(866, geometry[0].vertices[1].y);
}

// Where the ends of an arc nearly coincide, a tiny sweep and a full turn look alike, so the height
// tells which was drawn: about 0 or 2000 for radius 1000. A sweep of 1e-3 climbs 1 unit, and a
// line on to -1 makes the height 2.
TEST_F(GeomEngine, MakesNoCircleOfATinyArcAndNoSpeckOfACircle)
{
    const struct {
        double sweep;
        double endY; // of a line after the arc
        double height;
    } cases[] = {
        {1e-9, 0, 0},
        {-1e-9, 0, 0},
        {1e-300, 0, 0},
        {1e-3, 0, 1},
        {1e-3, -1, 2},
        {2 * pi, 1, 2000},
        {2 * pi - 1e-9, 0, 2000},
        {-2 * pi, -1, 2000},
        {2 * pi - 1e-3, 1, 2000},
    };
    for (const auto& [sweep, endY, height] : cases) {
        ASSERT_TRUE(engine.StartPath(path.Receive(), 1000, 0, 0, true, false));
        engine.AddArc(path.get(), 0, 0, sweep);
        engine.AddLineTo(path.get(), 1000, endY);
        double left, bottom, right, top;
        ASSERT_TRUE(engine.GetExtents(path.get(), left, bottom, right, top));
        EXPECT_NEAR(height, top - bottom, 0.01) << sweep << " to " << endY;
    }
}

TEST_F(GeomEngine, CopiesAGeometry)
{
    SCL::cSharedPtr<iGeomIter> original = Iterator("Circle closed filled 0,0,9 Circle closed filled hole 0,0,2");
    ASSERT_TRUE(engine.CreateInputIterator(path.Receive(), original.get()));
    const std::string text = Text(*original);
    // Released before reading, so the copy has to stand on its own.
    original = nullptr;
    EXPECT_EQ(text, Text(*path));
}

// Without decimals -0.4 becomes 0 and 9.6 becomes 10, so near coordinates give the same text.
// Without absolute a moved geometry keeps its text. The scale comes before the rounding: 125 *
// 0.001 is 0.125 and reads 0.13.
TEST_F(GeomEngine, TellsEqualGeometriesByTheirText)
{
    const auto text = [&](const char* figures, bool absolute = true, int decimals = 0, double scale = 1) {
        return engine.GeometryToText(Iterator(figures).get(), absolute, decimals, scale);
    };
    EXPECT_EQ(text("Segment width=5 0,-0.4 9,9.6"), text("Segment width=5 0,0 9,10"));
    EXPECT_NE(text("Segment width=5 0,0 9,10"), text("Segment width=6 0,0 9,10"));
    EXPECT_NE(text("Segment 0,0 9,10"), text("Segment 1,1 10,11"));
    EXPECT_EQ(text("Polygon 0,0 9,10,0,10,9", false), text("Polygon 1,1 10,11,1,11,9", false));
    EXPECT_EQ("Circle closed 0.13,-2.5,0.01", text("Circle closed 125,-2500,5", true, 2, 0.001));
    EXPECT_EQ("", text(""));
}

TEST_F(GeomEngine, AnswersFalseWithoutAGeometryOrAPlaceForIt)
{
    const auto circle = Iterator("Circle closed 0,0,9");
    double extent;
    EXPECT_FALSE(engine.GetExtents(nullptr, extent, extent, extent, extent));
    EXPECT_FALSE(engine.CreateInputIterator(path.Receive(), nullptr));
    EXPECT_FALSE(engine.CreateInputIterator(nullptr, circle.get()));
    EXPECT_FALSE(engine.CreateWidthIterator(path.Receive(), nullptr, 0));
    EXPECT_FALSE(engine.CreateStroke(nullptr, 0, 0, 1, 1, 0, true, false));
    // The circle was not begun by StartPath and cannot be continued.
    EXPECT_FALSE(engine.AddLineTo(circle.get(), 1, 1));
    EXPECT_FALSE(engine.AddArc(nullptr, 1, 1, 1));
    EXPECT_FALSE(engine.CreateConvertor(nullptr));
    EXPECT_EQ("", engine.GeometryToText(nullptr, true, 0, 1));
}
