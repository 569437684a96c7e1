#include "vantile/html/markup.h"

#include <gtest/gtest.h>

#include <functional>

namespace vn::html {

TEST(HtmlMarkup, WritesEachTagExactly) {
  const Element element{.look = {.alignment = ElementLook::center}, .pictureSize = {20, 10}, .tabIndex = 3, .lines = 4};
  const Element left{};
  const struct {
    std::function<void(Markup&)> write;
    std::string_view expected;
  } cases[] = {
      {[](Markup& page) { page.beginTable({.hasBorder = true}); }, "<TABLE BORDER>\r\n"},
      {[](Markup& page) { page.beginTable({.borderWidth = 0, .noWrap = true, .cellSpacing = 0, .cellPadding = 1, .width = 132}); },
       "<TABLE NOWRAP CELLSPACING=0 CELLPADDING=1 BORDER=0 WIDTH=132>\r\n"},
      {[](Markup& page) { page.beginTable({.hasBorder = true, .borderWidth = 0}); }, "<TABLE BORDER>\r\n"},
      {[](Markup& page) { page.beginCell({.columns = 3, .width = 88}); }, "<TD COLSPAN=3 WIDTH=88>"},
      {[&](Markup& page) { page.beginCell({.rows = 2}, &element); }, "<TD ALIGN=center ROWSPAN=2>"},
      {[&](Markup& page) { page.beginHeadingCell({}, &element); }, "<TH>"},
      {[&](Markup& page) { page.beginHeadingCell({}, &left); }, "<TH ALIGN=left>"},
      {[](Markup& page) { page.beginForm("f", "POST", "\"a\"", " x"); },
       "<FORM  NAME=\"f\" METHOD=\"POST\" ACTION=\"&quot;a&quot;\" x>\r\n"},
      {[](Markup& page) { page.hiddenInput("n", "v"); }, "<INPUT TYPE=\"hidden\" NAME=\"n\" VALUE=\"v\">"},
      {[](Markup& page) { page.beginScript("a.js"); }, "<SCRIPT LANGUAGE=\"JavaScript\" SRC=\"a.js\">"},
      {[](Markup& page) { page.beginScript(); }, "<SCRIPT LANGUAGE=\"JavaScript\">\r\n"},
      {[](Markup& page) { page.beginLink("n", "a?b", "_top", " x"); }, "<A HREF=\"a?b\" NAME=\"n\" TARGET= \"_top\" x>"},
      {[](Markup& page) { page.beginLink("n", "a"); }, "<A HREF=\"a\" NAME=\"n\" >"},
      {[](Markup& page) { page.beginLayer("#ffffff"); },
       "<ILAYER BGCOLOR=\"#ffffff\" STYLE=\"display:block;background-color:#ffffff\">\r\n"},
      {[&](Markup& page) { page.picture("a.gif", std::nullopt, std::nullopt, &element); }, "<IMG SRC=\"a.gif\">"},
      {[&](Markup& page) { page.picture("a.gif", 20, 10, nullptr); }, "<IMG SRC=\"a.gif\" HEIGHT=10 WIDTH=20>"},
      {[&](Markup& page) { page.textInput({.name = "n", .value = "\"", .size = 8, .events = " e", .attributes = " x"}, element); },
       "<INPUT TYPE=\"text\" NAME=\"n\" SIZE=8 VALUE=\"&quot;\" e x>"},
      {[&](Markup& page) { page.textInput({.name = "n", .value = "Hof 3\r\nUlm\nB"}, element); },
       "<INPUT TYPE=\"text\" NAME=\"n\" VALUE=\"Hof 3 Ulm B\">"},
      {[&](Markup& page) { page.passwordInput({.name = "n", .value = "v", .maxLength = 5}, element); },
       "<INPUT TYPE=\"password\" NAME=\"n\" MAXLENGTH=5 VALUE=\"v\">"},
      {[&](Markup& page) { page.textArea({.name = "n", .value = "1\r\n2", .size = 9}, element, false); },
       "    <TEXTAREA NAME=\"n\" ROWS=4 COLS=9 WRAP=\"off\">1\n2</TEXTAREA>"},
      {[](Markup& page) { page.checkBox({.name = "n", .value = "Y", .isChecked = true, .tabIndex = 3, .events = " e"}); },
       "<INPUT TYPE=\"checkbox\" NAME=\"n\" CHECKED VALUE=\"Y\" TABINDEX=3 e>"},
      {[](Markup& page) { page.radioButton({.name = "n", .value = "Y", .events = " e"}); },
       "<INPUT TYPE=\"radio\" NAME=\"n\" VALUE=\"Y\" onClick=\"{return false;}\">"},
      {[&](Markup& page) { page.beginSelect("n", " e", element, " x"); }, "<SELECT NAME=\"n\" e x>"},
      {[](Markup& page) { page.option("1", true); }, "<OPTION VALUE=\"1\" SELECTED>"},
      {[&](Markup& page) { page.button("n", "A&amp;B", " e", element); }, "<INPUT TYPE=\"button\" NAME=\"n\" VALUE=\"A&amp;B\" e>"},
      {[&](Markup& page) { page.submitButton("n", "Go", element); }, "<INPUT TYPE=\"submit\" NAME=\"n\" VALUE=\"Go\">"},
      {[&](Markup& page) { page.pictureButton("n", "a.gif", "Go", " e", element); },
       "<INPUT TYPE=\"image\" NAME=\"n\" SRC=\"a.gif\" ALT=\"Go\" e>"},
  };
  const VnInstance vantile;
  const Settings settings;
  for (const auto& [write, expected] : cases) {
    Markup page(vantile, settings);
    write(page);
    EXPECT_EQ(page.finish(), expected);
  }
}

TEST(HtmlMarkup, NetscapeNavigatorHasItsOwnControls) {
  const VnInstance vantile;
  const Settings settings{.browser = Browser::mozilla, .styling = Styling::classes, .isInteractive = true};
  Markup page(vantile, settings);
  const Element element{.pictureSize = {20, 10}, .tabIndex = 3};
  page.textInput({.name = "n", .value = "v"}, element);
  page.checkBox({.name = "n", .value = "v"});
  page.pictureButton("n", "a.gif", "Go", " e", element);
  EXPECT_EQ(page.finish(),
            "<STYLE TYPE=\"text/css\">\r\n<!--\r\n-->\r\n</STYLE>\r\n\r\n"
            "<INPUT TYPE=\"text\" NAME=\"n\" VALUE=\"v\">"
            "<INPUT TYPE=\"checkbox\" NAME=\"n\" VALUE=\"v\" onClick=\"{if (HTVN_VantileClass.isNav4 == false) return false;}\">"
            "<DIV STYLE=\"DISPLAY:block;VISIBILITY:visible;BORDER-WIDTH:3px;BORDER-STYLE:outset;\"><A HREF=\"#\"  e>"
            "<IMG NAME=\"n\" SRC=\"a.gif\" ALT=\"Go\" WIDTH=20 HEIGHT=10> </A></DIV>");
}

}  // namespace vn::html
