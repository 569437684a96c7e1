#include "richtext/model/document.h"

#include <algorithm>

#include "mbcs/mbcs.h"

namespace richtext {
namespace {

bool hasDoubleByteCharacters(const Tables& tables, const Run& run) {
  return tables.fontOf(run.format).printer.codePage().maxCharSize() > 1;
}

// Returns the character of the active code page for one of a code page without double-byte characters, or "?" if there is none.
unsigned activeCharacterFor(const platform::CodePage& stored, char byte) {
  const platform::CodePage& active = platform::CodePage::active();
  const unsigned character = active.fromUnicode(stored.toUnicode(static_cast<unsigned char>(byte)));

  // A lead byte alone would form a character with the byte that follows.
  const bool isLoneLeadByte = character <= 0xFF && active.isLeadByte(static_cast<unsigned char>(character));
  return character == 0 || isLoneLeadByte ? '?' : character;
}

std::string columnsInActiveCodePage(const FontEntry& font, std::string_view text) {
  std::string result(text);
  if (isInActiveCodePage(font)) return result;

  for (char& byte : result) {
    const unsigned character = activeCharacterFor(codePageOf(font), byte);
    byte = character > 0xFF ? '?' : static_cast<char>(character);
  }
  return result;
}

// What a plain text consists of: characters of the active code page, as many bytes as the document has columns, or UTF-8.
enum class PlainForm { characters, columns, utf8 };

std::string plainRun(PlainForm form, const FontEntry& font, std::string_view text) {
  if (form == PlainForm::utf8) return codePageOf(font).toUtf8(text);
  return form == PlainForm::columns ? columnsInActiveCodePage(font, text) : textInActiveCodePage(font, text);
}

// Appends the part of a paragraph between two offsets. With `options`, this leaves out the fields that they do not show.
void appendPlainText(std::string& result, const Document& document, PlainForm form, const Options* options, const Paragraph& paragraph,
                     int from, int to) {
  int start = 0;
  for (const Run& run : paragraph.runs) {
    if (start >= to) break;
    const int first = std::max(start, from);
    start += run.length;
    if (start <= from) continue;

    if (run.endsLine()) {
      result += "\r\n";
    } else if (run.object) {
      const bool isLeftOut = options && run.field() && !isFieldShown(*options, *run.field());
      const std::string_view text = isLeftOut ? std::string_view() : textOfField(document, run);
      result += form == PlainForm::utf8 ? platform::CodePage::active().toUtf8(text) : std::string(text);
    } else {
      const std::string_view text = std::string_view(paragraph.bytes).substr(first, std::min(start, to) - first);
      result += plainRun(form, document.tables.fontOf(run.format), text);
    }
  }
}

// With `options`, this leaves out what they do not show.
std::string plainTextOf(const Document& document, PlainForm form, const Options* options, Range range) {
  const Position from = document.text.normalize(range.from);
  const Position to = document.text.normalize(range.to);

  std::string result;
  for (int index = from.paragraph; index <= to.paragraph; ++index) {
    const Paragraph& paragraph = document.text[index];
    const int first = index == from.paragraph ? from.offset : 0;
    const int last = index == to.paragraph ? to.offset : paragraph.size();

    int written = first;
    const auto writeUpTo = [&](int end) {
      if (written < end) appendPlainText(result, document, form, options, paragraph, written, end);
      written = std::max(written, end);
    };
    int lineStart = 0;
    for (const Line& line : paragraph.lines) {
      if (options && line.height() == 0) {
        writeUpTo(std::min(lineStart, last));
        written = std::max(written, line.end);
      } else if (line.marks.pageBreak && lineStart >= first && line.end <= last) {
        writeUpTo(line.end);
        result += '\f';
      }
      lineStart = line.end;
    }
    writeUpTo(last);
  }
  return result;
}

}  // namespace

Tables newTables(const PrinterPage& printer, int unitsPerInch) {
  Tables tables{.fonts = {makeFontEntry(defaultFontDescription(), 0, quarterPoints, printer)},
                .colors = defaultColors(),
                .page = newPageSetup(printer, unitsPerInch),
                .info = {.revision = 1, .version = engineVersion}};
  tables.info.items[DocumentInfo::created] = timeStamp();
  return tables;
}

int characterEnd(const Tables& tables, const Paragraph& paragraph, int offset) {
  const int end = offset + static_cast<int>(mbcs::charSize(paragraph.bytes, offset));
  if (end - offset < 2) return end;

  const bool isDoubleByte =
      hasDoubleByteCharacters(tables, paragraph.runAt(offset)) && hasDoubleByteCharacters(tables, paragraph.runAt(end - 1));
  return isDoubleByte ? end : offset + 1;
}

int characterStart(const Tables& tables, const Paragraph& paragraph, int offset) {
  if (platform::CodePage::active().maxCharSize() == 1) return offset;

  // A double-byte character never begins in text that has none.
  int searchStart = 0;
  int runEnd = 0;
  for (const Run& run : paragraph.runs) {
    runEnd += run.length;
    const bool isSingleByte = !hasDoubleByteCharacters(tables, run);
    if (offset < runEnd && isSingleByte) return offset;
    if (offset < runEnd) break;
    if (isSingleByte) searchStart = runEnd;
  }
  return searchStart + static_cast<int>(mbcs::charStart(std::string_view(paragraph.bytes).substr(searchStart), offset - searchStart));
}

int nextColumn(const Tables& tables, const LineView& line, int column) {
  return characterEnd(tables, *line.paragraph, line.start.offset + column) - line.start.offset;
}

int previousColumn(const Tables& tables, const LineView& line, int column) {
  return characterStart(tables, *line.paragraph, line.start.offset + column - 1) - line.start.offset;
}

Position characterPosition(const Document& document, LinePosition place) {
  const LineView line = document.text.line(place.line);
  const bool isInside = place.column > 0 && place.column < line.columns();
  return line.at(isInside ? previousColumn(document.tables, line, place.column + 1) : place.column);
}

std::string textInActiveCodePage(const FontEntry& font, std::string_view text) {
  if (isInActiveCodePage(font)) return std::string(text);

  std::string result;
  for (const char byte : text) platform::CodePage::appendCharacter(result, activeCharacterFor(codePageOf(font), byte));
  return result;
}

std::vector<PlacedCharacter> charactersInActiveCodePage(const Tables& tables, const Paragraph& paragraph, int from, int to) {
  std::vector<PlacedCharacter> characters;
  characters.reserve(std::max(to - from, 0));
  int offset = from;
  int runEnd = 0;
  for (const Run& run : paragraph.runs) {
    runEnd += run.length;
    const FontEntry& font = tables.fontOf(run.format);
    const bool isActive = isInActiveCodePage(font);
    while (offset < std::min(runEnd, to)) {
      const int end = characterEnd(tables, paragraph, offset);
      const std::string_view bytes = std::string_view(paragraph.bytes).substr(offset, end - offset);
      characters.push_back({isActive ? mbcs::charAt(bytes, 0).code : activeCharacterFor(codePageOf(font), bytes[0]), offset});
      offset = end;
    }
  }
  return characters;
}

std::string columnsInActiveCodePage(const Tables& tables, const Paragraph& paragraph, int from, int to) {
  std::string result;
  int start = 0;
  for (const Run& run : paragraph.runs) {
    const int first = std::max(start, from);
    start += run.length;
    const int end = std::min(start, to);
    if (first >= end) continue;

    const std::string_view bytes = std::string_view(paragraph.bytes).substr(first, end - first);
    result += columnsInActiveCodePage(tables.fontOf(run.format), bytes);
  }
  return result;
}

std::string_view textOfField(const Document& document, const Run& run) {
  const Field* field = run.field();
  if (!field) return {};
  return field->flags & showsValue ? fieldValue(*document.fields, run.type) : std::string_view(field->text);
}

std::string plainText(const Document& document, Range range) { return plainTextOf(document, PlainForm::characters, nullptr, range); }
std::string plainText(const Document& document) { return plainText(document, document.text.all()); }

std::string plainTextInColumns(const Document& document, Range range) { return plainTextOf(document, PlainForm::columns, nullptr, range); }

bool isFieldShown(const Options& options, const Field& field) { return (field.flags & visible) || options.showsHiddenFields; }

std::string shownPlainText(const Document& document, const Options& options, Range range) {
  return plainTextOf(document, PlainForm::utf8, &options, range);
}

}  // namespace richtext
