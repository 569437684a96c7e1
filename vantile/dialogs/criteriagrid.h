#pragma once
// The grid in which the criteria dialog and the criteria page let the user type. It is a Vantile of its own in query mode, generated with
// one column for each column of the Vantile that is being retrieved, here called the source.
//
// Outside the grid, criteria are kept as tab-separated text with one line for each row.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/controls/dialog.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// The names that a criterion ":name" may use. A design tool gives them, and its grid then offers every column. Without them the grid offers
// the columns with "criteria.dialog".
using ArgumentNames = std::optional<std::vector<std::string>>;

// Returns the criteria that the user has last accepted for this Vantile, with which the next dialog starts.
std::string& rememberedCriteria(VnInstance& source);

class CriteriaGrid {
 public:
  static constexpr int controlId = 111;

  // The control of the template whose place the grid takes.
  static constexpr int frameId = 110;

  // Creates the grid over the frame of the template, fills it and gives it the focus. The grid lives as long as the dialog.
  void create(VnInstance& source, platform::Dialog dialog, const ArgumentNames& names, std::string_view criteria);

  // Handles a notification of the grid, so that Tab, Enter and Escape reach the OK and Cancel buttons of `buttonOwner`.
  void handleNotification(int code, platform::Dialog buttonOwner) const;

  // Accepts the typed text and checks the required columns. Returns false after telling the user what is wrong. The source may have been
  // destroyed meanwhile.
  bool validate() const;

  std::string criteriaText() const;

  // Returns the SQL statement with the criteria added, written for the source's connection.
  std::string addCriteriaTo(std::string sql, VnInstance& source) const;

 private:
  Window window_;
};

}  // namespace vn
