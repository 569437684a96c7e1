#include "richtext/control/tools/tabbar.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

#include "platform/controls/control.h"
#include "platform/window/input.h"
#include "richtext/control/dialogs/resources.h"
#include "richtext/control/tools/markers.h"
#include "richtext/model/units.h"

namespace richtext::control {
namespace {

using namespace platform;

constexpr int defaultTickBitmapId = 40;
constexpr int smallestMarkedInterval = 100;

// Positions and offsets are limited to this, so that no sum of them overflows.
int limitedLength(long long length) {
  constexpr long long limit = 1 << 24;
  return int(std::clamp(length, -limit, limit));
}

class TabBar {
 public:
  TabBar(Window window, const CreateStruct&) : window_(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam);

 private:
  struct Drag {
    // The marker as it was before the drag. Without one, the drag adds a tab stop.
    std::optional<Marker> grabbed{};

    bool snaps = false;
    int grabOffset = 0;
    int originAtStart = 0;

    // The pointer is above or below the bar with a marker that is removed if it is dropped there.
    bool isOffBar = false;
  };

  Param handleQuery(unsigned message, Param wParam, Param lParam);
  void handleChange(unsigned message, Param wParam, Param lParam);
  void load(bool replaces, const TabList* stops);
  void setUnits(int unitsPerInch);
  void placeMarker(bool replaces, int x);
  Param returnPlace(MarkerPlace place);
  Param returnIndent(TabStop::Kind kind);

  int toPixels(long long position) const { return limitedLength(position * screenDevice().logPixelsX / unitsPerInch_); }
  int toUnits(long long x) const { return limitedLength(x * unitsPerInch_ / screenDevice().logPixelsX); }

  // Returns the column of the window at which the document begins.
  int documentLeft() const { return leftOffset_ - origin_; }

  void beginDrag(Point point, bool snaps);
  void followPointer(Point point);
  void onMouseMove(Point point);
  void drop(Point point);
  std::optional<Drag> endDrag();

  // Puts the current marker into the list, in place of `original` if there is one, and notifies the parent of the outcome.
  void commit(const std::optional<Marker>& original);
  void report(const std::optional<Marker>& original, bool isAccepted) const;

  void notify(TabBarNotification code, int kind) const;

  void paint(Dc& dc) const;
  void drawMarker(Dc& dc, const Marker& marker) const;
  void drawDefaultTicks(Dc& dc) const;

  const Window window_;
  Markers markers_;
  std::optional<Drag> drag_;

  Marker current_;
  int currentPosition_ = 0;

  TabStop::Kind newKind_ = TabStop::left;
  int unitsPerInch_ = metricUnitsPerInch;
  std::uint16_t defaultInterval_ = 0;
  int leftOffset_ = 0;
  int origin_ = 0;
  MarkerPlace result_;
};

Param TabBar::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_PAINT: {
      Paint painting = window_.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN:
      beginDrag(pointOf(lParam), /*snaps=*/message == WM_LBUTTONDOWN);
      return 0;
    case WM_MOUSEMOVE:
      onMouseMove(pointOf(lParam));
      return 0;
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
      drop(pointOf(lParam));
      return 0;
    case WM_CANCELMODE:
      endDrag();
      return 0;
    default:
      return message < WM_USER ? defWindowProc(window_, message, wParam, lParam) : handleQuery(message, wParam, lParam);
  }
}

// ---- Messages from the parent

Param TabBar::handleQuery(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case tabbar::leftIndent.number:
      return returnIndent(TabStop::leftIndent);
    case tabbar::rightIndent.number:
      return returnIndent(TabStop::rightIndent);
    case tabbar::firstIndent.number:
      return returnIndent(TabStop::firstIndent);
    case tabbar::currentPlace.number:
      return returnPlace({currentPosition_, current_.key});
    case tabbar::currentX.number:
      return current_.x;
    case tabbar::currentKind.number:
      return current_.kind;
    case tabbar::origin.number:
      return origin_;
    case tabbar::defaultInterval.number:
      return defaultInterval_;
    default:
      handleChange(message, wParam, lParam);
      return 0;
  }
}

