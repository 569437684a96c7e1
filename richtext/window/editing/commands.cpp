#include "richtext/window/editing/commands.h"

#include <string>
#include <utility>

#include "mbcs/mbcs.h"
#include "platform/window/input.h"
#include "richtext/edit/erase.h"
#include "richtext/edit/insert.h"
#include "richtext/window/editing/clipboard.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

struct PendingLeadByte {
  std::string byte{};
};

bool deletesToClipboard(const Editor& editor) {
  return (platform::getKeyState(platform::VK_SHIFT) < 0) == editor.options.deleteKeepsClipboard;
}

// A selection that cannot be deleted as a whole leaves the clipboard as it is.
void removeSelection(Engine& engine, bool toClipboard) {
  if (toClipboard && canDeleteSelection(engine.editor)) return cutToClipboard(engine);
  beepIfRefused(deleteSelection(engine.editor));
}

void typeOverSelection(Engine& engine, std::string_view character) {
  Editor& editor = engine.editor;
  const JoinedSteps joined(editor.undoList);
  if (editor.hasSelection() && editor.options.typingReplaces && canTypeAtCaret(editor))
    removeSelection(engine, editor.options.deleteKeepsClipboard);
  beepIfRefused(typeCharacter(editor, character));
}

void pressDeletingKey(Engine& engine, const Picture* picture, Outcome (*erase)(Editor&)) {
  Editor& editor = engine.editor;
  if (editor.hasSelection()) return removeSelection(engine, deletesToClipboard(editor));

  if (picture && deletesToClipboard(editor) && !isLocked(editor, editor.caretLine())) copyPicture(engine, *picture);
  beepIfRefused(erase(editor));
}

}  // namespace

void typeByte(Engine& engine, char byte) {
  std::string& lead = engine.state.get<PendingLeadByte>().byte;
  std::string bytes = std::exchange(lead, {}) + byte;

  // A lead byte that is not followed by a valid trail byte is dropped, for it would pair with whatever comes next in the text.
  if (mbcs::charSize(bytes, 0) < bytes.size()) bytes.erase(0, 1);
  if (mbcs::endsWithLoneLeadByte(bytes)) {
    lead = bytes;
    return;
  }
  typeOverSelection(engine, bytes);
}

void typeLineEnd(Engine& engine, End how) {
  Editor& editor = engine.editor;
  const int linesBefore = editor.text().totals().lines;
  const int heightBefore = editor.caretLine().line->height();
  const Outcome outcome = breakLine(editor, how);
  beepIfRefused(outcome);
  if (outcome != Outcome::done) return;

  // If the lines below have merely moved down by one, the parent learns of that as of a scroll.
  const bool addedOneLine = editor.text().totals().lines == linesBefore + 1;
  if (addedOneLine && engine.view.left == 0 && editor.text().previous(editor.caretLine())->line->height() == heightBefore) {
    requestNotification(engine, Notification::scrolledY);
  }
  engine.view.left = 0;
}

void pressDelete(Engine& engine) { pressDeletingKey(engine, pictureAfterCaret(engine.editor), deleteForward); }
void pressBackspace(Engine& engine) { pressDeletingKey(engine, pictureBeforeCaret(engine.editor), deleteBackward); }

}  // namespace richtext
