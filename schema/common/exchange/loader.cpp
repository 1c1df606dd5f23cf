/*
 * Turns a client's calls into changes of the database, one object at a time. OnAddObject or
 * OnModifyObject makes an object current in m_object, the calls that follow set its attributes,
 * relations and shape, and OnEndObjectUpdate lets go of it. The table of the loader's type
 * translates codes into properties and type codes into relations. A relation may name an object
 * that isn't there: Relate then makes it ahead, or lets the relation wait if the host has deleted
 * it.
 */
#include "schema/common/exchange/loader.h"

#include "core/exchange_database.h"
#include "core/input_geometry.h"
#include "core/storage/client_path.h"
#include "platform/core/log.h"
#include "schema/common/any_handle.h"
#include "schema/common/children.h"
#include "schema/common/exchange/table.h"

using namespace qor_ns;

namespace sdb {

namespace {

// Names an object in the log as its concrete handle does.
SYS_String LogString(const TypeFacts& type, iDBObject* object)
{
    // An AnyHandle wouldn't do here, since it doesn't reach what the concrete handle overrides.
    const std::unique_ptr<Handle> handle(type.makeHandle());
    handle->SetHandle(object);
    return handle->GetLogString();
}

void Log(const char* deed, const Handle& object)
{
    // Tested first, so that no log string is built while logging is off.
    if (DBG::LoggingStarted())
        DBG::LogMessage("DVQ Loader: %s (%s)", deed, object.GetLogString().c_str());
}

void LogMissing(const char* deed, const Handle& handle, DVQ_UID uid)
{
    DBG::LogMessage("DVQ Loader: %s nonexisting object (%s UID %llu)", deed, handle.GetFacts().id->key,
                    static_cast<unsigned long long>(uid.id));
}

iDBObject* Make(const TypeFacts& type, std::int64_t uid, SDB_Database& database)
{
    auto* const root = database.GetObject();
    iDBObject* made = nullptr;
    if (!root)
        return made;
    root->AsOne([&] { // a listener that throws must not leave it without its UID
        made = root->Create(type.id);
        made->SetUID(uid);
    });
    return made;
}

bool HasOneParent(const ChildFacts& relation)
{
    // A child may have several parents in a link or a shared relation, so a new parent there
    // doesn't displace an older one.
    return !relation.link && !relation.isShared;
}

// The relation itself, or the first of those that share one parent.
const DBUID& GroupOf(const ChildFacts& relation)
{
    return relation.joinedWith ? *relation.joinedWith : *relation.id;
}

} // namespace

// A null database is replaced by the None database, so m_database can be used without a test. The
// type must have an exchange table, as the result of Of is dereferenced at once.
ExchangeLoader::ExchangeLoader(SDB_Database* database, const TypeFacts& type)
    : m_database(database ? database : &DVQ_Database::None()), m_object(type.makeHandle()),
      m_table(*ExchangeTable::Of(type.code))
{
}

void ExchangeLoader::Create(DVQ_UID uid)
{
    m_object->SetHandle(Make(m_table.Type(), uid.id, *m_database));
    SDBAIF::LockUID(m_object->GetHandle());
}

bool ExchangeLoader::IsCodeOf(std::int16_t code, const DBUID& property) const
{
    return m_table.IsCodeOf(code, property);
}

bool ExchangeLoader::Find(DVQ_UID uid, Handle* object) const
{
    // Numbers are looked up within one type, so the type code has to match first. On a mismatch
    // the handle keeps what it had.
    return uid.type == object->GetFacts().code && object->FindByUID(uid.id, m_database);
}

DVQ_Database& ExchangeLoader::Exchange() const
{
    // Throws std::bad_cast if the loader works on a database of another class.
    return dynamic_cast<DVQ_Database&>(*m_database);
}

int ExchangeLoader::OnAddObject(DVQ_UID uid)
{
    // An existing object is refused but stays current, so the attributes that follow still reach
    // it.
    if (m_object->FindByUID(uid.id, m_database)) {
        SDBAIF::LockUID(m_object->GetHandle());
        Log("Warning: Adding existing object", *m_object);
        return Refused;
    }
    Create(uid);
    Log("Object created", *m_object);
    return Accepted;
}

int ExchangeLoader::OnDeleteObject(DVQ_UID uid)
{
    if (!m_object->FindByUID(uid.id, m_database)) {
        LogMissing("Deleting", *m_object, uid);
        // The database is told even though there is nothing to delete.
        m_database->OnDeletedAgain(m_object->GetTypeId(), uid.id);
        return Refused;
    }
    // Logged before the deletion, while the object can still give its name.
    Log("Object deleted", *m_object);
    DeleteWithAttributes(*m_object);
    return Accepted;
}

int ExchangeLoader::OnModifyObject(DVQ_UID uid)
{
    if (!m_object->FindByUID(uid.id, m_database) && !m_database->IsOwnedType(uid.type)) {
        LogMissing("Modifying", *m_object, uid);
        // Modifying an unknown object adds it, so a client needn't know whether the object is
        // already there.
        return OnAddObject(uid);
    }
    // An owned type is made only by its owner: a missing object of it leaves none current.
    SDBAIF::LockUID(m_object->GetHandle());
    Log("Modifying existing object", *m_object);
    return Accepted;
}

int ExchangeLoader::OnEndObjectUpdate()
{
    if (DBG::LoggingStarted())
        DBG::LogMessage("DVQ Loader: End object update");
    // Later calls find no current object and so can't change this one by mistake.
    m_object->Invalidate();
    return Accepted;
}

// The property that took the value, for the log line; null when there is nothing to log.
template <class V> const PropertyFacts* ExchangeLoader::Store(std::int16_t code, Kind kind, const V& value)
{
    // Without a current object, or with a code that the table doesn't have for this kind, the
    // value is dropped. The caller can't tell this from logging being off: both give null.
    const PropertyFacts* const property = m_object->IsValid() ? m_table.Property(code, kind, m_isOwn) : nullptr;
    if (!property)
        return nullptr;
    m_object->Assign(*property, value);
    return DBG::LoggingStarted() ? property : nullptr;
}

// An enumeration may come in a number of any size.
int ExchangeLoader::StoreNumber(std::int16_t code, Kind kind, std::int32_t value, const char* kindName)
{
    // Every number is first tried as an enumeration, at its full 32 bits, and only then as the
    // kind it was sent in. A char is sent as Kind::Enum and has no second try.
    if (const PropertyFacts* property = Store(code, Kind::Enum, value))
        DBG::LogMessage("  %s -> (%s)%d", property->name, property->enumeration, value);
    // The cast loses nothing, because Kind::Short comes only with a value that was 16 bits wide.
    const PropertyFacts* const property = kind == Kind::Short ? Store(code, kind, std::int16_t(value))
                                          : kind == Kind::Int ? Store(code, kind, value)
                                                              : nullptr;
    if (property)
        DBG::LogMessage("  %s -> (%s)%d", property->name, kindName, value);
    return Answer();
}

int ExchangeLoader::OnSetAttributeChar(std::int16_t code, char value)
{
    // Whether a plain char is signed depends on the platform. Through signed char, the byte 0xFF
    // is -1 everywhere and never 255.
    return StoreNumber(code, Kind::Enum, static_cast<signed char>(value), "");
}
int ExchangeLoader::OnSetAttributeShort(std::int16_t code, std::int16_t value)
{
    return StoreNumber(code, Kind::Short, value, "short");
}
int ExchangeLoader::OnSetAttributeLong(std::int16_t code, std::int32_t value)
{
    return StoreNumber(code, Kind::Int, value, "int");
}

int ExchangeLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    const SYS_String text(value);
    if (const PropertyFacts* property = Store(code, Kind::Text, text))
        DBG::LogMessage("  %s -> '%s'", property->name, text.c_str());
    return Answer();
}

