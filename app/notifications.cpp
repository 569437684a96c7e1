#include "app/notifications.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <optional>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"

namespace app {

namespace {

// How --notifications logs a notification.
struct LogFormat {
  VnNotice notice;
  const char* label;
  int argumentCount;
};
constexpr LogFormat logFormats[] = {
    {VNN_ITEMCHANGED, "item changed", 3},
    {VNN_ITEMERROR, "item error", 3},
    {VNN_RETRIEVESTART, "retrieve starts", 0},
    {VNN_RETRIEVEEND, "retrieve ends", 1},
    {VNN_RETRIEVEROW, "row retrieved", 1},
    {VNN_UPDATESTART, "update starts", 0},
    {VNN_UPDATEEND, "update ends", 3},
    {VNN_DOUBLECLICKED, "double-clicked", 4},
    {VNN_CLICKED, "clicked", 4},
    {VNN_RIGHTDOUBLECLICKED, "right double-clicked", 4},
    {VNN_DATABASEERROR, "database error", 5},
    {VNN_ITEMFOCUSCHANGED, "item focus changed", 2},
    {VNN_ROWFOCUSCHANGED, "row focus changed", 1},
    {VNN_ROWCHOSEN, "row chosen", 0},
    {VNN_ROWFOCUSCHANGING, "row focus changing", 2},
    {VNN_TABOUT, "tab out", 0},
    {VNN_BACKTABOUT, "back-tab out", 0},
    {VNN_UPOUT, "up out", 0},
    {VNN_DOWNOUT, "down out", 0},
    {VNN_ENTER, "enter pressed", 0},
    {VNN_KILLFOCUS, "focus lost", 0},
    {VNN_SETFOCUS, "focus got", 0},
    {VNN_MOUSEMOVE, "mouse moved", 4},
    {VNN_LEFTBUTTONUP, "left button up", 2},
    {VNN_RIGHTBUTTONDOWN, "right button down", 4},
    {VNN_RIGHTBUTTONUP, "right button up", 4},
    {VNN_EDITCHANGED, "edit changed", 3},
    {VNN_HSCROLL, "scrolled across", 2},
    {VNN_VSCROLL, "scrolled down", 1},
    {VNN_SQLPREVIEW, "statement", 5},
    {VNN_RESIZED, "resized", 3},
    {VNN_MOVED, "moved", 0},
    {VNN_SYSCHAR, "system character", 0},
    {VNN_PRINTSTART, "print starts", 1},
    {VNN_PRINTPAGE, "page prints", 2},
    {VNN_PRINTEND, "print ends", 1},
    {VNN_KEYDOWN, "key down", 2},
    {VNN_DROPDOWN, "drop-down opens", 0},
    {VNN_PRINTMARGINCHANGED, "preview margin", 0},
    {VNN_NCHITTEST, "frame hit test", 0},
    {VNN_NCRBUTTONDOWN, "frame right down", 0},
    {VNN_STATUSTEXT, "status text", 1},
    {VNN_NCLBUTTONDOWN, "frame left down", 0},
    {VNN_NCLBUTTONDBLCLK, "frame double-click", 0},
    {VNN_NOTRANSACTION, "transaction missing", 0},
    {VNN_BUTTONCLICKING, "button clicking", 2},
    {VNN_BUTTONCLICKED, "button clicked", 3},
    {VNN_OBJECTPLACED, "object placed", 0},
    {VNN_GRIDCOLUMNRESIZED, "grid column resized", 0},
    {VNN_GRAPHCREATED, "graph created", 0},
    {VNN_HTMLACTION, "action posted", 1},
};

const bool isOnTerminal = isatty(STDERR_FILENO);
bool isLogging = false;
std::string databaseError;
std::string missingPart;
std::function<void(int)> listener;
std::function<void()> connector;
std::optional<Failure> connectionFailure;

std::string argumentText(VnWindow window, int index) {
  const char* const text = vnGetEventText(window, index);
  return text ? '"' + toUtf8(text) + '"' : std::to_string(vnGetEventArg(window, index));
}

void logNotification(VnWindow window, int notice) {
  const auto format = std::ranges::find(logFormats, VnNotice(notice), &LogFormat::notice);
  if (format == std::end(logFormats)) return;

  std::string line = format->label;
  for (int index = 0; index < format->argumentCount; index++) line += (index ? ", " : ": ") + argumentText(window, index);
  std::fprintf(stderr, "%s\n", line.c_str());
}

void showProgress(VnWindow window, int notice) {
  constexpr long rowsPerUpdate = 1000;
  constexpr const char* eraseLine = "\r\033[K";
  const auto number = long(vnGetEventArg(window, 0));
  if (notice == VNN_RETRIEVEROW && number % rowsPerUpdate == 0) std::fprintf(stderr, "\r%ld rows", number);
  if (notice == VNN_PRINTPAGE) std::fprintf(stderr, "\rPage %ld", number);
  if (notice == VNN_RETRIEVEEND || notice == VNN_PRINTEND) std::fputs(eraseLine, stderr);
}

std::string withoutEmptyLines(std::string text) {
  std::erase(text, '\r');
  const auto areLineBreaks = [](char first, char second) { return first == '\n' && second == '\n'; };
  text.erase(std::unique(text.begin(), text.end(), areLineBreaks), text.end());
  return text;
}

void collectDatabaseError(VnWindow window) {
  constexpr int errorTextIndex = 1;
  constexpr int suppressMessageBox = 1;
  databaseError = withoutEmptyLines(toUtf8(vnGetEventText(window, errorTextIndex)));
  vnSetRC(window, suppressMessageBox);
}

// The engine itself tells the user.
void noteMissingPart(VnWindow window) {
  constexpr int errorTextIndex = 1;
  missingPart = withoutEmptyLines(toUtf8(vnGetEventText(window, errorTextIndex)));
}

// An exception must not pass through the library.
void connectOnDemand() {
  try {
    connector();
  } catch (const Failure& failure) {
    connectionFailure = failure;
  }
}

void onNotification(VnWindow window, int notice) {
  if (isLogging) {
    logNotification(window, notice);
  } else if (isOnTerminal) {
    showProgress(window, notice);
  }
  if (notice == VNN_DATABASEERROR && vnGetEventArg(window, 0) == VNE_INCOMPLETE) return noteMissingPart(window);
  if (notice == VNN_DATABASEERROR) collectDatabaseError(window);
  if (notice == VNN_NOTRANSACTION) connectOnDemand();
  if (listener) listener(notice);
}

}  // namespace

void watchNotifications(VnWindow window, std::function<void()> connect) {
  connector = std::move(connect);
  vnSendMessage(window, VNM_CALLBACK, 0, reinterpret_cast<VnParam>(onNotification));
}

void requireConnection() {
  if (const std::optional<Failure> failure = std::exchange(connectionFailure, std::nullopt)) throw *failure;
}

void logNotifications() { isLogging = true; }

void setNotificationListener(std::function<void(int notice)> newListener) { listener = std::move(newListener); }

std::string takeDatabaseError() { return std::exchange(databaseError, ""); }

void forgetMissingPart() { missingPart.clear(); }

bool isPartMissing() { return !missingPart.empty(); }

void requireAllParts() {
  if (isPartMissing()) throw Failure{"the result is incomplete: " + missingPart, "Correct the definition or its SELECT."};
}

}  // namespace app
