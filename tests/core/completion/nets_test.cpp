/*
 * Checks what the end of a load does with nets: a from-to is deleted or joined to the net of its
 * ends, pins without a net are gathered in one, and type, voltage and frequency of a net are read
 * from its attributes. The tests build their objects with helpers of the fixture, call
 * design.OnEndLoad() and then ask for the result. Rows of a table share one design, so objects of
 * earlier rows are still there when later ones are checked.
 */
#include "schema/board/BeoFromTo.h"
#include "schema/board/BeoVia.h"
#include "schema/verification/GoProduct.h"
#include "tests/core/completion/completion.h"

TEST_F(Completion, DeletesAFromToOrPutsItIntoTheNetOfItsEnds)
{
    const auto a = Make<DVQ_BeoNet>("A"), b = Make<DVQ_BeoNet>("B");
    const DVQ_BeoNet none;
    design.Receive({client::Uid<DVQ_BeoNet>(7), {client::Name("Unconnected pins")}}); // not made by the library
    const auto gathered = design.Get<DVQ_BeoNet>(7);
    DVQ_BeoComponent placed = Component(), unplaced = Component();
    unplaced.SetPlaced(false);
    struct {
        std::vector<DVQ_BeoPin> pins;
        // Pins go before vias: pins in A and B with a via in B give A, and a pin without a net is
        // passed over. Among vias the first decides, so one without a net ahead of one in B gives
        // "none".
        std::vector<DVQ_BeoNet> netsOfVias;
        DVQ_BeoNet own;
        const char* expected;
        DVQ_BeoFromTo fromTo = {};
    } cases[] = {
        {{PinOf(placed, a), PinOf(unplaced, a)}, {}, none, "deleted"},
        {{PinOf({}, a)}, {}, a, "deleted"},
        {{PinOf(placed, a), PinOf(placed, b)}, {b}, none, "A"},
        {{PinOf(placed), PinOf(placed, b)}, {a}, none, "B"},
        {{PinOf(placed, a)}, {}, b, "B"},
        {{PinOf(placed)}, {a, b}, none, "A"},
        {{}, {none, b}, none, "none"},
        {{PinOf(placed), PinOf(placed, gathered)}, {gathered}, none, "none"},
        {{}, {}, none, "none"},
    };
    for (auto& row : cases) {
        row.fromTo = Make<DVQ_BeoFromTo>();
        row.own.IncludeBeoFromTo(row.fromTo);
        for (DVQ_BeoPin& pin : row.pins)
            row.fromTo.IncludeBeoPin(pin);
        for (DVQ_BeoNet& net : row.netsOfVias) {
            auto via = Make<DVQ_BeoVia>();
            net.IncludeBeoVia(via);
            row.fromTo.IncludeBeoVia(via);
        }
    }
    // The second load must change nothing, although a from-to that the first one put into a net
    // now comes with that net as its own.
    for (int load = 1; load <= 2; ++load) {
        design.OnEndLoad();
        for (const auto& row : cases)
            EXPECT_EQ(row.expected, row.fromTo.IsValid() ? NetOf(row.fromTo) : "deleted")
                << "case " << &row - cases << " after load " << load;
    }
}

TEST_F(Completion, GathersThePinsWithoutANetInOne)
{
    const auto component = Make<DVQ_BeoComponent>();
    const DVQ_BeoPin connected = PinOf(component, Make<DVQ_BeoNet>("N"));
    PinOf(component).SetPinType(EPinType::Driver);
    design.OnEndLoad();
    // Added after the first load, so the second must find the gathering net and use it, not make
    // another.
    PinOf(component);
    design.OnEndLoad();

    EXPECT_EQ((Texts{"N", "Unconnected pins"}), Names<DVQ_BeoNet>());
    EXPECT_EQ("N", NetOf(connected));
    DVQ_BeoNet net;
    net.GetByName(&design, "Unconnected pins");
    EXPECT_EQ(1, net.GetDriverPinsCount());
    EXPECT_EQ(1, net.GetUnknownPinsCount());
    EXPECT_FALSE(net.IsUnconnected());
}

TEST_F(Completion, TakesNetTypesFromTheAttributesOfOneProduct)
{
    using enum ENetType;
    const struct {
        Attributes attributes;
        ENetType type;
        double voltage = 0, megahertz = 0;
    } cases[] = {
        {{{"PowerGround", "1"}}, Ground},
        {{{"PowerGround", "0"}, {"Zephlorin.Signal Type", "Data"}}, Signal},
        {{{"Zephlorin.Signal Type", "Clock"}, {"PowerGround", "1"}, {"Zephlorin.Frequency", "2.5e8"}}, Clock, 0, 250},
        {{{"Zephlorin.Signal Type", "Power Supply"}, {"Voltage", "3.3"}}, Power, 3.3},
        {{{"Voltage", "-1.8V"}, {"Zephlorin.Frequency", "fast"}}, Signal, -1.8},
    };
    auto first = Make<DVQ_GoProduct>();
    // This second product has the deciding name all along, yet the nets stay plain signals until
    // the first product gets it too.
    Make<DVQ_GoProduct>().SetProductName(EGeProductName::ProductName7);
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        auto net = Make<DVQ_BeoNet>();
        Give(net, row.attributes);
        first.SetProductName(EGeProductName::ProductName25);
        design.OnEndLoad();
        EXPECT_TRUE(net.GetReportedType() == Signal && net.GetVoltage() == 0);

        first.SetProductName(EGeProductName::ProductName7);
        design.OnEndLoad();
        EXPECT_EQ(row.type, net.GetReportedType());
        EXPECT_EQ(row.voltage, net.GetVoltage());
        // Frequency arrives in hertz and is kept in megahertz: "2.5e8" gives 250, while the text
        // "fast" leaves 0.
        EXPECT_EQ(row.megahertz, net.GetFrequency());
    }
}
