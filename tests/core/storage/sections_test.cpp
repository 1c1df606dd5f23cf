/*
 * Fills a design with objects of the types that have a section, saves it, loads it again and
 * compares what is there as lines of text. The table of types drives both sides: Fill gives
 * objects parents, values and shapes drawn from one running number, and Described turns what is
 * then present into facts. The ComesBack overloads decide which types, properties and parents
 * count in the comparison, and ExpectSame makes it without regard to order. Further tests cover
 * saving over an inherited document, the order of the sections, a database without geometry
 * layers, and sections that are passed over.
 */
#include "schema/board/BeoTrace.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "tests/platform/database/geometry/figures.h"
#include "tests/schema/documents.h"

#include <algorithm>

using namespace documents;
using namespace qor_ns;
using sdb::AnyHandle;
using sdb::ChildFacts;
using sdb::iDBObject;
using sdb::Kind;
using sdb::ParentFacts;
using sdb::PropertyFacts;
using sdb::TypeFacts;
using sdb::Value;

namespace {

// Types that fail this still get objects and values from Fill, so they are saved with the rest,
// but Described has no lines for them.
bool ComesBack(const TypeFacts& type)
{
    return type.section && type.saves == TypeFacts::Saves::All;
}

// A name counts even if it has no item of its own in the section.
bool ComesBack(const PropertyFacts& property)
{
    return property.isStored && (property.hasItem || property.name == std::string("Name"));
}

bool ComesBack(const ParentFacts& parent)
{
    return parent.item && !parent.isItemReadOnly;
}

// The holder must list the relation among its children, since the result of the search is
// dereferenced unchecked. For a parent behind a link, callers pass the type itself, otherwise the
// parent's type.
const ChildFacts& RelationOf(const TypeFacts& holder, const ParentFacts& parent)
{
    return *std::ranges::find(holder.children, parent.relation, &ChildFacts::id);
}

std::string NameOf(const iDBObject* object)
{
    SYS_String name;
    object->GetName(name);
    return object->GetTypeID()->key + (" " + name);
}

// One that storage keeps as it is, and that differs from the present one.
Value Distinct(const PropertyFacts& property, const Value& present, int number)
{
    switch (property.kind) {
    case Kind::Bool:
        return !std::get<bool>(present);
    case Kind::Flag:
        // Adds 1 or 2 within the three states, so the result differs from a present state of 0 to
        // 2. With 1 present and number 5 it is (1 + 1 + 1) % 3 = 0.
        return (std::get<int>(present) + 1 + number % 2) % 3;
    case Kind::Enum: {
        // The list of names ends with a null entry.
        int count = 0;
        while (property.names[count])
            ++count;
        // The step lies between 1 and count - 1 and so never makes a full turn. With four names, 1
        // present and number 7 it is (1 + 1 + 1) % 4 = 3. A negative present value counts as 0,
        // and fewer than two names must be caught first, as one name would mean a remainder by
        // zero.
        return count < 2 ? 0 : (std::max(std::get<int>(present), 0) + 1 + number % (count - 1)) % count;
    }
    case Kind::Int:
        return -number;
    case Kind::Short:
        return std::int16_t(number);
    case Kind::Int64:
        // The low 32 bits are zero, so a value cut down to an int on its way would come back as 0.
        return std::int64_t(number) << 32;
    case Kind::Double:
        // Unless the number divides by three, this has no exact binary form, and a text with too
        // few digits would come back as another double.
        return number / 3.0;
    case Kind::Text:
        // A leading blank, characters that markup needs escaped, one outside ASCII and a tab at
        // the end show up trimming and wrong escaping.
        return SYS_String(" <\"µ&" + std::to_string(number) + "\t");
    case Kind::Measure:
        return DVQ_Measure(number);
    case Kind::DMeasure:
        return DVQ_DMeasure(number + 0.5);
    case Kind::Angle:
        return DVQ_Angle(number);
    case Kind::Point:
        // The coordinates differ in sign and size, so swapping them would be noticed.
        return DVQ_Point(number, -number - 1);
    case Kind::IPoint:
        return SYS_Point{-number, number + 1};
    case Kind::Uid:
        return DVQ_UID(std::int64_t(number) << 32, std::int16_t(number));
    }
    return {};
}

std::string Shown(const Value& value)
{
    std::ostringstream text;
    // 17 significant digits tell any two doubles apart. The semicolon after each part keeps 1;23;
    // distinct from 12;3;.
    text.precision(17);
    const auto show = [&](const auto& known) { sdb::ForParts(known, [&](auto part, int) { text << part << ';'; }); };
    std::visit(show, value);
    return text.str();
}

// A design with three objects of every type that has a section.
class EveryStoredType : public Documents {
protected:
    EveryStoredType()
    {
        // All objects must exist before the first Fill, because Relate looks up parents among
        // types that may come later in the table.
        for (const TypeFacts* type : sdb::AllTypes)
            for (int i = 0; type->section && i < Count; ++i) {
                iDBObject* const object = design->Create(type->id);
                if (type->hasUID)
                    object->SetUID(++m_number);
            }
        // Step 1 gives the object at place 0 parents at place 1, and the one at place 2 parents at
        // place 0.
        for (int i = 0; i < Count; ++i)
            Fill(i, 1);
    }

