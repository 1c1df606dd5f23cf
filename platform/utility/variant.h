#pragma once

#include "platform/core/handle.h"
#include "platform/core/string.h"

#include <concepts>
#include <cstdint>
#include <type_traits>
#include <utility>
#include <variant>

namespace qor_ns {

class SCC_Convertor;

template <class T>
concept WholeNumber = std::integral<T> || std::is_enum_v<T>;

template <class T>
concept VariantValue =
    WholeNumber<T> || std::same_as<T, double> || std::same_as<T, SYS_String> || std::same_as<T, void*>;

// A value of any kind that a property can have, or none.
class SCC_Variant {
public:
    SCC_Variant() = default;
    template <WholeNumber T> SCC_Variant(T value)
        : m_value(std::conditional_t<std::same_as<T, bool>, bool, std::int64_t>(value))
    {
    }
    SCC_Variant(double number) : m_value(number) {}
    SCC_Variant(const char* text) : m_value(SYS_String(text)) {}
    SCC_Variant(SYS_String text) : m_value(std::move(text)) {}
    SCC_Variant(void* object);
    SCC_Variant(const SCL::iHandle& object);

    bool IsEmpty() const { return std::holds_alternative<std::monostate>(m_value); }
    bool operator==(const SCC_Variant&) const = default;

    // Reads the value as one of the given kind: the text "2.5" as a number, a number as a text, 2.5 as the whole number
    // 3. False, and nothing is written, when it doesn't stand for such a value.
    bool Get(bool& value) const;
    bool Get(std::int64_t& number) const;
    bool Get(double& number) const;
    bool Get(SYS_String& text) const;
    bool Get(void*& object) const;
    template <WholeNumber T> bool Get(T& number) const
    {
        std::int64_t whole = 0;
        if (!Get(whole) || static_cast<std::int64_t>(static_cast<T>(whole)) != whole)
            return false;
        number = static_cast<T>(whole);
        return true;
    }

    // The value for use in an expression. It is false, 0, null or the empty text where Get would fail.
    template <VariantValue T> explicit operator T() const
    {
        T value{};
        Get(value);
        return value;
    }

    // Whether a property would take the value: the convertor, if any, can convert it back, and the result lies in the
    // range that the validation text gives, such as "0..100". Either end may be missing, and so may the text.
    int Validate(const SYS_String& validation, SCC_Convertor* convertor, void* object) const;

private:
    std::variant<std::monostate, bool, std::int64_t, double, SYS_String, SCL::tHandle<void>> m_value;
};

} // namespace qor_ns
