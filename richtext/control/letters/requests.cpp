// The VnMessage requests, which reach the control when it is the window of a Vantile, and the control's own messages for rows. The control
// handles those that concern the current row and field, and passes those that concern the data on to the Vantile.
#include <algorithm>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/support/cstring.h"
#include "platform/window/background.h"
#include "richtext/control/audience.h"
#include "richtext/control/dispatch.h"
#include "richtext/control/fields.h"
#include "richtext/control/letters/owneraudience.h"
#include "richtext/control/letters/print.h"
#include "richtext/control/letters/sourcerows.h"
#include "richtext/control/verbs/files.h"
#include "richtext/control/verbs/view.h"

namespace richtext::control {
namespace {

Param askVantile(const Control& control, unsigned message, Param wParam = 0, Param lParam = 0) {
  return vnWinProc(control.window.id(), message, wParam, lParam);
}

long rowCountOf(Control& control) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  return rows ? rows->count() : 0;
}

// Makes a row that passes a request on, and then calls `afterwards` unless the request has failed.
Handler toVantile(unsigned message, void (*afterwards)(Control&) = nullptr) {
  return {message, [=](Control& control, Param wParam, Param lParam) {
            const Param result = askVantile(control, message, wParam, lParam);
            if (afterwards && result >= 0) afterwards(control);
            return result;
          }};
}

Handler withResult(unsigned message, Param result) {
  return on(message, [result](Control&) { return result; });
}

// ---- The current row

// Without rows, the fields lose their values.
long goToRow(Control& control, None, long row) {
  if (rowCountOf(control) > 0) return scrollToRow(control, row);

  if (const std::shared_ptr<BoundRows> rows = control.rows) {
    discardFieldEdit(control);
    rows->showCurrentRow();
    control.audience->rowChanged(0);
  }
  return 0;
}

// Makes a row for a function that goes to another row because the owner asks for it.
template <class... Arguments>
Handler rowRequest(unsigned message, long (*go)(Control&, Arguments...)) {
  return on(message, [go](Control& control, Arguments... arguments) {
    const long result = go(control, arguments...);
    confirmCurrentRow(control);
    return result;
  });
}

void showFirstRow(Control& control) {
  discardFieldEdit(control);
  goToRow(control, {}, 1);
}

// The current row has a new number. Whoever is typing into one of its fields goes on typing.
void renumberCurrentRow(Control& control, long row) {
  const long previous = std::exchange(control.row, row);
  if (const std::shared_ptr<BoundRows> rows = control.rows) rows->showCurrentRow();
  if (row != previous) control.audience->rowChanged(row);
}

void showChangedRow(Control& control, long previous, long row) {
  if (control.row == (previous > 0 ? previous : row)) renumberCurrentRow(control, row);
}

int acceptFieldText(Control& control) { return closeFieldEdit(control) ? VN_OK : VNE_FAILED; }

// Even a retrieve that fails may have discarded the old rows.
Param retrieveRows(Control& control, Param yields, Param arguments) {
  interruptTyping(control);
  const Param result = askVantile(control, VNM_RETRIEVE, yields, arguments);
  if (result > 0) {
    bindRows(control, control.window);
  } else if (control.row > 0 && rowCountOf(control) == 0) {
    showFirstRow(control);
  } else {
    showChangedRow(control, 0, control.row);
  }
  return result;
}

// Sorts or filters the rows and shows the first. Only somebody who is in a field goes on in the same row, unless the filter leaves it out.
int arrangeRows(Control& control, unsigned message) {
  const ExpectedTyping typing(control);
  Param result = VNE_FAILED;
  long typedRow = 0;
  const auto arrange = [&] {
    result = askVantile(control, message);
    typedRow = result >= 0 ? typing.row() : 0;
    if (typedRow > 0) renumberCurrentRow(control, typedRow);
  };
  if (!storeFieldEdit(control, arrange) || result < 0) return VNE_FAILED;

  if (typedRow <= 0) showFirstRow(control);
  return VN_OK;
}

// Another window that shares the rows may have sorted or filtered them. `keepsField` says that the rows still have their ids, and that
// somebody who is in a field is to stay in its row.
int showBoundRows(Control& control, bool keepsField) {
  if (!keepsField) return bindRows(control, control.window);

  const ExpectedTyping typing(control);
  if (const long row = typing.row()) {
    renumberCurrentRow(control, row);
    return succeeded;
  }
  discardFieldEdit(control);
  return bindRows(control, control.window);
}

Handler arrangingRequest(unsigned message) {
  return on(message, [message](Control& control) { return arrangeRows(control, message); });
}

// The letter goes to the new row, unless somebody is typing into another one.
long insertVantileRow(Control& control, None, int before) {
  const std::shared_ptr<SourceRows> rows = ownRowsOf(control);
  const bool isUserTyping = isTyping(control);
  const bool staysInRow = control.row > 0 && isUserTyping;
  const int row = rows && (staysInRow || acceptFieldText(control) == VN_OK) ? vnrte_insert_row(control.window.id(), before) : failed;
  if (row <= 0) return failed;

  // The owner may move or delete the new row as soon as it hears of it.
  const long id = rows->idOf(row);
  if (staysInRow) {
    renumberCurrentRow(control, row <= control.row ? control.row + 1 : control.row);
  } else {
    control.row = row;
    rows->showNewRow();
    control.audience->rowChanged(row);
    if (!isUserTyping) confirmCurrentRow(control);
  }
  const long place = rows->rowWithId(id);
  return place > 0 ? place : failed;
}

long deleteVantileRow(Control& control, None, long given) {
  const long row = given == 0 ? control.row : given;
  const std::shared_ptr<SourceRows> rows = ownRowsOf(control);
  if (!rows || row < 1 || row > rows->count()) return failed;

  // The user may be typing into the current row, and stays there while another one is deleted.
  const bool isCurrent = row == control.row;
  const bool isUserTyping = isTyping(control);
  if (isCurrent) discardFieldEdit(control);
  if (vnrte_delete_row(control.window.id(), int(row)) <= 0) return failed;
  if (!isCurrent) {
    renumberCurrentRow(control, row < control.row ? control.row - 1 : control.row);
    return succeeded;
  }

  // Somebody who has just gone to a field does not expect that a clock deletes its row.
  const bool isSurprise = platform::isInBackground();
  if (isSurprise) loseTypedRow(control);
  control.row = std::max(row - 1, 1L);
  rows->showCurrentRow();
  control.audience->rowChanged(control.row);
  if (!isUserTyping && !isSurprise) confirmCurrentRow(control);
  return succeeded;
}

// ---- Columns

bool hasEditableColumn(Control& control) {
  VnEntry* entry = vnrte_first_column(control.window.id());
  while (entry && !vnrte_check_gobcol_update(entry)) entry = vnrte_next_column(entry);
  return entry != nullptr;
}

// A Vantile that becomes read-only has accepted what the user is typing. The user goes on when it takes texts again.
void applyEntries(Control& control) {
  const std::shared_ptr<BoundRows> rows = control.inVantile ? ownRowsOf(control) : control.rows;
  const bool takesTexts = !control.inVantile || hasEditableColumn(control);
  if (!takesTexts) closeFieldEdit(control);
  if (control.inVantile) followVantilePaper(control);
  followPageMargins(control);
  if (rows) rows->documentChanged();
  if (takesTexts) reopenFieldEdit(control);
}

// The caller frees the name.
Param currentColumn(Control& control, bool wantsName) {
  const std::optional<int> id = Fields(control.engine).idAtCaret();
  const std::shared_ptr<BoundRows> rows = control.rows;
  const int column = id && rows ? rows->columnOfField(*id) : 0;
  if (!id || !wantsName) return column;

  const char* const entryName = vnrte_column_name(vnrte_first_column(control.window.id()), column);
  return pack(strdup(entryName ? entryName : Fields(control.engine).nameOf(*id).c_str()));
}

int goToRowAndColumn(Control& control, short wanted, long row) {
  VnEntry* const entries = vnrte_first_column(control.window.id());
  int column = wanted < 0 ? 1 : wanted;
  while (column < -wanted && !vnrte_column_updateable(entries, column)) column++;
  if (!vnrte_column_updateable(entries, column)) return failed;

  const std::string name = vnrte_column_name(entries, column);
  if (scrollToRow(control, row) != succeeded) return failed;

  // In the same row the user could go on typing, which is right only for the same field. The text has been stored already.
  confirmCurrentRow(control);
  if (currentColumn(control, /*wantsName=*/false) != column) {
    discardFieldEdit(control);
    stopTyping(control);
  }
  setCurrentColumn(control, column);
  chooseFieldAfterPreview(control, name);
  Fields(control.engine).locate(Fields::Location::first, name);
  return succeeded;
}

void storeFieldText(Control& control, int id, const char* text) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  if (const int column = rows ? rows->columnOfField(id) : 0)
    vnrte_update_inputfield(control.window.id(), int(control.row), column, text, nullptr, /*notifies=*/0, /*emptyIsNull=*/0);
}

