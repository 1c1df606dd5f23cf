#include "schema/board/BeoDrawObject.h"

// Drawing objects come only by the relations of components and dimensions. Calls for one of them find no current
// object.

int DVQ_BeoDrawObject::DVQLoader::OnAddObject(DVQ_UID)
{
    return Accepted;
}

int DVQ_BeoDrawObject::DVQLoader::OnDeleteObject(DVQ_UID)
{
    return Accepted;
}

int DVQ_BeoDrawObject::DVQLoader::OnModifyObject(DVQ_UID)
{
    return Accepted;
}

int DVQ_BeoDrawObject::DVQLoader::OnEndObjectUpdate()
{
    return Accepted;
}
