/*
 * Turns the geometry of a trace into the objects that describe it. The centre line is cut into
 * steps, and each step makes one original path with an outline. Below that, a line makes one path
 * and an arc several straight ones, each with its own outline and end points. A new geometry
 * replaces the former original paths. Nets and layers take in the paths as they are made, while
 * JoinNet moves existing ones when the net relation arrives later.
 */
#include "schema/board/BeoTrace.h"

#include "core/exchange_database.h"
#include "core/input_geometry.h"
#include "schema/analysis/OriginalPath.h"
#include "schema/analysis/OriginalPathOutline.h"
#include "schema/analysis/Path.h"
#include "schema/analysis/PathOutline.h"
#include "schema/analysis/Trace.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoTieleg.h"
#include "schema/common/children.h"

#include <cmath>
#include <numbers>
#include <vector>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

using Shape = SCL::cSharedPtr<iInputGeomIter>;

// How far the straight pieces may leave an arc.
constexpr double arcTolerance = 127;

// One move from vertex to vertex, either straight or along an arc; centre and radius count only
// where isArc is set.
struct Step {
    SYS_DoublePoint start;
    SYS_DoublePoint end;
    bool isArc = false;
    SYS_DoublePoint centre = {};
    double radius = 0; // negative where the arc runs clockwise
};

// The steps of the current figure that lead anywhere.
void AddSteps(SDBAIF::iGeomConvertor& figure, std::vector<Step>& steps)
{
    Step step;
    if (!figure.GetFirstVertex(step.start.x, step.start.y))
        return;
    for (;; step.start = step.end) {
        // The arc has to be asked for before GetNextVertex moves on, as it belongs to the step
        // that leaves the current vertex.
        step.isArc = figure.GetArc(step.centre.x, step.centre.y, step.radius);
        if (!figure.GetNextVertex(step.end.x, step.end.y))
            return;
        // A step that ends where it began is left out, so the arc sweep needs no case for a full
        // circle.
        if (step.start != step.end)
            steps.push_back(step);
    }
}

std::vector<Step> StepsOf(iInputGeomIter* geometry, bool approximateArcs)
{
    SCL::cSharedPtr<iGeomConvertor> figures;
    GetGeomEngine()->CreateConvertor(figures.Receive());
    figures->AddGeometry(geometry);
    // With false, arcs come back whole, as steps with isArc set; with true, they come as straight
    // pieces within arcTolerance.
    figures->SetApproximateArcs(approximateArcs);
    figures->SetTolerance(arcTolerance);

    std::vector<Step> steps;
    for (bool more = figures->GetFirstGeom(); more; more = figures->GetNextGeom())
        AddSteps(*figures, steps);
    return steps;
}

// Less than a full turn; negative where the arc runs clockwise.
double ComputeArcSweep(const Step& arc)
{
    const auto angleOf = [&](SYS_DoublePoint end) { return std::atan2(end.y - arc.centre.y, end.x - arc.centre.x); };
    const double turn = arc.radius < 0 ? -2 * std::numbers::pi : 2 * std::numbers::pi;
    const double sweep = angleOf(arc.end) - angleOf(arc.start);
    // The difference of two atan2 angles may have the wrong sign for the direction, and a full
    // turn then corrects it. Counter-clockwise from 170 to -170 degrees gives -340, and adding 360
    // makes it 20. Clockwise from 0 to 90 gives 90, and adding -360 makes it -270.
    return sweep * turn < 0 ? sweep + turn : sweep;
}

Shape MakeSegmentShape(iGeomEngine* engine, const Step& step, double width)
{
    Shape shape;
    engine->StartPath(shape.Receive(), step.start.x, step.start.y, width, true, false);
    if (step.isArc)
        engine->AddArc(shape.get(), step.centre.x, step.centre.y, ComputeArcSweep(step));
    engine->AddLineTo(shape.get(), step.end.x, step.end.y); // an arc hits its end only nearly
    return shape;
}

Shape OutlineOf(iGeomEngine* engine, const Shape& stroke)
{
    Shape outline;
    engine->CreateWidthIterator(outline.Receive(), stroke.get(), 0);
    return outline;
}

template <class T> void SetEnds(T& object, SYS_DoublePoint start, SYS_DoublePoint end)
{
    object.SetEnd(start.GetSysPoint(), 0);
    object.SetEnd(end.GetSysPoint(), 1);
}

// The tie leg takes the paths that the trace has now, but none that a later geometry makes.
void HandPathsTo(DVQ_BeoTieleg& leg, const DVQ_BeoTrace& trace)
{
    // Original paths and their paths are both handed over, so the leg reaches the pieces of an arc
    // directly.
    for (DVQ_OriginalPath original; trace.GetNextOriginalPath(&original);) {
        leg.SetOriginalPath(original);
        for (DVQ_Path path; original.GetNextPath(&path);)
            leg.SetPath(path);
    }
}

// Where there is no net, the child leaves the one that it has.
void PutInto(const DVQ_BeoNet& net, const DBUID& relation, const SYSDB::External::cHandle& child)
{
    if (net.IsValid())
        net.GetHandle()->Include(&relation, child.GetHandle());
    else if (iDBObject* former = child.IsValid() ? child.GetHandle()->GetParent(&relation) : nullptr)
        former->Exclude(&relation, child.GetHandle());
}

} // namespace

// A step together with the pen width of the whole trace, which the step itself doesn't know.
struct DVQ_BeoTrace::tSeg : Step {
    int width;
};

