// The text that stands in a masked cell is the value that would be stored. The judges in this file read the text as a person does who
// knows only the mask and the language settings; they use none of the readers and formats of the library.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <optional>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/masks/maskedit.h"
#include "hostapi/testing/typednumbers.h"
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
  takeSign();
  const std::size_t point = std::min(text.find(locale.decimalSeparator), text.size());
  std::string integer = text.substr(0, point);

  // Separators stand before each third digit, counted from the right.
  for (std::size_t behind = 4; behind <= integer.size(); behind += 3) {
    const std::size_t separator = integer.size() - behind;
    if (integer[separator] == locale.thousandsSeparator && separator > 0) integer.erase(separator, 1);
  }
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
  // A complete date of zeros is none.
  const bool hasDate = mask.find('d') != mask.npos;
  const bool hasTime = mask.find('h') != mask.npos;
  std::string zeros(mask);
  std::ranges::replace_if(
      zeros, [](unsigned char c) { return std::isalpha(c); }, '0');
  if (std::ranges::none_of(text, [](unsigned char c) { return std::isalnum(c); }) || (hasDate && text == zeros)) return "";

  int year = 0, month = 0, day = 0, hour = 0, minute = 0;
  bool isComplete = true;
  std::size_t textBegin = 0;
  for (std::size_t begin = 0; begin < mask.size();) {
    const std::size_t end = std::min(mask.find_first_not_of(mask[begin], begin), mask.size());
    std::string part = end == mask.size() ? text.substr(std::min(textBegin, text.size())) : text.substr(textBegin, end - begin);

    // A year may be longer than its letters.
    while (mask[begin] == 'y' && textBegin + part.size() < text.size() && isDigitCharacter(text[textBegin + part.size()]))
      part += text[textBegin + part.size()];
    textBegin += part.size();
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
    *number = std::atoi(part.c_str());
    if (number == &year && part.size() < 3) year += year < 50 ? 2000 : 1900;
  }
  if (!isComplete || hour > 23 || minute > 59) return refused;
  if (hasDate && (year < 1 || year > 9999 || month < 1 || month > 12 || day < 1 || day > daysInMonth(year, month))) return refused;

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

  // The mark of the mask that separates thousands, if it has one.
  char thousandsSeparator = '\0';
};

const Mask masks[] = {
    {"#,##0", MaskKind::number, {"0", "7", "10005", "-66", "1005"}},
    {"#,##0.##", MaskKind::number, {"0", "0.05", "12.05", "1234567.5", "-1005.5"}},
    {"##0.0##", MaskKind::number, {"1.005", "-0.5", "10203.4", "100"}},
    {"#,###,##0.00", MaskKind::decimal, {"1005", "10.5", "-1234567.89"}},
    {"#,##0.00 Fr\\.", MaskKind::number, {"5", "-12.34"}, {" Fr."}},
    {"# ##0.00", MaskKind::decimal, {"0.4", "999.5", "1005", "-1234567.89"}, {}, ' '},
    {"\\$#,##0%", MaskKind::number, {"5", "123456789012345678", "-1234"}, {"$", "%"}},
    {"0000", MaskKind::number, {"5", "70050", "1050"}},
    {"No\\. \\1/##0", MaskKind::number, {"5", "1020", "105"}, {"No. 1/"}},
    {"###-####", MaskKind::number, {"5551234", "55512345678", "12"}, {"-"}},
    {"###-##-####", MaskKind::text, {"123456789", "12"}},
    {"xx-xxx", MaskKind::text, {"AT123", "A-b-c"}},
    {"!!-!!!", MaskKind::text, {"AT123"}},
    {"(aaaa) ^^^/xx", MaskKind::text, {"0316abc12"}},
    {"20##-####", MaskKind::text, {"250017", "201234", "12"}, {"20"}},
    {"K-!!!!", MaskKind::text, {"KIEL", "AB"}},
    {"dd.mm.yyyy", MaskKind::date, {"2025-03-05", "1999-12-31"}},
    {"mm/dd/yy", MaskKind::date, {"2005-03-01", "1999-12-31"}},
    {"dd-mmm-yyyy", MaskKind::date, {"2005-03-01", "1999-12-31"}},
    {"hh:mm", MaskKind::time, {"09:05", "17:30"}},
    {"yyyy-mm-dd hh:mm", MaskKind::dateTime, {"2025-03-05 08:15", "1999-12-31 23:59"}},
    {"dd.mm.yy hh:mm", MaskKind::dateTime, {"2025-03-05 08:15", "1999-12-31 23:59"}},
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
    if (!text.empty() && !parseDateTime(UserText(text), dateKindOf(mask_.kind))) return refused;

    // A day without its time is stored as midnight.
    constexpr std::size_t dayLength = 10;
    return mask_.kind == MaskKind::dateTime && text.size() == dayLength ? text + " 00:00:00:000000" : text;
  }

  bool showsOldValue() const { return edit_.showsSetValue(); }

  std::string judge() const {
    if (mask_.kind == MaskKind::text) return edit_.showsRefusedText() ? refused : judgeText(text(), mask_.mask);
    if (!isNumberMask(mask_.kind)) return judgeMoment(text(), mask_.mask);

    LocaleSettings settings = localeSettings();
    if (mask_.thousandsSeparator != '\0') settings.thousandsSeparator = mask_.thousandsSeparator;
    return judgeNumber(text(), mask_.literals, settings);
  }

  // Returns whether the marks of a mask for texts or dates stand in their places. In a text that is corrected like a plain one, they need
  // not.
  bool hasShapeOfMask() const {
    const std::string text = this->text();
    const auto isInPlace = [&](std::size_t i) {
      const char place = mask_.mask[i];
      const bool isText = mask_.kind == MaskKind::text;
      const bool isMark =
          isText ? std::string_view("#!^ax").find(place) == std::string_view::npos : !std::isalnum(static_cast<unsigned char>(place));
      return !isMark || text[i] == place;
    };
    std::size_t place = 0;
    while (place < mask_.mask.size() && place < text.size() && isInPlace(place)) place++;
    return isNumberMask(mask_.kind) || place == mask_.mask.size();
  }

  void select(int begin, Param end) { edit_.sendMessage(EM_SETSEL, begin, end); }

  // Types the keys, of which "<" is Backspace and ">" is Delete.
  void pressKeys(std::string_view keys) {
    for (const char key : keys) {
      if (key == '<' || key == '>') {
        person.press(key == '<' ? VK_BACK : VK_DELETE);
      } else {
        person.type({&key, 1});
      }
    }
  }

  // Tries to leave the cell.
  bool showRefusedKeys() { return edit_.showRefusedKeys(); }

  void clickAtEnd() { person.click(edit_, {edit_.getClientRect().right - 1, 4}); }
  void doubleClickAtEnd() { person.doubleClick(edit_, {edit_.getClientRect().right - 1, 4}); }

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

