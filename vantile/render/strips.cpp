#include "vantile/render/strips.h"

#include <algorithm>
#include <cstddef>
#include <functional>
#include <numeric>
#include <set>
#include <span>
#include <string_view>
#include <utility>

#include "platform/draw/constants.h"
#include "platform/draw/textlines.h"
#include "vantile/children/child.h"
#include "vantile/children/nestedrows.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/gridtable.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/contentwidth.h"
#include "vantile/render/displayedcontent.h"
#include "vantile/render/fittingtext.h"
#include "vantile/render/nestedinfo.h"
#include "vantile/render/nestedlayout.h"
#include "vantile/render/objectplacer.h"
#include "vantile/render/painters/common.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

// Two objects that meet in the definition can overlap by a pixel after rounding.
constexpr int roundingError = 1;

bool isWithin(Span span, int left, int right) { return span.left >= left - roundingError && span.right <= right + roundingError; }

Span unite(Span a, Span b) { return {std::min(a.left, b.left), std::max(a.right, b.right)}; }

// Whether the object can be at another place on each row.
bool movesSideways(const VnObject& object) {
  if (const auto* const line = cast<VnLine>(&object)) return hasExpression(line->x1) || hasExpression(line->x2);
  return object.slideLeft || hasExpression(object.x) || hasExpression(object.width);
}

bool isAlwaysTheSame(const VnObject& object) {
  const auto* const text = cast<VnText>(&object);
  return text && !hasExpression(text->text) && !movesSideways(object);
}

// The reports that contain an object of a nested list, from the outermost to the innermost.
using ReportPath = std::vector<const VnReport*>;

// The rows on a page, or those that a nested list shows there.
struct PrintedRows {
  const VnInstance& vantile;
  View& view;
  const Target& target;
  const LayoutInfo& info;
  const Layout& layout;

  // Where the page begins in the layout.
  long top;

  PagePosition positionOf(const VnBand& band, long row) const {
    return band.kind == VnBand::detail && row < layout.rowCount() ? layout.positionOf(row) : PagePosition{};
  }
};

// While this exists, aggregates "for page" cover some rows.
class RowsOfPageGuard {
 public:
  RowsOfPageGuard(View& view, const VisibleRows& rows) : view_(view), previous_(view.pageRows()) { setRowsOfPage(view, rows); }
  ~RowsOfPageGuard() { view_.setPageRows(previous_.first, previous_.end); }

  RowsOfPageGuard(const RowsOfPageGuard&) = delete;
  RowsOfPageGuard& operator=(const RowsOfPageGuard&) = delete;

 private:
  View& view_;
  const RowSpan previous_;
};

// Returns the target for the objects of a nested list whose left edge is at `left` on the page.
Target listTarget(const NestedRows& rows, const Target& parent, int left, int width) {
  Target target = parent;
  target.isNested = true;
  target.scale.units = rows.vantile.units;
  target.start.x = left;
  target.reportWidth = width;
  return target;
}

// Returns the edges on the page that the static texts of a nested list do not cross.
Span edgesOfList(const Target& target) {
  return target.reportWidth > 0 ? Span{target.start.x, target.start.x + target.reportWidth} : noEdges;
}

std::optional<NestedRows> findFirstNestedRows(const View& parent, long row, const VnReport& report) {
  for (; row < parent.rowCount(); row++) {
    if (const std::optional<NestedRows> rows = findNestedRows(parent, row, report)) return rows;
  }
  return std::nullopt;
}

// An object that has to be displayed on some strip.
struct Item {
  const VnObject* object;

  // The rectangle of the object on all rows.
  Span frame;
  int top = 0;
  int bottom = 0;

  // This is empty if the object is no part of a nested report.
  ReportPath reports{};

  // What the object shows on each row, or on all of them together if that fits on a sheet. This is found out when it matters.
  std::optional<std::vector<Span>> contents{};

  // The columns that have this shape behind them, if there are several. It stands on each of their sheets.
  std::vector<const Item*> columnsOnShape{};

  // Returns null if the object is no part of a nested report.
  const VnObject* list() const { return reports.empty() ? nullptr : reports.front(); }
};

// Items that stay together.
struct Unit {
  Span frame;
  std::vector<Item*> items;
  bool isPlaced = false;
};

class StripDivision {
 public:
  StripDivision(VnInstance& vantile, const Target& target, const InfoOfPage& infoOf)
      : vantile_(vantile), target_(target), infoOf_(infoOf), view_(viewOf(vantile)), sheetWidth_(std::max(target.page.cx, 1)) {
    addObjects(vantile, target, view_, /*reports=*/{});
    placeWideGrids();

    // A report that slides or moves may need several sheets only on some rows.
    std::erase_if(items_, [&](const Item& item) { return dividedReports_.contains(item.object); });
  }

