#include "platform/database/author.h"
#include "platform/database/store/design.h"
#include "platform/database/store/relation.h"

namespace qor_ns::SDBAIF {

int Object::Include(const DBUID* id, iDBObject* child, std::int64_t position)
{
    Relation relation(id);
    Object* const object = From(child);
    int answer = -1;
    if (relation.IsKnown() && object && &object->In() == &In())
        In().AsOne([&] {
            answer = relation.Include(*this, *object, position);
            if (answer >= 0 && relation.IsShared())
                In().GetListDecisions().OnPutIn(*object, id->id, *this);
        });
    return answer;
}

int Object::Exclude(const DBUID* id, iDBObject* child, std::int64_t position)
{
    Relation relation(id);
    if (!relation.IsKnown())
        return -1;
    Object* const object = child ? From(child) : relation.ChildAt(*this, position);
    int answer = 0;
    if (object)
        In().AsOne([&] {
            answer = relation.Exclude(*this, *object);
            if (answer > 0 && relation.IsShared() && !Authorship::CountsAsSent())
                In().GetListDecisions().Enter(*object, id->id, *this);
        });
    return answer;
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

iDBObject* Object::GetParentAt(const DBUID* id, std::int64_t number) const
{
    const Relation relation(id);
    const std::span<const ParentLink> links = relation.LinksOf(*this);
    Object* const parent = std::size_t(number) < links.size() ? At(links[number].parent) : nullptr;
    return parent && relation.Reaches(*parent) ? parent : nullptr;
}

std::int64_t Object::GetCount(const DBUID* id) const
{
    return Relation(id).Count(*this);
}

iDBObject* Object::GetChild(const DBUID* id, std::int64_t position) const
{
    return Relation(id).ChildAt(*const_cast<Object*>(this), position);
}

iDBObject* Object::GetMember(const DBUID* id, std::int64_t number) const
{
    return Relation(id).Member(*const_cast<Object*>(this), number);
}

iDBObject* Object::GetByName(const DBUID* id, const char* name) const
{
    return name ? Relation(id).ChildByName(*const_cast<Object*>(this), name) : nullptr;
}

iDBObject* Object::GetByKnownName(const DBUID* id, const char* name) const
{
    const Relation relation(id);
    Population* const children = Authorship::CountsAsSent() ? In().Of(In().ChildType(relation.StoredAs())) : nullptr;
    if (!children || !name || children->NamesForClients().IsEmpty())
        return GetByName(id, name);
    return children->NamesForClients().FindChild(relation, *const_cast<Object*>(this), name);
}

iDBObject* Object::GetNextPeer(const DBUID* id, const iDBObject* parent) const
{
    const Relation relation(id);
    if (relation.IsType())
        return id->id == Type() ? GetPopulation().Next(*this) : nullptr;
    return relation.Next(*this, From(parent));
}

iDBObject* Object::GetPrevPeer(const DBUID* id, const iDBObject* parent) const
{
    const Relation relation(id);
    if (relation.IsType())
        return id->id == Type() ? GetPopulation().Previous(*this) : nullptr;
    return relation.Previous(*this, From(parent));
}

SCL::iEvent* Object::ChangesOf(const DBUID* id)
{
    const Relation relation(id);
    return relation.IsKnown() ? &In().FollowersOf(relation.StoredAs(), this) : nullptr;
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
    const ParentLink* const otherLink = link ? relation.LinkTo(*other, At(link->parent)) : nullptr;
    return otherLink && link->place < otherLink->place;
}

} // namespace qor_ns::SDBAIF
