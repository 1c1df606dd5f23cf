#pragma once

#include "platform/database/store/blocks.h"

#include <atomic>
#include <cstdint>

namespace qor_ns::SDBAIF {

enum class Kind : std::uint8_t { None, Int, Int64, Double, Text, Parent, Parents, Children, Shape };

constexpr std::size_t SizeOf(Kind kind)
{
    switch (kind) {
    case Kind::None:
        return 0;
    case Kind::Int:
        return 4;
    case Kind::Int64:
    case Kind::Double:
    case Kind::Parent:
    case Kind::Parents:
        return 8;
    case Kind::Text:
    case Kind::Children:
    case Kind::Shape:
        return 12;
    }
    return 0;
}

// In what way a field belongs to its schema id.
enum class Role : std::uint8_t {
    Value,
    Flags,    // only the flags of the id
    Parent,   // the object is a child in the relation
    Children, // the object is a parent in the relation
};

struct FieldKey {
    static constexpr int MaxIndex = (1 << 14) - 1;

    constexpr FieldKey(int id, Role role, int index = 0)
        : bits(std::uint32_t(id) << 16 | std::uint32_t(role) << 14 | std::uint32_t(index))
    {
    }
    int Id() const { return int(bits >> 16); }
    int Index() const { return int(bits & MaxIndex); }
    Role InRole() const { return Role(bits >> 14 & 3); }
    bool operator==(const FieldKey&) const = default;

    std::uint32_t bits; // 0 is no object's field, since 0 is no id
};

struct Field {
    static constexpr std::uint16_t NoFlags = 0xFFFF;

    FieldKey key; // all bits clear in a free slot
    std::uint16_t offset;
    std::uint16_t flags; // the place of the four flags, counted in half bytes
    Kind kind;
};

// Where objects of one layout have a field, or that they have none. It is read and written in one step.
struct alignas(8) FieldSpot {
    Space::Number layout;
    std::uint16_t offset;
    Kind kind;
    bool found;
};

// Where the fields of an object lie in its body. All objects with the same fields share one layout, in all databases;
// it stays for good, so that its number can be remembered. Objects whose fields come in ever new combinations get
// layouts of their own, which go with them.
class Layout {
public:
    using Number = Space::Number;

    static constexpr int MaxShared = 1000; // of a type
    static constexpr std::size_t MaxBody = 0x7FFF;

    static const Layout& At(Number layout) { return *Space::At<Layout>(layout); }
    static Number Empty(int type);
    // The layout with one more field, or 0 when the body would grow too large. An own one is changed or replaced.
    static Number With(Number layout, FieldKey key, Kind kind, Blocks& blocks)
    {
        const std::uint64_t next = At(layout).m_next.load(std::memory_order_acquire);
        return next >> 32 == key.bits ? Number(next) : Extend(layout, key, kind, blocks);
    }
    // To be called when an object stops using the layout.
    static void Release(Number layout, Blocks& blocks);

    bool IsOwn() const { return m_own; }
    std::size_t BodySize() const { return m_bodySize; }
    // With one more field it isn't larger than this.
    std::size_t MostWith(Kind kind) const { return m_bodySize + SizeOf(kind) + FlagWord; }
    const Field* Find(FieldKey key) const
    {
        for (std::uint32_t i = Slot(key);; i = (i + 1) & m_mask) {
            if (!Fields()[i].key.bits)
                return nullptr;
            if (Fields()[i].key == key)
                return &Fields()[i];
        }
    }
    // The field that tells where the flags of an id lie: mostly that of its first value.
    const Field* FindFlags(int id) const
    {
        const Field* field = Find({id, Role::Value});
        if (!field)
            field = Find({id, Role::Parent});
        return field ? field : Find({id, Role::Flags});
    }
    template <class Visit> void ForEach(Visit visit) const
    {
        for (std::uint32_t i = 0; i <= m_mask; ++i)
            if (Fields()[i].key.bits)
                visit(Fields()[i]);
    }

    // Where the UID and the name lie, or 0 without them: a value comes after its flags.
    std::uint16_t UIDOffset() const { return m_uid; }
    std::uint16_t NameOffset() const { return m_name; }

    // Where the links to the first parents lie.
    static constexpr int MaxParents = 4;
    int ParentCount() const { return m_parentCount; }
    std::uint16_t ParentOffset(int i) const { return m_parents[i]; }

private:
    // Both are made in memory that has room for the fields behind them.
    explicit Layout(int type);
    Layout(const Layout& other, std::uint32_t mask, bool own);

    static constexpr std::uint32_t MostAdded = 2; // a value and its flags
    static constexpr std::size_t FlagWord = 4;
    // One slot stays free to end a search.
    bool HasRoom(std::uint32_t mask) const { return m_count + MostAdded <= mask; }
    static std::size_t Memory(std::uint32_t mask) { return sizeof(Layout) + (mask + 1) * sizeof(Field); }
    static Number Extend(Number layout, FieldKey key, Kind kind, Blocks& blocks);
    Number Extended(FieldKey key, Kind kind, bool own, Blocks& blocks) const;

    // The low bits of nearly all keys are clear, and so are those of their products.
    std::uint32_t Slot(FieldKey key) const { return std::uint32_t(key.bits * 0x9E3779B97F4A7C15 >> 40) & m_mask; }
    const Field* Fields() const { return reinterpret_cast<const Field*>(this + 1); }
    Field* Fields() { return reinterpret_cast<Field*>(this + 1); }
    void Insert(const Field& field);
    void Add(FieldKey key, Kind kind);
    std::uint16_t AddFlags();

    int m_type;
    std::uint32_t m_mask; // of the slots behind this head
    std::uint32_t m_count = 0;
    std::uint16_t m_bodySize = 0;
    std::uint16_t m_flagCount = 0;
    std::uint16_t m_flagWord = 0; // where the last flags lie
    std::uint16_t m_uid = 0;
    std::uint16_t m_name = 0;
    std::uint16_t m_parents[MaxParents] = {};
    std::uint8_t m_parentCount = 0;
    bool m_own = false;
    // The key that was added last time, and the layout that it led to.
    mutable std::atomic<std::uint64_t> m_next = 0;
};

} // namespace qor_ns::SDBAIF
