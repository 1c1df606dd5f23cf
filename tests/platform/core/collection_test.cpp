/*
 * Tests cCollection, a sorted and filtered view of a parent container, against Items, a simple
 * container that announces its changes. A change goes from Items through its events to the view,
 * and from there to a further view or a listener. Walk reads a container through handles, and its
 * result is compared with plain vectors. The tests cover edits during walks and notifications,
 * parents that go away, callbacks that throw, and the number of locks and comparisons.
 */
#include "platform/core/collection.h"

#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <random>
#include <set>
#include <unordered_set>

using namespace qor_ns::SCL;

namespace {

// The place is the item's index in Items, kept up to date there so that an item is found without a
// search.
struct Item {
    int value;
    std::int64_t place = 0;
};

// Owns its items, and frees each of them as soon as it is removed.
class Items : public tEvent<iContainer>, public tRefCounted<iRefCounted> {
public:
    Items(std::initializer_list<int> values = {})
    {
        for (const int value : values)
            Add(value);
    }

    // A negative place appends; otherwise the new item goes before the one that stood there.
    // Listeners are told last, when the set and the places are already right, since they may read
    // the container at once.
    Item* Add(int value, std::int64_t place = -1)
    {
        Item* const item =
            m_items.insert(place < 0 ? m_items.end() : m_items.begin() + place, std::unique_ptr<Item>(new Item{value}))
                ->get();
        m_present.insert(item);
        // Appending numbers the new item alone. Inserting at 2 renumbers from 2 to the end, as all
        // behind it have moved.
        Number(place < 0 ? GetSize() - 1 : place);
        Notify(ElementAdded, item);
        return item;
    }
    // Sends the event even when the value stays the same, which a test below uses.
    void Change(Item* item, int value)
    {
        item->value = value;
        Notify(ElementChanged, item);
    }
    Item* operator[](std::int64_t place) const { return m_items[place].get(); }

    std::int64_t GetSize() override { return m_items.size(); }
    // A place out of range attaches null, so a failed call also empties the handle.
    bool GetHandleAt(std::int64_t place, iHandle& handle) override
    {
        const bool found = place >= 0 && place < GetSize();
        handle.Attach(found ? m_items[place].get() : nullptr, GetHandleLocker(), nullptr);
        return found;
    }
    // An empty handle starts at the first item. As the end of a walk empties the handle, a further
    // call begins again.
    bool GetNextHandle(iHandle& handle) override
    {
        void* const current = handle;
        return GetHandleAt(current ? static_cast<Item*>(current)->place + 1 : 0, handle);
    }
    // Compares addresses only, so it may be asked about an item that has been freed.
    bool FindHandle(void* object) override { return m_present.contains(object); }
    iContainer* GetSelection() override { return nullptr; }
    bool AddHandle(void*) override { return false; }
    bool RemoveHandle(void* object) override
    {
        if (!FindHandle(object))
            return false;
        const auto found = m_items.begin() + static_cast<Item*>(object)->place;
        // Holds the item until the method returns. Listeners can therefore still read it in
        // ElementRemoved, but not afterwards.
        const std::unique_ptr<Item> item = std::move(*found);
        m_present.erase(object);
        // Erasing returns the position behind the removed item, which is the first whose number
        // has changed.
        Number(m_items.erase(found) - m_items.begin());
        Notify(ElementRemoved, object);
        return true;
    }
    // The items are already freed when AllChanged goes out, so it carries no item, and listeners
    // must drop the pointers they hold.
    void Clear() override { m_present.clear(), m_items.clear(), Notify(AllChanged, nullptr); }
    iContainer* GetParent() const override { return nullptr; }
    void SetParent(iContainer*) override {}
    iHandleLocker* GetHandleLocker() const override { return &locker; }

