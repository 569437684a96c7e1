#include "platform/text/codepage.h"

#include <iconv.h>

#include "platform/text/letters.h"

namespace platform {
namespace {

struct Range {
  int first = 1, last = 0;
  bool holds(int byte) const { return byte >= first && byte <= last; }
};
struct DoubleBytePage {
  int number;
  std::array<Range, 3> lead, trail;
};
constexpr DoubleBytePage doubleBytePages[] = {
    {932, {{{0x81, 0x9F}, {0xE0, 0xFC}}}, {{{0x40, 0x7E}, {0x80, 0xFC}}}},
    {936, {{{0x81, 0xFE}}}, {{{0x40, 0x7E}, {0x80, 0xFE}}}},
    {949, {{{0x81, 0xFE}}}, {{{0x41, 0x5A}, {0x61, 0x7A}, {0x81, 0xFE}}}},
    {950, {{{0x81, 0xFE}}}, {{{0x40, 0x7E}, {0xA1, 0xFE}}}},
    {1361, {{{0x84, 0xD3}, {0xD8, 0xD9}, {0xE0, 0xF9}}}, {{{0x31, 0x7E}, {0x81, 0xFE}}}},
};
bool anyHolds(const std::array<Range, 3>& ranges, int byte) {
  return std::any_of(ranges.begin(), ranges.end(), [byte](const Range& range) { return range.holds(byte); });
}

// Page 1252 from 0x80 to 0x9F; all its other characters have the number of their byte.
constexpr std::u16string_view westernSigns =
    u"\u20AC\x81\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\x8D\u017D\x8F"
    u"\x90\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\x9D\u017E\u0178";

class Decoder {
  iconv_t to_;

