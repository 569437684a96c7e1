#pragma once
// The protocol of the text engine's window: the messages that it understands, the notifications that it sends to its parent, and the
// records that travel with them. A message is a typed constant, so `send(window, msg::goTo, column, line)` packs the parameters and unpacks
// the result.
//
// Lines, columns and pages count from 0, and lengths are in document units, unless a comment says otherwise. A block of bytes travels as
// the address of a std::string. A returned address is valid until the next message of the same kind to that window, and is never freed by
// the caller. A refused message returns 0, and so does a destroyed window; test a pointer before using it.

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/font.h"
#include "platform/draw/lengthunits.h"
#include "platform/print/printer.h"
#include "platform/window/cursor.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace richtext {

using platform::Color;
using platform::Dc;
using platform::Param;
using platform::Point;
using platform::Rect;
using platform::Size;
using platform::Window;

// The window class, which is registered when the library is loaded.
inline constexpr const char* engineClass = "KQ80RichTextEdit";

// The class of the window in which the user edits an input field. The engine creates that window itself.
inline constexpr const char* overlayClass = "KQ80ProtectEdit";

inline constexpr std::uint32_t engineVersion = 0x000400DF;

// Flags in the low word of the window style.
enum EngineStyle : unsigned {
  // The window is the editor that lies over an input field.
  overlayEditor = 0x10,

  // These two are accepted and make no difference: every document owns its memory, and every new one starts in black.
  sharesStore = 0x20,
  startsBlack = 0x80,

  // An overlay editor adapts its width to its text, and its height to its lines.
  widensToText = 0x40,
  growsToLines = 0x400,

  // The parent is notified of keys, mouse events and the first change.
  notifiesInput = 0x100,
  keepsUndo = 0x200,

  // The window has a header pane and a footer pane.
  hasPanes = 0x800,
};

// The control ids of the engine's child windows.
enum ChildId { headerPaneId = 3241, footerPaneId, splitterId, overlayId, converterId, clipboardViewId };

// ---- Values that fit into one message parameter

// Stands for a parameter that the message does not use.
struct None {};

// Two values from 0 to 65535; x is the low word.
struct Pair {
  int x = 0;
  int y = 0;
  bool operator==(const Pair&) const = default;
};

// Two values from -32768 to 32767; x is the low word.
struct SignedPair {
  int x = 0;
  int y = 0;
  bool operator==(const SignedPair&) const = default;
};

enum class Alignment { left, right, centered, justified };
enum class Spacing { single, oneAndAHalf, twice };
enum class Pane { body, header, footer };

// How a picture fills its frame.
enum class Scaling { natural, stretched, fitted, noPicture = 0xFFFF };

enum class SearchResult { notFound, found, badPattern };

// The flags of a character style.
enum Style { bold = 1, underline = 2, italic = 4, strikeOut = 8, subscript = 16, superscript = 32, sameStyle = 0xFF };

// What a run of characters holds. The run type of an input field is the field's id.
enum RunType { textRun, tabRun, fillInRun, drawingRun = 5, pictureRun, embeddedRun, firstFieldId = 10 };

// The mode of msg::setFont: one of the three units of the size, and flags for what is to change.
enum FontChange { screenPixels, printerPixels, quarterPoints, changeStyle = 16, changeColor = 32, changeFace = 64, changeSize = 128 };

enum SearchOption { ignoreCase = 2, wholeWord = 4, fromCaret = 8, backward = 16, newSearch = 32 };
enum LocateOption { forward = 0x100, editableOnly = 0x200, visibleOnly = 0x1000, noWrap = 0x2000 };
enum FieldFlag { alignsRight = 1, editable = 4, showsValue = 8, visible = 0x20, hidesLine = 0x40, fixedWidth = 0x80, multiLine = 0x100 };

// What msg::print does.
enum PrintStep : int {
  // These bracket a loop of msg::nextPrintItem and msg::renderPrintItem. printBegin fills in the request's `body` if that is empty.
  printEnd,
  printBegin,

  // These two succeed and have nothing to do.
  printPrepare,
  printPrepareAgain,

  printJob,

  // Draws the pages within a job that the caller starts and ends. The caller also ejects the last page.
  printIntoDc,

  printJobWithDialog = 7,
};

// As the index of a font or color, this stands for the one at the caret.
inline constexpr int indexAtCaret = 0xFFFF;

// The modes of the save messages. The second adds to an existing text file or native document; any other mode counts as the first.
inline constexpr int createFile = 0x1042;
inline constexpr int appendToFile = 4;

// The options for reading a native document. With the second, the text is not read; with the third, names and values are not.
enum ReadOption { readsOnlyFields = 0x20, skipsFields = 0x40 };

// The options of msg::saveNativeWithOptions.
enum WriteOption {
  // The lines before the first heading of level 0 are left out.
  fromFirstHeading = 0x02,

  // Only the selected lines are written, whole. The line in which the selection ends is left out, unless it is the only one.
  selectedLinesOnly = 0x10,

  // The file begins with the second of the two tags that a header can have. Readers treat both alike.
  alternateHeader = 0x80,
};

// ---- Records that travel by address

struct LinePosition {
  int column = 0;
  int line = 0;
  bool operator==(const LinePosition&) const = default;
};

inline constexpr int quartersPerPoint = 4;
inline constexpr int quarterPointsPerInch = quartersPerPoint * platform::pointsPerInch;

struct FontDescription {
  // In quarter points. With 0, the size follows from the height of `font`.
  int size = 0;
  platform::LogFont font{};
  Color color = 0;
};

// A tab stop or an indent of a paragraph.
struct TabStop {
  enum Kind : std::uint8_t { left, right, decimal, centered, areaStart, areaEnd, leftIndent, rightIndent, ordinal, firstIndent };

