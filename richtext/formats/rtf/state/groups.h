#pragma once
// The groups of an RTF text: where their texts go, and what is reported when they end.

#include <string_view>

#include "richtext/formats/rtf/state/readerstate.h"

namespace richtext::rtf {

inline constexpr int maxOpenGroups = 1000;

// Stops the reader if too many groups are open.
void beginGroup(ReaderState& reader);

void endGroup(ReaderState& reader);

// Passes over the rest of the current group. If the group is a style, that is not reported.
void skipGroup(ReaderState& reader);

// Passes a text on to the destination of the current group.
void takeText(ReaderState& reader, std::string_view text);

// Gives the rest of the current group another destination, in which `content` begins. Deleted contents are skipped, and so are pictures in
// a footnote.
void openContent(ReaderState& reader, Destination destination, Report begin, GroupContent content);

// Gives the rest of the current group to a record, which is reported when the group ends.
void collectContent(ReaderState& reader, Destination destination, GroupContent content);

// Says that the current group belongs to the text although it is marked as optional.
void takeOptionalGroup(ReaderState& reader);

}  // namespace richtext::rtf
