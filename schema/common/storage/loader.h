#pragma once

#include "platform/database/loader.h"
#include "schema/common/handle.h"

namespace sdb {

class StorageTable;

// Keeps the objects of whichever type it is made for in their section of a storage tree. Each object has an item there,
// and below it one for its shape, its UID, each property and each parent.
//
// Nothing is refused: what a loader doesn't know it passes over, and a parent that is missing it makes.
class StorageLoader : public SYSDB::External::cLoader {
public:
    using iStorageItem = qor_ns::SCL::iStorageItem;

    StorageLoader(SDB_Database* database, const TypeFacts& type);

    void Load(iStorageItem* section) override;
    void Save(iStorageItem* root, bool modifiedOnly) override;

    // The handles are of the loader's type.
    virtual void LoadProperties(Handle& object, iStorageItem* item);
    virtual void SaveProperties(Handle& object, iStorageItem* item, bool modifiedOnly);
    virtual bool FindObject(iStorageItem* item, Handle& object);
    // The name of the object's item; empty for an object that isn't saved.
    virtual SYS_String GetObjectId(const Handle& object);
    virtual void CreateObject(Handle& object);

private:
    friend SDB_Database; // which names the items once for all sections

    void LoadSection(iStorageItem& section);
    void LoadObject(iStorageItem& item, Handle& object);
    void SaveSection(iStorageItem& root, bool modifiedOnly);
    void SaveObject(Handle& object, iStorageItem& section, bool modifiedOnly);

    SDB_Database* const m_database;
    const StorageTable& m_table;
};

// The loader of a generated handle.
template <class T> class TypeLoader : public StorageLoader {
public:
    explicit TypeLoader(SDB_Database* database) : StorageLoader(database, T::Facts) {}
};

} // namespace sdb
