/*
 * Derives from a component's received data its placement outline, one geometry group for each
 * layer name among its cell's outlines, its layer, its reported type and updates to its pins'
 * names. The loader passes on each added outline, which leads to a rebuild or is noted by the
 * exchange database, and it settles type and layer when the object's update ends. The rebuild runs
 * under library authorship and spares groups that carry a user's changes, so authorship and notes
 * have to stay correct for later rebuilds.
 */
#include "schema/board/BeoComponent.h"

#include "core/exchange_database.h"
#include "core/notes.h"
#include "platform/database/known_name.h"
#include "schema/board/BeoCell.h"
#include "schema/board/BeoCellPlacementOutline.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoPlacementOutline.h"
#include "schema/common/children.h"
#include "schema/models/CompGeometryGroup.h"
#include "schema/models/CompPlacementOutline.h"

#include <map>
#include <numbers>

using namespace qor_ns;
namespace Note = sdb::Note;

namespace {

using Convertor = SCL::cSharedPtr<SDBAIF::iGeomConvertor>;
using Shape = SCL::cSharedPtr<SDBAIF::iGeomIter>;

// Angles count ten-thousandths of a degree, so 360 degrees are 360 * 10000.
constexpr std::int32_t FullTurn = 3'600'000;

bool IsVirtualPin(const DVQ_BeoComponent& component)
{
    DVQ_BeoPin pin;
    return component.GetBeoPinCount() == 1 && component.GetNextBeoPin(&pin) &&
           pin.GetPinChainedType() == EBeePinChainedType::PinChainedTypeVirtualPin;
}

// The placement outlines arrive in the coordinates of the board. While none has a shape, the old outline stays.
void GatherOutline(DVQ_BeoComponent& component, SDBAIF::iGeomLayer* layer, SDB_Database& database)
{
    Convertor shapes;
    SDBAIF::GetGeomEngine()->CreateConvertor(shapes.Receive());
    for (DVQ_BeoPlacementOutline sent; component.GetNextBeoPlacementOutline(&sent);)
        if (Shape shape; sent.GetGeometry(shape.Receive()))
            shapes->AddGeometry(shape.get());
    if (shapes->IsEmpty())
        return;

    // An existing outline object is kept and gets the new shape; one is created only for a
    // component that has none.
    DVQ_CompPlacementOutline outline;
    if (!component.GetCompPlacementOutline(&outline)) {
        outline.Create(&database);
        IncludeOrDelete(component, SchemaIds::DBUID_BeoComponent_CompPlacementOutline, outline);
    }
    outline.SetGeometry(shapes.get(), layer, nullptr);
}

// The outlines of the cell at the component's place, by the names of their layers.
std::map<SYS_String, Convertor> PlacedOutlines(const DVQ_BeoCell& cell, const DVQ_BeoComponent& component,
                                               const SDB_Database& database)
{
    // Another kind of database has no layer names to offer, so all outlines then fall into one
    // entry.
    const auto* const exchange = dynamic_cast<const DVQ_Database*>(&database);
    std::map<SYS_String, Convertor> placed;
    for (DVQ_BeoCellPlacementOutline outline; cell.GetNextBeoCellPlacementOutline(&outline);) {
        Shape shape;
        if (!outline.GetGeometry(shape.Receive()))
            continue;
        Convertor& shapes = placed[exchange ? exchange->GetLayerName(outline.GetLayer()) : SYS_String()];
        // The first shape of a layer creates the convertor with the component's placement, and
        // later shapes of that layer join it.
        if (!shapes)
            GetCompPlacementConvertor(component, shapes);
        shapes->AddGeometry(shape.get());
    }
    return placed;
}

// The layer for which the group has been made, whatever a user has called it since.
SYS_String LayerOf(const DVQ_CompGeometryGroup& group)
{
    return SDBAIF::KnownNameOf(*group.GetHandle());
}

bool IsUsersOwn(const DVQ_CompGeometryGroup& group)
{
    // Either mark keeps UpdateGroups from deleting the group, even when its layer has no outline
    // any more.
    return group.IsModified(&SchemaIds::DBUID_CompGeometryGroup_Name) ||
           group.IsModified(&SchemaIds::DBUID_BeoComponent_CompGeometryGroup);
}

// A file has the groups, but not the outlines of the cell. A client may still send these.
bool MayLackItsOutlines(const DVQ_CompGeometryGroup& group, const DVQ_BeoCell& cell)
{
    // The exception ends as soon as the cell has an outline, or once the group has been marked by
    // a rebuild.
    return !Note::Read<bool>(group, Note::MadeByLoad) && !cell.GetBeoCellPlacementOutlineCount() &&
           !Note::Read<SYS_String>(cell, Note::ItemRead).empty();
}

// The group of a layer stays the same object. Without a cell, all groups stay.
void UpdateGroups(DVQ_BeoComponent& component, SDBAIF::iGeomLayer* layer, SDB_Database& database)
{
    DVQ_BeoCell cell;
    if (!component.GetBeoCell(&cell))
        return;
    const std::map<SYS_String, Convertor> placed = PlacedOutlines(cell, component, database);
    // Holds the group to keep for each layer name. With groups A, A and C and outlines on A and B,
    // the second A and C are deleted unless they are exempt, and B is created below. When the walk
    // starts over, the first A is compared with itself and stays.
    std::map<SYS_String, DVQ_CompGeometryGroup> groups;
    // The walk starts over after each deletion, so it also meets groups that a listener has made meanwhile. It steps
    // past one whose own deletion has led here.
    for (DVQ_CompGeometryGroup old; component.GetNextCompGeometryGroup(&old);)
        if (const SYS_String name = LayerOf(old);
            (!placed.contains(name) || groups.try_emplace(name, old).first->second.GetHandle() != old.GetHandle()) &&
            !IsUsersOwn(old) && !MayLackItsOutlines(old, cell))
            old.GetHandle()->Delete();
    bool isBehindNew = false; // the groups stand in the order of their names
    for (const auto& [name, shapes] : placed) {
        DVQ_CompGeometryGroup& group = groups[name];
        if (!group.IsValid()) {
            // A group that the host has deleted for this layer and component is not brought back.
            if (database.IsDeletedByHost(group.GetTypeId(), name, component.GetHandle()))
                continue;
            group.Create(&database);
            group.SetName(name);
            isBehindNew = true;
        }
        // A new group lands at the end, so each later one is taken out and included again behind
        // it. With A and C present and B new, A stays where it is, B is added, and C is moved
        // behind B.
        if (isBehindNew) {
            component.ExcludeCompGeometryGroup(group);
            IncludeOrDelete(component, SchemaIds::DBUID_BeoComponent_CompGeometryGroup, group);
        }
        group.SetGeometry(shapes.get(), layer, nullptr);
        // The mark lets a later rebuild delete the group when its outline has gone, even if the
        // cell then has no outlines at all.
        Note::Write(group, Note::MadeByLoad, true);
    }
}

void BuildOutlineAndGroups(DVQ_BeoComponent& component, SDB_Database& database)
{
    // Stays in force until the function returns, so that the changes below don't count as a
    // user's.
    const SDBAIF::Authorship library(SDBAIF::Author::Library);
    SDBAIF::iGeomLayer* const layer =
        database.GetGeomLayer(database.GetPhysicalLayerNumber(component.GetLayerNumber()));
    GatherOutline(component, layer, database);
    UpdateGroups(component, layer, database);
}

void PutIntoLayer(DVQ_BeoComponent& component, int exchangeLayer, SDB_Database& database)
{
    const auto* const exchange = dynamic_cast<const DVQ_Database*>(&database);
    // Without an exchange database, or a layer for the number, the component stays where it is.
    if (DVQ_BeoLayer layer; exchange && exchange->GetLayer(database.GetPhysicalLayerNumber(exchangeLayer), &layer))
        layer.IncludeComponent(component);
}

} // namespace

