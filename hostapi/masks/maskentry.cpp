#include "hostapi/masks/maskentry.h"

#include <cstdio>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

// Places with a character each, and characters between them that only stand there.
class Places : public MaskEntry {
 public:
  std::string displayText() const override {
    std::string text;
    for (const Place& place : places_) text += place.text;
    return text;
  }
  bool typeCharacter(std::string_view character, MaskSelection& at) override;
  void erase(MaskSelection& at, bool back) override;
  void spin(double, const MaskSelection&) override {}

 protected:
  enum Kind : char { literal = 0, digit = '#', dateDigit = '0', upper = '!', lower = '^', letterOrDigit = 'a', any = 'x', month = 'm' };
  struct Place {
    Kind kind;
    std::string text;
  };
  static std::string blankOf(Kind kind) { return kind == dateDigit ? "0" : kind == month ? "   " : " "; }
  std::size_t indexAt(std::size_t byte) const;  // of the place that begins there or behind it
  std::size_t byteAt(std::size_t index) const;
  std::size_t nextOpen(std::size_t index) const;  // where something can be typed

  std::vector<Place> places_;

 private:
  static std::string fit(const Place& place, std::string_view character);  // empty: it does not
  void blank(std::size_t from, std::size_t end);
};

std::size_t Places::indexAt(std::size_t byte) const {
  std::size_t index = 0;
  for (std::size_t at = 0; index < places_.size() && at < byte; index++) at += places_[index].text.size();
  return index;
}

std::size_t Places::byteAt(std::size_t index) const {
  std::size_t byte = 0;
  for (std::size_t i = 0; i < index; i++) byte += places_[i].text.size();
  return byte;
}

std::size_t Places::nextOpen(std::size_t index) const {
  while (index < places_.size() && places_[index].kind == literal) index++;
  return index;
}

std::string nextMonth(std::string_view now, std::string_view initial) {  // "J" leads from Jan to Jun
  int from = -1;
  for (int i = 0; i < 12; i++)
    if (monthName(i).substr(0, 3) == now) from = i;
  for (int i = 1; i <= 12; i++) {
    const std::string_view name = monthName((from + i) % 12);
    if (mbcs::compareNoCase(name.substr(0, 1), initial) == 0) return std::string(name.substr(0, 3));
  }
  return {};
}

std::string Places::fit(const Place& place, std::string_view character) {
  const mbcs::Character code = mbcs::charAt(character, 0);
  switch (place.kind) {
    case literal:
      return {};
    case digit:
    case dateDigit:
      return std::string(mbcs::isDigit(code) ? character : "");
    case letterOrDigit:
      return std::string(mbcs::isAlnum(code) ? character : "");
    case upper:
      return mbcs::upper(character);
    case lower:
      return mbcs::lower(character);
    case month:
      return nextMonth(place.text, character);
    case any:
      return std::string(character);
  }
  return {};
}

void Places::blank(std::size_t from, std::size_t end) {
  for (; from < end; from++)
    if (places_[from].kind != literal) places_[from].text = blankOf(places_[from].kind);
}

bool Places::typeCharacter(std::string_view character, MaskSelection& at) {
  const std::size_t from = indexAt(at.begin), open = nextOpen(from);
  const std::string typed = open < places_.size() ? fit(places_[open], character) : "";
  if (typed.empty()) {  // people also type what stands there already
    const auto stands = [&](std::size_t index) { return places_[index].kind == literal && places_[index].text == character; };
    const bool isBefore = from > 0 && stands(from - 1), isNext = from < places_.size() && stands(from);
    if (isNext) at.begin = at.end = byteAt(from + 1);
    return isNext || isBefore;
  }
  blank(from, indexAt(at.end));
  places_[open].text = typed;
  const bool staysThere = places_[open].kind == month;  // the next letter may choose another one
  at.begin = at.end = byteAt(staysThere ? open : nextOpen(open + 1));
  return true;
}

void Places::erase(MaskSelection& at, bool back) {
  std::size_t from = indexAt(at.begin), end = indexAt(at.end);
  if (from == end && back) {
    while (from > 0 && places_[--from].kind == literal) {}
  } else if (from == end) {
    end = std::min(nextOpen(from) + 1, places_.size());
  }
  blank(from, end);
  at.begin = at.end = byteAt(from);
}

