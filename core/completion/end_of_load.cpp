#include "core/completion/steps.h"
#include "core/exchange_database.h"
#include "platform/database/author.h"

using namespace sdb;

int DVQ_Database::OnEndLoad()
{
    const qor_ns::SDBAIF::Authorship client(qor_ns::SDBAIF::Author::Client);
    m_padsToDelete.DeleteAll();
    NameMountingHoles(*this);

    DeleteFromTosOfUnplacedPins(*this);
    PutFromTosIntoNets(*this);
    TakeNetTypesFromAttributes(*this);

    DeleteUnplacedAndPinlessComponents(*this);
    DeriveComponentValues(*this);
    RebuildComponentOutlines(*this, [this](std::size_t n) { return n < m_layers.size() && m_layers[n].type != -1; });

    DeletePinsWithoutComponent(*this);
    GatherUnconnectedPins(*this);
    MarkSurfaceMountedPins(*this);

    BuildElectricalNets(*this);
    BuildDifferentialPairs(*this);

    DVQ_BeoBoardOutline outline = BuildDefaultStackup(*this);
    if (m_bottomLayer < 0)
        m_bottomLayer = int(m_layers.size());
    m_copperAreas.Build(*this);
    MergeBoardOutline(*this, outline);
    return 0;
}
