#include "vantile/rows/database/lostletters.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <utility>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"
#include "platform/text/letters.h"
#include "vantile/record/lifetime.h"
#include "vantile/record/messages.h"
#include "vantile/rows/database/savedrow.h"
#include "vantile/rows/database/sqlliteral.h"

namespace vn {

namespace {

// Accepts a text with a character of the set, which LIKE finds at any place.
std::string patternOfSet(std::string_view characters) { return stringLiteral("%[" + std::string(characters) + "]%"); }

// Returns a condition for a text of characters that the code page lacks, and of question marks. With `ignoresCase`, a letter of a set also
// stands for its other case, so it is left out if the code page lacks that.
std::string foreignCondition(const std::string& text, bool ignoresCase) {
  constexpr unsigned firstNonAscii = 0x80;
  constexpr char16_t firstPrintableNonAscii = 0xA0;
  const platform::CodePage& page = platform::CodePage::active();

  // Elsewhere, the hyphen would make a range. The closing bracket would end the set.
  std::string ascii = "-";
  for (char character = ' '; character <= '~'; character++)
    if (std::string_view("-?]").find(character) == std::string_view::npos) ascii += character;

  std::string others;
  for (unsigned byte = firstNonAscii; byte <= UINT8_MAX; byte++) {
    const char16_t unicode = page.isLeadByte(std::uint8_t(byte)) ? char16_t(0) : page.toUnicode(byte);
    const platform::LetterForms forms = platform::letterForms(unicode);
    const bool hasBothCases = page.fromUnicode(forms.upper) != 0 && page.fromUnicode(forms.lower) != 0;
    if (unicode >= firstPrintableNonAscii && (hasBothCases || !ignoresCase)) others += char(byte);
  }

  // A question mark at the end keeps the server from ignoring a blank there.
  const std::string wholeText = text + " + '?'";
  const std::string condition = " AND " + wholeText + " NOT LIKE " + patternOfSet(ascii);
  if (others.empty()) return condition;

  // An older server can have another code page, and reads question marks in the set too. Then the set is of no use.
  return condition + " AND (" + wholeText + " NOT LIKE " + patternOfSet(others) + " OR '?' LIKE " + patternOfSet(others) + ")";
}

}  // namespace

bool mayLackLetters(const Cell& value, VnValueType type) {
  return type == VnValueType::character && !value.isNull() && mbcs::find(value.text(), '?') != mbcs::npos;
}

// The pattern takes any character for a question mark. A second one then refuses those that the code page has, which are looked for in all
// these places at once, because the list is long.
std::string lookalikeCondition(const std::string& columnName, std::string_view text, bool hasUnicode) {
  // The greatest length of an nvarchar, and of a pattern.
  constexpr std::size_t maxUnicodeLength = 4000;
  constexpr std::size_t maxPatternLength = maxUnicodeLength;
  constexpr std::size_t longestPatternOfCharacter = 3;
  constexpr int maxTextLength = 8000;
  constexpr int maxPartsOfExpression = 50;

  // An emoji has become two question marks. Whether it counts as two characters depends on the collation; in this one it does.
  text = vm::trimTrailingBlanks(text);
  const bool isBinary = hasUnicode && text.size() <= maxUnicodeLength / 3;
  std::string value = "RTRIM(" + columnName + ")";
  if (isBinary) value = "CONVERT(nvarchar(4000), " + value + ") COLLATE Latin1_General_BIN";

  // Further patterns are for the rest of the text.
  std::string matches;
  std::string pattern;
  int patternStart = 1;
  std::string conditions;
  std::string parts;
  int partCount = 0;
  int position = 0;
  int firstQuestionMark = 0;
  const auto endPart = [&] {
    if (!firstQuestionMark) return;
    parts += (parts.empty() ? "" : " + ") + ("SUBSTRING(" + value) + ", " + std::to_string(firstQuestionMark) + ", " +
             std::to_string(position - firstQuestionMark) + ")";
    firstQuestionMark = 0;
    partCount++;
  };
  const auto endCondition = [&] {
    if (!parts.empty()) conditions += foreignCondition(std::exchange(parts, {}), /*ignoresCase=*/!isBinary);
    partCount = 0;
  };

  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    if (pattern.size() + longestPatternOfCharacter > maxPatternLength) {
      matches += "SUBSTRING(" + value + ", " + std::to_string(patternStart) + ", " + std::to_string(position + 1 - patternStart) +
                 ") LIKE " + stringLiteral(pattern) + " AND ";
      pattern.clear();
      patternStart = position + 1;
    }
    position++;
    const std::string_view character = text.substr(offset, mbcs::charSize(text, offset));
    if (character == "?") {
      if (!firstQuestionMark) firstQuestionMark = position;
      pattern += '_';
      continue;
    }
    endPart();
    if (partCount == maxPartsOfExpression) endCondition();
    const bool isWildcard = character == "%" || character == "_" || character == "[";
    pattern += isWildcard ? "[" + std::string(character) + "]" : std::string(character);
  }
  position++;
  endPart();
  endCondition();
  const std::string rest =
      matches.empty() ? value : "SUBSTRING(" + value + ", " + std::to_string(patternStart) + ", " + std::to_string(maxTextLength) + ")";
  return matches + rest + " LIKE " + stringLiteral(pattern) + conditions;
}

bool checkKeyHasItsLetters(VnInstance& vantile, Transaction& database, const RowSqlBuilder& builder, const Rows& rows, const Row& row) {
  const RowSqlBuilder::Lookalikes lookalikes = builder.lookalikesOf(rows, row);
  if (lookalikes.clauses.empty()) return true;

  const std::optional<double> count = callForeign(vantile, [&] { return countRows(database, lookalikes.clauses); });
  if (count && *count > 0)
    database.fail(dbFailed, message(Message::keyLacksLetters, {lookalikes.key, long(platform::CodePage::active().number())}));
  return count && *count == 0;
}

}  // namespace vn
