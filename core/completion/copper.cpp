#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "core/notes.h"
#include "platform/database/uid.h"
#include "schema/board/BeoConductiveShape.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPlaneData.h"
#include "schema/general/Area.h"

#include <algorithm>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

using Shape = SCL::cSharedPtr<iGeomIter>;

constexpr std::string_view spareName = "UnconCondShps";

// The name itself, or with a number as in "UnconCondShps_2".
bool IsSpareName(std::string_view name)
{
    if (!name.starts_with(spareName))
        return false;
    name.remove_prefix(spareName.size());
    return name.empty() || (name.size() > 1 && name[0] == '_' && name.find_first_not_of("0123456789", 1) == name.npos);
}

// The net for copper without one, if it has been made. A client's net may bear its name, but has no such UID.
DVQ_BeoNet FindSpareNet(const DVQ_Database& database)
{
    DVQ_BeoNet net;
    while (net.GetNext(&database))
        if (IsNumberedByDatabase(*net.GetHandle()) && IsSpareName(NameForClients(net)))
            break;
    return net;
}

DVQ_BeoNet MakeSpareNet(DVQ_Database& database)
{
    DVQ_BeoNet net;
    std::string name(spareName);
    for (int number = 1; net.GetByName(&database, name.c_str()); ++number)
        name = std::string(spareName) + '_' + std::to_string(number);
    if (database.IsDeletedByHost(&SchemaIds::DBUID_BeoNet, name))
        return {};

    net.Create(&database);
    if (std::int64_t uid; database.GetNextUID(&SchemaIds::DBUID_BeoNet, uid))
        net.SetUID(uid);
    net.SetName(name);
    net.SetUnconnected(1);
    return net;
}

struct LayerCopper {
    DVQ_BeoLayer layer;
    std::vector<cHandle> sources;
};

struct NetCopper {
    DVQ_BeoNet net;
    bool needsNet;
    std::vector<LayerCopper> layers;
};

// The sources of copper by net and layer, each in the order in which it is first met. They are gathered before anything
// is made: whoever listens to that may change the design.
class Sources {
public:
    explicit Sources(const DVQ_Database& database) : m_spareNet(FindSpareNet(database))
    {
        AddAll<DVQ_BeoConductiveShape>(database);
        AddAll<DVQ_BeoPlaneData>(database);
    }

    std::vector<NetCopper>& Nets() { return m_nets; }
    // The net for copper without one, if there is no such copper any more.
    DVQ_BeoNet IdleNet() const { return m_places.contains(m_spareNet.GetHandle()) ? DVQ_BeoNet() : m_spareNet; }

private:
    template <class Source> void AddAll(const DVQ_Database& database)
    {
        for (Source source; source.GetNext(&database);) {
            DVQ_BeoNet net;
            NetCopper& copper = CopperOf(source.GetBeoNet(&net) ? net : m_spareNet);
            if (DVQ_BeoLayer layer; source.GetBeoLayer(&layer) && source.GetGeometry(nullptr))
                CopperOn(layer, copper).sources.push_back(source);
        }
    }

    NetCopper& CopperOf(const DVQ_BeoNet& net)
    {
        const auto [place, isNew] = m_places.try_emplace(net.GetHandle(), m_nets.size());
        if (isNew)
            m_nets.push_back({net, !net.IsValid(), {}});
        return m_nets[place->second];
    }

    static LayerCopper& CopperOn(const DVQ_BeoLayer& layer, NetCopper& copper)
    {
        const auto known = std::ranges::find(copper.layers, layer.GetHandle(),
                                             [](const LayerCopper& other) { return other.layer.GetHandle(); });
        return known != copper.layers.end() ? *known : copper.layers.emplace_back(LayerCopper{layer, {}});
    }

    const DVQ_BeoNet m_spareNet;
    std::vector<NetCopper> m_nets;
    std::unordered_map<const iDBObject*, std::size_t> m_places;
};

template <class Visit> void ForShapes(const std::vector<cHandle>& sources, Visit visit)
{
    for (const cHandle& source : sources)
        if (Shape shape; source.IsValid() && source.GetHandle()->GetShape(shape.Receive()))
            visit(*shape);
}

std::vector<Shape> PiecesOf(const std::vector<cHandle>& sources)
{
    SCL::cSharedPtr<iGeomConvertor> all;
    GetGeomEngine()->CreateConvertor(all.Receive());
    ForShapes(sources, [&](iGeomIter& shape) { all->AddGeometry(&shape); });

    std::vector<Shape> pieces;
    if (Shape merged; all->Merge(merged.Receive()))
        for (bool more = merged->GetFirstGeom(); more; more = merged->GetNextGeom())
            merged->GetGeomIter(pieces.emplace_back().Receive());
    return pieces;
}

