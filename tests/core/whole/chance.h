/*
 * Draws numbers, choices, orders and texts for a test from one seeded generator, so that the same
 * seed and the same calls make the same story.
 */
#pragma once

#include <algorithm>
#include <random>
#include <string>
#include <vector>

// The random choices of one story.
class Chance {
public:
    explicit Chance(unsigned seed) : m_random(seed) {}

    // The end must be above 0.
    int Below(int end) { return int(m_random() % unsigned(end)); }
    template <class T> T Any(std::initializer_list<T> choice) { return choice.begin()[Below(int(choice.size()))]; }
    void Shuffle(std::vector<int>& numbers) { std::ranges::shuffle(numbers, m_random); }
    // No two are alike.
    std::string NewText(const char* beginning) { return beginning + std::to_string(++m_texts); }

private:
    std::mt19937 m_random;
    int m_texts = 0;
};
