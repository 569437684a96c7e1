#include "vantile/rows/typingwindow.h"

#include <optional>
#include <vector>

#include "vantile/rows/operations.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/view.h"

namespace vn {

std::vector<RowId> typedRowsOf(VnInstance& vantile, const RowMapping& mapping) {
  std::vector<RowId> ids;
  const Rows& rows = *viewOf(vantile).rows;
  notifyRowsListeners(vantile, [&](RowsListener& listener) {
    const auto* const window = dynamic_cast<const TypingWindow*>(&listener);
    const std::optional<long> row = window ? window->typedRow(mapping) : std::nullopt;
    if (row && *row < rows.count()) ids.push_back(rows.row(*row).id());
  });
  return ids;
}

}  // namespace vn
