#include "schema/common/storage/reader.h"

#include "core/database.h"
#include "core/notes.h"
#include "core/storage/client_path.h"
#include "core/storage/object_item.h"
#include "platform/core/log.h"
#include "platform/database/loader.h"
#include "platform/database/uid.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/value.h"
#include "schema/common/storage/writer.h"

using namespace qor_ns;

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

// Where what is read comes from.
struct Origin {
    int level;
    bool isFinal;

    explicit Origin(const iStorageItem& item) : level(item.GetLevel()), isFinal(item.IsFinal()) {}
    Origin(int level, bool isFinal) : level(level), isFinal(isFinal) {}
    const char* Remark() const { return isFinal ? " (final)" : ""; }
};

// A decision leaves out the name by which clients know the parent. A user may have moved the object there only later.
SYS_String Qualified(const iDBObject& object, const DBUID* qualifier, const SYS_String& name)
{
    iDBObject* const parent = qualifier ? object.GetParent(qualifier) : nullptr;
    if (!parent)
        return name;
    for (iDBObject* const owner : {parent, ClientOwnerOf(StorageTable::Of(object), object).object})
        if (owner && name.starts_with(StoredName(*owner) + "."))
            return name;
    return ClientNameOf(StorageTable::Of(*parent), *parent) + "." + name;
}

// Clients find their objects by the UIDs that they have given, and no two objects of a type may have the same.
void GiveUID(iDBObject& object, std::int64_t uid)
{
    SDBAIF::iDatabase& database = *object.GetDatabase();
    iDBObject* const bearer = database.GetByUID(object.GetTypeID(), uid);
    std::int64_t unused;
    const bool isGiven = SDBAIF::IsUIDLocked(object) && object.GetUID(unused); // the library locks what has none, too
    if (bearer == &object || isGiven || (bearer && SDBAIF::IsUIDLocked(*bearer)))
        return;
    if (bearer && database.GetNextUID(object.GetTypeID(), unused))
        bearer->SetUID(unused);
    object.SetUID(uid);
}

class Reader {
public:
    Reader(const StorageTable& table, Handle& object, iStorageItem& item, SDB_Database& database, ItemFinder& finder)
        : m_table(table), m_object(object), m_item(item), m_database(database), m_finder(finder),
          m_wasSent(item.GetIntAttribute("sent"))
    {
    }

    // Answers whether the document itself says anything of the object.
    bool Read()
    {
        bool saysSomething = false;
        bool hasName = false;
        std::vector<std::pair<const Entry*, iStorageItem*>> relations;
        const Entry* entry = nullptr;
        ForChildren(m_item, [&](iStorageItem& child) {
            entry = m_table.Find(child.ViewName(), entry);
            if (!entry || (entry->property && !entry->property->isStored))
                return;
            saysSomething |= child.GetLevel() == 0;
            hasName |= entry->property == m_table.name;
            if (entry->parent)
                relations.emplace_back(entry, &child);
            else
                ReadOwn(*entry, child);
        });
        if (const Entry* name = hasName || !IsItemOfObject() ? nullptr : m_table.Find("Name")) {
            saysSomething |= !m_item.IsInherited();
            ReadName(*name, nullptr);
        }
        for (const auto& [relation, item] : relations)
            ReadRelation(*relation, *item);
        if (IsItemOfObject())
            EnterOwnerTold(m_table, *m_object.GetHandle(), m_item, m_finder);
        return saysSomething;
    }

private:
    // An item of what a client has sent bears the name that clients know, and says if a user has decided otherwise.
    bool IsItemOfObject() const { return !m_wasSent && LastItemRead(*m_object.GetHandle()) == m_item.ViewName(); }

    void ReadOwn(const Entry& entry, iStorageItem& child)
    {
        if (entry.form == Entry::Form::Shape)
            return ReadShape(entry, child);
        if (entry.form == Entry::Form::UID) {
            if (const auto uid = ReadUID(child); uid && !m_wasSent) // else it only tells which object was meant
                GiveUID(*m_object.GetHandle(), *uid);
            return;
        }
        if (entry.property == m_table.name)
            return ReadName(entry, &child);
        if (entry.property->isIndexed)
            return ReadIndexed(entry, child);

        const Origin origin(child);
        if (IsRefused(entry, origin))
            return;
        if (const auto value = ReadValue(child, "value", *entry.property))
            Store(*entry.property, *value);
        SetFlags(entry, origin);
        if (DBG::LoggingStarted())
            Log(entry, child.GetStringAttribute("value"), origin);
    }

