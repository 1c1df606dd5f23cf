/*
 * Checks what the end of a load does with pins and mounting holes: holes get names made of
 * padstack, position and net, pins get back names that had to give way to others, pins without a
 * placed component go, and pins with copper on one layer are marked as surface mounted. Tests
 * about pin names send updates by id, as clients do; the others make their objects directly.
 */
#include "schema/board/BeoMountingHole.h"
#include "schema/board/BeoPadInstance.h"
#include "schema/board/BeoPadStack.h"
#include "tests/core/completion/completion.h"

TEST_F(Completion, NamesMountingHolesAfterPadstackPlaceAndNet)
{
    auto padStack = Make<DVQ_BeoPadStack>("MH3");
    for (int i = 0; i < 2; ++i) {
        // The name that was sent is replaced, and two holes at one place may share the new one.
        auto hole = Make<DVQ_BeoMountingHole>("sent");
        hole.SetPosition({120, -40});
        padStack.IncludeBeoMountingHole(hole);
    }
    auto grounded = Make<DVQ_BeoMountingHole>();
    Make<DVQ_BeoNet>("GND").IncludeBeoMountingHole(grounded);
    design.OnEndLoad();
    EXPECT_EQ((Texts{"MH3@120:-40:", "MH3@120:-40:", "@0:0:GND"}), Names<DVQ_BeoMountingHole>());
}

TEST_F(Completion, GivesPinsTheirNamesWhenNothingElseBearsThemAnyMore)
{
    using namespace client;
    // Ids start at 1 in each call, so a second call renames the same components.
    const auto name = [&](const std::vector<const char*>& names) {
        for (int id = 0; const char* next : names)
            design.Receive({Uid<DVQ_BeoComponent>(++id), {Name(next)}});
    };
    name({"U1", "U2", "U3", "U4"});
    for (const int id : {1, 2, 3, 4})
        design.Receive({Uid<DVQ_BeoPin>(id), {Name("A"), Parent(Uid<DVQ_BeoComponent>(id == 4 ? 1 : id))}});
    // The client sends the name that the library has given the pin: it is now the client's own.
    design.Receive({Uid<DVQ_BeoPin>(4), {Name("A_(1)"), Parent(Uid<DVQ_BeoComponent>(4))}});
    // The components are renamed one after the other. Pin 1 moves to U2 while pin 2 still bears
    // U2.A, and so becomes U2.A_(1); pin 3 finds U4.A free, since pin 4 is U4.A_(1) there.
    name({"U2", "U3", "U4", "U5"});
    design.Get<DVQ_BeoPin>(2).SetName("U3.Host");
    EXPECT_EQ((Texts{"U2.A_(1)", "U3.Host", "U4.A", "U5.A_(1)"}), Names<DVQ_BeoPin>());
    // Nothing else is called U2.A by now, so pin 1 gets it. Pin 4 keeps its suffix because a
    // client sent it.
    design.OnEndLoad();
    EXPECT_EQ((Texts{"U2.A", "U3.Host", "U4.A", "U5.A_(1)"}), Names<DVQ_BeoPin>());
    EXPECT_EQ("A", design.Get<DVQ_BeoPin>(1).SDB_BeoPin::GetShortName());
}

TEST_F(Completion, LeavesAPinWithoutTheNameThatNoClientHasGivenIt)
{
    using namespace client;
    const auto pin = [](int id) { return Uid<DVQ_BeoPin>(id); };
    design.Receive({Uid<DVQ_BeoComponent>(1), {Name("U1"), Child(pin(1)), Child(pin(2))}});
    design.Receive({pin(2), {Name("")}});
    design.Receive({pin(1), {Name("A")}});
    design.OnEndLoad();
    EXPECT_EQ((Texts{"U1.A", "U1."}), Names<DVQ_BeoPin>());
}

TEST_F(Completion, DeletesPinsWithoutAComponentWithTheirPads)
{
    const auto net = Make<DVQ_BeoNet>("N");
    auto unplaced = Make<DVQ_BeoComponent>();
    unplaced.SetPlaced(false);
    DVQ_BeoPin pins[] = {PinOf({}, net), PinOf(unplaced, net), PinOf(Make<DVQ_BeoComponent>(), net)};
    for (DVQ_BeoPin& pin : pins)
        for (int i = 0; i < 2; ++i) {
            auto pad = Make<DVQ_BeoPadInstance>();
            pin.IncludeBeoPadInstance(pad);
        }
    design.OnEndLoad();

    EXPECT_FALSE(pins[0].IsValid() || pins[1].IsValid());
    EXPECT_EQ(2, pins[2].GetBeoPadInstanceCount());
    // Six pads were made; the four of the two deleted pins went with them.
    EXPECT_EQ(2, DVQ_BeoPadInstance::GetCount(&design));
    EXPECT_EQ(1, net.GetUnknownPinsCount());
    EXPECT_EQ(Texts{"N"}, Names<DVQ_BeoNet>());
}

TEST_F(Completion, MarksAPinWithCopperOnOneLayerAsSurfaceMounted)
{
    using enum EDFFType;
    const struct {
        // Layer and role of each pad. Pads for mask or paste and those on layers 0 and -1 don't
        // count, so the third row has copper on layer 2 alone and is marked.
        std::vector<std::pair<int, EDFFType>> pads;
        // The mark is set but not taken back: a pin that had it before keeps it with pads on
        // layers 2 and 3.
        bool before, after;
    } cases[] = {
        {{{2, None}, {2, None}}, false, true},
        {{{2, None}, {3, None}}, false, false},
        {{{1, SolderMask}, {0, None}, {2, None}, {3, SolderPaste}, {-1, None}}, false, true},
        {{{1, SolderMask}}, false, false},
        {{{0, None}}, false, false},
        {{}, false, false},
        {{{2, None}, {3, None}}, true, true},
    };
    for (const auto& row : cases) {
        DVQ_BeoPin pin = PinOf(Component());
        pin.SetSmdPin(row.before);
        for (const auto& [layer, role] : row.pads) {
            auto pad = Make<DVQ_BeoPadInstance>();
            pad.SetLayer(layer);
            pad.SetDFFType(role);
            pin.IncludeBeoPadInstance(pad);
        }
        design.OnEndLoad();
        EXPECT_EQ(row.after, pin.IsSmdPin()) << &row - cases;
    }
}
