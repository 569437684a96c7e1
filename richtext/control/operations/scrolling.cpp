#include "richtext/control/operations/scrolling.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <memory>
#include <utility>

#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/operations/selection.h"

namespace richtext::control {
namespace {

void scrollVertically(const Control& control, int request) { control.engine.sendMessage(platform::WM_VSCROLL, request); }

// Scrolling takes the caret along. Returns false if the caret is on the last line afterwards, or could not be moved.
bool pageDown(Control& control) {
  const int oldLine = caretOf(control).line;
  scrollVertically(control, platform::SB_PAGEDOWN);
  const int line = caretOf(control).line;
  return line > oldLine && line < send(control.engine, msg::lineCount) - 1;
}

// For msg::goToPage.
constexpr int lastPage = INT_MAX;

// The preview shows the page of the caret. Returns false if there is no page in that direction.
bool turnPreviewedPage(const Control& control, int direction) {
  const auto [page, count] = send(control.engine, msg::pageAndCount);
  const int wanted = page + direction;
  if (wanted < 0 || wanted >= count) return false;

  send(control.engine, msg::goToPage, wanted + 1);
  return true;
}

enum class RowNotification { ifChanged, always };

// Returns false if no rows are shown, or if the text typed into a field was refused.
bool changeRow(Control& control, long row, RowNotification notification) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  const FieldWatch watch(control);
  if (!rows || !closeFieldEdit(control)) return false;

  send(control.engine, msg::goToStart);
  const long previous = std::exchange(control.row, std::max(row, 1L));
  rows->showCurrentRow();
  if (control.row != previous || notification == RowNotification::always) control.audience->rowChanged(control.row);
  return true;
}

long rowOrOne(const Control& control) { return control.rows ? control.row : 1; }

}  // namespace

void scrollLines(Control& control, int lines) {
  const long long steps = std::min<long long>(std::llabs(lines), send(control.engine, msg::lineCount));
  for (long long step = 0; step < steps && control.exists(); step++)
    scrollVertically(control, lines > 0 ? platform::SB_LINEDOWN : platform::SB_LINEUP);
}

long scrollNextPage(Control& control) {
  const FieldWatch watch(control);
  const bool isPreviewing = send(control.engine, msg::isPreviewing);
  const bool isAtEnd = isPreviewing ? !turnPreviewedPage(control, 1) : !pageDown(control);
  const std::shared_ptr<BoundRows> rows = control.rows;
  if (isAtEnd && rows && rows->hasRow(control.row + 1)) scrollNextRow(control);
  return rowOrOne(control);
}

long scrollPriorPage(Control& control) {
  const FieldWatch watch(control);
  if (send(control.engine, msg::isPreviewing)) {
    const bool leavesRow = !turnPreviewedPage(control, -1) && control.row > 1;
    if (leavesRow && scrollPriorRow(control) != failed) send(control.engine, msg::goToPage, lastPage);
    return rowOrOne(control);
  }

  const bool leavesRow = caretOf(control).line == 0 && control.row > 1;
  if (leavesRow && scrollPriorRow(control) != failed) {
    while (pageDown(control)) continue;
  }
  scrollVertically(control, platform::SB_PAGEUP);
  return rowOrOne(control);
}

long scrollNextRow(Control& control) { return changeRow(control, control.row + 1, RowNotification::ifChanged) ? control.row : failed; }

long scrollPriorRow(Control& control) { return changeRow(control, control.row - 1, RowNotification::ifChanged) ? control.row : failed; }

int scrollToRow(Control& control, long row) {
  const bool isDone = row >= 0 && changeRow(control, row, RowNotification::always);
  return isDone && control.row > 0 ? succeeded : failed;
}

}  // namespace richtext::control
