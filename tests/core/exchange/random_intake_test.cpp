#include "platform/utility/exception.h"
#include "schema/analysis/OriginalPath.h"
#include "schema/analysis/Path.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoTrace.h"
#include "tests/schema/client.h"

#include <map>
#include <random>

using namespace client;
using namespace qor_ns;

namespace {

// Sends any callback at any time. With few UIDs and names, most of them meet what is there.
class Chatter {
public:
    // It sends mostly objects of the usual types, else of those that come second, or of any one at all.
    Chatter(unsigned seed, std::vector<int> usual, std::vector<int> second)
        : m_random(seed), m_usual(std::move(usual)), m_second(std::move(second))
    {
    }

    void Send(DVQ_Database& to)
    {
        switch (Below(20)) {
        case 0:
            return void(to.OnAddObject(Next()));
        case 1:
        case 2:
        case 3:
            return void(to.OnModifyObject(Next()));
        case 4:
            return SendRare(to);
        case 5:
        case 6:
        case 7:
            return void(
                to.OnSetAttributeString(53, Of({"A", "A", "A", "A_(1)", "A.A", "B", "", (const char*)nullptr})));
        case 8:
        case 9:
            return void(to.OnSetAttributeLong(2061, Below(8)));
        case 10:
        case 11:
            return SendAttribute(to);
        case 12:
            return SendGeometry(to);
        default:
            using In = DVQ_InputInterface;
            const auto relate = Of({&In::OnAddChildRelation, &In::OnAddStrongChildRelation, &In::OnAddParentRelation,
                                    &In::OnAddStrongParentRelation});
            (to.*relate)(Any());
        }
    }

private:
    int Below(std::size_t end) { return int(m_random() % end); }
    template <class T> T Of(std::initializer_list<T> choice) { return choice.begin()[Below(choice.size())]; }

    const sdb::TypeFacts& AnyType()
    {
        for (const std::vector<int>* codes : {&m_usual, &m_second})
            if (Below(4))
                return **std::ranges::find(sdb::AllTypes, (*codes)[Below(codes->size())], &sdb::TypeFacts::code);
        return *sdb::AllTypes[Below(sdb::AllTypes.size())];
    }
    DVQ_UID UidOf(const sdb::TypeFacts& type) { return {Below(&type == &SDB_BeoPin::Facts ? 60 : 4) - 1, type.code}; }
    DVQ_UID Any() { return UidOf(AnyType()); }
    DVQ_UID Next() { return UidOf(*(m_type = &AnyType())); }

    std::int32_t Number() { return Below(8) ? Below(20) - 1 : Of({INT32_MIN, INT32_MAX, 65535, 65536, 256}); }

    void SendAttribute(DVQ_Database& to)
    {
        const sdb::PropertyFacts& property = m_type->properties[Below(m_type->properties.size())];
        const auto code = std::int16_t(Below(2) ? property.code : Of({45, 55, 2038, 2049, 2077, 2092}));
        const std::int32_t number = Number();
        to.OnSetAttributeChar(code, char(number));
        to.OnSetAttributeShort(code, std::int16_t(number));
        to.OnSetAttributeLong(code, number);
        to.OnSetAttributeString(code, "B");
        to.OnSetAttributeDouble(code, number);
        to.OnSetAttributePoint(code, {number, number});
        to.OnSetAttributeDateTime(code, nullptr);
        to.OnSetAttributeBool(code, number % 2);
        to.OnSetAttributeMeasure(code, number);
        to.OnSetAttributeDMeasure(code, number);
        to.OnSetAttributeAngle(code, number);
        to.OnSetAttributeUID(code, Any());
    }

    DVQ_Point Point()
    {
        return Below(50) ? DVQ_Point(Below(5) * 2000, Below(5) * 2000) : DVQ_Point(Number(), Number());
    }

    // Its arcs needn't fit their ends.
    DVQ_Polyline AnyPolyline()
    {
        DVQ_Polyline line =
            Of({DVQ_Polyline(), DVQ_Polyline::Box(Point(), Point()), DVQ_Polyline::Circle({0, 0}, Below(3) * 1000),
                DVQ_Polyline::Line({Point(), Point()}), DVQ_Polyline::Polygon({Point(), Point(), Point()})});
        for (int more = line.IsBox() || line.IsCircle() ? 0 : Below(3); more > 0; --more)
            Below(2) ? line.LineTo(Point()) : line.ArcTo(Point(), Point(), Of({2000, -2000, Number()}));
        return line;
    }

    void SendGeometry(DVQ_Database& to)
    {
        DVQ_Geometry geometry;
        geometry.SetLayer(Below(3) ? Below(3) + 1 : Number());
        geometry.SetWidth(Below(20) ? Of({0, 0, 30, 3000}) : Number());
        geometry.SetFilled(Below(2));
        for (int count = Of({0, 1, 1, 1, 2, 3}); count > 0; --count)
            geometry.Add(AnyPolyline());
        to.OnAddGeometry(Below(10) ? &geometry : nullptr);
    }

    void SendRare(DVQ_Database& to)
    {
        if (Below(3) == 0)
            to.OnDeleteObject(Next());
        if (Below(100) == 0)
            to.OnStartLoad();
        to.OnDeleteAttribute(53);
        to.OnDeleteRelation(Any());
        to.OnDeleteGeometry();
        to.OnStartCommand(0, Below(20) ? 1 : 2);
        try {
            to.OnEndObjectUpdate();
        } catch (const SYS_Exception&) {
            // the end of a multi-board outline
        }
    }

