#include "hostapi/masks/slotentry.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

std::string_view SlotEntry::monthAbbreviation(int month) { return monthName(month).substr(0, shortNameLength); }

std::string SlotEntry::displayText() const {
  std::string text;
  for (const Slot& slot : slots_) text += slot.text;
  return text;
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
  } else if ((month = findFrom(current + 1, letter))) {
    // Typing the same initial again goes on to the next month that has it: Jan, Jun, Jul.
    monthLetters_ = letter;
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
  if (isTypingOn(selection)) {
    if (const auto skipped = findLiteral(character, skipped_->begin, skipped_->end)) {
      skipped_->begin = *skipped + 1;
      return true;
    }
  }

  const std::size_t first = slotAtOffset(selection.begin);
  const std::size_t target = nextEditableSlot(first);
  if (const auto literal = findLiteral(character, first, target)) {
    typeLiteral(*literal, selection);
    return true;
  }

  const auto text = target < slots_.size() ? textAfterTyping(slots_[target], character) : std::nullopt;
  if (!text) return endGroup(character, selection);

  blankSlots(first, slotAtOffset(selection.end));
  slots_[target].text = *text;

  // The caret stays on a month until its name is complete, because the next letter may choose another.
  const bool isIncompleteMonth = slots_[target].kind == SlotKind::monthName && monthLetters_.size() < shortNameLength;
  if (!isIncompleteMonth) monthLetters_.clear();
  skipLiterals(isIncompleteMonth ? target : target + 1, selection);
  return true;
}

std::optional<std::size_t> SlotEntry::findLiteral(std::string_view character, std::size_t begin, std::size_t end) const {
  while (begin < end && slots_[begin].text != character) begin++;
  return begin < end ? std::optional(begin) : std::nullopt;
}

void SlotEntry::typeLiteral(std::size_t literal, MaskSelection& selection) {
  blankSlots(slotAtOffset(selection.begin), slotAtOffset(selection.end));
  monthLetters_.clear();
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

std::size_t SlotEntry::endOfText() const {
  const auto isTyped = [](const Slot& slot) { return !slot.isLiteral() && !slot.isBlank(); };
  const auto last = std::find_if(slots_.rbegin(), slots_.rend(), isTyped).base();
  return caretBeforeSlot(nextEditableSlot(std::size_t(last - slots_.begin()))).end;
}

bool SlotEntry::isFull(const MaskSelection& selection) const { return selection.end == displayText().size(); }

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

void TextEntry::setValue(const DbValue& value) {
  endTyping();
  slots_.clear();
  const auto* text = std::get_if<std::string>(&value);
  for (MaskPlace& place : fillTextMask(pieces_, text ? *text : "")) {
    slots_.push_back({.kind = SlotKind(place.placeholder), .text = std::move(place.text)});
  }
}

std::string TextEntry::valueText() const {
  std::string text;
  for (const Slot& slot : slots_) {
    if (!slot.isLiteral()) text += slot.text;
  }
  return std::string(trimTrailingBlanks(text));
}

bool TextEntry::paste(std::string_view text, MaskSelection& selection) {
  // A text that is as long as the mask comes from another cell, whose blanks also count.
  const std::vector<Slot> previous = slots_;
  const std::size_t size = displayText().size();
  MaskSelection caret = selection;
  if (text.size() == size || (selection.begin == 0 && selection.end == size)) {
    blankSlots(0, slots_.size());
    caret = {};
  }

  std::string letters;
  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    if (mbcs::isAlnum(mbcs::charAt(text, offset))) letters += text.substr(offset, mbcs::charSize(text, offset));
  }
  if (!typeAll(text, caret) && !typeAll(letters, caret)) {
    slots_ = previous;
    return false;
  }
  selection = caret;
  return true;
}

}  // namespace vm
