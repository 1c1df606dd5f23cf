#pragma once

#include "schema/analysis/OriginalPath.h"
#include "schema/analysis/OriginalPathOutline.h"
#include "schema/analysis/Path.h"
#include "schema/analysis/PathOutline.h"
#include "schema/analysis/Trace.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoTieleg.h"
#include "schema/board/BeoTrace.h"
#include "tests/schema/client.h"

// The tests of traces and other copper share this.
namespace routing {

using client::Design;

// Layers by their numbers in the exchange, which are also their UIDs. The first three have the electrical numbers 1, 2
// and 3, but the third has no BeoLayer any more.
enum Layer { Top = 11, Bottom, Deleted, Silk, Beyond };

inline void ReceiveLayers(Design& design)
{
    for (const auto& [number, electrical] : {std::pair{Top, 1}, {Bottom, 2}, {Deleted, 3}, {Silk, 0}})
        design.ReceiveLayer(number, electrical);
    design.OnDeleteObject(client::Uid<DVQ_BeoLayer>(Deleted));
}

// With 20 units of width in the database.
inline client::Call Track(const DVQ_Polyline& line, int layer = Top)
{
    return client::Shape(DVQ_Geometry().SetLayer(layer).SetWidth(200).Add(line));
}
inline client::Call Track(int steps, int layer = Top)
{
    DVQ_Polyline line;
    for (int i = 0; i <= steps; ++i)
        line.LineTo({1000 * i, 0});
    return Track(line, layer);
}

constexpr int None = -1;

// The number of the geometry layer that the object's shape lies on.
inline int GeomLayerOf(const sdb::Handle& object)
{
    qor_ns::SCL::cSharedPtr<sdb::iGeomLayer> layer;
    return object.GetHandle()->GetShape(nullptr, layer.Receive()) && layer ? layer->GetNumber() : None;
}

// The UID of its BeoLayer.
template <class T> int LayerOf(const T& object)
{
    DVQ_BeoLayer layer;
    std::int64_t uid;
    return object.GetBeoLayer(&layer) && layer.GetUID(uid) ? int(uid) : None;
}

inline qor_ns::SYS_Box ExtentsOf(const sdb::Handle& object)
{
    qor_ns::SYS_Box box;
    object.GetExtents(&box);
    return box;
}

// How many original paths and paths.
using Counts = std::pair<std::int64_t, std::int64_t>;

template <class T> Counts PathsIn(const T& holder)
{
    return {holder.GetOriginalPathCount(), holder.GetPathCount()};
}

// Also checks that there are as many outlines and trace records as they need.
inline Counts PathsIn(const Design& design)
{
    const Counts counts = {SDB_OriginalPath::GetCount(&design), SDB_Path::GetCount(&design)};
    EXPECT_EQ(counts, Counts(SDB_OriginalPathOutline::GetCount(&design), SDB_PathOutline::GetCount(&design)));
    EXPECT_EQ(counts.second, SDB_Trace::GetCount(&design));
    return counts;
}

} // namespace routing
