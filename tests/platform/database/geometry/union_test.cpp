#include "platform/database/geometry/union.h"
#include "tests/platform/database/geometry/cover.h"
#include "tests/platform/database/geometry/figures.h"
#include "tests/processor_time.h"

#include <numbers>
#include <random>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

std::string Box(int left, int bottom, int right, int top, const char* hole = "")
{
    char text[200];
    std::snprintf(text, sizeof text, "Rectangle closed filled %s%d,%d %d,%d %d,%d %d,%d ", hole, left, bottom, right,
                  bottom, right, top, left, top);
    return text;
}

std::string Hole(int left, int bottom, int right, int top)
{
    return Box(left, bottom, right, top, "hole ");
}

Figure Disc(double x, double y, double radius, bool hole = false)
{
    return {.type = EGeomType::Circle,
            .closed = true,
            .filled = true,
            .hole = hole,
            .vertices = {{.x = x, .y = y, .radius = radius}}};
}

// Shapes are told apart by a bar.
std::vector<Geometry> Shapes(const std::string& text)
{
    std::vector<Geometry> shapes;
    for (std::size_t begin = 0, end; begin < text.size(); begin = end + 1) {
        end = std::min(text.find('|', begin), text.size());
        shapes.push_back(Figures(text.substr(begin, end - begin).c_str()));
    }
    return shapes;
}

// The area to the left of a polygon's line.
double AreaOf(const Figure& polygon)
{
    double area = 0;
    const auto& corners = polygon.vertices;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const Vertex& next = corners[(i + 1) % corners.size()];
        area += (corners[i].x * next.y - next.x * corners[i].y) / 2;
    }
    return area;
}

// The areas of the outlines, the largest first, each with those of its holes: "10000-400 25".
std::string Sizes(const Geometry& geometry)
{
    std::vector<std::pair<double, std::string>> outlines;
    for (const Figure& figure : geometry) {
        const double area = AreaOf(figure);
        EXPECT_EQ(figure.hole, area < 0);
        if (!figure.hole)
            outlines.emplace_back(-area, "");
        outlines.back().second += std::to_string(std::lround(area));
    }
    std::ranges::sort(outlines);
    std::string sizes;
    for (const auto& [area, text] : outlines)
        sizes += (sizes.empty() ? "" : " ") + text;
    return sizes;
}

Geometry Join(const std::vector<Geometry>& pieces)
{
    Geometry all;
    for (const Geometry& piece : pieces) {
        EXPECT_EQ(1, std::ranges::count(piece, false, &Figure::hole));
        all.insert(all.end(), piece.begin(), piece.end());
    }
    return all;
}

} // namespace

