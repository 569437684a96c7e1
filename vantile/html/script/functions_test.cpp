// Calls the functions of the client script in a browser.

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/testing/typednumbers.h"
#include "mbcs/mbcs.h"
#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/html/script/compiledformats.h"
#include "vantile/html/script/testing/clientscript.h"
#include "vantile/record/value.h"

namespace vn::html {

namespace {

using vm::DisplayFormat;

struct FunctionCase {
  const char* call;
  const char* expected;
};

constexpr FunctionCase functionCases[] = {
    // Dates are read in the order in which the page shows them. A year in front changes the order only for its own text.
    {"VN_DateParse('1/2/03')", "'2003/1/2'"},
    {"VN_DateParse('1999-12-31')", "'1999/12/31'"},
    {"VN_DateParse('1/2/50')", "'1950/1/2'"},
    {"VN_DateParse('Mar 5, 2001') + VN_DateParse('march-5-01') + VN_DateParse('Sep 5 2001')", "'2001/3/52001/3/52001/9/5'"},
    {"VN_IsDate('31/2/2000') || VN_IsDate('2/30/2000') || VN_IsDate('2/29/1900') || VN_IsDate('1/2') || VN_IsDate('x') || VN_IsDate('')",
     "false"},
    {"VN_IsDate('2/29/2000') && VN_IsDate('', true)", "true"},
    {"VN_DateParse('3/5/6')", "'2006/3/5'"},
    {"VN_IsDate('1/2/003') || VN_IsDate('1/2/03 4') || VN_IsDate('/1/2/03')", "false"},
    {"VN_shortDateFormat = 'dd.mm.yy', VN_DateParse('1.2.03')", "'2003/2/1'"},
    {"VN_shortDateFormat = 'm/d/yy', VN_DateParse('1/2/03')", "'2003/1/2'"},

    // Fractions are microseconds. A text of them has six digits.
    {"VN_TimeParse('10:15:30.5')", "'10:15:30.500000'"},
    {"VN_TimeParse('10:15:30.005')", "'10:15:30.005000'"},
    {"VN_TimeParse('10:15')", "'10:15:0.0'"},
    {"VN_DateParse('0987-03-05')", "'0987/3/5'"},
    {"VN_TimeParse('12 am').hour + ' ' + VN_TimeParse('12 pm').hour + ' ' + VN_TimeParse('11:30 PM').hour", "'0 12 23'"},
    {"VN_IsTime('14:05 am') || VN_IsTime('12:054')", "false"},
    {"VN_IsTime('13 pm') || VN_IsTime('24:00') || VN_IsTime('10:60') || VN_IsTime('pm') || VN_IsTime('1:1:1.1234567')", "false"},
    {"VN_DatetimeParse('3/5/2001 1:05 pm')", "'2001/3/5 13:5:0.0'"},
    {"VN_DatetimeParse('3/5/2001')", "'2001/3/5 0:0:0.0'"},

    {"VN_RelativeTime(new VN_TimeClass(23, 59, 59), 1)", "null"},
    {"VN_RelativeTime(new VN_TimeClass(0, 0, 1), -2)", "null"},
    {"VN_RelativeTime(new VN_TimeClass(9, 59, 59), 3601)", "'11:0:0.0'"},
    {"VN_RelativeDate(new VN_DateClass(99, 11, 31), 1)", "'2000/1/1'"},
    {"VN_RelativeDate(new VN_DateClass(100, 2, 1), -1)", "'2000/2/29'"},
    {"VN_RelativeDate(new VN_DateClass(100, 2, 1), 1 / 0)", "null"},
    {"VN_DaysAfter(new VN_DateClass(100, 2, 1), new VN_DateClass(99, 2, 1))", "366"},
    {"VN_SecondsAfter(new VN_TimeClass(10, 1, 0), new VN_TimeClass(9, 0, 1))", "3659"},
    {"VN_dayOfWeek(1899, 1, 1) + ' ' + VN_dayOfWeek(1898, 12, 31) + ' ' + VN_DayName(new VN_DateClass(101, 2, 5))", "'0 6 Monday'"},
    {"VN_TimeCompare(new VN_TimeClass(1, 0, 0, 5), new VN_TimeClass(1, 0, 0, 900))", "-1"},
    {"VN_DatetimeCompare(new VN_DateClass(101, 2, 5), new VN_DatetimeClass(101, 2, 5, 0, 0, 0, 0))", "0"},
    {"new VN_DatetimeClass(new VN_DateClass(101, 2, 5), new VN_TimeClass(10, 30, 0, 0))", "'2001/3/5 10:30:0.0'"},

    // What a format writes, it also reads. An invalid date stays invalid instead of being read in another order.
    {"VN_FormatDate.read('dd.mm.yyyy hh:mm', '06.03.2025 10:30', null, VN_DatetimeParse)", "'2025/3/6 10:30:0.0'"},
    {"VN_FormatDate.read('dd/mm/yyyy', '06.03.2025', new VN_DatetimeClass(101, 2, 5, 10, 30, 15, 0), VN_DatetimeParse)",
     "'2025/3/6 10:30:15.0'"},
    {"VN_FormatDate.read('m/d/yy', '5/7/48', new VN_DateClass(49, 4, 6), VN_DateParse)", "'1948/5/7'"},
    {"VN_FormatDate.read('dd.mm.yyyy', '12.13.2025', null, VN_DateParse)", "'2025/13/12'"},
    {"VN_FormatDate.read('dd.mm.yyyy', '12/13/2025', null, VN_DateParse)", "'2025/13/12'"},
    {"VN_FormatDate.read('dd-mm-yyyy', '2025-03-06', null, VN_DateParse)", "null"},
    {"VN_FormatDate.read('mm/yyyy', '6/2024', null, VN_DateParse)", "'2024/6/1'"},
    {"VN_FormatDate.read('m/d/yy', '5/7', new VN_DateClass(49, 4, 6), VN_DateParse)", "'1949/5/7'"},
    {"VN_FormatDate.read('m/d/yy', '5/7/49 128:05:00', new VN_DatetimeClass(49, 4, 6, 10, 30, 0, 0), VN_DatetimeParse)", "null"},
    {"VN_FormatString.read('(@@@@) @@@@', '(031) 1234')", "'(031) 1234'"},
    {"VN_FormatString.read('(@@@@) @@@@', '(0316 1234', '03161234')", "'(0316 1234'"},
    {"VN_FormatString.read('(@@@@) @@@@', '(03161) 234', '3161234')", "'(03161) 234'"},
    {"VN_FormatString.read('@@.@@.@@', '88.476', '8847') + VN_FormatString.read('@@.@@.@@', '88.47-6', '8847')", "'88.47688.47-6'"},
    {"VN_FormatString.read('@@.@@.@@', '88.47.6', '8847')", "'88476'"},
    {"HTVN_numberTextOf('14.-') + HTVN_numberTextOf('14-')", "'null-14'"},
    {"VN_FormatString.read('0', 'My 10') + VN_FormatString.read('Name', 'My Name')", "'My 10My Name'"},
    {"VN_FormatString.read('[GENERAL]!@', 'a!b!c') + VN_FormatString.read('(@@) @', '12')", "'a!b!c12'"},
    {"VN_FormatNumber.read('#,##0 m2', '2,024 m2') + VN_FormatNumber.read('#,##0 m2', '2024')", "'2024null'"},
    {"VN_FormatNumber.read(\"0;(0);'none'\", '(7)') + VN_FormatNumber.read(\"0;(0);'none'\", 'none')", "'-70'"},
    {"VN_FormatNumber.read('0;[red]0', '6', -5) + VN_FormatNumber.read('0;[red]0', '6', 5)", "'-66'"},

    {"HTVN_convertCase('aaBCd', '!!^^x') == 'AAbcd'", "true"},

    {"VN_Mid('abcdef', 2, 3) + VN_Mid('abcdef', 5)", "'bcdef'"},
    {"VN_Replace('abcdef', 2, 3, 'X')", "'aXef'"},
    {"VN_Fill('*--', 4) + VN_Fill('ab', 0) + VN_Fill('', 3)", "'*--*'"},
    {"VN_Right('abc', 2) + VN_Right('abc', 9) + VN_Space(2) + '|' + VN_Space(0)", "'bcabc  |'"},
    {"VN_WordCap('the RED  fox')", "'The Red  Fox'"},
    {"VN_LeftTrim('  a ') + VN_RightTrim(' b  ') + VN_Trim('   ')", "'a  b'"},
    {"[VN_Fact(0), VN_Fact(171), VN_Fact(2.5), VN_Fact(null), VN_Fact(5)].join()", "',,,,120'"},
    {"[VN_Round(-2.5, 0), VN_Truncate(-2.7, 0), VN_Truncate(0.7 + 0.1, 1), VN_Sign(-3), VN_LogTen(1000)].join()", "'-3,-2,0.8,-1,3'"},
    {"[VN_Mod(0.3, 0.1), VN_Mod(-7, 3), VN_Round(1234.5, -2), VN_Truncate(8.2, 1e9) + VN_Round(8.2, -1e9), VN_Multiply(VN_Divide(1, 3), "
     "3)].join()",
     "'0,-1,1200,8.2,1'"},
    {"[VN_NumberToString(1 / 3), VN_NumberToString(12345678901234.56), VN_FormatNumber('[GENERAL]', 19.8 * 0.07)].join()",
     "'0.333333333333333,12345678901234.56,1.386'"},
    {"[VN_Multiply(VN_Divide(0.01, 1.19), 1.19), VN_Multiply(19, VN_Divide(1.5, 19))].join()", "'0.01,1.5'"},
    {"VN_IsEqual(19.8 * 0.07, 1.386) && !VN_IsLess(1.386, 19.8 * 0.07) && VN_In(19.8 * 0.07, 1.386) && !VN_IsEqual(1.386, 1.387)", "true"},
    {"VN_IsNumber('  12.5 ') && !VN_IsNumber('12a') && VN_IsNumber('', true) && !VN_IsNumber(' ')", "true"},
    {"VN_ConvertLike('a%').test('abc') && !VN_ConvertLike('a%').test('xxabc') && VN_ConvertLike('a_%').test('a\\n')", "true"},
    {"VN_ConvertLike('a.b').test('a.b') && !VN_ConvertLike('a.b').test('axb') && VN_ConvertLike('50\\\\%', '\\\\').test('50%')", "true"},
    {"VN_Between(2, 1, 2) && !VN_Between(null, 0, 1) && VN_In('b', 'a', 'b') && !VN_In(1)", "true"},
};

TEST(ClientScript, SupportFunctions) {
  ClientScript script;
  script.addSupportFile();
  for (const auto& [call, expected] : functionCases) script.compare(call, call, expected);
  EXPECT_EQ(script.run(), "");
}

// In some code pages, letters such as the German sharp s or the Greek final sigma have no capital of their own.
TEST(ClientScript, ChangesTheCaseOfEachLetterAsTheEngineDoes) {
  for (const int codePage : {1250, 1251, 1252, 1253, 1254, 1257}) {
    const platform::ScopedCodePage active(codePage);
    ClientScript script;
    script.addSupportFile();
    for (int character = 0xA1; character <= 0xFF; character++) {
      const std::string text = std::string("a") + char(character);
      const std::string title = std::to_string(codePage) + " " + std::to_string(character);
      script.compare(title + " upper", "HTVN_convertCase(" + scriptLiteral(text) + ", '!')", scriptLiteral(mbcs::upper(text)));
      script.compare(title + " lower", "HTVN_convertCase(" + scriptLiteral(text) + ", '^')", scriptLiteral(mbcs::lower(text)));
    }
    EXPECT_EQ(script.run(), "");
  }
}

// The expected values are calculated in whole cents.
TEST(ClientScript, CalculatesToTheCent) {
  ClientScript script;
  script.addSupportFile();

  platform::RandomSource random(/*seed=*/1);
  constexpr int amountCount = 2000;
  for (int i = 0; i < amountCount; i++) {
    const int price = random.between(1, 200'000);
    const int quantity = random.between(1, 999);
    const int taxRate = random.between(1, 25);
    const int paid = random.between(1, 200'000);
    const auto inCents = [](long cents) {
      return std::to_string(cents / 100) + (cents % 100 < 10 ? ".0" : ".") + std::to_string(cents % 100);
    };

    const std::string amount =
        "VN_Multiply(VN_Multiply(" + inCents(price) + ", " + std::to_string(quantity) + "), " + inCents(100 + taxRate) + ")";
    const std::string roundedAmount = inCents((long(price) * quantity * (100 + taxRate) + 50) / 100);
    script.compare(amount, "VN_Round(" + amount + ", 2)", roundedAmount);
    script.compare(amount + " with a format", "VN_FormatNumber('0.00', " + amount + ")", scriptLiteral(roundedAmount));

    const std::string rest = "VN_Subtract(VN_Subtract(" + inCents(price + paid) + ", " + inCents(price) + "), " + inCents(paid) + ")";
    script.compare(rest, rest, "0");
  }
  EXPECT_EQ(script.run(), "");
}

TEST(ClientScript, FormatsValuesAsTheEngineDoes) {
  ClientScript script;
  script.addSupportFile();

  const auto compare = [&](std::string_view function, DisplayFormat::Kind kind, std::string_view mask, const std::string& value,
                           auto apply) {
    const auto format = DisplayFormat::compile(kind, mask);
    ASSERT_TRUE(format) << mask;
    const std::string call = std::string(function) + "(" + scriptLiteral(mask) + ", " + value + ")";
    const std::string expected = scriptLiteral(apply(*format).text);
    script.compare(call, call, expected);

    // A page has the format in its compiled form.
    const std::string compiled =
        std::string(function) + ".compiled = {" + scriptLiteral(" " + std::string(mask)) + ": " + compiledFormatScript(*format) + "}";
    script.compare(call + " by the engine's pieces", "(" + compiled + ", " + call + ")", expected);
    script.addStatements(std::string(function) + ".compiled = {};\r\n");
  };

  const char* const numberMasks[] = {"#,##0.00",
                                     "0.00;(0.00)",
                                     "#,##0;(#,##0);zero;none",
                                     "0%",
                                     "0.00E+00",
                                     "0.0####e-0",
                                     "###-##-####",
                                     "### ###",
                                     "# ##0.00",
                                     "# ##0;(### ##0)",
                                     "0 'km' 000.0",
                                     "000",
                                     "0.##",
                                     "#.##",
                                     ".00",
                                     "[General]",
                                     "[RED]",
                                     "[CURRENCY]",
                                     "[CURRENCY];;nothing",
                                     "$#,##0.00;[RED]($#,##0.00)",
                                     "'no. '0\\0",
                                     "0.0 'of' 0"};
  const char* const numbers[] = {"0",      "7",       "-7",        "0.5",  "0.256",   "-0.001", "2.675",      "999.995",
                                 "1234.5", "-1234.5", "123456789", "1e15", "1.25e-7", "1e-20",  "1234567.891"};
  for (const std::string_view mask : numberMasks) {
    for (const char* const number : numbers) {
      compare("VN_FormatNumber", DisplayFormat::Kind::number, mask, number,
              [&](const DisplayFormat& format) { return format.formatNumber(*vm::parseNumber(vm::ProgramText(number))); });
    }
    compare("VN_FormatNumber", DisplayFormat::Kind::number, mask, "null", [](const DisplayFormat& format) { return format.formatNull(); });
  }

  // Most of these are odd, and some are not valid. The value then appears without a format.
  const char* const maskPieces[] = {"0",   "0",   "#", "#",         ",",          ".", "-",   "%",
                                    "e+0", "E-#", "x", "[general]", "[currency]", ";", "'a'", "\\;"};
  constexpr int randomMaskCount = 1000;
  platform::RandomSource random(/*seed=*/1);
  for (int i = 0; i < randomMaskCount; i++) {
    std::string mask;
    for (int pieces = random.between(1, 8); pieces > 0; pieces--) mask += random.pick(maskPieces);
    const std::string number = random.pick(numbers);
    const auto format = DisplayFormat::compile(DisplayFormat::Kind::number, mask);
    const std::string call = "VN_FormatNumber(" + scriptLiteral(mask) + ", " + number + ")";
    script.compare(call, call,
                   format ? scriptLiteral(format->formatNumber(*vm::parseNumber(vm::ProgramText(number))).text) : "String(" + number + ")");
  }

  const char* const dateMasks[] = {"dd/mm/yyyy",
                                   "m/d/yy;none",
                                   "d-mmm-yy",
                                   "dddd, mmmm d, yyyy",
                                   "ddd hh:mm:ss.fff",
                                   "m:ss",
                                   "h:mm:m",
                                   "yyyymmddhhmmss",
                                   "[GENERAL]",
                                   "[SHORTDATE] [TIME]",
                                   "[LONGDATE]",
                                   "s.ffffff",
                                   "[BLUE]'day' d",
                                   "\\d d",
                                   "mm/dd;[RED]open",
                                   "ddd d mmm h:mm am/pm",
                                   "hh A/P"};
  struct DateCase {
    const char* script;
    std::optional<VnDateTime> value;
  };
  const VnDateTime date = *vm::parseDateTime(vm::ProgramText("2001-03-05"), vm::DateKind::date);
  const VnDateTime time = *vm::parseDateTime(vm::ProgramText("13:05:09.123456"), vm::DateKind::time);
  const VnDateTime both = *vm::parseDateTime(vm::ProgramText("1999-12-31 23:00:00"), vm::DateKind::dateTime);
  const VnDateTime afterMidnight = *vm::parseDateTime(vm::ProgramText("2001-09-04 00:05"), vm::DateKind::dateTime);
  const DateCase dates[] = {{"new VN_DateClass(101, 2, 5)", date},
                            {"new VN_TimeClass(13, 5, 9, 123456)", time},
                            {"new VN_DatetimeClass(99, 11, 31, 23, 0, 0, 0)", both},
                            {"new VN_DatetimeClass(101, 8, 4, 0, 5, 0, 0)", afterMidnight},
                            {"null", std::nullopt}};
  for (const std::string_view mask : dateMasks) {
    for (const auto& [value, dateTime] : dates) {
      compare("VN_FormatDate", DisplayFormat::Kind::dateTime, mask, value,
              [&](const DisplayFormat& format) { return dateTime ? format.formatDateTime(*dateTime) : format.formatNull(); });
    }
  }

  for (const std::string_view mask : {"(###) ###-####", "(@@@) @@;none", "[GENERAL]!", "@ [GENERAL]", "'#'@\\@", "[RED]"}) {
    for (const char* const text : {"1234567", "", "ab"}) {
      compare("VN_FormatString", DisplayFormat::Kind::text, mask, scriptLiteral(text),
              [&](const DisplayFormat& format) { return format.formatText(text); });
    }
    compare("VN_FormatString", DisplayFormat::Kind::text, mask, "null", [](const DisplayFormat& format) { return format.formatNull(); });
  }

  const FunctionCase otherCases[] = {// An invalid format gives the default text of the value.
                                     {"VN_FormatNumber('0.0.0', 1.5) + VN_FormatNumber('[', 2) + VN_FormatNumber('0%%', null)", "'1.52'"},
                                     {"VN_FormatDate('yyy', new VN_DateClass(101, 2, 5))", "'3/5/01'"},
                                     {"VN_FormatDate('', new VN_TimeClass(13, 5, 9, 0))", "'13:05:09'"},
                                     {"VN_FormatDate(\"'\", new VN_DatetimeClass(101, 2, 5, 13, 5, 9, 0))", "'3/5/01 13:05:09'"},
                                     {"VN_FormatDate('dd/mm/yyyy', '3/5/01') + VN_FormatDate('dd', 'no date')", "'05/03/2001'"},
                                     {"VN_FormatString('[', 'abc') + VN_FormatString('', null)", "'abc'"}};
  for (const auto& [call, expected] : otherCases) script.compare(call, call, expected);
  EXPECT_EQ(script.run(), "");
}

// Corrects the text at one place or several, or replaces all of it.
std::string typeOver(std::string text, platform::RandomSource& random) {
  const std::string keys = "0137ABTat-  (./";
  if (random.oneIn(2)) text.clear();
  for (int count = text.empty() ? random.between(1, 10) : random.between(1, 3); count > 0; count--) {
    const std::size_t place = text.empty() ? 0 : random.below(text.size() + 1);
    text.replace(place, random.below(3), random.oneIn(3) ? "" : std::string(1, random.pick(keys)));
  }
  return text;
}

// The same text over the same value means the same in a field of a page and in a cell.
TEST(ClientFunctions, ReadFormattedTextsAsCellsDo) {
  const std::vector<std::string> formats = {"@@-@@@@",  "@@@ @@@",      "(@@@)@@@",      "(@@@@) @@@@@@", "@@@@-@@", "@@ @@ @@",
                                            "+43 @@@@", "@@-[General]", "[General]/@",   "AT-@@@",        "- @",     "(@)",
                                            "@.",       "@ *",          "A-@@ @@",       "10@@-@@@",      "0",       "A-1",
                                            " @",       " - @",         "[General];none"};
  const std::vector<std::string> values = {"",    "A",      "AB12", "3696",     "0316123456", "A-1234",
                                           "1 2", "12/345", "AT-1", "New York", "  Graz",     " 12"};
  platform::forEachSeed(/*defaultRuns=*/1, [&](platform::RandomSource& random) {
    ClientScript script;
    script.addSupportFile();
    for (int count = 0; count < 2000; count++) {
      const std::string& mask = random.pick(formats);
      const DisplayFormat format = *DisplayFormat::compile(DisplayFormat::Kind::text, mask);
      const std::string& value = random.pick(values);
      const std::string shown = format.textForEditing(value);
      const std::string typed = typeOver(shown, random);
      const auto parsed = format.parse(typed, shown, value);
      const std::string text = scriptLiteral(typed);
      const std::string read = "VN_FormatString.read(" + scriptLiteral(mask) + ", " + text + ", " + scriptLiteral(value) + ")";
      if (!parsed) {
        script.compare(mask + ": '" + typed + "' over " + value, "typeof " + read, scriptLiteral("undefined"));
        continue;
      }
      const std::string inCell = std::get<std::string>(*parsed);
      script.compare(mask + ": '" + typed + "' over " + value,
                     "[" + read + ", " + text + "].filter(function (each) { return each != null; })[0]", scriptLiteral(inCell));
    }
    EXPECT_EQ(script.run(), "");
  });
}

TEST(ClientFunctions, ReadTypedNumbersAsTheirTableSays) {
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    ClientScript script;
    script.addSupportFile();
    bool hasCases = false;
    for (const vm::TypedNumber& typed : vm::typedNumbers) {
      if (typed.country != country.country) continue;
      hasCases = true;
      const std::string text = scriptLiteral(typed.text);
      const std::string number = typed.number ? typed.number : "null";
      script.compare(std::string(country.country) + ": " + typed.text,
                     "HTVN_numberTextOf(" + text + ") && Number(HTVN_numberTextOf(" + text + "))", number);
      for (const std::string format : {"'#,##0.00'", "'0.0'"}) {
        const std::string read = "VN_FormatNumber.read(" + format + ", " + text + ", null)";
        script.compare(std::string(country.country) + " " + format + ": " + typed.text, read + " && Number(" + read + ")", number);
      }
    }
    EXPECT_EQ(hasCases ? script.run() : "", "");
  }
}

}  // namespace

}  // namespace vn::html
