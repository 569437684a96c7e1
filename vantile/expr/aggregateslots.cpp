#include "vantile/expr/aggregateslots.h"

#include <set>
#include <string>
#include <unordered_map>
#include <utility>

namespace vn {

namespace {

// Serialises an aggregate with everything inside it. Two aggregates are equal exactly if their keys are.
class AggregateKey {
 public:
  explicit AggregateKey(const Aggregate& aggregate) { addAggregate(aggregate); }
  const std::string& bytes() const { return bytes_; }

 private:
  template <class T>
  void addValue(const T& value) {
    bytes_.append(reinterpret_cast<const char*>(&value), sizeof value);
  }

  void addAggregate(const Aggregate& aggregate) {
    addValue(aggregate.code);
    addValue(aggregate.range);
    addValue(aggregate.isDistinct);
    addValue(aggregate.distinctKeys.size());
    forEachChild(aggregate, [this](const Expression& child) { addExpression(child); });
  }

  void addExpression(const Expression& node) {
    addValue(node.operation);
    addValue(node.numberValue);
    addValue(node.dateTimeValue);
    addValue(node.name.size());
    bytes_ += node.name;
    addValue(node.index);
    addValue(node.rowOffset);
    addValue(node.readsOriginal);

    addValue(node.operands.size());
    for (const ExpressionPtr& operand : node.operands) addExpression(*operand);
    if (node.aggregate) addAggregate(*node.aggregate);
  }

  std::string bytes_;
};

class SlotAssigner {
 public:
  void visit(const Expression& node) {
    forEachChild(node, [this](const Expression& child) { visit(child); });
    if (node.aggregate && assigned_.insert(node.aggregate.get()).second) assignSlot(node.aggregate);
  }

  std::vector<std::shared_ptr<Aggregate>> takeAggregates() { return std::move(aggregates_); }

 private:
  void assignSlot(const std::shared_ptr<Aggregate>& aggregate) {
    const int newSlot = int(aggregates_.size());
    const bool mayShare = aggregate->range != Aggregate::objectRows;
    aggregate->slot = mayShare ? slotByKey_.try_emplace(AggregateKey(*aggregate).bytes(), newSlot).first->second : newSlot;
    if (aggregate->slot == newSlot) aggregates_.push_back(aggregate);
  }

  std::vector<std::shared_ptr<Aggregate>> aggregates_;
  std::unordered_map<std::string, int> slotByKey_;

  // Attributes with the same text share their expression, so the same aggregate can be visited many times.
  std::set<const Aggregate*> assigned_;
};

}  // namespace

std::vector<std::shared_ptr<Aggregate>> assignAggregateSlots(const VnInstance& vantile) {
  SlotAssigner assigner;
  forEachExpression(vantile, [&](const Expression& expression) { assigner.visit(expression); });
  return assigner.takeAggregates();
}

}  // namespace vn
