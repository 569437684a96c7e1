#include "hostapi/masks/slotentry.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/formattedtext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

constexpr std::string_view comparisonSigns = "<>=";

}  // namespace

std::string_view SlotEntry::monthAbbreviation(int month) { return monthName(month).substr(0, shortNameLength); }

bool SlotEntry::Slot::isWord() const { return isLiteral() && mbcs::isAlnum(mbcs::charAt(text, 0)); }

std::string SlotEntry::displayText() const {
  std::string text;
  for (const Slot& slot : slots_) text += slot.text;
  return text;
}

std::string SlotEntry::writtenFrom(std::size_t begin) const {
  std::string text;
  std::string literals;
  for (std::size_t i = begin; i < writtenEnd(); i++) {
    if (slots_[i].isLiteral()) {
      literals += slots_[i].text;
    } else if (!slots_[i].isBlank()) {
      text += std::exchange(literals, {}) + slots_[i].text;
    }
  }
  return text;
}

std::string SlotEntry::textAround(const TypedRun& run, bool typesPartsAnew) const {
  // The caret has skipped the literals that the person has not typed.
  std::size_t slot = slotAtOffset(run.caret());
  while (slot > 0 && slots_[slot - 1].isLiteral() && !run.takenKeys().ends_with(slots_[slot - 1].text)) slot--;
  if (isCorrectingPart() || run.takenKeys().empty()) return run.typedText() + writtenFrom(slot);

  // Whoever has gone on behind the refused key or into another part types the whole text anew.
  const std::size_t partEnd = endOfPart(slotAtOffset(run.begin()));
  if (run.refusedKeys().size() > 1 || slot > partEnd) return run.typedText();
  return run.typedText() + writtenFrom(typesPartsAnew ? partEnd : slot);
}

std::size_t SlotEntry::slotAtOffset(std::size_t offset) const {
  std::size_t index = 0;
  for (std::size_t slotBegin = 0; index < slots_.size() && slotBegin < offset; index++) slotBegin += slots_[index].text.size();
  return index;
}

MaskSelection SlotEntry::caretBeforeSlot(std::size_t index) const {
  std::size_t offset = 0;
  for (std::size_t i = 0; i < index; i++) offset += slots_[i].text.size();
  return {offset, offset};
}

std::size_t SlotEntry::nextEditableSlot(std::size_t index) const {
  while (index < slots_.size() && slots_[index].isLiteral()) index++;
  return index;
}

void SlotEntry::blankSlots(std::size_t begin, std::size_t end) {
  for (std::size_t i = begin; i < end; i++) {
    if (!slots_[i].isLiteral()) slots_[i] = {.kind = slots_[i].kind, .text = std::string(slots_[i].blankText())};
  }
}

bool SlotEntry::isTypingOn(const MaskSelection& selection) const {
  return skipped_ && selection.begin == selection.end && slotAtOffset(selection.end) == skipped_->end;
}

void SlotEntry::skipLiterals(std::size_t slot, MaskSelection& selection) {
  skipped_ = {slot, nextEditableSlot(slot)};
  selection = caretBeforeSlot(skipped_->end);
}

void SlotEntry::endTyping() {
  skipped_.reset();
  monthLetters_.clear();
  monthRest_ = {};
}

std::size_t SlotEntry::endOfPart(std::size_t slot) const {
  while (slot < slots_.size() && !slots_[slot].isLiteral()) slot++;
  return slot;
}

void SlotEntry::beginRun(const MaskSelection& selection) {
  endCorrection();
  const std::size_t caret = slotAtOffset(selection.begin);
  if (caret == 0 || slots_[caret - 1].isLiteral()) return;

  const std::size_t end = endOfPart(caret - 1);
  const bool isInFrontOfNextPart = caret == end && caret < slots_.size() && !slots_[caret].isLiteral();
  if (!isInFrontOfNextPart) correctedPartEnd_ = end;
}

