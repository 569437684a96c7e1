// What a Vantile's window answers to each message.
#include "platform/window/messages.h"

#include "hostapi/database/kqselect.h"
#include "hostapi/formats/localesettings.h"
#include "include/kqvne80.h"
#include "platform/window/input.h"
#include "vantile/render/print.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/database/update.h"
#include "vantile/rows/hostrows.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/columnsettings.h"
#include "vantile/window/editing/deleterow.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/input/buttons.h"
#include "vantile/window/input/cellkeys.h"
#include "vantile/window/input/drag.h"
#include "vantile/window/input/keyboard.h"
#include "vantile/window/input/mouse.h"
#include "vantile/window/input/navigation.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/painting/mousepointer.h"
#include "vantile/window/painting/paint.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/painting/timer.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/windowowner.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

enum MessageOption : unsigned { forOwnerOfRows = 1, notInCrosstab = 2 };
struct MessageRow {
  unsigned message;
  unsigned options;
  Param (*answer)(VnInstance& vantile, Param wParam, Param lParam);
};

template <unsigned message>
Param usual(VnInstance& vantile, Param wParam, Param lParam) {
  return callForeign(vantile, [&] { return defWindowProc(windowOf(vantile), message, wParam, lParam); });
}

template <Param value>
Param always(VnInstance&, Param, Param) {
  return value;
}

Param onSize(VnInstance& vantile, Param how, Param size) {
  refresh(vantile, Effects::bands);
  notify(vantile, windowResized, how, loWord(size), hiWord(size));
  return 0;
}

Param onMove(VnInstance& vantile, Param, Param) {
  closeDropDown(vantile);
  return notify(vantile, windowMoved);
}

Param onEnable(VnInstance& vantile, Param on, Param) {
  for (const Window child : windowOf(vantile).children()) callForeign(vantile, [&] { child.enableWindow(on); });
  return 0;
}

Param onSetRedraw(VnInstance& vantile, Param on, Param) {
  const Param answer = usual<WM_SETREDRAW>(vantile, on, 0);
  setRedraw(vantile, on);
  return answer;
}

Param onShow(VnInstance& vantile, Param isShown, Param why) {
  if (isShown)
    setRedraw(vantile, true);
  else
    closeDropDown(vantile);
  return usual<WM_SHOWWINDOW>(vantile, isShown, why);
}

Param onSettings(VnInstance& vantile, Param what, Param section) {
  vm::reloadLocaleSettings();
  refresh(vantile, Effects::layout);
  return usual<WM_WININICHANGE>(vantile, what, section);
}

template <unsigned message>
Param onActivate(VnInstance& vantile, Param wParam, Param lParam) {
  if (windowStyleOf(vantile) & (styleDropDownChild | styleNoActivate)) return MA_NOACTIVATE;
  if (message == WM_MOUSEACTIVATE) callForeign(vantile, [&] { windowOf(vantile).setFocus(); });
  return usual<message>(vantile, wParam, lParam);
}

template <unsigned message, const Notification<>& notice>
Param onFrame(VnInstance& vantile, Param wParam, Param lParam) {
  const int answer = notify(vantile, notice);
  return answer ? answer : usual<message>(vantile, wParam, lParam);
}

template <unsigned message>
Param onControlColors(VnInstance& vantile, Param dc, Param control) {
  const Param brush = onControlColor(vantile, dc, control);
  return brush ? brush : usual<message>(vantile, dc, control);
}

