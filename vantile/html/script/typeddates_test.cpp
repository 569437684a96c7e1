// Edits the text of a date at random, as a person does in a cell and in the input of a web page. Both must store what the text then says,
// or refuse it. What it says is decided here, without the readers of the engine and of the page.
#include <gtest/gtest.h>

#include <cstdio>
#include <regex>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/testing/userlocale.h"
#include "platform/testing/seededruns.h"
#include "vantile/html/script/testing/clientscript.h"

namespace vn::html {

namespace {

const std::string refused = "refused";

// A column's format, and the order and separator in which it shows the parts of a date. Where the month is a word, the order is empty, and
// that of the settings counts.
struct DateColumn {
  const char* format;
  const char* order;
  char separator;
};

const DateColumn dateColumns[] = {
    {"m/d/yy hh:mm:ss", "mdy", '/'}, {"d.m.yy hh:mm:ss", "dmy", '.'}, {"dd.mm.yyyy hh:mm", "dmy", '.'}, {"yyyy-mm-dd hh:mm:ss", "ymd", '-'},
    {"mm/dd/yyyy", "mdy", '/'},      {"dd-mm-yyyy", "dmy", '-'},      {"d mmmm yyyy", "", ' '},         {"mmm d, yyyy hh:mm", "", ' '},
};

std::string valueText(int year, int month, int day, int hour, int minute, int second) {
  const auto value = vm::makeDateTime(year, month, day, hour, minute, second);
  if (!value) return refused;
  char text[64];
  std::snprintf(text, sizeof text, "%04d/%d/%d %d:%d:%d.0", year, month, day, hour, minute, second);
  return text;
}

// Returns the value of a text with two or three numbers, one separator between two of them, and perhaps a time behind a complete date.
std::string readAsPerson(const std::string& text, const DateColumn& column, std::string_view orderOfSettings, const VnDateTime& old) {
  // Two numbers with a separator between them, then a third one and perhaps a time, or just another separator.
  static const std::regex pattern(
      R"( *(\d{1,4})( *[-/. ] *)(\d{1,2})(?:( *[-/. ] *)(\d{1,4})(?: +(\d\d?) *: *(\d\d?) *(?:: *(?:(\d\d?)(?:[.]\d{1,6}|:\d{6})?)?)?)?| *[-/.])? *)");
  std::smatch parts;
  if (!std::regex_match(text, parts, pattern)) return refused;

  const auto number = [&](std::size_t index) { return parts[index].matched ? std::stoi(parts[index]) : 0; };
  const auto shows = [&](const char* part) { return std::string_view(column.format).find(part) != std::string_view::npos; };
  if (text.ends_with(':') && !shows("ss")) return refused;
  const bool keepsTime = !parts[6].matched && !shows("hh");
  const bool keepsSeconds = keepsTime || (parts[6].matched && !parts[8].matched && shows("hh") && !shows("ss"));

  // "3/4 1830" lacks the colon of a time, and a cell with two digits of the year would not show that clearly.
  if (parts[5].matched && !parts[6].matched && shows("hh") && !shows("yyyy") && parts[2] != parts[4]) return refused;
  const int hour = keepsTime ? old.hour : number(6);
  const int minute = keepsTime ? old.minute : number(7);
  const int second = keepsSeconds ? old.second : number(8);

  const auto valueInOrder = [&](std::string_view order) {
    const std::string written[] = {parts[1], parts[3], parts[5]};
    const std::string& year = written[order.find('y')];
    const std::string& month = written[order.find('m')];
    const std::string& day = written[order.find('d')];
    if (year.size() % 2 == 1 || month.size() > 2 || day.size() > 2) return refused;
    const int yearNumber = year.empty() ? old.year + VN_BASE_YEAR : std::stoi(year);

    // The cell would not show that 2612 is another century than 2012, or that 1826 comes from 18 in front of the old year.
    const bool isNewDate = std::atoi(month.c_str()) != old.month + 1 && std::atoi(day.c_str()) != old.day;
    const bool isOldYear = yearNumber % 100 == (old.year + VN_BASE_YEAR) % 100 && !isNewDate;
    const bool isUsualYear = yearNumber >= (isOldYear ? 1900 : 1500) && yearNumber < 2100;
    if (!shows("yyyy") && year.size() == 4 && !isUsualYear) return refused;
    const int century = year.empty() || year.size() == 4 ? 0 : yearNumber < 50 ? 2000 : 1900;
    return valueText(century + yearNumber, std::atoi(month.c_str()), std::atoi(day.c_str()), hour, minute, second);
  };
  if (parts[1].length() == 4) return valueInOrder("ymd");

  // Where the year comes first, people also write dates in the order of their settings. These have other separators, or end with the year.
  const auto hasSeparatorOfColumn = [&](std::size_t index) { return parts[index].str().find(column.separator) != std::string::npos; };
  const bool hasSeparator = hasSeparatorOfColumn(2) || hasSeparatorOfColumn(4);
  const std::string_view order = *column.order ? column.order : orderOfSettings;
  const bool hasYearInFront = order[0] == 'y';
  const bool isInOrderOfSettings = !hasSeparator && orderOfSettings[0] != 'y';
  if (hasYearInFront && (isInOrderOfSettings || parts[5].length() == 4)) return valueInOrder(orderOfSettings);

  // In a column for 2025-06-05, 05-06-25 is not clear, nor is 05.06.25 if the settings also begin with the year.
  return hasYearInFront && parts[5].matched ? refused : valueInOrder(order);
}

// Replaces a part of the text by something that people type, or removes it.
std::string editAtRandom(std::string text, platform::RandomSource& random) {
  const char* const typed[] = {"", "", "", "", "1", "2", "7", "12", "24", "2012", "/", ".", "-", " ", ":", "5/6", "10:30"};
  const std::size_t begin = random.below(text.size());
  const std::size_t size = random.below(text.size() - begin + 1);
  return text.replace(begin, size, random.pick(typed));
}

// Three numbers that are a date in one order or another, or in none.
std::string typeAtRandom(platform::RandomSource& random) {
  const char separators[] = {'/', '.', '-'};
  const int years[] = {2, 26, 99, 1999, 2026};
  const char separator = random.pick(separators);
  std::string text = std::to_string(random.between(1, 31)) + separator + std::to_string(random.between(1, 13));
  const std::string year = std::to_string(random.pick(years));
  return random.oneIn(3) ? year + separator + text : text + separator + year;
}

std::string storedValue(const vm::DisplayFormat& format, const std::string& text, const VnDateTime& old) {
  const auto value = format.parse(text, format.formatDateTime(old).text, old);
  const auto* const date = value ? std::get_if<VnDateTime>(&*value) : nullptr;
  return date ? valueText(date->year + VN_BASE_YEAR, date->month + 1, date->day, date->hour, date->minute, date->second) : refused;
}

constexpr const char* pageReader = R"(
function storedValue(format, text, old)
{
    var valueText = VN_FormatDate.read(format, text, old, VN_DatetimeParse);
    if (valueText == null) valueText = VN_FormatDate.readOtherNotation(format, text, old, VN_DatetimeParse);
    return valueText == null ? "refused" : String(VN_DatetimeParse(valueText) || "refused").replace(/[.]\d+$/, ".0");
}
)";

}  // namespace

