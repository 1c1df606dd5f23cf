#pragma once

#include "platform/core/name_index.h"
#include "platform/core/storage/label.h"
#include "platform/core/storage/memory.h"
#include "platform/core/storage_item.h"

#include <bitset>
#include <cstdint>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qor_ns::SCL {

class StorageNode;
class StorageNodes;

// An attribute as one document has it. The text and the name follow in memory, each with a terminating zero.
struct StorageAttribute {
    StorageAttribute* next;
    std::uint64_t level : 24;
    std::uint64_t length : 40; // of the text

    std::string_view Text() const { return {reinterpret_cast<const char*>(this + 1), length}; }
    const char* Name() const { return Text().data() + length + 1; }
};

// The content of an item for which a label isn't enough. It is the item's own, and changes with it.
struct StorageBody : StorageContent {
    StorageNodes* owner;
    StorageLabel* label;                    // the one that the item had before; only its name still counts
    StorageAttribute* attributes = nullptr; // the last one; the first one follows it
    StorageNode* first = nullptr;           // of the children
    StorageNode* last = nullptr;
    std::size_t count = 0;
    std::bitset<128> names = {}; // a bit for each name that a child has had: most searches among few end here
};

struct StorageTag {
    int level = 0;
    std::optional<std::string_view> value;
    bool isFinal = false;
};

// An item in memory. There are tens of millions, so it holds no more than its place in the tree. It begins with a label
// and gets a body for good once it has a child, another attribute, or something from a second document.
class StorageNode final : public iStorageItem {
public:
    std::string_view ViewName() const override { return (Label() ? Label() : Body()->label)->Name(); }
    StorageNode* GetParent() const override { return m_parent; }
    int GetLevel(const char* attribute = nullptr) const override;
    bool IsInherited() const override { return Marks().inherited != 0; }
    void BecomeOwn() override;
    bool IsFinal() const override { return Marks().final || Marks().sealed; }
    void SetFinal(bool final) override;
    StorageNode* GetChild(const char* name, bool create = false, bool naming = false) override;
    bool GetNextChild(tHandle<void>& cursor, iStorageItem** child, SYS_String* name = nullptr) override;
    void SortChildren() override;
    bool HasContent() const override;
    void Remove() override;
    std::optional<std::string_view> ViewAttribute(const char* name) const override;
    void SetStringAttribute(const char* name, const SYS_String& text) override;

    StorageNode* First() const { return Body() ? Body()->first : nullptr; }
    StorageNode* Next() const { return m_next; }
    // The value in a label isn't among these.
    const StorageAttribute* FirstAttribute() const
    {
        return Body() && Body()->attributes ? Body()->attributes->next : nullptr;
    }
    const StorageAttribute* Next(const StorageAttribute* attribute) const
    {
        return attribute == Body()->attributes ? nullptr : attribute->next;
    }

    // These tell of the document itself, without those that it inherits from.
    bool IsOwn() const { return Marks().own; }
    bool IsOwnFinal() const { return Marks().final; }

    // For reading documents, in the order of their levels.
    void Read(const StorageTag& tag);
    StorageNode* ReadChild(std::string_view name, const StorageTag& tag);
    // Also where another child has the name.
    StorageNode* Append(std::string_view name, const StorageTag& tag = {});
    void AddAttribute(std::string_view name, std::string_view text, int level);

private:
    friend class StorageNodes;

    StorageNode(StorageNode* parent, StorageContent* content) : m_parent(parent), m_content(content) {}

    StorageMarks Marks() const { return m_content->marks; }
    // Just one of the two is there.
    StorageLabel* Label() const { return m_content->isLabel ? static_cast<StorageLabel*>(m_content) : nullptr; }
    StorageBody* Body() const { return m_content->isLabel ? nullptr : static_cast<StorageBody*>(m_content); }
    StorageBody& NeedBody();
    StorageNodes& Owner() const { return *static_cast<StorageBody*>((m_parent ? m_parent : this)->m_content)->owner; }

    StorageNode* FindChild(std::string_view name) const;
    StorageNode* FirstLeaf();
    void Withdraw();

    const StorageAttribute* Find(const char* name) const;
    void Link(StorageAttribute* attribute);
    template <class Condition> void DropAttributes(Condition condition);

    StorageNode* m_parent;
    StorageNode* m_next = nullptr;
    StorageContent* m_content;
};

// All items of one tree, and the walks over them.
class StorageNodes final : public iHandleLocker {
public:
    StorageNodes() { Clear(); }
    StorageNodes(const StorageNodes&) = delete;
    ~StorageNodes();

    // It is there from the beginning, and stays in its place.
    StorageNode* Root() { return &m_root; }
    void Clear();

    void Lock(void* node, const iHandle* cursor) override;
    void Unlock(void* node, const iHandle* cursor) override;

private:
    friend class StorageNode;
    static std::string_view NameOf(const StorageNode& node) { return node.ViewName(); }
    using Names = NameIndex<StorageNode, NameOf>; // of several that bear one name, it holds the first
    using Predecessors = std::unordered_map<const StorageNode*, StorageNode*>;
    // So many children are searched without an index, or each object with many properties would get one.
    static constexpr std::size_t Few = 64;

    void EndWalks();
    void LeaveInWalks(const StorageNode* node, StorageNode* previous);

    StorageNode* FindChild(const StorageBody& parent, std::string_view name);
    StorageNode* Before(const StorageBody& parent, const StorageNode* child);
    void Add(StorageBody& parent, StorageNode* child);
    void Remove(StorageBody& parent, StorageNode* child);
    void Sort(StorageBody& parent);

    StorageMemory m_memory;
    StorageLabels m_labels{m_memory};
    // Only items with many children have these, each from the first search on.
    std::unordered_map<const StorageBody*, Names> m_names;
    std::unordered_map<const StorageBody*, Predecessors> m_predecessors;
    std::vector<iHandle*> m_cursors;
    bool m_isCleared = false; // while somebody walked
    StorageBody m_top{};
    StorageNode m_root{nullptr, &m_top};
};

} // namespace qor_ns::SCL
