#include "richtext/window/view/settle.h"

#include <algorithm>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <utility>

#include "mbcs/mbcs.h"
#include "richtext/model/tabs.h"
#include "richtext/window/notifications.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/caret.h"
#include "richtext/window/view/geometry.h"
#include "richtext/window/view/overlay.h"
#include "richtext/window/view/paint.h"
#include "richtext/window/view/scrollbars.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

// Everything that decides what the window shows.
struct Appearance {
  long textVersion = -1;
  long editCount = 0;
  Selection selection{};
  Options options{};
  Viewport view{};
  bool modified = false;
  bool redraws = true;

  bool operator==(const Appearance&) const = default;
};

Appearance appearanceOf(const Engine& engine) {
  const Editor& editor = engine.editor;
  return {editor.text().version(), editor.editCount(), editor.selection(), editor.options, engine.view, editor.modified, engine.redraws};
}

// The format at the caret, in the terms in which changes are reported.
struct CaretFormat {
  std::string face{};
  int size = 0;
  int fontStyle = 0;
  int style = 0;
  int color = 0;
  int runType = textRun;
  ParagraphFormat paragraph{};
};

CaretFormat caretFormatOf(const Editor& editor) {
  const CharFormat typing = editor.selection().typing;
  const FontEntry& font = editor.document.tables.fontOf(typing);
  return {font.face(), font.size, font.style, typing.style, typing.color, editor.runTypeAtCaret(), editor.paragraphFormat()};
}

struct CaretStatus {
  LinePosition place{};
  int page = 0;

  bool operator==(const CaretStatus&) const = default;
};

struct SettleState {
  // What the window shows, and what the parent was last told.
  Appearance shown{};
  std::optional<CaretFormat> reportedFormat{};
  CaretStatus reportedCaret{};
  std::string reportedField{};
  long long reportedTop = 0;
  int reportedLeft = 0;

  // The notifications that go out with the next flush.
  std::set<Notification> held{};

  // The number of messages to this window that are being handled.
  int depth = 0;
};

SettleState& settleStateOf(Engine& engine) { return engine.state.get<SettleState>(); }

class NestedMessage {
 public:
  explicit NestedMessage(SettleState& state) : state_(state) { state_.depth++; }
  ~NestedMessage() { state_.depth--; }
  NestedMessage(const NestedMessage&) = delete;

 private:
  SettleState& state_;
};

// ---- The view

// Fits an overlay to its text, and has the host scroll to what is being typed. When the host is settled, the overlay moves with its view.
void updateOverlay(Engine& overlay) {
  if (!fitOverlayToText(overlay)) return;

  const std::shared_ptr<Engine> host = engineOf(overlay.window.getParent());
  if (!host || !host->editsField) return;
  if (scrollHostToOverlay(overlay, *host)) settle(*host);
  if (scrollHostToOverlayCaret(overlay, *host)) settle(*host);
}

bool looksDifferent(const Appearance& now, const Appearance& shown) {
  const bool highlights = now.selection.anchor || shown.selection.anchor || now.selection.onObject || shown.selection.onObject;
  const bool scrolled = now.view.top != shown.view.top || now.view.left != shown.view.left || now.view.origin != shown.view.origin;
  return now.textVersion != shown.textVersion || now.options != shown.options || scrolled ||
         (highlights && now.selection != shown.selection);
}

void updateView(Engine& engine, SettleState& state) {
  Requests& requests = requestsOf(engine);
  const Selection& selection = engine.editor.selection();
  const bool caretMoved = selection.caret != state.shown.selection.caret || selection.beyond != state.shown.selection.beyond;
  const bool edited = engine.editor.editCount() != state.shown.editCount;
  const bool reveals = std::exchange(requests.revealsCaret, std::nullopt).value_or(caretMoved || edited);
  const bool followsCaret = !engine.editor.options.scrollsWithoutCaret && !isThumbDragged(engine);
  if (reveals || followsCaret) scrollToCaretLine(engine);
  if (reveals) scrollToCaretColumn(engine);
  keepTopInText(engine);

  const Appearance previous = std::exchange(state.shown, appearanceOf(engine));
  if (std::exchange(requests.repaints, false) || looksDifferent(state.shown, previous)) invalidateView(engine);
  updateCaret(engine);
}

// ---- The format at the caret

constexpr Notification immediateOrder[] = {Notification::faceChanged,      Notification::sizeChanged,    Notification::formatChanged,
                                           Notification::alignmentChanged, Notification::spacingChanged, Notification::tabsChanged};
constexpr Notification flushOrder[] = {Notification::tabsChanged,    Notification::formatChanged, Notification::alignmentChanged,
                                       Notification::spacingChanged, Notification::faceChanged,   Notification::sizeChanged};

void collectFormatChanges(const Editor& editor, SettleState& state, std::set<Notification>& pending) {
  const CaretFormat now = caretFormatOf(editor);
  const CaretFormat before = std::exchange(state.reportedFormat, now).value_or(now);
  const bool sameTabs = ParagraphFormat{.tabs = now.paragraph.tabs} == ParagraphFormat{.tabs = before.paragraph.tabs};

  if (mbcs::compareNoCase(now.face, before.face) != 0) pending.insert(Notification::faceChanged);
  if (now.size != before.size || now.fontStyle != before.fontStyle) pending.insert(Notification::sizeChanged);
  if (now.style != before.style || now.color != before.color || now.runType != before.runType) pending.insert(Notification::formatChanged);
  if (now.paragraph.alignment != before.paragraph.alignment) pending.insert(Notification::alignmentChanged);
  if (now.paragraph.spacing != before.paragraph.spacing) pending.insert(Notification::spacingChanged);
  if (!sameTabs) pending.insert(Notification::tabsChanged);
}

