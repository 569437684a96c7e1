#pragma once
// RTF as a sequence of events. The reader (import/reader.h) turns text into reports, and the writer (export/writer.h) turns requests into
// text. Both use the same records, which travel by address and are valid only during the call. The converter window
// (window/files/converter.h) passes these codes and records on unchanged. Lengths are in twips, of which an inch has 1440.
//
// The folders build on each other in the order state/ (what the reader knows at a place of the text), words/ (its control words), import/
// and export/.

#include <functional>
#include <optional>
#include <string_view>

#include "richtext/model/units.h"
#include "richtext/protocol.h"

namespace richtext::rtf {

inline constexpr int halfPointsPerInch = 144;

// The size of text after \plain, in half points.
inline constexpr int plainSize = 24;

// The line spacings of one and a half lines and of two lines.
inline constexpr int oneAndAHalfLines = 360;
inline constexpr int twoLines = 480;

// Where the text comes from or goes to.
enum class Medium { file, memory };

// ---- Records

enum CharFlag { italicFlag = 1, boldFlag = 2, strikeFlag = 4, smallCapsFlag = 8, capsFlag = 16, hiddenFlag = 32, underlineFlag = 64 };

// The class of bytes that a run holds: below 128, from 128 on, or double-byte characters.
enum CharSetKind { noCharSet, lowCharSet, highCharSet, doubleByteCharSet };

// A run of text with its format. The writer leaves out a negative font, size or color.
struct CharState {
  int flags = 0;
  int font = -1;

  // In half points, like `raise` and `lower`.
  int size = 0;

  int color = 0;
  int raise = 0;
  int lower = 0;

  // A run that is only a format has a null view here. The reader gives text in the code page in which documents show its font
  // (state/fonts.h), and the instruction of a field in the active one.
  std::string_view text{};

  // The writer leaves out the words \loch, \hich and \dbch.
  bool withoutCharSets = false;

  bool doubleByte = false;
  int charSetKind = noCharSet;
};

enum Family { swissFamily = 1, modernFamily, romanFamily, scriptFamily, decorativeFamily, technicalFamily, unknownFamily };

// An entry of the font table. The reader reports the name with its closing ";", and the writer adds one. It leaves out the character set 0.
struct FontName {
  int number = 0;
  int family = 0;
  std::string_view name{};
  int charSet = 0;
};

struct ColorEntry {
  int index = 0;
  Color color = 0;
};

enum StyleAlignment { noAlignment, styleLeft, styleRight, styleCentered, styleJustified };

// An entry of the style sheet. The writer leaves out negative numbers, and the language.
struct StyleEntry {
  int number = 0;
  int language = 0;
  int flags = 0;
  int alignment = noAlignment;
  int font = 0;
  int size = 0;
  int basedOn = -1;
  int next = -1;
  int left = 0;
  int right = 0;
  std::string_view name{};
};

// The writer leaves out negative members.
struct DateTime {
  int year = 0;
  int month = 0;
  int day = 0;
  int hour = 0;
  int minute = 0;
  int second = 0;
};

// A picture is either a bitmap or the bytes of a metafile.
struct PictureData {
  const platform::Bitmap* bitmap = nullptr;
  std::string_view metafile{};

  // The header of 22 bytes that stood before a placeable metafile. It is empty for other pictures.
  std::string_view placeable{};

  // The size on the page before scaling.
  Size goal{};

  Rect crop{};

  // In pixels for a bitmap that was read, and otherwise in hundredths of a millimeter.
  Size size{};

  // The size of the bitmap, or the logical size that the metafile sets.
  Size extent{};

  // In percent; 0 stands for 100.
  Size scale{};

  // The text runs over the picture, whose corner is at this distance from that of the sheet, in twips.
  std::optional<Point> cornerBehindText{};

  // The format of the text in which the picture stands. Text that is typed next to the picture gets it.
  std::optional<CharState> format{};
};

// ---- Reading

// The versions of other programs are smaller numbers.
inline constexpr int firstEngineVersion = 1 << 16;

// What the reader has found. A report has a number as its value if its control word takes one, or the record that its comment names.
enum class Report {
  notRtf = 2,

  // The value is a FontName.
  font,

  fontTableBegin,
  fontTableEnd,
  styleSheetBegin,
  styleSheetEnd,
  infoBegin,
  infoEnd,
  pictureBegin,

  // The value is a PictureData.
  bitmap,

  // The end of a header or footer has a CharState.
  headerBegin,
  headerEnd,
  leftHeaderBegin,
  leftHeaderEnd,
  rightHeaderBegin,
  rightHeaderEnd,
  firstHeaderBegin,
  firstHeaderEnd,
  footerBegin,
  footerEnd,
  leftFooterBegin,
  leftFooterEnd,
  rightFooterBegin,
  rightFooterEnd,
  firstFooterBegin,
  firstFooterEnd,

  // From `firstEngineVersion` on, the document was written by this engine.
  programVersion,

  // The three times have a DateTime, and the six texts a std::string_view.
  title,
  created,
  saved,
  printed,
  subject,
  operatorName,
  author,
  keywords,
  comment,

