#include "vantile/graph/paint/layout.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "vantile/graph/model/data.h"
#include "vantile/graph/paint/categorynames.h"
#include "vantile/graph/paint/legend.h"
#include "vantile/graph/paint/pielabels.h"
#include "vantile/graph/paint/spacing.h"
#include "vantile/graph/scene/text.h"

namespace vn::graph {

namespace {

constexpr double marginFraction = 0.08;
constexpr int majorTicksPerHeight = 75;
constexpr int minorTicksPerHeight = 150;
constexpr int smallestFontHeight = 4;
constexpr int smallestPieDiameter = 10;

// The distance of a 3-D graph's box and its texts from the edges of their room.
constexpr int marginOfBox = 4;

Rect rectAt(int left, int top, int width, int height) { return {left, top, left + width, top + height}; }
Point centerOf(const Rect& rect) { return {rect.left + rect.width() / 2, rect.top + rect.height() / 2}; }
void moveLeftEdgeTo(Rect& rect, int left) { rect = rect.offsetRect(left - rect.left, 0); }
void moveTopEdgeTo(Rect& rect, int top) { rect = rect.offsetRect(0, top - rect.top); }

bool hasScale(const Graph& graph, int axisCode) {
  return axisCode == BGR_VALUE_AXIS || (axisCode == BGR_CATEGORY_AXIS && graph.isScatter());
}

// Makes an automatic font smaller until its texts fit.
void shrinkFont(TextFormat& format, const std::function<bool(const TextStyle&)>& fits) {
  int& height = format.font.height;
  while (format.autoSize && std::abs(height) > smallestFontHeight && !fits(TextStyle(format))) height += height > 0 ? -1 : 1;
}

class LayoutBuilder {
 public:
  LayoutBuilder(Graph& graph, Size size, Labels& labels, const AxisTextMeter& axisTexts)
      : graph_(graph), labels_(labels), axisTexts_(axisTexts), width_(size.cx), height_(size.cy) {
    layout_.size = size;
    layout_.margin = {roundToPixel(marginFraction * width_), roundToPixel(marginFraction * height_)};
    layout_.majorTick = height_ / majorTicksPerHeight;
    layout_.minorTick = height_ / minorTicksPerHeight;
    padX_ = layout_.margin.cx / 3;
    padY_ = layout_.margin.cy / 3;
  }

  Layout build() {
    for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) layout_.labelExtents[axisCode] = axisTexts_.largestLabel(axisCode);
    placeTitle();
    layout_.hasPlot = graph_.isPie() ? placePieAndLegend() : placeLegendAndArea() && placeAxes();
    placeView();
    if (graph_.is3D && !graph_.isPie()) moveAxesTowardsViewer();
    if (graph_.is3D && (graph_.isPie() || !layout_.hasPlot)) scaleAxisLabelFonts();
    if (graph_.isPie() || !layout_.hasPlot) return layout_;

    if (graph_.is3D) findRoomForTexts();
    for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) {
      if (hasScale(graph_, axisCode)) makeRoomForSecondLabel(axisCode);
    }
    return layout_;
  }

 private:
  // A thick pie turns about its middle, so that it stays in the middle of its labels.
  void setPieDiameter(int diameter) {
    layout_.pieDiameter = diameter;
    placeView();
  }

  void placeView() {
    const int width = graph_.isPie() ? layout_.pieDiameter : layout_.horizontalLabels.width();
    layout_.depth = roundToPixel(width * (graph_.depthPercent / 100.0));
    layout_.view = View3D(graph_, {layout_.area.width(), layout_.area.height()}, layout_.depth, layout_.center);
  }

  // A wide legend leaves little to the labels of a pie, and a narrow one needs more lines. Takes the width with which most names and labels
  // are whole, and of these the one with the largest letters and pie.
  bool placePieAndLegend() {
    const auto place = [&] { return placeLegendAndArea() && (placeAxes(), placePie()); };
    const bool hasChoice = isLegendAtSide(graph_) && legendEntryCount(graph_) > 0 && legendEntryCount(graph_) <= int(mostSpreadLabels);
    if (!hasChoice) return place();

    const auto texts = graph_.texts;
    const Layout layout = layout_;
    const auto placeWithShare = [&](double share) {
      graph_.texts = texts;
      layout_ = layout;
      pieLegendShare_ = share;
      return place();
    };
    constexpr double shares[] = {0.5, 0.42, 0.34, 0.27};
    double bestShare = shares[0];
    std::optional<PieQuality> best;
    for (const double share : shares) {
      if (!placeWithShare(share)) continue;
      const PieQuality quality = qualityOfPie(std::abs(texts[BGR_TEXT_LEGEND].font.height));
      if (best && !(*best < quality)) continue;
      best = quality;
      bestShare = share;
    }
    return placeWithShare(bestShare);
  }

  struct PieQuality {
    // How many labels and names are missing or cut, as a negative number.
    int wholeTexts;

    // How high the smallest letters are, up to a height that can be read well.
    int readableHeight;

    double size;

