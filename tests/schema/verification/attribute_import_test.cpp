/*
 * Checks how the XML text of a violation or a result becomes attributes of it, and how those
 * attributes find or make the design objects they refer to. Tests send messages to a Design as a
 * client would, then compare flat lists of attributes and objects or count them. A text takes
 * effect only when the finding already has its category, so the fixture sends the definitions
 * first, then the finding with its parent, and texts last. Where a test sends several texts, the
 * later ones meet the objects, names and references that the earlier ones left.
 */
#include "schema/analysis/ElecNet.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVia.h"
#include "schema/board/Stackup.h"
#include "tests/schema/verification/findings.h"

#include <array>

using namespace findings;

namespace {

template <class Kind> class FindingTexts : public testing::Test {
protected:
    using Finding = typename Kind::Finding;
    using Category = typename Kind::Category;

    FindingTexts() { Start(); }

    // Puts a fresh design in place of the old one, holding category 1 and finding 1, which has no
    // text yet. A handle taken from the former design must not be used afterwards.
    void Start()
    {
        design = std::make_unique<Design>();
        // The cases show what each definition leads to: Net and Other share a value and both refer
        // to physical nets, '7 wide' still makes Pin refer to a pin, while Gap's 8 and Word's text
        // lead to no reference. Free is left undeclared, and several cases depend on that.
        design->Receive({Uid<Category>(1),
                         {Items(Kind::DefinitionsCode, "<Signal value='36'/><Net value='5'/><Other value='5'/>"
                                                       "<Part value='6'/><Pin value='7 wide'/><Layer value='41'/>"
                                                       "<Via value='21'/><Gap value='8'/><Word value='net'/>")}});
        design->Receive({Uid<Finding>(1), {Parent(Uid<Category>(1))}});
    }
    // Names no parent, so the text is read against the category that the finding already has. It
    // always goes to finding 1, which makes a second call an update.
    void Send(const std::string& items) { design->Receive({Uid<Finding>(1), {Items(Kind::TextCode, items)}}); }
    Finding Found() const { return design->template Get<Finding>(1); }

    // "ElectricalNet:CLK#7(A B) PhysicalNet:A PhysicalNet:B": with their UIDs and nets.
    std::string DesignObjects() const
    {
        // The order of these calls is the order of types in the expected lists: electrical nets
        // come first, vias last.
        std::string list;
        List<DVQ_ElecNet>(list);
        List<DVQ_BeoNet>(list);
        List<DVQ_BeoComponent>(list);
        List<DVQ_BeoPin>(list);
        List<DVQ_BeoLayer>(list);
        List<DVQ_BeoVia>(list);
        return list;
    }

    // Makes an object directly in the design, as a user's would be, rather than through a client's
    // message. It has no UID until a test sets one.
    template <class T> T Make(const char* name)
    {
        T object;
        object.Create(design.get());
        object.SetName(name);
        return object;
    }

    std::unique_ptr<Design> design;

private:
    template <class T> void List(std::string& list) const
    {
        // GetNext moves the object on from its present position, so a newly constructed one starts
        // at the first of its type.
        for (T object; object.GetNext(design.get());) {
            if (object.GetName() == "(All layers)")
                continue;
            Append(list, object.GetTypeTitle() + ":" + object.GetName());
            // An object without a UID gets no number, so "PhysicalNet:A" and "PhysicalNet:A#7"
            // tell apart nets made without and with one.
            if (std::int64_t uid; object.GetUID(uid))
                list += "#" + std::to_string(uid);
            // Decided at compile time, so the other types needn't have a GetNextBeoNet that takes
            // a net.
            if constexpr (std::is_same_v<T, DVQ_ElecNet>) {
                std::string nets;
                for (DVQ_BeoNet net; object.GetNextBeoNet(&net);)
                    Append(nets, net.GetName());
                // The brackets stand even around nothing: "ElectricalNet:CLK()" is an electrical
                // net that has lost its nets.
                list += "(" + nets + ")";
            }
        }
    }
};

} // namespace

TYPED_TEST_SUITE(FindingTexts, BothKinds);

