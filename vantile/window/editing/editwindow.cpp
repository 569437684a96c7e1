#include "vantile/window/editing/editwindow.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/digits.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskedit.h"
#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/columns.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/appearance/dropdownrects.h"
#include "vantile/render/appearance/fittingtext.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/render/texts/textlimits.h"
#include "vantile/render/texts/usablemask.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/valuekey.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/drag.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/editing/imemode.h"
#include "vantile/window/scrolling/invalidate.h"
#include "vantile/window/viewport/bandgeometry.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/selectedcells.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

// Registering the edit mask class also registers the standard controls.
const bool areControlsRegistered = [] {
  registerMaskEdit();
  return true;
}();

// See EditWindowProcRegistration.
WindowProc registeredEditWindowProc = nullptr;

// ---- Choosing the kind of window ----

constexpr unsigned cellControlStyle = WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS;

unsigned alignmentStyleOf(VnInstance& vantile, const CellPosition& cell) {
  if (cell.object->rightToLeft) return ES_RIGHT;

  // Beside the arrow of a list, every text begins at the left.
  if (dropDownOptionsOf(cell.editStyle()).isDropDown) return 0;

  const int alignment = appearanceOf(vantile, *cell.object, cell.row).alignment;
  return alignment == alignRight ? ES_RIGHT : alignment == alignCenter ? ES_CENTER : 0;
}

// An edit control aligns its text only if it is multi-line, and hides a password only if it is not.
unsigned editStyleOf(const VnEdit& edit, unsigned alignment) {
  unsigned style = edit.password ? ES_PASSWORD : ES_MULTILINE | alignment;
  if (edit.autoHScroll) style |= ES_AUTOHSCROLL;
  if (edit.autoVScroll) style |= ES_AUTOVSCROLL;
  if (edit.displayOnly) style |= ES_READONLY;
  if (edit.hScrollBar) style |= WS_HSCROLL;
  if (edit.vScrollBar) style |= WS_VSCROLL;
  return style;
}

EditWindowSpec editWindowSpecOf(VnInstance& vantile, const CellPosition& cell) {
  if (!cell.object || cell.style<VnCheckBox>() || cell.style<VnRadioButtons>()) return {};

  const unsigned alignment = alignmentStyleOf(vantile, cell);
  const DropDownOptions list = dropDownOptionsOf(cell.editStyle());
  EditWindowSpec spec{.className = "edit", .style = ES_MULTILINE | alignment};
  if (const auto* const edit = cell.style<VnEdit>()) {
    spec.style = editStyleOf(*edit, alignment);
  } else if (const auto* const mask = cell.style<VnEditMask>()) {
    spec.style |= ES_AUTOHSCROLL;
    if (Evaluation evaluation(vantile, cell.row); canUseMask(*cell.object, evaluation)) {
      spec.className = vm::maskEditClass;
      spec.maskedObject = cell.object;
    } else if (mask->readOnly) {
      spec.style |= ES_READONLY;
    }
  } else if (list.isDropDown && !list.allowEdit) {
    spec = {.className = "static", .style = SS_NOPREFIX | SS_LEFTNOWORDWRAP};
  } else if (list.autoHScroll) {
    spec.style |= ES_AUTOHSCROLL;
  }

  spec.style |= cellControlStyle;
  if (cell.object->rightToLeft) spec.exStyle = WS_EX_RIGHT | WS_EX_RTLREADING;
  return spec;
}

// ---- Creating the window ----

// Returns whether the column would store the number in a mask just so.
bool isStoredAsShown(const std::string& number, VnColumnType type) {
  const std::optional<std::string> literal = toNumberLiteral(UserText(number));
  const std::optional<DbValue> stored = parseValue(UserText(number), type, NumberParsing::strict);
  if (!literal || !stored) return false;

  const auto* const decimal = std::get_if<Decimal>(&*stored);
  const Digits digits = decimal ? Digits(*decimal) : Digits(std::get<double>(*stored));
  return digits.toGeneralText('.', Digits::Notation::fixed) == *literal;
}

