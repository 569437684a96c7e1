#pragma once
// The cell editor of a window knows the current cell, and keeps the typed text and the drop-down list attached to it.
//
// The current cell follows its row when rows are inserted, deleted or moved, and loses its column when that object is destroyed. Every
// function here except the three queries may notify the owner, who may then change the rows or the definition, or destroy the window.

#include <memory>
#include <optional>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/rows/identifiedrow.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/cellposition.h"
#include "vantile/window/rowschange.h"
#include "vantile/window/scrolling/scroll.h"

namespace vn {

struct TypedItem;

// Returns the current cell. Its row is either noRow or a valid index, even in the middle of a change to the rows. A row can be current
// without a column object, for example in a report.
CellPosition currentCell(VnInstance& vantile);
long currentRow(VnInstance& vantile);

// Returns the current cell's rectangle in client pixels, or nullopt if the cell is not visible.
std::optional<Rect> currentCellRect(VnInstance& vantile);

// Why another cell becomes the current one: the user or the owner has chosen it, or something else requires it, such as the deletion of the
// current row.
enum class MoveCause { choice, necessity };

// Accepts the typed text and makes `wanted` the current cell. Returns false if the text is rejected, the owner refuses, the owner removes
// the cell meanwhile, or the cell cannot have the focus. The window does not scroll.
bool moveToCell(VnInstance& vantile, const CellPosition& wanted);

// Like moveToCell, but for a row, which becomes current even if none of its cells can have the focus. The column is chosen as
// focusableCellInRow does.
bool moveToRow(VnInstance& vantile, long row, VnColumnObject* preferred, MoveCause cause = MoveCause::choice);

// Like moveToRow, for a move that nobody has chosen, and that the user may not have asked for (see isTypingElsewhere).
bool moveToRowUnasked(VnInstance& vantile, long row, VnColumnObject* preferred);

// These are the two halves of a move, for callers that choose the target after the text has been stored. The first closes the list and
// accepts the text. The second asks the owner and enters exactly `target`.
bool leaveCurrentCell(VnInstance& vantile);
bool setCurrentCell(VnInstance& vantile, const CellPosition& target, MoveCause cause = MoveCause::choice);

// While this exists, the user chooses a cell with a key or a click. What he types next is meant for that cell, or for the current one if he
// stays there, although the owner may retrieve other rows as soon as it hears of the move.
class CellChoice {
 public:
  explicit CellChoice(VnInstance& vantile);
  ~CellChoice();
  CellChoice(const CellChoice&) = delete;
  CellChoice& operator=(const CellChoice&) = delete;

 private:
  const Tracked<VnInstance> vantile_;
  const bool isNested_;
};

// A cell that the user has chosen, while foreign code runs before he gets there.
class ChosenCell {
 public:
  ChosenCell(VnInstance& vantile, const CellPosition& cell);

  // The cell has gone. What the user types for it enters no other, unless he or the owner has chosen one meanwhile.
  void keep(VnInstance& vantile) const;

  // The user has pressed a key in the cell that leads on from it. If the owner has only read the rows again, he is still in the cell.
  // Returns false if the owner does not let him go back there, and the key must do nothing.
  bool returnUser(VnInstance& vantile) const;

  // The same for a key that has chosen an entry of a list, also in a form with one record.
  bool returnToCell(VnInstance& vantile) const;

  // The click on the cell is over. If the cell has gone, not even Tab or an arrow key acts on the current one, which the user does not
  // mean, until he chooses a cell or does something else (see forgiveLostClick). He knows if the owner has shown him a message.
  void endClick(VnInstance& vantile) const;

 private:
  std::shared_ptr<const TypedItem> item_{};
  const long choiceCount_;
  const long programMoveCount_;
  const long focusLossCount_;
  const bool isInCurrentRow_;
  const ScrollPosition scrollPosition_;
  const std::shared_ptr<const TypedItem> origin_;

  // The user or the owner has chosen another cell meanwhile.
  bool isReplaced(VnInstance& vantile) const;

  // The owner has shown a message or a question.
  bool hasAskedUser(VnInstance& vantile) const;
};

// The current row when the user clicks something that acts on it, while foreign code runs before it does.
class MarkedRow {
 public:
  explicit MarkedRow(VnInstance& vantile);

  // Returns the user to his cell in the row if the owner has only read the rows since, and has chosen none. Returns false if the row has
  // gone, or if the owner does not let the user go back there.
  bool returnUser(VnInstance& vantile) const;

 private:
  bool exists_;
  IdentifiedRow row_;
  TrackedColumn column_;
  ScrollPosition scrollPosition_;
  long choiceCount_;
  long programMoveCount_;
};

// Notes that the user has changed or chosen the current cell, or has opened its list.
void rememberTypedItem(VnInstance& vantile);

// Returns whether the rest of a text must not enter the current cell. That is so if the cell has become current without the user, who
// has chosen or was typing into an item that the owner or a partner has deleted, a filter has hidden, a retrieve or the query mode has
// replaced, or the owner has taken out of the tab order. It is also so in the item itself after a character
// of the text has been refused. It ends with confirmCurrentCell and with every move to another cell.
bool isTypingElsewhere(VnInstance& vantile);

// Returns whether the user is in this cell. While isTypingElsewhere is true, that can be another one than the current cell.
bool isCellOfUser(VnInstance& vantile, const CellPosition& cell);

// Refuses an arrow key or Enter that the user has meant for an open list whose record has gone (see isTypingElsewhere). Enter is the last
// one.
bool refuseKeyOfLostList(VnInstance& vantile, int key);

// Notes that the user does something else than typing, such as pressing a button. He then expects that another cell can become current.
// Without this, a change that takes the current cell away counts as one of which he does not know.
void stopTyping(VnInstance& vantile);

// The user presses a key that is no command, and works on in his cell. What the program does from now on does not answer an earlier
// command.
void workInCell(VnInstance& vantile);

// Notes that the user or the owner has chosen the current cell.
void confirmCurrentCell(VnInstance& vantile);

// Adapts the editor to a change of the rows. Only a replacement sends the user back to the first cell. The typed text survives as long as
// its row and its item do.
void updateEditorForRows(VnInstance& vantile, const RowsChange& change);

// Adapts the editor to a changed definition. If the current column has left the tab order or is hidden, the row stays current
// without a column.
void updateEditorForDefinition(VnInstance& vantile);

}  // namespace vn
