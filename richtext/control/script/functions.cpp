// The functions and attribute accessors that scripts call on a rich text control. include/kqrtc80.h explains each of them.
#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <string>

#include "richtext/control/fields.h"
#include "richtext/control/letters/sourcerows.h"
#include "richtext/control/operations/editing.h"
#include "richtext/control/operations/files.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/preview.h"
#include "richtext/control/operations/scrolling.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/script/binding.h"

using namespace richtext;
using namespace richtext::control;

namespace {

using vm::HostType;
using vm::Nullable;
using Code = vm::Enumerated<>;
using NumberVariable = vm::Reference<int>;

constexpr auto restricted = vm::HostMethod::unrestrictedOnly;

constexpr ResultKind integerResult{HostType::int16, failed};
constexpr ResultKind longResult{HostType::int32, failed};
constexpr ResultKind booleanResult{HostType::boolean, 0};
constexpr ResultKind textOrNullResult{HostType::text, std::nullopt};
constexpr ResultKind textResult{HostType::text, 0, std::nullopt};
constexpr ResultKind selectionLengthResult{HostType::int32, failed, 0, HostType::boolean};
constexpr ResultKind findNextResult{HostType::int16, failed, 0, HostType::boolean};
constexpr ResultKind lineCountResult{HostType::int32, failed, failed, HostType::int16};
constexpr ResultKind alignmentResult{HostType(RTCT_ALIGNMENT), failed, RTC_ALIGN_LEFT};
constexpr ResultKind spacingResult{HostType(RTCT_SPACING), failed, RTC_SPACING_SINGLE};
constexpr ResultKind bandResult{HostType(RTCT_BAND), RTC_BODY};

// What the codes of scripts stand for, in the order of RtcBand, RtcAlignment, RtcSpacing, RtcTextStyle and RtcLocation.
constexpr Pane panesByCode[] = {Pane::body, Pane::header, Pane::footer};
constexpr Alignment alignmentsByCode[] = {Alignment::left, Alignment::centered, Alignment::right, Alignment::justified};
constexpr Spacing spacingsByCode[] = {Spacing::single, Spacing::oneAndAHalf, Spacing::twice};
constexpr Style stylesByCode[] = {bold, italic, strikeOut, subscript, superscript, underline};
constexpr Fields::Location locationsByCode[] = {Fields::Location::first, Fields::Location::last, Fields::Location::next,
                                                Fields::Location::previous};

template <class T, std::size_t count>
std::optional<T> decode(const T (&meanings)[count], Code code) {
  return std::size_t(code.value) < count ? std::optional(meanings[code.value]) : std::nullopt;
}

template <class T, std::size_t count>
int encode(const T (&meanings)[count], T meaning) {
  const T* const found = std::ranges::find(meanings, meaning);
  return found == std::end(meanings) ? failed : int(found - meanings);
}

// Sends what a code stands for to the engine.
template <class T, std::size_t count>
int sendDecoded(Control& control, Request<void, T> request, const T (&meanings)[count], Code code) {
  const std::optional<T> meaning = decode(meanings, code);
  if (meaning) send(control.engine, request, *meaning);
  return meaning ? succeeded : failed;
}

int statusOf(bool hasSucceeded) { return hasSucceeded ? succeeded : failed; }

// A control that shows the rows of an empty Vantile is in row 0.
int rowOrFailed(long row) { return row > 0 ? int(row) : failed; }
int rowOrOne(long row) { return int(std::max(row, 1L)); }

int flagIf(bool isSet, int flag) { return isSet ? flag : 0; }

void routeToBand(Control& control, std::optional<Code> band) {
  if (const std::optional<Pane> pane = band ? decode(panesByCode, *band) : std::nullopt) send(control.engine, msg::routeTo, *pane);
}

int typeOfFile(const std::string& path, std::optional<Code> given) {
  if (given) return given->value;
  return fileExtension(path) == "txt" ? RTC_TYPE_TEXT : RTC_TYPE_RTF;
}

std::string nameAtCaret(Control& control) { return Fields(control.engine).atCaret().value_or(""); }

}  // namespace

// clang-format off

// ---- Editing

RTC_FUNCTION(rtcReplaceText, integerResult, [](Control& control, std::string text) { return replaceText(control, text); })
RTC_FUNCTION(rtcClear, selectionLengthResult, [](Control& control) { return applyToSelection(control, platform::WM_CLEAR); })
RTC_FUNCTION(rtcCopy, selectionLengthResult, [](Control& control) { return applyToSelection(control, platform::WM_COPY); })
RTC_FUNCTION(rtcCut, selectionLengthResult, [](Control& control) { return applyToSelection(control, platform::WM_CUT); })
RTC_FUNCTION(rtcPaste, integerResult, [](Control& control) { return paste(control); })
RTC_FUNCTION(rtcCanUndo, booleanResult, [](Control& control) { return send(control.engine, msg::canUndo); })
RTC_FUNCTION(rtcUndo, integerResult, [](Control& control) { return int(send(control.engine, msg::undo, 0)); })

