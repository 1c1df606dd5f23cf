/*
 * Keeps what users have decided as item trees in a list of waiting documents, applies what can
 * find its objects after a load, and writes the remainder into the next save. `Load` puts new
 * documents at the front of the list without applying them; `LoadWaiting` then searches, applies
 * and replaces the list by the rests. `Save` writes present decisions first, then the waiting ones
 * below "earlier", then the UID lists. Deletions between loads go into documents at the front of
 * the same list, which `Taken` makes on demand and `EndTaken` lets go of. Withdrawn deletions are
 * merely noted until `TakeBack` clears them, before a load, a save or a newly taken deletion.
 */
#include "core/storage/decision_documents.h"

#include "core/database.h"
#include "core/storage/object_item.h"
#include "platform/database/author.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/reader.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/writer.h"

using namespace qor_ns;

namespace sdb {

// The item below which a document keeps what still waits of earlier ones.
static const char Earlier[] = "earlier";

bool HasOnlyDecisions(const iStorageItem& root)
{
    return root.GetIntAttribute("changes");
}

ClientView DecisionDocuments::View()
{
    return {m_design, m_deletions, ownKeys, m_former};
}

void DecisionDocuments::Clear()
{
    ownKeys.Clear();
    isFromFile = false;
    EndTaken();
    m_waiting.clear();
    m_withdrawn.clear();
    m_former.clear();
    m_saved.clear();
}

void DecisionDocuments::Load(const iStorageItem& root)
{
    // The withdrawn paths concern deletions that waited so far. Taken back any later, they would
    // also clear equal ones in the document that is being loaded.
    TakeBack();
    EndTaken();
    // A list, since `latest` has to stay valid while earlier documents are added behind it, and
    // the splice at the end moves them without a copy.
    std::list<DecisionDocument> all(1);
    DecisionDocument& latest = all.front();
    latest.isLate = false;
    SCL::Copy(root, latest.Root(), root.GetLevel("changes")); // it tells all itself, whatever it inherits
    // This runs over the latest document alone: the older ones keep their numbering in their own
    // sections, where `AreAlike` compares it.
    ForSections(latest.Root(), [&](const TypeFacts& type, const iStorageItem& section) {
        if (section.HasAttribute("numbering"))
            m_former[&type].checksum = section.GetStringAttribute("numbering");
    });
    if (iStorageItem* const earlier = latest.Root().GetChild(Earlier)) {
        ForChildren(*earlier, [&](const iStorageItem& document) { SCL::Copy(document, all.emplace_back().Root()); });
        earlier->Remove();
    }
    for (const DecisionDocument& document : all) {
        ForItems(document.Root(), [&](const TypeFacts& type, iStorageItem& item) { ownKeys.Learn(type, KeyIn(item)); });
        // `ListUIDs` writes the list into just one section of a type, and that may lie in an
        // earlier document, so all are looked through.
        ForSections(document.Root(), [&](const TypeFacts& type, const iStorageItem& section) {
            if (const SYS_String uids = section.GetStringAttribute("uids"); !uids.empty())
                m_former[&type].uids = UIDList(uids);
        });
        // Before the splice, so that this changes what waited already, but not the documents that
        // came along in the same load.
        Replace(document);
    }
    m_waiting.splice(m_waiting.begin(), all);
}

// Whether two items of one name mean the same object. Where UIDs don't last, they tell that only within one numbering.
static bool AreAlike(const TypeFacts& type, iStorageItem& one, iStorageItem& other)
{
    const iStorageItem &section = *one.GetParent(), &otherSection = *other.GetParent();
    // The UIDs alone decide here: 7 and 7 are alike, 7 and 8 are not, and two items without any
    // are alike.
    if (section.HasAttribute("uids"))
        return UIDIn(one) == UIDIn(other);
    // A name that ends with the mark of its UID depends on that number, so it needs the same
    // numbering on both sides. Any other name is enough by itself.
    const bool hasMark = ItemPath(StorageTable::Of(type), one.ViewName()).name.ends_with(MarkOf(UIDIn(one)));
    return !hasMark || section.GetStringAttribute("numbering") == otherSection.GetStringAttribute("numbering");
}

// What a document tells again, or otherwise, no longer waits.
void DecisionDocuments::Replace(const DecisionDocument& later)
{
    for (const DecisionDocument& former : m_waiting)
        ForItems(later.Root(), [&](const TypeFacts& type, iStorageItem& item) {
            iStorageItem* const same = ItemIn(former.Root(), type, item.GetName());
            if (!same || !AreAlike(type, *same, item))
                return;
            if (IsDeleted(item))
                same->SetIntAttribute("deleted", 0);
            // "made" turns the former item into a reference, so that `DecidedObjects::Find` makes
            // no object for it. That is left to the later item.
            if (!IsReference(item))
                same->SetIntAttribute("made", 1);
            // What both tell goes from the former item. If that has A and B, and the later one has
            // B and C, the former keeps A. Its "-UID" stays in any case.
            ForChildren(item, [&](const iStorageItem& child) {
                if (iStorageItem* told = child.ViewName() == "-UID" ? nullptr : same->GetChild(child.ViewName().data()))
                    told->Remove();
            });
        });
}

bool DecisionDocuments::LoadWaiting(Renamings& renamings)
{
    TakeBack();
    EndTaken();
    const bool isAnyRepeated = m_deletions.Repeat(*m_design.GetObject()); // by the names that the load has completed
    // One view serves all documents: what `DecidedObjects::Make` enters under a key for one
    // document is found by that key for the next, and an object doomed by one is doomed for the
    // others.
    ClientView view = View();
    // What clients have sent is looked up for all documents before the next loop calls `FindOwn`,
    // which may make objects. `Apply` waits until both are through.
    std::list<Decisions> all;
    for (const DecisionDocument& document : m_waiting)
        all.emplace_back(view, document).objects.FindSent();
    std::list<DecisionDocument> rests;
    for (Decisions& decisions : all) {
        decisions.objects.FindOwn();
        // The rest inherits `isOfThisSession`, but not `isLate`. That starts as true again, so
        // what is left of the latest document counts as late from the next try on.
        DecisionDocument& rest = rests.emplace_back();
        rest.isOfThisSession = decisions.document.isOfThisSession;
        decisions.CopyRest(rest.Root());
        if (!rests.back().Root().HasContent())
            rests.pop_back();
    }
    bool isAnyDue = false;
    for (Decisions& decisions : all) {
        // `|=` doesn't short-circuit, so `Apply` runs for each document, even after one has
        // answered true.
        isAnyDue |= decisions.Apply();
        renamings.splice(renamings.end(), decisions.renamings);
    }
    if (isAnyDue)
        CompleteLoad(m_design);
    // The documents that `all` refers to live on in `rests` until the end of this method.
    m_waiting.swap(rests);
    // The search above still compares with the former UIDs (see `Search::ByPath`), so those of the
    // last save may take their place only now. The exchange leaves `m_saved` empty for the next
    // save.
    for (const auto& [type, uids] : std::exchange(m_saved, {})) {
        m_former[type].uids = uids;
        m_former[type].uidsOfLoad = {};
    }
    for (const TypeFacts* type : AllTypes) {
        FormerNumbering& former = m_former[type];
        const iDBObject* const last = m_design.GetObject()->GetChild(type->id, m_design.GetCount(type->id) - 1);
        former.latest = last ? last->GetCreationNumber() : 0;
        if (std::ranges::none_of(m_waiting, [type](const DecisionDocument& document) {
                return document.Root().GetChild(type->id->key);
            })) {
            former.uids = {}; // may be a million
            former.uidsOfLoad = {};
        }
    }
    return isAnyDue || isAnyRepeated;
}

static void SaveDecided(ClientView& view, iStorageItem& root)
{
    // Creating the sections up front fixes their order, whichever gets an item first. Those that
    // stay empty are removed below.
    for (const TypeFacts* type : AllTypes) // in this order
        if (type->section)
            root.GetChild(type->id->key, true);
    DecidedItems items(view, root);
    for (const TypeFacts* type : AllTypes) {
        const StorageTable& table = StorageTable::Of(*type);
        for (AnyHandle object(*type, nullptr); table.comesBack && object.GetNext(&view.design);)
            if (IsDecided(table, object))
                items.Write(object);
    }
    items.AddDeletions();
    ForSections(root, [&](const TypeFacts& type, iStorageItem& section) {
        if (!section.HasContent())
            return section.Remove();
        view.WriteNumbering(type, section);
        section.SortChildren();
    });
}

// Whole, before it takes the place of a former one.
void DecisionDocuments::Save(iStorageItem& root)
{
    TakeBack();
    const SCL::cStorageTree tree;
    iStorageItem& own = *tree.GetRoot();
    own.SetIntAttribute("changes", 1);
    ClientView view = View();
    // The order matters: `SaveWaiting` looks up the deletions that `SaveDecided` has written, and
    // `ListUIDs` needs the sections of both.
    SaveDecided(view, own);
    SaveWaiting(view, own);
    ListUIDs(view, own);

    ForChildren(root, [](iStorageItem& former) { former.Remove(); });
    SCL::Copy(own, root);
}

namespace {

// The host puts a finding that a verification has numbered anew under the identity of the former one. What belonged to
// that goes, too.
class ReplacedFindings {
public:
    ReplacedFindings(const SDBAIF::iDatabase& design, const DecisionDocument& document, FormerNumberings& former,
                     UIDList FormerNumbering::*uids)
        : m_design(design), m_document(document), m_former(former), m_uids(uids)
    {
    }

