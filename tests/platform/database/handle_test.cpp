/*
 * Checks what handles answer once their object, or the whole design, has gone. The tests point
 * handles at parts made by the fixture, take the parts away and ask the handles, and copies of
 * them, again. The first one does so in bulk, so that new parts come to lie where old ones were.
 * The others cover lookups that fail, a target that is no object, and the single event that Notify
 * makes of several ids.
 */
#include "platform/database/container.h"
#include "platform/database/database.h"
#include "platform/utility/variant.h"
#include "tests/platform/database/design.h"

#include <set>

namespace qor_ns::SDBAIF {

using SYSDB::External::cHandle;
using SYSDB::External::cInterface;

class Handles : public DesignTest {};

TEST_F(Handles, OfADeletedObjectNeverShowAnother)
{
    // Many parts go and twice as many come, which makes it likely that some new part gets an old
    // address.
    constexpr int count = 3000;
    struct Kept {
        void* place;
        cHandle handle;
        SCL::tHandle<iDBObject> base;
        SCL::tHandle<void> cursor;
        SCC_Variant value;
    };
    SYSDB::External::cDBContainer parts(design.get(), &part);
    std::vector<Kept> old(count);
    // All these forms are made while the part is alive, as a later copy could get its null from a
    // handle that already knows of the deletion.
    for (Kept& kept : old) {
        kept.handle.SetHandle(AddPart("old"));
        // Runs from right to left: base takes the handle first, then place takes the bare address
        // from base.
        kept.place = kept.base = kept.handle;
        kept.value = kept.handle;
        // The container lists the parts, so the one just added is its last.
        parts.GetHandleAt(parts.GetSize() - 1, kept.cursor);
        ASSERT_EQ(kept.handle.GetHandle(), kept.place);
        ASSERT_EQ(kept.place, kept.cursor);
        ASSERT_EQ(kept.place, static_cast<void*>(kept.value));
    }
    design->Clear();
    std::set<void*> places;
    for (int i = 0; i < 2 * count; ++i)
        places.insert(AddPart("new"));

    int reused = 0;
    for (const auto& [place, handle, base, cursor, value] : old) {
        reused += places.contains(place);
        // Half of these were taken before the deletion, the others are made from a dead handle
        // just now. Both must convert to null.
        const std::pair<const char*, void*> forms[] = {
            {"handle", handle},
            {"earlier copy as its base", base},
            {"later copy as its base", SCL::tHandle<iDBObject>(handle)},
            {"filled by a container", cursor},
            {"copy of that", SCL::tHandle<void>(cursor)},
            {"earlier variant", static_cast<void*>(value)},
            {"later variant", static_cast<void*>(SCC_Variant(handle))},
        };
        for (const auto& [form, object] : forms)
            ASSERT_EQ(nullptr, object) << form;
        ASSERT_FALSE(cursor.IsValid());

        cHandle copy(handle), assigned, assignedToBase, fromBase;
        fromBase = base;
        assigned = handle;
        // Goes through the assignment of the base class instead of that of cHandle, which must
        // carry over the end of the object as well.
        static_cast<SCL::tHandle<iDBObject>&>(assignedToBase) = handle;
        for (const cHandle& each : {handle, copy, assigned, assignedToBase, fromBase}) {
            ASSERT_FALSE(each.IsValid());
            ASSERT_EQ(nullptr, each.GetHandle());
            ASSERT_EQ("", each.GetName());
        }
    }
    // Only a new part at an old address can be mistaken for the deleted one.
    EXPECT_LT(0, reused) << "otherwise this test shows nothing";
}

TEST_F(Handles, OutliveTheirDesign)
{
    cInterface handle(&part);
    handle.SetHandle(AddPart("U1"));
    EXPECT_TRUE(handle.IsValid());
    design = nullptr;
    EXPECT_FALSE(handle.IsValid());
    SYS_Box box;
    EXPECT_FALSE(handle.GetExtents(&box));
    // Nothing is checked here but that the call returns without an object to notify.
    handle.Notify(&partName, PropertyChanged);
    const cInterface copy = handle;
    EXPECT_FALSE(copy.IsValid());
    // The new design and its part may take the memory of the old ones, and still the handle must
    // stay invalid.
    design = CreateDatabase();
    AddPart("U2");
    EXPECT_FALSE(handle.IsValid());
}

TEST_F(Handles, AreEmptyAfterALookupThatFindsNothing)
{
    SYSDB::External::cDatabase database;
    cHandle handle(&part);
    EXPECT_FALSE(handle.GetByName(&database, "U1")) << "it isn't attached yet";
    database.Attach(design.get(), nullptr);
    iDBObject* const object = AddPart("U1");
    // Negative, so that the search for 3 further down shows that the sign counts.
    object->SetUID(-3);

    EXPECT_TRUE(handle.GetByName(&database, "U1"));
    EXPECT_EQ(object, handle.GetHandle());
    // The handle still holds U1 here. A failed lookup has to empty it, or the caller would go on
    // with the earlier result.
    EXPECT_FALSE(handle.GetByName(&database, "U2"));
    EXPECT_FALSE(handle.IsValid());
    EXPECT_TRUE(database.GetByUID(&part, -3, handle));
    EXPECT_EQ(object, handle.GetHandle());
    EXPECT_FALSE(database.GetByUID(&part, 3, handle));
    EXPECT_FALSE(handle.IsValid());
    EXPECT_FALSE(handle.GetByName(nullptr, "U1"));
}

TEST_F(Handles, SendOneEventAboutSeveralIds)
{
    struct Listener : SCL::tListener<SCL::iListener> {
        void OnEvent(int event, void* object, void* mask) override
        {
            EXPECT_EQ(PropertyChanged, event);
            EXPECT_EQ(expected, object);
            // Writes one letter for each id that the mask contains and a dash for each that it
            // lacks: a mask of the third id alone gives "--c".
            for (std::size_t i = 0; i < ids.size(); ++i)
                heard += static_cast<SCL::iEventMask*>(mask)->Contains(ids[i].id) ? char('a' + i) : '-';
            heard += ' ';
        }
        std::vector<DBUID> ids;
        void* expected = nullptr;
        std::string heard;
    } listener;
    listener.ids = {partName, partPin, Number("Part\nValue")};
    const DBUID *a = &listener.ids[0], *b = a + 1, *c = a + 2;
    SYSDB::External::cDatabase database;
    database.Attach(design.get(), nullptr);
    // Listens to parts only, so the event that is sent for the pin below isn't heard.
    database.AddListener(&listener, nullptr, &part, false);

    cInterface handle(&part), other(&pin);
    handle.SetHandle(listener.expected = AddPart(), &database);
    other.AttachNoAddRef(AddPin());
    SCL::cEventMask mask;
    other.GetEventMask(mask, c);
    other.Notify(mask, PropertyChanged);
    handle.Notify(mask, PropertyChanged);
    handle.Notify(b, PropertyChanged);
    handle.Notify(a, c, PropertyChanged);
    handle.Notify(a, b, c, PropertyChanged);
    // Without an id there is no event: six calls give four groups, as this one and the one for the
    // pin add none.
    handle.Notify(nullptr, PropertyChanged);
    EXPECT_EQ("--c -b- a-c abc ", listener.heard);
}

TEST_F(Handles, KnowAnInvalidTarget)
{
    cHandle handle;
    // Neither null nor an object, so a mere comparison with null wouldn't do.
    handle.Attach(reinterpret_cast<void*>(UINTPTR_MAX), nullptr, nullptr);
    EXPECT_FALSE(handle.IsValid());
    EXPECT_FALSE(cHandle(handle).IsValid());
}

} // namespace qor_ns::SDBAIF