    // Counts the handles that hold an item at the moment: 0 means that each lock has been undone.
    mutable struct : iHandleLocker {
        void Lock(void*, const iHandle*) override { ++locks; }
        void Unlock(void*, const iHandle*) override { --locks; }
        int locks = 0;
    } locker;

private:
    void Number(std::int64_t from)
    {
        for (; from < GetSize(); ++from)
            m_items[from]->place = from;
    }

    std::vector<std::unique_ptr<Item>> m_items;
    std::unordered_set<void*> m_present;
};

// Counts its calls so that a test can limit the cost of sorting. Equal values are not less either
// way, so the comparator leaves their order open.
struct ByValue : iComparator, tRefCounted<iRefCounted> {
    bool IsLessThan(void* a, void* b) const override
    {
        ++comparisons;
        return static_cast<Item*>(a)->value < static_cast<Item*>(b)->value;
    }
    mutable std::int64_t comparisons = 0;
};

struct Even : iFilter {
    bool Meets(void* object) const override { return static_cast<Item*>(object)->value % 2 == 0; }
} even;

// Begins with an empty handle and goes on until there is no next element. The pointers returned
// are no longer locked and last only as long as their items.
std::vector<Item*> Walk(iContainer& container)
{
    std::vector<Item*> items;
    tHandle<Item> handle;
    while (container.GetNextHandle(handle))
        items.push_back(static_cast<Item*>(static_cast<void*>(handle)));
    return items;
}

std::vector<int> Values(const std::vector<Item*>& items)
{
    std::vector<int> values;
    for (const Item* item : items)
        values.push_back(item->value);
    return values;
}

using Numbers = std::vector<int>;

} // namespace

TEST(Collection, OffersItsParentsElementsWhileItHasAParent)
{
    Items items{3, 4, 1, 2};
    cCollection view(&items);
    EXPECT_EQ((Numbers{3, 4, 1, 2}), Values(Walk(view)));
    view.SetFilter(&even);
    EXPECT_EQ((Numbers{4, 2}), Values(Walk(view)));
    view.SetSort(new ByValue);
    EXPECT_EQ((Numbers{2, 4}), Values(Walk(view)));
    // Item 1 is the 4, which passes the filter, and item 0 is the 3, which doesn't.
    EXPECT_TRUE(view.FindHandle(items[1]));
    EXPECT_FALSE(view.FindHandle(items[0]));
    view.SetFilter(nullptr);
    EXPECT_EQ((Numbers{1, 2, 3, 4}), Values(Walk(view)));

    view.SetParent(nullptr);
    EXPECT_EQ(0, view.GetSize());
    EXPECT_TRUE(Walk(view).empty());
    EXPECT_FALSE(view.FindHandle(items[1]));
    EXPECT_EQ(nullptr, view.GetHandleLocker());
}

TEST(Collection, LocksTheElementsThatItHandsOut)
{
    Items items{2, 1};
    // The second view reads the first, so a lock has to pass through both to reach the locker of
    // the items.
    cCollection sorted(&items, true, new ByValue), view(&sorted);
    {
        tHandle<Item> first, second;
        EXPECT_TRUE(view.GetNextHandle(first));
        EXPECT_TRUE(sorted.GetHandleAt(1, second));
        EXPECT_EQ(2, items.locker.locks);
        // There are only places 0 and 1. The failed call also gives up the element that the handle
        // held before.
        EXPECT_FALSE(sorted.GetHandleAt(2, second));
        EXPECT_FALSE(second.IsValid());
        EXPECT_FALSE(sorted.GetHandleAt(-1, second));
    }
    EXPECT_EQ(0, items.locker.locks);
}

