#include "vantile/window/editing/editwindow.h"

#include "hostapi/masks/maskedit.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/celltext.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/focus.h"
#include "vantile/window/input/editwindowproc.h"
#include "vantile/window/scrolling/bandgeometry.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/scrolling/screentarget.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

const bool hasControls = [] {
  registerMaskEdit();  // and all controls
  return true;
}();

struct EditWindowSpec {
  const char* className = nullptr;  // null: the cell has no window
  unsigned style = 0, exStyle = 0;
  const VnObject* object = nullptr;  // whose window this is; null: of all that look alike
  long version = 0;
  bool operator==(const EditWindowSpec&) const = default;
};

struct CellEdit {
  Window window{};
  EditWindowSpec appearance{};
  CurrentCell cell{};  // whose text it shows
  std::string text{};
  Param font = -1;
};

constexpr unsigned child = WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS;

unsigned alignedStyle(const VnColumnObject& column, int alignment) {
  return column.rightToLeft || alignment == 1 ? ES_RIGHT : alignment == 2 ? ES_CENTER : 0;
}

EditWindowSpec editWindowSpecOf(const VnEdit& edit, unsigned alignment) {
  if (edit.password) return {"edit", child | ES_PASSWORD | (edit.autoHScroll ? ES_AUTOHSCROLL : 0)};
  const std::pair<bool, unsigned> options[] = {{edit.autoHScroll, ES_AUTOHSCROLL},
                                               {edit.autoVScroll, ES_AUTOVSCROLL},
                                               {edit.displayOnly, ES_READONLY},
                                               {edit.hScrollBar, WS_HSCROLL},
                                               {edit.vScrollBar, WS_VSCROLL}};
  EditWindowSpec appearance{"edit", child | ES_MULTILINE | alignment};
  for (const auto& [isOn, style] : options) appearance.style |= isOn ? style : 0;
  return appearance;
}

EditWindowSpec editWindowSpecOf(VnInstance& vantile, const DataCell& cell) {
  if (!cell.object) return {};
  const unsigned alignment = alignedStyle(*cell.object, appearanceOf(vantile, *cell.object, cell.row).alignment);
  EditWindowSpec appearance{"edit", child | ES_MULTILINE | alignment};  // also of a value that rows of another Vantile explain
  if (std::holds_alternative<VnCheckBox>(cell.object->style) || std::holds_alternative<VnRadioButtons>(cell.object->style)) return {};
  if (const auto* edit = std::get_if<VnEdit>(&cell.object->style)) appearance = editWindowSpecOf(*edit, alignment);
  if (const auto* list = std::get_if<VnDropDownList>(&cell.object->style); list && !list->allowEdit)
    appearance = {"static", child | SS_NOPREFIX | (alignment ? SS_RIGHT : SS_LEFT)};
  if (std::holds_alternative<VnEditMask>(cell.object->style))
    appearance = {"KQEDIT80", child | ES_MULTILINE | ES_AUTOHSCROLL | alignment, 0, cell.object, definitionVersion(vantile)};
  if (cell.object->rightToLeft) appearance.exStyle = WS_EX_RIGHT | WS_EX_RTLREADING;
  return appearance;
}

MaskEditSettings settingsOf(VnInstance& vantile, const DataCell& cell) {
  const auto& style = std::get<VnEditMask>(cell.object->style);
  Evaluation at(vantile, cell.row);
  MaskEditSettings settings{.mask = std::string(evalText(style.mask, at)),
                            .kind = maskKindOf(vantile.table->columns[std::size_t(cell.column) - 1].type.type),
                            .autoSkip = style.autoSkip,
                            .hasSpinButtons = style.spin,
                            .readOnly = style.readOnly,
                            .spinIncrement = double(style.spinIncrement ? style.spinIncrement : 1),
                            .spinRange = style.spinRange};
  const CodeTable* codes = style.codeTable ? codeTableOf(vantile, cell.column) : nullptr;
  for (int i = 0; codes && i < codes->count(); i++) {
    const CodeTable::Entry& entry = codes->entry(i);
    settings.choices.emplace_back(entry.display.value_or(entry.value.value_or("")), entry.value.value_or(entry.display.value_or("")));
  }
  return settings;
}

