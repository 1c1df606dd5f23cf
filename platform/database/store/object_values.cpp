#include "platform/database/author.h"
#include "platform/database/store/design.h"
#include "platform/database/store/text.h"
#include "platform/database/uid.h"

#include <climits>

namespace qor_ns::SDBAIF {

namespace {

// A flag's bit, among the four of a property as well as in the object's state.
constexpr std::uint32_t BitOf(int flag)
{
    return 1u << (flag - LockedID);
}

bool IsFlag(const DBUID* flag)
{
    return flag && flag->id >= LockedID && flag->id <= ModifiedID;
}

bool IsWhole(int index)
{
    return std::int16_t(index) == WholeObject;
}

} // namespace

template <class Stored, class T> bool Object::Read(const DBUID* property, int index, Kind kind, T& value) const
{
    if (!property || !Schema::Knows(property->id) || std::uint32_t(index) > FieldKey::MaxIndex)
        return false;
    const FieldSpot spot = SpotOf({property->id, Role::Value, index});
    if (!spot.found || spot.kind != kind)
        return false;
    Stored stored;
    std::memcpy(&stored, Body() + spot.offset, sizeof stored);
    value = T(stored);
    return true;
}

const Field* Object::FieldFor(const DBUID* property, int index, Kind kind, bool& added)
{
    if (!property || !Schema::Knows(property->id) || std::uint32_t(index) > FieldKey::MaxIndex)
        return nullptr;
    const FieldKey key(property->id, Role::Value, index);
    const Field* field = Fields().Find(key);
    added = !field;
    if (added) {
        // The index of names takes the property for a text.
        if (kind != Kind::Text && Schema::Of(Type()).nameProperty == property->id)
            return nullptr;
        field = Add(key, kind);
    }
    return field && field->kind == kind ? field : nullptr;
}

template <class Stored> int Object::Write(const DBUID* property, int index, Kind kind, Stored value)
{
    if (property && IsSpared(property->id))
        return 0;
    bool added;
    const Field* const field = FieldFor(property, index, kind, added);
    if (!field)
        return -1;
    char* const place = Body() + field->offset;
    if (!added && !std::memcmp(place, &value, sizeof value)) {
        MarkSame(property->id);
        return 0;
    }
    std::memcpy(place, &value, sizeof value);
    return Written(property->id, *field);
}

int Object::Written(int id, const Field& field)
{
    const SchemaFacts& facts = Schema::Of(id);
    if (facts.isNote)
        return 1;
    if (!facts.isTransient)
        MarkChanged(field);
    if (In().IsWatched())
        In().TellOfValue(*this, id);
    return 1;
}

bool Object::GetProp(const DBUID* property, bool& value, int index) const
{
    return Read<std::int32_t>(property, index, Kind::Int, value);
}
bool Object::GetProp(const DBUID* property, std::int16_t& value, int index) const
{
    return Read<std::int32_t>(property, index, Kind::Int, value);
}
bool Object::GetProp(const DBUID* property, std::int32_t& value, int index) const
{
    return Read<std::int32_t>(property, index, Kind::Int, value);
}
bool Object::GetProp(const DBUID* property, std::int64_t& value, int index) const
{
    return Read<std::int64_t>(property, index, Kind::Int64, value);
}
bool Object::GetProp(const DBUID* property, double& value, int index) const
{
    return Read<double>(property, index, Kind::Double, value);
}
bool Object::GetProp(const DBUID* property, SYS_String& value, int index) const
{
    StoredText text;
    if (!Read<StoredText>(property, index, Kind::Text, text))
        return false;
    value.assign(text.Get());
    return true;
}

int Object::SetProp(const DBUID* property, bool value, int index)
{
    return Write<std::int32_t>(property, index, Kind::Int, value);
}
int Object::SetProp(const DBUID* property, std::int16_t value, int index)
{
    return Write<std::int32_t>(property, index, Kind::Int, value);
}
int Object::SetProp(const DBUID* property, std::int32_t value, int index)
{
    return Write<std::int32_t>(property, index, Kind::Int, value);
}
int Object::SetProp(const DBUID* property, std::int64_t value, int index)
{
    return Write<std::int64_t>(property, index, Kind::Int64, value);
}
int Object::SetProp(const DBUID* property, double value, int index)
{
    return Write<double>(property, index, Kind::Double, value);
}

int Object::SetProp(const DBUID* property, const SYS_String& value, int index)
{
    if (property && IsSpared(property->id))
        return 0;
    const bool isName = property && index == 0 && Schema::Of(Type()).nameProperty == property->id;
    if (isName)
        KeepClientName();
    bool added;
    const Field* const field = FieldFor(property, index, Kind::Text, added);
    if (!field)
        return -1;
    StoredText& text = *reinterpret_cast<StoredText*>(Body() + field->offset);
    if (text.Get() == value) {
        if (added)
            return Written(property->id, *field);
        MarkSame(property->id);
        return 0;
    }

    if (isName)
        Rename(text, value);
    else if (property->id == ClientNameID().id)
        RenameForClients(text, value);
    else
        text.Set(In().GetBlocks(), value);
    return Written(property->id, *field);
}

// The steps that need memory come first: if one fails, the object keeps its name wherever that is known.
void Object::Rename(StoredText& name, std::string_view newName)
{
    Design& design = In();
    Population& population = GetPopulation();
    population.Names().MakeRoom();
    StoredText text{};
    text.Set(design.GetBlocks(), newName);

    design.GetChildNames().LeaveAll(*this);
    population.Names().Remove(*this);
    population.Numbers().Release(*this);
    std::swap(name, text);
    population.Names().Insert(*this);
    design.GetChildNames().EnterAll(*this);
    text.Set(design.GetBlocks(), {});
}

void Object::KeepClientName()
{
    const bool isClient = Authorship::CountsAsSent();
    if (!isClient && !IsKnownToClients(*this))
        return;
    const auto* const kept = Find<StoredText>({ClientNameID().id, Role::Value});
    const bool isKept = kept && !kept->Get().empty();
    if (isKept != isClient)
        return;
    SYS_String known;
    if (!isClient) {
        GetName(known);
        if (known.empty())
            known = NoName;
    }
    SetProp(&ClientNameID(), known, 0);
}

void Object::RenameForClients(StoredText& name, std::string_view newName)
{
    StoredText text{};
    text.Set(In().GetBlocks(), newName); // alone needs memory
    ClientNames& names = GetPopulation().NamesForClients();
    names.Leave(*this);
    std::swap(name, text);
    names.Enter(*this);
    text.Set(In().GetBlocks(), {});
}

void Object::KeepClientOwner()
{
    const DBUID& id = ClientOwnerID();
    int known = 0;
    GetProp(&id, known, 1);
    const bool isClient = Authorship::CountsAsSent();
    if ((known == 0) == isClient || Is(Leaving) || (!isClient && !IsKnownToClients(*this)))
        return;
    const Object* const owner = isClient ? nullptr : Owner();
    std::int64_t uid = -1;
    if (owner)
        owner->GetUID(uid);
    SetProp(&id, uid, 0);
    SetProp(&id, isClient ? 0 : owner ? owner->Type() : NoOwner, 1);
}

const Object* Object::Owner() const
{
    const Object* owner = nullptr;
    int first = INT_MAX; // of several relations
    ForEachField(Kind::Parent, [&](const Field& field) {
        const auto* const link = reinterpret_cast<const ParentLink*>(Body() + field.offset);
        if (const int id = field.key.Id(); id < first && link->parent && Schema::Of(id).within) {
            owner = At(link->parent);
            first = id;
        }
    });
    return owner;
}

// Two properties' flags share a byte.
std::uint32_t Object::FlagsAt(const Field& field) const
{
    return std::uint8_t(Body()[field.flags / 2]) >> (field.flags % 2 * 4) & 0xF;
}

void Object::SetFlags(const Field& field, std::uint32_t flags, bool value)
{
    char& byte = Body()[field.flags / 2];
    const std::uint32_t bits = flags << (field.flags % 2 * 4);
    byte = char(value ? std::uint8_t(byte) | bits : std::uint8_t(byte) & ~bits);
}

const Field* Object::FlagsOf(int id)
{
    const int flaggedAs = Schema::FlaggedAs(id);
    const Field* const field = Fields().FindFlags(flaggedAs);
    return field ? field : Add({flaggedAs, Role::Flags}, Kind::None);
}

void Object::MarkChanged(int id)
{
    if (Is(Leaving))
        return;
    if (const Field* flags = FlagsOf(id))
        MarkChanged(*flags);
}

bool Object::IsSpared(int id) const
{
    if (!(m_state & BitOf(ModifiedID) * FirstFlag) || Is(Leaving) || Authorship::Present() != Author::Library)
        return false;
    const Field* const flags = Fields().FindFlags(Schema::FlaggedAs(id));
    return flags && FlagsAt(*flags) & BitOf(ModifiedID);
}

void Object::MarkSame(int id)
{
    if (m_state & BitOf(ModifiedID) * FirstFlag && Authorship::Present() == Author::Client)
        if (const Field* flags = Fields().FindFlags(Schema::FlaggedAs(id)))
            LeaveToClient(*flags);
}

void Object::MarkDeleted(bool isForItself)
{
    if (!Authorship::CountsAsSent())
        Mark(State(BitOf(ModifiedID) * FirstFlag), isForItself);
}

void Object::MarkChanged(const Field& flags)
{
    const Author author = Authorship::Present();
    const std::uint32_t marks = BitOf(ChangedID) | (author == Author::Host ? BitOf(ModifiedID) : 0);
    const std::uint32_t former = FlagsAt(flags);
    SetFlags(flags, marks, true);
    m_state |= marks * FirstFlag;
    if (author == Author::Client && former & BitOf(ModifiedID))
        LeaveToClient(flags);
}

// A lock stays the host's, whatever value it holds, and so does a list, which a client only adds to.
void Object::LeaveToClient(const Field& flags)
{
    const std::uint32_t former = FlagsAt(flags);
    const SchemaFacts& facts = Schema::Of(flags.key.Id());
    if (!(former & BitOf(ModifiedID)) || former & BitOf(LockedID) || facts.shared || facts.flaggedAs)
        return;
    SetFlags(flags, BitOf(ModifiedID), false);
    bool isModified = false;
    Fields().ForEach(
        [&](const Field& field) { isModified |= field.flags != Field::NoFlags && FlagsAt(field) & BitOf(ModifiedID); });
    Mark(State(BitOf(ModifiedID) * FirstFlag), isModified);
}

int Object::GetFlag(const DBUID* flag, int index, bool& value) const
{
    if (!IsFlag(flag))
        return 0;
    if (IsWhole(index)) {
        value = m_state & BitOf(flag->id) * FirstFlag;
        return 1;
    }
    const Field* const field = Fields().FindFlags(Schema::FlaggedAs(std::uint16_t(index)));
    value = field && FlagsAt(*field) & BitOf(flag->id);
    return 1;
}

void Object::SetFlag(const DBUID* flag, int index, bool value)
{
    if (!IsFlag(flag))
        return;
    if (IsWhole(index))
        return Mark(State(BitOf(flag->id) * FirstFlag), value);
    const int id = std::uint16_t(index);
    if (const Field* flags = value ? FlagsOf(id) : Fields().FindFlags(Schema::FlaggedAs(id)))
        SetFlags(*flags, BitOf(flag->id), value);
}

} // namespace qor_ns::SDBAIF
