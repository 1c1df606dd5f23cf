#include "tests/core/whole/snapshot.h"

#include "platform/database/uid.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "tests/platform/database/geometry/figures.h"

#include <algorithm>
#include <sstream>

using namespace qor_ns;
using namespace sdb;

namespace {

// Empty without a shape. It doesn't tell with which figure or vertex the shape begins.
std::string ShapeText(const iDBObject& object)
{
    SCL::cSharedPtr<iGeomIter> shape;
    SCL::cSharedPtr<iGeomLayer> layer;
    if (!object.GetShape(shape.Receive(), layer.Receive()))
        return "";
    std::set<std::string> figures;
    for (SDBAIF::Figure& figure : SDBAIF::ReadGeometry(*shape)) {
        const auto place = [](const SDBAIF::Vertex& vertex) { return std::pair(vertex.x, vertex.y); };
        if (figure.closed)
            std::rotate(figure.vertices.begin(), std::ranges::min_element(figure.vertices, {}, place),
                        figure.vertices.end());
        figures.insert(SDBAIF::TextOf({figure}));
    }
    std::string text = "on " + std::to_string(layer ? layer->GetNumber() : -1);
    for (const std::string& figure : figures)
        text += " " + figure;
    return text;
}

// An object without a name and a client's UID is told by its shape.
std::string Identity(iDBObject& object)
{
    const TypeFacts& type = *TypeOf(object.GetTypeID()->id);
    const std::string name = type.isNamed ? StorageTable::Of(type).NameOf(object) : "";
    std::int64_t uid = 0;
    object.GetUID(uid);
    const bool isSent = SDBAIF::IsNumberedByClient(object);
    return type.name + (type.isNamed ? " '" + name + "'" : "") + (isSent ? " " + std::to_string(uid) : "") +
           (isSent || !name.empty() ? "" : " " + ShapeText(object));
}

void AddLines(const TypeFacts& type, iDBObject& object, Snapshot& lines)
{
    const std::string identity = Identity(object);
    lines.insert(identity);
    for (const PropertyFacts& property : type.properties) {
        std::ostringstream line;
        line << identity << ": " << property.name;
        const auto show = [&](const auto& value) { ForParts(value, [&](auto part, int) { line << ' ' << part; }); };
        for (int index = 0; index <= property.isIndexed; ++index)
            std::visit(show, AnyHandle(type, &object).GetValue(property, index));
        lines.insert(line.str());
    }
    if (const std::string shape = ShapeText(object); !shape.empty())
        lines.insert(identity + ": " + shape);
    for (const ChildFacts& relation : type.children)
        for (int i = 0; iDBObject* child = object.GetMember(relation.id, i); ++i) {
            iDBObject* const other = relation.link ? child->GetParent(relation.farEnd) : child;
            lines.insert(identity + ": " + relation.name + " " + (other ? Identity(*other) : ""));
        }
}

} // namespace

Snapshot SnapshotOf(const SDB_Database& design)
{
    Snapshot lines;
    for (const TypeFacts* type : AllTypes)
        for (iDBObject* object = design.GetObject()->GetChild(type->id, 0); object;
             object = object->GetNextPeer(type->id))
            AddLines(*type, *object, lines);
    return lines;
}

Snapshot Filed(Snapshot lines)
{
    std::erase_if(lines, [](const std::string& line) { return line.find(": Root ") != line.npos; });
    return lines;
}

std::string Differences(const Snapshot& before, const Snapshot& after)
{
    std::string text;
    const auto tell = [&](const char* sign, const Snapshot& one, const Snapshot& other) {
        std::vector<std::string> only;
        std::ranges::set_difference(one, other, std::back_inserter(only));
        for (std::string object; const std::string& line : only) {
            if (!object.empty() && line.starts_with(object + ": "))
                continue; // all of it is there only once
            object = one.contains(line) && line.find(": ") == line.npos ? line : "";
            text += sign + line + "\n";
        }
    };
    tell("- ", before, after);
    tell("+ ", after, before);
    return text;
}