    // An item that doesn't tell the name has it from the object's item.
    void ReadName(const Entry& entry, const iStorageItem* child)
    {
        const PropertyFacts& property = *entry.property;
        // The document itself may tell other things of an inherited object.
        const Origin origin = child ? Origin(*child) : Origin(m_item.IsInherited(), false);
        if (IsRefused(entry, origin))
            return;
        SYS_String name;
        if (!property.hasItem)
            name = NameIn(m_table, m_item);
        else if (!(child && child->GetStringAttribute(&name, "value")))
            name = std::string(ItemPath(m_table, m_item.ViewName()).name);
        const AnyHandle object(m_table.type, m_object.GetHandle());
        if (m_wasSent && property.qualifier) {
            const bool isFull = child && child->GetIntAttribute("full");
            m_finder.renamings.push_back({object, property, name, isFull ? nullptr : property.qualifier});
        } else if (name != m_table.NameOf(*object.GetHandle())) {
            // Setting it again could put the name of a new parent in front of it.
            Store(property, name);
            if (!name.empty() && name != StoredName(*object.GetHandle()))
                m_finder.renamings.push_back({object, property, name, nullptr});
        }
        SetFlags(entry, origin);
        if (property.hasItem)
            Log(entry, name, origin);
    }

    void ReadIndexed(const Entry& entry, iStorageItem& child)
    {
        const Origin origin(child);
        const bool isRefused = m_object.IsLocked(entry.id);
        m_object.SetInherited(origin.level != 0, entry.id);
        for (const int index : {0, 1})
            if (const iStorageItem* value = isRefused ? nullptr : child.GetChild(index ? "1" : "0"))
                m_object.SetValue(*entry.property, *ReadValue(*value, "value", *entry.property), index);
        Log(entry, child.GetStringAttribute("value"), origin);
        if (origin.isFinal)
            m_object.SetLocked(1, entry.id);
        if (!isRefused)
            m_object.SetModified(origin.level == 0, entry.id);
    }

    void ReadShape(const Entry& entry, iStorageItem& child)
    {
        const Origin origin(child);
        if (IsRefused(entry, origin))
            return;
        if (iGeomLayer* const layer = m_database.GetGeomLayer(std::uint64_t(child.GetIntAttribute("LayerId"))))
            SYSDB::External::cLoader::LoadGeometry(&child, m_object, layer);
        SetFlags(entry, origin);
        DBG::LogMessage("   Geometry -> %s", origin.Remark());
    }

    // A lock doesn't keep a relation as it is.
    void ReadRelation(const Entry& entry, iStorageItem& child)
    {
        if (m_finder.Waits(entry, child))
            return TakeOut(entry, *m_object.GetHandle(), child, m_finder);
        const bool isSpared = m_finder.Spares(m_object, entry.id);
        const bool isList = child.HasAttribute("whole");
        if (!isList && isSpared && m_object.GetHandle()->GetParent(entry.id))
            return;
        if (isList && isSpared)
            child.SetIntAttribute("whole", 0);
        else if (isList && !child.GetIntAttribute("whole") && m_object.IsModified(entry.id))
            TakeOutFormer(entry, *m_object.GetHandle(), child, m_finder);
        if (entry.form == Entry::Form::Links)
            ReadLinks(entry, *m_object.GetHandle(), child, m_finder);
        else if (!ReadParents(entry, *m_object.GetHandle(), child, m_finder))
            return;
        SetFlags(entry, Origin(child));
        // Nothing is inherited of a parent that a nearer document has deleted.
        if (entry.form == Entry::Form::Parent && ParentIn(entry, child) && !m_object.GetHandle()->GetParent(entry.id))
            m_object.SetInherited(0, entry.id);
    }

    // The setter would also change a parent that has an item of its own for the value, or that the object will leave.
    // Where the document names the parent, its item decides, even if that leaves the value as it is.
    bool SparesParent(const PropertyFacts& property) const
    {
        const Entry* const relation = property.reaches ? m_table.Find(property.reaches) : nullptr;
        iDBObject* const parent = relation ? m_object.GetHandle()->GetParent(relation->id) : nullptr;
        if (!parent)
            return false;
        const StorageTable& parents = StorageTable::Of(*parent);
        iStorageItem* const own = m_finder.Item(parents.type, ItemOf(parents, *parent));
        const iStorageItem* const next = m_item.GetChild(property.reaches);
        return m_finder.Spares(AnyHandle(parents.type, parent), parents.type.Property(property.name)->id) ||
               (own && (next || own->GetChild(property.name))) ||
               (next && next->GetStringAttribute("value") != StoredName(*parent));
    }