  PageStrips divide() {
    std::vector<Item*> all;
    for (Item& item : items_) all.push_back(&item);
    if (rightOfGrids_ == 0) return divide(all);

    PageStrips page{.width = sheetWidth_};
    while (page.lefts.back() + sheetWidth_ < rightOfGrids_) page.lefts.push_back(page.lefts.back() + sheetWidth_);
    const std::size_t gridSheets = page.lefts.size();
    while (!all.empty()) {
      // What stands behind a grid shares its sheets. Each other list is divided for itself.
      const GridSide side = sideOf(*all.front());
      const VnObject* const list = all.front()->list();
      const auto others = std::ranges::stable_partition(
          all, [&](const Item* item) { return sideOf(*item) == side && (side != GridSide::above || item->list() == list); });
      const std::vector<Item*> group(all.begin(), others.begin());
      all.erase(all.begin(), others.begin());

      const auto strips = std::make_shared<const PageStrips>(divide(group, side == GridSide::behindGrown ? gridSheets : 0));
      while (page.lefts.size() < strips->lefts.size()) page.lefts.push_back(page.lefts.back() + sheetWidth_);
      for (const Item* const item : group) page.divisionOfObject[item->list() ? item->list() : item->object] = strips;
    }
    return page;
  }

 private:
  void addObjects(VnInstance& vantile, const Target& target, const View& view, const ReportPath& reports) {
    for (const VnBand* const band : vantile.bands()) addBand(vantile, *band, target, view, reports);
  }

  void addBand(VnInstance& vantile, const VnBand& band, const Target& target, const View& view, const ReportPath& reports) {
    std::vector<const VnObject*> pending;
    for (const auto& object : band.objects) {
      if (!object->sizeToDisplay && object->type != VnObjectType::crosstab) pending.push_back(object.get());
    }
    const bool slides = std::ranges::any_of(pending, &VnObject::slideLeft);
    const long rowsPerLine = band.kind == VnBand::detail ? std::max(vantile.rowsPerDetail, 1) : 1;
    BandObjects objects(vantile, band, target);
    Evaluation evaluation(vantile, view);

    // Most objects are settled by the first row.
    for (long row = 0; !pending.empty() && (row == 0 || row < view.rowCount()); row += rowsPerLine) {
      evaluation.moveTo(row);
      if (slides) objects.placer.placeObjects(evaluation, std::min(row + rowsPerLine, view.rowCount()));
      std::erase_if(pending, [&](const VnObject* object) {
        if (!objects.placer.isVisible(*object, evaluation)) return !hasExpression(object->visible);

        const Appearance& frame = objects.appearances.frameOf(*object, evaluation);
        const Rect rect = (slides ? objects.placer.rectOf(*object, frame) : frame.rect).offsetRect(target.start.x, 0);
        if (const auto* const report = cast<VnReport>(object)) {
          addReport(*report, rect, target, view, row, reports);
        } else {
          // A slanted text leaves its rectangle.
          const Appearance& appearance = objects.appearances.of(*object, evaluation);
          const bool isSlanted = showsText(*object) && appearance.font.logFont().escapement != 0;
          const std::optional<Span> content = isSlanted ? contentOf(*object, appearance, rect, target, evaluation) : std::nullopt;
          const Span extent = content ? unite({rect.left, rect.right}, *content) : Span{rect.left, rect.right};
          add({object, {std::max(extent.left, 0), std::max(extent.right, 0)}, rect.top, rect.bottom, reports});
        }
        return !movesSideways(*object);
      });
    }
  }

  void add(const Item& item) {
    const auto found = std::ranges::find(items_, item.object, &Item::object);
    if (found == items_.end()) {
      items_.push_back(item);
    } else {
      found->frame = unite(found->frame, item.frame);
      found->top = std::min(found->top, item.top);
      found->bottom = std::max(found->bottom, item.bottom);
    }
  }

  // A nested list that is wider than the paper is divided between its columns.
  void addReport(const VnReport& report, const Rect& rect, const Target& target, const View& view, long row, const ReportPath& reports) {
    const int right = rect.left + drawnReportWidth(report, target, {rect.left - target.start.x, rect.right - target.start.x});
    if (right == rect.left) return;

    const std::optional<NestedRows> rows = right > sheetWidth_ + roundingError ? findFirstNestedRows(view, row, report) : std::nullopt;
    if (rows && isGrid(rows->vantile)) return wideGrids_.push_back({&report, {rect.left, rect.right}, right, reports.empty()});
    if (!rows || rows->vantile.print.columns > 1 || fillsObject(rows->vantile))
      return add({&report, {std::max(rect.left, 0), right}, rect.top, rect.bottom, reports});

    dividedReports_.insert(&report);
    ReportPath path = reports;
    path.push_back(&report);
    const Span place{rect.left - target.start.x, rect.right - target.start.x};
    const int width = widthWithinParent(target, place.left, reportWidth(report, target, place));
    addObjects(rows->vantile, listTarget(*rows, target, rect.left, width), *rows->view, path);
  }

