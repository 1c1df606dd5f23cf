#include "core/storage/storage.h"

#include "core/database.h"
#include "core/storage/design_finder.h"
#include "schema/common/storage/loader.h"
#include "schema/common/storage/relations.h"

#include <set>

using namespace qor_ns;

namespace sdb {

void Storage::Clear()
{
    deletions.Clear();
    decisions.Clear();
}

std::shared_ptr<ItemFinder> Storage::Finder(iStorageItem* root)
{
    std::shared_ptr<ItemFinder> finder = m_finder.lock();
    if (!finder)
        m_finder = finder = std::make_shared<DesignFinder>(*m_design.GetObject(), root);
    return finder;
}

void Storage::Load(iStorageItem& root)
{
    if (HasOnlyDecisions(root))
        return decisions.Load(root);
    DesignFinder finder(*m_design.GetObject(), &root);
    LoadSections(root, finder);
}

void Storage::LoadSections(iStorageItem& root, ItemFinder& finder)
{
    const std::shared_ptr<ItemFinder> lent(&finder, [](ItemFinder*) {}); // until the load ends, in whichever way
    m_finder = lent;
    ForSections(root, [&](const TypeFacts& type, iStorageItem& section) {
        if (type.section)
            StorageLoader(&m_design, type).Load(&section);
    });
    for (const TypeFacts* type : AllTypes)
        if (type->loaded)
            type->loaded(m_design);
}

// Listeners, who may clear the tree, hear of it when all is saved.
void Storage::Save(iStorageItem& root, bool modifiedOnly)
{
    m_design.GetObject()->AsOne([&] {
        if (modifiedOnly && (HasOnlyDecisions(root) || !root.HasContent()))
            return decisions.Save(root);
        if (HasOnlyDecisions(root)) {
            ForChildren(root, [](iStorageItem& former) { former.Remove(); });
            root.SetIntAttribute("changes", 0);
        }
        NameItems(root, modifiedOnly);
        for (const TypeFacts* type : AllTypes)
            if (!modifiedOnly || type->saves != TypeFacts::Saves::OnlyInFull)
                StorageLoader(&m_design, *type).SaveSection(root, modifiedOnly);
    });
}

void Storage::NameItems(iStorageItem& root, bool modifiedOnly)
{
    m_design.GetObject()->AsOne([&] { sdb::NameItems(*m_design.GetObject(), root, modifiedOnly, deletions); });
}

void Storage::RegisterDeletion(const TypeFacts& type, const SYS_String& item, bool isDeleted)
{
    if (isDeleted)
        return deletions.Register(type, item, true);
    deletions.Withdraw(type, item, *m_design.GetObject());
    decisions.WithdrawDeletion(type, item);
}

void Storage::OnDeleted(iDBObject& object)
{
    decisions.OnDeleted(object);
    bool isForItself = false; // or together with another object
    object.GetFlag(&SDBAIF::DBUID_Modified, SDBAIF::WholeObject, isForItself);
    if (SDBAIF::Authorship::CountsAsSent() || !isForItself)
        return;
    NoteDeletedLink(object);
    if (!IsKnownToClients(object))
        decisions.ForgetOwn(object);
    deletions.Enter(object);
}

void Storage::SaveDeleted(const TypeFacts& type, iStorageItem& root)
{
    std::set<std::string> items;
    for (const auto& [item, deletion] : deletions.Of(type))
        if (!deletion.isVoid && !item.starts_with('\n') && // a whole design has only what has a name
            !deletion.SentAgain(type, *m_design.GetObject()))
            items.insert(item);
    if (!items.empty())
        ForChildren(*m_design.GetObject(), type.id, [&](const iDBObject& object) { items.erase(LastItem(object)); });
    for (const std::string& item : items)
        root.GetChild(type.id->key, true)->GetChild(item.c_str(), true)->SetIntAttribute("deleted", 1);
}

} // namespace sdb
