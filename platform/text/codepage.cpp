#include "platform/text/codepage.h"

#include <iconv.h>

#include <algorithm>
#include <compare>
#include <cstdint>
#include <map>

#include "platform/text/collation.h"
#include "platform/text/letters.h"
#include "platform/text/utf8.h"

namespace platform {
namespace {

constexpr int westernCodePage = 1252;
constexpr unsigned byteCount = 0x100;
constexpr unsigned doubleByteCount = 0x10000;
constexpr unsigned firstNonAscii = 0x80;
constexpr char16_t noBreakSpace = 0xA0;
constexpr char16_t ideographicSpace = 0x3000;

// ---- The sources of the tables ----

struct ByteRange {
  // The defaults make the range empty.
  unsigned first = 1;
  unsigned last = 0;
};
using ByteRanges = std::array<ByteRange, 3>;

bool contains(const ByteRanges& ranges, unsigned byte) {
  return std::ranges::any_of(ranges, [byte](const ByteRange& range) { return byte >= range.first && byte <= range.last; });
}

struct DoubleByteLayout {
  int codePage;
  ByteRanges leadBytes;
  ByteRanges trailBytes;
};
constexpr DoubleByteLayout doubleByteLayouts[] = {
    {932, {{{0x81, 0x9F}, {0xE0, 0xFC}}}, {{{0x40, 0x7E}, {0x80, 0xFC}}}},
    {936, {{{0x81, 0xFE}}}, {{{0x40, 0x7E}, {0x80, 0xFE}}}},
    {949, {{{0x81, 0xFE}}}, {{{0x41, 0x5A}, {0x61, 0x7A}, {0x81, 0xFE}}}},
    {950, {{{0x81, 0xFE}}}, {{{0x40, 0x7E}, {0xA1, 0xFE}}}},
    {1361, {{{0x84, 0xD3}, {0xD8, 0xD9}, {0xE0, 0xF9}}}, {{{0x31, 0x7E}, {0x81, 0xFE}}}},
};

// Code page 1252 is built in. It differs from the first 256 characters of Unicode only in the 32 bytes from 0x80 on.
char16_t westernToUnicode(unsigned byte) {
  constexpr std::u16string_view differences =
      u"\u20AC\x81\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\x8D\u017D\x8F"
      u"\x90\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\x9D\u017E\u0178";
  const bool differs = byte >= firstNonAscii && byte < firstNonAscii + differences.size();
  return differs ? differences[byte - firstNonAscii] : char16_t(byte);
}

// The encoding of the typeface Symbol, in which letters are Greek.
char16_t symbolToUnicode(unsigned byte) {
  constexpr unsigned firstLow = 0x20;
  constexpr std::u16string_view low =
      u" !\u2200#\u2203%&\u220D()\u2217+,\u2212./0123456789:;<=>?\u2245\u0391\u0392\u03A7\u0394\u0395\u03A6\u0393\u0397\u0399"
      u"\u03D1\u039A\u039B\u039C\u039D\u039F\u03A0\u0398\u03A1\u03A3\u03A4\u03A5\u03C2\u03A9\u039E\u03A8\u0396[\u2234]\u22A5_"
      u"\u203E\u03B1\u03B2\u03C7\u03B4\u03B5\u03C6\u03B3\u03B7\u03B9\u03D5\u03BA\u03BB\u03BC\u03BD\u03BF\u03C0\u03B8\u03C1"
      u"\u03C3\u03C4\u03C5\u03D6\u03C9\u03BE\u03C8\u03B6{|}\u223C";
  constexpr unsigned firstHigh = 0xA0;
  constexpr std::u16string_view high{
      u"\u20AC\u03D2\u2032\u2264\u2044\u221E\u0192\u2663\u2666\u2665\u2660\u2194\u2190\u2191\u2192\u2193\u00B0\u00B1\u2033"
      u"\u2265\u00D7\u221D\u2202\u2022\u00F7\u2260\u2261\u2248\u2026\u23D0\u23AF\u21B5\u2135\u2111\u211C\u2118\u2297\u2295"
      u"\u2205\u2229\u222A\u2283\u2287\u2284\u2282\u2286\u2208\u2209\u2220\u2207\u00AE\u00A9\u2122\u220F\u221A\u22C5\u00AC"
      u"\u2227\u2228\u21D4\u21D0\u21D1\u21D2\u21D3\u22C4\u2329\u00AE\u00A9\u2122\u2211\u239B\u239C\u239D\u23A1\u23A2\u23A3"
      u"\u23A7\u23A8\u23A9\u23AA\0\u232A\u222B\u2320\u23AE\u2321\u239E\u239F\u23A0\u23A4\u23A5\u23A6\u23AB\u23AC\u23AD",
      0xFF - firstHigh};
  if (byte >= firstLow && byte < firstLow + low.size()) return low[byte - firstLow];
  return byte >= firstHigh && byte < firstHigh + high.size() ? high[byte - firstHigh] : char16_t(0);
}

std::string iconvNameOf(int codePage) {
  constexpr int macintoshCodePage = 10000;
  return codePage == macintoshCodePage ? "MACINTOSH" : "CP" + std::to_string(codePage);
}

// Decodes single characters of any other code page with the C library.
class IconvDecoder {
 public:
  explicit IconvDecoder(int codePage) : converter_(iconv_open("UTF-16LE", iconvNameOf(codePage).c_str())) {}
  IconvDecoder(const IconvDecoder&) = delete;
  ~IconvDecoder() {
    if (isOpen()) iconv_close(converter_);
  }

