#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/ElecNetDiffPair.h"
#include "schema/board/BeoNet.h"
#include "schema/constraints/CsoDiffPair.h"
#include "schema/constraints/CsoElecNet.h"
#include "schema/constraints/CsoPhyNet.h"

#include <set>
#include <vector>

// The constraint data and the board know each other by names alone: by those that clients have given. Each load would
// make an object without a name anew.
namespace sdb {

void BuildElectricalNets(const SDB_Database& design)
{
    const ObjectsByName<DVQ_ElecNet> signals(design);
    const ObjectsByName<DVQ_BeoNet> nets(design);
    for (DVQ_CsoElecNet constrained; constrained.GetNext(&design);) {
        const qor_ns::SYS_String name = NameForClients(constrained);
        if (name.empty())
            continue;
        DVQ_ElecNet electrical = signals.FindOrMake(name);
        for (DVQ_CsoPhyNet member; constrained.GetNextCsoPhyNet(&member);)
            if (DVQ_BeoNet net = nets.Find(NameForClients(member)); net.IsValid())
                electrical.IncludeBeoNet(net);
    }
}

// The nets that the pair holds already keep their positions, and so do those that a user has put there. The others take
// what is left.
static void Fill(DVQ_ElecNetDiffPair& pair, std::vector<DVQ_ElecNet>& members)
{
    const auto isDecided = [](const DVQ_ElecNet& net) { return net.IsModified(&SchemaIds::DBUID_ElecNetDiffPair_Net); };
    std::set<const iDBObject*> placed;
    for (const DVQ_ElecNet& net : members)
        if (DVQ_ElecNetDiffPair present; net.GetParentDiffPair(&present) && present.GetHandle() == pair.GetHandle())
            placed.insert(net.GetHandle());
    std::uint64_t position = 0;
    for (DVQ_ElecNet& net : members) {
        if (!placed.insert(net.GetHandle()).second || isDecided(net))
            continue;
        for (DVQ_ElecNet present;
             pair.GetChildNet(&present, position) && (placed.contains(present.GetHandle()) || isDecided(present));)
            ++position;
        pair.IncludeNet(net, position);
    }
}

void BuildDifferentialPairs(const SDB_Database& design)
{
    const ObjectsByName<DVQ_ElecNetDiffPair> pairs(design);
    const ObjectsByName<DVQ_ElecNet> signals(design);
    for (DVQ_CsoDiffPair constrained; constrained.GetNext(&design);) {
        const qor_ns::SYS_String name = NameForClients(constrained);
        if (name.empty())
            continue;
        DVQ_ElecNetDiffPair pair = pairs.FindOrMake(name);
        std::vector<DVQ_ElecNet> members;
        for (DVQ_CsoElecNet member; constrained.GetNextCsoElecNet(&member);)
            if (DVQ_ElecNet net = signals.Find(NameForClients(member)); net.IsValid())
                members.push_back(net);
        Fill(pair, members);
    }
}

} // namespace sdb
