#include "vantile/graph/paint/layoutbuilder.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/paint/categorynames.h"
#include "vantile/graph/paint/legendlayout.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/scene/text.h"

namespace vn::graph {

namespace {

constexpr double marginFraction = 0.08;
constexpr int majorTicksPerHeight = 75;
constexpr int minorTicksPerHeight = 150;
constexpr int smallestPieDiameter = 10;

Rect rectAt(int left, int top, int width, int height) { return {left, top, left + width, top + height}; }
Point centerOf(const Rect& rect) { return {rect.left + rect.width() / 2, rect.top + rect.height() / 2}; }
void moveLeftEdgeTo(Rect& rect, int left) { rect = rect.offsetRect(left - rect.left, 0); }
void moveTopEdgeTo(Rect& rect, int top) { rect = rect.offsetRect(0, top - rect.top); }

class LayoutBuilder {
 public:
  LayoutBuilder(Graph& graph, Size size, Labels& labels, const AxisLabelMeter& largestLabel)
      : graph_(graph), labels_(labels), largestLabel_(largestLabel), width_(size.cx), height_(size.cy) {
    layout_.size = size;
    layout_.margin = {roundToPixel(marginFraction * width_), roundToPixel(marginFraction * height_)};
    layout_.majorTick = height_ / majorTicksPerHeight;
    layout_.minorTick = height_ / minorTicksPerHeight;
    padX_ = layout_.margin.cx / 3;
    padY_ = layout_.margin.cy / 3;
  }

  Layout build() {
    measureAxisLabels();
    placeTitle();
    layout_.hasPlot = placeLegendAndArea() && placeAxes() && (!graph_.isPie() || placePie());
    const int boxWidth = graph_.isPie() ? layout_.pieDiameter : layout_.horizontalLabels.width();
    layout_.depth = roundToPixel(boxWidth * (graph_.depthPercent / 100.0));
    layout_.view = View3D(graph_, {layout_.area.width(), layout_.area.height()}, layout_.depth, layout_.center);
    if (!graph_.is3D) return layout_;

    scaleAxisLabelFonts();
    if (graph_.isPie()) return layout_;

    measureAxisLabels();
    moveAxesTowardsViewer();
    moveTextsIntoPicture();
    return layout_;
  }

 private:
  void measureAxisLabels() {
    for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) layout_.labelExtents[axisCode] = largestLabel_(axisCode);
  }

  std::string textOf(int textObject) { return labels_.text(textObject).text; }

  void placeTitle() {
    const auto [marginX, marginY] = layout_.margin;
    const int availableWidth = width_ - 2 * marginX;
    const std::string title = textOf(BGR_TEXT_TITLE);
    TextFormat& format = graph_.texts[BGR_TEXT_TITLE];
    if (!title.empty()) shrinkFont(format, [&](const TextStyle& style) { return style.extent(title).cx <= availableWidth; });

    layout_.title = rectAt(marginX, marginY / 5, availableWidth, title.empty() ? 4 * marginY / 5 : TextStyle(format).extent(title).cy);
  }

  // This and the next two functions return false if no space is left.
  bool placeLegendAndArea() {
    Rect& area = layout_.area;
    area = {padX_, layout_.title.bottom + 2 * padY_, width_ - padX_, height_ - 2 * padY_};

    placeLegend(graph_, layout_, labels_);
    const int offset = solidOffset(graph_, area);
    area.right -= offset;
    area.top += offset;
    return !area.isRectEmpty() && graph_.legendPosition <= BGR_LEGEND_BOTTOM;
  }

  // Returns how much space the labels of an axis get beside it. Names are cut to a third of the picture. The plot gives way to numbers
  // until it has only a quarter; if that is not enough, they are left out and get none.
  int spaceForLabels(int axisCode, int extent, int pictureLength, int areaLength) const {
    const int third = pictureLength / 3;
    if (canCutLabels(graph_, labels_, axisCode)) return std::min(extent, third);
    return extent <= std::max(third, areaLength - pictureLength / 4) ? extent : 0;
  }

  // The labels of a horizontal axis are centered below its ticks. Returns how far the outermost ones may reach beyond a plot of this width,
  // unless less than half of the picture would be left. Names that do not fit beside each other are cut.
  int labelOverhang(int plotWidth) const {
    const int horizontal = horizontalAxisOf(graph_);
    const bool hasNames = canCutLabels(graph_, labels_, horizontal);
    if (graph_.isPie() || (hasNames && graph_.is3D)) return 0;

    const int width = std::min(layout_.labelExtents[horizontal].cx, hasNames ? int(distanceOfNames(plotWidth)) : width_);
    const bool hasSlots = graph_.graphClass() == GraphClass::column && !graph_.categories.empty();
    const int distanceToTick = hasSlots ? plotWidth / (2 * int(graph_.categories.size())) : 0;
    return std::clamp(width / 2 - distanceToTick, 0, width_ / 4);
  }

