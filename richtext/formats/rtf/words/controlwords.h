#pragma once
// The control words that the reader knows. Each subject has a table of its own, with one row for each of its words:
//
//   const WordTable shapeWords{
//       {"shp", onShape},
//       {"shptop", setsShape(&Rect::top)},
//   };

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string_view>

#include "richtext/formats/rtf/state/groups.h"

namespace richtext::rtf {

// What a word does with its number, which is Token::noNumber if it has none.
using WordAction = std::function<void(ReaderState& reader, int number)>;

struct ControlWord {
  std::string_view name;
  WordAction action;
};

struct WordTable {
  WordTable(std::initializer_list<ControlWord> rows);
};

// Returns null for an unknown word.
const WordAction* findWord(std::string_view name);

// ---- The kinds of action that several subjects have

inline void doNothing(ReaderState&, int) {}

WordAction reports(Report report);

// The number is cut to the type `Width`.
template <class Width>
WordAction reportsNumber(Report report) {
  return [report](ReaderState& reader, int number) { reader.report(report, static_cast<Width>(number)); };
}

inline constexpr auto reportsSigned = reportsNumber<std::int16_t>;
inline constexpr auto reportsUnsigned = reportsNumber<std::uint16_t>;

// See openContent. The end is reported by `content`.
WordAction opens(Destination destination, Report begin, GroupContent content);

WordAction setsStyle(int StyleEntry::*member);

// The word has another meaning in the style sheet.
WordAction orInStyle(WordAction outside, WordAction inside);

}  // namespace richtext::rtf
