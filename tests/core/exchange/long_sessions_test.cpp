// A host runs for days. Clients send objects, move them, take them away and send them again, and the host deletes
// anything in between. Whenever a load ends, the design equals a new one that was sent only what is there, with what
// users have decided.

#include "platform/database/author.h"
#include "schema/board/BeoCellPin.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoDrawObject.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoMultiboardOutline.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoPlaneData.h"
#include "schema/board/BeoTieleg.h"
#include "schema/board/BeoTrace.h"
#include "schema/commands/CoSelect.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "schema/general/GoObjectReference.h"
#include "schema/schematic/FeoProperty.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/exchange/clients_design.h"
#include "tests/core/whole/chance.h"
#include "tests/core/whole/sample_design.h"
#include "tests/core/whole/snapshot.h"

#include <cstdlib>

using namespace client;
using qor_ns::SDBAIF::Author;
using qor_ns::SDBAIF::Authorship;
using sdb::ExchangeTable;
using sdb::TypeFacts;

namespace {

// What depends on the order, or on what was there before, as docs/exchange.md tells: a beginning and a part of a line.
constexpr std::pair<const char*, const char*> Staying[] = {
    {"AttributeName ", ""},
    {"ElecNet ", ""},
    {"ElecNetDiffPair ", ""},
    {"BeoNet ", ": NetClassName "},
    {"BeoNet ", ": ReportedType "},
    {"BeoComponent ", ": ReportedType "},
    {"BeoPin ", ": SmdPin "},
    {"BeoPadInstance ", ": PadParent "},
    {"BeoComponent ", ": SeriesValue "},
    {"BeoComponent ", ": PartName "},
    {"BeoComponent ", ": PackageGroup "},
    {"BeoComponent ", ": CompPlacementOutline "},
    {"CompPlacementOutline ", ""},
    {"BeoBoardOutline ", ": on "},
    {"BeoNet ", ": BeoFromTo "},
};

bool IsStaying(const std::string& line)
{
    return std::ranges::any_of(Staying, [&](const auto& staying) {
        return line.starts_with(staying.first) && line.find(staying.second) != line.npos;
    });
}

// Of several pins without a name, any may have got the number.
std::string WithoutNumberOfNoName(std::string line)
{
    for (const char* const beginning : {"._(", " _("})
        for (std::size_t begin = 0; (begin = line.find(beginning, begin)) != line.npos;)
            line.erase(begin + 1, line.find(')', begin) - begin);
    return line;
}

Snapshot Compared(const Design& design)
{
    Snapshot lines;
    for (const std::string& line : SnapshotOf(design))
        if (!IsStaying(line))
            lines.insert(WithoutNumberOfNoName(line));
    return lines;
}

// Layers have tests of their own, drawing objects aren't received, and the end of a multi-board outline throws.
bool IsSent(const TypeFacts& type)
{
    return type.code >= 0 && &type != &SDB_BeoLayer::Facts && &type != &SDB_BeoDrawObject::Facts &&
           &type != &SDB_BeoMultiboardOutline::Facts;
}

// A component stays in its layer whatever its values tell later, and the copper of a plane as it was filled.
bool IsSent(const sdb::PropertyFacts& property)
{
    return property.code >= 0 && property.id != &SchemaIds::DBUID_BeoComponent_Side &&
           property.id != &SchemaIds::DBUID_BeoComponent_LayerNumber &&
           property.id != &SchemaIds::DBUID_BeoPlaneData_PlaneType;
}

// For a pad of a footprint and the trace of a tie leg, the order within their update counts.
bool IsSent(const TypeFacts& parent, const TypeFacts& child)
{
    return &parent != &child && ExchangeTable::Of(child.code)->Parent(parent.code) &&
           &parent != &SDB_BeoCellPin::Facts && &parent != &SDB_BeoTieleg::Facts;
}

// Clients may send the others, or what these follow from, over the user's value.
bool IsDecided(const TypeFacts& type, const sdb::PropertyFacts& property)
{
    static const std::set<const sdb::DBUID*> following{
        &SchemaIds::DBUID_BeoPin_PinType,         &SchemaIds::DBUID_BeoComponent_Embedded,
        &SchemaIds::DBUID_BeoHole_DrillSize,      &SchemaIds::DBUID_CsoPhyNet_SupplyVoltageProvided,
        &SchemaIds::DBUID_GoHazardData_Completed, &SchemaIds::DBUID_GoHazardRule_Group};
    return sdb::StorageTable::Of(type).comesBack && property.code < 0 && property.isStored && property.hasItem &&
           property.hasSetter && !std::string_view(property.name).ends_with("Name") && !following.contains(property.id);
}

class Story {
public:
    // Without some of its events. The others stay as they are.
    explicit Story(unsigned seed, const std::set<int>& leftOut = {}) : m_seed(seed), m_leftOut(leftOut), m_chance(seed)
    {
        Types all(sdb::AllTypes.begin(), sdb::AllTypes.end());
        std::erase_if(all, [](const TypeFacts* type) { return !IsSent(*type); });
        m_types = m_chance.Any<Types>({{all[m_chance.Below(int(all.size()))]},
                                       {&SDB_BeoComponent::Facts, &SDB_BeoPin::Facts},
                                       {&SDB_BeoNet::Facts, &SDB_BeoTrace::Facts},
                                       {&SDB_CoSelect::Facts, &SDB_GoObjectReference::Facts},
                                       {&SDB_GoHazardRule::Facts, &SDB_GoHazardData::Facts}});
        const std::size_t count = 1 + m_chance.Below(5);
        for (int tries = 0; tries < 300 && m_types.size() < count; ++tries) {
            const TypeFacts* const next = all[m_chance.Below(int(all.size()))];
            const auto knows = [&](const TypeFacts* each) { return IsSent(*each, *next) || IsSent(*next, *each); };
            if (!std::ranges::count(m_types, next) && std::ranges::any_of(m_types, knows))
                m_types.push_back(next);
        }
    }