constexpr MessageRow standardMessages[] = {
    {WM_MOVE, 0, onMove},
    {WM_SIZE, 0, onSize},
    {WM_ACTIVATE, 0, onActivate<WM_ACTIVATE>},
    {WM_SETFOCUS, 0, onSetFocus},
    {WM_KILLFOCUS, 0, onKillFocus},
    {WM_ENABLE, 0, onEnable},
    {WM_SETREDRAW, 0, onSetRedraw},
    {WM_PAINT, 0, onPaint},
    {WM_CLOSE, 0, [](VnInstance& vantile, Param, Param) -> Param { return isPrinting(vantile); }},  // whoever made the window ends it
    {WM_QUERYENDSESSION, 0, [](VnInstance& vantile, Param, Param) -> Param { return !isPrinting(vantile); }},
    {WM_ERASEBKGND, 0, always<1>},  // the paint does it
    {WM_SHOWWINDOW, 0, onShow},
    {WM_WININICHANGE, 0, onSettings},
    {WM_CANCELMODE, 0, [](VnInstance& vantile, Param, Param) -> Param { return cancelDrag(vantile), 0; }},
    {WM_SETCURSOR, 0, onSetCursor},
    {WM_MOUSEACTIVATE, 0, onActivate<WM_MOUSEACTIVATE>},
    {WM_NCHITTEST, 0, onFrame<WM_NCHITTEST, frameHitTest>},
    {WM_NCLBUTTONDOWN, 0, onFrame<WM_NCLBUTTONDOWN, frameLeftDown>},
    {WM_NCLBUTTONDBLCLK, 0, onFrame<WM_NCLBUTTONDBLCLK, frameDoubleClicked>},
    {WM_NCRBUTTONDOWN, 0, onFrame<WM_NCRBUTTONDOWN, frameRightDown>},
    {WM_GETDLGCODE, 0, always<DLGC_WANTARROWS | DLGC_WANTTAB | DLGC_WANTALLKEYS>},
    {WM_KEYDOWN, 0, onKeyDown},
    {WM_CHAR, 0, onChar},
    {WM_SYSCHAR, 0, onSysChar},
    {WM_SYSCOMMAND, 0, onSysCommand},
    {WM_COMMAND, 0, onCommand},
    {WM_CTLCOLOREDIT, 0, onControlColors<WM_CTLCOLOREDIT>},
    {WM_CTLCOLORSTATIC, 0, onControlColors<WM_CTLCOLORSTATIC>},
    {WM_TIMER, 0, onTimer},
    {WM_HSCROLL, 0, [](VnInstance& vantile, Param code, Param) { return onHorizontalScroll(vantile, loWord(code), hiWord(code)); }},
    {WM_VSCROLL, 0, [](VnInstance& vantile, Param code, Param) { return onVerticalScroll(vantile, loWord(code), hiWord(code)); }},
    {WM_MOUSEMOVE, 0, onMouseMove},
    {WM_LBUTTONDOWN, 0, onLeftButtonDown},
    {WM_LBUTTONUP, 0, onLeftButtonUp},
    {WM_LBUTTONDBLCLK, 0, onLeftDoubleClick},
    {WM_RBUTTONDOWN, 0, onRightButtonDown},
    {WM_RBUTTONUP, 0, onRightButtonUp},
    {WM_RBUTTONDBLCLK, 0, onRightDoubleClick},
    {WM_MBUTTONDOWN, 0, always<0>},
    {WM_MBUTTONUP, 0, always<0>},
    {WM_MOUSEWHEEL, 0, onMouseWheel},
};

std::string_view textOf(Param address) { return address ? std::string_view(&object<const char>(address)) : std::string_view(); }
int signOf(bool done) { return done ? 1 : -1; }

Param retrieve(VnInstance& vantile, Param yields, Param arguments) {  // `Arguments`, or none
  return retrievalOf(vantile).start(arguments ? toRetrieveArguments(object<const VnRetrieveArgs>(arguments)) : RetrieveArguments(), yields);
}

Param sortRows(VnInstance& vantile, Param, Param) {
  if (!acceptText(vantile)) return -1;
  if (!vantile.table || vantile.table->sort.keys.empty() || viewOf(vantile).rowCount() == 0) return 0;
  arrangeRows(vantile, sortStep | groupSortStep);
  return 1;
}

Param filterRows(VnInstance& vantile, Param, Param) {
  if (!acceptText(vantile)) return -1;
  arrangeRows(vantile, filterStep | groupSortStep);
  return viewOf(vantile).rows->count(Rows::filtered);
}

Param insertBefore(VnInstance& vantile, Param, Param row) {
  acceptText(vantile);  // what is refused is lost: the row comes all the same
  return insertRow(vantile, row - 1) + 1;
}

Param columnOrItsName(VnInstance& vantile, Param wantsName, Param) {  // a name is good until the next question
  struct Answered {
    std::string name;
  };
  const CurrentCell& cell = currentCell(vantile);
  if (cell.column < 0) return 0;
  const VnColumnObject& column = *vantile.columnObjects()[std::size_t(cell.column)];
  if (!wantsName) return column.column.value;
  std::string& name = vantile.state.get<Answered>().name;
  name = column.name;
  return param(name.c_str());
}

template <int action>
Param scrollBy(VnInstance& vantile, Param wParam, Param lParam) {  // the first row that shows
  performNavigation(vantile, action, action == toRow ? lParam : wParam);
  return visibleRows(vantile).first + 1;
}

template <Rows::Buffer buffer>
Param countOf(VnInstance& vantile, Param, Param) {
  return viewOf(vantile).rows->count(buffer);
}