class TextEntry : public Places {
 public:
  explicit TextEntry(const std::vector<MaskPiece>& pieces) {
    for (const auto& [text, isPlace] : pieces) places_.push_back(isPlace ? Place{Kind(text[0]), " "} : Place{literal, text});
  }
  void setValue(const DbValue& value) override {
    const auto* text = std::get_if<std::string>(&value);
    std::string_view rest = text ? std::string_view(*text) : "";
    for (Place& place : places_) {
      if (place.kind == literal) continue;
      const std::size_t size = mbcs::charSize(rest, 0);
      const std::string_view character = rest.substr(0, size);
      place.text = !size ? " " : place.kind == upper ? mbcs::upper(character) : place.kind == lower ? mbcs::lower(character) : character;
      rest.remove_prefix(size);
    }
  }
  std::string valueText() const override {
    std::string text;
    for (const Place& place : places_)
      if (place.kind != literal) text += place.text;
    return std::string(trimTrailingBlanks(text));
  }
};

// ---- dates and times

struct DatePart {
  char token;  // of the mask; 'i': minutes
  int least, most;
};
VnDateTime today() {
  VnDateTime now = currentDateTime();
  now.hour = now.minute = now.second = 0;
  now.microseconds = 0;
  return now;
}

constexpr DatePart dateParts[] = {{'d', 1, 31}, {'m', 1, 12}, {'y', 1, 9999}, {'j', 1, 366}, {'h', 0, 23}, {'i', 0, 59}, {'s', 0, 59}};

class DateEntry : public Places {
 public:
  DateEntry(const std::vector<MaskPiece>& pieces, MaskKind kind);
  void setValue(const DbValue& value) override;
  std::string valueText() const override;
  bool typeCharacter(std::string_view character, MaskSelection& at) override {
    const bool fits = Places::typeCharacter(character, at);
    isNull_ &= !fits;
    return fits;
  }
  void erase(MaskSelection& at, bool back) override {
    Places::erase(at, back);
    isNull_ = isBlank();
  }
  void spin(double by, const MaskSelection& at) override;

 private:
  struct Part {
    char token;
    std::size_t first, count;  // of the places
  };
  struct Moment {  // as it was typed, which need not be a date
    int year, month, day, hour, minute, second, microseconds;
  };
  bool isBlank() const {
    return std::none_of(places_.begin(), places_.end(), [](const Place& place) { return place.kind && place.text != blankOf(place.kind); });
  }
  int read(const Part& part) const;
  void write(const Part& part, int number);
  void show(const VnDateTime& value);
  Moment moment() const;
  static int lastDay(const Moment& moment) {
    int day = 31;
    while (day > 28 && !makeDateTime(moment.year, moment.month, day)) day--;
    return day;
  }
  std::string written(const Moment& moment) const;

  const MaskKind kind_;
  std::vector<Part> parts_;
  VnDateTime before_ = today();  // has what the mask does not show
  bool isNull_ = true;
};

DateEntry::DateEntry(const std::vector<MaskPiece>& pieces, MaskKind kind) : kind_(kind) {
  bool isAfterHour = false;
  for (const auto& [text, isPlace] : pieces) {
    if (!isPlace) {
      places_.push_back({literal, text});
      continue;
    }
    const bool isName = text == "mmm", isMinute = text[0] == 'm' && isAfterHour;
    isAfterHour = text[0] == 'h' || (isAfterHour && text[0] != 'm');
    parts_.push_back({isMinute ? 'i' : text[0], places_.size(), isName ? 1 : text.size()});
    places_.insert(places_.end(), parts_.back().count, isName ? Place{month, blankOf(month)} : Place{dateDigit, "0"});
  }
}

int DateEntry::read(const Part& part) const {
  if (places_[part.first].kind == month) {
    for (int i = 0; i < 12; i++)
      if (monthName(i).substr(0, 3) == places_[part.first].text) return i + 1;
    return 0;
  }
  int number = 0;
  for (std::size_t i = 0; i < part.count; i++) number = number * 10 + places_[part.first + i].text[0] - '0';
  return number;
}

