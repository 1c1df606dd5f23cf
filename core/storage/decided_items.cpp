#include "core/storage/decided_items.h"

#include "core/database.h"
#include "schema/common/storage/writer.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

SYS_String DecidedItems::Of(iDBObject& object)
{
    // What users have decided on the parts of something deleted goes, too.
    if (!m_names.contains(&object) && m_view.IsOfDeleted(object))
        return {};
    m_wanted.insert(&object);
    return NameItem(object);
}

SYS_String DecidedItems::NameItem(iDBObject& object)
{
    if (const auto known = m_names.find(&object); known != m_names.end())
        return known->second;
    const StorageTable& table = StorageTable::Of(object);
    const bool isKnown = IsKnownToClients(object);
    const bool isLeftBehind = !isKnown && m_leaving && PresentOwnerOf(table, object) == m_leaving;
    const ClientObject owner = isLeftBehind ? ClientObject() : ClientOwnerOf(table, object);
    const Name name{table.type, ClientNameOf(table, object).c_str(), SavedUID(object), isKnown,
                    owner,      HadNamesakes(table, object)};
    const bool hasLostOwner = owner.type && !table.owners.empty() && Of(owner).empty();
    const bool canBeFound =
        (table.comesBack && !name.name.empty() && !hasLostOwner) || (isKnown && ClientUIDOf(object));
    SYS_String item;
    if (canBeFound)
        item = Make(name, isKnown || !table.owners.empty() ? SYS_String() : LastItemRead(object));
    SetItemSaved(object, item);
    return m_names[&object] = item;
}

void DecidedItems::Write(Handle& object)
{
    const StorageTable& table = StorageTable::Of(object.GetFacts());
    iStorageItem* const item = ItemIn(m_root, table.type, Of(*object.GetHandle()));
    if (!item)
        return;
    WriteObject(table, object, *item, true, *this);
    object.SetChanged(0);
}

SYS_String DecidedItems::Of(const Deletions::Deletion& deletion)
{
    if (const auto known = m_names.find(&deletion); known != m_names.end())
        return known->second;
    const iDatabase& design = *m_view.design.GetObject();
    return m_names[&deletion] = Make({*deletion.type, m_view.deletions.NameOf(deletion, design), deletion.uid, true,
                                      deletion.Owner(design), deletion.hadNamesakes});
}

SYS_String DecidedItems::Of(const ClientObject& owner)
{
    if (owner.object) // a deletion tells of it also when it is part of something deleted
        return NameItem(*owner.object);
    if (const Deletions::Deletion* const deletion = m_view.deletions.Find(owner))
        return Of(*deletion);
    const auto& gone = m_view.gone[owner.type];
    const auto found = gone.find(owner.uid);
    return found == gone.end() ? SYS_String() : Of(found->second);
}

void DecidedItems::Leave(iDBObject& object)
{
    if (const auto uid = ClientUIDOf(object)) {
        const StorageTable& table = StorageTable::Of(object);
        const ClientObject owner = ClientOwnerOf(table, object);
        Deletions::Deletion& gone = m_view.gone[&table.type][*uid];
        gone = {&table.type, ClientNameOf(table, object).c_str(), uid, owner.type, owner.uid};
        if (const auto named = m_names.find(&object); named != m_names.end())
            m_names[&gone] = named->second;
    }
    m_names.erase(&object); // another one may get its address
    m_wanted.erase(&object);
    m_leaving = nullptr;
}

SYS_String DecidedItems::Make(const Name& name, const SYS_String& former)
{
    const SYS_String owner = Of(name.owner);
    const std::size_t key = ClientKeyOf(name.name, name.owner);
    iStorageItem& section = *m_root.GetChild(name.type.id->key, true);
    const bool isQualified = StorageTable::Of(name.type).qualifier;
    const std::string end = owner.empty() || isQualified ? "" : EndOf(*name.owner.type, owner);
    const auto isThere = [&](const std::string& item) { return section.GetChild(item.c_str()) != nullptr; };
    std::string item = name.name + end;
    if (!former.empty() && !isThere(former))
        item = former;
    else if (!name.isSent && m_view.MayBeCalled(name.type, key)) // these come under the plain name
        item = name.name + MarkOf(-1) + end;                     // no UID
    else if (name.isSent && (name.name.empty() || (name.uid && (name.hadNamesakes || isThere(item) ||
                                                                m_view.AreSeveralCalled(name.type, key)))))
        item = name.name + MarkOf(name.uid) + end;
    for (int number = -2; isThere(item); --number)
        item = name.name + MarkOf(number) + end;

    iStorageItem& made = *section.GetChild(item.c_str(), true);
    if (name.uid)
        made.GetChild("-UID", true)->SetStringAttribute("value", std::to_string(*name.uid));
    if (name.isSent)
        made.SetIntAttribute("sent", 1);
    else if (name.type.hasLastingUIDs && name.uid.value_or(FirstOwnUID) < FirstOwnUID)
        made.SetIntAttribute("made", 1); // a tool in the host finds it again, or not
    if (name.isSent && isQualified && !owner.empty())
        made.SetStringAttribute("owner", owner);
    return item;
}

void DecidedItems::AddDeletions()
{
    for (const TypeFacts* type : AllTypes)
        for (const auto& [item, deletion] : m_view.deletions.Of(*type))
            Add(deletion);
}

void DecidedItems::Add(const Deletions::Deletion& deletion)
{
    iDBObject* const again = deletion.SentAgain(*m_view.design.GetObject());
    if (deletion.isDecided && !deletion.isVoid && StorageTable::Of(*deletion.type).comesBack &&
        !m_wanted.contains(again))
        ItemIn(m_root, *deletion.type, again ? NameItem(*again) : Of(deletion))->SetIntAttribute("deleted", 1);
}

} // namespace sdb
