#include "schema/common/handle.h"

#include "core/database.h"
#include "platform/database/list_decisions.h"

#include <algorithm>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

// A flag of a property is addressed by the low 16 bits of its id.
int FlagIndex(const DBUID* id)
{
    return id ? std::int16_t(id->id) : WholeObject;
}

// Lookups empty the handle when they find nothing.
bool Refer(cHandle* handle, iDBObject* object)
{
    handle->SetHandle(object);
    return object;
}

} // namespace

iDatabase* RootOf(const SDB_Database* database)
{
    return database ? database->GetObject() : nullptr;
}

SYS_String StoredName(const iDBObject& object)
{
    SYS_String name;
    object.GetName(name);
    return name;
}

iDBObject* Link(const Links& links, iDBObject& object, iDBObject& other)
{
    iDBObject* link = nullptr;
    bool isWhole = false;
    object.GetDatabase()->AsOne([&] {
        link = object.GetDatabase()->Create(&links.type);
        isWhole = object.Include(&links.near, link) > 0 && other.Include(&links.far, link) > 0;
        if (!isWhole)
            return;
        ListDecisions& decisions = object.GetDatabase()->GetListDecisions(); // of which one end has the list
        decisions.OnPutIn(object, links.near.id, other);
        decisions.OnPutIn(other, links.far.id, object);
    });
    if (isWhole || !link)
        return link;
    link->Delete();
    return nullptr;
}

std::vector<iDBObject*> LinksBetween(const Links& links, const iDBObject& object, const iDBObject& other)
{
    std::vector<iDBObject*> found;
    if (object.GetCount(&links.near) > other.GetCount(&links.far)) {
        found = LinksBetween({links.far, links.near, links.type}, other, object);
        std::ranges::sort(found, [&](iDBObject* a, iDBObject* b) { return a->IsBefore(&links.near, b); });
        return found;
    }
    for (iDBObject* link = object.GetChild(&links.near, 0); link; link = link->GetNextPeer(&links.near))
        if (link->GetParent(&links.far) == &other)
            found.push_back(link);
    return found;
}

void Handle::Create(const SDB_Database* database)
{
    iDatabase* const root = RootOf(database);
    if (!root)
        return;
    SetHandle(root->Create(GetFacts().id));
    SetModified(0);
}

void Handle::Delete()
{
    if (iDBObject* object = GetHandle())
        object->Delete();
    Invalidate();
}

int Handle::GetFirst(const SDB_Database* database)
{
    const iDatabase* const root = RootOf(database);
    return root && Refer(this, root->GetChild(GetFacts().id, 0));
}

int Handle::GetNext(const SDB_Database* database)
{
    const iDBObject* const object = GetHandle();
    return object ? Refer(this, object->GetNextPeer(GetFacts().id)) : GetFirst(database);
}

int Handle::GetPrev(const SDB_Database* database)
{
    const iDBObject* const object = GetHandle();
    return object ? Refer(this, object->GetPrevPeer(GetFacts().id)) : GetFirst(database);
}

bool Handle::GetByUID(std::int64_t uid, const SDB_Database* database)
{
    const iDatabase* const root = RootOf(database);
    return root && Refer(this, root->GetByUID(GetFacts().id, uid));
}

bool Handle::Reach(void* object)
{
    SetHandle(static_cast<iDBObject*>(object));
    const DBUID* const type = IsValid() ? GetHandle()->GetTypeID() : nullptr;
    return Refer(this, type && type->id == GetType() ? GetHandle() : nullptr);
}

bool Handle::GetUID(std::int64_t& uid) const
{
    return IsValid() && GetHandle()->GetUID(uid);
}

bool Handle::SetUID(std::int64_t uid)
{
    return IsValid() && GetHandle()->SetUID(uid);
}

