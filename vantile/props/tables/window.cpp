// The properties of the window and of the printer. Scroll positions are given in the units of the definition.
#include <algorithm>
#include <optional>
#include <string>

#include "vantile/children/child.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/columnsettings.h"
#include "vantile/window/editing/selection.h"
#include "vantile/window/editing/typedtext.h"
#include "vantile/window/input/previewmode.h"
#include "vantile/window/scrolling/scrollaxis.h"
#include "vantile/window/scrolling/scrollbars.h"
#include "vantile/window/scrolling/split.h"
#include "vantile/window/viewport/contentarea.h"
#include "vantile/window/viewport/screentarget.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/viewport/selectedcells.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

constexpr int normalZoom = 100;
constexpr int maxZoom = 1000;

Scale screenScale(const PropertySubject& subject) { return clientScaleOf(subject.vantile); }

PropertyValue getFirstRowOnPage(const PropertySubject& subject) { return std::to_string(visibleRows(subject.vantile).first + 1); }

PropertyValue getLastRowOnPage(const PropertySubject& subject) { return std::to_string(std::max(visibleRows(subject.vantile).end, 0L)); }

PropertyValue getVerticalPosition(const PropertySubject& subject) {
  return std::to_string(screenScale(subject).toUnitsY(verticalScrollPosition(subject.vantile)));
}

template <PaneSide side>
PropertyValue getHorizontalPosition(const PropertySubject& subject) {
  return std::to_string(screenScale(subject).toUnitsX(scrollPositionOf(subject.vantile).xOf(side)));
}

PropertyValue getVerticalMaximum(const PropertySubject& subject) {
  return std::to_string(screenScale(subject).toUnitsY(maxVerticalScroll(subject.vantile)));
}

template <PaneSide side>
PropertyValue getHorizontalMaximum(const PropertySubject& subject) {
  return std::to_string(screenScale(subject).toUnitsX(maxHorizontalScroll(subject.vantile, side)));
}

bool setVerticalPosition(const PropertySubject& subject, const std::string& text) {
  const auto position = parseWholeInteger(text);
  if (position) onVerticalScroll(subject.vantile, scrollToPixelCode, screenScale(subject).positionToPixelsY(*position));
  return position.has_value();
}

template <PaneSide side>
bool setHorizontalPosition(const PropertySubject& subject, const std::string& text) {
  if (side == PaneSide::right && splitPosition(subject.vantile) == 0) return false;

  const auto position = parseWholeInteger(text);
  if (position) onHorizontalScroll(subject.vantile, scrollToPixelCode, screenScale(subject).toPixelsX(*position), side);
  return position.has_value();
}

PropertyValue getSplit(const PropertySubject& subject) {
  return std::to_string(screenScale(subject).toUnitsX(splitPosition(subject.vantile)));
}

bool setSplit(const PropertySubject& subject, const std::string& text) {
  if (isInPreview(subject.vantile)) return false;

  const auto position = parseWholeInteger(text);
  if (position) setSplitPosition(subject.vantile, screenScale(subject).toPixelsX(*position));
  return position.has_value();
}

PropertyValue getZoom(const PropertySubject& subject) { return std::to_string(subject.vantile.zoom ? subject.vantile.zoom : normalZoom); }

bool setZoom(const PropertySubject& subject, const std::string& text) {
  const auto percent = parseWholeInteger(text);
  if (!percent || *percent < 0 || *percent > maxZoom) return false;

  subject.vantile.zoom = *percent;
  return true;
}

PropertyValue getReadOnly(const PropertySubject& subject) { return yesOrNo(isReadOnly(subject.vantile)); }

bool setReadOnlyText(const PropertySubject& subject, const std::string& text) {
  const auto readOnly = parseYesOrNo(text);
  return readOnly && setReadOnly(subject.vantile, *readOnly);
}

PropertyValue getSelected(const PropertySubject& subject) { return selectedCellsOf(subject.vantile).toText(); }

PropertyValue getSelectedData(const PropertySubject& subject) {
  return selectedCellsOf(subject.vantile).data(subject.vantile, CellSelection::Passwords::asValues);
}

bool setSelected(const PropertySubject& subject, const std::string& text) {
  const auto selection = CellSelection::parse(text, subject.vantile, viewOf(subject.vantile).rowCount());
  if (selection) selectCells(subject.vantile, *selection);
  return selection.has_value();
}

