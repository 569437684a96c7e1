// The exported functions that check the page setup before printing, and that draw a Vantile as a picture.
#include <cstdlib>
#include <cstring>
#include <string>

#include "include/kqvne80.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/messages.h"
#include "vantile/render/metafile.h"
#include "vantile/render/printersettings.h"
#include "vantile/render/target.h"
#include "vantile/rows/database/retrieve.h"

using namespace vn;

namespace {

// The spacing below the last row of labels need not fit.
bool exceedsPage(const VnInstance& vantile, const Target& paper) {
  const bool hasLabelSheets = vantile.processing == labelStyle && vantile.label.sheet;
  if (!hasLabelSheets) return paper.page.cy <= 0;
  return paper.scale.toPixelsY(long(vantile.detail.height) - vantile.label.rowsSpacing) >
         paper.page.cy + headersHeight(vantile, paper.scale);
}

}  // namespace

VnMetafilePict* vnMetaFile(VnWindow window, VnParam, int width, int height) {
  std::string bytes;
  withVantile(window, [&](VnInstance& vantile) {
    if (!fetchRemainingRows(vantile)) return;
    if (const auto picture = drawAsMetafile(vantile, {width, height})) bytes = picture->toBytes();
  });

  void* const block = bytes.empty() ? nullptr : std::malloc(bytes.size());
  return static_cast<VnMetafilePict*>(block ? std::memcpy(block, bytes.data(), bytes.size()) : nullptr);
}

char* vnGetExceedPageMessage(VnWindow window) {
  bool bandsExceedPage = false;
  withVantile(window, [&](VnInstance& vantile) {
    const auto printer = printerOf(vantile);
    if (printer) bandsExceedPage = exceedsPage(vantile, paperTarget(vantile, printer->deviceFor(paperSettings(vantile))));
  });
  return bandsExceedPage ? strdup(message(vn::Message::bandsExceedPage).c_str()) : nullptr;
}
