/*
 * Sends properties to a design as updates made of Name, Value and Parent calls, and checks the
 * mirrors, the DVQ_GoAttribute objects that appear under the owners of each property. MirrorsOf
 * lists the attributes of a sheet as name=value pairs, and the tests compare this list after each
 * order of calls, after a reload and after deletions. One test sends random updates and compares
 * the design with a small model of its own.
 */
#include "platform/core/storage_tree.h"
#include "schema/general/AttributeName.h"
#include "schema/schematic/FeoNet.h"
#include "schema/schematic/FeoProperty.h"
#include "schema/schematic/FeoSheet.h"
#include "tests/schema/verification/findings.h"

#include <array>
#include <iterator>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <span>
#include <sstream>
#include <tuple>

using namespace findings;

namespace {

// Sheet, Net and A share the id 1 and differ in the type code alone, so each lookup by id must
// name the type as well. A and B are the properties, the others their owners.
const DVQ_UID Sheet(1, 1012), OtherSheet(2, 1012), Net(1, 1004), A(1, 1008), B(2, 1008);

Call Value(const char* value)
{
    return Text(92, value);
}

std::string MirrorsOf(const Design& design, DVQ_UID sheet = Sheet)
{
    return AttributesOf(design.Get<DVQ_FeoSheet>(sheet.id));
}

// Runs the check once for each order of the calls: 6 times for three calls, 24 times for four. The
// check has to make its own design each time, or one order would see what the last one left.
void InEveryOrderOf(const std::vector<Call>& calls, const std::function<void(const std::vector<Call>&)>& check)
{
    std::vector<int> order(calls.size());
    // The indexes must start in ascending order, because next_permutation stops after the last
    // order and would skip those before its start. Permuting indexes also spares the calls from
    // being comparable, and gives a short trace.
    std::iota(order.begin(), order.end(), 0);
    do {
        SCOPED_TRACE("in the order " + testing::PrintToString(order));
        std::vector<Call> ordered;
        for (const int next : order)
            ordered.push_back(calls[next]);
        check(ordered);
    } while (std::ranges::next_permutation(order).found);
}

// Takes a design through a save and a load. The given design is left to the caller, and the tree
// is gone on return, before the loaded design is used.
std::unique_ptr<Design> Reloaded(Design& design)
{
    qor_ns::SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    auto loaded = std::make_unique<Design>();
    loaded->Load(tree.GetRoot());
    return loaded;
}

// Makes an attribute directly through handles, without a property behind it. Its name "a" is also
// one that the random updates use, so a mirror that took over any attribute of the right name
// would change "a=host" and be noticed.
template <class Owner> void GiveAttributeOfTheHost(const Design& design, std::int64_t owner)
{
    DVQ_GoAttribute attribute;
    attribute.Create(&design);
    attribute.SetName("a");
    attribute.SetValue("host");
    design.Get<Owner>(owner).IncludeGoAttribute(attribute);
}

// The random test doesn't predict the order of attributes, so they are sorted, and a multiset
// still counts two equal ones. The list is split at white space, so names and values here must
// have none.
template <class Owner> std::multiset<std::string> SortedAttributesOf(const Design& design, std::int64_t owner)
{
    std::istringstream list(AttributesOf(design.Get<Owner>(owner)));
    return {std::istream_iterator<std::string>(list), {}};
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
    // An empty type stands for an owner that gets no mirror.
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
        // For an owner without a mirror, the name of the property must not leave an entry behind
        // either.
        EXPECT_EQ(*type ? 1 : 0, DVQ_AttributeName::GetCount(&design)) << code;
    }
}

