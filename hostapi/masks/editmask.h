#pragma once
// Edit masks, such as "###-##-####" and "MM/DD/YYYY", define what can be typed at each position of a cell. This header parses them and
// formats values with them; typing is handled by maskentry.h.
//
//   texts     "#" a digit, "a" a letter or digit, "x" any character, "!" and "^" any character, converted to upper or to lower case
//   numbers   "#" and "0" digits, "," the thousands separator, "." the decimal separator
//   dates     dd, mm, mmm, yy, yyyy, jjj (day of the year), hh, mm (after hh or before ss), ss, f to ffffff
//
// Case does not matter. All other characters, and any character after a backslash, are literals.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/displayformat.h"

namespace vm {

enum class MaskKind { text = 1, number, date, time, dateTime, decimal };
constexpr bool isNumberMask(MaskKind kind) { return kind == MaskKind::number || kind == MaskKind::decimal; }

// Returns the parts of a value that a mask for dates or times edits.
constexpr DateKind dateKindOf(MaskKind kind) {
  return kind == MaskKind::date ? DateKind::date : kind == MaskKind::time ? DateKind::time : DateKind::dateTime;
}

struct MaskPiece {
  // A placeholder in lower case, such as "#" or "mm", or one literal character.
  std::string text;
  bool isPlaceholder;
};

// Splits a mask into its placeholders and literal characters, in order.
std::vector<MaskPiece> splitMask(std::string_view mask, MaskKind kind);

// Returns the character as a placeholder of a text mask shows it: converted for "!" and "^", else unchanged.
std::string applyPlaceholderCase(char placeholder, std::string_view character);

// A place of a filled text mask: a literal, or a character of the text in the form that its placeholder gives it.
struct MaskPlace {
  // 0 for a literal.
  char placeholder;
  std::string text;
};

// Fills the placeholders of a text mask from the left. Those behind the end of the text are blank. A text that is longer than the mask goes
// on at the last placeholder, so that no part of it is hidden.
std::vector<MaskPlace> fillTextMask(const std::vector<MaskPiece>& pieces, std::string_view text);

class EditMask {
 public:
  // Returns nullopt if the mask has no placeholder or is invalid.
  static std::optional<EditMask> compile(std::string_view mask, MaskKind kind);

  // Returns the text that a cell with this mask displays. A null value gives the empty text.
  std::string format(const DbValue& value) const;

 private:
  std::string formatText(std::string_view value) const;
  std::string formatDateTime(const VnDateTime& value) const;

  std::vector<MaskPiece> pieces_;

  // The equivalent display format. A text mask has none.
  std::optional<DisplayFormat> displayFormat_;
};

}  // namespace vm
