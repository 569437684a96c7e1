#pragma once
// Finds the sample definitions for the tests that run over all of them.

#include <algorithm>
#include <filesystem>
#include <vector>

namespace vn {

// The paths are sorted, so that a seeded test does the same on every machine. The folder also holds the pictures that the samples show.
inline std::vector<std::filesystem::path> sampleDefinitionFiles() {
  std::vector<std::filesystem::path> paths(std::filesystem::directory_iterator("samples/definitions"), {});
  std::erase_if(paths, [](const std::filesystem::path& path) { return path.extension() != ".vn"; });

  // The document of an OLE object is not part of its definition, so a sample of this style would have nothing to show.
  paths.emplace_back("vantile/syntax/testing/oledocument.vn");
  std::ranges::sort(paths);
  return paths;
}

}  // namespace vn
