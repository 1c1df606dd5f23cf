#include "core/completion/objects.h"
#include "core/completion/steps.h"
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/ElecNetDiffPair.h"
#include "schema/board/BeoNet.h"
#include "schema/constraints/CsoDiffPair.h"
#include "schema/constraints/CsoElecNet.h"
#include "schema/constraints/CsoPhyNet.h"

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

void BuildDifferentialPairs(const SDB_Database& design)
{
    for (DVQ_CsoDiffPair constrained; constrained.GetNext(&design);) {
        if (constrained.GetName().empty())
            continue;
        DVQ_ElecNetDiffPair pair = FindOrMake<DVQ_ElecNetDiffPair>(design, constrained.GetName());
        std::uint64_t position = 0;
        for (DVQ_CsoElecNet member; constrained.GetNextCsoElecNet(&member);)
            if (DVQ_ElecNet net; net.GetByName(&design, member.GetName().c_str()))
                pair.IncludeNet(net, position++);
    }
}

} // namespace sdb
