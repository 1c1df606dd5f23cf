/*
 * Compares two names piece by piece from the front: where both have a digit, whole numbers are cut
 * off and compared, elsewhere single characters. The first difference decides, except that leading
 * zeros count only at the end.
 */
#include "platform/utility/name_compare.h"

#include <algorithm>

namespace qor_ns {

namespace {

bool IsDigit(char c)
{
    return c >= '0' && c <= '9';
}

// Takes the number that the text begins with, and answers it without its leading zeros.
std::string_view CutNumber(std::string_view& text)
{
    const std::size_t end = std::find_if_not(text.begin(), text.end(), IsDigit) - text.begin();
    std::string_view number = text.substr(0, end);
    text.remove_prefix(end);
    // "007" leaves "7", and "000" leaves an empty text, which is shorter than any other number.
    number.remove_prefix(std::min(number.find_first_not_of('0'), number.size()));
    return number;
}

int Compare(std::size_t a, std::size_t b)
{
    return a < b ? -1 : a > b;
}

} // namespace

int _tcsnumcmp(std::string_view a, std::string_view b)
{
    int zeros = 0; // decides between names that differ only in leading zeros
    while (!a.empty() && !b.empty()) {
        if (IsDigit(a[0]) && IsDigit(b[0])) {
            const std::size_t sizeA = a.size();
            const std::size_t sizeB = b.size();
            const std::string_view numberA = CutNumber(a);
            const std::string_view numberB = CutNumber(b);
            // Without leading zeros the longer number is the greater, and equally long ones
            // compare as text, so no number is too long.
            if (numberA.size() != numberB.size())
                return Compare(numberA.size(), numberB.size());
            if (const int digits = numberA.compare(numberB))
                return digits;
            if (zeros == 0)
                zeros = Compare(sizeA - a.size(), sizeB - b.size());
        } else {
            if (a[0] != b[0])
                return Compare(static_cast<unsigned char>(a[0]), static_cast<unsigned char>(b[0]));
            a.remove_prefix(1);
            b.remove_prefix(1);
        }
    }
    // What is left of one name outweighs zeros: "U01" comes before "U1A", though after "U1".
    return a.size() != b.size() ? Compare(a.size(), b.size()) : zeros;
}

} // namespace qor_ns