  double distanceOfNames(int plotWidth) const {
    const bool hasSlots = graph_.graphClass() == GraphClass::column;
    const double distance = hasSlots ? categoryStep(graph_, plotWidth) : double(plotWidth) / std::max(int(graph_.categories.size()) - 1, 1);
    return distance * shareSeenOfWidth(plotWidth) * std::max(graph_.axes[BGR_CATEGORY_AXIS].labelEveryN, 1);
  }

  // Returns how much narrower the front of a 3-D graph's box appears than the plot.
  double shareSeenOfWidth(int plotWidth) const {
    if (!graph_.is3D) return 1;
    const int depth = roundToPixel(plotWidth * (graph_.depthPercent / 100.0));
    const View3D view(graph_, {layout_.area.width(), layout_.area.height()}, depth, {plotWidth / 2, 0});
    return (view.project({plotWidth, 0}).x - view.project({0, 0}).x) / plotWidth;
  }

  // If there are more categories than pixels, most of the names are left out in any case.
  bool hasNamesAlong(int axisCode, int length) const {
    const bool hasFew = !graph_.isScatter() && std::ssize(graph_.categories) <= fewCategories;
    return axisCode == BGR_CATEGORY_AXIS && !graph_.isPie() && (hasFew || canCutLabels(graph_, labels_, axisCode)) &&
           TextStyle(graph_.texts[BGR_TEXT_CATEGORY_LABELS]).angle() == 0 && std::cmp_less(graph_.categories.size(), length);
  }

  void fitLongNamesBeside(int plotHeight) {
    Size& largest = layout_.labelExtents[BGR_CATEGORY_AXIS];
    const int space = width_ / 3;
    if (hasNamesAlong(verticalAxisOf(graph_), plotHeight) && canCutLabels(graph_, labels_, BGR_CATEGORY_AXIS) && largest.cx > space)
      largest = fitNamesBesidePlot(graph_, labels_, space);
  }

  void fitLongNamesBelow(int plotWidth) {
    if (!hasNamesAlong(horizontalAxisOf(graph_), plotWidth)) return;

    Size& largest = layout_.labelExtents[BGR_CATEGORY_AXIS];
    const double distance = distanceOfNames(plotWidth);
    const double space = spaceBetweenLabels * TextStyle(graph_.texts[BGR_TEXT_CATEGORY_LABELS]).lineHeight();
    if (largest.cx > 0 && largest.cx + space > distance)
      largest = fitNamesBelowPlot(graph_, labels_, {distance, height_ / (graph_.is3D ? 6 : 3)});
  }

  // A scale can be read if it has two numbers. The plot gives way to the outer halves of both, so each gets half of its width. Numbers that
  // need more get smaller, but not below half of their height.
  void fitNumbersBelow(int plotWidth) {
    const int axisCode = horizontalAxisOf(graph_);
    if (!hasScale(graph_, axisCode)) return;

    TextFormat& format = graph_.texts[labelsTextOf(axisCode)];
    Size& largest = layout_.labelExtents[axisCode];
    const int smallestHeight = std::abs(format.font.height) / 2;
    shrinkFont(format, [&](const TextStyle& style) {
      largest = largestLabel_(axisCode);
      return 2 * largest.cx + spaceBetweenLabels * style.lineHeight() <= plotWidth || std::abs(format.font.height) <= smallestHeight;
    });
  }