TEST(Union, CoversWhatAnyShapeCovers)
{
    const std::pair<std::string, const char*> cases[] = {
        {Box(0, 0, 10, 10) + "|" + Box(20, 0, 30, 5), "100 50"},
        {Box(0, 0, 10, 10) + "|" + Box(10, 5, 20, 15), "200"},
        {Box(0, 0, 10, 10) + "|" + Box(10, 10, 20, 20), "100 100"},
        // One runs clockwise, the other counter-clockwise.
        {"Polygon closed filled 0,0 0,100 100,100 100,0|Polygon closed filled 50,50 150,50 150,150 50,150", "17500"},
        // A hole takes nothing away outside its outline, from its own shape or another.
        {Box(0, 0, 100, 100) + Hole(80, 20, 120, 40), "9600"},
        {Box(0, 0, 100, 100) + Hole(80, 20, 120, 40) + "|" + Box(110, 20, 120, 30), "9600 100"},
        {Box(0, 0, 100, 100) + Hole(10, 10, 50, 50) + Hole(30, 30, 70, 70), "10000-2800"},
        {Box(0, 0, 100, 100) + Hole(20, 20, 80, 80) + "|" + Box(40, 40, 60, 60) + "|" + Box(70, 30, 90, 40),
         "10000-3500 400"},
        // Four bars make a frame, and two frames with different holes cover each other's.
        {Box(0, 0, 30, 10) + "|" + Box(0, 20, 30, 30) + "|" + Box(0, 0, 10, 30) + "|" + Box(20, 0, 30, 30), "900-100"},
        {Box(0, 0, 90, 90) + Hole(10, 10, 40, 40) + "|" + Box(0, 0, 90, 90) + Hole(30, 30, 60, 60), "8100-100"},
        // Lines that cross themselves.
        {"Polygon closed filled 0,0 10,10 10,0 0,10", "25 25"},
        {"Polygon closed filled 0,0 10,10 10,0 0,10|Polygon closed filled 6,2 8,2 8,8 6,8", "29 25"},
        {"Polygon closed filled 0,0 9,0 9,9 0,9 0,0 9,0 9,9 0,9", "81"},
        {"Polygon closed filled 0,0 10,0 15,0 10,0 10,10 0,10", "100"},
        // A way leads across the area to another corner and back, also where the line begins.
        {"Polygon closed filled 60,20 0,0 60,10 60,60 30,40 60,10 30,40", "900"},
        {"Polygon closed filled 60,10 30,40 60,20 0,0 60,10 60,60 30,40", "900"},
        {"Polygon closed filled 40,0 10,20 60,40 20,60 60,40 10,20 20,60", "700"},
        // Cuts lead to a hole and on to the next one. Round the same way as its outline, a line makes no hole.
        {"Polygon closed filled 0,0 2,2 2,4 4,4 6,6 6,8 8,8 8,6 6,6 4,4 4,2 2,2 0,0 9,0 9,9 0,9", "81-4-4"},
        {"Polygon closed filled 0,0 2,2 4,2 4,4 2,4 2,2 0,0 9,0 9,9 0,9", "81"},
        // What two of the clearances behind cuts take away is copper.
        {"Polygon closed filled 0,0 2,0 2,5 5,5 5,2 2,2 2,0 4,0 4,5 7,5 7,2 4,2 4,0 9,0 9,9 0,9", "81-6-6"},
        // A line without a width can only be a border, and a negative width adds nothing.
        {"Polygon closed 0,0 10,0 10,10 0,10|Polygon closed filled width=-8 5,0 15,0 15,10 5,10", "150"},
        // From one end of the coordinates to the other.
        {Box(-1066800000, 0, 1066800000, 10) + "|" + Box(0, -1066800000, 10, 1066800000), "42671999900"},
        // Nothing at all.
        {"Segment 0,0 10,10|Polygon closed filled 5,5 5,5 5,5|Polygon closed filled 0,0 9,0|Circle closed filled 5,5,0",
         ""},
        {"", ""},
    };
    for (const auto& [shapes, sizes] : cases)
        EXPECT_EQ(sizes, Sizes(Join(Unite(Shapes(shapes))))) << shapes;
}

TEST(Union, LeavesTheArcsOfWhatStandsAlone)
{
    const std::pair<const char*, const char*> cases[] = {
        {"Circle closed filled 0,0,5000", "Circle closed filled 0,0,5000"},
        {"Circle closed filled width=2000 0,0,5000", "Circle closed filled 0,0,6000"},
        {"Segment width=20000 0,0 100000,0",
         "Polygon closed filled 0,10000 0,-10000,0,0,10000 100000,-10000 100000,10000,100000,0,10000"},
        {"Polygon closed filled 0,0 0,90000 90000,90000 90000,0,90000,45000,-45000",
         "Polygon closed filled 90000,0 90000,90000,90000,45000,45000 0,90000 0,0"},
        // Something lies in the hole, and something else is covered.
        {"Rectangle closed filled 0,0 900000,0 900000,900000 0,900000 Circle closed filled hole 300000,300000,200000|"
         "Circle closed filled 300000,300000,100000|Segment width=9 700000,700000 700000,700009",
         "Rectangle closed filled 0,0 900000,0 900000,900000 0,900000 Circle closed filled hole 300000,300000,200000 "
         "Circle closed filled 300000,300000,100000"},
    };
    for (const auto& [shapes, pieces] : cases)
        EXPECT_EQ(pieces, std::string(TextOf(Join(Unite(Shapes(shapes)))))) << shapes;
}

// They overlap by little, where polygons with their corners on the arcs would lie apart.
TEST(Union, KeepsRoundShapesInContact)
{
    const std::pair<const char*, std::size_t> cases[] = {
        {"Circle closed filled 0,0,100250|Circle closed filled 141421,141421,100250", 1},
        {"Circle closed filled 0,0,100250|Circle closed filled 121752,158670,100250", 1},
        {"Circle closed filled 0,0,98000|Circle closed filled 121752,158670,98000", 2},
        // A corner over the edge of a round hole.
        {"Circle closed filled 0,0,300000 Circle closed filled hole 0,0,110000|"
         "Polygon closed filled 101904,42210 0,10000 10000,0",
         1},
        // A corner at the outside of a bend, which is narrower than the pen.
        {"Polygon width=900000 300000,0 0,300000,0,0,300000|Polygon closed filled 559082,499627 900000,700000 "
         "800000,800000",
         1},
    };
    for (const auto& [shapes, pieces] : cases)
        EXPECT_EQ(pieces, Unite(Shapes(shapes)).size()) << shapes;
}

