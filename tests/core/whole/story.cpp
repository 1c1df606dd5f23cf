#include "tests/core/whole/story.h"

#include "platform/core/storage_tree.h"

using client::Design;
using qor_ns::SCL::cStorageTree;

Story::Story(unsigned seed) : m_chance(seed), m_steps(seed % 8 + 1), m_client(4 * m_steps, m_chance)
{
    for (const char* name : {"SO8", "QFP"})
        m_imported.push_back({&Package, name, m_chance.NewText("o")});
}

void Story::Open()
{
    using enum Host;
    m_host = m_chance.Any({Editor, Editor, Receiver, m_isFromFiles ? Reader : Editor});
    text += m_host == Editor ? "" : m_host == Reader ? "\nby a reader, " : "\nby a receiver, ";
    m_decidedBefore = m_decided;
    m_design = std::make_unique<Design>();
    if (m_isFromFiles) {
        text += "\nfrom the files: ";
        Load("board.xml", true);
        m_sent.fresh.clear();
        m_sent.isSentAgain = false;
    } else {
        m_there.clear();
        m_sent = {};
        Revise();
    }
    RememberLasting();

    const bool hasImport = !m_isFromFiles, isImportLate = m_chance.Below(2);
    if (hasImport && !isImportLate)
        Import();
    std::vector<int> first, later;
    for (const Sender sender : {Sender::Layout, Sender::Verification, Sender::Constraints, Sender::Schematic})
        if (m_host != Reader && !m_there.contains(sender) && m_chance.Below(4))
            Begin(sender, first, later);
    text += "\n  sent: ";
    Send(first);
    m_design->OnEndLoad();
    if (std::filesystem::exists(m_folder / "decisions.xml"))
        Load("decisions.xml", false);
    m_decided.Apply(m_sent);
    m_design->OnEndLoad();
    text += "\n  later: ";
    if (hasImport && isImportLate)
        Import();
    Send(later);
    m_decided.Apply(m_sent);
    const bool isQuiet = m_host == Receiver || m_chance.Below(2);
    if (!isQuiet)
        Decide(false); // what is decided now wins over what has waited
    m_design->OnEndLoad();
    for (int times = isQuiet && m_host != Reader ? m_chance.Below(3) : 0; times > 0; --times)
        MissForALoad();
}

void Story::CallLasting(const std::set<const Sort*>& sorts)
{
    m_design->SetLastingUIDs(sorts.size() == AllSorts.size());
    for (const Sort* sort : sorts)
        m_design->SetLastingUIDs(true, sort->type.id);
    m_sent.lasting = sorts;
}

void Story::Revise()
{
    text += "\nnext board: " + m_client.BringBack();
    for (int steps = m_chance.Below(m_steps); steps > 0; --steps)
        text += m_client.Change();
    if (m_chance.Below(2) && !m_decided.All().empty()) {
        const Decision& decision = m_decided.All()[m_chance.Below(int(m_decided.All().size()))];
        const int number = decision.target ? m_chance.Any({decision.thing, decision.target}) : decision.thing;
        if (m_client.board.things.contains(number))
            text += m_client.TakeAway(number);
    }
    m_client.Number();
}

// A host may forget some, from one session to the next.
void Story::RememberLasting()
{
    text += "\n  called lasting: ";
    std::set<const Sort*> lasting;
    const bool isForgetful = m_chance.Below(2);
    for (const Sort* sort : AllSorts)
        if (m_client.HasLastingUIDs(*sort) && !(isForgetful && m_chance.Below(4) == 0)) {
            lasting.insert(sort);
            text += sort->type.name + std::string(", ");
        }
    CallLasting(lasting);
}

void Story::Begin(Sender sender, std::vector<int>& first, std::vector<int>& later)
{
    m_there.insert(sender);
    enum { Early, Late, Partly } const turn = m_chance.Any({Early, Late, Partly});
    std::set<int> late;
    for (const Sort* sort : AllSorts)
        for (const auto& [number, thing] : m_client.board.things)
            if (thing.sort == sort && sort->sender == sender && m_client.board.IsToSend(number)) {
                const bool isWhole = !thing.owner || m_client.board.IsPlaced(number); // else it goes with its component
                const bool isChosen = isWhole && !BoardClient::IsFirstPin(number) && m_chance.Below(2);
                const bool isToolLate = m_client.board.IsFromTool(number) && late.contains(thing.place);
                if (turn == Late || (turn == Partly && (isChosen || isToolLate || late.contains(thing.owner))))
                    late.insert(number);
                (late.contains(number) ? later : first).push_back(number);
            }
}

