// Compiles the mask of a display format in three steps: it is split into sections of tokens, the keywords in brackets are replaced by what
// they stand for, and the tokens of each section become the pieces that displayformat.cpp writes.

#include <algorithm>
#include <climits>
#include <cstddef>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/formatcolor.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

struct MaskToken {
  // A symbol is a single character that may have a meaning in the mask. A literal never has one. A keyword stood in brackets.
  enum Kind { symbol, literal, keyword };

  Kind kind;
  std::string text;

  bool is(char lowerSymbol) const { return kind == symbol && asciiLower(text[0]) == lowerSymbol; }
  bool isDigitPlaceholder() const { return is('0') || is('#'); }
  bool isKeyword(std::string_view word) const { return kind == keyword && equalsIgnoringAsciiCase(text, word); }
};

using MaskTokens = std::vector<MaskToken>;

// The tokens of a section that are still to be compiled.
using RemainingTokens = std::span<const MaskToken>;

// Returns the tokens of each section, or nullopt if a quote or bracket is not closed.
std::optional<std::vector<MaskTokens>> splitIntoSections(std::string_view mask) {
  std::vector<MaskTokens> sections(1);
  for (std::size_t offset = 0; offset < mask.size();) {
    const char c = mask[offset];
    if (c == ';') {
      sections.emplace_back();
      offset++;
    } else if (c == '\'' || c == '[') {
      const std::size_t end = mbcs::find(mask, c == '[' ? ']' : '\'', offset + 1);
      if (end == mbcs::npos) return std::nullopt;
      sections.back().push_back(
          {c == '[' ? MaskToken::keyword : MaskToken::literal, std::string(mask.substr(offset + 1, end - offset - 1))});
      offset = end + 1;
    } else {
      const bool isEscaped = c == '\\' && offset + 1 < mask.size();
      if (isEscaped) offset++;
      const std::size_t size = mbcs::charSize(mask, offset);
      sections.back().push_back({isEscaped || size > 1 ? MaskToken::literal : MaskToken::symbol, std::string(mask.substr(offset, size))});
      offset += size;
    }
  }
  return sections;
}

// Removes the symbols from the start of `tokens` if they are all there.
bool takeSymbols(RemainingTokens& tokens, std::string_view lowerSymbols) {
  if (tokens.size() < lowerSymbols.size()) return false;
  for (std::size_t i = 0; i < lowerSymbols.size(); i++) {
    if (!tokens[i].is(lowerSymbols[i])) return false;
  }
  tokens = tokens.subspan(lowerSymbols.size());
  return true;
}

// Consecutive digit placeholders, such as "#,##0".
struct PlaceholderRun {
  // Only the "0" and "#" characters.
  std::string placeholders;
  bool hasComma = false;

  int size() const { return int(placeholders.size()); }

  // Before the point, digits are required from the first "0" on; after it, up to the last "0".
  int requiredInInteger() const { return size() - int(std::min(placeholders.find('0'), placeholders.size())); }
  int requiredInFraction() const { return int(placeholders.rfind('0') + 1); }
};

enum class Commas { endRun, groupThousands };

PlaceholderRun takePlaceholderRun(RemainingTokens& tokens, Commas commas) {
  PlaceholderRun run;
  for (; !tokens.empty(); tokens = tokens.subspan(1)) {
    const bool isInnerComma = tokens[0].is(',') && tokens.size() > 1 && (tokens[1].isDigitPlaceholder() || tokens[1].is(','));
    if (tokens[0].isDigitPlaceholder()) {
      run.placeholders += tokens[0].text;
    } else if (isInnerComma && commas == Commas::groupThousands) {
      run.hasComma = true;
    } else {
      break;
    }
  }
  return run;
}

// An "e" begins an exponent only if a sign and a placeholder follow.
bool beginsWithExponent(RemainingTokens tokens) {
  return tokens.size() > 2 && tokens[0].is('e') && (tokens[1].is('+') || tokens[1].is('-')) && tokens[2].isDigitPlaceholder();
}

}  // namespace

// The functions that return a bool return false if the mask is invalid.
class FormatCompiler {
 public:
  using Kind = DisplayFormat::Kind;

  FormatCompiler(Kind kind, const LocaleSettings& locale) : locale_(locale) { format_.kind_ = kind; }

  std::optional<DisplayFormat> compile(std::string_view mask) {
    const std::size_t lastSection = format_.kind_ == Kind::number ? DisplayFormat::nullNumberSection : DisplayFormat::nullOtherSection;
    auto sections = splitIntoSections(mask);
    if (!sections || sections->size() > lastSection + 1 || sections->front().empty()) return std::nullopt;
    if (format_.kind_ == Kind::number) addNegativeCurrencySection(*sections);

    for (const MaskTokens& tokens : *sections) {
      format_.sections_.emplace_back();
      if (!compileSection(tokens)) return std::nullopt;
    }
    return std::move(format_);
  }

 private:
  using Piece = DisplayFormat::Piece;
  using PieceKind = DisplayFormat::PieceKind;

