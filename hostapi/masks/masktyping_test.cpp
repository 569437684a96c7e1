// The text that stands in a masked cell is the value that would be stored. The judges in this file read the text as a person does who
// knows only the mask and the language settings; they use none of the readers and formats of the library.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/masks/maskedit.h"
#include "hostapi/testing/userlocale.h"
#include "platform/controls/controls.h"
#include "platform/testing/seededruns.h"
#include "platform/window/clipboard.h"
#include "platform/window/testing/messagelog.h"

namespace vm {

using namespace platform;

namespace {

constexpr const char* refused = "refused";
constexpr Param endOfText = -1;

bool isDigitCharacter(char c) { return c >= '0' && c <= '9'; }

// ---- The judges: each returns the value that a text means in a plain notation, "" for null, or "refused" ----

std::string withoutOuterZeros(std::string integer, std::string fraction, bool isNegative) {
  integer.erase(0, std::min(integer.find_first_not_of('0'), integer.size()));
  while (!fraction.empty() && fraction.back() == '0') fraction.pop_back();
  if (integer.empty() && fraction.empty()) return "0";
  return (isNegative ? "-" : "") + (integer.empty() ? "0" : integer) + (fraction.empty() ? "" : "." + fraction);
}

// `literals` are the words of the mask around the number.
std::string judgeNumber(std::string text, const std::vector<std::string>& literals, const LocaleSettings& locale) {
  if (text.empty()) return "";

  // The sign stands before the digits, but a literal can come first.
  bool isNegative = false;
  const auto takeSign = [&] {
    if (!text.starts_with('-')) return;
    isNegative = true;
    text.erase(0, 1);
  };
  takeSign();
  for (const std::string& literal : literals) {
    if (const std::size_t at = text.find(literal); at != text.npos) text.erase(at, literal.size());
  }
  std::erase(text, locale.thousandsSeparator);
  takeSign();
  const std::size_t point = std::min(text.find(locale.decimalSeparator), text.size());
  const std::string integer = text.substr(0, point);
  const std::string fraction = point < text.size() ? text.substr(point + 1) : "";
  const bool isNumber = std::ranges::all_of(integer + fraction, isDigitCharacter) && !(integer + fraction).empty();
  return isNumber ? withoutOuterZeros(integer, fraction, isNegative) : refused;
}

// The mask has no escaped characters here.
std::string judgeText(const std::string& text, std::string_view mask) {
  std::string value;
  for (std::size_t i = 0; i < text.size(); i++) {
    if (i >= mask.size() || std::string_view("#!^ax").find(mask[i]) != std::string_view::npos) value += text[i];
  }
  while (value.ends_with(' ')) value.pop_back();
  return value;
}

int daysInMonth(int year, int month) {
  constexpr std::array days = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  const bool isLeapYear = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
  return month == 2 && isLeapYear ? 29 : days.at(std::size_t(month) - 1);
}

// Reads the parts, each as wide as its letters in the mask. The masks of these tests have lower-case letters and show a whole date, a whole
// time or both.
std::string judgeMoment(const std::string& text, std::string_view mask) {
  // A date of zeros is none.
  const auto hasOnly = [&](char character) {
    for (std::size_t i = 0; i < text.size(); i++) {
      const bool isPlace = i >= mask.size() || std::isalpha(static_cast<unsigned char>(mask[i]));
      if (isPlace && text[i] != character) return false;
    }
    return true;
  };
  const bool hasDate = mask.find('d') != mask.npos;
  const bool hasTime = mask.find('h') != mask.npos;
  if (hasOnly(' ') || (hasDate && hasOnly('0'))) return "";

  int year = 0, month = 0, day = 0, hour = 0, minute = 0;
  bool isComplete = true;
  for (std::size_t begin = 0; begin < mask.size();) {
    const std::size_t end = std::min(mask.find_first_not_of(mask[begin], begin), mask.size());
    std::string part = text.substr(begin, end == mask.size() ? text.npos : end - begin);  // a year may be longer than its letters
    const bool isMinute = mask[begin] == 'm' && begin > 0 && mask[begin - 1] == ':';
    int* const number = mask[begin] == 'y'   ? &year
                        : mask[begin] == 'd' ? &day
                        : mask[begin] == 'h' ? &hour
                        : mask[begin] == 'm' ? (isMinute ? &minute : &month)
                                             : nullptr;
    begin = end;
    if (!number) continue;

    while (part.starts_with(' ')) part.erase(0, 1);
    while (part.ends_with(' ')) part.pop_back();
    constexpr std::string_view monthNames = "JanFebMarAprMayJunJulAugSepOctNovDec";
    if (number == &month && monthNames.find(part) != part.npos && !part.empty()) part = std::to_string(monthNames.find(part) / 3 + 1);
    isComplete &= !part.empty() && std::ranges::all_of(part, isDigitCharacter) && part.size() != 3;
    isComplete &= number != &year || !mask.starts_with("yyyy") || part.size() == 4;
    *number = std::atoi(part.c_str());
    if (number == &year && part.size() < 3) year += year < 50 ? 2000 : 1900;
  }
  if (!isComplete || hour > 23 || minute > 59) return refused;
  if (hasDate && (year < 1 || month < 1 || month > 12 || day < 1 || day > daysInMonth(year, month))) return refused;

  char value[80];
  std::snprintf(value, sizeof value, "%04d-%02d-%02d %02d:%02d:00:000000", year, month, day, hour, minute);
  const std::string whole = value;
  return !hasTime ? whole.substr(0, 10) : hasDate ? whole : whole.substr(11);
}

// ---- Typing ----

struct Mask {
  std::string mask;
  MaskKind kind;
  std::vector<std::string> values;
  std::vector<std::string> literals{};
};

const Mask masks[] = {
    {"#,##0", MaskKind::number, {"0", "7", "10005", "-66", "1005"}},
    {"#,##0.##", MaskKind::number, {"0", "0.05", "12.05", "1234567.5", "-1005.5"}},
    {"##0.0##", MaskKind::number, {"1.005", "-0.5", "10203.4", "100"}},
    {"#,###,##0.00", MaskKind::decimal, {"1005", "10.5", "-1234567.89"}},
    {"#,##0.00 Fr\\.", MaskKind::number, {"5", "-12.34"}, {" Fr."}},
    {"\\$#,##0%", MaskKind::number, {"5", "123456789012345678", "-1234"}, {"$", "%"}},
    {"0000", MaskKind::number, {"5", "70050", "1050"}},
    {"No\\. \\1/##0", MaskKind::number, {"5", "1020", "105"}, {"No. 1/"}},
    {"###-####", MaskKind::number, {"5551234", "55512345678", "12"}, {"-"}},
    {"###-##-####", MaskKind::text, {"123456789", "12"}},
    {"xx-xxx", MaskKind::text, {"AT123", "A-b-c"}},
    {"!!-!!!", MaskKind::text, {"AT123"}},
    {"(aaaa) ^^^/xx", MaskKind::text, {"0316abc12"}},
    {"dd.mm.yyyy", MaskKind::date, {"2025-03-05", "1999-12-31"}},
    {"mm/dd/yy", MaskKind::date, {"2005-03-01", "1999-12-31"}},
    {"dd-mmm-yyyy", MaskKind::date, {"2005-03-01", "1999-12-31"}},
    {"hh:mm", MaskKind::time, {"09:05", "17:30"}},
    {"yyyy-mm-dd hh:mm", MaskKind::dateTime, {"2025-03-05 08:15", "1999-12-31 23:59"}},
};

// A masked cell in a window of its own.
class MaskedCell {
 public:
  explicit MaskedCell(const Mask& mask) : mask_(mask) {
    registerMaskEdit();
    const MaskEditSettings settings{.mask = mask.mask, .kind = mask.kind};
    edit_ = MaskEdit(createWindow({.className = maskEditClass,
                                   .style = WS_CHILD | WS_VISIBLE | ES_MULTILINE | ES_AUTOHSCROLL,
                                   .width = 200,
                                   .height = 20,
                                   .parent = parent_,
                                   .parameter = param(&settings)}));
    edit_.setFocus();
    person.wait(0);
  }

