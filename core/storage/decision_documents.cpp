#include "core/storage/decision_documents.h"

#include "core/database.h"
#include "core/storage/rest.h"
#include "core/storage/storage.h"
#include "platform/database/author.h"

#include <algorithm>

using namespace qor_ns;

namespace sdb {

// The item below which a document keeps what still waits of earlier ones.
static const char Earlier[] = "earlier";

bool HasOnlyDecisions(const iStorageItem& root)
{
    return root.GetIntAttribute("changes");
}

ClientView DecisionDocuments::View() const
{
    return {m_design, m_storage.deletions, m_formerNumberings};
}

void DecisionDocuments::Clear()
{
    m_taken.reset();
    m_waiting.clear();
    m_formerNumberings.clear();
}

void DecisionDocuments::Load(const iStorageItem& root)
{
    auto loaded = std::make_unique<Document>();
    loaded->isLate = false;
    iStorageItem& own = loaded->Root();
    SCL::Copy(root, own, root.GetLevel("changes")); // it tells all itself, whatever it inherits
    for (const TypeFacts* type : AllTypes)
        if (const iStorageItem* section = own.GetChild(type->id->key)) {
            if (section->HasAttribute("uids"))
                loaded->formerUIDs->emplace(type, UIDList(section->GetStringAttribute("uids")));
            if (section->HasAttribute("numbering"))
                m_formerNumberings[type] = section->GetStringAttribute("numbering");
        }

    std::vector<std::unique_ptr<Document>> all;
    Document& latest = *all.emplace_back(std::move(loaded));
    if (iStorageItem* const earlier = own.GetChild(Earlier)) {
        ForChildren(*earlier, [&](const iStorageItem& document) {
            all.push_back(std::make_unique<Document>(latest.formerUIDs));
            SCL::Copy(document, all.back()->Root());
        });
        earlier->Remove();
    }
    for (const auto& document : all)
        Replace(*document);
    m_waiting.insert(m_waiting.begin(), std::move_iterator(all.begin()), std::move_iterator(all.end()));
    LoadWaiting();
}

// What a document tells again, or otherwise, no longer waits.
void DecisionDocuments::Replace(const Document& later)
{
    for (const auto& former : m_waiting)
        ForItems(later.Root(), [&](const TypeFacts& type, iStorageItem& item) {
            iStorageItem* const same = ItemIn(former->Root(), type, item.GetName());
            if (!same || UIDIn(*same) != UIDIn(item))
                return;
            if (IsDeleted(item))
                same->SetIntAttribute("deleted", 0);
            if (!IsReference(item))
                same->SetIntAttribute("made", 1);
            ForChildren(item, [&](const iStorageItem& child) {
                if (iStorageItem* told = child.ViewName() == "-UID" ? nullptr : same->GetChild(child.ViewName().data()))
                    told->Remove();
            });
        });
}

bool DecisionDocuments::LoadWaiting()
{
    m_taken.reset();
    if (m_waiting.empty())
        return false;
    ClientView view = View();
    std::vector<std::shared_ptr<Decisions>> all;
    for (const auto& document : m_waiting)
        all.push_back(
            std::make_shared<Decisions>(m_design, view, document->Root(), *document->formerUIDs, document->isLate));
    for (const auto& decisions : all)
        decisions->FindSent();
    std::vector<std::shared_ptr<Decisions>> due;
    std::vector<std::unique_ptr<Document>> rests;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (all[i]->FindOwn())
            due.push_back(all[i]);
        auto rest = std::make_unique<Document>(m_waiting[i]->formerUIDs);
        CopyRest(*all[i], rest->Root());
        if (rest->Root().HasContent())
            rests.push_back(std::move(rest));
    }
    for (const auto& decisions : due)
        m_storage.LoadSections(decisions->Root(), decisions);
    m_waiting = std::move(rests);
    return !due.empty();
}

// Whole, before it takes the place of a former one.
void DecisionDocuments::Save(iStorageItem& root)
{
    const SCL::cStorageTree tree;
    iStorageItem& own = *tree.GetRoot();
    own.SetIntAttribute("changes", 1);
    for (const TypeFacts* type : AllTypes)
        if (type->section)
            own.GetChild(type->id->key, true);

    ClientView view = View();
    const auto items = std::make_shared<DecidedItems>(view, own);
    m_storage.SaveSections(own, true, items);
    items->AddDeletions();
    SaveWaiting(own);
    WriteUIDs(view, own);

    ForChildren(root, [](iStorageItem& former) { former.Remove(); });
    SCL::Copy(own, root);
}