  revision,
  paperWidth,
  paperHeight,
  leftMargin,
  rightMargin,
  topMargin,
  bottomMargin,
  firstPageNumber,
  landscape,
  footerDistance,
  headerDistance,
  defaultTab,
  paragraphDefaults,
  alignLeft = 52,
  alignRight,
  alignCentered,
  alignJustified,
  leftIndent,
  rightIndent,
  lineSpacing,

  // These three give the kind of the next tab stop.
  rightTab,
  centeredTab,
  decimalTab,

  tabStop,

  // The importer understands this report, but the reader does not send it.
  plainFormat,

  // The value is a CharState.
  text,

  colorTableEnd,
  colorTableBegin,

  // The value is a ColorEntry.
  color,

  tab,
  paragraphEnd,
  fieldBegin,
  fieldEnd,

  // The value is a StyleEntry.
  style = 73,

  // The value is the percentage of a file that has been read.
  progress,

  writeFailed,

  // The end of an instruction or result has a CharState.
  instructionBegin,
  instructionEnd,
  resultBegin,
  resultEnd,

  // The converter has finished writing to memory. The value is a std::string.
  output,

  defaultFont,
  lineBreak,
  pageBreak = 84,
  firstIndent,

  // The value is a PictureData.
  metafile,

  fieldDirty,
  language,
  cannotOpen,
  rowBegin,
  cellGap,
  rowLeft,
  cellEdge,
  cellEnd,
  rowEnd,
  inTable,

  // These enclose a group that is marked with \*.
  optionalBegin,
  optionalEnd,

  frameWidth,

  // The value is 0 if the field shows only the first line of its value, and otherwise 1.
  multiLineField,

  fieldWidth,
  numberTextBegin,
  numberTextEnd,
  pageBreakBefore,

  // These enclose the text of a box, which is anchored where they stand.
  frameBegin,
  frameEnd,

  // The result of the open field stays as it is.
  fieldLocked,

  // The importer stores the value of these two in the document's information. The reader does not send them.
  setVersion = 1054,
  setRevision = 1064,
};

struct Event {
  Report report;
  std::optional<Param> value{};

  // The format in force at a line break, which gives an empty line its height. A converter window does not pass it on.
  const CharState* format = nullptr;

  // A section ends, and with it a paragraph that has text. A converter window does not pass this on.
  bool endsSection = false;

  // A column of the page ends, and with it a line that has text. A converter window does not pass this on.
  bool endsColumn = false;

  // The header or footer that begins is shown on the first page of its section. A converter window does not pass this on.
  bool isOnFirstPage = false;
};

// What a listener returns. The last two are its results for cannotOpen and notRtf.
enum Reply { goOn = 0, stopReading = -1, replyReadError = 4, replyBadRtf = 11 };

using Listener = std::function<int(const Event&)>;

// ---- Writing

// What the writer is to append. The values are those of the reports with the same meaning, and the numbers are messages of the converter.
enum class Write : unsigned {
  font = 1029,
  fontTableBegin,
  fontTableEnd,
  styleSheetBegin,
  styleSheetEnd,
  infoBegin,
  infoEnd,
  bitmap,

  // The headers and footers for left, right and first pages are written whole, from one CharState.
  headerBegin = 1038,
  headerEnd,
  leftHeader,
  rightHeader = 1042,
  firstHeader = 1044,
  footerBegin = 1046,
  footerEnd,
  leftFooter,
  rightFooter = 1050,
  firstFooter = 1052,

  programVersion = 1054,
  title,
  created,
  saved,
  printed,
  subject,
  operatorName,
  author,
  keywords,
  comment,
  revision,
  paperWidth,
  paperHeight,
  leftMargin,
  rightMargin,
  topMargin,
  bottomMargin,
  firstPageNumber,

  // The value `switchedOff` writes the word with a 0, here and for multiLineField.
  landscape,

  footerDistance,
  headerDistance,
  defaultTab,
  paragraphDefaults,
  styleNumber,
  alignLeft,
  alignRight,
  alignCentered,
  alignJustified,
  leftIndent,
  rightIndent,
  lineSpacing,
  rightTab,
  centeredTab,
  decimalTab,
  tabStop,
  text = 1090,
  colorTableEnd,
  colorTableBegin,
  color,

  // These two, lineBreak and cellEnd may have a CharState, which is written before them.
  tab,
  paragraphEnd,

  fieldBegin,
  fieldEnd,
  style = 1099,
  documentBegin,
  documentEnd,

  // These two have a CharState.
  fieldResult,
  fieldInstruction,

  defaultFont,
  pageBreak,
  firstIndent,
  metafile,
  lineBreak,
  rowBegin,
  cellGap,
  rowLeft,
  cellEdge,
  cellEnd,
  rowEnd,
  inTable,
  multiLineField,
  fieldWidth,
};

inline constexpr int switchedOff = 102;

// Takes a request and its value, and returns false if it has failed.
using RequestHandler = std::function<bool(Write, Param)>;

}  // namespace richtext::rtf
