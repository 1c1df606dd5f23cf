#include "core/storage/storage.h"

#include "core/database.h"
#include "core/storage/decided_items.h"
#include "core/storage/decisions.h"
#include "core/storage/design_finder.h"
#include "platform/database/author.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/loader.h"

#include <set>

using namespace qor_ns;

namespace sdb {

bool HasOnlyDecisions(const iStorageItem& root)
{
    return root.GetIntAttribute("changes") && root.GetLevel("changes") == 0;
}

// The item below which a document of decisions keeps what still waits of earlier ones.
static const char Earlier[] = "earlier";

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

ItemNames& Storage::Names()
{
    const std::shared_ptr<ItemNames> names = m_names.lock();
    return names ? *names : m_itemsOfObjects;
}

void Storage::Load(iStorageItem& root)
{
    if (HasOnlyDecisions(root))
        return LoadDecisions(root);
    const auto finder = Finder(&root); // one for all sections
    LoadSections(root);
}

void Storage::LoadDecisions(iStorageItem& root)
{
    std::vector<Waiting> loaded(1);
    loaded.front().isLate = false;
    SCL::Copy(root, loaded.front().Root());
    if (iStorageItem* const earlier = loaded.front().Root().GetChild(Earlier)) {
        ForChildren(*earlier, [&](const iStorageItem& document) { SCL::Copy(document, loaded.emplace_back().Root()); });
        earlier->Remove();
    }
    // What they tell again, or otherwise, takes the place of what has been waiting.
    for (const Waiting& later : loaded)
        ForItems(later.Root(), [&](const TypeFacts& type, iStorageItem& item) {
            for (const Waiting& former : m_waiting)
                if (iStorageItem* same = ItemIn(former.Root(), type, item.GetName()))
                    ForChildren(item, [&](const iStorageItem& child) {
                        if (iStorageItem* told = same->GetChild(child.ViewName().data());
                            child.ViewName() != "-UID" && told)
                            told->Remove();
                    });
        });
    m_waiting.insert(m_waiting.begin(), std::move_iterator(loaded.begin()), std::move_iterator(loaded.end()));
    LoadWaiting();
}

bool Storage::LoadWaiting()
{
    if (!m_finder.expired()) // a listener of another load has led here
        return false;
    Numberings numberings(m_design, deletions);
    bool hasNews = false;
    for (Waiting& waiting : m_waiting) {
        const auto decisions = std::make_shared<Decisions>(m_design, numberings, waiting.Root(), waiting.isLate);
        m_finder = decisions;
        const bool isDue = decisions->FindObjects();
        Waiting rest;
        decisions->CopyWaiting(rest.Root());
        if (isDue)
            LoadSections(waiting.Root());
        hasNews |= isDue;
        waiting = std::move(rest);
    }
    std::erase_if(m_waiting, [](const Waiting& waiting) { return !waiting.Root().HasContent(); });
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

// Listeners hear of it when all is saved.
void Storage::Save(iStorageItem& root, bool modifiedOnly)
{
    m_design.GetObject()->AsOne([&] {
        if (modifiedOnly && (HasOnlyDecisions(root) || !root.HasContent()))
            return SaveDecisions(root);
        NameItems(root, modifiedOnly);
        SaveSections(root, modifiedOnly);
    });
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
    for (const Waiting& waiting : m_waiting)
        if (iStorageItem* told = ItemIn(waiting.Root(), type, item))
            told->SetIntAttribute("deleted", 0);
}

// What a client takes away may come again.
void Storage::KeepDecisions(iDBObject& object)
{
    AnyHandle handle(StorageTable::Of(object).type, &object);
    StorageLoader loader(&m_design, handle.GetFacts());
    if (!StorageTable::Of(object).comesBack || !loader.IsDecided(handle))
        return;
    const SCL::cStorageTree decided;
    const auto items = std::make_shared<DecidedItems>(*m_design.GetObject(), deletions, *decided.GetRoot());
    m_names = items;
    iStorageItem& section = *decided.GetRoot()->GetChild(handle.GetTypeId()->key, true);
    loader.SaveObject(handle, section, true);
    if (m_waiting.empty() || !m_waiting.front().isOpen)
        m_waiting.emplace(m_waiting.begin())->isOpen = true;
    SCL::Copy(*decided.GetRoot(), m_waiting.front().Root());
}

// With what waits for an object of the host's own.
void Storage::OnDeleted(iDBObject& object)
{
    if (SDBAIF::Authorship::Present() == SDBAIF::Author::Client)
        KeepDecisions(object);
    if (!deletions.OnDeleted(object))
        return;
    for (const Waiting& waiting : m_waiting)
        if (iStorageItem* item = ItemIn(waiting.Root(), StorageTable::Of(object).type, LastItemRead(object)))
            if (!item->GetIntAttribute("sent"))
                item->Remove();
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
    ForChildren(root, [](iStorageItem& section) { section.Remove(); });
    root.SetIntAttribute("changes", 1);
    for (const TypeFacts* type : AllTypes)
        if (type->section)
            root.GetChild(type->id->key, true);

    const auto items = std::make_shared<DecidedItems>(*m_design.GetObject(), deletions, root);
    m_names = items;
    SaveSections(root, true);
    items->AddDeletions();
    Numberings numberings(m_design, deletions);
    for (const TypeFacts* type : AllTypes)
        if (iStorageItem* section = root.GetChild(type->id->key)) {
            if (!section->HasContent()) {
                section->Remove();
                continue;
            }
            section->SortChildren();
            numberings.Write(*type, *section);
        }

    // What waits stays as it came.
    iStorageItem& earlier = *root.GetChild(Earlier, true);
    for (const Waiting& waiting : m_waiting) {
        iStorageItem& copy = *earlier.GetChild(std::to_string(&waiting - m_waiting.data() + 1).c_str(), true);
        Decisions(m_design, numberings, waiting.Root(), true).CopyWaiting(copy);
        if (!copy.HasContent())
            copy.Remove();
    }
    if (!earlier.HasContent())
        earlier.Remove();
}

void Storage::SaveSections(iStorageItem& root, bool modifiedOnly)
{
    for (const TypeFacts* type : AllTypes)
        if (!modifiedOnly || type->saves != TypeFacts::Saves::OnlyInFull)
            StorageLoader(&m_design, *type).SaveSection(root, modifiedOnly);
}

} // namespace sdb
