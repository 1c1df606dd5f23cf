/*
 * Random edits are made in a design and, side by side, in a plain model of what it should hold;
 * each save is then read back and compared with that model as text. One seed fixes the edits, the
 * way each document is opened and the kind of each save, so a failing run can be repeated from its
 * seed. Documents build on one another: the last one saved in a round is opened or inherited in
 * the next. In some runs other designs write to the inherited document meanwhile, and their
 * objects are expected to show as well. The last test plays one fixed sequence of saves instead.
 */
#include "core/storage/decision_documents.h"
#include "tests/core/storage/design_model.h"
#include "tests/folder.h"

#include <list>
#include <random>

using namespace design_model;

namespace {

// Some are what the item of a second bearer is called.
const char* const Names[] = {"a", "a", "a", "b", "b", "a\n1", "a\n2", "a.b", ""};
const char* const Shapes[] = {"", "Circle closed filled 0,0,5", "Segment width=2 0,0 9,0"};

// Makes each edit in the design and in its model. Keeps to a few relations and their types, so that edits meet.
class Editor {
public:
    explicit Editor(unsigned seed) : m_random(seed)
    {
        // Seeds that follow one another start with different relations, so a run over enough of
        // them reaches each relation. Up to two more are drawn at random and may repeat it.
        m_relations.push_back(&Relations()[seed % Relations().size()]);
        for (int count = Below(3); count > 0; --count)
            m_relations.push_back(&Any(Relations()));
    }

    // The count must not be zero, as it is the divisor; so nothing may be drawn from an empty
    // range.
    int Below(std::size_t count) { return int(m_random() % count); }

    void Edit(Design& design, const std::set<iDBObject*>& keepingNames)
    {
        const Relation& relation = *Any(m_relations);
        // Of 13 equally likely deeds, 0 to 2 create, 3 to 6 tie or untie, 7 and 8 rename, 9 and 10
        // change a value or shape, and 11 and 12 delete. An entry of the dictionary is changed
        // instead of deleted.
        const int deed = Below(13);
        // With nothing in the model there is nothing to draw from below, so an object is created
        // whatever the deed.
        if (deed < 3 || design.model.things.empty())
            return Create(design, Below(2) ? relation.parent : relation.Child());
        if (deed < 7)
            return Move(design, relation);
        Thing& thing = Any(design.model.things);
        history << Label(thing.object);
        // An attribute has its name from an entry of the dictionary.
        const bool isEntry = &TypeOf(thing.object) == sdb::TypeNamed("AttributeName");
        if (deed < 9)
            return Rename(design, thing.object, isEntry || keepingNames.contains(thing.object));
        if (deed < 11 || isEntry)
            return Change(design, thing);
        history << " is deleted\n";
        // The pointer is copied first, since thing refers to an element of the very list that
        // Remove works on.
        iDBObject* const object = thing.object;
        design.model.Remove(object);
        object->Delete();
    }

    std::ostringstream history;

private:
    // The return type keeps the reference, so a caller can alter the drawn element or keep its
    // address.
    template <class Range> auto Any(Range&& range) -> decltype(range[0]) { return range[Below(std::size(range))]; }

    static std::string Label(iDBObject* object)
    {
        return TypeOf(object).name + testing::PrintToString(std::pair(NameOf(object), static_cast<void*>(object)));
    }

    void Create(Design& design, const TypeFacts& type)
    {
        AnyHandle object(type, nullptr);
        object.Create(&design.database);
        // UIDs from 1 to 7 are few enough to be often taken already. Then, as with 0, the object
        // keeps the one it has.
        if (const int uid = Below(8); uid && type.hasUID && !design.database.GetObject()->GetByUID(type.id, uid))
            object.GetHandle()->SetUID(uid);
        // The object must be in the model before Rename, which refreshes the names of the things
        // listed there.
        history << "new " << Label(object.GetHandle()) << " with UID "
                << design.model.things.emplace_back(object.GetHandle()).uid;
        Rename(design, object.GetHandle(), false);
    }

    // The names are taken from the design: pins qualify and refuse them, attributes share them.
    void Rename(Design& design, iDBObject* object, bool keepsName)
    {
        // The empty name stands last in the list, so drawing from one fewer leaves it out for an
        // object that must keep a name.
        const char* const name = Names[Below(std::size(Names) - keepsName)];
        HandleOf(object).SetValue(*TypeOf(object).Property("Name"), SYS_String(name));
        history << " is named " << testing::PrintToString(NameOf(object)) << '\n';
        // Naming an attribute may bring a new entry into the dictionary; the model takes in those
        // it does not know yet.
        for (iDBObject* entry : design.All(*sdb::TypeNamed("AttributeName")))
            if (!design.model.Find(entry))
                design.model.things.emplace_back(entry);
        // One renaming can alter what other objects are called, so the names are all read back
        // rather than only this one.
        for (Thing& thing : design.model.things)
            thing.name = NameOf(thing.object);
    }

