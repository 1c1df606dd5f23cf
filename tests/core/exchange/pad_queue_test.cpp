#include "core/exchange/pad_queue.h"
#include "platform/core/event_source.h"
#include "schema/board/BeoPadInstance.h"
#include "tests/schema/client.h"

#include <set>
#include <utility>

using namespace qor_ns;

namespace {

class PadQueue : public testing::Test, public SCL::tListener<SCL::iListener> {
protected:
    using Ids = std::vector<std::int64_t>;

    PadQueue() { design.AddListener(this, &SchemaIds::DBUID_BeoPadInstance); }

    // Makes it if it is missing.
    sdb::iDBObject* Pad(int id)
    {
        design.Receive({client::Uid<DVQ_BeoPadInstance>(id)});
        return design.Get<DVQ_BeoPadInstance>(id).GetHandle();
    }
    Ids DeleteAll()
    {
        m_deleted.clear();
        queue.DeleteAll();
        return m_deleted;
    }

    void OnEvent(int event, void* pad, void*) override
    {
        if (event != SDBAIF::ObjectDeleted)
            return;
        static_cast<sdb::iDBObject*>(pad)->GetUID(m_deleted.emplace_back());
        std::exchange(onNextDeletion, [] {})();
    }

    client::Design design;
    sdb::PadQueue queue;
    std::function<void()> onNextDeletion = [] {};

private:
    Ids m_deleted;
};

} // namespace

TEST_F(PadQueue, DeletesInTheOrderOfComing)
{
    for (const int id : {4, 2, 3, 1, 4, 3})
        queue.Add(Pad(id));
    queue.Add(nullptr);
    for (const int id : {2, 3, 5})
        queue.Remove(Pad(id));
    queue.Add(Pad(2));
    EXPECT_EQ((Ids{4, 1, 2}), DeleteAll());
    EXPECT_EQ(Ids{}, DeleteAll());
}

TEST_F(PadQueue, TellsADeletedPadFromTheOneThatTakesItsAddress)
{
    for (const bool queuesSuccessor : {false, true}) {
        int successor = 3;
        for (std::set<sdb::iDBObject*> addresses; addresses.insert(Pad(successor)).second; ++successor) {
            ASSERT_GT(100'000, successor);
            queue.Add(Pad(successor));
            Pad(successor)->Delete();
        }
        queue.Add(Pad(2));
        if (queuesSuccessor)
            queue.Add(Pad(successor));
        EXPECT_EQ((queuesSuccessor ? Ids{2, successor} : Ids{2}), DeleteAll());
        design.Clear();
    }
}

TEST_F(PadQueue, MayBeChangedByWhoeverHearsOfADeletion)
{
    for (const int id : {1, 2, 3, 4})
        queue.Add(Pad(id));
    onNextDeletion = [&] {
        queue.Add(Pad(1));
        queue.Remove(Pad(2));
        Pad(4)->Delete();
        queue.Add(Pad(5));
    };
    EXPECT_EQ((Ids{1, 4, 3, 5}), DeleteAll());
}
