#pragma once
// Asks for a password on the terminal. The programs share this.

#include <signal.h>
#include <termios.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <map>
#include <memory>
#include <optional>
#include <string>

namespace app {

// While one exists, the terminal does not show what the user types, and a signal such as that of Ctrl+C ends the input. Afterwards the
// terminal is as before, and the signal does what it would have done without this.
class HiddenInput {
 public:
  explicit HiddenInput(int terminal) : terminal_(terminal) {
    if (tcgetattr(terminal_, &visible_) != 0) return;

    arrivedSignal = 0;
    struct sigaction action {};
    action.sa_handler = [](int signal) { arrivedSignal = signal; };
    for (const int signal : {SIGINT, SIGQUIT, SIGTERM, SIGHUP}) {
      sigaction(signal, nullptr, &inherited_[signal]);
      if (inherited_[signal].sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);
    }

    // A suspended program would leave the terminal as it is now.
    termios hidden = visible_;
    hidden.c_lflag &= ~tcflag_t(ECHO);
    hidden.c_cc[VSUSP] = _POSIX_VDISABLE;
    tcsetattr(terminal_, TCSAFLUSH, &hidden);
  }
  HiddenInput(const HiddenInput&) = delete;

  ~HiddenInput() {
    if (inherited_.empty()) return;

    tcsetattr(terminal_, TCSAFLUSH, &visible_);
    for (const auto& [signal, action] : inherited_) sigaction(signal, &action, nullptr);
    if (arrivedSignal != 0) raise(arrivedSignal);
  }

 private:
  inline static volatile sig_atomic_t arrivedSignal = 0;

  int terminal_;
  termios visible_{};
  std::map<int, struct sigaction> inherited_{};
};

// Returns what the user types, which does not appear on the terminal, or a line of the standard input if there is no terminal. An empty
// line is an empty password. Returns nullopt if there is no answer at all.
inline std::optional<std::string> askPassword(const std::string& question) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> terminal(std::fopen("/dev/tty", "r+"), std::fclose);
  std::FILE* const input = terminal ? terminal.get() : stdin;
  std::FILE* const output = terminal ? terminal.get() : stderr;
  std::fputs(question.c_str(), output);
  std::fflush(output);

  char* line = nullptr;
  std::size_t capacity = 0;
  ssize_t size = 0;
  {
    const HiddenInput hidden(fileno(input));
    size = getline(&line, &capacity, input);
    std::fputs("\n", output);
    std::fflush(output);
  }
  const std::unique_ptr<char, void (*)(void*)> owner(line, std::free);
  if (size < 0) return std::nullopt;

  std::string password(line, std::size_t(size));
  if (password.ends_with('\n')) password.pop_back();
  return password;
}

}  // namespace app
