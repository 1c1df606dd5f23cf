#pragma once

#include "platform/database/store/schema.h"

#include <cstring>
#include <map>
#include <memory>
#include <string_view>

namespace qor_ns::SDBAIF {

class Design;
class Population;
class StoredText;

// The list of a parent's children in one relation, as it lies in the parent. See children.h.
struct ChildList {
    Space::Number list; // the only child itself, or a block
    std::uint32_t count;
    std::uint32_t used; // places, gaps included
};

// The parent of a child, and the child's place in the parent's list.
struct ParentLink {
    Space::Number parent;
    std::uint32_t place;
};

// The parents of a child in a shared relation: a block of links, in the order in which they included it.
struct ParentLinks {
    Space::Number links;
    std::uint32_t count;
};

struct StoredShape {
    Space::Number bytes; // a text
    std::uint32_t layer; // numbered by the design; 0 without one
    std::int32_t key;
};

// By object and key. An attachment leaves the table before it is destroyed, since it may then look for others.
using Attachments = std::map<std::pair<Space::Number, int>, std::unique_ptr<SCL::iObject>>;

// One object of the design: a head of 16 bytes, and behind it a body with only the fields that have been set.
//
// The head never moves. A body that outgrows the room behind the head moves to a block, whose number takes its place.
class Object final : public iDBObject {
public:
    enum State : std::uint32_t {
        Alive = 1,
        // The flags of the whole object, in the order of their ids.
        FirstFlag = 1 << 1,
        Moved = 1 << 5,
        SharesName = 1 << 6,
        SharesUID = 1 << 7,
        Leaving = 1 << 8, // being deleted
        MadeByHost = 1 << 9,
        FirstEpoch = 1 << 12,
    };

    Object(std::uint32_t epoch, Layout::Number layout) : m_layout(layout) { m_state = epoch * FirstEpoch | Alive; }

    // The living store object behind an interface, if it is one.
    static Object* From(const iDBObject* object)
    {
        if (!object || !Space::Contains(object) || !(object->Generation() & Alive))
            return nullptr;
        return static_cast<Object*>(const_cast<iDBObject*>(object));
    }
    static Object* At(Space::Number number) { return number ? Space::At<Object>(number) : nullptr; }
    Space::Number Number() const { return Space::NumberOf(this); }

    bool Is(State state) const { return m_state & state; }
    void Mark(State state, bool on) { m_state = on ? m_state | state : m_state & ~std::uint32_t(state); }
    inline Population& GetPopulation() const;
    inline int Type() const;
    inline Design& In() const;

    // Fields. A pointer into the body holds until the next field is added to the object.
    const Layout& Fields() const { return Layout::At(m_layout); }
    FieldSpot SpotOf(FieldKey key) const
    {
        const FieldSpot last = Schema::Of(key.Id()).lastSpot[int(key.InRole())].load(std::memory_order_relaxed);
        return last.layout == m_layout && !key.Index() ? last : Search(key);
    }
    template <class T> T* Find(FieldKey key) const
    {
        const FieldSpot spot = SpotOf(key);
        return spot.found ? reinterpret_cast<T*>(Body() + spot.offset) : nullptr;
    }
    template <class T> T* FindOrAdd(FieldKey key, Kind kind)
    {
        const Field* field = Fields().Find(key);
        if (!field)
            field = Add(key, kind);
        return field ? reinterpret_cast<T*>(Body() + field->offset) : nullptr;
    }
    char* Body() const
    {
        char* const body = reinterpret_cast<char*>(const_cast<Object*>(this) + 1);
        return Is(Moved) ? Space::At<char>(*reinterpret_cast<Space::Number*>(body)) : body;
    }

    template <class Visit> void ForEachField(Kind kind, Visit visit) const
    {
        Fields().ForEach([&](const Field& field) {
            if (field.kind == kind)
                visit(field);
        });
    }

    // The property Name; empty where the type has none.
    std::string_view Name() const;
    // The name by which clients know the object, if somebody else has renamed it.
    std::string_view ClientName() const;
    // Marks the id and the whole object as changed, and as modified if the host has changed them.
    void MarkChanged(int id);
    // Whether the library is completing the design, and the host has decided on this.
    bool IsSpared(int id) const;
    // To be called after a write that changes nothing: a value of the host that a client sends, too, is the client's
    // from then on.
    void MarkSame(int id);
    // An object that the host deletes is modified from then on, but none that goes together with it.
    void MarkDeleted(bool isForItself);
    // To be called before the object leaves a parent within which its name counts, or joins its first one.
    void KeepClientOwner();
    // Forgets where the shape lies, but keeps it.
    void LeaveLayer();
    void RemoveAttachments();
    // Gives back all that the object holds outside its page.
    void ReleaseFields();

