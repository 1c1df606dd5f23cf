/*
 * At the end of an object's update, copies the from and to points and layers into the numbered
 * ends, 0 for from and 1 for to, then makes a stroke between the points.
 */
#include "schema/board/BeoFromTo.h"

#include "core/database.h"

using namespace qor_ns;

int DVQ_BeoFromTo::DVQLoader::OnEndObjectUpdate()
{
    DVQ_BeoFromTo& fromTo = Current();
    const DVQ_Point from = fromTo.GetFrom();
    const DVQ_Point to = fromTo.GetTo();
    fromTo.SetEnd({from.x, from.y}, 0);
    fromTo.SetEnd({to.x, to.y}, 1);
    fromTo.SetLayer(fromTo.GetFromLayer(), 0);
    fromTo.SetLayer(fromTo.GetToLayer(), 1);

    // Unlike the layer of a geometry, FromLayer needs no translation.
    SCL::cSharedPtr<SDBAIF::iInputGeomIter> stroke;
    SDBAIF::GetGeomEngine()->CreateStroke(stroke.Receive(), from.x, from.y, to.x, to.y, 0, true, false);
    // Even where the two ends differ in layer, the stroke lies on the from layer alone.
    fromTo.SetGeometry(stroke.get(), m_database->GetGeomLayer(fromTo.GetFromLayer()), nullptr);
    return Accepted;
}
