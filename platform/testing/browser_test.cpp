#include "platform/testing/browser.h"

#include <gtest/gtest.h>

using platform::Browser;
using platform::Keys;

// A text field that complains about its value when it loses the focus, and a button with a faulty script.
TEST(Browser, ReportsWhatAPersonWouldSee) {
  Browser browser;
  browser.openText(R"html(
    <title>Größe</title>
    <input id=size onblur="alert('No size: ' + value)">
    <button onclick="missing()">Save</button>)html");
  EXPECT_EQ(browser.run("return document.title"), "Größe");
  EXPECT_EQ(browser.run("return [1, null, 'x']"), R"([1,null,"x"])");
  EXPECT_FALSE(browser.hasAlert());

  browser.click("#size");
  browser.type("12" + Keys::selectAll + "ü" + Keys::tab);
  EXPECT_EQ(browser.acceptAlert(), "No size: ü");
  browser.waitFor("document.activeElement.tagName == 'BUTTON'");
  EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});

  browser.click("button");
  const std::vector<std::string> errors = browser.consoleErrors();
  ASSERT_EQ(errors.size(), 1u);
  EXPECT_NE(errors[0].find("missing is not defined"), std::string::npos) << errors[0];

  EXPECT_THROW(browser.click("#price"), std::runtime_error);
}
