// What no story tries, since docs/storage.md or docs/exchange.md tells users what comes of it.

#include "tests/core/whole/story.h"

bool Story::IsTooEarly(const Decision& decision) const
{
    using enum Decision::Kind;
    const int thing = decision.thing;
    const auto isAnyDecided = [&](auto isMeant) { return std::ranges::any_of(m_decided.All(), isMeant); };
    const bool isDecided =
        isAnyDecided([&](const Decision& each) { return each.thing == thing || each.target == thing; });
    const bool isNamed = isAnyDecided([&](const Decision& each) {
        return (each.kind == NewName || each.kind == Move) &&
               (each.thing == thing || each.thing == m_sent.things.at(thing).owner);
    });
    if (m_sent.things.at(thing).sort == &Layer && (decision.kind == NewName || decision.kind == Deletion))
        return true; // it isn't in the stackup yet, whose name comes to stand before its own
    switch (decision.kind) {
    case Coupling: // no electrical net is there yet
        return true;
    case Deletion: // what waits for it, or for its parts, would wait on
        return isDecided || m_client.IsOwner(thing);
    case PutIn:
    case TakeOut: // what waits for the list still comes
        return isDecided;
    case NewName:
    case Move: // a pin's name begins with that of its component, and both may wait
        return isNamed && m_sent.things.at(thing).sort == &Pin;
    default:
        return false;
    }
}

bool Story::LeavesTraces(int number, const RandomBoard& before) const
{
    const auto now = m_client.board.things.find(number);
    const bool isThere = now != m_client.board.things.end();
    const Thing& thing = isThere ? now->second : before.things.at(number);
    if (thing.sort == &Signal || !m_there.contains(thing.sort->sender)) // its electrical net stays
        return true;
    if (isThere && m_sent.things.contains(number) && m_sent.IsFromTool(number))
        return true;
    // It would make the component anew that the end of a load has deleted.
    if (isThere && !m_client.board.IsPlaced(number) && !thing.isUnplaced)
        return true;
    const auto isDeleted = [&](int each) { return m_sent.things.contains(each) && m_decided.IsDeleted(each, m_sent); };
    // What is decided on the parts of a deleted thing stays when that is sent again.
    if (isThere && isDeleted(number) && std::ranges::any_of(m_decided.All(), [&](const Decision& each) {
            return !each.then && each.thing && m_decided.OwnerOf(each.thing, m_sent) == number;
        }))
        return true;
    // The moved pins take on the name of a component that is sent.
    if (std::ranges::any_of(m_decided.All(), [&](const Decision& each) {
            return each.kind == Decision::Move && each.target == number && m_sent.things.contains(each.thing) &&
                   m_sent.things.at(each.thing).sort == &Pin;
        }))
        return true;
    // A layer or pin has to do without the name that is sent while a user calls another one so.
    if ((thing.sort == &Layer || thing.sort == &Pin) && std::ranges::any_of(m_decided.All(), [&](const Decision& each) {
            const RandomBoard& board = each.then ? *each.then : m_sent; // it may be missing
            return each.kind == Decision::NewName && each.thing && each.thing != number &&
                   board.things.at(each.thing).sort == thing.sort && each.text.ends_with(thing.name);
        }))
        return true;
    // A file lacks what users have deleted. So that waits for whatever comes under the name, and isn't known as a UID.
    if (m_isFromFiles && std::ranges::any_of(m_sent.things, [&](const auto& each) {
            return (each.second.sort == thing.sort || each.first == thing.place) && isDeleted(each.first);
        }))
        return true;
    const auto known = m_sent.things.find(number);
    if (known == m_sent.things.end())
        return false;
    // An object that a file has as one of several counts as such.
    const Thing& old = known->second;
    if (m_isFromFiles && m_sent.Called(*old.sort, old.name, old.owner).size() > 1)
        return true;
    // The exchange takes no relation back, also for one to what a user has deleted.
    const bool isNowhere = !thing.place || isDeleted(thing.place);
    const bool staysThere = old.place && (thing.sort->canBeInSeveral ? old.place != thing.place : isNowhere);
    return isThere && (staysThere || (isDeleted(thing.owner) && !isDeleted(number)));
}

bool Story::BecomeOne() const
{
    return m_decided.HasDouble(m_sent) || std::ranges::any_of(m_own, [&](const auto& own) {
               return !own->isPlaced && !own->isBeside && m_decided.HasNamesake(*own, m_sent);
           });
}

// Of two pins with one name, the one that comes first keeps it.
bool Story::IsNameTaken(const OwnThing& own, const client::Design& design)
{
    const sdb::AnyHandle object = Find(own, design);
    return object.IsValid() && object.GetName().empty();
}

bool Story::IsWholeInFiles() const
{
    // Files are taken to have the paths and UIDs of the last save of decisions.
    if (m_host == Host::Receiver && (m_sent.things != m_saved.things || m_sent.lasting != m_saved.lasting))
        return false;
    // They keep a name that has to do while another object bears the right one.
    const auto isNamed = [&](const auto& each) {
        const auto object = Find(each.first, m_sent, *m_design);
        return !each.second.name.empty() && !(object && object->GetName().ends_with("_(1)"));
    };
    // Of what was taken back, they know nothing.
    return !m_decided.HasRestored() && !m_decided.HasHomeless(m_sent) && std::ranges::all_of(m_sent.things, isNamed);
}
