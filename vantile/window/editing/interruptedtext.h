#pragma once
// What becomes of a text while the program takes its cell away. celleditor.h says which texts are concerned (see isTypingElsewhere).

#include <functional>

#include "vantile/record/instance.h"

namespace vn {

// Runs a move that the program makes from the current row, such as that to the next one. If a clock makes it while the user is in the
// window, he may not have asked for it.
void moveForProgram(VnInstance& vantile, const std::function<void()>& move);

// Notifies the owner of something with which the user asks for no other cell, such as a look at another window. If the program reads the
// rows again, his next key takes him back to his cell, and if his record has gone, the text for it enters no other. If the program reads
// other records altogether, so that none of the earlier ones is left, he types at once where it takes him.
void notifyWithoutCommand(VnInstance& vantile, const std::function<void()>& notifyOwner);

// A key is about to act on the current cell, which may have become so without the user. Takes him back first to the cell that he has chosen
// or into which he was typing, if its record is still there. The window shows his row again, and the next page is counted from there. The
// owner is notified as of any other move, and may refuse it. Returns false if the key must do nothing, with a beep. That is also so if it
// `addsToText` and the first part of the text has been lost.
bool returnToTypedItem(VnInstance& vantile, bool addsToText);

// Does the same for a click on another row, which the window must not scroll away from the pointer.
bool returnWithoutScrolling(VnInstance& vantile, bool addsToText);

// Returns the object of the cell in which the user has been in this row before the program took him away, or null. A program that goes back
// to his row does not name his column.
VnColumnObject* objectOfUserIn(VnInstance& vantile, long row);

// The user presses a button that deletes his row or adds one beside it. If the program has only read the rows in answer to his last
// command, he means the row that he had chosen before, and not the first one.
void meanItemChosenBefore(VnInstance& vantile);

// The user has ended his text with a key, but there is no other cell to go to. If the program reads the rows and returns to his record, the
// next text replaces this one.
void endText(VnInstance& vantile);

// Returns whether the user has clicked a record that had gone, and has done nothing else since (see ChosenCell::endClick).
bool hasLostClick(VnInstance& vantile);

// The user does something else than to work on the record of a lost click. Keys may lead on from the current cell again.
void forgiveLostClick(VnInstance& vantile);

// Returns whether the user is in his item, but the text that he has begun there has been lost.
bool hasLostText(VnInstance& vantile);

// Refuses a key that would stay in the record of the user, but acts on another one because his own has gone. He hears the first beep, and
// can then choose the current cell with such a key.
bool refuseKeyOfLostRecord(VnInstance& vantile);

// The user presses a key that moves the caret or leads to another cell. What he types next makes a text of its own, also if the last one
// has lost characters, and he goes on in a text that he has ended. He does not mean the open list with Tab and Escape, although it may have
// gone with its cell.
void noteNavigationKey(VnInstance& vantile, int key);

// The owner has replaced the row when it heard of a key, which then does nothing. What follows it must not enter the same item.
void endTextOfLostKey(VnInstance& vantile);

// The user has asked for a new row, but it has gone before he got there. What he types for it enters no other, and no key leads on from the
// current cell (see ChosenCell::endClick).
void refuseKeysForLostRow(VnInstance& vantile);

// Refuses a character that is not meant for the current cell, with a beep. The rest of the text is refused, too.
void refuseCharacter(VnInstance& vantile);

}  // namespace vn
