// What a cell shows can be typed back and corrected, whatever its format, its edit style and the language settings.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "hostapi/text.h"
#include "platform/controls/controls.h"
#include "platform/testing/seededruns.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

constexpr Param endOfText = -1;

// A column with two rows, in which a person types.
struct TypedColumn {
  TypedColumn(const std::string& type, const std::string& object, const std::string& rows, const std::string& column = "")
      : fixture(TestTable{{{"a", type, object, column}, {"b"}}, rows}.definition()) {}

  std::string shown(int row) const {
    VnInstance& vantile = fixture.vantile();
    Evaluation evaluation(vantile, viewOf(vantile), row - 1);
    return std::string(displayText(*vantile.table->columns[0].object, evaluation).text);
  }

  void goTo(int row) {
    vnSetCurrentRowCol(fixture.window.id(), row, 1);
    fixture.settle();
  }

  // Types over a part of the text, and leaves the cell. Returns the message that has refused the text, if there was one.
  std::string typeOver(int row, std::size_t begin, Param end, std::string_view keys) {
    goTo(row);
    fixture.editWindow().sendMessage(EM_SETSEL, Param(begin), end);
    fixture.person.type(keys);
    return leave();
  }

  // Makes the text out of what the cell shows, as a person does who deletes and types single characters and leaves the others.
  std::string correct(int row, const std::string& text) {
    goTo(row);
    const std::string shown = fixture.editText();
    std::vector common(shown.size() + 1, std::vector<int>(text.size() + 1));
    for (std::size_t i = shown.size(); i-- > 0;) {
      for (std::size_t j = text.size(); j-- > 0;)
        common[i][j] = shown[i] == text[j] ? common[i + 1][j + 1] + 1 : std::max(common[i + 1][j], common[i][j + 1]);
    }
    std::size_t i = 0;
    for (std::size_t j = 0; i < shown.size() || j < text.size();) {
      if (i < shown.size() && j < text.size() && shown[i] == text[j]) {
        i++, j++;
        continue;
      }
      fixture.editWindow().sendMessage(EM_SETSEL, Param(j), Param(j));
      if (j == text.size() || (i < shown.size() && common[i + 1][j] >= common[i][j + 1])) {
        fixture.person.press(VK_DELETE);
        i++;
      } else {
        fixture.person.type({&text[j++], 1});
      }
    }
    return leave();
  }

  std::string leave() {
    const std::size_t messages = fixture.person.modals.size();
    fixture.person.answer(IDOK);
    fixture.person.press(VK_TAB);
    if (fixture.person.modals.size() == messages) return "";
    fixture.person.press(VK_ESCAPE);
    return fixture.person.modals.back().text;
  }

  WindowFixture fixture;
};

struct ColumnFormat {
  std::string type;
  std::string object;
  std::vector<const char*> values;

  // The format does not show each of the values completely. They stay as they are only until a person corrects them.
  bool hidesParts = false;
};

const std::vector<const char*> numbers = {"0", "7", "-7", "0.05", "12.5", "-1234.56", "1024", "1234567.89"};
const std::vector<const char*> wholeNumbers = {"0", "3", "-45", "2024", "1234567"};
const std::vector<const char*> dates = {"1951-05-06", "1999-12-31", "2001-03-05", "2024-02-29", "2025-10-09"};
const std::vector<const char*> moments = {"1951-05-06 00:00:00", "1999-12-31 23:59:00", "2001-03-05 12:05:00", "2025-10-09 01:10:00"};
const std::vector<const char*> phones = {"'0316123456'", "'4312345678'", "'1112223334'"};

constexpr bool hidesParts = true;