void DateEntry::write(const Part& part, int number) {
  if (places_[part.first].kind == month) {
    places_[part.first].text = monthName(number - 1).substr(0, 3);
    return;
  }
  for (std::size_t i = part.count; i-- > 0; number /= 10) places_[part.first + i].text = char('0' + number % 10);
}

void DateEntry::show(const VnDateTime& value) {
  for (const Part& part : parts_) {
    int microseconds = int(value.microseconds);
    for (std::size_t i = part.count; i < 6; i++) microseconds /= 10;
    const std::pair<char, int> numbers[] = {{'d', value.day},  {'m', value.month + 1}, {'y', value.year + 1900}, {'j', dayOfYear(value)},
                                            {'h', value.hour}, {'i', value.minute},    {'s', value.second},      {'f', microseconds}};
    for (const auto& [token, number] : numbers)
      if (token == part.token) write(part, number);
  }
}

void DateEntry::setValue(const DbValue& value) {
  for (Place& place : places_)
    if (place.kind != literal) place.text = blankOf(place.kind);
  const auto* given = std::get_if<VnDateTime>(&value);
  isNull_ = !given;
  before_ = given ? *given : today();
  if (given) show(*given);
}

DateEntry::Moment DateEntry::moment() const {
  Moment result{before_.year + 1900, before_.month + 1, before_.day, before_.hour, before_.minute, before_.second, 0};
  std::optional<int> days;
  for (const Part& part : parts_) {
    const int number = read(part);
    const std::pair<char, int*> members[] = {{'d', &result.day},  {'m', &result.month},  {'y', &result.year},
                                             {'h', &result.hour}, {'i', &result.minute}, {'s', &result.second}};
    for (const auto& [token, member] : members)
      if (token == part.token && !(token == 'y' && part.count == 2)) *member = number;
    if (part.token == 'j') days = number;
    if (part.token == 'y' && part.count == 2 && number != result.year % 100) result.year = number + (number < 50 ? 2000 : 1900);
    if (part.token == 'f') {
      result.microseconds = number;
      for (std::size_t i = part.count; i < 6; i++) result.microseconds *= 10;
    }
  }
  const auto newYear = days ? makeDateTime(result.year, 1, 1) : std::nullopt;
  if (const auto day = newYear ? addDays(*newYear, *days - 1) : std::nullopt) {
    const bool isOfThisYear = day->year == newYear->year;
    result.month = isOfThisYear ? day->month + 1 : 0;
    result.day = isOfThisYear ? day->day : 0;
  }
  return result;
}

std::string DateEntry::written(const Moment& moment) const {
  char date[40], time[40];
  std::snprintf(date, sizeof date, "%04d-%02d-%02d", moment.year, moment.month, moment.day);
  std::snprintf(time, sizeof time, "%02d:%02d:%02d:%06d", moment.hour, moment.minute, moment.second, moment.microseconds);
  return kind_ == MaskKind::date ? date : kind_ == MaskKind::time ? time : std::string(date) + " " + time;
}

std::string DateEntry::valueText() const {
  if (isNull_ || (kind_ != MaskKind::time && isBlank())) return {};
  const DateKind kind = kind_ == MaskKind::date ? DateKind::date : kind_ == MaskKind::time ? DateKind::time : DateKind::dateTime;
  const std::string text = written(moment());
  if (parseDateTime(text, kind)) return text;
  const std::string typed = displayText();  // a message may quote it
  return parseDateTime(typed, kind) ? text : typed;
}

void DateEntry::spin(double by, const MaskSelection& at) {
  if (isNull_) {
    isNull_ = false;
    return show(currentDateTime());
  }
  const std::size_t caret = std::min(indexAt(at.end), places_.size() - 1);
  const Part* chosen = &parts_.front();  // the last one that begins before the caret
  for (const Part& part : parts_)
    if (part.first <= caret) chosen = &part;
  for (const auto& [token, least, greatest] : dateParts) {
    if (token != chosen->token) continue;
    const int most = token == 'd' ? lastDay(moment()) : greatest, count = most - least + 1;
    write(*chosen, least + ((read(*chosen) - least + int(by)) % count + count) % count);
  }
  for (const Part& part : parts_)  // 31 January goes on to the last day of February
    if (part.token == 'd') write(part, std::min(read(part), lastDay(moment())));
}

// ---- numbers