// The new window takes the focus over before the old one goes.
void changeWindow(VnInstance& vantile, const DataCell& cell, const EditWindowSpec& wanted) {
  const MaskEditSettings mask = wanted.className && wanted.object ? settingsOf(vantile, cell) : MaskEditSettings{};
  const Window window = !wanted.className ? Window()
                                          : createWindow({.className = wanted.className,
                                                          .style = wanted.style,
                                                          .exStyle = wanted.exStyle,
                                                          .x = -1,
                                                          .y = -1,
                                                          .width = 1,
                                                          .height = 1,
                                                          .parent = windowOf(vantile),
                                                          .id = 10,
                                                          .parameter = param(&mask)});
  window.setWindowProc(editWindowProc);
  window.sendMessage(EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN);  // what is typed stands where the cell shows it
  const CellEdit before = std::exchange(vantile.state.get<CellEdit>(), {.window = window, .appearance = wanted});
  const Window focus = getFocus();
  if (focus && (focus == before.window || focus == windowOf(vantile))) focusCurrentCell(vantile);
  callForeign(vantile, [&] { before.window.destroyWindow(); });
}

bool showsCodes(const VnColumnObject& column) {
  const auto* edit = std::get_if<VnEdit>(&column.style);
  return (edit && edit->codeTable) || std::holds_alternative<VnDropDownList>(column.style);
}

std::string textOf(VnInstance& vantile, const DataCell& cell) {
  Evaluation at(vantile, viewOf(vantile), cell.row);
  return std::string(showsCodes(*cell.object) ? displayText(*cell.object, at).text : itemText(*cell.object, at).text);
}

bool selectsAll(const VnEditStyle& style) {
  const auto* edit = std::get_if<VnEdit>(&style);
  return !edit || edit->autoSelect;
}

void load(VnInstance& vantile, const DataCell& cell, const std::string& text) {
  const Window window = editWindowOf(vantile);
  if (const auto* style = std::get_if<VnEditMask>(&cell.object->style)) {
    Evaluation at(vantile, cell.row);
    if (style->mask && style->mask->expression) MaskEdit(window).setMask(std::string(evalText(style->mask, at)));
    const VnValueType type = vantile.table->columns[std::size_t(cell.column) - 1].type.type;
    return MaskEdit(window).setValue(toDbValue(viewOf(vantile).cells(cell.row)[cell.column], type));
  }
  window.setWindowText(text);
  window.sendMessage(EM_LIMITTEXT, textLimitOf(cell.object->style));
  window.sendMessage(EM_SETSEL, 0, selectsAll(cell.object->style) ? -1 : 0);
  window.sendMessage(EM_SCROLLCARET);
}

bool isNullWhenEmpty(const VnColumnObject& column, VnValueType type) {
  if (std::holds_alternative<VnEditMask>(column.style)) return maskKindOf(type) != MaskKind::text;
  return std::visit(
      [](const auto& style) {
        if constexpr (requires { style.nilIsNull; }) return style.nilIsNull;
        return false;
      },
      column.style);
}

}  // namespace

int textLimitOf(const VnEditStyle& style) {
  return std::visit(
      [](const auto& style) {
        if constexpr (requires { style.limit; }) return style.limit;
        return 0;
      },
      style);
}

Window editWindowOf(VnInstance& vantile) { return vantile.state.get<CellEdit>().window; }

void updateEditText(VnInstance& vantile) {
  const DataCell cell = currentDataCell(vantile);
  const CurrentCell& current = currentCell(vantile);
  const EditWindowSpec wanted = editWindowSpecOf(vantile, cell);
  if (wanted != vantile.state.get<CellEdit>().appearance) changeWindow(vantile, cell, wanted);
  if (!wanted.className || current.edited) return;
  CellEdit& edit = vantile.state.get<CellEdit>();
  std::string text = textOf(vantile, cell);
  const bool isSameCell = edit.cell.row == current.row && edit.cell.column == current.column;
  if (isSameCell && edit.text == text) return;
  edit.cell = current;
  edit.text = text;
  load(vantile, cell, text);
}

