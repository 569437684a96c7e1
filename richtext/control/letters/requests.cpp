// The VnMessage requests, which reach the control when it is the window of a Vantile, and the control's own messages for rows. The control
// handles those that concern the current row and field, and passes those that concern the data on to the Vantile.
#include <algorithm>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/support/cstring.h"
#include "richtext/control/audience.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/fields.h"
#include "richtext/control/letters/owneraudience.h"
#include "richtext/control/letters/print.h"
#include "richtext/control/letters/sourcerows.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/files.h"
#include "richtext/control/operations/preview.h"
#include "richtext/control/operations/scrolling.h"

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
int goToRow(Control& control, None, long row) {
  if (rowCountOf(control) > 0) return scrollToRow(control, row);

  if (const std::shared_ptr<BoundRows> rows = control.rows) {
    discardFieldEdit(control);
    rows->showCurrentRow();
    control.audience->rowChanged(0);
  }
  return 0;
}

void showFirstRow(Control& control) {
  discardFieldEdit(control);
  goToRow(control, {}, 1);
}

// Whoever is typing into a row that gets another number goes on there. `previous` may be 0 if it has the same one.
void showRowAgain(Control& control, long previous, long row) {
  const bool hasMoved = previous > 0 && previous != row;
  if (control.row != (hasMoved ? previous : row)) return;

  control.row = row;
  if (const std::shared_ptr<BoundRows> rows = control.rows) rows->showCurrentRow();
  if (hasMoved) control.audience->rowChanged(row);
}

// Even a retrieve that fails may have discarded the old rows.
Param retrieveRows(Control& control, Param yields, Param arguments) {
  discardFieldEdit(control);
  const Param result = askVantile(control, VNM_RETRIEVE, yields, arguments);
  if (result > 0) {
    bindRows(control, control.window);
  } else if (control.row > 0 && rowCountOf(control) == 0) {
    showFirstRow(control);
  } else {
    showRowAgain(control, 0, control.row);
  }
  return result;
}

Handler arrangingRequest(unsigned message) {
  return on(message, [message](Control& control) {
    if (!closeFieldEdit(control) || askVantile(control, message) < 0) return VNE_FAILED;

    showFirstRow(control);
    return VN_OK;
  });
}

long insertVantileRow(Control& control, None, int before) {
  const std::shared_ptr<SourceRows> rows = ownRowsOf(control);
  const int row = rows && closeFieldEdit(control) ? vnrte_insert_row(control.window.id(), before) : failed;
  if (row <= 0) return failed;

  // The owner may move or delete the new row as soon as it hears of it.
  const long id = rows->idOf(row);
  control.row = row;
  rows->showNewRow();
  control.audience->rowChanged(row);
  const long place = rows->rowWithId(id);
  return place > 0 ? place : failed;
}

int deleteVantileRow(Control& control, None, long given) {
  const long row = given == 0 ? control.row : given;
  const std::shared_ptr<SourceRows> rows = ownRowsOf(control);
  if (!rows || row < 1 || row > rows->count()) return failed;

  // The owner may move the rows while it takes the text of another one.
  const long id = rows->idOf(row);
  row == control.row ? discardFieldEdit(control) : void(closeFieldEdit(control));
  const long place = rows->rowWithId(id);
  if (place <= 0 || vnrte_delete_row(control.window.id(), int(place)) <= 0) return failed;

  control.row = std::max(place - 1, 1L);
  rows->showCurrentRow();
  refuseKeysForFormerRow(control);
  control.audience->rowChanged(control.row);
  return succeeded;
}

// ---- Columns

bool hasEditableColumn(Control& control) {
  VnEntry* entry = vnrte_first_column(control.window.id());
  while (entry && !vnrte_check_gobcol_update(entry)) entry = vnrte_next_column(entry);
  return entry != nullptr;
}

// What somebody is typing into a Vantile that becomes read-only has been accepted.
void applyEntries(Control& control) {
  const std::shared_ptr<BoundRows> rows = control.inVantile ? ownRowsOf(control) : control.rows;
  if (control.inVantile && !hasEditableColumn(control)) closeFieldEdit(control);
  if (control.inVantile) followVantilePaper(control);
  followPageMargins(control);
  if (rows) rows->documentChanged();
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

  takeUserToField(control, column, name);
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
    on(VNM_SCROLLTOROW, goToRow),
    on(VNM_SCROLLNEXTROW, scrollNextRow),
    on(VNM_SCROLLPRIORROW, scrollPriorRow),
    on(VNM_SCROLLNEXTPAGE, scrollNextPage),
    on(VNM_SCROLLPRIORPAGE, scrollPriorPage),

    on(VNM_GETCOLUMN, currentColumn),
    on(VNM_GETCLICKEDCOLUMN, currentColumn),
    on(VNM_ACCEPTTEXT, [](Control& control) { return acceptFieldEdit(control) ? VN_OK : VNE_FAILED; }),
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
    on(RTCM_BINDROWS, [](Control& control) { return bindRows(control, control.window); }),
    on(RTCM_SCROLLTOROW, goToRow),
    on(RTCM_ROWCHANGED, showRowAgain),
    on(RTCM_ENTRIESCHANGED, applyEntries),
    on(RTCM_ADDCOMPUTE, addComputedField),
    on(RTCM_STOREFIELD, storeFieldText),
    on(RTCM_SETROWCOLUMN, goToRowAndColumn),
    on(RTCM_ROWSTHATFIT, [](Control& control) { return std::max(control.row - rowCountOf(control), 1L); }),
};

}  // namespace
}  // namespace richtext::control
