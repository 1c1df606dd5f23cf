// What users have decided while some of what it is about is missing, for a session or for several.

#include "platform/database/uid.h"
#include "schema/analysis/CoupledElecNet.h"
#include "schema/analysis/ElecNet.h"
#include "schema/board/AssemblyVariant.h"
#include "schema/board/AssemblyVariantCompLink.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoDiffPair.h"
#include "schema/board/BeoDiffPairLink.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoNetClass.h"
#include "schema/board/BeoPadStack.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVariant.h"
#include "schema/board/BeoVia.h"
#include "schema/constraints/CsoElecNet.h"
#include "schema/constraints/CsoPhyNet.h"
#include "schema/constraints/CsoPin.h"
#include "schema/constraints/CsoPinSet.h"
#include "schema/general/GoAttribute.h"
#include "schema/schematic/FeoSheet.h"
#include "schema/schematic/FeoSymbolInstance.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/sessions.h"

#include <map>
#include <set>

using namespace client;

namespace {

// Members of a list that clients send, and the list itself as the user edits it.
struct List {
    const char* name;
    // Sent in every session, along with the members that the story has there.
    Sessions::Board others;
    Sessions::Board (*send)(int member);
    // Acts as the user does, through the handles, and not as an update from a client.
    void (*put)(const Design& design, int member, bool isIn);
    bool (*holds)(const Design& design, int member);
};

// Finds the object again by its name, so repeated calls give the same one, also in a later
// session. Once a test has renamed it, the next call makes another.
template <class T> T Made(const Design& design)
{
    T object;
    if (!object.GetByName(&design, "made")) {
        object.Create(&design);
        object.SetName("made");
    }
    return object;
}

// The component comes first and its pin second, and tests pick them by these indices. The pin is
// needed because the end of a load deletes a component without any.
Sessions::Board Part(int uid)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(uid);
    return {{component, {Name("R" + std::to_string(uid))}}, {Uid<DVQ_BeoPin>(uid), {Name("1"), Parent(component)}}};
}

// Just reports the deletions in the order of the board. Ending the load is left to the caller.
void TakeAway(Design& design, const Sessions::Board& board)
{
    for (const Update& each : board)
        design.OnDeleteObject(each.object);
}

template <class T> Sessions::Board Named(int uid)
{
    return {{Uid<T>(uid), {Name("member " + std::to_string(uid))}}};
}

// The library makes its ElecNet.
Sessions::Board Signal(int uid)
{
    // The three objects share a name, by which SignalOf finds the ElecNet that results. That one
    // has no UID from a client to ask for.
    const Call name = Name("S" + std::to_string(uid));
    return {{Uid<DVQ_BeoNet>(uid), {name}},
            {Uid<DVQ_CsoPhyNet>(uid), {name}},
            {Uid<DVQ_CsoElecNet>(uid), {name, Child(Uid<DVQ_CsoPhyNet>(uid))}}};
}

DVQ_ElecNet SignalOf(const Design& design, int uid)
{
    DVQ_ElecNet signal;
    EXPECT_TRUE(signal.GetByName(&design, ("S" + std::to_string(uid)).c_str()));
    return signal;
}

// Each entry gives a kind of list that users edit: plain membership from either side, membership
// by link objects, rules grouped under another rule, and a relation among objects of one type. The
// test for missing members runs its stories over all of them.
const List Lists[] = {
    {"the variants of a part", Part(9), Named<DVQ_BeoVariant>,
     [](const Design& design, int member, bool isIn) {
         auto part = design.Get<DVQ_BeoComponent>(9);
         auto variant = design.Get<DVQ_BeoVariant>(member);
         isIn ? variant.IncludeBeoComponent(part) : variant.ExcludeBeoComponent(part);
     },
     [](const Design& design, int member) {
         return design.Get<DVQ_BeoVariant>(member).IsBeoComponentIncluded(design.Get<DVQ_BeoComponent>(9));
     }},
    {"the pin sets of a pin", Named<DVQ_CsoPin>(9), Named<DVQ_CsoPinSet>,
     [](const Design& design, int member, bool isIn) {
         auto pin = design.Get<DVQ_CsoPin>(9);
         auto set = design.Get<DVQ_CsoPinSet>(member);
         isIn ? set.IncludeCsoPin(pin) : set.ExcludeCsoPin(pin);
     },
     [](const Design& design, int member) {
         return design.Get<DVQ_CsoPinSet>(member).IsCsoPinIncluded(design.Get<DVQ_CsoPin>(9));
     }},
    {"the parts of a variant",
     {},
     Part,
     [](const Design& design, int member, bool isIn) {
         auto part = design.Get<DVQ_BeoComponent>(member);
         auto variant = Made<DVQ_AssemblyVariant>(design);
         isIn ? variant.IncludeBeoComponent(part) : variant.ExcludeBeoComponent(part);
     },
     [](const Design& design, int member) {
         DVQ_AssemblyVariant variant;
         variant.GetByName(&design, "made");
         DVQ_BeoComponent part;
         DVQ_AssemblyVariantCompLink link;
         // Stops at the part looked for or at the end of the list, where the handle is left
         // invalid. So the handle's validity is the answer.
         while (variant.GetNextBeoComponent(&part, &link) && part != design.Get<DVQ_BeoComponent>(member)) {
         }
         return part.IsValid();
     }},
    {"the rules of a group",
     {},
     Named<DVQ_GoHazardRule>,
     [](const Design& design, int member, bool isIn) {
         auto rule = design.Get<DVQ_GoHazardRule>(member);
         auto group = Made<DVQ_GoHazardRule>(design);
         isIn ? group.IncludeChildRule(rule) : group.ExcludeChildRule(rule);
     },
     [](const Design& design, int member) {
         DVQ_GoHazardRule group;
         // Before the first member has been put in there is no group, and nothing is held.
         return group.GetByName(&design, "made") && group.IsChildRuleIncluded(design.Get<DVQ_GoHazardRule>(member));
     }},
    {"the signals with which one is coupled", Signal(9), Signal,
     [](const Design& design, int member, bool isIn) {
         auto signal = SignalOf(design, 9), other = SignalOf(design, member);
         isIn ? signal.IncludeCoupledNet(other) : signal.ExcludeCoupledNet(other);
     },
     [](const Design& design, int member) {
         DVQ_ElecNet other;
         DVQ_CoupledElecNet link;
         while (SignalOf(design, 9).GetNextCoupledNet(&other, &link) && other != SignalOf(design, member)) {
         }
         return other.IsValid();
     }},
};

} // namespace

