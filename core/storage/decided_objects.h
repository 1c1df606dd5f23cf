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
    iDBObject* object; // null until it is found
};

// Whether a client gives the objects of one type the UIDs that they had when the decisions were saved.
enum class UIDs { Unknown, Kept, Anew };

// What the names tell of this that only one object of the type bears. A number is no name: it moves with each object
// that is put before, as that of a sheet.
UIDs JudgeByNames(const StorageTable& table, const qor_ns::SDBAIF::iDatabase& design, const std::vector<Sought>& all);

// Finds the objects of one type that are there. Where several fit, none is taken by mere order. Types whose names tell
// nothing go by the others.
void FindDecided(const StorageTable& table, const qor_ns::SDBAIF::iDatabase& design, std::vector<Sought>& all,
                 UIDs& uids, UIDs others);

} // namespace sdb
