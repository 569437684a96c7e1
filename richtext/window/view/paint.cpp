#include "richtext/window/view/paint.h"

#include <algorithm>
#include <optional>

#include "richtext/layout/paint.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/scrollbars.h"
#include "richtext/window/view/sizingframe.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int maxViewExtent = 32000;
constexpr char pilcrow = '\xB6';

struct PaintState {
  Dc* otherDc = nullptr;
  std::optional<Bitmap> background{};

  // The picture that the window shows while it is frozen.
  std::optional<Bitmap> snapshot{};

  // The band that marks where something is being dragged to.
  std::optional<Rect> dragBand{};
};

PaintState& paintStateOf(Engine& engine) { return engine.state.get<PaintState>(); }

void paintBackground(Engine& engine, Dc& dc) {
  dc.fillRect(dc.getClipBox(), backgroundBrush(engine, dc));

  const std::optional<Bitmap>& picture = paintStateOf(engine).background;
  if (!picture) return;

  const Rect whole{0, 0, picture->size().cx, picture->size().cy};
  const Point corner = toClient(engine.view, {});
  dc.bitBlt(whole.offsetRect(corner.x, corner.y), *picture, whole);
}

// `corner` is the point of the Dc at which the left edge of the text area meets the top of the line.
void invertSelectedPart(Dc& dc, const Editor& editor, const LineView& line, Point corner) {
  const Range range = editor.selection().range();
  const LinePosition from = editor.text().locate(range.from);
  const LinePosition to = editor.text().locate(range.to);
  if (line.number < from.line || line.number > to.line) return;

  const int first = line.number == from.line ? from.column : 0;
  const int last = line.number == to.line ? to.column : line.columns();
  Region selected;
  for (const Rect& rect : areaOfColumns(editor.document, editor.options, line, first, last)) selected |= rect;

  if (line.columns() == 0 && line.number < to.line) {
    const FontEntry& font = editor.document.tables.fontOf(line.paragraph->runAt(line.start.offset).format);
    const int left = xOfColumn(editor.document, editor.options, line, 0);
    selected |= Rect{left, 0, left + font.screen.getCharWidth()[static_cast<unsigned char>(pilcrow)], line.line->height()};
  }
  selected.offsetRgn(corner.x, corner.y);
  dc.invertRgn(selected);
}

void paintLines(const Engine& engine, Dc& dc) {
  const Editor& editor = engine.editor;
  const Rect clip = dc.getClipBox();
  if (clip.isRectEmpty()) return;

  std::optional<LineView> line = editor.text().lineAtY(toDocument(engine.view, {0, clip.top}).y);
  Point corner = toClient(engine.view, {0, editor.text().before(line->number).height});
  for (; line && corner.y < clip.bottom; line = editor.text().next(*line)) {
    if (line->isHidden()) continue;

    paintLine(dc, editor.document, editor.options, *line, corner);
    if (editor.hasSelection()) invertSelectedPart(dc, editor, *line, corner);
    corner.y += line->line->height();
  }
}

void paintWindow(Engine& engine, Dc* given) {
  if (given) {
    given->selectClipRgn();
    return paintView(engine, *given);
  }

  Paint paint = engine.window.beginPaint();
  const PaintState& state = paintStateOf(engine);
  if (engine.preview || engine.isSplit) return;

  if (state.otherDc) {
    paintView(engine, *state.otherDc);
  } else if (engine.redraws) {
    paintView(engine, paint.dc);
  } else if (state.snapshot) {
    paint.dc.bitBlt(paint.rect, *state.snapshot, paint.rect);
  }
}

bool eraseBackground(Engine& engine, Dc* dc) {
  if (dc && engine.redraws) paintBackground(engine, *dc);
  return true;
}

void measureView(Engine& engine, Size client) {
  Viewport& view = engine.view;
  view.size = {std::max(client.cx - view.origin.x, 0), std::max(client.cy - view.origin.y, 0)};
}

// A text that was to be as wide as the view while the window had no size gets its width now.
void giveTextAWidth(Window window) {
  const std::shared_ptr<Engine> engine = engineOf(window);
  if (!engine || engine->editor.document.tables.page.width.device >= 1) return;

  PageSetup& page = engine->editor.document.tables.page;
  page.followWindow(page.xFromDevice(page.printer.toPrinterX(visibleWidth(*engine))));
  engine->editor.refit();
}