TEST(Lists, AreKeptWhileMembersAreMissing)
{
    struct Session {
        // The members that the client has sent, and those of them that must be in the list before
        // the user does anything.
        std::vector<int> there, held; // at the beginning
        std::vector<int> putIn = {}, takenOut = {};
    };
    // In the third story the user puts in 1 and 2. With just 3 there nothing is held, then nothing
    // is there at all, then 2 is back and held, and at last 1 as well. The stories under the
    // remark below also edit the list while members are missing: 3 is put in while 2 is away, and
    // afterwards all three are held.
    const std::vector<Session> stories[] = {
        {{{1, 2, 3}, {}, {1, 2, 3}}, {{1, 2}, {1, 2}}, {{1, 2, 3}, {1, 2, 3}}},
        {{{1, 2, 3}, {}, {1, 2, 3}}, {{2, 3}, {2, 3}}, {{2, 3}, {2, 3}}, {{3}, {3}}, {{1, 2, 3}, {1, 2, 3}}},
        {{{1, 2, 3}, {}, {1, 2}}, {{3}, {}}, {{}, {}}, {{2, 3}, {2}}, {{1, 2, 3}, {1, 2}}},
        // changed meanwhile
        {{{1, 2, 3}, {}, {1, 2}}, {{1, 3}, {1}, {3}}, {{1, 2, 3}, {1, 2, 3}}},
        {{{1, 2, 3}, {}, {1, 2}}, {{1, 3}, {1}, {}, {1}}, {{1, 2, 3}, {2}}, {{1, 2, 3}, {2}}},
        {{{1, 2, 3}, {}, {1, 2, 3}}, {{1, 2}, {1, 2}, {}, {2}}, {{3}, {3}, {}, {3}}, {{1, 2, 3}, {1}}},
    };
    for (const auto& [name, others, send, put, holds] : Lists)
        for (const bool isLate : {false, true})
            for (const auto& story : stories) {
                // One flag varies two things: whether UIDs last, and whether the objects arrive
                // after a session has begun with an empty board.
                Sessions sessions(isLate);
                for (const Session& session : story) {
                    SCOPED_TRACE(testing::Message() << name << (isLate ? ", late, lasting UIDs" : "") << ", story "
                                                    << &story - stories << ", session " << &session - &story[0]);
                    Sessions::Board board = others;
                    for (const int member : session.there)
                        std::ranges::copy(send(member), std::back_inserter(board));
                    const Design& design = sessions.Begin(isLate ? Sessions::Board() : board);
                    if (isLate)
                        sessions.Receive(board);
                    std::vector<int> held;
                    std::ranges::copy_if(session.there, std::back_inserter(held),
                                         [&, &holds = holds](int member) { return holds(design, member); });
                    // Has to be checked before the session's own changes, which show from the next
                    // session on.
                    EXPECT_EQ(session.held, held);
                    for (const int member : session.putIn)
                        put(design, member, true);
                    for (const int member : session.takenOut)
                        put(design, member, false);
                    sessions.Save();
                }
            }
}

// What a user has taken out stays out, and what a client puts in later comes in.
TEST(Lists, OfClientsAreKeptAsUsersHaveLeftThem)
{
    struct ClientList {
        const char* name;
        Sessions::Board object;
        // Makes the object whose list is concerned. The test takes just the first update of the
        // board.
        Sessions::Board (*send)(int holder);
        void (*put)(const Design& design, int holder, bool isIn);
        bool (*holds)(const Design& design, int holder);
        // Added as a child to the update of each holder in sentIn, which is how the client itself
        // puts the object in.
        DVQ_UID uid;
    };
    // The first entry takes its functions from the table above, so that table must keep the
    // variants of a part in front.
    const ClientList lists[] = {
        {"the variants of a part", Part(9), Lists[0].send, Lists[0].put, Lists[0].holds, Uid<DVQ_BeoComponent>(9)},
        {"the pairs of a net", Named<DVQ_BeoNet>(9), Named<DVQ_BeoDiffPair>,
         [](const Design& design, int holder, bool isIn) {
             auto net = design.Get<DVQ_BeoNet>(9);
             auto pair = design.Get<DVQ_BeoDiffPair>(holder);
             isIn ? pair.IncludeBeoNet(net) : pair.ExcludeBeoNet(net);
         },
         [](const Design& design, int holder) {
             DVQ_BeoNet net;
             DVQ_BeoDiffPairLink link;
             // Any net will do, as the board holds no other than number 9.
             return bool(design.Get<DVQ_BeoDiffPair>(holder).GetNextBeoNet(&net, &link));
         },
         Uid<DVQ_BeoNet>(9)},
    };
    struct Session {
        // Those in sentIn have the object according to the client. What is held may differ from
        // that by what the user has done before.
        std::vector<int> there, sentIn, held; // at the beginning
        std::vector<int> putIn = {}, takenOut = {};
        std::vector<int> deleted = {}; // by the client, before the end of the session
    };
    using Many = std::vector<int>;
    const Many all{1, 2, 3}, sent{1, 2};
    // In the first story the client sends the object in 1 and 2, and the user takes it out of 1.
    // From then on just 2 holds it, although the client goes on sending both. With 2 missing
    // nothing holds it, and when 2 is back it does again.
    const std::vector<Session> stories[] = {
        {{all, sent, sent, {}, {1}}, {all, sent, {2}}, {{1, 3}, {1}, {}}, {all, sent, {2}}},
        {{all, sent, sent, {3}, {1}},
         {{1, 2}, {1, 2}, {2}},
         {{1, 2}, {1, 2}, {2}},
         {{1}, {1}, {}},
         {all, sent, {2, 3}}},
        {{all, sent, sent, {}, {1, 2}}, {all, sent, {}}, {{2}, {2}, {}}, {{1, 3}, {1}, {}}, {all, sent, {}}},
        {{all, sent, sent, {3}, {1, 2}}, {{1, 2}, {1, 2}, {}}, {{1, 2}, {1, 2}, {}}, {all, sent, {3}}},
        {{all, sent, sent, {3}}, {{1, 2}, {1, 2}, {1, 2}}, {{2, 3, 4}, {2}, {2, 3}}},
        {{all, sent, sent, {}, {1}}, {all, {2}, {2}}, {all, sent, {2}}}, // the client takes it out, too, for once
        // nothing is there that the user has left in
        {{all, sent, sent, {3}, {1}},
         {{1, 4}, {1, 4}, {4}},
         {{1, 4}, {1, 4}, {4}},
         {{1, 4}, {1}, {}},
         {{1, 3, 4}, {1, 4}, {3, 4}}},
        {{all, sent, sent, {3}, {1}, {1}}, {{2, 3}, {2}, {2, 3}}, {all, sent, {2, 3}}},
        {{all, sent, sent, {3}, {1}, {3, 1}}, {all, sent, {2, 3}}},
        // changed meanwhile
        {{all, {1}, {1}, {3}, {1}}, {{1, 2}, {1}, {}, {1}}, {all, {1}, {1, 3}}},
        {{all, sent, sent, {}, {1}}, {{2, 3}, {2}, {2}, {3}}, {all, sent, {2, 3}, {1}}, {all, sent, all}},
        {{all, sent, sent, {3}, {1}},
         {{1, 4}, {1, 4}, {4}, {}, {4}},
         {{1, 2, 4}, {1, 2, 4}, {2}},
         {{1, 2, 3, 4}, {1}, {2, 3}}},
    };
    for (const auto& [name, object, send, put, holds, uid] : lists)
        for (const bool areLasting : {true, false})
            for (const auto& story : stories) {
                Sessions sessions(areLasting);
                for (const Session& session : story) {
                    SCOPED_TRACE(testing::Message() << name << (areLasting ? ", lasting UIDs" : "") << ", story "
                                                    << &story - stories << ", session " << &session - &story[0]);
                    Sessions::Board board = object;
                    for (const int holder : session.there) {
                        board.push_back(send(holder)[0]);
                        // Without this call the holder is sent, but not as one that has the
                        // object.
                        if (std::ranges::count(session.sentIn, holder))
                            board.back().calls.push_back(Child(uid));
                    }
                    const Design& design = sessions.Begin(board);
                    // Asks the design anew at each call, for the comparison at the start, after
                    // the user's changes and after the repeated load.
                    const auto held = [&, &holds = holds] {
                        Many held;
                        std::ranges::copy_if(session.there, std::back_inserter(held),
                                             [&](int holder) { return holds(design, holder); });
                        return held;
                    };
                    EXPECT_EQ(session.held, held());
                    for (const int holder : session.putIn)
                        put(design, holder, true);
                    for (const int holder : session.takenOut)
                        put(design, holder, false);
                    const Many left = held();
                    // The client repeats what it sent at the beginning, including what the user
                    // has taken out since. The user's state must win.
                    sessions.ReceiveAgain(board);
                    EXPECT_EQ(left, held()) << "received again";
                    // Happens after the last comparison, so its effect shows in the next session:
                    // a holder that was deleted and is sent again must be as the user left it.
                    for (const int holder : session.deleted)
                        sessions.design->OnDeleteObject(send(holder)[0].object);
                    sessions.Save();
                }
            }
}

