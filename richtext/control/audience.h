#pragma once
// The party for which a control works: its parent window, or the Vantile whose window it is. It is chosen once, when the control is
// created, so no handler has to ask which of them is there. Any call may destroy the control's window.

#include "richtext/control/control.h"

namespace richtext::control {

class Audience {
 public:
  virtual ~Audience() = default;

  // Passes on a notification of the engine, and returns the result for the engine. Keys and the focus have functions of their own.
  virtual Param notify(Notification notification) = 0;

  // `shiftState` holds RtcShiftState flags. A nonzero result takes the key away from the control.
  virtual Param keyPressed(int key, int shiftState) = 0;

  virtual Param focusChanged(bool hasFocus) = 0;

  // The margins that were set for printing and the preview. They take the place of those of the document. The setter leaves a side without
  // a value as it is.
  virtual PaperMargins pageMargins() = 0;
  virtual void setPageMargins(const PaperMargins& margins) = 0;

  // Only a Vantile has a use for the following, so they do nothing by default.
  virtual void resized(Param /*sizeType*/, Size /*size*/) {}
  virtual void rowChanged(long /*row*/) {}
  virtual void unitChanged(int /*unitsPerInch*/) {}
  virtual void previewChanged(bool /*isOpen*/) {}
  virtual void printStarts(int /*pageCount*/) {}
  virtual bool mayPrint(int /*page*/) { return true; }
  virtual void printEnds(int /*sheetCount*/) {}
};

}  // namespace richtext::control
