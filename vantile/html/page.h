#pragma once
// Generates whole pages and forms.

#include <optional>
#include <string>
#include <string_view>

#include "vantile/html/walk.h"
#include "vantile/record/instance.h"

namespace vn::html {

struct PageText {
  // What belongs into the HEAD element, and what belongs into the BODY.
  std::string head;
  std::string body;
};

// The uses of a page, which decide whether it has input controls and a client object.
enum class PageKind {
  asSettingsSay,
  table,    // "data.htmltable": without input controls
  document  // A saved file: with neither
};

// A Vantile whose style has no bands, such as a graph, gives a plain table of its data.
PageText generatePage(VnInstance& vantile, PageKind kind);

// The columns count from 1. `rows.end` is 0 for all rows.
struct FormRange {
  RowRange rows;
  int firstColumn;
  int lastColumn;
};

// Returns a form that posts to `action`, or nullopt for a style that has no bands.
std::optional<std::string> generateForm(VnInstance& vantile, std::string_view action, const FormRange& range);

}  // namespace vn::html
