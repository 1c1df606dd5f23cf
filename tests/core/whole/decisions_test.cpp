// The decisions of users are carried through sessions, with a new revision of the board or from the files alone. Each
// session has to begin with the board as if the same were decided on it directly.

#include "schema/board/BeoNet.h"
#include "schema/common/any_handle.h"
#include "schema/general/AttributeName.h"
#include "tests/core/whole/snapshot.h"
#include "tests/core/whole/story.h"

using namespace sdb;
using client::Design;

// With the locks, but without what depends on all that ever was, and what a file doesn't hold.
static Snapshot Described(const Design& design, bool isFromFiles)
{
    Snapshot lines = SnapshotOf(design);
    for (const TypeFacts* type : AllTypes)
        for (AnyHandle object(*type, nullptr); object.GetNext(&design);)
            for (const PropertyFacts& property : type->properties)
                if (object.IsLocked(property.id))
                    lines.insert(object.GetTypeTitle() + ' ' + StoredName(*object.GetHandle()) + ": locked " +
                                 property.name);

    const auto leaveOut = [&](const std::string& object, const std::string& member) {
        std::erase_if(
            lines, [&](const std::string& line) { return line.starts_with(object) && line.find(member) != line.npos; });
    };
    leaveOut("BeoLayer ", ": StackupIndex "); // by the order in which they came
    leaveOut("GoHazardRule ", ": Group ");
    leaveOut("GoHazardRule ", ": Root ");
    leaveOut("AttributeName ", ": ApplicableTo");
    leaveOut("AttributeName ", ": Dictionary");
    for (DVQ_AttributeName name; name.GetNext(&design);)
        if (!name.GetGoAttributeCount())
            leaveOut("AttributeName '" + name.GetName() + "'", "");
    if (DVQ_BeoNet gathering;
        isFromFiles && gathering.GetByName(&design, "Unconnected pins") && !gathering.GetBeoPinCount())
        leaveOut("BeoNet 'Unconnected pins'", "");
    for (const Sort* sort : AllSorts)
        for (const PropertyFacts& property : sort->type.properties)
            if (isFromFiles && !property.hasItem)
                leaveOut(sort->type.name + std::string(" "), std::string(": ") + property.name + ' ');
    return lines;
}

// Answers how the sessions of a story differ from that, if they do.
static std::string Play(unsigned seed)
{
    Story story(seed);
    for (int session = 0; session < 4; ++session) {
        story.Open();
        const std::unique_ptr<Design> expected = story.Expected();
        if (!expected)
            break;
        const std::string differences =
            Differences(Described(*expected, story.IsFromFiles()), Described(story.Present(), story.IsFromFiles()));
        if (!differences.empty())
            return "seed " + std::to_string(seed) + ", session " + std::to_string(session) + ": " + story.text + '\n' +
                   differences;
        story.Work();
        story.Save();
    }
    return "";
}

TEST(Decisions, AreCarriedThroughSessions)
{
    constexpr unsigned Seeds = 48;
    const unsigned first = Seeds * unsigned(GTEST_FLAG_GET(random_seed));
    for (unsigned seed = first; seed < first + Seeds; ++seed)
        if (const std::string failure = Play(seed); !failure.empty())
            ADD_FAILURE() << failure;
}
