// What can be said before anything is printed.
#include "vantile/render/paper.h"

#include "include/kqvne80.h"
#include "vantile/record/messages.h"
#include "vantile/render/target.h"
#include "vantile/window/enter.h"

using namespace vn;

char* vnGetExceedPageMessage(VnWindow window) {
  bool exceeds = false;
  enter(Window(window), [&](VnInstance& vantile) {
    const auto printer = printerOf(vantile);
    if (printer) exceeds = paperOf(vantile, printer->deviceFor(paperSettings(vantile))).page.cy <= 0;
  });
  return exceeds ? strdup(message(vn::Message::bandsExceedPage).c_str()) : nullptr;
}
