#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "core/default_stackup.h"
#include "core/notes.h"
#include "platform/database/author.h"
#include "schema/board/BeoContour.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/Stackup.h"

#include <algorithm>

using qor_ns::SYS_String;
using qor_ns::SCL::cSharedPtr;
using qor_ns::SDBAIF::Author;
using qor_ns::SDBAIF::Authorship;

namespace sdb {

namespace {

bool BelongsInStackup(const DVQ_BeoLayer& layer)
{
    const ELayerType type = layer.GetReducedLayerType();
    return type >= ELayerType::Signal && type <= ELayerType::Split;
}

SYS_String SentNameOf(const DVQ_BeoLayer& layer)
{
    return Note::Read<SYS_String>(layer, Note::SentName);
}

void NumberLayers(const DVQ_Database& design, DVQ_Stackup& stackup)
{
    std::vector<DVQ_BeoLayer> layers = design.GetLayersInOrder();
    if (std::ranges::none_of(layers, IsReceived)) // a file tells the numbers
        return;
    int index = 1;
    for (DVQ_BeoLayer& layer : layers) {
        if (!BelongsInStackup(layer))
            continue;
        layer.SetStackupIndex(index++);
        stackup.IncludeBeoLayer(layer);
        // Puts the stackup's name in front. Where a user has renamed the stackup, the layers keep the former one.
        if (stackup.IsBeoLayerIncluded(layer) && !layer.GetName().starts_with(DefaultStackupName + std::string(".")))
            layer.SetName(layer.GetName());
    }
    // The layers of the stackup are counted once more. Stored designs have the gaps that this leaves.
    for (DVQ_BeoLayer& layer : layers) {
        if (!BelongsInStackup(layer))
            layer.SetStackupIndex(index);
        ++index;
    }
}

// An outline that an earlier end of a load has made, and that nobody has given anything since.
bool IsStandIn(const DVQ_BeoBoardOutline& outline)
{
    std::int64_t uid;
    return Note::Read<bool>(outline, Note::MadeByLoad) && !outline.IsModified() && !outline.GetUID(uid) &&
           outline.GetName().empty() && !outline.GetGeometry(nullptr) && !outline.GetBeoDimensionCount();
}

} // namespace

// Layers that change their names among themselves stand in each other's way, so all give up theirs first.
void GiveLayersTheirSentNames(DVQ_Database& design)
{
    const auto isRefused = [](const DVQ_BeoLayer& layer) { return !SentNameOf(layer).empty(); };
    std::vector<DVQ_BeoLayer> refused = AllWhere<DVQ_BeoLayer>(design, isRefused);
    std::vector<SYS_String> formerNames;
    for (DVQ_BeoLayer& layer : refused) {
        const Authorship client(Author::Client); // who has sent another name since, also where this one is a user's
        formerNames.push_back(layer.GetName());
        layer.SetNameDirect("");
    }
    for (std::size_t i = 0; i < refused.size(); ++i) {
        DVQ_BeoLayer& layer = refused[i];
        const auto takesSentName = [&] {
            const Authorship client(Author::Client);
            return layer.SetName(SentNameOf(layer));
        };
        if (takesSentName()) {
            Note::Write(layer, Note::SentName, SYS_String());
        } else {
            layer.SetName(formerNames[i]);
            Note::Write(layer, qor_ns::SDBAIF::ClientNameID(), SentNameOf(layer));
        }
        design.OnAddLayer(layer); // under its new name
    }
}

void SortStackups(const SDB_Database& design)
{
    const Authorship nobody(Author::Nobody); // what a user has put into a stackup stays the user's
    for (DVQ_Stackup stackup; stackup.GetNext(&design);) {
        auto layers = ChildrenOf<DVQ_BeoLayer>(stackup, SchemaIds::DBUID_Stackup_BeoLayer);
        if (std::ranges::is_sorted(layers, {}, &DVQ_BeoLayer::GetStackupIndex))
            continue;
        std::ranges::stable_sort(layers, {}, &DVQ_BeoLayer::GetStackupIndex);
        for (DVQ_BeoLayer& layer : layers) {
            stackup.ExcludeBeoLayer(layer);
            stackup.IncludeBeoLayer(layer);
        }
    }
}

DVQ_BeoBoardOutline BuildDefaultStackup(const DVQ_Database& design)
{
    DVQ_Stackup stackup = ObjectsByName<DVQ_Stackup>(design).FindOrMake(DefaultStackupName);
    NumberLayers(design, stackup);
    SortStackups(design);

    DVQ_BeoBoardOutline outline;
    if (DVQ_BeoBoardOutline::GetCount(&design) > 1)
        for (DVQ_BeoBoardOutline& standIn : AllWhere<DVQ_BeoBoardOutline>(design, IsStandIn))
            standIn.Delete(); // it would hide the one that has come since
    if (!outline.GetFirst(&design)) {
        outline.Create(&design);
        Note::Write(outline, Note::MadeByLoad, true);
    }
    outline.IncludeStackup(stackup);
    return outline;
}

void MergeBoardOutline(const SDB_Database& design, DVQ_BeoBoardOutline& outline)
{
    cSharedPtr<iGeomIter> own;
    if (!DVQ_BeoContour::GetCount(&design) || !outline.GetGeometry(own.Receive()))
        return;

    cSharedPtr<iGeomConvertor> all;
    cSharedPtr<iGeomIter> united;
    qor_ns::SDBAIF::GetGeomEngine()->CreateConvertor(all.Receive());
    all->AddGeometry(own.get());
    if (!all->Merge(united.Receive()))
        return; // mere lines would be lost in the union
    for (DVQ_BeoContour contour; contour.GetNext(&design);)
        if (cSharedPtr<iGeomIter> shape; contour.GetGeometry(shape.Receive()))
            all->AddGeometry(shape.get());
    if (all->Merge(united.Receive()))
        outline.SetGeometry(united.get(), design.GetGeomLayer(0), nullptr);
}

} // namespace sdb