// Keys that are pressed where the caret stands in a value.
struct KeysInCell {
  const char* mask;
  MaskKind kind;
  const char* value;
  int caret;
  const char* keys;

  // What the cell then shows or stores.
  const char* result;

  Mask maskOfCell() const { return {mask, kind, {}}; }

  void pressIn(MaskedCell& cell) const {
    cell.setValue(value);
    cell.select(caret, caret);
    cell.pressKeys(keys);
  }

  friend std::ostream& operator<<(std::ostream& out, const KeysInCell& typing) {
    return out << typing.mask << ": " << typing.keys << " at " << typing.caret << " of " << typing.value;
  }
};

}  // namespace

TEST(MaskTyping, StoresWhatStandsInTheCellAfterEachKey) {
  forEachSeed(200, [](RandomSource& random) {
    const ScopedCountry settings(random.pick(countrySettings));
    const Mask& mask = random.pick(masks);
    MaskedCell cell(mask);
    cell.setValue(random.oneIn(3) ? "" : random.pick(mask.values));
    std::string steps = mask.mask + ": '" + cell.text() + "'";

    // A cell that has refused a key may refuse to be left until the person does something else, and one with a wrong separator until that
    // is erased.
    bool hasRefusedKey = false;
    for (int step = 0; step < 40; step++) {
      const std::string before = cell.text();
      const int beeps = cell.person.beeps;
      const bool wasRefused = cell.value() == refused;
      bool isTyping = false;  // or takes back what has been typed, or changes nothing
      switch (random.below(12)) {
        case 0:
          cell.person.press(VK_BACK);
          steps += " Backspace";
          isTyping = true;
          break;
        case 1:
          cell.person.press(VK_DELETE);
          steps += " Delete";
          isTyping = cell.text() == before;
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
          isTyping = true;
        }
      }
      hasRefusedKey = isTyping && (hasRefusedKey || cell.person.beeps > beeps);

      // It is a plain text then, which StoresARefusedTextOnlyAsItReadsInTheEnd edits.
      if (isNumberMask(mask.kind) && !isTyping && cell.value() == refused) {
        cell.setValue("");
        steps += ", nothing";
      }

      // Digits without separators are unclear if the last part is short.
      const bool hasEmptyPlace = !isNumberMask(mask.kind) && mask.kind != MaskKind::text && cell.text().find(' ') != std::string::npos;
      if (hasEmptyPlace && cell.value() == refused) continue;
      if (!cell.hasShapeOfMask() || ((hasRefusedKey || wasRefused) && cell.value() == refused)) continue;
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

TEST(MaskTyping, ReadsNumbersAsAnyOtherField) {
  for (const TypedNumber& typed : typedNumbers) {
    const ScopedCountry settings(settingsFor(typed));
    for (const char* const pattern : {"#,##0.0##", "0000.000", "0.000", "#,##0.000 kg", "#,##0"}) {
      const Mask mask{pattern, MaskKind::number, {}};
      const bool hasDecimals = mask.mask.find('.') != std::string::npos;
      const bool isTaken = typed.number && (hasDecimals || std::string_view(typed.number).find('.') == std::string_view::npos);

      // A separator that nothing follows does no harm.
      const std::string expected = isTaken ? typed.number : std::string_view(typed.text) == "1," ? "1" : refused;
      MaskedCell cell(mask);
      cell.setValue("5");
      cell.person.type(typed.text);
      EXPECT_EQ(cell.value(), expected) << typed.country << ", " << pattern << ": '" << typed.text << "' gives '" << cell.text() << "'";
    }
  }
}

// Types the keys over the old value, of which "<" is Backspace, and returns the value of the cell.
std::string valueOf(MaskedCell& cell, const std::string& old, const std::string& keys) {
  cell.setValue(old);
  cell.select(0, endOfText);
  for (const char key : keys) key == '<' ? cell.person.press(VK_BACK) : cell.person.type({&key, 1});
  return cell.value();
}

// Backspace takes back one key, whether the mask has taken or refused it. What is stored is the text that stands on a typewriter's paper.
TEST(MaskTyping, StoresWhatIsLeftOfTheKeysAfterBackspace) {
  forEachSeed(300, [&](RandomSource& random) {
    const ScopedCountry settings(random.pick(countrySettings));
    const Mask& mask = random.pick(masks);
    MaskedCell cell(mask);
    cell.setValue(random.pick(mask.values));
    const std::string text = cell.text();
    const std::string old = random.oneIn(2) ? "" : mask.values.back();

    // Some slips are noticed after further keys, and some never.
    std::string paper;
    std::string keys;
    const auto type = [&](char key) {
      paper += key;
      keys += key;
    };
    for (const char character : text) {
      while (random.oneIn(4)) {
        const int slips = random.between(1, 3);
        for (int i = 0; i < slips; i++) type(random.pick(std::string_view("0123456789opA-.,:/")));
        for (int i = random.oneIn(20) ? 1 : 0; i < slips; i++) {
          paper.pop_back();
          keys += '<';
        }
      }
      type(character);
    }
    EXPECT_EQ(valueOf(cell, old, keys), valueOf(cell, old, paper)) << mask.mask << " over '" << old << "': " << keys << " is " << paper;
  });
}

// Whoever takes back a digit sees the separator that the mask has written in front of it, and types only the next one.
TEST(MaskTyping, GoesOnBehindAWrittenSeparatorAfterBackspace) {
  const struct {
    const char* mask;
    const char* keys;
    const char* value;
  } cases[] = {
      {"dd.mm.yyyy", "154<5.2025", "2025-05-15"}, {"dd.mm.yyyy", "154<.5.2025", "2025-05-15"}, {"dd.mm.yyyy", "154<12.2025", "2025-12-15"},
      {"dd.mm.yyyy", "154<052025", "2025-05-15"}, {"mm/dd/yy", "104<9/25", "2025-10-09"},      {"yyyy-mm-dd", "20254<9-25", "2025-09-25"},
      {"dd.mm.yyyy", "155.2025", refused},        {"dd.mm.yyyy", "2010<0-05-05", refused},
  };
  for (const auto& [pattern, keys, value] : cases) {
    const Mask mask{pattern, MaskKind::date, {}};
    MaskedCell cell(mask);
    for (const char* const old : {"", "1999-12-31"})
      EXPECT_EQ(valueOf(cell, old, keys), value) << pattern << ": " << keys << " gives " << cell.text();
  }
}

// Nothing is left out of what a person types, except for the decimals behind the last place of the mask.
TEST(MaskTyping, RefusesTheWholeTextWithACharacterThatItRefuses) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* typed;
    const char* value;
  } cases[] = {
      {"#,##0.00", MaskKind::number, "(7)", refused},
      {"#,##0.00", MaskKind::number, "12-50", refused},
      {"#,##0.00", MaskKind::number, "-12-5", refused},
      {"#,##0", MaskKind::number, "14,-", refused},  // a price without cents
      {"#,##0", MaskKind::number, "--5", refused},
      {"#,##0.00", MaskKind::number, "1e3", refused},
      {"#,##0.00", MaskKind::number, "12k", refused},
      {"#,##0.00", MaskKind::number, "<> 125", refused},
      {"#,##0.00", MaskKind::number, "1.999", "1.99"},
      {"#,##0.00", MaskKind::number, "1.999e5", refused},
      {"#,##0.00", MaskKind::number, " +7", "7"},
      {"#,##0", MaskKind::number, ".75", refused},
      {"#,##0.00", MaskKind::number, ".5", "0.5"},
      {"dd.mm.yyyy", MaskKind::date, ".", refused},
      {"##-##", MaskKind::text, "-", refused},
      {"##-##", MaskKind::text, "-34", "  34"},
      {"(####) ######", MaskKind::text, "()", refused},
      {"mm/dd/yy", MaskKind::date, "Mar 5 2027", refused},
      {"mm/dd/yy", MaskKind::date, "> 3/5/27", refused},
      {"hh:mm", MaskKind::time, "1:05 pm", refused},
      {"hh:mm", MaskKind::time, "8,25", refused},  // which is a quarter past eight
      {"hh:mm", MaskKind::time, "8.25", refused},
      {"hh:mm:ss.ff", MaskKind::time, "1:07:34:13", refused},
      {"dd.mm.yy", MaskKind::date, "10:12:25", refused},
      {"dd mmm yyyy", MaskKind::date, "9 March 2026", "2026-03-09"},
      {"dd mmm yyyy", MaskKind::date, "9 sept 2026", "2026-09-09"},
      {"dd mmm yyyy", MaskKind::date, "9 may 2026", "2026-05-09"},
      {"dd mmm yyyy", MaskKind::date, "9 Mai 2026", refused},
      {"dd mmm yyyy", MaskKind::date, "9 maj 2026", refused},
      {"dd mmm yyyy", MaskKind::date, "9 mars 2026", refused},
      {"dd mmm yyyy", MaskKind::date, "9 ao\xFBt 2026", refused},
      {"yyyy-mm-dd hh:mm", MaskKind::dateTime, "31.12.2022", refused},  // which is not the 20th at 22:00
      {"yy-mm-dd hh:mm", MaskKind::dateTime, "5/3/2019", refused},
      {"mm/yyyy hh:mm", MaskKind::dateTime, "5.3.2027", refused},
      {"yyyy jjj hh:mm", MaskKind::dateTime, "2027-03-05", refused},
      {"yyyy-mm-dd hh:mm", MaskKind::dateTime, "202212312200", "2022-12-31 22:00:00:000000"},
      {"dd.mm. hh:mm", MaskKind::dateTime, "4.12.2026", refused},  // which is not 20:26
      {"dd.mm. hh:mm", MaskKind::dateTime, "4.12. 2026", refused},
      {"dd.mm. hh:mm", MaskKind::dateTime, "4.12.20", refused},
      {"(####) ######", MaskKind::text, "01 234 567", "01  234567"},
      {"(####) ######", MaskKind::text, "01 234 5678", refused},  // it has room for all digits
      {"(####) ######", MaskKind::text, "0316 123456 ", "0316123456"},
      {"(####) ######", MaskKind::text, "0316/12 34 56", "0316123456"},
      {"(####) ######", MaskKind::text, "089/1234567", refused},
      {"(####) ######", MaskKind::text, "03161 23456", refused},
      {"(####) ######", MaskKind::text, "03161-23456", refused},
      {"####/##", MaskKind::text, "554-82", refused},
      {"####/##", MaskKind::text, "554 82", refused},
      {"K-!!!!", MaskKind::text, "k-iel", "IEL"},
      {"#### !!", MaskKind::text, "1012-NX", "1012NX"},
      {"!!-####-!", MaskKind::text, "W-1234-A", refused},
      {"!!-####-!", MaskKind::text, "W--1234-A", "W-1234A"},
      {"!!!-!!-####", MaskKind::text, "MUC/AB/1234", "MUCAB1234"},
      {"DIN-xxxxxx", MaskKind::text, "912/A3", "912/A3"},

      // Only a separator stands for that of the mask. Other signs are characters of the code.
      {"xxx xxxx", MaskKind::text, "H&M&Co", "H&M&Co"},
      {"xxx xxx", MaskKind::text, "100%BW", "100%BW"},
      {"xx-xxx", MaskKind::text, "a0+X0", "a0+X0"},
      {"xxx-xxx", MaskKind::text, "ABC\x96\x44\x45", "ABCDE"},
      {"K-xxxx", MaskKind::text, "K%12", "K%12"},
      {"K-####", MaskKind::text, "K 7195", "7195"},
      {"CHE-###.###.###", MaskKind::text, "CHE 123 456 788", "123456788"},
      {"VIE-!!!-##", MaskKind::text, "vie-1h9-60", "1H960"},
      {"##-20##", MaskKind::text, "12/2025", "1225"},
      {"20##-####", MaskKind::text, "20 17-0005", refused},
      {"####-0##", MaskKind::text, "1234 056", "123456"},
      {"##/20##", MaskKind::text, "12/1999", refused},
      {"##/2025", MaskKind::text, "12/2024", refused},
      {"##h##", MaskKind::text, "9h30", refused},
      {"##-##-##", MaskKind::text, "12<34", refused},
      {"(###) ###-####", MaskKind::text, "555-1234", refused},
      {"(###) ###-####", MaskKind::text, "555-123", "555123"},
      {"dd.mm.yyyy", MaskKind::date, "5. 3. 2025", "2025-03-05"},
      {"(###) ###-####", MaskKind::text, "212-555-1234", "2125551234"},
      {"(###) ###-####", MaskKind::text, "(212)-555-1234", "2125551234"},
      {"(###) ###-#### ####", MaskKind::text, "212-555-1234", "2125551234"},
      {"###.###.###-##", MaskKind::text, "123-456-789-01", "12345678901"},
  };
  for (const auto& [pattern, kind, typed, value] : cases) {
    const Mask mask{pattern, kind, {}};
    const char* const oldValue = kind == MaskKind::date       ? "2020-01-02"
                                 : kind == MaskKind::dateTime ? "2020-01-02 17:30"
                                 : kind == MaskKind::time     ? "17:30"
                                                              : "77";
    for (const char* const old : {"", oldValue}) {
      MaskedCell cell(mask);
      cell.setValue(old);
      cell.select(0, endOfText);
      cell.person.type(typed);
      std::string stored = cell.value();
      if (kind == MaskKind::time) stored = stored.substr(0, std::string_view(refused).size());
      EXPECT_EQ(stored, value) << pattern << ": " << typed << " gives " << cell.text();
      EXPECT_FALSE(cell.showsOldValue()) << typed;
    }
  }
}

// The parts of a date are typed in the order of the mask, with or without separators. Another order must not give another date.
TEST(MaskTyping, RefusesDatesInAnotherOrder) {
  const struct {
    const char* mask;
    const char* typed;
    const char* value;
  } cases[] = {
      {"dd.mm.yyyy", "5.3.2025", "2025-03-05"},
      {"dd.mm.yyyy", "05032025", "2025-03-05"},
      {"dd.mm.yyyy", "2010-05-05", refused},
      {"dd.mm.yyyy", "05..03.2025", refused},
      {"dd.mm.yyyy", "5.3.2025.1", refused},
      {"dd.mm.yyyy", "0", refused},
      {"dd.mm.yyyy", "0/", refused},
      {"dd.mm.yyyy", "00.00.0000", ""},
      {"mm/dd/yy", "2012/10/11", refused},
      {"dd-mmm-yyyy", "5-Mar-2025", "2025-03-05"},
      {"dd.mm.20yy", "5.3.25", "2025-03-05"},
      {"dd.mm.20yy", "050322", "2022-03-05"},
      {"dd.mm.20yy", "5.3.20", "2020-03-05"},
      {"dd.mm.20yy", "5.3.99", "2099-03-05"},
      {"dd.mm.20yy", "05.03.2025", "2025-03-05"},
      {"dd.mm.20yy", "05.03.1925", refused},
      {"mm/dd/yyyy", "12/2025", refused},
      {"mm/dd/yyyy", "9/2019", refused},
      {"mm/dd/yy", "12/2025", refused},
      {"mm/dd/yyyy", "12/202025", "2025-12-20"},
      {"yyyy-mm-dd", "2025-3-5", "2025-03-05"},
      {"yyyy-mm-dd", "05.03.2025", refused},
  };
  for (const auto& [pattern, typed, value] : cases) {
    const Mask mask{pattern, MaskKind::date, {}};
    MaskedCell cell(mask);
    for (const char* const old : {"", "1999-12-31"}) {
      for (const Param end : {Param{0}, endOfText}) {
        cell.setValue(old);
        cell.select(0, end);
        cell.person.type(typed);
        if (std::string_view(typed).size() < 3 && end == 0 && *old != '\0') continue;  // a digit of the old date is replaced
        EXPECT_EQ(cell.value(), value) << pattern << ": " << typed << " gives " << cell.text();
      }
      if (std::string_view(typed).find("/20") == std::string_view::npos) continue;
      cell.setValue(old);
      cell.paste(typed);
      EXPECT_EQ(cell.value(), value) << pattern << ": " << typed << " pasted gives " << cell.text();
    }
  }
}

// What the mask hides stays while the person erases the time and types it again.
TEST(MaskTyping, KeepsHiddenSecondsOfATimeThatIsTypedAgain) {
  for (const int erased : {2, 5}) {
    const Mask mask{"dd.mm.yyyy hh:mm", MaskKind::dateTime, {}};
    MaskedCell cell(mask);
    cell.setValue("2026-03-05 10:20:30");
    cell.select(16, 16);
    for (int i = 0; i < erased; i++) cell.person.press(VK_BACK);
    cell.person.type(erased == 2 ? "20" : "1020");
    EXPECT_EQ(cell.value(), "2026-03-05 10:20:30:000000") << cell.text();
  }
}

TEST(MaskTyping, RefusesADateWhoseSeparatorHasBeenErased) {
  const struct {
    const char* pattern;
    MaskKind kind;
    const char* old;
    Param begin;
    Param end;
    const char* typed;
  } cases[] = {
      {"dd.mm.yy", MaskKind::date, "2023-05-04", 5, 6, "26"},
      {"mm/yy", MaskKind::date, "2023-05-04", 2, 3, "26"},
      {"dd.mm.yy hh:mm", MaskKind::dateTime, "2024-10-11 21:48:00", 4, 6, ""},
      {"dd.mm.yy hh:mm", MaskKind::dateTime, "2024-10-11 21:48:00", 7, 9, ""},
  };
  for (const auto& [pattern, kind, old, begin, end, typed] : cases) {
    const Mask mask{pattern, kind, {}};
    MaskedCell cell(mask);
    cell.setValue(old);
    cell.select(end, end);
    for (Param erased = begin; erased < end; erased++) cell.person.press(VK_BACK);
    cell.person.type(typed);
    EXPECT_EQ(cell.value(), refused) << pattern << " gives " << cell.text();
  }
}

// A click, a double click, the End key and the arrow go behind the text, and a click into the text between its characters.
TEST(MaskTyping, GoesOnBehindTheText) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* value;
    const char* begun;
    const char* typed;
    const char* text;
  } cases[] = {
      {"dd.mm.yyyy", MaskKind::date, "", "", "05032025", "05.03.2025"},
      {"dd.mm.yyyy", MaskKind::date, "", "05", "032025", "05.03.2025"},
      {"dd.mm.yyyy hh:mm", MaskKind::dateTime, "", "05032025", "1030", "05.03.2025 10:30"},
      {"###-##", MaskKind::text, "", "", "12345", "123-45"},
      {"(####) ######", MaskKind::text, "", "", "031612", "(0316) 12    "},
      {"###-##", MaskKind::text, "12", "", "345", "123-45"},
      {"###-##", MaskKind::text, "123", "", "45", "123-45"},
  };
  for (const auto& [pattern, kind, value, begun, typed, text] : cases) {
    const Mask mask{pattern, kind, {}};
    MaskedCell cell(mask);
    const std::function<void()> ways[] = {[&] { cell.clickAtEnd(); }, [&] { cell.doubleClickAtEnd(); }, [&] { cell.person.press(VK_END); },
                                          [&] {
                                            for (int i = 0; i < 10; i++) cell.person.press(VK_RIGHT);
                                          }};
    for (const auto& goToEnd : ways) {
      cell.setValue(value);
      cell.person.type(begun);
      goToEnd();
      cell.person.type(typed);
      EXPECT_EQ(cell.text(), text) << value << begun;

      cell.setValue(value);
      cell.person.type(begun);
      goToEnd();
      cell.paste(typed);
      EXPECT_EQ(cell.text(), text) << value << begun;
    }
  }
}

