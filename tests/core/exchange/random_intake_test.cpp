#include "platform/utility/exception.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "tests/schema/client.h"

#include <random>

using namespace client;
using namespace qor_ns;

namespace {

// Sends any callback at any time. With few UIDs and names, most of them meet what is there.
class Chatter {
public:
    explicit Chatter(unsigned seed) : m_random(seed) {}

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

    // Mostly a pin, a net or a component; else a type with rules, or any one at all.
    const sdb::TypeFacts& AnyType()
    {
        if (Below(4))
            return *Of({&SDB_BeoPin::Facts, &SDB_BeoPin::Facts, &SDB_BeoNet::Facts, &SDB_BeoComponent::Facts});
        if (Below(4))
            return **std::ranges::find(sdb::AllTypes, Of({22, 2029, 2033, 2036, 2054, 2056, 2058, 2070}),
                                       &sdb::TypeFacts::code);
        return *sdb::AllTypes[Below(sdb::AllTypes.size())];
    }
    DVQ_UID UidOf(const sdb::TypeFacts& type)
    {
        return {Below(&type == &SDB_BeoPin::Facts ? 60 : 4) - 1, std::int16_t(type.code)};
    }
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

    void SendGeometry(DVQ_Database& to)
    {
        DVQ_Geometry geometry;
        geometry.SetLayer(Number());
        geometry.SetWidth(Of({0, 0, 0, 30}));
        for (int count = Below(3); count > 0; --count)
            geometry.Add(Of({DVQ_Polyline(), DVQ_Polyline::Box({0, 0}, {Below(3) * 100, 100}),
                             DVQ_Polyline::Circle({0, 0}, Below(3) * 100), DVQ_Polyline::Line({{0, 0}, {500, 0}})}));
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
        Chatter chatter(seed);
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
