/*
 * Counts the types, child collections and schema records of a model and writes them to a stream as
 * rows of a Markdown table. The numbers are grouped by commas through a locale that the stream has
 * only meanwhile.
 */
#include "generator/write/totals.h"

#include "generator/records.h"

#include <algorithm>
#include <locale>
#include <ostream>

namespace generator {

namespace {

struct Thousands : std::numpunct<char> {
    char do_thousands_sep() const override { return ','; }
    // The character with the value 3 stands for groups of three digits, repeated to the left:
    // 1234567 is written as 1,234,567.
    std::string do_grouping() const override { return "\3"; }
};

std::ptrdiff_t collections(const Type& type)
{
    return std::ranges::count_if(type.children, &Relation::hasCollection);
}

void writeRecords(const Model& model, std::ostream& out)
{
    using Subject = Record::Subject;
    const std::vector<Record> table = records(model);
    const auto of = [&](Subject subject) { return std::ranges::count(table, subject, &Record::subject); };
    out << "| schema records | " << table.size() << ": " << of(Subject::Type) << " types, "
        << of(Subject::Property) + of(Subject::Parent) << " properties and `anytype` getters, " << of(Subject::Flag)
        << " flags `Selected` and `Highlighted`, " << of(Subject::Count) << " counts, " << of(Subject::Relation)
        << " relations, " << of(Subject::Other) << " others |\n";
}

} // namespace

void writeTotals(const Model& model, std::ostream& out)
{
    // The condition can be a data member, a member function or a lambda, since count_if calls it
    // through std::invoke.
    const auto types = [&](auto&& counted) { return std::ranges::count_if(model.types, counted); };
    const auto row = [&](const char* title, std::ptrdiff_t first, std::ptrdiff_t second) {
        out << "| " << title << " | " << first << ", " << second << " |\n";
    };
    std::ptrdiff_t allCollections = 0;
    for (const Type& type : model.types)
        allCollections += collections(type);

    // The locale owns the new facet and deletes it, so nothing else may. The former locale is kept
    // to be put back at the end.
    const std::locale before = out.imbue(std::locale(out.getloc(), new Thousands));
    out << "| Total | |\n|---|---|\n| types | " << model.types.size() << " |\n";
    row("named, with a UID", types(&Type::isNamed), types(&Type::hasUid));
    row("with geometry, with a shape of their own", types(&Type::hasGeometry), types(&Type::hasShape));
    row("type codes, exchange loaders of their own", types([](const Type& type) { return type.code.has_value(); }),
        types(&Type::hasOwnLoader));
    row("sections, written only in full saves", types(&Type::section),
        std::ranges::count(model.types, Type::Saves::Full, &Type::saves));
    // The function that counts serves as a condition here, true for all but 0: three types with 2,
    // 0 and 1 collections give the row 3, 2.
    row("child collections, parents that have them", allCollections, types(collections));
    writeRecords(model, out);
    out.imbue(before);
}

} // namespace generator
