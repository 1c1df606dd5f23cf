#include "platform/database/store/object.h"

#include "platform/database/author.h"
#include "platform/database/store/design.h"
#include "platform/database/store/text.h"

namespace qor_ns::SDBAIF {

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

inline void Object::MakeRoom(std::size_t size)
{
    if (Is(Moved) || size > ObjectHome::Of(*this).objectSize - sizeof(Object))
        MoveBody(size);
}

const Field* Object::Add(FieldKey key, Kind kind)
{
    const std::size_t oldSize = Fields().BodySize();
    // The room comes first, or a failure would leave a field without any. An own layout changes at once.
    const bool isOwn = Fields().IsOwn();
    if (isOwn)
        MakeRoom(Fields().MostWith(kind));
    const Layout::Number extended = Layout::With(m_layout, key, kind, In().GetBlocks());
    const Field* const field = extended ? Layout::At(extended).Find(key) : nullptr;
    if (!field || field->kind != kind)
        return nullptr; // the object that the layout was made for has a value of another kind
    const std::size_t size = Layout::At(extended).BodySize();
    if (!isOwn)
        MakeRoom(size);
    m_layout = extended;
    std::memset(Body() + oldSize, 0, size - oldSize);
    return field;
}

// The layout still tells the old size.
void Object::MoveBody(std::size_t size)
{
    Blocks& blocks = In().GetBlocks();
    auto* const moved = reinterpret_cast<Space::Number*>(this + 1);
    if (Is(Moved)) {
        *moved = blocks.Resize(*moved, Fields().BodySize(), size);
        return;
    }
    const Space::Number block = blocks.Allocate(size);
    std::memcpy(Space::At<char>(block), Body(), Fields().BodySize());
    *moved = block;
    Mark(Moved, true);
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
        blocks.Free(*reinterpret_cast<Space::Number*>(this + 1), Fields().BodySize());
    Layout::Release(m_layout, blocks);
}

const DBUID* Object::GetTypeID() const
{
    return Schema::Of(Type()).record;
}

iDatabase* Object::GetDatabase() const
{
    return &In();
}

bool Object::GetUID(std::int64_t& uid) const
{
    const std::size_t offset = Fields().UIDOffset();
    if (!offset)
        return false;
    std::memcpy(&uid, Body() + offset, sizeof uid);
    return true;
}

bool Object::SetUID(std::int64_t uid)
{
    if (std::int64_t old; GetUID(old) && old == uid)
        return true;
    Index<ByUID>& uids = GetPopulation().UIDs();
    uids.MakeRoom();
    uids.Remove(*this);
    char* const value = FindOrAdd<char>(UIDKey, Kind::Int64);
    if (!value)
        return false;
    std::memcpy(value, &uid, sizeof uid);
    uids.Insert(*this);
    if (!Schema::Of(Type()).nameProperty && In().IsWatched()) // it has another name now
        In().TellOfValue(*this, DBUID_UID.id);
    return true;
}

std::string_view Object::Name() const
{
    const std::size_t offset = Fields().NameOffset();
    return offset ? reinterpret_cast<const StoredText*>(Body() + offset)->Get() : std::string_view();
}

std::string_view Object::ClientName() const
{
    const auto* const stored = Find<StoredText>({ClientNameID().id, Role::Value});
    const std::string_view name = stored ? stored->Get() : std::string_view();
    return name == NoName ? std::string_view() : name;
}

// Files hold the names that are made here, so another process has to make the same for the same design.
void Object::GetName(SYS_String& name) const
{
    if (Schema::Of(Type()).nameProperty) {
        name.assign(Name());
        return;
    }
    Population& population = GetPopulation();
    std::int64_t uid;
    const bool isToldByUID = GetUID(uid) && population.UIDs().Find(uid) == this;
    name = FormattedString(isToldByUID ? "%s_%ld" : "%s_(%ld)", GetTypeID()->key,
                           long(isToldByUID ? uid : population.CreationNumberOf(*this)));
}

std::int64_t Object::GetFreeNumber(const SYS_String& name) const
{
    return GetPopulation().Numbers().LowestFree(GetPopulation().Names(), name, *this);
}

std::int64_t Object::GetCreationNumber() const
{
    return GetPopulation().CreationNumberOf(*this);
}

void Object::Delete()
{
    In().DeleteWithFollowers(*this);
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

bool Object::HasListeners() const
{
    return GetPopulation().Events().HasListeners();
}

} // namespace qor_ns::SDBAIF
