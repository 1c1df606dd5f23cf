// What users have decided is carried over the revisions of a board: the host receives and completes a revision, saves
// it whole, loads the decisions over it and ends the load once more. The result has to equal the new revision in which
// the same is decided directly.

#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/common/any_handle.h"
#include "schema/common/children.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/CompModel.h"
#include "tests/core/whole/snapshot.h"
#include "tests/folder.h"
#include "tests/schema/client.h"

#include <memory>
#include <random>

using namespace client;
using namespace sdb;
using qor_ns::SCL::cStorageTree;

namespace {

enum Sort : std::int16_t { Violation = 3, Attribute = 22, Component = 2013, Net = 2032, Pin = 2039 };

// Something on the board, as its designer sees it. It keeps its number through all revisions.
struct Thing {
    Sort sort;
    std::string name;
    int owner = 0;
    int net = 0;
    std::string value = "";

    bool operator==(const Thing&) const = default;
};

struct Board {
    std::map<int, Thing> things;
    int firstUID = 1; // a client may number them anew

    std::string NameOf(int number) const { return things.contains(number) ? things.at(number).name : "1"; }
    DVQ_UID Uid(int number) const { return {firstUID + number, things.at(number).sort}; }

    // The name, and within what it counts.
    std::string Path(int number) const
    {
        const Thing& thing = things.at(number);
        return std::to_string(thing.sort) + ' ' + thing.name + (thing.owner ? " of " + Path(thing.owner) : "");
    }
    int At(const std::string& path) const
    {
        const auto found = std::ranges::find_if(things, [&](const auto& thing) { return Path(thing.first) == path; });
        return found == things.end() ? 0 : found->first;
    }

    void Send(int number, Design& to) const
    {
        const Thing& thing = things.at(number);
        Update update{Uid(number), {Name(thing.name.c_str())}};
        if (const std::int16_t code = thing.sort == Attribute ? 92 : thing.sort == Component ? 2121 : 0)
            update.calls.push_back([&, code](auto& in) { return in.OnSetAttributeString(code, thing.value.c_str()); });
        for (const int parent : {thing.owner, thing.net})
            if (parent)
                update.calls.push_back(Parent(Uid(parent)));
        to.Receive(update);
    }
};

struct Decision {
    enum Kind { Value, Lock, NewName, Note, Model, Deletion } kind;
    int thing;
    std::string text;
    std::string path = ""; // of the thing, as the client called it last

    // The models that were made for it stay.
    void TakeBack()
    {
        thing = 0;
        path = std::to_string(Attribute) + " taken back of nothing";
    }
};

// A property that a user may set.
const PropertyFacts& ValueOf(const TypeFacts& type)
{
    static const std::map<int, const char*> names = {{Violation, "Notes"},
                                                     {Attribute, "Value"},
                                                     {Component, "PartCpn"},
                                                     {Net, "NetClassName"},
                                                     {Pin, "PadStackName"}};
    return *type.Property(names.at(type.code));
}

std::unique_ptr<Handle> HandleOf(int sort)
{
    return std::unique_ptr<Handle>((*std::ranges::find(AllTypes, sort, &TypeFacts::code))->makeHandle());
}

void Decide(const Decision& decision, const std::unique_ptr<Handle>& object, Design& design)
{
    const TypeFacts& type = object->GetFacts();
    const SYS_String text = decision.text;
    switch (decision.kind) {
    case Decision::Value:
    case Decision::Lock:
        object->SetValue(ValueOf(type), text);
        if (decision.kind == Decision::Lock)
            object->SetLocked(1, ValueOf(type).id);
        return;
    case Decision::NewName:
        object->SetValue(*type.Property("Name"), text);
        return;
    case Decision::Note: {
        DVQ_GoAttribute note;
        note.Create(&design);
        note.SetName("Note " + text);
        note.SetValue(text);
        object->GetHandle()->Include(&RelationOf(*object, "GoAttribute"), note.GetHandle());
        return;
    }
    case Decision::Model: {
        DVQ_CompModel model;
        model.Create(&design);
        model.SetName("Model " + text);
        static_cast<DVQ_BeoComponent&>(*object).SetModelID(text);
        model.IncludeBeoComponent(static_cast<DVQ_BeoComponent&>(*object));
        return;
    }
    case Decision::Deletion:
        object->Delete();
    }
}

class Host {
public:
    explicit Host(unsigned seed) : m_random(seed)
    {
        for (int i = 0; i < 4; ++i)
            Add(Below(2) ? Net : Component);
        for (int i = 0; i < 12; ++i)
            Add(Any({Violation, Attribute, Attribute, Component, Net, Pin}));
        Shuffle();
        m_design = std::make_unique<Design>();
        Receive(*m_design);
        SaveBoard(*m_design);
        cStorageTree decisions;
        EXPECT_TRUE(decisions.Inherit(m_folder / "board.xml") && decisions.Save(m_folder / "decisions.xml"));
        TakeDecisions(*m_design);
    }