SYS_String Handle::GetLogString() const
{
    const TypeFacts& type = GetFacts();
    SYS_String text =
        FormattedString("%s [0x%08x]", type.id->key, unsigned(reinterpret_cast<std::uintptr_t>(GetHandle())));
    if (std::int64_t uid; type.hasUID && GetUID(uid) && uid >= 0)
        text += FormattedString(" UID %llu", static_cast<unsigned long long>(uid));
    if (const SYS_String name = type.isNamed ? GetName() : SYS_String(); !name.empty())
        text += " " + name;
    return text;
}

int Handle::Flag(const DBUID& flag, const DBUID* id) const
{
    bool value = false;
    return IsValid() && GetHandle()->GetFlag(&flag, FlagIndex(id), value) == 1 && value;
}

void Handle::SetFlag(const DBUID& flag, int value, const DBUID* id)
{
    if (iDBObject* object = GetHandle())
        object->SetFlag(&flag, FlagIndex(id), value != 0);
}

int Handle::IsLocked(const DBUID* id) const
{
    return Flag(DBUID_Locked, id);
}
int Handle::IsModified(const DBUID* id) const
{
    return Flag(DBUID_Modified, id);
}
int Handle::IsChanged(const DBUID* id) const
{
    return Flag(DBUID_Changed, id);
}
int Handle::IsInherited(const DBUID* id) const
{
    return Flag(DBUID_Inherited, id);
}
void Handle::SetModified(int value, const DBUID* id)
{
    SetFlag(DBUID_Modified, value, id);
}
void Handle::SetChanged(int value, const DBUID* id)
{
    SetFlag(DBUID_Changed, value, id);
}
void Handle::SetInherited(int value, const DBUID* id)
{
    SetFlag(DBUID_Inherited, value, id);
}

// An inherited lock stays: the next load would lock again, and take back what has been edited meanwhile.
void Handle::SetLocked(int value, const DBUID* id)
{
    if (!IsValid() || IsLocked(id) == (value != 0) || (!value && IsInherited(id)))
        return;
    SetInherited(0, id);
    SetFlag(DBUID_Locked, value, id);
    SetModified(1, id);
    SetModified(1);
}

bool Handle::AddAttachment(const DBUID* key, SCL::iObject* attachment)
{
    return IsValid() && GetHandle()->AddAttachment(key, attachment);
}

SCL::iObject* Handle::GetAttachment(const DBUID* key) const
{
    return IsValid() ? GetHandle()->GetAttachment(key) : nullptr;
}

bool Handle::RemoveAttachment(const DBUID* key)
{
    return IsValid() && GetHandle()->RemoveAttachment(key);
}

void Handle::AddChild(const DBUID& relation, cHandle& child)
{
    if (iDBObject* object = GetHandle())
        object->Include(&relation, child.GetHandle());
}

void Handle::RemoveChild(const DBUID& relation, cHandle& child)
{
    if (iDBObject* object = GetHandle(); object && child.IsValid())
        object->Exclude(&relation, child.GetHandle());
}

bool Handle::HasChild(const DBUID& relation, const cHandle& child) const
{
    return IsValid() && GetHandle()->IsIncluded(&relation, child.GetHandle()) > 0;
}

std::int64_t Handle::CountChildren(const DBUID& relation) const
{
    return IsValid() ? GetHandle()->GetCount(&relation) : 0;
}

bool Handle::NextChild(const DBUID& relation, cHandle* child) const
{
    if (!child)
        return false;
    if (const iDBObject* present = child->GetHandle())
        return Refer(child, present->GetNextPeer(&relation, GetHandle()));
    return IsValid() && Refer(child, GetHandle()->GetChild(&relation, 0));
}

bool Handle::ChildByName(const DBUID& relation, cHandle* child, const char* name) const
{
    return child && IsValid() && Refer(child, GetHandle()->GetByName(&relation, name));
}

bool Handle::PutChild(const DBUID& relation, cHandle& child, std::uint64_t position)
{
    return IsValid() && GetHandle()->Include(&relation, child.GetHandle(), std::int64_t(position)) > 0;
}