void DecisionDocuments::SaveWaiting(iStorageItem& root)
{
    iStorageItem& earlier = *root.GetChild(Earlier, true);
    ClientView view = View();
    for (int number = 0; const auto& document : m_waiting) {
        ForItems(document->Root(), [&](const TypeFacts& type, iStorageItem& item) {
            if (IsReplaced(*document, type, item))
                return item.Remove();
            if (const iStorageItem* told = IsDeleted(item) ? ItemIn(root, type, item.GetName()) : nullptr;
                told && IsDeleted(*told))
                item.SetIntAttribute("deleted", 0);
        });
        iStorageItem& copy = *earlier.GetChild(std::to_string(++number).c_str(), true);
        Decisions nothingFound(m_design, view, document->Root(), *document->formerUIDs, true);
        CopyRest(nothingFound, copy);
        if (!copy.HasContent()) {
            copy.Remove();
            --number;
        }
    }
    if (!earlier.HasContent())
        earlier.Remove();
}

// The host puts a finding that a verification has numbered anew under the identity of the former one.
bool DecisionDocuments::IsReplaced(const Document& document, const TypeFacts& type, iStorageItem& item) const
{
    const auto former = document.formerUIDs->find(&type);
    const auto isNew = [&](const iDBObject& finding) {
        const auto uid = SavedUID(finding);
        return uid && (former == document.formerUIDs->end() || !former->second.Holds(*uid));
    };
    return type.hasLastingUIDs && std::ranges::any_of(type.properties, [&](const PropertyFacts& property) {
               const iStorageItem* const told = property.reaches ? item.GetChild(property.reaches) : nullptr;
               const StorageTable::Entry* const relation =
                   told ? StorageTable::Of(type).Find(property.reaches) : nullptr;
               const iDBObject* const identity =
                   relation ? m_design.GetObject()->GetByName(relation->parent->type->id,
                                                              told->GetStringAttribute("value").c_str())
                            : nullptr;
               for (iDBObject* each = identity ? identity->GetChild(relation->id, 0) : nullptr; each;
                    each = each->GetNextPeer(relation->id, identity))
                   if (isNew(*each))
                       return true;
               return false;
           });
}

// Of each type that the document speaks of. While no client has sent any, the former ones still count.
void DecisionDocuments::WriteUIDs(ClientView& view, iStorageItem& root) const
{
    iStorageItem* const earlier = root.GetChild(Earlier);
    for (const TypeFacts* type : AllTypes) {
        iStorageItem* const section = root.GetChild(type->id->key);
        if (!section)
            continue;
        bool isSpokenOf = section->HasContent();
        if (isSpokenOf)
            view.WriteNumbering(*type, *section);
        if (earlier)
            ForChildren(*earlier,
                        [&](iStorageItem& document) { isSpokenOf |= bool(document.GetChild(type->id->key)); });
        if (isSpokenOf && m_design.HasLastingUIDs(type->id)) {
            SYS_String uids = UIDList(view.UIDsOf(*type)).Text();
            for (const auto& document : m_waiting)
                if (const auto former = document->formerUIDs->find(type);
                    uids.empty() && former != document->formerUIDs->end())
                    uids = former->second.Text();
            section->SetStringAttribute("uids", uids);
        }
        section->SortChildren();
        if (!section->HasContent())
            section->Remove();
    }
}

void DecisionDocuments::WithdrawDeletion(const TypeFacts& type, const SYS_String& item)
{
    for (const auto& document : m_waiting)
        if (iStorageItem* told = ItemIn(document->Root(), type, item))
            told->SetIntAttribute("deleted", 0);
}

void DecisionDocuments::OnDeleted(iDBObject& object)
{
    if (SDBAIF::Authorship::CountsAsSent()) {
        if (!m_taken) {
            const auto& document = *m_waiting.insert(m_waiting.begin(), std::make_unique<Document>());
            m_taken = std::make_unique<TakenDecisions>(m_storage, View(), document->Root(), *document->formerUIDs);
        }
        m_taken->KeepWithOthers(object);
    }
    if (m_taken)
        m_taken->Forget(object);
}

void DecisionDocuments::ForgetOwn(const iDBObject& object)
{
    for (const auto& document : m_waiting)
        if (iStorageItem* item = ItemIn(document->Root(), StorageTable::Of(object).type, LastItemRead(object)))
            if (!item->GetIntAttribute("sent"))
                item->Remove();
}

} // namespace sdb
