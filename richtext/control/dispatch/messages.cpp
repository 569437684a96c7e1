// The standard window messages of a control, and the RtcVantileMessage requests for its text and its view.
#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>

#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/support/cstring.h"
#include "richtext/control/audience.h"
#include "richtext/control/fields.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/bars.h"
#include "richtext/control/operations/designer.h"
#include "richtext/control/operations/editing.h"
#include "richtext/control/operations/files.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/preview.h"
#include "richtext/control/operations/scrolling.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

using namespace platform;

// The strings that messages have returned last.
struct ReturnedTexts {
  std::string objectName{};
  std::string fieldText{};
};

std::string stringOf(const char* text) { return std::string(textOrEmpty(text)); }

// Copies as many whole characters as fit, and a terminator.
void copyToBuffer(std::string_view text, char* buffer, Param size) {
  if (!buffer || size <= 0) return;

  const std::size_t room = std::size_t(size) - 1;
  buffer[text.copy(buffer, text.size() > room ? mbcs::charStart(text, room) : text.size())] = '\0';
}

// The caller has asked for the size before.
int copyWhole(std::string_view text, char* buffer) {
  copyToBuffer(text, buffer, Param(text.size()) + 1);
  return int(text.size());
}

int sizeOfRtf(const std::string& rtf) { return rtf.empty() ? 0 : int(rtf.size()) + 1; }

void handleSize(Control& control, Param sizeType, Pair size) {
  layOutChildren(control);
  fitTextToWindow(control);
  control.audience->resized(sizeType, {size.x, size.y});
}

Param handleSetFocus(Control& control) {
  focusText(control);
  return control.audience->focusChanged(true);
}

void allowAnySize(Control&, None, MinMaxInfo* limits) {
  constexpr int largest = 32767;
  if (!limits) return;

  limits->minTrackSize = {0, 0};
  limits->maxTrackSize = {largest, largest};
}

Handler passOn(unsigned message) { return toEngine(message, message); }

const MessageTable standardMessages{
    on(WM_DESTROY, [](Control& control) { detachControl(control.window); }),
    on(WM_SIZE, handleSize),
    on(WM_SETFOCUS, handleSetFocus),
    on(WM_KILLFOCUS, [](Control& control) { return control.audience->focusChanged(false); }),
    on(WM_GETMINMAXINFO, allowAnySize),

    // The children cover the whole client area.
    on(WM_ERASEBKGND, [](Control&) { return 0; }),

    on(WM_CTLCOLORMSGBOX, [](Control& control) { return Brush(control.backColor).handle(); }),
    on(WM_COMMAND, [](Control& control, Pair idAndCode, Window child) { return runCommand(control, idAndCode.x, idAndCode.y, child); }),
    passOn(WM_GETTEXTLENGTH),
    passOn(WM_ENDSESSION),
    passOn(WM_WININICHANGE),
    passOn(WM_KEYDOWN),
    passOn(WM_KEYUP),
    passOn(WM_CHAR),
    passOn(WM_CUT),
    passOn(WM_COPY),
    passOn(WM_PASTE),
    passOn(WM_CLEAR),
};

const TextMessageTable editControlMessages{
    on(WM_GETTEXT, [](Control& control, Param size, char* buffer) { copyToBuffer(selectedText(control), buffer, size); }),
    on(EM_GETSEL, [](Control& control) { return makeParam(0, std::min(selectedLength(control), 0xFFFF)); }),
    on(EM_SETSEL, [](Control& control, None, Pair linesAndColumns) { selectRange(control, linesAndColumns.y, linesAndColumns.x); }),
    on(EM_GETLINECOUNT, [](Control& control) { return send(control.engine, msg::lineCount); }),
    on(EM_LINELENGTH, [](Control& control) { return lineLength(control); }),
    on(EM_REPLACESEL, [](Control& control, None, const char* text) { replaceText(control, stringOf(text)); }),
    on(EM_GETLINE, [](Control& control, None, char* buffer) { return copyWhole(lineText(control), buffer); }),
    on(EM_CANUNDO, [](Control& control) { return send(control.engine, msg::canUndo); }),
    on(EM_UNDO, [](Control& control) { send(control.engine, msg::undo, 0); }),
    on(EM_LINEFROMCHAR, [](Control& control) { return caretOf(control).line; }),
};

int pasteRtfIntoBand(Control& control, int bandNumber, const char* rtf) {
  const Pane pane = bandNumber == RTC_HEADERNUMBER ? Pane::header : bandNumber == RTC_FOOTERNUMBER ? Pane::footer : Pane::body;
  return pasteRtf(control, stringOf(rtf), pane);
}

void setFaceAndSize(Control& control, None, const LogFont* font) {
  constexpr long long largestSize = 0x7FFF;
  if (!font) return;

  const FontDescription description{.size = int(std::min(std::llabs(font->height) * quartersPerPoint, largestSize)), .font = *font};
  send(control.engine, msg::setFont, printerPixels | changeFace | changeSize, &description);
}