    auto operator<=>(const PieQuality&) const = default;
  };

  PieQuality qualityOfPie(int fullLegendHeight) {
    constexpr double readableShare = 0.6;
    const int legendHeight = std::abs(graph_.texts[BGR_TEXT_LEGEND].font.height);
    const int labelHeight = std::abs(graph_.texts[BGR_TEXT_PIE_LABELS].font.height);
    const int smallestLetters = std::min(legendHeight, labelHeight);
    const bool isLegendCut = legendEntrySize().cx > mostLegendWidth();
    const int missing = legendEntryCount(graph_) - layout_.legendEntryCount + int(isLegendCut) + missingPieLabels_;
    return {-missing, std::min(smallestLetters, int(readableShare * fullLegendHeight)), double(smallestLetters) * layout_.pieDiameter};
  }

  std::string textOf(int textObject) { return labels_.text(textObject).text; }

  void placeTitle() {
    const auto [marginX, marginY] = layout_.margin;
    const int availableWidth = width_ - 2 * marginX;
    const std::string title = textOf(BGR_TEXT_TITLE);
    TextFormat& format = graph_.texts[BGR_TEXT_TITLE];
    if (!title.empty()) shrinkFont(format, [&](const TextStyle& style) { return style.extent(title).cx <= availableWidth; });

    layout_.title = rectAt(marginX, marginY / 5, availableWidth, title.empty() ? 4 * marginY / 5 : TextStyle(format).extent(title).cy);
    if (!title.empty()) layout_.titleText = TextStyle(format).boundsAt(TextStyle(format).anchorIn(layout_.title, title), title);
  }

  // This and the next two functions return false if no room is left.
  bool placeLegendAndArea() {
    Rect& area = layout_.area;
    area = {padX_, layout_.title.bottom + 2 * padY_, width_ - padX_, height_ - 2 * padY_};

    const int entryCount = legendEntryCount(graph_);
    layout_.legendEntryCount = entryCount;
    if (entryCount > 0) {
      isLegendAtSide(graph_) ? shrinkFontOfLegendColumn(entryCount) : shrinkFontOfLegendRows();
      const Size entry = legendEntrySize();
      if (isLegendAtSide(graph_)) {
        placeLegendColumn(entry, entryCount);
      } else {
        placeLegendRows(entry.cy);
      }
    }

    const int offset = solidOffset(graph_, area);
    area.right -= offset;
    area.top += offset;
    return !area.isRectEmpty() && graph_.legendPosition <= BGR_LEGEND_BOTTOM;
  }

  Size legendEntrySize() {
    const int spaces = width_ / 35 + 4 * padX_;
    const Size label = largestLegendLabel(graph_, labels_, isLegendAtSide(graph_) ? mostLegendWidth() - spaces : width_);
    return {label.cx + spaces, label.cy + label.cy / 10};
  }

  int legendColumnHeight(double entryHeight, int entryCount) const { return truncateToPixel(entryHeight * entryCount + 5 * padY_); }

  int availableLegendHeight() const { return height_ - layout_.title.bottom - 2 * padY_; }

  // A legend beside the plot may take half of the picture. It gives way to a plot that would get less than a
  // third, but keeps a quarter.
  int mostLegendWidth() {
    if (graph_.isPie()) return int(width_ * pieLegendShare_);

    const int vertical = verticalAxisOf(graph_);
    const int verticalWidth = std::min(titleExtentOf(vertical).cx, width_ / 4) + std::min(layout_.labelExtents[vertical].cx, width_ / 3);
    const int seriesWidth = std::max(std::min(titleExtentOf(BGR_SERIES_AXIS).cx, width_ / 5), width_ / 8);
    const int spaces = 6 * padX_ + 2 * layout_.labelGap();
    const int room = width_ - verticalWidth - (graph_.is3D ? seriesWidth : 0) - spaces - width_ / 3;
    return std::clamp(room, width_ / 4, width_ / 2);
  }

  // A column with many entries would be higher than the picture. Names are cut if they do not even fit into its greatest width at half the
  // height. Entries for which there is no room at a quarter of the height are left out.
  void shrinkFontOfLegendColumn(int entryCount) {
    TextFormat& format = graph_.texts[BGR_TEXT_LEGEND];
    const int fullHeight = std::abs(format.font.height);
    const int mostWidth = mostLegendWidth();
    shrinkFont(format, [&](const TextStyle&) {
      const int height = std::abs(format.font.height);
      if (height <= fullHeight / 4) return true;
      const bool isNarrow = height <= fullHeight / 2 || legendEntrySize().cx <= mostWidth;
      return isNarrow && legendColumnHeight(legendEntrySize().cy, entryCount) <= availableLegendHeight();
    });
  }

