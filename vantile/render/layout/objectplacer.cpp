#include "vantile/render/layout/objectplacer.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <set>
#include <string_view>

#include "vantile/children/child.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/render/appearance/fittingtext.h"
#include "vantile/render/appearance/markrects.h"
#include "vantile/render/layout/contentwidth.h"
#include "vantile/render/layout/dividedtext.h"
#include "vantile/render/layout/labels.h"
#include "vantile/render/layout/nestedtarget.h"
#include "vantile/render/layout/placedreport.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/query/querystyle.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

// The attributes that place the object vertically.
std::array<const VnAttr*, 2> verticalAttributes(const VnObject& object) {
  if (const auto* line = cast<VnLine>(&object)) return {&line->y1, &line->y2};
  return {&object.y, &object.height};
}

bool callsRowHeight(const Expression& expression) {
  return expression.code() == OpCode::rowHeight ||
         std::ranges::any_of(expression.operands, [](const ExpressionPtr& operand) { return callsRowHeight(*operand); });
}

// Whether the object is placed by the height of its row, as a frame around the row or a line below it is.
bool followsRowHeight(const VnObject& object) {
  return std::ranges::any_of(verticalAttributes(object), [](const VnAttr* attribute) {
    return hasExpression(*attribute) && callsRowHeight(*(*attribute)->expression);
  });
}

bool growsWithContent(const VnInstance& vantile, const VnObject& object) {
  if (object.type == VnObjectType::report) return object.heightAutosize;

  // Check boxes and radio buttons are there without a text, too.
  const bool showsNameInstead = vantile.showDefinition && displaysValue(object);
  return object.heightAutosize && showsText(object) && !hasMarks(object) && !showsNameInstead;
}

// The width in which the text of a field stands.
int textWidthOf(const Appearance& appearance, const Target& target) {
  return std::min(appearance.rect.right, target.endOfText(appearance.rect.left)) - appearance.rect.left;
}

bool mayTypeInto(const VnObject& object, const Target& target, Evaluation& evaluation) {
  const auto* const column = cast<VnColumnObject>(&object);
  const VnInstance& vantile = evaluation.vantile();
  return target.hasInputs && column && column->band == &vantile.detail && column->tabSequence != 0 &&
         evalInt(column->protect, evaluation) == 0 && !isDisplayOnly(editStyleOn(vantile, *column, evaluation.row()));
}

int heightOfText(const VnObject& object, const Appearance& appearance, const Target& target, Evaluation& evaluation) {
  const FormattedText value = displayText(object, evaluation);
  const std::string_view text = value.text;
  const TextMetrics& metrics = appearance.font.getTextMetrics();
  if (text.find_first_not_of(' ') == text.npos) return mayTypeInto(object, target, evaluation) ? metrics.height : 0;

  // Most texts are too short to wrap even in the widest characters, and need not be measured.
  const int width = textWidthOf(appearance, target);
  if (std::ssize(text) * metrics.maxCharWidth <= width && text.find_first_of("\r\n") == text.npos) return metrics.height;
  return appearance.font.calcRect(text, width, growingTextFlags(appearance)).cy;
}

std::optional<NestedRows> nestedRowsAt(const VnReport& report, const Evaluation& evaluation) {
  const auto* const view = dynamic_cast<const View*>(&evaluation.rows());
  return view ? findNestedRows(*view, evaluation.row(), report) : std::nullopt;
}

// A report without rows uses no width. A grid that slides uses that of its columns.
int widthOfReport(const VnReport& report, int objectWidth, const Evaluation& evaluation, const Target& target) {
  if (!nestedRowsAt(report, evaluation)) return 0;
  return report.slideLeft && isGrid(*childOf(report)) ? drawnReportWidth(report, target, objectWidth) : objectWidth;
}

// Whether the report goes on beyond the strip on which it begins.
bool continuesOnNextStrip(const VnReport& report, const Rect& rect, const Target& target) {
  if (target.stripLefts.size() <= 1) return false;
  const int right = rect.left + drawnReportWidth(report, target, rect.width());
  return right > target.startOfStrip(rect.left) + target.stripWidth + Target::roundingError;
}

