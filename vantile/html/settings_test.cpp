#include "vantile/html/settings.h"

#include <gtest/gtest.h>

#include <string>

#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn::html {

namespace {

std::string definitionWith(const std::string& options) {
  return TestTable{.columns = {{"id"}}, .statements = "htmlgen(" + options + ")"}.definition();
}

// The flags that a page's script and style depend on, in a short form.
std::string featuresOf(const Settings& settings) {
  constexpr const char* browsers[] = {"unknown", "explorer", "mozilla", "opera"};
  constexpr const char* stylings[] = {" plain", " classes", " positions"};
  std::string text = browsers[int(settings.browser)];
  text += stylings[int(settings.styling)];
  if (settings.hasScript) text += " script";
  if (settings.hasModernScript) text += " modern";
  return text;
}

}  // namespace

TEST(HtmlSettings, AdaptsToTheBrowser) {
  struct Case {
    const char* options;
    const char* features;
  };
  const Case cases[] = {
      {"browser='Mozilla/4.0 (compatible; MSIE 5.0; Windows 98)' generatejavascript='no'", "explorer positions script modern"},
      {"browser='Mozilla/2.0 (compatible; MSIE 3.02; Windows 95)'", "explorer classes script"},
      {"browser='Mozilla/1.22 (compatible; MSIE 2.0)'", "explorer plain"},
      {"browser='Mozilla/4.7 [en] (Win98; I)'", "mozilla classes script modern"},
      {"browser='Mozilla/4.7 [en] (Win98; I)' netscapelayers='yes'", "mozilla positions script modern"},
      {"browser='Mozilla/3.01 (Win95; I)' netscapelayers='yes'", "mozilla plain script"},
      {"browser='Mozilla/3.0 (compatible; Opera 3.60; Linux)' htmlversion='4.0'", "opera plain script"},
      {"browser='Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36'", "mozilla classes script modern"},
      {"browser='Mozilla/5.0 (compatible;'", "unknown plain script"},
      {"browser='Lynx/2.8'", "unknown plain script"},
      {"generatejavascript='no'", "unknown plain"},
      {"htmlversion='4.0' generatejavascript='no'", "unknown positions script modern"},
      {"htmlversion='3.2'", "unknown plain script"},
  };
  for (const auto& [options, features] : cases) {
    const WindowFixture fixture(definitionWith(options));
    EXPECT_EQ(featuresOf(settingsOf(fixture.vantile())), features) << options;
  }
}

TEST(HtmlSettings, InputFormNeedsTabStopsAndAWayToPost) {
  const WindowFixture fixture(definitionWith("generatejavascript='no'"));
  const auto isInputForm = [&] { return settingsOf(fixture.vantile()).isInputForm; };
  EXPECT_TRUE(isInputForm());

  fixture.modify("vantile.htmlvn=yes");
  EXPECT_FALSE(isInputForm()) << "The changes could not be posted without script.";
  fixture.modify("vantile.htmlgen.generatejavascript='yes'");
  EXPECT_TRUE(isInputForm());
  fixture.modify("id.tabsequence=0");
  EXPECT_FALSE(isInputForm());
}

TEST(HtmlSettings, EachPageHasItsOwnGeneration) {
  const WindowFixture fixture(definitionWith("pagesize='10'"));
  const int first = settingsOf(fixture.vantile()).generation;
  EXPECT_GT(first, 0);
  EXPECT_NE(settingsOf(fixture.vantile()).generation, first);

  EXPECT_EQ(rowsPerPage(fixture.vantile()), 10);
  fixture.modify("vantile.htmlgen.pagesize=25");
  EXPECT_EQ(rowsPerPage(fixture.vantile()), 25);
}

TEST(HtmlSettings, AddressOfAResource) {
  struct Case {
    const char* base;
    const char* file;
    const char* address;
  };
  const Case cases[] = {
      {"", "a.js", "a.js"},         {"lib", "a.js", "lib/a.js"},    {"lib/", "a.js", "lib/a.js"},
      {"lib", "/a.js", "lib/a.js"}, {"lib/", "/a.js", "lib//a.js"}, {"lib", "http://host/a.js", "http://host/a.js"},
  };
  for (const auto& [base, file, address] : cases) {
    Settings settings;
    settings.resourceBase = base;
    EXPECT_EQ(resourceAddress(settings, file), address) << base << " " << file;
  }
}

}  // namespace vn::html
