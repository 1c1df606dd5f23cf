#include "schema/verification/attribute_import.h"

#include "core/database.h"
#include "platform/database/known_name.h"
#include "schema/analysis/ElecNet.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVia.h"
#include "schema/board/Stackup.h"
#include "schema/common/any_handle.h"
#include "schema/verification/attribute_definitions.h"
#include "schema/verification/attribute_items.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

using namespace qor_ns;
using SDBAIF::iDatabase;
using SDBAIF::KnownNameOf;

namespace sdb {

namespace {

constexpr int ElectricalNetKind = 4;

// Null where attributes of the kind name no design object.
const TypeFacts* TypeOfKind(int kind)
{
    switch (kind) {
    case ElectricalNetKind:
        return &SDB_ElecNet::Facts;
    case 5:
        return &SDB_BeoNet::Facts;
    case 6:
        return &SDB_BeoComponent::Facts;
    case 7:
        return &SDB_BeoPin::Facts;
    case 9:
        return &SDB_BeoLayer::Facts;
    case 21:
        return &SDB_BeoVia::Facts;
    default:
        return nullptr;
    }
}

std::optional<std::int64_t> UIDOf(const OptionsItem& item)
{
    const SYS_String text = item.GetStringAttribute("uid");
    const char* const end = text.data() + text.size();
    std::int64_t uid;
    const auto [rest, error] = std::from_chars(text.data(), end, uid);
    return error == std::errc() && rest == end ? std::optional(uid) : std::nullopt;
}

// Clients know a layer by the name that it had before its stackup put its own in front.
SYS_String StackedName(const iDBObject& stackup, const SYS_String& name)
{
    return KnownNameOf(stackup) + "." + name;
}

iDBObject* FindStackedLayer(const iDatabase& database, const SYS_String& name)
{
    const DBUID* const type = &SchemaIds::DBUID_Stackup;
    for (const iDBObject* stackup = database.GetChild(type, 0); stackup; stackup = stackup->GetNextPeer(type))
        if (iDBObject* layer = database.GetByKnownName(SDB_BeoLayer::Facts.id, StackedName(*stackup, name).c_str()))
            return layer;
    return nullptr;
}

bool Bears(iDBObject& object, const SYS_String& name)
{
    const SYS_String known = KnownNameOf(object);
    const iDBObject* const stackup = object.GetParent(&SchemaIds::DBUID_Stackup_BeoLayer);
    return known == name || (stackup && known == StackedName(*stackup, name));
}

// Null for the empty name. If several objects have the name, the UID decides. A new object takes the UID, unless it is
// a layer. What users have deleted stays away while clients only name it.
iDBObject* FindOrCreate(const SDB_Database& design, const TypeFacts& type, const SYS_String& name,
                        std::optional<std::int64_t> uid = std::nullopt)
{
    if (name.empty())
        return nullptr;
    iDatabase& database = *design.GetObject();
    iDBObject* const known = uid ? database.GetByUID(type.id, *uid) : nullptr;
    if (known && Bears(*known, name))
        return known;
    if (iDBObject* found = database.GetByKnownName(type.id, name.c_str()))
        return found;
    const bool isLayer = &type == &SDB_BeoLayer::Facts;
    if (iDBObject* found = isLayer ? FindStackedLayer(database, name) : nullptr)
        return found;
    if (design.IsDeletedByHost(type.id, name))
        return nullptr;

    AnyHandle made(type, database.Create(type.id));
    if (made.IsValid()) // a host couldn't give a pin the name that a user has given to another one
        made.GetHandle()->SetProp(type.Property("Name")->id, name);
    if (uid && !known && !isLayer && made.IsValid())
        made.GetHandle()->SetUID(*uid);
    return made.GetHandle();
}

// Afterwards the electrical net holds the listed nets and no others.
void ImportNets(const SDB_Database& design, const cHandle& object, OptionsItem& list)
{
    DVQ_ElecNet electricalNet;
    electricalNet.SetHandle(object.GetHandle());
    if (!electricalNet.IsValid())
        return;

    std::set<SYS_String> listed;
    ForEachItem(list, [&](const SYS_String& name, OptionsItem&) { listed.insert(name); });

    std::set<SYS_String> missing = listed;
    std::vector<DVQ_BeoNet> unlisted;
    for (DVQ_BeoNet net; electricalNet.GetNextBeoNet(&net);) {
        if (const SYS_String name = KnownNameOf(*net.GetHandle()); listed.contains(name))
            missing.erase(name);
        else
            unlisted.push_back(net);
    }

    for (const SYS_String& name : missing) {
        DVQ_BeoNet net;
        net.SetHandle(FindOrCreate(design, SDB_BeoNet::Facts, name));
        electricalNet.IncludeBeoNet(net);
    }
    for (DVQ_BeoNet& net : unlisted)
        electricalNet.ExcludeBeoNet(net);
}

// Without an object, the attribute refers to none.
void Refer(const DVQ_GoAttribute& attribute, iDBObject* object)
{
    // It reaches design objects of every type.
    static const DBUID* const references =
        std::ranges::find(SDB_GoAttribute::Facts.parents, std::string_view("Reference"), &ParentFacts::getter)
            ->relation;

    if (object)
        object->Include(references, attribute.GetHandle());
    else if (iDBObject* former = attribute.IsValid() ? attribute.GetHandle()->GetParent(references) : nullptr)
        former->Exclude(references, attribute.GetHandle());
}

// The object that the attribute's value names. If several objects have the name, only a UID moves the attribute away
// from the one that it refers to.
iDBObject* ObjectNamedBy(const DVQ_GoAttribute& attribute, const SDB_Database& design, const TypeFacts& type,
                         std::optional<std::int64_t> uid)
{
    const SYS_String name = attribute.GetValue();
    cHandle present;
    if (!uid && attribute.GetReferenceHandle(present) && present.GetTypeId()->id == type.id->id &&
        Bears(*present.GetHandle(), name))
        return present.GetHandle();
    return FindOrCreate(design, type, name, uid);
}

void ImportValue(DVQ_GoAttribute& attribute, const SDB_Database& design, const Handle& category, const SYS_String& name,
                 OptionsItem& item)
{
    const SYS_String value = item.GetStringAttribute("value");
    const bool isNew = attribute.GetValue() != value;
    attribute.SetValue(value);

    // An item's own type counts only for a name that isn't declared, and makes no reference.
    const std::optional<int> declared = DeclaredKind(category, name);
    const int ownKind = item.ViewAttribute("type") == "ElectricalNet" ? ElectricalNetKind : 0;
    const TypeFacts* const type = TypeOfKind(declared.value_or(ownKind));
    cHandle object;
    if (type)
        object.SetHandle(ObjectNamedBy(attribute, design, *type, UIDOf(item)));
    const bool refers = declared && object.IsValid();
    if (refers || isNew)
        Refer(attribute, refers ? object.GetHandle() : nullptr);
    if (OptionsItem* nets = type == &SDB_ElecNet::Facts ? item.GetChild("Nets") : nullptr)
        ImportNets(design, object, *nets);
}

} // namespace

void ImportAttributes(const SDB_Database& design, const Handle& owner, const Handle& category, const char* text,
                      const TakeItem& take)
{
    if (!owner.IsValid())
        return;

    ForEachItem(text, [&](const SYS_String& name, OptionsItem& item) {
        if (take && take(name, item.GetStringAttribute("value")))
            return;
        DVQ_GoAttribute attribute = FindAttribute(owner, name);
        if (!attribute.IsValid())
            attribute = AddAttribute(owner, name);
        ImportValue(attribute, design, category, name, item);
    });
}

} // namespace sdb
