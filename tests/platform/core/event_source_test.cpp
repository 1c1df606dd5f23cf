/*
 * Listeners write what they are told into one shared log, and the tests compare that text to see
 * whom a source tells, in which order and how often. The fixture owns the source and three
 * listeners; a test connects them, may give one an action that changes the connections during
 * event 1, and raises events. Further tests bring in translated data, views, copies, exceptions
 * and listeners that delete themselves, and one compares running times.
 */
#include "platform/core/event_source.h"
#include "tests/processor_time.h"

#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

using namespace qor_ns::SCL;

namespace {

using Source = tEvent<iEvent>;

struct EventSource : testing::Test {
    // Writes its name and the event, as "a1", and then does what the test asks of it.
    struct Listener : tListener<iListener> {
        Listener(std::string& theLog, char theName) : log(theLog), name(theName) {}
        void OnEvent(int event, void*, void*) override
        {
            (log += name) += static_cast<char>('0' + event);
            // The action runs at event 1 only, so it may itself notify with event 2 without
            // recursing. Nothing may follow the call, since a test may delete this listener in it.
            if (event == 1 && then)
                then();
        }

        std::string& log;
        char name;
        std::function<void()> then;
    };

    void Connect(std::initializer_list<Listener*> listeners)
    {
        for (Listener* listener : listeners)
            source->AddListener(listener);
    }
    std::string Raise(int event)
    {
        log.clear();
        // The action of an earlier event may have deleted the source; the log then stays empty.
        if (source)
            source->Notify(event, nullptr);
        return log;
    }

    std::string log;
    std::unique_ptr<Source> source = std::make_unique<Source>();
    Listener a{log, 'a'}, b{log, 'b'}, c{log, 'c'};
};

} // namespace

TEST_F(EventSource, TellsItsListenersInOrder)
{
    Connect({&b, nullptr, &a, &b});
    EXPECT_EQ("b1a1b1", Raise(1));
    // b has two records and this removes the first, which leaves a and then b; c was never
    // connected, so removing it changes nothing.
    source->RemoveListener(&b);
    source->RemoveListener(&c);
    EXPECT_EQ("a1b1", Raise(1));
}

TEST_F(EventSource, IgnoresARecordOfAnotherSource)
{
    struct Remembers : Listener {
        using Listener::Listener;
        void* OnConnect(iEvent* from, void* theRecord) override
        {
            record = theRecord;
            return Listener::OnConnect(from, theRecord);
        }
        void* record = nullptr;
    };
    Remembers d(log, 'd');
    Source other;
    other.AddListener(&d);
    void* const elsewhere = d.record;
    source->AddListener(&d);
    source->AddListener(&a);
    // The record belongs to other, so the one that source has for d must stay.
    source->RemoveListener(&d, elsewhere);
    EXPECT_EQ("d1a1", Raise(1));
    source->RemoveListener(&d, d.record);
    EXPECT_EQ("a1", Raise(1));
}

TEST_F(EventSource, TranslatesTheDataForEachListener)
{
    struct Next : iHandleUpdater {
        void* Update(void* data) override { return static_cast<int*>(data) + 1; }
    } next;
    struct Sum {
        void Add(int event, void* data) { sum += event * *static_cast<int*>(data); }
        int sum = 0;
    } sum;
    cEventHook<Sum> plain(&sum, &Sum::Add), translated(&sum, &Sum::Add);
    source->AddListener(&plain);
    source->AddListener(&translated, nullptr, &next);
    int data[] = {1, 10};
    source->Notify(2, data);
    // plain gets data[0] and translated, by way of next, data[1]: 2 * 1 + 2 * 10 = 22.
    EXPECT_EQ(22, sum.sum);
}

TEST_F(EventSource, ChangesDuringANotificationWaitForTheOutermostToEnd)
{
    struct Case {
        const char* what;
        std::function<void()> then; // what b does at event 1
        // The log of event 1, with the events raised within it. In the second case b adds c and
        // raises event 2: the inner round gives a2b2a2, then the outer one goes on with a1, and c
        // is first told at event 3.
        const char* now;
        const char* later;
    };
    const Case cases[] = {
        {"adds one", [&] { source->AddListener(&c); }, "a1b1a1", "a3b3a3c3"},
        {"adds one and notifies", [&] { source->AddListener(&c), source->Notify(2, nullptr); }, "a1b1a2b2a2a1",
         "a3b3a3c3"},
        {"adds one and removes it", [&] { source->AddListener(&c), source->RemoveListener(&c); }, "a1b1a1", "a3b3a3"},
        {"removes itself", [&] { source->RemoveListener(&b); }, "a1b1a1", "a3a3"},
        {"removes the first record of a", [&] { source->RemoveListener(&a); }, "a1b1a1", "b3a3"},
        {"disconnects a", [&] { a.Disconnect(); }, "a1b1", "b3"},
        {"disconnects a and notifies", [&] { a.Disconnect(), source->Notify(2, nullptr); }, "a1b1b2", "b3"},
        {"moves itself to the end", [&] { b.Disconnect(), source->AddListener(&b); }, "a1b1a1", "a3a3b3"},
        {"deletes the source", [&] { source.reset(); }, "a1b1", ""},
        {"notifies and deletes the source", [&] { source->Notify(2, nullptr), source.reset(); }, "a1b1a2b2a2", ""},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        // A new source drops the connections of the case before; some cases also leave no source
        // at all.
        source = std::make_unique<Source>();
        Connect({&a, &b, &a});
        b.then = test.then;
        EXPECT_EQ(test.now, Raise(1));
        EXPECT_EQ(test.later, Raise(3));
    }
}

