#include "vantile/render/repeats.h"

#include "vantile/render/text.h"

namespace vn {

namespace {

const VnObject* objectOf(const VnInstance& vantile, std::string_view item) {  // a name, or the number of a column
  if (item.empty() || item[0] < '0' || item[0] > '9') return vantile.find(item);
  const long number = std::strtol(std::string(item).c_str(), nullptr, 10);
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

Repeats::Repeats(const VnInstance& vantile) {
  for (std::string_view names = vantile.sparseNames; !names.empty();) {
    const std::size_t end = std::min(names.find('\t'), names.size());
    if (const VnObject* object = objectOf(vantile, names.substr(0, end))) objects_.push_back(object);
    names.remove_prefix(std::min(end + 1, names.size()));
  }
}

void Repeats::find(Evaluation& at, bool startsAnew) {
  count_ = 0;
  if (startsAnew || at.row() < 1) return;
  while (count_ < objects_.size() && repeats(*objects_[count_], at)) count_++;
}

bool Repeats::has(const VnObject& object) const {
  const auto end = objects_.begin() + long(count_);
  return std::find(objects_.begin(), end, &object) != end;
}

}  // namespace vn
