/*
 * Offers the geometry services through one shared engine object, which has no state of its own.
 * Extents, widening, text and hash first read the caller's iterator in full into a Geometry and
 * work on that copy. Drawn paths are different: StartPath makes one, and AddLineTo and AddArc then
 * extend that same object, so StartPath has to come first.
 */
#include "platform/core/lasting.h"
#include "platform/database/geometry/convertor.h"
#include "platform/database/geometry/extents.h"
#include "platform/database/geometry/outline.h"
#include "platform/database/geometry/path.h"
#include "platform/database/geometry/shape.h"
#include "platform/database/geometry/text.h"
#include "platform/database/geometry/union.h"

#include <algorithm>
#include <cmath>

namespace qor_ns::SDBAIF {

namespace {

// The area that an outline covers with its holes, as filled polygons. The outline stays as it is when the widths add
// nothing to it.
Geometry Widen(Geometry part)
{
    if (std::ranges::none_of(part, [](const Figure& figure) { return figure.width > 0; }))
        return part;
    // A part with holes goes through Unite in any case, a lone outline only when ExactOutline
    // gives nothing.
    Geometry outline = part.size() == 1 ? ExactOutline(part[0]) : Geometry();
    if (!outline.empty())
        return outline;
    // The pieces follow one another in their own order, since a hole belongs to the outline before
    // it.
    for (Geometry& piece : Unite({part}))
        std::ranges::move(piece, std::back_inserter(outline));
    std::ranges::for_each(outline, MakePolygon);
    return outline;
}

// Puts all numbers on a grid with so many steps in a unit.
void Round(Geometry& geometry, bool absolute, double steps, double scale)
{
    Vertex origin;
    // This has to be a copy, because the loop below changes that vertex as well: it becomes 0, 0,
    // and the rest lies relative to it. For a circle it is the centre.
    if (!absolute && !geometry.empty())
        origin = geometry[0].vertices[0];
    const auto round = [&](double& number, double zero) {
        // With 100 steps and a scale of 0.001, 12346 becomes 1234.6 steps, is rounded to 1235 and
        // ends as 12.35.
        number = std::round((number - zero) * scale * steps) / steps + 0.0; // never -0
    };
    for (Figure& figure : geometry) {
        // Widths and radii are lengths, so the origin isn't taken off.
        round(figure.width, 0);
        for (Vertex& vertex : figure.vertices) {
            round(vertex.x, origin.x);
            round(vertex.y, origin.y);
            round(vertex.centreX, origin.x);
            round(vertex.centreY, origin.y);
            round(vertex.radius, 0);
        }
    }
}

class Engine : public iGeomEngine {
public:
    bool CreateConvertor(iGeomConvertor** convertor) override
    {
        const SCL::cSharedPtr<iGeomConvertor> created(new Convertor);
        return SCL::AssignRef(convertor, created.get());
    }

    bool GetExtents(iInputGeomIter* geometry, double& left, double& bottom, double& right, double& top) override
    {
        Extents extents;
        if (geometry)
            for (const Figure& figure : ReadGeometry(*geometry))
                if (!figure.IsCut())
                    extents.Add(figure);
        // Without a geometry, or with nothing but filled holes, the box stays invalid: the answer
        // is false and the four sides keep their values.
        return extents.Get(left, bottom, right, top);
    }

    bool CreateInputIterator(iInputGeomIter** copy, iGeomIter* geometry) override
    {
        return geometry && HandOut(ReadGeometry(*geometry), copy);
    }

    bool CreateWidthIterator(iInputGeomIter** outline, iInputGeomIter* geometry, double extraWidth) override
    {
        if (!geometry)
            return false;
        Geometry widened;
        // Each outline is widened together with its holes, so that their widths narrow the holes.
        for (Geometry& part : Parts(ReadGeometry(*geometry))) {
            // A negative width counts as 0 here: -50 with 200 extra gives 200, while 300 gives
            // 500, which is 100 more on each side. Without a positive extra width all widths stay,
            // negative ones included.
            for (Figure& figure : part)
                figure.width = extraWidth > 0 ? std::max(figure.width, 0.0) + extraWidth : figure.width;
            std::ranges::move(Widen(std::move(part)), std::back_inserter(widened));
        }
        return HandOut(std::move(widened), outline);
    }

    bool CreateStroke(iInputGeomIter** stroke, double x1, double y1, double x2, double y2, double width, bool open,
                      bool filled) override
    {
        // The second call needs the path that the first one puts in the slot, so it must not run
        // if that fails.
        return StartPath(stroke, x1, y1, width, open, filled) && AddLineTo(*stroke, x2, y2);
    }

    bool StartPath(iInputGeomIter** path, double x, double y, double width, bool open, bool filled) override
    {
        const SCL::cSharedPtr<iInputGeomIter> created(new DrawnPath(x, y, width, open, filled));
        return SCL::AssignRef(path, created.get());
    }

    bool AddArc(iInputGeomIter* path, double centreX, double centreY, double sweep) override
    {
        // The cast gives null for null and for iterators of another class, so only a path from
        // StartPath can grow.
        const auto own = dynamic_cast<DrawnPath*>(path);
        return own && own->AddArc(centreX, centreY, sweep);
    }

    bool AddLineTo(iInputGeomIter* path, double x, double y) override
    {
        const auto own = dynamic_cast<DrawnPath*>(path);
        return own && own->AddLineTo(x, y);
    }

    SYS_String GeometryToText(iInputGeomIter* geometry, bool absolute, int decimals, double scale) override
    {
        if (!geometry)
            return {};
        Geometry figures = ReadGeometry(*geometry);
        Round(figures, absolute, std::pow(10, decimals), scale);
        return TextOf(figures);
    }

    std::int64_t HashOf(iInputGeomIter* geometry) override
    {
        // std::hash promises equal results only within one run of the program. The 0 for no
        // geometry may also be the hash of a real one.
        return geometry ? std::int64_t(std::hash<std::string>()(EncodeShape(ReadGeometry(*geometry)))) : 0;
    }
};

} // namespace

iGeomEngine* GetGeomEngine()
{
    // Built at the first call, and only once even when several threads make it together.
    static Engine& engine = Lasting([] { return Engine(); });
    return &engine;
}

} // namespace qor_ns::SDBAIF