Param modifiedCount(VnInstance& vantile, Param, Param) {
  const Rows& rows = *viewOf(vantile).rows;
  long count = 0;
  for (const Rows::Buffer buffer : {Rows::primary, Rows::filtered})
    for (long row = 0; row < rows.count(buffer); row++) count += rows.row(row, buffer).hasFlag(Row::modified);
  return count;
}

bool hasRow(VnInstance& vantile, Param row) { return row >= 1 && row <= viewOf(vantile).rowCount(); }

Param selectOrNot(VnInstance& vantile, Param on, Param row) {
  if (row && !hasRow(vantile, row)) return -1;
  selectRow(vantile, row ? std::optional(row - 1) : std::nullopt, on);
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
  return 1;
}

Param resetTransaction(VnInstance& vantile, Param, Param transaction) {
  Transaction*& given = connectionOf(vantile).ownerTransaction;
  if (param(given) == transaction) given = nullptr;
  return 0;
}

Param copySelect(VnInstance& vantile, Param, Param address) {  // freed by whoever asks, with vnStgFree
  if (!address || !vantile.table || vantile.table->retrieve.empty()) return -1;
  const Transaction* const database = connectionOf(vantile).ownerTransaction;
  const auto text = database ? selectToSql(vantile.table->retrieve, *database) : vantile.table->retrieve;
  if (!text) return -1;
  *reinterpret_cast<char**>(address) = strdup(text->c_str());
  return 0;
}

Param goToMnemonic(VnInstance& vantile, Param character, Param) {
  if (!jumpToMnemonic(vantile, character)) return 0;
  callForeign(vantile, [&] { windowOf(vantile).setFocus(); });
  return 1;
}

Param registerCallback(VnInstance& vantile, Param, Param function) {
  if (WindowOwner* const owner = windowOwnerOf(vantile)) owner->callback = reinterpret_cast<WindowOwner::Callback>(function);
  return 0;
}

Param copyButton(VnInstance& vantile, Param size, Param buffer) {  // its name; the answer is its row
  const ActiveButton button = activeButton(vantile);
  char* const into = reinterpret_cast<char*>(buffer);
  if (size > 0 && into && !button.name.empty()) into[button.name.copy(into, std::size_t(size) - 1)] = '\0';
  return button.row + 1;
}

