/*
 * Items of a cStorageTree are created, edited, walked and removed, and the tests check what can be
 * read back, also with hundreds of thousands of items. A tHandle serves as the cursor of
 * GetNextChild, and several tests remove items or clear the tree while a cursor stands in it. One
 * long test compares random edits with a plain model kept beside the tree. Two more guard memory,
 * one by counting the copies of equal text and one by measuring the heap.
 */
#include "platform/core/storage_tree.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <malloc.h>
#include <map>
#include <random>
#include <set>
#include <tuple>
#include <vector>

using namespace qor_ns;
using namespace qor_ns::SCL;

namespace {

std::string Names(iStorageItem* parent)
{
    std::string names;
    SYS_String name;
    tHandle<void> cursor;
    for (iStorageItem* child; parent->GetNextChild(cursor, &child, &name);)
        names += name;
    return names;
}

std::size_t BytesInUse()
{
    const auto heap = mallinfo2();
    // Large blocks are mapped apart from the heap and appear only in hblkhd.
    return heap.uordblks + heap.hblkhd;
}

class StorageItem : public testing::Test {
protected:
    void Create(std::initializer_list<const char*> names)
    {
        for (const char* name : names)
            root->GetChild(name, true);
    }

    cStorageTree tree;
    iStorageItem* const root = tree.GetRoot();
};

} // namespace

TEST_F(StorageItem, ReadsNumbersBackExactly)
{
    for (const int number : {0, -1, INT_MAX, INT_MIN}) {
        root->SetIntAttribute("value", number);
        // 7 is none of the numbers, so a default given in place of the attribute would show.
        EXPECT_EQ(number, root->GetIntAttribute("value", 7));
        EXPECT_EQ(std::to_string(number), root->GetStringAttribute("value"));
    }
    using Limits = std::numeric_limits<double>;
    // Among these are fractions that need up to 17 digits, the largest and the smallest positive
    // value and an infinity; each must survive the way through text unchanged.
    for (const double number :
         {0.1, -1 / 3.0, 1e22, 123456789.125, Limits::max(), Limits::denorm_min(), -Limits::infinity()}) {
        root->SetDoubleAttribute("value", number);
        EXPECT_EQ(number, root->GetDoubleAttribute("value", 7)) << root->GetStringAttribute("value");
    }
}

TEST_F(StorageItem, ReadsATextAsTheNumberThatItBeginsWith)
{
    // A number ends where its type can't go on: -2.5e1 is -2 as an integer and -25 as a double.
    // One out of range is 0, so 2147483648 is 0 as int but whole as int64, and 1e999 is 1 as an
    // integer and 0 as a double. The default 7 doesn't appear, since the attribute is there.
    struct {
        const char* text;
        int number;
        std::int64_t longNumber;
        double real;
    } const cases[] = {
        {"17", 17, 17, 17},
        {" +5 mm", 5, 5, 5},
        {"-2.5e1", -2, -2, -25},
        {"2147483648", 0, 2147483648, 2147483648.0},
        {"9223372036854775808", 0, 0, 9223372036854775808.0},
        {"1e999", 1, 1, 0},
        {"Infineon", 0, 0, 0},
        {"", 0, 0, 0},
    };
    for (const auto& [text, number, longNumber, real] : cases) {
        root->SetStringAttribute("value", text);
        EXPECT_EQ(number, root->GetIntAttribute("value", 7)) << text;
        EXPECT_EQ(longNumber, root->GetInt64Attribute("value", 7)) << text;
        EXPECT_EQ(real, root->GetDoubleAttribute("value", 7)) << text;
    }
}

TEST_F(StorageItem, AnswersTheDefaultOnlyForAMissingAttribute)
{
    root->SetStringAttribute("empty", nullptr);
    EXPECT_TRUE(root->HasAttribute("empty"));
    EXPECT_EQ("", root->GetStringAttribute("empty", "default"));
    EXPECT_FALSE(root->HasAttribute("missing"));
    EXPECT_EQ("default", root->GetStringAttribute("missing", "default"));
    EXPECT_EQ("", root->GetStringAttribute("missing"));
    EXPECT_EQ(-1, root->GetInt64Attribute("missing", -1));
}

TEST_F(StorageItem, CreatesAChildOnlyWhereNoneHasTheName)
{
    EXPECT_EQ(nullptr, root->GetChild("Name"));
    iStorageItem* const child = root->GetChild("Name", true);
    EXPECT_EQ(child, root->GetChild("Name", true));
    EXPECT_EQ(child, root->GetChild("Name"));
    EXPECT_EQ(nullptr, root->GetChild("name"));
    // An item without attributes and children has no content, yet its presence gives content to
    // its parent.
    EXPECT_FALSE(child->HasContent());
    EXPECT_TRUE(child->IsEmpty());
    EXPECT_TRUE(root->HasContent());
    EXPECT_FALSE(root->IsEmpty());
    child->Remove();
    EXPECT_FALSE(root->HasContent());
}

