#pragma once

#include "platform/database/handle.h"
#include "schema/common/value.h"

class SDB_Database;

namespace sdb {

using qor_ns::SYS_Box;
using qor_ns::SDBAIF::iGeomConvertor;
using qor_ns::SDBAIF::iGeomIter;
using qor_ns::SDBAIF::iGeomLayer;
using qor_ns::SDBAIF::iInputGeomIter;
using SYSDB::External::cHandle;
using SYSDB::External::cInterface;

// The ids of a link between objects. Both ends hold the link objects as children.
struct Links {
    const DBUID& near; // under which this end holds them
    const DBUID& far;  // under which the other end does
    const DBUID& type;
};

// Null without a database, or before it is attached.
qor_ns::SDBAIF::iDatabase* RootOf(const SDB_Database* database);

// The name by which the database finds the object, whatever its concrete handle answers.
SYS_String StoredName(const iDBObject& object);

// Makes the link object between two objects.
iDBObject* Link(const Links& links, iDBObject& object, iDBObject& other);
// Those between two objects, in the order in which the first one holds them. The one that has fewer links is asked.
std::vector<iDBObject*> LinksBetween(const Links& links, const iDBObject& object, const iDBObject& other);

// The operations that the handles of all types have. A type publishes its own.
//
// An empty handle is safe to use: getters answer the default, and setters answer true and change nothing. An iteration
// starts with an empty handle and ends with one.
class Handle : public cInterface {
public:
    using SYS_Point = qor_ns::SYS_Point;
    using SYS_String = qor_ns::SYS_String;

    virtual const TypeFacts& GetFacts() const = 0;

    // Makes a new object of the type. Nothing of it counts as modified yet.
    void Create(const SDB_Database* database);
    void Delete();
    int GetFirst(const SDB_Database* database);
    int GetNext(const SDB_Database* database);
    int GetPrev(const SDB_Database* database);

    int GetType() const { return GetFacts().id->id; }
    SYS_String GetTypeTitle() const { return GetFacts().id->key; }
    // Names the object in log lines.
    SYS_String GetLogString() const;

    // The flags of a property, a relation or, without either, the whole object.
    int IsLocked(const DBUID* id = nullptr) const;
    int IsModified(const DBUID* id = nullptr) const;
    int IsChanged(const DBUID* id = nullptr) const;
    int IsInherited(const DBUID* id = nullptr) const;
    void SetModified(int value, const DBUID* id = nullptr);
    void SetChanged(int value, const DBUID* id = nullptr);
    void SetInherited(int value, const DBUID* id = nullptr);
    // Locking and unlocking something modifies it, and it isn't inherited any more. An inherited lock can't be taken
    // off.
    void SetLocked(int value, const DBUID* id = nullptr);

    // The object's own shape and those of the children that belong to it.
    bool GetExtents(SYS_Box* box) const override;

    // These do for an object of any type what the type's own operations do, by its tables.
    Value GetValue(const PropertyFacts& property, int index = 0) const;
    bool SetValue(const PropertyFacts& property, const Value& value, int index = 0);
    // Whether SetValue would take it.
    bool Accepts(const PropertyFacts& property, const Value& value) const;
    // The value is of the property's kind.
    template <class V> bool Assign(const PropertyFacts& property, const V& value, int index = 0)
    {
        if (property.set)
            return property.set(*this, value);
        return !property.isStored || Write(*property.id, value, index);
    }
    bool FindByUID(std::int64_t uid, const SDB_Database* database) { return GetByUID(uid, database); }
    // Refers to the object if it is of the handle's type, and else to none.
    bool Reach(void* object);

protected:
    using cInterface::cInterface;

    // Types with a UID.
    bool GetUID(std::int64_t& uid) const;
    bool SetUID(std::int64_t uid);
    bool GetByUID(std::int64_t uid, const SDB_Database* database);

    // Types with geometry. With a layer, only the shapes on it are added.
    void GetFullGeometry(iGeomConvertor* convertor, iGeomLayer** layer = nullptr) const;
    bool AddDrawingParameters(const DBUID* key);
    bool RemoveDrawingParameters(const DBUID* key);
    bool GetDrawingParameters(qor_ns::SDBAIF::iDrawingParameters::EVisibility& visibility, int& a, int& b, int& c,
                              int key) const;
    // Types with a shape of their own. Getting it releases what the pointers still hold: plain ones have to be null.
    bool GetGeometry(iGeomIter** shape, iGeomLayer** layer = nullptr) const;
    void SetGeometry(iInputGeomIter* shape, iGeomLayer* layer, const DBUID* key);
    void RemoveGeometry();