void TabBar::handleChange(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case tabbar::load.number:
      load(wParam != 0, unpack<const TabList*>(lParam));
      break;
    case tabbar::hideLeftIndent.number:
    case tabbar::hideFirstIndent.number:
      markers_.removeKind(TabStop::leftIndent);
      markers_.removeKind(TabStop::firstIndent);
      break;
    case tabbar::hideRightIndent.number:
      markers_.removeKind(TabStop::rightIndent);
      break;
    case tabbar::showLeftIndent.number:
    case tabbar::showIndent.number:
      markers_.add({TabStop::leftIndent, limitedLength(lParam)});
      break;
    case tabbar::showRightIndent.number:
      markers_.add({TabStop::rightIndent, limitedLength(lParam)});
      break;
    case tabbar::placeMarker.number:
      placeMarker(/*replaces=*/wParam != 0, limitedLength(lParam));
      break;
    case tabbar::setKeys.number:
      if (lParam == 0) return;
      current_.key = object<MarkerKeys>(lParam).key;
      markers_.setKeys(current_, current_.key, object<MarkerKeys>(lParam).companionKey);
      return;
    case tabbar::setLeftOffset.number:
      leftOffset_ = limitedLength(lParam);
      if (wParam == 0) return;
      break;
    case tabbar::scroll.number:
      origin_ = limitedLength(origin_ - limitedLength(wParam));
      break;
    case tabbar::setUnits.number:
      setUnits(loWord(wParam));
      break;
    case tabbar::setNewKind.number:
      newKind_ = TabStop::Kind(wParam);
      current_.kind = newKind_;
      return;
    case tabbar::setDefaultInterval.number:
      defaultInterval_ = std::uint16_t(wParam);
      break;
    default:
      return;
  }
  window_.invalidateRect();
}

void TabBar::load(bool replaces, const TabList* stops) {
  if (replaces) markers_ = {};
  if (!stops) return;
  for (const TabStop& stop : *stops) markers_.add({stop.kind, toPixels(stop.position), stop.device});
}

void TabBar::setUnits(int unitsPerInch) {
  if (unitsPerInch == 0) return;
  defaultInterval_ = std::uint16_t(scaled(defaultInterval_, unitsPerInch, unitsPerInch_));
  unitsPerInch_ = unitsPerInch;
}

void TabBar::placeMarker(bool replaces, int x) {
  constexpr int testedRow = 5;
  if (replaces) markers_.removeTabStops();
  const std::optional<Marker> found = replaces ? std::nullopt : markers_.hit({x, testedRow});

  current_ = found.value_or(Marker{.kind = newKind_});
  current_.x = x;
  currentPosition_ = toUnits(x);
  report(found, found ? markers_.move(*found, x) : markers_.add(current_));
}

Param TabBar::returnPlace(MarkerPlace place) {
  result_ = place;
  return param(&result_);
}

Param TabBar::returnIndent(TabStop::Kind kind) {
  const Marker indent = markers_.find(kind).value_or(Marker{});
  return returnPlace({toUnits(indent.x), indent.key});
}

// ---- Dragging

void TabBar::beginDrag(Point point, bool snaps) {
  if (drag_) return;
  const int x = point.x - documentLeft();
  drag_ = Drag{.grabbed = markers_.hit({x, point.y}), .snaps = snaps, .originAtStart = origin_};
  current_ = drag_->grabbed.value_or(Marker{newKind_, x});
  if (!snaps) drag_->grabOffset = x - current_.x;

  window_.setCapture();
  onMouseMove(point);
}

// The marker stays where it is while the pointer is beyond either end of the bar.
void TabBar::followPointer(Point point) {
  window_.invalidateRect();
  drag_->isOffBar = isRemovableKind(current_.kind) && (point.y < markerTop || point.y > markerTop + markerSize.cy);
  if (drag_->isOffBar || point.x < 0 || point.x > window_.getClientRect().right + markerSize.cx) return;

  current_.x = std::max(0, point.x - documentLeft() - drag_->grabOffset);
  currentPosition_ = toUnits(current_.x);
  if (!drag_->snaps) return;
  currentPosition_ = snapToGrid(currentPosition_, unitsPerInch_);
  current_.x = toPixels(currentPosition_);
}