  // The position in printer pixels. The engine fills it in, and it identifies the stop that is to be moved or removed.
  int device = 0;

  // The distance from the left edge of the text area, for the right and first-line indents too.
  int position = 0;

  Kind kind = left;

  bool operator==(const TabStop&) const = default;
};

// The largest position of a stop, and a value that is no position; see msg::addTab.
inline constexpr int maxTabPosition = 0xFFFF;
inline constexpr int noTabPosition = 0x8000000;

// At most 255 stops, in ascending order.
using TabList = std::vector<TabStop>;

// Moves the stop at `device` to `position`. On return the two hold its new `device`, and that of a first-line indent that moved with it.
struct MarkerMove {
  int position = 0;
  int device = 0;

  // Says which indent is meant; tab stops do not need it.
  TabStop::Kind kind = TabStop::left;

  bool operator==(const MarkerMove&) const = default;
};

struct NewField {
  int id = 0;
  int flags = 0;
  const char* name = nullptr;
};

// The value that a field shows of a row.
struct RowValue {
  const char* text = nullptr;

  // Unless this is 0, the text is drawn in this color instead of the field's own.
  Color color = 0;

  // A part of a number or a date would read as another one, so "#" fills a field that is too narrow for it.
  bool isNumberOrDate = false;
};

using FieldIds = std::vector<int>;
using FieldNames = std::vector<std::string>;

struct DocumentInfo {
  enum Item { title, subject, operatorName, author, keywords, comment, created, saved, printed };

  // Only the first six items can be set.
  std::array<std::optional<std::string>, 9> items{};
  std::uint32_t revision = 0;
  std::uint32_t version = 0;
};

// A part of a document in the two forms in which the clipboard holds it.
struct Blocks {
  std::string text{};
  std::string native{};
};

struct Panes {
  Window header{};
  Window footer{};
};

struct PrintRequest {
  // Null stands for the window's printer.
  Dc* dc = nullptr;

  // In printer pixels. A rectangle of zeros stands for the text area of the page.
  Rect body{};

  // Without windows here, the engine prints its own panes.
  Panes panes{};

  // These count from 1. A `lastPage` of 0 prints to the end.
  int firstPage = 0;
  int lastPage = 0;

  // The number that the progress dialog shows for the first page.
  int shownFirstPage = 0;

  const char* name = nullptr;

  // The engine sets this if something lies beyond what the printer can reach, such as a picture that is wider than the sheet.
  bool isIncomplete = false;
};

// How a print job shows its progress. The engine supplies whatever is left empty.
struct PrintProgress {
  platform::PrinterDc* dc = nullptr;
  Window dialog{};
  Window disabled{};
  Window status{};
  int page = 0;
  const char* pageFormat = nullptr;
  const char* name = nullptr;
  std::function<bool()> shouldContinue{};
};

// One run, line end or page end on paper.
struct PrintItem {
  enum Kind {
    characters,
    pageEnd,
    lineEnd,

    // A tab, or a field that is not visible.
    gap,

    bitmap,
    drawing,
    stretchedBitmap = 8,
    metafile,
    fittedBitmap,
    stretchedMetafile,
    fittedMetafile,
    embedded = 14,

    // Only the notification printLine uses these two.
    otherObject = 6,
    heading = 13,
  };

  Kind kind = characters;
  int color = 0;
  int runType = 0;

  // The position is relative to the corner of `body`, and `offset` is the distance below the top of the line.
  int x = 0;
  int y = 0;
  int offset = 0;
  int width = 0;
  int height = 0;

  Rect body{};
  std::string text{};
};

// The margins of the sheet, in document units. Where there is none, the document's own counts.
struct PaperMargins {
  std::optional<int> left{};
  std::optional<int> right{};
  std::optional<int> top{};
  std::optional<int> bottom{};

  bool operator==(const PaperMargins&) const = default;
};

struct PreviewRequest {
  Panes panes{};

  // If this is set, it draws the page instead of the engine.
  std::function<void(Window engine, const PrintRequest&)> render{};
};

struct PrinterChoice {
  platform::Printer printer{};
  std::optional<platform::DevMode> mode{};
  bool isDefault = false;
};

struct PageArea {
  platform::PrinterDc* dc = nullptr;
  Rect rect{};
};

// Where the engine draws its progress and the caret's position in a status window.
struct StatusLayout {
  struct Field {
    Rect rect{};
    bool hidden = false;
    platform::Font font{};
  };

  Field progress{};
  Field column{};
  Field line{};
  Field page{};
};

// Where an RTF converter window (window/files/converter.h) writes to.
enum RtfSink { memorySink = 100, fileSink };

struct RtfParagraphs {
  Window converter{};

  // The number in the RTF font table for each font of the document.
  std::vector<int> fontNumbers{};

  int sink = fileSink;
};

// ---- Sending

// A message, with the types of its result, its wParam and its lParam.
template <class Result = void, class W = None, class L = None>
struct Request {
  unsigned number;
};

// The two messages that set and query an option.
struct Switch {
  Request<void, bool> set;
  Request<bool> isOn;
};

// Converts a value into a message parameter or result.
template <class T>
Param pack(T value) {
  if constexpr (std::is_same_v<T, None>) {
    return 0;
  } else if constexpr (std::is_same_v<T, Pair> || std::is_same_v<T, SignedPair>) {
    return platform::makeParam(value.x, value.y);
  } else if constexpr (std::is_same_v<T, Window>) {
    return value.id();
  } else if constexpr (std::is_same_v<T, platform::Font>) {
    return value.handle();
  } else if constexpr (std::is_pointer_v<T>) {
    return platform::param(value);
  } else {
    return static_cast<Param>(value);
  }
}

