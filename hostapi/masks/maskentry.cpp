#include "hostapi/masks/maskentry.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <utility>
#include <variant>

#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/dateentry.h"
#include "hostapi/masks/numberentry.h"
#include "hostapi/masks/slotentry.h"
#include "mbcs/mbcs.h"
#include "platform/controls/prefixsearch.h"

namespace vm {

namespace {

class ChoiceEntry : public MaskEntry {
 public:
  explicit ChoiceEntry(Choices choices) : choices_(std::move(choices)) {}

  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<ChoiceEntry>(*this); }

  void setValue(const DbValue& value) override {
    search_ = {};
    initialValue_.clear();
    if (const auto* text = std::get_if<std::string>(&value)) initialValue_ = *text;
    if (const auto* number = std::get_if<double>(&value)) initialValue_ = formatGeneralNumber(*number);

    const auto found = std::ranges::find(choices_, initialValue_, &Choice::value);
    current_ = found == choices_.end() ? noChoice : int(found - choices_.begin());
  }

  std::string displayText() const override { return current_ == noChoice ? initialValue_ : choices_[current_].display; }
  std::string valueText() const override { return current_ == noChoice ? initialValue_ : choices_[current_].value; }

  // Goes to the choice that begins with the characters typed so far, as a drop-down list does.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override {
    const platform::ListTexts texts{.count = choiceCount(), .textOf = [this](long index) { return choices_[std::size_t(index)].display; }};
    const std::optional<long> current = current_ == noChoice ? std::nullopt : std::optional<long>(current_);
    const std::optional<long> found = search_.typeCharacter(character, texts, current);
    if (!found) return false;

    current_ = int(*found);
    const std::size_t end = displayText().size();
    selection = {end, end};
    return true;
  }

  // Takes the display text of a choice.
  bool paste(std::string_view text, MaskSelection& selection) override {
    const std::string plain = withOrdinaryBlanks(text);
    const auto found = std::ranges::find_if(
        choices_, [&plain](const Choice& choice) { return mbcs::compareNoCase(withOrdinaryBlanks(choice.display), plain) == 0; });
    if (found == choices_.end()) return false;
    current_ = int(found - choices_.begin());
    selection = {found->display.size(), found->display.size()};
    return true;
  }

  // A choice can only be replaced by another: Backspace takes back the last typed character.
  void erase(MaskSelection& selection, Direction direction) override {
    direction == Direction::backward ? void(typeCharacter("\b", selection)) : caretMoved();
  }
  bool isFull(const MaskSelection&) const override { return false; }

  void caretMoved() override { search_.endWord(); }

  bool spin(double amount, const MaskSelection&) override {
    search_.endWord();
    current_ = std::clamp(current_ + int(amount), 0, choiceCount() - 1);
    return true;
  }

 private:
  static constexpr int noChoice = -1;

  int choiceCount() const { return int(choices_.size()); }

  const Choices choices_;
  int current_ = noChoice;
  platform::PrefixSearch search_;

  // A value that is not among the choices is shown as it is.
  std::string initialValue_;
};

}  // namespace

std::unique_ptr<MaskEntry> MaskEntry::forChoices(Choices choices) {
  return choices.empty() ? nullptr : std::make_unique<ChoiceEntry>(std::move(choices));
}

std::unique_ptr<MaskEntry> MaskEntry::forMask(std::string_view mask, MaskKind kind, const NumberCheck& fitOf) {
  if (!EditMask::compile(mask, kind)) return nullptr;

  const std::vector<MaskPiece> pieces = splitMask(mask, kind);
  if (kind == MaskKind::text) return std::make_unique<TextEntry>(pieces);
  if (isNumberMask(kind)) return std::make_unique<NumberEntry>(pieces, kind, fitOf);
  return std::make_unique<DateEntry>(pieces, kind);
}

}  // namespace vm
