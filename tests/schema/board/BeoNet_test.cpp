/*
 * Checks what a net keeps about its pins and paths. It holds a count for each pin type, and these
 * must stay right whether a pin is included, excluded, retyped or deleted, and whether that
 * happens through a handle, the tables, a collection or a client. A fixture listens to the design
 * and records which electrical nets are announced along with such changes. The remaining tests
 * send nets as a client does and check the unconnected mark, the reported type and the paths that
 * come with a trace or a tieleg.
 */
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/OriginalPath.h"
#include "schema/analysis/Path.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoTieleg.h"
#include "schema/board/BeoTrace.h"
#include "tests/schema/client.h"

using namespace client;
using namespace qor_ns;

namespace {

constexpr auto Pin = Uid<DVQ_BeoPin>;
constexpr auto Net = Uid<DVQ_BeoNet>;

// Makes an object directly in the design, without the client's calls, so it has no number until a
// test sets one.
template <class T> T Made(const Design& design)
{
    T object;
    object.Create(&design);
    return object;
}

// Two nets, each of an electrical net of its own. The first one has a connector pin.
class Connector : SCL::tListener<SCL::iListener> {
public:
    // The listener is added last, so the changes made while setting up are not recorded in told.
    Connector()
    {
        for (int i : {0, 1}) {
            nets[i].Create(&design);
            m_electrical[i].Create(&design);
            m_electrical[i].IncludeBeoNet(nets[i]);
        }
        pin.Create(&design);
        pin.SetPinType(EPinType::Connector);
        nets[0].IncludeBeoPin(pin);
        design.AddListener(this, &SchemaIds::DBUID_ElecNet);
    }

    // Declared before the handles, so it is destroyed after them.
    Design design;
    DVQ_BeoNet nets[2];
    DVQ_BeoPin pin;
    std::string told; // the numbers of the nets whose electrical nets were

private:
    // Records an electrical net when its connector count is named in the mask of a property
    // change; other events are passed over. A handle that isn't the first net's is taken for the
    // second's, which holds because the fixture makes just two.
    void OnEvent(int event, void* object, void* mask) override
    {
        if (event == SDBAIF::PropertyChanged &&
            static_cast<SCL::iEventMask*>(mask)->Contains(SchemaIds::DBUID_ElecNet_ConnectorPinsCount.id))
            told += object == m_electrical[0].GetHandle() ? "0" : "1";
    }

    DVQ_ElecNet m_electrical[2];
};

// A collection built from the bare handle, so that a row can change the relation without calling
// the net's own methods.
SDB_BeoNet::cBeoPinCollection PinsOf(const DVQ_BeoNet& net)
{
    return {net.GetHandle(), true};
}

} // namespace

TEST(BeoNet, IsNotModifiedWhenAUserDeletesAPin)
{
    Connector connector;
    // Setting up has changed the net, so its mark is cleared first. Deleting the pin must lower
    // the count without setting the mark again.
    connector.nets[0].SetModified(0);
    connector.pin.Delete();
    EXPECT_EQ(0, connector.nets[0].GetPinsCountByType(EPinType::Connector));
    EXPECT_FALSE(connector.nets[0].IsModified());
}

TEST(BeoNet, CountsAPinHoweverItComesOrGoes)
{
    using C = Connector&;
    // Each row gives the deed, the connector counts of both nets afterwards, and the announcements
    // in their order. "01" means that the net the pin leaves is told before the one it joins. With
    // notifications off the count still falls to 0 but nothing is told, and writing the count
    // itself as 5 tells nothing either, since no pin has changed.
    const struct {
        const char* deed;
        void (*change)(Connector&);
        int first, second;
        const char* told;
    } cases[] = {
        {"included again", [](C c) { c.nets[0].IncludeBeoPin(c.pin); }, 1, 0, ""},
        {"moved", [](C c) { c.nets[1].IncludeBeoPin(c.pin); }, 0, 1, "01"},
        {"moved by the generated handle", [](C c) { c.nets[1].SDB_BeoNet::IncludeBeoPin(c.pin); }, 0, 1, "01"},
        {"moved by the tables", [](C c) { SDB_BeoNet::Facts.Child("BeoPin")->include(c.nets[1], c.pin); }, 0, 1, "01"},
        {"moved by a collection", [](C c) { PinsOf(c.nets[1]).AddHandle(c.pin.GetHandle()); }, 0, 1, "01"},
        {"moved to no net", [](C c) { DVQ_BeoNet().IncludeBeoPin(c.pin); }, 0, 0, "0"},
        {"excluded", [](C c) { c.nets[0].ExcludeBeoPin(c.pin); }, 0, 0, "0"},
        {"excluded from another net", [](C c) { c.nets[1].ExcludeBeoPin(c.pin); }, 1, 0, ""},
        {"cleared from a collection", [](C c) { PinsOf(c.nets[0]).Clear(); }, 0, 0, "0"},
        {"deleted", [](C c) { c.pin.Delete(); }, 0, 0, "0"},
        {"deleted in silence", [](C c) { c.design.EnableNotifications(0, 0), c.pin.Delete(); }, 0, 0, ""},
        {"left by its net", [](C c) { c.nets[0].Delete(); }, 0, 0, "0"},
        {"given its type again", [](C c) { c.pin.SetPinType(EPinType::Connector); }, 1, 0, "0"},
        {"given another type", [](C c) { c.pin.SetPinType(EPinType::Driver); }, 0, 0, "0"},
        {"overwritten", [](C c) { c.nets[0].SetConnectorPinsCount(5); }, 5, 0, ""},
    };
    for (const auto& [deed, change, first, second, told] : cases) {
        // Each deed alters the nets or the pin, so a row needs a fixture of its own.
        Connector connector;
        change(connector);
        EXPECT_EQ(first, connector.nets[0].GetConnectorPinsCount()) << deed;
        EXPECT_EQ(second, connector.nets[1].GetConnectorPinsCount()) << deed;
        EXPECT_EQ(told, connector.told) << deed;
    }
}

