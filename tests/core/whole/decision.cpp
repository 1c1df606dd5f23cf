#include "tests/core/whole/decision.h"

#include "schema/board/BeoComponent.h"
#include "schema/common/children.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/CompModel.h"

#include <memory>

using namespace client;
using namespace sdb;

namespace {

std::unique_ptr<Handle> Find(int number, const RandomBoard& board, const Design& design)
{
    if (!board.things.contains(number))
        return nullptr;
    std::unique_ptr<Handle> object(board.things.at(number).sort->type.makeHandle());
    return object->FindByUID(board.Uid(number).id, &design) ? std::move(object) : nullptr;
}

void AddNote(Handle& object, const SYS_String& text, const Design& design)
{
    DVQ_GoAttribute note;
    note.Create(&design);
    note.SetName("Note " + text);
    note.SetValue(text);
    object.GetHandle()->Include(&RelationOf(object, "GoAttribute"), note.GetHandle());
}

void MoveTo(Handle& parent, Handle& child)
{
    const auto holds = [&](const ChildFacts& relation) {
        return std::ranges::find(relation.types, &child.GetFacts()) != relation.types.end();
    };
    const ChildFacts& relation = *std::ranges::find_if(parent.GetFacts().children, holds);
    if (relation.include)
        relation.include(parent, child);
    else
        parent.GetHandle()->Include(relation.id, child.GetHandle());
}

} // namespace

bool Decide(const Decision& decision, const RandomBoard& board, Design& design)
{
    const std::unique_ptr<Handle> object = Find(decision.thing, board, design);
    const SYS_String text = decision.text;
    DVQ_CompModel model;
    if (decision.kind == Decision::Model) {
        model.Create(&design);
        model.SetName("Model " + text);
    }
    if (!object)
        return false;

    const TypeFacts& type = object->GetFacts();
    switch (decision.kind) {
    case Decision::Value:
    case Decision::Lock: {
        const PropertyFacts& value = *type.Property(board.things.at(decision.thing).sort->value);
        object->SetValue(value, text);
        if (decision.kind == Decision::Lock)
            object->SetLocked(1, value.id);
        return true;
    }
    case Decision::NewName:
        return object->SetValue(*type.Property("Name"), text);
    case Decision::Note:
        AddNote(*object, text, design);
        return true;
    case Decision::Model:
        model.IncludeBeoComponent(static_cast<DVQ_BeoComponent&>(*object));
        return true;
    case Decision::Move:
        if (const std::unique_ptr<Handle> target = Find(decision.target, board, design))
            MoveTo(*target, *object);
        return true;
    case Decision::Deletion:
        DeleteWithAttributes(*object);
    }
    return true;
}

void TakeBack(const Decision& decision, const RandomBoard& board, Design& design)
{
    const Thing& thing = board.things.at(decision.thing);
    const PropertyFacts& value = *thing.sort->type.Property(thing.sort->value);
    const std::unique_ptr<Handle> object = Find(decision.thing, board, design);
    object->SetValue(value, SYS_String(value.code < 0 ? "" : thing.value));
    object->SetModified(0, value.id);
}
