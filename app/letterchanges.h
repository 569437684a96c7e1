#pragma once
// Finds out what the user has changed in the window of a letter: its text, and the settings that have property sheets.

#include <map>
#include <optional>
#include <string>

#include "app/definitiontext.h"
#include "app/session.h"

namespace app {

// Returns the settings that the written syntax of the open letter has. The texts among them also contain values of the current row.
DefinitionSettings letterSettings(const Session& session);

// The new value of each changed setting, or nullopt if it has its default again.
using LetterChanges = std::map<SettingName, std::optional<std::string>>;

// Compares the open letter with its former settings. The marks of tabs, blanks and line ends are no changes, because the user switches them
// on just to look at the text. Nor is the unit, in which all other lengths of the definition are written.
LetterChanges letterChangesSince(const DefinitionSettings& former, const Session& session);

}  // namespace app
