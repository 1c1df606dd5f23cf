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

// Else its name is that of the component with the short name.
static bool IsNamedByUser(const DVQ_BeoPin& pin)
{
    const bool isOwn = pin.SDB_BeoPin::GetShortName().empty() && !IsUIDLocked(*pin.GetHandle());
    return isOwn || !Note::Read<SYS_String>(pin, ClientNameID()).empty();
}

// Has the host built the name from the short one since? Then it may do so again.
static bool IsBuiltByHost(const DVQ_BeoPin& pin)
{
    return !Authorship::CountsAsSent() && Note::Read<SYS_String>(pin, Note::BuiltName) == pin.GetName();
}

// What stands behind the component's name in the pin's, or in that by which clients know it. Once the component has
// another name, or the pin another component, only the note tells.
[[gnu::cold]] static SYS_String NameWithin(const DVQ_BeoComponent& component, const DVQ_BeoPin& pin,
                                           const SYS_String& name)
{
    SYS_String noted;
    for (const int index : {0, 1})
        if (pin.GetHandle()->GetProp(&Note::NamesWithin, noted, index) && noted.starts_with(name + "\n"))
            return SYS_String(noted.substr(name.size() + 1));
    const Authorship library(Author::Library);
    for (const SYS_String& beginning : {component.GetName(), KnownNameOf(*component.GetHandle())})
        if (name.starts_with(beginning + "."))
            return SYS_String(name.substr(beginning.size() + 1));
    return name == NoName ? pin.SDB_BeoPin::GetShortName() : name;
}

void DVQ_BeoPin::NoteNamesWithin(const DVQ_BeoComponent& component)
{
    const SYS_String name = GetName();
    if (!IsNamedByUser(*this) && name != SDB_BeoPin::GetShortName())
        return;
    for (int index = 0; const SYS_String& each : {name, Note::Read<SYS_String>(*this, ClientNameID())})
        GetHandle()->SetProp(&Note::NamesWithin, SYS_String(each + "\n" + NameWithin(component, *this, each)), index++);
}

// What a user calls the pin stays, behind the name that the component has by now, as does what its client calls it.
[[gnu::cold]] static void MoveNames(DVQ_BeoPin& pin, const DVQ_BeoComponent& component)
{
    const SYS_String beginning = KnownNameOf(*component.GetHandle()) + ".", former = pin.GetName();
    const auto clientName = Note::Read<SYS_String>(pin, ClientNameID());
    const bool isSent = Authorship::CountsAsSent();
    if (isSent && !clientName.empty())
        Note::Write(pin, ClientNameID(), SYS_String(beginning + NameWithin(component, pin, clientName)));
    const SYS_String shortName = NameWithin(component, pin, former), name = beginning + shortName;
    if (former.empty() || former == component.GetName() + "." + shortName)
        return;
    const Authorship author(isSent ? Author::Nobody : Authorship::Present());
    pin.SetNameDirect(IsOfAnother(pin, name) ? SYS_String(name + SuffixFor(pin, name)) : name);
}

void DVQ_BeoPin::UpdatePinName()
{
    DVQ_BeoComponent component;
    if (!GetBeoComponent(&component))
        return;
    if (IsNamedByUser(*this) && !IsBuiltByHost(*this))
        return MoveNames(*this, component);

    SYS_String shortName = SDB_BeoPin::GetShortName();
    if (shortName == GetName()) // a file has it so where a user had renamed the component
        SetShortName(shortName = NameWithin(component, *this, shortName));
    // A pin that is sent again keeps the name that it had, also when a user has renamed the component since.
    SYS_String name = KnownNameOf(*component.GetHandle());
    // Until the component's name arrives, a suffix would stay for a clash that is none.
    const bool mayBeAlike = name.empty();
    name += '.';
    name += shortName;
    if (!mayBeAlike && IsOfAnother(*this, name)) {
        const std::string suffix = SuffixFor(*this, name);
        if (Authorship::CountsAsSent()) // or else clients go on knowing the former name
            Note::Write(*this, Note::SuffixLength, Note::Read<int>(*this, Note::SuffixLength) + int(suffix.size()));
        if (Authorship::CountsAsSent() || !shortName.empty()) // else what users call their own later wouldn't stay
            SetShortName(shortName + suffix);
        name += suffix;
    }
    SetNameDirect(name);
    Note::Write(*this, Note::BuiltName, Authorship::CountsAsSent() ? SYS_String() : name);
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
    const bool hasSuffix = GetName().starts_with(name + "_("); // or else a user has renamed it
    if (!hasSuffix || GetHandle()->GetDatabase()->GetByName(Facts.id, name.c_str()))
        return;
    Note::Write(*this, Note::SuffixLength, 0);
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
