#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "core/notes.h"
#include "schema/board/BeoMountingHole.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPadInstance.h"
#include "schema/board/BeoPadStack.h"
#include "schema/board/BeoPin.h"

using namespace qor_ns::SDBAIF;

namespace sdb {

void DeletePadsWithoutLayer(const SDB_Database& design)
{
    const auto isMarked = [](const DVQ_BeoPadInstance& pad) { return Note::Read<bool>(pad, Note::IsToBeDeleted); };
    for (DVQ_BeoPadInstance& pad : AllWhere<DVQ_BeoPadInstance>(design, isMarked))
        pad.Delete();
}

// The next session will call the hole by what the client has sent, wherever a user has moved it.
static bool IsMovedByUser(const DVQ_BeoMountingHole& hole)
{
    return hole.IsModified(&SchemaIds::DBUID_BeoMountingHole_Position) ||
           hole.IsModified(&SchemaIds::DBUID_BeoPadStack_BeoMountingHole) ||
           hole.IsModified(&SchemaIds::DBUID_BeoNet_BeoMountingHole);
}

void NameMountingHoles(const SDB_Database& design)
{
    for (DVQ_BeoMountingHole hole; hole.GetNext(&design);) {
        if (!hole.GetName().empty() && IsMovedByUser(hole))
            continue;
        DVQ_BeoPadStack padStack;
        DVQ_BeoNet net;
        hole.GetBeoPadStack(&padStack);
        hole.GetBeoNet(&net);
        const DVQ_Point position = hole.GetPosition();
        hole.SetName(qor_ns::FormattedString("%s@%d:%d:%s", NameForClients(padStack).c_str(), position.x, position.y,
                                             NameForClients(net).c_str()));
    }
}

// Whether the pin had a component that is gone, or out of which the host or a document has taken it.
bool HasLostComponent(const DVQ_BeoPin& pin)
{
    int formerOwner = 0;
    pin.GetHandle()->GetProp(&ClientOwnerID(), formerOwner, 1);
    return formerOwner;
}

bool IsStray(const DVQ_BeoPin& pin)
{
    const DBUID* const relation = &SchemaIds::DBUID_BeoComponent_BeoPin;
    if (DVQ_BeoComponent component; pin.GetBeoComponent(&component) || pin.IsModified(relation))
        return false;
    // A file also tells of the pins that a user has taken out of their component.
    return (HasLostComponent(pin) || !pin.IsInherited(relation)) && IsKnownToClients(*pin.GetHandle());
}

static bool IsComponentDeletedByHost(const SDB_Database& design, const DVQ_BeoPin& pin)
{
    std::int64_t component = -1; // stays so if it had no UID, as in an importer's file: no client takes that away
    pin.GetHandle()->GetProp(&ClientOwnerID(), component);
    return HasLostComponent(pin) && (component < 0 || design.IsDeletedByHost(DVQ_BeoComponent::Facts.id, component));
}

void DeletePinsWithoutComponent(const SDB_Database& design)
{
    // The pads of such a pin go, too: they would stay on the layers as copper and clearances that belong to nothing.
    for (DVQ_BeoPin& pin : AllWhere<DVQ_BeoPin>(design, IsStray)) {
        for (DVQ_BeoPadInstance pad; pin.GetNextBeoPadInstance(&pad);)
            pad.Delete();
        // What users have decided on the pin goes with a component that they have deleted, and else waits for it.
        const Authorship author(IsComponentDeletedByHost(design, pin) ? Author::Nobody : Author::Library);
        DeleteWithAttributes(pin);
    }
}

void GivePinsTheirSentNames(const SDB_Database& design)
{
    for (DVQ_BeoPin pin; pin.GetNext(&design);)
        pin.TakeSentName();
}

static bool HasCopperOnOneLayer(const DVQ_BeoPin& pin)
{
    int only = 0;
    for (DVQ_BeoPadInstance pad; pin.GetNextBeoPadInstance(&pad);) {
        const int layer = pad.GetLayer();
        if (layer <= 0 || pad.GetDFFType() != EDFFType::None)
            continue;
        if (only && layer != only)
            return false;
        only = layer;
    }
    return only != 0;
}

void MarkSurfaceMountedPins(const SDB_Database& design)
{
    for (DVQ_BeoPin pin; pin.GetNext(&design);)
        if (HasCopperOnOneLayer(pin))
            pin.SetSmdPin(true);
}

} // namespace sdb