MaskEditSettings maskSettingsOf(VnInstance& vantile, const CellPosition& cell) {
  const VnEditMask& style = *cell.style<VnEditMask>();
  Evaluation evaluation(vantile, cell.row);
  const VnColumnType type = columnAt(vantile, cell.column())->type;
  MaskEditSettings settings{.mask = std::string(evalText(style.mask, evaluation)),
                            .kind = maskKindOf(type.type),
                            .fits = [type](const std::string& number) { return isStoredAsShown(number, type); },
                            .autoSkip = style.autoSkip,
                            .hasSpinButtons = style.spin,
                            .readOnly = style.readOnly,
                            .spinIncrement = double(style.spinIncrement ? style.spinIncrement : 1),
                            .spinRange = style.spinRange};

  const CodeTable* const codes = style.codeTable ? displayedCodesOf(vantile, cell.column()) : nullptr;
  for (int index = 0; codes && index < codes->count(); index++) {
    settings.choices.push_back({codes->displayOf(index), codes->valueOf(index)});
  }
  return settings;
}

Window createEditWindow(VnInstance& vantile, const CellPosition& cell, const EditWindowSpec& spec) {
  if (spec.className.empty()) return {};

  const MaskEditSettings mask = spec.maskedObject ? maskSettingsOf(vantile, cell) : MaskEditSettings{};
  const Window window = createWindow({.className = spec.className,
                                      .style = spec.style,
                                      .exStyle = spec.exStyle,
                                      .x = -1,
                                      .y = -1,
                                      .width = 1,
                                      .height = 1,
                                      .parent = windowOf(vantile),
                                      .id = cellControlId,
                                      .parameter = param(&mask)});
  window.setWindowProc(registeredEditWindowProc);

  // Without margins the typed text appears exactly where the painted cell shows it, unless that has a border.
  window.sendMessage(EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN, 0);
  return window;
}

// Returns the text in which the user sees the caret. The window text of an edit mask is the value without the mask.
std::string visibleTextOf(Window window) {
  if (window.getClass().name != maskEditClass) return window.getWindowText();

  // The buffer begins with its size, in 16 bits.
  const auto length = std::uint16_t(window.sendMessage(EM_LINELENGTH));
  std::string line(std::max<std::size_t>(length, sizeof length), '\0');
  std::memcpy(line.data(), &length, sizeof length);
  line.resize(std::size_t(window.sendMessage(EM_GETLINE, 0, param(line.data()))));
  return line;
}

// The caret and the selection of an edit window, together with the text that they refer to.
struct EditSelection {
  std::string text{};
  int begin = 0;
  int end = 0;

  explicit EditSelection(Window window) : text(visibleTextOf(window)) { window.sendMessage(EM_GETSEL, param(&begin), param(&end)); }

  bool selectsAll() const { return begin == 0 && end == int(text.size()); }

  // Returns where `position` is in another text that may be the same value in another format. A format adds separators, for example, and
  // keeps the other characters in their order.
  int positionIn(const std::string& other, int position) const {
    std::size_t found = 0;
    for (const char character : std::string_view(text).substr(0, std::size_t(position))) {
      found = other.find(character, found);
      if (found == other.npos) return int(other.size());
      found++;
    }
    return int(found);
  }

  // An empty text says nothing about where to go on in another one.
  void restoreIn(Window window) const {
    if (text.empty()) return;

    const std::string newText = visibleTextOf(window);
    const int newBegin = selectsAll() ? 0 : positionIn(newText, begin);
    const int newEnd = selectsAll() ? int(newText.size()) : positionIn(newText, end);

    // An edit mask regards any other selection as a new beginning.
    if (const EditSelection current(window); current.begin != newBegin || current.end != newEnd)
      window.sendMessage(EM_SETSEL, newBegin, newEnd);
    window.sendMessage(EM_SCROLLCARET);
  }
};

bool hasMaskWindow(VnInstance& vantile) { return editorOf(vantile).control.spec.maskedObject != nullptr; }

// Returns null if the window is no edit mask.
std::shared_ptr<const MaskTyping> maskTypingOf(Window window) {
  return window && window.getClass().name == maskEditClass ? MaskEdit(window).typing() : nullptr;
}

bool resumeMaskTyping(VnInstance& vantile, const MaskTyping* typing) {
  return typing && hasMaskWindow(vantile) && MaskEdit(editWindowOf(vantile)).resume(*typing);
}