  bool placeAxes() {
    const AxisLabelExtents& labelExtents = layout_.labelExtents;
    const Rect area = layout_.area;
    const int gap = layout_.labelGap();
    const int horizontal = horizontalAxisOf(graph_);
    const int vertical = verticalAxisOf(graph_);

    const int horizontalTitleHeight = std::min(titleExtentOf(horizontal).cy, height_ / 3);
    const int verticalTitleWidth = std::min(titleExtentOf(vertical).cx, width_ / 4);
    const int seriesTitleWidth = graph_.is3D ? std::min(titleExtentOf(BGR_SERIES_AXIS).cx, width_ / 5) : 0;

    fitLongNamesBeside(area.height());
    const int verticalLabelsWidth = spaceForLabels(vertical, labelExtents[vertical].cx, width_, area.width() - verticalTitleWidth) + gap;
    const int seriesLabelsWidth = graph_.is3D ? std::min(labelExtents[BGR_SERIES_AXIS].cx, area.width() / 3) + gap : 0;

    // The last label of most horizontal axes is centered on the end of the axis, and needs extra space.
    const bool endsFlush = graph_.isPie() || (graph_.graphClass() == GraphClass::column && !graph_.is3D);
    const int rightBand = std::max(seriesLabelsWidth, seriesTitleWidth + gap);
    Rect plot{area.left + verticalTitleWidth + layout_.margin.cx / 5 + verticalLabelsWidth, area.top,
              area.right - rightBand - (endsFlush ? 0 : padX_), area.bottom - horizontalTitleHeight};

    const auto leaveSpaceForOuterLabels = [&](Rect rect) {
      const int overhang = labelOverhang(rect.width()) - padX_ / 2;
      return Rect{std::max(rect.left, area.left + overhang), rect.top, std::min(rect.right, area.right - overhang), rect.bottom};
    };
    fitLongNamesBelow(leaveSpaceForOuterLabels(plot).width());
    const int horizontalLabelsHeight =
        spaceForLabels(horizontal, labelExtents[horizontal].cy, height_, area.height() - horizontalTitleHeight) + gap;
    plot.bottom -= horizontalLabelsHeight;
    if (!graph_.is3D) fitNumbersBelow(plot.width());
    plot = leaveSpaceForOuterLabels(plot);

    layout_.plot = plot;
    layout_.horizontalLabels = {plot.left, plot.bottom, plot.right, plot.bottom + horizontalLabelsHeight};
    layout_.horizontalTitle = {plot.left, area.bottom - horizontalTitleHeight, plot.right, area.bottom};
    layout_.verticalLabels = {plot.left - verticalLabelsWidth, plot.top, plot.left, plot.bottom};
    layout_.verticalTitle = {area.left, plot.top, area.left + verticalTitleWidth, plot.bottom};
    if (graph_.is3D) {
      const int titleInset = std::max(seriesTitleWidth, seriesLabelsWidth - gap);
      layout_.seriesLabels = rectAt(plot.right, plot.top, seriesLabelsWidth, plot.height());
      layout_.seriesTitle = rectAt(area.right - padX_ - titleInset, plot.top, seriesTitleWidth, plot.height());
    }
    shrinkAxisTitles();
    if (plot.isRectEmpty()) return false;

    layout_.center = centerOf(plot);
    layout_.pieDiameter = std::min(plot.width(), plot.height());
    return true;
  }

  Size titleExtentOf(int axisCode) { return TextStyle(graph_.texts[titleTextOf(axisCode)]).extent(textOf(titleTextOf(axisCode))); }

  // Only titles that run along their axis are shrunk.
  void shrinkAxisTitles() {
    const int horizontal = titleTextOf(horizontalAxisOf(graph_));
    if (TextStyle(graph_.texts[horizontal]).angle() == 0) {
      const std::string title = textOf(horizontal);
      shrinkFont(graph_.texts[horizontal], [&](const TextStyle& style) { return style.extent(title).cx <= layout_.plot.width(); });
    }

    const int vertical = titleTextOf(verticalAxisOf(graph_));
    if (TextStyle(graph_.texts[vertical]).angle() % halfTurn == quarterTurn) {
      const std::string title = textOf(vertical);
      shrinkFont(graph_.texts[vertical], [&](const TextStyle& style) { return style.extent(title).cy <= layout_.plot.height(); });
    }
  }

  bool placePie() {
    const Rect& area = layout_.area;
    const std::vector<std::string> texts = pieLabelTexts();
    const auto largestLabel = [&](const TextStyle& style) {
      Size largest;
      for (const std::string& text : texts) largest = largerOf(largest, style.extent(text));
      return largest;
    };
    TextFormat& format = graph_.texts[BGR_TEXT_PIE_LABELS];

    // Names of rings are cut rather than made much smaller. The labels of slices may be numbers.
    const bool canCut = graph_.series.size() > 1;
    const int smallestHeight = canCut ? std::abs(format.font.height) * 3 / 4 : 0;
    shrinkFont(format, [&](const TextStyle& style) {
      return std::abs(format.font.height) <= smallestHeight || largestLabel(style).cx <= layout_.pieLabelWidth();
    });

    Size label = largestLabel(TextStyle(format));
    if (canCut) label.cx = std::min(label.cx, layout_.pieLabelWidth());
    layout_.center = centerOf(area);
    layout_.pieDiameter = std::min(area.width() - 2 * label.cx, area.height() - 2 * label.cy);
    return layout_.pieDiameter >= smallestPieDiameter;
  }