    // Changes all there is of the objects at one place. Their parents are those so many places further on. They come
    // first: a new status goes on to the group in which the rule is by then.
    void Fill(int place, int step)
    {
        for (const TypeFacts* type : sdb::AllTypes)
            if (iDBObject* object = type->section ? At(*type, place) : nullptr) {
                for (const ParentFacts& parent : type->parents)
                    if (ComesBack(parent))
                        Relate(*type, *object, parent, (place + step) % Count);
                FillValues(AnyHandle(*type, object));
                if (type->hasShape)
                    FillShape(*object);
            }
    }

    // A line for each thing that comes back.
    Lines Described() const
    {
        // Goes on until At finds no further object, rather than up to Count, so that objects which
        // loading has made twice appear as surplus lines.
        Lines lines;
        for (const TypeFacts* type : sdb::AllTypes)
            for (int i = 0; iDBObject* object = ComesBack(*type) ? At(*type, i) : nullptr; ++i)
                for (const std::string& fact : FactsOf(AnyHandle(*type, object)))
                    lines.push_back(NameOf(object) + ": " + fact);
        return lines;
    }

    // Takes copies because set_difference needs both sides sorted. Repeated lines count: one
    // expected twice and found once is reported as missing once.
    static void ExpectSame(Lines expected, Lines actual)
    {
        std::ranges::sort(expected);
        std::ranges::sort(actual);
        Lines missing, surplus;
        std::ranges::set_difference(expected, actual, std::back_inserter(missing));
        std::ranges::set_difference(actual, expected, std::back_inserter(surplus));
        EXPECT_EQ(Lines(), missing);
        EXPECT_EQ(Lines(), surplus);
    }

    // Apart from the sections that are never read back.
    Lines SavedItems()
    {
        Lines lines = SaveAll();
        // The slash after the key keeps a section from matching another whose key merely starts
        // alike, as BeoNet and BeoNetClass do.
        std::erase_if(lines, [](const std::string& line) {
            return std::ranges::any_of(sdb::AllTypes, [&](const TypeFacts* type) {
                return type->saves == TypeFacts::Saves::OnlyInFull &&
                       line.starts_with(type->id->key + std::string("/"));
            });
        });
        return lines;
    }

    // Three places let steps 1 and 2 lead to two different parents, neither at the object's own
    // place.
    static constexpr int Count = 3;

private:
    iDBObject* At(const TypeFacts& type, int place) const { return design->GetObject()->GetChild(type.id, place); }

