/*
 * Turns the geometry sent for a pad into its type, role, layer and stored shape. The exchange
 * layer decides the role and the place; role, sign and owner then decide the key under which the
 * shape is stored. Since the sign and the owner may change after the shape has arrived,
 * UpdatePadParentType stores the same shape again under the key that fits by then.
 */
#include "schema/board/BeoPadInstance.h"

#include "core/exchange_database.h"
#include "core/input_geometry.h"
#include "core/notes.h"
#include "schema/board/BeoCellPin.h"

#include <algorithm>
#include <cstdlib>

using namespace qor_ns;
using SDBAIF::DBUID;
namespace Note = sdb::Note;

namespace {

EPadParentType PadParentOf(int ownerType)
{
    // The position is the value of EPadParentType, so the order matters: a via gives 1, an owner
    // of another type -1.
    const int types[] = {SchemaIds::DBUID_BeoPin.id, SchemaIds::DBUID_BeoVia.id, SchemaIds::DBUID_BeoMountingHole.id,
                         SchemaIds::DBUID_BeoFiducial.id};
    const int* const found = std::ranges::find(types, ownerType);
    return EPadParentType(found == std::end(types) ? -1 : found - types);
}

// Measured as it was sent: rounding its corners could make the sides of a square differ.
bool IsSquare(const DVQ_Polyline& box)
{
    const DVQ_Vertex& corner = *box.FirstVertex();
    const DVQ_Vertex& opposite = *corner.NextVertex()->NextVertex();
    // Two steps from the first corner lies the opposite one, so the outline needs at least three
    // vertices. The 64 bits keep a side from -2000000000 to 2000000000 from overflowing.
    return std::abs(std::int64_t(opposite.x) - corner.x) == std::abs(std::int64_t(opposite.y) - corner.y);
}

EPadType PadTypeOf(const DVQ_Geometry& geometry)
{
    DVQ_NativeInputGeomIter outline(&geometry);
    // An outline drawn with a width counts as a polygon even if it is a circle or rectangle, as
    // does a geometry that yields no shape.
    if (!outline.GetFirstGeom() || outline.GetWidth() > 0)
        return EPadType::Polygon;
    switch (outline.GetGeometryType()) {
    case SDBAIF::EGeomType::Circle:
        return EPadType::Round;
    case SDBAIF::EGeomType::Rectangle:
        return IsSquare(*geometry.GetOutline()) ? EPadType::Square : EPadType::Rectangle;
    default:
        return EPadType::Polygon;
    }
}

bool CanBeRead(const DVQ_Geometry& geometry)
{
    return geometry.GetOutline() && geometry.GetOutline()->FirstVertex();
}

// A pad's role on a layer of the exchange, and the layer on which it then lies. On the layer 0 it has no place.
struct Place {
    EDFFType role = EDFFType::None;
    int layer = 0;
};

Place PlaceOn(int exchangeLayer, DVQ_Database& database)
{
    // An electrical number comes before the layer type, so such a layer gives no mask or paste
    // role.
    if (const int electrical = int(database.GetPhysicalLayerNumber(exchangeLayer)))
        return {EDFFType::None, electrical};
    switch (EBeeLayerType(database.GetLayerType(exchangeLayer))) {
    case EBeeLayerType::LayerTypePasteTop:
        return {EDFFType::SolderPaste, 1};
    case EBeeLayerType::LayerTypePasteBottom:
        // Mask and paste have no electrical layer of their own and go to the outer one on their
        // side: with 8 as the bottom layer, bottom paste lies on 8 and top paste on 1.
        return {EDFFType::SolderPaste, database.GetBottomLayer()};
    case EBeeLayerType::LayerTypeMaskTop:
        return {EDFFType::SolderMask, 1};
    case EBeeLayerType::LayerTypeMaskBottom:
        return {EDFFType::SolderMask, database.GetBottomLayer()};
    default:
        return {};
    }
}

// The key tells whoever searches a layer what the pad's shape is.
const DBUID* ShapeKeyOf(const DVQ_BeoPadInstance& pad)
{
    // The role comes first, so the key of a mask or paste shape depends on neither owner nor sign.
    if (pad.GetDFFType() == EDFFType::SolderMask)
        return &SchemaIds::DBUID_SolderMask;
    if (pad.GetDFFType() == EDFFType::SolderPaste)
        return &SchemaIds::DBUID_SolderPaste;
    sdb::cHandle owner;
    if (!pad.GetParentHandle(owner))
        return &SchemaIds::DBUID_BeoPadInstance;
    // A negative pad is an antipad whoever owns it; a positive one goes by its owner's type, such
    // as a via's.
    return pad.IsNegative() ? &DVQ_Database::DBUID_Antipad : owner.GetTypeId();
}

// False without an owner.
bool UpdatePadParent(DVQ_BeoPadInstance& pad)
{
    const int ownerType = pad.GetParentType();
    if (ownerType >= 0)
        pad.SetPadParent(PadParentOf(ownerType));
    return ownerType >= 0;
}

} // namespace

