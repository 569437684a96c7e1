#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/parser.h"
#include "vantile/props/lookup.h"
#include "vantile/props/props.h"
#include "vantile/rows/store/view.h"
#include "vantile/syntax/member.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/window/painting/windowinfo.h"

namespace vn {

namespace {

constexpr const char* noValue = "?";

template <class T>
constexpr bool hasConstant = false;
template <AttrKind Kind>
constexpr bool hasConstant<Attr<Kind>> = Kind < AttrKind::number;

bool isInTwoParts(const PropertyTable::Entry& property, const Record& record) {  // a constant and an expression
  const Record* const holder = property.holderIn(record);
  return holder && withMember(property, [&]<class T>(T Record::*member) {
           if constexpr (hasConstant<T>) return holder->*member && (holder->*member)->expression != nullptr;
           return false;
         });
}

std::string answer(const ResolvedProperty& named) {
  if (named.running) return named.running->describe(named.subject).value_or(noValue);
  const PropertyTable::Entry& property = *named.property;
  const VnInstance& vantile = named.subject.vantile;
  const bool isForeign = property.options.is(options::inDocuments) && vantile.processing != richTextStyle;
  const auto text = named.record && !isForeign ? formatProperty(vantile, property, *named.record) : std::nullopt;
  if (!text) return property.options.missing ? property.options.missing : noValue;
  const bool isPointerOfAll = named.record == &vantile && property.name == "pointer";
  return isPointerOfAll || isInTwoParts(property, *named.record) ? '"' + escapeWithTildes(*text, "\"~") + '"' : *text;
}

std::optional<std::string> evaluate(Tokenizer& in, VnInstance& vantile) {  // ("page()", 12)
  const auto text = in.take(TokenKind::openParen) ? in.take(TokenKind::string) : std::nullopt;
  const auto row = text && in.take(TokenKind::symbol, ",") ? in.takeSignedNumber(true) : std::nullopt;
  if (!row || !in.take(TokenKind::closeParen)) return {};
  const ParseResult parsed = parseExpression(text->text, *makeNameResolver(vantile));
  if (!parsed.expression()) return {};
  Evaluation at(vantile, viewOf(vantile), long(*row) - 1);
  return evaluateToText(*parsed.expression(), at);
}

std::optional<std::string> next(Tokenizer& in, VnInstance& vantile) {  // nothing: the request is wrong
  if (in.take(TokenKind::word, "evaluate")) return evaluate(in, vantile);
  const auto named = takeProperty(in, vantile);
  return named ? std::optional(answer(*named)) : std::nullopt;
}

}  // namespace

std::optional<std::string> describe(VnInstance& vantile, std::string_view requests) {
  Tokenizer in(requests);
  if (in.peek().kind == TokenKind::end) return {};
  std::string answers;
  while (true) {
    const auto answer = next(in, vantile);
    answers += answer.value_or("!");
    if (!answer || in.peek().kind == TokenKind::end) return answers;
    answers += '\n';
  }
}

static const bool isKnownToExpressions = (setDescribeFunction(describe), true);

}  // namespace vn
