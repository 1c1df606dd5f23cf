/*
 * Keeps the decisions of users on a random board and works out which of them hold after each load,
 * change and save. A decision without then refers to things of the present board; with then it
 * waits, and its numbers are those of that older board. Save and OnGone make decisions wait, and
 * Apply brings them back where Recognition finds their things again. The order of m_all counts,
 * since OwnerOf takes the last move and PutWaitingFirst settles whose turn comes first. Decisions
 * that wait don't count for IsDeleted and OwnerOf.
 */
#include "tests/core/whole/decided.h"

#include "tests/core/whole/recognition.h"

void Decided::Apply(const RandomBoard& now)
{
    PutWaitingFirst();
    std::set<int> deleted;
    for (const Decision& each : m_all)
        if (!each.then && each.kind == Decision::Deletion)
            deleted.insert(each.thing);
    for (Decision& each : m_all)
        if (each.then) {
            const Recognition recognition{*each.then, *each.last, now, deleted};
            const auto find = each.kind == Decision::Deletion   ? &Recognition::FindDeleted
                              : each.kind == Decision::Coupling ? &Recognition::FindNamed
                                                                : &Recognition::Find;
            const int thing = (recognition.*find)(each.thing);
            const int target = each.target ? (recognition.*find)(each.target) : 0;
            // Both ends must be found, or the decision goes on waiting with its old numbers.
            if (thing && (target || !each.target)) {
                // A client's order counts where it has put the new group below its member.
                const bool isVoid = each.kind == Decision::Move && LiesIn(target, thing, now);
                // A move of 3 into 5 is void when 5 lies in 3 by now. With thing 0 it is about
                // nothing, and Save no longer makes it wait.
                each.thing = isVoid ? 0 : thing;
                each.target = target;
                each.then = nullptr;
                each.isLeftOver = false;
            }
        }
}

void Decided::LoadAgain(const RandomBoard& now)
{
    for (Decision& each : m_all)
        each.isSentAgain = false;
    Apply(now);
}

// Whether a client has told it in this session, or where it is.
static bool IsFresh(int number, const RandomBoard& now)
{
    return now.fresh.contains(number) || now.fresh.contains(now.things.at(number).owner);
}

// Once the host calls UIDs lasting no more, those of what waits don't count in the next session either.
static std::shared_ptr<const RandomBoard> WithLasting(const std::set<const Sort*>& lasting, RandomBoard board)
{
    std::erase_if(board.lasting, [&](const Sort* sort) { return !lasting.contains(sort); });
    return std::make_shared<RandomBoard>(std::move(board));
}

void Decided::Save(const RandomBoard& now, const Decided& inFile)
{
    // Once beside a namesake, an own thing stays marked, and HasDouble passes over it from then
    // on.
    for (const Decision& each : m_all)
        if (each.own && !each.then)
            each.own->isBeside |= HasNamesake(*each.own, now);
    AddListed(now);
    PutWaitingFirst();
    // With a deleted thing goes what users have decided on its parts.
    Drop([&](const Decision& each) {
        // A deletion itself stays, and so does what inFile has as well.
        const bool isInDeleted = each.IsAboutList() && IsDeleted(each.target, now);
        return (isInDeleted || (each.kind != Decision::Deletion && IsDeleted(each.thing, now))) && !inFile.Has(each);
    });
    // After the drop, for which a deletion that is taken back still counted.
    std::erase_if(m_all, [](const Decision& each) { return each.isTakenBack; });
    const auto saved = std::make_shared<RandomBoard>(now);
    const auto last = std::make_shared<RandomBoard>(now);
    // Things of a sort that the board has none of now are carried over: without any Rule left,
    // last keeps the Rules of before, but with one left it has only that.
    for (const auto& [number, thing] : m_last->things)
        if (std::ranges::none_of(now.things,
                                 [&, &thing = thing](const auto& each) { return each.second.sort == thing.sort; }))
            last->things[number] = thing;
    m_last = last;
    for (Decision& each : m_all) {
        if (each.then && now.isSentAgain)
            each.then = WithLasting(now.lasting, *each.then);
        const bool isDone = !each.then && each.thing;
        // A deletion whose thing no client has told in this session keeps the board of its earlier
        // save; others get the present one.
        if (isDone)
            each.then = each.done && !IsFresh(each.thing, now) ? each.done : saved;
        each.isSentAgain = false;
        each.isLeftOver &= !each.target;
        each.done = isDone && each.kind == Decision::Deletion ? each.then : nullptr;
        each.last = last;
    }
}

