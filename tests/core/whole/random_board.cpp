/*
 * Describes a board as numbered things and passes them on to a design. A thing names its owner and
 * its place by their numbers, and 0 stands for none. Path and Tell follow these numbers to
 * describe a thing, while Send turns it into the calls of one update or, for what comes from a
 * tool, has MakeAsTool create the object directly.
 */
#include "tests/core/whole/random_board.h"

#include "core/default_stackup.h"
#include "platform/database/author.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoDiffPair.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVariant.h"
#include "schema/board/BeoVia.h"
#include "schema/constraints/CsoConstraint.h"
#include "schema/constraints/CsoConstraintClass.h"
#include "schema/constraints/CsoElecNet.h"
#include "schema/general/GoAttribute.h"
#include "schema/schematic/FeoSheet.h"
#include "schema/schematic/FeoSymbolInstance.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardRule.h"

using namespace client;

const Sort Layer{DVQ_BeoLayer::Facts, Sender::Layout, "Description"};
// Sorts may point to others that are defined further down, or to themselves as Rule does, because
// only the addresses are taken here.
const Sort Net{DVQ_BeoNet::Facts, Sender::Layout, "NetClassName", {}, {&Pair}, {}, true, true};
const Sort Component{DVQ_BeoComponent::Facts, Sender::Layout, "PartCpn", {}, {&Variant}, {}, true, true};
const Sort Pin{DVQ_BeoPin::Facts, Sender::Layout, "PadStackName", {&Component}, {&Net}};
const Sort Via{DVQ_BeoVia::Facts, Sender::Layout, "PadStackName", {}, {&Net}, {}, false};
const Sort Variant{DVQ_BeoVariant::Facts, Sender::Layout};
const Sort Pair{DVQ_BeoDiffPair::Facts, Sender::Layout};
const Sort Attribute{DVQ_GoAttribute::Facts, Sender::Layout, "Value", {&Component, &Net, &Pin, &Via}, {}, {"Value"}};
const Sort Rule{DVQ_GoHazardRule::Facts, Sender::Verification, "Author", {}, {&Rule}, {"Spacing"}};
const Sort Finding{DVQ_GoHazardData::Facts, Sender::Verification, "Notes", {}, {&Rule}, {"Too close"}};
const Sort ConstraintClass{DVQ_CsoConstraintClass::Facts, Sender::Constraints};
const Sort Constraint{DVQ_CsoConstraint::Facts, Sender::Constraints, "Value", {&ConstraintClass}, {},
                      {"Width", "Length"}};
const Sort Signal{DVQ_CsoElecNet::Facts, Sender::Constraints};
const Sort Sheet{DVQ_FeoSheet::Facts, Sender::Schematic, "DesignName"};
const Sort Symbol{DVQ_FeoSymbolInstance::Facts, Sender::Schematic, nullptr, {&Sheet}, {}, {"I1", "I2"}};

const std::vector<const Sort*> AllSorts = {&Layer,           &Net,        &Component, &Pin,   &Via,
                                           &Variant,         &Pair,       &Attribute, &Rule,  &Finding,
                                           &ConstraintClass, &Constraint, &Signal,    &Sheet, &Symbol};

int RandomBoard::WithUID(const Sort& sort, std::int64_t uid) const
{
    for (const auto& [number, thing] : things)
        if (thing.sort == &sort && thing.uid == uid)
            return number;
    // No thing has the number 0, so callers can test the answer like a flag.
    return 0;
}

// The owner is part of the question: two things of one name in different owners aren't counted
// together, and 0 asks for those that stand alone.
std::vector<int> RandomBoard::Called(const Sort& sort, const std::string& name, int owner) const
{
    std::vector<int> called;
    for (const auto& [number, thing] : things)
        if (thing.sort == &sort && thing.name == name && thing.owner == owner)
            called.push_back(number);
    return called;
}

std::string RandomBoard::Path(int number) const
{
    const Thing& thing = things.at(number);
    // The line break sets a nameless thing apart from one that is really called by that number.
    const std::string name = thing.name.empty() ? "\n" + std::to_string(thing.uid) : thing.name;
    if (thing.sort == &Layer)
        return sdb::DefaultStackupName + ('.' + name);
    if (!thing.owner)
        return name;
    // Pin "3" of component "U1" gives "U1.3". Other owned things put their own name first:
    // attribute "Value" of that pin gives "Value", the key of the pin's type and "U1.3", each on a
    // line of its own.
    if (thing.sort == &Pin)
        return Path(thing.owner) + '.' + name;
    return name + '\n' + things.at(thing.owner).sort->type.id->key + '\n' + Path(thing.owner);
}

bool RandomBoard::IsPlaced(int number) const
{
    // One unplaced owner anywhere up the chain is enough to make the thing unplaced. The chain
    // ends at 0, which counts as placed.
    return !number || (!things.at(number).isUnplaced && IsPlaced(things.at(number).owner));
}

std::string RandomBoard::Tell(int number) const
{
    // The number may belong to something that is no longer among the things, and a description
    // should still be possible then.
    if (!things.contains(number))
        return "nothing";
    const Thing& thing = things.at(number);
    return thing.sort->type.name + (" " + thing.name) + "#" + std::to_string(thing.uid) +
           (thing.owner ? " of " + Tell(thing.owner) : "") + (thing.place ? " at " + Tell(thing.place) : "");
}

void RandomBoard::Send(int number, Design& to) const
{
    const Thing& thing = things.at(number);
    if (IsFromTool(number))
        return MakeAsTool(thing, to);
    Update update{Uid(number)};
    const auto text = [&](const char* property, const std::string& value) {
        // A sort without a value passes null, which gives -1 and so no call, as does any negative
        // code. The text is copied into the call, which runs only when the design receives the
        // update.
        if (const std::int16_t code = property ? thing.sort->type.Property(property)->code : -1; code >= 0)
            update.calls.push_back([=](auto& in) { return in.OnSetAttributeString(code, value.c_str()); });
    };
    text("Name", thing.name);
    text(thing.sort->value, thing.value);
    // The owner goes before the place, and both are named by UID, not by the number used here.
    for (const int parent : {thing.owner, thing.place})
        if (parent)
            update.calls.push_back(Parent(Uid(parent)));
    if (thing.sort == &Layer)
        for (const char* place : {"LayerNumber", "LayerElectrical"})
            update.calls.push_back(Long(thing.sort->type.CodeOf(place), number));
    if (thing.sort == &Component)
        update.calls.push_back(
            Calling(&DVQ_InputInterface::OnSetAttributeBool, thing.sort->type.CodeOf("Placed"), !thing.isUnplaced));
    to.Receive(update);
}

void RandomBoard::MakeAsTool(const Thing& thing, const Design& in) const
{
    // Lives to the end of the function, so that creating, naming and including all count as the
    // client's work and not as the user's.
    const qor_ns::SDBAIF::Authorship tool(qor_ns::SDBAIF::Author::Client);
    DVQ_GoHazardData finding;
    // A finding that is already there is left as it is, so sending it twice makes no second one.
    if (finding.GetByUID(thing.uid, &in))
        return;
    finding.Create(&in);
    finding.SetName(thing.name);
    finding.SetUID(thing.uid);
    // Without a place the rule isn't even looked up, and if the design lacks the rule, the finding
    // stays on its own.
    if (DVQ_GoHazardRule rule; thing.place && rule.GetByUID(Uid(thing.place).id, &in))
        rule.IncludeGoHazardData(finding);
}
