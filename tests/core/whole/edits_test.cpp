// A user edits a board that has been received and completed. However often a load ends after that, it leaves what he
// has decided. Only what a client sends takes the place of it.

#include "schema/common/any_handle.h"
#include "tests/core/whole/small_board.h"
#include "tests/core/whole/snapshot.h"
#include "tests/platform/database/geometry/figures.h"

#include <map>
#include <memory>
#include <set>
#include <sstream>

using namespace client;
using namespace sdb;

namespace {

// A design that has been through one whole load of the small board as soon as it is constructed.
// Send can repeat that load on the same design, which is how the tests let the client speak again
// after an edit. The tests construct a new one for each edit, so no edit meets the traces of
// another.
class EditedBoard : public Design {
public:
    EditedBoard() { Send(); }

    void Send()
    {
        OnStartLoad();
        for (const Update& update : SmallBoard())
            Receive(update);
        OnEndLoad();
    }

    // Objects without a name are left out, and types that have no names are skipped by the loop
    // condition. The tests compare these lists to notice objects that the end of a load has made
    // or removed.
    Snapshot Named() const
    {
        Snapshot objects;
        for (const TypeFacts* type : AllTypes)
            for (AnyHandle object(*type, nullptr); type->isNamed && object.GetNext(this);)
                if (const std::string name = StoredName(*object.GetHandle()); !name.empty())
                    objects.insert(std::string(type->name) + ' ' + name);
        return objects;
    }
};

// The order is that of GetNext. The tests count the objects on one board and take the object at
// the same place on a new one, which works because both have received the same updates.
std::vector<iDBObject*> ObjectsOf(const TypeFacts& type, const Design& design)
{
    std::vector<iDBObject*> objects;
    for (AnyHandle object(type, nullptr); object.GetNext(&design);)
        objects.push_back(object.GetHandle());
    return objects;
}

// A component's geometry groups follow the outlines of its cell.
void ExpectSame(Snapshot before, Snapshot after)
{
    // Both snapshots are copies, so the lists of the caller keep their geometry groups.
    for (Snapshot* named : {&before, &after})
        std::erase_if(*named, [](const std::string& name) { return name.starts_with("CompGeometryGroup"); });
    EXPECT_EQ("", Differences(before, after));
}

std::string Title(const iDBObject& object)
{
    return std::string(object.GetTypeID()->key) + " '" + StoredName(object) + "'";
}

// These properties follow from other values at once, not at the end of a load.
const std::set<std::string_view> TakenWhenSent = {"DFFType", "DrillSize", "Embedded",         "End",      "Layer",
                                                  "PadType", "PadParent", "ReducedLayerType", "ShortName"};

// Changes each part of a value: "a" becomes "ax", true becomes false and 4 becomes 5. A bool needs
// its own branch, since true + 1 converted back to bool would be true again.
Value OtherThan(Value value)
{
    const auto change = [](auto& part, int) {
        using Part = std::remove_reference_t<decltype(part)>;
        if constexpr (std::same_as<Part, SYS_String>)
            part += "x";
        else if constexpr (std::same_as<Part, bool>)
            part = !part;
        else
            part = Part(part + 1);
    };
    std::visit([&](auto& known) { ForParts(known, change); }, value);
    return value;
}

// An object without a shape gives an empty text, which is also what the test expects of types that
// can't have one.
std::string Drawn(const iDBObject& object)
{
    qor_ns::SCL::cSharedPtr<iGeomIter> shape;
    return object.GetShape(shape.Receive()) ? qor_ns::SDBAIF::TextOf(qor_ns::SDBAIF::ReadGeometry(*shape)) : "";
}

// Puts a blank after each part, so that 1 and 23 differ from 12 and 3.
std::string TextOf(const Value& value)
{
    std::ostringstream text;
    std::visit([&](const auto& known) { ForParts(known, [&](auto part, int) { text << part << ' '; }); }, value);
    return text.str();
}

} // namespace

