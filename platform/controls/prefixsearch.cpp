#include "platform/controls/prefixsearch.h"

#include "platform/text/codepage.h"
#include "platform/window/queue.h"

namespace platform {

namespace {

// After a pause of this many milliseconds a typed character begins a new prefix.
constexpr unsigned searchPause = 1000;

bool isDigit(char c) { return c >= '0' && c <= '9'; }

bool hasText(const ListTexts& list, long entry, std::string_view text) {
  return CodePage::active().compareNoCase(list.textOf(entry), text) == 0;
}

// Returns the entry that has been typed in full, or else one that only begins so. Each search has its own start.
std::optional<long> findTypedEntry(const ListTexts& list, std::string_view typed, long wholeStart, long prefixStart) {
  for (long distance = 0; distance < list.count; distance++) {
    const long entry = (wholeStart + distance) % list.count;
    if (hasText(list, entry, typed)) return entry;
  }
  return findEntryByPrefix(list, typed, prefixStart);
}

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
  if (prefix_.empty()) return begin(character, list, current);

  // 12,0 is not 120.
  if (hasIgnored_ && isDigit(character.front())) return std::nullopt;

  // The search goes on from where it began, so that whoever types the text of the current entry comes back to it, and not to another one with
  // the same text.
  const std::string longer = prefix_ + std::string(character);
  const long start = start_.value_or(0);
  if (const std::optional<long> found = findTypedEntry(list, longer, start, start)) {
    prefix_ = longer;
    return found;
  }

  const bool isRepeatedLetter = CodePage::active().compareNoCase(prefix_, character) == 0 && !isDigit(character.front());
  if (isRepeatedLetter && current && !hasText(list, *current, prefix_)) return findEntryByPrefix(list, prefix_, *current + 1);
  hasIgnored_ = true;
  return std::nullopt;
}

std::optional<long> PrefixSearch::begin(std::string_view character, const ListTexts& list, std::optional<long> current) {
  const std::optional<long> found = findTypedEntry(list, character, current.value_or(0), current ? *current + 1 : 0);
  if (found) prefix_ = character;
  start_ = current;
  hasIgnored_ = false;
  return found;
}

}  // namespace platform
