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

// The constraint data and the board know each other by names alone. What has none would be made anew by each load.
namespace sdb {

void BuildElectricalNets(const SDB_Database& design)
{
    for (DVQ_CsoElecNet constrained; constrained.GetNext(&design);) {
        if (constrained.GetName().empty())
            continue;
        DVQ_ElecNet electrical = FindOrMake<DVQ_ElecNet>(design, constrained.GetName());
        for (DVQ_CsoPhyNet member; constrained.GetNextCsoPhyNet(&member);)
            if (DVQ_BeoNet net; net.GetByName(&design, member.GetName().c_str()))
                electrical.IncludeBeoNet(net);
    }
}

// The nets that the pair holds already keep their positions, and the others take what is left.
static void Fill(DVQ_ElecNetDiffPair& pair, std::vector<DVQ_ElecNet>& members)
{
    std::set<const iDBObject*> placed;
    for (const DVQ_ElecNet& net : members)
        if (DVQ_ElecNetDiffPair present; net.GetParentDiffPair(&present) && present.GetHandle() == pair.GetHandle())
            placed.insert(net.GetHandle());
    std::uint64_t position = 0;
    for (DVQ_ElecNet& net : members) {
        if (!placed.insert(net.GetHandle()).second)
            continue;
        for (DVQ_ElecNet present; pair.GetChildNet(&present, position) && placed.contains(present.GetHandle());)
            ++position;
        pair.IncludeNet(net, position);
    }
}

void BuildDifferentialPairs(const SDB_Database& design)
{
    for (DVQ_CsoDiffPair constrained; constrained.GetNext(&design);) {
        if (constrained.GetName().empty())
            continue;
        DVQ_ElecNetDiffPair pair = FindOrMake<DVQ_ElecNetDiffPair>(design, constrained.GetName());
        std::vector<DVQ_ElecNet> members;
        for (DVQ_CsoElecNet member; constrained.GetNextCsoElecNet(&member);)
            if (DVQ_ElecNet net; net.GetByName(&design, member.GetName().c_str()))
                members.push_back(net);
        Fill(pair, members);
    }
}

} // namespace sdb