  // The columns of a grid have been placed on whole sheets. It is printed like any other object if it does not begin on the first sheet and
  // fits on another, or if another grid has grown over its place. Then its columns need not avoid the edges of the sheets.
  void placeWideGrids() {
    std::ranges::stable_sort(wideGrids_, {}, [](const WideGrid& grid) { return grid.defined.left; });
    for (const WideGrid& grid : wideGrids_) {
      Target sheet = target_;
      sheet.start.x = 0;
      const int width = drawnReportWidth(*grid.report, sheet, {0, grid.defined.width()});
      const bool fitsOnLaterSheet = grid.defined.left >= sheetWidth_ - roundingError && width <= sheetWidth_;
      if (grid.isOnPage && (fitsOnLaterSheet || sideOf({.object = grid.report, .frame = grid.defined}) == GridSide::behindGrown)) {
        add({.object = grid.report, .frame = {grid.defined.left, grid.defined.left + width}});
        continue;
      }
      rightOfGrids_ = std::max(rightOfGrids_, grid.right);
      const bool hasGrown = grid.right > grid.defined.right + roundingError;
      if (grid.isOnPage) dividedGrids_.push_back({grid.report->band, hasGrown ? grid.defined.right : grid.right, hasGrown});
      dividedReports_.insert(grid.report);
    }
  }

  // The rows that an object of a band displays on a page. The header displays the first, and the other bands of the page the last of them.
  static std::vector<long> rowsShownIn(const VnBand& band, const PrintedRows& printed) {
    const auto [first, end] = printed.layout.visibleRowsFrom(printed.top);
    if (first < 0) return {0};

    const bool showsEachRow = band.kind == VnBand::detail || band.kind == VnBand::groupHeader || band.kind == VnBand::groupTrailer;
    if (!showsEachRow) return {band.kind == VnBand::header ? first : end - 1};

    std::vector<long> rows(std::size_t(end - first));
    std::iota(rows.begin(), rows.end(), first);
    return rows;
  }

  const std::vector<Span>& contentsOf(Item& item) const {
    if (!item.contents) item.contents = showsText(*item.object) ? findContents(item) : std::vector{item.frame};
    return *item.contents;
  }

  std::vector<Span> findContents(const Item& item) const {
    std::vector<Span> contents;
    const std::shared_ptr<const Layout> layout = layoutOf(vantile_, target_);
    for (const Page& page : layout->pages()) {
      const RowsOfPageGuard guard(view_, layout->rowsBeginningOnPages(std::size_t(page.number) - 1, 1));
      addContents(*item.object, item.reports, {vantile_, view_, target_, infoOf_(page), *layout, page.top}, contents);
      if (item.reports.empty() && isAlwaysTheSame(*item.object) && !contents.empty()) break;
    }
    if (contents.empty()) return contents;

    Span all = contents.front();
    for (const Span content : contents) all = unite(all, content);
    return all.width() <= sheetWidth_ ? std::vector{all} : contents;
  }

  // Where the definition places an item in relation to the grids that fill several sheets.
  enum class GridSide {
    above,  // Or below them, or on their left
    behind,

    // A grid has grown over the place of the item, which is therefore printed on the sheets behind the grid.
    behindGrown,
  };

  GridSide sideOf(const Item& item) const {
    const VnObject* const list = item.list();
    int left = item.frame.left;
    for (const Item& other : items_)
      if (list && other.list() == list) left = std::min(left, other.frame.left);

    const VnBand* const band = (list ? list : item.object)->band;
    GridSide side = GridSide::above;
    for (const DividedGrid& grid : dividedGrids_) {
      if (grid.band == band && left >= grid.right - roundingError)
        side = std::max(side, grid.hasGrown ? GridSide::behindGrown : GridSide::behind);
    }
    return side;
  }