const ColumnFormat columnFormats[] = {
    {"decimal(2)", "", numbers},
    {"number", "format='#,##0.00'", numbers},
    {"decimal(2)", "format='[currency]'", numbers},
    {"number", "format='[currency]'", numbers},
    {"number", "format='$#,##0.00'", numbers},
    {"number", "format='#,##0.00 kg'", numbers},
    {"number", "format='#,##0.00;(#,##0.00)'", numbers},
    {"number", "format=\"#,##0.00 'CR';#,##0.00 'DR';'nothing'\"", numbers},
    {"number", "ddlb.allowedit=yes format='#,##0.00 kg'", numbers},
    {"long", "format='#,##0 m2'", wholeNumbers},
    {"long", "format=\"0 'pieces'\"", wholeNumbers},
    {"long", "format=\"'No. 1/'0\"", wholeNumbers},
    {"long", "format='###-##-####'", {"123456789", "987654321"}},
    {"number", "format='0.0%'", {"0.25", "0.071", "12"}},
    {"decimal(2)", "editmask.mask='###,###,##0.00'", numbers},
    {"number", "editmask.mask='#,###,##0.00 Fr\\.'", numbers},
    {"number", "editmask.mask='#,###,##0.##'", numbers},
    {"number", "editmask.mask='[red]#,###,##0.00;(#,###,##0.00)'", numbers},
    {"decimal(2)", "editmask.mask='[general]'", numbers},
    {"number", "format='#,##0.00 kg' editmask.mask='[currency]'", numbers},
    {"date", "", dates},
    {"date", "format='dd/mm/yyyy'", dates},
    {"date", "format='mm-dd-yyyy'", dates},
    {"date", "format='d.m.yy'", dates},
    {"date", "format='d-mmm-yyyy'", dates},
    {"date", "format='dddd, d mmmm yyyy'", dates},
    {"date", "format='[longdate]'", dates},
    {"date", "format='yyyymmdd'", dates},
    {"date", "editmask.mask='DD.MM.YYYY'", dates},
    {"date", "editmask.mask='DD-MMM-YYYY'", dates},
    {"date", "editmask.mask='dd.mm.yyyy;open'", dates},
    {"date", "editmask.mask='[shortdate]'", dates},
    {"datetime", "", moments},
    {"datetime", "format='dd/mm/yyyy hh:mm'", moments},
    {"datetime", "format='m/d/yyyy h:mm am/pm'", moments},
    {"datetime", "editmask.mask='dd.mm.yyyy hh:mm'", moments},
    {"time", "", {"00:00:00", "12:05:09", "23:59:59"}},
    {"time", "format='h:mm am/pm'", {"00:05:00", "12:30:00", "17:45:00"}},
    {"char(20)", "", {"'Saw'", "'12.50'", "'5/6'", "'a  b'"}},
    {"char(20)", "format='(@@@@) @@@@@@'", phones},
    {"char(10)", "format='(@@@@) @@@@@@' edit.limit=10", phones},
    {"char(20)", "format='AT-@@@@@'", {"'12345'", "'67890'"}},
    {"char(20)", "format='@@-[General]'", {"'12345'", "'ab-12'"}},
    {"char(9)", "editmask.mask='###-##-####'", {"'123456789'", "'987654321'"}},
    {"char(9)", "editmask.mask='xx-xxx'", {"'AT123'", "'7-89'"}},
    {"char(20)", "editmask.mask='##'", {"'12345'"}},
    {"date", "", {"1949-05-06", "1912-10-11"}, hidesParts},
    {"date", "editmask.mask='dd.mm.yy'", {"1949-05-06", "1912-10-11"}, hidesParts},
    {"datetime", "format='[shortdate]'", {"2024-05-06 17:30:15:250000"}, hidesParts},
    {"datetime", "", {"2024-05-06 17:30:15:250000"}, hidesParts},
    {"time", "format='hh:mm'", {"17:30:15"}, hidesParts},
    {"number", "format='#,##0'", {"1234.56", "-0.4"}, hidesParts},
    {"decimal(2)", "editmask.mask='#,##0'", {"1234.56"}, hidesParts},
    {"char(20)", "format='AT-@@'", {"'12345'"}, hidesParts},
};

std::string digitsOf(const std::string& text) {
  std::string digits;
  std::ranges::copy_if(text, std::back_inserter(digits), vm::isDigit);
  return digits;
}

// Changes one digit of the shown text and changes it back. The value is then what it was.
void correctDigit(TypedColumn& column, int row, RandomSource& random) {
  const std::string shown = column.shown(row);
  const std::string value = column.fixture.item(row, 1);
  std::vector<std::size_t> digits;
  for (std::size_t i = 0; i < shown.size(); i++) {
    if (shown[i] >= '1' && shown[i] <= '9') digits.push_back(i);
  }
  if (digits.empty()) return;

  const std::size_t position = random.pick(digits);
  std::string corrected = shown;
  corrected[position] = shown[position] == '1' ? '2' : char(shown[position] - 1);
  if (!column.typeOver(row, position, Param(position) + 1, {&corrected[position], 1}).empty()) return;

  // The name of the weekday follows the date.
  EXPECT_EQ(digitsOf(column.shown(row)), digitsOf(corrected)) << "from " << shown;
  EXPECT_EQ(column.typeOver(row, 0, endOfText, shown), "");
  EXPECT_EQ(column.fixture.item(row, 1), value) << shown << " corrected to " << corrected << " and back";
}