  // The section that is being compiled.
  DisplayFormat::Section& section() { return format_.sections_.back(); }
  std::size_t sectionIndex() const { return format_.sections_.size() - 1; }

  void add(Piece piece) { section().pieces.push_back(std::move(piece)); }

  void addLiteral(const std::string& text) {
    if (section().pieces.empty() || section().pieces.back().kind != PieceKind::literal) add({PieceKind::literal});
    section().pieces.back().text += text;
  }

  std::vector<Piece>::iterator findPiece(PieceKind kind) { return std::ranges::find(section().pieces, kind, &Piece::kind); }
  bool hasPiece(PieceKind kind) { return findPiece(kind) != section().pieces.end(); }

  // Negative amounts of money have a form of their own, which [CURRENCY] yields in the section for negative numbers.
  static void addNegativeCurrencySection(std::vector<MaskTokens>& sections) {
    constexpr std::size_t negative = DisplayFormat::negativeSection;
    if (std::ranges::none_of(sections.front(), [](const MaskToken& token) { return token.isKeyword("CURRENCY"); })) return;
    if (sections.size() == negative) sections.emplace_back();
    if (sections[negative].empty()) sections[negative] = sections.front();
  }

  bool compileSection(const MaskTokens& source) {
    MaskTokens tokens;
    for (const MaskToken& token : source) {
      if (!expandToken(token, tokens)) return false;
    }

    // A mask such as "[RED]" still shows the value.
    if (tokens.empty() && sectionIndex() == DisplayFormat::mainSection && !expandToken({MaskToken::keyword, "GENERAL"}, tokens))
      return false;

    switch (format_.kind_) {
      case Kind::number:
        return compileNumber(tokens);
      case Kind::dateTime:
        return compileDate(tokens);
      case Kind::text:
        compileText(tokens);
        break;
    }
    return true;
  }

  // ---- Keywords ----

  // Appends what the token stands for to `expanded`, in which the only keyword left is [GENERAL]. Unknown keywords are dropped.
  bool expandToken(const MaskToken& token, MaskTokens& expanded) {
    if (token.kind != MaskToken::keyword || (token.isKeyword("GENERAL") && format_.kind_ != Kind::dateTime)) {
      expanded.push_back(token);
      return true;
    }
    if (const auto color = parseColorKeyword(token.text)) section().color = *color;

    const auto mask = localeMaskFor(token);
    if (!mask) return true;

    const auto sections = splitIntoSections(*mask);
    if (!sections) return false;
    std::ranges::copy_if(sections->front(), std::back_inserter(expanded),
                         [](const MaskToken& inner) { return inner.kind != MaskToken::keyword; });
    return true;
  }

  std::optional<std::string> localeMaskFor(const MaskToken& keyword) const {
    if (format_.kind_ == Kind::number && keyword.isKeyword("CURRENCY"))
      return locale_.currencyMask(sectionIndex() == DisplayFormat::negativeSection);
    if (format_.kind_ != Kind::dateTime) return std::nullopt;

    if (keyword.isKeyword("GENERAL") || keyword.isKeyword("SHORTDATE")) return locale_.shortDateMask;
    if (keyword.isKeyword("LONGDATE")) return locale_.longDateMask;
    if (!keyword.isKeyword("TIME")) return std::nullopt;

    const std::string separator = {'\\', locale_.timeSeparator};
    return "hh" + separator + "mm" + separator + "ss";
  }

  // ---- Texts ----

  void compileText(const MaskTokens& tokens) {
    for (const MaskToken& token : tokens) {
      if (token.kind == MaskToken::keyword) {
        add({PieceKind::general});
      } else if (token.is('#') || token.is('@')) {
        add({PieceKind::character});
      } else {
        addLiteral(token.text);
      }
    }
  }

  // ---- Numbers ----

  bool compileNumber(RemainingTokens tokens) {
    while (!tokens.empty()) {
      if (tokens[0].isDigitPlaceholder()) {
        if (!compileDigits(tokens)) return false;
      } else if (beginsWithExponent(tokens)) {
        if (!compileExponent(tokens)) return false;
      } else {
        if (!compileNumberSymbol(tokens[0])) return false;
        tokens = tokens.subspan(1);
      }
    }
    return finishNumber();
  }

  bool compileDigits(RemainingTokens& tokens) {
    constexpr int maxPlaceholders = 255;
    const bool isFraction = hasPiece(PieceKind::decimalPoint);
    const PlaceholderRun run = takePlaceholderRun(tokens, isFraction ? Commas::endRun : Commas::groupThousands);
    if (run.size() > maxPlaceholders) return false;

    if (isFraction) {
      add({.kind = PieceKind::fraction, .width = run.requiredInFraction(), .maxDigits = run.size()});
      section().decimals += run.size();
      return true;
    }

    // Thousands cannot be grouped in an integer part that literals interrupt.
    const bool isFirstRun = !hasPiece(PieceKind::integerPart);
    section().groupsThousands |= run.hasComma;
    add({.kind = isFirstRun ? PieceKind::integerPart : PieceKind::digitGroup, .width = run.requiredInInteger(), .maxDigits = run.size()});
    return isFirstRun || !section().groupsThousands;
  }

