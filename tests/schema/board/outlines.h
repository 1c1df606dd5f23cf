#pragma once

#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/models/CompGeometryGroup.h"
#include "schema/models/CompPlacementOutline.h"
#include "tests/schema/client.h"

// Tests draw outlines as lines of two points, which show every mirror and turn, and read them as texts:
//
//     1: 0,0 10,0; 5,5 5,9      two lines on the geometry layer 1
namespace outlines {

// In the units of the database.
inline client::Call LineOn(int layer, DVQ_Point from, DVQ_Point to)
{
    return client::Shape(
        DVQ_Geometry().SetLayer(layer).Add(DVQ_Polyline::Line({{from.x * 10, from.y * 10}, {to.x * 10, to.y * 10}})));
}

template <class T> std::string ShapeOf(const T& object)
{
    qor_ns::SCL::cSharedPtr<sdb::iGeomIter> shape;
    qor_ns::SCL::cSharedPtr<sdb::iGeomLayer> layer;
    if (!object.GetGeometry(shape.Receive(), layer.Receive()))
        return "";
    std::string text = layer ? std::to_string(layer->GetNumber()) + ":" : "nowhere:";
    for (bool hasFigure = shape->GetFirstGeom(); hasFigure; hasFigure = shape->GetNextGeom()) {
        double x, y;
        for (bool hasVertex = shape->GetFirstVertex(x, y); hasVertex; hasVertex = shape->GetNextVertex(x, y))
            text += qor_ns::FormattedString(" %g,%g", x + 0.0, y + 0.0); // never -0
        text += ';';
    }
    text.pop_back();
    return text;
}

inline std::string OutlineOf(const DVQ_BeoComponent& component)
{
    DVQ_CompPlacementOutline outline;
    return component.GetCompPlacementOutline(&outline) ? ShapeOf(outline) : "none";
}

using Groups = std::vector<std::string>;

inline Groups GroupsOf(const DVQ_BeoComponent& component)
{
    Groups groups;
    for (DVQ_CompGeometryGroup group; component.GetNextCompGeometryGroup(&group);)
        groups.push_back("'" + group.GetName() + "' " + ShapeOf(group));
    return groups;
}

// The electrical number, or -1.
inline int LayerOf(const DVQ_BeoComponent& component)
{
    DVQ_BeoLayer layer;
    return component.GetBeoLayer(&layer) ? layer.GetID() : -1;
}

} // namespace outlines