RTC_FUNCTION(rtcCopyRTF, textResult, [](Control& control, std::optional<bool> onlySelection, std::optional<Code> band) {
  routeToBand(control, band);
  return onlySelection.value_or(true) ? selectionAsRtf(control) : paneAsRtf(control);
})

RTC_FUNCTION(rtcPasteRTF, longResult, [](Control& control, std::string rtf, std::optional<Code> band) {
  const std::optional<Pane> pane = decode(panesByCode, band.value_or(Code{RTC_BODY}));
  return pane ? pasteRtf(control, rtf, *pane) : failed;
})

// ---- Selecting and searching

RTC_FUNCTION(rtcSelectTextLine, integerResult, [](Control& control) { return selectLine(control); })
RTC_FUNCTION(rtcSelectTextWord, integerResult, [](Control& control) { return selectWord(control); })
RTC_FUNCTION(rtcSelectedText, textOrNullResult, [](Control& control) { return selectedText(control); })
RTC_FUNCTION(rtcSelectedLength, longResult, [](Control& control) { return selectedLength(control); })
RTC_FUNCTION(rtcSelectedColumn, longResult, [](Control& control) { return caretFromOne(control).column; })
RTC_FUNCTION(rtcSelectedLine, longResult, [](Control& control) { return caretFromOne(control).line; })
RTC_FUNCTION(rtcSelectedPage, longResult, [](Control& control) { return caretPage(control); })
RTC_FUNCTION(rtcSelectedStart, integerResult, [](Control& control) { return anchorOf(control).value_or(caretOf(control)).column + 1; })
RTC_FUNCTION(rtcLineCount, lineCountResult, [](Control& control) { return send(control.engine, msg::lineCount); })
RTC_FUNCTION(rtcLineLength, integerResult, [](Control& control) { return lineLength(control); })
RTC_FUNCTION(rtcTextLine, textResult, [](Control& control) { return lineText(control); })
RTC_FUNCTION(rtcFindNext, findNextResult, [](Control& control) { return findNext(control); })

RTC_FUNCTION(rtcFind, integerResult,
             [](Control& control, std::string text, bool goesForward, bool ignoresCase, bool matchesWords, bool startsAtCaret) {
  return findText(control, text, flagIf(!goesForward, backward) | flagIf(ignoresCase, ignoreCase) | flagIf(matchesWords, wholeWord) |
                                 flagIf(startsAtCaret, fromCaret));
})

RTC_FUNCTION(rtcSelectText, longResult,
             [](Control& control, int fromLine, int fromColumn, int toLine, int toColumn, std::optional<Code> band) {
  routeToBand(control, band);
  return selectText(control, {fromColumn, fromLine}, {toColumn, toLine});
})

RTC_FUNCTION(rtcSelectTextAll, longResult, [](Control& control, std::optional<Code> band) {
  routeToBand(control, band);
  return selectAll(control);
})

RTC_FUNCTION(rtcPosition, bandResult, [](Control& control, NumberVariable line, NumberVariable column,
                                         std::optional<NumberVariable> toLine, std::optional<NumberVariable> toColumn) {
  const SelectionEnds ends = toLine ? selectionEnds(control) : SelectionEnds{.from = caretFromOne(control)};
  line.store(ends.from.line);
  column.store(ends.from.column);
  if (toLine) toLine->store(ends.to.line);
  if (toColumn) toColumn->store(ends.to.column);
  return encode(panesByCode, send(control.engine, msg::route));
})

// ---- Formats

RTC_FUNCTION(rtcGetAlignment, alignmentResult,
             [](Control& control) { return encode(alignmentsByCode, send(control.engine, msg::alignment)); })
RTC_FUNCTION(rtcGetSpacing, spacingResult, [](Control& control) { return encode(spacingsByCode, send(control.engine, msg::spacing)); })
RTC_FUNCTION(rtcGetParagraphSetting, longResult, [](Control& control, Code which) { return paragraphSetting(control, which.value); })
RTC_FUNCTION(rtcGetTextColor, longResult, [](Control& control) { return int(fontAtCaret(control).color); })

RTC_FUNCTION(rtcSetAlignment, integerResult, [](Control& control, Code alignment) {
  return sendDecoded(control, msg::setAlignment, alignmentsByCode, alignment);
})

RTC_FUNCTION(rtcSetSpacing, integerResult, [](Control& control, Code spacing) {
  return sendDecoded(control, msg::setSpacing, spacingsByCode, spacing);
})

RTC_FUNCTION(rtcSetParagraphSetting, integerResult, [](Control& control, Code which, int length) {
  setParagraphSetting(control, which.value, length);
  return succeeded;
})

RTC_FUNCTION(rtcSetTextColor, integerResult, [](Control& control, int color) {
  setTextColor(control, Color(color));
  return succeeded;
})

RTC_FUNCTION(rtcGetText, booleanResult, [](Control& control, Code style) {
  const std::optional<Style> flag = decode(stylesByCode, style);
  return flag && (send(control.engine, msg::style) & *flag) != 0;
})

