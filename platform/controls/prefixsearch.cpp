#include "platform/controls/prefixsearch.h"

#include <algorithm>
#include <utility>

#include "platform/text/codepage.h"
#include "platform/window/messages.h"
#include "platform/window/queue.h"

namespace platform {

namespace {

// After a pause of this many milliseconds a typed character begins a new prefix.
constexpr unsigned searchPause = 1000;

bool isDigit(char c) { return c >= '0' && c <= '9'; }

bool isSameText(std::string_view a, std::string_view b) { return CodePage::active().compareNoCase(a, b) == 0; }

// A database can fill texts up with blanks, which nobody types.
std::string textWithoutPadding(const ListTexts& list, long entry) {
  std::string text = list.textOf(entry);
  text.erase(text.find_last_not_of(' ') + 1);
  return text;
}

// Returns the entry that has been typed in full, or else one that only begins so. Each search has its own start. Of entries that differ
// only in their case, such as mg and Mg, the one in the typed case is meant.
std::optional<long> findTypedEntry(const ListTexts& list, std::string_view typed, long wholeStart, long prefixStart) {
  std::optional<long> inOtherCase;
  for (long distance = 0; distance < list.count; distance++) {
    const long entry = (wholeStart + distance) % list.count;
    const std::string text = textWithoutPadding(list, entry);
    if (text == typed || (list.shortTextOf && list.shortTextOf(entry) == typed)) return entry;
    if (!inOtherCase && isSameText(text, typed)) inOtherCase = entry;
  }
  return inOtherCase ? inOtherCase : findEntryByPrefix(list, typed, prefixStart);
}

// Returns whether the text consists of nothing but this letter, in any case. A repeated digit belongs to a number.
bool repeatsLetter(std::string_view text, std::string_view letter) {
  if (isDigit(letter.front())) return false;
  for (; !text.empty(); text.remove_prefix(std::min(letter.size(), text.size()))) {
    if (!isSameText(text.substr(0, letter.size()), letter)) return false;
  }
  return true;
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
  const bool isAfterPause = getMessageTime() - lastTime_ >= searchPause;
  lastTime_ = getMessageTime();
  const bool isNewWord = std::exchange(isWordEnded_, false) || isAfterPause;

  // Whoever corrects a word may have thought about it.
  if (character == "\b") return takeBack(current);

  if (isNewWord) {
    word_ = {};
    steps_.clear();
  }
  Word before = word_;
  const std::optional<long> found = word_.prefix.empty() ? begin(character, list, current) : continueWord(character, list, current);
  steps_.push_back({.word = std::move(before), .entryBefore = current, .entryBehind = found ? found : current});
  return found;
}

std::optional<long> PrefixSearch::continueWord(std::string_view character, const ListTexts& list, std::optional<long> current) {
  // 12,0 is not 120.
  if (word_.hasIgnored && isDigit(character.front())) return std::nullopt;

  // The search goes on from where it began, so that whoever types the text of the current entry comes back to it, and not to another one
  // with the same text.
  const std::string longer = word_.prefix + std::string(character);
  const long start = word_.start.value_or(0);
  if (const std::optional<long> found = findTypedEntry(list, longer, start, start)) {
    word_.prefix = longer;
    return found;
  }

  const bool isShownInFull = current && isSameText(textWithoutPadding(list, *current), word_.prefix);
  if (current && !isShownInFull && repeatsLetter(word_.prefix, character)) {
    word_.prefix = longer;
    return findEntryByPrefix(list, character, *current + 1);
  }
  word_.hasIgnored = true;
  return std::nullopt;
}

std::optional<long> PrefixSearch::begin(std::string_view character, const ListTexts& list, std::optional<long> current) {
  // The rest of a word whose first character no entry has would lead to other entries. Whoever chooses one in another way ends the word.
  if (word_.hasIgnored && word_.start == current) return std::nullopt;

  std::optional<long> found = findTypedEntry(list, character, current.value_or(0), current ? *current + 1 : 0);

  // Nobody would notice that another entry with the same text has been chosen.
  while (found && current && found != current && textWithoutPadding(list, *found) == textWithoutPadding(list, *current))
    found = findEntryByPrefix(list, character, *found + 1);

  word_ = {.prefix = found ? std::string(character) : "", .start = current, .hasIgnored = !found && character != " "};
  return found;
}

void PrefixSearch::pressKey(int key) {
  const bool isFunctionKey = key >= VK_F1 && key < VK_NUMLOCK;
  const bool isEditingKey = key >= VK_PRIOR && key <= VK_DELETE;
  if (isFunctionKey || isEditingKey || key == VK_TAB || key == VK_RETURN || key == VK_ESCAPE) endWord();
}

// Another entry that has been chosen since ends the word.
std::optional<long> PrefixSearch::takeBack(std::optional<long> current) {
  if (steps_.empty() || steps_.back().entryBehind != current) {
    *this = {};
    return std::nullopt;
  }
  const Step step = std::move(steps_.back());
  steps_.pop_back();
  word_ = step.word;
  return step.entryBefore;
}

}  // namespace platform
