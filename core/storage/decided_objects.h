#pragma once

#include "core/storage/client_view.h"
#include "core/storage/uid_list.h"

namespace sdb {

// What an item of decisions says of its object.
struct Sought {
    iStorageItem* item;
    std::string name; // within the owner
    iDBObject* owner;
    std::optional<std::int64_t> uid;
    bool goesByUID = false;  // clients still give the UID to the same object
    bool goesByPath = false; // to an object that wasn't there before, if it also goes by its UID
    iDBObject* object = nullptr;
};

// Finds objects of one type that are there: either those that clients have sent, or those that the host had made. Where
// several of the former fit, none is taken by mere order.
void FindDecided(const StorageTable& table, ClientView& view, const UIDList& formerUIDs, bool areSent,
                 std::vector<Sought>& all, std::unordered_set<const iDBObject*>& taken);

} // namespace sdb