void Story::Send(std::vector<int> numbers)
{
    for (const int number : numbers)
        if (!BoardClient::IsFirstPin(number))
            text += m_client.board.Tell(number) + ", ";
    m_chance.Shuffle(numbers);
    std::ranges::stable_partition(numbers, [&](int number) { return !m_client.board.IsFromTool(number); });
    for (const int number : numbers) {
        m_client.board.Send(number, *m_design);
        if (!m_client.board.IsPlaced(number))
            continue;
        m_sent.things[number] = m_client.board.things.at(number);
        m_sent.fresh.insert(number);
    }
}

void Story::Load(const char* file, bool inherits)
{
    cStorageTree tree;
    EXPECT_TRUE(inherits ? tree.Inherit(m_folder / file) : tree.Load(m_folder / file)) << tree.GetError();
    m_design->Load(tree.GetRoot());
}

void Story::Save()
{
    if (m_host != Host::Reader) {
        Save("board.xml", false);
        m_decidedInFile = m_decided;
    }
    m_isFromFiles = m_chance.Below(3) == 0 && IsWholeInFiles();
    if (m_host == Host::Receiver) {
        m_decided = m_decidedBefore;
        return;
    }
    Save("decisions.xml", true);
    RememberOwn();
    m_decided.Save(m_sent, m_isFromFiles ? m_decidedInFile : Decided());
    m_saved = m_sent;
}

void Story::Save(const char* file, bool modifiedOnly)
{
    cStorageTree tree;
    m_design->Save(tree.GetRoot(), modifiedOnly);
    EXPECT_TRUE(tree.Save(m_folder / file)) << tree.GetError();
}

std::unique_ptr<Design> Story::Expected() const
{
    if (BecomeOne())
        return nullptr;
    auto expected = std::make_unique<Design>();
    for (const auto& [number, thing] : m_sent.things)
        m_sent.Send(number, *expected);
    expected->OnEndLoad();
    const std::vector<Decision>& all = m_decided.All();
    const auto isCalled = [&](int thing, const std::string& name) {
        return ::Decide({Decision::NewName, thing, name}, m_sent, *expected);
    };
    std::map<int, qor_ns::SYS_String> former;
    const auto makeWay = [&](int thing) {
        former.try_emplace(thing, Find(thing, m_sent, *expected)->GetName());
        isCalled(thing, "free" + std::to_string(thing));
    };
    const auto isCalledAsBefore = [&](int thing) {
        const auto object = Find(thing, m_sent, *expected);
        const sdb::TypeFacts& type = object->GetFacts();
        return !expected->GetObject()->GetByName(type.id, former[thing].c_str()) &&
               object->GetHandle()->SetProp(type.Property("Name")->id, former[thing]);
    };
    for (auto each = all.begin(); each != all.end(); ++each) {
        if (::Decide(*each, m_sent, *expected) || each->kind != Decision::NewName || each->then)
            continue;
        makeWay(each->thing);
        for (auto later = each + 1; later != all.end(); ++later) // the bearer may go, or two have swapped their names
            if (const auto object = later->then ? nullptr : Find(later->thing, m_sent, *expected);
                object && (later->kind == Decision::NewName || later->kind == Decision::Deletion) &&
                m_sent.things.at(later->thing).sort == m_sent.things.at(each->thing).sort &&
                object->GetName().ends_with(each->text))
                makeWay(later->thing);
        isCalled(each->thing, each->text) || isCalledAsBefore(each->thing) ||
            isCalled(each->thing, each->text + "_(1)");
    }
    for (const auto& own : m_own)
        if (!own->isPlaced && (!own->owner || Find(*own->owner, *expected).IsValid()))
            Make(*own, *expected);
    if (std::ranges::any_of(m_own, [&](const auto& own) { return IsNameTaken(*own, *expected); }))
        return nullptr;
    expected->OnEndLoad();
    return expected;
}
