#include "platform/screen/screen.h"

#include <SDL.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <chrono>
#include <clocale>
#include <cstdlib>
#include <functional>
#include <future>
#include <optional>
#include <string>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/device.h"
#include "platform/screen/testing/xserver.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"
#include "platform/window/window.h"

namespace platform {
namespace {

// Dispatches messages until the condition holds. Returns false if it does not within a time that suffices even on a slow machine.
bool eventually(const std::function<bool()>& condition) {
  constexpr unsigned timeout = 10000;
  constexpr int checkInterval = 20;
  const unsigned startTime = getTickCount();
  while (pumpMessages() && getTickCount() - startTime < timeout) {
    if (condition()) return true;
    waitMessage(checkInterval);
  }
  return false;
}

constexpr int formEditId = 1;
constexpr int formListId = 2;
std::function<void()> onFormTimer;

// The form's list box fills the space below its edit.
Param formProc(Window form, unsigned message, Param wParam, Param lParam) {
  if (message == WM_TIMER) onFormTimer();
  if (message == WM_SIZE) form.getDlgItem(formListId).moveWindow(10, 40, loWord(lParam) - 20, hiWord(lParam) - 50);
  return defWindowProc(form, message, wParam, lParam);
}

Window addFormControl(Window form, const char* className, unsigned style, int id) {
  return createWindow({.className = className,
                       .style = style | WS_CHILD | WS_VISIBLE | WS_BORDER,
                       .x = 10,
                       .y = 10,
                       .width = 200,
                       .height = 22,
                       .parent = form,
                       .id = id});
}

// Opens the screen on a private X server, and prepares a hidden form with the title "Orders".
struct RealScreen : testing::Test {
  void SetUp() override {
    ASSERT_TRUE(server) << "Xvfb does not start";
    ASSERT_TRUE(openScreen());
    registerControls();
    registerClass({.name = "form", .style = CS_HREDRAW | CS_VREDRAW, .proc = formProc, .background = Brush(0xF0F0F0)});
    form = createWindow(
        {.className = "form", .text = "Orders", .style = WS_CAPTION | WS_THICKFRAME, .x = 20, .y = 30, .width = 300, .height = 200});
  }

  void TearDown() override {
    form.destroyWindow();
    closeScreen();
  }

