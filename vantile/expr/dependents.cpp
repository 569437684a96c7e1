#include "vantile/expr/dependents.h"

#include <set>
#include <unordered_map>

#include "vantile/expr/operations/table.h"

namespace vn {

namespace {

using Visit = std::function<void(const Expression&)>;

void forEachExpression(const PropertyTable& table, const Record& record, const Visit& visit) {
  forEachAttr(table, const_cast<Record&>(record), [&](VnAttr& attr) {  // which is only read here
    if (attr->expression) visit(*attr->expression);
  });
}

void append(std::string& key, std::string_view bytes) {
  const std::size_t size = bytes.size();
  key.append(reinterpret_cast<const char*>(&size), sizeof size).append(bytes);
}
template <class T>
void appendBytes(std::string& key, const T& value) {
  append(key, {reinterpret_cast<const char*>(&value), sizeof value});
}
void appendKey(std::string& key, const Expression* expression);
void appendKey(std::string& key, const Aggregate& aggregate) {  // equal for equal aggregates
  appendBytes(key, aggregate.code);
  appendBytes(key, aggregate.range);
  appendBytes(key, aggregate.isDistinct);
  appendBytes(key, aggregate.distinctKeys.size());
  for (const ExpressionPtr* part : {&aggregate.argument, &aggregate.rankedBy, &aggregate.rank}) appendKey(key, part->get());
  for (const ExpressionPtr& part : aggregate.distinctKeys) appendKey(key, part.get());
}
void appendKey(std::string& key, const Expression* expression) {
  appendBytes(key, expression ? expression->operation : nullptr);
  if (!expression) return;
  appendBytes(key, expression->numberValue);
  appendBytes(key, expression->dateTimeValue);
  append(key, expression->name);
  appendBytes(key, expression->index);
  appendBytes(key, expression->rowOffset);
  appendBytes(key, expression->readsOriginal);
  appendBytes(key, expression->operands.size());
  for (const ExpressionPtr& part : expression->operands) appendKey(key, part.get());
  if (expression->aggregate) appendKey(key, *expression->aggregate);
}

struct AggregateCollector {
  std::vector<std::shared_ptr<Aggregate>> all;
  std::unordered_map<std::string, int> slots;
  std::set<const Aggregate*> seen;

  void collect(const Expression& expression) {
    forEachChild(expression, [&](const Expression& child) { collect(child); });
    const auto& aggregate = expression.aggregate;
    if (!aggregate || !seen.insert(aggregate.get()).second) return;
    int slot = int(all.size());
    if (aggregate->range != Aggregate::objectRows) {
      std::string key;
      appendKey(key, *aggregate);
      slot = slots.try_emplace(std::move(key), slot).first->second;
    }
    aggregate->slot = slot;
    if (slot == int(all.size())) all.push_back(aggregate);
  }
};

}  // namespace

struct Dependents::Collector {
  Dependents& to;
  const VnInstance& vantile;
  VnObject& object;
  std::set<const Expression*> fields{};  // those of computed fields that have been looked into

  bool isIn(std::initializer_list<VnBand::Kind> kinds) const {
    return object.band && std::find(kinds.begin(), kinds.end(), object.band->kind) != kinds.end();
  }
  void add(std::vector<Entry>& list, bool otherRows = false) {
    if (!list.empty() && list.back().object == &object)
      list.back().readsOtherRows |= otherRows;
    else
      list.push_back({&object, otherRows});
  }
  void addAll(std::initializer_list<Source> sources) {
    for (const Source source : sources) add(to.lists_[source]);
  }
  void addColumn(int column, bool otherRows) {
    if (column < 1 || column >= int(to.columns_.size())) return;
    add(to.columns_[column], otherRows);
    if (object.type != VnObjectType::graph && isIn({VnBand::header, VnBand::footer})) addAll({page});
  }

  void collect(const Expression& expression) {
    const std::string_view name = expression.operation->name;
    if (name == "column") addColumn(expression.index, expression.rowOffset != 0);
    if (name == "today" || name == "now") addAll({clock});
    if (name == "getrow" || name == "page" || name == "describe") addAll({rowSet, page});
    if (name == "pagecount" || name == "rowcount" || expression.aggregate) addAll({rowSet});
    if (expression.aggregate && expression.aggregate->range == Aggregate::pageRows) addAll({page});
    if (name == "currentrow") addAll({currentRow});
    if (name == "isselected") addAll({selection});
    if (name == "isrowmodified" || name.starts_with("crosstab"))
      for (std::size_t column = 1; column < to.columns_.size(); column++) add(to.columns_[column]);
    if (name == "field") {
      const auto* field = cast<VnCompute>(vantile.findObject(expression.name));
      const Expression* inside = field && field->expression ? field->expression->expression.get() : nullptr;
      if (inside && fields.insert(inside).second) collect(*inside);
    }
    forEachChild(expression, [&](const Expression& child) { collect(child); });
  }
  void collect(const VnAttr& attr) {
    if (attr && attr->expression) collect(*attr->expression);
  }

  void collectObject() {
    if (const auto* column = cast<VnColumnObject>(&object)) {
      const int number = column->column.value;
      addColumn(number, false);
      if (vantile.table && number >= 1 && number <= int(vantile.table->columns.size())) {
        collect(vantile.table->columns[number - 1].compute);
        collect(vantile.table->columns[number - 1].validation);
      }
    }
    if (const auto* graph = cast<VnGraph>(&object)) {
      addAll({rowSet});
      if (graph->range) addAll({page});
    }
    forEachExpression(propertiesOf(object.type), object, [&](const Expression& expression) { collect(expression); });
    if (isIn({VnBand::background})) addAll({page});
  }
};

Dependents::Dependents(const VnInstance& vantile) : columns_(vantile.table ? vantile.table->columns.size() + 1 : 0) {
  forEachObject(vantile, [&](VnObject& object) { Collector{*this, vantile, object}.collectObject(); });
  for (auto& list : columns_) std::reverse(list.begin(), list.end());
  for (auto& list : lists_) std::reverse(list.begin(), list.end());
}

std::vector<std::shared_ptr<Aggregate>> assignAggregateSlots(const VnInstance& vantile) {
  AggregateCollector collector;
  const auto collect = [&](const PropertyTable& table, const Record& record) {
    forEachExpression(table, record, [&](const Expression& expression) { collector.collect(expression); });
  };
  collect(vantileProperties(), vantile);
  if (vantile.table) collect(tableProperties(), *vantile.table);
  for (const VnBand* band : vantile.bands()) collect(bandProperties(band->kind), *band);
  for (const auto& group : vantile.groups) collect(groupProperties(), *group);
  if (vantile.htmlTable) collect(htmlTableProperties(), *vantile.htmlTable);
  if (vantile.htmlGen) collect(htmlGenProperties(), *vantile.htmlGen);
  forEachObject(vantile, [&](const VnObject& object) { collect(propertiesOf(object.type), object); });
  return std::move(collector.all);
}

}  // namespace vn
