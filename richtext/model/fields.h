#pragma once
// The field table, which holds the name and the value of each input field. All fields with the same id show the same value, and a window
// shares its table with its header and footer.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/style.h"
#include "richtext/protocol.h"

namespace richtext {

struct FieldEntry {
  int id = 0;
  std::optional<std::string> name{};
  std::optional<std::string> value{};

  // The value is that of a row, so a new one is no change of the document. Neither this nor the next two are saved.
  bool showsRow = false;

  // As in RowValue.
  platform::Color valueColor = 0;
  bool isNumberOrDate = false;

  // What the field shows in the place of a value if it is a page number. It is not saved.
  std::string pageNumber = "1";

  bool operator==(const FieldEntry&) const = default;
};

// The table of a new document is empty.
using FieldTable = std::vector<FieldEntry>;

// The value of a field that has not been given one.
inline constexpr const char* unsetFieldValue = "??";

// Without a value, fields of these names show the page that is being printed and the number of pages, as they do in other programs.
inline constexpr const char* pageNumberName = "{PAGE}";
inline constexpr const char* pageCountName = "{NUMPAGES}";

bool isPageNumber(const FieldEntry& entry);

// Returns the entry of such a name that has no value, or null.
FieldEntry* findPageNumber(FieldTable& fields, std::string_view name);

// Returns whether two texts name the same field. Their capitals decide, because the two small sigmas of Greek have the same one.
bool isSameFieldName(std::string_view a, std::string_view b);

// Returns whether a list has a name, in any case.
bool containsName(const FieldNames& names, std::string_view name);

// These return the first entry with the id, or null.
const FieldEntry* findField(const FieldTable& fields, int id);
FieldEntry* findField(FieldTable& fields, int id);

// A field with a value may have the name of a page number, and is another one than that.
enum class NamedField { withValue, pageNumber };

// Returns the id of the first such entry with this name, in any case. For a new name it returns newFieldId.
int fieldIdForName(const FieldTable& fields, std::string_view name, NamedField which = NamedField::withValue);

// Returns an id above all those in the table.
int newFieldId(const FieldTable& fields);

// Returns the value of a field or the page number that it shows, or an empty text if it has neither. The result is valid until the table
// changes.
std::string_view fieldValue(const FieldTable& fields, int id);

}  // namespace richtext
