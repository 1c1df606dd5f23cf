#include "core/database.h"
#include "core/default_stackup.h"
#include "core/storage/finder.h"
#include "platform/database/author.h"
#include "schema/common/storage/loader.h"
#include "schema/common/storage/table.h"

using namespace qor_ns;
using sdb::TypeFacts;

void SDB_Database::Save(SCL::iStorageItem* root, bool modifiedOnly)
{
    if (!root || !GetObject())
        return;
    m_items.NameItems(*root, modifiedOnly);
    for (const TypeFacts* type : sdb::AllTypes)
        if (!modifiedOnly || type->saves != TypeFacts::Saves::OnlyInFull)
            sdb::StorageLoader(this, *type).SaveSection(*root, modifiedOnly);
}

void SDB_Database::Load(SCL::iStorageItem* root)
{
    // Listeners may change anything, the very tree too, so they hear of a load only when it is over.
    if (root && GetObject())
        GetObject()->AsOne([&] { LoadSections(*root); });
}

void SDB_Database::LoadSections(SCL::iStorageItem& root)
{
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    // The shapes would be dropped, and the next save would erase them. The design may have layers of the default name.
    if (!m_stackup)
        SetGeomStackup(sdb::DefaultStackupName, std::uint64_t(-1));
    if (m_stackup && m_stackup->GetGeomLayerCount() == 0)
        m_stackup->SetGeomLayerCount(sdb::DefaultLayerCount);

    const auto finder = m_items.Finder(&root); // one for all sections
    SCL::iStorageItem* section;
    for (SCL::tHandle<void> cursor; root.GetNextChild(cursor, &section);)
        if (const TypeFacts* type = sdb::TypeNamed(section->ViewName()); type && type->section)
            sdb::StorageLoader(this, *type).Load(section);
    for (const TypeFacts* type : sdb::AllTypes)
        if (type->loaded)
            type->loaded(*this);
}

void SDB_Database::RegisterDeletion(const char* type, const char* object, bool isDeleted)
{
    m_items.RegisterDeletion(type, object, isDeleted);
}

bool SDB_Database::HasRegisteredDeletions(const char* type) const
{
    return !m_items.Deletions(type).empty();
}

bool SDB_Database::IsDeletedByHost(const DBUID* type, const SYS_String& name, SDBAIF::iDBObject* owner) const
{
    return type && m_items.IsDeletedByHost(*type, name, owner);
}

void SDB_Database::SaveDeleted(const DBUID* type, SCL::iStorageItem* root) const
{
    if (type && root)
        m_items.SaveDeleted(*type, *root);
}

void SDB_Database::OnDeletion(int /*event*/, void* object)
{
    m_items.OnDeleted(*static_cast<SDBAIF::iDBObject*>(object));
}
