#pragma once
// The fixture of the tests of files and blocks, and functions that put together the files of old versions byte by byte.

#include <string>
#include <string_view>

#include "platform/draw/testing/samplepictures.h"
#include "richtext/formats/records.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {

using platform::bytesOf;
using platform::wordsOf;

class FileFixture : public EngineFixture {
 public:
  Editor& editor() const { return engine().editor; }
  const Text& text() const { return editor().text(); }
  const Tables& tables() const { return editor().document.tables; }
  const richtext::Run& runAt(int paragraph, int offset) const { return text()[paragraph].runAt(offset); }
  const FontEntry& fontAt(int paragraph, int offset) const { return tables().fontOf(runAt(paragraph, offset).format); }
  std::string plain() const { return plainText(editor().document); }

  // Returns the notifications since the previous call that report a failure.
  std::string takeErrors();

  // Makes a document with every kind of format and object, a header, a footer and information. Its pictures have more than `pictureBytes`.
  void fillWithEverything(int pictureBytes = 0);

  // Starts a new document for a printer of another resolution.
  void usePrinterResolution(int pixelsPerInch);

  // Returns the window's document with its page, field table and panes, in a form that does not depend on the order of its tables.
  std::string describeAll() const;

  std::string savedBlock() const;
  bool openBytes(const std::string& bytes) const { return send(window, msg::openBlock, &bytes); }
  bool paste(const Blocks& blocks) const { return send(window, msg::insertBlocks, true, &blocks); }

  // These concern a file in the test's own folder.
  const char* path() const { return path_.c_str(); }
  void setFile(std::string_view contents) const;
  std::string fileContents() const;

 private:
  static std::string newPath();

  std::string path_ = newPath();
};

// Returns the runs and objects of a range, with the values of their formats. Marks and line breaks are given without a format.
std::string describeRuns(const Document& document, Range range);

// ---- Bytes

std::string longsOf(std::initializer_list<long long> values);
std::string versionBytes(Version version);
std::string nativeRecord(int tag, std::string_view payload = {});

// Puts a header and an end record around the records.
std::string nativeFile(Version version, std::string_view records);

// Returns a line of the present layout with its end record. `runs` stands between the two.
std::string nativeLine(unsigned flags, std::string_view text, std::string_view runs = {});

// Returns a black and white device-dependent bitmap of 16 by 2 pixels, whose first row is white.
std::string oldBitmapBytes();

// These use most of the records that their form has. The document is of version 1.8 and has "Title", "red", a field and a picture in three
// lines; the blocks have "one", a picture, a drawing and a field in one line, and "two" in the next.
std::string sampleOldDocument();
Blocks sampleOlderBlocks();

}  // namespace richtext