bool Decided::Allows(const Decision& decision, const RandomBoard& now) const
{
    const Decision::Kind kind = decision.kind;
    const int thing = decision.thing, target = decision.target;
    const Sort& sort = *now.things.at(thing).sort;
    const auto isSame = [&](const Decision& each) {
        return !each.then && each.thing == thing && each.kind == kind && each.target == target &&
               (target || each.text == decision.text);
    };
    if (HasDouble(now) || IsDeleted(thing, now) || (target && IsDeleted(target, now)) ||
        std::ranges::any_of(m_all, isSame))
        return false;
    switch (kind) {
    case Decision::Value:
    case Decision::Lock:
        return sort.value;
    case Decision::Model:
    case Decision::Selection:
        return &sort == &Component;
    case Decision::Group:
        return &sort == &Rule;
    case Decision::PutIn:
    case Decision::TakeOut:
        return target;
    case Decision::Move: // a group only into an older one, or it could come to lie in itself
        // Rule 7 may go into Rule 4, but not 4 into 7. A move to where the thing is already is
        // refused as well.
        return target && (target < thing || &sort != &Rule) && !sort.canBeInSeveral &&
               target != (sort.owners.empty() ? now.things.at(thing).place : OwnerOf(thing, now));
    case Decision::Net:
        return &sort == &Pin && target && target != now.things.at(thing).place;
    case Decision::Coupling:
        return &sort == &Signal && target && target != thing;
    case Decision::Deletion: // a signal's electrical net would stay, and a user's own may come to find only the path
        return &sort != &Signal && std::ranges::none_of(m_all, [&](const Decision& each) {
            const bool isWaitingOwn = each.own && each.then && each.then->Path(each.thing) == now.Path(thing);
            return isWaitingOwn ||
                   ((each.kind == Decision::Move || each.kind == Decision::Net) && each.target == thing);
        });
    default:
        return true;
    }
}

// What users gave a deleted thing is gone with it, but for parts that may do without. A thing has one place.
void Decided::Add(const Decision& decision, const RandomBoard& now)
{
    AddListed(now);
    const auto isPlace = [](const Decision& each) {
        return each.kind == Decision::Move || each.kind == Decision::Group;
    };
    Drop([&](const Decision& each) {
        const bool isPart = each.kind == Decision::Own && !each.own->IsAttribute();
        // Two decisions on the membership of one thing in one target can't both stand, so the
        // later replaces the earlier.
        const bool isSame = decision.IsAboutList() && each.IsAboutList() && each.target == decision.target;
        if (decision.kind == Decision::Deletion && each.IsAboutList() && each.target == decision.thing)
            return true;
        return each.thing == decision.thing &&
               ((decision.kind == Decision::Deletion && !isPart) || isSame ||
                (decision.kind == Decision::NewName && each.kind == Decision::NewName) ||
                (decision.kind == Decision::Net && each.kind == Decision::Net) || (isPlace(decision) && isPlace(each)));
    });
    m_all.push_back(decision);
}

void Decided::Place(const std::shared_ptr<OwnThing>& own, int thing)
{
    // An own thing has one entry at most. With thing 0 it only loses it.
    std::erase_if(m_all, [&](const Decision& each) { return each.own == own; });
    if (thing)
        m_all.push_back({Decision::Own, thing, "", 0, own});
}

