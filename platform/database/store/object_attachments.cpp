#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

namespace {

// Nobody fills in drawing parameters yet; what counts is for which keys an object has them.
FieldKey DrawingKey(int key)
{
    return {key, Role::Value, FieldKey::MaxIndex};
}

} // namespace

bool Object::AddAttachment(const DBUID* key, SCL::iObject* attachment)
{
    if (!key || key->id < 0 || !attachment)
        return false;
    In().GetAttachments()[Number()][key->id].reset(attachment);
    Mark(HasAttachments, true);
    return true;
}

SCL::iObject* Object::GetAttachment(const DBUID* key) const
{
    if (!key || !Is(HasAttachments))
        return nullptr;
    const Design::Attachments& attached = In().GetAttachments()[Number()];
    const auto found = attached.find(key->id);
    return found == attached.end() ? nullptr : found->second.get();
}

bool Object::RemoveAttachment(const DBUID* key)
{
    return key && Is(HasAttachments) && In().GetAttachments()[Number()].erase(key->id);
}

bool Object::AddDrawingParameters(const DBUID* key)
{
    if (!key || !Schema::Knows(key->id))
        return false;
    auto* const has = FindOrAdd<std::int32_t>(DrawingKey(key->id), Kind::Int);
    return has && !std::exchange(*has, 1);
}

bool Object::RemoveDrawingParameters(const DBUID* key)
{
    auto* const has = key && key->id > 0 ? Find<std::int32_t>(DrawingKey(key->id)) : nullptr;
    return has && std::exchange(*has, 0);
}

bool Object::GetDrawingParameters(iDrawingParameters::EVisibility& visibility, int& a, int& b, int& c, int key) const
{
    const auto* const has = Schema::Knows(key) ? Find<std::int32_t>(DrawingKey(key)) : nullptr;
    if (!has || !*has)
        return false;
    visibility = iDrawingParameters::EVisibility::Default;
    a = b = c = 0;
    return true;
}

} // namespace qor_ns::SDBAIF
