#pragma once

#include "platform/core/attempts.h"
#include "platform/core/counted.h"
#include "platform/core/event.h"
#include "platform/core/string.h"
#include "platform/database/geometry.h"
#include "platform/database/schema_id.h"

#include <cstdint>

namespace qor_ns::SDBAIF {

class iDatabase;
class ListDecisions;

// The flags of a property, a relation, a shape or a whole object.
extern const DBUID DBUID_Locked;
extern const DBUID DBUID_Inherited;
extern const DBUID DBUID_Changed;
extern const DBUID DBUID_Modified;

extern const DBUID DBUID_UID;
extern const DBUID DBUID_Geometry; // indexes the flags of an object's shape

// Addresses the flags of the whole object.
constexpr int WholeObject = -1;

enum EEvent {
    // Sent while the object is still whole. An object that goes during an operation is known only by its address: see
    // AsOne.
    ObjectDeleted = 0x60000001,
    PropertyChanged = 0x60000002,
    AnythingChanged = 0x60000003,
};

struct iDrawingParameters {
    enum class EVisibility { Default, Visible, Hidden };
};

// One object of the design database: its values, flags, relations and shape, all addressed by schema id.
//
// An operation that an object does not have answers nothing (null, false or 0), and so do all operations of a deleted
// object. A write answers above 0 when something changed, 0 when nothing did, and below 0 for an error.
class iDBObject : public SCL::iObject {
public:
    virtual const DBUID* GetTypeID() const { return nullptr; }
    virtual iDatabase* GetDatabase() const { return nullptr; }
    virtual bool GetUID(std::int64_t& /*uid*/) const { return false; }
    virtual bool SetUID(std::int64_t /*uid*/) { return false; }
    // The property Name; an object of a type without one has a unique name that never changes.
    virtual void GetName(SYS_String& name) const { name.clear(); }
    // The lowest n from 1 on for which no other object of the type is named "<name>_(n)".
    virtual std::int64_t GetFreeNumber(const SYS_String& /*name*/) const { return 0; }
    // From 1 on, and never the same for two objects of the type until the design is cleared.
    virtual std::int64_t GetCreationNumber() const { return 0; }
    virtual void Delete() {}
    // Whether the host and its users have made the object. All others come from a client, or from what the library has
    // derived.
    virtual bool IsMadeByHost() const { return false; }
    virtual void SetMadeByHost(bool /*isMade*/) {}

    // Values, by property and value index. A read leaves the value untouched when there is none of its kind.
    virtual bool GetProp(const DBUID* /*property*/, bool& /*value*/, int /*index*/ = 0) const { return false; }
    virtual bool GetProp(const DBUID*, std::int16_t&, int = 0) const { return false; }
    virtual bool GetProp(const DBUID*, std::int32_t&, int = 0) const { return false; }
    virtual bool GetProp(const DBUID*, std::int64_t&, int = 0) const { return false; }
    virtual bool GetProp(const DBUID*, double&, int = 0) const { return false; }
    virtual bool GetProp(const DBUID*, SYS_String&, int = 0) const { return false; }
    virtual int SetProp(const DBUID* /*property*/, bool /*value*/, int /*index*/ = 0) { return -1; }
    virtual int SetProp(const DBUID*, std::int16_t, int = 0) { return -1; }
    virtual int SetProp(const DBUID*, std::int32_t, int = 0) { return -1; }
    virtual int SetProp(const DBUID*, std::int64_t, int = 0) { return -1; }
    virtual int SetProp(const DBUID*, double, int = 0) { return -1; }
    virtual int SetProp(const DBUID*, const SYS_String&, int = 0) { return -1; }
    int SetProp(const DBUID* property, const char* value, int index = 0)
    {
        return SetProp(property, SYS_String(value), index);
    }

    // Flags, by the low 16 bits of the id that they belong to, or WholeObject. 1 when found, as on every live object.
    virtual int GetFlag(const DBUID* /*flag*/, int /*index*/, bool& /*value*/) const { return 0; }
    virtual void SetFlag(const DBUID* /*flag*/, int /*index*/, bool /*value*/) {}

