#include "hostapi/formats/displayformat.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"

namespace vm {

enum class DisplayFormat::Op : std::uint8_t {
  literal,
  general,  // all of a number, what is left of a text
  whole,
  place,
  point,
  fraction,
  exponent,   // numbers
  character,  // texts
  day,
  month,
  year,
  hour,
  minute,
  second,
  subsecond,
  half  // dates; half: am or pm
};

namespace {

// A mask taken apart: signs may have a meaning, literals have none.
struct Item {
  enum { sign, literal, keyword } kind;
  std::string text;
  bool is(char c) const { return kind == sign && mbcs::toLower(text[0]) == static_cast<unsigned char>(c); }
  bool isPlace() const { return is('0') || is('#'); }
};
using Items = std::vector<Item>;

std::optional<std::vector<Items>> split(std::string_view mask) {
  std::vector<Items> sections(1);
  for (std::size_t place = 0; place < mask.size();) {
    const char c = mask[place];
    if (c == '\'' || c == '[') {
      const std::size_t end = mbcs::find(mask, c == '[' ? ']' : c, place + 1);
      if (end == mbcs::npos) return std::nullopt;
      sections.back().push_back({c == '[' ? Item::keyword : Item::literal, std::string(mask.substr(place + 1, end - place - 1))});
      place = end + 1;
    } else if (c == ';') {
      sections.emplace_back();
      place++;
    } else {
      const bool escaped = c == '\\' && place + 1 < mask.size();
      if (escaped) place++;
      const std::size_t size = mbcs::charSize(mask, place);
      sections.back().push_back({escaped || size > 1 ? Item::literal : Item::sign, std::string(mask.substr(place, size))});
      place += size;
    }
  }
  return sections;
}

std::optional<platform::Color> colorOf(const std::string& upperWord) {
  static const std::pair<const char*, platform::Color> names[] = {{"BLACK", 0x000000}, {"BLUE", 0xFF0000},    {"CYAN", 0xFFFF00},
                                                                  {"GREEN", 0x00FF00}, {"MAGENTA", 0xFF00FF}, {"RED", 0x0000FF},
                                                                  {"WHITE", 0xFFFFFF}, {"YELLOW", 0x00FFFF}};
  for (const auto& [name, color] : names) {
    if (upperWord == name) return color;
  }
  const bool number = !upperWord.empty() && upperWord.size() <= 8 && upperWord.find_first_not_of("0123456789") == std::string::npos;
  const platform::Color color = number ? static_cast<platform::Color>(std::stoul(upperWord)) : 0;
  return number && color <= 0xFFFFFF ? std::optional(color) : std::nullopt;
}

std::string timeMask() {
  const std::string separator = {'\\', localeSettings().timeSeparator};
  return "hh" + separator + "mm" + separator + "ss";
}

}  // namespace

class FormatCompiler {
 public:
  using Op = DisplayFormat::Op;
  using Kind = DisplayFormat::Kind;

  explicit FormatCompiler(Kind kind) { format_.kind_ = kind; }

  std::optional<DisplayFormat> compile(std::string_view mask) {
    auto sections = split(mask);
    const std::size_t most = format_.kind_ == Kind::number ? 4 : 2;
    if (!sections || sections->size() > most || sections->front().empty()) return std::nullopt;
    if (format_.kind_ == Kind::number && (sections->size() < 2 || (*sections)[1].empty()) && hasCurrency(sections->front())) {
      sections->resize(std::max<std::size_t>(sections->size(), 2));
      (*sections)[1] = sections->front();  // money has a form of its own below zero
    }
    for (std::size_t i = 0; i < sections->size(); i++) {
      section_ = &format_.sections_.emplace_back();
      if (!compileSection((*sections)[i], i)) return std::nullopt;
    }
    return std::move(format_);
  }

 private:
  static bool hasCurrency(const Items& items) {
    return std::any_of(items.begin(), items.end(),
                       [](const Item& item) { return item.kind == Item::keyword && mbcs::upper(item.text) == "CURRENCY"; });
  }

  bool compileSection(const Items& source, std::size_t index) {
    Items items;
    for (const Item& item : source) {
      if (item.kind != Item::keyword)
        items.push_back(item);
      else if (!resolveKeyword(item.text, index, items))
        return false;
    }
    if (items.empty() && index == 0 && !resolveKeyword("GENERAL", index, items)) return false;  // "[RED]"
    switch (format_.kind_) {
      case Kind::number:
        return compileNumber(items);
      case Kind::dateTime:
        return compileDate(items);
      default:
        return compileText(items);
    }
  }

