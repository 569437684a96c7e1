// The handlers of the VnMessage requests, which kqvne80.h describes. They translate the parameters, in which rows are counted from 1, into
// calls of the engine's functions, in which rows are counted from 0.
#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>
#include <string>

#include "hostapi/database/kqselect.h"
#include "include/kqvne80.h"
#include "platform/support/cstring.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "vantile/children/child.h"
#include "vantile/children/lists.h"
#include "vantile/children/lookup.h"
#include "vantile/children/nestedloader.h"
#include "vantile/children/nestedrows.h"
#include "vantile/record/livedocument.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/render/printing/print.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/reselect.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/selectstatement.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/derived.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/prompts.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/transfer/hostrows.h"
#include "vantile/rows/transfer/import/import.h"
#include "vantile/rows/transfer/saveas.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/columnsettings.h"
#include "vantile/window/editing/deleterow.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/navigation.h"
#include "vantile/window/editing/popups.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/editing/typedtext.h"
#include "vantile/window/embedded/activeobject.h"
#include "vantile/window/embedded/nestedwindow.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/input/keyboard.h"
#include "vantile/window/input/mnemonics.h"
#include "vantile/window/messages/automation.h"
#include "vantile/window/messages/messagetable.h"
#include "vantile/window/mouse/buttonpress.h"
#include "vantile/window/mouse/mouse.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/taborder.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/windowmessage.h"
#include "vantile/window/windowowner.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

const char* stringAt(Param address) { return reinterpret_cast<const char*>(address); }

Param doneOrFailed(bool succeeded) { return succeeded ? VN_DONE : VNE_FAILED; }

bool isRowNumber(VnInstance& vantile, Param row) { return row >= 1 && row <= viewOf(vantile).rowCount(); }

// ---- The database ----

Param onRetrieve(VnInstance& vantile, Param yields, Param arguments) {
  const RetrieveArguments values = arguments ? toRetrieveArguments(object<const VnRetrieveArgs>(arguments)) : RetrieveArguments();
  return retrievalOf(vantile).start(values, yields && !isNestedReport(vantile));
}

Param onUpdate(VnInstance& vantile, Param ignoresTypedText, Param keepsChangeFlags) {
  return updateDatabase(vantile, {.acceptsText = !ignoresTypedText, .resetsFlags = !keepsChangeFlags});
}

Param onReselectRow(VnInstance& vantile, Param, Param row) {
  return row >= 1 && row <= viewOf(vantile).rows->count() ? reselectRow(vantile, row - 1) : VNE_FAILED;
}

Param onGetSqlSelect(VnInstance& vantile, Param, Param resultAddress) {
  if (!resultAddress) return VNE_FAILED;
  char*& result = object<char*>(resultAddress);
  result = nullptr;
  if (!vantile.table || vantile.table->retrieve.empty()) return VNE_FAILED;

  const Transaction* const database = connectionOf(vantile).ownerTransaction;
  const std::optional<std::string> sql = database ? vm::selectToSql(vantile.table->retrieve, *database) : vantile.table->retrieve;
  if (!sql) return VNE_FAILED;

  result = strdup(withOwnCriteria(*sql, vantile).c_str());
  return VN_OK;
}

Param onSetSqlSelect(VnInstance& vantile, Param, Param sql) { return doneOrFailed(sql && replaceSelect(vantile, stringAt(sql))); }

Param onResetTrans(VnInstance& vantile, Param, Param transaction) {
  withdrawTransaction(vantile, reinterpret_cast<const Transaction*>(transaction));
  return VN_OK;
}

// ---- Rows ----

// Text that is rejected does not keep the row from being inserted.
Param onInsertRow(VnInstance& vantile, Param, Param before) {
  const TrackedRow rowBelow(*viewOf(vantile).displayedRows(), before - 1);
  acceptText(vantile);
  if (const std::optional<long> index = rowBelow.find(*viewOf(vantile).displayedRows())) before = *index + 1;
  const long row = insertRow(vantile, before - 1);
  return row < 0 ? Param(VNE_FAILED) : row + 1;
}

