#include "schema/board/BeoMultiboardOutline.h"

#include "platform/utility/exception.h"

// So the host learns that the design is a rigid-flex one. All that has come for the outline stays.
int DVQ_BeoMultiboardOutline::DVQLoader::OnEndObjectUpdate()
{
    throw qor_ns::SYS_Exception("RIGIDFLEXDESIGN");
}
