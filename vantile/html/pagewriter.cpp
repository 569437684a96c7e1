#include "vantile/html/pagewriter.h"

namespace vn::html {

PageWriter::PageWriter(VnInstance& vantile, View& view, const Settings& settings)
    : vantile(vantile),
      view(view),
      settings(settings),
      markup(vantile, settings),
      sections(settings, markup),
      formName(settings.objectName + "_dataForm") {}

std::string objectName(const VnObject& object) { return object.name.empty() ? "no_name" : object.name; }

std::string elementName(const PageWriter& page, const VnObject& object) {
  const std::string name = objectName(object);
  return object.band == &page.vantile.detail ? name + "_" + std::to_string(page.currentRow) : name;
}

Region regionOf(const VnInstance& vantile, const VnObject& object) {
  if (!object.band || object.band == &vantile.detail) return Region::detail;
  switch (object.band->kind) {
    case VnBand::footer:
      return Region::footer;
    case VnBand::summary:
      return Region::summary;
    case VnBand::groupHeader:
    case VnBand::groupTrailer:
      return Region::group;
    default:
      return Region::header;
  }
}

}  // namespace vn::html