// Applies random changes to a container and compares views of it, and what their events tell, with plain vectors.
TEST(Collection, FollowsItsParent)
{
    struct Case {
        const char* what;
        bool sorted, filtered, chained; // chained: a filtered view of the view
    };
    // Holds the elements of the view as a listener knows them from the events alone.
    struct Mirror : tListener<iListener> {
        // Starts listening while the container is empty, so an empty set is the right beginning.
        explicit Mirror(cCollection& theView) : view(theView) { view.AddListener(this); }
        void OnEvent(int event, void* data, void*) override
        {
            Item* const item = static_cast<Item*>(data);
            // Only this event makes the mirror read the view. The others must suffice by
            // themselves, or a missing event would go unnoticed.
            if (event == iContainer::AllChanged) {
                const auto all = Walk(view);
                items = {all.begin(), all.end()};
            } else if (event == iContainer::ElementRemoved)
                items.erase(item);
            else
                items.insert(item);
        }
        cCollection& view;
        std::set<Item*> items;
    };

    for (const auto& [what, sorted, filtered, chained] : {Case{"sorted", true, false, false},
                                                          {"filtered", false, true, false},
                                                          {"both", true, true, false},
                                                          {"a filtered view of a plain one", false, false, true},
                                                          {"a filtered view of a sorted one", true, false, true},
                                                          {"a filtered view of a filtered one", false, true, true}}) {
        SCOPED_TRACE(what);
        // The fixed seed makes a failing step come up again in the next run.
        std::mt19937 random(7);
        Items items;
        cCollection first(&items, true, sorted ? new ByValue : nullptr);
        first.SetFilter(filtered ? &even : nullptr);
        cCollection second(&first);
        second.SetFilter(&even);
        cCollection& view = chained ? second : first;
        Mirror mirror(view);

        for (int step = 0; step < 5000; ++step) {
            const std::int64_t size = items.GetSize();
            const std::int64_t place = size ? random() % size : 0;
            const int value = random() % 50;
            // Of eight draws three add, two remove and two change. The last clears once in a
            // hundred, so about 6 times in 5000 steps, which leaves the container time to grow.
            switch (random() % 8) {
            case 0:
            case 1:
                items.Add(value);
                break;
            case 2:
                items.Add(value, place);
                break;
            case 3:
            case 4:
                if (size)
                    items.RemoveHandle(items[place]);
                break;
            case 5:
            case 6:
                if (size)
                    items.Change(items[place], value);
                break;
            default:
                if (random() % 100 == 0)
                    items.Clear();
            }
            // Checks about one step in four, so that several changes can gather between two reads.
            if (random() % 4)
                continue;

            // Worked out anew from the container, without the view.
            std::vector<Item*> expected = Walk(items);
            if (filtered || chained)
                std::erase_if(expected, [](Item* item) { return !even.Meets(item); });
            if (sorted)
                std::stable_sort(expected.begin(), expected.end(),
                                 [](Item* a, Item* b) { return a->value < b->value; });

            const std::vector<Item*> found = Walk(view);
            // Compares values, since elements of equal value may stand in another order in a
            // sorted view. Without a sort the order must match element by element, as checked
            // below.
            ASSERT_EQ(Values(expected), Values(found)) << "step " << step;
            ASSERT_EQ(std::set(expected.begin(), expected.end()), mirror.items) << "step " << step;
            ASSERT_EQ(std::set(found.begin(), found.end()), mirror.items) << "step " << step;
            if (!sorted) {
                ASSERT_EQ(expected, found) << "step " << step;
            }
            ASSERT_EQ(static_cast<std::int64_t>(found.size()), view.GetSize());
            if (!found.empty()) {
                const std::int64_t at = random() % found.size();
                tHandle<Item> handle;
                ASSERT_TRUE(view.GetHandleAt(at, handle));
                ASSERT_EQ(found[at], static_cast<void*>(handle));
            }
        }
    }
}

TEST(Collection, ListensOnlyOnceItIsRead)
{
    Items items{2, 1};
    cCollection view(&items, true, new ByValue);
    view.SetFilter(&even);
    // Added before the first read, so the view can't have heard of it and has to find it when it
    // reads.
    items.Add(0);
    EXPECT_FALSE(items.HasListeners());
    EXPECT_EQ((Numbers{0, 2}), Values(Walk(view)));
    EXPECT_TRUE(items.HasListeners());
    view.SetParent(nullptr);
    EXPECT_FALSE(items.HasListeners());
}

