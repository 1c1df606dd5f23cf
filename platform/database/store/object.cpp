#include "platform/database/store/object.h"

#include "platform/database/store/design.h"
#include "platform/database/store/relation.h"
#include "platform/database/store/text.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

namespace {

// A flag's bit, among the four of a property as well as in the object's state.
std::uint32_t BitOf(const DBUID& flag)
{
    return 1u << (flag.id - DBUID_Locked.id);
}
bool IsFlag(const DBUID* flag)
{
    return flag && flag->id >= DBUID_Locked.id && flag->id <= DBUID_Modified.id;
}
const std::uint32_t ChangedAndModified = BitOf(DBUID_Changed) | BitOf(DBUID_Modified);

bool IsWhole(int index)
{
    return std::int16_t(index) == WholeObject;
}

} // namespace

Population& Object::Type() const
{
    return *ObjectHome::Of(*this).population;
}

Design& Object::In() const
{
    return Type().In();
}

FieldSpot Object::Search(FieldKey key) const
{
    const Field* const field = Fields().Find(key);
    const FieldSpot spot{m_layout, field ? field->offset : std::uint16_t(0), field ? field->kind : Kind::None,
                         field != nullptr};
    // The number of an own layout may soon be another one's.
    if (!key.Index() && !Fields().IsOwn())
        Schema::Of(key.Id()).lastSpot[int(key.InRole())].store(spot, std::memory_order_relaxed);
    return spot;
}

const Field* Object::Add(FieldKey key, Kind kind)
{
    Design& design = In();
    const std::size_t oldSize = Fields().BodySize();
    const Layout::Number extended = Layout::With(m_layout, key, kind, design.GetBlocks());
    if (!extended)
        return nullptr;
    m_layout = extended;

    const std::size_t size = Fields().BodySize();
    const std::size_t room = Is(Moved) ? Blocks::Room(oldSize) : ObjectHome::Of(*this).objectSize - sizeof(Object);
    if (size > room) {
        const Space::Number block = design.GetBlocks().Take(size);
        std::memcpy(Space::At<char>(block), Body(), oldSize);
        auto* const moved = reinterpret_cast<Space::Number*>(this + 1);
        if (Is(Moved))
            design.GetBlocks().Give(*moved, oldSize);
        *moved = block;
        Mark(Moved, true);
    }
    std::memset(Body() + oldSize, 0, size - oldSize);
    return Fields().Find(key);
}

void Object::ReleaseFields()
{
    Blocks& blocks = In().GetBlocks();
    Fields().ForEach([&](const Field& field) {
        if (field.kind == Kind::Text)
            reinterpret_cast<StoredText*>(Body() + field.offset)->Set(blocks, {});
        else if (field.kind == Kind::Shape)
            Bytes::Store(blocks, reinterpret_cast<StoredShape*>(Body() + field.offset)->bytes, {});
    });
    if (Is(Moved))
        blocks.Give(*reinterpret_cast<Space::Number*>(this + 1), Fields().BodySize());
    Layout::Release(m_layout, blocks);
}

const DBUID* Object::GetTypeID() const
{
    return Schema::Of(Type().Type()).record;
}

iDatabase* Object::GetDatabase() const
{
    return &In();
}

bool Object::GetUID(std::int64_t& uid) const
{
    const char* const value = Find<char>(UIDKey);
    if (value)
        std::memcpy(&uid, value, sizeof uid);
    return value;
}

bool Object::SetUID(std::int64_t uid)
{
    if (std::int64_t old; GetUID(old) && old == uid)
        return true;
    Index<ByUID>& uids = Type().UIDs();
    uids.Remove(*this);
    char* const value = FindOrAdd<char>(UIDKey, Kind::Int64);
    if (!value)
        return false;
    std::memcpy(value, &uid, sizeof uid);
    uids.Insert(*this);
    return true;
}

std::string_view Object::Name() const
{
    const StoredText* const name = Find<StoredText>(ByName::FieldOf(Type().Type()));
    return name ? name->Get() : std::string_view();
}

void Object::GetName(SYS_String& name) const
{
    if (Schema::Of(Type().Type()).nameProperty)
        name.assign(Name());
    else
        name = FormattedString("%s_%u_%u", GetTypeID()->key, Number(), ObjectHome::Of(*this).epoch);
}

void Object::Delete()
{
    In().Delete(*this);
}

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
    if (added)
        field = Add(key, kind);
    return field && field->kind == kind ? field : nullptr;
}

template <class Stored> int Object::Write(const DBUID* property, int index, Kind kind, Stored value)
{
    bool added;
    const Field* const field = FieldFor(property, index, kind, added);
    if (!field)
        return -1;
    char* const place = Body() + field->offset;
    if (!added && !std::memcmp(place, &value, sizeof value))
        return 0;
    std::memcpy(place, &value, sizeof value);
    return Written(property->id, *field);
}