int ExchangeLoader::OnSetAttributeDouble(std::int16_t code, double value)
{
    Store(code, Kind::Double, value);
    return Answer();
}

int ExchangeLoader::OnSetAttributePoint(std::int16_t code, DVQ_Point value)
{
    if (const PropertyFacts* property = Store(code, Kind::Point, value))
        DBG::LogMessage("  %s -> (%d, %d)", property->name, value.x, value.y);
    return Answer();
}

int ExchangeLoader::OnSetAttributeDateTime(std::int16_t, const char*)
{
    return Answer();
}

int ExchangeLoader::OnSetAttributeBool(std::int16_t code, bool value)
{
    if (const PropertyFacts* property = Store(code, Kind::Bool, value))
        DBG::LogMessage("  %s -> %s", property->name, value ? "true" : "false");
    return Answer();
}

int ExchangeLoader::OnSetAttributeMeasure(std::int16_t code, DVQ_Measure value)
{
    if (const PropertyFacts* property = Store(code, Kind::Measure, value))
        DBG::LogMessage("  %s -> %d", property->name, value.value);
    return Answer();
}

int ExchangeLoader::OnSetAttributeDMeasure(std::int16_t code, DVQ_DMeasure value)
{
    Store(code, Kind::DMeasure, value);
    return Answer();
}