// A part of a number is another one, so a number that is too long stays visible and is refused as a whole.
void limitTyping(VnInstance& vantile) {
  const bool isNumber = isNumericType(valueTypeOf(vantile, currentCell(vantile)));
  editWindowOf(vantile).sendMessage(EM_LIMITTEXT, isNumber ? 0 : textLimitOfCurrentCell(vantile));
}

// Returns whether the user has typed a number with more characters than the cell takes. One that has been longer may stay so.
bool isTooLongNumber(VnInstance& vantile, const CellPosition& cell, const std::string& text) {
  const int limit = textLimitOfCurrentCell(vantile);
  if (limit == 0 || !isNumericType(valueTypeOf(vantile, cell))) return false;
  return vm::withoutSurroundingSpace(text).size() > std::max(std::size_t(limit), textBeforeTyping(vantile).size());
}

// Moves the text of the current cell to the new window. The edit style can change while the user is typing, and so can the alignment when
// the text is stored in the middle. Returns false if the new window has yet to be filled.
bool carryText(VnInstance& vantile, Window previous) {
  const CellEditor& editor = editorOf(vantile);
  const Window window = editor.control.window;
  const bool belongsToCell = editor.text.isEdited || editor.text.loaded;
  if (!belongsToCell || !window || !previous) return false;
  if (resumeMaskTyping(vantile, maskTypingOf(previous).get())) return true;

  const bool isPlainText = editor.control.spec.className == "edit" && previous.getClass().name == "edit";
  if (!editor.text.isEdited && !isPlainText) return false;

  window.setWindowText(previous.getWindowText());
  limitTyping(vantile);
  return true;
}

void replaceEditWindow(VnInstance& vantile, const CellPosition& cell, const EditWindowSpec& spec) {
  CellEditor& editor = editorOf(vantile);
  const Window previous = editor.control.window;
  editor.control = {.window = createEditWindow(vantile, cell, spec), .spec = spec, .definitionVersion = definitionVersion(vantile)};
  editor.control.window.setProp(imeModeProperty, previous.getProp(imeModeProperty));
  if (!carryText(vantile, previous)) editor.text = {};

  // The focus moves before the previous window is destroyed, so that the Vantile never loses it.
  const Window focus = getFocus();
  if (focus && (focus == previous || focus == windowOf(vantile))) focusCurrentCell(vantile);
  callForeign(vantile, [&] { previous.destroyWindow(); });
}

// An edit mask is recreated if a change of the definition has given it other settings. That waits until the typed text has been accepted,
// since a half-typed value cannot be moved to another mask.
bool needsNewWindow(VnInstance& vantile, const EditWindowSpec& spec) {
  CellEditor& editor = editorOf(vantile);
  if (spec != editor.control.spec) return true;
  if (!spec.maskedObject || editor.text.isEdited) return false;

  const long version = definitionVersion(vantile);
  const bool isSameDefinition = std::exchange(editor.control.definitionVersion, version) == version;
  return !isSameDefinition && !MaskEdit(editor.control.window).hasSettings(maskSettingsOf(vantile, currentCell(vantile)));
}

// ---- Filling the window ----

// A masked edit window is given the code table and translates the values itself.
bool editsDisplayValues(const CellPosition& cell) {
  return cell.object && !cell.queryStyle && showsCodes(cell.editStyle()) && !cell.style<VnEditMask>();
}

// Returns the code table whose texts the user types, or null.
const CodeTable* editedCodesOf(const VnInstance& vantile, const CellPosition& cell) {
  return editsDisplayValues(cell) ? displayedCodesOf(vantile, cell.column()) : nullptr;
}

ShownItem shownItemOf(VnInstance& vantile, const CellPosition& cell) {
  Evaluation evaluation(vantile, viewOf(vantile), cell.row);
  ShownItem shown = editableItem(*cell.object, evaluation);
  if (!editsDisplayValues(cell) && !cell.style<VnDropDownVantile>()) return shown;

  // The text of a list or code table replaces the formatted value.
  const std::string_view formatted = itemText(*cell.object, evaluation).text;
  if (const std::string_view display = displayText(*cell.object, evaluation, vm::allDigits).text; display != formatted) {
    shown.text = display;
    shown.isListText = true;
  }
  return shown;
}

