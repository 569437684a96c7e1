#pragma once
// Lets a test do what a program does by a timer, and not in answer to the user.

#include <functional>
#include <optional>

#include "platform/window/testing/messagelog.h"

namespace platform {

inline void doByClock(Person& person, const std::function<void()>& work) {
  constexpr unsigned interval = 100;
  MessageLog log;
  const Window clock = log.addWindow("clock", 0, {});
  clock.setTimer(1, interval);
  log.intercept = [&](Window, unsigned message, Param, Param) -> std::optional<Param> {
    if (message == WM_TIMER) work();
    return std::nullopt;
  };
  person.wait(interval);
  clock.destroyWindow();
}

}  // namespace platform
