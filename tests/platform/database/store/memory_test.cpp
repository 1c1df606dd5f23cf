/*
 * Edits a design at random while allocations fail, and expects lookups, relations, shapes and open
 * lists to agree after each attempt. Step draws an edit and hands it to Try, which repeats it with
 * the failure at allocation 1, 2, 3 and so on and calls ExpectSound in between. Two lists stay
 * open through a round of 400 steps, so a lost notification shows as well. A round ends by
 * clearing the design under the same failures. The last test lets the attaching of a listener fail
 * instead.
 */
#include "platform/core/collection.h"
#include "platform/database/known_name.h"
#include "tests/platform/database/follower.h"
#include "tests/platform/database/geometry/figures.h"
#include "tests/scarce_memory.h"

#include <climits>
#include <optional>
#include <random>
#include <set>

namespace qor_ns::SDBAIF {

namespace {

// A list that is kept open, and keeps its elements since it has a filter.
class OpenList {
public:
    // The list is built from m_parent, so that member has to be declared before m_list. The filter
    // is passed by address, so an OpenList must stay where it was constructed.
    OpenList(iDBObject* object, const DBUID& id)
        : m_parent(new SYSDB::External::cDBContainer(object, &id)), m_list(new SCL::cCollection(m_parent.get()))
    {
        m_list->SetFilter(&m_all);
    }
    // Detaches the list from its container first. The members then go in reverse order, m_list
    // before m_parent, and the filter last.
    ~OpenList() { m_list->SetParent(nullptr); }

    std::set<iDBObject*> Elements() const
    {
        const Objects content = Content(*m_list);
        return {content.begin(), content.end()};
    }

private:
    struct All : SCL::iFilter {
        bool Meets(void*) const override { return true; }
    };

    All m_all;
    SCL::cSharedPtr<SYSDB::External::cDBContainer> m_parent;
    SCL::cSharedPtr<SCL::cCollection> m_list;
};

class ScarceMemory : public DesignTest {
protected:
    ScarceMemory()
    {
        design->GetGeomStackup("board", true)->SetGeomLayerCount(1);
        layer = design->GetGeomStackup("board", false)->GetGeomLayer(0);
    }

    // Walks from the first object along its peers, so an object that fell out of the chain is
    // missing from the result.
    Objects All(const DBUID& type) const
    {
        Objects all;
        for (iDBObject* object = design->GetChild(&type, 0); object; object = object->GetNextPeer(&type))
            all.push_back(object);
        return all;
    }

    // The choices are drawn before Try, since the work runs many times and has to be the same edit
    // each time. With fewer than 3 parts or 40 pins a step only creates; step 0 also adds pins
    // while there are fewer than 150. The local pins hides the open list of that name.
    void Step(std::mt19937& random)
    {
        const auto any = [&](const Objects& objects) { return objects[random() % objects.size()]; };
        const Objects parts = All(part), pins = All(pin);
        const unsigned step = random() % 12;
        const Authorship author(random() % 2 ? Author::Client : Author::Host);
        if (parts.size() < 3)
            return Try([&] { design->Create(&part); });
        if (pins.size() < 40 || (step == 0 && pins.size() < 150))
            return Try([&] { design->Create(&pin); });

        iDBObject* const parent = any(parts);
        iDBObject* const child = any(pins);
        const std::string number = std::to_string(random() % 50);
        switch (step) {
        case 1: {
            // An attempt may succeed in deleting the object, and Try still goes on. The handle is
            // then invalid, and later attempts do nothing. A part is chosen one time in 8, but not
            // home, whose pins are shown in an open list.
            SYSDB::External::cHandle leaving;
            leaving.SetHandle(random() % 8 || parent == home ? child : parent);
            return Try([&] {
                if (leaving.IsValid())
                    leaving.GetHandle()->Delete();
            });
        }
        case 2:
        case 3: {
            const std::string name = random() % 3 ? "A" : "a long name of a pin, " + number;
            return Try([&] { child->SetProp(&pinName, name); });
        }
        case 4:
            // The free number is asked for within the work, so each attempt takes one that is free
            // at that moment.
            return Try([&] { child->SetProp(&pinName, "B_(" + std::to_string(child->GetFreeNumber("B")) + ")"); });
        case 5:
            // With 200 numbers for 40 pins or more, duplicates are likely, and the lookup may give
            // another holder.
            return Try([&] { child->SetUID(std::int64_t(random() % 200)); });
        case 6: {
            // The shape is made outside the work, so that only SetShape meets the failing
            // allocations.
            const auto shape = Iterator(("Circle closed filled " + number + ",0,5").c_str());
            return Try([&] { child->SetShape(shape.get(), layer, nullptr); });
        }
        case 7: { // each pin gets other fields
            const DBUID value = Number(("Pin\nValue" + number).c_str());
            return Try([&] { child->SetProp(&value, "a text that needs a block of its own"); });
        }
        case 8:
            return Try([&] { parent->Exclude(&partPin, child); });
        default:
            // Step 9 uses partPin, where a pin has one parent. 10 and 11, and 0 when there are 150
            // pins, use the shared relation.
            return Try([&] { parent->Include(step == 9 ? &partPin : &shared, child); });
        }
    }