// The mask shows zeros for the parts of a time that have not been typed yet.
TEST(MaskTyping, GoesOnInFrontOfAddedZeros) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* begun;
    const char* typed;
    const char* text;
  } cases[] = {
      {"dd.mm.yyyy hh:mm", MaskKind::dateTime, "05.03.", "2025", "05.03.2025 00:00"},
      {"hh:mm", MaskKind::time, "1", "230", "12:30"},
      {"hh:mm:ss", MaskKind::time, "17:4", "5", "17:45:00"},
  };
  for (const auto& [pattern, kind, begun, typed, text] : cases) {
    const Mask mask{pattern, kind, {}};
    MaskedCell cell(mask);
    cell.person.type(begun);
    cell.clickAtEnd();
    cell.person.type(typed);
    EXPECT_EQ(cell.text(), text);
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

// Whoever clicks on a part means this part alone. What does not fit there is refused.
TEST(MaskTyping, CorrectsOnlyThePartInWhichTheCaretStands) {
  const auto isPartCharacter = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) != 0; };
  forEachSeed(300, [&](RandomSource& random) {
    const ScopedCountry settings(random.pick(countrySettings));
    const Mask& mask = random.pick(masks);

    // Letters and digits of the mask itself are no part that the person can correct.
    if (isNumberMask(mask.kind) || mask.mask.starts_with("20") || mask.mask.starts_with("K")) return;

    MaskedCell cell(mask);
    cell.setValue(mask.values.front());
    const std::string shown = cell.text();
    const int caret = random.between(1, int(shown.size()));
    if (!isPartCharacter(shown[std::size_t(caret) - 1])) return;

    const auto partEnd = std::find_if_not(shown.begin() + caret, shown.end(), isPartCharacter);
    std::size_t partBegin = std::size_t(caret);
    while (partBegin > 0 && isPartCharacter(shown[partBegin - 1])) partBegin--;
    const std::string typed = std::to_string(random.between(1, 99999));
    cell.select(caret, caret);
    cell.person.type(typed);
    SCOPED_TRACE(mask.mask + ": '" + shown + "', " + typed + " typed at " + std::to_string(caret) + " gives '" + cell.text() + "'");
    EXPECT_EQ(cell.text().substr(0, partBegin), shown.substr(0, partBegin));
    EXPECT_TRUE(cell.text().ends_with(std::string(partEnd, shown.end())));
    if (int(typed.size()) > partEnd - shown.begin() - caret) {
      EXPECT_GT(cell.person.beeps, 0);
      EXPECT_EQ(cell.value(), refused);
    }
  });
}

