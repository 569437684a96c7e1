#include "vantile/render/paintbands.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/fillstyle.h"
#include "vantile/children/child.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/displayedcontent.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/gridcolumns.h"
#include "vantile/render/gridlines.h"
#include "vantile/render/labels.h"
#include "vantile/render/objectplacer.h"
#include "vantile/render/painters/checkmarks.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/painters/dropdown.h"
#include "vantile/render/painters/pictures.h"
#include "vantile/render/painters/textacrosssheets.h"
#include "vantile/render/repeatedvalues.h"
#include "vantile/render/strips.h"
#include "vantile/render/upperheadings.h"

namespace vn {

using namespace platform;

namespace {

// The border of an object at the top of its band reaches this many pixels into the band above.
constexpr int borderOverhang = 1;

class BandPainter {
 public:
  BandPainter(PaintContext& context, const PageGeometry& geometry)
      : context_(context),
        vantile_(context.vantile),
        geometry_(geometry),
        repeatedValues_(context.vantile),
        sides_(context.sides),
        paintedAreasOfParent_(context.paintedAreas) {
    context.nextNewspaperColumn = geometry.viewport().nextNewspaperColumn;
    context.paintedAreas = [this](const Rect& place, int strip) { return paintedAreasNear(place, strip); };
    if (context.target.hasSheets()) sides_ = sides_.intersect({0, context.target.device.horzRes});
  }

  ~BandPainter() { context_.paintedAreas = paintedAreasOfParent_; }

  BandPainter(const BandPainter&) = delete;
  BandPainter& operator=(const BandPainter&) = delete;

  void paintAll();

 private:
  void paintLayer(VnBand* band);
  void paintBand(const PlacedBand& placed, const Rect& bounds);
  bool needsPageSeparator(const PlacedBand& placed) const;
  void paintPageSeparator(int y);
  void fillBackground(const PlacedBand& placed);
  bool startsPageOrGroup(long row) const;
  void paintLabels(const PlacedBand& sheet, const Region& clip);
  void paintObjects(const PlacedBand& placed);
  void paintObject(const PlacedBand& placed, const VnObject& object, BandObjects& objects);

  // An object on the device, the strip of the page that is displayed there, and the object's place in its band.
  struct PlacedObject {
    const VnObject& object;
    Rect rect;
    VisibleStrip strip;
    Rect inBand;
  };

  bool moveToRowOf(const PlacedBand& placed, const VnObject& object);
  std::optional<PlacedObject> locate(const PlacedBand& placed, const VnObject& object, const Appearance& frame, BandObjects& objects) const;
  PagePosition positionOnPages(const PlacedBand& placed) const;
  PagePosition deviceOriginIn(const PlacedBand& placed) const;
  std::vector<PaintedArea> paintedAreasNear(const Rect& place, int strip);
  void findPaintedAreas(const PlacedBand& placed);
  void appendPaintedAreas(const PlacedBand& placed, const Rect& place, int strip, const VnObject* painted, std::vector<PaintedArea>& areas);
  void appendAreasOfReport(const PlacedBand& placed, const PlacedObject& report, const Appearance& appearance, const Rect& place,
                           std::vector<PaintedArea>& areas);

  std::optional<PlacedObject> placeOnSheet(const PlacedBand& placed, const VnObject& object, const Rect& inBand,
                                           BandObjects& objects) const;
  std::optional<Rect> headingOnSheet(const PlacedBand& placed, const VnObject& object, const Rect& rect, BandObjects& objects) const;
  std::optional<Rect> shapeOnSheet(const PlacedBand& placed, const VnObject& object, const Appearance& frame, const Rect& inBand) const;
  int leftOnPage(const PlacedObject& placed) const;
  bool beginsOnNextSheet(const PlacedBand& placed, const PlacedObject& object) const;
  static void moveToStrip(PlacedObject& placed, int index);
  bool isOnStrip(const PlacedObject& placed, const Appearance& appearance) const;
  bool isContent(const PlacedObject& placed, const Appearance& appearance) const;
  void paintOnStrip(const PlacedObject& placed, const Appearance& appearance, Painter paint);

