#include "core/default_stackup.h"
#include "core/exchange_database.h"
#include "core/notes.h"
#include "platform/database/author.h"
#include "schema/board/BeoLayer.h"

#include <unordered_set>
#include <utility>

using namespace qor_ns;
using SDBAIF::iDBObject;
using SYSDB::External::cHandle;

namespace {

constexpr int highestExchangeNumber = 0xFFFF;
constexpr int highestElectricalNumber = 0xFF;

} // namespace

DVQ_Database::DBUID DVQ_Database::DBUID_Antipad{"Antipad"};

int DVQ_Database::OnStartLoad()
{
    Init(sdb::DefaultLayerCount, sdb::DefaultStackupName);
    return 0;
}

void DVQ_Database::Init(int layerCount, const char* stackupName)
{
    SetGeomStackup(stackupName, std::uint64_t(layerCount));

    // What belongs to no single layer lies on the layer 0.
    const SDBAIF::Authorship client(SDBAIF::Author::Client);
    DVQ_BeoLayer allLayers;
    if (!allLayers.Get(0, this)) {
        allLayers.Create(this);
        allLayers.SetName("(All layers)");
        allLayers.SetID(0);
    }

    m_reception->layers.clear();
    m_reception->electricalLayers.clear();
    m_reception->bottomLayer = -1;
}

void DVQ_Database::OnAddLayer(const DVQ_BeoLayer& layer)
{
    const int number = layer.GetLayerNumber();
    const int electricalNumber = layer.GetID();
    if (!layer.IsValid() || number < 0 || number > highestExchangeNumber || electricalNumber > highestElectricalNumber)
        return;

    sdb::Reception& known = *m_reception;
    if (known.layers.empty()) // a load without layers leaves them in their order
        known.layersByArrival.clear();
    if (known.layers.size() <= std::size_t(number))
        known.layers.resize(number + 1);
    sdb::Reception::Layer& exchanged = known.layers[number];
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

    if (DVQ_BeoLayer first; GetLayer(electricalNumber, &first) && first.GetHandle() != former)
        return;
    if (known.electricalLayers.size() <= std::size_t(electricalNumber))
        known.electricalLayers.resize(electricalNumber + 1);
    known.electricalLayers[electricalNumber] = layer;
    known.bottomLayer = std::max(known.bottomLayer, electricalNumber);
}

std::vector<DVQ_BeoLayer> DVQ_Database::GetLayersInOrder() const
{
    std::vector<const cHandle*> arrived;
    std::unordered_set<const iDBObject*> seen;
    for (const cHandle& layer : m_reception->layersByArrival)
        if (layer.IsValid() && seen.insert(layer.GetHandle()).second)
            arrived.push_back(&layer);

    std::vector<DVQ_BeoLayer> layers;
    auto next = arrived.begin();
    for (DVQ_BeoLayer layer; layer.GetNext(this);) {
        layers.push_back(layer);
        if (seen.contains(layer.GetHandle()))
            layers.back().SetHandle((*next++)->GetHandle());
    }
    return layers;
}

SYS_String DVQ_Database::GetLayerName(int exchangeNumber) const
{
    const auto& layers = m_reception->layers;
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
    return exchangeNumber < layers.size() ? std::uint64_t(layers[exchangeNumber].electricalNumber) : -1;
}

bool DVQ_Database::GetLayer(std::uint64_t electricalNumber, DVQ_BeoLayer* layer) const
{
    if (!layer)
        return false;
    const auto& layers = m_reception->electricalLayers;
    layer->SetHandle(electricalNumber < layers.size() ? layers[electricalNumber].GetHandle() : nullptr);
    if (layer->GetID() != int(electricalNumber)) // it has another one by now
        layer->Invalidate();
    return layer->IsValid();
}

void DVQ_Database::OnNamedAhead(DVQ_UID object)
{
    if (DVQ_BeoLayer layer; object.type == layer.Facts.code && layer.GetByUID(object.id, this))
        sdb::Note::Write(layer, sdb::Note::IsNamedAhead, true);
}
