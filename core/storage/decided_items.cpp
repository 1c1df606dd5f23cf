/*
 * Names the items of a document of decisions and writes into each what is needed to find its
 * object again. Objects, deletions and owners all end up in Make, which names the owner first and
 * so works its way up from owner to owner. Names are kept by address in m_names, so asking twice
 * gives the same item, and Leave has to drop an entry before its address can be used again.
 * AddDeletions reads m_wanted, so it has to run after the decisions on objects are written.
 */
#include "core/storage/decided_items.h"

#include "core/database.h"
#include "core/notes.h"
#include "schema/common/storage/writer.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

SYS_String DecidedItems::Of(iDBObject& object)
{
    // What users have decided on the parts of something deleted goes, too.
    if (!m_names.contains(&object) && m_view.IsOfDeleted(object))
        return {};
    // NameItem alone doesn't do this: an object that is named merely as an owner doesn't keep its
    // deletion from being written.
    m_wanted.insert(&object);
    return NameItem(object);
}

SYS_String DecidedItems::NameItem(iDBObject& object)
{
    if (const auto known = m_names.find(&object); known != m_names.end())
        return known->second;
    const StorageTable& table = StorageTable::Of(object);
    const SYS_String key = m_view.ownKeys.Give(object);
    const ClientObject owner = ClientOwnerOf(table, object);
    // Asking for the owner's name makes the owner's item if it can have one, so owners come into
    // the document before their parts.
    const bool hasLostOwner = owner.type && Of(owner).empty() && HasLostOwner(table, object);
    const Name name{.type = table.type,
                    .name = ClientNameOf(table, object).c_str(),
                    .uid = SavedUID(object),
                    .key = key,
                    .isSent = !IsDecidedWhole(object),
                    .owner = owner,
                    .hadNamesakes = HadNamesakes(table, object),
                    .isBeside = Note::Read<bool>(&object, Note::IsBeside)};
    // Either the path has to lead back to the object, which takes a name and an owner that isn't
    // lost, or a client's UID has to. If neither does, the empty name is remembered and no item is
    // made.
    const bool canBeFound =
        (table.comesBack && !name.name.empty() && !hasLostOwner) || (IsKnownToClients(object) && ClientUIDOf(object));
    return m_names[&object] = canBeFound ? Make(name) : SYS_String();
}

void DecidedItems::Write(Handle& object)
{
    const StorageTable& table = StorageTable::Of(object.GetFacts());
    iStorageItem* const item = ItemIn(m_root, table.type, Of(*object.GetHandle()));
    if (!item)
        return;
    WriteObject(table, object, *item, true, *this);
    // An object that got no item has returned above and keeps its marks of change.
    object.SetChanged(0);
}

SYS_String DecidedItems::Of(const Deletions::Deletion& deletion)
{
    if (const auto known = m_names.find(&deletion); known != m_names.end())
        return known->second;
    const iDatabase& design = *m_view.design.GetObject();
    // isBeside keeps its default of true, so a deletion with a key of the host's own is always
    // marked "beside".
    return m_names[&deletion] = Make({.type = *deletion.type,
                                      .name = m_view.deletions.NameOf(deletion, design),
                                      .uid = deletion.uid,
                                      .key = deletion.key,
                                      .isSent = true,
                                      .owner = deletion.Owner(design),
                                      .hadNamesakes = deletion.hadNamesakes});
}

SYS_String DecidedItems::Of(const ClientObject& owner)
{
    if (owner.object) // a deletion tells of it also when it is part of something deleted
        return NameItem(*owner.object);
    if (const Deletions::Deletion* const deletion = m_view.deletions.Find(owner))
        return Of(*deletion);
    const auto& gone = m_view.gone[owner.type];
    const auto found = gone.find(owner.uid);
    // The empty name tells Make that there is no owner to mention.
    return found == gone.end() ? SYS_String() : Of(found->second);
}