  bool resolveKeyword(const std::string& text, std::size_t section, Items& items) {
    const std::string word = mbcs::upper(text);
    const bool date = format_.kind_ == Kind::dateTime;
    std::optional<std::string> mask;
    if (const auto color = colorOf(word)) {
      section_->color = *color;
    } else if (word == "GENERAL" && !date) {
      items.push_back({Item::keyword, word});
    } else if (word == "CURRENCY" && format_.kind_ == Kind::number) {
      mask = localeSettings().currencyMask(section == 1);
    } else if (date && (word == "GENERAL" || word == "SHORTDATE")) {
      mask = localeSettings().shortDateMask;
    } else if (date && word == "LONGDATE") {
      mask = localeSettings().longDateMask;
    } else if (date && word == "TIME") {
      mask = timeMask();
    }
    if (!mask) return true;

    format_.dependsOnLocale_ |= word != "TIME";
    const auto expanded = split(*mask);
    if (!expanded) return false;
    for (const Item& item : expanded->front()) {
      if (item.kind != Item::keyword) items.push_back(item);
    }
    return true;
  }

  void addLiteral(const std::string& text) {
    auto& pieces = section_->pieces;
    if (pieces.empty() || pieces.back().op != Op::literal) pieces.push_back({Op::literal});
    pieces.back().literal += text;
  }
  void add(Op op, std::size_t count = 0, std::size_t most = 0) {
    section_->pieces.push_back({op, static_cast<std::uint8_t>(count), static_cast<std::uint8_t>(most)});
  }

  bool compileText(const Items& items) {
    for (const Item& item : items) {
      if (item.kind == Item::keyword)
        add(Op::general);
      else if (item.is('#') || item.is('@'))
        add(Op::character);
      else
        addLiteral(item.text);
    }
    return true;
  }

  // --- numbers

  // Takes places and the commas between them; places keeps "0" and "#" only.
  static std::string takePlaces(const Items& items, std::size_t& at, bool commas) {
    std::string places;
    for (; at < items.size(); at++) {
      if (items[at].isPlace())
        places += items[at].text;
      else if (!(commas && items[at].is(',') && at + 1 < items.size() && (items[at + 1].isPlace() || items[at + 1].is(','))))
        break;
    }
    return places;
  }

  bool compileNumber(const Items& items) {
    std::size_t runs = 0, firstRun = 0, point = std::string::npos;
    bool exponent = false;
    for (std::size_t at = 0; at < items.size();) {
      const Item& item = items[at];
      if (item.isPlace()) {
        const std::size_t begin = at;
        const std::string places = takePlaces(items, at, point == std::string::npos);
        if (places.size() > 255) return false;
        if (point != std::string::npos) {
          add(Op::fraction, places.rfind('0') + 1, places.size());
          section_->decimals += static_cast<int>(places.size());
          continue;
        }
        section_->grouped |= at - begin > places.size();
        if (runs++ == 0) firstRun = section_->pieces.size();
        if (runs > 1 && section_->grouped) return false;
        add(runs > 1 ? Op::place : Op::whole, places.size() - std::min(places.find('0'), places.size()), places.size());
        continue;
      }
      at++;
      if (item.kind == Item::keyword) {
        section_->general = true;
        add(Op::general);
      } else if (item.is('.')) {
        if (point != std::string::npos) return false;
        point = section_->pieces.size();
        add(Op::point);
      } else if (item.is('%')) {
        if (section_->percent) return false;
        section_->percent = true;
        addLiteral(item.text);
      } else if (item.is('e') && at + 1 < items.size() && (items[at].is('+') || items[at].is('-')) && items[at + 1].isPlace()) {
        if (exponent) return false;
        exponent = true;
        const bool signAlways = items[at++].is('+');
        const std::string places = takePlaces(items, at, false);
        add(Op::exponent, std::min<std::size_t>(places.size() - std::min(places.find('0'), places.size()), 9), signAlways);
        section_->pieces.back().literal = item.text;
      } else {
        addLiteral(item.text);
      }
    }
    if (exponent && runs == 0 && section_->decimals == 0) return false;
    auto& pieces = section_->pieces;
    if (runs == 0 && section_->decimals > 0) {
      pieces.insert(pieces.begin() + static_cast<std::ptrdiff_t>(point), {Op::whole});
      firstRun = point;
    }
    if (exponent) section_->mantissa = runs ? std::max<int>(pieces[firstRun].count, 1) : 1;
    if (runs > 1) {
      pieces[firstRun].op = Op::place;
      const auto last = std::find_if(pieces.rbegin(), pieces.rend(), [](const auto& piece) { return piece.op == Op::place; });
      last->most = 255;  // no digit is lost where the mask has too few places
    }
    return true;
  }

