// The exported functions that check the page setup before printing, and that draw a Vantile as a picture.
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>

#include "include/kqrtc80.h"
#include "include/kqvne80.h"
#include "vantile/children/nestedrows.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/livedocument.h"
#include "vantile/record/messages.h"
#include "vantile/render/layout/labels.h"
#include "vantile/render/painting/metafile.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/render/target.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/window/embedded/controllink.h"

using namespace vn;

namespace {

// Whether a row with the bands around it is higher than the page, or no page has space for rows. Continuous paper is as long as a line of
// labels. On sheets, the spacing below the last row of labels need not fit.
bool exceedsPage(const VnInstance& vantile, const Target& paper) {
  if (paper.page.cy <= 0) return true;
  if (hasNestedReports(vantile) || continuousPaperLength(vantile)) return false;

  const Scale& scale = paper.scale;
  const int spacing = vantile.processing == labelStyle ? vantile.label.rowsSpacing : 0;
  const int furtherHeaders = headersHeight(vantile, scale) - (vantile.headers.empty() ? 0 : bandHeight(*vantile.headers.front(), scale));
  const int height = scale.toPixelsY(long(vantile.detail.height) - spacing) + groupBandsHeight(vantile, &VnGroup::header, 0, scale) +
                     summaryHeight(vantile, scale);
  return height > paper.page.cy + furtherHeaders;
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
  std::optional<std::string> problem;
  withVantile(window, [&](VnInstance& vantile) {
    const auto printer = printerOf(vantile);
    const DevMode paper = paperSettings(vantile);
    if (printer) problem = paperSizeError(*printer, paper);
    if (problem) return;

    if (vantile.processing == richTextStyle) {
      if (askControl(vantile, RTCM_WASPRINTCUTOFF)) problem = message(vn::Message::letterExceedsPaper);
      LiveDocument* const document = liveDocumentOf(vantile);
      if (const std::string unread = document ? document->unreadDocument() : ""; !unread.empty()) problem = unread;
    } else if (printer && exceedsPage(vantile, paperTarget(vantile, printer->deviceFor(paper)))) {
      problem = message(vn::Message::bandsExceedPage);
    }
  });
  return problem ? strdup(problem->c_str()) : nullptr;
}
