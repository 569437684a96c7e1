#include "platform/files/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/paths.h"

namespace platform {
namespace {

using std::filesystem::path;

path partialName(const path& target, int number) {
  return target.native() + "." + std::to_string(getpid()) + "-" + std::to_string(number) + ".part";
}
path numberedName(const path& target, int number) {  // "list.pdf", "list 2.pdf", "list 3.pdf"
  if (number == 1) return target;
  return target.parent_path() / (target.stem().native() + " " + std::to_string(number) + target.extension().native());
}

// The first free name, taken by `take`, which answers false and EEXIST for the others.
template <typename Take>
path takeName(const path& target, path (*nameOf)(const path&, int), Take take) {
  for (int number = 1;; number++) {
    path name = nameOf(target, number);
    if (take(name.c_str())) return name;
    if (errno != EEXIST) return {};
  }
}

}  // namespace

std::optional<std::string> readFile(std::string_view name) { return readFileAtPath(toPath(name)); }
std::optional<std::string> readFileAtPath(const std::filesystem::path& path) {
  std::FILE* file = std::fopen(path.c_str(), "rb");
  if (!file) return {};
  std::string contents;
  struct stat about;
  if (fstat(fileno(file), &about) == 0 && S_ISREG(about.st_mode)) contents.reserve(std::size_t(about.st_size));
  char part[65536];
  while (const std::size_t size = std::fread(part, 1, sizeof part, file)) contents.append(part, size);
  const bool whole = !std::ferror(file);
  std::fclose(file);
  return whole ? std::optional(std::move(contents)) : std::nullopt;
}

FileWriter::FileWriter(std::string_view name) : target_(toPath(name)) {
  // What a link points to is replaced, not the link; and never a device or a folder.
  std::error_code ignored;
  if (std::filesystem::exists(target_, ignored)) target_ = std::filesystem::canonical(target_, ignored);
  const auto kind = std::filesystem::status(target_, ignored).type();
  if (kind == std::filesystem::file_type::regular || kind == std::filesystem::file_type::not_found) open();
}

void FileWriter::open() {
  // A file without a name vanishes even when the process is killed. Not every file system has them.
  const std::filesystem::path folder = target_.has_parent_path() ? target_.parent_path() : ".";
  int descriptor = ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0666);
  if (descriptor < 0) {
    temporary_ = takeName(target_, partialName, [&](const char* name) {
      descriptor = ::open(name, O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0666);
      return descriptor >= 0;
    });
  }
  if (descriptor < 0) return;
  if (struct stat old; stat(target_.c_str(), &old) == 0 && fchmod(descriptor, old.st_mode & 07777) != 0) {
    ::close(descriptor);
    return;
  }
  file_ = fdopen(descriptor, "wb");
}

FileWriter::~FileWriter() { close(); }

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

bool FileWriter::write(std::string_view bytes) {
  if (!file_) return false;
  return std::fwrite(bytes.data(), 1, bytes.size(), file_) == bytes.size() || fail();
}

bool FileWriter::complete() { return file_ && std::fflush(file_) == 0 && fsync(fileno(file_)) == 0; }

bool FileWriter::linkTo(const char* name) const {
  const std::string nameless = "/proc/self/fd/" + std::to_string(fileno(file_));
  return linkat(AT_FDCWD, temporary_.empty() ? nameless.c_str() : temporary_.c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) == 0;
}

bool FileWriter::commit() {
  if (!complete()) return fail();
  if (temporary_.empty()) temporary_ = takeName(target_, partialName, [this](const char* name) { return linkTo(name); });
  if (temporary_.empty() || rename(temporary_.c_str(), target_.c_str()) != 0) return fail();
  temporary_.clear();
  close();
  return true;
}

bool FileWriter::commitUnderFreeName() {
  if (!complete()) return fail();
  const path freeName = takeName(target_, numberedName, [this](const char* name) { return linkTo(name); });
  if (freeName.empty()) return fail();
  target_ = freeName;
  close();
  return true;
}

}  // namespace platform
