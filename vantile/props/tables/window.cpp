// What the window shows, and on which printer.
#include "vantile/props/runtimeproperty.h"
#include "vantile/render/printersettings.h"
#include "vantile/window/editing/columnsettings.h"
#include "vantile/window/scrolling/screentarget.h"
#include "vantile/window/scrolling/scroll.h"
#include "vantile/window/scrolling/scrollbars.h"

namespace vn {

namespace {

constexpr int largestZoom = 1000;

Scale scaleOf(const PropertySubject& of) { return screenTargetOf(of.vantile).scale; }

std::optional<std::string> firstRow(const PropertySubject& of) { return std::to_string(visibleRows(of.vantile).first + 1); }
std::optional<std::string> lastRow(const PropertySubject& of) { return std::to_string(std::max(visibleRows(of.vantile).end, 0L)); }

std::optional<std::string> down(const PropertySubject& of) {
  return std::to_string(scaleOf(of).toUnitsY(verticalScrollPosition(of.vantile)));
}
std::optional<std::string> across(const PropertySubject& of) {
  return std::to_string(scaleOf(of).toUnitsX(scrollPositionOf(of.vantile).x));
}
std::optional<std::string> farthestDown(const PropertySubject& of) {
  return std::to_string(scaleOf(of).toUnitsY(maxVerticalScroll(of.vantile)));
}
std::optional<std::string> farthestAcross(const PropertySubject& of) {
  return std::to_string(scaleOf(of).toUnitsX(maxHorizontalScroll(of.vantile)));
}

bool scrollDownTo(const PropertySubject& of, const std::string& value) {
  const auto position = numberOf(value);
  if (position) onVerticalScroll(of.vantile, scrollToPixelCode, scaleOf(of).positionToPixelsY(*position));
  return position.has_value();
}
bool scrollAcrossTo(const PropertySubject& of, const std::string& value) {
  const auto position = numberOf(value);
  if (position) onHorizontalScroll(of.vantile, scrollToPixelCode, scaleOf(of).toPixelsX(*position));
  return position.has_value();
}

std::optional<std::string> zoom(const PropertySubject& of) { return std::to_string(of.vantile.zoom ? of.vantile.zoom : 100); }
bool setZoom(const PropertySubject& of, const std::string& value) {
  const auto percent = numberOf(value);
  if (!percent || *percent < 0 || *percent > largestZoom) return false;
  of.vantile.zoom = *percent;
  return true;
}

bool setReadOnlyTo(const PropertySubject& of, const std::string& value) {
  const auto wanted = boolOf(value);
  return wanted && setReadOnly(of.vantile, *wanted);
}

std::optional<std::string> printer(const PropertySubject& of) {
  const auto printer = printerOf(of.vantile);
  return printer ? std::optional(printer->device) : std::nullopt;
}

// Whoever reads "yes" here sees a preview.
std::optional<std::string> preview(const PropertySubject& of) { return yesNo(of.vantile.print.preview); }
bool setPreview(const PropertySubject& of, const std::string& value) { return boolOf(value) == of.vantile.print.preview; }

std::optional<std::string> clipText(const PropertySubject& of) { return yesNo(of.vantile.print.clipText); }
bool setClipText(const PropertySubject& of, const std::string& value) {
  const auto clips = boolOf(value);
  if (clips) of.vantile.print.clipText = *clips;
  return clips.has_value();
}

std::optional<std::string> showDefinition(const PropertySubject& of) { return yesNo(of.vantile.showDefinition); }
bool setShowDefinition(const PropertySubject& of, const std::string& value) {
  const auto shows = boolOf(value);
  if (shows) of.vantile.showDefinition = *shows;
  return shows.has_value();
}

constexpr RuntimeProperty windowTable[] = {
    {"firstrowonpage", firstRow},
    {"lastrowonpage", lastRow},
    {"verticalscrollposition", down, scrollDownTo, {}, false},
    {"verticalscrollmaximum", farthestDown},
    {"horizontalscrollposition", across, scrollAcrossTo, {}, false},
    {"horizontalscrollmaximum", farthestAcross},
    {"zoom", zoom, setZoom, Effects::device},
    {"readonly", [](const PropertySubject& of) -> std::optional<std::string> { return yesNo(isReadOnly(of.vantile)); }, setReadOnlyTo,
     Effects::editWindows},
    {"printer", printer, [](const PropertySubject& of, const std::string& name) { return choosePrinter(of.vantile, name); },
     Effects::device},
    {"print.preview", preview, setPreview},
    {"print.cliptext", clipText, setClipText},
    {"showdefinition", showDefinition, setShowDefinition, Effects::layout},
};

}  // namespace

RuntimeProperties windowProperties() { return windowTable; }

}  // namespace vn
