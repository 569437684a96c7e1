#include "vantile/render/repeatedvalues.h"

#include "hostapi/formats/number.h"
#include "vantile/render/celltext.h"

namespace vn {

namespace {

const VnObject* objectOf(const VnInstance& vantile, std::string_view item) {  // a name, or the number of a column
  if (item.empty() || item[0] < '0' || item[0] > '9') return vantile.findObject(item);
  const long number = parseLeadingInteger(item);
  return number >= 1 && number <= long(vantile.table->columns.size()) ? vantile.table->columns[std::size_t(number) - 1].object : nullptr;
}

bool areEqual(const Cell& a, const Cell& b) {  // of one column
  return a.isNull() == b.isNull() && a.text() == b.text() && a.number() == b.number() && a.decimal() == b.decimal() &&
         compareDateTime(a.dateTime(), b.dateTime()) == 0;
}

bool repeats(const VnObject& object, Evaluation& at) {
  const long row = at.row();
  if (const auto* column = cast<VnColumnObject>(&object)) {
    const int number = column->column.value;
    return areEqual(at.rows().cells(row)[number], at.rows().cells(row - 1)[number]);
  }
  if (object.type != VnObjectType::compute) return true;
  const std::string text(displayText(object, at).text);
  at.moveTo(row - 1);
  const bool isSame = displayText(object, at).text == text;
  at.moveTo(row);
  return isSame;
}

}  // namespace

RepeatedValues::RepeatedValues(const VnInstance& vantile) {
  for (std::string_view names = vantile.sparseNames; !names.empty();) {
    const std::size_t end = std::min(names.find('\t'), names.size());
    if (const VnObject* object = objectOf(vantile, names.substr(0, end))) objects_.push_back(object);
    names.remove_prefix(std::min(end + 1, names.size()));
  }
}

void RepeatedValues::compareWithPreviousRow(Evaluation& at, bool startsAnew) {
  suppressedCount_ = 0;
  if (startsAnew || at.row() < 1) return;
  while (suppressedCount_ < objects_.size() && repeats(*objects_[suppressedCount_], at)) suppressedCount_++;
}

bool RepeatedValues::isSuppressed(const VnObject& object) const {
  const auto end = objects_.begin() + long(suppressedCount_);
  return std::find(objects_.begin(), end, &object) != end;
}

}  // namespace vn
