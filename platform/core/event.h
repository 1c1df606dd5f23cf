#pragma once

#include "platform/core/counted.h"

#include <algorithm>
#include <vector>

namespace qor_ns::SCL {

class iEvent;

// The run-time ids of the schema ids that an event concerns.
class iEventMask {
public:
    virtual ~iEventMask() = default;
    virtual void AddId(int id) = 0;
    virtual bool Contains(int id) const = 0;
    virtual bool Meets(const iEventMask& other) const = 0;
    // An event that has to wait keeps what its mask adds here.
    virtual void AddTo(iEventMask& /*other*/) const {}
};

class cEventMask : public iEventMask {
public:
    void AddId(int id) override { m_ids.push_back(id); }
    bool Contains(int id) const override { return std::find(m_ids.begin(), m_ids.end(), id) != m_ids.end(); }
    bool Meets(const iEventMask& other) const override
    {
        return std::any_of(m_ids.begin(), m_ids.end(), [&](int id) { return other.Contains(id); });
    }
    void AddTo(iEventMask& other) const override
    {
        for (const int id : m_ids)
            other.AddId(id);
    }

private:
    std::vector<int> m_ids;
};

class iEventClient {
public:
    virtual ~iEventClient() = default;
    virtual void GetEventMask(iEventMask& /*mask*/) const {}
};

class iListener {
public:
    virtual ~iListener() = default;
    // Its answer, a hint for the listener itself, comes back with OnDisconnect.
    virtual void* OnConnect(iEvent* source, void* record) = 0;
    virtual void OnDisconnect(void* hint) = 0;
    virtual void Disconnect() = 0;
    // A listener may change anything, but not destroy the design: whoever has changed it is still at work there.
    virtual void OnEvent(int event, void* data, void* context) = 0;
    // Comes before anybody's OnEvent, so that whoever is told of a change finds it in all views. Only views do
    // something here: they take it in, and change nothing else.
    virtual void UpdateView(int /*event*/, void* /*data*/, void* /*context*/) {}
};

// Translates the data of an event for one listener.
class iHandleUpdater {
public:
    virtual ~iHandleUpdater() = default;
    virtual void* Update(void* data) = 0;
};

class iEvent : public iEventClient {
public:
    virtual void AddListener(iListener* listener, const iEventMask* mask = nullptr,
                             iHandleUpdater* updater = nullptr) = 0;
    // Without a record, the first one of that listener is removed.
    virtual void RemoveListener(iListener* listener, void* record = nullptr) = 0;
    virtual void Notify(int event, void* data, void* context = nullptr) = 0;
};

} // namespace qor_ns::SCL
