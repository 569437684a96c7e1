#include "vantile/crosstab/headerdisplay.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/words.h"
#include "vantile/record/codetabletext.h"
#include "vantile/record/columns.h"
#include "vantile/record/objects.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn::crosstab {

namespace {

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

std::string codeDisplay(const std::string& header, const std::vector<CodeTableEntry>& codes) {
  std::string cases;
  for (const CodeTableEntry& code : codes) {
    if (code.displayText() != code.valueText())
      cases += " when " + literalOf(code.valueText()) + " then " + literalOf(asHeading(code.displayText()));
  }
  return cases.empty() ? cases : "case(" + header + cases + ")";
}

// Returns the function that turns a header into a value of this type, or an empty text for texts.
std::string_view conversionTo(VnValueType type) {
  if (isNumericType(type)) return "number";
  if (type == VnValueType::dateTime) return "datetime";
  return type == VnValueType::date ? "date" : type == VnValueType::time ? "time" : "";
}

// A format with an expression depends on the row, which a header does not have.
std::string constantFormatOf(const VnColumnObject* object) {
  if (!object || !object->format || object->format->expression) return {};

  const std::string format(object->format->constant());
  return vm::equalsIgnoringAsciiCase(format, "[general]") ? std::string() : format;
}

}  // namespace

std::string displayedCodesOf(const VnColumn& column) {
  const std::vector<CodeTableEntry> codes = parseCodeTable(column.values);
  const bool hasTexts =
      std::ranges::any_of(codes, [](const CodeTableEntry& code) { return !vm::trimSurroundingBlanks(code.displayText()).empty(); });
  return hasTexts ? column.values : std::string();
}

std::string displayExpressionOf(const VnColumn& column, const std::string& header) {
  const std::string literal = quoteWithTildes(header, quoteAndTilde);
  if (const std::string display = codeDisplay(literal, parseCodeTable(displayedCodesOf(column))); !display.empty()) return display;

  const std::string format = constantFormatOf(cast<VnColumnObject>(column.object));
  const std::string_view conversion = conversionTo(column.type.type);
  if (format.empty() || conversion.empty()) return {};

  // The header of null is empty, but would be converted to 0.
  return "if(" + literal + " = \"\", \"\", string(" + std::string(conversion) + "(" + literal + "), " + literalOf(format) + "))";
}

}  // namespace vn::crosstab
