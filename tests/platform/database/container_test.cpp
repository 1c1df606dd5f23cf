#include "platform/database/container.h"
#include "platform/database/database.h"
#include "tests/platform/database/design.h"

#include <functional>
#include <memory>
#include <set>

namespace qor_ns::SDBAIF {

using SCL::cCollection;
using SCL::iContainer;
using SYSDB::External::cDBContainer;
using SYSDB::External::cHandle;

namespace {

using Objects = std::vector<iDBObject*>;

Objects Content(iContainer& container)
{
    Objects objects;
    for (cHandle handle; container.GetNextHandle(handle);)
        objects.push_back(handle.GetHandle());
    EXPECT_EQ(std::int64_t(objects.size()), container.GetSize());
    return objects;
}

std::set<iDBObject*> Set(const Objects& objects)
{
    return {objects.begin(), objects.end()};
}

// Knows the content of a container by what it is told.
class Follower : public SCL::tListener<SCL::iListener> {
public:
    explicit Follower(iContainer& container) : objects(Set(Content(container))) { container.AddListener(this); }
    void OnEvent(int event, void* data, void*) override
    {
        iDBObject* const object = static_cast<iDBObject*>(data);
        if (event == iContainer::ElementRemoved)
            objects.erase(object);
        else if (event == iContainer::ElementAdded)
            objects.insert(object);
        else
            changes += int(objects.count(object));
        if (onEvent)
            onEvent(event, object);
    }

