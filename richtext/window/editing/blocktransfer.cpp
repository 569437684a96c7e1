#include "richtext/window/editing/blocktransfer.h"

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/clipboard.h"
#include "richtext/edit/erase.h"
#include "richtext/edit/fillin.h"
#include "richtext/formats/blocks/blocks.h"
#include "richtext/formats/joining.h"
#include "richtext/window/files/files.h"
#include "richtext/window/notifications.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

void pasteReading(Engine& engine, Reading reading, UndoKind kind, bool movesCaretBehind) {
  Editor& editor = engine.editor;
  const JoinedSteps joined(editor.undoList);
  if (!makeRoomForPaste(editor, kind == UndoKind::none ? kind : UndoKind::erased)) return;

  const Target target = targetOf(engine, /*inserts=*/true);
  keepFormatBeforeCaret(reading.body, target);
  keepFormatBehindCaret(reading.body, target);

  // The columns beyond the end of the line become blanks before the new text.
  Position start = editor.selection().caret;
  start.offset += editor.selection().beyond;
  const bool fontTableFull = std::exchange(reading.fontTableFull, false);
  if (!insertReading(engine, std::move(reading), kind)) return;
  if (!movesCaretBehind) editor.moveCaret(start);
  if (fontTableFull) notify(engine, Notification::fontTableFull);
}

// Returns the selection, or else the place of the object that the caret holds.
Range copiedRange(const Editor& editor) {
  Range range = editor.selection().range();
  if (!editor.hasSelection() && editor.heldObject()) range.to.offset++;
  return range;
}

// They receive what the user sees, in UTF-8. The marks of fill-in stretches belong to their form.
std::string textForOtherPrograms(const Editor& editor) {
  std::string text =
      editor.hasSelection() ? selectedShownText(editor) : shownPlainText(editor.document, editor.options, copiedRange(editor));
  std::erase_if(text, [](char byte) { return byte == fillInStartByte || byte == fillInEndByte; });
  return text;
}

}  // namespace

Blocks blocksOfSelection(Engine& engine) {
  std::optional<Progress> progress;
  if (engine.redraws) progress.emplace(engine, Label::copy);

  const Editor& editor = engine.editor;
  return writeBlocks(editor.document, copiedRange(editor),
                     editor.runTypeAtCaret() == fillInRun ? BlockScope::fillInStretches : BlockScope::wholeLines);
}

bool makeRoomForPaste(Editor& editor, UndoKind kind) {
  if (refusesEdits(editor, editor.caretLine())) return false;

  // A deletion that stops at a locked line may leave the caret there.
  if (editor.hasSelection()) deleteSelection(editor, kind);
  return !isLocked(editor, editor.caretLine());
}

bool insertNativeBlocks(Engine& engine, const Blocks& blocks, UndoKind kind) {
  const BlockSummary summary = summaryOfBlock(blocks.native);
  std::optional<Progress> progress;
  if (engine.redraws && summary.lineCount > 1) progress.emplace(engine, Label::insert);

  std::optional<Reading> reading = readBlocks(blocks, targetOf(engine, /*inserts=*/true));
  if (!reading) {
    notify(engine, Notification::outOfMemory);
    return false;
  }
  if (summary.lineCount == 0 || engine.editsField) return true;

  const bool bringsField = !reading->fields.empty();
  pasteReading(engine, std::move(*reading), kind, summary.isOlderForm && summary.lineCount == 1);
  if (bringsField && engine.isAlive()) notify(engine, Notification::fieldInserted);
  return true;
}

void copyBlocksToClipboard(Engine& engine) {
  Blocks blocks = blocksOfSelection(engine);

  std::map<unsigned, std::string> formats{{platform::CF_OWNERDISPLAY, ""}};
  formats[platform::registerClipboardFormat(textClipboardFormat)] = std::move(blocks.text);
  formats[platform::registerClipboardFormat(nativeClipboardFormat)] = std::move(blocks.native);
  platform::setClipboardUtf8(textForOtherPrograms(engine.editor), std::move(formats));
}

Blocks blocksOnClipboard() {
  std::optional<std::string> native = platform::getClipboardData(platform::registerClipboardFormat(nativeClipboardFormat));
  if (!native) return {};

  // An application may have put the two blocks there itself, with the text only as CF_TEXT.
  std::optional<std::string> text = platform::getClipboardData(platform::registerClipboardFormat(textClipboardFormat));
  if (!text) text = platform::getClipboardData(platform::CF_TEXT);
  return {text.value_or(""), std::move(*native)};
}

}  // namespace richtext
