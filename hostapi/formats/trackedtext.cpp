#include "hostapi/formats/trackedtext.h"

#include <algorithm>
#include <utility>

#include "hostapi/formats/formattedtext.h"
#include "mbcs/mbcs.h"

namespace vm {

TrackedText::TrackedText(std::vector<Character> shown) : shown_(std::move(shown)) {
  for (std::size_t i = 0; i < shown_.size(); i++) shown_[i].shownIndex = i;
  characters_ = shown_;
}

TrackedText TrackedText::afterStoring(std::string_view text, std::string_view value) {
  std::vector<Character> characters;
  for (const std::string_view character : splitCharacters(text)) characters.push_back({std::string(character), Origin::format});

  // The marks of the format more often stand in front.
  std::vector<std::string_view> rest = splitCharacters(value);
  for (auto character = characters.rbegin(); character != characters.rend() && !rest.empty(); ++character) {
    if (mbcs::compareNoCase(character->text, rest.back()) != 0) continue;
    character->origin = Origin::value;
    rest.pop_back();
  }
  return TrackedText(std::move(characters));
}

void TrackedText::change(std::string_view text, std::optional<Selection> selection) {
  const std::string oldText = this->text();
  if (text == oldText && !selection) return;

  earlier_.emplace_back(oldText, characters_);

  const std::vector<std::string_view> changed = splitCharacters(text);
  std::size_t mostBefore = characters_.size();
  std::size_t mostBehind = characters_.size();
  if (selection) {
    mostBefore = mbcs::bytesToChars(oldText, selection->begin);
    mostBehind -= std::min(mostBehind, mbcs::bytesToChars(oldText, selection->end));
  }

  const std::size_t mostKept = std::min(characters_.size(), changed.size());
  std::size_t before = 0;
  while (before < std::min(mostBefore, mostKept) && characters_[before].text == changed[before]) before++;
  const auto isSameFromEnd = [&](std::size_t index) {
    return characters_.end()[-std::ptrdiff_t(index)].text == changed.end()[-std::ptrdiff_t(index)];
  };
  std::size_t behind = 0;
  while (behind < std::min(mostBehind, mostKept - before) && isSameFromEnd(behind + 1)) behind++;

  std::vector<Character> result(characters_.begin(), characters_.begin() + std::ptrdiff_t(before));
  for (std::size_t i = before; i < changed.size() - behind; i++) result.push_back({std::string(changed[i]), Origin::typed});
  result.insert(result.end(), characters_.end() - std::ptrdiff_t(behind), characters_.end());
  characters_ = std::move(result);
}

void TrackedText::restore(std::string_view text) {
  const auto state = std::ranges::find(earlier_, text, &decltype(earlier_)::value_type::first);
  if (state == earlier_.end()) return change(text);

  std::vector<Character> restored = state->second;
  earlier_.emplace_back(this->text(), std::move(characters_));
  characters_ = std::move(restored);
}

void TrackedText::recognizeRetypedMarks() {
  if (!isCorrection()) return;

  const auto stands = [](const Character& character) { return character.origin != Origin::typed; };
  const auto isMark = [](const Character& character) { return character.origin == Origin::format; };
  // Somebody who types much more than stood in front of a mark means another one, such as that of an extension.
  constexpr std::size_t mostSurplus = 2;
  std::size_t next = 0;
  std::size_t firstTyped = 0;
  for (std::size_t i = 0; i < characters_.size(); i++) {
    if (stands(characters_[i])) {
      next = characters_[i].shownIndex + 1;
      firstTyped = i + 1;
      continue;
    }
    const auto following = std::find_if(characters_.begin() + std::ptrdiff_t(i), characters_.end(), stands);
    const std::size_t end = following == characters_.end() ? shown_.size() : std::max(next, following->shownIndex);
    for (std::size_t mark = next; mark < end; mark++) {
      // The characters of a literal follow each other, and one with a word counts only as a whole.
      const bool isContinued = i > 0 && stands(characters_[i - 1]) && characters_[i - 1].shownIndex + 1 == mark;
      if (!isMark(shown_[mark]) || (mark > 0 && isMark(shown_[mark - 1]) && !isContinued)) continue;
      if (i - firstTyped > mark - next + mostSurplus) continue;

      const auto begin = shown_.begin() + std::ptrdiff_t(mark);
      const auto endOfLiteral = std::find_if_not(begin, shown_.begin() + std::ptrdiff_t(end), isMark);
      const bool hasWord = std::any_of(begin, endOfLiteral, [](const Character& each) { return hasOnlyLettersAndDigits(each.text); });
      const std::size_t size = hasWord ? std::size_t(endOfLiteral - begin) : 1;
      const auto isRetyped = [&](const Character& shown, const Character& typed) { return !stands(typed) && typed.text == shown.text; };
      const auto typed = characters_.begin() + std::ptrdiff_t(i);
      if (size > characters_.size() - i || !std::equal(begin, begin + std::ptrdiff_t(size), typed, isRetyped)) continue;

      std::copy(begin, begin + std::ptrdiff_t(size), typed);
      next = mark + size;
      i += size - 1;
      firstTyped = i + 1;
      break;
    }
  }
}

bool TrackedText::isCorrection() const {
  return std::ranges::any_of(
      characters_, [](Origin origin) { return origin != Origin::typed; }, &Character::origin);
}

bool TrackedText::hasChangedWord() const {
  std::vector<bool> stands(shown_.size());
  for (const Character& character : characters_) {
    if (character.origin != Origin::typed) stands[character.shownIndex] = true;
  }
  const auto isMark = [](const Character& character) { return character.origin == Origin::format; };
  for (auto begin = std::ranges::find_if(shown_, isMark); begin != shown_.end(); begin = std::find_if(begin, shown_.end(), isMark)) {
    const auto end = std::find_if_not(begin, shown_.end(), isMark);
    const bool hasWord = std::any_of(begin, end, [](const Character& each) { return hasOnlyLettersAndDigits(each.text); });
    const auto firstStanding = stands.begin() + (begin - shown_.begin());
    if (hasWord && std::find(firstStanding, firstStanding + (end - begin), false) != firstStanding + (end - begin)) return true;
    begin = end;
  }
  return false;
}

std::string_view TrackedText::withoutMarksAtEnd(std::string_view text) const {
  for (auto character = characters_.rbegin(); character != characters_.rend() && character->origin == Origin::format; ++character)
    text.remove_suffix(character->text.size());
  return text;
}

std::string TrackedText::text() const {
  std::string text;
  for (const Character& character : characters_) text += character.text;
  return text;
}

std::string TrackedText::typedCharacters() const {
  std::string typed;
  for (const Character& character : characters_) {
    if (character.origin == Origin::typed) typed += character.text;
  }
  return typed;
}

std::string TrackedText::withoutMarksOfFormat() const {
  std::string value;
  for (const Character& character : characters_) {
    if (character.origin != Origin::format) value += character.text;
  }
  return value;
}

bool TrackedText::keepsOldCharacters(std::string_view value) const {
  if (value == withoutMarksOfFormat()) return true;

  // Each element tells whether so many bytes of the value can stand for the characters so far.
  std::vector<bool> reached(value.size() + 1);
  reached[0] = true;
  const auto isBlank = [](const Character& character) { return character.text == " "; };
  const auto end = std::find_if_not(characters_.rbegin(), characters_.rend(), isBlank).base();
  for (auto character = characters_.begin(); character != end; ++character) {
    if (character->origin == Origin::format) continue;
    std::vector<bool> next(reached.size());
    for (std::size_t size = 0; size < reached.size(); size++) {
      if (!reached[size]) continue;
      if (character->origin == Origin::typed) next[size] = true;
      if (value.substr(size).starts_with(character->text)) next[size + character->text.size()] = true;
    }
    reached = std::move(next);
  }
  return reached.back();
}

}  // namespace vm
