#pragma once

#include "platform/utility/property.h"

#include <vector>

namespace qor_ns {

// A node in the tree of properties that an object type publishes. Nodes don't own each other, and may go in any order.
class SCC_PropNode : public SCL::tRefCounted<SCL::iRefCounted> {
public:
    explicit SCC_PropNode(const SYS_String& name, SCC_PropNode* parent = nullptr);
    ~SCC_PropNode() override;
    SCC_PropNode(const SCC_PropNode&) = delete;
    SCC_PropNode& operator=(const SCC_PropNode&) = delete;

    const SYS_String& GetName() const { return m_name; }
    SCC_PropNode* GetParent() const { return m_parent; }
    const std::vector<SCC_PropNode*>& GetChildren() const { return m_children; }
    // Becomes the parent's last child, or its first one. Null detaches the node.
    void SetParent(SCC_PropNode* parent, bool last = true);

    // The run-time number of the object type's schema id.
    virtual int GetTypeId() const { return -1; }
    // A new property object for the caller, to be kept in an SCC_SharedPointer. It can be written only if that is asked
    // for:
    //     SCC_SharedPointer<SCC_StdProperty> side(node->GetProperty(0, nullptr, true));
    //     side->SetValue(component.GetHandle(), "SideBottom");
    // Index 0 is the property as it is displayed: a length in millimetres, an enumeration by the names of its values.
    // Index 4, which only enumerations have, is the number. Any other index gives null.
    // A text that can't be read changes nothing, but only with validateOnly does SetValue answer 0 to it. The names to
    // choose from, up to a null, and the unit stand in the facts of the property (schema/common/facts.h):
    //     sdb::TypeOf(node->GetTypeId())->Property(node->GetName())->names
    // For the nodes "Type" and "...Count", Property answers null. Comments in platform/utility/unit.h tell what each
    // unit is called.
    virtual SCC_StdProperty* GetProperty(int /*index*/, SCC_StdProperty* /*property*/ = nullptr, int /*writable*/ = 0,
                                         SCL::iContainer* /*objects*/ = nullptr)
    {
        return nullptr;
    }

private:
    SYS_String m_name;
    SCC_PropNode* m_parent = nullptr;
    std::vector<SCC_PropNode*> m_children;
};

// A node of static storage, which no release deletes.
class SCC_PropNodeStatic : public SCC_PropNode {
public:
    explicit SCC_PropNodeStatic(const SYS_String& name, SCC_PropNode* parent = nullptr) : SCC_PropNode(name, parent)
    {
        DisableRefCount();
    }
};

} // namespace qor_ns
