#pragma once
// Writes and reads lengths that are held in thousandths, as the panel of the preview shows them.

#include <string>
#include <string_view>

namespace richtext {

// Returns the value with two decimals, such as "8,50" for 8500.
std::string formatThousandths(int thousandths, char separator);

// Reads the digits of a text and skips everything else. The first comma or full stop begins the fraction, of which three digits count.
// A value that is too large for an int is limited.
int parseThousandths(std::string_view text);

}  // namespace richtext