  // Adds what an object shows on each of the rows, or in the reports that they contain.
  void addContents(const VnObject& object, std::span<const VnReport* const> reports, const PrintedRows& printed,
                   std::vector<Span>& contents) const {
    const DefinitionInUse guard(printed.vantile);
    const VnObject& placed = reports.empty() ? object : *reports.front();
    const std::shared_ptr<BandObjects> objects = bandObjectsOf(printed.vantile, *placed.band, printed.target);
    Evaluation evaluation(printed.vantile, printed.view, printed.info);
    for (const long row : rowsShownIn(*placed.band, printed)) {
      evaluation.moveTo(row);
      if (!objects->placer.isVisible(placed, evaluation)) continue;

      const bool isMoved = placed.slideLeft || !reports.empty();
      if (isMoved) {
        const long endRow = std::min(row + 1, std::max(printed.view.rowCount(), 1L));
        objects->placer.placeObjects(evaluation, endRow, printed.positionOf(*placed.band, row));
      }
      const Appearance& appearance = objects->appearances.of(placed, evaluation);
      const Rect rect = isMoved ? objects->placer.rectOf(placed, appearance) : appearance.rect;
      if (!reports.empty()) {
        addContentsOfReport(object, reports, rect, evaluation, printed, contents);
        continue;
      }

      const Rect onPage = rect.offsetRect(printed.target.start.x, 0);
      if (const std::optional<Span> content =
              contentOnSheets(object, appearance, onPage, printed.target, evaluation, edgesOfList(printed.target)))
        contents.push_back({std::max(content->left, 0), std::max(content->right, 0)});
      if (isAlwaysTheSame(object)) break;
    }
  }

  // Adds what an object shows in the part of a nested list that is on the page. `rect` is that of the report in its band.
  void addContentsOfReport(const VnObject& object, std::span<const VnReport* const> reports, const Rect& rect, const Evaluation& parentRow,
                           const PrintedRows& printed, std::vector<Span>& contents) const {
    const VnReport& report = *reports.front();
    const long row = parentRow.row();
    const std::optional<NestedRows> rows = findNestedRows(printed.view, row, report);
    if (!rows) return;

    const PlacedReport placed(report, *rows, printed.target, printed.positionOf(*report.band, row), rect);
    const Target target = listTarget(*rows, printed.target, printed.target.start.x + rect.left, placed.target().reportWidth);
    const NestedInfo info(*rows, target, parentRow);
    const bool isInRow = report.band->kind == VnBand::detail;
    const long top = isInRow ? printed.top - printed.layout.detailTop(row) : 0;
    const long height = isInRow ? printed.layout.usedHeightOfPageAt(printed.top) : Target::endlessPage;
    for (const PlacedReport::Fragment& fragment : placed.fragmentsBetween(int(top), int(top + height))) {
      for (const Viewport& viewport : fragment.viewports) {
        const RowsOfPageGuard guard(*rows->view, viewport.rowsOfPage.value_or(VisibleRows{}));
        addContents(object, reports.subspan(1), {rows->vantile, *rows->view, target, info, placed.layout(), viewport.scrollY}, contents);
      }
    }
  }

  // The rectangle of an item, or what it shows on all rows if that fits on a sheet.
  Span extentOf(Item& item) const {
    const std::vector<Span>& contents = contentsOf(item);
    return contents.size() == 1 ? contents.front() : item.frame;
  }

  // Whether one of the two lists contains the other. Lists that are only above each other on the page have nothing in common.
  static bool isPartOfSameList(const Item& item, const Item& other) {
    const std::size_t depth = std::min(item.reports.size(), other.reports.size());
    return std::equal(item.reports.begin(), item.reports.begin() + std::ptrdiff_t(depth), other.reports.begin());
  }

  // Returns the columns that have a shape behind them, or that a rule separates from what is above or below. Those of its own list come
  // before others, because a shape in the detail band can belong to one of several lines of fields, and a list can stand over other
  // objects.
  static std::vector<const Item*> columnsOn(const Item& shape, std::span<const Unit> columns) {
    std::vector<const Item*> covered;
    for (const Unit& unit : columns) {
      const Item& column = *unit.items.front();
      const int overlap = std::min(shape.frame.right, column.frame.right) - std::max(shape.frame.left, column.frame.left);
      if (2 * overlap > column.frame.width() && isPartOfSameList(shape, column)) covered.push_back(&column);
    }
    const auto isInOwnList = [&](const Item* column) { return column->reports == shape.reports; };
    if (std::ranges::any_of(covered, isInOwnList)) std::erase_if(covered, std::not_fn(isInOwnList));
    const auto isInSameLine = [&](const Item* column) {
      return column->object->band == shape.object->band && column->top < shape.bottom && column->bottom > shape.top;
    };
    if (std::ranges::any_of(covered, isInSameLine)) std::erase_if(covered, std::not_fn(isInSameLine));
    return covered;
  }