    const DBUID* GetTypeID() const override;
    iDatabase* GetDatabase() const override;
    bool GetUID(std::int64_t& uid) const override;
    bool SetUID(std::int64_t uid) override;
    void GetName(SYS_String& name) const override;
    std::int64_t GetFreeNumber(const SYS_String& name) const override;
    std::int64_t GetCreationNumber() const override;
    void Delete() override;
    bool IsMadeByHost() const override { return Is(MadeByHost); }
    void SetMadeByHost(bool isMade) override { Mark(MadeByHost, isMade); }

    bool GetProp(const DBUID* property, bool& value, int index) const override;
    bool GetProp(const DBUID* property, std::int16_t& value, int index) const override;
    bool GetProp(const DBUID* property, std::int32_t& value, int index) const override;
    bool GetProp(const DBUID* property, std::int64_t& value, int index) const override;
    bool GetProp(const DBUID* property, double& value, int index) const override;
    bool GetProp(const DBUID* property, SYS_String& value, int index) const override;
    int SetProp(const DBUID* property, bool value, int index) override;
    int SetProp(const DBUID* property, std::int16_t value, int index) override;
    int SetProp(const DBUID* property, std::int32_t value, int index) override;
    int SetProp(const DBUID* property, std::int64_t value, int index) override;
    int SetProp(const DBUID* property, double value, int index) override;
    int SetProp(const DBUID* property, const SYS_String& value, int index) override;

    int GetFlag(const DBUID* flag, int index, bool& value) const override;
    void SetFlag(const DBUID* flag, int index, bool value) override;

    int Include(const DBUID* relation, iDBObject* child, std::int64_t position) override;
    int Exclude(const DBUID* relation, iDBObject* child, std::int64_t position) override;
    int IsIncluded(const DBUID* relation, const iDBObject* child) const override;
    iDBObject* GetParent(const DBUID* relation) const override;
    iDBObject* GetParentAt(const DBUID* relation, std::int64_t number) const override;
    std::int64_t GetCount(const DBUID* relation) const override;
    iDBObject* GetChild(const DBUID* relation, std::int64_t position) const override;
    iDBObject* GetMember(const DBUID* relation, std::int64_t number) const override;
    iDBObject* GetByName(const DBUID* relation, const char* name) const override;
    iDBObject* GetByKnownName(const DBUID* relation, const char* name) const override;
    iDBObject* GetNextPeer(const DBUID* id, const iDBObject* parent) const override;
    iDBObject* GetPrevPeer(const DBUID* id, const iDBObject* parent) const override;
    bool IsBefore(const DBUID* id, const iDBObject* peer, const iDBObject* parent) const override;

    SCL::iEvent* ChangesOf(const DBUID* relation) override;

    bool GetShape(iGeomIter** shape, iGeomLayer** layer) const override;
    bool SetShape(iInputGeomIter* shape, iGeomLayer* layer, const DBUID* key) override;

    bool AddAttachment(const DBUID* key, SCL::iObject* attachment) override;
    SCL::iObject* GetAttachment(const DBUID* key) const override;
    bool RemoveAttachment(const DBUID* key) override;
    bool AddDrawingParameters(const DBUID* key) override;
    bool RemoveDrawingParameters(const DBUID* key) override;
    bool GetDrawingParameters(iDrawingParameters::EVisibility& visibility, int& a, int& b, int& c,
                              int key) const override;

    void GetEventMask(const DBUID* const* ids, SCL::iEventMask& mask) const override;
    void Notify(const SCL::iEventMask& mask, int event) override;
    bool HasListeners() const override;

private:
    FieldSpot Search(FieldKey key) const;
    const Field* Add(FieldKey key, Kind kind);
    // For a body of this size.
    void MakeRoom(std::size_t size);
    void MoveBody(std::size_t size);
    template <class Stored, class T> bool Read(const DBUID* property, int index, Kind kind, T& value) const;
    template <class Stored> int Write(const DBUID* property, int index, Kind kind, Stored value);
    // The field to write a value to; null when the property has values of another kind.
    const Field* FieldFor(const DBUID* property, int index, Kind kind, bool& added);
    // After a value has been written to the field.
    int Written(int id, const Field& field);
    // Before the name is written.
    void KeepClientName();
    const Object* Owner() const; // within which the name counts
    void Rename(StoredText& name, std::string_view newName);
    void RenameForClients(StoredText& name, std::string_view newName);
    void MarkChanged(const Field& flags);
    void LeaveToClient(const Field& flags);
    std::uint32_t FlagsAt(const Field& field) const;
    void SetFlags(const Field& field, std::uint32_t flags, bool value);
    const Field* FlagsOf(int id);

    Layout::Number m_layout;
};

static_assert(sizeof(Object) == 16);

} // namespace qor_ns::SDBAIF
