// Whatever a user edits, the next session has the design as he left it. Each edit has sessions of its own, with little
// more than the type in question.

#include "platform/core/storage_tree.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "tests/core/whole/places.h"
#include "tests/core/whole/sample_design.h"
#include "tests/core/whole/snapshot.h"
#include "tests/folder.h"
#include "tests/platform/database/geometry/figures.h"

#include <fstream>

using namespace client;
using namespace sdb;
using qor_ns::SCL::cStorageTree;

namespace {

// The number is the UID the object was received with, so this fits only designs that use the
// sample's usual numbering, as the edited one does.
AnyHandle Find(const Design& design, const TypeFacts& type, int number)
{
    return {type, design.GetObject()->GetByUID(type.id, number)};
}

// The type needs a "Name" property, as it is looked up without a check. Callers that make several
// objects pass different names, because the snapshots tell objects apart by name.
AnyHandle Make(const Design& design, const TypeFacts& type, const std::string& name = "made")
{
    AnyHandle made(type, nullptr);
    made.Create(&design);
    made.SetValue(*type.Property("Name"), SYS_String(name));
    return made;
}

// A name has tests of its own.
bool IsEdited(const PropertyFacts& property)
{
    // Only a value that is stored can come back in a later session, and only one with a setter can
    // be edited here.
    return property.isStored && property.hasItem && property.hasSetter && property.name != std::string("Name");
}

void Set(AnyHandle object, const PropertyFacts& property, const Value& value)
{
    // An indexed property is set at 0 and 1. For any other one isIndexed counts as 0, so the loop
    // runs once, with index 0.
    for (int index = 0; index <= int(property.isIndexed); ++index)
        object.SetValue(property, value, index);
}

void TakeOut(const ChildFacts& relation, AnyHandle parent, AnyHandle child)
{
    // A relation with a function of its own for this is left to it entirely. Otherwise the child
    // is excluded directly or, where a link object stands between the two, that link is deleted.
    if (relation.exclude)
        return relation.exclude(parent, child);
    if (!relation.link) {
        parent.GetHandle()->Exclude(relation.id, child.GetHandle());
        return;
    }
    // The child must be held by this parent: the walk over the links ends only at the one whose
    // far end is the child.
    iDBObject* link = parent.GetHandle()->GetChild(relation.id, 0);
    while (link->GetParent(relation.farEnd) != child.GetHandle())
        link = link->GetNextPeer(relation.id);
    link->Delete();
}

// Everything that has been modified or locked.
Snapshot Decided(const Design& design)
{
    Snapshot lines;
    for (const TypeFacts* type : AllTypes) {
        const StorageTable& table = StorageTable::Of(*type);
        for (AnyHandle object(*type, nullptr); object.GetNext(&design);)
            for (const StorageTable::Entry& entry : table.entries) {
                // WithoutNames cuts at the "': " that is written here, so the two have to change
                // together.
                const std::string member =
                    type->name + (" '" + table.NameOf(*object.GetHandle()) + "': ") + std::string(entry.item);
                // Entries without an id are passed over, as neither question can be asked of them.
                if (entry.id && object.IsModified(entry.id))
                    lines.insert(member + " is modified");
                if (entry.id && object.IsLocked(entry.id))
                    lines.insert(member + " is locked");
            }
    }
    return lines;
}

Snapshot Described(const Design& design)
{
    Snapshot lines = SnapshotOf(design);
    lines.merge(Decided(design));
    return lines;
}

// The end of a load may give the objects others.
Snapshot WithoutNames(const Snapshot& decided)
{
    Snapshot without;
    // "T 'a': W is locked" becomes "W is locked". What remains tells which members were decided
    // on, but no longer for which object.
    for (const std::string& line : decided)
        without.insert(line.substr(line.find("': ") + 3));
    return without;
}

Snapshot WithoutUIDs(const Snapshot& lines)
{
    Snapshot without;
    for (std::string line : lines) {
        // Cuts the blank behind a closing quote and the digits that follow it: "T 'A' 12 in"
        // becomes "T 'A' in". Where no digits follow, the blank alone goes, which does no harm
        // because both sides of a comparison pass through here. Stepping past the quote lets the
        // search go on to the next one in the line.
        for (std::size_t quote = 0; (quote = line.find("' ", quote)) != line.npos; ++quote)
            line.erase(quote + 1, line.find_first_not_of("0123456789", quote + 2) - quote - 1);
        without.insert(line);
    }
    return without;
}

// A file that can't be opened gives no lines at all. It is the checks in Save and SaveDecisions
// that report a file that wasn't written.
Snapshot LinesOf(const std::string& path)
{
    Snapshot lines;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
        lines.insert(line);
    return lines;
}

class NextSession : public testing::Test {
protected:
    using Edit = std::function<void(const Design&)>;

