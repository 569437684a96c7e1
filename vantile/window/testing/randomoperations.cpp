#include "vantile/window/testing/randomoperations.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "include/kqvne80.h"
#include "platform/text/codepage.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/record/columns.h"
#include "vantile/record/instance.h"
#include "vantile/render/appearance/gridcolumns.h"
#include "vantile/storage/olebytes.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/mouse/handles.h"
#include "vantile/window/testing/scriptcalls.h"
#include "vantile/window/testing/windowfixture.h"
#include "vantile/window/viewport/childbars.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/screentarget.h"

namespace vn {

using namespace platform;

namespace {

using Texts = std::vector<std::string>;
using Step = const RandomStep&;

// ---- The texts ----

// In a text, {name} stands for a random one of these values. {column} and {object} stand for names from the Vantile.
const std::map<std::string, Texts> placeholderValues = {
    {"length", {"0", "5", "18", "20", "33", "60", "130", "300"}},
    {"digit", {"0", "1", "2", "3", "4", "5", "6"}},
    {"flag", {"yes", "no"}},
    {"band", {"detail", "detail", "header", "footer", "summary", "header.1", "trailer.1"}},
    {"layer", {"{band}", "{band}", "background", "foreground"}},
    {"position", {"x='{length}' y='{digit}' width='{length}' height='18'", "x='{length}' y='{length}' width='60' height='{length}'"}},
    {"condition",
     {"getrow() = currentrow()", "isselected()", "isrowmodified()", "isrownew()", "mod(getrow(), 2) = 0", "isnull({column})",
      "len(string({column})) > 1", "{column} = {column}[-1]", "rowcount() > 5"}},
    {"expression",
     {"{column}", "{column}[1]", "getrow()", "currentrow()", "rowcount()", "page()", "pagecount()", "rowheight()",
      "count({column} for all)", "max({column} for page)", "lookupdisplay({column})", "if({condition}, 1, 0)",
      "sum(if({condition}, 1, 0) for all)"}},
};

const Texts inputTexts = {"1", "2", "7", "42", "-", "x", "Red", "g", " ", "\b", "\b\b\b", "3\t", "5\r", "several words that wrap"};

// The filter, the sort order and the groups of this child name columns that it does not have.
const std::string damagedList = "amount.ddvn.name=damaged amount.ddvn.datacolumn=id amount.ddvn.displaycolumn=amount";

const Texts modifyTexts = {
    "{object}.x={length}",
    "{object}.y={length}",
    "{object}.width={length}",
    "{column}.width='60~t{column} * 3'",
    "{object}.height={length}",
    "{object}.border={digit}",
    "{object}.font.height=-1{digit}",
    "{object}.visible={digit}",
    "{object}.visible='1~tif({condition}, 0, 1)'",
    "{object}.color='0~tif({condition}, 255, 0)'",
    "{object}.x='0~tif({condition}, {length}, {length})'",
    "{object}.height='18~tif({condition}, {length}, {length})'",
    "{object}.background.mode=2 {object}.background.color='0~tif({condition}, 65535, 16777215)'",
    "{object}.expression='{expression}'",
    "{column}.protect='0~tif({condition}, 1, 0)'",
    "{column}.tabsequence={length}",
    "{column}.format='0~tif({condition}, ~'0.0~', ~'000~')'",
    "{object}.slideleft={flag} {object}.slideup=allabove",
    "{object}.band={layer}",
    "{column}.id={digit}",
    "{column}.alignment={digit}",
    "{column}.height.autosize={flag}",
    "{column}.edit.focusrectangle={flag}",
    "{column}.edit.required={flag}",
    "{column}.edit.displayonly={flag}",
    "{column}.ddlb.showlist={flag}",
    "{column}.ddlb.allowedit={flag}",
    damagedList,
    "{column}.checkbox.on='1' {column}.checkbox.off='2'",
    "{column}.edit.style=checkbox",
    "{column}.radiobuttons.columns={digit}",
    "{column}.editmask.mask='###'",
    "{column}.values='One~t1/Two~t2/Red~t7'",
    "vantile.{band}.height={length}",
    "vantile.detail.height.autosize={flag}",
    "vantile.detail.color='0~tif({condition}, 65535, 16777215)'",
    "vantile.rows_per_detail={digit}",
    "vantile.zoom=100",
    "vantile.zoom=1{digit}0",
    "vantile.zoom=60",
    "vantile.print.preview={flag} vantile.print.preview.zoom={digit}0",
    "vantile.print.preview={flag} vantile.print.preview.zoom=-1 vantile.print.preview.rulers={flag}",
    "vantile.print.columns={digit} vantile.print.preview.buttons={flag} vantile.print.margin.left={length}",
    "vantile.readonly={flag}",
    "vantile.querymode={flag}",
    "vantile.querysort={flag}",
    "vantile.queryclear=yes",
    "{column}.criteria.override_edit={flag}",
    "{column}.criteria.required={flag}",
    "vantile.showdefinition={flag}",
    "vantile.selected='{digit}/{digit}/{object}/{column};1/{digit}/{object}'",
    "vantile.selected.mouse={flag}",
    "vantile.sparse='{column}'",
    "vantile.crosstab.rows='sold, qtr' vantile.crosstab.columns='region'",
    "vantile.crosstab.values='sum(amount for crosstab), count(city for crosstab)'",
    "vantile.crosstab.dynamic={flag}",
    "vantile.retrieve.asneeded={flag}",
    "vantile.verticalscrollposition={length}",
    "vantile.horizontalscrollposition={length}",
    "vantile.horizontalscrollposition2={length}",
    "vantile.horizontalscrollsplit={length}",
    "vantile.row.resize=1",
    "{object}.moveable=1 {object}.resizeable=1",
    "create compute(band={layer} name=new{digit} {position} expression='{expression}')",
    "create column(band=detail name=new{digit} id={digit} {position} tabsequence={length})",
    "{object}.range={digit} {object}.target='{expression}' {object}.groupby='{column}'",
    "create text(band={layer} name=new{digit} {position} text='Text' border='{digit}')",
    "create tablecolumn(type=long name=extra{digit} dbname='extra')",
};

const Texts dropDownTexts = {
    "{column}.ddvn.name=amounts {column}.ddvn.datacolumn=amount {column}.ddvn.displaycolumn=label",
    "{column}.ddvn.name=countries {column}.ddvn.datacolumn=id {column}.ddvn.displaycolumn=name",
    "{column}.ddvn.showlist={flag} {column}.ddvn.lines={digit}",
    "{column}.ddvn.allowedit={flag} {column}.ddvn.vscrollbar={flag} {column}.ddvn.hsplitscroll={flag}",
};

const Texts describeTexts = {"evaluate('{expression}', {digit})", "vantile.lastrowonpage", "vantile.selected vantile.selected.data",
                             "vantile.verticalscrollmaximum"};

Texts valuesOfPlaceholder(const std::string& name, const VnInstance& vantile) {
  Texts names;
  if (name == "column") {
    for (int number = 1; const VnColumn* column = columnAt(vantile, number); number++) names.push_back(column->name);
  } else if (name == "object") {
    forEachObject(vantile, [&](const VnObject& object) {
      if (!object.name.empty()) names.push_back(object.name);
    });
  } else {
    names = placeholderValues.at(name);
  }
  return names;
}

// ---- Helpers of the operations ----

template <class T>
T variantOf(Step step, std::initializer_list<T> values) {
  return values.begin()[std::size_t(step.variant) % values.size()];
}

bool isOddVariant(Step step) { return step.variant % 2; }

template <unsigned... messages>
void sendOneOf(Step step) {
  step.window.sendMessage(variantOf(step, {messages...}));
}

template <unsigned message>
void sendWithRow(Step step) {
  step.window.sendMessage(message, 0, step.row);
}

template <unsigned setMessage, unsigned applyMessage>
void setAndApply(Step step) {
  step.window.sendMessage(setMessage, 0, param(step.text.c_str()));
  step.window.sendMessage(applyMessage);
}

template <int modifiers, int... keys>
void pressOneOf(Step step) {
  step.person.press(variantOf(step, {keys...}), modifiers);
}

// The variant also serves as the position of the thumb.
template <unsigned message>
void useScrollBar(Step step) {
  const int code = variantOf<int>(
      step, {SB_LINEUP, SB_LINEDOWN, SB_LINEDOWN, SB_PAGEUP, SB_PAGEDOWN, SB_THUMBPOSITION, SB_THUMBTRACK, SB_TOP, SB_BOTTOM});
  step.window.sendMessage(message, makeParam(code, step.variant));
}

void clickInList(Step step) {
  const Window list = dropDownWindowOf(*instanceOf(step.window));
  if (list) step.person.click(list, {3, step.variant % std::max(list.getClientRect().height(), 1)});
}

void changeDropDownVantile(Step step) {
  const Window list(step.window.sendMessage(VNM_GETCHILD, 0, param(step.text.c_str())));
  if (step.variant % 7 == 0) vnShareData(step.otherWindow.id(), list.id());
  list.sendMessage(variantOf<unsigned>(step, {VNM_DELETEROW, VNM_INSERTROW, VNM_RESET, VNM_RETRIEVE, VNM_RETRIEVE}));
}

// The window of a nested report is changed like that of a list, and also sorted, modified and asked for its own child.
void changeNestedReport(Step step) {
  Window child(step.window.sendMessage(VNM_GETCHILD, 0, param("nested")));
  if (step.variant % 3 == 0) child = Window(child.sendMessage(VNM_GETCHILD, 0, param("nested")));
  if (step.variant % 11 == 0) vnShareData(step.otherWindow.id(), child.id());
  if (step.variant % 2 == 0) vnModify(child.id(), step.text.c_str());
  child.sendMessage(variantOf<unsigned>(step, {VNM_DELETEROW, VNM_INSERTROW, VNM_RESET, VNM_SORT, VNM_FILTER}));
}

// Actions that commit are left out, because each run must begin with the same database.
void postWebAction(Step step) {
  const std::string row = std::to_string(step.row - 1);
  const std::string item = "(" + std::to_string(step.column) + " ";
  const std::string context = "(x " + row + ")(1 (InsertRow " + row + " (" + item + "0 '7'))))((ModifyRow " + row + " (" + item + "1 )) (" +
                              item + "0 '8')))(row " + row + "))";
  vnSetHTMLAction(step.window.id(), step.text.c_str(), step.variant % 3 == 0 ? "" : context.c_str());
}

void modifyWindow(Step step) { vnModify(step.window.id(), step.text.c_str()); }

void modifyAndRetrieve(Step step) {
  modifyWindow(step);
  retrieveWithArguments(step.window, /*yields=*/false);
}

// The button stays down during the following steps, until one of them releases it.
void pressOrReleaseMouseButton(Step step) {
  step.person.moveTo(step.window, step.point);
  step.person.mouseButton(/*down=*/isOddVariant(step));
}

// A random point would hardly ever hit the border of a column.
void dragInHeading(Step step) {
  const VnInstance& vantile = *instanceOf(step.window);
  const std::vector<GridColumn> columns = gridColumnsOf(vantile, screenTargetOf(vantile));
  if (columns.empty()) return;

  const int border = columns[std::size_t(step.column) % columns.size()].right();
  const Point start{border + variantOf(step, {-10, -1, 1}), 0};
  step.person.drag(step.window, start, step.otherPoint, variantOf<int>(step, {0, 0, MK_SHIFT, MK_CONTROL}));
}

// Random points rarely lie on a thin handle, so this searches for one along a horizontal or a vertical line through the step's point.
void pressOnHandle(Step step) {
  constexpr int maxDistance = 60;
  const Point direction = variantOf<Point>(step, {{1, 0}, {0, 1}, {-1, 0}});
  for (int distance = 0; distance < maxDistance; distance++) {
    const Point point{step.point.x + direction.x * distance, step.point.y + direction.y * distance};
    const std::optional<Handle> handle = handleAt(*instanceOf(step.window), point);
    if (!handle || !handle->cursor) continue;

    step.person.moveTo(step.window, point);
    step.person.mouseButton(/*down=*/true);
    step.person.moveTo(step.window, step.otherPoint);

    // Some of the drags go on during the following steps.
    if (step.variant % 4 != 0) step.person.mouseButton(/*down=*/false);
    return;
  }
}

void dragSplitBox(Step step) {
  const Rect box = childBarRect(*instanceOf(step.window), ChildBar::splitBox);
  if (!box.isRectEmpty()) step.person.drag(step.window, {box.left + 2, box.top + 2}, step.point);
}

void clickChildBar(Step step) {
  const Window bar = childBarOf(*instanceOf(step.window), variantOf(step, {ChildBar::left, ChildBar::right, ChildBar::vertical}));
  if (bar.isWindowVisible()) step.person.click(bar, {step.variant % std::max(bar.getClientRect().width(), 1), 5});
}

// Of the three calls, those with the wrong type fail.
void setItemDirectly(Step step) {
  const std::int32_t integer = step.variant % 20;
  const double number = integer;
  vnSetItemLong(step.window.id(), step.row, step.column, integer ? &integer : nullptr);
  vnSetItemDouble(step.window.id(), step.row, step.column, &number);
  vnSetItemString(step.window.id(), step.row, step.column, step.text.c_str());
}

void moveRows(Step step) {
  const int from = variantOf<int>(step, {VNB_PRIMARY, VNB_PRIMARY, VNB_PRIMARY, VNB_DELETED, VNB_FILTERED});
  const int to = variantOf<int>(step, {VNB_PRIMARY, VNB_PRIMARY, VNB_DELETED, VNB_FILTERED});
  const int mode = variantOf<int>(step, {VN_ROWS_MOVE, VN_ROWS_MOVE, VN_ROWS_COPY});
  const int first = from == VNB_PRIMARY ? step.row : 1;
  vnRowsMove(step.window.id(), first, first + step.column % 3, from, step.otherWindow.id(), to == VNB_PRIMARY ? step.otherRow : 0, to,
             mode);
}

// The rows stay marked as changed after every second update, which is then rolled back.
void update(Step step) {
  step.window.sendMessage(VNM_UPDATE, 0, isOddVariant(step));
  if (isOddVariant(step)) vmRollback(step.database);
}

void changeSomeRows(Step step) {
  constexpr std::int32_t amount = 7;
  vnSetItemLong(step.window.id(), 2, 2, &amount);
  step.window.sendMessage(VNM_DELETEROW, 0, 4);
}

void updateChangedRowsAndRollBack(Step step) {
  changeSomeRows(step);
  step.window.sendMessage(VNM_UPDATE, 0, /*keepsStatus=*/1);
  vmRollback(step.database);
}

void typeInFirstRow(Step step) {
  step.window.setFocus();
  vnSetCurrentRowCol(step.window.id(), 1, 2);
  step.person.type("7");
}

// If the other Vantile has different columns, the load fails and leaves it empty.
void saveAndLoadRows(Step step) {
  const std::string file = std::string(std::getenv("HOME")) + "/random.hvr";
  if (step.window.sendMessage(VNM_SAVEAS, VNSAVE_REPORT, param(file.c_str())) >= 0) vnLoadData(file.c_str(), step.otherWindow.id());
}

// The rows of the other Vantile may not fit the columns of this one.
void copyRowsThroughClipboard(Step step) {
  const VnImportRequest firstRows{nullptr, VNIMPORT_CLIPBOARD, 1, 3, 0, 0, 0};
  step.otherWindow.sendMessage(VNM_SAVEAS, isOddVariant(step) ? VNSAVE_CLIPBOARD : -VNSAVE_CLIPBOARD);
  step.window.sendMessage(VNM_IMPORT, 0, param(&firstRows));
}

void resizeWindow(Step step) {
  const Rect rect = step.window.getWindowRect();
  step.window.moveWindow(rect.left, rect.top, 20 + step.variant % 100 * 4, 10 + step.variant / 100 * 3);
}

void hideAndShow(Step step) {
  step.window.showWindow(SW_HIDE);
  step.window.showWindow(SW_SHOW);
}

void changeScrollBarStyle(Step step) {
  const unsigned others = unsigned(step.window.getWindowLong(GWL_STYLE)) & ~unsigned(VNS_VSCROLL | VNS_HSCROLL | VNS_SPLITSCROLL);
  const unsigned split = step.row % 2 ? unsigned(VNS_SPLITSCROLL) : 0;
  vnStyleChange(step.window.id(), others | split | variantOf<unsigned>(step, {0, VNS_VSCROLL, VNS_HSCROLL, VNS_VSCROLL | VNS_HSCROLL}));
}

// The operations on OLE objects do nothing in a Vantile that has none.
void loadDocuments(Step step) {
  const Color color = variantOf<Color>(step, {0x0000FF, 0x00FF00});
  forEachObject(*instanceOf(step.window), [&](VnObject& object) {
    if (object.type == VnObjectType::ole) object.state.get<OleBytes>() = {Bitmap(2, 2, color).toPng()};
  });
  step.window.invalidateRect();
}

void reportOleEvent(Step step) {
  constexpr int eventCodeCount = 90;
  VnOleEventRecord event{step.variant % eventCodeCount, step.row, 0, 0, 5, 5};
  const VnObjectRef object{step.window.id(), step.text.c_str(), 0};
  VN_ole_control_notify(&event, &object);
}

void callOleFunction(Step step) {
  const VnWindow window = step.window.id();
  switch (step.variant % 4) {
    case 0:
      vnOleReset(window, step.column % 2);
      break;
    case 1:
      vnOleDeactivate(window, step.column % 2, window);
      break;
    case 2:
      vnOleIPactivate(window, step.column % 2);
      break;
    default:
      vnOleIPResize(window);
  }
}

// ---- The operations ----

const std::vector<RandomOperation> operationsOfUser = {
    {"press a movement key", 12, pressOneOf<0, VK_TAB, VK_TAB, VK_DOWN, VK_UP, VK_NEXT, VK_PRIOR, VK_RETURN>},
    {"press an editing key", 4, pressOneOf<0, VK_HOME, VK_END, VK_LEFT, VK_RIGHT, VK_DELETE, VK_ESCAPE, VK_SPACE, VK_F4>},
    {"press a key with Shift", 3, pressOneOf<MK_SHIFT, VK_TAB, VK_TAB, VK_HOME, VK_END, VK_DOWN>},
    {"press a key with Ctrl", 2, pressOneOf<MK_CONTROL, VK_HOME, VK_END, VK_LEFT, VK_RIGHT, VK_NEXT, VK_PRIOR, 'Z'>},
    {"press a key with Alt", 2, pressOneOf<MK_ALT, VK_DOWN, VK_DOWN, VK_UP, 'N', 'O', 'S'>},
    {"type", 10, [](Step step) { step.person.type(step.text); }, inputTexts},
    {"click", 10, [](Step step) { step.person.click(step.window, step.point); }},
    {"click with the right button", 1, [](Step step) { step.person.click(step.window, step.point, VK_RBUTTON); }},
    {"click in the list", 3, clickInList},
    {"double-click", 1, [](Step step) { step.person.doubleClick(step.window, step.point); }},
    {"drag", 2, [](Step step) { step.person.drag(step.window, step.point, step.otherPoint); }},
    {"drag with Shift or Ctrl", 1,
     [](Step step) {
       step.person.drag(step.window, step.point, step.otherPoint, variantOf<int>(step, {MK_SHIFT, MK_CONTROL}));
     }},
    {"drag a heading or its border", 2, dragInHeading},
    {"drag a handle", 5, pressOnHandle},
    {"drag the split box", 3, dragSplitBox},
    {"click on a child scroll bar", 2, clickChildBar},
    {"press or release the mouse button", 2, pressOrReleaseMouseButton},
    {"turn the wheel", 3,
     [](Step step) {
       step.person.wheel(step.window, step.point, variantOf(step, {-3, -1, 1}));
     }},
    {"scroll vertically", 5, useScrollBar<WM_VSCROLL>},
    {"scroll horizontally", 2, useScrollBar<WM_HSCROLL>},
    {"wait", 1, [](Step step) { step.person.wait(unsigned(step.variant) % 1500); }},
};

const std::vector<RandomOperation> operationsOfApplication = {
    {"insert a row", 6, sendWithRow<VNM_INSERTROW>},
    {"delete a row", 6, sendWithRow<VNM_DELETEROW>},
    {"delete the current row", 3, sendOneOf<VNM_DELETEROW>},
    {"set an item", 8, setItemDirectly, inputTexts},
    {"set an item as text", 3, [](Step step) { vnSetItemText(step.window.id(), step.row, step.column, step.text.c_str()); }, inputTexts},
    {"move or copy rows", 4, moveRows},
    {"sort", 2, setAndApply<VNM_SETSORT, VNM_SORT>, {"{column} A", "{column} D"}},
    {"filter", 2, setAndApply<VNM_SETFILTER, VNM_FILTER>, {"", "", "len(string({column})) > 1", "not isnull({column})"}},
    {"open a dialog", 1, sendOneOf<VNM_SETSORT, VNM_SETFILTER, VNM_PRINTDIALOG>},
    {"recalculate the groups", 1, [](Step step) { vnGroupCalc(step.window.id()); }},
    {"reset", 1, sendOneOf<VNM_RESET>},
    {"retrieve", 3, [](Step step) { retrieveWithArguments(step.window, /*yields=*/isOddVariant(step)); }},
    {"cancel the retrieve", 1, [](Step step) { vnDBCancel(step.window.id()); }, {}, RandomOperation::rows},
    {"update", 2, update},
    {"post an action of a web page", 2, postWebAction, {"", "AppendRow", "DeleteRow", "InsertRow", "PageNext", "Sort"}},
    {"reselect a row", 1, sendWithRow<VNM_RESELECTROW>},
    {"mark the rows as unmodified", 1, [](Step step) { vnClearOriginalValues(step.window.id()); }, {}, RandomOperation::rows},
    {"select a row", 3, [](Step step) { step.window.sendMessage(VNM_SELECTROW, isOddVariant(step), step.row); }},
    {"set the height of a row",
     1,
     [](Step step) {
       vnSetDetailHeight(step.window.id(), step.row, step.row, variantOf(step, {0, 40, 300}));
     },
     {},
     RandomOperation::appearance},
    {"set the current cell", 3, [](Step step) { vnSetCurrentRowCol(step.window.id(), step.row, step.column); }},
    {"scroll to a row", 3, sendWithRow<VNM_SCROLLTOROW>},
    {"navigate", 3, sendOneOf<VNM_SCROLLNEXTPAGE, VNM_SCROLLPRIORROW, VNM_SCROLLFIRSTROW, VNM_SCROLLLASTROW, VNM_SCROLLLASTCOLUMN>},
    {"end the editing", 3, sendOneOf<VNM_ACCEPTTEXT, VNM_ACCEPTTEXT, VNM_RESTORETEXT, VNM_CLOSEDROPDOWN>},
    {"modify", 14, modifyWindow, modifyTexts},

    // Each placeholder can stand for another column. A column to which only a part of these properties is given is saved without a list.
    {"modify a drop-down list", 1, modifyWindow, dropDownTexts, RandomOperation::appearance},

    // Expressions that use the column go on with its last values until the Vantile is saved.
    {"destroy", 1, modifyWindow, {"destroy {object}", "destroy column {column}"}, RandomOperation::rowsAndAppearance},
    {"set the tab order", 1,
     [](Step step) {
       step.window.sendMessage(VNM_SETTABORDER, step.column, variantOf(step, {0, 5, 25}));
     }},
    {"set a border", 1, [](Step step) { step.window.sendMessage(VNM_SETBORDERSTYLE, step.variant % (VNBS_RAISED + 1), step.column); }},
    {"set the row indicator", 1,
     [](Step step) {
       step.window.sendMessage(VNM_SETROWINDICATOR, variantOf(step, {VNI_FOCUSRECT, VNI_NONE}));
     }},
    {"change a code table", 1, [](Step step) { vnSetColumnValue(step.window.id(), step.column, step.row % 3, "2", isOddVariant(step)); }},
    {"change a nested report",
     2,
     changeNestedReport,
     {"vantile.detail.height={digit}0", "vantile.table.sort='#1 D'", "destroy column #2", "destroy nested"},
     RandomOperation::appearance},
    {"modify a report object",
     1,
     modifyWindow,
     {"nested.dataobject='amounts'", "nested.dataobject='nesting'", "nested.dataobject='damaged'", "nested.height.autosize={flag}",
      "nested.criteria=':id'"}},
    {"change a drop-down Vantile", 2, changeDropDownVantile, {"{column}"}},
    {"fit a column", 1, [](Step step) { vnFitColumn(step.window.id(), step.column); }},
    {"resize", 4, resizeWindow},
    {"paint at once", 2, [](Step step) { step.window.updateWindow(); }},
    {"give the focus", 3, [](Step step) { step.window.setFocus(); }},
    {"take the focus away", 1, [](Step) { focusOtherWindow(); }},
    {"hide and show", 1, hideAndShow},
    {"change the scroll bar style", 1, changeScrollBarStyle},
    {"describe", 2, [](Step step) { vnStgFree(0, vnDescribe(step.window.id(), step.text.c_str())); }, describeTexts},
    {"print", 1, [](Step step) { step.window.sendMessage(VNM_PRINT, /*suppressesDialogs=*/isOddVariant(step)); }},
    {"save and load the rows", 1, saveAndLoadRows, {}, RandomOperation::rows},
    {"save and load everything", 1, [](Step step) { loadFullState(step.otherWindow, fullStateOf(step.window)); }},
    {"copy rows through the clipboard", 1, copyRowsThroughClipboard},
    {"share the rows", 1, [](Step step) { vnShareData(step.window.id(), step.otherWindow.id()); }},
    {"load documents", 2, loadDocuments},
    {"open a document", 4, [](Step step) { vnOleActivateItem(step.window.id(), step.row, step.column); }},
    {"report an event of an OLE object", 2, reportOleEvent, {"{object}"}},
    {"call a function for OLE objects", 1, callOleFunction},
    {"end the sharing of rows", 1, [](Step step) { vnShareDataOff(step.window.id()); }},
};

const std::vector<RandomOperation> states = {
    {"nothing has happened", 1, [](Step) {}},
    {"the rows are retrieved as needed", 4, modifyAndRetrieve, {"vantile.retrieve.asneeded=yes"}, RandomOperation::nothing, true},
    {"the rows are on disk", 2, modifyAndRetrieve, {"vantile.table.data.storage=disk"}, RandomOperation::nothing, true},
    {"the rows are shared", 2, [](Step step) { vnShareData(step.window.id(), step.otherWindow.id()); }},
    {"the rows are those of another window", 2, [](Step step) { vnShareData(step.otherWindow.id(), step.window.id()); }},
    {"some rows are filtered", 1, setAndApply<VNM_SETFILTER, VNM_FILTER>, {"mod(id, 3) > 0"}},
    {"rows have changed", 3, changeSomeRows},
    {"an update was rolled back", 3, updateChangedRowsAndRollBack},
    {"a text is being typed", 2, typeInFirstRow},
    {"the query mode is on", 2, modifyWindow, {"vantile.querymode=yes"}},
    {"rows are retrieved as needed in query mode", 1, modifyAndRetrieve, {"vantile.retrieve.asneeded=yes vantile.querymode=yes"}},
    {"the preview is on", 2, modifyWindow, {"vantile.print.preview=yes"}},
    {"the libraries are its own", 2, [](Step step) { detachHostContext(*instanceOf(step.window)); }, {}, RandomOperation::nothing, true},
    {"the Vantile was replaced by a copy",
     2,
     [](Step step) { loadFullState(step.window, fullStateOf(step.window)); },
     {},
     RandomOperation::nothing,
     true},
    {"a column has a drop-down Vantile",
     2,
     modifyWindow,
     {"amount.ddvn.name=amounts amount.ddvn.datacolumn=amount amount.ddvn.displaycolumn=label"}},
    {"a child is damaged", 2, modifyWindow, {damagedList, "nested.dataobject='damaged'"}},
};

int chooseRow(Window window, RandomSource& random) {
  constexpr int nearby = 3;
  if (random.oneIn(4)) return random.between(0, int(window.sendMessage(VNM_ROWCOUNT)) + 1);
  return std::max(int(window.sendMessage(VNM_GETROW)) + random.between(-nearby, nearby), 1);
}

Point choosePoint(Window window, RandomSource& random) {
  constexpr int margin = 8;
  const Rect client = window.getClientRect();
  const int x = random.between(0, client.right + margin);
  const int y = random.between(0, client.bottom + margin);
  return {x, y};
}

}  // namespace

const std::vector<RandomOperation>& userOperations() { return operationsOfUser; }
const std::vector<RandomOperation>& applicationOperations() { return operationsOfApplication; }
const std::vector<RandomOperation>& windowStates() { return states; }

const RandomOperation& pickByWeight(const std::vector<RandomOperation>& operations, RandomSource& random) {
  std::vector<const RandomOperation*> lots;
  for (const RandomOperation& operation : operations) lots.insert(lots.end(), std::size_t(operation.weight), &operation);
  return *random.pick(lots);
}

const char* enterRandomState(RandomStep step, RandomSource& random) {
  const RandomOperation& state = pickByWeight(states, random);
  chooseStepValues(step, state, random);
  state.perform(step);
  return state.name;
}

const std::vector<std::string>& librariesOfRandomTests() {
  const auto library = [](const char* folder) { return platform::CodePage::active().fromUtf8(std::filesystem::absolute(folder).string()); };
  static const std::vector<std::string> libraries = {library("samples/definitions"), library("vantile/window/testing/lists")};
  return libraries;
}

void chooseStepValues(RandomStep& step, const RandomOperation& operation, RandomSource& random) {
  const VnInstance& vantile = *instanceOf(step.window);
  const auto valuesOf = [&](const std::string& name) { return valuesOfPlaceholder(name, vantile); };

  step.row = chooseRow(step.window, random);
  step.otherRow = chooseRow(step.window, random);
  step.column = random.between(1, std::max(int(valuesOf("column").size()), 1));
  step.point = choosePoint(step.window, random);
  step.otherPoint = choosePoint(step.window, random);
  step.variant = random.between(0, 9999);
  if (!operation.texts.empty()) step.text = random.expandPlaceholders(random.pick(operation.texts), valuesOf);
}

std::string fullStateOf(Window window) {
  const MethodCall call(VN_GetFullState, window.id(), {nullValue(VMT_BLOB)});
  const bool isSaved = call.status == VM_CALL_DONE && !call.value(1).isNull;
  return isSaved ? std::string(call.value(1).bytes, call.value(1).size) : "";
}

bool loadFullState(Window window, const std::string& state) {
  VmValue blob = textValue(state.data(), VMT_BLOB);
  blob.size = state.size();
  const MethodCall call(VN_SetFullState, window.id(), {blob});
  return call.status == VM_CALL_DONE && call.value(VM_RESULT).number > 0;
}

void retrieveWithArguments(Window window, bool yields) {
  const double id = 42;
  const VnDateTime recentDay = {
      .microseconds = 0, .year = 2025 - VN_BASE_YEAR, .month = 11, .day = 27, .hour = 0, .minute = 0, .second = 0, .pad = 0};
  const void* const numberValue = &id;
  const void* const dateValue = &recentDay;

  std::vector<VnArgument> arguments;
  if (const auto& table = instanceOf(window)->table) {
    for (const auto& declared : table->arguments) {
      const bool isDate = declared.type == VNT_DATE;
      arguments.push_back({declared.type, VN_SINGLE_VALUE, isDate ? &dateValue : &numberValue});
    }
  }
  const VnRetrieveArgs list{int(arguments.size()), arguments.data()};
  vnRetrieve(window.id(), yields, &list);
}

}  // namespace vn
