#include "richtext/formats/rtf/export/exporter.h"

#include <algorithm>
#include <charconv>
#include <cstddef>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "richtext/formats/lines.h"
#include "richtext/formats/rtf/characters.h"
#include "richtext/formats/rtf/export/writer.h"
#include "richtext/formats/rtf/fieldinstruction.h"
#include "richtext/formats/rtf/fontstyles.h"
#include "richtext/layout/pictures.h"
#include "richtext/model/image.h"

namespace richtext::rtf {
namespace {

int twipsOf(int units, const PageSetup& page) { return scaled(units, twipsPerInch, page.unitsPerInch); }

// In document units. Without a printer the paper is Letter.
Size paperOf(const PageSetup& page) {
  const Size sheet = sheetSize(page);
  return sheet == Size{} ? Size{page.unitsPerInch * 17 / 2, page.unitsPerInch * 11} : sheet;
}

int textWidthOf(const PageSetup& page) {
  const int width = page.documentWidth().units;
  return width == 0 ? paperOf(page).cx - page.left.units : width;
}

// ---- Paragraphs

bool hasSymbols(const FontEntry& font) {
  return mbcs::compareNoCase(font.face(), symbolFace) == 0 || mbcs::compareNoCase(font.face(), wingdingsFace) == 0;
}

CharState charStateOf(const FontEntry& font, int number, const PageSetup& page) {
  CharState state{.font = number, .size = font.size / 2};
  for (const StyleFlag& pair : styleFlags) {
    if (font.style & pair.style) state.flags |= pair.flag;
  }
  if (font.style & (superscript | subscript)) {
    const platform::TextMetrics metrics = font.printer.getTextMetrics();
    const int offset = scaled(metrics.ascent / 2 - metrics.internalLeading, halfPointsPerInch, page.printer.device.logPixelsY);
    (font.style & superscript ? state.raise : state.lower) = offset;
  }
  return state;
}

// The image may be larger than the picture's box, which crops it, or smaller. A negative length to crop stands for an empty border.
PictureData pictureDataOf(const Picture& picture) {
  const platform::Device& screen = platform::screenDevice();
  const Rect box{0, 0, picture.box.width, picture.box.ascent + picture.box.descent};
  const Rect placed = imageRectOf(picture);
  const Rect image = placed.isRectEmpty() ? box : placed;
  const Rect shownPart = picture.isBehindText() ? image : box;
  const Size shown{image.width(), image.height()};
  const Size natural{picture.natural.cx != 0 ? picture.natural.cx : shown.cx, picture.natural.cy != 0 ? picture.natural.cy : shown.cy};

  // A scale of 0 stands for the natural size, so a very small one is rounded up.
  const auto percentOf = [](int side, int naturalSide) {
    return side == naturalSide ? 0 : std::max((side * 100 + naturalSide / 2) / naturalSide, 1);
  };
  const Size scale{percentOf(shown.cx, natural.cx), percentOf(shown.cy, natural.cy)};

  // The scale is a whole percent, so the lengths before scaling take what it lacks. A reader then gets the exact size on the page.
  const auto unscaled = [](int pixels, int pixelsPerInch, int percent) {
    const int twips = scaled(pixels, twipsPerInch, pixelsPerInch);
    return percent == 0 ? twips : (twips * 100 + (twips < 0 ? -percent : percent) / 2) / percent;
  };
  const auto unscaledX = [&](int pixels) { return unscaled(pixels, screen.logPixelsX, scale.cx); };
  const auto unscaledY = [&](int pixels) { return unscaled(pixels, screen.logPixelsY, scale.cy); };

  const platform::Metafile* const metafile = picture.image->metafile();
  return {.bitmap = metafile ? nullptr : &picture.image->bitmap(),
          .metafile = metafile ? std::string_view(metafile->bits()) : std::string_view(),
          .goal = {unscaledX(shown.cx), unscaledY(shown.cy)},
          .crop = {unscaledX(shownPart.left - image.left), unscaledY(shownPart.top - image.top), unscaledX(image.right - shownPart.right),
                   unscaledY(image.bottom - shownPart.bottom)},
          .size = {scaled(natural.cx, metricUnitsPerInch, screen.logPixelsX), scaled(natural.cy, metricUnitsPerInch, screen.logPixelsY)},
          .scale = scale,
          .cornerBehindText = picture.isBehindText() ? std::optional(Point{unscaledX(image.left), unscaledY(image.top)}) : std::nullopt};
}

// Whether a field is written by its bare name, or as one that other programs know.
enum class FieldForm { name, instruction };

class ParagraphExport {
 public:
  ParagraphExport(const Document& document, FieldForm fieldForm, std::span<const int> fontNumbers, const RequestHandler& handler)
      : document_(document), page_(document.tables.page), fieldForm_(fieldForm), handler_(handler) {
    for (const FontEntry& font : document.tables.fonts) {
      fonts_.push_back(charStateOf(font, fonts_.size() < fontNumbers.size() ? fontNumbers[fonts_.size()] : 0, page_));
    }
  }

