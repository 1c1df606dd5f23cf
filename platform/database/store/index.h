#pragma once

#include "platform/database/store/object.h"
#include "platform/database/store/text.h"

#include <bit>
#include <memory>
#include <set>
#include <unordered_map>

namespace qor_ns::SDBAIF {

// Orders the objects of one type by their creation.
struct CreatedBefore {
    bool operator()(Space::Number a, Space::Number b) const;
};

// The key by which an index finds objects, and the object that it answers when several bear one key.
struct ByName {
    using Value = std::string_view;
    using Key = TextKey;
    using Stored = StoredText;
    static constexpr Object::State Shared = Object::SharesName;
    static constexpr bool FindsFirst = true;

    static std::size_t OffsetIn(const Layout& layout) { return layout.NameOffset(); }
    static bool IsKey(const Stored& name) { return !name.Get().empty(); }
    // Whether it is hashed and compared without a call.
    static bool IsShort(Value name) { return name.size() <= StoredText::MaxShort; }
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
    using Value = std::int64_t;
    using Key = UIDKey64;
    using Stored = StoredUID;
    static constexpr Object::State Shared = Object::SharesUID;
    static constexpr bool FindsFirst = false;

    static std::size_t OffsetIn(const Layout& layout) { return layout.UIDOffset(); }
    static bool IsKey(const Stored&) { return true; }
    static bool IsShort(Value) { return true; }
    // UIDs are mostly given out one by one: neighbours then lie side by side, and none collide.
    static std::uint64_t Start(const Key& uid) { return std::uint64_t(uid.Get()); }
};

// Finds the objects of one type by a key that it reads from the objects: a hash table of their numbers, with eight bits
// of each hash beside it, so that other objects are rarely looked at.
//
// It is made at the first search, when the number of objects is mostly known, and again after it could not take in an
// object for want of memory.
template <class By> class Index {
public:
    using Value = typename By::Value;
    using Bearers = std::set<Space::Number, CreatedBefore>;

    explicit Index(const Population& population) : m_population(population) {}

    Object* Find(Value value);
    // All bearers of the key where there are several, else null. Found by the one that Find answers.
    const Bearers* SharedBy(const Object& found) const;

    // To be called before an object gets a key. It alone fails without memory, and then nothing has changed.
    void MakeRoom()
    {
        if (m_groupCount && (m_taken + 1) * 8 > m_groupCount * Group::Slots * 7)
            Build();
    }
    // To be called after an object has got a key, and before it loses it. Without a key nothing happens.
    void Insert(Object& object);
    void Remove(Object& object);

private:
    using Key = typename By::Key;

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
    Group& FirstGroup(const Key& key) const { return m_groups[By::Start(key) / Group::Slots & (m_groupCount - 1)]; }
    // Calls visit(group) until it answers true. The first group is the key's own; from there on the hash decides.
    template <class Visit> void ForGroups(const Key& key, Visit visit) const;
    Slot SlotOf(const Key& key) const;
    // Answers as Find does, in all cases.
    Object* Search(Value value);
    // The object must have a key.
    static const typename By::Stored& KeyIn(const Object& object)
    {
        return *reinterpret_cast<const typename By::Stored*>(object.Body() + By::OffsetIn(object.Fields()));
    }
    static bool HasKey(const Object& object) { return By::OffsetIn(object.Fields()) && By::IsKey(KeyIn(object)); }
    void Build();
    void Forget();
    // The object has a key, and the table has room.
    void Enter(Object& object);

    const Population& m_population;
    std::size_t m_groupCount = 0; // a power of two; 0 until the first search
    std::size_t m_taken = 0;      // slots, removed ones included
    std::unique_ptr<Group[]> m_groups;
    std::unordered_map<Space::Number, Bearers> m_shared; // by the bearer that stands in the table
};

template <class By> inline typename Index<By>::Tag Index<By>::TagOf(std::uint64_t hash)
{
    const std::uint8_t bits = std::uint8_t(hash >> 56);
    return Tag(bits < FirstHash ? bits + FirstHash : bits);
}

template <class By> inline std::uint64_t Index<By>::Group::With(Tag tag) const
{
    constexpr std::uint64_t ones = 0x0101010101010101;
    std::uint64_t others;
    std::memcpy(&others, tags, sizeof others);
    others ^= ones * tag;
    return (others - ones) & ~others & ones << 7;
}

// Nearly every search is decided by the first group and the first object in it that has the tag. That way has no loop
// and no call: the fewer its steps, the more searches the processor has under way while they wait for memory.
template <class By> inline Object* Index<By>::Find(Value value)
{
    if (m_groupCount && By::IsShort(value)) [[likely]] {
        const Key key(value);
        const Group& group = FirstGroup(key);
        if (const std::uint64_t same = group.With(TagOf(key.Hash()))) {
            Object* const object = Space::At<Object>(group.numbers[unsigned(std::countr_zero(same)) / 8]);
            if (key.Is(KeyIn(*object))) [[likely]]
                return object;
        } else if (group.With(Free)) {
            return nullptr;
        }
    }
    return Search(value);
}

extern template class Index<ByName>;
extern template class Index<ByUID>;

} // namespace qor_ns::SDBAIF
