// What a user does all the time, in large forms and long lists: moving the mouse, and choosing the next entry with an arrow key.
#include <string>

#include "bench/bench.h"
#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace {

using namespace platform;

Window openWindow(const std::string& definition) {
  const Window window(
      vnCreateWindow(0, "", WS_VISIBLE | WS_POPUP, 0, 0, 850, 700, 0, 0, 0, vnCompile(definition.c_str(), nullptr, nullptr, 0)));
  window.setFocus();
  window.updateWindow();
  return window;
}

// The pointer is on the first text, which is found last. All of them grow with their content.
template <int textCount>
void moveMouse(benchmark::State& state) {
  std::string texts;
  for (int number = 0; number < textCount; number++) {
    texts += "column(band=detail id=1 height.autosize=yes x='" + std::to_string(number % 20 * 40) + "' y='" +
             std::to_string(number / 20 * 30) + "' width='38' height='11') ";
  }
  const Window window =
      openWindow("release 8; vantile(units=1) detail(height=650) table(column=(type=char(200) name=note dbname='note')) " + texts +
                 "data('A remark of several lines')");
  for (auto _ : state) {
    window.sendMessage(WM_SETCURSOR, window.id(), makeParam(HTCLIENT, WM_MOUSEMOVE));
    window.sendMessage(WM_MOUSEMOVE, 0, makeParam(5, 5));
  }
  window.destroyWindow();
}

template <int entryCount>
void chooseNextEntry(benchmark::State& state) {
  std::string values;
  for (int number = 1; number <= entryCount; number++) values += "Entry " + std::to_string(number) + "~t" + std::to_string(number) + "/";
  const Window window =
      openWindow("release 8; vantile(units=1) detail(height=20) table(column=(type=long name=a dbname='a' values='" + values +
                 "')) column(band=detail id=1 tabsequence=10 x='0' y='0' width='100' height='18' ddlb.limit=0) data(1)");
  bool isDown = true;
  for (auto _ : state) {
    Window(window.sendMessage(VNM_GETEDITWINDOW)).sendMessage(WM_KEYDOWN, isDown ? VK_DOWN : VK_UP);
    isDown = !isDown;
  }
  window.destroyWindow();
}

const Compare moving({"move the mouse over 400 texts that grow", "40 texts", 25, moveMouse<400>, moveMouse<40>});
const Compare choosing({"an arrow key in a list of 10,000 entries", "1,000 entries", 25, chooseNextEntry<10'000>, chooseNextEntry<1'000>});

}  // namespace
