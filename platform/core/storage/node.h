#pragma once

#include "platform/core/storage/memory.h"
#include "platform/core/storage_item.h"

#include <string_view>
#include <unordered_map>
#include <vector>

namespace qor_ns::SCL {

class StorageNode;
class StorageNodes;

// What one document says of an attribute. The text and the name follow in memory, each with a terminating zero.
struct StorageAttribute {
    StorageAttribute* next;
    std::uint64_t level : 24;
    std::uint64_t length : 40; // of the text

    std::string_view Text() const { return {reinterpret_cast<const char*>(this + 1), length}; }
    const char* Name() const { return Text().data() + length + 1; }
};

// The child items of one item that has had any.
struct StorageChildren {
    StorageNodes* owner;
    StorageNode* first;
    StorageNode* last;
    std::size_t count;
};

// An item in memory. Its name follows it, with a terminating zero.
class StorageNode final : public iStorageItem {
public:
    std::string_view ViewName() const override { return {Name(), m_nameLength}; }
    StorageNode* GetParent() const override { return m_parent; }
    int GetLevel(const char* attribute = nullptr) const override;
    bool IsInherited() const override { return m_inherited != 0; }
    void BecomeOwn() override;
    bool IsFinal() const override { return m_final || m_sealed; }
    void SetFinal(bool final) override;
    StorageNode* GetChild(const char* name, bool create = false, bool naming = false) override;
    bool GetNextChild(tHandle<void>& cursor, iStorageItem** child, SYS_String* name = nullptr) override;
    bool HasContent() const override { return m_attributes || First(); }
    void Remove() override;
    std::optional<std::string_view> ViewAttribute(const char* name) const override;
    void SetStringAttribute(const char* name, const SYS_String& text) override;

    const char* Name() const { return reinterpret_cast<const char*>(this + 1); }
    StorageNode* First() const { return m_children ? m_children->first : nullptr; }
    StorageNode* Next() const { return m_next; }
    const StorageAttribute* Find(const char* name) const;
    const StorageAttribute* FirstAttribute() const { return m_attributes ? m_attributes->next : nullptr; }
    const StorageAttribute* Next(const StorageAttribute* attribute) const
    {
        return attribute == m_attributes ? nullptr : attribute->next;
    }

    // What the document itself says.
    bool IsOwn() const { return m_own; }
    bool IsOwnFinal() const { return m_final; }

    // For reading documents, in the order of their levels.
    StorageNode* FindOrAppend(const char* name);
    StorageNode* Append(const char* name);
    void Occur(int level);
    void AddAttribute(std::string_view name, std::string_view text, int level);
    void MakeFinal(int level);

private:
    friend class StorageNodes;

    StorageNode(StorageNode* parent, std::string_view name);

    StorageNodes& Owner() const { return *(m_parent ? m_parent : this)->m_children->owner; }
    StorageNode* FirstLeaf();
    void Withdraw();

    void Link(StorageAttribute* attribute);
    template <class Condition> void DropAttributes(Condition condition);

    StorageNode* m_parent;
    StorageNode* m_previous = nullptr;
    StorageNode* m_next = nullptr;
    StorageChildren* m_children = nullptr;
    StorageAttribute* m_attributes = nullptr; // the last one; the first one follows it
    std::uint32_t m_nameLength;
    std::uint32_t m_own : 1 = 0;
    std::uint32_t m_final : 1 = 0;      // in the document itself
    std::uint32_t m_sealed : 1 = 0;     // final in one that is inherited
    std::uint32_t m_inherited : 29 = 0; // the lowest level above 0 at which it occurs
};

// All items of one tree, and the walks over them.
class StorageNodes final : public iHandleLocker {
public:
    StorageNodes() { Clear(); }
    StorageNodes(const StorageNodes&) = delete;
    ~StorageNodes() { EndWalks(); }

    // It is there from the beginning, and stays in its place.
    StorageNode* Root() { return reinterpret_cast<StorageNode*>(m_root); }
    void Clear();

    void Lock(void* node, const iHandle* cursor) override;
    void Unlock(void* node, const iHandle* cursor) override;

private:
    friend class StorageNode;
    using Names = std::unordered_map<std::string_view, StorageNode*>;
    // So many children are searched without an index, or each object with many properties would get one.
    static constexpr std::size_t Few = 64;

    void EndWalks();
    void LeaveInWalks(const StorageNode* node);

    StorageNode* FindChild(const StorageChildren& children, std::string_view name);
    void Add(StorageChildren& children, StorageNode* child);
    void Remove(StorageChildren& children, StorageNode* child);

    StorageMemory m_memory;
    std::unordered_map<const StorageChildren*, Names> m_names; // of the items with many children, once asked for
    std::vector<iHandle*> m_cursors;
    StorageChildren m_top;
    alignas(StorageNode) char m_root[sizeof(StorageNode) + 1] = {};
};

} // namespace qor_ns::SCL