Param onDeleteRow(VnInstance& vantile, Param, Param row) {
  return row >= 0 && deleteRow(vantile, row > 0 ? row - 1 : currentRow(vantile)) ? VN_DONE : VNE_BADROW;
}

// An update refers to the rows that it is sending, so they cannot be discarded from one of its notifications.
Param onReset(VnInstance& vantile, Param, Param) {
  if (connectionOf(vantile).isUpdating()) return VNE_FAILED;

  if (DerivedRows* const derived = derivedRowsOf(vantile)) derived->discardSourceRows();
  discardRows(vantile);
  return VN_DONE;
}

Param onLoadRows(VnInstance& vantile, Param, Param rows) {
  return rows ? Param(loadHostRows(vantile, object<const HostRows>(rows))) : Param(VNE_FAILED);
}

// The rows of a crosstab are computed, so none can be added. Displayed texts can only be translated once the lists have their rows.
Param onImport(VnInstance& vantile, Param, Param request) {
  if (showsComputedRows(vantile)) return 0;
  prepareLookups(vantile);
  return importRows(vantile, reinterpret_cast<const VnImportRequest*>(request), valueForListedText);
}

// An item whose text is rejected is saved with its old value, and printed with it below.
Param onSaveAs(VnInstance& vantile, Param type, Param file) {
  acceptTypedTextInAllWindows(vantile);
  return saveAs(vantile, file ? stringAt(file) : "", int(type));
}

// Returns the string at `address`. For a null string it asks the user, and returns nullopt if that is not possible or the user cancels.
std::optional<std::string> givenOrAsked(VnInstance& vantile, Param address, std::optional<std::string> (Prompts::*ask)(VnInstance&)) {
  if (address) return stringAt(address);

  Prompts* const prompts = promptsFor(vantile);
  return prompts && vantile.table ? (prompts->*ask)(vantile) : std::nullopt;
}

Param onSetSort(VnInstance& vantile, Param, Param order) {
  const std::optional<std::string> text = givenOrAsked(vantile, order, &Prompts::sort);
  return doneOrFailed(text && setSort(vantile, *text));
}

Param onSetFilter(VnInstance& vantile, Param, Param condition) {
  const std::optional<std::string> text = givenOrAsked(vantile, condition, &Prompts::filter);
  return text && setFilter(vantile, *text) ? VN_OK : VNE_FAILED;
}

// Every window on the rows loses its current cell when they are arranged, and with it the text that is being typed there.
bool acceptTextBeforeArranging(VnInstance& vantile) { return acceptText(vantile) && acceptTypedTextInAllWindows(vantile); }

Param onSort(VnInstance& vantile, Param, Param) {
  if (!acceptTextBeforeArranging(vantile)) return VNE_FAILED;
  if (!vantile.table || vantile.table->sort.keys.empty() || viewOf(vantile).rows->count() == 0) return 0;
  return doneOrFailed(arrangeRows(vantile, sortStep | groupSortStep));
}

Param onFilter(VnInstance& vantile, Param, Param) {
  if (!acceptTextBeforeArranging(vantile) || !arrangeRows(vantile, filterStep | groupSortStep)) return VNE_FAILED;
  return viewOf(vantile).rows->count(Rows::filtered);
}

template <Rows::Buffer buffer>
Param onCountRows(VnInstance& vantile, Param, Param) {
  return buffer == Rows::primary ? viewOf(vantile).rowCount() : viewOf(vantile).rows->count(buffer);
}

Param onModifiedCount(VnInstance& vantile, Param, Param) {
  const Rows& rows = *viewOf(vantile).rows;
  long count = 0;
  for (const Rows::Buffer buffer : Rows::undeletedBuffers) {
    for (long row = 0; row < rows.count(buffer); row++) count += rows.row(row, buffer).hasFlag(Row::modified);
  }
  return count;
}

// ---- The selection ----

