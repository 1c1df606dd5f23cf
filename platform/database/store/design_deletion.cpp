#include "platform/core/attempts.h"
#include "platform/database/author.h"
#include "platform/database/store/design.h"
#include "platform/database/store/relation.h"

namespace qor_ns::SDBAIF {

// Objects that listeners create meanwhile stay.
void Design::Clear()
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    std::vector<std::pair<const Population*, Population::Birth>> present;
    ForEachPopulation(
        [&](const Population& population) { present.emplace_back(&population, population.LatestBirth()); });

    SCL::cAttempts attempts;
    for (const auto& [population, latest] : present) {
        const auto wasPresent = [latest = latest](const Object* object) {
            return object && Population::BirthOf(*object) <= latest;
        };
        Object* object = population->First();
        while (wasPresent(object)) {
            if (!object->Is(Object::Leaving))
                attempts.Try([&] { DeleteWithFollowers(*object); });
            // An object stays if its own deletion has led to this call, or if the memory didn't suffice.
            const bool stays = wasPresent(Object::From(object));
            object = stays ? population->Next(*object) : population->First();
        }
    }
    ForEachPopulation([](Population& population) { population.NumberAnew(); });
    attempts.Finish();
}

namespace {

// Visits the children that go with their parent: links, and owned objects that were not sent for themselves.
template <class Visit> void ForEachFollower(const Object& parent, Visit visit)
{
    parent.ForEachField(Kind::Children, [&](const Field& field) {
        const SchemaFacts& facts = Schema::Of(field.key.Id(), parent.Type());
        const bool isLink = facts.flaggedAs;
        if (!isLink && !facts.owned)
            return;
        iDBObject* child = parent.GetChild(facts.record, 0);
        for (; child; child = child->GetNextPeer(facts.record, &parent))
            if (isLink || !IsNumberedByClient(*child))
                visit(*static_cast<Object*>(child));
    });
}

} // namespace

// Listeners hear of each object that goes while it is still whole, unless a larger operation is under way. They may
// change anything meanwhile, but an object that is leaving takes part in no new relation, and is deleted only here. If
// a listener throws, the others are told nevertheless, and all the objects go; but all stay while those who keep
// account of the design lack the memory for that. A host that deletes an object has not modified those that stay,
// unless the object was the link between them.
void Design::DeleteWithFollowers(Object& object)
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    SCL::cAttempts attempts;
    std::vector<Object*> leaving;
    const auto leave = [&](Object& next) {
        if (next.Is(Object::Leaving))
            return;
        leaving.push_back(&next);
        next.Mark(Object::Leaving, true);
        next.MarkDeleted(leaving.size() == 1);
    };
    try {
        leave(object);
        for (std::size_t i = 0; i < leaving.size(); ++i) {
            leaving[i]->GetPopulation().Deletions().Notify(ObjectDeleted, leaving[i]);
            attempts.Try([&] { Send(*leaving[i], nullptr, ObjectDeleted); });
            ForEachFollower(*leaving[i], leave);
        }
    } catch (...) {
        for (Object* each : leaving)
            each->Mark(Object::Leaving, false);
        throw;
    }
    attempts.Try([&] {
        AsOne([&] {
            for (; !leaving.empty(); leaving.pop_back()) {
                const Authorship author(leaving.size() == 1 ? Authorship::Present() : Author::Nobody);
                attempts.Try([&] { Remove(*leaving.back()); });
            }
        });
    });
    attempts.Finish();
}

namespace {

// The first relation in which the object still has somebody in the role, or none.
const DBUID* NextTie(const Object& object, Role role)
{
    const DBUID* tie = nullptr;
    object.Fields().ForEach([&](const Field& field) {
        if (tie || field.key.InRole() != role)
            return;
        const DBUID* const record = Schema::Of(field.key.Id()).record;
        const Relation relation(record);
        if (role == Role::Children ? relation.LastChild(object) != nullptr : !relation.LinksOf(object).empty())
            tie = record;
    });
    return tie;
}

} // namespace

// Only telling the listeners needs memory. Where that fails, the object goes nevertheless.
void Design::Remove(Object& object)
{
    SCL::cAttempts attempts;
    object.RemoveAttachments();
    while (const DBUID* tie = NextTie(object, Role::Children)) {
        const Authorship nobody(Author::Nobody);
        Relation relation(tie);
        while (Object* last = relation.LastChild(object))
            attempts.Try([&] { relation.Exclude(object, *last); });
    }
    while (const DBUID* tie = NextTie(object, Role::Parent)) {
        Relation relation(tie);
        while (!relation.LinksOf(object).empty())
            attempts.Try([&] { relation.Exclude(*Object::At(relation.LinksOf(object).back().parent), object); });
    }

    Population& population = object.GetPopulation();
    population.Names().Remove(object);
    population.Numbers().Release(object);
    population.NamesForClients().Leave(object);
    GetListDecisions().Forget(object);
    population.UIDs().Remove(object);
    object.LeaveLayer();
    object.ReleaseFields();
    population.Remove(object);
    attempts.Try([&] { Tell(population.Type(), SCL::iContainer::ElementRemoved, &object); });
    attempts.Finish();
}

} // namespace qor_ns::SDBAIF
