#pragma once

#include "core/default_stackup.h"
#include "core/exchange_database.h"
#include "platform/core/log.h"
#include "schema/common/exchange/table.h"

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>
#include <numeric>

// The tests of the exchange rules send with this.
namespace client {

template <class T> DVQ_UID Uid(std::int64_t id)
{
    return {id, T::Facts.code};
}

// A callback about the current object.
using Call = std::function<int(DVQ_InputInterface&)>;

template <class... Values> Call Calling(int (DVQ_InputInterface::*callback)(Values...), Values... values)
{
    return [=](DVQ_InputInterface& to) { return (to.*callback)(values...); };
}

inline Call Name(const char* name)
{
    return Calling(&DVQ_InputInterface::OnSetAttributeString, std::int16_t(53), name);
}
inline Call Name(const std::string& name)
{
    return [name](DVQ_InputInterface& to) { return to.OnSetAttributeString(53, name.c_str()); };
}
inline Call Long(std::int16_t code, std::int32_t value)
{
    return Calling(&DVQ_InputInterface::OnSetAttributeLong, code, value);
}
inline Call Child(DVQ_UID child)
{
    return Calling(&DVQ_InputInterface::OnAddChildRelation, child);
}
inline Call Parent(DVQ_UID parent)
{
    return Calling(&DVQ_InputInterface::OnAddParentRelation, parent);
}
inline Call Shape(DVQ_Geometry geometry)
{
    return [geometry](DVQ_InputInterface& to) {
        DVQ_Geometry sent = geometry; // the receiver may take it over
        return to.OnAddGeometry(&sent);
    };
}

// An object, and all that is sent of it in one go.
struct Update {
    DVQ_UID object;
    std::vector<Call> calls = {};
};

// The four ways to announce one relation.
enum Way { AsChild, AsStrongChild, AsParent, AsStrongParent };
constexpr Way AllWays[] = {AsChild, AsStrongChild, AsParent, AsStrongParent};

inline Update Relation(DVQ_UID parent, DVQ_UID child, Way way)
{
    if (way == AsChild || way == AsParent)
        return way == AsChild ? Update{parent, {Child(child)}} : Update{child, {Parent(parent)}};
    return way == AsStrongChild ? Update{parent, {Calling(&DVQ_InputInterface::OnAddStrongChildRelation, child)}}
                                : Update{child, {Calling(&DVQ_InputInterface::OnAddStrongParentRelation, parent)}};
}

// Prepared for single changes, whose effects don't wait for the end of a load.
class Design : public DVQ_Database {
public:
    Design() : DVQ_Database(qor_ns::SDBAIF::CreateDatabase().get())
    {
        Init(sdb::DefaultLayerCount, sdb::DefaultStackupName);
    }

    // Makes the object if it is missing.
    void Receive(const Update& update)
    {
        EXPECT_EQ(0, OnModifyObject(update.object));
        for (const Call& call : update.calls)
            EXPECT_EQ(0, call(*this));
        EXPECT_EQ(0, OnEndObjectUpdate());
    }
    // Its UID is its number.
    void ReceiveLayer(int number, int electrical, int type = 0)
    {
        Receive({{number, 2029}, {Long(45, number), Long(2092, electrical), Long(2038, type)}});
    }

    sdb::iDBObject* Find(DVQ_UID uid) const
    {
        return GetObject()->GetByUID(sdb::ExchangeTable::Of(uid.type)->Type().id, uid.id);
    }
    template <class T> T Get(std::int64_t id) const
    {
        T object;
        object.GetByUID(id, this);
        return object;
    }
};

// Gives a new design the updates in each of their orders, and has it checked.
inline void InEveryOrder(
    const std::vector<Update>& updates, const std::function<void(Design&)>& check,
    const std::function<void(Design&)>& prepare = [](Design&) {})
{
    std::vector<int> order(updates.size());
    std::iota(order.begin(), order.end(), 0);
    do {
        SCOPED_TRACE("in the order " + testing::PrintToString(order));
        Design design;
        prepare(design);
        for (const int next : order)
            design.Receive(updates[next]);
        check(design);
    } while (std::ranges::next_permutation(order).found);
}

inline std::string LogOf(const std::function<void()>& work)
{
    std::string log;
    qor_ns::DBG::StartLog([&](const char* line) { log += std::string(line) + "\n"; });
    work();
    qor_ns::DBG::StopLog();
    return log;
}

} // namespace client
