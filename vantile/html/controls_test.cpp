#include "vantile/html/controls.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "hostapi/testing/userlocale.h"
#include "platform/storage/testing/storagetools.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn::html {

namespace {

// Returns what the first object of the detail band becomes on a row.
std::string firstObjectOn(VnInstance& vantile, long row, const Settings& settings) {
  View& view = viewOf(vantile);
  Evaluation evaluation(vantile, view, row);
  PageWriter page(vantile, view, settings);
  page.currentRow = row;

  const VnObject& first = *vantile.detail.objects[0];
  page.scriptedObjects.insert(&first);
  Elements elements(vantile, settings, {.units = vantile.units});
  const bool hasLayers = settings.styling == Styling::positions;
  writeObject(page, first, elements.elementOf(first, evaluation, 0xFFFFFF), evaluation, hasLayers);
  return page.markup.finish();
}

// Returns what one object becomes on the first row, where price is 24.5, state is "P", note is "a<b" and nothing is null. `object` is its
// statement without the place.
std::string written(const std::string& object, const Settings& settings, const std::string& options = "") {
  const std::string font = object.starts_with("bitmap") || object.starts_with("rectangle") ? "" : " font.height='-10'";
  const auto vantile = makeVantile("release 8; vantile(units=2) detail(height=500) " + options +
                                   "table(column=(type=number name=price dbname='price')"
                                   " column=(type=char(9) name=state dbname='state' values='Open\tO/P&&aid\tP/Late\tL')"
                                   " column=(type=char(9) name=note dbname='note') column=(type=long name=nothing dbname='nothing')"
                                   " column=(type=datetime name=since dbname='since')) data(24.5, 'P', 'a<b', null, 1950-02-14 09:05:00)" +
                                   object + " x='0' y='0' width='1000' height='200'" + font + ")");
  return firstObjectOn(*vantile, 0, settings);
}

const Settings display{};
const Settings form{.isInputForm = true};
const Settings interactive{.isInteractive = true, .isInputForm = true, .raisesEvents = false, .objectName = "h"};

}  // namespace

TEST(HtmlControls, TextsLinksAndPictures) {
  const struct {
    std::string object;
    std::string_view expected;
  } cases[] = {
      {"column(id=1 name=price format='0.00'", "24.50"},
      {"column(id=3 name=note", "a&lt;b"},
      {"column(id=3 name=note html.valueishtml='1'", "a<b"},
      {"text(band=detail name=t text='&Salt && <pepper>'", "Salt &amp; &lt;pepper&gt;"},
      {"text(band=detail name=t text='<b>&eacute;</b>' html.valueishtml='1'", "<b>&eacute;</b>"},
      {"text(band=detail name=t text='x' visible='0'", ""},
      {"compute(band=detail name=c expression='price * 2'", "49"},
      {"column(id=3 name=note html.link='p.html' html.linkargs='id=price|n=note' html.linktarget='_top'",
       "<A HREF=\"p.html?id=24.5&n=a%3Cb\" NAME=\"note_0\" TARGET= \"_top\">a&lt;b</A>"},
      {"column(id=3 name=note html.link='p.html?a=1' html.linkargs='id=nothing'",
       "<A HREF=\"p.html?a=1&id=NULL\" NAME=\"note_0\" >a&lt;b</A>"},
      {"column(id=3 name=note html.link='' html.linkargs='id=price'", "a&lt;b"},
      {"bitmap(band=detail name=b filename='a\\b.gif' html.link='p.html'", "<A HREF=\"p.html\" NAME=\"b_0\" ><IMG SRC=\"a/b.gif\"></A>"},
      {"column(id=3 name=note bitmapname=yes", "<IMG SRC=\"a<b\">"},
      {"compute(band=detail name=c expression='bitmap(state)'", "<IMG SRC=\"P\">"},
      {"rectangle(band=detail name=r", ""},
  };
  for (const auto& [object, expected] : cases) EXPECT_EQ(written(object, display), expected) << object;
}

