#include "richtext/window/editing/blocktransfer.h"

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/clipboard.h"
#include "richtext/edit/erase.h"
#include "richtext/formats/blocks/blocks.h"
#include "richtext/formats/joining.h"
#include "richtext/window/files/files.h"
#include "richtext/window/notifications.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

void pasteReading(Engine& engine, Reading reading, UndoKind kind, bool movesCaretBehind) {
  Editor& editor = engine.editor;
  if (!makeRoomForPaste(editor, kind == UndoKind::none ? kind : UndoKind::erased)) return;

  const Target target = targetOf(engine, /*inserts=*/true);
  keepFormatBeforeCaret(reading.body, target);
  keepFormatBehindCaret(reading.body, target);

  // The columns beyond the end of the line become blanks before the new text.
  Position start = editor.selection().caret;
  start.offset += editor.selection().beyond;
  const bool fontTableFull = std::exchange(reading.fontTableFull, false);
  insertReading(engine, std::move(reading), kind);
  if (!movesCaretBehind) editor.moveCaret(start);
  if (fontTableFull) notify(engine, Notification::fontTableFull);
}

}  // namespace

Blocks blocksOfSelection(Engine& engine) {
  std::optional<Progress> progress;
  if (engine.redraws) progress.emplace(engine, Label::copy);

  const Editor& editor = engine.editor;
  Range range = editor.selection().range();
  if (!editor.hasSelection() && editor.heldObject()) range.to.offset++;
  return writeBlocks(editor.document, range, editor.runTypeAtCaret() == fillInRun ? BlockScope::fillInStretches : BlockScope::wholeLines);
}

bool makeRoomForPaste(Editor& editor, UndoKind kind) {
  if (isLocked(editor, editor.caretLine())) return false;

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
  if (summary.lineCount > 0 && !engine.editsField) {
    pasteReading(engine, std::move(*reading), kind, summary.isOlderForm && summary.lineCount == 1);
  }
  return true;
}

void putBlocksOnClipboard(Blocks blocks) {
  std::map<unsigned, std::string> formats{{platform::CF_OWNERDISPLAY, ""}};
  formats[platform::CF_TEXT] = std::move(blocks.text);
  formats[platform::registerClipboardFormat(nativeClipboardFormat)] = std::move(blocks.native);
  platform::setClipboardData(std::move(formats));
}

Blocks blocksOnClipboard() {
  std::optional<std::string> native = platform::getClipboardData(platform::registerClipboardFormat(nativeClipboardFormat));
  if (!native) return {};
  return {platform::getClipboardData(platform::CF_TEXT).value_or(""), std::move(*native)};
}

}  // namespace richtext
