/*
 * Carries any bytes through an XML attribute and back. AppendEscaped copies runs of plain
 * characters whole and leaves the others to AppendCharacter, which writes an entity, a valid UTF-8
 * character or an escape for one byte. Unescaped undoes only the escapes that begin with a
 * backslash, since the XML parser has resolved the entities by then. The two must agree on the
 * form of an escape.
 */
#include "platform/core/storage/escape.h"

#include <algorithm>
#include <charconv>
#include <cstring>

namespace qor_ns::SCL {

namespace {

unsigned char ByteAt(std::string_view text, std::size_t position)
{
    // The zero past the end is no continuation byte, so a character that is cut off fails the test
    // like a broken one.
    return position < text.size() ? static_cast<unsigned char>(text[position]) : 0;
}

// How many bytes the character takes with which the text begins, beyond ASCII. 0 if it is none that XML can carry.
std::size_t LengthOfCharacter(std::string_view text)
{
    const unsigned lead = ByteAt(text, 0);
    const std::size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    // Keeps the payload bits of the lead byte: 5, 4 or 3 of them for 2, 3 or 4 bytes. C3 A9 gives
    // 3, then 3 << 6 | 0x29 = 0xE9, which is at least 0x80 and so takes 2 bytes. C0 80 gives 0,
    // which is too small for its length, and is refused.
    unsigned character = lead & (0xFFu >> (length + 1));
    for (std::size_t i = 1; i < length; ++i) {
        if ((ByteAt(text, i) & 0xC0) != 0x80)
            return 0;
        character = character << 6 | (ByteAt(text, i) & 0x3F);
    }
    constexpr unsigned Least[] = {0x80, 0x800, 0x10000};
    const bool isShortest = lead >= 0xC0 && lead < 0xF8 && character >= Least[length - 2];
    const bool isSurrogate = character >= 0xD800 && character < 0xE000;
    const bool isCarried = isShortest && !isSurrogate && character != 0xFFFE && character != 0xFFFF;
    return isCarried && character <= 0x10FFFF ? length : 0;
}

// Appends the character with which the text begins, one that can't be taken over unseen. Answers how many bytes it
// took.
std::size_t AppendCharacter(std::string& xml, std::string_view text)
{
    switch (text[0]) {
    case '&':
        xml += "&amp;";
        return 1;
    case '<':
        xml += "&lt;";
        return 1;
    case '"':
        xml += "&quot;";
        return 1;
    case '\t':
    case '\n':
    case '\r':
        // As a bare character it would reach the reader as a blank, because XML parsers normalize
        // white space in attributes.
        xml += "&#" + std::to_string(text[0]) + ';';
        return 1;
    case '\\':
        // The text \x41 is written as \x5Cx41, which Unescaped turns into \x41 again and not into
        // "A".
        xml += ByteAt(text, 1) == 'x' ? "\\x5C" : "\\"; // or it would be taken for one of ours
        return 1;
    }
    if (const std::size_t length = LengthOfCharacter(text)) {
        xml.append(text, 0, length);
        return length;
    }
    constexpr char Digits[] = "0123456789ABCDEF";
    const unsigned byte = ByteAt(text, 0);
    xml.append({'\\', 'x', Digits[byte / 16], Digits[byte % 16]});
    // Only one byte is taken, since the next one may begin a valid character.
    return 1;
}

bool IsPlain(char character)
{
    return character >= ' ' && character != '&' && character != '<' && character != '"' && character != '\\';
}

} // namespace

std::size_t LengthInASCII(std::string_view text)
{
    // In words, since nearly all texts are ASCII to their end.
    std::size_t length = 0;
    for (std::uint64_t word; length + sizeof word <= text.size(); length += sizeof word) {
        std::memcpy(&word, text.data() + length, sizeof word);
        // The high bit of some byte in this word is set. The loop below finds which one.
        if (word & 0x8080808080808080)
            break;
    }
    while (length < text.size() && ByteAt(text, length) < 0x80)
        ++length;
    return length;
}

std::size_t LengthInUTF8(std::string_view text)
{
    std::size_t length = LengthInASCII(text);
    while (length < text.size()) {
        const std::size_t character = LengthOfCharacter(text.substr(length));
        if (!character)
            break;
        length += character;
        length += LengthInASCII(text.substr(length));
    }
    return length;
}

void AppendEscaped(std::string& xml, std::string_view text)
{
    while (!text.empty()) {
        const auto plain = std::find_if_not(text.begin(), text.end(), IsPlain) - text.begin();
        xml.append(text, 0, plain);
        text.remove_prefix(plain);
        if (!text.empty())
            text.remove_prefix(AppendCharacter(xml, text));
    }
}

std::string_view Unescaped(const char* value, std::string& room)
{
    // Without a backslash the view lies in the value itself and nothing is copied. Otherwise it
    // lasts only until `room` is changed.
    const char* next = strchrnul(value, '\\');
    if (!*next)
        return {value, next};
    room.assign(value, next);
    while (*next) {
        unsigned byte = 0;
        const bool isEscape = next[0] == '\\' && next[1] == 'x';
        // Both digits must be there: from_chars stops at the terminating zero, so a text that ends
        // in \x5 stays as it is.
        if (isEscape && std::from_chars(next + 2, next + 4, byte, 16).ptr == next + 4) {
            room += char(byte);
            next += 4;
        } else {
            room += *next++;
        }
    }
    return room;
}

} // namespace qor_ns::SCL
