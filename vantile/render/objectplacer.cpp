#include "vantile/render/objectplacer.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <limits>
#include <optional>
#include <set>
#include <utility>

#include "vantile/children/child.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/displayedcontent.h"
#include "vantile/render/dividedtext.h"
#include "vantile/render/labels.h"
#include "vantile/render/nestedlayout.h"
#include "vantile/render/strips.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

bool hasVerticalExpression(const VnObject& object) {
  const auto* line = cast<VnLine>(&object);
  return line ? hasExpression(line->y1) || hasExpression(line->y2) : hasExpression(object.y) || hasExpression(object.height);
}

bool displaysValue(const VnObject& object) { return object.type == VnObjectType::column || object.type == VnObjectType::compute; }

bool displaysText(const VnObject& object) { return displaysValue(object) || object.type == VnObjectType::text; }

bool mustNotBeCut(const VnObject& object) {
  const auto* const report = cast<VnReport>(&object);
  return report ? !breaksAcrossPages(*report) : !isShape(object);
}

bool growsWithContent(const VnInstance& vantile, const VnObject& object) {
  if (object.type == VnObjectType::report) return object.heightAutosize;

  const bool showsNameInstead = vantile.showDefinition && displaysValue(object);
  return object.heightAutosize && displaysText(object) && !showsNameInstead;
}

std::optional<NestedRows> nestedRowsAt(const VnReport& report, const Evaluation& evaluation) {
  const auto* const view = dynamic_cast<const View*>(&evaluation.rows());
  return view ? findNestedRows(*view, evaluation.row(), report) : std::nullopt;
}

// A report without rows uses no width. A grid that slides uses that of its columns.
int widthOfReport(const VnReport& report, Span place, const Evaluation& evaluation, const Target& target) {
  if (!nestedRowsAt(report, evaluation)) return 0;
  return report.slideLeft && isGrid(*childOf(report)) ? drawnReportWidth(report, target, place) : place.width();
}

// The size of a pixel of the screen in the units of the definition, rounded up.
Size screenPixelOf(const VnInstance& vantile) {
  constexpr int many = 1000;
  const Scale scale = gridScaleOf(vantile);
  return {(scale.toUnitsX(many) + many - 1) / many, (scale.toUnitsY(many) + many - 1) / many};
}

// The next two relations compare rectangles in the units of the definition. Objects that overlap by less than a pixel of the screen touch.
// The relations are strict orders even for empty rectangles, so that no two objects can depend on each other.
bool isLeftOf(const Rect& other, const Rect& own, Size pixel) {
  const bool overlapsVertically = other.top + pixel.cy <= own.bottom && own.top + pixel.cy <= other.bottom;
  return overlapsVertically && other.right >= 0 && other.right - pixel.cx < own.left && other.left < own.left;
}

bool isAbove(const Rect& other, const Rect& own, SlideUp mode, Size pixel) {
  const bool overlapsHorizontally = other.left + pixel.cx <= own.right && own.left + pixel.cx <= other.right;
  return (overlapsHorizontally || mode == SlideUp::allAbove) && other.bottom - pixel.cy < own.top && other.top < own.top;
}

// The rectangle in the units of the definition.
Rect definedRectOf(const VnObject& object) { return designRectOf(object, {.units = pixelUnits}); }

}  // namespace

bool hasSeveralGrowingTexts(const VnBand& band) {
  return std::ranges::count_if(band.objects, [](const auto& object) { return object->heightAutosize; }) > 1;
}

long dataRowOf(const VnObject& object, long firstRow) {
  const auto* column = cast<VnColumnObject>(&object);
  return column ? firstRow + column->rowInDetail - 1 : firstRow;
}

