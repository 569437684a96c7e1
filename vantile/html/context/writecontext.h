#pragma once
// Writes the context, a text that travels with a page to the browser and comes back with the changes that the user has made there. It holds
// the changes that are not saved yet, so that any Vantile with the same definition can go on from the page. readcontext.h shows an example.

#include <optional>
#include <string>
#include <vector>

#include "vantile/html/settings.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"

namespace vn::html {

// Returns the context of the page that is being written.
const std::string& contextText(VnInstance& vantile, const Settings& settings);

// Returns the original key values of a displayed row and its version.
std::string keyText(const VnInstance& vantile, const Rows& rows, const Row& row);

// Returns the value as a number, a decimal or a date stands in a context, without quotes. The client script uses the same numbers.
std::string plainValueText(const Cell& value, VnValueType type);

// Returns the type of a column's items on a page. In query mode they are the texts of criteria, whatever the column's own type is.
VnColumnType itemTypeOf(const VnInstance& vantile, int column);

// Returns whether pages hold the items of this column. They leave out blobs and timestamps.
bool isColumnPosted(const VnColumn& column);

// ---- For reading and applying contexts ----

// Appends an item, such as "(2 0 'value')".
void appendItem(std::string& out, const VnInstance& vantile, int column, const Cell& value);

// Appends the original values of these columns. Equal keys have equal texts.
void appendKey(std::string& out, const VnInstance& vantile, const Rows& rows, const Row& row, const std::vector<int>& columns);

// Stands for the number of a changed row that the filter hides.
inline constexpr long hiddenRow = -1;

// The pages that a Vantile has made, and those of other Vantiles whose pending changes it has taken over. The user can return to an older
// one and post it again. `vantile.state` holds this object.
struct IssuedPages {
  static constexpr long otherVantile = -1;

  struct Page {
    int generation;

    // The Rows::generation of that time, or `otherVantile`.
    long rowsGeneration;

    // The Vantile no longer has the changes that were pending at that time.
    bool hasLostChanges = false;

    // The changes that were pending at that time are in the database, and must never be applied again.
    bool hasSavedChanges = false;
  };

  // The latest page is the last.
  std::vector<Page> pages;

  // Returns null for a page that is not known here.
  const Page* find(std::optional<int> generation) const;

  // Notes whether the Vantile has given up the changes that were pending when it made its pages. The next page that is posted then brings
  // them back.
  void setPendingChangesLost(bool areLost);

  // Call this when an update has succeeded. It has saved the pending changes of all pages except those that the Vantile has given up.
  void notePendingChangesSaved();
};

}  // namespace vn::html
