#pragma once
// Drives a real browser for tests: Chromium without a screen, through chromedriver.
//
//   Browser browser;
//   browser.open("http://127.0.0.1:8080/");
//   browser.click("input[name=price]");
//   browser.type("12.50" + Keys::tab);
//   EXPECT_EQ(browser.acceptAlert(), "The price is too high.");
//   EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
//
// All texts are UTF-8. Every function throws std::runtime_error if the browser reports an error or takes longer than the time limit, which
// fails the test.
//
// Starting the program takes much longer than a usual test. Therefore the next Browser of the process uses the same program again, with a
// new window and without the cookies of the last one.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Keys that Browser::type accepts among ordinary characters.
struct Keys {
  static inline const std::string tab = "\uE004";
  static inline const std::string enter = "\uE007";
  static inline const std::string escape = "\uE00C";
  static inline const std::string space = "\uE00D";
  static inline const std::string pageUp = "\uE00E";
  static inline const std::string pageDown = "\uE00F";
  static inline const std::string end = "\uE010";
  static inline const std::string left = "\uE012";
  static inline const std::string up = "\uE013";
  static inline const std::string right = "\uE014";
  static inline const std::string down = "\uE015";
  static inline const std::string remove = "\uE017";

  // Modifiers are held until they occur again or the text ends.
  static inline const std::string shift = "\uE008";
  static inline const std::string control = "\uE009";

  static inline const std::string selectAll = control + "a" + control;
};

class Browser {
 public:
  Browser();
  ~Browser();

  // These wait until the page is loaded. `openText` shows an HTML text as a page of its own.
  void open(const std::string& address);
  void openText(std::string_view html);
  void goBack();

  // Clicks the middle of the first element that the CSS selector finds.
  void click(const std::string& selector);

  // Presses the mouse button inside the element and moves the mouse before releasing it. Both places are pixels from the left edge. Two
  // times at one place are a double click.
  void drag(const std::string& selector, int from, int to, int times = 1);

  // Types into the element that has the focus.
  void type(const std::string& text);

  // Runs the body of a function. Returns its result if that is a text, otherwise as JSON: "12", "true", "null" or "[1,2]".
  std::string run(const std::string& functionBody);

  // Waits until a script expression is true.
  void waitFor(const std::string& condition);

  // Whether a message box of the page is open. While it is, only this function and acceptAlert() can be called.
  bool hasAlert();

  // Waits for a message box, closes it with OK and returns its text.
  std::string acceptAlert();

  // The script errors, and the requests that failed, since the last call.
  std::vector<std::string> consoleErrors();

  // Writes what the window shows to a PNG file.
  void savePicture(const std::string& file);

 private:
  struct Session;
  std::unique_ptr<Session> session_;
};

}  // namespace platform