Param onSelectRow(VnInstance& vantile, Param isSelected, Param row) {
  if (row != 0 && !isRowNumber(vantile, row)) return VNE_BADROW;

  selectRow(vantile, row != 0 ? std::optional(row - 1) : std::nullopt, isSelected);
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
  return VN_DONE;
}

Param onGetSelectedRow(VnInstance& vantile, Param, Param after) { return nextSelectedRow(vantile, std::max(after, Param(0))) + 1; }

Param onIsSelected(VnInstance& vantile, Param, Param row) {
  return isRowNumber(vantile, row) ? viewOf(vantile).isSelected(row - 1) : Param(VNE_BADROW);
}

// ---- The current cell ----

Param onGetRow(VnInstance& vantile, Param, Param) { return isNestedReport(vantile) ? 0 : currentRow(vantile) + 1; }

Param onGetColumn(VnInstance& vantile, Param wantsName, Param) {
  const CellPosition cell = currentCell(vantile);
  if (!cell.object) return 0;
  return wantsName ? param(strdup(cell.object->name.c_str())) : cell.column();
}

template <NavigationAction action>
Param onNavigate(VnInstance& vantile, Param column, Param row) {
  performNavigation(vantile, action, action == NavigationAction::toRow ? row : column);
  return visibleRows(vantile).first + 1;
}

Param onAcceptText(VnInstance& vantile, Param, Param) { return doneOrFailed(acceptText(vantile)); }

Param onRestoreText(VnInstance& vantile, Param, Param) {
  discardEdit(vantile);
  return VN_OK;
}

Param onCloseDropDown(VnInstance& vantile, Param, Param) {
  closeOrdinaryDropDown(vantile);
  return VN_OK;
}

Param onGetEditWindow(VnInstance& vantile, Param, Param) {
  const CellPosition cell = currentCell(vantile);
  const Window list = cell.style<VnDropDownVantile>() ? listWindowOf(*cell.object) : Window();
  return (list ? list : editWindowOf(vantile)).id();
}

Param onSetCharSize(VnInstance& vantile, Param, Param font) {
  if (font) setCharacterSize(vantile, Font::fromHandle(font));
  return VN_OK;
}

Param onOleDeactivate(VnInstance& vantile, Param, Param windowToClose) {
  if (deactivateOleObject(vantile, OleRetry::never)) Window(windowToClose).postMessage(WM_CLOSE);
  return VN_OK;
}

// ---- The keyboard and the mouse ----

Param onAccelerator(VnInstance& vantile, Param character, Param) {
  if (!jumpToMnemonic(vantile, character)) return 0;

  callForeign(vantile, [&] { windowOf(vantile).setFocus(); });
  return VN_DONE;
}

Param onGetSysChar(VnInstance& vantile, Param, Param) { return pendingSysChar(vantile); }

Param onGetClickedRow(VnInstance& vantile, Param, Param) { return clickedRow(vantile); }

Param onGetClickedColumn(VnInstance& vantile, Param, Param) { return clickedColumn(vantile); }

Param onGetClickedButton(VnInstance& vantile, Param bufferSize, Param bufferAddress) {
  const ActiveButton button = activeButton(vantile);
  char* const buffer = reinterpret_cast<char*>(bufferAddress);
  if (buffer && bufferSize > 0 && !button.name.empty()) {
    const std::size_t length = button.name.copy(buffer, std::size_t(bufferSize) - 1);
    buffer[length] = '\0';
  }
  return button.row + 1;
}

// ---- Settings ----

Param onRelayout(VnInstance& vantile, Param, Param) {
  markDefinitionChanged(vantile);
  refresh(vantile, Effects::layout | Effects::bands | Effects::names);
  return VN_OK;
}

Param onSetTabOrder(VnInstance& vantile, Param column, Param sequence) { return setTabOrder(vantile, int(column), int(sequence)); }

Param onTabStopCount(VnInstance& vantile, Param, Param) { return tabStopCount(vantile); }

Param onGetBorderStyle(VnInstance& vantile, Param column, Param) { return columnBorder(vantile, int(column)); }

