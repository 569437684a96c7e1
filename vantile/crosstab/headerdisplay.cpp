#include "vantile/crosstab/headerdisplay.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "hostapi/formats/displayformat.h"
#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/words.h"
#include "vantile/record/codetabletext.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn::crosstab {

namespace {

using vm::DisplayFormat;
using vm::TokenKind;

// An at sign inside a literal would begin a placeholder.
std::string literalOf(std::string_view text) {
  std::string literal = "\"";
  std::size_t copied = 0;
  for (std::size_t sign = mbcs::find(text, '@'); sign != mbcs::npos; sign = mbcs::find(text, '@', copied)) {
    const std::string before = quoteWithTildes(text.substr(copied, sign - copied), quoteAndTilde);
    literal.append(before, 1) += " + char(64) + \"";
    copied = sign + 1;
  }
  return literal.append(quoteWithTildes(text.substr(copied), quoteAndTilde), 1);
}

// Reads what `literalOf` has written.
std::string takeLiteral(vm::Tokenizer& tokens) {
  std::string text;
  do {
    if (const auto part = tokens.take(TokenKind::string)) {
      text += part->text;
    } else if (tokens.take(TokenKind::word, "char")) {
      while (!tokens.take(TokenKind::closeParen) && tokens.peek().kind != TokenKind::end) tokens.next();
      text += '@';
    }
  } while (tokens.take(TokenKind::symbol, "+"));
  return text;
}

std::string codeExpression(const std::string& header, std::string_view codes) {
  std::string cases;
  for (const CodeTableEntry& code : parseCodeTable(codes))
    cases += " when " + literalOf(code.valueText()) + " then " + literalOf(asHeading(code.displayText()));
  return "case(" + header + cases + ")";
}

std::string readCodes(vm::Tokenizer& tokens) {
  std::vector<CodeTableEntry> codes;
  while (tokens.take(TokenKind::word, "when")) {
    const std::string value = takeLiteral(tokens);
    if (!tokens.take(TokenKind::word, "then")) return {};
    codes.push_back({textOfHeading(takeLiteral(tokens)), value});
  }
  return formatCodeTable(codes);
}

// Returns the function that turns a header into a value of this type, or an empty text for texts.
std::string_view conversionTo(VnValueType type) {
  if (isNumericType(type)) return "number";
  if (type == VnValueType::dateTime) return "datetime";
  return type == VnValueType::date ? "date" : type == VnValueType::time ? "time" : "";
}

}  // namespace

// The code table of a check box has no texts.
ValueDisplay displayOf(const VnColumn& column) {
  ValueDisplay display;
  const std::vector<CodeTableEntry> codes = parseCodeTable(column.values);
  const auto hasText = [](const CodeTableEntry& code) { return !vm::trimSurroundingBlanks(code.displayText()).empty(); };
  if (std::ranges::any_of(codes, hasText)) display.codes = column.values;

  const auto* const object = cast<VnColumnObject>(column.object);
  if (object && object->format && !object->format->expression) display.format = object->format->constant();
  if (vm::equalsIgnoringAsciiCase(display.format, "[general]")) display.format.clear();
  return display;
}

std::string headerExpression(const ValueDisplay& display, VnValueType type, const std::string& header) {
  const std::string literal = quoteWithTildes(header, quoteAndTilde);
  if (!display.codes.empty()) return codeExpression(literal, display.codes);

  // A text is not converted, but still in parentheses, by which it is recognized as a part of the heading.
  const std::string conversion(conversionTo(type));
  const DisplayFormat::Kind kind = conversion.empty()    ? DisplayFormat::Kind::text
                                   : isNumericType(type) ? DisplayFormat::Kind::number
                                                         : DisplayFormat::Kind::dateTime;
  const std::optional<DisplayFormat> format = DisplayFormat::compile(kind, display.format);
  if (!format) return {};

  // The header of null is empty, but would be converted to 0.
  const std::string textOfNull = literalOf(asHeading(format->formatNull().text));
  const std::string value = conversion.empty() ? quoteWithTildes(asHeading(header), quoteAndTilde) : literal;
  return "if(" + literal + " = \"\", " + textOfNull + ", string(" + conversion + "(" + value + "), " + literalOf(display.format) + "))";
}

ValueDisplay displayReadFrom(std::string_view headerExpression) {
  vm::Tokenizer tokens(headerExpression);
  if (tokens.take(TokenKind::word, "case") && tokens.take(TokenKind::openParen) && tokens.take(TokenKind::string))
    return {.codes = readCodes(tokens)};

  // The format follows the conversion, which ends with the first parenthesis before a comma.
  while (tokens.peek().kind != TokenKind::end) {
    if (!tokens.take(TokenKind::closeParen))
      tokens.next();
    else if (tokens.take(TokenKind::symbol, ","))
      return {.format = takeLiteral(tokens)};
  }
  return {};
}

}  // namespace vn::crosstab