TEST(MaskTyping, GoesOnIntoTheNextPartsFromTheBeginningOfAPart) {
  const KeysInCell cases[] = {
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 0, "06042027", "06.04.2027"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 3, "122027", "05.12.2027"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 4, "4.2027", "05.04.2027"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 4, "4/2027", "05.04.2027"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 5, ".2027", "05.03.2027"},
      {"hhmm", MaskKind::time, "09:30", 2, "45", "0945"},
      {"##-###", MaskKind::text, "12345", 1, "6-789", "16-789"},
      {"##-###", MaskKind::text, "12", 1, "6789", "16-789"},
  };
  for (const KeysInCell& typing : cases) {
    const Mask mask = typing.maskOfCell();
    MaskedCell cell(mask);
    typing.pressIn(cell);
    EXPECT_EQ(cell.text(), typing.result) << typing;
    EXPECT_EQ(cell.person.beeps, 0) << typing;
  }
}

// The digits that are left of the old year must not make another century.
TEST(MaskTyping, TypesAYearAnewFromItsBeginning) {
  const KeysInCell cases[] = {
      {"dd.mm.yyyy", MaskKind::date, "2018-08-20", 6, "27", "2027-08-20"},
      {"dd.mm.yyyy", MaskKind::date, "2018-08-20", 6, "2027", "2027-08-20"},
      {"dd.mm.yyyy", MaskKind::date, "1985-08-20", 6, "2", refused},
      {"dd.mm.yyyy", MaskKind::date, "1985-08-20", 6, "202", refused},
      {"dd.mm.yyyy", MaskKind::date, "1918-08-20", 6, "20", refused},  // 2018 or 2020
      {"dd.mm.yyyy", MaskKind::date, "1918-08-20", 6, ">>20", "2018-08-20"},
      {"dd.mm.20yy", MaskKind::date, "2018-08-20", 6, "27", "2027-08-20"},
      {"mm/yyyy", MaskKind::date, "2018-08-20", 3, "27", "2027-08-20"},
      {"dd.mm.yyyy hh:mm", MaskKind::dateTime, "2018-08-20 10:15", 6, "27", "2027-08-20 10:15:00:000000"},
      {"yyyy-mm-dd", MaskKind::date, "2018-08-20", 0, "27", refused},
      {"yyyy-mm-dd", MaskKind::date, "2018-08-20", 0, "2027", "2027-08-20"},
      {"mm/dd/yy", MaskKind::date, "2018-08-20", 6, "9", refused},
      {"mm/dd/yy", MaskKind::date, "2018-08-20", 6, "2", refused},
      {"mm/dd/yy", MaskKind::date, "2018-08-20", 6, "27", "2027-08-20"},
      {"mm/dd/yy", MaskKind::date, "2018-08-20", 6, "20", "2020-08-20"},  // which fills the year
      {"mm/dd/yy", MaskKind::date, "2018-08-20", 6, "201", refused},
      {"mm/dd/yy", MaskKind::date, "2018-08-20", 6, "1998", "1998-08-20"},
      {"mm/dd/yy", MaskKind::date, "2018-08-20", 7, "9", "2019-08-20"},  // behind a digit, the others stay
      {"yy-mm-dd", MaskKind::date, "2018-08-20", 0, "2", refused},
      {"yy-mm-dd", MaskKind::date, "2018-08-20", 0, "270305", "2027-03-05"},
      {"dd.mm.yy hh:mm", MaskKind::dateTime, "2018-08-20 10:15", 6, "2", refused},
      {"dd.mm.yy hh:mm", MaskKind::dateTime, "2018-08-20 10:15", 6, "27", "2027-08-20 10:15:00:000000"},
  };
  for (const KeysInCell& typing : cases) {
    const Mask mask = typing.maskOfCell();
    MaskedCell cell(mask);
    typing.pressIn(cell);
    EXPECT_EQ(cell.value(), typing.result) << typing << " gives " << cell.text();
  }
}