TEST(Collection, MeetsEveryElementOnceWhileAWalkEditsThem)
{
    constexpr int count = 20000;
    Items items;
    for (int i = 0; i < count; ++i)
        items.Add(i);
    // The view keeps the comparator alive, so its count can still be read through this pointer at
    // the end.
    auto* const sort = new ByValue;
    cCollection view(&items, true, sort);

    // Each goes behind all others.
    tHandle<Item> handle;
    std::vector<Item*> met;
    while (view.GetNextHandle(handle)) {
        met.push_back(static_cast<Item*>(static_cast<void*>(handle)));
        // The first element goes from 0 to 20000 and so behind 19999. The walk must still go on
        // with 1 and not from the element's new position, where it would end at once.
        items.Change(met.back(), met.back()->value + count);
    }
    EXPECT_EQ(Walk(items), met);

    // By position, with a read after every change.
    for (int i = 0; i < count; ++i) {
        view.GetHandleAt(i, handle);
        Item* const item = static_cast<Item*>(static_cast<void*>(handle));
        // The value stays the same, so the order does too, but the view is told of a change before
        // each read.
        items.Change(item, item->value);
    }
    EXPECT_EQ(Walk(items), Walk(view));
    // Allows 2 million comparisons. Sorting anew for each of the 20000 reads would take at least
    // 19999 each time, about 400 million.
    EXPECT_LT(sort->comparisons, count * 100);
}

TEST(Collection, PassesOverElementsThatLeaveDuringAWalk)
{
    Items items{8, 6, 4, 2, 0};
    cCollection view(&items, true, new ByValue);
    view.SetFilter(&even);
    tHandle<Item> handle;
    // The view shows 0, 2, 4, 6, 8, and the handle is at 0. Then the 2 is removed and the 4
    // becomes 5, which the filter rejects, so 6 comes next.
    view.GetNextHandle(handle);
    items.RemoveHandle(items[3]);
    items.Change(items[2], 5);
    EXPECT_TRUE(view.GetNextHandle(handle));
    EXPECT_EQ(6, static_cast<Item*>(static_cast<void*>(handle))->value);

    // Deleting what the handle refers to starts the walk again, whether the handle was emptied or not.
    for (int i = 0; view.GetNextHandle(handle); ++i) {
        items.RemoveHandle(handle);
        if (i % 2)
            handle.Invalidate();
    }
    EXPECT_EQ((Numbers{5}), Values(Walk(items)));
}

TEST(Collection, ClearsWhatItShows)
{
    Items items{1, 2, 3, 4};
    cCollection view(&items);
    view.SetFilter(&even);
    // Removes from the parent just the elements that pass the filter. Without a filter, as below,
    // the parent is emptied.
    view.Clear();
    EXPECT_EQ((Numbers{1, 3}), Values(Walk(items)));
    cCollection(&items).Clear();
    EXPECT_EQ(0, items.GetSize());
}

TEST(Collection, IsEmptyOnceTheParentThatItReadIsGone)
{
    auto items = std::make_unique<Items>(std::initializer_list<int>{2, 1});
    cCollection view(items.get(), true, new ByValue), further(&view, true, new ByValue);
    // This read makes both views listen to their parents, so the loss of the container has to be
    // passed on through the first view to the second.
    EXPECT_EQ(2, further.GetSize());
    items.reset();
    EXPECT_EQ(0, view.GetSize());
    EXPECT_EQ(0, further.GetSize());
}