TEST(Lists, OfUsersStayTheirsWhenClientsAddToThem)
{
    Sessions::Board board = Part(9);
    for (const int variant : {1, 2})
        board.push_back(Named<DVQ_BeoVariant>(variant)[0]);
    Sessions sessions;
    auto part = sessions.Begin(board).Get<DVQ_BeoComponent>(9);
    sessions.design->Get<DVQ_BeoVariant>(1).IncludeBeoComponent(part);
    // The client puts the part into variant 2, while the user's entry is in variant 1. This must
    // not turn the user's entry into one of the client's, which the next board, without any
    // memberships, would take away.
    sessions.Receive({{Uid<DVQ_BeoComponent>(9), {Parent(Uid<DVQ_BeoVariant>(2))}}});
    sessions.Save();
    EXPECT_EQ(1, sessions.Begin(board).Get<DVQ_BeoVariant>(1).GetBeoComponentCount());
}

TEST(Lists, TellNothingOfLinksThatDontComeAbout)
{
    // The net and the pair belong to different databases, so including one in the other makes no
    // link. The pair's name must then not get into the saved text.
    Sessions sessions, others;
    auto net = sessions.Begin(Named<DVQ_BeoNet>(1)).Get<DVQ_BeoNet>(1);
    auto pair = others.Begin(Named<DVQ_BeoDiffPair>(2)).Get<DVQ_BeoDiffPair>(2);
    net.IncludeBeoDiffPair(pair);
    const std::string saved = sessions.Save();
    EXPECT_EQ(saved.npos, saved.find("member 2")) << saved;
}

// What waits speaks of them all the same.
TEST(Lists, OfUsersMayBeRenamedWhileMembersAreMissing)
{
    const auto rules = [](const std::vector<int>& uids) {
        Sessions::Board board;
        for (const int uid : uids)
            std::ranges::copy(Named<DVQ_GoHazardRule>(uid), std::back_inserter(board));
        return board;
    };
    using Groups = std::map<std::string, std::set<std::int64_t>>;
    // The user's groups with the client's rules.
    const auto groups = [](const Design& design) {
        Groups all;
        for (DVQ_GoHazardRule group; group.GetNext(&design);)
            if (std::int64_t uid; !group.GetUID(uid) || uid >= qor_ns::SDBAIF::FirstOwnUID)
                for (DVQ_GoHazardRule rule; group.GetNextChildRule(&rule);)
                    if (rule.GetUID(uid))
                        all[group.GetName()].insert(uid);
        return all;
    };
    for (const bool isLate : {false, true}) {
        SCOPED_TRACE(isLate);
        Sessions sessions;
        const Design& first = sessions.Begin(rules({1, 2, 3}));
        // Puts rules 1 and 2 into group A and rule 3 into group B.
        for (const int uid : {1, 2, 3}) {
            DVQ_GoHazardRule group, rule = first.Get<DVQ_GoHazardRule>(uid);
            if (!group.GetByName(&first, uid < 3 ? "A" : "B")) {
                group.Create(&first);
                group.SetName(uid < 3 ? "A" : "B");
            }
            group.IncludeChildRule(rule);
        }
        sessions.Save();
        // Now rules 1 and 3 are missing, and their places in A and B wait.
        const Design& next = sessions.Begin(rules({2}));
        DVQ_GoHazardRule a, b;
        ASSERT_TRUE(a.GetByName(&next, "A") && b.GetByName(&next, "B"));
        // A has to give up its name before B can take it. Afterwards the name A means another
        // group than the one in which rule 1 was put, so what waits must follow the group and not
        // its old name.
        a.SetName("C");
        b.SetName("A");
        sessions.Save();
        sessions.Begin(isLate ? Sessions::Board() : rules({1, 2, 3}));
        if (isLate)
            sessions.Receive(rules({1, 2, 3}));
        // Rule 3 has followed B to the name A, and rules 1 and 2 are in what is now C.
        EXPECT_EQ((Groups{{"A", {3}}, {"C", {1, 2}}}), groups(*sessions.design));
        // Three rules and two groups: no renamed group has come back under its former name.
        EXPECT_EQ(5, sessions.design->GetCount(&Design::DBUID_GoHazardRule));
    }
}