// What is left of .5 without the 5 is no number, and neither is a sign alone. Many masks show no digit for zero.
TEST(MaskTyping, RefusesANumberWithoutDigits) {
  const KeysInCell cases[] = {
      {"#.##", MaskKind::number, "0.5", 2, "<", refused},  {"#.##", MaskKind::number, "0.5", 2, "<7", "0.7"},
      {"#.##", MaskKind::number, "-0.5", 3, "<", refused}, {"#.## kg", MaskKind::number, "0.5", 2, "<", refused},
      {"0.##", MaskKind::number, "0.5", 3, "<", "0"},      {"#.##", MaskKind::number, "0.5", 2, "<<", ""},
      {"####", MaskKind::number, "", 0, "-", refused},     {"####", MaskKind::number, "0", 0, "-", refused},
      {"####", MaskKind::number, "0", 0, "-5", "-5"},      {"#,##0.00", MaskKind::decimal, "", 0, "-", refused},
      {"$####", MaskKind::number, "", 0, "$", refused},    {"#.##", MaskKind::number, "0", 0, "", "0"},
  };
  for (const CountrySettings& country : countrySettings) {
    const ScopedCountry settings(country);
    for (const KeysInCell& typing : cases) {
      const Mask mask = typing.maskOfCell();
      MaskedCell cell(mask);
      typing.pressIn(cell);
      EXPECT_EQ(cell.value(), typing.result) << country.country << " " << typing << " gives " << cell.text();
    }
  }
}