// Converts a message parameter or result back into a value.
template <class T>
T unpack([[maybe_unused]] Param value) {
  if constexpr (std::is_void_v<T> || std::is_same_v<T, None>) {
    return T();
  } else if constexpr (std::is_same_v<T, Pair>) {
    return {platform::loWord(value), platform::hiWord(value)};
  } else if constexpr (std::is_same_v<T, SignedPair>) {
    return {platform::pointOf(value).x, platform::pointOf(value).y};
  } else if constexpr (std::is_same_v<T, Window>) {
    return Window(value);
  } else if constexpr (std::is_same_v<T, platform::Font>) {
    return platform::Font::fromHandle(value);
  } else if constexpr (std::is_pointer_v<T>) {
    return reinterpret_cast<T>(value);
  } else {
    return static_cast<T>(value);
  }
}

// Sends a message to an engine window and returns its result.
template <class Result, class W, class L>
Result send(Window engine, Request<Result, W, L> request, std::type_identity_t<W> wParam = {}, std::type_identity_t<L> lParam = {}) {
  return unpack<Result>(engine.sendMessage(request.number, pack(wParam), pack(lParam)));
}

// Sends a message that uses only lParam.
template <class Result, class L>
Result send(Window engine, Request<Result, None, L> request, std::type_identity_t<L> lParam) {
  return unpack<Result>(engine.sendMessage(request.number, 0, pack(lParam)));
}