  // --- dates

  static bool follows(const Items& items, std::size_t at, std::string_view text) {
    for (std::size_t i = 0; i < text.size(); i++) {
      if (at + i >= items.size() || !items[at + i].is(text[i])) return false;
    }
    return true;
  }

  bool compileDate(const Items& items) {
    static constexpr struct {
      char letter;
      Op op;
      std::size_t most;
    } tokens[] = {{'d', Op::day, 4},  {'m', Op::month, 4},  {'y', Op::year, 4},
                  {'h', Op::hour, 2}, {'s', Op::second, 2}, {'f', Op::subsecond, 6}};

    bool minutesNext = false;
    for (std::size_t at = 0; at < items.size();) {
      const Item& item = items[at];
      if (const std::size_t letters = follows(items, at, "am/pm") ? 2 : follows(items, at, "a/p") ? 1 : 0) {
        add(Op::half, letters, item.text[0] == 'A');
        section_->halfDay = true;
        at += letters * 2 + 1;
        continue;
      }
      const auto* token =
          std::find_if(std::begin(tokens), std::end(tokens), [&](const auto& candidate) { return item.is(candidate.letter); });
      if (token == std::end(tokens)) {
        addLiteral(item.text);
        at++;
        continue;
      }
      std::size_t count = 0;
      while (at < items.size() && items[at].is(token->letter)) at++, count++;
      if (count > token->most || (token->op == Op::year && count != 2 && count != 4)) return false;
      const bool minutes = token->op == Op::month && count <= 2 && minutesNext;
      add(minutes ? Op::minute : token->op, count);
      minutesNext = token->op == Op::hour || (minutesNext && !minutes);
    }
    return true;
  }