TEST(PropertyMirror, FollowsWhatArrives)
{
    // Each row has the updates, then the list expected under Sheet and under OtherSheet. In the
    // first row the value 2 comes after both owners and must reach both mirrors. In the third the
    // name changes from N to M with the owner already there, and the one mirror is renamed instead
    // of a second one being made. In the fourth an empty name still makes a mirror, "=2", and the
    // repeated update changes it. In the sixth, naming Sheet twice gives one mirror.
    const std::tuple<std::vector<Update>, const char*, const char*> cases[] = {
        {{{A, {Value("1"), Name("N"), Parent(Sheet), Parent(OtherSheet), Value("2")}}}, "N=2", "N=2"},
        {{{A, {Parent(Sheet), Parent(OtherSheet), Name("N")}}}, "N=", "N="},
        {{{A, {Name("N"), Parent(Sheet), Value("1"), Name("M"), Value("2")}}}, "M=2", ""},
        {{{A, {Parent(Sheet), Name(""), Value("1")}}, {A, {Parent(Sheet), Name(""), Value("2")}}}, "=2", ""},
        {{{A, {Name("N"), Parent(Sheet)}}, {A, {Name("M"), Parent(Sheet), Value("1")}}}, "M=1", ""},
        {{{A, {Name("N"), Parent(Sheet), Parent(OtherSheet), Parent(Sheet), Value("1")}}}, "N=1", "N=1"},
        // Only the property's own plain relation counts.
        {{Relation(Sheet, A, AsStrongParent), {A, {Name("N")}}}, "", ""},
        {{Relation(Sheet, A, AsChild), {A, {Name("N")}}}, "", ""},
        // Owner and mirror last while the property does, and serve no other.
        {{{A, {Parent(Sheet)}}, {A, {Name("N")}}, {A, {Value("1")}}}, "N=1", ""},
        {{{A, {Parent(Sheet)}}, {B, {Name("M")}}, {A, {Name("N")}}}, "N=", ""},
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

// Whatever part of a property comes, in whatever order, also after a load.
TEST(PropertyMirror, HasThePresentNameAndValueUnderEachOwner)
{
    // What the test expects of a property: the last name and value sent, and the indexes in owners
    // that it was put under. Owners are only added, since a new Parent call doesn't end an earlier
    // one.
    struct Property {
        std::string name, value;
        std::set<int> owners;
    };
    const DVQ_UID owners[] = {Sheet, OtherSheet, Net};
    const char* const texts[] = {"a", "b", "c"};
    // The seed fixes the steps, so a failure can be repeated by its number. The loop ends after
    // the first seed that fails.
    for (int seed = 0; seed < 40 && !testing::Test::HasFailure(); ++seed) {
        std::mt19937 random(seed);
        auto design = std::make_unique<Design>();
        for (int i = 0; i < 3; ++i)
            design->Receive({owners[i], {Name(texts[i])}});
        GiveAttributeOfTheHost<DVQ_FeoSheet>(*design, Sheet.id);
        GiveAttributeOfTheHost<DVQ_FeoNet>(*design, Net.id);
        std::map<int, Property> properties;
        for (int step = 0; step < 20; ++step) {
            if (random() % 5 == 0) {
                design = Reloaded(*design);
                // A property that has no name yet is expected to be forgotten by a load, so its
                // value and owners leave the model too. Otherwise a name that comes later would be
                // expected to show them again.
                std::erase_if(properties, [](const auto& entry) { return entry.second.name.empty(); });
            }
            // With four ids and twenty steps, the same property comes again often, with other
            // parts.
            Update update{{std::int64_t(random() % 4), 1008}};
            Property& property = properties[int(update.object.id)];
            std::array parts{0, 1, 2};
            std::ranges::shuffle(parts, random);
            // Sends one to three of the parts, each at most once. If parts is 2, 0, 1 and two are
            // taken, the owner comes first, then the name, and the value stays what it was.
            for (const int part : std::span(parts).first(1 + random() % 3)) {
                const int choice = int(random() % 3);
                const Call calls[] = {Name(texts[choice]), Value(texts[choice]), Parent(owners[choice])};
                update.calls.push_back(calls[part]);
                if (part == 2)
                    property.owners.insert(choice);
                else
                    (part == 0 ? property.name : property.value) = texts[choice];
            }
            design->Receive(update);

            // In the order of owners: Sheet and Net hold an attribute of the host, OtherSheet
            // doesn't. A property named b with the value c under Sheet adds "b=c" to the first
            // set.
            std::multiset<std::string> expected[] = {{"a=host"}, {}, {"a=host"}};
            for (const auto& [uid, each] : properties)
                for (const int owner : each.owners)
                    if (!each.name.empty())
                        expected[owner].insert(each.name + "=" + each.value);
            EXPECT_EQ(expected[0], SortedAttributesOf<DVQ_FeoSheet>(*design, Sheet.id)) << seed << ", " << step;
            EXPECT_EQ(expected[1], SortedAttributesOf<DVQ_FeoSheet>(*design, OtherSheet.id)) << seed << ", " << step;
            EXPECT_EQ(expected[2], SortedAttributesOf<DVQ_FeoNet>(*design, Net.id)) << seed << ", " << step;
        }
    }
}

TEST(PropertyMirror, StaysOneWhenItsPropertyComesAgain)
{
    InEveryOrderOf({Name("N"), Value("new"), Parent(Sheet)}, [](const std::vector<Call>& calls) {
        Design design;
        // A and B start with the same name, value and owner, so only the property itself can tell
        // which mirror is meant. B must change the second one and A the first.
        design.Receive({A, {Name("N"), Value("old"), Parent(Sheet)}});
        design.Receive({B, {Name("N"), Value("old"), Parent(Sheet)}});
        // An update of the owner without any call must not part the mirrors from their properties.
        design.Receive({Sheet});
        design.Receive({B, calls});
        EXPECT_EQ("N=old N=new", MirrorsOf(design));
        design.Receive({A, calls});
        EXPECT_EQ("N=new N=new", MirrorsOf(design));
    });
}

TEST(PropertyMirror, TakesTheNewValueUnderEachOwnerThatComesAgain)
{
    // In some orders the value comes between the two owners, so one mirror is reached before it
    // and the other after it. Both must end with the new value.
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
    // It equals the mirror of B in name, value and owner, and stands before it. A search by these
    // after the load would find this one first, and the update of B would change the wrong
    // attribute.
    first.Receive({{7, 22}, {Name("N"), Value("b"), Parent(Sheet)}}); // an attribute in its own right
    first.Receive({A, {Name("N"), Value("a"), Parent(Sheet)}});
    first.Receive({B, {Name("N"), Value("b"), Parent(Sheet)}});
    qor_ns::SCL::cStorageTree tree;
    first.Save(tree.GetRoot(), false);

    // The tree is saved once, and each order loads a design of its own from it.
    InEveryOrderOf({Name("N"), Value("a"), Parent(Sheet)}, [&](const std::vector<Call>& calls) {
        Design design;
        design.Load(tree.GetRoot());
        design.Receive({B, calls});
        EXPECT_EQ("N=b N=a N=a", MirrorsOf(design));
        // By now the mirrors of A and B are equal as well. The new property must get a mirror of
        // its own, and A must still find the second in the list.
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
    // The two mirrors are under different owners and one has lost its property, yet both count for
    // the same entry. Unlike an attribute sent for itself, a mirror doesn't mark the entry as a
    // dictionary one.
    EXPECT_EQ(2, name.GetGoAttributeCount());
    EXPECT_FALSE(name.IsDictionary());
    DVQ_GoAttribute mirror;
    // The list of the sheet shows the mirror, but a search by name must not find it.
    EXPECT_FALSE(design.Get<DVQ_FeoSheet>(1).GetGoAttributeByName(&mirror, "N"));
}

TEST(PropertyMirror, IsTakenOverByTheNextPropertyOfItsName)
{
    // The first mirror has lost A, while the second still serves B and must stay old. A property
    // named N takes the free one, be it A again or a new id. One named M finds none that fits and
    // gets a third.
    const struct {
        DVQ_UID uid;
        const char *name, *mirrors;
    } cases[] = {{A, "N", "N=new N=old"}, {{3, 1008}, "N", "N=new N=old"}, {A, "M", "N=old N=old M=new"}};
    for (const auto& next : cases)
        for (const std::string event : {"", "loaded", "deleted by the host"})
            InEveryOrderOf({Name(next.name), Value("new"), Parent(Sheet)}, [&](const std::vector<Call>& calls) {
                auto design = std::make_unique<Design>();
                design->Receive({Sheet, {Name("Sheet")}});
                for (const DVQ_UID property : {A, B})
                    design->Receive({property, {Name("N"), Value("old"), Parent(Sheet)}});
                // A is deleted in all three events: by the host here, otherwise by the client, and
                // for "loaded" a reload follows that.
                if (event == "deleted by the host")
                    design->Find(A)->Delete();
                else
                    design->OnDeleteObject(A);
                if (event == "loaded")
                    design = Reloaded(*design);
                design->Receive({next.uid, calls});
                EXPECT_EQ(next.mirrors, MirrorsOf(*design));
            });
}

TEST(PropertyMirror, GoesWithItsOwner)
{
    Design design;
    design.Receive({Sheet, {Name("Sheet")}});
    design.Receive({Net, {Name("Net")}});
    design.Receive({A, {Name("N"), Parent(Sheet), Parent(Net)}});
    // The copy is made before anything is deleted, so both designs start with two mirrors. The one
    // under Net must remain in each.
    const auto loaded = Reloaded(design);
    for (Design* each : {&design, loaded.get()}) {
        EXPECT_EQ(0, each->OnDeleteObject(Sheet));
        EXPECT_EQ(1, DVQ_GoAttribute::GetCount(each));
    }
}

TEST(PropertyMirror, IsMadeAgainOnceDeleted)
{
    Design design;
    design.Receive({A, {Name("N"), Parent(Sheet)}});
    DVQ_GoAttribute mirror;
    mirror.GetFirst(&design);
    mirror.Delete();
    // The owner comes before the name here, so the new mirror can be made only at the second call,
    // and the value must then reach it.
    design.Receive({A, {Parent(Sheet), Name("N"), Value("1")}});
    EXPECT_EQ("N=1", MirrorsOf(design));
}

TEST(PropertyMirror, IsNotLeftWithoutAnOwnerThatAListenerDeletes)
{
    Design design;
    // Name and owner are both known at the Parent call, so the sheet goes while its mirror is
    // being made. The value still follows and must neither fail on the lost mirror nor leave one
    // without an owner.
    const OnNextMade listener(design, DVQ_GoAttribute::Facts, [&] { design.Get<DVQ_FeoSheet>(1).Delete(); });
    design.Receive({A, {Name("N"), Parent(Sheet), Value("1")}});
    EXPECT_EQ(0, DVQ_GoAttribute::GetCount(&design));
}
