/*
 * Reads and writes attributes as strings and numbers for any kind of item. Reading goes through
 * ViewAttribute and writing through SetStringAttribute, so an item's own rules, such as refusing
 * changes when it is sealed, hold for numbers too.
 */
#include "platform/core/storage_item.h"

#include "platform/core/number.h"

#include <charconv>

namespace qor_ns::SCL {

namespace {

template <class Number> Number NumberOf(const iStorageItem& item, const char* name, Number missing)
{
    const auto text = item.ViewAttribute(name);
    // The default replaces an absent attribute only; for a text that is there, NumberIn alone
    // decides.
    return text ? NumberIn<Number>(*text) : missing;
}

// The shortest text that reads back as the same number.
template <class Number> SYS_String TextOf(Number number)
{
    // The longest double takes 24 characters, so the conversion can't fail. It writes no
    // terminating zero, hence the end pointer.
    char text[32];
    return std::string(text, std::to_chars(text, text + sizeof text, number).ptr);
}

} // namespace

bool iStorageItem::GetStringAttribute(SYS_String* text, const char* name, const char* missing) const
{
    const auto found = ViewAttribute(name);
    // A null `text` just asks whether the attribute exists. The answer tells an empty attribute
    // from a missing one.
    if (text)
        text->assign(found.value_or(missing ? missing : ""));
    return found.has_value();
}

SYS_String iStorageItem::GetStringAttribute(const char* name, const char* missing) const
{
    SYS_String text;
    GetStringAttribute(&text, name, missing);
    return text;
}

int iStorageItem::GetIntAttribute(const char* name, int missing) const
{
    return NumberOf(*this, name, missing);
}

std::int64_t iStorageItem::GetInt64Attribute(const char* name, std::int64_t missing) const
{
    return NumberOf(*this, name, missing);
}

double iStorageItem::GetDoubleAttribute(const char* name, double missing) const
{
    return NumberOf(*this, name, missing);
}

void iStorageItem::SetIntAttribute(const char* name, int value)
{
    SetStringAttribute(name, TextOf(value));
}

void iStorageItem::SetDoubleAttribute(const char* name, double value)
{
    SetStringAttribute(name, TextOf(value));
}

} // namespace qor_ns::SCL
