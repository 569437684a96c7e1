#pragma once
// Opens, inserts and saves documents in any format. A message names its reader or writer (richtext/formats/), and these functions do the
// rest: they end a field edit, show the progress, report errors to the parent, and change the document or the file only when all is ready.

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "richtext/formats/formats.h"
#include "richtext/window/engine.h"

namespace richtext {

// ---- Reading

using DocumentReader = std::function<ReadResult(std::string_view bytes, Target, const ProgressCallback&)>;

// The contents of a file or of a caller's block. `bytes` is nullopt if the file cannot be read or the pointer was null.
struct DocumentInput {
  std::optional<std::string> bytes{};
  bool isBlock = false;
};

DocumentInput fileInput(const char* name);
DocumentInput blockInput(const std::string* block);

// Replaces the document. After a failure it is empty.
bool openDocument(Engine& engine, const DocumentInput& input, const DocumentReader& read);

// Inserts at the caret, drops the undo steps, and moves the caret to the start of the document. After a failure nothing has changed.
bool insertDocument(Engine& engine, const DocumentInput& input, const DocumentReader& read);

// ---- The steps of those two, for messages that combine them differently

// Returns copies of what a reader needs to know about the window's document and its panes.
Target targetOf(const Engine& engine, bool inserts);

// Differs after any change that would make the copies in a Target out of date.
struct DocumentState {
  std::vector<long> textVersions{};
  std::vector<std::size_t> fontCounts{};
  FieldTable fields{};

  bool operator==(const DocumentState&) const = default;
};

DocumentState documentStateOf(const Engine& engine);

void notifyReadError(Engine& engine, ReadError error);

// Runs a reader and shows its progress. Returns nullopt, after notifying the parent, if the reader fails or if the parent has changed the
// document meanwhile.
std::optional<Reading> readWithProgress(Engine& engine, const DocumentInput& input, const DocumentReader& read, bool inserts);

// Replaces the field table that the window shares with its panes, and fits their lines again if a value has changed.
void replaceFieldTable(Engine& engine, FieldTable fields);

// Takes over the tables of a reading, and inserts its sections at the carets of the window and its panes. The selection is only dropped.
// Returns the range of the new text in the window; the caret is behind it. At the very end the parent is notified if the font table was
// full, so bring the range into the text before using it. Returns nullopt after notifying the parent if the document would get too many
// fields.
std::optional<Range> insertReading(Engine& engine, Reading reading, UndoKind kind = UndoKind::none);

// ---- Saving

// Returns the window's whole document with its panes. It is valid until the parent is notified.
Source sourceOf(const Engine& engine);

// Returns whether the mode of a request is appendToFile, however others may use the file meanwhile.
bool isAppending(int mode);

struct SaveFormat {
  // Returns nullopt if the format cannot hold the document.
  std::function<std::optional<std::string>(const Source&)> write{};

  // The header and the footer are saved too, so they are no longer modified afterwards.
  bool includesPanes = false;

  // The format supports the mode appendToFile. If the file ends with `trailer`, that is overwritten.
  bool canAppend = false;
  std::string_view trailer{};
};

// Asks the parent before it replaces a file. After a failure the former file is as it was.
bool saveDocument(Engine& engine, const char* name, int mode, const SaveFormat& format);

bool saveDocument(Engine& engine, std::string* block, const SaveFormat& format);

}  // namespace richtext
