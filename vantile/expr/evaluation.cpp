#include "vantile/expr/evaluation.h"

#include "hostapi/formats/datetime.h"
#include "vantile/record/instance.h"

namespace vn {

using namespace vm;

namespace {

constexpr int greatestJoinedHeight = 20000;  // of all computed fields inside each other: each level takes room on the stack

struct NoRows : CellReader {
  long rowCount() const override { return 0; }
  const Cell* cells(long) const override { return nullptr; }
  const Cell& originalCell(long, int) const override { return null; }
  Cell aggregateValue(const Aggregate&, long) const override { return {}; }
  Cell retrievalArgument(int) const override { return {}; }
  bool isNew(long) const override { return false; }
  bool isModified(long) const override { return false; }
  Cell null;
};

const CellReader& rowsOf(const VnInstance& vantile) {
  static const NoRows none;
  const CellReader* rows = vantile.state.find<CellReader>();
  return rows ? *rows : none;
}

}  // namespace

const Cell Evaluation::null_;

Evaluation::Evaluation(const VnInstance& vantile, long row) : Evaluation(vantile, rowsOf(vantile), row) {}
Evaluation::Evaluation(const VnInstance& vantile, const CellReader& rows, long row)
    : vantile_(&vantile), rows_(&rows), layout_(&layoutInfoOf(vantile)), row_(row) {}
Evaluation::Evaluation(const VnInstance& vantile, const CellReader& rows, const LayoutInfo& layout)
    : vantile_(&vantile), rows_(&rows), layout_(&layout), row_(-1) {}

// A long sum of texts grows in one place instead of leaving a copy for each step.
std::string_view Evaluation::concatenate(std::string_view left, std::string_view right) {
  if (texts_.empty() || texts_.front().data() != left.data()) return storeText(std::string(left).append(right));
  return texts_.front().erase(left.size()).append(right);
}

Evaluation::Field::Field(Evaluation& at, std::string_view name) : at_(at) {
  const auto* field = cast<VnCompute>(at.vantile_->findObject(name));
  if (!field || !field->expression || !field->expression->expression) return;
  const ExpressionPtr& expression = field->expression->expression;
  const bool isInside = std::find(at.fields_.begin(), at.fields_.end(), expression.get()) != at.fields_.end();
  if (isInside || at.height_ + expression->height > greatestJoinedHeight) return;
  expression_ = expression;
  at.fields_.push_back(expression.get());
  at.height_ += expression->height;
}
Evaluation::Field::~Field() {
  if (!expression_) return;
  at_.fields_.pop_back();
  at_.height_ -= expression_->height;
}

}  // namespace vn
