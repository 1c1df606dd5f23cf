#include "platform/core/storage/document.h"

#include "platform/core/storage/escape.h"
#include "platform/core/storage/xml.h"

#include <stdexcept>

namespace qor_ns::SCL {

namespace {

class Reader {
public:
    explicit Reader(int level) : m_level(level) {}

    const std::string& Inherits() const { return m_inherits; }

    // Makes an item of the root element, too: the one that is its parent here.
    StorageNode* ReadNode(pugi::xml_node node, StorageNode* parent)
    {
        if (node.parent().type() == pugi::node_document)
            return ReadRoot(node, parent);
        const std::string_view kind = node.name();
        const pugi::xml_attribute name = node.attribute("name");
        if (!parent || !name || (kind != "item" && kind != "attribute"))
            throw std::runtime_error("An <item> holds <item> and <attribute> elements with names, and nothing else");
        const char* const text = Text(name, m_name).data();
        if (kind == "attribute") {
            parent->AddAttribute(text, Text(node.attribute("value"), m_value), m_level);
            return nullptr;
        }
        return parent->ReadChild(text, TagOf(node));
    }

private:
    StorageNode* ReadRoot(pugi::xml_node node, StorageNode* root)
    {
        if (std::string_view(node.name()) != "storage")
            throw std::runtime_error("The root element of a storage document is <storage>");
        m_inherits = Text(node.attribute("inherits"), m_value);
        root->Read(TagOf(node));
        return root;
    }

    StorageTag TagOf(pugi::xml_node node)
    {
        StorageTag tag{m_level, std::nullopt, node.attribute("final").as_bool()};
        if (const pugi::xml_attribute value = node.attribute("value"))
            tag.value = Text(value, m_value);
        return tag;
    }

    static std::string_view Text(pugi::xml_attribute attribute, std::string& room)
    {
        return Unescaped(attribute.value(), room);
    }

    const int m_level;
    std::string m_inherits;
    std::string m_name;
    std::string m_value;
};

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
    Reader reader(level);
    ReadXml(text, root, [&](pugi::xml_node node, StorageNode* parent) { return reader.ReadNode(node, parent); });
    return reader.Inherits();
}

void WriteDocument(const StorageNode& root, const std::string& inherits, NewFile& file)
{
    Writer(file).Write(root, inherits);
}

} // namespace qor_ns::SCL
