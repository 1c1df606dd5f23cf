#pragma once

#include "platform/core/storage_item.h"

#include <memory>
#include <vector>

namespace qor_ns {

namespace SCL {
class StorageNodes;
}

using OptionsItem = SCL::iStorageItem;

// An XML text as a tree of items: each element is one, named after it, and has the element's attributes. A name that no
// element can have is written as in stored files: <item name="+5V"/> is the item "+5V". Items of one name all stay, in
// their order, and a search by name finds the first.
class OptionsTree {
public:
    OptionsTree();
    OptionsTree(const OptionsTree&) = delete;
    ~OptionsTree();

    // Takes the place of what the tree held. It is empty after a text that is no XML, and the answer is false.
    bool LoadXML(const char* text);

    // The root element, when it has that name or none is given, or else its child of that name. A missing one is null,
    // or made if that is asked for.
    OptionsItem* GetItem(const char* name = nullptr, bool create = false);

private:
    std::unique_ptr<SCL::StorageNodes> m_nodes;
};

// The child items in their order; none for an item that is missing.
std::vector<OptionsItem*> ItemsIn(OptionsItem* parent);

} // namespace qor_ns
