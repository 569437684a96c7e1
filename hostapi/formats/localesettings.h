#pragma once
// How the user writes numbers, dates, times and money. The values come from the section "intl" of the settings, never from the C locale.
// This is the only reader of that section, so that every part of the system uses the same defaults. Where only one of two related settings
// is present, the other one follows from it: with sDecimal=, a point separates thousands, and sShortDate=dd.mm.yyyy puts the day first.

#include <string>

namespace vm {

// The values are those of the setting "iDate".
enum class DateOrder { monthDayYear = 0, dayMonthYear = 1, yearMonthDay = 2 };

struct LocaleSettings {
  char decimalSeparator = '.';

  // The zero character means that thousands are not separated.
  char thousandsSeparator = ',';
  char timeSeparator = ':';

  // This separates the parts of dates that have no display format.
  char dateSeparator = '/';

  // The order in which the parts of a typed date are expected.
  DateOrder dateOrder = DateOrder::monthDayYear;

  // The display formats that [SHORTDATE] and [LONGDATE] stand for.
  std::string shortDateMask = "m/d/yy";
  std::string longDateMask = "mmmm d, yyyy";

  std::string currencySymbol = "$";
  int currencyDigits = 2;

  // Where the symbol and the sign are placed, numbered as in the settings "iCurrency" and "iNegCurr".
  int currencyForm = 0;
  int negativeCurrencyForm = 0;

  // Whether lengths are in centimeters instead of inches.
  bool isMetric = false;

  bool isThousandsSeparator(char c) const;

  // In what the user types, a point is accepted besides the decimal separator, unless it separates thousands.
  bool isDecimalSeparator(char c) const { return c == decimalSeparator || (c == '.' && thousandsSeparator != '.'); }

  // Whether the user may write this between the parts of a date, or of a time.
  bool isDateSeparator(char c) const { return c == '/' || c == '-' || c == '.' || c == dateSeparator; }
  bool isTimeSeparator(char c) const { return c == ':' || c == timeSeparator; }

  // Returns the display format that [CURRENCY] stands for, for positive or for negative amounts.
  std::string currencyMask(bool negative) const;
};

// Reads the settings at the first call and returns the cached values afterwards.
const LocaleSettings& localeSettings();

// Discards the cached values, which invalidates references to them.
void reloadLocaleSettings();

// Makes the code page of the setting "iCodePage" the active one. Call this at program start, before any other text is read.
void activateUsersCodePage();

}  // namespace vm