ObjectPlacer::ObjectPlacer(const VnInstance& vantile, const VnBand& band, BandAppearances& appearances, const Target& target)
    : appearances_(appearances), target_(target), isLabel_(isLabelBand(vantile, band)), minimumHeight_(bandHeight(band, target.scale)) {
  int lowestBottom = 0;
  for (const auto& object : band.objects) {
    if (object->type == VnObjectType::crosstab || object->sizeToDisplay) continue;
    items_.push_back({.object = object.get(),
                      .designRect = designRectOf(*object, target.scale),
                      .definedRect = definedRectOf(*object),
                      .grows = growsWithContent(vantile, *object)});
    if (const auto* const report = cast<VnReport>(object.get())) items_.back().startsPage = startsNewPage(vantile, *report, target);
    if (object->visible.integer(1)) lowestBottom = std::max(lowestBottom, items_.back().designRect.bottom);
  }
  const bool hasHeadings = vantile.processing == crosstabStyle && &band == vantile.headers.back().get();
  growsWithHeadings_ = hasHeadings && std::ranges::any_of(items_, &Item::grows);
  if (!items_.empty()) bottomGap_ = std::max(minimumHeight_ - lowestBottom, 0);
  std::ranges::stable_sort(items_, {}, [](const Item& item) { return item.definedRect.top; });

  const Size pixel = screenPixelOf(vantile);
  std::set<int> moving;
  for (int index = 0; index < std::ssize(items_); index++) {
    Item& item = items_[index];
    findNeighbours(item, pixel);
    moving.insert(item.leftNeighbours.begin(), item.leftNeighbours.end());
    moving.insert(item.upperNeighbours.begin(), item.upperNeighbours.end());
    if (variesByRow(item)) moving.insert(index);
  }

  for (int index = 0; index < std::ssize(items_); index++) {
    Item& item = items_[index];
    indexes_[item.object] = index;
    item.moves = moving.contains(index);
    if (!item.moves && item.object->visible.integer(1)) minimumHeight_ = std::max(minimumHeight_, item.designRect.bottom + bottomGap_);
  }

  movingByLeft_.assign(moving.begin(), moving.end());
  std::ranges::stable_sort(movingByLeft_, {}, [&](int index) { return items_[index].definedRect.left; });
}

void ObjectPlacer::findNeighbours(Item& item, Size pixel) {
  const VnObject& object = *item.object;
  if (!object.slideLeft && object.slideUp == SlideUp::no) return;

  for (int index = 0; index < std::ssize(items_); index++) {
    Item& other = items_[index];
    if (object.slideUp != SlideUp::no && isAbove(other.definedRect, item.definedRect, object.slideUp, pixel))
      item.upperNeighbours.push_back(index);
    if (object.slideLeft && isLeftOf(other.definedRect, item.definedRect, pixel)) {
      item.leftNeighbours.push_back(index);
      other.isLeftNeighbour = true;
    }
  }

  // An object slides up only if something above it can change its height.
  if (std::ranges::none_of(item.upperNeighbours, [&](int index) { return items_[index].grows; })) item.upperNeighbours.clear();
}

// Whether the item's rectangle, or the height that it demands of the band, can differ from row to row.
bool ObjectPlacer::variesByRow(const Item& item) const {
  const bool slides = !item.leftNeighbours.empty() || !item.upperNeighbours.empty();
  const bool sometimesEnlargesBand = hasExpression(item.object->visible) && item.designRect.bottom + bottomGap_ > minimumHeight_;
  return item.grows || slides || growsWithHeadings_ || sometimesEnlargesBand || hasVerticalExpression(*item.object);
}

// Moves the evaluation to the row that the object displays. Returns false, without moving it, if the line has no such row.
bool ObjectPlacer::moveToRowOf(const VnObject& object, const Line& line, Evaluation& evaluation) {
  const long row = dataRowOf(object, line.firstRow);
  if (row >= line.endRow && row > line.firstRow) return false;

  if (evaluation.row() != row) evaluation.moveTo(row);
  return true;
}

// The item moves as far as the bottom edge of its lowest neighbour has moved. It takes the place of a neighbour that is empty.
void ObjectPlacer::slideUp(Item& item) const {
  const Item* lowest = nullptr;
  for (const int index : item.upperNeighbours) {
    const Item& neighbour = items_[index];
    if (neighbour.isVisible && (!lowest || neighbour.rect.bottom >= lowest->rect.bottom)) lowest = &neighbour;
  }
  if (!lowest) return;

  // The neighbour ends above the item, but after rounding it can reach a pixel into it.
  const int oldEdge = lowest->rect.height() == 0 ? item.unmovedRect.top : std::min(lowest->unmovedRect.bottom, item.unmovedRect.top);
  item.rect = item.rect.offsetRect(0, lowest->rect.bottom - oldEdge);
}

