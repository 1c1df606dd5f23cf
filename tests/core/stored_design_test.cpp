/*
 * Loads a design from the text files under STORED_DESIGN, saves it again and checks that both
 * agree. ReadFiles turns the text into a tree of Items, Write copies that into the storage tree
 * which the fixture loads, and Read makes Items of the tree that the test saves. The two are
 * compared first by the names of sections and objects, then object by object as text, so that a
 * failure shows the lines that differ.
 */
#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"
#include "schema/common/handle.h"

#include <algorithm>
#include <fstream>
#include <gtest/gtest.h>
#include <regex>

using namespace qor_ns;
using SCL::iStorageItem;

namespace {

// A line of the files in stored/, whose README explains them, with the lines indented under it.
struct Item {
    std::string name;
    std::map<std::string, std::string> attributes;
    bool isFinal = false;
    bool comesBack = true;
    bool isExcerpt = false;
    std::vector<Item> children;

    const Item* Child(const std::string& childName) const
    {
        const auto child = std::ranges::find(children, childName, &Item::name);
        return child == children.end() ? nullptr : &*child;
    }
};

Item ItemOfLine(const std::string& line)
{
    // Each match is one field, up to the next bar or the end. The equals sign has a group of its
    // own, so that a field with an empty text still counts as an attribute. "~ A ... = 5 | type =
    // 3 | final" gives the name A, value 5, type 3 and final, with comesBack false and isExcerpt
    // true.
    static const std::regex field(R"((?:^|\|) *(~ )?([^=|]*?)( \.\.\.)?(?: ?(=) ?([^|]*?))?(?: (?=\|)|$))");
    Item item;
    for (std::sregex_iterator next(line.begin(), line.end(), field), end; next != end; ++next) {
        const std::smatch& found = *next;
        const bool isFirst = found.position() == 0;
        if (isFirst) {
            item.name = found[2];
            item.comesBack = !found[1].matched;
            item.isExcerpt = found[3].matched;
        }
        if (found[4].matched)
            item.attributes[isFirst ? "value" : found.str(2)] = found[5];
        else if (found[2] == "final")
            item.isFinal = true;
    }
    return item;
}

Item ReadFiles()
{
    Item root;
    for (const auto& entry : std::filesystem::directory_iterator(STORED_DESIGN)) {
        if (entry.path().extension() != ".txt")
            continue;
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);) {
            if (line.empty() || line[0] == '#')
                continue;
            // Two spaces make one level: four lead from the root over its last section to the last
            // object there. The way is walked anew for each line, as push_back may move Items that
            // an older pointer meant.
            Item* parent = &root;
            for (auto depth = line.find_first_not_of(' ') / 2; depth > 0; --depth)
                parent = &parent->children.back();
            parent->children.push_back(ItemOfLine(line));
        }
    }
    // A directory is listed in no certain order.
    std::ranges::sort(root.children, {}, &Item::name);
    return root;
}

void Write(const Item& item, iStorageItem* stored)
{
    for (const auto& [name, text] : item.attributes)
        stored->SetStringAttribute(name.c_str(), text.c_str());
    for (const Item& child : item.children)
        Write(child, stored->GetChild(child.name.c_str(), true));
    stored->SetFinal(item.isFinal);
}

// Leaves out the attributes that only tell objects of one name apart, and those of lists of links.
Item Read(iStorageItem* stored)
{
    Item item;
    item.name = stored->GetName().c_str();
    item.isFinal = stored->IsFinal();
    for (const char* name : {"value", "type", "end", "LayerId", "shape", "deleted"})
        if (stored->HasAttribute(name))
            item.attributes[name] = stored->GetStringAttribute(name).c_str();
    iStorageItem* child;
    for (SCL::tHandle<void> cursor; stored->GetNextChild(cursor, &child);)
        item.children.push_back(Read(child));
    return item;
}

// Attributes come sorted by name from the map, so their order in a line of the files doesn't
// matter.
std::string Lines(const Item& item, const std::string& indent = "")
{
    std::string lines = indent + item.name;
    for (const auto& [name, text] : item.attributes)
        lines += " | " + name + " = " + text;
    lines += item.isFinal ? " | final\n" : "\n";
    for (const Item& child : item.children)
        if (child.comesBack)
            lines += Lines(child, indent + "  ");
    return lines;
}

// The copy of saved may lose children: an excerpt is compared only in those that it names.
void ExpectSameObject(const Item& given, Item saved)
{
    if (given.isExcerpt)
        std::erase_if(saved.children, [&](const Item& item) { return !given.Child(item.name); });
    EXPECT_EQ(Lines(given), Lines(saved));
}

// Sections and objects may stand in any order.
std::set<std::string> Objects(const Item& root)
{
    std::set<std::string> objects;
    for (const Item& section : root.children)
        for (const Item& object : section.children)
            if (section.comesBack)
                objects.insert(section.name + ": " + object.name);
    return objects;
}

class StoredDesign : public testing::Test {
protected:
    void SetUp() override
    {
        design.OnStartLoad();
        const SCL::cStorageTree tree;
        Write(given, tree.GetRoot());
        design.Load(tree.GetRoot());
    }

    const Item given = ReadFiles();
    DVQ_Database design{SDBAIF::CreateDatabase().get()};
};

} // namespace

TEST_F(StoredDesign, IsSavedAsItWasLoaded)
{
    const SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    const Item saved = Read(tree.GetRoot());

    std::vector<std::string> onlyInOne;
    std::ranges::set_symmetric_difference(Objects(given), Objects(saved), std::back_inserter(onlyInOne));
    // Ends the test here, since the loop below follows Child to each saved object and would meet a
    // null pointer for one that isn't given.
    ASSERT_EQ(std::vector<std::string>(), onlyInOne);

    for (const Item& section : saved.children) {
        SCOPED_TRACE(section.name);
        for (const Item& object : section.children)
            ExpectSameObject(*given.Child(section.name)->Child(object.name), object);
    }
}
