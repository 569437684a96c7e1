#include "richtext/control/operations/editing.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "platform/window/clipboard.h"
#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fields.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/designer.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/panes.h"
#include "richtext/formats/blocks/blocks.h"
#include "richtext/model/colors.h"
#include "richtext/model/fonts.h"

namespace richtext::control {
namespace {

constexpr Param sameColor = -1;

int insertRtfInActivePane(Control& control, const std::string& rtf) {
  const int oldLength = textLength(control);
  const LinePosition oldCaret = caretOf(control);
  const Margins oldMargins = engineMargins(control);
  if (!send(control.engine, msg::insertRtf, &rtf)) return failed;

  // A picture or an empty field adds nothing to the plain text, but the caret ends up behind it.
  const int added = textLength(control) - oldLength;
  const bool hasGrown = added > 0 || caretOf(control) != oldCaret;

  // RTF brings its margins and default tab stops into an empty text.
  if (engineMargins(control) != oldMargins) keepMarginsOfText(control);
  refreshBars(control);
  return hasGrown ? added : failed;
}

// A paragraph setting is the distance of one indent marker from a reference position.
struct IndentMeasure {
  TabStop* marker = nullptr;
  long long origin = 0;
  int direction = 1;
};

IndentMeasure measureOf(const Control& control, TabList& stops, int which) {
  const auto markerOf = [&](TabStop::Kind kind) {
    const auto found = std::ranges::find(stops, kind, &TabStop::kind);
    return found == stops.end() ? nullptr : &*found;
  };

  TabStop* const left = markerOf(TabStop::leftIndent);
  if (which == RTC_PARAGRAPH_LEFTMARGIN) return {.marker = left};
  if (which == RTC_PARAGRAPH_INDENT && left) return {.marker = markerOf(TabStop::firstIndent), .origin = left->position};
  if (which != RTC_PARAGRAPH_RIGHTMARGIN) return {};
  return {.marker = markerOf(TabStop::rightIndent), .origin = send(activePaneWindow(control), msg::textArea).x, .direction = -1};
}

TabList stopsAtCaret(const Control& control) {
  TabList stops;
  send(control.engine, msg::tabs, &stops);
  return stops;
}

int deleteFieldAtCaret(Control& control, const std::string& name) {
  const Designer* const designer = designerOf(control);
  const bool isComputed = designer && designer->getComputeExpression(name.c_str());
  if (designer) designer->deleteCompute(name.c_str());
  if (!Fields(control.engine).deleteAtCaret()) return failed;

  // Undo would bring the field back without its expression, which the definition has lost.
  if (isComputed) send(activePaneWindow(control), msg::clearUndo);
  return succeeded;
}

// The engine would replace a color that the document's table lacks with black.
Color nearestTextColor(const Control& control, Color wanted) {
  constexpr int maxColorCount = 256;
  ColorTable colors;
  for (int index = 0; index < maxColorCount; index++) {
    const Param entry = send(control.engine, msg::color, index);
    if (entry == -1) break;
    colors.push_back(Color(entry));
  }
  return colors.empty() ? platform::blackColor : colors[nearestColor(colors, wanted)];
}

}  // namespace

int applyToSelection(Control& control, unsigned message) {
  const int length = selectedLength(control);
  if (length > 0) control.engine.sendMessage(message);
  return length;
}

int paste(Control& control) {
  // Formatted text keeps the letters that the plain text has lost.
  const bool isFormatted = platform::isClipboardFormatAvailable(platform::registerClipboardFormat(nativeClipboardFormat));
  const std::optional<std::string> text = isFormatted ? platform::getClipboardData(platform::CF_TEXT) : platform::textToPaste();
  control.engine.sendMessage(platform::WM_PASTE);
  return text ? int(text->size()) : failed;
}

Param deleteAtCaret(Control& control) {
  const std::optional<std::string> field = anchorOf(control) ? std::nullopt : Fields(control.engine).atCaret();
  const Param result = field ? deleteFieldAtCaret(control, *field) : control.engine.sendMessage(platform::WM_CLEAR);
  redoDesignView(control);
  return result;
}

int replaceText(Control& control, const std::string& text) {
  return send(control.engine, msg::insertText, 0, text.c_str()) ? int(text.size()) : failed;
}

int pasteRtf(Control& control, const std::string& rtf, Pane pane) {
  if (pane != Pane::body && !panesOf(control).header) return failed;

  send(control.engine, msg::routeTo, pane);
  const int added = insertRtfInActivePane(control, rtf);
  send(control.engine, msg::routeTo, Pane::body);
  if (added == failed) return failed;

  // A hidden pane does not notify its changes.
  send(control.engine, msg::modified.set, true);
  if (const std::shared_ptr<BoundRows> rows = control.rows) rows->documentChanged();
  return added;
}

std::string selectionAsRtf(Control& control) {
  const std::string* const rtf = send(control.engine, msg::selectedRtf);
  return rtf ? *rtf : std::string();
}

std::string paneAsRtf(Control& control) {
  const std::string* const rtf = send(control.engine, msg::wholeRtf, /*leavesOutRows=*/false);
  return rtf ? *rtf : std::string();
}

std::string paneAsTemplate(Control& control) {
  const std::string* const rtf = send(control.engine, msg::wholeRtf, /*leavesOutRows=*/true);
  return rtf ? *rtf : std::string();
}

void setTextStyle(Control& control, int style) { send(control.engine, msg::setStyleAndColor, style, sameColor); }

void setTextColor(Control& control, Color color) {
  if (color != Color(sameColor)) send(control.engine, msg::setStyleAndColor, sameStyle, nearestTextColor(control, color));
}

void changeTextStyle(Control& control, int flags, int style) {
  if (flags != 0) send(control.engine, msg::changeStyleFlags, flags, style);
}

void changeFont(Control& control, const FontDescription& chosen, int changes, int styles) {
  if (changes & changeColor) setTextColor(control, chosen.color);

  // A dialog leaves the name empty for a face that is not installed.
  if (chosen.font.faceName.empty()) changes &= ~changeFace;
  if (changes & (changeFace | changeSize)) send(control.engine, msg::setFont, changes & ~changeColor, &chosen);

  changeTextStyle(control, styles, styleOf(chosen.font));
}

void toggleStyle(Control& control, Style flag) { changeTextStyle(control, flag, ~send(control.engine, msg::style)); }

FontDescription fontAtCaret(const Control& control) {
  FontDescription description;
  send(control.engine, msg::screenFont, indexAtCaret, &description);
  return description;
}

int paragraphSetting(const Control& control, int which) {
  TabList stops = stopsAtCaret(control);
  const IndentMeasure measure = measureOf(control, stops, which);
  return measure.marker ? int((measure.marker->position - measure.origin) * measure.direction) : 0;
}

void setParagraphSetting(Control& control, int which, int length) {
  TabList stops = stopsAtCaret(control);
  const IndentMeasure measure = measureOf(control, stops, which);
  if (!measure.marker) return;

  measure.marker->position = int(std::clamp<long long>(measure.origin + (long long)length * measure.direction, 0, maxTabPosition));
  send(control.engine, msg::setTabs, &stops);
}

}  // namespace richtext::control
