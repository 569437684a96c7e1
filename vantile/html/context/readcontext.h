#pragma once
// Reads the context, the text that a page brings back from the browser. Anybody can post one, so it is read completely, and every value
// converted, before `applyContext` changes anything. A context says:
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
#include "vantile/record/instance.h"

namespace vn::html {

struct PostedItem {
  int column;
  DbValue value;
};

// The original values of some columns, normally the key columns, by which a row is recognised, and its version.
struct RowKey {
  std::vector<int> columns{};

  // The items as `appendKey` writes them, so that equal keys have equal texts.
  std::string text{};

  // New rows may not have their keys yet. Such a row is known only by its position.
  bool hasNull = false;

  // What `rowVersion` returned when the page was made. It is empty if only the key is compared, and on pages of older versions.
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

// Returns nullopt if the text is damaged, names a column that does not exist, or has a value that does not fit its column.
std::optional<Context> readContext(const VnInstance& vantile, std::string_view text);

}  // namespace vn::html
