// The decisions of users are carried through sessions, with a new revision of the board or from the files alone. Any
// part of the board comes before or after the decisions, or not at all. Each session has to begin with the board as if
// the same were decided on it directly.

#include "platform/core/storage_tree.h"
#include "schema/board/BeoNet.h"
#include "schema/common/any_handle.h"
#include "schema/general/AttributeName.h"
#include "tests/core/whole/board_client.h"
#include "tests/core/whole/decided.h"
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
    leaveOut("GoHazardRule ", ": Root ");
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
    explicit Host(unsigned seed);

    void Open();
    void Work();
    void Save();
    // Whether the rules tell what becomes of all decisions.
    bool IsClear() const { return !m_decided.HasDouble(m_sent); }
    // From the board on which the same is decided directly.
    std::string Differences();

    std::string story;

private:
    void Revise();
    // What each sender sends before and after the decisions are loaded.
    void Begin(Sender sender, std::vector<int>& first, std::vector<int>& later);
    void Send(std::vector<int> numbers);
    void Load(const char* file, bool inherits);

    void Decide(bool isComplete = true);
    void TakeBack();
    void GoOn();
    void ReceiveAgain();
    int AnyThere()
    {
        return m_client.Any([&](const Thing& each) { return m_there.contains(each.sort->sender); });
    }

    Chance m_chance;
    const int m_steps; // at most, in one go; the first stories are the shortest
    BoardClient m_client;
    std::set<const Sort*> m_lasting;
    Decided m_decided{m_lasting};
    std::set<Sender> m_there;
    RandomBoard m_sent; // in this session
    bool m_isFromFiles = false;
    const Folder m_folder;
    std::unique_ptr<Design> m_design;
};

Host::Host(unsigned seed) : m_chance(seed), m_steps(seed % 8 + 1), m_client(4 * m_steps, m_chance)
{
    for (const Sort* sort : AllSorts)
        if (m_client.HasLastingUIDs(*sort)) {
            m_lasting.insert(sort);
            story += (m_lasting.size() == 1 ? "lasting UIDs: " : ", ") + std::string(sort->type.name);
        }
}

void Host::Open()
{
    // Things without a name don't come back from a file.
    const auto isNameless = [](const auto& each) { return each.second.name.empty(); };
    m_isFromFiles = m_design && m_chance.Below(3) == 0 && std::ranges::none_of(m_sent.things, isNameless);
    m_design = std::make_unique<Design>();
    for (const Sort* sort : m_lasting)
        m_design->SetLastingUIDs(true, sort->type.id);
    if (m_isFromFiles) {
        story += "\nfrom the files: ";
        Load("board.xml", true);
    } else {
        m_there.clear();
        m_sent = {};
        Revise();
    }

    std::vector<int> first, later;
    for (const Sender sender : {Sender::Layout, Sender::Verification, Sender::Constraints, Sender::Schematic})
        if (!m_there.contains(sender) && m_chance.Below(4))
            Begin(sender, first, later);
    story += "\n  sent: ";
    Send(first);
    m_design->OnEndLoad();
    if (std::filesystem::exists(m_folder / "decisions.xml"))
        Load("decisions.xml", false);
    m_decided.Apply(m_sent);
    m_design->OnEndLoad();
    story += "\n  later: ";
    Send(later);
    m_decided.Apply(m_sent);
    if (m_chance.Below(2))
        Decide(false); // what is decided now wins over what has waited
    m_design->OnEndLoad();
}

void Host::Revise()
{
    story += "\nnext board: " + m_client.BringBack();
    for (int steps = m_chance.Below(m_steps); steps > 0; --steps)
        story += m_client.Change();
    if (m_chance.Below(2) && !m_decided.All().empty()) {
        const Decision& decision = m_decided.All()[m_chance.Below(int(m_decided.All().size()))];
        const int number = decision.target ? m_chance.Any({decision.thing, decision.target}) : decision.thing;
        if (m_client.board.things.contains(number))
            story += m_client.TakeAway(number);
    }
    m_client.Number();
}

void Host::Begin(Sender sender, std::vector<int>& first, std::vector<int>& later)
{
    m_there.insert(sender);
    enum { Early, Late, Partly } const turn = m_chance.Any({Early, Late, Partly});
    std::set<int> late;
    for (const Sort* sort : AllSorts)
        for (const auto& [number, thing] : m_client.board.things)
            if (thing.sort == sort && sort->sender == sender) {
                const bool isChosen = !BoardClient::IsFirstPin(number) && m_chance.Below(2);
                if (turn == Late || (turn == Partly && (isChosen || late.contains(thing.owner))))
                    late.insert(number);
                (late.contains(number) ? later : first).push_back(number);
            }
}

void Host::Send(std::vector<int> numbers)
{
    for (const int number : numbers)
        if (!BoardClient::IsFirstPin(number))
            story += m_client.board.Tell(number) + ", ";
    m_chance.Shuffle(numbers);
    for (const int number : numbers) {
        m_client.board.Send(number, *m_design);
        m_sent.things[number] = m_client.board.things.at(number);
    }
}

void Host::Load(const char* file, bool inherits)
{
    cStorageTree tree;
    EXPECT_TRUE(inherits ? tree.Inherit(m_folder / file) : tree.Load(m_folder / file)) << tree.GetError();
    m_design->Load(tree.GetRoot());
}

