/*
 * Stores the length, the couplings and the name of a link between two nets, and marks both nets
 * when a change to the link affects them. The setters compare and mark before the base class
 * stores the value, because afterwards the old one would be gone. Changes of length and coupling
 * mark the nets only while the link has no name.
 */
#include "schema/analysis/CoupledElecNet.h"

#include "platform/database/author.h"
#include "schema/analysis/ElecNet.h"

using qor_ns::SYS_String;

static void MarkNets(const DVQ_CoupledElecNet& link)
{
    DVQ_ElecNet nets[2];
    link.GetParentCoupledNet(&nets[0]);
    link.GetCoupledNet(&nets[1]);
    const sdb::DBUID* const relationAndObject[] = {&SchemaIds::DBUID_ElecNet_CoupledNet, nullptr};
    const bool isDecided = qor_ns::SDBAIF::Authorship::Present() == qor_ns::SDBAIF::Author::Host;
    for (DVQ_ElecNet& net : nets)
        for (const sdb::DBUID* marked : relationAndObject) {
            // SetChanged is called for every author, SetModified only when the present author is
            // the host.
            if (isDecided)
                net.SetModified(1, marked);
            net.SetChanged(1, marked);
        }
}

bool DVQ_CoupledElecNet::SetCoupledLength(const int& length)
{
    if (GetName().empty() && length != GetCoupledLength())
        MarkNets(*this);
    return SDB_CoupledElecNet::SetCoupledLength(length);
}

bool DVQ_CoupledElecNet::SetCm(const double& cm)
{
    if (GetName().empty() && cm != GetCm())
        MarkNets(*this);
    return SDB_CoupledElecNet::SetCm(cm);
}

bool DVQ_CoupledElecNet::SetLm(const double& lm)
{
    if (GetName().empty() && lm != GetLm())
        MarkNets(*this);
    return SDB_CoupledElecNet::SetLm(lm);
}

bool DVQ_CoupledElecNet::SetName(const SYS_String& name)
{
    // Only gaining or losing a name counts; a change from one name to another marks nothing.
    if (GetName().empty() != name.empty())
        MarkNets(*this);
    return SDB_CoupledElecNet::SetName(name);
}
