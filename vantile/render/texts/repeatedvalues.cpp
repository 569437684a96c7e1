#include "vantile/render/texts/repeatedvalues.h"

#include <algorithm>
#include <charconv>
#include <span>
#include <string>
#include <string_view>

#include "vantile/render/texts/celltext.h"

namespace vn {

namespace {

// An entry of the list is the name of an object or the number of a column. Returns null if there is no such object.
const VnObject* listedObject(const VnInstance& vantile, std::string_view entry) {
  std::size_t column = 0;
  const bool isNumber = std::from_chars(entry.data(), entry.data() + entry.size(), column).ptr != entry.data();
  if (!isNumber) return vantile.findObject(entry);

  const bool isValidColumn = vantile.table && column >= 1 && column <= vantile.table->columns.size();
  return isValidColumn ? vantile.table->columns[column - 1].object : nullptr;
}

// Both cells must be of the same type.
bool haveEqualValues(const Cell& a, const Cell& b) {
  return a.isNull() == b.isNull() && a.text() == b.text() && a.number() == b.number() && a.decimal() == b.decimal() &&
         compareDateTime(a.dateTime(), b.dateTime()) == 0;
}

bool repeatsPreviousRow(const VnObject& object, Evaluation& evaluation) {
  const long row = evaluation.row();
  if (const auto* column = cast<VnColumnObject>(&object)) {
    const int number = column->column.value;
    return haveEqualValues(evaluation.rows().cells(row)[number], evaluation.rows().cells(row - 1)[number]);
  }
  if (object.type != VnObjectType::compute) return true;

  const std::string text(displayText(object, evaluation).text);
  evaluation.moveTo(row - 1);
  const bool isSame = displayText(object, evaluation).text == text;
  evaluation.moveTo(row);
  return isSame;
}

}  // namespace

RepeatedValues::RepeatedValues(const VnInstance& vantile) {
  std::string_view rest = vantile.sparseNames;
  while (!rest.empty()) {
    const std::string_view entry = rest.substr(0, rest.find('\t'));
    if (const VnObject* object = listedObject(vantile, entry)) objects_.push_back(object);
    rest.remove_prefix(std::min(entry.size() + 1, rest.size()));
  }
}

void RepeatedValues::compareWithPreviousRow(Evaluation& evaluation) {
  suppressedCount_ = 0;
  if (evaluation.row() < 1) return;
  while (suppressedCount_ < objects_.size() && repeatsPreviousRow(*objects_[suppressedCount_], evaluation)) suppressedCount_++;
}

bool RepeatedValues::isSuppressed(const VnObject& object) const {
  const auto suppressed = std::span(objects_).first(suppressedCount_);
  return std::ranges::find(suppressed, &object) != suppressed.end();
}

}  // namespace vn
