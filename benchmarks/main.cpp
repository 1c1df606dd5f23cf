// Builds one board in plain structs and in the database, and prints what the database takes in relation to the structs
// as lines "ratio <name> <value>": below 1 it is better. The typed handles are measured against the bare database.

#include "benchmarks/board_plan.h"
#include "benchmarks/database_board.h"
#include "benchmarks/endload.h"
#include "benchmarks/findings.h"
#include "benchmarks/geometry.h"
#include "benchmarks/intake.h"
#include "benchmarks/measure.h"
#include "benchmarks/plain_board.h"
#include "benchmarks/storage.h"
#include "benchmarks/typed_board.h"
#include "benchmarks/whole_board.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <random>
#include <stdexcept>
#include <string_view>

namespace {

// The boards are built turn about, so that all meet the same disturbances.
void CompareBuilding(const BoardPlan& plan)
{
    Costs plain, database, typed;
    for (int round = 0; round < 7; ++round) {
        plain.Add(MeasureApart([&] { std::make_unique<PlainBoard>(plan).release(); }));
        database.Add(MeasureApart([&] { std::make_unique<DatabaseBoard>(plan).release(); }));
        typed.Add(MeasureApart([&] { std::make_unique<TypedBoard>(plan).release(); }));
    }
    Print("store.build", "s", database.time, plain.time);
    Print("store.memory", "MB", database.memory, plain.memory);
    Print("typed.build", "s", typed.time, database.time);
}

std::vector<qor_ns::SYS_String> ComponentNames(const BoardPlan& plan)
{
    std::vector<qor_ns::SYS_String> names;
    for (const auto& component : plan.components)
        names.push_back(component.name);
    return names;
}

void CompareReading(const BoardPlan& plan)
{
    const PlainBoard plain(plan);
    const DatabaseBoard database(plan);
    const auto ordered = ComponentNames(plan);
    auto scattered = ordered;
    std::shuffle(scattered.begin(), scattered.end(), std::mt19937(2));

    // Each reading answers a sum over what it has met.
    struct Times {
        Samples plain;
        Samples database;
    };
    const auto compare = [&](Times& times, auto read) {
        std::int64_t plainSum = 0;
        std::int64_t databaseSum = 0;
        times.plain.push_back(Seconds([&] { plainSum = read(plain); }));
        times.database.push_back(Seconds([&] { databaseSum = read(database); }));
        if (plainSum != databaseSum)
            throw std::runtime_error("the boards differ");
    };

    // The readings take turns. So each finds the caches full of other things, as in a tool at work.
    Times walk;
    Times find;
    Times findOrdered;
    for (int round = 0; round < 25; ++round) {
        compare(walk, [](const auto& board) { return board.Walk(); });
        compare(find, [&](const auto& board) { return board.Find(scattered); });
        compare(findOrdered, [&](const auto& board) { return board.Find(ordered); });
    }
    Print("store.walk", "s", walk.database, walk.plain);
    Print("store.find", "s", find.database, find.plain);
    Print("store.find.ordered", "s", findOrdered.database, findOrdered.plain); // in the order of the board
}

struct Comparison {
    std::string_view group;
    void (*run)(const BoardPlan&);
};

// From the reading on, boards are built in this process, which leaves free memory behind. So these come last.
constexpr Comparison comparisons[] = {
    {"store", CompareBuilding},
    {"intake", CompareIntake},
    {"storage", CompareStorage},
    {"board", CompareWholeBoards},
    {"findings", [](const BoardPlan&) { CompareFindings(); }},
    {"store", CompareReading},
    {"geometry", [](const BoardPlan&) { CompareGeometry(); }},
    {"endload", CompareEndOfLoad},
};

} // namespace

int main(int argc, char** argv)
try {
    const std::size_t pins = argc > 1 ? std::strtoull(argv[1], nullptr, 10) : 800'000;
    const auto isChosen = [&](const Comparison& comparison) { return argc < 3 || comparison.group == argv[2]; };
    if (pins == 0 || std::ranges::none_of(comparisons, isChosen))
        throw std::runtime_error(
            "usage: benchmarks [number of pins [store | intake | storage | board | findings | geometry | endload]]");
    const BoardPlan plan(pins);
    std::cout.precision(3);
    std::cout << plan.components.size() << " components, " << plan.nets.size() << " nets and " << plan.pins.size()
              << " pins, created in this order, the pins component by component; "
                 "the pins of a net are scattered over the board\n";
    for (const Comparison& comparison : comparisons)
        if (isChosen(comparison))
            comparison.run(plan);
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