// A computed address may come from a row that anybody could enter.
TEST(HtmlControls, ComputedAddressesWithScriptAreNoLinks) {
  for (const std::string address : {"HTTP://host/a", "https://host", "mailto:ann@host", "ftp://host", "a/b:c", "?at=10:30", "#a:b"})
    EXPECT_EQ(written("text(band=detail name=t text='x' html.link='~t\"" + address + "\"'", display),
              "<A HREF=\"" + address + "\" NAME=\"t_0\" >x</A>");
  for (const std::string address : {"javascript:alert(1)", " JavaScript:alert(1)", "data:text/html,x", "vbscript:x"}) {
    const std::string link = "html.link='~t\"" + address + "\"'";
    EXPECT_EQ(written("text(band=detail name=t text='x' " + link, display), "x") << address;
    EXPECT_EQ(written("bitmap(band=detail name=b filename='a.gif' " + link, display), "<IMG SRC=\"a.gif\">") << address;
  }
  EXPECT_EQ(written("text(band=detail name=t text='x' html.link='javascript:show(1)'", display),
            "<A HREF=\"javascript:show(1)\" NAME=\"t_0\" >x</A>");
}

TEST(HtmlControls, EachEditStyleHasItsControl) {
  const struct {
    std::string object;
    std::string expected;
  } cases[] = {
      {"column(id=3 name=note tabsequence=10 edit.limit=9", "<INPUT TYPE=\"text\" NAME=\"note_0\" SIZE=13 MAXLENGTH=9 VALUE=\"a<b\">"},
      {"column(id=3 name=note tabsequence=10 edit.password=yes", "<INPUT TYPE=\"password\" NAME=\"note_0\" SIZE=13 VALUE=\"a<b\">"},
      {"column(id=1 name=price tabsequence=10 editmask.mask='#,##0.00'", "<INPUT TYPE=\"text\" NAME=\"price_0\" SIZE=13 VALUE=\"24.50\">"},
      {"column(id=2 name=state tabsequence=10 ddlb.limit=0",
       "<SELECT NAME=\"state_0\"><OPTION VALUE=\"O\">Open\r\n<OPTION VALUE=\"P\" SELECTED>P&amp;&amp;aid\r\n<OPTION "
       "VALUE=\"L\">Late\r\n</SELECT>"},
      {"column(id=2 name=state ddlb.limit=0", "P&amp;&amp;aid"},

      // A list without choices is a text input.
      {"column(id=3 name=note tabsequence=10 ddlb.limit=5", "<INPUT TYPE=\"text\" NAME=\"note_0\" SIZE=13 MAXLENGTH=5 VALUE=\"a<b\">"},
      {"column(id=2 name=state tabsequence=10 radiobuttons.columns=2",
       "<INPUT TYPE=\"radio\" NAME=\"state_0\" VALUE=\"O\" TABINDEX=1>Open<INPUT TYPE=\"radio\" NAME=\"state_0\" CHECKED VALUE=\"P\" "
       "TABINDEX=1>"
       "P&amp;aid<BR>\r\n<INPUT TYPE=\"radio\" NAME=\"state_0\" VALUE=\"L\" TABINDEX=1>Late"},
      {"column(id=2 name=state tabsequence=10 checkbox.text='&Open' checkbox.on='O' checkbox.off='P'",
       "<INPUT TYPE=\"checkbox\" NAME=\"state_0\" VALUE=\"O\" TABINDEX=1>Open"},
      {"column(id=2 name=state checkbox.text='Paid' checkbox.on='P' checkbox.off='O' checkbox.lefttext=yes",
       "Paid<INPUT TYPE=\"checkbox\" NAME=\"state_0\" CHECKED VALUE=\"P\" onClick=\"{return false;}\">"},
      {"button(band=detail name=go text='&Go' action='0'", "<INPUT TYPE=\"submit\" NAME=\"go\" VALUE=\"Go\">"},
  };
  for (const auto& [object, expected] : cases) EXPECT_EQ(written(object, form), expected) << object;
}

// Whoever hides a purchase price behind a computed field does not want to publish it.
TEST(HtmlControls, AReportOfComputedFieldsShowsNoColumns) {
  const char* const definition =
      "release 8; vantile(units=1) detail(height=20) table(column=(type=number name=purchase dbname='purchase')) data(7)"
      "compute(band=detail expression='purchase * 3' x='0' y='0' width='60' height='18')";
  const std::string page = WindowFixture(definition).describe("vantile.data.htmltable");
  EXPECT_NE(page.find(">21<"), page.npos) << page;
  EXPECT_EQ(page.find("purchase"), page.npos) << page;
}

