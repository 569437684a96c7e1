#include "vantile/graph/paint/legend.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <numeric>
#include <utility>
#include <vector>

#include "vantile/graph/model/data.h"
#include "vantile/graph/scene/markers.h"

namespace vn::graph {

namespace {

// A key is this fraction of the picture wide and high.
constexpr int keysPerPicture = 25;

// Colors and markers of keys that are narrower than this part of the usual width can hardly be told apart.
constexpr int narrowestKeyDivisor = 4;

vm::FormattedValue legendLabelOf(const Graph& graph, Labels& labels, int position) {
  return labels.text(BGR_TEXT_LEGEND, graph.isPie() ? LabelSubject{.item = position} : LabelSubject{.series = position});
}

int paddingOf(const Layout& layout) { return layout.margin.cx / 3; }

std::vector<int> legendLabelWidths(const Graph& graph, Labels& labels) {
  const TextStyle style(graph.texts[BGR_TEXT_LEGEND]);
  std::vector<int> widths;
  for (int position = 1; position <= legendEntryCount(graph); position++)
    widths.push_back(style.extent(legendLabelOf(graph, labels, position).text).cx);
  return widths;
}

// How the entries of a row share its width.
struct RowSpacing {
  int keyWidth;

  // The distance between a key and its label, and between this and the next key.
  int gap;

  // What is left for all labels.
  int room;
};

RowSpacing spacingOfRow(const Layout& layout, int keyWidth, int entryCount) {
  const int padding = paddingOf(layout);
  const int frameWidth = layout.size.cx - 4 * padding;
  const int entryWidth = (frameWidth - 3 * padding) / entryCount;
  if (keyWidth > entryWidth / 4) keyWidth = entryWidth / 6;
  const int gap = std::min(padding, entryWidth / 8);
  return {keyWidth, gap, std::max(frameWidth - padding - entryCount * (keyWidth + 2 * gap), 0)};
}

int entriesInRow(int entryCount, int rows) { return (entryCount + rows - 1) / rows; }

// Divides the room among the labels. All get the same if that is enough for each. Otherwise the longest are cut.
std::vector<int> divideRoom(std::vector<int> widths, int room) {
  const int count = int(widths.size());
  if (std::ranges::max(widths) <= room / count) return std::vector(widths.size(), room / count);

  std::vector<int> sorted = widths;
  std::ranges::sort(sorted);
  int longest = sorted.back();
  int remaining = count;
  for (const int width : sorted) {
    const int share = room / remaining--;
    if (width > share) longest = std::min(longest, share);
    room -= std::min(width, longest);
  }
  for (int& width : widths) width = std::min(width, longest) + room / count;
  return widths;
}

class LegendPainter {
 public:
  LegendPainter(Scene& scene, const Graph& graph, const Layout& layout, Labels& labels)
      : scene_(scene),
        graph_(graph),
        labels_(labels),
        ink_(graph.texts[BGR_TEXT_LEGEND].ink),
        labelStyle_(graph.texts[BGR_TEXT_LEGEND]),
        frame_(layout.legend),
        entryCount_(layout.legendEntryCount),
        padding_(paddingOf(layout)),
        showsOnlyLines_(graph.isScatter() || graph.type == BGR_LINE) {
    arrangeEntries(layout);
  }

  void paint() {
    addFrame();
    if (graph_.isPie()) {
      for (int category = 1; category <= entryCount_; category++) addCategoryEntry(category);
      return;
    }

    // Overlays come first. The classes that draw no overlays either show them like the other series or not at all.
    const int count = int(graph_.series.size());
    for (int position = 1; position <= count && graph_.allowsOverlays(); position++) {
      if (seriesAt(graph_, position)->isOverlay) addSeriesEntry(position);
    }
    for (int position = 1; position <= count; position++) {
      if (showsOnlyLines_ || !seriesAt(graph_, position)->isOverlay) addSeriesEntry(position);
    }
  }