void DVQ_BeoTrace::OnAddGeometry(DVQ_Geometry* geometry, DVQ_Database* database)
{
    if (!geometry || !database)
        return;
    const std::uint64_t layerNumber = database->GetPhysicalLayerNumber(geometry->GetLayer());
    // The former paths go before the layer is tested, so a geometry on a layer below 1 leaves the
    // trace without any. ChildrenOf collects them first, because deleting a child would break a
    // walk along the relation.
    for (auto& original : sdb::ChildrenOf<DVQ_OriginalPath>(*this, SchemaIds::DBUID_BeoTrace_OriginalPath))
        original.Delete(); // with its outline, its paths and what those have
    if (std::int64_t(layerNumber) < 1)
        return;

    DVQ_BeoNet net;
    GetBeoNet(&net);
    DVQ_NativeInputGeomIter centreLine(geometry);
    const int width = int(centreLine.GetWidth()); // before a figure is chosen, that of the whole geometry
    for (const Step& step : StepsOf(&centreLine, false))
        if (IsValid())
            AddGeometryInternal({step, width}, layerNumber, net, database);
}

// Makes the original path for one step, which keeps an arc as an arc, and then the straight paths
// below it.
void DVQ_BeoTrace::AddGeometryInternal(const tSeg& segment, std::uint64_t layerNumber, DVQ_BeoNet& net,
                                       DVQ_Database* database)
{
    iGeomEngine* const engine = GetGeomEngine();
    iGeomLayer* const geomLayer = database->GetGeomLayer(layerNumber);
    DVQ_BeoLayer layer;
    database->GetLayer(layerNumber, &layer);
    const Shape stroke = MakeSegmentShape(engine, segment, segment.width);

    DVQ_OriginalPath original;
    original.Create(database);
    original.SetGeometry(stroke.get(), geomLayer, nullptr);
    // If the trace has been deleted meanwhile, the original path is deleted too, and its handle
    // may be invalid in the lines that follow.
    IncludeOrDelete(*this, SchemaIds::DBUID_BeoTrace_OriginalPath, original);
    net.IncludeOriginalPath(original);

    DVQ_OriginalPathOutline outline;
    outline.Create(database);
    IncludeOrDelete(original, SchemaIds::DBUID_OriginalPath_OriginalPathOutline, outline);
    outline.SetGeometry(OutlineOf(engine, stroke).get(), geomLayer, nullptr);

    layer.IncludeOriginalPath(original);
    SetEnds(original, segment.start, segment.end);

    // The one piece of a line counts as an approximation, too.
    const auto createPaths = [&](const Step& piece) {
        CreatePaths(original, engine, piece.start, piece.end, geomLayer, layer, net, segment.width, database, true);
    };
    if (!segment.isArc)
        return createPaths(segment);
    // The arc is cut from the finished stroke, so its pieces follow the shape that the original
    // path has stored, including the closing line to the exact end.
    for (const Step& piece : StepsOf(stroke.get(), true))
        createPaths(piece);
}

void DVQ_BeoTrace::CreatePaths(DVQ_OriginalPath& original, iGeomEngine* engine, SYS_DoublePoint start,
                               SYS_DoublePoint end, iGeomLayer* geomLayer, DVQ_BeoLayer& layer, DVQ_BeoNet& net,
                               int width, DVQ_Database* database, bool isArcApproximation)
{
    // Only the end points are given, so isArc keeps its default of false and the piece is
    // straight.
    const Shape stroke = MakeSegmentShape(engine, {start, end}, width);

    DVQ_Path path;
    path.Create(database);
    IncludeOrDelete(original, SchemaIds::DBUID_OriginalPath_Path, path);
    path.SetWidth(width);
    // The path takes the mark from the trace as it is now, so SetTieLeg has to come before the
    // geometry.
    path.SetTieLeg(IsTieLeg());
    path.SetArcApproximation(isArcApproximation);
    path.SetGeometry(stroke.get(), geomLayer, nullptr);

    DVQ_PathOutline outline;
    outline.Create(database);
    outline.SetGeometry(OutlineOf(engine, stroke).get(), geomLayer, nullptr);
    IncludeOrDelete(path, SchemaIds::DBUID_Path_PathOutline, outline);
    layer.IncludePath(path);

    DVQ_Trace record;
    record.Create(database);
    SetEnds(record, start, end);
    SetEnds(path, start, end);
    IncludeOrDelete(path, SchemaIds::DBUID_Path_Trace, record);
    net.IncludePath(path);
}

// Moves the trace, its original paths and their paths together, as the net holds each kind in a
// relation of its own. An invalid net takes all of them out of their former one.
void DVQ_BeoTrace::JoinNet(DVQ_BeoNet& net)
{
    PutInto(net, SchemaIds::DBUID_BeoNet_BeoTrace, *this);
    for (DVQ_OriginalPath original; GetNextOriginalPath(&original);) {
        PutInto(net, SchemaIds::DBUID_BeoNet_OriginalPath, original);
        for (DVQ_Path path; original.GetNextPath(&path);)
            PutInto(net, SchemaIds::DBUID_BeoNet_Path, path);
    }
}

int DVQ_BeoTrace::DVQLoader::OnAddParentRelation(DVQ_UID parent)
{
    const int answer = OwnLoader::OnAddParentRelation(parent);
    if (DVQ_BeoNet net; parent.type == net.Facts.code) {
        Find(parent, &net); // none while the host has deleted it
        Current().JoinNet(net);
    }
    // Applies where the parent is a tie leg; for other types Find fails. The base loader has made
    // the relation by then.
    if (DVQ_BeoTieleg leg; Find(parent, &leg))
        HandPathsTo(leg, Current());
    return answer;
}

int DVQ_BeoTrace::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    if (!Current().IsValid())
        return Refused;
    // A null geometry is accepted, too, and leaves the present paths as they are.
    Current().OnAddGeometry(geometry, &Exchange());
    return Accepted;
}