    void Work()
    {
        for (int steps = Below(12); steps > 0; --steps)
            Below(3) ? MakeDecision() : GoOn();
        for (Decision& decision : m_decisions)
            if (decision.thing && decision.kind != Decision::Deletion)
                decision.path = m_board.Path(decision.thing);
    }

    void Save()
    {
        SaveBoard(*m_design);
        cStorageTree decisions;
        EXPECT_TRUE(decisions.Inherit(m_folder / "board.xml"));
        m_design->Save(decisions.GetRoot(), true);
        EXPECT_TRUE(decisions.Save(m_folder / "decisions.xml"));
    }

    void Revise()
    {
        for (int steps = Below(8); steps > 0; --steps)
            Change();
        if (Below(2))
            m_board.firstUID = Below(5) + 1;
        Shuffle();
        history << "UIDs from " << m_board.firstUID << "; ";
        for (Decision& decision : m_decisions)
            decision.thing = m_board.At(decision.path);
    }

    std::string Compare()
    {
        Design expected;
        Receive(expected);
        for (const Decision& decision : m_decisions)
            if (decision.thing)
                Decide(decision, Find(decision.thing, expected), expected);
        Lost lost;
        std::vector<Decision*> forgotten;
        enum { Wholes, Parts, Notes }; // a note alone makes nothing again
        for (const int turn : {Wholes, Parts, Notes})
            for (Decision& decision : m_decisions) {
                const bool isPart = decision.path.find(" of ") != std::string::npos;
                if (!decision.thing && turn == (decision.kind == Decision::Note ? Notes : isPart ? Parts : Wholes))
                    if (!DecideOnLost(decision, lost, expected))
                        forgotten.push_back(&decision);
            }
        for (Decision* decision : forgotten)
            decision->TakeBack();
        expected.OnEndLoad();

        m_design = std::make_unique<Design>();
        Receive(*m_design);
        SaveBoard(*m_design);
        TakeDecisions(*m_design);
        return Differences(Described(expected), Described(*m_design));
    }

    std::ostringstream history;

private:
    int Below(int end) { return int(m_random() % end); }
    template <class T> T Any(std::initializer_list<T> choice) { return choice.begin()[Below(int(choice.size()))]; }
    std::string NewText(const char* beginning) { return beginning + std::to_string(++m_texts); }

    // 0 when there is none.
    int AnyOf(std::initializer_list<Sort> sorts)
    {
        std::vector<int> found;
        for (const auto& [number, thing] : m_board.things)
            if (std::ranges::find(sorts, thing.sort) != sorts.end())
                found.push_back(number);
        return found.empty() ? 0 : found[Below(int(found.size()))];
    }

    int Add(Sort sort)
    {
        Thing thing{sort, NewText("N")};
        if (sort == Attribute)
            thing.owner = AnyOf({Component, Net, Pin});
        if (sort == Pin)
            thing.owner = AnyOf({Component});
        if ((sort == Attribute || sort == Pin) && !thing.owner)
            return 0;
        if (sort == Pin)
            thing.net = AnyOf({Net});
        if (sort == Attribute && Below(2))
            thing.name = "Value";
        thing.value = NewText("v");
        if (m_board.At(PathOf(thing)))
            return 0;
        m_board.things.emplace(++m_last, thing);
        if (sort == Component) // the end of a load takes away those without pins
            m_board.things.emplace(m_last + 1, Thing{Pin, "1", m_last, AnyOf({Net})}), ++m_last;
        return m_last;
    }
    std::string PathOf(const Thing& thing) const
    {
        Board with = m_board;
        with.things.emplace(0, thing);
        return with.Path(0);
    }

    void Change()
    {
        const int number = AnyOf({Violation, Attribute, Component, Net, Pin});
        Thing& thing = m_board.things.at(number);
        history << m_board.Path(number) << ' ';
        switch (Below(6)) {
        case 0:
            thing.name = NewText("R");
            history << "becomes " << thing.name << "; ";
            return;
        case 1: {
            const int other = AnyOf({thing.sort});
            Thing& second = m_board.things.at(other);
            if (second.owner == thing.owner || (thing.sort != Attribute && thing.sort != Pin))
                std::swap(thing.name, second.name);
            history << "swaps with " << m_board.Path(other) << "; ";
            return;
        }
        case 2: {
            Thing moved = thing;
            moved.owner = thing.sort == Attribute ? AnyOf({Component, Net, Pin}) : moved.owner;
            moved.net = thing.sort == Pin ? AnyOf({Net}) : 0;
            if (!m_board.At(PathOf(moved)))
                thing = moved;
            history << "is now " << m_board.Path(number) << "; ";
            return;
        }
        case 3:
            if (thing.sort != Pin)
                Remove(number);
            history << "goes; ";
            return;
        case 4:
            thing.value = NewText("v");
            history << "changes; ";
            return;
        default:
            history << "comes; ";
            Add(Any({Violation, Attribute, Attribute, Component, Net, Pin}));
        }
    }
    std::vector<int> Remove(int number)
    {
        std::vector<int> gone{number};
        for (std::size_t i = 0; i < gone.size(); ++i)
            for (auto& [other, thing] : m_board.things) {
                if (thing.owner == gone[i])
                    gone.push_back(other);
                if (thing.net == gone[i])
                    thing.net = 0;
            }
        for (const int each : gone)
            m_board.things.erase(each);
        return gone;
    }

