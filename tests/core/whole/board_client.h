#pragma once

#include "tests/schema/client.h"

#include <map>
#include <random>
#include <sstream>

enum Sort : std::int16_t { Violation = 3, Attribute = 22, Component = 2013, Net = 2032, Pin = 2039 };

// Something on the board, as its designer sees it. It keeps its number through all revisions.
struct Thing {
    Sort sort;
    std::string name;
    int owner = 0;
    int net = 0;
    std::string value = "";

    bool operator==(const Thing&) const = default;
};

struct Board {
    std::map<int, Thing> things;
    int firstUID = 1; // a client may number them anew

    std::string NameOf(int number) const { return things.contains(number) ? things.at(number).name : "1"; }
    DVQ_UID Uid(int number) const { return {firstUID + number, things.at(number).sort}; }

    // The name, and within what it counts.
    std::string Path(int number) const
    {
        const Thing& thing = things.at(number);
        return std::to_string(thing.sort) + ' ' + thing.name + (thing.owner ? " of " + Path(thing.owner) : "");
    }
    int At(const std::string& path) const
    {
        const auto found = std::ranges::find_if(things, [&](const auto& thing) { return Path(thing.first) == path; });
        return found == things.end() ? 0 : found->first;
    }

    void Send(int number, client::Design& to) const;
};

// Changes a board at random, and sends it.
class BoardClient {
public:
    explicit BoardClient(unsigned seed);

    int Below(int end) { return int(m_random() % end); }
    template <class T> T Any(std::initializer_list<T> choice) { return choice.begin()[Below(int(choice.size()))]; }
    std::string NewText(const char* beginning) { return beginning + std::to_string(++m_texts); }

    int AnyOf(std::initializer_list<Sort> sorts); // 0 when there is none

    void Change();
    void Revise();
    void Send(client::Design& design) const;

    Board board;
    std::ostringstream history;

private:
    int Add(Sort sort);
    std::string PathOf(const Thing& thing) const;
    std::vector<int> Remove(int number);
    void Shuffle();

    std::mt19937 m_random;
    std::vector<int> m_order;
    int m_last = 0, m_texts = 0;
};
