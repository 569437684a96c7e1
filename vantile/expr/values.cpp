#include "vantile/expr/values.h"

#include "hostapi/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/operation.h"

namespace vn {

namespace {

constexpr bool hasConstant(AttrKind kind) { return kind < AttrKind::number; }

struct Wanted {
  unsigned types;
  Message error;
};
Wanted wantedBy(AttrKind kind) {
  switch (kind) {
    case AttrKind::integer:
    case AttrKind::across:
    case AttrKind::down:
    case AttrKind::number:
      return {bitOf(ResultType::number), Message::numberExpected};
    case AttrKind::boolean:
    case AttrKind::condition:
      return {bitOf(ResultType::boolean), Message::booleanExpected};
    case AttrKind::text:
    case AttrKind::format:
    case AttrKind::pointer:
      return {bitOf(ResultType::text), Message::stringExpected};
    case AttrKind::dateTime:
      return {bitOf(ResultType::date), Message::dateTimeExpected};
    default:
      return {~bitOf(ResultType::unknown), Message::bitmapExpected};
  }
}

// Reads the constant; the error when it does not suit its kind.
Message readConstant(AttrKind kind, AttrValue& value) {
  const std::string_view constant = value.constant();
  if (kind == AttrKind::boolean) {
    const std::string word = mbcs::lower(constant);
    value.number = word == "yes" || word == "true" || word == "1";
  } else if (kind <= AttrKind::down) {
    const auto number = toDouble(constant);
    if (!number) return Message::numberExpected;
    value.number = toInt(*number);
  }
  return noError;
}

Parsed parseList(std::string_view text, const Names& names) {
  constexpr unsigned allowed = comparable | bitOf(ResultType::boolean);
  Tokenizer in(text);
  Expression list{.operation = &nodeOf("list", ResultType::unknown), .name = std::string(text)};
  while (in.peek().kind != Tok::end) {
    const std::size_t begin = in.position();
    Parsed item = readExpression(in, names);
    if (item.error != noError) return item;
    if (!item.expression) return {nullptr, Message::invalidExpression};
    if (!(bitOf(item.expression->type()) & allowed)) return {nullptr, Message::bitmapExpected};
    const std::string_view source = trimBoth(in.slice(begin, in.position()));
    list.height = std::max(list.height, item.expression->height + 2);
    list.parts.push_back(std::make_shared<const Expression>(Expression{.operation = &nodeOf("item", item.expression->type()),
                                                                       .parts = {item.expression},
                                                                       .name = std::string(source),
                                                                       .height = item.expression->height + 1}));
    if (!in.take(Tok::symbol, ",") && in.peek().kind != Tok::end) return {nullptr, Message::invalidExpression};
  }
  return {list.parts.empty() ? nullptr : std::make_shared<const Expression>(std::move(list))};
}

Parsed parseFor(AttrKind kind, std::string_view text, const Names& names) {
  if (kind == AttrKind::list) return parseList(text, names);
  Parsed parsed = parseExpression(text, names);
  const auto [types, error] = wantedBy(kind);
  return parsed.expression && !(bitOf(parsed.expression->type()) & types) ? Parsed{nullptr, error} : parsed;
}

// "a Ab A,3D": only columns, each with its letter.
std::optional<std::vector<std::pair<std::string, bool>>> columnKeys(std::string_view text, const Names& names) {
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
    const auto column = isNumber ? names.column(std::stoi(name)) : names.column(mbcs::lower(name));
    const char direction = at < text.size() ? char(unsigned(mbcs::toUpper(text[at++]))) : '\0';
    if (!column || column->type == VnValueType::blob || (direction != 'A' && direction != 'D')) return std::nullopt;
    keys.emplace_back(isNumber ? "#" + name : name, direction == 'D');
  }
}

}  // namespace

std::shared_ptr<const AttrValue> Values::share(AttrKind kind, std::string source) {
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

std::shared_ptr<const AttrValue> Values::share(AttrKind kind, std::string source, ExpressionPtr compiled) {
  auto& value = shared_[std::size_t(kind)][source];
  if (!value) value = std::make_shared<AttrValue>(AttrValue{.source = std::move(source)});
  if (!value->expression) value->expression = std::move(compiled);
  return value;
}

// A computed field compiles when those that it names have. Going forwards and backwards in turn, chains of them take few rounds.
bool Values::compile(const Names& names) {
  const auto compiles = [&](Open& open) {
    AttrValue& value = *open.value;
    if (value.expression) return true;
    if (hasConstant(open.kind) && isNull(value.number) && open.kind <= AttrKind::boolean) return false;
    const std::string_view text = std::string_view(value.source).substr(hasConstant(open.kind) ? value.constantSize + 1 : 0);
    Parsed parsed = parseFor(open.kind, text, names);
    open.error = parsed.error;
    value.expression = std::move(parsed.expression);
    return open.error == noError;
  };
  std::size_t before;
  do {
    before = open_.size();
    std::erase_if(open_, compiles);
    for (std::size_t i = open_.size(); i-- > 0;)
      if (compiles(open_[i])) open_.erase(open_.begin() + i);
  } while (!open_.empty() && open_.size() < before);
  return open_.empty();
}

Message Values::error() const { return open_.empty() ? noError : open_.front().error; }

void Values::giveUp() {
  for (const Open& open : open_) {
    open.value->constantSize = 0;
    open.value->number = open.kind == AttrKind::boolean || open.kind == AttrKind::condition ? 1 : 0;
  }
  open_.clear();
}

std::optional<VnSortList> parseSort(Values& values, std::string_view text, const Names& names) {
  VnSortList list{std::string(text), {}};
  const auto add = [&](std::string source, ExpressionPtr key, bool descending) {
    list.keys.push_back({AnyAttr(values.share(AttrKind::any, std::move(source), std::move(key))), descending});
  };
  if (const auto keys = columnKeys(text, names)) {
    for (const auto& [source, descending] : *keys) add(source, parseExpression(source, names).expression, descending);
    return list;
  }
  Tokenizer in(text);
  do {
    const std::size_t begin = in.position();
    const Parsed key = readExpression(in, names);
    if (!key.expression || !(bitOf(key.expression->type()) & (comparable | bitOf(ResultType::boolean)))) return std::nullopt;
    const std::size_t end = in.position();
    const bool descending = in.take(Tok::word, "d") || in.take(Tok::word, "descending");
    if (!descending && !in.take(Tok::word, "a")) in.take(Tok::word, "ascending");
    add(std::string(trimBoth(in.slice(begin, end))), key.expression, descending);
  } while (in.take(Tok::symbol, ","));
  return in.peek().kind == Tok::end ? std::optional(std::move(list)) : std::nullopt;
}

}  // namespace vn
