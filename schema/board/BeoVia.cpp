/*
 * Looks up the name of a via's net, empty without one.
 */
#include "schema/board/BeoVia.h"

#include "schema/board/BeoNet.h"

using qor_ns::SYS_String;

SYS_String DVQ_BeoVia::GetNetName() const
{
    DVQ_BeoNet net;
    return GetBeoNet(&net) ? net.GetName() : SYS_String();
}
