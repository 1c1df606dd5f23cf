// The decisions of users are carried through sessions, with a new revision of the board or from the files alone. Any
// part of the board comes before or after the decisions, or not at all. Each session has to begin with the board as if
// the same were decided on it directly.

#include "platform/core/storage_tree.h"
#include "schema/board/BeoNet.h"
#include "schema/common/any_handle.h"
#include "schema/general/AttributeName.h"
#include "tests/core/whole/board_client.h"
#include "tests/core/whole/decision.h"
#include "tests/core/whole/recognition.h"
#include "tests/core/whole/snapshot.h"
#include "tests/folder.h"

#include <memory>
#include <set>

using namespace client;
using namespace sdb;
using qor_ns::SCL::cStorageTree;

namespace {

// With the locks, but without what depends on all that ever was, and what a file doesn't hold.
Snapshot Described(const Design& design, bool isFromFiles)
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
    leaveOut("GoHazardRule ", ": Group ");
    leaveOut("AttributeName ", ": ApplicableTo");
    leaveOut("AttributeName ", ": Dictionary");
    for (DVQ_AttributeName name; name.GetNext(&design);)
        if (!name.GetGoAttributeCount())
            leaveOut("AttributeName '" + name.GetName() + "'", "");
    if (DVQ_BeoNet gathering; gathering.GetByName(&design, "Unconnected pins") && !gathering.GetBeoPinCount())
        leaveOut("BeoNet 'Unconnected pins'", "");
    for (const Sort* sort : AllSorts)
        for (const PropertyFacts& property : sort->type.properties)
            if (isFromFiles && !property.hasItem)
                leaveOut(sort->type.name + std::string(" "), std::string(": ") + property.name + ' ');
    return lines;
}

class Host {
public:
    explicit Host(unsigned seed) : m_client(seed), m_steps(seed % 8 + 1), m_recognition(seed / 8 % 2) {}

    void Open();
    void Work();
    void Save() const;
    // From the board on which the same is decided directly.
    std::string Differences();

    std::string story;

private:
    void Revise();
    std::set<int> Begin(Sender sender);
    void Send(std::vector<int> numbers, Design& to);
    void Load(const char* file, bool inherits);

    void Decide();
    bool IsSensible(const Decision& decision) const;
    void TakeBack();
    void GoOn();
    void TakeOver(int number);
    int AnyThere()
    {
        return m_client.Any([&](const Thing& each) { return m_there.contains(each.sort->sender); });
    }
    bool IsDeleted(int number, const RandomBoard& board) const;
    bool IsClear() const;

    BoardClient m_client;
    const int m_steps; // at most, in one go; the first stories are the shortest
    Recognition m_recognition;
    std::set<Sender> m_there;
    bool m_isFromFiles = false;
    bool m_isWaiting = false; // for objects that have come by now
    std::vector<Decision> m_decisions;
    const Folder m_folder;
    std::unique_ptr<Design> m_design;
};

void Host::Open()
{
    // Things without a name don't come back from a file.
    const auto isNameless = [&](const auto& each) {
        return each.second.name.empty() && m_there.contains(each.second.sort->sender);
    };
    m_isFromFiles = m_design && m_client.Below(3) == 0 && std::ranges::none_of(m_client.board.things, isNameless);
    m_design = std::make_unique<Design>();
    m_design->SetLastingUIDs(m_recognition.areUIDsLasting);
    if (m_isFromFiles) {
        story += "from the files; ";
        Load("board.xml", true);
    } else {
        m_there.clear();
        Revise();
    }

    std::vector<int> first, later;
    for (const Sender sender : {Sender::Layout, Sender::Verification, Sender::Constraints, Sender::Schematic})
        if (!m_there.contains(sender) && m_client.Below(4))
            for (const std::set<int> late = Begin(sender); const auto& [number, thing] : m_client.board.things)
                if (thing.sort->sender == sender)
                    (late.contains(number) ? later : first).push_back(number);
    Send(first, *m_design);
    m_design->OnEndLoad();
    if (std::filesystem::exists(m_folder / "decisions.xml"))
        Load("decisions.xml", false);
    m_design->OnEndLoad();
    Send(later, *m_design);
    m_isWaiting = true;
    if (m_client.Below(2))
        Decide(); // what is decided now wins over what has waited
    m_isWaiting = false;
    m_design->OnEndLoad();
}

void Host::Revise()
{
    const RandomBoard before = m_client.board;
    std::string changes;
    do {
        m_client.board = before;
        changes.clear();
        for (int steps = m_client.Below(m_steps); steps > 0; --steps)
            changes += m_client.Change();
        for (const Sort* sort : AllSorts)
            if (!m_recognition.areUIDsLasting && m_client.Below(10) < m_steps / 2)
                changes += m_client.GiveNewUIDs(*sort);
    } while (!IsClear());
    story += "next board: " + changes;
}

