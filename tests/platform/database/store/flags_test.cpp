/*
 * Checks the four flags an object keeps for itself as a whole and under the ids of its properties
 * and relations: which writes set them, and how the author of a write matters. The helpers of the
 * fixture read flags and clear them again, so a test can go through a row of writes and see the
 * effect of one at a time. Later tests switch the author with a scoped Authorship and compare
 * which Modified flags remain, or which values a library can still replace. The last one covers
 * links, whose two ends share their flags.
 */
#include "platform/database/author.h"
#include "tests/platform/database/design.h"
#include "tests/platform/database/geometry/figures.h"

#include <set>

namespace qor_ns::SDBAIF {

namespace {

class Flags : public DesignTest {
protected:
    // GetFlag has to return 1, which it does for the ids of flags; for other ids it returns 0, as
    // the end of the first test shows.
    static bool IsSet(const iDBObject* object, const DBUID& flag, int index)
    {
        bool value = false;
        EXPECT_EQ(1, object->GetFlag(&flag, index, value));
        return value;
    }
    // Tells whether Modified and Changed are set, and clears them.
    static bool TakeChange(iDBObject* object, int index)
    {
        const bool modified = IsSet(object, DBUID_Modified, index);
        // Both flags must agree, which holds for writes by the default author. A client's write
        // sets Changed alone, and so does losing a parent by its deletion, so those cases are read
        // with IsSet.
        EXPECT_EQ(modified, IsSet(object, DBUID_Changed, index));
        EXPECT_FALSE(IsSet(object, DBUID_Locked, index) || IsSet(object, DBUID_Inherited, index));
        object->SetFlag(&DBUID_Modified, index, false);
        object->SetFlag(&DBUID_Changed, index, false);
        return modified;
    }
    static void ExpectChange(iDBObject* object, const DBUID& id)
    {
        // A change shows under the id and on the whole object. Both are cleared here, so the next
        // expectation starts afresh.
        EXPECT_TRUE(TakeChange(object, id.id)) << id.key;
        EXPECT_TRUE(TakeChange(object, WholeObject)) << id.key;
    }
    static void ExpectNoChange(iDBObject* object) { EXPECT_FALSE(TakeChange(object, WholeObject)); }
};

} // namespace

TEST_F(Flags, AreClearUntilSetEachByItself)
{
    iDBObject* const object = AddPart();
    const DBUID* const flags[] = {&DBUID_Locked, &DBUID_Inherited, &DBUID_Changed, &DBUID_Modified};
    // 0xFFFF - 1 lies next to the index that stands for the whole object. With the 20 new ids
    // below there are 25 indexes, which make 100 pairs with the four flags.
    std::vector<int> indexes{WholeObject, 0xFFFF - 1, DBUID_Geometry.id, part.id, partPin.id};
    for (int i = 0; i < 20; ++i)
        indexes.push_back(Number(("Part\nFlagged" + std::to_string(i)).c_str()).id);

    std::set<std::pair<const DBUID*, int>> set;
    const auto expectEqual = [&] {
        for (const DBUID* flag : flags)
            for (const int index : indexes)
                ASSERT_EQ(set.contains({flag, index}), IsSet(object, *flag, index)) << flag->key << ' ' << index;
    };
    expectEqual();
    // The first pass sets the 100 pairs one by one, the second clears them in the same order. All
    // pairs are read after each of the 200 writes, so a write that spills into a neighbour shows
    // at once.
    for (const bool value : {true, false})
        for (const int index : indexes)
            for (const DBUID* flag : flags) {
                object->SetFlag(flag, index, value);
                // The casts to void are needed because insert and erase return different types.
                value ? void(set.insert({flag, index})) : void(set.erase({flag, index}));
                expectEqual();
            }

    // The second pass has left all flags clear, so what is read next can come only from this
    // write.
    object->SetFlag(&DBUID_Locked, 0xFFFF, true);
    EXPECT_TRUE(IsSet(object, DBUID_Locked, WholeObject)) << "the low 16 bits count";
    bool value = true;
    EXPECT_EQ(0, object->GetFlag(&part, WholeObject, value));
    EXPECT_EQ(0, object->GetFlag(nullptr, WholeObject, value));
}

TEST_F(Flags, TellWhatChanged)
{
    const DBUID number = Number("Part\nNumber"), selected = Number("Part\nSelected");
    // Values of a transient property are stored without marking the object, which the write of
    // true below relies on.
    design->DeclareTransient(&selected);
    iDBObject* const object = AddPart();
    ExpectNoChange(object);

    object->SetProp(&number, 1);
    ExpectChange(object, number);
    object->SetProp(&number, 1);
    ExpectNoChange(object);
    object->SetProp(&partName, "U1");
    ExpectChange(object, partName);
    object->SetProp(&partName, "U1");
    object->SetProp(&selected, true);
    ExpectNoChange(object);
    EXPECT_FALSE(TakeChange(object, selected.id));
    // The second write of 1 must not have set again what ExpectChange cleared.
    EXPECT_FALSE(TakeChange(object, number.id));

    iDBObject* const child = AddPin();
    // In an ordinary relation the child bears the flags; the parent stays unmarked, as the check
    // of object before its deletion confirms.
    object->Include(&partPin, child);
    ExpectChange(child, partPin);
    object->Include(&partPin, child);
    ExpectNoChange(child);
    object->Exclude(&partPin, child);
    ExpectChange(child, partPin);
    object->Include(&partPin, child);
    // The results don't matter here. Both calls clear what Include has marked, so that the flags
    // read after the deletion come from the deletion.
    TakeChange(child, WholeObject);
    TakeChange(child, partPin.id);
    ExpectNoChange(object);
    object->Delete();
    EXPECT_TRUE(IsSet(child, DBUID_Changed, partPin.id));
    EXPECT_FALSE(IsSet(child, DBUID_Modified, partPin.id)) << "the deletion tells enough";
}

TEST_F(Flags, TellWhatTheHostHasModified)
{
    const DBUID number = Number("Part\nNumber");
    iDBObject *const object = AddPart(), *const child = AddPin();
    const auto modified = [&] {
        return std::vector{IsSet(object, DBUID_Modified, number.id), IsSet(object, DBUID_Modified, partName.id),
                           IsSet(child, DBUID_Modified, partPin.id), IsSet(object, DBUID_Modified, WholeObject),
                           IsSet(child, DBUID_Modified, WholeObject)};
    };
    const auto write = [&](Author author, int value) {
        // The author holds until the end of this scope, so writes outside the lambda are again the
        // host's.
        const Authorship authorship(author);
        object->SetProp(&number, value);
        object->SetProp(&partName, "U1");
        object->Include(&partPin, child);
    };
    using Set = std::vector<bool>;
    write(Author::Client, 1);
    EXPECT_EQ((Set{false, false, false, false, false}), modified());
    EXPECT_TRUE(IsSet(object, DBUID_Changed, number.id) && IsSet(object, DBUID_Changed, WholeObject));

    write(Author::Host, 2); // what is the same doesn't become the host's
    EXPECT_EQ((Set{true, false, false, true, false}), modified());
    object->SetProp(&partName, "U2");
    object->Exclude(&partPin, child);
    write(Author::Document, 3);
    // The name and the relation were marked by the two calls above, the number by the earlier
    // write. Writing as Document clears none of them.
    EXPECT_EQ((Set{true, true, true, true, true}), modified());

    // A client takes over also what is the same, but no lock.
    object->SetFlag(&DBUID_Locked, number.id, true);
    write(Author::Client, 4);
    // The locked number keeps its Modified flag, and the whole object keeps its own because of it.
    // The name and the pin are cleared although the write brought what they already held.
    EXPECT_EQ((Set{true, false, false, true, false}), modified());
    object->SetFlag(&DBUID_Locked, number.id, false);
    write(Author::Client, 4);
    EXPECT_EQ((Set{false, false, false, false, false}), modified());
}

TEST_F(Flags, KeepFromTheLibraryWhatTheHostHasModified)
{
    const DBUID number = Number("Part\nNumber");
    const DBUID place = Relation("Part\nPlace", {.parentType = &part, .positioned = true});
    iDBObject *const object = AddPart(), *const other = AddPart(), *const child = AddPin(), *const next = AddPin();
    const auto complete = [&](int value) {
        const Authorship library(Author::Library);
        object->SetProp(&number, value);
        object->SetProp(&partName, "U" + std::to_string(value));
        // The segment ends at x = value, so the right edge of the extents gives the number back: 2
        // reads as 2.
        object->SetShape(Iterator(("Segment 0,0 " + std::to_string(value) + ",0").c_str()).get(), nullptr, nullptr);
        other->Include(&partPin, child);
        object->Include(&place, next, 0);
    };
    const auto present = [&] {
        int value = 0;
        SYS_String name;
        double left, bottom, right = 0, top;
        SCL::cSharedPtr<iGeomIter> shape;
        object->GetProp(&number, value);
        object->GetName(name);
        object->GetShape(shape.Receive());
        GetGeomEngine()->GetExtents(shape.get(), left, bottom, right, top);
        return std::tuple(value, std::string(name), int(right), child->GetParent(&partPin),
                          object->GetChild(&place, 0));
    };
    complete(1);
    EXPECT_EQ(std::tuple(1, "U1", 1, other, next), present());
    complete(2);
    EXPECT_EQ(std::tuple(2, "U2", 2, other, next), present());
    EXPECT_FALSE(IsSet(object, DBUID_Modified, WholeObject) || IsSet(child, DBUID_Modified, WholeObject));

    object->SetProp(&number, 7);
    object->SetProp(&partName, "U7");
    object->SetShape(Iterator("Segment 0,0 7,0").get(), nullptr, nullptr);
    other->Exclude(&partPin, child);
    // The child takes place 0 from next, so the library's attempt to include next there would push
    // it out again.
    object->Include(&place, child, 0);
    next->SetFlag(&DBUID_Modified, WholeObject, false); // so that only the one in its place speaks
    for (const int value : {7, 8}) {
        // 7 is what the host has written itself, 8 differs. Neither may replace a value, return
        // the pin to other or put next back, and an equal value must not clear the flags.
        complete(value);
        EXPECT_EQ(std::tuple(7, "U7", 7, nullptr, child), present());
        EXPECT_TRUE(IsSet(object, DBUID_Modified, number.id) && IsSet(object, DBUID_Modified, partName.id));
    }
    {
        // The flags hold off overwriting but not deletion: the library removes the child, and the
        // place stays empty.
        const Authorship library(Author::Library);
        child->Delete();
    }
    EXPECT_EQ(nullptr, object->GetChild(&place, 0));
}

TEST_F(Flags, OfALinkStandInBothEndsUnderTheFirstOnesRelation)
{
    const DBUID link = Number("Link"), first = Number("Part\nLink");
    const DBUID second = Relation("Pin\nLink", {.parentType = &pin, .firstEnd = &first});
    // The facts point to first itself, so it is made beforehand and declared in a second step.
    design->DeclareRelation(&first, {.parentType = &part, .firstEnd = &first});
    iDBObject* const partEnd = AddPart();
    iDBObject* const pinEnd = AddPin();
    const auto connect = [&] {
        iDBObject* const joint = design->Create(&link);
        partEnd->Include(&first, joint);
        pinEnd->Include(&second, joint);
        // Here the parents are marked, unlike in ordinary relations, and both of them under the id
        // of first.
        ExpectChange(partEnd, first);
        ExpectChange(pinEnd, first);
        return joint;
    };
    connect()->Delete();
    ExpectChange(partEnd, first);
    ExpectChange(pinEnd, second); // reads the same flags
    connect();
    partEnd->Delete();
    // The pin's end sees a change as the joint goes, but isn't Modified, like a child whose parent
    // is deleted.
    EXPECT_TRUE(IsSet(pinEnd, DBUID_Changed, first.id));
    EXPECT_FALSE(IsSet(pinEnd, DBUID_Modified, first.id));
}

} // namespace qor_ns::SDBAIF