TEST(TypedValues, TextOfOneRowGivesItsValueToAnother) {
  forEachSeed(200, [](RandomSource& random) {
    const vm::CountrySettings& country = random.pick(vm::countrySettings);
    const ColumnFormat& format = random.pick(columnFormats);
    const vm::ScopedCountry settings(country);
    const std::string given = random.pick(format.values);
    const std::string replaced = random.pick(format.values);
    SCOPED_TRACE(std::string(country.country) + ": " + format.type + " " + format.object + ", " + given + " over " + replaced);

    TypedColumn column(format.type, format.object, given + ", 0, " + replaced + ", 0");
    const std::string unchanged = column.fixture.item(2, 1);
    column.goTo(2);
    const bool isMasked = format.object.find("editmask") != std::string::npos;
    EXPECT_EQ(column.typeOver(2, 0, endOfText, isMasked ? column.shown(2) : column.fixture.editText()), "");
    EXPECT_EQ(column.fixture.item(2, 1), unchanged) << "after typing what the cell had shown";

    if (format.hidesParts) return;

    const std::string text = column.shown(1);
    EXPECT_EQ(column.typeOver(2, 0, endOfText, text), "");
    EXPECT_EQ(column.fixture.item(2, 1), column.fixture.item(1, 1)) << "'" << text << "' was typed";
    correctDigit(column, 2, random);
  });
}

// What a cell stores after a person has replaced its text.
struct Correction {
  const char* type;
  const char* object;
  const char* value;
  const char* typed;
  const char* stored;
};

void expectStored(const Correction& correction) {
  const auto& [type, object, value, typed, stored] = correction;
  TypedColumn column(type, object, std::string(value) + ", 0");
  EXPECT_EQ(column.typeOver(1, 0, endOfText, typed), "");
  EXPECT_EQ(column.fixture.item(1, 1), stored) << type << " " << object << ": " << typed << " over " << value;
}

TEST(TypedValues, WhatTheFormatHidesStays) {
  const Correction cases[] = {
      {"date", "", "1949-05-06", "5/6/49", "1949-05-06"},
      {"date", "", "1949-05-06", "5/7/49", "1949-05-07"},
      {"date", "", "1949-05-06", "5/6/48", "1948-05-06"},
      {"date", "", "1949-05-06", "5/6/2049", "2049-05-06"},
      {"date", "", "1949-05-06", "1950-01-02", "1950-01-02"},
      {"date", "", "1999-12-31", "1/1/00", "2000-01-01"},
      {"date", "format='mm/yyyy'", "2024-01-31", "02/2024", "2024-02-29"},
      {"datetime", "format='[shortdate]'", "2024-05-06 17:30:15.25", "5/7/24", "2024-05-07 17:30:15:250000"},
      {"datetime", "format='dd/mm/yyyy hh:mm'", "2024-02-06 17:30:00", "06/02/2025", "2025-02-06 00:00:00:000000"},
      {"datetime", "format='dd/mm/yyyy hh:mm'", "2024-02-06 17:30:15", "07/02/2024 17:30", "2024-02-07 17:30:15:000000"},
      {"datetime", "editmask.mask='dd/mm/yyyy hh:mm'", "2024-02-06 17:30:15", "07/02/2024 17:30", "2024-02-07 17:30:15:000000"},
      {"datetime", "editmask.mask='dd/mm/yyyy hh:mm'", "2024-02-06 17:30:15.25", "05/03/2025", "2025-03-05 00:00:00:000000"},
      {"datetime", "editmask.mask='dd/mm/yyyy'", "2024-02-06 17:30:15", "05/03/2025", "2025-03-05 17:30:15:000000"},
      {"number", "format='#,##0'", "1234.56", "1,235", "1234.56"},
      {"decimal(0)", "", "123456789012345671", "123456789012345672", "123456789012345672"},
      {"decimal(2)", "format='#,##0.00'", "99999999999999.98", "-99999999999999.99", "-99999999999999.99"},
      {"number", "format='#,##0'", "1234.56", "-1,235", "-1234.56"},
      {"number", "format='#,##0'", "1234.56", "1,236", "1236"},
      {"number", "format='#,##0'", "1234.56", "1235.0", "1235"},
      {"number", "format='#,##0;[RED]#,##0'", "-5", "7", "-7"},
      {"number", "editmask.mask='#,##0'", "1234.56", "1235", "1234.56"},
  };
  for (const Correction& each : cases) expectStored(each);
}