    void Change(Design& design, Thing& thing)
    {
        const TypeFacts& type = TypeOf(thing.object);
        if (sdb::iGeomLayer* const layer = design.database.GetGeomLayer(0); type.hasShape && Below(2) && layer) {
            const SCL::cStorageTree tree;
            // The drawn shape is noted in the model by the same expression that hands it to the
            // loader.
            tree.GetRoot()->SetStringAttribute("shape", thing.shape = Any(Shapes));
            cLoader::LoadGeometry(tree.GetRoot(), HandleOf(thing.object), layer);
        } else if (const sdb::PropertyFacts* property = EditedProperty(type)) {
            const bool isText = property->kind == sdb::Kind::Text;
            // A value that is not text is switched: "1" becomes 0, and anything else, also an
            // empty value, becomes 1.
            const sdb::Value value = isText ? sdb::Value(SYS_String(Any(Names))) : int(thing.value != "1");
            HandleOf(thing.object).SetValue(*property, value);
            thing.value = TextOf(value);
        }
        history << " has " << testing::PrintToString(std::tuple(thing.value, thing.shape)) << '\n';
    }

    // Ties two objects, or unties them if they are.
    void Move(Design& design, const Relation& relation)
    {
        const std::vector<iDBObject*> parents = design.All(relation.parent), children = design.All(relation.Child());
        if (parents.empty() || children.empty())
            return;
        const ChildFacts& facts = relation.facts;
        // Only an indexed relation has positions, here 0 or 1; -1 stands for none. The braces make
        // the draws run from left to right, which keeps a seed repeatable.
        Tie tie{&relation, Any(parents), Any(children), facts.form == ChildFacts::Form::Indexed ? Below(2) : -1};
        history << Label(tie.child) << " in " << facts.name << ' ' << tie.position << " of " << Label(tie.parent);
        std::vector<Tie>& ties = design.model.ties;
        const auto same = std::ranges::find_if(ties, [&](const Tie& old) {
            return old.relation == &relation && old.parent == tie.parent && old.child == tie.child &&
                   old.position == tie.position;
        });
        history << (same == ties.end() ? " comes\n" : " goes\n");

        // A tie that has a link object is undone by deleting that object, and one without by
        // excluding the child from its parent.
        if (iDBObject* link = same == ties.end() ? nullptr : same->link) {
            design.model.Remove(link);
            link->Delete();
        } else if (same != ties.end()) {
            ties.erase(same);
            tie.parent->Exclude(facts.id, tie.child);
        } else if (facts.link) {
            tie.link = sdb::Link({*facts.id, *facts.farEnd, *facts.link->id}, *tie.parent, *tie.child);
            ties.push_back(tie);
            // A named link is also a thing of its own, so later edits can rename, change or delete
            // it.
            if (facts.link->isNamed)
                design.model.things.emplace_back(tie.link);
        } else if (tie.parent->Include(facts.id, tie.child, tie.position) > 0) { // a circle is refused
            // What the new tie pushes out must leave the model before the tie is added, or the tie
            // would match itself and go too.
            std::erase_if(ties, [&](const Tie& old) { return Displaces(tie, old); });
            ties.push_back(tie);
        }
    }

    // Tells whether a new tie ends an old one. Two relations compete only if they are the same or
    // are joined with the same thing. A child that is not shared leaves its former parent; a
    // shared one gives up only its tie to the same parent, as when it moves from position 0 to 1.
    // Another child is pushed out only from the same position of the same parent.
    static bool Displaces(const Tie& tie, const Tie& old)
    {
        const ChildFacts &facts = tie.relation->facts, &oldFacts = old.relation->facts;
        if (&facts != &oldFacts && !(facts.joinedWith && facts.joinedWith == oldFacts.joinedWith))
            return false;
        if (tie.child == old.child)
            return !facts.isShared || tie.parent == old.parent;
        return tie.parent == old.parent && tie.position >= 0 && tie.position == old.position;
    }

    std::mt19937 m_random;
    std::vector<const Relation*> m_relations;
};

// What another program adds to the inherited document while a design is open.
struct Additions {
    // The things below point to objects in these designs, so the designs must live as long. A list
    // does not move its elements when it grows.
    std::list<Design> designs;
    std::vector<Thing> things;