// The item keeps its distance from the neighbour whose content reaches furthest to the right. It takes the place of a report
// without rows.
void ObjectPlacer::slideLeft(Item& item) const {
  const Item* rightmost = nullptr;
  for (const int index : item.leftNeighbours) {
    const Item& neighbour = items_[index];
    if (!neighbour.isVisible) continue;

    // An empty field ends where the text before it does. The distance is that to the nearer field.
    const auto edges = [](const Item& each) { return std::pair(each.contentRight, each.unmovedRect.right); };
    if (!rightmost || edges(neighbour) > edges(*rightmost)) rightmost = &neighbour;
  }
  if (!rightmost) return;

  // The neighbour ends on the left of the item, but after rounding it can reach a pixel into it.
  const bool isEmptyReport = rightmost->object->type == VnObjectType::report && rightmost->contentRight == rightmost->rect.left;
  const int oldEdge = isEmptyReport ? item.unmovedRect.left : std::min(rightmost->unmovedRect.right, item.unmovedRect.left);
  item.rect = item.rect.offsetRect(rightmost->contentRight - oldEdge, 0);
}

// The new page is the first below everything that the definition places above the item, whether or not that slides. Without a report there
// the item begins no page.
void ObjectPlacer::moveToNewPage(Item& item, PagePosition position) const {
  int bottom = 0;
  bool isBelowReport = false;
  for (const Item& other : items_) {
    const bool isReport = other.object->type == VnObjectType::report;
    const bool isAbove = other.designRect.top < item.designRect.top && (isReport || other.designRect.bottom <= item.designRect.top);
    if (!isAbove || !other.isVisible || other.rect.height() == 0) continue;

    bottom = std::max(bottom, other.rect.bottom);
    isBelowReport |= isReport;
  }
  if (isBelowReport) item.rect = item.rect.offsetRect(0, bottom - 1 + position.spaceBelow(bottom - 1) - item.rect.top);
}

// A growing report without rows has no height, so that the objects below it can take its place.
void ObjectPlacer::placeReport(Item& item, const Evaluation& evaluation, PagePosition position) const {
  const VnReport& report = *cast<VnReport>(item.object);
  const std::optional<NestedRows> rows = target_.hasReports ? nestedRowsAt(report, evaluation) : std::nullopt;
  if (!rows) {
    if (item.grows) item.rect.bottom = item.rect.top;
    return;
  }

  // A function of the host that the child calls must not destroy the report object.
  const DefinitionInUse inUse(evaluation.vantile());
  if (item.startsPage && position.pageHeight > 0) moveToNewPage(item, position);
  if (growsWithRows(report)) item.rect = PlacedReport(report, *rows, target_, position, item.rect).rect();
}

// An object that would cross the edge of a page moves below it. A text that no page can hold is divided between its lines.
void ObjectPlacer::avoidPageEdge(Item& item, const Appearance& appearance, Evaluation& evaluation, PagePosition position) const {
  const VnObject& object = *item.object;
  if (!mustNotBeCut(object)) return;

  // The field of a text is moved whole, but that of a turned text need not be as high as the text.
  const bool hasLines = contentKindOf(object, appearance, evaluation) == ContentKind::text;
  const int height = hasLines ? item.rect.height() : wholePartOf(object, appearance, item.rect, target_, evaluation).height();
  const int space = position.spaceBelow(item.rect.top);
  if (height <= space) return;

  const int lineHeight = std::max(appearance.font.getTextMetrics().height, 1);
  const bool isDivided = hasLines && isDividedBetweenPages(height, lineHeight, position);
  if (height <= position.pageHeight || (isDivided && space < lineHeight)) item.rect = item.rect.offsetRect(0, space);
  if (isDivided) item.rect.bottom = item.rect.top + heightWithGaps(item.rect.top, item.rect.height(), lineHeight, position);
}

// What has moved because of the edge of a page pushes down the objects that it would now cover. Objects that overlap without pages, such as
// boxes that share a line, keep their distance. A shape whose height is computed is where the definition wants it.
void ObjectPlacer::stayBelow(const std::vector<const Item*>& pushed, Item& item) {
  if (isShape(*item.object) && hasVerticalExpression(*item.object)) return;

  for (const Item* const other : pushed) {
    const bool isSideBySide = other->rect.right <= item.rect.left || item.rect.right <= other->rect.left;
    if (isSideBySide) continue;

    const int distance = item.unmovedRect.top - other->endlessRect.bottom;
    const int top = distance >= 0 ? other->rect.bottom + distance : item.unmovedRect.top + other->rect.top - other->endlessRect.top;
    const bool wouldBeCovered = item.rect.top < (distance >= 0 ? other->rect.bottom : top);
    if (wouldBeCovered) item.rect = item.rect.offsetRect(0, top - item.rect.top);
  }
}