// Whether the rules tell of each decision what it is about now.
bool Host::IsClear() const
{
    return std::ranges::all_of(m_recognition.sent.things, [&](const auto& each) {
        const auto isAbout = [&](const Decision& decision) {
            return decision.thing == each.first || decision.target == each.first;
        };
        return std::ranges::none_of(m_decisions, isAbout) || m_recognition.Find(each.first, m_client.board);
    });
}

// Answers what the sender sends only after the decisions have been loaded: nothing, all or some.
std::set<int> Host::Begin(Sender sender)
{
    m_there.insert(sender);
    const char* const names[] = {"layout", "verification", "constraints", "schematic"};
    enum { Early, Late, Partly } const turn = m_client.Any({Early, Late, Partly});
    story += names[int(sender)] + std::string(turn == Early ? " first; " : turn == Late ? " late; " : " late with ");

    std::set<int> late;
    std::map<std::tuple<const Sort*, std::string, int, int>, bool> choices;
    const auto isChosen = [&](int number, const Thing& thing) {
        // Where several have one path and new UIDs, the first would be taken for the only one.
        const auto path = std::tuple(thing.sort, thing.name, thing.owner, m_recognition.areUIDsLasting ? number : 0);
        return choices.try_emplace(path, !BoardClient::IsSteady(number) && m_client.Below(2)).first->second;
    };
    for (const Sort* sort : AllSorts)
        for (const auto& [number, thing] : m_client.board.things)
            if (thing.sort == sort && sort->sender == sender &&
                (turn == Late || (turn == Partly && (late.contains(thing.owner) || isChosen(number, thing))))) {
                late.insert(number);
                story += turn == Partly ? m_client.board.Tell(number) + ", " : "";
            }

    const std::map<int, int> now = m_recognition.Receive(sender, m_client.board);
    for (Decision& decision : m_decisions)
        for (int* number : {&decision.thing, &decision.target})
            if (now.contains(*number))
                *number = now.at(*number);
    return late;
}

void Host::Send(std::vector<int> numbers, Design& to)
{
    m_client.Shuffle(numbers);
    for (const int number : numbers)
        m_client.board.Send(number, to);
}

void Host::Load(const char* file, bool inherits)
{
    cStorageTree tree;
    EXPECT_TRUE(inherits ? tree.Inherit(m_folder / file) : tree.Load(m_folder / file)) << tree.GetError();
    m_design->Load(tree.GetRoot());
}

void Host::Save() const
{
    cStorageTree board, decisions;
    m_design->Save(board.GetRoot(), false);
    m_design->Save(decisions.GetRoot(), true);
    EXPECT_TRUE(board.Save(m_folder / "board.xml") && decisions.Save(m_folder / "decisions.xml"));
}

void Host::Work()
{
    for (int steps = m_client.Below(m_steps); steps > 0; --steps)
        switch (m_client.Below(6)) {
        case 0:
            TakeBack();
            break;
        case 1:
            GoOn();
            break;
        default:
            Decide();
        }
    story += "\n";
}

void Host::Decide()
{
    const int thing = AnyThere();
    if (!thing)
        return;
    using enum Decision::Kind;
    const Sort& sort = *m_client.board.things.at(thing).sort;
    Decision decision{m_client.Any({Value, Value, Lock, NewName, Note, Model, Move, Deletion}), thing,
                      m_client.NewText("d")};
    if (decision.kind == Move)
        decision.target = m_client.AnyOf(sort.owners.empty() ? sort.places : sort.owners);
    if (!IsSensible(decision) || !::Decide(decision, m_client.board, *m_design))
        return;
    m_decisions.push_back(decision);
    const char* const kinds[] = {"value", "lock", "name", "note", "model", "move", "deletion"};
    story += std::string(kinds[decision.kind]) + ' ' + decision.text + " on " + m_client.board.Tell(thing) +
             (decision.target ? " to " + m_client.board.Tell(decision.target) : "") + "; ";
}

bool Host::IsSensible(const Decision& decision) const
{
    const auto [kind, thing, text, target] = decision;
    const Sort& sort = *m_client.board.things.at(thing).sort;
    const auto isLock = [&](const Decision& other) {
        return other.kind == Decision::Lock && other.thing == decision.thing;
    };
    if (IsDeleted(thing, m_client.board))
        return false;
    switch (kind) {
    case Decision::Value:
    case Decision::Lock:
        return sort.value && std::ranges::none_of(m_decisions, isLock);
    case Decision::Note:
        return sort.type.Child("GoAttribute");
    case Decision::Model:
        return &sort == &Component;
    case Decision::Move: // a group only into an older one, or it could come to lie in itself
        return target && target < thing && !IsDeleted(target, m_client.board) &&
               target != (sort.owners.empty() ? m_client.board.things.at(thing).place
                                              : m_client.board.things.at(thing).owner);
    case Decision::Deletion: // what the user has moved there would be nowhere
        return std::ranges::find(m_decisions, thing, &Decision::target) == m_decisions.end();
    case Decision::NewName: // it begins with that of the pin's component, which may be about to change
        return &sort != &Pin || !m_isWaiting;
    default:
        return true;
    }
}

