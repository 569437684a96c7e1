#pragma once
// Checks a text that the user has typed into a cell, or that vnSetItemText has passed, and converts it to a value of its column.
//
// A text that fails is reported to the owner and the user, so these functions may throw VantileGone. Rows are indexes, from 0; columns are
// numbered from 1. A text of nullopt stands for the null value.

#include <optional>
#include <string>

#include "hostapi/database/dbblock.h"
#include "include/kqvne80.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"

namespace vn {

struct ValidatedText {
  enum Outcome {
    // There is nothing to store: the item already has this value, or the owner has chosen to drop the text.
    unchanged,
    // The caller should store `value`.
    changed,
    // The focus must stay in the cell.
    rejected
  };

  Outcome outcome;
  DbValue value{};
};

// What a person has entered: the text as it was typed, which the owner is given, and the value that it means.
struct EnteredItem {
  // Nullopt stands for the null value.
  std::optional<std::string> text{};

  // Nullopt if the text is no value of the column, and in query mode.
  std::optional<DbValue> value{};

  // What the cell shows, if that is another text. Messages quote it.
  std::optional<std::string> shownText{};

  // In query mode, the text is longer than the cell takes.
  bool isRefused = false;
};

// Checks the text against the column's type, length and validation rule. If `object` is not null, its edit style can also require a value,
// or one from the code table. Nothing is stored. In query mode the text must be a criterion instead, and the value is a text.
ValidatedText validateText(VnInstance& vantile, const EnteredItem& entered, long row, int column, const VnColumnObject* object);

// Does the same for a text that was written elsewhere. Numbers are in the user's notation, and dates in the order of the column's format.
ValidatedText validateText(VnInstance& vantile, std::optional<std::string> text, long row, int column, const VnColumnObject* object);

// Returns whether the type is one of texts, and the text is too long for it.
bool exceedsLength(const std::string& text, VnColumnType type);

// Returns whether the object's edit style forbids null.
bool requiresValue(const VnColumnObject& object);

// Returns whether an empty text that the user has entered stands for null.
bool emptyTextMeansNull(const VnEditStyle& style, VnValueType type);

// Returns the letter case to which typed text is converted.
TextCase textCaseOf(const VnEditStyle& style);

// What happens to a rejected text.
enum ItemErrorAction { rejectSilently = VNR_ERROR_NOMESSAGE, acceptAnyway = VNR_ERROR_ACCEPT, keepOldValue = VNR_ERROR_DISCARD };

// Sends VNN_ITEMERROR. Unless the owner chooses an action, this shows a message box and returns rejectSilently. `isMissing` selects the
// message for a required value, and the message quotes `shownText` in place of the text if there is one.
ItemErrorAction reportItemError(VnInstance& vantile, const std::optional<std::string>& text, long row, int column, bool isMissing = false,
                                const std::optional<std::string>& shownText = {});

}  // namespace vn
