#include "vantile/expr/attributepool.h"

#include <algorithm>
#include <utility>

#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

// The types that list items and sort keys may have.
constexpr TypeSet listItemTypes = comparableTypes | typeBit(ResultType::boolean);

// The text of these kinds is a constant, optionally followed by a tab and an expression. The text of the others is just an expression.
constexpr bool beginsWithConstant(AttrKind kind) {
  return kind != AttrKind::number && kind != AttrKind::condition && kind != AttrKind::any && kind != AttrKind::list;
}

constexpr bool isIntegerKind(AttrKind kind) {
  return kind == AttrKind::integer || kind == AttrKind::horizontal || kind == AttrKind::vertical;
}

// What an attribute demands of its expression.
Parameter requirementOf(AttrKind kind) {
  switch (kind) {
    case AttrKind::integer:
    case AttrKind::horizontal:
    case AttrKind::vertical:
    case AttrKind::number:
      return {typeBit(ResultType::number), Message::numberExpected};
    case AttrKind::boolean:
    case AttrKind::condition:
      return {typeBit(ResultType::boolean), Message::booleanExpected};
    case AttrKind::text:
    case AttrKind::format:
    case AttrKind::pointer:
      return {typeBit(ResultType::text), Message::stringExpected};
    case AttrKind::dateTime:
      return {typeBit(ResultType::date), Message::dateTimeExpected};
    default:
      return {allTypes & ~typeBit(ResultType::unknown), Message::bitmapExpected};
  }
}

// Sets `value.number` for the kinds that have a numeric constant. Returns noError, or the error if the constant is no number.
Message parseConstant(AttrKind kind, AttrValue& value) {
  if (kind == AttrKind::boolean) {
    const std::string word = mbcs::lower(value.constant());
    value.number = word == "yes" || word == "true" || word == "1";
  } else if (isIntegerKind(kind)) {
    // Definitions made on this computer may hold a number in the user's notation.
    auto number = vm::parseNumber(vm::ProgramText(value.constant()));
    if (!number) number = vm::parseNumber(vm::UserText(value.constant()));
    if (!number) return Message::numberExpected;
    value.number = toInt(*number);
  }
  return noError;
}

std::string sourceSince(Tokenizer& tokens, std::size_t begin) {
  return std::string(vm::trimSurroundingBlanks(tokens.slice(begin, tokens.position())));
}

// Parses expressions separated by commas. Each is wrapped in an item node that remembers its source text.
ParseResult parseList(std::string_view text, const NameResolver& names) {
  Tokenizer tokens(text);
  Expression list{.operation = &operationWithCode(OpCode::list), .name = std::string(text)};
  while (tokens.peek().kind != TokenKind::end) {
    const std::size_t begin = tokens.position();
    const ParseResult parsed = parseLeadingExpression(tokens, names);
    if (parsed.outcome() == ParseOutcome::failed) return parsed;
    if (parsed.outcome() == ParseOutcome::empty) return ParseResult::failed(Message::invalidExpression);

    const ExpressionPtr& value = parsed.expression();
    if (!isInSet(value->type(), listItemTypes)) return ParseResult::failed(Message::bitmapExpected);

    Expression item{.operation = &operationOfKind(NodeKind::listItem, value->type()),
                    .operands = {value},
                    .name = sourceSince(tokens, begin),
                    .height = value->height + 1};
    list.height = std::max(list.height, item.height + 1);
    list.operands.push_back(std::make_shared<const Expression>(std::move(item)));

    if (!tokens.take(TokenKind::symbol, ",") && tokens.peek().kind != TokenKind::end)
      return ParseResult::failed(Message::invalidExpression);
  }
  return list.operands.empty() ? ParseResult::empty() : ParseResult::compiled(std::make_shared<const Expression>(std::move(list)));
}

