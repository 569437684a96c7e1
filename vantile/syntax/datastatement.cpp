#include "vantile/syntax/datastatement.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/decimal.h"
#include "hostapi/formats/number.h"
#include "vantile/record/table.h"

namespace vn {

namespace {

using vm::TokenKind;
using enum VnValueType;

std::optional<DbValue> numberFor(const VnColumnType& column, std::string_view text) {
  const auto exact = vm::Decimal::parse(text);
  const auto literal = vm::parseNumberLiteral(text);
  if (!literal) return std::nullopt;
  const double value = *literal;
  switch (column.type) {
    case number:
      return value;
    case real:
      return double(float(value));
    case decimal: {
      const auto scaled = exact ? exact->rescaled(column.size) : std::nullopt;
      return scaled ? std::optional<DbValue>(*scaled) : std::nullopt;
    }
    case long_:
      return std::int64_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX)));
    case ulong:
      return std::int64_t(std::clamp(value, 0.0, double(UINT32_MAX)));
    default:
      return std::nullopt;
  }
}

struct Literal {
  TokenKind token;
  vm::DateKind kind;
  VnValueType suits[2];
};
constexpr Literal literals[] = {
    {TokenKind::date, vm::DateKind::date, {date, dateTime}},
    {TokenKind::time, vm::DateKind::time, {time, dateTime}},
    {TokenKind::dateTime, vm::DateKind::dateTime, {date, dateTime}},
};

std::optional<DbValue> readValue(vm::Tokenizer& in, const VnColumnType& column) {
  if (in.take(TokenKind::word, "null")) return DbValue();
  if (const auto text = in.take(TokenKind::string))
    return column.type == character ? std::optional<DbValue>(std::string(text->text)) : std::nullopt;
  for (const Literal& literal : literals)
    if (const auto token = in.take(literal.token)) {
      const auto moment = vm::parseDateTime(token->text, literal.kind);
      const bool isSuited = column.type == literal.suits[0] || column.type == literal.suits[1];
      return moment && isSuited ? std::optional<DbValue>(*moment) : std::nullopt;
    }
  std::string number = in.take(TokenKind::symbol, "-") ? "-" : "";
  auto digits = in.take(TokenKind::integer);
  if (!digits) digits = in.take(TokenKind::decimal);
  return digits ? numberFor(column, number.append(digits->text)) : std::nullopt;
}

}  // namespace

bool parseDataRows(SyntaxContext& from) {
  if (!from.vantile.table) return false;
  VnTable& table = *from.vantile.table;
  std::vector<const VnColumn*> shown;  // computed columns are gone when the definition is complete
  for (const VnColumn& column : table.columns)
    if (!column.compute) shown.push_back(&column);
  const auto takesData = [](const VnColumn* column) { return column->type.type != blob; };
  table.data.clear();
  if (std::none_of(shown.begin(), shown.end(), takesData)) return true;

  for (std::size_t next = 0; from.in.peek().kind != TokenKind::closeParen; next = (next + 1) % shown.size()) {
    if (next == 0) table.data.emplace_back(shown.size());
    if (!takesData(shown[next])) continue;
    const auto value = readValue(from.in, shown[next]->type);
    if (!value) return false;
    table.data.back()[next] = *value;
    from.in.take(TokenKind::symbol, ",");
  }
  return true;
}

}  // namespace vn
