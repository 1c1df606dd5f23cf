/*
 * Checks that the events of a container tell the same as its content. Follower copies the content
 * once, then changes its own set by events alone, and IsRight compares that set with a fresh walk
 * through the container.
 */
#pragma once

#include "platform/database/container.h"
#include "tests/platform/database/design.h"

#include <functional>
#include <set>

namespace qor_ns::SDBAIF {

inline Objects Content(SCL::iContainer& container)
{
    Objects objects;
    for (SYSDB::External::cHandle handle; container.GetNextHandle(handle);)
        objects.push_back(handle.GetHandle());
    EXPECT_EQ(std::int64_t(objects.size()), container.GetSize());
    return objects;
}

// Keeps a container, and knows its content by what it is told.
class Follower : public SCL::tListener<SCL::iListener> {
public:
    Follower(iDBObject* object, const DBUID& id) : container(new SYSDB::External::cDBContainer(object, &id))
    {
        // What is present before AddListener brings this listener no event, so it is read here.
        for (iDBObject* present : Content(*container))
            m_objects.insert(present);
        container->AddListener(this);
    }
    void OnEvent(int event, void* data, void*) override
    {
        iDBObject* const object = static_cast<iDBObject*>(data);
        if (event == SCL::iContainer::ElementRemoved)
            m_objects.erase(object);
        else if (event == SCL::iContainer::ElementAdded)
            m_objects.insert(object);
        else
            changes += int(m_objects.count(object));
        // Called after the set is updated, so a callback can already use IsRight.
        if (onEvent)
            onEvent(event, object);
    }
    bool IsRight() const
    {
        const Objects content = Content(*container);
        return m_objects == std::set<iDBObject*>(content.begin(), content.end());
    }

    const SCL::cSharedPtr<SYSDB::External::cDBContainer> container;
    // Counts events other than adding and removing, and just those whose object is in the set at
    // that moment.
    int changes = 0;
    std::function<void(int, iDBObject*)> onEvent;

private:
    std::set<iDBObject*> m_objects;
};

} // namespace qor_ns::SDBAIF
