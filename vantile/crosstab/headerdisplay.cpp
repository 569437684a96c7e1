#include "vantile/crosstab/headerdisplay.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/headers.h"
#include "vantile/crosstab/words.h"
#include "vantile/record/checkboxvalues.h"
#include "vantile/record/codetabletext.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/store/row.h"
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

// Returns the function that turns a header into a value of this type, or an empty text for texts.
std::string_view conversionTo(VnValueType type) {
  if (isNumericType(type)) return "number";
  if (type == VnValueType::dateTime) return "datetime";
  return type == VnValueType::date ? "date" : type == VnValueType::time ? "time" : "";
}

// `displayOfOthers` is the expression for a value that is not in the code table. It can be empty.
std::string codeExpression(const std::string& header, std::string_view codes, const std::string& displayOfOthers) {
  std::string cases;
  for (const CodeTableEntry& code : parseCodeTable(codes))
    cases += " when " + literalOf(code.valueText()) + " then " + literalOf(asHeading(code.displayText()));
  if (!displayOfOthers.empty()) cases += " else " + displayOfOthers;
  return "case(" + header + cases + ")";
}

// Returns an empty text if the format is empty or invalid.
std::string formatExpression(const std::string& header, std::string_view mask, VnValueType type) {
  // A text is not converted, but still in parentheses, by which it is recognized as a part of the heading.
  const std::string conversion(conversionTo(type));
  const DisplayFormat::Kind kind = conversion.empty()    ? DisplayFormat::Kind::text
                                   : isNumericType(type) ? DisplayFormat::Kind::number
                                                         : DisplayFormat::Kind::dateTime;
  const std::optional<DisplayFormat> format = DisplayFormat::compile(kind, mask);
  if (!format) return {};

  std::string converted = header;
  if (conversion.empty()) converted = asHeading(header);
  if (isNumericType(type)) converted = numberForEveryUser(header);

  // The header of null is empty, but would be converted to 0.
  const std::string textOfNull = literalOf(asHeading(format->formatNull().text));
  return "if(" + quoteWithTildes(header, quoteAndTilde) + " = \"\", " + textOfNull + ", string(" + conversion + "(" +
         quoteWithTildes(converted, quoteAndTilde) + "), " + literalOf(mask) + "))";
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

}  // namespace

// In the code table of a check box, all values have the text of the box, which a heading cannot tell apart.
ValueDisplay displayOf(const VnColumn& column) {
  ValueDisplay display;
  const std::vector<CodeTableEntry> codes = parseCodeTable(column.values);
  const auto hasText = [](const CodeTableEntry& code) { return !vm::trimSurroundingBlanks(code.displayText()).empty(); };
  if (!hasCodeTableOfCheckBox(column) && std::ranges::any_of(codes, hasText)) display.codes = column.values;

  const auto* const object = cast<VnColumnObject>(column.object);
  if (object && object->format && !object->format->expression) display.format = object->format->constant();
  if (vm::equalsIgnoringAsciiCase(display.format, "[general]")) display.format.clear();
  return display;
}

std::string headerExpression(const ValueDisplay& display, VnValueType type, const std::string& header) {
  std::string formatted = formatExpression(header, display.format, type);
  if (display.codes.empty()) return formatted;

  const std::string literal = quoteWithTildes(header, quoteAndTilde);
  if (formatted.empty() && isDateTimeType(type)) formatted = "string(" + std::string(conversionTo(type)) + "(" + literal + "))";
  return codeExpression(literal, display.codes, formatted);
}

std::string numberForEveryUser(const std::string& header) {
  const std::size_t point = header.find_first_of(".,");
  if (point == header.npos) return header;

  const std::size_t exponentStart = std::min(header.find('E', point), header.size());
  const int exponent = vm::parseExponent(header.substr(exponentStart), std::numeric_limits<double>::max_exponent10).value_or(0);
  const std::string decimals = header.substr(point + 1, exponentStart - point - 1);
  return header.substr(0, point) + decimals + "E" + std::to_string(exponent - int(decimals.size()));
}

std::optional<std::string> headerInCodes(std::string_view codes, VnColumnType type, const std::string& header, bool isNull) {
  const std::optional<DbValue> value = isNull ? std::nullopt : valuesOfHeaders({header}, type).front();
  if (!isNull && !value) return std::nullopt;

  VnColumn column;
  column.type = type;
  column.values = codes;
  const CodeTable table(column);
  const std::optional<int> entry = table.findValue(value ? cellOf(*value) : Cell());
  return entry ? std::optional(table.entry(*entry).valueText()) : std::nullopt;
}

ValueDisplay displayReadFrom(std::string_view headerExpression) {
  vm::Tokenizer tokens(headerExpression);
  ValueDisplay display;
  if (tokens.take(TokenKind::word, "case") && tokens.take(TokenKind::openParen) && tokens.take(TokenKind::string))
    display.codes = readCodes(tokens);

  // The format follows the conversion, which ends with the first parenthesis before a comma.
  while (tokens.peek().kind != TokenKind::end) {
    if (!tokens.take(TokenKind::closeParen))
      tokens.next();
    else if (tokens.take(TokenKind::symbol, ",")) {
      display.format = takeLiteral(tokens);
      break;
    }
  }
  return display;
}

}  // namespace vn::crosstab
