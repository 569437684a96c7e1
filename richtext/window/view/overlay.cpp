#include "richtext/window/view/overlay.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "richtext/edit/fields.h"
#include "richtext/edit/insert.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/paint.h"

namespace richtext {
namespace {

using namespace platform;

constexpr int overlayBorder = 1;

// An overlay is this much wider than its text, which leaves room for the border and the caret.
constexpr int overlayExtraWidth = 5;

// An overlay stays this much lower than the client area of its host.
constexpr int overlayBottomGap = 4;

constexpr int maxOverlayWidth = 32000;

struct OverlayState {
  // Until a message sets these, the window's style decides.
  std::optional<bool> widens{};
  std::optional<bool> grows{};

  // The overlay never becomes smaller than the field, whose old text would show beside it.
  Size minimum{};

  // The text and the caret to which the overlay was last adapted.
  long fittedVersion = 0;
  Position fittedCaret{};
};

OverlayState& overlayStateOf(Engine& overlay) { return overlay.state.get<OverlayState>(); }

// The overlay begins this far above the line of its field.
int overhangAbove(const Line& line) { return line.ascent / 8; }

Rect rectInParent(Window window) {
  const Rect rect = window.getWindowRect();
  const Point corner = window.getParent().screenToClient({rect.left, rect.top});
  return rect.offsetRect(corner.x - rect.left, corner.y - rect.top);
}

Window overlayOf(const Engine& host) {
  if (const Window existing = host.window.getDlgItem(overlayId)) return existing;

  constexpr unsigned style = WS_CHILD | WS_CLIPSIBLINGS | WS_BORDER | overlayEditor | sharesStore;
  return createWindow({.className = overlayClass, .style = style, .parent = host.window, .id = overlayId});
}

// The document of the overlay has the field's font as its default, and wraps its lines where the field does.
void loadDocument(Editor& overlay, const Editor& host, const Run& run, std::string_view text) {
  const Field& field = *run.field();
  overlay.options.wraps = !host.options.showsFieldNumbers && (field.flags & fixedWidth) && (field.flags & multiLine);
  overlay.options.showsMarks = host.options.showsMarks;

  const Tables& hostTables = host.document.tables;
  Tables tables = newTables(hostTables.page.printer);
  tables.fonts = {hostTables.fontOf(run.format)};
  if (overlay.options.wraps) tables.page.setDocumentWidth(tables.page.xFromDevice(field.width + 1));
  overlay.reset(newDocument(overlay.options, std::move(tables)));
  insertText(overlay, text);
  overlay.select(overlay.text().end(), Position{});
}

Size fittedSize(Engine& overlay) {
  const OverlayState& state = overlayStateOf(overlay);
  const Editor& editor = overlay.editor;
  const Rect rect = overlay.window.getWindowRect();
  Size size{rect.width(), rect.height()};

  if (state.widens.value_or(overlay.hasStyle(widensToText))) {
    size.cx = std::min(std::max(widestLine(editor.document, editor.options) + overlayExtraWidth, state.minimum.cx), maxOverlayWidth);
    overlay.view.left = 0;
  }
  if (overlayGrows(overlay)) {
    const long long needed = editor.text().totals().height + overlay.view.origin.y + 2 * overlayBorder;
    const int available = overlay.window.getParent().getClientRect().height() - overlay.view.origin.y - overlayBottomGap;
    size.cy = int(std::min<long long>(std::max<long long>(needed, state.minimum.cy), std::max(available, 1)));
    overlay.view.top = 0;
  }
  return size;
}

// The view scrolls so that the caret's line moves down by `distance`, or up, but not above the top of the view.
void moveCaretLine(Engine& host, int distance) {
  host.view.top = std::min(host.view.top - distance, caretPoint(host.editor).y);
  keepViewInPlace(host);
}

const MessageTable overlayMessages{
    on(msg::overlayWidens, Guard::overlay, Reach::routedPane,
       [](Engine& overlay, bool widens) { overlayStateOf(overlay).widens = widens; }),
    on(msg::overlayGrows, Guard::overlay, Reach::routedPane, [](Engine& overlay, bool grows) { overlayStateOf(overlay).grows = grows; }),
    on(msg::moveCaretLine, Guard::none, Reach::own, moveCaretLine),
};

}  // namespace

Window loadOverlay(Engine& host, const Run& field, std::string_view text) {
  const Editor& editor = host.editor;
  const LineView caretLine = editor.caretLine();
  const Line& line = *caretLine.line;
  const TextMetrics font = metricsOn(onScreen, editor.document.tables.fontOf(field.format));
  const int fontHeight = font.ascent + font.descent;
  const int flags = field.field()->flags;

  // The first line of the overlay stands on the baseline of the field.
  const int textTop = overhangAbove(line) + line.ascent - font.ascent - raiseOf(font, field.format.style) - overlayBorder;
  const int fieldWidth = objectWidth(editor.document, editor.options, caretLine.paragraph->format, field).screen;
  const int fieldTop = topOfColumn(editor.document, editor.options, caretLine, editor.caretPlace().column);
  const Size size{std::min(fieldWidth + overlayExtraWidth, maxOverlayWidth),
                  std::max(line.height() - fieldTop + fontHeight / 4, textTop + fontHeight + 2 * overlayBorder)};

  const std::shared_ptr<Engine> overlay = engineOf(overlayOf(host));
  if (!overlay) return {};

  overlayStateOf(*overlay) = {.widens = false, .grows = false};
  overlay->window.moveWindow(0, 0, size.cx, size.cy);
  send(overlay->window, msg::setOrigin, true, {overlayBorder, textTop});

  loadDocument(overlay->editor, editor, field, text);
  overlay->view.left = 0;
  overlay->view.top = 0;
  overlayStateOf(*overlay) = {
      .widens = !field.field()->hasFixedWidth(), .grows = (flags & multiLine) && !editor.options.showsFieldNumbers, .minimum = size};
  host.state.get<CoveredField>() = {editor.selection().caret, field.type};
  return overlay->window;
}

const CoveredField& coveredFieldOf(Engine& host) { return host.state.get<CoveredField>(); }

std::optional<Position> editedFieldPlace(Engine& host) {
  if (!host.editsField) return std::nullopt;

  const CoveredField& field = coveredFieldOf(host);
  const Text& text = host.editor.text();
  const Run* const run = text.normalize(field.place) == field.place ? fieldRunAt(text, field.place) : nullptr;
  return run && run->type == field.id ? std::optional(field.place) : std::nullopt;
}

std::string overlayText(const Engine& host) {
  const std::shared_ptr<Engine> overlay = engineOf(host.window.getDlgItem(overlayId));
  return overlay ? plainText(overlay->editor.document) : std::string();
}

bool isOverlayModified(const Engine& host) {
  const std::shared_ptr<Engine> overlay = engineOf(host.window.getDlgItem(overlayId));
  return overlay && overlay->editor.modified;
}

void setOverlayUnmodified(const Engine& host) {
  if (const std::shared_ptr<Engine> overlay = engineOf(host.window.getDlgItem(overlayId))) overlay->editor.modified = false;
}

void placeOverlay(Engine& host) {
  const std::optional<Position> place = editedFieldPlace(host);
  if (!place) return;

  const Editor& editor = host.editor;
  const LineView line = editor.text().lineOf(*place);
  const int column = place->offset - line.start.offset;
  const int x = xOfColumn(editor.document, editor.options, line, column);
  const int top = topOfColumn(editor.document, editor.options, line, column);
  const Point field = toClient(host.view, {x, editor.text().before(line.number).height + top});
  const Point corner{field.x - overlayBorder, field.y - overhangAbove(*line.line)};

  const Window overlay = host.window.getDlgItem(overlayId);
  const Rect rect = rectInParent(overlay);
  if (Point{rect.left, rect.top} != corner) overlay.moveWindow(corner.x, corner.y, rect.width(), rect.height());
}

bool fitOverlayToText(Engine& overlay) {
  if (!overlay.hasStyle(overlayEditor)) return false;

  OverlayState& state = overlayStateOf(overlay);
  const long version = overlay.editor.text().version();
  const Position caret = overlay.editor.selection().caret;
  const bool textChanged = std::exchange(state.fittedVersion, version) != version;
  const bool caretMoved = std::exchange(state.fittedCaret, caret) != caret;
  if (!textChanged && !caretMoved) return false;

  const Window parent = overlay.window.getParent();
  if (textChanged) {
    const Rect rect = rectInParent(overlay.window);
    const Size size = fittedSize(overlay);
    revealCaret(overlay);
    overlay.window.moveWindow(rect.left, rect.top, size.cx, size.cy);

    const int overflow = rect.top + size.cy - parent.getClientRect().bottom;
    if (size.cy != rect.height() && overflow > 0) send(parent, msg::moveCaretLine, -overflow);
  }

  scrollToCaretColumn(overlay);
  return true;
}

// The scroll bar may have taken the field out of the view while the edit was open.
bool scrollHostToOverlay(const Engine& overlay, Engine& host) {
  const Rect rect = rectInParent(overlay.window);
  const Rect shown = viewRect(host.view);
  if (rect.bottom > shown.top && rect.top < shown.bottom) return false;

  scrollToCaretLine(host);
  return true;
}

// The host scrolls by at least a third of its width, so that it need not scroll again with every character.
bool scrollHostToOverlayCaret(const Engine& overlay, Engine& host) {
  const int x = rectInParent(overlay.window).left + overlayBorder + toClient(overlay.view, caretPoint(overlay.editor)).x;
  const Rect shown = viewRect(host.view);
  if (shown.isRectEmpty() || (x >= shown.left && x < shown.right)) return false;

  const int third = shown.width() / 3;
  host.view.left = std::max(host.view.left + (x < shown.left ? x - shown.left - third : x - shown.right + third), 0);
  keepViewInPlace(host);
  return true;
}

bool overlayGrows(Engine& overlay) {
  return overlay.hasStyle(overlayEditor) && overlayStateOf(overlay).grows.value_or(overlay.hasStyle(growsToLines));
}

bool isOneLineOverlay(Engine& engine) { return engine.hasStyle(overlayEditor) && !overlayGrows(engine); }

Param overlayBrush(Engine& host, Dc* dc) {
  struct FieldBrush {
    Brush brush = whiteBrush;
  };

  if (!host.editsField || !dc) return 0;

  const Options& options = host.editor.options;
  Brush& brush = host.state.get<FieldBrush>().brush;
  brush = !options.shadesFields ? backgroundBrush(host, *dc) : options.gray ? whiteBrush : Brush(options.fieldColor);
  return brush.handle();
}

}  // namespace richtext
