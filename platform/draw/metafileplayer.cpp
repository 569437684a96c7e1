// Implements Metafile::playMetaFile. A metafile may come from anywhere, so whatever it can make the player allocate is limited.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <numbers>
#include <numeric>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "platform/draw/metafile.h"
#include "platform/draw/metafilebitmaps.h"
#include "platform/draw/metafilereader.h"
#include "platform/draw/metafilerecords.h"

namespace platform {
namespace {

constexpr std::size_t maxPlayedObjects = 4096;
constexpr std::size_t maxSavedStates = 256;

// Fonts stay in their cache for the life of the process, and each combination of a description and a scale adds to it.
constexpr std::size_t maxPlayedFonts = 256;

// Larger text is left out, because each of its glyphs would be rendered into an image of that many pixels squared.
constexpr int maxPlayedTextSize = 3000;

// Up to this length, the width of a text fits an int.
constexpr std::size_t maxPlayedTextLength = 32767;

// With this flag of the text alignment, text starts at the current position and advances it.
constexpr unsigned textUpdatesPosition = 1;

// Palettes and regions are not supported, but they occupy a slot.
struct UnusedObject {};
using PlayedObject = std::variant<UnusedObject, Pen, Brush, LogFont>;

Pen readPen(RecordReader& record) {
  // The higher bits choose the shapes of ends and joins.
  constexpr int styleMask = 0xF;
  const int style = record.number() & styleMask;
  const int width = record.number();
  record.number();
  return {style, width, record.color()};
}

Brush readBrush(RecordReader& record) {
  const auto style = record.take<MetaBrushStyle>();
  const Color color = record.color();
  if (style == MetaBrushStyle::null) return nullBrush;
  return style == MetaBrushStyle::hatched ? Brush::hatch(int(record.count()), color) : Brush(color);
}

LogFont readFont(RecordReader& record) {
  LogFont font;
  for (int* number : {&font.height, &font.width, &font.escapement, &font.orientation, &font.weight}) *number = record.number();
  for (std::uint8_t* byte : {&font.italic, &font.underline, &font.strikeOut, &font.charSet, &font.outPrecision, &font.clipPrecision,
                             &font.quality, &font.pitchAndFamily}) {
    *byte = record.take<std::uint8_t>();
  }
  const std::string_view faceName = record.take(std::min(record.left(), metafileFaceNameSize - 1));
  font.faceName = faceName.substr(0, faceName.find('\0'));
  return font;
}

std::optional<PlayedObject> readObject(MetaFunction function, RecordReader& record) {
  switch (function) {
    case MetaFunction::createPen:
      return readPen(record);
    case MetaFunction::createBrush:
      return readBrush(record);
    case MetaFunction::createFont:
      return readFont(record);
    case MetaFunction::createPatternBrush:
    case MetaFunction::createDibPatternBrush:
      return ltGrayBrush;
    case MetaFunction::createPalette:
    case MetaFunction::createRegion:
      return UnusedObject();
    default:
      return std::nullopt;
  }
}

// Returns points along the ellipse in `box`, counterclockwise from the direction of `start` to that of `end`.
std::vector<Point> arcPoints(const Rect& box, Point start, Point end) {
  const double centerX = (box.left + box.right) / 2.0;
  const double centerY = (box.top + box.bottom) / 2.0;
  const auto angleOf = [&](Point point) { return std::atan2((centerY - point.y) * box.width(), (point.x - centerX) * box.height()); };
  const double firstAngle = angleOf(start);
  double sweep = angleOf(end) - firstAngle;
  if (sweep <= 0) sweep += 2 * std::numbers::pi;

  constexpr int segmentCount = 96;
  std::vector<Point> points;
  for (int i = 0; i <= segmentCount; i++) {
    const double angle = firstAngle + sweep * i / segmentCount;
    points.push_back(
        {int(std::lround(centerX + std::cos(angle) * box.width() / 2)), int(std::lround(centerY - std::sin(angle) * box.height() / 2))});
  }
  return points;
}

class MetafilePlayer {
 public:
  explicit MetafilePlayer(Dc& dc);
  ~MetafilePlayer() { restoreTo(0); }

  void play(MetaFunction function, RecordReader record);

