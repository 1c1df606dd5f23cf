/*
 * Keeps a design's layers as they arrive or are read from storage, and finds them by exchange
 * number, by electrical number or in order. Init marks a new load, the first OnAddLayer after it
 * drops the former layers, and both OnAddLayer and RegisterLoadedLayers end in Register, which
 * fills the tables. They lie in m_reception: an entry of layers points into layersByArrival by
 * index, and electricalLayers holds one layer for each electrical number.
 */
#include "core/default_stackup.h"
#include "core/exchange_database.h"
#include "core/notes.h"
#include "platform/database/author.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/Stackup.h"

#include <unordered_set>
#include <utility>

using namespace qor_ns;
using SDBAIF::iDBObject;
using SYSDB::External::cHandle;

namespace {

constexpr int highestExchangeNumber = 0xFFFF;
constexpr int highestElectricalNumber = 0xFF;

// All layers. The listed ones stand in the order of the list, the others where they were made.
std::vector<DVQ_BeoLayer> LayersInOrderOf(const std::vector<cHandle>& list, const DVQ_Database& design)
{
    std::vector<const cHandle*> listed;
    std::unordered_set<const iDBObject*> seen;
    // Invalid handles and repeats are left out, so listed and seen hold the same layers, and next
    // below finds an entry for each hit in seen.
    for (const cHandle& layer : list)
        if (layer.IsValid() && seen.insert(layer.GetHandle()).second)
            listed.push_back(&layer);

    std::vector<DVQ_BeoLayer> layers;
    // The slots of listed layers are refilled in the order of the list, and the rest stay put.
    // With A B C D in the design and D, B in the list, the result is A D C B.
    auto next = listed.begin();
    for (DVQ_BeoLayer layer; layer.GetNext(&design);) {
        layers.push_back(layer);
        if (seen.contains(layer.GetHandle()))
            layers.back().SetHandle((*next++)->GetHandle());
    }
    return layers;
}

} // namespace

DVQ_Database::DBUID DVQ_Database::DBUID_Antipad{"Antipad"};

int DVQ_Database::OnStartLoad()
{
    Init(sdb::DefaultLayerCount, sdb::DefaultStackupName);
    // An empty set, even if an earlier load left one. Its mere presence tells NoteOutlineOf that a
    // load goes on.
    m_reception->newlyOutlined.emplace();
    return 0;
}

void DVQ_Database::Init(int layerCount, const char* stackupName)
{
    SetGeomStackup(stackupName, std::uint64_t(layerCount));

    // Objects that belong to no single layer lie on the layer 0.
    const SDBAIF::Authorship client(SDBAIF::Author::Client);
    DVQ_BeoLayer allLayers;
    // Looked up first, so that another Init on the same design doesn't make a second layer 0.
    if (!allLayers.Get(0, this)) {
        allLayers.Create(this);
        allLayers.SetName("(All layers)");
        allLayers.SetID(0);
    }

    // Only a mark. A load that brings no layer leaves the former ones known.
    m_reception->isNewLoad = true;
}

void DVQ_Database::OnAddLayer(const DVQ_BeoLayer& layer)
{
    if (m_reception->isNewLoad) {
        // The fresh state has isNewLoad unset, so the next layers of this load add to it. Outlines
        // and awaited relations are carried over, since they may have come before the first layer.
        sdb::Reception fresh;
        fresh.newlyOutlined = std::move(m_reception->newlyOutlined);
        fresh.awaited = std::move(m_reception->awaited);
        *m_reception = std::move(fresh);
    }
    Register(layer);
}

void DVQ_Database::OnRenameLayer(const DVQ_BeoLayer& layer)
{
    // Gaps have to be skipped: their arrival is 0 by default, which would point to the layer that
    // arrived first.
    for (sdb::Reception::Layer& known : m_reception->layers)
        if (known.type != -1 && m_reception->layersByArrival[known.arrival].GetHandle() == layer.GetHandle())
            known.name = layer.GetShortName();
}

