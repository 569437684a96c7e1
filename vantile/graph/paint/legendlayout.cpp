#include "vantile/graph/paint/legendlayout.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <numeric>
#include <optional>

#include "vantile/graph/scene/text.h"

namespace vn::graph {

namespace {

// A key is this fraction of the picture wide and high.
constexpr int keysPerPicture = 25;

// Colors and markers of keys that are narrower than this part of the usual width can hardly be told apart.
constexpr int narrowestKeyDivisor = 4;

// A single series needs no legend.
int entryCountOf(const Graph& graph) {
  if (graph.legendPosition < BGR_LEGEND_LEFT || graph.legendPosition > BGR_LEGEND_BOTTOM) return 0;
  if (graph.isPie()) return int(graph.categories.size());
  return graph.series.size() < 2 ? 0 : int(graph.series.size());
}

// A legend at a side is a column of entries, and one at the top or bottom has one row or several.
bool isLegendAtSide(const Graph& graph) { return graph.legendPosition == BGR_LEGEND_LEFT || graph.legendPosition == BGR_LEGEND_RIGHT; }

std::vector<int> legendLabelWidths(const Graph& graph, Labels& labels) {
  const TextStyle style(graph.texts[BGR_TEXT_LEGEND]);
  std::vector<int> widths;
  for (int position = 1; position <= entryCountOf(graph); position++)
    widths.push_back(style.extent(legendLabelOf(graph, labels, position).text).cx);
  return widths;
}

// How the entries of a row share its width.
struct RowSpacing {
  int keyWidth;

  // The distance between a key and its label, and between this and the next key.
  int gap;

  // What is left for all labels.
  int space;
};

RowSpacing spacingOfRow(const Layout& layout, int keyWidth, int entryCount) {
  const int padding = layout.margin.cx / 3;
  const int frameWidth = layout.size.cx - 4 * padding;
  const int entryWidth = (frameWidth - 3 * padding) / entryCount;
  if (keyWidth > entryWidth / 4) keyWidth = entryWidth / 6;
  const int gap = std::min(padding, entryWidth / 8);
  return {keyWidth, gap, std::max(frameWidth - padding - entryCount * (keyWidth + 2 * gap), 0)};
}

int entriesInRow(int entryCount, int rows) { return (entryCount + rows - 1) / rows; }

// Divides the space among the labels. All get the same if that is enough for each. Otherwise the longest are cut.
std::vector<int> divideSpace(std::vector<int> widths, int space) {
  const int count = int(widths.size());
  if (std::ranges::max(widths) <= space / count) return std::vector(widths.size(), space / count);

  std::vector<int> sorted = widths;
  std::ranges::sort(sorted);
  int longest = sorted.back();
  int remaining = count;
  for (const int width : sorted) {
    const int share = space / remaining--;
    if (width > share) longest = std::min(longest, share);
    space -= std::min(width, longest);
  }
  for (int& width : widths) width = std::min(width, longest) + space / count;
  return widths;
}

class LegendPlacer {
 public:
  LegendPlacer(Graph& graph, Layout& layout, Labels& labels)
      : graph_(graph),
        layout_(layout),
        labels_(labels),
        format_(graph.texts[BGR_TEXT_LEGEND]),
        picture_(layout.size),
        padding_{layout.margin.cx / 3, layout.margin.cy / 3} {}

  void placeColumn() {
    shrinkFontOfColumn();
    const Size entry = entrySize();
    const int width = std::min(entry.cx, picture_.cx / 2);
    const int fittingCount = (availableHeight() - 5 * padding_.cy) / std::max(entry.cy, 1);
    layout_.legendEntryCount = std::clamp(fittingCount, 1, layout_.legendEntryCount);
    const int height = columnHeight(entry.cy);
    const bool isLeft = graph_.legendPosition == BGR_LEGEND_LEFT;
    const int left = isLeft ? padding_.cx : picture_.cx - 2 * padding_.cx - width;
    const int top = std::max((picture_.cy - height) / 2, layout_.title.bottom);
    layout_.legend = {left, top, left + width, top + height};
    if (isLeft) {
      layout_.area.left = layout_.legend.right + padding_.cx;
    } else {
      layout_.area.right = layout_.legend.left - padding_.cx;
    }
  }