Param onSetBorderStyle(VnInstance& vantile, Param border, Param column) { return setColumnBorder(vantile, int(column), int(border)); }

Param onGraph(VnInstance& vantile, Param, Param name) {
  const VnObject* const object = vantile.findObject(platform::textOrEmpty(reinterpret_cast<const char*>(name)));
  const PaintedGraph painted = paintedGraphOf(vantile, object);
  return painted.live && !isNestedReport(vantile) ? painted.live->id() : 0;
}

Param onSetRowIndicator(VnInstance& vantile, Param kind, Param picture) {
  return setRowIndicator(vantile, int(kind), reinterpret_cast<const Bitmap*>(picture));
}

Param onSetCallback(VnInstance& vantile, Param, Param callback) {
  if (WindowOwner* const owner = windowOwnerOf(vantile)) owner->setCallback(reinterpret_cast<VnCallback>(callback));
  return VN_OK;
}

Param onIsDropDownChild(VnInstance& vantile, Param, Param) { return (windowStyleOf(vantile) & VNS_DROPDOWNCHILD) != 0; }

Param onAutomation(VnInstance& vantile, Param kind, Param) { return runAutomationRequest(vantile, int(kind)); }

// ---- Children ----

// Returns the window of the child that the object of this name shows, or null.
Window findChildWindow(VnInstance& parent, std::string_view objectName) {
  VnObject* const object = parent.findObject(objectName);
  if (auto* const report = cast<VnReport>(object)) return nestedWindowOf(parent, *report);

  const auto* const column = cast<VnColumnObject>(object);
  return column ? listWindowOf(*column) : Window();
}

Param onGetChild(VnInstance& vantile, Param, Param name) { return name ? findChildWindow(vantile, stringAt(name)).id() : 0; }

Param onFindChildName(VnInstance& vantile, Param, Param name) { return name && isNameOnChildChain(vantile, stringAt(name)); }

Param onNestedRowCount(VnInstance& vantile, Param, Param) { return nestedRowCount(vantile); }

// ---- Printing ----

Param onPrint(VnInstance& vantile, Param suppressesDialogs, Param printerDc) {
  acceptTypedTextInAllWindows(vantile);
  if (!fetchRemainingRows(vantile)) return VNE_FAILED;
  return printerDc ? printInto(vantile, object<PrinterDc>(printerDc))
                   : printJob(vantile, suppressesDialogs ? PrintDialogs::suppressed : PrintDialogs::shown);
}

// A child is printed only as a part of its parent.
Param onPrintDialog(VnInstance& vantile, Param suppressesDialogs, Param printerDc) {
  Prompts* const prompts = promptsFor(vantile);
  if (!prompts || !canModalBeAnswered() || childLinkOf(vantile) || isPrinting(vantile)) return VNE_FAILED;
  if (!prompts->printSettings(vantile)) return VN_OK;
  return liveDocumentOf(vantile) ? sendToWindow(vantile, VNM_PRINT, suppressesDialogs, printerDc)
                                 : onPrint(vantile, suppressesDialogs, printerDc);
}

Param onPrintCancel(VnInstance& vantile, Param, Param) { return cancelPrint(vantile); }