void resizeView(Engine& engine, int sizeType, SignedPair size) {
  repaintView(engine);
  if (sizeType == SIZE_MINIMIZED || std::min(size.x, size.y) <= 0 || std::max(size.x, size.y) >= maxViewExtent) return;

  // While the window had no size, the view has followed the caret line by line.
  if (engine.view.size.cy == 0) engine.view.top = 0;
  measureView(engine, {size.x, size.y});

  if (engine.preview) {
    engine.preview.moveWindow(0, 0, size.x, size.y);
  } else if (engine.isSplit) {
    arrangePanes(engine);
  } else {
    requestNotification(engine, Notification::caretMoved);
  }
  for (const Window window : {engine.window, engine.panes.header, engine.panes.footer}) giveTextAWidth(window);
}

void setViewOrigin(Engine& engine, bool, SignedPair origin) {
  const Rect client = engine.window.getClientRect();
  engine.view.origin = {origin.x, origin.y};
  measureView(engine, {client.width(), client.height()});
}

void setBackgroundPicture(Engine& engine, const Bitmap* picture) {
  paintStateOf(engine).background = picture ? std::optional(*picture) : std::nullopt;
  repaintView(engine);
}

// The band includes its right edge, and its `bottom` is its height.
void setDragBand(Engine& engine, const Rect* band) {
  paintStateOf(engine).dragBand =
      band ? std::optional(Rect{band->left, band->top, band->right + 1, band->top + band->bottom}) : std::nullopt;
  repaintView(engine);
}

void paintFromTop(Engine& engine, const Rect* part) {
  const auto paintPart = [&](Dc& dc) {
    const auto saved = dc.saveDC();
    if (part) dc.intersectClipRect(part->offsetRect(engine.view.origin.x, engine.view.origin.y));
    paintView(engine, dc);
  };
  if (Dc* const other = paintStateOf(engine).otherDc) return paintPart(*other);

  Dc own = engine.window.getDc();
  paintPart(own);
}

const MessageTable paintMessages{
    on(Request<void, Dc*>{WM_PAINT}, Guard::none, Reach::own, paintWindow),
    on(Request<bool, Dc*>{WM_ERASEBKGND}, Guard::none, Reach::own, eraseBackground),
    on(Request<void, int, SignedPair>{WM_SIZE}, Guard::none, Reach::own, resizeView),
    on(msg::setOrigin, Guard::editable, Reach::allPanes, setViewOrigin),
    on(msg::setBackground, Guard::none, Reach::routedPane, setBackgroundPicture),
    on(msg::dragBand, Guard::none, Reach::routedPane, setDragBand),
    on(msg::paintFromTop, Guard::none, Reach::routedPane, paintFromTop),
    on(msg::drawInto, Guard::none, Reach::routedPane, [](Engine& engine, Dc* dc) { paintStateOf(engine).otherDc = dc; }),
    on(msg::drawingDc, Guard::none, Reach::routedPane, [](Engine& engine) { return paintStateOf(engine).otherDc; }),
};

}  // namespace

Brush backgroundBrush(Engine& engine, Dc& dc) {
  if (engine.editor.options.gray) return ltGrayBrush;

  const Param chosen = engine.window.getParent().sendMessage(WM_CTLCOLORMSGBOX, param(&dc), engine.window.id());
  return chosen ? Brush::fromHandle(chosen) : whiteBrush;
}

void paintView(Engine& engine, Dc& dc) {
  const auto saved = dc.saveDC();
  paintBackground(engine, dc);

  dc.intersectClipRect(viewRect(engine.view));
  paintLines(engine, dc);
  paintSizingFrame(engine, dc);

  constexpr Color halfTone = 0x808080;
  if (const std::optional<Rect>& band = paintStateOf(engine).dragBand)
    dc.invertRgn(Region(band->offsetRect(engine.view.origin.x, engine.view.origin.y)), halfTone);
  paintThumbTip(engine, dc);
}

void invalidateView(Engine& engine) {
  if (Dc* const other = paintStateOf(engine).otherDc) return paintView(engine, *other);
  engine.window.invalidateRect(std::nullopt, /*erase=*/false);
}

void takeSnapshot(Engine& engine) {
  const Rect client = engine.window.getClientRect();
  Bitmap picture(client.width(), client.height());
  Dc dc(picture);
  paintView(engine, dc);
  paintStateOf(engine).snapshot = std::move(picture);
}

void dropSnapshot(Engine& engine) { paintStateOf(engine).snapshot.reset(); }

bool drawsIntoOtherDc(Engine& engine) { return paintStateOf(engine).otherDc != nullptr; }

}  // namespace richtext