// Takes each object in turn, changes its properties and its shape, and then lets a load end twice.
// After the first end, for which nothing was sent, each edit must still be there and be marked as
// modified. After the second, which follows a whole new sending, a property either is still
// modified and has the value of the user, or has gone back to what the client tells.
TEST(EditedBoard, KeepsTheValuesOfItsUser)
{
    const EditedBoard sent;
    for (const TypeFacts* type : AllTypes)
        for (std::size_t number = 0; number < ObjectsOf(*type, sent).size(); ++number) {
            EditedBoard board;
            const std::unique_ptr<Handle> object(type->makeHandle());
            object->SetHandle(ObjectsOf(*type, board)[number]);
            SCOPED_TRACE(Title(*object->GetHandle()));

            std::map<const PropertyFacts*, std::string> original, edited;
            // Read in a loop of its own before the first change, since setting one property may
            // change another.
            for (const PropertyFacts& property : type->properties)
                original[&property] = TextOf(object->GetValue(property));
            for (const PropertyFacts& property : type->properties)
                object->SetValue(property, OtherThan(object->GetValue(property)));
            // Only after the last change, for the same reason: a later SetValue may have altered
            // an earlier property. What isn't marked as modified doesn't count as an edit and
            // isn't checked below.
            for (const PropertyFacts& property : type->properties)
                if (object->IsModified(property.id))
                    edited[&property] = TextOf(object->GetValue(property));
            const std::string drawn = type->hasShape ? "Segment 0,0 7,0" : "";
            if (type->hasShape)
                object->GetHandle()->SetShape(qor_ns::SDBAIF::Iterator(drawn.c_str()).get(), board.GetGeomLayer(1),
                                              nullptr);
            // Taken after the edits, as these change names too. What is compared is only what the
            // end of the load does.
            const auto named = board.Named();

            board.OnEndLoad();
            // An assertion that ends the test, because the checks below read through this handle.
            ASSERT_TRUE(object->IsValid());
            ExpectSame(named, board.Named());
            EXPECT_EQ(drawn, Drawn(*object->GetHandle()));
            for (const auto& [property, text] : edited) {
                EXPECT_EQ(text, TextOf(object->GetValue(*property))) << property->name;
                EXPECT_TRUE(object->IsModified(property->id)) << property->name;
            }

            board.Send();
            if (!object->IsValid()) // the steps of a trace are made anew
                continue;
            for (const auto& [property, text] : edited) {
                const std::string now = TextOf(object->GetValue(*property));
                // The mark tells whose value is expected: with it the edited text, without it the
                // original one. Properties with a negative code have to be among those listed in
                // TakenWhenSent if they have lost their mark.
                if (object->IsModified(property->id))
                    EXPECT_EQ(text, now) << property->name;
                else if (property->code >= 0) // a layer may belong to the stackup now, whose name stands in front
                    EXPECT_TRUE(now.ends_with(original[property])) << property->name << ' ' << now;
                else
                    EXPECT_TRUE(TakenWhenSent.contains(property->name)) << property->name;
            }
        }
}

// For each relation without a link, one child is taken out of its parent on one board and given to
// another parent on a second board. The end of a load must leave the child where the user has put
// it, and must neither add nor remove named objects.
TEST(EditedBoard, KeepsTheRelationsOfItsUser)
{
    const EditedBoard sent;
    for (const TypeFacts* type : AllTypes)
        for (const ChildFacts& relation : type->children)
            for (const bool isMoved : {false, true}) {
                if (relation.link)
                    continue;
                EditedBoard board;
                const std::vector<iDBObject*> parents = ObjectsOf(*type, board);
                // The first parent that has a child in this relation. If there is none, the loop
                // over isMoved ends, since a second board would have none either.
                const auto parent = std::ranges::find_if(
                    parents, [&](const iDBObject* object) { return object->GetCount(relation.id) > 0; });
                if (parent == parents.end())
                    break;
                cHandle child;
                child.SetHandle((*parent)->GetMember(relation.id, 0));
                // The last parent, or the first one if the child lies in the last. With a single
                // parent both are the same object, and the child is included again where it was.
                iDBObject* const other = *parent == parents.back() ? parents.front() : parents.back();
                SCOPED_TRACE(Title(**parent) + (isMoved ? " gives " : " loses ") + Title(*child.GetHandle()));
                // Only an indexed relation is given a position, which is 0; the others get -1.
                if (isMoved)
                    other->Include(relation.id, child.GetHandle(), relation.form == ChildFacts::Form::Indexed ? 0 : -1);
                else
                    (*parent)->Exclude(relation.id, child.GetHandle());
                // Asked of the child after the change instead of being taken from "other", so one
                // check serves for both the move and the exclusion.
                const iDBObject* const decided = child.GetHandle()->GetParent(relation.id);
                const auto named = board.Named();

                board.OnEndLoad();
                ASSERT_TRUE(child.IsValid());
                EXPECT_EQ(decided, child.GetHandle()->GetParent(relation.id));
                ExpectSame(named, board.Named());
            }
}

// Deletes one object on each board and ends a load for which nothing was sent. An object that is
// made again shows as a name that occurs more often than right after the deletion.
TEST(EditedBoard, DoesNotMakeAgainWhatItsUserHasDeleted)
{
    const EditedBoard sent;
    for (const TypeFacts* type : AllTypes)
        for (std::size_t number = 0; number < ObjectsOf(*type, sent).size(); ++number) {
            EditedBoard board;
            iDBObject* const object = ObjectsOf(*type, board)[number];
            SCOPED_TRACE(Title(*object));
            object->Delete();
            // Taken after the deletion, so what has gone along with the object is missing here too
            // and mustn't come back either.
            const auto named = board.Named();
            board.OnEndLoad();
            const Snapshot present = board.Named();
            // Only additions count as failures. The end of a load may still remove something that
            // has become pointless without the deleted object.
            for (const std::string& name : present) {
                const bool isHole = name.starts_with("BeoMountingHole"); // it is called after its net and padstack
                EXPECT_TRUE(isHole || present.count(name) <= named.count(name)) << name;
            }
        }
}