    void FillValues(AnyHandle object)
    {
        // A plain property is set at index 0, an indexed one at 0 and 1.
        for (const PropertyFacts& property : object.GetFacts().properties)
            for (int index = 0; ComesBack(property) && index <= int(property.isIndexed); ++index)
                EXPECT_TRUE(
                    object.SetValue(property, Distinct(property, object.GetValue(property, index), ++m_number), index));
    }

    void FillShape(iDBObject& object)
    {
        SDBAIF::iGeomLayer* const layer = design->GetGeomLayer(++m_number % 4);
        const std::string text = "Circle closed filled 5,5," + std::to_string(m_number) + " Segment width=3 0,0 7,9";
        object.SetShape(SDBAIF::Iterator(text.c_str()).get(), layer, nullptr);
    }

    void Relate(const TypeFacts& type, iDBObject& object, const ParentFacts& parent, int place)
    {
        // A parent without a fixed type may be of several. Place 0 then stands for a BeoLayer, the
        // others for a PhysicalNet, so two kinds of owner are tried.
        const TypeFacts& parentType = parent.type ? *parent.type : *sdb::TypeNamed(place ? "PhysicalNet" : "BeoLayer");
        iDBObject* const other = At(parentType, place);
        if (!other || parent.type == sdb::TypeNamed("AttributeName")) // that one follows from the name
            return;
        const bool isSingle =
            parent.type && !parent.link && RelationOf(parentType, parent).form == ChildFacts::Form::Single;
        if (isSingle && other->GetCount(parent.relation)) // only the first one comes back
            return;
        // A link names the relation, its far end and the type of the link object. Relations that
        // are joined with another one are filled for place 0 alone.
        if (parent.link)
            sdb::Link({*parent.relation, *RelationOf(type, parent).farEnd, *parent.link->id}, object, *other);
        else if (!parent.type || !RelationOf(parentType, parent).joinedWith || place == 0)
            other->Include(parent.relation, &object, ++m_number % 3);
    }

    static Lines FactsOf(const AnyHandle& handle)
    {
        const TypeFacts& type = handle.GetFacts();
        const iDBObject& object = *handle.GetHandle();
        // Objects without a name give no facts, so they are left out of the comparison altogether.
        if (handle.GetName().empty())
            return {};
        Lines facts;
        if (std::int64_t uid; object.GetUID(uid))
            facts.push_back("UID " + std::to_string(uid));
        SCL::cSharedPtr<SDBAIF::iGeomIter> shape;
        if (SCL::cSharedPtr<SDBAIF::iGeomLayer> layer; object.GetShape(shape.Receive(), layer.Receive()))
            facts.push_back(SDBAIF::Text(*shape) + " on " + std::to_string(layer->GetNumber()));
        for (const PropertyFacts& property : type.properties)
            for (int index = 0; ComesBack(property) && index <= int(property.isIndexed); ++index)
                facts.push_back(property.name + (" " + Shown(handle.GetValue(property, index))));

        for (const ParentFacts& parent : type.parents) {
            const std::string getter = std::string(parent.getter) + " ";
            if (!ComesBack(parent))
                continue;
            // Parents behind a link are named by the far end of each link object. Without a link
            // the loop ends at once.
            for (int i = 0; const iDBObject* link = parent.link ? object.GetChild(parent.relation, i) : nullptr; ++i)
                facts.push_back(getter + NameOf(link->GetParent(RelationOf(type, parent).farEnd)));
            for (int i = 0; const iDBObject* holder = object.GetParentAt(parent.relation, i); ++i) {
                const bool isIndexed =
                    parent.type && RelationOf(*parent.type, parent).form == ChildFacts::Form::Indexed;
                int position = 0;
                // Positions count just in indexed relations and stay 0 elsewhere. The search has
                // no other end than finding the object, so the holder must list it among its
                // children.
                while (isIndexed && holder->GetChild(parent.relation, position) != &object)
                    ++position;
                facts.push_back(getter + std::to_string(i) + " " + NameOf(holder) + " at " + std::to_string(position));
            }
        }
        return facts;
    }

