/*
 * Checks what DVQ_NativeInputGeomIter and DVQ_InputGeomIter tell of a DVQ_Geometry. Geometries are
 * built from polylines in whole units, and the iterators answer in units ten times as large.
 * Figure() turns the current figure into one line of text, so that a table can state vertices,
 * arcs and flags together. The other tests step through the iterators directly or hand them to the
 * geometry engine, whose extents show how an arc or a width was understood.
 */
#include "core/input_geometry.h"

#include <cmath>
#include <gtest/gtest.h>
#include <memory>
#include <sstream>

using namespace qor_ns::SDBAIF;

namespace {

using Polyline = DVQ_Polyline;

// All that the iterator tells of its current figure.
std::string Figure(iInputGeomIter& figure)
{
    // Indexed by the value of the geometry type, so the order has to be that of these values.
    const char* const types[] = {"", "polygon", "circle", "rectangle", "segment", "octagon"};
    std::ostringstream text;
    text << types[int(figure.GetGeometryType())] << (figure.IsClosed() ? " closed" : "")
         << (figure.IsHole() ? " hole" : "") << " " << figure.GetPointCount() << "/" << figure.GetArcCount() << ":";
    double x, y, a, b, c, d;
    // GetArc is asked while a vertex is current and tells of the arc that leaves it, so an arc is
    // printed between its two ends: 11,1 arc(1,1 11) -10,1.
    for (bool more = figure.GetFirstVertex(x, y); more; more = figure.GetNextVertex(x, y)) {
        text << " " << x << "," << y;
        if (figure.GetArc(a, b, c))
            text << " arc(" << a << "," << b << " " << c << ")";
    }
    if (figure.GetCircle(x, y, a))
        text << " = circle " << x << "," << y << " " << a;
    if (figure.GetSegment(x, y, a, b))
        text << " = segment " << x << "," << y << " " << a << "," << b;
    // No text expected below has these words, so a box that began to answer here would fail its
    // case.
    if (figure.GetRectangle(x, y, a, b) || figure.GetOctagon(x, y, a, b, c, d))
        text << " = corners";
    return text.str();
}

} // namespace

TEST(InputGeometry, ShowsFiguresInUnitsOfTheDatabase)
{
    // Halves are rounded away from zero: 15 becomes 2 and -15 becomes -2, but 14 becomes 1. The
    // sign of a radius is the direction, and a positive one goes counterclockwise. After rounding,
    // an arc from 99,10 to 100,10 about 0,0 would run nearly the whole way round, as its end has
    // the smaller angle. That is why a short one has to become a line.
    const std::pair<Polyline, const char*> cases[] = {
        {Polyline::Line({{0, 0}, {15, 4}, {14, -15}}), "polygon 3/0: 0,0 2,0 1,-2"},
        {Polyline::Polygon({{-4, -5}, {15, 0}, {15, -14}}), "polygon closed 3/0: 0,-1 2,0 2,-1"},
        {Polyline::Line({{-15, 5}, {100, 25}}), "polygon 2/0: -2,1 10,3 = segment -2,1 10,3"},
        {Polyline::Line({{110, 5}}).ArcTo({-100, 5}, {5, 5}, 105), "polygon 2/1: 11,1 arc(1,1 11) -10,1"},
        {Polyline::Line({{0, 0}, {110, 0}}).ArcTo({-100, 0}, {5, 0}, -105), "polygon 3/1: 0,0 11,0 arc(1,0 -11) -10,0"},
        {Polyline().ArcTo({10, 0}, {0, 0}, 10), "polygon 1/0: 1,0"}, // nothing leads to the first vertex
        {Polyline::Box({0, 0}, {25, -25}), "rectangle closed 4/0: 0,0 3,0 3,-3 0,-3"},
        {Polyline::Circle({1000, -1005}, 250),
         "circle closed 3/2: 125,-101 arc(100,-101 25) 75,-101 arc(100,-101 25) 125,-101 = circle 100,-101 25"},
        {Polyline(), "polygon 0/0:"},
        // Short arcs whose ends meet or swap in rounding are lines.
        {Polyline::Line({{1000, 0}}).ArcTo({1000, 3}, {0, 0}, 1000), "polygon 2/0: 100,0 100,0 = segment 100,0 100,0"},
        {Polyline::Line({{1000, 3}}).ArcTo({1000, 0}, {0, 0}, -1000), "polygon 2/0: 100,0 100,0 = segment 100,0 100,0"},
        {Polyline::Line({{994, 100}}).ArcTo({995, 103}, {0, 0}, 1000),
         "polygon 2/0: 99,10 100,10 = segment 99,10 100,10"},
        {Polyline::Line({{1000, 3}}).ArcTo({1000, 6}, {0, 0}, 1000), "polygon 2/1: 100,0 arc(0,0 100) 100,1"},
        // Circles stay, and so does what is nearly one.
        {Polyline::Line({{1000, 3}}).ArcTo({1000, 3}, {0, 0}, -1000), "polygon 2/1: 100,0 arc(0,0 -100) 100,0"},
        {Polyline::Line({{1000, 3}}).ArcTo({1000, 0}, {0, 0}, 1000), "polygon 2/1: 100,0 arc(0,0 100) 100,0"},
        {Polyline::Line({{995, 103}}).ArcTo({994, 100}, {0, 0}, 1000), "polygon 2/1: 100,10 arc(0,0 100) 100,10"},
    };
    for (const auto& [polyline, shown] : cases) {
        const DVQ_Geometry geometry = DVQ_Geometry().Add(polyline);
        DVQ_NativeInputGeomIter native(&geometry);
        DVQ_InputGeomIter input(&geometry);
        // Without a width both iterators have to show the same figure.
        for (iInputGeomIter* figures : std::initializer_list<iInputGeomIter*>{&native, &input}) {
            EXPECT_EQ("polygon 0/0:", Figure(*figures)); // there is no current one yet
            ASSERT_TRUE(figures->GetFirstGeom());
            EXPECT_EQ(shown, Figure(*figures));
        }
    }
}