TEST(TypedValues, ATypedSecondHasNoHiddenFraction) {
  const Correction cases[] = {
      {"time", "", "16:48:26.123", "10:00:00", "10:00:00:000000"},
      {"time", "", "16:48:26.123", "10:00", "10:00:00:000000"},
      {"time", "format='hh:mm'", "16:48:26", "10:00", "10:00:26:000000"},
      {"time", "editmask.mask='hh:mm:ss'", "16:48:26.123", "10:00:00", "10:00:00:000000"},
      {"time", "editmask.mask='hh:mm'", "16:48:26.123", "16:49", "16:49:26:123000"},
      {"time", "editmask.mask='hh:mm:ss.ff'", "16:48:26.123", "16:48:26.13", "16:48:26:130000"},
      {"datetime", "editmask.mask='hh:mm'", "2024-02-06 16:48:26", "10:00", "2024-02-06 10:00:26:000000"},
  };
  for (const Correction& each : cases) expectStored(each);
}

TEST(TypedValues, FormatDecidesWhatACorrectedTextMeans) {
  const Correction cases[] = {
      {"number", "format='0.0%' editmask.mask='0.0%' editmask.useformat=yes", "0.05", "7.5%", "0.075"},
      {"date", "format='dd/mm/yyyy'", "2024-02-06", "06/02/2025", "2025-02-06"},
      {"date", "format='dd/mm/yyyy'", "2024-02-06", "6.2.25", "2025-02-06"},
      {"date", "format=\"dd/mm/yyyy;'never'\"", "2024-02-06", "never", "null"},
      {"date", "format='d-mmm-yyyy'", "2024-02-06", "7-March-2024", "2024-03-07"},
      {"date", "format='yyyy-mm-dd'", "2024-02-06", "5/6/2025", "2025-05-06"},  // in the order of the settings
      {"date", "format='dd.mm.yyyy'", "2024-02-06", "2025/11/30", "2025-11-30"},
      {"long", "format=\"0 'pieces'\"", "3", "7", "7"},
      {"long", "format=\"0 'pieces'\"", "3", "7pieces", "7"},
      {"long", "format=\"0 'pieces'\"", "3", "-7 pieces", "-7"},
      {"number", "format='$#,##0.00'", "3", "-$7.5", "-7.5"},
      {"number", "format='0%'", "0.5", "25%", "0.25"},
      {"number", "format='0%'", "0.2", "25", "0.25"},
      {"number", "format='0%'", "0.2034", "20", "0.2034"},
      {"decimal(4)", "format='0.0%;(0.0%)'", "0.2", "(2.5)", "-0.025"},
      {"char(20)", "format='(@@@@) @@@@@@'", "'0316123456'", "0316123457", "0316123457"},
      {"char(20)", "format='(@@@@) @@@@@@'", "'0316123456'", "(316) 123456", "(316) 123456"},
      {"char(20)", "format='@@-@@@@'", "null", "-", "-"},
      {"char(20)", "format='(@@@@) @@@@@@'", "null", "(0316)123456", "(0316)123456"},
      {"char(20)", "format='@@@-@@@'", "'AB1234'", "X-9", "X-9"},
      {"char(20)", "format='@@@-@@@'", "null", "X-9", "X-9"},
      {"char(20)", "format='(@@@@) @@@@@@'", "'0316123456'", "(0316) 12345678", "(0316) 12345678"},
      {"char(20)", "format='(@@@@) @@@@@@'", "null", "(0316) 123457", "0316123457"},
      {"char(20)", "format='(@@@@) @@@@@@'", "null", "(0316)", "0316"},
      {"char(20)", "format='AT-@@@@@'", "'12345'", "A", "A"},

      // A value that is longer than its format is shown and edited without it.
      {"char(20)", "format='AT-@@'", "'12345'", "AT-46", "AT-46"},
      {"char(20)", "format='(###) ###'", "'(012) 345'", "(012) 346", "(012) 346"},
  };
  for (const Correction& each : cases) expectStored(each);
}