// Digits before the point move to make room, those behind it are typed over.
class NumberEntry : public MaskEntry {
 public:
  NumberEntry(EditMask mask, const std::vector<MaskPiece>& pieces) : mask_(std::move(mask)) {
    for (const auto& [text, isPlace] : pieces) {
      if (!isPlace) continue;
      if (text == ".")
        hasPoint_ = true;
      else if (text != ",")
        (hasPoint_ ? decimals_ : wholes_)++;
    }
  }
  void setValue(const DbValue& value) override {
    clear();
    isNull_ = std::holds_alternative<std::monostate>(value);
    if (isNull_) return;
    const std::string number = std::holds_alternative<Decimal>(value) ? std::get<Decimal>(value).toString()
                               : std::holds_alternative<double>(value)
                                   ? normalizeUserNumber(formatGeneralNumber(std::get<double>(value))).value_or("0")
                               : std::holds_alternative<std::int64_t>(value) ? std::to_string(std::get<std::int64_t>(value))
                                                                             : "0";
    const auto exact = Decimal::parse(number);
    take(exact ? exact->rescaled(decimals_).value_or(*exact) : Decimal{});
  }
  std::string displayText() const override { return isNull_ ? "" : mask_.format(number()); }
  std::string valueText() const override {
    static const DisplayFormat general = *DisplayFormat::compile(DisplayFormat::Kind::number, "[GENERAL]");
    return isNull_ ? "" : general.formatDecimal(number()).text;
  }
  bool typeCharacter(std::string_view character, MaskSelection& at) override;
  void erase(MaskSelection& at, bool back) override;
  void spin(double by, const MaskSelection&) override { setValue(parseUserNumber(valueText()).value_or(0) + by); }

 private:
  // The caret among the digits: up to 0 it stands before the point, with so many digits between; 1 is right behind the point.
  using Caret = int;
  void clear() {
    isNull_ = true;
    isNegative_ = false;
    whole_.clear();
    part_.assign(std::size_t(decimals_), '0');
  }
  void take(const Decimal& value) {
    std::string text = value.toString();
    isNegative_ = text.starts_with('-');
    if (isNegative_) text.erase(0, 1);
    const std::size_t point = text.find('.');
    whole_ = text.substr(0, point);
    part_ = point == std::string::npos ? "" : text.substr(point + 1);
    part_.resize(std::size_t(decimals_), '0');
    cutZeros();
  }
  void cutZeros() { whole_.erase(0, whole_.find_first_not_of('0')); }
  Decimal number() const {
    return Decimal::parse((isNegative_ ? "-" : "") + (whole_.empty() ? "0" : whole_) + "." + part_).value_or(Decimal{});
  }
  std::size_t pointOf(std::string_view text) const {
    return hasPoint_ ? std::min(text.rfind(localeSettings().decimalSeparator), text.size()) : text.size();
  }
  Caret caretAt(std::size_t byte) const;
  void place(MaskSelection& at, Caret caret) const;
  void eraseBetween(Caret from, Caret end);

  const EditMask mask_;
  bool hasPoint_ = false, isNull_ = true, isNegative_ = false;
  int wholes_ = 0, decimals_ = 0;
  std::string whole_, part_;  // digits; `whole_` without zeros in front
};

NumberEntry::Caret NumberEntry::caretAt(std::size_t byte) const {
  const std::string text = displayText();
  const std::size_t point = pointOf(text);
  const auto digits = [&](std::size_t from, std::size_t end) {
    return int(std::count_if(text.begin() + from, text.begin() + end, isDigit));
  };
  if (byte > point) return 1 + std::min(digits(point, byte), decimals_);
  return -std::min(digits(byte, point), int(whole_.size()));
}

void NumberEntry::place(MaskSelection& at, Caret caret) const {
  const std::string text = displayText();
  std::size_t byte = pointOf(text);
  if (caret > 0) {
    byte = std::min(byte + 1, text.size());
    for (int digits = caret - 1; digits > 0 && byte < text.size(); byte++) digits -= isDigit(text[byte]);
  } else {
    while (byte > 0 && !isDigit(text[byte - 1])) byte--;  // what stands between the last digit and the point
    for (int digits = -caret; digits > 0 && byte > 0; byte--) digits -= isDigit(text[byte - 1]);
  }
  at = {byte, byte};
}