// A mask can display a criterion only if that is a plain value.
DbValue maskedValueOf(VnInstance& vantile, const CellPosition& cell) {
  // Choices are found by the text of their value.
  const CodeTable* const codes = cell.style<VnEditMask>()->codeTable ? displayedCodesOf(vantile, cell.column()) : nullptr;
  if (codes && codes->count() > 0) {
    Evaluation evaluation(vantile, viewOf(vantile), cell.row);
    const std::optional<int> code = codeOfItem(*cell.object, evaluation);
    const Cell& item = viewOf(vantile).cells(cell.row)[cell.column()];
    return code ? codes->valueOf(*code) : rawText(item, isInQueryMode(vantile) ? VnValueType::character : valueTypeOf(vantile, cell));
  }

  const Cell& item = viewOf(vantile).cells(cell.row)[cell.column()];
  if (!isInQueryMode(vantile) || item.isNull()) return toDbValue(item, valueTypeOf(vantile, cell));

  return parseValue(vm::UserText(item.text()), columnAt(vantile, cell.column())->type, NumberParsing::strict).value_or(DbValue());
}

void fillMaskWindow(VnInstance& vantile, const CellPosition& cell) {
  const MaskEdit control(editWindowOf(vantile));
  const TextAttr& mask = cell.style<VnEditMask>()->mask;
  if (mask && mask->expression) {
    Evaluation evaluation(vantile, cell.row);
    control.setMask(std::string(evalText(mask, evaluation)));
  }
  control.setValue(maskedValueOf(vantile, cell));
}

void fillTextWindow(VnInstance& vantile, const CellPosition& cell, const std::string& text) {
  constexpr Param endOfText = -1;
  const auto* const edit = cell.style<VnEdit>();
  const bool selectsAll = !edit || edit->autoSelect;

  const Window window = editWindowOf(vantile);
  window.setWindowText(text);
  limitTyping(vantile);

  // The user sees the beginning of a long text, as in the painted cell, also if all of it is selected.
  window.sendMessage(EM_SETSEL, 0, 0);
  window.sendMessage(EM_SCROLLCARET);
  if (selectsAll) window.sendMessage(EM_SETSEL, 0, endOfText);
}

// ---- Placing the window ----

void moveOutOfSight(Window window) {
  const Rect rect = window.getWindowRect();
  window.moveWindow(-rect.width(), -rect.height(), rect.width(), rect.height());
}

CellColors colorsOf(const VnInstance& vantile, const Appearance& appearance) {
  return {.text = appearance.color, .background = appearance.opaque ? appearance.background : resolveColor(vantile.color)};
}

// Repainting the Vantile does not repaint its controls, so they must be given a new font or new colors explicitly.
void updateFontAndColors(VnInstance& vantile, const Appearance& appearance) {
  EditControl& control = editorOf(vantile).control;
  if (control.font != appearance.font.handle()) {
    control.font = appearance.font.handle();
    control.window.sendMessage(WM_SETFONT, appearance.font.handle(), /*redraw=*/true);
  }

  const CellColors colors = colorsOf(vantile, appearance);
  if (std::exchange(control.colors, colors) != colors) {
    control.window.invalidateRect();
    if (const Window list = dropDownWindowOf(vantile)) list.invalidateRect();
  }
}

// Moves the edit window to the part of `textRect` that lies among the rows. Like the painted text, it leaves the header and the footer
// free. The text goes on taking up all of `textRect`.
void moveToVisiblePart(VnInstance& vantile, const Rect& textRect) {
  const Window window = editorOf(vantile).control.window;
  const Rect rows = detailArea(vantile);
  const int top = std::max(textRect.top, rows.top);
  const int bottom = std::min(textRect.bottom, rows.bottom);
  if (textRect.width() <= 0 || top >= bottom) return moveOutOfSight(window);

  window.moveWindow(textRect.left, top, textRect.width(), bottom - top);
  window.sendMessage(EM_SETTEXTAREA, textRect.top - top, textRect.height());
}

// The row grows only when the text is accepted. Until then the window covers what is below the cell, as far as there are rows.
void growWithTypedText(VnInstance& vantile, const Rect& rect) {
  const Window window = editorOf(vantile).control.window;
  const int lineHeight = appearanceOf(vantile, *currentCell(vantile).object, currentCell(vantile).row).font.getTextMetrics().height;
  const auto bottomOfText = [&] {
    const int textBottom = rect.top + int(window.sendMessage(EM_GETLINECOUNT)) * lineHeight;
    return std::max(std::min(textBottom, detailArea(vantile).bottom), rect.bottom);
  };
  if (bottomOfText() == rect.bottom) return;

  // A scroll bar makes lines shorter, so they are counted while the window takes up all the space below the cell.
  moveToVisiblePart(vantile, {rect.left, rect.top, rect.right, std::max(detailArea(vantile).bottom, rect.bottom)});
  moveToVisiblePart(vantile, {rect.left, rect.top, rect.right, bottomOfText()});
}

