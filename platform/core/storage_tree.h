#pragma once

#include "platform/core/storage_item.h"

#include <climits>
#include <filesystem>
#include <memory>
#include <vector>

namespace qor_ns::SCL {

class StorageNodes;

// Adds to an item all that an item of another tree and those beneath it say, up to a level of what that tree inherits.
void Copy(const iStorageItem& from, iStorageItem& to, int farthest = INT_MAX);

// A document of storage items, kept in an XML file, together with what it inherits from another document.
//
// That other document must lie in or below the folder of this one. Where a call fails, GetError tells why.
class cStorageTree {
public:
    cStorageTree();
    cStorageTree(const cStorageTree&) = delete;
    ~cStorageTree();

    // The item that holds all others. It has no name, and is the same one as long as the tree lives.
    iStorageItem* GetRoot() const;

    // These end all other items, and the walks over them. A walk that is under way can still read its present item. A
    // tree that can't be read is empty.
    void Clear();
    bool Load(const SYS_String& path);
    // Begins an empty document that inherits from the one at the path.
    bool Inherit(const SYS_String& path);

    // Writes what the document itself says. The file is replaced once the new one is complete, or not at all.
    bool Save(const SYS_String& path);

    const SYS_String& GetError() const { return m_error; }

private:
    bool Read(const SYS_String& path, int level);

    std::unique_ptr<StorageNodes> m_nodes;
    std::vector<std::filesystem::path> m_documents; // by level; the first one only counts while reading
    SYS_String m_error;
};

} // namespace qor_ns::SCL