// A cell that shows nothing for zero looks the same when it is empty.
TEST(MaskTyping, EmptiesACellThatShowsNothingForZero) {
  for (const char* const mask : {"####", "#,###", "#.##", "#### kg"}) {
    const Mask numbers{mask, MaskKind::number, {}};
    for (const char* const keys : {">", "<", "5<", "-<"}) {
      MaskedCell cell(numbers);
      cell.setValue("0");
      EXPECT_EQ(cell.value(), "0") << mask;
      cell.select(0, endOfText);
      cell.pressKeys(keys);
      EXPECT_EQ(cell.value(), "") << mask << " " << keys;
      EXPECT_FALSE(cell.showsOldValue()) << mask << " " << keys;
    }
  }
}

// A separator that groups no thousands makes the text one that the person can correct anywhere, in any order.
TEST(MaskTyping, ShowsAWrongSeparatorUntilItIsCorrected) {
  const struct {
    const char* typed;
    int caret;
    const char* keys;
    const char* text;
    const char* value;
  } cases[] = {
      {"12.50", 2, "", "12.50", refused},        {"12.50", 2, ",", "12,.50", refused},    {"12.50", 3, ",", "12.,50", refused},
      {"12.50", 2, ",50", "12,50.50", refused},  {"12.50", 2, ",80>>>", "12,80", "12.8"}, {"12.50", 5, "<<<,50", "12,50", "12.5"},
      {"12.50", 3, "<", "1250", "1250"},         {"12.50", 5, "<", "12.5", refused},      {"12.50", 3, "80>>", "12.80", refused},
      {"12.50", 2, "34", "1234.50", refused},    {"12.50", 5, "<<<<<", "", ""},           {"1234.50", 1, "", "1.234,00", "1234"},
      {"1234.50", -1, ">", "1.234,00", refused}, {"1.250", 4, ",", "125,00", "125"},
  };
  const ScopedUserLocale settings("sDecimal=,\nsThousand=.\n");
  const Mask mask{"#,##0.00", MaskKind::number, {}};
  for (const auto& [typed, caret, keys, text, value] : cases) {
    SCOPED_TRACE(std::string(typed) + ", then " + keys + " at " + std::to_string(caret));
    MaskedCell cell(mask);
    cell.setValue("5");
    cell.person.type(typed);
    if (caret >= 0) cell.select(caret, caret);
    cell.pressKeys(keys);
    EXPECT_EQ(cell.text(), text);
    EXPECT_EQ(cell.value(), value);
  }

  // What has been refused is selected with the text in front of it.
  MaskedCell selected(mask);
  selected.person.type("1.25.000");
  selected.person.press(VK_HOME, MK_SHIFT);
  selected.person.type("7");
  EXPECT_EQ(selected.value(), "7");
}

