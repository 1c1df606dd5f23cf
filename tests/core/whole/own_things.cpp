/*
 * Keeps a list of what a user has made and changes it at random, together with a design. Work
 * picks a step, carries it out on the objects and notes the result in m_all; MakeIn builds the
 * same things anew in another design. Things refer to their owners by number, where 0 means none
 * and an owner is always older than what it holds. HasDouble has to be asked before Save gets the
 * same board, because Save marks the things it would report.
 */
#include "tests/core/whole/own_things.h"

#include "schema/board/BeoNetClass.h"
#include "schema/common/any_handle.h"
#include "schema/common/children.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/PkgModel.h"
#include "schema/models/PkgPinModel.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/whole/places.h"

using namespace client;
using namespace sdb;

struct OwnSort {
    const TypeFacts& type;
    const char* value;   // a text or a number
    bool isPart = false; // nothing without its owner
};

namespace {

// Things point into this table and are compared by these addresses. The sort without a value can
// be told only by its name, which is why IsTaken guards that one.
const OwnSort Sorts[] = {
    {DVQ_PkgModel::Facts, "PkgThickness"}, {DVQ_PkgPinModel::Facts, "C"},           {DVQ_GoHazardRule::Facts, "Author"},
    {DVQ_BeoNetClass::Facts, nullptr},     {DVQ_GoAttribute::Facts, "Value", true},
};

Value ValueFor(const PropertyFacts& property, const std::string& text)
{
    // A number is the text without its first letter: "o17" gives 17.
    return property.kind == Kind::Text ? Value(SYS_String(text)) : Value(double(std::stoi(text.substr(1))));
}

AnyHandle Find(const OwnThing& thing, const Design& design)
{
    const TypeFacts& type = thing.sort->type;
    const PropertyFacts& told = *type.Property(thing.sort->value ? thing.sort->value : "Name");
    const Value value = ValueFor(told, thing.sort->value ? thing.value : thing.name);
    AnyHandle object(type, nullptr);
    // The loop stops at the first match or leaves the handle empty, so the body has nothing to do.
    while (object.GetNext(&design) && object.GetValue(told) != value) {
    }
    return object;
}

// Of some types, no two objects may have one name.
bool SetName(AnyHandle& object, const std::string& name)
{
    return object.SetValue(*object.GetFacts().Property("Name"), SYS_String(name));
}

AnyHandle Create(const OwnSort& sort, const std::string& value, const Design& design)
{
    // The name is left to the caller, who may have to move the object first or try a second name.
    AnyHandle made(sort.type, nullptr);
    made.Create(&design);
    if (sort.value)
        made.SetValue(*sort.type.Property(sort.value), ValueFor(*sort.type.Property(sort.value), value));
    return made;
}

// Behind that of the owner.
std::string ShortName(const OwnThing& thing)
{
    return thing.name.substr(thing.name.rfind('.') + 1);
}

} // namespace

void OwnThings::MakeIn(Design& design) const
{
    for (const auto& [number, thing] : m_all) {
        AnyHandle made = Create(*thing.sort, thing.value, design);
        EXPECT_TRUE(SetName(made, thing.name)) << Tell(number); // while nothing stands in front of it
    }
    // A pass of its own, so that every thing has been named on its own before any of them comes to
    // lie in another.
    for (const auto& [number, thing] : m_all)
        if (thing.owner) {
            AnyHandle owner = Find(m_all.at(thing.owner), design), part = Find(thing, design);
            MoveTo(owner, part);
        }
}

static bool IsSent(const OwnThing& thing, const RandomBoard& sent)
{
    return std::ranges::any_of(sent.things, [&](const auto& each) {
        // Sorts of the two headers are different types, so the facts behind them are compared.
        // Parts never count, as their name means little without the owner.
        return &each.second.sort->type == &thing.sort->type && !thing.sort->isPart && each.second.name == thing.name;
    });
}

void OwnThings::Save(const RandomBoard& sent)
{
    for (auto& [number, thing] : m_all)
        thing.isBeside |= IsSent(thing, sent);
}

bool OwnThings::HasDouble(const RandomBoard& sent) const
{
    return std::ranges::any_of(m_all,
                               [&](const auto& each) { return !each.second.isBeside && IsSent(each.second, sent); });
}

std::string OwnThings::Work(Design& design, Chance& chance)
{
    const auto anyName = [&] { return chance.Any<std::string>({"A", "B", "C", "Spacing"}); };
    const int number = Any(chance);
    // With nothing to work on, the only possible step is to make something. An empty answer means
    // that the step changed nothing.
    if (!number || chance.Below(3) == 0) {
        const OwnSort& sort = Sorts[chance.Below(std::size(Sorts))];
        // One more than the last number lets any existing thing be the owner.
        return Make(sort, anyName(), AnyOwner(sort, m_last + 1, chance), design, chance);
    }
    switch (chance.Below(4)) {
    case 0:
        return NameAnew(number, anyName(), design);
    case 1:
        return PassNamesOn(number, design, chance);
    case 2:
        return MoveAway(number, design, chance);
    default:
        return Delete(number, design, chance);
    }
}

int OwnThings::Any(Chance& chance) const
{
    // Numbers begin at 1, which leaves 0 free to say that there is nothing.
    return m_all.empty() ? 0 : std::next(m_all.begin(), chance.Below(int(m_all.size())))->first;
}

