#include "vantile/expr/attributepool.h"

#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

constexpr bool hasConstant(AttrKind kind) { return kind < AttrKind::number; }

struct Wanted {
  unsigned types;
  Message error;
};
Wanted wantedBy(AttrKind kind) {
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
      return {~typeBit(ResultType::unknown), Message::bitmapExpected};
  }
}

// Reads the constant; the error when it does not suit its kind.
Message readConstant(AttrKind kind, AttrValue& value) {
  const std::string_view constant = value.constant();
  if (kind == AttrKind::boolean) {
    const std::string word = mbcs::lower(constant);
    value.number = word == "yes" || word == "true" || word == "1";
  } else if (kind <= AttrKind::vertical) {
    const auto number = parseUserNumber(constant);
    if (!number) return Message::numberExpected;
    value.number = toInt(*number);
  }
  return noError;
}

ParseResult parseList(std::string_view text, const NameResolver& names) {
  constexpr unsigned allowed = comparableTypes | typeBit(ResultType::boolean);
  Tokenizer in(text);
  Expression list{.operation = &nodeOf("list", ResultType::unknown), .name = std::string(text)};
  while (in.peek().kind != TokenKind::end) {
    const std::size_t begin = in.position();
    ParseResult item = parseLeadingExpression(in, names);
    if (item.error() != noError) return item;
    if (!item.expression()) return ParseResult::failed(Message::invalidExpression);
    if (!(typeBit(item.expression()->type()) & allowed)) return ParseResult::failed(Message::bitmapExpected);
    const std::string_view source = trimSurroundingBlanks(in.slice(begin, in.position()));
    list.height = std::max(list.height, item.expression()->height + 2);
    list.operands.push_back(std::make_shared<const Expression>(Expression{.operation = &nodeOf("item", item.expression()->type()),
                                                                          .operands = {item.expression()},
                                                                          .name = std::string(source),
                                                                          .height = item.expression()->height + 1}));
    if (!in.take(TokenKind::symbol, ",") && in.peek().kind != TokenKind::end) return ParseResult::failed(Message::invalidExpression);
  }
  return list.operands.empty() ? ParseResult::empty() : ParseResult::compiled(std::make_shared<const Expression>(std::move(list)));
}

ParseResult parseFor(AttrKind kind, std::string_view text, const NameResolver& names) {
  if (kind == AttrKind::list) return parseList(text, names);
  ParseResult parsed = parseExpression(text, names);
  const auto [types, error] = wantedBy(kind);
  return parsed.expression() && !(typeBit(parsed.expression()->type()) & types) ? ParseResult::failed(error) : parsed;
}

// "a Ab A,3D": only columns, each with its letter.
std::optional<std::vector<std::pair<std::string, bool>>> columnKeys(std::string_view text, const NameResolver& names) {
  std::vector<std::pair<std::string, bool>> keys;
  const auto isNamePart = [](char c) { return mbcs::isAlnum(c) || c == '_' || c == '$' || static_cast<unsigned char>(c) >= 0x80; };
  std::size_t at = 0;
  while (true) {
    while (at < text.size() && (mbcs::isSpace(text[at]) || text[at] == ',')) at++;
    if (at == text.size()) return keys;
    const std::size_t begin = at;
    const bool isNumber = mbcs::isDigit(text[at]);
    while (at < text.size() && (isNumber ? mbcs::isDigit(text[at]) : isNamePart(text[at]))) at++;
    if (at == begin || (isNumber && at - begin > 5)) return std::nullopt;
    const std::string name(text.substr(begin, at - begin));
    while (!isNumber && at < text.size() && text[at] == ' ') at++;
    const auto column = isNumber ? names.findColumn(std::stoi(name)) : names.findColumn(mbcs::lower(name));
    const char direction = at < text.size() ? char(unsigned(mbcs::toUpper(text[at++]))) : '\0';
    if (!column || column->type == VnValueType::blob || (direction != 'A' && direction != 'D')) return std::nullopt;
    keys.emplace_back(isNumber ? "#" + name : name, direction == 'D');
  }
}

}  // namespace

