#include "vantile/rows/operations/sharerows.h"

#include "vantile/record/lifetime.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"

namespace vn {

VnResult shareRows(VnInstance& source, VnInstance& secondary) {
  if (const VnResult problem = checkSharing(primaryVantile(source), secondary); problem != VN_OK) return problem;
  if (&primaryVantile(secondary) == &primaryVantile(source)) return VN_OK;

  // The secondary gives up its own rows, and with them a retrieve that has not brought them all. Its drop-down lists are filled before it
  // displays the new rows. Its owner is notified of all that, and may change both Vantiles.
  callForeign(source, [&] {
    callForeign(secondary, [&] { retrievalOf(secondary).finish(); });
    notifyDisplayListeners(secondary, [](RowsListener& listener) { listener.retrieveStarting(); });
  });
  VnInstance& primary = primaryVantile(source);
  if (const VnResult problem = checkSharing(primary, secondary); problem != VN_OK) return problem;

  discardQuery(secondary);
  linkRows(primary, secondary);
  return VN_OK;
}

}  // namespace vn