 public:
  explicit Decoder(int number) : to_(iconv_open("UTF-16LE", ("CP" + std::to_string(number)).c_str())) {}
  ~Decoder() {
    if (*this) iconv_close(to_);
  }
  Decoder(const Decoder&) = delete;
  explicit operator bool() const { return to_ != iconv_t(-1); }
  char16_t operator()(std::string bytes) const {  // 0 when they are no character
    iconv(to_, nullptr, nullptr, nullptr, nullptr);
    unsigned char character[4] = {};
    char *in = bytes.data(), *out = reinterpret_cast<char*>(character);
    std::size_t left = bytes.size(), room = sizeof character;
    // A call without input drives out a character that waits for an accent to join it.
    if (iconv(to_, &in, &left, &out, &room) == std::size_t(-1) || iconv(to_, nullptr, nullptr, &out, &room) == std::size_t(-1)) return 0;
    return room == 2 ? char16_t(character[0] | character[1] << 8) : char16_t(0);
  }
};

// A byte that means nothing still has to survive the way to Unicode and back.
char16_t meaningless(int byte) { return char16_t(byte < 0xA0 ? byte : 0xF700 + byte); }

void appendUtf8(std::string& text, char16_t character) {
  if (character < 0x80) {
    text += char(character);
  } else if (character < 0x800) {
    text += {char(0xC0 | character >> 6), char(0x80 | (character & 0x3F))};
  } else {
    text += {char(0xE0 | character >> 12), char(0x80 | (character >> 6 & 0x3F)), char(0x80 | (character & 0x3F))};
  }
}

constexpr char16_t noCharacter = 0xFFFD;

// The character that begins at `at`, which moves behind it. What is not UTF-8 gives `noCharacter`, once a byte.
char32_t nextOfUtf8(std::string_view text, std::size_t& at) {
  const auto byte = [&](std::size_t index) { return index < text.size() ? static_cast<unsigned char>(text[index]) : 0u; };
  const unsigned first = byte(at++);
  if (first < 0x80) return first;
  const int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
  if (first < 0xC2 || first > 0xF4) return noCharacter;
  char32_t character = first & (0x3F >> more);
  for (int i = 0; i < more; i++) {
    if ((byte(at + i) & 0xC0) != 0x80) return noCharacter;
    character = character << 6 | (byte(at + i) & 0x3F);
  }
  constexpr char32_t lowest[] = {0, 0x80, 0x800, 0x10000};
  if (character < lowest[more] || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) return noCharacter;
  at += more;
  return character;
}

int sign(int difference) { return (difference > 0) - (difference < 0); }
unsigned char at(std::string_view text, std::size_t index) { return static_cast<unsigned char>(text[index]); }

// The levels of a sort key end with 1, its parts are above; what a level ends with and all texts have says nothing.
constexpr char levelEnd = 1, lowest = 2;
void closeLevel(std::string& key, std::size_t begin) {
  while (key.size() > begin && key.back() == lowest) key.pop_back();
  key += levelEnd;
}

}  // namespace

CodePage& CodePage::current() {
  static CodePage page(1252);
  return page;
}
const CodePage& CodePage::active() { return current(); }
void CodePage::setActive(int number) {
  if (number == 1252 || Decoder(number)) current() = CodePage(number);
}

const CodePage* CodePage::byNumber(int number) {
  static std::map<int, CodePage> pages;
  const auto found = pages.find(number);
  if (found != pages.end()) return &found->second;
  return number == 1252 || Decoder(number) ? &pages.emplace(number, CodePage(number)).first->second : nullptr;
}

CodePage::CodePage(int number) : fromUnicode_(0x10000) {
  readTables(number);
  findCases();
  findOrder();
}

void CodePage::readTables(int number) {
  const auto pairs =
      std::find_if(std::begin(doubleBytePages), std::end(doubleBytePages), [&](const auto& page) { return page.number == number; });
  if (pairs != std::end(doubleBytePages)) {
    pairs_.resize(0x10000);
    for (int byte = 0; byte < 256; byte++) {
      bytes_[byte].lead = anyHolds(pairs->lead, byte);
      bytes_[byte].trail = anyHolds(pairs->trail, byte);
    }
  }

  const Decoder decode(number);
  for (int byte = 0; byte < 256; byte++) {
    char16_t& unicode = bytes_[byte].unicode;
    if (byte < 0x80 || number == 1252) {
      unicode = byte >= 0x80 && byte < 0xA0 ? westernSigns[byte - 0x80] : char16_t(byte);
    } else if (!bytes_[byte].lead) {
      unicode = decode({char(byte)});
    }
    if (unicode == 0 && byte != 0) unicode = meaningless(byte);
    fromUnicode_[unicode] = std::uint16_t(byte);
  }
  for (std::size_t pair = 0; pair < pairs_.size(); pair++) {
    if (!bytes_[pair >> 8].lead || !bytes_[pair & 0xFF].trail) continue;
    pairs_[pair] = decode({char(pair >> 8), char(pair)});
    if (pairs_[pair] != 0 && fromUnicode_[pairs_[pair]] == 0) fromUnicode_[pairs_[pair]] = std::uint16_t(pair);
  }
}

void CodePage::findCases() {
  for (int byte = 0; byte < 256; byte++) {
    Byte& entry = bytes_[byte];
    const LetterForms letter = letterForms(entry.unicode);
    const auto inPage = [&](char16_t other) {
      const unsigned found = fromUnicode_[other];
      return static_cast<unsigned char>(found > 0 && found < 256 ? found : byte);
    };
    entry.letter = !entry.lead && isLetter(entry.unicode);
    entry.upper = inPage(letter.upper);
    entry.lower = inPage(letter.lower);
  }
}

// Blank, signs by code, digits, letters; a letter beside its accented forms.
void CodePage::findOrder() {
  using Place = std::tuple<int, int, int>;  // kind, sign or plain letter, accented letter
  std::vector<std::pair<Place, int>> places;
  for (int byte = 0; byte < 256; byte++) {
    if (byte == '-' || byte == '\'') continue;
    const LetterForms letter = letterForms(bytes_[byte].unicode);
    if (bytes_[byte].letter) {
      places.push_back({{3, letter.base, letter.upper == letter.base ? 0 : letter.upper}, byte});
    } else {
      places.push_back({{byte == ' ' ? 0 : byte >= '0' && byte <= '9' ? 2 : 1, byte, 0}, byte});
    }
    bytes_[byte].capital = letter.upper != letter.lower && letter.upper == bytes_[byte].unicode ? lowest + 1 : lowest;
  }
  std::sort(places.begin(), places.end());

  int order = lowest, accent = lowest;
  for (std::size_t i = 0; i < places.size(); i++) {
    const auto& [kind, plain, accented] = places[i].first;
    if (i > 0) {
      const auto& [kindBefore, plainBefore, accentedBefore] = places[i - 1].first;
      const bool samePlain = kind == kindBefore && plain == plainBefore;
      accent = !samePlain ? lowest : accent + (accented != accentedBefore);
      order += !samePlain;
    }
    bytes_[places[i].second].order = static_cast<unsigned char>(order);
    bytes_[places[i].second].accent = static_cast<unsigned char>(accent);
  }
  bytes_['\''].accent = lowest + 1;
  bytes_['-'].accent = lowest + 2;
}

int CodePage::maxCharSize() const { return pairs_.empty() ? 1 : 2; }

bool CodePage::isCharAlpha(unsigned character) const { return character < 256 ? bytes_[character].letter : isLetter(toUnicode(character)); }
bool CodePage::isCharAlphaNumeric(unsigned character) const {
  const char16_t unicode = toUnicode(character);
  return (unicode >= '0' && unicode <= '9') || (unicode >= 0xFF10 && unicode <= 0xFF19) || isCharAlpha(character);
}
bool CodePage::isSpace(unsigned character) const {
  constexpr char16_t wideBlank = 0x3000;
  return character == ' ' || (character >= '\t' && character <= '\r') || (character > 255 && toUnicode(character) == wideBlank);
}
unsigned CodePage::charUpper(unsigned character) const { return character < 256 ? bytes_[character].upper : character; }
unsigned CodePage::charLower(unsigned character) const { return character < 256 ? bytes_[character].lower : character; }

int CodePage::compare(std::string_view a, std::string_view b) const {
  if (!pairs_.empty()) return sign(a.compare(b));
  std::size_t i = 0, j = 0;
  int accents = 0, capitals = 0;
  while (i < a.size() && j < b.size()) {
    const Byte &x = bytes_[at(a, i)], &y = bytes_[at(b, j)];
    if (&x == &y) {
      i++, j++;
    } else if (x.order == 0) {
      i++;
    } else if (y.order == 0) {
      j++;
    } else if (x.order != y.order) {
      return x.order < y.order ? -1 : 1;
    } else {
      if (accents == 0) accents = sign(x.accent - y.accent);
      if (capitals == 0) capitals = sign(x.capital - y.capital);
      i++, j++;
    }
  }
  while (i < a.size() && bytes_[at(a, i)].order == 0) i++;
  while (j < b.size() && bytes_[at(b, j)].order == 0) j++;
  if (i < a.size() || j < b.size()) return i < a.size() ? 1 : -1;
  if (accents != 0) return accents;
  if (capitals != 0) return capitals;

  // Only hyphens and apostrophes can differ now; a text without them comes first.
  const auto mark = [this](unsigned char byte) { return bytes_[byte].order == 0 ? bytes_[byte].accent : 0; };
  for (std::size_t k = 0; k < std::min(a.size(), b.size()); k++) {
    if (const int difference = mark(at(a, k)) - mark(at(b, k)); difference != 0) return sign(difference);
  }
  return sign(int(a.size() > b.size()) - int(a.size() < b.size()));
}

int CodePage::compareNoCase(std::string_view a, std::string_view b) const {
  bool trail = false;
  for (std::size_t i = 0; i < std::min(a.size(), b.size()); i++) {
    const unsigned char x = trail ? at(a, i) : bytes_[at(a, i)].lower, y = trail ? at(b, i) : bytes_[at(b, i)].lower;
    if (x != y) return x < y ? -1 : 1;
    trail = !trail && bytes_[x].lead;
  }
  return sign(int(a.size() > b.size()) - int(a.size() < b.size()));
}

void CodePage::appendSortKey(std::string& key, std::string_view text) const {
  if (!pairs_.empty()) {
    for (const char byte : text) {  // 0 is the end, so that 0 and 1 become two bytes each
      if (byte == 0 || byte == 1) key += '\1';
      key += byte == 0 ? '\1' : byte == 1 ? '\2' : byte;
    }
    key += '\0';
    return;
  }
  std::size_t end = key.size();
  key.resize(end + text.size() + 1);
  bool isPlain = true;
  for (const char byte : text) {
    const Byte& entry = bytes_[static_cast<unsigned char>(byte)];
    isPlain &= entry.order != 0 && entry.accent == lowest && entry.capital == lowest;
    key[end] = char(entry.order);
    end += entry.order != 0;
  }
  key.resize(end);
  key += isPlain ? '\0' : levelEnd;  // most texts need no other level and are the lowest of those with these letters
  if (isPlain) return;
  for (const auto level : {&Byte::accent, &Byte::capital}) {
    const std::size_t begin = key.size();
    for (const char byte : text) {
      if (const Byte& entry = bytes_[static_cast<unsigned char>(byte)]; entry.order != 0) key += char(entry.*level);
    }
    closeLevel(key, begin);
  }
  const std::size_t begin = key.size();
  for (const char byte : text) {
    const Byte& entry = bytes_[static_cast<unsigned char>(byte)];
    key += char(entry.order == 0 ? entry.accent : lowest);
  }
  closeLevel(key, begin);
  key.back() = 0;
}

char16_t CodePage::toUnicode(unsigned character) const {
  if (character < 256) return bytes_[character].unicode;
  return character < pairs_.size() ? pairs_[character] : char16_t(0);
}

std::string CodePage::toUtf8(std::string_view text) const {
  std::string utf8;
  utf8.reserve(text.size());
  for (std::size_t i = 0; i < text.size(); i++) {
    if (bytes_[at(text, i)].lead && i + 1 < text.size()) {
      const char16_t pair = pairs_[at(text, i) << 8 | at(text, i + 1)];
      appendUtf8(utf8, pair != 0 ? pair : noCharacter);
      i++;
      continue;
    }
    appendUtf8(utf8, bytes_[at(text, i)].unicode);
  }
  return utf8;
}

std::string CodePage::fromUtf8(std::string_view utf8) const {
  std::string text;
  text.reserve(utf8.size());
  for (std::size_t i = 0; i < utf8.size();) {
    const unsigned character = fromUnicode(nextOfUtf8(utf8, i));
    if (character > 0xFF) text += char(character >> 8);
    text += char(character);
  }
  return text;
}

unsigned CodePage::fromUnicode(char32_t character) const {
  const unsigned found = character < fromUnicode_.size() ? fromUnicode_[character] : 0u;
  return found != 0 || character == 0 ? found : '?';
}

}  // namespace platform
