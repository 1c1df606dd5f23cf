/*
 * Keeps the names of deleted objects by type and writes them into a save as items marked
 * "deleted". Names come in by registration or from the deletion event of an inherited object.
 */
#include "core/database.h"

using namespace qor_ns;

void SDB_Database::RegisterDeletion(const char* type, const char* object, bool isDeleted)
{
    if (isDeleted)
        m_deletions[type].insert(object);
    else
        m_deletions[type].erase(object);
}

bool SDB_Database::HasRegisteredDeletions(const char* type) const
{
    const auto names = m_deletions.find(type);
    // Erasing the last name leaves an empty set behind, so finding the type isn't enough.
    return names != m_deletions.end() && !names->second.empty();
}

void SDB_Database::SaveDeleted(const DBUID* type, SCL::iStorageItem* root) const
{
    const auto names = m_deletions.find(type->key);
    if (names == m_deletions.end())
        return;
    // A name that an object bears again stays registered but isn't written. The section is made
    // only once there is a name to write.
    for (const std::string& name : names->second)
        if (!GetObject()->GetByName(type, name.c_str()))
            root->GetChild(type->key, true)->GetChild(name.c_str(), true)->SetIntAttribute("deleted", 1);
}

void SDB_Database::OnTypeEvent(int event, void* data)
{
    if (event != SDBAIF::ObjectDeleted)
        return;
    const auto* const object = static_cast<SDBAIF::iDBObject*>(data);
    bool isInherited = false;
    // Anything but a clear yes counts as not inherited.
    if (object->GetFlag(&SDBAIF::DBUID_Inherited, SDBAIF::WholeObject, isInherited) != 1 || !isInherited)
        return;
    SYS_String name;
    object->GetName(name);
    RegisterDeletion(object->GetTypeID()->key, name.c_str(), true);
}