    void Make(const std::string& base, int kind)
    {
        SCL::cStorageTree tree;
        ASSERT_TRUE(tree.Load(base)) << tree.GetError();
        if (sdb::HasOnlyDecisions(*tree.GetRoot()))
            return;
        Design& design = designs.emplace_back();
        design.Load(tree);
        // The number grows with each addition and the editor draws no such name, so the search
        // below finds only what was made here.
        const std::string name = "other" + std::to_string(designs.size());
        const Relation& relation = Relations()[kind % Relations().size()];
        for (const TypeFacts* type : {&relation.parent, &relation.Child()}) {
            AnyHandle made(*type, nullptr);
            made.Create(&design.database);
            made.SetValue(*type->Property("Name"), SYS_String(name));
        }
        // Searching by name, rather than keeping the two handles, can also find an object that
        // came about through the naming, such as a dictionary entry.
        for (const auto& [type, property] : Sorts)
            for (iDBObject* object : design.All(*sdb::TypeNamed(type)))
                if (NameOf(object) == name)
                    things.emplace_back(object);
        design.database.Save(tree.GetRoot(), kind % 2 && tree.GetRoot()->HasContent());
        ASSERT_TRUE(tree.Save(base)) << tree.GetError();
    }
};

Model With(Model model, const std::vector<Thing>& others)
{
    model.things.insert(model.things.end(), others.begin(), others.end());
    return model;
}

void ExpectToComeBack(Design& design, const std::vector<Thing>& others, const std::string& path)
{
    SCL::cStorageTree tree;
    ASSERT_TRUE(tree.Load(path)) << tree.GetError();
    Design loaded;
    // Both designs must be told the same before either is put into text, or the two texts would
    // not be comparable.
    loaded.goesByKeys = design.goesByKeys = sdb::HasOnlyDecisions(*tree.GetRoot());
    const std::string expected = design.Text(With(design.AsSaved(), others));
    // The second load goes into a design that is already full, so anything left over from the
    // first would show.
    for (const char* time : {"first", "second"}) {
        loaded.Load(tree);
        ASSERT_EQ(expected, loaded.Text(loaded.model)) << "at the " << time << " load";
    }
}

// Each round opens the last document, and edits and saves the design a few times.
void PlayRounds(Editor& editor, bool isAlone)
{
    const Folder folder;
    std::string last = folder / "empty.xml";
    std::map<std::string, std::string> bases; // what each document inherits from
    ASSERT_TRUE(SCL::cStorageTree().Save(last));

    Additions additions;
    for (int round = 0; round < 5; ++round) {
        const std::string source = last;
        const bool isOwn = editor.Below(3) == 0;
        // A document loaded as itself keeps the base it was saved over, while an inherited one
        // becomes the base. The first document has no entry in the map and so yields an empty
        // base.
        const std::string base = isOwn ? bases[source] : source;
        SCL::cStorageTree opened;
        ASSERT_TRUE(isOwn ? opened.Load(source) : opened.Inherit(source));
        if (isOwn && round == 0) // or else the first changes would be decisions
            opened.GetRoot()->SetStringAttribute("content", "a whole design");
        editor.history << (isOwn ? "-- loaded " : "-- inherited ") << source << '\n';
        Design design;
        design.Load(opened);
        // Only what is added while this design is open counts as coming from others.
        additions.things.clear();
        // Without a name, these would come back as a document that is inherited has them.
        std::set<iDBObject*> keepingNames;
        const bool staysOnBase = editor.Below(2);
        for (const Thing& thing : design.model.things)
            if (!staysOnBase || HandleOf(thing.object).IsInherited())
                keepingNames.insert(thing.object);

        for (int saves = 1 + editor.Below(3); saves > 0; --saves) {
            // The first round makes up to 59 edits to fill the design, odd rounds up to 5 and
            // later even ones up to 19. None at all is possible too.
            for (int edits = editor.Below(round == 0 ? 60 : round % 2 ? 6 : 20); edits > 0; --edits)
                editor.Edit(design, keepingNames);

            // The count runs down, so the last save of round 2 is 2-1.xml, and round 3 opens that
            // one.
            last = folder / (std::to_string(round) + '-' + std::to_string(saves) + ".xml");
            const bool isCopy = editor.Below(6) == 0, isNewTree = isCopy || editor.Below(2);
            bool modifiedOnly = !isCopy && editor.Below(5);
            // A copy inherits from nothing. If 1-1.xml was loaded as itself and lies over 0-1.xml,
            // a new tree may inherit from 1-1.xml instead, unless this round stays on its base.
            bases[last] = isCopy ? "" : isNewTree && !staysOnBase && base == bases[source] ? source : base;
            if (!isAlone && !base.empty() && editor.Below(2)) {
                // A fatal assertion leaves only the function it stands in, so the wrapper is
                // needed to stop this one as well. The addition comes before the save, so that a
                // new tree inherits it.
                ASSERT_NO_FATAL_FAILURE(additions.Make(base, editor.Below(100)));
                editor.history << "-- another program adds to " << base << '\n';
            }
            // Decisions know two objects as one if two programs have given them one key.
            modifiedOnly &= isAlone || !bases[last].empty();
            SCL::cStorageTree other;
            SCL::cStorageTree& target = isNewTree ? other : opened;
            ASSERT_TRUE(!isNewTree || bases[last].empty() || other.Inherit(bases[last]));
            design.database.Save(target.GetRoot(), modifiedOnly);
            ASSERT_TRUE(target.Save(last)) << target.GetError();
            // Items that the saved document inherits join the set, so that later edits of this
            // round do not empty their names.
            for (const Thing& thing : design.model.things)
                if (const auto* item = sdb::ItemIn(*target.GetRoot(), TypeOf(thing.object), design.Item(thing.object));
                    item && item->IsInherited())
                    keepingNames.insert(thing.object);
            editor.history << "-- saved " << (modifiedOnly ? "what was modified" : "all") << " in "
                           << (isNewTree ? "a new" : "the same") << " tree over " << bases[last] << '\n';
            // A whole design has nothing else, unless it was written over what there was before.
            const bool showsOthers = !bases[last].empty() && (modifiedOnly || !isNewTree);
            const auto others = showsOthers ? additions.things : std::vector<Thing>();
            ASSERT_NO_FATAL_FAILURE(ExpectToComeBack(design, others, last));
            if (saves == 1) {
                // The text must be taken before Load replaces the design. A new tree has read the
                // base with the additions in it, but the tree opened at the start of the round was
                // read before them.
                const std::string before = design.Text(isNewTree ? With(design.model, others) : design.model);
                design.Load(target);
                ASSERT_EQ(before, design.Text(design.model)) << "after loading what was just saved";
            }
        }
    }
}

} // namespace