TEST_F(StorageItem, CanBeRemovedDuringAWalk)
{
    Create({"a", "b", "c", "d", "e", "f"});
    std::string met;
    SYS_String name;
    tHandle<void> cursor;
    for (iStorageItem* child; root->GetNextChild(cursor, &child, &name);) {
        met += name;
        if (name == "a" || name == "f")
            child->Remove();
        if (name == "c") {
            // Also with those around it, and with a walk of its own that still stands in it.
            iStorageItem* inner = child->GetChild("inner", true);
            tHandle<void> innerCursor;
            child->GetNextChild(innerCursor, &inner);
            root->GetChild("b")->Remove();
            child->Remove();
            root->GetChild("d")->Remove();
            root->GetChild("g", true);
        }
    }
    // b was met before it was removed, d was removed before its turn, and g was added in time to
    // be met; the cursor goes on to e though b, c and d are all gone.
    EXPECT_EQ("abcefg", met);
    EXPECT_EQ("eg", Names(root));
}

TEST_F(StorageItem, WalksEndWithTheTree)
{
    tHandle<void> cursor;
    iStorageItem* child;
    {
        cStorageTree other;
        other.GetRoot()->GetChild("a", true);
        EXPECT_TRUE(other.GetRoot()->GetNextChild(cursor, &child));
        tHandle<void> copy = cursor;
        other.Clear();
        EXPECT_FALSE(copy.IsValid());
        other.GetRoot()->GetChild("b", true);
        // Clear has ended this walk as well as that of the copy, so the call begins anew and finds
        // b.
        EXPECT_TRUE(other.GetRoot()->GetNextChild(cursor, &child));
    }
    EXPECT_FALSE(cursor.IsValid());
}

TEST_F(StorageItem, FindsAndRemovesAmongHundredsOfThousands)
{
    constexpr int Count = 200000;
    const auto name = [](int number) { return "R" + std::to_string(number); };
    for (int i = 0; i < Count; ++i)
        root->GetChild(name(i).c_str(), true)->SetIntAttribute("value", i);
    int number = 0;
    tHandle<void> cursor;
    for (iStorageItem* child; root->GetNextChild(cursor, &child); ++number) {
        ASSERT_EQ(number, child->GetIntAttribute("value"));
        // Two of three items go while the cursor stands on them; the multiples of 3 stay for the
        // search by name below.
        if (number % 3)
            child->Remove();
    }
    EXPECT_EQ(Count, number);
    for (int i = 0; i < Count; ++i) {
        iStorageItem* const child = root->GetChild(name(i).c_str());
        ASSERT_EQ(i % 3 == 0, child != nullptr) << i;
        if (child)
            child->Remove();
    }
    EXPECT_FALSE(root->HasContent());
}

// Equal items share their memory, and long lists have indexes: the edits stay among few names and values, and the list
// grows and shrinks past the length at which it gets them.
TEST_F(StorageItem, ChangesNoOtherItemThanTheOneThatIsEdited)
{
    // What an item should be like, kept beside the tree. The list has the order of creation, which
    // the walk must match.
    struct Expected {
        iStorageItem* item;
        std::string name;
        std::map<std::string, std::string> attributes = {};
        bool isFinal = false;
        bool hasChild = false;
    };
    using namespace std::string_literals;
    // Two values differ only in a null byte at the end and two only in length, so a comparison
    // that stops early would mix them up.
    const std::string values[] = {"", "0", "0\0"s, "1", std::string(255, 'v'), std::string(256, 'v')};
    std::mt19937 random(1);
    std::vector<Expected> lists[2];
    for (int edit = 0; edit < 20000; ++edit) {
        const std::size_t which = random() % 2;
        std::vector<Expected>& list = lists[which];
        iStorageItem* const parent = root->GetChild(which ? "a" : "b", true);
        const std::size_t number = random() % 120;
        // The numbers 0, 40 and 80 get 300 letters more, which puts long names among short ones.
        const std::string name = std::to_string(number) + std::string(number % 40 ? 0 : 300, 'n');
        auto edited = std::find_if(list.begin(), list.end(), [&](const Expected& each) { return each.name == name; });
        ASSERT_EQ(edited == list.end() ? nullptr : edited->item, parent->GetChild(name.c_str())) << edit;
        if (edited == list.end())
            edited = list.insert(edited, {parent->GetChild(name.c_str(), true), name});

        // Switches every 2,000 edits: a removal has 2 chances in 10 while the list grows and 7 in
        // 10 while it shrinks, as in edits 2000 to 3999.
        const bool shrinks = edit / 2000 % 2;
        const std::string& value = values[random() % std::size(values)];
        if (random() % 10 < (shrinks ? 7 : 2)) {
            edited->item->Remove();
            list.erase(edited);
        } else if (const std::size_t kind = random() % 12; kind == 0) {
            edited->item->SetFinal(edited->isFinal = !edited->isFinal);
        } else if (kind == 1) {
            edited->hasChild = edited->item->GetChild("child", true);
        } else {
            const char* const attribute = kind == 2 ? "end" : "value";
            edited->item->SetStringAttribute(attribute, edited->attributes[attribute] = value);
        }

        if (edit % 10 != 0)
            continue;
        tHandle<void> cursor;
        iStorageItem* item;
        // Only the list of this edit is compared; damage to the other shows when its own turn
        // comes.
        for (const Expected& expected : list) {
            ASSERT_TRUE(parent->GetNextChild(cursor, &item) && item == expected.item) << edit;
            std::map<std::string, std::string> attributes;
            for (const char* attribute : {"value", "end"})
                if (const auto text = item->ViewAttribute(attribute))
                    attributes[attribute] = *text;
            ASSERT_EQ(std::tuple(expected.name, expected.attributes, expected.isFinal, expected.hasChild),
                      std::tuple(std::string(item->ViewName()), attributes, item->IsFinal(),
                                 item->GetChild("child") != nullptr))
                << edit;
            // The final mark alone gives an item no content.
            ASSERT_EQ(expected.hasChild || !attributes.empty(), item->HasContent()) << edit;
        }
        ASSERT_FALSE(parent->GetNextChild(cursor, &item)) << edit;
    }
}

