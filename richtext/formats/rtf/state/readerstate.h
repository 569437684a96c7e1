#pragma once
// What the reader knows at a place of an RTF text, and how it reports to the listener. Groups (groups.h) and control words
// (words/controlwords.h) change it.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "richtext/formats/rtf/events.h"
#include "richtext/formats/rtf/state/fonts.h"
#include "richtext/formats/rtf/state/formfield.h"
#include "richtext/formats/rtf/state/graphic.h"
#include "richtext/formats/rtf/state/tokens.h"

namespace richtext::rtf {

// Where the text of a group goes.
enum class Destination {
  text,
  fontTable,
  colorTable,
  styleSheet,
  styleName,
  infoText,
  footnote,
  picture,
  shapeProperty,
  shapeValue,
  formName,
  formItem,
  nowhere
};

// Something that ends with the group in which it has begun, and is reported then.
struct GroupContent {
  enum Kind {
    // A part of the document, such as a field or the font table.
    part,

    // A part whose end is reported with the format that the text has there.
    formattedPart,

    // A text and a time of the document's information.
    information,
    time,

    // The group is marked with \*.
    optionalPart,

    style,
    footnote,
    picture,
    shape,
    formField,
  };

  Kind kind;

  // The report of the first four kinds. The others are reported as what they are.
  Report report{};
};

// Each group starts with the state of the one around it, which applies again when the group ends.
struct Group {
  bool isInStyleSheet() const { return destination == Destination::styleSheet || destination == Destination::styleName; }

  CharState chars{};
  Destination destination = Destination::text;

  // The number of characters behind each \u that stand for it in programs without Unicode.
  int standInLength = 1;

  // The text belongs to a header, a footer or a box, which have no pages.
  bool isInPane = false;

  // The text belongs to a footnote.
  bool isInFootnote = false;

  // The text is the instruction of a field, which has no font.
  bool isInInstruction = false;

  // The text is the number or the bullet of a list item.
  bool isInNumberText = false;

  // A picture belongs to the shape that is being read.
  bool isInShape = false;

  // A tracked change has deleted the text, or moved it to another place.
  bool isDeleted = false;

  // What has begun in this group itself. The innermost is the last.
  std::vector<GroupContent> contents{};
};

// A footnote stands in brackets where its mark was, in the format of the text there. Only its fonts are its own, because they decide which
// letters it can have. It has only text and fields.
struct Footnote {
  CharState format{};

  // What follows the last field or change of font.
  std::string text{};

  // The opening bracket has been reported.
  bool hasBegun = false;
};

// An entry of the color table, which is complete with its blue part.
struct ColorParts {
  int index = 0;
  int red = 0;
  int green = 0;
};

struct ReaderState {
  ReaderState(std::string_view source, const Listener& listener) : tokens(source), listener_(listener) {}

  // Sends a report to the listener, unless it is a part of something that the document does not get.
  void report(const Event& event);
  void report(Report code, std::optional<Param> value = {}) { report(Event{code, value}); }

  // Reports a text in the current format or another one. An empty text only says what that is.
  void reportText(std::string_view text) { reportText(text, format()); }
  void reportText(std::string_view text, CharState format);

  // Gives the text the format that it has after \plain.
  void resetFormat();

  // Returns the format that a text gets at this place.
  CharState format() const;

  // Returns the encoding of the text at this place.
  Encoding encoding() const;

  // ---- The place

  Tokenizer tokens;
  Group group{};
  std::vector<Group> outerGroups{};

  // The previous token belonged to a text, or was the word \* at the start of a group.
  bool followsText = false;
  bool followsAsterisk = false;

  // The outermost group has ended.
  bool isComplete = false;

  // The listener has returned stopReading, or too many groups were open.
  bool isStopped = false;

  // ---- The document

  Fonts fonts{};

  // The file names a version of this engine as its writer. Small capitals then mean lower case, and elsewhere only a look.
  bool isOfThisEngine = false;

  // The first page of the section has a header and a footer of its own.
  bool hasFirstPage = false;

  // The text that follows belongs to another section, on a new page.
  bool beginsPage = false;

  // ---- The records that are being filled

  // The name of a font or a style, or an information text.
  std::string collectedText{};

  Footnote footnote{};
  ColorParts color{};
  StyleEntry style{};
  DateTime time{};
  Graphic graphic{};
  FormField form{};

 private:
  const Listener& listener_;
};

}  // namespace richtext::rtf
