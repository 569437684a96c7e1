#pragma once
// Conversions between numbers and text in both notations. Numbers for programs are literals, as in definitions, expressions and SQL. Those
// of users follow the locale settings and may be decorated as display formats write them, such as "($1,234.50)" or "12%".
// No function here depends on the C locale, which the application may have changed; use these instead of strtod and its relatives.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/formats/decimal.h"
#include "hostapi/formats/digits.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/texts.h"

namespace vm {

// Parses a whole text of the form [+|-]digits[.digits][e[+|-]digits]. The digits on one side of the point may be missing.
// Returns nullopt for any other text, including "inf" and "nan", and for a number beyond the range of a double.
std::optional<double> parseNumber(ProgramText text);

// Returns nullopt if the text is no number or is beyond the range of a double.
std::optional<double> parseNumber(UserText text);

// Does the same without rounding. Returns nullopt if the number needs more digits than a Decimal holds.
std::optional<Decimal> parseDecimal(UserText text);

// Parses the number that the text begins with, after any white space, as in "1,234.50 kg". Returns 0 if there is none.
double parseLeadingNumber(ProgramText text);
double parseLeadingNumber(UserText text);

// Does the same for a whole number without separators. A number beyond the range of int gives the nearest int.
int parseLeadingInteger(std::string_view text);

// Parses the exponent that ends a literal, such as "e-5". The empty text gives 0. Returns nullopt for any other text, and if the absolute
// value exceeds `limit`.
std::optional<int> parseExponent(std::string_view text, int limit);

bool isNumber(UserText text);

// Rewrites the number as a literal without losing a digit: "($1,234.50)" becomes "-1234.50". Returns nullopt if it is no number.
std::optional<std::string> toNumberLiteral(UserText text);

// Does the same for somebody with these settings.
std::optional<std::string> toNumberLiteral(UserText text, const LocaleSettings& locale);

// Returns whether the double, which has been parsed from the literal, is still the number as it is written. A number with decimals may lose
// the last of them, but not all, and a whole number loses no digit.
bool isAsWritten(double number, std::string_view literal);

// Returns the digits of a text without the zeros around them: "12005" for "-1,200.50".
std::string significantDigits(std::string_view text);

// Returns the text of the "[GENERAL]" format, with the user's decimal separator. Without a limit, it has the fewest digits that parse back
// to the same number. A number that people only read is written with `readableDigits`, and with fewer decimals where there is no room for
// them.
std::string formatGeneralNumber(double value, DigitLimit limit = allDigits);

// Returns all digits with a decimal point, for programs.
std::string formatNumberLiteral(double value);

// Replaces the user's decimal separator by a point.
std::string withDecimalPoint(UserText text);

}  // namespace vm
