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

} // namespace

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
        // What is forced filled has a negative width, and stays what it is.
        {"Circle closed filled width=-6 0,0,9", "Circle closed filled width=-6 0,0,9"},
        {"Rectangle closed filled 0,0 9,0 9,5 0,5", "Rectangle closed filled 0,0 9,0 9,5 0,5"},
    };
    for (const auto& [figure, outline] : cases)
        EXPECT_EQ(outline, std::string(TextOf(OutlineOf(Figures(figure))))) << figure;
    EXPECT_EQ("Polygon closed filled 9,0,0,0,9 -9,0,0,0,9",
              TextOf(OutlineOf(Figures("Circle closed filled width=-6 0,0,5"), 8)));
}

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
        "Polygon closed filled width=100000 0,0 500000,0 500000,500000,250000,500000,-250000 0,500000",
        "Polygon closed filled width=100000 0,0,0,150000,150000 500000,0 500000,300000,500000,150000,150000 0,300000",
        "Polygon closed filled width=100000 0,0 500000,0 0,500000,500000,500000,-500000",
        "Circle closed filled width=100000 0,0,500000 Circle closed filled hole width=100000 100000,0,200000",
        ("Rectangle closed filled width=80000 0,0 900000,0 900000,700000 0,700000 "
         "Rectangle closed filled hole width=80000 200000,200000 500000,200000 500000,500000 200000,500000"),
    };
    std::mt19937 random(1);
    std::uniform_real_distribution<> coordinate(-1e6, 1e6);
    for (const char* text : figures) {
        const Geometry outline = OutlineOf(Figures(text));
        double tolerance = 220; // where parts were united
        for (const Figure& figure : outline) {
            if (std::ranges::count(figure.vertices, true, &Vertex::arc))
                tolerance = 3;
            EXPECT_TRUE(figure.type == EGeomType::Polygon && figure.closed && figure.filled && figure.width == 0)
                << text;
        }
        const Cover expected(Figures(text)), covered(outline);
        for (int i = 0; i < 2000; ++i) {
            const SYS_DoublePoint point = {coordinate(random), coordinate(random)};
            const double distance = expected.Distance(point);
            const bool clear = std::abs(distance) > tolerance;
            ASSERT_TRUE(!clear || (distance < 0) == (covered.Distance(point) < 0))
                << text << " at " << point.x << ',' << point.y;
        }
    }
}

TEST(WidthIterator, ReachesBeyondTheLimitOfCoordinates)
{
    for (const char* line : {"Segment width=2000000 -1066800000,-1066800000 1066800000,1066800000",
                             "Polygon width=2000000 1066800000,1066800000 -1066800000,-1066800000 1066800000,0"}) {
        SCL::cSharedPtr<iGeomIter> outline;
        HandOut(OutlineOf(Figures(line)), outline.Receive());
        double left, bottom, right, top;
        ASSERT_TRUE(GetGeomEngine()->GetExtents(outline.get(), left, bottom, right, top));
        EXPECT_NEAR(-1067800000, left, 1000);
        EXPECT_NEAR(-1067800000, bottom, 1000);
        EXPECT_NEAR(1067800000, right, 1000);
        EXPECT_NEAR(1067800000, top, 1000);
    }
}
