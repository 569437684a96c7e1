#include "app/notifications.h"

#include <unistd.h>

#include <cstdio>

#include "app/session.h"

namespace app {

namespace {

struct Notification {
  int code;
  const char* name;
  int arguments;
};
constexpr Notification notifications[] = {
    {0x100, "item changed", 3},
    {0x200, "item error", 3},
    {0x300, "retrieve starts", 0},
    {0x301, "retrieve ends", 1},
    {0x302, "row retrieved", 1},
    {0x400, "update starts", 0},
    {0x401, "update ends", 3},
    {0x500, "double-clicked", 4},
    {0x501, "clicked", 4},
    {0x600, "database error", 5},
    {0x700, "item focus changed", 2},
    {0x800, "row focus changed", 1},
    {0x801, "row chosen", 0},
    {0x802, "row focus changing", 2},
    {0x900, "tab out", 0},
    {0x901, "back-tab out", 0},
    {0x902, "up out", 0},
    {0x903, "down out", 0},
    {0x904, "enter pressed", 0},
    {0x905, "focus lost", 0},
    {0x906, "focus got", 0},
    {0x907, "mouse moved", 4},
    {0x909, "left button up", 2},
    {0x90A, "right button down", 4},
    {0x90B, "right button up", 4},
    {0x90C, "edit changed", 3},
    {0x90D, "scrolled across", 2},
    {0x90E, "scrolled down", 1},
    {0x90F, "statement", 5},
    {0x910, "resized", 3},
    {0x911, "moved", 0},
    {0x912, "system character", 0},
    {0x913, "print starts", 1},
    {0x914, "page prints", 2},
    {0x915, "print ends", 1},
    {0x916, "key down", 2},
    {0x917, "drop-down opens", 0},
    {0x919, "preview margin", 0},
    {0x920, "frame hit test", 0},
    {0x921, "frame right down", 0},
    {0x922, "status text", 1},
    {0x923, "frame left down", 0},
    {0x924, "frame double-click", 0},
    {0x925, "transaction missing", 0},
    {0x933, "button clicking", 2},
    {0x934, "button clicked", 3},
    {0x935, "object placed", 0},
    {0x936, "grid column resized", 0},
};

constexpr int retrieveEnds = 0x301, rowRetrieved = 0x302, databaseError = 0x600, pagePrints = 0x914, printEnds = 0x915;

bool isPrinting = false;
std::string error;
const bool isWatched = isatty(STDERR_FILENO);

std::string argumentText(VnWindow window, int slot) {
  const char* const text = vnGetEventText(window, slot);
  return text ? '"' + toUtf8(text) + '"' : std::to_string(vnGetEventArg(window, slot));
}

void print(VnWindow window, int code) {
  for (const Notification& known : notifications) {
    if (known.code != code) continue;
    std::string line = known.name;
    for (int slot = 0; slot < known.arguments; slot++) line += (slot ? ", " : ": ") + argumentText(window, slot);
    fprintf(stderr, "%s\n", line.c_str());
  }
}

void showProgress(VnWindow window, int code) {
  const auto number = long(vnGetEventArg(window, 0));
  constexpr int rowsBetween = 1000;
  if (code == rowRetrieved && number % rowsBetween == 0) fprintf(stderr, "\r%ld rows", number);
  if (code == pagePrints) fprintf(stderr, "\rPage %ld", number);
  if (code == retrieveEnds || code == printEnds) fprintf(stderr, "\r\033[K");
}

std::string withoutEmptyLines(std::string text) {
  std::erase(text, '\r');
  const auto isSecondOfTwo = [](char before, char after) { return before == '\n' && after == '\n'; };
  text.erase(std::unique(text.begin(), text.end(), isSecondOfTwo), text.end());
  return text;
}

void hear(VnWindow window, int code) {
  if (isPrinting) {
    print(window, code);
  } else if (isWatched) {
    showProgress(window, code);
  }
  if (code != databaseError) return;
  error = withoutEmptyLines(toUtf8(vnGetEventText(window, 1)));
  constexpr int dealtWith = 1;
  vnSetRC(window, dealtWith);
}

}  // namespace

void listen(VnWindow window) { vnSendMessage(window, VNM_CALLBACK, 0, reinterpret_cast<VnParam>(hear)); }

void printNotifications() { isPrinting = true; }

std::string takeError() { return std::exchange(error, ""); }

}  // namespace app