bool SlotEntry::leavesCorrectedPart(const MaskSelection& selection) const {
  const std::size_t next = nextEditableSlot(slotAtOffset(selection.begin));
  const bool isReplaced = next < slotAtOffset(selection.end);
  if (!correctedPartEnd_ || next < *correctedPartEnd_ || isReplaced) return false;
  if (next == slots_.size()) return true;
  if (next >= writtenEnd()) return false;

  const auto slots = slots_.begin();
  return std::any_of(slots + std::ptrdiff_t(next), slots + std::ptrdiff_t(endOfPart(next)),
                     [](const Slot& slot) { return !slot.isBlank(); });
}

std::optional<std::string> SlotEntry::monthAfterTyping(const Slot& slot, std::string_view letter) {
  const int current = findMonth(slot.text).value_or(-1);
  const auto findFrom = [&](int first, std::string_view beginning) -> std::optional<std::string> {
    for (int distance = 0; distance < monthsPerYear; distance++) {
      const std::string_view name = monthAbbreviation((first + distance) % monthsPerYear);
      if (mbcs::compareNoCase(name.substr(0, beginning.size()), beginning) == 0) return std::string(name);
    }
    return std::nullopt;
  };

  const std::string letters = monthLetters_ + std::string(letter);
  std::optional<std::string> month = monthLetters_.empty() ? std::nullopt : findFrom(std::max(current, 0), letters);
  if (month) {
    monthLetters_ = letters;
  } else if (monthLetters_.empty() || mbcs::compareNoCase(monthLetters_, letter) == 0) {
    month = findFrom(current + 1, letter);
    if (month) monthLetters_ = letter;
  }
  return month;
}

std::optional<std::string> SlotEntry::textAfterTyping(const Slot& slot, std::string_view character) {
  if (slot.kind == SlotKind::monthName) return monthAfterTyping(slot, character);

  const mbcs::Character code = mbcs::charAt(character, 0);
  if (slot.kind == SlotKind::digit && !mbcs::isDigit(code)) return std::nullopt;
  if (slot.kind == SlotKind::letterOrDigit && !mbcs::isAlnum(code)) return std::nullopt;
  return applyPlaceholderCase(char(slot.kind), character);
}

// A literal comes before a slot that also takes the character, because users type the literals of a mask as well.
bool SlotEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  const std::string_view monthRest = std::exchange(monthRest_, {});
  if (isTypingOn(selection)) {
    if (!monthRest.empty() && mbcs::compareNoCase(monthRest.substr(0, 1), character) == 0) {
      monthRest_ = monthRest.substr(1);
      return true;
    }
    if (const auto skipped = findLiteral(character, skipped_->begin, skipped_->end)) {
      skipped_->begin = *skipped + 1;
      endCorrection();
      return true;
    }
  }

  // In front of the first place, a mark is that of the mask, even if the caret has skipped it.
  const std::size_t caret = slotAtOffset(selection.begin);
  const std::size_t first = caret <= nextEditableSlot(0) ? 0 : caret;
  const std::size_t target = nextEditableSlot(first);
  if (const auto literal = findLiteral(character, first, target)) {
    typeLiteral(*literal, selection);
    return true;
  }

  // Behind the first group of (212) 555-1234, a person also types a hyphen. It is not the one that ends the next group, nor a character of
  // it.
  const bool isBehindFullGroup = isTypingOn(selection) && skipped_->begin < skipped_->end;
  if (takesOtherMarks_ && isBehindFullGroup && separatesGroups(character)) {
    skipped_->begin = skipped_->end;
    return true;
  }

  if (leavesCorrectedPart(selection)) return false;
  const auto text = target < slots_.size() ? textAfterTyping(slots_[target], character) : std::nullopt;
  if (!text) return endGroup(character, selection);
  if (correctedPartEnd_ && target >= *correctedPartEnd_) endCorrection();

  blankSlots(first, slotAtOffset(selection.end));
  slots_[target].text = *text;

  // The caret stays on a month until its name is complete, because the next letter may choose another.
  const bool isIncompleteMonth = slots_[target].kind == SlotKind::monthName && monthLetters_.size() < shortNameLength;
  if (!isIncompleteMonth) monthLetters_.clear();
  if (slots_[target].kind == SlotKind::monthName && !isIncompleteMonth)
    monthRest_ = monthName(*findMonth(slots_[target].text)).substr(shortNameLength);
  skipLiterals(isIncompleteMonth ? target : target + 1, selection);
  return true;
}

