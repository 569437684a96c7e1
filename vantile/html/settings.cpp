#include "vantile/html/settings.h"

#include <algorithm>
#include <cstddef>

#include "hostapi/text.h"
#include "hostapi/uniquenumber.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/taborder.h"

namespace vn::html {

namespace {

// What a browser can do, by the first digit of its version.
struct BrowserVersion {
  Browser browser;
  char firstDigit, lastDigit;
  bool hasScript;
  bool hasModernScript;
  Styling styling;
};

constexpr BrowserVersion browserVersions[] = {
    {Browser::explorer, '0', '2', false, false, Styling::plain},   {Browser::explorer, '3', '3', true, false, Styling::classes},
    {Browser::explorer, '4', '9', true, true, Styling::positions}, {Browser::mozilla, '1', '3', true, false, Styling::plain},
    {Browser::mozilla, '4', '5', true, true, Styling::classes},    {Browser::opera, '\0', '\xFF', true, false, Styling::plain},
};

struct DetectedBrowser {
  Browser browser = Browser::unknown;
  char versionDigit = 0;
};

char firstCharOf(std::string_view text) { return text.empty() ? '\0' : text.front(); }

// Reads a text such as "Mozilla/4.0 (compatible; MSIE 5.0; Windows 98)".
DetectedBrowser detectBrowser(std::string_view userAgent) {
  constexpr std::string_view start = "Mozilla";
  constexpr std::string_view compatible = "compatible;";
  const std::size_t parenthesis = mbcs::find(userAgent, '(');
  if (!userAgent.starts_with(start) || parenthesis == mbcs::npos) return {};

  std::string_view details = userAgent.substr(parenthesis + 1);
  if (!details.starts_with(compatible)) return {Browser::mozilla, firstCharOf(userAgent.substr(start.size() + 1))};

  details.remove_prefix(std::min(compatible.size() + 1, details.size()));
  constexpr std::string_view explorer = "MSIE";
  if (details.starts_with(explorer)) return {Browser::explorer, firstCharOf(details.substr(std::min(explorer.size() + 1, details.size())))};
  if (details.starts_with("Opera")) return {Browser::opera};
  return {};
}

void adaptToBrowser(Settings& settings, std::string_view userAgent, bool wantsNavigatorLayers) {
  const DetectedBrowser detected = detectBrowser(userAgent);
  settings.browser = detected.browser;
  for (const BrowserVersion& version : browserVersions) {
    const auto digit = static_cast<unsigned char>(detected.versionDigit);
    const bool matches = version.browser == detected.browser && digit >= static_cast<unsigned char>(version.firstDigit) &&
                         digit <= static_cast<unsigned char>(version.lastDigit);
    if (!matches) continue;

    settings.hasScript = version.hasScript;
    settings.hasModernScript = version.hasModernScript;
    settings.styling = version.styling;
    const bool hasLayers = detected.browser == Browser::mozilla && version.hasModernScript;
    if (hasLayers && wantsNavigatorLayers) settings.styling = Styling::positions;
  }
}

// Remembers the page size with the attribute from which it was evaluated, so that the rows do not move to other pages between two requests.
struct EvaluatedPageSize {
  std::optional<IntAttr> source;
  long lines = 0;
};

}  // namespace

PageState& pageStateOf(VnInstance& vantile) { return vantile.state.get<PageState>(); }

long rowsPerPage(VnInstance& vantile) {
  auto& pageSize = vantile.state.get<EvaluatedPageSize>();
  const IntAttr source = vantile.htmlGen ? vantile.htmlGen->pageSize : IntAttr();
  if (pageSize.source != source) {
    Evaluation evaluation(vantile, viewOf(vantile));
    pageSize = {source, std::max(evalInt(source, evaluation), 0)};
  }
  return pageSize.lines * std::max(vantile.rowsPerDetail, 1);
}

Settings settingsOf(VnInstance& vantile) {
  static const VnHtmlGen noOptions;
  static const VnHtmlTable noTableOptions;
  const VnHtmlGen& options = vantile.htmlGen ? *vantile.htmlGen : noOptions;
  const VnHtmlTable& table = vantile.htmlTable ? *vantile.htmlTable : noTableOptions;
  PageState& state = pageStateOf(vantile);
  state.firstRow = std::max(state.firstRow, 0L);
  Evaluation evaluation(vantile, viewOf(vantile));

  Settings settings;
  settings.isInteractive = vantile.htmlVn;
  settings.isEmbedded = state.isEmbedded;
  settings.isGrid = vantile.processing == gridStyle || vantile.processing == crosstabStyle;
  settings.generation = vm::uniqueNumber();

  settings.hasScript = evalBool(options.generateJavaScript, evaluation, true);
  settings.raisesEvents = evalBool(options.clientEvents, evaluation, true);
  // In query mode the user enters criteria, which the rules and formats of the columns do not fit.
  settings.holdsCriteria = isInQueryMode(vantile);
  settings.validates = !settings.holdsCriteria && evalBool(options.clientValidation, evaluation, true);
  settings.formatsValues = !settings.holdsCriteria && evalBool(options.clientFormatting, evaluation, true);
  settings.computesFields = !settings.holdsCriteria && evalBool(options.clientComputedFields, evaluation, true);
  settings.isScriptable = evalBool(options.clientScriptable, evaluation);
  settings.tabIndexBase = evalInt(options.tabIndexBase, evaluation);
  if (const std::string_view name = evalText(options.objectName, evaluation); !isNull(name)) settings.objectName = name;
  settings.resourceBase = evalText(options.resourceBase, evaluation);
  settings.userFile = evalText(options.userJsFile, evaluation);
  settings.scriptFiles[Settings::commonFile] = evalText(options.commonJsFile, evaluation);
  settings.scriptFiles[Settings::dateFile] = evalText(options.dateJsFile, evaluation);
  settings.scriptFiles[Settings::numberFile] = evalText(options.numberJsFile, evaluation);
  settings.scriptFiles[Settings::stringFile] = evalText(options.stringJsFile, evaluation);

  constexpr int notGiven = -1;
  settings.noWrap = evalBool(table.noWrap, evaluation);
  if (!settings.isInteractive || settings.isGrid) settings.border = evalInt(table.border, evaluation, notGiven);
  settings.cellSpacing = evalInt(table.cellSpacing, evaluation, notGiven);
  settings.cellPadding = evalInt(table.cellPadding, evaluation, notGiven);

  if (evalBool(table.generateCss, evaluation)) settings.styling = Styling::classes;
  adaptToBrowser(settings, evalText(options.browser, evaluation), evalBool(options.netscapeLayers, evaluation));
  if (settings.browser == Browser::unknown && vm::equalsIgnoringAsciiCase(evalText(options.htmlVersion, evaluation), "4.0")) {
    settings.hasScript = settings.hasModernScript = true;
    settings.styling = Styling::positions;
  }

  // Without script, an interactive page could not post what its input controls hold.
  const bool canPost = !settings.isInteractive || settings.hasScript;
  settings.isInputForm = canPost && !vantile.print.preview && tabStopCount(vantile) > 0;
  return settings;
}

std::string resourceAddress(const Settings& settings, std::string_view file) {
  if (settings.resourceBase.empty() || file.find("//") != file.npos) return std::string(file);

  const bool hasSlash = settings.resourceBase.ends_with('/') || file.starts_with('/');
  return settings.resourceBase + (hasSlash ? "" : "/") + std::string(file);
}

}  // namespace vn::html
