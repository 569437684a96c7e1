#include "richtext/formats/rtf/state/groups.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

namespace richtext::rtf {
namespace {

void reportFont(ReaderState& reader) {
  if (reader.collectedText.find_first_not_of(" ;") != std::string::npos) {
    const FontName font = reader.fonts.finishEntry(reader.collectedText);
    reader.report(Report::font, pack(&font));
  }
  reader.collectedText.clear();
}

void addToFontName(ReaderState& reader, std::string_view text) {
  for (const char byte : text) {
    reader.collectedText += byte;
    if (byte == ';') reportFont(reader);
  }
}

void reportGraphic(ReaderState& reader, const std::optional<Event>& report) {
  if (report) reader.report(*report);
}

// Reports what the footnote has said since its last field or change of font.
void reportFootnote(ReaderState& reader, bool isAtEnd) {
  auto& [format, text, hasBegun] = reader.footnote;
  if (!hasBegun) text.erase(0, text.find_first_not_of(' '));
  if (isAtEnd) text.erase(text.find_last_not_of(' ') + 1);
  if (isAtEnd && text.empty() && !hasBegun) return;

  if (!std::exchange(hasBegun, true)) text.insert(0, " [");
  if (isAtEnd) text += ']';
  if (!text.empty()) reader.reportText(text, format);
  text.clear();
}

void addToFootnote(ReaderState& reader, std::string_view text) {
  const CharState& chars = reader.group.chars;
  if (reader.group.isDeleted || (chars.flags & hiddenFlag)) return;

  Footnote& footnote = reader.footnote;
  const bool hasLetters = footnote.text.find_first_not_of(' ') != std::string::npos;
  if (hasLetters && footnote.format.font != chars.font) reportFootnote(reader, /*isAtEnd=*/false);
  footnote.format.font = chars.font;
  footnote.text += text;
}

// The instruction around the group goes on with the description.
void finishFormField(ReaderState& reader) {
  reader.group.destination = reader.outerGroups.back().destination;
  reader.group.chars = reader.outerGroups.back().chars;
  if (reader.group.destination == Destination::text) reader.reportText(" " + reader.form.description());
}

void finish(ReaderState& reader, const GroupContent& content) {
  const std::string_view text = reader.collectedText;
  switch (content.kind) {
    case GroupContent::part:
      return reader.report(content.report);
    case GroupContent::formattedPart:
      return reader.report(content.report, pack(&reader.group.chars));
    case GroupContent::information:
      return reader.report(content.report, pack(&text));
    case GroupContent::time:
      reader.report(content.report, pack(&reader.time));
      reader.time = {};
      return;
    case GroupContent::optionalPart:
      return reader.report(Report::optionalEnd);
    case GroupContent::style:
      reader.style.name = text;
      return reader.report(Report::style, pack(&reader.style));
    case GroupContent::footnote:
      return reportFootnote(reader, /*isAtEnd=*/true);
    case GroupContent::picture:
      return reportGraphic(reader, reader.graphic.finishPicture(reader.group.isInShape));
    case GroupContent::shape:
      return reportGraphic(reader, reader.graphic.finishShape());
    case GroupContent::formField:
      return finishFormField(reader);
  }
}

bool isOptional(const Group& group) { return !group.contents.empty() && group.contents.back().kind == GroupContent::optionalPart; }

}  // namespace

void beginGroup(ReaderState& reader) {
  if (std::ssize(reader.outerGroups) + 1 >= maxOpenGroups) {
    reader.isStopped = true;
    return;
  }
  reader.outerGroups.push_back(reader.group);
  reader.group.contents.clear();
  reader.color.index = 0;

  if (reader.group.destination == Destination::styleSheet) {
    reader.style = {.number = reader.style.number, .language = reader.style.language};
    collectContent(reader, Destination::styleName, {GroupContent::style});
  }
}

void endGroup(ReaderState& reader) {
  // A font's name that lacks its ";" ends with its group, but not with an optional group within it.
  if (reader.group.destination == Destination::fontTable && !isOptional(reader.group)) reportFont(reader);

  for (std::vector<GroupContent>& contents = reader.group.contents; !contents.empty(); contents.pop_back()) finish(reader, contents.back());

  reader.isComplete = reader.outerGroups.empty();
  if (reader.isComplete) return;

  reader.group = std::move(reader.outerGroups.back());
  reader.outerGroups.pop_back();
}

void skipGroup(ReaderState& reader) {
  std::erase_if(reader.group.contents, [](const GroupContent& content) { return content.kind == GroupContent::style; });

  for (int depth = 1; depth > 0;) {
    const Token::Kind kind = reader.tokens.next().kind;
    if (kind == Token::end) return;

    depth += (kind == Token::groupBegin) - (kind == Token::groupEnd);
    if (std::ssize(reader.outerGroups) + depth > maxOpenGroups) {
      reader.isStopped = true;
      return;
    }
  }
  endGroup(reader);
}

void takeText(ReaderState& reader, std::string_view text) {
  switch (reader.group.destination) {
    case Destination::text:
      return reader.reportText(text);
    case Destination::fontTable:
      return addToFontName(reader, text);
    case Destination::picture:
      return reader.graphic.picture.addHexText(text);
    case Destination::colorTable:
      reader.color.index += static_cast<int>(std::ranges::count(text, ';'));
      return;
    case Destination::shapeValue:
      return reader.graphic.shape.setProperty(text);
    case Destination::shapeProperty:
      reader.graphic.shape.property += text;
      return;
    case Destination::formName:
      reader.form.name += text;
      return;
    case Destination::formItem:
      return reader.form.addToItem(text);
    case Destination::styleName:
    case Destination::infoText:
      reader.collectedText += text;
      return;
    case Destination::footnote:
      return addToFootnote(reader, text);
    case Destination::styleSheet:
    case Destination::nowhere:
      return;
  }
}

void openContent(ReaderState& reader, Destination destination, Report begin, GroupContent content) {
  if (reader.group.isDeleted) return skipGroup(reader);

  if (reader.group.destination == Destination::footnote) {
    if (begin == Report::instructionBegin || begin == Report::pictureBegin) return skipGroup(reader);
    if (begin != Report::fieldBegin) return;
    reportFootnote(reader, /*isAtEnd=*/false);
  }
  reader.group.destination = destination;
  reader.group.contents.push_back(content);
  reader.report(begin);
}

void collectContent(ReaderState& reader, Destination destination, GroupContent content) {
  reader.group.destination = destination;
  reader.collectedText.clear();
  reader.group.contents.push_back(content);
}

void takeOptionalGroup(ReaderState& reader) {
  if (!isOptional(reader.group)) return;

  reader.group.contents.pop_back();
  reader.report(Report::optionalEnd);
}

}  // namespace richtext::rtf
