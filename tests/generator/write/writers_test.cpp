/*
 * Checks the generator's output in two steps: the header made for one type from a small schema
 * held in memory, and the writing of files to disk. The header is compared as a whole with a
 * stored one, so a change of a single space fails. The second test works in a folder of its own
 * and depends on the order of its writes.
 */
#include "generator/read/reader.h"
#include "generator/write/writers.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

using namespace generator;

static std::string text(const std::filesystem::path& path)
{
    return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
}

TEST(Header, ReadsAsIfItWereWrittenByHand)
{
    // Pin uses most kinds of line, and the other files supply the types that it refers to. In the
    // header default=1 of Side becomes "Bottom unless set", as the values of ESide count from Top
    // at 0.
    const Model model = read({
        {"board/order.schema", "order Component Pin Pad Test TestLink"},
        {"board/enums.schema", "enum ESide Top Bottom"},
        {"board/Component.schema", "type Component\nproperty Name text\nchild Pin indexed"},
        {"board/Pin.schema",
         "# a connection of a component,\n"
         "# with a pad on each layer\n"
         "type Pin code=7 composite=Pad\n"
         "property Name text qualified=Component\n"
         "# where the component is soldered\n"
         "property Side enum:ESide default=1\n"
         "property End points\n"
         "property Turn angle default=900000\n"
         "property Load double computed unit=Capacitance\n"
         "property Note text setter=ignored\n"
         "child Pad\n"
         "child Shield of=Pad,Component single\n"
         "parent Component\n"
         "parent Holder anytype=Pin\n"
         "parent Test link=TestLink\n"
         "loader cLoader\n"
         "rule int DVQLoader::OnAddObject(DVQ_UID uid): also counts\n"
         "rule int DVQLoader::m_count: of the pins that have come\n"
         "rule int CountNeighbours(double distance) const: counts the pins around this one that are "
         "closer than the distance, whatever they belong to\n"
         "rule protected void Turn(): turns this one\n"
         "rule extern void TurnAll(DVQ_Component& component): turns all pins of the component\n"},
        {"board/Pad.schema", "type Pad\nproperty Name text"},
        {"board/Test.schema", "type Test\nchild Pin link=TestLink"},
        {"board/TestLink.schema", "type TestLink\nparent Test\nparent Pin"},
    });
    EXPECT_EQ(text(PIN_HEADER), writeHeader(*model.type("Pin")));
}

TEST(Files, AreWrittenOnlyWhenTheirTextChanges)
{
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "written";
    const std::filesystem::path file = folder / "schema/ids.h";
    // Files left by an earlier run could already hold the text and hide a write that does nothing.
    remove_all(folder);
    write(Files{{"schema/ids.h", "old"}}, folder);
    EXPECT_EQ("old", text(file));

    // The epoch of the file clock can't be mistaken for the present, so even a rewrite with equal
    // text would show in the time.
    const std::filesystem::file_time_type longAgo{};
    last_write_time(file, longAgo);
    write(Files{{"schema/ids.h", "old"}}, folder);
    EXPECT_EQ(longAgo, last_write_time(file));
    write(Files{{"schema/ids.h", "new"}}, folder);
    EXPECT_EQ("new", text(file));
    // The writes above have made "schema" a folder, so no file can take that name, and the failure
    // must be thrown.
    EXPECT_THROW(write(Files{{"schema", "a folder"}}, folder), std::runtime_error);
}
