/*
 * Turns sent geometry into polygons and measures copper by area, border length and number of
 * outlines and holes. A Ring follows one closed line and gathers a signed area and a length, which
 * AddRing puts into the totals. Arcs are measured as true arcs, polygons by their corners, so
 * Matches leaves room for a difference in area.
 */
#include "benchmarks/polygons.h"

#include "core/input_geometry.h"

#include <cmath>
#include <numbers>

namespace {

// Measures a closed line, side by side.
struct Ring {
    double x, y;
    double area = 0;
    double length = 0;

    void LineTo(double toX, double toY)
    {
        // The signed area between the side and the x axis. Counterclockwise rings come out
        // positive: in the unit square only the side from (1, 1) to (0, 1) counts, with 1 * 2 / 2
        // = 1.
        area += (x - toX) * (y + toY) / 2;
        length += std::hypot(toX - x, toY - y);
        x = toX;
        y = toY;
    }
    void ArcTo(double toX, double toY, double centreX, double centreY, double radius)
    {
        double sweep = std::atan2(toY - centreY, toX - centreX) - std::atan2(y - centreY, x - centreX);
        // The sign of the radius gives the direction, positive for counterclockwise. From 90 to 0
        // degrees the difference is -90, which a positive radius turns into 270. Equal ends make a
        // full circle.
        if (sweep * radius <= 0)
            sweep += std::copysign(2 * std::numbers::pi, radius);
        // Adds the piece between chord and arc. LineTo then brings in the chord, whose length is
        // therefore taken off here.
        area += radius * radius * (sweep - std::sin(sweep)) / 2;
        length += radius * sweep - std::hypot(toX - x, toY - y);
        LineTo(toX, toY);
    }
};

} // namespace

ClipperLib::Path PolygonOf(const DVQ_Geometry& geometry)
{
    using namespace qor_ns;
    DVQ_NativeInputGeomIter sent(&geometry);
    SCL::cSharedPtr<SDBAIF::iGeomConvertor> straight;
    SDBAIF::GetGeomEngine()->CreateConvertor(straight.Receive());
    straight->AddGeometry(&sent);
    straight->SetApproximateArcs(true);
    straight->SetTolerance(arcTolerance);

    ClipperLib::Path polygon;
    double x, y;
    for (bool more = straight->GetFirstGeom() && straight->GetFirstVertex(x, y); more;
         more = straight->GetNextVertex(x, y))
        polygon.emplace_back(std::llround(x), std::llround(y));
    return polygon;
}

void CopperSize::Add(const ClipperLib::Paths& polygons)
{
    for (const ClipperLib::Path& polygon : polygons) {
        // Starting at the last corner includes the side that closes the polygon. A polygon without
        // corners isn't allowed.
        Ring ring{double(polygon.back().X), double(polygon.back().Y)};
        for (const ClipperLib::IntPoint& corner : polygon)
            ring.LineTo(double(corner.X), double(corner.Y));
        AddRing(ring.area, ring.length, ring.area < 0);
    }
}

void CopperSize::Add(qor_ns::SDBAIF::iInputGeomIter& geometry)
{
    for (bool more = geometry.GetFirstGeom(); more; more = geometry.GetNextGeom()) {
        Ring ring{};
        geometry.GetFirstVertex(ring.x, ring.y);
        for (double x, y, centreX, centreY, radius;;) {
            // The arc belongs to the side that leaves the current vertex, so it is asked for
            // before moving on.
            const bool isArc = geometry.GetArc(centreX, centreY, radius);
            if (!geometry.GetNextVertex(x, y))
                break;
            isArc ? ring.ArcTo(x, y, centreX, centreY, radius) : ring.LineTo(x, y);
        }
        AddRing(ring.area, ring.length, geometry.IsHole());
    }
}

bool CopperSize::Matches(const CopperSize& other) const
{
    // Allows a strip as wide as the tolerance along this border: 10,000 units of border permit
    // less than 1,000,000 square units.
    return outlines == other.outlines && holes == other.holes && std::abs(area - other.area) < border * arcTolerance;
}

void CopperSize::AddRing(double ringArea, double length, bool isHole)
{
    area += isHole ? -std::abs(ringArea) : std::abs(ringArea);
    border += length;
    ++(isHole ? holes : outlines);
}