    void Try(const Types& types, const std::string& name, const Edit& edit, int count = 3)
    {
        const SampleDesign sample(types, count);
        // Without lasting UIDs an object has to be found again by its name, so that round is run
        // only if clients name all the types. An empty list counts as named, which gives things
        // made only by the host both rounds.
        const bool areNamed = std::ranges::all_of(types, [](const TypeFacts* type) { return IsNamedByClients(*type); });
        for (const bool areLasting : {true, false})
            if (areLasting || areNamed) {
                SCOPED_TRACE(name + (areLasting ? ", lasting UIDs" : ""));
                m_areUIDsLasting = areLasting;
                Try(sample, edit, areNamed);
            }
    }

private:
    // One round: edit and save, then open the result in several ways and compare each with what
    // was left. Every design starts from what the client sends, except the one that is loaded from
    // the board file alone.
    void Try(const SampleDesign& sample, const Edit& edit, bool areNamed)
    {
        const std::unique_ptr<Design> design = sample.Receive();
        design->SetLastingUIDs(m_areUIDsLasting);
        edit(*design);
        // Taken before the end of the load, to show that this step neither adds nor loses a
        // modified or locked member.
        const Snapshot decided = WithoutNames(Decided(*design));
        design->OnEndLoad();
        Expect("once the load has ended", decided, WithoutNames(Decided(*design)));
        Save(*design);
        // Both files have to be read now, since the later saves write over them.
        const Snapshot left = Described(*design), board = LinesOf(m_board), decisions = LinesOf(m_decisions);

        const std::unique_ptr<Design> next = sample.Receive();
        Decide(*next);
        Expect("in the next session", left, Described(*next));
        if (!m_areUIDsLasting) {
            // The same objects arrive with UIDs counted from 1001, so the decisions can find them
            // only by name. The numbers differ by design and are left out on both sides.
            const std::unique_ptr<Design> renumbered = sample.Receive(1001);
            Decide(*renumbered);
            Expect("after the client has given new UIDs", WithoutUIDs(left), WithoutUIDs(Described(*renumbered)));
        } else if (areNamed) {
            // Here nothing is received: the objects come from the saved board and the decisions
            // are laid over them.
            Design alone;
            cStorageTree inherited;
            EXPECT_TRUE(inherited.Inherit(m_board));
            alone.Load(inherited.GetRoot());
            Decide(alone);
            Expect("without the client", Filed(left), Filed(Described(alone)));
        }
        // Saving an unedited session again must give the same lines, or the files would drift from
        // one session to the next.
        Save(*next);
        Expect("in board.xml", board, LinesOf(m_board));
        Expect("in decisions.xml", decisions, LinesOf(m_decisions));

        // Each round leaves out something else, loads the decisions that the round before has
        // written and saves them again. Decisions about an absent object must survive this, which
        // shows once the full sample is back.
        for (const int missing : {1, 2, 3}) {
            const std::unique_ptr<Design> without = sample.Receive(1, missing);
            Decide(*without);
            SaveDecisions(*without);
        }
        const std::unique_ptr<Design> again = sample.Receive();
        Decide(*again);
        Expect("after sessions in which some were missing", left, Described(*again));
    }
    // The failure doesn't end the test, so one run reports each stage that differs.
    static void Expect(const char* where, const Snapshot& left, const Snapshot& now)
    {
        if (left != now)
            ADD_FAILURE() << where << ":\n" << Differences(left, now);
    }
    void Save(Design& design)
    {
        cStorageTree board;
        // The flag chooses what is written: false for the board, true for the decisions alone.
        design.Save(board.GetRoot(), false);
        EXPECT_TRUE(board.Save(m_board));
        SaveDecisions(design);
    }
    void SaveDecisions(Design& design)
    {
        cStorageTree decisions;
        design.Save(decisions.GetRoot(), true);
        EXPECT_TRUE(decisions.Save(m_decisions));
    }
    void Decide(Design& design)
    {
        // The setting has to be that of the session that wrote the file, and it is made before
        // loading, as in the edited design. OnEndLoad comes last, when client data and decisions
        // are both in.
        design.SetLastingUIDs(m_areUIDsLasting);
        cStorageTree decisions;
        EXPECT_TRUE(decisions.Load(m_decisions));
        design.Load(decisions.GetRoot());
        design.OnEndLoad();
    }

    // Set by the outer Try before each round and read by all the designs of that round.
    bool m_areUIDsLasting = true;
    // Must stay in front of the two paths, which are built from it: members are initialized in the
    // order of their declaration.
    const Folder m_folder;
    const std::string m_board = m_folder / "board.xml", m_decisions = m_folder / "decisions.xml";
};

} // namespace

// Each of them on three objects of its own.
TEST_F(NextSession, KeepsEditedValues)
{
    for (const TypeFacts* type : SentTypes()) {
        // With two edited properties there are 6 objects: the first property uses 1 to 3, the
        // second 4 to 6. Counting and editing both go by IsEdited, which keeps the numbers within
        // the sample.
        const int count = 3 * int(std::ranges::count_if(type->properties, IsEdited));
        const auto edit = [&](const Design& design) {
            int number = 0;
            for (const PropertyFacts& property : type->properties) {
                if (!IsEdited(property))
                    continue;
                const Value initial = InitialValue(*type, property);
                Set(Find(design, *type, ++number), property, OtherValue(property, initial, 1000));
                // This writes the value that is already there. The snapshots hold the modified
                // mark as well as the value, so even such an edit has to come back alike.
                Set(Find(design, *type, ++number), property, initial);
                Find(design, *type, ++number).SetLocked(1, property.id);
            }
        };
        Try({type}, type->name, edit, count);
    }
}

