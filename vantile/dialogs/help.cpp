#include "vantile/dialogs/help.h"

#include "hostapi/formats/number.h"
#include "platform/controls/help.h"

namespace vn {

namespace {

// The values of "help.command". Any other value shows the contents.
constexpr int helpByContextNumber = 1;
constexpr int helpByKeyword = 2;

}  // namespace

bool hasHelpFile(const VnInstance& vantile) {
  const auto* const settings = vantile.state.find<HelpSettings>();
  return settings && !settings->file.empty();
}

void showHelp(const VnInstance& vantile, platform::Window owner, HelpTopic topic, std::string_view fallback) {
  if (!hasHelpFile(vantile)) return;

  const HelpSettings settings = *vantile.state.find<HelpSettings>();
  std::string text = settings.*topic;
  if (text.empty()) text = fallback.empty() ? settings.defaultTopic : fallback;

  if (settings.command == helpByContextNumber) {
    platform::winHelp(owner, settings.file, platform::HELP_CONTEXT, std::to_string(vm::parseLeadingInteger(text)));
  } else {
    platform::winHelp(owner, settings.file, settings.command == helpByKeyword ? platform::HELP_KEY : platform::HELP_CONTENTS, text);
  }
}

}  // namespace vn
