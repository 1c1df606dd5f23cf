#include "schema/board/BeoDrawObject.h"

// Drawing objects come only by the relations of components and dimensions. What is sent for one of them finds no
// current object.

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
