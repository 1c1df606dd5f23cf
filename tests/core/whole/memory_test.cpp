/*
 * Lets single memory allocations fail during the work of a database and checks what is left
 * afterwards. An unharmed design supplies the expected snapshot, and then each work is repeated
 * with a later allocation failing, until it gets through without a failure. One test asks whether
 * the database can still save, load and take the board again. The other follows a user's decisions
 * through loading, the end of the load and saving, and retries the step that failed. The failures
 * are confined to the work itself, so preparation and checks have all the memory they need.
 */
#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardData.h"
#include "tests/core/whole/small_board.h"
#include "tests/core/whole/snapshot.h"
#include "tests/scarce_memory.h"
#include "tests/schema/documents.h"

using namespace qor_ns;

namespace {

void Send(client::Design& design)
{
    // Built at the first call, which both tests make through ReceiveAll before any allocation
    // fails. The failures therefore hit the database and not the making of the test data.
    static const std::vector<client::Update> board = SmallBoard();
    design.OnStartLoad();
    for (const client::Update& update : board) {
        design.OnModifyObject(update.object);
        for (const client::Call& call : update.calls)
            call(design);
        design.OnEndObjectUpdate();
    }
}

void SaveAndLoad(client::Design& design)
{
    SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    design.Load(tree.GetRoot());
}

void Edit(client::Design& design)
{
    for (DVQ_BeoNet net; net.GetNext(&design);) {
        // Puts 22 characters before the old name, so the longer text will usually need an
        // allocation of its own.
        net.SetName("a much longer name of " + net.GetName());
        DVQ_GoAttribute attribute;
        attribute.Create(&design);
        attribute.SetName("Key");
        net.IncludeGoAttribute(attribute);
    }
}

void DeleteComponents(client::Design& design)
{
    // Begins at the first component each time, as the last one found is already deleted.
    for (DVQ_BeoComponent component; component.GetFirst(&design);)
        component.Delete();
}

void ReceiveAll(client::Design& design)
{
    design.Clear();
    Send(design);
    design.OnEndLoad();
}

// What users have decided, on findings too, which come later.
void Decide(client::Design& design)
{
    for (const client::Update& update : SmallFindings())
        design.Receive(update);
    Edit(design);
    // Needs a design that has the board, so ReceiveAll comes before Decide.
    design.Get<DVQ_BeoComponent>(3).Delete();
    design.Get<DVQ_GoHazardData>(1).SetNotes("fine");
    design.OnEndLoad();
}

documents::Lines SaveDecisions(client::Design& design)
{
    SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), true);
    return documents::Read(*tree.GetRoot(), std::regex(""));
}

} // namespace

// Whatever a host was doing, the same database can save what is there, be cleared, and take the board again.
TEST(ScarceMemory, LeavesTheDatabaseUsable)
{
    client::Design unharmed;
    ReceiveAll(unharmed);
    const Snapshot expected = SnapshotOf(unharmed);

    const struct {
        const char* name;
        void (*run)(client::Design&);
    } works[] = {
        {"receive", Send},
        {"complete", [](client::Design& design) { design.OnEndLoad(); }},
        {"save and load", SaveAndLoad},
        {"edit", Edit},
        {"delete", DeleteComponents},
    };
    for (const auto& [name, run] : works) {
        // Later on in steps, since the first allocations of a work are its most different ones.
        bool fails = true;
        // Tries every allocation up to the 20th and then takes growing steps: 20 is followed by
        // 22, and 100 by 106. It ends when the work no longer fails or a check has failed.
        for (long number = 1; fails && !HasFailure(); number += 1 + number / 20) {
            SCOPED_TRACE(testing::Message() << name << ", allocation " << number);
            client::Design design;
            // Receiving is the work that needs an empty design. The others get the board first,
            // with its load not yet ended.
            if (run != Send)
                Send(design);
            fails = FailsAllocations(number, number, [&, &work = run] { work(design); });
            SaveAndLoad(design);
            design.OnEndLoad();
            ReceiveAll(design);
            EXPECT_EQ("", Differences(expected, SnapshotOf(design)));
        }
    }
}

TEST(ScarceMemory, LosesNoDecisions)
{
    SCL::cStorageTree decisions;
    {
        client::Design design;
        ReceiveAll(design);
        Decide(design);
        design.Save(decisions.GetRoot(), true);
    }
    // The order of the values is the order of the steps, and runUpTo counts through them.
    enum Work { Load, EndOfLoad, Save };
    const auto run = [&](client::Design& design, Work work) {
        if (work == Load)
            design.Load(decisions.GetRoot());
        else if (work == EndOfLoad)
            design.OnEndLoad();
        else
            SaveDecisions(design);
    };
    // Runs the steps from first up to, but not including, last. The findings follow the load
    // because they come later than the board. With Save as last this means load, findings, end of
    // load; with Load it does nothing.
    const auto runUpTo = [&](client::Design& design, Work last, Work first = Load) {
        for (int work = first; work < last; ++work) {
            run(design, Work(work));
            for (const client::Update& update : work == Load ? SmallFindings() : std::vector<client::Update>())
                design.Receive(update);
        }
    };
    client::Design unharmed;
    ReceiveAll(unharmed);
    runUpTo(unharmed, Save);
    const Snapshot expected = SnapshotOf(unharmed);
    const documents::Lines saved = SaveDecisions(unharmed);
    EXPECT_EQ("fine", unharmed.Get<DVQ_GoHazardData>(1).GetNotes());

    for (const Work work : {Load, EndOfLoad, Save}) {
        bool fails = true;
        // A load applies one decision after the other, and each can fail in its own way.
        for (long number = 1; fails && !HasFailure(); number += work == Load ? 1 : 1 + number / 20) {
            SCOPED_TRACE(testing::Message() << "work " << work << ", allocation " << number);
            client::Design design;
            ReceiveAll(design);
            runUpTo(design, work);
            fails = FailsAllocations(number, number, [&, work = work] { run(design, work); });
            // Starts with the step that failed. If that was Save, nothing runs here, and the
            // saving below is the new attempt.
            runUpTo(design, Save, work); // the host tries again
            // What a load has left without a name does no harm. The end of a load may leave shapes half made.
            if (Snapshot lost; work != EndOfLoad) {
                // Looks one way, for what is expected but missing. Additional entries are
                // accepted.
                std::ranges::set_difference(expected, SnapshotOf(design), std::inserter(lost, lost.end()));
                EXPECT_EQ(Snapshot(), lost);
            }
            // Holds for all three works, so the decisions must survive even where the snapshot
            // isn't compared.
            EXPECT_EQ(saved, SaveDecisions(design));
        }
    }
}