  // Slightly smaller letters are better than a second row or a name that is cut. Otherwise a single long name is cut instead of making all
  // of them small, and so are names that do not even fit at half the height.
  void shrinkFontOfLegendRows() {
    TextFormat& format = graph_.texts[BGR_TEXT_LEGEND];
    const int fullHeight = format.font.height;
    const struct {
      double smallestHeight;
      bool hasSeveralRows;
      bool cutsLongest;
    } attempts[] = {{0.75, false, false}, {0.75, true, false}, {0.5, true, true}};
    for (const auto& [smallestHeight, hasSeveralRows, cutsLongest] : attempts) {
      const auto namesFit = [&] {
        const int rows = hasSeveralRows ? mostLegendRows(legendEntrySize().cy) : 1;
        return legendRowsFor(graph_, layout_, labels_, rows, cutsLongest).has_value();
      };
      format.font.height = fullHeight;
      shrinkFont(format,
                 [&](const TextStyle&) { return std::abs(format.font.height) <= smallestHeight * std::abs(fullHeight) || namesFit(); });
      if (namesFit()) return;
    }
  }

  int mostLegendRows(int rowHeight) const { return std::max(height_ / 4 / std::max(rowHeight, 1), 1); }

  void placeLegendColumn(Size entry, int entryCount) {
    const int width = std::min(entry.cx, mostLegendWidth());
    const int fittingCount = (availableLegendHeight() - 5 * padY_) / std::max(entry.cy, 1);
    layout_.legendEntryCount = std::clamp(fittingCount, 1, entryCount);
    const int height = legendColumnHeight(entry.cy, layout_.legendEntryCount);
    const bool isLeft = graph_.legendPosition == BGR_LEGEND_LEFT;
    const int top = std::max((height_ - height) / 2, layout_.title.bottom);
    layout_.legend = rectAt(isLeft ? padX_ : width_ - 2 * padX_ - width, top, width, height);
    if (isLeft) {
      layout_.area.left = layout_.legend.right + padX_;
    } else {
      layout_.area.right = layout_.legend.left - padX_;
    }
  }

  void placeLegendRows(int entryHeight) {
    const int mostRows = mostLegendRows(entryHeight);
    std::optional<int> rows = legendRowsFor(graph_, layout_, labels_, mostRows, /*cutsLongest=*/false);
    if (!rows) rows = legendRowsFor(graph_, layout_, labels_, mostRows, /*cutsLongest=*/true);
    layout_.legendRows = rows.value_or(std::min(mostRows, layout_.legendEntryCount));

    // Many rows have smaller keys.
    const int rowHeight = std::max(entryHeight, std::min(legendKeyHeight(height_) * 5 / 4, height_ / 4 / layout_.legendRows));
    const int neededHeight = layout_.legendRows == 1 ? entryHeight : layout_.legendRows * rowHeight * 8 / 7;
    const int height = neededHeight < height_ / 2 ? std::max(neededHeight, 4 * padY_) : 4 * padY_;
    const bool isTop = graph_.legendPosition == BGR_LEGEND_TOP;
    layout_.legend = rectAt(2 * padX_, isTop ? layout_.area.top : height_ - height - layout_.margin.cy, width_ - 4 * padX_, height);
    if (isTop) {
      layout_.area.top = layout_.legend.bottom + 3 * padY_;
      layout_.area.bottom = height_ - padY_;
    } else {
      layout_.area.bottom = layout_.legend.top - padY_;
    }
  }

  // Names get a third of the picture. Where a title and a legend leave less than that and a quarter for the plot, they get what it leaves,
  // but at least a third of the area.
  static int roomForNames(int pictureLength, int areaLength) {
    return std::min(pictureLength / 3, std::max(areaLength - pictureLength / 4, areaLength / 3));
  }

  // Returns how much room the labels of an axis get beside it. Names are cut. The plot gives way to numbers until it has only a quarter of
  // the picture; if that is not enough, they are left out and get none.
  int roomForLabels(int axisCode, int extent, int pictureLength, int areaLength) const {
    if (canCutLabels(graph_, labels_, axisCode)) return std::min(extent, roomForNames(pictureLength, areaLength));
    return extent <= std::max(pictureLength / 3, areaLength - pictureLength / 4) ? extent : 0;
  }

  // The labels of a horizontal axis are centered below its ticks. Returns how far the outermost ones may reach beyond a plot of this width.
  // Neither names nor numbers are cut there, unless less than half of the picture would be left.
  int labelOverhang(int plotWidth) const {
    const int horizontal = horizontalAxisOf(graph_);
    const bool hasNames = canCutLabels(graph_, labels_, horizontal);
    if (graph_.isPie() || (hasNames && graph_.is3D)) return 0;

    // Names that do not fit beside each other are cut.
    int width = layout_.labelExtents[horizontal].cx;
    if (hasNames) width = std::min(width, int(distanceOfNames(plotWidth)));

    const bool hasSlots = graph_.graphClass() == GraphClass::column && !graph_.categories.empty();
    const int distanceToTick = hasSlots ? plotWidth / (2 * int(graph_.categories.size())) : 0;
    return std::clamp(width / 2 - distanceToTick, 0, width_ / 4);
  }

