/*
 * Weeds out the components that don't belong on the board, then fills in derived values for the
 * rest and rebuilds their outlines. Package group, part name and series value come from the
 * component's cell, part and attributes. The end of a load runs the three steps in that order, so
 * nothing is derived for a component that is about to go. The outlines come last and depend on
 * which layers this load has brought.
 */
#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "core/notes.h"
#include "platform/core/number.h"
#include "schema/board/BeoCellPlacementOutline.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoPart.h"
#include "schema/general/GoAttribute.h"

#include <set>
#include <string>
#include <utility>

using qor_ns::NumberIn;
using qor_ns::SDBAIF::iDBObject;

namespace sdb {

// A component whose placed state has been modified counts as well, even while it isn't placed.
bool IsOnBoard(const DVQ_BeoComponent& component)
{
    return component.IsPlaced() || component.IsModified(&SchemaIds::DBUID_BeoComponent_Placed);
}

void DeleteUnplacedAndPinlessComponents(const SDB_Database& design)
{
    // Being unplaced is enough for any component to go. Being without pins is enough only for a
    // received one, and not if the user has emptied it.
    const auto isIdle = [](const DVQ_BeoComponent& component) {
        const bool isEmpty = !component.GetBeoPinCount() && !Note::Read<bool>(component, Note::IsEmptiedByUser);
        return !IsOnBoard(component) || (isEmpty && IsReceived(component));
    };
    for (DVQ_BeoComponent& component : AllWhere<DVQ_BeoComponent>(design, isIdle))
        DeleteWithAttributes(component);
}

EPackageGroup MapPackageGroup(EBeePackageGroup group)
{
    // The cast keeps the number, so both enums must number this range alike. Anything outside it
    // becomes the group for others.
    const bool isKnown =
        group >= EBeePackageGroup::PackageGroupBaredie && group <= EBeePackageGroup::PackageGroupRfshape;
    return isKnown ? EPackageGroup(group) : EPackageGroup::PackageGroupOther;
}

void ReportedTypeFromPackageGroup(EBeePackageGroup group, DVQ_BeoComponent& component)
{
    using enum EBeePackageGroup;
    static constexpr std::pair<EBeePackageGroup, EComponentType> types[] = {
        {PackageGroupSoic, EComponentType::IC},
        {PackageGroupConnector, EComponentType::Connector},
        {PackageGroupEdgeconnector, EComponentType::Connector},
        {PackageGroupJumper, EComponentType::Jumper},
        {PackageGroupTestpoint, EComponentType::TestPoint},
        {PackageGroupRfcircuit, EComponentType::RF},
    };
    // A group that isn't in the table leaves the reported type as it was.
    for (const auto& [telling, type] : types)
        if (group == telling)
            component.SetReportedType(type);
}

// The letter may stand in place of the decimal point: "4k7" gives 4, then 0.7 from the digits
// behind the letter, and 4.7 * 1e3 = 4700.
double ParseValueWithUnit(const char* value)
{
    // Each letter shares its position with its factor, so both lists must change together. Case
    // matters for m (1e-3) and M (1e6).
    constexpr std::string_view letters = "pPnNuUmkKMG";
    constexpr double factors[] = {1e-12, 1e-12, 1e-9, 1e-9, 1e-6, 1e-6, 1e-3, 1e3, 1e3, 1e6, 1e9};

    const std::string_view text = value ? value : "";
    double number = NumberIn<double>(text);
    const std::size_t unit = text.find_first_of(letters);
    if (unit == text.npos)
        return number;
    // The digits right behind the letter are a fraction. Later ones tell something else, such as "50V".
    number += NumberIn<double>(std::string("0.").append(text.substr(unit + 1, 7)));
    return number * factors[letters.find(text[unit])];
}

static void SetSeriesValueFromAttribute(DVQ_BeoComponent& component)
{
    DVQ_GoAttribute attribute;
    while (component.GetNextGoAttribute(&attribute) && attribute.GetName() != "Value")
        ;
    // Without an attribute named "Value" the series value stays untouched.
    if (attribute.IsValid())
        component.SetSeriesValue(ParseValueWithUnit(attribute.GetValue().c_str()));
}

void DeriveComponentValues(const SDB_Database& design)
{
    for (DVQ_BeoComponent component; component.GetNext(&design);) {
        if (DVQ_BeoCell cell; component.GetBeoCell(&cell)) {
            component.SetPackageGroup(MapPackageGroup(cell.GetPackageGroup()));
            ReportedTypeFromPackageGroup(cell.GetPackageGroup(), component);
        }
        if (DVQ_BeoPart part; component.GetBeoPart(&part))
            component.SetPartName(part.GetName());
        SetSeriesValueFromAttribute(component);
    }
}

// The numbers of the layers that an earlier load has brought, and this one hasn't.
static std::set<int> ForgottenLayers(const SDB_Database& design, const Reception& received)
{
    std::set<int> numbers;
    // Layers without a UID are left out, since they don't count as brought by a load.
    for (DVQ_BeoLayer layer; layer.GetNext(&design);)
        if (std::int64_t uid; layer.GetUID(uid) && !received.HasLayer(layer.GetLayerNumber()))
            numbers.insert(layer.GetLayerNumber());
    return numbers;
}

static bool NeedsOneOf(const std::set<int>& layers, const DVQ_BeoComponent& component)
{
    DVQ_BeoCell cell;
    component.GetBeoCell(&cell);
    for (DVQ_BeoCellPlacementOutline outline; cell.GetNextBeoCellPlacementOutline(&outline);)
        if (layers.contains(outline.GetLayer()))
            return true;
    return layers.contains(component.GetLayerNumber());
}

// A component's place and its cell may have come after its placement outlines. Without its layers, though, its groups
// would lose their names and its shapes their layer.
void RebuildComponentOutlines(SDB_Database& design, Reception& received)
{
    // The load is over: the outlines that come after it are gathered at once.
    const auto newlyOutlined = std::exchange(received.newlyOutlined, {}).value_or(std::set<const iDBObject*>());
    const std::set<int> forgotten = ForgottenLayers(design, received);
    // If no layer is forgotten, each component is rebuilt. Otherwise one that needs a forgotten
    // layer keeps its present outline, unless this load has outlined it anew.
    for (DVQ_BeoComponent component; component.GetNext(&design);)
        if (forgotten.empty() || newlyOutlined.contains(component.GetHandle()) || !NeedsOneOf(forgotten, component))
            component.RebuildOutline(&design);
}

} // namespace sdb
