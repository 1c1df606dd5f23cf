// What users have decided is carried over the revisions of a board: the host receives and completes a revision, saves
// it whole, loads the decisions over it and ends the load once more. The result has to equal the new revision in which
// the same is decided directly.

#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoPin.h"
#include "schema/common/any_handle.h"
#include "schema/common/children.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/CompModel.h"
#include "tests/core/whole/board_client.h"
#include "tests/core/whole/snapshot.h"
#include "tests/folder.h"

#include <memory>

using namespace client;
using namespace sdb;
using qor_ns::SCL::cStorageTree;

namespace {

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
    explicit Host(unsigned seed) : m_client(seed)
    {
        m_design = std::make_unique<Design>();
        m_client.Send(*m_design);
        SaveBoard(*m_design);
        cStorageTree decisions;
        EXPECT_TRUE(decisions.Inherit(m_folder / "board.xml") && decisions.Save(m_folder / "decisions.xml"));
        TakeDecisions(*m_design);
    }

    void Work()
    {
        for (int steps = m_client.Below(12); steps > 0; --steps)
            m_client.Below(3) ? MakeDecision() : GoOn();
        UpdatePaths();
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
        m_client.Revise();
        for (Decision& decision : m_decisions)
            decision.thing = m_client.board.At(decision.path);
    }

    std::string Compare()
    {
        Design expected;
        m_client.Send(expected);
        for (const Decision& decision : m_decisions)
            if (const auto object = decision.thing ? Find(decision.thing, expected) : nullptr;
                object && object->IsValid())
                Decide(decision, object, expected);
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
        for (Decision& decision : m_decisions) // a component may have gone with its last pin
            if (decision.thing && decision.kind != Decision::Deletion && !Find(decision.thing, expected)->IsValid())
                decision.TakeBack();

        m_design = std::make_unique<Design>();
        m_client.Send(*m_design);
        SaveBoard(*m_design);
        TakeDecisions(*m_design);
        return Differences(Described(expected), Described(*m_design));
    }

    std::ostream& History() { return m_client.history; }
    std::string Story() const { return m_client.history.str(); }

private:
    void MakeDecision()
    {
        using enum Decision::Kind;
        const int thing = m_client.AnyOf({Violation, Attribute, Component, Net, Pin});
        const Sort sort = m_client.board.things.at(thing).sort;
        const Decision decision{m_client.Any({Value, Value, Lock, NewName, Note, Model, Deletion}), thing,
                                m_client.NewText("d"), m_client.board.Path(thing)};
        if ((decision.kind == Model && sort != Component) || (decision.kind == Note && sort == Attribute))
            return;
        if (IsDeleted(thing))
            return;
        // What was decided before on something that is deleted doesn't matter any more. The attributes of a deleted
        // component, net or pin don't yet come back as they were left.
        if (decision.kind == Deletion && std::ranges::find(m_decisions, thing, &Decision::thing) != m_decisions.end())
            return;
        const std::unique_ptr<Handle> object = Find(thing, *m_design);
        // A component goes with its last pin, and what was decided on it, too. Sent again, the pin alone has no name.
        if (!object->IsValid() || StoredName(*object->GetHandle()).empty() ||
            (sort == Pin && decision.kind == Deletion && IsLast(static_cast<const DVQ_BeoPin&>(*object))))
            return;
        m_client.history << "decision " << decision.kind << ' ' << decision.text << " on " << m_client.board.Path(thing)
                         << "; ";
        if (decision.kind == Deletion)
            UpdatePaths();
        Decide(decision, object, *m_design);
        m_decisions.push_back(decision);
    }

    static bool IsLast(const DVQ_BeoPin& pin)
    {
        DVQ_BeoComponent component;
        return pin.GetBeoComponent(&component) && component.GetBeoPinCount() == 1;
    }

    // By a user, maybe with its owner. What the client calls it now doesn't count.
    bool IsDeleted(int thing) const
    {
        return thing && (IsDecided(Decision::Deletion, thing) || IsDeleted(m_client.board.things.at(thing).owner));
    }

    void UpdatePaths()
    {
        for (Decision& decision : m_decisions)
            if (decision.thing && !IsDeleted(decision.thing))
                decision.path = m_client.board.Path(decision.thing);
    }

    bool IsDecided(Decision::Kind kind, int thing) const
    {
        return std::ranges::any_of(
            m_decisions, [&](const Decision& decision) { return decision.thing == thing && decision.kind == kind; });
    }

