// Opening and inserting; see files.h.
#include <algorithm>
#include <memory>
#include <utility>
#include <variant>
#include <vector>

#include "platform/files/file.h"
#include "platform/window/cursor.h"
#include "richtext/edit/formatting/paragraphs.h"
#include "richtext/edit/moves.h"
#include "richtext/formats/joining.h"
#include "richtext/model/image.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/files/files.h"
#include "richtext/window/files/newdocument.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

Section emptySectionOf(const Editor& editor) {
  return {editor.document.tables, {Paragraph{.format = editor.caretLine().paragraph->format}}};
}

std::optional<Section> emptySectionOf(Window pane) {
  const std::shared_ptr<Engine> engine = engineOf(pane);
  return engine ? std::optional(emptySectionOf(engine->editor)) : std::nullopt;
}

FieldNames rowFieldsOf(const Engine& engine) {
  const std::shared_ptr<const FieldNames>& names = engine.editor.options.rowFields;
  return names ? *names : FieldNames();
}

ReadResult runReader(Engine& engine, std::string_view bytes, const DocumentReader& read, bool inserts) {
  const DocumentState before = documentStateOf(engine);
  Target target = targetOf(engine, inserts);
  ReadResult result = ReadError::unreadable;
  {
    Progress progress(engine, Label::load);
    result = read(bytes, std::move(target), [&](int percent) { progress.update(percent); });
  }
  if (!engine.isAlive() || engine.editsField || documentStateOf(engine) != before) return ReadError::unreadable;
  return result;
}

enum class PageOfSection { used, ignored };

Range insertSection(Editor& editor, Section section, PageOfSection use, UndoKind kind) {
  const ParagraphFormat lastFormat = section.text.back().format;
  const PageSetup former = editor.document.tables.page;
  editor.document.tables = std::move(section.tables);
  PageSetup& page = editor.document.tables.page;
  if (use == PageOfSection::ignored) {
    const Length defaultTab = page.defaultTab;
    page = former;
    page.defaultTab = defaultTab;
  }

  // The text that is there must be fitted to the new page.
  if (page.width != former.width || page.defaultTab != former.defaultTab) editor.refit();

  editor.dropSelection();
  if (kind == UndoKind::none) editor.undoList.clear();
  const Range inserted = editor.insert(std::move(section.text), kind);

  if (editor.caretLine().paragraph->format != lastFormat) {
    editor.amendCaretParagraph([&](ParagraphFormat& format) { format = lastFormat; });
  }
  if (section.lastMarkFormat) {
    editor.refitParagraph(inserted.to.paragraph, [&](Paragraph& paragraph) { paragraph.runs.back().format = *section.lastMarkFormat; });
  }
  if (section.lastMarks && *section.lastMarks != Marks{}) editor.amendCaretLine([&](Marks& marks) { marks = *section.lastMarks; });
  return inserted;
}

void endPageBeforeCaret(Editor& editor) {
  const int line = editor.caretLine().number;
  if (line > 0) editor.changeMarks(line - 1, line - 1, [](Marks& marks) { marks.pageBreak = true; });
}

// Compares two runs by what the reader of a header sees in them. A bitmap and the metafile that a file has in its place are the same.
bool showsSame(const Run& a, const Run& b) {
  if (a.field() && b.field()) return a.field()->text == b.field()->text;
  if (!a.picture() || !b.picture()) return a.object == b.object;
  return a.picture()->box == b.picture()->box &&
         metafilePictOf(*a.picture()).metafile.bits() == metafilePictOf(*b.picture()).metafile.bits();
}

bool hasSameContent(const Fragment& a, const Fragment& b) {
  const auto objectsOf = [](const Paragraph& paragraph) {
    std::vector<Run> objects = paragraph.runs;
    std::erase_if(objects, [](const Run& run) { return !run.object; });
    return objects;
  };
  return std::ranges::equal(a, b, [&](const Paragraph& one, const Paragraph& other) {
    return one.bytes == other.bytes && std::ranges::equal(objectsOf(one), objectsOf(other), showsSame);
  });
}

