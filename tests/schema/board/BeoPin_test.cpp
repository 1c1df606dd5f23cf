/*
 * Checks how pins are named and how their types are counted. A pin has a short name, as the client
 * sends it, and a full name with that of its component and a point in front; a number in brackets
 * is added where the full name is taken. Names, relations and component names may come in any
 * order, and user and host may rename pins and components in between, so most tests send a few
 * messages and compare the names of all pins. The last tests follow a pin's type into the counts
 * of its net.
 */
#include "platform/core/storage_tree.h"
#include "platform/database/known_name.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "tests/folder.h"
#include "tests/processor_time.h"
#include "tests/schema/client.h"

using namespace client;
using namespace qor_ns::SDBAIF;

namespace {

constexpr auto Pin = Uid<DVQ_BeoPin>;
constexpr auto Component = Uid<DVQ_BeoComponent>;
constexpr auto Net = Uid<DVQ_BeoNet>;
constexpr std::int16_t ChainedType = 2061;

// The names and the stored short names of all pins.
std::string Names(const Design& design)
{
    // A full name and a short name are parted by a space, so an empty one of the two shows as a
    // space at the start or the end. The qualified call reads the stored value and not what the
    // derived class would answer.
    std::string names;
    for (DVQ_BeoPin pin; pin.GetNext(&design);)
        names += (names.empty() ? "" : ", ") + pin.GetName() + " " + pin.SDB_BeoPin::GetShortName();
    return names;
}

void ReceivePin(Design& design, int id, const char* name, int component = 1)
{
    // The component need not have been sent before: the relation is enough, and its name can
    // follow later.
    design.Receive({Pin(id), {Name(name), Parent(Component(component))}});
}

} // namespace

TEST(BeoPin, GetsItsFullNameInEveryOrder)
{
    for (const Way way : AllWays)
        InEveryOrder({{Component(1), {Name("U1")}}, {Pin(1), {Name("5")}}, Relation(Component(1), Pin(1), way)},
                     [&](Design& design) { EXPECT_EQ("U1.5 5", Names(design)) << way; });
}

TEST(BeoPin, HasNoNameWithoutAComponent)
{
    Design design;
    design.OnAddObject(Pin(1));
    EXPECT_EQ("", LogOf([&] { EXPECT_EQ(0, Name("5")(design)); }));
    // Without a component the full name stays empty, while the short name is stored already.
    EXPECT_EQ(" 5", Names(design));
    design.OnEndObjectUpdate();
    EXPECT_EQ(2, Name("6")(design));
}

TEST(BeoPin, GetsTheLowestFreeNumberInItsOwnDesign)
{
    // The second design is made later and stays empty. If names were looked up in the newest
    // design, "A" would seem free for all three pins.
    Design design, newest;
    design.Receive({Component(1), {Name("U1")}});
    for (const int id : {1, 2, 3})
        ReceivePin(design, id, "A");
    EXPECT_EQ("U1.A A, U1.A_(1) A_(1), U1.A_(2) A_(2)", Names(design));

    // A pin sent again must not find its own name taken, or its number would change. The order
    // differs from the first time, so the numbers can't just fall out the same.
    for (const int id : {3, 1, 2})
        ReceivePin(design, id, "A");
    EXPECT_EQ("U1.A A, U1.A_(1) A_(1), U1.A_(2) A_(2)", Names(design)) << "sent again";

    // Deleting pin 2 frees A_(1), which pin 4 takes as the lowest free number. Pin 5 asks for that
    // very name and gets a number behind it: A_(1)_(1).
    design.OnDeleteObject(Pin(2));
    ReceivePin(design, 4, "A");
    ReceivePin(design, 5, "A_(1)");
    EXPECT_EQ("U1.A A, U1.A_(2) A_(2), U1.A_(1) A_(1), U1.A_(1)_(1) A_(1)_(1)", Names(design));
}

TEST(BeoPin, IsMadeUniqueOnlyWhenItsComponentHasAName)
{
    Design design;
    ReceivePin(design, 1, "5", 1);
    ReceivePin(design, 2, "5", 1);
    ReceivePin(design, 3, "5", 2);
    // With a nameless component the full name is just ".5", and equal names are let stand until
    // the component is named.
    EXPECT_EQ(".5 5, .5 5, .5 5", Names(design));
    design.Receive({Component(1), {Name("U1")}});
    design.Receive({Component(2), {Name("U2")}});
    EXPECT_EQ("U1.5 5, U1.5_(1) 5_(1), U2.5 5", Names(design));
    // Pin 3 already has U2.5, so pin 1 becomes 5_(1). Pin 2 was 5_(1) until now, finds that taken
    // by pin 1, and becomes 5_(1)_(1).
    design.Receive({Component(1), {Name("U2")}});
    EXPECT_EQ("U2.5_(1) 5_(1), U2.5_(1)_(1) 5_(1)_(1), U2.5 5", Names(design));
}

