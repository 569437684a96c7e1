#include "hostapi/masks/maskentry.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"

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
      {"# ##0.00", MaskKind::number, {}, "12345.67", "12 345.67| = 12345.67"},
      {"# ##0.00", MaskKind::number, {}, "1 234 567.8", "1 234 567.8|0 = 1234567.8"},
      {"# ##0.00", MaskKind::number, {}, "1,234.5", "1 234.5|0 = 1234.5"},
      {"# ##0.00", MaskKind::number, {}, "12 50", "12 50|.00 = 12 50"},  // no group of three digits
      {"# ##0.00", MaskKind::number, 1000005.0, ">7", "7 |000 005.00 = 7000005"},
      {"0:00.00", MaskKind::number, {}, "12:30.5", "12:30.5|0 = 1230.5"},
      {"###,##0.00", MaskKind::decimal, Decimal{123450, 2}, ">", "|234.50 = 234.5"},
      {"#,##0", MaskKind::number, {}, "5-", "5|_ = 5-"},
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
      {"#,##0", MaskKind::number, {}, "-66<<3", "-3| = -3"},
      {"#,##0", MaskKind::decimal, Decimal{12345678901234567, 0}, ">9", "9|2,345,678,901,234,567 = 92345678901234567"},
      {"#,##0", MaskKind::number, -57.0, ">", "|57 = 57"},
      {"#,##0.00 Fr\\.", MaskKind::number, {}, "12.34", "12.34| Fr. = 12.34"},
      {"#,##0.00 Fr\\.", MaskKind::number, {}, "5 Fr.", "5.00 Fr.| = 5"},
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
      {"DD.MM.YY", MaskKind::date, {}, "18040427", "18.04.04|__ = 18040427"},
      {"DD.MM.YY", MaskKind::date, {}, "18.044.27", "18.04.04|__ = 18.044.27"},
      {"DD.MM.YY", MaskKind::date, {}, "1.3.2012<", "01.03.201| = 01.03.201"},
      {"DD.MM.YY HH:MM", MaskKind::dateTime, {}, "5.3.2021", "05.03.2021 |00:00 = 2021-03-05"},
      {"DD.MM.YY HH:MM", MaskKind::dateTime, {}, "5.3.2021 8:15", "05.03.2021 08:15| = 2021-03-05 08:15:00:000000"},
      {"DD.MM.YY HH:MM", MaskKind::dateTime, {}, "5.3.200815", "05.03.20 08:15| = 2020-03-05 08:15:00:000000"},
      {"DD.MM.YYYY HH:MM", MaskKind::dateTime, {}, "5.3.202015:10", "05.03.2020 15:10| = 2020-03-05 15:10:00:000000"},
      {"DD.MM.YYYY HH:MM", MaskKind::dateTime, {}, "05032020 15:10", "05.03.2020 15:10| = 2020-03-05 15:10:00:000000"},
      {"DD.MM.YYYY HH:MM", MaskKind::dateTime, {}, "05.03.20266 14:30", "05.03.2026 6| :00______ = 05.03.20266 14:30"},
      {"DD.MM.YYYY HH:MM", MaskKind::dateTime, {}, "5.3.2015:10", "05.03.2015 |00:00___ = 5.3.2015:10"},
      {"DD.MM.YY HH:MM", MaskKind::dateTime, {}, "5.3.208:15", "05.03.20 08:15| = 2020-03-05 08:15:00:000000"},
      {"DD.MM.YY HH:MM", MaskKind::dateTime, {}, "0503202115", "05.03.20 21:15| = 2020-03-05 21:15:00:000000"},
      {"DD.MM.YY HH:MM", MaskKind::dateTime, {}, "5.3.2021<22", "05.03.22 |00:00 = 2022-03-05"},
      {"DD.MM.YYYY", MaskKind::date, {}, "1.3.5", "01.03.5|    = 2005-03-01"},
      {"DD.MM.YYYY", MaskKind::date, {}, "1.3.202", "01.03.202|  = 01.03.202 "},  // no date, and so refused later
      {"DD.MM.YYYY", MaskKind::date, day, ">>", "|  .02.2024 =   .02.2024"},
      {"MM.YYYY", MaskKind::date, *makeDateTime(2025, 12, 31), "06.2026", "06.2026| = 2026-06-30"},
      {"HH:MM", MaskKind::time, {}, "1:30", "01:30| = 01:30:00:000000"},
      {"DD-MMM-YYYY", MaskKind::date, {}, "05-Mar-2025", "05-Mar-2025| = 2025-03-05"},
      {"DD MMM YYYY", MaskKind::date, {}, "05 M 2025", "05 Mar 2025| = 2025-03-05"},
      {"HH:MM", MaskKind::time, {}, "0", "0| :00 = 00:00:00:000000"},
      {"MM:SS", MaskKind::time, {}, "1230", "12:30| = 00:12:30:000000"},
      {"HH:MM", MaskKind::dateTime, *makeDateTime(2024, 2, 28, 6, 5), "17", "17:|05 = 2024-02-28 17:05:00:000000"},
      {"HH:MM:SS.FF", MaskKind::dateTime, *makeDateTime(2024, 2, 28, 6, 5, 4, 123456), "17", "17:|05:04.12 = 2024-02-28 17:05:04:120000"},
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

