#include "vantile/expr/rewrite.h"

#include <cstddef>
#include <memory>
#include <utility>
#include <variant>

#include "mbcs/mbcs.h"

namespace vn {

namespace {

constexpr char placeholder = '@';

std::string replacePlaceholders(std::string_view text, const std::string& replacement) {
  std::string result;
  std::size_t begin = 0;
  for (std::size_t found = mbcs::find(text, placeholder); found != mbcs::npos; found = mbcs::find(text, placeholder, begin)) {
    result.append(text, begin, found - begin).append(replacement);
    begin = found + 1;
  }
  return result.append(text, begin);
}

// Assigns the value and returns whether that changed the member. The three functions that follow report changes in the same way.
template <class T>
bool assignIfDifferent(T& member, T value) {
  if (member == value) return false;
  member = std::move(value);
  return true;
}

bool rewriteOwnMembers(Expression& node, const RewriteRules& rules) {
  const bool isColumn = node.kind() == NodeKind::column;
  bool changed = false;
  if (isColumn && rules.mapColumn) changed |= assignIfDifferent(node.index, rules.mapColumn(node.index));
  if ((isColumn || node.code() == OpCode::getRow) && rules.rowOffset) changed |= assignIfDifferent(node.rowOffset, *rules.rowOffset);
  if (node.kind() == NodeKind::computedField && rules.mapComputedField) {
    changed |= assignIfDifferent(node.name, rules.mapComputedField(node.name));
  }
  if (node.code() == OpCode::literalText && !rules.placeholderText.empty()) {
    changed |= assignIfDifferent(node.name, replacePlaceholders(node.name, rules.placeholderText));
  }
  return changed;
}

bool rewriteChild(ExpressionPtr& child, const RewriteRules& rules) { return child && assignIfDifferent(child, rewrite(child, rules)); }

bool rewriteAggregate(std::shared_ptr<Aggregate>& aggregate, const RewriteRules& rules) {
  Aggregate copy = *aggregate;
  bool changed = false;
  for (ExpressionPtr* child : {&copy.argument, &copy.rankedBy, &copy.rank}) changed |= rewriteChild(*child, rules);
  for (ExpressionPtr& key : copy.distinctKeys) changed |= rewriteChild(key, rules);
  if (!changed) return false;

  // The copy has other values than the original, so it needs a slot of its own.
  copy.slot = -1;
  aggregate = std::make_shared<Aggregate>(std::move(copy));
  return true;
}

void rewriteAttributeExpression(VnAttr& attr, const RewriteRules& rules) {
  ExpressionPtr expression = attr->expression;
  if (!rewriteChild(expression, rules)) return;

  AttrValue value = *attr.operator->();
  value.expression = std::move(expression);
  attr = VnAttr(std::make_shared<const AttrValue>(std::move(value)));
}

void rewriteAttributeConstant(VnAttr& attr, const std::string& replacement) {
  if (!attr || mbcs::find(attr->constant(), placeholder) == mbcs::npos) return;

  AttrValue value = *attr.operator->();
  const std::string constant = replacePlaceholders(value.constant(), replacement);
  value.source.replace(0, value.constantSize, constant);
  value.constantSize = constant.size();
  attr = VnAttr(std::make_shared<const AttrValue>(std::move(value)));
}

}  // namespace

ExpressionPtr rewrite(const ExpressionPtr& expression, const RewriteRules& rules) {
  Expression copy = *expression;
  bool changed = rewriteOwnMembers(copy, rules);
  for (ExpressionPtr& operand : copy.operands) changed |= rewriteChild(operand, rules);
  if (copy.aggregate) changed |= rewriteAggregate(copy.aggregate, rules);
  return changed ? std::make_shared<const Expression>(std::move(copy)) : expression;
}

void rewrite(VnObject& object, const RewriteRules& rules) {
  const PropertyTable& table = propertiesOf(object.type);
  forEachAttr(table, object, [&](VnAttr& attr) { rewriteAttributeExpression(attr, rules); });
  if (rules.placeholderText.empty()) return;

  for (const std::size_t index : table.attributes()) {
    const PropertyTable::Entry& entry = table.entries()[index];
    const auto* member = std::get_if<TextAttr Record::*>(&entry.definition->member);
    Record* holder = member ? entry.holderIn(object) : nullptr;
    if (holder) rewriteAttributeConstant(holder->**member, rules.placeholderText);
  }
}

}  // namespace vn