    // The allocations of the work fail in turn, each alone or with all that follow.
    template <class Do> void Try(Do work)
    {
        for (long number = 1; !HasFailure(); ++number) {
            // The run in which all later allocations fail too is made only if this one returned
            // false. The loop ends when both return false, so the work must bear being repeated.
            const bool failsAlone = FailsAllocations(number, number, work);
            ExpectSound();
            if (!failsAlone && !FailsAllocations(number, LONG_MAX, work))
                return;
            ExpectSound();
        }
    }

    void ExpectSound()
    {
        std::multiset<std::string> shapes;
        for (const DBUID* type : {&part, &pin})
            for (iDBObject* object : All(*type)) {
                if (const SYS_String name = NameOf(object); !name.empty()) {
                    // Names repeat, so the lookup has to give an object of the same name, not
                    // necessarily this one.
                    EXPECT_EQ(name, NameOf(design->GetByName(type, name.c_str())));
                }
                // The random author of Step may still be in force here, so the known names are
                // read under a fixed one.
                const Authorship client(Author::Client);
                if (const SYS_String name = KnownNameOf(*object); !name.empty()) {
                    EXPECT_EQ(name, KnownNameOf(*design->GetByKnownName(type, name.c_str())));
                }
                if (std::int64_t uid, same; object->GetUID(uid)) {
                    iDBObject* const found = design->GetByUID(type, uid);
                    EXPECT_TRUE(found && found->GetUID(same) && same == uid) << uid;
                }
                SCL::cSharedPtr<iGeomIter> shape;
                // Two pins can carry equal circles, so the texts are counted in a multiset, and
                // the layer has to hold as many of each.
                if (object->GetShape(shape.Receive()))
                    shapes.insert(Text(*shape));
            }
        EXPECT_EQ(shapes, ShapesOnLayer());
        EXPECT_EQ(AsSet(All(pin)), pins->Elements());
        // These lists were opened before the edits and should have followed them, even those that
        // failed halfway.
        EXPECT_EQ(AsSet(ChildrenOf(home, partPin)), children->Elements());
        for (const DBUID* relation : {&partPin, &shared})
            ExpectSound(*relation);
    }

