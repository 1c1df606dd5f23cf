/*
 * Packs geometries into short strings of bytes and reads them back. EncodeShape writes the figures
 * one after another and replaces an outline by a segment where the segment gives exactly the same
 * outline again. ForEachNumber sets the order of the numbers, and Reader has to follow it. Reader
 * serves DecodeShape, the iterators and ShapeExtents alike: Begin takes in all but the vertices,
 * Next(Vertex) walks through these, and Next(Figure) does both. No figure stores its length in
 * bytes, so writer and reader must agree on every word of the layout.
 */
#include "platform/database/geometry/shape.h"

#include "platform/database/geometry/extents.h"
#include "platform/database/geometry/iterator.h"
#include "platform/database/geometry/outline.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>

namespace qor_ns::SDBAIF {

namespace {

// A stored figure consists of 32-bit words: a header and then
// - the count of its vertices, if the type leaves it open;
// - a bit for each vertex, set where an arc leads to it, if there is any arc;
// - the width, if it isn't 0;
// - the vertices, each after the centre and the radius of its arc. A rectangle has only two opposite corners.
enum Header : std::uint32_t {
    Type = 7,
    Closed = 1 << 3,
    Filled = 1 << 4,
    Hole = 1 << 5,
    Arcs = 1 << 6,
    Width = 1 << 7,
    Fractional = 1 << 8,    // the numbers are doubles
    StrokeOutline = 1 << 9, // what the segment covers with its width, and not the segment itself
};

// Zero stands for a type that leaves the count open; writer and reader then both expect the count
// right behind the header.
std::uint32_t FixedCount(EGeomType type)
{
    if (type == EGeomType::Circle)
        return 1;
    return type == EGeomType::Segment || type == EGeomType::Rectangle ? 2 : 0;
}

// AppendFigure goes through it twice, first to learn whether all numbers are whole and then to
// write them, so both passes see the same numbers.
template <class Visit> void ForEachNumber(const Figure& figure, Visit visit)
{
    if (figure.width != 0)
        visit(figure.width);
    // Corners 0 and 2 of a rectangle lie opposite each other, and the reader makes the other two
    // from them.
    const std::size_t step = figure.type == EGeomType::Rectangle ? 2 : 1;
    for (std::size_t i = 0; i < figure.vertices.size(); i += step) {
        const Vertex& vertex = figure.vertices[i];
        if (vertex.arc) {
            visit(vertex.centreX);
            visit(vertex.centreY);
            visit(vertex.radius);
        }
        visit(vertex.x);
        visit(vertex.y);
        if (figure.type == EGeomType::Circle)
            visit(vertex.radius);
    }
}

bool IsWhole(double number)
{
    // The range matters because AppendFigure converts whole numbers to 32 bits. A NaN fails the
    // comparisons, so its figure is stored with doubles.
    return number >= INT32_MIN && number <= INT32_MAX && number == std::trunc(number);
}

template <class T> void Append(std::string& shape, T value)
{
    shape.append(reinterpret_cast<const char*>(&value), sizeof value);
}

void AppendFigure(std::string& shape, const Figure& figure, std::uint32_t header = 0)
{
    const auto& vertices = figure.vertices;
    const bool arcs = std::ranges::any_of(vertices, &Vertex::arc);
    bool whole = true;
    ForEachNumber(figure, [&](double number) { whole = whole && IsWhole(number); });

    // The low three bits hold the type, the others are flags: a closed, filled polygon (type 1) of
    // whole numbers, without arcs or width, gets 1 + 8 + 16 = 25.
    header |= std::uint32_t(figure.type);
    header |= figure.closed * Closed | figure.filled * Filled | figure.hole * Hole;
    header |= arcs * Arcs | (figure.width != 0) * Width | !whole * Fractional;
    Append(shape, header);
    if (!FixedCount(figure.type))
        Append(shape, std::uint32_t(vertices.size()));
    // Counted from 0, vertex 33 has its flag in bit 1 of the second word. So 34 vertices take (34
    // + 31) / 32 = 2 words, and the reader skips as many.
    for (std::size_t i = 0; arcs && i < vertices.size(); i += 32) {
        std::uint32_t bits = 0;
        for (std::size_t bit = 0; bit < 32 && i + bit < vertices.size(); ++bit)
            bits |= std::uint32_t(vertices[i + bit].arc) << bit;
        Append(shape, bits);
    }
    ForEachNumber(figure, [&](double number) {
        if (whole)
            Append(shape, std::int32_t(number));
        else
            Append(shape, number);
    });
}

Figure OutlineOf(const Figure& stroke)
{
    Geometry outline = ExactOutline(stroke);
    if (outline.empty())
        return {};
    // The flag is carried over from the stroke, so that a hole is still one after decoding and
    // compares equal in FindStroke.
    outline[0].hole = stroke.hole;
    return outline[0];
}

// The segment whose outline the figure is, to the last digit. Every piece of a track has such an outline.
bool FindStroke(const Figure& figure, Figure& stroke)
{
    const auto& vertices = figure.vertices;
    // In such an outline the arcs lead to vertices 1 and 3. Their centres are the ends of the
    // segment, and a radius of 5 means a width of 10.
    if (vertices.size() != 4 || !vertices[1].arc || !vertices[3].arc || vertices[1].radius <= 0)
        return false;
    stroke = {.type = EGeomType::Segment,
              .filled = true,
              .hole = figure.hole,
              .width = 2 * vertices[1].radius,
              .vertices = {{vertices[1].centreX, vertices[1].centreY}, {vertices[3].centreX, vertices[3].centreY}}};
    // What comes before only picks a candidate. Building the outline again decides, and a figure
    // that differs from it is stored in full.
    return OutlineOf(stroke) == figure;
}

// Reads figures one by one, and their vertices one by one.
class Reader {
public:
    explicit Reader(std::string_view shape) : m_next(shape.data()), m_end(m_next + shape.size()) {}

