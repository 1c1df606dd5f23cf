/*
 * Builds polylines and geometries by chained calls and reads them back along their links.
 * GetOutline gives the first polyline that was added and NextPolyline the later ones, while
 * FirstVertex and NextVertex lead through the points; each chain ends with a null pointer. Points
 * gathers one such chain, so that a whole shape is compared at once.
 */
#include "platform/exchange/geometry.h"

#include <gtest/gtest.h>

namespace {

// Keeps only the position of each vertex. What belongs to an arc is lost here and has to be asked
// for with GetArcData.
std::vector<DVQ_Point> Points(const DVQ_Polyline& polyline)
{
    std::vector<DVQ_Point> points;
    for (const DVQ_Vertex* vertex = polyline.FirstVertex(); vertex; vertex = vertex->NextVertex())
        points.push_back(*vertex);
    return points;
}

TEST(ExchangeGeometry, IsAnOutlineFollowedByItsHoles)
{
    const DVQ_Geometry plane = DVQ_Geometry()
                                   .SetLayer(4)
                                   .SetWidth(20)
                                   .SetFilled()
                                   .Add(DVQ_Polyline::Box({900, 500}, {0, 0}))
                                   .Add(DVQ_Polyline::Polygon({{10, 10}, {20, 10}, {20, 20}}).SetWidth(5))
                                   .Add(DVQ_Polyline::Line({{1, 2}, {3, 4}}));
    EXPECT_EQ(4, plane.GetLayer());
    EXPECT_EQ(20, plane.GetWidth());
    EXPECT_TRUE(plane.IsFilled());

    const DVQ_Polyline* outline = plane.GetOutline();
    EXPECT_TRUE(outline->IsBox() && outline->IsClosed());
    // The box starts at the first corner given and reaches the opposite one by way of (0, 500).
    // The start isn't repeated, although the box is closed.
    EXPECT_EQ((std::vector<DVQ_Point>{{900, 500}, {0, 500}, {0, 0}, {900, 0}}), Points(*outline));

    const DVQ_Polyline* hole = outline->NextPolyline();
    EXPECT_TRUE(hole->IsClosed() && !hole->IsBox());
    EXPECT_EQ(5, hole->GetWidth());
    EXPECT_EQ((std::vector<DVQ_Point>{{10, 10}, {20, 10}, {20, 20}}), Points(*hole));

    const DVQ_Polyline* line = hole->NextPolyline();
    EXPECT_FALSE(line->IsClosed());
    EXPECT_EQ(nullptr, line->NextPolyline());
}

TEST(ExchangeGeometry, IsEmptyUntilAPolylineIsAdded)
{
    EXPECT_EQ(nullptr, DVQ_Geometry().GetOutline());
    EXPECT_EQ(nullptr, DVQ_Polyline().FirstVertex());
}

TEST(ExchangeGeometry, KeepsTheNegatedRadiusInTheVertexThatTheArcLeadsTo)
{
    const DVQ_Polyline path = DVQ_Polyline::Line({{0, 0}}).ArcTo({100, 100}, {0, 100}, 100).LineTo({100, 200});
    // The sevens show that GetArcData leaves its argument alone at a vertex that no arc leads to.
    DVQ_Arc arc{7, 7, 7};
    const DVQ_Vertex* vertex = path.FirstVertex();
    EXPECT_FALSE(vertex->GetArcData(arc));
    EXPECT_EQ(7, arc.radius);
    vertex = vertex->NextVertex();
    EXPECT_TRUE(vertex->IsArc() && vertex->GetArcData(arc));
    // The centre comes back as given, (0, 100), but the radius 100 as -100.
    EXPECT_EQ((std::vector{0, 100, -100}), (std::vector{arc.x, arc.y, arc.radius}));
    EXPECT_FALSE(vertex->NextVertex()->IsArc());
}

TEST(ExchangeGeometry, GivesACircleInItsSecondVertex)
{
    const DVQ_Polyline circle = DVQ_Polyline::Circle({1000, -1000}, 250);
    EXPECT_TRUE(circle.IsCircle() && circle.IsClosed());
    DVQ_Arc arc;
    ASSERT_TRUE(circle.FirstVertex()->NextVertex()->GetArcData(arc));
    EXPECT_EQ((std::vector{1000, -1000, -250}), (std::vector{arc.x, arc.y, arc.radius}));
    // The points are 1000 + 250, 1000 - 250 and the start again, so a circle has three vertices,
    // unlike a box, which doesn't repeat its start.
    EXPECT_EQ((std::vector<DVQ_Point>{{1250, -1000}, {750, -1000}, {1250, -1000}}), Points(circle));
}

TEST(ExchangeGeometry, IsCopiedWholeAndExchangedWithoutACopy)
{
    DVQ_Geometry first = DVQ_Geometry().SetLayer(1).Add(DVQ_Polyline::Circle({0, 0}, 5));
    // The argument lies within the geometry that is being changed, so Add has to cope with a
    // source of its own.
    first.Add(*first.GetOutline());
    const DVQ_Geometry copy = first;
    const DVQ_Vertex* vertices = first.GetOutline()->FirstVertex();

    DVQ_Geometry second;
    std::swap(first, second);
    EXPECT_EQ(nullptr, first.GetOutline());
    EXPECT_EQ(0, first.GetLayer());
    // The same address after the swap shows that the vertices changed owner and weren't copied.
    EXPECT_EQ(vertices, second.GetOutline()->FirstVertex());

    // This drops the vertices that were exchanged; the copy must still have both circles with
    // three vertices each.
    second = DVQ_Geometry();
    EXPECT_EQ(3u, Points(*copy.GetOutline()).size());
    EXPECT_EQ(3u, Points(*copy.GetOutline()->NextPolyline()).size());
    EXPECT_EQ(nullptr, copy.GetOutline()->NextPolyline()->NextPolyline());
}

} // namespace
