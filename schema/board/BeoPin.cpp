#include "schema/board/BeoPin.h"

#include "core/notes.h"
#include "platform/database/author.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"

using qor_ns::SYS_String;
using namespace qor_ns::SDBAIF;
namespace Note = sdb::Note;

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

// A pin that is sent again keeps the name that it had, also when a user has renamed the component since.
static SYS_String NameOf(const DVQ_BeoComponent& component)
{
    SYS_String name;
    if (Authorship::CountsAsSent())
        component.GetHandle()->GetProp(&ClientNameID(), name);
    return name.empty() || name == NoName ? component.GetName() : name;
}

void DVQ_BeoPin::UpdatePinName()
{
    DVQ_BeoComponent component;
    if (!GetBeoComponent(&component))
        return;
    const SYS_String shortName = SDB_BeoPin::GetShortName();
    SYS_String name = NameOf(component);
    // Until the component's name arrives, a suffix would stay for a clash that is none.
    const bool mayBeAlike = name.empty();
    name += '.';
    name += shortName;

    const auto* const bearer = mayBeAlike ? nullptr : GetHandle()->GetDatabase()->GetByName(Facts.id, name.c_str());
    if (bearer && bearer != GetHandle()) {
        const std::string suffix = "_(" + std::to_string(GetHandle()->GetFreeNumber(name)) + ")";
        if (!Note::Read<int>(*this, Note::SentLength))
            Note::Write(*this, Note::SentLength, int(shortName.size()));
        SetShortName(shortName + suffix);
        name += suffix;
    }
    SetNameDirect(name);
}

void DVQ_BeoPin::TakeSentName()
{
    const int length = Note::Read<int>(*this, Note::SentLength);
    DVQ_BeoComponent component;
    if (!length || !GetBeoComponent(&component))
        return;
    const SYS_String sent = SDB_BeoPin::GetShortName().substr(0, length);
    const SYS_String name = NameOf(component) + "." + sent;
    const bool hasSuffix = GetName().starts_with(name + "_("); // or else a host has renamed it
    if (hasSuffix && GetHandle()->GetDatabase()->GetByName(Facts.id, name.c_str()))
        return;
    Note::Write(*this, Note::SentLength, 0);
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
    Note::Write(Current(), Note::SentLength, 0);
    Current().SetShortName(value);
    Current().UpdatePinName();
    return Answer();
}
