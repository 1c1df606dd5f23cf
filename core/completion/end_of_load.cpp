#include "core/completion/steps.h"
#include "platform/database/author.h"

using namespace sdb;

int DVQ_Database::OnEndLoad()
{
    if (!GetObject())
        return 0;
    // Listeners may change anything, so they hear of it only when all is complete.
    GetObject()->AsOne([&] {
        Complete();
        if (LoadWaiting())
            Complete();
    });
    return 0;
}

void DVQ_Database::Complete()
{
    const qor_ns::SDBAIF::Authorship library(qor_ns::SDBAIF::Author::Library);
    m_reception->isNewLoad = false; // a single layer that comes later makes none unknown
    DeletePadsWithoutLayer(*this);
    DVQ_BeoBoardOutline outline = BuildDefaultStackup(*this); // whose layers name the outlines of components
    NameMountingHoles(*this);

    DeleteFromTosOfUnplacedPins(*this);
    PutFromTosIntoNets(*this);
    SetNetTypesFromAttributes(*this);

    DeleteUnplacedAndPinlessComponents(*this);
    DeriveComponentValues(*this);
    RebuildComponentOutlines(*this, *m_reception);

    DeletePinsWithoutComponent(*this);
    GivePinsTheirSentNames(*this);
    GatherUnconnectedPins(*this);
    MarkSurfaceMountedPins(*this);

    BuildElectricalNets(*this);
    BuildDifferentialPairs(*this);

    if (m_reception->bottomLayer < 0)
        m_reception->bottomLayer = int(m_reception->layers.size());
    BuildCopperAreas(*this);
    MergeBoardOutline(*this, outline);
}
