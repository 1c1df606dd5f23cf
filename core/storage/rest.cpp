/*
 * Walks the items of a decision document and copies into another tree what has not taken effect
 * yet. An item whose object is missing goes with its properties, while one whose object exists
 * gives only relations that still await something. A copied child first gets the head of its item,
 * and a head brings the heads of its owners. What has been copied already is told by the target
 * tree alone.
 */
#include "core/storage/rest.h"

#include "schema/common/storage/relations.h"

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

void CopyAttribute(const char* name, const iStorageItem& from, iStorageItem& to)
{
    if (from.HasAttribute(name))
        to.SetStringAttribute(name, from.GetStringAttribute(name));
}

class Rest {
public:
    Rest(Decisions& decisions, iStorageItem& to) : m_decisions(decisions), m_to(to) {}

    void Copy(const TypeFacts& type, iStorageItem& item)
    {
        if (!IsThere(item) && (IsDeleted(item) || !IsReference(item)))
            CopyHead(type, item);
        // The UID belongs to the head, so CopyHead copies it.
        ForChildren(item, [&](iStorageItem& child) {
            if (child.ViewName() != "-UID")
                CopyChild(StorageTable::Of(type), item, child);
        });
    }

private:
    bool IsThere(const iStorageItem& item) const { return m_decisions.objects.Of(item); }

    // What tells which object an item is about, and what becomes of it as a whole.
    iStorageItem& CopyHead(const TypeFacts& type, iStorageItem& item)
    {
        // The item, its children and whatever names it all ask for the same head, so one that
        // exists is returned as it is. The copy is made before its owner is followed, so a ring of
        // owners would end here.
        if (iStorageItem* const known = ItemIn(m_to, type, item.GetName()))
            return *known;
        iStorageItem& section = *m_to.GetChild(type.id->key, true);
        CopyAttribute("numbering", *item.GetParent(), section);
        if (item.GetParent()->HasAttribute("uids")) // the whole file lists them once
            section.SetStringAttribute("uids", "");
        iStorageItem& copy = *section.GetChild(item.ViewName().data(), true);
        for (const char* name : {"sent", "made", "owner"})
            CopyAttribute(name, item, copy);
        const bool isThere = IsThere(item);
        if (isThere && !IsReference(item))
            copy.SetIntAttribute("made", 1);
        // An object that is there again loses the mark of its deletion.
        if (!isThere && IsDeleted(item))
            copy.SetIntAttribute("deleted", 1);
        if (const iStorageItem* const uid = item.GetChild("-UID"))
            qor_ns::SCL::Copy(*uid, *copy.GetChild("-UID", true));
        if (const auto owner = OwnerTold(StorageTable::Of(type), item))
            CopyHeadOf(*owner);
        return copy;
    }

    void CopyHeadOf(const Reference& reference)
    {
        if (iStorageItem* const item = m_decisions.document.Item(reference))
            CopyHead(reference.type, *item);
    }

    void CopyChild(const StorageTable& table, iStorageItem& item, iStorageItem& child)
    {
        const Entry* const entry = table.Find(child.ViewName());
        if (entry && entry->parent)
            return CopyRelation(table, *entry, item, child);
        // A child that the table doesn't know is treated like a plain property.
        if (!IsThere(item))
            qor_ns::SCL::Copy(child, *CopyHead(table.type, item).GetChild(child.ViewName().data(), true));
    }

    // Without those that it names in vain, and those that count already.
    void CopyRelation(const StorageTable& table, const Entry& entry, iStorageItem& item, iStorageItem& child)
    {
        const bool isThere = IsThere(item);
        const Decisions::Named named = m_decisions.Count(entry, child, isThere);
        // With nothing awaited, a relation is copied only if its object is missing and nothing
        // that it names is gone.
        if (!named.awaited && (isThere || named.gone))
            return;
        iStorageItem& copy = *CopyHead(table.type, item).GetChild(child.ViewName().data(), true);
        qor_ns::SCL::Copy(child, copy);
        const bool counts = isThere && !m_decisions.Waits(entry, child);
        // Pruning the copy leaves the document's own members in place. Of A, which is found, and
        // B, which isn't, a relation that counts keeps only B, provided that the document has an
        // item for B.
        ForReferences(entry, copy, [&](const Reference& other, iStorageItem& told) {
            if (m_decisions.document.Item(other) && !(counts && m_decisions.Find(other)))
                return CopyHeadOf(other);
            if (&told != &copy)
                return told.Remove();
            // A single reference stands in the relation itself, which is emptied but not removed.
            copy.SetStringAttribute("value", "");
            copy.SetStringAttribute("item", "");
        });
    }

    Decisions& m_decisions;
    iStorageItem& m_to;
};

} // namespace

void CopyRest(Decisions& decisions, iStorageItem& to)
{
    Rest rest(decisions, to);
    ForItems(decisions.document.Root(), [&](const TypeFacts& type, iStorageItem& item) { rest.Copy(type, item); });
}

} // namespace sdb
