/*
 * Checks how the geometry of a trace becomes original paths, one for each step, and how these are
 * cut into paths with outlines and trace records. Coordinates are divided by ten and rounded on
 * the way into the database, and many cases turn on what that rounding does to short steps and
 * arcs. Other cases follow the paths into nets and tie leg relations, replace or delete them, and
 * interrupt their creation. PathsIn(design) also compares the numbers of outlines and records with
 * those of the paths, so a leftover of any of these types fails a count.
 */
#include "tests/schema/board/routing.h"

#include <cmath>
#include <random>

using namespace client;
using namespace routing;
using namespace qor_ns;

namespace {

constexpr auto Trace = Uid<DVQ_BeoTrace>;
constexpr auto Net = Uid<DVQ_BeoNet>;
constexpr auto Leg = Uid<DVQ_BeoTieleg>;

class BeoTrace : public testing::Test {
protected:
    BeoTrace() { ReceiveLayers(design); }

    // Repeated calls update the same Trace(1), so later cases in a test replace the geometry of
    // earlier ones.
    DVQ_BeoTrace Receive(const std::vector<Call>& calls)
    {
        design.Receive({Trace(1), calls});
        return design.Get<DVQ_BeoTrace>(1);
    }

    Design design;
};

template <class T> std::string EndsOf(const T& object)
{
    const SYS_Point start = object.GetEnd(0), end = object.GetEnd(1);
    return FormattedString("%d,%d>%d,%d", start.x, start.y, end.x, end.y);
}

std::string StepsOf(const DVQ_BeoTrace& trace)
{
    std::string steps;
    for (DVQ_OriginalPath original; trace.GetNextOriginalPath(&original);)
        steps += (steps.empty() ? "" : " ") + EndsOf(original);
    return steps;
}

// Whether the object's own shape is filled, and its width.
std::pair<bool, double> PenOf(const sdb::Handle& object)
{
    SCL::cSharedPtr<sdb::iGeomIter> shape;
    if (!object.GetHandle()->GetShape(shape.Receive()) || !shape->GetFirstGeom())
        return {false, None};
    return {shape->IsFilled(), shape->GetWidth()};
}

// Does something when it hears of the nth change of a type's objects.
class Meddler : SCL::tListener<SCL::iListener> {
public:
    Meddler(Design& design, const sdb::DBUID* type, int nth, std::function<void()> deed)
        : m_left(nth), m_deed(std::move(deed))
    {
        design.GetObject()->ChangesOf(type)->AddListener(this);
    }
    bool HasActed() const { return m_left <= 0; }

private:
    void OnEvent(int, void*, void*) override
    {
        if (--m_left == 0)
            m_deed();
    }

    int m_left;
    std::function<void()> m_deed;
};

} // namespace

TEST_F(BeoTrace, MakesFiveObjectsOfALine)
{
    // The ends show the rounding: 995 becomes 100 and -2004 becomes -200. The geometry's pen of
    // 200 sets the width of 20, and the 900 on the polyline has no effect.
    const auto trace = Receive({Track(DVQ_Polyline::Line({{995, -2004}, {5000, -2004}}).SetWidth(900), Bottom)});
    EXPECT_EQ(Counts(1, 1), PathsIn(design));
    // The trace has no shape itself. Its extents, checked at the end, come from its paths.
    EXPECT_EQ(None, GeomLayerOf(trace));

    DVQ_OriginalPath original;
    DVQ_OriginalPathOutline originalOutline;
    DVQ_Path path;
    DVQ_PathOutline outline;
    DVQ_Trace record;
    ASSERT_TRUE(trace.GetNextOriginalPath(&original) && original.GetOriginalPathOutline(&originalOutline) &&
                original.GetNextPath(&path) && path.GetPathOutline(&outline) && path.GetNextTrace(&record));

    for (const std::string& ends : {EndsOf(original), EndsOf(path), EndsOf(record)})
        EXPECT_EQ("100,-200>500,-200", ends);
    EXPECT_EQ(std::tuple(20, 0, 1), std::tuple(path.GetWidth(), path.IsTieLeg(), path.IsArcApproximation()));
    EXPECT_EQ(std::pair(int(Bottom), int(Bottom)), std::pair(LayerOf(original), LayerOf(path)));

    const std::pair<const sdb::Handle*, bool> shapes[] = {
        {&original, false}, {&originalOutline, true}, {&path, false}, {&outline, true}};
    for (const auto& [object, isOutline] : shapes) {
        SCOPED_TRACE(object->GetTypeTitle());
        EXPECT_EQ(2, GeomLayerOf(*object));
        // A path is a line with a pen, while an outline is a filled area without one. Both cover
        // the same box, half a width of 10 around the line.
        EXPECT_EQ(std::pair(isOutline, isOutline ? 0.0 : 20.0), PenOf(*object));
        EXPECT_EQ((SYS_Box{90, -210, 510, -190}), ExtentsOf(*object));
    }
    EXPECT_EQ((SYS_Box{90, -210, 510, -190}), ExtentsOf(trace));
}

