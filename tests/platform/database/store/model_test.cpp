/*
 * Drives a database with random operations and keeps the expected state beside it in plain
 * standard containers. Step picks an operation, applies it to the database and to the matching
 * Thing, and checks the returned value at once. Compare then reads the whole database back: order,
 * names, numbers, values, flags and children. Deletions are checked through the events the model
 * listens to, since the database may delete further objects along with the one asked for. The
 * rules for that, for moving children and for marking them as modified are written out in Forget,
 * Relate and TakeOut, which must change together with the database.
 */
#include "tests/platform/database/follower.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <random>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

// A small schema with every kind of relation.
DBUID part{"Model.Part"}, partName{"Model.Part\nName"}, partValue{"Model.Part\nValue"};
// A pin has a name and a value just as a part does, while a link has neither, so Thing::Name gives
// null for it.
DBUID pin{"Model.Pin"}, pinName{"Model.Pin\nName"}, pinValue{"Model.Pin\nValue"};
DBUID link{"Model.Link"};

DBUID partPin{"Model.Part\nModel.Pin"}, partPart{"Model.Part\nModel.Part"}, partEnd{"Model.Part\nEnd"};
DBUID partShared{"Model.Part\nShared"}, partOwned{"Model.Part\nOwned"};
// These two are joined: a pin has one parent in both together, be it a part or another pin.
DBUID partNote{"Model.Part\nNote"}, pinNote{"Model.Pin\nNote"};
DBUID partLink{"Model.Part\nLink"}, pinLink{"Model.Pin\nLink"};

// The types are kept beside the facts, so that Relate can tell which pairs of objects fit and
// CompareChildren which parents should have no children.
struct Kind {
    const DBUID* id;
    const DBUID* parent;
    const DBUID* child;
    RelationFacts facts;
};

const std::vector<Kind>& Relations()
{
    // Built at the first call and holding only addresses of the ids, so it stays right when each
    // new Model assigns the ids again.
    static const std::vector<Kind> relations{
        {&partPin, &part, &pin, {.parentType = &part}},
        {&partPart, &part, &part, {.parentType = &part}},
        {&partShared, &part, &pin, {.parentType = &part, .shared = true}},
        {&partOwned, &part, &pin, {.parentType = &part, .owned = true}},
        {&partEnd, &part, &pin, {.parentType = &part, .shared = true, .positioned = true}},
        {&partNote, &part, &pin, {.parentType = &part}},
        {&pinNote, &pin, &pin, {.parentType = &pin, .joinedWith = &partNote}},
        {&partLink, &part, &link, {.parentType = &part, .firstEnd = &partLink}},
        {&pinLink, &pin, &link, {.parentType = &pin, .firstEnd = &partLink}},
    };
    return relations;
}

// An object that the database should hold, in the plainest form.
struct Thing {
    const DBUID* type;
    iDBObject* object;
    // Present on some objects only; see Create.
    std::unique_ptr<Follower> follower; // of its children in one relation
    SYSDB::External::cHandle handle;
    std::optional<std::int64_t> uid;
    std::string name;
    std::map<std::pair<const DBUID*, int>, int> values;     // by property and index
    // The map is sorted by place, which gives the order the database should keep. Places may have
    // gaps.
    std::map<const DBUID*, std::map<int, Thing*>> children; // by place
    std::set<const DBUID*> modified;                        // null for the whole object

    const DBUID* Name() const { return type == &part ? &partName : type == &pin ? &pinName : nullptr; }
    // A change under an id marks the whole object too.
    void Mark(const DBUID* id) { modified.insert({id, nullptr}); }
};

class Model : SCL::tListener<SCL::iListener> {
public:
    explicit Model(std::size_t size) : m_size(size), m_database(CreateDatabase())
    {
        for (DBUID& extra : m_extras) {
            const std::string key = "Model.Part\nExtra" + std::to_string(&extra - m_extras);
            // The characters of the key last only until the end of this round, so the key is
            // replaced by a literal once the id is assigned.
            extra.key = key.c_str();
            m_database->AssignID(&extra);
            extra.key = "extra";
        }
        for (DBUID* id : {&part, &partName, &partValue, &pin, &pinName, &pinValue, &link, &partPin, &partPart, &partEnd,
                          &partShared, &partOwned, &partNote, &pinNote, &partLink, &pinLink})
            m_database->AssignID(id);
        // All ids are assigned before this, as the facts of a relation refer to types and to other
        // relations.
        for (const Kind& relation : Relations())
            m_database->DeclareRelation(relation.id, relation.facts);
        for (const DBUID* type : {&part, &pin, &link}) {
            m_database->EventsOf(type)->AddListener(this);
            m_followers.push_back(std::make_unique<Follower>(m_database.get(), *type));
        }
    }

