#include "hostapi/masks/maskentry.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/testing/userlocale.h"

using namespace vm;

namespace {

// Types the keys, of which "<" is Backspace and ">" is Delete. Returns the display text with "|" for the caret, then "_" for each key that
// was refused, and last " = " and the value text.
std::string typeKeys(MaskEntry& entry, std::string_view keys, MaskSelection selection = {}) {
  std::string refused;
  for (const char key : keys) {
    if (key == '<' || key == '>')
      entry.erase(selection, key == '<' ? MaskEntry::Direction::backward : MaskEntry::Direction::forward);
    else if (!entry.typeCharacter({&key, 1}, selection))
      refused += "_";
  }
  return entry.displayText().insert(selection.end, "|") + refused + " = " + entry.valueText();
}

}  // namespace

TEST(MaskEntry, AcceptsOnlyCharactersThatFitTheMask) {
  reloadLocaleSettings();
  const VnDateTime day = *parseDateTime(ProgramText("2024-02-28"), DateKind::date);
  const struct {
    const char* mask;
    MaskKind kind;
    DbValue value;
    const char* keys;
    const char* result;
  } cases[] = {
      {"###-##-####", MaskKind::text, {}, "12a34", "123-4| -    _ = 1234"},
      {"###-##", MaskKind::text, {}, "123-4", "123-4|  = 1234"},
      {"!!-####", MaskKind::text, {}, "ab7", "AB-7|    = AB7"},
      {"##-##", MaskKind::text, std::string("1234"), "9>", "9| -34 = 9 34"},
      {"##-##", MaskKind::text, std::string("1234"), "98<", "9| -34 = 9 34"},
      {"##0", MaskKind::number, {}, "12345", "12345| = 12345"},
      {"###,##0.00", MaskKind::number, {}, "1234.567", "1,234.56|_ = 1234.56"},
      {"#,##0.00", MaskKind::number, {}, "12345.67", "12,345.67| = 12345.67"},
      {"#,##0", MaskKind::number, {}, "12345678901234567890", "12,345,678,901,234,567,890| = 12345678901234567890"},
      {"###-####", MaskKind::number, {}, "12345678901", "123-45678901| = 12345678901"},
      {"###,##0.00", MaskKind::decimal, Decimal{123450, 2}, ">", "|234.50 = 234.5"},
      {"#,##0", MaskKind::number, 0.0, "5-", "5-| = 5-"},  // refused later
      {"##0%", MaskKind::number, {}, "12<3", "13|% = 13"},
      {"#,##0", MaskKind::number, {}, "-7", "-7| = -7"},
      {"#,##0", MaskKind::number, {}, "-", "-| = -"},  // a sign alone is refused later
      {"#,##0.##", MaskKind::number, {}, "12.05", "12.05| = 12.05"},
      {"#,##0.##", MaskKind::number, {}, "0.0", "0.0| = 0"},  // the zero stays until the user leaves
      {"##0.0##", MaskKind::number, {}, "1.005", "1.005| = 1.005"},
      {"#,##0.00", MaskKind::number, 1005.0, ">7", "7,|005.00 = 7005"},
      {"#,##0.00", MaskKind::number, 1000005.0, ">7", "7,|000,005.00 = 7000005"},
      {"#,##0.00", MaskKind::number, 10.0, ">7", "7|0.00 = 70"},
      {"#,##0.00", MaskKind::number, 0.0, "12.5", "12.5|0 = 12.5"},
      {"#,##0", MaskKind::number, -6.0, ">>3", "3| = 3"},
      {"#,##0", MaskKind::number, {}, "-66<<3", "3| = 3"},
      {"#,##0", MaskKind::decimal, Decimal{12345678901234567, 0}, ">9", "9|2,345,678,901,234,567 = 92345678901234567"},
      {"#,##0", MaskKind::number, -57.0, ">", "|57 = 57"},
      {"#,##0.00 Fr\\.", MaskKind::number, {}, "12.34", "12.34| Fr. = 12.34"},
      {"\\0\\0 #0", MaskKind::number, {}, "12", "00 12| = 12"},
      {"MM/DD/YYYY", MaskKind::date, {}, "", "|  /  /     = "},
      {"MM/DD/YYYY", MaskKind::date, {}, "02282024", "02/28/2024| = 2024-02-28"},
      {"MM/DD/YYYY", MaskKind::date, day, "0230", "02/30/|2024 = 02/30/2024"},  // an invalid date is passed on as displayed
      {"DD/MM/YYYY", MaskKind::date, day, "0513", "05/13/|2024 = 2024-13-05"},  // as displayed, it would parse as 13 May
      {"JJJ/YYYY", MaskKind::date, day, "366", "366/|2024 = 2024-12-31"},
      {"DD-MMM-YY", MaskKind::date, day, "01jj", "01-|Jul-24 = 2024-07-01"},
      {"DD.MM.YY", MaskKind::date, *makeDateTime(1925, 3, 4), "05", "05.|03.25 = 1925-03-05"},
      {"DD.MM.YY", MaskKind::date, *makeDateTime(1949, 3, 4), "04.03.48", "04.03.48| = 1948-03-04"},
      {"DD.MM.YYYY", MaskKind::date, {}, "05.03.25", "05.03.25|   = 2025-03-05"},
      {"DD.MM.YYYY", MaskKind::date, day, "05.03.25", "05.03.25|   = 2025-03-05"},
      {"DD.MM.YYYY", MaskKind::date, {}, "5.3.2025", "05.03.2025| = 2025-03-05"},
      {"DD.MM.YYYY", MaskKind::date, day, "5/10/25", "05.10.25|   = 2025-10-05"},
      {"DD.MM.YYYY HH:MM", MaskKind::dateTime, {}, "5.3.25 8:15", "05.03.2025 08:15| = 2025-03-05 08:15:00:000000"},
      {"HH:MM", MaskKind::time, {}, "9:5", "09:5|  = 09:05:00:000000"},
      {"HH:MM", MaskKind::time, *makeDateTime(2024, 2, 28, 17, 30), "9:5", "09:5|  = 09:05:00:000000"},
      {"HH:MM", MaskKind::dateTime, *makeDateTime(2024, 2, 28, 17, 30), "00:00", "00:00| = 2024-02-28 00:00:00:000000"},
      {"HH:MM:SS.FFF", MaskKind::time, {}, "1:2:3.5", "01:02:03.5|   = 01:02:03:500000"},
      {"DD.MM.YY", MaskKind::date, {}, "1.3.5", "01.03.5|  = 2005-03-01"},
      {"DD.MM.YY", MaskKind::date, {}, "1.3.2012", "01.03.2012| = 2012-03-01"},
      {"DD.MM.YY", MaskKind::date, {}, "1.3.2012<", "01.03.201| = 01.03.201"},
      {"DD.MM.YYYY", MaskKind::date, {}, "1.3.5", "01.03.5|    = 2005-03-01"},
      {"DD.MM.YYYY", MaskKind::date, {}, "1.3.202", "01.03.202|  = 01.03.202 "},  // no date, and so refused later
      {"DD.MM.YYYY", MaskKind::date, day, ">>", "|  .02.2024 =   .02.2024"},
      {"MM.YYYY", MaskKind::date, *makeDateTime(2025, 12, 31), "06.2026", "06.2026| = 2026-06-30"},
      {"HH:MM", MaskKind::time, {}, "1:30", "01:30| = 01:30:00:000000"},
      {"DD-MMM-YYYY", MaskKind::date, {}, "05-Mar-2025", "05-Mar-2025| = 2025-03-05"},
      {"DD MMM YYYY", MaskKind::date, {}, "05 M 2025", "05 Mar 2025| = 2025-03-05"},
      {"HH:MM", MaskKind::time, {}, "0", "0| :00 = 00:00:00:000000"},
      {"HH:MM", MaskKind::dateTime, *makeDateTime(2024, 2, 28, 6, 5), "17", "17:|05 = 2024-02-28 17:05:00:000000"},
      {"HH:MM:SS.FF", MaskKind::dateTime, *makeDateTime(2024, 2, 28, 6, 5, 4, 123456), "17", "17:|05:04.12 = 2024-02-28 17:05:04:123456"},
      {"DD.MM.YYYY HH:MM", MaskKind::dateTime, day, "05", "05.|02.2024 00:00 = 2024-02-05 00:00:00:000000"},  // the value has no time
      {"##", MaskKind::text, std::string("1234"), "5", "5|234 = 5234"},
      {"##", MaskKind::text, std::string("1234"), "56789", "5678|_ = 5678"},
  };
  for (const auto& [mask, kind, value, keys, result] : cases) {
    const auto entry = MaskEntry::forMask(mask, kind);
    entry->setValue(value);
    EXPECT_EQ(typeKeys(*entry, keys), result) << mask << " " << keys;
  }
  EXPECT_EQ(MaskEntry::forMask("", MaskKind::text), nullptr);
}