  bool compileExponent(RemainingTokens& tokens) {
    constexpr int maxExponentWidth = 9;
    if (hasPiece(PieceKind::exponent)) return false;

    Piece exponent{.kind = PieceKind::exponent, .showsPlus = tokens[1].is('+'), .text = tokens[0].text};
    tokens = tokens.subspan(2);
    exponent.width = std::min(takePlaceholderRun(tokens, Commas::endRun).requiredInInteger(), maxExponentWidth);
    add(std::move(exponent));
    return true;
  }

  bool compileNumberSymbol(const MaskToken& token) {
    if (token.kind == MaskToken::keyword) {
      section().isGeneral = true;
      add({PieceKind::general});
    } else if (token.is('.')) {
      if (hasPiece(PieceKind::decimalPoint)) return false;
      add({PieceKind::decimalPoint});
    } else {
      if (token.is('%') && section().isPercentage) return false;
      section().isPercentage |= token.is('%');
      addLiteral(token.text);
    }
    return true;
  }

  // Makes the adjustments that depend on the section as a whole.
  bool finishNumber() {
    auto& pieces = section().pieces;

    // A code has no decimals.
    if (hasPiece(PieceKind::digitGroup) && hasPiece(PieceKind::decimalPoint)) return false;

    // A mask such as ".00" still writes the digits before the point.
    if (!hasPiece(PieceKind::integerPart) && section().decimals > 0)
      pieces.insert(findPiece(PieceKind::decimalPoint), {PieceKind::integerPart});

    if (hasPiece(PieceKind::exponent)) {
      if (!hasPiece(PieceKind::integerPart)) return false;
      section().mantissaDigits = std::max(findPiece(PieceKind::integerPart)->width, 1);
    }

    // Digit groups are filled from the left. The last group takes all remaining digits, so that none is lost if the mask has too few.
    if (hasPiece(PieceKind::digitGroup)) {
      findPiece(PieceKind::integerPart)->kind = PieceKind::digitGroup;
      std::ranges::find(pieces.rbegin(), pieces.rend(), PieceKind::digitGroup, &Piece::kind)->maxDigits = INT_MAX;
    }
    return true;
  }

  // ---- Dates and times ----

  struct DateLetter {
    char letter;
    PieceKind kind;
    int maxWidth;
  };

  static const DateLetter* findDateLetter(const MaskToken& token) {
    static constexpr DateLetter dateLetters[] = {{'d', PieceKind::day, 4},    {'m', PieceKind::month, 4},
                                                 {'y', PieceKind::year, 4},   {'h', PieceKind::hour, 2},
                                                 {'s', PieceKind::second, 2}, {'f', PieceKind::subsecond, microsecondDigits}};
    const auto found = std::ranges::find_if(dateLetters, [&](const DateLetter& candidate) { return token.is(candidate.letter); });
    return found == std::end(dateLetters) ? nullptr : found;
  }

  bool compileDate(RemainingTokens tokens) {
    // "m" or "mm" means minutes instead of the month if it is the first after the hour or directly in front of the seconds.
    bool expectsMinutes = false;
    while (!tokens.empty()) {
      const MaskToken& first = tokens[0];
      if (takeSymbols(tokens, "am/pm")) {
        addAmPm(first, 2);
      } else if (takeSymbols(tokens, "a/p")) {
        addAmPm(first, 1);
      } else if (const DateLetter* letter = findDateLetter(first)) {
        Piece piece{letter->kind};
        while (takeSymbols(tokens, {&letter->letter, 1})) piece.width++;
        if (piece.width > letter->maxWidth || (piece.kind == PieceKind::year && piece.width != 2 && piece.width != 4)) return false;

        if (expectsMinutes && piece.kind == PieceKind::month && piece.width <= 2) {
          piece.kind = PieceKind::minute;
          expectsMinutes = false;
        }
        if (piece.kind == PieceKind::hour) expectsMinutes = true;
        if (piece.kind == PieceKind::second) readLastMonthAsMinutes();
        add(std::move(piece));
      } else {
        addLiteral(first.text);
        tokens = tokens.subspan(1);
      }
    }
    return true;
  }

  void readLastMonthAsMinutes() {
    auto& pieces = section().pieces;
    const auto last = std::find_if(pieces.rbegin(), pieces.rend(), [](const Piece& piece) { return piece.kind != PieceKind::literal; });
    if (last != pieces.rend() && last->kind == PieceKind::month && last->width <= 2) last->kind = PieceKind::minute;
  }

  void addAmPm(const MaskToken& firstLetter, int width) {
    section().hasAmPm = true;
    add({.kind = PieceKind::amPm, .width = width, .text = firstLetter.text});
  }

  const LocaleSettings& locale_;
  DisplayFormat format_;
};

std::optional<DisplayFormat> DisplayFormat::compile(Kind kind, std::string_view mask) { return compile(kind, mask, localeSettings()); }

std::optional<DisplayFormat> DisplayFormat::compile(Kind kind, std::string_view mask, const LocaleSettings& locale) {
  return FormatCompiler(kind, locale).compile(mask);
}

}  // namespace vm
