#include "platform/core/storage/node.h"

#include <cstring>
#include <new>
#include <utility>

namespace qor_ns::SCL {

namespace {

// Writes the text and a terminating zero. Answers the place behind them.
void* Write(std::string_view text, void* place)
{
    char* const characters = static_cast<char*>(place);
    characters[text.copy(characters, text.size())] = '\0';
    return characters + text.size() + 1;
}

} // namespace

StorageNode::StorageNode(StorageNode* parent, std::string_view name)
    : m_parent(parent), m_nameLength(std::uint32_t(name.size()))
{
    Write(name, this + 1);
}

int StorageNode::GetLevel(const char* attribute) const
{
    if (!attribute)
        return m_own ? 0 : int(m_inherited);
    const StorageAttribute* const found = Find(attribute);
    return found ? int(found->level) : -1;
}

void StorageNode::SetFinal(bool final)
{
    if (m_sealed || final == m_final)
        return;
    BecomeOwn();
    m_final = final;
}

StorageNode* StorageNode::GetChild(const char* name, bool create, bool)
{
    name = name ? name : "";
    if (!create)
        return m_children ? Owner().FindChild(*m_children, name) : nullptr;
    StorageNode* const child = FindOrAppend(name);
    if (!child->m_inherited)
        child->BecomeOwn();
    return child;
}

bool StorageNode::GetNextChild(tHandle<void>& cursor, iStorageItem** child, SYS_String* name)
{
    auto* const last = static_cast<StorageNode*>(static_cast<void*>(cursor));
    StorageNode* const next = last ? last->m_next : First();
    if (!next)
        return false;
    cursor.Attach(next, &Owner(), nullptr);
    if (child)
        *child = next;
    if (name)
        name->assign(next->Name(), next->m_nameLength);
    return true;
}

// From the leaves up, and without recursion: a document may nest deeper than the stack.
void StorageNode::Remove()
{
    for (StorageNode* node = FirstLeaf(); node != this;) {
        StorageNode* const following = node->m_next ? node->m_next->FirstLeaf() : node->m_parent;
        node->Withdraw();
        node = following;
    }
    Withdraw();
}

std::optional<std::string_view> StorageNode::ViewAttribute(const char* name) const
{
    const StorageAttribute* const found = Find(name);
    return found ? std::optional(found->Text()) : std::nullopt;
}

void StorageNode::SetStringAttribute(const char* name, const SYS_String& text)
{
    if (m_sealed || !name)
        return;
    BecomeOwn();
    DropAttributes([&](const StorageAttribute& old) { return old.level == 0 && !std::strcmp(old.Name(), name); });
    AddAttribute(name, text, 0);
}

StorageNode* StorageNode::FindOrAppend(const char* name)
{
    StorageNode* const child = m_children ? Owner().FindChild(*m_children, name) : nullptr;
    return child ? child : Append(name);
}

StorageNode* StorageNode::Append(const char* name)
{
    StorageNodes& owner = Owner();
    if (!m_children)
        m_children = new (owner.m_memory.Take(sizeof(StorageChildren))) StorageChildren{&owner, nullptr, nullptr, 0};
    const std::string_view text = name;
    auto* const child = new (owner.m_memory.Take(sizeof(StorageNode) + text.size() + 1)) StorageNode(this, text);
    owner.Add(*m_children, child);
    return child;
}

void StorageNode::Occur(int level)
{
    if (level == 0)
        m_own = true;
    else if (!m_inherited)
        m_inherited = level;
}

void StorageNode::AddAttribute(std::string_view name, std::string_view text, int level)
{
    void* const place = Owner().m_memory.Take(sizeof(StorageAttribute) + text.size() + name.size() + 2);
    auto* const attribute = new (place) StorageAttribute{nullptr, std::uint64_t(level), text.size()};
    Write(name, Write(text, attribute + 1));
    Link(attribute);
}

// What nearer documents say of the item no longer counts.
void StorageNode::MakeFinal(int level)
{
    if (level == 0) {
        m_final = true;
        return;
    }
    m_sealed = true;
    m_final = false;
    if (m_attributes && int(m_attributes->next->level) < level)
        DropAttributes([&](const StorageAttribute& old) { return int(old.level) < level; });
}

StorageNode* StorageNode::FirstLeaf()
{
    StorageNode* node = this;
    while (StorageNode* const first = node->First())
        node = first;
    return node;
}

// What stands in the document stands there beneath its parents.
void StorageNode::BecomeOwn()
{
    for (StorageNode* node = this; node && !node->m_own; node = node->m_parent)
        node->m_own = true;
}

// Takes back what the document itself says of the item, which has no children of the document's own left.
void StorageNode::Withdraw()
{
    DropAttributes([](const StorageAttribute& attribute) { return attribute.level == 0; });
    m_final = false;
    if (!m_parent)
        return;
    m_own = false;
    if (m_inherited)
        return;
    StorageNodes& owner = Owner();
    owner.Remove(*m_parent->m_children, this);
    if (m_children)
        owner.m_memory.Give(m_children, sizeof(StorageChildren));
    owner.m_memory.Give(this, sizeof(StorageNode) + m_nameLength + 1);
}

// The lowest level counts, and of equal ones the last.
const StorageAttribute* StorageNode::Find(const char* name) const
{
    const StorageAttribute* found = nullptr;
    if (!name)
        return found;
    for (const StorageAttribute* next = FirstAttribute(); next; next = Next(next))
        if ((!found || next->level <= found->level) && !std::strcmp(next->Name(), name))
            found = next;
    return found;
}

void StorageNode::Link(StorageAttribute* attribute)
{
    attribute->next = m_attributes ? m_attributes->next : attribute;
    if (m_attributes)
        m_attributes->next = attribute;
    m_attributes = attribute;
}

template <class Condition> void StorageNode::DropAttributes(Condition condition)
{
    StorageAttribute* const last = std::exchange(m_attributes, nullptr);
    StorageAttribute* next = last ? last->next : nullptr;
    while (next) {
        StorageAttribute* const attribute = next;
        next = attribute == last ? nullptr : attribute->next;
        if (condition(*attribute))
            Owner().m_memory.Give(attribute,
                                  sizeof(StorageAttribute) + attribute->length + std::strlen(attribute->Name()) + 2);
        else
            Link(attribute);
    }
}

void StorageNodes::Clear()
{
    EndWalks();
    m_names.clear();
    m_memory.Clear();
    m_top = {this, nullptr, nullptr, 0};
    StorageNode* const root = new (m_root) StorageNode(nullptr, "");
    root->m_children = &m_top;
    root->m_own = true;
}

// A cursor is a variable of whoever walks, and is handed over as constant only by the way.
void StorageNodes::Lock(void*, const iHandle* cursor)
{
    m_cursors.push_back(const_cast<iHandle*>(cursor));
}

// The last ones come first, as walks lie within each other.
void StorageNodes::Unlock(void*, const iHandle* cursor)
{
    for (std::size_t i = m_cursors.size(); i-- > 0;)
        if (m_cursors[i] == cursor) {
            m_cursors.erase(m_cursors.begin() + std::ptrdiff_t(i));
            return;
        }
}

void StorageNodes::EndWalks()
{
    while (!m_cursors.empty())
        m_cursors.back()->Attach(nullptr, nullptr, nullptr);
}

// Sets the cursors that stand on the item back by one, so that they go on with the one behind it.
void StorageNodes::LeaveInWalks(const StorageNode* node)
{
    for (std::size_t i = m_cursors.size(); i-- > 0;) {
        iHandle* const cursor = m_cursors[i];
        if (static_cast<void*>(*cursor) != node)
            continue;
        if (node->m_previous)
            cursor->Attach(node->m_previous, this, nullptr);
        else
            cursor->Attach(nullptr, nullptr, nullptr);
    }
}

StorageNode* StorageNodes::FindChild(const StorageChildren& children, std::string_view name)
{
    if (children.count <= Few) {
        StorageNode* child = children.first;
        while (child && std::string_view(child->Name(), child->m_nameLength) != name)
            child = child->m_next;
        return child;
    }
    const auto [entry, isNew] = m_names.try_emplace(&children);
    Names& names = entry->second;
    if (isNew)
        for (StorageNode* child = children.first; child; child = child->m_next)
            names.emplace(child->Name(), child);
    const auto found = names.find(name);
    return found == names.end() ? nullptr : found->second;
}

void StorageNodes::Add(StorageChildren& children, StorageNode* child)
{
    child->m_previous = children.last;
    (children.last ? children.last->m_next : children.first) = child;
    children.last = child;
    if (++children.count <= Few)
        return;
    if (const auto names = m_names.find(&children); names != m_names.end())
        names->second.emplace(child->Name(), child);
}

void StorageNodes::Remove(StorageChildren& children, StorageNode* child)
{
    LeaveInWalks(child);
    (child->m_previous ? child->m_previous->m_next : children.first) = child->m_next;
    (child->m_next ? child->m_next->m_previous : children.last) = child->m_previous;
    const std::size_t count = children.count--;
    const auto names = m_names.find(&children);
    if (names == m_names.end())
        return;
    // Where several bear one name, only a new index finds the next of them.
    if (children.count > Few && names->second.size() == count)
        names->second.erase(child->Name());
    else
        m_names.erase(names);
}

} // namespace qor_ns::SCL
