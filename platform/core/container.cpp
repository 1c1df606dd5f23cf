/*
 * Clears a container in two passes, first collecting handles and then removing, so that removals
 * can't upset the walk.
 */
#include "platform/core/container.h"

#include "platform/core/attempts.h"

namespace qor_ns::SCL {

template class tEvent<iContainer>;

void iContainer::Clear()
{
    std::vector<tHandle<void>> present;
    for (tHandle<void> next; GetNextHandle(next);)
        present.push_back(next);
    // A removal that throws doesn't stop the others.
    cAttempts attempts;
    for (const tHandle<void>& element : present)
        attempts.Try([&] { RemoveHandle(element); });
    attempts.Finish();
}

} // namespace qor_ns::SCL
