#include "vantile/html/script/rows.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "hostapi/text.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/escape.h"
#include "vantile/record/columns.h"

namespace vn::html {

namespace {

// How the client script numbers the states of a row that the browser has not changed.
enum ClientStatus { unchangedRow = 0, newRow = 2 };

// Any decimal number with so many digits comes back unchanged from a double.
constexpr int safeDigitCount = 15;

void appendDateTime(std::string& script, const VnDateTime& value, VnValueType type) {
  // The client classes take the members of VnDateTime, so years count from 1900 and months from 0.
  char date[32];
  char time[48];
  std::snprintf(date, sizeof date, "%d,%d,%d", value.year, value.month, value.day);
  std::snprintf(time, sizeof time, "%d,%d,%d,%u", value.hour, value.minute, value.second, unsigned(value.microseconds));

  if (type == VnValueType::date)
    script += "new VN_DateClass(" + std::string(date) + ")";
  else if (type == VnValueType::time)
    script += "new VN_TimeClass(" + std::string(time) + ")";
  else
    script += "new VN_DatetimeClass(" + std::string(date) + "," + time + ")";
}

void appendValue(std::string& script, const Cell& value, VnValueType type) {
  if (value.isNull())
    script += "null";
  else if (isDateTimeType(type))
    appendDateTime(script, value.dateTime(), type);
  else if (isNumericType(type))
    script += plainValueText(value, type);
  else
    script += scriptLiteral(value.text());
}

// The lists of the client object that hold rows, and the sections that add one.
struct RowList {
  std::string_view name;
  std::string_view creation;
};
constexpr RowList rowsOfPage{"rows", "RowCreation"};
constexpr RowList neighborsOfPage{"neighbors", "NeighborCreation"};

void appendRow(std::string& script, PageWriter& page, long rowIndex, const RowList& list) {
  const Rows& rows = *page.view.displayedRows();
  const Row& row = rows.row(rowIndex);
  for (int number = 1; columnAt(page.vantile, number); number++) {
    if (isDateTimeType(itemTypeOf(page.vantile, number).type)) page.sections.include(script, "DatetimeManagement");
  }

  page.sections.expand(script, list.creation, {.row = rowIndex});
  script += scriptLiteral(keyText(page.vantile, rows, row)) + ',' + std::to_string(row.hasFlag(Row::isNew) ? newRow : unchangedRow);
  for (int number = 1; const VnColumn* const column = columnAt(page.vantile, number); number++) {
    script += ',';
    appendValue(script, isColumnPosted(*column) ? row.cells()[number] : Cell(), itemTypeOf(page.vantile, number).type);
  }
  script += ");\r\n";
  for (int number = 1; const VnColumn* const column = columnAt(page.vantile, number); number++) {
    const VnValueType type = itemTypeOf(page.vantile, number).type;
    if (type != VnValueType::decimal || !isColumnPosted(*column) || row.cells()[number].isNull()) continue;

    // The browser's numbers hold fewer digits than a decimal.
    const std::string text = plainValueText(row.cells()[number], type);
    if (std::ranges::count_if(text, [](char c) { return vm::isDigit(c); }) <= safeDigitCount) continue;
    script += page.settings.objectName + "." + std::string(list.name) + "[" + std::to_string(rowIndex) + "][0].exactTexts[" +
              std::to_string(number) + "] = \"" + text + "\";\r\n";
  }
}

}  // namespace

void writeRowScript(PageWriter& page, long row) {
  if (row < 0 || row >= page.view.displayedRows()->count()) return;

  page.markup.beginSpan();
  page.markup.beginScript();
  std::string script;
  appendRow(script, page, row, rowsOfPage);
  page.markup.raw(script);
  page.markup.endScript();
  page.markup.endSpan();
}

void appendNeighborScript(std::string& script, PageWriter& page) {
  for (const long row : {page.rows.first - 1, page.rows.end})
    if (row >= 0 && row < page.view.displayedRows()->count()) appendRow(script, page, row, neighborsOfPage);
}

}  // namespace vn::html