    bool Has(const TypeFacts& type, iStorageItem& item)
    {
        // True as soon as the item, or something it belongs to, has a lasting UID that the design
        // lacks, while an identity it names has a new finding. So items about parts go together
        // with their finding.
        return m_document.AnyUpwards(type, item, [&](const TypeFacts& each, iStorageItem& told) {
            const auto uid = each.hasLastingUIDs ? UIDIn(told) : std::nullopt;
            return uid && !m_design.GetByUID(each.id, *uid) && // it may have come again
                   std::ranges::any_of(each.properties, [&](const PropertyFacts& property) {
                       return property.reaches && HasNewUnder(property.reaches, each, told);
                   });
        });
    }

private:
    // Whether the identity has a finding that wasn't there at the last save. Thousands may share it.
    bool HasNewUnder(const char* identity, const TypeFacts& type, iStorageItem& item)
    {
        const iStorageItem* const told = item.GetChild(identity);
        const StorageTable::Entry* const relation = told ? StorageTable::Of(type).Find(identity) : nullptr;
        const auto named = relation ? ParentIn(*relation, *told) : std::nullopt;
        const iDBObject* const present = named ? m_design.GetByName(named->type.id, named->name.c_str()) : nullptr;
        if (!present)
            return false;
        // The findings of an identity are walked on the first question only; later ones read the
        // stored answer.
        const auto [known, isFirst] = m_haveNew.try_emplace(present);
        bool& hasNew = known->second;
        if (isFirst)
            ForChildren(*present, relation->id, [&](const iDBObject& finding) {
                // If the list holds 3 and 5, and the identity now has 5 and 9, then 9 makes it
                // true. Findings without a saved UID don't count.
                const auto uid = SavedUID(finding);
                hasNew |= uid && !(m_former[&type].*m_uids).Holds(*uid);
            });
        return hasNew;
    }