// The person may type the letters and digits of a mask or leave them out.
TEST(MaskEntry, TellsTypedCharactersFromWordsOfTheMask) {
  const struct {
    const char* mask;
    const char* typed;
    const char* value;
  } cases[] = {
      {"20##-####", "250017", "250017"},
      {"20##-####", "25-0017", "250017"},
      {"20##-####", "2025-0017", "250017"},
      {"20##-####", "2025-17", "2517"},
      {"20##-####", "20250017", "250017"},
      {"20##-####", "20-0017", "200017"},
      {"20##-####", "200017", "refused"},  // 2000-17 or 2020-0017
      {"20##-####", "20", "refused"},
      {"19##", "95", "95"},
      {"19##", "1995", "95"},
      {"+43 ### ####", "3161234", "3161234"},
      {"+43 ### ####", "4361234", "4361234"},
      {"+43 ### ####", "+43 316 1234", "3161234"},
      {"+43 ### ####", "43 316 1234", "3161234"},
      {"+43 ### ####", "+43316", "316"},
      {"+43 ### ####", "433161234", "3161234"},
      {"+1 (###) ###-####", "1235551234", "1235551234"},
      {"+1 (###) ###-####", "12025550123", "2025550123"},
      {"0### ######", "0316123456", "316123456"},
      {"0### ######", "0316 1234", "3161234"},
      {"0### ######", "031612345", "refused"},  // 0316 12345 or 0031 612345
      {"K-!!!!", "KIEL", "KIEL"},
      {"K-!!!!", "KIEL ", "KIEL"},
      {"K-!!!!", "KA12  ", "KA12"},
      {"K-!!!!", "K-KIEL ", "KIEL"},
      {"K-!!!!", "KKIEL ", "KIEL"},
      {"K-!!!!", "K-KI", "KI"},
      {"K-!!!!", "KI", "KI"},
      {"Nr. xxxx", "Nora", "Nora"},
      {"Nr. xxxx", "Nr. 12", "12"},
      {"DE-!!-###", "EM123", "EM123"},
      {"DE-!!-###", "DE123", "DE123"},
      {"DE-!!-###", "DE-EM-123", "EM123"},
      {"R2-####", "2345", "2345"},
      {"\\A-##", "A-12", "12"},
      {"##.01.20##", "120125", "refused"},
      {"##.01.20##", "12.01.2025", "1225"},
  };
  for (const auto& [mask, typed, value] : cases) {
    const auto entry = MaskEntry::forMask(mask, MaskKind::text);
    for (const bool isTyped : {true, false}) {
      entry->setValue({});
      MaskSelection selection;
      const bool isTaken = isTyped ? !typeKeys(*entry, typed).empty() : entry->paste(typed, selection);
      EXPECT_EQ(isTaken && entry->isStorable() ? entry->valueText() : "refused", value)
          << typed << " in " << mask << (isTyped ? " typed" : " pasted");
    }
  }
}