// As a client changes a part, or as the end of a load deletes one that has no pins yet.
TEST(Decisions, StayWithPartsThatAreTakenAwayAndSentAgain)
{
    Sessions::Board board = Part(1), part = Part(9);
    // The component comes first, then what belongs to it, and the net last. The loop below takes
    // them away in this order or in reverse.
    part.push_back({Uid<DVQ_GoAttribute>(9), {Name("Value"), Parent(Uid<DVQ_BeoComponent>(9))}});
    part.push_back({Uid<DVQ_GoAttribute>(8), {Name("Moved"), Parent(Uid<DVQ_BeoComponent>(9))}});
    part.push_back({Uid<DVQ_GoAttribute>(7), {Name("Swap"), Parent(Uid<DVQ_BeoPin>(9))}});
    part.push_back({Uid<DVQ_BeoNet>(9), {Name("GND")}});
    std::ranges::copy(part, std::back_inserter(board));
    // Puts everything that the user decides below into one text: name, model, pin delay and net,
    // attributes with their values, and the place of the moved attribute. The number of all
    // attributes reveals one that has come back twice.
    const auto described = [](const Design& design) {
        const auto component = design.Get<DVQ_BeoComponent>(9);
        std::string text = component.GetName() + ' ' + component.GetModelID();
        DVQ_BeoNet net;
        for (DVQ_BeoPin pin; component.GetNextBeoPin(&pin);)
            text += ' ' + std::to_string(pin.GetPackageDelay()) + (pin.GetBeoNet(&net) ? " at " + net.GetName() : "");
        // Sorted, because the attributes may come back in another order.
        std::set<std::string> attributes;
        for (DVQ_GoAttribute attribute; component.GetNextGoAttribute(&attribute);)
            attributes.insert(attribute.GetName() + '=' + attribute.GetValue());
        for (const std::string& attribute : attributes)
            text += ' ' + attribute;
        DVQ_BeoComponent place;
        design.Get<DVQ_GoAttribute>(8).GetParentHandle(place);
        text += ' ' + design.Get<DVQ_GoAttribute>(7).GetValue();
        return text + ' ' + std::to_string(design.GetCount(&Design::DBUID_GoAttribute)) + ' ' + place.GetName();
    };
    for (int way = 0; way < 8; ++way) {
        // The three bits of the number cover all eight combinations. Number 5 means decided in a
        // former session, not saved meanwhile, and the component first.
        const bool isDecidedBefore = way & 1, isSavedMeanwhile = way & 2, isOwnerFirst = way & 4;
        SCOPED_TRACE(testing::Message() << (isDecidedBefore ? "decided in a former session, " : "")
                                        << (isSavedMeanwhile ? "saved meanwhile, " : "")
                                        << (isOwnerFirst ? "the component goes first" : "its parts go first"));
        Sessions sessions;
        Design* design = &sessions.Begin(board);
        auto component = design->Get<DVQ_BeoComponent>(9);
        // An attribute of the user's own, which no client will send again once its component is
        // gone.
        auto note = Made<DVQ_GoAttribute>(*design);
        note.SetName("Note");
        component.IncludeGoAttribute(note);
        component.SetModelID("mine");
        auto pin = design->Get<DVQ_BeoPin>(9);
        pin.SetPackageDelay(5);
        design->Get<DVQ_BeoNet>(9).IncludeBeoPin(pin);
        design->Get<DVQ_GoAttribute>(9).SetValue("mine");
        design->Get<DVQ_GoAttribute>(7).SetValue("A");
        auto moved = design->Get<DVQ_GoAttribute>(8);
        // Moves the attribute to component 1, which stays throughout, while its client goes on
        // sending it under component 9.
        design->Get<DVQ_BeoComponent>(1).IncludeGoAttribute(moved);
        const std::string decided = described(*design);
        if (isDecidedBefore) {
            sessions.Save();
            design = &sessions.Begin(board);
        }
        // The second round shows that decisions wait again after they have been applied once.
        for (int time = 0; time < 2; ++time) {
            for (std::size_t i = 0; i < part.size(); ++i)
                design->OnDeleteObject(part[isOwnerFirst ? i : part.size() - 1 - i].object);
            design->OnEndLoad();
            // What is written here has to contain the decisions although their objects are
            // missing.
            if (isSavedMeanwhile)
                sessions.Save();
            sessions.Receive(part);
            EXPECT_EQ(decided, described(*design)) << "sent again";
        }
        // If it was saved meanwhile, the next session starts from that save, taken while the part
        // was away, and so proves that the file held all that waited.
        if (!isSavedMeanwhile)
            sessions.Save();
        EXPECT_EQ(decided, described(sessions.Begin(board))) << "the next session";
    }
}

template <class Owner, class Part> static void GivePartsBack()
{
    const DVQ_UID owner = Uid<Owner>(1);
    Sessions::Board board = {{owner, {Name("U1")}}};
    // Parts 1 and 2 have the same name and owner, so these alone don't tell which of them the
    // user's attribute belongs to.
    for (const auto& [uid, name] : {std::pair{1, "A"}, {2, "A"}, {3, "B"}})
        board.push_back({Uid<Part>(uid), {Name(name), Parent(owner)}});
    Sessions sessions;
    auto part = sessions.Begin(board).Get<Part>(2);
    auto note = Made<DVQ_GoAttribute>(*sessions.design);
    part.IncludeGoAttribute(note);
    // A renamed part that goes along must not upset the count among those that are alike.
    sessions.design->Get<Part>(3).SetName("mine");
    // The board has the owner in front, so the parts go when their owner is no longer there to
    // identify them by.
    TakeAway(*sessions.design, board);
    sessions.Receive(board);
    // The attribute must be back on part 2 and not on its namesake.
    EXPECT_EQ(1, sessions.design->Get<Part>(2).GetGoAttributeCount()) << Part::Facts.name;
}

TEST(Decisions, StayWithOneOfSeveralAlikeThatGoAfterTheirOwner)
{
    GivePartsBack<DVQ_FeoSheet, DVQ_FeoSymbolInstance>();
    GivePartsBack<DVQ_BeoComponent, DVQ_BeoPin>();
}

