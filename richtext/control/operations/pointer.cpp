#include "richtext/control/operations/pointer.h"

#include <algorithm>
#include <iterator>

#include "mbcs/mbcs.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

platform::Cursor cursorNamed(std::string_view upperName) {
  using namespace platform;
  struct NamedShape {
    std::string_view name;
    CursorShape shape;
  };
  constexpr NamedShape shapes[] = {
      {"BEAM!", IDC_IBEAM},
      {"IBEAM!", IDC_IBEAM},
      {"CROSS!", IDC_CROSS},
      {"HOURGLASS!", IDC_WAIT},
      {"SIZE!", IDC_SIZEALL},
      {"SIZENWSE!", IDC_SIZENWSE},
      {"SIZENESW!", IDC_SIZENESW},
      {"SIZEWE!", IDC_SIZEWE},
      {"SIZENS!", IDC_SIZENS},
      {"UPARROW!", IDC_UPARROW},
      {"APPSTARTING!", IDC_APPSTARTING},
      {"HELP!", IDC_HELP},
      {"NO!", IDC_NO},
      {"HYPERLINK!", IDC_HAND},
  };
  const auto* const found = std::ranges::find(shapes, upperName, &NamedShape::name);
  return found == std::end(shapes) ? IDC_ARROW : found->shape;
}

}  // namespace

void setPointer(Control& control, std::string_view name) {
  control.pointerName = name.empty() ? "ARROW!" : mbcs::upper(name);
  const platform::Cursor cursor = cursorNamed(control.pointerName);
  for (const Pane pane : {Pane::body, Pane::header, Pane::footer}) {
    const Routed routed(control.engine, pane);
    send(control.engine, msg::setCursor, &cursor);
  }
}

}  // namespace richtext::control