ParseResult parseAttributeExpression(AttrKind kind, std::string_view text, const NameResolver& names) {
  if (kind == AttrKind::list) return parseList(text, names);

  const ParseResult parsed = parseExpression(text, names);
  if (parsed.outcome() != ParseOutcome::compiled) return parsed;

  const Parameter requirement = requirementOf(kind);
  return requirement.accepts(parsed.expression().get(), nullptr) ? parsed : ParseResult::failed(requirement.mismatchError);
}

struct ParsedSortKey {
  std::string source;
  ExpressionPtr expression;
  bool descending;
};

// Removes the leading characters that satisfy the predicate from `text`, and returns them.
template <class Predicate>
std::string_view takeWhile(std::string_view& text, Predicate predicate) {
  const std::string_view taken(text.begin(), std::ranges::find_if_not(text, predicate));
  text.remove_prefix(taken.size());
  return taken;
}

bool isColumnNameCharacter(char c) { return mbcs::isAlnum(c) || c == '_' || c == '$' || !vm::isAscii(c); }

// Takes a column name or number and its direction letter from the start of `text`, which is not empty.
std::optional<ParsedSortKey> takeColumnSortKey(std::string_view& text, const NameResolver& names) {
  constexpr std::size_t maxNumberDigits = 5;
  std::string source;
  std::optional<NameResolver::Column> column;
  if (vm::isDigit(text.front())) {
    const std::string_view digits = takeWhile(text, vm::isDigit);
    source = "#" + std::string(digits);
    if (digits.size() <= maxNumberDigits) column = names.findColumn(vm::parseLeadingInteger(digits));

    // The key goes by the column's name, unless that name would find another column.
    const auto namesake = column ? names.findColumn(mbcs::lower(column->name)) : std::nullopt;
    if (namesake && namesake->number == column->number) source = columnReferenceText(column->name, column->number);
  } else {
    source = takeWhile(text, isColumnNameCharacter);
    takeWhile(text, [](char c) { return c == ' '; });
    column = names.findColumn(mbcs::lower(source));
  }
  if (!column || column->type == VnValueType::blob || text.empty()) return std::nullopt;

  const char direction = vm::asciiLower(text.front());
  if (direction != 'a' && direction != 'd') return std::nullopt;
  text.remove_prefix(1);
  return ParsedSortKey{source, parseExpression(source, names).expression(), direction == 'd'};
}

// This form needs no separators ("name Aqty D"), so it cannot be split by the tokenizer.
std::optional<std::vector<ParsedSortKey>> parseColumnSortKeys(std::string_view text, const NameResolver& names) {
  std::vector<ParsedSortKey> keys;
  while (true) {
    takeWhile(text, [](char c) { return mbcs::isSpace(c) || c == ','; });
    if (text.empty()) return keys;

    auto key = takeColumnSortKey(text, names);
    if (!key) return std::nullopt;
    keys.push_back(std::move(*key));
  }
}

std::optional<std::vector<ParsedSortKey>> parseExpressionSortKeys(std::string_view text, const NameResolver& names) {
  std::vector<ParsedSortKey> keys;
  Tokenizer tokens(text);
  do {
    const std::size_t begin = tokens.position();
    const ParseResult key = parseLeadingExpression(tokens, names);
    if (key.outcome() != ParseOutcome::compiled || !isInSet(key.expression()->type(), listItemTypes)) return std::nullopt;
    std::string source = sourceSince(tokens, begin);

    const bool descending = tokens.take(TokenKind::word, "d") || tokens.take(TokenKind::word, "descending");
    if (!descending && !tokens.take(TokenKind::word, "a")) tokens.take(TokenKind::word, "ascending");
    keys.push_back({std::move(source), key.expression(), descending});
  } while (tokens.take(TokenKind::symbol, ","));

  if (tokens.peek().kind != TokenKind::end) return std::nullopt;
  return keys;
}

}  // namespace