std::optional<std::size_t> SlotEntry::findLiteral(std::string_view character, std::size_t begin, std::size_t end) const {
  while (begin < end && (slots_[begin].text != character || (ignoresWords_ && slots_[begin].isWord()))) begin++;
  return begin < end ? std::optional(begin) : std::nullopt;
}

void SlotEntry::typeLiteral(std::size_t literal, MaskSelection& selection) {
  blankSlots(slotAtOffset(selection.begin), slotAtOffset(selection.end));
  monthLetters_.clear();
  endCorrection();
  skipped_ = {literal + 1, literal + 1};
  selection = caretBeforeSlot(literal + 1);
}

bool SlotEntry::endGroup(std::string_view character, MaskSelection& selection) {
  const std::size_t selectionEnd = slotAtOffset(selection.end);
  std::size_t next = slotAtOffset(selection.begin);
  const auto isFree = [&] { return next < selectionEnd || slots_[next].isBlank() || !monthLetters_.empty(); };
  while (next < slots_.size() && !slots_[next].isLiteral() && isFree()) next++;

  std::size_t end = next;
  while (end < slots_.size() && slots_[end].isLiteral()) end++;
  const std::optional<std::size_t> literal = findLiteral(character, next, end);
  if (literal) typeLiteral(*literal, selection);
  return literal.has_value();
}

bool SlotEntry::typeAll(std::string_view text, MaskSelection& selection) {
  const std::vector<Slot> previousSlots = slots_;
  const MaskSelection previousSelection = selection;
  endTyping();
  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    const std::string_view character = text.substr(offset, mbcs::charSize(text, offset));
    if (typeCharacter(character, selection) || character == " ") continue;

    slots_ = previousSlots;
    selection = previousSelection;
    endTyping();
    return false;
  }
  return true;
}

MaskSelection SlotEntry::caretBehindText(std::size_t end) const {
  while (end > 0 && (slots_[end - 1].isLiteral() || slots_[end - 1].isBlank())) end--;
  return caretBeforeSlot(nextEditableSlot(end));
}

bool SlotEntry::isFull(const MaskSelection& selection) const { return selection.isCaret() && selection.end == displayText().size(); }

void SlotEntry::erase(MaskSelection& selection, Direction direction) {
  endTyping();
  std::size_t begin = slotAtOffset(selection.begin);
  std::size_t end = slotAtOffset(selection.end);
  if (begin == end && direction == Direction::forward) {
    while (end < slots_.size() && (slots_[end].isLiteral() || slots_[end].isBlank())) end++;
    end = std::min(end + 1, slots_.size());
  } else if (begin == end && begin > 0) {
    begin--;
    while (begin > 0 && slots_[begin].isLiteral()) begin--;
  }

  blankSlots(begin, end);
  selection = caretBeforeSlot(begin);
}

std::optional<MaskEntry::PlainText> SlotEntry::withoutLiteral(std::size_t caret, Direction direction) const {
  std::size_t literal = slotAtOffset(caret);
  if (direction == Direction::backward) {
    if (literal-- == 0) return std::nullopt;
  } else {
    while (literal < slots_.size() && !slots_[literal].isLiteral() && slots_[literal].isBlank()) literal++;
  }

  // In front of the first place, Delete means what stands there.
  const bool isInFront = direction == Direction::forward && literal < nextEditableSlot(0);
  if (literal >= slots_.size() || !slots_[literal].isLiteral() || isInFront || writtenFrom(0).empty()) return std::nullopt;

  PlainText plain;
  for (std::size_t i = 0; i < literal; i++) {
    if (slots_[i].isLiteral() || !slots_[i].isBlank()) plain.text += slots_[i].text;
  }
  plain.caret = plain.text.size();
  plain.text += writtenFrom(literal + 1);
  return plain;
}

void SlotEntry::eraseOverwritten(const MaskEntry& typed, const MaskSelection& selection, const MaskSelection& typedSelection) {
  const auto& typedEntry = dynamic_cast<const SlotEntry&>(typed);
  const std::size_t typedEnd = typedEntry.slotAtOffset(typedSelection.end);

  // The letters that are left of a month's name still choose a month.
  const std::size_t caret = slotAtOffset(selection.begin);
  for (std::size_t i = monthLetters_.empty() ? caret : caret + 1; i < slots_.size(); i++) {
    if (i < typedEnd || slots_[i].text != typedEntry.slots_[i].text) blankSlots(i, i + 1);
  }
}

