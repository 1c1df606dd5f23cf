#pragma once

#include "platform/core/storage_item.h"

#include <memory>

namespace qor_ns {

namespace SCL {
class StorageNodes;
}

using OptionsItem = SCL::iStorageItem;

// An XML text as a tree of items: each element is one, named after it, and has the element's attributes.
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

} // namespace qor_ns
