// Reads a native document: it checks the header, hands each record to its handler, and completes the text.
#include <utility>
#include <vector>

#include "richtext/formats/joining.h"
#include "richtext/formats/svd/loader.h"
#include "richtext/formats/svd/native.h"

namespace richtext::svd {
namespace {

constexpr Version firstPresentLayout{1, 14};

struct FileHeader {
  std::int32_t lineCount = 0;
  std::optional<std::uint32_t> version{};
  std::optional<std::uint32_t> revision{};
};

std::optional<FileHeader> parseHeader(const Record& record) {
  if (record.tag == Tag::earlyHeader) return FileHeader{};

  ByteReader reader(record.payload);
  FileHeader header{.lineCount = reader.take<std::int32_t>()};
  if (reader.left() > 0) header.version = reader.take<std::uint32_t>();
  if (!reader) return std::nullopt;

  const bool hasRevision = Version::fromNumber(header.version.value_or(0)) >= Version{1, 9} && reader.left() >= sizeof(std::uint32_t);
  if (hasRevision) header.revision = reader.take<std::uint32_t>();
  return header;
}

// The handlers of one reading, indexed by tag.
class HandlerIndex {
 public:
  HandlerIndex(Version version, int options) {
    const bool isOld = version.precedes(firstPresentLayout);
    if ((options & readsOnlyFields) || !(options & skipsFields)) add(isOld ? oldFieldRecords() : presentFieldRecords());
    if (options & readsOnlyFields) return;

    add(commonTableRecords());
    add(commonLineRecords());
    add(isOld ? oldTableRecords() : presentTableRecords());
    add(isOld ? oldLineRecords() : presentLineRecords());
  }

  // Returns null for a record that is to be skipped.
  const RecordHandler* find(Tag tag) const { return indexOf(tag) < handlers_.size() ? handlers_[indexOf(tag)] : nullptr; }

 private:
  static constexpr std::size_t indexOf(Tag tag) { return std::size_t(tag) - std::size_t(Tag::earlyHeader); }

  void add(RecordTable table) {
    for (const RecordHandler& row : table) std::fill_n(handlers_.begin() + indexOf(row.tag), row.tagCount, &row);
  }

  std::vector<const RecordHandler*> handlers_ = std::vector<const RecordHandler*>(indexOf(Tag::sheet) + 1);
};

bool readRecords(RecordReader& records, Loader& loader, std::size_t statedLines, const ProgressCallback& progress) {
  const HandlerIndex handlers(loader.version, loader.options);
  while (const std::optional<Record> record = records.next()) {
    if (record->tag == Tag::end) return true;

    const RecordHandler* const handler = handlers.find(record->tag);
    if (!handler) continue;

    ByteReader payload(record->payload);
    loader.tag = record->tag;
    handler->read(loader, payload);
    if (!payload) return false;
    if (record->tag == Tag::lineEnd) progress(percentOf(loader.lineCount, statedLines));
  }
  return false;
}

// The last line of the file is joined with what stands behind the caret.
Section finishBody(Loader& loader) {
  if (loader.lineCount == 0) return loader.builder.finish();

  const Target& target = loader.target;
  StoredLine& last = loader.line;
  last.isWhole = false;
  loader.builder.add(last);
  const CharFormat markFormat = loader.builder.checked(last.runs.empty() ? CharFormat{} : last.runs.back().format);
  Section section = loader.builder.finish();

  const ParagraphFormat& atCaret = target.body.text.back().format;
  ParagraphFormat& lastFormat = section.text.back().format;
  const bool continuesCaretParagraph = target.hasTextBefore && section.text.size() == 1;
  if (continuesCaretParagraph || loader.version.precedes(firstPresentLayout)) {
    lastFormat = {atCaret.alignment, atCaret.spacing, lastFormat.tabs};
  }
  if (!lastFormat.tabs) lastFormat.tabs = atCaret.tabs;
  keepFormatBeforeCaret(section, target);
  if (target.inserts) return section;

  // The last line of a document is never hidden, but that of a saved selection may have been.
  section.lastMarks = last.marks();
  section.lastMarks->hidden = false;
  section.lastMarkFormat = markFormat;
  return section;
}

}  // namespace

Loader::Loader(Target into, Version ofFile, int readOptions)
    : target(std::move(into)),
      version(ofFile),
      options(readOptions),
      builder(std::move(target.body.tables), target.body.text.back().format),
      kinds(ofFile) {
  const platform::Device& printer = builder.tables.page.printer.device;
  printerResolution = {printer.logPixelsX, printer.logPixelsY};
  screenResolution = {platform::screenDevice().logPixelsX, platform::screenDevice().logPixelsY};
}

CharFormat Loader::mapFormat(CharFormat format) { return {format.style, mapColor(format.color), mapFont(builder, fonts, format.font)}; }

CharFormat Loader::mapPackedFormat(CharFormat format) {
  return {format.style, mapColor(format.color), addRestyledFont(builder, standardFonts[format.font], format.style)};
}

std::uint8_t Loader::mapColor(std::uint8_t color) const {
  if (!colorIndexes) return color;
  return color < colorIndexes->size() ? (*colorIndexes)[color] : 0;
}

}  // namespace richtext::svd

namespace richtext {

ReadResult readNative(std::string_view bytes, int options, Target target, const ProgressCallback& progress) {
  using svd::Tag;
  ByteReader start(bytes);
  const Tag firstTag = start.take<Tag>();
  start.take<std::uint16_t>();
  if (!start) return ReadError::unreadable;
  if (firstTag != Tag::earlyHeader && firstTag != Tag::header && firstTag != Tag::alternateHeader) return ReadError::notADocument;

  svd::RecordReader records(bytes);
  const std::optional<svd::Record> first = records.next();
  const std::optional<svd::FileHeader> header = first ? svd::parseHeader(*first) : std::nullopt;
  if (!header) return ReadError::unreadable;

  const Version version = Version::fromNumber(header->version.value_or(0));
  if (version.majorNumber > Version::fromNumber(engineVersion).majorNumber) return ReadError::tooNew;

  svd::Loader loader(std::move(target), version, options);
  DocumentInfo& info = loader.builder.tables.info;
  info.version = header->version.value_or(info.version);
  info.revision = header->revision.value_or(info.revision);

  const bool hasRecords = header->lineCount > 0 || (options & readsOnlyFields);
  if (hasRecords && !svd::readRecords(records, loader, header->lineCount, progress)) return ReadError::unreadable;

  Section body = svd::finishBody(loader);
  return Reading{.body = std::move(body),
                 .header = std::move(loader.header),
                 .footer = std::move(loader.footer),
                 .fields = std::move(loader.target.fields),
                 .fontTableFull = loader.builder.fontTableFull};
}

}  // namespace richtext
