#pragma once
// The "help." properties, which say what the Help buttons of the engine's dialogs open. They are in `vantile.state` once one is used.

#include <string>

#include "vantile/record/property.h"

namespace vn {

struct HelpSettings : Record {
  // 1 opens a topic by its number, 2 by its keyword, and any other value opens the contents.
  int command = 0;

  std::string file;
  std::string defaultTopic;
  std::string importTopic;
  std::string argumentsTopic;
  std::string criteriaTopic;
  std::string saveAsTopic;
  std::string crosstabTopic;
  std::string filterTopic;
  std::string sortTopic;
  std::string sortExpressionTopic;
};

}  // namespace vn
