#include "platform/window/queue.h"

#include <algorithm>
#include <chrono>
#include <compare>
#include <csignal>
#include <cstdint>
#include <deque>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <variant>
#include <vector>

#include "platform/window/events.h"
#include "platform/window/idletask.h"
#include "platform/window/input.h"
#include "platform/window/typeahead.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

// ---- The clock

using Milliseconds = std::int64_t;
constexpr Milliseconds never = std::numeric_limits<Milliseconds>::max();

// This holds the simulated time while the clock is stopped.
std::optional<Milliseconds> stoppedTime;

Milliseconds now() {
  if (stoppedTime) return *stoppedTime;
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// ---- Timers

constexpr unsigned minTimerInterval = 10;

struct TimerKey {
  Param windowId;
  int timerId;
  auto operator<=>(const TimerKey&) const = default;
};

// The timer that repeats the request of a held scroll bar belongs to no window.
constexpr TimerKey scrollBarRepeatTimer{0, 0};

// Of two timers that expire at the same time, the timer that was scheduled first fires first.
struct Expiry {
  Milliseconds time;
  std::uint64_t sequence;
  auto operator<=>(const Expiry&) const = default;
};

struct Timer {
  Expiry expiry;
  unsigned interval;
};

// Each running timer is in both maps.
std::map<TimerKey, Timer> timers;
std::map<Expiry, TimerKey> timersByExpiry;

void cancelTimer(TimerKey key) {
  const auto found = timers.find(key);
  if (found == timers.end()) return;
  timersByExpiry.erase(found->second.expiry);
  timers.erase(found);
}

void scheduleTimer(TimerKey key, unsigned interval, Milliseconds time) {
  static std::uint64_t nextSequence = 0;
  cancelTimer(key);
  const Expiry expiry{time, nextSequence++};
  timers[key] = {expiry, interval};
  timersByExpiry[expiry] = key;
}

Milliseconds nextTimerTime() { return timersByExpiry.empty() ? never : timersByExpiry.begin()->first.time; }

void fireNextTimer() {
  const TimerKey key = timersByExpiry.begin()->second;
  if (key == scrollBarRepeatTimer) {
    cancelTimer(key);
    return repeatScrollBar();
  }

  // A timer keeps its rhythm, but ticks that were missed altogether are skipped.
  const Timer timer = timers[key];
  const Milliseconds nextTick = timer.expiry.time + timer.interval;
  scheduleTimer(key, timer.interval, nextTick > now() ? nextTick : now() + timer.interval);
  Window(key.windowId).sendMessage(WM_TIMER, key.timerId);
}

// ---- Idle tasks

struct IdleTask {
  std::function<void()> run;
  unsigned interval;
  Milliseconds nextTime;
};
std::vector<IdleTask> idleTasks;

Milliseconds nextIdleTaskTime() {
  Milliseconds earliest = never;
  for (const IdleTask& task : idleTasks) earliest = std::min(earliest, task.nextTime);
  return earliest;
}

void runIdleTasks() {
  for (IdleTask& task : idleTasks) {
    if (task.nextTime > now()) continue;
    task.nextTime = now() + task.interval;
    task.run();
  }
}

// ---- The queue

bool answersInput = false;

struct QueueEntry {
  unsigned time;
  std::variant<Message, KeyEvent, CharEvent, MouseEvent, WheelEvent, ActivateEvent> event;

  // Whether a posted message belongs to the answer to the user's input.
  bool followsInput = answersInput;
};

std::deque<QueueEntry> messageQueue;
unsigned lastInputTime = 0;

// This is set from postQuitMessage until runMessages returns or cancelQuitMessage is called.
std::optional<int> pendingExitCode;

// This is set from requestQuit until runMessages returns. Opening another window does not revoke such a request.
volatile std::sig_atomic_t isQuitRequested = 0;

bool isQuitting() { return pendingExitCode || isQuitRequested; }

template <class Event>
void enqueue(Event event) {
  messageQueue.emplace_back(getTickCount()).event = std::move(event);
}

void dispatch(const Message& message) { message.window.sendMessage(message.message, message.wParam, message.lParam); }

bool isCloseRequest(const QueueEntry& entry) {
  const auto* const posted = std::get_if<Message>(&entry.event);
  return posted && posted->message == WM_CLOSE;
}

void dispatchEntry(std::deque<QueueEntry>::iterator position) {
  const QueueEntry entry = std::move(*position);
  messageQueue.erase(position);
  const bool isInput = !std::holds_alternative<Message>(entry.event);
  if (isInput) lastInputTime = entry.time;

  const AnsweringInput scope(isInput ? !std::holds_alternative<ActivateEvent>(entry.event) : entry.followsInput);
  std::visit([](const auto& event) { dispatch(event); }, entry.event);
}

bool isNextEntryCharacter(int character) {
  if (messageQueue.empty()) return false;
  const auto& event = messageQueue.front().event;
  if (const auto* typed = std::get_if<CharEvent>(&event)) return typed->character == character;
  const auto* posted = std::get_if<Message>(&event);
  return posted && posted->message == WM_CHAR && posted->wParam == character;
}

std::optional<Message> previewEntry(const QueueEntry& entry) {
  if (const auto* posted = std::get_if<Message>(&entry.event)) return *posted;

  std::optional<Message> message;
  if (const auto* key = std::get_if<KeyEvent>(&entry.event)) message = preview(*key);
  if (const auto* character = std::get_if<CharEvent>(&entry.event)) message = preview(*character);
  if (const auto* mouse = std::get_if<MouseEvent>(&entry.event)) message = preview(*mouse);
  if (const auto* wheel = std::get_if<WheelEvent>(&entry.event)) message = preview(*wheel);
  if (message) message->time = entry.time;
  return message;
}

// Returns whether the entry is the press of a key that types or moves, and not one with which the user stops or controls the program.
bool isTypedKey(const QueueEntry& entry) {
  const auto* const key = std::get_if<KeyEvent>(&entry.event);
  if (!key || !key->down) return false;

  constexpr int functionKeyCount = 24;
  const bool isFunctionKey = key->key >= VK_F1 && key->key < VK_F1 + functionKeyCount;
  return !isModifierKey(key->key) && !isFunctionKey && key->key != VK_ESCAPE && preview(*key).message != WM_SYSKEYDOWN;
}

bool isKeyEvent(const QueueEntry& entry) { return std::holds_alternative<KeyEvent>(entry.event); }

// Returns the first entry that need not wait, or the end of the queue. Whoever closes a window wants to keep what they have typed before.
std::deque<QueueEntry>::iterator nextEntry(const std::function<bool()>& keysMustWait) {
  bool isKeyWaiting = false;
  return std::ranges::find_if(messageQueue, [&](const QueueEntry& entry) {
    isKeyWaiting = isKeyWaiting || (keysMustWait && isTypedKey(entry) && keysMustWait());
    return !isKeyWaiting || !(isKeyEvent(entry) || isCloseRequest(entry));
  });
}

void discardKeysBefore(std::deque<QueueEntry>::iterator end) {
  for (auto entry = messageQueue.begin(); entry != end; ++entry) {
    if (isKeyEvent(*entry)) recordState(std::get<KeyEvent>(entry->event));
  }
  messageQueue.erase(std::remove_if(messageQueue.begin(), end, isKeyEvent), end);
  messageBeep();
}

void pollDisplay(int milliseconds) {
  Display* const display = currentDisplay();
  if (!display) return;

  // The display learns of drawing when a Dc is created. During a drag, a window may go on drawing with a Dc that it created earlier.
  if (const Window dragging = topLevelOf(getCapture())) display->windowPainted(dragging, dragging.getClientRect());
  display->poll(milliseconds);
}

// Lets time pass until `deadline`, or until input arrives. Returns false if that would take for ever.
bool idleUntil(Milliseconds deadline) {
  if (currentDisplay() && !stoppedTime) {
    pollDisplay(deadline == never ? -1 : int(std::clamp<Milliseconds>(deadline - now(), 0, std::numeric_limits<int>::max())));
    return true;
  }
  if (deadline == never) return false;

  if (stoppedTime) {
    stoppedTime = deadline;
  } else {
    std::this_thread::sleep_for(std::chrono::milliseconds(deadline - now()));
  }
  return true;
}

// Dispatches the entries that `findNext` returns, until it returns the end of the queue or `keepGoing` returns false.
bool pump(const std::function<bool()>& keepGoing, const std::function<std::deque<QueueEntry>::iterator()>& findNext) {
  pollDisplay(0);

  // Each window is painted once, and only timers that had expired at the start fire. Otherwise the loop might never run out of work.
  WindowIds painted;
  const Milliseconds startTime = now();
  while (!isQuitting() && keepGoing()) {
    if (const auto next = findNext(); next != messageQueue.end()) {
      const auto* const mouse = std::get_if<MouseEvent>(&next->event);
      const bool discardsKeys = next != messageQueue.begin() && mouse && mouse->down;
      if (discardsKeys) discardKeysBefore(next);
      dispatchEntry(discardsKeys ? messageQueue.begin() : next);
      continue;
    }

    const AnsweringInput scope(false);
    if (paintNextWindow(painted)) continue;
    if (nextTimerTime() > startTime) break;
    fireNextTimer();
  }

  // Polling again brings what was painted to the screen.
  if (!painted.empty()) pollDisplay(0);
  return !isQuitting();
}

}  // namespace

