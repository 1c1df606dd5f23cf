#include "platform/database/store/design.h"

#include "platform/database/store/relation.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

SCL::cSharedPtr<iDatabase> CreateDatabase()
{
    return SCL::cSharedPtr<iDatabase>(new Design);
}

Design::~Design() = default;

Population* Design::Of(int type) const
{
    return type > 0 && std::size_t(type) < m_populations.size() ? m_populations[type].get() : nullptr;
}

Population& Design::PopulationOf(int type)
{
    if (m_populations.size() <= std::size_t(type))
        m_populations.resize(type + 1);
    auto& population = m_populations[type];
    if (!population)
        population = std::make_unique<Population>(*this, type);
    return *population;
}

bool Design::AssignID(DBUID* id, bool /*reserved*/)
{
    if (id)
        id->id = Schema::Number(id->key, true);
    return id && id->id >= 0;
}

bool Design::FindID(DBUID* id) const
{
    if (id)
        id->id = Schema::Number(id->key, false);
    return id && id->id >= 0;
}

iDBObject* Design::Create(const DBUID* type)
{
    if (!type || !Schema::Knows(type->id))
        return nullptr;
    Object* const object = PopulationOf(type->id).Create();
    Tell(type->id, iWatcher::EChange::Added, *object);
    return object;
}

void Design::Clear()
{
    for (const auto& population : m_populations) {
        Object* object = population ? population->First() : nullptr;
        while (object) {
            const bool leaving = object->Is(Object::Leaving); // its deletion has led to this call
            if (!leaving)
                Delete(*object);
            object = leaving ? population->Next(*object) : population->First();
        }
    }
}

namespace {

// The children that go with their parent: links, and owned objects that were not sent for themselves.
void CollectFollowers(const Object& parent, std::vector<Object*>& followers)
{

    parent.ForEachField(Kind::Children, [&](const Field& field) {
        const SchemaFacts& facts = Schema::Of(field.key.Id());
        const bool isLink = facts.flaggedAs;
        if (!isLink && !facts.owned)
            return;
        Object* child = static_cast<Object*>(parent.GetChild(facts.record, 0));
        for (; child; child = static_cast<Object*>(child->GetNextPeer(facts.record, &parent)))
            if (std::int64_t uid; isLink || !child->GetUID(uid))
                followers.push_back(child);
    });
}

} // namespace

// Everybody hears of an object's end while it still has its children, so an object goes only after its followers, which
// may have followers in turn. A listener may meanwhile have deleted any of them.
void Design::Delete(Object& object)
{
    struct Visit {
        Object* object;
        std::uint32_t generation;
        bool announced = false;
    };
    std::vector<Visit> toDelete{{&object, object.Generation()}};
    std::vector<Object*> followers;
    while (!toDelete.empty()) {
        Visit& visit = toDelete.back();
        Object& next = *visit.object;
        const std::uint32_t generation = visit.generation;
        if (visit.announced && next.Generation() == generation) {
            toDelete.pop_back();
            Remove(next);
        } else if (next.Generation() != generation || next.Is(Object::Leaving)) {
            toDelete.pop_back();
        } else {
            visit.announced = true;
            next.Mark(Object::Leaving, true);
            Send(next, nullptr, ObjectDeleted);
            if (next.Generation() != generation)
                continue;
            followers.clear();
            CollectFollowers(next, followers);
            for (auto follower = followers.rbegin(); follower != followers.rend(); ++follower)
                toDelete.push_back({*follower, (*follower)->Generation()});
        }
    }
}

void Design::Remove(Object& object)
{
    std::vector<int> asParent, asChild;
    object.Fields().ForEach([&](const Field& field) {
        if (field.kind == Kind::Children)
            asParent.push_back(field.key.Id());
        else if (field.kind == Kind::Parent || field.kind == Kind::Parents)
            asChild.push_back(field.key.Id());
    });
    for (const int id : asParent) {
        Relation relation(Schema::Of(id).record);
        while (Object* last = relation.LastChild(object))
            relation.Exclude(object, *last);
    }
    for (const int id : asChild) {
        Relation relation(Schema::Of(id).record);
        while (Object* parent = relation.ParentOf(object))
            relation.Exclude(*parent, object);
    }

    Population& population = object.Type();
    population.Names().Remove(object);
    population.UIDs().Remove(object);
    object.LeaveLayer();
    if (object.Is(Object::HasAttachments))
        m_attachments.erase(object.Number());
    object.ReleaseFields();
    population.Remove(object);
    Tell(population.Type(), iWatcher::EChange::Removed, object);
}

