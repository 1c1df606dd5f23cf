#include "schema/board/BeoNetClass.h"

#include "schema/board/BeoNet.h"

// The net gets the name that the class has now; a later one doesn't reach it.
int DVQ_BeoNetClass::DVQLoader::OnAddChildRelation(DVQ_UID child)
{
    const int answer = OwnLoader::OnAddChildRelation(child);
    if (DVQ_BeoNet net; answer == Accepted && Find(child, &net))
        net.SetNetClassName(Current().GetName());
    return answer;
}
