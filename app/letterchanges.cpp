#include "app/letterchanges.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "include/kqrtc80.h"

namespace app {

LetterState letterStateOf(const Session& session) {
  const VnParam document = vnSendMessage(session.window(), RTCM_COMPARABLERTF, 0, 0);
  std::string syntax = session.describe("vantile.syntax");
  std::erase(syntax, '\r');
  return {reinterpret_cast<const char*>(document), DefinitionText(std::move(syntax)).settings()};
}

LetterChanges changesBetween(const LetterState& former, const LetterState& current) {
  LetterChanges changes;
  for (const auto& [name, value] : former.settings) {
    if (!current.settings.contains(name)) changes[name] = std::nullopt;
  }
  for (const auto& [name, value] : current.settings) {
    const auto found = former.settings.find(name);
    if (found == former.settings.end() || found->second != value) changes[name] = value;
  }

  constexpr std::string_view marks[] = {"richtext.returnsvisible", "richtext.spacesvisible", "richtext.tabsvisible"};
  const bool hasSameText = former.document == current.document;
  std::erase_if(changes, [&](const auto& change) {
    const std::string& keyword = change.first.keyword;
    return keyword == "text" ? hasSameText : std::ranges::count(marks, keyword) > 0;
  });
  return changes;
}

}  // namespace app