    void MakeDecision()
    {
        using enum Decision::Kind;
        const int thing = AnyOf({Violation, Attribute, Component, Net, Pin});
        const Sort sort = m_board.things.at(thing).sort;
        const Decision decision{Any({Value, Value, Lock, NewName, Note, Model, Deletion}), thing, NewText("d"),
                                m_board.Path(thing)};
        if ((decision.kind == Model && sort != Component) || (decision.kind == Note && sort == Attribute))
            return;
        for (int above = thing; above; above = m_board.things.at(above).owner)
            if (IsDecided(Deletion, above))
                return;
        // What was decided before on something that is deleted doesn't matter any more.
        if (decision.kind == Deletion && (sort == Component || sort == Net || sort == Pin ||
                                          std::ranges::find(m_decisions, thing, &Decision::thing) != m_decisions.end()))
            return;
        history << "decision " << decision.kind << ' ' << decision.text << " on " << m_board.Path(thing) << "; ";
        Decide(decision, Find(thing, *m_design), *m_design);
        m_decisions.push_back(decision);
    }

    bool IsDecided(Decision::Kind kind, int thing) const
    {
        return std::ranges::any_of(
            m_decisions, [&](const Decision& decision) { return decision.thing == thing && decision.kind == kind; });
    }

    // The client sends what has changed, or something again.
    void GoOn()
    {
        const Board before = m_board;
        history << "the client: ";
        Change();
        std::vector<int> sent{AnyOf({Violation, Attribute, Component, Net, Pin})}, gone;
        for (const auto& [number, thing] : m_board.things)
            if (const auto old = before.things.find(number); old == before.things.end() || old->second != thing)
                sent.push_back(number);
        for (const auto& [number, thing] : before.things)
            if (!m_board.things.contains(number))
                gone.push_back(number);

        const auto isSpared = [&](int number) {
            const Thing& thing = m_board.things.contains(number) ? m_board.things.at(number) : before.things.at(number);
            // What a user has deleted would be there again until the next session, and a pin would be called after the
            // new name of its component.
            const bool isOwnerOfLost = std::ranges::any_of(m_decisions, [&](const Decision& decision) {
                return !decision.thing && before.things.contains(number) &&
                       decision.path.ends_with(" of " + before.Path(number));
            });
            if (isOwnerOfLost && thing.name != before.NameOf(number))
                return true;
            const int former = m_board.things.contains(number) ? before.At(m_board.Path(number)) : number;
            if (thing.sort == Component && former && former != number) // pins that change places
                return true;
            return IsDecided(Decision::Deletion, number) || IsDecided(Decision::Deletion, thing.owner) ||
                   (thing.sort == Pin &&
                    (IsDecided(Decision::NewName, thing.owner) || thing.name != before.NameOf(number)));
        };
        if (std::ranges::any_of(sent, isSpared) || std::ranges::any_of(gone, isSpared)) {
            m_board = before;
            history << "not sent; ";
            return;
        }
        for (const int number : gone) {
            EXPECT_EQ(0, m_design->OnDeleteObject(before.Uid(number)));
            for (Decision& decision : m_decisions)
                if (decision.thing == number)
                    decision.TakeBack();
        }
        for (const int number : sent) {
            m_board.Send(number, *m_design);
            TakeOver(number);
        }
    }

    // What the client has sent is no decision any more.
    void TakeOver(int number)
    {
        const Thing& sent = m_board.things.at(number);
        const bool isValueSent = sent.sort == Attribute || sent.sort == Component;
        for (Decision& decision : m_decisions) {
            const bool isThis = decision.thing == number;
            const bool isPinOfThis = decision.thing && m_board.things.at(decision.thing).sort == Pin &&
                                     m_board.things.at(decision.thing).owner == number;
            if (decision.kind == Decision::Lock && isThis && isValueSent)
                decision.text = sent.value; // the lock stays
            else if ((decision.kind == Decision::NewName && (isThis || isPinOfThis)) ||
                     (decision.kind == Decision::Value && isThis && isValueSent))
                decision.TakeBack();
        }
    }