// A browser removes the line breaks from a text input, and would post the text without them.
TEST(HtmlControls, TextsWithLineBreaksHaveATextArea) {
  for (const char* const style : {"", "edit.autohscroll=yes", "ddlb.limit=0 ddlb.allowedit=yes"}) {
    const TestTable table{{{"a", "char(20)", style}}, "'Hof 3~r~nUlm', 'Ulm'"};
    const WindowFixture fixture(table.definition());
    EXPECT_EQ(firstObjectOn(fixture.vantile(), 0, form), "    <TEXTAREA NAME=\"a_0\" ROWS=1 COLS=8 WRAP>Hof 3\nUlm</TEXTAREA>") << style;
    EXPECT_TRUE(firstObjectOn(fixture.vantile(), 1, form).starts_with("<INPUT TYPE=\"text\"")) << style;
  }
}

TEST(HtmlControls, AListOffersTheRowsOfItsVantile) {
  vm::HostContext host;
  host.libraries = {"vantile/window/testing/lists"};
  const TestTable table{{{"a", "long", "ddvn.name=countries ddvn.datacolumn=id ddvn.displaycolumn=name"}}, "5, null, 9"};
  const WindowFixture fixture(table.definition(), {400, 200}, 0, &host);

  const std::string_view choices[] = {"\"1\">Austria", "\"2\">Germany", "\"\">None", "\"4\">Georgia", "\"5\">Georgia", "\"9\">9"};
  const int selected[] = {4, 2, 5};
  for (int row = 0; row < 3; row++) {
    // The item's own value is offered even if the list does not have it.
    std::string expected = "<SELECT NAME=\"a_" + std::to_string(row) + "\">";
    for (int choice = 0; choice < (row == 2 ? 6 : 5); choice++) {
      std::string option(choices[choice]);
      if (choice == selected[row]) option.insert(option.find('>'), " SELECTED");
      expected += "<OPTION VALUE=" + option + "\r\n";
    }
    EXPECT_EQ(firstObjectOn(fixture.vantile(), row, form), expected + "</SELECT>");
  }
}

// The chosen option is found by its value, whatever the formats are.
TEST(HtmlControls, AListOfRatesOrDatesHasPlainValues) {
  const struct {
    std::string type, cellFormat, listed, options;
  } cases[] = {
      {"number", "format='0.0%'", "0.19, 0.5", "\"0,19\" SELECTED>0,19\r\n<OPTION VALUE=\"0,5\">0,5"},
      {"date", "format='dd.mm.yyyy'", "2026-03-05", "\"2026-03-05\" SELECTED>2026-03-05"},
  };
  const vm::ScopedCountry german(vm::countrySettings[1]);
  vm::HostContext host;
  host.libraries = {std::getenv("HOME")};
  for (const auto& [type, cellFormat, listed, options] : cases) {
    std::ofstream(platform::scratchFile("rates.vn")) << TestTable{{{"k", type, cellFormat}}, listed}.definition();
    const TestTable table{{{"a", type, "ddvn.name=rates ddvn.datacolumn=k ddvn.displaycolumn=k " + cellFormat}}, listed};
    const WindowFixture fixture(table.definition(), {400, 200}, 0, &host);
    EXPECT_EQ(firstObjectOn(fixture.vantile(), 0, form), "<SELECT NAME=\"a_0\"><OPTION VALUE=" + options + "\r\n</SELECT>");
  }
}

// The client object posts the chosen value, and an empty text would be one.
TEST(HtmlControls, TheClientObjectKnowsWhichChoiceIsNull) {
  vm::HostContext host;
  host.libraries = {"vantile/window/testing/lists"};
  TestTable table{{{"a", "char(9)", "ddvn.name=countries ddvn.datacolumn=id ddvn.displaycolumn=name"}}, "'5'"};
  table.vantile = "htmlvn=yes";
  const WindowFixture fixture(table.definition(), {400, 200}, 0, &host);
  EXPECT_NE(fixture.describe("vantile.data.html").find("<OPTION VALUE=\"null!\">None"), std::string::npos);
}

