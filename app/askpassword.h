#pragma once
// Asks for a password on the terminal. The programs share this.

#include <termios.h>

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>

namespace app {

// Returns what the user types, which does not appear on the terminal, or a line of the standard input if there is no terminal. An empty
// line is an empty password. Returns nullopt if there is no answer at all.
inline std::optional<std::string> askPassword(const std::string& question) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> terminal(std::fopen("/dev/tty", "r+"), std::fclose);
  std::FILE* const input = terminal ? terminal.get() : stdin;
  std::FILE* const output = terminal ? terminal.get() : stderr;
  std::fputs(question.c_str(), output);
  std::fflush(output);

  termios visible{};
  const bool hasEcho = tcgetattr(fileno(input), &visible) == 0;
  termios hidden = visible;
  hidden.c_lflag &= ~tcflag_t(ECHO | ISIG);
  if (hasEcho) tcsetattr(fileno(input), TCSAFLUSH, &hidden);

  char* line = nullptr;
  std::size_t capacity = 0;
  const ssize_t size = getline(&line, &capacity, input);
  const std::unique_ptr<char, void (*)(void*)> owner(line, std::free);
  if (hasEcho) tcsetattr(fileno(input), TCSAFLUSH, &visible);
  std::fputs("\n", output);
  if (size < 0) return std::nullopt;

  std::string password(line, std::size_t(size));
  if (password.ends_with('\n')) password.pop_back();
  return password;
}

}  // namespace app