void GetCompPlacementConvertor(const SDB_BeoComponent& component, Convertor& convertor)
{
    SDBAIF::GetGeomEngine()->CreateConvertor(convertor.Receive());
    // The order of the steps matters. The shape is mirrored and turned about its own origin and
    // only then moved; turned after the move, it would swing around the origin of the board. An
    // orientation of 900000 is 90 degrees, or half of pi.
    if (component.GetSide() == EBeeSide::SideBottom)
        convertor->Mirror(std::numbers::pi);
    convertor->Rotate(component.GetOrientation().value / 10000.0 * std::numbers::pi / 180.0);
    const DVQ_Point position = component.GetPosition();
    convertor->Translate(position.x, position.y);
}

void DVQ_BeoComponent::UpdateGeometry(SDB_Database* database)
{
    if (!database)
        return;
    BuildOutlineAndGroups(*this, *database);
    PutIntoLayer(*this, GetLayerNumber(), *database);
}

void DVQ_BeoComponent::RebuildOutline(SDB_Database* database)
{
    // Without placement outlines the geometry groups stay untouched as well.
    if (database && GetBeoPlacementOutlineCount())
        BuildOutlineAndGroups(*this, *database);
}

// A component may have thousands of outlines. To gather them all for each one would take quadratic time.
void DVQ_BeoComponent::OnAddOutline(SDB_Database* database)
{
    auto* const exchange = dynamic_cast<DVQ_Database*>(database);
    // If the exchange database takes note of the component, only the layer is set now. Otherwise
    // the outline and the groups are rebuilt at once.
    if (exchange && exchange->NoteOutlineOf(*this))
        PutIntoLayer(*this, GetLayerNumber(), *database);
    else
        UpdateGeometry(database);
}

