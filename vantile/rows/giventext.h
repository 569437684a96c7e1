#pragma once
// Texts that a program or a file gives for an item. They are read like typed ones, and may have the marks that the column's cells show, as
// "(0316) 123456" and "7 pieces" do. The marks are not stored.

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/table.h"
#include "vantile/rows/textvalue.h"

namespace vn {

// Returns whether a text or a number of this column can have marks.
bool canHaveMarks(const VnColumn& column);

// Returns whether the mask or the format of the column can differ from row to row.
bool hasChangingFormat(const VnColumn& column);

// Returns the value of a column of texts that is meant by this text, which may have the marks of its mask or format. The blanks with which
// these fill up a short value are no part of it, but those that indent a text are.
std::string withoutShownMarks(std::string_view text, const VnColumn& column, Evaluation& evaluation);

// Returns the value for the text, or nullopt if the column cannot hold it. The format is that of the evaluation's row. If the item has a
// value already, that supplies what `shownText`, the text of its cell, hides.
std::optional<DbValue> parseGivenText(std::string_view text, const VnColumn& column, Evaluation& evaluation, NumberParsing parsing,
                                      std::string_view shownText = {}, const DbValue& oldValue = {});

}  // namespace vn