TEST(TypedDates, AreStoredAsThePersonReadsThemOrRefused) {
  const VnDateTime old = *vm::makeDateTime(2026, 3, 4, 8, 15, 30);
  const std::string_view orders[] = {"mdy", "dmy", "ymd"};
  platform::forEachSeed(/*defaultRuns=*/1, [&](platform::RandomSource& random) {
    for (const vm::CountrySettings& country : {vm::countrySettings[0], vm::countrySettings[1], vm::countrySettings[3]}) {
      const vm::ScopedCountry settings(country);
      ClientScript script;
      script.addSupportFile();
      script.addStatements(pageReader);
      for (int i = 0; i < 500; i++) {
        const DateColumn& column = random.pick(dateColumns);
        const vm::DisplayFormat format = *vm::DisplayFormat::compile(vm::DisplayFormat::Kind::dateTime, column.format);
        const std::string text =
            random.oneIn(3) || !*column.order ? typeAtRandom(random) : editAtRandom(format.formatDateTime(old).text, random);
        const std::string expected = readAsPerson(text, column, orders[int(vm::localeSettings().dateOrder)], old);

        const std::string title = std::string(country.country) + ", " + column.format + ": '" + text + "'";
        EXPECT_EQ(storedValue(format, text, old), expected) << title;
        script.compare(
            title,
            "storedValue(" + scriptLiteral(column.format) + ", " + scriptLiteral(text) + ", new VN_DatetimeClass(126, 2, 4, 8, 15, 30, 0))",
            scriptLiteral(expected));
      }
      EXPECT_EQ(script.run(), "");
    }
  });
}

// The name of a month may stand for a weekday in the user's language, and a word behind the time may begin like "am" or "pm".
TEST(TypedDates, AreRefusedIfAWordIsNotClear) {
  const VnDateTime old = *vm::makeDateTime(2026, 3, 4, 13, 5);
  const struct {
    const char* format;
    const char* text;
    std::string expected;
  } cases[] = {
      {"m/d/yyyy h:mm am/pm", "3/4/2026 8:15 am", valueText(2026, 3, 4, 8, 15, 0)},
      {"m/d/yyyy h:mm am/pm", "3/4/2026 8:15 P", valueText(2026, 3, 4, 20, 15, 0)},
      {"m/d/yyyy h:mm am/pm", "3/4/2026 1:05 pmam", refused},
      {"m/d/yyyy h:mm am/pm", "3/4/2026 8:15 abends", refused},
      {"m/d/yyyy h:mm a/p", "3/4/2026 1:05 pa", refused},
      {"d mmm yyyy", "Mar 3, 11", valueText(2011, 3, 3, 13, 5, 0)},
      {"d mmm yyyy", "Mar 3/2011", valueText(2011, 3, 3, 13, 5, 0)},
      {"d mmm yyyy", "mar 3/11", refused},
      {"dd/mm/yyyy", "mar. 3.11", refused},
      {"dd/mm/yyyy", "3/11 mar", refused},
  };
  const vm::ScopedUserLocale settings("");
  ClientScript script;
  script.addSupportFile();
  script.addStatements(pageReader);
  for (const auto& [format, text, expected] : cases) {
    EXPECT_EQ(storedValue(*vm::DisplayFormat::compile(vm::DisplayFormat::Kind::dateTime, format), text, old), expected) << text;
    script.compare(text,
                   "storedValue(" + scriptLiteral(format) + ", " + scriptLiteral(text) + ", new VN_DatetimeClass(126, 2, 4, 13, 5, 0, 0))",
                   scriptLiteral(expected));
  }
  EXPECT_EQ(script.run(), "");
}

}  // namespace vn::html
