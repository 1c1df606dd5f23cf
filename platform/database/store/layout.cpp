/*
 * Works out where each field lies in an object's body. A layout is a small hash table from field
 * keys to offsets, and objects that gain the same fields in the same order share one: Empty gives
 * the start for a type, and Extend leads from there to the layout with one field more. Once a type
 * has MaxShared such steps, further ones yield a layout of the object's own, which can grow in
 * place. One mutex guards the shared tables.
 */
#include "platform/database/store/layout.h"

#include "platform/core/lasting.h"
#include "platform/database/store/schema.h"

#include <cstring>
#include <mutex>
#include <new>
#include <unordered_map>

namespace qor_ns::SDBAIF {

namespace {

// Masks are one less than a power of two; growth leads from 7 to 15 and 31.
constexpr std::uint32_t SmallestMask = 7;
constexpr int FlagsPerWord = 8;

// The layouts that objects share. Databases may be used in several threads, one each.
struct SharedLayouts {
    std::mutex mutex;
    Blocks blocks;
    std::unordered_map<int, Layout::Number> empty;          // by type
    std::unordered_map<int, int> count;                     // by type
    std::unordered_map<std::uint64_t, Layout::Number> next; // by layout and added key
};

SharedLayouts& Shared()
{
    static SharedLayouts& shared = Lasting([] { return SharedLayouts(); });
    return shared;
}

// Used in both orders: layout and key in the shared map, but key and layout in m_next.
std::uint64_t Pair(std::uint32_t high, std::uint32_t low)
{
    return std::uint64_t(high) << 32 | low;
}

} // namespace

// The fields lie in the same block, so it must be allocated with Memory of the same mask. Zero key
// bits mark a free slot.
Layout::Layout(int type) : m_type(type), m_mask(SmallestMask)
{
    std::memset(static_cast<void*>(Fields()), 0, (m_mask + 1) * sizeof(Field));
}

Layout::Layout(const Layout& other, std::uint32_t mask, bool own)
    : m_type(other.m_type), m_mask(mask), m_bodySize(other.m_bodySize), m_flagCount(other.m_flagCount),
      m_flagWord(other.m_flagWord), m_uid(other.m_uid), m_name(other.m_name), m_parentCount(other.m_parentCount),
      m_own(own)
{
    std::memcpy(m_parents, other.m_parents, sizeof m_parents);
    std::memset(static_cast<void*>(Fields()), 0, (m_mask + 1) * sizeof(Field));
    // A field's slot depends on the mask, so the table can't be copied as it is. Insert also
    // counts the fields afresh.
    other.ForEach([&](const Field& field) { Insert(field); });
}

// Needs a free slot, or the loop never ends, and a key that isn't present yet.
void Layout::Insert(const Field& field)
{
    std::uint32_t i = Slot(field.key);
    while (Fields()[i].key.bits)
        i = (i + 1) & m_mask;
    Fields()[i] = field;
    ++m_count;
}

// Each field that the layer above can see has flags; the list of children has none.
void Layout::Add(FieldKey key, Kind kind)
{
    std::uint16_t flags = Field::NoFlags;
    if (key.InRole() != Role::Children) {
        const Field* const present = FindFlags(key.Id());
        flags = present ? present->flags : AddFlags();
        // Fields that differ only in their index share flags. The first of them adds this entry
        // without a place in the body, so one Add can fill two slots.
        if (!present && key.Index())
            Insert({{key.Id(), Role::Flags}, 0, flags, Kind::None});
    }
    // Offsets are read only now, because AddFlags may have enlarged the body.
    if (key == UIDKey)
        m_uid = m_bodySize;
    if (key == FieldKey(Schema::Of(m_type).nameProperty, Role::Value))
        m_name = m_bodySize;
    if (kind == Kind::Parent && m_parentCount < MaxParents)
        m_parents[m_parentCount++] = m_bodySize;
    Insert({key, m_bodySize, flags, kind});
    m_bodySize += std::uint16_t(SizeOf(kind));
}

std::uint16_t Layout::AddFlags()
{
    const int place = m_flagCount++ % FlagsPerWord;
    if (place == 0) {
        m_flagWord = m_bodySize;
        m_bodySize += FlagWord;
    }
    // Word and place in one number: with the word at offset 20, its fourth flags get 43. Every
    // ninth call would overrun the word, so each eight calls open a new one.
    return std::uint16_t(m_flagWord * 2 + place);
}

Layout::Number Layout::Empty(int type)
{
    SharedLayouts& shared = Shared();
    const std::lock_guard lock(shared.mutex);
    Number& empty = shared.empty[type];
    if (!empty) {
        empty = shared.blocks.Allocate(Memory(SmallestMask));
        new (Space::At<Layout>(empty)) Layout(type);
    }
    // Zero means not made yet; if the allocation throws, it stays zero and the next call tries
    // again.
    return empty;
}

Layout::Number Layout::Extended(FieldKey key, Kind kind, bool own, Blocks& blocks) const
{
    // Half of a shared layout stays free, which is faster.
    std::uint32_t mask = m_mask;
    while (own ? !HasRoom(mask) : (m_count + MostAdded) * 2 > mask + 1)
        mask = mask * 2 + 1;
    const Number number = blocks.Allocate(Memory(mask));
    (new (Space::At<Layout>(number)) Layout(*this, mask, own))->Add(key, kind);
    return number;
}

// Answers 0 if the body could outgrow MaxBody. Otherwise the caller must go on with the answered
// number, as a layout of the object's own may have been replaced and freed.
Layout::Number Layout::Extend(Number from, FieldKey key, Kind kind, Blocks& blocks)
{
    const Layout& layout = At(from);
    if (layout.MostWith(kind) > MaxBody)
        return 0;
    if (layout.m_own && layout.HasRoom(layout.m_mask)) {
        Space::At<Layout>(from)->Add(key, kind);
        return from;
    }
    if (layout.m_own) {
        const Number extended = layout.Extended(key, kind, true, blocks);
        Release(from, blocks);
        return extended;
    }

    SharedLayouts& shared = Shared();
    const std::lock_guard lock(shared.mutex);
    Number& known = shared.next[Pair(from, key.bits)];
    if (!known) {
        int& count = shared.count[layout.m_type];
        if (count >= MaxShared) {
            // The lookup above has just made this entry, which would otherwise stay behind empty.
            shared.next.erase(Pair(from, key.bits));
            return layout.Extended(key, kind, true, blocks);
        }
        known = layout.Extended(key, kind, false, shared.blocks);
        ++count;
    }
    // Remembers the latest step. The release order lets a thread that loads it with acquire see
    // the finished layout without the mutex.
    layout.m_next.store(Pair(key.bits, known), std::memory_order_release);
    return known;
}

void Layout::Release(Number number, Blocks& blocks)
{
    const Layout& layout = At(number);
    // Shared layouts stay, since other objects may use them.
    if (layout.m_own)
        blocks.Free(number, Memory(layout.m_mask));
}

} // namespace qor_ns::SDBAIF