void discardEdit(VnInstance& vantile) {
  currentCell(vantile).edited = false;
  vantile.state.get<CellEdit>().cell = {};
  updateEditText(vantile);
}

void focusCurrentCell(VnInstance& vantile) {
  const Window edit = editWindowOf(vantile);
  callForeign(vantile, [&] { (edit ? edit : windowOf(vantile)).setFocus(); });
  showPermanentList(vantile);
}

void placeEditWindow(VnInstance& vantile) {
  updateEditText(vantile);
  CellEdit& edit = vantile.state.get<CellEdit>();
  if (!edit.window) return;
  const DataCell cell = currentDataCell(vantile);
  const CurrentCell& current = currentCell(vantile);
  const bool isUsed = hasFocus(vantile) || current.edited;
  const auto place = isUsed ? cellRect(vantile, current.row, current.column) : std::nullopt;
  const Rect now = edit.window.getWindowRect();
  if (!place) return edit.window.moveWindow(-now.width(), -now.height(), now.width(), now.height());

  const Appearance look = appearanceOf(vantile, *cell.object, cell.row);
  if (std::exchange(edit.font, look.font.handle()) != look.font.handle()) edit.window.sendMessage(WM_SETFONT, edit.font, 1);
  const bool isDropDown = std::holds_alternative<VnDropDownList>(cell.object->style);
  const Rect text = isDropDown ? dropDownRects(*cell.object, *place, screenTargetOf(vantile).scale).textArea : *place;
  edit.window.moveWindow(text.left, text.top, text.width(), std::max(text.height(), look.font.getTextMetrics().height));
}

std::optional<std::string> textOrNull(VnInstance& vantile, const DataCell& cell, std::string text) {
  const VnValueType type = vantile.table->columns[std::size_t(cell.column) - 1].type.type;
  if (text.empty() && isNullWhenEmpty(*cell.object, type)) return {};
  if (mbcs::compareNoCase(text, "null!") == 0) return {};
  return text;
}

std::optional<std::string> enteredText(VnInstance& vantile) {
  const DataCell cell = currentDataCell(vantile);
  if (!cell.object) return {};
  std::string text = editWindowOf(vantile).getWindowText();
  const CodeTable* codes = showsCodes(*cell.object) ? codeTableOf(vantile, cell.column) : nullptr;
  const std::string* code = codes ? codes->valueFor(text) : nullptr;
  return textOrNull(vantile, cell, code ? *code : std::move(text));
}

Param onCommand(VnInstance& vantile, Param what, Param control) {
  const Window edit = editWindowOf(vantile);
  if (control && Window(control) != edit && hiWord(what) == LBN_SELCHANGE) {
    onListSelection(vantile, Window(control));
    return 0;
  }
  if (!control || Window(control) != edit || hiWord(what) != EN_CHANGE || !edit.sendMessage(EM_GETMODIFY)) return 0;
  currentCell(vantile).edited = true;
  highlightTypedEntry(vantile, edit.getWindowText());
  const DataCell cell = currentDataCell(vantile);
  return cell.object ? notify(vantile, editChanged, cell.row + 1, columnReference(vantile, cell.column), edit.getWindowText()) : 0;
}

Param onControlColor(VnInstance& vantile, Param dc, Param control) {
  const DataCell cell = currentDataCell(vantile);
  if (!cell.object || Window(control) != editWindowOf(vantile)) return 0;
  const Appearance look = appearanceOf(vantile, *cell.object, cell.row);
  const bool isChosen =
      currentDropDownStyle(vantile) && !currentDropDownStyle(vantile)->allowEdit && getFocus().id() == control && !isDropDownOpen(vantile);
  const Color background = isChosen ? getSysColor(COLOR_HIGHLIGHT) : look.opaque ? look.background : resolveColor(vantile.color);
  object<Dc>(dc).setTextColor(isChosen ? getSysColor(COLOR_HIGHLIGHTTEXT) : look.color);
  object<Dc>(dc).setBkColor(background);
  return Brush(background).handle();
}

}  // namespace vn