TEST_F(StorageItem, TakesItsOwnNameAndValueAsArguments)
{
    iStorageItem* const item = root->GetChild("R1", true);
    item->SetStringAttribute("value", "value");
    // The name passed in is the very text that this call replaces, so it must stay readable until
    // the attribute is found. value becomes end, and the next call reads end from there and sets
    // an attribute of that name to 1.
    item->SetStringAttribute(item->ViewAttribute("value")->data(), "end");
    item->SetStringAttribute(item->ViewAttribute("value")->data(), "1");
    EXPECT_EQ("1", item->GetStringAttribute("end"));

    iStorageItem* const other = root->GetChild("R2", true);
    EXPECT_EQ("R2", other->GetChild(other->ViewName().data(), true)->GetName());
}

TEST_F(StorageItem, KeepsFewCopiesOfWhatObjectsHaveInCommon)
{
    constexpr std::size_t Objects = 10000;
    constexpr std::size_t Properties = 10;
    std::set<const char*> copies;
    for (std::size_t i = 0; i < Objects; ++i) {
        iStorageItem* const object = root->GetChild(std::to_string(i).c_str(), true);
        object->GetChild("-UID", true)->SetIntAttribute("value", int(i));
        for (std::size_t k = 0; k < Properties; ++k) {
            iStorageItem* const property = object->GetChild(("Property" + std::to_string(k)).c_str(), true);
            property->SetIntAttribute("value", -1);
            copies.insert(property->ViewAttribute("value")->data());
        }
    }
    // Equal values that share memory have the same address. For 100,000 properties with the value
    // -1 there must be fewer than 25,000 copies.
    EXPECT_LT(copies.size(), Objects * Properties / 4);
}

TEST_F(StorageItem, DoesNotGrowByEditsThatLeaveNothingBehind)
{
    int next = 0;
    const auto edit = [&](int count) {
        for (const int end = next + count; next < end; ++next) {
            const std::string text = std::to_string(next);
            iStorageItem* const item = root->GetChild(text.c_str(), true);
            item->SetStringAttribute("value", text);
            item->SetStringAttribute("end", text);
            item->GetChild(text.c_str(), true)->SetStringAttribute("value", text + std::string(next % 300, ' '));
            root->GetChild("stays", true)->SetStringAttribute("value", text);
            // About 100 numbered items live at a time: round 100 removes item 0, and earlier
            // rounds find nothing to remove.
            if (iStorageItem* old = root->GetChild(std::to_string(next - 100).c_str()))
                old->Remove();
        }
    };
    // These rounds bring the tree to its lasting size, so the 200,000 after them may add less than
    // 10 bytes each on average.
    edit(20000);
    const std::size_t before = BytesInUse();
    edit(200000);
    EXPECT_LT(BytesInUse(), before + 2000000);
}

TEST_F(StorageItem, IsRemovedFromTheEndOfHundredsOfThousands)
{
    std::vector<iStorageItem*> items;
    for (int i = 0; i < 300000; ++i)
        items.push_back(root->GetChild(std::to_string(i).c_str(), true));
    // Each removal takes the last child, so the end of the list moves back every time; a must then
    // land right behind 0 and 1.
    for (; items.size() > 2; items.pop_back())
        items.back()->Remove();
    Create({"a"});
    EXPECT_EQ("01a", Names(root));
}
