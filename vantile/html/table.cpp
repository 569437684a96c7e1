#include "vantile/html/table.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <set>
#include <span>
#include <string_view>
#include <utility>

#include "hostapi/database/sqlname.h"
#include "vantile/expr/attributes.h"
#include "vantile/html/controls.h"
#include "vantile/html/placing.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/appearance/border.h"
#include "vantile/rows/textvalue.h"

namespace vn::html {

namespace {

// The grid has this many units per inch, and each makes a column of so many pixels.
constexpr int gridUnitsPerInch = 8;
constexpr int pixelsPerGridUnit = 11;

bool isInTable(const VnObject& object, ColumnRange columns) {
  const auto* const column = cast<VnColumnObject>(&object);
  return column ? column->column.value >= columns.first && column->column.value <= columns.last : hasCell(object);
}

Scale gridScale(const VnInstance& vantile) {
  Scale scale{.units = vantile.units};
  if (vantile.units != pixelUnits) scale.screenDpiX = scale.screenDpiY = gridUnitsPerInch;
  return scale;
}

// A definition in pixels has been measured on the screen, and its lengths are rounded to units of the grid.
Rect roundToGrid(const Rect& pixels) {
  constexpr int screenPixelsPerGridUnit = Scale{}.screenDpiX / gridUnitsPerInch;
  const auto round = [](int length) { return (length + screenPixelsPerGridUnit / 2) / screenPixelsPerGridUnit; };
  const int left = round(pixels.left);
  const int top = round(pixels.top);
  return {left, top, std::max(round(pixels.right), left + 1), std::max(round(pixels.bottom), top + 1)};
}

// The columns of a grid are next to each other, with only a line between them. Rounding must not make a column of that.
void closeGapsBetweenColumns(std::span<PlacedObjects> bands) {
  std::set<int> leftEdges;
  for (const PlacedObjects& objects : bands)
    for (const PlacedObject& placed : objects) leftEdges.insert(placed.rect.left);
  for (PlacedObjects& objects : bands)
    for (PlacedObject& placed : objects)
      if (!leftEdges.contains(placed.rect.right) && leftEdges.contains(placed.rect.right + 1)) placed.rect.right++;
}

// Whether a color covers more than single cells: that of a band, or that of a rectangle behind the texts.
bool hasColoredAreas(const VnInstance& vantile) {
  const auto isColored = [&](const VnBand* band) {
    const int color = band->color.integer(transparentColor);
    const bool hasOwnColor = color != vantile.color && (color & transparentColor) == 0;
    return hasOwnColor || (band->color && band->color->expression) ||
           std::ranges::any_of(band->objects, [](const auto& object) { return isRectangle(*object); });
  };
  return std::ranges::any_of(vantile.bands(), isColored);
}

// The last line of a group may have fewer rows than there are objects for.
bool isShown(const GridCell& cell, RowRange line) { return cell.object && line.first + cell.object->rowInLine < line.end; }

bool isEmptyRow(const std::vector<GridCell>& cells) {
  return std::ranges::none_of(cells, [](const GridCell& cell) { return cell.object || cell.isCovered; });
}

// An element with nothing but the color of a rectangle.
Element elementColoredBy(const Filling& filling) { return {.look = {.backColor = filling.color, .isTransparent = false}}; }

std::string_view headingOf(const VnColumn& column) { return column.name.empty() ? vm::lastNamePart(column.dbName) : column.name; }

}  // namespace

TableLayout::TableLayout(PageWriter& page, Evaluation& evaluation, ColumnRange columns) : PageLayout(page, evaluation) {
  placeAllObjects(columns);
}

void TableLayout::placeAllObjects(ColumnRange columns) {
  const VnInstance& vantile = page_.vantile;
  std::vector<PlacedObjects> bands;
  for (const VnBand* band : vantile.bands()) {
    PlacedObjects& objects = bands.emplace_back(placeObjects(vantile, *band, gridScale(vantile), evaluation_));
    std::erase_if(objects, [&](const PlacedObject& placed) { return !isInTable(*placed.object, columns); });
    if (vantile.units == pixelUnits)
      for (PlacedObject& placed : objects) placed.rect = roundToGrid(placed.rect);
  }
  if (page_.settings.isGrid) closeGapsBetweenColumns(bands);
  for (PlacedObjects& objects : bands) moveApart(objects);
  borders_ = makeTableColumns(bands);

  std::size_t index = 0;
  for (const VnBand* band : vantile.bands()) {
    BandTable& table = tables_[band];
    table.objects = std::move(bands[index++]);
    table.tags.resize(table.objects.size());
    for (PlacedObject& placed : table.objects)
      if (placed.object->visible && placed.object->visible->expression) table.changingObjects.push_back(&placed);
  }
}

const CellGrid& TableLayout::rowsFor(BandTable& table, RowRange line) {
  std::vector<bool> hidden;
  for (PlacedObject* placed : table.changingObjects) {
    moveTo(std::min(line.first + placed->rowInLine, line.end - 1));
    placed->isHidden = evalInt(placed->object->visible, evaluation_, 1) == 0;
    hidden.push_back(placed->isHidden);
  }

  const auto [found, isNew] = table.rows.try_emplace(std::move(hidden));
  CellGrid& rows = found->second;
  if (!isNew) return rows;

  rows = tableRows(table.objects, int(borders_.size()) - 1);

  // A grid has lines around its cells, so that even an empty row can be seen.
  if (page_.settings.isGrid) std::erase_if(rows, isEmptyRow);
  return rows;
}

void TableLayout::beginBands() {
  const Settings& settings = page_.settings;
  Markup& markup = page_.markup;
  Element background;
  background.look.backColor = Color(page_.vantile.color);
  background.look.isTransparent = (page_.vantile.color & (transparentColor | windowColor)) != 0;

  TableAttributes attributes{.hasBorder = settings.isGrid,
                             .borderWidth = settings.border,
                             .noWrap = settings.noWrap,
                             .cellSpacing = settings.cellSpacing,
                             .cellPadding = settings.cellPadding,
                             .width = borders_.back() * pixelsPerGridUnit};

  // Browsers leave gaps between the cells, which would cut a colored area into pieces. A wider margin in the cells replaces them.
  constexpr int notGiven = -1;
  const bool hasStyledCells = settings.styling == Styling::classes && !settings.isGrid && settings.border <= 0;
  if (hasStyledCells && settings.cellSpacing == notGiven && hasColoredAreas(page_.vantile)) {
    attributes.cellSpacing = 0;
    if (settings.cellPadding == notGiven) attributes.cellPadding = 2;
  }
  markup.beginTable(attributes, &background);
  markup.newLine();

  // An empty row gives each column its width.
  markup.beginRow();
  for (std::size_t column = 1; column < borders_.size(); column++)
    markup.beginCell({.width = (borders_[column] - borders_[column - 1]) * pixelsPerGridUnit});
  markup.endRow();
  markup.newLine();
}

void TableLayout::writeBand(const VnBand& band, RowRange line, BandUse use) {
  if (band.height < minimumBandHeight) return;

  BandTable& table = tables_[&band];
  const CellGrid& rows = rowsFor(table, line);
  moveTo(line.first);
  const Element background = backgroundOf(band);
  BandLine bandLine{line, use, background.look.backColor, fillingsOf(band, line, gridScale(page_.vantile))};
  if (page_.vantile.units == pixelUnits)
    for (Filling& filling : bandLine.fillings) filling.rect = roundToGrid(filling.rect);
  const bool isSingleRow = &band == &page_.vantile.detail && line.end - line.first == 1;
  const std::string events = isSingleRow ? rowEvents() : "";
  Markup& markup = page_.markup;
  for (const std::vector<GridCell>& row : rows) {
    markup.beginRow(&background, events);
    markup.newLine();
    writeCells(table, row, bandLine);
    markup.endRow();
    markup.newLine();
  }
}

// A cell has the color of the rectangle in which it lies, whether it holds something or not.
void TableLayout::writeCells(BandTable& table, std::span<const GridCell> cells, const BandLine& line) {
  Markup& markup = page_.markup;
  for (std::size_t column = 0; column < cells.size(); column++) {
    const GridCell& cell = cells[column];
    if (isShown(cell, line.rows)) {
      writeCell(table, cell, line);
    } else if (!cell.isCovered) {
      const Rect place{borders_[column], cell.top, borders_[column + std::size_t(cell.columns)], cell.bottom};
      const Filling* const filling = fillingBehind(line.fillings, &Filling::rect, place);
      const std::optional<Element> colored = filling ? std::optional(elementColoredBy(*filling)) : std::nullopt;
      markup.raw("    ");
      markup.beginCell({.columns = cell.columns, .rows = cell.rows}, colored ? &*colored : nullptr);
      markup.endCell();
    }
    markup.newLine();
  }
}

void TableLayout::beginCell(CellTag* sharedTag, const CellAttributes& attributes, const Element* element, BandUse use) {
  Markup& markup = page_.markup;
  if (element && sharedTag && !sharedTag->text.empty() && sharedTag->look == element->look) {
    markup.raw(sharedTag->text);
    return;
  }

  const std::size_t start = markup.written().size();
  markup.raw("    ");
  if (use == BandUse::once) {
    markup.beginHeadingCell(attributes, element);
  } else {
    markup.beginCell(attributes, element);
  }

  // With positions the tag also depends on the size of the element.
  const bool isSharable = element && sharedTag && page_.settings.styling != Styling::positions;
  if (isSharable) *sharedTag = {element->look, std::string(markup.written().substr(start))};
}

void TableLayout::writeCell(BandTable& table, const GridCell& cell, const BandLine& line) {
  moveTo(line.rows.first + cell.object->rowInLine);
  const VnObject& object = *cell.object->object;
  const Filling* const filling = fillingBehind(line.fillings, &Filling::preciseRect, cell.object->preciseRect);
  const Element& element = elements_.elementOf(object, evaluation_, filling ? filling->color : line.bandColor);

  // Where rows lie side by side, each cell belongs to a row of its own, which its tag names.
  const bool hasOwnRow = object.band == &page_.vantile.detail && line.rows.end - line.rows.first > 1;
  std::string otherAttributes = hasOwnRow ? rowEvents() : "";
  const bool canShareTag = otherAttributes.empty();

  // Today's browsers ignore this attribute of a table, but not of its cells.
  if (page_.settings.noWrap) otherAttributes.insert(0, " NOWRAP");
  const CellAttributes attributes{.columns = cell.columns, .rows = cell.rows, .attributes = otherAttributes};
  CellTag* const sharedTag = canShareTag ? &table.tags[std::size_t(cell.object - table.objects.data())] : nullptr;
  const bool isButton = object.type == VnObjectType::button;
  if (filling && (isButton || element.look.isTransparent)) {
    const Element colored = elementColoredBy(*filling);
    beginCell(sharedTag, attributes, &colored, line.use);
  } else if (isButton) {
    beginCell(sharedTag, attributes, nullptr, line.use);
  } else if (hasOwnBorder(page_, object, element)) {
    // Only Netscape Navigator draws the control with a border that no class can change. Elsewhere the line of a grid shows where to type.
    Element withoutBorder = element;
    withoutBorder.look.border = page_.settings.browser == Browser::mozilla ? noBorder : -1;
    beginCell(sharedTag, attributes, &withoutBorder, line.use);
  } else {
    beginCell(sharedTag, attributes, &element, line.use);
  }
  writeObject(page_, object, element, evaluation_, /*wrapsElements=*/false);
  if (line.use == BandUse::once) {
    page_.markup.endHeadingCell();
  } else {
    page_.markup.endCell();
  }
}

void writeDataTable(PageWriter& page) {
  Markup& markup = page.markup;
  markup.beginTable({.hasBorder = true, .noWrap = true});
  if (page.vantile.table) {
    const std::vector<VnColumn>& columns = page.vantile.table->columns;
    markup.beginRow();
    for (const VnColumn& column : columns) {
      if (column.dropped) continue;
      markup.beginHeadingCell();
      markup.text(headingOf(column));
      markup.endHeadingCell();
    }
    markup.endRow();

    const Rows& rows = *page.view.rows;
    for (long index = 0; index < rows.count(); index++) {
      markup.beginRow();
      for (std::size_t column = 0; column < columns.size(); column++) {
        if (columns[column].dropped) continue;
        markup.beginCell();
        markup.text(rawText(rows.row(index).cells()[column + 1], columns[column].type.type));
        markup.endCell();
      }
      markup.endRow();
    }
  }
  markup.endTable();
}

}  // namespace vn::html
