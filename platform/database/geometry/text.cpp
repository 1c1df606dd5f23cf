/*
 * Turns geometries into readable text and back. A figure is written as the name of its type,
 * followed by words for its flags, its width and its vertices, with single spaces between them; a
 * closed, filled circle may read "Circle closed filled 0,0,50". On the way back, Read cuts the
 * text at the spaces: the name of a type opens a new figure, and ReadDetail applies other words to
 * the latest one. Check looks at the figures only after the whole text is read, because their
 * vertices come last.
 */
#include "platform/database/geometry/text.h"

#include "platform/database/geometry/extents.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdint>

namespace qor_ns::SDBAIF {

namespace {

// In the order of EGeomType, whose values start at 1: writing subtracts 1 from the type to find
// the name, and reading adds it again.
constexpr std::string_view typeNames[] = {"Polygon", "Circle", "Rectangle", "Segment", "Octagon"};
constexpr std::string_view widthName = "width=";

void Append(std::string& text, char separator, double number)
{
    std::array<char, 400> digits; // enough for every number
    // Without a precision, to_chars writes the shortest digits that give the same double again,
    // whatever the locale.
    const auto end = std::to_chars(digits.begin(), digits.end(), number, std::chars_format::fixed).ptr;
    text += separator;
    text.append(digits.begin(), end);
}

void Append(std::string& text, const Figure& figure)
{
    text += text.empty() ? "" : " ";
    text += typeNames[int(figure.type) - 1];
    text += figure.closed ? " closed" : "";
    text += figure.filled ? " filled" : "";
    text += figure.hole ? " hole" : "";
    if (figure.width != 0)
        Append(text += " width", '=', figure.width);
    for (const Vertex& vertex : figure.vertices) {
        Append(text, ' ', vertex.x);
        Append(text, ',', vertex.y);
        if (vertex.arc) {
            Append(text, ',', vertex.centreX);
            Append(text, ',', vertex.centreY);
        }
        if (vertex.arc || figure.type == EGeomType::Circle)
            Append(text, ',', vertex.radius);
    }
}

// Reads numbers with commas between them and answers how many they are; 0 when the text is anything else.
int ReadNumbers(std::string_view text, std::array<double, 5>& numbers)
{
    // Neighbouring doubles are farther apart than units beyond this.
    const double limit = 1e15;
    const char *next = text.data(), *const end = next + text.size();
    for (std::size_t count = 0; count < numbers.size(); ++next) {
        const auto [after, error] = std::from_chars(next, end, numbers[count]);
        // Written as a negation so that a NaN, which from_chars accepts, is refused as well.
        if (error != std::errc() || !(std::abs(numbers[count]) <= limit))
            return 0;
        ++count;
        if (after == end)
            return int(count);
        if (*after != ',')
            return 0;
        next = after;
    }
    // Reached when a comma follows the fifth number. A comma at the end of a shorter list fails
    // earlier, as no number follows it.
    return 0;
}

bool ReadVertex(std::string_view text, Figure& figure)
{
    std::array<double, 5> numbers = {};
    // References into the array, so they show what ReadNumbers fills in afterwards.
    const auto& [x, y, third, fourth, fifth] = numbers;
    const int count = ReadNumbers(text, numbers);
    // The count tells what the numbers mean: three are the centre and radius of a circle, two a
    // plain vertex, and five a vertex with the centre and radius of the arc that leads to it.
    if (figure.type == EGeomType::Circle && count == 3)
        figure.vertices.push_back({.x = x, .y = y, .radius = third});
    else if (figure.type != EGeomType::Circle && count == 2)
        figure.vertices.push_back({x, y});
    else if (figure.type != EGeomType::Circle && count == 5)
        figure.vertices.push_back({x, y, true, third, fourth, fifth});
    else
        return false;
    return true;
}

// Reads a word that stands behind the type of a figure.
bool ReadDetail(std::string_view word, Figure& figure)
{
    if (word == "closed")
        return figure.closed = true;
    if (word == "filled")
        return figure.filled = true;
    if (word == "hole")
        return figure.hole = true;
    if (!word.starts_with(widthName))
        return ReadVertex(word, figure);
    std::array<double, 5> numbers = {};
    const bool read = ReadNumbers(word.substr(widthName.size()), numbers) == 1;
    figure.width = numbers[0];
    return read;
}

// Whether the figure has the vertices of its type, and lies where whole coordinates reach.
bool Check(Figure& figure)
{
    const auto& vertices = figure.vertices;
    // The arc to the first vertex would start at the last one, which only a closed figure allows.
    if (vertices.empty() || (!figure.closed && vertices[0].arc))
        return false;
    if (figure.type == EGeomType::Circle && (!figure.closed || vertices.size() > 1 || vertices[0].radius < 0))
        return false;
    const EGeomType type = figure.type;
    // This may change the type to suit the vertices. A figure is accepted only if the type that
    // the text names stays.
    SettleType(figure);
    if (figure.type != type)
        return false;
    Extents extents;
    extents.Add(figure);
    return extents.left >= INT32_MIN && extents.bottom >= INT32_MIN && extents.right <= INT32_MAX &&
           extents.top <= INT32_MAX;
}

bool Read(std::string_view text, Geometry& geometry)
{
    while (!text.empty()) {
        const std::string_view word = text.substr(0, text.find(' '));
        // The last word has no space behind it, and one character more than the rest must not be
        // removed.
        text.remove_prefix(std::min(text.size(), word.size() + 1));
        const auto type = std::ranges::find(typeNames, word);
        if (type != std::end(typeNames))
            geometry.push_back({.type = EGeomType(type - typeNames + 1), .vertices = {}});
        else if (geometry.empty() || !ReadDetail(word, geometry.back()))
            return false;
    }
    // A hole needs a figure before it, so it can't come first. An empty text is valid and gives an
    // empty geometry.
    return std::ranges::all_of(geometry, Check) && (geometry.empty() || !geometry[0].hole);
}

} // namespace

SYS_String TextOf(const Geometry& geometry)
{
    std::string text;
    for (const Figure& figure : geometry)
        Append(text, figure);
    return text;
}

std::optional<Geometry> GeometryFromText(std::string_view text)
{
    Geometry geometry;
    return Read(text, geometry) ? std::optional(std::move(geometry)) : std::nullopt;
}

} // namespace qor_ns::SDBAIF