const TextMessageTable editingMessages{
    on(RTCM_INSERTFILE, [](Control& control, int mode, const char* path) { return insertFile(control, stringOf(path), mode); }),
    on(RTCM_INSERTPICTURE, [](Control& control, None, const char* path) { return insertPicture(control, stringOf(path)); }),
    on(RTCM_SAVERTF, [](Control& control, None, const char* path) { return saveFile(control, stringOf(path), RTC_FILE_RTF); }),
    on(RTCM_DELETE, deleteAtCaret),
    on(RTCM_PASTERTF, pasteRtfIntoBand),
    on(RTCM_SETFONT, setFaceAndSize),
    on(RTCM_UNDOKIND, [](Control& control) { return send(control.engine, msg::undoKind, 0) + 1; }),
    on(RTCM_UNDO, [](Control& control) { return send(control.engine, msg::undo, 0); }),
    toEngine(RTCM_COPY, WM_COPY),
    toEngine(RTCM_CUT, WM_CUT),
    toEngine(RTCM_PASTE, WM_PASTE),
    toEngine(RTCM_CANCOPY, msg::canCopy.number),
    toEngine(RTCM_CANPASTE, msg::canPaste.number),
    toEngine(RTCM_CANUNDO, msg::canUndo.number),
    on(RTCM_GOTO,
       [](Control& control, int column, int line) {
         control.typingPlace.functionSelectsPlace();
         return send(control.engine, msg::goTo, column, line);
       }),
    toEngine(RTCM_SETSTYLE, msg::setStyleAndColor.number),
    on(RTCM_NEWDOCUMENT, startNewDocument),
    toEngine(RTCM_SETALIGNMENT, msg::setAlignment.number),
    toEngine(RTCM_SETWRAPWIDTH, msg::setTextWidth.number),
    toEngine(RTCM_SETFIELDFLAGS, msg::assignFieldFlags.number),
};

void selectBetween(Control& control, LinePosition from, LinePosition to) {
  if (std::min({from.column, from.line, to.column}) < 0) return;
  if (!send(control.engine, msg::goTo, from.column, from.line) || to.line < from.line) return;

  send(control.engine, msg::select, to.line == from.line ? to.column - from.column : to.column, to.line - from.line);
}

void selectToEnd(Control& control, int column, int line) {
  send(control.engine, msg::goToEnd);
  selectBetween(control, {column, line}, caretOf(control));
}

// Makes the row of a message that selects, and tells the design window the outcome.
template <class Function>
Handler selecting(unsigned message, Function select) {
  return {message, [handler = on(message, select)](Control& control, Param wParam, Param lParam) {
            const Param result = handler.run(control, wParam, lParam);
            reportSelection(control);
            return result;
          }};
}

const TextMessageTable selectionMessages{
    on(RTCM_SELECTRANGE, selectRange),
    on(RTCM_SELECTALL,
       [](Control& control) {
         send(control.engine, msg::selectAll);
         reportAllSelected(control);
       }),
    selecting(RTCM_SELECTLINE, [](Control& control) { selectLine(control); }),
    selecting(RTCM_SELECTWORD, [](Control& control) { send(control.engine, msg::selectWord); }),
    selecting(RTCM_SELECTFROMSTART,
              [](Control& control, int column, int line) {
                selectBetween(control, {}, {column, line});
              }),
    selecting(RTCM_SELECTTOEND, selectToEnd),
    selecting(RTCM_SELECTTOLINEEND,
              [](Control& control, int column) { send(control.engine, msg::select, lineLength(control) - std::max(column, 0), 0); }),
    selecting(RTCM_SELECTFROMLINESTART,
              [](Control& control, int count, int line) {
                selectBetween(control, {0, line}, {count, line});
              }),
    on(RTCM_DESELECT, [](Control& control) { send(control.engine, msg::select, 0, 0); }),
};

int fillPosition(Control& control, None, const RtcPositionRequest* request) {
  constexpr int caretOnly = 2;
  if (!request) return failed;

  const SelectionEnds ends = request->count == caretOnly ? SelectionEnds{.from = caretFromOne(control)} : selectionEnds(control);
  const auto store = [](int* target, int value) {
    if (target) *target = value;
  };
  store(request->fromLine, ends.from.line);
  store(request->fromColumn, ends.from.column);
  if (request->count == caretOnly) return succeeded;

  store(request->toLine, ends.to.line);
  store(request->toColumn, ends.to.column);
  return succeeded;
}

int fillCharFormat(Control& control, None, RtcCharFormat* format) {
  FontDescription description;
  if (!format || format->size < RTC_CHARFORMAT_MINSIZE || !send(control.engine, msg::printerFont, indexAtCaret, &description))
    return failed;

  format->style = unsigned(send(control.engine, msg::style));
  format->height = description.font.height;
  format->color = description.color;
  format->charSet = description.font.charSet;
  format->pitchAndFamily = description.font.pitchAndFamily;
  copyToBuffer(description.font.faceName, format->faceName, sizeof format->faceName);
  return succeeded;
}

