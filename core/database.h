#pragma once

#include "core/exchange/intake.h"
#include "platform/core/storage_item.h"
#include "platform/database/database.h"
#include "schema/ids.h"

namespace sdb {
class Storage;
class StorageLoader;
} // namespace sdb

// The typed layer over one design database: it knows the types of the schema and their relations.
class SDB_Database : public SYSDB::External::cDatabase, public sdb::ExchangeIntake, public SchemaIds {
public:
    SDB_Database();
    ~SDB_Database();

    // Numbers the schema ids. A key has one number in the whole process: a set of ids that gives it another one than a
    // root does is refused with a SYS_Exception, and the database stays as it was.
    void Attach(qor_ns::SDBAIF::iDatabase* root, qor_ns::SDBAIF::iIDSet* ids) override;
    void Clear() override;

    // Answers whether notifications were on before.
    int EnableNotifications(int enable, int notifyAll);
    void NotifyAll();

    // The schema answers these for a type or a relation; null for any other id. Where the children of a relation don't
    // know their parent, the schema doesn't know the children.
    qor_ns::SCC_PropNode* GetPropList(const DBUID* type) const override;
    const DBUID* GetSelectionPropId(const DBUID* type) const override;
    const DBUID* GetHighlightPropId(const DBUID* type) const override;
    const DBUID* GetRelationshipParentID(const DBUID* relation) const override;
    const DBUID* GetRelationshipChildID(const DBUID* relation) const override;

    // A new, empty handle of a type.
    SYSDB::External::cInterface* GetInterface(const DBUID* type);
    void DeleteInterface(SYSDB::External::cInterface* handle);

    // The geometry layers that shapes lie on. Without a name there are none; with the count -1 their number stays.
    void SetGeomStackup(const char* name, std::uint64_t layerCount);
    qor_ns::SYS_String GetGeomStackupName() const { return m_stackupName; }
    // Null when there is none of that number. The stackup keeps the layer.
    qor_ns::SDBAIF::iGeomLayer* GetGeomLayer(std::uint64_t number) const;
    // This one adds a reference for the caller, and releases what the pointer still holds: a plain one has to be null.
    bool GetGeomLayer(std::uint64_t number, qor_ns::SDBAIF::iGeomLayer** layer) const;
    // The geometry layer for a layer of the exchange.
    virtual std::uint64_t GetPhysicalLayerNumber(std::uint64_t exchangeNumber) { return exchangeNumber; }

    // Called round the exchange of a whole design.
    virtual int OnStartLoad() { return 0; }
    virtual int OnEndLoad() { return 0; }

    // Writes the design below the item, a section for each type: all of it, or what was modified. The tree may be new,
    // inherit from the document that the design was loaded from, or be the very tree that it was loaded from.
    void Save(qor_ns::SCL::iStorageItem* root, bool modifiedOnly);
    // Adds to the design what the sections say. Makes the default geometry layers if there are none. Listeners hear of
    // it when all is loaded; if an object is gone by then, they get only its address.
    virtual void Load(qor_ns::SCL::iStorageItem* root);

    // Whether clients give an object the same UID in each session, of all types or of one. Then what users have decided
    // follows it by that, else by the name that clients give it. Say so before the first load or save of decisions.
    void SetLastingUIDs(bool areLasting, const DBUID* type = nullptr);
    bool HasLastingUIDs(const DBUID* type) const;
    // For a time, as while a client sent its board again: they last only within this session.
    bool HadLastingUIDs(const DBUID* type) const;

    // The deleted objects that a save has to list, by the schema name of the type and the name of their item. An object
    // that is deleted here is listed if its client or an inherited document would bring it back.
    void RegisterDeletion(const char* type, const char* object, bool isDeleted);
    bool HasRegisteredDeletions(const char* type) const;
    // Whether this host, now or in a session that was loaded, has deleted what clients know by the name. Where the name
    // counts only within an owner, that one has to be told.
    bool IsDeletedByHost(const DBUID* type, std::int64_t uid) const;
    bool IsDeletedByHost(const DBUID* type, const qor_ns::SYS_String& name,
                         qor_ns::SDBAIF::iDBObject* owner = nullptr) const;
    // A client takes away what this host has deleted. That waits for it from then on.
    void OnDeletedAgain(const DBUID* type, std::int64_t uid);
    // How far the document is that tells an object's value, while one is being loaded: 0 for that itself. INT_MAX where
    // none does.
    int LevelOf(const qor_ns::SDBAIF::iDBObject& object, const char* property) const;
    // Writes the deleted objects of a type into its section. An item from which an object has been loaded again is left
    // out.
    void SaveDeleted(const DBUID* type, qor_ns::SCL::iStorageItem* root) const;

protected:
    // Answers whether there is something now that a loaded decision had been waiting for.
    bool LoadWaiting();

    qor_ns::SCL::cCollection* CreateSelector(const DBUID* type) override;

private:
    friend class sdb::StorageLoader;

    qor_ns::SDBAIF::iDatabase* GetDesign() const override { return GetObject(); }
    std::unique_ptr<Loader> MakeLoader(std::int16_t typeCode) override;
    void LoadAtOnce(qor_ns::SCL::iStorageItem& root);
    void SaveAtOnce(qor_ns::SCL::iStorageItem& root, bool modifiedOnly);
    void OnDeletion(int event, void* object);

    SYSDB::External::cGeomStackup m_stackup;
    qor_ns::SYS_String m_stackupName;
    const std::unique_ptr<sdb::Storage> m_storage;
    qor_ns::SCL::cEventHook<SDB_Database> m_deletionListener{this, &SDB_Database::OnDeletion};
};