bool pumpWhile(const std::function<bool()>& keepGoing, const std::function<bool()>& keysMustWait) {
  return pump(keepGoing, [&] { return nextEntry(keysMustWait); });
}

bool pumpMessages() {
  return pumpWhile([] { return true; });
}

bool pumpMessagesExceptKeys(const std::function<bool()>& keysMustWait) {
  return pumpWhile([] { return true; }, keysMustWait);
}

bool pumpMessagesExceptInput() {
  const auto needNotWait = [](const QueueEntry& entry) { return std::holds_alternative<Message>(entry.event) && !isCloseRequest(entry); };
  return pump([] { return true; }, [&] { return std::ranges::find_if(messageQueue, needNotWait); });
}

bool pumpMessagesUntilCharacter(int character) {
  pumpWhile([character] { return !isNextEntryCharacter(character); });
  if (!isNextEntryCharacter(character)) return false;

  messageQueue.pop_front();
  return true;
}

bool waitMessage(int milliseconds) {
  const Milliseconds deadline = milliseconds < 0 ? never : now() + milliseconds;
  while (true) {
    if (isQuitting() || !messageQueue.empty() || hasPendingPaint() || nextTimerTime() <= now()) return true;
    runIdleTasks();

    // Without a screen, an idle task is no reason to wait.
    const Milliseconds end = std::min(deadline, nextTimerTime());
    const bool waits = end != never || currentDisplay();
    if (now() >= deadline || !idleUntil(waits ? std::min(end, nextIdleTaskTime()) : never)) return false;
  }
}

