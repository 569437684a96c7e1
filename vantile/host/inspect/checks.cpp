// The exported functions that check expressions against names that the caller supplies.
#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "include/kqvne80info.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/nameresolver.h"
#include "vantile/host/inspect/inspection.h"
#include "vantile/rows/truncate.h"

using namespace vn;
using namespace vn::inspect;

namespace {

// Returns the index of the first entry with this name, in any letter case.
template <class Entry>
std::optional<int> indexOfName(const Entry* entries, int count, std::string_view name) {
  for (int i = 0; i < count; ++i)
    if (entries[i].name && mbcs::compareNoCase(entries[i].name, name) == 0) return i;
  return std::nullopt;
}

// Returns nullopt for a list, which expressions cannot use.
std::optional<VnValueType> valueTypeOfArgument(int synArgType) {
  if (synArgType == VNSA_NUMBER) return VnValueType::number;
  if (synArgType == VNSA_STRING) return VnValueType::character;
  if (synArgType == VNSA_DATETIME) return VnValueType::dateTime;
  if (synArgType == VNSA_DATE) return VnValueType::date;
  if (synArgType == VNSA_TIME) return VnValueType::time;
  return std::nullopt;
}

class CheckNameResolver : public NameResolver {
 public:
  explicit CheckNameResolver(const VnInfoCheck& check) : check_(check) {}

  std::optional<Column> findColumn(std::string_view name) const override {
    const auto index = indexOfName(check_.columns, check_.columnCount, name);
    return index ? findColumn(*index + 1) : std::nullopt;
  }

  std::optional<Column> findColumn(int number) const override {
    if (number < 1 || number > check_.columnCount) return std::nullopt;
    return Column{number, VnValueType(check_.columns[number - 1].type)};
  }

  ResultType computedFieldType(std::string_view name) const override {
    const auto index = indexOfName(check_.computes, check_.computeCount, name);
    if (!index) return ResultType::unknown;

    const int type = check_.computes[*index].resultType;
    if (type == VNIR_TEXT) return ResultType::text;
    if (type == VNIR_DATETIME) return ResultType::date;
    return type == VNIR_TIME ? ResultType::time : ResultType::number;
  }

  std::optional<Argument> findArgument(std::string_view name) const override {
    const auto index = indexOfName(check_.arguments.arguments, check_.arguments.count, name);
    const auto type = index ? valueTypeOfArgument(check_.arguments.arguments[*index].type) : std::nullopt;
    if (!type) return std::nullopt;
    return Argument{*index, *type};
  }

  int groupCount() const override { return check_.groupCount; }
  const vm::HostContext* host() const override { return static_cast<const vm::HostContext*>(check_.host); }

 private:
  const VnInfoCheck& check_;
};

// Estimates how many characters the value of an expression needs.
class DisplayLength {
 public:
  explicit DisplayLength(const VnInfoCheck& check) : check_(check) {}

  int of(const Expression& node) const {
    constexpr int booleanLength = 6;
    constexpr int numberLength = 8;
    constexpr int dateTimeLength = 12;
    constexpr double longest = 32000;

    if (node.type() == ResultType::boolean) return booleanLength;
    if (node.type() == ResultType::number) return numberLength;
    if (node.type() == ResultType::date || node.type() == ResultType::time) return dateTimeLength;
    return int(std::clamp(ofText(node), 0.0, longest));
  }

 private:
  static constexpr int unknownLength = 255;

  static std::optional<double> literalCount(const Expression& node) {
    return node.kind() == NodeKind::literal ? std::optional<double>(toInt(node.numberValue)) : std::nullopt;
  }

