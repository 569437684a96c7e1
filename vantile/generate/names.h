#pragma once
// Makes names for generated columns and objects that are valid in a definition and differ from each other.

#include <string>
#include <string_view>
#include <unordered_set>

namespace vn::generator {

// What the name of a result column is made from.
struct ColumnOrigin {
  std::string name{};

  // It is put in front of the name, so it is empty unless the names are to be qualified.
  std::string table{};

  // The position in the result set, counted from 1. It names a column that is computed or has no name.
  int number = 0;
  bool isComputed = false;
};

enum class NameOf { column, heading };

// Returns a name in lower case, such as "emp_id" or "emp_id_t". A `pass` above 0 is appended; it tells apart the objects for several rows
// side by side.
std::string generatedName(const ColumnOrigin& origin, NameOf what, int pass = 0);

// Returns the text with which a text object displays exactly `text`.
std::string asHeading(std::string_view text);

// Returns what a text object displays for `heading`.
std::string textOfHeading(std::string_view heading);

class UsedNames {
 public:
  // Returns false if the name was in use already.
  bool claim(const std::string& name) { return names_.insert(name).second; }

  // Claims and returns the first free one of "name_1", "name_2" and so on, which for a heading end with "_t".
  std::string claimNumbered(std::string_view name, NameOf what);

 private:
  std::unordered_set<std::string> names_;
};

}  // namespace vn::generator
