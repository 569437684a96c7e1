#include "richtext/model/document.h"

#include <algorithm>

namespace richtext {
namespace {

// Appends the part of a paragraph between two offsets: its bytes, or with `options` in UTF-8 what they show.
void appendPlainText(std::string& result, const Document& document, const Options* options, const Paragraph& paragraph, int from, int to) {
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
      result += options ? platform::CodePage::active().toUtf8(text) : std::string(text);
    } else {
      const std::string_view text = std::string_view(paragraph.bytes).substr(first, std::min(start, to) - first);
      result += options ? codePageOf(document.tables.fontOf(run.format)).toUtf8(text) : std::string(text);
    }
  }
}

// With `options`, this leaves out what they do not show.
std::string plainTextOf(const Document& document, const Options* options, Range range) {
  const Position from = document.text.normalize(range.from);
  const Position to = document.text.normalize(range.to);

  std::string result;
  for (int index = from.paragraph; index <= to.paragraph; ++index) {
    const Paragraph& paragraph = document.text[index];
    const int first = index == from.paragraph ? from.offset : 0;
    const int last = index == to.paragraph ? to.offset : paragraph.size();

    int written = first;
    const auto writeUpTo = [&](int end) {
      if (written < end) appendPlainText(result, document, options, paragraph, written, end);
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

std::string_view textOfField(const Document& document, const Run& run) {
  const Field* field = run.field();
  if (!field) return {};
  return field->flags & showsValue ? fieldValue(*document.fields, run.type) : std::string_view(field->text);
}

std::string plainText(const Document& document, Range range) { return plainTextOf(document, nullptr, range); }
std::string plainText(const Document& document) { return plainText(document, document.text.all()); }

bool isFieldShown(const Options& options, const Field& field) { return (field.flags & visible) || options.showsHiddenFields; }

std::string shownPlainText(const Document& document, const Options& options, Range range) { return plainTextOf(document, &options, range); }

}  // namespace richtext