bool Handle::RemovePlaced(const DBUID& relation, cHandle& child)
{
    return IsValid() && child.IsValid() && GetHandle()->Exclude(&relation, child.GetHandle()) > 0;
}

bool Handle::RemoveChildAt(const DBUID& relation, std::uint64_t position)
{
    return IsValid() && GetHandle()->Exclude(&relation, nullptr, std::int64_t(position)) > 0;
}

bool Handle::ChildAt(const DBUID& relation, cHandle* child, std::uint64_t position) const
{
    return child && IsValid() && Refer(child, GetHandle()->GetChild(&relation, std::int64_t(position)));
}

// The first place may be free.
bool Handle::NextPlaced(const DBUID& relation, cHandle* child) const
{
    return child && child->IsValid() ? NextChild(relation, child)
                                     : ChildAt(relation, child, 0) || ChildAt(relation, child, 1);
}

bool Handle::SetSingle(const DBUID& relation, cHandle& child)
{
    return IsValid() && child.IsValid() && GetHandle()->Include(&relation, child.GetHandle()) > 0;
}

bool Handle::Single(const DBUID& relation, cHandle* child) const
{
    if (!child || !IsValid())
        return false;
    iDBObject* const found = GetHandle()->GetChild(&relation, 0);
    return Refer(child, found && found->GetTypeID()->id == child->GetTypeId()->id ? found : nullptr);
}

int Handle::SingleType(const DBUID& relation) const
{
    const iDBObject* const child = IsValid() ? GetHandle()->GetChild(&relation, 0) : nullptr;
    return child ? child->GetTypeID()->id : -1;
}

bool Handle::Parent(const DBUID& relation, cHandle* parent) const
{
    return parent && IsValid() && Refer(parent, GetHandle()->GetParent(&relation));
}

int Handle::ParentType(const DBUID& relation) const
{
    const iDBObject* const parent = IsValid() ? GetHandle()->GetParent(&relation) : nullptr;
    return parent ? parent->GetTypeID()->id : -1;
}

void Handle::LeaveParent(const DBUID& relation)
{
    if (iDBObject* parent = IsValid() ? GetHandle()->GetParent(&relation) : nullptr)
        parent->Exclude(&relation, GetHandle());
}

bool Handle::End(const DBUID& relation, cHandle* end) const
{
    return end && Refer(end, IsValid() ? GetHandle()->GetParent(&relation) : nullptr);
}

void Handle::AddLink(const Links& links, cHandle& other, Handle* link)
{
    if (!IsValid() || !other.IsValid())
        return;
    iDBObject* const made = Link(links, *GetHandle(), *other.GetHandle());
    if (link)
        link->SetHandle(made);
}

void Handle::DeleteLink(Handle& link)
{
    if (IsValid() && link.IsValid())
        link.Delete();
}

void Handle::DeleteLinkTo(const Links& links, const cHandle& other)
{
    if (cHandle link; LinkTo(links, other, &link))
        link.GetHandle()->Delete();
}

void Handle::DeleteAllLinks(const Links& links)
{
    for (cHandle link; NextChild(links.near, &link);)
        link.GetHandle()->Delete();
}

bool Handle::LinkTo(const Links& links, const cHandle& other, cHandle* link) const
{
    if (!link || !IsValid() || !other.IsValid())
        return false;
    const std::vector<iDBObject*> found = LinksBetween(links, *GetHandle(), *other.GetHandle());
    return Refer(link, found.empty() ? nullptr : found.front());
}

bool Handle::NextLink(const Links& links, cHandle* other, cHandle* link) const
{
    if (other && link) {
        const bool found = NextChild(links.near, link);
        Refer(other, found ? link->GetHandle()->GetParent(&links.far) : nullptr);
        return found;
    }
    if (other)
        other->Invalidate();
    if (link)
        link->Invalidate();
    return false;
}

} // namespace sdb