// Answers nothing, and changes nothing, when the thing has no value from users, or has a lock.
// Otherwise the first value is answered and all of them are dropped.
std::optional<Decision> Decided::TakeBack(int thing)
{
    const auto isIt = [&](const Decision& each) {
        return !each.then && each.thing == thing && (each.kind == Decision::Value || each.kind == Decision::Lock);
    };
    const auto found = std::ranges::find_if(m_all, isIt);
    if (found == m_all.end() ||
        std::ranges::any_of(m_all, [&](const Decision& each) { return isIt(each) && each.kind == Decision::Lock; }))
        return {};
    const Decision taken = *found;
    std::erase_if(m_all, isIt);
    return taken;
}

void Decided::Restore(const Sort& sort, const std::string& path, const RandomBoard& now)
{
    for (Decision& each : m_all)
        if (each.kind == Decision::Deletion) {
            // A waiting deletion is matched by the path its thing had then, others by the present
            // one. Only waiting ones go at once; the others keep counting in IsDeleted until Save
            // removes them.
            const RandomBoard& board = each.then ? *each.then : now;
            each.isTakenBack |= board.things.at(each.thing).sort == &sort && board.Path(each.thing) == path;
        }
    std::erase_if(m_all, [](const Decision& each) { return each.then && each.isTakenBack; });
}

// Waiting decisions move to the front in their order. Of a new value, a waiting lock and a waiting
// name of a pin, the lock comes first, then the value and the name.
void Decided::PutWaitingFirst()
{
    // A pin's name begins with that of its component, as this was called by then: both keep their turn.
    std::stable_partition(m_all.begin(), m_all.end(), [](const Decision& each) {
        const Sort* const sort = each.then ? each.then->things.at(each.thing).sort : nullptr;
        const bool isName = each.kind == Decision::NewName || each.kind == Decision::Move;
        return sort && !(isName && (sort == &Pin || sort == &Component));
    });
}

// Where users have changed the groups of a thing, the one a client put it in becomes a decision
// too. If thing 5 lies in 3 and users have also put it into 8, it gets a PutIn for 3, unless 3 is
// deleted or a decision on both is there.
void Decided::AddListed(const RandomBoard& now)
{
    std::set<int> listed;
    for (const Decision& each : m_all)
        if (!each.then && each.thing && each.IsAboutList())
            listed.insert(each.thing);
    for (const int number : listed) {
        const int place = now.things.at(number).place;
        const auto isTold = [&](const Decision& each) {
            return !each.then && each.thing == number && each.target == place && each.IsAboutList();
        };
        if (place && !IsDeleted(place, now) && std::ranges::none_of(m_all, isTold))
            m_all.push_back({Decision::PutIn, number, "", place});
    }
}

bool Decided::Has(const Decision& decision) const
{
    return std::ranges::any_of(m_all, [&](const Decision& each) {
        return !each.then && each.kind == decision.kind && each.thing == decision.thing && each.text == decision.text &&
               each.target == decision.target && each.own == decision.own;
    });
}

// The last move wins. A thing without an owner stays so, whatever moves there are.
int Decided::OwnerOf(int number, const RandomBoard& now) const
{
    const Thing& thing = now.things.at(number);
    int owner = thing.owner;
    for (const Decision& each : m_all)
        if (owner && !each.then && each.kind == Decision::Move && each.thing == number)
            owner = each.target;
    return owner;
}

// Follows the places clients gave, not the moves of users, and ends at a deleted group or at 0. A
// thing lies in itself.
bool Decided::LiesIn(int number, int place, const RandomBoard& now) const
{
    return number == place ||
           (now.things.contains(number) && !IsDeleted(number, now) && LiesIn(now.things.at(number).place, place, now));
}

// Climbs by OwnerOf and so heeds the moves of users: a pin moved from component 2 to 4 is within 4
// and no longer within 2.
bool Decided::IsWithin(int number, int owner, const RandomBoard& now) const
{
    return number == owner || (number && IsWithin(OwnerOf(number, now), owner, now));
}

