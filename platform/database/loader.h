#pragma once

#include "platform/core/storage_item.h"
#include "platform/database/handle.h"

namespace qor_ns::SDBAIF {

// Keeps the objects of one type in a section of a storage tree.
class iLoader {
public:
    virtual ~iLoader() = default;
    virtual void Load(SCL::iStorageItem* section) = 0;
    // Writes the section below the root: whole, or only what was modified.
    virtual void Save(SCL::iStorageItem* root, bool modifiedOnly) = 0;
};

// Turns the text of a stored shape into what the database keeps of it, which is the same for equal shapes. False, and
// nothing changed, when the text isn't that of a shape.
bool ShapeFromText(const char* text, std::string& shape);

} // namespace qor_ns::SDBAIF

namespace SYSDB::External {

class cLoader : public qor_ns::SDBAIF::iLoader {
public:
    // The object's shape and its layer's number, "LayerId". Without a shape the item says so, which counts over an
    // inherited one.
    static void SaveGeometry(qor_ns::SCL::iStorageItem* item, const cHandle& handle);
    // A text that is no shape leaves the object as it is.
    static void LoadGeometry(qor_ns::SCL::iStorageItem* item, const cHandle& handle, qor_ns::SDBAIF::iGeomLayer* layer);
};

} // namespace SYSDB::External
