#pragma once
// The data of a window's cell editor: where the user is, the text being typed there, and the open drop-down list.
//
// Only the sources in this folder use it. All other code calls the functions of celleditor.h and its neighbours. The text and the list
// belong to one cell, so celleditor.cpp resets them at the single place where the current cell changes.

#include <memory>
#include <optional>
#include <string>

#include "hostapi/masks/maskedit.h"
#include "platform/controls/prefixsearch.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/render/border.h"
#include "vantile/rows/identifiedrow.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/textvalue.h"
#include "vantile/rows/validation.h"
#include "vantile/window/editing/cellposition.h"
#include "vantile/window/editing/popup.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

// The control id of the edit window and of the drop-down list.
inline constexpr int cellControlId = 10;

// Describes the edit window that a cell needs. Cells with equal descriptions reuse the same window.
struct EditWindowSpec {
  std::string className{};  // Empty if the cell has no edit window
  unsigned style = 0;
  unsigned exStyle = 0;

  // An edit mask control takes the settings of its column object when it is created, so it serves only that object. Another object can show
  // the same column in another mask.
  const VnColumnObject* maskedObject = nullptr;

  bool operator==(const EditWindowSpec&) const = default;
};

// The colors in which the edit window and the drop-down list display the current cell.
struct CellColors {
  Color text = 0;
  Color background = 0;

  bool operator==(const CellColors&) const = default;
};

// The child window in which the user types.
struct EditControl {
  Window window{};
  EditWindowSpec spec{};

  // The version of the definition for which the window was created.
  long definitionVersion = 0;

  // The Font::handle that the window was last given, or nullopt if it has not been given one.
  std::optional<Param> font{};

  CellColors colors{};  // When the window was last placed

  // The margins that the window was last given.
  TextPadding textPadding{};
};

// The caret and the selection of an edit window, together with the text that they refer to.
struct EditSelection {
  std::string text{};
  int begin = 0;
  int end = 0;

  explicit EditSelection(Window window);

  bool selectsAll() const { return begin == 0 && end == int(text.size()); }

  // Returns where `position` is in another text that may be the same value in another format.
  int positionIn(const std::string& other, int position) const;

  // Does nothing if the text was empty.
  void restoreIn(Window window) const;
};

// What an edit window shows, with the caret.
struct InterruptedTyping {
  EditSelection selection;

  // Null if the window is no edit mask.
  std::shared_ptr<const vm::MaskTyping> masked;

  explicit InterruptedTyping(Window window);
};

// The item that the user has chosen, into which he is typing, or whose list he has opened.
struct TypedItem {
  TrackedRow row{};
  int column = 0;  // 0 if the program has chosen the cell, and the user has done nothing since

  // The record of the row. A retrieve replaces the row, but the record may still be there. This is null once the owner has not let the user
  // go back to it.
  std::shared_ptr<const IdentifiedRow> record{};

  // The user has begun to type, or has opened the list.
  bool isBegun = false;

  // A character has been refused, without which the rest would make another text. It is refused, too, until the user presses a key that
  // ends the text or chooses a cell.
  bool lacksCharacters = false;

  // What the edit window showed when other rows have replaced that of the item.
  std::shared_ptr<const InterruptedTyping> interrupted{};

  // Where the window was scrolled to then.
  std::optional<ScrollPosition> scrollPosition{};

  // The letters with which the user was choosing an entry then.
  platform::PrefixSearch listSearch{};

  // The last key or click was a command. In answer to it, the program may take the user to another cell.
  bool expectsAnswer = false;

  // The item that the user had chosen before the program has read the rows in answer to a command, and he has chosen none since.
  std::shared_ptr<const TypedItem> chosenBefore{};

  // The user was typing in query mode.
  bool isCriterion = false;

  // A clock has gone on to another row, and the user is not taken back.
  bool isLeftBehind = false;

  // The arrow keys and Enter are meant for the open list.
  bool isListOpen = false;

  // The user has ended the text with a key, and has stayed only because there is no other cell.
  bool isEnded = false;

