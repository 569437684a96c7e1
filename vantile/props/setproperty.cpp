// Assignments such as "salary.color=255". A value is parsed exactly as in a definition; this file adds the checks that keep a complete
// Vantile consistent.
#include <algorithm>
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/quoting.h"
#include "mbcs/mbcs.h"
#include "vantile/crosstab/crosstab.h"
#include "vantile/expr/expression.h"
#include "vantile/props/modification.h"
#include "vantile/record/columns.h"
#include "vantile/record/livedocument.h"
#include "vantile/render/painting/graphs/graphcache.h"
#include "vantile/syntax/argumentreferences.h"
#include "vantile/syntax/objectstatements.h"
#include "vantile/syntax/propertyvalues.h"
#include "vantile/syntax/sourcenames.h"
#include "vantile/window/scrolling/invalidate.h"

namespace vn {

namespace {

// Assigning '' removes a value of these types. For the other attributes the empty text is an ordinary constant.
template <class T>
constexpr bool isRemovable = std::is_same_v<T, std::string>;

template <AttrKind Kind>
constexpr bool isRemovable<Attr<Kind>> = isExpressionOnly(Kind) || Kind == AttrKind::pointer;

bool takesList(const PropertyEntry& entry) {
  return entry.hasType<std::vector<VnRetrieveArgument>>() || entry.hasType<std::vector<VnUpdateArgument>>() ||
         entry.hasType<VnNestArguments>() || entry.hasType<VnLinkArguments>();
}

bool parseAndAssign(VnInstance& vantile, const PropertyEntry& entry, Record& record, std::string_view text) {
  // A statement may put link arguments in parentheses like any other list, but a definition gives them without.
  if (entry.hasType<VnLinkArguments>() && text.starts_with('(') && text.ends_with(')')) text = text.substr(1, text.size() - 2);
  return assignProperty(vantile, entry, record, isQuoted(entry) ? vm::quoteForStatement(text) : std::string(text));
}

// Returns whether the number that was just stored is compatible with the rest of the definition.
bool isConsistentNumber(const VnInstance& vantile, const PropertyEntry& entry, int number) {
  const bool isBandHeight = hasAny(entry.effects, Effects::bands);
  if (isBandHeight && number < 0) return false;

  const bool concernsRowsOfDetail = entry.name == "rows_per_detail" || entry.name == "row_in_detail";
  const auto fitsIntoDetail = [&](const VnColumnObject* column) { return column->rowInDetail <= vantile.rowsPerDetail; };
  return !concernsRowsOfDetail || std::ranges::all_of(vantile.columnObjects(), fitsIntoDetail);
}

bool setMember(VnInstance& vantile, const PropertyEntry& entry, Record& record, const std::string& text) {
  return entry.visitMember([&]<class T>(T Record::*member) {
    Record* const holder = entry.holderIn(record);

    if constexpr (isRemovable<T>) {
      if (text.empty()) {
        if (std::is_base_of_v<VnAttr, T> && entry.options.has(PropertyFlag::required)) return false;
        entry.holderIn(record, IfAbsent::create)->*member = T{};
        return true;
      }
    }

    // Assigning the value that describe reports for a missing attribute leaves it missing, so that the written syntax stays the same.
    if constexpr (std::is_base_of_v<VnAttr, T>)
      if (holder && !(holder->*member) && entry.options.missingValue && text == entry.options.missingValue) return true;

    if constexpr (std::is_same_v<T, int>) {
      if (holder) {
        const int previous = holder->*member;
        if (parseAndAssign(vantile, entry, record, text) && isConsistentNumber(vantile, entry, holder->*member)) return true;
        holder->*member = previous;
        return false;
      }
    }

    return parseAndAssign(vantile, entry, record, text);
  });
}

// Compiled expressions refer to an argument by its index, and depend on its type.
bool keepsArgumentsOf(const Expression& expression, const std::vector<VnRetrieveArgument>& before,
                      const std::vector<VnRetrieveArgument>& after) {
  if (expression.kind() == NodeKind::retrievalArgument) {
    const auto index = std::size_t(expression.index);
    return index < after.size() && mbcs::compareNoCase(after[index].name, before[index].name) == 0 &&
           after[index].type == before[index].type && !after[index].isList;
  }

  bool keepsAll = true;
  forEachChild(expression, [&](const Expression& operand) { keepsAll = keepsAll && keepsArgumentsOf(operand, before, after); });
  return keepsAll;
}

// Fails if the SELECT, the procedure call or an expression would lose an argument that it uses.
bool setRetrieveArguments(VnInstance& vantile, const PropertyEntry& entry, const std::string& text) {
  VnTable& table = *vantile.table;
  VnTable parsed;
  if (!parseAndAssign(vantile, entry, parsed, text) || !declaresAllArguments(table, parsed.arguments)) return false;

  bool keepsAll = true;
  forEachExpression(vantile, [&](const Expression& expression) {
    keepsAll = keepsAll && keepsArgumentsOf(expression, table.arguments, parsed.arguments);
  });
  if (keepsAll) table.arguments = std::move(parsed.arguments);
  return keepsAll;
}

// The value is parsed into a copy, because the object must leave its old band before it refers to the new one.
bool moveToBand(VnInstance& vantile, VnObject& object, const PropertyEntry& entry, const std::string& text) {
  const auto parsed = object.clone();
  if (!object.band || !parseAndAssign(vantile, entry, *parsed, text)) return false;

  vantile.addObject(*parsed->band, vantile.removeObject(object));
  return true;
}

// Makes the object display another column. It is removed and added again so that both columns learn of the change.
bool setColumnNumber(VnInstance& vantile, VnObject& object, const PropertyEntry& entry, const std::string& text) {
  const auto parsed = object.clone();
  if (!object.band || !parseAndAssign(vantile, entry, *parsed, text)) return false;
  if (object.type == VnObjectType::tableBlob && !isBlobColumn(*columnOf(vantile, *parsed))) return false;

  VnBand& band = *object.band;
  const std::size_t position = band.positionOf(object);
  std::unique_ptr<VnObject> removed = vantile.removeObject(object);
  *columnNumberField(object) = *columnNumberField(*parsed);
  vantile.addObject(band, std::move(removed));
  band.moveLastObjectTo(position);

  if (auto* column = cast<VnColumnObject>(&object)) normalizeEditStyle(vantile, *column);
  return true;
}

// Returns the entry with the same name as `entry` in the edit style that the column currently has, or null.
const PropertyEntry* counterpartInCurrentStyle(const PropertyEntry& entry, const VnColumnObject& column) {
  for (const PropertyEntry& other : propertiesOf(VnObjectType::column).entries())
    if (other.editStyle && other.definition->name == entry.definition->name && other.holderIn(column)) return &other;
  return nullptr;
}

// Setting a property of an edit style switches the column to that style, unless several styles share the property.
bool setEditStyleProperty(VnInstance& vantile, VnColumnObject& column, const PropertyEntry& entry, const std::string& text) {
  const PropertyEntry* const target = entry.options.has(PropertyFlag::sharedByStyles) ? counterpartInCurrentStyle(entry, column) : &entry;
  if (!target || !setMember(vantile, *target, column, text)) return false;

  if (entry.name == "checkbox.other") std::get<VnCheckBox>(column.style).threeState = !text.empty();
  normalizeEditStyle(vantile, column);
  return true;
}

bool canBeSet(const VnInstance& vantile, const PropertyOptions& options) {
  if (options.has(PropertyFlag::readOnly)) return false;
  if (options.has(PropertyFlag::richTextOnly) && vantile.processing != richTextStyle) return false;
  return !options.has(PropertyFlag::requiresCrosstab) || crosstabOf(vantile);
}

bool setDefinitionProperty(const ResolvedProperty& property, const AssignedValue& value) {
  VnInstance& vantile = property.subject.vantile;
  const PropertyEntry& entry = *property.entry;
  if (!property.record || !canBeSet(vantile, entry.options) || (value.isList && !takesList(entry))) return false;

  if (entry.hasType<std::vector<VnRetrieveArgument>>()) return setRetrieveArguments(vantile, entry, value.text);
  if (entry.hasType<VnBand*>()) return moveToBand(vantile, *property.subject.object, entry, value.text);
  if (entry.hasType<VnColumnNumber>()) return setColumnNumber(vantile, *property.subject.object, entry, value.text);

  if (auto* const column = cast<VnColumnObject>(property.subject.object)) {
    if (entry.editStyle) return setEditStyleProperty(vantile, *column, entry, value.text);
    if (entry.name == "edit.name" && !std::holds_alternative<VnEdit>(column->style)) return false;
  }

  // The control finds nothing to insert in any other text, and the band would lose the one that it has.
  const bool isBandText = entry.options.has(PropertyFlag::richTextOnly) && entry.name == "text";
  if (isBandText && !value.text.empty() && !value.text.starts_with("{\\rtf")) return false;

  LiveDocument* const document = entry.options.has(PropertyFlag::richTextOnly) ? liveDocumentOf(vantile) : nullptr;
  if (document) document->fetch(*property.record, LiveDocument::RowValues::included);
  const bool isSet = setMember(vantile, entry, *property.record, value.text);
  if (document && isSet) document->put(*property.record);
  return isSet;
}

// Whether the property is an attribute without an expression.
bool isConstant(const ResolvedProperty& property) {
  return property.entry && property.record && property.entry->visitMember([&]<class T>(T Record::*member) {
    if constexpr (std::is_base_of_v<VnAttr, T>) {
      const Record* const holder = property.entry->holderIn(*property.record);
      return holder && !(holder->*member && (holder->*member)->expression);
    } else {
      return false;
    }
  });
}

}  // namespace

bool setProperty(Modification& modification, const ResolvedProperty& property, const AssignedValue& value) {
  const RuntimeProperty* const runtime = property.runtime;
  const Effects effects = runtime ? runtime->effects : property.entry->effects;
  if (runtime) modification.invalidateResults();
  const bool wasConstant = isConstant(property);

  const bool isSet =
      runtime ? runtime->set && !value.isList && runtime->set(property.subject, value.text) : setDefinitionProperty(property, value);
  if (!isSet) return false;

  const bool isInDesign = &property.subject.vantile != &modification.vantile;
  if (isInDesign) {
    const bool isMemberOfObject = property.record && property.record == property.subject.object;
    crosstab::runningCrosstabOf(modification.vantile)->designChanged(property.subject.object, isMemberOfObject ? property.entry : nullptr);
    modification.noteChange(effects | Effects::layout | Effects::editWindows);
  } else if (wasConstant && isConstant(property)) {
    keepDependents(modification.vantile, [&] { modification.noteChange(effects); });
  } else if (!runtime || runtime->changesDefinition) {
    modification.noteChange(effects);
  }

  // A graph can use computed fields.
  if (isInDesign || cast<VnCompute>(property.subject.object)) discardGraphs(modification.vantile);
  discardGraph(modification.vantile, property.subject.object);
  return true;
}

}  // namespace vn
