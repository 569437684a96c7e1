#pragma once
// The data of a window's cell editor: the text being typed into the current cell, the edit window, and the open drop-down list.
//
// Only the sources in this folder use it. All other code calls the functions of celleditor.h and its neighbours. The text and the list
// belong to one cell, so celleditor.cpp resets them at the single place where the current cell changes.

#include <memory>
#include <optional>
#include <string>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/render/appearance/border.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/rows/textvalue.h"
#include "vantile/window/cellposition.h"
#include "vantile/window/editing/popup.h"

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

  // The highlight was last moved by the mouse pointer and not by typing.
  bool isHighlightedByPointer = false;

  // The owner has been asked to allow a permanent list (see dropdown.h) since the cell came into view. It is not asked again at every
  // paint.
  bool wasRequested = false;

  // The letters typed to find an entry, the entry that the cell showed before them, and the time of the last one, as from getMessageTime.
  std::string searchText{};
  std::optional<long> searchStart{};
  unsigned searchTime = 0;
};

// The progress of acceptText. The owner is notified during it and may call it again.
struct Acceptance {
  // The phase is `askingOwner` during VNN_ITEMCHANGED, and `validating` during the rest of acceptText.
  enum Phase { idle, validating, askingOwner };

  Phase phase = idle;
  EnteredItem entered{};

  // A nested call has stored the value although the owner has not decided on it yet.
  bool isStoredEarly = false;

  // The item changes only until the owner has decided, so the edit window keeps the typed text, which may have to be corrected.
  bool keepsText = false;
};

struct CellEditor {
  // The index that the current row had when the owner was last notified of it.
  long announcedRow = noRow;

  // The user has gone to the current cell, or has pressed a key in it.
  bool isUserInCell = false;

  // The user has typed a character, and has not yet pressed a key that leads elsewhere, or clicked.
  bool isUserTyping = false;

  // See mayUserChangeCell.
  bool refusesChanges = false;

  CellText text{};
  CellList list{};
  EditControl control{};
  Acceptance acceptance{};

  // The "imemode" that the current column had when it was last put in force.
  int appliedImeMode = 0;

  bool hasFocus = false;
  TrackedColumn columnBeforeReadOnly{};

  // The smallest size in pixels of the edit window and the list. VNM_SETCHARSIZE sets it.
  Size characterSize{};
};

inline CellEditor& editorOf(VnInstance& vantile) { return vantile.state.get<CellEditor>(); }

// Returns null if the Vantile has not used its editor yet.
inline const CellEditor* findEditor(const VnInstance& vantile) { return vantile.state.find<CellEditor>(); }

}  // namespace vn
