#include "vantile/render/texts/cellselection.h"

#include <algorithm>
#include <cstddef>
#include <unordered_set>
#include <utility>
#include <variant>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/evaluation.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

class SelectionParser {
 public:
  SelectionParser(std::string_view text, const VnInstance& vantile, long rowCount) : rest_(text), vantile_(vantile), rowCount_(rowCount) {}

  std::optional<CellSelection> parse() {
    CellSelection selection;

    // A last range that ends within its first number is ignored.
    while (rest_.size() > maxDigits || rest_.find_first_not_of("0123456789 ") != rest_.npos) {
      std::optional<CellRange> range = takeRange();
      if (!range) return std::nullopt;
      selection.ranges.push_back(std::move(*range));
      if (!rest_.empty() && (!take(';') || (!rest_.empty() && !vm::isDigit(rest_.front())))) return std::nullopt;
    }
    return selection;
  }

 private:
  static constexpr std::size_t maxDigits = 12;
  static constexpr std::size_t maxNameSize = 41;

  enum class Blanks { skipped, forbidden };

  bool take(char character) {
    if (!rest_.starts_with(character)) return false;
    rest_.remove_prefix(1);
    return true;
  }

  // Takes a row number and the slash after it, and returns the index of the row.
  std::optional<long> takeRow(Blanks blanks) {
    std::string digits;
    for (; !take('/'); rest_.remove_prefix(1)) {
      if (rest_.starts_with(' ') && blanks == Blanks::skipped) continue;
      if (rest_.empty() || !vm::isDigit(rest_.front()) || digits.size() == maxDigits) return std::nullopt;
      digits += rest_.front();
    }

    const long number = digits.empty() ? 0 : std::stol(digits);
    return number >= 1 && number <= rowCount_ ? std::optional(number - 1) : std::nullopt;
  }

  const VnObject* takeObject() {
    const std::string_view name = rest_.substr(0, mbcs::findFirstOf(rest_, "/;"));
    rest_.remove_prefix(name.size());
    if (name.empty() || name.size() > maxNameSize || mbcs::endsWithLoneLeadByte(name)) return nullptr;

    for (std::size_t offset = 0; offset < name.size(); offset += mbcs::charSize(name, offset)) {
      const char byte = name[offset];
      const bool isLetter = !vm::isAscii(byte) || mbcs::isAlpha(byte);
      if (!isLetter && (offset == 0 || !(vm::isDigit(byte) || byte == '_' || byte == '$'))) return nullptr;
    }
    return vantile_.findObject(name);
  }

  std::optional<CellRange> takeRange() {
    const std::optional<long> first = takeRow(Blanks::skipped);
    const std::optional<long> last = first ? takeRow(Blanks::forbidden) : std::nullopt;
    if (!last) return std::nullopt;

    CellRange range{*first, *last};
    do {
      const VnObject* const object = takeObject();
      if (!object) return std::nullopt;
      range.columns.emplace_back(object);
    } while (take('/') && !rest_.empty());
    return range;
  }

  std::string_view rest_;
  const VnInstance& vantile_;
  const long rowCount_;
};

void sortUniqueColumns(std::vector<Tracked<const VnObject>>& columns) {
  std::unordered_set<const VnObject*> seen;
  std::erase_if(columns, [&](const auto& column) { return !seen.insert(column.get()).second; });
  std::ranges::stable_sort(columns, {}, [](const auto& column) { return column.get()->x.integer(); });
}

bool showsPassword(const VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  return column && isPassword(column->style);
}

std::string nameInSelection(const VnObject& object) {
  if (!object.name.empty()) return object.name;
  const auto* const column = cast<VnColumnObject>(&object);
  return column ? "#" + std::to_string(column->column.value) : "no name";
}

}  // namespace

std::optional<CellSelection> CellSelection::parse(std::string_view text, const VnInstance& vantile, long rowCount) {
  return SelectionParser(text, vantile, rowCount).parse();
}

void CellSelection::normalize(long rowCount) {
  std::vector<CellRange> merged;
  for (CellRange& range : ranges) {
    std::erase_if(range.columns, [](const auto& column) { return !column.get(); });
    if (range.columns.empty() || range.topRow() >= rowCount) continue;
    range.firstRow = std::min(range.firstRow, rowCount - 1);
    range.lastRow = std::min(range.lastRow, rowCount - 1);

    const auto hasSameRows = [&](const CellRange& other) {
      return other.topRow() == range.topRow() && other.bottomRow() == range.bottomRow();
    };
    if (const auto earlier = std::ranges::find_if(merged, hasSameRows); earlier != merged.end()) {
      earlier->columns.insert(earlier->columns.end(), range.columns.begin(), range.columns.end());
    } else {
      merged.push_back(std::move(range));
    }
  }

  ranges = std::move(merged);
  for (CellRange& range : ranges) sortUniqueColumns(range.columns);
}

bool CellSelection::contains(const VnObject& object, long row) const {
  return std::ranges::any_of(ranges, [&](const CellRange& range) {
    const auto isObject = [&](const auto& column) { return column.get() == &object; };
    return row >= range.topRow() && row <= range.bottomRow() && std::ranges::any_of(range.columns, isObject);
  });
}

std::string CellSelection::toText() const {
  std::string text;
  for (const CellRange& range : ranges) {
    if (!text.empty()) text += ';';
    text += std::to_string(range.firstRow + 1) + "/" + std::to_string(range.lastRow + 1);
    for (const auto& column : range.columns) text += "/" + nameInSelection(*column.get());
  }
  return text;
}

bool CellSelection::isSingleCell() const {
  return ranges.size() == 1 && ranges[0].topRow() == ranges[0].bottomRow() && ranges[0].columns.size() == 1;
}

std::string CellSelection::data(VnInstance& vantile, Passwords passwords) const {
  Evaluation evaluation(vantile, viewOf(vantile));

  std::string text;
  std::string_view separator;
  for (const CellRange& range : ranges) {
    for (long row = range.topRow(); row <= range.bottomRow(); row++) {
      evaluation.moveTo(row);
      for (const auto& column : range.columns) {
        text += std::exchange(separator, "\t");
        const VnObject& object = *column.get();
        const bool showsStars = passwords == Passwords::asStars && showsPassword(object);
        const std::string item((showsStars ? displayText(object, evaluation) : itemText(object, evaluation)).text);
        if (isSingleCell()) return item;

        // The items of a table may not end at their own line breaks.
        vm::appendTabSeparatedItem(text, item);
      }
      separator = "\r\n";
    }
  }
  return text;
}

}  // namespace vn
