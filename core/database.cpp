/*
 * Ties the typed database to the root that it works on. Attaching numbers the schema ids there,
 * hooks up the deletion listener and takes the chosen geometry layers along to another root.
 * Clearing empties the design and then the storage kept beside it. The exchange gets the loader
 * for each type from here.
 */
#include "core/database.h"

#include "core/notes.h"
#include "core/storage/storage.h"
#include "platform/utility/exception.h"
#include "schema/common/exchange/loader.h"
#include "schema/common/exchange/table.h"

#include <utility>

using namespace qor_ns;

// The set gets only copies, since all databases share the records.
static void CheckNumbers(SDBAIF::iIDSet& ids)
{
    // A fresh root tells the number that each key has in the process. The set has to give the copy
    // the same one, and the first difference ends the check.
    const auto root = SDBAIF::CreateDatabase();
    for (SDBAIF::DBUID* const* id = SDB_Database::s_DBUID; *id; ++id) {
        SDBAIF::DBUID copy{(*id)->key};
        if (!root->AssignID(*id) || !ids.AssignID(&copy) || copy.id != (*id)->id)
            throw SYS_Exception("The id set doesn't number the schema as the database does");
    }
}

SDB_Database::SDB_Database() : m_storage(std::make_unique<sdb::Storage>(*this)) {}

SDB_Database::~SDB_Database() = default;

void SDB_Database::Attach(SDBAIF::iDatabase* root, SDBAIF::iIDSet* ids)
{
    // Comes before any change to the database, so that the exception leaves nothing half attached.
    if (ids)
        CheckNumbers(*ids);
    // Asked before the base class takes the new root, since afterwards both would be the same.
    const bool isOtherRoot = root != GetObject();
    m_deletionListener.Disconnect();
    cDatabase::Attach(root, ids);

    if (root) {
        for (DBUID* const* id = s_DBUID; *id; ++id)
            root->AssignID(*id);
        sdb::Declare(*root);
        sdb::Note::Declare(*root);
    }

    for (const sdb::TypeFacts* type : sdb::AllTypes)
        if (SCL::iEvent* deletions = root ? root->DeletionsOf(type->id) : nullptr)
            deletions->AddListener(&m_deletionListener);
    // Attaching the same root again keeps the storage and the stackup.
    if (!isOtherRoot)
        return;

    m_storage->Clear();
    // A design takes shapes only on geometry layers of its own.
    const SYSDB::External::cGeomStackup former = std::exchange(m_stackup, nullptr);
    // Only a stackup without layers takes over the former count: after 400 layers, one with 0 gets
    // 400, but one with 12 keeps its 12.
    if (former && GetGeomStackup(m_stackupName.c_str(), m_stackup, true) && m_stackup->GetGeomLayerCount() == 0)
        m_stackup->SetGeomLayerCount(former->GetGeomLayerCount());
}

void SDB_Database::Clear()
{
    SCL::cAttempts attempts;
    // The flag covers only the clearing by the base class. The storage is emptied after that, so
    // that nothing noted meanwhile stays.
    m_storage->isClearing = true;
    attempts.Try([&] { cDatabase::Clear(); });
    m_storage->isClearing = false;
    m_storage->Clear();
    attempts.Finish();
}

int SDB_Database::EnableNotifications(int enable, int notifyAll)
{
    return GetObject() && GetObject()->EnableNotifications(enable, notifyAll);
}

void SDB_Database::NotifyAll()
{
    if (GetObject())
        GetObject()->NotifyAll();
}

void SDB_Database::SetGeomStackup(const char* name, std::uint64_t layerCount)
{
    if (!name)
        m_stackup = nullptr;
    else if (GetGeomStackup(name, m_stackup, true)) {
        m_stackupName = name;
        // A count of -1 arrives here as the highest unsigned number.
        if (layerCount != std::uint64_t(-1))
            m_stackup->SetGeomLayerCount(std::int64_t(layerCount));
    }
}

SDBAIF::iGeomLayer* SDB_Database::GetGeomLayer(std::uint64_t number) const
{
    return m_stackup ? m_stackup->GetGeomLayer(std::int64_t(number)) : nullptr;
}

bool SDB_Database::GetGeomLayer(std::uint64_t number, SDBAIF::iGeomLayer** layer) const
{
    return SCL::AssignRef(layer, GetGeomLayer(number)) && *layer;
}

std::unique_ptr<DVQ_InputInterface> SDB_Database::MakeLoader(std::int16_t typeCode)
{
    const sdb::ExchangeTable* const table = sdb::ExchangeTable::Of(typeCode);
    // With null, the intake accepts what comes for the type and ignores it.
    if (!table)
        return nullptr;
    if (const auto makeOwnLoader = table->Type().makeOwnLoader)
        return std::unique_ptr<Loader>(makeOwnLoader(this));
    return std::make_unique<sdb::ExchangeLoader>(this, table->Type());
}
