#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoMultiboardOutline.h"
#include "schema/board/BeoTieleg.h"
#include "schema/common/exchange/table.h"
#include "tests/core/whole/snapshot.h"
#include "tests/schema/client.h"

#include <cstdlib>
#include <random>
#include <set>

using namespace client;
using sdb::Kind;
using sdb::PropertyFacts;
using sdb::TypeFacts;
using In = DVQ_InputInterface;

namespace {

// Makes up objects of every type, which hang together in any way that the schema allows.
class Maker {
public:
    explicit Maker(unsigned seed) : m_random(seed) {}

    std::vector<Update> Updates()
    {
        std::vector<Update> updates;
        for (const TypeFacts* type : sdb::AllTypes)
            for (int id = 1; id <= 3 && IsMadeUp(*type); ++id)
                AddObject(*type, id, updates);
        Shuffle(updates);
        return updates;
    }
    template <class T> void Shuffle(std::vector<T>& items) { std::ranges::shuffle(items, m_random); }

private:
    int Below(int end) { return int(m_random() % unsigned(end)); }

    // Layers come first, and the end of a multi-board outline throws.
    static bool IsMadeUp(const TypeFacts& type)
    {
        return type.code >= 0 && &type != &SDB_BeoLayer::Facts && &type != &SDB_BeoMultiboardOutline::Facts;
    }
    // Other values would tell a component to be on several layers.
    static bool IsSent(const PropertyFacts& property)
    {
        return property.code >= 0 && property.id != &SchemaIds::DBUID_BeoComponent_Side &&
               property.id != &SchemaIds::DBUID_BeoComponent_LayerNumber;
    }

    void AddObject(const TypeFacts& type, int id, std::vector<Update>& updates)
    {
        Update update{{id, type.code}};
        for (const PropertyFacts& property : type.properties)
            if (IsSent(property) && Below(2))
                update.calls.push_back(Attribute(property));
        AddParents(type, update, updates);
        if (Below(2))
            update.calls.push_back(
                Shape(DVQ_Geometry()
                          .SetLayer(1 + Below(3))
                          .Add(DVQ_Polyline::Box({Below(5) * 1000, 0}, {5000 + Below(5) * 1000, 3000}))));
        Shuffle(update.calls);
        updates.push_back(update);
    }

    // One in each relation, announced by either end. The trace of a tie leg would be in the nets of both.
    void AddParents(const TypeFacts& type, Update& update, std::vector<Update>& updates)
    {
        std::set<const sdb::DBUID*> taken;
        for (const TypeFacts* parent : sdb::AllTypes) {
            const auto* const relation = sdb::ExchangeTable::Of(type.code)->Parent(parent->code);
            if (!relation || !IsMadeUp(*parent) || parent == &type || parent == &SDB_BeoTieleg::Facts || Below(3))
                continue;
            const sdb::ChildFacts& facts = *relation->facts;
            if (!taken.insert(facts.joinedWith ? facts.joinedWith : facts.id).second)
                continue;
            const DVQ_UID uid(1 + Below(3), parent->code);
            if (Below(2))
                update.calls.push_back(Parent(uid));
            else
                updates.push_back({uid, {Child(update.object)}});
        }
    }

    Call Attribute(const PropertyFacts& property)
    {
        const std::int16_t code = property.code;
        const int number = Below(3);
        switch (property.kind) {
        case Kind::Bool:
            return Calling(&In::OnSetAttributeBool, code, number > 0);
        case Kind::Short:
            return Calling(&In::OnSetAttributeShort, code, std::int16_t(number));
        case Kind::Double:
            return Calling(&In::OnSetAttributeDouble, code, double(number));
        case Kind::Text:
            return Calling(&In::OnSetAttributeString, code, Texts[Below(std::size(Texts))]);
        case Kind::Measure:
            return Calling(&In::OnSetAttributeMeasure, code, DVQ_Measure(100 * number));
        case Kind::DMeasure:
            return Calling(&In::OnSetAttributeDMeasure, code, DVQ_DMeasure(100 * number));
        case Kind::Angle:
            return Calling(&In::OnSetAttributeAngle, code, DVQ_Angle(900'000 * number));
        case Kind::Point:
            return Calling(&In::OnSetAttributePoint, code, DVQ_Point(1000 * number, 500));
        case Kind::Uid:
            return Calling(&In::OnSetAttributeUID, code, Uid<DVQ_BeoComponent>(number));
        default:
            return Long(code, number);
        }
    }

    static constexpr const char* Texts[] = {"A", "B", "C", "D", "E", "F"};

    std::mt19937 m_random;
};

void Receive(Design& design, const std::vector<Update>& updates)
{
    design.OnStartLoad();
    for (int layer = 1; layer <= 3; ++layer)
        design.ReceiveLayer(layer, layer);
    for (const Update& update : updates) {
        design.OnModifyObject(update.object);
        for (const Call& call : update.calls)
            call(design);
        design.OnEndObjectUpdate();
    }
    design.OnEndLoad();
}

} // namespace

// The second time brings what is taken at once, such as the names of net classes. SEEDS=5000 tries more designs.
TEST(SentAgain, ADesignStaysAsItIsInWhateverOrderItComes)
{
    const char* const seeds = std::getenv("SEEDS");
    for (unsigned seed = 0; seed < (seeds ? std::strtoul(seeds, nullptr, 10) : 20) && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Maker maker(seed);
        std::vector<Update> updates = maker.Updates();
        Design design;
        Receive(design, updates);
        Receive(design, updates);
        const Snapshot known = SnapshotOf(design);
        EXPECT_LT(4000, known.size());
        maker.Shuffle(updates);
        Receive(design, updates);
        EXPECT_EQ("", Differences(known, SnapshotOf(design)));
    }
}
