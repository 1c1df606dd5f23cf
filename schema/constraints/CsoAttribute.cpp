#include "schema/constraints/CsoAttribute.h"

#include "platform/core/log.h"
#include "schema/ids.h"

using namespace qor_ns;

int DVQ_CsoAttribute::DVQLoader::OnSetAttributeString(std::int16_t code, const char* value)
{
    if (!Current().IsValid() || !IsCodeOf(code, SchemaIds::DBUID_CsoAttribute_LudName))
        return OwnLoader::OnSetAttributeString(code, value);
    const SYS_String name(value);
    Current().SetName(name);
    DBG::LogMessage("  Name -> '%s'", name.c_str());
    return Accepted;
}
