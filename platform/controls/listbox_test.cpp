#include "platform/controls/controls.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct Lists : testing::Test {
  Lists() { registerControls(); }
  Window make(unsigned style) {
    const Window list = createWindow({.className = "listbox",
                                      .style = style | WS_CHILD | WS_VISIBLE | WS_VSCROLL,
                                      .width = 100,
                                      .height = 4 * Font().getTextMetrics().height,
                                      .parent = main,
                                      .id = 9});
    for (const char* text : {"pear", "Apple", "fig", "apricot", "Banana", "plum"}) list.sendMessage(LB_ADDSTRING, 0, param(text));
    list.setFocus();
    person.wait(0);
    heard.take();
    return list;
  }
  std::string texts(Window list) {
    std::string all;
    for (int index = 0; index < list.sendMessage(LB_GETCOUNT); index++) all += getListText(list, index) + " ";
    return all;
  }

  MessageLog heard;
  Person person;
  Window main = heard.addWindow("main", WS_VISIBLE, {0, 0, 400, 300});
};

TEST_F(Lists, FindTextsFromTheBeginningAndAround) {
  const Window list = make(0);
  const auto find = [&](unsigned message, int after, const char* text) { return list.sendMessage(message, after, param(text)); };
  EXPECT_EQ(find(LB_FINDSTRING, -1, "AP"), 1);
  EXPECT_EQ(find(LB_FINDSTRING, 1, "ap"), 3);
  EXPECT_EQ(find(LB_FINDSTRING, 3, "ap"), 1);
  EXPECT_EQ(find(LB_FINDSTRINGEXACT, -1, "ap"), LB_ERR);
  EXPECT_EQ(find(LB_FINDSTRINGEXACT, 5, "FIG"), 2);
  EXPECT_EQ(find(LB_SELECTSTRING, -1, "b"), 4);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 4);
  EXPECT_EQ(heard.take(), "\n");  // nothing is reported but what the person does
}

TEST_F(Lists, KeepTheirOrderAndWhatBelongsToALine) {
  const Window list = make(LBS_SORT);
  EXPECT_EQ(texts(list), "Apple apricot Banana fig pear plum ");
  list.sendMessage(LB_SETITEMDATA, 3, 77);
  list.sendMessage(LB_SETCURSEL, 3);
  EXPECT_EQ(list.sendMessage(LB_ADDSTRING, 0, param("cherry")), 3);
  EXPECT_EQ(list.sendMessage(LB_GETITEMDATA, 4), 77);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 4);
  EXPECT_EQ(list.sendMessage(LB_DELETESTRING, 4), 6);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), -1);
  EXPECT_EQ(list.sendMessage(LB_DELETESTRING, 6), LB_ERR);
}

TEST_F(Lists, FollowKeysAndMouse) {
  const Window list = make(0);
  const int line = Font().getTextMetrics().height;
  person.press(VK_DOWN);
  person.press(VK_END);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 5);
  EXPECT_EQ(list.sendMessage(LB_GETTOPINDEX), 2);
  EXPECT_EQ(heard.take(), "\nmain command 65545\nmain command 65545\n");
  person.click(list, {5, line + 2});
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 3);
  person.doubleClick(list, {5, line + 2});
  EXPECT_NE(heard.take().find("main command 131081\n"), std::string::npos);
  person.type("pl");
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 5);
}

TEST_F(Lists, FlipLinesWhereSeveralMayBeChosen) {
  const Window list = make(LBS_MULTIPLESEL);
  for (const int row : {0, 2, 3, 2}) person.click(list, {5, row * Font().getTextMetrics().height + 2});
  int chosen[6];
  EXPECT_EQ(list.sendMessage(LB_GETSELCOUNT), 2);
  EXPECT_EQ(list.sendMessage(LB_GETSELITEMS, 6, param(chosen)), 2);
  EXPECT_EQ(chosen[0] * 10 + chosen[1], 3);
  list.sendMessage(LB_SETSEL, true, -1);
  EXPECT_EQ(list.sendMessage(LB_GETSELCOUNT), 6);
}

}  // namespace
}  // namespace platform