namespace msg {

// A zero-terminated text.
using Name = const char*;

// Bytes of any value.
using Block = const std::string*;

// ---- Files and blocks
//
// A failure is reported by a notification too. The messages for OEM text read and write the same bytes as those for other text.

// These replace the document with a file or a block, and then send documentLoaded. After a failure the document is empty. openNative takes
// ReadOption flags, and the block holds a native document.
inline constexpr Request<bool, None, Name> openText{1155};
inline constexpr Request<bool, None, Name> openOemText{1157};
inline constexpr Request<bool, None, Name> openRtf{1287};
inline constexpr Request<bool, int, Name> openNative{1156};
inline constexpr Request<bool, None, Block> openBlock{1602};

// These insert a file or a block at the caret, drop the undo steps, and move the caret to the start. After a failure nothing has changed.
// insertNativeFile takes ReadOption flags, and the block holds a native document.
inline constexpr Request<bool, None, Name> insertTextFile{1044};
inline constexpr Request<bool, None, Name> insertOemTextFile{1046};
inline constexpr Request<bool, None, Name> insertRtfFile{1288};
inline constexpr Request<bool, int, Name> insertNativeFile{1045};
inline constexpr Request<bool, None, Block> insertNativeBlock{1611};

// Takes ReadOption flags, and reads only the names and values of fields from a native document. A value other than "??" stays.
inline constexpr Request<bool, int, Name> loadFieldValues{1612};

// These take createFile or appendToFile, and send the notification overwrite if the file exists. After a failure that file is unchanged. A
// native document with fields cannot be appended.
inline constexpr Request<bool, int, Name> saveText{1214};
inline constexpr Request<bool, int, Name> saveOemText{1216};
inline constexpr Request<bool, int, Name> saveRtf{1289};
inline constexpr Request<bool, int, Name> saveNative{1215};

// Takes WriteOption flags, and otherwise acts like saveNative with createFile.
inline constexpr Request<bool, int, Name> saveNativeWithOptions{1266};

// Saves a native document into a string.
inline constexpr Request<bool, None, std::string*> saveBlock{1601};

// Returns the size of the native document that was saved last, or 0 if that went to a file.
inline constexpr Request<int> savedSize{1406};

// Copies the plain text of the selection. Returns false if nothing is selected.
inline constexpr Request<bool, None, std::string*> selectedText{1131};

// These copy the selection or the picture that the caret holds, and what the clipboard holds, and return their argument. The first returns
// null if there is nothing to copy.
inline constexpr Request<Blocks*, None, Blocks*> selectedBlocks{1277};
inline constexpr Request<Blocks*, None, Blocks*> clipboardBlocks{1610};

// Replaces the selection as pasting does, and with true records that for undo. Returns false, and changes nothing, if the native block is
// damaged. If that block is empty, the text alone is inserted.
inline constexpr Request<bool, bool, const Blocks*> insertBlocks{1278};

// ---- RTF in memory and through a converter

// Inserts RTF at the caret, which ends up behind it; a selection is dropped, not replaced, and so are the undo steps. The default tab
// distance becomes that of the RTF, and in an empty document the margins and the text area too. The header and the footer of the RTF are
// passed over. Text that does not begin with "{\rtf" inserts nothing and returns true. After a failure nothing has changed.
inline constexpr Request<bool, None, Block> insertRtf{1454};

// Returns the selection as a complete RTF text, without header and footer. If nothing is selected, it sends nothingSelected and returns
// null.
inline constexpr Request<Block> selectedRtf{1453};

// Returns all text in the same way, whatever is selected, or null if there is none. With `true`, each field that shows a row has "??" in
// the place of its value.
inline constexpr Request<Block, bool> wholeRtf{1632};

// Sends all paragraphs to a converter as writer requests, and returns false as soon as one fails.
inline constexpr Request<bool, None, const RtfParagraphs*> exportParagraphs{1615};

// Begins to collect the reports of a converter, and switches redrawing and wrapping off. A converter that is a child of the window with the
// id converterId reports by itself; the parent of any other one passes each report on with importReport, which returns the reply.
inline constexpr Request<void, Window> beginImport{1616};
inline constexpr Request<int, int> importReport{1618};

// Inserts what was reported at the caret, or sends readError if the document has changed since beginImport. `x` says whether the window is
// redrawn from now on, and `y` whether it wraps its lines.
inline constexpr Request<void, None, Pair> endImport{1617};

// ---- The document

// Replaces the document with an empty one, and empties the header and the footer.
inline constexpr Request<> newDocument{1174};

// Breaks all lines anew, even while wrapping is off, and moves the caret to the start.
inline constexpr Request<> reformat{1085};

inline constexpr Request<bool, None, DocumentInfo*> info{1318};
inline constexpr Request<bool, None, const DocumentInfo*> setInfo{1319};
inline constexpr Request<int> lineCount{1102};
inline constexpr Request<int> units{1327};
inline constexpr Request<int> defaultTab{1270};
inline constexpr Request<int> markCharacter{1359};

// Sets the document unit as a number of units per inch: 2540, which is the default, or 1000.
inline constexpr Request<void, int> setUnits{1326};

// Sets the distance between the default tab stops; 0 stands for 1500.
inline constexpr Request<void, int> setDefaultTab{1247};

// Sets the character that is shown at the end of the document. Control characters are ignored.
inline constexpr Request<void, int> setMarkCharacter{1360};

// Makes the end of every line a paragraph end (true) or a wrap (false).
inline constexpr Request<void, bool> hardenLineEnds{1084};

// The query includes the header and the footer, and clearing the flag clears theirs too.
inline constexpr Switch modified{{1294}, {1164}};

inline constexpr Switch wraps{{1233}, {1304}};

// In a read-only document the user can neither edit nor select. Most messages still change the text.
inline constexpr Switch readOnly{{1329}, {1330}};

// Gives a read-only document a caret and lets the user select.
inline constexpr Switch caretWhileReadOnly{{1376}, {1377}};

inline constexpr Switch editsLockedLines{{1386}, {1387}};
inline constexpr Switch printsAllLines{{1401}, {1402}};

// Delete and Backspace put a selection on the clipboard unless Shift is down. This switch reverses the meaning of Shift.
inline constexpr Switch deleteKeepsClipboard{{1407}, {1408}};

// A typed character replaces the selection.
inline constexpr Switch typingReplaces{{1462}, {1463}};

// ---- Caret and selection

inline constexpr Request<> goToEnd{1069};
inline constexpr Request<> goToStart{1070};

// These save the caret, the selection, the scroll position and the modified flag on a stack, and put back what was saved last. Lines that
// have become as wide as the window meanwhile are shown from its left edge.
inline constexpr Request<> pushView{1383};
inline constexpr Request<> popView{1384};

// Takes a column and a line. The column may lie beyond the end of any line but the last.
inline constexpr Request<bool, int, int> goTo{1225};

// Moves the caret by a number of columns and lines.
inline constexpr Request<void, int, int> goBy{2021};

// Selects from the caret, which stays. If the number of lines (lParam) is 0, wParam is a number of columns; otherwise it is a column in
// the line that many lines further. Returns false if that place does not exist.
inline constexpr Request<bool, int, int> select{1242};

inline constexpr Request<bool> selectAll{1219};

// Selects the word at the caret, and returns false if there is none. The engine does not do this by itself at a double click.
inline constexpr Request<bool> selectWord{1221};

// Returns whether the selection can be deleted. It cannot if it has text of a line that is not editable or of a heading.
inline constexpr Request<bool> canDelete{2024};

inline constexpr Request<bool> canCopy{1280};
inline constexpr Request<bool> canPaste{1281};

// Returns true between the notifications mayDeleteRange and rangeDeleted.
inline constexpr Request<bool> asksBeforeDeleting{1409};

inline constexpr Request<const LinePosition*> caret{1097};

// Returns the fixed end of the selection, or null without a selection.
inline constexpr Request<const LinePosition*> anchor{1362};

// Returns the number of lines between the two ends and the column of the later one, or within one line the number of columns. It is null
// without a selection.
inline constexpr Request<const LinePosition*> selectionExtent{1126};

// Searches for a pattern (see edit/search.h) with SearchOption flags. The caret goes to the start of the match, and the anchor to its end.
// Without newSearch, the search goes on from the caret and passes over a match that begins there.
inline constexpr Request<SearchResult, int, Name> find{1218};

// Returns the byte before the caret, CR or LF one column beyond a paragraph end or line break, and otherwise 0.
inline constexpr Request<int> characterBefore{1095};

// Returns the RunType of the object that the caret holds, or fillInRun or textRun.
inline constexpr Request<int> runType{1106};

inline constexpr Request<int> caretX{1339};
inline constexpr Request<int> isInsertMode{1099};

// ---- Text, lines and undo

// Takes a length, which may be 0 for a zero-terminated text, and replaces the selection with the text. CR, LF or CR LF ends a paragraph.
inline constexpr Request<bool, int, Name> insertText{1208};

// Does the same with a text that the user has typed into a dialog. It gets a font that shows the active code page.
inline constexpr Request<bool, None, Name> insertTypedText{1629};

// Takes a length, and replaces that many bytes behind the caret. Returns false if the line has fewer.
inline constexpr Request<bool, int, Name> overwriteText{1194};

// These take the size of a buffer, and copy the caret's line, or its part behind the caret. They return the length plus 1, or 0 if there is
// nothing to copy.
inline constexpr Request<int, int, char*> lineText{1101};
inline constexpr Request<int, int, char*> restOfLine{1128};

inline constexpr Request<int, None, int> lineLength{1154};
inline constexpr Request<bool> insertTab{1335};
inline constexpr Request<bool> breakAtLineEnd{1333};

// Sets or removes the page break after the caret's line, moves to the next line, and returns whether there is a break now.
inline constexpr Request<bool> togglePageBreak{1086};

inline constexpr Request<bool> hasPageBreak{1334};

// A paragraph end gives true for the first, a wrap after a word gives true for the second, and a line break for both.
inline constexpr Request<bool> endsWithBreak{1442};
inline constexpr Request<bool> endsWithWrap{1443};

// These two concern the caret's line. The user cannot change a line that is not editable.
inline constexpr Switch lineEditable{{1337}, {1338}};
inline constexpr Switch lineUnprinted{{1399}, {1400}};

// These do the same for the selected lines. They return false without a selection.
inline constexpr Request<bool, bool> selectedLinesEditable{1388};
inline constexpr Request<bool, bool> selectedLinesUnprinted{1403};

// Undoes the newest step and as many more as wParam says. Text that has replaced a selection makes two steps, which are always undone
// together. It stops at an edit of a line that was locked afterwards, and returns false if nothing was undone. The header and the footer
// have steps of their own.
inline constexpr Request<bool, int> undo{1352};

// With true, all further edits become one step, until the same message with false.
inline constexpr Request<void, bool> editsAsOneStep{1625};

inline constexpr Request<bool> canUndo{1353};

// Returns the UndoKind (edit/undo.h) of a step, counting from 0 for the newest, or -1 if there is none.
inline constexpr Request<int, int> undoKind{1354};

inline constexpr Request<int> undoDepth{1448};
inline constexpr Request<void, int> setUndoDepth{1449};
inline constexpr Request<> clearUndo{1450};

// These act like WM_CHAR, WM_KEYDOWN, WM_SYSCHAR, WM_SYSKEYDOWN and WM_SYSKEYUP, but the key is not offered to the parent first. The first
// returns 1 if the character was ignored.
inline constexpr Request<int, int, Param> character{1605};
inline constexpr Request<int, int, Param> keyDown{1606};
inline constexpr Request<int, int, Param> sysCharacter{1607};
inline constexpr Request<int, int, Param> sysKeyDown{1608};
inline constexpr Request<int, int, Param> sysKeyUp{1609};

// ---- Formats, of the selection or else at the caret

inline constexpr Request<int> style{1105};
inline constexpr Request<int> colorIndex{1096};
inline constexpr Request<int> fontIndex{1321};
inline constexpr Request<Param, int> color{1323};

// Takes Style flags or sameStyle, and a color or -1. A color that the document's table lacks becomes black.
inline constexpr Request<bool, int, Param> setStyleAndColor{1244};

// Takes the Style flags to change, and a style with their new values. Each character keeps its other flags.
inline constexpr Request<bool, int, int> changeStyleFlags{1637};

inline constexpr Request<bool, int, FontDescription*> printerFont{1320};
inline constexpr Request<bool, int, FontDescription*> screenFont{1430};

// Takes FontChange flags, which say what is taken from the description.
inline constexpr Request<bool, int, const FontDescription*> setFont{1322};

// Replaces the default font. `y` is screenPixels or printerPixels, the unit of the font's height; `x` is ignored.
inline constexpr Request<void, platform::Font, Pair> setDefaultFont{1363};

inline constexpr Request<platform::Font, int, bool> fontHandle{1098};
inline constexpr Request<bool, int> fontIsAsDescribed{1429};
inline constexpr Request<Alignment> alignment{1094};
inline constexpr Request<void, Alignment> setAlignment{1222};
inline constexpr Request<Spacing> spacing{1127};
inline constexpr Request<void, Spacing> setSpacing{1234};

// Copies the stops of the caret's paragraph, which always include the three indents.
inline constexpr Request<bool, None, TabList*> tabs{1391};

// Replaces the stops of the selected paragraphs. Only `position` and `kind` need to be set.
inline constexpr Request<int, None, const TabList*> setTabs{1245};

// Adds a stop at a position, or at the caret for noTabPosition. Returns its `device`, or noTabPosition if it was refused.
inline constexpr Request<int, TabStop::Kind, int> addTab{1141};

// Removes the stop that has this `device`.
inline constexpr Request<int, None, int> removeTab{1075};

inline constexpr Request<int, None, MarkerMove*> moveTab{1165};
inline constexpr Request<int, None, MarkerMove*> moveIndent{1166};

// Has the notification tabsChanged sent.
inline constexpr Request<> notifyTabs{1619};

// ---- Input fields
//
// "At the caret" means the field that follows the caret or, at the end of a line, precedes it. The small forms are for ids up to 255.

// These insert a field with an id of at least firstFieldId, and put the caret behind it. The second takes the id in the low byte and the
// flags in the high byte.
inline constexpr Request<bool, None, const NewField*> insertField{1347};
inline constexpr Request<bool, int, Name> insertSmallField{1138};

// Removes the field that the caret holds; its entry stays in the table. The window is repainted whatever wParam says.
inline constexpr Request<bool, int> deleteField{1074};

// These take an id. The first adds an entry with the value "??" if the id is new; the second returns false in that case.
inline constexpr Request<bool, int, Name> nameField{1324};
inline constexpr Request<bool, int, Name> setFieldValue{1065};

// The same for the value of a row that the parent shows. This is no change of the document, and neither is what the user then types there.
// Only the text is saved.
inline constexpr Request<bool, int, const RowValue*> showRowValue{1630};

// Names the fields that the parent fills from rows, in place of those that were named before. A text that is opened, pasted or inserted
// does not bring values for these.
inline constexpr Request<void, None, const FieldNames*> setRowFields{1628};

// Returns the value of an id, or with true its name, or null. Unless it is null, the document refuses edits until unlockFieldText.
inline constexpr Request<Name, int, bool> lockFieldText{1159};
inline constexpr Request<> unlockFieldText{1264};

// The entries of the table count from 1. The id beyond them is 0.
inline constexpr Request<int> fieldCount{1413};
inline constexpr Request<int, int> fieldIdAt{1412};

// These return the length of the text of the field at the caret, or -1. The second copies it; a value gets a terminator, which is counted.
inline constexpr Request<int> fieldTextLength{1125};
inline constexpr Request<int, None, char*> fieldText{1103};

// Replaces the text of the field at the caret with as many copies of a character as fit into its width.
inline constexpr Request<bool, int> fillField{1331};

// Only a field that shows its own text can be given a number, from 0 to 255. Without a field at the caret the query returns 255.
inline constexpr Request<int> fieldNumber{1371};
inline constexpr Request<bool, int> setFieldNumber{1372};

// These take LocateOption flags and a list of ids, or null for any id. They move the caret to the next such field and return its id, or 0.
inline constexpr Request<int, int, const FieldIds*> locateField{1348};
inline constexpr Request<int, int, const FieldIds*> locateSmallField{1175};

// These concern the FieldFlag values of the field at the caret. On text the query returns 0xFFFF.
inline constexpr Request<int> fieldFlags{1104};
inline constexpr Request<bool, int> assignFieldFlags{1240};
inline constexpr Request<bool, int> setFieldFlags{1296};
inline constexpr Request<bool, int> clearFieldFlags{1297};

// These change the flags of all fields with the listed ids. The first two take the flags as they are, and the others in the high byte.
inline constexpr Request<bool, int, const FieldIds*> assignFlagsOf{1349};
inline constexpr Request<bool, int, const FieldIds*> clearSmallFlagsOf{1299};
inline constexpr Request<bool, int, const FieldIds*> setFlagsOf{1350};
inline constexpr Request<bool, int, const FieldIds*> clearFlagsOf{1351};
inline constexpr Request<bool, int, const FieldIds*> assignSmallFlagsOf{1223};
inline constexpr Request<bool, int, const FieldIds*> setSmallFlagsOf{1298};

// These concern only fields of fixed width: the one at the caret, or all with the listed ids. For any other the query returns -1.
inline constexpr Request<int> fieldWidth{1366};
inline constexpr Request<bool, int> setFieldWidth{1367};
inline constexpr Request<void, int, const FieldIds*> setWidthOf{1369};
inline constexpr Request<void, int, const FieldIds*> setSmallWidthOf{1368};

inline constexpr Request<bool> isEditingField{1291};

// Stores the text of an open edit and closes it. Returns false if the parent refuses the text. The window is repainted whatever wParam
// says.
inline constexpr Request<bool, bool> endFieldEdit{1292};

// Lets all messages work on the document although an edit is open, until resumeFieldEdit. The text is stored before if wParam is true;
// otherwise it stays with the edit, and a message for which an edit has to end stores it. Returns false if no edit is open, or if the
// parent refuses the text.
inline constexpr Request<bool, bool> suspendFieldEdit{1626};

// The user goes on typing, unless a message has moved the caret or changed the field. The edit is closed then.
inline constexpr Request<> resumeFieldEdit{1627};

// These override the styles widensToText and growsToLines of an overlay.
inline constexpr Request<void, bool> overlayWidens{1224};
inline constexpr Request<void, bool> overlayGrows{1361};

// Scrolls so that the caret's line moves down by a number of pixels, or up, but not above the top of the view.
inline constexpr Request<void, int> moveCaretLine{1621};

// Makes the window use the field table of another one; wParam is ignored. The second message has no effect.
inline constexpr Request<void, int, Window> shareFields{2022};
inline constexpr Request<void, int> fieldTableGrew{2023};

// ---- Pictures

inline constexpr Request<bool, const platform::Bitmap*> insertBitmap{1134};
inline constexpr Request<bool, Scaling, Name> insertBitmapFile{1392};
inline constexpr Request<bool, Scaling> setScaling{1397};
inline constexpr Request<Scaling> scaling{1398};
inline constexpr Request<bool, None, Pair> setPictureSize{1423};
inline constexpr Request<bool, None, SignedPair> setPictureOffset{1424};
inline constexpr Request<Pair> pictureSize{1425};
inline constexpr Request<SignedPair> pictureOffset{1426};

// ---- Page and printer

inline constexpr Request<Pair> leftTopMargins{1272};
inline constexpr Request<Pair> rightBottomMargins{1365};
inline constexpr Request<Pair> textArea{1275};
inline constexpr Request<Pair> paperSize{1273};
inline constexpr Request<Pair> printOffset{1282};
inline constexpr Request<Pair> printableSize{1283};

// Returns the caret's page and the number of pages, as of the last pagination.
inline constexpr Request<Pair> pageAndCount{1124};

inline constexpr Request<void, None, Pair> setLeftTopMargins{1271};
inline constexpr Request<void, None, Pair> setRightBottomMargins{1364};
inline constexpr Request<void, None, Pair> setPaneHeights{1603};
inline constexpr Request<void, None, SignedPair> setTextArea{1274};
inline constexpr Request<void, int> setLeftMargin{1231};
inline constexpr Request<void, int> setTopMargin{1250};
inline constexpr Request<void, int> setTextHeight{1248};

// With a width of 0 the lines are as wide as the view; the text area of the document, which files and paper have, stays as it is. While
// wrapping is on, the lines are broken anew and the caret goes to the start.
inline constexpr Request<void, int> setTextWidth{1249};

inline constexpr Request<void, int> setTextWidthInPixels{1604};

// Paginates if necessary, and moves the caret to a page, counted from 1, or to the last page.
inline constexpr Request<void, int> goToPage{1379};

// Sets the page number that the progress dialog shows.
inline constexpr Request<void, int> showPrintedPage{1390};

inline constexpr Request<int> textWidth{1132};
inline constexpr Request<int> printedHeight{1130};
inline constexpr Request<int> printedLineHeight{1357};
inline constexpr Request<int> printedLineWidth{1451};
inline constexpr Request<int> printedCaretY{1358};

// Finds all page ends, leaving room for the given header and footer, or with null for the window's own.
inline constexpr Request<void, None, const Panes*> paginate{1303};

// Lays the document out as it is printed, whatever the width of the window, and with null as before. The preview and the jobs of the engine
// do so themselves; send it around several messages that belong together, or to print with other margins than those of the document.
inline constexpr Request<void, None, const PaperMargins*> layOutForPaper{1623};

// Paginates the document as it is printed with these margins, or with null with its own. Returns the caret's page and the number of pages.
inline constexpr Request<Pair, None, const PaperMargins*> pagesOnPaper{1624};

// Finds one more page end and posts itself again. It stops when other input is waiting, until it is sent anew.
inline constexpr Request<> continuePagination{1600};

// Adapts the page, the fonts and the lines to the printer. The engine sends it to all windows that share a printer when that changes.
inline constexpr Request<> applyPrinter{1432};

// Sends the notification printLine for the line that is being printed.
inline constexpr Request<> describePrintLine{1599};

// Chooses the printer of all windows with the same instance handle; null stands for the default printer. It fails for an unknown name.
inline constexpr Request<bool, None, const PrinterChoice*> choosePrinter{1431};
inline constexpr Request<PrinterChoice*, None, PrinterChoice*> printer{1433};

// Returns the printer's PrinterDc, or the Dc of the preview while that is painting its page. The first is valid until another printer is
// chosen, a job of the engine ends, or releasePrinterDc succeeds, which it does unless something is being printed.
inline constexpr Request<Dc*> printerDc{1123};
inline constexpr Request<const platform::Device*> printerDevice{1302};
inline constexpr Request<bool> releasePrinterDc{1452};

// Opens the preview, or closes it if it is open.
inline constexpr Request<bool> togglePreview{1184};
inline constexpr Request<bool> isPreviewing{1328};
inline constexpr Request<bool, None, const PreviewRequest*> togglePreviewWith{1336};

// Only printIntoDc needs a request. A job returns true if it was delivered to the printer and nothing is missing on paper.
inline constexpr Request<bool, PrintStep, PrintRequest*> print{1185};

// Opens the progress display, or closes it with null. After a cancellation a dialog of the caller is destroyed, and the
// window behind it enabled, only if wParam is true.
inline constexpr Request<void, bool, const PrintProgress*> setPrintProgress{1389};

// These return the next item, or null at the end, and draw it if its page is within the request's range.
inline constexpr Request<const PrintItem*> nextPrintItem{1129};
inline constexpr Request<void, None, const PrintRequest*> renderPrintItem{1186};

// Divides the request's `body` between its header, its footer and the text; headerRect and footerRect return the result.
inline constexpr Request<void, None, const PrintRequest*> layOutPage{1598};
inline constexpr Request<const LinePosition*> printPosition{1332};
inline constexpr Request<const Rect*> headerRect{1107};
inline constexpr Request<const Rect*> footerRect{1108};

// Returns the text area in printer pixels. The low byte of wParam asks for the printer's Dc too. With the high byte the rectangle is
// measured from the corner of the sheet instead of the printable area.
inline constexpr Request<void, int, PageArea*> pageArea{1597};

// ---- The view

inline constexpr Switch grayBackground{{1228}, {1305}};
inline constexpr Switch shadesFields{{1238}, {1306}};
inline constexpr Switch showsTabs{{1246}, {1307}};
inline constexpr Switch showsMarks{{1226}, {1308}};

// A blank then takes the width of its dot, which can move the ends of lines.
inline constexpr Switch showsSpaces{{1243}, {1309}};

inline constexpr Switch showsFieldNames{{1239}, {1310}};
inline constexpr Switch showsHiddenFields{{1293}, {1311}};
inline constexpr Switch showsHiddenLines{{1295}, {1312}};
inline constexpr Switch showsFieldNumbers{{1373}, {1374}};

// The scroll bars move only the view. Otherwise they move the caret, which the view follows.
inline constexpr Switch scrollsWithoutCaret{{1380}, {1381}};

// The engine only stores this option.
inline constexpr Switch spareOption{{1404}, {1405}};

inline constexpr Switch showsThumbTip{{1410}, {1411}};
inline constexpr Switch outlinesPictures{{1419}, {1420}};
inline constexpr Switch fontsAsDescribed{{1427}, {1428}};
inline constexpr Request<void, None, Color> setFieldColor{1355};
inline constexpr Request<Color> fieldColor{1356};

// Sets a picture that is drawn once at the top left corner of the document; null removes it.
inline constexpr Request<void, const platform::Bitmap*> setBackground{1375};

// Sets the pointer's shape over the text and returns the previous one. Null stands for the default, which is the arrow.
inline constexpr Request<const platform::Cursor*, const platform::Cursor*> setCursor{1236};

// Sets the point of the client area at which the text begins. The window is repainted whatever wParam says.
inline constexpr Request<void, bool, SignedPair> setOrigin{1237};

inline constexpr Request<void, None, int> setScrollX{1241};
inline constexpr Request<int> scrollX{1421};

// With true, a window without a scroll bar of its own uses that of its parent, through the notifications askScrollX, setScrollX and rangeX
// or their vertical counterparts.
inline constexpr Request<void, bool> reportsScrollX{1251};
inline constexpr Request<void, bool> reportsScrollY{1252};

// Has the position and the progress drawn into a window instead of being notified. The layout must stay valid.
inline constexpr Request<void, Window, const StatusLayout*> setStatusWindow{1253};

// With false the window is no longer updated, and shows a snapshot if `x` is set. With true it is updated again, and sends the held
// notifications if `y` is set.
inline constexpr Request<void, bool, Pair> freeze{1301};

// Shows an inverted band, whose `bottom` is its height; null removes it. Its coordinates count from the origin (see setOrigin).
inline constexpr Request<void, None, const Rect*> dragBand{1370};

// Paints a part of the view at once. Its coordinates count from the origin.
inline constexpr Request<void, None, const Rect*> paintFromTop{1595};

// Has the view drawn into this Dc instead of the window, until the message is sent with null.
inline constexpr Request<void, Dc*> drawInto{1594};

inline constexpr Request<Dc*> drawingDc{1596};

// Shows the header and the footer in place of the body, or the body again. It fails if the parent refuses the text of an open field edit.
inline constexpr Request<bool, bool> split{1415};

inline constexpr Request<bool> isSplit{1416};

// Passes most further messages on to a pane, and returns where they went before.
inline constexpr Request<Pane, Pane> routeTo{1417};

inline constexpr Request<Pane> route{1418};
inline constexpr Request<Panes*, None, Panes*> panes{1422};
inline constexpr Request<> repaintPanes{2020};
inline constexpr Request<int> alwaysZero{1071};
inline constexpr Request<> noEffect{1230};
inline constexpr Request<int> alwaysOne{1290};

// ---- Details of the notification that the parent is handling

inline constexpr Request<const TabList*> notifiedTabs{1109};
inline constexpr Request<Block> notifiedText{1112};
inline constexpr Request<Name> statusText{1121};
inline constexpr Request<int> notifiedFieldWidth{1114};
inline constexpr Request<int> notifiedShiftY{1115};
inline constexpr Request<int> notifiedShiftX{1116};
inline constexpr Request<int> notifiedRangeX{1117};
inline constexpr Request<int> notifiedRangeY{1119};
inline constexpr Request<int> statusLength{1122};
inline constexpr Request<int> notifiedItemKind{1313};
inline constexpr Request<int> notifiedLength{1314};
inline constexpr Request<int> notifiedRunType{1315};
inline constexpr Request<int> notifiedKey{1341};
inline constexpr Request<int> notifiedWord{1345};
inline constexpr Request<int> notifiedPage{1344};
inline constexpr Request<int> notifiedPaginatedPage{1385};
inline constexpr Request<Pair> notifiedBandX{1118};
inline constexpr Request<Pair> notifiedBandY{1120};
inline constexpr Request<SignedPair> notifiedPoint{1342};
inline constexpr Request<const LinePosition*> notifiedLine{1378};

}  // namespace msg

