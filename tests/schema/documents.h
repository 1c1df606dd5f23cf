#pragma once

#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"
#include "tests/folder.h"

#include <gtest/gtest.h>
#include <regex>
#include <sstream>

// Tests write a storage document as one line for each item that says something: its path, its "value", further
// attributes and the final mark.
//
//     BeoPin/U1.1/PinPair=P end=1 final
namespace documents {

using qor_ns::SCL::iStorageItem;
using Lines = std::vector<std::string>;

inline void Write(const Lines& lines, iStorageItem& root)
{
    const auto split = [](const std::string& text, char separator) {
        Lines parts;
        std::istringstream stream(text + separator);
        for (std::string part; std::getline(stream, part, separator);)
            parts.push_back(part);
        return parts;
    };
    for (const std::string& line : lines) {
        iStorageItem* item = nullptr;
        for (const std::string& word : split(line, ' ')) {
            Lines sides = split(word, '=');
            if (!item) {
                item = &root;
                for (const std::string& name : split(std::exchange(sides[0], "value"), '/'))
                    item = item->GetChild(name.c_str(), true);
                item->BecomeOwn();
            }
            if (sides.size() > 1)
                item->SetStringAttribute(sides[0].c_str(), sides[1]);
            else if (word == "final")
                item->SetFinal(true);
        }
    }
}

// The document's own lines for items whose path has the pattern in it.
inline Lines Read(iStorageItem& parent, const std::regex& pattern, const std::string& folder = "")
{
    Lines lines;
    iStorageItem* item;
    for (qor_ns::SCL::tHandle<void> cursor; parent.GetNextChild(cursor, &item);) {
        if (item->GetLevel() != 0)
            continue;
        const std::string path = folder + item->GetName();
        std::string line = path + (item->GetLevel("value") == 0 ? "=" + item->GetStringAttribute("value") : "");
        for (const char* name :
             {"deleted", "type", "item", "end", "whole", "CoupledLength", "Cm", "Lm", "link", "shape"})
            if (item->GetLevel(name) == 0)
                line += " " + (name + ("=" + item->GetStringAttribute(name)));
        line += item->IsFinal() ? " final" : "";
        const Lines below = Read(*item, pattern, path + "/");
        if ((line != path || !item->HasContent() || (item->IsInherited() && below.empty() && !folder.empty())) &&
            std::regex_search(path, pattern))
            lines.push_back(line);
        lines.insert(lines.end(), below.begin(), below.end());
    }
    return lines;
}

// A design, and documents of which each inherits from the one before.
class Documents : public testing::Test {
protected:
    Documents() { Forget(); }

    void Forget()
    {
        design = std::make_unique<DVQ_Database>(qor_ns::SDBAIF::CreateDatabase().get());
        design->SetGeomStackup("Main", 4);
    }
    // Files the tree, and begins a document that inherits from it.
    void Inherit()
    {
        const std::string path = m_folder / (std::to_string(++m_count) + ".xml");
        ASSERT_TRUE(tree.Save(path) && tree.Inherit(path)) << tree.GetError();
    }
    // Files the tree, and reads it again.
    void Reopen()
    {
        const std::string path = m_folder / "own.xml";
        ASSERT_TRUE(tree.Save(path) && tree.Load(path)) << tree.GetError();
    }
    // Into the design as it is. The last document is at level 0.
    void Load(const std::vector<Lines>& documents)
    {
        tree.Clear();
        for (const Lines& lines : documents) {
            if (&lines != &documents.front())
                Inherit();
            Write(lines, *tree.GetRoot());
        }
        design->Load(tree.GetRoot());
    }
    void LoadInherited(const Lines& lines) { Load({lines, {}}); }
    void Reload()
    {
        Forget();
        design->Load(tree.GetRoot());
    }

    // Into the tree as it is.
    Lines SaveModified(const char* pattern = "")
    {
        design->Save(tree.GetRoot(), true);
        return Read(*tree.GetRoot(), std::regex(pattern));
    }
    // Into an empty one.
    Lines SaveAll(const char* pattern = "")
    {
        tree.Clear();
        design->Save(tree.GetRoot(), false);
        return Read(*tree.GetRoot(), std::regex(pattern));
    }

    template <class T> T Make(const char* name)
    {
        T object;
        object.Create(design.get());
        object.SetName(name);
        return object;
    }
    template <class T> T Make(const char* name, std::int64_t uid)
    {
        T object = Make<T>(name);
        object.SetUID(uid);
        return object;
    }
    template <class T> T Get(const char* name) const
    {
        T object;
        EXPECT_TRUE(object.GetByName(design.get(), name)) << name;
        return object;
    }
    template <class T> Lines Names() const
    {
        Lines names;
        for (T object; object.GetNext(design.get());)
            names.push_back(object.GetName());
        return names;
    }

    std::unique_ptr<DVQ_Database> design;
    qor_ns::SCL::cStorageTree tree;

private:
    const Folder m_folder;
    int m_count = 0;
};

} // namespace documents
