#include "platform/database/handle.h"

#include "platform/database/database.h"

#include <cmath>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace SYSDB::External {

SYS_String cHandle::GetName() const
{
    SYS_String name;
    if (IsValid())
        m_target->GetName(name);
    return name;
}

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
    double left, bottom, right, top;
    if (!IsValid() || !m_target->GetShape(shape.Receive()) ||
        !GetGeomEngine()->GetExtents(shape.get(), left, bottom, right, top))
        return false;
    *box = {int(std::lround(left)), int(std::lround(bottom)), int(std::lround(right)), int(std::lround(top))};
    return box->IsValid();
}

void cInterface::Notify(const DBUID* property, int event) const
{
    if (!IsValid() || !property)
        return;
    SCL::cEventMask mask;
    mask.AddId(property->id);
    m_target->Notify(mask, event);
}

} // namespace SYSDB::External
