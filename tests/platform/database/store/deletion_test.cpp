/*
 * Checks the deletion of objects: which others go along, who is told and when, and what remains
 * for those that come later. The fixture is itself a listener of three types. It notes each
 * deleted object in told and then calls onDeletion, by which a test steps in while the deletion is
 * under way, be it to look, to change the design or to throw. Further tests follow attachments,
 * which end with their object, and the end of the design itself.
 */
#include "platform/core/event_source.h"
#include "platform/database/container.h"
#include "tests/platform/database/design.h"

#include <algorithm>
#include <functional>

namespace qor_ns::SDBAIF {

using SYSDB::External::cDBContainer;

namespace {

class Deletion : public DesignTest, public SCL::tListener<SCL::iListener> {
protected:
    // The members below have their initial values before this body runs, so link already has its
    // number when its events are asked for.
    Deletion()
    {
        for (const DBUID* type : {&part, &pin, &link})
            design->EventsOf(type)->AddListener(this);
    }

    void OnEvent(int event, void* data, void*) override
    {
        // The tests here expect deletions only. Any other event fails the test and isn't noted.
        ASSERT_EQ(ObjectDeleted, event);
        iDBObject* const object = static_cast<iDBObject*>(data);
        // Noted before the call, so that an object counts as told even if onDeletion throws.
        told.push_back(object);
        if (onDeletion)
            onDeletion(object);
    }

    const DBUID link = Number("Link");
    // As the relation owns, deleting a part takes its children along, apart from those that the
    // tests below except by their UID.
    const DBUID owned = Relation("Part\nOwned", {.parentType = &part, .owned = true});
    // Names itself as first end, and pinLink names it too, which makes the two the ends of one
    // link. It must stand before pinLink, since members are initialised in this order.
    const DBUID partLink = Relation("Part\nLink", {.parentType = &part, .firstEnd = &partLink});
    const DBUID pinLink = Relation("Pin\nLink", {.parentType = &pin, .firstEnd = &partLink});