    std::mt19937 m_random;
    const std::vector<int> m_usual, m_second; // type codes
    const sdb::TypeFacts* m_type = &SDB_BeoPin::Facts;
};

// Both answer how many pins they have looked at.
int CheckCounts(const Design& design)
{
    int pins = 0;
    for (DVQ_BeoNet net; net.GetNext(&design);) {
        std::map<EPinType, int> recount;
        for (DVQ_BeoPin pin; net.GetNextBeoPin(&pin); ++pins)
            ++recount[pin.GetPinType()];
        for (int type = 0; type < 9; ++type)
            EXPECT_EQ(recount[EPinType(type)], net.GetPinsCountByType(EPinType(type))) << net.GetLogString();
    }
    return pins;
}

int CheckNames(const Design& design)
{
    std::set<std::string> names;
    for (DVQ_BeoComponent component; component.GetNext(&design);)
        for (DVQ_BeoPin pin; component.GetNextBeoPin(&pin);) {
            EXPECT_EQ(component.GetName() + "." + pin.SDB_BeoPin::GetShortName(), pin.GetName());
            EXPECT_TRUE(component.GetName().empty() || names.insert(pin.GetName()).second) << pin.GetName();
        }
    return int(names.size());
}

// The objects that the library makes for another one are neither missing nor left behind.
void CheckPaths(const Design& design)
{
    for (DVQ_OriginalPath original; original.GetNext(&design);) {
        DVQ_BeoTrace trace;
        EXPECT_TRUE(original.GetBeoTrace(&trace));
    }
    for (DVQ_Path path; path.GetNext(&design);) {
        DVQ_OriginalPath original;
        EXPECT_TRUE(path.GetOriginalPath(&original));
    }
    EXPECT_EQ(DVQ_OriginalPath::GetCount(&design), design.GetCount(&SchemaIds::DBUID_OriginalPathOutline));
    EXPECT_EQ(DVQ_Path::GetCount(&design), design.GetCount(&SchemaIds::DBUID_PathOutline));
    EXPECT_EQ(DVQ_Path::GetCount(&design), design.GetCount(&SchemaIds::DBUID_Trace));
}

void CheckCompletion(Design& design)
{
    const auto counts = [&] {
        std::map<std::string, std::int64_t> byType;
        for (const sdb::TypeFacts* type : sdb::AllTypes)
            byType[type->name] = design.GetCount(type->id);
        return byType;
    };
    design.OnEndLoad();
    for (DVQ_BeoPin pin; pin.GetNext(&design);) {
        DVQ_BeoComponent component;
        DVQ_BeoNet net;
        EXPECT_TRUE(pin.GetBeoComponent(&component) && component.IsPlaced() && pin.GetBeoNet(&net));
    }
    const auto first = counts();
    design.OnEndLoad();
    EXPECT_EQ(first, counts());
}

} // namespace

TEST(RandomIntake, KeepsTheCountsRightAndThePinNamesUnique)
{
    constexpr int seeds = 20, rounds = 50;
    int counted = 0, named = 0;
    for (unsigned seed = 0; seed < seeds && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Design design;
        design.SetThisClientId(1);
        if (seed % 4 == 3)
            design.SetOwnedType(Uid<DVQ_BeoNet>(0).type);
        // Components, nets and pins come first; then the types with rules about them.
        Chatter chatter(seed, {2013, 2032, 2039, 2039}, {22, 2029, 2033, 2036, 2054, 2056, 2058, 2070});
        for (int round = 0; round < rounds && !HasFailure(); ++round) {
            const auto send = [&] {
                for (int call = 0; call < 400; ++call)
                    chatter.Send(design);
            };
            round % 10 ? send() : void(LogOf(send));
            counted += CheckCounts(design);
            named += CheckNames(design);
        }
    }
    EXPECT_GT(counted, 10 * seeds * rounds);
    EXPECT_GT(named, 10 * seeds * rounds);
}

TEST(RandomIntake, EndsInACompleteBoard)
{
    constexpr int seeds = 12, rounds = 12;
    std::int64_t paths = 0, areas = 0;
    for (unsigned seed = 0; seed < seeds && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Design design;
        // Copper and its nets come first; then pads, components and what the end of a load reads.
        Chatter chatter(
            seed, {2014, 2032, 2036, 2041, 2054, 2056},
            {22, 2000, 2003, 2007, 2013, 2013, 2015, 2024, 2025, 2029, 2031, 2039, 2039, 2040, 2051, 3008, 3009, 3029});
        for (int round = 0; round < rounds && !HasFailure(); ++round) {
            design.OnStartLoad();
            for (int layer = 1; layer <= 3; ++layer)
                design.ReceiveLayer(layer, layer);
            for (int call = 0; call < 1000; ++call)
                chatter.Send(design);
            design.OnEndCommand();
            CheckCompletion(design);
            CheckPaths(design);
            CheckCounts(design);
            paths += DVQ_Path::GetCount(&design);
            areas += design.GetCount(&SchemaIds::DBUID_Area);
        }
    }
    EXPECT_GT(paths, seeds * rounds);
    EXPECT_GT(areas, seeds * rounds);
}