// The parent receives a notification as WM_COMMAND, with makeParam(control id, notification) in wParam and the engine window in lParam.
// The engine ignores the parent's result, except where a comment gives it a meaning.
enum class Notification {
  // Failures.
  lowMemory = 1,
  nothingSelected,
  notADocument,
  readError,
  outOfMemory,
  writeError,
  noNewDocument,
  storeNotClosed,
  storeNotMade,
  storeFull,
  badRtf,
  tooNew,
  fontTableFull,
  noPrinter,
  fileLocked,
  lowResources,

  alignmentChanged = 20,
  textDoubleClicked = 22,

  // An edit was stored or cancelled. msg::notifiedText is the name under which the field was inserted.
  fieldEditClosed = 24,

  // The result is the address of a std::string with the text to store, which may be that of msg::notifiedText. With 0 the text is refused
  // and the edit stays open.
  fieldEdited,

  // The result is the position of the parent's own scroll bar.
  askScrollX,
  askScrollY,

  scrolledX,
  insertKey,
  focusLost,

  // After a result other than 0, fieldEdited follows.
  wantsFieldText = 32,

  fieldActivated = 34,
  focusGained,
  setScrollX,
  rangeX,
  rangeY = 39,
  setScrollY,
  fieldWidthSet,
  spacingChanged,
  formatChanged,
  tabsChanged,
  scrolledY = 46,

