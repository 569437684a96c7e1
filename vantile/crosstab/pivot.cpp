#include "vantile/crosstab/pivot.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "hostapi/formats/datetime.h"
#include "platform/files/pagememory.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/rows/ordering/keynumbers.h"

namespace vn::crosstab {

namespace {

constexpr long maxResultColumns = 300;

std::vector<SortKey> sortKeysOfLists(std::initializer_list<std::span<const ListItem>> lists) {
  std::vector<SortKey> keys;
  for (const std::span<const ListItem> list : lists)
    for (const ListItem& item : list) keys.push_back({item.value});
  return keys;
}

std::string_view truthText(bool value) { return value ? "true" : "false"; }

// A date and time at midnight is written as its date, so that people and expressions find the day.
std::string dateTextOfKey(VnDateTime value, Evaluation& evaluation) {
  if (vm::isMidnight(value)) value.hour = vm::noTime;
  return hasDate(value) ? dateTimeToText(value, evaluation) : std::string();
}

std::string textOfKey(const Expression& key, Evaluation& evaluation) {
  if (key.type() == ResultType::boolean) return std::string(truthText(key.boolean(evaluation)));
  if (key.type() == ResultType::date) return dateTextOfKey(key.dateTime(evaluation), evaluation);

  std::string text = evaluateToText(key, evaluation, vm::readableDigits);
  std::ranges::replace(text, '\t', ' ');
  return text;
}

Cell evaluateToCell(const Expression& value, Evaluation& evaluation, std::deque<std::string>& texts) {
  switch (value.type()) {
    case ResultType::number:
      return displayedNumber(value, evaluation);
    case ResultType::date:
    case ResultType::time:
      return value.dateTime(evaluation);
    case ResultType::boolean:
      return Cell::text(truthText(value.boolean(evaluation)));
    default: {
      const std::string_view text = value.text(evaluation);
      return isNull(text) ? Cell() : Cell::text(texts.emplace_back(text));
    }
  }
}

}  // namespace

// Room is left for the totals: each value takes one column for each level.
std::size_t keysThatFit(const Lists& lists) {
  const long count = (maxResultColumns - std::ssize(lists.rows)) / std::ssize(lists.values) - std::ssize(lists.columns) + 1;
  return std::size_t(std::max(count, 0L));
}

Pivot::Pivot(const View& source, const Lists& lists)
    : source_(source), lists_(lists), parts_(source, {0, source.rowCount()}, sortKeysOfLists({lists.columns, lists.rows})) {
  for (std::size_t part = 0; part < parts_.size(); part++)
    if (parts_.differsAt(part) < lists.columns.size()) firstPartOfKey_.push_back(part);
  firstPartOfKey_.push_back(parts_.size());
}

std::vector<ColumnKey> Pivot::keys(std::size_t maxCount) const {
  std::vector<ColumnKey> keys(std::min(keyCount(), maxCount));
  Evaluation evaluation(source_.vantile(), source_);
  for (std::size_t index = 0; index < keys.size(); index++) {
    evaluation.moveTo(parts_.rows(firstPartOfKey_[index]).front());
    for (const ListItem& level : lists_.columns) keys[index].headers.push_back(textOfKey(*level.value, evaluation));
  }

  // Subtotals find their columns by the headers. Keys that differ but read the same, such as null and the empty text, therefore share one.
  const int innermostLevel = int(lists_.columns.size()) - 1;
  for (std::size_t index = 0; index < keys.size(); index++) {
    const Headers& headers = keys[index].headers;
    const Headers nextHeaders = index + 1 < keys.size() ? keys[index + 1].headers : Headers();
    const auto firstChange = std::ranges::mismatch(headers, nextHeaders).in1;
    keys[index].closedLevels = innermostLevel - std::min(int(firstChange - headers.begin()), innermostLevel);
  }

  const Joining joining = joiningFor(keys);
  for (ColumnKey& key : keys) key.joining = joining;
  return keys;
}

void Pivot::findRows() {
  KeyNumbers rowNumbers(parts_.size());
  platform::reserveWithHugePages(rowOfPart_, parts_.size());
  for (std::size_t part = 0; part < parts_.size(); part++) {
    const std::span<const unsigned> ranks = parts_.ranks(part).subspan(lists_.columns.size());
    const std::string_view rowKey(reinterpret_cast<const char*>(ranks.data()), ranks.size_bytes());
    const unsigned row = rowOfPart_.emplace_back(rowNumbers.numberOf(rowKey));
    if (row == sourceRowOfRow_.size()) sourceRowOfRow_.push_back(parts_.rows(part).front());
  }
}

ResultCells Pivot::cells(std::span<const int> firstColumns, std::size_t columnCount) const {
  ResultCells result{.columnCount = columnCount};
  platform::reserveWithHugePages(result.cells, sourceRowOfRow_.size() * columnCount);
  result.cells.resize(sourceRowOfRow_.size() * columnCount);

  const auto store = [&](std::span<const ListItem> items, Evaluation& evaluation, std::size_t row, int firstColumn) {
    Cell* cell = &result.cells[row * columnCount + std::size_t(firstColumn) - 1];
    for (const ListItem& item : items) *cell++ = evaluateToCell(*item.value, evaluation, result.texts);
  };

  Evaluation rowEvaluation(source_.vantile(), source_);
  for (std::size_t row = 0; row < sourceRowOfRow_.size(); row++) {
    rowEvaluation.moveTo(sourceRowOfRow_[row]);
    store(lists_.rows, rowEvaluation, row, 1);
  }

  PartEvaluator evaluator(source_);
  for (std::size_t key = 0; key < firstColumns.size(); key++) {
    if (firstColumns[key] == 0) continue;
    for (std::size_t part = firstPartOfKey_[key]; part < firstPartOfKey_[key + 1]; part++) {
      // A value without an aggregate is that of the cell's last row.
      Evaluation& evaluation = evaluator.on(parts_.rows(part));
      evaluation.moveTo(parts_.rows(part).back());
      store(lists_.values, evaluation, rowOfPart_[part], firstColumns[key]);
    }
  }
  return result;
}

}  // namespace vn::crosstab
