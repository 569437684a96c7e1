#include "richtext/window/editing/clipboard.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/clipboard.h"
#include "richtext/edit/erase.h"
#include "richtext/edit/insert.h"
#include "richtext/edit/pictures.h"
#include "richtext/window/editing/blocktransfer.h"
#include "richtext/window/editing/clipboardview.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/overlay.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

using namespace platform;

const Picture* heldPicture(const Editor& editor) { return editor.heldObject() ? editor.heldObject()->picture() : nullptr; }

bool canCopy(Engine& engine) { return engine.editor.hasSelection() || heldPicture(engine.editor); }

bool checkSomethingSelected(Engine& engine) {
  const bool isSelected = canCopy(engine);
  if (!isSelected) notify(engine, Notification::nothingSelected);
  return isSelected;
}

bool acceptsPaste(const Engine& engine) { return engine.usable && !engine.editsField && !engine.editor.options.readOnly; }

bool canPaste(Engine& engine) {
  return acceptsPaste(engine) &&
         std::ranges::any_of(std::initializer_list<unsigned>{CF_TEXT, CF_DIB, CF_METAFILEPICT}, isClipboardFormatAvailable);
}

std::optional<Picture> pictureOnClipboard() {
  if (const std::optional<std::string> dib = getClipboardData(CF_DIB)) return pictureFromDib(*dib);

  const std::optional<std::string> bytes = getClipboardData(CF_METAFILEPICT);
  const std::optional<MetafilePict> pict = bytes ? MetafilePict::fromBytes(*bytes) : std::nullopt;
  return pict ? std::optional(pictureFromMetafilePict(*pict)) : std::nullopt;
}

Outcome pasteTextOrPicture(Editor& editor) {
  if (isClipboardFormatAvailable(CF_TEXT)) {
    const std::optional<std::string> text = textToPaste();
    if (!text) return Outcome::refused;

    const JoinedSteps joined(editor.undoList);
    if (!makeRoomForPaste(editor, UndoKind::erased)) return Outcome::refused;

    editor.chooseFontForActiveCodePage();
    insertText(editor, text->c_str());
    return Outcome::done;
  }
  std::optional<Picture> picture = pictureOnClipboard();
  return picture ? insertPicture(editor, std::move(*picture)) : Outcome::refused;
}

// Puts the copied text into the value that is being typed into a field, which has neither formats nor pictures. A field of one line takes
// the first.
Outcome pasteIntoOverlay(Engine& overlay) {
  const std::string copied = textToPaste().value_or("").c_str();
  const std::string text = isOneLineOverlay(overlay) ? copied.substr(0, copied.find_first_of("\r\n")) : copied;
  if (text.empty()) return Outcome::refused;

  insertText(overlay.editor, text);
  return Outcome::done;
}

void cutSelection(Engine& engine) {
  if (!engine.editor.options.readOnly) cutToClipboard(engine);
}

void clearSelection(Engine& engine) {
  Editor& editor = engine.editor;
  if (editor.options.readOnly || !checkSomethingSelected(engine)) return;
  beepIfRefused(editor.hasSelection() ? deleteSelection(editor) : deleteForward(editor));
}

Blocks* copySelectedBlocks(Engine& engine, Blocks* blocks) {
  if (!blocks || !checkSomethingSelected(engine)) return nullptr;

  *blocks = blocksOfSelection(engine);
  requestNotification(engine, Notification::caretMoved);
  return blocks;
}

Blocks* copyClipboardBlocks(Engine&, Blocks* blocks) {
  if (blocks) *blocks = blocksOnClipboard();
  return blocks;
}

bool insertGivenBlocks(Engine& engine, bool records, const Blocks* given) {
  if (!given) return false;

  // The parent may change its blocks when it is notified of the progress.
  const Blocks blocks = *given;
  const UndoKind kind = records ? UndoKind::inserted : UndoKind::none;
  requestNotification(engine, Notification::caretMoved);
  if (!blocks.native.empty()) return insertNativeBlocks(engine, blocks, kind);

  if (!blocks.text.empty()) insertText(engine.editor, blocks.text.c_str(), kind);
  return true;
}

