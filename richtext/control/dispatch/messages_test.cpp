// Creating a control, and the messages that it answers itself.
#include <string>
#include <string_view>
#include <vector>

#include "platform/controls/controls.h"
#include "richtext/control/operations/editing.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/panes.h"
#include "richtext/control/testing/controlfixture.h"

namespace richtext::control {
namespace {

using namespace platform;

class ControlMessages : public ControlFixture {
 protected:
  std::string returnedText(unsigned message) const { return unpack<const char*>(window.sendMessage(message)); }
};

TEST_F(ControlMessages, CreationInsertsTheTextsQuietly) {
  RtcCreateParams params = defaultParams();
  params.body = "{\\rtf1 body\\par more}";
  params.header = "{\\rtf1 head}";
  params.footer = "{\\rtf1 foot}";
  params.displayOnly = 1;
  params.backColor = 1u << 26;
  onEvent = [](RtcEventCode event) {
    EXPECT_NE(event, RTCE_MODIFIED);
    return 0;
  };
  open(params);

  EXPECT_EQ(text(), "body\r\nmore");
  EXPECT_EQ(panesOf(control()).header.getWindowText(), "head");
  EXPECT_EQ(panesOf(control()).footer.getWindowText(), "foot");
  EXPECT_EQ(caretOf(control()), LinePosition{});
  EXPECT_EQ(call(rtc_attrModifiedGet), "false");
  EXPECT_EQ(call(rtc_attrInputFieldsVisibleGet), "false");
  EXPECT_EQ(Color(window.sendMessage(RTCM_GETATTRIBUTE, RTCA_BACKCOLOR)), getSysColor(COLOR_BTNFACE));
  EXPECT_EQ(engine.getWindowRect().width(), 601);

  params.headerFooter = 0;
  open(params);
  EXPECT_EQ(text(), "body\r\nmore");
  EXPECT_EQ(window.sendMessage(RTCM_PASTERTF, RTC_HEADERNUMBER, param(params.header)), -1);
}

TEST_F(ControlMessages, LinesFollowTheWidthOfTheWindowUnlessItIsKept) {
  for (const int keeps : {0, 1}) {
    RtcCreateParams params = defaultParams();
    params.keepWrapWidth = keeps;
    open(params);
    setText("a few words that fit into the wide window");
    window.moveWindow(0, 0, 120, 200);
    EXPECT_EQ(window.sendMessage(EM_GETLINECOUNT) == 1, keeps == 1);
    EXPECT_EQ(call(rtcSelectTextAll), "41");
  }
}

TEST_F(ControlMessages, SelectionMessages) {
  const struct {
    unsigned message;
    Param wParam;
    Param lParam;
    std::string_view selected;
  } cases[] = {
      {RTCM_SELECTRANGE, 3, 0, "two"},
      {EM_SETSEL, 0, makeParam(1, 2), "two 10\r\nla"},
      {RTCM_SELECTALL, 0, 0, "one two 10\r\nlast"},
      {RTCM_SELECTLINE, 0, 0, "one two 10"},
      {RTCM_SELECTWORD, 0, 0, "two"},
      {RTCM_SELECTFROMSTART, 1, 1, "one two 10\r\nl"},
      {RTCM_SELECTTOEND, 8, 0, "10\r\nlast"},
      {RTCM_SELECTTOEND, 1, 1, "ast"},
      {RTCM_SELECTTOLINEEND, 4, 0, "two 10"},
      {RTCM_SELECTFROMLINESTART, 2, 1, "la"},
      {RTCM_DESELECT, 0, 0, ""},
  };
  setText("one two 10\rlast");
  for (const auto& [message, wParam, lParam, selected] : cases) {
    window.sendMessage(RTCM_GOTO, 4, 0);
    window.sendMessage(message, wParam, lParam);
    char buffer[32] = "?";
    window.sendMessage(WM_GETTEXT, sizeof buffer, param(buffer));
    EXPECT_EQ(buffer, selected) << message;
    EXPECT_EQ(window.sendMessage(EM_GETSEL), Param(selected.size()) << 16);
  }
}

TEST_F(ControlMessages, RtfIsMeasuredAndCopiedWithoutDisturbingTheUser) {
  EXPECT_EQ(window.sendMessage(RTCM_RTFSIZE), 0);
  setText("one two");
  window.sendMessage(RTCM_SELECTRANGE, 3, 0);

  char small[] = "??????";
  const RtcBuffer buffer{small, 5};
  window.sendMessage(RTCM_GETSELECTEDRTF, 0, param(&buffer));
  EXPECT_STREQ(small, "{\\rt");

  std::vector<char> whole(std::size_t(window.sendMessage(RTCM_RTFSIZE)), '?');
  window.sendMessage(RTCM_GETRTF, 0, param(whole.data()));
  EXPECT_EQ(std::string_view(whole.data()).size() + 1, whole.size());
  EXPECT_EQ(selectedText(control()), "one");
  EXPECT_EQ(window.sendMessage(RTCM_SELECTEDRTFSIZE), Param(whole.size() - 4));

  window.sendMessage(RTCM_SETATTRIBUTE, RTCA_DISPLAYONLY, 1);
  EXPECT_EQ(window.sendMessage(RTCM_RTFSIZE), Param(whole.size()));
  EXPECT_TRUE(send(engine, msg::readOnly.isOn));
  EXPECT_EQ(takeEvents(), "");
}

TEST_F(ControlMessages, AFailedPasteRoutesBackToTheBody) {
  EXPECT_EQ(window.sendMessage(RTCM_EDITFOOTER), RTC_BODY);
  EXPECT_EQ(window.sendMessage(RTCM_GETBAND), RTC_FOOTER);
  EXPECT_EQ(window.sendMessage(RTCM_GETBANDNUMBER), RTC_FOOTERNUMBER);
  EXPECT_EQ(window.sendMessage(RTCM_PASTERTF, RTC_HEADERNUMBER, param("{\\rtf1{\\pict\\dibitmap0 zz")), -1);
  EXPECT_EQ(window.sendMessage(RTCM_GETBAND), RTC_BODY);
}

TEST_F(ControlMessages, FontAndObjectAtTheCaret) {
  setText("text");
  const LogFont font{.height = -18, .faceName = "Courier New"};
  window.sendMessage(RTCM_SELECTALL);
  window.sendMessage(RTCM_SETFONT, 0, param(&font));
  window.sendMessage(RTCM_SETSTYLE, RTC_ITALIC, 0xFF);
  EXPECT_EQ(fontAtCaret(control()).size, 72);

  RtcCharFormat format{};
  EXPECT_EQ(window.sendMessage(RTCM_GETCHARFORMAT, 0, param(&format)), -1);
  format.size = sizeof format;
  EXPECT_EQ(window.sendMessage(RTCM_GETCHARFORMAT, 0, param(&format)), 1);
  EXPECT_STREQ(format.faceName, "Courier New");
  EXPECT_EQ(format.style, unsigned(RTC_ITALIC));
  EXPECT_EQ(format.color, 0xFFu);

  window.sendMessage(RTCM_GOTO, 0, 0);
  EXPECT_EQ(returnedText(RTCM_OBJECTNAME), "rte text");
  EXPECT_EQ(window.sendMessage(RTCM_SETFIELDTEXT, 0, param("x")), -1);
  for (const char* const name : {"City", "zip", "city"}) window.sendMessage(RTCM_INSERTFIELD, RTC_FIELD_VISIBLE, param(name));
  window.sendMessage(RTCM_GOTO, 0, 0);
  EXPECT_EQ(window.sendMessage(RTCM_SETFIELDTEXT, 0, param("Ulm")), 1);
  EXPECT_EQ(returnedText(RTCM_OBJECTNAME), "city");
  EXPECT_EQ(returnedText(RTCM_GETFIELDTEXT), "Ulm");
  EXPECT_EQ(window.sendMessage(RTCM_FIELDTEXTLENGTH), -1);
  EXPECT_EQ(text(), "Ulm??Ulmtext");

  EXPECT_EQ(window.sendMessage(RTCM_DELETEFIELDS, 0, param("street")), -1);
  EXPECT_EQ(window.sendMessage(RTCM_DELETEFIELDS, 0, param("city")), 1);
  EXPECT_EQ(text(), "??text");
  window.sendMessage(RTCM_GOTO, 0, 0);
  window.sendMessage(RTCM_DELETE);
  EXPECT_EQ(text(), "text");

  const Bitmap logo(8, 8, blackColor);
  send(engine, msg::insertBitmap, &logo);
  EXPECT_EQ(returnedText(RTCM_OBJECTNAME), "bitmap");
}

TEST_F(ControlMessages, PagesAreCountedAndScrolledOverAllRows) {
  std::string lines;
  for (int number = 0; number < 100; number++) lines += "line\r";
  setText(lines);
  showEmptyRows(4);

  EXPECT_EQ(window.sendMessage(RTCM_SCROLLPRIORROW), 1);
  EXPECT_EQ(call(rtcScrollToRow, {-1}), "-1");
  EXPECT_EQ(call(rtcScrollToRow, {9}), "1");
  EXPECT_EQ(window.sendMessage(RTCM_GETROW), 4);

  // The page before the top of a row is the end of the row before.
  EXPECT_EQ(window.sendMessage(RTCM_SCROLLPRIORPAGE), 3);
  EXPECT_EQ(window.sendMessage(RTCM_PAGECOUNT), 8);
  EXPECT_EQ(window.sendMessage(RTCM_PAGENUMBER), 6);

  call(rtcScrollToRow, {1});
  int lastLineShown = 0;
  for (int step = 0; step < 20 && window.sendMessage(RTCM_SCROLLNEXTPAGE) == 1; step++) lastLineShown = caretOf(control()).line;
  EXPECT_EQ(control().row, 2);
  EXPECT_GE(lastLineShown, 80);
  EXPECT_EQ(caretOf(control()).line, 0);

  // The preview turns one page at a time, and stays on the last.
  call(rtcScrollToRow, {3});
  call(rtcPreview, {true});
  std::string pages;
  for (const unsigned message :
       {RTCM_SCROLLNEXTPAGE, RTCM_SCROLLNEXTPAGE, RTCM_SCROLLNEXTPAGE, RTCM_SCROLLNEXTPAGE, RTCM_SCROLLPRIORPAGE, RTCM_SCROLLPRIORPAGE}) {
    window.sendMessage(message);
    pages += std::to_string(window.sendMessage(RTCM_PAGENUMBER)) + " ";
  }
  EXPECT_EQ(pages, "6 7 8 8 7 6 ");
  call(rtcPreview, {false});
  call(rtcScrollToRow, {2});

  setText("a short\rletter");
  EXPECT_EQ(window.sendMessage(RTCM_SCROLLNEXTPAGE), 3);
  EXPECT_EQ(window.sendMessage(RTCM_SCROLLPRIORPAGE), 2);
  EXPECT_EQ(window.sendMessage(RTCM_SCROLLPRIORPAGE), 1);
}

}  // namespace
}  // namespace richtext::control
