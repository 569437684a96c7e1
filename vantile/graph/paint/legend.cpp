#include "vantile/graph/paint/legend.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "vantile/graph/model/data.h"
#include "vantile/graph/paint/legendlayout.h"
#include "vantile/graph/scene/markers.h"

namespace vn::graph {

namespace {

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
        hasLinesAsKeys_(hasLinesAsKeys(graph)),
        entries_(legendEntriesOf(graph, layout, labels)),
        key_(entries_.firstKey) {}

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
      if (hasLinesAsKeys_ || !seriesAt(graph_, position)->isOverlay) addSeriesEntry(position);
    }
  }

 private:
  void advance(int position) {
    entriesBefore_++;
    if (entriesBefore_ % entries_.countInRow == 0) {
      key_ = key_.offsetRect(entries_.firstKey.left - key_.left, entries_.rowHeight);
    } else {
      key_ = key_.offsetRect(key_.width() + 2 * entries_.gap + entries_.labelWidths[std::size_t(position) - 1], 0);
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

  // The label stands beside the middle of the key, or on its lower edge if the text is rotated. Labels without any space would be drawn
  // uncut on top of each other, so they are left out.
  void addEntryLabel(int position, const HitInfo& hit) {
    const int width = entries_.labelWidths[std::size_t(position) - 1];
    if (width <= 0) return;

    vm::FormattedValue text = legendLabelOf(graph_, labels_, position);
    const bool isLevel = labelStyle_.angle() == 0;
    const int top = key_.top + (key_.height() - labelStyle_.extent(text.text).cy) / 2;

    // A label that fits exactly must not lose its last letter to rounding.
    const Rect box = Rect{0, key_.top, width + entries_.gap / 2, key_.bottom}.offsetRect(key_.right + entries_.gap, 0);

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
    if (!hasLinesAsKeys_ && !series.isOverlay) {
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
  bool hasLinesAsKeys_;
  LegendEntries entries_;

  // The key of the next entry.
  Rect key_;
  int entriesBefore_ = 0;
};

}  // namespace

void addLegend(Scene& scene, const Graph& graph, const Layout& layout, Labels& labels) {
  if (layout.legendEntryCount > 0) LegendPainter(scene, graph, layout, labels).paint();
}

}  // namespace vn::graph