std::optional<Message> peekMessage(Window window, unsigned first, unsigned last, bool remove) {
  pollDisplay(0);
  const bool takesAnyNumber = first == 0 && last == 0;
  for (auto entry = messageQueue.begin(); entry != messageQueue.end(); ++entry) {
    const std::optional<Message> message = previewEntry(*entry);
    if (!message || (window && message->window != window)) continue;
    if (!takesAnyNumber && (message->message < first || message->message > last)) continue;
    if (!remove) return message;

    if (const auto* key = std::get_if<KeyEvent>(&entry->event)) recordState(*key);
    if (const auto* mouse = std::get_if<MouseEvent>(&entry->event)) recordState(*mouse);
    messageQueue.erase(entry);
    return message;
  }
  return std::nullopt;
}

void addIdleTask(unsigned milliseconds, std::function<void()> task) {
  idleTasks.push_back({std::move(task), milliseconds, now() + milliseconds});
}

void postQuitMessage(int exitCode) { pendingExitCode = exitCode; }

void requestQuit() { isQuitRequested = 1; }

void cancelQuitMessage() { pendingExitCode.reset(); }

int runMessages() {
  while (pumpMessages() && waitMessage()) {}
  isQuitRequested = 0;
  return std::exchange(pendingExitCode, std::nullopt).value_or(0);
}

unsigned getTickCount() { return unsigned(now()); }

bool isAnsweringInput() { return answersInput; }

AnsweringInput::AnsweringInput(bool isAnswering) : outer_(std::exchange(answersInput, isAnswering)) {}

AnsweringInput::~AnsweringInput() { answersInput = outer_; }

unsigned getMessageTime() { return lastInputTime; }

void Window::postMessage(unsigned message, Param wParam, Param lParam) const {
  if (isWindow()) enqueue(Message{*this, message, wParam, lParam, getTickCount()});
}

void Window::setTimer(int id, unsigned milliseconds) const {
  if (!isWindow()) return;
  const unsigned interval = std::max(milliseconds, minTimerInterval);
  scheduleTimer({id_, id}, interval, now() + interval);
}

void Window::killTimer(int id) const {
  if (isWindow()) cancelTimer({id_, id});
}

void dropTimers(Window destroyed) {
  auto timer = timers.lower_bound({destroyed.id(), std::numeric_limits<int>::min()});
  while (timer != timers.end() && timer->first.windowId == destroyed.id()) {
    timersByExpiry.erase(timer->second.expiry);
    timer = timers.erase(timer);
  }
}

void scheduleScrollBarRepeat(unsigned milliseconds) { scheduleTimer(scrollBarRepeatTimer, milliseconds, now() + milliseconds); }

void keyInput(int key, bool down, std::string_view characters) { enqueue(KeyEvent{key, down, std::string(characters)}); }

void mouseInput(Point screen, int button, bool down) { enqueue(MouseEvent{screen, button, down}); }

void wheelInput(int notches) { enqueue(WheelEvent{notches}); }

void activationInput(Window topLevel) { enqueue(ActivateEvent{topLevel}); }

void queueAtFront(const CharEvent& event) { messageQueue.emplace_front(lastInputTime).event = event; }

void stopClock() { stoppedTime = now(); }

void startClock() { stoppedTime.reset(); }

void advanceClock(unsigned milliseconds) {
  // A handler may itself wait and so move the clock past the next timer or past the end. The clock never goes back.
  const Milliseconds endTime = now() + milliseconds;
  while (pumpMessages() && nextTimerTime() <= endTime) stoppedTime = std::max(now(), nextTimerTime());
  stoppedTime = std::max(now(), endTime);
}

void clearQueue() {
  messageQueue.clear();
  pendingExitCode.reset();
  isQuitRequested = 0;
}

}  // namespace platform
