#pragma once
// The base of the dialogs that manage accounts and privileges. They send statements on the host's connection, and show a failure to the
// user instead of leaving it in the block.

#include <optional>
#include <string_view>
#include <utility>

#include "hostapi/database/dbadmin.h"
#include "hostapi/database/dbblock.h"
#include "mssdriver/admin/dialog.h"

namespace mss {

// The parameter of a dialog that fills in or changes one group or user.
struct EditedEntry {
  DbTransaction& block;
  DbAdminEntry entry;
};

class ConnectedDialog : public AdminDialog {
 public:
  ConnectedDialog(platform::Dialog dialog, DbTransaction& block) : AdminDialog(dialog), block(block) {}

 protected:
  static constexpr std::string_view errorCaption = "Database Administration";

  // Returns `succeeded`. If that is false, it shows the block's message and clears the failure.
  bool check(bool succeeded) const {
    if (succeeded) return true;

    block.returnCode = dbSuccess;
    showError(std::exchange(block.messageText, {}), errorCaption);
    return false;
  }

  // Returns the list that has been read, or shows why it is missing and returns an empty one.
  template <typename List>
  List checked(std::optional<List> list) const {
    return check(list.has_value()) ? std::move(*list) : List();
  }

  DbTransaction& block;
};

}  // namespace mss