  // A heading, a total or a shape goes with the column of the detail band that is above or below most of it, or else with the only one that
  // it covers or that is below its field. A column of its own list comes before those of the lists around it and inside it. A shape behind
  // several columns goes with none of them.
  std::vector<Unit> makeUnits(std::span<Item* const> items) const {
    const auto isColumn = [](const Item& item) { return item.object->band->kind == VnBand::detail && showsText(*item.object); };
    const bool isDivided = std::ranges::any_of(items, [&](const Item* item) { return !isWithin(item->frame, 0, sheetWidth_); });
    std::vector<Unit> units;
    for (Item* const item : items) {
      // A text of the definition may leave its rectangle.
      const bool mayBeWider = isDivided && cast<VnText>(item->object);
      if (isColumn(*item)) units.push_back({mayBeWider ? extentOf(*item) : item->frame, {item}});
    }

    std::vector<Span> columns;
    for (const Unit& unit : units) columns.push_back(unit.frame);
    for (Item* const item : items) {
      if (!isShape(*item->object)) continue;
      item->columnsOnShape = columnsOn(*item, units);
      if (item->columnsOnShape.size() == 1) item->columnsOnShape.clear();
    }
    for (Item* const item : items) {
      if (isColumn(*item)) continue;

      const Span extent = isDivided ? extentOf(*item) : item->frame;
      const auto overlap = [&](Span column) { return std::min(extent.right, column.right) - std::max(extent.left, column.left); };
      const auto isCovered = [&](Span column) { return 2 * overlap(column) > column.width(); };
      const bool coversOneColumn = std::ranges::count_if(columns, isCovered) == 1;

      // A short heading can stand beside its column although its field is above it.
      int widthOverColumns = 0;
      for (std::size_t index = 0; index < columns.size(); index++) {
        if (units[index].items.front()->reports == item->reports) widthOverColumns += std::max(overlap(columns[index]), 0);
      }
      const auto isUnderField = [&](Span column) {
        const int underField = std::min(item->frame.right, column.right) - std::max(item->frame.left, column.left);
        const int widthOverOthers = widthOverColumns - std::max(overlap(column), 0);
        return 2 * underField > item->frame.width() && 4 * widthOverOthers <= extent.width();
      };
      const auto isBeside = [&](Span column) {
        const bool belongsTogether = 2 * overlap(column) > extent.width() || (coversOneColumn && isCovered(column)) || isUnderField(column);
        return belongsTogether && unite(extent, column).width() <= sheetWidth_;
      };
      const auto findColumn = [&](auto isCandidate) {
        std::size_t column = 0;
        while (column < columns.size() && !(isBeside(columns[column]) && isCandidate(*units[column].items.front()))) column++;
        return column;
      };
      const bool canJoin = showsText(*item->object) || (isShape(*item->object) && item->columnsOnShape.empty());
      std::size_t column = findColumn([&](const Item& other) { return other.reports == item->reports; });
      if (column == columns.size()) column = findColumn([&](const Item& other) { return isPartOfSameList(*item, other); });
      if (canJoin && column < columns.size() && unite(units[column].frame, extent).width() <= sheetWidth_) {
        units[column].frame = unite(units[column].frame, extent);
        units[column].items.push_back(item);
      } else {
        units.push_back({extent, {item}});
      }
    }
    return units;
  }

  // Returns what the items of a unit show, as one span if that fits on a sheet.
  std::vector<Span> contentsOf(const Unit& unit) const {
    std::vector<Span> contents;
    for (Item* const item : unit.items) {
      const std::vector<Span>& shown = contentsOf(*item);
      contents.insert(contents.end(), shown.begin(), shown.end());
    }
    if (contents.empty()) return contents;

    Span all = contents.front();
    for (const Span content : contents) all = unite(all, content);
    return all.width() <= sheetWidth_ ? std::vector{all} : contents;
  }

  // Each strip begins with the first content that the strips before it do not show whole.
  // The items are left out on the first sheets.
  PageStrips divide(std::span<Item* const> items, std::size_t sheetsBefore = 0) const {
    PageStrips page{.width = sheetWidth_};
    const int nowhere = -2 * sheetWidth_;
    if (sheetsBefore > 0) page.lefts.assign(sheetsBefore, nowhere);
    std::vector<Unit> units = makeUnits(items);
    while (true) {
      std::optional<int> next = placeUnits(units, page);
      if (next && keepColumnsWithoutTotals(units, page)) next = placeUnits(units, page);
      if (!next) {
        findStripsOfBars(units, items, page);
        return page;
      }
      // What stands to the right of a wide grid must not get onto a sheet that the grid still fills.
      const int behindLast = page.lefts.back() + sheetWidth_;
      page.lefts.push_back(sheetsBefore == 0 && behindLast < rightOfGrids_ ? std::min(*next, behindLast) : *next);
    }
  }

