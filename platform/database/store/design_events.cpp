#include "platform/core/attempts.h"
#include "platform/database/author.h"
#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

SCL::iEvent* Design::EventsOf(const DBUID* type)
{
    return Schema::Of(type).isType ? &PopulationOf(type->id).Events() : nullptr;
}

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
        for (const auto& population : m_populations)
            if (population)
                m_untold.push_back({&population->Events(), AnythingChanged, nullptr, nullptr, nullptr});
    });
}

SCL::iEvent* Design::ChangesOf(const DBUID* id)
{
    if (!id || !Schema::Knows(id->id))
        return nullptr;
    const std::size_t storedAs = std::size_t(Schema::Of(id->id).storedAs);
    if (m_changes.size() <= storedAs)
        m_changes.resize(storedAs + 1);
    auto& changes = m_changes[storedAs];
    if (!changes)
        changes = std::make_unique<Source>();
    return changes.get();
}

void Design::Send(Object& object, const SCL::iEventMask* mask, int event)
{
    if (!m_notifying && event != ObjectDeleted)
        return;
    News news{&object.GetPopulation().Events(), event, &object, const_cast<SCL::iEventMask*>(mask), nullptr};
    if (!m_operations || event == ObjectDeleted)
        return CallListeners(news);
    if (mask) {
        news.mask = std::make_shared<SCL::cEventMask>();
        mask->AddTo(*news.mask);
        news.context = news.mask.get();
    }
    m_untold.push_back(news);
}

void Design::Tell(int id, SCL::iContainer::EEvent event, iDBObject* object, iDBObject* parent)
{
    if (!object || !IsWatched(id))
        return;
    m_changes[id]->UpdateViews(event, object, parent);
    m_untold.push_back({m_changes[id].get(), event, object, parent, nullptr});
}

void Design::TellOfChange(Object* object)
{
    if (!object)
        return;
    Tell(object->Type(), SCL::iContainer::ElementChanged, object);
    object->Fields().ForEach([&](const Field& field) {
        if (field.key.InRole() == Role::Parent)
            Tell(field.key.Id(), SCL::iContainer::ElementChanged, object);
    });
}

void Design::TellOfValue(Object& object)
{
    TellOfChange(&object);
    const int type = object.Type();
    if (!Schema::Of(type).tellsChildren)
        return;
    object.ForEachField(Kind::Children, [&](const Field& field) {
        const SchemaFacts& facts = Schema::Of(field.key.Id(), type);
        iDBObject* child = facts.telling ? object.GetChild(facts.record, 0) : nullptr;
        for (; child; child = child->GetNextPeer(facts.record, &object))
            TellOfChange(static_cast<Object*>(child));
    });
}

void Design::TellListeners()
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    SCL::cAttempts attempts;
    for (const News& news : std::exchange(m_untold, {}))
        attempts.Try([&] { CallListeners(news); });
    attempts.Finish();
}

// From here alone the host's listeners are called. They may change anything, and drop the last reference to the design.
void Design::CallListeners(const News& news)
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    const Authorship listeners(Author::Host);
    // Of an object that has gone since there is no other news than that.
    news.source->Tell(news.object, news.context, [&] {
        const bool isGone = news.object && !(news.object->Generation() & Object::Alive);
        return isGone && news.event != SCL::iContainer::ElementRemoved ? 0 : news.event;
    });
}

} // namespace qor_ns::SDBAIF
