#include "platform/print/printport.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/files/file.h"
#include "platform/files/paths.h"
#include "platform/files/profile.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

std::string lastFile;

class FileOutput : public PrintPort {
 protected:
  FileWriter file_;

  bool rememberFile() const {
    lastFile = fromPath(file_.target());
    return true;
  }

 public:
  explicit FileOutput(std::string_view name) : file_(name) {}
  explicit operator bool() const { return bool(file_); }
  bool write(std::string_view bytes) override { return file_.write(bytes); }
  bool deliver() override { return file_.commit() && rememberFile(); }
};
struct NewFileOutput : FileOutput {
  using FileOutput::FileOutput;
  bool deliver() override { return file_.commitUnderFreeName() && rememberFile(); }
};

class QueueOutput : public PrintPort {
  std::FILE* job_ = std::tmpfile();
  std::string queue_, title_;

 public:
  QueueOutput(std::string_view queue, std::string_view document) : queue_(queue), title_(CodePage::active().toUtf8(document)) {}
  ~QueueOutput() override {
    if (job_) std::fclose(job_);
  }
  explicit operator bool() const { return job_ && !queue_.empty(); }
  bool write(std::string_view bytes) override { return std::fwrite(bytes.data(), 1, bytes.size(), job_) == bytes.size(); }
  bool deliver() override {
    lastFile.clear();
    if (std::fflush(job_) != 0 || std::ferror(job_) || lseek(fileno(job_), 0, SEEK_SET) != 0) return false;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, fileno(job_), STDIN_FILENO);
    std::string name = "lp", destination = "-d", title = "-t";
    char* arguments[] = {name.data(), destination.data(), queue_.data(), title.data(), title_.data(), nullptr};
    pid_t process = 0;
    const bool started = posix_spawnp(&process, "lp", &actions, nullptr, arguments, environ) == 0;
    posix_spawn_file_actions_destroy(&actions);
    int status = 0;
    return started && waitpid(process, &status, 0) == process && WIFEXITED(status) && WEXITSTATUS(status) == 0;
  }
};

template <typename Kind, typename... Arguments>
std::unique_ptr<PrintPort> make(Arguments... arguments) {
  auto output = std::make_unique<Kind>(arguments...);
  return *output ? std::move(output) : nullptr;
}

std::string newFileFor(std::string_view document) {
  const char* home = std::getenv("HOME");
  const std::string folder = getProfileString("PDF", "Folder", fromPath(std::filesystem::path(home ? home : "") / "PDF"));
  std::error_code ignored;
  std::filesystem::create_directories(toPath(folder), ignored);

  std::string name = CodePage::active().toUtf8(document);  // so that no pair is torn
  for (char& character : name) {
    if (static_cast<unsigned char>(character) < ' ' || std::string_view("/\\:*?\"<>|").find(character) != std::string_view::npos)
      character = '_';
  }
  if (name.empty() || name[0] == '.') name.insert(0, "_");
  return folder + "/" + CodePage::active().fromUtf8(name) + ".pdf";
}

}  // namespace

const std::string& lastPrintedFile() { return lastFile; }

std::unique_ptr<PrintPort> openPort(std::string_view port, std::string_view document) {
  constexpr std::string_view queue = "lp:";
  if (port.starts_with(queue)) return make<QueueOutput>(port.substr(queue.size()), document);
  if (!port.empty()) return make<FileOutput>(port);
  return make<NewFileOutput>(newFileFor(document));
}

}  // namespace platform