// The end of the load deletes the pins of a part that its client deletes alone, or unplaces.
TEST(Decisions, StayWithThePinsOfAPartThatIsMissingForALoad)
{
    const auto placed = [](bool isPlaced) {
        const std::int16_t code = DVQ_BeoComponent::Facts.CodeOf("Placed");
        return Update{Uid<DVQ_BeoComponent>(1), {Calling(&DVQ_InputInterface::OnSetAttributeBool, code, isPlaced)}};
    };
    for (const bool isUnplaced : {false, true}) {
        SCOPED_TRACE(isUnplaced);
        Sessions sessions;
        sessions.Begin(Part(1)).Get<DVQ_BeoPin>(1).SetPackageDelay(5);
        // One way deletes the component and lets the end of the load remove its pin. The other
        // sends the component as not placed. In both the pin must be gone before anything is sent
        // again.
        if (!isUnplaced)
            sessions.design->OnDeleteObject(Uid<DVQ_BeoComponent>(1));
        sessions.Receive(isUnplaced ? Sessions::Board{placed(false)} : Sessions::Board());
        EXPECT_FALSE(sessions.design->Get<DVQ_BeoPin>(1).IsValid());
        // The session at the end begins from this save, as there is none after it. So the pin's
        // delay must be written while the pin is missing.
        sessions.Save();
        sessions.Receive(Part(1));
        EXPECT_EQ(5, sessions.design->Get<DVQ_BeoPin>(1).GetPackageDelay()) << "sent again";
        EXPECT_EQ(5, sessions.Begin(Part(1)).Get<DVQ_BeoPin>(1).GetPackageDelay()) << "the next session";
    }
}

TEST(Decisions, GoWithThePinsOfAPartThatAUserDeletes)
{
    // The counterpart to parts that a client takes away: here the user deletes the component, and
    // what was decided about its pins must not wait for them.
    for (const bool isImported : {false, true}) {
        Sessions sessions;
        if (isImported) { // through the API, without UIDs
            auto component = Made<DVQ_BeoComponent>(sessions.Open());
            auto pin = Made<DVQ_BeoPin>(*sessions.design);
            component.IncludeBeoPin(pin);
            sessions.SaveBoard();
            sessions.BeginFromFiles();
        } else {
            sessions.Begin(Part(1));
        }
        DVQ_BeoPin pin;
        DVQ_BeoComponent component;
        pin.GetFirst(sessions.design.get());
        pin.SetPackageDelay(5);
        // The component is looked up while the pin still has one.
        pin.GetBeoComponent(&component);
        component.Delete();
        sessions.design->OnEndLoad();
        EXPECT_FALSE(pin.IsValid());
        // Nothing may be left of the pin's delay in the saved text, neither with the pin nor as
        // something that waits.
        EXPECT_EQ(std::string::npos, sessions.Save().find("PackageDelay")) << isImported;
    }
}

// It takes its place among the layers that are there.
TEST(Decisions, StayWithALayerThatIsMissingForALoad)
{
    const auto layer = [](int number, const char* name) {
        return Update{Uid<DVQ_BeoLayer>(number), {Name(name), Long(45, number), Long(2092, number)}};
    };
    const Sessions::Board board{layer(1, "Top"), layer(2, "Bottom")};
    Sessions sessions;
    Design& design = sessions.Begin(board);
    design.Get<DVQ_BeoLayer>(1).SetName("Front");
    for (int time = 0; time < 2; ++time) {
        // Takes away the first layer while the second stays, so it has to find its place again in
        // front of a layer that is there.
        design.OnDeleteObject(board.front().object);
        design.OnEndLoad();
        design.Receive(board.front());
        design.OnEndLoad();
        // The name comes with that of the stackup in front, although the user has set just the
        // last part.
        EXPECT_EQ("DEFAULT_STACKUP.Front", design.Get<DVQ_BeoLayer>(1).GetName());
    }
}

// Whichever comes first, the new part or the end of the old one, and whatever waits already. Where UIDs last, one that
// has been there under another name takes over nothing.
TEST(Decisions, StayWithPartsThatAreDrawnAgain)
{
    // Part 2 bears the name of part 1, which marks it as the same part drawn again.
    const Update renamed{Uid<DVQ_BeoComponent>(2), {Name("R1")}};
    // Bits of the number choose the conditions. 13 means lasting UIDs, saved, and renamed. From 8
    // on there are just odd numbers, so renaming and another waiting part are tried with lasting
    // UIDs alone.
    for (const int way : {0, 1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 15, 17, 19, 21, 23, 25, 27, 29, 31}) {
        const bool areLasting = way & 1, isNewFirst = way & 2, isSaved = way & 4, isRenamed = way & 8;
        const bool doesAnotherWait = way & 16;
        SCOPED_TRACE(testing::Message() << (areLasting ? "lasting UIDs, " : "") << (isNewFirst ? "new first, " : "")
                                        << (isSaved ? "saved before and meanwhile, " : "")
                                        << (isRenamed ? "renamed, " : "")
                                        << (doesAnotherWait ? "another one waits" : ""));
        Sessions::Board board = Part(1), drawn = Part(2);
        std::ranges::copy(Part(3), std::back_inserter(board));
        // Copies part 2 while it still has its own name R2. The line below gives it the name R1,
        // so the order of the two steps makes it a renamed part rather than a new one.
        if (isRenamed)
            std::ranges::copy(drawn, std::back_inserter(board));
        drawn[0] = renamed;
        Sessions sessions(areLasting);
        sessions.Begin(Part(4));
        // Leaves a decision waiting about a part that doesn't return, which must not be mistaken
        // for the one that is looked for.
        if (doesAnotherWait) {
            sessions.design->Get<DVQ_BeoComponent>(4).SetModelID("other");
            TakeAway(*sessions.design, Part(4));
        }
        sessions.Receive(board);
        sessions.design->Get<DVQ_BeoComponent>(1).SetModelID("mine");
        if (isSaved)
            sessions.Save();
        // Sends the new part without ending the load, so that for a while both bear the name R1.
        if (isNewFirst)
            std::ranges::for_each(drawn, [&](const Update& update) { sessions.design->Receive(update); });
        TakeAway(*sessions.design, Part(1));
        if (isSaved)
            sessions.Save();
        sessions.Receive(drawn);
        // With lasting UIDs, a part that was there as R2 is known to be another one and gets
        // nothing. In the other cases it takes over the model.
        const std::string model = areLasting && isRenamed ? "" : "mine";
        EXPECT_EQ(model, sessions.design->Get<DVQ_BeoComponent>(2).GetModelID());
        sessions.Save();
        EXPECT_EQ(model, sessions.Begin(drawn).Get<DVQ_BeoComponent>(2).GetModelID()) << "the next session";
    }
}

TEST(Decisions, GoToNoPartThatComesAgainUnderTheNameOfAnother)
{
    const Sessions::Board board = {Part(1)[0], Part(1)[1], Part(2)[0], Part(2)[1], Part(3)[0], Part(3)[1]};
    Sessions sessions(true);
    // The user deletes part 3 in the first session, so a deletion is saved as well when the other
    // parts go and come.
    sessions.Begin(board).Get<DVQ_BeoComponent>(3).Delete();
    sessions.Save();
    sessions.Begin(board).Get<DVQ_BeoComponent>(1).SetModelID("mine");
    TakeAway(*sessions.design, board);
    // Part 2 comes back with the name of part 1. As its UID was there before, the name alone must
    // not bring it the model set for part 1.
    sessions.Receive({{Uid<DVQ_BeoComponent>(2), {Name("R1")}}, Part(2)[1]});
    EXPECT_EQ("", sessions.design->Get<DVQ_BeoComponent>(2).GetModelID());
}

