#pragma once
// Properties that no keyword of a definition stands for: lists of what it has, and what is known only while the Vantile runs.

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/table.h"

namespace vn {

struct PropertySubject {  // what a property is about; neither object nor column: the Vantile
  VnInstance& vantile;
  VnObject* object = nullptr;
  VnColumn* column = nullptr;
  int index = 0;
};
struct RuntimeProperty {
  std::string_view name;
  std::optional<std::string> (*describe)(const PropertySubject& of);  // nothing: it has no value
  bool (*set)(const PropertySubject& of,
              const std::string& value) = nullptr;  // false: refused, and nothing has changed; null: it cannot be set
  Effects touched{};
  bool isDefinition = true;  // a change is worth saving
};
using RuntimeProperties = std::span<const RuntimeProperty>;
RuntimeProperties definitionProperties(), rowsProperties(), windowProperties(), tableSectionProperties();  // of the Vantile
RuntimeProperties objectProperties(const VnObject* object);                           // null: of a column that nothing shows
const RuntimeProperty* find(RuntimeProperties properties, std::string_view keyword);  // in any case; null: none

const PropertyTable& sessionProperties();  // what an application sets, and no definition keeps
Record& sessionOf(VnInstance& vantile);    // has them

bool& isModified(VnInstance& vantile);  // since it was compiled, or somebody said that it is saved
inline const char* yesNo(bool value) { return value ? "yes" : "no"; }
std::optional<bool> boolOf(std::string_view value);
std::optional<int> numberOf(std::string_view value);
std::string joined(const std::vector<std::string>& names);  // with tabs between them

}  // namespace vn