  void placeRows() {
    shrinkFontOfRows();
    const int entryHeight = entrySize().cy;
    const int mostRows = mostRowsOfHeight(entryHeight);
    std::optional<int> rows = rowsNeeded(mostRows, /*cutsLongest=*/false);
    if (!rows) rows = rowsNeeded(mostRows, /*cutsLongest=*/true);
    layout_.legendRows = rows.value_or(std::min(mostRows, layout_.legendEntryCount));

    // Many rows have smaller keys.
    const int usualRowHeight = picture_.cy / keysPerPicture * 5 / 4;
    const int rowHeight = std::max(entryHeight, std::min(usualRowHeight, picture_.cy / 4 / layout_.legendRows));
    const int neededHeight = layout_.legendRows == 1 ? entryHeight : layout_.legendRows * rowHeight * 8 / 7;
    const int height = neededHeight < picture_.cy / 2 ? std::max(neededHeight, 4 * padding_.cy) : 4 * padding_.cy;
    const bool isTop = graph_.legendPosition == BGR_LEGEND_TOP;
    const int top = isTop ? layout_.area.top : picture_.cy - height - layout_.margin.cy;
    layout_.legend = {2 * padding_.cx, top, picture_.cx - 2 * padding_.cx, top + height};
    if (isTop) {
      layout_.area.top = layout_.legend.bottom + 3 * padding_.cy;
      layout_.area.bottom = picture_.cy - padding_.cy;
    } else {
      layout_.area.bottom = layout_.legend.top - padding_.cy;
    }
  }

 private:
  Size largestLabel() {
    const TextStyle style(format_);
    Size largest;
    for (int position = 1; position <= entryCountOf(graph_); position++) {
      largest = largerOf(largest, style.extent(legendLabelOf(graph_, labels_, position).text));
    }
    return largest;
  }

  Size entrySize() {
    const Size label = largestLabel();
    return {label.cx + picture_.cx / 35 + 4 * padding_.cx, label.cy + label.cy / 10};
  }

  int columnHeight(double entryHeight) const { return truncateToPixel(entryHeight * layout_.legendEntryCount + 5 * padding_.cy); }
  int availableHeight() const { return picture_.cy - layout_.title.bottom - 2 * padding_.cy; }
  int mostRowsOfHeight(int rowHeight) const { return std::max(picture_.cy / 4 / std::max(rowHeight, 1), 1); }

  // A column with many entries would be higher than the picture. Names may take half of its width, and are cut if they do not even fit at
  // half the height. Entries for which there is no space at a quarter of the height are left out.
  void shrinkFontOfColumn() {
    const int fullHeight = std::abs(format_.font.height);
    const int linesPerEntry = largestLabel().cy / std::max(TextStyle(format_).lineHeight(), 1);
    shrinkFont(format_, [&](const TextStyle& style) {
      const int height = std::abs(format_.font.height);
      if (height <= fullHeight / 4) return true;
      const bool isNarrow = height <= fullHeight / 2 || entrySize().cx <= picture_.cx / 2;
      return isNarrow && columnHeight(1.1 * linesPerEntry * style.lineHeight()) <= availableHeight();
    });
  }

  // Slightly smaller letters are better than a second row or a name that is cut. Otherwise a single long name is cut instead of making all
  // of them small, and so are names that do not even fit at half the height.
  void shrinkFontOfRows() {
    const int fullHeight = format_.font.height;
    const struct {
      double smallestHeight;
      bool hasSeveralRows;
      bool cutsLongest;
    } attempts[] = {{0.75, false, false}, {0.75, true, false}, {0.5, true, true}};
    for (const auto& [smallestHeight, hasSeveralRows, cutsLongest] : attempts) {
      const auto namesFit = [&] {
        const int rows = hasSeveralRows ? mostRowsOfHeight(entrySize().cy) : 1;
        return rowsNeeded(rows, cutsLongest).has_value();
      };
      format_.font.height = fullHeight;
      shrinkFont(format_,
                 [&](const TextStyle&) { return std::abs(format_.font.height) <= smallestHeight * std::abs(fullHeight) || namesFit(); });
      if (namesFit()) return;
    }
  }

