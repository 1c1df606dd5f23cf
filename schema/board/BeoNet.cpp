/*
 * Keeps a net's pin counts, one for each pin type, in step as pins change nets, and fills in what
 * follows from the values and relations a client sends. Moves of pins go through OnBeoPinMoved,
 * which reads and writes the counts by type. The loader lets the own loader or Relate store the
 * data first, then derives the reported type, the unconnected flag and the class name, or lets
 * tielegs and traces join the net.
 */
#include "schema/board/BeoNet.h"

#include "platform/database/author.h"
#include "schema/analysis/ElecNet.h"
#include "schema/board/BeoNetClass.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoTieleg.h"
#include "schema/board/BeoTrace.h"

using namespace qor_ns;
using sdb::iDBObject;

namespace {

// Null for a number that is no pin type.
const SDBAIF::DBUID* CountOf(EPinType type)
{
    // The type's number is the index, so the order here has to follow the values of EPinType.
    static constexpr const SDBAIF::DBUID* counts[] = {
        &SchemaIds::DBUID_BeoNet_UnknownPinsCount,   &SchemaIds::DBUID_BeoNet_DriverPinsCount,
        &SchemaIds::DBUID_BeoNet_BiDirPinsCount,     &SchemaIds::DBUID_BeoNet_ReceiverPinsCount,
        &SchemaIds::DBUID_BeoNet_ConnectorPinsCount, &SchemaIds::DBUID_BeoNet_SeriesPinsCount,
        &SchemaIds::DBUID_BeoNet_PowerPinsCount,     &SchemaIds::DBUID_BeoNet_VirtualPinsCount,
        &SchemaIds::DBUID_BeoNet_GuidePinsCount,
    };
    // A negative number turns into a huge unsigned one, so this single comparison rejects both
    // ends of the range.
    return std::size_t(type) < std::size(counts) ? counts[int(type)] : nullptr;
}

} // namespace

int DVQ_BeoNet::GetPinsCountByType(EPinType type) const
{
    const DBUID* const property = CountOf(type);
    return property ? Read(*property, 0) : 0;
}

void DVQ_BeoNet::SetPinsCountByType(EPinType type, int count)
{
    if (const DBUID* property = CountOf(type)) {
        // Holds just for this block, so the notification below goes out under the caller's
        // authorship again.
        const SDBAIF::Authorship nobody(SDBAIF::Author::Nobody); // a user has modified the pin, not its net
        Write(*property, count);
    }
    if (type != EPinType::Connector)
        return;
    // Nothing is stored in the electrical net here; it is told that its connector count has
    // changed.
    if (DVQ_ElecNet electrical; GetElecNet(&electrical))
        electrical.Notify(&SchemaIds::DBUID_ElecNet_ConnectorPinsCount, SDBAIF::PropertyChanged);
}

// Either net may be null, as for a pin that joins its first net or leaves its last. If a driver
// pin moves from a net with 3 drivers to one with 1, both end with 2. The pin's present type is
// used for both nets, so its type must not change between the two counts.
void DVQ_BeoNet::OnBeoPinMoved(iDBObject* pin, iDBObject* from, iDBObject* to)
{
    DVQ_BeoPin moved;
    moved.SetHandle(pin);
    const EPinType type = moved.GetPinType();
    const auto count = [type](iDBObject* object, int change) {
        DVQ_BeoNet net;
        net.SetHandle(object);
        net.SetPinsCountByType(type, net.GetPinsCountByType(type) + change);
    };
    if (from)
        count(from, -1);
    if (to)
        count(to, +1);
}

// An invalid net stands for no net: including a pin in it takes the pin out of the net it has, and
// does nothing if it has none.
void DVQ_BeoNet::IncludeBeoPin(DVQ_BeoPin& pin)
{
    if (IsValid())
        SDB_BeoNet::IncludeBeoPin(pin);
    else if (DVQ_BeoNet previous; pin.GetBeoNet(&previous))
        previous.ExcludeBeoPin(pin);
}

int DVQ_BeoNet::DVQLoader::OnSetAttributeLong(std::int16_t code, std::int32_t value)
{
    const int answer = OwnLoader::OnSetAttributeLong(code, value);
    if (!IsCodeOf(code, SchemaIds::DBUID_BeoNet_ZephlorinNetType))
        return answer;
    // Other values leave the reported type untouched.
    if (EBeeZephlorinNetType(value) == EBeeZephlorinNetType::ZephlorinNetTypeGroundRef)
        Current().SetReportedType(ENetType::Ground);
    if (EBeeZephlorinNetType(value) == EBeeZephlorinNetType::ZephlorinNetTypePowerRef)
        Current().SetReportedType(ENetType::Power);
    return answer;
}

int DVQ_BeoNet::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    if (!IsCodeOf(code, SchemaIds::DBUID_BeoNet_Name))
        return answer;
    // In these, the layout tools gather the pins that are connected to nothing.
    if (const SYS_String name = Current().GetName(); name == "(Net0)" || name == "~Unused_Pins~")
        Current().SetUnconnected(1);
    return answer;
}

int DVQ_BeoNet::DVQLoader::OnAddChildRelation(DVQ_UID child)
{
    // The relation has to stand before a leg or trace joins, and after a refusal neither does.
    if (Relate(child, Role::Child, Then::Nothing) == Refused)
        return Refused;
    if (DVQ_BeoTieleg leg; Find(child, &leg))
        leg.JoinNet(Current());
    if (DVQ_BeoTrace trace; Find(child, &trace))
        trace.JoinNet(Current());
    return Accepted;
}

int DVQ_BeoNet::DVQLoader::OnAddParentRelation(DVQ_UID parent)
{
    const int answer = OwnLoader::OnAddParentRelation(parent);
    // The relation can also arrive from the class's side, where its loader copies the name in the
    // same way.
    if (DVQ_BeoNetClass netClass; Find(parent, &netClass))
        Current().SetNetClassName(netClass.GetName());
    return answer;
}