std::string requestedRtf(Control& control, bool leavesOutRows) { return leavesOutRows ? paneAsTemplate(control) : paneAsRtf(control); }

void copyPaneRtf(Control& control, bool leavesOutRows, char* buffer) {
  const std::string rtf = requestedRtf(control, leavesOutRows);
  copyToBuffer(rtf, buffer, sizeOfRtf(rtf));
}

const TextMessageTable readingMessages{
    toEngine(RTCM_LINECOUNT, msg::lineCount.number),
    toEngine(RTCM_GETLINE, msg::lineText.number),
    toEngine(RTCM_GETSTYLE, msg::style.number),
    on(RTCM_LINELENGTH, [](Control& control, None, int line) { return line > 0 ? send(control.engine, msg::lineLength, line - 1) : 0; }),
    on(RTCM_POSITION, fillPosition),
    on(RTCM_GETCHARFORMAT, fillCharFormat),
    on(RTCM_RTFSIZE, [](Control& control, bool leavesOutRows) { return sizeOfRtf(requestedRtf(control, leavesOutRows)); }),
    on(RTCM_GETRTF, copyPaneRtf),
    on(RTCM_SELECTEDRTFSIZE, [](Control& control) { return sizeOfRtf(selectionAsRtf(control)); }),
    on(RTCM_GETSELECTEDRTF,
       [](Control& control, None, const RtcBuffer* buffer) {
         if (buffer) copyToBuffer(selectionAsRtf(control), buffer->bytes, buffer->size);
       }),
    on(RTCM_EVENTARGUMENTS, [](Control& control) { return control.eventArguments.data(); }),
};

std::string textOfFieldAtCaret(const Control& control) {
  const Fields fields(control.engine);
  return fields.value(fields.atCaret().value_or(""));
}

const char* nameOfObjectAtCaret(Control& control) {
  const char* const otherwise = send(control.engine, msg::runType) == pictureRun ? "bitmap" : "rte text";
  return (control.state<ReturnedTexts>().objectName = Fields(control.engine).atCaret().value_or(otherwise)).c_str();
}

int setTextOfFieldAtCaret(Control& control, None, const char* text) {
  const std::optional<int> id = Fields(control.engine).idAtCaret();
  return id && text && send(control.engine, msg::setFieldValue, *id, text) ? succeeded : failed;
}

const TextMessageTable fieldMessages{
    on(RTCM_SETFIELDTEXT, setTextOfFieldAtCaret),
    on(RTCM_OBJECTNAME, nameOfObjectAtCaret),
    on(RTCM_GETFIELDTEXT,
       [](Control& control) { return (control.state<ReturnedTexts>().fieldText = textOfFieldAtCaret(control)).c_str(); }),
    on(RTCM_FIELDTEXTLENGTH, [](Control& control) { return control.row > 0 ? int(textOfFieldAtCaret(control).size()) : failed; }),
    on(RTCM_INSERTFIELD, [](Control& control, int flags,
                            const char* name) { return Fields(control.engine).insert(textOrEmpty(name), flags) ? succeeded : failed; }),
    on(RTCM_DELETEFIELDS,
       [](Control& control, None, const char* name) { return Fields(control.engine).deleteAll(textOrEmpty(name)) ? succeeded : failed; }),
};

Handler routingMessage(unsigned message, Pane pane) {
  return on(message, [pane](Control& control) { return send(control.engine, msg::routeTo, pane); });
}

Handler viewSwitch(unsigned message, void (*show)(Control&, bool)) {
  return on(message, [show](Control& control, bool shows) {
    show(control, shows);
    return succeeded;
  });
}

const MessageTable viewMessages{
    routingMessage(RTCM_EDITBODY, Pane::body),
    routingMessage(RTCM_EDITHEADER, Pane::header),
    routingMessage(RTCM_EDITFOOTER, Pane::footer),
    toEngine(RTCM_GETBAND, msg::route.number),
    on(RTCM_GETBANDNUMBER, [](Control& control) { return int(send(control.engine, msg::route)) + RTC_BODYNUMBER; }),
    viewSwitch(RTCM_SHOWHEADFOOT, showHeaderAndFooter),
    toEngine(RTCM_ISHEADFOOTSHOWN, msg::isSplit.number),
    viewSwitch(RTCM_PREVIEW, showPreview),
    on(RTCM_PAGECOUNT, pageCount),
    on(RTCM_PAGENUMBER, pageNumber),
    on(RTCM_SCROLLNEXTPAGE, scrollNextPage),
    on(RTCM_SCROLLPRIORPAGE, scrollPriorPage),
    on(RTCM_SCROLLNEXTROW, scrollNextRow),
    on(RTCM_SCROLLPRIORROW, scrollPriorRow),
    on(RTCM_GETROW, [](Control& control) { return control.row; }),
};

}  // namespace
}  // namespace richtext::control
