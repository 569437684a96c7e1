#include "vantile/rows/import/importsource.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <utility>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/file.h"
#include "platform/window/clipboard.h"

namespace vn {

namespace {

// Tabs, line breaks and quotes are never the second byte of a character, so the text can be scanned byte by byte.
class TextSource : public ImportSource {
 public:
  explicit TextSource(std::string_view text) : rest_(text) {}
  explicit TextSource(std::string text) : ownText_(std::move(text)), rest_(ownText_) {}

  // A single line break at the end of the text is no row to start with.
  int startAt(long row) override {
    const int status = ImportSource::startAt(row);
    return rest_ == "\r" || rest_ == "\n" ? VNIE_NOROW : status;
  }

  // The remaining items are read like any others, because a line break inside quotes does not end the row.
  int nextRow() override {
    if (std::exchange(isOnRow_, true)) {
      while (nextItem()) continue;
      skip('\r');
      skip('\n');
    }
    if (rest_.empty()) return VNIE_NOROW;
    return VN_OK;
  }

  std::optional<std::string_view> nextItem() override { return takeItem(vm::endsTabSeparatedItem); }

  std::optional<std::string_view> nextItemWithLineFeeds() override {
    return takeItem([](char character) { return character == '\t' || character == '\r'; });
  }

 private:
  template <class Predicate>
  std::optional<std::string_view> takeItem(Predicate endsItem) {
    if (rest_.empty() || rest_.front() == '\r' || rest_.front() == '\n') return std::nullopt;

    const bool isQuoted = skip('"');
    if (isQuoted) takeQuotedPart();
    const std::string_view plainPart = take(std::size_t(std::ranges::find_if(rest_, endsItem) - rest_.begin()));
    skip('\t');
    return isQuoted ? quotedPart_ : plainPart;
  }

  bool skip(char expected) {
    const bool isNext = !rest_.empty() && rest_.front() == expected;
    if (isNext) rest_.remove_prefix(1);
    return isNext;
  }

  std::string_view take(std::size_t size) {
    const std::string_view taken = rest_.substr(0, size);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  void takeQuotedPart() {
    quotedPart_ = take(rest_.find('"'));
    while (skip('"') && skip('"')) quotedPart_.append(1, '"').append(take(rest_.find('"')));
  }

  // This is empty if the text belongs to the caller.
  const std::string ownText_;
  std::string_view rest_;
  std::string quotedPart_;
  bool isOnRow_ = false;
};

OpenedSource openClipboard() {
  std::optional<std::string> text = platform::getClipboardData(platform::CF_TEXT);
  if (!text) return {.error = VNIE_EMPTY};
  return {std::make_unique<TextSource>(std::move(*text))};
}

OpenedSource openByExtension(std::string_view file) {
  const std::size_t dot = mbcs::rfind(file, '.');
  const std::string_view extension = dot == mbcs::npos ? "" : file.substr(dot);
  if (vm::equalsIgnoringAsciiCase(extension, ".txt")) return openTextFile(file);
  if (vm::equalsIgnoringAsciiCase(extension, ".dbf")) return openDbaseFile(file);
  return {.error = VNIE_BADEXTENSION};
}

}  // namespace

int ImportSource::startAt(long row) {
  int status = nextRow();
  for (long current = 1; current < row && status == VN_OK; current++) status = nextRow();
  return status;
}

OpenedSource openImportSource(int kind, std::string_view textOrFile) {
  switch (kind) {
    case VNIMPORT_CLIPBOARD:
      return openClipboard();
    case VNIMPORT_STRING:
      return {std::make_unique<TextSource>(textOrFile)};
    case VNIMPORT_FILE:
      return openByExtension(textOrFile);
    default:
      return {.error = VNIE_BADKIND};
  }
}

OpenedSource openTextFile(std::string_view file) {
  std::optional<std::string> text = platform::readFile(file);
  if (!text) return {.error = VNIE_CANNOTOPEN};
  if (text->empty()) return {.error = VNIE_EMPTY};

  // Zeros may pad the end of a text. Anywhere else they show that the file has another encoding or is no text at all.
  constexpr std::string_view utf16Mark = "\xFF\xFE";
  text->erase(text->find_last_not_of('\0') + 1);
  if (text->starts_with(utf16Mark) || text->find('\0') != text->npos) return {.error = VNIE_DAMAGED};
  return {std::make_unique<TextSource>(std::move(*text))};
}

}  // namespace vn
