// A property is mirrored as an attribute of its owner, so that it can be read like those of any other object.

#include "schema/schematic/FeoProperty.h"

#include "core/database.h"
#include "schema/common/any_handle.h"
#include "schema/common/children.h"
#include "schema/general/GoAttribute.h"
#include "schema/schematic/FeoBus.h"
#include "schema/schematic/FeoNet.h"
#include "schema/schematic/FeoPin.h"
#include "schema/schematic/FeoPort.h"
#include "schema/schematic/FeoSheet.h"
#include "schema/schematic/FeoSymbolInstance.h"

#include <utility>
#include <vector>

using namespace qor_ns;
using sdb::AnyHandle;
using sdb::Handle;
using sdb::iDBObject;

namespace {

// Attached to a property. Name and owner don't tell its mirrors: other properties may have the same.
struct Mirrors : SCL::iObject {
    std::vector<DVQ_GoAttribute> attributes;
};
// Attached to a mirror that was loaded, once a property has taken it for its own.
struct Taken : SCL::iObject {};
constexpr const SDBAIF::DBUID* AttachmentKey = &SchemaIds::DBUID_FeoProperty;

// Empty for an object of a type that gets no mirrors.
AnyHandle FindOwner(const SDB_Database& database, DVQ_UID uid)
{
    for (const sdb::TypeFacts* type : {&SDB_FeoBus::Facts, &SDB_FeoNet::Facts, &SDB_FeoPin::Facts, &SDB_FeoPort::Facts,
                                       &SDB_FeoSheet::Facts, &SDB_FeoSymbolInstance::Facts})
        if (type->code == uid.type && uid.id != -1)
            return {*type, database.GetObject()->GetByUID(type->id, uid.id)};
    return {SDB_FeoSheet::Facts, nullptr};
}

bool Holds(const Handle& owner, const char* relation, const Handle& child)
{
    return owner.IsValid() && owner.GetHandle()->IsIncluded(&RelationOf(owner, relation), child.GetHandle());
}

DVQ_GoAttribute FindMirror(const DVQ_FeoProperty& property, const Handle& owner)
{
    if (const auto* mirrors = static_cast<Mirrors*>(property.GetHandle()->GetAttachment(AttachmentKey)))
        for (const DVQ_GoAttribute& mirror : mirrors->attributes)
            if (Holds(owner, "GoAttribute", mirror) && mirror.GetName() == property.GetName())
                return mirror;
    return {};
}

void AddMirror(const DVQ_FeoProperty& property, const DVQ_GoAttribute& mirror)
{
    auto* mirrors = static_cast<Mirrors*>(property.GetHandle()->GetAttachment(AttachmentKey));
    if (!mirrors)
        property.GetHandle()->AddAttachment(AttachmentKey, mirrors = new Mirrors);
    std::erase_if(mirrors->attributes, [](const DVQ_GoAttribute& old) { return !old.IsValid(); });
    mirrors->attributes.push_back(mirror);
}

// Storage doesn't say whose mirror an attribute is. Of those that may be the property's, one with its value is best.
void TakeLoadedMirror(const DVQ_FeoProperty& property, const Handle& owner, const SYS_String& value)
{
    const SDBAIF::DBUID* const relation = &RelationOf(owner, "GoAttribute");
    const SYS_String name = property.GetName();
    DVQ_GoAttribute mirror, candidate;
    for (iDBObject* next = owner.GetHandle()->GetByName(relation, name.c_str()); next;
         next = next->GetNextPeer(relation)) {
        if (std::int64_t uid; next->GetUID(uid) || next->GetAttachment(AttachmentKey) || sdb::StoredName(*next) != name)
            continue;
        candidate.SetHandle(next);
        if (!mirror.IsValid() || candidate.GetValue() == value)
            mirror = candidate;
        if (mirror.GetValue() == value)
            break;
    }
    if (!mirror.IsValid())
        return;
    mirror.GetHandle()->AddAttachment(AttachmentKey, new Taken);
    AddMirror(property, mirror);
}

// Empty when a listener has deleted the property or the owner.
DVQ_GoAttribute CreateAttribute(const SDB_Database* database, const DVQ_FeoProperty& property, const Handle& owner)
{
    DVQ_GoAttribute mirror;
    mirror.Create(database);
    mirror.SetValue(property.GetValue());
    mirror.JoinAttributeName(property.GetName());
    IncludeOrDelete(owner, RelationOf(owner, "GoAttribute"), mirror);
    if (property.IsValid() && mirror.IsValid())
        AddMirror(property, mirror);
    else
        mirror.Delete();
    return mirror;
}

} // namespace

void DVQ_FeoProperty::DVQLoader::BeginUpdate()
{
    if (!m_property.IsValid() || m_property.GetHandle() != Current().GetHandle()) {
        m_property.SetHandle(Current().GetHandle());
        m_owner = {};
        m_mirror.Invalidate();
    }
    m_renewed.clear();
    m_formerName = Current().GetName();
    m_formerValue = Current().GetValue();
}

void DVQ_FeoProperty::DVQLoader::MirrorToOwner()
{
    m_mirror.Invalidate();
    const DVQ_FeoProperty& property = Current();
    const AnyHandle owner = FindOwner(*m_database, std::exchange(m_owner, {}));
    if (!property.IsValid() || !owner.IsValid())
        return;
    DVQ_GoAttribute mirror = FindMirror(property, owner);
    if (mirror.IsValid()) {
        m_renewed.push_back(mirror);
        mirror.SetValue(property.GetValue());
    } else {
        mirror = CreateAttribute(m_database, property, owner);
    }
    m_mirror.SetHandle(mirror.GetHandle());
}

int DVQ_FeoProperty::DVQLoader::OnAddObject(DVQ_UID uid)
{
    const int answer = OwnLoader::OnAddObject(uid);
    BeginUpdate();
    return answer;
}

int DVQ_FeoProperty::DVQLoader::OnModifyObject(DVQ_UID uid)
{
    const int answer = OwnLoader::OnModifyObject(uid);
    BeginUpdate();
    return answer;
}

int DVQ_FeoProperty::DVQLoader::OnAddParentRelation(DVQ_UID parent)
{
    const AnyHandle owner = FindOwner(*m_database, parent);
    const bool comesAgain = Holds(owner, "FeoProperty", Current()) && Current().GetName() == m_formerName;
    if (comesAgain && !FindMirror(Current(), owner).IsValid())
        TakeLoadedMirror(Current(), owner, m_formerValue);

    if (const int answer = OwnLoader::OnAddParentRelation(parent); answer != Accepted)
        return answer;
    m_owner = parent;
    if (!Current().GetName().empty())
        MirrorToOwner();
    return Accepted;
}

int DVQ_FeoProperty::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    if (const int answer = OwnLoader::OnSetAttributeString(code, value); answer != Accepted)
        return answer;
    DVQ_GoAttribute mirror;
    mirror.SetHandle(m_mirror.GetHandle());
    if (IsCodeOf(code, SchemaIds::DBUID_FeoProperty_Value)) {
        mirror.SetValue(value);
        for (const sdb::cHandle& renewed : m_renewed)
            if (DVQ_GoAttribute other; other.Reach(renewed) && other.GetName() == Current().GetName())
                other.SetValue(value);
    }
    // The name that the mirror has already doesn't part it from the value that may follow.
    if (IsCodeOf(code, SchemaIds::DBUID_FeoProperty_Name) &&
        (m_owner.id != -1 || mirror.GetName() != SYS_String(value)))
        MirrorToOwner();
    return Accepted;
}
