#include "schema/common/storage/writer.h"

#include "core/storage/client_path.h"
#include "core/storage/object_item.h"
#include "platform/database/list_decisions.h"
#include "platform/database/loader.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/value.h"

#include <algorithm>
#include <set>

using qor_ns::SCL::iStorageItem;

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

// A whole list has only what its own document names.
iStorageItem& Listed(iStorageItem& list, const SYS_String& name)
{
    iStorageItem& child = *list.GetChild(name.c_str(), true);
    child.BecomeOwn();
    return child;
}

class Writer {
public:
    Writer(const StorageTable& table, const Handle& object, iStorageItem& item, bool modifiedOnly, ItemNames& names)
        : m_table(table), m_handle(object), m_object(object.GetHandle()), m_item(item), m_modifiedOnly(modifiedOnly),
          m_names(names), m_wasSent(item.GetIntAttribute("sent"))
    {
    }

    void Write(const Entry& entry)
    {
        switch (entry.form) {
        case Entry::Form::Shape:
            return WriteShape(entry);
        case Entry::Form::UID:
            return WriteUID(entry);
        case Entry::Form::Property:
            return WriteProperty(entry);
        case Entry::Form::Parent:
            return WriteParents(entry);
        case Entry::Form::Links:
            return WriteLinks(entry);
        }
    }

    void WriteMember(const Entry& list, iDBObject& other, iDBObject* child)
    {
        const SYS_String name = m_names.Of(other);
        if (name.empty())
            return;
        iStorageItem& members = *m_item.GetChild(list.item.data(), true);
        members.SetIntAttribute("whole", m_names.AreListsWhole());
        if (iStorageItem* const former = members.GetChild(name.c_str()))
            former->Remove();
        iStorageItem& member = Listed(members, name);
        if (!child)
            member.SetIntAttribute("out", 1);
        else if (list.form == Entry::Form::Links)
            WriteLink(StorageTable::Of(*list.parent->link), *child, member);
        else
            WritePosition(list, other, member);
    }

private:
    bool IsDue(const Entry& entry) const { return !m_modifiedOnly || m_handle.IsModified(entry.id); }

    iStorageItem& Child(const Entry& entry) const
    {
        iStorageItem& child = *m_item.GetChild(entry.item.data(), true);
        child.SetFinal(false); // but an inherited lock stays, and isn't told again
        child.SetFinal(m_handle.IsLocked(entry.id) && !child.IsFinal());
        return child;
    }

    // Removes what an earlier save has written. Answers what is inherited, if anything.
    const iStorageItem* TakeBack(const Entry& entry) const
    {
        iStorageItem* const old = m_item.GetChild(entry.item.data());
        if (!old)
            return nullptr;
        const bool stays = old->IsInherited();
        old->Remove();
        return stays ? old : nullptr;
    }

    // Without what an earlier save has left in it. Null when an inherited document has the last word on it.
    iStorageItem* EmptyChild(const Entry& entry) const
    {
        const iStorageItem* const inherited = TakeBack(entry);
        return inherited && inherited->IsFinal() ? nullptr : &Child(entry);
    }

    void WriteShape(const Entry& entry)
    {
        if (IsDue(entry))
            SYSDB::External::cLoader::SaveGeometry(&Child(entry), m_handle);
    }

    // An inherited item may have the UID of a former object, which another one bears now. An empty text takes it away.
    void WriteUID(const Entry& entry)
    {
        if (!m_object)
            return;
        const auto uid = SavedUID(*m_object);
        if (uid != UIDIn(m_item) && (uid || TakeBack(entry)))
            m_item.GetChild(entry.item.data(), true)->SetStringAttribute("value", uid ? std::to_string(*uid) : "");
    }

    void WriteProperty(const Entry& entry)
    {
        const PropertyFacts& property = *entry.property;
        if (!property.isStored) {
            if (m_handle.IsLocked(entry.id))
                Child(entry);
        } else if (property.isIndexed) {
            if (IsDue(entry))
                WriteIndexed(property);
        } else if (&property == m_table.name ? IsNameDue(entry) : IsDue(entry)) {
            const Value value = ValueOf(property), known = WithoutParent(property, value);
            WriteValue(Child(entry), "value", property, known);
            if (m_wasSent && property.qualifier && known == value)
                Child(entry).SetIntAttribute("full", 1); // it begins otherwise
        } else if (&property == m_table.name && m_handle.IsLocked(entry.id)) {
            Child(entry); // the object's item tells the name, but not the lock
        }
    }

