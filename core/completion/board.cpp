#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "core/default_stackup.h"
#include "schema/board/BeoContour.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/Stackup.h"

using qor_ns::SCL::cSharedPtr;

namespace sdb {

namespace {

bool BelongsInStackup(const DVQ_BeoLayer& layer)
{
    const ELayerType type = layer.GetReducedLayerType();
    return type >= ELayerType::Signal && type <= ELayerType::Split;
}

void NumberLayers(const SDB_Database& design, DVQ_Stackup& stackup)
{
    int index = 1;
    for (DVQ_BeoLayer layer; layer.GetNext(&design);) {
        if (!BelongsInStackup(layer))
            continue;
        layer.SetStackupIndex(index++);
        stackup.IncludeBeoLayer(layer);
        layer.SetName(layer.GetName()); // puts the stackup's name in front
    }
    // Those of the stackup are counted once more. Stored designs have the gaps that this leaves.
    for (DVQ_BeoLayer layer; layer.GetNext(&design); ++index)
        if (!BelongsInStackup(layer))
            layer.SetStackupIndex(index);
}

// The outline that an earlier end of a load has made, and that nobody has given anything since.
bool IsStandIn(const DVQ_BeoBoardOutline& outline, DVQ_Stackup& stackup)
{
    std::int64_t uid;
    return outline.IsStackupIncluded(stackup) && outline.GetStackupCount() == 1 && !outline.GetBeoDimensionCount() &&
           !outline.IsModified() && !outline.GetUID(uid) && outline.GetName().empty() && !outline.GetGeometry(nullptr);
}

} // namespace

DVQ_BeoBoardOutline BuildDefaultStackup(const SDB_Database& design)
{
    DVQ_Stackup stackup = FindOrMake<DVQ_Stackup>(design, DefaultStackupName);
    NumberLayers(design, stackup);

    DVQ_BeoBoardOutline outline;
    if (DVQ_BeoBoardOutline::GetCount(&design) > 1 && outline.GetFirst(&design) && IsStandIn(outline, stackup))
        outline.Delete(); // it would hide the one that has come since
    if (!outline.GetFirst(&design))
        outline.Create(&design);
    outline.IncludeStackup(stackup);
    stackup.SetModified(0);
    return outline;
}

void MergeBoardOutline(const SDB_Database& design, DVQ_BeoBoardOutline& outline)
{
    cSharedPtr<iGeomIter> own;
    if (!DVQ_BeoContour::GetCount(&design) || !outline.GetGeometry(own.Receive()))
        return;

    cSharedPtr<iGeomConvertor> all;
    qor_ns::SDBAIF::GetGeomEngine()->CreateConvertor(all.Receive());
    for (DVQ_BeoContour contour; contour.GetNext(&design);)
        if (cSharedPtr<iGeomIter> shape; contour.GetGeometry(shape.Receive()))
            all->AddGeometry(shape.get());
    all->AddGeometry(own.get());

    // Lines that enclose nothing have no union: the outline then keeps what it has.
    if (cSharedPtr<iGeomIter> united; all->Merge(united.Receive()))
        outline.SetGeometry(united.get(), design.GetGeomLayer(0), nullptr);
}

} // namespace sdb
