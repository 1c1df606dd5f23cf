#include "schema/board/BeoLayer.h"

int DVQ_BeoLayer::GetID() const
{
    return GetLayerElectrical();
}

void DVQ_BeoLayer::SetID(int id)
{
    SetLayerElectrical(id);
}

int DVQ_BeoLayer::Get(int electrical, const SDB_Database* database)
{
    Invalidate();
    while (GetNext(database))
        if (GetLayerElectrical() == electrical)
            return 1;
    return 0;
}

int DVQ_BeoLayer::DefaultSort(void* const& a, void* const& b)
{
    DVQ_BeoLayer layer;
    const auto number = [&](void* object) {
        layer.SetHandle(static_cast<qor_ns::SDBAIF::iDBObject*>(object));
        return layer.GetLayerNumber();
    };
    const int first = number(a);
    const int second = number(b);
    return first < second ? -1 : first > second;
}
