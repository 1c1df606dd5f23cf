/*
 * Tests how figures are read from an iterator and how iterators hand them out. Received tells
 * nothing but vertices, so ReadGeometry has to find the form of a figure itself. The later tests
 * take the iterators that HandOut makes and check their walk, their short forms and their division
 * into pieces.
 */
#include "tests/platform/database/geometry/figures.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

// An iterator that knows nothing but vertices: figures as they come from outside.
class Received : public SCL::tRefCounted<iInputGeomIter> {
public:
    explicit Received(Geometry figures) : m_figures(std::move(figures)) {}

    // False at once when there are no figures. Current() does not check its index, so the calls
    // that use it need a true answer from here or from GetNextGeom first.
    bool GetFirstGeom() override { return (m_figure = 0) < m_figures.size(); }
    bool GetNextGeom() override { return ++m_figure < m_figures.size(); }
    bool GetGeomIter(iInputGeomIter**) override { return false; }
    bool IsClosed() override { return Current().closed; }
    bool IsFilled() override { return Current().filled; }
    bool IsHole() override { return Current().hole; }
    double GetWidth() override { return Current().width; }
    EGeomType GetGeometryType() override { return Current().type; }
    bool GetCircle(double&, double&, double&) override { return false; }
    bool GetRectangle(double&, double&, double&, double&) override { return false; }
    bool GetSegment(double&, double&, double&, double&) override { return false; }
    bool GetOctagon(double&, double&, double&, double&, double&, double&) override { return false; }
    bool GetFirstVertex(double& x, double& y) override
    {
        m_vertex = 0;
        return GetVertex(x, y);
    }
    bool GetNextVertex(double& x, double& y) override
    {
        ++m_vertex;
        return GetVertex(x, y);
    }
    bool GetArc(double& x, double& y, double& radius) override
    {
        // A vertex keeps the arc that leads to it, while an iterator tells the arc that leads on
        // from the current vertex. So it is looked up one ahead, and the last vertex has none to
        // tell.
        if (m_vertex + 1 >= Current().vertices.size() || !Current().vertices[m_vertex + 1].arc)
            return false;
        const Vertex& next = Current().vertices[m_vertex + 1];
        x = next.centreX;
        y = next.centreY;
        radius = next.radius;
        return true;
    }
    int GetPointCount() override { return int(Current().vertices.size()); }
    // Zero even for figures with arcs. The cases below still expect those arcs, so reading cannot
    // go by this count.
    int GetArcCount() override { return 0; }
    bool IsEmpty() const override { return false; }

private:
    const Figure& Current() const { return m_figures[m_figure]; }
    bool GetVertex(double& x, double& y) const
    {
        if (m_vertex >= Current().vertices.size())
            return false;
        x = Current().vertices[m_vertex].x;
        y = Current().vertices[m_vertex].y;
        return true;
    }

    Geometry m_figures;
    std::size_t m_figure = 0;
    std::size_t m_vertex = 0;
};

std::string Read(Geometry figures)
{
    Received received(std::move(figures));
    return Text(received);
}

// Both run counterclockwise round 5,5: leftHalf ends at 0,5 and rightHalf at 10,5. One after the
// other they make a circle that starts at 10,5.
const Vertex leftHalf = {0, 5, true, 5, 5, 5}, rightHalf = {10, 5, true, 5, 5, 5};

} // namespace

// The type that is told is a claim to be checked against the vertices. A rectangle comes back
// counterclockwise from its lower left corner, whatever its start and direction, but slanted or
// crossing sides make it a polygon. One arc is enough for a circle. Two open vertices are a
// segment, three a polygon. A repeated first vertex is dropped when the figure is closed and kept
// when it is open.
TEST(ReadGeometry, FindsTheFormOfFiguresThatTellOnlyTheirVertices)
{
    const struct {
        EGeomType type;
        bool closed;
        std::vector<Vertex> vertices;
        const char* read;
    } cases[] = {
        {EGeomType::Rectangle, true, {{9, 5}, {0, 5}, {0, 0}, {9, 0}}, "Rectangle closed 0,0 9,0 9,5 0,5"},
        {EGeomType::Rectangle, true, {{0, 0}, {0, 5}, {9, 5}, {9, 0}, {0, 0}}, "Rectangle closed 0,0 9,0 9,5 0,5"},
        {EGeomType::Rectangle, true, {{5, 0}, {9, 4}, {4, 9}, {0, 5}}, "Polygon closed 5,0 9,4 4,9 0,5"},
        {EGeomType::Rectangle, true, {{0, 0}, {9, 5}, {9, 0}, {0, 5}}, "Polygon closed 0,0 9,5 9,0 0,5"},
        {EGeomType::Circle, true, {{10, 5}, leftHalf, rightHalf}, "Circle closed 5,5,5"},
        {EGeomType::Circle, true, {{10, 5}, {0, 5, true, 5, 5, -5}}, "Circle closed 5,5,5"},
        {EGeomType::Circle, true, {{10, 5}, {0, 5}}, "Polygon closed 10,5 0,5"},
        {EGeomType::Polygon, false, {{1, 2}, {3, 4}}, "Segment 1,2 3,4"},
        {EGeomType::Segment, false, {{1, 2}, {3, 4}, {5, 7}}, "Polygon 1,2 3,4 5,7"},
        {EGeomType::Polygon, true, {{0, 0}, {9, 0}, {9, 9}, {0, 0}}, "Polygon closed 0,0 9,0 9,9"},
        {EGeomType::Polygon, false, {{0, 0}, {9, 0}, {9, 9}, {0, 0}}, "Polygon 0,0 9,0 9,9 0,0"},
        // The arc that closes an outline is kept by its first vertex.
        {EGeomType::Polygon, true, {{10, 5}, {0, 5}, rightHalf}, "Polygon closed 10,5,5,5,5 0,5"},
    };
    for (const auto& [type, closed, vertices, read] : cases)
        EXPECT_EQ(read, Read({{.type = type, .closed = closed, .vertices = vertices}}));
}

