#include "vantile/crosstab/substitution.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>

#include "hostapi/formats/number.h"
#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/headerdisplay.h"
#include "vantile/crosstab/words.h"
#include "vantile/record/columns.h"
#include "vantile/record/instance.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn::crosstab {

namespace {

// "@name" stands for the level with that expression. Any other placeholder stands for the level of its header band, where there is one.
std::size_t levelOfPlaceholder(std::string_view placeholder, const Substitution& substitution, const VnBand& band) {
  for (std::size_t level = 0; level < substitution.placeholders.size() && placeholder != anyLevelPlaceholder; level++)
    if (mbcs::compareNoCase(substitution.placeholders[level], placeholder) == 0) return level;

  const bool isBandOfLevel = band.kind == VnBand::header && band.index > 0;
  return isBandOfLevel ? std::min(std::size_t(band.index - 1), substitution.innermostLevel) : substitution.innermostLevel;
}

// A placeholder reaches from an at sign to the next blank. Each is replaced by `replacement(placeholder)`.
template <class Replacement>
std::string replacePlaceholders(std::string_view text, Replacement replacement) {
  std::string result;
  std::size_t copied = 0;
  for (std::size_t begin = mbcs::find(text, '@'); begin != mbcs::npos; begin = mbcs::find(text, '@', copied)) {
    const std::size_t end = std::min(text.find(' ', begin), text.size());
    result.append(text, copied, begin - copied).append(replacement(text.substr(begin, end - begin)));
    copied = end;
  }
  return result.append(text, copied);
}

// Returns the function whose first argument is the last of the tokens, as in date("@sold"), or an empty text.
std::string functionOfArgument(std::span<const Token> tokens) {
  constexpr std::size_t tokensOfCall = 3;
  if (tokens.size() < tokensOfCall) return {};

  const std::span<const Token> call = tokens.last(tokensOfCall);
  return call[1].kind == TokenKind::openParen ? mbcs::lower(call[0].text) : std::string();
}

// Rewrites the attributes of one object or other record.
class AttributeRewriter {
 public:
  // `designed` is null for a record that is no object.
  AttributeRewriter(const Substitution& substitution, const VnObject* designed, AttributePool& attributes)
      : substitution_(substitution), designed_(designed), attributes_(attributes) {}

  void rewrite(const PropertyTable& table, Record& record) const;
  std::string rewriteExpression(std::string_view text, bool replacesPlaceholders) const;

 private:
  template <AttrKind Kind>
  void rewrite(Attr<Kind>& attr, std::string_view keyword) const;

  std::size_t levelOf(std::string_view placeholder) const { return levelOfPlaceholder(placeholder, substitution_, *designed_->band); }

  std::string renamed(std::string_view word) const;
  bool isDisplayedAsHeading(std::span<const Token> tokens) const;
  std::string codesOfHeading(std::string_view text, std::span<const Token> tokens) const;
  std::string literalWithHeaders(std::string_view text, std::span<const Token> tokens) const;
  std::string captionExpression(std::string_view text) const;