RTC_FUNCTION(rtcSetTextStyle, integerResult,
             [](Control& control, bool isBold, bool isUnderlined, bool isSubscript, bool isSuperscript, bool isItalic, bool isStruckOut) {
  setTextStyle(control, flagIf(isBold, bold) | flagIf(isUnderlined, underline) | flagIf(isSubscript, subscript) |
                        flagIf(isSuperscript, superscript) | flagIf(isItalic, italic) | flagIf(isStruckOut, strikeOut));
  return succeeded;
})

// ---- Input fields

RTC_FUNCTION(rtcInputFieldGetData, textOrNullResult, [](Control& control, std::string name) { return Fields(control.engine).value(name); })
RTC_FUNCTION(rtcInputFieldCurrentName, textOrNullResult, [](Control& control) { return nameAtCaret(control); })
RTC_FUNCTION(rtcInputFieldDeleteCurrent, integerResult, [](Control& control) { return statusOf(Fields(control.engine).deleteAtCaret()); })

RTC_FUNCTION(rtcInputFieldInsert, integerResult, [](Control& control, std::string name) {
  return statusOf(Fields(control.engine).insert(name, visible | editable));
})

RTC_FUNCTION(rtcInputFieldChangeData, integerResult, [](Control& control, std::string name, std::string value) {
  return statusOf(Fields(control.engine).setValue(name, value));
})

RTC_FUNCTION(rtcInputFieldLocate, textOrNullResult, [](Control& control, Code where, std::optional<std::string> name) {
  if (const auto location = decode(locationsByCode, where)) {
    control.typingPlace.functionSelectsPlace();
    Fields(control.engine).locate(*location, name);
  }
  return nameAtCaret(control);
})

// ---- Files

RTC_FUNCTION(rtcInsertDocument, integerResult, [](Control& control, std::string path, bool replaces, std::optional<Code> type) {
  const int mode = typeOfFile(path, type) == RTC_TYPE_RTF ? RTC_FILE_RTF : RTC_FILE_TEXT;
  return replaces ? openFile(control, path, mode) : insertFile(control, path, mode);
}, restricted)

RTC_FUNCTION(rtcSaveDocument, integerResult, [](Control& control, std::string path, std::optional<Code> type) {
  return saveFile(control, path, typeOfFile(path, type) == RTC_TYPE_TEXT ? RTC_FILE_TEXT : RTC_FILE_RTF);
}, restricted)

RTC_FUNCTION(rtcInsertPicture, integerResult, [](Control& control, std::string path) { return insertPicture(control, path); }, restricted)

// ---- The view, pages and rows

RTC_FUNCTION(rtcScrollNextPage, longResult, [](Control& control) { return rowOrOne(scrollNextPage(control)); })
RTC_FUNCTION(rtcScrollPriorPage, longResult, [](Control& control) { return rowOrOne(scrollPriorPage(control)); })
RTC_FUNCTION(rtcScrollNextRow, longResult, [](Control& control) { return rowOrFailed(scrollNextRow(control)); })
RTC_FUNCTION(rtcScrollPriorRow, longResult, [](Control& control) { return rowOrFailed(scrollPriorRow(control)); })
RTC_FUNCTION(rtcScrollToRow, integerResult, [](Control& control, int row) { return scrollToRow(control, row); })
RTC_FUNCTION(rtcIsPreview, booleanResult, [](Control& control) { return send(control.engine, msg::isPreviewing); })
RTC_FUNCTION(rtcPageCount, integerResult, [](Control& control) { return pageCount(control); })

RTC_FUNCTION(rtcScroll, integerResult, [](Control& control, int lines) {
  scrollLines(control, lines);
  return succeeded;
})

RTC_FUNCTION(rtcShowHeadFoot, integerResult, [](Control& control, bool shows) {
  showHeaderAndFooter(control, shows);
  return succeeded;
})

RTC_FUNCTION(rtcPreview, integerResult, [](Control& control, bool shows) {
  showPreview(control, shows);
  return succeeded;
})

RTC_FUNCTION(rtcvnShareData, integerResult, [](Control& control, vm::WindowHandle vantile) { return bindRows(control, Window(vantile.id)); })

RTC_FUNCTION(rtcPrint, integerResult,
             [](Control& control, int copies, Nullable<std::string> range, Nullable<bool> collates, Nullable<bool> showsCancelDialog) {
  // The engine then reads the default printer anew.
  control.window.sendMessage(platform::WM_WININICHANGE, 0, platform::param("windows"));

  RtcPrintInfo info{};
  info.pageRange = range.value ? range.value->c_str() : nullptr;
  info.copies = copies;
  info.collate = collates.value.value_or(true);
  info.quiet = !showsCancelDialog.value.value_or(true);
  return int(control.window.sendMessage(RTCM_PRINT, 0, platform::param(&info)));
})

// clang-format on

// ---- Attributes

#define RTC_DEFINE_ACCESSORS(name)                                               \
  int rtc_attr##name##Get(VmCall* call, int) { return callGetter(#name, call); } \
  int rtc_attr##name##Set(VmCall* call, int count) { return callSetter(#name, call, count); }
RTC_ATTRIBUTES(RTC_DEFINE_ACCESSORS)