TEST(BeoPin, KeepsWhatAUserCallsItBehindTheNameOfItsComponent)
{
    for (const bool isPinFirst : {true, false}) {
        Design design;
        design.Receive({Component(1), {Name("U1")}});
        for (const int id : {1, 2})
            ReceivePin(design, id, id == 1 ? "1" : "2");
        auto pin = design.Get<DVQ_BeoPin>(1);
        for (const bool isPin : {isPinFirst, !isPinFirst})
            isPin ? pin.SetName("CLK") : design.Get<DVQ_BeoComponent>(1).SetName("CPU");
        // Sending the relation again must not touch the names. Renaming the component by hand
        // doesn't rename its pins, so pin 2 still says U1; pin 1 has CPU in front only if it was
        // named after the component.
        design.Receive({Component(1), {Child(Pin(1))}});
        EXPECT_EQ(isPinFirst ? "U1.CLK 1, U1.2 2" : "CPU.CLK 1, U1.2 2", Names(design));

        // A name from the client reaches all pins of the component. The user's CLK is kept behind
        // it, with short name 1 and the mark of a modified name, also when the same name comes
        // twice.
        for (const char* name : {"U5", "U6", "U6"}) {
            design.Receive({Component(1), {Name(name)}});
            const std::string component = name;
            EXPECT_EQ(component + ".CLK 1, " + component + ".2 2", Names(design));
            EXPECT_TRUE(pin.IsModified(&SDB_Database::DBUID_BeoPin_Name));
        }
        // Pin 3 already owns U7.CLK when component 1 becomes U7 too. The user's pin gets the
        // number, but only in its full name: the short name stays 1.
        ReceivePin(design, 3, "CLK", 2);
        design.Receive({Component(2), {Name("U7")}});
        design.Receive({Component(1), {Name("U7")}});
        EXPECT_EQ("U7.CLK_(1) 1, U7.2 2, U7.CLK CLK", Names(design));

        ReceivePin(design, 1, "1");
        EXPECT_EQ("U7.1 1, U7.2 2, U7.CLK CLK", Names(design)) << "the client names it itself";
    }
}

TEST(BeoPin, OfAUserFollowsItsComponentToo)
{
    Design design;
    design.Receive({Component(1), {Name("U1")}});
    for (const char* name : {"CLK", "", ""}) {
        DVQ_BeoPin pin;
        pin.Create(&design);
        design.Get<DVQ_BeoComponent>(1).IncludeBeoPin(pin);
        // Sets the full name alone, so the short names stay empty. Pins without any name must stay
        // nameless and not become "U5.".
        pin.SetNameDirect(*name ? "U1.CLK" : "");
    }
    for (const std::string name : {"U1", "U5"}) {
        design.Receive({Component(1), {Name(name)}});
        EXPECT_EQ(name + ".CLK ,  ,  ", Names(design));
    }
}

TEST(BeoPin, IsNamedByItsShortNameAsOftenAsTheHostSaysSo)
{
    Design design;
    design.Receive({Component(1), {Name("U1")}});
    ReceivePin(design, 1, "A");
    DVQ_BeoPin own;
    own.Create(&design);
    design.Get<DVQ_BeoComponent>(1).IncludeBeoPin(own);
    // Covers a pin of the client and one made by the host. The latter starts with an empty short
    // name, so its first full name is "U1.".
    for (auto pin : {design.Get<DVQ_BeoPin>(1), own}) {
        const std::string shortName = pin.SDB_BeoPin::GetShortName();
        for (const std::string& name : {shortName, "B" + shortName, "C" + shortName}) {
            pin.SetShortName(name);
            pin.UpdatePinName();
            EXPECT_EQ("U1." + name, pin.GetName());
        }
    }
}

