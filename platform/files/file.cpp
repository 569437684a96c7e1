#include "platform/files/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <system_error>

#include "platform/files/paths.h"

namespace platform {
namespace {

using std::filesystem::path;

// The process's umask reduces these permissions.
constexpr mode_t newFileMode = 0666;

path temporaryName(const path& target, int attempt) {
  return target.native() + "." + std::to_string(getpid()) + "-" + std::to_string(attempt) + ".part";
}

// Gives "list.pdf", "list 2.pdf", "list 3.pdf" and so on.
path numberedName(const path& target, int attempt) {
  if (attempt == 1) return target;
  return target.parent_path() / (target.stem().native() + " " + std::to_string(attempt) + target.extension().native());
}

// Calls `create` with one candidate name after another until it succeeds, and returns that name. Trying to create is the only way to
// claim a name without a race. Returns an empty path if `create` fails for any other reason than an existing file.
template <typename Create>
path claimFreeName(const path& target, path (*candidateName)(const path& target, int attempt), Create create) {
  for (int attempt = 1;; attempt++) {
    path name = candidateName(target, attempt);
    if (create(name.c_str())) return name;
    if (errno != EEXIST) return {};
  }
}

// Gives the file the owner, the group and the permissions of `original`. Succeeds without a change if that does not exist.
bool copyOwnerAndPermissions(const path& original, int descriptor) {
  struct stat status;
  if (stat(original.c_str(), &status) != 0) return true;

  // Only the superuser may give a file to another owner, and others only to a group of their own.
  constexpr auto unchanged = uid_t(-1);
  [[maybe_unused]] const bool keepsGroup =
      fchown(descriptor, status.st_uid, status.st_gid) == 0 || fchown(descriptor, unchanged, status.st_gid) == 0;
  return fchmod(descriptor, status.st_mode & ALLPERMS) == 0;
}

// rename() asks only for the right to write in the folder. A file that nobody may write is protected even from the superuser.
bool isWriteProtected(const path& file) {
  struct stat status;
  if (stat(file.c_str(), &status) != 0) return false;
  return (status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) == 0 || faccessat(AT_FDCWD, file.c_str(), W_OK, AT_EACCESS) != 0;
}

}  // namespace

std::optional<std::string> readFile(std::string_view name) { return readFileAtPath(toPath(name)); }

std::optional<std::string> readFileAtPath(const std::filesystem::path& path) {
  std::FILE* const file = std::fopen(path.c_str(), "rb");
  if (!file) return std::nullopt;

  std::string contents;
  struct stat status;
  if (fstat(fileno(file), &status) == 0 && S_ISREG(status.st_mode)) contents.reserve(std::size_t(status.st_size));

  char buffer[65536];
  while (const std::size_t size = std::fread(buffer, 1, sizeof buffer, file)) contents.append(buffer, size);

  const bool failed = std::ferror(file);
  std::fclose(file);
  if (failed) return std::nullopt;
  return contents;
}

std::optional<FileVersion> fileVersion(std::string_view name) { return fileVersionAtPath(toPath(name)); }

std::optional<FileVersion> fileVersionAtPath(const std::filesystem::path& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return std::nullopt;
  return FileVersion{status.st_ino, status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

std::optional<std::string> createTemporaryFile(std::string_view prefix) {
  std::error_code error;
  std::string name = (std::filesystem::temp_directory_path(error) / prefix).native() + "XXXXXX";
  const int descriptor = error ? -1 : mkstemp(name.data());
  if (descriptor < 0) return std::nullopt;

  ::close(descriptor);
  return fromPath(name);
}

FileWriter::FileWriter(std::string_view name) : target_(toPath(name)) {
  // Symbolic links are resolved here so that the commit replaces the file they point to and not the link. That file need not exist yet.
  // A cycle of links is never "not found", so the loop ends.
  std::error_code ignored;
  const auto isDanglingLink = [&] {
    return std::filesystem::is_symlink(target_, ignored) &&
           std::filesystem::status(target_, ignored).type() == std::filesystem::file_type::not_found;
  };
  while (isDanglingLink()) target_ = target_.parent_path() / std::filesystem::read_symlink(target_, ignored);
  if (std::filesystem::exists(target_, ignored)) target_ = std::filesystem::canonical(target_, ignored);

  const auto type = std::filesystem::status(target_, ignored).type();
  if (type == std::filesystem::file_type::regular || type == std::filesystem::file_type::not_found) openTemporaryFile();
}

FileWriter::~FileWriter() { close(); }

void FileWriter::openTemporaryFile() {
  // An anonymous file disappears even if the process is killed, but not every file system supports one.
  const path folder = target_.has_parent_path() ? target_.parent_path() : ".";
  int descriptor = ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, newFileMode);
  if (descriptor < 0) {
    temporary_ = claimFreeName(target_, temporaryName, [&](const char* name) {
      descriptor = ::open(name, O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, newFileMode);
      return descriptor >= 0;
    });
  }
  if (descriptor < 0) return;

  if (copyOwnerAndPermissions(target_, descriptor)) file_ = fdopen(descriptor, "wb");
  if (!file_) ::close(descriptor);
}

bool FileWriter::write(std::string_view bytes) {
  if (!file_) return false;
  if (std::fwrite(bytes.data(), 1, bytes.size(), file_) != bytes.size()) return fail();
  return true;
}

bool FileWriter::commit() {
  if (!flushToDisk()) return fail();
  if (isWriteProtected(target_)) {
    errno = EACCES;
    return fail();
  }

  // Only rename() replaces a file atomically, and it needs a source that has a name.
  if (temporary_.empty()) temporary_ = claimFreeName(target_, temporaryName, [this](const char* name) { return linkTo(name); });
  if (temporary_.empty() || std::rename(temporary_.c_str(), target_.c_str()) != 0) return fail();

  temporary_.clear();
  close();
  return true;
}

bool FileWriter::commitUnderFreeName() {
  if (!flushToDisk()) return fail();

  const path freeName = claimFreeName(target_, numberedName, [this](const char* name) { return linkTo(name); });
  if (freeName.empty()) return fail();

  target_ = freeName;
  close();
  return true;
}

bool FileWriter::flushToDisk() { return file_ && std::fflush(file_) == 0 && fsync(fileno(file_)) == 0; }

bool FileWriter::linkTo(const char* name) const {
  // An anonymous file can be reached only through its descriptor.
  const path source = temporary_.empty() ? path("/proc/self/fd") / std::to_string(fileno(file_)) : temporary_;
  return linkat(AT_FDCWD, source.c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) == 0;
}

void FileWriter::close() {
  if (file_) std::fclose(file_);
  file_ = nullptr;

  if (!temporary_.empty()) unlink(temporary_.c_str());
  temporary_.clear();
}

bool FileWriter::fail() {
  close();
  return false;
}

}  // namespace platform