void DVQ_BeoComponent::TakeLayerNumber()
{
    if (DVQ_BeoLayer layer; GetBeoLayer(&layer))
        SetLayerNumber(layer.GetLayerNumber());
}

bool DVQ_BeoComponent::SetName(const SYS_String& name)
{
    // The pins are told first, while the component still answers with its old name.
    if (name != GetName())
        for (DVQ_BeoPin pin; GetNextBeoPin(&pin);)
            pin.NoteNamesWithin(*this);
    return SDB_BeoComponent::SetName(name);
}

void DVQ_BeoComponent::OnBeoPinMoved(sdb::iDBObject* pin, sdb::iDBObject* from, sdb::iDBObject*)
{
    // A pin that comes from no component leaves no former names to note.
    if (!from)
        return;
    DVQ_BeoPin moved;
    DVQ_BeoComponent former;
    moved.SetHandle(pin);
    former.SetHandle(from);
    moved.NoteNamesWithin(former);
    // When the last pin has left, the note records whether that was a user's doing. A change that
    // counts as sent writes false, which also replaces an earlier true.
    if (!former.GetBeoPinCount())
        Note::Write(from, Note::IsEmptiedByUser, !SDBAIF::Authorship::CountsAsSent());
}

// The first match wins: the component's own type goes before that of its cell, and the check for a
// lone virtual pin comes last. A test point with a mechanical cell is thus reported as a test
// point. If nothing matches, the reported type stays as it was.
void DVQ_BeoComponent::DVQLoader::UpdateReportedType()
{
    DVQ_BeoComponent& component = Current();
    DVQ_BeoCell cell;
    const bool hasCell = component.GetBeoCell(&cell);
    if (component.GetComponentType() == EBeeComponentType::ComponentTypeJumper)
        component.SetReportedType(EComponentType::Jumper);
    else if (component.GetComponentType() == EBeeComponentType::ComponentTypeTestpoint)
        component.SetReportedType(EComponentType::TestPoint);
    else if (hasCell && cell.GetCellType() == EBeeCellType::CellTypeDrawing)
        component.SetReportedType(EComponentType::Drawing);
    else if (hasCell && cell.GetCellType() == EBeeCellType::CellTypeMechanical)
        component.SetReportedType(EComponentType::Mechanical);
    else if (IsVirtualPin(component))
        component.SetReportedType(EComponentType::VirtualPin);
}