  // Returns the smallest number of rows that has space for all names, or nullopt if more than `mostRows` would be needed. With
  // `cutsLongest` the longest name needs no more space than the next one.
  std::optional<int> rowsNeeded(int mostRows, bool cutsLongest) {
    std::vector<int> widths = legendLabelWidths(graph_, labels_);
    const int count = int(widths.size());
    std::ranges::sort(widths);
    if (cutsLongest && count > 1) widths.back() = widths[widths.size() - 2];

    const int fullKeyWidth = picture_.cx / keysPerPicture;
    const auto fits = [&](int rows) {
      const int perRow = entriesInRow(count, rows);
      const auto [keyWidth, gap, space] = spacingOfRow(layout_, fullKeyWidth, perRow);
      if (keyWidth < fullKeyWidth / narrowestKeyDivisor) return false;
      return rows == 1 ? std::accumulate(widths.begin(), widths.end(), 0) <= space : widths.back() <= space / perRow;
    };
    for (int rows = 1; rows <= std::min(mostRows, count); rows++) {
      if (fits(rows)) return rows;
    }
    return std::nullopt;
  }

  Graph& graph_;
  Layout& layout_;
  Labels& labels_;
  TextFormat& format_;
  const Size picture_;
  const Size padding_;
};

}  // namespace

void placeLegend(Graph& graph, Layout& layout, Labels& labels) {
  layout.legendEntryCount = entryCountOf(graph);
  if (layout.legendEntryCount == 0) return;

  LegendPlacer placer(graph, layout, labels);
  if (isLegendAtSide(graph)) {
    placer.placeColumn();
  } else {
    placer.placeRows();
  }
}

vm::FormattedValue legendLabelOf(const Graph& graph, Labels& labels, int position) {
  return labels.text(BGR_TEXT_LEGEND, graph.isPie() ? LabelSubject{.item = position} : LabelSubject{.series = position});
}

bool hasLinesAsKeys(const Graph& graph) { return graph.isScatter() || graph.type == BGR_LINE; }

LegendEntries legendEntriesOf(const Graph& graph, const Layout& layout, Labels& labels) {
  const auto slightlyLess = [](int length) { return length * 7 / 8; };
  Size key{layout.size.cx / keysPerPicture, layout.size.cy / keysPerPicture};
  if (hasLinesAsKeys(graph)) key = {slightlyLess(key.cx), slightlyLess(key.cy)};

  const Rect& frame = layout.legend;
  const int padding = layout.margin.cx / 3;
  const auto count = std::size_t(entryCountOf(graph));
  const int rows = isLegendAtSide(graph) ? layout.legendEntryCount : layout.legendRows;
  LegendEntries entries{.countInRow = entriesInRow(layout.legendEntryCount, rows)};
  if (isLegendAtSide(graph)) {
    entries.gap = padding;
    entries.labelWidths.assign(count, frame.width() - 3 * padding - key.cx);
  } else {
    const RowSpacing spacing = spacingOfRow(layout, key.cx, entries.countInRow);
    key.cx = spacing.keyWidth;
    entries.gap = spacing.gap;
    entries.labelWidths =
        rows == 1 ? divideSpace(legendLabelWidths(graph, labels), spacing.space) : std::vector(count, spacing.space / entries.countInRow);
  }

  int firstCenter = frame.top + frame.height() / 2;
  if (rows > 1 || isLegendAtSide(graph)) {
    const int margin = 3 * (roundToPixel(0.08 * frame.height()) / 2);
    entries.rowHeight = (frame.height() - margin) / rows;
    firstCenter -= (rows - 1) * entries.rowHeight / 2;
    key.cy = std::min(key.cy, slightlyLess(entries.rowHeight));
  }
  entries.firstKey = Rect{0, 0, key.cx, key.cy}.offsetRect(frame.left + padding, firstCenter - key.cy / 2);
  return entries;
}

}  // namespace vn::graph
