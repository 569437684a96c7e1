#pragma once
// Smart pointers for the objects of cairo and the other C libraries on which drawing is built.

#include <cairo.h>

#include <memory>

namespace platform {

template <auto destroy>
struct DestroyWith {
  template <typename T>
  void operator()(T* object) const {
    destroy(object);
  }
};

// Owns an object of a C library and releases it with the library's function `destroy`.
template <typename T, auto destroy>
using Owned = std::unique_ptr<T, DestroyWith<destroy>>;

using CairoContext = Owned<cairo_t, cairo_destroy>;
using CairoFontOptions = Owned<cairo_font_options_t, cairo_font_options_destroy>;

// Returns font options under which glyph positions are not rounded, so that text has the same metrics on every device.
inline CairoFontOptions makeFontOptions(cairo_antialias_t antialias, cairo_hint_style_t hintStyle) {
  CairoFontOptions options(cairo_font_options_create());
  cairo_font_options_set_antialias(options.get(), antialias);
  cairo_font_options_set_hint_style(options.get(), hintStyle);
  cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_OFF);
  return options;
}

}  // namespace platform
