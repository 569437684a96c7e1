#pragma once
// Writes a Vantile's changed rows back to the database, with one statement or procedure call for each row.
//
// The owner is notified of every statement and may change the rows meanwhile. These functions may throw VantileGone.

#include "include/kqvne80.h"
#include "vantile/record/instance.h"

namespace vn {

struct UpdateOptions {
  // Whether the text being typed in the windows is stored first. If it is rejected, nothing is sent.
  bool acceptsText = true;
  // Whether the rows count as unmodified after a successful update. If not, call `acceptCommittedUpdate` after the commit.
  bool resetsFlags = true;
};

// Sends the statements and stops at the first failure, after which all rows keep their changes. On its own connection the Vantile commits
// or rolls back; on a lent one the application does. Returns VN_OK or VNE_FAILED.
VnResult updateDatabase(VnInstance& vantile, UpdateOptions options = {});

// Marks the rows as unmodified that the last update has saved. Those that have changed meanwhile are saved by the next one.
void acceptCommittedUpdate(VnInstance& vantile);

// Marks all rows as unmodified. If the last update is waiting for this call, it is `acceptCommittedUpdate`, also if the rows were replaced
// before the commit. Returns VNE_FAILED, and does nothing, while an update is sending them.
VnResult acceptAllChanges(VnInstance& vantile);

// Interrupts the statement that is running and makes the update fail without sending another. Returns VN_DONE, VNE_NOTRUNNING if there is
// no update, or VNE_CANCELFAILED.
VnResult cancelUpdate(VnInstance& vantile);

}  // namespace vn