int ExchangeLoader::OnSetAttributeAngle(std::int16_t code, DVQ_Angle value)
{
    if (const PropertyFacts* property = Store(code, Kind::Angle, value))
        DBG::LogMessage("  %s -> %d", property->name, value.value);
    return Answer();
}

int ExchangeLoader::OnSetAttributeUID(std::int16_t code, DVQ_UID value)
{
    if (const PropertyFacts* property = Store(code, Kind::Uid, value))
        DBG::LogMessage("  %s -> (%d, %ld)", property->name, value.type, long(value.id));
    return Answer();
}

int ExchangeLoader::OnDeleteAttribute(std::int16_t code)
{
    DBG::LogMessage("  OnDeleteAttribute(%d)", code);
    return Accepted;
}

// Ties the current object to the one that uid names, as its parent or its child according to role.
// The other object may exist, may have been deleted by the host, or may be unknown so far, and
// each case is handled in turn. The strong roles use the same relations as the plain ones; they
// differ in the log text and in the callback that Await keeps.
int ExchangeLoader::Relate(DVQ_UID uid, Role role, Then then)
{
    iDBObject* const current = m_object->GetHandle();
    if (!current)
        return Refused;
    const bool toParent = role == Role::Parent || role == Role::StrongParent;
    const ExchangeTable::Relation* const relation = toParent ? m_table.Parent(uid.type) : m_table.Child(uid.type);
    // A type that has no relation to this one is ignored without an error.
    if (!relation)
        return Accepted;

    iDBObject* other = m_database->GetObject()->GetByUID(relation->other->id, uid.id);
    // The latest parent wins: a parent still awaited in the same group is forgotten, or it would
    // displace this one when it arrives. The child is the current object if uid names the parent,
    // and otherwise the object of uid.
    if (!m_database->Awaited().IsEmpty() && HasOneParent(*relation->facts))
        m_database->Awaited().ForgetParentOf(toParent ? CurrentUID() : uid, GroupOf(*relation->facts).id);
    if (!other && m_database->IsDeletedByHost(relation->other->id, uid.id)) {
        // Where the missing parent is of a type that owns this one in storage, the client's choice
        // of owner is kept on the object itself, as the relation can't show it yet.
        if (toParent && StorageTable::Of(m_object->GetFacts()).OwnerOfType(*relation->other))
            SetClientOwner(*current, *relation->other, uid.id);
        Await(uid, *relation->facts, role);
        return Accepted; // only when it is sent itself, it comes again
    }
    if (!other) {
        // It gets just its type and UID here, and the database is told that it was named before it
        // was sent.
        other = Make(*relation->other, uid.id, *m_database);
        m_database->OnNamedAhead(uid);
    }
    SDBAIF::LockUID(other);
    AnyHandle related(*relation->other, other);
    // The current object goes in with its concrete handle, and the other one, whose type is known
    // only from the table, with an AnyHandle.
    Handle& child = toParent ? *m_object : related;
    relation->Include(toParent ? related : *m_object, child);

    if (DBG::LoggingStarted()) {
        // Indexed by Role, so the texts have to stand in the order of its values, like the
        // callbacks in Await.
        const char* const deeds[] = {"Including child", "Including strong child", "Setting parent",
                                     "Setting strong parent"};
        DBG::LogMessage("  %s object (%s)", deeds[int(role)], LogString(*relation->other, other).c_str());
    }
    // The rule runs after Include, so it finds the child already in the relation. Callers can
    // leave it out through then.
    if (m_isOwn && then == Then::Rule && relation->facts->then)
        relation->facts->then(child);
    return Accepted;
}