PropertyValue getPrinter(const PropertySubject& subject) {
  const auto printer = printerOf(subject.vantile);
  if (!printer) return std::nullopt;
  return printer->device;
}

bool setPrinter(const PropertySubject& subject, const std::string& name) { return choosePrinter(subject.vantile, name); }

PropertyValue getPreview(const PropertySubject& subject) { return yesOrNo(subject.vantile.print.preview); }

// A child is printed only as a part of its parent.
bool setPreview(const PropertySubject& subject, const std::string& text) {
  const auto preview = parseYesOrNo(text);
  if (!preview || (*preview != isInPreview(subject.vantile) && childLinkOf(subject.vantile))) return false;

  if (*preview) acceptTypedTextInAllWindows(subject.vantile);
  switchPreview(subject.vantile, *preview);
  return true;
}

PropertyValue getPreviewZoom(const PropertySubject& subject) {
  const int zoom = subject.vantile.print.previewZoom;
  return std::to_string(zoom ? zoom : normalZoom);
}

bool setPreviewZoomText(const PropertySubject& subject, const std::string& text) {
  const auto percent = parseWholeInteger(text);
  if (!percent || *percent > maxZoom) return false;

  setPreviewZoom(subject.vantile, *percent);
  return true;
}

PropertyValue getPreviewRulers(const PropertySubject& subject) { return yesOrNo(subject.vantile.print.previewRulers); }

bool setPreviewRulers(const PropertySubject& subject, const std::string& text) {
  const auto rulers = parseYesOrNo(text);
  if (rulers) subject.vantile.print.previewRulers = *rulers;
  return rulers.has_value();
}

PropertyValue getClipText(const PropertySubject& subject) { return yesOrNo(subject.vantile.print.clipText); }

void markNestedReportsChanged(const VnInstance& vantile) {
  forEachObject(vantile, [](const VnObject& object) {
    VnInstance* const child = object.type == VnObjectType::report ? childOf(object) : nullptr;
    if (!child) return;

    markDefinitionChanged(*child);
    markNestedReportsChanged(*child);
  });
}

// The setting also holds for the nested reports, and changes the heights of texts in them.
bool setClipText(const PropertySubject& subject, const std::string& text) {
  const auto clipText = parseYesOrNo(text);
  if (!clipText) return false;

  subject.vantile.print.clipText = *clipText;
  markNestedReportsChanged(subject.vantile);
  return true;
}

constexpr RuntimeProperty windowTable[] = {
    {"firstrowonpage", getFirstRowOnPage},
    {"lastrowonpage", getLastRowOnPage},
    {.name = "verticalscrollposition", .get = getVerticalPosition, .set = setVerticalPosition, .changesDefinition = false},
    {.name = "horizontalscrollposition",
     .get = getHorizontalPosition<PaneSide::left>,
     .set = setHorizontalPosition<PaneSide::left>,
     .changesDefinition = false},
    {.name = "horizontalscrollposition2",
     .get = getHorizontalPosition<PaneSide::right>,
     .set = setHorizontalPosition<PaneSide::right>,
     .changesDefinition = false},
    {.name = "horizontalscrollsplit", .get = getSplit, .set = setSplit, .changesDefinition = false},
    {"verticalscrollmaximum", getVerticalMaximum},
    {"horizontalscrollmaximum", getHorizontalMaximum<PaneSide::left>},
    {"horizontalscrollmaximum2", getHorizontalMaximum<PaneSide::right>},
    {.name = "selected", .get = getSelected, .set = setSelected, .changesDefinition = false},
    {"selected.data", getSelectedData},
    {"zoom", getZoom, setZoom, Effects::device},
    {"readonly", getReadOnly, setReadOnlyText, Effects::editWindows},
    {"printer", getPrinter, setPrinter, Effects::device},
    {"print.preview", getPreview, setPreview, Effects::device},
    {.name = "print.preview.zoom", .get = getPreviewZoom, .set = setPreviewZoomText, .changesDefinition = false},
    {"print.preview.rulers", getPreviewRulers, setPreviewRulers, Effects::device},
    {"print.cliptext", getClipText, setClipText},
};

}  // namespace

RuntimeProperties windowProperties() { return windowTable; }

}  // namespace vn