// Somebody types over everything that the mask shows of the old value, and leaves.
TEST(MaskEntry, StoresWhatStandsThereOrRefusesIt) {
  const VnDateTime day = *makeDateTime(2025, 12, 31, 8, 15, 30);
  const struct {
    const char* settings;
    const char* mask;
    MaskKind kind;
    DbValue oldValue;
    const char* keys;
    const char* value;
  } cases[] = {
      {"", "#,##0.00", MaskKind::number, 5.0, "12x345", "12345"},
      {"", "#,##0", MaskKind::number, 5.0, "12,500", "12500"},
      {"sThousand=\"\u00A0\"\n", "#,##0.00", MaskKind::number, 5.0, "12 500.25", "12500.25"},
      {"", "##0", MaskKind::number, 5.0, "1234", "1234"},
      {"", "K-!!!!", MaskKind::text, {}, "KIEL", "IEL"},
      {"", "20##-####", MaskKind::text, {}, "20250017", "250017"},
      {"", "xxx-xxx", MaskKind::text, {}, "ABC/12", "ABC/12"},
      {"", "(####) ######", MaskKind::text, {}, "089/1234567", "0891234567"},
      {"", "hh:mm", MaskKind::time, {}, "215", "21:05:00:000000"},
      {"", "hh:mm", MaskKind::time, {}, "8.25", "08:25:00:000000"},
      {"", "MM/DD/YYYY", MaskKind::date, day, "02x282024", "2024-02-28"},
      {"", "MM/DD/YYYY", MaskKind::date, day, "12/2025", "2025-12-20"},

      // Separators and signs where they cannot stand.
      {"", "#,##0", MaskKind::number, 5.0, "12.50", "refused"},
      {"", "#,##0", MaskKind::number, 5.0, "12.50<<<", "12"},
      {"", "#,##0.00", MaskKind::number, 5.0, "1,2<<234", "1234"},
      {"", "#,##0.00", MaskKind::number, 5.0, "12,50", "refused"},
      {"sDecimal=,\n", "#,##0.00", MaskKind::number, 5.0, "14,-", "refused"},
      {"", "#,##0.00", MaskKind::number, 5.0, "1.2.3", "refused"},
      {"", "####", MaskKind::number, 5.0, ".5", "refused"},
      {"", "#,##0", MaskKind::number, 5.0, "(5)", "refused"},

      // Only an empty mask or a date of zeros is null.
      {"", "MM/DD/YYYY", MaskKind::date, day, "0", "refused"},
      {"", "MM/DD/YYYY", MaskKind::date, day, "0/", "refused"},
      {"", "DD.MM.YYYY", MaskKind::date, day, "00000000", ""},

      // A year in front has four digits.
      {"", "yyyy-mm-dd", MaskKind::date, {}, "31.12.26", "refused"},

      // The time that is left out is midnight, also the seconds that the mask hides.
      {"", "mm/dd/yy hh:mm", MaskKind::dateTime, day, "010226", "2026-01-02 00:00:00:000000"},
      {"", "mm/dd/yy hh:mm", MaskKind::dateTime, day, "0102260815", "2026-01-02 08:15:30:000000"},
  };
  for (const auto& [settings, mask, kind, oldValue, keys, value] : cases) {
    const ScopedUserLocale locale(settings);
    const auto entry = MaskEntry::forMask(mask, kind);
    entry->setValue(oldValue);
    typeKeys(*entry, keys, {0, entry->displayText().size()});
    const std::string text = entry->valueText();
    const bool isDate = kind != MaskKind::text && !isNumberMask(kind);
    const bool isValid = entry->isStorable() && (!isDate || text.empty() || parseDateTime(UserText(text), dateKindOf(kind)));
    EXPECT_EQ(isValid ? text : "refused", value) << mask << ": " << keys;
  }

  // A wrong separator can be replaced by the right one.
  const auto price = MaskEntry::forMask("#,##0.00", MaskKind::number);
  for (const char* const typed : {"7,50", "13,50"}) {
    const std::size_t comma = std::string_view(typed).find(',');
    for (const char* const keys : {">.", ".>"}) {
      price->setValue({});
      typeKeys(*price, typed);
      typeKeys(*price, keys, {comma, comma});
      EXPECT_TRUE(price->isStorable());
      EXPECT_EQ(price->displayText(), std::string(typed).replace(comma, 1, ".")) << keys;
    }
  }

  const auto year = MaskEntry::forMask("DD.MM.YYYY", MaskKind::date);
  year->setValue(day);
  EXPECT_EQ(typeKeys(*year, "27", {6, 6}), "31.12.27|   = 2027-12-31");
  EXPECT_EQ(MaskEntry::forMask("hh:mm am/pm", MaskKind::time), nullptr);
}

