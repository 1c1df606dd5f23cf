/*
 * Tests a tree of named items that is read from and written to XML files and can show another
 * document's content beneath its own. Each test gets an empty tree and a new temporary folder,
 * writes small files there or edits the tree through its items, and then checks the saved bytes,
 * the error text or a textual picture of the tree. Levels tell which document a thing comes from:
 * 0 is the document itself, 1 the one it inherits from, 2 the one beneath that.
 */
#include "platform/core/storage_tree.h"

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <sstream>
#include <sys/resource.h>
#include <sys/stat.h>

using namespace qor_ns;
using namespace qor_ns::SCL;

namespace fs = std::filesystem;

namespace {

// All that the tree shows below the item, in the order of the names: levels, marks, and the attributes "a" and "value".
std::string Shown(iStorageItem* item, const std::string& path = "")
{
    std::ostringstream text;
    text << path << " " << item->GetLevel() << (item->IsInherited() ? " inherited" : "")
         << (item->IsFinal() ? " final" : "");
    for (const char* name : {"a", "value"})
        if (item->HasAttribute(name))
            text << " " << name << "=" << item->GetStringAttribute(name) << "@" << item->GetLevel(name);
    text << "\n";
    // The map sorts the children by name, so two pictures can be compared as text whatever order
    // the walk gives.
    std::map<std::string, iStorageItem*> children;
    SYS_String name;
    tHandle<void> cursor;
    for (iStorageItem* child; item->GetNextChild(cursor, &child, &name);)
        children[name] = child;
    for (const auto& [childName, child] : children)
        text << Shown(child, path + "/" + childName);
    return text.str();
}

class StorageTree : public testing::Test {
protected:
    void SetUp() override
    {
        // mkdtemp overwrites the six X in the string itself, so the name needs a writable buffer
        // and is complete only after the call.
        std::string name = testing::TempDir() + "storage_XXXXXX";
        ASSERT_TRUE(mkdtemp(name.data()));
        folder = fs::canonical(name);
    }
    void TearDown() override { fs::remove_all(folder); }