std::optional<TextEntry::WordlessKeys> TextEntry::withoutWords(std::string_view keys) const {
  WordlessKeys result;
  const auto takes = [&](const Slot& slot) { return mbcs::compareNoCase(keys.substr(0, slot.text.size()), slot.text) == 0; };
  const auto take = [&](std::size_t size) {
    result.text += keys.substr(0, size);
    keys.remove_prefix(size);
  };

  // A caret behind the words with which the mask begins is at its beginning.
  std::size_t index = slotAtOffset(selectionBeforeRun_.begin);
  if (index <= nextEditableSlot(0)) index = 0;

  bool hasWord = false;
  while (index < slots_.size() && !keys.empty()) {
    const std::size_t end = nextEditableSlot(index);
    const bool isAtBegin = index == 0;
    bool isBehindWord = false;
    bool hasMarkInFront = false;
    for (; index < end; index++) {
      const Slot& literal = slots_[index];
      const bool isOtherMark = (!isAtBegin || isBehindWord) && !keys.empty() && separatesGroups(keys) &&
                               std::none_of(slots_.begin() + std::ptrdiff_t(index), slots_.begin() + std::ptrdiff_t(end), takes);
      const bool isTyped = takes(literal) || (isOtherMark && !literal.isWord());
      if (literal.isWord()) {
        if (!isTyped && !keys.empty()) return std::nullopt;
        keys.remove_prefix(isTyped ? literal.text.size() : 0);
        result.hasMarkOfWord |= hasMarkInFront;
        hasWord = isBehindWord = true;
        continue;
      }
      result.hasMarkOfWord |= isTyped && isBehindWord;
      result.lacksMarkOfWord |= !isTyped && isBehindWord;
      result.hasMarkBehindWord |= isTyped && hasWord;
      hasMarkInFront |= isTyped && isAtBegin;
      if (!isTyped) continue;
      result.text += literal.text;
      keys.remove_prefix(mbcs::charSize(keys, 0));
    }

    // The literal behind the group can end it early.
    const std::size_t groupBegin = index;
    while (index < slots_.size() && !slots_[index].isLiteral() && !keys.empty()) {
      const auto nextLiteral = std::ranges::find_if(slots_.begin() + std::ptrdiff_t(index), slots_.end(), &Slot::isLiteral);
      const bool takesAll = slots_[index].kind != SlotKind::digit && slots_[index].kind != SlotKind::letterOrDigit;
      if (!takesAll && nextLiteral != slots_.end() && !nextLiteral->isWord() && takes(*nextLiteral)) {
        if (index == groupBegin) return std::nullopt;
        index = std::size_t(nextLiteral - slots_.begin());
        break;
      }
      take(mbcs::charSize(keys, 0));
      index++;
    }
  }
  result.text += keys;
  return hasWord ? std::optional(result) : std::nullopt;
}

int TextEntry::retype(std::string_view keys, MaskSelection& selection) {
  slots_ = slotsBeforeRun_;
  selection = selectionBeforeRun_;
  endTyping();
  beginRun(selection);
  int refused = 0;
  for (std::size_t offset = 0; offset < keys.size(); offset += mbcs::charSize(keys, offset)) {
    const std::string_view character = keys.substr(offset, mbcs::charSize(keys, offset));
    refused += !SlotEntry::typeCharacter(character, selection);
  }
  return refused;
}

