#include "platform/core/storage_tree.h"
#include "schema/general/AttributeName.h"
#include "schema/schematic/FeoNet.h"
#include "schema/schematic/FeoProperty.h"
#include "schema/schematic/FeoSheet.h"
#include "tests/schema/verification/findings.h"

#include <tuple>

using namespace findings;

namespace {

const DVQ_UID Sheet(1, 1012), OtherSheet(2, 1012), Net(1, 1004), A(1, 1008), B(2, 1008);

Call Value(const char* value)
{
    return Text(92, value);
}

std::string MirrorsOf(const Design& design, DVQ_UID sheet = Sheet)
{
    return AttributesOf(design.Get<DVQ_FeoSheet>(sheet.id));
}

void InEveryOrderOf(const std::vector<Call>& calls, const std::function<void(const std::vector<Call>&)>& check)
{
    std::vector<int> order(calls.size());
    std::iota(order.begin(), order.end(), 0);
    do {
        SCOPED_TRACE("in the order " + testing::PrintToString(order));
        std::vector<Call> ordered;
        for (const int next : order)
            ordered.push_back(calls[next]);
        check(ordered);
    } while (std::ranges::next_permutation(order).found);
}

} // namespace

TEST(PropertyMirror, IsMadeInEveryOrder)
{
    InEveryOrderOf({Name("Rev"), Value("1"), Parent(Sheet)}, [](const std::vector<Call>& calls) {
        Design design;
        design.Receive({A, calls});
        EXPECT_EQ("Rev=1", MirrorsOf(design));
    });
}

TEST(PropertyMirror, IsMadeForSixKindsOfOwner)
{
    const std::pair<std::int16_t, const char*> cases[] = {
        {1000, "FeoBus"},  {1004, "FeoNet"},   {1005, "FeoPin"},
        {1007, "FeoPort"}, {1012, "FeoSheet"}, {1018, "FeoSymbolInstance"},
        {1011, ""},        {1016, ""},         {1003, ""}};
    for (const auto& [code, type] : cases) {
        Design design;
        design.Receive({A, {Name("Rev"), Parent({1, code})}});
        DVQ_GoAttribute mirror;
        mirror.GetFirst(&design);
        sdb::cHandle owner;
        EXPECT_STREQ(type, mirror.GetParentHandle(owner) ? owner.GetTypeId()->key : "");
        EXPECT_EQ(*type ? 1 : 0, DVQ_AttributeName::GetCount(&design)) << code;
    }
}

TEST(PropertyMirror, FollowsWhatArrives)
{
    const std::tuple<std::vector<Update>, const char*, const char*> cases[] = {
        {{{A, {Value("1"), Name("N"), Parent(Sheet), Parent(OtherSheet), Value("2")}}}, "N=1", "N=2"},
        {{{A, {Parent(Sheet), Parent(OtherSheet), Name("N")}}}, "", "N="},
        {{{A, {Name("N"), Parent(Sheet), Value("1"), Name("M"), Value("2")}}}, "N=1", ""},
        {{{A, {Parent(Sheet), Name(""), Value("1")}}, {A, {Parent(Sheet), Name(""), Value("2")}}}, "=2", ""},
        {{{A, {Name("N"), Parent(Sheet)}}, {A, {Name("M"), Parent(Sheet), Value("1")}}}, "N= M=1", ""},
        {{{A, {Name("N"), Parent(Sheet), Parent(OtherSheet), Parent(Sheet), Value("1")}}}, "N=1", "N="},
        // Only the property's own plain relation counts.
        {{Relation(Sheet, A, AsStrongParent), {A, {Name("N")}}}, "", ""},
        {{Relation(Sheet, A, AsChild), {A, {Name("N")}}}, "", ""},
        // Owner and mirror last while the property does, and serve no other.
        {{{A, {Parent(Sheet)}}, {A, {Name("N")}}, {A, {Value("1")}}}, "N=1", ""},
        {{{A, {Parent(Sheet)}}, {B, {Name("M")}}, {A, {Name("N")}}}, "", ""},
        {{{A, {Name("N"), Parent(Sheet)}}, {B, {Value("1")}}}, "N=", ""},
        // Two of one name, also when their owner has announced them.
        {{{A, {Name("N"), Parent(Sheet), Value("1")}}, {B, {Name("N"), Parent(Sheet), Value("2")}}}, "N=1 N=2", ""},
        {{{A, {Name("N")}},
          {B, {Name("N")}},
          {Sheet, {Child(A), Child(B)}},
          {A, {Parent(Sheet)}},
          {B, {Parent(Sheet)}}},
         "N= N=",
         ""},
    };
    for (int row = 0; const auto& [updates, ofSheet, ofOther] : cases) {
        SCOPED_TRACE(row++);
        Design design;
        for (const Update& update : updates)
            design.Receive(update);
        EXPECT_EQ(ofSheet, MirrorsOf(design));
        EXPECT_EQ(ofOther, MirrorsOf(design, OtherSheet));
    }
}

