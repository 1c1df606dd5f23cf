#pragma once

#include <functional>
#include <istream>
#include <pugixml.hpp>

namespace qor_ns::SCL {

class StorageNode;

// Makes an item of an XML node, given the item of the node's parent. It refuses a node by std::runtime_error.
using ReadXmlNode = std::function<StorageNode*(pugi::xml_node node, StorageNode* parent)>;

// The characters beyond ASCII that a text may have: any bytes, or only those of UTF-8.
enum class XmlEncoding { Any, UTF8 };

// Calls `read` for each node of an XML text, parents before what they hold; `top` is the parent of the root element.
// Throws std::runtime_error with line and reason for a malformed text, or one in another encoding.
//
// The text is parsed piece by piece, so a node doesn't show all that it holds yet. The parser's document of a whole
// design would take more memory than its items, and most of the time. There is no recursion, since a text may nest
// deeper than the stack.
void ReadXml(std::istream& text, StorageNode* top, const ReadXmlNode& read, XmlEncoding encoding = XmlEncoding::Any);

} // namespace qor_ns::SCL
