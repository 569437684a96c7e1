#pragma once
// The commands that insert a picture and change the picture at the caret. model/image.h makes a Picture from a file or from the clipboard.
// None of these commands can be undone.

#include <functional>

#include "richtext/edit/editor.h"
#include "richtext/model/image.h"

namespace richtext {

// Where an insertion leaves the caret. Before the picture, it takes hold of it.
enum class CaretSide { before, after };

// Inserts a picture as typing would insert a character, and drops all undo steps. It is refused if it would replace locked text.
Outcome insertPicture(Editor& editor, Picture picture, CaretSide side = CaretSide::before);

// Returns the picture that follows the caret, or at the end of a line the picture that precedes it, or null. The end of the text does not
// count as the end of a line. The pointer is valid until the text changes.
const Picture* pictureAtCaret(const Editor& editor);

// Lets `change` alter that picture. Returns false if there is none.
bool changePictureAtCaret(Editor& editor, const std::function<void(Picture&)>& change);

// Sets the size of the box in screen pixels. A picture that reaches below the baseline may keep doing so.
void setBoxSize(Picture& picture, Size size);

// Adapts a picture to its sizing frame, which is given in screen pixels from the top left corner of the box. A frame of the same size moves
// the picture against the baseline. At its natural size the image stays where it is, so that moving an edge inwards crops it.
void applyFrame(Picture& picture, const Rect& frame);

}  // namespace richtext
