/*
 * Finds the owner of an attribute and decides from the UID and the owner's storage table whether a
 * load could recognise the attribute.
 */
#include "core/storage/attributes.h"

#include "platform/database/object.h"
#include "platform/database/uid.h"
#include "schema/common/storage/table.h"
#include "schema/ids.h"

namespace sdb {

bool IsAttribute(const TypeFacts& type)
{
    return type.id == &SchemaIds::DBUID_GoAttribute;
}

iDBObject* OwnerOfAttribute(const iDBObject& object)
{
    // Looked up at the first call only, then shared by all later ones.
    static const DBUID* const anyOwner = StorageTable::Of(*TypeNamed("GoAttribute")).Find("Parent")->id;
    return object.GetParent(anyOwner);
}

bool IsTransientAttribute(const iDBObject& object)
{
    iDBObject* const owner = OwnerOfAttribute(object);
    if (const auto uid = SavedUID(object); !owner || (uid && *uid < qor_ns::SDBAIF::FirstOwnUID))
        return false;
    const StorageTable& table = StorageTable::Of(*owner);
    // An owner without a name counts as lost even if its type comes back.
    return !table.comesBack || table.NameOf(*owner).c_str()[0] == '\0';
}

} // namespace sdb