bool Decided::HasDouble(const RandomBoard& now) const
{
    return std::ranges::any_of(m_all, [&](const Decision& each) {
        return each.kind == Decision::Own && !each.then && !each.own->isBeside && HasNamesake(*each.own, now);
    });
}

bool Decided::HasNamesake(const OwnThing& own, const RandomBoard& now) const
{
    const auto place = std::ranges::find(m_all, &own, [](const Decision& each) { return each.own.get(); });
    // An own thing that waits or has no entry counts as one without an owner.
    const int owner = place == m_all.end() || place->then ? 0 : place->thing;
    return std::ranges::any_of(now.things, [&](const auto& each) {
        const auto& [number, thing] = each;
        return thing.sort == own.sort && thing.name == own.ShortName() && OwnerOf(number, now) == owner;
    });
}

bool Decided::HasHomeless(const RandomBoard& now) const
{
    return std::ranges::any_of(m_all, [&](const Decision& each) {
        const bool isAlone =
            each.isSentAgain && now.things.contains(each.thing) && IsDeleted(OwnerOf(each.thing, now), now);
        return (each.isLeftOver && each.target) || isAlone;
    });
}

bool Decided::IsDeleted(int number, const RandomBoard& now) const
{
    return std::ranges::any_of(m_all, [&](const Decision& each) {
        return !each.then && each.kind == Decision::Deletion && IsWithin(number, each.thing, now);
    });
}

void Decided::Drop(const std::function<bool(const Decision&)>& isDropped)
{
    std::erase_if(m_all, [&](Decision& each) {
        if (each.then || !each.thing || !isDropped(each))
            return false;
        // A decision about an own thing stays in the list with thing 0; others are erased.
        each.thing = 0;
        return !each.IsAboutOwn();
    });
}

void Decided::OnSent(int number, const RandomBoard& now)
{
    const Thing& sent = now.things.at(number);
    const bool isValueSent = sent.sort->value && sent.sort->type.Property(sent.sort->value)->code >= 0;
    for (Decision& each : m_all)
        if (!each.then && each.thing == number) {
            each.isSentAgain = true;
            if (each.kind == Decision::Lock && isValueSent)
                each.text = sent.value; // the lock stays
            // The client has it in there again, which overrules the removal: TakeOut 3 becomes
            // PutIn 3 when the thing is sent with place 3.
            if (each.kind == Decision::TakeOut && each.target == sent.place)
                each.kind = Decision::PutIn;
        }
    Drop([&](const Decision& each) {
        using enum Decision::Kind;
        // What is sent replaces the like decision of users, but only where it says something:
        // without owner and place, moves and groups stay.
        return each.thing == number && (each.kind == NewName || (each.kind == Value && isValueSent) ||
                                        ((each.kind == Move || each.kind == Group) && (sent.owner || sent.place)) ||
                                        (each.kind == Net && sent.place));
    });
}

void Decided::OnGone(const std::vector<int>& numbers, const RandomBoard& before)
{
    // Before any decision is made to wait here, as AddListed passes over those that do.
    AddListed(before);
    PutWaitingFirst();
    const auto saved = std::make_shared<RandomBoard>(before);
    const auto isGone = [&](int number) { return number && std::ranges::count(numbers, number); };
    for (Decision& each : m_all)
        if (!each.then && each.thing && (isGone(each.thing) || isGone(each.target))) {
            // The board from before still has the gone things, so Recognition can look for them
            // later.
            each.then = each.last = saved;
            each.isSentAgain = each.kind == Decision::Deletion && !each.done; // if it comes in this session
            // With the thing gone, only own things that stay alone are left over; with just the
            // target gone, moves and nets are.
            each.isLeftOver = isGone(each.thing) ? each.kind == Decision::Own && each.own->StaysAlone()
                                                 : each.kind == Decision::Move || each.kind == Decision::Net;
        }
}
