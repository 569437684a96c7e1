#include <algorithm>
#include <climits>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/quoting.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/parser.h"
#include "vantile/props/lookup.h"
#include "vantile/props/props.h"
#include "vantile/record/livedocument.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/window/describefunction.h"

namespace vn {

namespace {

constexpr const char* noValueMark = "?";
constexpr const char* invalidRequestMark = "!";

template <class T>
constexpr bool startsWithConstant = false;

template <AttrKind Kind>
constexpr bool startsWithConstant<Attr<Kind>> = !isExpressionOnly(Kind);

bool hasConstantAndExpression(const PropertyEntry& entry, const Record& holder) {
  return entry.visitMember([&]<class T>(T Record::*member) {
    if constexpr (startsWithConstant<T>) return holder.*member && (holder.*member)->expression;
    return false;
  });
}

bool isApplicable(const VnInstance& vantile, const PropertyOptions& options, const Record& holder) {
  if (options.has(PropertyFlag::richTextOnly) && vantile.processing != richTextStyle) return false;
  return !options.has(PropertyFlag::absentUnlessWritten) || options.writeCondition(vantile, holder);
}

PropertyValue describeDefinitionProperty(const ResolvedProperty& property) {
  const VnInstance& vantile = property.subject.vantile;
  const PropertyEntry& entry = *property.entry;

  LiveDocument* const document = liveDocumentOf(vantile);
  if (document && entry.options.has(PropertyFlag::richTextOnly)) document->fetch(*property.record, LiveDocument::RowValues::included);

  const Record* const holder = property.record ? entry.holderIn(*property.record) : nullptr;
  const bool exists = holder && isApplicable(vantile, entry.options, *holder);
  const PropertyValue text = exists ? formatProperty(vantile, entry, *property.record) : std::nullopt;
  if (!text) return entry.options.missingValue ? PropertyValue(entry.options.missingValue) : std::nullopt;

  // These two are returned in quotes, ready to be used in a modify statement.
  const bool isVantilePointer = property.record == &vantile && entry.name == "pointer";
  if (isVantilePointer || hasConstantAndExpression(entry, *holder)) return vm::quoteWithTildes(*text, vm::quoteAndTilde);
  return text;
}

// Parses the "('expression', row)" that follows "evaluate". Returns nullopt if that is invalid.
std::optional<std::string> evaluateRequest(Tokenizer& tokens, VnInstance& vantile) {
  const auto source = tokens.take(TokenKind::openParen) ? tokens.take(TokenKind::string) : std::nullopt;
  const auto row = source && tokens.take(TokenKind::symbol, ",") ? tokens.takeSignedInteger() : std::nullopt;
  if (!row || !tokens.take(TokenKind::closeParen)) return std::nullopt;

  const ParseResult parsed = parseExpression(source->text, *makeNameResolver(vantile));
  if (!parsed.expression()) return std::nullopt;

  if (hasAggregate(*parsed.expression())) fetchRemainingRows(vantile);
  Evaluation evaluation(vantile, viewOf(vantile), long(std::clamp<double>(*row, INT_MIN, INT_MAX)) - 1);
  return evaluateToText(*parsed.expression(), evaluation, vm::readableDigits);
}

// Returns nullopt if the request is invalid.
std::optional<std::string> describeNextRequest(Tokenizer& tokens, VnInstance& vantile) {
  if (tokens.take(TokenKind::word, "evaluate")) return evaluateRequest(tokens, vantile);

  const auto property = takeProperty(tokens, vantile);
  if (!property) return std::nullopt;

  const PropertyValue value = property->runtime ? property->runtime->get(property->subject) : describeDefinitionProperty(*property);
  return value.value_or(noValueMark);
}

// The expression function describe() is implemented by a module below this one, which therefore gets a pointer when the library is loaded.
const struct DescribeRegistration {
  DescribeRegistration() { setDescribeFunction(describe); }
} describeRegistration;

}  // namespace

std::optional<std::string> describe(VnInstance& vantile, std::string_view requests) {
  Tokenizer tokens(requests);
  if (tokens.peek().kind == TokenKind::end) return std::nullopt;

  std::string result;
  while (true) {
    const auto value = describeNextRequest(tokens, vantile);
    result += value.value_or(invalidRequestMark);
    if (!value || tokens.peek().kind == TokenKind::end) return result;
    result += '\n';
  }
}

}  // namespace vn
