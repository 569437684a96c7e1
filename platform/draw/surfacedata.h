#pragma once
// Attaches descriptions of the content to a cairo image surface, with which a PDF file becomes smaller: the JPEG file from which a picture
// was decoded, or an id that pictures with the same content share. Cairo detaches them when the pixels change. This header is private to
// platform/draw.

#include <cairo.h>

#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace platform {

// `type` is one of the CAIRO_MIME_TYPE_ constants. The result is empty if nothing of this type is attached.
inline std::string_view attachedData(cairo_surface_t* surface, const char* type) {
  const unsigned char* bytes = nullptr;
  unsigned long size = 0;
  cairo_surface_get_mime_data(surface, type, &bytes, &size);
  return {reinterpret_cast<const char*>(bytes), size};
}

inline void attachData(cairo_surface_t* surface, const char* type, std::string data) {
  auto owned = std::make_unique<std::string>(std::move(data));
  const auto* const bytes = reinterpret_cast<const unsigned char*>(owned->data());
  const auto destroy = [](void* string) { delete static_cast<std::string*>(string); };
  const cairo_status_t status = cairo_surface_set_mime_data(surface, type, bytes, owned->size(), destroy, owned.get());
  if (status == CAIRO_STATUS_SUCCESS) owned.release();
}

}  // namespace platform
