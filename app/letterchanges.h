#pragma once
// Finds out what the user has changed in the window of a letter: its text, and the settings that have property sheets.

#include <map>
#include <optional>
#include <string>

#include "app/definitiontext.h"
#include "app/session.h"

namespace app {

struct LetterState {
  // The text with its formats, as RTCM_COMPARABLERTF gives it.
  std::string document;

  // Those of the written syntax. The texts in it also contain values of the current row.
  DefinitionSettings settings;
};

LetterState letterStateOf(const Session& session);

// The new value of each changed setting, or nullopt if it has its default again.
using LetterChanges = std::map<SettingName, std::optional<std::string>>;

// The marks of tabs, blanks and line ends are no changes, because the user switches them on just to look at the text.
LetterChanges changesBetween(const LetterState& former, const LetterState& current);

}  // namespace app
