#include "vantile/rows/query/querystyle.h"

#include <vector>

#include "vantile/record/codetabletext.h"
#include "vantile/record/messages.h"
#include "vantile/rows/query/query.h"

namespace vn {

namespace {

VnEditStyle makeCriterionEdit() {
  constexpr int maxCriterionLength = 256;
  VnEdit edit;
  edit.autoHScroll = true;
  edit.limit = maxCriterionLength;
  return edit;
}

CodeTable makeSortDirections() {
  std::vector<CodeTableEntry> entries;
  for (const Message direction : {Message::ascending, Message::descending, Message::notSorted})
    entries.push_back({.display = message(direction)});

  VnColumn column;
  column.values = formatCodeTable(entries);
  return CodeTable(column);
}

}  // namespace

const VnEditStyle* queryEditStyle(const VnInstance& vantile, const VnColumnObject& object, long row) {
  static const VnEditStyle sortList = VnDropDownList();
  static const VnEditStyle criterionEdit = makeCriterionEdit();
  if (isSortRow(vantile, row)) return &sortList;
  return object.criteriaOverrideEdit && isInQueryMode(vantile) ? &criterionEdit : nullptr;
}

const VnEditStyle& editStyleOn(const VnInstance& vantile, const VnColumnObject& object, long row) {
  const VnEditStyle* const queryStyle = queryEditStyle(vantile, object, row);
  return queryStyle ? *queryStyle : object.style;
}

const CodeTable* codeTableAt(const VnInstance& vantile, int column, long row) {
  if (!isSortRow(vantile, row)) return codeTableOf(vantile, column);

  static const CodeTable directions = makeSortDirections();
  return &directions;
}

}  // namespace vn
