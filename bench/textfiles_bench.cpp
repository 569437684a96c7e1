// Opening and saving a rich text of a thousand pages in each format, against opening the same text as plain text.
#include <filesystem>
#include <string>

#include "bench/bench.h"
#include "bench/longtext.h"
#include "richtext/protocol.h"

namespace {

struct TextFileFormat {
  unsigned openMessage;
  unsigned saveMessage;
};

constexpr TextFileFormat plainTextFile{richtext::msg::openText.number, richtext::msg::saveText.number};
constexpr TextFileFormat rtfFile{richtext::msg::openRtf.number, richtext::msg::saveRtf.number};
constexpr TextFileFormat nativeFile{richtext::msg::openNative.number, richtext::msg::saveNative.number};

// An engine window with the long text, and a temporary file that holds the same text.
class LongTextFile {
 public:
  LongTextFile(TextFileFormat format, int pages) : format_(format) {
    std::string text;
    for (int number = 0; number < paragraphsOfThousandPages * pages / 1000; number++) text += longTextParagraph(number) + "\r\n";
    window_.setWindowText(text);
    save();
  }

  ~LongTextFile() {
    window_.destroyWindow();
    std::filesystem::remove(path_);
  }

  bool open() const { return window_.sendMessage(format_.openMessage, 0, platform::param(path_.c_str())); }
  bool save() const { return window_.sendMessage(format_.saveMessage, richtext::createFile, platform::param(path_.c_str())); }

 private:
  const TextFileFormat format_;
  const std::string path_ = std::filesystem::temp_directory_path() / "kqbench-text.file";
  const platform::Window window_ = platform::createWindow({.className = richtext::engineClass, .width = 800, .height = 600});
};

template <TextFileFormat format, int pages = 1000>
void openLongText(benchmark::State& state) {
  const LongTextFile file(format, pages);
  for (auto _ : state) {
    if (!file.open()) state.SkipWithError("The file was not opened.");
  }
}

template <TextFileFormat format, int pages = 1000>
void saveLongText(benchmark::State& state) {
  const LongTextFile file(format, pages);
  for (auto _ : state) {
    if (!file.save()) state.SkipWithError("The file was not saved.");
  }
}

// The time grows a little faster than the text, because more than 100 pages leave the processor's cache.
constexpr double tenTimesAsManyPages = 15;

const Compare rtfOpening({"rich text: open 1,000 pages of RTF", "the same as plain text", 3, openLongText<rtfFile>,
                          openLongText<plainTextFile>});
const Compare rtfSaving({"rich text: save 1,000 pages as RTF", "opening them", 2, saveLongText<rtfFile>, openLongText<rtfFile>});
const Compare rtfOpeningGrowth({"rich text: open ten times as much RTF", "100 pages", tenTimesAsManyPages, openLongText<rtfFile>,
                                openLongText<rtfFile, 100>});
const Compare rtfSavingGrowth({"rich text: save ten times as much RTF", "100 pages", tenTimesAsManyPages, saveLongText<rtfFile>,
                               saveLongText<rtfFile, 100>});

const Compare nativeOpening({"rich text: open 1,000 native pages", "the same as plain text", 3, openLongText<nativeFile>,
                             openLongText<plainTextFile>});
const Compare nativeSaving({"rich text: save 1,000 native pages", "opening them", 2, saveLongText<nativeFile>, openLongText<nativeFile>});
const Compare nativeOpeningGrowth({"rich text: open ten times as many native pages", "100 pages", tenTimesAsManyPages,
                                   openLongText<nativeFile>, openLongText<nativeFile, 100>});
const Compare nativeSavingGrowth({"rich text: save ten times as many native pages", "100 pages", tenTimesAsManyPages,
                                  saveLongText<nativeFile>, saveLongText<nativeFile, 100>});

}  // namespace
