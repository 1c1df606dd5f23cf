#pragma once

#include <string>
#include <string_view>

namespace qor_ns::SCL {

// How much of the text, from its start on, is in the encoding.
std::size_t LengthInASCII(std::string_view text);
std::size_t LengthInUTF8(std::string_view text);

// Appends the text as it stands in the quotes of an XML attribute. Characters that XML can't carry, such as most
// control characters, and bytes that are no UTF-8 become \x and two digits for each byte.
void AppendEscaped(std::string& xml, std::string_view text);

// The text again, from what the parser made of the attribute. It lies there or in `room`.
std::string_view Unescaped(const char* value, std::string& room);

} // namespace qor_ns::SCL