TEST(HtmlControls, TheClientObjectReceivesTheEvents) {
  const std::string input = "{h.itemGainFocus(0,2,this,h.gobs.state);}";
  const std::string blur = " onBlur=\"{h.itemLoseFocus (this);}\"";
  const struct {
    std::string object;
    std::string expected;
  } cases[] = {
      {"column(id=2 name=state tabsequence=10 edit.autoselect=no html.appendedhtml='TITLE=x'",
       "<INPUT TYPE=\"text\" NAME=\"state_0\" SIZE=13 VALUE=\"P\" onFocus=\"" + input +
           "\" onClick=\"{var ret;   return ret;}\" onChange=\"{this.bChanged = true;}\"" + blur + " TITLE=x>"},
      {"column(id=2 name=state tabsequence=10 checkbox.text='Open' checkbox.on=\"it's\" checkbox.off='\"P\"'",
       "<INPUT TYPE=\"checkbox\" NAME=\"state_0\" VALUE=\"P\" TABINDEX=1 onFocus=\"" + input +
           "\" onClick=\"{var ret; this.bChanged = true; h.setCheckboxValue(this, 'it\\'s', '\\&quot;P\\&quot;'); h.AcceptText();   return "
           "ret;}\"" +
           blur + ">Open"},
      {"compute(band=detail name=c expression='price * 2'",
       "<INPUT TYPE=\"text\" NAME=\"c_0\" SIZE=13 VALUE=\"49\"  onFocus=\"{this.blur();h.restoreFocus();}\" TABINDEX=-1>"},
      {"button(band=detail name=go text='&Go' action='4'",
       "<INPUT TYPE=\"button\" NAME=\"go_0\" VALUE=\"Go\" onClick=\"{h.buttonPress('PageNext',0,'go');h.restoreFocus();}\">"},
      {"button(band=detail name=go text='&Go' action='4' defaultpicture=yes",
       "<INPUT TYPE=\"image\" NAME=\"go_0\" SRC=\"PageNext.gif\" ALT=\"Go\" "
       "onClick=\"{h.buttonPress('PageNext',0,'go');h.restoreFocus();return "
       "false;}\">"},
      {"button(band=detail name=cancel text='&Cancel' action='3'", ""},
  };
  for (const auto& [object, expected] : cases) EXPECT_EQ(written(object, interactive), expected) << object;
}

// The program behind the link does not know the settings of this computer.
TEST(HtmlControls, LinksHaveTheSameArgumentsUnderAllSettings) {
  const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\nsShortDate=dd.MM.yy\n");
  const std::string text =
      "column(id=3 name=note html.link='p' html.linkargs='p=price|n=1234567.5|s=since|d=date(since)|t=time(since)|b=isnull(price)'";
  const std::string arguments = "p=24.5&n=1234567.5&s=1950-02-14%2009%3A05%3A00&d=1950-02-14&t=09%3A05%3A00&b=false";
  EXPECT_EQ(written(text, display), "<A HREF=\"p?" + arguments + "\" NAME=\"note_0\" >a&lt;b</A>");
}

TEST(HtmlControls, ButtonsWithoutScriptAreLinksToThePage) {
  const Settings links{.isInteractive = true, .hasScript = false, .objectName = "h"};
  const std::string button = "button(band=detail name=go text='&Go' action='";
  const std::string page = "<A HREF=\"page?id=24.5&h_action=PageNext&h_context=";
  EXPECT_EQ(written(button + "4'", links, "htmlgen(selflink='page' selflinkargs='id=price')").substr(0, page.size()), page);
  EXPECT_EQ(written(button + "0'", links), "");

  // Rows can only be deleted on a page with input controls.
  EXPECT_EQ(written(button + "10'", links), "");
}

TEST(HtmlControls, NetscapeNavigatorHasAFormForEachControlInALayer) {
  Settings layers = interactive;
  layers.styling = Styling::positions;
  layers.browser = Browser::mozilla;
  const std::string page = written("column(id=3 name=note tabsequence=10 edit.autoselect=no", layers);
  const std::size_t form = page.find("<FORM");
  EXPECT_EQ(page.substr(form, page.find("<INPUT") - form), "<FORM  NAME=\"h_dataForm\" METHOD=\"\" ACTION=\"\" STYLE=\"margin:0\">\r\n");
  const std::string end =
      "</FORM>\r\n<SCRIPT LANGUAGE=\"JavaScript\">\r\nh.navLayerForms[0] = document.h_dataForm;\r\n</SCRIPT>\r\n</SPAN>";
  EXPECT_TRUE(page.ends_with(end)) << page;

  EXPECT_TRUE(written("text(band=detail name=t text='a  b'", layers).ends_with(">a&nbsp;&nbsp;b</SPAN>"));
}

}  // namespace vn::html