    std::set<iDBObject*> objects;
    int changes = 0;
    std::function<void(int, iDBObject*)> onEvent;
};

class Containers : public DesignTest {
protected:
    SCL::cSharedPtr<cDBContainer> Container(iDBObject* object, const DBUID& id)
    {
        return SCL::cSharedPtr<cDBContainer>(new cDBContainer(object, &id));
    }
};

} // namespace

TEST_F(Containers, FollowCreationDeletionAndInclusion)
{
    const DBUID shared = Relation("Part\nShared", {.parentType = &part, .shared = true});
    iDBObject* const parents[] = {AddPart(), AddPart()};
    const auto pins = Container(design.get(), pin);
    const auto first = Container(parents[0], partPin), second = Container(parents[1], partPin);
    const auto firstShared = Container(parents[0], shared), secondShared = Container(parents[1], shared);
    const auto all = {pins, first, second, firstShared, secondShared};
    AddPinTo(parents[0]);
    std::vector<std::unique_ptr<Follower>> followers;
    for (const auto& container : all)
        followers.push_back(std::make_unique<Follower>(*container));

    const auto expectEqual = [&] {
        auto follower = followers.begin();
        for (const auto& container : all)
            EXPECT_EQ(Set(Content(*container)), (*follower++)->objects);
    };
    iDBObject* const a = AddPinTo(parents[0]);
    iDBObject* const b = AddPinTo(parents[0]);
    for (iDBObject* parent : parents)
        parent->Include(&shared, a);
    expectEqual();
    parents[1]->Include(&partPin, a);
    expectEqual();
    EXPECT_EQ(Objects{a}, Content(*second));

    for (const auto& follower : followers)
        follower->changes = 0;
    a->SetProp(&pinName, "a");
    const int changed[] = {1, 0, 1, 1, 1};
    for (std::size_t i = 0; i < followers.size(); ++i)
        EXPECT_EQ(changed[i], followers[i]->changes) << i;

    b->Delete();
    parents[0]->Exclude(&shared, a);
    expectEqual();
    parents[0]->Delete();
    expectEqual();
    EXPECT_EQ(0, first->GetSize());
    design->Clear();
    expectEqual();
}

TEST_F(Containers, EditWhatTheyShow)
{
    iDBObject* const parent = AddPart();
    const auto pins = Container(design.get(), pin), children = Container(parent, partPin);
    iDBObject* const child = AddPin();

    EXPECT_FALSE(pins->AddHandle(child));
    EXPECT_FALSE(children->RemoveHandle(child));
    EXPECT_TRUE(children->AddHandle(child));
    EXPECT_TRUE(children->FindHandle(child));
    EXPECT_TRUE(children->RemoveHandle(child));
    EXPECT_EQ(1, pins->GetSize());
    children->AddHandle(child);
    children->Clear();
    EXPECT_EQ(Objects{child}, Content(*pins));
    pins->Clear();
    EXPECT_EQ(0, design->GetCount(&pin));

    const auto empty = Container(nullptr, pin);
    EXPECT_EQ(Objects(), Content(*empty));
    EXPECT_FALSE(empty->FindHandle(parent));
    EXPECT_FALSE(empty->AddHandle(parent));
    Follower follower(*empty);
}

// What one listener does, the next one hears of first.
TEST_F(Containers, LetAListenerChangeTheDesign)
{
    iDBObject* const parent = AddPart();
    const auto pins = Container(design.get(), pin), children = Container(parent, partPin);
    for (iContainer* container : {static_cast<iContainer*>(pins.get()), static_cast<iContainer*>(children.get())}) {
        const auto same =
            Container(container == pins.get() ? design.get() : parent, container == pins.get() ? pin : partPin);
        Follower hasty(*container);
        Follower late(*same);
        const std::function<void(int, iDBObject*)> reactions[] = {
            [](int event, iDBObject* object) {
                if (event == iContainer::ElementAdded)
                    object->Delete();
            },
            [&](int event, iDBObject* object) {
                if (event == iContainer::ElementAdded)
                    parent->Exclude(&partPin, object);
            },
            [&, times = 0](int event, iDBObject*) mutable {
                if (event == iContainer::ElementAdded && times++ < 5)
                    AddPinTo(parent);
            },
            [&, times = 0](int event, iDBObject* object) mutable {
                if (event == iContainer::ElementRemoved && times++ < 5)
                    parent->Include(&partPin, object);
            },
            [&](int, iDBObject*) { Content(*Container(design.get(), pin)); },
            [&](int, iDBObject*) { Follower(*Container(parent, partPin)); },
        };
        for (const auto& reaction : reactions) {
            hasty.onEvent = reaction;
            iDBObject* const child = AddPin();
            parent->Include(&partPin, child);
            parent->Exclude(&partPin, child);
            EXPECT_EQ(Set(Content(*same)), late.objects);
            EXPECT_EQ(Set(Content(*same)), hasty.objects);
        }
    }
}

TEST_F(Containers, ShowWhatIsSelected)
{
    const DBUID selected = Number("Pin\nSelected"), highlighted = Number("Pin\nHighlighted");
    design->DeclareNotStored(&selected);

    struct Layer : SYSDB::External::cDatabase {
        const DBUID* GetSelectionPropId(const DBUID*) const override { return &test->selected; }
        const DBUID* GetHighlightPropId(const DBUID*) const override { return &test->highlighted; }
        cCollection* CreateSelector(const DBUID* type) override
        {
            containers.emplace_back(new cDBContainer(GetObject(), type));
            return new cCollection(containers.back().get(), false);
        }
        struct Ids {
            const DBUID &selected, &highlighted;
        };
        const Ids* test;
        std::vector<SCL::cSharedPtr<cDBContainer>> containers;
    };
    const Layer::Ids ids{selected, highlighted};
    Layer layer;
    EXPECT_EQ(nullptr, layer.GetObject());
    layer.test = &ids;
    layer.Attach(design.get(), nullptr);

    cCollection* const selector = layer.GetSelector(&pin);
    cCollection* const highlighter = layer.GetHighlighter(&pin);
    EXPECT_EQ(selector, layer.GetSelector(&pin));
    EXPECT_NE(selector, highlighter);
    EXPECT_EQ(Objects(), Content(*selector));

    iDBObject* const a = AddPin();
    iDBObject* const b = AddPin();
    b->SetProp(&selected, true);
    a->SetProp(&highlighted, true);
    EXPECT_EQ(Objects{b}, Content(*selector));
    EXPECT_EQ(Objects{a}, Content(*highlighter));
    a->SetProp(&selected, true);
    EXPECT_EQ((Objects{a, b}), Content(*selector));
    b->SetProp(&selected, false);
    EXPECT_EQ(Objects{a}, Content(*selector));
    a->Delete();
    EXPECT_EQ(Objects(), Content(*selector));
    selector->SetFilter(nullptr);
    EXPECT_EQ(Objects{b}, Content(*selector));
}

} // namespace qor_ns::SDBAIF