void Design::NoteChildType(int relation, int type)
{
    if (m_childTypes.size() <= std::size_t(relation))
        m_childTypes.resize(relation + 1);
    int& noted = m_childTypes[relation];
    if (noted != type)
        noted = noted ? Mixed : type;
}

void Design::Send(Object& object, const SCL::iEventMask* mask, int event)
{
    if (m_notifying || event == ObjectDeleted)
        object.Type().Events().Notify(event, static_cast<iDBObject*>(&object), const_cast<SCL::iEventMask*>(mask));
}

// Watchers may come and go while others are told.
void Design::Tell(int id, iWatcher::EChange change, Object& object, Object* parent)
{
    const auto found = m_watchers.find(id);
    if (found == m_watchers.end())
        return;
    const auto stillWatches = [&](iWatcher* watcher) {
        const auto left = m_watchers.find(id);
        return left != m_watchers.end() && std::ranges::count(left->second, watcher);
    };
    const std::vector<iWatcher*> watchers = found->second;
    for (iWatcher* watcher : watchers)
        if (stillWatches(watcher))
            watcher->OnChange(change, Schema::Of(id).record, &object, parent);
}

void Design::TellOfChange(Object& object)
{
    std::vector<std::pair<int, Object*>> parents;
    for (const auto& [id, watchers] : m_watchers)
        if (iDBObject* parent = object.GetParent(Schema::Of(id).record))
            parents.emplace_back(id, static_cast<Object*>(parent));
    Tell(object.Type().Type(), iWatcher::EChange::Changed, object);
    for (const auto& [id, parent] : parents)
        Tell(id, iWatcher::EChange::Changed, object, parent);
}

iDBObject* Design::GetByUID(const DBUID* type, std::int64_t uid) const
{
    Population* const population = Of(type);
    return population ? population->UIDs().Find(UIDKey64(uid)) : nullptr;
}

bool Design::GetNextUID(const DBUID* type, std::int64_t& uid)
{
    if (!type || !Schema::Knows(type->id))
        return false;
    uid = PopulationOf(type->id).NextUID();
    return true;
}

int Design::GetTypesCount() const
{
    return int(m_populations.size() - std::count(m_populations.begin(), m_populations.end(), nullptr));
}

void Design::DeclareRelation(const DBUID* relation, const RelationFacts& facts)
{
    if (relation && Schema::Knows(relation->id))
        Schema::DeclareRelation(relation->id, facts);
}

void Design::DeclareNotStored(const DBUID* property)
{
    if (property && Schema::Knows(property->id))
        Schema::DeclareNotStored(property->id);
}

SCL::iEvent* Design::EventsOf(const DBUID* type)
{
    return type && Schema::Knows(type->id) ? &PopulationOf(type->id).Events() : nullptr;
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
    for (std::size_t type = 0; type < m_populations.size(); ++type)
        if (m_populations[type])
            m_populations[type]->Events().Notify(AnythingChanged, nullptr);
}

void Design::Watch(const DBUID* id, iWatcher* watcher)
{
    if (id && watcher && Schema::Knows(id->id))
        m_watchers[Schema::Of(id->id).storedAs].push_back(watcher);
}

void Design::Unwatch(const DBUID* id, iWatcher* watcher)
{
    const auto watchers = id && Schema::Knows(id->id) ? m_watchers.find(Schema::Of(id->id).storedAs) : m_watchers.end();
    if (watchers == m_watchers.end())
        return;
    const auto found = std::find(watchers->second.begin(), watchers->second.end(), watcher);
    if (found != watchers->second.end())
        watchers->second.erase(found);
    if (watchers->second.empty())
        m_watchers.erase(watchers);
}

iGeomStackup* Design::GetGeomStackup(const char* name, bool create)
{
    return m_stackups.Find(name, create);
}

std::int64_t Design::GetCount(const DBUID* type) const
{
    const Population* const population = Of(type);
    return population ? population->Count() : 0;
}

iDBObject* Design::GetChild(const DBUID* type, std::int64_t position) const
{
    const Population* const population = Of(type);
    Object* object = population && position >= 0 ? population->First() : nullptr;
    while (object && position--)
        object = population->Next(*object);
    return object;
}

iDBObject* Design::GetByName(const DBUID* type, const char* name) const
{
    Population* const population = Of(type);
    return population && name && *name ? population->Names().Find(TextKey(name)) : nullptr;
}

} // namespace qor_ns::SDBAIF