 private:
  // What the player tracks besides the state of the Dc.
  struct PlayerState {
    LogFont font = Font().logFont();
    Point position{};
  };

  struct SavedLevel {
    SavedLevel(Dc& dc, const PlayerState& state) : dcState(dc.saveDC()), state(state) {}

    Dc::SavedState dcState;
    PlayerState state;
  };

  struct UsedFont {
    LogFont description;
    Size deviceSize;

    bool operator==(const UsedFont&) const = default;
  };

  // Each of these returns false if the function does not belong to its group.
  bool playStateRecord(MetaFunction function, RecordReader& record);
  bool playMappingRecord(MetaFunction function, RecordReader& record);
  bool playShapeRecord(MetaFunction function, RecordReader& record);

  void addObject(const PlayedObject& object);
  void selectObject(std::size_t slot);
  void restore(int level);
  void restoreTo(std::size_t depth);

  void drawBox(MetaFunction function, RecordReader& record);
  void drawArc(MetaFunction function, RecordReader& record);
  void drawPolyPolygon(RecordReader& record);
  void drawPlainText(RecordReader& record);
  void drawExtendedText(RecordReader& record);
  void drawText(Point point, std::string_view text, unsigned options = 0, const Rect& rect = {}, std::span<const int> advances = {});

  // Selects the current font into the Dc. Returns false if text in it must not be drawn.
  bool selectFont();

  Dc& dc_;
  const Mapping frame_;
  const Dc::SavedState callersState_;
  PlayerState state_;
  std::deque<SavedLevel> savedLevels_;
  std::vector<std::optional<PlayedObject>> objects_;

  // The first viewport extent that the metafile sets stands for the caller's viewport, so that the picture stays in its frame.
  std::optional<Size> firstViewportExt_;

