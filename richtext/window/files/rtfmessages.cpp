// The messages for RTF in files and in memory, and those with which an owner leads an import or an export through a converter window.
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "platform/window/cursor.h"
#include "richtext/formats/rtf/export/exporter.h"
#include "richtext/formats/rtf/import/importer.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/files/converter.h"
#include "richtext/window/files/files.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

// ---- Files

ReadResult readRtfFile(std::string_view bytes, Target target, const ProgressCallback& progress) {
  return rtf::readRtf(bytes, rtf::Medium::file, std::move(target), progress);
}

bool openRtfFile(Engine& engine, const char* name) { return openDocument(engine, fileInput(name), readRtfFile); }
bool insertRtfFile(Engine& engine, const char* name) { return insertDocument(engine, fileInput(name), readRtfFile); }

bool saveRtfFile(Engine& engine, int mode, const char* name) {
  const auto write = [](const Source& source) { return rtf::writeRtf(source, rtf::Medium::file); };
  return saveDocument(engine, name, mode, {.write = write, .includesPanes = true});
}

// ---- Memory

struct ReturnedRtf {
  std::string text{};
};

Document withoutRowValues(Document document) {
  document.fields = std::make_shared<FieldTable>(*document.fields);
  for (FieldEntry& entry : *document.fields) {
    if (entry.showsRow) entry.value = unsetFieldValue;
  }
  return document;
}

const std::string* rtfOfRange(Engine& engine, const Range& range, bool leavesOutRows) {
  const DocumentPages pages(engine);
  const Source shown = sourceOf(engine);
  const Document body = leavesOutRows ? withoutRowValues(shown.body) : shown.body;
  const Source source{body, shown.header, shown.footer, range};
  return &(engine.state.get<ReturnedRtf>().text = rtf::writeRtf(source, rtf::Medium::memory));
}

const std::string* rtfOfSelection(Engine& engine) {
  if (engine.editor.hasSelection()) return rtfOfRange(engine, engine.editor.selection().range(), /*leavesOutRows=*/false);

  notify(engine, Notification::nothingSelected);
  return nullptr;
}

const std::string* rtfOfText(Engine& engine, bool leavesOutRows) {
  const Range all = engine.editor.text().all();
  return all.from == all.to ? nullptr : rtfOfRange(engine, all, leavesOutRows);
}

// Returns false after notifying the parent of an error.
bool insertRtfResult(Engine& engine, ReadResult result) {
  if (Reading* const reading = std::get_if<Reading>(&result)) return insertReading(engine, std::move(*reading)).has_value();

  notifyReadError(engine, std::get<ReadError>(result));
  return false;
}

// RTF in memory ends without the end of its last paragraph. In an empty window that end gets the font of the last characters, or the font
// of the window could make their line higher than it was.
void completeLastParagraph(const Engine& engine, ReadResult& result) {
  Reading* const reading = std::get_if<Reading>(&result);
  if (!reading || engine.editor.text().end() != Position{}) return;

  Section& body = reading->body;
  const std::vector<Run>& runs = body.text.back().runs;
  if (!body.lastMarkFormat && !runs.empty()) body.lastMarkFormat = runs.back().format;
}

bool insertRtfText(Engine& engine, const std::string* text) {
  if (!text || !endFieldEdit(engine) || engine.editsField || !engine.usable) return false;

  const platform::WaitCursor waiting;
  Target target = targetOf(engine, /*inserts=*/true);
  target.header.reset();
  target.footer.reset();
  ReadResult result = rtf::readRtf(*text, rtf::Medium::memory, std::move(target), [](int) {});

  // Text that is not RTF holds nothing to insert. Callers take that from the unchanged length of the document.
  const ReadError* const error = std::get_if<ReadError>(&result);
  if (error && *error == ReadError::badRtf) return true;

  completeLastParagraph(engine, result);
  if (!insertRtfResult(engine, std::move(result))) return false;

  engine.editor.readTypingFormat();
  if (engine.redraws) endBatch(engine);
  return true;
}

// ---- Through a converter

bool exportToConverter(Engine& engine, const RtfParagraphs* request) {
  if (!request) return false;

  // The converter notifies its parent of a failure, and the parent may then change the document.
  const Document document = engine.editor.document;
  return rtf::exportParagraphs(document, document.text.all(), request->fontNumbers, [&](rtf::Write code, Param value) {
    return request->converter.sendMessage(unsigned(code), request->sink, value) != 0;
  });
}

// The importer is null outside an import.
struct ConverterImport {
  std::shared_ptr<rtf::Importer> importer{};
  Window converter{};
  DocumentState before{};
  bool hasReports = false;
};

void beginConverterImport(Engine& engine, Window converter) {
  engine.state.get<ConverterImport>() = {std::make_shared<rtf::Importer>(targetOf(engine, /*inserts=*/false)), converter,
                                         documentStateOf(engine)};
  engine.editor.options.wraps = false;
  beginBatch(engine);
}

int importConverterReport(Engine& engine, int code) {
  ConverterImport& import = engine.state.get<ConverterImport>();
  if (!import.importer) return rtf::goOn;

  const Param value = send(import.converter, converter::reportValue);
  import.hasReports = true;
  return import.importer ? import.importer->report({rtf::Report(code), value}) : rtf::stopReading;
}

void endConverterImport(Engine& engine, Pair redrawsAndWraps) {
  const ConverterImport import = std::exchange(engine.state.get<ConverterImport>(), {});
  engine.editor.options.wraps = redrawsAndWraps.y != 0;
  if (import.hasReports) {
    const bool isUnchanged = engine.usable && !engine.editsField && documentStateOf(engine) == import.before;
    insertRtfResult(engine, isUnchanged ? import.importer->finish() : ReadError::unreadable);
  }
  if (redrawsAndWraps.x != 0) {
    endBatch(engine);
  } else {
    engine.redraws = false;
  }
}

const MessageTable rtfMessages{
    on(msg::openRtf, Guard::none, Reach::own, openRtfFile),
    on(msg::insertRtfFile, Guard::none, Reach::routedPane, insertRtfFile),
    on(msg::saveRtf, Guard::none, Reach::own, saveRtfFile),
    on(msg::selectedRtf, Guard::editable, Reach::routedPane, rtfOfSelection),
    on(msg::wholeRtf, Guard::editable, Reach::routedPane, rtfOfText),
    on(msg::insertRtf, Guard::none, Reach::routedPane, insertRtfText),
    on(msg::exportParagraphs, Guard::none, Reach::own, exportToConverter),
    on(msg::beginImport, Guard::none, Reach::own, beginConverterImport),
    on(msg::importReport, Guard::none, Reach::own, importConverterReport),
    on(msg::endImport, Guard::none, Reach::own, endConverterImport),
};

}  // namespace
}  // namespace richtext