const MessageTable clipboardMessages{
    on(Request<>{WM_COPY}, Guard::editable, Reach::routedPane, copyToClipboard),
    on(Request<>{WM_CUT}, Guard::editable, Reach::routedPane, cutSelection),
    on(Request<>{WM_PASTE}, Guard::none, Reach::routedPane, pasteFromClipboard),
    on(Request<>{WM_CLEAR}, Guard::editable, Reach::routedPane, clearSelection),
    on(msg::canDelete, Guard::editable, Reach::routedPane, [](Engine& engine) { return canDeleteSelection(engine.editor); }),
    on(msg::canCopy, Guard::editable, Reach::routedPane, canCopy),
    on(msg::canPaste, Guard::none, Reach::routedPane, canPaste),
    on(msg::selectedBlocks, Guard::editable, Reach::routedPane, copySelectedBlocks),
    on(msg::clipboardBlocks, Guard::none, Reach::routedPane, copyClipboardBlocks),
    on(msg::insertBlocks, Guard::editable, Reach::routedPane, insertGivenBlocks).refusedWith(true),
};

}  // namespace

void copyToClipboard(Engine& engine) {
  if (!checkSomethingSelected(engine)) return;

  const Editor& editor = engine.editor;
  requestNotification(engine, Notification::caretMoved);
  if (!editor.hasSelection()) return copyPicture(engine, *heldPicture(editor));

  copyBlocksToClipboard(engine);
  refreshClipboardView(engine);
}

void cutToClipboard(Engine& engine) {
  if (!checkSomethingSelected(engine)) return;

  Editor& editor = engine.editor;
  if (!canDeleteSelection(editor)) return beepIfRefused(Outcome::refused);

  // The parent is notified of the progress of the copy. If it changes the text or the selection then, the wrong text would be deleted.
  const Range selected = editor.selection().range();
  const long edits = editor.editCount();
  copyToClipboard(engine);
  if (editor.editCount() != edits || editor.selection().range() != selected) return;

  editor.hasSelection() ? deleteSelection(editor, UndoKind::cut) : deleteForward(editor);
}

void cutReplacedSelection(Engine& engine) {
  const Editor& editor = engine.editor;
  const bool cuts = editor.hasSelection() && editor.options.typingReplaces && editor.options.deleteKeepsClipboard;
  if (cuts && canDeleteSelection(editor)) cutToClipboard(engine);
}

void pasteFromClipboard(Engine& engine) {
  // Whoever chooses Paste in a menu while typing into a field means that text.
  if (isFieldEditSuspended(engine)) {
    engine.window.getDlgItem(overlayId).sendMessage(WM_PASTE);
    return;
  }
  if (!acceptsPaste(engine)) return;

  const Blocks blocks = blocksOnClipboard();
  if (engine.hasStyle(overlayEditor)) {
    beepIfRefused(pasteIntoOverlay(engine));
  } else if (refusesEdits(engine.editor, engine.editor.caretLine())) {
    beepIfRefused(Outcome::refused);
  } else if (blocks.native.empty()) {
    beepIfRefused(pasteTextOrPicture(engine.editor));
  } else {
    insertNativeBlocks(engine, blocks, UndoKind::inserted);
  }
  requestNotification(engine, Notification::caretMoved);
}

void copyPicture(Engine& engine, const Picture& picture) {
  std::map<unsigned, std::string> formats{{CF_METAFILEPICT, metafilePictOf(picture).toBytes()}};
  if (!picture.image->metafile()) formats[CF_DIB] = picture.image->dib();
  setClipboardData(std::move(formats));
  refreshClipboardView(engine);
}

}  // namespace richtext