TEST(TypedValues, YearsOfTwoDigitsMeanTheSameInEveryCell) {
  for (const char* object : {"format='dd.mm.yyyy'", "editmask.mask='dd.mm.yyyy'", "editmask.mask='dd.mm.yy'"}) {
    expectStored({"date", object, "1945-05-06", "07.05.45", "1945-05-07"});
    expectStored({"date", object, "1945-05-06", "06.05.49", "1949-05-06"});
    expectStored({"date", object, "1945-05-06", "06.05.12", "2012-05-06"});
    expectStored({"date", object, "2049-12-31", "01.12.50", "2050-12-01"});
  }
}

// The blanks with which a format fills up a short text are no part of it.
TEST(TypedValues, DigitsTypedBehindAFormattedTextContinueIt) {
  const struct {
    const char* value;
    const char* shown;
    const char* typed;
    const char* stored;
  } cases[] = {
      {"'031612345'", "(0316) 12345", "6", "0316123456"},
      {"'0316'", "(0316) ", "12", "031612"},
      {"'03161234567'", "03161234567", "8", "031612345678"},
  };
  for (const auto& [value, shown, typed, stored] : cases) {
    TypedColumn column("char(20)", "format='(@@@@) @@@@@@'", std::string(value) + ", 0");
    column.goTo(1);
    EXPECT_EQ(column.fixture.editText(), shown);
    column.fixture.person.press(VK_END);
    column.fixture.person.type(typed);
    EXPECT_EQ(column.leave(), "");
    EXPECT_EQ(column.fixture.item(1, 1), stored) << shown;
  }
}

TEST(TypedValues, ColumnsRoundWhatTheyHaveNoPlacesFor) {
  const Correction cases[] = {
      {"long", "", "7", "1.9", "1"},
      {"long", "", "7", "1.000", "1"},
      {"long", "format=\"0 'pieces'\"", "7", "8.5 pieces", "8"},
      {"decimal(0)", "", "7", "7.5", "8"},
      {"decimal(2)", "format='#,##0.00'", "7", "4.567", "4.57"},
  };
  for (const Correction& each : cases) expectStored(each);
}

TEST(TypedValues, ColumnsRefuseWhatTheyCannotStore) {
  const Correction cases[] = {
      {"date", "editmask.mask='dd.mm.yyyy'", "2024-02-06", "0", ""},
      {"date", "editmask.mask='dd.mm.yyyy'", "2024-02-06", "0.", ""},
      {"date", "editmask.mask='dd.mm.yyyy'", "2024-02-06", "00", ""},
      {"number", "editmask.mask='#,##0'", "7", "1234.50", ""},
      {"number", "format='#,##0'", "7", "1e400", ""},
      {"decimal(2)", "", "7", "14.-", ""},
      {"decimal(2)", "format='#,##0.00'", "7", "14.-", ""},
      {"decimal(2)", "editmask.mask='#,##0.00'", "7", "14.-", ""},

      // A part of a number is another one.
      {"number", "edit.limit=5", "7", "125000", ""},
      {"number", "edit.limit=5", "7", "-0.005", ""},
      {"number", "ddlb.allowedit=yes ddlb.limit=3", "7", "100%", ""},
      {"number", "format='#,##0' edit.limit=4", "7", "123456", ""},

      {"number", "", "7", "12345678901234567", ""},
      {"number", "", "7", "12345678901234567891", ""},
      {"number", "format='#,##0'", "7", "12345678901234567891", ""},
      {"number", "", "7", "12345678901234567.5", ""},
      {"long", "editmask.mask='#,##0'", "7", "3000000000", ""},
      {"number", "editmask.mask='#,##0'", "77", ".75", ""},
      {"long", "format='000 000'", "94865", "048 65", ""},
      {"long", "format='##-##-##'", "123456", "-34-56", ""},
      {"long", "format=\"0 'pieces'\"", "3", " pieces", ""},
  };
  for (const auto& [type, object, value, typed, stored] : cases) {
    TypedColumn column(type, object, std::string(value) + ", 0");
    EXPECT_NE(column.typeOver(1, 0, endOfText, typed), "") << type << " " << object << ": " << typed;
    EXPECT_EQ(column.fixture.item(1, 1), value);
  }
}