void holdFormatChanges(SettleState& state, std::set<Notification>& pending) {
  for (const Notification notification : immediateOrder) {
    if (pending.erase(notification)) state.held.insert(notification);
  }
}

// Each notification leaves the set before it is sent, so that none is sent twice if the parent's messages settle the window again.
void sendFormatChanges(Engine& engine, std::set<Notification>& changes, std::span<const Notification> order) {
  // A new face stands for a new size as well.
  if (changes.contains(Notification::faceChanged)) changes.erase(Notification::sizeChanged);

  for (const Notification notification : order) {
    if (!changes.erase(notification)) continue;
    if (notification == Notification::tabsChanged) {
      detailsOf(engine).tabs = tabsWithIndents(engine.editor.paragraphFormat(), engine.editor.document.tables.page);
    }
    notify(engine, notification);
  }
}

// ---- The other notifications

void reportFirstChange(Engine& engine) {
  const bool wasModified = std::exchange(requestsOf(engine).reportedModified, engine.editor.modified);
  if (engine.editor.modified && !wasModified) notify(engine, Notification::changed);
}

void reportFieldName(Engine& engine, SettleState& state) {
  const std::string text = fieldStatusText(engine.editor);
  if (std::exchange(state.reportedField, text) != text) notifyStatus(engine, text);
}

int asShift(long long pixels) { return int(std::clamp<long long>(pixels, INT16_MIN, INT16_MAX)); }

void reportScrolling(Engine& engine, SettleState& state) {
  const Viewport& view = engine.view;
  NotificationDetails& details = detailsOf(engine);
  Requests& requests = requestsOf(engine);

  const int shiftX = std::exchange(state.reportedLeft, view.left) - view.left;
  const bool accepted = std::exchange(requests.acceptsScrollX, false);
  if (requests.pending.erase(Notification::scrolledX) || (shiftX != 0 && !accepted)) {
    details.horizontal.band = {0, view.size.cx};
    details.horizontal.shift = asShift(shiftX);
    notify(engine, Notification::scrolledX);
  }

  const long long shiftY = std::exchange(state.reportedTop, view.top) - view.top;
  const bool byLines = std::exchange(requests.scrollsByLines, false);
  if (requests.pending.erase(Notification::scrolledY) || (byLines && shiftY != 0)) {
    details.vertical.band = {0, view.size.cy};
    details.vertical.shift = asShift(shiftY);
    notify(engine, Notification::scrolledY);
  }
}

// The end of a batch reports no vertical scrolling, and the whole horizontal distance since its beginning.
void forgetScrollRequests(Requests& requests) {
  requests.scrollsByLines = false;
  requests.acceptsScrollX = false;
  requests.pending.erase(Notification::scrolledY);
}

void reportCaretPosition(Engine& engine, SettleState& state) {
  const CaretStatus now{engine.editor.caretPlace(), caretPage(engine.editor)};
  const bool moved = std::exchange(state.reportedCaret, now) != now;
  if (!requestsOf(engine).pending.erase(Notification::caretMoved) && !moved) return;
  if (drawCaretPosition(engine)) return;

  expectCaretSettled(engine, true);
  notify(engine, Notification::caretMoved);
}

}  // namespace

Param runAndSettle(Engine& engine, const std::function<Param()>& handler) {
  SettleState& state = settleStateOf(engine);
  const NestedMessage nested(state);
  const Appearance before = appearanceOf(engine);
  const long requestsBefore = requestsOf(engine).count;

  const Param result = handler();
  if (state.depth == 1 || requestsOf(engine).count != requestsBefore || appearanceOf(engine) != before) settle(engine);
  return result;
}

void settle(Engine& engine) {
  if (!engine.isAlive()) return;

  SettleState& state = settleStateOf(engine);
  const NestedMessage nested(state);
  if (engine.redraws) {
    updateOverlay(engine);
    updateView(engine, state);
    placeOverlay(engine);
  } else {
    forgetScrollRequests(requestsOf(engine));
  }

  // printing/preview.cpp then repaints the page if it has changed.
  if (engine.preview) engine.preview.sendMessage(updatePreviewMessage);

  settleFormat(engine);
  if (engine.redraws) {
    reportFieldName(engine, state);
    reportScrolling(engine, state);
    syncScrollBars(engine);
  }
  if (engine.redraws || engine.preview) reportCaretPosition(engine, state);
}

void settleFormat(Engine& engine) {
  SettleState& state = settleStateOf(engine);
  Requests& requests = requestsOf(engine);
  reportFirstChange(engine);
  collectFormatChanges(engine.editor, state, requests.pending);
  if (std::exchange(requests.defers, false) || requests.holds) holdFormatChanges(state, requests.pending);
  sendFormatChanges(engine, requests.pending, immediateOrder);
}

void flushNotifications(Engine& engine) {
  SettleState& state = settleStateOf(engine);
  Requests& requests = requestsOf(engine);
  const NestedMessage nested(state);
  reportFirstChange(engine);
  collectFormatChanges(engine.editor, state, requests.pending);
  holdFormatChanges(state, requests.pending);
  requests.holds = false;

  sendFormatChanges(engine, state.held, flushOrder);
  if (std::exchange(requests.expectsCaretSettled, false)) notify(engine, Notification::caretSettled);
}

void beginBatch(Engine& engine) {
  engine.redraws = false;
  holdNotifications(engine);
}

void endBatch(Engine& engine) {
  engine.redraws = true;
  repaintView(engine);
  flushNotifications(engine);
  requestNotification(engine, Notification::caretMoved);
}

}  // namespace richtext
