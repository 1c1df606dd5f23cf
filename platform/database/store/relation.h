#pragma once

#include "platform/database/store/children.h"
#include "platform/database/store/population.h"

#include <span>

namespace qor_ns::SDBAIF {

// One relation between objects, as a schema id asks for it: which children a parent holds, and which parents a child
// has. It keeps both sides of each tie equal.
class Relation {
public:
    // In relations that are filled by position, the positions stay below this. Each free place before a child takes
    // memory, and a file can name any position.
    static constexpr std::int64_t MaxPosition = 1024;

    explicit Relation(const DBUID* id) : m_facts(Schema::Of(id)) {}

    // Any other id has no children, and takes none.
    bool IsKnown() const { return m_facts.storedAs && !m_facts.isType; }
    // The id may name a type, whose objects are no children.
    bool IsType() const { return m_facts.isType; }
    // The first of several joined relations reaches parents of any type, each other one only those of its own type.
    bool Reaches(const Object& parent) const
    {
        return !m_facts.joinedWith || m_facts.parentType == Schema::Of(parent.Type()).record;
    }

    // For operations of the design, which tell its listeners afterwards.
    int Include(Object& parent, Object& child, std::int64_t position);
    int Exclude(Object& parent, Object& child);

    bool IsShared() const { return m_facts.shared; }
    int StoredAs() const { return m_facts.storedAs; }
    // The child's ties to all its parents, in the order in which they included it.
    std::span<const ParentLink> LinksOf(const Object& child) const;
    // The tie to the parent; without a parent, to the first one.
    const ParentLink* LinkTo(const Object& child, const Object* parent) const
    {
        if (m_facts.shared)
            return SharedLinkTo(child, parent);
        const ParentLink* link = child.Find<ParentLink>(ParentKey());
        return link && link->parent && (!parent || link->parent == parent->Number()) ? link : nullptr;
    }
    Object* ParentOf(const Object& child) const
    {
        const ParentLink* const link = LinkTo(child, nullptr);
        return link && Reaches(*Object::At(link->parent)) ? Object::At(link->parent) : nullptr;
    }

    std::uint32_t Count(const Object& parent) const;
    Object* ChildAt(Object& parent, std::int64_t position) const;
    Object* Member(Object& parent, std::int64_t number) const;
    Object* LastChild(const Object& parent) const;
    Object* ChildByName(Object& parent, std::string_view name) const;
    Object* Next(const Object& child, const Object* parent) const;
    Object* Previous(const Object& child, const Object* parent) const;

private:
    FieldKey ParentKey() const { return {m_facts.storedAs, Role::Parent}; }
    FieldKey ChildrenKey() const { return {m_facts.storedAs, Role::Children}; }
    ChildList* ListOf(const Object& parent) const { return parent.Find<ChildList>(ChildrenKey()); }
    const ParentLink* SharedLinkTo(const Object& child, const Object* parent) const;
    ParentLink& AddLink(Object& child);
    void RemoveLink(Object& child, const ParentLink* link);
    void Untie(Object& parent, Object& child);
    bool IsTooFar(const Object& parent, std::int64_t position) const;
    const Object* NextBelow(const Object& top, const Object* object) const;
    bool WouldCircle(const Object& parent, const Object& child) const;
    bool LiftBranch(Object& parent, Object& child);
    void MarkChanged(Object& parent, Object& child) const;
    void CloseUp(Object& parent, Children children, std::uint32_t count) const;

    const SchemaFacts& m_facts;
};

} // namespace qor_ns::SDBAIF