// --gtest_random_seed chooses other edits.
static void PlayRounds(std::vector<unsigned> seeds, unsigned more, bool isAlone)
{
    for (unsigned i = 0; i < more; ++i)
        seeds.push_back(more * unsigned(GTEST_FLAG_GET(random_seed)) + i);
    for (const unsigned seed : seeds) {
        Editor editor(seed);
        PlayRounds(editor, isAlone);
        // A fatal failure in a round only returns to here. Stopping at the first failing seed
        // keeps its history the last thing printed.
        ASSERT_FALSE(testing::Test::HasFailure()) << "seed " << seed << '\n' << editor.history.str();
    }
}

TEST(StorageRounds, BringBackWhatTheEditsLeft)
{
    PlayRounds({442, 3814, 8140, 13677, 18704}, 56, true); // these meet what few others do
}

TEST(StorageRounds, ShowWhatOthersHaveAddedMeanwhile)
{
    // Here documents without a base are saved whole, and the others may gain objects between
    // opening and saving.
    PlayRounds({}, 28, false);
}

TEST(StorageRounds, ACopySavedInBetweenLeavesNothingOldInTheTree)
{
    Design design;
    const auto make = [&](const char* name) {
        iDBObject* const made = design.database.Create(&SDB_Database::DBUID_RuleParam);
        made->SetProp(&SDB_Database::DBUID_RuleParam_Name, name);
        return made;
    };
    iDBObject *const renamed = make("old"), *const replaced = make("same");
    // The object created later under the same name gets no value, so this one would give away a
    // remnant of the deleted object.
    replaced->SetProp(&SDB_Database::DBUID_RuleParam_Value, "stale");
    SCL::cStorageTree tree, copy;
    design.database.Save(tree.GetRoot(), true);

    renamed->SetProp(&SDB_Database::DBUID_RuleParam_Name, "new");
    replaced->Delete();
    design.model.things = {Thing(renamed), Thing(make("same"))};
    // Saving everything to another tree must not make the design forget what it has yet to write
    // to the first one, or that tree would keep "old" and "stale".
    design.database.Save(copy.GetRoot(), false);
    design.database.Save(tree.GetRoot(), true);

    Design loaded;
    loaded.Load(tree);
    EXPECT_EQ(design.Text(design.model), loaded.Text(loaded.model));
}
