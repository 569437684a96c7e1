#pragma once
// Lengths, font sizes and dates as the dialogs and bars show them, in the notation of the user's settings. Reading a number never fails,
// as parseThousandths says.

#include <string>
#include <string_view>

#include "platform/controls/dialog.h"

namespace richtext::control {

// A length in thousandths is shown with three decimals: 1500 is "1.500".
std::string thousandthsToText(int thousandths);
int textToThousandths(std::string_view text);

// These do the same with the text of a dialog's control. The last one rewrites that text in its normal form.
void setDlgItemThousandths(platform::Dialog dialog, int id, int thousandths);
int getDlgItemThousandths(platform::Dialog dialog, int id);
void normalizeThousandths(platform::Dialog dialog, int id);

// A size in quarter points is shown in points: 40 is "10", and 42 is "10.50". Reading rounds to the nearest quarter and ignores a sign.
std::string sizeToText(int quarterPoints);
int textToSize(std::string_view text);

// Converts a time stamp of a document, such as "1998-03-07-03.05.09", to the date and the time. An empty text stays empty.
std::string timeStampToText(std::string_view stamp);

}  // namespace richtext::control