bool hasOneLine(const Rect& cell, const Font& font) { return cell.height() < 2 * font.getTextMetrics().height; }

// Where there is space for one line only, a text that is broken into lines would show just the line with the caret. It scrolls sideways
// instead, unless the definition asks for scrolling lines.
void breakLines(const EditControl& control, bool areLinesVisible) {
  constexpr unsigned scrollingStyles = ES_AUTOHSCROLL | ES_AUTOVSCROLL | WS_VSCROLL;
  if (control.spec.className != "edit" || control.spec.style & scrollingStyles) return;

  const unsigned style = control.window.getWindowLong(GWL_STYLE);
  const unsigned wanted = areLinesVisible ? style & ~ES_AUTOHSCROLL : style | ES_AUTOHSCROLL;
  if (style == wanted) return;

  control.window.setWindowLong(GWL_STYLE, wanted);
  constexpr Param noMargin = 0;
  control.window.sendMessage(EM_SETMARGINS, noMargin);  // This only breaks the lines anew.
}

// A part of a number or a date reads as another one. A painted cell shows "#" instead, but an edited text must be visible. So the window
// grows over the neighbors of its cell, unless the cell has space for further lines.
Rect widenForText(VnInstance& vantile, const EditControl& control, const Font& font, Rect area) {
  constexpr int caretWidth = 2;
  constexpr unsigned drawing = DT_SINGLELINE | DT_NOPREFIX;
  const auto* const mask = currentCell(vantile).style<VnEditMask>();
  const int buttonsWidth = mask && mask->spin ? vm::spinButtonsWidth() : 0;
  const int usedWidth = control.textPadding.left + control.textPadding.right + caretWidth + buttonsWidth;
  const std::string text = visibleTextOf(control.window);
  const bool isPassword = control.spec.className == "edit" && (control.spec.style & ES_PASSWORD);
  const VnValueType type = valueTypeOf(vantile, currentCell(vantile));
  const bool isNumberOrDate = isNumericType(type) || isDateTimeType(type);
  if (isPassword || !isNumberOrDate || !hasOneLine(area, font) ||
      fitsOnOneLine({font, {0, 0, area.width() - usedWidth, area.height()}, drawing}, text))
    return area;

  const int missing = std::max(font.calcRect(text, 0, drawing).cx + usedWidth - area.width(), 0);
  const Rect client = windowOf(vantile).getClientRect();
  const int spaceAtLeft = std::max(area.left - client.left, 0);
  const int spaceAtRight = std::max(client.right - area.right, 0);
  const int preferredAtLeft = control.spec.style & ES_RIGHT ? missing : control.spec.style & ES_CENTER ? missing / 2 : 0;
  const int growthAtLeft = std::min(std::max(preferredAtLeft, missing - spaceAtRight), spaceAtLeft);
  area.left -= growthAtLeft;
  area.right += std::min(missing - growthAtLeft, spaceAtRight);
  return area;
}

