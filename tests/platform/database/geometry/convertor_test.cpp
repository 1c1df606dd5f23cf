/*
 * Tests the convertor, which collects geometries, moves them by the transformation built up so
 * far, and can merge them, cut them out of another one or read arcs as straight pieces. Input goes
 * in as text and comes back as text, vertices or extents. Figures pile up in a convertor, so cases
 * that need an empty one make it anew.
 */
#include "platform/database/geometry/arc.h"
#include "tests/platform/database/geometry/figures.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

constexpr double pi = std::numbers::pi;

struct GeomConvertor : testing::Test {
    GeomConvertor() { GetGeomEngine()->CreateConvertor(convertor.Receive()); }

    void Add(const char* figures) { convertor->AddGeometry(Iterator(figures).get()); }

    SCL::cSharedPtr<iGeomConvertor> convertor;
};

} // namespace

// Each call acts on top of the earlier ones and round the origin, and figures already added stay
// put. The point 1,2 becomes -1,2 by the mirror, -2,-1 by the quarter turn, 998,1999 by the move
// and -998,-1999 by the half turn, which turns the move as well.
TEST_F(GeomConvertor, MirrorsRotatesAndMovesWhatIsAddedAfterwards)
{
    EXPECT_TRUE(convertor->IsEmpty());
    Add("Segment 1,2 3,4");
    convertor->Mirror(pi);
    Add("Segment 1,2 3,4");
    convertor->Rotate(900000 / 10000.0 * pi / 180.0);
    Add("Segment 1,2 3,4");
    convertor->Translate(1000, 2000);
    Add("Segment 1,2 3,4");
    convertor->Rotate(-pi);
    Add("Segment 1,2 3,4");
    EXPECT_EQ("Segment 1,2 3,4 Segment -1,2 -3,4 Segment -2,-1 -4,-3 Segment 998,1999 996,1997 "
              "Segment -998,-1999 -996,-1997",
              Text(*convertor));
    EXPECT_FALSE(convertor->IsEmpty());
}

// A mirror reverses the direction of arcs, so the radius 10 comes back as -10. The corners of the
// rectangle are listed anew from the lower left: 1,2 goes to -2,-1, which is now the upper right
// one.
TEST_F(GeomConvertor, KeepsTheFormOfFiguresWherePossible)
{
    convertor->Mirror(pi);
    convertor->Rotate(pi / 2);
    Add("Rectangle closed filled width=-4 1,2 5,2 5,4 1,4 Circle closed filled hole 3,3,1");
    Add("Polygon width=3 10,0 0,10,0,0,10 0,20");
    EXPECT_EQ("Rectangle closed filled width=-4 -4,-5 -2,-5 -2,-1 -4,-1 Circle closed filled hole -3,-3,1 "
              "Polygon width=3 0,-10 -10,0,0,0,-10 -20,0",
              Text(*convertor));

    convertor->Rotate(pi / 4);
    Add("Rectangle closed 1,2 5,2 5,4 1,4");
    EXPECT_EQ(EGeomType::Polygon, ReadGeometry(*convertor).back().type);
}

// Sends the same figure through two convertors with equal settings, once with its arcs and once
// cut into straight pieces, and compares the extents. The pieces serve as reference because moving
// them means moving points alone.
TEST_F(GeomConvertor, PlacesWholeFiguresWhereItPlacesTheirPoints)
{
    const char* const figures[] = {
        "Circle closed 3000,-2000,70000",
        "Polygon 80000,60000 -60000,80000,0,0,100000 -100000,100000",
        "Polygon closed 80000,60000,0,0,-100000 -60000,80000",
        "Rectangle closed 100,200 90000,200 90000,-70000 100,-70000",
    };
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    std::uniform_real_distribution<> angle(-10, 10), distance(-1e9, 1e9);
    for (int i = 0; i < 400; ++i) {
        const double mirror = angle(random), turn = angle(random), dx = distance(random), dy = distance(random);
        SCL::cSharedPtr<iGeomConvertor> whole, dotted;
        for (auto* each : {&whole, &dotted}) {
            GetGeomEngine()->CreateConvertor(each->Receive());
            if (i % 2)
                (*each)->Mirror(mirror);
            (*each)->Rotate(turn);
            (*each)->Translate(dx, dy);
        }
        whole->AddGeometry(Iterator(figures[i % 4]).get());
        SCL::cSharedPtr<iGeomIter> dots;
        HandOut({Straighten(Figures(figures[i % 4])[0], 1)}, dots.Receive());
        dotted->AddGeometry(dots.get());

        double a[4], b[4];
        ASSERT_TRUE(GetGeomEngine()->GetExtents(whole.get(), a[0], a[1], a[2], a[3]));
        ASSERT_TRUE(GetGeomEngine()->GetExtents(dotted.get(), b[0], b[1], b[2], b[3]));
        // One unit is the tolerance given to Straighten, the rest allows for rounding at
        // coordinates near 1e9.
        for (int side = 0; side < 4; ++side)
            ASSERT_NEAR(a[side], b[side], 1.001) << figures[i % 4] << " turned by " << turn;
    }
}

