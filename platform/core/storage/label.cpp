/*
 * Makes the labels of a tree and shares equal ones. Use first gives each caller a label of its
 * own; once the tree has taken more than SmallTree, it looks in one place of a table chosen by
 * hash, and a different label there is replaced. Release counts the uses down and frees the memory
 * with the last.
 */
#include "platform/core/storage/label.h"

#include <new>

namespace qor_ns::SCL {

namespace {

constexpr std::size_t Remembered = 1024; // more would fall out of the cache
// A tree with no more labels than this shares none: the table would be larger than the tree.
constexpr std::size_t SmallTree = 256;

std::size_t SizeOf(std::string_view name, std::optional<std::string_view> value)
{
    return sizeof(StorageLabel) + name.size() + 1 + (value ? value->size() + 1 : 0);
}

// The other marks are left out, which may only cause a clash, as Use compares all of them.
std::size_t HashOf(std::string_view name, std::optional<std::string_view> value, StorageMarks marks)
{
    return RoughHash(name) * 3 + (value ? RoughHash(*value) : 0) + (marks.final | marks.sealed);
}

} // namespace

StorageLabel::StorageLabel(std::string_view name, std::optional<std::string_view> value, StorageMarks marks)
    : StorageContent{marks, true}, m_hasValue(value), m_valueLength(value ? std::uint8_t(value->size()) : 0),
      m_nameLength(std::uint32_t(name.size()))
{
    void* const rest = WriteText(name, this + 1);
    if (value)
        WriteText(*value, rest);
}

StorageLabel* StorageLabels::Use(std::string_view name, std::optional<std::string_view> value, StorageMarks marks)
{
    if (++m_taken <= SmallTree || name.size() > StorageLabel::Short)
        return Make(name, value, marks);
    if (m_recent.empty())
        m_recent.resize(Remembered);
    StorageLabel*& recent = m_recent[HashOf(name, value, marks) % Remembered];
    const bool isEqual = recent && recent->marks == marks && recent->Name() == name && recent->Value() == value;
    if (!isEqual || recent->m_uses == UINT32_MAX) {
        // Made before the old one is released, so that the name and value may lie in that one. Its
        // first use is the table's; the caller's is added below.
        StorageLabel* const made = Make(name, value, marks);
        if (recent)
            Release(recent);
        recent = made;
    }
    ++recent->m_uses;
    return recent;
}

void StorageLabels::Release(StorageLabel* label)
{
    if (--label->m_uses == 0)
        m_memory.Free(label, SizeOf(label->Name(), label->Value()));
}

void StorageLabels::Forget()
{
    m_taken = 0;
    // The labels are not released, because their memory is gone already.
    m_recent.clear();
}

StorageLabel* StorageLabels::Make(std::string_view name, std::optional<std::string_view> value, StorageMarks marks)
{
    return new (m_memory.Allocate(SizeOf(name, value))) StorageLabel(name, value, marks);
}

} // namespace qor_ns::SCL
