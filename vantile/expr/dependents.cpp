#include "vantile/expr/dependents.h"

#include <algorithm>
#include <compare>
#include <set>

#include "vantile/expr/expression.h"

namespace vn {
namespace {

bool canReadProperties(const Expression& expression) {
  bool result = expression.code() == OpCode::describe || expression.kind() == NodeKind::hostCall;
  forEachChild(expression, [&](const Expression& child) { result = result || canReadProperties(child); });
  return result;
}

}  // namespace

// Adds one object to all the lists in which it belongs. A null object stands for the bands.
class Dependents::Collector {
 public:
  Collector(Dependents& dependents, const VnInstance& vantile, VnObject* object)
      : dependents_(dependents), vantile_(vantile), object_(object) {}

  void collect(const PropertyTable& properties, Record& record) {
    if (const auto* columnObject = cast<VnColumnObject>(object_)) addDisplayedColumn(columnObject->column.value);
    if (const auto* blob = cast<VnTableBlob>(object_)) addDisplayedColumn(blob->column.value);
    forEachAttr(properties, record, [this](const VnAttr& attr) { visitAttribute(attr); });

    while (!pendingFields_.empty()) {
      const FieldUse use = pendingFields_.back();
      pendingFields_.pop_back();
      visit(*use.field, use.rows);
    }
  }

 private:
  enum class RowsRead { ownRow, otherRows };

  struct FieldUse {
    const Expression* field;
    RowsRead rows;
    auto operator<=>(const FieldUse&) const = default;
  };

  void addDisplayedColumn(int number) {
    if (!isColumn(number)) return;
    addToColumn(number, RowsRead::ownRow);

    const VnColumn& column = vantile_.table->columns[number - 1];
    visitAttribute(column.compute);
    visitAttribute(column.validation);
  }

  void visitAttribute(const VnAttr& attr) {
    const RowsRead rows = cast<VnGraph>(object_) ? RowsRead::otherRows : RowsRead::ownRow;
    if (attr && attr->expression) visit(*attr->expression, rows);
  }

  void visit(const Expression& node, RowsRead rows) {
    if (node.aggregate || node.rowOffset != 0) rows = RowsRead::otherRows;
    visitNode(node, rows);
    forEachChild(node, [&](const Expression& child) { visit(child, rows); });
  }

  void visitNode(const Expression& node, RowsRead rows) {
    if (node.kind() == NodeKind::column) return addToColumn(node.index, rows);
    if (node.kind() == NodeKind::crosstabFunction) return addToAllColumns(rows);
    if (node.kind() == NodeKind::computedField) return queueField(node, rows);

    switch (node.operation->reads) {
      case Reads::clock:
        return addTo(dependents_.clock_, rows);
      case Reads::currentRow:
        return addTo(dependents_.currentRow_, rows);
      case Reads::selection:
        return addTo(dependents_.selection_, node.operands.empty() ? rows : RowsRead::otherRows);
      case Reads::rowStatus:
        return addToAllColumns(node.operands.empty() ? rows : RowsRead::otherRows);
      case Reads::anyProperty:
        // The request is only known at run time, and it can evaluate any column of any row.
        return addToAllColumns(RowsRead::otherRows);
      default:
        return;
    }
  }

  // Fields are visited from a queue, so that a long chain of them needs no more stack than a single one.
  void queueField(const Expression& reference, RowsRead rows) {
    const FieldUse use{computedFieldExpression(vantile_, reference.name).get(), rows};
    if (use.field && knownFields_.insert(use).second) pendingFields_.push_back(use);
  }

  bool isColumn(int number) const { return number >= 1 && number < int(dependents_.byColumn_.size()); }

  void addToColumn(int number, RowsRead rows) {
    if (isColumn(number)) addTo(dependents_.byColumn_[number], rows);
  }

  void addToAllColumns(RowsRead rows) {
    for (int number = 1; isColumn(number); number++) addToColumn(number, rows);
  }

  // Objects are collected one after the other, so if this object is in the list already, it is the last entry.
  void addTo(std::vector<Entry>& list, RowsRead rows) {
    if (list.empty() || list.back().object != object_) list.push_back({.object = object_, .readsOtherRows = false});
    if (rows == RowsRead::otherRows) list.back().readsOtherRows = true;
  }

  Dependents& dependents_;
  const VnInstance& vantile_;
  VnObject* const object_;
  std::set<FieldUse> knownFields_;
  std::vector<FieldUse> pendingFields_;
};

Dependents::Dependents(const VnInstance& vantile) : byColumn_(vantile.table ? vantile.table->columns.size() + 1 : 0) {
  forEachObject(vantile, [&](VnObject& object) { Collector(*this, vantile, &object).collect(propertiesOf(object.type), object); });
  for (VnBand* band : vantile.bands()) Collector(*this, vantile, nullptr).collect(bandProperties(band->kind), *band);

  forEachExpression(vantile,
                    [&](const Expression& expression) { canReadProperties_ = canReadProperties_ || vn::canReadProperties(expression); });

  for (std::vector<Entry>& list : byColumn_) std::ranges::reverse(list);
  for (std::vector<Entry>* list : {&clock_, &currentRow_, &selection_}) std::ranges::reverse(*list);
}

}  // namespace vn