// The counts follow from the height of an arc over its chord, radius * (1 - cos(step / 2)). For
// radius 1e6 and tolerance 127 a step may be about 0.0319, so a quarter of 1.5708 takes 50 pieces
// and 51 points, and three quarters take 148 and 149. For radius 50 and a tolerance raised to 1
// the step is 0.4007, which gives 4 pieces.
TEST_F(GeomConvertor, ReadsArcsAsStraightPieces)
{
    const struct {
        const char* arc;
        double radius;
        double tolerance;
        std::size_t points;
    } cases[] = {
        {"Polygon 1000000,0 0,1000000,0,0,1000000", 1e6, 127, 51},
        {"Polygon 1000000,0 0,1000000,0,0,-1000000", 1e6, 127, 149},
        {"Polygon 50,0 0,50,0,0,50", 50, 127, 3}, // the tolerance is larger than the circle
        {"Polygon 50,0 0,50,0,0,50", 50, 0, 5},   // nothing is finer than one unit
    };
    for (const auto& [arc, radius, tolerance, points] : cases) {
        convertor = nullptr;
        GetGeomEngine()->CreateConvertor(convertor.Receive());
        convertor->SetApproximateArcs(true);
        convertor->SetTolerance(tolerance);
        Add(arc);
        const std::vector<Vertex> read = ReadGeometry(*convertor)[0].vertices, given = Figures(arc)[0].vertices;
        EXPECT_EQ(points, read.size()) << arc;
        EXPECT_EQ((Vertex{given[0].x, given[0].y}), read.front());
        EXPECT_EQ((Vertex{given[1].x, given[1].y}), read.back());
        for (std::size_t i = 1; i < read.size(); ++i) {
            EXPECT_NEAR(radius, std::hypot(read[i].x, read[i].y), 1e-6);
            // The arcs lie round the origin, so this is the distance from the centre to the middle
            // of the chord, where the chord is farthest from its arc.
            const double middle = std::hypot(read[i].x + read[i - 1].x, read[i].y + read[i - 1].y) / 2;
            EXPECT_GE(std::max(tolerance, 1.0), radius - middle);
        }
    }
}

// The first vertex carries the arc that closes the outline, from -1000,0 back to 1000,0. Its
// pieces have to come at the end of the walk, not before the start.
TEST_F(GeomConvertor, StartsAClosedWalkAtItsFirstVertexAlsoWithoutArcs)
{
    convertor->SetApproximateArcs(true);
    Add("Polygon closed 1000,0,0,0,1000 -1000,0");
    ASSERT_TRUE(convertor->GetFirstGeom());
    double x, y, last = 0;
    ASSERT_TRUE(convertor->GetFirstVertex(x, y));
    EXPECT_EQ(1000, x);
    while (convertor->GetNextVertex(x, y))
        last = x;
    EXPECT_EQ(1000, last);
}

// Adding the convertor to itself doubles the two segments once, without running after its own
// growth, and null adds nothing.
TEST_F(GeomConvertor, TakesMoreWhileItIsRead)
{
    Add("Segment 0,0 1,1 Segment 2,2 3,3");
    ASSERT_TRUE(convertor->GetFirstGeom());
    convertor->AddGeometry(convertor.get());
    convertor->AddGeometry(nullptr);
    EXPECT_EQ("Segment 0,0 1,1 Segment 2,2 3,3 Segment 0,0 1,1 Segment 2,2 3,3", Text(*convertor));
}

TEST_F(GeomConvertor, MergesEachOutlineWithItsOwnHoles)
{
    SCL::cSharedPtr<iGeomIter> pieces;
    // Without content Merge answers false, yet still hands out an iterator, which the next line
    // uses.
    EXPECT_FALSE(convertor->Merge(pieces.Receive()));
    EXPECT_FALSE(pieces->GetFirstGeom());

    // The second square fills the hole of the first one, but not that of the third.
    Add("Rectangle closed filled 0,0 9000,0 9000,9000 0,9000 "
        "Rectangle closed filled hole 2000,2000 4000,2000 4000,4000 2000,4000");
    Add("Rectangle closed filled 1000,1000 5000,1000 5000,5000 1000,5000");
    Add("Rectangle closed filled 20000,0 29000,0 29000,9000 20000,9000 "
        "Rectangle closed filled hole 22000,2000 24000,2000 24000,4000 22000,4000");
    ASSERT_TRUE(convertor->Merge(pieces.Receive()));
    std::vector<std::size_t> figures;
    for (bool more = pieces->GetFirstGeom(); more; more = pieces->GetNextGeom()) {
        SCL::cSharedPtr<iGeomIter> piece;
        ASSERT_TRUE(pieces->GetGeomIter(piece.Receive()));
        figures.push_back(ReadGeometry(*piece).size());
    }
    // The order of the pieces is left open, so their sizes are sorted: 1 for the square whose hole
    // got filled, 2 for the outline that keeps its hole.
    std::ranges::sort(figures);
    EXPECT_EQ((std::vector<std::size_t>{1, 2}), figures);
}

TEST_F(GeomConvertor, IsCutOutOfAGeometry)
{
    const auto plane = Iterator("Rectangle closed filled 0,0 9000,0 9000,9000 0,9000");
    SCL::cSharedPtr<iGeomIter> rest;
    Add("Rectangle closed filled 2000,2000 4000,2000 4000,4000 2000,4000");
    ASSERT_TRUE(convertor->SubtractFrom(plane.get(), rest.Receive()));
    const Geometry cut = ReadGeometry(*rest);
    ASSERT_EQ(2u, cut.size());
    EXPECT_TRUE(cut[1].hole);

    // Now the convertor covers the whole plane. Nothing is left, which still counts as success,
    // unlike a missing geometry.
    convertor->AddGeometry(plane.get());
    ASSERT_TRUE(convertor->SubtractFrom(plane.get(), rest.Receive()));
    EXPECT_TRUE(rest->IsEmpty());
    EXPECT_FALSE(convertor->SubtractFrom(nullptr, rest.Receive()));
}
