#include "platform/controls/help.h"

#include <string>

#include "platform/controls/messagebox.h"

namespace platform {
namespace {

std::string placeInHelpFile(int command, const std::string& topic) {
  if (command == HELP_CONTEXT) return "topic " + topic;
  return command == HELP_KEY ? "the keyword \"" + topic + "\"" : "the contents";
}

}  // namespace

bool winHelp(Window owner, std::string_view file, int command, std::string_view topic) {
  if (file.empty()) return false;

  messageBox(owner, "See " + placeInHelpFile(command, std::string(topic)) + " in the help file " + std::string(file) + ".", "Help", MB_OK);
  return true;
}

}  // namespace platform