// Clients may send the end of one arc and the start of the next, with or without a rounding error between them.
TEST(Union, KeepsCornersBetweenArcsThatAreSentTwice)
{
    const std::string right = ",-353553,353553,500000 ", left = ",353553,353553,500000 ";
    for (const std::string& leaf : {
             "0,0" + left + "0,707106" + right,
             "0,0" + left + "0,707106" + right + "0,707106",
             "0,0" + left + "0,707106" + right + "0,707106 0,707106 0,707106",
             "0,0" + left + "0,707106" + right + "-1,707106",
             "-1,707106 0,0" + left + "0,707106" + right,
         }) {
        const std::string land = Box(-50000, 702106, 50000, 790000);
        EXPECT_EQ(1, Unite(Shapes("Polygon closed filled " + leaf + "|" + land)).size()) << leaf;
    }
}

TEST(Union, KeepsHolesOfVeryShortArcs)
{
    for (const int arcs : {1000, 10000}) {
        const double radius = 10000;
        Geometry ring = {Disc(0, 0, 2 * radius), {.closed = true, .filled = true, .hole = true, .vertices = {}}};
        for (int i = 0; i < arcs; ++i) {
            const double angle = 2 * std::numbers::pi * i / arcs;
            ring[1].vertices.push_back(
                {std::round(radius * std::cos(angle)), std::round(radius * std::sin(angle)), true, 0, 0, radius});
        }
        EXPECT_EQ(2, Unite({ring, {Disc(0, 0, 0.99 * radius)}}).size()) << arcs;
    }
}

TEST(Subtraction, LeavesWhatNoCutterCovers)
{
    const std::tuple<std::string, std::string, const char*> cases[] = {
        {Box(0, 0, 100, 20), Box(40, -10, 60, 30), "800 800"},
        {Box(0, 0, 20, 20), Box(0, 10, 10, 20) + "|" + Box(10, 0, 20, 10), "100 100"},
        {Box(0, 0, 100, 100), Box(200, 0, 300, 100), "10000"},
        {Box(0, 0, 100, 100), Box(-10, 0, 50, 100) + "|" + Box(50, 0, 110, 100), ""},
        {Box(0, 0, 100, 100), Box(10, 10, 30, 30) + "|" + Box(20, 20, 40, 40) + "|" + Box(60, 60, 70, 70),
         "10000-700-100"},
        // One cutter divides a bar that another one touches.
        {Box(3, 6, 6, 7), Box(4, 6, 5, 7) + "|" + Box(2, 6, 3, 7), "1 1"},
        // Cutters with a hole leave an island, unless another cutter lies there.
        {Box(0, 0, 100, 100), Box(20, 20, 80, 80) + Hole(40, 40, 60, 60), "10000-3600 400"},
        {Box(0, 0, 100, 100), Box(20, 20, 80, 80) + Hole(40, 40, 60, 60) + "|" + Box(30, 30, 70, 70), "10000-3600"},
        // Cutters in a hole, over its edge, and in an island.
        {Box(0, 0, 100, 100) + Hole(20, 20, 80, 80) + Box(40, 40, 60, 60),
         Box(25, 25, 35, 35) + "|" + Box(70, 30, 90, 40) + "|" + Box(45, 45, 55, 55), "10000-3700 400-100"},
        // The outlines of one shape may overlap.
        {Box(0, 0, 20, 20) + Box(10, 0, 30, 20), Box(5, 5, 25, 15), "600-200"},
        {Box(0, 0, 20, 20), "", "400"},
        {"", Box(0, 0, 20, 20), ""},
    };
    for (const auto& [shape, cutters, sizes] : cases)
        EXPECT_EQ(sizes, Sizes(Subtract(Figures(shape.c_str()), Shapes(cutters)))) << shape << "minus " << cutters;

    EXPECT_EQ(
        "Rectangle closed filled 0,0 900000,0 900000,900000 0,900000 Circle closed filled hole 300000,300000,9999",
        TextOf(Subtract(Figures("Rectangle closed filled 0,0 900000,0 900000,900000 0,900000"),
                        Shapes("Circle closed filled 300000,300000,9999"))));
}

