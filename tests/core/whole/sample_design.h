#pragma once

#include "schema/common/facts.h"
#include "tests/schema/client.h"

#include <memory>

using Types = std::vector<const sdb::TypeFacts*>;

// The types whose objects a file brings back: first those that clients send, then those that only the host makes.
const Types& SentTypes();
const Types& MadeTypes();
// The name may still be the host's to give.
bool IsNamedByClients(const sdb::TypeFacts& type);
// In which objects of one type hold those of another.
std::vector<const sdb::ChildFacts*> Relations(const sdb::TypeFacts& parent, const sdb::TypeFacts& child);

// The value that a new object answers.
sdb::Value InitialValue(const sdb::TypeFacts& type, const sdb::PropertyFacts& property);
// One that a file keeps as it is.
sdb::Value OtherValue(const sdb::PropertyFacts& property, const sdb::Value& value, int number);
// The callback that brings it.
client::Call Sending(std::int16_t code, const sdb::Value& value);

// Sends a few types as a client does: some objects of each, called BeoNet1, BeoNet2 and so on. Every third one, from
// BeoNet2 on, also has values. Where one type holds another, each object holds the one of its number, and the next one
// of its own type.
class SampleDesign {
public:
    // Adds the types that these can't do without.
    explicit SampleDesign(const Types& types, int count = 3);

    // The objects of one number may be missing.
    std::unique_ptr<client::Design> Receive(std::int64_t firstUID = 1, int missing = 0) const;

private:
    void Add(const sdb::TypeFacts& type);
    void AddNeeded(const sdb::TypeFacts& type);
    client::Update UpdateOf(const sdb::TypeFacts& type, int number, std::int64_t firstUID, int missing) const;

    Types m_types;
    const int m_count;
};