TEST(Decisions, StayWithAPartThatComesAgainUnderTheNameOfOneThatGoes)
{
    Sessions sessions(true);
    sessions.Begin({Part(1)[0], Part(1)[1], Part(2)[0], Part(2)[1]}).Get<DVQ_BeoComponent>(1).SetModelID("mine");
    sessions.design->Get<DVQ_BeoComponent>(2).SetModelID("other");
    TakeAway(*sessions.design, Part(1));
    // Ends the load between the two removals, so part 1 is waiting already when part 2 goes.
    sessions.Receive({});
    TakeAway(*sessions.design, Part(2));
    // Two claims meet: the UID belongs to part 1 and the name to part 2. The UID decides, so the
    // model is "mine" and not "other".
    sessions.Receive({{Uid<DVQ_BeoComponent>(1), {Name("R2")}}, Part(1)[1]});
    EXPECT_EQ("mine", sessions.design->Get<DVQ_BeoComponent>(1).GetModelID());
}

// Another part has had that, but was gone already at the last save.
TEST(Decisions, StayWithAPartThatIsDrawnAgainUnderAFreeUID)
{
    for (const bool areLasting : {false, true}) {
        Sessions sessions(areLasting);
        sessions.Begin(Part(2));
        // Parts 1 and 3 arrive after the session has begun, so no save knows UID 3.
        sessions.Receive({Part(1)[0], Part(1)[1], Part(3)[0], Part(3)[1]});
        sessions.design->Get<DVQ_BeoComponent>(1).SetModelID("mine");
        TakeAway(*sessions.design, Part(1));
        TakeAway(*sessions.design, Part(3));
        sessions.ReceiveAgain({});
        // The UID was that of R3, but the name is that of part 1. Here the name decides, and the
        // model set for part 1 goes to the new part.
        sessions.ReceiveAgain({{Uid<DVQ_BeoComponent>(3), {Name("R1")}}, Part(3)[1]});
        EXPECT_EQ("mine", sessions.design->Get<DVQ_BeoComponent>(3).GetModelID()) << areLasting;
    }
}

// The new net has come long before the pin does.
TEST(Decisions, KnowTheNewPlaceOfAMissingPartAlsoWhenThatIsDrawnAgain)
{
    const auto net = [](int uid, const char* name) { return Update{Uid<DVQ_BeoNet>(uid), {Name(name)}}; };
    // The pin is sent twice, first with its net and then with its component, so it belongs to
    // both.
    const Sessions::Board part = {
        Part(1)[0], {Uid<DVQ_BeoPin>(1), {Name("1"), Parent(Uid<DVQ_BeoNet>(1))}}, Part(1)[1]};
    Sessions sessions(true);
    sessions.Begin({net(1, "N1"), net(2, "N2")});
    sessions.Receive(part);
    auto pin = sessions.design->Get<DVQ_BeoPin>(1);
    sessions.design->Get<DVQ_BeoNet>(2).IncludeBeoPin(pin);
    // The net into which the user has put the pin goes together with the part.
    TakeAway(*sessions.design, {part[0], part[1], net(2, "N2")});
    // The net returns under UID 3 while the pin is still away, and another load passes before that
    // comes. What waits about the pin must by then mean the new net.
    sessions.ReceiveAgain({net(3, "N2")});
    sessions.ReceiveAgain({});
    sessions.ReceiveAgain(part);
    EXPECT_EQ(1, sessions.design->Get<DVQ_BeoNet>(3).GetBeoPinCount());
}

// Whatever has gone since.
TEST(Decisions, GoToNoPartThatWasThereAtTheLastSave)
{
    const auto net = [](int uid, const char* name) { return Update{Uid<DVQ_BeoNet>(uid), {Name(name)}}; };
    Sessions sessions(true);
    sessions.Begin({net(1, "N1"), net(2, "N2"), net(3, "N3")}).Get<DVQ_BeoNet>(1).SetVoltage(5);
    sessions.design->Get<DVQ_BeoNet>(3).SetVoltage(3);
    sessions.Save();
    // Just N3 is there in this session, and it goes at once. So the file knows all three nets,
    // while none of them is in the design.
    sessions.Begin({net(3, "N3")}).OnDeleteObject(Uid<DVQ_BeoNet>(3));
    // Net 2 comes first and under the name that net 1 had. It was in the last save as N2, so it
    // must not take the voltage of net 1, which then arrives under a new name and gets its 5 by
    // its UID.
    sessions.Receive({net(2, "N1")});
    sessions.Receive({net(1, "N4")});
    EXPECT_EQ(5, sessions.design->Get<DVQ_BeoNet>(1).GetVoltage());
    EXPECT_EQ(0, sessions.design->Get<DVQ_BeoNet>(2).GetVoltage());
}

// Rules are sent again with each run, and one of them may be off for a while.
TEST(Decisions, WaitForOneOfSeveralWhileABoardIsSentAgain)
{
    const auto rule = [](int uid, const char* name) { return Update{Uid<DVQ_GoHazardRule>(uid), {Name(name)}}; };
    // A call within the update of rule 1, so rule 2 is deleted in the middle of sending the board
    // again and not between two loads.
    const auto takeAway = [](DVQ_InputInterface& to) { return to.OnDeleteObject(Uid<DVQ_GoHazardRule>(2)); };
    for (const bool endsBetween : {false, true}) {
        Sessions sessions;
        sessions.Begin({rule(1, "Spacing"), rule(2, "Spacing")}).Get<DVQ_GoHazardRule>(2).SetAuthor("mine");
        sessions.ReceiveAgain({{Uid<DVQ_GoHazardRule>(1), {takeAway}}});
        if (endsBetween)
            sessions.design->OnEndLoad();
        // Both namesakes are back, along with a rule that is new. The author has to return to the
        // second of the two.
        sessions.ReceiveAgain({rule(1, "Spacing"), rule(2, "Spacing"), rule(3, "Width")});
        EXPECT_EQ("mine", sessions.design->Get<DVQ_GoHazardRule>(2).GetAuthor()) << endsBetween;
    }
}

