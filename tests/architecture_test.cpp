// Checks the dependency rule of ARCHITECTURE.md against the #include lines of all sources.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <string>
#include <vector>

namespace {

// A layer, a module or a floor.
struct Folder {
  std::string name;

  // Those that ARCHITECTURE.md lists, the lowest first.
  std::vector<Folder> subfolders{};
};

// Reads the section "Layers" of ARCHITECTURE.md, where layers are indented by four spaces, their modules by six, and the floors of a module
// by eight.
std::vector<Folder> readLayers() {
  std::ifstream page("ARCHITECTURE.md");
  std::string line;
  while (std::getline(page, line) && line != "## Layers") continue;

  const std::regex layerLine("^    (\\w+)/");
  const std::regex moduleLine("^      (\\w+)/");
  const std::regex floorLine("^        (\\w+)/");
  std::vector<Folder> layers;
  while (std::getline(page, line) && !line.starts_with("## ")) {
    std::smatch match;
    if (std::regex_search(line, match, layerLine)) layers.push_back({match[1]});
    if (std::regex_search(line, match, moduleLine)) layers.back().subfolders.push_back({match[1]});
    if (std::regex_search(line, match, floorLine)) layers.back().subfolders.back().subfolders.push_back({match[1]});
  }
  return layers;
}

constexpr int notListed = -1;

int indexOf(const std::string& name, const std::vector<Folder>& folders) {
  const auto found = std::ranges::find(folders, name, &Folder::name);
  return found == folders.end() ? notListed : int(found - folders.begin());
}

// The indexes of a file's layer, module and floor in the list.
struct Position {
  int layer = notListed;
  int module = notListed;
  int floor = notListed;
};

Position positionOf(const std::vector<Folder>& layers, const std::filesystem::path& file) {
  const std::vector<std::string> names(file.begin(), file.end());
  Position position{indexOf(names[0], layers)};
  if (position.layer == notListed) return position;

  const std::vector<Folder>& modules = layers[position.layer].subfolders;
  position.module = indexOf(names[1], modules);
  if (position.module != notListed) position.floor = indexOf(names[2], modules[position.module].subfolders);
  return position;
}

// Tests and what supports them may use their whole module.
bool isTest(const std::filesystem::path& file) {
  return file.stem().string().ends_with("_test") || file.parent_path().filename() == "testing";
}

// The project's own headers that a file includes, as paths from the root of the source tree.
std::vector<std::filesystem::path> includesOf(const std::filesystem::path& file) {
  const std::string directive = "#include \"";
  std::vector<std::filesystem::path> headers;
  std::ifstream source(file);
  for (std::string line; std::getline(source, line);) {
    if (!line.starts_with(directive)) continue;
    const std::filesystem::path header = line.substr(directive.size(), line.find('"', directive.size()) - directive.size());
    headers.push_back(header.has_parent_path() ? header : file.parent_path() / header);
  }
  return headers;
}

std::vector<std::filesystem::path> sourcesOf(const Folder& layer) {
  std::vector<std::filesystem::path> sources;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(layer.name)) {
    if (entry.path().extension() == ".h" || entry.path().extension() == ".cpp") sources.push_back(entry.path());
  }
  return sources;
}

// Fails for each folder that is not listed although others beside it are.
void checkSubfolders(const std::filesystem::path& path, const Folder& folder) {
  if (folder.subfolders.empty()) return;

  for (const auto& entry : std::filesystem::directory_iterator(path)) {
    const std::string name = entry.path().filename();
    if (!entry.is_directory() || name == "testing") continue;
    EXPECT_NE(indexOf(name, folder.subfolders), notListed) << "ARCHITECTURE.md does not say where " << entry.path() << " belongs.";
  }
  for (const Folder& subfolder : folder.subfolders) checkSubfolders(path / subfolder.name, subfolder);
}

}  // namespace

TEST(Architecture, NoFileIncludesAHigherLayerModuleOrFloor) {
  const std::vector<Folder> layers = readLayers();
  ASSERT_GT(layers.size(), 8u) << "The list of layers in ARCHITECTURE.md cannot be read.";

  int includeCount = 0;
  for (const Folder& layer : layers) {
    for (const auto& file : sourcesOf(layer)) {
      const Position own = positionOf(layers, file);
      for (const auto& header : includesOf(file)) {
        const Position other = positionOf(layers, header);
        includeCount++;
        EXPECT_GE(other.layer, own.layer) << file << " includes " << header;
        if (other.layer == own.layer && own.module != notListed) {
          EXPECT_LE(other.module, own.module) << file << " includes " << header;
          if (other.module == own.module && !isTest(file)) {
            EXPECT_LE(other.floor, own.floor) << file << " includes " << header;
          }
        }
      }
    }
  }
  EXPECT_GT(includeCount, 0);
}

TEST(Architecture, ListsAllFoldersBesideListedOnes) {
  for (const Folder& layer : readLayers()) checkSubfolders(layer.name, layer);
}