void moveOverCell(VnInstance& vantile, const Rect& cellRect) {
  CellEditor& editor = editorOf(vantile);
  const CellPosition cell = currentCell(vantile);
  const Appearance appearance = appearanceOf(vantile, *cell.object, cell.row);
  updateFontAndColors(vantile, appearance);

  // The arrow of a drop-down cell is painted by the Vantile and must stay uncovered.
  const bool hasArrow = dropDownOptionsOf(cell.editStyle()).isDropDown;
  const Scale& scale = screenTargetOf(vantile).scale;
  const Rect area = hasArrow ? dropDownRects(*cell.object, cell.editStyle(), cellRect, scale).textArea : cellRect;

  // The text keeps its distance from the border or the next grid line while it is edited.
  const bool isBesideGridLine = isGrid(vantile) && alignmentStyleOf(vantile, cell) == ES_RIGHT;
  const TextPadding padding = hasArrow ? TextPadding() : textPaddingInside(appearance.border, isBesideGridLine, scale);
  if (std::exchange(editor.control.textPadding, padding) != padding)
    editor.control.window.sendMessage(EM_SETMARGINS, EC_LEFTMARGIN | EC_RIGHTMARGIN, makeParam(padding.left, padding.right));

  const bool growsDown = growsWhileEdited(vantile, *cell.object, cell.editStyle());
  breakLines(editor.control, growsDown || !hasOneLine(area, appearance.font));
  const Rect textArea = growsDown || hasArrow ? area : widenForText(vantile, editor.control, appearance.font, area);
  const int width = std::max(textArea.width(), editor.characterSize.cx);
  const int height = std::max({area.height(), appearance.font.getTextMetrics().height, editor.characterSize.cy});
  const Rect rect = clipToActivePane(vantile, {textArea.left, area.top, textArea.left + width, area.top + height});
  moveToVisiblePart(vantile, rect);
  if (growsDown) growWithTypedText(vantile, rect);
}

void updateEditWindow(VnInstance& vantile) {
  updateEditText(vantile);

  // Text that has been typed stays visible while the user works in another window or selects cells.
  const CellEditor& editor = editorOf(vantile);
  const bool isInUse = editor.control.window && (editor.hasFocus || editor.text.isEdited);
  const Drag* const drag = currentDrag(vantile);
  const bool isHidden = (drag && drag->hidesEditWindow()) || showsSelectedCellsOnly(vantile);
  const std::optional<Rect> rect = isInUse && !isHidden ? currentCellRect(vantile) : std::nullopt;

  // A function of the host that has placed the cell may also have removed its row. A closed column of a grid has no space for the window.
  if (rect && currentCell(vantile).object && !(isGrid(vantile) && rect->width() == 0)) {
    moveOverCell(vantile, *rect);
  } else if (editor.control.window) {
    moveOutOfSight(editor.control.window);
  }
}

void showItemInWindow(VnInstance& vantile, bool wasEdited) {
  updateEditText(vantile);

  // The window may have been wider for the typed text, and has covered what is beside the cell.
  if (wasEdited && isRedrawOn(vantile)) updateEditWindow(vantile);
  if (wasEdited) invalidateFocusRect(vantile);

  // Without the focus, or with selected cells, only the typed text has kept the window in sight.
  const bool isHidden = !hasFocus(vantile) || hasSelectedCells(vantile);
  if (const Window window = editWindowOf(vantile); window && isHidden) moveOutOfSight(window);
}

// ---- Reading the window ----

EnteredItem textOrNull(const VnInstance& vantile, const CellPosition& cell, const std::string& text, std::optional<DbValue> value = {}) {
  const bool isNull = text.empty() && emptyTextMeansNull(cell.editStyle(), valueTypeOf(vantile, cell));
  if (isNull || mbcs::compareNoCase(text, nullValueText) == 0) return {};
  return {text, std::move(value)};
}

// Returns what `text`, the window text of an edit mask, means.
EnteredItem itemInMask(VnInstance& vantile, const CellPosition& cell, const std::string& text, VnColumnType type) {
  const MaskEdit mask(editWindowOf(vantile));
  EnteredItem entered{.text = text};
  if (!mask.showsRefusedText()) entered = textOrNull(vantile, cell, text, parseValue(UserText(text), type, NumberParsing::strict));
  entered.shownText = visibleTextOf(mask);
  return entered;
}

bool showsOldText(VnInstance& vantile, const std::string& text) {
  if (hasMaskWindow(vantile)) return MaskEdit(editWindowOf(vantile)).showsSetValue();
  const std::optional<ShownItem>& loaded = editorOf(vantile).text.loaded;
  return loaded && loaded->text == text;
}

EnteredItem unchangedItem(VnInstance& vantile, const CellPosition& cell, const std::string& text) {
  const Cell& item = viewOf(vantile).cells(cell.row)[cell.column()];
  return item.isNull() ? EnteredItem() : EnteredItem{text, toDbValue(item, valueTypeOf(vantile, cell))};
}

