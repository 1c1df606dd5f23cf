#include "schema/verification/adoption.h"

#include "platform/database/uid.h"
#include "schema/common/any_handle.h"
#include "schema/common/children.h"
#include "schema/general/GoObjectReference.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

// The geometries that an owner has adopted, as texts: without their layers, and also those of deleted drawings.
struct cDrawingGeomMap : SCL::iObject {
    static constexpr const char* Key = "?HazardDrawingGeomHash";

    std::set<std::string> texts;
};

// Finds the references that an owner has adopted by the objects to which they refer. All others are looked at one by
// one, since each of them may get a new Uid at any time. The index learns of new references by going on where it
// stopped.
class ReferenceIndex : public SCL::iObject {
public:
    static constexpr const char* Key = "?HazardReferenceIndex";

    bool Has(const iDBObject& owner, const DBUID* relation, DVQ_UID target)
    {
        CatchUp(owner, relation);
        auto [entry, end] = m_adopted.equal_range({target.type, target.id});
        for (; entry != end; entry = m_adopted.erase(entry))
            if (Refers(owner, relation, entry->second, target))
                return true;
        return std::ranges::any_of(m_others, [&](const DVQ_GoObjectReference& reference) {
            return Refers(owner, relation, reference, target);
        });
    }

private:
    void CatchUp(const iDBObject& owner, const DBUID* relation)
    {
        const bool goesOn = owner.IsIncluded(relation, m_last.GetHandle());
        if (!goesOn) {
            m_adopted.clear();
            m_others.clear();
        }
        iDBObject* next = goesOn ? m_last.GetHandle()->GetNextPeer(relation) : owner.GetChild(relation, 0);
        for (; next; next = next->GetNextPeer(relation)) {
            m_last.SetHandle(next);
            if (!IsNumberedByDatabase(*next)) {
                m_others.push_back(m_last);
                continue;
            }
            const DVQ_UID target = m_last.GetUid();
            m_adopted.emplace(std::pair(target.type, target.id), m_last);
        }
    }

    static bool Refers(const iDBObject& owner, const DBUID* relation, const DVQ_GoObjectReference& reference,
                       DVQ_UID target)
    {
        return owner.IsIncluded(relation, reference.GetHandle()) && reference.GetUid() == target;
    }

    std::multimap<std::pair<std::int16_t, std::int64_t>, DVQ_GoObjectReference> m_adopted;
    std::vector<DVQ_GoObjectReference> m_others;
    DVQ_GoObjectReference m_last;
};

// Made on first use. It goes with the owner, and isn't saved.
template <class Attachment> Attachment& AttachedTo(iDBObject& owner)
{
    static const DBUID key = [&] {
        DBUID id{Attachment::Key};
        owner.GetDatabase()->AssignID(&id);
        return id;
    }();
    auto* attached = dynamic_cast<Attachment*>(owner.GetAttachment(&key));
    if (!attached)
        owner.AddAttachment(&key, attached = new Attachment);
    return *attached;
}

bool RefersTo(iDBObject& owner, const DBUID* relation, DVQ_UID target)
{
    // Most have a few. But a finding may also name every pin of a ground net.
    constexpr std::int64_t few = 64;
    if (owner.GetCount(relation) > few)
        return AttachedTo<ReferenceIndex>(owner).Has(owner, relation, target);

    DVQ_GoObjectReference reference;
    for (iDBObject* child = owner.GetChild(relation, 0); child; child = child->GetNextPeer(relation)) {
        reference.SetHandle(child);
        if (reference.GetUid() == target)
            return true;
    }
    return false;
}

// A new object with a UID of the database's own and one value of the temporary one.
AnyHandle CopyOf(const Handle& temporary, const char* propertyName)
{
    const TypeFacts& type = temporary.GetFacts();
    const PropertyFacts& property = *type.Property(propertyName);
    const Value value = temporary.GetValue(property);
    iDatabase& database = *temporary.GetHandle()->GetDatabase();
    std::int64_t uid;
    AnyHandle copy(type, database.GetNextUID(type.id, uid) ? database.Create(type.id) : nullptr);
    if (copy.IsValid())
        copy.GetHandle()->SetUID(uid);
    copy.SetValue(property, value);
    return copy;
}

void HandOver(Handle& copy, const Handle& owner, const DBUID* relation)
{
    IncludeOrDelete(owner, *relation, copy);
    copy.SetModified(0);
}

void AdoptDrawing(const Handle& owner, const DBUID* relation, const Handle& temporary)
{
    SCL::cSharedPtr<iGeomIter> shape;
    SCL::cSharedPtr<iGeomLayer> layer;
    temporary.GetHandle()->GetShape(shape.Receive(), layer.Receive());
    const SYS_String text = GetGeomEngine()->GeometryToText(shape.get(), true, 0, 1.0);
    if (!AttachedTo<cDrawingGeomMap>(*owner.GetHandle()).texts.insert(text).second)
        return;

    AnyHandle copy = CopyOf(temporary, "Color");
    if (copy.IsValid())
        copy.GetHandle()->SetShape(shape.get(), layer.get(), nullptr);
    HandOver(copy, owner, relation);
}

void AdoptObjectReference(const Handle& owner, const DBUID* relation, const Handle& temporary)
{
    DVQ_GoObjectReference reference;
    reference.SetHandle(temporary.GetHandle());
    // It may have named the owner as its parent. It must not be found there as a reference to the same object.
    owner.GetHandle()->Exclude(relation, reference.GetHandle());
    if (!owner.IsValid() || !reference.IsValid() || RefersTo(*owner.GetHandle(), relation, reference.GetUid()))
        return;

    AnyHandle copy = CopyOf(temporary, "Uid");
    HandOver(copy, owner, relation);
}

} // namespace

bool Adopt(const Handle& owner, const TypeFacts& drawingType, DVQ_UID child)
{
    const bool isDrawing = child.type == drawingType.code;
    const TypeFacts& type = isDrawing ? drawingType : SDB_GoObjectReference::Facts;
    if (child.type != type.code)
        return false;
    if (child.id >= 0 || !owner.IsValid())
        return true;

    AnyHandle temporary(type, owner.GetHandle()->GetDatabase()->GetByUID(type.id, child.id));
    if (temporary.IsValid())
        (isDrawing ? AdoptDrawing : AdoptObjectReference)(owner, &RelationOf(owner, type.name), temporary);
    temporary.Delete();
    return true;
}

} // namespace sdb