TEST(TypedValues, FormatThatHasShownTheTextReadsIt) {
  TypedColumn column("long", "format=\"0~tif(b = 1, '0 kg', '0 lb')\"", "3, 1, 3, 0");
  EXPECT_EQ(column.shown(1), "3 kg");
  EXPECT_EQ(column.typeOver(2, 0, 1, "7"), "");
  EXPECT_EQ(column.shown(2), "7 lb");

  // The format depends on a value that changes while the user types.
  column.goTo(1);
  column.fixture.editWindow().sendMessage(EM_SETSEL, 0, 1);
  column.fixture.person.type("8");
  const std::int32_t zero = 0;
  vnSetItemLong(column.fixture.window.id(), 1, 2, &zero);
  EXPECT_EQ(column.fixture.editText(), "8 kg");
  EXPECT_EQ(column.leave(), "");
  EXPECT_EQ(column.shown(1), "8 lb");
}

TEST(TypedValues, UndoneAndPastedTextsAreRead) {
  TypedColumn column("number", "format='#,##0'", "1234.56, 0");
  column.goTo(1);
  column.fixture.person.type("7");
  column.fixture.person.press('Z', MK_CONTROL);
  EXPECT_EQ(column.fixture.editText(), "1,235");
  EXPECT_EQ(column.leave(), "");
  EXPECT_EQ(column.fixture.item(1, 1), "1234.56");

  column.goTo(1);
  setClipboardData({{CF_TEXT, "-1,234.5\r\n"}});  // as a spreadsheet copies a cell
  column.fixture.editWindow().sendMessage(EM_SETSEL, 0, endOfText);
  column.fixture.person.press('V', MK_CONTROL);
  EXPECT_EQ(column.leave(), "");
  EXPECT_EQ(column.fixture.item(1, 1), "-1234.5");
}

// Web pages and PDF files have no-break blanks around their numbers and currencies.
TEST(TypedValues, PastedNumbersAndDatesMayHaveBlanksAroundThem) {
  for (const char* const object : {"", "format='#,##0.00'", "editmask.mask='#,##0.00'"}) {
    for (const char* const pasted : {"1,234.50\xA0",
                                     "\xA0"
                                     "1,234.50",
                                     "$\xA0"
                                     "1,234.50",
                                     "\t1,234.50 \xA0\r\n"}) {
      TypedColumn column("number", object, "7, 0");
      column.goTo(1);
      setClipboardData({{CF_TEXT, pasted}});
      column.fixture.editWindow().sendMessage(EM_SETSEL, 0, endOfText);
      column.fixture.person.press('V', MK_CONTROL);
      EXPECT_EQ(column.leave(), "") << object;
      EXPECT_EQ(column.fixture.item(1, 1), "1234.5") << object;
    }
  }
}

// Czech texts have no-break blanks within a date, and some keyboards type them.
TEST(TypedValues, BlanksOfAllKindsAreAlikeInDates) {
  const vm::ScopedUserLocale settings("sDecimal=,\nsShortDate=d.m.yyyy\n");
  const struct {
    const char* type;
    const char* object;
    const char* text;
    const char* stored;
  } cases[] = {
      {"date", "", "4.\xA0\x37.\xA0\x32\x30\x32\x36", "2026-07-04"},
      {"date", "format='d.m.yyyy'", "4.\xA0\x37. 2026", "2026-07-04"},
      {"date", "format='d.\xA0m.\xA0yyyy'", "4. 7. 2026", "2026-07-04"},
      {"date", "editmask.mask='dd.mm.yyyy'", "4.\xA0\x37.\xA0\x32\x30\x32\x36", "2026-07-04"},
      {"datetime", "", "4.7.2026\xA0\x39:30", "2026-07-04 09:30:00:000000"},
      {"datetime", "format='d.m.yyyy hh:mm'", "4.7.2026\xA0\x39:30", "2026-07-04 09:30:00:000000"},
      {"datetime", "editmask.mask='dd.mm.yyyy hh:mm'", "4.7.2026\xA0\x39:30", "2026-07-04 09:30:00:000000"},
  };
  for (const auto& [type, object, text, stored] : cases) {
    SCOPED_TRACE(std::string(text) + " in " + type + " " + object);
    TypedColumn column(type, object, "null, 0, null, 0");
    EXPECT_EQ(column.typeOver(1, 0, endOfText, text), "");
    EXPECT_EQ(column.fixture.item(1, 1), stored);

    column.goTo(2);
    setClipboardData({{CF_TEXT, text}});
    column.fixture.person.press('V', MK_CONTROL);
    EXPECT_EQ(column.leave(), "");
    EXPECT_EQ(column.fixture.item(2, 1), stored);
  }
}

