#include "richtext/control/messagetable.h"

#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "richtext/control/fieldedit.h"

namespace richtext::control {
namespace {

using Handlers = std::unordered_map<unsigned, Handler>;

struct Registry {
  Handlers messages;
  Handlers commands;
  std::vector<Listener> listeners;
};

// The registry is never destroyed, because windows may still receive messages while the process exits.
Registry& registry() {
  static auto* const instance = new Registry;
  return *instance;
}

void addHandlers(Handlers& handlers, std::initializer_list<Handler> rows) {
  for (const Handler& row : rows) {
    if (!handlers.emplace(row.number, row).second) throw std::logic_error(std::to_string(row.number) + " has two handlers.");
  }
}

}  // namespace

Handler toEngine(unsigned number, unsigned engineMessage) {
  return {number, [engineMessage](Control& control, Param wParam, Param lParam) {
            return control.engine.sendMessage(engineMessage, wParam, lParam);
          }};
}

MessageTable::MessageTable(std::initializer_list<Handler> rows) { addHandlers(registry().messages, rows); }

TextMessageTable::TextMessageTable(std::initializer_list<Handler> rows) {
  for (const Handler& row : rows) {
    const auto run = [row](Control& control, Param first, Param second) {
      const FieldEditPause pause(control);
      return row.run(control, first, second);
    };
    addHandlers(registry().messages, {{row.number, run}});
  }
}

CommandTable::CommandTable(std::initializer_list<Handler> rows) { addHandlers(registry().commands, rows); }

ListenerTable::ListenerTable(std::initializer_list<Listener> rows) { registry().listeners.insert(registry().listeners.end(), rows); }

const Handler* findHandler(unsigned message) {
  const auto found = registry().messages.find(message);
  return found == registry().messages.end() ? nullptr : &found->second;
}

Param runCommand(Control& control, int id, int code, Window child) {
  const auto found = registry().commands.find(unsigned(id));
  return found == registry().commands.end() ? 0 : found->second.run(control, code, child.id());
}

void runListeners(Control& control, Notification notification) {
  for (const Listener& listener : registry().listeners) {
    if (listener.notification == notification && control.exists()) listener.run(control);
  }
}

}  // namespace richtext::control
