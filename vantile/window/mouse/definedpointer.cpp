#include "vantile/window/mouse/definedpointer.h"

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/picture.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/viewport/hittest.h"

namespace vn {

using namespace platform;

namespace {

struct SystemPointer {
  std::string_view name;
  CursorShape shape;
};

constexpr SystemPointer systemPointers[] = {
    {"arrow!", IDC_ARROW},
    {"beam!", IDC_IBEAM},
    {"ibeam!", IDC_IBEAM},
    {"hourglass!", IDC_WAIT},
    {"cross!", IDC_CROSS},
    {"uparrow!", IDC_UPARROW},
    {"size!", IDC_SIZEALL},
    {"icon!", IDC_ARROW},
    {"sizenwse!", IDC_SIZENWSE},
    {"sizenesw!", IDC_SIZENESW},
    {"sizewe!", IDC_SIZEWE},
    {"sizens!", IDC_SIZENS},
    {"no!", IDC_NO},
    {"appstarting!", IDC_APPSTARTING},
    {"help!", IDC_HELP},
    {"hyperlink!", IDC_HAND},
};

// The mouse pointers that have been loaded from files, by name.
struct LoadedPointers {
  std::map<std::string, Cursor> byName{};
};

// A failure is not cached, because the file or its library may become available later.
Cursor loadPointerFile(VnInstance& vantile, const std::string& name) {
  auto& loaded = vantile.state.get<LoadedPointers>().byName;
  if (const auto found = loaded.find(name); found != loaded.end()) return found->second;

  std::span<const std::string> libraries;
  if (vantile.host) libraries = vantile.host->libraries;
  const std::optional<Cursor> pointer = vm::loadCursor(name, libraries);
  if (pointer) loaded.emplace(name, *pointer);
  return pointer.value_or(Cursor());
}

// Returns a null cursor if the property is not set or its file cannot be loaded.
Cursor evaluatePointer(VnInstance& vantile, const PointerAttr& attribute, long row) {
  if (!attribute) return {};
  Evaluation evaluation(vantile, viewOf(vantile), row);
  const std::string name(evalText(attribute, evaluation));
  if (name.empty()) return {};

  for (const SystemPointer& pointer : systemPointers) {
    if (mbcs::compareNoCase(name, pointer.name) == 0) return pointer.shape;
  }
  return loadPointerFile(vantile, name);
}

}  // namespace

Cursor definedPointerAt(VnInstance& vantile, Point point) {
  const HitResult hit = hitTest(vantile, point);

  Cursor pointer;
  if (hit.topmostObject) pointer = evaluatePointer(vantile, hit.topmostObject->pointer, hit.row);
  if (!pointer && hit.band) pointer = evaluatePointer(vantile, hit.band->pointer, hit.row);
  return pointer ? pointer : evaluatePointer(vantile, vantile.pointer, currentCell(vantile).row);
}

}  // namespace vn