// With a blank inside, 000984 8 would not be found as 00098418 or 0009848. But a group may have fewer digits than the mask.
TEST(MaskEntry, RefusesAGapInFrontOfOthersOfAGroup) {
  const struct {
    const char* mask;
    const char* value;
    std::size_t caret;
    const char* keys;
    const char* result;
  } cases[] = {
      {"####-####", "00098418", 8, "<", "refused 0009-84 8"},
      {"####-####", "00098418", 0, ">", "refused  009-8418"},
      {"####-####", "00098418", 2, "<", "refused 0 09-8418"},
      {"####-####", "00098418", 8, "<2", "00098428"},
      {"####-####", "00098418", 9, "<", "0009841"},
      {"####-####", "00098418", 4, "<", "000 8418"},
      {"####-####", "", 0, "01-2345", "01  2345"},
      {"(####) ######", "0316123456", 9, "<", "refused (0316) 1 3456"},
      {"!!-####", "K78644", 0, ">", " 78644"},
      {"aaaaaa", "1A2B34", 1, ">", "refused 1 2B34"},
      {"aa-##-aa", "2217bb", 0, ">", "refused  2-17-bb"},
      {"xxxx", "A1B2", 2, "<", "A B2"},

      // A stored code may have a gap, which stays if the user corrects something else.
      {"####-####", "0 098418", 9, "<9", "0 098419"},
      {"####-####", "0 098418", 8, "<", "refused 0 09-84 8"},
  };
  for (const auto& [mask, value, caret, keys, result] : cases) {
    const auto entry = MaskEntry::forMask(mask, MaskKind::text);
    entry->setValue(std::string(value));
    EXPECT_TRUE(entry->isStorable()) << value;
    EXPECT_EQ(entry->valueText(), value);

    typeKeys(*entry, keys, {caret, caret});
    EXPECT_EQ((entry->isStorable() ? "" : "refused ") + entry->valueText(), result) << mask << ": " << keys << " at " << caret;
  }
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
  const VnDateTime newYear = *parseDateTime(ProgramText("2000-01-01 00:00"), DateKind::dateTime);
  const struct {
    const char* mask;
    MaskKind kind;
    DbValue value;
  } cases[] = {
      {"#,##0.00", MaskKind::number, 0.0},
      {"#,##0", MaskKind::number, 0.25},  // which the cell shows as 0
      {"0.#", MaskKind::number, 0.0},
      {"$#,##0.00", MaskKind::decimal, Decimal{0, 2}},
      {"#,##0 kg", MaskKind::number, 0.0},
      {"#,##0.0", MaskKind::number, -0.5},
      {"yy", MaskKind::date, newYear},
      {"hh:mm", MaskKind::time, newYear},
      {"###-###", MaskKind::text, std::string("000")},
  };
  for (const auto& [mask, kind, value] : cases) {
    const auto entry = MaskEntry::forMask(mask, kind);
    entry->setValue(value);
    const std::string shown = entry->displayText();
    const std::string stored = entry->valueText();
    EXPECT_EQ(typeKeys(*entry, "<<"), "|" + shown + " = " + stored) << mask;
    EXPECT_EQ(typeKeys(*entry, ">>", {shown.size(), shown.size()}), shown + "| = " + stored) << mask;
  }

  // A zero that the mask shows can be erased, but not the point behind it.
  const auto number = MaskEntry::forMask("#,##0.00", MaskKind::number);
  number->setValue(0.0);
  EXPECT_EQ(typeKeys(*number, "<", {2, 2}), "0|.00 = 0");
  EXPECT_EQ(typeKeys(*number, "<", {1, 1}), "| = ");
}

// A mask without a zero in front of the point shows only the point once the digits have gone.
TEST(MaskEntry, IsEmptyOnceNoDigitIsLeft) {
  for (const char* const mask : {"###.##", "#.##", "###,###.##", "#.00", "#.##%", "#.## kg"}) {
    for (const double value : {0.0, 0.5, 0.25, 7.0, 12.75}) {
      const auto entry = MaskEntry::forMask(mask, MaskKind::number);
      entry->setValue(value);
      const std::size_t end = entry->displayText().size();
      EXPECT_EQ(typeKeys(*entry, "<<<<<<", {end, end}), "| = ") << mask << " " << value;
      entry->setValue(value);
      EXPECT_EQ(typeKeys(*entry, ">>>>>>"), "| = ") << mask << " " << value;
    }
  }

  const auto number = MaskEntry::forMask("#.##", MaskKind::number);
  for (const char* const keys : {">5", "<5"}) {
    for (const std::size_t caret : {0, 1}) {
      number->setValue(0.0);
      EXPECT_EQ(typeKeys(*number, keys, {caret, caret}), "5|. = 5") << keys << " at " << caret;
    }
  }
  number->setValue(0.5);
  EXPECT_EQ(typeKeys(*number, "<7", {2, 2}), ".7| = 0.7");
  number->setValue(-0.5);
  EXPECT_EQ(typeKeys(*number, "<<7", {3, 3}), "-7|. = -7");
}

