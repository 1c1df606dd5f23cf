/*
 * XML texts are loaded into an OptionsTree and read back through its items, to fix which element
 * becomes which item, what it is called and where GetItem seeks it. GetItem looks at the root and
 * its children, GetChild and GetNextChild go on from an item, and attributes are read as text or
 * as numbers. A text that doesn't load leaves the tree empty, also when it held something before.
 */
#include "platform/core/options_tree.h"

#include <gtest/gtest.h>
#include <string>
#include <utility>

using namespace qor_ns;

TEST(OptionsTree, MakesItemsOfElements)
{
    OptionsTree tree;
    ASSERT_TRUE(tree.LoadXML("<?xml version='1.0'?><!-- made by hand -->\n"
                             "<Rule><Check>text<Rank value='2.5'/><Parameters>"
                             "<Gap uid='5000000000'><Value value='a &amp; b\\x41'/></Gap><Gap/>"
                             "</Parameters></Check><Check/></Rule>"));
    OptionsItem* const rule = tree.GetItem("Rule", false);
    ASSERT_TRUE(rule);
    EXPECT_EQ(rule, tree.GetItem());

    // The first child, with its name left out.
    SCL::tHandle<void> position;
    OptionsItem* check = nullptr;
    ASSERT_TRUE(rule->GetNextChild(position, &check));
    EXPECT_EQ(check, tree.GetItem("Check"));
    EXPECT_EQ(2.5, check->GetChild("Rank", false, true)->GetDoubleAttribute("value", 1));

    OptionsItem* const parameters = check->GetChild("Parameters");
    SYS_String names;
    SYS_String name;
    SCL::tHandle<void> next;
    for (OptionsItem* item; parameters->GetNextChild(next, &item, &name);)
        names += name + " ";
    EXPECT_EQ("Gap Gap ", names);

    OptionsItem* const gap = parameters->GetChild("Gap");
    EXPECT_EQ(5000000000, gap->GetInt64Attribute("uid", -1));
    SYS_String value = "of the item before";
    EXPECT_TRUE(gap->GetChild("Value")->GetStringAttribute(&value, "value"));
    // Only &amp; is an escape in XML; the backslash with x41 stays four plain characters.
    EXPECT_EQ("a & b\\x41", value);
    // This gap has a uid but no value: the answer is false, and the text of the last call is
    // wiped.
    EXPECT_FALSE(gap->GetStringAttribute(&value, "value"));
    EXPECT_EQ("", value);
}

TEST(OptionsTree, NamesAnElementItemByItsAttribute)
{
    OptionsTree tree;
    ASSERT_TRUE(
        tree.LoadXML("<item name='Nets'><item name='3V3'/><item name='+5V' value='1'/><item name='D[0]'/><item/>"
                     "<item name=''/><GND name='VSS'/><Item name='A'/><item name='3V3'/><item name='a/b &gt; c'/>"
                     "</item>"));
    std::string names;
    for (const OptionsItem* item : ItemsIn(tree.GetItem("Nets")))
        names.append(item->ViewName()).append("|");
    // The name attribute counts only on an element called exactly item: GND and Item keep their
    // own names, an item without the attribute is called item, and one with an empty attribute has
    // an empty name.
    EXPECT_EQ("3V3|+5V|D[0]|item||GND|Item|3V3|a/b > c|", names);
    EXPECT_EQ(1, tree.GetItem("+5V")->GetIntAttribute("value"));
    // GetItem answers null here, and ItemsIn takes that for an item without children.
    EXPECT_TRUE(ItemsIn(tree.GetItem("Pins")).empty());
}

TEST(OptionsTree, SeeksAnItemAsTheRootOrAChildOfIt)
{
    // The number is the value of the Rule that is found, or 0 for none. The root comes before its
    // children and the first child before later ones, a grandchild is not found, and upper and
    // lower case differ.
    const std::pair<const char*, int> cases[] = {
        {"<Rule value='1'/>", 1},
        {"\xEF\xBB\xBF<?xml version='1.0' encoding='UTF-8'?>\n<Rule value='1'/>\n", 1},
        {"<Rule value='1'><Rule value='2'/></Rule>", 1},
        {"<Options><Other/><Rule value='2'/><Rule value='3'/></Options>", 2},
        {"<storage><item name='Rule' value='2'/></storage>", 2},
        {"<Options><Other><Rule value='3'/></Other></Options>", 0},
        {"<rule value='1'/>", 0},
    };
    for (const auto& [text, found] : cases) {
        OptionsTree tree;
        ASSERT_TRUE(tree.LoadXML(text)) << text;
        const OptionsItem* const rule = tree.GetItem("Rule");
        EXPECT_EQ(found, rule ? rule->GetIntAttribute("value") : 0) << text;
    }
}

