/*
 * Reads, writes and resets a property's value, for one object or for all objects of a container. A
 * property without a value of its own hands the call to its data source, which may do the same,
 * and the convertors apply along that chain: a reading is converted from the source outwards, a
 * new value from the outer property towards the source. The container calls run the single-object
 * call on each object, and a change is tried on all of them before the first one is touched.
 */
#include "platform/utility/property.h"

#include "platform/core/attempts.h"

#include <algorithm>
#include <optional>
#include <typeinfo>
#include <vector>

namespace qor_ns {

namespace {

// Whether there are objects and the step succeeds for all of them.
template <class Step> int ForAll(SCL::iContainer* objects, Step step)
{
    SCL::tHandle<void> object;
    // A null or empty container counts as a failure, so an empty selection has no shared value and
    // can't be changed.
    if (!objects || !objects->GetNextHandle(object))
        return 0;
    do {
        // The walk ends at the first object that fails.
        if (!step(static_cast<void*>(object)))
            return 0;
    } while (objects->GetNextHandle(object));
    return 1;
}

// The value that the reading gives for all objects.
template <class Reading> int ReadShared(SCL::iContainer* objects, SCC_Variant& value, Reading read)
{
    // The first object's value becomes the measure for the rest. With 5, 5 and 7 the walk stops at
    // the third object, and the caller's variant stays as it was. The comparison includes the
    // kind, so the whole number 1 and the double 1.0 differ.
    std::optional<SCC_Variant> shared;
    const int found = ForAll(objects, [&](void* object) {
        SCC_Variant own;
        if (!read(object, own))
            return false;
        if (!shared)
            shared = own;
        return *shared == own;
    });
    // Success means that at least one object was read, so there is a value to take out.
    if (found)
        value = *shared;
    return found;
}

// Makes the change if every object takes it. The step makes it for one, or only tells whether that takes it.
template <class Step> int ChangeAll(SCL::iContainer* objects, bool validateOnly, Step step)
{
    // This pass only validates. A single refusal ends the call before anything has changed.
    if (!ForAll(objects, [&](void* object) { return step(object, true); }))
        return 0;
    if (validateOnly)
        return 1;

    // The change may move objects within the container or out of it, and a listener may delete one or throw.
    std::vector<SCL::tHandle<void>> all;
    for (SCL::tHandle<void> object; objects->GetNextHandle(object);)
        all.push_back(object);
    int changed = 1;
    SCL::cAttempts attempts;
    // A handle that is no longer valid by its turn is skipped and doesn't count as a failure. A
    // refusal by one object makes the result 0, but the remaining ones still get their turn.
    for (const SCL::tHandle<void>& object : all)
        attempts.Try([&] { changed &= !object.IsValid() || step(object, false); });
    attempts.Finish();
    return changed;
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

int SCC_StdProperty::SetRawValue(void* /*object*/, const SCC_Variant& /*value*/, int /*validateOnly*/,
                                 void* /*context*/)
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
    // The source has already applied its own convertor to what it returns, so this property's
    // convertor works on the source's displayed value.
    const int found = source ? source->GetValue(object, value, context) : GetRawValue(object, value, context);
    // The convertor may answer with an empty variant, as the unit convertor does for a text that
    // is no number. The result still says that a value was found.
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
    // The range is checked only in a validating call. The container overload always makes such a
    // call first, so there a value out of range is refused before any change.
    if (validateOnly && !value.Validate(m_validation, m_convertor.get(), object))
        return 0;
    const SCC_Variant stored = m_convertor ? m_convertor->Convert(value, SCC_Convertor::ToStored, object) : value;
    if (stored.IsEmpty())
        return 1;
    // What is the stored value here is the displayed one for the source, which converts it further
    // in its own SetValue.
    SCC_StdProperty* const source = ShownSource();
    return source ? source->SetValue(object, stored, validateOnly, context)
                  : SetRawValue(object, stored, validateOnly, context);
}

// Compares and resets what is stored: not every value can be shown.
int SCC_StdProperty::HasDefaultValue(void* object, void* context)
{
    if (SCC_StdProperty* source = ShownSource())
        return source->HasDefaultValue(object, context);
    SCC_Variant value;
    SCC_Variant standard;
    // A property that can't be read or has no default answers 0, the same as one whose value
    // differs.
    return GetRawValue(object, value, context) && GetRawDefault(standard) && value == standard;
}

int SCC_StdProperty::Reset(void* object, int validateOnly, void* context)
{
    if (SCC_StdProperty* source = ShownSource())
        return source->Reset(object, validateOnly, context);
    SCC_Variant standard;
    // The default is already in stored form, so it goes to SetRawValue without convertor or
    // validation. A read-only or locked property, or one without a default, gives 0 before
    // anything is written.
    return HasSetMethod() && !IsLocked(object) && GetRawDefault(standard) &&
           SetRawValue(object, standard, validateOnly, context);
}

int SCC_StdProperty::ResetToDefault(void* object, void* context)
{
    return Reset(object, false, context);
}

int SCC_StdProperty::HasSetMethod() const
{
    // Without a shown source the answer is 0, so a derived property with its own value stays
    // read-only until it overrides this.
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
    // The checks run from cheap to costly: first whether the container may be changed as a group,
    // then the validation of each object, and then the change.
    return MayChange(objects) && ChangeAll(objects, validateOnly, [&](void* object, int validate) {
               return SetValue(object, value, validate, context);
           });
}

int SCC_StdProperty::HasDefaultValue(SCL::iContainer* objects, void* context)
{
    return ForAll(objects, [&](void* object) { return HasDefaultValue(object, context); });
}

int SCC_StdProperty::ResetToDefault(SCL::iContainer* objects, void* context)
{
    return MayChange(objects) &&
           ChangeAll(objects, false, [&](void* object, int validate) { return Reset(object, validate, context); });
}

bool SCC_StdProperty::MayChange(SCL::iContainer* objects) const
{
    // A single object may be changed even where group setting is off, since the value can't be
    // given twice then.
    return objects && (m_groupSetAllowed || objects->GetSize() == 1);
}

int SCC_StdProperty::IsLocked(SCL::iContainer* objects) const
{
    int highest = 0;
    // The step answers true throughout, so no object is left out: states 0, 2 and 1 give 2. A null
    // or empty container gives 0.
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
    // Returning the property lets the call be chained to its creation.
    return this;
}

} // namespace qor_ns
