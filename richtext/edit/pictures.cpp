#include "richtext/edit/pictures.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "richtext/edit/erase.h"

namespace richtext {
namespace {

// Moves the top or the bottom edge down, or up by a negative distance. The other edge stays where it is unless the moving edge crosses the
// baseline, which the box always touches.
void moveTopEdge(Box& box, int distance) {
  box.ascent -= distance;
  if (box.ascent < 0) box.descent += std::exchange(box.ascent, 0);
}

void moveBottomEdge(Box& box, int distance) {
  // A picture that stands on the baseline goes on standing there.
  (box.descent == 0 ? box.ascent : box.descent) += distance;
  if (box.descent < 0) box.ascent += std::exchange(box.descent, 0);
}

int limitedOffset(int offset) { return std::clamp<int>(offset, INT16_MIN, INT16_MAX); }

void limitLengths(Picture& picture) {
  for (int* length : {&picture.box.width, &picture.box.ascent, &picture.box.descent}) *length = std::clamp(*length, 0, maxPictureSide);
  picture.offset = {limitedOffset(picture.offset.x), limitedOffset(picture.offset.y)};
}

}  // namespace

Outcome insertPicture(Editor& editor, Picture picture, CaretSide side) {
  const bool replaces = editor.selection().range().hasBytes() && editor.options.typingReplaces;
  if (replaces && !canDeleteSelection(editor)) return Outcome::refused;

  limitLengths(picture);
  Fragment fragment = objectFragment(std::move(picture), pictureRun, editor.selection().typing);
  if (replaces) deleteSelection(editor, UndoKind::none);
  const Range inserted = editor.insert(std::move(fragment), UndoKind::none);
  editor.undoList.clear();

  if (side == CaretSide::before) editor.moveCaret(Position{inserted.to.paragraph, inserted.to.offset - 1}, {.takesObject = true});
  return Outcome::done;
}

const Picture* pictureAtCaret(const Editor& editor) {
  const Position place = editor.byteAtCaret();
  return editor.text()[place.paragraph].runAt(place.offset).picture();
}

bool changePictureAtCaret(Editor& editor, const std::function<void(Picture&)>& change) {
  const Picture* const current = pictureAtCaret(editor);
  if (!current) return false;

  Picture changed = *current;
  change(changed);
  limitLengths(changed);

  // However small a picture becomes, it stays on its line.
  if (changed.isBehindText() && !current->isBehindText()) changed.box.width = 1;

  const Position place = editor.byteAtCaret();
  const bool isBeforePicture = place.offset == editor.selection().caret.offset && !editor.hasSelection();
  editor.alter(place.paragraph, place.paragraph, [&](Paragraph& paragraph) {
    const int index = splitRunAt(paragraph, place.offset);
    paragraph.runs[index].object = std::make_shared<const Object>(changed);
  });
  if (isBeforePicture) editor.moveCaret(place, {.takesObject = true});
  return true;
}

void setBoxSize(Picture& picture, Size size) {
  constexpr long long precision = 1000;
  Box& box = picture.box;
  const long long ratio = box.descent == 0 ? precision : box.ascent * precision / box.descent;
  box.width = size.cx;
  box.ascent = int(std::min<long long>(size.cy, size.cy * ratio / precision));
  box.descent = size.cy - box.ascent;
}

void applyFrame(Picture& picture, const Rect& frame) {
  Box& box = picture.box;
  const int height = box.ascent + box.descent;
  if (frame.width() == box.width && frame.height() == height) {
    box.ascent = std::clamp(box.ascent - frame.top, 0, height);
    box.descent = height - box.ascent;
    return;
  }

  box.width = frame.width();
  if (frame.top != 0) {
    moveTopEdge(box, frame.top);
  } else {
    moveBottomEdge(box, frame.height() - height);
  }
  if (picture.scaling == Scaling::natural) picture.offset = {picture.offset.x - frame.left, picture.offset.y - frame.top};
}

}  // namespace richtext