    void Step(std::mt19937& random)
    {
        const auto pick = [&](int count) { return int(random() % unsigned(count)); };
        // Creation takes about 12 steps in 100, and all steps while there are fewer than five
        // objects. Pins come twice as often as parts or links.
        if (m_things.size() < 5 || pick(100) < 12) {
            Create(std::array{&part, &pin, &pin, &link}[pick(4)]);
            return;
        }
        Thing& thing = *m_things[pick(int(m_things.size()))];
        switch (pick(8)) {
        case 0:
            // About 11 steps in 100 get here (88 / 8). Above m_size all of them delete, and
            // followers go along, so the count hovers around that size; below it one in four does.
            if (m_things.size() > m_size || pick(4) == 0)
                Delete(thing);
            return;
        case 1:
            // B comes up three times in six, so that many objects share a name and the lookup has
            // to choose the first.
            Rename(thing, std::array{"", "A", "B", "B", "B", "a longer name than fits into any short string"}[pick(6)]);
            return;
        case 2:
            // Values run from 0 to 3 only, so writing what is already there happens often and has
            // to count as no change.
            if (pick(2))
                SetValue(thing, thing.type == &part ? partValue : pinValue, pick(3), pick(4));
            else
                SetValue(thing, m_extras[pick(int(std::size(m_extras)))], 0, pick(4));
            return;
        case 3:
            // Gives -2 to 27. Objects may share a number, and setting it succeeds all the same.
            thing.uid = pick(30) - 2;
            EXPECT_TRUE(thing.object->SetUID(*thing.uid));
            std::erase(m_uids, &thing);
            m_uids.push_back(&thing);
            return;
        case 4:
            thing.modified.clear();
            // Ids leaves out the extra properties, so their flags are neither cleared nor
            // compared.
            for (const DBUID* id : Ids())
                thing.object->SetFlag(&DBUID_Modified, id->id, false);
            thing.object->SetFlag(&DBUID_Modified, WholeObject, false);
            return;
        default:
            // The position runs from -1, which means no particular place, to 3. One call in four
            // excludes.
            Relate(thing, *m_things[pick(int(m_things.size()))], Relations()[pick(int(Relations().size()))],
                   pick(5) - 1, pick(4) == 0);
        }
    }

    void Compare()
    {
        CompareTypes();
        for (const auto& follower : m_followers)
            EXPECT_TRUE(follower->IsRight());
        // Handles of deleted objects must stay invalid, even after many new objects have been
        // created.
        for (const auto& handle : m_goneHandles)
            EXPECT_FALSE(handle.IsValid());
        for (const auto& thing : m_things) {
            EXPECT_EQ(thing->object, thing->handle.GetHandle());
            EXPECT_TRUE(!thing->follower || thing->follower->IsRight());
            SYS_String name;
            thing->object->GetName(name);
            if (thing->Name()) {
                EXPECT_EQ(thing->name, name);
            }
            for (const auto& [place, expected] : thing->values) {
                // -7 is never written, so a value that GetProp leaves alone shows up.
                int value = -7;
                EXPECT_TRUE(thing->object->GetProp(place.first, value, place.second));
                EXPECT_EQ(expected, value);
            }
            for (const DBUID* id : Ids()) {
                bool modified = true;
                EXPECT_EQ(1, thing->object->GetFlag(&DBUID_Modified, id->id, modified));
                EXPECT_EQ(thing->modified.contains(FlaggedAs(id)), modified) << thing->type->key << ": " << id->key;
            }
            bool modified = true;
            thing->object->GetFlag(&DBUID_Modified, WholeObject, modified);
            EXPECT_EQ(thing->modified.contains(nullptr), modified);
            for (const Kind& relation : Relations())
                CompareChildren(*thing, relation);
        }
    }

private:
    static std::vector<const DBUID*> Ids()
    {
        std::vector<const DBUID*> ids{&partName, &partValue, &pinName, &pinValue};
        for (const Kind& relation : Relations())
            ids.push_back(relation.id);
        return ids;
    }
    // Joined relations and the two ends of a link share their flags.
    static const DBUID* FlaggedAs(const DBUID* id)
    {
        // Flags are shared more widely than children: the ends of a link keep separate children,
        // so StoredAs maps only pinNote.
        return id == &pinNote ? &partNote : id == &pinLink ? &partLink : id;
    }
    static const DBUID* StoredAs(const DBUID* id) { return id == &pinNote ? &partNote : id; }
    static bool IsShared(const DBUID* id) { return id == &partShared || id == &partEnd; }

