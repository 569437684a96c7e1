#pragma once
// Runtime properties are those that are not simply a member of the definition: lists such as "vantile.objects", the state of the window
// such as "vantile.firstrowonpage", and settings that need checks of their own. Each is a row with a getter and a setter in props/tables.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/record/effects.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

// What a request or a statement is about. If there is neither an object nor a column, it is about the Vantile itself.
struct PropertySubject {
  VnInstance& vantile;
  VnObject* object = nullptr;

  // The column that `object` displays, or a column that no object displays.
  VnColumn* column = nullptr;

  // The number in parentheses in "vantile.table.crosstabdata(2)"; 0 if there is none.
  int index = 0;
};

// The value of a property as text, or nullopt if it has no value.
using PropertyValue = std::optional<std::string>;

struct RuntimeProperty {
  std::string_view name;
  PropertyValue (*get)(const PropertySubject& subject);

  // Returns false, and changes nothing, if the value is refused. It is null for a read-only property.
  bool (*set)(const PropertySubject& subject, const std::string& value) = nullptr;

  Effects effects = Effects::none;

  // Setting the property counts as a change of the definition: it sets "syntax.modified" and updates the window.
  bool changesDefinition = true;
};

using RuntimeProperties = std::span<const RuntimeProperty>;

// The tables of the properties that follow "vantile.".
RuntimeProperties crosstabProperties();
RuntimeProperties definitionProperties();
RuntimeProperties rowsProperties();
RuntimeProperties tableSectionProperties();
RuntimeProperties windowProperties();

// A module above this one adds properties that follow "vantile." with a static object of this type.
struct RuntimePropertiesRegistration {
  explicit RuntimePropertiesRegistration(RuntimeProperties properties);
};

// Returns the table for the object's type and the table for all objects, in this order of precedence. Pass null for a column that no
// object displays.
std::array<RuntimeProperties, 2> objectProperties(const VnObject* object);

// The members of a VnInstance that applications can set but that no definition contains, such as the help settings.
const PropertyTable& sessionProperties();

// The remaining functions convert between property values and their texts.
PropertyValue yesOrNo(bool value);
PropertyValue valueIfNotEmpty(const std::string& text);
std::string joinWithTabs(const std::vector<std::string>& names);

// These return nullopt unless the whole text is one of yes, no, true and false, or an integer.
std::optional<bool> parseYesOrNo(std::string_view text);
std::optional<int> parseWholeInteger(std::string_view text);

}  // namespace vn
