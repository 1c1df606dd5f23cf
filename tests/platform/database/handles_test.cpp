/*
 * Checks that handles turn invalid and empty with the object or the design that they refer to, and
 * that their copies do the same. Lookups that find nothing must leave a handle empty too, even if
 * it held an object before.
 */
#include "platform/database/database.h"
#include "tests/platform/database/design.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

using SYSDB::External::cHandle;
using SYSDB::External::cInterface;

class Handles : public DesignTest {};

TEST_F(Handles, OfADeletedObjectNeverShowAnother)
{
    constexpr int count = 3000;
    std::vector<cHandle> old(count);
    for (cHandle& handle : old)
        handle.SetHandle(AddPart("old"));
    // From here on each handle in old refers to a deleted part. The copies below are made after
    // that, so they show that copying doesn't bring an object back.
    design->Clear();
    std::vector<void*> places;
    for (int i = 0; i < 2 * count; ++i)
        places.push_back(AddPart("new"));

    int reused = 0;
    for (const cHandle& handle : old) {
        reused += std::count(places.begin(), places.end(), static_cast<void*>(handle)) > 0;
        cHandle copy(handle), assigned, assignedToBase;
        assigned = handle;
        // The cast picks the assignment of the base class, a way of copying that bypasses the one
        // of cHandle.
        static_cast<SCL::tHandle<iDBObject>&>(assignedToBase) = handle;
        for (const cHandle& each : {handle, copy, assigned, assignedToBase}) {
            ASSERT_FALSE(each.IsValid());
            ASSERT_EQ(nullptr, each.GetHandle());
            ASSERT_EQ("", each.GetName());
        }
    }
    EXPECT_LT(0, reused) << "otherwise this test shows nothing";
}

TEST_F(Handles, OutliveTheirDesign)
{
    cInterface handle(&part);
    handle.SetHandle(AddPart("U1"));
    EXPECT_TRUE(handle.IsValid());
    // The handle lives on without the design, and each call below has to cope with that.
    design = nullptr;
    EXPECT_FALSE(handle.IsValid());
    SYS_Box box;
    EXPECT_FALSE(handle.GetExtents(&box));
    handle.Notify(&partName, PropertyChanged);
    const cInterface copy = handle;
    EXPECT_FALSE(copy.IsValid());
    // Another design doesn't revive the handle, wherever its part may lie.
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
    object->SetUID(-3);

    EXPECT_TRUE(handle.GetByName(&database, "U1"));
    EXPECT_EQ(object, handle.GetHandle());
    // Has to drop the U1 found before, not just return false.
    EXPECT_FALSE(handle.GetByName(&database, "U2"));
    EXPECT_FALSE(handle.IsValid());
    EXPECT_TRUE(database.GetByUID(&part, -3, handle));
    EXPECT_EQ(object, handle.GetHandle());
    // Differs from the UID of the part only in its sign.
    EXPECT_FALSE(database.GetByUID(&part, 3, handle));
    EXPECT_FALSE(handle.IsValid());
    EXPECT_FALSE(handle.GetByName(nullptr, "U1"));
}

TEST_F(Handles, KnowAnInvalidTarget)
{
    cHandle handle;
    // A target that isn't null and yet no object. The copy must find that out as well.
    handle.Attach(reinterpret_cast<void*>(UINTPTR_MAX), nullptr, nullptr);
    EXPECT_FALSE(handle.IsValid());
    EXPECT_FALSE(cHandle(handle).IsValid());
}

} // namespace qor_ns::SDBAIF