  // Returns the text that another program gets from this one.
  std::string pasteElsewhere() const {
    std::future<std::string> text = std::async(std::launch::async, [&] { return server.pasteInOtherProgram(); });
    eventually([&] { return text.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
    return text.get();
  }

  XServer server;
  Window form;
};

TEST_F(RealScreen, ShowsWindowsAndDeliversInput) {
  EXPECT_EQ(screenDevice().horzRes, XServer::screenSize.cx);
  const Window edit = addFormControl(form, "edit", 0, formEditId);
  const Window list = addFormControl(form, "listbox", WS_VSCROLL, formListId);
  for (int line = 0; line < 100; line++) list.sendMessage(LB_ADDSTRING, 0, param(("Line " + std::to_string(line)).c_str()));
  form.moveWindow(20, 30, 310, 200);  // The new size makes the form position the list.
  edit.setFocus();
  form.showWindow(SW_SHOW);

  ASSERT_TRUE(eventually([&] { return server.focusWindow("Orders"); }));
  EXPECT_TRUE(eventually([&] { return getActiveWindow() == form; }));
  EXPECT_FALSE(server.turnsEffectsOff());
  server.addMonitor({0, 0, 400, 300});
  EXPECT_EQ(monitorAt(form.getWindowRect()), (Rect{0, 0, 400, 300}));
  server.typeWithAltGr("ty");
  server.pressRightAlt();
  EXPECT_TRUE(eventually([&] { return getKeyState(VK_MENU) < 0; }));
  server.type("s");  // An access key types nothing.
  server.releaseRightAltAsAltGr();
  server.type("ped");
  EXPECT_TRUE(eventually([&] { return edit.getWindowText() == "typed"; })) << edit.getWindowText();

  server.click({30, 60}, XServer::leftButton);
  EXPECT_TRUE(eventually([&] { return list.sendMessage(LB_GETCURSEL) >= 0; }));
  EXPECT_EQ(getFocus(), list);
  server.click({30, 60}, XServer::wheelDown);
  EXPECT_TRUE(eventually([&] { return list.sendMessage(LB_GETTOPINDEX) == 3; }));

  server.resize(400, 350);
  EXPECT_TRUE(eventually([&] { return form.getClientRect() == Rect{0, 0, 400, 350}; }));
  EXPECT_EQ(list.getWindowRect().height(), 300);
  EXPECT_TRUE(eventually([&] { return server.countDifferentPixels(form.picture()) == 0; })) << server.countDifferentPixels(form.picture());

  // The form's timer keeps running while the message box is open, so it can answer the box.
  onFormTimer = [&] {
    if (server.focusWindow("Question")) server.type("y");
  };
  form.setTimer(1, 50);
  EXPECT_EQ(messageBox(form, "Go on?", "Question", MB_YESNO | MB_DEFBUTTON2), IDYES);
  form.killTimer(1);

  ASSERT_TRUE(server.focusWindow("Orders"));
  server.requestClose();
  EXPECT_TRUE(eventually([&] { return !form.isWindow(); }));
}

TEST_F(RealScreen, TheEnlargementIsRoundedToAQuarter) {
  const struct {
    int dpi;
    int screenWidth;
  } cases[] = {{100, 900}, {118, 720}, {144, 600}, {400, 300}};
  for (const auto& [dpi, screenWidth] : cases) {
    closeScreen();
    server.setDpi(dpi);
    ASSERT_TRUE(openScreen());
    EXPECT_EQ(getSystemMetrics(SM_CXSCREEN), screenWidth) << dpi;
  }
}

TEST_F(RealScreen, WindowsAreTwiceAsLargeOnADesktopAt200Percent) {
  closeScreen();
  server.setDpi(192);
  ASSERT_TRUE(openScreen());
  EXPECT_EQ(getSystemMetrics(SM_CXSCREEN), XServer::screenSize.cx / 2);

  const Window list = addFormControl(form, "listbox", 0, formListId);
  for (int line = 0; line < 100; line++) list.sendMessage(LB_ADDSTRING, 0, param(("Line " + std::to_string(line)).c_str()));
  form.moveWindow(20, 30, 300, 210);
  form.showWindow(SW_SHOW);
  ASSERT_TRUE(eventually([&] { return server.focusWindow("Orders"); }));
  EXPECT_EQ(server.windowSize(), (Size{600, 420}));

  const int lastPixelOfLine4 = 2 * (40 + 1 + 5 * int(list.sendMessage(LB_GETITEMHEIGHT))) - 1;
  server.click({2 * 30, lastPixelOfLine4}, XServer::leftButton);
  EXPECT_TRUE(eventually([&] { return list.sendMessage(LB_GETCURSEL) == 4; })) << list.sendMessage(LB_GETCURSEL);

  // Half of the last column and row is beyond the edge.
  server.resize(501, 333);
  EXPECT_TRUE(eventually([&] { return form.getClientRect() == Rect{0, 0, 251, 167}; }));
}

TEST_F(RealScreen, SharesTheClipboardWithOtherPrograms) {
  const Window edit = addFormControl(form, "edit", ES_MULTILINE, formEditId);
  form.showWindow(SW_SHOW);
  const auto paste = [&] {
    edit.setWindowText("");
    edit.sendMessage(WM_PASTE);
    return edit.getWindowText();
  };

  // No event announces these two copies, because this process does not own the clipboard.
  ASSERT_TRUE(server.copyInOtherProgram("first"));
  EXPECT_TRUE(eventually([&] { return paste() == "first"; })) << paste();
  ASSERT_TRUE(server.copyInOtherProgram("Grüße\naus Graz"));
  EXPECT_TRUE(eventually([&] {
    return paste() ==
           "Gr\xFC\xDF"
           "e\r\naus Graz";
  })) << paste();

  // Our own formats survive being read, and other programs get the text in their convention.
  setClipboardData({{CF_TEXT, "\xE4\r\nb"}, {CF_DIB, "picture"}});
  EXPECT_EQ(getClipboardData(CF_DIB), "picture");
  EXPECT_EQ(pasteElsewhere(), "ä\nb");

  ASSERT_TRUE(server.copyInOtherProgram("last"));
  EXPECT_TRUE(eventually([&] { return paste() == "last"; })) << paste();
  EXPECT_EQ(getClipboardData(CF_DIB), std::nullopt);
}

// A line break in quotes is part of an item, which would otherwise have another value afterwards.
TEST_F(RealScreen, RowsPassThroughTheClipboardUnchanged) {
  const std::string copied = "1\t\"a\nb\"\tc\n2\t\"a\r\nb\rc\"\td\n";
  ASSERT_TRUE(server.copyInOtherProgram(copied));
  EXPECT_TRUE(eventually([&] { return getClipboardData(CF_TEXT) == copied; })) << getClipboardData(CF_TEXT).value_or("");

  const std::string rows = "3\" pipe\t\"a\r\nb\"\r\n\"\"\"a\"\"\r\nb\"\t\"c\nd\re\"\r\n";
  setClipboardRows(rows);
  EXPECT_EQ(getClipboardData(CF_TEXT), rows);
  EXPECT_EQ(pasteElsewhere(), "3\" pipe\t\"a\r\nb\"\n\"\"\"a\"\"\r\nb\"\t\"c\nd\re\"\n");
}

// The owner of the clipboard sends such a text in pieces.
TEST_F(RealScreen, PastesLargeTextsOfOtherPrograms) {
  std::string text;
  while (text.size() < 3'000'000) text += std::to_string(text.size()) + "\t";
  ASSERT_TRUE(server.copyInOtherProgram(text));
  EXPECT_TRUE(eventually([&] { return getClipboardData(CF_TEXT) == text; })) << getClipboardData(CF_TEXT).value_or("").size();

  // A picture that this program copies replaces the text.
  setClipboardData({{CF_DIB, "picture"}});
  EXPECT_EQ(getClipboardData(CF_TEXT), std::nullopt);
  EXPECT_EQ(getClipboardData(CF_DIB), "picture");
}

// Otherwise the user would type into a window that may be covered.
TEST_F(RealScreen, TheWindowThatGetsTheKeyboardComesToTheFront) {
  const Window parts = createWindow({.className = "form", .text = "Parts", .style = WS_CAPTION, .width = 300, .height = 200});
  form.showWindow(SW_SHOW);
  ASSERT_TRUE(eventually([&] { return server.focusWindow("Orders"); }));
  parts.showWindow(SW_SHOW);
  ASSERT_TRUE(eventually([&] { return server.focusWindow("Parts"); }));
  ASSERT_TRUE(eventually([&] { return getActiveWindow() == parts; }));

  form.setFocus();
  EXPECT_TRUE(eventually([&] { return server.focusedTitle() == "Orders"; })) << server.focusedTitle();

  // A program can ask before it goes to the other window.
  onFormTimer = [&] {
    if (server.focusWindow("Question")) server.type("y");
  };
  form.setTimer(1, 50);
  EXPECT_EQ(messageBox(form, "Go on?", "Question", MB_YESNO), IDYES);
  form.killTimer(1);
  parts.setFocus();
  EXPECT_TRUE(eventually([&] { return server.focusedTitle() == "Parts"; })) << server.focusedTitle();
  parts.destroyWindow();
}

// Xlib learns the letters of dead keys from the locale. The environment may name one that is missing, too small or unknown to Xlib.
TEST_F(RealScreen, DeadKeysGiveTheSameLettersInEveryLocale) {
  ASSERT_EQ(system("localedef -i hsb_DE -f UTF-8 \"$HOME/hsb_DE.UTF-8\" && localedef -i de_DE -f ISO-8859-1 \"$HOME/de_DE\""), 0)
      << "the package 'locales' is needed";
  const char* const languageBefore = std::getenv("LANG");
  const std::string language = languageBefore ? languageBefore : "";
  setenv("LOCPATH", std::getenv("HOME"), /*overwrite=*/1);
  const Window edit = addFormControl(form, "edit", 0, formEditId);
  edit.setFocus();
  form.showWindow(SW_SHOW);

  const struct {
    const char* language;
    const char* paper;
    const char* reason;
  } cases[] = {
      {"C.UTF-8", "C.UTF-8", "This locale has all letters."}, {"C.UTF-8", "cs_CZ.UTF-8", "The locale for paper is not installed."},
      {"cs_CZ.UTF-8", "", "The locale is not installed."},    {"", "", "There is no locale."},
      {"hsb_DE.UTF-8", "", "The locale is unknown to Xlib."}, {"de_DE", "", "The locale has only the letters of Western Europe."},
  };
  for (const auto& [lang, paper, reason] : cases) {
    closeScreen();
    setenv("LANG", lang, 1);
    setenv("LC_PAPER", paper, 1);
    ASSERT_TRUE(openScreen());
    EXPECT_EQ(std::getenv("LC_ALL"), nullptr) << reason;
    EXPECT_STREQ(std::setlocale(LC_ALL, nullptr), "C") << reason;

    edit.setWindowText("");
    ASSERT_TRUE(eventually([&] { return server.focusWindow("Orders"); }));
    ASSERT_TRUE(eventually([&] { return getActiveWindow() == form; }));
    server.typeWithCaron('s');
    server.typeWithCaron('z');
    server.type("x");
    EXPECT_TRUE(eventually([&] { return edit.getWindowText().ends_with("x"); })) << reason;
    EXPECT_EQ(edit.getWindowText(), "\x9A\x9Ex") << reason;
  }
  setenv("LANG", language.c_str(), 1);
  unsetenv("LOCPATH");
}

// SDL sends messages to the active window on a second connection, and such a message can arrive after the window has been closed.
TEST_F(RealScreen, SurvivesRequestsForClosedWindows) {
  form.showWindow(SW_SHOW);
  ASSERT_TRUE(eventually([&] { return server.focusWindow("Orders"); }));
  form.destroyWindow();
  ASSERT_TRUE(eventually([&] { return !server.focusWindow("Orders"); }));

  server.resize(400, 350);
  EXPECT_FALSE(server.focusWindow("Orders"));
}

// A program opens thousands of windows, lists and message boxes a day, and the server would grow with each of them.
TEST_F(RealScreen, AClosedWindowLeavesNoColormapBehind) {
  form.showWindow(SW_SHOW);
  ASSERT_TRUE(eventually([&] { return server.focusWindow("Orders"); }));
  const unsigned long colormap = server.colormap();
  ASSERT_TRUE(server.hasColormap(colormap));
  form.destroyWindow();
  EXPECT_TRUE(eventually([&] { return !server.hasColormap(colormap); }));
}

TEST_F(RealScreen, AWindowClosesAfterTheApplicationHasEndedSdl) {
  form.showWindow(SW_SHOW);
  ASSERT_TRUE(eventually([&] { return server.focusWindow("Orders"); }));
  SDL_Quit();
  form.destroyWindow();
  EXPECT_FALSE(form.isWindow());
}

TEST(Screen, DoesNotOpenWithoutADisplay) {
  for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
  EXPECT_FALSE(openScreen());

  setenv("DISPLAY", ":65000", /*overwrite=*/1);
  EXPECT_FALSE(openScreen()) << "There is no server with this number.";
  unsetenv("DISPLAY");
  closeScreen();
}

}  // namespace
}  // namespace platform