    // What is decided, and not what had to do instead.
    Value ValueOf(const PropertyFacts& property) const
    {
        const SYS_String awaited =
            m_modifiedOnly && &property == m_table.name ? AwaitedNameOf(*m_object) : SYS_String();
        return awaited.empty() ? m_handle.GetValue(property) : awaited;
    }

    // Clients may have another name for the parent by the time when a decision is loaded.
    Value WithoutParent(const PropertyFacts& property, const Value& value) const
    {
        iDBObject* const parent = m_wasSent && property.qualifier ? m_object->GetParent(property.qualifier) : nullptr;
        const SYS_String owner = parent ? ClientNameOf(StorageTable::Of(*parent), *parent) : SYS_String();
        const auto* const name = std::get_if<SYS_String>(&value);
        const bool isBehind = name && !owner.empty() && name->starts_with(owner + ".");
        return isBehind ? SYS_String(name->substr(owner.size() + 1)) : value;
    }

    void WriteIndexed(const PropertyFacts& property)
    {
        iStorageItem& values = *m_item.GetChild(property.name, true);
        WriteValue(*values.GetChild("0", true), "value", property, m_handle.GetValue(property, 0));
        WriteValue(*values.GetChild("1", true), "value", property, m_handle.GetValue(property, 1));
    }

    bool IsNameDue(const Entry& entry) const
    {
        if (m_wasSent) // clients know it by the item's name, whatever that says
            return IsDue(entry);
        if (entry.property->hasItem && IsDue(entry))
            return true;
        // Else only where the tree doesn't tell it yet, so that a later name in an inherited document shows.
        return m_object && ValueOf(*entry.property) != Value(NameIn(m_table, m_item));
    }

    // By the name of the object's item, which may be that of a former one.
    bool IsOwnerTold(const Entry& entry) const
    {
        const auto told = entry.parent->isOwner ? ItemPath(m_table, m_item.ViewName()).owner : std::nullopt;
        return told && m_table.OwnerOfType(told->type)->id == entry.id;
    }

    // One that was left without its owner isn't modified, but its item may still tell of that.
    bool WouldReturnToOwner(const Entry& entry) const
    {
        if (m_wasSent || !IsOwnerTold(entry))
            return false;
        const auto owner = OwnerIn(m_table, m_item);
        iStorageItem* const root = owner ? RootAbove(m_item) : nullptr;
        if (const iStorageItem* item = root ? ItemIn(*root, owner->type, owner->item) : nullptr;
            item && IsDeleted(*item))
            return false;
        const iStorageItem* const told = m_item.GetChild(entry.item.data());
        return told ? !told->ViewAttribute("value").value_or("").empty() : !HasOwner(m_table, *m_object);
    }

    // Joined relations share their flags, so there only the tree tells which kind of parent the object had.
    bool IsParentRemoved(const Entry& entry) const
    {
        const bool isJoined = entry.relation && entry.relation->joinedWith;
        return IsOwnerTold(entry) || m_item.GetChild(entry.item.data()) || (!isJoined && m_handle.IsModified(entry.id));
    }

    // A single relation has only the child that its getter answers. Of several parents, those without an item are left
    // out, so that they leave the others their order.
    iDBObject* FirstParent(const Entry& entry) const
    {
        iDBObject* parent = m_object ? m_object->GetParent(entry.id) : nullptr;
        for (std::int64_t i = 1; entry.IsShared() && parent && m_names.Of(*parent).empty(); ++i)
            parent = m_object->GetParentAt(entry.id, i);
        const bool isSingle = entry.relation && entry.relation->form == ChildFacts::Form::Single;
        return parent && isSingle && parent->GetChild(entry.id, 0) != m_object ? nullptr : parent;
    }

