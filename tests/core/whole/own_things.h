#pragma once

#include "tests/core/whole/chance.h"
#include "tests/core/whole/random_board.h"

#include <map>
#include <optional>

struct OwnSort;

// Something that a user has made, as he has left it.
struct OwnThing {
    const OwnSort* sort;
    std::string name;
    std::string value;     // no other one has it
    int owner = 0;         // another one
    bool isBeside = false; // one of its name that a client has sent
};

// What users make, name, move and delete. Each session has it as they have left it, whatever the others are called.
class OwnThings {
public:
    // Answers what a user does to them in the design.
    std::string Work(client::Design& design, Chance& chance);
    void MakeIn(client::Design& design) const;
    void Save(const RandomBoard& sent);
    // Whether a client now sends one of the name of an own one that stood alone. The two become one.
    bool HasDouble(const RandomBoard& sent) const;

private:
    int Any(Chance& chance) const;
    int AnyOwner(const OwnSort& sort, int than, Chance& chance) const;
    std::string Make(const OwnSort& sort, const std::string& name, int owner, client::Design& design, Chance& chance);
    std::string NameAnew(int number, const std::string& name, client::Design& design);
    std::string PassNamesOn(int first, client::Design& design, Chance& chance);
    std::string MoveAway(int number, client::Design& design, Chance& chance);
    std::string Delete(int number, client::Design& design, Chance& chance);
    void Forget(int owner);
    // Whether the name would be all that tells two apart.
    bool IsTaken(const OwnSort& sort, const std::string& name) const;
    std::string Tell(int number) const;

    std::map<int, OwnThing> m_all;
    int m_last = 0;
};
