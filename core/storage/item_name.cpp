#include "core/storage/item_name.h"

#include <mutex>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

// A property of no type. It is locked once the object has been loaded.
static DBUID itemName{"?Item\nItemName"};

void DeclareItemName(iDatabase& database)
{
    static std::once_flag numbered;
    std::call_once(numbered, [&] { database.AssignID(&itemName); });
    database.DeclareTransient(&itemName);
}

SYS_String ItemName(const iDBObject& object)
{
    SYS_String name;
    object.GetProp(&itemName, name);
    return name;
}

SYS_String LoadedItemName(const iDBObject& object)
{
    bool wasLoaded = false;
    object.GetFlag(&DBUID_Locked, itemName.id, wasLoaded);
    return wasLoaded ? ItemName(object) : SYS_String();
}

void SetSavedItemName(iDBObject& object, const SYS_String& name)
{
    object.SetProp(&itemName, name);
}

void SetLoadedItemName(iDBObject& object, const SYS_String& name)
{
    object.SetProp(&itemName, name);
    object.SetFlag(&DBUID_Locked, itemName.id, !name.empty());
}

} // namespace sdb