    // Relations. Position -1 appends; any other counts only in relations that are filled by position.
    virtual int Include(const DBUID* /*relation*/, iDBObject* /*child*/, std::int64_t /*position*/ = -1) { return -1; }
    // Takes out the child, or, without one, whoever is at the position.
    virtual int Exclude(const DBUID* /*relation*/, iDBObject* /*child*/, std::int64_t /*position*/ = -1) { return -1; }
    virtual int IsIncluded(const DBUID* /*relation*/, const iDBObject* /*child*/) const { return 0; }
    virtual iDBObject* GetParent(const DBUID* /*relation*/) const { return nullptr; }
    // The parents in a shared relation, from 0 on in the order in which they included the object.
    virtual iDBObject* GetParentAt(const DBUID* /*relation*/, std::int64_t /*number*/) const { return nullptr; }

    // The children in a relation. Those of a database are the objects of each type, in the order of their creation.
    virtual std::int64_t GetCount(const DBUID* /*id*/) const { return 0; }
    virtual iDBObject* GetChild(const DBUID* /*id*/, std::int64_t /*position*/) const { return nullptr; }
    // This passes over the free places of a relation that is filled by position.
    virtual iDBObject* GetMember(const DBUID* id, std::int64_t number) const { return GetChild(id, number); }
    virtual iDBObject* GetByName(const DBUID* /*id*/, const char* /*name*/) const { return nullptr; }
    // By the name that the present author knows. What a client says by name, it says by the names that it has sent,
    // whatever users have called the objects since.
    virtual iDBObject* GetByKnownName(const DBUID* id, const char* name) const { return GetByName(id, name); }
    // The neighbours in a relation, or among the objects of the type. Only in a shared relation does the parent
    // matter: without it, the first parent's children are walked.
    virtual iDBObject* GetNextPeer(const DBUID* /*id*/, const iDBObject* /*parent*/ = nullptr) const { return nullptr; }
    virtual iDBObject* GetPrevPeer(const DBUID* /*id*/, const iDBObject* /*parent*/ = nullptr) const { return nullptr; }
    // Whether the peer comes after this object.
    virtual bool IsBefore(const DBUID* /*id*/, const iDBObject* /*peer*/, const iDBObject* /*parent*/ = nullptr) const
    {
        return false;
    }

    // Tells what happens to those children or objects, by the events of a container; the data is the child. Null for an
    // id without a number. Listen to the source at once: it stays only as long as somebody does.
    virtual SCL::iEvent* ChangesOf(const DBUID* /*id*/) { return nullptr; }

    // The one shape. Getting it releases what the pointers still hold: plain ones have to be null. Setting it replaces
    // the old one; three nulls remove it.
    virtual bool GetShape(iGeomIter** /*shape*/, iGeomLayer** /*layer*/ = nullptr) const { return false; }
    virtual bool SetShape(iInputGeomIter* /*shape*/, iGeomLayer* /*layer*/, const DBUID* /*key*/) { return false; }

    // Objects kept for the run of the program. The database object owns them.
    virtual bool AddAttachment(const DBUID* /*key*/, SCL::iObject* /*attachment*/) { return false; }
    virtual SCL::iObject* GetAttachment(const DBUID* /*key*/) const { return nullptr; }
    virtual bool RemoveAttachment(const DBUID* /*key*/) { return false; }

    virtual bool AddDrawingParameters(const DBUID* /*key*/) { return false; }
    virtual bool RemoveDrawingParameters(const DBUID* /*key*/) { return false; }
    virtual bool GetDrawingParameters(iDrawingParameters::EVisibility&, int&, int&, int&, int /*key id*/) const
    {
        return false;
    }

    // Adds the ids of a null-terminated list to the mask.
    virtual void GetEventMask(const DBUID* const* /*ids*/, SCL::iEventMask& /*mask*/) const {}
    virtual void Notify(const SCL::iEventMask& /*mask*/, int /*event*/) {}
    // Whether somebody may hear of an event. Else none has to be made.
    virtual bool HasListeners() const { return true; }

