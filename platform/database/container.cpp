/*
 * Answers from the database at each call and stores no members itself. If its object is the
 * design's root, the list holds the objects of a type, otherwise the children of that object in a
 * relation; m_isRoot separates the two wherever membership is tested or changed. AddListener ties
 * the list to the object's changes, which OnEvent checks and passes on.
 */
#include "platform/database/container.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace SYSDB::External {

cDBContainer::cDBContainer(Object* object, const DBUID* id)
    : m_id(id), m_root(object ? object->GetDatabase() : nullptr), m_isRoot(object && object == m_root.get())
{
    m_object.SetHandle(object);
}

std::int64_t cDBContainer::GetSize()
{
    return m_object.IsValid() ? m_object.GetHandle()->GetCount(m_id) : 0;
}

bool cDBContainer::GetHandleAt(std::int64_t position, SCL::iHandle& handle)
{
    return Refer(handle, m_object.IsValid() ? m_object.GetHandle()->GetMember(m_id, position) : nullptr);
}

bool cDBContainer::GetNextHandle(SCL::iHandle& handle)
{
    void* const present = handle;
    // An object that has left the list has no next peer here, so the walk restarts. Success also
    // means that m_object is valid, as the last line needs.
    if (!FindHandle(present))
        return GetHandleAt(0, handle);
    return Refer(handle, static_cast<Object*>(present)->GetNextPeer(m_id, m_object.GetHandle()));
}

bool cDBContainer::FindHandle(void* object)
{
    cHandle sought;
    sought.SetHandle(static_cast<Object*>(object));
    if (!sought.IsValid() || !m_object.IsValid())
        return false;
    // Only a relation can be asked with IsIncluded. Under the root, the type's number and the
    // database decide, so an object of the same type in another design isn't found.
    if (!m_isRoot)
        return m_object.GetHandle()->IsIncluded(m_id, sought.GetHandle()) > 0;
    const DBUID* const type = sought.GetTypeId();
    return m_id && type && type->id == m_id->id && sought.GetHandle()->GetDatabase() == m_root.get();
}

bool cDBContainer::AddHandle(void* object)
{
    return !m_isRoot && m_object.IsValid() && m_object.GetHandle()->Include(m_id, static_cast<Object*>(object)) > 0;
}

bool cDBContainer::RemoveHandle(void* object)
{
    // Under the root, removal deletes the object, so one that isn't in this list must be turned
    // away first.
    if (!FindHandle(object))
        return false;
    if (m_isRoot)
        static_cast<Object*>(object)->Delete();
    else
        m_object.GetHandle()->Exclude(m_id, static_cast<Object*>(object));
    return true;
}

void cDBContainer::AddListener(SCL::iListener* listener, const SCL::iEventMask* mask, SCL::iHandleUpdater* updater)
{
    // The list registers with its source only while it isn't connected yet, however many listeners
    // follow.
    if (SCL::iEvent* const changes =
            m_object.IsValid() && !IsConnected() ? m_object.GetHandle()->ChangesOf(m_id) : nullptr)
        changes->AddListener(this);
    tEvent::AddListener(listener, mask, updater);
}

void cDBContainer::UpdateView(int event, void* object, void* /*context*/)
{
    UpdateViews(event, object);
}

void cDBContainer::OnEvent(int event, void* object, void* /*context*/)
{
    // It may have been undone since.
    Tell(object, nullptr, [&] { return FindHandle(object) == (event != ElementRemoved) ? event : 0; });
}

bool cDBContainer::IsLessThan(void* a, void* b) const
{
    return a && static_cast<const Object*>(a)->IsBefore(m_id, static_cast<const Object*>(b), m_object.GetHandle());
}

} // namespace SYSDB::External
