/*
 * Checks which events reach listeners and lists, how many and when. Outside an operation an event
 * is sent at once. Inside AsOne, events are gathered, merged for each object and sent when the
 * operation ends, also if it throws. The Listener notes events along with the type of their
 * object, while Ears stands for a list and keeps bare event numbers. Several tests let a listener
 * delete, throw or drop the design while events are being sent.
 */
#include "tests/platform/database/design.h"
#include "tests/platform/database/follower.h"

#include <algorithm>
#include <functional>
#include <set>

namespace qor_ns::SDBAIF {

namespace {

class Events : public DesignTest {
protected:
    // Notes each event with the type of its object, which a dead one doesn't have.
    struct Listener : SCL::tListener<SCL::iListener> {
        Listener(iDatabase& design, const DBUID& type) { design.EventsOf(&type)->AddListener(this); }
        void OnEvent(int event, void* data, void*) override
        {
            // There is no object when anything may have changed, and a dead one has no type. Both
            // are noted with an empty name.
            const DBUID* const type = data ? static_cast<iDBObject*>(data)->GetTypeID() : nullptr;
            told.emplace_back(event, type ? type->key : "");
            if (then)
                then();
        }
        std::vector<std::pair<int, std::string>> told;
        std::function<void()> then;
    };
    using Told = decltype(Listener::told);

    static void Change(iDBObject* object) { object->Notify(SCL::cEventMask(), PropertyChanged); }

