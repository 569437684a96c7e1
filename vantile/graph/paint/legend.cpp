#include "vantile/graph/paint/legend.h"

#include <algorithm>
#include <iterator>

#include "vantile/graph/model/data.h"
#include "vantile/graph/scene/markers.h"

namespace vn::graph {

namespace {

// A key is this fraction of the picture wide and high.
constexpr int keysPerPicture = 25;

vm::FormattedValue legendLabelOf(const Graph& graph, Labels& labels, int position) {
  return labels.text(BGR_TEXT_LEGEND, graph.isPie() ? LabelSubject{.item = position} : LabelSubject{.series = position});
}

class LegendPainter {
 public:
  LegendPainter(Scene& scene, const Graph& graph, const Layout& layout, Labels& labels)
      : scene_(scene),
        graph_(graph),
        labels_(labels),
        ink_(graph.texts[BGR_TEXT_LEGEND].ink),
        labelStyle_(TextStyle(graph.texts[BGR_TEXT_LEGEND]).placedBy(BGR_ALIGN_LEFT, VerticalAnchor::baseline)),
        frame_(layout.legend),
        padding_(layout.margin.cx / 3),
        showsOnlyLines_(graph.isScatter() || graph.type == BGR_LINE) {
    arrangeEntries(layout.size);
  }

  void paint() {
    addFrame();
    if (graph_.isPie()) {
      for (int category = 1; category <= std::ssize(graph_.categories); category++) addCategoryEntry(category);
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
  void arrangeEntries(Size picture) {
    const auto slightlyLess = [](int length) { return length * 7 / 8; };
    Size key{picture.cx / keysPerPicture, picture.cy / keysPerPicture};
    if (showsOnlyLines_) key = {slightlyLess(key.cx), slightlyLess(key.cy)};

    const int count = legendEntryCount(graph_);
    const int spacing = roundToPixel(0.08 * frame_.height());
    Size entry;
    if (isLegendAtSide(graph_)) {
      entry = {frame_.width(), (frame_.height() - 3 * (spacing / 2)) / count};
      key.cy = std::min(key.cy, slightlyLess(entry.cy));
      step_ = {0, entry.cy};
    } else {
      entry = {(frame_.width() - 3 * padding_) / count, frame_.height() - 3 * spacing};
      if (key.cx > entry.cx / 4) key.cx = entry.cx / 6;
      step_ = {entry.cx, 0};
    }

    key_ = Rect{0, -key.cy, key.cx, 0}.offsetRect(frame_.left + padding_, frame_.top + entry.cy);
    labelWidth_ = entry.cx - padding_ - key.cx;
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

  // Labels without any room would be drawn uncut on top of each other, so they are left out.
  void addEntryLabel(int position, const HitInfo& hit) {
    if (labelWidth_ <= 0) return;

    const Rect box = Rect{0, key_.top, labelWidth_, key_.bottom}.offsetRect(key_.right + padding_, 0);
    scene_.addLabel({box.left, box.bottom}, {legendLabelOf(graph_, labels_, position), labelStyle_, box}, hit, {frontOrder});
  }

  void addCategoryEntry(int category) {
    const HitInfo hit{.clickedType = BGR_OBJECT_CATEGORY, .painterType = BGR_OBJECT_LEGEND, .item = category};
    const ColorCode color = graph_.series.size() == 1 ? itemFill(graph_, graph_.series.front(), category).color : paletteColor(category);
    addEntryLabel(category, hit);
    addBox(key_, {.fill = {color, ink_.color, ink_.shade, ink_.pattern}}, hit);
    key_ = key_.offsetRect(step_.x, step_.y);
  }

  void addSeriesEntry(int position) {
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
    key_ = key_.offsetRect(step_.x, step_.y);
  }

  Scene& scene_;
  const Graph& graph_;
  Labels& labels_;
  Fill ink_;
  TextStyle labelStyle_;
  Rect frame_;
  int padding_;
  bool showsOnlyLines_;

  // The key of the next entry, and the distance between entries.
  Rect key_;
  Point step_;
  int labelWidth_ = 0;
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

void addLegend(Scene& scene, const Graph& graph, const Layout& layout, Labels& labels) {
  if (legendEntryCount(graph) > 0) LegendPainter(scene, graph, layout, labels).paint();
}

}  // namespace vn::graph