bool TextEntry::typeReadingWords(std::string_view character, MaskSelection& selection) {
  const std::string keys = run_.takenKeys() + std::string(character);
  const std::optional<WordlessKeys> wordless = withoutWords(keys);

  // Where the text fills the mask, a blank behind it does not show that its first letters are words of the mask.
  const bool isBlankBehindText = character == " " && SlotEntry::isFull(selection);
  MaskSelection typedSelection;
  const int refusedWithWords = wordless ? retype(wordless->text, typedSelection) : 0;
  const bool isFullWithWords = wordless && SlotEntry::isFull(typedSelection);
  const int refused = retype(keys, typedSelection);

  if (isBlankBehindText && wordless && !wordless->hasMarkOfWord && refusedWithWords == 0) {
    retype(run_.takenKeys(), selection);
    return true;
  }

  bool hasWords = false;
  isUnclear_ = false;
  if (wordless && wordless->hasMarkOfWord) {
    hasWords = true;
  } else if (wordless && refusedWithWords == 0) {
    hasWords = refused > 0 || !wordless->lacksMarkOfWord;
    isUnclear_ = hasWords && (refused == 0 || !(isFullWithWords || wordless->hasMarkBehindWord));
  }
  mayHaveWords_ = wordless && !isFullWithWords;
  if (hasWords) retype(wordless->text, typedSelection);
  selection = typedSelection;
  return (hasWords ? refusedWithWords : refused) == 0;
}

void TextEntry::endRun() {
  run_ = {};
  isUnclear_ = false;
  mayHaveWords_ = false;
  hasBlankInGroup_ = false;
}

std::string_view TextEntry::withPlainBlank(std::string_view character) const {
  const bool isBlank = character.size() == 1 && isAnyBlank(character.front());
  const auto isOfMask = [character](const Slot& slot) { return slot.isLiteral() && slot.text == character; };
  return isBlank && std::ranges::none_of(slots_, isOfMask) ? " " : character;
}

bool TextEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  character = withPlainBlank(character);
  if (!run_.continueAt(selection, displayText())) {
    slotsBeforeRun_ = slots_;
    selectionBeforeRun_ = selection;
    beginRun(selection);
    isUnclear_ = mayHaveWords_ = false;
  }
  const TextEntry before = *this;
  MaskSelection typedSelection = selection;
  const std::string blank = std::exchange(hasBlankInGroup_, false) ? " " : "";
  const bool isLetterOrDigit = mbcs::isAlnum(mbcs::charAt(character, 0));
  const bool isBehindBlank = isLetterOrDigit && !blank.empty();
  const bool isTaken = !run_.isBlocked() && !isBehindBlank &&
                       (ignoresWords_ ? typeReadingWords(character, typedSelection) : SlotEntry::typeCharacter(character, typedSelection));
  if (isTaken) {
    selection = typedSelection;
    run_.add(character, selection);
    return true;
  }

  slots_ = before.slots_;
  isUnclear_ = before.isUnclear_;
  mayHaveWords_ = before.mayHaveWords_;
  const bool isEndOfText = isLetterOrDigit && (hasSkippedPlaces(selection) || leavesCorrectedPart(selection));
  const bool isComparison = comparisonSigns.find(character) != comparisonSigns.npos;

  // In "(####) ######", 089/1234567 and 08 91234567 have other groups than the mask. A blank alone can stand for an empty place.
  hasBlankInGroup_ = character == " " && wouldMoveGroups(selection);
  const bool isOtherGroup = isBehindBlank || (!isLetterOrDigit && character != " " && wouldMoveGroups(selection));

  // In "##/20##", 12/1999 has another word than the mask, and in "##h##", 9h30 has other groups.
  const auto isLikeWord = [&](const Slot& slot) {
    const bool areDigits = isDigit(character.front()) && isDigit(slot.text.front());
    return slot.isWord() && (areDigits || mbcs::compareNoCase(slot.text, character) == 0);
  };
  const bool isOtherWord = std::ranges::any_of(slots_, isLikeWord);
  if (run_.isBlocked() || isUnclear_ || isComparison || isEndOfText || isOtherGroup || isOtherWord)
    run_.refuse(blank + std::string(character), selection, false);
  return false;
}

bool TextEntry::isInsideGroup(const MaskSelection& selection) const {
  const std::size_t caret = slotAtOffset(selection.begin);
  return caret > 0 && caret < endOfPart(caret) && !slots_[caret - 1].isLiteral();
}

bool TextEntry::isMark(std::string_view character) const {
  const auto isLiteral = [character](const Slot& slot) { return slot.isLiteral() && !slot.isWord() && slot.text == character; };
  return separatesGroups(character) || std::ranges::any_of(slots_, isLiteral);
}