  const Substitution& substitution_;
  const VnObject* const designed_;
  AttributePool& attributes_;
};

// A word may go on behind the name, as in "amount.original".
std::string AttributeRewriter::renamed(std::string_view word) const {
  const std::string_view name = word.substr(0, word.find('.'));
  const auto found = substitution_.names.find(mbcs::lower(name));
  return found == substitution_.names.end() ? std::string(word) : found->second + std::string(word.substr(name.size()));
}

// Returns whether the last of the tokens is a literal that a heading displays in a format, as string(("@city"), "[general]") does.
bool AttributeRewriter::isDisplayedAsHeading(std::span<const Token> tokens) const {
  constexpr std::size_t tokensOfCall = 4;
  if (!cast<VnText>(designed_) || tokens.size() < tokensOfCall) return false;

  const std::span<const Token> call = tokens.last(tokensOfCall);
  return mbcs::lower(call[0].text) == "string" && call[1].kind == TokenKind::openParen && call[2].kind == TokenKind::openParen;
}

// Returns the code table if the last of the tokens is a literal that a heading looks up there, as case("@city" when "G" then "Graz") does.
std::string AttributeRewriter::codesOfHeading(std::string_view text, std::span<const Token> tokens) const {
  constexpr std::size_t tokensOfCall = 3;
  return cast<VnText>(designed_) && tokens.size() >= tokensOfCall ? displayReadFrom(text.substr(tokens.last(tokensOfCall)[0].begin)).codes
                                                                  : std::string();
}

// The literal is the last of the tokens that have been read from `text`. In crosstabsum(1, 2, "@sold") the whole of it stands for the
// header of the level before it.
std::string AttributeRewriter::literalWithHeaders(std::string_view text, std::span<const Token> tokens) const {
  constexpr std::size_t tokensOfCall = 7;
  constexpr std::size_t levelToken = 4;
  const Headers& headers = substitution_.key.headers;
  if (tokens.size() >= tokensOfCall) {
    const std::span<const Token> call = tokens.last(tokensOfCall);
    const int level = call[levelToken].kind == TokenKind::integer ? vm::parseLeadingInteger(call[levelToken].text) : 0;
    const bool isCrosstabCall = mbcs::lower(call[0].text).starts_with("crosstab") && call[1].kind == TokenKind::openParen;
    if (isCrosstabCall && level >= 1 && level <= std::ssize(headers))
      return subtotalHeader(headers, headers.size() - std::size_t(level), substitution_.key.joining);
  }

  // A conversion finds the same day or number when another user opens the definition. Other expressions may show or compare the text.
  const std::string function = functionOfArgument(tokens);
  const bool isDateTime = function == "date" || function == "datetime" || function == "time";
  const Headers& texts = isDateTime ? headers : substitution_.key.userHeaders;
  const bool isDisplayed = isDisplayedAsHeading(tokens);
  const std::string codes = codesOfHeading(text, tokens);
  return replacePlaceholders(tokens.back().text, [&](std::string_view placeholder) {
    const std::size_t level = levelOf(placeholder);
    const auto code = codes.empty()
                          ? std::nullopt
                          : headerInCodes(codes, substitution_.levelTypes[level], headers[level], substitution_.key.isNull(level));
    if (code) return *code;
    if (function == "number" && isNumericType(substitution_.levelTypes[level].type)) return numberForEveryUser(headers[level]);
    return isDisplayed ? asHeading(texts[level]) : texts[level];
  });
}

// Returns an expression that displays a text with placeholders, or an empty text if all users read the same captions in it.
std::string AttributeRewriter::captionExpression(std::string_view text) const {
  const auto escaped = [](std::string_view literal) {
    const std::string quoted = quoteWithTildes(literal, quoteAndTilde);
    return quoted.substr(1, quoted.size() - 2);
  };
  bool dependsOnUser = false;
  const std::string terms = replacePlaceholders(escaped(text), [&](std::string_view placeholder) {
    const std::size_t level = levelOf(placeholder);
    const std::string& expression = substitution_.key.captionExpressions[level];
    if (expression.empty()) return escaped(asHeading(substitution_.key.captions[level]));
    dependsOnUser = true;
    return "\" + " + expression + " + \"";
  });
  if (!dependsOnUser) return {};

  // A placeholder at the beginning or the end leaves an empty literal there.
  constexpr std::string_view emptyStart = "\"\" + ";
  constexpr std::string_view emptyEnd = " + \"\"";
  std::string expression = "\"" + terms + "\"";
  if (expression.starts_with(emptyStart)) expression.erase(0, emptyStart.size());
  if (expression.ends_with(emptyEnd)) expression.resize(expression.size() - emptyEnd.size());
  return expression;
}

std::string AttributeRewriter::rewriteExpression(std::string_view text, bool replacesPlaceholders) const {
  std::string result;
  std::vector<Token> seen;
  Tokenizer tokens(text);
  for (Token token = tokens.next(); token.kind != TokenKind::end; token = tokens.next()) {
    result += tokens.slice(seen.empty() ? 0 : seen.back().end, token.begin);
    seen.push_back(token);

    const int column = token.kind == TokenKind::columnNumber ? vm::parseLeadingInteger(token.text) : 0;
    const auto renumbered = column > 0 ? substitution_.names.find("#" + std::to_string(column)) : substitution_.names.end();
    if (renumbered != substitution_.names.end()) {
      result += renumbered->second;
    } else if (token.kind == TokenKind::word && tokens.peek().kind != TokenKind::openParen) {
      result += renamed(token.text);
    } else if (column > substitution_.rowColumnCount) {
      result += "#" + std::to_string(column + substitution_.columnShift);
    } else if (token.kind == TokenKind::string && replacesPlaceholders && mbcs::find(token.text, '@') != mbcs::npos) {
      result += quoteWithTildes(literalWithHeaders(text, seen), quoteAndTilde);
    } else {
      result += tokens.slice(token.begin, token.end);
    }
  }
  return result.append(text, seen.empty() ? 0 : seen.back().end);
}

// Only what an object displays has placeholders: the text of a text object, and the expression of a computed field.
template <AttrKind Kind>
void AttributeRewriter::rewrite(Attr<Kind>& attr, std::string_view keyword) const {
  if (!attr) return;

  const bool isDisplayed =
      !substitution_.key.headers.empty() && (keyword == "expression" || (keyword == "text" && cast<VnText>(designed_)));
  const std::string_view source = attr->source;
  const std::size_t constantSize = isExpressionOnly(Kind) ? 0 : std::min(source.find('\t'), source.size());

  // An expression that has not compiled is tried again, because the column that it names may have come back.
  const bool mayHaveExpression = attr->expression || (!isExpressionOnly(Kind) && constantSize < source.size());
  if (!mayHaveExpression && !isDisplayed) return;

  std::string text(source.substr(0, constantSize));
  if (isDisplayed)
    text = replacePlaceholders(text,
                               [&](std::string_view placeholder) { return asHeading(substitution_.key.captions[levelOf(placeholder)]); });

  const bool isConstant = !isExpressionOnly(Kind) && constantSize == source.size();
  const std::string caption = isDisplayed && isConstant ? captionExpression(source) : std::string();
  text += caption.empty() ? rewriteExpression(source.substr(constantSize), isDisplayed) : "\t" + caption;
  attr = Attr<Kind>(attributes_.intern(Kind, std::move(text)));
}

void AttributeRewriter::rewrite(const PropertyTable& table, Record& record) const {
  for (const std::size_t index : table.attributes()) {
    const PropertyEntry& entry = table.entries()[index];
    Record* const holder = entry.holderIn(record);
    if (!holder) continue;

    entry.visitMember([&]<class T>(T Record::*member) {
      if constexpr (std::is_base_of_v<VnAttr, T>) rewrite(holder->*member, entry.name);
    });
  }
}

}  // namespace

