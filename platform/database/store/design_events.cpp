/*
 * Brings changes of the design to those who listen. Outside an operation, Send calls an object's
 * listeners at once; within one, it gathers the event in m_news. Tell gathers changes of lists in
 * either case, but updates the views that follow them on the spot. TellListeners hands out one
 * gathered round, while its listeners may already be causing the next. Followers are kept by type
 * and holder, so a change that nobody follows costs little more than a lookup.
 */
#include "platform/core/attempts.h"
#include "platform/database/author.h"
#include "platform/database/store/design.h"
#include "platform/database/store/relation.h"

namespace qor_ns::SDBAIF {

SCL::iEvent* Design::EventsOf(const DBUID* type)
{
    return Schema::Of(type).isType ? &PopulationOf(type->id).Events() : nullptr;
}

SCL::iEvent* Design::DeletionsOf(const DBUID* type)
{
    return Schema::Of(type).isType ? &PopulationOf(type->id).Deletions() : nullptr;
}

// Answers the former setting, so that a caller can restore it. Send heeds the switch, but Tell
// doesn't: changes of lists are gathered even while it is off.
bool Design::EnableNotifications(bool enable, bool notifyAll)
{
    const bool before = std::exchange(m_notifying, enable);
    if (notifyAll)
        NotifyAll();
    return before;
}

void Design::NotifyAll()
{
    AsOne([&] {
        // These items name a type but no object, and bypass Send, so the switch doesn't hold them
        // back.
        m_hasNews = true;
        ForEachPopulation(
            [&](const Population& population) { m_news.Add(population.Type(), 0, AnythingChanged, nullptr); });
    });
}

SCL::iEvent* Design::ChangesOf(const DBUID* type)
{
    return Schema::Of(type).isType ? &FollowersOf(type->id, nullptr) : nullptr;
}

// Makes what is missing. Whoever gets a source must add a listener before the next call for this
// type, which may drop sources without one.
Design::Source& Design::FollowersOf(int id, const Object* parent)
{
    if (m_followers.size() <= std::size_t(id))
        m_followers.resize(id + 1);
    auto& followers = m_followers[id];
    if (!followers)
        followers = std::make_unique<Followers>();
    auto& sources = followers->sources;
    if (sources.size() >= followers->limit) {
        std::erase_if(sources, [](const auto& source) { return !source.second.HasListeners(); });
        // The limit follows what is left, so that sweeps stay rare: 10 sources still in use set it
        // to 36.
        followers->limit = 2 * sources.size() + 16;
    }
    return sources[HolderOf(parent)];
}

Design::Source* Design::FindFollowers(int id, std::uint64_t holder) const
{
    // Must come first, as m_followers may be shorter than the id or hold null there.
    if (!IsWatched(id))
        return nullptr;
    const auto found = m_followers[id]->sources.find(holder);
    return found != m_followers[id]->sources.end() && found->second.HasListeners() ? &found->second : nullptr;
}

void Design::Send(Object& object, const SCL::iEventMask* mask, int event)
{
    Source& events = object.GetPopulation().Events();
    if (!events.HasListeners() || (!m_notifying && event != ObjectDeleted))
        return;
    if (!m_operations)
        return CallListeners(events, event, &object, mask);
    m_hasNews = true;
    // The number is kept rather than the pointer, since the object may be gone when the news is
    // told.
    m_news.Add(object.Type(), object.Number(), event, mask);
}

void Design::Tell(int id, SCL::iContainer::EEvent event, iDBObject* object, const Object* parent)
{
    const std::uint64_t holder = HolderOf(parent);
    Source* const followers = object ? FindFollowers(id, holder) : nullptr;
    if (!followers)
        return;
    followers->UpdateViews(event, object);
    m_hasNews = true;
    // If the operation ended here for want of memory, the views would miss the rest of its changes.
    try {
        m_news.AddOfList(id, holder, Space::NumberOf(object), event);
    } catch (const std::bad_alloc&) {
        // TellListeners reports the gap as std::bad_alloc.
        m_isNewsLost = true;
    }
}

void Design::TellOfChange(Object* object)
{
    if (!object)
        return;
    Tell(object->Type(), SCL::iContainer::ElementChanged, object);
    object->Fields().ForEach([&](const Field& field) {
        if (field.key.InRole() == Role::Parent && IsWatched(field.key.Id()))
            for (const ParentLink& link : Relation(Schema::Of(field.key.Id()).record).LinksOf(*object))
                Tell(field.key.Id(), SCL::iContainer::ElementChanged, object, Object::At(link.parent));
    });
}

void Design::TellOfValue(Object& object, int property)
{
    const SchemaFacts& type = Schema::Of(object.Type());
    AsOne([&] {
        TellOfChange(&object);
        if (!type.tellsChildren)
            return;
        object.ForEachField(Kind::Children, [&](const Field& field) {
            const SchemaFacts& facts = Schema::Of(field.key.Id(), object.Type());
            // A telling relation concerns its children whatever the property, a naming one only if
            // the parent's name property changed. Grandchildren aren't reached, since TellOfChange
            // doesn't descend.
            const bool isConcerned = facts.telling || (facts.naming && property == type.nameProperty);
            iDBObject* child = isConcerned ? object.GetChild(facts.record, 0) : nullptr;
            for (; child; child = child->GetNextPeer(facts.record, &object))
                TellOfChange(static_cast<Object*>(child));
        });
    });
}

void Design::TellListeners()
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    m_hasNews = false;
    // Taken out before anyone is called, because listeners may cause further news, which must not
    // alter the list being walked.
    const News news = std::exchange(m_news, {});
    SCL::cAttempts attempts;
    if (std::exchange(m_isNewsLost, false))
        attempts.Try([] { throw std::bad_alloc(); });
    ++m_tellings;
    for (const News::Item& item : news.Items()) {
        iDBObject* const object = item.object ? Space::At<iDBObject>(item.object) : nullptr;
        // Looked up for each item anew, as an earlier listener may have ended the following.
        Source* const source = item.isOfList ? FindFollowers(item.id, item.holder) : &Of(item.id)->Events();
        if (source && item.event)
            attempts.Try([&] { CallListeners(*source, item.event, object, news.Mask(item)); });
    }
    --m_tellings;
    m_newsRound += !HasNews();
    attempts.Finish();
}

// From here alone the host's listeners are called. They may change anything, and drop the last reference to the design.
void Design::CallListeners(Source& source, int event, iDBObject* object, const SCL::iEventMask* mask)
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    const Authorship listeners(Author::Host);
    // If the object has gone since, its listeners hear only of that.
    source.Tell(object, const_cast<SCL::iEventMask*>(mask), [&] {
        const bool isGone = object && !(object->Generation() & Object::Alive);
        return isGone && event != SCL::iContainer::ElementRemoved && event != ObjectDeleted ? 0 : event;
    });
}

} // namespace qor_ns::SDBAIF