TEST(TypedValues, ShorterCodeReplacesTheWholeOldOneUnlessAClickPlacesTheCaret) {
  TypedColumn column("char(11)", "editmask.mask='!!!!!!!!!!!'", "'DEUTDEFF500', 0, 'DEUTDEFF500', 0");
  WindowFixture& fixture = column.fixture;
  column.goTo(1);
  const Rect firstCell = fixture.rectOf(fixture.editWindow());
  fixture.person.type("\t\tCOBADEFF\t");
  EXPECT_EQ(fixture.item(2, 1), "COBADEFF");

  fixture.person.click(fixture.window, {firstCell.left + 1, firstCell.top + 1});
  fixture.person.type("X\t");
  EXPECT_EQ(fixture.item(1, 1), "XEUTDEFF500");
}

TEST(TypedValues, CellShowsFifteenDigitsAndIsEditedWithAll) {
  TypedColumn column("number", "", "0.30000000000000004, 0");
  EXPECT_EQ(column.shown(1), "0.3");
  column.goTo(1);
  EXPECT_EQ(column.fixture.editText(), "0.30000000000000004");
}

// Behind the text, there are only empty places of the mask.
TEST(TypedValues, MaskedTextGoesOnBehindItsLastCharacter) {
  const struct {
    const char* type;
    const char* mask;
    const char* value;
    const char* keys;
    const char* stored;
  } cases[] = {
      {"char(9)", "####-##", "'1234'", "56", "123456"}, {"char(9)", "####-##", "null", "56", "56"},
      {"char(9)", "##", "'12345'", "\b6", "12346"},  // longer than its mask
      {"number", "#,##0", "null", "56", "56"},          {"date", "dd.mm.yyyy", "null", "05032025", "2025-03-05"},
  };
  for (const auto& [type, mask, value, keys, stored] : cases) {
    for (const bool isClicked : {false, true}) {
      TypedColumn column(type, "editmask.mask='" + std::string(mask) + "'", std::string(value) + ", 0");
      column.goTo(1);
      const Rect cell = column.fixture.rectOf(column.fixture.editWindow());
      column.fixture.person.press(VK_END);
      if (isClicked) column.fixture.person.click(column.fixture.window, {cell.right - 2, cell.top + 2});
      column.fixture.person.type(keys);
      EXPECT_EQ(column.leave(), "");
      EXPECT_EQ(column.fixture.item(1, 1), stored) << mask << ": " << value << (isClicked ? ", clicked" : "");
    }
  }
}

TEST(TypedValues, EditMaskTakesAPastedTextWholeOrRefusesIt) {
  const struct {
    const char* type;
    const char* mask;
    const char* pasted;
    const char* stored;
  } cases[] = {
      {"number", "#,##0.00", "12,345.67\r\n", "12345.67"},
      {"number", "#,##0.00", "(5.00)", "-5"},
      {"number", "#,##0.00", "1.234,50", "null"},
      {"char(9)", "!!-!!!", "at-123", "AT123"},
      {"char(9)", "!!-!!!", "at-1234", "null"},

      // Web pages and spreadsheets put other blanks around a code.
      {"char(9)", "!!!!-!!!!", "KX12-34\xA0", "KX1234"},
      {"char(9)", "!!!!-!!!!", "\xA0 KX12-34\r\n", "KX1234"},
      {"char(9)", "!!!!-!!!!", "\tKX12-34\t", "KX1234"},
      {"char(9)", "####-###", "\xA0\x32\x38\x33\x30\xA0\x33\x38\x38\xA0", "2830388"},
  };
  for (const auto& [type, mask, pasted, stored] : cases) {
    TypedColumn column(type, "editmask.mask='" + std::string(mask) + "'", "null, 0");
    column.goTo(1);
    setClipboardData({{CF_TEXT, pasted}});
    column.fixture.person.press('V', MK_CONTROL);
    const std::string message = "Item '" + std::string(pasted) + "' does not pass validation test.";
    EXPECT_EQ(column.leave(), std::string(stored) == "null" ? message : "");
    EXPECT_EQ(column.fixture.item(1, 1), stored) << pasted;
  }
}

