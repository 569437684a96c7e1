#pragma once
// The context travels with a page to the browser and comes back with the changes that the user has made. This module writes and reads its
// text; only it knows the grammar. Posted text is untrusted: it is read completely, and every value converted, before anything changes.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/html/settings.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"

namespace vn::html {

struct PostedCell {
  int column;
  Cell value;
};

struct RowChange {
  enum Kind { insertRow, modifyRow, deleteRow } kind;

  // The row's position when the page was made. Rows are found by their key, first here and then everywhere.
  long row = -1;
  std::vector<PostedCell> key{};
  std::vector<PostedCell> values{};
};

struct Context {
  long firstRow = 0;
  long currentRow = -1;

  // Identifies the page that the context comes from.
  std::optional<int> generation{};

  // Changes that the server had before it made the page, and changes that the user has made on the page.
  std::vector<RowChange> pendingChanges{};
  std::vector<RowChange> userChanges{};

  std::optional<std::string> sort{};
};

// The context of the page that is being written.
std::string contextText(VnInstance& vantile, const Settings& settings);

// The original key values of a row.
std::string keyText(const VnTable& table, const Rows& rows, const Row& row);

// Returns nullopt if the text is damaged, names a column that does not exist, or has a value that does not fit its column.
std::optional<Context> readContext(const VnTable& table, std::string_view text);

// Applies the changes to the rows. Returns 0 or the negative code of vnSetHTMLAction. May throw VantileGone.
int applyContext(VnInstance& vantile, const Context& context);

}  // namespace vn::html
