#pragma once
// The settings that a style text gives. Lengths are in the units of the definition, unless a comment says otherwise.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/font.h"
#include "vantile/record/instance.h"
#include "vantile/record/units.h"

namespace vn::generator {

// Chooses the layout. A grid and a query are laid out as `tabular`.
enum class Presentation { tabular, form, label, graph, crosstab, group, nested, ole, richText };

enum Alignment { leftAligned, rightAligned, centered };

// A margin or a gap. Some styles have their own default for one that was not given.
struct Distance {
  int value = 0;
  bool isGiven = false;

  operator int() const { return value; }
};

// The appearance of all columns, or of all headings and labels.
struct Look {
  // Its height is in pixels.
  platform::LogFont font{};

  int color = 0;
  int backgroundColor = 0;
  int backgroundMode = 1;
  int border = 0;
};

struct LabelSettings {
  std::optional<std::string> name{};
  std::string shape = "roundrectangle";
  int width = 0;
  int height = 0;
  int columns = 0;
  int columnSpacing = 0;
  int rows = 0;
  int rowSpacing = 0;
  int ellipseHeight = 0;
  int ellipseWidth = 0;
  bool topDown = false;
  bool sheet = false;
};

struct RichTextSettings {
  std::string initialFile{};
  int backColor = defaultBackgroundColor;
  int inputFieldBackColor = defaultBackgroundColor;
  bool headerFooter = true;
  bool wordWrap = true;
  bool popMenu = true;
  bool displayOnly = false;
  bool rulerBar = false;
  bool tabBar = false;
  bool toolBar = false;
  bool pictureFrame = false;
  bool inputFieldNamesVisible = false;
  bool inputFieldsVisible = false;
  bool tabsVisible = false;
  bool returnsVisible = false;
  bool spacesVisible = false;
};

struct CrosstabSettings {
  // With `crosstabOnly`, these four become the crosstab statement.
  std::string columns{};
  std::string rows{};
  std::string values{};
  std::string sourceNames{};
  bool crosstabOnly = false;

  bool dynamic = false;
  int rowCount = 0;
  int columnCount = 0;
  int valueCount = 0;

  // The aggregate function of each value, such as "sum".
  std::vector<std::string> computations{};
};

struct Style {
  Presentation presentation = Presentation::tabular;

  // The columns are for entering criteria, so they ignore most of their stored attributes.
  bool isQuery = false;

  // The definition cannot update.
  bool isReport = false;

  // The names of the columns begin with their table's, even if there is only one.
  bool qualifiesNames = false;

  // ---- The vantile statement

  int units = hostUnits;
  int processing = formStyle;
  int color = defaultBackgroundColor;
  int timerInterval = 0;
  int rowsPerDetail = 1;
  int rowResize = 0;
  std::optional<std::string> messageTitle{};
  int printMarginLeft = 0;
  int printMarginRight = 0;
  int printMarginTop = 0;
  int printMarginBottom = 0;
  bool previewButtons = false;
  LabelSettings label{};
  RichTextSettings richText{};
  CrosstabSettings crosstab{};

  // ---- The layout

  Distance leftMargin{};
  Distance horizontalSpread{};
  Distance verticalSpread{};
  Distance headerTopMargin{};
  Distance headerBottomMargin{};
  Distance detailTopMargin{};
  Distance detailBottomMargin{};

  // The height at which a form goes on in a new strip to the right; 0 for no limit.
  Distance verticalSize{};

  int headerBands = 0;
  int maxColumnWidth = 0;

  // ---- The objects

  Look columns{};
  Look texts{};
  int textAlignment = centered;
  bool autoSelect = true;
  bool autoHScroll = true;
  bool autoVScroll = false;

  // An emptied number, date or time is null.
  bool nilIsNull = false;
  bool focusRectangle = false;

  // ---- The group report; its columns count from 1

  std::vector<int> groupColumns{};
  std::optional<std::string> title{};
  bool newPage = false;
  bool resetPageCount = false;

  // ---- The htmltable statement

  int htmlBorder = 0;
  int cellPadding = 1;
  int cellSpacing = 1;
  bool generatesCss = false;
  bool noWrap = false;

  // These convert pixels of the screen to the units of the definition.
  Scale scale() const;
  int unitsX(long pixels) const { return scale().toUnitsX(pixels); }
  int unitsY(long pixels) const { return scale().toUnitsY(pixels); }
};

// Applies the clauses in their order. `source` may supply the default units and color. Returns nullopt if the text is not valid.
std::optional<Style> parseStyle(std::string_view text, const VnInstance* source);

// Converts a font size in points to the negative height in pixels that a LogFont has for it.
int fontHeightOfPoints(int points);

// Converts a height as the catalog stores it, in 64ths of the height of the system font.
int pixelsOfStoredHeight(int height);

// These give a font a pitch (1 fixed, 2 variable) or a family (1 to 5) as the definition language numbers them.
void setPitch(platform::LogFont& font, int pitch);
void setFamily(platform::LogFont& font, int family);

}  // namespace vn::generator