void DecidedItems::Leave(iDBObject& object)
{
    if (const auto uid = ClientUIDOf(object)) {
        const StorageTable& table = StorageTable::Of(object);
        const ClientObject owner = ClientOwnerOf(table, object);
        // Parts that still name the object as their owner find this entry by its UID. It takes
        // over the name already given, so they go on pointing to the same item. Without a UID from
        // a client, nothing is left behind.
        Deletions::Deletion& gone = m_view.gone[&table.type][*uid];
        gone = {&table.type, ClientNameOf(table, object).c_str(), uid, owner.type, owner.uid};
        if (const auto named = m_names.find(&object); named != m_names.end())
            m_names[&gone] = named->second;
    }
    m_names.erase(&object); // another one may get its address
    m_wanted.erase(&object);
}

SYS_String DecidedItems::Make(const Name& name)
{
    const SYS_String owner = Of(name.owner);
    const std::size_t key = m_view.PathKey(name.name, name.owner);
    iStorageItem& section = *m_root.GetChild(name.type.id->key, true);
    const bool isQualified = StorageTable::Of(name.type).qualifier;
    // A qualified name begins with its owner's name already, so it gets no end. The owner's item
    // is then named in an attribute below.
    const std::string end = owner.empty() || isQualified ? "" : EndOf(*name.owner.type, owner);
    const auto isThere = [&](const std::string& item) { return section.GetChild(item.c_str()) != nullptr; };
    std::string item = name.name + end;
    // A key is the item's name all by itself. Otherwise the UID is added only if the name is empty
    // or not enough: of two objects that clients both call "A", each gets its mark, whichever
    // comes first. This has to be settled before the item is made, or isThere would find the item
    // itself.
    if (!name.key.empty())
        item = name.key.c_str();
    else if (name.name.empty() ||
             (name.uid && (name.hadNamesakes || isThere(item) || m_view.AreSeveralCalled(name.type, key))))
        item = name.name + MarkOf(name.uid) + end;

    iStorageItem& made = *section.GetChild(item.c_str(), true);
    if (name.uid)
        made.GetChild("-UID", true)->SetStringAttribute("value", std::to_string(*name.uid));
    if (name.isSent)
        made.SetIntAttribute("sent", 1);
    if (IsOwnKey(name.key) && (name.isBeside || m_view.MayBeCalled(name.type, key)))
        made.SetIntAttribute("beside", 1);
    // The item is called by its key in this case, so the path's name has to be told separately.
    if (!name.isSent)
        made.GetChild("Name", true)->SetStringAttribute("value", name.name);
    // With a key for a name, the end is missing from the item's name and is kept here. It may be
    // empty, which tells that the object has no owner.
    if (isQualified ? !owner.empty() : !name.key.empty() && !StorageTable::Of(name.type).owners.empty())
        made.SetStringAttribute("owner", isQualified ? owner : SYS_String(end));
    return item;
}

void DecidedItems::AddDeletions()
{
    for (const TypeFacts* type : AllTypes)
        for (const auto& [item, deletion] : m_view.deletions.Of(*type))
            Add(deletion);
}

void DecidedItems::Add(const Deletions::Deletion& deletion, bool isTaken)
{
    // Null if no client has sent it again. Null is never in m_wanted, so such a deletion passes
    // the test below.
    iDBObject* const again = deletion.SentAgain(*m_view.design.GetObject());
    if (!deletion.isDecided || deletion.isVoid || !StorageTable::Of(*deletion.type).comesBack ||
        m_wanted.contains(again))
        return;
    // Something sent again shares the item of its live object, unless a client is taking it away:
    // then the deletion's own path counts.
    iStorageItem& item = *ItemIn(m_root, *deletion.type, again && !isTaken ? NameItem(*again) : Of(deletion));
    item.SetIntAttribute("deleted", 1);
    if (deletion.isOwn)
        item.SetIntAttribute("made", 1); // it makes none any more
}

} // namespace sdb
