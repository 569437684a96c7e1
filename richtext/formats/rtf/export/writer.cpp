#include "richtext/formats/rtf/export/writer.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <utility>

#include "platform/text/codepage.h"
#include "richtext/model/image.h"

namespace richtext::rtf {
namespace {

// What a request's value is, and so how it is written.
enum class Value {
  none,
  codePage,
  number,
  longNumber,
  onOff,
  run,
  optionalRun,
  cell,
  infoText,
  time,
  font,
  color,
  style,
  bitmap,
  metafile
};

struct RequestRow {
  Write request;

  // These stand around the value. A "\n" stands for CR LF in a file and for nothing in memory.
  std::string_view before;
  Value value = Value::none;
  std::string_view after{};
};

// An optional run and the words of its request stand in a group of their own, and so do a picture and its format.
constexpr RequestRow requestRows[] = {
    {Write::documentBegin, "{\\rtf1\\ansi\\ansicpg", Value::codePage},
    {Write::documentEnd, "}"},
    {Write::defaultFont, "\\deff", Value::number},
    {Write::fontTableBegin, "\n{\\fonttbl"},
    {Write::font, "{", Value::font, ";}"},
    {Write::fontTableEnd, "}"},
    {Write::colorTableBegin, "\n{\\colortbl"},
    {Write::color, "", Value::color, ";"},
    {Write::colorTableEnd, "}"},
    {Write::styleSheetBegin, "\n{\\stylesheet"},
    {Write::style, "{", Value::style, "}"},
    {Write::styleSheetEnd, "}"},
    {Write::infoBegin, "\n{\\info"},
    {Write::title, "{\\title ", Value::infoText, "}"},
    {Write::subject, "{\\subject ", Value::infoText, "}"},
    {Write::operatorName, "{\\operator ", Value::infoText, "}"},
    {Write::author, "{\\author ", Value::infoText, "}"},
    {Write::keywords, "{\\keywords ", Value::infoText, "}"},
    {Write::comment, "{\\doccomm ", Value::infoText, "}"},
    {Write::created, "{\\creatim", Value::time, "}"},
    {Write::saved, "{\\revtim", Value::time, "}"},
    {Write::printed, "{\\printim", Value::time, "}"},
    {Write::revision, "{\\version", Value::longNumber, "}"},
    {Write::programVersion, "{\\vern", Value::longNumber, "}"},
    {Write::infoEnd, "}"},
    {Write::paperWidth, "\\paperw", Value::number},
    {Write::paperHeight, "\\paperh", Value::number},
    {Write::leftMargin, "\\margl", Value::number},
    {Write::rightMargin, "\\margr", Value::number},
    {Write::topMargin, "\\margt", Value::number},
    {Write::bottomMargin, "\\margb", Value::number},
    {Write::firstPageNumber, "\\pgnstart", Value::number},
    {Write::landscape, "\\landscape", Value::onOff},
    {Write::footerDistance, "\\footery", Value::number},
    {Write::headerDistance, "\\headery", Value::number},
    {Write::defaultTab, "\\deftab", Value::number},
    {Write::headerBegin, "{\\header"},
    {Write::headerEnd, "}"},
    {Write::leftHeader, "{\\headerl{", Value::run, "}}"},
    {Write::rightHeader, "{\\headerr{", Value::run, "}}"},
    {Write::firstHeader, "{\\headerf{", Value::run, "}}"},
    {Write::footerBegin, "{\\footer"},
    {Write::footerEnd, "}"},
    {Write::leftFooter, "{\\footerl{", Value::run, "}}"},
    {Write::rightFooter, "{\\footerr{", Value::run, "}}"},
    {Write::firstFooter, "{\\footerf{", Value::run, "}}"},
    {Write::paragraphDefaults, "\\pard"},
    {Write::styleNumber, "\\s", Value::number},
    {Write::alignLeft, "\\ql"},
    {Write::alignRight, "\\qr"},
    {Write::alignCentered, "\\qc"},
    {Write::alignJustified, "\\qj"},
    {Write::leftIndent, "\\li", Value::number},
    {Write::rightIndent, "\\ri", Value::number},
    {Write::firstIndent, "\\fi", Value::number},
    {Write::lineSpacing, "\\sl", Value::number, "\\slmult1"},  // Without the second word, other programs take the number for a height.
    {Write::rightTab, "\\tqr"},
    {Write::centeredTab, "\\tqc"},
    {Write::decimalTab, "\\tqdec"},
    {Write::tabStop, "\\tx", Value::number},
    {Write::text, "{", Value::run, "}"},
    {Write::tab, "", Value::optionalRun, "\\tab"},
    {Write::paragraphEnd, "", Value::optionalRun, "\n\\par"},
    {Write::lineBreak, "", Value::optionalRun, "\\line"},
    {Write::pageBreak, "\n\\page"},
    {Write::bitmap, "{\\pict", Value::bitmap, "}"},
    {Write::metafile, "{\\pict", Value::metafile, "}"},
    {Write::fieldBegin, "{\\field"},
    {Write::multiLineField, "\\fldmuli", Value::onOff},
    {Write::fieldWidth, "\\fldwidth", Value::number},
    {Write::fieldInstruction, "{\\*\\fldinst{", Value::run, "}}"},
    {Write::fieldResult, "{\\fldrslt{", Value::run, "}}"},
    {Write::fieldEnd, "}"},
    {Write::rowBegin, "\n\\trowd"},
    {Write::cellGap, "\\trgaph", Value::number},
    {Write::rowLeft, "\\trleft", Value::number},
    {Write::cellEdge, "\\cellx", Value::number},
    {Write::cellEnd, "", Value::cell, "\\cell"},
    {Write::inTable, "\n\\intbl"},
    {Write::rowEnd, "\\row"},
};

constexpr unsigned firstRequest = unsigned(Write::font);

constexpr auto rowsByNumber = [] {
  std::array<const RequestRow*, unsigned(Write::fieldWidth) - firstRequest + 1> rows{};
  for (const RequestRow& row : requestRows) rows[unsigned(row.request) - firstRequest] = &row;
  return rows;
}();

const RequestRow* findRequest(unsigned number) {
  return number - firstRequest < rowsByNumber.size() ? rowsByNumber[number - firstRequest] : nullptr;
}

// ---- Words and text

void putFixedText(std::string& out, std::string_view text, Medium medium) {
  if (text.starts_with('\n')) {
    if (medium == Medium::file) out += "\r\n";
    text.remove_prefix(1);
  }
  out += text;
}

void putWord(std::string& out, std::string_view word, int number) {
  char digits[12];
  out += word;
  out.append(digits, std::to_chars(std::begin(digits), std::end(digits), number).ptr);
}

void putUnlessNegative(std::string& out, std::string_view word, int number) {
  if (number >= 0) putWord(out, word, number);
}

void putUnlessZero(std::string& out, std::string_view word, int number) {
  if (number != 0) putWord(out, word, number);
}

void putHex(std::string& out, unsigned char byte) {
  constexpr char digits[] = "0123456789abcdef";
  out += digits[byte / 16];
  out += digits[byte % 16];
}

bool isHighByte(char byte) { return static_cast<unsigned char>(byte) >= 0x80; }
bool needsBackslash(char byte) { return byte == '\\' || byte == '{' || byte == '}'; }

// Writes the first character of a text and removes it. A double-byte character is copied as it is, unless other programs could take its
// second byte for a sign of the format.
void moveCharacter(std::string& out, std::string_view& text) {
  const std::size_t size = platform::CodePage::active().charSize(text, 0);
  if (size == 1 ? isHighByte(text[0]) : needsBackslash(text[1])) {
    for (const char byte : text.substr(0, size)) {
      out += "\\'";
      putHex(out, byte);
    }
  } else {
    if (needsBackslash(text[0])) out += '\\';
    out += text.substr(0, size);
  }
  text.remove_prefix(size);
}

void putEscaped(std::string& out, std::string_view text) {
  while (!text.empty()) moveCharacter(out, text);
}

// ---- Runs

void putFlags(std::string& out, int flags) {
  struct FlagWord {
    CharFlag flag;
    std::string_view word;
  };
  constexpr FlagWord words[] = {{boldFlag, "\\b"},    {italicFlag, "\\i"}, {strikeFlag, "\\strike"}, {smallCapsFlag, "\\scaps"},
                                {capsFlag, "\\caps"}, {hiddenFlag, "\\v"}, {underlineFlag, "\\ul"}};
  for (const auto& [flag, word] : words) {
    if (flags & flag) out += word;
  }
}

CharSetKind charSetAtStart(std::string_view text) {
  if (!isHighByte(text[0])) return lowCharSet;
  return platform::CodePage::active().charSize(text, 0) == 1 ? highCharSet : doubleByteCharSet;
}

void putCharSet(std::string& out, CharSetKind kind, int font) {
  out += kind == lowCharSet ? "\\loch" : kind == highCharSet ? "\\hich" : "\\dbch";
  putUnlessNegative(out, "\\af", font);
  out += ' ';
}

void putRunText(std::string& out, const CharState& run) {
  const auto isSpecial = [](char byte) { return isHighByte(byte) || needsBackslash(byte) || byte == '\r' || byte == '\n'; };

  CharSetKind charSet = noCharSet;
  for (std::string_view text = run.text; !text.empty();) {
    const CharSetKind next = charSetAtStart(text);
    if (std::exchange(charSet, next) != next && !run.withoutCharSets) putCharSet(out, next, run.font);

    if (const std::size_t plain = std::ranges::find_if(text, isSpecial) - text.begin(); plain > 0) {
      out += text.substr(0, plain);
      text.remove_prefix(plain);
    } else if (text[0] == '\r' || text[0] == '\n') {
      out += text[0] == '\r' ? "\\par " : "\\line ";
      text.remove_prefix(text.starts_with("\r\n") ? 2 : 1);
    } else {
      moveCharacter(out, text);
    }
  }
}

void putRun(std::string& out, const CharState& run) {
  putFlags(out, run.flags);
  putUnlessNegative(out, "\\f", run.font);
  putUnlessNegative(out, "\\fs", run.size);
  putUnlessNegative(out, "\\cf", run.color);

  const bool isOnBaseline = run.raise == 0 && run.lower == 0;
  if (run.raise > 0 || isOnBaseline) putWord(out, "\\up", run.raise);
  if (run.lower > 0 || isOnBaseline) putWord(out, "\\dn", run.lower);

  if (!run.text.data()) return;
  out += ' ';
  putRunText(out, run);
}

// ---- Other records

bool putFont(std::string& out, const FontName& font) {
  constexpr std::string_view families[] = {"fswiss", "fmodern", "froman", "fscript", "fdecor", "ftech", "fnil"};
  putWord(out, "\\f", font.number);
  out += '\\';
  if (font.family < swissFamily || font.family > unknownFamily) return false;

  out += families[font.family - swissFamily];
  if (font.charSet > 0) putWord(out, "\\fcharset", font.charSet);
  out += ' ';
  putEscaped(out, font.name);
  return true;
}

void putColor(std::string& out, const ColorEntry& entry, int& nextIndex) {
  constexpr int maxIndex = 0xFFFF;
  const int index = std::clamp(entry.index, 0, maxIndex);
  out.append(std::max(index - nextIndex, 0), ';');
  nextIndex = index + 1;

  putWord(out, "\\red", entry.color & 0xFF);
  putWord(out, "\\green", entry.color >> 8 & 0xFF);
  putWord(out, "\\blue", entry.color >> 16 & 0xFF);
}

void putStyle(std::string& out, const StyleEntry& style) {
  constexpr std::string_view alignments[] = {"\\ql", "\\qr", "\\qc", "\\qj"};
  putUnlessNegative(out, "\\s", style.number);
  putFlags(out, style.flags);
  if (style.alignment >= styleLeft && style.alignment <= styleJustified) out += alignments[style.alignment - styleLeft];
  putUnlessNegative(out, "\\f", style.font);
  putUnlessNegative(out, "\\fs", style.size);
  putUnlessNegative(out, "\\sbasedon", style.basedOn);
  putUnlessNegative(out, "\\snext", style.next);
  putUnlessNegative(out, "\\li", style.left);
  putUnlessNegative(out, "\\ri", style.right);
  out += ' ';
  putEscaped(out, style.name);
}

void putTime(std::string& out, const DateTime& time) {
  putUnlessNegative(out, "\\yr", time.year);
  putUnlessNegative(out, "\\mo", time.month);
  putUnlessNegative(out, "\\dy", time.day);
  putUnlessNegative(out, "\\hr", time.hour);
  putUnlessNegative(out, "\\min", time.minute);
  putUnlessNegative(out, "\\sec", time.second);
}

void putScale(std::string& out, std::string_view word, int percent) {
  if (percent == 0) return;
  putWord(out, word, percent);
  out += ' ';
}

// Opens the groups of a shape behind the text, whose picture follows.
void putShape(std::string& out, const PictureData& picture) {
  constexpr int pictureFrame = 75;
  constexpr int relativeToSheet = 1;
  const auto putProperty = [&](std::string_view name, int value) {
    out.append("{\\sp{\\sn ").append(name);
    putWord(out, "}{\\sv ", value);
    out += "}}";
  };
  const Point corner = *picture.cornerBehindText;
  putWord(out, "{\\shp{\\*\\shpinst\\shpleft", corner.x);
  putWord(out, "\\shptop", corner.y);
  putWord(out, "\\shpright", corner.x + picture.goal.cx);
  putWord(out, "\\shpbottom", corner.y + picture.goal.cy);
  out += "\\shpbxpage\\shpbxignore\\shpbypage\\shpbyignore\\shpwr3\\shpfblwtxt1";
  putProperty("shapeType", pictureFrame);
  putProperty("posrelh", relativeToSheet);
  putProperty("posrelv", relativeToSheet);
  putProperty("fBehindDocument", 1);
  out += "{\\sp{\\sn pib}{\\sv ";
}

constexpr std::string_view shapeEnd = "}}}}";

void putPicture(std::string& out, const PictureData& picture, std::string_view metafile) {
  putWord(out, "\\wmetafile8\\picw", picture.size.cx);
  putWord(out, "\\pich", picture.size.cy);
  putWord(out, "\\picwgoal", picture.goal.cx);
  putWord(out, "\\pichgoal", picture.goal.cy);
  putUnlessZero(out, "\\piccropl", picture.crop.left);
  putUnlessZero(out, "\\piccropt", picture.crop.top);
  putUnlessZero(out, "\\piccropr", picture.crop.right);
  putUnlessZero(out, "\\piccropb", picture.crop.bottom);
  out += ' ';
  putScale(out, "\\picscalex", picture.scale.cx);
  putScale(out, "\\picscaley", picture.scale.cy);
  for (const char byte : metafile) putHex(out, byte);
}

// Writes a value that is the address of a record.
bool putRecord(std::string& out, Value kind, Param address, int& nextColor) {
  using platform::object;
  if (address == 0) return false;

  if (kind == Value::font) return putFont(out, object<FontName>(address));
  if (kind == Value::run) putRun(out, object<CharState>(address));
  if (kind == Value::infoText) putEscaped(out, object<std::string_view>(address));
  if (kind == Value::time) putTime(out, object<DateTime>(address));
  if (kind == Value::color) putColor(out, object<ColorEntry>(address), nextColor);
  if (kind == Value::style) putStyle(out, object<StyleEntry>(address));
  if (kind == Value::metafile) putPicture(out, object<PictureData>(address), object<PictureData>(address).metafile);
  if (kind == Value::bitmap) {
    const PictureData& picture = object<PictureData>(address);
    if (!picture.bitmap) return false;
    putPicture(out, picture, metafileAround(*picture.bitmap).bits());
  }
  return true;
}

}  // namespace

bool isWriteRequest(unsigned number) { return findRequest(number) != nullptr; }

bool Writer::write(Write request, Param value) {
  const RequestRow* const row = findRequest(unsigned(request));
  if (!row) return false;

  const bool isPicture = row->value == Value::bitmap || row->value == Value::metafile;
  const PictureData* const picture = isPicture && value != 0 ? &platform::object<PictureData>(value) : nullptr;
  const CharState* run = nullptr;
  if (row->value == Value::optionalRun && value != 0) run = &platform::object<CharState>(value);
  if (picture && picture->format) run = &*picture->format;
  if (run) {
    text_ += '{';
    putRun(text_, *run);
  }

  const bool isShape = picture && picture->cornerBehindText;
  if (isShape) putShape(text_, *picture);

  putFixedText(text_, row->before, medium_);
  switch (row->value) {
    case Value::none:
    case Value::optionalRun:
      break;
    case Value::codePage:
      putWord(text_, "", platform::CodePage::active().number());
      break;
    case Value::number:
      putWord(text_, "", static_cast<std::int16_t>(value));
      break;
    case Value::longNumber:
      putWord(text_, "", static_cast<std::int32_t>(value));
      break;
    case Value::onOff:
      if (static_cast<std::int16_t>(value) == switchedOff) text_ += '0';
      break;
    case Value::cell:
      if (value != 0) write(Write::text, value);
      break;
    default:
      if (!putRecord(text_, row->value, value, nextColor_)) return false;
  }
  putFixedText(text_, row->after, medium_);
  if (isShape) text_ += shapeEnd;
  if (run) text_ += '}';
  return true;
}

std::string Writer::take() {
  nextColor_ = 0;
  return std::exchange(text_, {});
}

}  // namespace richtext::rtf