void Host::TakeBack()
{
    const auto isAboutValue = [](const Decision& decision) {
        return decision.kind == Decision::Value || decision.kind == Decision::Lock;
    };
    const int thing = AnyThere();
    const auto isIt = [&](const Decision& decision) { return decision.thing == thing && isAboutValue(decision); };
    const auto decision = std::ranges::find_if(m_decisions, isIt);
    if (decision == m_decisions.end() || decision->kind == Decision::Lock || IsDeleted(thing, m_client.board) ||
        std::ranges::count_if(m_decisions, isIt) > 1)
        return;
    story += "takes back " + decision->text + "; ";
    ::TakeBack(*decision, m_client.board, *m_design);
    m_decisions.erase(decision);
}

// By a user, maybe with its owner.
bool Host::IsDeleted(int number, const RandomBoard& board) const
{
    const auto isThis = [&](const Decision& decision) {
        return decision.thing == number && decision.kind == Decision::Deletion;
    };
    return board.things.contains(number) &&
           (std::ranges::any_of(m_decisions, isThis) || IsDeleted(board.things.at(number).owner, board));
}

// The client sends what has changed, or something again.
void Host::GoOn()
{
    const RandomBoard before = m_client.board;
    const std::string change = m_client.Change();
    std::vector<int> sent{AnyThere()}, gone;
    for (const auto& [number, thing] : m_client.board.things)
        if (const auto old = before.things.find(number); old == before.things.end() || old->second != thing)
            sent.push_back(number);
    for (const auto& [number, thing] : before.things)
        if (!m_client.board.things.contains(number))
            gone.push_back(number);
    const auto isSpared = [&](int number) {
        // The exchange takes no relation back.
        if (before.things.contains(number) && m_client.board.things.contains(number) &&
            before.things.at(number).place && !m_client.board.things.at(number).place)
            return true;
        return !number || IsDeleted(number, before) || IsDeleted(number, m_client.board) ||
               std::ranges::find(m_decisions, number, &Decision::target) != m_decisions.end() ||
               !m_there.contains(
                   (before.things.contains(number) ? before : m_client.board).things.at(number).sort->sender);
    };
    if (!IsClear() || std::ranges::any_of(sent, isSpared) || std::ranges::any_of(gone, isSpared)) {
        m_client.board = before;
        return;
    }
    story += "the client: " + change + m_client.board.Tell(sent.front()) + " again; ";
    for (const int number : gone) {
        EXPECT_EQ(0, m_design->OnDeleteObject(before.Uid(number)));
        for (Decision& decision : m_decisions)
            if (decision.thing == number)
                decision.thing = 0; // the model that was made for it stays
    }
    for (const int number : sent) {
        m_client.board.Send(number, *m_design);
        m_recognition.sent.things[number] = m_client.board.things.at(number);
        TakeOver(number);
    }
    m_design->OnEndLoad();
}

// A value that the client has sent is no decision any more.
void Host::TakeOver(int number)
{
    const Thing& sent = m_client.board.things.at(number);
    const bool isValueSent = sent.sort->value && sent.sort->type.Property(sent.sort->value)->code >= 0;
    std::erase_if(m_decisions, [&](Decision& decision) {
        using enum Decision::Kind;
        if (const auto thing = m_recognition.sent.things.find(decision.thing);
            decision.kind == NewName && thing != m_recognition.sent.things.end() && thing->second.sort == &Pin &&
            thing->second.owner == number)
            return true; // it begins with that of its component
        if (decision.thing != number)
            return false;
        if (decision.kind == Lock && isValueSent)
            decision.text = sent.value; // the lock stays
        return decision.kind == NewName || (decision.kind == Value && isValueSent) ||
               (decision.kind == Move && (sent.owner || sent.place));
    });
}

std::string Host::Differences()
{
    Design expected;
    std::vector<int> all;
    for (const auto& [number, thing] : m_client.board.things)
        if (m_there.contains(thing.sort->sender))
            all.push_back(number);
    Send(all, expected);
    expected.OnEndLoad();
    for (const Decision& decision : m_decisions)
        ::Decide(decision, m_client.board, expected);
    expected.OnEndLoad();
    return ::Differences(Described(expected, m_isFromFiles), Described(*m_design, m_isFromFiles));
}

} // namespace

TEST(Decisions, AreCarriedThroughSessions)
{
    constexpr unsigned Seeds = 48;
    const unsigned first = Seeds * unsigned(GTEST_FLAG_GET(random_seed));
    for (unsigned seed = first; seed < first + Seeds; ++seed) {
        Host host(seed);
        for (int session = 0; session < 4; ++session) {
            host.Open();
            if (const std::string differences = host.Differences(); !differences.empty()) {
                ADD_FAILURE() << "seed " << seed << ", session " << session << ": " << host.story << '\n'
                              << differences;
                break;
            }
            host.Work();
            host.Save();
        }
    }
}