bool TextEntry::hasRunIntoGroup(const MaskSelection& selection) const {
  std::size_t begin = slotAtOffset(selection.begin);
  while (begin > 0 && !slots_[begin - 1].isLiteral()) begin--;
  const std::size_t typedInGroup = selection.begin - caretBeforeSlot(begin).begin;
  const std::string& keys = run_.takenKeys();
  if (keys.size() <= typedInGroup) return false;
  const std::size_t before = mbcs::charStart(keys, keys.size() - typedInGroup - 1);
  return !isMark(std::string_view(keys).substr(before, mbcs::charSize(keys, before)));
}

bool TextEntry::wouldMoveGroups(const MaskSelection& selection) const {
  const bool isInLastGroup = nextEditableSlot(endOfPart(slotAtOffset(selection.begin))) == slots_.size();
  return isInsideGroup(selection) && (!isInLastGroup || hasRunIntoGroup(selection));
}

bool TextEntry::endsInOtherGroup() const {
  const MaskSelection caret{run_.caret(), run_.caret()};
  const std::string& keys = run_.takenKeys();
  const bool hasMark = std::ranges::any_of(splitCharacters(keys), [this](std::string_view key) { return isMark(key); });
  return hasMark && isInsideGroup(caret) && hasRunIntoGroup(caret);
}

bool TextEntry::mayHaveEndedGroup() const {
  const std::string& keys = run_.takenKeys();
  const bool isTypedAnew = slotAtOffset(selectionBeforeRun_.begin) <= nextEditableSlot(0);
  const bool isShownText = mbcs::compareNoCase(trimTrailingBlanks(keys), trimTrailingBlanks(displayText())) == 0;
  if (!isTypedAnew || isShownText) return false;

  for (std::size_t index = 0; index < slots_.size(); index++) {
    const std::string& text = slots_[index].text;
    if (slots_[index].isLiteral() || slots_[index].isBlank() || mbcs::isAlnum(mbcs::charAt(text, 0)) || keys.find(text) == keys.npos)
      continue;

    const std::size_t end = endOfPart(index);
    const std::size_t next = nextEditableSlot(end);
    if (next < slots_.size() && findLiteral(text, end, next)) return true;
  }
  return false;
}

bool TextEntry::isGap(const std::vector<Slot>& slots, std::size_t index) {
  if (!slots[index].isEmptyPlace()) return false;

  const auto begin = slots.begin() + std::ptrdiff_t(index);
  const auto isFilled = [](const Slot& slot) { return slot.takesNoBlank() && !slot.isBlank(); };
  return std::any_of(begin, std::ranges::find_if(begin, slots.end(), &Slot::isLiteral), isFilled);
}

bool TextEntry::hasNewGap() const {
  for (std::size_t i = 0; i < slots_.size(); i++) {
    if (isGap(slots_, i) && !isGap(slotsOfValue_, i)) return true;
  }
  return false;
}

bool TextEntry::hasSkippedPlaces(const MaskSelection& selection) const {
  const auto typed = slots_.begin() + std::ptrdiff_t(slotAtOffset(selectionBeforeRun_.begin));
  return selection.isCaret() && SlotEntry::isFull(selection) && std::ranges::any_of(typed, slots_.end(), &Slot::isEmptyPlace);
}

bool SlotEntry::hasOnlyMarks(std::string_view keys) const {
  const bool isEmpty = std::ranges::all_of(slots_, [](const Slot& slot) { return slot.isLiteral() || slot.isBlank(); });
  return isEmpty && keys.find_first_not_of(' ') != keys.npos && keys.size() < displayText().size();
}

bool SlotEntry::awaitsClosingMark(std::string_view keys) const {
  const auto isMark = [](std::string_view character) { return character != " " && !mbcs::isAlnum(mbcs::charAt(character, 0)); };
  const auto isUntypedMark = [&](const Slot& slot) { return slot.isLiteral() && isMark(slot.text); };
  const bool typesMarks = std::ranges::any_of(keys, [&](const char& key) { return isMark({&key, 1}); });
  return typesMarks && skipped_ && std::any_of(slots_.begin() + std::ptrdiff_t(skipped_->begin), slots_.end(), isUntypedMark);
}