TEST(MaskEntry, ReplacesAndErasesTheSelection) {
  const auto number = MaskEntry::forMask("###,##0.00", MaskKind::number);
  number->setValue(1234.5);
  EXPECT_EQ(typeKeys(*number, "7", {0, 8}), "7|.00 = 7");
  EXPECT_EQ(typeKeys(*number, "<", {0, 4}), "| = ");  // erasing everything gives null
  number->setValue(1024.0);
  EXPECT_EQ(typeKeys(*number, "2", {0, 1}), "2,|024.00 = 2024");
  number->setValue(-5.0);
  EXPECT_EQ(typeKeys(*number, "7.5", {0, 5}), "7.5|0 = 7.5");  // the sign is replaced too
  number->setValue(-5.0);
  EXPECT_EQ(typeKeys(*number, "-7", {0, 5}), "-7|.00 = -7");
  const auto padded = MaskEntry::forMask("0000", MaskKind::number);
  padded->setValue(5.0);
  EXPECT_EQ(typeKeys(*padded, "7", {4, 4}), "0057| = 57");  // a zero in front gives way
  const auto text = MaskEntry::forMask("##-##", MaskKind::text);
  text->setValue(std::string("1234"));
  EXPECT_EQ(typeKeys(*text, "9", {0, 5}), "9| -   = 9");
}