  // The user has clicked the item or has asked for a new row, but the record had gone (see ChosenCell::endClick and refuseKeysForLostRow).
  bool isClickLost = false;
};

// The text of a cell that has lost the focus while nothing can be edited.
struct InterruptedText {
  TrackedRow row{};
  TrackedColumn column{};

  // The valueKey of the item.
  std::string itemKey{};

  // Nullopt if the cell has no edit window.
  std::optional<InterruptedTyping> typing{};

  // The user has typed on meanwhile. Without these characters, the following ones would make another text.
  bool lacksCharacters = false;
};

// The text of the current cell.
struct CellText {
  // The user has changed the text, and it has been neither accepted nor discarded.
  bool isEdited = false;

  // The item as it was put into the edit window, or nullopt if the window has yet to be filled for this cell.
  std::optional<ShownItem> loaded{};

  // The window has a text that was typed, and no longer counts.
  bool isOutdated = false;

  // The value of the list entry whose text the edit window holds, until the user types. Several entries may have the same text.
  std::optional<std::string> chosenValue{};
};

// The drop-down list of the current cell.
struct CellList {
  std::shared_ptr<Popup> popup{};  // Null while the list is closed

  // The entry that the user has chosen last. The list may have changed since.
  std::optional<long> chosenEntry{};

  // The item as it was before the user has chosen the first entry.
  std::optional<EnteredItem> itemBeforeChoice{};

  // The highlight was last moved by the mouse pointer and not by typing.
  bool isHighlightedByPointer = false;

  // The owner has been asked to allow a permanent list (see dropdown.h) since the cell came into view. It is not asked again at every
  // paint.
  bool wasRequested = false;

  platform::PrefixSearch search{};

  // In query mode, the user has begun a comparison, which the list does not take. What is typed behind it must not count as the value
  // itself.
  bool hasRefusedComparison = false;
};

// The progress of acceptText. The owner is notified during it and may call it again.
struct Acceptance {
  // The phase is `askingOwner` during VNN_ITEMCHANGED, and `validating` during the rest of acceptText.
  enum Phase { idle, validating, askingOwner };

  Phase phase = idle;
  EnteredItem entered{};

  // The item that gets the value.
  TrackedRow row{};
  int column = 0;

  // The innermost modal window that was open when the owner was notified.
  platform::Window modalBefore{};

  // A nested call has stored a value in the item although the owner has not decided on it yet.
  bool isStoredEarly = false;

  // The item changes only for the time until the owner has decided, so the edit window keeps the typed text, which may have to be
  // corrected.
  bool keepsText = false;
};

struct CellEditor {
  TrackedRow row{};
  TrackedColumn column{};

  // The index that the current row had when the owner was last notified of it.
  long announcedRow = noRow;

  // While this is another item than that of the current cell, the keys are not meant for the cell.
  TypedItem typedItem{};

  // See CellChoice.
  bool isUserChoosing = false;

  // How often the user or the owner has chosen a cell.
  long choiceCount = 0;

  // How often the owner has moved the user, for example to the first row, also if he was there already.
  long programMoveCount = 0;

  // How often the window has lost the focus.
  long focusLossCount = 0;

  CellText text{};
  CellList list{};
  EditControl control{};
  Acceptance acceptance{};

  // The "imemode" that the current column had when it was last put in force.
  int appliedImeMode = 0;

  bool hasFocus = false;
  bool isReadOnly = false;

  // The cell to which the focus returns when the window is no longer read-only.
  std::optional<InterruptedText> textBeforeReadOnly{};

  // The smallest size in pixels of the edit window and the list. VNM_SETCHARSIZE sets it.
  Size characterSize{};
};

inline CellEditor& editorOf(VnInstance& vantile) { return vantile.state.get<CellEditor>(); }

// Returns null if the Vantile has not used its editor yet.
inline const CellEditor* findEditor(const VnInstance& vantile) { return vantile.state.find<CellEditor>(); }

}  // namespace vn
