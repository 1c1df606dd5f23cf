#include "tests/platform/database/design.h"
#include "tests/platform/database/follower.h"

#include <functional>

namespace qor_ns::SDBAIF {

namespace {

class Events : public DesignTest {
protected:
    // Notes each event with the type of its object, which a dead one doesn't have.
    struct Listener : SCL::tListener<SCL::iListener> {
        Listener(iDatabase& design, const DBUID& type) { design.EventsOf(&type)->AddListener(this); }
        void OnEvent(int event, void* data, void*) override
        {
            const DBUID* const type = data ? static_cast<iDBObject*>(data)->GetTypeID() : nullptr;
            told.emplace_back(event, type ? type->key : "");
            if (then)
                then();
        }
        std::vector<std::pair<int, std::string>> told;
        std::function<void()> then;
    };
    using Told = decltype(Listener::told);

    static void Change(iDBObject* object) { object->Notify(SCL::cEventMask(), PropertyChanged); }

    Listener parts{*design, part}, pins{*design, pin};
};

} // namespace

TEST_F(Events, AreSentOnlyWhileNotificationsAreOn)
{
    iDBObject* const object = AddPart();
    Change(object);
    EXPECT_TRUE(design->EnableNotifications(false, false));
    Change(object);
    Change(AddPin());
    EXPECT_FALSE(design->EnableNotifications(true, true));
    Change(object);
    design->EnableNotifications(false, false);
    object->Delete();
    EXPECT_EQ(
        (Told{{PropertyChanged, "Part"}, {AnythingChanged, ""}, {PropertyChanged, "Part"}, {ObjectDeleted, "Part"}}),
        parts.told);
}

TEST_F(Events, EndWithTheirObject)
{
    Listener late(*design, part);
    iDBObject* const object = AddPart();
    parts.then = [&] { object->Delete(); };
    design->AsOne([&] {
        Change(object);
        Change(object);
    });
    EXPECT_EQ((Told{{PropertyChanged, "Part"}, {ObjectDeleted, "Part"}}), parts.told);
    EXPECT_EQ((Told{{ObjectDeleted, "Part"}}), late.told);
}

TEST_F(Events, ReachAllListenersWhateverOneOfThemDoes)
{
    for (const bool isLastReference : {false, true}) {
        pins.told.clear();
        parts.then = [&] { isLastReference ? void(design = nullptr) : throw 1; };
        try {
            design->NotifyAll();
            EXPECT_TRUE(isLastReference);
        } catch (int) {
            EXPECT_FALSE(isLastReference);
        }
        EXPECT_EQ((Told{{AnythingChanged, ""}}), pins.told);
    }
}

TEST_F(Events, OfAnOperationThatThrowsAreToldNevertheless)
{
    const Follower follower(design.get(), part);
    EXPECT_THROW(design->AsOne([&] {
        AddPart();
        throw 1;
    }),
                 int);
    EXPECT_TRUE(follower.IsRight());
}

} // namespace qor_ns::SDBAIF
