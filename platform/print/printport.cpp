#include "platform/print/printport.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <optional>
#include <system_error>
#include <vector>

#include "platform/files/file.h"
#include "platform/files/homefolder.h"
#include "platform/files/paths.h"
#include "platform/files/profile.h"
#include "platform/print/printer.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

std::string lastDeliveredFile;

class FilePort : public PrintPort {
 public:
  enum class IfFileExists { replace, useNextFreeName };

  FilePort(std::string_view fileName, IfFileExists ifFileExists) : writer_(fileName), ifFileExists_(ifFileExists) {}

  bool isOpen() const { return bool(writer_); }
  bool write(std::string_view bytes) override { return writer_.write(bytes); }

  bool deliver() override {
    const bool isCommitted = ifFileExists_ == IfFileExists::replace ? writer_.commit() : writer_.commitUnderFreeName();
    if (isCommitted) lastDeliveredFile = fromPath(writer_.target());
    return isCommitted;
  }

 private:
  FileWriter writer_;
  IfFileExists ifFileExists_;
};

// Runs a program with `input` as its standard input, and returns whether it has exited with status 0. No shell is involved, so the
// arguments may contain anything.
bool runProgram(std::vector<std::string> arguments, int input) {
  std::vector<char*> argv;
  for (std::string& argument : arguments) argv.push_back(argument.data());
  argv.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
  pid_t process = 0;
  const int error = posix_spawnp(&process, argv[0], &actions, nullptr, argv.data(), environ);
  posix_spawn_file_actions_destroy(&actions);

  // A program that runs writes its errors there, too.
  if (error != 0) std::fprintf(stderr, "%s: %s\n", argv[0], std::strerror(error));

  int status = 0;
  return error == 0 && waitpid(process, &status, 0) == process && WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

// Returns the option for the sides of the paper. Only "sides" overrides that of the user, but if it asks for both, CUPS cancels the job on
// a printer that cannot turn the paper. Such printers ignore "Duplex".
const char* duplexOption(int duplex) {
  switch (duplex) {
    case DMDUP_VERTICAL:
      return "Duplex=DuplexNoTumble";
    case DMDUP_HORIZONTAL:
      return "Duplex=DuplexTumble";
    default:
      return "sides=one-sided";
  }
}

// Collects the job in a temporary file and then passes it to the system's `lp` command.
class QueuePort : public PrintPort {
 public:
  QueuePort(std::string_view queue, std::string_view documentName, std::optional<int> duplex)
      : queue_(queue), title_(CodePage::active().toUtf8(documentName)), duplex_(duplex) {}
  QueuePort(const QueuePort&) = delete;
  ~QueuePort() override {
    if (spoolFile_) std::fclose(spoolFile_);
  }

  bool isOpen() const { return spoolFile_ && !queue_.empty(); }
  bool write(std::string_view bytes) override { return std::fwrite(bytes.data(), 1, bytes.size(), spoolFile_) == bytes.size(); }

  bool deliver() override {
    lastDeliveredFile.clear();
    const int descriptor = fileno(spoolFile_);
    if (std::fflush(spoolFile_) != 0 || std::ferror(spoolFile_) || lseek(descriptor, 0, SEEK_SET) != 0) return false;

    std::vector<std::string> command = {"lp", "-d", queue_, "-t", title_};
    if (duplex_) command.insert(command.end(), {"-o", duplexOption(*duplex_)});
    return runProgram(command, descriptor);
  }

 private:
  std::FILE* spoolFile_ = std::tmpfile();
  std::string queue_;
  std::string title_;
  std::optional<int> duplex_;
};

template <typename Port, typename... Arguments>
std::unique_ptr<PrintPort> tryToOpen(Arguments... arguments) {
  auto port = std::make_unique<Port>(arguments...);
  if (!port->isOpen()) return nullptr;
  return port;
}

// Returns the folder for jobs without a port, after creating it if necessary.
std::string preparePdfFolder() {
  const std::string folder = getProfileString("PDF", "Folder", fromPath(homeFolder() / "PDF"));

  std::error_code ignored;
  std::filesystem::create_directories(toPath(folder), ignored);
  return folder;
}

// Makes a document's name safe as a file name, so that it can neither leave the folder nor hide the file.
std::string toSafeFileName(std::string_view documentName) {
  constexpr std::string_view forbidden = "/\\:*?\"<>|";

  // The characters are replaced in UTF-8, where no trail byte looks like one of them.
  std::string name = CodePage::active().toUtf8(documentName);
  for (char& c : name) {
    if (static_cast<unsigned char>(c) < ' ' || forbidden.find(c) != std::string_view::npos) c = '_';
  }
  if (name.empty() || name[0] == '.') name = "_" + name;
  return CodePage::active().fromUtf8(name);
}

}  // namespace

std::unique_ptr<PrintPort> openPort(std::string_view port, std::string_view documentName, const DevMode& mode) {
  constexpr std::string_view queuePrefix = "lp:";
  if (port.starts_with(queuePrefix)) return tryToOpen<QueuePort>(port.substr(queuePrefix.size()), documentName, mode.duplex);
  if (!port.empty()) return tryToOpen<FilePort>(port, FilePort::IfFileExists::replace);

  const std::string fileName = preparePdfFolder() + "/" + toSafeFileName(documentName) + ".pdf";
  return tryToOpen<FilePort>(fileName, FilePort::IfFileExists::useNextFreeName);
}

const std::string& lastPrintedFile() { return lastDeliveredFile; }

}  // namespace platform
