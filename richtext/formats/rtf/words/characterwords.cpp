// The formats of characters.
#include <algorithm>

#include "richtext/formats/rtf/words/controlwords.h"

namespace richtext::rtf {
namespace {

WordAction setsChars(int CharState::*member) {
  return [member](ReaderState& reader, int number) { reader.group.chars.*member = number; };
}

WordAction setsCharSet(CharSetKind kind) {
  return [kind](ReaderState& reader, int) {
    reader.group.chars.charSetKind = kind;
    if (kind != lowCharSet) reader.group.chars.doubleByte = kind == doubleByteCharSet;
  };
}

WordAction switchesFlag(CharFlag flag) {
  const auto inText = [flag](ReaderState& reader, int number) {
    int& flags = reader.group.chars.flags;
    flags = number == 0 ? flags & ~flag : flags | flag;
  };
  return orInStyle(inText, [flag](ReaderState& reader, int) { reader.style.flags |= flag; });
}

// Text is either raised or lowered.
void shift(CharState& chars, int CharState::*direction, int distance) {
  if (distance != 0) chars.raise = chars.lower = 0;
  chars.*direction = distance;
}

WordAction shiftsByNumber(int CharState::*direction) {
  return [direction](ReaderState& reader, int number) { shift(reader.group.chars, direction, number); };
}

// A text in memory has no size until it names one, and must be shifted all the same.
WordAction shiftsBySize(int CharState::*direction) {
  return [direction](ReaderState& reader, int) { shift(reader.group.chars, direction, std::max(reader.group.chars.size / 3, 1)); };
}

// A style sheet marks the character styles as optional, and some programs do so where they use one.
void onCharacterStyle(ReaderState& reader, int) {
  if (!reader.group.isInStyleSheet()) {
    takeOptionalGroup(reader);
  } else if (reader.followsAsterisk) {
    skipGroup(reader);
  }
}

void onDeleted(ReaderState& reader, int number) { reader.group.isDeleted = number != 0; }

void onFont(ReaderState& reader, int number) {
  if (reader.group.destination == Destination::fontTable) {
    reader.fonts.setNumber(number);
  } else {
    reader.group.chars.font = number;
  }
}

const WordTable characterWords{
    {"-", doNothing},
    {"af", doNothing},  // This is the font of text in another script. The font of this text is always given by \f.
    {"b", switchesFlag(boldFlag)},
    {"caps", switchesFlag(capsFlag)},
    {"cf", setsChars(&CharState::color)},
    {"cs", onCharacterStyle},
    {"dbch", setsCharSet(doubleByteCharSet)},
    {"deleted", onDeleted},
    {"dn", shiftsByNumber(&CharState::lower)},
    {"f", onFont},
    {"fs", orInStyle(setsChars(&CharState::size), setsStyle(&StyleEntry::size))},
    {"hich", setsCharSet(highCharSet)},
    {"i", switchesFlag(italicFlag)},
    {"lang", orInStyle(reports(Report::language), setsStyle(&StyleEntry::language))},
    {"loch", setsCharSet(lowCharSet)},
    {"mvf", onDeleted},
    {"nosupersub", [](ReaderState& reader, int) { reader.group.chars.raise = reader.group.chars.lower = 0; }},
    {"plain", [](ReaderState& reader, int) { reader.resetFormat(); }},
    {"scaps", switchesFlag(smallCapsFlag)},
    {"strike", switchesFlag(strikeFlag)},
    {"striked", switchesFlag(strikeFlag)},
    {"sub", shiftsBySize(&CharState::lower)},
    {"super", shiftsBySize(&CharState::raise)},
    {"ul", switchesFlag(underlineFlag)},
    {"uld", switchesFlag(underlineFlag)},
    {"uldash", switchesFlag(underlineFlag)},
    {"uldb", switchesFlag(underlineFlag)},
    {"ulnone", [](ReaderState& reader, int) { reader.group.chars.flags &= ~underlineFlag; }},
    {"ulth", switchesFlag(underlineFlag)},
    {"ulw", switchesFlag(underlineFlag)},
    {"ulwave", switchesFlag(underlineFlag)},
    {"up", shiftsByNumber(&CharState::raise)},
    {"v", switchesFlag(hiddenFlag)},
};

}  // namespace
}  // namespace richtext::rtf
