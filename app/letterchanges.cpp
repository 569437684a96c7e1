#include "app/letterchanges.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "app/scriptvalue.h"
#include "include/kqrtc80.h"

namespace app {

namespace {

bool isTextModified(const Session& session) {
  const ScriptObject letter(vmObjectNew(VMO_RICHTEXT, session.window(), nullptr), vmObjectFree);
  const ScriptCall call(vmCallNew(nullptr, letter.get(), nullptr, 0), vmCallFree);
  return rtc_attrModifiedGet(call.get(), 0) == VM_CALL_DONE && vmCallValue(call.get(), VM_RESULT)->number != 0;
}

}  // namespace

DefinitionSettings letterSettings(const Session& session) {
  std::string syntax = session.describe("vantile.syntax");
  std::erase(syntax, '\r');
  return DefinitionText(std::move(syntax)).settings();
}

LetterChanges letterChangesSince(const DefinitionSettings& former, const Session& session) {
  const DefinitionSettings current = letterSettings(session);
  LetterChanges changes;
  for (const auto& [name, value] : former) {
    if (!current.contains(name)) changes[name] = std::nullopt;
  }
  for (const auto& [name, value] : current) {
    const auto found = former.find(name);
    if (found == former.end() || found->second != value) changes[name] = value;
  }

  std::vector<std::string_view> ignored{"richtext.returnsvisible", "richtext.spacesvisible", "richtext.tabsvisible", "units"};
  if (!isTextModified(session)) ignored.push_back("text");
  std::erase_if(changes, [&](const auto& change) { return std::ranges::count(ignored, change.first.keyword) > 0; });
  return changes;
}

}  // namespace app
