/*
 * Loads a design from a document, saves it into one, and records deletions for later saves and
 * queries. A document with nothing but decisions takes a short way through m_storage->decisions,
 * while others are read and written by sections, with a StorageLoader for each type. Before
 * sections are written, objects get their keys and items their names. Storage carries deletions,
 * decisions and renamings from one call to the next.
 */
#include "core/storage/storage.h"

#include "core/database.h"
#include "core/default_stackup.h"
#include "core/storage/design_finder.h"
#include "platform/database/author.h"
#include "platform/database/uid.h"
#include "schema/common/storage/loader.h"
#include "schema/common/storage/reader.h"
#include "schema/common/storage/relations.h"

#include <algorithm>
#include <climits>
#include <set>

using namespace qor_ns;
using namespace sdb;

// Storage holds the finder only weakly, so it lives just as long as a caller keeps the returned
// pointer. The root matters only when a new one is made.
std::shared_ptr<DesignFinder> Storage::Finder(iStorageItem* root)
{
    std::shared_ptr<DesignFinder> finder = m_finder.lock();
    if (!finder)
        m_finder = finder = std::make_shared<DesignFinder>(*m_design.GetObject(), root);
    return finder;
}

// What the host has said about lasting UIDs stays, and so does isClearing.
void Storage::Clear()
{
    deletions.Clear();
    decisions.Clear();
    renamings.clear();
    savesChanges = false;
}

static const TypeFacts* FactsOf(const DBUID* type)
{
    return type ? TypeOf(type->id) : nullptr;
}

void SDB_Database::Load(iStorageItem* root)
{
    // Listeners may change anything, the very tree too, so they hear of a load only when it is over.
    if (root && GetObject())
        GetObject()->AsOne([&] { LoadAtOnce(*root); });
}

void SDB_Database::LoadAtOnce(iStorageItem& root)
{
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    // The shapes would be dropped, and the next save would erase them. The design may have layers of the default name.
    if (!m_stackup)
        SetGeomStackup(DefaultStackupName, std::uint64_t(-1));
    if (m_stackup && m_stackup->GetGeomLayerCount() == 0)
        m_stackup->SetGeomLayerCount(DefaultLayerCount);

    // Decisions are taken in and applied as far as they are due. The sections, isFromFile and
    // CompleteLoad are passed over.
    if (HasOnlyDecisions(root)) {
        m_storage->decisions.Load(root);
        LoadWaiting();
        return;
    }
    // This has to be found out before the sections bring in objects of their own. Only the first
    // object of each type is looked at.
    const bool isOverClients = std::ranges::any_of(AllTypes, [&](const TypeFacts* type) {
        const iDBObject* const first = GetObject()->GetChild(type->id, 0);
        return first && IsUIDLocked(*first);
    });
    // Held to the end although nothing below names it: m_storage has only a weak pointer, so
    // without this one a call of Finder could build another.
    const auto finder = m_storage->Finder(&root); // the same for all sections
    ForSections(root, [&](const TypeFacts& type, iStorageItem& section) {
        if (type.section)
            StorageLoader(this, type).Load(&section);
    });
    // Once set, it isn't taken back by a later load over clients' objects.
    m_storage->decisions.isFromFile |= !isOverClients;
    CompleteLoad(*this);
}

bool SDB_Database::LoadWaiting()
{
    const SDBAIF::Authorship document(SDBAIF::Author::Document);
    // The answer is taken before the renaming and says nothing about it.
    const bool isAnyDue = m_storage->decisions.LoadWaiting(m_storage->renamings);
    Rename(m_storage->renamings);
    return isAnyDue;
}

void SDB_Database::Save(iStorageItem* root, bool modifiedOnly)
{
    // Listeners, who may clear the tree, hear of it when all is saved.
    if (root && GetObject())
        GetObject()->AsOne([&] { SaveAtOnce(*root, modifiedOnly); });
}

void SDB_Database::SaveAtOnce(iStorageItem& root, bool modifiedOnly)
{
    // Saving changes into an empty root that inherits nothing writes the decisions alone and
    // leaves savesChanges as it was. A full save into the same root goes on to the sections.
    if (modifiedOnly && (HasOnlyDecisions(root) || !(root.HasContent() || root.IsInherited())))
        return m_storage->decisions.Save(root);
    // Stays set until Clear, so after one save of changes, even a full save no longer forgets the
    // items saved.
    m_storage->savesChanges |= modifiedOnly;
    if (!m_storage->savesChanges)
        m_storage->deletions.ForgetItemsSaved();
    m_storage->decisions.ownKeys.GiveAll(*GetObject(), m_storage->deletions);
    // Only a full save gets here with such a root. The old children go before items are named and
    // written.
    if (HasOnlyDecisions(root)) {
        ForChildren(root, [](iStorageItem& former) { former.Remove(); });
        root.SetIntAttribute("changes", 0);
    }
    NameItems(*this, root, modifiedOnly, m_storage->deletions);
    for (const TypeFacts* type : AllTypes)
        if (!modifiedOnly || type->saves != TypeFacts::Saves::OnlyInFull)
            StorageLoader(this, *type).SaveSection(root, modifiedOnly);
}

