// Listeners who hear of a load, of its end or of a deletion of everything, and do what they like.

#include "platform/core/storage_tree.h"
#include "platform/database/container.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/common/facts.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardData.h"
#include "tests/core/whole/small_board.h"
#include "tests/core/whole/snapshot.h"

using namespace client;
using qor_ns::SCL::cSharedPtr;
using qor_ns::SCL::cStorageTree;
using qor_ns::SCL::iContainer;
using SYSDB::External::cDBContainer;

namespace {

// Follows all objects, and does its deed when it hears of the nth event.
class Audience : qor_ns::SCL::tListener<qor_ns::SCL::iListener> {
public:
    // Hears of each type in two ways, through a container of its objects and through the design
    // itself. Both kinds of events count towards nth, so one change may count more than once.
    Audience(Design& design, int nth, std::function<void()> deed) : m_left(nth), m_deed(std::move(deed))
    {
        for (const sdb::TypeFacts* type : sdb::AllTypes) {
            m_lists.emplace_back(new cDBContainer(design.GetObject(), type->id))->AddListener(this);
            design.AddListener(this, type->id);
        }
    }
    // The counter reaches 0 just before the deed starts, so this is true even if the deed threw.
    bool HasActed() const { return m_left <= 0; }

private:
    void OnEvent(int, void*, void*) override
    {
        // Compares with 0 exactly, so the deed is done once. Events that the deed itself causes
        // push the counter below 0 and don't start it again.
        if (--m_left == 0)
            m_deed();
    }

    // Holds the containers for as long as the audience lives, even if the design goes first.
    std::vector<cSharedPtr<cDBContainer>> m_lists;
    int m_left;
    std::function<void()> m_deed;
};

class Operations : public testing::TestWithParam<int> {
protected:
    // Prepares decisions of different kinds: every net gets a class, the first is renamed, the
    // second is deleted, and so is the first component. Each test gets a new fixture, so a deed
    // that changes the tree doesn't spoil another test.
    Operations()
    {
        Design decided;
        Receive(decided);
        decided.OnEndLoad();
        DVQ_BeoNet net;
        while (net.GetNext(&decided))
            net.SetNetClassName("decided");
        // Starts again at the first net, since the loop above ran to the end. The next GetNext
        // then reaches the second one.
        net.GetFirst(&decided);
        net.SetName("renamed");
        net.GetNext(&decided);
        net.Delete();
        DVQ_BeoComponent component;
        component.GetFirst(&decided);
        component.Delete();
        decided.Save(decisions.GetRoot(), true);
    }

    static void Receive(Design& design)
    {
        for (const Update& update : SmallBoard())
            design.Receive(update);
    }

    struct Operation {
        const char* what;
        // Tells Before whether to end the load first. It is false for the end of load, which would
        // otherwise have its work done already.
        bool isReceivedBefore;
        std::function<void(Design&)> run;
    };
    // The load reaches the tree through this when it runs, so it doesn't matter that decisions is
    // declared further down.
    const std::vector<Operation> all = {
        {"load", true, [this](Design& design) { design.Load(decisions.GetRoot()); }},
        {"end of load", false, [](Design& design) { design.OnEndLoad(); }},
        {"deletion of everything", true, [](Design& design) { design.Clear(); }},
    };
    // Returns a pointer so that a test can destroy the design from within a deed.
    std::unique_ptr<Design> Before(const Operation& operation)
    {
        auto design = std::make_unique<Design>();
        Receive(*design);
        if (operation.isReceivedBefore)
            design->OnEndLoad();
        return design;
    }

    cStorageTree decisions;
};

// Tells for which types deletions are registered, not for which objects.
std::string DeletionsIn(const Design& design)
{
    std::string types;
    for (const sdb::TypeFacts* type : sdb::AllTypes)
        if (design.HasRegisteredDeletions(type->id->key))
            types += std::string(type->name) + " ";
    return types;
}

} // namespace

TEST_P(Operations, AreCompleteAlthoughAListenerThrows)
{
    for (const Operation& operation : all) {
        SCOPED_TRACE(operation.what);
        // Two equal designs go through the same operation, and the expected one has no listener to
        // disturb it.
        const auto expected = Before(operation), design = Before(operation);
        operation.run(*expected);
        const Audience audience(*design, GetParam(), [] { throw 1; });
        // The exception has to come out of the operation, and yet its result must be complete.
        // This also requires every operation to cause at least as many events as the parameter
        // says, so up to 20.
        EXPECT_THROW(operation.run(*design), int);
        EXPECT_EQ("", Differences(SnapshotOf(*expected), SnapshotOf(*design)));
        EXPECT_EQ(DeletionsIn(*expected), DeletionsIn(*design));
    }
}

