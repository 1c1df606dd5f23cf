/*
 * Ties from-tos and pins to nets and reads net types from attributes. From-tos at unplaced pins
 * are deleted first, so that only the remaining ones look for a net at their ends. Pins that still
 * have no net are gathered in one net of their own, which the search for a from-to's net passes
 * over.
 */
#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "core/notes.h"
#include "platform/core/number.h"
#include "schema/board/BeoFromTo.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVia.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoProduct.h"

using qor_ns::NumberIn;

namespace sdb {

namespace {

constexpr const char* UnconnectedPins = "Unconnected pins";

// One such pin is enough. The pin's component is asked, so this must run before unplaced
// components are deleted.
bool EndsAtUnplacedPin(const DVQ_BeoFromTo& fromTo)
{
    for (DVQ_BeoPin pin; fromTo.GetNextBeoPin(&pin);)
        if (DVQ_BeoComponent component; pin.GetBeoComponent(&component) ? !IsOnBoard(component) : IsStray(pin))
            return true;
    return false;
}

// The net that gathers what is unconnected tells nothing of a from-to that ends there.
template <class T> bool IsConnected(const T& end, DVQ_BeoNet* net)
{
    // The net may be filled in even if the answer is no, so callers use it only after a yes.
    return end.GetBeoNet(net) && NameForClients(*net) != UnconnectedPins;
}

bool FindNetOfEnds(const DVQ_BeoFromTo& fromTo, DVQ_BeoNet* net)
{
    for (DVQ_BeoPin pin; fromTo.GetNextBeoPin(&pin);)
        if (IsConnected(pin, net))
            return true;
    // Vias count only if no pin has told a net, and then just the first one is asked.
    DVQ_BeoVia first;
    return fromTo.GetNextBeoVia(&first) && IsConnected(first, net);
}

void SetTypeFromAttributes(DVQ_BeoNet& net)
{
    DVQ_GoAttribute attribute;
    // Each look-up reuses the same attribute, so a value must be read before the next one.
    const auto has = [&](const char* name) { return net.GetGoAttributeByName(&attribute, name); };
    if (has("PowerGround") && attribute.GetValue() == "1")
        net.SetReportedType(ENetType::Ground);
    if (has("Voltage"))
        net.SetVoltage(NumberIn<double>(attribute.GetValue()));
    // A value of 25000000 is set as 25.
    if (has("Zephlorin.Frequency"))
        net.SetFrequency(NumberIn<double>(attribute.GetValue()) / 1e6);
    if (!has("Zephlorin.Signal Type"))
        return;
    // This comes after the ground check, so a clock or power supply overrides it. Other signal
    // types leave it.
    if (attribute.GetValue() == "Clock")
        net.SetReportedType(ENetType::Clock);
    else if (attribute.GetValue() == "Power Supply")
        net.SetReportedType(ENetType::Power);
}

} // namespace

void DeleteFromTosOfUnplacedPins(const SDB_Database& design)
{
    for (DVQ_BeoFromTo& fromTo : AllWhere<DVQ_BeoFromTo>(design, EndsAtUnplacedPin))
        fromTo.Delete();
}

void PutFromTosIntoNets(const SDB_Database& design)
{
    for (DVQ_BeoFromTo fromTo; fromTo.GetNext(&design);)
        if (DVQ_BeoNet net; !fromTo.GetBeoNet(&net) && FindNetOfEnds(fromTo, &net))
            net.IncludeBeoFromTo(fromTo);
}

void GatherUnconnectedPins(const SDB_Database& design)
{
    const ObjectsByName<DVQ_BeoNet> nets(design);
    DVQ_BeoNet gathering = nets.Find(UnconnectedPins);
    for (DVQ_BeoPin pin; pin.GetNext(&design);) {
        // A pin whose net membership has been modified stays without a net.
        if (DVQ_BeoNet net; pin.GetBeoNet(&net) || pin.IsModified(&SchemaIds::DBUID_BeoNet_BeoPin))
            continue;
        if (!gathering.IsValid()) {
            gathering = nets.FindOrMake(UnconnectedPins);
            // Only a net made here gets the note, so one that was found under this name isn't
            // deleted below for being empty.
            Note::Write(gathering, Note::MadeByLoad, true);
        }
        if (!gathering.IsValid())
            return;
        gathering.IncludeBeoPin(pin);
    }
    if (Note::Read<bool>(gathering, Note::MadeByLoad) && !gathering.GetBeoPinCount() && !gathering.IsModified())
        gathering.Delete();
}

void SetNetTypesFromAttributes(const SDB_Database& design)
{
    DVQ_GoProduct product;
    if (!product.GetFirst(&design) || product.GetProductName() != EGeProductName::ProductName7)
        return;
    for (DVQ_BeoNet net; net.GetNext(&design);)
        SetTypeFromAttributes(net);
}

} // namespace sdb