bool hasContent(const std::optional<Section>& section) { return section && byteCount(section->text) > 0; }

// A header or footer that the pane has already is not inserted a second time. Any other one comes above that of the pane.
void insertIntoPane(Window window, std::optional<Section> section, PageOfSection use) {
  const std::shared_ptr<Engine> pane = engineOf(window);
  if (!pane || !section) return;

  Editor& editor = pane->editor;
  const Fragment nothing = emptySectionOf(editor).text;
  const Fragment own = editor.text().copy(editor.text().all());
  moveToTextStart(editor, MoveMode::move);
  if (hasSameContent(section->text, own)) {
    section = Section{.tables = std::move(section->tables), .text = nothing};
  } else if (!hasSameContent(section->text, nothing) && !hasSameContent(own, nothing)) {
    editor.insert(paragraphEndFragment(editor.selection().typing, editor.caretLine().paragraph->format), UndoKind::none);
    moveToTextStart(editor, MoveMode::move);
  }
  insertSection(editor, std::move(*section), use, UndoKind::none);
  moveToTextStart(editor, MoveMode::move);
  repaintView(*pane);
}

// Gives a pane the margins of the body, for which its text is fitted anew. That text keeps its default tab stops.
void followPageOfBody(const Engine& host, Window window) {
  const std::shared_ptr<Engine> pane = engineOf(window);
  if (!pane) return;

  Editor& editor = pane->editor;
  PageSetup& page = editor.document.tables.page;
  const PageSetup former = std::exchange(page, host.editor.document.tables.page);
  if (editor.text().end() == Position{}) return;

  page.defaultTab = former.defaultTab;
  moveRightIndents(editor, page.documentWidth() - former.documentWidth());
  editor.refit();
}

bool putOpenedDocument(Engine& engine, Reading reading) {
  const bool fontTableFull = std::exchange(reading.fontTableFull, false);
  if (!insertReading(engine, std::move(reading))) return false;

  moveToTextStart(engine.editor, MoveMode::move);
  engine.editor.modified = false;
  for (const Window window : {engine.panes.header, engine.panes.footer}) {
    if (const std::shared_ptr<Engine> pane = engineOf(window)) pane->editor.modified = false;
  }

  // The indents at the edges of the text area have moved with the page.
  requestNotification(engine, Notification::tabsChanged);
  if (fontTableFull) notify(engine, Notification::fontTableFull);
  return true;
}

}  // namespace

DocumentInput fileInput(const char* name) { return {name ? platform::readFile(name) : std::nullopt}; }

DocumentInput blockInput(const std::string* block) { return {block ? std::optional(*block) : std::nullopt, /*isBlock=*/true}; }

Target targetOf(const Engine& engine, bool inserts) {
  const Editor& editor = engine.editor;
  const Selection& selection = editor.selection();

  // A window that has no panes gets them if the document that is being read needs them.
  const auto sectionOf = [&](Window pane) {
    return pane || fieldOwnerOf(engine) != engine.window ? emptySectionOf(pane) : emptySectionOf(editor);
  };
  return {.body = emptySectionOf(editor),
          .header = sectionOf(engine.panes.header),
          .footer = sectionOf(engine.panes.footer),
          .typing = selection.typing,
          .runType = editor.runTypeAtCaret() == fillInRun ? fillInRun : textRun,
          .marks = editor.caretLine().line->marks,
          .inserts = inserts,
          .rowFields = rowFieldsOf(engine),
          .isWithinLine = editor.caretPlace().column > 0,
          .hasTextBefore = selection.caret.offset + selection.beyond > 0,
          .hasTextBehind = selection.caret.offset + 1 < editor.caretLine().paragraph->size()};
}

DocumentState documentStateOf(const Engine& engine) {
  const Source source = sourceOf(engine);
  DocumentState state{.fields = *source.body.fields};
  for (const Document* document : {&source.body, source.header, source.footer}) {
    if (!document) continue;
    state.textVersions.push_back(document->text.version());
    state.fontCounts.push_back(document->tables.fonts.size());
  }
  return state;
}