int Object::Written(int id, const Field& field)
{
    if (!Schema::Of(id).notStored) {
        SetFlags(field, ChangedAndModified, true);
        m_state |= ChangedAndModified * FirstFlag;
    }
    if (In().IsWatched())
        In().TellOfChange(*this);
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
    bool added;
    const Field* const field = FieldFor(property, index, Kind::Text, added);
    if (!field)
        return -1;
    StoredText& text = *reinterpret_cast<StoredText*>(Body() + field->offset);
    if (text.Get() == value)
        return added ? Written(property->id, *field) : 0;

    Design& design = In();
    const bool isName = index == 0 && Schema::Of(Type().Type()).nameProperty == property->id;
    if (isName) {
        design.GetChildNames().LeaveAll(*this);
        Type().Names().Remove(*this);
    }
    text.Set(design.GetBlocks(), value);
    if (isName) {
        Type().Names().Insert(*this);
        design.GetChildNames().EnterAll(*this);
    }
    return Written(property->id, *field);
}

// Two properties' flags share a byte.
void Object::SetFlags(const Field& field, std::uint32_t flags, bool value)
{
    char& byte = Body()[field.flags / 2];
    const std::uint32_t bits = flags << (field.flags % 2 * 4);
    byte = char(value ? std::uint8_t(byte) | bits : std::uint8_t(byte) & ~bits);
}

const Field* Object::FlagsOf(int id)
{
    const FieldKey key(Schema::FlaggedAs(id), Role::Flags);
    const Field* const field = Fields().Find(key);
    return field ? field : Add(key, Kind::None);
}

void Object::MarkChanged(int id)
{
    if (const Field* flags = FlagsOf(id))
        SetFlags(*flags, ChangedAndModified, true);
    m_state |= ChangedAndModified * FirstFlag;
    if (In().IsWatched())
        In().TellOfChange(*this);
}

int Object::GetFlag(const DBUID* flag, int index, bool& value) const
{
    if (!IsFlag(flag))
        return 0;
    if (IsWhole(index)) {
        value = m_state & BitOf(*flag) * FirstFlag;
        return 1;
    }
    const Field* const field = Fields().Find({Schema::FlaggedAs(std::uint16_t(index)), Role::Flags});
    value = field && std::uint8_t(Body()[field->flags / 2]) & BitOf(*flag) << (field->flags % 2 * 4);
    return 1;
}

void Object::SetFlag(const DBUID* flag, int index, bool value)
{
    bool old;
    if (!GetFlag(flag, index, old) || old == value)
        return;
    if (IsWhole(index))
        Mark(State(BitOf(*flag) * FirstFlag), value);
    else if (const Field* flags = FlagsOf(std::uint16_t(index)))
        SetFlags(*flags, BitOf(*flag), value);
}

int Object::Include(const DBUID* id, iDBObject* child, std::int64_t position)
{
    Relation relation(id);
    Object* const object = From(child);
    return relation.IsKnown() && object && &object->In() == &In() ? relation.Include(*this, *object, position) : -1;
}

int Object::Exclude(const DBUID* id, iDBObject* child, std::int64_t position)
{
    Relation relation(id);
    if (!relation.IsKnown())
        return -1;
    Object* const object = child ? From(child) : relation.ChildAt(*this, position);
    return object ? relation.Exclude(*this, *object) : 0;
}

int Object::IsIncluded(const DBUID* id, const iDBObject* child) const
{
    const Relation relation(id);
    const Object* const object = From(child);
    return object && relation.Reaches(*this) && relation.LinkTo(*object, this);
}

iDBObject* Object::GetParent(const DBUID* id) const
{
    return Relation(id).ParentOf(*this);
}

std::int64_t Object::GetCount(const DBUID* id) const
{
    return Relation(id).Count(*this);
}

iDBObject* Object::GetChild(const DBUID* id, std::int64_t position) const
{
    return Relation(id).ChildAt(*const_cast<Object*>(this), position);
}

iDBObject* Object::GetByName(const DBUID* id, const char* name) const
{
    return name ? Relation(id).ChildByName(*const_cast<Object*>(this), name) : nullptr;
}

iDBObject* Object::GetNextPeer(const DBUID* id, const iDBObject* parent) const
{
    const Relation relation(id);
    if (relation.IsType())
        return id->id == Type().Type() ? Type().Next(*this) : nullptr;
    return relation.Next(*this, From(parent));
}

iDBObject* Object::GetPrevPeer(const DBUID* id, const iDBObject* parent) const
{
    const Relation relation(id);
    if (relation.IsType())
        return id->id == Type().Type() ? Type().Previous(*this) : nullptr;
    return relation.Previous(*this, From(parent));
}

bool Object::IsBefore(const DBUID* id, const iDBObject* peer, const iDBObject* parent) const
{
    const Object* const other = From(peer);
    if (!other)
        return false;
    const Relation relation(id);
    if (relation.IsType())
        return CreatedBefore()(Number(), other->Number());
    const ParentLink* const link = relation.LinkTo(*this, From(parent));
    const ParentLink* const otherLink = relation.LinkTo(*other, From(parent));
    return link && otherLink && link->place < otherLink->place;
}

void Object::GetEventMask(const DBUID* const* ids, SCL::iEventMask& mask) const
{
    while (ids && *ids)
        mask.AddId((*ids++)->id);
}

void Object::Notify(const SCL::iEventMask& mask, int event)
{
    In().Send(*this, &mask, event);
}

} // namespace qor_ns::SDBAIF
