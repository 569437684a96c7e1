#pragma once
// The context travels with a page to the browser and comes back with the changes that the user has made. This module writes and reads its
// text; only it knows the grammar. Posted text is untrusted: it is read completely, and every value converted, before anything changes.
//
//   (stock 10)                                                    the client object and the first row of the page
//   (42 (DeleteRow ((1 0 '7')) '0:1f')(InsertRow 3 ((1 1 ))))     the page's generation and the changes that the server had
//   ((ModifyRow 0 ((1 0 '5')) '0:2e' ((3 0 '6.9')))(row 0 ((1 0 '5')) '0:2e'))    the changes, current row and sort order of the browser
//
// An item is "(column 0 'value')", or "(column 1 )" for null. Rows count from 0, and -1 is a changed row that the filter hides. Behind the
// key of a row stands its version, so that nobody overwrites what others have saved since the page was made.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/html/settings.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/rows.h"
#include "vantile/window/editing/tracking.h"

namespace vn::html {

struct PostedItem {
  int column;
  DbValue value;
};

// The original values of some columns, normally the key columns, by which a row is recognised, and its version.
struct RowKey {
  std::vector<int> columns{};

  // The items as `keyText` writes them, so that equal keys have equal texts.
  std::string text{};

  // New rows may not have their keys yet. Such a row is known only by its position.
  bool hasNull = false;

  // What `rowVersion` returned when the page was made. It is empty for new rows, if only the key is compared, and on pages of older
  // versions.
  std::string version{};
};

struct RowChange {
  enum Kind { insertRow, modifyRow, deleteRow } kind;

  // The row's position when the page was made, or -1. Rows are found by their key, first here and then everywhere.
  long row = -1;
  RowKey key{};
  std::vector<PostedItem> values{};
};

struct Context {
  // These are -1 if the context does not say.
  long firstRow = -1;
  long currentRow = -1;
  RowKey currentRowKey{};

  // Identifies the page that the context comes from.
  std::optional<int> generation{};

  // Changes that the server had before it made the page, and changes that the user has made on the page.
  std::vector<RowChange> pendingChanges{};
  std::vector<RowChange> userChanges{};

  std::optional<std::string> sort{};
};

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

// Returns nullopt if the text is damaged, names a column that does not exist, or has a value that does not fit its column.
std::optional<Context> readContext(const VnInstance& vantile, std::string_view text);

struct AppliedContext {
  // VN_OK, or the negative code of the first change that failed. Earlier changes remain.
  int result = VN_OK;

  // The browser's current row. It is not found if another user has deleted it, or if it has no key and rows have moved since.
  TrackedRow currentRow{};

  // Another user has changed the current row, so that it must not be deleted.
  bool hasCurrentRowChanged = false;
};

// Applies the changes to the rows and turns to the page of the context. May throw VantileGone.
AppliedContext applyContext(VnInstance& vantile, const Context& context);

// Call this when the Vantile has given up all changes. The next page that is posted then brings back those that were pending when it was
// made.
void notePendingChangesLost(VnInstance& vantile);

// Returns false if rows have been added, removed or moved since this Vantile made the page, so that a row number from there may now belong
// to another row. Returns true for the pages of other Vantiles.
bool hasCurrentRowNumbers(VnInstance& vantile, const Context& context);

}  // namespace vn::html