  // With a result other than 0, the engine does not print its own header or footer.
  printingHeader,
  printingFooter,

  caretMoved,
  status,

  // The file to be saved exists already. With a result other than 0, nothing is saved.
  overwrite = 52,

  rangeDeleted,

  // A result of 1 prevents the deletion.
  mayDeleteRange = 55,

  printLine = 57,
  attachedText = 59,
  faceChanged,
  sizeChanged,
  documentSetUp,

  // With a result other than 0 the engine ignores the key, except for keyUp.
  keyDown = 64,
  keyUp,
  character,
  sysKeyDown,
  sysKeyUp,
  sysCharacter,

  headingPage,
  timer,
  leftDown,
  middleDown,
  rightDown,
  leftUp,
  middleUp,
  rightUp,
  leftDouble,
  middleDouble,
  rightDouble,
  mouseMove,
  clicked,

  // With a result other than 0, a new page begins before the heading.
  headingBreaks = 84,

  fieldInserted = 86,
  caretSettled,
  paginated,
  pictureActivated,
  documentLoaded,
  changed,
  objectResized,
  pageResets,
  atEnd,
};

// Returns the window of the pane to which msg::routeTo directs the messages for text.
inline Window routedWindow(Window engine) {
  Panes panes;
  send(engine, msg::panes, &panes);
  const Pane pane = send(engine, msg::route);
  const Window window = pane == Pane::header ? panes.header : pane == Pane::footer ? panes.footer : Window();
  return window ? window : engine;
}

}  // namespace richtext