void ObjectPlacer::placeVertically(Evaluation& evaluation, const Line& line) {
  std::vector<const Item*> pushed;
  isOnPages_ = line.position.pageHeight > 0;
  for (Item& item : items_) {
    if (!item.moves && !isOnPages_) continue;

    const VnObject& object = *item.object;
    const bool hasRow = moveToRowOf(object, line, evaluation);
    const Appearance& appearance = appearances_.of(object, evaluation);

    item.isVisible = hasRow && isVisible(object, evaluation);
    item.unmovedRect = appearance.rect;
    item.rect = appearance.rect;
    const bool isReport = object.type == VnObjectType::report;
    if (item.isVisible && item.grows && !isReport)
      item.rect.bottom = item.rect.top + heightOfContent(object, appearance, target_, evaluation);
    slideUp(item);
    if (item.isVisible && isReport) placeReport(item, evaluation, line.position);
    if (!item.isVisible || !isOnPages_) continue;

    item.endlessRect = isReport ? item.unmovedRect : item.rect;
    const bool slides = !item.upperNeighbours.empty();
    if (!slides) stayBelow(pushed, item);
    avoidPageEdge(item, appearance, evaluation, line.position);
    const bool hasMoved = item.rect.top != item.endlessRect.top || (!isReport && item.rect.bottom != item.endlessRect.bottom);
    if (!slides && hasMoved) pushed.push_back(&item);
  }
  if (growsWithHeadings_) followHeadings();
}

// A bar behind the headings grows with them, and a rule or another object below them moves down.
void ObjectPlacer::followHeadings() {
  int growth = 0;
  int middle = std::numeric_limits<int>::max();
  for (const Item& heading : items_) {
    if (!heading.grows || !heading.isVisible) continue;
    growth = std::max(growth, heading.rect.bottom - heading.unmovedRect.bottom);
    middle = std::min(middle, (heading.unmovedRect.top + heading.unmovedRect.bottom) / 2);
  }

  for (Item& item : items_) {
    const bool slides = !item.upperNeighbours.empty();
    if (item.grows || slides) continue;
    const bool isBelow = item.unmovedRect.top >= middle;
    const bool isBehind = isShape(*item.object) && item.unmovedRect.bottom > middle;
    if (isBelow) item.rect.top += growth;
    if (isBelow || isBehind) item.rect.bottom += growth;
  }
}

void ObjectPlacer::placeHorizontally(Evaluation& evaluation, const Line& line) {
  for (const int index : movingByLeft_) {
    Item& item = items_[index];
    slideLeft(item);
    if (!item.isLeftNeighbour || !item.isVisible) continue;

    moveToRowOf(*item.object, line, evaluation);
    const auto* const report = cast<VnReport>(item.object);
    item.contentRight = item.rect.left + (report ? widthOfReport(*report, {item.rect.left, item.rect.right}, evaluation, target_)
                                                 : widthOfContent(*item.object, appearances_.of(*item.object, evaluation), evaluation));
  }
}

void ObjectPlacer::placeObjects(Evaluation& evaluation, long endRow, PagePosition position) {
  const Line line{evaluation.row(), endRow, position};
  placeVertically(evaluation, line);
  placeHorizontally(evaluation, line);
  if (evaluation.row() != line.firstRow) evaluation.moveTo(line.firstRow);
}

Rect ObjectPlacer::rectOf(const VnObject& object, const Appearance& appearance) const {
  const auto found = indexes_.find(&object);
  if (found == indexes_.end()) return appearance.rect;

  const Item& item = items_[found->second];
  return item.moves || isOnPages_ ? item.rect : appearance.rect;
}

bool ObjectPlacer::isVisible(const VnObject& object, Evaluation& evaluation) const {
  return isLabel_ || evalInt(object.visible, evaluation, 1) != 0;
}

int ObjectPlacer::heightNeeded(Evaluation& evaluation, long endRow, PagePosition position) {
  placeVertically(evaluation, {evaluation.row(), endRow, position});

  int height = minimumHeight_;
  for (const Item& item : items_) {
    if (!(item.moves || isOnPages_) || !item.isVisible) continue;

    // Neither the gap nor an empty object is worth another page.
    const int bottom = item.rect.bottom;
    if (position.pageHeight == 0) {
      height = std::max(height, bottom + bottomGap_);
    } else if (item.rect.height() > 0) {
      height = std::max(height, bottom + std::min(bottomGap_, position.spaceBelow(bottom - 1) - 1));
    }
  }
  return height;
}

