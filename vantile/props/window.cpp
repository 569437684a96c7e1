// What the window shows, and on which printer.
#include "vantile/props/running.h"
#include "vantile/render/paper.h"
#include "vantile/window/screen.h"
#include "vantile/window/scroll.h"
#include "vantile/window/settings.h"

namespace vn {

namespace {

constexpr int largestZoom = 1000;

Scale scaleOf(const Subject& of) { return screenOf(of.vantile).scale; }

std::optional<std::string> firstRow(const Subject& of) { return std::to_string(visibleRows(of.vantile).first + 1); }
std::optional<std::string> lastRow(const Subject& of) { return std::to_string(std::max(visibleRows(of.vantile).second, 0L)); }

std::optional<std::string> down(const Subject& of) { return std::to_string(scaleOf(of).unitsDown(int(scrollState(of.vantile).down))); }
std::optional<std::string> across(const Subject& of) { return std::to_string(scaleOf(of).unitsAcross(scrollState(of.vantile).across)); }
std::optional<std::string> farthestDown(const Subject& of) { return std::to_string(scaleOf(of).unitsDown(int(farthest(of.vantile).down))); }
std::optional<std::string> farthestAcross(const Subject& of) {
  return std::to_string(scaleOf(of).unitsAcross(farthest(of.vantile).across));
}

bool scrollDownTo(const Subject& of, const std::string& value) {
  const auto position = numberOf(value);
  if (position) scrollDown(of.vantile, toPosition, scaleOf(of).pixelsDown(*position));
  return position.has_value();
}
bool scrollAcrossTo(const Subject& of, const std::string& value) {
  const auto position = numberOf(value);
  if (position) scrollAcross(of.vantile, toPosition, scaleOf(of).pixelsAcross(*position));
  return position.has_value();
}

std::optional<std::string> zoom(const Subject& of) { return std::to_string(of.vantile.zoom ? of.vantile.zoom : 100); }
bool setZoom(const Subject& of, const std::string& value) {
  const auto percent = numberOf(value);
  if (!percent || *percent < 0 || *percent > largestZoom) return false;
  of.vantile.zoom = *percent;
  return true;
}

bool setReadOnlyTo(const Subject& of, const std::string& value) {
  const auto wanted = boolOf(value);
  return wanted && setReadOnly(of.vantile, *wanted);
}

std::optional<std::string> printer(const Subject& of) {
  const auto printer = printerOf(of.vantile);
  return printer ? std::optional(printer->device) : std::nullopt;
}

// Whoever reads "yes" here sees a preview.
std::optional<std::string> preview(const Subject& of) { return yesNo(of.vantile.print.preview); }
bool setPreview(const Subject& of, const std::string& value) { return boolOf(value) == of.vantile.print.preview; }

std::optional<std::string> clipText(const Subject& of) { return yesNo(of.vantile.print.clipText); }
bool setClipText(const Subject& of, const std::string& value) {
  const auto clips = boolOf(value);
  if (clips) of.vantile.print.clipText = *clips;
  return clips.has_value();
}

constexpr RunningProperty windowTable[] = {
    {"firstrowonpage", firstRow},
    {"lastrowonpage", lastRow},
    {"verticalscrollposition", down, scrollDownTo, {}, false},
    {"verticalscrollmaximum", farthestDown},
    {"horizontalscrollposition", across, scrollAcrossTo, {}, false},
    {"horizontalscrollmaximum", farthestAcross},
    {"zoom", zoom, setZoom, options::device},
    {"readonly", [](const Subject& of) -> std::optional<std::string> { return yesNo(isReadOnly(of.vantile)); }, setReadOnlyTo,
     options::editWindows},
    {"printer", printer, [](const Subject& of, const std::string& name) { return choosePrinter(of.vantile, name); }, options::device},
    {"print.preview", preview, setPreview},
    {"print.cliptext", clipText, setClipText},
};

}  // namespace

RunningProperties windowProperties() { return windowTable; }

}  // namespace vn
