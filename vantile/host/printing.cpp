// The exported function that checks the page setup before printing.
#include <cstring>

#include "include/kqvne80.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/messages.h"
#include "vantile/render/printersettings.h"
#include "vantile/render/target.h"

using namespace vn;

char* vnGetExceedPageMessage(VnWindow window) {
  bool bandsExceedPage = false;
  withVantile(window, [&](VnInstance& vantile) {
    const auto printer = printerOf(vantile);
    if (printer) bandsExceedPage = paperTarget(vantile, printer->deviceFor(paperSettings(vantile))).page.cy <= 0;
  });
  return bandsExceedPage ? strdup(message(vn::Message::bandsExceedPage).c_str()) : nullptr;
}