TEST(MaskEntry, StaysAsItIsWhereAKeyHasNothingToErase) {
  const auto number = MaskEntry::forMask("#,##0", MaskKind::number);
  for (const double value : {0.0, 0.25}) {
    number->setValue(value);
    EXPECT_EQ(typeKeys(*number, "<"), "|0 = " + formatGeneralNumber(value));
    EXPECT_EQ(typeKeys(*number, ">", {1, 1}), "0| = " + formatGeneralNumber(value));
  }
}

TEST(MaskEntry, RefusesANumberThatCannotBeStored) {
  const auto fits = [](const std::string& number) { return number.size() <= 6; };
  const auto entry = MaskEntry::forMask("#,##0", MaskKind::number, fits);
  EXPECT_EQ(typeKeys(*entry, "123456"), "123,456| = 123456");
  EXPECT_TRUE(entry->isStorable());
  EXPECT_EQ(typeKeys(*entry, "7", {7, 7}), "1,234,567| = 1234567");
  EXPECT_FALSE(entry->isStorable());
  MaskSelection selection{0, 7};
  EXPECT_FALSE(entry->paste("1234567", selection));
  entry->setValue(999999.0);
  entry->spin(1, {});
  EXPECT_EQ(entry->valueText(), "999999");
}

TEST(MaskEntry, TakesAPastedValueAsAWhole) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* text;
    const char* value;
  } cases[] = {
      {"#,##0.00", MaskKind::number, "-1,234.50", "-1234.5"},
      {"#,##0.00", MaskKind::number, "($1,234.56)", "-1234.56"},
      {"#,##0.00", MaskKind::number, "1234.567", "refused"},
      {"#,##0.00 Fr\\.", MaskKind::number, "12.34 Fr.", "12.34"},
      {"#,##0.00", MaskKind::number, "12,345.67", "12345.67"},  // as another cell with this mask shows it
      {"#,##0.00", MaskKind::number, "1.234,50", "refused"},
      {"#,##0", MaskKind::number, "100,000,000,000,000,000,000", "100000000000000000000"},
      {"#,##0", MaskKind::number, "12,345,678,901,234,567,890", "refused"},  // a double would lose the last digits
      {"DD.MM.YYYY", MaskKind::date, "05.03.25", "2025-03-05"},
      {"DD.MM.YYYY", MaskKind::date, "2025-03-05", "2025-03-05"},
      {"YYYY-MM-DD", MaskKind::date, "31.12.26", "refused"},
      {"xx-xxx", MaskKind::text, "AT-123", "AT123"},
      {"##-##", MaskKind::text, "12 34", "1234"},
      {"##-##", MaskKind::text, "12-345", "refused"},
  };
  for (const auto& [mask, kind, text, value] : cases) {
    const auto entry = MaskEntry::forMask(mask, kind);
    MaskSelection selection;
    EXPECT_EQ(entry->paste(text, selection) ? entry->valueText() : "refused", value) << text;
  }
}

