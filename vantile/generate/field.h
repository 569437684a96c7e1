#pragma once
// The columns of a generated definition, with everything that the layouts need to know about them. All questions to the database have been
// asked by the time that the fields exist. A field is *described* if the database has described it as a column of a SELECT, and *given* if
// the caller has passed it as a GivenColumn.

#include <optional>
#include <string>
#include <vector>

#include "hostapi/database/editstyle.h"
#include "platform/draw/font.h"
#include "vantile/generate/names.h"
#include "vantile/generate/style.h"

namespace vn::generator {

struct Field {
  // The name in the table statement, by which sorts, groups and sums refer to the column. writeTable sets it for a described column.
  std::string name{};

  // The number of the column in the table, counted from 1; 0 for a computed field.
  int id = 0;

  VnColumnType type{};

  // A given column may have no heading, in which case its name serves.
  std::string heading{};
  int headingLines = 1;

  // The width in characters; 0 if it is unknown.
  int characters = 0;

  // In the units of the definition; 0 if neither is stored or given.
  int width = 0;
  int height = 0;

  int alignment = leftAligned;

  // ---- Only for a given column; see GivenColumn

  std::string expression{};
  const VnTextual* look = nullptr;
  std::optional<std::string> totalFunction{};

  // ---- Only for a described column

  ColumnOrigin origin{};
  std::string dbName{};
  bool isKey = false;
  bool isIdentity = false;

  // The column may appear in the WHERE clause of an update.
  bool isComparable = true;

  // The server lets an update write the column, which it does not if it computes the values itself.
  bool isWritable = true;

  // The stored attributes. The rule and its message still have their "@" placeholders.
  std::string label{};
  bool hasLabelOnRight = false;
  std::optional<int> headingAlignment{};
  std::string format{};
  std::string initial{};
  std::string comment{};
  std::string rule{};
  std::string ruleMessage{};
  std::optional<vm::StoredEditStyle> editStyle{};
  TextCase textCase = TextCase::any;
  bool isBitmap = false;

  bool isComputedField() const { return !expression.empty(); }
  bool isNumeric() const { return type.type == VnValueType::number || type.type >= VnValueType::decimal; }
  const std::string& headingOrName() const { return heading.empty() ? name : heading; }
};

struct Fields {
  std::vector<Field> all{};
  bool areDescribed = false;
  bool isProcedure = false;

  // It is empty if the definition cannot update.
  std::string updateTable{};

  // The stored fonts of the first column's table, with heights in pixels.
  std::optional<platform::LogFont> dataFont{};
  std::optional<platform::LogFont> headingFont{};
  std::optional<platform::LogFont> labelFont{};

  // Returns the name of a field by its position, counted from 1, or an empty text if there is no such field.
  std::string nameAt(int position) const { return position >= 1 && position <= std::ssize(all) ? all[position - 1].name : std::string(); }
};

struct FieldsOrError {
  std::optional<Fields> fields{};
  std::string error{};
};

}  // namespace vn::generator
