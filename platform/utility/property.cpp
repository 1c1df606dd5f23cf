#include "platform/utility/property.h"

#include <algorithm>
#include <optional>
#include <typeinfo>

namespace qor_ns {

namespace {

// Whether there are objects and the step succeeds for all of them.
template <class Step> int ForAll(SCL::iContainer* objects, Step step)
{
    SCL::tHandle<void> object;
    if (!objects || !objects->GetNextHandle(object))
        return 0;
    do {
        if (!step(static_cast<void*>(object)))
            return 0;
    } while (objects->GetNextHandle(object));
    return 1;
}

// The value that the reading gives for all objects.
template <class Reading> int ReadShared(SCL::iContainer* objects, SCC_Variant& value, Reading read)
{
    std::optional<SCC_Variant> shared;
    const int found = ForAll(objects, [&](void* object) {
        SCC_Variant own;
        if (!read(object, own))
            return false;
        if (!shared)
            shared = own;
        return *shared == own;
    });
    if (found)
        value = *shared;
    return found;
}

} // namespace

bool SCC_StdProperty::HasOwnValue() const
{
    return typeid(*this) != typeid(SCC_StdProperty);
}

void SCC_StdProperty::GetEventMask(SCL::iEventMask& mask) const
{
    if (const SCC_StdProperty* source = ShownSource())
        source->GetEventMask(mask);
}

int SCC_StdProperty::GetRawValue(void* /*object*/, SCC_Variant& /*value*/, void* /*context*/)
{
    return 0;
}

int SCC_StdProperty::SetRawValue(void* /*object*/, const SCC_Variant& /*value*/, void* /*context*/)
{
    return 0;
}

int SCC_StdProperty::GetRawDefault(SCC_Variant& /*value*/) const
{
    return 0;
}

int SCC_StdProperty::GetValue(void* object, SCC_Variant& value, void* context)
{
    SCC_StdProperty* const source = ShownSource();
    const int found = source ? source->GetValue(object, value, context) : GetRawValue(object, value, context);
    if (found && m_convertor)
        value = m_convertor->Convert(value, SCC_Convertor::ToDisplay, object);
    return found;
}

int SCC_StdProperty::GetDefaultValue(void* object, SCC_Variant& value, void* context)
{
    SCC_StdProperty* const source = ShownSource();
    const int found = source ? source->GetDefaultValue(object, value, context) : GetRawDefault(value);
    if (found && m_convertor)
        value = m_convertor->Convert(value, SCC_Convertor::ToDisplay, object);
    return found;
}

int SCC_StdProperty::SetValue(void* object, const SCC_Variant& value, int validateOnly, void* context)
{
    if (!HasSetMethod() || IsLocked(object))
        return 0;
    if (validateOnly)
        return value.Validate(m_validation, m_convertor.get(), object);
    const SCC_Variant stored = m_convertor ? m_convertor->Convert(value, SCC_Convertor::ToStored, object) : value;
    if (stored.IsEmpty())
        return 1;
    SCC_StdProperty* const source = ShownSource();
    return source ? source->SetValue(object, stored, 0, context) : SetRawValue(object, stored, context);
}

int SCC_StdProperty::HasSetMethod() const
{
    const SCC_StdProperty* const source = ShownSource();
    return source ? source->HasSetMethod() : 0;
}

int SCC_StdProperty::IsLocked(void* object) const
{
    const SCC_StdProperty* const source = ShownSource();
    return source ? source->IsLocked(object) : 0;
}

void SCC_StdProperty::SetLocked(void* object, int state)
{
    if (SCC_StdProperty* source = ShownSource())
        source->SetLocked(object, state);
}

int SCC_StdProperty::GetValue(SCL::iContainer* objects, SCC_Variant& value, void* context)
{
    return ReadShared(objects, value, [&](void* object, SCC_Variant& own) { return GetValue(object, own, context); });
}

int SCC_StdProperty::GetDefaultValue(SCL::iContainer* objects, SCC_Variant& value, void* context)
{
    return ReadShared(objects, value,
                      [&](void* object, SCC_Variant& own) { return GetDefaultValue(object, own, context); });
}

int SCC_StdProperty::SetValue(SCL::iContainer* objects, const SCC_Variant& value, int validateOnly, void* context)
{
    const auto taken = [&](int validate) {
        return ForAll(objects, [&](void* object) { return SetValue(object, value, validate, context); });
    };
    return m_groupSetAllowed && taken(1) && (validateOnly || taken(0));
}

int SCC_StdProperty::IsLocked(SCL::iContainer* objects) const
{
    int highest = 0;
    ForAll(objects, [&](void* object) {
        highest = std::max(highest, IsLocked(object));
        return true;
    });
    return highest;
}

void SCC_StdProperty::SetLocked(SCL::iContainer* objects, int state)
{
    ForAll(objects, [&](void* object) {
        SetLocked(object, state);
        return true;
    });
}

SCC_StdProperty* SCC_StdProperty::SetDataSource(SCC_StdProperty* source)
{
    m_dataSource = source;
    return this;
}

} // namespace qor_ns
