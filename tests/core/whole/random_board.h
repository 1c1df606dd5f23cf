#pragma once

#include "schema/common/facts.h"
#include "tests/schema/client.h"

#include <map>
#include <set>

// Who sends a part of the design.
enum class Sender { Layout, Verification, Constraints, Schematic, Nobody };

struct Sort {
    const sdb::TypeFacts& type;
    Sender sender;
    const char* value = nullptr;             // a text; the client sends it if the exchange has a code for it
    std::vector<const Sort*> owners = {};    // within which the name counts
    std::vector<const Sort*> places = {};    // to which it belongs besides
    std::vector<const char*> namesakes = {}; // the names that several may bear
    bool hasName = true;
    bool canBeInSeveral = false; // of its places, though a client tells only one
};
extern const Sort Layer, Net, Component, Pin, Via, Variant, Pair, Attribute, Rule, Finding, ConstraintClass, Constraint,
    Signal, Sheet, Symbol;
extern const std::vector<const Sort*> AllSorts; // owners come before what they own

// Something in the design, as its designer sees it. It keeps its number through all revisions.
struct Thing {
    const Sort* sort;
    std::string name = "";
    int owner = 0;
    int place = 0;
    std::string value = "";
    std::int64_t uid = 0;
    bool isUnplaced = false; // only a component: with all that belongs to it, it isn't in the design

    bool operator==(const Thing&) const = default;
};

struct RandomBoard {
    std::map<int, Thing> things;
    std::set<const Sort*> lasting; // whose UIDs the host calls lasting
    bool isSentAgain = false;      // in this session, for which the host calls all of them so
    std::set<int> fresh;           // sent in this session, and not only read from a file

    DVQ_UID Uid(int number) const { return {things.at(number).uid, things.at(number).sort->type.code}; }
    // 0 when there is none.
    int WithUID(const Sort& sort, std::int64_t uid) const;
    // The things that have the name within the owner.
    std::vector<int> Called(const Sort& sort, const std::string& name, int owner) const;
    // By which the host knows it in documents.
    std::string Path(int number) const;
    bool IsPlaced(int number) const;
    // Attributes of what isn't placed would stay behind.
    bool IsToSend(int number) const { return IsPlaced(number) || things.at(number).sort != &Attribute; }
    std::string Tell(int number) const;

    void Send(int number, client::Design& to) const;
    // Every second finding comes from a tool inside the host, which says nothing more of one that is there.
    bool IsFromTool(int number) const { return things.at(number).sort == &Finding && number % 2 == 0; }

private:
    void MakeAsTool(const Thing& thing, const client::Design& in) const;
};
