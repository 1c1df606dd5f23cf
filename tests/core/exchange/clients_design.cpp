/*
 * Keeps a model of what clients have sent and users have decided, and can turn it into a fresh
 * design. Send, Relate, Decide and the two ways of deletion change m_objects and m_relations.
 * Follow then drops what a given design no longer holds and settles the decisions that were
 * waiting. New replays the rest into an empty design: objects by their running number, then
 * relations, then, after the end of the load, the decided values.
 */
#include "tests/core/exchange/clients_design.h"

#include "platform/database/uid.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"

using namespace client;
using qor_ns::SDBAIF::Author;
using qor_ns::SDBAIF::Authorship;
using sdb::ExchangeTable;

namespace {

const sdb::TypeFacts& TypeOf(DVQ_UID uid)
{
    return ExchangeTable::Of(uid.type)->Type();
}

bool IsNamed(sdb::iDBObject& object)
{
    return !sdb::StorageTable::Of(object).NameOf(object).empty();
}

} // namespace

void ClientsDesign::StartLoad(Design& of)
{
    of.OnStartLoad();
    for (const int layer : {1, 2, 3})
        of.ReceiveLayer(layer, layer);
}

void ClientsDesign::Make(Object& object, bool isOnlyNamed)
{
    // An object that is there keeps its number and wasOnlyNamed, so New still creates one that a
    // relation named first, even if it was sent later.
    if (object.isThere)
        return;
    object.isThere = true;
    object.wasDeletedByHost = false;
    object.wasOnlyNamed = isOnlyNamed;
    object.number = ++m_lastNumber;
}

void ClientsDesign::TakeAway(DVQ_UID uid)
{
    Object& object = m_objects[uid];
    const Object former = std::exchange(object, {});
    // Decisions outlive the reset. One that already waits is kept unchanged, since a second
    // removal before Follow would otherwise overwrite whether the object had a name when the
    // decision last held.
    for (const auto& [property, decision] : former.decided)
        object.decided[property] = decision.isWaiting ? decision : Decision{decision.value, true, former.isNamed};
    std::erase_if(m_relations, [&](const Relation& each) { return each.parent == uid || each.child == uid; });
}

void ClientsDesign::DeleteAsHost(DVQ_UID object)
{
    TakeAway(object);
    // Set after TakeAway, whose reset would clear it. Relate then leaves the object away until
    // Send makes it again.
    m_objects[object].wasDeletedByHost = true;
}

void ClientsDesign::Decide(DVQ_UID object, const sdb::PropertyFacts& property, const sdb::Value& value)
{
    m_objects[object].decided[&property] = {value};
}

void ClientsDesign::Follow(const Design& design)
{
    // TakeAway resets the entry without erasing it, so the loop stays valid. This pass comes first
    // because the next one dereferences what Find returns.
    for (const auto& [uid, object] : m_objects)
        if (object.isThere && !design.Find(uid))
            TakeAway(uid);
    for (auto& [uid, object] : m_objects)
        if (object.isThere) {
            object.isNamed = IsNamed(*design.Find(uid));
            for (auto& [property, decision] : object.decided)
                if (object.isNamed || !decision.awaitsName)
                    decision = {decision.value};
        }
}

void ClientsDesign::Send(DVQ_UID uid, const std::map<int, Call>& values)
{
    Object& object = m_objects[uid];
    Make(object, false);
    object.isSent = true;
    for (const auto& [code, call] : values) {
        object.values[code] = call;
        // Codes 5300 to 5399 count as a name: 5301 / 100 is 53, 5400 / 100 is 54.
        object.isNamed |= code / 100 == 53;
    }
}

void ClientsDesign::Relate(DVQ_UID parent, DVQ_UID child, Way way)
{
    const sdb::ChildFacts& facts = *ExchangeTable::Of(child.type)->Parent(parent.type)->facts;
    const bool hasOneParent = !facts.link && !facts.isShared;
    // Null lets a child keep several parents. Otherwise the relations that compete for the one
    // place share this pointer.
    const sdb::DBUID* const group = !hasOneParent ? nullptr : facts.joinedWith ? facts.joinedWith : facts.id;
    const bool isSentByParent = way == AsChild || way == AsStrongChild;
    Send(isSentByParent ? parent : child, {});
    if (Object& named = m_objects[isSentByParent ? child : parent]; !named.wasDeletedByHost)
        Make(named, true);
    // In a group the new parent replaces the former one; without a group only the same pair is
    // replaced. Either way the relation moves to the end of the order.
    std::erase_if(m_relations, [&](const Relation& each) {
        return each.child == child && (group ? each.group == group : each.parent == parent);
    });
    m_relations.push_back({parent, child, group, way});
}

bool ClientsDesign::IsThere(DVQ_UID object) const
{
    const auto known = m_objects.find(object);
    return known != m_objects.end() && known->second.isThere;
}

bool ClientsDesign::IsDecided(DVQ_UID object) const
{
    const auto known = m_objects.find(object);
    // Decisions that wait for an object that was taken away count too.
    return known != m_objects.end() && !known->second.decided.empty();
}

bool ClientsDesign::HasParent(DVQ_UID child) const
{
    return std::ranges::count(m_relations, child, &Relation::child);
}

std::unique_ptr<Design> ClientsDesign::New() const
{
    auto design = std::make_unique<Design>();
    StartLoad(*design);
    const Authorship client(Author::Client);
    // The map of objects is sorted by type and id, so the order in which they were made has to be
    // restored.
    std::map<int, DVQ_UID> inOrder;
    for (const auto& [uid, object] : m_objects)
        if (object.isThere)
            inOrder[object.number] = uid;
    for (const auto& [number, uid] : inOrder) {
        const Object& object = m_objects.at(uid);
        if (object.wasOnlyNamed) {
            sdb::iDBObject* const made = design->GetObject()->Create(TypeOf(uid).id);
            made->SetUID(uid.id);
            qor_ns::SDBAIF::LockUID(made);
        }
        if (!object.isSent)
            continue;
        Update update{uid};
        for (const auto& [code, call] : object.values)
            update.calls.push_back(call);
        design->Receive(update);
    }
    for (const Relation& each : m_relations)
        if (IsThere(each.parent) && IsThere(each.child))
            design->Receive(client::Relation(each.parent, each.child, each.way));
    design->OnEndLoad();
    const Authorship user(Author::Host);
    // The end of the load may have removed objects, so each is looked up again before its values
    // are set.
    for (const auto& [uid, object] : m_objects)
        if (sdb::iDBObject* const found = object.isThere ? design->Find(uid) : nullptr)
            for (const auto& [property, decision] : object.decided)
                if (!decision.awaitsName || IsNamed(*found))
                    sdb::AnyHandle(TypeOf(uid), found).SetValue(*property, decision.value);
    design->OnEndLoad();
    return design;
}
