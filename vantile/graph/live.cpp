#include "vantile/graph/live.h"

#include <unordered_map>
#include <utility>

#include "platform/draw/dc.h"
#include "platform/window/clipboard.h"
#include "platform/window/cursor.h"
#include "vantile/graph/compose.h"

namespace vn::graph {

namespace {

// A larger picture is drawn without a bitmap.
constexpr std::int64_t maxBitmapPixels = 64'000'000;

// The map is never destroyed, because graphs in other static objects may outlive it.
std::unordered_map<Param, LiveGraph*>& liveGraphs() {
  static auto& graphs = *new std::unordered_map<Param, LiveGraph*>;
  return graphs;
}

Param nextGraphId() {
  static Param lastId = 0;
  return ++lastId;
}

// Sets a flag until the end of a scope.
class RaisedFlag {
 public:
  explicit RaisedFlag(bool& flag) : flag_(flag) { flag_ = true; }
  RaisedFlag(const RaisedFlag&) = delete;
  ~RaisedFlag() { flag_ = false; }

 private:
  bool& flag_;
};

Size sizeOfPlace(const Rect& place) { return {place.width(), place.height()}; }

}  // namespace

LiveGraph::LiveGraph(Graph graph, Size size, Window window, const vm::HostReference& host)
    : id_(nextGraphId()), window_(window), host_(host), size_(size), graph_(std::make_shared<Graph>(std::move(graph))) {
  liveGraphs()[id_] = this;
}

LiveGraph::~LiveGraph() { liveGraphs().erase(id_); }

std::shared_ptr<LiveGraph> LiveGraph::create(Graph graph, Size size, Window window, const vm::HostReference& host) {
  return std::shared_ptr<LiveGraph>(new LiveGraph(std::move(graph), size, window, host));
}

std::shared_ptr<LiveGraph> LiveGraph::find(Param id) {
  const auto found = liveGraphs().find(id);
  return found == liveGraphs().end() ? nullptr : found->second->shared_from_this();
}

Graph& LiveGraph::change() {
  if (graph_.use_count() > 1) graph_ = std::make_shared<Graph>(*graph_);
  version_++;
  return *graph_;
}

void LiveGraph::resize(Size size) {
  if (size == size_) return;
  size_ = size;
  setAutomaticFontHeights(change(), size);
}

std::unique_ptr<const Picture> LiveGraph::makePicture(Size size) {
  if (isComposing_) return nullptr;

  const RaisedFlag composing(isComposing_);
  const std::shared_ptr<Graph> graph = graph_;
  return std::make_unique<Picture>(compose(*graph, size, host_));
}

void LiveGraph::updatePicture() {
  if (pictureVersion_ == version_ || isComposing_) return;

  const platform::WaitCursor waitCursor;
  const std::uint64_t version = version_;
  picture_ = makePicture(size_);
  pictureVersion_ = version;
  bitmap_.reset();
}

// Returns whether there is a bitmap of the picture afterwards.
bool LiveGraph::updateBitmap() {
  if (bitmap_ || !picture_) return bitmap_.has_value();

  const auto [width, height] = picture_->layout.size;
  if (std::int64_t{width} * height > maxBitmapPixels) return false;

  Dc dc(bitmap_.emplace(width, height));
  picture_->draw(dc, {0, 0});
  return true;
}

void LiveGraph::show(Dc& dc, const Rect& place) {
  // A bitmap would hide what lies behind a transparent graph, and would be coarse if it were stretched.
  const bool suitsBitmap = dc.isScreen() && dc.mapping() == platform::Mapping{} && !isTransparent(graph_->fill.background);
  if (!suitsBitmap) return showDirect(dc, place);

  const auto keepAlive = shared_from_this();
  resize(sizeOfPlace(place));
  updatePicture();
  if (updateBitmap()) {
    const Rect whole{0, 0, bitmap_->size().cx, bitmap_->size().cy};
    dc.bitBlt(whole.offsetRect(place.left, place.top), *bitmap_, whole);
  } else if (picture_) {
    picture_->draw(dc, {place.left, place.top});
  }
}

void LiveGraph::showDirect(Dc& dc, const Rect& place) {
  const auto keepAlive = shared_from_this();
  if (dc.isScreen()) {
    resize(sizeOfPlace(place));
    updatePicture();
    if (picture_) picture_->draw(dc, {place.left, place.top});
  } else if (const auto picture = makePicture(sizeOfPlace(place))) {
    picture->draw(dc, {place.left, place.top});
  }
}

bool LiveGraph::render() {
  const auto keepAlive = shared_from_this();
  version_++;
  updatePicture();
  return updateBitmap();
}

bool LiveGraph::copyToClipboard() {
  const auto keepAlive = shared_from_this();
  updatePicture();
  if (!updateBitmap()) return false;

  platform::setClipboardData({{platform::CF_BITMAP, bitmap_->toDib()}});
  return true;
}

std::optional<HitInfo> LiveGraph::hitTest(Point point) const { return picture_ ? picture_->hitTest(point) : std::nullopt; }

bool LiveGraph::invert(Window window, Point origin, int objectType) const {
  if (!picture_ || !picture_->outlines.contains(objectType) || !window.isWindow()) return false;

  Quadrangle outline = picture_->outlines.at(objectType);
  for (Point& corner : outline) corner = {truncateToPixel(double(corner.x) + origin.x), truncateToPixel(double(corner.y) + origin.y)};
  Dc dc = window.getDc();
  dc.invertRgn(Region::fromPolygon(outline, dc.getClipBox()));
  return true;
}

}  // namespace vn::graph