TEST(BeoPin, KeepsWhatAUserCallsItAfterTheHostHasNamedIt)
{
    Design design;
    design.Receive({Component(1), {Name("U1")}});
    ReceivePin(design, 1, "A");
    // Three handles to one pin; Create then binds the last two to new pins, so that all three
    // differ.
    std::vector<DVQ_BeoPin> pins(3, design.Get<DVQ_BeoPin>(1));
    for (DVQ_BeoPin* own : {&pins[1], &pins[2]}) {
        own->Create(&design);
        design.Get<DVQ_BeoComponent>(1).IncludeBeoPin(*own);
    }
    for (DVQ_BeoPin& pin : pins)
        pin.UpdatePinName();
    ReceivePin(design, 1, "X");
    for (int number = 0; const char* name : {"A", "B", "C"})
        pins[number++].SetName(name);
    // After the user's names, neither the client's name for the component nor another update from
    // the unchanged short name may replace them.
    design.Receive({Component(1), {Name("U1")}});
    pins[0].UpdatePinName();
    for (int number = 0; const char* name : {"U1.A", "U1.B", "U1.C"})
        EXPECT_EQ(name, pins[number++].GetName());
}

// Names may have points of their own.
TEST(BeoPin, GetsThePresentNameOfItsComponentInFrontWhoeverHasRenamedThat)
{
    // The old component name can't be found by looking for a point: "A1.U1.A.1" renamed to CPU
    // must become "CPU.A.1", while a cut at the first point would leave "U1.A.1" and at the last
    // "1".
    const std::pair<std::string, Author> renamings[] = {
        {"CPU", Author::Host}, {"B2.C.GPU", Author::Host}, {"A1.U1", Author::Host},  {"U5", Author::Client},
        {"GPU", Author::Host}, {"B2.U5", Author::Client},  {"A1.U1", Author::Client}};
    for (const bool isFromFile : {false, true}) {
        SCOPED_TRACE(isFromFile);
        Design received, loaded;
        received.Receive({Component(1), {Name("A1.U1")}});
        ReceivePin(received, 1, "A.1");
        ReceivePin(received, 2, "2");
        received.Get<DVQ_BeoPin>(2).SetName("B.2x");
        DVQ_BeoPin own;
        own.Create(&received);
        received.Get<DVQ_BeoComponent>(1).IncludeBeoPin(own);
        own.SetName("C.3");
        // After saving and loading, a pin must still know which part of its full name belongs to
        // the component.
        if (isFromFile) {
            const Folder folder;
            qor_ns::SCL::cStorageTree tree;
            received.Save(tree.GetRoot(), false);
            ASSERT_TRUE(tree.Save(folder / "board.xml") && tree.Inherit(folder / "board.xml"));
            loaded.Load(tree.GetRoot());
        }

        Design& design = isFromFile ? loaded : received;
        auto component = design.Get<DVQ_BeoComponent>(1);
        for (const auto& [name, author] : renamings) {
            if (author == Author::Client)
                design.Receive({Component(1), {Name(name)}});
            else
                component.SetName("D.E.F"); // for a moment
            component.SetName(name);
            std::string names, namesForClient;
            for (DVQ_BeoPin pin; component.GetNextBeoPin(&pin);) {
                pin.UpdatePinName();
                names += pin.GetName() + " ";
                // Set only after the pin's own name has been read, and gone at the end of each
                // round. While it lasts, the known name of pin 2 is the client's "2" and not the
                // user's "B.2x"; the host's own pin has the same name for both.
                const Authorship client(Author::Client);
                namesForClient += KnownNameOf(*pin.GetHandle()) + " ";
            }
            EXPECT_EQ(name + ".A.1 " + name + ".B.2x " + name + ".C.3 ", names);
            if (author == Author::Client) {
                EXPECT_EQ(name + ".A.1 " + name + ".2 " + name + ".C.3 ", namesForClient);
            }
        }
        // Moved to another component, the pin drops the former name in front, points included, and
        // keeps "B.2x".
        auto moved = design.Get<DVQ_BeoPin>(2);
        design.Receive({Component(2), {Name("U2")}});
        design.Get<DVQ_BeoComponent>(2).IncludeBeoPin(moved);
        moved.UpdatePinName();
        EXPECT_EQ("U2.B.2x", moved.GetName());
    }
}