// Tracks cut islands off it, with pads and further tracks in them.
TEST(Subtraction, LeavesAPourThatIsTheSameWhenReadAgain)
{
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    const auto upTo = [&random](int last) { return std::uniform_int_distribution(0, last)(random); };
    const auto areaOf = [](const Geometry& copper) {
        double area = 0;
        for (const Figure& figure : copper)
            area += AreaOf(figure);
        return area;
    };
    for (int run = 0; run < 5; ++run) {
        const int size = 2000, width = 4;
        std::vector<Geometry> cutters;
        for (int i = 0; i < 3000; ++i) {
            const int left = upTo(size), bottom = upTo(size), length = i < 600 ? upTo(300) + 1 : width;
            const bool upright = i % 2;
            cutters.push_back(Figures(
                Box(left, bottom, left + (upright ? width : length), bottom + (upright ? length : width)).c_str()));
        }
        const Geometry pour = Subtract(Figures(Box(0, 0, size, size).c_str()), cutters);
        EXPECT_EQ(areaOf(pour), areaOf(Join(Unite(Parts(pour)))));
    }
}

namespace {

// A board of square fields that are copper or not.
class Raster {
public:
    static constexpr int size = 20;

    void Set(int left, int bottom, int right, int top, bool copper)
    {
        for (int x = left; x < right; ++x)
            std::fill(&m_fields[x][bottom], &m_fields[x][top], copper);
    }

    void Compare(const std::vector<Geometry>& pieces) const
    {
        const std::vector<Cover> covers(pieces.begin(), pieces.end());
        for (int x = 0; x < size; ++x)
            for (int y = 0; y < size; ++y)
                ASSERT_EQ(m_fields[x][y], std::ranges::count_if(covers,
                                                                [=](const Cover& cover) {
                                                                    return cover.Distance({x + 0.5, y + 0.5}) < 0;
                                                                }))
                    << x << ',' << y;
        // Fields that share a side are in one piece. Those that only share a corner may be, if a hole lies between.
        EXPECT_GE(CountPieces(false), int(pieces.size()));
        EXPECT_LE(CountPieces(true), int(pieces.size()));
    }

private:
    int CountPieces(bool byCorners) const
    {
        Raster left = *this;
        int count = 0;
        for (int x = 0; x < size; ++x)
            for (int y = 0; y < size; ++y)
                count += left.Clear(x, y, byCorners);
        return count;
    }

    // Clears the piece with this field; false if there is none.
    bool Clear(int x, int y, bool byCorners)
    {
        if (x < 0 || y < 0 || x == size || y == size || !std::exchange(m_fields[x][y], false))
            return false;
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy)
                if (byCorners || dx == 0 || dy == 0)
                    Clear(x + dx, y + dy, byCorners);
        return true;
    }

    bool m_fields[size][size] = {};
};

} // namespace

TEST(Union, AgreesWithARaster)
{
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    const auto upTo = [&random](int last) { return std::uniform_int_distribution(0, last)(random); };
    for (int run = 0; run < 200 && !testing::Test::HasFailure(); ++run) {
        Raster raster;
        Geometry copper;
        for (int step = 0; step < 6; ++step) {
            const bool add = step % 2 == 0;
            std::vector<Geometry> boxes;
            for (int i = upTo(8); i >= 0; --i) {
                const int left = upTo(Raster::size - 1), bottom = upTo(Raster::size - 1);
                const int right = std::min(left + 1 + upTo(7), Raster::size);
                const int top = std::min(bottom + 1 + upTo(7), Raster::size);
                boxes.push_back(Figures(Box(left, bottom, right, top).c_str()));
                raster.Set(left, bottom, right, top, add);
            }
            if (add) {
                boxes.push_back(copper);
                const std::vector<Geometry> pieces = Unite(boxes);
                raster.Compare(pieces);
                copper = Join(pieces);
            } else {
                copper = Subtract(copper, boxes);
                raster.Compare(Parts(copper));
            }
        }
    }
}

namespace {

// Tracks, pads, rings and planes with holes, at random places of a board.
class RandomBoard {
public:
    explicit RandomBoard(unsigned seed) : m_random(seed) {}

    double Number(double from, double to) { return std::round(std::uniform_real_distribution(from, to)(m_random)); }
    SYS_DoublePoint Place() { return {Number(0, size), Number(0, size)}; }

    Geometry Small()
    {
        const auto [x, y] = Place();
        const double width = Number(1e5, 5e5);
        Figure figure = Disc(x, y, width);
        switch (m_random() % 4) {
        case 0:
            break;
        case 1:
            figure.filled = false;
            figure.width = 90000;
            break;
        default:
            figure = {.type = EGeomType::Segment,
                      .width = width,
                      .vertices = {{x, y}, {x + Number(-2e6, 2e6), y + Number(-2e6, 2e6)}}};
        }
        return {figure};
    }