  void setValue(std::string_view value) {
    if (value.empty()) {
      edit_.setValue({});
    } else if (mask_.kind == MaskKind::text) {
      edit_.setValue(std::string(value));
    } else if (isNumberMask(mask_.kind)) {
      edit_.setValue(*Decimal::parse(value));
    } else {
      edit_.setValue(*parseDateTime(ProgramText(value), dateKindOf(mask_.kind)));
    }
  }

  // The text that the person sees.
  std::string text() const {
    std::string text(200, '\0');
    text.resize(std::size_t(getClassInfo("edit")->proc(edit_, WM_GETTEXT, 200, param(text.data()))));
    return text;
  }

  // The value that would be stored, in the same notation as the judges'.
  std::string value() const {
    const std::string text = edit_.getWindowText();
    if (edit_.showsRefusedText()) return refused;
    if (mask_.kind == MaskKind::text) return text;
    if (isNumberMask(mask_.kind)) return judgeNumber(text, {}, localeSettings());
    return text.empty() || parseDateTime(UserText(text), dateKindOf(mask_.kind)) ? text : refused;
  }

  std::string judge() const {
    if (edit_.showsRefusedText()) return refused;
    if (mask_.kind == MaskKind::text) return judgeText(text(), mask_.mask);
    return isNumberMask(mask_.kind) ? judgeNumber(text(), mask_.literals, localeSettings()) : judgeMoment(text(), mask_.mask);
  }