  // Returns the greatest distance between names that leaves room for half of the first and half of the last name beside the plot.
  double distanceOfCenteredNames(const Rect& plot) const {
    const double distance = distanceOfNames(plot.width());
    if (graph_.graphClass() == GraphClass::column) return distance;

    const double steps = std::max(int(graph_.categories.size()) - 1, 1);
    const double stepsPerName = std::max(graph_.axes[BGR_CATEGORY_AXIS].labelEveryN, 1);
    const double step =
        std::min((layout_.area.right - plot.left) / (steps + stepsPerName / 2), layout_.area.width() / (steps + stepsPerName));
    return std::min(distance, step * stepsPerName);
  }

  // `length` is that of the axis.
  double distanceOfNames(int length) const {
    const bool hasSlots = graph_.graphClass() == GraphClass::column || graph_.graphClass() == GraphClass::bar;
    const double distance = hasSlots ? categoryStep(graph_, length) : double(length) / std::max(int(graph_.categories.size()) - 1, 1);
    return distance * std::max(graph_.axes[BGR_CATEGORY_AXIS].labelEveryN, 1);
  }

  // If there are more categories than pixels, most of the names are left out in any case.
  bool hasNamesAlong(int axisCode, int length) const {
    const bool hasFew = !graph_.isScatter() && std::ssize(graph_.categories) <= fewCategories;
    return axisCode == BGR_CATEGORY_AXIS && !graph_.isPie() && (hasFew || canCutLabels(graph_, labels_, axisCode)) &&
           std::cmp_less(graph_.categories.size(), length);
  }

  void fitLongNamesBeside(const Rect& plot, int room) {
    if (!hasNamesAlong(verticalAxisOf(graph_), plot.height()) || !canCutLabels(graph_, labels_, BGR_CATEGORY_AXIS)) return;

    const double shortening = graph_.is3D ? shorteningOf(plot, {plot.left, plot.top}) : 1;
    hasFittedNames_ = graph_.is3D && TextStyle(graph_.texts[BGR_TEXT_CATEGORY_LABELS]).angle() % halfTurn == quarterTurn;
    Size& largest = layout_.labelExtents[BGR_CATEGORY_AXIS];
    largest = fitNamesBesidePlot(graph_, labels_, room, distanceOfNames(plot.height()) * shortening);
  }

  // Returns how much shorter the edge of a 3-D plot appears that leads from its lower left corner to another one.
  double shorteningOf(const Rect& plot, Point corner) {
    const int depth = roundToPixel(plot.width() * (graph_.depthPercent / 100.0));
    const View3D view(graph_, {layout_.area.width(), layout_.area.height()}, depth, centerOf(plot));
    scaleBeforeFitting_ = view.scale();
    return view.shortening({plot.left, plot.bottom}, Point3D(corner));
  }

