/*
 * Checks that the reader of schema files turns down a wrong schema and says where and why. A small
 * board that is right in itself serves as the ground; each case puts one file into a copy of it,
 * in place of the file with that path or in addition, and the whole set is read. The helper turns
 * the outcome into text, either the message of the exception or "accepted", so that one comparison
 * covers both. As reading stops at the exception, a case shows a single refusal, and its text
 * should hold no second fault that might be reported instead.
 */
#include "generator/read/reader.h"

#include <algorithm>
#include <gtest/gtest.h>

using namespace generator;

// Nets with pins, and tests that name several nets through link objects.
static const std::vector<Source> Board = {
    {"board/order.schema", "order Net Pin Test TestLink"},
    {"board/enums.schema", "enum ESide Top Bottom"},
    {"board/Net.schema", "type Net code=7 section=1\n"
                         "property Name text\n"
                         "child Pin\n"
                         "parent Test link=TestLink"},
    {"board/Pin.schema", "type Pin section=2\n"
                         "parent Net"},
    {"board/Test.schema", "type Test\n"
                          "child Net link=TestLink"},
    {"board/TestLink.schema", "type TestLink\n"
                              "parent Test\n"
                              "parent Net"},
};

// Answers what the reader says to the board with this one file changed. The text replaces the
// whole file, so a case has to repeat every line of the old one that it still needs.
static std::string refusal(const std::string& path, const std::string& text)
{
    // A copy, since all cases share the board and none may see the change of another.
    std::vector<Source> sources = Board;
    // Looks for the file by its path. For board/Pin.schema the known source is overwritten;
    // board/Via.schema isn't part of the board, so a seventh source is added at the end.
    const auto known = std::ranges::find(sources, path, &Source::path);
    (known == sources.end() ? sources.emplace_back() : *known) = {path, text};
    try {
        // The result of reading is dropped, as only the refusal matters. Exceptions of another
        // type than runtime_error aren't caught below and make the test fail.
        read(sources);
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "accepted";
}

TEST(WrongSchema, IsRefusedWithPlaceAndReason)
{
    // The type is also the name of the file without its ending, so "order" and "enums" stand here
    // for files that declare no type. The refusal begins with the line and leaves out the path.
    struct Case {
        std::string type, text, refusal;
    };
    const Case cases[] = {
        {"Pin", "type Pin section=2\nparent Net", "accepted"},
        {"Pin", "# a pin\n\ntype Pin\npropery Name text", "4: unknown keyword 'propery'"},
        {"Pin", "type Pin\nproperty Name txt", "2: unknown kind 'txt'"},
        {"Pin", "type Pin\nproperty Name", "2: 'property' needs a name and a kind"},
        {"Pin", "type Pin\nproperty Name text unique", "2: unknown attribute 'unique'"},
        {"Pin", "type Pin\nproperty Name text setter=none", "2: unknown attribute 'setter=none'"},
        {"Pin", "type Pin\nproperty Name text code=5 code=6", "2: 'code=6' is one attribute too many"},
        {"Pin", "type Pin\nproperty Name text code=5a", "2: '5a' is no number"},
        {"Pin", "type Pin\nproperty Load double unit=Weight", "2: there is no quantity 'Weight'"},
        {"Pin", "type Pin\nproperty Side enum:ESides", "2: there is no enumeration 'ESides'"},
        {"Pin", "type Pin\nproperty Name text\nproperty Side int\nproperty Name int",
         "4: 'Name' is used twice, first in board/Pin.schema:2"},
        {"Pin", "type Pin\nproperty Via int\nchild Via of=Net", "3: 'Via' is used twice, first in board/Pin.schema:2"},
        {"Pin", "type Pin\nparent Net\nproperty Name text", "3: 'property' stands after 'parent'"},
        {"Pin", "type Pin\nchild Via", "2: there is no type 'Via'"},
        {"Pin", "type Pin\nchild Net single indexed", "2: 'Net' can only be one of single, indexed and link"},
        {"Pin", "type Pin code=7", "1: '7' is used twice, first in board/Net.schema:1"},
        {"Pin", "type Pin schema=Net", "1: 'Net' is used twice, first in board/Net.schema:1"},
        {"Pin", "type Pin section=3", "1: section 3 stands where the order of the types has 2"},
        {"Pin", "type Pin section=2,half", "1: a section can be full or empty, but not 'half'"},
        {"Pin", "type Pin composite=Net", "1: there is no relation 'Net'"},
        {"Pin", "type Pin composite=Net,Test\nchild Test\nchild Net",
         "1: 'Test' stands in another order than the child lines"},
        {"Pin", "type Via", "1: 'Via' is not the name of its file"},
        {"Pin", "type Pin\nparent Test", "2: no relation 'Test.Pin' holds 'Pin'"},
        {"Pin", "type Pin\nparent Test relation=Test.Net", "2: no relation 'Test.Net' holds 'Pin'"},
        {"Pin", "type Pin\nparent Holder anytype=Pins", "2: no relation 'Pins' holds 'Pin'"},
        {"Pin", "type Pin\nparent Holder anytype=Pin of=Net", "2: 'of' means nothing for a parent of any type"},
        {"Pin", "type Pin\nproperty Side enum:ESide range=1-9", "2: '1-9' is no range"},
        {"Pin", "type Pin\nproperty Side enum:ESide default=Top", "2: 'Top' is no number"},
        {"Pin", "type Pin\nproperty Load double default=1,5", "2: '1,5' is no number"},
        {"Pin", "type Pin\nproperty IsLoaded bool default=1", "2: the default of a bool can only be true"},
        {"Pin", "type Pin\nproperty Note text default=none", "2: 'default' means nothing for 'Note text'"},
        {"Pin", "type Pin\nproperty Length measure unit=Distance", "2: 'unit' means nothing for 'Length measure'"},
        {"Pin", "type Pin\nproperty Count int range=1..9", "2: 'range' means nothing for 'Count int'"},
        {"Pin", "type Pin\nproperty Count int empty=0", "2: 'empty' means nothing for 'Count int'"},
        {"Pin", "type Pin\nproperty Note text within=Net\nparent Net", "2: 'within' means nothing for 'Note text'"},
        {"Pin", "type Pin\nproperty Side enum:ESide implies=Layer", "2: there is no item 'Layer'"},
        {"Pin", "type Pin\nproperty Side enum:ESide reaches=Net\nparent Net", "2: no parent 'Net' has a 'Side'"},
        {"Pin", "type Pin\nproperty Name text else=Alias", "2: there is no property 'Alias'"},
        {"Pin", "type Pin\nproperty Name text qualified=Net", "2: there is no parent line for 'Net'"},
        {"Pin", "type Pin\nloader cLoader cOther", "2: a loader has no more than one other name"},
        {"Pin", "type Pin\nchild Next of=Pin then=Turn\nloader\nrule void Move(): moves",
         "2: 'Pin' has no rule that declares 'Turn'"},
        {"Pin", "type Pin\nchild Next of=Pin then=Turn\nrule void Turn(): turns",
         "2: 'Pin' has no loader of its own to call 'Turn'"},
        {"Pin", "type Pin\nrule Turn: turns", "2: 'Turn' is no C++ declaration"},
        {"Pin", "type Pin\nrule Turn(int angle): turns", "2: 'Turn(int angle)' is no C++ declaration"},
        {"Pin", "type Pin\nrule void Loader::Save(): saves",
         "2: 'Loader::Save' is a member neither of the handle nor of its DVQLoader"},
        {"Pin", "type Pin\nrule GetNet answers the net", "2: a rule needs a colon and a text after its operation"},
        {"Net", "type Net code=7 section=1\nchild Pin", "1: 'Net' has no parent line for 'Test', the end of a link"},
        {"Net", "type Net\nparent Test", "2: no relation 'Test.Net' holds 'Net'"},
        {"Net", "type Net\nparent Test link=Pin", "2: 'Test' has no child line for 'Net' with link=Pin"},
        {"TestLink", "type TestLink\nparent Test", "1: 'TestLink' has no parent line for 'Net', the end of a link"},
        {"Test", "type Test\nchild Test link=TestLink", "2: 'reverse' belongs to a link between objects of one type"},
        {"Pin", "type Pin\nchild Pin reverse=Back", "2: 'reverse' belongs to a link between objects of one type"},
        {"order", "order Net Pin Test TestLink Net", "1: 'Net' is used twice, first in board/order.schema:1"},
        {"order", "order Net Pin Test TestLink\norder Via", "2: there is no type line for 'Via'"},
        {"Via", "type Via", "1: 'Via' is missing in the order of the types"},
        {"enums", "enum ESide Top Top", "1: 'Top' is used twice, first in board/enums.schema:1"},
    };
    for (const auto& [type, text, expected] : cases) {
        const std::string path = "board/" + type + ".schema";
        // Puts the path in front of what is expected: "2: unknown kind 'txt'" for Pin becomes
        // "board/Pin.schema:2: unknown kind 'txt'". "accepted" comes from the helper and has no
        // place, so it is compared as it is. The schema text is added to a failure, because the
        // cases have no names.
        EXPECT_EQ(expected == "accepted" ? expected : path + ":" + expected, refusal(path, text)) << text;
    }
}