// One object is taken out, one moved and one made. No item can name a parent that has no name.
TEST_F(NextSession, KeepsEditedRelations)
{
    for (const TypeFacts* parent : SentTypes())
        for (const TypeFacts* type : SentTypes())
            for (const ChildFacts* relation : Relations(*parent, *type)) {
                if (!IsNamedByClients(*parent))
                    continue;
                const auto edit = [&](const Design& design) {
                    // If parent and child are of one type, object 2 lies in object 1 and object 3
                    // in object 2, hence the number less one. With two types, child 2 lies in
                    // parent 2.
                    const auto holder = [&](int number) { return Find(design, *parent, number - (parent == type)); };
                    TakeOut(*relation, holder(2), Find(design, *type, 2));
                    TakeOut(*relation, holder(3), Find(design, *type, 3));
                    PutInto(*relation, Find(design, *parent, 1), Find(design, *type, 3));
                    PutInto(*relation, Find(design, *parent, 3), Make(design, *type));
                    // Object 1 stays where it is, and only its relation is locked.
                    Find(design, *type, 1).SetLocked(1, relation->id);
                };
                Try({parent, type}, std::string(parent->name) + "." + relation->name + " " + type->name, edit);
            }
}

TEST_F(NextSession, KeepsWhatIsDoneToWholeObjects)
{
    for (const TypeFacts* type : SentTypes()) {
        // The named children come along so that a change to their parent is also tried with
        // something that depends on it.
        Types family{type};
        for (const TypeFacts* child : SentTypes())
            if (!Relations(*type, *child).empty() && IsNamedByClients(*child))
                family.push_back(child);
        const std::string name = type->name;
        Try(family, name + " renamed", [&](const Design& design) {
            const PropertyFacts& property = *type->Property("Name");
            Find(design, *type, 1).SetValue(property, SYS_String("other"));
            // Object 1 is called "other" first. The name taken here is the one that the replaced
            // case below gives to the successor of object 1.
            Find(design, *type, 2).SetValue(property, SYS_String(name + "1"));
            Find(design, *type, 3).SetLocked(1, property.id);
        });
        if (type->hasShape)
            Try(family, name + " reshaped", [&](const Design& design) {
                // The local pointer keeps the shape and must outlive the call, which gets only a
                // plain one. Object 2 is given no shape at all.
                const auto triangle = qor_ns::SDBAIF::Iterator("Polygon closed filled 0,0 70,0 70,50");
                Find(design, *type, 1).GetHandle()->SetShape(triangle.get(), design.GetGeomLayer(0), nullptr);
                Find(design, *type, 2).GetHandle()->SetShape(nullptr, nullptr, nullptr);
            });
        Try(family, name + " deleted", [&](const Design& design) { Find(design, *type, 1).Delete(); });
        Try(family, name + " replaced", [&](const Design& design) {
            // The next session receives object 1 again, so the deletion and the new object of that
            // name must both hold against it.
            Find(design, *type, 1).Delete();
            Make(design, *type, name + "1");
        });
        Try(family, name + " made", [&](const Design& design) { Make(design, *type); });
    }
}

TEST_F(NextSession, KeepsWhatOnlyTheHostMakes)
{
    for (const TypeFacts* type : MadeTypes())
        Try({}, std::string(type->name) + " made", [&](const Design& design) {
            // Each property gets an object named after it, which keeps their lines apart in the
            // snapshots.
            for (const PropertyFacts& property : type->properties)
                if (IsEdited(property))
                    Set(Make(design, *type, property.name), property,
                        OtherValue(property, InitialValue(*type, property), 1000));
        });

    Types types = MadeTypes();
    std::ranges::copy_if(SentTypes(), std::back_inserter(types),
                         [](const TypeFacts* type) { return IsNamedByClients(*type); });
    const auto isMade = [](const TypeFacts* type) { return std::ranges::count(MadeTypes(), type) > 0; };
    for (const TypeFacts* parent : types)
        for (const TypeFacts* child : types)
            for (const ChildFacts* relation : Relations(*parent, *child)) {
                // Pairs in which clients send both sides belong to KeepsEditedRelations.
                if (!isMade(parent) && !isMade(child))
                    continue;
                Types sent{parent, child};
                // The sample may hold only what clients send. If both sides are made by the host,
                // it is empty.
                std::erase_if(sent, isMade);
                const auto any = [&](const Design& design, const TypeFacts& type, const char* name) {
                    // At most one side is found rather than made, as pairs without a made side
                    // were skipped.
                    return isMade(&type) ? Make(design, type, name) : Find(design, type, 1);
                };
                Try(sent, std::string(parent->name) + "." + relation->name + " " + child->name,
                    [&](const Design& design) {
                        PutInto(*relation, any(design, *parent, "parent"), any(design, *child, "child"));
                    });
            }
}
