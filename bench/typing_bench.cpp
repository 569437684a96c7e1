// Typing into the middle of a rich text of a thousand pages, with the repaint after each key.
#include <string>

#include "bench/bench.h"
#include "bench/longtext.h"
#include "platform/window/queue.h"
#include "richtext/protocol.h"

namespace {

constexpr int paragraphsOfTwoPages = paragraphsOfThousandPages / 500;

// Returns a window whose view is full of text, with the caret within a word halfway through the document.
platform::Window openTextWindow(int paragraphs) {
  namespace msg = richtext::msg;
  const unsigned style = platform::WS_POPUP | platform::WS_VISIBLE | platform::WS_VSCROLL | richtext::keepsUndo;
  const platform::Window window = platform::createWindow({.className = richtext::engineClass, .style = style, .width = 800, .height = 600});

  // Both documents have the same paragraphs around the caret.
  std::string text;
  for (int number = 0; number < paragraphs; number++) text += longTextParagraph(number - paragraphs / 2) + "\r\n";
  text[text.size() / 2 + 100] = '#';
  send(window, msg::insertText, 0, text.c_str());
  send(window, msg::find, richtext::newSearch, "#");
  send(window, msg::keyDown, platform::VK_RIGHT);
  window.setFocus();
  platform::pumpMessages();
  return window;
}

void pressAndRepaint(platform::Window window, int key, char character) {
  window.sendMessage(platform::WM_KEYDOWN, key);
  window.sendMessage(platform::WM_CHAR, character);
  window.sendMessage(platform::WM_KEYUP, key);
  platform::pumpMessages();
}

template <int paragraphs>
void typeAndErase(benchmark::State& state) {
  const platform::Window window = openTextWindow(paragraphs);
  for (auto _ : state) {
    pressAndRepaint(window, 'X', 'x');
    pressAndRepaint(window, platform::VK_BACK, '\b');
  }
  window.destroyWindow();
}

const Compare typing({"rich text: a key with its repaint in 1,000 pages", "the same in two pages", 1.5,
                      typeAndErase<paragraphsOfThousandPages>, typeAndErase<paragraphsOfTwoPages>});

}  // namespace