std::shared_ptr<const AttrValue> AttributePool::intern(AttrKind kind, std::string source) {
  const auto [place, isNew] = shared_[std::size_t(kind)].try_emplace(std::move(source));
  if (!isNew) return place->second;
  const std::string& text = place->first;
  const auto value = place->second = std::make_shared<AttrValue>(AttrValue{.source = text});
  bool isExpression = true;
  Message error = noError;
  if (hasConstant(kind)) {
    value->constantSize = std::min(text.find('\t'), text.size());
    isExpression = value->constantSize < text.size();
    error = readConstant(kind, *value);
  }
  if (isExpression || error != noError) open_.push_back({kind, value, error});
  return value;
}

std::shared_ptr<const AttrValue> AttributePool::intern(AttrKind kind, std::string source, ExpressionPtr compiled) {
  auto& value = shared_[std::size_t(kind)][source];
  if (!value) value = std::make_shared<AttrValue>(AttrValue{.source = std::move(source)});
  if (!value->expression) value->expression = std::move(compiled);
  return value;
}

// A computed field compiles when those that it names have. Going forwards and backwards in turn, chains of them take few rounds.
ParseOutcome AttributePool::compilePending(const NameResolver& names) {
  bool hasEmpty = false;
  const auto compiles = [&](Open& open) {
    AttrValue& value = *open.value;
    if (value.expression) return true;
    if (hasConstant(open.kind) && isNull(value.number) && open.kind <= AttrKind::boolean) return false;
    const std::string_view text = std::string_view(value.source).substr(hasConstant(open.kind) ? value.constantSize + 1 : 0);
    ParseResult parsed = parseFor(open.kind, text, names);
    open.error = parsed.error();
    value.expression = parsed.expression();
    hasEmpty |= parsed.outcome() == ParseOutcome::empty;
    return open.error == noError;
  };
  std::size_t before;
  do {
    before = open_.size();
    std::erase_if(open_, compiles);
    for (std::size_t i = open_.size(); i-- > 0;)
      if (compiles(open_[i])) open_.erase(open_.begin() + i);
  } while (!open_.empty() && open_.size() < before);
  return !open_.empty() ? ParseOutcome::failed : hasEmpty ? ParseOutcome::empty : ParseOutcome::compiled;
}

Message AttributePool::firstError() const { return open_.empty() ? noError : open_.front().error; }

void AttributePool::useDefaultsForErrors() {
  for (const Open& open : open_) {
    open.value->constantSize = 0;
    open.value->number = open.kind == AttrKind::boolean || open.kind == AttrKind::condition ? 1 : 0;
  }
  open_.clear();
}

std::optional<VnSortList> parseSort(AttributePool& values, std::string_view text, const NameResolver& names) {
  VnSortList list{std::string(text), {}};
  const auto add = [&](std::string source, ExpressionPtr key, bool descending) {
    list.keys.push_back({AnyAttr(values.intern(AttrKind::any, std::move(source), std::move(key))), descending});
  };
  if (const auto keys = columnKeys(text, names)) {
    for (const auto& [source, descending] : *keys) add(source, parseExpression(source, names).expression(), descending);
    return list;
  }
  Tokenizer in(text);
  do {
    const std::size_t begin = in.position();
    const ParseResult key = parseLeadingExpression(in, names);
    if (!key.expression() || !(typeBit(key.expression()->type()) & (comparableTypes | typeBit(ResultType::boolean)))) return std::nullopt;
    const std::size_t end = in.position();
    const bool descending = in.take(TokenKind::word, "d") || in.take(TokenKind::word, "descending");
    if (!descending && !in.take(TokenKind::word, "a")) in.take(TokenKind::word, "ascending");
    add(std::string(trimSurroundingBlanks(in.slice(begin, end))), key.expression(), descending);
  } while (in.take(TokenKind::symbol, ","));
  return in.peek().kind == TokenKind::end ? std::optional(std::move(list)) : std::nullopt;
}

}  // namespace vn
