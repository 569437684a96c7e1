#pragma once
// The settings that apply to a Vantile as a whole: those of the statements "vantile(", "htmltable(" and "htmlgen(". Each member is named
// after its keyword, so "print.margin.left" is `print.marginLeft`. Lengths are in the units of the definition. In the print settings, 0
// leaves the choice to the printer.

#include <string>

#include "vantile/record/attr.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/units.h"

namespace vn {

// The color value that stands for the system's window background.
constexpr int defaultBackgroundColor = 0x40000000;

struct VnPrint : Record {
  std::string documentName;

  // The job is printed to this file instead of the printer.
  std::string fileName;

  // The pages to print, such as "1-3,7".
  std::string pageRange;

  // The user is asked before printing starts.
  bool prompt = false;

  // Button objects appear on paper and in the preview.
  bool buttons = false;
  bool previewButtons = false;

  bool collate = true;
  bool preview = false;
  bool previewRulers = false;
  bool clipText = false;

  // 1 is landscape, 2 is portrait.
  int orientation = 0;

  int marginLeft = 0;
  int marginRight = 0;
  int marginTop = 0;
  int marginBottom = 0;

  // A DMPAPER_ and a DMBIN_ constant of platform/print/printer.h.
  int paperSize = 0;
  int paperSource = 0;

  // The number of newspaper columns on a page, and the width of each.
  int columns = 1;
  int columnsWidth = 0;

  // 1 is color, 2 is monochrome.
  int color = 0;

  int copies = 0;

  // 1 prints on one side. 2 and 3 print on both, for turning the sheet over its short and its long edge.
  int duplex = 0;

  // 1 to 4 are high, medium, low and draft.
  int quality = 0;

  // In percent.
  int scale = 0;

  // Restricts the page range to its even pages (1) or its odd pages (2).
  int pageRangeInclude = 0;

  // In percent; 0 means 100.
  int previewZoom = 0;
};

enum class LabelShape { oval = 3, rectangle = 5, roundRectangle = 6 };

// The sheet of labels in the label style.
struct VnLabel : Record {
  std::string name;
  int width = 0;
  int height = 0;
  int rows = 0;
  int rowsSpacing = 0;
  int columns = 0;
  int columnsSpacing = 0;
  int ellipseHeight = 0;
  int ellipseWidth = 0;

  // The labels are filled column by column instead of row by row.
  bool topDown = false;

  // The labels are on single sheets instead of continuous paper.
  bool sheet = false;

  LabelShape shape = LabelShape::roundRectangle;
};

// The settings of the control that displays a rich text Vantile.
struct VnRichText : Record {
  int backColor = defaultBackgroundColor;
  int inputFieldBackColor = defaultBackgroundColor;
  std::string initialFile;
  bool headerFooter = true;
  bool popMenu = true;
  bool wordWrap = true;
  bool inputFieldNamesVisible = false;
  bool inputFieldsVisible = false;
  bool pictureFrame = false;
  bool tabsVisible = false;
  bool returnsVisible = false;
  bool spacesVisible = false;
  bool tabBar = false;
  bool rulerBar = false;
  bool toolBar = false;
  bool displayOnly = false;
};

// The attributes of the table in a generated web page.
struct VnHtmlTable : Record {
  IntAttr border;
  IntAttr cellPadding;
  IntAttr cellSpacing;
  IntAttr width;
  BoolAttr generateCss;
  BoolAttr noWrap;
  std::string styleSheet;
};

// The options of the web page generator.
struct VnHtmlGen : Record {
  BoolAttr generateJavaScript;
  BoolAttr clientEvents;
  BoolAttr clientValidation;
  BoolAttr clientComputedFields;
  BoolAttr clientFormatting;
  BoolAttr clientScriptable;
  BoolAttr firstOnPage;
  BoolAttr netscapeLayers;
  IntAttr pageSize;
  IntAttr tabIndexBase;
  TextAttr selfLink;
  TextAttr objectName;
  TextAttr browser;
  TextAttr htmlVersion;
  TextAttr resourceBase;
  TextAttr commonJsFile;
  TextAttr dateJsFile;
  TextAttr numberJsFile;
  TextAttr stringJsFile;
  TextAttr userJsFile;
  VnLinkArguments selfLinkArguments;
};

// The presentation styles.
enum VnStyle { formStyle, gridStyle, labelStyle, graphStyle, crosstabStyle, compositeStyle, oleStyle, richTextStyle };

// The "vantile(" statement.
struct VnSettings : Record {
  // A VnUnits.
  int units = hostUnits;

  // How often expressions that display the time are evaluated again, in milliseconds; 0 for the default.
  int timerInterval = 0;

  int color = defaultBackgroundColor;

  // A VnStyle.
  int processing = formStyle;

  // Where grid lines appear: 0 everywhere, 1 nowhere, 2 only on the screen, 3 only on paper.
  int gridLines = 0;

  int gridColor = -1;

  // Unless this is 0, the user may change the height of rows.
  int rowResize = 0;

  // The number of rows that are displayed side by side in one detail band.
  int rowsPerDetail = 1;

  // With 1, the print preview spaces its characters as the printer does.
  int fontBias = 0;

  // In percent; 0 means 100.
  int zoom = 0;

  PointerAttr pointer;

  // In a grid the user may reorder the columns, and select cells with the mouse.
  bool gridColumnMove = true;
  bool selectedMouse = false;

  // A crosstab makes its columns anew at every retrieve.
  bool crosstabDynamic = false;

  // The Vantile is meant to be delivered as a web page.
  bool htmlVn = false;

  // Columns and computed fields display their names and expressions instead of their values. Only a modify statement can set this.
  bool showDefinition = false;

  // No message box or dialog may appear.
  bool noUserPrompt = false;

  // The title of the Vantile's message boxes.
  std::string messageTitle;

  std::string oleClientClass;
  std::string oleClientName;
  VnPrint print;
  VnLabel label;
  VnRichText richText;
};

}  // namespace vn