TEST_F(BeoTrace, HasAnOriginalPathForEachStepOfItsLastGeometry)
{
    using P = DVQ_Polyline;
    // A step whose ends round to the same point is dropped: 104 becomes 10 like 100, so the next
    // step starts at 10,0. A polygon gets its closing step and a circle becomes two halves, but an
    // arc that ends where it starts gives nothing.
    const std::pair<std::vector<P>, const char*> cases[] = {
        {{P::Line({{0, 0}, {100, 0}, {100, 50}})}, "0,0>10,0 10,0>10,5"},
        {{P::Line({{0, 0}, {100, 0}, {100, 0}, {104, 0}, {100, 50}})}, "0,0>10,0 10,0>10,5"},
        {{P::Line({{70, 70}, {70, 70}})}, ""},
        {{P::Polygon({{0, 0}, {100, 0}, {0, 50}})}, "0,0>10,0 10,0>0,5 0,5>0,0"},
        {{P::Line({{70, 70}})}, ""},
        {{P::Circle({0, 0}, 100)}, "10,0>-10,0 -10,0>10,0"},
        {{P()}, ""},
        {{P::Line({{100, 0}}).ArcTo({100, 0}, {0, 0}, 100).LineTo({200, 0})}, "10,0>20,0"},
        {{}, ""},
        {{P::Line({{0, 0}, {100, 0}}), P::Line({{0, 50}, {100, 50}})}, "0,0>10,0 0,5>10,5"},
    };
    for (const auto& [polylines, steps] : cases) {
        DVQ_Geometry geometry;
        geometry.SetLayer(Top).SetWidth(20);
        for (const P& polyline : polylines)
            geometry.Add(polyline);
        const auto trace = Receive({Shape(geometry)});
        EXPECT_EQ(steps, StepsOf(trace));
        // The design holds no more original paths than the trace does, so those of the previous
        // case are gone.
        EXPECT_EQ(trace.GetOriginalPathCount(), PathsIn(design).first) << steps;
    }
}

// The radius is a millimetre. A piece that leaves it by 127 units spans 5.776 degrees.
TEST_F(BeoTrace, CutsAnArcIntoAChainOfPieces)
{
    // The number of pieces is the angle divided by 5.776 degrees, rounded up: 90 degrees give 15.6
    // and so 16 pieces, and the 270 degrees of the other way round give 47. A positive radius
    // turns counterclockwise. The extents add half the pen, 10 units, to the arc's real reach,
    // such as 100010 where it crosses an axis.
    const struct {
        DVQ_Point start, end;
        int turn, pieces;
        SYS_Box extents;
    } cases[] = {
        {{1000000, 0}, {0, 1000000}, 1, 16, {-10, -10, 100010, 100010}},
        {{1000000, 0}, {0, 1000000}, -1, 47, {-100010, -100010, 100010, 100010}},
        {{951057, -309017}, {0, -1000000}, 1, 50, {-100010, -100010, 100010, 100010}},
        {{951057, -309017}, {0, -1000000}, -1, 13, {-10, -100010, 95116, -30892}},
        {{-600000, 800000}, {-600000, -800000}, 1, 19, {-100010, -80010, -59990, 80010}},
        {{-1000000, 0}, {1000000, 0}, -1, 32, {-100010, -10, 100010, 100010}},
    };
    for (const auto& [start, end, turn, pieces, extents] : cases) {
        SCOPED_TRACE(pieces);
        const auto trace = Receive({Track(DVQ_Polyline::Line({start}).ArcTo(end, {0, 0}, turn * 1000000))});
        EXPECT_EQ(Counts(1, pieces), PathsIn(design));
        EXPECT_EQ(extents, ExtentsOf(trace));

        DVQ_OriginalPath original;
        trace.GetNextOriginalPath(&original);
        SYS_Point reached = original.GetEnd(0);
        for (DVQ_Path path; original.GetNextPath(&path);) {
            const SYS_Point next = path.GetEnd(1);
            EXPECT_EQ(reached, path.GetEnd(0));
            // Rounding moves an end by up to half a unit in each direction, hence the tolerance.
            EXPECT_NEAR(100000, std::hypot(next.x, next.y), 1.5);
            // The sign of the cross product shows that the piece turns the right way. It is
            // computed in double because products near 10000000000 don't fit an int.
            EXPECT_GT(turn * (double(reached.x) * next.y - double(reached.y) * next.x), 0);
            reached = next;
        }
        EXPECT_EQ(original.GetEnd(1), reached);
    }
}