    Objects told;
    std::function<void(iDBObject*)> onDeletion;
};

} // namespace

TEST_F(Deletion, IsToldOfAllThatGoesWhileItIsWhole)
{
    iDBObject* const parent = AddPart("U1");
    iDBObject* const child = AddPin("1");
    iDBObject* const sent = AddPin("2");
    iDBObject* const other = AddPinTo(parent, "3");
    iDBObject* const joint = design->Create(&link);
    // A UID that the database hasn't given. It is what lets this child outlive its owner.
    sent->SetUID(-5);
    parent->Include(&owned, child);
    parent->Include(&owned, sent);
    parent->Include(&partLink, joint);
    other->Include(&pinLink, joint);

    // Runs for each object that goes, and each time the name, the children and the link must still
    // be in place. So all listeners are told before the first object is taken apart.
    onDeletion = [&](iDBObject*) {
        EXPECT_EQ(parent, design->GetByName(&part, "U1"));
        EXPECT_EQ((Objects{child, sent}), ChildrenOf(parent, owned));
        EXPECT_EQ(joint, other->GetChild(&pinLink, 0));
    };
    // Deletions are told even with notifications off.
    design->EnableNotifications(false, false);
    parent->Delete();

    // The parent comes first. The order of the rest isn't fixed, so both sides put it in the order
    // of addresses.
    std::sort(told.begin() + 1, told.end());
    EXPECT_EQ((Objects{parent, std::min(child, joint), std::max(child, joint)}), told);
    // The child with its own UID stays although it was owned, and the other pin stays because
    // partPin doesn't own.
    EXPECT_EQ((Objects{sent, other}), (Objects{design->GetChild(&pin, 0), design->GetChild(&pin, 1)}));
    EXPECT_EQ(2, design->GetCount(&pin));
    EXPECT_EQ(0, design->GetCount(&link));
    EXPECT_EQ(0, other->GetCount(&pinLink));
    // Pairs each relation with the pin that was in it. The survivors must not point to the deleted
    // parent.
    for (const DBUID* relation : {&owned, &partPin})
        EXPECT_EQ(nullptr, (relation == &owned ? sent : other)->GetParent(relation));
}

TEST_F(Deletion, TakesAlongWhatHasItsUIDFromTheDatabase)
{
    iDBObject* const parent = AddPart();
    std::int64_t given = 0;
    // The UID handed out here marks the border: a child with this number or a higher one goes with
    // its parent, one with a lower number stays.
    ASSERT_TRUE(design->GetNextUID(&pin, given));
    for (const std::int64_t uid : {given - 1, given, given + 1}) { // the last one may come from a file
        iDBObject* const child = design->Create(&pin);
        child->SetUID(uid);
        parent->Include(&owned, child);
    }
    parent->Delete();
    EXPECT_EQ(1, design->GetCount(&pin));
    EXPECT_NE(nullptr, design->GetByUID(&pin, given - 1));
}

TEST_F(Deletion, AsksEachOfSeveralJoinedRelationsWhetherItOwns)
{
    const DBUID note = Number("Note");
    const DBUID ofPart = Relation("Part\nNote", {.parentType = &part});
    // Of the three joined relations only this one owns. Its answer must not be taken for that of
    // the others, nor theirs for its own.
    const DBUID ofPin = Relation("Pin\nNote", {.parentType = &pin, .owned = true, .joinedWith = &ofPart});
    const DBUID ofLink = Relation("Link\nNote", {.parentType = &link, .joinedWith = &ofPart});
    for (const auto& [type, relation] :
         {std::pair<const DBUID*, const DBUID*>{&part, &ofPart}, {&pin, &ofPin}, {&link, &ofLink}}) {
        iDBObject* const parent = design->Create(type);
        const std::int64_t before = design->GetCount(&note);
        parent->Include(relation, design->Create(&note));
        parent->Delete();
        // The comparison adds one unless the pin was the parent. The count of notes thus goes from
        // 0 to 1 with the part, stays 1 with the pin and reaches 2 with the link.
        EXPECT_EQ(before + (relation != &ofPin), design->GetCount(&note)) << type->key;
    }
}

TEST_F(Deletion, LetsAListenerChangeTheDesign)
{
    const struct {
        const char* what;
        std::function<void(iDBObject* gone, iDBObject* parent, iDBObject* sibling)> change;
        // How many parts remain of parent, child and sibling, plus those that the change adds. For
        // "keep it" that is 3: the child goes, and the part meant to keep it stays. Include must
        // return a negative number there, as an object on its way out gets neither a parent nor
        // children.
        int left;
    } changes[] = {
        {"delete it again", [](iDBObject* gone, auto*, auto*) { gone->Delete(); }, 2},
        {"delete its parent", [](auto*, iDBObject* parent, auto*) { parent->Delete(); }, 0},
        {"delete its sibling", [](auto*, auto*, iDBObject* sibling) { sibling->Delete(); }, 1},
        {"delete all", [&](auto*, auto*, auto*) { design->Clear(); }, 0},
        {"clear the list",
         [&](auto*, auto*, auto*) { SCL::cSharedPtr<cDBContainer>(new cDBContainer(design.get(), &part))->Clear(); },
         0},
        {"create another", [&](auto*, auto*, auto*) { AddPart(); }, 3},
        {"keep it", [&](iDBObject* gone, auto*, auto*) { EXPECT_GT(0, AddPart()->Include(&owned, gone)); }, 3},
        {"give it children", [&](iDBObject* gone, auto*, auto*) { EXPECT_GT(0, gone->Include(&owned, AddPart())); }, 3},
        {"rename it", [&](iDBObject* gone, auto*, auto*) { gone->SetProp(&partName, "a new name, a long one"); }, 2},
        {"number it", [&](iDBObject* gone, auto*, auto*) { gone->SetUID(7); }, 2},
        {"rescue its parent's child",
         [&](auto*, iDBObject* parent, iDBObject* sibling) { parent->Exclude(&owned, sibling); }, 2},
    };
    for (const auto& [what, change, left] : changes) {
        SCOPED_TRACE(what);
        iDBObject* const parent = AddPart("parent");
        iDBObject* const child = AddPart("child");
        iDBObject* const sibling = AddPart("sibling");
        parent->Include(&owned, child);
        parent->Include(&owned, sibling);

        // The flag lives in the lambda and lets the change run at the first deletion only.
        // Otherwise a change that deletes would call itself again, and one that creates would do
        // so once more in the Clear at the end of the round.
        onDeletion = [&, &run = change, isFirst = true](iDBObject* gone) mutable {
            if (std::exchange(isFirst, false))
                run(gone, parent, sibling);
        };
        child->Delete();
        EXPECT_EQ(left, design->GetCount(&part));
        // The child must be found neither by its old name nor by a name or UID that it got while
        // it was going.
        EXPECT_EQ(nullptr, design->GetByName(&part, "child"));
        EXPECT_EQ(nullptr, design->GetByName(&part, "a new name, a long one"));
        EXPECT_EQ(nullptr, design->GetByUID(&part, 7));
        // Removes the survivors, so that each round starts from no parts.
        design->Clear();
        EXPECT_EQ(0, design->GetCount(&part));
    }
}

TEST_F(Deletion, IsCompleteAlsoWhenListenersThrow)
{
    const SCL::cSharedPtr<cDBContainer> parts(new cDBContainer(design.get(), &part));
    struct Thrower : SCL::tListener<SCL::iListener> {
        // Throws 2 when the list loses an element, whereas onDeletion throws 1. The number tells
        // whose exception has come through.
        void OnEvent(int event, void*, void*) override { event == SCL::iContainer::ElementRemoved ? throw 2 : 0; }
    } inView;
    parts->AddListener(&inView);
    onDeletion = [](iDBObject*) { throw 1; };

    iDBObject* const parent = AddPart("parent");
    parent->Include(&owned, AddPart("child"));
    AddPart("other");
    // Returns the number thrown, or 0 if the deletion ends without an exception.
    const auto deleted = [](auto deletion) {
        try {
            deletion();
        } catch (int thrown) {
            return thrown;
        }
        return 0;
    };
    EXPECT_EQ(1, deleted([&] { parent->Delete(); })) << "the first of all exceptions";
    // The exception for the parent kept neither the news of the child nor its deletion from
    // happening. Just "other" is left.
    EXPECT_EQ(2u, told.size());
    EXPECT_EQ(1, design->GetCount(&part));
    EXPECT_EQ(nullptr, design->GetByName(&part, "parent"));
    // Now the listener of the list is the only one that throws, hence the 2 below.
    onDeletion = nullptr;
    EXPECT_EQ(2, deleted([&] { design->Clear(); }));
    EXPECT_EQ(0, design->GetCount(&part));
}

TEST_F(Deletion, OfEverythingLeavesWhatListenersCreate)
{
    const SCL::cSharedPtr<cDBContainer> parts(new cDBContainer(design.get(), &part));
    // Each deletion makes a part and a pin in the midst of the clearing, which must neither remove
    // them nor run on forever.
    onDeletion = [&](iDBObject*) { AddPart("new"), AddPin("new"); };
    const std::function<void()> ways[] = {[&] { design->Clear(); }, [&] { parts->Clear(); }};
    for (const auto& clear : ways) {
        // The parts that the way before has left behind count too, as they are cleared along with
        // the three old ones.
        const std::int64_t before = design->GetCount(&part) + 3;
        for (int i = 0; i < 3; ++i)
            AddPart("old");
        told.clear();
        clear();
        // Each deletion told has made one new part and all earlier parts are gone, so the numbers
        // match. With 3 parts left from the first way, the second clears 6 and leaves 6.
        EXPECT_EQ(std::int64_t(told.size()), design->GetCount(&part));
        EXPECT_LE(before, std::int64_t(told.size()));
        EXPECT_EQ(nullptr, design->GetByName(&part, "old"));
    }
}

TEST_F(Deletion, LeavesNothingBehindForWhoeverComesNext)
{
    std::vector<SYSDB::External::cHandle> old;
    // Each round fills all that an object can hold and clears it. Objects of the next round may
    // get the same memory and have to look unused.
    for (int round = 0; round < 4; ++round) {
        for (int i = 0; i < 10'000; ++i) {
            iDBObject* const object = AddPart();
            for (const DBUID* flag : {&DBUID_Locked, &DBUID_Modified})
                for (const DBUID* id : {&partName, &DBUID_Geometry}) {
                    // Starts as true, so that the false below must have been written by GetFlag.
                    bool value = true;
                    EXPECT_EQ(1, object->GetFlag(flag, id->id, value));
                    ASSERT_FALSE(value);
                }
            std::int64_t uid;
            ASSERT_FALSE(object->GetUID(uid));
            ASSERT_EQ(0, object->GetCount(&partPin));
            ASSERT_EQ(nullptr, object->GetAttachment(&partName));

            object->SetProp(&partName, "a name that needs a block of its own");
            object->SetFlag(&DBUID_Locked, DBUID_Geometry.id, true);
            // The same UIDs return in each round, which needs the index of the last round to be
            // empty.
            object->SetUID(i);
            object->AddAttachment(&partName, new SCL::iObject);
            AddPinTo(object);
            old.emplace_back().SetHandle(object);
        }
        EXPECT_EQ(10'000, design->GetCount(&part));
        design->Clear();
        // Goes through the handles of all rounds so far, 40,000 in the end, since later objects
        // may lie where much older ones were.
        for (const auto& handle : old)
            ASSERT_FALSE(handle.IsValid());
    }
}

TEST_F(Deletion, DestroysAttachments)
{
    struct Attachment : SCL::iObject {
        explicit Attachment(std::function<void()> end) : onEnd(std::move(end)) {}
        // Calls back from the destructor, so ended counts attachments that are really destroyed.
        // The test deletes none itself, as the object owns them.
        ~Attachment() override { onEnd(); }
        std::function<void()> onEnd;
    };
    int ended = 0;
    iDBObject* const object = AddPart();
    const auto attach = [&](const DBUID& key) {
        // It looks for its neighbours while it goes.
        auto* const attachment = new Attachment([&, object] {
            // Counts before it calls into the object again. Removing the neighbour may destroy
            // that one here, and its end runs this same code.
            ++ended;
            object->GetAttachment(&partName);
            object->RemoveAttachment(&pinName);
        });
        EXPECT_TRUE(object->AddAttachment(&key, attachment));
        return attachment;
    };

    Attachment* const first = attach(partName);
    EXPECT_TRUE(object->AddAttachment(&partName, first)) << "attached again it stays";
    EXPECT_EQ(first, object->GetAttachment(&partName));
    EXPECT_EQ(0, ended);
    attach(partName);
    EXPECT_EQ(1, ended) << "another one under the key takes its place";
    EXPECT_TRUE(object->RemoveAttachment(&partName));
    EXPECT_FALSE(object->RemoveAttachment(&partName));
    // The first call ended the attachment, the second found none and changes nothing.
    EXPECT_EQ(2, ended);
    attach(partName);
    attach(pinName);
    attach(part);
    object->Delete();
    // Three more than before. Each ends exactly once, even if a neighbour removes it before its
    // turn in the deletion.
    EXPECT_EQ(5, ended);
    EXPECT_FALSE(object->AddAttachment(&partName, nullptr));
}

TEST_F(Deletion, OfTheDesignLetsWhatEndsWithItLookAround)
{
    struct Attachment : SCL::iObject {
        Attachment(iDBObject* theObject, const DBUID& theOther, int& theSeen)
            : object(theObject), other(theOther), seen(theSeen)
        {
        }
        // Adds one if the neighbour is still there. Of two that look for each other, the first to
        // go finds the second, but not the other way round.
        ~Attachment() override { seen += object->GetAttachment(&other) != nullptr; }
        iDBObject* object;
        const DBUID& other;
        int& seen;
    };
    struct Watcher : SCL::tListener<SCL::iListener> {
        void OnEvent(int, void*, void*) override {}
        void OnDisconnect(void* hint) override
        {
            tListener::OnDisconnect(hint);
            // Asks an object while the listener is being cut off, so the objects must outlast the
            // event sources when a design ends.
            count += object->GetCount(id);
        }
        iDBObject* object;
        const DBUID* id;
        std::int64_t count = 0;
    } watcher;

    int seen = 0;
    for (int i = 0; i < 20; ++i) {
        iDBObject* const object = AddPart();
        object->AddAttachment(&partName, new Attachment(object, pinName, seen));
        object->AddAttachment(&pinName, new Attachment(object, partName, seen));
        // The watcher ends up with the last part, which has one pin.
        AddPinTo(watcher.object = object);
    }
    watcher.id = &partPin;
    for (const DBUID* type : {&part, &pin})
        design->EventsOf(type)->AddListener(&watcher);
    design = nullptr;
    EXPECT_EQ(20, seen) << "the second one finds nothing any more";
    // One pin, counted once for each of the two types that it listened to.
    EXPECT_EQ(2, watcher.count);
}

} // namespace qor_ns::SDBAIF