    // The first parent stands in the item itself, any further ones in its child items.
    void WriteParents(const Entry& entry)
    {
        iDBObject* const first = FirstParent(entry);
        if (entry.parent->isItemReadOnly || !(IsDue(entry) || (!first && WouldReturnToOwner(entry))))
            return;
        const StorageTable* const table = !first               ? nullptr
                                          : entry.parent->type ? &StorageTable::Of(*entry.parent->type)
                                                               : &StorageTable::Of(*first);
        const SYS_String name = first ? table->NameOf(*first) : SYS_String();
        const SYS_String item = first ? m_names.Of(*first) : SYS_String();
        const bool hasParent = entry.parent->type ? first != nullptr : !name.empty() || !item.empty();
        // Under a holder without a name, an item is needed only to keep an inherited holder away.
        if (first && !hasParent && !TakeBack(entry) && !IsOwnerTold(entry))
            return;
        if (!hasParent && !entry.IsIndexed() && !IsParentRemoved(entry))
            return;
        iStorageItem* const child = EmptyChild(entry);
        if (!child)
            return;

        if (hasParent && !entry.parent->type)
            child->SetStringAttribute("type", table->type.id->key);
        child->SetStringAttribute("value", name);
        if (item != name)
            child->SetStringAttribute("item", item);
        if (first)
            WritePosition(entry, *first, *child);
        if (!entry.IsShared())
            return;
        child->SetIntAttribute("whole", m_names.AreListsWhole());
        for (std::int64_t i = 1; iDBObject* further = first ? m_object->GetParentAt(entry.id, i) : nullptr; ++i)
            if (const SYS_String item = m_names.Of(*further); further != first && !item.empty())
                WritePosition(entry, *further, Listed(*child, item));
        WriteTakenOut(entry, *child, item);
    }

    void WritePosition(const Entry& entry, const iDBObject& parent, iStorageItem& item) const
    {
        if (!entry.IsIndexed())
            return;
        int position = 0;
        while (parent.GetChild(entry.id, position) != m_object)
            ++position;
        item.SetIntAttribute("end", position);
    }

    void WriteLinks(const Entry& entry)
    {
        iStorageItem* const list = IsDue(entry) ? EmptyChild(entry) : nullptr;
        if (!list)
            return;
        list->SetIntAttribute("whole", m_names.AreListsWhole());
        if (!m_object)
            return;
        ForChildren(*m_object, entry.id, [&](iDBObject& link) {
            iDBObject* const other = link.GetParent(entry.relation->farEnd);
            if (const SYS_String item = other ? m_names.Of(*other) : SYS_String(); !item.empty())
                WriteLink(StorageTable::Of(*entry.parent->link), link, Listed(*list, item));
        });
        WriteTakenOut(entry, *list, "");
    }

    // But not what is there again, as the first or another one.
    void WriteTakenOut(const Entry& entry, iStorageItem& list, const SYS_String& first) const
    {
        if (m_names.AreListsWhole() || !m_object)
            return;
        std::set<SYS_String> items; // in the same order in each process
        for (iDBObject* const other : m_object->GetDatabase()->GetListDecisions().Of(*m_object, entry.id->id))
            items.insert(m_names.Of(*other));
        for (const SYS_String& item : items)
            if (!item.empty() && item != first && !list.GetChild(item.c_str()))
                Listed(list, item).SetIntAttribute("out", 1);
    }

    void WriteLink(const StorageTable& table, iDBObject& link, iStorageItem& item) const
    {
        if (table.linkValues.empty())
            return;
        const AnyHandle handle(table.type, &link);
        for (const PropertyFacts* property : table.linkValues)
            WriteValue(item, property->name, *property, handle.GetValue(*property));
        item.SetStringAttribute("link", m_names.Of(link));
    }

    const StorageTable& m_table;
    const Handle& m_handle;
    iDBObject* const m_object; // may be null
    iStorageItem& m_item;
    const bool m_modifiedOnly;
    ItemNames& m_names;
    const bool m_wasSent;
};

} // namespace

bool IsDecided(const StorageTable& table, const Handle& object)
{
    return table.comesBack && object.IsModified() && std::ranges::any_of(table.entries, [&](const Entry& entry) {
               return entry.id && (object.IsModified(entry.id) || object.IsLocked(entry.id));
           });
}

void WriteObject(const StorageTable& table, const Handle& object, iStorageItem& item, bool modifiedOnly,
                 ItemNames& names)
{
    Writer writer(table, object, item, modifiedOnly, names);
    for (const Entry& entry : table.entries)
        writer.Write(entry);
}

void WriteEntry(const Entry& entry, const Handle& object, iStorageItem& item, ItemNames& names)
{
    Writer(StorageTable::Of(object.GetFacts()), object, item, true, names).Write(entry);
}

void WriteMember(const Entry& list, const Handle& object, iStorageItem& item, ItemNames& names, iDBObject& other,
                 iDBObject* child)
{
    Writer(StorageTable::Of(object.GetFacts()), object, item, true, names).WriteMember(list, other, child);
}

} // namespace sdb
