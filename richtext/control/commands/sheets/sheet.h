#pragma once
// What the property sheets of a control have in common. A function that opens one makes a PropertySheetRun, makes its pages as local
// objects, adds them, and shows the sheet.

#include <list>
#include <memory>

#include "hostapi/pages/fontpage.h"
#include "hostapi/pages/sheetpage.h"
#include "include/kqrtc80_design.h"
#include "platform/controls/propertysheet.h"
#include "richtext/control/commands/sheets/store.h"

namespace richtext::control {

// Ids of the library's string table.
enum SheetText : unsigned {
  inputFieldCaption = 501,
  pictureCaption = 502,
  computeCaption = 504,
  controlCaption = 505,
  selectedTextCaption = 506,
  fontTitle = 511,
  pointerTitle = 512,
  rightChoice = 516,
  leftChoice = 517,
  centerChoice = 518,
  justifyChoice = 519,
  unusableNameMessage = 522,
  missingNameMessage = 523,
  excessiveMarginsMessage = 540,
  defaultChoice = 527,
  portraitChoice = 528,
  landscapeChoice = 529,

  // The names of the papers from code 1 on. The last one is empty.
  firstPaperName = 3660,
  lastPaperName = 3701,
  unknownPaperName = 3702,
};

class ControlPage;

class PropertySheetRun {
 public:
  // While the control is display-only, the user can only read a sheet whose subject is a part of the document.
  enum class Subject { control, content };

  PropertySheetRun(Control& control, Subject subject);

  void add(ControlPage& page);
  void addHostPage(vm::SheetPage& page, SheetText title);
  void addDesignPage(const RtcSheetPage& page);

  // Makes the Font page for the format at the caret. Its background is the color of `backdrop`.
  vm::FontPage makeFontPage(Backdrop backdrop);

  // Returns whether the pages were applied, even if the user cancelled afterwards.
  bool show(SheetText caption);

  Control& control;
  const std::unique_ptr<SettingsStore> store;

 private:
  const bool isReadOnly_;
  platform::PropertySheet sheet_;

  // The dialogs hold the addresses of these.
  std::list<RtcSheetPage> designPages_;
};

// A page whose template belongs to this library.
class ControlPage : public vm::SheetPage {
 public:
  struct Ids {
    int dialog;
    int help;
  };

  ControlPage(PropertySheetRun& run, Ids ids)
      : SheetPage("kqrtc80", ids.dialog), helpId(ids.help), control(run.control), store(*run.store) {}

  const int helpId;

 protected:
  // These show and read a length in thousandths. A text that is no number gives 0.
  void showLength(int id, int thousandths) const;
  int lengthIn(int id) const;

  void showItem(int id, bool shows) const { item(id).showWindow(shows ? platform::SW_SHOW : platform::SW_HIDE); }

  Control& control;
  SettingsStore& store;
};

}  // namespace richtext::control