TEST_F(EventSource, SurvivesAListenerThatDeletesItselfAndAnother)
{
    auto d = std::make_unique<Listener>(log, 'd'), e = std::make_unique<Listener>(log, 'e');
    Connect({&a, d.get(), e.get(), &b});
    // e goes first, because deleting d destroys this function together with the references it has
    // captured.
    d->then = [&] { e.reset(), delete d.release(); };
    EXPECT_EQ("a1d1b1", Raise(1));
    EXPECT_EQ("a2b2", Raise(2));
}

TEST_F(EventSource, TellsTheOthersAlsoWhenAListenerThrows)
{
    Connect({&a, &b, &c});
    a.then = [] { throw 'a'; };
    b.then = [] { throw 'b'; };
    try {
        Raise(1);
        ADD_FAILURE();
    } catch (char first) {
        EXPECT_EQ('a', first);
    }
    EXPECT_EQ("a1b1c1", log);
    // The source must be out of its notification again, or this new record would still be waiting
    // at event 2.
    source->AddListener(&a);
    EXPECT_EQ("a2b2c2a2", Raise(2));
}

TEST_F(EventSource, ConnectsAndDisconnectsThousandsAsFastAsFew)
{
    struct Window : tListener<iListener> {
        void OnEvent(int, void*, void*) override {}
    };
    struct AtOnce {
        std::size_t sources, listeners;
    };
    constexpr std::size_t connections = 40'000;
    const auto timeWith = [](AtOnce count) {
        return TimeOf([count] {
            // Each shape makes 40,000 connections in a single round: 200 by 200, 1 by 40,000 and
            // 40,000 by 1.
            for (std::size_t made = 0; made < connections; made += count.sources * count.listeners) {
                std::vector<Source> sources(count.sources);
                std::vector<Window> listeners(count.listeners);
                for (Source& from : sources)
                    for (Window& listener : listeners)
                        from.AddListener(&listener);
                for (std::size_t i = 0; i < count.listeners / 2; ++i)
                    sources.front().RemoveListener(&listeners[i]);
                // Destroys nearly half of the sources while their listeners still live; a single
                // source stays, since 1 / 2 + 1 = 1.
                sources.resize(count.sources / 2 + 1);
            }
        });
    };
    for (const AtOnce many : {AtOnce{1, connections}, {connections, 1}})
        EXPECT_TRUE(IsAsFast(timeWith, many, AtOnce{200, 200})) << many.sources;
}

// A listener finds an event in all views when it is told, also in those on views.
TEST_F(EventSource, LetsAllViewsTakeAnEventInFirst)
{
    struct View : Source, tListener<iListener> {
        void UpdateView(int event, void* data, void* context) override
        {
            taken = event;
            UpdateViews(event, data, context);
        }
        void OnEvent(int event, void* data, void* context) override
        {
            Tell(data, context, [event] { return event; });
        }
        int taken = 0;
    } first, second, above;
    for (View* view : {&first, &second})
        source->AddListener(view);
    second.AddListener(&above);
    for (iEvent* each : std::initializer_list<iEvent*>{source.get(), &first, &above})
        each->AddListener(&a);
    int told = 0;
    // Counts a call only if all three views have the event by then; a listens to source, first and
    // above, which makes 3.
    a.then = [&] { told += first.taken && second.taken && above.taken; };
    Raise(1);
    EXPECT_EQ(3, told);
}

TEST_F(EventSource, NeitherItsCopyNorThatOfAListenerIsConnected)
{
    Connect({&a});
    {
        // The copy dies before event 1 is raised, and its end must not cut the connection of a.
        const Listener copy(a);
        Source other(*source);
        other.Notify(1, nullptr);
        EXPECT_EQ("", log);
    }
    EXPECT_EQ("a1", Raise(1));
}

TEST(EventHook, IsMadeEmptyAndPointedAtAnObjectLater)
{
    struct Block {
        void OnTypeEvent(int event, void*) { last = event; }
        int last = 0;
    } first, second;
    Source source;
    cEventHook<Block> hook;
    source.AddListener(&hook);
    source.Notify(1, nullptr);
    // The hook stays connected, so Set alone redirects it: event 1 goes nowhere, 2 to first and 3
    // to second.
    hook.Set(&first, &Block::OnTypeEvent);
    source.Notify(2, nullptr);
    hook.Set(&second, &Block::OnTypeEvent);
    source.Notify(3, nullptr);
    EXPECT_EQ(2, first.last);
    EXPECT_EQ(3, second.last);
}
