#include "richtext/window/editing/clipboard.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "hostapi/formats/copiedtext.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "richtext/edit/erase.h"
#include "richtext/edit/insert.h"
#include "richtext/edit/pictures.h"
#include "richtext/window/dispatch.h"
#include "richtext/window/editing/blocktransfer.h"
#include "richtext/window/editing/clipboardview.h"
#include "richtext/window/editing/commands.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/fields/overlay.h"
#include "richtext/window/notifications.h"
#include "richtext/window/settle.h"

namespace richtext {
namespace {

using namespace platform;

const Picture* heldPicture(const Editor& editor) { return editor.heldObject() ? editor.heldObject()->picture() : nullptr; }

// Returns what the field shows that looks selected because the caret holds it, or an empty string.
std::string heldFieldText(const Editor& editor) {
  const Run* const held = editor.hasSelection() ? nullptr : editor.heldObject();
  return held && held->field() ? std::string(textOfField(editor.document, *held)) : "";
}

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

    insertText(editor, text->c_str());
    return Outcome::done;
  }
  std::optional<Picture> picture = pictureOnClipboard();
  return picture ? insertPicture(editor, std::move(*picture)) : Outcome::refused;
}

// Returns the copied text as the parent wants it in the field, or else as the field takes it. Returns nullopt if it is refused.
std::optional<std::string> textToPasteIntoOverlay(Engine& overlay) {
  const std::optional<std::string> copied = textToPaste();
  const std::shared_ptr<Engine> host = engineOf(overlay.window.getParent());
  if (!copied || !host) return std::nullopt;

  const std::string text = copied->c_str();
  NotificationDetails& details = detailsOf(*host);
  details.text = text;
  details.length = int(text.size()) + 1;
  if (const auto reviewed = unpack<msg::Block>(notify(*host, Notification::fieldPasted))) return *reviewed;
  return vm::textToPasteInto({.takesLineBreaks = !isOneLineOverlay(overlay)}, text);
}

// Puts the copied text into the value that is being typed into a field, which has neither formats nor pictures.
Outcome pasteIntoOverlay(Engine& overlay) {
  const std::string reviewed = textToPasteIntoOverlay(overlay).value_or("");
  const std::string_view text = vm::withoutSurrounding(reviewed, "\r\n");
  if (text.empty()) return Outcome::refused;

  insertText(overlay.editor, text);
  return Outcome::done;
}

// The value of a field looks selected while the caret holds the field. Between names instead of values, somebody is designing the text.
bool hasSelectedValue(Engine& engine) {
  const Editor& editor = engine.editor;
  const Run* const held = editor.hasSelection() ? nullptr : editor.heldObject();
  const bool isOpen = engine.editsField || isFieldEditSuspended(engine);
  return engine.usable && !isOpen && held && held->field() && !editor.options.showsFieldNames;
}

// Opens the field as a typed blank does, which selects its text, and passes a message for the selection on to it. The parent may refuse
// that, and the user may not be allowed to edit the field.
void sendToSelectedValue(Engine& engine, unsigned message) {
  engine.window.sendMessage(WM_CHAR, ' ');
  if (engine.isAlive() && engine.editsField) engine.window.getDlgItem(overlayId).sendMessage(message);
}

// Whoever chooses a command in a menu while typing into a field means that text. Returns false if nobody does.
bool sendToSuspendedEdit(Engine& engine, unsigned message) {
  const bool isSuspended = isFieldEditSuspended(engine);
  if (isSuspended) engine.window.getDlgItem(overlayId).sendMessage(message);
  return isSuspended;
}

void cutSelection(Engine& engine) {
  if (engine.editor.options.readOnly || sendToSuspendedEdit(engine, WM_CUT)) return;
  if (!hasSelectedValue(engine)) return cutToClipboard(engine);

  // The character of Ctrl+X would reach the open field.
  discardCharacterOfKey(engine);
  sendToSelectedValue(engine, WM_CUT);
}

void clearSelection(Engine& engine) {
  Editor& editor = engine.editor;
  if (editor.options.readOnly || clearSelectedValue(engine) || !checkSomethingSelected(engine)) return;
  beepIfRefused(editor.hasSelection() ? deleteSelection(editor) : deleteForward(editor));
}

Blocks* copySelectedBlocks(Engine& engine, Blocks* blocks) {
  if (!blocks || !checkSomethingSelected(engine)) return nullptr;

  *blocks = blocksOfSelection(engine);
  mention(engine, Notification::caretMoved);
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
  mention(engine, Notification::caretMoved);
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
  if (const std::string text = heldFieldText(engine.editor); !text.empty()) {
    setClipboardData({{CF_TEXT, text}});
    return refreshClipboardView(engine);
  }
  if (!checkSomethingSelected(engine)) return;

  const Editor& editor = engine.editor;
  mention(engine, Notification::caretMoved);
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

bool clearSelectedValue(Engine& engine) {
  const bool isSelected = hasSelectedValue(engine);
  if (isSelected) sendToSelectedValue(engine, WM_CLEAR);
  return isSelected;
}

void pasteFromClipboard(Engine& engine) {
  if (sendToSuspendedEdit(engine, WM_PASTE) || !acceptsPaste(engine)) return;
  if (hasSelectedValue(engine)) {
    if (textToPaste().value_or("").empty()) return messageBeep();

    // The character of Ctrl+V would paste the text into the open field once more.
    discardCharacterOfKey(engine);
    return sendToSelectedValue(engine, WM_PASTE);
  }

  const Blocks blocks = blocksOnClipboard();
  if (engine.hasStyle(overlayEditor)) {
    beepIfRefused(pasteIntoOverlay(engine));
  } else if (isLocked(engine.editor, engine.editor.caretLine()) || isAtHiddenText(engine.editor)) {
    beepIfRefused(Outcome::refused);
  } else if (blocks.native.empty()) {
    beepIfRefused(pasteTextOrPicture(engine.editor));
  } else {
    insertNativeBlocks(engine, blocks, UndoKind::inserted);
  }
  mention(engine, Notification::caretMoved);
}

void copyPicture(Engine& engine, const Picture& picture) {
  std::map<unsigned, std::string> formats{{CF_METAFILEPICT, metafilePictOf(picture).toBytes()}};
  if (!picture.image->metafile()) formats[CF_DIB] = picture.image->dib();
  setClipboardData(std::move(formats));
  refreshClipboardView(engine);
}

}  // namespace richtext