std::shared_ptr<const AttrValue> AttributePool::intern(AttrKind kind, std::string source) {
  const auto [entry, isNew] = valuesBySource_[std::size_t(kind)].try_emplace(std::move(source));
  auto& [text, value] = *entry;
  if (!isNew) return value;

  value = std::make_shared<AttrValue>(AttrValue{.source = text});
  bool hasExpression = true;
  Message error = noError;
  if (beginsWithConstant(kind)) {
    value->constantSize = std::min(text.find('\t'), text.size());
    hasExpression = value->constantSize < text.size();
    error = parseConstant(kind, *value);
  }
  if (hasExpression || error != noError) pending_.push_back({kind, value, error});
  return value;
}

std::shared_ptr<const AttrValue> AttributePool::intern(AttrKind kind, std::string source, ExpressionPtr compiled) {
  auto& value = valuesBySource_[std::size_t(kind)][source];
  if (!value) value = std::make_shared<AttrValue>(AttrValue{.source = std::move(source)});
  if (!value->expression) value->expression = std::move(compiled);
  return value;
}

std::string_view AttributePool::PendingValue::expressionText() const {
  const std::string_view source = value->source;
  const std::size_t begin = beginsWithConstant(kind) ? value->constantSize + 1 : 0;
  return source.substr(std::min(begin, source.size()));
}

ParseOutcome AttributePool::compile(PendingValue& pending, const NameResolver& names) {
  AttrValue& value = *pending.value;
  if (value.expression) return ParseOutcome::compiled;

  const bool hasInvalidConstant = isIntegerKind(pending.kind) && isNull(value.number);
  if (hasInvalidConstant) return ParseOutcome::failed;

  const ParseResult parsed = parseAttributeExpression(pending.kind, pending.expressionText(), names);
  pending.error = parsed.error();
  value.expression = parsed.expression();
  return parsed.outcome();
}

ParseOutcome AttributePool::compilePending(const NameResolver& names) {
  bool hasEmpty = false;
  const auto tryCompile = [&](PendingValue& pending) {
    const ParseOutcome outcome = compile(pending, names);
    hasEmpty |= outcome == ParseOutcome::empty;
    return outcome != ParseOutcome::failed;
  };

  // A computed field compiles only after the fields that it names, so the passes repeat while they make progress. Going forwards and
  // backwards in turn resolves a chain in one round, in whichever direction it was written.
  while (!pending_.empty()) {
    const std::size_t countBefore = pending_.size();
    std::erase_if(pending_, tryCompile);
    for (std::size_t i = pending_.size(); i-- > 0;) {
      if (tryCompile(pending_[i])) pending_.erase(pending_.begin() + i);
    }
    if (pending_.size() == countBefore) return ParseOutcome::failed;
  }
  return hasEmpty ? ParseOutcome::empty : ParseOutcome::compiled;
}

Message AttributePool::firstError() const { return pending_.empty() ? noError : pending_.front().error; }

std::string_view AttributePool::firstInvalidExpression() const {
  return pending_.empty() ? std::string_view() : pending_.front().expressionText();
}

void AttributePool::useDefaultsForErrors() {
  for (const PendingValue& pending : pending_) {
    const bool defaultsToTrue = pending.kind == AttrKind::boolean || pending.kind == AttrKind::condition;
    pending.value->constantSize = 0;
    pending.value->number = defaultsToTrue ? 1 : 0;
  }
  pending_.clear();
}

std::optional<VnSortList> parseSort(AttributePool& pool, std::string_view text, const NameResolver& names) {
  auto keys = parseColumnSortKeys(text, names);
  if (!keys) keys = parseExpressionSortKeys(text, names);
  if (!keys) return std::nullopt;
  if (keys->empty()) return VnSortList();

  VnSortList list{std::string(text), {}};
  for (const ParsedSortKey& key : *keys)
    list.keys.push_back({AnyAttr(pool.intern(AttrKind::any, key.source, key.expression)), key.descending});
  return list;
}

}  // namespace vn
