// The property sheets of the selected text and of a picture.
#include <algorithm>
#include <cstdint>
#include <limits>
#include <string>

#include "hostapi/formats/number.h"
#include "richtext/control/commands/sheets/sheet.h"
#include "richtext/control/commands/sheets/sheets.h"
#include "richtext/control/operations/designer.h"

namespace richtext::control {
namespace {

class SelectedTextPage : public ControlPage {
 public:
  explicit SelectedTextPage(PropertySheetRun& run)
      : ControlPage(run, {.dialog = 1005, .help = 246}), alignment_(send(control.engine, msg::alignment)) {}

  // The selected paragraphs may be aligned differently, and stay so unless the user chooses an alignment.
  void update() override {
    if (isChanged()) send(control.engine, msg::setAlignment, alignment_);
  }

 private:
  static constexpr int alignmentId = 2006;

  struct Choice {
    SheetText text;
    Alignment alignment;
  };

  static constexpr Choice choices[] = {{centerChoice, Alignment::centered},
                                       {justifyChoice, Alignment::justified},
                                       {leftChoice, Alignment::left},
                                       {rightChoice, Alignment::right}};

  void fill() override {
    for (const Choice& choice : choices) addChoice(alignmentId, loadText(choice.text));
    select(alignmentId, int(std::ranges::find(choices, alignment_, &Choice::alignment) - choices));
  }

  bool read() override {
    if (selection(alignmentId) != platform::CB_ERR) alignment_ = choices[selection(alignmentId)].alignment;
    markDesignChanged(control);
    return true;
  }

  Alignment alignment_;
};

class PicturePage : public ControlPage {
 public:
  explicit PicturePage(PropertySheetRun& run) : ControlPage(run, {.dialog = 1002, .help = 245}) {}

  // The engine keeps pixels and rounds down, so setting a length that it has reported would make it smaller.
  void update() override {
    if (!isChanged()) return;

    send(control.engine, msg::setScaling, scaling_);
    if (offset_ != send(control.engine, msg::pictureOffset)) send(control.engine, msg::setPictureOffset, offset_);
    if (size_ != send(control.engine, msg::pictureSize)) send(control.engine, msg::setPictureSize, size_);
    markDesignChanged(control);
  }

 private:
  // The radio buttons are in the order of Scaling.
  enum ItemId { naturalId = 2012, stretchedId, fittedId, widthId = 2016, heightId, xId, yId };

  void fill() override {
    const Pair size = send(control.engine, msg::pictureSize);
    const SignedPair offset = send(control.engine, msg::pictureOffset);
    showNumber(widthId, size.x);
    showNumber(heightId, size.y);
    showNumber(xId, offset.x);
    showNumber(yId, offset.y);
    dialog.checkRadioButton(naturalId, fittedId, naturalId + int(send(control.engine, msg::scaling)));
    enableEdits();
  }

  void command(int id, int) override {
    if (id >= naturalId && id <= fittedId) enableEdits();
  }

  bool read() override {
    size_ = {numberAs<std::uint16_t>(widthId), numberAs<std::uint16_t>(heightId)};
    offset_ = {numberAs<std::int16_t>(xId), numberAs<std::int16_t>(yId)};
    scaling_ = isChecked(naturalId) ? Scaling::natural : isChecked(stretchedId) ? Scaling::stretched : Scaling::fitted;
    return true;
  }

  void enableEdits() const {
    for (const ItemId id : {widthId, heightId}) item(id).enableWindow(!isChecked(naturalId));
    for (const ItemId id : {xId, yId}) item(id).enableWindow(isChecked(naturalId));
  }

  // The edits have whole numbers in document units. An offset is negative if the picture is cut at its left or upper edge.
  void showNumber(ItemId id, int number) const { dialog.setDlgItemText(id, std::to_string(number)); }

  // Returns the nearest number to the typed one that a message to the engine can hold. A text that is no number gives 0.
  template <class Half>
  int numberAs(ItemId id) const {
    const int typed = vm::parseLeadingInteger(dialog.getDlgItemText(id));
    return std::clamp<int>(typed, std::numeric_limits<Half>::min(), std::numeric_limits<Half>::max());
  }

  Scaling scaling_ = Scaling::natural;
  Pair size_;
  SignedPair offset_;
};

}  // namespace

bool showSelectedTextSheet(Control& control) {
  PropertySheetRun run(control, PropertySheetRun::Subject::content);
  SelectedTextPage textPage(run);
  vm::FontPage fontPage = run.makeFontPage(Backdrop::text);
  run.add(textPage);
  run.addHostPage(fontPage, fontTitle);
  return run.show(selectedTextCaption);
}

bool showPictureSheet(Control& control) {
  PropertySheetRun run(control, PropertySheetRun::Subject::content);
  PicturePage page(run);
  run.add(page);
  return run.show(pictureCaption);
}

}  // namespace richtext::control
