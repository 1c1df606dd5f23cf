#include "core/storage/storage.h"

#include "core/database.h"
#include "core/storage/design_finder.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/loader.h"

#include <set>

using namespace qor_ns;

namespace sdb {

void Storage::Clear()
{
    deletions.Clear();
    m_waiting.clear();
}

std::shared_ptr<ItemFinder> Storage::Finder(iStorageItem* root)
{
    std::shared_ptr<ItemFinder> finder = m_finder.lock();
    if (!finder)
        m_finder = finder = std::make_shared<DesignFinder>(m_design.GetObject(), root);
    return finder;
}

void Storage::Load(iStorageItem& root)
{
    if (!HasOnlyDecisions(root)) {
        const auto finder = Finder(&root); // one for all sections
        return LoadSections(root);
    }
    const auto decisions = std::make_shared<Decisions>(m_design, root);
    for (const auto& earlier : m_waiting)
        earlier->Withdraw(*decisions);
    m_waiting.insert(m_waiting.begin(), decisions);
    Load(decisions);
}

bool Storage::LoadWaiting()
{
    bool hasNews = false;
    for (const auto& decisions : std::vector(m_waiting))
        hasNews |= Load(decisions);
    return hasNews;
}

bool Storage::Load(const std::shared_ptr<Decisions>& decisions)
{
    if (!m_finder.expired()) // a listener of another load has led here
        return false;
    m_finder = decisions;
    const bool hasNews = decisions->FindObjects();
    if (hasNews)
        LoadSections(decisions->Root());
    m_finder.reset();
    if (!decisions->Settle())
        std::erase(m_waiting, decisions);
    return hasNews;
}

void Storage::LoadSections(iStorageItem& root)
{
    iStorageItem* section;
    for (SCL::tHandle<void> cursor; root.GetNextChild(cursor, &section);)
        if (const TypeFacts* type = TypeNamed(section->ViewName()); type && type->section)
            StorageLoader(&m_design, *type).Load(section);
    for (const TypeFacts* type : AllTypes)
        if (type->loaded)
            type->loaded(m_design);
}

void Storage::Save(iStorageItem& root, bool modifiedOnly)
{
    if (modifiedOnly && (HasOnlyDecisions(root) || !root.HasContent()))
        return SaveDecisions(root);
    NameItems(root, modifiedOnly);
    SaveSections(root, modifiedOnly);
}

void Storage::NameItems(iStorageItem& root, bool modifiedOnly)
{
    // A listener may clear the tree.
    m_design.GetObject()->AsOne([&] { sdb::NameItems(*m_design.GetObject(), root, modifiedOnly, deletions); });
}

void Storage::RegisterDeletion(const TypeFacts& type, const SYS_String& item, bool isDeleted)
{
    if (isDeleted)
        return deletions.Register(type, item, true);
    deletions.Withdraw(type, item);
    for (const auto& decisions : m_waiting)
        decisions->Withdraw(type, item);
}

void Storage::SaveDeleted(const TypeFacts& type, iStorageItem& root)
{
    std::set<std::string> items;
    for (const auto& [item, deletion] : deletions.Of(type))
        if (!item.starts_with('\n')) // a whole design has only what has a name
            items.insert(item);
    if (!items.empty())
        for (AnyHandle object(type, nullptr); object.GetNext(&m_design);)
            items.erase(LastItem(*object.GetHandle()));
    for (const std::string& item : items)
        root.GetChild(type.id->key, true)->GetChild(item.c_str(), true)->SetIntAttribute("deleted", 1);
}

// Sections and items stand in an order of their own, so that the document stays as it is while nothing is decided.
void Storage::SaveDecisions(iStorageItem& root)
{
    root.Remove();
    root.SetIntAttribute("changes", 1);
    for (const TypeFacts* type : AllTypes)
        if (type->section)
            root.GetChild(type->id->key, true);

    DecidedItems items(*m_design.GetObject(), deletions, root);
    m_names = &items;
    SaveSections(root, true);
    m_names = &m_itemsOfObjects;
    items.AddDeletions();
    for (const auto& decisions : m_waiting)
        decisions->Save(items);
    items.AddWitnesses();

    iStorageItem* section;
    for (SCL::tHandle<void> cursor; root.GetNextChild(cursor, &section);) {
        section->SortChildren();
        if (!section->HasContent())
            section->Remove();
    }
}

void Storage::SaveSections(iStorageItem& root, bool modifiedOnly)
{
    for (const TypeFacts* type : AllTypes)
        if (!modifiedOnly || type->saves != TypeFacts::Saves::OnlyInFull)
            StorageLoader(&m_design, *type).SaveSection(root, modifiedOnly);
}

} // namespace sdb
