// A property is mirrored as an attribute of its owners, so that it can be read like those of any other object.

#include "schema/schematic/FeoProperty.h"

#include "core/database.h"
#include "platform/database/uid.h"
#include "schema/common/any_handle.h"
#include "schema/common/children.h"
#include "schema/general/GoAttribute.h"
#include "schema/schematic/FeoBus.h"
#include "schema/schematic/FeoNet.h"
#include "schema/schematic/FeoPin.h"
#include "schema/schematic/FeoPort.h"
#include "schema/schematic/FeoSheet.h"
#include "schema/schematic/FeoSymbolInstance.h"

#include <list>

using namespace qor_ns;
using sdb::AnyHandle;
using sdb::Handle;
using sdb::iDBObject;
using SDBAIF::FirstOwnUID;

namespace {

// Attached to a property: the owners that its client has named by the plain relation, also those that it has left.
struct Owners : SCL::iObject {
    std::list<AnyHandle> all;
};
constexpr const SDBAIF::DBUID* AttachmentKey = &SchemaIds::DBUID_FeoProperty;

std::list<AnyHandle> OwnersOf(const DVQ_FeoProperty& property)
{
    const auto* const owners = static_cast<Owners*>(property.GetHandle()->GetAttachment(AttachmentKey));
    return owners ? owners->all : std::list<AnyHandle>();
}

void AddOwner(const DVQ_FeoProperty& property, const AnyHandle& owner)
{
    auto* owners = static_cast<Owners*>(property.GetHandle()->GetAttachment(AttachmentKey));
    if (!owners)
        property.GetHandle()->AddAttachment(AttachmentKey, owners = new Owners);
    owners->all.remove_if([&](const AnyHandle& old) { return !old.IsValid() || old.GetHandle() == owner.GetHandle(); });
    owners->all.push_back(owner);
}

// Empty for an object of a type that gets no mirrors.
AnyHandle FindOwner(const SDB_Database& database, DVQ_UID uid)
{
    for (const sdb::TypeFacts* type : {&SDB_FeoBus::Facts, &SDB_FeoNet::Facts, &SDB_FeoPin::Facts, &SDB_FeoPort::Facts,
                                       &SDB_FeoSheet::Facts, &SDB_FeoSymbolInstance::Facts})
        if (type->code == uid.type && uid.id != -1)
            return {*type, database.GetObject()->GetByUID(type->id, uid.id)};
    return {SDB_FeoSheet::Facts, nullptr};
}

std::uint64_t UIDOf(const Handle& object)
{
    std::int64_t uid = 0;
    object.GetHandle()->GetUID(uid);
    return std::uint64_t(uid);
}

// A mirror has the UID of its property, moved into the database's own range by a distance that the owner tells. So also
// a file says what an attribute mirrors, and that it isn't one of the host's.
std::uint64_t DistanceOf(const Handle& owner)
{
    return (UIDOf(owner) * 2048 + std::uint64_t(owner.GetFacts().code)) * 0x9E3779B97F4A7C15;
}
std::int64_t MirrorUID(std::uint64_t property, const Handle& owner)
{
    return FirstOwnUID + std::int64_t((property + DistanceOf(owner)) % FirstOwnUID);
}
std::int64_t PropertyUID(std::uint64_t mirror, const Handle& owner)
{
    return std::int64_t((mirror - DistanceOf(owner)) % FirstOwnUID);
}

DVQ_GoAttribute FindMirror(const Handle& owner, std::int64_t uid)
{
    DVQ_GoAttribute mirror;
    mirror.SetHandle(owner.GetHandle()->GetDatabase()->GetByUID(mirror.GetTypeId(), uid));
    return mirror;
}

// A mirror stays with the owner when its property is deleted. It then gets this UID, which follows those of the mirrors
// that have stayed before.
std::int64_t HeirloomUID(const Handle& owner, const SYS_String& name)
{
    std::uint64_t hash = 0xCBF29CE484222325;
    for (const char c : std::string_view(name.c_str()))
        hash = (hash ^ std::uint8_t(c)) * 0x100000001B3;
    std::int64_t uid = MirrorUID(hash, owner);
    while (FindMirror(owner, uid).IsValid())
        ++uid;
    return uid;
}

void Rename(DVQ_GoAttribute& mirror, const SYS_String& name)
{
    if (mirror.IsValid() && !sdb::StoredName(*mirror.GetHandle()).empty()) // only a file gives it one of its own
        mirror.SetName(name);
    else
        mirror.JoinAttributeName(name);
}

// Each owner has one attribute for the property, with its present name and value. The first name lets it be made.
void Mirror(const DVQ_FeoProperty& property, bool hasName)
{
    const SYS_String name = property.GetName(), value = property.GetValue();
    for (const AnyHandle& owner : OwnersOf(property)) {
        if (!property.IsValid() || !owner.IsValid())
            continue;
        SDBAIF::iDatabase& database = *owner.GetHandle()->GetDatabase();
        const std::int64_t uid = MirrorUID(UIDOf(property), owner);
        DVQ_GoAttribute mirror = FindMirror(owner, uid);
        if (!mirror.IsValid() && !hasName)
            continue;
        if (!mirror.IsValid() || mirror.GetName() != name)
            if (DVQ_GoAttribute heirloom = FindMirror(owner, HeirloomUID(owner, name) - 1); heirloom.IsValid()) {
                mirror.Delete();
                mirror = heirloom;
            }
        if (!mirror.IsValid())
            mirror.SetHandle(database.Create(mirror.GetTypeId()));
        mirror.SetUID(uid);
        SDBAIF::LockUID(mirror.GetHandle()); // the mirror is found by it
        mirror.SetValue(value);
        Rename(mirror, name);
        IncludeOrDelete(owner, RelationOf(owner, "GoAttribute"), mirror);
    }
}

} // namespace

