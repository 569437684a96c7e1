// The keyboard. Each standard key message is offered to the parent first, and then handled like the engine's own message for it, which
// the parent does not see. The editing keys are the rows of one table.
#include <algorithm>
#include <iterator>
#include <optional>

#include "platform/window/input.h"
#include "platform/window/queue.h"
#include "richtext/edit/insert.h"
#include "richtext/window/editing/clipboard.h"
#include "richtext/window/editing/commands.h"
#include "richtext/window/editing/undomessages.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/input/navigation.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/caret.h"
#include "richtext/window/view/overlay.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

using namespace platform;

// Ctrl+N produces this character.
constexpr int openLineCharacter = 14;
constexpr int deleteCharacter = 127;

// The results of a character message.
constexpr int characterUsed = 0;
constexpr int characterIgnored = 1;

bool isControlCharacter(Param character) { return character < ' ' || character == deleteCharacter; }

// Returns whether characters can be changed at the caret, which is not the case while it holds a picture or a field.
bool isOnEditableText(const Engine& engine) { return engine.usable && !engine.editor.heldObject(); }

// Backspace, Tab and Enter act when they are pressed, so the character that they produce is of no further use.
void discardCharacterOfKey(const Engine& engine) {
  const std::optional<Message> next = peekMessage(engine.window, WM_CHAR, WM_CHAR, /*remove=*/false);
  if (next && isControlCharacter(next->wParam)) peekMessage(engine.window, WM_CHAR, WM_CHAR);
}

// ---- The editing keys

void onInsertKey(Engine& engine) {
  if (!engine.usable || engine.editsField) return;

  if (isShiftDown()) {
    pasteFromClipboard(engine);
  } else if (isControlDown()) {
    if (engine.editor.allowsSelection()) copyToClipboard(engine);
  } else if (!engine.editor.options.readOnly) {
    notify(engine, Notification::insertKey);
  }
}

void onDeleteKey(Engine& engine) {
  const Editor& editor = engine.editor;
  if (editor.options.readOnly) return;

  const Run* const held = editor.heldObject();
  if (!engine.usable || (held && !held->picture() && !editor.hasSelection())) return messageBeep();
  if (editor.hasSelection() || (!isShiftDown() && !isControlDown())) pressDelete(engine);
}

void onBackspaceKey(Engine& engine) {
  discardCharacterOfKey(engine);
  if (!engine.editor.options.readOnly) isOnEditableText(engine) ? pressBackspace(engine) : messageBeep();
}

void onTabKey(Engine& engine) {
  if (!engine.editsField) discardCharacterOfKey(engine);
  if (engine.editor.options.readOnly) return;

  deferNotifications(engine);
  if (isControlDown()) return tabToField(engine, /*goesForward=*/!isShiftDown());
  if (engine.editsField) return;

  isOnEditableText(engine) && !isShiftDown() ? beepIfRefused(insertTab(engine.editor)) : messageBeep();
}

void onEnterKey(Engine& engine) {
  if (engine.editsField) {
    if (!isControlDown()) endFieldEdit(engine);
    return;
  }
  if (isControlDown() && !overlayGrows(engine)) return messageBeep();

  discardCharacterOfKey(engine);
  if (engine.editor.options.readOnly) return;

  const int runType = engine.editor.runTypeAtCaret();
  if (runType == pictureRun) {
    notify(engine, Notification::pictureActivated);
  } else if (runType >= firstFieldId) {
    notify(engine, Notification::fieldActivated);
  } else if (isOnEditableText(engine)) {
    typeLineEnd(engine, isShiftDown() ? End::lineBreak : End::paragraph);
  }
}

struct EditingKey {
  int key;
  void (*press)(Engine&);
};

constexpr EditingKey editingKeys[] = {
    {VK_LEFT, pressLeft},
    {VK_RIGHT, pressRight},
    {VK_UP, [](Engine& engine) { moveCaretByLine(engine, Direction::up); }},
    {VK_DOWN, [](Engine& engine) { moveCaretByLine(engine, Direction::down); }},
    {VK_PRIOR, [](Engine& engine) { moveCaretByPage(engine, Direction::up); }},
    {VK_NEXT, [](Engine& engine) { moveCaretByPage(engine, Direction::down); }},
    {VK_HOME, pressHome},
    {VK_END, pressEnd},
    {VK_INSERT, onInsertKey},
    {VK_DELETE, onDeleteKey},
    {VK_BACK, onBackspaceKey},
    {VK_TAB, onTabKey},
    {VK_RETURN, onEnterKey},
    {VK_ESCAPE, closeFieldEdit},
};

// ---- The engine's own messages

int handleKeyDown(Engine& engine, int key, Param) {
  const auto row = std::ranges::find(editingKeys, key, &EditingKey::key);
  if (row == std::end(editingKeys)) return 0;

  row->press(engine);
  requestNotification(engine, Notification::caretMoved);
  return 0;
}