void DVQ_BeoPadInstance::UpdatePadParentType()
{
    SCL::cSharedPtr<SDBAIF::iGeomIter> shape;
    SCL::cSharedPtr<SDBAIF::iGeomLayer> layer;
    // The owner's type is updated first, for pads of each role. The shape is stored again just for
    // a pad without a role, as the other keys can't have changed.
    if (UpdatePadParent(*this) && GetDFFType() == EDFFType::None && GetGeometry(shape.Receive(), layer.Receive()))
        SetGeometry(shape.get(), layer.get(), ShapeKeyOf(*this));
}

int DVQ_BeoPadInstance::DVQLoader::OnSetAttributeBool(std::int16_t code, bool value)
{
    const int answer = OwnLoader::OnSetAttributeBool(code, value);
    // The sign chooses between the antipad key and the owner's, so a shape already stored needs
    // its key renewed.
    if (IsCodeOf(code, SchemaIds::DBUID_BeoPadInstance_Negative))
        Current().UpdatePadParentType();
    return answer;
}

int DVQ_BeoPadInstance::DVQLoader::OnAddParentRelation(DVQ_UID parent)
{
    OwnLoader::OnAddParentRelation(parent);
    // The own loader's answer isn't passed on, so the client gets Accepted even where the relation
    // was refused.
    return Accepted;
}

int DVQ_BeoPadInstance::DVQLoader::OnAddStrongParentRelation(DVQ_UID parent)
{
    OwnLoader::OnAddStrongParentRelation(parent);
    return Accepted;
}

int DVQ_BeoPadInstance::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    DVQ_BeoPadInstance& pad = Current();
    // A pad of a cell pin takes no geometry here, just like an invalid pad or a null geometry.
    if (DVQ_BeoCellPin cellPin; !geometry || !pad.IsValid() || pad.GetBeoCellPin(&cellPin))
        return Answer();

    DVQ_Database& database = Exchange();
    const Place place = PlaceOn(geometry->GetLayer(), database);
    // Geometry with a place takes back an earlier mark for deletion.
    if (place.layer)
        Note::Write(pad, Note::IsToBeDeleted, false);
    else if (database.GetLayerType(geometry->GetLayer()) >= 0) // of a layer that hasn't come, nothing is known
        database.DeletePad(pad.GetHandle());

    // A shape that isn't replaced keeps its layer and its role, or an opening in the mask would turn into copper.
    if ((!place.layer || !CanBeRead(*geometry)) && pad.GetGeometry(nullptr))
        return Accepted;
    pad.SetPadType(PadTypeOf(*geometry));
    // Has to be set before the shape is stored, because ShapeKeyOf reads the role from the pad.
    pad.SetDFFType(place.role);
    // A pad that has no shape yet still gets its type here, but neither layer nor geometry.
    if (!place.layer)
        return Accepted;

    pad.SetLayer(place.layer);
    DVQ_InputGeomIter shape(geometry);
    pad.SetGeometry(&shape, database.GetGeomLayer(place.layer), ShapeKeyOf(pad));
    if (place.role == EDFFType::None)
        UpdatePadParent(pad);
    return Accepted;
}
