#include "richtext/window/messagetable.h"

#include <stdexcept>
#include <string>
#include <unordered_map>

namespace richtext {
namespace {

// The map is never destroyed, because windows may still receive messages while the process exits.
std::unordered_map<unsigned, Handler>& handlersByMessage() {
  static auto* const handlers = new std::unordered_map<unsigned, Handler>;
  return *handlers;
}

}  // namespace

MessageTable::MessageTable(std::vector<Handler> rows) {
  for (Handler& row : rows) {
    const unsigned number = row.number;
    if (!handlersByMessage().emplace(number, std::move(row)).second)
      throw std::logic_error("Message " + std::to_string(number) + " has two handlers.");
  }
}

const Handler* findHandler(unsigned message) {
  const auto found = handlersByMessage().find(message);
  return found == handlersByMessage().end() ? nullptr : &found->second;
}

}  // namespace richtext