    std::string Path(const std::string& name) const { return folder / name; }
    void Write(const std::string& name, const std::string& text) const
    {
        fs::create_directories((folder / name).parent_path());
        std::ofstream(folder / name, std::ios::binary) << text;
    }
    std::string Text(const std::string& name) const
    {
        std::ostringstream text;
        text << std::ifstream(folder / name, std::ios::binary).rdbuf();
        return text.str();
    }
    std::size_t CountFiles() const
    {
        return std::size_t(std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
    }
    bool Load(const std::string& name) { return tree.Load(Path(name)); }
    bool Save(const std::string& name) { return tree.Save(Path(name)); }

    fs::path folder;
    cStorageTree tree;
};

} // namespace

TEST_F(StorageTree, BringsBackAnyNameAndText)
{
    using namespace std::string_literals;
    // Each text serves as an item's name, an attribute's name and a value. All have to differ: a
    // repeated name would find the existing item, and the count at the end would fall short.
    std::vector<std::string> texts = {"-Geom",
                                      "0",
                                      "a b\nc",
                                      "",
                                      " ",
                                      "  two  blanks  ",
                                      "\t\r\n",
                                      "\r",
                                      "<&>\"'",
                                      "&amp;",
                                      "&#10;",
                                      "]]>",
                                      "<!--",
                                      "\\",
                                      "C:\\xlib\\x41\\x",
                                      "\\x5C",
                                      "\x01\x1B\x7F",
                                      "Größe 日本 😀",
                                      "\xFF\xC3",
                                      "\xC0\x80",
                                      "\xED\xA0\x80",
                                      "\xEF\xBF\xBF",
                                      "\xF5\x80\x80\x80",
                                      "\xE2\x82",
                                      std::string(1000000, '\n')};
    // Puts each byte but zero at both ends of a text: 10 gives a line break, x and a line break.
    // Bytes from 128 up aren't valid UTF-8 here, yet have to survive.
    for (int byte = 1; byte < 256; ++byte)
        texts.push_back({char(byte), 'x', char(byte)});
    // The s suffix takes the length from the literal, so both zero bytes belong to the ten
    // characters. Between them stand the four characters \x00 as plain text, which must not come
    // back as a zero. Only a value is tried, because names are passed as C strings.
    const std::string withZero = "zero\0\\x00\0"s;

    for (const std::string& text : texts) {
        iStorageItem* const item = tree.GetRoot()->GetChild(text.c_str(), true);
        item->SetStringAttribute("value", text);
        item->SetStringAttribute(text.c_str(), text);
    }
    tree.GetRoot()->SetStringAttribute("zero", withZero);
    ASSERT_TRUE(Save("a.xml")) << tree.GetError();
    ASSERT_TRUE(Load("a.xml")) << tree.GetError();

    std::size_t place = 0;
    SYS_String name;
    tHandle<void> cursor;
    for (iStorageItem* item; tree.GetRoot()->GetNextChild(cursor, &item, &name); ++place) {
        ASSERT_LT(place, texts.size());
        EXPECT_EQ(texts[place], name);
        EXPECT_EQ(texts[place], item->GetStringAttribute("value", "missing"));
        EXPECT_EQ(texts[place], item->GetStringAttribute(name.c_str(), "missing"));
    }
    EXPECT_EQ(texts.size(), place);
    EXPECT_EQ(withZero, tree.GetRoot()->GetStringAttribute("zero"));
}

TEST_F(StorageTree, ShowsWhatItInheritsBeneathItsOwn)
{
    Write("deep/er/c.xml", R"(<storage>
        <item name="Rank" value="c"/>
        <item name="Sealed" value="c" final="true"><item name="Child" value="c"/></item>
        <item name="Width" value="c"><attribute name="a" value="c"/></item>
    </storage>)");
    Write("deep/b.xml", R"(<storage inherits="er/c.xml">
        <item name="Rank" value="b" final="1"><attribute name="a" value="b"/></item>
        <item name="Sealed" value="b" final="1"/>
        <item name="Width" value="b"/>
        <item name="Base" value="b"/>
    </storage>)");
    Write("a.xml", R"(<storage inherits="deep/b.xml">
        <item name="Rank" value="a" final="1"/>
        <item name="Sealed" value="a"><attribute name="a" value="a"/><item name="Child" value="a"/></item>
        <item name="Width" value="a" final="1"/>
        <item name="Own"/>
    </storage>)");
    ASSERT_TRUE(Load("a.xml")) << tree.GetError();
    // Rank shows b's value, for b calls it final and a's is passed over. Sealed is final in c,
    // which shuts out b's value and a's attribute, but not a's value for Child, as the mark
    // doesn't reach down to children. Width takes its value from a, whose own mark doesn't hinder
    // it, and its attribute from c. An item's level is that of the nearest document that names it:
    // 1 for Base, 0 for Sealed.
    EXPECT_EQ(" 0 inherited\n"
              "/Base 1 inherited value=b@1\n"
              "/Own 0\n"
              "/Rank 0 inherited final a=b@1 value=b@1\n"
              "/Sealed 0 inherited final value=c@2\n"
              "/Sealed/Child 0 inherited value=a@0\n"
              "/Width 0 inherited final a=c@2 value=a@0\n",
              Shown(tree.GetRoot()));
}

TEST_F(StorageTree, SavesOnlyWhatTheDocumentItselfSays)
{
    Write("base/b.xml", R"(<storage>
        <item name="R1" value="1"/><item name="R2"><item name="Value" value="10k"/></item>
        <item name="R3" final="true"/>
    </storage>)");
    // Given here as a full path, the base is saved as base/b.xml, relative to the folder of a.xml.
    ASSERT_TRUE(tree.Inherit(Path("base/b.xml")));
    iStorageItem* const root = tree.GetRoot();
    root->GetChild("R1", true); // a mere question changes nothing
    iStorageItem* const value = root->GetChild("R2")->GetChild("Value", true);
    value->SetIntAttribute("end", 1);
    value->SetFinal(true);
    // R3 is final in the inherited document, so this edit has no effect and leaves nothing in the
    // saved file.
    root->GetChild("R3")->SetIntAttribute("value", 3);
    ASSERT_TRUE(Save("a.xml")) << tree.GetError();
    // R2 appears only as the way to Value, whose inherited 10k isn't repeated.
    EXPECT_EQ("<?xml version=\"1.0\"?>\n"
              "<storage inherits=\"base/b.xml\">\n"
              "<item name=\"R2\">\n"
              "<item name=\"Value\" final=\"true\">\n"
              "<attribute name=\"end\" value=\"1\"/>\n"
              "</item>\n"
              "</item>\n"
              "</storage>\n",
              Text("a.xml"));
}

TEST_F(StorageTree, MayAlsoSayItselfWhatIsFinalInTheInheritedDocument)
{
    Write("b.xml", R"(<storage><item name="R1" value="1" final="true"/></storage>)");
    ASSERT_TRUE(tree.Inherit(Path("b.xml")));
    iStorageItem* item = tree.GetRoot()->GetChild("R1");
    item->SetFinal(true);
    // Only 1 agrees with what the final inherited item shows, so the document takes it as its own,
    // while 2 and 3 are turned away. As 3 comes last, it also shows that a refused value doesn't
    // undo the 1.
    for (const int value : {2, 1, 3})
        item->SetIntAttribute("value", value);
    EXPECT_EQ(1, item->GetIntAttribute("value"));
    ASSERT_TRUE(Save("a.xml")) << tree.GetError();

    // With the base changed to 5 and no longer final, the value 1 and the mark can only come from
    // a.xml itself.
    Write("b.xml", R"(<storage><item name="R1" value="5"/></storage>)");
    ASSERT_TRUE(tree.Load(Path("a.xml"))) << tree.GetError();
    item = tree.GetRoot()->GetChild("R1");
    EXPECT_TRUE(item->IsFinal());
    EXPECT_EQ(1, item->GetIntAttribute("value"));
}

TEST_F(StorageTree, ShowsWhatIsInheritedAgainAfterARemoval)
{
    Write("b.xml", R"(<storage><item name="R1" value="1"><item name="Old" value="b"/></item></storage>)");
    ASSERT_TRUE(tree.Inherit(Path("b.xml")));
    const std::string inherited = Shown(tree.GetRoot());
    iStorageItem* const item = tree.GetRoot()->GetChild("R1");
    item->SetIntAttribute("value", 2);
    item->GetChild("Old")->SetIntAttribute("value", 3);
    item->GetChild("New", true)->SetFinal(true);
    EXPECT_EQ(0, item->GetLevel());
    // Takes away what the document says about R1 and all beneath it: the value 2, the 3 of Old and
    // the new item. What the base says stays, so R1 shows 1 again and Old shows b.
    item->Remove();
    EXPECT_EQ(inherited, Shown(tree.GetRoot()));
}

// Items of one name and value share their memory, in a tree that is large enough.
TEST_F(StorageTree, TellsEqualItemsOfSeveralDocumentsApart)
{
    constexpr int Count = 300;
    const auto objects = [](const std::string& prefix) {
        std::string text;
        for (int i = 0; i < Count; ++i)
            text += "<item name='" + prefix + std::to_string(i) + "'><item name='p' value='1' final='" +
                    std::to_string(i % 2) + "'/></item>";
        return text;
    };
    Write("c.xml", "<storage>" + objects("c") + "</storage>");
    Write("b.xml", "<storage inherits='c.xml'>" + objects("b") + "</storage>");
    Write("a.xml", "<storage inherits='b.xml'>" + objects("a") + "</storage>");
    ASSERT_TRUE(Load("a.xml")) << tree.GetError();
    const auto item = [&](char prefix, int i) {
        return tree.GetRoot()->GetChild((prefix + std::to_string(i)).c_str())->GetChild("p");
    };
    // In each document p of 298 and 299 gets the value 2, and p of 296 and 297 is removed. The
    // neighbours 294 and 295 stay untouched and would show an edit that leaked into a shared item.
    for (const char prefix : {'a', 'b', 'c'})
        for (const int i : {Count - 2, Count - 1}) {
            item(prefix, i)->SetIntAttribute("value", 2);
            item(prefix, i - 2)->Remove();
        }

    // a299 takes the 2 although it's final, as the mark is its own document's, while b299 refuses
    // it, being final in b.xml. Removing p of b296 changes nothing, for only b.xml has it. The p
    // of a296 and a297 stand in no other document, so there is nothing left to show for them.
    struct {
        char prefix;
        int number;
        const char* shown;
    } const cases[] = {
        {'a', Count - 6, " 0 value=1@0\n"},
        {'a', Count - 5, " 0 final value=1@0\n"},
        {'a', Count - 1, " 0 final value=2@0\n"},
        {'b', Count - 6, " 1 inherited value=1@1\n"},
        {'b', Count - 4, " 1 inherited value=1@1\n"},
        {'b', Count - 2, " 0 inherited value=2@0\n"},
        {'b', Count - 1, " 1 inherited final value=1@1\n"},
        {'c', Count - 6, " 2 inherited value=1@2\n"},
        {'c', Count - 3, " 2 inherited final value=1@2\n"},
    };
    for (const auto& [prefix, number, shown] : cases)
        EXPECT_EQ(shown, Shown(item(prefix, number))) << prefix << number;
}

// Random edits of a document that inherits through two others: the tree must show what its file will show.
TEST_F(StorageTree, ShowsTheSameBeforeSavingAndAfterLoading)
{
    std::mt19937 random(1);
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    const char* const names[] = {"p", "q", "r"};
    const char* const attributes[] = {"a", "value"};
    for (int round = 0; round < 100; ++round) {
        // The last pass of a round leaves a.xml inherited; without this the next c.xml would be
        // saved on top of it and close a circle.
        tree.Clear();
        for (const char* file : {"c.xml", "b.xml", "a.xml"}) {
            for (int edit = pick(30); edit > 0; --edit) {
                iStorageItem* item = tree.GetRoot();
                for (int depth = pick(4); depth > 0; --depth)
                    item = item->GetChild(names[pick(3)], true);
                switch (pick(5)) {
                case 0:
                    item->Remove();
                    break;
                case 1:
                    item->SetFinal(pick(3) != 0);
                    break;
                default:
                    item->SetIntAttribute(attributes[pick(2)], pick(100));
                }
            }
            const std::string shown = Shown(tree.GetRoot());
            ASSERT_TRUE(Save(file)) << tree.GetError();
            ASSERT_TRUE(Load(file)) << tree.GetError();
            ASSERT_EQ(shown, Shown(tree.GetRoot())) << "round " << round << ", " << file;
            ASSERT_TRUE(tree.Inherit(Path(file)));
        }
    }
}

TEST_F(StorageTree, InheritsOnlyFromItsOwnFolder)
{
    Write("outside.xml", "<storage/>");
    Write("in/b.xml", "<storage/>");
    Write("in/circle.xml", R"(<storage inherits="sub/back.xml"/>)");
    fs::create_directories(folder / "in/sub");
    fs::create_symlink("../outside.xml", folder / "in/link.xml");
    fs::create_symlink("..", folder / "in/up");
    fs::create_symlink("../circle.xml", folder / "in/sub/link.xml");
    // Plainly opening a pipe for reading waits for a writer, and none comes here, so a tree that
    // did so would hang.
    ASSERT_EQ(0, mkfifo(Path("in/pipe").c_str(), 0600));

    // What counts is where a path ends: ./sub/../b.xml comes back into the folder of a.xml and is
    // accepted, while up/outside.xml leaves it through a link, without any .. in its text.
    struct {
        std::string inherits;
        const char* error; // a part of it; null when the document may be inherited
    } const cases[] = {
        {"b.xml", nullptr},
        {"./sub/../b.xml", nullptr},
        {"../outside.xml", "outside"},
        {Path("outside.xml"), "outside"},
        {"link.xml", "outside"},
        {"up/outside.xml", "outside"},
        {"a.xml", "inherits from itself"},
        {"./sub/../a.xml", "inherits from itself"},
        {"missing.xml", "No such file"},
        {"sub", "ordinary file"},
        {"pipe", "ordinary file"},
    };
    for (const auto& [inherits, error] : cases) {
        Write("in/a.xml", "<storage inherits=\"" + inherits + "\"><item name=\"R1\"/></storage>");
        EXPECT_EQ(!error, Load("in/a.xml")) << inherits;
        EXPECT_EQ(!error, tree.GetRoot()->HasContent()) << inherits;
        // find("") returns 0, so an accepted case passes this check whatever the error text holds.
        EXPECT_NE(std::string::npos, tree.GetError().find(error ? error : "")) << inherits << ": " << tree.GetError();
    }
}

TEST_F(StorageTree, RefusesACircleOfDocuments)
{
    Write("a.xml", R"(<storage inherits="b.xml"/>)");
    Write("b.xml", R"(<storage inherits="c.xml"/>)");
    Write("c.xml", R"(<storage inherits="a.xml"/>)");
    EXPECT_FALSE(Load("a.xml"));
    EXPECT_FALSE(tree.Inherit(Path("b.xml")));

    // Nor can one be made by saving.
    Write("c.xml", "<storage/>");
    // Now the chain ends at c.xml. Saving this tree there would make c.xml inherit b.xml, which
    // inherits c.xml, so it's refused and the file stays as it was. Neither of the two inherits
    // a.xml, which can therefore be written.
    ASSERT_TRUE(Load("a.xml"));
    EXPECT_FALSE(Save("c.xml"));
    EXPECT_EQ("<storage/>", Text("c.xml"));
    EXPECT_TRUE(Save("a.xml")) << tree.GetError();
    EXPECT_TRUE(Load("a.xml")) << tree.GetError();
}

TEST_F(StorageTree, IsEmptyAfterAMalformedFileAndTellsTheLine)
{
    struct {
        const char* text;
        const char* line;
    } const cases[] = {
        {"", "line 1"},
        {"no XML", "line 1"},
        {"<storage>\n<item name=\"R1\"/>\n", "line 3"},
        {"<storage>\n<item name=\"R1\"/>\n</storag>", "line 3"},
        {"<storage>\n<item name=\"R1/>\n</storage>", "line 2"},
        {"<storage>\n<item name=\"R1\"/>\n</storage>\n<storage/>", "line 4"},
        {"<storage>\n<item name=\"R1\"/>\n</storage>rest", "line 3"},
        {"<storage>\n<item name=\"R1\"/>rest</storage>", "line 2"},
        {"<storage>\n<item/>\n</storage>", "line 2"},
        {"<storage>\n<Item name=\"R1\"/>\n</storage>", "line 2"},
        {"<storage>\n<attribute name=\"a\">\n<item name=\"R1\"/></attribute>\n</storage>", "line 3"},
        {"<html>\n<item name=\"R1\"/>\n</html>", "line 1"},
    };
    for (const auto& [text, line] : cases) {
        Write("a.xml", text);
        EXPECT_FALSE(Load("a.xml")) << text;
        EXPECT_FALSE(tree.GetRoot()->HasContent()) << text;
        EXPECT_EQ(0U, tree.GetError().find(Path("a.xml") + ": " + line)) << text << tree.GetError();
    }
    // The length, 10 + 1 + 10, is given because a string made from the literal alone would end at
    // the zero byte and hold a well-formed document.
    Write("a.xml", std::string("<storage/>\0<storage/>", 21));
    EXPECT_FALSE(Load("a.xml"));
    EXPECT_FALSE(Load("missing.xml"));
    EXPECT_NE("", tree.GetError());
}

// Long texts are parsed in pieces. Here they can hardly be divided: ends of tags stand everywhere but in tags.
TEST_F(StorageTree, ReadsNoOtherEncodingThanUTF8)
{
    // A foreign encoding in the declaration does no harm while the text is plain ASCII. With other
    // bytes the file is refused, and so are bytes that aren't UTF-8 where nothing is declared.
    const struct {
        const char* declaration;
        const char* name;
        bool isRead;
    } cases[] = {
        {"", "R\xC3\xA9sistance", true},
        {"\xEF\xBB\xBF<?xml version='1.0' encoding='utf-8'?>", "R\xC3\xA9sistance", true},
        {"<?xml version='1.0' encoding='ISO-8859-1'?>", "Resistance", true},
        {"", "R\xE9sistance", false},
        {"<?xml version='1.0' encoding='GB2312'?>", "\xCD\xA8", false}, // would also be a character in UTF-8
    };
    for (const auto& [declaration, name, isRead] : cases) {
        Write("a.xml", std::string(declaration) + "<storage>\n<item name='" + name + "'/></storage>");
        EXPECT_EQ(isRead, Load("a.xml")) << declaration << name;
        EXPECT_EQ(isRead, tree.GetRoot()->GetChild(name) != nullptr) << declaration << name;
        EXPECT_EQ(isRead, tree.GetError().empty());
    }
}

TEST_F(StorageTree, ReadsATextThatIsHardToDivide)
{
    // Looks like the end of an item and of the document, but stands only in comments and
    // processing instructions. Taken for markup, it would add an item called no or end the
    // document early.
    const std::string tags = "</item></storage><item name='no'>";
    std::string text = "<!DOCTYPE storage [<!-- > --><!ENTITY a '>'>]><storage>";
    constexpr int Count = 10000;
    // Each round adds one line break, so the text has 10001 lines in the end. The nested name has
    // i % 100 signs: 5 for i = 205, and none, which is an empty name, for i = 200.
    for (int i = 0; i < Count; ++i) {
        const std::string name = "R" + std::to_string(i);
        text += "<!--" + tags + "--><?pi" + tags + "?><item name='" + name + "'><attribute name='>' value='>>>'> ";
        text += "</attribute><item name='" + std::string(i % 100, '>') + "'></item >\n</item>";
    }
    text += "<!--" + std::string(1000000, '>') + "--></storage>";
    Write("a.xml", text);
    ASSERT_TRUE(Load("a.xml")) << tree.GetError();
    int count = 0;
    SYS_String name;
    tHandle<void> cursor;
    for (iStorageItem* item; tree.GetRoot()->GetNextChild(cursor, &item, &name); ++count) {
        ASSERT_EQ("R" + std::to_string(count), name);
        ASSERT_EQ(">>>", item->GetStringAttribute(">"));
        ASSERT_TRUE(item->GetChild(std::string(count % 100, '>').c_str()));
    }
    EXPECT_EQ(Count, count);

    Write("a.xml", text + "<");
    EXPECT_FALSE(Load("a.xml"));
    EXPECT_EQ(0U, tree.GetError().find(Path("a.xml") + ": line " + std::to_string(Count + 1))) << tree.GetError();
}

TEST_F(StorageTree, NestsDeeperThanTheStack)
{
    // One stack frame for each level would overrun the usual stack at this depth, so creating,
    // saving, loading and removing have to manage without recursion.
    constexpr int Depth = 1000000;
    iStorageItem* item = tree.GetRoot();
    for (int i = 0; i < Depth; ++i)
        item = item->GetChild("a", true);
    ASSERT_TRUE(Save("a.xml")) << tree.GetError();
    ASSERT_TRUE(Load("a.xml")) << tree.GetError();
    int depth = 0;
    for (item = tree.GetRoot(); (item = item->GetChild("a"));)
        ++depth;
    EXPECT_EQ(Depth, depth);
    tree.GetRoot()->GetChild("a")->Remove();
    EXPECT_FALSE(tree.GetRoot()->HasContent());

    // A start tag as Save writes it has 16 bytes and an end tag 8, so half of the file ends among
    // the start tags, about 750000 deep. The load has to fail with that many items still open.
    fs::resize_file(folder / "a.xml", fs::file_size(folder / "a.xml") / 2);
    EXPECT_FALSE(Load("a.xml"));
    EXPECT_FALSE(tree.GetRoot()->HasContent());
}

TEST_F(StorageTree, LeavesTheOldFileWholeWhenSavingFails)
{
    constexpr const char* Old = "<storage/>";
    Write("a.xml", Old);
    // Each item takes at least 27 bytes, so the whole file would pass 270000 and run into the
    // limit of 100000 set below.
    for (int i = 0; i < 10000; ++i)
        tree.GetRoot()->GetChild(std::to_string(i).c_str(), true)->SetIntAttribute("value", i);

    // As on a full disk: the first pieces can still be written.
    rlimit limit;
    ASSERT_EQ(0, getrlimit(RLIMIT_FSIZE, &limit));
    // Lowers the soft limit alone; a process may raise it again up to the unchanged hard one.
    const rlimit small{100000, limit.rlim_max};
    // By default SIGXFSZ ends the process. While it's ignored, the write fails instead and the
    // tree can report it.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    ASSERT_EQ(0, setrlimit(RLIMIT_FSIZE, &small));
    const bool saved = Save("a.xml");
    // The limit holds for the whole process, so it's lifted before the checks, which may write
    // output of their own.
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(saved);
    EXPECT_NE(std::string::npos, tree.GetError().find("File too large")) << tree.GetError();
    EXPECT_EQ(Old, Text("a.xml"));
    EXPECT_EQ(1U, CountFiles());

    fs::create_directory(folder / "b.xml");
    // In turn the target is a folder, lies in a folder that doesn't exist, lies beneath an
    // ordinary file, and is the test folder itself. None may leave a new entry.
    for (const char* path : {"b.xml", "missing/a.xml", "a.xml/a.xml", ""})
        EXPECT_FALSE(Save(path)) << path;
    EXPECT_EQ(2U, CountFiles());
}

TEST_F(StorageTree, KeepsAFileAsPrivateAsItWas)
{
    Write("a.xml", "<storage/>");
    fs::permissions(folder / "a.xml", fs::perms::owner_read | fs::perms::owner_write);
    fs::create_symlink("a.xml", folder / "link.xml");
    // Saving through a link has to write the file it points to and keep the link. A new file put
    // in the old one's place has to take over its permissions, or others might be able to read it.
    ASSERT_TRUE(Save("link.xml")) << tree.GetError();
    EXPECT_TRUE(fs::is_symlink(folder / "link.xml"));
    EXPECT_NE("<storage/>", Text("a.xml"));
    EXPECT_EQ(fs::perms::owner_read | fs::perms::owner_write, fs::status(folder / "a.xml").permissions());
}

TEST_F(StorageTree, IsSavedBehindALinkWhoseTargetIsntThereYet)
{
    fs::create_directory(folder / "in");
    fs::create_symlink("in/second.xml", folder / "first.xml");
    // This target counts from in/, so both links together lead to in/a.xml and not to an a.xml in
    // the test folder.
    fs::create_symlink("a.xml", folder / "in/second.xml");
    ASSERT_TRUE(Save("first.xml")) << tree.GetError();
    EXPECT_TRUE(fs::is_symlink(folder / "first.xml") && fs::is_symlink(folder / "in/second.xml"));
    EXPECT_TRUE(fs::is_regular_file(fs::symlink_status(folder / "in/a.xml")));

    fs::create_symlink("circle.xml", folder / "circle.xml");
    EXPECT_FALSE(Save("circle.xml"));
    EXPECT_TRUE(fs::is_symlink(folder / "circle.xml"));
}
