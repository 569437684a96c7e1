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

  // What has become of the changes that were pending when a page was made.
  enum class PendingChanges {
    held,     // The Vantile still has them.
    lost,     // The Vantile has given them up, and gets them back when the page is posted.
    settled,  // They are in the database, or there were none.
    refused,  // Some may be neither in the Vantile nor in the database, so the page cannot be saved.
  };

  struct Page {
    int generation;

    // The Rows::generation of that time, or `otherVantile`.
    long rowsGeneration;

    PendingChanges pendingChanges = PendingChanges::held;
  };

  // The latest page is the last.
  std::vector<Page> pages;

  // Returns null for a page that is not known here.
  const Page* find(std::optional<int> generation) const;

  // Call this when the Vantile has no unsaved changes any more, with what has become of them.
  void release(PendingChanges outcome);

  // Call this when a page has brought its pending changes back. Those of the other pages that have lost some can overlap with them, so
  // they do not come back any more.
  void noteReturn(int generation, bool isComplete);

  // Call this when a page has replaced an unsaved change by another one. The other pages may still show the old one.
  void noteReplacement(std::optional<int> generation);

 private:
  void replace(PendingChanges before, PendingChanges after);
};

}  // namespace vn::html