TEST(InputGeometry, KeepsShortArcsSmallAlsoWithAWidth)
{
    // The radius is 100000 in units of the iterators, so an arc taken for the rest of its circle
    // would be about 200000 wide. A corner reaches from at(-5000) to at(5000), which is about
    // 1000, and the width adds 200, so 1500 leaves some room.
    for (const int width : {0, 2000})
        for (int step = 0; step < 3000; ++step) {
            // 3000 steps of 0.0021 make 6.3, just over a full turn, so the arcs lie in all
            // directions. Their lengths of 3 to 22 are 0.3 to 2.2 after the conversion, where ends
            // can meet or swap.
            const double radius = 1e6, angle = step * 0.0021, length = 3 + step % 20;
            // Goes along the circle by a length, not by an angle: 5000 at this radius is an angle
            // of 0.005. Rounding puts the points slightly off the circle.
            const auto at = [&](double way) {
                return DVQ_Point(std::lround(radius * std::cos(angle + way / radius)),
                                 std::lround(radius * std::sin(angle + way / radius)));
            };
            // By itself, and as the corner of an area.
            Polyline line = step % 3 ? Polyline::Polygon({at(-5000), at(0)}) : Polyline::Line({at(0)});
            line.ArcTo(at(length), {0, 0}, int(radius));
            if (step % 3)
                line.LineTo(at(5000));
            const DVQ_Geometry geometry = DVQ_Geometry().SetWidth(width).SetFilled(step % 3).Add(line);
            DVQ_InputGeomIter figures(&geometry);
            double left, bottom, right, top;
            ASSERT_TRUE(GetGeomEngine()->GetExtents(&figures, left, bottom, right, top));
            ASSERT_LT(right - left, 1500) << step << " with the width " << width;
        }
}

TEST(InputGeometry, KeepsAFullCircleAtTheEndOfAClosedLine)
{
    // The circle begins and ends at 0,0, where the polygon also begins. It reaches from 0 to 1000,
    // while no other vertex lies right of 0, so the right side would be 0 instead of 100 if the
    // last vertex were dropped as a repetition.
    const DVQ_Geometry geometry =
        DVQ_Geometry().Add(Polyline::Polygon({{0, 0}, {-100, 0}, {-100, 100}, {0, 0}}).ArcTo({0, 0}, {500, 0}, 500));
    DVQ_InputGeomIter figures(&geometry);
    double left, bottom, right, top;
    ASSERT_TRUE(GetGeomEngine()->GetExtents(&figures, left, bottom, right, top));
    EXPECT_EQ(100, right);
}

TEST(InputGeometry, HasAnOutlineThenHolesAndThenStartsAgain)
{
    const DVQ_Geometry geometry =
        DVQ_Geometry().Add(Polyline::Line({{10, 0}})).Add(Polyline::Line({{20, 0}})).Add(Polyline::Line({{30, 0}}));
    DVQ_NativeInputGeomIter figures(&geometry);
    for (int round = 0; round < 2; ++round) {
        // There is no current figure before the first one nor after the last one. GetNextGeom
        // therefore works without GetFirstGeom, and the second round finds the same as the first.
        EXPECT_TRUE(figures.IsEmpty());
        for (const char* shown : {"polygon 1/0: 1,0", "polygon hole 1/0: 2,0", "polygon hole 1/0: 3,0"}) {
            ASSERT_TRUE(figures.GetNextGeom());
            EXPECT_FALSE(figures.IsEmpty());
            EXPECT_EQ(shown, Figure(figures));
        }
        EXPECT_FALSE(figures.GetNextGeom());
    }
}

TEST(InputGeometry, MayHaveNoOutline)
{
    const DVQ_Geometry geometry = DVQ_Geometry().SetWidth(25);
    DVQ_NativeInputGeomIter native(&geometry);
    EXPECT_FALSE(native.GetFirstGeom());
    EXPECT_TRUE(native.IsEmpty());
    EXPECT_EQ(3, native.GetWidth());

    DVQ_InputGeomIter input(&geometry);
    EXPECT_FALSE(input.GetFirstGeom());
    // The two iterators differ here: this one doesn't call itself empty, so the result of
    // GetFirstGeom has to tell that there is no figure.
    EXPECT_FALSE(input.IsEmpty());
}