    // Shared by UIDs, values, shapes and positions and never reset, so a second Fill sets values
    // other than those of the first.
    int m_number = 0;
};

} // namespace

TEST_F(EveryStoredType, ComesBackFromAFileAndIsSavedAlikeAgain)
{
    // Hides the fixture's member of the same name within this test. Described compares the facts
    // themselves, SavedItems the text that a second save writes.
    const Lines design = Described();
    const Lines items = SavedItems();
    Reopen();
    Reload();
    ExpectSame(design, Described());
    ExpectSame(items, SavedItems());
}

TEST_F(EveryStoredType, ComesBackFromWhatWasModifiedOverTheInheritedDocument)
{
    SaveAll();
    Inherit();
    Reload();
    EXPECT_EQ(Lines(), SaveModified());

    // Changes just the first object of each type, whose parents move from place 1 to place 2. The
    // rest must stay inherited and out of the modified items.
    Fill(0, 2);
    const Lines modified = Described();
    const Lines items = SaveModified();
    Reopen();
    Reload();
    ExpectSame(modified, Described());

    tree.GetRoot()->Remove(); // leaves what is inherited
    ExpectSame(items, SaveModified());
}

TEST_F(EveryStoredType, HasItsSectionInItsPlace)
{
    // Lists the sections in the order in which they stand in the tree, which is cleared first so
    // that no earlier save adds to them.
    const auto sections = [&](bool modifiedOnly) {
        tree.Clear();
        design->Save(tree.GetRoot(), modifiedOnly);
        Lines names;
        SYS_String name;
        for (SCL::tHandle<void> cursor; tree.GetRoot()->GetNextChild(cursor, nullptr, &name);)
            names.push_back(name);
        return names;
    };
    const Lines all = sections(false);
    ASSERT_EQ(187u, all.size()); // that of NetDiffPair stays empty
    EXPECT_EQ((Lines{"Stackup", "BeoBoardOutline", "BeoPlaneData", "PhysicalNet", "ElecNetDiffPair", "PinPair",
                     "CsoZaxisClearRule"}),
              (Lines{all[0], all[1], all[2], all[20], all[59], all[60], all[186]}));
    EXPECT_EQ(187u - 54, sections(true).size());
    // The section is there already, as the last of all. A registered deletion must go into it and
    // neither add a second one nor move it.
    design->RegisterDeletion("CsoZaxisClearRule", "Gone", true);
    EXPECT_EQ(all, sections(false));
}

TEST_F(EveryStoredType, ComesBackWithItsShapesIntoADatabaseWithoutGeometryLayers)
{
    const Lines saved = Described();
    SaveAll();
    // The tree keeps what was saved, while Described now looks at the new database.
    design = std::make_unique<DVQ_Database>(SDBAIF::CreateDatabase().get());
    design->Load(tree.GetRoot());
    ExpectSame(saved, Described());
    EXPECT_EQ("DEFAULT_STACKUP", design->GetGeomStackupName());
}

using Sections = Documents;

TEST_F(Sections, ThatAreUnknownOrNeverReadBackArePassedOver)
{
    // Loading without a tree must pass without effect. The final save shows that the passed over
    // items, the deletion among them, leave nothing behind.
    design->Load(nullptr);
    Load({{"BeoNet/N", "/N", "BeoFromTo/F", "BeoFromTo/G deleted=1", "NetDiffPair/P", "GoComment/C", "CoupledCfg/C"}});
    for (const TypeFacts* type : sdb::AllTypes)
        EXPECT_EQ(0, design->GetCount(type->id)) << type->name;
    EXPECT_EQ(Lines(), SaveAll());
}

TEST_F(Sections, ThatAreNeverReadBackTellOfNoDeletions)
{
    design->OnAddObject({1, DVQ_BeoTrace::Facts.code});
    design->OnEndObjectUpdate();
    DVQ_BeoTrace trace;
    ASSERT_TRUE(trace.GetByUID(1, design.get()));
    trace.Delete();
    EXPECT_EQ(Lines(), SaveAll());
}
