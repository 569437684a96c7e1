// The properties that objects and columns have in addition to the keywords of their statements.
#include <array>
#include <iterator>
#include <string>
#include <string_view>
#include <variant>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/props/lookup.h"
#include "vantile/props/runtimeproperty.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/objectstatements.h"

namespace vn {

namespace {

PropertyValue getObjectType(const PropertySubject& subject) {
  return std::string(statementKeyword(subject.object ? subject.object->type : VnObjectType::column));
}

PropertyValue getObjectAttributes(const PropertySubject& subject) { return joinWithTabs(keywordsOf(subject.object)); }

PropertyValue getName(const PropertySubject& subject) {
  return valueIfNotEmpty(subject.object ? subject.object->name : subject.column->name);
}

// A request could not address an object whose name contains a period or is "vantile".
bool isValidName(const std::string& name) {
  Tokenizer tokens(name);
  const auto word = tokens.take(TokenKind::word);
  return word && word->text == name && name.find('.') == name.npos && !vm::equalsIgnoringAsciiCase(name, "vantile");
}

bool setName(const PropertySubject& subject, const std::string& name) {
  VnInstance& vantile = subject.vantile;
  if (!isValidName(name)) return false;
  if (subject.object) return vantile.renameObject(*subject.object, name);

  const VnColumn* const namesake = columnNamed(vantile, name);
  if (vantile.findObject(name) || (namesake && namesake != subject.column)) return false;

  subject.column->name = mbcs::lower(name);
  return true;
}

constexpr RuntimeProperty commonObjectTable[] = {
    {"type", getObjectType},
    {"attributes", getObjectAttributes},
    {"name", getName, setName, Effects::names},
};

struct EditStyleName {
  std::string_view name;
  VnEditStyle (*makeDefault)();
};

template <class Style>
VnEditStyle defaultStyle() {
  return Style();
}

// In the order of the alternatives of VnEditStyle.
constexpr EditStyleName editStyleNames[] = {
    {"edit", defaultStyle<VnEdit>},
    {"ddlb", defaultStyle<VnDropDownList>},
    {"checkbox", defaultStyle<VnCheckBox>},
    {"radiobuttons", defaultStyle<VnRadioButtons>},
    {"ddvn", defaultStyle<VnDropDownVantile>},
    {"editmask", defaultStyle<VnEditMask>},
};
static_assert(std::size(editStyleNames) == std::variant_size_v<VnEditStyle>);

PropertyValue getEditStyle(const PropertySubject& subject) {
  return std::string(editStyleNames[cast<VnColumnObject>(subject.object)->style.index()].name);
}

// Naming the style that the column already has keeps its settings.
bool setEditStyle(const PropertySubject& subject, const std::string& name) {
  VnEditStyle& style = cast<VnColumnObject>(subject.object)->style;
  for (const EditStyleName& candidate : editStyleNames) {
    if (!vm::equalsIgnoringAsciiCase(candidate.name, name)) continue;

    if (&candidate != &editStyleNames[style.index()]) style = candidate.makeDefault();
    return true;
  }
  return false;
}

constexpr RuntimeProperty columnObjectTable[] = {
    {"edit.style", getEditStyle, setEditStyle, Effects::editWindows},
};

// A text has no fixed length, which is written "char(0)". An expression that did not compile counts as a text.
PropertyValue getComputedType(const PropertySubject& subject) {
  const VnValueType type = computedValueType(subject.vantile, cast<VnCompute>(subject.object)->expression);
  return columnTypeName({type == VnValueType::none ? VnValueType::character : type});
}

constexpr RuntimeProperty computedFieldTable[] = {
    {"coltype", getComputedType},
};

// For a column that no object displays. The statement of a column object has an "id" of its own.
PropertyValue getColumnNumber(const PropertySubject& subject) {
  return std::to_string(subject.column - subject.vantile.table->columns.data() + 1);
}

constexpr RuntimeProperty undisplayedColumnTable[] = {
    {"id", getColumnNumber},
};

PropertyValue getOleType(const PropertySubject& subject) { return std::to_string(cast<VnOle>(subject.object)->oleType); }

bool setOleType(const PropertySubject& subject, const std::string& text) {
  const auto type = parseWholeInteger(text);
  if (type) cast<VnOle>(subject.object)->oleType = *type;
  return type.has_value();
}

constexpr RuntimeProperty oleObjectTable[] = {
    {"type", getOleType, setOleType},
};

}  // namespace

std::array<RuntimeProperties, 2> objectProperties(const VnObject* object) {
  if (!object) return {undisplayedColumnTable, commonObjectTable};
  if (cast<VnColumnObject>(object)) return {columnObjectTable, commonObjectTable};
  if (cast<VnCompute>(object)) return {computedFieldTable, commonObjectTable};
  if (cast<VnOle>(object)) return {oleObjectTable, commonObjectTable};
  return {RuntimeProperties(), commonObjectTable};
}

}  // namespace vn