TEST(MaskTyping, ReadsAPastedTextWithTheOneAroundTheCaret) {
  const ScopedUserLocale settings("sDecimal=,\nsThousand=.\n");
  const Mask mask{"#,##0.00", MaskKind::number, {}};
  MaskedCell cell(mask);
  cell.person.type("12.50");
  cell.paste("75");
  EXPECT_EQ(cell.text(), "12.5075");
  EXPECT_EQ(cell.value(), refused);
}

// Somebody types an amount with the decimal separator of another country and puts the right one in its place, in whatever order.
TEST(MaskTyping, StoresACorrectedAmount) {
  const struct {
    // 0 is in front of the wrong separator and 1 behind it.
    int caret;

    // "D" stands for the decimal separator.
    const char* keys;
  } ways[] = {{1, "<D"}, {0, ">D"}, {0, "D>"}, {0, "D50>>>"}};
  const Mask mask{"#,##0.00", MaskKind::number, {}};
  for (const CountrySettings& country : countrySettings) {
    const ScopedCountry settings(country);
    const char decimalSeparator = localeSettings().decimalSeparator;
    const char wrongSeparator = localeSettings().thousandsSeparator;
    for (const std::string integer : {"7", "12", "-130"}) {
      for (const auto& [caret, keys] : ways) {
        for (const bool triesToLeave : {false, true}) {
          std::string typed = keys;
          std::ranges::replace(typed, 'D', decimalSeparator);
          SCOPED_TRACE(std::string(country.country) + ": " + integer + wrongSeparator + "50, then " + typed);
          MaskedCell cell(mask);
          cell.person.type(integer + wrongSeparator + "50");
          EXPECT_EQ(cell.value(), refused);
          EXPECT_TRUE(!triesToLeave || cell.showRefusedKeys());
          const int position = int(integer.size()) + caret;
          cell.select(position, position);
          cell.pressKeys(typed);
          EXPECT_EQ(cell.text(), integer + decimalSeparator + "50");
          EXPECT_EQ(cell.value(), integer + ".5");
        }
      }
    }
  }
}

// A refused text is corrected as in a plain text field.
TEST(MaskTyping, StoresARefusedTextOnlyAsItReadsInTheEnd) {
  const Mask mask{"#,##0.00", MaskKind::number, {}};
  forEachSeed(400, [&](RandomSource& random) {
    const CountrySettings& country = random.pick(countrySettings);
    const ScopedCountry settings(country);
    const std::string keys = std::string("<>0585-") + localeSettings().decimalSeparator + localeSettings().thousandsSeparator;
    std::string text = std::to_string(random.between(1, 130)) + localeSettings().thousandsSeparator + "50";
    MaskedCell cell(mask);
    cell.person.type(text);
    if (random.oneIn(2)) cell.showRefusedKeys();
    for (int step = 0; step < 8 && cell.value() == refused; step++) {
      std::size_t caret = std::size_t(random.between(0, int(text.size())));
      cell.select(int(caret), int(caret));
      const std::string before = text;
      std::string typed;
      for (int count = random.between(1, 3); count > 0 && cell.value() == refused; count--) {
        const char key = random.pick(keys);
        typed += key;
        cell.pressKeys({&key, 1});
        if (key == '<') {
          if (caret > 0) text.erase(--caret, 1);
        } else if (key == '>') {
          if (caret < text.size()) text.erase(caret, 1);
        } else {
          text.insert(caret++, 1, key);
        }
      }
      const std::string value = cell.value();
      std::string number = text;
      while (number.starts_with(localeSettings().thousandsSeparator)) number.erase(0, 1);
      while (number.ends_with(localeSettings().thousandsSeparator)) number.pop_back();
      ASSERT_TRUE(value == refused || value == judgeNumber(number, {}, localeSettings()))
          << country.country << ": " << before << ", " << typed << " gives " << text << ", stored as " << value;
    }
  });
}