    // Answers how the design differs, if it does.
    std::string Play()
    {
        std::string differences;
        m_design.SetLastingUIDs(true);
        ClientsDesign::StartLoad(m_design);
        for (int load = 1; load <= 8 && differences.empty(); ++load) {
            for (int steps = 1 + Chance(m_seed + load).Below(10); steps > 0; --steps)
                Step();
            if (Begins() || load == 8)
                differences = EndLoad();
        }
        return differences;
    }

    std::string text;
    std::vector<int> events;

private:
    static const TypeFacts& TypeOf(DVQ_UID uid) { return ExchangeTable::Of(uid.type)->Type(); }
    static std::string Tell(DVQ_UID uid) { return TypeOf(uid).name + ("#" + std::to_string(uid.id)); }
    // Whatever is left out, the others go by the same chances.
    bool Begins()
    {
        m_event = 1000 * (m_event / 1000 + 1);
        m_chance = Chance(100 * m_seed + unsigned(m_event / 1000));
        return Happens();
    }
    bool Happens()
    {
        events.push_back(++m_event);
        return !m_leftOut.contains(m_event);
    }
    DVQ_UID Any() { return {1 + m_chance.Below(3), m_types[m_chance.Below(int(m_types.size()))]->code}; }

    std::string EndLoad()
    {
        text += "the load ends\n";
        m_design.OnEndLoad();
        const auto expected = m_clients.New();
        m_clients.Follow(*expected);
        const std::string differences = Differences(Compared(*expected), Compared(m_design));
        for (int decisions = m_chance.Below(5); decisions > 0; --decisions)
            if (const DVQ_UID object = Any(); Happens())
                Decide(object);
        ClientsDesign::StartLoad(m_design);
        return differences;
    }

