/*
 * Loads and saves the objects of one type in their section of a storage tree. Loading finds or
 * makes an object for an item, has ReadObject fill it, deletes the object if the item says so, and
 * once the section is through lets the finder catch up and renames. Saving has the items named
 * first, then writes the objects to them and drops items and sections left empty. Deletions and
 * renamings are kept in the database's m_storage, so they outlast the loading of one section.
 */
#include "schema/common/storage/loader.h"

#include "core/database.h"
#include "core/storage/client_path.h"
#include "core/storage/design_finder.h"
#include "core/storage/storage.h"
#include "platform/core/log.h"
#include "platform/database/author.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/reader.h"
#include "schema/common/storage/table.h"
#include "schema/common/storage/writer.h"

using namespace qor_ns;

namespace sdb {

// Without a UID, a name part "R1\n2" whose told name is "R1" gives "R1"; in other cases the name
// part stays whole.
static SYS_String ClientNameIn(const StorageTable& table, iStorageItem& item)
{
    const auto uid = UIDIn(item);
    const SYS_String name(std::string(ItemPath(table, item.ViewName()).NameWithout(uid)));
    const SYS_String told = NameIn(table, item);
    return !uid && name.starts_with(told + "\n") ? told : name; // a number may stand behind it
}

// Has clients know an object as its inherited item says, with the owner that the item's name tells.
static void LearnClientPath(const StorageTable& table, iDBObject& object, iStorageItem& item, DesignFinder& finder)
{
    const auto told = ItemPath(table, item.ViewName()).owner;
    const bool isToCome = told && finder.Item(told->type, told->item);
    const iDBObject* owner = told ? finder.Find(*told, isToCome) : nullptr;
    if (!IsKnownToClients(object) || SDBAIF::IsUIDLocked(object)) // then clients tell it themselves
        return;
    const SYS_String name = ClientNameIn(table, item);
    // An empty ClientNameID stands for the name in the object's path, so the property is set only
    // where the item's name differs from what clients know.
    SYS_String knownName;
    if (object.GetProp(&SDBAIF::ClientNameID(), knownName);
        name != (knownName.empty() ? NameInPath(table, object) : knownName))
        object.SetProp(&SDBAIF::ClientNameID(), name);
    // The name of a pin begins with that of the component to which its client has given it.
    const iDBObject* const present = table.qualifier ? object.GetParent(table.qualifier) : nullptr;
    // For "U1.3" the last dot is at 2, so "U1" is sought below. If that search gives null, the
    // method ends and the known owner stays.
    const std::size_t end = name.rfind('.');
    if (present && end != name.npos && !name.starts_with(StoredName(*present) + ".")) {
        const SDBAIF::Authorship library(SDBAIF::Author::Library);
        owner = object.GetDatabase()->GetByKnownName(present->GetTypeID(), name.substr(0, end).c_str());
    }
    if (!owner)
        return;
    if (owner != SavedOwnerOf(table, object))
        return SetClientOwner(object, *owner);
    // Whatever has spoken of the object before its own item has made it without an owner.
    if (int known = 0; object.GetProp(&SDBAIF::ClientOwnerID(), known, 1) && known)
        object.SetProp(&SDBAIF::ClientOwnerID(), 0, 1);
}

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
    const auto finder = m_database->m_storage->Finder(section.GetParent());
    const std::unique_ptr<Handle> object(m_table.type.makeHandle());
    ForChildren(section, [&](iStorageItem& item) {
        if (!IsDeleted(item))
            return LoadObject(item, *object);
        // Registered even if no such object is there, because Save hands the deletions to
        // NameItems.
        m_database->m_storage->deletions.Register(m_table.type, item.GetName(), false);
        if (FindObject(&item, *object)) {
            LogObject("Deleting", *object);
            object->Delete();
        }
    });
    // Parents may still change here, and Rename can put a parent's name in front of a new name, so
    // it has to come last. Renamings that are refused stay in the list of m_storage and are tried
    // again with the next section.
    finder->CatchUp();
    Renamings& renamings = m_database->m_storage->renamings;
    renamings.splice(renamings.end(), finder->renamings);
    Rename(renamings);
}

