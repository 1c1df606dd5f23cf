#pragma once

#include "tests/core/whole/random_board.h"

#include <functional>
#include <random>

// Makes a board and changes it at random.
class BoardClient {
public:
    explicit BoardClient(unsigned seed);

    int Below(int end) { return int(m_random() % unsigned(end)); }
    template <class T> T Any(std::initializer_list<T> choice) { return choice.begin()[Below(int(choice.size()))]; }
    // 0 when there is none.
    int Any(const std::function<bool(const Thing&)>& fits);
    int AnyOf(const std::vector<const Sort*>& sorts);
    // Nobody changes a steady thing. Each component has such a pin, since it goes with its last one.
    static bool IsSteady(int number) { return number > FirstSteady / 2; }
    std::string NewText(const char* beginning) { return beginning + std::to_string(++m_texts); }
    void Shuffle(std::vector<int>& numbers) { std::ranges::shuffle(numbers, m_random); }

    // They answer what has happened.
    std::string Change();
    std::string GiveNewUIDs(const Sort& sort);

    RandomBoard board;

private:
    // The client has drawn a few things of each sort last, and never touches them again. By these a host can tell
    // whether the client keeps its UIDs.
    static constexpr int FirstSteady = 1000, SteadyOfEachSort = 5;

    void Add(const Sort& sort);
    std::string NameFor(const Sort& sort);
    void Place(int number);
    void PassNamesOn(const Thing& first);
    void Remove(int number);

    std::mt19937 m_random;
    int m_last = 0, m_texts = 0;
};
