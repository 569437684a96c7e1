// What can be said before anything is printed.
#include "include/kqvne80.h"
#include "vantile/record/messages.h"
#include "vantile/render/printersettings.h"
#include "vantile/render/target.h"
#include "vantile/window/entervantile.h"

using namespace vn;

char* vnGetExceedPageMessage(VnWindow window) {
  bool exceeds = false;
  enterVantile(Window(window), [&](VnInstance& vantile) {
    const auto printer = printerOf(vantile);
    if (printer) exceeds = paperTarget(vantile, printer->deviceFor(paperSettings(vantile))).page.cy <= 0;
  });
  return exceeds ? strdup(message(vn::Message::bandsExceedPage).c_str()) : nullptr;
}
