/*
 * Makes and finds the objects that a user has added to a design, each described by an OwnThing.
 * Make creates and names the object, gives it its value and then moves it into its owner, which
 * must already be in the design. Find goes by the value where the sort has one, and by the name
 * otherwise, so a thing is found again even after its name has changed.
 */
#include "tests/core/whole/own_thing.h"

#include "platform/database/uid.h"
#include "schema/board/BeoNetClass.h"
#include "schema/models/PkgModel.h"
#include "schema/models/PkgPinModel.h"
#include "tests/core/whole/places.h"

using namespace client;
using namespace sdb;

const Sort Package{DVQ_PkgModel::Facts, Sender::Nobody, "PkgThickness"};
const Sort PackagePin{DVQ_PkgPinModel::Facts, Sender::Nobody, "C", {&Package}};
const Sort NetClass{DVQ_BeoNetClass::Facts, Sender::Nobody};

// Only addresses are stored, so it doesn't matter whether the sorts defined in another file are
// initialized yet.
const std::vector<const Sort*> OwnSorts = {&Package, &PackagePin, &NetClass, &Rule, &Attribute, &Pin, &Layer};

static Value ValueFor(const PropertyFacts& property, const std::string& text)
{
    // For a number the first character is dropped: "o17" gives 17. Digits must follow it, or stoi
    // throws.
    return property.kind == Kind::Text ? Value(SYS_String(text)) : Value(double(std::stoi(text.substr(1))));
}

std::string OwnThing::Tell() const
{
    return sort->type.name + (" '" + name + "' ") + value + (owner ? " in " + owner->Tell() : "");
}

AnyHandle Find(const OwnThing& own, const Design& design)
{
    const PropertyFacts& told = *own.sort->type.Property(own.sort->value ? own.sort->value : "Name");
    const Value value = ValueFor(told, own.sort->value ? own.value : own.name);
    AnyHandle object(own.sort->type, nullptr);
    // Objects that a client has numbered are passed over even if the value matches. At the end of
    // the list the handle is left empty.
    while (object.GetNext(&design) &&
           (qor_ns::SDBAIF::IsNumberedByClient(*object.GetHandle()) || object.GetValue(told) != value)) {
    }
    return object;
}

AnyHandle Make(const OwnThing& own, const Design& design)
{
    AnyHandle made(own.sort->type, nullptr);
    made.Create(&design);
    // While it belongs to nothing, no other name stands in front.
    made.SetValue(*own.sort->type.Property("Name"), SYS_String(own.name));
    if (const PropertyFacts* const value = own.sort->value ? own.sort->type.Property(own.sort->value) : nullptr)
        made.SetValue(*value, ValueFor(*value, own.value));
    if (own.owner) {
        AnyHandle owner = Find(*own.owner, design);
        MoveTo(owner, made);
    }
    return made;
}
