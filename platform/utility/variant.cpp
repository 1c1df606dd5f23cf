/*
 * Reads a variant as another kind than the one it holds, and decides whether a property would take
 * it. Flags and whole numbers are tried as the held kind, then as text, and at last by way of the
 * reading as a double. An object handle can be read only as an object. The output is written only
 * on success, which the callers use to keep their defaults.
 */
#include "platform/utility/variant.h"

#include "platform/utility/convertor.h"

#include <charconv>
#include <cmath>
#include <string_view>

namespace qor_ns {

namespace {

// The number that the text consists of, apart from blanks around it.
template <class Number> bool Parse(std::string_view text, Number& number)
{
    while (text.starts_with(' '))
        text.remove_prefix(1);
    while (text.ends_with(' '))
        text.remove_suffix(1);
    Number parsed = 0;
    const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), parsed);
    // The number must use up the whole text: " 2.5 " is read, while "5 pF" and an empty text are
    // refused. The parser also accepts words for infinity and NaN, which the last test turns away.
    if (error != std::errc() || rest != text.data() + text.size() || !std::isfinite(parsed))
        return false;
    number = parsed;
    return true;
}

bool Round(double number, std::int64_t& whole)
{
    // The negated comparison also refuses NaN. The bound keeps the rounded number within 64 bits;
    // halves go away from zero, so 2.5 gives 3 and -2.5 gives -3.
    if (!(std::abs(number) < 0x1p63))
        return false;
    whole = std::llround(number);
    return true;
}

// Whether the number lies in a range such as "0..100".
bool IsInRange(const SYS_String& range, double number)
{
    const std::size_t dots = range.find("..");
    double from = -HUGE_VAL;
    double to = HUGE_VAL;
    if (dots != range.npos) {
        // A missing end fails to parse and leaves its infinity in place, so "..100" has only an
        // upper limit.
        Parse(range.substr(0, dots), from);
        Parse(range.substr(dots + 2), to);
    }
    return from <= number && number <= to;
}

// Copies a value that is held as the kind that is asked for.
template <class Held, class T> bool CopyHeld(const Held& held, T& value)
{
    const T* same = std::get_if<T>(&held);
    if (same)
        value = *same;
    return same != nullptr;
}

} // namespace

SCC_Variant::SCC_Variant(void* object)
{
    m_value.emplace<SCL::tHandle<void>>().Attach(object, nullptr, nullptr);
}

SCC_Variant::SCC_Variant(const SCL::iHandle& object)
{
    // Unlike a bare pointer, a handle brings its locker along.
    m_value.emplace<SCL::tHandle<void>>().Attach(object, object.GetHandleLocker(), nullptr);
}

bool SCC_Variant::Get(bool& value) const
{
    if (CopyHeld(m_value, value))
        return true;
    // Other texts go on to be read as numbers: "0" is false, "2" is true, and "yes" fails.
    if (const SYS_String* text = std::get_if<SYS_String>(&m_value); text && (*text == "true" || *text == "false")) {
        value = *text == "true";
        return true;
    }
    double number = 0;
    const bool found = Get(number);
    if (found)
        value = number != 0;
    return found;
}

bool SCC_Variant::Get(std::int64_t& number) const
{
    if (CopyHeld(m_value, number))
        return true;
    // Whole texts are parsed directly because a double would lose digits beyond 2^53, as in
    // "9007199254740993". The text "2.5" fails here and is rounded below.
    if (const SYS_String* text = std::get_if<SYS_String>(&m_value); text && Parse(*text, number))
        return true;
    double real = 0;
    return Get(real) && Round(real, number);
}

bool SCC_Variant::Get(double& number) const
{
    return std::visit(
        [&](const auto& held) {
            using Held = std::decay_t<decltype(held)>;
            if constexpr (std::is_same_v<Held, SYS_String>)
                return Parse(held, number);
            if constexpr (std::is_arithmetic_v<Held>)
                number = static_cast<double>(held);
            return std::is_arithmetic_v<Held>;
        },
        m_value);
}

bool SCC_Variant::Get(SYS_String& text) const
{
    if (CopyHeld(m_value, text))
        return true;
    if (const bool* value = std::get_if<bool>(&m_value))
        text = *value ? "true" : "false";
    else if (const std::int64_t* whole = std::get_if<std::int64_t>(&m_value))
        text = std::to_string(*whole);
    else if (const double* number = std::get_if<double>(&m_value)) {
        char digits[32];
        // This form of to_chars gives the shortest text that reads back as the same double, which
        // fits in the buffer.
        text = std::string(digits, std::to_chars(digits, std::end(digits), *number).ptr);
    } else
        return false;
    return true;
}

bool SCC_Variant::Get(void*& object) const
{
    const auto* handle = std::get_if<SCL::tHandle<void>>(&m_value);
    if (handle)
        object = *handle;
    return handle != nullptr;
}

int SCC_Variant::Validate(const SYS_String& validation, SCC_Convertor* convertor, void* object) const
{
    // An empty value passes, as SetValue also takes it without changing anything.
    if (IsEmpty())
        return 1;
    const SCC_Variant stored = convertor ? convertor->Convert(*this, SCC_Convertor::ToStored, object) : *this;
    if (stored.IsEmpty())
        return 0;
    double number = 0;
    // The range applies to the stored value: with the Distance convertor, 2 mm is checked as
    // 200000.
    return validation.empty() || (stored.Get(number) && IsInRange(validation, number));
}

} // namespace qor_ns