    // All but the vertices.
    bool Begin(Figure& figure)
    {
        // Whatever the caller left unread of the previous figure is skipped here, as the next
        // header starts only behind its last vertex. Before the first figure both counters are 0,
        // and there is nothing to skip.
        Vertex unread;
        while (Next(unread)) {
        }
        if (m_next == m_end)
            return false;
        m_header = Read<std::uint32_t>();
        figure.type = EGeomType(m_header & Type);
        figure.closed = m_header & Closed;
        figure.filled = m_header & Filled;
        figure.hole = m_header & Hole;
        m_vertex = 0;
        m_count = FixedCount(figure.type);
        if (!m_count)
            m_count = Read<std::uint32_t>();
        // The flags stay where they are and are looked up for each vertex, while reading goes on
        // behind them.
        m_arcs = m_next;
        if (m_header & Arcs)
            m_next += (m_count + 31) / 32 * sizeof(std::uint32_t);
        figure.width = m_header & Width ? Number() : 0;
        return true;
    }

    bool Next(Vertex& vertex)
    {
        if (m_vertex == m_count)
            return false;
        vertex = {.arc = LeadsByArc(m_vertex++)};
        if (vertex.arc) {
            vertex.centreX = Number();
            vertex.centreY = Number();
            vertex.radius = Number();
        }
        vertex.x = Number();
        vertex.y = Number();
        if (EGeomType(m_header & Type) == EGeomType::Circle)
            vertex.radius = Number();
        return true;
    }