int placeholderLevelIn(const VnText& designed, const Substitution& substitution) {
  int innermost = -1;
  if (!designed.text) return innermost;

  replacePlaceholders(designed.text->constant(), [&](std::string_view placeholder) {
    innermost = std::max(innermost, int(levelOfPlaceholder(placeholder, substitution, *designed.band)));
    return placeholder;
  });
  return innermost;
}

std::unique_ptr<VnObject> adaptedCopy(const VnObject& designed, const Substitution& substitution, AttributePool& attributes) {
  std::unique_ptr<VnObject> copy = designed.clone();
  AttributeRewriter(substitution, &designed, attributes).rewrite(propertiesOf(copy->type), *copy);
  return copy;
}

std::string renameColumns(std::string_view text, std::unordered_map<std::string, std::string> names) {
  constexpr int allColumns = std::numeric_limits<int>::max();
  AttributePool unused;
  const Substitution substitution{.names = std::move(names), .rowColumnCount = allColumns};
  return AttributeRewriter(substitution, nullptr, unused).rewriteExpression(text, /*replacesPlaceholders=*/false);
}

bool namesColumns(std::string_view expression, const std::unordered_map<std::string, std::string>& names) {
  return renameColumns(expression, names) != expression;
}

bool namesColumns(const PropertyTable& table, const Record& record, const std::unordered_map<std::string, std::string>& names) {
  return std::ranges::any_of(table.attributes(), [&](std::size_t index) {
    const PropertyEntry& entry = table.entries()[index];
    const Record* const holder = entry.holderIn(record);
    bool found = false;
    if (!holder) return found;

    entry.visitMember([&]<class T>(T Record::*member) {
      if constexpr (std::is_base_of_v<VnAttr, T>) {
        const VnAttr& attr = holder->*member;
        found = attr && namesColumns(std::string_view(attr->source).substr(attr->constantSize), names);
      }
    });
    return found;
  });
}

void renewExpressions(const PropertyTable& table, Record& record, AttributePool& attributes, const Substitution& substitution) {
  AttributeRewriter(substitution, nullptr, attributes).rewrite(table, record);
}

}  // namespace vn::crosstab