TYPED_TEST(FindingTexts, BecomeAttributesThatReferToDesignObjects)
{
    // Names B before A, yet the lists expect "(A B)" and physical net A ahead of B, so the order
    // in the text doesn't count.
    const char* const clock = "<Signal value='CLK'><Nets><B/><A/></Nets></Signal>";
    // Some results are easily missed. A type makes an electrical net only for an undeclared name:
    // Free='S' with type ElectricalNet makes S and its net A but no reference, and Gap='S' with
    // the same type makes nothing. A Signal without Nets keeps the nets it had, an empty Nets
    // takes them out, and a net taken out stays in the design.
    const struct {
        // Sent in turn to one design, so the second text of a case is an update of the first. Only
        // the state after the last one is compared.
        std::vector<const char*> texts;
        // In order of first appearance. Gap=3, Free=x, Gap=4 gives "Gap=4 Free=x": the later value
        // wins but the place stays. An empty value keeps the attribute and drops its reference.
        const char* attributes;
        // A UID is given only when a net is made, is unique within its type, and must be a whole
        // 64-bit number. With nets A and B and via V all sent as 7, A and V get it while B goes
        // without. '7x' and 99999999999999999999 are passed over, but 5000000000 is taken.
        const char* objects;
    } cases[] = {
        // Attributes
        {{"<Gap value='3'/><Free value='x'/><Word value='y'/>"}, "Gap=3 Free=x Word=y", ""},
        {{"<Gap value='3'/><Free value='x'/><Gap value='4'/>"}, "Gap=4 Free=x", ""},
        {{"<Gap value='3'/><Free value='x'/>", "<New value='n'/><Gap value='4'/>"}, "Gap=4 Free=x New=n", ""},
        {{"<Gap value='3'/><Net/>"}, "Gap=3 Net=", ""},
        {{"<item name='Gap [mm]' value='a &lt; b'/>"}, "Gap [mm]=a < b", ""},
        // Kinds
        {{"<Signal value='S' uid='1'/>"}, "Signal=S>ElectricalNet:S", "ElectricalNet:S#1()"},
        {{"<Net value='N' uid='2'/>"}, "Net=N>PhysicalNet:N", "PhysicalNet:N#2"},
        {{"<Part value='U1' uid='3'/>"}, "Part=U1>BeoComponent:U1", "BeoComponent:U1#3"},
        {{"<Pin value='U1.1' uid='4'/>"}, "Pin=U1.1>BeoPin:U1.1", "BeoPin:U1.1#4"},
        {{"<Layer value='Top' uid='5'/>"}, "Layer=Top>BeoLayer:Top", "BeoLayer:Top"},
        {{"<Via value='V' uid='6'/>"}, "Via=V>BeoVia:V", "BeoVia:V#6"},
        {{"<Free value='S' type='ElectricalNet'><Nets><A/></Nets></Free>"},
         "Free=S",
         "ElectricalNet:S(A) PhysicalNet:A"},
        {{"<Free value='N' type='PhysicalNet'/>"}, "Free=N", ""},
        {{"<Gap value='S' type='ElectricalNet'/>"}, "Gap=S", ""},
        // References
        {{"<Net value='A'/><Other value='A'/>"}, "Net=A>PhysicalNet:A Other=A>PhysicalNet:A", "PhysicalNet:A"},
        {{"<Net value='A'/>", "<Net value='B'/>"}, "Net=B>PhysicalNet:B", "PhysicalNet:A PhysicalNet:B"},
        {{"<Net value='A'/>", "<Net value=''/>"}, "Net=", "PhysicalNet:A"},
        {{"<Layer value=''/><Signal value=''><Nets><A/></Nets></Signal>"}, "Layer= Signal=", ""},
        // UIDs
        {{"<Net value='A'/>", "<Net value='A' uid='7'/>"}, "Net=A>PhysicalNet:A", "PhysicalNet:A"},
        {{"<Net value='A' uid='7'/><Net value='B' uid='7'/><Via value='V' uid='7'/>"},
         "Net=B>PhysicalNet:B Via=V>BeoVia:V",
         "PhysicalNet:A#7 PhysicalNet:B BeoVia:V#7"},
        {{"<Net value='A' uid='x'/><Net value='B' uid='7x'/><Net value='C' uid=''/>"
          "<Net value='D' uid='99999999999999999999'/><Net value='E' uid='5000000000'/>"},
         "Net=E>PhysicalNet:E",
         "PhysicalNet:A PhysicalNet:B PhysicalNet:C PhysicalNet:D PhysicalNet:E#5000000000"},
        // The nets of an electrical net
        {{clock, "<Signal value='CLK'><Nets><C/><B/><C/></Nets></Signal>"},
         "Signal=CLK>ElectricalNet:CLK",
         "ElectricalNet:CLK(B C) PhysicalNet:A PhysicalNet:B PhysicalNet:C"},
        {{clock, "<Signal value='CLK'/>"},
         "Signal=CLK>ElectricalNet:CLK",
         "ElectricalNet:CLK(A B) PhysicalNet:A PhysicalNet:B"},
        {{clock, "<Signal value='CLK'><Nets/></Signal>"},
         "Signal=CLK>ElectricalNet:CLK",
         "ElectricalNet:CLK() PhysicalNet:A PhysicalNet:B"},
        {{"<Signal value='P'><Nets><item name='3V3'/><item name='+5V'/><item name='D[0]'/></Nets></Signal>"},
         "Signal=P>ElectricalNet:P",
         "ElectricalNet:P(+5V 3V3 D[0]) PhysicalNet:+5V PhysicalNet:3V3 PhysicalNet:D[0]"},
        {{"<Net value='N'><Nets><A/></Nets></Net>"}, "Net=N>PhysicalNet:N", "PhysicalNet:N"},
    };
    for (const auto& [texts, attributes, objects] : cases) {
        // Names the failing case by its last text, so a case needs at least one.
        SCOPED_TRACE(texts.back());
        // Without a new design, the objects of the case before would show up in the list.
        this->Start();
        for (const char* text : texts)
            this->Send(text);
        EXPECT_EQ(attributes, AttributesOf(this->Found()));
        EXPECT_EQ(objects, this->DesignObjects());
    }
}