// Such a text is read in many pieces, and the name of an item isn't that of the element that closes it.
TEST(OptionsTree, ReadsAnyDepth)
{
    constexpr int Depth = 100'000;
    std::string text;
    for (int i = 0; i < Depth; ++i)
        text += "<item name='a > b'>";
    for (int i = 0; i < Depth; ++i)
        text += "</item>";
    OptionsTree tree;
    ASSERT_TRUE(tree.LoadXML(text.c_str()));
    int depth = 0;
    for (OptionsItem* item = tree.GetItem(); item; item = item->GetChild("a > b"))
        ++depth;
    // The root counts too: 1 and the 99,999 items nested below it.
    EXPECT_EQ(Depth, depth);

    // Without its last '>' the text is incomplete, and the tree loaded before must go as well.
    text.pop_back();
    EXPECT_FALSE(tree.LoadXML(text.c_str()));
    EXPECT_EQ(nullptr, tree.GetItem());
}

TEST(OptionsTree, IsEmptyAfterATextThatIsNoXml)
{
    OptionsTree tree;
    for (const char* text : {"", "Rule", "<Rule>", "<Rule></rule>", "<Rule/><Rule/>", "<Rule a=b/>", "Rule <Rule/>",
                             "<Rule/> Rule", "<Rule><!-- </Rule>"}) {
        // Loads something first, so that a failure has old items to clear away.
        ASSERT_TRUE(tree.LoadXML("<Rule><Check/></Rule>"));
        EXPECT_FALSE(tree.LoadXML(text)) << text;
        EXPECT_EQ(nullptr, tree.GetItem()) << text;
        EXPECT_EQ(nullptr, tree.GetItem("Rule")) << text;
    }
    EXPECT_FALSE(tree.LoadXML(nullptr));
}

TEST(OptionsTree, ReplacesNoEntityThatTheTextDeclares)
{
    OptionsTree tree;
    ASSERT_TRUE(tree.LoadXML("<!DOCTYPE Rule [<!ENTITY own 'x'><!ENTITY file SYSTEM 'file:///etc/passwd'>]>"
                             "<Rule value='&own;&file;'/>"));
    EXPECT_EQ("&own;&file;", tree.GetItem()->GetStringAttribute("value"));
}

// Also after one of them was removed, and when there are so many that names are indexed.
TEST(OptionsTree, FindsTheFirstOfSeveralItemsOfOneName)
{
    constexpr int Count = 1000;
    std::string text = "<Rule>";
    for (int i = 0; i < Count; ++i)
        text += "<Gap value='" + std::to_string(i) + "'/><Other/>";
    OptionsTree tree;
    ASSERT_TRUE(tree.LoadXML((text + "</Rule>").c_str()));
    for (int i = 0; i < Count; ++i) {
        OptionsItem* const gap = tree.GetItem("Gap");
        ASSERT_TRUE(gap);
        // Each removal makes the next Gap the first, so its value equals the number removed
        // before: after 3 removals it is 3.
        ASSERT_EQ(i, gap->GetIntAttribute("value"));
        gap->Remove();
    }
    EXPECT_EQ(nullptr, tree.GetItem("Gap"));
    EXPECT_TRUE(tree.GetItem("Other"));
}

TEST(OptionsTree, CreatesWhatIsMissingWhenAsked)
{
    OptionsTree tree;
    OptionsItem* const root = tree.GetItem("Rule", true);
    EXPECT_EQ(root, tree.GetItem());
    // The root exists by now and has another name, so Check is made as its child.
    tree.GetItem("Check", true)->SetIntAttribute("value", 1);
    EXPECT_EQ(1, root->GetChild("Check")->GetIntAttribute("value"));
}