void StorageLoader::LoadObject(iStorageItem& item, Handle& object)
{
    const auto finder = m_database->m_storage->Finder(RootAbove(item));
    const bool isNew = !FindObject(&item, object);
    if (isNew) {
        if (!finder->Makes(m_table, item))
            return;
        CreateObject(object);
        LogObject("Created", object);
    }
    if (!object.IsValid())
        return;
    // Comes before LoadProperties, since the reader compares the item last read for the object
    // with this one.
    finder->Assign(m_table.type, *object.GetHandle(), item.GetName());
    if (const SYS_String key = item.GetStringAttribute("key"); !key.empty())
        m_database->m_storage->decisions.ownKeys.Enter(*object.GetHandle(), key);
    LogObject("Loading", object);
    LoadProperties(object, &item);
    if (item.IsInherited() && object.IsValid()) {
        if (isNew)
            object.GetHandle()->SetMadeByHost(false);
        LearnClientPath(m_table, *object.GetHandle(), item, *finder);
    }
    if (DBG::LoggingStarted())
        DBG::LogMessage("Loader: End loading object");
}

// Can be called by itself, outside of Load, so it sets the author and brackets the changes with
// AsOne on its own.
void StorageLoader::LoadProperties(Handle& object, iStorageItem* item)
{
    if (!item || !m_database || !object.IsValid())
        return;
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    m_database->GetObject()->AsOne(
        [&] { ReadObject(m_table, object, *item, *m_database, *m_database->m_storage->Finder(RootAbove(*item))); });
}

// After a failed search the handle is no longer valid; without an item or a root, or for a type
// that isn't found by name, it keeps what it had.
bool StorageLoader::FindObject(iStorageItem* item, Handle& object)
{
    if (!item || !RootOf(m_database) || !m_table.isFoundByName)
        return false;
    object.SetHandle(m_database->m_storage->Finder(RootAbove(*item))->Find(m_table.type, *item));
    return object.IsValid();
}

// Does nothing for a type that isn't found by name, so the caller has to test the handle.
void StorageLoader::CreateObject(Handle& object)
{
    if (m_table.isFoundByName)
        object.Create(m_database);
}

void StorageLoader::Save(iStorageItem* root, bool modifiedOnly)
{
    if (!root || !RootOf(m_database))
        return;
    // GetObjectId asks for the names given here, so no section may be saved before.
    m_database->GetObject()->AsOne(
        [&] { NameItems(*m_database, *root, modifiedOnly, m_database->m_storage->deletions); });
    SaveSection(*root, modifiedOnly);
}

void StorageLoader::SaveSection(iStorageItem& root, bool modifiedOnly)
{
    const TypeFacts& type = m_table.type;
    if (!type.section || type.saves == TypeFacts::Saves::Nothing)
        return;
    // A full save begins with a new section, so the items of objects that are gone vanish with the
    // old one. A partial save, or a type that comes back, writes into the section that is there.
    iStorageItem* const former = modifiedOnly || m_table.comesBack ? nullptr : root.GetChild(type.id->key);
    if (former)
        former->Remove();
    if (m_table.comesBack)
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
    // The object isn't to be saved: a partial save also removes the item that it had before.
    if (itemName.empty()) {
        // In a full save, the item may be another object's by now.
        if (iStorageItem* former = modifiedOnly ? ItemIn(&section, LastItem(*object.GetHandle())) : nullptr)
            former->Remove();
        return;
    }
    iStorageItem& item = *section.GetChild(itemName.c_str(), true);
    SaveProperties(object, &item, modifiedOnly);
    // Where a name has no child item, the object's item alone tells of it.
    if (!item.HasContent() && !(m_table.name && object.IsModified(m_table.name->id)))
        item.Remove();
}

void StorageLoader::SaveProperties(Handle& object, iStorageItem* item, bool modifiedOnly)
{
    if (!item)
        return;
    ItemNames names;
    WriteObject(m_table, object, *item, modifiedOnly, names);
    SYS_String key;
    if (m_database && object.IsValid())
        key = m_database->m_storage->decisions.ownKeys.ToldIn(*item, *object.GetHandle());
    // Set only if it differs, so an item without a key isn't given an empty one.
    if (key != item->GetStringAttribute("key"))
        item->SetStringAttribute("key", key);
    // Only a partial save clears the mark; a full save leaves it as it was.
    if (modifiedOnly)
        object.SetChanged(0);
}

SYS_String StorageLoader::GetObjectId(const Handle& object)
{
    return object.IsValid() ? ItemOf(m_table, *object.GetHandle()) : SYS_String();
}

} // namespace sdb