    // A decision tells all that the setter has changed. But what has named the object may be gone.
    bool TellsImplied(const PropertyFacts& property) const
    {
        const Entry* const implied = property.implies ? m_table.Find(property.implies) : nullptr;
        iStorageItem* const own = implied ? m_item.GetChild(property.implies) : nullptr;
        return own ? !(implied->parent && m_finder.Waits(*implied, *own)) : property.implies && m_wasSent;
    }

    // What the setter would set besides is left to its own item, if there is one.
    void Store(const PropertyFacts& property, const Value& value)
    {
        if (TellsImplied(property) || SparesParent(property)) {
            PropertyFacts plain = property;
            plain.set = nullptr;
            plain.implies = plain.reaches = nullptr;
            return Store(plain, value);
        }
        std::visit([&](const auto& known) { m_object.Assign(property, known); }, value);
        if (m_finder.HasOnlyDecisions() && property.implies) // decided with it
            m_object.SetModified(1, m_table.Find(property.implies)->id);
    }

    bool IsRefused(const Entry& entry, Origin origin)
    {
        if (m_finder.Spares(m_object, entry.id)) {
            if (origin.isFinal)
                m_object.SetLocked(1, entry.id);
            return true;
        }
        // A client may have sent another value since a user has decided on this one and locked it.
        const bool isDecision = m_finder.HasOnlyDecisions();
        if (!m_object.IsLocked(entry.id) || (isDecision && origin.isFinal))
            return false;
        m_object.SetInherited(origin.level != 0, entry.id);
        if (isDecision) // the whole design tells of the lock, too, but it is a decision
            m_object.SetModified(1, entry.id);
        if (entry.property)
            DBG::LogMessage("   not updating locked property %s", entry.property->name);
        else
            DBG::LogMessage("   not updating locked Geometry");
        return true;
    }

    void SetFlags(const Entry& entry, Origin origin)
    {
        if (origin.isFinal)
            m_object.SetLocked(1, entry.id);
        m_object.SetInherited(origin.level != 0, entry.id);
        m_object.SetModified(origin.level == 0, entry.id);
    }

    static void Log(const Entry& entry, const SYS_String& text, Origin origin)
    {
        DBG::LogMessage("   %s -> %s%s", entry.property->name, text.c_str(), origin.Remark());
    }

    const StorageTable& m_table;
    Handle& m_object;
    iStorageItem& m_item;
    SDB_Database& m_database;
    ItemFinder& m_finder;
    const bool m_wasSent;
};

} // namespace

void LogObject(const char* deed, const Handle& object)
{
    if (DBG::LoggingStarted())
        DBG::LogMessage("Loader: %s object %s", deed, object.GetLogString().c_str());
}

void ReadObject(const StorageTable& table, Handle& object, iStorageItem& item, SDB_Database& database,
                ItemFinder& finder)
{
    const bool saysSomething = Reader(table, object, item, database, finder).Read();
    if (finder.HasOnlyDecisions()) { // the object stays what it is
        if (saysSomething)
            object.SetModified(1);
        return;
    }
    object.SetModified(saysSomething);
    object.SetInherited(item.IsInherited());
}

void Rename(Renamings& all)
{
    all.remove_if([](const Renaming& each) { return !each.object.IsValid(); });
    for (Renaming& each : all) // two may swap their names
        if (!each.isRefused) {
            each.former = StoredName(*each.object.GetHandle());
            each.object.GetHandle()->SetProp(each.property.id, "");
        }
    all.remove_if([](Renaming& each) {
        iDBObject& object = *each.object.GetHandle();
        if (each.isRefused && AwaitedNameOf(object).empty())
            return true; // by now, it is to have yet another one
        const auto isFree = [&](const SYS_String& name) {
            const iDBObject* const bearer = object.GetDatabase()->GetByName(object.GetTypeID(), name.c_str());
            return !name.empty() && (!bearer || bearer == &object);
        };
        const SYS_String name = Qualified(object, each.qualifier, each.name);
        const bool isTaken = !name.empty() && !isFree(name);
        if (isTaken && each.isRefused)
            return false;
        SYS_String present = isTaken && isFree(each.former) ? each.former : name;
        if (isTaken && present == name)
            present += "_(" + std::to_string(object.GetFreeNumber(name)) + ")";
        object.SetProp(each.property.id, present);
        Note::Write(&object, Note::AwaitedName, isTaken ? SYS_String(present + "\n" + name) : SYS_String());
        each.isRefused = isTaken;
        return !isTaken;
    });
}

void CompleteLoad(const SDB_Database& database)
{
    for (const TypeFacts* type : AllTypes)
        if (type->loaded)
            type->loaded(database);
}

} // namespace sdb
