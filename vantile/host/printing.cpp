// The exported functions that check the page setup before printing, and that draw a Vantile as a picture.
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>

#include "include/kqrtc80.h"
#include "include/kqvne80.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/livedocument.h"
#include "vantile/record/messages.h"
#include "vantile/render/labels.h"
#include "vantile/render/metafile.h"
#include "vantile/render/nestedpages.h"
#include "vantile/render/printersettings.h"
#include "vantile/render/sheets.h"
#include "vantile/render/target.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/window/document/controllink.h"

using namespace vn;

VnMetafilePict* vnMetaFile(VnWindow window, VnParam, int width, int height) {
  std::string bytes;
  withVantile(window, [&](VnInstance& vantile) {
    if (!fetchAllRows(vantile)) return;
    if (const auto picture = drawAsMetafile(vantile, {width, height})) bytes = picture->toBytes();
  });

  void* const block = bytes.empty() ? nullptr : std::malloc(bytes.size());
  return static_cast<VnMetafilePict*>(block ? std::memcpy(block, bytes.data(), bytes.size()) : nullptr);
}

char* vnGetExceedPageMessage(VnWindow window) {
  std::optional<std::string> problem;
  withVantile(window, [&](VnInstance& vantile) {
    problem = pageRangeError(vantile.print.pageRange);
    if (problem) return;

    const auto printer = printerOf(vantile);
    const DevMode paper = paperSettings(vantile);
    if (printer) problem = paperSizeError(*printer, paper);
    if (problem) return;

    if (vantile.processing == richTextStyle) {
      if (askControl(vantile, RTCM_WASPRINTCUTOFF)) problem = message(vn::Message::letterExceedsPaper);
      LiveDocument* const document = liveDocumentOf(vantile);
      if (const std::string unread = document ? document->unreadDocument() : ""; !unread.empty()) problem = unread;
    } else if (printer) {
      const Target target = paperTarget(vantile, printer->deviceFor(paper));
      loadNestedReports(vantile, target);
      if (!hasSpaceForRows(vantile, target)) {
        problem = message(vn::Message::bandsExceedPage);
      } else if (!labelsFitPage(vantile, target)) {
        problem = message(vn::Message::labelsExceedPaper);
      }
    }
  });
  return problem ? strdup(problem->c_str()) : nullptr;
}
