#include "richtext/window/view/sizingframe.h"

#include <algorithm>
#include <optional>

#include "platform/files/library.h"
#include "richtext/edit/pictures.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"

namespace richtext {
namespace {

// This is also the smallest size to which a frame can be dragged.
constexpr int frameHandleSize = 6;

// Where a handle lies along one axis, which is also the edge that it moves.
enum class HandleSide { start, middle, end };

struct FrameHandle {
  HandleSide x;
  HandleSide y;

  // The name of the cursor resource.
  const char* cursor;
};

// Where the handles of a small frame overlap, the earlier one is hit.
constexpr FrameHandle frameHandles[] = {
    {HandleSide::start, HandleSide::start, "14"},   {HandleSide::middle, HandleSide::start, "12"},
    {HandleSide::end, HandleSide::start, "13"},     {HandleSide::start, HandleSide::middle, "11"},
    {HandleSide::middle, HandleSide::middle, "15"}, {HandleSide::end, HandleSide::middle, "11"},
    {HandleSide::start, HandleSide::end, "13"},     {HandleSide::middle, HandleSide::end, "12"},
    {HandleSide::end, HandleSide::end, "14"},
};

struct FrameDrag {
  const FrameHandle* handle = nullptr;

  // The point that was pressed and the dragged rectangle both count from the picture's top left corner, so the view may scroll meanwhile.
  Point pressed{};
  Rect rect{};

  // These identify the picture.
  long textVersion = 0;
  Position caret{};
};

struct SizingFrameState {
  std::optional<FrameDrag> drag{};
};

// Returns null unless a drag is going on whose picture still has the frame.
FrameDrag* currentFrameDrag(Engine& engine) {
  std::optional<FrameDrag>& drag = engine.state.get<SizingFrameState>().drag;
  const Editor& editor = engine.editor;
  if (drag && (drag->textVersion != editor.text().version() || drag->caret != editor.selection().caret || !sizingFrameRect(engine)))
    drag.reset();
  return drag ? &*drag : nullptr;
}

Rect handleRect(const Rect& frame, const FrameHandle& handle) {
  const auto place = [](HandleSide side, int start, int end) {
    if (side == HandleSide::middle) return start + (end - start - frameHandleSize) / 2;
    return side == HandleSide::start ? start : end - frameHandleSize;
  };
  return Rect{0, 0, frameHandleSize, frameHandleSize}.offsetRect(place(handle.x, frame.left, frame.right),
                                                                 place(handle.y, frame.top, frame.bottom));
}

const FrameHandle* handleAt(const Rect& frame, Point point) {
  for (const FrameHandle& handle : frameHandles) {
    if (handleRect(frame, handle).ptInRect(point)) return &handle;
  }
  return nullptr;
}

// Returns the frame after its handle has moved by this distance.
Rect draggedFrame(Rect frame, const FrameHandle& handle, Size distance) {
  if (handle.x == HandleSide::middle && handle.y == HandleSide::middle) return frame.offsetRect(distance.cx, distance.cy);

  const auto moveEdge = [](HandleSide side, int& start, int& end, int length) {
    if (side == HandleSide::start) start = std::min(start + length, end - frameHandleSize);
    if (side == HandleSide::end) end = std::max(end + length, start + frameHandleSize);
  };
  moveEdge(handle.x, frame.left, frame.right, distance.cx);
  moveEdge(handle.y, frame.top, frame.bottom, distance.cy);
  return frame;
}

}  // namespace

std::optional<Rect> sizingFrameRect(const Engine& engine) {
  const Editor& editor = engine.editor;
  const Run* const held = editor.heldObject();
  if (!held || !held->picture() || editor.options.readOnly) return std::nullopt;

  // The picture may be on a hidden line.
  const Line& line = *editor.caretLine().line;
  if (line.height() == 0) return std::nullopt;

  const Box& box = held->picture()->box;
  const Point lineTop = toClient(engine.view, caretPoint(editor));
  return Rect{0, -box.ascent, box.width, box.descent}.offsetRect(lineTop.x, lineTop.y + line.ascent);
}

void paintSizingFrame(Engine& engine, Dc& dc) {
  const std::optional<Rect> frame = sizingFrameRect(engine);
  if (!frame) return;

  dc.frameRect(*frame, platform::blackBrush);
  for (const FrameHandle& handle : frameHandles) dc.fillRect(handleRect(*frame, handle).intersectRect(*frame), platform::blackBrush);

  if (const FrameDrag* drag = currentFrameDrag(engine)) {
    const Rect dragged = drag->rect.offsetRect(frame->left, frame->top);
    platform::Region outline(dragged);
    outline -= dragged.inflateRect(-1, -1);
    dc.invertRgn(outline);
  }
}

std::optional<platform::Cursor> sizingFrameCursor(Engine& engine, Point point) {
  const std::optional<Rect> frame = sizingFrameRect(engine);
  const FrameDrag* const drag = currentFrameDrag(engine);
  if (!drag && !(frame && frame->ptInRect(point))) return std::nullopt;

  const FrameHandle* const handle = drag ? drag->handle : handleAt(*frame, point);
  return handle ? platform::Cursor::loadCursor(*platform::Library::loadLibrary("kqrtc80"), handle->cursor) : platform::IDC_ARROW;
}

bool pressSizingFrame(Engine& engine, Point point) {
  const std::optional<Rect> frame = sizingFrameRect(engine);
  if (!frame || !frame->ptInRect(point)) return false;

  if (const FrameHandle* handle = handleAt(*frame, point)) {
    engine.state.get<SizingFrameState>().drag = FrameDrag{.handle = handle,
                                                          .pressed = {point.x - frame->left, point.y - frame->top},
                                                          .rect = {0, 0, frame->width(), frame->height()},
                                                          .textVersion = engine.editor.text().version(),
                                                          .caret = engine.editor.selection().caret};
    repaintView(engine);
  }
  return true;
}

bool dragSizingFrame(Engine& engine, Point point) {
  FrameDrag* const drag = currentFrameDrag(engine);
  if (!drag) return false;

  const Rect frame = *sizingFrameRect(engine);
  const Size distance{point.x - frame.left - drag->pressed.x, point.y - frame.top - drag->pressed.y};
  drag->rect = draggedFrame({0, 0, frame.width(), frame.height()}, *drag->handle, distance);
  repaintView(engine);
  return true;
}

bool releaseSizingFrame(Engine& engine) {
  const FrameDrag* const drag = currentFrameDrag(engine);
  if (!drag) return false;

  const Rect dragged = drag->rect;
  cancelSizingFrameDrag(engine);
  changePictureAtCaret(engine.editor, [&](Picture& picture) { applyFrame(picture, dragged); });
  notify(engine, Notification::objectResized);
  return true;
}

void cancelSizingFrameDrag(Engine& engine) {
  if (currentFrameDrag(engine)) repaintView(engine);
  engine.state.get<SizingFrameState>().drag.reset();
}

}  // namespace richtext
