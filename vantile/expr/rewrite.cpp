#include "vantile/expr/rewrite.h"

#include "mbcs/mbcs.h"

namespace vn {

namespace {

std::string withoutAt(std::string_view text, const std::string& by) {
  std::string out;
  std::size_t begin = 0;
  for (std::size_t at; (at = mbcs::find(text, '@', begin)) != mbcs::npos; begin = at + 1) out.append(text, begin, at - begin).append(by);
  return out.append(text, begin);
}

// Whether the node itself, without its parts, becomes another.
bool rewriteNode(Expression& node, const RewriteRules& change) {
  const auto set = [](auto& member, auto value) { return std::exchange(member, value) != value; };
  const std::string_view name = node.operation->name;
  bool isChanged = false;
  if (name == "column" && change.mapColumn) isChanged |= set(node.index, change.mapColumn(node.index));
  if ((name == "column" || name == "getrow") && change.rowOffset) isChanged |= set(node.rowOffset, *change.rowOffset);
  if (name == "field" && change.mapComputedField) isChanged |= set(node.name, change.mapComputedField(node.name));
  if (name == "literal" && !change.placeholderText.empty()) isChanged |= set(node.name, withoutAt(node.name, change.placeholderText));
  return isChanged;
}

VnAttr rewrite(const VnAttr& attr, const RewriteRules& change) {
  ExpressionPtr expression = attr->expression ? rewrite(attr->expression, change) : nullptr;
  if (expression == attr->expression) return attr;
  AttrValue value = *attr.operator->();
  value.expression = std::move(expression);
  return VnAttr(std::make_shared<const AttrValue>(std::move(value)));
}

VnAttr rewriteText(const VnAttr& attr, const std::string& at) {
  if (mbcs::find(attr->constant(), '@') == mbcs::npos) return attr;
  AttrValue value = *attr.operator->();
  const std::string constant = withoutAt(value.constant(), at);
  value.source.replace(0, value.constantSize, constant);
  value.constantSize = constant.size();
  return VnAttr(std::make_shared<const AttrValue>(std::move(value)));
}

}  // namespace

ExpressionPtr rewrite(const ExpressionPtr& expression, const RewriteRules& change) {
  Expression copy = *expression;
  bool isChanged = rewriteNode(copy, change);
  const auto rewritePart = [&](ExpressionPtr& part) {
    if (!part) return false;
    ExpressionPtr old = std::exchange(part, rewrite(part, change));
    return old != part;
  };
  for (ExpressionPtr& part : copy.operands) isChanged |= rewritePart(part);
  if (copy.aggregate) {
    const auto aggregate = std::make_shared<Aggregate>(*copy.aggregate);
    bool isOther = false;
    for (ExpressionPtr* part : {&aggregate->argument, &aggregate->rankedBy, &aggregate->rank}) isOther |= rewritePart(*part);
    for (ExpressionPtr& part : aggregate->distinctKeys) isOther |= rewritePart(part);
    aggregate->slot = -1;
    if (isOther) copy.aggregate = aggregate;
    isChanged |= isOther;
  }
  return isChanged ? std::make_shared<const Expression>(std::move(copy)) : expression;
}

void rewrite(VnObject& object, const RewriteRules& change) {
  const PropertyTable& table = propertiesOf(object.type);
  forEachAttr(table, object, [&](VnAttr& attr) { attr = rewrite(attr, change); });
  if (change.placeholderText.empty()) return;
  for (const std::size_t index : table.attributes()) {
    const PropertyTable::Entry& entry = table.entries()[index];
    const auto* member = std::get_if<TextAttr Record::*>(&entry.definition->member);
    Record* holder = member ? entry.holderIn(object) : nullptr;
    if (holder && holder->**member) static_cast<VnAttr&>(holder->**member) = rewriteText(holder->**member, change.placeholderText);
  }
}

}  // namespace vn
