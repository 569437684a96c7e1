#include "hostapi/masks/slotentry.h"

#include <algorithm>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

std::string_view SlotEntry::monthAbbreviation(int month) { return monthName(month).substr(0, shortNameLength); }

std::optional<int> SlotEntry::findMonth(std::string_view abbreviation) {
  for (int month = 0; month < monthsPerYear; month++) {
    if (monthAbbreviation(month) == abbreviation) return month;
  }
  return std::nullopt;
}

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
    if (!slots_[i].isLiteral()) slots_[i].text = slots_[i].blankText();
  }
}

std::optional<std::string> SlotEntry::textAfterTyping(const Slot& slot, std::string_view character) {
  if (slot.kind == SlotKind::monthName) {
    // Typing the same initial again goes on to the next month that has it: Jan, Jun, Jul.
    const int current = findMonth(slot.text).value_or(-1);
    for (int distance = 1; distance <= monthsPerYear; distance++) {
      const std::string_view name = monthAbbreviation((current + distance) % monthsPerYear);
      if (mbcs::compareNoCase(name.substr(0, 1), character) == 0) return std::string(name);
    }
    return std::nullopt;
  }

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

  // The caret stays on a month, because the next letter may choose another.
  selection = caretBeforeSlot(slots_[target].kind == SlotKind::monthName ? target : nextEditableSlot(target + 1));
  return true;
}

// Users also type the literals of a mask. That is accepted for the literal ahead of the caret, and for one that it has just skipped.
bool SlotEntry::typeLiteral(std::string_view character, MaskSelection& selection) const {
  const auto isTypedLiteral = [&](std::size_t index) { return slots_[index].isLiteral() && slots_[index].text == character; };
  const std::size_t next = slotAtOffset(selection.begin);
  if (next < slots_.size() && isTypedLiteral(next)) {
    selection = caretBeforeSlot(next + 1);
    return true;
  }
  return next > 0 && isTypedLiteral(next - 1);
}

void SlotEntry::erase(MaskSelection& selection, Direction direction) {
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
  const auto* text = std::get_if<std::string>(&value);
  if (!text) return;

  std::string_view rest = *text;
  for (Slot& slot : slots_) {
    if (slot.isLiteral() || rest.empty()) continue;
    const std::size_t size = mbcs::charSize(rest, 0);
    slot.text = applyPlaceholderCase(char(slot.kind), rest.substr(0, size));
    rest.remove_prefix(size);
  }
}

std::string TextEntry::valueText() const {
  std::string text;
  for (const Slot& slot : slots_) {
    if (!slot.isLiteral()) text += slot.text;
  }
  return std::string(trimTrailingBlanks(text));
}

}  // namespace vm
