/*
 * Turns storage documents into tree nodes and back. For reading, ReadXml calls Reader::ReadNode,
 * which checks each element, undoes the escapes and adds an item or an attribute at the reader's
 * level. For writing, Writer walks the tree and puts out only what stands at level 0, the
 * document's own content, in pieces through NewFile. What is inherited is not repeated; the root
 * element only names the document it comes from.
 */
#include "platform/core/storage/document.h"

#include "platform/core/storage/escape.h"
#include "platform/core/storage/xml.h"

#include <optional>
#include <stdexcept>

namespace qor_ns::SCL {

namespace {

// Without measuring the text first: most differ in their first letter.
bool Is(const char* text, const char* word)
{
    // Stops at the first difference or at the end of the word. For the word "name", the text
    // "names" leaves 's' against the zero byte and "na" leaves the zero byte against 'm', so both
    // are refused, and neither text is read past its end.
    for (; *word && *text == *word; ++word)
        ++text;
    return *text == *word;
}

// The attributes of an element that mean something, found in one pass. If two have one name, the first counts.
struct Attributes {
    explicit Attributes(pugi::xml_node element)
    {
        for (pugi::xml_attribute each = element.first_attribute(); each; each = each.next_attribute()) {
            const char* const key = each.name();
            if (Is(key, "name") && !name)
                name = each.value();
            else if (Is(key, "value") && !value)
                value = each.value();
            else if (Is(key, "final") && !isFinal)
                isFinal = each.as_bool();
        }
    }

    const char* name = nullptr;
    const char* value = nullptr;
    // Optional, so that a first final="false" still counts against a later one.
    std::optional<bool> isFinal;
};

// Passes the elements of one document into the tree. A text unescaped into m_name or m_value lasts
// only until the next one goes into the same string, so a name and its value need one each.
class Reader {
public:
    Reader(StorageNode* root, int level) : m_root(root), m_level(level) {}

    const std::string& Inherits() const { return m_inherits; }

    // Makes an item of the root element, too: the one that is its parent here.
    StorageNode* ReadNode(pugi::xml_node node, StorageNode* parent)
    {
        // The children of the root element get m_root as their parent too, since ReadRoot answers
        // it. Only the second test tells them from the root element itself.
        if (parent == m_root && node.parent().type() == pugi::node_document)
            return ReadRoot(node);
        const bool isItem = Is(node.name(), "item");
        const Attributes attributes(node);
        if (!parent || !attributes.name || (!isItem && !Is(node.name(), "attribute")))
            throw std::runtime_error("An <item> holds <item> and <attribute> elements with names, and nothing else");
        const std::string_view name = Unescaped(attributes.name, m_name).data(); // it ends at a zero byte
        const StorageTag tag = TagOf(attributes);
        if (isItem)
            return parent->ReadChild(name, tag);
        parent->AddAttribute(name, tag.value.value_or(""), m_level);
        return nullptr;
    }

private:
    StorageNode* ReadRoot(pugi::xml_node node)
    {
        if (!Is(node.name(), "storage"))
            throw std::runtime_error("The root element of a storage document is <storage>");
        // Copied into m_inherits at once, because TagOf uses m_value again in the next line.
        m_inherits = Unescaped(node.attribute("inherits").value(), m_value);
        m_root->Read(TagOf(Attributes(node)));
        return m_root;
    }

    StorageTag TagOf(const Attributes& attributes)
    {
        StorageTag tag{m_level, std::nullopt, attributes.isFinal.value_or(false)};
        if (attributes.value)
            tag.value = Unescaped(attributes.value, m_value);
        return tag;
    }

    StorageNode* const m_root;
    const int m_level;
    std::string m_inherits;
    std::string m_name;
    std::string m_value;
};

// Collects the XML in m_xml and hands it on in pieces. The attributes of an element must be added
// before anything is begun inside it, as its tag is closed then.
class Writer {
public:
    explicit Writer(NewFile& file) : m_file(file) {}

    void Write(const StorageNode& root, const std::string& inherits)
    {
        m_xml = "<?xml version=\"1.0\"?>\n";
        Begin("storage");
        if (!inherits.empty())
            Add("inherits", inherits);
        AddContent(root);
        const StorageNode* parent = &root;
        const StorageNode* item = root.First();
        // Goes down and up by the nodes' own links instead of recursion, so that deep trees need
        // no more stack. Without an item, the children of the parent are done: its tag is ended,
        // and the walk goes on with its next sibling, one level up. An item that isn't the
        // document's own is passed over with all that is below it.
        while (item || parent != &root) {
            if (!item) {
                End("item");
                item = parent->Next();
                parent = parent->GetParent();
            } else if (item->IsOwn()) {
                Begin("item");
                Add("name", item->ViewName());
                AddContent(*item);
                parent = item;
                item = item->First();
            } else {
                item = item->Next();
            }
            // Tested after each step, so the buffer exceeds a piece by no more than what one step
            // adds.
            if (m_xml.size() > Piece)
                Flush();
        }
        End("storage");
        Flush();
    }

private:
    static constexpr std::size_t Piece = 1 << 16;

    void AddContent(const StorageNode& item)
    {
        // The value and the final mark belong in the tag that is still open, so they come before
        // the attribute elements. The loop below leaves "value" out, or it would be written twice.
        if (item.GetLevel("value") == 0)
            Add("value", *item.ViewAttribute("value"));
        if (item.IsOwnFinal())
            Add("final", "true");
        for (const StorageAttribute* other = item.FirstAttribute(); other; other = item.Next(other)) {
            if (other->level != 0 || std::string_view(other->Name()) == "value")
                continue;
            Begin("attribute");
            Add("name", other->Name());
            Add("value", other->Text());
            End("attribute");
        }
    }

    // The tag stays open for attributes until another one follows.
    void Begin(std::string_view element)
    {
        if (m_isOpen)
            m_xml += ">\n";
        m_xml.append("<").append(element);
        m_isOpen = true;
    }
    void Add(std::string_view attribute, std::string_view text)
    {
        m_xml.append(" ").append(attribute).append("=\"");
        AppendEscaped(m_xml, text);
        m_xml += '"';
    }
    void End(std::string_view element)
    {
        // A tag still open here had nothing inside, so the element ends in the short form.
        // Otherwise Begin has closed the tag already, and an end tag is due.
        if (m_isOpen)
            m_xml += "/>\n";
        else
            m_xml.append("</").append(element).append(">\n");
        m_isOpen = false;
    }
    void Flush()
    {
        m_file.Write(m_xml);
        m_xml.clear();
    }

    NewFile& m_file;
    std::string m_xml;
    bool m_isOpen = false;
};

} // namespace

std::string ReadDocument(std::istream& text, StorageNode* root, int level)
{
    // If an element is refused, nothing here takes back the items that were added before it.
    Reader reader(root, level);
    const auto read = [&](pugi::xml_node node, StorageNode* parent) { return reader.ReadNode(node, parent); };
    ReadXml(text, root, read, XmlEncoding::UTF8);
    return reader.Inherits();
}

void WriteDocument(const StorageNode& root, const std::string& inherits, NewFile& file)
{
    // This leaves the text in the unfinished file. The caller must still call ReplaceOld, or the
    // destructor of NewFile removes it.
    Writer(file).Write(root, inherits);
}

} // namespace qor_ns::SCL