TEST(MaskEntry, SpinsNumbersAndDateFields) {
  const auto date = MaskEntry::forMask("MM/DD/YYYY", MaskKind::date);
  date->setValue(*makeDateTime(2024, 1, 31));
  date->spin(1, {0, 0});
  EXPECT_EQ(date->valueText(), "2024-02-29");
  date->spin(1, {3, 3});
  EXPECT_EQ(date->valueText(), "2024-02-01");  // after the last day of the month comes the first
  typeKeys(*date, "0705", {0, date->displayText().size()});
  date->spin(1, {6, 6});
  EXPECT_EQ(date->valueText(), "2025-07-05");  // the year has been left out
  typeKeys(*date, "07/05/25", {0, date->displayText().size()});
  date->spin(1, {6, 6});
  EXPECT_EQ(date->valueText(), "2026-07-05");
  const auto number = MaskEntry::forMask("#,##0.0", MaskKind::number);
  number->setValue(999.5);
  number->spin(1, {});
  EXPECT_EQ(number->displayText(), "1,000.5");
  number->setValue(1234.56);
  number->spin(1, {});
  EXPECT_EQ(number->valueText(), "1235.56");  // the mask hides the last digit
}

TEST(MaskEntry, PicksFromChoices) {
  const auto list = MaskEntry::forChoices({{"Open", "O"}, {"Paid", "P"}, {"Pending", "N"}});
  list->setValue(std::string("O"));
  EXPECT_EQ(typeKeys(*list, "x"), "|Open_ = O");
  EXPECT_EQ(typeKeys(*list, "pp"), "Pending| = N");
  list->spin(1, {});
  EXPECT_EQ(list->valueText(), "N");  // spinning stops selection the last choice
  list->spin(-2, {});
  EXPECT_EQ(list->displayText(), "Open");
}