    bool Next(Figure& figure)
    {
        if (!Begin(figure))
            return false;
        // Begin doesn't touch the vertices, so a figure that is used again would keep its old
        // ones.
        figure.vertices.clear();
        for (Vertex vertex; Next(vertex);)
            figure.vertices.push_back(vertex);
        if (m_header & StrokeOutline) {
            figure = OutlineOf(figure);
        } else if (figure.type == EGeomType::Rectangle) {
            // Copies, because the assignment replaces the vector they come from. From (0,0) and
            // (4,3) it makes (0,0), (4,0), (4,3) and (0,3).
            const Vertex low = figure.vertices[0], high = figure.vertices[1];
            figure.vertices = {low, {high.x, low.y}, high, {low.x, high.y}};
        }
        return true;
    }

private:
    template <class T> T Read()
    {
        // Copied byte by byte, since a number may start at any address in the string. The bytes
        // have the order of the machine that wrote them.
        T value;
        std::memcpy(&value, m_next, sizeof value);
        m_next += sizeof value;
        return value;
    }
    double Number() { return m_header & Fractional ? Read<double>() : Read<std::int32_t>(); }
    bool LeadsByArc(std::uint32_t vertex) const
    {
        if (!(m_header & Arcs))
            return false;
        std::uint32_t bits;
        std::memcpy(&bits, m_arcs + vertex / 32 * sizeof bits, sizeof bits);
        return bits >> vertex % 32 & 1;
    }

    const char* m_next;
    const char* m_end;
    const char* m_arcs = nullptr;
    std::uint32_t m_header = 0;
    std::uint32_t m_count = 0;
    std::uint32_t m_vertex = 0;
};

// Reads each figure only when its turn comes: who looks at the outline of a large fill needs none of its holes.
class ShapeIterator : public FigureIterator<iInputGeomIter> {
public:
    explicit ShapeIterator(std::shared_ptr<const std::string> shape) : m_shape(std::move(shape)), m_rest(*m_shape) {}

    bool GetFirstGeom() override
    {
        m_rest = Reader(*m_shape);
        return GetNextGeom();
    }
    bool GetNextGeom() override { return GoTo(m_rest.Next(m_figure) ? &m_figure : nullptr); }
    bool IsEmpty() const override { return m_shape->empty(); }

private:
    // Must be declared before the reader, which is initialised from it and points into its bytes.
    const std::shared_ptr<const std::string> m_shape;
    Reader m_rest;
    Figure m_figure;
};

} // namespace

std::string EncodeShape(const Geometry& geometry)
{
    std::string shape;
    Figure stroke;
    // Nothing separates the figures, and no count precedes them: the end of the string ends the
    // list. An empty geometry thus becomes an empty string, which is what IsEmpty of the iterator
    // tests.
    for (const Figure& figure : geometry)
        if (FindStroke(figure, stroke))
            AppendFigure(shape, stroke, StrokeOutline);
        else
            AppendFigure(shape, figure);
    return shape;
}

Geometry DecodeShape(std::string_view shape)
{
    Geometry geometry;
    Reader reader(shape);
    // The figure can be used again after the move, because Begin sets its type, flags and width
    // anew and Next clears the vertices.
    for (Figure figure; reader.Next(figure);)
        geometry.push_back(std::move(figure));
    return geometry;
}

bool HandOutShape(std::string_view shape, iGeomIter** slot)
{
    const SCL::cSharedPtr<iGeomIter> iterator(new ShapeIterator(std::make_shared<const std::string>(shape)));
    return SCL::AssignRef(slot, iterator.get());
}

bool HandOutShapes(std::vector<std::string> shapes, iGeomIter** slot)
{
    const SCL::cSharedPtr<iGeomIter> iterator(new PieceIterator<std::string, ShapeIterator>(std::move(shapes)));
    return SCL::AssignRef(slot, iterator.get());
}

bool ShapeExtents(std::string_view shape, double& left, double& bottom, double& right, double& top)
{
    Extents extents;
    Reader reader(shape);
    // Works on the stored form: two corners of a rectangle span the same box as all four, and a
    // stroke remains a segment with its width. The vertices of a cut figure stay unread until the
    // next Begin skips them.
    for (Figure figure; reader.Begin(figure);)
        if (!figure.IsCut())
            extents.Add(figure, [&](Vertex& vertex) { return reader.Next(vertex); });
    return extents.Get(left, bottom, right, top);
}

} // namespace qor_ns::SDBAIF
