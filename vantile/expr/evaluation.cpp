#include "vantile/expr/evaluation.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "vantile/expr/nesting.h"
#include "vantile/record/instance.h"

namespace vn {

namespace {

// The rows of a Vantile that has no buffers yet.
class NoRows : public CellReader {
 public:
  long rowCount() const override { return 0; }
  const Cell* cells(long) const override { return nullptr; }
  const Cell& originalCell(long, int) const override { return nullCell_; }
  Cell aggregateValue(const Aggregate&, long) const override { return {}; }
  Cell retrievalArgument(int) const override { return {}; }
  bool isNew(long) const override { return false; }
  bool isModified(long) const override { return false; }
  long version() const override { return 0; }

 private:
  Cell nullCell_;
};

const CellReader& cellReaderOf(const VnInstance& vantile) {
  static const NoRows noRows;
  const CellReader* rows = vantile.state.find<CellReader>();
  return rows ? *rows : noRows;
}

FieldValue evaluateField(const Expression& field, Evaluation& evaluation) {
  switch (field.type()) {
    case ResultType::number:
      return {.number = field.number(evaluation)};
    case ResultType::date:
    case ResultType::time:
      return {.dateTime = field.dateTime(evaluation)};
    case ResultType::text:
      return {.text = field.text(evaluation)};
    default:
      return {};
  }
}

}  // namespace

const Cell Evaluation::nullCell_;

Evaluation::Evaluation(const VnInstance& vantile, long row) : Evaluation(vantile, cellReaderOf(vantile), row) {}

Evaluation::Evaluation(const VnInstance& vantile, const CellReader& rows, long row)
    : vantile_(&vantile), rows_(&rows), layout_(&layoutInfoOf(vantile)), row_(row) {}

Evaluation::Evaluation(const VnInstance& vantile, const CellReader& rows, const LayoutInfo& layout)
    : vantile_(&vantile), rows_(&rows), layout_(&layout), row_(-1) {}

FieldValue Evaluation::computedField(std::string_view name) {
  const ExpressionPtr field = computedFieldExpression(*vantile_, name);
  if (!field) return {};

  const auto cached = std::ranges::find(fields_, field, &CachedField::expression);
  if (cached != fields_.end() && cached->isFinished) return cached->value;

  const DepthReservation depth(field->height);
  const bool isMetAgain = cached != fields_.end() || isFieldAwaitingDescribe(*field, *this);
  if (isMetAgain) countCutOff();
  if (isMetAgain || !depth.isGranted()) return {};

  return evaluateAndCache(field);
}

FieldValue Evaluation::evaluateAndCache(const ExpressionPtr& field) {
  const long cutOffsBefore = cutOffCount();
  const std::size_t index = fields_.size();
  fields_.push_back({field});
  const FieldValue value = evaluateField(*field, *this);
  isNewestTextCached_ = true;

  // A function that calls into the layout may have moved this evaluation, which removes the entry.
  if (index >= fields_.size()) return value;
  fields_[index] = {.expression = field, .value = value, .isFinished = true};

  // Values that were cut off serve until the outermost field is finished, which bounds the work. Evaluated by themselves, the same fields
  // may have other values.
  if (cutOffCount() != cutOffsBefore && std::ranges::all_of(fields_, &CachedField::isFinished)) fields_.resize(index);
  return value;
}

void Evaluation::forgetFieldValues() {
  // The entries stay in place, because unfinished fields find theirs by index.
  for (CachedField& cached : fields_)
    if (cached.isFinished) cached.expression = nullptr;
}

bool Evaluation::isEvaluatingField(const Expression& field) const {
  return std::ranges::any_of(fields_, [&](const CachedField& cached) { return cached.expression.get() == &field && !cached.isFinished; });
}

std::string_view Evaluation::storeText(std::string text) {
  isNewestTextCached_ = false;
  return texts_.emplace_front(std::move(text));
}

std::string_view Evaluation::concatenate(std::string_view left, std::string_view right) {
  // A long chain of "+" grows a single string instead of leaving a copy behind for each step.
  const bool canExtend = !texts_.empty() && texts_.front().data() == left.data() && !isNewestTextCached_;
  if (canExtend) return texts_.front().erase(left.size()).append(right);
  return storeText(std::string(left).append(right));
}

}  // namespace vn