int ObjectPlacer::heightOnPages(Evaluation& evaluation, long endRow, PagePosition position, int height) {
  placeVertically(evaluation, {evaluation.row(), endRow, position});

  int result = height;
  for (const Item& item : items_) {
    // What reaches below the band is cut off there.
    const int hiddenHeight = std::max(item.unmovedRect.bottom - height, 0);
    if (item.isVisible && item.unmovedRect.top < height) result = std::max(result, item.rect.bottom - hiddenHeight);
  }
  return result;
}

bool ObjectPlacer::hasObjectBelow(Evaluation& evaluation, int y) {
  return std::ranges::any_of(items_, [&](const Item& item) {
    const VnObject& object = *item.object;
    const Appearance& appearance = appearances_.of(object, evaluation);
    return wholePartOf(object, appearance, rectOf(object, appearance), target_, evaluation).bottom > y && isVisible(object, evaluation);
  });
}

int ObjectPlacer::heightOfHighestText(Evaluation& evaluation) {
  int result = 0;
  for (const Item& item : items_) {
    const VnObject& object = *item.object;
    if (!isVisible(object, evaluation)) continue;

    const Appearance& appearance = appearances_.of(object, evaluation);
    const ContentKind kind = contentKindOf(object, appearance, evaluation);
    const bool hasMark = kind == ContentKind::checkBox || kind == ContentKind::radioButtons;
    if (kind != ContentKind::text && !hasMark) continue;

    // The only line of a field can be higher than its letters, because the border belongs to it.
    const Rect rect = rectOf(object, appearance);
    const bool isOnlyLine = !hasMark && heightBetweenBreaks(object, appearance, rect, target_, evaluation) == 0;
    result = std::max(
        result, isOnlyLine ? wholePartOf(object, appearance, rect, target_, evaluation).height() : appearance.font.getTextMetrics().height);
  }
  return result;
}

CutContent ObjectPlacer::contentCutAt(Evaluation& evaluation, int y, int maxHeight) {
  CutContent cut{y, y};
  for (const Item& item : items_) {
    const VnObject& object = *item.object;
    if (!mustNotBeCut(object) || !isVisible(object, evaluation)) continue;

    const Appearance& appearance = appearances_.of(object, evaluation);
    const Rect rect = wholePartOf(object, appearance, rectOf(object, appearance), target_, evaluation);
    if (rect.top >= y || rect.bottom <= y) continue;

    const int distance = heightBetweenBreaks(object, appearance, rect, target_, evaluation);
    const int top = distance > 0 ? rect.top + (y - rect.top) / distance * distance : rect.top;
    const int bottom = distance > 0 ? std::min(top + distance, rect.bottom) : rect.bottom;
    if (top == y || bottom - top > maxHeight) continue;

    cut.top = std::min(cut.top, top);
    cut.bottom = std::max(cut.bottom, bottom);
  }
  return cut;
}

int ObjectPlacer::pageBreakAbove(Evaluation& evaluation, int y) {
  // Moving the break up for one object may make it cut another, so this repeats until the break stays where it is.
  int previousY;
  do {
    previousY = y;
    y = contentCutAt(evaluation, y, std::numeric_limits<int>::max()).top;
  } while (y < previousY);
  return y;
}

namespace {

struct BandObjectsKey {
  long definitionVersion = 0;
  Scale scale{};

  // The columns of a grid are distributed over the sheets, so their positions depend on the width of the paper.
  int sheetWidth = 0;
  int left = 0;
  int reportWidth = 0;

  bool operator==(const BandObjectsKey&) const = default;
};

struct CachedBandObjects {
  BandObjectsKey key;
  std::shared_ptr<BandObjects> objects;
};

struct BandObjectsCache {
  std::array<CachedBandObjects, Target::modeCount> byMode;
};

}  // namespace

std::shared_ptr<BandObjects> bandObjectsOf(const VnInstance& vantile, const VnBand& band, const Target& target) {
  const BandObjectsKey key{definitionVersion(vantile), target.scale, target.hasSheets() ? target.page.cx : 0, target.start.x,
                           target.reportWidth};

  // The cache is no part of the definition, and no caller can observe its creation.
  CachedBandObjects& cached = const_cast<VnBand&>(band).state.get<BandObjectsCache>().byMode[target.mode];
  if (!cached.objects || cached.key != key) cached = {key, std::make_shared<BandObjects>(vantile, band, target)};
  return cached.objects;
}

}  // namespace vn