    // With waves at its border, and holes that don't reach it.
    Geometry Plane()
    {
        const auto [x, y] = Place();
        const double radius = Number(size / 8, size / 3);
        Figure outline = {.closed = true, .filled = true, .vertices = {}};
        for (double angle = 0; angle < 6.28; angle += 0.1) {
            const double distance = radius * (1 + 0.1 * std::sin(8 * angle));
            outline.vertices.push_back({x + distance * std::cos(angle), y + distance * std::sin(angle)});
        }
        Geometry plane = {outline};
        const double step = 3e6;
        for (double dx = -radius / 2; dx < radius / 2; dx += step)
            for (double dy = -radius / 2; dy < radius / 2; dy += step)
                plane.push_back(Disc(x + dx, y + dy, Number(2e5, 9e5), true));
        return plane;
    }

    static constexpr double size = 3e7;

private:
    std::mt19937 m_random;
};

} // namespace

TEST(Union, CoversTheSamePointsAsManyShapesTogether)
{
    for (unsigned seed = 1; seed <= 4; ++seed) {
        RandomBoard board(seed + 4 * GTEST_FLAG_GET(random_seed));
        std::vector<Geometry> shapes, cutters;
        for (int i = 0; i < 3; ++i)
            shapes.push_back(board.Plane());
        for (int i = 0; i < 600; ++i) {
            shapes.push_back(board.Small());
            cutters.push_back(board.Small());
        }
        cutters.push_back(board.Plane());

        const Geometry united = Join(Unite(shapes));
        const Geometry rest = Subtract(united, cutters);
        std::vector<Cover> added, taken;
        for (const Geometry& shape : shapes)
            added.emplace_back(shape, 100);
        for (const Geometry& cutter : cutters)
            taken.emplace_back(cutter, 100);
        const Cover covered(united, 100), left(rest, 100);
        const auto distance = [](const std::vector<Cover>& covers, SYS_DoublePoint point) {
            double least = INFINITY;
            for (const Cover& cover : covers)
                least = std::min(least, cover.Distance(point));
            return least;
        };
        for (int i = 0; i < 250; ++i) {
            const SYS_DoublePoint point = board.Place();
            const double toAdded = distance(added, point), toTaken = distance(taken, point);
            const double tolerance = 220;
            if (std::abs(toAdded) < tolerance || std::abs(toTaken) < tolerance)
                continue;
            ASSERT_EQ(toAdded < 0, covered.Distance(point) < 0) << seed << " at " << point.x << ',' << point.y;
            ASSERT_EQ(toAdded < 0 && toTaken > 0, left.Distance(point) < 0)
                << seed << " at " << point.x << ',' << point.y;
        }
    }
}

// In a single call, either keeps the clipping library busy for half a minute.
TEST(Union, TakesPilesAndPlanesInItsStride)
{
    std::vector<Geometry> pile, antipads;
    for (int i = 0; i < 3000; ++i)
        pile.push_back({Disc(i * 7919 % 100000, i * 7907 % 100000, 300000)});
    EXPECT_EQ(1, Unite(pile).size());

    for (int i = 0; i < 40000; ++i)
        antipads.push_back({Disc(i % 200 * 1e6, i / 200 * 1e6, 400000)});
    const Geometry plane = Figures(Box(-500000, -500000, 199500000, 199500000).c_str());
    EXPECT_EQ(1 + antipads.size(), Subtract(plane, antipads).size());
}

// A single line, as clients send it: a cut leads up each column of clearances and back.
static Geometry FillWithCuts(int size)
{
    const double side = 100 * size;
    std::vector<Vertex> line;
    const auto go = [&line](std::initializer_list<Vertex> corners) { line.insert(line.end(), corners); };
    for (double x = 50; x < side; x += 100) {
        go({{x, 0}});
        for (double y = 20; y < side; y += 100)
            go({{x, y}, {x - 30, y + 30}, {x, y + 60}});
        for (double y = side - 20; y > 0; y -= 100)
            go({{x, y}, {x + 30, y - 30}, {x, y - 60}});
        go({{x, 0}});
    }
    go({{side, 0}, {side, side}, {0, side}, {0, 0}});
    return {{.closed = true, .filled = true, .vertices = line}};
}

TEST(Union, TakesClearancesBehindCutsAboutAsFastAsHoles)
{
    const std::vector<Geometry> cuts = {FillWithCuts(100)}, holes = Unite(cuts);
    ASSERT_EQ(1, holes.size());
    EXPECT_EQ(1 + 100 * 100, holes[0].size());
    const auto timeOfUnion = [](const std::vector<Geometry>& pieces) { return TimeOf([&] { Unite(pieces); }); };
    EXPECT_TRUE(IsAsFast(timeOfUnion, cuts, holes));
}
