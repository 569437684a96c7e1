// Calls the functions of the client script in a browser.

#include <charconv>
#include <cmath>
#include <iterator>
#include <optional>
#include <string>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "platform/testing/seededruns.h"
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
    {"VN_DateParse('Mar 5, 2001') + VN_DateParse('march-5-01') + VN_DateParse('Sept. 5 2001')", "'2001/3/52001/3/52001/9/5'"},
    {"VN_IsDate('5 Apr 2011') || VN_IsDate('3/5/6')", "false"},

    // Colons alone make a date only with a whole year.
    {"VN_DateParse('4:5:2011') + ' ' + VN_IsDatetime('10:30:25') + VN_IsDatetime('10:30:25.5') + VN_IsDate('10:30:25')",
     "'2011/4/5 falsefalsefalse'"},
    {"VN_IsDate('31/2/2000') || VN_IsDate('2/30/2000') || VN_IsDate('2/29/1900') || VN_IsDate('1/2') || VN_IsDate('x') || VN_IsDate('')",
     "false"},
    {"VN_IsDate('2/29/2000') && VN_IsDate('', true)", "true"},
    {"VN_IsDate('1/2/003') || VN_IsDate('1/2/03 4') || VN_IsDate('/1/2/03')", "false"},
    {"VN_PARSEDT_dayseq = 0, VN_PARSEDT_monseq = 1, VN_DateParse('1.2.03')", "'2003/2/1'"},
    {"VN_PARSEDT_dayseq = 1, VN_PARSEDT_monseq = 0, VN_DateParse('1/2/03')", "'2003/1/2'"},

    // Fractions are microseconds. A text of them has six digits.
    {"VN_TimeParse('10:15:30.5')", "'10:15:30.500000'"},
    {"VN_TimeParse('10:15:30.005')", "'10:15:30.005000'"},
    {"VN_TimeParse('10:15')", "'10:15:0.0'"},
    {"VN_TimeParse('07.45') + ' ' + VN_TimeParse('6:20:10:5')", "'7:45:0.0 6:20:10.500000'"},
    {"VN_DateParse('0987-03-05')", "'0987/3/5'"},
    {"VN_TimeParse('12 am').hour + ' ' + VN_TimeParse('12 pm').hour + ' ' + VN_TimeParse('11:30 PM').hour", "'0 12 23'"},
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

    // If all marks of a text format stand in their places, they are no part of the value.
    {"VN_FormatString('@@@-@@@', 'abcdef') + VN_FormatString('@@@-@@@', 'ab')", "'abc-defab -   '"},
    {"VN_FormatString.withoutMarks('(@@@@) @@@@', '(0316) 12')", "'031612'"},
    {"VN_FormatString.withoutMarks('(@@@@) @@@@', '031/612')", "'031/612'"},
    {"VN_FormatString.withoutMarks('AT-@@@', 'AT-') + VN_FormatString.withoutMarks('AT-@@@', 'AT-1')", "'AT-1'"},
    {"VN_FormatString.withoutMarks('[GENERAL] kg', '5 kg') + VN_FormatString.withoutMarks('none', 'none')", "'5none'"},

    {"VN_FormatDate('h:mm am/pm', new VN_TimeClass(0, 5)) + VN_FormatDate('hh A/P', new VN_TimeClass(13, 5))", "'0:05 am01 P'"},
    {"VN_FormatDate('mm:ss', new VN_TimeClass(8, 15, 30)) + VN_FormatDate('d mmm', new VN_DateClass(101, 8, 5))", "'15:305 Sept'"},
    {"VN_FormatNumber('# ##0.00', 12345.67) + VN_FormatNumber('### ###', 123456)", "'12345.67123 456'"},

    {"VN_Mid('abcdef', 2, 3) + VN_Mid('abcdef', 5)", "'bcdef'"},
    {"VN_Replace('abcdef', 2, 3, 'X')", "'aXef'"},
    {"VN_Fill('*--', 4) + VN_Fill('ab', 0) + VN_Fill('', 3)", "'*--*'"},
    {"VN_Right('abc', 2) + VN_Right('abc', 9) + VN_Space(2) + '|' + VN_Space(0)", "'bcabc  |'"},
    {"VN_WordCap('the RED  fox')", "'The Red  Fox'"},
    {"VN_LeftTrim('  a ') + VN_RightTrim(' b  ') + VN_Trim('   ')", "'a  b'"},
    {"[VN_Fact(0), VN_Fact(171), VN_Fact(2.5), VN_Fact(null), VN_Fact(5)].join()", "',,,,120'"},
    {"[VN_Round(-2.5, 0), VN_Truncate(-2.7, 0), VN_Truncate(0.7 + 0.1, 1), VN_Sign(-3), VN_LogTen(1000)].join()", "'-3,-2,0.8,-1,3'"},
    {"[VN_Round(2.675, 2), VN_Round(1234.5, -2), VN_Truncate(1.15, 2), VN_Mod(4.20, 0.05), VN_Mod(-7, 3)].join()", "'2.68,1200,1.15,0,-1'"},
    {"VN_Add(VN_Add(19.53, -1.88), -17.65) + VN_FormatNumber('0.00', 36.5 * 1.19) + VN_FormatNumber('0.00', 8.62 * 5 * 0.95)",
     "'043.4440.95'"},
    {"[VN_NumberToString(1 / 3), VN_NumberToString(12345678901234.56), VN_FormatNumber('[GENERAL]', 19.8 * 0.07)].join()",
     "'0.333333333333333,12345678901234.56,1.386'"},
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