    void ExpectSound(const DBUID& relation) const
    {
        // The pairs are collected from the parents down and from the children up. A connection
        // that was made or undone on one side only appears in just one of the sets.
        std::set<std::pair<const iDBObject*, const iDBObject*>> fromAbove, fromBelow;
        for (iDBObject* parent : All(part)) {
            const Objects children = ChildrenOf(parent, relation);
            // The count also reveals a child that is listed twice, which the sets would hide.
            EXPECT_EQ(std::ssize(children), parent->GetCount(&relation));
            for (iDBObject* child : children) {
                fromAbove.emplace(parent, child);
                const SYS_String name = NameOf(child);
                iDBObject* const found = parent->GetByName(&relation, name.c_str());
                EXPECT_TRUE(name.empty() || (found && NameOf(found) == name && parent->IsIncluded(&relation, found)));
            }
        }
        for (iDBObject* child : All(pin))
            for (std::int64_t i = 0; const iDBObject* parent = child->GetParentAt(&relation, i); ++i)
                fromBelow.emplace(parent, child);
        EXPECT_EQ(fromAbove, fromBelow);
    }

    std::multiset<std::string> ShapesOnLayer() const
    {
        std::multiset<std::string> found;
        SCL::cSharedPtr<iGeomIter> shapes, shape;
        // The circles take numbers from 0 to 49, well inside this window, so none is left out.
        if (layer->GetObjects(-1000, -1000, 1000, 1000, nullptr, 0, shapes.Receive()))
            for (bool more = shapes->GetFirstGeom(); more; more = shapes->GetNextGeom())
                if (shapes->GetGeomIter(shape.Receive()))
                    found.insert(Text(*shape));
        return found;
    }

    static std::set<iDBObject*> AsSet(const Objects& objects) { return {objects.begin(), objects.end()}; }
    // Null gives an empty name, so a lookup that finds nothing fails the comparison instead of
    // crashing.
    static SYS_String NameOf(const iDBObject* object)
    {
        SYS_String name;
        if (object)
            object->GetName(name);
        return name;
    }

    const DBUID shared = Relation("Part\nShared", {.parentType = &part, .shared = true});
    iGeomLayer* layer = nullptr;
    iDBObject* home = nullptr; // a part whose pins are shown
    std::optional<OpenList> pins, children;
};

} // namespace

TEST_F(ScarceMemory, LeavesTheDesignSoundAndClearable)
{
    for (unsigned seed = 1; seed <= 5 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        home = AddPart();
        // Opened anew in each round, as the previous one ended with Clear and home is another part
        // now.
        pins.emplace(design.get(), pin);
        children.emplace(home, partPin);
        for (int step = 0; step < 400 && !HasFailure(); ++step)
            Step(random);
        Try([&] { design->Clear(); });
        EXPECT_EQ(0, design->GetCount(&part) + design->GetCount(&pin));
    }
    // Fills the design again, so that its destruction has 200 parts and their pins to release
    // while no allocation succeeds.
    for (int step = 0; step < 200; ++step)
        AddPinTo(AddPart("A"), "a long name of a pin");
    FailsAllocations(1, LONG_MAX, [&] { design = nullptr; });
}

// The host drops the window, and opens another one.
TEST_F(ScarceMemory, LeavesNoListenerWhereAListDidNotOpen)
{
    struct Window : SCL::tListener<SCL::iListener> {
        void OnEvent(int, void*, void*) override { ++heard; }
        int heard = 0;
    };
    iDBObject* const object = AddPart();
    bool fails = true;
    for (long number = 1; fails; ++number) {
        SCOPED_TRACE(number);
        // A new container in each round makes AddListener start from nothing. It is declared
        // before the windows and so outlives them.
        const SCL::cSharedPtr<SYSDB::External::cDBContainer> parts(
            new SYSDB::External::cDBContainer(design.get(), &part));
        auto dropped = std::make_unique<Window>();
        fails = FailsAllocations(number, number, [&] { parts->AddListener(dropped.get()); });
        dropped = nullptr;
        Window window;
        parts->AddListener(&window);
        // The number differs in each round, so the name really changes and there is something to
        // hear.
        object->SetProp(&partName, std::to_string(number));
        // Exactly one event: the container must not stay deaf after the failure, nor be attached
        // twice.
        EXPECT_EQ(1, window.heard);
    }
}

} // namespace qor_ns::SDBAIF
