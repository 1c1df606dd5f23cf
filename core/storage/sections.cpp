/*
 * Passes the database's storage calls on to m_storage, after turning the id or schema name of a
 * type into its TypeFacts. A save or load without a tree or a design does nothing. A load sees to
 * it that there is a stackup with layers before the tree is read.
 */
#include "core/database.h"
#include "core/default_stackup.h"
#include "core/storage/storage.h"
#include "platform/database/author.h"

#include <algorithm>

using namespace qor_ns;
using sdb::TypeFacts;

void SDB_Database::Save(SCL::iStorageItem* root, bool modifiedOnly)
{
    if (root && GetObject())
        m_storage->Save(*root, modifiedOnly);
}

void SDB_Database::Load(SCL::iStorageItem* root)
{
    // Listeners may change anything, the very tree too, so they hear of a load only when it is over.
    if (root && GetObject())
        GetObject()->AsOne([&] { LoadAtOnce(*root); });
}

void SDB_Database::LoadAtOnce(SCL::iStorageItem& root)
{
    // Needs a name: an unnamed temporary would end at once and not cover the changes below.
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    // The shapes would be dropped, and the next save would erase them. The design may have layers of the default name.
    if (!m_stackup)
        SetGeomStackup(sdb::DefaultStackupName, std::uint64_t(-1));
    // This also fills a stackup made just above. Any count but 0 stays, so a design with 4 layers
    // keeps its 4.
    if (m_stackup && m_stackup->GetGeomLayerCount() == 0)
        m_stackup->SetGeomLayerCount(sdb::DefaultLayerCount);
    m_storage->Load(root);
}

bool SDB_Database::LoadWaiting()
{
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    return m_storage->decisions.LoadWaiting();
}

void SDB_Database::SetLastingUIDs(bool areLasting, const DBUID* type)
{
    // Without a type, the setting goes to every type.
    for (const TypeFacts* each : sdb::AllTypes)
        if (!type || each->id->id == type->id) {
            if (areLasting)
                m_storage->withLastingUIDs.insert(each);
            else
                m_storage->withLastingUIDs.erase(each);
        }
}

bool SDB_Database::HasLastingUIDs(const DBUID* type) const
{
    const TypeFacts* const facts = type ? sdb::TypeOf(type->id) : nullptr;
    // A type that has lasting UIDs by its facts keeps them, even after SetLastingUIDs was called
    // with false.
    return facts && (facts->hasLastingUIDs || m_storage->withLastingUIDs.contains(facts));
}

void SDB_Database::RegisterDeletion(const char* type, const char* object, bool isDeleted)
{
    if (const TypeFacts* facts = sdb::TypeNamed(type ? type : ""))
        m_storage->RegisterDeletion(*facts, object, isDeleted);
}

bool SDB_Database::HasRegisteredDeletions(const char* type) const
{
    const TypeFacts* const facts = sdb::TypeNamed(type ? type : "");
    return facts && m_storage->deletions.HasAny(*facts);
}

bool SDB_Database::IsDeletedByHost(const DBUID* type, std::int64_t uid) const
{
    // Unlike the overload with a name, this needs a type that isn't null and that TypeOf knows. A
    // void deletion doesn't count.
    const sdb::Deletions::Deletion* const deletion = m_storage->deletions.WithUID(*sdb::TypeOf(type->id), uid);
    return deletion && !deletion->isVoid;
}

bool SDB_Database::IsDeletedByHost(const DBUID* type, const SYS_String& name, SDBAIF::iDBObject* owner) const
{
    const TypeFacts* const facts = type ? sdb::TypeOf(type->id) : nullptr;
    return facts && m_storage->deletions.Holds(*facts, name, owner);
}

void SDB_Database::SaveDeleted(const DBUID* type, SCL::iStorageItem* root) const
{
    const TypeFacts* const facts = type ? sdb::TypeOf(type->id) : nullptr;
    if (facts && root)
        m_storage->SaveDeleted(*facts, *root);
}

void SDB_Database::OnDeletion(int /*event*/, void* object)
{
    // The cast adjusts nothing, so the pointer must have been one to iDBObject when it became
    // void.
    m_storage->OnDeleted(*static_cast<SDBAIF::iDBObject*>(object));
}
