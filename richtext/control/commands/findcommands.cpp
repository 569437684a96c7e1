// The commands Find, Find Next, Find Previous and Replace, which come from the pop-up menu or as messages.
#include <optional>
#include <string>

#include "richtext/control/commands/commands.h"
#include "richtext/control/dialogs/find.h"
#include "richtext/control/dialogs/search.h"
#include "richtext/control/messagetable.h"
#include "richtext/control/operations/selection.h"

namespace richtext::control {
namespace {

int searchOptionsOf(const FindSettings& settings) {
  int options = 0;
  if (!settings.matchesCase) options |= ignoreCase;
  if (settings.wholeWords) options |= wholeWord;
  if (settings.direction == FindDirection::up) options |= backward;
  if (settings.direction != FindDirection::all) options |= fromCaret;
  return options;
}

FindSettings withDirection(FindSettings settings, FindDirection direction) {
  settings.direction = direction;
  return settings;
}

bool selectMatch(Control& control, const FindSettings& settings) {
  return settings.text && findText(control, *settings.text, searchOptionsOf(settings)) > 0;
}

// A match is selected with the caret at its start, so a search down from there finds it again. The selection stays as it is.
bool isMatchSelected(Control& control, const FindSettings& settings) {
  if (!settings.text || !anchorOf(control)) return false;

  const LinePosition caret = caretOf(control);
  const std::optional<LinePosition> anchor = anchorOf(control);
  const int options = searchOptionsOf(withDirection(settings, FindDirection::down)) | newSearch;
  send(control.engine, msg::pushView);
  const bool isFound = send(control.engine, msg::find, options, settings.text->c_str()) == SearchResult::found;
  const bool isSame = isFound && caretOf(control) == caret && anchorOf(control) == anchor;
  send(control.engine, msg::popView);
  return isSame;
}

bool selectNextMatch(Control& control, const FindSettings& settings) {
  const bool skipsSelection = settings.direction == FindDirection::down && isMatchSelected(control, settings);
  return selectMatch(control, settings) && (!skipsSelection || findNext(control) > 0);
}

void findWithDialog(Control& control) {
  FindSettings& settings = control.state<FindSettings>();
  if (findDialogBox(control.window, settings)) selectNextMatch(control, settings);
}

template <FindDirection direction>
void findAgain(Control& control) {
  const FindSettings settings = withDirection(control.state<FindSettings>(), direction);
  if (!control.isDisplayOnly) {
    selectNextMatch(control, settings);
  } else if (settings.text) {
    // A display-only text has no selection, so the previous match is the one that begins at the caret.
    send(control.engine, msg::find, searchOptionsOf(settings), settings.text->c_str());
  }
}

// Carries out the buttons of one Replace dialog.
class Replacer {
 public:
  explicit Replacer(Control& control) : control_(control) {}

  void operator()(ReplaceAction action, const std::string& replacement) {
    const FindSettings chosen = control_.state<FindSettings>();
    const bool goesOn = chosen.direction == FindDirection::all && chosen == running_ && action != ReplaceAction::replaceAll;
    const FindSettings settings = goesOn ? withDirection(chosen, FindDirection::down) : chosen;

    const bool isFound = action == ReplaceAction::findNext ? selectNextMatch(control_, settings) : replace(action, settings, replacement);
    running_ = isFound && action != ReplaceAction::replaceAll ? std::optional(chosen) : std::nullopt;
  }

 private:
  // Returns whether there was a match.
  bool replace(ReplaceAction action, const FindSettings& settings, const std::string& replacement) const {
    const bool takesSelection = settings.direction != FindDirection::all && isMatchSelected(control_, settings);
    if (!takesSelection && !selectMatch(control_, settings)) return false;

    if (action == ReplaceAction::replaceAll) {
      replaceAllMatches(control_.engine, *settings.text, replacement, searchOptionsOf(settings));
    } else {
      replaceMatch(control_.engine, replacement, searchOptionsOf(settings));
    }
    return true;
  }

  Control& control_;

  // The settings of the search that is under way. The direction "All" starts at the top only for a new one.
  std::optional<FindSettings> running_;
};

void replaceWithDialog(Control& control) {
  ReplaceDialogRecord record{control.state<FindSettings>(), Replacer(control)};
  replaceDialogBox(control.window, record);
}

const CommandTable findMenuCommands{
    on(findCommand, findWithDialog),
    on(findNextCommand, findAgain<FindDirection::down>),
    on(findPreviousCommand, findAgain<FindDirection::up>),
    on(replaceCommand, replaceWithDialog),
};

const MessageTable findMessages{
    on(RTCM_FIND, findWithDialog),
    on(RTCM_FINDNEXT, findAgain<FindDirection::down>),
    on(RTCM_FINDPREVIOUS, findAgain<FindDirection::up>),
    on(RTCM_REPLACE, replaceWithDialog),
};

}  // namespace
}  // namespace richtext::control
