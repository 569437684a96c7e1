#include <gtest/gtest.h>

#include <string>

#include "platform/controls/controls.h"
#include "platform/window/testing/messagelog.h"

namespace platform {
namespace {

struct Lists : testing::Test {
  static constexpr int listId = 9;

  Lists() { registerControls(); }

  // Creates a list box with the focus that shows four of its six items, paints it and clears the log.
  Window addList(unsigned style) {
    const Window list = createWindow({.className = "listbox",
                                      .style = style | visibleChild | WS_VSCROLL,
                                      .width = 100,
                                      .height = 4 * Font().getTextMetrics().height,
                                      .parent = main,
                                      .id = listId});
    for (const char* text : {"pear", "Apple", "fig", "apricot", "Banana", "plum"}) list.sendMessage(LB_ADDSTRING, 0, param(text));
    list.setFocus();
    person.wait(0);
    log.take();
    return list;
  }

  // Returns the log line for a notification from the list.
  static std::string notification(int code) { return "main command " + std::to_string(makeParam(listId, code)) + "\n"; }

  static std::string itemTexts(Window list) {
    std::string joined;
    for (int index = 0; index < list.sendMessage(LB_GETCOUNT); index++) joined += getListText(list, index) + " ";
    return joined;
  }

  MessageLog log;
  Person person;
  Window main = log.addWindow("main", WS_VISIBLE, {0, 0, 400, 300});
};

TEST_F(Lists, SearchWrapsAroundAndIgnoresCase) {
  const Window list = addList(0);
  const auto find = [&](unsigned message, int startAfter, const char* text) { return list.sendMessage(message, startAfter, param(text)); };
  EXPECT_EQ(find(LB_FINDSTRING, -1, "AP"), 1);
  EXPECT_EQ(find(LB_FINDSTRING, 1, "ap"), 3);
  EXPECT_EQ(find(LB_FINDSTRING, 3, "ap"), 1);
  EXPECT_EQ(find(LB_FINDSTRINGEXACT, -1, "ap"), LB_ERR);
  EXPECT_EQ(find(LB_FINDSTRINGEXACT, 5, "FIG"), 2);
  EXPECT_EQ(find(LB_SELECTSTRING, -1, "b"), 4);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 4);
  EXPECT_EQ(log.take(), "\n");  // Only the user's actions cause notifications.
}

TEST_F(Lists, DataAndSelectionMoveWithTheirItem) {
  const Window list = addList(LBS_SORT);
  EXPECT_EQ(itemTexts(list), "Apple apricot Banana fig pear plum ");
  list.sendMessage(LB_SETITEMDATA, 3, 77);
  list.sendMessage(LB_SETCURSEL, 3);
  EXPECT_EQ(list.sendMessage(LB_ADDSTRING, 0, param("cherry")), 3);
  EXPECT_EQ(list.sendMessage(LB_GETITEMDATA, 4), 77);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 4);
  EXPECT_EQ(list.sendMessage(LB_DELETESTRING, 4), 6);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), -1);
  EXPECT_EQ(list.sendMessage(LB_DELETESTRING, 6), LB_ERR);
}

TEST_F(Lists, RightToLeftListAlignsItsItemsAtTheRight) {
  const auto hasInkAtLeft = [&](unsigned exStyle) {
    const Window list =
        createWindow({.className = "listbox", .style = visibleChild, .exStyle = exStyle, .width = 200, .height = 20, .parent = main});
    list.sendMessage(LB_ADDSTRING, 0, param("fig"));
    person.wait(0);
    const Bitmap picture = list.picture();
    const int width = picture.size().cx;
    for (int i = 0; i < width * picture.size().cy; i++)
      if (i % width < width / 2 && picture.pixels()[i] != picture.pixels()[width / 2]) return true;
    return false;
  };
  EXPECT_TRUE(hasInkAtLeft(0));
  EXPECT_FALSE(hasInkAtLeft(WS_EX_RTLREADING));
}

TEST_F(Lists, SelectByKeysAndMouse) {
  const Window list = addList(0);
  const int lineHeight = Font().getTextMetrics().height;
  person.press(VK_DOWN);
  person.press(VK_END);
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 5);
  EXPECT_EQ(list.sendMessage(LB_GETTOPINDEX), 2);
  EXPECT_EQ(log.take(), "\n" + notification(LBN_SELCHANGE) + notification(LBN_SELCHANGE));

  person.click(list, {5, lineHeight + 2});
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 3);
  person.doubleClick(list, {5, lineHeight + 2});
  EXPECT_NE(log.take().find(notification(LBN_DBLCLK)), std::string::npos);

  person.type("pl");
  EXPECT_EQ(list.sendMessage(LB_GETCURSEL), 5);
}

TEST_F(Lists, ClickTogglesItemOfMultiSelectList) {
  const Window list = addList(LBS_MULTIPLESEL);
  for (const int row : {0, 2, 3, 2}) person.click(list, {5, row * Font().getTextMetrics().height + 2});
  int selected[6];
  EXPECT_EQ(list.sendMessage(LB_GETSELCOUNT), 2);
  EXPECT_EQ(list.sendMessage(LB_GETSELITEMS, 6, param(selected)), 2);
  EXPECT_EQ(selected[0], 0);
  EXPECT_EQ(selected[1], 3);

  // The index -1 stands for all items.
  list.sendMessage(LB_SETSEL, /*select=*/true, -1);
  EXPECT_EQ(list.sendMessage(LB_GETSELCOUNT), 6);
}

}  // namespace
}  // namespace platform