TEST_P(Operations, MayBeFollowedByAnyChange)
{
    std::unique_ptr<Design> design;
    // The deeds refer to the variable design, not to one object, so each acts on the design that
    // was made for the current round.
    const std::pair<const char*, std::function<void()>> deeds[] = {
        {"delete the nets",
         [&] {
             // Asks for the first net again each time, because the one before has just been
             // deleted.
             for (DVQ_BeoNet net; net.GetFirst(design.get());)
                 net.Delete();
         }},
        {"clear the design", [&] { design->Clear(); }},
        {"save all", [&] { design->Save(decisions.GetRoot(), false); }},
        {"load again", [&] { design->Load(decisions.GetRoot()); }},
        {"end the load again", [&] { design->OnEndLoad(); }},
        {"clear the tree", [&] { decisions.Clear(); }},
    };
    for (const Operation& operation : all)
        for (const auto& [what, deed] : deeds) {
            SCOPED_TRACE(std::string(operation.what) + ": " + what);
            design = Before(operation);
            // Lives within the round, so it is gone before the next round replaces the design.
            const Audience audience(*design, GetParam(), deed);
            operation.run(*design);
            EXPECT_TRUE(audience.HasActed());
        }
}

TEST_P(Operations, MayBeTheLastOfTheirDesign)
{
    for (const Operation& operation : {all[0], all[1]}) {
        std::unique_ptr<Design> design = Before(operation);
        // Destroys the design in the middle of its own operation, which therefore may not touch
        // its members once the listener returns.
        const Audience audience(*design, GetParam(), [&] { design = nullptr; });
        operation.run(*design);
        EXPECT_EQ(nullptr, design) << operation.what;
    }
}

// The client catches what comes, and goes on.
TEST(Callbacks, AreCompleteAlthoughListenersThrow)
{
    std::vector<Update> updates = SmallBoard();
    for (const Update& finding : SmallFindings())
        updates.push_back(finding);
    std::vector<Call> sent, deleted;
    // Takes each update apart into single calls, so that a listener can interrupt any of them. An
    // update with two calls of its own gives four here.
    for (const Update& update : updates) {
        sent.push_back(Calling(&DVQ_InputInterface::OnModifyObject, update.object));
        sent.insert(sent.end(), update.calls.begin(), update.calls.end());
        sent.push_back(Calling(&DVQ_InputInterface::OnEndObjectUpdate));
        deleted.push_back(Calling(&DVQ_InputInterface::OnDeleteObject, update.object));
    }
    Design expected, design;
    // The order matters: the deletions need the objects that were sent before.
    for (const std::vector<Call>& calls : {sent, deleted}) {
        std::size_t thrown = 0;
        for (const Call& call : calls) {
            call(expected);
            // A new audience for each call makes the first event of every call throw, not just the
            // first of all.
            const Audience audience(design, 1, [] { throw 1; });
            try {
                call(design);
            } catch (int) {
                ++thrown;
            }
        }
        // Guards against an empty success: more than half of the calls must have been interrupted.
        EXPECT_LT(calls.size() / 2, thrown);
        EXPECT_EQ("", Differences(SnapshotOf(expected), SnapshotOf(design)));
    }
}

TEST(Callbacks, LetTheListenersOfATypeHearTheNamesOfWhatIsDeleted)
{
    struct Names : qor_ns::SCL::tListener<qor_ns::SCL::iListener> {
        void OnEvent(int event, void* object, void*) override
        {
            // Reads the name during the event, while the object can still be asked for it. The
            // multiset would also show a name that is heard twice.
            if (event == qor_ns::SDBAIF::ObjectDeleted)
                heard.insert(sdb::StoredName(*static_cast<sdb::iDBObject*>(object)));
        }
        std::multiset<std::string> heard;
    } names;
    // Declared after the listener and so destroyed before it, as the design gets a plain pointer
    // to it.
    Design design;
    for (const Update& finding : SmallFindings())
        design.Receive(finding);
    for (const sdb::TypeFacts* type : {&DVQ_GoHazardData::Facts, &DVQ_GoAttribute::Facts})
        design.AddListener(&names, type->id);
    // One call deletes the finding, but five names are expected, so what goes along with it must
    // be heard too.
    design.OnDeleteObject(Uid<DVQ_GoHazardData>(1));
    EXPECT_EQ((std::multiset<std::string>{"Gap at D+", "Layer", "Net", "Pin", "RuleName"}), names.heard);
}

TEST(Saving, IsNoChange)
{
    Design design;
    for (const Update& update : SmallBoard())
        design.Receive(update);
    design.OnEndLoad();
    // Gives the save of modifications something to write.
    for (DVQ_BeoNet net; net.GetNext(&design);)
        net.SetNetClassName("decided");
    // Starts to listen after the changes, so any event it counts comes from a save.
    const Audience audience(design, 1, [] {});
    for (const bool modifiedOnly : {false, true, false}) {
        cStorageTree tree;
        design.Save(tree.GetRoot(), modifiedOnly);
    }
    EXPECT_FALSE(audience.HasActed());
}

// Runs each test of Operations four times, with the deed at the first, second, fifth or twentieth
// event.
INSTANTIATE_TEST_SUITE_P(EventNumber, Operations, testing::Values(1, 2, 5, 20));