    // The client sends what has changed, or something again.
    void GoOn()
    {
        const Board before = m_client.board;
        m_client.history << "the client: ";
        m_client.Change();
        std::vector<int> sent{m_client.AnyOf({Violation, Attribute, Component, Net, Pin})}, gone;
        for (const auto& [number, thing] : m_client.board.things)
            if (const auto old = before.things.find(number); old == before.things.end() || old->second != thing)
                sent.push_back(number);
        for (const auto& [number, thing] : before.things)
            if (!m_client.board.things.contains(number))
                gone.push_back(number);

        // The next session knows by its former path what a user has deleted, and tells by UIDs alone what has one path
        // with something that is made again.
        const auto isSpared = [&](int number) {
            const bool isThere = m_client.board.things.contains(number);
            const Thing& thing = isThere ? m_client.board.things.at(number) : before.things.at(number);
            const bool stays =
                isThere && before.things.contains(number) && before.Path(number) == m_client.board.Path(number);
            return (IsDecided(Decision::Deletion, thing.owner) && (!stays || thing.sort == Pin)) ||
                   (IsDecided(Decision::Deletion, number) && !stays);
        };
        const auto isMistaken = [&](const Decision& decision) {
            const int now = m_client.board.At(decision.path);
            return decision.thing ? decision.kind == Decision::Deletion && now != before.At(decision.path) : now != 0;
        };
        if (std::ranges::any_of(sent, isSpared) || std::ranges::any_of(gone, isSpared) ||
            std::ranges::any_of(m_decisions, isMistaken)) {
            m_client.board = before;
            m_client.history << "not sent; ";
            return;
        }
        // Parts that aren't on the board any more are known by the present name of their owner.
        for (Decision& decision : m_decisions)
            if (const std::size_t of = decision.path.find(" of "); !decision.thing && of != std::string::npos)
                if (const int owner = before.At(decision.path.substr(of + 4));
                    m_client.board.things.contains(owner) && !IsDeleted(owner))
                    decision.path = decision.path.substr(0, of + 4) + m_client.board.Path(owner);
        for (const int number : gone) {
            EXPECT_EQ(0, m_design->OnDeleteObject(before.Uid(number)));
            for (Decision& decision : m_decisions)
                if (decision.thing == number)
                    decision.TakeBack();
        }
        for (const int number : sent) {
            m_client.board.Send(number, *m_design);
            TakeOver(number);
        }
        m_design->OnEndLoad();
    }

    // What the client has sent is no decision any more.
    void TakeOver(int number)
    {
        const Thing& sent = m_client.board.things.at(number);
        const bool isValueSent = sent.sort == Attribute || sent.sort == Component;
        for (Decision& decision : m_decisions) {
            const bool isThis = decision.thing == number;
            const bool isPinOfThis = decision.thing && m_client.board.things.at(decision.thing).sort == Pin &&
                                     m_client.board.things.at(decision.thing).owner == number;
            if (decision.kind == Decision::Lock && isThis && isValueSent)
                decision.text = sent.value; // the lock stays
            else if ((decision.kind == Decision::NewName && (isThis || isPinOfThis)) ||
                     (decision.kind == Decision::Value && isThis && isValueSent))
                decision.TakeBack();
        }
    }

    std::unique_ptr<Handle> Find(int thing, const Design& design) const
    {
        const DVQ_UID uid = m_client.board.Uid(thing);
        std::unique_ptr<Handle> object = HandleOf(uid.type);
        object->FindByUID(uid.id, &design);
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
        const int ownerThing = m_client.board.At(ownerPath);
        const std::unique_ptr<Handle> found = ownerThing ? Find(ownerThing, design) : nullptr;
        const Handle* const owner = found ? found.get() : lost[ownerPath].get();
        if (sort == Component || sort == Pin || (isPart && !(owner && owner->IsValid())) ||
            (decision.kind == Decision::Note && !object)) {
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

    BoardClient m_client;
    const Folder m_folder;
    std::unique_ptr<Design> m_design;
    std::vector<Decision> m_decisions;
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
            host.History() << "| ";
            host.Revise();
            if (const std::string differences = host.Compare(); !differences.empty()) {
                ADD_FAILURE() << "seed " << seed << ", revision " << revision << ": " << host.Story() << '\n'
                              << differences;
                break;
            }
            host.History() << "\n";
        }
    }
}
