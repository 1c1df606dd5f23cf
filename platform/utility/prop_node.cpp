/*
 * Keeps the parent pointers and the child lists of a property tree in step, with SetParent as the
 * one place that changes both links.
 */
#include "platform/utility/prop_node.h"

namespace qor_ns {

SCC_PropNode::SCC_PropNode(const SYS_String& name, SCC_PropNode* parent) : m_name(name)
{
    SetParent(parent);
}

SCC_PropNode::~SCC_PropNode()
{
    SetParent(nullptr);
    // The children live on as roots, so they must not keep a pointer to this node.
    for (SCC_PropNode* child : m_children)
        child->m_parent = nullptr;
}

void SCC_PropNode::SetParent(SCC_PropNode* parent, bool last)
{
    if (m_parent)
        std::erase(m_parent->m_children, this);
    m_parent = parent;
    if (parent)
        parent->m_children.insert(last ? parent->m_children.end() : parent->m_children.begin(), this);
}

} // namespace qor_ns
