// The properties that return the rows as text, and those that control which are fetched and how.
#include <optional>
#include <string>
#include <vector>

#include "hostapi/text.h"
#include "vantile/children/nestedrows.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations/querymode.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/valuekey.h"
#include "vantile/syntax/datastatement.h"

namespace vn {

namespace {

// Returns the primary buffer of `rows` with `separator` between the items and `rowSeparator` between the rows. It includes the columns that
// a data statement or an import would fill. `appendItem(text, item, type)` appends one item; `type` is a VnColumnType.
template <class AppendItem>
std::string joinItems(VnInstance& vantile, const Rows& rows, const char* separator, const char* rowSeparator, AppendItem appendItem) {
  std::vector<int> columns;
  for (int number = 1; const VnColumn* column = columnAt(vantile, number); ++number)
    if (isDataColumn(*column)) columns.push_back(number);

  const bool areCriteria = &rows == viewOf(vantile).criteria.get();
  std::string text;
  for (long row = 0; row < rows.count() && !columns.empty(); ++row) {
    if (row > 0) text += rowSeparator;
    for (const int number : columns) {
      if (number != columns.front()) text += separator;
      appendItem(text, rows.row(row).cells()[number], areCriteria ? VnColumnType{VnValueType::character} : columnAt(vantile, number)->type);
    }
  }
  return text;
}

PropertyValue getData(const PropertySubject& subject) {
  fetchRemainingRows(subject.vantile);
  const auto appendItem = [](std::string& text, const Cell& item, VnColumnType type) {
    vm::appendTabSeparatedItem(text, rawText(withoutPadding(item, type), type.type));
  };
  return joinItems(subject.vantile, *viewOf(subject.vantile).displayedRows(), "\t", "\r\n", appendItem);
}

// Criteria are texts, for which most columns have no literal. So even in query mode this returns the rows themselves.
PropertyValue getDataStatement(const PropertySubject& subject) {
  fetchRemainingRows(subject.vantile);
  const Rows& rows = *viewOf(subject.vantile).rows;
  if (rows.count() == 0) return std::nullopt;

  const auto appendItem = [](std::string& text, const Cell& item, VnColumnType type) { text += dataLiteral(item, type.type); };
  return "data(" + joinItems(subject.vantile, rows, ",", ",\r\n", appendItem) + ")\r\n";
}

PropertyValue getRetrieveAsNeeded(const PropertySubject& subject) {
  return yesOrNo(subject.vantile.table && subject.vantile.table->retrieveAsNeeded);
}

// Switching it off fetches the rows that are still outstanding.
bool setRetrieveAsNeeded(const PropertySubject& subject, const std::string& text) {
  VnInstance& vantile = subject.vantile;
  const auto isAsNeeded = parseYesOrNo(text);
  if (!isAsNeeded || !vantile.table) return false;

  vantile.table->retrieveAsNeeded = *isAsNeeded;
  if (!*isAsNeeded) fetchRemainingRows(vantile);
  return true;
}

// A nested report takes its criteria from the report object that shows it.
bool offersQueryMode(const VnInstance& vantile) { return supportsQueryMode(vantile) && !isNestedReport(vantile); }

PropertyValue getQueryMode(const PropertySubject& subject) { return yesOrNo(isInQueryMode(subject.vantile)); }

bool setQueryModeText(const PropertySubject& subject, const std::string& text) {
  const auto isOn = parseYesOrNo(text);
  return isOn && (offersQueryMode(subject.vantile) || isInQueryMode(subject.vantile)) && setQueryMode(subject.vantile, *isOn);
}

PropertyValue getQuerySort(const PropertySubject& subject) {
  const Query* const query = queryOf(subject.vantile);
  const QuerySort sort = query ? query->sort : QuerySort::off;
  return sort == QuerySort::byName ? "name" : yesOrNo(sort == QuerySort::byNumber);
}

bool setQuerySortText(const PropertySubject& subject, const std::string& text) {
  if (!offersQueryMode(subject.vantile)) return false;
  if (vm::equalsIgnoringAsciiCase(text, "name")) return setQuerySort(subject.vantile, QuerySort::byName);

  const auto isOn = parseYesOrNo(text);
  return isOn && setQuerySort(subject.vantile, *isOn ? QuerySort::byNumber : QuerySort::off);
}

// The property is a command, so it has no state to report.
PropertyValue getQueryClear(const PropertySubject&) { return yesOrNo(false); }

bool setQueryClear(const PropertySubject& subject, const std::string& text) {
  const auto clears = parseYesOrNo(text);
  if (!clears || !offersQueryMode(subject.vantile)) return false;

  if (*clears) clearCriteria(subject.vantile);
  return true;
}

constexpr RuntimeProperty rowsTable[] = {
    {"data", getData},
    {"syntax.data", getDataStatement},
    {"retrieve.asneeded", getRetrieveAsNeeded, setRetrieveAsNeeded},
    {.name = "querymode", .get = getQueryMode, .set = setQueryModeText, .changesDefinition = false},
    {.name = "querysort", .get = getQuerySort, .set = setQuerySortText, .changesDefinition = false},
    {.name = "queryclear", .get = getQueryClear, .set = setQueryClear, .changesDefinition = false},
};

}  // namespace

RuntimeProperties rowsProperties() { return rowsTable; }

}  // namespace vn
