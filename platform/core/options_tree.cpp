/*
 * Reads XML into storage nodes and answers items from them by name. LoadXML has ReadElement append
 * an item for each element to the parent it is given and copy the attributes. GetItem then
 * searches what the last load left, and ItemsIn lists the children of one item.
 */
#include "platform/core/options_tree.h"

#include "platform/core/storage/node.h"
#include "platform/core/storage/xml.h"

#include <sstream>
#include <stdexcept>
#include <string_view>

namespace qor_ns {

using SCL::StorageNode;

namespace {

StorageNode* ReadElement(pugi::xml_node node, StorageNode* parent)
{
    if (node.type() != pugi::node_element)
        return nullptr;
    // An item element without a name attribute is itself named "item".
    const pugi::xml_attribute name =
        std::string_view(node.name()) == "item" ? node.attribute("name") : pugi::xml_attribute();
    // Several elements may share a name.
    StorageNode* const item = parent->Append(name ? name.value() : node.name());
    for (const pugi::xml_attribute attribute : node.attributes())
        item->AddAttribute(attribute.name(), attribute.value(), 0);
    return item;
}

} // namespace

OptionsTree::OptionsTree() : m_nodes(std::make_unique<SCL::StorageNodes>()) {}

OptionsTree::~OptionsTree() = default;

bool OptionsTree::LoadXML(const char* text)
{
    m_nodes->Clear();
    std::istringstream stream(text ? text : "");
    try {
        SCL::ReadXml(stream, m_nodes->Root(), ReadElement);
        return true;
    } catch (const std::runtime_error&) {
        // Elements taken in before the error must not stay behind.
        m_nodes->Clear();
        return false;
    }
}

OptionsItem* OptionsTree::GetItem(const char* name, bool create)
{
    StorageNode* const document = m_nodes->Root();
    StorageNode* const root = document->First();
    // With no root element yet, an item that is made here goes directly under the document, and
    // later calls find it as the root.
    if (!root)
        return document->GetChild(name, create);
    if (!name || !*name || root->GetName() == name)
        return root;
    return root->GetChild(name, create);
}

std::vector<OptionsItem*> ItemsIn(OptionsItem* parent)
{
    std::vector<OptionsItem*> items;
    SCL::tHandle<void> position;
    for (OptionsItem* item; parent && parent->GetNextChild(position, &item);)
        items.push_back(item);
    return items;
}

} // namespace qor_ns
