#pragma once
// Turns RTF into the reports of events.h. It builds no document; importer.h does that. Control words that the reader does not know are
// passed over, and so is the whole group of such a word if it is marked with \*.

#include <string_view>

#include "richtext/formats/rtf/events.h"

namespace richtext::rtf {

enum class Ending {
  complete,

  // The text ends within a group. Everything up to there has been reported.
  early,

  // The text does not begin with "{\rtf". Nothing has been reported.
  notRtf,

  // The listener has returned stopReading, or more groups were open than maxOpenGroups (state/groups.h) allows.
  stopped,
};

// Text from a file starts in 12 points and has its progress reported. Text in memory starts without a size and ends at a zero byte.
Ending read(std::string_view text, Medium medium, const Listener& listener);

}  // namespace richtext::rtf
