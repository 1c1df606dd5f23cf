/*
 * Finds layers by electrical number, which also serves as their ID, and takes in what a client
 * sends for a layer. The loader first finds or creates the layer, then passes on changes of number
 * and name as they arrive. At the end of the update it derives the reduced type from the collected
 * values and registers the layer with the exchange.
 */
#include "schema/board/BeoLayer.h"

#include "core/exchange_database.h"
#include "core/notes.h"
#include "schema/board/BeoComponent.h"

#include <optional>

namespace Note = sdb::Note;

namespace {

// Nothing where the layer's values don't tell.
std::optional<ELayerType> ReducedTypeOfConductor(const DVQ_BeoLayer& layer)
{
    // A plane type settles the matter alone. Without a plane the electrical number decides: 3
    // gives Signal, 0 gives Unknown.
    switch (layer.GetPlaneType()) {
    case EBeePlaneType::PlaneTypePositive:
        return ELayerType::Plane;
    case EBeePlaneType::PlaneTypeNegative:
        return ELayerType::PlaneNegative;
    case EBeePlaneType::PlaneTypeNoPlaneOnLayer:
        return layer.GetLayerElectrical() > 0 ? ELayerType::Signal : ELayerType::Unknown;
    default:
        return std::nullopt;
    }
}

std::optional<ELayerType> ReducedTypeOf(const DVQ_BeoLayer& layer)
{
    using enum EBeeLayerType;
    switch (layer.GetLayerType()) {
    case LayerTypeConductor:
    case LayerTypeSignalTop:
    case LayerTypeSignalBot:
    case LayerTypeSignalInner:
    case LayerTypeSignalAll:
    case LayerTypeSignal:
    case LayerTypeSignalOuter:
        return ReducedTypeOfConductor(layer);
    case LayerTypeInsulation:
    case LayerTypeDielectric:
        return ELayerType::Dielectric;
    case LayerTypePasteTop:
    case LayerTypePasteBottom:
    case LayerTypeMaskTop:
    case LayerTypeMaskBottom:
        // With a constant of 0 there is no result, so the caller leaves the reduced type as it is.
        return layer.GetDielectricConstant() > 0 ? std::optional(ELayerType::Dielectric) : std::nullopt;
    case LayerTypePowerneg:
        return ELayerType::PlaneNegative;
    case LayerTypePowerpos:
        return ELayerType::Plane;
    case LayerTypeSplitplane:
        return ELayerType::Split;
    // Unlike an empty result, Unknown does overwrite an earlier reduced type.
    default:
        return ELayerType::Unknown;
    }
}

} // namespace

int DVQ_BeoLayer::GetID() const
{
    return GetLayerElectrical();
}

void DVQ_BeoLayer::SetID(int id)
{
    SetLayerElectrical(id);
}

int DVQ_BeoLayer::Get(int electrical, const SDB_Database* database)
{
    // Layers of earlier loads may have the number, too.
    if (const auto* exchange = dynamic_cast<const DVQ_Database*>(database);
        exchange && exchange->GetLayer(electrical, this))
        return 1;
    // Reached for a database that is no exchange, and also where the exchange doesn't find the
    // number. The first layer with a match wins.
    Invalidate();
    while (GetNext(database))
        if (GetLayerElectrical() == electrical)
            return 1;
    return 0;
}

int DVQ_BeoLayer::DefaultSort(void* const& a, void* const& b)
{
    DVQ_BeoLayer layer;
    // Both calls share one layer object, so each number is copied out before the next handle
    // replaces it.
    const auto number = [&](void* object) {
        layer.SetHandle(static_cast<qor_ns::SDBAIF::iDBObject*>(object));
        return layer.GetLayerNumber();
    };
    const int first = number(a);
    const int second = number(b);
    // Numbers 2 and 5 give -1, equal ones 0. Comparing, unlike subtracting, can't overflow.
    return first < second ? -1 : first > second;
}

int DVQ_BeoLayer::DVQLoader::OnAddObject(DVQ_UID uid)
{
    DVQ_BeoLayer& layer = Current();
    // A layer that was named ahead already exists under this UID and is taken over. The mark is
    // cleared below, so sending the UID again goes through Create.
    if (!layer.GetByUID(uid.id, m_database) || !Note::Read<bool>(layer, Note::IsNamedAhead))
        Create(uid);
    Note::Write(layer, Note::IsNamedAhead, false);
    return Accepted;
}

int DVQ_BeoLayer::DVQLoader::OnSetAttributeLong(std::int16_t code, std::int32_t value)
{
    // Has to be read before the own loader stores the new value, or the components' old number
    // couldn't be recognized.
    const int former = Current().GetLayerNumber();
    const int answer = OwnLoader::OnSetAttributeLong(code, value);
    if (value == former || !IsCodeOf(code, SchemaIds::DBUID_BeoLayer_LayerNumber))
        return answer;
    for (DVQ_BeoComponent component; Current().GetNextComponent(&component);)
        if (component.GetLayerNumber() == former)
            component.SetLayerNumber(value);
    return answer;
}

int DVQ_BeoLayer::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    if (!IsCodeOf(code, SchemaIds::DBUID_BeoLayer_Name))
        return answer;
    DVQ_BeoLayer& layer = Current();
    const bool isRefused = !layer.SetName(value);
    // Notes the name that was refused; an accepted name empties the note, so no outdated one stays
    // behind.
    Note::Write(layer, Note::SentName, SYS_String(isRefused ? value : ""));
    if (isRefused)
        layer.SetNameDirect(layer.GetName()); // also where this one is a user's, the client's newer word counts
    return answer;
}

int DVQ_BeoLayer::DVQLoader::OnEndObjectUpdate()
{
    DVQ_BeoLayer& layer = Current();
    if (!layer.IsValid())
        return Accepted;
    // The type depends on several attributes, so it is derived when the update ends, whatever
    // order they came in.
    if (const auto type = ReducedTypeOf(layer))
        layer.SetReducedLayerType(*type);
    Exchange().OnAddLayer(layer);
    return Accepted;
}
