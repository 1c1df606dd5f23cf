/*
 * Checks how a value with a unit letter is read, and what completion does to components: which
 * ones it deletes, and where it takes package group, type, part name and series value from. The
 * parser is called directly. The other tests make components as a client, end the load and look at
 * the same design again, with a host's scope around whatever a user decides.
 */
#include "core/completion/steps.h"
#include "schema/board/BeoPart.h"
#include "tests/core/completion/completion.h"

using qor_ns::SDBAIF::Author;
using qor_ns::SDBAIF::Authorship;

TEST(ComponentValue, IsReadWithItsUnitLetter)
{
    // A unit letter between digits also serves as the decimal point: 4k7 is 4.7 times 1000, and k7
    // is 0.7 times 1000. Seven digits count after it, so 1k123456789 gives 1123.4567. Reading
    // stops at a comma, and text without digits gives 0, as null does.
    const std::pair<const char*, double> cases[] = {
        {"4k7", 4700},     {"4K7", 4700},     {"4.7k", 4700},
        {" +4.7 k", 4700}, {"2u2", 2.2e-6},   {"2U2", 2.2e-6},
        {"100nF", 1e-7},   {"1N5", 1.5e-9},   {"33p", 33e-12},
        {"3P3", 3.3e-12},  {"1M5", 1.5e6},    {"2G", 2e9},
        {"470", 470},      {"1e3", 1000},     {"47 Ohm", 0.047},
        {"k7", 700},       {"G", 0},          {"1k123456789", 1123.4567},
        {"4,7", 4},        {"Infineon", 0},   {"", 0},
        {"1uF 50V", 1e-6}, {"10k 5%", 10000}, {nullptr, 0},
    };
    for (const auto& [text, value] : cases)
        EXPECT_DOUBLE_EQ(value, sdb::ParseValueWithUnit(text)) << (text ? text : "null");
}

TEST_F(Completion, DeletesComponentsThatAreUnplacedOrHaveNoPins)
{
    // Has no pin, which is reason enough to be deleted.
    Make<DVQ_BeoComponent>("Logo");
    Component().SetName("R1");
    // Two in a row, so a walk that loses its place when it deletes R2 would leave R3 behind.
    for (const char* name : {"R2", "R3"}) {
        DVQ_BeoComponent unplaced = Component();
        unplaced.SetName(name);
        unplaced.SetPlaced(false);
    }
    EXPECT_EQ(0, design.OnEndLoad());
    EXPECT_EQ(Texts{"R1"}, Names<DVQ_BeoComponent>());
    // Only the pin of R1 is left, so those of R2 and R3 have gone with their components.
    EXPECT_EQ(1, DVQ_BeoPin::GetCount(&design));
}

TEST_F(Completion, LeavesComponentsThatAUserHasMadeOrEmptied)
{
    for (const char* name : {"Unplaced", "Emptied", "Moved"})
        Component().SetName(name);
    // All three are placed and have a pin at first, so they pass this completion, and only the
    // user's edits below make them candidates.
    design.OnEndLoad();
    {
        const Authorship user(Author::Host);
        Make<DVQ_BeoComponent>("Own");
        const auto pinOf = [&](const char* name) {
            DVQ_BeoComponent component;
            DVQ_BeoPin pin;
            component.GetByName(&design, name);
            component.GetNextBeoPin(&pin);
            return pin;
        };
        DVQ_BeoComponent unplaced;
        unplaced.GetByName(&design, "Unplaced");
        unplaced.SetPlaced(false);
        pinOf("Emptied").Delete();
        DVQ_BeoPin moved = pinOf("Moved");
        // Takes the pin away from Moved, which is now empty without any pin having been deleted.
        unplaced.IncludeBeoPin(moved);
    }
    design.OnEndLoad();
    EXPECT_EQ((Texts{"Unplaced", "Emptied", "Moved", "Own"}), Names<DVQ_BeoComponent>());

    DVQ_BeoPin last;
    DVQ_BeoComponent unplaced;
    unplaced.GetFirst(&design);
    unplaced.SetPlaced(true); // the word of a client again
    // Starts from the front each time, because a deleted pin gives no position to go on from.
    // Unplaced loses its own pin and the moved one to the client and is deleted. Emptied and Moved
    // had lost theirs to the user before, and Own is the user's, so they stay.
    while (last.GetFirst(&design))
        last.Delete();
    design.OnEndLoad();
    EXPECT_EQ((Texts{"Emptied", "Moved", "Own"}), Names<DVQ_BeoComponent>());
}

TEST_F(Completion, GivesAComponentThePackageGroupAndTypeOfItsCell)
{
    using enum EComponentType;
    const struct {
        int ofCell, ofComponent;
        // Components start as Diode, so a row with Diode is one whose group decides no type. The
        // groups 0 to 24 in the table are taken over as they are, while 25 and -1 are out of range
        // and become 6.
        EComponentType type;
    } cases[] = {{9, 9, IC},   {10, 10, Connector}, {19, 19, Connector}, {15, 15, Jumper}, {16, 16, TestPoint},
                 {20, 20, RF}, {0, 0, Diode},       {24, 24, Diode},     {25, 6, Diode},   {-1, 6, Diode}};
    for (const auto& [ofCell, ofComponent, type] : cases) {
        DVQ_BeoComponent component = Component();
        component.SetReportedType(Diode);
        auto cell = Make<DVQ_BeoCell>();
        cell.SetPackageGroup(EBeePackageGroup(ofCell));
        cell.IncludeBeoComponent(component);
        design.OnEndLoad();
        EXPECT_EQ(EPackageGroup(ofComponent), component.GetPackageGroup()) << ofCell;
        EXPECT_EQ(type, component.GetReportedType()) << ofCell;
    }
}

TEST_F(Completion, GivesAComponentItsPartNameAndItsFirstValue)
{
    DVQ_BeoComponent described = Component(), bare = Component();
    // Both get the same values in advance, so what completion leaves alone can be seen as well as
    // what it replaces.
    for (DVQ_BeoComponent* component : {&described, &bare}) {
        component->SetPartName("own");
        component->SetSeriesValue(5);
        component->SetPackageGroup(EPackageGroup::PackageGroupBga);
    }
    Make<DVQ_BeoPart>("RC0402").IncludeBeoComponent(described);
    // The first attribute called Value counts, so 3.3k gives 3300 and the 10 after it is ignored.
    // The name must match in case: the lower-case one of the other component leaves its 5.
    Give(described, {{"Tolerance", "1"}, {"Value", "3.3k"}, {"Value", "10"}});
    Give(bare, {{"value", "7"}});
    design.OnEndLoad();

    EXPECT_EQ("RC0402", described.GetPartName());
    EXPECT_DOUBLE_EQ(3300, described.GetSeriesValue());
    EXPECT_EQ("own", bare.GetPartName());
    EXPECT_EQ(5, bare.GetSeriesValue());
    EXPECT_EQ(EPackageGroup::PackageGroupBga, bare.GetPackageGroup());
}