// The width that an object really uses on the evaluation's row. Only left-aligned text can leave space on its right.
int widthOfContent(const VnObject& object, const Appearance& appearance, const Target& target, Evaluation& evaluation) {
  if (!showsText(object) || appearance.alignment != alignLeft || hasMarks(object)) return appearance.rect.width();

  // In a static text "&" marks a mnemonic, and the text may be wider than its rectangle.
  const std::string_view text = displayText(object, evaluation).text;
  if (object.type == VnObjectType::text) return appearance.font.calcRect(text, 0, DT_LEFT).cx;
  return std::min(appearance.font.calcRect(text, 0, DT_NOPREFIX).cx, textWidthOf(appearance, target));
}

// The pixels of this scale are the units of any definition.
constexpr Scale definitionScale{.units = pixelUnits};

// Objects that overlap by so many pixels of the screen only touch. Programs that convert pixels to other units write such definitions.
constexpr int overlapOfTouchingObjects = 1;

}  // namespace

bool hasSeveralGrowingTexts(const VnBand& band) {
  return std::ranges::count_if(band.objects, [](const auto& object) { return showsText(*object) && object->heightAutosize; }) > 1;
}

long dataRowOf(const VnObject& object, long firstRow) {
  const auto* column = cast<VnColumnObject>(&object);
  return column ? firstRow + column->rowInDetail - 1 : firstRow;
}