DVQ_UID ExchangeLoader::CurrentUID() const
{
    // Starts with -1 as the number until GetUID fills it in. There must be a current object, as
    // its handle is used without a test.
    DVQ_UID uid(-1, m_table.Type().code);
    m_object->GetHandle()->GetUID(uid.id);
    return uid;
}

// Keeps a relation to an object that the host has deleted, together with the callback that can
// repeat it once that object is sent again.
void ExchangeLoader::Await(DVQ_UID other, const ChildFacts& relation, Role role)
{
    using In = DVQ_InputInterface;
    static constexpr decltype(&In::OnAddChildRelation) callbacks[] = {
        &In::OnAddChildRelation, &In::OnAddStrongChildRelation, &In::OnAddParentRelation,
        &In::OnAddStrongParentRelation};
    const DBUID& group = GroupOf(relation);
    iDBObject& current = *m_object->GetHandle();
    const bool toParent = role == Role::Parent || role == Role::StrongParent;
    // The former parent is left at once, so the object doesn't seem to belong to it while the new
    // one is awaited. For links and shared relations the others stay.
    if (iDBObject* const former = toParent && HasOneParent(relation) ? current.GetParent(&group) : nullptr)
        former->Exclude(&group, &current);
    // Stored under the UID of the missing object, with the current one by UID instead of by
    // pointer.
    m_database->Awaited().Add(other, {CurrentUID(), group.id, toParent, callbacks[int(role)]});
}

int ExchangeLoader::OnAddChildRelation(DVQ_UID child)
{
    return Relate(child, Role::Child);
}
int ExchangeLoader::OnAddStrongChildRelation(DVQ_UID child)
{
    return Relate(child, Role::StrongChild);
}
int ExchangeLoader::OnAddParentRelation(DVQ_UID parent)
{
    return Relate(parent, Role::Parent);
}
int ExchangeLoader::OnAddStrongParentRelation(DVQ_UID parent)
{
    return Relate(parent, Role::StrongParent);
}

int ExchangeLoader::OnDeleteRelation(DVQ_UID object)
{
    DBG::LogMessage("  OnDeleteRelation (UID %llu)", static_cast<unsigned long long>(object.id));
    return Accepted;
}

int ExchangeLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    // Nothing is stored for a null geometry, without a current object, or for a type that has no
    // shape, yet the answer is Accepted.
    if (!geometry || !m_object->IsValid() || !m_object->GetFacts().hasShape)
        return Accepted;
    // The client's layer is first translated into a physical number, and the database finds its
    // geometry layer by that.
    iGeomLayer* const layer = m_database->GetGeomLayer(m_database->GetPhysicalLayerNumber(geometry->GetLayer()));
    DVQ_InputGeomIter shape(geometry);
    m_object->GetHandle()->SetShape(&shape, layer, nullptr);
    DBG::LogMessage("  OnAddGeometry...");
    return Accepted;
}

} // namespace sdb