void Host::Save()
{
    cStorageTree board, decisions;
    m_design->Save(board.GetRoot(), false);
    m_design->Save(decisions.GetRoot(), true);
    EXPECT_TRUE(board.Save(m_folder / "board.xml") && decisions.Save(m_folder / "decisions.xml"));
    m_decided.Save(m_sent);
}

void Host::Work()
{
    story += "\n  then: ";
    for (int steps = m_chance.Below(m_steps); steps > 0; --steps)
        switch (m_chance.Below(8)) {
        case 0:
            TakeBack();
            break;
        case 2:
            ReceiveAgain();
            break;
        case 1:
            GoOn();
            break;
        default:
            Decide();
        }
}

void Host::Decide(bool isComplete)
{
    const int thing = AnyThere();
    if (!thing)
        return;
    using enum Decision::Kind;
    const Sort& sort = *m_sent.things.at(thing).sort;
    Decision decision{
        m_chance.Any({Value, Value, Lock, NewName, Own, Model, Selection, Group, Variants, Coupling, Move, Deletion}),
        thing, m_chance.NewText("d")};
    // The name of a pin begins with that of its component, which may be about to change, and nets aren't made yet.
    // What waits for a part of something deleted has no path any more.
    if (!isComplete && ((decision.kind == NewName && &sort == &Pin) || decision.kind == Coupling ||
                        (decision.kind == Deletion && m_client.IsOwner(thing))))
        return;
    if (decision.kind == Own)
        decision.name = "Note " + decision.text;
    if (decision.kind == Move)
        decision.target = m_client.AnyOf(sort.owners.empty() ? sort.places : sort.owners);
    if (decision.kind == Variants && &sort == &Component)
        decision.target = m_client.AnyOf({&Variant});
    if (decision.kind == Coupling && &sort == &Signal)
        decision.target = m_client.AnyOf({&Signal});
    if (decision.IsAboutOwn())
        for (const Decision& other : m_decided.All())
            if (other.kind == decision.kind && m_chance.Below(2))
                decision.text = other.text;
    if (!m_decided.Allows(decision, m_sent) || !::Decide(decision, m_sent, *m_design))
        return;
    m_decided.Add(decision);
    story += decision.Tell(m_sent);
    if (decision.kind == Deletion && m_chance.Below(2))
        if (const auto other = m_decided.Replace(thing, m_chance.NewText("d"), m_sent)) {
            ::Decide(*other, m_sent, *m_design);
            story += other->Tell(m_sent);
        }
}

void Host::TakeBack()
{
    const int thing = AnyThere();
    if (!thing || m_decided.IsDeleted(thing, m_sent))
        return;
    if (const auto taken = m_decided.TakeBack(thing)) {
        story += "takes back " + taken->text + "; ";
        ::TakeBack(*taken, m_sent, *m_design);
    }
}

// The client sends what has changed, or something again.
void Host::GoOn()
{
    const BoardClient before = m_client;
    const std::string change = m_client.Change();
    const std::map<int, Thing>& things = m_client.board.things;
    std::vector<int> sent{AnyThere()}, gone;
    for (const auto& [number, thing] : things)
        if (const auto old = before.board.things.find(number); old == before.board.things.end() || old->second != thing)
            sent.push_back(number);
    for (const auto& [number, thing] : m_sent.things)
        if (!things.contains(number))
            gone.push_back(number);
    const auto isSpared = [&](int number) {
        if (!number)
            return true;
        const Thing& thing = (things.contains(number) ? things : before.board.things).at(number);
        const auto old = m_sent.things.find(number);
        const bool isKnown = old != m_sent.things.end();
        // The exchange takes no relation back, and the electrical net of a former signal stays.
        const bool leavesTraces =
            thing.sort == &Signal || (isKnown && old->second.place && things.contains(number) && !thing.place);
        return !m_there.contains(thing.sort->sender) || leavesTraces || m_decided.IsTarget(number) ||
               (isKnown && m_decided.IsDeleted(number, m_sent));
    };
    if (std::ranges::any_of(sent, isSpared) || std::ranges::any_of(gone, isSpared)) {
        m_client = before;
        return;
    }
    story += "the client: " + change + "sends ";
    for (const int number : gone) {
        EXPECT_EQ(0, m_design->OnDeleteObject(m_sent.Uid(number)));
        m_decided.OnGone(number, m_sent);
    }
    for (const int number : gone)
        m_sent.things.erase(number);
    Send(sent);
    for (const int number : sent)
        m_decided.OnSent(number, m_sent);
    m_decided.Apply(m_sent);
    m_design->OnEndLoad();
}

// What the client sends is its own from then on, so the host keeps the decisions meanwhile. Within a session UIDs last.
void Host::ReceiveAgain()
{
    story += "all is sent again; ";
    const auto callLasting = [&](bool areLasting) {
        for (const Sort* sort : AllSorts)
            if (!m_lasting.contains(sort))
                m_design->SetLastingUIDs(areLasting, sort->type.id);
    };
    callLasting(true);
    const cStorageTree decisions;
    m_design->Save(decisions.GetRoot(), true);
    for (const auto& [number, thing] : m_sent.things)
        m_sent.Send(number, *m_design);
    m_design->OnEndLoad();
    m_design->Load(decisions.GetRoot());
    m_design->OnEndLoad();
    callLasting(false);
}

std::string Host::Differences()
{
    Design expected;
    for (const auto& [number, thing] : m_sent.things)
        m_sent.Send(number, expected);
    expected.OnEndLoad();
    for (const Decision& decision : m_decided.All())
        ::Decide(decision, m_sent, expected);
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
            if (!host.IsClear())
                break;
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