// The name decides first and the UID only chooses among objects that bear it. With no UID given,
// an object that the attribute already refers to is kept as long as its name fits.
TYPED_TEST(FindingTexts, ChooseAmongObjectsOfOneNameByTheirUID)
{
    // Components 1 and 2 are both T, and 3 is R1.
    for (const int id : {1, 2, 3})
        this->design->Receive({Uid<DVQ_BeoComponent>(id), {Name(id == 3 ? "R1" : "T")}});
    // Both layers are called Top within their own stackups, so a plain 'Top' fits either of them.
    for (const int id : {1, 2}) {
        auto layer = this->template Make<DVQ_BeoLayer>(id == 1 ? "A.Top" : "B.Top");
        layer.SetUID(id);
        this->template Make<DVQ_Stackup>(id == 1 ? "A" : "B").IncludeBeoLayer(layer);
    }
    // The steps build on each other. The plain T gives component 1 at first but 2 in the third
    // step, because the second had chosen 2. T with UID 3 falls back to component 1, since 3 is
    // R1, and R1 with UID 1 gives 3, since the name outweighs the number.
    const struct {
        const char* text;
        std::int64_t component;
        std::int64_t layer;
    } steps[] = {
        {"<Part value='T'/><Layer value='Top'/>", 1, 1},
        {"<Part value='T' uid='2'/><Layer value='Top' uid='2'/>", 2, 2},
        {"<Part value='T'/><Layer value='Top'/>", 2, 2},
        {"<Gap value='0.1'/>", 2, 2},
        {"<Part value='T' uid='3'/>", 1, 2},
        {"<Part value='R1' uid='1'/><Layer value='B.Top' uid='1'/>", 3, 2},
    };
    for (const auto& [text, component, layer] : steps) {
        this->Send(text);
        // Index 1 takes the UID of what Layer refers to and index 0 that of any other reference,
        // here Part's. A missing reference leaves -1, which no step expects.
        std::int64_t uids[] = {-1, -1};
        for (DVQ_GoAttribute attribute; this->Found().GetNextGoAttribute(&attribute);)
            if (sdb::cHandle object; attribute.GetReferenceHandle(object))
                object.GetHandle()->GetUID(uids[attribute.GetName() == "Layer"]);
        EXPECT_EQ(component, uids[0]) << text;
        EXPECT_EQ(layer, uids[1]) << text;
    }
    // Neither a UID that doesn't fit nor a name borne twice has made another component.
    EXPECT_EQ(3, DVQ_BeoComponent::GetCount(this->design.get()));
}

