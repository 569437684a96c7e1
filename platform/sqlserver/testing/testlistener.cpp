#include "platform/sqlserver/testing/testlistener.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

namespace platform::sqlserver {
namespace {

struct Pipe {
  Pipe() {
    if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("There is no pipe for kqlistener.");
  }
  int ends[2]{};
};

std::string readLine(int descriptor) {
  std::string line;
  for (char byte = 0; read(descriptor, &byte, 1) == 1 && byte != '\n';) line += byte;
  return line;
}

}  // namespace

TestListener::TestListener(const std::string& server, std::vector<std::string> options) {
  const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "kqlistener";
  options.insert(options.begin(), program);
  options.push_back(server);
  std::vector<char*> arguments;
  for (std::string& option : options) arguments.push_back(option.data());
  arguments.push_back(nullptr);

  const Pipe input;
  const Pipe output;
  process_ = fork();
  if (process_ == 0) {
    // The listener itself uses the embedded server.
    unsetenv("LD_PRELOAD");
    dup2(input.ends[0], STDIN_FILENO);
    dup2(output.ends[1], STDOUT_FILENO);
    execv(program.c_str(), arguments.data());
    _exit(EXIT_FAILURE);
  }
  close(input.ends[0]);
  close(output.ends[1]);
  input_ = input.ends[1];

  const std::string line = readLine(output.ends[0]);
  close(output.ends[0]);
  const std::size_t blank = line.find(' ');
  if (blank == std::string::npos) throw std::runtime_error(program + " does not start.");
  address_ = "127.0.0.1:" + line.substr(0, blank);
  password_ = line.substr(blank + 1);
}

TestListener::~TestListener() {
  close(input_);
  waitpid(process_, nullptr, 0);
}

}  // namespace platform::sqlserver