 private:
  void arrangeEntries(const Layout& layout) {
    const auto slightlyLess = [](int length) { return length * 7 / 8; };
    Size key{layout.size.cx / keysPerPicture, legendKeyHeight(layout.size.cy)};
    if (showsOnlyLines_) key = {slightlyLess(key.cx), slightlyLess(key.cy)};

    const int count = legendEntryCount(graph_);
    const int rows = isLegendAtSide(graph_) ? entryCount_ : layout.legendRows;
    entriesPerRow_ = entriesInRow(entryCount_, rows);
    if (isLegendAtSide(graph_)) {
      gap_ = padding_;
      labelWidths_.assign(std::size_t(count), frame_.width() - 3 * padding_ - key.cx);
    } else {
      const RowSpacing spacing = spacingOfRow(layout, key.cx, entriesPerRow_);
      key.cx = spacing.keyWidth;
      gap_ = spacing.gap;
      labelWidths_ = rows == 1 ? divideRoom(legendLabelWidths(graph_, labels_), spacing.room)
                               : std::vector(std::size_t(count), spacing.room / entriesPerRow_);
    }

    int firstCenter = frame_.top + frame_.height() / 2;
    if (rows > 1 || isLegendAtSide(graph_)) {
      const int margin = 3 * (roundToPixel(0.08 * frame_.height()) / 2);
      rowHeight_ = (frame_.height() - margin) / rows;
      firstCenter -= (rows - 1) * rowHeight_ / 2;
      key.cy = std::min(key.cy, slightlyLess(rowHeight_));
    }
    key_ = Rect{0, 0, key.cx, key.cy}.offsetRect(frame_.left + padding_, firstCenter - key.cy / 2);
  }

  void advance(int position) {
    entriesBefore_++;
    if (entriesBefore_ % entriesPerRow_ == 0) {
      key_ = key_.offsetRect(frame_.left + padding_ - key_.left, rowHeight_);
    } else {
      key_ = key_.offsetRect(key_.width() + 2 * gap_ + labelWidths_[std::size_t(position) - 1], 0);
    }
  }

  void addBox(const Rect& box, const Paint& paint, const HitInfo& hit, int order = noOrder) {
    const auto [left, top, right, bottom] = box;
    scene_.addPolygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}}, paint, hit, {order});
  }

  void addFrame() {
    const ColorCode inside = isTransparent(ink_.background) ? graph_.fill.background : ink_.background;
    const Paint paint{.fill = {inside, ink_.color, ink_.shade, ink_.pattern}, .isBehindText = true};
    addBox(frame_, paint, {BGR_OBJECT_LEGEND, BGR_OBJECT_LEGEND}, backmostOrder);
  }

  // The label stands beside the middle of the key, or on its lower edge if the text is rotated. Labels without any room would be drawn
  // uncut on top of each other, so they are left out.
  void addEntryLabel(int position, const HitInfo& hit) {
    const int width = labelWidths_[std::size_t(position) - 1];
    if (width <= 0) return;

    vm::FormattedValue text = legendLabelOf(graph_, labels_, position);
    const bool isLevel = labelStyle_.angle() == 0;
    const int top = key_.top + (key_.height() - labelStyle_.extent(text.text).cy) / 2;

    // A label that fits exactly must not lose its last letter to rounding.
    const Rect box = Rect{0, key_.top, width + gap_ / 2, key_.bottom}.offsetRect(key_.right + gap_, 0);

    // Names can be cut, but a number or a date would turn into another one.
    const bool isName = labels_.dataTypeOf(BGR_TEXT_LEGEND).value_or(BGR_DATA_TEXT) == BGR_DATA_TEXT;
    if (!isName && labelStyle_.unrotatedExtent(text.text).cx > box.width()) return;
    const TextStyle style = labelStyle_.placedBy(BGR_ALIGN_LEFT, isLevel ? VerticalAnchor::top : VerticalAnchor::baseline);
    scene_.addLabel({box.left, isLevel ? top : box.bottom}, {std::move(text), style, box}, hit, {frontOrder});
  }

  void addCategoryEntry(int category) {
    const HitInfo hit{.clickedType = BGR_OBJECT_CATEGORY, .painterType = BGR_OBJECT_LEGEND, .item = category};
    const ColorCode color = graph_.series.size() == 1 ? itemFill(graph_, graph_.series.front(), category).color : paletteColor(category);
    addEntryLabel(category, hit);
    addBox(key_, {.fill = {color, ink_.color, ink_.shade, ink_.pattern}}, hit);
    advance(category);
  }

  void addSeriesEntry(int position) {
    if (entriesBefore_ >= entryCount_) return;

    const Series& series = *seriesAt(graph_, position);
    const HitInfo hit{BGR_OBJECT_SERIES, BGR_OBJECT_LEGEND, position};
    addEntryLabel(position, hit);

    const Point center{key_.left + key_.width() / 2, key_.bottom - key_.height() / 2};
    if (!showsOnlyLines_ && !series.isOverlay) {
      addBox(key_, {series.fill}, hit);
    } else if (isVisibleMarker(series.marker)) {
      scene_.addMarker(center, std::min(key_.width(), key_.height()), series.marker, {series.fill},
                       {BGR_OBJECT_SERIES, BGR_OBJECT_SERIES, position}, {frontOrder});
    } else if (isVisibleLine(series.lineType)) {
      scene_.addLine({{key_.left, center.y}, {key_.right, center.y}},
                     linePaint(series.lineColor.value_or(series.fill.color), series.lineType),
                     {BGR_OBJECT_SERIES, BGR_OBJECT_LEGEND, position, wholeSeries}, {frontOrder});
    }
    advance(position);
  }

  Scene& scene_;
  const Graph& graph_;
  Labels& labels_;
  Fill ink_;
  TextStyle labelStyle_;
  Rect frame_;
  int entryCount_;
  int padding_;
  bool showsOnlyLines_;

  // The key of the next entry.
  Rect key_;
  int gap_ = 0;

  int entriesPerRow_ = 1;
  int entriesBefore_ = 0;

  // The distance between two rows.
  int rowHeight_ = 0;
  std::vector<int> labelWidths_;
};

}  // namespace

