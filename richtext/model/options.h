#pragma once
// The settings of a window that decide how its document is laid out, shown and edited. Most are named after their Switch in protocol.h.
// The defaults are those of a new window.

#include <memory>

#include "hostapi/formats/localesettings.h"
#include "richtext/protocol.h"

namespace richtext {

// The currency sign.
inline constexpr char standardMarkCharacter = '\xA4';

// What a blank is shown as while Options::showsSpaces is on: the middle dot.
inline constexpr char visibleSpace = '\xB7';

struct Options {
  // ---- Editing

  bool wraps = true;
  bool overwrites = false;
  bool readOnly = false;
  bool caretWhileReadOnly = false;
  bool editsLockedLines = false;
  bool deleteKeepsClipboard = false;
  bool typingReplaces = true;

  // ---- These change the heights or widths of lines, so the text must be fitted again (see layout/fit.h)

  bool printsAllLines = false;
  bool showsHiddenLines = false;
  bool showsSpaces = false;
  bool showsFieldNames = false;

  // The character that stands at a decimal tab stop.
  char decimalSeparator = vm::localeSettings().decimalSeparator;

  // ---- Painting

  // The window is gray, and the fields are white.
  bool gray = false;

  // Visible fields have `fieldColor` behind them.
  bool shadesFields = true;
  Color fieldColor = 0xC0C0C0;

  bool showsTabs = false;
  bool showsMarks = false;
  bool showsHiddenFields = false;
  bool showsFieldNumbers = false;
  bool outlinesPictures = false;

  // The character that is shown at the end of the document.
  char markCharacter = standardMarkCharacter;

  // ---- Others

  bool scrollsWithoutCaret = false;
  bool showsThumbTip = true;
  bool fontsAsDescribed = false;
  bool spareOption = false;

  // The names of the fields that the parent fills from rows, or null. They are shared because each message copies the options.
  std::shared_ptr<const FieldNames> rowFields{};

  // The document is laid out for paper, where nothing may lie beyond the edge.
  bool isOnPaper = false;

  bool wrapsLines() const { return wraps || isOnPaper; }

  bool operator==(const Options&) const = default;
};

}  // namespace richtext
