#include "richtext/window/files/testing/filefixture.h"

#include <cstdlib>
#include <fstream>
#include <functional>
#include <sstream>
#include <utility>

#include "platform/files/file.h"
#include "richtext/layout/testing/testdocument.h"
#include "richtext/model/image.h"
#include "richtext/model/tabedits.h"

namespace richtext {
namespace {

void describeObject(std::ostream& out, const Run& run) {
  if (const Field* field = run.field()) out << "field " << field->flags << " " << field->width << " " << field->text;
  if (const Drawing* drawing = run.drawing()) out << "drawing " << drawing->box.width << " " << drawing->segments.size();
  const Picture* const picture = run.picture();
  if (!picture) return;

  const Image& image = *picture->image;
  for (const int number : {picture->box.width, picture->box.ascent, picture->box.descent, picture->natural.cx, picture->natural.cy,
                           picture->offset.x, picture->offset.y, int(picture->scaling), picture->bounds.left, picture->bounds.bottom}) {
    out << number << " ";
  }
  out << std::hash<std::string>()(image.metafile() ? image.metafile()->bits() : image.dib());
}

std::string describeDocument(const Document& document) {
  std::ostringstream out;
  out << describeRuns(document, document.text.all());
  for (int index = 0; index < document.text.paragraphs(); index++) {
    const Paragraph& paragraph = document.text[index];
    out << "\nparagraph " << int(paragraph.format.alignment) << int(paragraph.format.spacing);
    for (const TabStop& stop : paragraph.format.tabs ? *paragraph.format.tabs : TabList()) {
      out << " tab " << int(stop.kind) << "," << stop.position << "," << stop.device;
    }
    for (const Line& line : paragraph.lines) {
      const Marks& marks = line.marks;
      out << " line " << line.end << "," << line.height() << "," << marks.pageBreak << marks.locked << marks.unprinted << marks.hidden;
    }
  }
  const PageSetup& page = document.tables.page;
  for (const Length length : {page.left, page.top, page.width, page.height, page.defaultTab})
    out << "\n" << length.units << "," << length.device;
  for (const auto item : {DocumentInfo::title, DocumentInfo::author, DocumentInfo::comment, DocumentInfo::created}) {
    out << "\n" << document.tables.info.items[item].value_or("none");
  }
  return out.str();
}

Picture sampleBitmap(int bytes) {
  const int rows = bytes / 100 + 2;
  Picture picture = pictureFromDib(platform::makeDib({100, rows}, 8, platform::redGreenBlueTable(), std::string(100 * rows, 1))).value();
  picture.box = {60, 20, 5};
  picture.offset = {-3, 4};
  picture.scaling = Scaling::natural;
  return picture;
}

Picture sampleMetafile(int bytes) {
  std::string records;
  while (std::ssize(records) <= bytes) records += platform::makeRecord(platform::MetaFunction::lineTo, wordsOf({20, 30}));
  Picture picture = pictureFromMetafile(platform::Metafile::fromBits(platform::makeMetafile(records)).value(), {40, 30});
  picture.bounds = {-5, 0, 35, 30};
  return picture;
}

std::string logFontBytes(const char* face, int height) { return platform::LogFont{.height = height, .faceName = face}.toBytes(); }

}  // namespace

std::string FileFixture::takeErrors() {
  const std::string all = takeNotifications();
  std::string errors;
  for (int number = int(Notification::lowMemory); number <= int(Notification::lowResources); number++) {
    const std::string name = nameOf(Notification(number));
    if (all.find(name) != all.npos) errors += name;
  }
  return errors;
}

void FileFixture::fillWithEverything(int pictureBytes) {
  send(window, msg::setLeftTopMargins, {2000, 1500});
  send(window, msg::setTextArea, {9000, 20000});
  send(window, msg::setDefaultTab, 1000);
  send(engine().panes.header, msg::insertText, 0, "The header");
  send(engine().panes.footer, msg::insertText, 0, "The footer\rin two lines");
  const DocumentInfo info{.items = {"A title", {}, {}, "An author", {}, ""}};
  send(window, msg::setInfo, &info);

  Tables& own = editor().document.tables;
  const auto format = [&](const char* face, int size, int style, int color) {
    const FontEntry font = makeFontEntry({size, {.faceName = face}}, style, quarterPoints, own.page.printer);
    return CharFormat{std::uint8_t(style), std::uint8_t(color), findOrAddFont(own.fonts, font).value()};
  };
  const auto add = [&](Fragment fragment) { editor().insert(std::move(fragment), UndoKind::none); };
  const TabList stops{
      {0, 300, TabStop::firstIndent}, {0, 500, TabStop::leftIndent}, {0, 3000, TabStop::decimal}, {0, 8000, TabStop::rightIndent}};
  const ParagraphFormat indented{Alignment::justified, Spacing::oneAndAHalf,
                                 std::make_shared<const TabList>(sortedTabList(stops, own.page))};

  for (const int style : {bold, underline, italic, strikeOut, subscript, superscript}) {
    add(textFragment("words that wrap \x95\x5C ", format("Arial", 40 + style, style, style % 15)));
  }
  add(paragraphEndFragment({}, indented, {.pageBreak = true}));
  add(TestDocument::fragmentOf("price\t1,50\vafter a break\n", {}, indented));
  add(paragraphEndFragment(format("Arial", 96, 0, 0), {Alignment::centered}));
  add(objectFragment(sampleBitmap(pictureBytes), pictureRun, {}));
  add(objectFragment(sampleMetafile(pictureBytes), pictureRun, {}));
  add(paragraphEndFragment({}, {Alignment::right, Spacing::twice}));

  int id = 300;
  for (const int flags :
       {visible | showsValue, visible | showsValue | fixedWidth | editable, showsValue | multiLine, visible | alignsRight}) {
    const std::string name = "name" + std::to_string(id);
    editor().document.fields->push_back({id, name, "value"});
    add(objectFragment(Field{.flags = flags, .width = 300, .text = name}, id++, format("Courier New", 48, bold, 3)));
  }
  add(paragraphEndFragment({}, {}, {.unprinted = true}));
  add(textFragment("the end", {}));
  editor().amendCaretParagraph([&](ParagraphFormat& last) { last = indented; });
  editor().refitParagraph(text().paragraphs() - 1, [&](Paragraph& last) { last.runs.back().format = format("Arial", 80, 0, 0); });
  send(window, msg::goToStart);
}

void FileFixture::usePrinterResolution(int pixelsPerInch) {
  PrinterPage& printer = editor().document.tables.page.printer;
  printer.device.logPixelsX = printer.device.logPixelsY = pixelsPerInch;
  printer.scaleX = printer.scaleY = pixelsPerInch * 1000 / platform::screenDevice().logPixelsX;
  send(window, msg::newDocument);
}

std::string FileFixture::describeAll() const {
  std::string result = describeDocument(editor().document);
  for (const FieldEntry& entry : *editor().document.fields) {
    result += "\n" + std::to_string(entry.id) + entry.name.value_or("none") + entry.value.value_or("none");
  }
  for (const Window pane : {engine().panes.header, engine().panes.footer})
    result += "\n" + describeDocument(engineOf(pane)->editor.document);
  return result;
}

std::string FileFixture::savedBlock() const {
  std::string block;
  EXPECT_TRUE(send(window, msg::saveBlock, &block));
  return block;
}

void FileFixture::setFile(std::string_view contents) const { std::ofstream(path_, std::ios::binary) << contents; }
std::string FileFixture::fileContents() const { return platform::readFile(path_).value_or("missing"); }
std::string FileFixture::newPath() { return std::string(std::getenv("HOME")) + "/document"; }

std::string describeRuns(const Document& document, Range range) {
  std::ostringstream out;
  for (const Paragraph& paragraph : document.text.copy(range)) {
    int offset = 0;
    for (const Run& run : paragraph.runs) {
      const FontEntry& font = document.tables.fontOf(run.format);
      if (!run.endsLine()) {
        out << "[" << run.type << " " << font.face() << " " << font.size << " " << int(font.style) << " " << int(run.format.style) << " "
            << document.tables.colorOf(run.format) << "]";
      }
      describeObject(out, run);
      out << paragraph.bytes.substr(offset, run.length) << "\n";
      offset += run.length;
    }
  }
  return out.str();
}

std::string longsOf(std::initializer_list<long long> values) {
  std::string bytes;
  for (const long long value : values) ByteWriter(bytes).put(std::uint32_t(value));
  return bytes;
}

std::string versionBytes(Version version) { return bytesOf({version.build, version.minorNumber, version.majorNumber, 0}); }
std::string nativeRecord(int tag, std::string_view payload) { return wordsOf({tag, int(payload.size())}).append(payload); }

std::string nativeFile(Version version, std::string_view records) {
  const std::string revision = version < Version{1, 9} ? "" : longsOf({7});
  return nativeRecord(0xC001, longsOf({1}) + versionBytes(version) + revision).append(records) + nativeRecord(0xC002);
}

std::string nativeLine(unsigned flags, std::string_view text, std::string_view runs) {
  return nativeRecord(0xC042, wordsOf({int(flags)}).append(text)).append(runs) + nativeRecord(0xC01C);
}

std::string oldBitmapBytes() { return longsOf({0, 16, 2, 2}) + wordsOf({1, 1, 0, 0, 0xFFFF, 0}); }

std::string sampleOldDocument() {
  const auto line = [](const std::string& text) { return nativeRecord(0xC003, wordsOf({0x14}) + text); };
  const auto run = [](int packed, int color, int length) {
    return nativeRecord(0xC00A, bytesOf({0, 0, 0, 0, 0, packed, color, length, 0}));
  };
  const std::string end = nativeRecord(0xC01C);

  std::string records = nativeRecord(0xC022, wordsOf({300, 300})) + nativeRecord(0xC015, logFontBytes("Arial", -50));
  records += nativeRecord(0xC021, bytesOf({12, 0, 0, 0, 0, 0}) + "Bonn") + nativeRecord(0xC026, bytesOf({12}) + "town");
  records += line("\1Title") + nativeRecord(0xC018, bytesOf({8, 0, 0, 0, 0, 4, 0, 0}) + "note") + run(0, 0, 5) + end;
  records += line("red") + run(0x40 | bold, 1, 3) + nativeRecord(0xC019, wordsOf({1, 150, TabStop::leftIndent})) + end;
  records += line("\1\4") + nativeRecord(0xC018, bytesOf({12, 0, 0, 100, 0, 4, 0, showsValue | fixedWidth | visible}) + "city");
  records += nativeRecord(0xC01D, wordsOf({0x40, 16, 0x0102, 0, 0, 16, 2, 0, 0}) + oldBitmapBytes()) + end;
  return nativeFile({1, 8}, records);
}

Blocks sampleOlderBlocks() {
  const auto run = [](int next, int type, int packed, int color, int length) {
    return bytesOf({0, 0, next, 0, type, packed, color, length, 0});
  };
  const auto element = [](int next, int kind) { return longsOf({next}) + char(kind) + wordsOf({1, 2, 30, 40}) + std::string(9, '\0'); };

  std::string native = wordsOf({0}) + longsOf({2, 0}) + std::string(61, '\0') + '\1' + logFontBytes("Arial", -100) + std::string(122, '\0');
  native += wordsOf({6, 0, 0x94, 1, 600, TabStop::leftIndent}) + run(9, textRun, 0x40 | italic, 1, 3);
  native += run(9, pictureRun, 0, 0, 1) + wordsOf({0, 16, 0x0102, 0, 0, 16, 2, 0, 0}) + oldBitmapBytes();
  native += run(9, drawingRun, 0, 0, 1) + wordsOf({0, 25, 0x0210, 77}) + longsOf({1}) + element(1, 3) + element(0, 0);
  native += run(0, 12, 0, 0, 1) + wordsOf({0, 200, 4}) + char(visible);
  native += wordsOf({3, 0, 0x0C}) + run(0, textRun, 0, 0, 3);
  return {"one\4\5city\r\ntwo", native};
}

}  // namespace richtext