  void fitLongNamesBelow(const Rect& plot, int room) {
    if (!hasNamesAlong(horizontalAxisOf(graph_), plot.width())) return;

    Size& largest = layout_.labelExtents[BGR_CATEGORY_AXIS];
    const double distance =
        graph_.is3D ? distanceOfNames(plot.width()) * shorteningOf(plot, {plot.right, plot.bottom}) : distanceOfCenteredNames(plot);
    const double space = spaceBetweenLabels * TextStyle(graph_.texts[BGR_TEXT_CATEGORY_LABELS]).lineHeight();
    const int angle = TextStyle(graph_.texts[BGR_TEXT_CATEGORY_LABELS]).angle();
    if (angle != 0 && !canCutLabels(graph_, labels_, BGR_CATEGORY_AXIS)) return;

    const bool isTooWide = angle % halfTurn == 0 && largest.cx + space > distance;
    const bool isTooHigh = angle != 0 && largest.cy > room;
    if (!isTooWide && !isTooHigh) {
      // The title of the axis must not look like a further line of a name.
      const bool hasLines = angle == 0 && largest.cy > TextStyle(graph_.texts[BGR_TEXT_CATEGORY_LABELS]).lineHeight();
      if (hasLines && !textOf(BGR_TEXT_CATEGORY_TITLE).empty()) largest.cy = std::min(largest.cy + int(space), room);
      return;
    }

    largest = fitNamesBelowPlot(graph_, labels_, {distance, room});
    hasFittedNames_ = true;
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

    // A legend beside the plot takes room from the names, not from the plot.
    const int roomBeside = area.width() - verticalTitleWidth - (isLegendAtSide(graph_) ? seriesTitleWidth + width_ / 8 : 0);
    const int besideSeries = graph_.is3D ? std::max(seriesTitleWidth, std::min(labelExtents[BGR_SERIES_AXIS].cx, area.width() / 3)) : 0;
    const Rect largestPlot{area.left + verticalTitleWidth, area.top, area.right - besideSeries,
                           area.bottom - horizontalTitleHeight - labelExtents[horizontal].cy - gap};
    fitLongNamesBeside(largestPlot, roomForNames(width_, roomBeside));
    const auto roomForVerticalLabels = [&] { return roomForLabels(vertical, labelExtents[vertical].cx, width_, roomBeside); };
    if (hasScale(graph_, vertical)) {
      const auto fitBesidePlot = [&](int plotWidth) {
        const int length = labelExtents[vertical].cx;
        return roomForVerticalLabels() == length && largestPlot.width() - length - 2 * gap >= plotWidth;
      };

      // A narrow plot is still better than a scale without numbers.
      for (const int share : {5, 7})
        if (shrinkNumbersUntil(vertical, [&] { return fitBesidePlot(width_ / share); })) break;
    }
    const int verticalLabelsWidth = roomForVerticalLabels() + gap;

    // The plot keeps half of the area, as far as the names of the series can be cut. A legend has them in full. They also have the room
    // that the title beside them takes.
    const int leastForSeries = area.width() / (layout_.legendEntryCount > 0 ? 8 : 5);
    const int roomForSeries = std::clamp(area.width() / 2 - verticalTitleWidth - verticalLabelsWidth, leastForSeries, area.width() / 3);
    const int seriesLabelsWidth =
        graph_.is3D ? std::min(labelExtents[BGR_SERIES_AXIS].cx, std::max(roomForSeries, seriesTitleWidth)) + gap : 0;

    // The last label of most horizontal axes is centered on the end of the axis, and needs extra room.
    const bool endsFlush = graph_.isPie() || (graph_.graphClass() == GraphClass::column && !graph_.is3D);
    const int rightBand = std::max(seriesLabelsWidth, seriesTitleWidth + gap);
    Rect plot{area.left + verticalTitleWidth + layout_.margin.cx / 5 + verticalLabelsWidth, area.top,
              area.right - rightBand - (endsFlush ? 0 : padX_), area.bottom - horizontalTitleHeight};

    const auto leaveRoomForOuterLabels = [&](Rect rect) {
      const int overhang = labelOverhang(rect.width()) - padX_ / 2;
      return Rect{std::max(rect.left, area.left + overhang), rect.top, std::min(rect.right, area.right - overhang), rect.bottom};
    };
    fitLongNamesBelow(plot, roomForNames(height_, area.height() - horizontalTitleHeight));
    const int horizontalLabelsHeight =
        roomForLabels(horizontal, labelExtents[horizontal].cy, height_, area.height() - horizontalTitleHeight) + gap;
    plot.bottom -= horizontalLabelsHeight;
    if (hasScale(graph_, horizontal)) {
      // The numbers at the ends of the scale take room from the plot, and need it between them.
      shrinkNumbersUntil(horizontal, [&] { return leaveRoomForOuterLabels(plot).width() > labelExtents[horizontal].cx; });
    }
    plot = leaveRoomForOuterLabels(plot);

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
    setPieDiameter(std::min(plot.width(), plot.height()));
    return true;
  }

  // A scale with a single number says nothing.
  void makeRoomForSecondLabel(int axisCode) {
    shrinkNumbersUntil(axisCode, [&] { return axisTexts_.labelCount(layout_, axisCode) > 1; });
  }

  // Numbers are never cut. Before some are left out, an automatic font gets up to half as high. Returns false, and changes nothing, if that
  // does not help.
  bool shrinkNumbersUntil(int axisCode, const std::function<bool()>& fit) {
    if (fit()) return true;

    TextFormat& format = graph_.texts[labelsTextOf(axisCode)];
    Size& largest = layout_.labelExtents[axisCode];
    const int fullHeight = format.font.height;
    const Size fullExtent = largest;
    shrinkFont(format, [&](const TextStyle&) {
      largest = axisTexts_.largestLabel(axisCode);
      return fit() || std::abs(format.font.height) <= std::abs(fullHeight) / 2;
    });
    if (fit()) return true;
    format.font.height = fullHeight;
    largest = fullExtent;
    return false;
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
    missingPieLabels_ = 0;
    const Rect& area = layout_.area;
    const std::vector<std::string> texts = pieLabelTexts();
    const int mostWidth = layout_.pieLabelWidth();
    bool breaksLines = false;
    const auto largestLabel = [&](const TextStyle& style) {
      Size largest;
      for (const std::string& text : texts)
        largest = largerOf(largest, style.extent(breaksLines ? style.brokenIntoLines(text, mostWidth) : text));
      return largest;
    };
    TextFormat& format = graph_.texts[BGR_TEXT_PIE_LABELS];
    const auto shrinkTo = [&](int smallestHeight) {
      shrinkFont(format, [&](const TextStyle& style) {
        return std::abs(format.font.height) <= smallestHeight || largestLabel(style).cx <= mostWidth;
      });
    };

    // The labels may be numbers, which must not be cut, and get several lines instead. The pie of a few slices even gives way to long
    // words.
    const std::vector<PieLabel> labels = labelsOfPie();
    const int fullHeight = format.font.height;
    shrinkTo(std::abs(fullHeight) * 3 / 4);
    if (largestLabel(TextStyle(format)).cx > mostWidth) {
      breaksLines = true;
      format.font.height = fullHeight;
      shrinkTo(labels.empty() ? 0 : std::abs(fullHeight));
    }

    layout_.center = centerOf(area);

    const auto placePieBesideLabels = [&] {
      const Size label = largestLabel(TextStyle(format));
      setPieDiameter(std::min(area.width() - 2 * label.cx, area.height() - 2 * label.cy));
      return label.cx <= mostWidth;
    };
    placePieBesideLabels();
    breaksLines = true;
    if (!labels.empty()) findRoomForLabels(labels, fullHeight, placePieBesideLabels);

    if (!hasPie()) setPieDiameter(smallestDiameterBesideLabels());
    return hasPie();
  }