// A text goes on meaning the objects under the names by which the client sent them, whatever a
// user calls them since.
TYPED_TEST(FindingTexts, MeanTheObjectsThatClientsKnowByTheirNames)
{
    Design& design = *this->design;
    // The temporary array holds pointers to string literals, so the name picked from it outlives
    // the array.
    for (const int id : {1, 2, 3})
        design.Receive({Uid<DVQ_BeoNet>(id), {Name(std::array{"A", "B", "GND"}[id - 1])}});
    design.Receive({Uid<DVQ_BeoComponent>(1), {Name("U1")}});
    design.Receive({Uid<DVQ_BeoPin>(1), {Name("1"), Parent(Uid<DVQ_BeoComponent>(1))}});
    auto stackup = this->template Make<DVQ_Stackup>("S");
    design.Receive({Uid<DVQ_BeoLayer>(1), {Name("Top")}});
    auto layer = design.template Get<DVQ_BeoLayer>(1);
    stackup.IncludeBeoLayer(layer);
    this->Send("<Gap value='3'/><Signal value='CLK'><Nets><A/></Nets></Signal>");

    // Nets 1 and 2 swap names. A search by present names would still find a net for 'A', but the
    // wrong one, which the UIDs in the list below would show.
    for (const int id : {1, 2, 3})
        design.template Get<DVQ_BeoNet>(id).SetName(std::array{"B", "A", "Ground"}[id - 1]);
    design.template Get<DVQ_BeoComponent>(1).SetName("CPU");
    design.template Get<DVQ_BeoPin>(1).SetName("CLK");
    layer.SetName("Front");
    // An attribute that isn't set yet makes GetNextGoAttribute give the first one, which is Gap
    // because the text named it first.
    DVQ_GoAttribute gap;
    this->Found().GetNextGoAttribute(&gap);
    gap.SetName("Distance");

    // The second round must find what the first one used: 'A' gives the net now called B, Gap's
    // value lands in Distance, and no object is added.
    for (int round = 0; round < 2; ++round) {
        this->Send("<Gap value='4'/><Signal value='CLK'><Nets><A/><GND/></Nets></Signal><Net value='A'/>"
                   "<Other value='GND'/><Part value='U1'/><Pin value='U1.1'/><Layer value='Top'/>");
        EXPECT_EQ("Distance=4 Signal=CLK>ElectricalNet:CLK Net=A>PhysicalNet:B Other=GND>PhysicalNet:Ground "
                  "Part=U1>BeoComponent:CPU Pin=U1.1>BeoPin:CPU.CLK Layer=Top>BeoLayer:S.Front",
                  AttributesOf(this->Found()));
        EXPECT_EQ("ElectricalNet:CLK(B Ground) PhysicalNet:B#1 PhysicalNet:A#2 PhysicalNet:Ground#3 "
                  "BeoComponent:CPU#1 BeoPin:CPU.CLK#1 BeoLayer:S.Front#1",
                  this->DesignObjects());
    }
    // The client knows nothing of the user's names, and may have others that bear them.
    for (int round = 0; round < 2; ++round) {
        this->Send("<Net value='Ground'/><Pin value='CPU.CLK'/>");
        // Three nets were received and 'Ground' makes a fourth, since the client knew net 3 as
        // GND. The second round finds that fourth net again.
        EXPECT_EQ(4, DVQ_BeoNet::GetCount(&design));
        EXPECT_EQ(2, DVQ_BeoPin::GetCount(&design));
    }
}

// A reference survives a change of definitions as long as the value stays the same. It goes when a
// new value comes that no longer names an object.
TYPED_TEST(FindingTexts, ReferToNothingOnceANewValueNamesNothing)
{
    using Category = typename TypeParam::Category;
    // Redefines Net alone. The definitions that it doesn't mention stay, so Other still refers to
    // nets.
    const Call undeclared = Items(TypeParam::DefinitionsCode, "<Net value='0'/>");
    this->Send("<Net value='A'/>");
    this->design->Receive({Uid<Category>(1), {undeclared}});
    this->Send("<Net value='A'/>");
    EXPECT_EQ("Net=A>PhysicalNet:A", AttributesOf(this->Found()));
    this->Send("<Net value='B'/>");
    EXPECT_EQ("Net=B", AttributesOf(this->Found()));

    this->Send("<Other value='A'/>");
    // Category 2 is not received in this test. The new value of Other then refers to nothing,
    // although its item gives a type.
    this->design->Receive({Uid<typename TypeParam::Finding>(1), {Parent(Uid<Category>(2))}});
    this->Send("<Other value='S' type='ElectricalNet'/>");
    EXPECT_EQ("Net=B Other=S", AttributesOf(this->Found()));
}

