// Measures composing and drawing a graph. The baseline replays the same shapes and texts from a recording of cairo.
#include <cairo.h>

#include <string>

#include "bench/bench.h"
#include "platform/draw/dc.h"
#include "platform/draw/lengthunits.h"
#include "vantile/graph/compose.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/settings.h"

namespace {

using namespace vn::graph;

constexpr platform::Size drawnGraphSize{600, 400};

Graph monthlyGraph(int type) {
  Graph graph = newGraph(drawnGraphSize);
  setType(graph, type);
  const int seriesCount = graph.isPie() ? 1 : 5;
  for (int number = 1; number <= seriesCount; number++) {
    Series& series = *seriesAt(graph, createSeries(graph, "Area " + std::to_string(number)));
    for (int month = 1; month <= 12; month++) insertItem(graph, series, 0, {std::to_string(month), 10.0 + number * month % 17});
  }
  return graph;
}

class CairoRecordingDc : public platform::Dc {
 public:
  explicit CairoRecordingDc(cairo_surface_t* recording) : Dc(platform::Device{}) { setPaper(recording); }
};

template <int type>
void composeAndDrawGraph(benchmark::State& state) {
  Graph graph = monthlyGraph(type);
  platform::Bitmap bitmap(drawnGraphSize.cx, drawnGraphSize.cy);
  platform::Dc dc(bitmap);
  for (auto _ : state) compose(graph, drawnGraphSize, nullptr).draw(dc, {0, 0});
}

template <int type>
void replayGraphWithCairo(benchmark::State& state) {
  // A Dc draws on paper in points, which this scale turns back into pixels.
  constexpr double pixelsPerPoint = double(platform::referenceDpi) / platform::pointsPerInch;
  cairo_surface_t* const recording = cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr);
  cairo_surface_set_device_scale(recording, pixelsPerPoint, pixelsPerPoint);
  Graph graph = monthlyGraph(type);
  CairoRecordingDc dc(recording);
  compose(graph, drawnGraphSize, nullptr).draw(dc, {0, 0});
  cairo_surface_set_device_scale(recording, 1, 1);

  const platform::Bitmap bitmap(drawnGraphSize.cx, drawnGraphSize.cy);
  cairo_t* const cairo = cairo_create(bitmap.surface());
  for (auto _ : state) {
    // Cairo caches the pixels of a recording until it is flushed.
    cairo_surface_flush(recording);
    cairo_set_source_surface(cairo, recording, 0, 0);
    cairo_paint(cairo);
  }
  cairo_destroy(cairo);
  cairo_surface_destroy(recording);
}

const Compare columnGraph({"compose and draw a column graph", "cairo on the same shapes", 1.5, composeAndDrawGraph<BGR_COLUMN>,
                           replayGraphWithCairo<BGR_COLUMN>});
const Compare pieGraph({"compose and draw a 3-D pie", "cairo on the same shapes", 1.5, composeAndDrawGraph<BGR_PIE_3D>,
                        replayGraphWithCairo<BGR_PIE_3D>});

}  // namespace
