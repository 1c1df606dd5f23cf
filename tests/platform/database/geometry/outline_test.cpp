/*
 * Tests the outline that CreateWidthIterator makes of figures with a width. Simple figures are
 * compared with an exact text. For fixed and random harder ones, ExpectWhatThePenDraws measures
 * with Cover, once round the original figures and once round the outline. Two further tests watch
 * the number of vertices and coordinates at the limit.
 */
#include "platform/database/geometry/extents.h"
#include "tests/platform/database/geometry/cover.h"
#include "tests/platform/database/geometry/figures.h"

#include <cmath>
#include <random>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

Geometry OutlineOf(const Geometry& geometry, double extraWidth = 0)
{
    SCL::cSharedPtr<iGeomIter> iterator;
    HandOut(geometry, iterator.Receive());
    SCL::cSharedPtr<iInputGeomIter> outline;
    EXPECT_TRUE(GetGeomEngine()->CreateWidthIterator(outline.Receive(), iterator.get(), extraWidth));
    return ReadGeometry(*outline);
}

// The border of the outline lies where the pen ends, and the copper on the right side of it. Straight edges may leave
// arcs by 1 µm, but only outwards.
void ExpectWhatThePenDraws(const Geometry& geometry)
{
    SCOPED_TRACE(TextOf(geometry));
    const double rounding = 2, tolerance = 100 + rounding;
    const Geometry outline = OutlineOf(geometry);
    // expected sees the original lines with their width, covered sees the outline, which has no
    // width of its own.
    const Cover expected(geometry), covered(outline);
    Extents box;
    for (const Figure& figure : outline) {
        EXPECT_TRUE(figure.type == EGeomType::Polygon && figure.closed && figure.filled && figure.width == 0);
        box.Add(figure);
        // A figure that keeps arcs has to fit within rounding, one of straight edges alone may lie
        // up to 100 further out.
        const bool exact = std::ranges::any_of(figure.vertices, &Vertex::arc);
        const std::vector<Vertex> corners = Straighten(figure, 1).vertices;
        // Straightened arcs yield many corners, so one in ten will do there. The middle of an edge
        // is measured too, since corners alone would miss an edge that cuts across.
        for (std::size_t i = 0; i < corners.size(); i += exact ? 10 : 1)
            for (const double way : {0.0, 0.5}) {
                const Vertex &from = corners[i], &to = corners[(i + 1) % corners.size()];
                const double distance = expected.Distance({std::lerp(from.x, to.x, way), std::lerp(from.y, to.y, way)});
                ASSERT_GE(distance, -rounding) << from.x << ',' << from.y;
                ASSERT_LE(distance, exact ? rounding : tolerance) << from.x << ',' << from.y;
            }
    }
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    // Reaches a tenth of the box beyond each side, so that points outside are tried as well.
    std::uniform_real_distribution<> way(-0.1, 1.1);
    for (int i = 0; i < 200; ++i) {
        const SYS_DoublePoint point = {std::lerp(box.left, box.right, way(random)),
                                       std::lerp(box.bottom, box.top, way(random))};
        const double distance = expected.Distance(point);
        // Between -2 and 102 the border may pass on either side of the point, so just points clear
        // of that band are judged.
        const bool clear = distance < -rounding || distance > tolerance;
        ASSERT_TRUE(!clear || (distance < 0) == (covered.Distance(point) < 0)) << point.x << ',' << point.y;
    }
}

} // namespace

