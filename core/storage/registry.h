#pragma once

#include "platform/core/storage_item.h"
#include "platform/database/database.h"

#include <map>
#include <memory>
#include <set>
#include <string>

namespace sdb {

class ItemFinder;
struct TypeFacts;

// Sees to it that each object of a design has an item of its own in storage, and that the items of deleted objects
// don't bring them back.
class ItemRegistry {
public:
    explicit ItemRegistry(const SYSDB::External::cDatabase& database) : m_database(database) {}

    // By the schema name of the type and the name of the item.
    void RegisterDeletion(const qor_ns::SYS_String& type, const qor_ns::SYS_String& item, bool isDeleted);
    // One that a client has sent. It gives way when the client sends the object again.
    void RegisterRecall(const qor_ns::SYS_String& type, const qor_ns::SYS_String& item);
    std::set<std::string> Deletions(const qor_ns::SYS_String& type) const;
    // Of what clients know by the name, within the owner if there is one.
    bool IsDeletedByHost(const qor_ns::SDBAIF::DBUID& type, const qor_ns::SYS_String& name,
                         qor_ns::SDBAIF::iDBObject* owner) const;
    void SaveDeleted(const qor_ns::SDBAIF::DBUID& type, qor_ns::SCL::iStorageItem& root) const;
    void OnDeleted(qor_ns::SDBAIF::iDBObject& object);
    void Clear() { m_gone.clear(); }

    // Before a save: gives the objects the names of their items, and takes the items of former objects out of the tree.
    void NameItems(qor_ns::SCL::iStorageItem& root, bool modifiedOnly);

    // That of the load that is running, or else a new one.
    std::shared_ptr<ItemFinder> Finder(qor_ns::SCL::iStorageItem* root);

private:
    // Why no object is in an item any more. Of two reasons, the later one here counts.
    enum class Leave {
        Recalled, // deleted by a client, who may send it again
        Dropped,  // by the host, but no inherited document was known to hold it
        Deleted,  // by the host: every save says so
    };
    // The items of one type that their objects have left.
    struct Gone {
        std::map<std::string, Leave> items;
        std::set<std::string> outdated; // since the last edition, which still holds them

        void Enter(const std::string& item, Leave leave);
    };

    // Answers whether a full save has given a former object's name, or an object another name than it was read under.
    bool NameItems(const TypeFacts& type, qor_ns::SCL::iStorageItem* section, bool modifiedOnly, bool isLastEdition);

    const SYSDB::External::cDatabase& m_database;
    std::map<std::string, Gone> m_gone; // by schema name
    std::weak_ptr<ItemFinder> m_finder;
    // The number of the last document in which a full save has named items anew. Documents that inherit from it speak
    // of them, all others of the items that were read.
    int m_edition = 0;
};

} // namespace sdb
