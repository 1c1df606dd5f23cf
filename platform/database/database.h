#pragma once

#include "platform/core/collection.h"
#include "platform/database/handle.h"

#include <map>

namespace qor_ns {
class SCC_PropNode;
}

namespace SYSDB::External {

using cGeomLayer = qor_ns::SDBAIF::iGeomLayer;
using cGeomStackup = qor_ns::SCL::cSharedPtr<qor_ns::SDBAIF::iGeomStackup>;

// A layer's own view of a design: it is attached to the design's root, and the layer says what it knows of its types.
class cDatabase : public qor_ns::SDBAIF::iDBObject,
                  public qor_ns::SCL::tRefCounted<qor_ns::SCL::iRefCounted>,
                  public qor_ns::SCL::tEvent<qor_ns::SCL::iEvent> {
public:
    using DBUID = qor_ns::SDBAIF::DBUID;

    cDatabase() = default;
    cDatabase(const cDatabase&) = delete;
    ~cDatabase() override;

    virtual void Attach(qor_ns::SDBAIF::iDatabase* root, qor_ns::SDBAIF::iIDSet* ids);
    // The root; null before it is attached.
    qor_ns::SDBAIF::iDatabase* GetObject() const { return m_root.get(); }

    // Numbers a schema id that is made at run time; an unknown key only when asked to.
    bool InitID(DBUID* id, bool create);
    // Tells only of deletions, and of what is said with Notify, as by the setters of points and lengths. Who wants to
    // hear of new objects and all changes listens to a collection of them.
    void AddListener(qor_ns::SCL::iListener* listener, const DBUID* type);
    // Neither the mask nor the flag keeps an event away; each one comes with a mask of its own.
    void AddListener(qor_ns::SCL::iListener* listener, const qor_ns::SCL::iEventMask* /*mask*/, const DBUID* type,
                     bool /*flag*/)
    {
        AddListener(listener, type);
    }
    using tEvent::AddListener;

    qor_ns::SDBAIF::iDBObject* Create(const DBUID* type);
    bool GetByUID(const DBUID* type, std::int64_t uid, cHandle& handle) const;
    bool GetNextUID(const DBUID* type, std::int64_t& uid);
    // The base name, or else the base name with the first number from the counter on that no object of the type bears.
    bool GetUniqueName(qor_ns::SYS_String& name, const DBUID* type, const char* base, std::int64_t& counter) const;
    virtual void Clear();
    bool GetGeomStackup(const char* name, cGeomStackup& stackup, bool create);

    // The selected and the highlighted objects of a type, as live collections. Adding an object there selects it, and
    // removing it or clearing the collection deselects.
    qor_ns::SCL::cCollection* GetSelector(const DBUID* type);
    qor_ns::SCL::cCollection* GetHighlighter(const DBUID* type);

    // The types and relations that this layer knows; null for any other id.
    virtual int GetTypesCount() const;
    virtual const DBUID* GetRelationshipParentID(const DBUID* /*relation*/) const { return nullptr; }
    virtual const DBUID* GetRelationshipChildID(const DBUID* /*relation*/) const { return nullptr; }
    virtual qor_ns::SCC_PropNode* GetPropList(const DBUID* /*type*/) const { return nullptr; }
    virtual const DBUID* GetSelectionPropId(const DBUID* /*type*/) const { return nullptr; }
    virtual const DBUID* GetHighlightPropId(const DBUID* /*type*/) const { return nullptr; }

    qor_ns::SDBAIF::iDatabase* GetDatabase() const override { return GetObject(); }
    std::int64_t GetCount(const DBUID* type) const override;

protected:
    // A new collection of all objects of the type.
    virtual qor_ns::SCL::cCollection* CreateSelector(const DBUID* /*type*/) { return nullptr; }

private:
    qor_ns::SCL::cCollection* MarkedBy(const DBUID* property, const DBUID* type);

    qor_ns::SCL::cSharedPtr<qor_ns::SDBAIF::iDatabase> m_root;
    std::map<int, qor_ns::SCL::cSharedPtr<qor_ns::SCL::cCollection>> m_marked; // by property
};

} // namespace SYSDB::External
