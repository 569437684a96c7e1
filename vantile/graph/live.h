#pragma once
// A graph that is shown somewhere and that applications know by an id. It caches its picture and a bitmap of it until the graph changes,
// and answers clicks from the picture that was last made for a screen, so printing does not move what is clicked.

#include <cstdint>
#include <memory>
#include <optional>

#include "hostapi/hostcontext.h"
#include "platform/draw/bitmap.h"
#include "platform/support/stateslots.h"
#include "platform/window/window.h"
#include "vantile/graph/model/graph.h"
#include "vantile/graph/paint/picture.h"

namespace vn::graph {

// The expressions of a graph's texts can call the application, which may change or release the graph while it is being shown. That is safe.
class LiveGraph : public std::enable_shared_from_this<LiveGraph> {
 public:
  // The graph can be found by its id for as long as somebody holds the result. `window` and `host` may be null.
  static std::shared_ptr<LiveGraph> create(Graph graph, Size size, Window window = {}, const vm::HostReference& host = {});

  // Returns null if the graph no longer exists. Ids are never 0 and never reused.
  static std::shared_ptr<LiveGraph> find(Param id);

  LiveGraph(const LiveGraph&) = delete;
  ~LiveGraph();

  // Higher layers attach here what must go when the graph goes.
  platform::StateSlots state;

  Param id() const { return id_; }
  Window window() const { return window_; }
  const vm::HostReference& host() const { return host_; }

  // change() makes the cached picture out of date. Call it anew for each change instead of keeping its result.
  const Graph& graph() const { return *graph_; }
  Graph& change();

  // Resizing also sets the heights of the automatic fonts.
  Size size() const { return size_; }
  void resize(Size size);

  // On a screen, these resize the graph to `place`, and show() draws it through the cached bitmap. On paper and in a metafile, both draw a
  // picture that is made for the occasion.
  void show(Dc& dc, const Rect& place);
  void showDirect(Dc& dc, const Rect& place);

  // Makes the picture and the bitmap anew. Returns false if there can be no bitmap of this size.
  bool render();

  // Puts the picture on the clipboard as a bitmap. Returns false like render().
  bool copyToClipboard();

  // Returns the last picture for a screen, or null if there has been none. It is valid until the next one is made.
  const Picture* picture() const { return picture_.get(); }

  // Returns what lies at a point of that picture, counted from its top left corner.
  std::optional<HitInfo> hitTest(Point point) const;

  // Inverts the outline of a title, the legend or an axis in a window that shows the picture at `origin`; a second call undoes that.
  // Returns false if the picture has no such BgrObjectType, or if there is no window.
  bool invert(Window window, Point origin, int objectType) const;

 private:
  LiveGraph(Graph graph, Size size, Window window, const vm::HostReference& host);

  // Returns null if it is called from an expression of this graph.
  std::unique_ptr<const Picture> makePicture(Size size);
  void updatePicture();
  bool updateBitmap();

  Param id_;
  Window window_;
  vm::HostReference host_;
  Size size_;

  // makePicture() shares this while it runs, and change() then makes a copy.
  std::shared_ptr<Graph> graph_;
  bool isComposing_ = false;

  // Each change counts up the version.
  std::uint64_t version_ = 1;
  std::uint64_t pictureVersion_ = 0;
  std::unique_ptr<const Picture> picture_;
  std::optional<platform::Bitmap> bitmap_;
};

}  // namespace vn::graph