  // The labels of the rings, or those of the slices with that of the largest first. A pie of very many cannot have them all.
  std::vector<PieLabel> labelsOfPie() {
    const int ringCount = int(graph_.series.size());
    std::vector<PieLabel> labels;
    const auto addLabel = [&](const LabelSubject& subject, const PieSlice& slice) {
      labels.push_back({labels_.text(BGR_TEXT_PIE_LABELS, subject).text, slice});
    };
    if (ringCount != 1) {
      for (int number = ringCount; number >= 1 && ringCount <= int(mostSpreadLabels); number--) {
        if (!slicesOf(graph_.series[number - 1]).empty()) addLabel({.series = number}, sliceOfRingLabel(number, ringCount));
      }
      return labels;
    }

    std::vector<PieSlice> slices = slicesOf(graph_.series.front());
    if (slices.size() > mostSpreadLabels) return {};

    std::ranges::stable_sort(slices, std::greater(), &PieSlice::angle);
    for (const PieSlice& slice : slices) addLabel({1, slice.position}, slice);
    return labels;
  }

  // Each slice should have a label that can be read. Where they do not fit beside their slices in a slightly smaller font, they move to
  // where there is room, then the pie gets smaller, and only then the font. `placePieBesideLabels` leaves room for the largest label on all
  // sides, and returns whether that is not too wide.
  void findRoomForLabels(const std::vector<PieLabel>& labels, int fullHeight, const std::function<bool()>& placePieBesideLabels) {
    bool fitBesideSlices = false;
    int& height = graph_.texts[BGR_TEXT_PIE_LABELS].font.height;
    shrinkFont(graph_.texts[BGR_TEXT_PIE_LABELS], [&](const TextStyle&) {
      fitBesideSlices = placePieBesideLabels() && hasPie() && PieLabelPlacer(graph_, layout_, labels).fitBesideSlices(layout_);
      return fitBesideSlices || std::abs(height) <= std::abs(fullHeight) * 9 / 10;
    });
    if (fitBesideSlices) return;

    // A legend has the names in a font that can be read.
    const int smallestFont = layout_.legendEntryCount > 0 ? 50 : 40;
    const struct {
      Percentages font;
      Percentages pie;
    } attempts[] = {{{100, 60}, {90, 50}}, {{100, 60}, {45, 40}}, {{55, smallestFont}, {90, 40}}, {{100, smallestFont}, {35, 25}}};
    for (const auto& [font, pie] : attempts) {
      if (fitAround(labels, fullHeight, font, pie)) return;
    }

    // Otherwise as many as possible are shown.
    int bestHeight = fullHeight;
    int bestDiameter = 0;
    int mostLabels = 0;
    const auto tryDiameter = [&](int diameter) {
      setPieDiameter(diameter);
      const int labelCount = hasPie() ? PieLabelPlacer(graph_, layout_, labels).placedCount(layout_) : 0;
      if (labelCount <= mostLabels) return;
      bestHeight = height;
      bestDiameter = diameter;
      mostLabels = labelCount;
    };
    tryFonts(fullHeight, {100, smallestFont}, [&] {
      placePieBesideLabels();
      tryDiameter(layout_.pieDiameter);
      tryDiameter(smallestDiameterBesideLabels());
      return false;
    });
    height = bestHeight;
    setPieDiameter(bestDiameter);
    missingPieLabels_ = int(labels.size()) - mostLabels;
  }

  // A pie never gets smaller than this for its labels. Those that would cover it are left out.
  int smallestDiameterBesideLabels() const { return std::min(layout_.area.width(), layout_.area.height()) / 4; }

  struct Percentages {
    int largest;
    int smallest;
    static constexpr int step = 5;
  };

  bool hasPie() const { return layout_.pieDiameter >= smallestPieDiameter; }

  // Makes the font of the labels smaller until a test succeeds. Returns whether it did.
  bool tryFonts(int fullHeight, const Percentages& font, const std::function<bool()>& test) {
    TextFormat& format = graph_.texts[BGR_TEXT_PIE_LABELS];
    for (int percent = font.largest; percent >= font.smallest; percent -= Percentages::step) {
      const int height = fullHeight * percent / 100;
      if (height != fullHeight && (!format.autoSize || std::abs(height) < smallestFontHeight)) return false;

      format.font.height = height;
      if (test()) return true;
    }
    return false;
  }