  bool run(Range range);

 private:
  void request(Write code, Param value = 0) { isGood_ = isGood_ && handler_(code, value); }
  void requestRun(Write code, const CharState& run) { request(code, pack(&run)); }
  CharState runOf(CharFormat format, std::string_view text = {}) const;

  void exportLine(const StoredLine& line, bool isEmpty);
  void exportTabs(const TabList& tabs);
  void exportRun(const Run& run, std::string_view bytes);
  void exportField(const Run& run);

  const Document& document_;
  const PageSetup& page_;
  const FieldForm fieldForm_;
  const RequestHandler& handler_;

  // The format of each entry of the font table.
  std::vector<CharState> fonts_;

  bool startsParagraph_ = true;
  bool isGood_ = true;
};

bool ParagraphExport::run(Range range) {
  const Text& text = document_.text;
  request(Write::paragraphDefaults);

  // A line that merely has nothing within the range does not count as empty.
  int number = text.lineOf(range.from).number;
  forEachLine(text, range, [&](const StoredLine& line) {
    if (isGood_) exportLine(line, line.text.empty() && text.line(number).length == 0);
    number++;
  });
  return isGood_;
}

CharState ParagraphExport::runOf(CharFormat format, std::string_view text) const {
  CharState run = fonts_[format.font < fonts_.size() ? format.font : 0];
  run.color = format.color;
  run.text = text;
  return run;
}

void ParagraphExport::exportLine(const StoredLine& line, bool isEmpty) {
  const ParagraphFormat format = line.format();
  request(Write(unsigned(Write::alignLeft) + unsigned(format.alignment)));
  if (format.spacing != Spacing::single) request(Write::lineSpacing, format.spacing == Spacing::twice ? twoLines : oneAndAHalfLines);

  // A list with the end of a numbering area makes each line a paragraph, and keeps the wraps behind words as line breaks.
  unsigned end = unsigned(line.end());
  if (std::exchange(startsParagraph_, false) && format.tabs) {
    exportTabs(*format.tabs);
    if (std::ranges::count(*format.tabs, TabStop::areaEnd, &TabStop::kind) > 0) end |= breakFlag;
  }

  std::string_view bytes = line.text;
  for (const Run& run : line.runs) {
    if (run.length > 0) exportRun(run, bytes.substr(0, run.length));
    bytes.remove_prefix(run.length);
  }

  const CharState emptyRun = runOf(line.runs.empty() ? CharFormat{} : line.runs.front().format);
  const Param record = isEmpty ? pack(&emptyRun) : 0;
  if (End(end) == End::lineBreak) request(Write::lineBreak, record);
  if (End(end) == End::paragraph && line.isWhole) {
    request(Write::paragraphEnd, record);
    request(Write::paragraphDefaults);
    startsParagraph_ = true;
  }
  if (line.has(pageBreakFlag)) request(Write::pageBreak);
}

// The first-line indent counts from the left one, which must therefore be written before it.
void ParagraphExport::exportTabs(const TabList& tabs) {
  const auto left = std::ranges::find(tabs, TabStop::leftIndent, &TabStop::kind);
  bool isLeftDue = left != tabs.end();
  for (const TabStop& stop : tabs) {
    if (stop.kind == TabStop::leftIndent || stop.kind == TabStop::firstIndent) {
      if (std::exchange(isLeftDue, false)) request(Write::leftIndent, twipsOf(left->position, page_));
      if (stop.kind == TabStop::firstIndent)
        request(Write::firstIndent, twipsOf(stop.position - (left == tabs.end() ? 0 : left->position), page_));
    } else if (stop.kind == TabStop::rightIndent) {
      request(Write::rightIndent, twipsOf(std::max(textWidthOf(page_) - stop.position, 0), page_));
    } else {
      if (stop.kind == TabStop::right) request(Write::rightTab);
      if (stop.kind == TabStop::decimal) request(Write::decimalTab);
      if (stop.kind == TabStop::centered) request(Write::centeredTab);
      request(Write::tabStop, twipsOf(stop.position, page_));
    }
  }
}

void ParagraphExport::exportRun(const Run& run, std::string_view bytes) {
  if (run.isText()) {
    requestRun(Write::text, runOf(run.format, bytes));
  } else if (run.type == tabRun) {
    requestRun(Write::tab, runOf(run.format));
  } else if (run.field()) {
    exportField(run);
  } else if (run.picture() && run.picture()->image) {
    PictureData data = pictureDataOf(*run.picture());
    data.format = runOf(run.format);
    request(data.bitmap ? Write::bitmap : Write::metafile, pack(&data));
  }
}

// A field that shows its own text has no name, so one is made from its id.
void ParagraphExport::exportField(const Run& run) {
  const Field& field = *run.field();
  const auto requestPart = [&](Write code, std::string_view text) {
    CharState part = runOf(run.format, text);
    part.withoutCharSets = true;
    requestRun(code, part);
  };

  const FieldEntry* const entry = field.flags & showsValue ? findField(*document_.fields, run.type) : nullptr;
  const std::string_view value = entry ? fieldValue(*document_.fields, run.type) : std::string_view();

  request(Write::fieldBegin);
  if (field.flags & multiLine) {
    request(Write::multiLineField);
  } else if (value.find_first_of("\r\n") != value.npos) {
    request(Write::multiLineField, switchedOff);
  }
  if (field.flags & fixedWidth) request(Write::fieldWidth, scaled(field.width, twipsPerInch, page_.printer.device.logPixelsX));
  if (field.flags & showsValue) {
    std::string_view name = field.text;
    if (name.starts_with('{') && name.ends_with('}')) name = name.substr(1, name.size() - 2);
    const bool hasBareName = (fieldForm_ == FieldForm::name && isBareName(name)) || (entry && isPageNumber(*entry));
    requestPart(Write::fieldInstruction, hasBareName ? std::string(name) : instructionOfField(name, value));
    if (entry && entry->value) requestPart(Write::fieldResult, value);
  } else {
    requestPart(Write::fieldInstruction, "SVF" + std::to_string(run.type));
    requestPart(Write::fieldResult, field.width != 0 ? std::string_view(field.text) : "");
  }
  request(Write::fieldEnd);
}

// ---- What precedes the paragraphs

// A face such as "Arial CE" has the character set of its script.
int charSetOf(const FontEntry& font) {
  if (hasSymbols(font)) return symbolCharSet;

  const int charSet = charSetOfFace(font.face());
  return charSet != defaultCharSet ? charSet : charSetOfCodePage(platform::CodePage::active().number());
}

// Writes the faces of a document that `faces` lacks, and returns the number for each entry of its font table.
std::vector<int> writeFonts(Writer& writer, const Document* document, std::vector<std::string_view>& faces) {
  std::vector<int> numbers;
  if (!document) return numbers;

  for (const FontEntry& font : document->tables.fonts) {
    const std::string_view name = font.face();
    const auto known = std::ranges::find_if(faces, [&](std::string_view face) { return mbcs::compareNoCase(face, name) == 0; });
    numbers.push_back(static_cast<int>(known - faces.begin()));
    if (known != faces.end()) continue;

    faces.push_back(name);
    const FontName entry{numbers.back(), familyOf(font.printer.logFont()), name, charSetOf(font)};
    writer.write(Write::font, pack(&entry));
  }
  return numbers;
}

void writeColors(Writer& writer, const ColorTable& colors) {
  writer.write(Write::colorTableBegin);
  for (int index = 0; index < std::ssize(colors); index++) {
    const ColorEntry entry{index, colors[index]};
    writer.write(Write::color, pack(&entry));
  }
  writer.write(Write::colorTableEnd);
}

// A stamp has the form "1998-03-07-03.05.09". What it lacks is 0.
DateTime timeOfStamp(std::string_view stamp) {
  DateTime time;
  std::size_t digits = 4;
  for (int* part : {&time.year, &time.month, &time.day, &time.hour, &time.minute, &time.second}) {
    const std::string_view number = stamp.substr(0, digits);
    std::from_chars(number.data(), number.data() + number.size(), *part);
    stamp.remove_prefix(std::min(digits + 1, stamp.size()));
    digits = 2;
  }
  return time;
}

void writeInfo(Writer& writer, const DocumentInfo& info) {
  constexpr Write requests[] = {Write::title,   Write::subject, Write::operatorName, Write::author, Write::keywords,
                                Write::comment, Write::created, Write::saved,        Write::printed};
  writer.write(Write::infoBegin);
  for (std::size_t item = 0; item < info.items.size(); item++) {
    if (!info.items[item]) continue;

    const std::string_view text = *info.items[item];
    const DateTime time = timeOfStamp(text);
    writer.write(requests[item], item < DocumentInfo::created ? pack(&text) : pack(&time));
  }
  writer.write(Write::revision, info.revision);
  writer.write(Write::programVersion, info.version);
  writer.write(Write::infoEnd);
}

// In twips.
struct WrittenSide {
  int sheet = 0;
  int endMargin = 0;
};

// `used` is the length that the first margin and the text area take up. They may reach beyond the sheet, for example if the printer had a
// larger one before. No margin can be negative, so the sheet is then written as large as they need it.
WrittenSide writtenSide(const PageSetup& page, int sheet, int used, std::optional<int> namedTwips) {
  if (used > sheet) return {twipsOf(used, page), 0};
  return {namedTwips.value_or(twipsOf(sheet, page)), twipsOf(sheet - used, page)};
}

void writePage(Writer& writer, const PageSetup& page, bool hasHeader, bool hasFooter) {
  const Size paper = paperOf(page);
  const auto named = [&](int Size::*side) { return page.paper ? std::optional((*page.paper).*side) : std::nullopt; };
  const WrittenSide horizontal = writtenSide(page, paper.cx, page.left.units + textWidthOf(page), named(&Size::cx));
  const WrittenSide vertical = writtenSide(page, paper.cy, page.top.units + page.height.units, named(&Size::cy));

  writer.write(Write::paperWidth, horizontal.sheet);
  writer.write(Write::paperHeight, vertical.sheet);
  if (horizontal.sheet > vertical.sheet) writer.write(Write::landscape);
  writer.write(Write::leftMargin, twipsOf(page.left.units, page));
  writer.write(Write::rightMargin, horizontal.endMargin);
  writer.write(Write::topMargin, twipsOf(page.top.units, page));
  writer.write(Write::bottomMargin, vertical.endMargin);
  if (hasHeader) writer.write(Write::headerDistance, twipsOf(std::max(page.top.units - page.headerRoom.units, 0), page));
  if (hasFooter) writer.write(Write::footerDistance, std::max(vertical.endMargin - twipsOf(page.footerRoom.units, page), 0));
  writer.write(Write::defaultTab, twipsOf(page.defaultTab.units, page));
}

void writeParagraphs(Writer& writer, const Document& document, FieldForm fieldForm, Range range, std::span<const int> fontNumbers) {
  const RequestHandler write = [&](Write request, Param value) { return writer.write(request, value); };
  ParagraphExport(document, fieldForm, fontNumbers, write).run(range);
}

// Other programs would reserve a line for an empty header or footer, so it is left out.
const Document* paneToWrite(const Document* pane) { return pane && pane->text.all().hasBytes() ? pane : nullptr; }

void writePane(Writer& writer, const Document* pane, std::span<const int> fontNumbers, Write begin, Write end) {
  if (!pane) return;

  writer.write(begin);
  writeParagraphs(writer, *pane, FieldForm::instruction, pane->text.all(), fontNumbers);
  writer.write(end);
}

}  // namespace

bool exportParagraphs(const Document& document, Range range, std::span<const int> fontNumbers, const RequestHandler& handler) {
  return ParagraphExport(document, FieldForm::name, fontNumbers, handler).run(range);
}

std::string writeRtf(const Source& source, Medium medium) {
  const Document* const header = paneToWrite(source.header);
  const Document* const footer = paneToWrite(source.footer);
  Writer writer(medium);
  writer.write(Write::documentBegin);
  writer.write(Write::defaultFont, 0);

  std::vector<std::string_view> faces;
  writer.write(Write::fontTableBegin);
  const std::vector<int> bodyFonts = writeFonts(writer, &source.body, faces);
  const std::vector<int> headerFonts = writeFonts(writer, header, faces);
  const std::vector<int> footerFonts = writeFonts(writer, footer, faces);
  writer.write(Write::fontTableEnd);

  writeColors(writer, source.body.tables.colors);
  writeInfo(writer, source.body.tables.info);
  const bool isFile = medium == Medium::file;
  writePage(writer, source.body.tables.page, header, footer);
  if (isFile) {
    writePane(writer, header, headerFonts, Write::headerBegin, Write::headerEnd);
    writePane(writer, footer, footerFonts, Write::footerBegin, Write::footerEnd);
  }
  writeParagraphs(writer, source.body, isFile ? FieldForm::instruction : FieldForm::name, source.range, bodyFonts);
  writer.write(Write::documentEnd);
  return writer.take();
}

}  // namespace richtext::rtf
