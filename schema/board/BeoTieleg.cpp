/*
 * Gives a tie leg a trace of its own, without a UID, and passes on to it the geometry that is sent
 * for the leg. The trace is made with the leg, or with the geometry if it is missing by then. When
 * the leg gets a net, its traces join the net too.
 */
#include "schema/board/BeoTieleg.h"

#include "core/exchange_database.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoTrace.h"
#include "schema/common/children.h"

namespace {

// A trace with a UID was sent for itself. It comes first where a relation has made the tie leg.
DVQ_BeoTrace OwnTraceOf(const DVQ_BeoTieleg& leg)
{
    DVQ_BeoTrace trace;
    leg.GetBeoTrace(&trace);
    // Walks on past traces with a UID; the result is invalid if no other is left.
    for (std::int64_t uid; trace.GetUID(uid);)
        trace.SetHandle(trace.GetHandle()->GetNextPeer(&SchemaIds::DBUID_BeoTieleg_BeoTrace));
    return trace;
}

DVQ_BeoTrace MakeOwnTrace(DVQ_BeoTieleg& leg, const SDB_Database* database)
{
    DVQ_BeoTrace trace;
    trace.Create(database);
    trace.SetTieLeg(1);
    IncludeOrDelete(leg, SchemaIds::DBUID_BeoTieleg_BeoTrace, trace);
    // A trace made late, after the leg has its net, would otherwise stay outside it.
    if (DVQ_BeoNet net; leg.GetBeoNet(&net))
        net.IncludeBeoTrace(trace);
    return trace;
}

} // namespace

void DVQ_BeoTieleg::JoinNet(DVQ_BeoNet& net)
{
    net.IncludeBeoTieleg(*this);
    DVQ_BeoTrace first;
    GetBeoTrace(&first);
    first.JoinNet(net);
    // Often both are the same trace, which then must not join twice.
    if (DVQ_BeoTrace own = OwnTraceOf(*this); own.GetHandle() != first.GetHandle())
        own.JoinNet(net);
}

int DVQ_BeoTieleg::DVQLoader::OnAddObject(DVQ_UID uid)
{
    const int answer = OwnLoader::OnAddObject(uid);
    if (answer == Accepted)
        MakeOwnTrace(Current(), m_database);
    return answer;
}

int DVQ_BeoTieleg::DVQLoader::OnAddParentRelation(DVQ_UID parent)
{
    const int answer = OwnLoader::OnAddParentRelation(parent);
    if (DVQ_BeoNet net; parent.type == net.Facts.code) {
        // If Find fails, the net stays invalid, and JoinNet then takes the traces out of the net
        // they had.
        Find(parent, &net); // none while the host has deleted it
        Current().JoinNet(net);
    }
    return answer;
}

int DVQ_BeoTieleg::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    if (!geometry || !Current().IsValid())
        return Answer();
    DVQ_BeoTrace trace = OwnTraceOf(Current());
    if (!trace.IsValid())
        trace = MakeOwnTrace(Current(), m_database);
    trace.OnAddGeometry(geometry, &Exchange());
    return Accepted;
}