  // Finds the largest font and the largest pie for which all labels have a place. The pie is measured by the one that leaves room for a
  // line of text above and below.
  bool fitAround(const std::vector<PieLabel>& labels, int fullHeight, const Percentages& font, const Percentages& pie) {
    return tryFonts(fullHeight, font, [&] {
      const PieLabelPlacer placer(graph_, layout_, labels);
      const int lineHeight = TextStyle(graph_.texts[BGR_TEXT_PIE_LABELS]).lineHeight();
      const int fullDiameter = std::min(layout_.area.width(), layout_.area.height()) - 2 * lineHeight;
      for (int percent = pie.largest; percent >= pie.smallest; percent -= Percentages::step) {
        setPieDiameter(fullDiameter * percent / 100);
        if (hasPie() && placer.placedCount(layout_) == placer.wantedCount()) return true;
      }
      return false;
    });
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

  // The box leans, and so its labels and titles can reach beyond the picture or cover each other. Then the box moves to where there is room
  // and gets smaller, and at last the automatic fonts do. Where nothing helps, as few texts as possible are cut or covered.
  void findRoomForTexts() {
    const auto fullTexts = graph_.texts;
    const Layout fullSize = layout_;
    scaleAxisLabelFonts();
    int leastFaults = countFaults(axisTexts_.outlines(layout_));
    if (leastFaults == 0) return;

    auto bestTexts = graph_.texts;
    Layout best = layout_;
    constexpr double step = 0.95;
    constexpr double smallestShare = 0.5;
    for (const double fontShare : {1.0, 0.8, 0.65, 0.5}) {
      for (double boxShare = 1; boxShare > smallestShare; boxShare *= step) {
        graph_.texts = fullTexts;
        layout_ = fullSize;
        layout_.view.shrinkBy(boxShare);
        scaleAxisLabelFonts();
        scaleAxisFonts(fontShare);
        moveTitlesToLabels(fullTexts);
        moveBoxIntoRoom(axisTexts_.outlines(layout_));

        const int faultCount = countFaults(axisTexts_.outlines(layout_));
        if (faultCount == 0) return;
        if (faultCount >= leastFaults) continue;
        leastFaults = faultCount;
        bestTexts = graph_.texts;
        best = layout_;
      }
    }
    graph_.texts = bestTexts;
    layout_ = best;
  }

  // Counts the texts and corners of the box that reach beyond their room, and the texts that cover an earlier one.
  int countFaults(const std::vector<TextOutline>& texts) const {
    const auto isInside = [](const Rect& room) {
      return [room](const Point3D& point) {
        return point.x >= room.left && point.x <= room.right && point.y >= room.top && point.y <= room.bottom;
      };
    };
    const Rect picture = Rect{0, 0, width_, height_}.inflateRect(-marginOfBox, -marginOfBox);
    const Rect room = layout_.roomForAxes(graph_);
    int count = int(std::ranges::count_if(cornersOfBox(), std::not_fn(isInside(picture))));
    for (auto text = texts.begin(); text != texts.end(); ++text) {
      const bool isInRoom = std::ranges::all_of(*text, isInside(room));
      const bool isApart = std::none_of(texts.begin(), text, [&](const TextOutline& earlier) { return overlap(*text, earlier); });
      count += !isInRoom || !isApart;
    }
    return count;
  }

  // Returns where the corners of the box appear.
  std::vector<Point3D> cornersOfBox() const {
    std::vector<Point3D> corners;
    for (const int x : {layout_.plot.left, layout_.plot.right}) {
      for (const int y : {layout_.plot.top, layout_.plot.bottom}) {
        for (const int z : {0, layout_.depth}) corners.push_back(layout_.view.project({x, y, z}));
      }
    }
    return corners;
  }

  void moveBoxIntoRoom(const std::vector<TextOutline>& texts) {
    std::vector<Point3D> corners = cornersOfBox();
    for (const TextOutline& text : texts) corners.insert(corners.end(), text.begin(), text.end());

    const auto [leftmost, rightmost] = std::ranges::minmax(corners, {}, &Point3D::x);
    const auto [highest, lowest] = std::ranges::minmax(corners, {}, &Point3D::y);
    constexpr int roundingError = 1;
    const Rect room = layout_.roomForAxes(graph_).inflateRect(-roundingError, -roundingError);
    const auto distanceInto = [](double from, double to, int start, int end) {
      return to - from > end - start ? (start + end - from - to) / 2 : std::max(start - from, 0.0) + std::min(end - to, 0.0);
    };
    layout_.view.moveBy(roundToPixel(distanceInto(leftmost.x, rightmost.x, room.left, room.right)),
                        roundToPixel(distanceInto(highest.y, lowest.y, room.top, room.bottom)));
  }

  void scaleAxisFonts(double factor) {
    for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) {
      for (const int text : {labelsTextOf(axisCode), titleTextOf(axisCode)}) {
        TextFormat& format = graph_.texts[text];
        if (format.autoSize) format.font.height = truncateToPixel(format.font.height * factor);
      }
    }
  }