TYPED_TEST(FindingTexts, AreOnlyStoredWhenMalformedOrAheadOfTheCategory)
{
    using Finding = typename TypeParam::Finding;
    // The last text breaks off only after a valid Net item. Nothing may come of that item either,
    // so a text has to be read to its end before it changes the design.
    for (const char* text : {"", "no XML", "<F><Net value='A'/>", "<F><Net value='A'/><Gap value=3/></F>"}) {
        this->design->Receive({Uid<Finding>(1), {Text(TypeParam::TextCode, text)}});
        EXPECT_EQ(text, (this->Found().*TypeParam::GetText)());
        EXPECT_EQ("", AttributesOf(this->Found()) + this->DesignObjects()) << text;
    }

    // The text comes ahead of the parent within one message, so it is stored while the category is
    // still unknown. Sending it once more, with the parent in place, gives the attribute.
    const Call text = Items(TypeParam::TextCode, "<Net value='A'/>");
    this->design->Receive({Uid<Finding>(2), {text, Parent(Uid<typename TypeParam::Category>(1))}});
    const auto late = this->design->template Get<Finding>(2);
    EXPECT_EQ("", AttributesOf(late) + this->DesignObjects());
    EXPECT_EQ(2, text(*this->design)); // none is current
    this->design->Receive({Uid<Finding>(2), {text}});
    EXPECT_EQ("Net=A>PhysicalNet:A", AttributesOf(late));
}

TYPED_TEST(FindingTexts, MakeNothingForItemsWithoutAName)
{
    const char* const text = "<item name='' value='x'/><Signal value='S'><Nets><item name=''/></Nets></Signal>";
    this->Send(text);
    // What the first sending gives isn't laid down here, only that the second adds nothing to it.
    const std::string first = AttributesOf(this->Found()) + this->DesignObjects();
    this->Send(text);
    EXPECT_EQ(first, AttributesOf(this->Found()) + this->DesignObjects());
}

// Else the next session would have it again.
TYPED_TEST(FindingTexts, MakeNothingThatAUserHasDeleted)
{
    this->design->Receive({Uid<DVQ_BeoNet>(1), {Name("A")}});
    this->design->template Get<DVQ_BeoNet>(1).Delete();
    // Asks for the deleted net in three ways: by name, by name and UID, and as a member of an
    // electrical net. The values are kept, but no net comes back and S stays empty.
    this->Send("<Net value='A'/><Other value='A' uid='1'/><Signal value='S'><Nets><A/></Nets></Signal>");
    EXPECT_EQ("Net=A Other=A Signal=S>ElectricalNet:S", AttributesOf(this->Found()));
    EXPECT_EQ("ElectricalNet:S()", this->DesignObjects());
}

// A text that names only Gap leaves the rest alone: Net follows its renamed object but keeps the
// value A, Other has lost its deleted net, and Late gets no reference although it has been
// declared since.
TYPED_TEST(FindingTexts, LeaveTheAttributesThatTheyDoNotNameAsTheyAre)
{
    this->Send("<Net value='A'/><Other value='B'/><Late value='C'/>");
    this->design->Receive(
        {Uid<typename TypeParam::Category>(1), {Items(TypeParam::DefinitionsCode, "<Late value='5'/>")}});
    DVQ_BeoNet net;
    net.GetByName(this->design.get(), "A");
    net.SetName("renamed");
    net.GetByName(this->design.get(), "B");
    net.Delete();

    this->Send("<Gap value='3'/>");
    EXPECT_EQ("Net=A>PhysicalNet:renamed Other=B Late=C Gap=3", AttributesOf(this->Found()));
    EXPECT_EQ("PhysicalNet:renamed", this->DesignObjects());
}

