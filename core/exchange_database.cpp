/*
 * Ties a database to the shared reception of its design, converts incoming lengths and decides
 * which client's commands are accepted. Attach fetches m_reception, which the layer and outline
 * methods need. Transactions and commands each set their client at the start and reset it to 0 at
 * the end, but only the command's client affects m_isOpen.
 */
#include "core/exchange_database.h"

#include "core/completion/steps.h"
#include "core/exchange/units.h"
#include "core/notes.h"
#include "platform/core/lasting.h"
#include "schema/board/BeoComponent.h"
#include "schema/verification/GoProduct.h"

#include <atomic>
#include <utility>

using namespace qor_ns;

DVQ_Database* DVQ_Database::s_db = nullptr;

DVQ_Database::DVQ_Database(SDBAIF::iDatabase* root)
{
    Attach(root, nullptr);
    std::atomic_ref(s_db).store(this);
}

DVQ_Database::~DVQ_Database()
{
    // Clears s_db only if it still points here. With A made before B, destroying A leaves B in
    // place, while destroying B leaves null even if A lives on. The exchange overwrites its first
    // argument on failure, hence the local copy.
    DVQ_Database* newest = this;
    std::atomic_ref(s_db).compare_exchange_strong(newest, nullptr);
}

DVQ_Database& DVQ_Database::None()
{
    // The default constructor doesn't touch s_db, so this one never counts as the newest database.
    static DVQ_Database& none = Lasting([] { return DVQ_Database(); });
    return none;
}

void DVQ_Database::Attach(SDBAIF::iDatabase* root, SDBAIF::iIDSet* ids)
{
    SDB_Database::Attach(root, ids);
    m_reception = sdb::Reception::Of(root);
    InitID(&DBUID_Antipad, true);
}

// Empties the reception in place: the other databases that share it lose its content too.
void DVQ_Database::Clear()
{
    *m_reception = {};
    SDB_Database::Clear();
}

void DVQ_Database::Load(SCL::iStorageItem* root)
{
    if (!GetObject())
        return;
    // RegisterLoadedLayers takes its order from the stackups, so SortStackups has to run before
    // it.
    GetObject()->AsOne([&] {
        SDB_Database::Load(root);
        sdb::SortStackups(*this);
        RegisterLoadedLayers();
    });
}

DVQ_Database* DVQ_Database::Instance()
{
    // An atomic load, to match the atomic writes of the constructor and the destructor.
    return std::atomic_ref(s_db);
}

SYS_String DVQ_Database::GetDesignType() const
{
    DVQ_GoProduct product;
    product.GetFirst(this);
    switch (product.GetProductName()) {
    case EGeProductName::ProductName7:
        return "VESK";
    case EGeProductName::ProductName25:
        return "Allegro";
    case EGeProductName::ProductName116:
        return "Carrowmede";
    default:
        return "";
    }
}

void DVQ_Database::SetThisClientId(std::uint16_t client)
{
    m_thisClient = client;
    // Works out m_isOpen again, as the new id may change the answer for a command already under
    // way.
    SetCommandClient(m_commandClient);
}

void DVQ_Database::SetCommandClient(std::uint16_t client)
{
    m_commandClient = client;
    // With 3 as its own client, the database is open to commands of 3 and closed to those of 5.
    // The 0 from OnEndCommand opens it again.
    m_isOpen = !m_commandClient || !m_thisClient || m_commandClient == m_thisClient;
}

std::int16_t DVQ_Database::GetClientType(std::uint16_t client) const
{
    const auto type = m_clientTypes.find(client);
    return type == m_clientTypes.end() ? -1 : type->second;
}

int DVQ_Database::OnStartTransaction(std::uint16_t client)
{
    m_transactionClient = client;
    return Accepted;
}

int DVQ_Database::OnEndTransaction(std::uint16_t)
{
    m_transactionClient = 0;
    return Accepted;
}

int DVQ_Database::OnStartCommand(std::int16_t, std::uint16_t client)
{
    SetCommandClient(client);
    return Accepted;
}

int DVQ_Database::OnEndCommand()
{
    SetCommandClient(0);
    return Accepted;
}

int DVQ_Database::OnSetAttributePoint(std::int16_t code, DVQ_Point value)
{
    // Each coordinate is rounded by itself: 1234 becomes 123, and -1235 becomes -124.
    return SDB_Database::OnSetAttributePoint(code, {FromExchangeUnits(value.x), FromExchangeUnits(value.y)});
}

int DVQ_Database::OnSetAttributeMeasure(std::int16_t code, DVQ_Measure value)
{
    return SDB_Database::OnSetAttributeMeasure(code, FromExchangeUnits(value));
}

int DVQ_Database::OnSetAttributeDMeasure(std::int16_t code, DVQ_DMeasure value)
{
    return SDB_Database::OnSetAttributeDMeasure(code, FromExchangeUnits(value.value));
}

void DVQ_Database::DeletePad(SDBAIF::iDBObject* pad)
{
    SYSDB::External::cHandle marked;
    marked.SetHandle(pad);
    // Nothing is deleted here, the pad only gets a mark.
    sdb::Note::Write(marked, sdb::Note::IsToBeDeleted, true);
}

bool DVQ_Database::NoteOutlineOf(const DVQ_BeoComponent& component)
{
    // A component that is noted twice counts once. Outside a load nothing is kept, and the caller
    // learns it from the answer.
    if (m_reception->newlyOutlined)
        m_reception->newlyOutlined->insert(component.GetHandle());
    return m_reception->newlyOutlined.has_value();
}

SYS_String GetUniqueName(const DVQ_Database* database, const SDBAIF::DBUID* type, const SYS_String& base,
                         std::int64_t& counter)
{
    SYS_String name;
    // Also "dummy" when the database's own search fails.
    return database && database->GetUniqueName(name, type, base.c_str(), counter) ? name : "dummy";
}