// Returns whether the typed text still stands for the item, now that this has been stored. It then stays as it is, because the user may add
// to it. In the format or mask of the column it would read otherwise, as 1,234.00 for 1234, or 02:00 for the first digit of 20:00.
bool meansItem(VnInstance& vantile, const CellPosition& cell) {
  if (isInQueryMode(vantile)) return false;

  const VnValueType type = valueTypeOf(vantile, cell);
  const std::optional<DbValue> value = enteredItem(vantile).value;
  return value && valueKey(cellOf(*value), type) == valueKey(viewOf(vantile).cells(cell.row)[cell.column()], type);
}

}  // namespace

EditWindowProcRegistration::EditWindowProcRegistration(platform::WindowProc proc) { registeredEditWindowProc = proc; }

Window editWindowOf(VnInstance& vantile) { return editorOf(vantile).control.window; }

void updateEditText(VnInstance& vantile) {
  // The user may be typing in this cell, and goes on where the caret is.
  CellEditor& editor = editorOf(vantile);
  const bool isInUse = editor.control.window && (editor.text.loaded || editor.text.isEdited);
  const std::optional<EditSelection> selection = isInUse ? std::optional<EditSelection>(editor.control.window) : std::nullopt;

  const EditWindowSpec spec = editWindowSpecOf(vantile, currentCell(vantile));
  const bool isNewWindow = needsNewWindow(vantile, spec);
  if (isNewWindow) replaceEditWindow(vantile, currentCell(vantile), spec);

  const CellPosition cell = currentCell(vantile);
  if (!cell.object || !editor.control.window) return;
  if (isNewWindow && selection) selection->restoreIn(editor.control.window);
  if (editor.text.isEdited) return;

  // Filling the window resets the caret and the selection, so it is done only when necessary.
  const ShownItem shown = shownItemOf(vantile, cell);
  const bool wasTyped = std::exchange(editor.text.isOutdated, false);
  const bool showsItem = wasTyped ? meansItem(vantile, cell) : editor.text.loaded && editor.text.loaded->text == shown.text;
  editor.text.loaded = shown;
  if (showsItem) {
    if (wasTyped && hasMaskWindow(vantile)) MaskEdit(editor.control.window).keepTextFor(maskedValueOf(vantile, cell));
    return;
  }

  if (hasMaskWindow(vantile)) {
    fillMaskWindow(vantile, cell);
  } else {
    fillTextWindow(vantile, cell, shown.text);
  }
  if (selection) selection->restoreIn(editor.control.window);
}

void discardEdit(VnInstance& vantile) {
  const CellText discarded = std::exchange(editorOf(vantile).text, {});
  showItemInWindow(vantile, discarded.isEdited);
}

void showChangedItem(VnInstance& vantile) {
  CellText& text = editorOf(vantile).text;
  const bool wasEdited = std::exchange(text.isEdited, false);
  if (wasEdited) text.isOutdated = true;
  text.chosenValue.reset();
  showItemInWindow(vantile, wasEdited);
}

bool showsSelectedCellsOnly(VnInstance& vantile) { return !editorOf(vantile).text.isEdited && hasSelectedCells(vantile); }

void placeEditWindow(VnInstance& vantile) {
  // The owner is asked before a permanent list opens, and may go to another cell then. The limit stops an owner that always does.
  constexpr int maxAttempts = 8;
  for (int attempt = 0; attempt < maxAttempts; attempt++) {
    updateEditWindow(vantile);
    const CellPosition cell = currentCell(vantile);
    placeDropDown(vantile);

    // The owner may also have changed what the cell shows.
    if (currentCell(vantile) == cell) return updateEditText(vantile);
  }
}

void focusCurrentCell(VnInstance& vantile) {
  const Window edit = editWindowOf(vantile);
  const Window target = edit && !isInPreview(vantile) ? edit : windowOf(vantile);
  callForeign(vantile, [&] { target.setFocus(); });
}

// Returns whether the cell has a mask for a code, such as "####-###".
bool isCodeMask(VnInstance& vantile) {
  if (!hasMaskWindow(vantile)) return false;
  const MaskEditSettings settings = maskSettingsOf(vantile, currentCell(vantile));
  return settings.kind == vm::MaskKind::text && settings.choices.empty();
}

