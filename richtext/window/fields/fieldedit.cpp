#include "richtext/window/fields/fieldedit.h"

#include <charconv>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/window/input.h"
#include "richtext/edit/fields.h"
#include "richtext/window/dispatch.h"
#include "richtext/window/fields/fieldcommands.h"
#include "richtext/window/fields/overlay.h"
#include "richtext/window/notifications.h"
#include "richtext/window/settle.h"
#include "richtext/window/view/panes.h"

namespace richtext {
namespace {

// What must be the same when a suspended edit goes on.
struct SuspendedState {
  Position caret{};
  std::optional<Position> anchor{};
  std::string text{};

  bool operator==(const SuspendedState&) const = default;
};

struct SuspendedEdit {
  SuspendedState state{};

  // The text of the edit is that of the field.
  bool isStored = false;

  // The parent has been given a new text, and may show it in another format.
  bool hasNewText = false;
};

// An edit that was stored and closed, and may go on later.
struct ClosedEdit {
  EditedOverlay overlay{};

  // The text that the field has got.
  std::string fieldText{};

  // A message for which the edit had to end came between suspendFieldEdit and resumeFieldEdit.
  bool wasSuspended = false;

  // The parent already had the text when the edit ended.
  bool wasStored = false;
};

struct FieldEdit {
  // These identify the field, because a few messages can move the caret or change the text while the edit is open.
  Position place{};
  int id = 0;

  // The parent is being asked about the text.
  bool asksParent = false;

  // The text has been stored. It must not be stored again, over a newer value, unless the user types on.
  bool isStored = false;

  // Engine::editsField is false while this is set.
  std::optional<SuspendedEdit> suspended{};

  std::optional<ClosedEdit> closed{};