    // Searches all objects, as a Thing doesn't know its parents. The result is a separate vector,
    // so callers can take the child out while they go through it.
    std::vector<Thing*> ParentsOf(const Thing& child, const DBUID* relation)
    {
        std::vector<Thing*> parents;
        for (const auto& thing : m_things)
            for (const auto& [place, other] : thing->children[relation])
                if (other == &child)
                    parents.push_back(thing.get());
        return parents;
    }

    void OnEvent(int event, void* object, void*) override
    {
        EXPECT_EQ(ObjectDeleted, event);
        // No object may be told twice within one deletion. Delete empties the set beforehand, so
        // an address used again later does no harm.
        EXPECT_TRUE(m_told.insert(object).second);
    }

    void Create(const DBUID* type)
    {
        Thing& thing = *m_things.emplace_back(new Thing);
        thing.type = type;
        thing.object = m_database->Create(type);
        ASSERT_TRUE(thing.object);
        thing.handle.SetHandle(thing.object);
        // One creation in four gets a follower, in a relation that depends on the count: with 40
        // objects it is 40 % 9 = 4, partEnd. If the object can't be a parent there, the follower
        // should stay empty.
        if (m_things.size() % 4 == 0)
            thing.follower =
                std::make_unique<Follower>(thing.object, *Relations()[m_things.size() % Relations().size()].id);
    }

    void Rename(Thing& thing, const char* name)
    {
        if (!thing.Name())
            return;
        // The first write of a name counts as a change even if it is empty, since until then the
        // property had no value.
        const bool isNew = !m_named.contains(&thing);
        const int changed = thing.object->SetProp(thing.Name(), name);
        EXPECT_EQ(isNew || thing.name != name ? 1 : 0, changed);
        m_named.insert(&thing);
        thing.name = name;
        if (changed)
            thing.Mark(thing.Name());
    }

    void SetValue(Thing& thing, const DBUID& id, int index, int value)
    {
        // emplace leaves an existing value alone, so exchange can compare the old one with the
        // new. A first write always changes, even if it writes 0.
        const auto [stored, isNew] = thing.values.emplace(std::pair(&id, index), value);
        const bool changes = isNew || std::exchange(stored->second, value) != value;
        EXPECT_EQ(changes, thing.object->SetProp(&id, value, index));
        if (changes)
            thing.Mark(&id);
    }

    // The other children keep their places, so a gap remains. With modifies false nothing is
    // marked, as deletions don't count as modifications of what is left.
    void TakeOut(Thing& parent, const DBUID* relation, int place, bool modifies = true)
    {
        Thing* const child = parent.children[relation][place];
        parent.children[relation].erase(place);
        if (!modifies)
            return;
        child->Mark(FlaggedAs(relation));
        // A link marks its end as well, under partLink for both ends.
        if (child->type == &link)
            parent.Mark(&partLink);
    }

    static int PlaceOf(Thing& parent, const DBUID* relation, const Thing& child)
    {
        for (const auto& [place, other] : parent.children[relation])
            if (other == &child)
                return place;
        return -1;
    }

    bool IsAncestor(const Thing& above, Thing& below, const DBUID* relation)
    {
        // An object counts as its own ancestor, so including it in itself is refused too. The
        // recursion ends because Relate never lets a circle arise.
        if (&above == &below)
            return true;
        const auto parents = ParentsOf(below, relation);
        return std::any_of(parents.begin(), parents.end(),
                           [&](Thing* parent) { return IsAncestor(above, *parent, relation); });
    }