TEST(ReadGeometry, LeavesOutWhatHasNoMeaning)
{
    const Figure nothing;
    const Figure hole = {.closed = true, .filled = true, .hole = true, .vertices = {{1, 1}}};
    const Figure dot = {.width = 4, .vertices = {{7, 7}}};
    // The first hole has no outline before it and goes, as does the figure without vertices. The
    // dot stays, and so does the same hole after it.
    EXPECT_EQ("Polygon width=4 7,7 Polygon closed filled hole 1,1", Read({hole, nothing, dot, hole}));
    EXPECT_EQ("", Read({}));
}

// A closed figure gives its first point again at the end, so three corners make four points. The
// word arc stands at the point where an arc begins, though the text keeps it with the vertex where
// it ends. A circle is walked as two halves, with three points and two arcs.
TEST(GeometryIterator, WalksAClosedFigureBackToItsStart)
{
    const struct {
        const char* figure;
        const char* walk;
    } cases[] = {
        {"Polygon closed 0,0 9,0 9,9", "0,0 9,0 9,9 0,0 "},
        {"Polygon closed 10,5,5,5,5 0,5", "10,5 0,5 arc 10,5 "},
        {"Circle closed 5,5,5", "10,5 arc 0,5 arc 10,5 "},
        {"Segment 0,0 9,0", "0,0 9,0 "},
    };
    for (const auto& [figure, walk] : cases) {
        const auto iterator = Iterator(figure);
        ASSERT_TRUE(iterator->GetFirstGeom());
        std::string walked;
        int points = 0, arcs = 0;
        double x, y;
        for (bool more = iterator->GetFirstVertex(x, y); more; more = iterator->GetNextVertex(x, y)) {
            double centreX, centreY, radius;
            const bool arc = iterator->GetArc(centreX, centreY, radius);
            walked += FormattedString("%g,%g %s", x, y, arc ? "arc " : "");
            ++points;
            arcs += arc;
        }
        EXPECT_EQ(walk, walked);
        EXPECT_EQ(points, iterator->GetPointCount()) << figure;
        EXPECT_EQ(arcs, iterator->GetArcCount()) << figure;
        EXPECT_FALSE(iterator->GetNextVertex(x, y));
        EXPECT_FALSE(iterator->GetNextGeom());
    }
}

// A short form answers just for its own type. A rectangle is told by its lower left and upper
// right corners, and a negative width comes back as it was written.
TEST(GeometryIterator, TellsFiguresInTheShortFormOfTheirType)
{
    const auto iterator = Iterator("Circle closed 1,2,3 Rectangle closed 1,2 5,2 5,9 1,9 Segment width=-3 1,2 8,9");
    double a = 0, b = 0, c = 0, d = 0;
    ASSERT_TRUE(iterator->GetFirstGeom());
    EXPECT_FALSE(iterator->GetSegment(a, b, c, d) || iterator->GetRectangle(a, b, c, d));
    EXPECT_TRUE(iterator->GetCircle(a, b, c));
    EXPECT_EQ((std::vector<double>{1, 2, 3}), (std::vector{a, b, c}));
    ASSERT_TRUE(iterator->GetNextGeom());
    EXPECT_TRUE(iterator->GetRectangle(a, b, c, d));
    EXPECT_EQ((std::vector<double>{1, 2, 5, 9}), (std::vector{a, b, c, d}));
    ASSERT_TRUE(iterator->GetNextGeom());
    EXPECT_TRUE(iterator->GetSegment(a, b, c, d));
    EXPECT_EQ((std::vector<double>{1, 2, 8, 9, -3}), (std::vector{a, b, c, d, iterator->GetWidth()}));
    EXPECT_FALSE(iterator->GetCircle(a, b, c));
}

TEST(PieceIterator, GivesEachGeometryAsAnIteratorOfItsOwn)
{
    const char* const texts[] = {"Circle closed filled 0,0,9 Circle closed filled hole 0,0,2", "Segment 0,0 9,0"};
    SCL::cSharedPtr<iGeomIter> pieces;
    // Read as a whole, the pieces give their figures in a row; GetGeomIter gives the geometry the
    // walk stands on, with its holes.
    HandOut({Figures(texts[0]), Figures(texts[1])}, pieces.Receive());
    EXPECT_EQ(std::string(texts[0]) + " " + texts[1], Text(*pieces));

    SCL::cSharedPtr<iGeomIter> piece;
    bool more = pieces->GetFirstGeom();
    for (const char* text : texts) {
        ASSERT_TRUE(more && pieces->GetGeomIter(piece.Receive()));
        EXPECT_EQ(text, Text(*piece));
        more = pieces->GetNextGeom();
    }
    EXPECT_FALSE(more || pieces->GetGeomIter(piece.Receive()));
    pieces = nullptr;
    // The failed call above has emptied piece, so the last geometry does not linger in it.
    EXPECT_EQ(nullptr, piece.get());
}
