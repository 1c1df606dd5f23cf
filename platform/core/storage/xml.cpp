#include "platform/core/storage/xml.h"

#include "platform/core/storage/escape.h"
#include "platform/core/string.h"

#include <algorithm>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <strings.h>
#include <utility>
#include <vector>

namespace qor_ns::SCL {

namespace {

// Ends every piece. It comes to lie in the elements that the piece leaves open.
constexpr std::string_view Mark = "<mark/>";

// It counts in bytes, since the processor adds many of them at once.
std::ptrdiff_t CountLines(std::string_view text)
{
    constexpr std::size_t Stretch = 240;
    std::ptrdiff_t lines = 0;
    for (std::size_t start = 0; start < text.size(); start += Stretch) {
        std::uint8_t few = 0;
        for (const char character : text.substr(start, Stretch))
            few += character == '\n';
        lines += few;
    }
    return lines;
}

bool IsUTF8(const char* encoding)
{
    return !*encoding || !strcasecmp(encoding, "UTF-8") || !strcasecmp(encoding, "UTF8");
}

class Reader {
public:
    Reader(StorageNode* top, const ReadXmlNode& read, XmlEncoding encoding)
        : m_items{top}, m_read(read), m_encoding(encoding)
    {
    }

    // Answers how much of the text it has read: nothing, when the text ends within a comment, say.
    std::size_t Read(std::string_view text, bool isLast)
    {
        text = text.substr(0, isLast ? text.size() : text.rfind('>') + 1);
        m_piece.assign(m_open).append(text).append(Mark);
        // As a fragment, so that nothing beside the root element goes unseen. The parser replaces the entities of XML
        // itself, but none that the text declares.
        pugi::xml_document document;
        const pugi::xml_parse_result result = document.load_buffer_inplace(
            m_piece.data(), m_piece.size(), pugi::parse_default | pugi::parse_fragment | pugi::parse_declaration,
            pugi::encoding_utf8);
        pugi::xml_node mark = document;
        while (mark.last_child())
            mark = mark.last_child();
        const bool isWhole = mark.offset_debug() == std::ptrdiff_t(m_piece.size() - Mark.size() + 1);
        if (!isWhole && !isLast)
            return 0;
        if (!isWhole || (isLast && !result))
            Refuse(text, result.offset, result ? "It holds a zero byte" : result.description());
        ReadNodes(document, mark, text);
        if (m_encoding == XmlEncoding::UTF8)
            RequireUTF8(text);
        if (isLast && !m_hasRoot)
            Refuse(text, 0, "It has no root element");
        m_line += CountLines(text);
        KeepOpen(mark.parent());
        return text.size();
    }

    // The elements that the next piece goes on in, as their start tags.
    const std::string& Open() const { return m_open; }

private:
    void ReadNodes(pugi::xml_node document, pugi::xml_node mark, std::string_view text)
    {
        pugi::xml_node parent = document;
        for (std::size_t depth = 1; depth < m_items.size(); ++depth)
            parent = parent.first_child();
        pugi::xml_node node = parent.first_child();
        while (node != mark) {
            if (!node) {
                node = parent.next_sibling();
                parent = parent.parent();
                m_items.pop_back();
                continue;
            }
            try {
                if (node.type() == pugi::node_declaration) {
                    m_isForeign |= !IsUTF8(node.attribute("encoding").value());
                    node = node.next_sibling();
                    continue;
                }
                if (parent == document && (node.type() != pugi::node_element || std::exchange(m_hasRoot, true)))
                    throw std::runtime_error("Something stands beside the root element");
                m_items.push_back(m_read(node, m_items.back()));
            } catch (const std::runtime_error& error) {
                Refuse(text, node.offset_debug(), error.what());
            }
            parent = node;
            node = node.first_child();
        }
    }

    // A declared encoding counts only beyond ASCII: many texts declare one and never need it.
    void RequireUTF8(std::string_view text) const
    {
        const std::size_t end = m_isForeign ? LengthInASCII(text) : LengthInUTF8(text);
        if (end < text.size())
            Refuse(text, std::ptrdiff_t(m_open.size() + end), "It isn't encoded in UTF-8");
    }

    void KeepOpen(pugi::xml_node innermost)
    {
        std::vector<std::string_view> names;
        for (pugi::xml_node element = innermost; element.parent(); element = element.parent())
            names.push_back(element.name());
        m_open.clear();
        for (; !names.empty(); names.pop_back())
            m_open.append("<").append(names.back()).append(">");
    }

    // The place is one in the piece, which begins with the open elements.
    [[noreturn]] void Refuse(std::string_view text, std::ptrdiff_t place, const char* reason) const
    {
        const std::ptrdiff_t end = std::clamp<std::ptrdiff_t>(place - std::ssize(m_open), 0, std::ssize(text));
        const std::ptrdiff_t line = m_line + CountLines(text.substr(0, std::size_t(end)));
        throw std::runtime_error(FormattedString("line %td: %s", line, reason));
    }

    std::vector<StorageNode*> m_items; // that of the document, and of each open element
    std::string m_open;
    std::string m_piece;
    bool m_hasRoot = false;
    std::ptrdiff_t m_line = 1; // in which the next piece begins
    const ReadXmlNode& m_read;
    const XmlEncoding m_encoding;
    bool m_isForeign = false; // it declares another encoding
};

} // namespace

void ReadXml(std::istream& text, StorageNode* top, const ReadXmlNode& read, XmlEncoding encoding)
{
    // Short texts are many, and long ones are read fastest while what the parser makes of a piece stays in the cache.
    std::size_t piece = 1 << 11;
    constexpr std::size_t LongPiece = 1 << 14;
    Reader reader(top, read, encoding);
    std::string unread;
    while (text) {
        // Never less than what has to be parsed again, or a deep or undividable text would take endless time.
        const std::size_t again = unread.size();
        unread.resize(again + std::max({piece, again, reader.Open().size()}));
        text.read(unread.data() + again, std::ssize(unread) - std::ptrdiff_t(again));
        unread.resize(again + std::size_t(text.gcount()));
        if (text.bad())
            throw std::runtime_error("can't be read");
        unread.erase(0, reader.Read(unread, !text));
        piece = std::min(2 * piece, LongPiece);
    }
}

} // namespace qor_ns::SCL