void notifyReadError(Engine& engine, ReadError error) {
  notify(engine, Notification(error));
  if (error == ReadError::fontTableFull) notify(engine, Notification::readError);
}

std::optional<Reading> readWithProgress(Engine& engine, const DocumentInput& input, const DocumentReader& read, bool inserts) {
  ReadResult result = input.bytes ? runReader(engine, *input.bytes, read, inserts) : ReadError::unreadable;
  if (Reading* const reading = std::get_if<Reading>(&result)) return std::move(*reading);

  notifyReadError(engine, std::get<ReadError>(result));
  return std::nullopt;
}

void replaceFieldTable(Engine& engine, FieldTable fields) {
  const std::shared_ptr<FieldTable> table = engine.editor.document.fields;
  const FieldTable former = std::exchange(*table, std::move(fields));
  if (former.size() <= table->size() && std::equal(former.begin(), former.end(), table->begin())) return;

  for (const std::shared_ptr<Engine>& sharer : allEngines()) {
    if (sharer->editor.document.fields != table) continue;
    sharer->editor.refit();
    sharer->window.invalidateRect();
  }
}

std::optional<Range> insertReading(Engine& engine, Reading reading, UndoKind kind) {
  FieldTable fields = *engine.editor.document.fields;
  if (!joinFields(reading, fields, rowFieldsOf(engine))) {
    notify(engine, Notification::outOfMemory);
    return std::nullopt;
  }
  replaceFieldTable(engine, std::move(fields));

  // What is inserted brings its page only into a document that has no text yet.
  const bool isEmpty = engine.editor.text().end() == Position{};
  const PageOfSection use = isEmpty && fieldOwnerOf(engine) == engine.window ? PageOfSection::used : PageOfSection::ignored;
  if (reading.body.beginsPage) endPageBeforeCaret(engine.editor);
  const Range inserted = insertSection(engine.editor, std::move(reading.body), use, kind);
  if (hasContent(reading.header) || hasContent(reading.footer)) createHiddenPanes(engine);
  if (use == PageOfSection::used && !reading.header) followPageOfBody(engine, engine.panes.header);
  if (use == PageOfSection::used && !reading.footer) followPageOfBody(engine, engine.panes.footer);
  insertIntoPane(engine.panes.header, std::move(reading.header), use);
  insertIntoPane(engine.panes.footer, std::move(reading.footer), use);

  if (reading.fontTableFull) notify(engine, Notification::fontTableFull);
  return inserted;
}

bool openDocument(Engine& engine, const DocumentInput& input, const DocumentReader& read) {
  if (!endFieldEdit(engine) || engine.editsField) return false;

  // A block that is sent to a header or a footer goes into the document that its host has prepared.
  const platform::WaitCursor waiting;
  const bool redrew = engine.redraws;
  if (!input.isBlock || fieldOwnerOf(engine) == engine.window) setUpDocument(engine);
  if (input.isBlock) engine.redraws = redrew;

  std::optional<Reading> reading = engine.usable ? readWithProgress(engine, input, read, /*inserts=*/false) : std::nullopt;
  const bool isOpen = reading && putOpenedDocument(engine, std::move(*reading));

  if (engine.redraws) endBatch(engine);
  settle(engine);
  notify(engine, Notification::documentLoaded);
  return isOpen;
}

bool insertDocument(Engine& engine, const DocumentInput& input, const DocumentReader& read) {
  if (!endFieldEdit(engine) || engine.editsField || !engine.usable) return false;

  const platform::WaitCursor waiting;
  std::optional<Reading> reading = readWithProgress(engine, input, read, /*inserts=*/true);
  if (!reading || !insertReading(engine, std::move(*reading))) return false;

  moveToTextStart(engine.editor, MoveMode::move);
  if (engine.redraws) endBatch(engine);
  return true;
}

}  // namespace richtext