constexpr MessageEntry requests[] = {
    {VNM_RETRIEVE, onRetrieve, MessageScope::primaryVantile},
    {VNM_UPDATE, onUpdate, MessageScope::primaryVantile},
    {VNM_RESELECTROW, onReselectRow, MessageScope::primaryVantile},
    {VNM_GETSQLSELECT, onGetSqlSelect, MessageScope::primaryVantile},
    {VNM_SETSQLSELECT, onSetSqlSelect, MessageScope::primaryVantile},
    {VNM_OBSOLETESQL, returnConstant<VNE_FAILED>},
    {VNM_RESETTRANS, onResetTrans},

    {VNM_INSERTROW, onInsertRow, MessageScope::notCrosstab},
    {VNM_DELETEROW, onDeleteRow, MessageScope::notCrosstab},
    {VNM_RESET, onReset, MessageScope::primaryVantile},
    {VNM_LOADROWS, onLoadRows, MessageScope::primaryVantile},
    {VNM_IMPORT, onImport, MessageScope::primaryVantile},
    {VNM_SAVEAS, onSaveAs},
    {VNM_SETSORT, onSetSort, MessageScope::primaryVantile},
    {VNM_SORT, onSort, MessageScope::primaryVantile},
    {VNM_SETFILTER, onSetFilter, MessageScope::primaryVantile},
    {VNM_FILTER, onFilter, MessageScope::primaryVantile},
    {VNM_ROWCOUNT, onCountRows<Rows::primary>},
    {VNM_DELETEDCOUNT, onCountRows<Rows::deleted>},
    {VNM_FILTEREDCOUNT, onCountRows<Rows::filtered>},
    {VNM_MODIFIEDCOUNT, onModifiedCount},

    {VNM_SELECTROW, onSelectRow},
    {VNM_GETSELECTEDROW, onGetSelectedRow},
    {VNM_ISSELECTED, onIsSelected},

    {VNM_GETROW, onGetRow},
    {VNM_GETCOLUMN, onGetColumn},
    {VNM_SCROLLTOROW, onNavigate<NavigationAction::toRow>},
    {VNM_SCROLLTOCOLUMN, onNavigate<NavigationAction::toColumn>},
    {VNM_SCROLLNEXTROW, onNavigate<NavigationAction::nextRow>},
    {VNM_SCROLLPRIORROW, onNavigate<NavigationAction::priorRow>},
    {VNM_SCROLLNEXTPAGE, onNavigate<NavigationAction::nextPage>},
    {VNM_SCROLLPRIORPAGE, onNavigate<NavigationAction::priorPage>},
    {VNM_SCROLLFIRSTROW, onNavigate<NavigationAction::firstRow>},
    {VNM_SCROLLLASTROW, onNavigate<NavigationAction::lastRow>},
    {VNM_SCROLLFIRSTCOLUMN, onNavigate<NavigationAction::firstColumn>},
    {VNM_SCROLLLASTCOLUMN, onNavigate<NavigationAction::lastColumn>},
    {VNM_ACCEPTTEXT, onAcceptText},
    {VNM_RESTORETEXT, onRestoreText},
    {VNM_CLOSEDROPDOWN, onCloseDropDown},
    {VNM_GETEDITWINDOW, onGetEditWindow},
    {VNM_SETCHARSIZE, onSetCharSize},
    {VNM_OLEDEACTIVATE, onOleDeactivate},

    {VNM_ACCELERATOR, onAccelerator},
    {VNM_GETSYSCHAR, onGetSysChar},
    {VNM_GETCLICKEDROW, onGetClickedRow},
    {VNM_GETCLICKEDCOLUMN, onGetClickedColumn},
    {VNM_GETCLICKEDBUTTON, onGetClickedButton},

    {VNM_RELAYOUT, onRelayout},
    {VNM_SETTABORDER, onSetTabOrder},
    {VNM_TABSTOPCOUNT, onTabStopCount},
    {VNM_GETBORDERSTYLE, onGetBorderStyle},
    {VNM_SETBORDERSTYLE, onSetBorderStyle},
    {VNM_GRAPH, onGraph},
    {VNM_SETROWINDICATOR, onSetRowIndicator},
    {VNM_CALLBACK, onSetCallback},
    {VNM_ISDROPDOWNCHILD, onIsDropDownChild},
    {VNM_AUTOMATION, onAutomation},

    {VNM_GETCHILD, onGetChild},
    {VNM_FINDCHILDNAME, onFindChildName},
    {VNM_NESTEDROWCOUNT, onNestedRowCount},

    {VNM_PRINT, onPrint, MessageScope::notNested},
    {VNM_PRINTDIALOG, onPrintDialog, MessageScope::notNested},
    {VNM_PRINTCANCEL, onPrintCancel},
};

}  // namespace

std::span<const MessageEntry> requestTable() { return requests; }

}  // namespace vn