    void Step()
    {
        if (!Begins())
            return;
        const DVQ_UID object = Any();
        if (&TypeOf(object) == &SDB_GoHazardData::Facts && m_chance.Below(2))
            return m_chance.Below(4) ? Verify() : Delete({object.id + 10, object.type});
        switch (m_chance.Below(6)) {
        case 0:
            return Delete(object);
        case 1:
            return TakeAway(object);
        case 2:
            return Send(object);
        default:
            return Relate(Any(), object);
        }
    }

    // A component whose last pin a user has deleted stays without any.
    bool IsLastPin(DVQ_UID object) const
    {
        DVQ_BeoComponent component;
        return &TypeOf(object) == &SDB_BeoPin::Facts &&
               m_design.Get<DVQ_BeoPin>(object.id).GetBeoComponent(&component) && component.GetBeoPinCount() == 1;
    }
    // What it has given its owners stays when it goes or moves.
    static bool IsProperty(DVQ_UID object) { return &TypeOf(object) == &SDB_FeoProperty::Facts; }

    // They would go with it.
    bool HasDecisions(DVQ_UID object) const
    {
        const auto isDecidedPin = [&](int uid) { return m_clients.IsDecided(Uid<DVQ_BeoPin>(uid)); };
        return m_clients.IsDecided(object) ||
               (&TypeOf(object) == &SDB_BeoComponent::Facts && (isDecidedPin(1) || isDecidedPin(2) || isDecidedPin(3)));
    }

    void Delete(DVQ_UID object)
    {
        if (!m_clients.IsThere(object) || HasDecisions(object) || IsLastPin(object) || IsProperty(object))
            return;
        if (&TypeOf(object) == &SDB_CoSelect::Facts) // it has read the command
            for (DVQ_GoObjectReference each; m_design.Get<DVQ_CoSelect>(object.id).GetNextGoObjectReference(&each);) {
                DVQ_UID reference = Uid<DVQ_GoObjectReference>(0);
                each.GetUID(reference.id);
                each.Invalidate();
                Delete(reference);
            }
        text += "the host deletes " + Tell(object) + '\n';
        m_design.Find(object)->Delete();
        m_clients.DeleteAsHost(object);
    }

    // All of them have one path, by which a pin that is drawn again is found.
    bool IsPinWithoutName(DVQ_UID object) const
    {
        return &TypeOf(object) == &SDB_BeoPin::Facts &&
               !m_design.Get<DVQ_BeoPin>(object.id).GetShortName().starts_with("text");
    }

    void Decide(DVQ_UID object)
    {
        const TypeFacts& type = TypeOf(object);
        std::vector<const sdb::PropertyFacts*> all;
        for (const sdb::PropertyFacts& each : type.properties)
            if (IsDecided(type, each))
                all.push_back(&each);
        if (!m_clients.IsThere(object) || all.empty() || IsPinWithoutName(object))
            return;
        const sdb::PropertyFacts& property = *all[m_chance.Below(int(all.size()))];
        const sdb::Value value = OtherValue(property, InitialValue(type, property), 10 * int(object.id) + 5);
        text += "a user decides on " + Tell(object) + ": " + property.name + '\n';
        sdb::AnyHandle(type, m_design.Find(object)).SetValue(property, value);
        m_clients.Decide(object, property, value);
    }

    // A tool in the host has findings of its own.
    void Verify()
    {
        const Authorship tool(Author::Client);
        const DVQ_UID rule = Uid<DVQ_GoHazardRule>(1 + m_chance.Below(3));
        for (const int uid : {11, 12, 13}) {
            const DVQ_UID finding = Uid<DVQ_GoHazardData>(uid);
            const bool isFound = m_chance.Below(2), isKnown = m_clients.IsThere(finding);
            if (isFound && !isKnown)
                MakeFinding(finding, rule);
            if (isKnown && !isFound)
                TakeAway(finding);
        }
    }
    void MakeFinding(DVQ_UID uid, DVQ_UID rule)
    {
        text += "the tool finds " + Tell(uid) + '\n';
        DVQ_GoHazardData finding;
        finding.Create(&m_design);
        finding.SetName("Too close");
        finding.SetUID(uid.id);
        m_clients.Send(uid, {{0, Name("Too close")}});
        if (m_clients.IsThere(rule)) {
            m_design.Get<DVQ_GoHazardRule>(rule.id).IncludeGoHazardData(finding);
            m_clients.Relate(rule, uid, AsParent);
        }
    }

