// Loads the nested reports of a Vantile that is about to be saved, because a saved report must print without the database.

#include <optional>

#include "vantile/children/nestedloader.h"
#include "vantile/children/nestedrows.h"
#include "vantile/render/layout/loadreports.h"
#include "vantile/render/printing/printersettings.h"
#include "vantile/rows/transfer/attached.h"

namespace vn {

namespace {

void loadReportsToSave(VnInstance& root) {
  if (!hasNestedReports(root)) return;

  loadRowReports(root, WithoutConnection::report);
  const std::optional<Printer> printer = hasPageReports(root) ? printerOf(root) : std::nullopt;
  if (printer) loadNestedReports(root, paperTarget(root, printer->deviceFor(paperSettings(root))));
}

const AttachedLoader nestedReportsToSave(loadReportsToSave);

}  // namespace

}  // namespace vn