  PaintContext& context_;
  VnInstance& vantile_;
  const PageGeometry& geometry_;
  RepeatedValues repeatedValues_;

  // The edges at which the paper, or the Vantile around this one, cuts all bands.
  Span sides_;

  // Returns what the Vantile around this one paints.
  const PaintedAreaSearch paintedAreasOfParent_;

  // The object being painted, and its band.
  const PlacedBand* bandOfPainted_ = nullptr;
  const VnObject* painted_ = nullptr;
};

void BandPainter::paintAll() {
  const Rect& deviceRect = geometry_.viewport().deviceRect;

  // In a window a nested report may be far taller than the screen.
  const Rect dirty = context_.dirtyRegion.getRgnBox();
  const std::vector<PlacedBand> rowBands =
      context_.target.isNested
          ? geometry_.rowBandsBetween(std::max(dirty.top - borderOverhang, geometry_.rowsArea().top), dirty.bottom + borderOverhang)
          : geometry_.rowBands();

  paintLayer(vantile_.background.get());
  for (const PlacedBand& header : geometry_.headers()) paintBand(header, deviceRect);
  for (const PlacedBand& header : geometry_.repeatedGroupHeaders()) paintBand(header, deviceRect);
  for (const PlacedBand& placed : rowBands) {
    if (needsPageSeparator(placed)) paintPageSeparator(placed.rect.top);
    paintBand(placed, geometry_.rowsArea());
  }
  paintBand(geometry_.footer(), deviceRect);
  if (context_.isPainting()) paintGridLines(context_, geometry_, rowBands);
  paintLayer(vantile_.foreground.get());
}

void BandPainter::paintLayer(VnBand* band) {
  if (band) paintBand(geometry_.layer(*band), geometry_.viewport().deviceRect);
}

void BandPainter::paintBand(const PlacedBand& placed, const Rect& bounds) {
  Rect visible = placed.rect.intersectRect(bounds);
  if (visible.isRectEmpty()) return;
  context_.bandArea = visible;
  visible = withSpaceForBorders(visible, context_.target);
  visible.top -= borderOverhang;
  context_.sides = sides_.intersect({visible.left, visible.right});
  if (!context_.dirtyRegion.rectInRegion(visible)) return;

  Region clip(visible);
  clip &= context_.dirtyRegion;
  context_.dc.selectClipRgn(clip);

  context_.evaluation.moveTo(placed.row);
  fillBackground(placed);
  if (isLabelBand(vantile_, *placed.band))
    paintLabels(placed, clip);
  else
    paintObjects(placed);
}

// Each label is painted as if it were a detail band with a single row. A text that overflows its object must not reach the next label.
void BandPainter::paintLabels(const PlacedBand& sheet, const Region& clip) {
  const Point origin{sheet.rect.left - geometry_.viewport().scrollX, sheet.rect.top};
  const Span sheetSides = context_.sides;
  for (long row = sheet.row; row < sheet.endRow; row++) {
    const Rect label = labelRect(vantile_.label, row - sheet.row, context_.target.scale);
    const Rect painted = label.offsetRect(origin.x, origin.y).inflateRect(borderOverhang, borderOverhang);
    context_.sides = sheetSides.intersect({painted.left, painted.right});
    Region labelClip(painted);
    labelClip &= clip;
    context_.dc.selectClipRgn(labelClip);

    context_.evaluation.moveTo(row);
    paintObjects({sheet.band, label.offsetRect(sheet.rect.left, sheet.rect.top), row, row + 1});
  }
  context_.dc.selectClipRgn(clip);
  if (context_.target.mode == Target::preview && context_.isPainting()) paintLabelOutlines(context_, origin);
}

// A window with groups marks the start of each page above the outermost group header.
bool BandPainter::needsPageSeparator(const PlacedBand& placed) const {
  const bool isOutermostHeader = placed.band->kind == VnBand::groupHeader && placed.band == &vantile_.groups.front()->header;
  return isOutermostHeader && context_.target.mode == Target::screen && !context_.target.isNested &&
         placed.row != geometry_.visibleRows().first && geometry_.layout().pageOf(placed.row).firstRow == placed.row;
}

void BandPainter::paintPageSeparator(int y) {
  const Rect area = geometry_.rowsArea();
  const Color background = resolveColor(vantile_.color);

  // The fallback is used where the preferred colour would be invisible on the background.
  const auto drawLine = [&](int lineY, int preferred, int fallback) {
    const Rect line = Rect{area.left, lineY, area.right, lineY + 1}.intersectRect(area);
    context_.dc.fillRect(line, getSysColor(getSysColor(preferred) == background ? fallback : preferred));
  };
  context_.dc.selectClipRgn(context_.dirtyRegion);
  drawLine(y - 2, COLOR_3DLIGHT, COLOR_BTNHIGHLIGHT);
  drawLine(y - 1, COLOR_BTNSHADOW, COLOR_3DDKSHADOW);
}

void BandPainter::fillBackground(const PlacedBand& placed) {
  if (context_.target.hasSheets() || !context_.isPainting()) return;

  const bool isSingleRow = placed.band->kind == VnBand::detail && vantile_.rowsPerDetail <= 1;
  if (isSingleRow && isSelected(context_, placed.row)) return context_.dc.fillRect(placed.rect, getSysColor(COLOR_HIGHLIGHT));

  const int color = evalInt(placed.band->color, context_.evaluation, transparentColor);
  if (!(color & transparentColor)) context_.dc.fillRect(placed.rect, resolveColor(color));
}

bool BandPainter::startsPageOrGroup(long row) const {
  return row == geometry_.visibleRows().first || std::size_t(geometry_.layout().firstHeaderLevel(row)) < vantile_.groups.size();
}

PagePosition BandPainter::positionOnPages(const PlacedBand& placed) const {
  return placed.band->kind == VnBand::detail ? geometry_.layout().positionOf(placed.row) : PagePosition{};
}

PagePosition BandPainter::deviceOriginIn(const PlacedBand& placed) const {
  const PagePosition position = positionOnPages(placed);
  return {.y = position.y - placed.rect.top, .pageHeight = position.pageHeight, .bandTop = placed.rect.top};
}

void BandPainter::paintObjects(const PlacedBand& placed) {
  if (placed.band->objects.empty()) return;

  const std::shared_ptr<BandObjects> objects = bandObjectsOf(vantile_, *placed.band, context_.target);
  objects->placer.placeObjects(context_.evaluation, placed.endRow, positionOnPages(placed));
  context_.deviceOrigin = deviceOriginIn(placed);
  context_.bandBottom = placed.rect.bottom;

  if (repeatedValues_.isEnabled() && placed.band->kind == VnBand::detail) {
    if (startsPageOrGroup(placed.row)) {
      repeatedValues_.suppressNothing();
    } else {
      repeatedValues_.compareWithPreviousRow(context_.evaluation);
    }
  }

  if (context_.foundAreas) return findPaintedAreas(placed);
  for (const auto& object : placed.band->objects) paintObject(placed, *object, *objects);
}

bool paintsOutsideRect(const VnObject& object) {
  const auto* const column = cast<VnColumnObject>(&object);
  return (object.type == VnObjectType::report) || (column && (hasMarks(object) || dropDownOptionsOf(column->style).isDropDown));
}

// The marks, arrows and borders of such a column would stand on the next one.
bool isInClosedColumn(const VnInstance& vantile, const VnObject& object, const Rect& rect) {
  return rect.width() == 0 && isGrid(vantile) && movesWithGridColumn(object);
}

// A heading over several columns of a grid stands on each sheet over those of its columns that are there. Returns nullopt if there are
// none.
std::optional<Rect> BandPainter::headingOnSheet(const PlacedBand& placed, const VnObject& object, const Rect& rect,
                                                BandObjects& objects) const {
  if (!context_.target.hasSheets() || context_.target.page.cx <= 0 || !isUpperHeading(vantile_, object)) return rect;

  const Appearance& appearance = objects.appearances.of(object, context_.evaluation);
  const std::vector<Rect> rects = upperHeadingOnSheets(vantile_, *cast<VnText>(&object), appearance, context_.target, context_.evaluation);
  if (rects.empty()) return rect;

  const int sheetLeft = context_.target.margins.left;
  for (const Rect& part : rects) {
    Rect onSheet = part.offsetRect(rect.left - appearance.rect.left, rect.top - appearance.rect.top);
    const int middle = (onSheet.left + onSheet.right) / 2;
    if (middle < sheetLeft || middle >= sheetLeft + context_.target.page.cx) continue;

    // Where the band could not grow, the text has one line.
    if (onSheet.bottom > placed.rect.bottom) onSheet.bottom = rect.bottom;
    return onSheet;
  }
  return std::nullopt;
}

// A shape over columns of a grid that are on several sheets has a place on each of them. Returns nullopt if it has none on this sheet,
// where the space for borders would show the edge of a shape on the next one.
std::optional<Rect> BandPainter::shapeOnSheet(const PlacedBand& placed, const VnObject& object, const Appearance& frame,
                                              const Rect& inBand) const {
  const bool isOnSheets = context_.target.hasSheets() && context_.target.page.cx > 0;
  if (!isOnSheets || !isShape(object) || frame.placesOnSheets.empty()) return inBand;

  const int sheetLeft = context_.target.margins.left;
  for (const Span place : frame.placesOnSheets) {
    const int left = inBand.left + place.left - frame.rect.left;
    const Rect part{left, inBand.top, left + place.width(), inBand.bottom};
    const Rect onDevice = geometry_.toDevice(part, placed);
    if (onDevice.right > sheetLeft && onDevice.left < sheetLeft + context_.target.page.cx) return part;
  }
  return std::nullopt;
}

// Returns the left edge that decides where the columns of a nested grid avoid the edges of the sheets. If the grid has been moved to other
// sheets, this is its place on the first of them.
int BandPainter::leftOnPage(const PlacedObject& placed) const {
  const PageStrips* const page = geometry_.viewport().strip.page;
  const auto* const report = cast<VnReport>(&placed.object);
  const bool isPlaced =
      report && page && !context_.target.isNested && (page->ownDivisionOf(*report) || page->stripOfObject.contains(report));
  const VnInstance* const child = isPlaced ? childOf(*report) : nullptr;
  if (!child || !isGrid(*child)) return placed.inBand.left;

  const int left = (placed.rect.left - placed.strip.deviceLeft) % page->width;
  return left < 0 ? left + page->width : left;
}

// Returns nullopt if the object has no place on the sheet.
std::optional<BandPainter::PlacedObject> BandPainter::placeOnSheet(const PlacedBand& placed, const VnObject& object, const Rect& inBand,
                                                                   BandObjects& objects) const {
  if (object.sizeToDisplay) return PlacedObject{object, geometry_.viewport().deviceRect, {}, inBand};

  std::optional<Rect> rect = headingOnSheet(placed, object, geometry_.toDevice(inBand, placed), objects);
  if (!rect) return std::nullopt;

  VisibleStrip strip = geometry_.viewport().strip;
  const PageStrips* const own = strip.page ? strip.page->ownDivisionOf(object) : nullptr;
  if (!own) return PlacedObject{object, *rect, strip, inBand};
  if (strip.index >= std::ssize(own->lefts)) return std::nullopt;

  const int shift = strip.page->lefts[std::size_t(strip.index)] - own->lefts[std::size_t(strip.index)];
  strip.page = own;
  return PlacedObject{object, rect->offsetRect(shift, 0), strip, inBand};
}

// The upper border of such an object lies above its rectangle, and so at the foot of this sheet.
bool BandPainter::beginsOnNextSheet(const PlacedBand& placed, const PlacedObject& object) const {
  const int sheetBottom = context_.bandArea.bottom;
  return context_.target.hasSheets() && placed.rect.bottom > sheetBottom && object.rect.top >= sheetBottom && !isShape(object.object);
}

bool BandPainter::isOnStrip(const PlacedObject& placed, const Appearance& appearance) const {
  const PageStrips* const page = placed.strip.page;
  if (!page) return true;
  if (const auto found = page->stripOfObject.find(&placed.object); found != page->stripOfObject.end())
    return found->second == placed.strip.index;
  if (const auto found = page->stripsOfBar.find(&placed.object); found != page->stripsOfBar.end())
    return found->second.contains(placed.strip.index);
  if ((isShape(placed.object) && !cast<VnGroupBox>(&placed.object)) || placed.object.type == VnObjectType::report) return true;

  const std::optional<Span> content =
      contentOnSheets(placed.object, appearance, placed.rect, context_.target, context_.evaluation, edgesOfReport(context_));
  return !content || placed.strip.shows(*content);
}

bool canLeaveItsHeight(const VnObject& object, const Appearance& appearance) {
  return hasMarks(object) || appearance.font.logFont().escapement != 0;
}

// Whether the object shows a word or a picture in the visible part of its band. An object that ends above it may still reach into it with
// its border, or with the free space below its text.
bool BandPainter::isContent(const PlacedObject& placed, const Appearance& appearance) const {
  const VnObject& object = placed.object;
  const bool isHiddenButton = object.type == VnObjectType::button && !showsButtons(context_);
  const auto* const box = cast<VnGroupBox>(&object);
  if ((isShape(object) && !box) || isHiddenButton) return false;

  const bool isText = showsText(object) || box;
  const std::string_view text = displayText(object, context_.evaluation).text;
  const bool isBlank = text.find_first_not_of(" \r\n") == text.npos;
  if (isText && isBlank && !hasMarks(object)) return false;

  // The band of a nested report can reach beyond the sheet.
  const Rect visible = context_.bandArea.intersectRect(context_.dirtyRegion.getRgnBox());
  const Rect whole = box ? groupBoxRects(*box, appearance, text, placed.rect, context_.target.scale).title
                         : wholePartOf(object, appearance, placed.rect, context_.target, context_.evaluation);
  if (!canLeaveItsHeight(object, appearance) && std::max(whole.bottom, whole.top + 1) <= visible.top) return false;

  const std::optional<Span> content =
      contentOnSheets(object, appearance, placed.rect, context_.target, context_.evaluation, edgesOfReport(context_));
  if (!content || content->left >= visible.right || content->right <= visible.left) return false;

  // The words of a text that continues need not reach the last of its sheets.
  const std::optional<TextOnSheet> part = textOnSheet(context_, object, appearance, placed.rect);
  return !part || part->text.find_first_not_of(" \n") != part->text.npos;
}

void BandPainter::paintOnStrip(const PlacedObject& placed, const Appearance& appearance, Painter paint) {
  const auto& [object, rect, strip, inBand] = placed;
  const bool isHere = isOnStrip(placed, appearance);
  context_.strip = strip;
  if (object.type == VnObjectType::report) {
    if (isHere) paint(context_, object, appearance, rect);
    return;
  }

  if (context_.hasContent) {
    *context_.hasContent = isHere && isContent(placed, appearance);
  } else if (isHere) {
    paint(context_, object, appearance, rect);
  } else if (!strip.page->stripsOfBar.contains(&object) &&
             (rect.width() > strip.page->width || (isShape(object) && !strip.page->stripOfObject.contains(&object)))) {
    paintWithoutText(context_, object, appearance, rect);
  }
}

// Moves the evaluation to the row whose value the object displays. Returns false if the object is not displayed in this band.
bool BandPainter::moveToRowOf(const PlacedBand& placed, const VnObject& object) {
  if (object.hideSnaked && geometry_.viewport().newspaperColumn > 0) return false;
  if (placed.band->kind == VnBand::detail && repeatedValues_.isSuppressed(object)) return false;

  // The last line may have fewer rows than the band has space for.
  const long row = dataRowOf(object, placed.row);
  if (row >= placed.endRow) return false;
  if (row != context_.evaluation.row()) context_.evaluation.moveTo(row);
  return true;
}

// Returns nullopt if the object has no place on this sheet.
std::optional<BandPainter::PlacedObject> BandPainter::locate(const PlacedBand& placed, const VnObject& object, const Appearance& frame,
                                                             BandObjects& objects) const {
  if (frame.isHidden) return std::nullopt;
  std::optional<Rect> inBand = shapeOnSheet(placed, object, frame, objects.placer.rectOf(object, frame));
  if (inBand && isLabelBand(vantile_, *placed.band)) inBand = cutToLabel(object, *inBand, vantile_.label, context_.target.scale);
  if (!inBand || isInClosedColumn(vantile_, object, *inBand)) return std::nullopt;

  std::optional<PlacedObject> onSheet = placeOnSheet(placed, object, *inBand, objects);
  if (onSheet && beginsOnNextSheet(placed, *onSheet)) onSheet.reset();
  return onSheet;
}

PaintedArea areaOfPicture(const PaintContext& context, const VnObject& object, vm::PictureRequest request, const Rect& rect) {
  return {.rect = rect, .isTransparent = !hidesWhatIsBelow(context, object, std::move(request), rect)};
}

// Returns nullopt if there is neither a background nor a text.
std::optional<PaintedArea> areaOfText(const PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  if (displaysNamedPicture(object, context.evaluation))
    return areaOfPicture(context, object, {.name = std::string(displayText(object, context.evaluation).text)}, rect);
  if (appearance.opaque && appearance.font.logFont().escapement <= 0) return PaintedArea{.rect = rect, .color = appearance.background};

  const std::optional<Span> content = contentOf(object, appearance, rect, context.target, context.evaluation);
  if (!content) return std::nullopt;

  const Span moved = movedBetween(context.sides, *content);
  const bool isMoved = moved.left != content->left && mayOverflow(context.vantile, object, appearance, context.target.scale);
  const Rect area{moved.left, rect.top, moved.right, rect.bottom};
  return PaintedArea{.rect = withBorder(area, appearance.border, context.target.scale),
                     .hasOnlyLetters = true,
                     .fieldOfMoved = isMoved ? std::optional(Span{rect.left, rect.right}) : std::nullopt};
}

std::optional<Color> fillColorOf(const PaintContext& context, const VnObject& object, const Appearance& appearance) {
  if (const auto* const graph = cast<VnGraph>(&object)) {
    const int color = evalInt(graph->backColor, context.evaluation, whiteColor);
    return color & transparentColor ? std::nullopt : std::optional(resolveColor(color));
  }
  if (!isShape(object) || object.type == VnObjectType::groupBox)
    return appearance.opaque ? std::optional(appearance.background) : std::nullopt;

  const std::optional<platform::FillStyle> fill =
      platform::fillStyleOf(appearance.brush, appearance.background, appearance.opaque ? OPAQUE : TRANSPARENT);
  return !fill ? std::nullopt : fill->pattern ? fill->gapColor : fill->color;
}

// Returns nullopt if the object neither fills an area nor shows a text.
std::optional<PaintedArea> paintedAreaOf(const PaintContext& context, const VnObject& object, const Appearance& appearance,
                                         const Rect& rect) {
  using enum VnObjectType;
  if (showsText(object)) return areaOfText(context, object, appearance, rect);
  if (const auto* const picture = cast<VnBitmap>(&object))
    return areaOfPicture(context, object, pictureRequestOf(*picture, context.evaluation), rect);

  constexpr VnObjectType filledTypes[] = {rectangle, roundRectangle, ellipse, groupBox, graph, button};
  if (std::ranges::count(filledTypes, object.type) == 0 || (object.type == button && !showsButtons(context))) return std::nullopt;

  const std::optional<Color> color = fillColorOf(context, object, appearance);
  return color ? std::optional(PaintedArea{.rect = rect, .isEllipse = object.type == ellipse, .color = color}) : std::nullopt;
}

// Whether the object may paint something in `place`. A text or a report can be wider than its rectangle.
bool mayReach(const VnObject& object, const Rect& rect, const Rect& place) {
  const bool isBeside = rect.right <= place.left || rect.left >= place.right;
  const bool mayBeWider = showsText(object) || object.type == VnObjectType::report;
  return rect.top < place.bottom && rect.bottom > place.top && (mayBeWider || !isBeside);
}

// A report has no area of its own, because a text can be read between its objects.
void BandPainter::appendAreasOfReport(const PlacedBand& placed, const PlacedObject& report, const Appearance& appearance, const Rect& place,
                                      std::vector<PaintedArea>& areas) {
  Bitmap unused(1, 1);
  Dc dc(unused);
  PaintContext context{.dc = dc,
                       .vantile = vantile_,
                       .view = context_.view,
                       .target = context_.target,
                       .evaluation = context_.evaluation,
                       .dirtyRegion = place,
                       .foundAreas = &areas,
                       .strip = report.strip,
                       .bandArea = context_.bandArea,
                       .sides = context_.sides,
                       .deviceOrigin = deviceOriginIn(placed)};
  context.deviceOrigin.bandLeft = report.rect.left - leftOnPage(report);
  painterOf(report.object.type)(context, report.object, appearance, report.rect);
}

// Places an object as if another strip of its page were on the device.
void BandPainter::moveToStrip(PlacedObject& placed, int index) {
  VisibleStrip& strip = placed.strip;
  if (!strip.page || index == strip.index || index >= std::ssize(strip.page->lefts)) return;

  const std::vector<int>& lefts = strip.page->lefts;
  placed.rect = placed.rect.offsetRect(lefts[std::size_t(strip.index)] - lefts[std::size_t(index)], 0);
  strip.index = index;
}

void BandPainter::appendPaintedAreas(const PlacedBand& placed, const Rect& place, int strip, const VnObject* painted,
                                     std::vector<PaintedArea>& areas) {
  const std::shared_ptr<BandObjects> objects = bandObjectsOf(vantile_, *placed.band, context_.target);
  bool isAbove = false;
  for (const auto& object : placed.band->objects) {
    if (object.get() == painted) {
      isAbove = true;
      continue;
    }
    if (!moveToRowOf(placed, *object)) continue;

    const Appearance& frame = objects->appearances.frameOf(*object, context_.evaluation);
    std::optional<PlacedObject> onSheet = locate(placed, *object, frame, *objects);
    if (onSheet) moveToStrip(*onSheet, strip);
    if (!onSheet || !mayReach(*object, onSheet->rect, place) || !objects->placer.isVisible(*object, context_.evaluation)) continue;

    const Appearance& appearance = objects->appearances.of(*object, context_.evaluation);
    if (!isOnStrip(*onSheet, appearance)) continue;

    const std::size_t first = areas.size();
    if (object->type == VnObjectType::report) {
      appendAreasOfReport(placed, *onSheet, appearance, place, areas);
    } else if (const std::optional<PaintedArea> area = paintedAreaOf(context_, *object, appearance, onSheet->rect)) {
      areas.push_back(*area);
    }
    for (PaintedArea& area : std::span(areas).subspan(first)) area.isAbove = isAbove;
  }
}

// The band of a nested report cuts what its objects paint.
void BandPainter::findPaintedAreas(const PlacedBand& placed) {
  std::vector<PaintedArea>& areas = *context_.foundAreas;
  const std::size_t first = areas.size();
  const Rect place = context_.dirtyRegion.getRgnBox();
  appendPaintedAreas(placed, place, geometry_.viewport().strip.index, nullptr, areas);

  const Rect visible = withSpaceForBorders(context_.bandArea, context_.target).intersectRect(place);
  for (PaintedArea& area : std::span(areas).subspan(first))
    if (!area.isEllipse) area.rect = area.rect.intersectRect(visible);
}

std::vector<PaintedArea> BandPainter::paintedAreasNear(const Rect& place, int strip) {
  const PlacedBand& placed = *bandOfPainted_;
  const long row = context_.evaluation.row();
  std::vector<PaintedArea> areas;
  if (paintedAreasOfParent_) areas = paintedAreasOfParent_(place, strip);
  if (VnBand* const background = vantile_.background.get(); background && background != placed.band) {
    const PlacedBand layer = geometry_.layer(*background);
    context_.evaluation.moveTo(layer.row);
    appendPaintedAreas(layer, place, strip, nullptr, areas);
  }
  appendPaintedAreas(placed, place, strip, painted_, areas);
  context_.evaluation.moveTo(row);
  return areas;
}

void BandPainter::paintObject(const PlacedBand& placed, const VnObject& object, BandObjects& objects) {
  const Painter paint = painterOf(object.type);
  if (!paint || (context_.hasContent && *context_.hasContent) || !moveToRowOf(placed, object)) return;

  // Only the rectangle and the border are evaluated before it is known that the object is dirty.
  // That test is useless for nested grids, rotated text, marks of a fixed size and the box of a drop-down cell, which can reach beyond
  // their rectangle.
  Evaluation& evaluation = context_.evaluation;
  const Appearance& frame = objects.appearances.frameOf(object, evaluation);
  const std::optional<PlacedObject> onSheet = locate(placed, object, frame, objects);
  if (!onSheet) return;
  context_.deviceOrigin.bandLeft = onSheet->rect.left - leftOnPage(*onSheet);
  const bool mayLeaveRect = frame.font.logFont().escapement != 0 || paintsOutsideRect(object);
  if (!mayLeaveRect && !context_.dirtyRegion.rectInRegion(paintedBounds(frame, onSheet->rect, context_.target.scale))) return;

  if (!objects.placer.isVisible(object, evaluation)) return;
  bandOfPainted_ = &placed;
  painted_ = &object;
  paintOnStrip(*onSheet, objects.appearances.of(object, evaluation), paint);
}

}  // namespace

Rect withSpaceForBorders(Rect area, const Target& target) {
  if (!target.hasSheets()) return area;

  // A nested report is cut off at its right edge, where the next object of its parent may begin.
  const int width = borderWidths(resizeBorder, target.scale).left;
  area.left -= width;
  if (!target.isNested) area.right += width;
  return area;
}

void paintBands(PaintContext& context, const Layout& layout, const Viewport& viewport) {
  const PageGeometry geometry(context.vantile, context.view, context.target, layout, viewport);
  const auto savedDc = context.dc.saveDC();

  // Aggregates "for page" cover the page being painted. Afterwards they cover the rows of the window again, even if this was a printout.
  const auto [windowFirst, windowEnd] = context.view.pageRows();
  setRowsOfPage(context.view, viewport.rowsOfPage.value_or(geometry.visibleRows()));
  BandPainter(context, geometry).paintAll();
  setRowsOfPage(context.view, {windowFirst, windowEnd});
}

}  // namespace vn
