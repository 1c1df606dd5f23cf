/*
 * Plays random edits against a small design while listeners on its views edit back, and checks
 * that no view loses track. Board::Step makes one edit through Act; the events it raises reach
 * React, which may walk a view, reverse the change, throw or edit again. ExpectAllViewsRight then
 * compares the long-lived views with newly built ones. The later tests let a listener save to,
 * clear or reload the storage tree from within a load, and settle when a listener hears of a
 * changed name.
 */
#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"

#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <random>

using namespace qor_ns;
using SCL::cCollection;
using SCL::iContainer;
using SDBAIF::iDBObject;

namespace {

using Objects = std::vector<void*>;

struct Design : DVQ_Database {
    Design() : DVQ_Database(SDBAIF::CreateDatabase().get()) {}
};

// The object has to be created in the design before it can take a name. It belongs to the design
// and not to the returned handle, so a caller may drop the result, as Board does with its
// components.
template <class T> T New(const Design& design, const char* name)
{
    T object;
    object.Create(&design);
    object.SetName(name);
    return object;
}

struct Listener : SCL::tListener<SCL::iListener> {
    // An empty reaction can be stored, but calling it throws std::bad_function_call, so a listener
    // that will hear events needs a real one.
    explicit Listener(std::function<void(int, iDBObject*)> theReaction = {}) : reaction(std::move(theReaction)) {}
    void OnEvent(int event, void* object, void*) override { reaction(event, static_cast<iDBObject*>(object)); }
    std::function<void(int, iDBObject*)> reaction;
};

// Typed, as a host walks: the handle of an object that has gone would start the walk again.
template <class T> Objects Walk(iContainer& view)
{
    Objects objects;
    // The limit ends a walk that keeps starting again. React asserts fewer than 10'000 objects, so
    // a walk that runs into the limit shows up as a failure and not as a hang.
    for (T each; view.GetNextHandle(each) && objects.size() < 10'000;)
        objects.push_back(each.GetHandle());
    return objects;
}

// Reference counted because the tests hand it over as a bare new and never delete it themselves.
class Filter : public SCL::iFilter, public SCL::tRefCounted<SCL::iRefCounted> {
public:
    explicit Filter(std::function<bool(iDBObject&)> meets) : m_meets(std::move(meets)) {}
    bool Meets(void* object) const override { return m_meets(*static_cast<iDBObject*>(object)); }

private:
    std::function<bool(iDBObject&)> m_meets;
};

class ByPinCount : public SCL::iComparator, public SCL::tRefCounted<SCL::iRefCounted> {
public:
    // Nets with equally many pins are equivalent here, neither being less. ExpectAllViewsRight
    // compares whole sequences, so an old view and a new one must also settle such ties alike.
    bool IsLessThan(void* a, void* b) const override { return Count(a) < Count(b); }

private:
    static std::int64_t Count(void* net)
    {
        return static_cast<iDBObject*>(net)->GetCount(&SchemaIds::DBUID_BeoNet_BeoPin);
    }
};

template <class T> bool IsSelected(iDBObject& object)
{
    T handle;
    handle.SetHandle(&object);
    return handle.IsSelected();
}

// A small board with views of all kinds. Their listeners do what comes to their mind.
class Board {
public:
    // The seed fixes the whole sequence of draws, so a failing seed and step can be played again.
    // The components come first because two of the views below are built from the handle of
    // m_part.
    explicit Board(unsigned seed) : m_random(seed)
    {
        for (const char* name : {"U1", "U2"})
            New<DVQ_BeoComponent>(m_design, name);
        m_part.GetFirst(&m_design);

        using Net = DVQ_BeoNet;
        using Pin = DVQ_BeoPin;
        // Each lambda builds a complete view with its filter and order. It is kept and called
        // again for every check, so it must not depend on anything but the design and m_part.
        Add<Net>("nets by name", [&] { return new SDB_BeoNet::Collection(&m_design, true); });
        Add<Net>("all nets", [&] { return new SDB_BeoNet::cSelector(&m_design); });
        Add<Net>("nets by their pins", [&] {
            auto* const view = new SDB_BeoNet::cSelector(&m_design);
            view->SetSort(new ByPinCount);
            return view;
        });
        Add<Net>("nets with pins", [&] {
            auto* const view = new SDB_BeoNet::Collection(&m_design, true);
            view->SetFilter(
                new Filter([](iDBObject& net) { return net.GetCount(&SchemaIds::DBUID_BeoNet_BeoPin) > 0; }));
            return view;
        });
        Add<Pin>("pins by name", [&] { return new SDB_BeoPin::Collection(&m_design, true); });
        Add<Pin>("selected pins", [&] {
            auto* const view = new SDB_BeoPin::cSelector(&m_design);
            view->SetFilter(new Filter(IsSelected<Pin>));
            return view;
        });
        Add<Pin>("pins of a component",
                 [&] { return new SDB_BeoComponent::cBeoPinCollection(m_part.GetHandle(), true); });
        Add<Pin>("pins of a component by name", [&] {
            auto* const view = new SDB_BeoComponent::cBeoPinCollection(m_part.GetHandle(), true);
            view->SetSort(new SDB_BeoPin::cDefaultSort);
            return view;
        });
        Add<DVQ_GoAttribute>("attributes of a name", [&] {
            auto* const view = new SDB_GoAttribute::cSelector(&m_design);
            view->SetFilter(new Filter([](iDBObject& object) {
                DVQ_GoAttribute attribute;
                attribute.SetHandle(&object);
                return attribute.GetName() == "N1";
            }));
            return view;
        });
        // The design itself reports nets and pins to the same listener that is attached to some of
        // the views, so one edit can lead to several reactions.
        for (const SDBAIF::DBUID* type : {DVQ_BeoNet::Facts.id, DVQ_BeoPin::Facts.id})
            m_design.AddListener(&m_listener, type);
    }
    ~Board()
    {
        // Runs before any member is destroyed, so the listener lets go while the views and the
        // design it hears are still whole.
        m_listener.Disconnect();
        m_selectedByName.SetParent(nullptr);
    }

    void Step()
    {
        // Act raises events, React may call Act, and so on. The budget bounds that recursion:
        // after 20 reactions within one step React returns at once.
        m_reactions = 20;
        try {
            // React may throw an int out of the middle of an edit. The step counts as done even
            // then, and the views have to be right after an edit that was broken off.
            Act();
        } catch (int) {
        }
        // With no budget left, events raised outside a step, such as during the checks, cause no
        // further edits.
        m_reactions = 0;
    }

    void ExpectAllViewsRight()
    {
        for (View& view : m_views) {
            // The new view reads the design from scratch, while the old one has followed the
            // events. A difference in objects, order or size means that the old one missed
            // something.
            const std::unique_ptr<cCollection> other(view.make());
            ASSERT_EQ(view.walk(*other), view.walk(*view.collection)) << view.what;
            ASSERT_EQ(other->GetSize(), view.collection->GetSize()) << view.what;
        }
        // m_selectedByName sits on the design's own pin selector and has an order but no filter
        // given here. It must match a collection of the pins in name order, filtered by their
        // selection.
        SDB_BeoPin::Collection selected(&m_design, true);
        selected.SetFilter(new Filter(IsSelected<DVQ_BeoPin>));
        ASSERT_EQ(Walk<DVQ_BeoPin>(selected), Walk<DVQ_BeoPin>(m_selectedByName));

        for (DVQ_BeoNet net; net.GetNext(&m_design);) {
            // Counts the pins of the net one by one and compares with the number the net answers.
            // Indexing the map adds a zero for a type without pins: with two pins of type 3,
            // counts[3] is 2 and the other eight types must answer 0.
            std::map<EPinType, int> counts;
            for (DVQ_BeoPin pin; net.GetNextBeoPin(&pin);)
                ++counts[pin.GetPinType()];
            for (int type = 0; type < 9; ++type)
                ASSERT_EQ(counts[EPinType(type)], net.GetPinsCountByType(EPinType(type))) << net.GetName() << type;
        }
    }

private:
    struct View {
        const char* what;
        std::function<cCollection*()> make;
        Objects (*walk)(iContainer& view);
        std::unique_ptr<cCollection> collection;
    };

    template <class T> void Add(const char* what, std::function<cCollection*()> make)
    {
        // The view has to be built before make is moved into the list, because a moved-from
        // function can't be relied on to be callable.
        cCollection* const collection = make();
        m_views.push_back({what, std::move(make), Walk<T>, std::unique_ptr<cCollection>(collection)});
        // The size already includes the new view, so the first, third, fifth and so on are heard.
        // With the nine views above, five have the listener and four keep up without one.
        if (m_views.size() % 2)
            collection->AddListener(&m_listener);
    }

    // The limit must be positive, since a remainder by zero is undefined. Any therefore asks for
    // the count first.
    int Below(int limit) { return int(m_random() % unsigned(limit)); }
    // A handful of names, the empty one among them, makes clashes between objects frequent.
    const char* Name() { return std::array{"N1", "N2", "N10", "A", "B", ""}[Below(6)]; }
    template <class T> T Any()
    {
        T object;
        // Without an object of the type the handle stays empty, and Act still calls setters and
        // Delete through it. That is part of the test.
        if (const std::int64_t count = T::GetCount(&m_design))
            object.SetHandle(m_design.GetObject()->GetChild(T::Facts.id, Below(int(count))));
        return object;
    }

    void Act()
    {
        auto net = Any<DVQ_BeoNet>();
        auto pin = Any<DVQ_BeoPin>();
        // The cases are weighted: a new net or pin has two chances in 16 and a deletion of either
        // has one, so the board tends to grow.
        switch (Below(16)) {
        case 0:
        case 1:
            New<DVQ_BeoNet>(m_design, Name());
            return;
        case 2:
        case 3:
            pin.Create(&m_design);
            pin.SetNameDirect(Name());
            return;
        case 4:
            net.SetName(Name());
            return;
        case 5:
            pin.SetNameDirect(Name());
            return;
        case 6:
            pin.SetSelected(!pin.IsSelected());
            return;
        case 7:
            pin.SetPinType(EPinType(Below(9)));
            return;
        case 8:
        case 9:
            net.IncludeBeoPin(pin);
            return;
        case 10:
            Any<DVQ_BeoComponent>().IncludeBeoPin(pin);
            return;
        case 11:
            net.Delete();
            return;
        case 12:
            pin.Delete();
            return;
        case 13: {
            auto attribute = New<DVQ_GoAttribute>(m_design, Name());
            net.IncludeGoAttribute(attribute);
            return;
        }
        case 14:
            Any<DVQ_AttributeName>().SetName(Name());
            return;
        default:
            // Reached by one draw in 16, so clearing the selection has a chance of 1 in 160 and
            // saving one of 1 in 640. Over the 6000 steps of the test that is about nine saves,
            // besides those made by reactions.
            if (!Below(10))
                m_design.GetSelector(DVQ_BeoPin::Facts.id)->Clear();
            if (!Below(40))
                SaveAndLoad();
        }
    }

    void SaveAndLoad()
    {
        // The tree is not cleared between calls, so a save meets what earlier ones have left
        // there. The draw chooses between saving everything and saving changes.
        m_design.Save(m_document.GetRoot(), Below(2));
        if (Below(2))
            m_design.Load(m_document.GetRoot());
    }

    void React(int event, iDBObject* object)
    {
        if (m_reactions <= 0)
            return;
        // Counted down before anything is done, so that events nested inside this reaction draw on
        // the same budget.
        --m_reactions;
        // Of twelve draws three walk a view in the middle of a change, one reverses the change,
        // one throws, two edit again and five do nothing.
        switch (Below(12)) {
        case 0:
        case 1:
        case 2: {
            View& view = m_views[std::size_t(Below(int(m_views.size())))];
            ASSERT_LT(view.walk(*view.collection).size(), 10'000u) << view.what;
            return;
        }
        case 3:
            return Undo(event, object);
        case 4:
            throw 1;
        case 5:
        case 6:
            return Act();
        default:
            return;
        }
    }

    // Works against the event just heard: what was added is deleted, a pin that was removed goes
    // to m_part, a pin that changed loses its selection. A removed object that has no type ID left
    // can't be used further, so a new net is made instead.
    void Undo(int event, iDBObject* object)
    {
        DVQ_BeoPin pin;
        if (event == iContainer::ElementAdded)
            object->Delete();
        else if (event == iContainer::ElementRemoved && !object->GetTypeID())
            New<DVQ_BeoNet>(m_design, "again");
        else if (event == iContainer::ElementRemoved && pin.Reach(object))
            m_part.IncludeBeoPin(pin);
        else if (event == iContainer::ElementChanged && pin.Reach(object))
            pin.SetSelected(false);
    }

    std::mt19937 m_random;
    int m_reactions = 0;
    // Members are built from top to bottom and destroyed in reverse. The design must stay above
    // m_views and m_selectedByName, which are built on it and have to go before it.
    Design m_design;
    SCL::cStorageTree m_document;
    DVQ_BeoComponent m_part;
    Listener m_listener{[this](int event, iDBObject* object) { React(event, object); }};
    std::vector<View> m_views;
    cCollection m_selectedByName{m_design.GetSelector(DVQ_BeoPin::Facts.id), true, new SDB_BeoPin::cDefaultSort};
};

TEST(Listeners, LeaveAllViewsRightWhateverTheyDo)
{
    for (unsigned seed = 0; seed < 30; ++seed) {
        SCOPED_TRACE(seed);
        Board board(seed);
        for (int step = 0; step < 200; ++step) {
            SCOPED_TRACE(step);
            board.Step();
            board.ExpectAllViewsRight();
            // A fatal assertion leaves only the function it stands in, so the loops have to ask
            // for the failure themselves.
            if (testing::Test::HasFatalFailure())
                return;
        }
    }
}

// Each of the five actions runs from a listener while the load that raised the event is still
// under way, once for a load of the whole tree and once for the net section alone.
TEST(Listeners, MayChangeTheTreeThatWasJustLoaded)
{
    struct Case {
        const char* what;
        void (*act)(SCL::cStorageTree&, Design&);
    };
    Design saved;
    for (int i = 0; i < 20; ++i) {
        auto net = New<DVQ_BeoNet>(saved, FormattedString("N%d", i).c_str());
        auto attribute = New<DVQ_GoAttribute>(saved, "Value");
        net.IncludeGoAttribute(attribute);
    }
    const Case cases[] = {
        {"save to it", [](SCL::cStorageTree& tree, Design& design) { design.Save(tree.GetRoot(), false); }},
        {"save changes to it", [](SCL::cStorageTree& tree, Design& design) { design.Save(tree.GetRoot(), true); }},
        {"load it again", [](SCL::cStorageTree& tree, Design& design) { design.Load(tree.GetRoot()); }},
        {"clear it", [](SCL::cStorageTree& tree, Design&) { tree.Clear(); }},
        {"fill it anew",
         [](SCL::cStorageTree& tree, Design& design) {
             tree.Clear();
             design.Save(tree.GetRoot(), false);
         }},
    };
    for (const Case& test : cases)
        for (const bool isSectionAlone : {false, true}) {
            SCOPED_TRACE(test.what);
            SCL::cStorageTree tree;
            saved.Save(tree.GetRoot(), false);
            Design design;
            SDB_BeoNet::Collection nets(&design, true);
            int events = 0, depth = 0;
            Listener listener([&](int, iDBObject*) {
                // Even the first event must find all 20 nets, so events may not go out while the
                // load is still adding nets.
                EXPECT_EQ(20, nets.GetSize());
                // The action raises events of its own. They are counted, but depth keeps them from
                // starting the action again, and after the fifth event nothing more is done.
                if (++events > 5 || depth)
                    return;
                ++depth;
                test.act(tree, design);
                --depth;
            });
            nets.AddListener(&listener);
            if (isSectionAlone)
                SDB_BeoNet::Loader(&design).Load(tree.GetRoot()->GetChild(DVQ_BeoNet::Facts.id->key));
            else
                design.Load(tree.GetRoot());
            listener.Disconnect();
            // At least one event for each net; the actions may add more.
            EXPECT_LE(20, events);
            EXPECT_EQ(20, nets.GetSize());
        }
}

} // namespace

// What a pin answers as its short name depends on that of its component.
TEST(Listeners, HearOfPinsOnlyWhenTheirComponentGetsAnotherName)
{
    Design design;
    auto part = New<DVQ_BeoComponent>(design, "U1");
    auto pin = New<DVQ_BeoPin>(design, "U1.5");
    part.IncludeBeoPin(pin);
    DVQ_BeoPin::Collection fifth(&design, true);
    fifth.SetFilter(new Filter([](iDBObject& object) {
        DVQ_BeoPin each;
        each.SetHandle(&object);
        return each.GetShortName() == "5";
    }));
    // The pin U1.5 in the component U1 answers 5 as its short name, so it passes the filter.
    EXPECT_EQ(1, fifth.GetSize());
    int heard = 0;
    Listener listener([&](int, iDBObject*) { ++heard; });
    fifth.AddListener(&listener);
    part.SetPosition({5, 6});
    EXPECT_EQ(0, heard);
    // Under the new component name the short name is no longer 5. The pin leaves the view, which
    // makes one event and leaves the view empty.
    part.SetName("U7");
    EXPECT_EQ(1, heard);
    EXPECT_EQ(0, fifth.GetSize());
}

TEST(Listeners, HearOfANewNameOnceItIsThere)
{
    Design design;
    // The net and its first name come through the update calls of a client and not through Create
    // and SetName.
    design.OnAddObject({1, DVQ_BeoNet::Facts.code});
    design.OnSetAttributeString(DVQ_BeoNet::Facts.CodeOf("Name"), "of the client");
    design.OnEndObjectUpdate();
    DVQ_BeoNet net;
    net.GetNext(&design);

    std::vector<SYS_String> heard;
    Listener listener([&](int, iDBObject*) {
        heard.push_back(net.GetName());
        // Renames only on the first event. Without this condition each rename would raise an event
        // that renames again.
        if (heard.size() == 1)
            net.SetName("of the listener");
    });
    DVQ_BeoNet::Collection nets(&design, true);
    nets.AddListener(&listener);
    net.SetName("of the host");
    // Each event must read the name that caused it. The old name in the first place would mean
    // that the event went out before the value was stored.
    EXPECT_EQ((std::vector<SYS_String>{"of the host", "of the listener"}), heard);
    EXPECT_EQ("of the listener", net.GetName());
}