ObjectPlacer::ObjectPlacer(const VnInstance& vantile, const VnBand& band, BandAppearances& appearances, const Target& target)
    : appearances_(appearances),
      target_(target),
      unzoomedScreen_{.units = vantile.units},
      isLabel_(isLabelBand(vantile, band)),
      minimumHeight_(bandHeight(band, target.scale)) {
  int lowestBottom = 0;
  for (const auto& object : band.objects) {
    if (object->type == VnObjectType::crosstab || object->sizeToDisplay) continue;
    const bool grows = growsWithContent(vantile, *object);
    items_.push_back({.object = object.get(),
                      .designRect = designRectOf(*object, target.scale),
                      .definedRect = designRectOf(*object, definitionScale),
                      .grows = grows,
                      .followsRowHeight = !grows && followsRowHeight(*object)});
    if (const auto* const report = cast<VnReport>(object.get())) items_.back().startsPage = startsNewPage(vantile, *report, target);
    if (object->visible.integer(1)) lowestBottom = std::max(lowestBottom, items_.back().designRect.bottom);
  }
  if (!items_.empty()) bottomGap_ = std::max(minimumHeight_ - lowestBottom, 0);
  std::ranges::stable_sort(items_, {}, [](const Item& item) { return item.definedRect.top; });

  std::set<int> moving;
  for (int index = 0; index < std::ssize(items_); index++) {
    Item& item = items_[index];
    findNeighbours(item);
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

// isLeftOf and isAbove compare the beginnings of objects in units of the definition, because two objects can begin on the same pixel. They
// are strict orders even for empty objects, so that no two objects can depend on each other.

// Each object counts as at least one pixel high, because a field can grow from no height at all.
bool ObjectPlacer::isLeftOf(const Item& other, const Item& item) const {
  const auto bottomOf = [](const Rect& rect) { return std::max(rect.bottom, rect.top + 1); };
  const bool overlapsVertically = other.designRect.top < bottomOf(item.designRect) && item.designRect.top < bottomOf(other.designRect);
  return overlapsVertically && other.definedRect.right >= 0 && other.definedRect.left < item.definedRect.left &&
         unzoomedScreen_.toPixelsX(other.definedRect.right - item.definedRect.left) <= overlapOfTouchingObjects;
}

bool ObjectPlacer::isAbove(const Item& other, const Item& item) const {
  const bool overlapsHorizontally = other.designRect.left < item.designRect.right && item.designRect.left < other.designRect.right;
  return (overlapsHorizontally || item.object->slideUp == SlideUp::allAbove) && other.definedRect.top < item.definedRect.top &&
         unzoomedScreen_.toPixelsY(other.definedRect.bottom - item.definedRect.top) <= overlapOfTouchingObjects;
}

void ObjectPlacer::findNeighbours(Item& item) {
  const VnObject& object = *item.object;

  // The strips are divided between the fields of a wide report where the definition places them, so it must not slide away from there.
  const auto* const report = cast<VnReport>(&object);
  const bool slidesLeft = object.slideLeft && !(report && continuesOnNextStrip(*report, item.designRect, target_));
  if (!slidesLeft && object.slideUp == SlideUp::no) return;

  for (int index = 0; index < std::ssize(items_); index++) {
    Item& other = items_[index];
    if (object.slideUp != SlideUp::no && !other.followsRowHeight && isAbove(other, item)) item.upperNeighbours.push_back(index);
    if (slidesLeft && isLeftOf(other, item)) {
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
  const bool hasVerticalExpression =
      std::ranges::any_of(verticalAttributes(*item.object), [](const VnAttr* attribute) { return hasExpression(*attribute); });
  const bool sometimesEnlargesBand = hasExpression(item.object->visible) && item.designRect.bottom + bottomGap_ > minimumHeight_;
  return item.grows || slides || sometimesEnlargesBand || hasVerticalExpression;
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

// The item keeps its distance from the neighbour that reaches furthest to the right, and takes the place of a report without rows.
// It stays on its strip, because no strip may show the space to the left of it.
void ObjectPlacer::slideLeft(Item& item) const {
  // Texts without a gap between their fields would run into each other, so such fields only move together.
  const auto endOf = [&](const Item& neighbour) {
    const bool touchesItem = unzoomedScreen_.toPixelsX(item.definedRect.left - neighbour.definedRect.right) <= 0;
    return touchesItem ? neighbour.rect.right : neighbour.contentRight;
  };

  const Item* rightmost = nullptr;
  for (const int index : item.leftNeighbours) {
    const Item& neighbour = items_[index];
    if (neighbour.isVisible && (!rightmost || endOf(neighbour) > endOf(*rightmost))) rightmost = &neighbour;
  }
  if (!rightmost) return;

  const int end = endOf(*rightmost);
  const bool isEmptyReport = rightmost->object->type == VnObjectType::report && end == rightmost->rect.left;
  const int oldEdge = isEmptyReport ? item.unmovedRect.left : rightmost->unmovedRect.right;
  const int left = item.unmovedRect.left;
  const int distance = std::max(end - oldEdge, std::min(target_.startOfStrip(left) - left, 0));
  item.rect = item.rect.offsetRect(distance, 0);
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
void ObjectPlacer::avoidPageEdge(Item& item, const Appearance& appearance, PagePosition position) {
  const VnObject& object = *item.object;
  const auto* const report = cast<VnReport>(&object);
  const bool isPicture = object.type == VnObjectType::bitmap || object.type == VnObjectType::graph;
  const bool mustNotBeCut = showsText(object) || isPicture || (report && !breaksAcrossPages(*report));
  const int space = position.spaceBelow(item.rect.top);
  if (!mustNotBeCut || item.rect.height() <= space) return;

  const int lineHeight = std::max(appearance.font.getTextMetrics().height, 1);
  const bool isDivided = showsText(object) && isDividedBetweenPages(item.rect.height(), lineHeight, position);
  if (item.rect.height() <= position.pageHeight || (isDivided && space < lineHeight)) item.rect = item.rect.offsetRect(0, space);
  if (isDivided) item.rect.bottom = item.rect.top + heightWithGaps(item.rect.top, item.rect.height(), lineHeight, position);
}

// What has moved below the edge of a page pushes down the objects that it would now cover, but that were below it before.
void ObjectPlacer::stayBelow(const std::vector<const Item*>& pushed, Item& item) {
  for (const Item* const other : pushed) {
    const bool isSideBySide = other->rect.right <= item.rect.left || item.rect.right <= other->rect.left;
    const int distance = item.unmovedRect.top - other->unmovedRect.bottom;
    if (!isSideBySide && distance >= 0 && item.rect.top < other->rect.bottom)
      item.rect = item.rect.offsetRect(0, other->rect.bottom + distance - item.rect.top);
  }
}

void ObjectPlacer::placeVertically(Evaluation& evaluation, const Line& line) {
  placementNumber_++;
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
    if (item.isVisible && item.grows && !isReport) item.rect.bottom = item.rect.top + heightOfText(object, appearance, target_, evaluation);
    slideUp(item);
    if (item.isVisible && isReport) placeReport(item, evaluation, line.position);
    if (!item.isVisible || !isOnPages_) continue;

    const bool slides = !item.upperNeighbours.empty();
    if (!slides) stayBelow(pushed, item);
    const int top = item.rect.top;
    avoidPageEdge(item, appearance, line.position);
    if (!slides && (item.rect.top != top || top != item.unmovedRect.top)) pushed.push_back(&item);
  }
}

void ObjectPlacer::placeHorizontally(Evaluation& evaluation, const Line& line) {
  for (const int index : movingByLeft_) {
    Item& item = items_[index];
    slideLeft(item);
    if (!item.isLeftNeighbour || !item.isVisible) continue;

    moveToRowOf(*item.object, line, evaluation);
    const auto* const report = cast<VnReport>(item.object);
    item.contentRight =
        item.rect.left + (report ? widthOfReport(*report, item.rect.width(), evaluation, target_)
                                 : widthOfContent(*item.object, appearances_.of(*item.object, evaluation), target_, evaluation));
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
    if (!(item.moves || isOnPages_) || !item.isVisible || item.followsRowHeight) continue;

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

int ObjectPlacer::pageBreakAbove(Evaluation& evaluation, int y) {
  // Moving the break up for one object may make it cut another, so this repeats until the break stays where it is.
  int previousY;
  do {
    previousY = y;
    for (const Item& item : items_) {
      const VnObject& object = *item.object;
      const bool mustNotBeCut = showsText(object) || object.type == VnObjectType::bitmap;
      if (!mustNotBeCut || !evalInt(object.visible, evaluation, 1)) continue;

      const Appearance& appearance = appearances_.of(object, evaluation);
      const Rect rect = rectOf(object, appearance);
      if (rect.top >= y || rect.bottom <= y) continue;

      const int lineHeight = std::max(appearance.font.getTextMetrics().height, 1);
      const bool hasSeveralLines = showsText(object) && rect.height() >= lineHeight * 3 / 2;
      y = hasSeveralLines ? rect.top + (y - rect.top) / lineHeight * lineHeight : rect.top;
    }
  } while (y < previousY);
  return y;
}

namespace {

struct BandObjectsKey {
  long definitionVersion = 0;
  Scale scale{};

  // The columns of a grid are distributed over the sheets, and fields end at their edges.
  int sheetWidth = 0;
  std::vector<int> stripLefts{};
  int left = 0;
  int reportWidth = 0;
  int columnWidth = 0;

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
  const BandObjectsKey key{.definitionVersion = definitionVersion(vantile),
                           .scale = target.scale,
                           .sheetWidth = target.hasSheets() ? target.page.cx : 0,
                           .stripLefts = target.stripLefts,
                           .left = target.start.x,
                           .reportWidth = target.reportWidth,
                           .columnWidth = target.columnWidth};

  // The cache is no part of the definition, and no caller can observe its creation.
  CachedBandObjects& cached = const_cast<VnBand&>(band).state.get<BandObjectsCache>().byMode[target.mode];
  if (!cached.objects || cached.key != key) cached = {key, std::make_shared<BandObjects>(vantile, band, target)};
  return cached.objects;
}

}  // namespace vn
