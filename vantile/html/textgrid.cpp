#include "vantile/html/textgrid.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/files/file.h"
#include "vantile/html/element.h"
#include "vantile/html/escape.h"
#include "vantile/html/pagenumbers.h"
#include "vantile/html/placing.h"
#include "vantile/html/walk.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/store/view.h"

namespace vn::html {

namespace {

// The number of columns and lines of text in an inch.
constexpr int textColumnsPerInch = 8;
constexpr int textLinesPerInch = 6;

bool isAlwaysVisible(const VnObject& object) { return !object.visible || (!object.visible->expression && object.visible.integer() == 1); }

class TextGrid : public BandWriter {
 public:
  TextGrid(VnInstance& vantile, Evaluation& evaluation, const TextGridFormat& format, platform::FileWriter& file)
      : vantile_(vantile),
        evaluation_(evaluation),
        format_(format),
        file_(file),
        elements_(vantile, settings_, Scale{.units = vantile.units}) {
    placeAllObjects();
  }

  void beginLine(RowRange) override {}
  void beginEdge(long) override {}
  void writeBand(const VnBand& band, RowRange line, BandUse use) override;

  // Returns false for a Vantile without texts and columns, such as a graph or a letter.
  bool hasText() const {
    return std::ranges::any_of(bands_, [](const auto& band) { return !band.second.lines.empty(); });
  }

 private:
  struct BandText {
    PlacedObjects objects;
    CellGrid lines;
  };

  void placeAllObjects();
  PlacedObjects placeTextObjects(const VnBand& band);

  VnInstance& vantile_;
  Evaluation& evaluation_;
  const TextGridFormat& format_;
  platform::FileWriter& file_;
  const Settings settings_;
  Elements elements_;
  std::map<const VnBand*, BandText> bands_;
  std::string line_;
};

PlacedObjects TextGrid::placeTextObjects(const VnBand& band) {
  const Scale scale{.units = vantile_.units, .screenDpiX = textColumnsPerInch, .screenDpiY = textLinesPerInch};
  PlacedObjects objects = placeObjects(vantile_, band, scale, evaluation_);
  std::erase_if(objects, [](const PlacedObject& placed) { return !hasCell(*placed.object); });
  for (PlacedObject& placed : objects) placed.isHidden = !isAlwaysVisible(*placed.object);
  return objects;
}

void TextGrid::placeAllObjects() {
  evaluation_.moveTo(0);
  PlacedObjects detail = placeTextObjects(vantile_.detail);
  std::vector<const VnBand*> otherBands;
  std::vector<PlacedObjects> others;
  for (const VnBand* band : vantile_.bands()) {
    if (band == &vantile_.detail) continue;
    otherBands.push_back(band);
    others.push_back(placeTextObjects(*band));
  }
  const int columnCount = makeTextColumns(detail, others);

  const auto addBand = [&](const VnBand* band, PlacedObjects objects) {
    BandText& text = bands_[band];
    text.objects = std::move(objects);
    text.lines = textLines(text.objects, columnCount);
  };
  addBand(&vantile_.detail, std::move(detail));
  for (std::size_t index = 0; index < others.size(); index++) addBand(otherBands[index], std::move(others[index]));
}

void TextGrid::writeBand(const VnBand& band, RowRange line, BandUse) {
  if (band.height < minimumBandHeight) return;

  for (const std::vector<GridCell>& cells : bands_[&band].lines) {
    line_.clear();
    for (const GridCell& cell : cells) {
      line_ += format_.quote;
      const long row = cell.object ? line.first + cell.object->rowInLine : line.end;
      if (row < line.end) {
        if (evaluation_.row() != row) evaluation_.moveTo(row);
        line_ += onOneLine(elements_.elementOf(*cell.object->object, evaluation_, /*bandColor=*/0).text);
      }
      line_ += format_.quote;
      line_ += format_.separator;
    }
    line_ += format_.lineEnd;
    file_.write(line_);
  }
}

}  // namespace

bool saveTextGrid(VnInstance& vantile, std::string_view file, const TextGridFormat& format) {
  if (!fetchRemainingRows(vantile)) return false;
  platform::FileWriter writer(file);
  if (!writer) return false;

  const DefinitionInUse definitionInUse(vantile);
  const View& view = viewOf(vantile);
  const PageNumbers onePage(view, PageNumbers::allRowsOnOnePage);
  Evaluation evaluation(vantile, view, onePage);
  TextGrid grid(vantile, evaluation, format, writer);
  if (!grid.hasText()) return false;

  walkBands(view, {0, view.rowCount()}, grid);
  return writer.commit();
}

}  // namespace vn::html