TEST(PropertyMirror, StaysOneWhenItsPropertyComesAgain)
{
    InEveryOrderOf({Name("N"), Value("new"), Parent(Sheet)}, [](const std::vector<Call>& calls) {
        Design design;
        design.Receive({A, {Name("N"), Value("old"), Parent(Sheet)}});
        design.Receive({B, {Name("N"), Value("old"), Parent(Sheet)}});
        design.Receive({Sheet});
        design.Receive({B, calls});
        EXPECT_EQ("N=old N=new", MirrorsOf(design));
        design.Receive({A, calls});
        EXPECT_EQ("N=new N=new", MirrorsOf(design));
    });
}

TEST(PropertyMirror, TakesTheNewValueUnderEachOwnerThatComesAgain)
{
    InEveryOrderOf({Name("N"), Value("new"), Parent(Sheet), Parent(Net)}, [](const std::vector<Call>& calls) {
        Design design;
        design.Receive({A, {Name("N"), Value("old"), Parent(Sheet), Parent(Net)}});
        design.Receive({A, calls});
        EXPECT_EQ("N=new", MirrorsOf(design));
        EXPECT_EQ("N=new", AttributesOf(design.Get<DVQ_FeoNet>(Net.id)));
    });
}

TEST(PropertyMirror, StaysOneWhenItsPropertyComesAgainAfterALoad)
{
    Design first;
    first.Receive({Sheet, {Name("Sheet")}});
    first.Receive({{7, 22}, {Name("N"), Value("b"), Parent(Sheet)}}); // an attribute in its own right
    first.Receive({A, {Name("N"), Value("a"), Parent(Sheet)}});
    first.Receive({B, {Name("N"), Value("b"), Parent(Sheet)}});
    qor_ns::SCL::cStorageTree tree;
    first.Save(tree.GetRoot(), false);

    InEveryOrderOf({Name("N"), Value("a"), Parent(Sheet)}, [&](const std::vector<Call>& calls) {
        Design design;
        design.Load(tree.GetRoot());
        design.Receive({B, calls});
        EXPECT_EQ("N=b N=a N=a", MirrorsOf(design));
        design.Receive({{3, 1008}, {Name("N"), Value("third"), Parent(Sheet)}});
        design.Receive({A, {Name("N"), Value("c"), Parent(Sheet)}});
        EXPECT_EQ("N=b N=c N=a N=third", MirrorsOf(design));
    });
}

TEST(PropertyMirror, SharesItsNameAndOutlivesItsProperty)
{
    Design design;
    design.Receive({A, {Name("N"), Value("1"), Parent(Sheet)}});
    design.Receive({B, {Name("N"), Parent(Net)}});
    EXPECT_EQ(0, design.OnDeleteObject(A));
    EXPECT_EQ("N=1", MirrorsOf(design));

    DVQ_AttributeName name;
    name.GetFirst(&design);
    EXPECT_EQ(2, name.GetGoAttributeCount());
    EXPECT_FALSE(name.IsDictionary());
    DVQ_GoAttribute mirror;
    EXPECT_FALSE(design.Get<DVQ_FeoSheet>(1).GetGoAttributeByName(&mirror, "N"));
}

TEST(PropertyMirror, IsMadeAgainOnceDeleted)
{
    Design design;
    design.Receive({A, {Name("N"), Parent(Sheet)}});
    DVQ_GoAttribute mirror;
    mirror.GetFirst(&design);
    mirror.Delete();
    design.Receive({A, {Parent(Sheet), Name("N"), Value("1")}});
    EXPECT_EQ("N=1", MirrorsOf(design));
}

TEST(PropertyMirror, IsNotLeftWithoutAnOwnerThatAListenerDeletes)
{
    Design design;
    const OnNextMade listener(design, DVQ_GoAttribute::Facts, [&] { design.Get<DVQ_FeoSheet>(1).Delete(); });
    design.Receive({A, {Name("N"), Parent(Sheet), Value("1")}});
    EXPECT_EQ(0, DVQ_GoAttribute::GetCount(&design));
}