constexpr MessageRow privateMessages[] = {
    {1302, 0, [](VnInstance& vantile, Param, Param) -> Param { return discardEdit(vantile), 0; }},
    {1303, 0,
     [](VnInstance& vantile, Param quietly, Param document) -> Param {
       return document ? printInto(vantile, *reinterpret_cast<PrinterDc*>(document)) : printJob(vantile, quietly);
     }},
    {1304, forOwnerOfRows,
     [](VnInstance& vantile, Param asItIs, Param keepsMarks) -> Param { return updateDatabase(vantile, !asItIs, !keepsMarks); }},
    {1306, forOwnerOfRows, retrieve},
    {1307, notInCrosstab, [](VnInstance& vantile, Param, Param row) -> Param { return deleteRow(vantile, row); }},
    {1308, forOwnerOfRows, sortRows},
    {1309, forOwnerOfRows, [](VnInstance& vantile, Param, Param text) -> Param { return signOf(setSort(vantile, textOf(text))); }},
    {1310, forOwnerOfRows, filterRows},
    {1311, forOwnerOfRows, [](VnInstance& vantile, Param, Param text) -> Param { return setFilter(vantile, textOf(text)) ? 0 : -1; }},
    {1312, notInCrosstab, insertBefore},
    {1313, 0, [](VnInstance& vantile, Param, Param) -> Param { return currentRow(vantile) + 1; }},
    {1314, 0, columnOrItsName},
    {1315, 0, scrollBy<toRow>},
    {1316, 0, scrollBy<nextRow>},
    {1317, 0, scrollBy<priorRow>},
    {1318, 0, scrollBy<nextPage>},
    {1319, 0, scrollBy<priorPage>},
    {1320, 0, countOf<Rows::primary>},
    {1321, 0, countOf<Rows::deleted>},
    {1322, 0, countOf<Rows::filtered>},
    {1323, 0, modifiedCount},
    {1324, 0, scrollBy<firstRow>},
    {1325, 0, scrollBy<firstColumn>},
    {1326, 0, scrollBy<lastRow>},
    {1327, 0, scrollBy<lastColumn>},
    {1329, forOwnerOfRows,
     [](VnInstance& vantile, Param, Param) -> Param {
       if (connectionOf(vantile).isUpdating) return -1;  // half of a row may be on its way
       discardRows(vantile);
       return 1;
     }},
    {1330, 0, [](VnInstance& vantile, Param column, Param sequence) -> Param { return setTabOrder(vantile, int(column), int(sequence)); }},
    {1333, 0, selectOrNot},
    {1334, 0, [](VnInstance& vantile, Param, Param row) -> Param { return nextSelectedRow(vantile, std::max(row, Param(0))) + 1; }},
    {1335, 0, [](VnInstance& vantile, Param, Param) -> Param { return clickedCell(vantile).column; }},
    {1336, 0, [](VnInstance& vantile, Param, Param) -> Param { return clickedCell(vantile).row; }},
    {1337, 0,
     [](VnInstance& vantile, Param, Param row) -> Param { return hasRow(vantile, row) ? viewOf(vantile).isSelected(row - 1) : -1; }},
    {1338, 0, [](VnInstance& vantile, Param, Param) -> Param { return signOf(acceptText(vantile)); }},
    {1339, forOwnerOfRows, copySelect},
    {1340, forOwnerOfRows, always<-1>},  // a request that nobody may make any more
    {1341, forOwnerOfRows,
     [](VnInstance& vantile, Param, Param text) -> Param { return signOf(replaceSelect(vantile, std::string(textOf(text)))); }},
    {1342, forOwnerOfRows,
     [](VnInstance& vantile, Param, Param row) -> Param { return hasRow(vantile, row) ? reselectRow(vantile, row - 1) : -1; }},
    {1343, 0, [](VnInstance& vantile, Param column, Param) -> Param { return columnBorder(vantile, int(column)); }},
    {1344, 0, [](VnInstance& vantile, Param border, Param column) -> Param { return setColumnBorder(vantile, int(column), int(border)); }},
    {1345, 0,
     [](VnInstance& vantile, Param kind, Param picture) -> Param {
       return setRowIndicator(vantile, int(kind), reinterpret_cast<const Bitmap*>(picture));
     }},
    {1346, 0, [](VnInstance& vantile, Param, Param) -> Param { return closeDropDown(vantile), 0; }},
    {1347, 0, [](VnInstance& vantile, Param, Param) -> Param { return pendingSysChar(vantile); }},
    {1348, 0, scrollBy<toColumn>},
    {1349, 0, goToMnemonic},
    {1350, 0, resetTransaction},
    {1351, 0, [](VnInstance& vantile, Param, Param) -> Param { return cancelPrint(vantile); }},
    {1353, 0, [](VnInstance& vantile, Param, Param) -> Param { return editWindowOf(vantile).id(); }},
    {1357, 0, [](VnInstance& vantile, Param, Param) -> Param { return tabStopCount(vantile); }},
    {1359, forOwnerOfRows,
     [](VnInstance& vantile, Param, Param rows) -> Param { return loadHostRows(vantile, object<const HostRows>(rows)); }},
    {1363, 0, registerCallback},
    {1364, 0, copyButton},
    {1365, 0, [](VnInstance& vantile, Param, Param) -> Param { return (windowStyleOf(vantile) & styleDropDownChild) != 0; }},
};

const MessageRow* find(std::span<const MessageRow> rows, unsigned message) {
  for (const MessageRow& row : rows)
    if (row.message == message) return &row;
  return nullptr;
}

bool isHeard(VnInstance& vantile, unsigned message) {
  return !(windowStyleOf(vantile) & styleSilent) || message >= WM_USER || message == WM_SIZE;
}

Param answer(VnInstance& vantile, const MessageRow& row, Param wParam, Param lParam) {
  if (row.options & notInCrosstab && vantile.processing == crosstabStyle) return 0;
  VnInstance& owner = primaryVantile(vantile);
  if (!(row.options & forOwnerOfRows) || &owner == &vantile) return row.answer(vantile, wParam, lParam);
  return callForeign(vantile, [&] { return windowOf(owner).sendMessage(row.message, wParam, lParam); });
}

}  // namespace

Param vantileWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE) return onCreate(window, object<CreateStruct>(lParam));
  if (message == WM_DESTROY) return onDestroy(window);
  const MessageRow* const row = message < WM_USER ? find(standardMessages, message) : find(privateMessages, message);
  VnInstance* const vantile = instanceOf(window);
  if (!row || !vantile || !isHeard(*vantile, message)) return defWindowProc(window, message, wParam, lParam);
  return enterVantile(window, [&](VnInstance& entered) { return answer(entered, *row, wParam, lParam); });
}

}  // namespace vn

VnParam vnSendMessage(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::Window(window).sendMessage(message, wParam, lParam);
}
