#include "vantile/html/pagescript.h"

#include <string>
#include <string_view>

#include "hostapi/formats/localesettings.h"
#include "include/kqvne80.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/formatting.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/escape.h"
#include "vantile/html/script/columns.h"
#include "vantile/html/script/rows.h"
#include "vantile/rows/owner.h"

namespace vn::html {

namespace {

std::string separatorText(char separator) { return separator ? std::string(1, separator) : std::string(); }

void writeRuntime(PageWriter& page) {
  if (page.sections.referToFile(page.settings.scriptFiles[Settings::commonFile], /*isInScript=*/false)) return;

  std::string runtime;
  for (const std::string_view section : {"CommonClassHeader", "CommonClass", "Editing", "Scripting"})
    page.sections.expand(runtime, section);
  page.markup.beginScript();
  page.markup.raw(runtime);
  page.markup.endScript();
}

// The client object posts the page back to its own address.
void writeSubmitForm(PageWriter& page, Evaluation& evaluation) {
  static const VnHtmlGen noOptions;
  const VnHtmlGen& options = page.vantile.htmlGen ? *page.vantile.htmlGen : noOptions;
  const std::string& name = page.settings.objectName;
  const auto writeInput = [&](std::string_view inputName, std::string_view value) {
    page.markup.hiddenInput(inputName, value);
    page.markup.newLine();
  };

  const std::string_view address = options.selfLink ? evalText(options.selfLink, evaluation) : missingSelfLink;
  page.markup.beginForm(name + "_submitForm", "POST", address);
  for (const VnLinkArgument& argument : options.selfLinkArguments.values)
    writeInput(argument.name, argument.value->expression ? textForPrograms(*argument.value->expression, evaluation).value_or("") : "");
  writeInput(name + "_action", "none");
  writeInput(name + "_context", "");
  page.markup.endForm();
}

// Creates the client object with its counts, its sort order and the context, and sets the formats of the user's locale.
void writeControlScript(PageWriter& page) {
  const Rows& rows = *page.view.rows;
  const int modifiedCount = int(windowOf(page.vantile).sendMessage(VNM_MODIFIEDCOUNT));

  const std::string sort = page.vantile.table ? scriptString(page.vantile.table->sort.source) : "";
  const std::string context = scriptString(contextText(page.vantile, page.settings));
  const vm::LocaleSettings& locale = vm::localeSettings();
  const std::string shortDate = scriptString(locale.shortDateMask);
  const std::string longDate = scriptString(locale.longDateMask);
  const std::string separator = separatorText(locale.timeSeparator);
  const std::string time = scriptString("hh" + separator + "mm" + separator + "ss");
  const std::string dateSeparator = scriptString(separatorText(locale.dateSeparator));
  const std::string currency = scriptString(locale.currencyMask(/*negative=*/false));
  const std::string negativeCurrency = scriptString(locale.currencyMask(/*negative=*/true));
  const std::string decimalSeparator = scriptString(separatorText(locale.decimalSeparator));
  const std::string thousandsSeparator = scriptString(separatorText(locale.thousandsSeparator));

  std::string script;
  page.sections.expand(script, "ControlCreation",
                       {.a = sort,
                        .b = page.settings.styling == Styling::positions ? "true" : "false",
                        .d = page.settings.isEmbedded ? "true" : "false",
                        .numbers = {int(rows.count()), int(rows.count(Rows::deleted)), int(rows.count(Rows::filtered)), modifiedCount}});
  page.sections.expand(script, "AssignContext", {.a = context});
  page.sections.expand(script, "IntlDateFormats", {.a = shortDate, .b = longDate, .d = time, .e = dateSeparator});
  page.sections.expand(script, "IntlNumberFormats", {.a = currency, .b = negativeCurrency, .d = decimalSeparator, .e = thousandsSeparator});
  page.markup.beginScript();
  page.markup.raw(script);
  page.markup.endScript();
}

}  // namespace

void writePageScript(PageWriter& page, Evaluation& evaluation) {
  page.sections.referToFile(page.settings.userFile, /*isInScript=*/false);
  writeRuntime(page);
  if (!page.settings.isEmbedded) writeSubmitForm(page, evaluation);
  writeControlScript(page);
  if (!page.settings.isInputForm || !page.vantile.table) return;

  page.markup.beginScript();
  writeColumnScripts(page);
  page.markup.endScript();
}

void writeCompletionScript(PageWriter& page) {
  std::string script;
  page.sections.expand(script, "ControlCompletion", {.numbers = {int(page.rows.first), int(page.rows.end)}});
  page.markup.beginScript();
  if (page.settings.isInputForm) appendNeighborScript(script, page);
  page.markup.raw(script);
  page.markup.endScript();
}

}  // namespace vn::html