TEST(BeoNet, HasACountForEachPinType)
{
    Design design;
    auto net = Made<DVQ_BeoNet>(design);
    // Each type gets a different number, so that two mixed-up counts would show: type 0 gets 10
    // and type 8 gets 18. The 9 for type -1 and the 19 for type 9 must land nowhere, and both
    // types read as 0.
    for (int type = -1; type <= 9; ++type)
        net.SetPinsCountByType(EPinType(type), 10 + type);
    EXPECT_EQ((std::vector{10, 11, 12, 13, 14, 15, 16, 17, 18}),
              (std::vector{net.GetUnknownPinsCount(), net.GetDriverPinsCount(), net.GetBiDirPinsCount(),
                           net.GetReceiverPinsCount(), net.GetConnectorPinsCount(), net.GetSeriesPinsCount(),
                           net.GetPowerPinsCount(), net.GetVirtualPinsCount(), net.GetGuidePinsCount()}));
    EXPECT_EQ(0, net.GetPinsCountByType(EPinType(-1)));
    EXPECT_EQ(0, net.GetPinsCountByType(EPinType(9)));
}

TEST(BeoNet, CountsAPinOnceThatBothEndsAnnounce)
{
    // The type may arrive after the relation. The pin must then move to the driver count and leave
    // nothing behind under its former type.
    InEveryOrder({{Net(1), {Child(Pin(1))}}, {Pin(1), {Parent(Net(1))}}, {Pin(1), {Long(2061, 0)}}},
                 [](Design& design) {
                     const auto net = design.Get<DVQ_BeoNet>(1);
                     EXPECT_EQ(1, net.GetBeoPinCount());
                     EXPECT_EQ(1, net.GetDriverPinsCount());
                     EXPECT_EQ(0, net.GetUnknownPinsCount());
                 });
}

TEST(BeoNet, IsUnconnectedForGoodByTwoNames)
{
    // The match is exact, so another case or a trailing space is enough to miss it. The second
    // name shows that a later renaming doesn't take the mark away.
    for (const auto& [name, isUnconnected] :
         {std::pair{"(Net0)", 1}, {"~Unused_Pins~", 1}, {"(net0)", 0}, {"(Net0) ", 0}}) {
        Design design;
        design.Receive({Net(1), {Name(name), Name("GND")}});
        EXPECT_EQ(isUnconnected, design.Get<DVQ_BeoNet>(1).IsUnconnected()) << name;
    }
}

TEST(BeoNet, ReportsAReferenceThatComesAsALong)
{
    // Under key 2105, 1 gives Ground and 2 gives Power, and a later 0 doesn't undo that. Another
    // key, or the same key sent as a short, leaves Signal.
    const std::pair<std::vector<Call>, ENetType> cases[] = {
        {{Long(2105, 1)}, ENetType::Ground},
        {{Long(2105, 2)}, ENetType::Power},
        {{Long(2105, 2), Long(2105, 0)}, ENetType::Power},
        {{Long(2104, 1)}, ENetType::Signal},
        {{[](auto& to) { return to.OnSetAttributeShort(2105, 1); }}, ENetType::Signal},
    };
    for (const auto& [calls, reported] : cases) {
        Design design;
        design.Receive({Net(1), calls});
        EXPECT_EQ(reported, design.Get<DVQ_BeoNet>(1).GetReportedType());
    }
}

TEST(BeoNet, TakesThePathsOfAPlainChild)
{
    // The trace has two original paths of two paths each, so a net that takes everything ends with
    // 1, 2 and 4. A tieleg passes on its trace, but just as a plain child; a strong relation to
    // the trace itself includes the trace without its paths. Tieleg 2 is not the one set up below,
    // so it brings no trace.
    const struct {
        DVQ_UID child;
        Way way;
        int traces, originals, paths;
    } cases[] = {
        {Uid<DVQ_BeoTrace>(1), AsChild, 1, 2, 4},       {Uid<DVQ_BeoTieleg>(1), AsChild, 1, 2, 4},
        {Uid<DVQ_BeoTrace>(1), AsStrongChild, 1, 0, 0}, {Uid<DVQ_BeoTieleg>(1), AsStrongChild, 0, 0, 0},
        {Uid<DVQ_BeoTieleg>(2), AsChild, 0, 0, 0},      {Pin(1), AsChild, 0, 0, 0},
    };
    for (const auto& [child, way, traces, originals, paths] : cases) {
        Design design;
        auto leg = Made<DVQ_BeoTieleg>(design);
        auto trace = Made<DVQ_BeoTrace>(design);
        // These are the numbers by which the client's relation below finds the two objects, in
        // place of making new ones.
        leg.SetUID(1);
        trace.SetUID(1);
        leg.SetBeoTrace(trace);
        for (auto original : {Made<DVQ_OriginalPath>(design), Made<DVQ_OriginalPath>(design)}) {
            trace.IncludeOriginalPath(original);
            for (auto path : {Made<DVQ_Path>(design), Made<DVQ_Path>(design)})
                original.IncludePath(path);
        }
        design.Receive(Relation(Net(1), child, way));
        const auto net = design.Get<DVQ_BeoNet>(1);
        EXPECT_EQ(std::tuple(traces, originals, paths),
                  std::tuple(net.GetBeoTraceCount(), net.GetOriginalPathCount(), net.GetPathCount()))
            << child.type << " " << way;
    }
}
