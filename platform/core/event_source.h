#pragma once

#include "platform/core/attempts.h"
#include "platform/core/event.h"

#include <cstddef>
#include <map>
#include <memory>
#include <utility>
#include <vector>

namespace qor_ns::SCL {

// An event source with the given interface: first all views take an event in, and then the listeners are told, in the
// order in which they were added.
//
// A listener may add and remove listeners, notify again, and delete the source. One that is added during a notification
// hears nothing until the outermost one has ended; one that is removed hears nothing more. If a listener throws, the
// others are told nevertheless, and then the first exception goes on to the caller.
template <class Interface> class tEvent : public Interface {
public:
    tEvent() = default;
    // Nobody listens to a copy yet.
    tEvent(const tEvent& other) : Interface(other) {}
    tEvent& operator=(const tEvent&) { return *this; }
    ~tEvent() override { DropListeners(); }

    void DropListeners()
    {
        if (!m_records)
            return;
        const Bracket bracket(m_records);
        for (std::size_t i = 0; i < m_records->all.size(); ++i)
            tEvent::RemoveListener(m_records->all[i]->listener, m_records->all[i].get());
    }

    void AddListener(iListener* listener, const iEventMask* /*mask*/ = nullptr,
                     iHandleUpdater* updater = nullptr) override
    {
        if (!listener)
            return;
        if (!m_records)
            m_records = std::make_shared<Records>();
        const Bracket bracket(m_records);
        // What may fail comes first: a listener that doesn't know of the source would never leave it.
        Record* const record = m_records->all.emplace_back(std::make_unique<Record>()).get();
        ByListener entry{{listener, record}};
        record->hint = listener->OnConnect(this, record);
        record->listener = listener;
        record->updater = updater;
        m_records->present.merge(entry);
    }

    void RemoveListener(iListener* listener, void* record = nullptr) override
    {
        if (!m_records)
            return;
        const Bracket bracket(m_records);
        auto [found, end] = m_records->present.equal_range(listener);
        while (record && found != end && found->second != record)
            ++found;
        if (found == end)
            return;
        Record& removed = *found->second;
        m_records->present.erase(found);
        removed.listener = nullptr;
        listener->OnDisconnect(removed.hint);
    }

    void Notify(int event, void* data, void* context = nullptr) override
    {
        UpdateViews(event, data, context);
        if (HasListeners())
            TellFirst(m_records->settled, data, context, [event] { return event; });
    }

    // The two halves of a notification, for a source that has several changes to tell, or passes on what it hears. Each
    // change is told to all who listen by then: a view that a listener opens would else miss what the listener does
    // next.
    void UpdateViews(int event, void* data, void* context = nullptr)
    {
        if (!m_records)
            return;
        for (const auto& record : m_records->all)
            if (record->listener)
                record->listener->UpdateView(event, record->DataFor(data), context);
    }
    // An earlier listener may have undone the change, so `eventNow` answers before each call what the event is by now,
    // or 0 for none.
    template <class EventNow> void Tell(void* data, void* context, EventNow eventNow)
    {
        if (HasListeners())
            TellFirst(m_records->all.size(), data, context, eventNow);
    }

    bool HasListeners() const { return m_records && !m_records->present.empty(); }

private:
    struct Record {
        iListener* listener = nullptr; // null again once it is removed
        iHandleUpdater* updater = nullptr;
        void* hint = nullptr;

        void* DataFor(void* data) const { return updater ? updater->Update(data) : data; }
    };

    using ByListener = std::multimap<iListener*, Record*>;

    struct Records {
        std::vector<std::unique_ptr<Record>> all; // in the order in which they were added, up to half of them removed
        ByListener present;
        std::size_t settled = 0; // how many were there when the outermost bracket opened
        int depth = 0;
    };

    // Until the outermost bracket closes, every record keeps its place.
    class Bracket {
    public:
        explicit Bracket(std::shared_ptr<Records> records) : m_records(std::move(records)) { ++m_records->depth; }
        ~Bracket()
        {
            if (--m_records->depth > 0)
                return;
            auto& all = m_records->all;
            if (all.size() > 2 * m_records->present.size()) // else each removal would look at all of them
                std::erase_if(all, [](const auto& record) { return !record->listener; });
            m_records->settled = all.size();
        }
        Bracket(const Bracket&) = delete;
        Bracket& operator=(const Bracket&) = delete;

    private:
        std::shared_ptr<Records> m_records;
    };

    template <class EventNow> void TellFirst(std::size_t count, void* data, void* context, EventNow eventNow)
    {
        cAttempts attempts;
        {
            const Bracket bracket(m_records);
            const auto& all = m_records->all; // kept by the bracket when a listener deletes this source
            for (std::size_t i = 0; i < count; ++i)
                attempts.Try([&, &record = *all[i]] {
                    const int event = record.listener ? eventNow() : 0;
                    if (event && record.listener)
                        record.listener->OnEvent(event, record.DataFor(data), context);
                });
        }
        attempts.Finish();
    }

    std::shared_ptr<Records> m_records; // null until somebody listens
};

// Knows the sources that it listens to, and leaves them when it is destroyed.
template <class Interface> class tListener : public Interface {
public:
    tListener() = default;
    // A copy listens to nobody yet.
    tListener(const tListener& other) : Interface(other) {}
    tListener& operator=(const tListener&) { return *this; }
    ~tListener() override { tListener::Disconnect(); }

    void* OnConnect(iEvent* source, void* record) override
    {
        m_sources.emplace(record, source);
        return record;
    }
    void OnDisconnect(void* hint) override { m_sources.erase(hint); }
    void Disconnect() override
    {
        while (IsConnected()) {
            const auto [record, source] = *m_sources.begin();
            m_sources.erase(record);
            source->RemoveListener(this, record);
        }
    }

protected:
    bool IsConnected() const { return !m_sources.empty(); }

private:
    std::map<void*, iEvent*> m_sources; // by this listener's record there
};

// A listener that calls a member function of an object with the event and its data.
template <class T> class cEventHook : public tListener<iListener> {
public:
    using Callback = void (T::*)(int event, void* data);

    cEventHook() = default;
    cEventHook(T* object, Callback callback) { Set(object, callback); }
    void Set(T* object, Callback callback)
    {
        m_object = object;
        m_callback = callback;
    }

    void OnEvent(int event, void* data, void* /*context*/) override
    {
        if (m_object && m_callback)
            (m_object->*m_callback)(event, data);
    }

private:
    T* m_object = nullptr;
    Callback m_callback = nullptr;
};

} // namespace qor_ns::SCL
