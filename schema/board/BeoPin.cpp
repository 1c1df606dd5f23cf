#include "schema/board/BeoPin.h"

#include "core/notes.h"
#include "platform/database/known_name.h"
#include "platform/database/uid.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"

using qor_ns::SYS_String;
using namespace qor_ns::SDBAIF;
namespace Note = sdb::Note;

static bool IsOfAnother(const DVQ_BeoPin& pin, const SYS_String& name)
{
    const iDBObject* const bearer = pin.GetHandle()->GetDatabase()->GetByName(pin.Facts.id, name.c_str());
    return bearer && bearer != pin.GetHandle();
}

// What has to stand behind the name while another pin bears it.
[[gnu::cold]] static std::string SuffixFor(const DVQ_BeoPin& pin, const SYS_String& name)
{
    return "_(" + std::to_string(pin.GetHandle()->GetFreeNumber(name)) + ")";
}

static EPinType PinTypeOf(EBeePinChainedType type)
{
    using enum EBeePinChainedType;
    switch (type) {
    case PinChainedTypeSource:
        return EPinType::Driver;
    case PinChainedTypeConnector:
        return EPinType::Connector;
    case PinChainedTypeVirtualPin:
        return EPinType::Virtual;
    case PinChainedTypeGuidePin:
        return EPinType::Guide;
    default:
        return EPinType::Other;
    }
}

// A file has it with the name of the component where a user had called that otherwise.
[[gnu::cold]] static SYS_String WithoutComponent(const DVQ_BeoPin& pin, const SYS_String& shortName,
                                                 const DVQ_BeoComponent& component)
{
    if (shortName != pin.GetName())
        return shortName;
    const SYS_String item = Note::Read<SYS_String>(component, Note::ItemRead);
    return SYS_String(shortName.substr(shortName.starts_with(item + ".") ? item.size() + 1 : shortName.rfind('.') + 1));
}

// What a user calls the pin stays, behind the name that the component has by now.
[[gnu::cold]] static void MoveUsersName(DVQ_BeoPin& pin, std::initializer_list<SYS_String> formerComponents,
                                        const SYS_String& component)
{
    SYS_String name = pin.GetName();
    for (const SYS_String& former : formerComponents)
        if (name.starts_with(former + ".")) {
            name.replace(0, former.size(), component);
            break;
        }
    const Authorship nobody(Author::Nobody);
    pin.SetNameDirect(IsOfAnother(pin, name) ? SYS_String(name + SuffixFor(pin, name)) : name);
}

// The client has another name for it, which follows the component, too.
[[gnu::cold]] static void MoveBothNames(DVQ_BeoPin& pin, const SYS_String& clientName,
                                        const SYS_String& formerComponent, const SYS_String& component)
{
    const SYS_String end("." + pin.SDB_BeoPin::GetShortName()); // after a load from a file, the user's
    const std::size_t length = clientName.starts_with(formerComponent + ".") ? formerComponent.size()
                               : clientName.ends_with(end)                   ? clientName.size() - end.size()
                                                                             : clientName.rfind('.');
    const SYS_String behind = length < clientName.size() ? SYS_String(clientName.substr(length)) : end;
    Note::Write(pin, ClientNameID(), SYS_String(component + behind));
    MoveUsersName(pin, {formerComponent, SYS_String(clientName.substr(0, length))}, component);
}

void DVQ_BeoPin::UpdatePinName(const SYS_String& formerComponent)
{
    DVQ_BeoComponent component;
    if (!GetBeoComponent(&component))
        return;
    // A pin that is sent again keeps the name that it had, also when a user has renamed the component since.
    SYS_String name = KnownNameOf(*component.GetHandle());
    if (const auto clientName = Note::Read<SYS_String>(*this, ClientNameID()); !clientName.empty())
        return MoveBothNames(*this, clientName, formerComponent, name);

    SYS_String shortName = SDB_BeoPin::GetShortName();
    if (shortName.empty() && !IsUIDLocked(*GetHandle())) // no client has sent it
        return MoveUsersName(*this, {formerComponent}, name);
    if (shortName.find('.') != shortName.npos)
        SetShortName(shortName = WithoutComponent(*this, shortName, component));
    // Until the component's name arrives, a suffix would stay for a clash that is none.
    const bool mayBeAlike = name.empty();
    name += '.';
    name += shortName;
    if (!mayBeAlike && IsOfAnother(*this, name)) {
        const std::string suffix = SuffixFor(*this, name);
        Note::Write(*this, Note::SuffixLength, Note::Read<int>(*this, Note::SuffixLength) + int(suffix.size()));
        SetShortName(shortName + suffix);
        name += suffix;
    }
    SetNameDirect(name);
}

void DVQ_BeoPin::TakeSentName()
{
    const int length = Note::Read<int>(*this, Note::SuffixLength);
    DVQ_BeoComponent component;
    if (!length || !GetBeoComponent(&component))
        return;
    const SYS_String shortName = SDB_BeoPin::GetShortName();
    const SYS_String sent = shortName.substr(0, shortName.size() - length);
    const SYS_String name = KnownNameOf(*component.GetHandle()) + "." + sent;
    const bool hasSuffix = GetName().starts_with(name + "_("); // or else a host has renamed it
    if (hasSuffix && GetHandle()->GetDatabase()->GetByName(Facts.id, name.c_str()))
        return;
    Note::Write(*this, Note::SuffixLength, 0);
    if (!hasSuffix)
        return;
    SetShortName(sent);
    SetNameDirect(name);
}

bool DVQ_BeoPin::SetPinType(const EPinType& type)
{
    DVQ_BeoNet net;
    if (!GetBeoNet(&net))
        return SDB_BeoPin::SetPinType(type);
    bool isSet = false;
    AsOne([&] {
        const EPinType old = GetPinType();
        net.SetPinsCountByType(old, net.GetPinsCountByType(old) - 1);
        net.SetPinsCountByType(type, net.GetPinsCountByType(type) + 1);
        isSet = SDB_BeoPin::SetPinType(type);
    });
    return isSet;
}

bool DVQ_BeoPin::SetPinChainedType(const EBeePinChainedType& type)
{
    bool isSet = true;
    AsOne([&] {
        SetPinType(PinTypeOf(type));
        isSet = SDB_BeoPin::SetPinChainedType(type);
    });
    return isSet;
}

int DVQ_BeoPin::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    if (!IsCodeOf(code, SchemaIds::DBUID_BeoPin_Name))
        return OwnLoader::OnSetAttributeString(code, value);
    Note::Write(Current(), Note::SuffixLength, 0);
    Note::Write(Current(), ClientNameID(), SYS_String()); // no user's name outlasts the client's own
    Current().SetShortName(value);
    Current().UpdatePinName();
    return Answer();
}
