#include "platform/core/storage_tree.h"

#include <climits>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>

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
        EXPECT_EQ(number, root->GetIntAttribute("value", 7));
        EXPECT_EQ(std::to_string(number), root->GetStringAttribute("value"));
    }
    using Limits = std::numeric_limits<double>;
    for (const double number :
         {0.1, -1 / 3.0, 1e22, 123456789.125, Limits::max(), Limits::denorm_min(), -Limits::infinity()}) {
        root->SetDoubleAttribute("value", number);
        EXPECT_EQ(number, root->GetDoubleAttribute("value", 7)) << root->GetStringAttribute("value");
    }
}

TEST_F(StorageItem, ReadsATextAsTheNumberThatItBeginsWith)
{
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
    EXPECT_FALSE(child->HasContent());
    EXPECT_TRUE(root->HasContent());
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