    void TakeAway(DVQ_UID object)
    {
        if (IsProperty(object))
            return;
        text += Tell(object) + " goes\n";
        m_design.OnDeleteObject(object);
        m_clients.TakeAway(object);
    }

    void Send(DVQ_UID object)
    {
        const TypeFacts& type = TypeOf(object);
        std::map<int, Call> values;
        text += Tell(object) + " comes:";
        for (const sdb::PropertyFacts& property : type.properties)
            if (const int choice = m_chance.Below(6); IsSent(property) && choice < 3 && Happens()) {
                const sdb::Value initial = InitialValue(type, property);
                const bool isAsAtFirst = !choice && property.kind != sdb::Kind::Text;
                text += ' ' + std::string(property.name) + (isAsAtFirst ? " as at first" : "");
                values[100 * property.code + int(property.kind)] = Sending(
                    property.code, isAsAtFirst ? initial : OtherValue(property, initial, 10 * int(object.id) + choice));
            }
        if (type.hasShape && m_chance.Below(2) && Happens()) {
            const DVQ_Point corner(m_chance.Below(5) * 1000, 0), other(9000, 3000);
            const bool isLine = m_chance.Below(2);
            values[-1] =
                Shape(DVQ_Geometry()
                          .SetLayer(1 + m_chance.Below(3))
                          .SetWidth(isLine ? 1000 : 0)
                          .Add(isLine ? DVQ_Polyline::Line({corner, other}) : DVQ_Polyline::Box(corner, other)));
            text += isLine ? " a line" : " a box";
        }
        text += '\n';
        Update update{object};
        for (const auto& [code, call] : values)
            update.calls.push_back(call);
        m_design.Receive(update);
        m_clients.Send(object, values);
    }

    void Relate(DVQ_UID parent, DVQ_UID child)
    {
        if (!IsSent(TypeOf(parent), TypeOf(child)) || (IsProperty(child) && m_clients.HasParent(child)))
            return;
        const Way way = IsProperty(child) ? AsParent : m_chance.Any({AsChild, AsParent});
        text += way == AsChild ? Tell(parent) + " holds " + Tell(child) + '\n'
                               : Tell(child) + " is in " + Tell(parent) + '\n';
        m_design.Receive(client::Relation(parent, child, way));
        m_clients.Relate(parent, child, way);
    }

    const unsigned m_seed;
    const std::set<int> m_leftOut;
    Chance m_chance;
    int m_event = 0; // steps begin with whole thousands
    Types m_types;   // a few that know each other
    ClientsDesign m_clients;
    Design m_design;
};

// What is left of a story that ends with differences when all that they don't need is left out.
std::string Shortened(unsigned seed)
{
    Story whole(seed);
    whole.Play();
    std::set<int> leftOut;
    for (const int event : whole.events) {
        leftOut.insert(event);
        if (Story(seed, leftOut).Play().empty())
            leftOut.erase(event);
    }
    Story shortened(seed, leftOut);
    const std::string differences = shortened.Play();
    return shortened.text + differences;
}

} // namespace

// SEEDS=5000 tries more of them, and --gtest_random_seed=1 others.
TEST(LongSessions, LeaveTheDesignAsClientsHaveIt)
{
    const char* const told = std::getenv("SEEDS");
    const unsigned seeds = told ? std::strtoul(told, nullptr, 10) : 50;
    const unsigned first = seeds * unsigned(GTEST_FLAG_GET(random_seed));
    for (unsigned seed = first; seed < first + seeds; ++seed)
        if (!Story(seed).Play().empty())
            ADD_FAILURE() << "seed " << seed << '\n' << Shortened(seed);
}