  DisplayFormat format_;
  DisplayFormat::Section* section_ = nullptr;
};

std::optional<DisplayFormat> DisplayFormat::compile(Kind kind, std::string_view mask) { return FormatCompiler(kind).compile(mask); }

const DisplayFormat::Section* DisplayFormat::section(std::size_t index) const {
  return index < sections_.size() && !sections_[index].pieces.empty() ? &sections_[index] : nullptr;
}

FormattedValue DisplayFormat::formatNull() const {
  FormattedValue result;
  if (const Section* shown = section(kind_ == Kind::number ? 3 : 1)) {
    result.color = shown->color;
    for (const Piece& piece : shown->pieces) {
      if (piece.op == Op::literal) result.text += piece.literal;
    }
  }
  return result;
}

FormattedValue DisplayFormat::formatText(std::string_view value) const {
  FormattedValue result{{}, sections_[0].color};
  for (const Piece& piece : sections_[0].pieces) {
    if (piece.op == Op::literal) {
      result.text += piece.literal;
    } else if (piece.op == Op::general) {
      result.text += value;
      value = {};
    } else if (value.empty()) {
      result.text += ' ';
    } else {
      const std::size_t size = mbcs::charSize(value, 0);
      result.text += value.substr(0, size);
      value.remove_prefix(size);
    }
  }
  return result;
}

FormattedValue DisplayFormat::formatNumber(double value) const {
  if (!std::isfinite(value)) return {formatGeneralNumber(value)};
  return formatDigits(Digits(value), true);
}
FormattedValue DisplayFormat::formatDecimal(const Decimal& value) const { return formatDigits(Digits(value), false); }

FormattedValue DisplayFormat::formatDigits(Digits value, bool exponents) const {
  const Section* own = section(value.negative ? 1 : value.isZero() ? 2 : 0);
  const Section& shown = own ? *own : sections_[0];
  if (shown.percent) value.pointPosition += 2;
  if (!shown.general) value.round((shown.mantissa ? shown.mantissa : value.pointPosition) + shown.decimals);
  if (value.isZero()) value.pointPosition = 0;
  value.negative = value.negative && !own && !value.isZero();

  FormattedValue result{{}, shown.color};
  std::string& text = result.text;
  const int whole = shown.mantissa ? shown.mantissa : value.pointPosition;  // digits before the point
  int next = whole, taken = 0;                                              // digit of the next fraction place; digits that places took
  bool sign = value.negative;
  for (const Piece& piece : shown.pieces) {
    if (sign && (piece.op == Op::whole || piece.op == Op::place)) {
      text += '-';
      sign = false;
    }
    switch (piece.op) {
      case Op::literal:
        text += piece.literal;
        break;
      case Op::general:
        text += value.toGeneralText(localeSettings().decimalSeparator, exponents);
        break;
      case Op::whole:
        for (int left = std::max({whole, static_cast<int>(piece.count), 1}); left > 0; left--) {
          text += value.digitAt(whole - left);
          if (shown.grouped && left % 3 == 1 && left > 1 && localeSettings().thousandsSeparator)
            text += localeSettings().thousandsSeparator;
        }
        break;
      case Op::place:
        for (int i = 0; i < piece.most && taken < std::max(whole, 1); i++) text += value.digitAt(taken++);
        break;
      case Op::point:
        text += localeSettings().decimalSeparator;
        break;
      case Op::fraction:
        for (int i = 0; i < piece.most && (i < piece.count || next < value.count); i++) text += value.digitAt(next++);
        break;
      case Op::exponent: {
        const int power = value.isZero() ? 0 : value.pointPosition - whole;
        text += piece.literal;
        text += power < 0 ? "-" : piece.most ? "+" : "";
        const std::string written = std::to_string(std::abs(power));
        if (written.size() < piece.count) text.append(piece.count - written.size(), '0');
        text += written;
        break;
      }
      default:
        break;
    }
  }
  return result;
}

static void appendNumber(std::string& text, unsigned value, unsigned width) {
  char digits[10];
  unsigned count = 0;
  for (; value > 0 || count < std::max(width, 1U); value /= 10) digits[count++] = static_cast<char>('0' + value % 10);
  while (count > 0) text += digits[--count];
}

FormattedValue DisplayFormat::formatDateTime(VnDateTime value) const {
  if (!hasDate(value) && !hasTime(value)) return formatNull();
  if (!hasTime(value)) value.hour = value.minute = value.second = 0, value.microseconds = 0;

  const Section& shown = sections_[0];
  FormattedValue result{{}, shown.color};
  std::string& text = result.text;
  for (const Piece& piece : shown.pieces) {
    if (!hasDate(value) && (piece.op == Op::day || piece.op == Op::month || piece.op == Op::year)) continue;
    switch (piece.op) {
      case Op::literal:
        text += piece.literal;
        break;
      case Op::day:
        if (piece.count <= 2)
          appendNumber(text, value.day, piece.count);
        else
          text += dayName(dayOfWeek(value)).substr(0, piece.count == 3 ? 3 : std::string::npos);
        break;
      case Op::month:
        if (piece.count <= 2)
          appendNumber(text, value.month + 1U, piece.count);
        else
          text += monthName(value.month).substr(0, piece.count == 3 ? 3 : std::string::npos);
        break;
      case Op::year:
        appendNumber(text, static_cast<unsigned>(value.year + 1900) % (piece.count == 2 ? 100 : 10000), piece.count);
        break;
      case Op::hour:
        appendNumber(text, shown.halfDay ? (value.hour + 11U) % 12 + 1 : value.hour, piece.count);
        break;
      case Op::minute:
        appendNumber(text, value.minute, piece.count);
        break;
      case Op::second:
        appendNumber(text, value.second, piece.count);
        break;
      case Op::subsecond: {
        const std::size_t begin = text.size();
        appendNumber(text, value.microseconds, 6);
        text.resize(begin + piece.count);
        break;
      }
      case Op::half:
        text += (value.hour < 12 ? "aA" : "pP")[piece.most];
        if (piece.count == 2) text += "mM"[piece.most];
        break;
      default:
        break;
    }
  }
  return result;
}

DisplayFormat DisplayFormat::forEditing() const {
  DisplayFormat form = *this;
  if (kind_ != Kind::dateTime) return form;
  for (Section& section : form.sections_) {
    section.halfDay = false;
    for (Piece& piece : section.pieces) {
      if (piece.op == Op::half)
        piece = {Op::literal, 0, 0, " "};
      else if (piece.op == Op::year)
        piece.count = 4;
      else if (piece.op != Op::literal && piece.op != Op::subsecond)
        piece.count = 2;
    }
  }
  return form;
}

}  // namespace vm