  // Labels need less room than the layout gave them if their font has become smaller. Names that were cut keep the same letters. Numbers
  // are measured again, because the widths of digits are rounded, and a number that is a pixel too wide for its room would be left out.
  void moveTitlesToLabels(const std::array<TextFormat, BGR_TEXT_OBJECT_COUNT>& fullTexts) {
    const auto freeRoom = [&](int axisCode, int bandLength) {
      const int room = bandLength - layout_.labelGap();
      if (!canCutLabels(graph_, labels_, axisCode)) {
        const Size largest = axisTexts_.largestLabel(axisCode);
        return std::max(room - (axisCode == verticalAxisOf(graph_) ? largest.cx : largest.cy), 0);
      }
      const int text = labelsTextOf(axisCode);
      const double fontShare = double(graph_.texts[text].font.height) / fullTexts[text].font.height;
      return truncateToPixel(room * (1 - fontShare));
    };

    Rect& horizontal = layout_.horizontalLabels;
    const int freeHeight = freeRoom(horizontalAxisOf(graph_), horizontal.height());
    (layout_.isRaised ? horizontal.top : horizontal.bottom) += layout_.isRaised ? freeHeight : -freeHeight;
    layout_.horizontalTitle = layout_.horizontalTitle.offsetRect(0, layout_.isRaised ? freeHeight : -freeHeight);

    Rect& vertical = layout_.verticalLabels;
    const int freeWidth = freeRoom(verticalAxisOf(graph_), vertical.width());
    (layout_.isTurned ? vertical.right : vertical.left) += layout_.isTurned ? -freeWidth : freeWidth;
    const int inwards = freeWidth - leanBesideVerticalTitle();
    layout_.verticalTitle = layout_.verticalTitle.offsetRect(layout_.isTurned ? -inwards : inwards, 0);
  }

  // Returns how far a leaning vertical axis comes towards its title between the middle and an end.
  int leanBesideVerticalTitle() const {
    const int x = layout_.isTurned ? layout_.plot.right : layout_.plot.left;
    const double lean = layout_.view.project({x, layout_.plot.top}).x - layout_.view.project({x, layout_.plot.bottom}).x;
    return roundToPixel(std::abs(lean) / 2);
  }

  // The labels shrink by a third of what the box does. Names that have been made to fit follow it only if it has been shrunk since
  // then.
  void scaleAxisLabelFonts() {
    const double factor = (layout_.view.scale() + 2) / 3;
    for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) {
      TextFormat& format = graph_.texts[labelsTextOf(axisCode)];
      if (!format.autoSize) continue;
      int& height = format.font.height;
      const bool isFitted = axisCode == BGR_CATEGORY_AXIS && hasFittedNames_;
      const int scaled = roundToPixel((isFitted ? fullCategoryHeight_ : height) * factor);
      if (isFitted) height = truncateToPixel(height * std::min(layout_.view.scale() / scaleBeforeFitting_, 1.0));
      if (std::abs(scaled) < std::abs(height)) height = scaled;
    }
  }

  Graph& graph_;
  Labels& labels_;
  const AxisTextMeter& axisTexts_;
  int width_;
  int height_;

  // The distances between the parts of the picture are multiples of these.
  int padX_ = 0;
  int padY_ = 0;
  Layout layout_;

  // The greatest part of the picture's width that the legend of a pie may take.
  double pieLegendShare_ = 0.5;

  int missingPieLabels_ = 0;

  // Whether the names of the categories have been made to fit below the plot, the scale that a 3-D box had then, and the height of the
  // names before that.
  bool hasFittedNames_ = false;
  double scaleBeforeFitting_ = 1;
  const int fullCategoryHeight_ = graph_.texts[BGR_TEXT_CATEGORY_LABELS].font.height;
};

}  // namespace

int horizontalAxisOf(const Graph& graph) { return graph.graphClass() == GraphClass::bar ? BGR_VALUE_AXIS : BGR_CATEGORY_AXIS; }
int verticalAxisOf(const Graph& graph) { return graph.graphClass() == GraphClass::bar ? BGR_CATEGORY_AXIS : BGR_VALUE_AXIS; }

bool canCutLabels(const Graph& graph, const Labels& labels, int axisCode) {
  return !hasScale(graph, axisCode) && labels.dataTypeOf(labelsTextOf(axisCode)).value_or(BGR_DATA_TEXT) == BGR_DATA_TEXT;
}

Rect Layout::roomForAxes(const Graph& graph) const {
  Rect room{0, 0, size.cx, size.cy};
  if (!legend.isRectEmpty()) {
    if (legend.right <= area.left) room.left = legend.right;
    if (legend.left >= area.right) room.right = legend.left;
    if (legend.bottom <= area.top) room.top = legend.bottom;
    if (legend.top >= area.bottom) room.bottom = legend.top;
  }
  if (!graph.is3D) return room;

  room.top = std::max(room.top, titleText.bottom);
  int margin = marginOfBox;
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++)
    margin = std::max(margin, TextStyle(graph.texts[titleTextOf(axisCode)]).overhang());
  return room.inflateRect(-margin, -margin);
}

Layout layOut(Graph& graph, Size size, Labels& labels, const AxisTextMeter& axisTexts) {
  return LayoutBuilder(graph, size, labels, axisTexts).build();
}

}  // namespace vn::graph