TEST_F(BeoTrace, MakesNoCircleOfAShortArcWhoseEndsSwapInRounding)
{
    // The ends round to 99,10 and 100,10. Seen from the centre, the start was at 5.75 degrees and
    // the end at 5.91, but after rounding they are at 5.77 and 5.71. Taking the angles from the
    // rounded points would send the arc almost all the way round.
    const auto trace = Receive({Track(DVQ_Polyline::Line({{994, 100}}).ArcTo({995, 103}, {0, 0}, 1000))});
    EXPECT_EQ("99,10>100,10", StepsOf(trace));
    EXPECT_EQ(Counts(1, 1), PathsIn(design));
}

TEST_F(BeoTrace, HasPathsOnlyOnAnElectricalLayer)
{
    // Deleted still has its electrical number 3, so its paths lie on that geometry layer without a
    // BeoLayer. The plain 3 is no layer's UID here and gives no paths.
    const struct {
        int sent, steps, geomLayer = None, layer = None;
    } cases[] = {{Bottom, 2, 2, Bottom}, {Deleted, 2, 3, None}, {Silk, 0}, {3, 0}, {Beyond, 0}, {-1, 0}};
    for (const auto& [sent, steps, geomLayer, layer] : cases) {
        SCOPED_TRACE(sent);
        // The second geometry replaces the three steps on Top even when its own layer allows no
        // paths.
        Receive({Track(3, Top), Track(2, sent)});
        EXPECT_EQ(Counts(steps, steps), PathsIn(design));
        EXPECT_EQ(Counts(0, 0), PathsIn(design.Get<DVQ_BeoLayer>(Top)));
        for (DVQ_Path path; path.GetNext(&design);)
            EXPECT_EQ(std::pair(geomLayer, layer), std::pair(GeomLayerOf(path), LayerOf(path)));
    }
}

TEST_F(BeoTrace, BringsItsPathsIntoItsNet)
{
    for (const Way way : {AsChild, AsParent})
        InEveryOrder(
            {Relation(Net(1), Trace(1), way), {Trace(1), {Track(2)}}, {Trace(1), {Track(2, Bottom)}}},
            [&](Design& board) {
                EXPECT_EQ(Counts(2, 2), PathsIn(board.Get<DVQ_BeoNet>(1)));
                // A trace belongs to one net in this way, so a relation to the second takes the
                // paths out of the first.
                board.Receive(Relation(Net(2), Trace(1), way));
                EXPECT_EQ(Counts(0, 0), PathsIn(board.Get<DVQ_BeoNet>(1)));
                EXPECT_EQ(Counts(2, 2), PathsIn(board.Get<DVQ_BeoNet>(2)));
            },
            ReceiveLayers);

    Receive({Track(2)});
    // A strong relation counts the trace in the net but leaves its paths outside.
    design.Receive(Relation(Net(1), Trace(1), AsStrongParent));
    EXPECT_EQ(1, design.Get<DVQ_BeoNet>(1).GetBeoTraceCount());
    EXPECT_EQ(Counts(0, 0), PathsIn(design.Get<DVQ_BeoNet>(1)));
}

TEST_F(BeoTrace, TakesItsPathsAlongWhileItWaitsForADeletedNet)
{
    for (const DVQ_UID track : {Trace(1), Leg(1)}) {
        design.Receive({track, {Parent(Net(1)), Track(2)}});
        design.Receive({Net(2)});
        // The net is deleted directly and not through the interface. The next relation names a net
        // that isn't there, so the paths leave Net(1) at once and join Net(2) when it is received
        // again.
        design.Find(Net(2))->Delete();
        design.Receive({track, {Parent(Net(2))}});
        EXPECT_EQ(Counts(0, 0), PathsIn(design.Get<DVQ_BeoNet>(1)));
        design.Receive({Net(2)});
        EXPECT_EQ(Counts(2, 2), PathsIn(design.Get<DVQ_BeoNet>(2)));
        design.OnDeleteObject(track);
    }
}

