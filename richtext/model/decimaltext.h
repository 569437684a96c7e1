#pragma once
// Writes and reads lengths and font sizes, which are held in thousandths, with the decimal separator of the user's settings.

#include <string>
#include <string_view>

namespace richtext {

// Returns the value, rounded to this many decimals (1 to 3). For example, 8500 is "8.50" with two decimals.
std::string formatThousandths(int thousandths, int decimals);

// Reads the digits of a text and skips everything else, except that a minus sign anywhere makes the value negative. A text without the
// user's decimal separator may have a full stop or a comma instead. Further decimals than three are dropped, and a value that is too large
// for an int is limited.
int parseThousandths(std::string_view text);

}  // namespace richtext
