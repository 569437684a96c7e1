#pragma once
// Helpers for the tests of storages and of the formats that are kept in them.

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "platform/files/file.h"
#include "platform/storage/storage.h"
#include "platform/testing/seededruns.h"

namespace platform {

// Returns a name in a folder that is removed after the test.
inline std::string scratchFile(std::string_view name) { return std::getenv("HOME") + ("/" + std::string(name)); }

inline void writeWholeFile(const std::string& name, std::string_view bytes) {
  FileWriter writer(name);
  writer.write(bytes);
  ASSERT_TRUE(writer.commit()) << name;
}

// Returns bytes in which a sector that is read from the wrong place shows.
inline std::string patternedBytes(std::size_t size) {
  constexpr std::size_t prime = 251;
  std::string bytes(size, '\0');
  for (std::size_t i = 0; i < size; i++) bytes[i] = char((i + i / prime + size) % prime);
  return bytes;
}

// Returns the names in their order, for example "a b(c d)".
inline std::string outlineOf(const Storage& storage) {
  std::string outline;
  for (const Storage::Element& element : storage.elements()) {
    outline += (outline.empty() ? "" : " ") + element.name;
    if (element.storage) outline += "(" + outlineOf(*element.storage) + ")";
  }
  return outline;
}

// Compares names and bytes, but not the order.
inline bool haveSameContents(const Storage& a, const Storage& b) {
  for (const Storage::Element& element : a.elements()) {
    const Storage* const storage = b.storage(element.name);
    const std::string* const stream = b.stream(element.name);
    if (element.storage ? !storage || !haveSameContents(*element.storage, *storage) : !stream || *stream != element.bytes) return false;
  }
  return a.elements().size() == b.elements().size();
}

inline std::size_t countElements(const Storage& storage) {
  std::size_t count = storage.elements().size();
  for (const Storage::Element& element : storage.elements()) count += element.storage ? countElements(*element.storage) : 0;
  return count;
}

// Calls `read` with 10,000 copies of `intact` in which one byte is different.
inline void forEachChangedByte(const std::string& intact, const std::function<void(const std::string& damaged)>& read) {
  constexpr int changesPerRun = 1000;
  forEachSeed(10, [&](RandomSource& random) {
    for (int i = 0; i < changesPerRun; i++) {
      std::string damaged = intact;
      char& byte = damaged[random.below(damaged.size())];
      byte = char(byte ^ (random.oneIn(2) ? random.between(1, 255) : 1 << random.below(8)));
      read(damaged);
    }
  });
}

// Has an independent program, olefile, extract a compound file, and expects it to find exactly the streams of `expected`.
inline void expectOlefileFinds(const Storage& expected, const std::string& file) {
  const std::string extracted = scratchFile("extracted");
  const std::string command = "platform/storage/testing/extract.py '" + file + "' '" + extracted + "'";
  ASSERT_EQ(std::system(command.c_str()), 0) << "The package python3-olefile must be installed.";

  std::set<std::filesystem::path> found{std::filesystem::recursive_directory_iterator(extracted), {}};
  const std::function<void(const Storage&, const std::filesystem::path&)> compare = [&](const Storage& storage, const auto& folder) {
    for (const Storage::Element& element : storage.elements()) {
      EXPECT_EQ(found.erase(folder / element.name), 1u) << element.name;
      if (element.storage)
        compare(*element.storage, folder / element.name);
      else
        EXPECT_TRUE(readFileAtPath(folder / element.name) == element.bytes) << element.name;
    }
  };
  compare(expected, extracted);
  EXPECT_TRUE(found.empty());
  std::filesystem::remove_all(extracted);
}

}  // namespace platform
