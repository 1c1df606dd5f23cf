/*
 * Plays random steps of users and clients against the open design and keeps a model of what should
 * come of them. Work picks each step: client steps end in SendChanges, which compares two states
 * of the client and sends the difference, while the users' decisions go through Carry. Both change
 * the design and the model (m_sent for what has arrived, m_decided for what users chose) together,
 * since the limits on later steps are judged by the model. A step that finds nothing suitable does
 * nothing. The design must exist before any of this runs, and text collects the steps so that a
 * failed expectation can show them.
 */
#include "platform/core/storage_tree.h"
#include "tests/core/whole/story.h"

using qor_ns::SCL::cStorageTree;

// A Receiver only receives and a Reader only edits, while an Editor receives in about one step of
// four. The count is drawn below m_steps, so a session may also pass without any step.
void Story::Work()
{
    text += "\n  then: ";
    for (int steps = m_chance.Below(m_steps); steps > 0; --steps)
        if (m_host == Host::Receiver || (m_host == Host::Editor && m_chance.Below(4) == 0))
            Receive();
        else
            Edit();
}

void Story::Receive()
{
    switch (m_chance.Below(3)) {
    case 0:
        return GoOn();
    case 1:
        return ReceiveAgain();
    default:
        return MissForALoad();
    }
}

void Story::Edit()
{
    switch (m_chance.Below(11)) {
    case 0:
        return TakeBack();
    case 1:
    case 2:
        return Restore();
    case 3:
    case 4:
        // Counts down to 0 inclusive, so at least one thing is done: with m_steps at 3, between
        // one and six.
        for (int more = m_chance.Below(2 * m_steps); more >= 0; --more)
            WorkOnOwn();
        return;
    case 5:
        return SwapNames();
    default:
        return Decide();
    }
}

// With isComplete false, the first load hasn't ended, and what IsTooEarly names is dropped.
void Story::Decide(bool isComplete)
{
    const int thing = AnyThere();
    if (!thing)
        return;
    using enum Decision::Kind;
    const Sort& sort = *m_sent.things.at(thing).sort;
    Decision decision{m_chance.Any({Value, Value, Lock, NewName, Model, Selection, Group, Coupling, Move, Deletion}),
                      thing, m_chance.NewText("d")};
    if (sort.canBeInSeveral && m_chance.Below(2)) {
        decision.kind = m_chance.Any({PutIn, TakeOut});
        decision.target = AnyThere(sort.places);
        // Taking out makes sense where the thing is, so its known place replaces the random one.
        if (const int place = m_sent.things.at(thing).place; place && decision.kind == TakeOut)
            decision.target = place;
    }
    if (decision.kind == NewName && m_chance.Below(2)) // that of another one, which may have lost it
        decision.text = m_sent.things.at(AnyThere([&](const Sort& each) { return &each == &sort; })).name;
    // Comes before a pin's Move may turn into Net below, so a pin that can't be moved yet isn't
    // put on a net either.
    if (!isComplete && IsTooEarly(decision))
        return;
    if (decision.kind == Move && &sort == &Pin && m_chance.Below(2))
        decision.kind = Decision::Net;
    if (decision.kind == Decision::Net)
        decision.target = AnyThere({&::Net});
    if (decision.kind == Move)
        decision.target = AnyThere(sort.owners.empty() ? sort.places : sort.owners);
    if (decision.kind == Coupling && &sort == &Signal)
        decision.target = AnyThere({&Signal});
    // Lets several things share one text. The last match that wins its draw counts.
    if (decision.IsAboutOwn())
        for (const Decision& other : m_decided.All())
            if (other.kind == decision.kind && m_chance.Below(2))
                decision.text = other.text;
    if (!Carry(decision) || decision.kind != Deletion || m_chance.Below(2))
        return;
    // Another one takes its place. Components need pins, and findings come from runs.
    const int owner = m_decided.OwnerOf(thing, m_sent);
    if (sort.hasName && &sort != &Component && &sort != &Finding && !m_decided.IsDeleted(owner, m_sent))
        MakeOwn(sort, m_sent.things.at(thing).name, nullptr, owner);
}

// The model is asked first, so what it refuses never reaches the design. Only what the design has
// accepted too is recorded and told.
bool Story::Carry(const Decision& decision)
{
    if (!m_decided.Allows(decision, m_sent) || !::Decide(decision, m_sent, *m_design))
        return false;
    m_decided.Add(decision, m_sent);
    text += decision.Tell(m_sent);
    return true;
}

// Goes through a passing name, so that no two things bear the same one in between: with A and B,
// the first becomes a new text, the second A, and the first then B. Names are read from the
// design, since decisions may have changed those that were sent.
void Story::SwapNames()
{
    const int one = AnyThere();
    const int other = one ? AnyThere([&](const Sort& sort) { return &sort == m_sent.things.at(one).sort; }) : 0;
    if (one == other || m_decided.IsDeleted(one, m_sent) || m_decided.IsDeleted(other, m_sent))
        return;
    const auto nameOf = [&](int number) {
        const std::string name = Find(number, m_sent, *m_design)->GetName();
        // A pin's name follows that of its component: "U1.3" gives "3". Without a dot, rfind
        // yields npos, and adding 1 wraps to 0, which keeps the whole name.
        return m_sent.things.at(number).sort == &Pin ? name.substr(name.rfind('.') + 1) : name;
    };
    const std::string name = nameOf(one), otherName = nameOf(other);
    if (name.empty() || otherName.empty())
        return;
    Carry({Decision::NewName, one, m_chance.NewText("d")});
    Carry({Decision::NewName, other, name});
    Carry({Decision::NewName, one, otherName});
}