  // A bar behind several columns would show an empty piece of itself on a strip that has neither a column nor a heading of it.
  static void findStripsOfBars(const std::vector<Unit>& units, std::span<Item* const> items, PageStrips& page) {
    for (const Unit& unit : units) {
      if (unit.isPlaced || unit.items.front()->columnsOnShape.empty() || cast<VnGroupBox>(unit.items.front()->object)) continue;

      const Item& bar = *unit.items.front();
      std::set<int> strips;
      bool isOnSeveral = false;
      for (const Item* const item : items) {
        const bool isOnBar =
            item->frame.left < bar.frame.right && item->frame.right > bar.frame.left && item->top < bar.bottom && item->bottom > bar.top;
        const bool isHeading = isOnBar && item->object->band == bar.object->band && !isShape(*item->object);
        if (!isHeading && std::ranges::count(bar.columnsOnShape, item) == 0) continue;

        const auto found = page.stripOfObject.find(item->object);
        if (found == page.stripOfObject.end()) {
          isOnSeveral = true;
        } else {
          strips.insert(found->second);
        }
      }
      if (!isOnSeveral) page.stripsOfBar[bar.object] = std::move(strips);
    }
  }

  // Places the units that fit on the last strip. Returns where a further strip has to begin for the others, or nullopt if they need none.
  std::optional<int> placeUnits(std::vector<Unit>& units, PageStrips& page) const {
    std::optional<int> next;
    for (Unit& unit : units) {
      const std::optional<int> left = unit.isPlaced ? std::nullopt : placeOrFindLeft(unit, page);
      if (left) next = std::min(next.value_or(*left), *left);
    }
    return next ? std::optional(withWholeShape(units, page, *next)) : std::nullopt;
  }

  // Returns where a further strip begins that would begin at `left` in the middle of a shape. If that has none of its columns on an earlier
  // strip, and they fit on this one with the whole shape, it begins further left.
  int withWholeShape(const std::vector<Unit>& units, const PageStrips& page, int left) const {
    int result = left;
    for (const Unit& unit : units) {
      if (unit.isPlaced || unit.items.front()->columnsOnShape.empty()) continue;

      const Item& shape = *unit.items.front();
      const auto isPlaced = [&](const Item* column) { return page.stripOfObject.contains(column->object); };
      const bool isCut = shape.frame.left < left && shape.frame.right > left;
      if (!isCut || std::ranges::any_of(shape.columnsOnShape, isPlaced)) continue;

      Span whole = shape.frame;
      for (const Unit& other : units)
        if (!other.isPlaced && std::ranges::count(shape.columnsOnShape, other.items.front()) > 0) whole = unite(whole, other.frame);
      if (whole.width() <= sheetWidth_ && whole.left > page.lefts.back()) result = std::min(result, whole.left);
    }
    return result;
  }

  // Whether the last strip has all columns that stand on a shape. This is true of everything else.
  static bool hasColumnsOnLastStrip(const Item& item, const PageStrips& page) {
    return std::ranges::all_of(item.columnsOnShape, [&](const Item* column) {
      const auto found = page.stripOfObject.find(column->object);
      return found != page.stripOfObject.end() && found->second == int(page.lefts.size()) - 1;
    });
  }

  // If only totals and shapes are too far right for the last strip, everything else stays on it, so that not every page needs a further
  // sheet. Returns whether that is so.
  bool keepColumnsWithoutTotals(std::vector<Unit>& units, PageStrips& page) const {
    const int left = page.lefts.back();
    const auto fits = [&](Item* item) {
      const std::vector<Span>& contents = contentsOf(*item);
      const bool fitsOnStrip = contents.empty() || (contents.size() == 1 && isWithin(contents.front(), left, left + sheetWidth_));
      return fitsOnStrip && hasColumnsOnLastStrip(*item, page);
    };
    const auto canStay = [&](Item* item) {
      const VnBand::Kind band = item->object->band->kind;
      return band == VnBand::summary || band == VnBand::groupTrailer || isShape(*item->object) || fits(item);
    };
    if (!std::ranges::all_of(units, [&](const Unit& unit) { return unit.isPlaced || std::ranges::all_of(unit.items, canStay); }))
      return false;

    for (Unit& unit : units) {
      if (unit.isPlaced) continue;

      const auto others = std::ranges::stable_partition(unit.items, fits);
      for (const Item* const item : std::span(unit.items.begin(), others.begin())) placeOnLastStrip(*item, page);
      unit.items.erase(unit.items.begin(), others.begin());
      unit.isPlaced = unit.items.empty();
      if (!unit.isPlaced) unit.frame = extentOf(*unit.items.front());
      for (Item* const item : unit.items) unit.frame = unite(unit.frame, extentOf(*item));
    }
    return true;
  }

  static void placeOnLastStrip(const Item& item, PageStrips& page) { page.stripOfObject[item.object] = int(page.lefts.size()) - 1; }

