#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

namespace {

// Drawing parameters have no setters; what counts is for which keys an object has them.
FieldKey DrawingKey(int key)
{
    return {key, Role::Flags, 1}; // beside the flags themselves
}

constexpr Space::Number Whole = 0; // no object's number: the design itself

bool Attach(Attachments& all, Space::Number owner, const DBUID* key, SCL::iObject* attachment)
{
    if (!key || key->id < 0 || !attachment)
        return false;
    std::unique_ptr<SCL::iObject>& attached = all[{owner, key->id}];
    if (attached.get() != attachment)
        attached.reset(attachment);
    return true;
}

SCL::iObject* Find(const Attachments& all, Space::Number owner, const DBUID* key)
{
    const auto found = key ? all.find({owner, key->id}) : all.end();
    return found == all.end() ? nullptr : found->second.get();
}

bool Detach(Attachments& all, Space::Number owner, const DBUID* key)
{
    return key && !all.extract({owner, key->id}).empty();
}

} // namespace

bool Object::AddAttachment(const DBUID* key, SCL::iObject* attachment)
{
    return Attach(In().GetAttachments(), Number(), key, attachment);
}
SCL::iObject* Object::GetAttachment(const DBUID* key) const
{
    return SDBAIF::Find(In().GetAttachments(), Number(), key);
}
bool Object::RemoveAttachment(const DBUID* key)
{
    return Detach(In().GetAttachments(), Number(), key);
}

bool Design::AddAttachment(const DBUID* key, SCL::iObject* attachment)
{
    return Attach(m_attachments, Whole, key, attachment);
}
SCL::iObject* Design::GetAttachment(const DBUID* key) const
{
    return Find(m_attachments, Whole, key);
}
bool Design::RemoveAttachment(const DBUID* key)
{
    return Detach(m_attachments, Whole, key);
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
