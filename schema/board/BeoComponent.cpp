#include "schema/board/BeoComponent.h"

#include "core/exchange_database.h"
#include "schema/board/BeoCell.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoPin.h"

namespace {

constexpr std::int32_t FullTurn = 3'600'000;

bool IsVirtualPin(const DVQ_BeoComponent& component)
{
    DVQ_BeoPin pin;
    return component.GetBeoPinCount() == 1 && component.GetNextBeoPin(&pin) &&
           pin.GetPinChainedType() == EBeePinChainedType::PinChainedTypeVirtualPin;
}

} // namespace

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
    if (component.GetBeoLayer(&layer))
        return;
    const bool isOnTop = component.GetSide() == EBeeSide::SideTop;
    const bool isOnBottom = component.GetSide() == EBeeSide::SideBottom;
    const int electrical = isOnTop      ? 1
                           : isOnBottom ? Exchange().GetBottomLayer()
                                        : int(m_database->GetPhysicalLayerNumber(component.GetLayerNumber()));
    if (!layer.Get(electrical, m_database))
        return;
    layer.IncludeComponent(component);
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
    return OwnLoader::OnEndObjectUpdate();
}

int DVQ_BeoComponent::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    if (IsCodeOf(code, SchemaIds::DBUID_BeoComponent_Name))
        for (DVQ_BeoPin pin; Current().GetNextBeoPin(&pin);)
            pin.UpdatePinName();
    return answer;
}

int DVQ_BeoComponent::DVQLoader::OnSetAttributeAngle(std::int16_t code, DVQ_Angle value)
{
    const int answer = OwnLoader::OnSetAttributeAngle(code, value);
    if (value >= FullTurn && IsCodeOf(code, SchemaIds::DBUID_BeoComponent_Orientation))
        Current().SetOrientation(value - FullTurn);
    return answer;
}

int DVQ_BeoComponent::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    const int answer = OwnLoader::OnAddGeometry(geometry);
    if (!geometry || !Current().IsValid())
        return answer;
    if (DVQ_BeoLayer layer; Exchange().GetLayer(m_database->GetPhysicalLayerNumber(geometry->GetLayer()), &layer))
        layer.IncludeComponent(Current());
    return answer;
}
