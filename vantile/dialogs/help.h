#pragma once
// What the Help buttons of the engine's dialogs do. The application names the file and the topics through the "help." properties.

#include <string>
#include <string_view>

#include "platform/window/window.h"
#include "vantile/props/helpsettings.h"
#include "vantile/record/instance.h"

namespace vn {

// The setting that holds the topic of one dialog, such as &HelpSettings::filterTopic.
using HelpTopic = std::string HelpSettings::*;

bool hasHelpFile(const VnInstance& vantile);

// Shows a dialog's topic over the window `owner`. If that topic is not set, it shows `fallback`, and without one the default topic.
// Does nothing if there is no help file. The Vantile may be gone afterwards, but this never throws, so a dialog procedure can call it.
void showHelp(const VnInstance& vantile, platform::Window owner, HelpTopic topic, std::string_view fallback = {});

}  // namespace vn