// Older than the other one, so that nothing comes to lie in itself.
int OwnThings::AnyOwner(const OwnSort& sort, int than, Chance& chance) const
{
    std::vector<int> found;
    for (const auto& [number, thing] : m_all)
        if (number < than && RelationOf(thing.sort->type, sort.type))
            found.push_back(number);
    // Others may stay alone by chance even where owners exist. A part gets 0 only if there is no
    // owner for it, and Make then declines.
    return found.empty() || (!sort.isPart && chance.Below(3) == 0) ? 0 : found[chance.Below(int(found.size()))];
}

std::string OwnThings::Make(const OwnSort& sort, const std::string& name, int owner, Design& design, Chance& chance)
{
    if (sort.isPart && !owner)
        return "";
    const int number = ++m_last;
    OwnThing& thing = m_all[number] = {&sort, "", chance.NewText("o"), owner};
    AnyHandle made = Create(sort, thing.value, design);
    if (owner) {
        AnyHandle place = Find(m_all.at(owner), design);
        MoveTo(place, made);
    }
    // A name that is taken or refused is replaced by a fresh one, so the thing is never noted
    // without an attempt at a name of its own.
    if (IsTaken(sort, name) || !SetName(made, name))
        SetName(made, chance.NewText("N"));
    // Read back from the object, since within an owner the full name may be longer than the one
    // that was set.
    thing.name = made.GetName();
    return "makes " + Tell(number) + "; ";
}

std::string OwnThings::NameAnew(int number, const std::string& name, Design& design)
{
    OwnThing& thing = m_all.at(number);
    // Told before the change, as the answer needs the old name. The object too must be found
    // first, because a thing without a value is found by the name that is noted.
    const std::string before = Tell(number);
    AnyHandle object = Find(thing, design);
    if (IsTaken(*thing.sort, name) || !SetName(object, name))
        return "";
    thing.name = object.GetName();
    return "calls " + before + ' ' + thing.name + "; ";
}

// Each of one sort takes the name of the next one.
std::string OwnThings::PassNamesOn(int first, Design& design, Chance& chance)
{
    // With A, B and C on things 1 to 3 and 1 as the first, thing 1 gets a fresh name, 2 takes A, 3
    // takes B and 1 finally takes C. The fresh name frees A, so no two need the same name at once.
    // If there is no other of the sort, the fresh name stays.
    const std::string freed = ShortName(m_all.at(first));
    std::string text = NameAnew(first, chance.NewText("N"), design);
    int last = first;
    std::string next = freed;
    for (auto& [number, thing] : m_all)
        if (number != first && thing.sort == m_all.at(first).sort) {
            // Kept before NameAnew writes over it, for the next one in the row.
            const std::string name = ShortName(thing);
            text += NameAnew(number, next, design);
            next = name;
            last = number;
        }
    return last == first ? text : text + NameAnew(first, next, design);
}

std::string OwnThings::MoveAway(int number, Design& design, Chance& chance)
{
    OwnThing& thing = m_all.at(number);
    const int owner = AnyOwner(*thing.sort, number, chance);
    // This also covers a thing that stands alone and would stay so. Below, no new owner therefore
    // means that there is an old one to take it out of.
    if (owner == thing.owner)
        return "";
    AnyHandle object = Find(thing, design);
    const std::string before = Tell(number);
    if (owner) {
        AnyHandle place = Find(m_all.at(owner), design);
        MoveTo(place, object);
    } else {
        AnyHandle place = Find(m_all.at(thing.owner), design);
        TakeOut(place, object);
    }
    thing.owner = owner;
    return "moves " + before + " to " + (owner ? Tell(owner) : "nothing") + "; ";
}

// With its attributes. A new one may take its name.
std::string OwnThings::Delete(int number, Design& design, Chance& chance)
{
    std::string text = "deletes " + Tell(number) + "; ";
    // Must come before the entry is taken from the list, as the search needs its value or name.
    AnyHandle object = Find(m_all.at(number), design);
    DeleteWithAttributes(object);
    const OwnThing deleted = m_all.extract(number).mapped();
    Forget(number);
    // The successor gets a new number and value but the short name and the owner of the old one.
    // That owner is older than what was deleted, so it is still in the list.
    return chance.Below(2) ? text : text + Make(*deleted.sort, ShortName(deleted), deleted.owner, design, chance);
}

void OwnThings::Forget(int owner)
{
    // Collected first and erased afterwards, since erasing within the loop would invalidate its
    // iterator. Each erased part is then forgotten as an owner in turn.
    std::vector<int> gone;
    for (auto& [number, thing] : m_all)
        if (thing.owner == owner) {
            // What isn't a part lives on alone. A number left here would make Tell and Find look
            // for an entry that is gone.
            thing.owner = 0;
            if (thing.sort->isPart)
                gone.push_back(number);
        }
    for (const int number : gone) {
        m_all.erase(number);
        Forget(number);
    }
}

bool OwnThings::IsTaken(const OwnSort& sort, const std::string& name) const
{
    // Sorts with a value may share names, because Find goes by the value.
    return !sort.value && std::ranges::any_of(m_all, [&](const auto& each) {
        return each.second.sort == &sort && each.second.name == name;
    });
}

std::string OwnThings::Tell(int number) const
{
    const OwnThing& thing = m_all.at(number);
    return thing.sort->type.name + (" '" + thing.name + "' ") + thing.value +
           (thing.owner ? " in " + Tell(thing.owner) : "");
}
