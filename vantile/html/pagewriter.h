#pragma once
// What the modules that write one page share.

#include <set>
#include <string>

#include "vantile/html/markup.h"
#include "vantile/html/script/sections.h"
#include "vantile/html/settings.h"
#include "vantile/html/walk.h"
#include "vantile/rows/store/view.h"

namespace vn::html {

struct PageWriter {
  PageWriter(VnInstance& vantile, View& view, const Settings& settings);

  VnInstance& vantile;
  View& view;
  const Settings& settings;
  Markup markup;
  ScriptSections sections;

  // The rows of the page, and the row being written, or -1 outside the rows.
  RowRange rows{};
  long currentRow = -1;

  // The name of the form that holds the input controls.
  std::string formName;

  // The number of forms for single controls that Netscape Navigator needs in layers.
  int layerFormCount = 0;

  // The columns and computed fields that the client script knows.
  std::set<const VnObject*> scriptedObjects{};
};

// The name of an object on the page, which is "no_name" if the definition gives it none.
std::string objectName(const VnObject& object);

// The name of an object's element on the current row, such as "price_4".
std::string elementName(const PageWriter& page, const VnObject& object);

// What stands in place of the page's own address if "htmlgen.selflink" is missing.
inline constexpr std::string_view missingSelfLink = "****** ERROR NO SELF LINK SPECIFIED! ******";

// The part of the page in which an object lies, as the client script numbers them.
enum class Region { detail, header, footer, summary, group };
Region regionOf(const VnInstance& vantile, const VnObject& object);

}  // namespace vn::html
