#include "vantile/crosstab/substitution.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <type_traits>

#include "hostapi/formats/number.h"
#include "hostapi/quoting.h"
#include "hostapi/tokenizer.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/words.h"
#include "vantile/record/instance.h"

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

// Rewrites the attributes of one object or other record.
class AttributeRewriter {
 public:
  // `designed` is null for a record that is no object.
  AttributeRewriter(const Substitution& substitution, const VnObject* designed, AttributePool& attributes)
      : substitution_(substitution), designed_(designed), attributes_(attributes) {}

  void rewrite(const PropertyTable& table, Record& record) const;

 private:
  template <AttrKind Kind>
  void rewrite(Attr<Kind>& attr, std::string_view keyword) const;

  const std::string& headerFor(std::string_view placeholder) const {
    return substitution_.headers[levelOfPlaceholder(placeholder, substitution_, *designed_->band)];
  }

  std::string renamed(std::string_view word) const;
  std::string literalWithHeaders(std::span<const Token> tokens) const;
  std::string rewriteExpression(std::string_view text, bool replacesPlaceholders) const;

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

// The literal is the last of the tokens. In crosstabsum(1, 2, "@sold") the whole of it stands for the header of the level before it.
std::string AttributeRewriter::literalWithHeaders(std::span<const Token> tokens) const {
  constexpr std::size_t tokensOfCall = 7;
  constexpr std::size_t levelToken = 4;
  const Headers& headers = substitution_.headers;
  if (tokens.size() >= tokensOfCall) {
    const std::span<const Token> call = tokens.last(tokensOfCall);
    const int level = call[levelToken].kind == TokenKind::integer ? vm::parseLeadingInteger(call[levelToken].text) : 0;
    const bool isCrosstabCall = mbcs::lower(call[0].text).starts_with("crosstab") && call[1].kind == TokenKind::openParen;
    if (isCrosstabCall && level >= 1 && level <= std::ssize(headers))
      return subtotalHeader(headers, headers.size() - std::size_t(level), substitution_.joining);
  }
  return replacePlaceholders(tokens.back().text, [&](std::string_view placeholder) { return headerFor(placeholder); });
}

std::string AttributeRewriter::rewriteExpression(std::string_view text, bool replacesPlaceholders) const {
  std::string result;
  std::vector<Token> seen;
  Tokenizer tokens(text);
  for (Token token = tokens.next(); token.kind != TokenKind::end; token = tokens.next()) {
    result += tokens.slice(seen.empty() ? 0 : seen.back().end, token.begin);
    seen.push_back(token);

    const int column = token.kind == TokenKind::columnNumber ? vm::parseLeadingInteger(token.text) : 0;
    if (token.kind == TokenKind::word && tokens.peek().kind != TokenKind::openParen) {
      result += renamed(token.text);
    } else if (column > substitution_.rowColumnCount) {
      result += "#" + std::to_string(column + substitution_.columnShift);
    } else if (token.kind == TokenKind::string && replacesPlaceholders && mbcs::find(token.text, '@') != mbcs::npos) {
      result += vm::quoteWithTildes(literalWithHeaders(seen), vm::quoteAndTilde);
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

  const bool isDisplayed = !substitution_.headers.empty() && (keyword == "expression" || (keyword == "text" && cast<VnText>(designed_)));
  const std::string_view source = attr->source;
  const std::size_t constantSize = isExpressionOnly(Kind) ? 0 : std::min(source.find('\t'), source.size());

  // An expression that has not compiled is tried again, because the column that it names may have come back.
  const bool mayHaveExpression = attr->expression || (!isExpressionOnly(Kind) && constantSize < source.size());
  if (!mayHaveExpression && !isDisplayed) return;

  std::string text(source.substr(0, constantSize));
  if (isDisplayed) text = replacePlaceholders(text, [&](std::string_view placeholder) { return asHeading(headerFor(placeholder)); });
  text += rewriteExpression(source.substr(constantSize), isDisplayed);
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

void renewExpressions(const PropertyTable& table, Record& record, AttributePool& attributes) {
  AttributeRewriter({}, nullptr, attributes).rewrite(table, record);
}

}  // namespace vn::crosstab