// Announced by their component they are all alike without a name, and then again with it.
TEST(BeoPin, FindsAFreeNameAmongThousandsAsFastAsAmongFew)
{
    constexpr int count = 6000;
    // The number of pins is the same in each run; only their spread changes, from one component
    // with 6000 pins to 2000 components with three each. A search that tried the numbers one by
    // one would take far longer in the first.
    const auto timeWith = [](int pinsPerComponent) {
        return TimeOf([&] {
            Design design;
            for (int id = 0; id < count; ++id) {
                const int component = id / pinsPerComponent;
                if (id % pinsPerComponent == 0)
                    design.Receive({Component(component), {Name(qor_ns::FormattedString("U%d", component).c_str())}});
                design.Receive({Component(component), {Child(Pin(id))}});
            }
            for (int id = 0; id < count; ++id)
                design.Receive({Pin(id), {Name("GND")}});
            for (int id = 0; id < count; ++id) { // a gap far below the highest number comes and goes
                design.Receive({Pin(1), {Name(id % 2 ? "GND" : "VCC")}});
                design.Receive({Pin(count - 1), {Name("GND")}});
            }
            // The last round has an odd id, so pin 1 is GND again and all pins of U0 share that
            // name. Numbered without gaps they end at 5999 or 2, so finding that name shows that
            // none was skipped.
            EXPECT_TRUE(
                DVQ_BeoPin().GetByName(&design, qor_ns::FormattedString("U0.GND_(%d)", pinsPerComponent - 1).c_str()));
        });
    };
    EXPECT_TRUE(IsAsFast(timeWith, count, 3));
}

TEST(BeoPin, TakesAFullNameFromTheStandardLoader)
{
    Design design;
    design.Receive({Component(1), {Name("U1"), Child(Pin(1))}});
    // The caller owns the loader, hence the unique_ptr.
    const std::unique_ptr<DVQ_InputInterface_DB> loader(SDB_BeoPin::GetDVQLoader(&design));
    loader->OnModifyObject(Pin(1));
    EXPECT_EQ(design.Get<DVQ_BeoPin>(1).GetHandle(), loader->GetDBObject());
    EXPECT_EQ("  Name -> '5'\n", LogOf([&] { Name("5")(*loader); }));
    Parent(Component(2))(*loader);
    // By this way the short name stays empty, and the later relation to component 2 doesn't change
    // the name in front.
    EXPECT_EQ("U1.5 ", Names(design));
}

TEST(BeoPin, HasTheTypeOfItsChainedTypeAndIsCountedAsThat)
{
    using enum EPinType;
    // Chained types without a pin type of their own, -1 among them, become Other, but the number
    // sent is kept as it came.
    const std::pair<int, EPinType> cases[] = {{0, Driver},  {1, Other}, {2, Other}, {3, Connector}, {4, Other},
                                              {5, Virtual}, {6, Guide}, {7, Other}, {-1, Other}};
    for (const auto& types : cases)
        InEveryOrder({{Pin(1), {Long(ChainedType, types.first)}}, {Pin(1), {Parent(Net(1))}}}, [&](Design& design) {
            const auto pin = design.Get<DVQ_BeoPin>(1);
            EXPECT_EQ(types, std::pair(int(pin.GetPinChainedType()), pin.GetPinType()));
            // Looks at the counts of all types from 0 to 8: only that of the pin's own type may be
            // 1, also when the relation comes before the type.
            for (int type = 0; type < 9; ++type)
                EXPECT_EQ(EPinType(type) == types.second, design.Get<DVQ_BeoNet>(1).GetPinsCountByType(EPinType(type)));
        });
}

TEST(BeoPin, ChangesItsCountAlsoThroughTheTables)
{
    Design design;
    design.Receive({Pin(1), {Parent(Net(1))}});
    auto pin = design.Get<DVQ_BeoPin>(1);
    const auto net = design.Get<DVQ_BeoNet>(1);
    const auto counts = [&] {
        return std::tuple(net.GetUnknownPinsCount(), net.GetSeriesPinsCount(), net.GetDriverPinsCount());
    };
    // Writing through the tables must move the pin from one count to the other, just as the setter
    // does.
    pin.SetValue(*pin.Facts.Property("PinType"), int(EPinType::Series));
    EXPECT_EQ(std::tuple(0, 1, 0), counts());
    // Type 9 has no count, so the pin leaves Series and appears in none of the three.
    pin.SetPinType(EPinType(9));
    EXPECT_EQ(std::tuple(0, 0, 0), counts());
    // Setting the chained type also sets the pin type: 0 makes it a Driver. Coming from a type
    // without a count, it must not push another count below 0.
    pin.SetValue(*pin.Facts.Property("PinChainedType"), 0);
    EXPECT_EQ(std::tuple(0, 0, 1), counts());
}