// The border lies half a width to each side. Segment 0,0 100,0 with width 20 gives edges at 10 and
// -10, joined by half circles round its ends. A circle of radius 9 with width 6 gives 12 outside
// and, when not filled, a hole of 6. On the bend of radius 100 the inner edge has 95 and runs back
// clockwise, hence -95.
TEST(WidthIterator, KeepsTheArcsOfSimpleFigures)
{
    const std::pair<const char*, const char*> cases[] = {
        {"Segment width=20 0,0 100,0", "Polygon closed filled 0,10 0,-10,0,0,10 100,-10 100,10,100,0,10"},
        {"Segment width=10 30,40 0,0", "Polygon closed filled 34,37 26,43,30,40,5 -4,3 4,-3,0,0,5"},
        {"Segment width=6 5,5 5,5", "Polygon closed filled 8,5,5,5,3 2,5,5,5,3"},
        {"Polygon width=6 5,5", "Polygon closed filled 8,5,5,5,3 2,5,5,5,3"},
        {"Circle closed filled width=6 0,0,9", "Polygon closed filled 12,0,0,0,12 -12,0,0,0,12"},
        {"Circle closed width=6 0,0,9", "Polygon closed filled 12,0,0,0,12 -12,0,0,0,12 "
                                        "Polygon closed filled hole 6,0,0,0,6 -6,0,0,0,6"},
        {"Rectangle closed filled width=4 0,0 9,0 9,5 0,5",
         "Polygon closed filled -2,0 0,-2,0,0,2 9,-2 11,0,9,0,2 11,5 9,7,9,5,2 0,7 -2,5,0,5,2"},
        {"Polygon width=10 100,0 0,100,0,0,100",
         "Polygon closed filled 95,0,0,0,-95 105,0,100,0,5 0,105,0,0,105 0,95,0,100,5"},
        // A figure that is forced filled has a negative width, and stays as it is.
        {"Circle closed filled width=-6 0,0,9", "Circle closed filled width=-6 0,0,9"},
        {"Rectangle closed filled 0,0 9,0 9,5 0,5", "Rectangle closed filled 0,0 9,0 9,5 0,5"},
    };
    for (const auto& [figure, outline] : cases)
        EXPECT_EQ(outline, std::string(TextOf(OutlineOf(Figures(figure))))) << figure;
    // With extra width a negative width counts as zero: 5 + 8 / 2 gives the radius 9.
    EXPECT_EQ("Polygon closed filled 9,0,0,0,9 -9,0,0,0,9",
              TextOf(OutlineOf(Figures("Circle closed filled width=-6 0,0,5"), 8)));
}

// Several of these figures overlap themselves. The ends of the fourth lie hypot(10000, 99499),
// about 100000, apart, which is less than its width of 200000. The fifth has half a width of
// 450000 on a bend of radius 300000, so no arc is left for its inner edge.
TEST(WidthIterator, CoversWhatARoundPenDraws)
{
    const char* const figures[] = {
        "Segment width=300000 -1000,2000 700000,-350000",
        "Polygon width=200000 500000,0 -400000,300000,0,0,500000",
        "Polygon width=200000 500000,0 -400000,300000,0,0,-500000",
        "Polygon width=200000 500000,0 490000,-99499,0,0,500000", // its ends meet
        "Polygon width=900000 300000,0 0,300000,0,0,300000",      // wider than its bend
        "Polygon width=100000 0,0 500000,0 500000,500000 200000,100000",
        "Polygon closed width=100000 0,0 500000,0 500000,500000",
        "Rectangle closed width=100000 0,0 500000,0 500000,400000 0,400000",
        "Polygon closed filled width=100000 0,0 0,500000 250000,100000 500000,500000 500000,0",
        "Polygon closed filled width=100000 0,0 500000,0 500000,500000 0,500000,250000,500000,-250000",
        "Polygon closed filled width=100000 0,0,0,150000,150000 500000,0 500000,300000,500000,150000,150000 0,300000",
        "Polygon closed filled width=100000 0,0 500000,0 0,500000,500000,500000,-500000",
        "Circle closed filled width=100000 0,0,500000 Circle closed filled hole width=100000 100000,0,200000",
        ("Rectangle closed filled width=80000 0,0 900000,0 900000,700000 0,700000 "
         "Rectangle closed filled hole width=80000 200000,200000 500000,200000 500000,500000 200000,500000"),
        "Polygon closed width=2000 9000,0,0,0,-9000",                                // one full circle
        "Polygon closed filled width=200 1004,-1000 1000,0 1000,0.1,0,0,1000 0,500", // an arc of next to nothing
        // A spike, and a clearance at the end of a cut.
        ("Polygon closed filled width=4000 0,0 50000,0 90000,-7000 50000,0 50000,50000 0,50000 0,25000 15000,25000 "
         "15000,25000,25000,25000,-10000 0,25000"),
        // A notch that is narrower than the pen, and a line that runs round a part the other way.
        "Polygon closed filled width=9000 0,0 50000,0 50000,50000 27000,50000 23000,50000,25000,50000,-2000 0,50000",
        "Polygon closed filled width=2000 0,0 90000,60000 90000,0 0,40000",
        "Polygon closed filled width=4303 0,0 -54,439 -322,2007,-972,1089,1125 106,1499 588,671 240,188 746,481",
        "Polygon closed filled width=7783 720,440 203,991 404,27 188,263 270,800 541,-267,939,402,778",
    };
    for (const char* text : figures)
        ExpectWhatThePenDraws(Figures(text));
}

