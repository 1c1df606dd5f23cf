/*
 * Lets handles work with objects that may be deleted while handles still refer to them. The
 * methods ask IsValid before they use the target, which compares the generation noted on attaching
 * with the one at that address now. A stale handle therefore gives an empty name or no extents,
 * and sends no events.
 */
#include "platform/database/handle.h"

#include "platform/core/lasting.h"
#include "platform/database/database.h"

#include <cmath>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace SYSDB::External {

SCL::iHandleLocker* ObjectLocker()
{
    struct Locker : SCL::iHandleLocker {
        void Lock(void*, const SCL::iHandle*) override {}
        void Unlock(void*, const SCL::iHandle*) override {}
        std::uint32_t GenerationOf(const void* target) const override
        {
            return SCL::IsTarget(target) ? iDBObject::GenerationAt(static_cast<const iDBObject*>(target)) : 0;
        }
    };
    static Locker& locker = Lasting([] { return Locker(); });
    return &locker;
}

SYS_String cHandle::GetName() const
{
    SYS_String name;
    if (IsValid())
        m_target->GetName(name);
    return name;
}

// The type is read before SetHandle replaces the target, so a handle without a type of its own
// searches for that of its present object. A null database or an unknown name empties the handle.
int cHandle::GetByName(const cDatabase* database, const char* name)
{
    const iDatabase* const root = database ? database->GetObject() : nullptr;
    SetHandle(root ? root->GetByName(GetTypeId(), name) : nullptr);
    return IsValid();
}

const DBUID* cHandle::GetTypeId() const
{
    return m_type || !IsValid() ? m_type : m_target->GetTypeID();
}

bool cInterface::GetExtents(SYS_Box* box) const
{
    if (!box)
        return false;
    *box = SYS_Box();
    SCL::cSharedPtr<iGeomIter> shape;
    // The edges come as doubles and are rounded to the nearest integer, halves away from zero:
    // 10.5 gives 11 and -10.5 gives -11.
    double left, bottom, right, top;
    if (!IsValid() || !m_target->GetShape(shape.Receive()) ||
        !GetGeomEngine()->GetExtents(shape.get(), left, bottom, right, top))
        return false;
    *box = {int(std::lround(left)), int(std::lround(bottom)), int(std::lround(right)), int(std::lround(top))};
    return box->IsValid();
}

void cInterface::GetEventMask(SCL::iEventMask& mask, const DBUID* first, const DBUID* second, const DBUID* third) const
{
    for (const DBUID* id : {first, second, third})
        if (id)
            mask.AddId(id->id);
}

void cInterface::Notify(const SCL::iEventMask& mask, int event) const
{
    if (IsValid())
        m_target->Notify(mask, event);
}

void cInterface::Notify(const DBUID* first, const DBUID* second, const DBUID* third, int event) const
{
    if (!IsValid() || !m_target->HasListeners() || (!first && !second && !third))
        return;
    // Building the mask is worth it only once somebody may listen and at least one id is given.
    SCL::cEventMask mask;
    GetEventMask(mask, first, second, third);
    Notify(mask, event);
}

} // namespace SYSDB::External
