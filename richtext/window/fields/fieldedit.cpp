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
#include "richtext/window/fields/fieldcommands.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/overlay.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/settle.h"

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
};

struct FieldEdit {
  // The parent is being asked about the text.
  bool asksParent = false;

  // The text has been stored. It must not be stored again, over a newer value, unless the user types on.
  bool isStored = false;

  // Engine::editsField is false while this is set.
  std::optional<SuspendedEdit> suspended{};
};

FieldEdit& fieldEditOf(Engine& engine) { return engine.state.get<FieldEdit>(); }

bool editsNumber(const Editor& editor, const Field& field) { return editor.options.showsFieldNumbers && !(field.flags & showsValue); }

bool userCanEdit(const Editor& editor, const Field& field) {
  if (editsNumber(editor, field)) return true;
  return (field.flags & editable) && (field.flags & visible) && !((field.flags & showsValue) && editor.options.showsFieldNames);
}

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

void beginFieldEdit(Engine& engine, char byte) {
  const Editor& editor = engine.editor;
  const Run& run = *editor.heldObject();
  if (engine.hasStyle(overlayEditor) || !userCanEdit(editor, *run.field())) return platform::messageBeep();

  const Window overlay = loadOverlay(engine, run, byte == ' ' ? editedTextOf(editor, run).shown : "");
  if (!overlay) return;

  fieldEditOf(engine) = {};
  engine.editsField = true;
  revealCaret(engine);
  placeOverlay(engine);
  overlay.showWindow(platform::SW_SHOW);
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

// A letter does not change with the rows that it shows.
bool showsRow(const Engine& engine, int id) {
  const FieldEntry* const entry = findField(*engine.editor.document.fields, id);
  return entry && entry->showsRow;
}

// Stores the text and leaves the edit open. Returns false if the parent refuses the text, or has not decided on it yet.
bool commitFieldEdit(Engine& engine) {
  FieldEdit& edit = fieldEditOf(engine);
  if (edit.asksParent) return false;

  const std::optional<Position> place = editedFieldPlace(engine);
  if (!place || (edit.isStored && !isOverlayModified(engine))) return true;

  std::optional<std::string> text = overlayText(engine) + editedTextOf(engine.editor, *fieldRunAt(engine.editor.text(), *place)).rest;
  engine.editor.modified |= !showsRow(engine, coveredFieldOf(engine).id);
  edit.asksParent = true;
  settleFormat(engine);
  text = reviewedByParent(engine, std::move(*text));
  edit.asksParent = false;

  // The parent may have cancelled the edit meanwhile.
  if (editedFieldPlace(engine) != place) return true;
  if (!text) return false;

  storeEditedText(engine, *place, std::move(*text));
  edit.isStored = true;
  setOverlayUnmodified(engine);
  return true;
}

// ---- Suspending

SuspendedState stateOfEdit(Engine& engine) {
  const Selection& selection = engine.editor.selection();
  const CoveredField& field = coveredFieldOf(engine);
  const Run* const run = fieldRunAt(engine.editor.text(), field.place);
  const std::string text(run && run->type == field.id ? textOfField(engine.editor.document, *run) : std::string_view());
  return {selection.caret, selection.anchor, text};
}

bool suspendFieldEdit(Engine& engine, bool stores) {
  FieldEdit& edit = fieldEditOf(engine);
  if (!engine.editsField || edit.asksParent || (stores && !commitFieldEdit(engine)) || !engine.editsField) return false;

  edit.suspended = {stateOfEdit(engine), stores};
  engine.editsField = false;
  return true;
}

// Returns whether the text of the edit still has to be stored.
bool hasUnstoredEdit(Engine& engine) {
  const std::optional<SuspendedEdit>& suspended = fieldEditOf(engine).suspended;
  return engine.editsField || (suspended && !suspended->isStored);
}

bool endOwnFieldEdit(Engine& engine) {
  if (!hasUnstoredEdit(engine)) return true;

  fieldEditOf(engine).suspended.reset();
  engine.editsField = true;
  if (!commitFieldEdit(engine)) return false;

  closeFieldEdit(engine);
  return !engine.editsField;
}

void resumeFieldEdit(Engine& engine) {
  FieldEdit& edit = fieldEditOf(engine);
  const std::optional<SuspendedEdit> suspended = std::exchange(edit.suspended, std::nullopt);
  if (!suspended) return;

  const SuspendedState state = stateOfEdit(engine);
  engine.editsField = true;
  const bool isThere = editedFieldPlace(engine).has_value();
  if (isThere && state == suspended->state && !engine.preview && !engine.isSplit) return;

  // What the user has typed is lost only if a message has given the field another text. The parent expects the caret at the field.
  if (isThere && !suspended->isStored && state.text == suspended->state.text) {
    const Selection moved = engine.editor.selection();
    engine.editor.moveCaret(coveredFieldOf(engine).place, {.takesObject = true});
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

const MessageTable fieldEditMessages{
    on(msg::isEditingField, Guard::none, Reach::own, hasUnstoredEdit),
    on(msg::endFieldEdit, Guard::none, Reach::routedPane, [](Engine& engine, bool) { return endFieldEdit(engine); }),
    on(msg::suspendFieldEdit, Guard::none, Reach::own, suspendFieldEdit),
    on(msg::resumeFieldEdit, Guard::none, Reach::own, resumeFieldEdit),
};

}  // namespace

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

void closeFieldEdit(Engine& engine) {
  const std::optional<Position> place = editedFieldPlace(engine);
  if (!std::exchange(engine.editsField, false)) return;

  const std::optional<std::string> ownText = place ? std::optional(fieldRunAt(engine.editor.text(), *place)->field()->text) : std::nullopt;
  const Window overlay = engine.window.getDlgItem(overlayId);
  if (platform::getFocus() == overlay) engine.window.setFocus();
  overlay.showWindow(platform::SW_HIDE);

  // Typing at the right edge has scrolled the view, where lines that are as wide as the window would stay cut off.
  if (engine.editor.document.tables.page.ownWidth) engine.view.left = 0;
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

}  // namespace richtext