TEST(Decisions, KnowTheTakenPlaceOfAPartAmongItsNamesakes)
{
    const Sessions::Board board{{Uid<DVQ_GoHazardRule>(1), {Name("Spacing")}},
                                {Uid<DVQ_GoHazardRule>(2), {Name("Spacing")}},
                                {Uid<DVQ_GoHazardData>(1), {Name("Too close")}}};
    Sessions sessions;
    const Design& design = sessions.Begin(board);
    auto finding = design.Get<DVQ_GoHazardData>(1);
    // The user's choice is the second of two rules with the same name, and it is taken away before
    // the save. The file must still tell which of them was meant.
    design.Get<DVQ_GoHazardRule>(2).IncludeGoHazardData(finding);
    sessions.design->OnDeleteObject(Uid<DVQ_GoHazardRule>(2));
    sessions.Save();
    EXPECT_EQ(1, sessions.Begin(board).Get<DVQ_GoHazardRule>(2).GetGoHazardDataCount());
}

TEST(Decisions, KnowTheTakenOwnerOfAMovedPartAmongItsNamesakes)
{
    const DVQ_UID first = Uid<DVQ_FeoSheet>(1);
    const Sessions::Board board{{first, {Name("S1")}},
                                {Uid<DVQ_FeoSymbolInstance>(1), {Name("I1"), Parent(first)}},
                                {Uid<DVQ_FeoSymbolInstance>(2), {Name("I1"), Parent(first)}},
                                {Uid<DVQ_FeoSheet>(2), {Name("S2")}}};
    Sessions sessions;
    auto moved = sessions.Begin(board).Get<DVQ_FeoSymbolInstance>(2);
    // The symbol moves to sheet S2, which stays, while its first sheet and both symbols of the
    // name I1 go.
    sessions.design->Get<DVQ_FeoSheet>(2).IncludeFeoSymbolInstance(moved);
    // The first three entries are sheet S1 and its two symbols. S2 is the fourth.
    for (int i = 0; i < 3; ++i)
        sessions.design->OnDeleteObject(board[i].object);
    sessions.Receive(board);
    // Exactly one: the moved symbol has gone back to S2, and its namesake has stayed in S1.
    EXPECT_EQ(1, sessions.design->Get<DVQ_FeoSheet>(2).GetFeoSymbolInstanceCount());
}

TEST(Decisions, KnowTheTakenOwnerOfAMovedPartByItsUID)
{
    const DVQ_UID via = Uid<DVQ_BeoVia>(2), value = Uid<DVQ_GoAttribute>(1);
    // Neither via has a name here, so the owner of the attribute can be told by its UID alone.
    const Sessions::Board board{
        {Uid<DVQ_BeoNet>(1), {Name("GND")}}, {Uid<DVQ_BeoVia>(1)}, {via}, {value, {Name("Value"), Parent(via)}}};
    Sessions sessions;
    auto moved = sessions.Begin(board).Get<DVQ_GoAttribute>(1);
    sessions.design->Get<DVQ_BeoNet>(1).IncludeGoAttribute(moved);
    // The client's owner goes before the attribute does, and both are missing when the session is
    // saved.
    sessions.design->OnDeleteObject(via);
    sessions.design->OnDeleteObject(value);
    sessions.Save();
    EXPECT_EQ(1, sessions.Begin(board).Get<DVQ_BeoNet>(1).GetGoAttributeCount());
}

// Of two, a file has only the one that is left.
TEST(Decisions, WaitForOneOfSeveralAlsoWhenAFileHasNoOther)
{
    const auto rule = [](int uid) { return Update{Uid<DVQ_GoHazardRule>(uid), {Name("Spacing")}}; };
    Sessions sessions;
    sessions.Begin({rule(1)}).Get<DVQ_GoHazardRule>(1).SetAuthor("mine");
    sessions.Save();
    // The user deletes the rule that bears the decision, and its namesake remains as the single
    // rule of that name.
    sessions.Begin({rule(1), rule(2)}).Get<DVQ_GoHazardRule>(1).Delete();
    sessions.Save();
    // Read from the files, one rule is left, and its name fits the deleted one as well. It must
    // still not receive the author that was set there.
    EXPECT_EQ("", sessions.BeginFromFiles().Get<DVQ_GoHazardRule>(2).GetAuthor());
}

TEST(Decisions, LeavePartsWhereTheirClientHasThemWhileTheirNewPlaceIsMissing)
{
    // The client's board without part R2. In both boards the attribute belongs to R1.
    Sessions::Board without = Part(1);
    without.push_back({Uid<DVQ_GoAttribute>(1), {Name("Value"), Parent(Uid<DVQ_BeoComponent>(1))}});
    Sessions::Board board = without;
    std::ranges::copy(Part(2), std::back_inserter(board));
    Sessions sessions;
    // Reads the design at the moment of the call, since each session has a new one.
    const auto place = [&] {
        DVQ_BeoComponent component;
        sessions.design->Get<DVQ_GoAttribute>(1).GetParentHandle(component);
        return component.GetName();
    };
    sessions.Begin(board);
    auto moved = sessions.design->Get<DVQ_GoAttribute>(1);
    sessions.design->Get<DVQ_BeoComponent>(2).IncludeGoAttribute(moved);
    sessions.design->OnDeleteObject(Uid<DVQ_BeoComponent>(2));
    sessions.Save();
    sessions.Begin(without);
    // The user's place is missing, so the attribute stays with R1, where the client has it.
    EXPECT_EQ("R1", place());
    // Saving in this state must not record R1 as the user's choice. Otherwise the move to R2 would
    // be lost in the next session.
    sessions.Save();
    sessions.Begin(board);
    EXPECT_EQ("R2", place());
}

TEST(Decisions, StayAwayOnceAClientHasSentItsOwnValueWhileAPartWasMissing)
{
    const DVQ_UID pair = Uid<DVQ_BeoDiffPair>(1), net = Uid<DVQ_BeoNet>(1);
    // The net belongs to the pair, so its removal concerns the pair too, although that one stays.
    const Sessions::Board board = {{pair, {Name("USB")}}, {net, {Name("D+"), Parent(pair)}}};
    Sessions sessions;
    sessions.Begin(board).Get<DVQ_BeoDiffPair>(1).SetName("mine");
    sessions.design->OnDeleteObject(net);
    // Sends the pair's name once more while the net is missing. This new value replaces the
    // user's, and the next session must not bring the old decision back.
    sessions.Receive(board);
    EXPECT_EQ("USB", sessions.design->Get<DVQ_BeoDiffPair>(1).GetName());
    sessions.Save();
    EXPECT_EQ("USB", sessions.Begin(board).Get<DVQ_BeoDiffPair>(1).GetName());
}