// Those that may touch the copper.
Shape AntipadsAt(iGeomIter& copper, iGeomLayer* layer)
{
    // A key that isn't registered would find the shapes without a key: the copper itself.
    const DBUID& key = DVQ_Database::DBUID_Antipad;
    double left, bottom, right, top;
    Shape antipads;
    if (layer && key.id >= 0 && GetGeomEngine()->GetExtents(&copper, left, bottom, right, top))
        layer->GetObjects(left, bottom, right, top, &key, 0, antipads.Receive());
    return antipads;
}

Shape WithoutAntipads(const Shape& piece, iGeomLayer* layer)
{
    const Shape antipads = AntipadsAt(*piece, layer);
    if (!antipads)
        return piece;
    SCL::cSharedPtr<iGeomConvertor> cutter;
    GetGeomEngine()->CreateConvertor(cutter.Receive());
    cutter->AddGeometry(antipads.get());
    Shape rest;
    cutter->SubtractFrom(piece.get(), rest.Receive());
    return rest;
}

// The same for as many areas on the layer that are made from the same copper and antipads.
std::int64_t HashOf(const std::vector<cHandle>& sources, iGeomLayer* layer, std::size_t count)
{
    iGeomEngine& engine = *GetGeomEngine();
    std::uint64_t hash = count * 31 + reinterpret_cast<std::uint64_t>(layer);
    ForShapes(sources, [&](iGeomIter& shape) {
        for (const std::int64_t part : {engine.HashOf(&shape), engine.HashOf(AntipadsAt(shape, layer).get())})
            hash = hash * 31 + std::uint64_t(part);
    });
    return std::int64_t(hash | 1); // none is 0
}

void MakeAreas(const DVQ_Database& design, DVQ_BeoNet& net, LayerCopper& made)
{
    const std::vector<Shape> pieces = PiecesOf(made.sources);
    iGeomLayer* const place = design.GetGeomLayer(made.layer.GetID());
    const std::int64_t hash = HashOf(made.sources, place, pieces.size());
    for (const Shape& piece : pieces) {
        if (!net.IsValid() || !made.layer.IsValid())
            return;
        DVQ_Area area;
        area.Create(&design);
        Note::Write(area, Note::MadeFrom, hash);
        net.IncludeArea(area);
        made.layer.IncludeArea(area);
        area.SetGeometry(WithoutAntipads(piece, place).get(), place, nullptr);
    }
}

bool IsToBeReplaced(const DVQ_Area& area)
{
    return Note::Read<std::int64_t>(area, Note::MadeFrom) && !area.IsModified();
}

// The areas that the last end of a load has made, unless a user has changed them.
class FormerAreas {
public:
    explicit FormerAreas(const DVQ_Database& design)
        : m_design(design), m_all(AllWhere<DVQ_Area>(design, IsToBeReplaced))
    {
        for (DVQ_Area& area : m_all) {
            DVQ_BeoNet net;
            DVQ_BeoLayer layer;
            area.GetBeoNet(&net);
            area.GetBeoLayer(&layer);
            m_places[{net.GetHandle(), layer.GetHandle()}].push_back(&area);
        }
    }

    // Those of a net on a layer stay if they would become the same.
    bool Keep(const DVQ_BeoNet& net, const LayerCopper& copper)
    {
        const auto found = m_places.find({net.GetHandle(), copper.layer.GetHandle()});
        if (!net.IsValid() || found == m_places.end())
            return false;
        const std::vector<DVQ_Area*>& areas = found->second;
        iGeomLayer* const place = m_design.GetGeomLayer(copper.layer.GetID());
        const std::int64_t hash = HashOf(copper.sources, place, areas.size());
        for (const DVQ_Area* area : areas)
            if (Note::Read<std::int64_t>(*area, Note::MadeFrom) != hash)
                return false;
        for (DVQ_Area* area : areas)
            area->Invalidate(); // so it isn't deleted with the others
        return true;
    }

    void DeleteOthers()
    {
        for (DVQ_Area& area : m_all)
            area.Delete();
    }

private:
    const DVQ_Database& m_design;
    std::vector<DVQ_Area> m_all;
    std::map<std::pair<const iDBObject*, const iDBObject*>, std::vector<DVQ_Area*>> m_places; // by net and layer
};

} // namespace

void BuildCopperAreas(DVQ_Database& design)
{
    Sources sources(design);
    FormerAreas former(design);
    for (auto& [net, needsNet, layers] : sources.Nets())
        std::erase_if(layers, [&](const LayerCopper& copper) { return former.Keep(net, copper); });
    former.DeleteOthers();

    if (DVQ_BeoNet idle = sources.IdleNet(); !idle.GetAreaCount() && !idle.GetGoAttributeCount() && !idle.IsModified())
        idle.Delete();
    for (auto& [net, needsNet, layers] : sources.Nets()) {
        if (needsNet)
            net = MakeSpareNet(design);
        for (LayerCopper& copper : layers)
            MakeAreas(design, net, copper);
    }
}

} // namespace sdb