std::string numberText(double number) {
  char digits[40];
  return {digits, std::to_chars(digits, std::end(digits), number).ptr};
}

TEST(ClientScript, CalculatesAsTheEngineDoes) {
  ClientScript script;
  script.addSupportFile();

  platform::RandomSource random(/*seed=*/1);
  const auto randomNumber = [&random] {
    const double decimal = random.between(-2'000'000, 2'000'000) / std::pow(10, random.between(0, 6));
    return random.oneIn(3) ? decimal / random.between(1, 99) : decimal;
  };
  constexpr int pairCount = 3000;
  for (int i = 0; i < pairCount; i++) {
    const double a = randomNumber();
    const double b = randomNumber();
    if (b == 0) continue;
    const int places = random.between(-2, 5);

    const struct {
      const char* function;
      double expected;
      double second;
    } cases[] = {
        {"VN_Add", vm::addNumbers(a, b), b},
        {"VN_Divide", vm::divideNumbers(a, b), b},
        {"VN_Mod", vm::remainderOf(a, b), b},
        {"VN_Round", vm::roundToPlaces(a, places), double(places)},
        {"VN_Truncate", vm::truncateToPlaces(a, places), double(places)},
    };
    for (const auto& [function, expected, second] : cases) {
      const std::string call = std::string(function) + "(" + numberText(a) + ", " + numberText(second) + ")";
      script.compare(call, call + " === " + numberText(expected), "true");
    }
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
  };

  const char* const numberMasks[] = {"#,##0.00",
                                     "0.00;(0.00)",
                                     "#,##0;(#,##0);zero;none",
                                     "0%",
                                     "0.00E+00",
                                     "0.0####e-0",
                                     "###-##-####",
                                     "### ###",
                                     "0 'km' 000",
                                     "000",
                                     "0.##",
                                     "#.##",
                                     ".00",
                                     "[General]",
                                     "[RED]",
                                     "[CURRENCY]",
                                     "[CURRENCY];;nothing",
                                     "$#,##0.00;[RED]($#,##0.00)",
                                     "'no. '0\\0"};

  // A format rounds this product as 43.435, although the double is less than that.
  constexpr double product = 36.5 * 1.19;
  constexpr double totalWith16Digits = -40454320988651.52;
  const double numbers[] = {0,       7,         -7,   0.5,     0.256, -0.001,      2.675,   999.995,          1234.5,
                            -1234.5, 123456789, 1e15, 1.25e-7, 1e-20, 1234567.891, product, totalWith16Digits};
  for (const std::string_view mask : numberMasks) {
    for (const double number : numbers) {
      compare("VN_FormatNumber", DisplayFormat::Kind::number, mask, numberText(number),
              [&](const DisplayFormat& format) { return format.formatNumber(number, vm::readableDigits); });
    }
    compare("VN_FormatNumber", DisplayFormat::Kind::number, mask, "null", [](const DisplayFormat& format) { return format.formatNull(); });
  }

  // Most of these are odd, and some are not valid. The number then appears without a format.
  const char* const maskPieces[] = {"0",   "0",   "#", "#",         ",",          ".", "-",   "%",
                                    "e+0", "E-#", "x", "[general]", "[currency]", ";", "'a'", "\\;"};
  constexpr int randomMaskCount = 1000;
  platform::RandomSource random(/*seed=*/1);
  for (int i = 0; i < randomMaskCount; i++) {
    std::string mask;
    for (int pieces = random.between(1, 8); pieces > 0; pieces--) mask += random.pick(maskPieces);
    const double number = random.pick(numbers);
    const auto format = DisplayFormat::compile(DisplayFormat::Kind::number, mask);
    const std::string call = "VN_FormatNumber(" + scriptLiteral(mask) + ", " + numberText(number) + ")";
    script.compare(
        call, call,
        format ? scriptLiteral(format->formatNumber(number, vm::readableDigits).text) : "VN_NumberToString(" + numberText(number) + ")");
  }

  const char* const dateMasks[] = {
      "dd/mm/yyyy",    "m/d/yy;none",    "d-mmm-yy",        "dddd, mmmm d, yyyy", "ddd hh:mm:ss.fff", "m:ss",
      "h:mm:m",        "yyyymmddhhmmss", "[GENERAL]",       "[SHORTDATE] [TIME]", "[LONGDATE]",       "s.ffffff",
      "[BLUE]'day' d", "\\d d",          "mm/dd;[RED]open", "ddd d mmm",          "hh:mm mm:ss",      "mm:ss"};
  struct DateCase {
    const char* script;
    std::optional<VnDateTime> value;
  };
  const VnDateTime date = *vm::parseDateTime(vm::ProgramText("2001-03-05"), vm::DateKind::date);
  const VnDateTime time = *vm::parseDateTime(vm::ProgramText("13:05:09.123456"), vm::DateKind::time);
  const VnDateTime both = *vm::parseDateTime(vm::ProgramText("1999-12-31 23:00:00"), vm::DateKind::dateTime);
  const DateCase dates[] = {{"new VN_DateClass(101, 2, 5)", date},
                            {"new VN_TimeClass(13, 5, 9, 123456)", time},
                            {"new VN_DatetimeClass(99, 11, 31, 23, 0, 0, 0)", both},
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

}  // namespace

}  // namespace vn::html