  bool isOpen() const { return converter_ != iconv_t(-1); }

  // Returns 0 unless the bytes are exactly one character below U+10000.
  char16_t decode(std::string bytes) const {
    constexpr auto failure = std::size_t(-1);
    unsigned char utf16[4] = {};
    char* input = bytes.data();
    char* output = reinterpret_cast<char*>(utf16);
    std::size_t inputLeft = bytes.size();
    std::size_t outputLeft = sizeof utf16;

    // The first call resets the converter. The last flushes a letter that it holds back in case a combining accent follows.
    iconv(converter_, nullptr, nullptr, nullptr, nullptr);
    if (iconv(converter_, &input, &inputLeft, &output, &outputLeft) == failure) return 0;
    if (iconv(converter_, nullptr, nullptr, &output, &outputLeft) == failure) return 0;

    const bool isOneUnit = sizeof utf16 - outputLeft == sizeof(char16_t);
    return isOneUnit ? char16_t(utf16[0] | utf16[1] << 8) : char16_t(0);
  }

 private:
  iconv_t converter_;
};

bool isKnownCodePage(int number) { return number == westernCodePage || number == CodePage::symbolNumber || IconvDecoder(number).isOpen(); }

// Code pages for East Asian languages have some signs only in their full width, and other programs write them in either one.
struct FullWidthTwin {
  char16_t character;
  char16_t fullWidth;
};
constexpr FullWidthTwin fullWidthTwins[] = {{0x00A2, 0xFFE0}, {0x00A3, 0xFFE1}, {0x00A5, 0xFFE5}, {0x00A6, 0xFFE4}, {0x00AC, 0xFFE2},
                                            {0x2014, 0x2015}, {0x2016, 0x2225}, {0x2212, 0xFF0D}, {0x301C, 0xFF5E}};

// An unassigned byte must still survive the round trip through Unicode. It gets the control character with its own number if there is
// one, and otherwise a character from the private use area.
char16_t placeholderFor(unsigned byte) {
  constexpr unsigned lastControlCharacter = 0x9F;
  constexpr unsigned privateUseBase = 0xF700;
  return char16_t(byte <= lastControlCharacter ? byte : privateUseBase + byte);
}

// ---- Blanks ----

bool isBlankInUnicode(char32_t character) {
  constexpr char32_t otherBlanks[] = {' ', noBreakSpace, 0x202F, 0x205F, ideographicSpace};
  const bool isTypographicBlank = character >= 0x2000 && character <= 0x200A;
  return isTypographicBlank || std::ranges::find(otherBlanks, character) != std::end(otherBlanks);
}

// ---- Sorting ----

// A sort key has up to four levels: the primary weights of the text's characters, their accent weights, their case weights, and the
// positions of hyphens and apostrophes. The two terminators are below every weight, so a shorter text sorts first.
constexpr char keyEnd = 0;
constexpr char levelEnd = 1;
constexpr unsigned char lowestWeight = 2;

template <typename T>
int threeWay(T a, T b) {
  return int(a > b) - int(a < b);
}

// Trailing lowest weights are dropped, because the terminator sorts before all other weights just as they do.
void finishLevel(std::string& key, std::size_t levelBegin) {
  while (key.size() > levelBegin && key.back() == lowestWeight) key.pop_back();
  key += levelEnd;
}

// In a double-byte code page the key is the text itself. Its bytes 0 and 1 are escaped to keep them apart from the terminator.
void appendBytewiseKey(std::string& key, std::string_view text) {
  constexpr char escape = 1;
  for (const char byte : text) {
    if (byte == keyEnd || byte == escape) {
      key += {escape, char(byte + 1)};
    } else {
      key += byte;
    }
  }
  key += keyEnd;
}

}  // namespace

bool isValidUtf8(std::string_view bytes) {
  for (std::size_t offset = 0; offset < bytes.size();) {
    const std::size_t begin = offset;
    const bool isReplacement = decodeUtf8(bytes, offset) == replacementCharacter;
    if (isReplacement && offset - begin == 1) return false;
  }
  return true;
}

// ---- Construction ----

CodePage& CodePage::mutableActive() {
  static CodePage page(westernCodePage);
  return page;
}

const CodePage& CodePage::active() { return mutableActive(); }

void CodePage::setActive(int number) {
  if (isKnownCodePage(number) && number != symbolNumber) mutableActive() = CodePage(number);
}

const CodePage* CodePage::byNumber(int number) {
  static std::map<int, CodePage> cache;
  if (const auto cached = cache.find(number); cached != cache.end()) return &cached->second;
  if (!isKnownCodePage(number)) return nullptr;
  return &cache.emplace(number, CodePage(number)).first->second;
}

CodePage::CodePage(int number) : number_(number), fromUnicode_(doubleByteCount) {
  markDoubleByteRanges(number);
  buildUnicodeTables(number);
  buildCaseTable();
  buildSortWeights();
}

void CodePage::markDoubleByteRanges(int number) {
  const auto layout = std::ranges::find(doubleByteLayouts, number, &DoubleByteLayout::codePage);
  if (layout == std::end(doubleByteLayouts)) return;

  doubleByteToUnicode_.resize(doubleByteCount);
  for (unsigned byte = 0; byte < byteCount; byte++) {
    bytes_[byte].isLead = contains(layout->leadBytes, byte);
    bytes_[byte].isTrail = contains(layout->trailBytes, byte);
  }
}

void CodePage::buildUnicodeTables(int number) {
  const IconvDecoder decoder(number);

  for (unsigned byte = 0; byte < byteCount; byte++) {
    char16_t& unicode = bytes_[byte].unicode;
    if (number == symbolNumber) {
      unicode = symbolToUnicode(byte);
    } else if (byte < firstNonAscii || number == westernCodePage) {
      unicode = westernToUnicode(byte);
    } else if (!bytes_[byte].isLead) {
      unicode = decoder.decode({char(byte)});
    }
    if (unicode == 0) unicode = placeholderFor(byte);
    fromUnicode_[unicode] = std::uint16_t(byte);
  }

  for (unsigned character = 0; character < doubleByteToUnicode_.size(); character++) {
    const std::string bytes{char(character >> 8), char(character)};
    if (charSize(bytes, 0) != 2) continue;

    // If several characters have the same Unicode value, the lowest of them is used on the way back.
    const char16_t unicode = decoder.decode(bytes);
    doubleByteToUnicode_[character] = unicode;
    if (unicode != 0 && fromUnicode_[unicode] == 0) fromUnicode_[unicode] = std::uint16_t(character);
  }

  for (const auto& [character, fullWidth] : fullWidthTwins) {
    if (fromUnicode_[character] == 0) fromUnicode_[character] = fromUnicode_[fullWidth];
  }
}

void CodePage::buildCaseTable() {
  for (unsigned byte = 0; byte < byteCount; byte++) {
    const auto singleByteOrSelf = [&](char16_t unicode) {
      const unsigned character = fromUnicode_[unicode];
      return static_cast<unsigned char>(character > 0 && character < byteCount ? character : byte);
    };

    ByteInfo& info = bytes_[byte];
    const LetterForms forms = letterForms(info.unicode);
    info.isLetter = !info.isLead && isLetter(info.unicode);
    info.upper = singleByteOrSelf(forms.upper);
    info.lower = singleByteOrSelf(forms.lower);
  }
}

void CodePage::buildSortWeights() {
  struct PositionOfByte {
    SortPosition position;
    unsigned byte;

    auto operator<=>(const PositionOfByte&) const = default;
  };
  std::vector<PositionOfByte> positions;
  for (unsigned byte = 0; byte < byteCount; byte++) {
    ByteInfo& info = bytes_[byte];
    const LetterForms forms = letterForms(info.unicode);
    const bool isUpperCase = forms.upper != forms.lower && forms.upper == info.unicode;
    info.caseWeight = isUpperCase ? lowestWeight + 1 : lowestWeight;
    positions.push_back({sortPositionOf(info.unicode), byte});
  }
  std::ranges::sort(positions);

  // Number the bases in their order, and the accented forms within each base. The characters that are skipped at first are numbered as if
  // they were forms of one base.
  unsigned char primaryWeight = lowestWeight - 1;
  unsigned char accentWeight = lowestWeight;
  SortPosition previous{};
  for (const auto& [position, byte] : positions) {
    const bool isIgnorable = position.category == SortPosition::ignorable;
    if (!isIgnorable && !position.hasSameBase(previous)) {
      primaryWeight++;
      accentWeight = lowestWeight;
    } else if (position != previous) {
      accentWeight++;
    }
    bytes_[byte].primaryWeight = isIgnorable ? 0 : primaryWeight;
    bytes_[byte].accentWeight = accentWeight;
    previous = position;
  }
}

// ---- Characters ----

int CodePage::maxCharSize() const { return doubleByteToUnicode_.empty() ? 1 : 2; }

unsigned CodePage::charAt(std::string_view text, std::size_t offset) const {
  if (offset >= text.size()) return 0;

  const unsigned first = static_cast<unsigned char>(text[offset]);
  return charSize(text, offset) == 2 ? first << 8 | static_cast<unsigned char>(text[offset + 1]) : first;
}

std::size_t CodePage::charStart(std::string_view text, std::size_t offset) const {
  if (offset >= text.size()) return offset;

  // A byte that cannot lead always ends a character. So go back to the last such byte, and walk forward from there.
  std::size_t start = offset;
  while (start > 0 && infoOf(text[start - 1]).isLead) start--;
  while (start < offset && start + charSize(text, start) <= offset) start += charSize(text, start);
  return start;
}

void CodePage::appendCharacter(std::string& text, unsigned character) {
  if (character >= byteCount) text += char(character >> 8);
  text += char(character);
}

bool CodePage::isCharAlpha(unsigned character) const {
  return character < byteCount ? bytes_[character].isLetter : isLetter(toUnicode(character));
}

bool CodePage::isCharAlphaNumeric(unsigned character) const {
  constexpr char16_t fullWidthZero = 0xFF10;
  constexpr char16_t fullWidthNine = 0xFF19;
  const char16_t unicode = toUnicode(character);
  return (unicode >= '0' && unicode <= '9') || (unicode >= fullWidthZero && unicode <= fullWidthNine) || isCharAlpha(character);
}

bool CodePage::isSpace(unsigned character) const {
  if (character >= byteCount) return toUnicode(character) == ideographicSpace;
  return character == ' ' || (character >= '\t' && character <= '\r');
}

bool CodePage::isBlank(unsigned character) const { return isBlankInUnicode(toUnicode(character)); }

unsigned CodePage::charUpper(unsigned character) const { return character < byteCount ? bytes_[character].upper : character; }
unsigned CodePage::charLower(unsigned character) const { return character < byteCount ? bytes_[character].lower : character; }

// ---- Comparing ----

int CodePage::compare(std::string_view a, std::string_view b) const {
  if (maxCharSize() == 2) return threeWay(a.compare(b), 0);

  // The first difference in accents and the first in case are remembered; they decide only if all primary weights are equal.
  int accentOrder = 0;
  int caseOrder = 0;
  std::size_t i = 0;
  std::size_t j = 0;
  while (i < a.size() && j < b.size()) {
    const ByteInfo& left = infoOf(a[i]);
    const ByteInfo& right = infoOf(b[j]);
    if (a[i] != b[j]) {
      if (left.isIgnorable() || right.isIgnorable()) {
        i += left.isIgnorable();
        j += right.isIgnorable();
        continue;
      }
      if (left.primaryWeight != right.primaryWeight) return threeWay(left.primaryWeight, right.primaryWeight);
      if (accentOrder == 0) accentOrder = threeWay(left.accentWeight, right.accentWeight);
      if (caseOrder == 0) caseOrder = threeWay(left.caseWeight, right.caseWeight);
    }
    i++;
    j++;
  }

  while (i < a.size() && infoOf(a[i]).isIgnorable()) i++;
  while (j < b.size() && infoOf(b[j]).isIgnorable()) j++;
  if (i < a.size()) return 1;
  if (j < b.size()) return -1;

  if (accentOrder != 0) return accentOrder;
  if (caseOrder != 0) return caseOrder;
  return compareIgnorables(a, b);
}

// Compares two texts that differ at most in hyphens and apostrophes. At the first difference, the text that has neither comes first.
int CodePage::compareIgnorables(std::string_view a, std::string_view b) const {
  const auto weightOf = [this](char byte) { return infoOf(byte).isIgnorable() ? infoOf(byte).accentWeight : 0; };
  for (std::size_t i = 0; i < std::min(a.size(), b.size()); i++) {
    if (const int order = threeWay(weightOf(a[i]), weightOf(b[i]))) return order;
  }
  return threeWay(a.size(), b.size());
}

int CodePage::compareNoCase(std::string_view a, std::string_view b) const {
  // As long as the texts are equal, their characters start at the same offsets.
  for (std::size_t offset = 0; offset < std::min(a.size(), b.size()); offset++) {
    if (const int order = threeWay(infoOf(a[offset]).lower, infoOf(b[offset]).lower)) return order;

    // A trail byte has no case, even if it has the value of a letter.
    if (charSize(a, offset) == 2 || charSize(b, offset) == 2) {
      offset++;
      if (const int order = a.substr(offset, 1).compare(b.substr(offset, 1))) return threeWay(order, 0);
    }
  }
  return threeWay(a.size(), b.size());
}

void CodePage::appendSortKey(std::string& key, std::string_view text) const {
  if (maxCharSize() == 2) return appendBytewiseKey(key, text);

  // This loop runs for every text of a sort, so it has no branches: the weight of an ignorable byte is written and then overwritten.
  std::size_t end = key.size();
  key.resize(end + text.size() + 1);
  bool hasOnlyLowestWeights = true;
  for (const char byte : text) {
    const ByteInfo& info = infoOf(byte);
    hasOnlyLowestWeights &= !info.isIgnorable() && info.accentWeight == lowestWeight && info.caseWeight == lowestWeight;
    key[end] = char(info.primaryWeight);
    end += !info.isIgnorable();
  }
  key.resize(end);

  // A text without accents, capitals and ignorables is the first of all texts with its primary weights, so it needs no further level.
  if (hasOnlyLowestWeights) {
    key += keyEnd;
  } else {
    key += levelEnd;
    appendTieBreakers(key, text);
  }
}

// Appends the second to fourth level of a sort key and its terminator.
void CodePage::appendTieBreakers(std::string& key, std::string_view text) const {
  for (const auto weight : {&ByteInfo::accentWeight, &ByteInfo::caseWeight}) {
    const std::size_t levelBegin = key.size();
    for (const char byte : text) {
      if (!infoOf(byte).isIgnorable()) key += char(infoOf(byte).*weight);
    }
    finishLevel(key, levelBegin);
  }

  const std::size_t levelBegin = key.size();
  for (const char byte : text) key += char(infoOf(byte).isIgnorable() ? infoOf(byte).accentWeight : lowestWeight);
  finishLevel(key, levelBegin);
  key.back() = keyEnd;
}

// ---- Unicode ----

char16_t CodePage::toUnicode(unsigned character) const {
  if (character < byteCount) return bytes_[character].unicode;
  return character < doubleByteToUnicode_.size() ? doubleByteToUnicode_[character] : char16_t(0);
}

unsigned CodePage::fromUnicode(char32_t unicode) const { return unicode < fromUnicode_.size() ? fromUnicode_[unicode] : 0u; }

std::string CodePage::toUtf8(std::string_view text) const {
  std::string utf8;
  utf8.reserve(text.size());
  for (std::size_t offset = 0; offset < text.size();) {
    if (static_cast<unsigned char>(text[offset]) < firstNonAscii && number_ != symbolNumber) {
      appendAscii(text, offset, utf8);
    } else if (charSize(text, offset) == 2) {
      const char16_t unicode = doubleByteToUnicode_[charAt(text, offset)];
      appendUtf8(utf8, unicode != 0 ? unicode : replacementCharacter);
      offset += 2;
    } else {
      appendUtf8(utf8, infoOf(text[offset++]).unicode);
    }
  }
  return utf8;
}

long CodePage::lostCharacterCount_ = 0;

std::string CodePage::fromUtf8(std::string_view utf8) const {
  std::string text;
  text.reserve(utf8.size());
  for (std::size_t offset = 0; offset < utf8.size();) {
    if (static_cast<unsigned char>(utf8[offset]) < firstNonAscii && number_ != symbolNumber) {
      appendAscii(utf8, offset, text);
      continue;
    }
    const char32_t unicode = decodeUtf8(utf8, offset);
    unsigned character = fromUnicode(unicode);
    if (character == 0 && unicode != 0) {
      character = '?';
      lostCharacterCount_++;
    }
    appendCharacter(text, character);
  }
  return text;
}

}  // namespace platform