  // A single pie labels its slices, and several label their rings.
  std::vector<std::string> pieLabelTexts() {
    std::vector<std::string> texts;
    const auto addText = [&](int series, int item) { texts.push_back(labels_.text(BGR_TEXT_PIE_LABELS, {series, item}).text); };
    if (graph_.series.size() != 1) {
      for (int series = 1; series <= std::ssize(graph_.series); series++) addText(series, 0);
      return texts;
    }

    const Series& series = graph_.series.front();
    for (int item = 1; item <= std::ssize(series.items); item++) {
      if (itemAt(series, item)) addText(1, item);
    }
    return texts;
  }

  // The labels and titles of a 3-D graph stand on those sides of the box that do not hide them.
  void moveAxesTowardsViewer() {
    const auto projected = [&](int x, int y, int z) { return roundToPixel(layout_.view.project({x, y, z})); };
    const int back = layout_.innerDepth();
    const Point top{width_ / 2, layout_.margin.cy};
    const Point right{width_ - layout_.margin.cx, height_ / 2};
    layout_.isRaised = graph_.elevation < 0 && projected(top.x, top.y, 0).y <= projected(top.x, top.y, back).y;
    layout_.isTurned = graph_.rotation > 0 && projected(right.x, right.y, 0).x >= projected(right.x, right.y, back).x;

    if (layout_.isRaised) moveHorizontalAxisToTop();
    if (layout_.isTurned) swapSideAxes();
    layout_.center = centerOf(layout_.plot);
  }

  void moveHorizontalAxisToTop() {
    moveTopEdgeTo(layout_.horizontalTitle, layout_.plot.top);
    moveTopEdgeTo(layout_.horizontalLabels, layout_.horizontalTitle.bottom);
    for (Rect* rect : {&layout_.plot, &layout_.verticalTitle, &layout_.verticalLabels, &layout_.seriesTitle, &layout_.seriesLabels}) {
      moveTopEdgeTo(*rect, layout_.horizontalLabels.bottom);
    }
  }

  void swapSideAxes() {
    const int gap = layout_.labelGap();
    const int titleWidth = layout_.seriesTitle.width() + gap;
    const int labelsWidth = layout_.seriesLabels.width();
    const int plotLeft = layout_.verticalTitle.left + (titleWidth > labelsWidth ? titleWidth : labelsWidth + gap);

    moveLeftEdgeTo(layout_.seriesTitle, plotLeft - titleWidth);
    moveLeftEdgeTo(layout_.seriesLabels, plotLeft - labelsWidth);
    for (Rect* rect : {&layout_.plot, &layout_.horizontalTitle, &layout_.horizontalLabels}) moveLeftEdgeTo(*rect, plotLeft);
    moveLeftEdgeTo(layout_.verticalLabels, layout_.plot.right);
    moveLeftEdgeTo(layout_.verticalTitle, layout_.verticalLabels.right);
  }

  // The box leans, and its front reaches further up or down than the plot. Moves it so that the picture does not cut the numbers beside it,
  // and that the title of its horizontal axis covers neither the legend nor the title of the graph.
  void moveTextsIntoPicture() {
    const Rect& plot = layout_.plot;
    const int side = layout_.isTurned ? plot.right : plot.left;
    const Point3D top = layout_.view.project({side, plot.top});
    const Point3D bottom = layout_.view.project({side, plot.bottom});

    const int labels = 2 * layout_.labelGap() + layout_.labelExtents[verticalAxisOf(graph_)].cx;
    const double lackingBeside = layout_.isTurned ? std::max(top.x, bottom.x) + labels - width_ : labels - std::min(top.x, bottom.x);
    const double lackingAbove = plot.top - top.y - (layout_.area.top - layout_.title.bottom) + padY_ / 2;
    const double lackingBelow = bottom.y - plot.bottom - padY_ / 2;
    const int x = roundToPixel(std::max(lackingBeside, 0.0));
    const int y = roundToPixel(std::max(layout_.isRaised ? lackingAbove : lackingBelow, 0.0));
    layout_.view.moveBy({layout_.isTurned ? -x : x, layout_.isRaised ? y : -y});
  }

  // The labels shrink by a third of what the box does.
  void scaleAxisLabelFonts() {
    const double factor = (layout_.view.scale() + 2) / 3;
    for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) {
      TextFormat& format = graph_.texts[labelsTextOf(axisCode)];
      if (format.autoSize) format.font.height = roundToPixel(format.font.height * factor);
    }
  }

  Graph& graph_;
  Labels& labels_;
  const AxisLabelMeter& largestLabel_;
  int width_;
  int height_;

  // The distances between the parts of the picture are multiples of these.
  int padX_ = 0;
  int padY_ = 0;
  Layout layout_;
};

}  // namespace

Layout layOut(Graph& graph, Size size, Labels& labels, const AxisLabelMeter& largestLabel) {
  return LayoutBuilder(graph, size, labels, largestLabel).build();
}

}  // namespace vn::graph
