#include "vantile/syntax/ignoredvalues.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <sstream>
#include <string_view>
#include <unordered_map>

#include "hostapi/quoting.h"
#include "hostapi/text.h"
#include "vantile/expr/expression.h"
#include "vantile/record/columns.h"
#include "vantile/record/messages.h"
#include "vantile/syntax/compoundvalues.h"
#include "vantile/syntax/propertyvalues.h"

namespace vn {

namespace {

// Counts the levels that are evaluated inside each other for a computed field: its own, and those of the fields that it names.
class FieldNesting {
 public:
  explicit FieldNesting(const VnInstance& vantile) : vantile_(vantile) {}

  int levelsOf(const Expression& field) {
    // A chain of fields can be longer than the call stack allows, so the fields that still wait for others are kept in a list.
    std::vector<const Expression*> waiting{&field};
    while (!waiting.empty()) {
      const Expression& current = *waiting.back();
      int innerLevels = 0;
      bool isComplete = true;
      forEachFieldIn(current, [&](const Expression& inner) {
        // A field that depends on itself is met again before it is complete, and then adds nothing.
        const auto [levels, isNew] = levels_.try_emplace(&inner, 0);
        if (isNew) waiting.push_back(&inner);
        isComplete &= !isNew;
        innerLevels = std::max(innerLevels, levels->second);
      });
      if (!isComplete) continue;
      levels_[&current] = current.height + innerLevels;
      waiting.pop_back();
    }
    return levels_[&field];
  }

 private:
  template <class Visitor>
  void forEachFieldIn(const Expression& expression, const Visitor& visit) const {
    if (expression.kind() == NodeKind::computedField)
      if (const ExpressionPtr field = computedFieldExpression(vantile_, expression.name)) visit(*field);
    forEachChild(expression, [&](const Expression& child) { forEachFieldIn(child, visit); });
  }

  const VnInstance& vantile_;
  std::unordered_map<const Expression*, int> levels_;
};

class IgnoredValueCollector {
 public:
  explicit IgnoredValueCollector(VnInstance& vantile) : vantile_(vantile) {}

  std::vector<std::string> collect() {
    // The settings of a dynamic crosstab can name the columns of its keys, which come with the rows. The first retrieve checks them.
    const bool namesColumnsOfKeys = vantile_.processing == crosstabStyle && vantile_.crosstabDynamic;
    if (!namesColumnsOfKeys) addSettings();
    addSparseNames();
    forEachObject(vantile_, [&](const VnObject& object) {
      // The lists of a crosstab use names that its table does not have; its first retrieve checks them.
      if (object.type != VnObjectType::crosstab) addRecord(labelOf(object), propertiesOf(object.type), object);
      if (const auto* const field = cast<VnCompute>(&object)) addIfNestedTooDeeply(*field);
    });
    return std::move(lines_);
  }

 private:
  static std::string labelOf(const VnObject& object) {
    const std::string label(statementKeyword(object.type));
    return object.name.empty() ? label : label + " " + object.name;
  }

  void addSettings() {
    addRecord("vantile", vantileProperties(), vantile_);
    if (vantile_.htmlTable) addRecord("htmltable", htmlTableProperties(), *vantile_.htmlTable);
    if (vantile_.htmlGen) addRecord("htmlgen", htmlGenProperties(), *vantile_.htmlGen);
    if (vantile_.table) addTable(*vantile_.table);
    for (const auto& group : vantile_.groups) addRecord("group " + std::to_string(group->level), groupProperties(), *group);
    for (const VnBand* band : vantile_.bands()) {
      const bool belongsToGroup = band->kind == VnBand::groupHeader || band->kind == VnBand::groupTrailer;
      if (!belongsToGroup) addRecord(bandName(vantile_, *band), bandProperties(band->kind), *band);
    }
  }

  // An entry is the name of an object or the number of a column.
  void addSparseNames() {
    std::istringstream names(vantile_.sparseNames);
    for (std::string name; std::getline(names, name, '\t');) {
      const bool isNumber = !name.empty() && vm::isDigit(name.front());
      if (!isNumber && !vantile_.findObject(name))
        lines_.push_back("sparse: " + message(Message::invalidSparseColumn, {std::string_view(name)}));
    }
  }

  void addTable(const VnTable& table) {
    addRecord("table", tableProperties(), table);
    for (const VnColumn& column : table.columns) addRecord("table column " + column.name, columnProperties(), column);
  }

  void addRecord(const std::string& label, const PropertyTable& properties, const Record& record) {
    for (const std::size_t index : properties.attributes()) {
      const PropertyEntry& property = properties.entries()[index];
      const auto text = property.hasType<std::vector<VnColumn>>() ? std::nullopt : formatProperty(vantile_, property, record);
      if (!text || vm::trimSurroundingBlanks(*text).empty()) continue;

      const std::string value = isQuoted(property) ? vm::quoteWithTildes(*text, vm::quoteAndTilde) : *text;
      if (const std::string error = errorIn(property, value); !error.empty())
        lines_.push_back(label + ": " + property.name + "=" + withVisibleTabs(value) + ": " + error);
    }
  }

  // An expression that names the field adds at least one level.
  void addIfNestedTooDeeply(const VnCompute& field) {
    const ExpressionPtr expression = field.expression ? field.expression->expression : nullptr;
    if (expression && nesting_.levelsOf(*expression) >= maxExpressionDepth)
      lines_.push_back(labelOf(field) + ": expression=" + vm::quoteWithTildes(field.expression->source, vm::quoteAndTilde) + ": " +
                       message(Message::fieldNestedTooDeeply));
  }

  static std::string withVisibleTabs(const std::string& value) {
    std::string visible;
    for (const char c : value) c == '\t' ? visible += "~t" : visible += c;
    return visible;
  }

  // Compiles the value once more, with all names known, and returns what is wrong with it or an empty text.
  std::string errorIn(const PropertyEntry& property, std::string_view value) const {
    Tokenizer tokens(value);
    AttributePool attributes;
    SyntaxContext context{tokens, vantile_, attributes, SyntaxContext::Mode::modification};

    // A sort specification is compiled while it is parsed, so it never becomes a pending attribute.
    if (!parseProperty(context, property, nullptr)) return describeError(Message::invalidExpression, Tokenizer(value).next().text);

    const ParseOutcome outcome = attributes.compilePending(*makeNameResolver(vantile_));
    if (outcome == ParseOutcome::empty) return message(Message::unknownFunction);
    return outcome == ParseOutcome::failed ? describeError(attributes.firstError(), attributes.firstInvalidExpression()) : "";
  }

  // Returns the message, and names the word of the expression that is unknown.
  std::string describeError(Message error, std::string_view expression) const {
    const std::string name = unknownNameIn(expression, *makeNameResolver(vantile_));
    return message(error) + (name.empty() ? "" : " Unknown name: " + name);
  }

  VnInstance& vantile_;
  FieldNesting nesting_{vantile_};
  std::vector<std::string> lines_;
};

}  // namespace

std::vector<std::string> ignoredValues(VnInstance& vantile) { return IgnoredValueCollector(vantile).collect(); }

}  // namespace vn
