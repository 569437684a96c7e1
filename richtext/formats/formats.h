#pragma once
// What the readers and writers of all formats have in common. A reader turns the bytes of a whole file into a Reading, and a writer turns a
// Source into bytes. Neither knows a window or changes a document; window/files/ puts a Reading in, and writes the bytes out.

#include <cstddef>
#include <functional>
#include <optional>
#include <variant>

#include "richtext/formats/builder.h"

namespace richtext {

// What is being read into. These are copies, because a parent that is notified of the progress may change the document.
struct Target {
  // The text of each section is one empty paragraph in the format at its caret. A window without panes has no header and no footer.
  Section body{};
  std::optional<Section> header{};
  std::optional<Section> footer{};

  // The fields to which those of a native document are added by their ids. Only a header or footer within it, and a reading of the fields
  // alone, begin with any.
  FieldTable fields{};

  // The format and the RunType that a typed character would get.
  CharFormat typing{};
  int runType = textRun;

  // The marks of the caret's line.
  Marks marks{};

  // This is false if a document is being opened.
  bool inserts = false;

  // The fields of these names will show the value of a row, whatever they have in the file.
  FieldNames rowFields{};

  // The caret is behind the start of its line, and its paragraph has text before it and behind it.
  bool isWithinLine = false;
  bool hasTextBefore = false;
  bool hasTextBehind = false;
};

struct Reading {
  Section body{};

  // A pane without a section here keeps its text.
  std::optional<Section> header{};
  std::optional<Section> footer{};

  // The fields of the text that was read, under its own ids. joinFields (joining.h) adds them to those of the document.
  FieldTable fields{};

  bool fontTableFull = false;
};

// Each value is the notification that reports the error.
enum class ReadError {
  unreadable = int(Notification::readError),
  tooNew = int(Notification::tooNew),
  notADocument = int(Notification::notADocument),
  badRtf = int(Notification::badRtf),

  // The notification readError follows this one.
  fontTableFull = int(Notification::fontTableFull),
};

using ReadResult = std::variant<Reading, ReadError>;

// A reader calls this as often as it likes. It must not be empty.
using ProgressCallback = std::function<void(int percent)>;

inline int percentOf(std::size_t done, std::size_t total) { return done >= total ? 100 : int(done * 100 / total); }

// What is being written.
struct Source {
  const Document& body;
  const Document* header = nullptr;
  const Document* footer = nullptr;

  // The part of the body.
  Range range = body.text.all();
};

}  // namespace richtext
