#include "platform/core/attempts.h"
#include "platform/database/author.h"
#include "platform/database/store/design.h"
#include "platform/database/store/relation.h"

namespace qor_ns::SDBAIF {

// What listeners create meanwhile stays.
void Design::Clear()
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    std::vector<std::pair<const Population*, Population::Birth>> present;
    for (const auto& population : m_populations)
        if (population)
            present.emplace_back(population.get(), population->LatestBirth());

    SCL::cAttempts attempts;
    for (const auto& [population, latest] : present) {
        Object* object = population->First();
        while (object && Population::BirthOf(*object) <= latest) {
            const bool leaving = object->Is(Object::Leaving); // its deletion has led to this call
            if (!leaving)
                attempts.Try([&] { DeleteWithFollowers(*object); });
            object = leaving ? population->Next(*object) : population->First();
        }
    }
    attempts.Finish();
}

namespace {

bool WasSent(const Object& object)
{
    std::int64_t uid;
    return object.GetUID(uid) && uid < FirstOwnUID;
}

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
            if (isLink || !WasSent(*static_cast<Object*>(child)))
                visit(*static_cast<Object*>(child));
    });
}

} // namespace

// Everybody hears of all that goes while it is still whole, unless a larger operation is under way. A listener may
// change anything meanwhile, except that what is leaving takes part in no new relation, and is deleted only here. If
// one throws, all goes nevertheless: the others have been told. A host that deletes an object has modified none of
// those that stay, unless it was the link between them.
void Design::DeleteWithFollowers(Object& object)
{
    const SCL::cSharedPtr<iDatabase> kept(this);
    SCL::cAttempts attempts;
    std::vector<Object*> leaving;
    const auto leave = [&](Object& next) {
        if (next.Is(Object::Leaving))
            return;
        next.Mark(Object::Leaving, true);
        next.MarkDeleted();
        leaving.push_back(&next);
    };
    leave(object);
    for (std::size_t i = 0; i < leaving.size(); ++i) {
        attempts.Try([&] { leaving[i]->GetPopulation().Deletions().Notify(ObjectDeleted, leaving[i]); });
        attempts.Try([&] { Send(*leaving[i], nullptr, ObjectDeleted); });
        ForEachFollower(*leaving[i], leave);
    }
    attempts.Try([&] {
        AsOne([&] {
            for (; !leaving.empty(); leaving.pop_back()) {
                const Authorship author(leaving.size() == 1 ? Authorship::Present() : Author::Document);
                Remove(*leaving.back());
            }
        });
    });
    attempts.Finish();
}

void Design::Remove(Object& object)
{
    object.RemoveAttachments();
    std::vector<int> asParent, asChild;
    object.Fields().ForEach([&](const Field& field) {
        if (field.key.InRole() == Role::Children)
            asParent.push_back(field.key.Id());
        else if (field.key.InRole() == Role::Parent)
            asChild.push_back(field.key.Id());
    });
    for (const int id : asParent) {
        const Authorship library(Author::Document);
        Relation relation(Schema::Of(id).record);
        while (Object* last = relation.LastChild(object))
            relation.Exclude(object, *last);
    }
    for (const int id : asChild) {
        Relation relation(Schema::Of(id).record);
        while (!relation.LinksOf(object).empty())
            relation.Exclude(*Object::At(relation.LinksOf(object).back().parent), object);
    }

    Population& population = object.GetPopulation();
    population.Names().Remove(object);
    population.Numbers().Release(object);
    population.UIDs().Remove(object);
    object.LeaveLayer();
    object.ReleaseFields();
    population.Remove(object);
    Tell(population.Type(), SCL::iContainer::ElementRemoved, &object);
}

} // namespace qor_ns::SDBAIF