  void select(int begin, Param end) { edit_.sendMessage(EM_SETSEL, begin, end); }

  void paste(const std::string& text) {
    setClipboardData({{CF_TEXT, text}});
    person.press('V', MK_CONTROL);
  }

  Person person;

 private:
  const Mask& mask_;
  MessageLog log_;
  Window parent_ = log_.addWindow("parent", WS_VISIBLE, {0, 0, 300, 100});
  MaskEdit edit_{Window()};
};

}  // namespace

TEST(MaskTyping, StoresWhatStandsInTheCellAfterEachKey) {
  forEachSeed(200, [](RandomSource& random) {
    const ScopedCountry settings(random.pick(countrySettings));
    const Mask& mask = random.pick(masks);
    MaskedCell cell(mask);
    cell.setValue(random.oneIn(3) ? "" : random.pick(mask.values));
    std::string steps = mask.mask + ": '" + cell.text() + "'";
    for (int step = 0; step < 40; step++) {
      const std::string before = cell.text();
      switch (random.below(12)) {
        case 0:
          cell.person.press(VK_BACK);
          steps += " Backspace";
          break;
        case 1:
          cell.person.press(VK_DELETE);
          steps += " Delete";
          break;
        case 2: {
          constexpr int keys[] = {VK_LEFT, VK_RIGHT, VK_HOME, VK_END};
          const int key = random.pick(keys);
          const int shift = random.oneIn(3) ? MK_SHIFT : 0;
          cell.person.press(key, shift);
          steps += " key" + std::to_string(key) + (shift ? "+Shift" : "");
          break;
        }
        case 3: {
          const int begin = random.between(0, int(before.size()));
          const int end = random.between(begin, int(before.size()));
          cell.select(begin, end);
          steps += " select" + std::to_string(begin) + "-" + std::to_string(end);
          break;
        }
        default: {
          constexpr std::string_view characters = "00112345678995-.,:/ ATb";
          const char character = random.pick(characters);
          cell.person.type({&character, 1});
          steps += std::string(" ") + character;
        }
      }
      ASSERT_EQ(cell.value(), cell.judge()) << steps << " gives '" << cell.text() << "', before '" << before << "'";
    }
  });
}

TEST(MaskTyping, TakesWhatItShowsTypedAndPasted) {
  for (const CountrySettings& country : countrySettings) {
    const ScopedCountry settings(country);
    for (const Mask& mask : masks) {
      for (const std::string& value : mask.values) {
        MaskedCell cell(mask);
        cell.setValue(value);
        const std::string shown = cell.text();
        const std::string stored = cell.value();
        EXPECT_EQ(stored, cell.judge()) << mask.mask;
        for (const std::string& old : {std::string(), mask.values.front(), mask.values.back()}) {
          SCOPED_TRACE(std::string(country.country) + ", " + mask.mask + ": '" + shown + "' over " + old);
          cell.setValue(old);
          cell.select(0, endOfText);
          cell.person.type(shown);
          EXPECT_EQ(cell.text(), shown);
          EXPECT_EQ(cell.value(), stored) << "typed";

          cell.setValue(old);
          cell.select(0, endOfText);
          cell.paste(shown);
          EXPECT_EQ(cell.text(), shown);
          EXPECT_EQ(cell.value(), stored) << "pasted";
        }
      }
    }
  }
}

// The places of a mask do not limit the digits before the point.
TEST(MaskTyping, TakesNumbersWithMoreDigitsThanPlaces) {
  forEachSeed(30, [](RandomSource& random) {
    const CountrySettings& country = random.pick(countrySettings);
    const ScopedCountry settings(country);
    for (const Mask& mask : masks) {
      if (!isNumberMask(mask.kind)) continue;

      std::string digits = std::to_string(random.between(1, 9));
      while (digits.size() < 20 && !random.oneIn(10)) digits += char('0' + random.below(10));
      const bool isNegative = random.oneIn(3);
      const std::string fraction = mask.mask.find("0.") == std::string::npos ? "" : std::to_string(random.between(1, 9));
      std::string typed = (isNegative ? "-" : "") + digits;
      if (!fraction.empty()) typed += localeSettings().decimalSeparator + fraction;

      MaskedCell cell(mask);
      std::vector<std::string> oldValues = mask.values;
      oldValues.emplace_back();
      for (const std::string& old : oldValues) {
        SCOPED_TRACE(std::string(country.country) + ", " + mask.mask + ": " + typed + " over '" + old + "'");
        cell.setValue(old);
        cell.select(0, endOfText);
        cell.person.type(typed);
        EXPECT_EQ(cell.judge(), withoutOuterZeros(digits, fraction, isNegative)) << cell.text();
        EXPECT_EQ(cell.value(), cell.judge());
      }
    }
  });
}

// A digit can be replaced as in any other text: with Backspace, with Delete or by typing over it.
TEST(MaskTyping, ReplacesEachDigit) {
  for (const Mask& mask : masks) {
    MaskedCell cell(mask);
    for (const std::string& value : mask.values) {
      cell.setValue(value);
      const std::string shown = cell.text();
      for (int position = 0; position < int(shown.size()); position++) {
        const bool isInPrefix = !mask.literals.empty() && position < int(mask.literals[0].size()) && shown.starts_with(mask.literals[0]);
        if (!isDigitCharacter(shown[std::size_t(position)]) || isInPrefix) continue;
        std::string expected = shown;
        expected[std::size_t(position)] = '7';
        for (const int key : {VK_BACK, VK_DELETE, 0}) {
          cell.setValue(value);
          const int caret = key == VK_BACK ? position + 1 : position;
          cell.select(caret, key == 0 ? position + 1 : caret);
          if (key != 0) cell.person.press(key);
          cell.person.type("7");
          EXPECT_EQ(cell.text(), expected) << mask.mask << ", '" << shown << "', key " << key;
        }
      }
    }
  }
}

}  // namespace vm