    // Types that take objects for the run of the program.
    bool AddAttachment(const DBUID* key, qor_ns::SCL::iObject* attachment);
    qor_ns::SCL::iObject* GetAttachment(const DBUID* key) const;
    bool RemoveAttachment(const DBUID* key);

    // For setters that write several values: listeners hear of them together, and what they throw interrupts nothing.
    // An empty handle has nothing to write to.
    template <class Do> void AsOne(Do write)
    {
        if (iDBObject* const object = GetHandle())
            object->GetDatabase()->AsOne(write);
    }

    // Properties. The names below are none that a type can have for an operation of its own.
    template <class V> V Read(const DBUID& property, V value = V(), int index = 0) const
    {
        if (const iDBObject* object = GetHandle())
            ForParts(value,
                     [&](auto& part, int offset) { ReadPart(*object, property, part, index * PartCount<V> + offset); });
        return value;
    }
    template <class V> bool Write(const DBUID& property, const V& value, int index = 0)
    {
        iDBObject* const object = GetHandle();
        if (!object)
            return true;
        Written done;
        const auto write = [&] {
            ForParts(value, [&](const auto& part, int offset) {
                WritePart(*object, property, part, index * PartCount<V> + offset, done);
            });
            if (SendsChange<V> && done.changed)
                Notify(&property, qor_ns::SDBAIF::PropertyChanged);
        };
        if constexpr (SendsChange<V>)
            AsOne(write);
        else
            write();
        return !done.failed;
    }

    // Names that begin with that of the parent in a relation and a point. SetQualifiedName puts the beginning there; it
    // stores nothing and answers 0 when another object of the type bears the name.
    int SetQualifiedName(const DBUID& property, const DBUID& relation, const SYS_String& name);
    std::optional<SYS_String> QualifiedName(const DBUID& relation, const SYS_String& name) const;
    SYS_String UnqualifiedName(const DBUID& relation) const;

    // Relations in which this object is the parent.
    void AddChild(const DBUID& relation, cHandle& child);
    void RemoveChild(const DBUID& relation, cHandle& child);
    bool HasChild(const DBUID& relation, const cHandle& child) const;
    std::int64_t CountChildren(const DBUID& relation) const;
    bool NextChild(const DBUID& relation, cHandle* child) const;
    bool ChildByName(const DBUID& relation, cHandle* child, const char* name) const;
    // For relations that are filled by position.
    bool PutChild(const DBUID& relation, cHandle& child, std::uint64_t position);
    bool RemovePlaced(const DBUID& relation, cHandle& child);
    bool RemoveChildAt(const DBUID& relation, std::uint64_t position);
    bool ChildAt(const DBUID& relation, cHandle* child, std::uint64_t position) const;
    bool NextPlaced(const DBUID& relation, cHandle* child) const;
    // For relations with a single child. Where it may be of several types, it is found as one of its own.
    bool SetSingle(const DBUID& relation, cHandle& child);
    bool Single(const DBUID& relation, cHandle* child) const;
    int SingleType(const DBUID& relation) const;

    // Relations in which it is the child. Where the parent may be of any type, any handle takes it.
    bool Parent(const DBUID& relation, cHandle* parent) const;
    int ParentType(const DBUID& relation) const;
    void LeaveParent(const DBUID& relation);
    // The end of a link. An empty link has none, and empties the argument.
    bool End(const DBUID& relation, cHandle* end) const;

    // Relations through link objects.
    void AddLink(const Links& links, cHandle& other, Handle* link);
    void DeleteLink(Handle& link);
    void DeleteLinkTo(const Links& links, const cHandle& other);
    void DeleteAllLinks(const Links& links);
    bool LinkTo(const Links& links, const cHandle& other, cHandle* link) const;
    bool NextLink(const Links& links, cHandle* other, cHandle* link) const;

private:
    int Flag(const DBUID& flag, const DBUID* id) const;
    void SetFlag(const DBUID& flag, int value, const DBUID* id);
};

} // namespace sdb