TEST_F(BeoTrace, GivesATieLegThePathsThatItHas)
{
    // The first call of the relation is taken out so that it can follow Track within one update.
    const Call strong = Relation(Leg(1), Trace(1), AsStrongParent).calls[0];
    // The leg gets the paths that exist when the plain relation arrives: two original paths and
    // two paths make 4. Paths made after the relation are not handed over.
    const std::pair<std::vector<Call>, int> cases[] = {
        {{Track(2), Parent(Leg(1))}, 4}, {{Parent(Leg(1)), Track(2)}, 0}, {{Track(2), strong}, 0}};
    for (const auto& [calls, expected] : cases) {
        Receive(calls);
        int held = 0;
        DVQ_BeoTieleg leg;
        for (DVQ_OriginalPath original; original.GetNext(&design);)
            held += original.GetParentParent(&leg);
        for (DVQ_Path path; path.GetNext(&design);)
            held += path.GetParentParent(&leg);
        EXPECT_EQ(expected, held);
    }
}

TEST_F(BeoTrace, LeavesNothingBehind)
{
    Receive({Parent(Net(1)), Track(DVQ_Polyline::Circle({0, 0}, 5000))});
    design.OnDeleteObject(Trace(1));
    EXPECT_EQ(Counts(0, 0), PathsIn(design));
    SCL::cSharedPtr<sdb::iGeomIter> shapes;
    // The circle has a radius of 500 units, so this box would find any shape left on the geometry
    // layer of Top.
    EXPECT_FALSE(design.GetGeomLayer(1)->GetObjects(-1000, -1000, 1000, 1000, nullptr, 0, shapes.Receive()));
}

TEST_F(BeoTrace, LeavesNothingBehindWhenAListenerDeletesItHalfway)
{
    for (const sdb::TypeFacts* type : {&SDB_OriginalPath::Facts, &SDB_OriginalPathOutline::Facts, &SDB_Path::Facts,
                                       &SDB_PathOutline::Facts, &SDB_Trace::Facts})
        for (int nth = 1; nth <= 6; ++nth) {
            SCOPED_TRACE(type->name + std::to_string(nth));
            auto trace = Receive({Track(1)});
            // It starts to listen after the first Track, so the changes it counts come from
            // replacing one step by six. Deleting the trace at each of them stops the work at a
            // different point.
            const Meddler meddler(design, type->id, nth, [&] { trace.Delete(); });
            Receive({Track(6)});
            // Without this the counts could pass although nothing had interfered.
            ASSERT_TRUE(meddler.HasActed());
            EXPECT_EQ(Counts(0, 0), PathsIn(design));
        }
}

TEST_F(BeoTrace, TakesAGeometryInSilenceAndOnlyWhileItIsCurrent)
{
    design.OnAddObject(Trace(1));
    EXPECT_EQ("", LogOf([&] { Track(2)(design); }));
    EXPECT_EQ(0, design.OnAddGeometry(nullptr));
    design.OnEndObjectUpdate();
    EXPECT_EQ(2, Track(3)(design));
    EXPECT_EQ(Counts(2, 2), PathsIn(design));
}

// Centres and radii that don't fit the ends, points that round to one, and the edges of the range.
TEST_F(BeoTrace, MakesAnUnbrokenChainOfAnyStep)
{
    // The fixed seed keeps the random numbers the same from run to run.
    std::mt19937 random(1);
    const auto number = [&] {
        constexpr std::int32_t choice[] = {0, 0, 4, 5, -14, 30, 1000, -1000, 77777};
        // About one number in 60 is an extreme of the range. The rest come from a short list, so
        // that points often coincide.
        return random() % 60 ? choice[random() % std::size(choice)] : random() % 2 ? INT32_MAX : -INT32_MAX;
    };
    for (int round = 0; round < 200 && !HasFailure(); ++round) {
        SCOPED_TRACE(round);
        auto line = DVQ_Polyline::Line({{number(), number()}});
        line.ArcTo({number(), number()}, {number(), number()}, number()).LineTo({number(), number()});
        const auto trace = Receive({Shape(DVQ_Geometry().SetLayer(Top).SetWidth(number()).Add(line))});
        for (DVQ_OriginalPath original; trace.GetNextOriginalPath(&original);) {
            SYS_Point reached = original.GetEnd(0);
            for (DVQ_Path path; original.GetNextPath(&path); reached = path.GetEnd(1))
                EXPECT_EQ(reached, path.GetEnd(0));
            // This also fails for an original path without pieces, unless its two ends are the
            // same.
            EXPECT_EQ(original.GetEnd(1), reached);
        }
    }
}