    void Relate(Thing& parent, Thing& child, const Kind& kind, int position, bool exclude)
    {
        // Children of the joined relations are kept under partNote, so a pin moves between a part
        // and a pin like between two parts.
        const DBUID* const relation = StoredAs(kind.id);
        const bool anyParent = kind.id == &partNote; // the first of the joined relations
        if ((!anyParent && parent.type != kind.parent) || child.type != kind.child)
            return;
        const int present = PlaceOf(parent, relation, child);
        if (exclude) {
            EXPECT_EQ(present >= 0, parent.object->Exclude(kind.id, child.object));
            if (present >= 0)
                TakeOut(parent, relation, present);
            return;
        }
        if (!kind.facts.positioned)
            position = -1;
        // 1 stands for a change, 0 for nothing to do and -1 for a refused circle. If A holds B in
        // partPart, including A in B gives -1.
        int expected = 1;
        if (IsAncestor(child, parent, relation))
            expected = -1;
        else if (present >= 0 && (position < 0 || position == present))
            expected = 0;
        EXPECT_EQ(expected, parent.object->Include(kind.id, child.object, position)) << kind.id->key;
        if (expected < 1)
            return;
        // Either the child moves within this parent, or it leaves its former parent, unless the
        // relation is shared and allows several.
        if (present >= 0)
            TakeOut(parent, relation, present);
        else if (!IsShared(relation))
            for (Thing* old : ParentsOf(child, relation))
                TakeOut(*old, relation, PlaceOf(*old, relation, child));
        auto& places = parent.children[relation];
        // Whoever holds the wanted place is pushed out and not moved on. If X is at 2 and Y at 0,
        // including X at 0 leaves 2 empty and Y without this parent.
        if (position >= 0 && places.contains(position))
            TakeOut(parent, relation, position);
        // Without a position the child goes behind the last one: places 0 and 3 lead to 4.
        places[position >= 0 ? position : places.empty() ? 0 : places.rbegin()->first + 1] = &child;
        child.Mark(FlaggedAs(relation));
        if (child.type == &link)
            parent.Mark(&partLink);
    }

    void Delete(Thing& thing)
    {
        iDBObject* const object = thing.object;
        m_told.clear();
        object->Delete();
        EXPECT_GT(0, object->SetProp(&partValue, 1)) << "a deleted object takes no values";
        Forget(thing);
        // Forget takes out each object it expects to be gone. What remains was deleted by the
        // database but not by the model.
        EXPECT_TRUE(m_told.empty()) << "of which nothing was forgotten";
    }

    static Thing* FollowerOf(Thing& thing)
    {
        for (const DBUID* relation : {&partOwned, &partLink, &pinLink})
            for (const auto& [place, child] : thing.children[relation])
                if (relation != &partOwned || !child->uid)
                    return child;
        return nullptr;
    }

    void Forget(Thing& thing, bool isFollower = false)
    {
        // Asks again after each one, since a pin that goes takes its own links along, and the list
        // of children changes meanwhile.
        while (Thing* follower = FollowerOf(thing)) // which may take others along
            Forget(*follower, true);
        for (const Kind& kind : Relations()) {
            if (StoredAs(kind.id) != kind.id)
                continue;
            while (!thing.children[kind.id].empty())
                TakeOut(thing, kind.id, thing.children[kind.id].begin()->first, false);
            // Parents are marked only when the object itself was deleted, not when it followed
            // another. So a deleted link marks both ends, but the far end stays unmarked when the
            // near end is deleted.
            for (Thing* parent : ParentsOf(thing, kind.id))
                TakeOut(*parent, kind.id, PlaceOf(*parent, kind.id, thing), !isFollower);
        }
        EXPECT_EQ(1u, m_told.erase(thing.object));
        m_goneHandles.push_back(thing.handle);
        m_named.erase(&thing);
        std::erase(m_uids, &thing);
        // Destroys the thing, so this has to come last; nothing may use the reference afterwards.
        std::erase_if(m_things, [&](const auto& other) { return other.get() == &thing; });
    }

