#pragma once
// Converts values to text. A value has up to three texts: the raw text ignores all settings, the item text applies the object's format,
// and the display text is what gets painted, after edit masks, code tables, lists and passwords have been applied too.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"
#include "hostapi/formats/digits.h"
#include "hostapi/masks/editmask.h"
#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"
#include "vantile/rows/textvalue.h"

namespace vn {

struct FormattedText {
  // The text is valid until the evaluation moves to another row.
  std::string_view text;

  // The color that the format gives to the value, or 0 if it gives none.
  Color color = 0;

  // What the text displays. A number or a date that is replaced by the text of a code table or a list is a text.
  enum class Kind { text, number, dateTime } kind = Kind::text;
};

// The text that is painted for an object on the evaluation's row. A null value is empty unless its format or code table has a text for it.
FormattedText displayText(const VnObject& object, Evaluation& evaluation);

// Does the same with another limit than vm::readableDigits for numbers without a format.
FormattedText displayText(const VnObject& object, Evaluation& evaluation, vm::DigitLimit limit);

// The text that would be painted for a column object if it had this format instead of its own.
FormattedText displayTextWithFormat(const VnColumnObject& column, std::string_view format, Evaluation& evaluation);

// The formatted value of a column on the evaluation's row; a null value is empty. For other objects this is the display text.
FormattedText itemText(const VnObject& object, Evaluation& evaluation);

// Formats a value that is not stored in any row yet, as the column object or the computed field does with its own values.
std::string itemText(const VnObject& object, const Cell& value, Evaluation& evaluation, vm::DigitLimit limit = vm::allDigits);

// The formatted item on the evaluation's row, with the format that reads a text made out of it.
ShownItem shownItem(const VnColumnObject& column, Evaluation& evaluation);

// Does the same for the edit window of a cell. A null value is empty there, and a text that its format would cut appears without it.
ShownItem editableItem(const VnColumnObject& column, Evaluation& evaluation);

enum class LetterCase { matters, ignored };

// Returns whether the item on the evaluation's row has a value that the definition gives for a check box. In query mode the criterion
// counts.
bool itemHasValue(const VnColumnObject& column, const std::string& written, Evaluation& evaluation,
                  LetterCase letterCase = LetterCase::matters);

// Returns the first entry of the column's code table that stands for the item on the evaluation's row, or nullopt if there is none.
std::optional<int> codeOfItem(const VnColumnObject& column, Evaluation& evaluation);

// Whether a column with this edit style displays the texts of its code table in place of its values.
bool showsCodes(const VnEditStyle& style);

// Whether cells of this object are displayed as its edit mask writes them, and not in its format.
bool showsMask(const VnColumnObject& column);

// The text that the drop-down Vantile of table column `column`, or else its code table, has for its item on the evaluation's row. If they
// have none, this is the item formatted by `object`, or its raw text if `object` is null. The row must exist.
std::string codeTableText(int column, const VnColumnObject* object, Evaluation& evaluation, vm::DigitLimit limit = vm::allDigits);

// Converts a value to the form that an edit mask takes.
DbValue toDbValue(const Cell& value, VnValueType type);

}  // namespace vn
