#include "hostapi/masks/maskentry.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "hostapi/formats/number.h"
#include "hostapi/masks/dateentry.h"
#include "hostapi/masks/numberentry.h"
#include "hostapi/masks/slotentry.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

class ChoiceEntry : public MaskEntry {
 public:
  explicit ChoiceEntry(Choices choices) : choices_(std::move(choices)) {}
  std::unique_ptr<MaskEntry> clone() const override { return std::make_unique<ChoiceEntry>(*this); }

  void setValue(const DbValue& value) override {
    initialValue_.clear();
    if (const auto* text = std::get_if<std::string>(&value)) initialValue_ = *text;
    if (const auto* number = std::get_if<double>(&value)) initialValue_ = formatGeneralNumber(*number);

    const auto found = std::ranges::find(choices_, initialValue_, &Choice::value);
    current_ = found == choices_.end() ? noChoice : int(found - choices_.begin());
  }

  std::string displayText() const override { return current_ == noChoice ? initialValue_ : choices_[current_].display; }
  std::string valueText() const override { return current_ == noChoice ? initialValue_ : choices_[current_].value; }

  // Goes to the next choice that begins with the character, wrapping around at the end.
  bool typeCharacter(std::string_view character, MaskSelection& selection) override {
    for (int distance = 1; distance <= choiceCount(); distance++) {
      const int index = (current_ + distance) % choiceCount();
      const std::string& display = choices_[index].display;
      if (mbcs::compareNoCase(display.substr(0, character.size()), character) != 0) continue;

      current_ = index;
      selection = {display.size(), display.size()};
      return true;
    }
    return false;
  }

  // Takes the display text of a choice.
  bool paste(std::string_view text, MaskSelection& selection) override {
    const auto found =
        std::ranges::find_if(choices_, [text](const Choice& choice) { return mbcs::compareNoCase(choice.display, text) == 0; });
    if (found == choices_.end()) return false;
    current_ = int(found - choices_.begin());
    selection = {found->display.size(), found->display.size()};
    return true;
  }

  // A choice can only be replaced by another.
  void erase(MaskSelection&, Direction) override {}
  bool isFull(const MaskSelection&) const override { return false; }

  void spin(double amount, const MaskSelection&) override { current_ = std::clamp(current_ + int(amount), 0, choiceCount() - 1); }

 private:
  static constexpr int noChoice = -1;

  int choiceCount() const { return int(choices_.size()); }

  const Choices choices_;
  int current_ = noChoice;

  // A value that is not among the choices is shown as it is.
  std::string initialValue_;
};

}  // namespace

std::unique_ptr<MaskEntry> MaskEntry::forChoices(Choices choices) {
  return choices.empty() ? nullptr : std::make_unique<ChoiceEntry>(std::move(choices));
}

std::unique_ptr<MaskEntry> MaskEntry::forMask(std::string_view mask, MaskKind kind, const NumberCheck& fits) {
  if (!EditMask::compile(mask, kind)) return nullptr;

  const std::vector<MaskPiece> pieces = splitMask(mask, kind);
  if (kind == MaskKind::text) return std::make_unique<TextEntry>(pieces);
  if (isNumberMask(kind)) return std::make_unique<NumberEntry>(pieces, kind, fits);
  return std::make_unique<DateEntry>(pieces, kind);
}

}  // namespace vm