void DVQ_BeoComponent::DVQLoader::UpdateLayer()
{
    DVQ_BeoComponent& component = Current();
    DVQ_BeoLayer layer;
    // A layer that the component already has takes precedence over its side.
    if (component.GetBeoLayer(&layer))
        return;
    const bool isOnTop = component.GetSide() == EBeeSide::SideTop;
    const bool isOnBottom = component.GetSide() == EBeeSide::SideBottom;
    // The top is layer 1 and the bottom is the exchange's last one. Without either side, the
    // component's own layer number decides.
    const int electrical = isOnTop      ? 1
                           : isOnBottom ? Exchange().GetBottomLayer()
                                        : int(m_database->GetPhysicalLayerNumber(component.GetLayerNumber()));
    if (!layer.Get(electrical, m_database))
        return;
    layer.IncludeComponent(component);
    // The number is written back only if the side chose the layer; otherwise the layer was found
    // through that number.
    if (isOnTop || isOnBottom)
        component.SetLayerNumber(layer.GetLayerNumber());
}

int DVQ_BeoComponent::DVQLoader::OnEndObjectUpdate()
{
    if (DVQ_BeoComponent& component = Current(); component.IsValid()) {
        component.SetEmbedded(component.GetEmbeddedPassiveType() != EBeeEmbeddedPassiveType::EmbeddedPassiveTypeNone);
        UpdateReportedType();
        UpdateLayer();
    }
    // The base step comes last, so it finds the type and the layer already set.
    return OwnLoader::OnEndObjectUpdate();
}

int DVQ_BeoComponent::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    if (!IsCodeOf(code, SchemaIds::DBUID_BeoComponent_Name))
        return OwnLoader::OnSetAttributeString(code, value);
    // The base loader goes first, so that the pins are updated when the new name has been handled.
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    for (DVQ_BeoPin pin; Current().GetNextBeoPin(&pin);)
        pin.UpdatePinName();
    return answer;
}

int DVQ_BeoComponent::DVQLoader::OnSetAttributeAngle(std::int16_t code, DVQ_Angle value)
{
    const int answer = OwnLoader::OnSetAttributeAngle(code, value);
    // One full turn is taken off what the base loader has been given: 3700000, or 370 degrees,
    // becomes 100000, and exactly 3600000 becomes 0.
    if (value >= FullTurn && IsCodeOf(code, SchemaIds::DBUID_BeoComponent_Orientation))
        Current().SetOrientation(value - FullTurn);
    return answer;
}

void DVQ_BeoComponent::DVQLoader::UpdateGeometryFor(DVQ_UID child)
{
    // Children of other types don't affect the outline.
    if (child.type == SDB_BeoPlacementOutline::Facts.code)
        Current().OnAddOutline(m_database);
}

int DVQ_BeoComponent::DVQLoader::OnAddChildRelation(DVQ_UID child)
{
    // The relation has to exist first, because the rebuild finds the new outline by walking the
    // component's children.
    const int answer = OwnLoader::OnAddChildRelation(child);
    UpdateGeometryFor(child);
    return answer;
}

int DVQ_BeoComponent::DVQLoader::OnAddStrongChildRelation(DVQ_UID child)
{
    const int answer = OwnLoader::OnAddStrongChildRelation(child);
    UpdateGeometryFor(child);
    return answer;
}

int DVQ_BeoComponent::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    const int answer = OwnLoader::OnAddGeometry(geometry);
    // The layer comes from the geometry itself and not from the component's layer number. A null
    // geometry moves nothing.
    if (geometry)
        PutIntoLayer(Current(), geometry->GetLayer(), *m_database);
    return answer;
}