    std::unique_ptr<Handle> Find(int thing, const Design& design) const
    {
        const DVQ_UID uid = m_board.Uid(thing);
        std::unique_ptr<Handle> object = HandleOf(uid.type);
        EXPECT_TRUE(object->FindByUID(uid.id, &design)) << m_board.Path(thing);
        return object;
    }

    // What isn't on the board any more is made again with what was decided on it. A part of something that is gone,
    // too, leaves only the models that users have made for it.
    using Lost = std::map<std::string, std::unique_ptr<Handle>>; // by path
    bool DecideOnLost(const Decision& decision, Lost& lost, Design& design) const
    {
        if (decision.kind == Decision::Deletion)
            return true;
        std::unique_ptr<Handle>& object = lost[decision.path];
        const int sort = std::stoi(decision.path);
        const std::size_t of = decision.path.find(" of ");
        const bool isPart = of != std::string::npos;
        const std::string ownerPath = isPart ? decision.path.substr(of + 4) : "";
        const int ownerThing = m_board.At(ownerPath);
        const std::unique_ptr<Handle> found = ownerThing ? Find(ownerThing, design) : nullptr;
        const Handle* const owner = found ? found.get() : lost[ownerPath].get();
        if (sort == Component || sort == Pin || (isPart && !owner) || (decision.kind == Decision::Note && !object)) {
            if (DVQ_CompModel model; decision.kind == Decision::Model) {
                model.Create(&design);
                model.SetName("Model " + decision.text);
            }
            return false;
        }
        if (!object) {
            object = HandleOf(sort);
            object->Create(&design);
            const std::size_t name = decision.path.find(' ') + 1;
            object->SetValue(*object->GetFacts().Property("Name"), SYS_String(decision.path.substr(name, of - name)));
            if (owner)
                owner->GetHandle()->Include(&RelationOf(*owner, "GoAttribute"), object->GetHandle());
        }
        Decide(decision, object, design);
        return true;
    }
    void Shuffle()
    {
        m_order.clear();
        for (const auto& [number, thing] : m_board.things)
            m_order.push_back(number);
        std::ranges::shuffle(m_order, m_random);
    }
    void Receive(Design& design) const
    {
        design.OnStartLoad();
        for (const int number : m_order)
            m_board.Send(number, design);
        design.OnEndLoad();
    }
    void SaveBoard(Design& design) const
    {
        cStorageTree board;
        design.Save(board.GetRoot(), false);
        EXPECT_TRUE(board.Save(m_folder / "board.xml"));
    }
    void TakeDecisions(Design& design)
    {
        cStorageTree decisions;
        EXPECT_TRUE(decisions.Load(m_folder / "decisions.xml")) << decisions.GetError();
        design.Load(decisions.GetRoot());
        design.OnEndLoad();
    }
    // With the locks, but without the names in the dictionary that no attribute bears any more.
    static Snapshot Described(const Design& design)
    {
        Snapshot lines = SnapshotOf(design);
        for (const TypeFacts* type : AllTypes)
            for (AnyHandle object(*type, nullptr); object.GetNext(&design);)
                for (const PropertyFacts& property : type->properties)
                    if (object.IsLocked(property.id))
                        lines.insert(object.GetTypeTitle() + ' ' + StoredName(*object.GetHandle()) + ": locked " +
                                     property.name);
        for (DVQ_AttributeName name; name.GetNext(&design);)
            if (!name.GetGoAttributeCount())
                std::erase_if(lines, [&](const std::string& line) {
                    return line.starts_with("AttributeName '" + name.GetName() + "'");
                });
        return lines;
    }

    std::mt19937 m_random;
    const Folder m_folder;
    Board m_board;
    std::vector<int> m_order;
    std::unique_ptr<Design> m_design;
    std::vector<Decision> m_decisions;
    int m_last = 0, m_texts = 0;
};

} // namespace

TEST(Decisions, AreCarriedToEachNextRevision)
{
    constexpr unsigned Seeds = 30;
    const unsigned first = Seeds * unsigned(GTEST_FLAG_GET(random_seed));
    for (unsigned seed = first; seed < first + Seeds; ++seed) {
        Host host(seed);
        for (int revision = 1; revision <= 3; ++revision) {
            host.Work();
            host.Save();
            host.history << "| ";
            host.Revise();
            if (const std::string differences = host.Compare(); !differences.empty()) {
                ADD_FAILURE() << "seed " << seed << ", revision " << revision << ": " << host.history.str() << '\n'
                              << differences;
                break;
            }
            host.history << "\n";
        }
    }
}