void Story::TakeBack()
{
    const int thing = AnyThere();
    if (!thing || m_decided.IsDeleted(thing, m_sent) || m_host == Host::Reader) // the file has the value
        return;
    if (const auto taken = m_decided.TakeBack(thing)) {
        text += "takes back " + taken->text + "; ";
        ::TakeBack(*taken, m_sent, *m_design);
    }
}

// Draws from all decisions and goes on only if it hits a deletion, so it often does nothing.
void Story::Restore()
{
    const std::vector<Decision>& all = m_decided.All();
    const Decision* const deletion = all.empty() ? nullptr : &all[m_chance.Below(int(all.size()))];
    if (!deletion || deletion->kind != Decision::Deletion)
        return;
    if (m_isFromFiles && !m_sent.fresh.contains(deletion->thing)) // the file knows nothing of it
        return;
    // The thing may be missing from m_sent by now, so the board kept with the decision comes
    // first. The path and the text are taken before m_decided.Restore, which may change the list
    // that deletion points into.
    const RandomBoard& board = deletion->then ? *deletion->then : m_sent;
    const Sort& sort = *board.things.at(deletion->thing).sort;
    const std::string path = board.Path(deletion->thing);
    text += "takes back the deletion of " + board.Tell(deletion->thing) + "; ";
    m_design->RegisterDeletion(sort.type.id->key, path.c_str(), false);
    m_decided.Restore(sort, path, m_sent);
}

void Story::GoOn()
{
    const BoardClient before = m_client;
    const std::string change = m_client.Change();
    SendChanges(before, change, AnyThere());
}

// Takes two loads: one without the thing, then one from that state back to the former. If the
// second is refused, SendChanges leaves the client as it was after the first, still without it.
void Story::MissForALoad()
{
    const int missing = AnyThere();
    if (!missing)
        return;
    const BoardClient before = m_client;
    const std::string change = m_client.Miss(missing);
    if (!SendChanges(before, change))
        return;
    const BoardClient without = std::exchange(m_client, before);
    SendChanges(without, "it has that again; ");
}

// Returns false, with m_client set back to before and nothing sent, if any single change would
// leave traces. So callers change m_client first and pass a copy of its former state.
bool Story::SendChanges(const BoardClient& before, const std::string& change, int again, bool areDecisionsLoadedAgain)
{
    const std::map<int, Thing>& things = m_client.board.things;
    std::vector<int> sent, gone;
    if (things.contains(again) && m_client.board.IsPlaced(again))
        sent.push_back(again);
    for (const auto& [number, thing] : things) {
        const auto old = before.board.things.find(number);
        // A thing that was known but has only now been placed counts as new, even if nothing else
        // about it differs.
        const bool isNew =
            old == before.board.things.end() || (m_client.board.IsPlaced(number) && !before.board.IsPlaced(number));
        if (isNew || old->second != thing)
            sent.push_back(number);
    }
    for (const auto& [number, thing] : m_sent.things)
        if (!things.contains(number) || !m_client.board.IsPlaced(number))
            gone.push_back(number);
    const auto leavesTraces = [&](int number) { return !number || LeavesTraces(number, before.board); };
    if (std::ranges::any_of(sent, leavesTraces) || std::ranges::any_of(gone, leavesTraces)) {
        m_client = before;
        return false;
    }
    text += "the client: " + change + "sends ";
    for (const int number : gone)
        if (!things.contains(number) || !m_client.board.IsToSend(number)) {
            const int answer = m_design->OnDeleteObject(m_sent.Uid(number));
            EXPECT_TRUE(answer == 0 || m_decided.IsDeleted(number, m_sent)) << text << m_sent.Tell(number);
        }
    // Needs the things that go still in m_sent, as Uid does above, so they are erased only
    // afterwards.
    m_decided.OnGone(gone, m_sent);
    for (const int number : gone)
        m_sent.things.erase(number);
    Send(sent);
    // Skipped when the caller loads the decisions again, as that settles them for everything at
    // once.
    for (const int number : sent)
        if (m_sent.things.contains(number) && !areDecisionsLoadedAgain)
            m_decided.OnSent(number, m_sent);
    m_decided.Apply(m_sent);
    m_design->OnEndLoad();
    return true;
}

// What the client sends is its own from then on, so the host keeps the decisions meanwhile. Within a session UIDs last.
void Story::ReceiveAgain()
{
    if (m_decided.HasRestored()) // parts that are still there keep what users gave them
        return;
    text += "all is sent again; ";
    const std::set<const Sort*> lasting = m_sent.lasting;
    // Holds for all sorts only during this exchange; the former set is put back at the end.
    CallLasting({AllSorts.begin(), AllSorts.end()});
    const cStorageTree decisions;
    m_design->Save(decisions.GetRoot(), true);
    // Changes may come between saving and loading the decisions. If they are refused, everything
    // is still sent again below.
    if (const BoardClient before = m_client; m_chance.Below(2))
        SendChanges(before, m_client.Change(), 0, true);
    for (const auto& [number, thing] : m_sent.things) {
        m_sent.Send(number, *m_design);
        // Restore asks for this mark in a session that began with files.
        m_sent.fresh.insert(number);
    }
    m_design->OnEndLoad();
    for (const auto& [number, thing] : m_sent.things)
        if (m_decided.IsDeleted(number, m_sent)) // no document tells what was decided on its parts
            m_decided.OnSent(number, m_sent);
    // Loaded only after the load of the clients has ended, and followed by an end of its own.
    m_design->Load(decisions.GetRoot());
    m_decided.LoadAgain(m_sent);
    m_design->OnEndLoad();
    CallLasting(lasting);
    m_sent.isSentAgain = true;
}
