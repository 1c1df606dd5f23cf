#pragma once

#include "core/storage/item_path.h"

#include <vector>

namespace sdb {

// What an item of decisions says of its object.
struct Sought {
    iStorageItem* item;
    std::string name; // within the owner
    std::optional<std::int64_t> uid;
    bool hadNamesakes; // then the UID stands in the item's name
    bool isSent;       // by a client; else the host has made it
    iDBObject* owner;
    bool isOwnerMissing;
    iDBObject* object = nullptr;
};

// Finds the objects of one type that are there: by their UIDs where clients still give them the same ones, else by
// their paths. Where several fit, none is taken by mere order.
void FindDecided(const StorageTable& table, const qor_ns::SDBAIF::iDatabase& design, std::vector<Sought>& all,
                 bool byUID);

} // namespace sdb
