/*
 * Checks that a geometry comes back unchanged from its packed form, and that its text form leads
 * to the same packed bytes. Random figures drive the round trip through EncodeShape, DecodeShape,
 * TextOf and ShapeFromText, while fixed cases pin the packed sizes and the texts that must be
 * refused. A shape is a plain string of bytes, and an iterator handed out from it must not depend
 * on that string.
 */
#include "platform/database/loader.h"
#include "tests/platform/database/geometry/figures.h"

#include <random>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

class RandomFigures {
public:
    // Gives one to three figures that keep to rules which the refused texts below break: the first
    // is no hole, a circle is closed and its radius isn't negative.
    Geometry Next()
    {
        Geometry geometry(1 + Below(3));
        for (Figure& figure : geometry) {
            // Drawn once for each figure, before its first call of Number, so that its coordinates
            // are either all rounded or all left as drawn.
            m_whole = Below(2);
            figure.type = EGeomType(1 + Below(5));
            figure.closed = figure.type == EGeomType::Circle || figure.type == EGeomType::Rectangle || Below(2);
            figure.filled = Below(2);
            figure.hole = &figure != &geometry[0] && Below(2);
            figure.width = Below(2) ? Number() / 8 : 0;
            if (figure.type == EGeomType::Circle)
                figure.vertices = {{.x = Number(), .y = Number(), .radius = std::abs(Number())}};
            else if (figure.type == EGeomType::Rectangle)
                figure.vertices = Corners(Number(), Number(), Number(), Number());
            else
                figure.vertices = Line(1 + Below(Below(10) ? 6 : 100), figure.closed);
            SettleType(figure);
        }
        return geometry;
    }

private:
    int Below(int limit) { return int(m_random() % limit); }
    double Number()
    {
        const double number = std::uniform_real_distribution<>(-3e8, 3e8)(m_random);
        return m_whole ? std::round(number) : number;
    }
    static std::vector<Vertex> Corners(double x1, double y1, double x2, double y2)
    {
        return {{x1, y1}, {x1, y2}, {x2, y2}, {x2, y1}};
    }
    std::vector<Vertex> Line(int count, bool closed)
    {
        std::vector<Vertex> line(count);
        for (int i = 0; i < count; ++i) {
            line[i] = {Number(), Number()};
            // An arc leads here from the vertex before. The first vertex of an open line has none
            // before it, while in a closed line its arc comes from the last vertex.
            if ((closed || i > 0) && !Below(3))
                line[i] = {line[i].x, line[i].y, true, Number(), Number(), Number()};
        }
        return line;
    }

    std::mt19937 m_random{1u + GTEST_FLAG_GET(random_seed)};
    bool m_whole = true;
};

} // namespace

TEST(Shape, GivesEveryFigureBackExactlyAlsoThroughItsText)
{
    RandomFigures random;
    for (int i = 0; i < 20000; ++i) {
        const Geometry geometry = random.Next();
        const std::string shape = EncodeShape(geometry);
        const SYS_String text = TextOf(geometry);
        ASSERT_EQ(geometry, DecodeShape(shape)) << text;
        std::string read;
        ASSERT_TRUE(ShapeFromText(text.c_str(), read)) << text;
        // Compares packed bytes, so a geometry must not be encoded differently after a detour
        // through its text.
        ASSERT_EQ(shape, read) << text;
    }
}

TEST(Shape, IsShort)
{
    // The sizes add up as 4 bytes plus 4 for each whole number: a segment's width and two points
    // give 4 + 5 * 4 = 24. A single fraction, 0.5, turns all five into 8 bytes, which gives 44. A
    // rectangle costs as much as two corners.
    const std::pair<const char*, std::size_t> cases[] = {
        {"Segment width=5 0,0 1066800000,-1066800000", 24},
        {"Circle closed filled 1,2,3", 16},
        {"Rectangle closed filled 0,0 9,0 9,5 0,5", 20},
        {"Polygon closed filled 0,0 9,0 9,5 1,7", 8 + 4 * 8},
        {"Polygon closed filled 10,5,5,5,5 0,5,5,5,5", 12 + 2 * 20},
        {"Segment width=5 0,0 9,0.5", 4 + 5 * 8},
        {"", 0},
    };
    for (const auto& [text, size] : cases)
        EXPECT_EQ(size, EncodeShape(Figures(text)).size()) << text;
}

// There are as many of these outlines as pieces of tracks.
TEST(Shape, OfTheOutlineOfAStrokeIsThatOfTheStroke)
{
    const auto stroke = Iterator("Segment width=2501 100,0 2000,-70001");
    SCL::cSharedPtr<iInputGeomIter> outline;
    ASSERT_TRUE(GetGeomEngine()->CreateWidthIterator(outline.Receive(), stroke.get(), 0));
    const Geometry geometry = ReadGeometry(*outline);
    const std::string shape = EncodeShape(geometry);
    EXPECT_EQ(24u, shape.size());
    EXPECT_EQ(geometry, DecodeShape(shape));
    EXPECT_EQ(EGeomType::Polygon, DecodeShape(shape)[0].type);
}

TEST(Shape, HandsOutAnIteratorThatOutlivesIt)
{
    std::string shape = EncodeShape(Figures("Circle closed filled 1,2,3 Segment 0,0 9,0"));
    SCL::cSharedPtr<iGeomIter> iterator;
    ASSERT_TRUE(HandOutShape(shape, iterator.Receive()));
    // Overwrites the bytes while the iterator lives, so one that still read them would give
    // another text.
    shape.assign(shape.size(), '\xFF');
    EXPECT_EQ("Circle closed filled 1,2,3 Segment 0,0 9,0", Text(*iterator));
    EXPECT_FALSE(HandOutShape("", nullptr));
}

TEST(ShapeText, OfAnythingElseIsRefused)
{
    const char* const texts[] = {
        nullptr,
        "Square 0,0 1,1",
        "0,0 1,1",
        " Segment 0,0 1,1",
        "Segment  0,0 1,1",
        "Segment 0,0 1",
        "Segment 0,0 1,1,1",
        "Segment 0,0 1,1,",
        "Segment 0,0 1,,1",
        "Segment 0,0 1,1 2,2",
        "Segment closed 0,0 1,1",
        "Segment width=x 0,0 1,1",
        "Segment width=5,5 0,0 1,1",
        "Segment 0,0 1,nan",
        "Segment 0,0 1,inf",
        "Segment 0,0 1,1e999",
        "Segment 0,0 1,2147483648",
        "Segment width=9e9 0,0 1,1",
        "Polygon",
        "Polygon 0,0,0,0,0 1,1",
        "Polygon 0,0 1,1,1,1,1,1",
        "Polygon closed 0,0 1000,0,0,1e14,-1e14",
        "Circle 0,0,1",
        "Circle closed 0,0",
        "Circle closed 0,0,-1",
        "Circle closed 0,0,1 0,0,1",
        "Rectangle closed 0,0 9,0 9,5",
        "Rectangle closed 0,0 9,0 9,5 1,5",
        "Octagon",
        "Circle closed filled hole 0,0,1",
        "Circle closed filled 0,0,1 Circle closed filled hole 0,0,9e9",
    };
    for (const char* text : texts) {
        // A refusal must leave the caller's string alone, even when only the second figure is bad,
        // as in the last text.
        std::string shape = "kept";
        EXPECT_FALSE(ShapeFromText(text, shape)) << text;
        EXPECT_EQ("kept", shape);
    }
}