// Whoever tries to leave sees what has been refused, and can place the caret in it.
TEST(MaskTyping, ShowsTheTextAroundRefusedKeys) {
  const KeysInCell cases[] = {
      {"#,##0.00", MaskKind::number, "1234.5", 1, "w", "1w,234.50"},
      {"#,##0", MaskKind::number, "450", 1, "o", "4o50"},
      {"#,##0.00", MaskKind::number, "", 0, "12w", "12w"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 0, "x", "x05.03.2026"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 0, "06x", "06x.03.2026"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 0, "06.0x4.2027", "06.0x4.2027"},
      {"dd.mm.yyyy", MaskKind::date, "2026-03-05", 0, "1o.1.2026", "1o.1.2026"},
      {"dd.mm.yyyy", MaskKind::date, "", 0, "31.02.2026", "31.02.2026"},
      {"yyyy-mm-dd", MaskKind::date, "2026-03-05", 4, "<", "202-03-05"},
      {"hh:mm", MaskKind::time, "10:20", 1, "w", "1w0:20"},
      {"hh:mm", MaskKind::time, "", 0, "18:w", "18:w"},
      {"hh:mm", MaskKind::time, "10:20", 0, "1o", "1o:20"},
      {"hh:mm", MaskKind::time, "10:20", 0, "8:o", "8:o"},
      {"##-###", MaskKind::text, "12345", 0, "9=", "9=2-345"},
      {"##-###", MaskKind::text, "12345", 1, "=", "1=2-345"},
  };
  for (const KeysInCell& typing : cases) {
    const Mask mask = typing.maskOfCell();
    MaskedCell cell(mask);
    typing.pressIn(cell);
    cell.showRefusedKeys();
    cell.select(0, endOfText);
    EXPECT_EQ(cell.text(), typing.result) << typing;
  }
}

// A value that is erased with as many keys as it has characters can be typed anew from there.
TEST(MaskTyping, SeparatorsCountWhenTheyAreErased) {
  const KeysInCell cases[] = {
      {"hh:mm", MaskKind::time, "10:20", 5, "<<<:45", "10:45:00:000000"},
      {"hh:mm", MaskKind::time, "10:20", 0, ">>>07:", "07:20:00:000000"},
      {"yyyy-mm-dd", MaskKind::date, "2026-03-05", 10, "<<<<<12-11", "2026-12-11"},
      {"##-###", MaskKind::text, "12345", 6, "<<<<-789", "12789"},
      {"(####) ######", MaskKind::text, "07329988", 0, ">>>>0316", "03169988"},
      {"#,##0.00", MaskKind::number, "45.2", 0, ">>>>>>45", "45"},
      {"#,##0.00", MaskKind::number, "45.2", 3, ">>45", "45.45"},
      {"#,##0.00", MaskKind::number, "", 0, "12.>50", "12.5"},
  };
  for (const KeysInCell& typing : cases) {
    const Mask mask = typing.maskOfCell();
    MaskedCell cell(mask);
    typing.pressIn(cell);
    EXPECT_EQ(cell.value(), typing.result) << typing << " gives " << cell.text();
  }
}

TEST(MaskTyping, CorrectsARefusedTextWhereTheCaretStands) {
  const struct {
    const char* mask;
    MaskKind kind;
    const char* typed;
    int caret;
    const char* keys;
    const char* text;
    const char* value;
  } cases[] = {
      {"dd.mm.yyyy", MaskKind::date, "06.03.20267", 11, "<", "06.03.2026", "2026-03-06"},
      {"dd.mm.yyyy", MaskKind::date, "06.03.20267", 10, ">", "06.03.2026", "2026-03-06"},
      {"dd.mm.yyyy", MaskKind::date, "06.03.20267", 11, "<<5", "06.03.2025", "2025-03-06"},
      {"dd.mm.yyyy", MaskKind::date, "06.03.20267", 11, "8", "06.03.202678", refused},
      {"dd.mm.yyyy", MaskKind::date, "06.013.2026", 4, "<", "06.13.2026", refused},
      {"dd.mm.yyyy", MaskKind::date, "06.013.2026", 5, "<", "06.03.2026", "2026-03-06"},
      {"#,##0.00", MaskKind::number, "1234-", 5, "<", "1234", "1234"},
      {"#,##0.00", MaskKind::number, "12,34.50", 5, "5", "12,345.50", "12345.5"},
      {"#,##0.00", MaskKind::number, "1k234", 2, "<9", "19234", "19234"},
      {"##0.0", MaskKind::number, "12,50", 2, ".>", "12.50", "12.5"},
      {"#,##0", MaskKind::number, "3-50", 0, ">8", "8-50", refused},
      {"##-###", MaskKind::text, "=12345", 1, "<", "12345", "12345"},
      {"##-###", MaskKind::text, "=123456", 1, "<", "123456", refused},
  };
  for (const auto& [pattern, kind, typed, caret, keys, text, value] : cases) {
    SCOPED_TRACE(std::string(typed) + ", then " + keys + " at " + std::to_string(caret));
    const Mask mask{pattern, kind, {}};
    MaskedCell cell(mask);
    cell.person.type(typed);
    EXPECT_TRUE(cell.showRefusedKeys());
    EXPECT_EQ(cell.text(), typed);
    cell.select(caret, caret);
    cell.pressKeys(keys);
    EXPECT_EQ(cell.text(), text);
    EXPECT_EQ(cell.value(), value);
  }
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