void NumberEntry::eraseBetween(Caret from, Caret end) {
  for (int i = std::max(from, 1); i < end; i++) part_[std::size_t(i - 1)] = '0';
  if (from < 0) whole_.erase(whole_.size() - std::size_t(-from), std::size_t(std::min(end, 0) - from));
  cutZeros();
}

bool NumberEntry::typeCharacter(std::string_view character, MaskSelection& at) {
  const char typed = character[0];
  const Caret from = caretAt(at.begin), end = caretAt(at.end);
  if (typed == '-') {
    if (isNull_) return false;
    isNegative_ = !isNegative_;
    place(at, end);
    return true;
  }
  if (typed == localeSettings().decimalSeparator || (typed == '.' && localeSettings().thousandsSeparator != '.')) {
    if (!hasPoint_) return false;
    isNull_ = false;
    place(at, 1);
    return true;
  }
  const bool isFull = from > 0 ? from > decimals_ : int(whole_.size()) - (std::min(end, 0) - from) >= wholes_;
  if (!isDigit(typed) || isFull) return false;

  isNull_ = false;
  eraseBetween(from, end);
  if (from > 0) {
    part_[std::size_t(from - 1)] = typed;
    place(at, from + 1);
  } else {
    const int behind = std::min(-std::min(end, 0), int(whole_.size()));
    whole_.insert(whole_.size() - std::size_t(behind), 1, typed);
    cutZeros();
    place(at, -behind);
  }
  return true;
}

void NumberEntry::erase(MaskSelection& at, bool back) {
  if (at.begin == 0 && at.end >= displayText().size()) {
    at = {};
    return clear();
  }
  Caret from = caretAt(at.begin), end = caretAt(at.end);
  const bool isForward = from == end && !back;
  if (isForward)
    end = std::min(end + 1, hasPoint_ ? decimals_ + 1 : 0);
  else if (from == end)
    from = std::max(from - 1, -int(whole_.size()));
  eraseBetween(from, end);
  place(at, end <= 0 || isForward ? end : std::max(from, 0));
}

// ---- lists

class ListEntry : public MaskEntry {
 public:
  explicit ListEntry(Choices list) : list_(std::move(list)) {}
  void setValue(const DbValue& value) override {
    const auto* text = std::get_if<std::string>(&value);
    const auto* number = std::get_if<double>(&value);
    other_ = text ? *text : number ? formatGeneralNumber(*number) : "";
    current_ = -1;
    for (int i = int(list_.size()); i-- > 0;)
      if (list_[std::size_t(i)].second == other_) current_ = i;
  }
  std::string displayText() const override { return current_ < 0 ? other_ : list_[std::size_t(current_)].first; }
  std::string valueText() const override { return current_ < 0 ? other_ : list_[std::size_t(current_)].second; }
  bool typeCharacter(std::string_view character, MaskSelection& at) override {
    for (int i = 1, count = int(list_.size()); i <= count; i++) {
      const int next = (current_ + i) % count;
      if (mbcs::compareNoCase(list_[std::size_t(next)].first.substr(0, character.size()), character) != 0) continue;
      current_ = next;
      at.begin = at.end = displayText().size();
      return true;
    }
    return false;
  }
  void erase(MaskSelection&, bool) override {}
  void spin(double by, const MaskSelection&) override { current_ = std::clamp(current_ + int(by), 0, int(list_.size()) - 1); }

 private:
  const Choices list_;
  int current_ = -1;  // none: the value stands in no entry
  std::string other_;
};

}  // namespace

std::unique_ptr<MaskEntry> MaskEntry::forChoices(Choices list) {
  return list.empty() ? nullptr : std::make_unique<ListEntry>(std::move(list));
}

std::unique_ptr<MaskEntry> MaskEntry::forMask(std::string_view mask, MaskKind kind) {
  auto compiled = EditMask::compile(mask, kind);
  if (!compiled) return nullptr;
  const std::vector<MaskPiece> pieces = splitMask(mask, kind);
  if (kind == MaskKind::text) return std::make_unique<TextEntry>(pieces);
  if (kind == MaskKind::number || kind == MaskKind::decimal) return std::make_unique<NumberEntry>(*std::move(compiled), pieces);
  return std::make_unique<DateEntry>(pieces, kind);
}

}  // namespace vm
