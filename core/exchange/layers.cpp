#include "core/default_stackup.h"
#include "core/exchange_database.h"
#include "platform/database/author.h"
#include "schema/board/BeoLayer.h"

using namespace qor_ns;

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
    InitID(&DBUID_Antipad, true);
    SetGeomStackup(stackupName, std::uint64_t(layerCount));

    // What belongs to no single layer lies on the layer 0.
    const SDBAIF::Authorship client(SDBAIF::Author::Client);
    DVQ_BeoLayer allLayers;
    if (!allLayers.Get(0, this)) {
        allLayers.Create(this);
        allLayers.SetName("(All layers)");
        allLayers.SetID(0);
    }

    ForgetLayers();
}

void DVQ_Database::ForgetLayers()
{
    m_layers.clear();
    m_electricalLayers.clear();
    m_bottomLayer = -1;
}

void DVQ_Database::OnAddLayer(const DVQ_BeoLayer& layer)
{
    const int number = layer.GetLayerNumber();
    const int electricalNumber = layer.GetID();
    if (!layer.IsValid() || number < 0 || number > highestExchangeNumber || electricalNumber > highestElectricalNumber)
        return;

    if (m_layers.size() <= std::size_t(number))
        m_layers.resize(number + 1);
    ExchangedLayer& exchanged = m_layers[number];
    exchanged.name = layer.GetShortName(); // the end of a load puts the stackup's name in front
    exchanged.type = int(layer.GetLayerType());
    if (electricalNumber < 1)
        return;
    exchanged.electricalNumber = electricalNumber;

    DVQ_BeoLayer first;
    if (GetLayer(electricalNumber, &first) && first.GetID() == electricalNumber)
        return;
    if (m_electricalLayers.size() <= std::size_t(electricalNumber))
        m_electricalLayers.resize(electricalNumber + 1);
    m_electricalLayers[electricalNumber] = layer;
    m_bottomLayer = std::max(m_bottomLayer, electricalNumber);
}

SYS_String DVQ_Database::GetLayerName(int exchangeNumber) const
{
    return std::size_t(exchangeNumber) < m_layers.size() ? m_layers[exchangeNumber].name : "";
}

int DVQ_Database::GetLayerType(int exchangeNumber) const
{
    return std::size_t(exchangeNumber) < m_layers.size() ? m_layers[exchangeNumber].type : exchangeNumber;
}

std::uint64_t DVQ_Database::GetPhysicalLayerNumber(std::uint64_t exchangeNumber)
{
    if (m_layers.empty())
        return exchangeNumber;
    return exchangeNumber < m_layers.size() ? std::uint64_t(m_layers[exchangeNumber].electricalNumber) : -1;
}

bool DVQ_Database::GetLayer(std::uint64_t electricalNumber, DVQ_BeoLayer* layer) const
{
    if (!layer)
        return false;
    const bool isKnown = electricalNumber < m_electricalLayers.size();
    layer->SetHandle(isKnown ? m_electricalLayers[electricalNumber].GetHandle() : nullptr);
    return layer->IsValid();
}

void DVQ_Database::OnNamedAhead(DVQ_UID object)
{
    if (object.type == SDB_BeoLayer::Facts.code)
        GetByUID(&DBUID_BeoLayer, object.id, m_waitingLayers[object.id]);
}

bool DVQ_Database::TakeWaitingLayer(std::int64_t uid, DVQ_BeoLayer* layer)
{
    const auto waiting = m_waitingLayers.extract(uid);
    return waiting && layer && layer->GetByUID(uid, this) && layer->GetHandle() == waiting.mapped().GetHandle();
}