  std::vector<Span> titlesOf(const Unit& unit) const {
    std::vector<Span> titles;
    for (const Item* const item : unit.items) {
      if (!cast<VnGroupBox>(item->object)) continue;
      const std::vector<Span> contents = findContents(*item);
      titles.insert(titles.end(), contents.begin(), contents.end());
    }
    return titles;
  }

  // Returns where a further strip has to begin for the unit, or nullopt if it needs none.
  std::optional<int> placeOrFindLeft(Unit& unit, PageStrips& page) const {
    const int end = page.lefts.back() + sheetWidth_;
    const bool isInFrame = isWithin(unit.frame, page.lefts.back(), end);
    const std::vector<Span> contents = isInFrame ? std::vector{unit.frame} : contentsOf(unit);
    const bool hasItsColumns = std::ranges::all_of(unit.items, [&](const Item* item) { return hasColumnsOnLastStrip(*item, page); });
    if (hasItsColumns && contents.size() == 1 && isWithin(contents.front(), page.lefts.back(), end)) {
      for (const Item* const item : unit.items) placeOnLastStrip(*item, page);
      unit.isPlaced = true;
      return std::nullopt;
    }

    // Shapes can be divided, but not the title of a group box.
    const bool hasOnlyShapes = std::ranges::all_of(unit.items, [](const Item* item) { return isShape(*item->object); });
    std::optional<int> next;
    for (const Span content : hasOnlyShapes ? titlesOf(unit) : contents) {
      const bool fits = content.width() <= sheetWidth_;
      if (fits ? page.firstShowing(content).has_value() : content.right <= end + roundingError) continue;

      const int left = fits ? content.left : std::max(content.left, end);
      next = std::min(next.value_or(left), left);
    }
    return next;
  }

  VnInstance& vantile_;
  const Target& target_;
  const InfoOfPage& infoOf_;
  View& view_;
  const int sheetWidth_;
  std::vector<Item> items_;

  // A grid that reaches beyond the first sheet.
  struct WideGrid {
    const VnReport* report;

    // The place that the definition gives to it, and where its last column ends.
    Span defined;
    int right;

    // Whether it is no part of another nested report.
    bool isOnPage;
  };
  std::vector<WideGrid> wideGrids_;

  // The right edge of the widest grid that needs several sheets, or 0 if there is none.
  int rightOfGrids_ = 0;

  // A grid whose columns are divided between the sheets. It has grown if it is wider than the definition says, because its columns have
  // moved to avoid the edges of the sheets, or because a crosstab has many of them. `right` is then the edge that the definition gives it.
  struct DividedGrid {
    const VnBand* band;
    int right;
    bool hasGrown;
  };
  std::vector<DividedGrid> dividedGrids_;

  // The reports whose columns or objects are divided between the sheets.
  std::set<const VnObject*> dividedReports_;
};

PageStrips evenStrips(VnInstance& vantile, const Target& target) {
  PageStrips page{.width = std::max(target.page.cx, 1)};
  const int width = contentWidth(vantile, target);
  while (page.lefts.back() + page.width < width) page.lefts.push_back(page.lefts.back() + page.width);
  return page;
}

}  // namespace

const PageStrips* PageStrips::ownDivisionOf(const VnObject& object) const {
  const auto found = divisionOfObject.find(&object);
  return found == divisionOfObject.end() ? nullptr : found->second.get();
}

std::optional<int> PageStrips::firstShowing(Span span) const {
  // What is left of the page is lost in any case.
  span.left = std::max(span.left, 0);
  const auto found = std::ranges::find_if(lefts, [&](int left) { return isWithin(span, left, left + width); });
  return found == lefts.end() ? std::nullopt : std::optional(int(found - lefts.begin()));
}

bool VisibleStrip::shows(Span content) const {
  const int shift = page->lefts[std::size_t(index)] - deviceLeft;
  return page->firstShowing({content.left + shift, content.right + shift}).value_or(index) == index;
}

Span movedBetween(Span edges, Span text) {
  if (text.width() > edges.width()) return edges;
  const int left = std::clamp(text.left, edges.left, edges.right - text.width());
  return {left, left + text.width()};
}

namespace {

// Returns the width of the widest line, which can be a justified one, and the height of all lines.
Size paintedSize(const Font& font, std::string_view text, int width, unsigned format) {
  const DrawnText drawn(text, format);
  const int lineHeight = font.getTextMetrics().height;
  Size size;
  for (const TextLine& line : font.linesOf(drawn.text, width, format)) {
    size.cx = std::max(size.cx, placeLine(line, 0, width, format).width());
    size.cy += lineHeight;
  }
  return size;
}

}  // namespace