TEST(InputGeometry, HasTheWidthOfThePolylineOrElseOfTheWhole)
{
    // A polyline's own width counts unless it is 0, even if it rounds to 0 as 4 does. Forcing
    // makes the figure filled and turns the sign of the width: 25 becomes -3. INT32_MIN has no
    // positive counterpart in 32 bits, so its sign has to be turned in a wider type to give
    // 214748365.
    struct {
        int ofGeometry, ofPolyline;
        bool isSentFilled, isForced;
        double width;
        bool isFilled;
    } const cases[] = {
        {25, 0, false, false, 3, false},
        {25, 14, true, false, 1, true},
        {0, 45, false, false, 5, false},
        {25, 4, false, false, 0, false},
        {25, 0, false, true, -3, true},
        {25, 14, false, true, -1, true},
        {INT32_MIN, 0, false, true, 214748365, true},
    };
    for (const auto& [ofGeometry, ofPolyline, isSentFilled, isForced, width, isFilled] : cases) {
        const DVQ_Geometry geometry = DVQ_Geometry()
                                          .SetWidth(ofGeometry)
                                          .SetFilled(isSentFilled)
                                          .Add(Polyline::Line({{0, 0}, {90, 0}}).SetWidth(ofPolyline));
        DVQ_NativeInputGeomIter figures(&geometry, isForced);
        figures.GetFirstGeom();
        EXPECT_EQ(width, figures.GetWidth()) << ofGeometry << " " << ofPolyline;
        EXPECT_EQ(isFilled, figures.IsFilled()) << ofGeometry << " " << ofPolyline;
    }
}

TEST(InputGeometry, WithAWidthBecomesTheAreaThatItCovers)
{
    // The line ends at 90 and half of its width comes on top: 100 gives 90 + 5, and 200 gives 90 +
    // 10. Only a width of the geometry makes an area; one of the polyline alone stays a width,
    // which the extents still count. A forced width adds nothing, hence 90.
    struct {
        int ofGeometry, ofPolyline;
        bool isForced;
        bool isArea;
        double right;
    } const cases[] = {{100, 0, false, true, 95},
                       {100, 200, false, true, 100},
                       {0, 200, false, false, 100},
                       {100, 0, true, false, 90}};
    for (const auto& [ofGeometry, ofPolyline, isForced, isArea, reach] : cases) {
        SCOPED_TRACE(std::to_string(ofGeometry) + " " + std::to_string(ofPolyline));
        const DVQ_Geometry geometry =
            DVQ_Geometry().SetWidth(ofGeometry).Add(Polyline::Line({{0, 0}, {900, 0}}).SetWidth(ofPolyline));
        DVQ_InputGeomIter figures(&geometry, isForced);
        ASSERT_TRUE(figures.GetFirstGeom());
        EXPECT_EQ(isArea, figures.IsClosed() && figures.IsFilled() && figures.GetWidth() == 0);
        double left, bottom, right, top;
        ASSERT_TRUE(GetGeomEngine()->GetExtents(&figures, left, bottom, right, top));
        EXPECT_NEAR(reach, right, 0.01);
    }
}

TEST(InputGeometry, IsCopiedWithItsPlaceAndOutlivedByItsCopy)
{
    // The other geometry has a width just when this one has none. So the assignment once replaces
    // a plain line by an area and once the reverse.
    for (const int width : {0, 100}) {
        const DVQ_Geometry geometry = DVQ_Geometry().SetWidth(width).Add(Polyline::Line({{0, 0}, {900, 0}}));
        const DVQ_Geometry other = DVQ_Geometry().SetWidth(100 - width).Add(Polyline::Circle({0, 0}, 500));
        auto original = std::make_unique<DVQ_InputGeomIter>(&geometry);
        original->GetFirstGeom();
        const std::string shown = Figure(*original);

        DVQ_InputGeomIter copy(*original), assigned(&other);
        assigned = *original;
        // The copies are read only after this, so they must not lean on anything that the original
        // owned. The geometry itself lives on.
        original.reset();
        EXPECT_EQ(shown, Figure(copy)) << width;
        EXPECT_EQ(shown, Figure(assigned)) << width;
    }
}

TEST(InputGeometry, IsEmptyWithoutAGeometry)
{
    DVQ_NativeInputGeomIter native(nullptr);
    DVQ_InputGeomIter widened(nullptr);
    for (iInputGeomIter* figures : std::initializer_list<iInputGeomIter*>{&native, &widened}) {
        // Asking for the next figure without a first one has to be harmless, too.
        EXPECT_FALSE(figures->GetFirstGeom() || figures->GetNextGeom() || figures->IsFilled());
        EXPECT_EQ(0, figures->GetWidth());
    }
}
