/*
 * Reads a document and the chain of documents that it inherits from into one tree, and writes the
 * document's own part back. Load and Inherit differ in the level at which Read starts; Read then
 * goes on to the document that each one names, until one names none. The paths gathered on the
 * way, indexed by level, let Read notice a circle and later tell Save what to inherit from.
 * Failures in both travel as exceptions, whose text ends up in m_error.
 */
#include "platform/core/storage_tree.h"

#include "platform/core/storage/document.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>
#include <system_error>

namespace qor_ns::SCL {

namespace {

namespace fs = std::filesystem;

// Without links and "..".
fs::path RealPath(const fs::path& path)
{
    std::error_code error;
    fs::path real = fs::canonical(path, error);
    if (error)
        throw std::system_error(error, "can't be found");
    return real;
}

// Compares whole path components: /a/b holds /a/b/c, but not /a/bc. An empty folder holds every
// path, which lets the first document of a chain pass.
bool LiesIn(const fs::path& folder, const fs::path& path)
{
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

// Behind all links, also where the last one leads to a file that isn't there yet.
fs::path Destination(fs::path path)
{
    std::error_code error; // a path that doesn't exist can't be written either
    // Both conditions hold only for a link whose target is missing. A relative target counts from
    // the link's own folder, while an absolute one replaces the path.
    while (fs::status(path, error).type() == fs::file_type::not_found && fs::is_symlink(path, error))
        path = path.parent_path() / fs::read_symlink(path, error);
    return fs::weakly_canonical(fs::absolute(path, error), error);
}

std::ifstream Open(const fs::path& path)
{
    std::error_code error;
    // On Linux a stream can open a folder and fail only when it is read, so the kind of file is
    // asked first.
    if (!fs::is_regular_file(path, error))
        throw std::runtime_error("isn't an ordinary file");
    std::ifstream file(path, std::ios::binary);
    if (!file)
        throw std::runtime_error("can't be opened");
    return file;
}

} // namespace

// The source must be a StorageNode, as the cast isn't checked. With a farthest level of 0, only
// what the source document itself says is copied, except that final items also bring their
// inherited attributes.
void Copy(const iStorageItem& from, iStorageItem& to, int farthest)
{
    // A list, since a document may nest deeper than the stack.
    std::vector<std::pair<const StorageNode*, iStorageItem*>> copied{{static_cast<const StorageNode*>(&from), &to}};
    // The list grows during the walk, so it goes by index, and each pair is copied out because
    // emplace_back may move the elements.
    for (std::size_t i = 0; i < copied.size(); ++i) {
        const auto [node, copy] = copied[i];
        const auto copyAttribute = [&, node = node, copy = copy](const char* name) {
            // A final item says what only a farther document may have told.
            if (const auto text = node->ViewAttribute(name);
                text && (node->GetLevel(name) <= farthest || node->IsFinal()))
                copy->SetStringAttribute(name, std::string(*text));
        };
        // GetChild may have found an item that the target merely inherits. Without this, one that
        // has no attributes to copy would stay merely inherited.
        copy->BecomeOwn();
        copyAttribute("value");
        for (const StorageAttribute* attribute = node->FirstAttribute(); attribute; attribute = node->Next(attribute))
            copyAttribute(attribute->Name());
        if (node->IsFinal())
            copy->SetFinal(true);
        for (const StorageNode* child = node->First(); child; child = child->Next())
            if (child->GetLevel() <= farthest)
                copied.emplace_back(child, copy->GetChild(child->ViewName().data(), true));
    }
}

cStorageTree::cStorageTree() : m_nodes(std::make_unique<StorageNodes>()) {}

cStorageTree::~cStorageTree() = default;

iStorageItem* cStorageTree::GetRoot() const
{
    return m_nodes->Root();
}

void cStorageTree::Clear()
{
    m_nodes->Clear();
    m_documents.clear();
    m_error.clear();
}

bool cStorageTree::Load(const SYS_String& path)
{
    return Read(path, 0);
}

bool cStorageTree::Inherit(const SYS_String& path)
{
    return Read(path, 1);
}

bool cStorageTree::Read(const SYS_String& path, int level)
{
    Clear();
    // For Inherit this leaves an empty path at level 0, so that index and level agree. It equals
    // no real path, so the search for circles passes over it.
    m_documents.resize(level);
    fs::path document = path.c_str();
    fs::path folder; // that the document must lie in
    try {
        for (;; ++level) {
            document = RealPath(document);
            if (!LiesIn(folder, document))
                throw std::runtime_error("lies outside the folder of the document that inherits from it");
            if (std::find(m_documents.begin(), m_documents.end(), document) != m_documents.end())
                throw std::runtime_error("inherits from itself");
            m_documents.push_back(document);
            std::ifstream file = Open(document);
            const std::string inherited = ReadDocument(file, m_nodes->Root(), level);
            if (inherited.empty())
                return true;
            // The permitted folder can only narrow: if /d/a.xml names sub/b.xml, the folder
            // becomes /d/sub, and b.xml can't name ../c.xml.
            folder = document.parent_path();
            document = folder / inherited;
        }
    } catch (const std::exception& error) {
        // Clear also empties m_error, so the message has to be set afterwards. The path in it is
        // that of the document in the chain that failed.
        Clear();
        m_error = document.string() + ": " + error.what();
        return false;
    }
}

bool cStorageTree::Save(const SYS_String& path)
{
    m_error.clear();
    try {
        const fs::path document = Destination(path.c_str());
        const fs::path folder = document.parent_path();
        std::string inherited;
        if (m_documents.size() > 1) {
            // The search leaves out level 0, since saving over the loaded document is the ordinary
            // case.
            if (std::find(m_documents.begin() + 1, m_documents.end(), document) != m_documents.end())
                throw std::runtime_error("would inherit from itself");
            // Testing the nearest one is enough, because Read has let each further one lie only in
            // or below the folder of the one before.
            if (!LiesIn(folder, m_documents[1]))
                throw std::runtime_error("would inherit from outside its folder, from " + m_documents[1].string());
            inherited = m_documents[1].lexically_relative(folder);
        }
        NewFile file(document);
        WriteDocument(*m_nodes->Root(), inherited, file);
        file.ReplaceOld();
        return true;
    } catch (const std::exception& error) {
        m_error = path + ": " + error.what();
        return false;
    }
}

} // namespace qor_ns::SCL