std::optional<Span> contentOf(const VnObject& object, const Appearance& appearance, const Rect& rect, const Target& target,
                              Evaluation& evaluation) {
  const Span frame{rect.left, rect.right};
  if (const auto* const box = cast<VnGroupBox>(&object)) {
    const std::string_view title = displayText(object, evaluation).text;
    if (title.empty()) return std::nullopt;

    const Rect place = groupBoxRects(*box, appearance, title, rect, target.scale).title;
    return box->rightToLeft ? Span{place.left, frame.right} : Span{frame.left, place.right};
  }
  const ContentKind kind = contentKindOf(object, appearance, evaluation);
  const bool hasMark = kind == ContentKind::checkBox || kind == ContentKind::radioButtons;
  const bool hasWholeBorder = appearance.border != noBorder && frame.width() <= target.page.cx;
  if (kind == ContentKind::other || hasMark || hasWholeBorder) return frame;

  const std::string_view text = displayText(object, evaluation).text;
  if (text.find_first_not_of(" \r\n") == text.npos) return std::nullopt;
  if (kind == ContentKind::picture) return frame;

  const auto* const column = cast<VnColumnObject>(&object);
  const unsigned alignment = column && column->rightToLeft ? DT_RIGHT : alignmentFlag(appearance.alignment);
  const auto aligned = [&](int width) {
    const PlacedLine placed = placeLine({.text = {}, .width = width}, frame.left, frame.right, alignment);
    return Span{placed.left, placed.right};
  };
  if (kind == ContentKind::turnedText) return aligned(turnedTextSize(object, appearance, text).cx);

  const unsigned prefix = cast<VnText>(&object) ? 0 : DT_NOPREFIX;
  const bool isOneLine = !object.heightAutosize && lineBreakFlags(target, object, appearance, rect) & DT_SINGLELINE;
  const unsigned format = prefix | alignment | (isOneLine ? DT_SINGLELINE : DT_WORDBREAK);
  const Size textSize = paintedSize(appearance.font, text, frame.width(), format);

  // The lines for which the field is not high enough follow on its last one.
  const int lineCount = textSize.cy / std::max(appearance.font.getTextMetrics().height, 1);
  const bool isTooHigh = !isOneLine && !object.heightAutosize && lineCount > vm::readableLinesIn(appearance.font, rect.height());
  const int textWidth = isTooHigh && frame.width() > target.page.cx ? frame.width() : textSize.cx;

  // The text keeps a distance from a border.
  int width = textWidth + textPaddingInside(appearance.border, /*isBesideGridLine=*/false, target.scale).right;
  if (!mayOverflow(evaluation.vantile(), object, appearance, target.scale)) width = std::min(width, frame.width());
  return aligned(width);
}

bool canContinueOnSheets(const VnObject& object, const Appearance& appearance, const Evaluation& evaluation) {
  const auto* const column = cast<VnColumnObject>(&object);
  return contentKindOf(object, appearance, evaluation) == ContentKind::text && !(column && column->rightToLeft);
}

std::optional<Span> contentOnSheets(const VnObject& object, const Appearance& appearance, const Rect& rect, const Target& target,
                                    Evaluation& evaluation, Span edges) {
  const std::optional<Span> content = contentOf(object, appearance, rect, target, evaluation);
  if (!content) return content;

  const bool mayLeaveField = mayOverflow(evaluation.vantile(), object, appearance, target.scale);
  const Span moved = mayLeaveField ? movedBetween(edges, *content) : *content;
  const bool fitsOnSheet = target.page.cx == 0 || moved.width() <= target.page.cx;
  if (fitsOnSheet || !canContinueOnSheets(object, appearance, evaluation)) return moved;

  const bool hasOneLine = !object.heightAutosize && vm::readableLinesIn(appearance.font, rect.height()) == 1;
  const bool fitsField = moved.left == content->left && moved.left >= rect.left && moved.right <= rect.right;
  if (!mayLeaveField || (hasOneLine && fitsField)) {
    // Words that move to the next sheet can make the text need a further one.
    const int edgeCount = moved.width() / target.page.cx;
    const int longestWord = widthOfLongestWord(appearance.font, displayText(object, evaluation).text);
    return Span{rect.left, std::min(rect.left + moved.width() + edgeCount * longestWord, rect.right)};
  }
  const int left = std::max(rect.left, edges.left);
  return Span{left, left + std::min(rect.width(), mostOf(target.page.cx))};
}

PageStrips divideIntoStrips(VnInstance& vantile, const Target& target, const InfoOfPage& infoOf) {
  if (isGrid(vantile) || vantile.processing == labelStyle) return evenStrips(vantile, target);

  // An expression can call a function of the host, which must not change the objects meanwhile.
  const DefinitionInUse guard(vantile);
  return StripDivision(vantile, target, infoOf).divide();
}

}  // namespace vn
