#include "vantile/storage/crosstabrows.h"

#include <optional>
#include <utility>
#include <vector>

#include "vantile/crosstab/crosstab.h"

namespace vn {

View* viewToSave(VnInstance& vantile, View& displayed) {
  crosstab::Crosstab* const running = crosstab::runningCrosstabOf(vantile);
  if (!running) return &displayed;
  return running->source() && !running->hasFailed() ? &viewOf(*running->source()) : nullptr;
}

bool loadCrosstabRows(VnInstance& vantile, std::string_view stream, RowState state) {
  crosstab::Crosstab& running = *crosstab::runningCrosstabOf(vantile);
  std::optional<std::vector<VnColumn>> columns = columnsOfRowStream(stream);
  bool isIntact = false;
  if (columns) {
    View& source = viewOf(running.replaceSource(std::move(*columns)));
    isIntact = RowStreamReader(source, state).readRows(stream, Rows::primary);
    viewOf(vantile).arguments = source.arguments;
  }

  // Totals of some of the rows would look like the real ones.
  if (!isIntact) running.discardSourceRows();
  return running.derive() && isIntact;
}

}  // namespace vn