int SDB_Database::LevelOf(const iDBObject& object, const char* property) const
{
    // No finder is made just for this question. While nobody holds one, the answer is INT_MAX, as
    // for a property that the item lacks.
    const auto finder = m_storage->PresentFinder();
    iStorageItem* const item = finder ? finder->Item(StorageTable::Of(object).type, LastItemRead(object)) : nullptr;
    const iStorageItem* const value = item ? item->GetChild(property) : nullptr;
    return value ? value->GetLevel() : INT_MAX;
}

void SDB_Database::SetLastingUIDs(bool areLasting, const DBUID* type)
{
    // Switching off is noted only for a type that was switched on before. On and then off leaves
    // an entry with false, by which HadLastingUIDs can tell; off alone leaves no entry.
    for (const TypeFacts* each : AllTypes)
        if ((!type || each->id->id == type->id) && (areLasting || m_storage->haveLastingUIDs.contains(each)))
            m_storage->haveLastingUIDs[each] = areLasting;
}

bool SDB_Database::HasLastingUIDs(const DBUID* type) const
{
    const TypeFacts* const facts = FactsOf(type);
    // The pointer itself is the answer: null gives false, known facts give true.
    if (!facts || facts->hasLastingUIDs)
        return facts;
    const auto said = m_storage->haveLastingUIDs.find(facts);
    return said != m_storage->haveLastingUIDs.end() && said->second;
}

bool SDB_Database::HadLastingUIDs(const DBUID* type) const
{
    return !HasLastingUIDs(type) && m_storage->haveLastingUIDs.contains(FactsOf(type));
}

void SDB_Database::OnDeletion(int /*event*/, void* deleted)
{
    iDBObject& object = *static_cast<iDBObject*>(deleted);
    const TypeFacts& type = *TypeOf(object.GetTypeID()->id);
    if (type.deletion)
        type.deletion(object);
    // The uid has a value only once GetUID has answered true. This is done even while the database
    // is being cleared.
    if (std::int64_t uid; !Awaited().IsEmpty() && object.GetUID(uid))
        Awaited().Forget({uid, type.code});
    if (m_storage->isClearing)
        return;
    m_storage->decisions.OnDeleted(object);
    m_storage->deletions.KeepItemsOf(object);
    bool isForItself = false; // or together with another object
    object.GetFlag(&SDBAIF::DBUID_Modified, SDBAIF::WholeObject, isForItself);
    // A deletion that counts as sent is followed even for a part of another object. Of the others,
    // only an object deleted for itself is entered.
    if (SDBAIF::Authorship::CountsAsSent())
        return m_storage->deletions.Follow(object);
    if (!isForItself)
        return;
    NoteDeletedLink(object);
    if (!IsKnownToClients(object))
        m_storage->decisions.ForgetOwn(object);
    m_storage->deletions.Enter(object);
}

void SDB_Database::RegisterDeletion(const char* type, const char* object, bool isDeleted)
{
    const TypeFacts* const facts = TypeNamed(type ? type : "");
    if (!facts || !GetObject())
        return;
    if (isDeleted)
        return m_storage->deletions.Register(*facts, object, true);
    m_storage->deletions.Withdraw(*facts, object, *GetObject());
    m_storage->decisions.WithdrawDeletion(*facts, object);
}

bool SDB_Database::HasRegisteredDeletions(const char* type) const
{
    const TypeFacts* const facts = TypeNamed(type ? type : "");
    return facts && m_storage->deletions.HasAny(*facts);
}

bool SDB_Database::IsDeletedByHost(const DBUID* type, std::int64_t uid) const
{
    return m_storage->deletions.StaysAway(*TypeOf(type->id), uid);
}

bool SDB_Database::IsDeletedByHost(const DBUID* type, const SYS_String& name, iDBObject* owner) const
{
    const TypeFacts* const facts = FactsOf(type);
    return facts && m_storage->deletions.Holds(*facts, name, owner);
}

void SDB_Database::OnDeletedAgain(const DBUID* type, std::int64_t uid)
{
    if (!GetObject())
        return;
    const TypeFacts& facts = *TypeOf(type->id);
    Awaited().Take({uid, facts.code}); // for good
    m_storage->deletions.Free(facts, uid);
    m_storage->decisions.OnDeletedAgain(facts, uid);
}

void SDB_Database::SaveDeleted(const DBUID* type, iStorageItem* root) const
{
    const TypeFacts* const facts = FactsOf(type);
    if (!facts || !root)
        return;
    std::set<std::string> items;
    for (const auto& [item, deletion] : m_storage->deletions.Of(*facts))
        if (!deletion.isVoid && !item.starts_with('\n') && // a whole design has only what has a name
            !deletion.SentAgain(*GetObject()) &&
            (!deletion.isOwn || ItemIn(*root, *facts, item))) // a new document just lacks users' own
            items.insert(item);
    // A name that a present object uses must not be marked, or that object would be saved as
    // deleted. With A and B deleted and B in use again, only A is marked.
    if (!items.empty())
        ForChildren(*GetObject(), type, [&](const iDBObject& object) { items.erase(LastItem(object)); });
    for (const std::string& name : items)
        MarkDeleted(*root->GetChild(type->key, true)->GetChild(name.c_str(), true));
}