void TabBar::onMouseMove(Point point) {
  if (drag_) followPointer(point);
  notify(TabBarNotification::pointerMoved, drag_ ? int(current_.kind) : noMarkerKind);
}

void TabBar::drop(Point point) {
  if (!drag_) return;
  followPointer(point);
  const Drag drag = *endDrag();

  if (!drag.isOffBar) {
    commit(drag.grabbed);
  } else if (drag.grabbed) {
    markers_.remove(*drag.grabbed);
    notify(TabBarNotification::removed, current_.kind);
  }

  if (origin_ == drag.originAtStart) return;
  current_.kind = TabStop::left;
  notify(TabBarNotification::scrolledInDrag, current_.kind);
}

std::optional<TabBar::Drag> TabBar::endDrag() {
  if (getCapture() == window_) releaseCapture();
  window_.invalidateRect();
  return std::exchange(drag_, std::nullopt);
}

void TabBar::commit(const std::optional<Marker>& original) {
  report(original, original ? markers_.move(*original, current_.x) : !markers_.overlaps(current_) && markers_.add(current_));
}

void TabBar::report(const std::optional<Marker>& original, bool isAccepted) const {
  const TabBarNotification success = original ? TabBarNotification::moved : TabBarNotification::added;
  notify(isAccepted ? success : TabBarNotification::refused, current_.kind);
}

void TabBar::notify(TabBarNotification code, int kind) const {
  window_.getParent().sendMessage(WM_COMMAND, makeParam(int(window_.getWindowLong(GWL_ID)), int(code) << 8 | kind), window_.id());
}

// ---- Painting

void TabBar::paint(Dc& dc) const {
  const Rect client = window_.getClientRect();
  dc.fillRect(client, getSysColor(COLOR_BTNFACE));
  dc.fillRect({0, 0, client.right, 1}, whiteBrush);
  dc.fillRect({0, client.bottom - 1, client.right, client.bottom}, grayBrush);
  drawDefaultTicks(dc);

  const std::optional<Marker> grabbed = drag_ ? drag_->grabbed : std::nullopt;
  for (Marker marker : markers_.all()) {
    if (grabbed && marker.kind == companionKind(grabbed->kind)) marker.x += current_.x - grabbed->x;
    if (marker != grabbed) drawMarker(dc, marker);
  }
  if (drag_ && !drag_->isOffBar) drawMarker(dc, current_);
}

void TabBar::drawMarker(Dc& dc, const Marker& marker) const {
  drawResourceBitmap(dc, markerBitmapId(marker.kind), markerRect(marker).offsetRect(documentLeft(), 0));
}

// The default stops lie between the last tab stop, or else the start of the paragraph's lines, and the right indent.
void TabBar::drawDefaultTicks(Dc& dc) const {
  const std::optional<Marker> rightIndent = markers_.find(TabStop::rightIndent);
  if (defaultInterval_ < smallestMarkedInterval || !rightIndent) return;

  const Marker leftIndent = markers_.find(TabStop::leftIndent).value_or(Marker{});
  const Marker& last = markers_.all().back();
  const int start = isFixedKind(last.kind) ? std::min(leftIndent.x, markers_.find(TabStop::firstIndent).value_or(leftIndent).x) : last.x;

  const int firstPosition = toUnits(std::max(start, -documentLeft())) / defaultInterval_ * defaultInterval_;
  const int lastPosition = toUnits(std::min(rightIndent->x, window_.getClientRect().right - documentLeft()));
  for (int position = firstPosition; position <= lastPosition; position += defaultInterval_) {
    const Marker tick{.x = toPixels(position)};
    if (tick.x > start) drawResourceBitmap(dc, defaultTickBitmapId, markerRect(tick).offsetRect(documentLeft(), 0));
  }
}

}  // namespace

Param tabBarProc(Window window, unsigned message, Param wParam, Param lParam) {
  return controlProc<TabBar>(window, message, wParam, lParam);
}

void registerTabBar() { registerClass({.name = tabBarClass, .style = CS_HREDRAW | CS_VREDRAW, .proc = tabBarProc}); }

}  // namespace richtext::control