// A number that the column cannot store is refused, and every other one can be typed.
TEST(TypedValues, EditMaskStoresEveryDigitThatItShows) {
  struct NumberColumn {
    const char* type;
    std::size_t sureDigits;  // It can store any whole number with so many digits.
  };
  const NumberColumn columns[] = {{"number", 15}, {"real", 6}, {"long", 9}, {"ulong", 9}, {"decimal(0)", 18}, {"decimal(2)", 16}};
  forEachSeed(60, [&](RandomSource& random) {
    const NumberColumn& type = random.pick(columns);
    const char* const oldValues[] = {"null", "5", "12345"};
    TypedColumn column(type.type, "editmask.mask='#,##0'", std::string(random.pick(oldValues)) + ", 0");
    std::string typed = std::to_string(random.between(1, 9));
    while (typed.size() < std::size_t(random.between(15, 20))) typed += char('0' + random.below(10));

    column.goTo(1);
    column.fixture.editWindow().sendMessage(EM_SETSEL, 0, endOfText);
    column.fixture.person.type(typed);
    const bool isCorrected = random.oneIn(2);
    if (isCorrected) column.fixture.person.press(VK_BACK);
    const std::string text = column.fixture.editText();
    EXPECT_TRUE(text.starts_with(typed.substr(0, std::min(type.sureDigits, typed.size()) - 1)))
        << type.type << ": " << typed << " gives " << text;

    // A number with more than the sure digits is refused if the column would store another one.
    if (!column.leave().empty()) {
      EXPECT_GT(text.size(), type.sureDigits) << type.type << ": " << text;
      return;
    }
    const std::string shown = column.shown(1);
    EXPECT_EQ(digitsOf(shown), text) << type.type;
    EXPECT_TRUE(isCorrected || text == typed) << type.type << ": " << typed << " gives " << text;
    EXPECT_EQ(column.typeOver(1, 0, endOfText, "7"), "");
    EXPECT_EQ(column.typeOver(1, 0, endOfText, shown), "") << type.type;
    EXPECT_EQ(column.shown(1), shown) << type.type;
  });
}

TEST(TypedValues, RefusesADecimalWithMoreDigitsThanItHolds) {
  for (const char* format : {"", "format='#,##0.00'"}) {
    TypedColumn column("decimal(2)", format, "3, 0");
    EXPECT_NE(column.typeOver(1, 0, endOfText, "12345678901234567.89"), "") << format;
    EXPECT_EQ(column.typeOver(1, 0, endOfText, "0.12345678901234567890"), "") << format;
    EXPECT_EQ(column.fixture.item(1, 1), "0.12") << format;
  }
}

TEST(TypedValues, MessageNamesWhatStandsInAMaskedCell) {
  const struct {
    const char* mask;
    std::size_t caret;
    const char* typed;
    const char* shown;
  } cases[] = {
      {"yyyy-mm-dd", 0, "0", "0   -11-05"}, {"mm/dd/yy", 0, "13", "13/05/24"},  // which the settings would read as 13 May
  };
  const vm::ScopedCountry german(vm::countrySettings[1]);
  for (const auto& [mask, caret, typed, shown] : cases) {
    TypedColumn column("date", "editmask.mask='" + std::string(mask) + "'", "2024-11-05, 0");
    EXPECT_EQ(column.typeOver(1, caret, Param(caret), typed), "Item '" + std::string(shown) + "' does not pass validation test.");
    EXPECT_EQ(column.fixture.item(1, 1), "2024-11-05") << mask;
  }
}

TEST(TypedValues, RuleAndMessageAboutADateDoNotInventATime) {
  for (const char* const object : {"editmask.mask='dd.mm.yyyy'", "format='dd.mm.yyyy'"}) {
    TypedColumn column("datetime", object, "2025-01-01 00:00:00, 0", "validation=\"date(gettext()) > date('2025-04-01')\"");
    EXPECT_EQ(column.typeOver(1, 0, endOfText, "01.03.2025"), "Item '01.03.2025' does not pass validation test.") << object;
    EXPECT_EQ(column.typeOver(1, 0, endOfText, "03.05.2025"), "") << object;
    EXPECT_EQ(column.fixture.item(1, 1), "2025-05-03 00:00:00:000000") << object;
  }
}

TEST(TypedValues, ValidationRuleComputesWithTheNumber) {
  TypedColumn column("long", "format=\"0 'pieces'\"", "3, 0", "validation='number(gettext()) < 10'");
  EXPECT_EQ(column.typeOver(1, 0, endOfText, "70 pieces"), "Item '70 pieces' does not pass validation test.");
  EXPECT_EQ(column.typeOver(1, 0, 1, "7"), "");
  EXPECT_EQ(column.fixture.item(1, 1), "7");
}

}  // namespace
}  // namespace vn
