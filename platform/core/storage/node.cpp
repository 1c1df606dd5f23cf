/*
 * Keeps one tree of items that several documents make up together: level 0 is the document itself,
 * higher levels are those it inherits from. Reading runs through Read, ReadChild and Append in the
 * order of levels, and marks and attributes remember their level. Later changes are made at level
 * 0, and removal takes back no more than level 0 has said, so inherited items outlive it.
 * StorageNodes holds what the items share: memory, labels, indexes of children and the cursors of
 * walks. Lists of children change through its Add, Remove and Sort, which keep indexes and cursors
 * in step with them.
 */
#include "platform/core/storage/node.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

namespace qor_ns::SCL {

namespace {

bool IsValue(const char* attribute)
{
    return attribute && !std::strcmp(attribute, "value");
}

// Gives 0 to 127. Hashes 44 and 300 both give bit 44, so a set bit proves nothing, but a clear one
// proves that no child has the name.
std::size_t BitOf(std::string_view name)
{
    return RoughHash(name) % 128;
}

// Adds what one more document says. Levels come in ascending order, so the first one above 0 stays
// in `inherited`. An item final at level 0 and again at level 2 ends with inherited 2, sealed, and
// no longer final by itself.
StorageMarks With(StorageMarks marks, const StorageTag& tag)
{
    if (tag.level == 0) {
        marks.own = true;
        marks.final |= tag.isFinal;
        return marks;
    }
    if (!marks.inherited)
        marks.inherited = tag.level;
    if (tag.isFinal) {
        marks.sealed = true;
        marks.final = false;
    }
    return marks;
}

} // namespace

// Without a name it tells the level of the item, otherwise that of the attribute that counts, or
// -1 if there is none. A label comes from a single document, so its value has the item's level.
int StorageNode::GetLevel(const char* attribute) const
{
    if (!attribute)
        return Marks().Level();
    if (Label())
        return ViewAttribute(attribute) ? Marks().Level() : -1;
    const StorageAttribute* const found = Find(attribute);
    return found ? int(found->level) : -1;
}

// An item in a document stands there beneath its parents, so they become own ones, too.
void StorageNode::BecomeOwn()
{
    // It may stop at the first own item, since the parents of an own item are own already. The
    // root is own from Clear on and stays so.
    for (StorageNode* node = this; node && !node->IsOwn(); node = node->m_parent)
        node->NeedBody().marks.own = true;
}

void StorageNode::SetFinal(bool final)
{
    if (final == IsOwnFinal())
        return;
    BecomeOwn();
    NeedBody().marks.final = final;
}

// An inherited child is returned as it is and doesn't become own by being looked up. A null name
// is sought as an empty one.
StorageNode* StorageNode::GetChild(const char* name, bool create, bool)
{
    const std::string_view sought = name ? name : "";
    StorageNode* const child = FindChild(sought);
    if (child || !create)
        return child;
    BecomeOwn();
    return Append(sought);
}

bool StorageNode::GetNextChild(tHandle<void>& cursor, iStorageItem** child, SYS_String* name)
{
    auto* last = static_cast<StorageNode*>(static_cast<void*>(cursor));
    if (last && !IsTarget(last)) { // the tree has been cleared, but the root stays
        if (m_parent)
            return false;
        last = nullptr;
    }
    StorageNode* const next = last ? last->m_next : First();
    // At the end the cursor stays on the last child, so a further call finds children that have
    // been appended since.
    if (!next)
        return false;
    cursor.Attach(next, &Owner(), nullptr);
    if (child)
        *child = next;
    if (name)
        name->assign(next->ViewName());
    return true;
}

void StorageNode::SortChildren()
{
    if (Body())
        Owner().Sort(*Body());
}

bool StorageNode::HasContent() const
{
    return Label() ? Label()->Value().has_value() : Body()->attributes || Body()->first;
}

// From the leaves up, and without recursion: a document may nest deeper than the stack.
void StorageNode::Remove()
{
    for (StorageNode* node = FirstLeaf(); node != this;) {
        // Has to be found first, as Withdraw may free the node. If a holds a1 and b follows a, the
        // order is a1, a, b, then this item. Going up to the parent doesn't descend again, so
        // inherited children that stay aren't visited twice.
        StorageNode* const following = node->m_next ? node->m_next->FirstLeaf() : node->m_parent;
        node->Withdraw();
        node = following;
    }
    Withdraw();
}

std::optional<std::string_view> StorageNode::ViewAttribute(const char* name) const
{
    if (Label())
        return IsValue(name) ? Label()->Value() : std::nullopt;
    const StorageAttribute* const found = Find(name);
    return found ? std::optional(found->Text()) : std::nullopt;
}

void StorageNode::SetStringAttribute(const char* name, const SYS_String& text)
{
    // A sealed item refuses changes. If it has been made final here as well, it still takes a text
    // equal to the one that counts, which then stands at level 0 too.
    if (!name || (Marks().sealed && !(IsOwnFinal() && ViewAttribute(name) == text)))
        return;
    BecomeOwn();
    if (StorageLabel* const old = Label(); old && IsValue(name) && text.size() <= StorageLabel::Short) {
        // Labels are replaced rather than changed. The new one is taken before the old one is
        // released, because it is made from the old one's name. The marks can be kept: BecomeOwn
        // would have made a body if the item hadn't been own.
        m_content = Owner().m_labels.Use(old->Name(), text, old->marks);
        Owner().m_labels.Release(old);
        return;
    }
    NeedBody();
    // Just the attribute of level 0 gives way. Those of the same name from other levels stay, and
    // count again once the item is withdrawn.
    DropAttributes([&](const StorageAttribute& old) { return old.level == 0 && !std::strcmp(old.Name(), name); });
    AddAttribute(name, text, 0);
}

void StorageNode::Read(const StorageTag& tag)
{
    // With levels read in order, the first attribute has the lowest one, so it alone tells whether
    // there is anything to drop. With attributes at levels 0 and 1, a final tag of level 2 drops
    // both and keeps its own value.
    StorageBody& body = NeedBody();
    body.marks = With(body.marks, tag);
    if (tag.value)
        AddAttribute("value", *tag.value, tag.level);
    // A final item loses the attributes that nearer documents have given it.
    if (tag.isFinal && body.attributes && int(FirstAttribute()->level) < tag.level)
        DropAttributes([&](const StorageAttribute& old) { return int(old.level) < tag.level; });
}

// Joins what this document says with the first child of that name, so a name that occurs twice in
// it leads to the same item.
StorageNode* StorageNode::ReadChild(std::string_view name, const StorageTag& tag)
{
    StorageNode* const child = FindChild(name);
    if (!child)
        return Append(name, tag);
    child->Read(tag);
    return child;
}

StorageNode* StorageNode::Append(std::string_view name, const StorageTag& tag)
{
    // The parent gets its body before the child exists, as a child finds its owner through the
    // parent's body.
    StorageBody& body = NeedBody();
    StorageNodes& owner = *body.owner;
    // A long value doesn't go into the label. It is added as an attribute below, which gives the
    // child a body at once.
    const bool isLong = tag.value && tag.value->size() > StorageLabel::Short;
    StorageLabel* const label = owner.m_labels.Use(name, isLong ? std::nullopt : tag.value, With({}, tag));
    auto* const child = new (owner.m_memory.Allocate(sizeof(StorageNode))) StorageNode(this, label);
    owner.Add(body, child);
    if (isLong)
        child->AddAttribute("value", *tag.value, tag.level);
    return child;
}

void StorageNode::AddAttribute(std::string_view name, std::string_view text, int level)
{
    // The 2 is for the terminating zeros: text "12" and name "value" take 9 bytes behind the
    // structure. DropAttributes computes the same size to free it, so both must change together.
    void* const place = NeedBody().owner->m_memory.Allocate(sizeof(StorageAttribute) + text.size() + name.size() + 2);
    auto* const attribute = new (place) StorageAttribute{nullptr, std::uint64_t(level), text.size()};
    WriteText(name, WriteText(text, attribute + 1));
    Link(attribute);
}

StorageBody& StorageNode::NeedBody()
{
    if (StorageLabel* const label = Label()) {
        StorageNodes& owner = Owner();
        // The body must be in place before the value is added, because AddAttribute calls NeedBody
        // again and would never end if it still found the label.
        m_content = new (owner.m_memory.Allocate(sizeof(StorageBody))) StorageBody{{label->marks}, &owner, label};
        if (const auto value = label->Value())
            AddAttribute("value", *value, label->marks.Level());
    }
    return *static_cast<StorageBody*>(m_content);
}

StorageNode* StorageNode::FindChild(std::string_view name) const
{
    return Body() ? Body()->owner->FindChild(*Body(), name) : nullptr;
}

StorageNode* StorageNode::FirstLeaf()
{
    StorageNode* node = this;
    while (StorageNode* const first = node->First())
        node = first;
    return node;
}

// Takes back what the document itself says of the item, which has no children of the document's own left.
void StorageNode::Withdraw()
{
    StorageBody* const body = Body();
    if (body) {
        DropAttributes([](const StorageAttribute& attribute) { return attribute.level == 0; });
        body->marks.final = false;
        // The root stays own, since BecomeOwn relies on it and nothing can remove the root.
        body->marks.own = !m_parent;
    }
    if (!m_parent || IsInherited())
        return;
    StorageNodes& owner = Owner();
    // The item leaves its parent while its name can still be read, because the index of names
    // needs it. Label, body and node are given back after that.
    owner.Remove(m_parent->NeedBody(), this);
    owner.m_labels.Release(body ? body->label : Label());
    if (body)
        owner.m_memory.Free(body, sizeof(StorageBody));
    owner.m_memory.Free(this, sizeof(StorageNode));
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

// The attributes form a ring entered at the last one, so appending needs no search. With A and B
// in it, C gets A as its next, B gets C, and C becomes the last.
void StorageNode::Link(StorageAttribute* attribute)
{
    StorageAttribute*& last = NeedBody().attributes;
    attribute->next = last ? last->next : attribute;
    if (last)
        last->next = attribute;
    last = attribute;
}

template <class Condition> void StorageNode::DropAttributes(Condition condition)
{
    // Takes the ring apart and links again what is kept, in the old order. The next one is read
    // beforehand, as both Free and Link spoil the pointer.
    StorageAttribute* const last = std::exchange(NeedBody().attributes, nullptr);
    StorageAttribute* next = last ? last->next : nullptr;
    while (next) {
        StorageAttribute* const attribute = next;
        next = attribute == last ? nullptr : attribute->next;
        if (condition(*attribute))
            Owner().m_memory.Free(attribute,
                                  sizeof(StorageAttribute) + attribute->length + std::strlen(attribute->Name()) + 2);
        else
            Link(attribute);
    }
}

StorageNodes::~StorageNodes()
{
    // Cursors may outlive the tree. Attaching them to nothing has to lead to Unlock, which takes
    // them off the list, or the loop wouldn't end.
    while (!m_cursors.empty())
        m_cursors.back()->Attach(nullptr, nullptr, nullptr);
}

void StorageNodes::Clear()
{
    // The walks end before their items are given up, and the labels are forgotten before the
    // memory they lie in is cleared. The new top replaces children, count and name bits as well,
    // while the root goes on pointing to it.
    EndWalks();
    m_names.clear();
    m_predecessors.clear();
    m_labels.Forget();
    m_memory.Clear();
    const StorageMarks own{.own = true};
    m_top = {{own}, this, m_labels.Use("", std::nullopt, own)};
}

// A cursor is a variable of the code that walks. Only the interface hands it over as constant.
void StorageNodes::Lock(void*, const iHandle* cursor)
{
    // The first cursor holds the memory and the last one to leave releases it.
    if (m_cursors.empty())
        m_memory.Hold();
    m_cursors.push_back(const_cast<iHandle*>(cursor));
}

// The last ones come first, as walks lie within each other.
void StorageNodes::Unlock(void*, const iHandle* cursor)
{
    for (std::size_t i = m_cursors.size(); i-- > 0;)
        if (m_cursors[i] == cursor) {
            m_cursors.erase(m_cursors.begin() + std::ptrdiff_t(i));
            break;
        }
    if (!m_cursors.empty())
        return;
    // A walk that read on in cleared items may have made indexes of them. Other items will take their places.
    if (std::exchange(m_isCleared, false)) {
        m_names.clear();
        m_predecessors.clear();
    }
    m_memory.Release();
}

// The cursors stay known, since their owners may still be reading an item.
void StorageNodes::EndWalks()
{
    // Null would make a walk start again, so the cursors get an address that no item has. Attach
    // may change the list, but going down by index leaves the entries still to come in place.
    for (std::size_t i = m_cursors.size(); i-- > 0;)
        m_cursors[i]->Attach(reinterpret_cast<void*>(UINTPTR_MAX), this, nullptr);
    m_isCleared = !m_cursors.empty();
}

// Sets the cursors that stand on the item back by one, so that they go on with the one behind it.
void StorageNodes::LeaveInWalks(const StorageNode* node, StorageNode* previous)
{
    // With children a, b and c, removing b sets its cursor to a, and c comes next. Removing a sets
    // it to null, so the walk takes the new first child, b.
    for (std::size_t i = m_cursors.size(); i-- > 0;)
        if (iHandle* const cursor = m_cursors[i]; static_cast<void*>(*cursor) == node)
            cursor->Attach(previous, this, nullptr);
}

StorageNode* StorageNodes::FindChild(const StorageBody& parent, std::string_view name)
{
    // Bits aren't cleared when a child is removed, which costs a needless search at worst.
    if (!parent.names[BitOf(name)])
        return nullptr;
    if (parent.count <= Few) {
        StorageNode* child = parent.first;
        while (child && child->ViewName() != name)
            child = child->m_next;
        return child;
    }
    const auto [entry, isNew] = m_names.try_emplace(&parent);
    Names& names = entry->second;
    if (isNew)
        for (StorageNode* child = parent.first; child; child = child->m_next)
            names.PutUnlessBorne(child->ViewName(), *child);
    return names.Find(name);
}

StorageNode* StorageNodes::Before(const StorageBody& parent, const StorageNode* child)
{
    // The list has no way back. Few children are walked through, and the first has none before it;
    // otherwise the first call makes an index, so removing many doesn't walk the list each time.
    if (parent.count <= Few || child == parent.first) {
        StorageNode* previous = nullptr;
        for (StorageNode* node = parent.first; node != child; node = node->m_next)
            previous = node;
        return previous;
    }
    const auto [entry, isNew] = m_predecessors.try_emplace(&parent);
    if (isNew)
        for (StorageNode* node = parent.first; node->m_next; node = node->m_next)
            entry->second[node->m_next] = node;
    return entry->second.at(child);
}

void StorageNodes::Add(StorageBody& parent, StorageNode* child)
{
    StorageNode* const previous = std::exchange(parent.last, child);
    (previous ? previous->m_next : parent.first) = child;
    parent.names[BitOf(child->ViewName())] = true;
    if (++parent.count <= Few)
        return;
    // An index exists only from the first search on, so it is kept up here but not made.
    if (const auto names = m_names.find(&parent); names != m_names.end())
        names->second.PutUnlessBorne(child->ViewName(), *child);
    if (const auto predecessors = m_predecessors.find(&parent); predecessors != m_predecessors.end())
        predecessors->second[child] = previous;
}

void StorageNodes::Sort(StorageBody& parent)
{
    std::vector<StorageNode*> children;
    for (StorageNode* child = parent.first; child; child = child->m_next)
        children.push_back(child);
    std::ranges::stable_sort(children, {}, &StorageNode::ViewName);
    parent.first = parent.last = nullptr;
    for (StorageNode* child : children) {
        (parent.last ? parent.last->m_next : parent.first) = child;
        parent.last = child;
        child->m_next = nullptr;
    }
    // The index of names can stay: a stable sort leaves the first child of each name ahead of its
    // namesakes.
    m_predecessors.erase(&parent);
}

void StorageNodes::Remove(StorageBody& parent, StorageNode* child)
{
    // Must come before the unlinking, as it follows the list to the child.
    StorageNode* const previous = Before(parent, child);
    LeaveInWalks(child, previous);
    (previous ? previous->m_next : parent.first) = child->m_next;
    if (child == parent.last)
        parent.last = previous;
    const std::size_t count = parent.count--;
    // Going from 65 to 64 children drops both indexes. So a body has none left when its last child
    // goes, and another one made at its address can't come upon them.
    if (parent.count <= Few) {
        m_names.erase(&parent);
        m_predecessors.erase(&parent);
        return;
    }
    if (const auto predecessors = m_predecessors.find(&parent); predecessors != m_predecessors.end()) {
        predecessors->second.erase(child);
        if (child->m_next)
            predecessors->second[child->m_next] = previous;
    }
    if (const auto names = m_names.find(&parent); names != m_names.end()) {
        // Where several bear one name, only a new index finds the next of them.
        if (names->second.Count() == count)
            names->second.Remove(*child);
        else
            m_names.erase(names);
    }
}

} // namespace qor_ns::SCL
