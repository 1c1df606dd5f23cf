#pragma once

#include "platform/core/storage/new_file.h"
#include "platform/core/storage/node.h"

#include <istream>

namespace qor_ns::SCL {

// A document of storage items as XML:
//
//   <storage inherits="base.xml">
//   <item name="BeoPin">
//   <item name="R17-1">
//   <item name="Position" value="1200,-300" final="true"/>
//   <item name="ParentPinPair" value="R17">
//   <attribute name="end" value="1"/>
//   ...
//
// The attribute "value", which nearly every item has, stands in the item's own tag: that halves the file.

// Adds what the document says to the tree, at the given level. The levels come in their order. Answers the name of the
// document that this one inherits from, or an empty text. Throws std::runtime_error for a text that is no such
// document.
std::string ReadDocument(std::istream& text, StorageNode* root, int level);

// Writes what the document itself says.
void WriteDocument(const StorageNode& root, const std::string& inherits, NewFile& file);

} // namespace qor_ns::SCL
