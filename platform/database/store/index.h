#pragma once

#include "platform/database/store/object.h"
#include "platform/database/store/text.h"

#include <memory>
#include <set>
#include <unordered_map>

namespace qor_ns::SDBAIF {

// Orders the objects of one type by their creation.
struct CreatedBefore {
    bool operator()(Space::Number a, Space::Number b) const;
};

// What an index finds objects by, and which of several bearers of one key it answers.
struct ByName {
    using Key = TextKey;
    using Stored = StoredText;
    static constexpr Object::State Shared = Object::SharesName;
    static constexpr bool FindsFirst = true;

    static FieldKey FieldOf(int type) { return {Schema::Of(type).nameProperty, Role::Value}; }
    static bool IsKey(const Stored& name) { return !name.Get().empty(); }
    static Key KeyOf(const Stored& name) { return Key(name.Get()); }
    static std::uint64_t Start(const Key& name) { return name.Hash(); }
};

// A UID as it lies in an object, where it isn't aligned.
class StoredUID {
public:
    std::int64_t Get() const
    {
        std::int64_t uid;
        std::memcpy(&uid, m_bytes, sizeof uid);
        return uid;
    }

private:
    char m_bytes[8];
};

class UIDKey64 {
public:
    explicit UIDKey64(std::int64_t uid) : m_uid(uid) {}
    std::int64_t Get() const { return m_uid; }
    std::uint64_t Hash() const
    {
        const std::uint64_t hash = std::uint64_t(m_uid) * 0x9E3779B97F4A7C15;
        return hash ^ hash >> 32;
    }
    bool Is(const StoredUID& stored) const { return stored.Get() == m_uid; }

private:
    std::int64_t m_uid;
};

struct ByUID {
    using Key = UIDKey64;
    using Stored = StoredUID;
    static constexpr Object::State Shared = Object::SharesUID;
    static constexpr bool FindsFirst = false;

    static FieldKey FieldOf(int) { return UIDKey; }
    static bool IsKey(const Stored&) { return true; }
    static Key KeyOf(const Stored& uid) { return Key(uid.Get()); }
    // UIDs are mostly given out one by one: neighbours then lie side by side, and none collide.
    static std::uint64_t Start(const Key& uid) { return std::uint64_t(uid.Get()); }
};

// Finds the objects of one type by a key that it reads from the objects: a hash table of their numbers, with eight bits
// of each hash beside it, so that other objects are rarely looked at.
//
// It is made at the first search, when the number of objects is mostly known.
template <class By> class Index {
public:
    using Key = typename By::Key;
    using Bearers = std::set<Space::Number, CreatedBefore>;

    Index(const Population& population, int type) : m_population(population), m_type(type) {}

    Object* Find(const Key& key);
    // All bearers of the key where there are several, else null. Found by the one that Find answers.
    const Bearers* SharedBy(const Object& found) const;

    // To be called after an object has got a key, and before it loses it. Without a key nothing happens.
    void Insert(Object& object);
    void Remove(Object& object);

private:
    enum Tag : std::uint8_t { Free, Removed, FirstHash };

    // Tags and numbers lie side by side; the eight tags are compared in one step.
    struct Group {
        static constexpr int Slots = 8;

        Tag tags[Slots];
        Space::Number numbers[Slots];

        // The top bit of each byte whose slot has the tag. Above such a byte it may be set without reason.
        std::uint64_t With(Tag tag) const;
    };
    struct Slot {
        Group* group;
        int place;
    };

    static Tag TagOf(std::uint64_t hash);
    // Calls visit(group) until it answers true. The first group is the key's own; from there on the hash decides.
    template <class Visit> void ForGroups(const Key& key, Visit visit) const;
    Slot SlotOf(const Key& key) const;
    // Null for an object without a key.
    const typename By::Stored* KeyIn(const Object& object) const
    {
        const auto* const stored = object.Find<typename By::Stored>(By::FieldOf(m_type));
        return stored && By::IsKey(*stored) ? stored : nullptr;
    }
    void Build();
    void Place(Object& object);

    const Population& m_population;
    int m_type;
    std::size_t m_groupCount = 0; // a power of two; 0 until the first search
    std::size_t m_taken = 0;      // slots, removed ones included
    std::unique_ptr<Group[]> m_groups;
    std::unordered_map<Space::Number, Bearers> m_shared; // by the bearer that stands in the table
};

extern template class Index<ByName>;
extern template class Index<ByUID>;

} // namespace qor_ns::SDBAIF