// From corners that lie far apart to such that the pen covers many at once.
TEST(WidthIterator, CoversWhatARoundPenDrawsAlongAnyLine)
{
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    const auto upTo = [&random](int last) { return double(random() % (last + 1)); };
    // The run number picks the kind: run % 3 gives open, closed and filled figures, run % 2 short
    // or long steps, and each fifth run may have up to 72 sides instead of 10. The loop ends after
    // a failure.
    for (int run = 0; run < 60 && !HasFailure(); ++run) {
        Figure figure = {.closed = run % 3 > 0, .filled = run % 3 > 1, .width = 200 + upTo(8000), .vertices = {{}}};
        const int step = run % 2 ? 20000 : 1000;
        for (int sides = 2 + int(upTo(run % 5 ? 8 : 70)); sides > 0; --sides) {
            const Vertex from = figure.vertices.back();
            const double x = upTo(2 * step) - step, y = upTo(2 * step) - step;
            Vertex to = {from.x + x, from.y + y};
            // The old to becomes the centre, and the end lies a quarter turn counterclockwise from
            // the start. With from at 0,0 and x, y of 3, 4 the centre is 3,4, the end 7,1 and the
            // radius 5. A negative radius goes the other way round, three quarters. The right side
            // is built before to changes.
            if (upTo(3) == 0) // a quarter of a circle, or three
                to = {to.x + y, to.y - x, true, to.x, to.y, std::round(std::hypot(x, y)) * (upTo(1) ? 1 : -1)};
            figure.vertices.push_back(to);
        }
        ExpectWhatThePenDraws({figure});
    }
}

// Piece by piece, this takes minutes.
TEST(WidthIterator, TakesALongSmoothOutlineInItsStride)
{
    Figure ring = {.closed = true, .filled = true, .width = 25400, .vertices = {}};
    // Makes about 62,800 corners some 500 units apart, on a circle that waves 40 times.
    for (double angle = 0; angle < 6.283; angle += 1e-4) {
        const double radius = 5e6 + 1e5 * std::sin(40 * angle);
        ring.vertices.push_back({std::round(radius * std::cos(angle)), std::round(radius * std::sin(angle))});
    }
    const Geometry outline = OutlineOf({ring});
    ASSERT_EQ(1, outline.size());
    // At most a tenth more vertices than the ring has, so corners this flat must not each get a
    // rounding of their own.
    EXPECT_LT(outline[0].vertices.size(), 1.1 * ring.vertices.size());
}

TEST(WidthIterator, ReachesBeyondTheLimitOfCoordinates)
{
    for (const char* line : {"Segment width=2000000 -1066800000,-1066800000 1066800000,1066800000",
                             "Polygon width=2000000 1066800000,1066800000 -1066800000,-1066800000 1066800000,0"}) {
        SCL::cSharedPtr<iGeomIter> outline;
        HandOut(OutlineOf(Figures(line)), outline.Receive());
        double left, bottom, right, top;
        ASSERT_TRUE(GetGeomEngine()->GetExtents(outline.get(), left, bottom, right, top));
        // The limit plus half the width is 1067800000. Of the 101, straight edges may use 100, and
        // 1 is for rounding.
        EXPECT_NEAR(-1067800000, left, 101);
        EXPECT_NEAR(-1067800000, bottom, 101);
        EXPECT_NEAR(1067800000, right, 101);
        EXPECT_NEAR(1067800000, top, 101);
    }
}
