#include "platform/window/queue.h"

#include <chrono>
#include <deque>
#include <thread>

#include "platform/window/input.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

struct Waiting {
  unsigned time;
  std::variant<Message, KeyEvent, CharEvent, MouseEvent, WheelEvent, ActivateEvent> what;
};
std::deque<Waiting> waiting;
unsigned messageTime;
std::optional<int> quitCode;

using Milliseconds = std::int64_t;
constexpr Milliseconds never = std::numeric_limits<Milliseconds>::max();
constexpr unsigned shortestTimer = 10;

using TimerKey = std::pair<Param, int>;
constexpr TimerKey scrollBarKey{0, 0};

struct Timer {
  Milliseconds due;
  unsigned order;  // of two that are due at once the one set first comes first
  unsigned interval;
};
std::map<TimerKey, Timer> timers;
std::set<std::tuple<Milliseconds, unsigned, TimerKey>> timersByTime;

std::optional<Milliseconds> stoppedAt;  // for a Person

Milliseconds now() {
  using namespace std::chrono;
  return stoppedAt ? *stoppedAt : duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

void endTimer(TimerKey key) {
  const auto found = timers.find(key);
  if (found == timers.end()) return;
  timersByTime.erase({found->second.due, found->second.order, key});
  timers.erase(found);
}

void startTimer(TimerKey key, unsigned interval, Milliseconds due) {
  static unsigned order = 0;
  endTimer(key);
  timers[key] = {due, ++order, interval};
  timersByTime.insert({due, order, key});
}

Milliseconds nextTimer() { return timersByTime.empty() ? never : std::get<Milliseconds>(*timersByTime.begin()); }

void fireTimer() {
  const TimerKey key = std::get<TimerKey>(*timersByTime.begin());
  const Timer timer = timers[key];
  endTimer(key);
  if (key == scrollBarKey) return repeatScrollBar();
  const Milliseconds next = timer.due + timer.interval;
  startTimer(key, timer.interval, next > now() ? next : now() + timer.interval);  // one that comes late is not made up for
  Window(key.first).sendMessage(WM_TIMER, key.second);
}

void dispatch(const Message& message) { message.window.sendMessage(message.message, message.wParam, message.lParam); }

void handleFirst() {
  const Waiting first = std::move(waiting.front());
  waiting.pop_front();
  if (!std::holds_alternative<Message>(first.what)) messageTime = first.time;
  std::visit([](const auto& what) { dispatch(what); }, first.what);
}

void queue(auto what) { waiting.emplace_back(getTickCount()).what = std::move(what); }

void poll(int milliseconds) {
  if (!display()) return;
  if (const Window dragging = topLevelOf(getCapture()))
    display()->windowPainted(dragging, dragging.getClientRect());  // by a Dc it has had for long
  display()->poll(milliseconds);
}

}  // namespace

bool pumpWhile(const std::function<bool()>& wanted) {
  poll(0);
  std::set<Param> painted;
  const Milliseconds begun = now();
  while (!quitCode && wanted()) {
    if (!waiting.empty()) {
      handleFirst();
    } else if (!paintNext(painted)) {
      if (nextTimer() > begun) break;
      fireTimer();
    }
  }
  if (!painted.empty()) poll(0);
  return !quitCode;
}

bool pumpMessages() {
  return pumpWhile([] { return true; });
}

bool pumpMessagesUntilCharacter(int character) {
  const auto characterIsNext = [character] {
    if (waiting.empty()) return false;
    if (const auto* typed = std::get_if<CharEvent>(&waiting.front().what)) return int(typed->character) == character;
    const auto* posted = std::get_if<Message>(&waiting.front().what);
    return posted && posted->message == WM_CHAR && posted->wParam == character;
  };
  pumpWhile([&] { return !characterIsNext(); });
  if (!characterIsNext()) return false;

  waiting.pop_front();
  return true;
}

bool waitMessage(int milliseconds) {
  const Milliseconds end = milliseconds < 0 ? never : now() + milliseconds;
  while (true) {
    if (quitCode || !waiting.empty() || hasPendingPaint() || nextTimer() <= now()) return true;
    if (now() >= end) return false;
    const Milliseconds next = std::min(end, nextTimer());
    const int longest = next == never ? -1 : int(std::min<Milliseconds>(next - now(), std::numeric_limits<int>::max()));
    if (stoppedAt && next != never) {
      stoppedAt = next;
    } else if (display() && !stoppedAt) {
      poll(longest);
    } else if (next == never) {
      return false;
    } else {
      std::this_thread::sleep_for(std::chrono::milliseconds(longest));
    }
  }
}

void postQuitMessage(int code) { quitCode = code; }

int runMessages() {
  while (pumpMessages() && waitMessage()) {}
  return std::exchange(quitCode, std::nullopt).value_or(0);
}

unsigned getTickCount() { return unsigned(now()); }
unsigned getMessageTime() { return messageTime; }

void Window::postMessage(unsigned message, Param wParam, Param lParam) const {
  if (isWindow()) queue(Message{*this, message, wParam, lParam, getTickCount()});
}

void Window::setTimer(int id, unsigned milliseconds) const {
  if (!isWindow()) return;
  const unsigned interval = std::max(milliseconds, shortestTimer);
  startTimer({id_, id}, interval, now() + interval);
}

void Window::killTimer(int id) const { endTimer({id_, id}); }

void keyInput(int key, bool down, std::string_view characters) { queue(KeyEvent{key, down, std::string(characters)}); }
void mouseInput(Point screen, int button, bool down) { queue(MouseEvent{screen, button, down}); }
void wheelInput(int notches) { queue(WheelEvent{notches}); }
void activationInput(Window topLevel) { queue(ActivateEvent{topLevel}); }

void queueFirst(const CharEvent& event) { waiting.emplace_front(messageTime).what = event; }

void killTimers(Window window) {
  while (true) {
    const auto first = timers.lower_bound({window.id(), std::numeric_limits<int>::min()});
    if (first == timers.end() || first->first.first != window.id()) return;
    endTimer(first->first);
  }
}

void repeatScrollBarAfter(unsigned milliseconds) { startTimer(scrollBarKey, milliseconds, now() + milliseconds); }

void stopClock() { stoppedAt = now(); }
void startClock() { stoppedAt.reset(); }

void advanceClock(unsigned milliseconds) {
  const Milliseconds end = now() + milliseconds;
  while (pumpMessages() && nextTimer() <= end) stoppedAt = std::max(*stoppedAt, nextTimer());
  stoppedAt = std::max(*stoppedAt, end);
}

void clearQueue() {
  waiting.clear();
  quitCode.reset();
}

}  // namespace platform