void placeCaret(VnInstance& vantile, Point point) {
  const Window edit = editWindowOf(vantile);
  if (!edit) return;

  const Point pointInEdit = edit.screenToClient(windowOf(vantile).clientToScreen(point));
  if (!edit.getClientRect().ptInRect(pointInEdit)) return;

  const Param position = edit.sendMessage(EM_CHARFROMPOS, 0, makeParam(pointInEdit.x, pointInEdit.y));
  const bool keepsSelection = EditSelection(edit).selectsAll() && !isCodeMask(vantile);
  if (position >= 0 && !keepsSelection) edit.sendMessage(EM_SETSEL, position, position);
}

EnteredItem itemForChoice(const VnInstance& vantile, const CellPosition& cell, const std::string& value) {
  const VnColumnType type = columnAt(vantile, cell.column())->type;
  if (!isInQueryMode(vantile)) return textOrNull(vantile, cell, value, parseValue(UserText(value), type, NumberParsing::strict));

  const bool isTextCriterion = !cell.queryStyle && type.type == VnValueType::character;
  return textOrNull(vantile, cell, isTextCriterion ? criterionForText(value) : value);
}

EnteredItem enteredItem(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  const std::string text = editWindowOf(vantile).getWindowText();
  const CellText& edited = editorOf(vantile).text;
  if (!isInQueryMode(vantile) && !edited.chosenValue && showsOldText(vantile, text)) return unchangedItem(vantile, cell, text);
  if (!edited.chosenValue && isTooLongNumber(vantile, cell, text)) return {.text = text, .isRefused = true};
  if (const std::optional<std::string> listed = findListValue(vantile, text)) return itemForChoice(vantile, cell, *listed);

  const CodeTable* const codes = editedCodesOf(vantile, cell);
  const std::optional<std::string> value = codes ? codes->valueFor(text) : std::nullopt;
  if (value) return itemForChoice(vantile, cell, *value);
  if (isInQueryMode(vantile)) return textOrNull(vantile, cell, text);

  const VnColumnType type = columnAt(vantile, cell.column())->type;
  if (hasMaskWindow(vantile)) return itemInMask(vantile, cell, text, type);
  if (!edited.loaded) return textOrNull(vantile, cell, text, parseValue(UserText(text), type, NumberParsing::strict));

  const DbValue oldValue = toDbValue(viewOf(vantile).cells(cell.row)[cell.column()], type.type);
  std::optional<DbValue> newValue = parseEditedText(text, *edited.loaded, oldValue, type);
  if (newValue && exceedsTextLimit(*newValue, oldValue, textLimitOf(cell.editStyle()))) newValue.reset();
  return textOrNull(vantile, cell, text, std::move(newValue));
}

void setCharacterSize(VnInstance& vantile, const Font& font) {
  const auto metrics = font.getTextMetrics();
  editorOf(vantile).characterSize = {metrics.aveCharWidth + 1, metrics.height + 1};
  placeEditWindow(vantile);
}

std::string textBeforeTyping(VnInstance& vantile) {
  const std::optional<ShownItem>& shown = editorOf(vantile).text.loaded;
  return shown ? shown->text : "";
}

int textLimitOfCurrentCell(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  if (!cell.object) return 0;

  // A criterion can be longer than the values for which it searches.
  if (isInQueryMode(vantile) && !cell.queryStyle) return 0;

  const int limit = textLimitOf(cell.editStyle());
  const std::optional<ShownItem>& shown = editorOf(vantile).text.loaded;
  return shown ? limitOfEditedText(limit, *shown, valueTypeOf(vantile, cell)) : limit;
}

Param onControlColor(VnInstance& vantile, Param dc, Param control) {
  const Window window(control);
  const CellPosition cell = currentCell(vantile);
  if (!cell.object || !window || (window != editWindowOf(vantile) && window != dropDownWindowOf(vantile))) return 0;

  CellColors colors = colorsOf(vantile, appearanceOf(vantile, *cell.object, cell.row));

  // A closed drop-down cell that cannot be typed into has no caret, so it shows the focus by a highlight.
  const DropDownOptions list = dropDownOptionsOf(cell.editStyle());
  if (list.isDropDown && !list.allowEdit && getFocus() == window && !isDropDownOpen(vantile)) {
    colors = {.text = getSysColor(COLOR_HIGHLIGHTTEXT), .background = getSysColor(COLOR_HIGHLIGHT)};
  }

  object<Dc>(dc).setTextColor(colors.text);
  object<Dc>(dc).setBkColor(colors.background);
  return Brush(colors.background).handle();
}

}  // namespace vn
