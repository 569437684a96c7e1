#pragma once
// Bytes that can be read at any offset. A parser that takes a ByteSource can copy the parts of a large file directly to where they are
// needed, without holding the whole file in memory as well.

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

class ByteSource {
 public:
  virtual ~ByteSource() = default;

  virtual std::uint64_t size() const = 0;

  // Fills `target` with the bytes from `offset` on. Returns false if some of them do not exist or cannot be read.
  bool read(std::uint64_t offset, std::span<char> target) const { return contains(offset, target.size()) && copy(offset, target); }

  // Does the same with a new string.
  std::optional<std::string> read(std::uint64_t offset, std::uint64_t count) const;
  std::optional<std::string> readAll() const { return read(0, size()); }

 private:
  bool contains(std::uint64_t offset, std::uint64_t count) const { return offset <= size() && count <= size() - offset; }

  // The range has been checked.
  virtual bool copy(std::uint64_t offset, std::span<char> target) const = 0;
};

// The bytes are not copied and must outlive this object.
class MemorySource : public ByteSource {
 public:
  explicit MemorySource(std::string_view bytes) : bytes_(bytes) {}
  std::uint64_t size() const override { return bytes_.size(); }

 private:
  bool copy(std::uint64_t offset, std::span<char> target) const override;

  std::string_view bytes_;
};

// Keeps a file open for reading. Its name is in the active code page.
class FileSource : public ByteSource {
 public:
  // The source is empty unless `name` is a regular file that can be read.
  explicit FileSource(std::string_view name);

  ~FileSource() override;
  FileSource(const FileSource&) = delete;

  std::uint64_t size() const override { return size_; }

 private:
  bool copy(std::uint64_t offset, std::span<char> target) const override;

  int descriptor_;
  std::uint64_t size_ = 0;
};

}  // namespace platform
