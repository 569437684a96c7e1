#pragma once
// The options of a generated web page. They come from the Vantile's "htmlgen(" and "htmltable(" statements and from the browser that the
// page is meant for.

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn::html {

enum class Browser {
  unknown,
  explorer,
  mozilla,  // Netscape Navigator, and every browser of today
  opera,
};

enum class Styling {
  plain,      // Tags without any style
  classes,    // Each element has a style class
  positions,  // Each element also has a position and a size
};

// A default Settings object holds the options of a page that belongs to no Vantile, such as a file of client script.
struct Settings {
  Browser browser = Browser::unknown;
  Styling styling = Styling::plain;

  // The page has a client object that tracks changes and posts them back ("htmlvn").
  bool isInteractive = false;

  // Columns in the tab order become input controls.
  bool isInputForm = false;

  // The Vantile is in query mode, so the rows are criteria.
  bool holdsCriteria = false;

  // The Vantile is a grid or a crosstab.
  bool isGrid = false;

  // A page server embeds the text in a page of its own, which has the forms.
  bool isEmbedded = false;

  bool hasScript = true;

  // The browser runs scripts of the fourth generation.
  bool hasModernScript = false;

  // What the client script does. `isScriptable` adds the methods that scripts of the application call.
  bool raisesEvents = true;
  bool validates = true;
  bool formatsValues = true;
  bool computesFields = true;
  bool isScriptable = false;

  // Attributes of the table; -1 leaves an attribute out.
  bool noWrap = false;
  int border = -1;
  int cellSpacing = -1;
  int cellPadding = -1;

  // Added to the tab index of every control.
  int tabIndexBase = 0;

  // Identifies this page when its changes are posted back.
  int generation = 0;

  // The name of the client object, and the prefix of all names that the page generates.
  std::string objectName = "htmlvn";

  // The base address of pictures and script files.
  std::string resourceBase{};

  // Script files that replace the script that would otherwise be written into the page.
  enum ScriptFile { commonFile, dateFile, numberFile, stringFile, scriptFileCount };
  std::array<std::string, scriptFileCount> scriptFiles{};

  // A script file of the application.
  std::string userFile{};

  // Where a form without a client object is posted.
  std::optional<std::string> formAction{};
};

// Evaluates the options of a Vantile and draws a new generation number.
Settings settingsOf(VnInstance& vantile);

// Returns the address of a picture or script file, relative to `resourceBase` unless the name is a complete address.
std::string resourceAddress(const Settings& settings, std::string_view file);

// What a Vantile remembers between the pages that are made of it. `vantile.state` holds it.
struct PageState {
  // The first row of the page that was generated last; -1 before the first page.
  long firstRow = -1;

  // Set through the property "htmlgen.fourglweb".
  bool isEmbedded = false;
};

PageState& pageStateOf(VnInstance& vantile);

// The number of rows on a page, or 0 if all rows are on one page.
long rowsPerPage(VnInstance& vantile);

}  // namespace vn::html
