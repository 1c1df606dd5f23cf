/*
 * Checks that the views of pins keep up with the database while pins are made, renamed, selected,
 * moved between parents and deleted. Walk reads what a view lists, which is compared with the
 * database's own iteration or with handles the test holds, and Mirror checks the events. Other
 * tests cover lifetimes: copies that outlive the original, detached views, deleted parents,
 * destroyed databases and handles of objects that are gone.
 */
#include "core/exchange_database.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoFromTo.h"
#include "schema/board/BeoPin.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <set>

using namespace qor_ns;
using SCL::iContainer;

namespace {

using Objects = std::vector<void*>;

struct Design : DVQ_Database {
    Design() : DVQ_Database(SDBAIF::CreateDatabase().get()) {}
};

DVQ_BeoPin NewPin(const Design& design, const char* name)
{
    DVQ_BeoPin pin;
    pin.Create(&design);
    pin.SetNameDirect(name);
    return pin;
}

DVQ_BeoComponent NewComponent(const Design& design)
{
    DVQ_BeoComponent component;
    component.Create(&design);
    return component;
}

// An empty handle makes GetNextHandle start at the front, and its false at the end stops the loop.
// The result is in the view's own order.
Objects Walk(iContainer& container)
{
    Objects objects;
    SCL::tHandle<void> handle;
    while (container.GetNextHandle(handle))
        objects.push_back(handle);
    return objects;
}

// Stable, so pins of equal name keep the order in which they came in, which the sorted views are
// held to as well.
Objects SortedByName(Objects objects)
{
    std::stable_sort(objects.begin(), objects.end(),
                     [](void* a, void* b) { return SDB_BeoPin::DefaultSort(a, b) < 0; });
    return objects;
}

// Knows only what the events say.
class Mirror : public SCL::tListener<SCL::iListener> {
public:
    // The call to OnEvent fills the set with what the view lists already, as later events tell of
    // changes alone.
    explicit Mirror(iContainer& view) : m_view(view)
    {
        view.AddListener(this);
        OnEvent(iContainer::AllChanged, nullptr, nullptr);
    }
    void OnEvent(int event, void* object, void*) override
    {
        // AllChanged names no object, so the view is walked again. A code other than removal
        // counts as an insertion, which changes nothing for an object that is in the set already.
        if (event == iContainer::AllChanged) {
            const Objects all = Walk(m_view);
            objects = {all.begin(), all.end()};
        } else if (event == iContainer::ElementRemoved)
            objects.erase(object);
        else
            objects.insert(object);
    }
    std::set<void*> objects;

private:
    iContainer& m_view;
};

TEST(ObjectCollection, FollowsEveryEdit)
{
    Design design;
    DVQ_BeoComponent part = NewComponent(design), other = NewComponent(design);
    SDB_BeoPin::Collection byName(&design, true);
    // Made on its own, a selector lists each pin of the database; the one from GetSelector below
    // follows the selected pins.
    SDB_BeoPin::cSelector all(&design);
    SDB_BeoComponent::cBeoPinCollection ofPart(part.GetHandle(), true), ofPartByName(part.GetHandle(), true);
    ofPartByName.SetSort(new SDB_BeoPin::cDefaultSort);

    struct {
        const char* what;
        iContainer& view;
        // It must come after `view`, which its initializer reads. A mirror hands its own address
        // to the view, so it is built in place here and must not be copied or moved afterwards.
        Mirror mirror{view};
        Objects expected{};
    } views[] = {{"by name", byName},
                 {"all", all},
                 {"selected", *design.GetSelector(&SDB_Database::DBUID_BeoPin)},
                 {"of a component", ofPart},
                 {"of a component by name", ofPartByName}};

    // A fixed seed and plain remainders give the same edits in each run, so a failure can be found
    // again by its step number.
    std::mt19937 random(5);
    std::vector<DVQ_BeoPin> pins;
    for (int step = 0; step < 2000; ++step) {
        const std::string name = FormattedString("U%d", int(random() % 30));
        // Leaves at least one pin, so the remainder below isn't taken by zero. About one step in
        // five adds and one in seven deletes, so some 2000 * (1/5 - 1/7), or 114, pins remain for
        // 30 names, and equal names are common.
        if (pins.size() < 3 || random() % 5 == 0)
            pins.push_back(NewPin(design, name.c_str()));
        DVQ_BeoPin& pin = pins[random() % pins.size()];
        switch (random() % 7) {
        case 0:
            pin.Delete();
            // The last pin fills the gap. If the deleted pin was itself the last, `pin` refers
            // past the end after this, so code after the switch must not use it.
            std::swap(pin, pins.back());
            pins.pop_back();
            break;
        case 1:
        case 2:
            pin.SetNameDirect(name.c_str());
            break;
        case 3:
            pin.SetSelected(!pin.IsSelected());
            break;
        case 4:
            part.ExcludeBeoPin(pin);
            break;
        default:
            (random() % 3 ? part : other).IncludeBeoPin(pin);
        }
        // Two steps in three go unchecked, so that several edits pile up before the views are read
        // again.
        if (random() % 3)
            continue;

        for (auto& view : views)
            view.expected.clear();
        // The indexes depend on the order of the entries in `views`. The database's iteration
        // gives the lists of all and of selected pins, the part's iteration gives its children,
        // and the lists by name are sorted from these.
        for (DVQ_BeoPin each; each.GetNext(&design);) {
            views[1].expected.push_back(each.GetHandle());
            if (each.IsSelected())
                views[2].expected.push_back(each.GetHandle());
        }
        for (DVQ_BeoPin each; part.GetNextBeoPin(&each);)
            views[3].expected.push_back(each.GetHandle());
        views[0].expected = SortedByName(views[1].expected);
        views[4].expected = SortedByName(views[3].expected);

        for (const auto& [what, view, mirror, expected] : views) {
            ASSERT_EQ(expected, Walk(view)) << what << " in step " << step;
            ASSERT_EQ(std::set(expected.begin(), expected.end()), mirror.objects) << what << " in step " << step;
            ASSERT_EQ(std::int64_t(expected.size()), view.GetSize()) << what << " in step " << step;
        }
    }
}

TEST(ObjectCollection, SeesChangesUnderEachParentOfAnObject)
{
    Design design;
    DVQ_BeoPin first = NewPin(design, "U1"), second = NewPin(design, "U2");
    DVQ_BeoFromTo parents[2];
    std::vector<std::unique_ptr<SDB_BeoFromTo::cBeoPinCollection>> views;
    for (DVQ_BeoFromTo& parent : parents) {
        parent.Create(&design);
        parent.IncludeBeoPin(first);
        parent.IncludeBeoPin(second);
        views.emplace_back(new SDB_BeoFromTo::cBeoPinCollection(parent.GetHandle(), true))
            ->SetSort(new SDB_BeoPin::cDefaultSort);
        // Read once before the edits, so that a list kept from here would show as out of date
        // below.
        EXPECT_EQ((Objects{first.GetHandle(), second.GetHandle()}), Walk(*views.back()));
    }
    first.SetNameDirect("U3");
    parents[0].ExcludeBeoPin(second);
    EXPECT_EQ(Objects{first.GetHandle()}, Walk(*views[0]));
    EXPECT_EQ((Objects{second.GetHandle(), first.GetHandle()}), Walk(*views[1]));
}

TEST(ObjectCollection, SharesItsContainerWithItsCopies)
{
    Design design;
    DVQ_BeoComponent part = NewComponent(design);
    // Made and included in the reverse of their name order, so a sorted view and an unsorted one
    // give different answers. Names sort by number, 9 before 10.
    DVQ_BeoPin second = NewPin(design, "U10"), first = NewPin(design, "U9");
    part.IncludeBeoPin(second);
    part.IncludeBeoPin(first);

    // Copies a view, lets go of the original and walks the copy. The mask is compared by address,
    // so the copy must point to the very one that the original was given.
    const auto outlives = [](auto* original, const Objects& expected) {
        SCL::cSharedPtr kept(original);
        const SCL::cEventMask mask;
        original->SetFilterEventMask(&mask);
        std::remove_pointer_t<decltype(original)> copy(*original);
        EXPECT_EQ(original->GetParent(), copy.GetParent());
        EXPECT_EQ(&mask, copy.GetFilterEventMask());
        kept = nullptr;
        EXPECT_EQ(expected, Walk(copy));
    };
    outlives(new SDB_BeoPin::Collection(&design, true), {first.GetHandle(), second.GetHandle()});
    outlives(new SDB_BeoPin::cSelector(&design), {second.GetHandle(), first.GetHandle()});
    outlives(new SDB_BeoComponent::cBeoPinCollection(part.GetHandle(), true), {second.GetHandle(), first.GetHandle()});
}

TEST(ObjectCollection, IsEmptyWhileItIsDetached)
{
    Design design;
    const DVQ_BeoPin pin = NewPin(design, "U1");
    SDB_BeoPin::Collection pins(&design, false);
    EXPECT_EQ(nullptr, pins.GetParent());
    EXPECT_EQ(0, pins.GetSize());
    pins.Load(true);
    iContainer* const container = pins.GetParent();
    EXPECT_EQ(Objects{pin.GetHandle()}, Walk(pins));
    pins.Load(false);
    EXPECT_EQ(0, pins.GetSize());
    pins.Load(true);
    // Loading again attaches to the container of the first time, not to a new one.
    EXPECT_EQ(container, pins.GetParent());
    EXPECT_EQ(1, pins.GetSize());
}

TEST(ObjectCollection, IsEmptyWithoutObjectsToListOrOnceTheyAreGone)
{
    EXPECT_EQ(0, SDB_BeoPin::Collection(nullptr, true).GetSize());
    EXPECT_EQ(0, SDB_BeoPin::cSelector(nullptr).GetSize());
    EXPECT_EQ(0, SDB_BeoPin::cContainer(nullptr).GetSize());
    EXPECT_EQ(0, SDB_BeoComponent::cBeoPinCollection(nullptr, true).GetSize());

    auto design = std::make_unique<Design>();
    DVQ_BeoComponent part = NewComponent(*design);
    DVQ_BeoPin pin = NewPin(*design, "U1");
    part.IncludeBeoPin(pin);
    // One view is read before its parent is deleted and the other isn't; both must come out empty.
    SDB_BeoComponent::cBeoPinCollection read(part.GetHandle(), true), unread(part.GetHandle(), true);
    read.SetSort(new SDB_BeoPin::cDefaultSort);
    EXPECT_EQ(1, read.GetSize());
    part.Delete();
    EXPECT_EQ(0, read.GetSize());
    EXPECT_EQ(0, unread.GetSize());

    SDB_BeoPin::Collection pins(design.get(), true);
    EXPECT_EQ(1, pins.GetSize());
    design->Clear();
    EXPECT_EQ(0, pins.GetSize());
    // The views outlive the database from here on, and their destructors run without it.
    design.reset();
    EXPECT_EQ(0, pins.GetSize());
}

TEST(ObjectCollection, TakesTheHandleOfAnObjectThatIsGoneForAnEmptyOne)
{
    for (const bool isDestroyed : {false, true}) {
        SCOPED_TRACE(isDestroyed ? "of a database that is destroyed" : "whose place another has taken");
        Design design;
        auto former = std::make_unique<Design>();
        NewPin(design, "U0");
        std::vector<DVQ_BeoPin> gone;
        // These handles are kept past the end of their objects. In the first round the objects
        // belong to `design`, which is cleared; in the second they belong to `former`, which is
        // destroyed.
        for (int i = 0; i < 2000; ++i)
            gone.push_back(NewPin(isDestroyed ? *former : design, "old"));
        design.Clear();
        DVQ_BeoComponent part = NewComponent(design), other = NewComponent(design);
        // More pins than were lost, 3000 against 2000, so that new objects can take the places of
        // the old ones.
        for (int i = 0; i < 3000; ++i) {
            DVQ_BeoPin pin = NewPin(design, "new");
            pin.SetSelected(true);
            part.IncludeBeoPin(pin);
        }
        former.reset();

        SDB_BeoPin::cContainer container(&design);
        SDB_BeoPin::Collection byName(&design, true);
        SDB_BeoComponent::cBeoPinCollection ofPart(part.GetHandle(), true), ofOther(other.GetHandle(), true);
        SCL::cCollection& selected = *design.GetSelector(&SDB_Database::DBUID_BeoPin);
        for (const DVQ_BeoPin& pin : gone) {
            ASSERT_FALSE(ofOther.AddHandle(pin));
            ASSERT_FALSE(selected.Meets(pin));
            ASSERT_FALSE(container.GetSort()->IsLessThan(pin, pin));
            ASSERT_EQ(0, SDB_BeoPin::DefaultSort(pin, nullptr));
            for (iContainer* view : std::initializer_list<iContainer*>{&container, &byName, &ofPart, &selected}) {
                ASSERT_FALSE(view->FindHandle(pin));
                ASSERT_FALSE(view->RemoveHandle(pin));
                // GetNextHandle treats a gone handle like an empty one and starts at the front, so
                // `next` has to equal the object at index 0.
                DVQ_BeoPin next = pin, first;
                ASSERT_TRUE(view->GetNextHandle(next) && view->GetHandleAt(0, first));
                ASSERT_EQ(first.GetHandle(), next.GetHandle());
            }
        }
        EXPECT_EQ(3000, container.GetSize());
    }
}

TEST(ObjectCollection, TakesOnlyChildrenOfItsType)
{
    Design design;
    const DVQ_BeoComponent part = NewComponent(design);
    SDB_BeoComponent::cBeoPinCollection pins(part.GetHandle(), true);
    EXPECT_FALSE(pins.AddHandle(NewComponent(design)));
    EXPECT_FALSE(pins.AddHandle(nullptr));
    EXPECT_TRUE(pins.AddHandle(NewPin(design, "1")));
    // Adding through the view also puts the pin under the part itself, and the refused component
    // and null have left no child.
    EXPECT_EQ(1, part.GetBeoPinCount());
}

TEST(ObjectCollection, LetsItsListenersMakeAndDropOtherViews)
{
    struct Listener : SCL::tListener<SCL::iListener> {
        void OnEvent(int, void*, void*) override
        {
            // Destroys and makes views in the middle of a notification. An event ends with 40 new
            // views, those at even indexes over the whole database and those at odd ones over the
            // part.
            views.clear();
            for (int i = 0; i < 20; ++i) {
                views.emplace_back(new SDB_BeoPin::Collection(&design, true))->GetSize();
                views.emplace_back(new SDB_BeoComponent::cBeoPinCollection(part, true))->GetSize();
            }
        }
        Design design;
        SDBAIF::iDBObject* part = nullptr;
        std::vector<std::unique_ptr<SCL::cCollection>> views;
    } listener;

    Design& design = listener.design;
    DVQ_BeoComponent part = NewComponent(design);
    listener.part = part.GetHandle();
    // Declared after the listener, so these views are destroyed first and don't outlive what they
    // call.
    SDB_BeoPin::Collection pins(&design, true), further(&design, true);
    SDB_BeoComponent::cBeoPinCollection ofPart(part.GetHandle(), true);
    for (iContainer* view : std::initializer_list<iContainer*>{&pins, &ofPart, &further})
        view->AddListener(&listener);

    DVQ_BeoPin pin = NewPin(design, "U1"), second = NewPin(design, "U2");
    part.IncludeBeoPin(pin);
    part.IncludeBeoPin(second);
    pin.SetNameDirect("U3");
    for (const auto& view : listener.views)
        EXPECT_EQ(2, view->GetSize());
    pin.Delete();
    EXPECT_EQ(Objects{second.GetHandle()}, Walk(pins));
    EXPECT_EQ(Objects{second.GetHandle()}, Walk(*listener.views[0]));
    EXPECT_EQ(Objects{second.GetHandle()}, Walk(*listener.views[1]));
}

TEST(ObjectCollection, HandsOutItsObjectsAsValues)
{
    using Collection = SDB_BeoPin::Collection;
    struct Pins : Collection {
        using Collection::Collection;
        using Collection::GetTypedValue;
        using Collection::SetTypedValue;
    };
    Design design;
    const DVQ_BeoPin first = NewPin(design, "U1"), second = NewPin(design, "U2");
    Pins pins(&design, true);
    SDB_BeoPin pin = first;
    Pins::cStateSaver saver;
    // The saver keeps the value that the call overwrites: `pin` goes from U1 to U2, and the saver
    // holds U1.
    EXPECT_EQ(1, pins.GetTypedValue(second.GetHandle(), pin, saver, nullptr));
    EXPECT_EQ("U2", pin.GetName());
    EXPECT_EQ("U1", saver.handle.GetName()) << "what the handle was before";
    EXPECT_EQ(1, pins.SetTypedValue(first.GetHandle(), pin, nullptr));
    EXPECT_EQ("U1", pin.GetName());
    EXPECT_EQ(0, pins.GetTypedValue(nullptr, pin, saver, nullptr));
    EXPECT_EQ(0, pins.GetTypedValue(NewComponent(design), pin, saver, nullptr));
}

TEST(NameSort, CountsByNumbersAndPutsNothingFirst)
{
    Design design;
    const DVQ_BeoPin pins[] = {NewPin(design, ""), NewPin(design, "U2"), NewPin(design, "U10"), NewPin(design, "U10")};
    void* const objects[] = {nullptr, pins[0].GetHandle(), pins[1].GetHandle(), pins[2].GetHandle(),
                             pins[3].GetHandle()};
    // Equal ranks mean that neither comes before the other. Null and an empty name share rank 0,
    // and U2 comes before U10 although plain text order would put it after. The loops try 25
    // pairs, an object with itself included.
    const int ranks[] = {0, 0, 1, 2, 2};
    for (int a = 0; a < 5; ++a)
        for (int b = 0; b < 5; ++b)
            EXPECT_EQ(ranks[a] < ranks[b], SDB_BeoPin::cDefaultSort().IsLessThan(objects[a], objects[b])) << a << b;
}

} // namespace