// A user has moved a pin to another net. Then its client deletes something else that it belongs to.
TEST(Decisions, OnAPinsNetWaitOnlyForThatNet)
{
    const DVQ_UID pin = Uid<DVQ_BeoPin>(1), padStack = Uid<DVQ_BeoPadStack>(1);
    Sessions::Board board = Part(1);
    for (const int net : {1, 2, 3})
        std::ranges::copy(Named<DVQ_BeoNet>(net), std::back_inserter(board));
    // The pin gets two owners from its client, a net and a pad stack. The user then changes the
    // net alone.
    board.push_back({pin, {Parent(Uid<DVQ_BeoNet>(1)), Parent(padStack)}});
    for (const bool isMoved : {true, false}) {
        Sessions sessions;
        auto moved = sessions.Begin(board).Get<DVQ_BeoPin>(1);
        sessions.design->Get<DVQ_BeoNet>(2).IncludeBeoPin(moved);
        sessions.design->OnDeleteObject(padStack);
        // If the net stays, nothing about the pin's net has to wait, and the client may move it on
        // to net 3. If the net goes too, the user's choice waits and is restored as soon as net 2
        // is back.
        if (!isMoved)
            sessions.design->OnDeleteObject(Uid<DVQ_BeoNet>(2));
        sessions.Receive(isMoved ? Sessions::Board{{pin, {Parent(Uid<DVQ_BeoNet>(3))}}} : Named<DVQ_BeoNet>(2));
        EXPECT_EQ(1, sessions.design->Get<DVQ_BeoNet>(isMoved ? 3 : 2).GetBeoPinCount()) << isMoved;
    }
}

TEST(Decisions, OnAPartsVariantsWaitOnlyForThoseThatAreTaken)
{
    const Sessions::Board variants[] = {Named<DVQ_BeoVariant>(1), Named<DVQ_BeoVariant>(2)};
    // The client puts the part into variant 1. Sent again later, this serves as a new statement
    // against what the user has done.
    const Update inFirst{Uid<DVQ_BeoVariant>(1), {Child(Uid<DVQ_BeoComponent>(9))}};
    Sessions::Board board = Part(9);
    for (const Sessions::Board& variant : variants)
        std::ranges::copy(variant, std::back_inserter(board));
    board.push_back(inFirst);
    Sessions sessions;
    auto part = sessions.Begin(board).Get<DVQ_BeoComponent>(9);
    // The user reverses the client's choice: out of variant 1, into variant 2. Then just variant 2
    // is taken away.
    sessions.design->Get<DVQ_BeoVariant>(1).ExcludeBeoComponent(part);
    sessions.design->Get<DVQ_BeoVariant>(2).IncludeBeoComponent(part);
    sessions.design->OnDeleteObject(Uid<DVQ_BeoVariant>(2));
    sessions.Receive({inFirst});
    // Variant 1 was there all the time, so nothing waits for it and what the client has just sent
    // holds.
    EXPECT_EQ(1, sessions.design->Get<DVQ_BeoVariant>(1).GetBeoComponentCount());
    // The return of variant 2 restores the user's entry there and must leave variant 1 as the
    // client has made it since.
    sessions.Receive(variants[1]);
    for (const int variant : {1, 2})
        EXPECT_EQ(1, sessions.design->Get<DVQ_BeoVariant>(variant).GetBeoComponentCount()) << variant;
}

// The dictionary has an entry of the name only while another attribute bears it.
TEST(Decisions, LeaveAnAttributeItsNameWhenAClientHasItNoMore)
{
    const DVQ_UID net = Uid<DVQ_BeoNet>(1);
    const Sessions::Board without = {{net, {Name("GND")}}, {Uid<DVQ_GoAttribute>(1), {Name("Value"), Parent(net)}}};
    Sessions::Board board = without;
    board.push_back({Uid<DVQ_GoAttribute>(2), {Name("Width"), Parent(net)}});
    Sessions sessions;
    // While the name is given, attribute 2 bears it too. The later sessions are without that one.
    sessions.Begin(board).Get<DVQ_GoAttribute>(1).SetName("Width");
    for (int session = 2; session < 5; ++session) {
        sessions.Save();
        // Each session begins empty and gets the objects afterwards, so the name has to wait until
        // the attribute comes.
        sessions.Begin();
        sessions.Receive(without);
        EXPECT_EQ("Width", sessions.design->Get<DVQ_GoAttribute>(1).GetName()) << session;
    }
    // Sent a second time within one session, the client's name counts as a change and replaces the
    // user's.
    sessions.Receive(without);
    EXPECT_EQ("Value", sessions.design->Get<DVQ_GoAttribute>(1).GetName());
}

// Each client numbers its objects anew, and no load ends between what it takes away.
TEST(Decisions, OnWhatGoesOneAfterTheOtherAreAsUsersHaveLeftThem)
{
    // The same four objects under other UIDs, so the second session can know them by their names
    // alone.
    const auto board = [](int first) {
        return Sessions::Board{{Uid<DVQ_BeoNet>(first), {Name("A")}},
                               {Uid<DVQ_BeoNet>(first + 1), {Name("B")}},
                               {Uid<DVQ_BeoNetClass>(first), {Name("Slow")}},
                               {Uid<DVQ_BeoNetClass>(first + 1), {Name("Fast")}}};
    };
    const struct {
        const char* what;
        void (*decide)(Design& design);
        bool (*isKept)(const Design& design);
    } cases[] = {
        {"a deletion",
         [](Design& design) {
             // Net B has gone already when the user deletes A, and A itself goes after that, all
             // within one load. The deletion must still be known when a net A arrives under UID
             // 11.
             design.OnDeleteObject(Uid<DVQ_BeoNet>(2));
             design.Get<DVQ_BeoNet>(1).Delete();
             design.OnDeleteObject(Uid<DVQ_BeoNet>(1));
         },
         [](const Design& design) { return !design.Get<DVQ_BeoNet>(11).IsValid(); }},
        {"the later of two places",
         [](Design& design) {
             auto net = design.Get<DVQ_BeoNet>(1);
             // The net is put into Slow, which goes, and then into Fast, after which the net goes
             // itself. The later place must replace the one that waits already.
             for (const int place : {1, 2}) {
                 design.Get<DVQ_BeoNetClass>(place).IncludeBeoNet(net);
                 design.OnDeleteObject(place == 1 ? Uid<DVQ_BeoNetClass>(1) : Uid<DVQ_BeoNet>(1));
             }
         },
         [](const Design& design) {
             // Number 12 is Fast and 11 is net A on the second board.
             return design.Get<DVQ_BeoNetClass>(12).IsBeoNetIncluded(design.Get<DVQ_BeoNet>(11));
         }},
    };
    for (const auto& [what, decide, isKept] : cases) {
        SCOPED_TRACE(what);
        Sessions sessions;
        decide(sessions.Begin(board(1)));
        // The single end of a load after all the steps, so whatever they leave waiting has piled
        // up until here.
        sessions.design->OnEndLoad();
        sessions.Save();
        EXPECT_TRUE(isKept(sessions.Begin(board(11))));
    }
}
