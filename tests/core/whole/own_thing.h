#pragma once

#include "schema/common/any_handle.h"
#include "tests/core/whole/random_board.h"

#include <memory>

// Something that a user has made, as he has left it.
struct OwnThing {
    const Sort* sort;
    std::string name;
    std::string value;                         // no other one has it
    std::shared_ptr<OwnThing> owner = nullptr; // another one
    bool isPlaced = false;                     // in something that clients send
    bool isBeside = false;                     // a client has sent another one of its path

    // Nothing without its owner.
    bool IsAttribute() const { return sort == &Attribute; }
    // When a client takes away its owner.
    bool StaysAlone() const { return sort == &Symbol || sort == &Pin; }
    // Without the name of the owner with which it begins.
    std::string ShortName() const { return name.substr(name.rfind('.') + 1); }
    std::string Tell() const;
};

// Those that no client sends.
extern const Sort Package, PackagePin, NetClass;
extern const std::vector<const Sort*> OwnSorts;

// Empty while it isn't there.
sdb::AnyHandle Find(const OwnThing& own, const client::Design& design);
// Within another one, if it belongs there. It gets no name if its type refuses that of another object.
sdb::AnyHandle Make(const OwnThing& own, const client::Design& design);