    const SDBAIF::iDatabase& m_design;
    const DecisionDocument& m_document;
    FormerNumberings& m_former;
    UIDList FormerNumbering::*const m_uids;               // of those that aren't new
    std::unordered_map<const iDBObject*, bool> m_haveNew; // by identity
};

} // namespace

void DecisionDocuments::SaveWaiting(ClientView& view, iStorageItem& root)
{
    iStorageItem& earlier = *root.GetChild(Earlier, true);
    // What the first ones tell has gone since the last load.
    auto taken = std::ranges::count_if(m_taken, [](const auto& each) { return each != nullptr; });
    for (int number = 1; const DecisionDocument& document : m_waiting) {
        // `Taken` puts its documents at the front, so counting down picks them out: with one
        // taken, the first document gets `uidsOfLoad` and the others get `uids`.
        ReplacedFindings findings(*m_design.GetObject(), document, m_former,
                                  taken-- > 0 ? &FormerNumbering::uidsOfLoad : &FormerNumbering::uids);
        std::vector<iStorageItem*> gone; // each stays until its parts have been looked at
        ForItems(document.Root(), [&](const TypeFacts& type, iStorageItem& item) {
            // Only a file would bring back what users had made and deleted, and this session's lacks it.
            const bool isForgotten = isFromFile && IsDeleted(item) && item.GetIntAttribute("made");
            if (isForgotten || findings.Has(type, item))
                gone.push_back(&item);
        });
        for (iStorageItem* const item : gone)
            item->Remove();
        // A deletion that `root` already tells isn't told twice. This clears the mark in the
        // waiting document itself, not just in the copy.
        ForItems(document.Root(), [&](const TypeFacts& type, iStorageItem& item) {
            if (iStorageItem* told = IsDeleted(item) ? ItemIn(root, type, item.GetName()) : nullptr;
                told && IsDeleted(*told) && AreAlike(type, item, *told))
                item.SetIntAttribute("deleted", 0);
        });
        // The number advances only when something was copied, so the names have no gaps: if the
        // second document leaves nothing, the third becomes "2".
        iStorageItem& copy = *earlier.GetChild(std::to_string(number).c_str(), true);
        Decisions(view, document).CopyRest(copy, true); // nothing is found
        if (copy.HasContent())
            ++number;
        else
            copy.Remove();
    }
    if (!earlier.HasContent())
        earlier.Remove();
}

// The first section of a type that goes by lasting UIDs lists them. While no client has sent any, the former ones still
// count.
void DecisionDocuments::ListUIDs(ClientView& view, iStorageItem& root)
{
    std::unordered_set<const TypeFacts*> listed;
    const auto list = [&](const TypeFacts& type, iStorageItem& section) {
        if (!section.HasAttribute("uids") || !listed.insert(&type).second)
            return;
        // With 4 and 6 from the view and a waiting deletion of 5, the list covers 4, 5 and 6. If
        // the view has none, waiting deletions aren't added either, and the former list is written
        // again.
        std::vector<std::int64_t> all = view.NumberingOf(type).uids;
        for (const DecisionDocument& document : m_waiting) // a file lacks what was deleted, but its client sends it
            if (iStorageItem* const waiting = all.empty() ? nullptr : document.Root().GetChild(type.id->key))
                ForChildren(*waiting, [&](iStorageItem& item) {
                    if (const auto uid = IsDeleted(item) ? UIDIn(item) : std::nullopt)
                        all.push_back(*uid);
                });
        // Kept aside in `m_saved`, because the former list is still needed until `LoadWaiting` has
        // tried what waits.
        const UIDList& uids = m_saved[&type] = all.empty() ? m_former[&type].uids : UIDList(std::move(all));
        section.SetStringAttribute("uids", uids.Text());
    };
    ForSections(root, list);
    if (iStorageItem* const earlier = root.GetChild(Earlier))
        ForChildren(*earlier, [&](iStorageItem& document) { ForSections(document, list); });
}

// Takes effect with the next `TakeBack`; until then the waiting item still counts as deleted.
void DecisionDocuments::WithdrawDeletion(const TypeFacts& type, const SYS_String& path)
{
    m_withdrawn[&type].insert(path.c_str());
}

// All at once, before the documents change.
void DecisionDocuments::TakeBack()
{
    if (m_withdrawn.empty())
        return;
    for (const DecisionDocument& document : m_waiting)
        ForSections(document.Root(), [&](const TypeFacts& type, iStorageItem& section) {
            const auto withdrawn = m_withdrawn.find(&type);
            if (withdrawn == m_withdrawn.end())
                return;
            // An item may carry its path inside a key of the host's own, so both forms are
            // compared.
            const auto isWithdrawn = [&](const std::string& path) {
                return withdrawn->second.contains(path) || withdrawn->second.contains(PathInOwnKey(path));
            };
            ForChildren(section, [&](iStorageItem& item) {
                // Only the mark goes. The item stays, with whatever else it tells.
                if (IsDeleted(item) && std::ranges::any_of(PathsOf(StorageTable::Of(type), item), isWithdrawn))
                    item.SetIntAttribute("deleted", 0);
            });
        });
    m_withdrawn.clear();
}

void DecisionDocuments::EndTaken()
{
    // The taken decisions were made from the view in `m_lastLoad`, so they go first. Their
    // documents remain in `m_waiting` like any others.
    m_taken = {};
    m_lastLoad.reset();
}

TakenDecisions& DecisionDocuments::Taken(bool isOfThisSession)
{
    TakeBack();
    std::unique_ptr<TakenDecisions>& taken = m_taken[isOfThisSession];
    if (!taken) {
        // Adding to the front of a list moves no other document, so one already taken for the
        // other index stays valid.
        m_waiting.emplace_front().isOfThisSession = isOfThisSession;
        if (!m_lastLoad)
            m_lastLoad.emplace(View()).isOfLastLoad = true; // a client may draw a part anew before the old one goes
        taken = std::make_unique<TakenDecisions>(*m_lastLoad, m_waiting.front());
    }
    return *taken;
}

void DecisionDocuments::OnDeleted(iDBObject& object)
{
    if (SDBAIF::Authorship::CountsAsSent())
        Taken().KeepWithOthers(object);
    if (const auto uid = ClientUIDOf(object); uid && SDBAIF::Authorship::Present() == SDBAIF::Author::Client)
        KeepDeletions(StorageTable::Of(object).type, *uid);
    // Goes through `m_taken` directly, since `Taken` would add a document even where nothing has
    // been taken.
    for (const auto& taken : m_taken)
        if (taken)
            taken->Leave(object);
}

void DecisionDocuments::KeepDeletions(const TypeFacts& type, std::int64_t uid)
{
    // Keeps the deletion, then its parts, and leaves it last. If 12 has the part 13 and both have
    // deletions, the order is keep 12, keep 13, leave 13, leave 12. Without a deletion of its own,
    // the object still passes the call on to its parts.
    Deletions::Deletion* const deletion = m_deletions.WithUID(type, uid);
    if (deletion)
        Taken(!deletion->isFormer).Keep(*deletion);
    for (const Deletions::Deletion* part : m_deletions.PartsOf(type, uid))
        if (part->uid)
            KeepDeletions(*part->type, *part->uid);
    if (deletion)
        Taken(!deletion->isFormer).Leave(*deletion);
}

void DecisionDocuments::ForgetOwn(const iDBObject& object)
{
    // The host's own objects are looked up by their key as the item's name, in each waiting
    // document, and the whole item goes with all it tells.
    for (const DecisionDocument& document : m_waiting)
        if (iStorageItem* item = ItemIn(document.Root(), StorageTable::Of(object).type, KeyOf(object)))
            item->Remove();
}

} // namespace sdb
