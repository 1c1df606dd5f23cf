/*
 * Checks containers that list the objects of a design, either all of one type or those that a
 * relation puts under one parent, and that keep in step with its edits. Followers are opened on
 * such containers and asked after the edits whether they are still right, also when a listener
 * changes the design or opens more followers in the middle of an event. Other tests read and edit
 * the containers directly, down to one that has no design or parent at all.
 */
#include "tests/platform/database/design.h"
#include "tests/platform/database/follower.h"

namespace qor_ns::SDBAIF {

using SCL::iContainer;
using SYSDB::External::cDBContainer;

class Containers : public DesignTest {};

TEST_F(Containers, FollowCreationDeletionAndInclusion)
{
    const DBUID shared = Relation("Part\nShared", {.parentType = &part, .shared = true});
    iDBObject* const parents[] = {AddPart(), AddPart()};
    AddPinTo(parents[0]);
    Follower pins(design.get(), pin);
    Follower first(parents[0], partPin), second(parents[1], partPin);
    Follower firstShared(parents[0], shared), secondShared(parents[1], shared);
    Follower* const all[] = {&pins, &first, &second, &firstShared, &secondShared};
    const auto expectAllRight = [&] {
        for (const Follower* follower : all)
            EXPECT_TRUE(follower->IsRight());
    };

    iDBObject* const a = AddPinTo(parents[0]);
    iDBObject* const b = AddPinTo(parents[0]);
    for (iDBObject* parent : parents)
        parent->Include(&shared, a);
    expectAllRight();
    // Unlike the shared relation, partPin keeps a child under one parent, so this also takes a out
    // of the first.
    parents[1]->Include(&partPin, a);
    expectAllRight();
    EXPECT_EQ(Objects{a}, Content(*second.container));

    for (Follower* follower : all)
        follower->changes = 0;
    a->SetProp(&pinName, "a");
    // Once a belongs to the second part, four of the five containers list it and hear of its new
    // name once; the first no longer does and hears nothing.
    for (const Follower* follower : all)
        EXPECT_EQ(follower == &first ? 0 : 1, follower->changes);

    b->Delete();
    parents[0]->Exclude(&shared, a);
    expectAllRight();
    parents[0]->Delete();
    expectAllRight();
    EXPECT_EQ(0, first.container->GetSize());
    design->Clear();
    expectAllRight();
}

TEST_F(Containers, PassOverEmptyPositions)
{
    const DBUID ends = Relation("Part\nEnd", {.parentType = &part, .positioned = true});
    iDBObject* const parent = AddPart();
    const Objects children{AddPin(), AddPin(), AddPin()};
    parent->Include(&ends, children[2], 7);
    parent->Include(&ends, children[0], 1);
    parent->Include(&ends, children[1], 4);

    const Follower follower(parent, ends);
    EXPECT_EQ(children, Content(*follower.container));
    SYSDB::External::cHandle handle;
    for (int i = 0; i < 3; ++i) {
        // The index counts the children that are there, not their positions: 0, 1 and 2 give those
        // at 1, 4 and 7.
        EXPECT_TRUE(follower.container->GetHandleAt(i, handle));
        EXPECT_EQ(children[i], handle.GetHandle());
    }
    EXPECT_FALSE(follower.container->GetHandleAt(3, handle));
    EXPECT_FALSE(follower.container->GetHandleAt(-1, handle));
}

TEST_F(Containers, EditWhatTheyShow)
{
    iDBObject* const parent = AddPart();
    const SCL::cSharedPtr<cDBContainer> pins(new cDBContainer(design.get(), &pin));
    const SCL::cSharedPtr<cDBContainer> children(new cDBContainer(parent, &partPin));
    iDBObject* const child = AddPin();

    EXPECT_FALSE(pins->AddHandle(child));
    EXPECT_FALSE(children->RemoveHandle(child));
    EXPECT_TRUE(children->AddHandle(child));
    EXPECT_TRUE(children->FindHandle(child));
    EXPECT_TRUE(children->RemoveHandle(child));
    EXPECT_EQ(1, pins->GetSize());
    for (int i = 0; i < 5; ++i)
        AddPinTo(parent);
    SYSDB::External::cHandle handle;
    // Each step moves the current pin to another part and so out of the container that is being
    // walked.
    for (iDBObject* other = AddPart(); children->GetNextHandle(handle);)
        other->Include(&partPin, handle.GetHandle());
    EXPECT_EQ(0, children->GetSize()) << "a walk goes on when its element leaves";
    while (pins->GetNextHandle(handle))
        if (handle.GetHandle() != child)
            handle.GetHandle()->Delete();

    // Clearing a parent's container only unties the pins, so child lives on; clearing the
    // container of a type deletes its objects, as the count of 0 below shows.
    children->AddHandle(child);
    children->Clear();
    EXPECT_EQ(Objects{child}, Content(*pins));
    pins->Clear();
    EXPECT_EQ(0, design->GetCount(&pin));

    const Follower empty(nullptr, pin);
    EXPECT_EQ(Objects(), Content(*empty.container));
    EXPECT_FALSE(empty.container->FindHandle(parent));
    EXPECT_FALSE(empty.container->AddHandle(parent));
}

// When one listener changes something, the next one hears of that first.
TEST_F(Containers, LetAListenerChangeTheDesign)
{
    iDBObject* const parent = AddPart();
    const std::function<void(int, iDBObject*)> reactions[] = {
        [](int event, iDBObject* object) {
            if (event == iContainer::ElementAdded)
                object->Delete();
        },
        [&](int event, iDBObject* object) {
            if (event == iContainer::ElementAdded)
                parent->Exclude(&partPin, object);
        },
        [&, times = 0](int event, iDBObject*) mutable {
            // Each pin added here raises the event again, so the count is what ends the chain.
            if (event == iContainer::ElementAdded && times++ < 5)
                AddPinTo(parent);
        },
        [&, times = 0](int event, iDBObject* object) mutable {
            if (event == iContainer::ElementRemoved && times++ < 5)
                parent->Include(&partPin, object);
        },
        [&](int, iDBObject*) { Follower(design.get(), pin); },
        [&](int, iDBObject*) { Follower(parent, partPin); },
    };
    for (const auto& reaction : reactions) {
        // The hasty followers change the design from within an event. The late ones only listen,
        // and must come out right although that change cuts into the event they are waiting for.
        Follower hastyPins(design.get(), pin), latePins(design.get(), pin);
        Follower hastyChildren(parent, partPin), lateChildren(parent, partPin);
        hastyPins.onEvent = hastyChildren.onEvent = reaction;
        for (int i = 0; i < 3; ++i) {
            iDBObject* const child = AddPin();
            parent->Include(&partPin, child);
            parent->Exclude(&partPin, child);
            for (const Follower* follower : {&hastyPins, &latePins, &hastyChildren, &lateChildren})
                EXPECT_TRUE(follower->IsRight()) << (&reaction - reactions);
        }
    }
}

TEST_F(Containers, FollowAlsoWhenAListenerOpensThem)
{
    iDBObject* const parent = AddPart();
    Follower first(design.get(), pin);
    std::vector<std::unique_ptr<Follower>> opened;
    first.onEvent = [&](int, iDBObject*) {
        // Tested before two are opened, at sizes 0 and 2, so it stops at exactly 4. The pin added
        // below raises the event again inside the first one, which brings the second pair.
        if (opened.size() >= 4)
            return;
        opened.emplace_back(new Follower(design.get(), pin));
        opened.emplace_back(new Follower(parent, partPin));
        AddPinTo(parent);
    };
    AddPinTo(parent);
    EXPECT_EQ(4u, opened.size());
    for (const auto& follower : opened)
        EXPECT_TRUE(follower->IsRight());
}

} // namespace qor_ns::SDBAIF