  std::vector<UsedFont> usedFonts_;
};

MetafilePlayer::MetafilePlayer(Dc& dc) : dc_(dc), frame_(dc.mapping()), callersState_(dc.saveDC()) {
  dc_.selectObject(blackPen);
  dc_.selectObject(whiteBrush);
  dc_.setTextColor(blackColor);
  dc_.setBkColor(whiteColor);
  dc_.setBkMode(OPAQUE);
  dc_.setTextAlign(TA_LEFT | TA_TOP);
}

void MetafilePlayer::play(MetaFunction function, RecordReader record) {
  if (const std::optional<PlayedObject> object = readObject(function, record)) return addObject(record ? *object : UnusedObject());
  if (playStateRecord(function, record) || playMappingRecord(function, record) || playShapeRecord(function, record)) return;
  playBitmapRecord(dc_, function, record);
}

// ---- The state

bool MetafilePlayer::playStateRecord(MetaFunction function, RecordReader& record) {
  switch (function) {
    case MetaFunction::saveDc:
      if (savedLevels_.size() < maxSavedStates) savedLevels_.emplace_back(dc_, state_);
      return true;
    case MetaFunction::restoreDc:
      restore(record.number());
      return true;
    case MetaFunction::setBkMode:
      dc_.setBkMode(record.number());
      return true;
    case MetaFunction::setBkColor:
      dc_.setBkColor(record.color());
      return true;
    case MetaFunction::setTextColor:
      dc_.setTextColor(record.color());
      return true;
    case MetaFunction::setTextAlign:
      dc_.setTextAlign(unsigned(record.count()));
      return true;
    case MetaFunction::intersectClipRect:
      if (const Rect rect = record.rect(); record) dc_.intersectClipRect(rect);
      return true;
    case MetaFunction::selectObject:
      selectObject(record.count());
      return true;
    case MetaFunction::deleteObject:
      if (const std::size_t slot = record.count(); slot < objects_.size()) objects_[slot].reset();
      return true;
    default:
      return false;
  }
}

void MetafilePlayer::addObject(const PlayedObject& object) {
  const auto freeSlot = std::ranges::find_if(objects_, [](const auto& slot) { return !slot; });
  if (freeSlot != objects_.end()) {
    *freeSlot = object;
  } else if (objects_.size() < maxPlayedObjects) {
    objects_.emplace_back(object);
  }
}

void MetafilePlayer::selectObject(std::size_t slot) {
  if (slot >= objects_.size() || !objects_[slot]) return;
  const PlayedObject& object = *objects_[slot];
  if (const auto* pen = std::get_if<Pen>(&object)) dc_.selectObject(*pen);
  if (const auto* brush = std::get_if<Brush>(&object)) dc_.selectObject(*brush);
  if (const auto* font = std::get_if<LogFont>(&object)) state_.font = *font;
}

// A negative level counts back from the last saved state, and a positive one counts up from the first.
void MetafilePlayer::restore(int level) {
  const int depth = level < 0 ? int(savedLevels_.size()) + level : level - 1;
  if (depth >= 0) restoreTo(depth);
}

void MetafilePlayer::restoreTo(std::size_t depth) {
  while (savedLevels_.size() > depth) {
    state_ = savedLevels_.back().state;
    savedLevels_.pop_back();
  }
}

bool MetafilePlayer::playMappingRecord(MetaFunction function, RecordReader& record) {
  const auto toFrame = [&](Size size) {
    const Size unit = firstViewportExt_.value_or(frame_.viewportExt);
    return Size{mulDiv(size.cx, frame_.viewportExt.cx, std::abs(unit.cx)), mulDiv(size.cy, frame_.viewportExt.cy, std::abs(unit.cy))};
  };
  const auto addWrapping = [](int a, int b) { return int(std::int64_t(a) + b); };

  Mapping mapping = dc_.mapping();
  if (function == MetaFunction::setWindowOrg) {
    mapping.windowOrg = record.point();
  } else if (function == MetaFunction::setWindowExt) {
    mapping.windowExt = record.size();
  } else if (function == MetaFunction::offsetWindowOrg) {
    const Size offset = record.size();
    mapping.windowOrg = {addWrapping(mapping.windowOrg.x, offset.cx), addWrapping(mapping.windowOrg.y, offset.cy)};
  } else if (function == MetaFunction::scaleWindowExt) {
    for (int* extent : {&mapping.windowExt.cy, &mapping.windowExt.cx}) {
      const int denominator = record.number();
      *extent = mulDiv(*extent, record.number(), denominator);
    }
  } else if (function == MetaFunction::setViewportOrg) {
    const Size offset = toFrame(record.size());
    mapping.viewportOrg = {addWrapping(frame_.viewportOrg.x, offset.cx), addWrapping(frame_.viewportOrg.y, offset.cy)};
  } else if (function == MetaFunction::setViewportExt) {
    const Size extent = record.size();
    if (!firstViewportExt_) firstViewportExt_ = extent;
    mapping.viewportExt = toFrame(extent);
  } else {
    return false;
  }
  if (record) dc_.setMapping(mapping);
  return true;
}

// ---- Shapes

bool MetafilePlayer::playShapeRecord(MetaFunction function, RecordReader& record) {
  switch (function) {
    case MetaFunction::moveTo:
      state_.position = record.point();
      return true;
    case MetaFunction::lineTo:
      dc_.moveTo(state_.position);
      state_.position = record.point();
      if (record) dc_.lineTo(state_.position);
      return true;
    case MetaFunction::polygon:
      if (const std::vector<Point> points = record.points(record.count()); record) dc_.polygon(points);
      return true;
    case MetaFunction::polyline:
      if (const std::vector<Point> points = record.points(record.count()); record) dc_.polyline(points);
      return true;
    case MetaFunction::polyPolygon:
      drawPolyPolygon(record);
      return true;
    case MetaFunction::rectangle:
    case MetaFunction::ellipse:
    case MetaFunction::roundRect:
      drawBox(function, record);
      return true;
    case MetaFunction::arc:
    case MetaFunction::pie:
    case MetaFunction::chord:
      drawArc(function, record);
      return true;
    case MetaFunction::textOut:
      drawPlainText(record);
      return true;
    case MetaFunction::extTextOut:
      drawExtendedText(record);
      return true;
    default:
      return false;
  }
}

void MetafilePlayer::drawBox(MetaFunction function, RecordReader& record) {
  const Size corner = function == MetaFunction::roundRect ? record.size() : Size();
  const Rect box = record.rect();
  if (!record) return;
  if (function == MetaFunction::rectangle) return dc_.rectangle(box);
  if (function == MetaFunction::ellipse) return dc_.ellipse(box);
  dc_.roundRect(box, corner.cx, corner.cy);
}

void MetafilePlayer::drawArc(MetaFunction function, RecordReader& record) {
  Point end = record.point();
  Point start = record.point();
  const Rect box = record.rect();
  if (!record) return;

  // The direction is counterclockwise on the device, even if one axis is reversed.
  if (dc_.mapping().scaleX() * dc_.mapping().scaleY() < 0) std::swap(start, end);
  std::vector<Point> points = arcPoints(box, start, end);
  if (function == MetaFunction::arc) return dc_.polyline(points);
  if (function == MetaFunction::pie) points.push_back({(box.left + box.right) / 2, (box.top + box.bottom) / 2});
  dc_.polygon(points);
}

// The outlines are filled as one polygon that returns to its first point after each of them. The connecting edges are passed twice, so
// they cancel out, and an outline within another one becomes a hole.
void MetafilePlayer::drawPolyPolygon(RecordReader& record) {
  RecordReader counts(record.take(record.count() * metafileWordSize));
  std::vector<std::vector<Point>> outlines;
  std::vector<Point> joined;
  while (counts.left() > 0 && record) {
    std::vector<Point> outline = record.points(counts.count());
    if (outline.empty()) continue;
    outline.push_back(outline.front());
    joined.insert(joined.end(), outline.begin(), outline.end());
    joined.push_back(joined.front());
    outlines.push_back(std::move(outline));
  }
  if (!record) return;

  {
    const auto saved = dc_.saveDC();
    dc_.selectObject(nullPen);
    dc_.polygon(joined);
  }
  for (const std::vector<Point>& outline : outlines) dc_.polyline(outline);
}

// ---- Text

void MetafilePlayer::drawPlainText(RecordReader& record) {
  const std::string_view text = record.text(record.count());
  if (const Point point = record.point(); record) drawText(point, text);
}

void MetafilePlayer::drawExtendedText(RecordReader& record) {
  const Point point = record.point();
  const std::size_t length = record.count();
  const unsigned options = record.count() & (ETO_OPAQUE | ETO_CLIPPED);
  const std::vector<Point> corners = record.points(options ? 2 : 0);
  const std::string_view text = record.text(length);
  if (!record) return;

  std::vector<int> advances(record.left() >= length * metafileWordSize ? length : 0);
  for (int& advance : advances) advance = record.number();
  drawText(point, text, options, options ? Rect::spanning(corners[0], corners[1]) : Rect(), advances);
}

void MetafilePlayer::drawText(Point point, std::string_view text, unsigned options, const Rect& rect, std::span<const int> advances) {
  if (text.size() > maxPlayedTextLength || !selectFont()) return;
  if (dc_.getTextAlign() & textUpdatesPosition) {
    point = state_.position;
    const int width = advances.empty() ? dc_.font().getTextExtent(text).cx : std::accumulate(advances.begin(), advances.end(), 0);
    state_.position.x = std::int16_t(std::int64_t(point.x) + width);
  }
  dc_.textOut(point, text, options, rect, advances);
}

bool MetafilePlayer::selectFont() {
  // No character is wider than about four average ones, and a height of 0 stands for a small default.
  const double nominalSize = std::max({std::abs(state_.font.height), 4 * std::abs(state_.font.width), Font().getTextMetrics().height});
  const double width = nominalSize * std::abs(dc_.mapping().scaleX());
  const double height = nominalSize * std::abs(dc_.mapping().scaleY());
  if (std::max(width, height) > maxPlayedTextSize) return false;

  const UsedFont font{state_.font, {int(width), int(height)}};
  if (std::ranges::count(usedFonts_, font) == 0) {
    if (usedFonts_.size() == maxPlayedFonts) return false;
    usedFonts_.push_back(font);
  }
  dc_.selectObject(Font(state_.font));
  return true;
}

}  // namespace

void Metafile::playMetaFile(Dc& dc) const {
  MetafilePlayer player(dc);
  forEachMetafileRecord(bits_, [&](MetaFunction function, std::string_view arguments) { player.play(function, RecordReader(arguments)); });
}

}  // namespace platform