TEST(MaskEntry, RefusesWhatWouldMakeANumberThatCannotBeStored) {
  const auto fitOf = [](const std::string& number) { return number.size() <= 6 ? NumberFit::exact : NumberFit::none; };
  const auto entry = MaskEntry::forMask("#,##0", MaskKind::number, fitOf);
  EXPECT_EQ(typeKeys(*entry, "1234567"), "123,456|_ = 1234567");
  EXPECT_FALSE(entry->isStorable());
  entry->caretMoved();
  EXPECT_TRUE(entry->isStorable());
  MaskSelection selection{0, 7};
  EXPECT_FALSE(entry->paste("1234567", selection));
  entry->setValue(999999.0);
  entry->spin(1, {});
  EXPECT_EQ(entry->valueText(), "999999");

  // A comparison is no value of a text mask.
  const auto text = MaskEntry::forMask("##-##", MaskKind::text);
  EXPECT_FALSE(text->paste("<34", selection = {0, 5}));
  text->setValue({});
  EXPECT_EQ(typeKeys(*text, "=5"), "|  -  __ = =5");
  EXPECT_FALSE(text->isStorable());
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
      {"##-##", MaskKind::text, "12-34", "1234"},
      {"##-##", MaskKind::text, "12 34", "1234"},
      {"##-##", MaskKind::text, "12-345", "refused"},
      {"##-##", MaskKind::text, "1-234", "refused"},
      {"##-##", MaskKind::text, "1.234", "refused"},
      {"(####) ######", MaskKind::text, "(089) 1234567", "refused"},
      {"####/##", MaskKind::text, "554 82", "refused"},
      {"##-##-##", MaskKind::text, "1 2 3", "refused"},
      {"aaa", MaskKind::text, "A/12", "A12"},
      {"xxx", MaskKind::text, "1.2", "1.2"},
      {"xxx", MaskKind::text, "1.25", "refused"},
      {"xxxxx", MaskKind::text, "5 - 10", "refused"},
      {"##!!", MaskKind::text, "1-2ab", "refused"},

      // Another program has put the blanks in front, unless the text is one that a cell with this mask shows.
      {"!!!!-!!!!", MaskKind::text, " KX12-34", "KX1234"},
      {"!!!!-!!!!", MaskKind::text, " KX12-345", "KX12345"},
      {"!!!! !!!! !!!! !!", MaskKind::text, "  DE89 3704 0044 05", "DE893704004405"},
      {"!!!!!!!!!!", MaskKind::text, " AB12", "AB12"},
      {"!!!!", MaskKind::text, " B12", "B12"},
      {"!!-####", MaskKind::text, " AT-1234", "AT1234"},
      {"xxx-xxx", MaskKind::text, " ABC-12", "ABC12"},
      {"K-!!!!", MaskKind::text, " KIEL ", "KIEL"},
      {"##-##", MaskKind::text, "  -34", "  34"},
      {"!!!!-!!!!", MaskKind::text, "   A-1234", "   A1234"},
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

  // The buttons count from the typed date, however it has been typed.
  const std::string thisYear = std::to_string(currentDateTime().year + VN_BASE_YEAR);
  const std::pair<const char*, std::string> typedDates[] = {
      {"03/05/2025", "2026-03-05"}, {"03052025", "2026-03-05"}, {"3/5/25", "2026-03-05"}, {"3/5/", thisYear + "-03-05"}};
  for (const auto& [typed, value] : typedDates) {
    date->setValue({});
    typeKeys(*date, typed);
    date->spin(1, {date->endOfText(), date->endOfText()});
    EXPECT_EQ(date->valueText(), value) << typed;
    EXPECT_TRUE(date->isStorable()) << typed;
  }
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
  EXPECT_EQ(typeKeys(*list, "<pp"), "Pending| = N");
  list->spin(1, {});
  EXPECT_EQ(list->valueText(), "N");  // spinning stops selection the last choice
  list->spin(-2, {});
  EXPECT_EQ(list->displayText(), "Open");

  // Whoever types the text of a choice gets that choice, and a typing error does not lead to another one.
  const std::pair<const char*, const char*> choices[] = {
      {"10 days", "1"}, {"30 days", "2"}, {"100 days", "3"}, {"Abbot", "4"},   {"Abel", "5"},     {"Nigeria", "6"},  {"Niger", "7"},
      {"120", "8"},     {"12", "9"},      {"1", "10"},       {"France", "11"}, {"Estonia", "12"}, {"Croatia", "13"},
  };
  MaskEntry::Choices all;
  for (const auto& [display, value] : choices) all.push_back({display, value});
  const auto days = MaskEntry::forChoices(all);
  const auto expectChoice = [&](const char* old, const char* text, const char* value) {
    days->setValue(std::string(old));
    typeKeys(*days, text);
    EXPECT_EQ(days->valueText(), value) << text << " over " << old;
  };
  for (const auto& [display, old] : choices) {
    for (const auto& [text, value] : choices) expectChoice(old, text, value);
    expectChoice(old, "Frannce", "11");
    expectChoice(old, "12,0", "9");
    expectChoice(old, "Abe<bot", "4");
  }
}
