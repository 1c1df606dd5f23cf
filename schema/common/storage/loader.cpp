#include "schema/common/storage/loader.h"

#include "core/database.h"
#include "core/storage/finder.h"
#include "core/storage/item_name.h"
#include "platform/core/log.h"
#include "platform/database/author.h"
#include "platform/database/uid.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/reader.h"
#include "schema/common/storage/table.h"
#include "schema/common/storage/writer.h"

#include <unordered_set>

using namespace qor_ns;

namespace sdb {

namespace {

void Log(const char* deed, const Handle& object)
{
    if (DBG::LoggingStarted())
        DBG::LogMessage("Loader: %s object %s", deed, object.GetLogString().c_str());
}

iStorageItem* RootAbove(const iStorageItem& objectItem)
{
    const iStorageItem* const section = objectItem.GetParent();
    return section ? section->GetParent() : nullptr;
}

// Whether a client had deleted the object of the item, and has sent it again.
bool IsSentAgain(const iStorageItem& item, const iDBObject& object)
{
    return SDBAIF::IsUIDLocked(object) && item.GetIntAttribute("recalled");
}

// A full save tells of all objects. The items that others have left would come back, or let the file grow.
void RemoveFormerItems(iStorageItem& section, const StorageTable& table, SDB_Database& database)
{
    std::unordered_set<std::string> present;
    for (AnyHandle object(table.type, nullptr); section.HasContent() && object.GetNext(&database);)
        present.insert(ItemOf(table, *object.GetHandle()));
    iStorageItem* item;
    for (SCL::tHandle<void> cursor; section.GetNextChild(cursor, &item);) {
        if (IsDeleted(*item) || present.contains(item->GetName()))
            continue;
        if (item->IsInherited() && table.comesBack)
            database.RegisterDeletion(table.type.id->key, item->GetName().c_str(), true);
        item->Remove();
    }
}

} // namespace

StorageLoader::StorageLoader(SDB_Database* database, const TypeFacts& type)
    : m_database(database), m_table(StorageTable::Of(type))
{
}

void StorageLoader::Load(iStorageItem* section)
{
    if (!section || !RootOf(m_database) || !m_table.isFoundByName || m_table.type.saves == TypeFacts::Saves::Nothing)
        return;
    // Listeners may load, save or clear the very tree, so they hear of the section only once it is loaded.
    m_database->GetObject()->AsOne([&] { LoadSection(*section); });
}

void StorageLoader::LoadSection(iStorageItem& section)
{
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    const auto finder = m_database->m_items.Finder(section.GetParent());
    const std::unique_ptr<Handle> object(m_table.type.makeHandle());
    iStorageItem* item;
    for (SCL::tHandle<void> cursor; section.GetNextChild(cursor, &item);) {
        if (!IsDeleted(*item)) {
            LoadObject(*item, *object);
            continue;
        }
        if (item->GetIntAttribute("recalled"))
            m_database->m_items.RegisterRecall(section.GetName(), item->GetName());
        else
            m_database->RegisterDeletion(section.ViewName().data(), item->ViewName().data(), true);
        if (FindObject(item, *object) && !IsSentAgain(*item, *object->GetHandle())) {
            Log("Deleting", *object);
            object->Delete();
        }
    }
    finder->CatchUp();
}

void StorageLoader::LoadObject(iStorageItem& item, Handle& object)
{
    const auto finder = m_database->m_items.Finder(RootAbove(item));
    if (!FindObject(&item, object)) {
        if (finder->HasLostOwner(m_table, item))
            return;
        CreateObject(object);
        Log("Created", object);
    }
    if (!object.IsValid())
        return;
    finder->Assign(m_table.type, *object.GetHandle(), item.GetName());
    Log("Loading", object);
    LoadProperties(object, &item);
    if (DBG::LoggingStarted())
        DBG::LogMessage("Loader: End loading object");
}

void StorageLoader::LoadProperties(Handle& object, iStorageItem* item)
{
    if (!item || !m_database || !object.IsValid())
        return;
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    m_database->GetObject()->AsOne(
        [&] { ReadObject(m_table, object, *item, *m_database, *m_database->m_items.Finder(RootAbove(*item))); });
}

bool StorageLoader::FindObject(iStorageItem* item, Handle& object)
{
    if (!item || !m_database || !m_table.isFoundByName)
        return false;
    object.SetHandle(m_database->m_items.Finder(RootAbove(*item))->Find(m_table.type, *item));
    return object.IsValid();
}

void StorageLoader::CreateObject(Handle& object)
{
    if (m_table.isFoundByName)
        object.Create(m_database);
}

void StorageLoader::Save(iStorageItem* root, bool modifiedOnly)
{
    if (!root || !m_database)
        return;
    m_database->m_items.NameItems(*root, modifiedOnly);
    SaveSection(*root, modifiedOnly);
}

void StorageLoader::SaveSection(iStorageItem& root, bool modifiedOnly)
{
    const TypeFacts& type = m_table.type;
    if (!type.section || type.saves == TypeFacts::Saves::Nothing)
        return;
    if (iStorageItem* former = modifiedOnly ? nullptr : root.GetChild(type.id->key))
        RemoveFormerItems(*former, m_table, *m_database);
    m_database->SaveDeleted(type.id, &root);

    iStorageItem& section = *root.GetChild(type.id->key, true);
    for (const std::unique_ptr<Handle> object(type.makeHandle()); object->GetNext(m_database);)
        if (!modifiedOnly || object->IsModified())
            SaveObject(*object, section, modifiedOnly);
    if (!section.HasContent())
        section.Remove();
}

void StorageLoader::SaveObject(Handle& object, iStorageItem& section, bool modifiedOnly)
{
    const SYS_String itemName = GetObjectId(object);
    if (itemName.empty()) {
        // In a full save, the item may be another object's by now.
        const SYS_String former = modifiedOnly ? LastItem(*object.GetHandle()) : "";
        if (iStorageItem* item = former.empty() ? nullptr : section.GetChild(former.c_str()))
            item->Remove();
        return;
    }
    iStorageItem& item = *section.GetChild(itemName.c_str(), true);
    const DBUID* const name = m_table.name ? m_table.name->id : nullptr;
    if (name && object.IsLocked(name))
        item.GetChild("Name", true, true)->SetFinal(true);
    SaveProperties(object, &item, modifiedOnly);
    // Where a name has no child item, the object's item alone tells of it.
    if (!item.HasContent() && !(name && object.IsModified(name)))
        item.Remove();
}

void StorageLoader::SaveProperties(Handle& object, iStorageItem* item, bool modifiedOnly)
{
    if (!item)
        return;
    WriteObject(m_table, object, *item, modifiedOnly);
    if (modifiedOnly)
        object.SetChanged(0);
}

SYS_String StorageLoader::GetObjectId(const Handle& object)
{
    return object.IsValid() ? ItemOf(m_table, *object.GetHandle()) : SYS_String();
}

} // namespace sdb