// The value comes from the definition as soon as that has the computed field, so only the name has to be known.
void addComputedField(Control& control, None, const RtcEntryInfo* compute) {
  if (compute) Fields(control.engine).idOf(platform::textOrEmpty(compute->name));
}

Handler currentRowRequest(unsigned message) {
  return on(message, [](Control& control) { return control.row; });
}

const MessageTable vantileRequests{
    toVantile(VNM_UPDATE),
    toVantile(VNM_SAVEAS),
    toVantile(VNM_SETSORT),
    toVantile(VNM_SETFILTER),
    toVantile(VNM_ROWCOUNT),
    toVantile(VNM_DELETEDCOUNT),
    toVantile(VNM_FILTEREDCOUNT),
    toVantile(VNM_MODIFIEDCOUNT),
    toVantile(VNM_IMPORT),
    toVantile(VNM_GETSQLSELECT),
    toVantile(VNM_OBSOLETESQL),
    toVantile(VNM_SETSQLSELECT),
    toVantile(VNM_RESELECTROW),
    toVantile(VNM_PRINTDIALOG),
    toVantile(VNM_RESETTRANS),
    toVantile(VNM_CALLBACK),
    toVantile(VNM_SETTABORDER),
    toVantile(VNM_RESET, showFirstRow),
    on(VNM_RETRIEVE, retrieveRows),
    arrangingRequest(VNM_SORT),
    arrangingRequest(VNM_FILTER),
    on(VNM_INSERTROW, insertVantileRow),
    on(VNM_DELETEROW, deleteVantileRow),

    currentRowRequest(VNM_GETROW),
    currentRowRequest(VNM_GETSELECTEDROW),
    currentRowRequest(VNM_GETCLICKEDROW),
    on(VNM_ISSELECTED, [](Control& control, None, long row) { return row == control.row; }),
    rowRequest(VNM_SCROLLTOROW, goToRow),
    rowRequest(VNM_SCROLLNEXTROW, scrollNextRow),
    rowRequest(VNM_SCROLLPRIORROW, scrollPriorRow),
    rowRequest(VNM_SCROLLNEXTPAGE, scrollNextPage),
    rowRequest(VNM_SCROLLPRIORPAGE, scrollPriorPage),

    on(VNM_GETCOLUMN, currentColumn),
    on(VNM_GETCLICKEDCOLUMN, currentColumn),
    on(VNM_ACCEPTTEXT, [](Control& control) { return storeFieldEdit(control) ? VN_OK : VNE_FAILED; }),
    on(VNM_RESTORETEXT, discardFieldEdit),
    on(VNM_GETEDITWINDOW, [](Control& control) { return control.window; }),
    on(VNM_TABSTOPCOUNT, hasEditableColumn),
    withResult(VNM_GETBORDERSTYLE, VNE_FAILED),
    withResult(VNM_SETBORDERSTYLE, VNE_FAILED),
    withResult(VNM_SETROWINDICATOR, VNE_FAILED),
};

struct UnknownFields {
  std::string names{};
};

const char* unknownFields(Control& control) {
  std::string& names = control.state<UnknownFields>().names;
  names.clear();
  const std::shared_ptr<SourceRows> rows = ownRowsOf(control);
  for (const std::string& name : rows ? rows->unknownFields() : std::vector<std::string>()) names += (names.empty() ? "" : "\t") + name;
  return names.c_str();
}

const MessageTable rowMessages{
    on(RTCM_UNKNOWNFIELDS, unknownFields),
    on(RTCM_UNREADDOCUMENT, [](Control& control) { return unreadDocumentText(control).c_str(); }),
    on(RTCM_BINDROWS, showBoundRows),
    rowRequest(RTCM_SCROLLTOROW, goToRow),
    on(RTCM_ROWCHANGED, showChangedRow),
    on(RTCM_ENTRIESCHANGED, applyEntries),
    on(RTCM_ADDCOMPUTE, addComputedField),
    on(RTCM_STOREFIELD, storeFieldText),
    on(RTCM_SETROWCOLUMN, goToRowAndColumn),
    on(RTCM_ROWSTHATFIT, [](Control& control) { return std::max(control.row - rowCountOf(control), 1L); }),
};

}  // namespace
}  // namespace richtext::control
