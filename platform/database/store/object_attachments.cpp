#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

namespace {

// Drawing parameters have no setters; what counts is for which keys an object has them.
FieldKey DrawingKey(int key)
{
    return {key, Role::Flags, 1}; // beside the flags themselves
}

} // namespace

bool Object::AddAttachment(const DBUID* key, SCL::iObject* attachment)
{
    if (!key || key->id < 0 || !attachment)
        return false;
    std::unique_ptr<SCL::iObject>& attached = In().GetAttachments()[{Number(), key->id}];
    if (attached.get() != attachment)
        attached.reset(attachment);
    return true;
}

SCL::iObject* Object::GetAttachment(const DBUID* key) const
{
    if (!key)
        return nullptr;
    const Attachments& all = In().GetAttachments();
    const auto found = all.find({Number(), key->id});
    return found == all.end() ? nullptr : found->second.get();
}

bool Object::RemoveAttachment(const DBUID* key)
{
    return key && !In().GetAttachments().extract({Number(), key->id}).empty();
}

void Object::RemoveAttachments()
{
    Attachments& all = In().GetAttachments();
    for (auto own = all.lower_bound({Number(), 0}); own != all.end() && own->first.first == Number();
         own = all.lower_bound({Number(), 0}))
        all.extract(own);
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