  double ofText(const Expression& node) const {
    constexpr int dayNameLength = 10;
    constexpr std::string_view asLongAsArgument[] = {"char", "describe", "lefttrim", "lower", "righttrim", "trim", "upper", "wordcap"};
    const std::string_view function = node.operation->name;
    const auto ofOperand = [&](std::size_t index) { return of(*node.operands[index]); };

    if (node.kind() == NodeKind::column) return check_.columns[node.index - 1].length;
    if (node.kind() == NodeKind::literal) return double(node.name.size());
    if (node.aggregate) return of(*node.aggregate->argument);
    if (node.code() == OpCode::concatenate) return ofOperand(0) + ofOperand(1);
    if (std::ranges::count(asLongAsArgument, function) > 0) return ofOperand(0);
    if (function == "left" || function == "mid" || function == "right") return literalCount(*node.operands[1]).value_or(unknownLength);
    if (function == "space") return literalCount(*node.operands[0]).value_or(unknownLength);
    if (function == "replace") return ofOperand(0) + ofOperand(3);
    if (function == "if") return std::max(ofOperand(1), ofOperand(2));
    if (function == "fill" && literalCount(*node.operands[1])) return ofOperand(0) * *literalCount(*node.operands[1]);
    return function == "dayname" ? dayNameLength : unknownLength;
  }

  const VnInfoCheck& check_;
};

void markReferencedColumns(VnInfoCheck& check, const Expression& node) {
  if (node.kind() == NodeKind::column) check.columns[node.index - 1].referenced = 1;
  forEachChild(node, [&](const Expression& child) { markReferencedColumns(check, child); });
}

Message filterErrorOf(const Expression& filter) {
  if (filter.type() != ResultType::boolean) return Message::notTrueOrFalse;
  return hasAggregate(filter) ? Message::aggregateNotAllowed : noError;
}

// Compiles the text and sets the results in `check`. Returns null if the text is invalid, or if `findError` objects to it.
ExpressionPtr compileChecked(VnInfoCheck& check, AttrKind kind, Message (*findError)(const Expression&) = nullptr) {
  AttributePool pool;
  const auto value = pool.intern(kind, check.text ? check.text : "");
  pool.compilePending(CheckNameResolver(check));

  const ExpressionPtr& expression = value->expression;
  Message error = pool.firstError();
  if (error == noError && !expression) error = Message::invalidExpression;
  if (error == noError && findError) error = findError(*expression);
  copyToBuffer(error == noError ? "" : message(error), check.message, sizeof check.message);
  if (error != noError) return nullptr;

  check.resultType = exportedTypeOf(expression.get());
  check.maxLength = DisplayLength(check).of(*expression);
  markReferencedColumns(check, *expression);
  return expression;
}

std::vector<std::string> itemTextsOf(const Expression& list) {
  std::vector<std::string> texts;
  for (const ExpressionPtr& item : list.operands) texts.push_back(item->name);
  return texts;
}

}  // namespace

int vnInfoVerifyCompute(VnInfoCheck* check) { return compileChecked(*check, AttrKind::any) != nullptr; }

int vnInfoVerifyFilter(VnInfoCheck* check) { return compileChecked(*check, AttrKind::any, filterErrorOf) != nullptr; }

VnInfoList* vnInfoVerifyStmt(VnInfoCheck* check) {
  const ExpressionPtr list = compileChecked(*check, AttrKind::list);
  return list ? newTextList(itemTextsOf(*list)) : nullptr;
}

VnInfoStmt* vnInfoParseStmt(VnInfoCheck* check) {
  const ExpressionPtr list = compileChecked(*check, AttrKind::list);
  if (!list) return nullptr;

  std::vector<int> types;
  for (const ExpressionPtr& item : list->operands) types.push_back(exportedTypeOf(item.get()));

  auto statement = std::make_unique<SelfContained<VnInfoStmt>>();
  statement->count = int(types.size());
  statement->texts = statement->memory.copyTexts(itemTextsOf(*list)).texts;
  statement->resultTypes = statement->memory.keepArray(types);
  return statement.release();
}

void vnInfoFreeStmt(VnInfoStmt* statement) { delete static_cast<SelfContained<VnInfoStmt>*>(statement); }
