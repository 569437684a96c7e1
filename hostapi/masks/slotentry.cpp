#include "hostapi/masks/slotentry.h"

#include <algorithm>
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
    if (slots_[i].isLiteral()) continue;
    slots_[i].text = slots_[i].blankText();
    slots_[i].isBlank = true;
  }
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
  if ((slot.kind == SlotKind::digit || slot.kind == SlotKind::dateDigit) && !mbcs::isDigit(code)) return std::nullopt;
  if (slot.kind == SlotKind::letterOrDigit && !mbcs::isAlnum(code)) return std::nullopt;
  return applyPlaceholderCase(char(slot.kind), character);
}

bool SlotEntry::typeCharacter(std::string_view character, MaskSelection& selection) {
  const std::size_t first = slotAtOffset(selection.begin);
  const std::size_t target = nextEditableSlot(first);
  const auto text = target < slots_.size() ? textAfterTyping(slots_[target], character) : std::nullopt;
  if (!text) return typeLiteral(character, selection);

  blankSlots(first, slotAtOffset(selection.end));
  slots_[target].text = *text;
  slots_[target].isBlank = false;

  // The caret stays on a month until its name is complete, because the next letter may choose another.
  const bool isIncompleteMonth = slots_[target].kind == SlotKind::monthName && monthLetters_.size() < shortNameLength;
  if (!isIncompleteMonth) monthLetters_.clear();
  selection = caretBeforeSlot(isIncompleteMonth ? target : nextEditableSlot(target + 1));
  return true;
}

// Users also type the literals of a mask. That is accepted for the literal ahead of the caret, and for one that it has just skipped.
bool SlotEntry::typeLiteral(std::string_view character, MaskSelection& selection) const {
  const auto isTypedLiteral = [&](std::size_t index) { return slots_[index].isLiteral() && slots_[index].text == character; };
  std::size_t next = slotAtOffset(selection.begin);
  if (next + 1 < slots_.size() && slots_[next].kind == SlotKind::monthName && isTypedLiteral(next + 1) && !monthLetters_.empty()) next++;
  if (next < slots_.size() && isTypedLiteral(next)) {
    selection = caretBeforeSlot(next + 1);
    return true;
  }
  return next > 0 && isTypedLiteral(next - 1);
}

void SlotEntry::erase(MaskSelection& selection, Direction direction) {
  monthLetters_.clear();
  std::size_t begin = slotAtOffset(selection.begin);
  std::size_t end = slotAtOffset(selection.end);
  if (begin == end && direction == Direction::forward) {
    end = std::min(nextEditableSlot(begin) + 1, slots_.size());
  } else if (begin == end && begin > 0) {
    begin--;
    while (begin > 0 && slots_[begin].isLiteral()) begin--;
  }

  blankSlots(begin, end);
  selection = caretBeforeSlot(begin);
}

TextEntry::TextEntry(const std::vector<MaskPiece>& pieces) {
  for (const MaskPiece& piece : pieces) slots_.push_back({piece.isPlaceholder ? SlotKind(piece.text[0]) : SlotKind::literal, piece.text});
  blankSlots(0, slots_.size());
}

void TextEntry::setValue(const DbValue& value) {
  blankSlots(0, slots_.size());
  hiddenRest_.clear();
  const auto* text = std::get_if<std::string>(&value);
  if (!text) return;

  std::string_view rest = *text;
  for (Slot& slot : slots_) {
    if (slot.isLiteral() || rest.empty()) continue;
    const std::size_t size = mbcs::charSize(rest, 0);
    slot.text = applyPlaceholderCase(char(slot.kind), rest.substr(0, size));
    slot.isBlank = false;
    rest.remove_prefix(size);
  }
  hiddenRest_ = rest;
}

std::string TextEntry::valueText() const {
  std::string text;
  for (const Slot& slot : slots_) {
    if (!slot.isLiteral()) text += slot.text;
  }

  // Whoever erases the end of the shown text means the end of the value.
  const auto last = std::ranges::find_if_not(slots_.rbegin(), slots_.rend(), &Slot::isLiteral);
  if (last != slots_.rend() && !last->isBlank) text += hiddenRest_;
  return std::string(trimTrailingBlanks(text));
}

}  // namespace vm
