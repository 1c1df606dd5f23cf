/*
 * Carries out on a design what users decide about the things of a board, and can undo a given
 * value. Find turns the number of a thing into a handle by way of the UID that the board has for
 * it, and the rest works on such handles. Decide first makes what the decision needs of the host's
 * own, even if the thing itself isn't there, and only then changes the thing. Its answer is false
 * if the thing or a needed target is missing, or if a new name or a move has had no effect.
 */
#include "tests/core/whole/decision.h"

#include "schema/analysis/ElecNet.h"
#include "schema/board/BeoComponent.h"
#include "schema/common/children.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/CompModel.h"
#include "schema/models/CompPinModelDeviceSelector.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/whole/places.h"

#include <memory>

using namespace client;
using namespace sdb;

// A number that the board doesn't know and a UID that the design doesn't have both give null. The
// sort of the thing determines which type of handle is made.
std::unique_ptr<Handle> Find(int number, const RandomBoard& board, const Design& design)
{
    if (!board.things.contains(number))
        return nullptr;
    std::unique_ptr<Handle> object(board.things.at(number).sort->type.makeHandle());
    return object->FindByUID(board.Uid(number).id, &design) ? std::move(object) : nullptr;
}

namespace {

// The host's own of the name; made if need be.
template <class T> T Own(const std::string& name, const Design& design)
{
    T own;
    // Looked up before it is made, so that several decisions with the same text share one object.
    if (!own.GetByName(&design, name.c_str())) {
        own.Create(&design);
        own.SetName(name.c_str());
    }
    return own;
}

// Of a decision that waits, the object isn't there.
void PutIntoOwn(const Decision& decision, Handle* object, const Design& design)
{
    // In each branch the host's own is fetched before the object is checked, so it comes into
    // being even for a decision that waits. Decide calls this only if IsAboutOwn, so the last
    // branch is that of Group.
    if (decision.kind == Decision::Selection) {
        auto selector = Own<DVQ_CompPinModelDeviceSelector>(decision.text, design);
        if (object)
            selector.IncludeBeoComponent(static_cast<DVQ_BeoComponent&>(*object));
    } else if (decision.kind == Decision::Model) {
        auto model = Own<DVQ_CompModel>(decision.text, design);
        if (object)
            MoveTo(model, *object);
    } else {
        auto group = Own<DVQ_GoHazardRule>(decision.text, design);
        if (object)
            MoveTo(group, *object);
    }
}

// The end of a load has made an electrical net for each signal.
void Couple(const std::string& one, const std::string& other, const Design& design)
{
    DVQ_ElecNet net, coupled;
    EXPECT_TRUE(net.GetByName(&design, one.c_str()) && coupled.GetByName(&design, other.c_str()));
    net.IncludeCoupledNet(coupled);
}

} // namespace

std::string Decision::Tell(const RandomBoard& board) const
{
    // The kind is the index, so the order has to be that of Decision::Kind: Coupling is 9 and
    // gives "coupling". A new kind needs its word at the same place.
    const char* const kinds[] = {"value",  "lock",     "name",     "own",  "model", "selector", "group",
                                 "put in", "take out", "coupling", "move", "net",   "deletion"};
    return std::string(kinds[kind]) + ' ' + (own ? own->Tell() : text) + " on " + board.Tell(thing) +
           (target ? " to " + board.Tell(target) : "") + "; ";
}

bool Decide(const Decision& decision, const RandomBoard& board, Design& design)
{
    // A decision that waits has its board in "then". Both handles stay null for it, so it ends
    // with false below, after the host's own has been made.
    const std::unique_ptr<Handle> object = decision.then ? nullptr : Find(decision.thing, board, design);
    const std::unique_ptr<Handle> target = decision.then ? nullptr : Find(decision.target, board, design);
    if (decision.IsAboutOwn())
        PutIntoOwn(decision, object.get(), design);
    // Without its owner, an own thing is made only if it is left over or if its sort has no owners
    // at all. It then lies in nothing, and the answer is still false.
    if (decision.kind == Decision::Own && (object || decision.isLeftOver || decision.own->sort->owners.empty())) {
        AnyHandle made = Make(*decision.own, design);
        if (object)
            MoveTo(*object, made);
    }
    if (!object)
        return false;

    const TypeFacts& type = object->GetFacts();
    const SYS_String text = decision.text;
    switch (decision.kind) {
    case Decision::Value:
    case Decision::Lock: {
        const PropertyFacts& value = *type.Property(board.things.at(decision.thing).sort->value);
        object->SetValue(value, text);
        // A lock sets its value first, so it holds the text of the decision and not what was there
        // before.
        if (decision.kind == Decision::Lock)
            object->SetLocked(1, value.id);
        return true;
    }
    case Decision::NewName: {
        const SYS_String former = object->GetName();
        object->SetValue(*type.Property("Name"), text);
        // Compared with the name before, so a name that SetValue leaves as it was gives false.
        return object->GetName() != former;
    }
    case Decision::TakeOut:
        return target && TakeOut(*target, *object);
    case Decision::PutIn:
    case Decision::Move:
    case Decision::Net:
        return target && MoveTo(*target, *object);
    case Decision::Coupling:
        Couple(board.things.at(decision.thing).name, board.things.at(decision.target).name, design);
        return true;
    case Decision::Deletion:
        DeleteWithAttributes(*object);
        return true;
    // Own, Model, Selection and Group have done their work above. They get here only if the object
    // was found.
    default:
        return true;
    }
}

// Needs the thing on the board and its object in the design.
void TakeBack(const Decision& decision, const RandomBoard& board, Design& design)
{
    const Thing& thing = board.things.at(decision.thing);
    const PropertyFacts& value = *thing.sort->type.Property(thing.sort->value);
    const std::unique_ptr<Handle> object = Find(decision.thing, board, design);
    object->SetValue(value, SYS_String(value.code < 0 ? "" : thing.value));
    // Comes after SetValue, since setting a value through a handle can mark the property as
    // modified.
    object->SetModified(0, value.id);
}