TYPED_TEST(FindingTexts, AreReadAlikeAmongManyAttributes)
{
    std::string definitions, items, attributes;
    for (int i = 0; i < 100; ++i) {
        // Odd numbers are declared with a value that leads to a net, even ones without. So A0
        // reads "A0=N" and A1 reads "A1=N>PhysicalNet:N", all of the odd ones sharing one net.
        const std::string name = "A" + std::to_string(i);
        definitions += "<" + name + (i % 2 ? " value='5'/>" : "/>");
        items += "<" + name + " value='N'/>";
        Append(attributes, name + (i % 2 ? "=N>PhysicalNet:N" : "=N"));
    }
    const std::int64_t before = DVQ_GoAttribute::GetCount(this->design.get());
    for (int round = 0; round < 2; ++round) {
        this->design->Receive({Uid<typename TypeParam::Category>(1), {Items(TypeParam::DefinitionsCode, definitions)}});
        this->Send(items + "<Free value='N'/>");
        EXPECT_EQ(attributes + " Free=N", AttributesOf(this->Found()));
        // 100 new definitions, 100 attributes of the finding and Free make 201. The second round
        // must find all of them again.
        EXPECT_EQ(before + 201, DVQ_GoAttribute::GetCount(this->design.get()));
    }
}

TYPED_TEST(FindingTexts, FindALayerWithoutTheNameOfItsStackup)
{
    // An empty stackup made first, so the layer's own stackup isn't the first in the design.
    this->template Make<DVQ_Stackup>("Flex");
    auto layer = this->template Make<DVQ_BeoLayer>("Top");
    this->template Make<DVQ_Stackup>("DEFAULT_STACKUP").IncludeBeoLayer(layer);
    layer.SetName("Top");
    this->Send("<Layer value='Top'/>");
    EXPECT_EQ("Layer=Top>BeoLayer:DEFAULT_STACKUP.Top", AttributesOf(this->Found()));
    EXPECT_EQ("BeoLayer:DEFAULT_STACKUP.Top", this->DesignObjects());
}

TYPED_TEST(FindingTexts, TakeFromAnElectricalNetItsOwnNetsAlsoWhereOthersBearTheirNames)
{
    // These two belong to no electrical net but bear the names of nets that S has.
    this->template Make<DVQ_BeoNet>("A");
    this->template Make<DVQ_BeoNet>("B");
    auto signal = this->template Make<DVQ_ElecNet>("S");
    for (const char* name : {"A", "A", "", "B"}) {
        auto net = this->template Make<DVQ_BeoNet>(name);
        signal.IncludeBeoNet(net);
    }
    // Both nets called A and the nameless one must leave S, which keeps a single B. Taking out one
    // net for each name would leave too many.
    this->Send("<Signal value='S'><Nets><B/></Nets></Signal>");
    EXPECT_EQ(1, signal.GetBeoNetCount());
    EXPECT_TRUE(this->DesignObjects().starts_with("ElectricalNet:S(B) "));
}

TYPED_TEST(FindingTexts, LeaveNoAttributeBehindWhenTheFindingGoes)
{
    // Holds for each design that Start makes, since they all get the same definitions.
    const std::int64_t definitions = DVQ_GoAttribute::GetCount(this->design.get());
    const char* const text = "<Gap value='3'/><Net value='A'/><Free value='x'/>";
    for (const sdb::TypeFacts* made : {&SDB_BeoNet::Facts, &SDB_GoAttribute::Facts}) {
        this->Start();
        // The finding is deleted in the middle of reading its text, once as a net is made and once
        // as an attribute is. No attribute may be added afterwards, as it would have no owner. The
        // listener goes at the end of each pass, before Start replaces the design.
        const OnNextMade listener(*this->design, *made, [&] { this->Found().Delete(); });
        this->Send(text);
        EXPECT_FALSE(this->Found().IsValid());
        EXPECT_EQ(definitions, DVQ_GoAttribute::GetCount(this->design.get())) << made->name;
    }

    this->Start();
    // This Gap is an object that the client sent itself. The text gives it the value 3, and unlike
    // the attributes that the text made, it stays when the finding is deleted.
    this->design->Receive({Uid<DVQ_GoAttribute>(7), {Name("Gap"), Parent(Uid<typename TypeParam::Finding>(1))}});
    this->Send(text);
    this->Found().Delete();
    EXPECT_EQ(definitions + 1, DVQ_GoAttribute::GetCount(this->design.get()));
    EXPECT_EQ("3", this->design->template Get<DVQ_GoAttribute>(7).GetValue());
}
