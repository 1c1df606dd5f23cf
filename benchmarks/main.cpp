// Builds one board in plain structs and in the database, and prints what the database takes in relation to the structs
// as lines "ratio <name> <value>": below 1 it is better.

#include "benchmarks/board_plan.h"
#include "benchmarks/database_board.h"
#include "benchmarks/measure.h"
#include "benchmarks/plain_board.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <random>
#include <stdexcept>

namespace {

constexpr int rounds = 7;

// What was measured of the two boards, turn about, so that both meet the same disturbances.
struct Samples {
    std::vector<double> plain;
    std::vector<double> database;
};

void Print(const char* name, const char* unit, const Samples& samples)
{
    const double plain = Median(samples.plain);
    const double database = Median(samples.database);
    std::cout << name << ": " << plain << ' ' << unit << " in plain structs, " << database << ' ' << unit
              << " in the database\n"
              << "ratio " << name << ' ' << database / plain << std::endl;
}

void CompareBuilding(const BoardPlan& plan)
{
    Samples time;
    Samples memory;
    for (int round = 0; round < rounds; ++round) {
        const Cost plain = MeasureApart([&] { std::make_unique<PlainBoard>(plan).release(); });
        const Cost database = MeasureApart([&] { std::make_unique<DatabaseBoard>(plan).release(); });
        time.plain.push_back(plain.seconds);
        time.database.push_back(database.seconds);
        memory.plain.push_back(plain.megabytes);
        memory.database.push_back(database.megabytes);
    }
    Print("store.build", "s", time);
    Print("store.memory", "MB", memory);
}

// Each reading answers a sum over what it has met, which has to be the same in both boards.
template <class Read>
void CompareReading(const char* name, const PlainBoard& plain, const DatabaseBoard& database, Read read)
{
    Samples time;
    for (int round = 0; round < rounds; ++round) {
        std::int64_t plainSum = 0;
        std::int64_t databaseSum = 0;
        time.plain.push_back(Seconds([&] { plainSum = read(plain); }));
        time.database.push_back(Seconds([&] { databaseSum = read(database); }));
        if (plainSum != databaseSum)
            throw std::runtime_error(std::string(name) + ": the boards differ");
    }
    Print(name, "s", time);
}

std::vector<qor_ns::SYS_String> ShuffledComponentNames(const BoardPlan& plan)
{
    std::vector<qor_ns::SYS_String> names;
    for (const auto& component : plan.components)
        names.push_back(component.name);
    std::shuffle(names.begin(), names.end(), std::mt19937(2));
    return names;
}

} // namespace

int main(int argc, char** argv)
try {
    const std::size_t pins = argc > 1 ? std::strtoull(argv[1], nullptr, 10) : 800'000;
    if (pins == 0)
        throw std::runtime_error("usage: benchmarks [number of pins]");
    const BoardPlan plan(pins);
    std::cout.precision(3);
    std::cout << plan.components.size() << " components, " << plan.nets.size() << " nets and " << plan.pins.size()
              << " pins, created in this order, the pins component by component; "
                 "the pins of a net are scattered over the board\n";

    CompareBuilding(plan);

    const PlainBoard plain(plan);
    const DatabaseBoard database(plan);
    CompareReading("store.walk", plain, database, [](const auto& board) { return board.Walk(); });
    const auto names = ShuffledComponentNames(plan);
    CompareReading("store.find", plain, database, [&](const auto& board) { return board.Find(names); });
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