TEST(Collection, MissesNothingWhenItIsFirstReadDuringANotification)
{
    struct Reader : tListener<iListener> {
        void OnEvent(int event, void* data, void*) override
        {
            // The edits below send events to this same listener. Reacting to ElementChanged alone
            // keeps them from starting it over without end.
            if (event != iContainer::ElementChanged)
                return;
            // The first read of the view, in the middle of the notification. The edits that follow
            // must reach it although it has only just begun to listen.
            EXPECT_EQ(2, view->GetSize());
            items->Add(3);
            items->RemoveHandle(data);
            items->Add(4);
            EXPECT_EQ((Numbers{2, 3, 4}), Values(Walk(*view)));
        }
        Items* items;
        cCollection* view;
    } reader;
    Items items{1, 2};
    cCollection view(&items, true, new ByValue);
    reader.items = &items;
    reader.view = &view;
    items.AddListener(&reader);
    items.Change(items[0], 1);
    // Read again after the outer notification has ended, whose item was removed and freed
    // meanwhile. The 0 added next shows that the view still follows.
    EXPECT_EQ((Numbers{2, 3, 4}), Values(Walk(view)));
    items.Add(0);
    EXPECT_EQ((Numbers{0, 2, 3, 4}), Values(Walk(view)));
}

TEST(Collection, IsReadAnewAfterItsSortOrFilterHasThrown)
{
    struct Fails : Even {
        // Throws an int while fail is set, and otherwise filters like Even.
        bool Meets(void* object) const override { return fail ? throw 1 : Even::Meets(object); }
        bool fail = false;
    } filter;
    Items items{4, 2};
    cCollection view(&items, true, new ByValue);
    view.SetFilter(&filter);
    // Fills the view first, so that the two changes below meet one that has already been read.
    EXPECT_EQ(2, view.GetSize());
    items.Add(0);
    items.Change(items[1], 6);
    filter.fail = true;
    EXPECT_THROW(view.GetSize(), int);
    filter.fail = false;
    // Both changes must be there, the new 0 and the 2 that became 6, though the read that should
    // have taken them in broke off.
    EXPECT_EQ((Numbers{0, 4, 6}), Values(Walk(view)));
}

// The typed collections are a property as well, with one count for both.
TEST(Collection, CombinesWithAPropertyUnderOneCount)
{
    // The virtual base lets Property and cCollection share a single count within Typed.
    struct Property : virtual tRefCounted<iRefCounted>, iEventClient {
        Property() = default;
        Property(Property& other) : tRefCounted<iRefCounted>(other), iEventClient(other) {}
    };
    struct Typed : Property, cCollection {
        explicit Typed(int& theLives) : container(new Items{2, 1, 4}), lives(theLives)
        {
            SetParent(container.get());
            SetSort(new ByValue);
            ++lives;
        }
        // The most derived class constructs the virtual bases, so they are named here, or the copy
        // would not take them from other. The container itself is shared, not copied.
        Typed(Typed& other)
            : tRefCounted<iRefCounted>(other), tEvent<iContainer>(other), cFiltered(other), Property(other),
              cCollection(other), container(other.container), lives(other.lives)
        {
            ++lives;
        }
        ~Typed() override
        {
            // The members go before the base classes, so the container could be freed while
            // cCollection still refers to it. Detaching first prevents that.
            SetParent(nullptr);
            --lives;
        }
        cSharedPtr<Items> container;
        int& lives;
    };

    int lives = 0;
    cSharedPtr<Typed> original(new Typed(lives));
    cSharedPtr<Property> property(original.get());
    original->SetFilter(&even);
    cSharedPtr<Typed> copy(new Typed(*original));
    // The object lives on through property, as both pointers use the same count. Hence lives stays
    // at 2 here, and falls to 1 when property lets go.
    original = nullptr;
    EXPECT_EQ(2, lives);
    property = nullptr;
    EXPECT_EQ(1, lives);
    EXPECT_EQ((Numbers{2, 4}), Values(Walk(*copy)));
    copy = nullptr;
    EXPECT_EQ(0, lives);
}