    // Odd while the object lives, and never the same for two objects at one address: it tells a handle whether this is
    // still the object that it was attached to.
    std::uint32_t Generation() const { return GenerationAt(this); }
    // Also where an object of a design that is gone has been.
    __attribute__((no_sanitize("vptr"))) static std::uint32_t GenerationAt(const iDBObject* place)
    {
        return place->m_state & 0xFFFFF001;
    }

protected:
    std::uint32_t m_state = 1;
};

// How the database has to keep a relation: the layer above declares it, before objects use it.
struct RelationFacts {
    const DBUID* parentType = nullptr;
    bool shared = false;     // a child stands under each parent that includes it
    bool owned = false;      // children that no client gave a UID are deleted with their parent
    bool positioned = false; // filled by position, with gaps
    bool telling = false;    // the children answer other values when those of their parent change
    bool naming = false;     // they do when their parent gets another name
    bool within = false;     // the children's names count only within their parent
    // Relations of one kind and child type that share one parent and one set of flags. The first one's record reaches a
    // parent of any type, every other record only a parent of its own type.
    const DBUID* joinedWith = nullptr;
    // The children are link objects, deleted with either end. Both ends are marked under the first end's relation.
    const DBUID* firstEnd = nullptr;
    // Called when a child has changed its parent, in whatever way; a side without a parent is null.
    void (*moved)(iDBObject* child, iDBObject* from, iDBObject* to) = nullptr;

    bool operator==(const RelationFacts&) const = default;
};

// A set of geometry layers, numbered from 0.
class iGeomStackup : public SCL::iRefCounted {
public:
    virtual std::int64_t GetGeomLayerCount() const = 0;
    virtual void SetGeomLayerCount(std::int64_t count) = 0;
    // Null for a number outside the stackup.
    virtual iGeomLayer* GetGeomLayer(std::int64_t number) = 0;
};

// The root of one design's objects.
class iDatabase : public iDBObject, public iIDSet, public SCL::iRefCounted {
public:
    // Gives the id the number of its key, if that has one.
    virtual bool FindID(DBUID* id) const = 0;

    virtual iDBObject* Create(const DBUID* type) = 0;
    // Deletes every object.
    virtual void Clear() = 0;
    virtual iDBObject* GetByUID(const DBUID* type, std::int64_t uid) const = 0;
    // A UID that no client gives and no object of the type has.
    virtual bool GetNextUID(const DBUID* type, std::int64_t& uid) = 0;
    virtual int GetTypesCount() const = 0;
    virtual const DBUID* GetRelationshipChildID(const DBUID* /*relation*/) const { return nullptr; }

    virtual void DeclareRelation(const DBUID* relation, const RelationFacts& facts) = 0;
    // A property that no file keeps, such as a selection: changing it marks nothing as modified.
    virtual void DeclareTransient(const DBUID* property) = 0;
    // A property in which the library notes something for itself: no file keeps it, and writing it marks nothing and
    // tells nobody.
    virtual void DeclareNote(const DBUID* property) = 0;

    // The events about the objects of a type: the data is the object, the context the event mask or null. Deletions are
    // sent also while notifications are switched off. Null for an id without a number.
    virtual SCL::iEvent* EventsOf(const DBUID* type) = 0;
    // ObjectDeleted alone, always at once and before anybody else hears of it. For those who keep account of the
    // design: they change nothing that others can see.
    virtual SCL::iEvent* DeletionsOf(const DBUID* type) = 0;
    // Answers whether notifications were on before.
    virtual bool EnableNotifications(bool enable, bool notifyAll) = 0;
    // Tells all listeners that anything may have changed.
    virtual void NotifyAll() = 0;

    // Runs an operation that makes several changes. They go into all views at once. Listeners, who may change anything,
    // hear of them only afterwards, and of each object once. If one throws, the operation is complete, and the others
    // are told.
    template <class Do> void AsOne(Do operation)
    {
        ++m_operations;
        try {
            operation();
        } catch (...) {
            if (!--m_operations && m_hasNews)
                SCL::cAttempts().Try([&] { TellListeners(); });
            throw;
        }
        if (!--m_operations && m_hasNews) // last, as a listener may drop the last reference to the design
            TellListeners();
    }

    // On the lists that clients fill.
    virtual ListDecisions& GetListDecisions() = 0;

    // Null when there is none of the name and none is to be made.
    virtual iGeomStackup* GetGeomStackup(const char* name, bool create) = 0;

protected:
    int m_operations = 0;   // under way, one within the other
    bool m_hasNews = false; // that listeners are to be told once none is

private:
    virtual void TellListeners() = 0;
};

// A new, empty design database. The caller holds the first reference.
SCL::cSharedPtr<iDatabase> CreateDatabase();

} // namespace qor_ns::SDBAIF
