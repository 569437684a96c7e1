#include "platform/controls/prefixsearch.h"

#include "platform/text/codepage.h"
#include "platform/window/queue.h"

namespace platform {

namespace {

// After a pause of this many milliseconds a typed character begins a new prefix.
constexpr unsigned searchPause = 1000;

}  // namespace

std::optional<long> findEntryByPrefix(const ListTexts& list, std::string_view prefix, long start) {
  for (long distance = 0; distance < list.count; distance++) {
    const long entry = (start + distance) % list.count;
    if (CodePage::active().compareNoCase(list.textOf(entry).substr(0, prefix.size()), prefix) == 0) return entry;
  }
  return std::nullopt;
}

std::optional<long> PrefixSearch::typeCharacter(std::string_view character, const ListTexts& list, std::optional<long> current) {
  if (getMessageTime() - lastTime_ >= searchPause) prefix_.clear();
  lastTime_ = getMessageTime();

  // A longer prefix is searched from where the search began, so that whoever types the text of the current entry comes back to it, and not
  // to another one with the same text.
  if (!prefix_.empty()) {
    prefix_ += character;
    if (const std::optional<long> found = findEntryByPrefix(list, prefix_, start_.value_or(0))) return found;
  }

  prefix_ = character;
  start_ = current;
  const bool isWholeText = current && CodePage::active().compareNoCase(list.textOf(*current), prefix_) == 0;
  const std::optional<long> found = findEntryByPrefix(list, prefix_, !current ? 0 : isWholeText ? *current : *current + 1);
  if (!found) prefix_.clear();
  return found;
}

}  // namespace platform