    void CompareTypes()
    {
        for (const DBUID* type : {&part, &pin, &link}) {
            iDBObject* object = nullptr;
            iDBObject* previous = nullptr;
            std::map<std::string, iDBObject*> firstOfName;
            int count = 0;
            for (const auto& thing : m_things) {
                if (thing->type != type)
                    continue;
                // Steps through the peers in parallel with m_things, which keeps the order of
                // creation.
                object = object ? object->GetNextPeer(type) : m_database->GetChild(type, 0);
                ASSERT_EQ(thing->object, object) << "objects come in the order of their creation";
                EXPECT_EQ(previous, object->GetPrevPeer(type));
                previous = object;
                ++count;
                // emplace keeps the first entry, so among equal names the oldest object is
                // expected. C is never given and must not be found.
                firstOfName.emplace(thing->name, object);
            }
            EXPECT_EQ(nullptr, object ? object->GetNextPeer(type) : m_database->GetChild(type, 0));
            EXPECT_EQ(count, m_database->GetCount(type));
            for (const char* name : {"A", "B", "C", "a longer name than fits into any short string"})
                EXPECT_EQ(firstOfName.contains(name) ? firstOfName[name] : nullptr, m_database->GetByName(type, name));
            for (int uid = -2; uid < 30; ++uid) {
                // Only the presence of a holder is compared, as several may share the number. 28
                // and 29 are never set and must find nothing.
                const auto holder = std::find_if(m_uids.begin(), m_uids.end(), [&](const Thing* thing) {
                    return thing->type == type && thing->uid == uid;
                });
                EXPECT_EQ(holder == m_uids.end(), !m_database->GetByUID(type, uid)) << uid;
            }
        }
    }

    void CompareChildren(Thing& parent, const Kind& kind)
    {
        // For a parent of the wrong type the relation has to read as empty, except for partNote,
        // which also reaches the children of pins.
        const bool reaches = kind.id == &partNote || parent.type == kind.parent;
        const std::map<int, Thing*> none;
        const std::map<int, Thing*>& children = reaches ? parent.children[StoredAs(kind.id)] : none;
        EXPECT_EQ(std::int64_t(children.size()), parent.object->GetCount(kind.id)) << kind.id->key;

        std::map<std::string, iDBObject*> firstOfName;
        iDBObject* previous = nullptr;
        int index = 0;
        for (const auto& [place, child] : children) {
            // A positioned relation is read by place, with gaps, the others by a running index.
            EXPECT_EQ(child->object, parent.object->GetChild(kind.id, kind.facts.positioned ? place : index++));
            EXPECT_TRUE(!previous || previous->IsBefore(kind.id, child->object, parent.object));
            EXPECT_EQ(1, parent.object->IsIncluded(kind.id, child->object));
            // Neighbours follow each other across gaps: with places 0 and 3, the child at 3 comes
            // right after the one at 0.
            EXPECT_EQ(previous, child->object->GetPrevPeer(kind.id, parent.object));
            if (previous) {
                EXPECT_EQ(child->object, previous->GetNextPeer(kind.id, parent.object));
            }
            // In a shared relation a child may have several parents, so there is no single one to
            // compare.
            if (!kind.facts.shared) {
                EXPECT_EQ(parent.object, child->object->GetParent(kind.id));
            }
            previous = child->object;
            firstOfName.emplace(child->name, child->object);
        }
        if (previous) {
            EXPECT_EQ(nullptr, previous->GetNextPeer(kind.id, parent.object));
        }
        for (const char* name : {"A", "B", "C"})
            EXPECT_EQ(firstOfName.contains(name) ? firstOfName[name] : nullptr,
                      parent.object->GetByName(kind.id, name));
    }

    const std::size_t m_size;
    DBUID m_extras[40]; // of which every object has others
    SCL::cSharedPtr<iDatabase> m_database;
    std::vector<std::unique_ptr<Follower>> m_followers;
    // Grows with each deletion and is never emptied, so Compare checks old handles again and
    // again.
    std::vector<SYSDB::External::cHandle> m_goneHandles;
    std::set<void*> m_told;                       // whose deletion was told
    std::vector<std::unique_ptr<Thing>> m_things; // in the order of creation
    std::set<const Thing*> m_named;
    std::vector<Thing*> m_uids;
};

} // namespace

TEST(Store, HoldsWhatAPlainModelHolds)
{
    for (unsigned seed = 1; seed <= 40 && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        // The flag shifts the range of seeds without overlap: 0 gives 1 to 40, 1 gives 41 to 80.
        std::mt19937 random(seed + 40 * GTEST_FLAG_GET(random_seed));
        const bool isLarge = seed % 4 == 0;
        Model model(isLarge ? 150 : 40);
        for (int step = 0; step < 3000 && !testing::Test::HasFailure(); ++step) {
            model.Step(random);
            // Compare goes through all objects and relations, so it runs 15 times for a large
            // model and 120 times for a small one.
            if (step % (isLarge ? 200 : 25) == 0)
                model.Compare();
        }
    }
}