  // The edit that goes on if its row comes back.
  std::optional<ClosedEdit> kept{};
};

FieldEdit& fieldEditOf(Engine& engine) { return engine.state.get<FieldEdit>(); }

bool editsNumber(const Editor& editor, const Field& field) { return editor.options.showsFieldNumbers && !(field.flags & showsValue); }

// The text of a field, divided into what the overlay gets and the further lines that a field of one line does not show.
struct EditedText {
  std::string shown{};
  std::string rest{};
};

EditedText editedTextOf(const Editor& editor, const Run& run) {
  const Field& field = *run.field();
  if (editsNumber(editor, field)) return {std::to_string(field.number)};

  const std::string text(textOfField(editor.document, run));
  const std::size_t end = field.flags & multiLine ? text.npos : text.find_first_of("\r\n");
  return end == text.npos ? EditedText{text} : EditedText{text.substr(0, end), text.substr(end)};
}

// Opens the overlay over the field that the caret holds. Returns no window if that fails.
Window openOverlay(Engine& engine, std::string_view text) {
  const Run& run = *engine.editor.heldObject();
  const Window overlay = loadOverlay(engine, run, text);
  if (!overlay) return {};

  fieldEditOf(engine) = {engine.editor.selection().caret, run.type};
  engine.editsField = true;
  revealCaret(engine);
  placeOverlay(engine);
  overlay.showWindow(platform::SW_SHOW);
  return overlay;
}

void beginFieldEdit(Engine& engine, char byte) {
  const Editor& editor = engine.editor;
  const Run& run = *editor.heldObject();
  if (engine.hasStyle(overlayEditor) || !userCanEdit(editor, *run.field())) return platform::messageBeep();

  // The text is selected, so that a typed character replaces it, and undo brings it back.
  const Window overlay = openOverlay(engine, editedTextOf(editor, run).shown);
  if (!overlay) return;

  overlay.setFocus();
  settle(engine);
  if (byte != ' ' && engine.editsField) overlay.sendMessage(platform::WM_CHAR, static_cast<unsigned char>(byte));
}

// Returns the text that the parent wants stored, or nullopt if it refuses.
std::optional<std::string> reviewedByParent(Engine& engine, std::string text) {
  if (!notify(engine, Notification::wantsFieldText)) return text;

  NotificationDetails& details = detailsOf(engine);
  details.length = int(text.size()) + 1;
  details.text = std::move(text);
  const auto reviewed = unpack<msg::Block>(notify(engine, Notification::fieldEdited));
  return reviewed ? std::optional(*reviewed) : std::nullopt;
}

void storeEditedText(Engine& engine, Position place, std::string text) {
  Editor& editor = engine.editor;
  const Run& run = *fieldRunAt(editor.text(), place);
  if (run.field()->flags & showsValue) {
    storeFieldValue(engine, run.type, std::move(text));
  } else if (editsNumber(editor, *run.field())) {
    // A text that is no number from 0 to 255 leaves the number as it is.
    auto number = std::uint8_t(run.field()->number);
    std::from_chars(text.data(), text.data() + text.size(), number);
    changeField(editor, place, [&](Field& field) { field.number = number; });
  } else {
    changeField(editor, place, [&](Field& field) { field.text = text; });
  }
}

void noteStoredText(Engine& engine) {
  fieldEditOf(engine).isStored = true;
  setOverlayUnmodified(engine);
}

// Returns whether the open edit has a text that has not been stored yet.
bool hasNewText(const Engine& engine, const FieldEdit& edit) { return !edit.isStored || isOverlayModified(engine); }

// Stores the text and leaves the edit open. Returns false if the parent refuses the text, or has not decided on it yet.
bool commitFieldEdit(Engine& engine) {
  FieldEdit& edit = fieldEditOf(engine);
  if (edit.asksParent) return false;

  const std::optional<Position> place = editedFieldPlace(engine);
  if (!place || !hasNewText(engine, edit)) return true;

  std::optional<std::string> text =
      editedOverlay(engine).text + editedTextOf(engine.editor, *fieldRunAt(engine.editor.text(), *place)).rest;
  const FieldEntry* const entry = findField(*engine.editor.document.fields, edit.id);
  engine.editor.modified |= !entry || !entry->showsRow;
  edit.asksParent = true;
  settleFormat(engine);
  text = reviewedByParent(engine, std::move(*text));
  edit.asksParent = false;

  // The parent may have cancelled the edit meanwhile.
  if (editedFieldPlace(engine) != place) return true;
  if (!text) return false;

  storeEditedText(engine, *place, std::move(*text));
  noteStoredText(engine);
  return true;
}

// ---- Suspending

std::string textOfEditedField(const Engine& engine, const FieldEdit& edit) {
  const Run* const run = fieldRunAt(engine.editor.text(), edit.place);
  return run && run->type == edit.id ? std::string(textOfField(engine.editor.document, *run)) : "";
}

SuspendedState stateOfEdit(const Engine& engine, const FieldEdit& edit) {
  const Selection& selection = engine.editor.selection();
  return {selection.caret, selection.anchor, textOfEditedField(engine, edit)};
}

bool suspendFieldEdit(Engine& engine, bool stores) {
  FieldEdit& edit = fieldEditOf(engine);
  const bool storesNewText = stores && hasNewText(engine, edit);
  if (!engine.editsField || edit.asksParent || (stores && !commitFieldEdit(engine)) || !engine.editsField) return false;

  edit.suspended = {stateOfEdit(engine, edit), stores, storesNewText};
  engine.editsField = false;
  return true;
}

void keepSuspendedEdit(Engine& engine) {
  FieldEdit& edit = fieldEditOf(engine);
  if (!edit.suspended) return;

  // A field that has got another text without the user shows a newer value, which ends the edit. Nobody can type into a hidden line either.
  const SuspendedState state = stateOfEdit(engine, edit);
  const bool isHidden = engine.editor.text().lineOf(edit.place).isHidden();
  const bool isNewer = !edit.suspended->hasNewText && state.text != edit.suspended->state.text;
  if (!isHidden && !isNewer) edit.suspended->state = state;
}

// Returns whether the text of the edit still has to be stored.
bool hasUnstoredEdit(Engine& engine) {
  const std::optional<SuspendedEdit>& suspended = fieldEditOf(engine).suspended;
  return engine.editsField || (suspended && !suspended->isStored);
}

bool endOwnFieldEdit(Engine& engine) {
  if (!hasUnstoredEdit(engine)) return true;

  FieldEdit& edit = fieldEditOf(engine);
  edit.closed = {.overlay = editedOverlay(engine), .wasSuspended = edit.suspended.has_value(), .wasStored = !hasNewText(engine, edit)};
  edit.suspended.reset();
  engine.editsField = true;
  if (!commitFieldEdit(engine)) return false;

  // The parent may show the text in another format once the edit has closed.
  closeFieldEdit(engine);
  if (edit.closed) edit.closed->fieldText = textOfEditedField(engine, edit);
  return !engine.editsField;
}

void reopenFieldEdit(Engine& engine) {
  const FieldEdit edit = fieldEditOf(engine);
  if (!edit.closed || engine.editsField || engine.preview || engine.isSplit) return;

  Editor& editor = engine.editor;
  const Run* const run = fieldRunAt(editor.text(), edit.place);
  const bool isUnchanged = run && run->type == edit.id && textOfEditedField(engine, edit) == edit.closed->fieldText;
  const bool isAtField = editor.selection().caret == edit.place && !editor.hasSelection();
  if (!isUnchanged || !isAtField || editor.options.readOnly || !userCanEdit(editor, *run->field())) return;

  // While nothing can be typed, the caret does not hold the field.
  editor.moveCaret(edit.place, {.takesObject = true});
  if (!editor.heldObject()) return;

  const bool hadFocus = platform::getFocus() == engine.window;
  const Window overlay = openOverlay(engine, edit.closed->overlay.text);
  restoreOverlay(engine, edit.closed->overlay);
  noteStoredText(engine);
  if (hadFocus) overlay.setFocus();
}

void keepClosedEdit(Engine& engine) {
  FieldEdit& edit = fieldEditOf(engine);
  edit.kept = std::exchange(edit.closed, std::nullopt);
  if (edit.kept && !edit.kept->wasStored) edit.kept.reset();
}

bool resumeKeptEdit(Engine& engine) {
  FieldEdit& edit = fieldEditOf(engine);
  if (!edit.kept || engine.editsField) return false;

  edit.closed = std::exchange(edit.kept, std::nullopt);
  const Selection former = engine.editor.selection();
  engine.editor.moveCaret(edit.place, {.takesObject = true});
  reopenFieldEdit(engine);
  if (!engine.editsField) engine.editor.restore(former);
  return engine.editsField;
}

void resumeFieldEdit(Engine& engine) {
  FieldEdit& edit = fieldEditOf(engine);
  const std::optional<SuspendedEdit> suspended = std::exchange(edit.suspended, std::nullopt);
  if (!suspended && edit.closed && edit.closed->wasSuspended) reopenFieldEdit(engine);
  if (!suspended) return;

  const SuspendedState state = stateOfEdit(engine, edit);
  engine.editsField = true;
  const bool isThere = editedFieldPlace(engine).has_value();
  if (isThere && state == suspended->state && !engine.preview && !engine.isSplit) return;

  // What the user has typed is lost only if a message has given the field another text. The parent expects the caret at the field.
  if (isThere && !suspended->isStored && state.text == suspended->state.text) {
    const Selection moved = engine.editor.selection();
    engine.editor.moveCaret(edit.place, {.takesObject = true});
    endOwnFieldEdit(engine);
    if (engine.isAlive()) engine.editor.restore(moved);
  }
  closeFieldEdit(engine);
}

// Ends the edit of a pane on behalf of another window of the document. If the text is refused, the user is taken back to it.
bool endFieldEditOfPane(Engine& host, Pane which, Window window) {
  const std::shared_ptr<Engine> pane = engineOf(window);
  if (!pane || !hasUnstoredEdit(*pane) || fieldEditOf(*pane).asksParent) return true;

  // The parent asks the host for the text, so the host must pass that question on to this pane.
  const Pane route = std::exchange(host.route, which);
  const bool ended = endOwnFieldEdit(*pane);
  if (host.route == which) host.route = route;

  if (!ended && platform::getFocus() != window.getDlgItem(overlayId)) window.setFocus();
  return ended;
}

// Returns whether a selection that goes on from the open edit into the text around it begins before the value.
bool startsSelectionBeforeValue(const Engine& engine) {
  const EditedOverlay overlay = editedOverlay(engine);
  return !overlay.text.empty() && overlay.selection.anchor.value_or(overlay.selection.caret) == Position{};
}

const MessageTable fieldEditMessages{
    on(msg::isEditingField, Guard::none, Reach::own, hasUnstoredEdit),
    on(msg::endFieldEdit, Guard::none, Reach::routedPane, [](Engine& engine, bool) { return endFieldEdit(engine); }),
    on(msg::suspendFieldEdit, Guard::none, Reach::own, suspendFieldEdit),
    on(msg::keepSuspendedEdit, Guard::none, Reach::own, keepSuspendedEdit),
    on(msg::resumeFieldEdit, Guard::none, Reach::own, resumeFieldEdit),
    on(msg::reopenFieldEdit, Guard::none, Reach::own, reopenFieldEdit),
    on(msg::forgetFieldEdit, Guard::none, Reach::own, [](Engine& engine) { fieldEditOf(engine).closed.reset(); }),
    on(msg::keepClosedEdit, Guard::none, Reach::own, keepClosedEdit),
    on(msg::resumeKeptEdit, Guard::none, Reach::own, resumeKeptEdit),
};

}  // namespace

bool userCanEdit(const Editor& editor, const Field& field) {
  if (editsNumber(editor, field)) return true;
  return (field.flags & editable) && (field.flags & visible) && !((field.flags & showsValue) && editor.options.showsFieldNames);
}

void typeIntoField(Engine& engine, char byte) {
  if (engine.editsField) {
    engine.window.getDlgItem(overlayId).sendMessage(platform::WM_CHAR, static_cast<unsigned char>(byte));
  } else {
    beginFieldEdit(engine, byte);
  }
}

bool endFieldEdit(Engine& engine) {
  if (!endOwnFieldEdit(engine)) return false;

  const std::shared_ptr<Engine> host = engineOf(fieldOwnerOf(engine));
  return !host ||
         (endFieldEditOfPane(*host, Pane::header, host->panes.header) && endFieldEditOfPane(*host, Pane::footer, host->panes.footer));
}

bool leaveField(Engine& engine, MoveMode mode) {
  const std::optional<Position> place = mode == MoveMode::extend ? editedFieldPlace(engine) : std::nullopt;
  const bool selectsFromEnd = place && !startsSelectionBeforeValue(engine);
  const bool hasEnded = endFieldEdit(engine);
  fieldEditOf(engine).closed.reset();

  Editor& editor = engine.editor;
  if (hasEnded && selectsFromEnd && editor.heldObject() && editor.selection().caret == *place)
    editor.moveCaret(Position{place->paragraph, place->offset + 1});
  return hasEnded;
}

void closeFieldEdit(Engine& engine) {
  const std::optional<Position> place = editedFieldPlace(engine);
  if (!std::exchange(engine.editsField, false)) return;

  const std::optional<std::string> ownText = place ? std::optional(fieldRunAt(engine.editor.text(), *place)->field()->text) : std::nullopt;
  const Window overlay = engine.window.getDlgItem(overlayId);
  if (platform::getFocus() == overlay) engine.window.setFocus();
  overlay.showWindow(platform::SW_HIDE);
  repaintView(engine);
  revealCaret(engine);
  if (engine.editor.options.showsFieldNumbers) return;

  NotificationDetails& details = detailsOf(engine);
  details.text = ownText;
  details.length = ownText ? int(ownText->size()) + 1 : 0;
  notify(engine, Notification::fieldEditClosed);
}

bool isFieldEditSuspended(Engine& engine) { return fieldEditOf(engine).suspended.has_value(); }

void tabToField(Engine& engine, bool goesForward) {
  const int options = editableOnly | visibleOnly | (goesForward ? int(LocateOption::forward) : 0);
  if (!engine.editsField) {
    goToNextField(engine, options);
    return;
  }
  if (!commitFieldEdit(engine) || !findNextField(engine.editor, options)) return;

  closeFieldEdit(engine);
  if (!engine.editsField && goToNextField(engine, options)) engine.window.sendMessage(platform::WM_CHAR, ' ');
}

std::optional<Position> editedFieldPlace(Engine& engine) {
  if (!engine.editsField) return std::nullopt;

  const FieldEdit& edit = fieldEditOf(engine);
  const Text& text = engine.editor.text();
  const Run* const run = text.normalize(edit.place) == edit.place ? fieldRunAt(text, edit.place) : nullptr;
  return run && run->type == edit.id ? std::optional(edit.place) : std::nullopt;
}

}  // namespace richtext