int legendEntryCount(const Graph& graph) {
  if (graph.legendPosition < BGR_LEGEND_LEFT || graph.legendPosition > BGR_LEGEND_BOTTOM) return 0;
  if (graph.isPie()) return int(graph.categories.size());
  return graph.series.size() < 2 ? 0 : int(graph.series.size());
}

bool isLegendAtSide(const Graph& graph) { return graph.legendPosition == BGR_LEGEND_LEFT || graph.legendPosition == BGR_LEGEND_RIGHT; }

Size largestLegendLabel(const Graph& graph, Labels& labels) {
  const TextStyle style(graph.texts[BGR_TEXT_LEGEND]);
  Size largest;
  for (int position = 1; position <= legendEntryCount(graph); position++) {
    largest = largerOf(largest, style.extent(legendLabelOf(graph, labels, position).text));
  }
  return largest;
}

int legendKeyHeight(int pictureHeight) { return pictureHeight / keysPerPicture; }

std::optional<int> legendRowsFor(const Graph& graph, const Layout& layout, Labels& labels, int mostRows, bool cutsLongest) {
  std::vector<int> widths = legendLabelWidths(graph, labels);
  const int count = int(widths.size());
  std::ranges::sort(widths);
  if (cutsLongest && count > 1) widths.back() = widths[widths.size() - 2];

  const int fullKeyWidth = layout.size.cx / keysPerPicture;
  const auto fits = [&](int rows) {
    const int perRow = entriesInRow(count, rows);
    const auto [keyWidth, gap, room] = spacingOfRow(layout, fullKeyWidth, perRow);
    if (keyWidth < fullKeyWidth / narrowestKeyDivisor) return false;
    return rows == 1 ? std::accumulate(widths.begin(), widths.end(), 0) <= room : widths.back() <= room / perRow;
  };
  for (int rows = 1; rows <= std::min(mostRows, count); rows++) {
    if (fits(rows)) return rows;
  }
  return std::nullopt;
}

void addLegend(Scene& scene, const Graph& graph, const Layout& layout, Labels& labels) {
  if (legendEntryCount(graph) > 0) LegendPainter(scene, graph, layout, labels).paint();
}

}  // namespace vn::graph