bool TextEntry::isFull(const MaskSelection& selection) const {
  // Further digits can still show that the separators have left places empty by mistake.
  if (awaitsClosingMark(run_.takenKeys()) || hasSkippedPlaces(selection)) return false;
  const auto caret = slots_.begin() + std::ptrdiff_t(slotAtOffset(selection.end));
  const auto isPlace = [](const Slot& slot) { return !slot.isLiteral(); };
  const bool isTypedAnew = slotAtOffset(selectionBeforeRun_.begin) <= nextEditableSlot(0);
  const bool hasFilledMask = std::count_if(slots_.begin(), caret, isPlace) >= std::ranges::count(pieces_, true, &MaskPiece::isPlaceholder);
  const bool isRestEmpty = std::all_of(caret, slots_.end(), [](const Slot& slot) { return slot.isLiteral() || slot.isBlank(); });
  return !mayHaveWords_ && (SlotEntry::isFull(selection) || (isTypedAnew && hasFilledMask && isRestEmpty));
}

void TextEntry::erase(MaskSelection& selection, Direction direction) {
  endRun();
  SlotEntry::erase(selection, direction);
}

void TextEntry::setValue(const DbValue& value) {
  endRun();
  endTyping();
  slots_.clear();
  const auto* text = std::get_if<std::string>(&value);
  for (MaskPlace& place : fillTextMask(pieces_, text ? *text : "")) {
    slots_.push_back({.kind = SlotKind(place.placeholder), .text = std::move(place.text)});
  }
  slotsOfValue_ = slots_;
  ignoresWords_ = std::ranges::any_of(slots_, &Slot::isWord);
  takesOtherMarks_ = true;
}

std::string TextEntry::valueText() const {
  if (const std::optional<std::string> refused = refusedText()) return *refused;

  // The error message should quote what the user sees.
  if (hasNewGap()) return displayText();

  std::string text;
  for (const Slot& slot : slots_) {
    if (!slot.isLiteral()) text += slot.text;
  }
  return std::string(trimTrailingBlanks(text));
}

bool TextEntry::takesPunctuation() const {
  return std::ranges::any_of(slots_, [](const Slot& slot) {
    return slot.kind == SlotKind::anyCharacter || slot.kind == SlotKind::upperCase || slot.kind == SlotKind::lowerCase;
  });
}

bool TextEntry::followsMask(std::string_view text) const {
  const auto isInPlace = [](std::string_view character, const Slot& slot) { return !slot.isLiteral() || slot.text == character; };
  return std::ranges::any_of(slots_, &Slot::isLiteral) && std::ranges::equal(splitCharacters(text), slots_, isInPlace);
}

bool TextEntry::paste(std::string_view copied, MaskSelection& selection) {
  endRun();
  std::string text;
  for (const std::string_view character : splitCharacters(selection.begin == 0 ? withoutCopiedIndent(copied) : copied))
    text += withPlainBlank(character);
  const std::string_view withoutBlanks = trimLeadingBlanks(text);
  if (selection.begin == 0 && !withoutBlanks.empty() && !followsMask(text)) text = std::string(withoutBlanks);

  // A text that is as long as the mask comes from another cell, whose blanks also count.
  const std::vector<Slot> previous = slots_;
  const std::size_t size = displayText().size();
  MaskSelection caret = selection;
  if (text.size() == size || (selection.begin == 0 && selection.end == size)) {
    blankSlots(0, slots_.size());
    caret = {};
  }

  // Only a mask without separators leaves out those of the text. In "(####) ######", (089) 1234567 is not (0891) 234567.
  std::string letters;
  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    if (mbcs::isAlnum(mbcs::charAt(text, offset))) letters.append(text, offset, mbcs::charSize(text, offset));
  }
  const bool isComparison = text.find_first_of(comparisonSigns) != text.npos;
  const bool hasOnlyPlaces = std::ranges::none_of(slots_, &Slot::isLiteral) && !takesPunctuation();
  const bool isEmpty = letters.empty() && text.size() != size && !takesPunctuation();
  if (isEmpty || (!typeAll(text, caret) && (isComparison || !hasOnlyPlaces || !typeAll(letters, caret)))) {
    slots_ = previous;
    endRun();
    return false;
  }
  selection = caret;
  return true;
}

}  // namespace vm