// A file keeps the mirrors, and they tell the owners.
void DVQ_FeoProperty::OnLoaded(const SDB_Database& database)
{
    if (!GetCount(&database))
        return;
    for (DVQ_GoAttribute attribute; attribute.GetNext(&database);) {
        sdb::cHandle parent;
        if (!SDBAIF::IsNumberedByDatabase(*attribute.GetHandle()) || !attribute.GetParentHandle(parent))
            continue;
        const AnyHandle owner(*sdb::TypeOf(parent.GetTypeId()->id), parent.GetHandle());
        if (DVQ_FeoProperty property; property.GetByUID(PropertyUID(UIDOf(attribute), owner), &database))
            AddOwner(property, owner);
    }
}

// The mirrors stay.
void DVQ_FeoProperty::OnDeletion(sdb::iDBObject& object)
{
    DVQ_FeoProperty property;
    property.SetHandle(&object);
    for (const AnyHandle& owner : OwnersOf(property))
        if (owner.IsValid())
            FindMirror(owner, MirrorUID(UIDOf(property), owner)).SetUID(HeirloomUID(owner, property.GetName()));
}

int DVQ_FeoProperty::DVQLoader::OnAddParentRelation(DVQ_UID parent)
{
    if (const int answer = OwnLoader::OnAddParentRelation(parent); answer != Accepted)
        return answer;
    if (const AnyHandle owner = FindOwner(*m_database, parent); owner.IsValid() && Current().IsValid()) {
        AddOwner(Current(), owner);
        Mirror(Current(), !Current().GetName().empty());
    }
    return Accepted;
}

int DVQ_FeoProperty::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    const int answer = OwnLoader::OnSetAttributeString(code, value);
    if (Current().IsValid())
        Mirror(Current(), IsCodeOf(code, SchemaIds::DBUID_FeoProperty_Name) || !Current().GetName().empty());
    return answer;
}
