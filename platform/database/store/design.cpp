/*
 * Holds one population for each type id and leads creation and searches to it. Create and
 * GetNextUID make a missing population; lookups go through Of, and answer null or 0 where there is
 * none. The design counts its references and deletes itself with the last one. It then silences
 * the listeners first and lets the attachments go while the objects still exist.
 */
#include "platform/database/store/design.h"

#include "platform/database/author.h"
#include "platform/database/store/read_ahead.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

SCL::cSharedPtr<iDatabase> CreateDatabase()
{
    return SCL::cSharedPtr<iDatabase>(new Design);
}

// Attachments and whoever disconnects may still look at the objects, and at each other.
Design::~Design()
{
    ForEachPopulation([](Population& population) {
        population.Deletions().DropListeners();
        population.Events().DropListeners();
    });
    for (const auto& followers : m_followers)
        if (followers)
            for (auto& [holder, source] : followers->sources)
                source.DropListeners();
    // Each attachment leaves the map before it is destroyed, so one that looks for others
    // meanwhile finds a map in order, without itself.
    while (!m_attachments.empty())
        m_attachments.extract(m_attachments.begin());
}

unsigned Design::Release(const void*)
{
    // The result is kept in a local, because the members are gone after the deletion.
    const unsigned left = --m_references;
    if (left == 0) {
        m_references = 1; // a reference that is taken and given back during the deletion must not start it again
        delete this;
    }
    return left;
}

Population* Design::Of(int type) const
{
    // An id that isn't numbered yet is -1, and fails the first test before the cast could make it
    // a huge index.
    return type > 0 && std::size_t(type) < m_populations.size() ? m_populations[type].get() : nullptr;
}

Population& Design::PopulationOf(int type)
{
    // Nothing checks the id here: the callers have made sure that it belongs to a type.
    if (m_populations.size() <= std::size_t(type))
        m_populations.resize(type + 1);
    auto& population = m_populations[type];
    if (!population)
        population = std::make_unique<Population>(*this, type);
    return *population;
}

bool Design::AssignID(DBUID* id, bool /*reserved*/)
{
    return id && Schema::Number(*id, true);
}

bool Design::FindID(DBUID* id) const
{
    return id && Schema::Number(*id, false);
}

iDBObject* Design::Create(const DBUID* type)
{
    if (!Schema::Of(type).isType)
        return nullptr;
    Object* const object = PopulationOf(type->id).Create();
    // The mark is set before the followers are told, so that they meet the object with it.
    object->Mark(Object::MadeByHost, !Authorship::CountsAsSent());
    if (IsWatched(type->id))
        AsOne([&] { Tell(type->id, SCL::iContainer::ElementAdded, object); });
    return object;
}

void Design::NoteOtherChildType(int relation, int type)
{
    if (m_childTypes.size() <= std::size_t(relation))
        m_childTypes.resize(relation + 1);
    int& noted = m_childTypes[relation];
    // A first type 5 is noted as 5, a later 7 turns it into Mixed, and Mixed stays whatever
    // follows.
    noted = noted ? Mixed : type;
}

iDBObject* Design::GetByUID(const DBUID* type, std::int64_t uid) const
{
    Population* const population = Of(type);
    return population ? ReadAhead::Around(population->UIDs().Find(uid)) : nullptr;
}

bool Design::GetNextUID(const DBUID* type, std::int64_t& uid)
{
    if (!Schema::Of(type).isType)
        return false;
    // This makes a population even if the type has no objects yet, and GetTypesCount counts it
    // from then on.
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

void Design::DeclareTransient(const DBUID* property)
{
    if (property && Schema::Knows(property->id))
        Schema::DeclareTransient(property->id);
}

void Design::DeclareNote(const DBUID* property)
{
    if (property && Schema::Knows(property->id))
        Schema::DeclareNote(property->id);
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
    return population ? population->At(position) : nullptr;
}

iDBObject* Design::GetByName(const DBUID* type, const char* name) const
{
    Population* const population = Of(type);
    return population && name && *name ? ReadAhead::Around(population->Names().Find(name)) : nullptr;
}

iDBObject* Design::GetByKnownName(const DBUID* type, const char* name) const
{
    Population* const population = Authorship::CountsAsSent() ? Of(type) : nullptr;
    // With nothing renamed, the own names are enough. IsEmpty is also false after the list of
    // renamed objects was lost, so that Find gets to rebuild it.
    if (!population || !name || !*name || population->NamesForClients().IsEmpty())
        return GetByName(type, name);
    return population->NamesForClients().Find(name);
}

} // namespace qor_ns::SDBAIF
