#include "platform/window/clipboard.h"

#include <utility>

#include "platform/draw/textlines.h"
#include "platform/text/codepage.h"
#include "platform/text/foreigntext.h"
#include "platform/window/windowstate.h"

namespace platform {
namespace {

std::map<unsigned, std::string> clipboardContents;
bool hasLostCharacters = false;

// If another program has copied something, its text replaces all formats that this process stored.
void importSystemClipboard() {
  const std::optional<std::string> utf8 = currentDisplay() ? currentDisplay()->readChangedClipboard() : std::nullopt;
  if (!utf8) return;

  std::string text;
  hasLostCharacters = !appendForeignText(text, *utf8);
  clipboardContents.clear();
  if (!text.empty()) clipboardContents[CF_TEXT] = std::move(text);
}

// Replaces the CR LF between the rows of a table, but not the line breaks of items in quotes.
std::string withLineFeedsBetweenRows(std::string_view rows) {
  std::string converted;
  bool isQuotedItem = false;
  bool isInQuotes = false;
  char previous = '\n';
  for (const char character : rows) {
    const bool beginsItem = !isInQuotes && (previous == '\t' || previous == '\n');
    if (beginsItem) isQuotedItem = character == '"';

    // Quotes inside an item are doubled, so that the second one of two opens it again.
    if (isQuotedItem && character == '"') isInQuotes = !isInQuotes;
    if (isInQuotes || character != '\r') converted += character;
    previous = character;
  }
  return converted;
}

void storeForThisAndOtherPrograms(std::map<unsigned, std::string> dataByFormat, const std::string& utf8ForOthers) {
  clipboardContents = std::move(dataByFormat);
  hasLostCharacters = false;
  if (currentDisplay()) currentDisplay()->writeClipboard(utf8ForOthers);
}

std::optional<std::string> storedData(unsigned format) {
  const auto found = clipboardContents.find(format);
  return found == clipboardContents.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

unsigned registerClipboardFormat(std::string_view name) {
  constexpr unsigned firstRegisteredFormat = 0xC000;
  static std::map<std::string, unsigned> formats;
  return formats.emplace(name, firstRegisteredFormat + unsigned(formats.size())).first->second;
}

std::optional<std::string> getClipboardData(unsigned format) {
  importSystemClipboard();
  if (format == CF_DIB && !clipboardContents.contains(CF_DIB)) return storedData(CF_BITMAP);
  if (format == CF_BITMAP && !clipboardContents.contains(CF_BITMAP)) return storedData(CF_DIB);
  return storedData(format);
}

bool hasClipboardLostCharacters() {
  importSystemClipboard();
  return hasLostCharacters;
}

std::optional<std::string> textToPaste() { return hasClipboardLostCharacters() ? std::nullopt : storedData(CF_TEXT); }

bool isClipboardFormatAvailable(unsigned format) {
  importSystemClipboard();
  if (format == CF_DIB || format == CF_BITMAP) return clipboardContents.contains(CF_DIB) || clipboardContents.contains(CF_BITMAP);
  return clipboardContents.contains(format);
}

void setClipboardData(std::map<unsigned, std::string> dataByFormat) {
  const auto text = dataByFormat.find(CF_TEXT);
  const std::string textForOthers = text == dataByFormat.end() ? "" : withLineBreaks(text->second, "\n");
  storeForThisAndOtherPrograms(std::move(dataByFormat), CodePage::active().toUtf8(textForOthers));
}

void setClipboardUtf8(const std::string& utf8, std::map<unsigned, std::string> otherFormats) {
  const CodePage& page = CodePage::active();
  const std::string text = page.fromUtf8(utf8);
  otherFormats[CF_TEXT] = text;
  storeForThisAndOtherPrograms(std::move(otherFormats), withLineBreaks(utf8, "\n"));
  hasLostCharacters = page.toUtf8(text) != utf8;
}

void setClipboardRows(std::string rows) {
  const std::string rowsForOthers = withLineFeedsBetweenRows(rows);
  storeForThisAndOtherPrograms({{CF_TEXT, std::move(rows)}}, CodePage::active().toUtf8(rowsForOthers));
}

}  // namespace platform
