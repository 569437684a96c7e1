// Checks the dependency rule of ARCHITECTURE.md against the #include lines of all sources.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <string>
#include <vector>

namespace {

struct Module {
  std::string name;

  // Its subfolders, the lowest first, if they are listed.
  std::vector<std::string> floors{};
};

struct Layer {
  std::string name;

  // Its subfolders, the lowest first.
  std::vector<Module> modules{};
};

// Reads the section "Layers" of ARCHITECTURE.md, where layers are indented by four spaces, their modules by six, and the floors of a module
// by eight.
std::vector<Layer> readLayers() {
  std::ifstream page("ARCHITECTURE.md");
  std::string line;
  while (std::getline(page, line) && line != "## Layers") continue;

  const std::regex layerLine("^    (\\w+)/");
  const std::regex moduleLine("^      (\\w+)/");
  const std::regex floorLine("^        (\\w+)/");
  std::vector<Layer> layers;
  while (std::getline(page, line) && !line.starts_with("## ")) {
    std::smatch match;
    if (std::regex_search(line, match, layerLine)) layers.push_back({match[1]});
    if (std::regex_search(line, match, moduleLine)) layers.back().modules.push_back({match[1]});
    if (std::regex_search(line, match, floorLine)) layers.back().modules.back().floors.push_back(match[1]);
  }
  return layers;
}

constexpr int notListed = -1;

// The indexes of a file's layer, module and floor in the list.
struct Position {
  int layer = notListed;
  int module = notListed;
  int floor = notListed;
};

Position positionOf(const std::vector<Layer>& layers, const std::filesystem::path& file) {
  const std::vector<std::string> folders(file.begin(), file.end());
  const auto layer = std::ranges::find(layers, folders[0], &Layer::name);
  if (layer == layers.end()) return {};

  const auto module = std::ranges::find(layer->modules, folders[1], &Module::name);
  if (module == layer->modules.end()) return {int(layer - layers.begin())};

  const auto floor = std::ranges::find(module->floors, folders[2]);
  return {int(layer - layers.begin()), int(module - layer->modules.begin()),
          floor == module->floors.end() ? notListed : int(floor - module->floors.begin())};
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

std::vector<std::filesystem::path> sourcesOf(const Layer& layer) {
  std::vector<std::filesystem::path> sources;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(layer.name)) {
    if (entry.path().extension() == ".h" || entry.path().extension() == ".cpp") sources.push_back(entry.path());
  }
  return sources;
}

}  // namespace

TEST(Architecture, NoFileIncludesAHigherLayerModuleOrFloor) {
  const std::vector<Layer> layers = readLayers();
  ASSERT_GT(layers.size(), 8u) << "The list of layers in ARCHITECTURE.md cannot be read.";

  int includeCount = 0;
  for (const Layer& layer : layers) {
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
