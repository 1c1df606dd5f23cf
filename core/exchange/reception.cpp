/*
 * Makes the reception of a design at the first request and attaches it there, so that later
 * requests get the same one.
 */
#include "core/exchange/reception.h"

namespace sdb {

std::shared_ptr<Reception> Reception::Of(qor_ns::SDBAIF::iDatabase* design)
{
    struct Attached : qor_ns::SCL::iObject {
        std::shared_ptr<Reception> reception = std::make_shared<Reception>();
    };
    if (!design)
        return std::make_shared<Reception>();
    qor_ns::SDBAIF::DBUID key{"?Note\nReception"};
    design->AssignID(&key);
    if (!design->GetAttachment(&key))
        design->AddAttachment(&key, new Attached);
    // Sharing the pointer lets a holder's state outlive the attachment.
    return static_cast<Attached*>(design->GetAttachment(&key))->reception;
}

} // namespace sdb
