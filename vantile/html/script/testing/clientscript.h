#pragma once
// Runs the client script in a browser and compares its values with those of the engine. The comparison happens in the browser: a test
// writes one call of `compare` for each value, and expects that no difference was reported.

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "hostapi/formats/localesettings.h"
#include "platform/testing/browser.h"
#include "platform/text/codepage.h"
#include "vantile/html/escape.h"
#include "vantile/html/script/sections.h"

namespace vn::html {

class ClientScript {
 public:
  ClientScript() {
    settings_.isInputForm = true;
    settings_.hasModernScript = true;

    const vm::LocaleSettings& locale = vm::localeSettings();
    const std::string positive = scriptString(locale.currencyMask(false));
    const std::string negative = scriptString(locale.currencyMask(true));
    const std::string dateSeparator(1, locale.dateSeparator);
    add("IntlDateFormats", {.a = locale.shortDateMask, .b = locale.longDateMask, .d = "hh:mm:ss", .e = dateSeparator});
    const std::string point(1, locale.decimalSeparator);
    const std::string separator(1, locale.thousandsSeparator);
    add("IntlNumberFormats", {.a = positive, .b = negative, .d = point, .e = separator});
  }

  // Adds all functions, as they stand in the files that pages can refer to.
  void addSupportFile() {
    script_ += supportFile(settings_, {true, true, true, true});
    add("VN_LogTen");
  }

  void add(std::string_view section, const ScriptArguments& arguments = {}) { appendSection(script_, settings_, section, arguments); }
  void addStatements(std::string_view statements) { script_ += statements; }

  // Compares the value of a script expression with the expected one, which is also a script expression. Dates are compared as texts.
  void compare(std::string_view title, std::string_view expression, std::string_view expected) {
    script_ += "compare(" + scriptLiteral(title) + ", function () { return " + std::string(expression) + "; }, " + std::string(expected) +
               ");\r\n";
  }

  // Runs everything and returns the differences, one on each line.
  std::string run() const {
    platform::Browser browser;
    browser.openText("<SCRIPT>" + platform::CodePage::active().toUtf8(comparison + script_) + "</SCRIPT>");
    EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
    return browser.run("return differences");
  }

 private:
  // Functions of the processor may differ in the last digits.
  static constexpr const char* comparison = R"(
var differences = "";
function isSame(value, expected)
{
    if (typeof value != "number" || typeof expected != "number") return value === expected;
    return Math.abs(value - expected) <= 1e-9 * Math.max(1, Math.abs(expected));
}
function compare(title, compute, expected)
{
    var value;
    try {
        value = compute();
    } catch (error) {
        value = String(error);
    }
    if (value instanceof Object) value = String(value);
    if (!isSame(value, expected)) differences += title + " gives " + JSON.stringify(value) + " instead of " + JSON.stringify(expected) + "\n";
}
)";

  Settings settings_;
  std::string script_;
};

}  // namespace vn::html
