#pragma once

#include "core/exchange/awaited_relations.h"
#include "platform/database/handle.h"

#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace sdb {

// The state of a design that is being received. All database objects over the design share it, so that one may complete
// what another has received.
struct Reception {
    using cHandle = SYSDB::External::cHandle;

    struct Layer {
        int electricalNumber = 0;
        int type = -1;
        qor_ns::SYS_String name;
        std::size_t arrival = 0; // its place in the order of arrival
    };
    std::vector<Layer> layers; // by number in the exchange
    std::vector<cHandle> layersByArrival;
    std::vector<cHandle> electricalLayers; // by electrical number
    int bottomLayer = -1;
    bool isNewLoad = false; // a load has started, and no layer has come yet
    // The components that have got placement outlines since the load started. Between the loads there is no such list.
    std::optional<std::set<const qor_ns::SDBAIF::iDBObject*>> newlyOutlined;
    AwaitedRelations awaited;
    bool HasLayer(std::size_t number) const { return number < layers.size() && layers[number].type != -1; }

    // The reception of the design; a new one without a design.
    static std::shared_ptr<Reception> Of(qor_ns::SDBAIF::iDatabase* design);
};

} // namespace sdb