// A layer without a UID, such as "(All layers)", was never sent: no client means it by its number. Where a client has
// sent a layer of the same number, that one counts.
void DVQ_Database::RegisterLoadedLayers()
{
    std::vector<cHandle> stacked;
    for (DVQ_Stackup stackup; stackup.GetNext(this);)
        for (DVQ_BeoLayer layer; stackup.GetNextBeoLayer(&layer);)
            stacked.push_back(layer);

    // Register leaves a shared electrical number with the layer that comes first, so the order
    // within the stackups decides here.
    std::vector<DVQ_BeoLayer> layers = LayersInOrderOf(stacked, *this);
    std::erase_if(layers, [&](const DVQ_BeoLayer& layer) {
        std::int64_t uid;
        return !layer.GetUID(uid) || m_reception->HasLayer(layer.GetLayerNumber());
    });
    for (const DVQ_BeoLayer& layer : layers)
        Register(layer);
}

void DVQ_Database::Register(const DVQ_BeoLayer& layer)
{
    const int number = layer.GetLayerNumber();
    const int electricalNumber = layer.GetID();
    // The limits also bound the tables, to 65536 and 256 entries. An electrical number below 1
    // passes, but such a layer gets no place in electricalLayers.
    if (!layer.IsValid() || number < 0 || number > highestExchangeNumber || electricalNumber > highestElectricalNumber)
        return;

    sdb::Reception& known = *m_reception;
    if (known.layers.size() <= std::size_t(number))
        known.layers.resize(number + 1);
    sdb::Reception::Layer& exchanged = known.layers[number];
    // The type -1 marks a gap that resize has left. A layer that is sent again keeps its place in
    // the order of arrival, and only the handle there changes.
    if (exchanged.type == -1) {
        exchanged.arrival = known.layersByArrival.size();
        known.layersByArrival.emplace_back();
    }
    const auto* const former = std::exchange(known.layersByArrival[exchanged.arrival], layer).GetHandle();
    exchanged.name = layer.GetShortName(); // the end of a load puts the stackup's name in front
    exchanged.type = int(layer.GetLayerType());
    if (electricalNumber < 1)
        return;
    exchanged.electricalNumber = electricalNumber;

    // Exchange numbers 3 and 7 may both have the electrical number 2. If 3 came first, 7 stops
    // here. If 3 is then sent as a new object, the holder found is its own former one, and the new
    // object takes over.
    if (DVQ_BeoLayer first; GetLayer(electricalNumber, &first) && first.GetHandle() != former)
        return;
    if (known.electricalLayers.size() <= std::size_t(electricalNumber))
        known.electricalLayers.resize(electricalNumber + 1);
    known.electricalLayers[electricalNumber] = layer;
    known.bottomLayer = std::max(known.bottomLayer, electricalNumber);
}

std::vector<DVQ_BeoLayer> DVQ_Database::GetLayersInOrder() const
{
    return LayersInOrderOf(m_reception->layersByArrival, *this);
}

SYS_String DVQ_Database::GetLayerName(int exchangeNumber) const
{
    const auto& layers = m_reception->layers;
    // The cast turns a negative number into a huge one, so one comparison covers both ends.
    return std::size_t(exchangeNumber) < layers.size() ? layers[exchangeNumber].name : "";
}

int DVQ_Database::GetLayerType(int exchangeNumber) const
{
    const auto& layers = m_reception->layers;
    return std::size_t(exchangeNumber) < layers.size() ? layers[exchangeNumber].type : exchangeNumber;
}

std::uint64_t DVQ_Database::GetPhysicalLayerNumber(std::uint64_t exchangeNumber)
{
    const auto& layers = m_reception->layers;
    if (layers.empty())
        return exchangeNumber;
    // In the unsigned result, -1 is the highest value.
    return exchangeNumber < layers.size() ? std::uint64_t(layers[exchangeNumber].electricalNumber) : -1;
}

bool DVQ_Database::GetLayer(std::uint64_t electricalNumber, DVQ_BeoLayer* layer) const
{
    if (!layer)
        return false;
    const auto& layers = m_reception->electricalLayers;
    // The caller's layer is overwritten in any case, and is invalid when the answer is false.
    layer->SetHandle(electricalNumber < layers.size() ? layers[electricalNumber].GetHandle() : nullptr);
    if (layer->GetID() != int(electricalNumber)) // it has another one by now
        layer->Invalidate();
    return layer->IsValid();
}

void DVQ_Database::OnNamedAhead(DVQ_UID object)
{
    // The type is compared first, so the UID of another kind of object is never looked up as a
    // layer.
    if (DVQ_BeoLayer layer; object.type == layer.Facts.code && layer.GetByUID(object.id, this))
        sdb::Note::Write(layer, sdb::Note::IsNamedAhead, true);
}