void typeAtCaret(Engine& engine, char byte) {
  typeByte(engine, byte);
  requestNotification(engine, Notification::caretMoved);

  // The caret's move is reported, but releasing the key does not report it again as settled.
  settle(engine);
  expectCaretSettled(engine, false);
}

int handleCharacter(Engine& engine, int character, Param) {
  Editor& editor = engine.editor;
  if (!engine.usable || editor.options.readOnly) {
    detailsOf(engine).wParam = character;
    return characterIgnored;
  }
  if (character == openLineCharacter && !engine.editsField) {
    beepIfRefused(isOneLineOverlay(engine) ? Outcome::refused : openLineAbove(editor));
    return characterUsed;
  }

  const auto byte = static_cast<unsigned char>(character);
  if (isControlCharacter(byte)) return characterIgnored;
  if (engine.editsField || (editor.heldObject() && editor.heldObject()->field())) {
    typeIntoField(engine, char(byte));
    return characterUsed;
  }
  if (editor.heldObject()) return editor.runTypeAtCaret() == embeddedRun ? characterUsed : characterIgnored;

  typeAtCaret(engine, char(byte));
  return characterUsed;
}

// Alt+Backspace undoes the newest step.
int handleSysKeyDown(Engine& engine, int key, Param keyData) {
  if (key == VK_BACK) {
    if (engine.hasStyle(keepsUndo) && !engine.editor.undoList.empty() && !engine.editor.options.readOnly) {
      undoSteps(engine);
      return 0;
    }
    messageBeep();
  }
  return int(defWindowProc(engine.window, WM_SYSKEYDOWN, key, keyData));
}

int handleSysKeyUp(Engine& engine, int key, Param keyData) { return int(defWindowProc(engine.window, WM_SYSKEYUP, key, keyData)); }

int handleSysCharacter(Engine& engine, int character, Param keyData) {
  return character == '\b' ? 0 : int(defWindowProc(engine.window, WM_SYSCHAR, character, keyData));
}

// ---- The standard messages

// An input method shows the text that is being composed at the caret, in the font in which it will be typed.
void placeCompositionWindow(Engine& engine) {
  settle(engine);
  const Editor& editor = engine.editor;
  const Rect caret = caretRect(engine);
  setCompositionWindow(engine.window, {caret.left, caret.top}, editor.document.tables.fontOf(editor.selection().typing).screen);
}

// Returns false if the parent has handled the key itself, or has destroyed the window.
bool offerToParent(Engine& engine, Notification notification, int key, Param keyData) {
  return notifyInput(engine, notification, key, keyData) == 0 && engine.isAlive();
}

void onKeyDown(Engine& engine, int key, Param keyData) {
  engine.userIsBusy = true;
  if (!offerToParent(engine, Notification::keyDown, key, keyData)) return;

  handleKeyDown(engine, key, keyData);
  placeCompositionWindow(engine);
}

void onKeyUp(Engine& engine, int key, Param keyData) {
  forgetGoalX(engine);
  flushNotifications(engine);
  engine.userIsBusy = false;
  notifyInput(engine, Notification::keyUp, key, keyData);
  placeCompositionWindow(engine);
}

Handler offeredKeyMessage(unsigned message, Reach reach, Notification notification, int (*handle)(Engine&, int, Param)) {
  return on(Request<int, int, Param>{message}, Guard::none, reach, [=](Engine& engine, int key, Param keyData) {
    return offerToParent(engine, notification, key, keyData) ? handle(engine, key, keyData) : 0;
  });
}

const MessageTable keyMessages{
    on(Request<void, int, Param>{WM_KEYDOWN}, Guard::none, Reach::own, onKeyDown),
    on(Request<void, int, Param>{WM_KEYUP}, Guard::none, Reach::own, onKeyUp),
    offeredKeyMessage(WM_CHAR, Reach::routedPane, Notification::character, handleCharacter),
    offeredKeyMessage(WM_SYSKEYDOWN, Reach::own, Notification::sysKeyDown, handleSysKeyDown),
    offeredKeyMessage(WM_SYSKEYUP, Reach::own, Notification::sysKeyUp, handleSysKeyUp),
    offeredKeyMessage(WM_SYSCHAR, Reach::own, Notification::sysCharacter, handleSysCharacter),

    on(msg::character, Guard::none, Reach::routedPane, handleCharacter),
    on(msg::keyDown, Guard::none, Reach::routedPane, handleKeyDown),
    on(msg::sysCharacter, Guard::none, Reach::routedPane, handleSysCharacter),
    on(msg::sysKeyDown, Guard::none, Reach::routedPane, handleSysKeyDown),
    on(msg::sysKeyUp, Guard::none, Reach::routedPane, handleSysKeyUp),
};

}  // namespace
}  // namespace richtext
