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

// While another layer bears the name, such as a user's own.
void LetClientsKnow(const DVQ_BeoLayer& layer, const SYS_String& name)
{
    DVQ_Stackup stackup;
    const SYS_String beginning = layer.GetStackup(&stackup) ? NameForClients(stackup) + "." : SYS_String();
    Note::Write(layer, qor_ns::SDBAIF::ClientNameID(),
                name.starts_with(beginning) ? name : SYS_String(beginning + name));
}

// A layer that another one has kept from the name that was sent for it.
struct Refused {
    DVQ_BeoLayer layer;
    SYS_String formerName;
};

// They stand in each other's way, and in that of those that come into the stackup, so all give up their names first.
std::vector<Refused> TakeNamesOfRefused(const DVQ_Database& design)
{
    std::vector<Refused> refused;
    for (DVQ_BeoLayer layer; layer.GetNext(&design);)
        if (!SentNameOf(layer).empty()) {
            refused.push_back({layer, layer.GetName()});
            layer.SetNameDirect("");
        }
    return refused;
}

void GiveSentName(DVQ_Database& design, Refused& refused)
{
    DVQ_BeoLayer& layer = refused.layer;
    const SYS_String sent = SentNameOf(layer);
    if (layer.SetName(sent)) {
        Note::Write(layer, Note::SentName, SYS_String());
    } else {
        layer.SetName(refused.formerName);
        LetClientsKnow(layer, sent);
    }
    design.OnRenameLayer(layer);
}

// Whether clients know no layer by the name.
bool IsFree(const DVQ_Database& design, const std::string& name)
{
    return !design.GetObject()->GetByKnownName(DVQ_BeoLayer::Facts.id, name.c_str());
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
        const bool isNew = !stackup.IsBeoLayerIncluded(layer);
        stackup.IncludeBeoLayer(layer);
        const SYS_String name = layer.GetName();
        // Of those without a name, the first one is called after the stackup alone, whatever users do later.
        if (name.empty() && !(isNew && IsFree(design, DefaultStackupName + std::string("."))))
            continue;
        // Puts the stackup's name in front. Where a user has renamed the stackup, the layers keep the former one.
        if (stackup.IsBeoLayerIncluded(layer) && SentNameOf(layer).empty() &&
            !name.starts_with(DefaultStackupName + std::string(".")) && !layer.SetName(name) && !name.empty())
            LetClientsKnow(layer, name);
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

void SortStackups(const SDB_Database& design)
{
    for (DVQ_Stackup stackup; stackup.GetNext(&design);) {
        auto layers = ChildrenOf<DVQ_BeoLayer>(stackup, SchemaIds::DBUID_Stackup_BeoLayer);
        if (std::ranges::is_sorted(layers, {}, &DVQ_BeoLayer::GetStackupIndex))
            continue;
        std::ranges::stable_sort(layers, {}, &DVQ_BeoLayer::GetStackupIndex);
        for (DVQ_BeoLayer& layer : layers) {
            const bool isUsers = layer.IsModified(&SchemaIds::DBUID_Stackup_BeoLayer); // and stays so
            const Authorship author(isUsers ? Author::Nobody : Author::Library);
            stackup.ExcludeBeoLayer(layer);
            stackup.IncludeBeoLayer(layer);
        }
    }
}

DVQ_BeoBoardOutline BuildDefaultStackup(DVQ_Database& design)
{
    DVQ_Stackup stackup = ObjectsByName<DVQ_Stackup>(design).FindOrMake(DefaultStackupName);
    std::vector<Refused> refused = TakeNamesOfRefused(design);
    NumberLayers(design, stackup);
    for (Refused& each : refused)
        GiveSentName(design, each);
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
