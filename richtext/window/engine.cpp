#include "richtext/window/engine.h"

#include <map>
#include <utility>

namespace richtext {
namespace {

// The map is never destroyed, because windows may still be destroyed while the process exits.
std::map<Param, std::shared_ptr<Engine>>& enginesByWindow() {
  static auto* const engines = new std::map<Param, std::shared_ptr<Engine>>;
  return *engines;
}

}  // namespace

std::shared_ptr<Engine> engineOf(Window window) {
  const auto found = enginesByWindow().find(window.id());
  return found == enginesByWindow().end() ? nullptr : found->second;
}

std::vector<std::shared_ptr<Engine>> allEngines() {
  std::vector<std::shared_ptr<Engine>> engines;
  for (const auto& [id, engine] : enginesByWindow()) engines.push_back(engine);
  return engines;
}

void addEngine(std::shared_ptr<Engine> engine) {
  const Param id = engine->window.id();
  enginesByWindow()[id] = std::move(engine);
}

void removeEngine(Window window) { enginesByWindow().erase(window.id()); }

void closePreview(Engine& engine) {
  if (engine.preview) send(engine.window, msg::togglePreview);
}

std::shared_ptr<Engine> engineOfPreview(Window window) {
  for (; window; window = window.getParent()) {
    if (const std::shared_ptr<Engine> engine = engineOf(window.getParent())) return engine->preview == window ? engine : nullptr;
  }
  return nullptr;
}

}  // namespace richtext
