#include "vantile/rows/transfer/import/importsource.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <utility>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/file.h"
#include "platform/text/foreigntext.h"
#include "platform/window/clipboard.h"

namespace vn {

namespace {

// An item as it is written in a text.
struct WrittenItem {
  std::string_view text;

  // The item stands in double quotes, which are no part of its value.
  bool isQuoted = false;

  // False if a quote is never closed, or if there is more text behind one that encloses tabs or line breaks.
  bool isClear = true;
};

// Returns the item at the beginning of `text`. Quotes with more text behind them, as in "A" size, belong to the value.
template <class Predicate>
WrittenItem findItem(std::string_view text, Predicate endsItem) {
  const auto plainSize = std::size_t(std::ranges::find_if(text, endsItem) - text.begin());
  if (!text.starts_with('"')) return {text.substr(0, plainSize)};

  std::size_t end = 0;
  do {
    const std::size_t quote = text.find('"', end + 1);
    if (quote == text.npos) return {text, /*isQuoted=*/true, /*isClear=*/false};
    end = quote + 1;
  } while (end < text.size() && text[end] == '"');

  if (end == text.size() || endsItem(text[end])) return {text.substr(0, end), /*isQuoted=*/true};
  return {text.substr(0, plainSize), /*isQuoted=*/false, /*isClear=*/end <= plainSize};
}

// An object, because compilers inline no function that is passed by its address.
constexpr auto endsTabSeparatedItem = [](char character) { return vm::endsTabSeparatedItem(character); };

// Tabs, line breaks and quotes are never the second byte of a character, so the text can be scanned byte by byte.
class TextSource : public ImportSource {
 public:
  explicit TextSource(std::string_view text) : rest_(withoutEndOfFile(text)) {}

  // A text that begins with a byte order mark is in UTF-8.
  explicit TextSource(std::string text)
      : ownText_(std::move(text)), rest_(withoutEndOfFile(ownText_)), isUtf8_(rest_.starts_with(byteOrderMark)) {
    if (isUtf8_) rest_.remove_prefix(byteOrderMark.size());
  }

  // A single line break at the end of the text is no row to start with.
  int startAt(long row) override {
    const int status = ImportSource::startAt(row);
    return rest_ == "\r" || rest_ == "\n" ? VNIE_NOROW : status;
  }

  // The remaining items are read like any others, because a line break inside quotes does not end the row.
  int nextRow() override {
    if (std::exchange(isOnRow_, true)) {
      while (nextItem()) continue;
      skipLineBreak();
    }
    if (rest_.empty()) return VNIE_NOROW;
    if ((hasQuotes_ || isUtf8_) && !isRowClear()) return VNIE_DAMAGED;
    return VN_OK;
  }

  std::optional<std::string_view> nextItem() override { return takeItem(endsTabSeparatedItem); }

  std::optional<std::string_view> nextItemWithLineFeeds() override {
    return takeItem([](char character) { return character == '\t' || character == '\r'; });
  }

 private:
  static constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";

  // Returns whether the active code page has all letters of the text.
  static bool canBeConverted(std::string_view utf8) {
    std::string text;
    return platform::appendForeignText(text, utf8);
  }

  // Old text files end with a byte that is no part of the text. Line breaks or more such bytes may follow it.
  static std::string_view withoutEndOfFile(std::string_view text) {
    constexpr char endOfFile = '\x1A';
    return text.substr(0, text.find(endOfFile, text.find_last_not_of("\x1A\r\n") + 1));
  }

  static bool isAtEndOfRow(std::string_view text) { return text.empty() || text.front() == '\r' || text.front() == '\n'; }

  bool isRowClear() const {
    for (std::string_view rest = rest_; !isAtEndOfRow(rest);) {
      const WrittenItem item = findItem(rest, endsTabSeparatedItem);
      if (!item.isClear || (isUtf8_ && !canBeConverted(item.text))) return false;
      rest.remove_prefix(item.text.size());
      if (rest.starts_with('\t')) rest.remove_prefix(1);
    }
    return true;
  }

  template <class Predicate>
  std::optional<std::string_view> takeItem(Predicate endsItem) {
    if (isAtEndOfRow(rest_)) return std::nullopt;

    const WrittenItem item = findItem(rest_, endsItem);
    rest_.remove_prefix(item.text.size());
    skip('\t');
    if (!item.isQuoted && !isUtf8_) return item.text;

    if (item.isQuoted) {
      unquote(item.text);
    } else {
      value_ = item.text;
    }
    if (isUtf8_) value_ = platform::fromForeignText(value_);
    return value_;
  }

  // Stores the value of an item in quotes, in which each quote is doubled.
  void unquote(std::string_view text) {
    value_.clear();
    for (std::size_t begin = 1;; begin++) {
      const std::size_t quote = std::min(text.find('"', begin), text.size());
      value_ += text.substr(begin, quote - begin);
      begin = quote + 1;
      if (begin >= text.size()) return;
      value_ += '"';
    }
  }

  void skip(char expected) {
    if (rest_.starts_with(expected)) rest_.remove_prefix(1);
  }

  void skipLineBreak() {
    skip('\r');
    skip('\n');
  }

  // This is empty if the text belongs to the caller.
  const std::string ownText_;
  std::string_view rest_;
  const bool isUtf8_ = false;
  const bool hasQuotes_ = rest_.find('"') != rest_.npos;

  // The last item, if it is not a part of the text itself.
  std::string value_;
  bool isOnRow_ = false;
};

OpenedSource openClipboard() {
  std::optional<std::string> text = platform::getClipboardData(platform::CF_TEXT);
  if (!text) return {.error = VNIE_EMPTY};
  if (platform::hasClipboardLostCharacters()) return {.error = VNIE_DAMAGED};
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