    // The base class has made the design before these are initialised, so they can register with
    // it right away.
    Listener parts{*design, part}, pins{*design, pin};
};

} // namespace

TEST_F(Events, AreSentOnlyWhileNotificationsAreOn)
{
    iDBObject* const object = AddPart();
    Change(object);
    // Returns whether notifications were on before, hence true here and false when they are
    // switched on again.
    EXPECT_TRUE(design->EnableNotifications(false, false));
    Change(object);
    Change(AddPin());
    // The changes made in between aren't sent one by one. A single AnythingChanged stands for
    // them.
    EXPECT_FALSE(design->EnableNotifications(true, true));
    Change(object);
    // Deletions are told even so, since whoever keeps a pointer must learn of its end.
    design->EnableNotifications(false, false);
    object->Delete();
    EXPECT_EQ(
        (Told{{PropertyChanged, "Part"}, {AnythingChanged, ""}, {PropertyChanged, "Part"}, {ObjectDeleted, "Part"}}),
        parts.told);
}

TEST_F(Events, EndWithTheirObject)
{
    // Registered after parts, and so told after it.
    Listener late(*design, part);
    iDBObject* const object = AddPart();
    // Also runs on the deletion that it causes, so Delete is called once more on an object that is
    // already going.
    parts.then = [&] { object->Delete(); };
    design->AsOne([&] {
        Change(object);
        Change(object);
    });
    EXPECT_EQ((Told{{PropertyChanged, "Part"}, {ObjectDeleted, "Part"}}), parts.told);
    // The object was gone before the change got to this listener, which therefore hears of the
    // deletion only. The second change had been merged with the first.
    EXPECT_EQ((Told{{ObjectDeleted, "Part"}}), late.told);
}

TEST_F(Events, ReachAllListenersWhateverOneOfThemDoes)
{
    // The case that drops the design must come last, as nothing is left to notify after it.
    for (const bool isLastReference : {false, true}) {
        pins.told.clear();
        // Either ends the design in the midst of its own NotifyAll or throws. In both cases the
        // pins, who come later, must still be told, and the exception reaches the caller only
        // after that.
        parts.then = [&] { isLastReference ? void(design = nullptr) : throw 1; };
        try {
            design->NotifyAll();
            EXPECT_TRUE(isLastReference);
        } catch (int) {
            EXPECT_FALSE(isLastReference);
        }
        EXPECT_EQ((Told{{AnythingChanged, ""}}), pins.told);
    }
}

// A list that keeps the events that it hears of, and counts the updates of its view.
struct Ears : SCL::tListener<SCL::iListener> {
    explicit Ears(SCL::iEvent* source) { source->AddListener(this); }
    void OnEvent(int event, void*, void*) override { told.push_back(event); }
    void UpdateView(int, void*, void*) override { ++updates; }
    std::vector<int> told;
    int updates = 0;
};

TEST_F(Events, TellListsOnceOfEachObjectOfAnOperation)
{
    using List = SCL::iContainer;
    using Told = std::vector<int>;
    // The operations refer to these variables, which get new objects for each case.
    iDBObject *parent, *other, *child;
    const struct {
        const char* what;
        std::function<void()> operation;
        // What the list of all pins and the list of the parent's pins should hear. A pin that
        // moves to another parent has only changed for the first, but is removed for the second.
        // One that comes and goes within the operation isn't mentioned to either.
        Told ofType, ofParent;
    } cases[] = {
        {"changes",
         [&] { child->SetProp(&pinName, "a"), child->SetProp(&pinName, "b"); },
         {List::ElementChanged},
         {List::ElementChanged}},
        {"comes", [&] { AddPinTo(parent)->SetProp(&pinName, "a"); }, {List::ElementAdded}, {List::ElementAdded}},
        {"comes and goes", [&] { AddPinTo(parent)->Delete(); }, {}, {}},
        {"moves", [&] { other->Include(&partPin, child); }, {List::ElementChanged}, {List::ElementRemoved}},
        {"leaves and returns",
         [&] { parent->Exclude(&partPin, child), parent->Include(&partPin, child); },
         {List::ElementChanged},
         {List::ElementChanged}},
        {"changes and goes",
         [&] { child->SetProp(&pinName, "a"), child->Delete(); },
         {List::ElementRemoved},
         {List::ElementRemoved}},
    };
    for (const auto& [what, operation, ofType, ofParent] : cases) {
        parent = AddPart();
        other = AddPart();
        child = AddPinTo(parent);
        // Made after the objects, so that the lists don't hear of the preparation.
        const Ears type(design->ChangesOf(&pin)), children(parent->ChangesOf(&partPin));
        design->AsOne(operation);
        EXPECT_EQ(ofType, type.told) << what;
        EXPECT_EQ(ofParent, children.told) << what;
    }
}

TEST_F(Events, ConcernOnlyTheListsOfTheirOwnParents)
{
    iDBObject* const parent = AddPart();
    iDBObject* const child = AddPinTo(AddPart());
    const Ears children(parent->ChangesOf(&partPin));
    child->SetProp(&pinName, "a");
    child->Delete();
    // A pin of another part must not even make this list update its view.
    EXPECT_EQ(0, children.updates);
    for (int i = 0; i < 100; ++i) // lists come and go
        const Ears other(AddPart()->ChangesOf(&partPin));
    // The list must still hear of its own pins after a hundred others have come and gone.
    AddPinTo(parent);
    EXPECT_EQ((std::vector<int>{SCL::iContainer::ElementAdded}), children.told);
}

TEST_F(Events, OfAnOperationComeAfterIt)
{
    iDBObject* const object = AddPart("U1");
    SCL::cEventMask name, both;
    name.AddId(partName.id);
    both.AddId(partName.id);
    both.AddId(partPin.id);
    struct Masks : SCL::tListener<SCL::iListener> {
        void OnEvent(int, void*, void* mask) override
        {
            // Makes an entry for each event, with the ids of its mask in ascending order. It stays
            // empty without a mask.
            std::vector<int>& ids = told.emplace_back();
            for (int id = 0; mask && id < 1000; ++id)
                if (static_cast<SCL::iEventMask*>(mask)->Contains(id))
                    ids.push_back(id);
        }
        std::vector<std::vector<int>> told;
    } masks;
    design->EventsOf(&part)->AddListener(&masks);
    // Deletions told here don't wait for the end of the operation, unlike those of EventsOf.
    const Ears account(design->DeletionsOf(&part));
    design->AsOne([&] {
        // Three masks for the same object and event become one event with the ids of them all.
        for (const auto* mask : {&name, &both, &name})
            object->Notify(*mask, PropertyChanged);
        // Its change is dropped with it. Only the deletion is left to tell, and as the object is
        // dead by then, its type is noted as empty.
        iDBObject* const gone = AddPart();
        gone->Notify(name, PropertyChanged);
        gone->Delete();
        EXPECT_EQ((std::vector<int>{ObjectDeleted}), account.told);
        EXPECT_EQ(Told(), parts.told);
    });
    EXPECT_EQ((Told{{PropertyChanged, "Part"}, {ObjectDeleted, ""}}), parts.told);
    EXPECT_EQ((std::vector<std::vector<int>>{{partName.id, partPin.id}, {}}), masks.told);
}

TEST_F(Events, TellApartWhatAnOperationHasPutInThePlaceOfOthers)
{
    constexpr int count = 10'000;
    const auto add = [&] {
        for (int i = 0; i < count; ++i)
            AddPin();
    };
    add();
    const Ears type(design->ChangesOf(&pin));
    // New pins may get the addresses of the old ones before any list is told. A removal and an
    // addition at the same place must not be merged into a change of one object.
    design->AsOne([&] { design->Clear(), add(); });
    EXPECT_EQ(count, std::count(type.told.begin(), type.told.end(), SCL::iContainer::ElementRemoved));
    EXPECT_EQ(count, std::count(type.told.begin(), type.told.end(), SCL::iContainer::ElementAdded));
}

TEST_F(Events, KeepNoPlaceOnceTheyAreTold)
{
    const Ears types[] = {Ears(design->ChangesOf(&part)), Ears(design->ChangesOf(&pin))};
    // Collects all addresses ever used. If events already told still held the place of their
    // objects, each round would need new ones.
    std::set<iDBObject*> places;
    std::size_t taken = 0;
    for (int round = 0; round < 5; ++round) {
        design->AsOne([&] {
            for (int i = 0; i < 5'000; ++i)
                places.insert({AddPart(), AddPin()});
        });
        // The first round has 10,000 objects alive at once, so that many addresses. All five
        // rounds together must stay below twice that, where no reuse at all would give 50,000.
        if (round == 0)
            taken = places.size();
        design->Clear();
    }
    EXPECT_GT(2 * taken, places.size());
}

TEST_F(Events, OfAnOperationThatThrowsAreToldNevertheless)
{
    const Follower follower(design.get(), part);
    // The exception goes through to the caller, but the part added before it exists, and the
    // follower must have heard of it.
    EXPECT_THROW(design->AsOne([&] {
        AddPart();
        throw 1;
    }),
                 int);
    EXPECT_TRUE(follower.IsRight());
}

} // namespace qor_ns::SDBAIF
