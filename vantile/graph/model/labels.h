#pragma once
// The texts of a graph. Each is the value of an expression over "facts" such as `series`, `value` and `percentofseries`. The expressions
// are the computed fields of a small Vantile, the "expression anchor", whose single row holds the facts.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/formats/displayformat.h"
#include "hostapi/hostcontext.h"
#include "vantile/graph/model/graph.h"

namespace vn::graph {

// Returns the definition of the expression anchor. It has only the facts that make sense for one BgrTextObject; BGR_TEXT_GRAPH gives all.
std::string anchorSyntax(const Graph& graph, int textObject = BGR_TEXT_GRAPH);

// Returns the name of the anchor's computed field for a BgrTextObject from BGR_TEXT_TITLE on.
std::string_view anchorFieldName(int textObject);

// What a text is about. Facts about anything that is not named here are null.
struct LabelSubject {
  // The positions of a series and of a category, or 0. Both together name an item.
  int series = 0;
  int item = 0;

  // The value at which a label stands on the scale of the value axis, or on that of a scatter graph's category axis.
  Value tick{};
};

// The number in a label, before and after its display format has rounded it.
struct LabelNumber {
  double exact;
  double shown;
};

// Evaluates and formats the texts of a graph, without a window. Construct one for each picture: it compiles the expressions and adds up
// the series once. The graph must outlive it, and its data and expressions must not change meanwhile.
class Labels {
 public:
  // `host` supplies the application's functions and may be null.
  Labels(const Graph& graph, const vm::HostReference& host);
  ~Labels();

  // An expression that does not compile is shown as it is written. Escapes such as "~n" in the result are not expanded.
  vm::FormattedValue text(int textObject, const LabelSubject& subject = {});

  // Returns the number that a text shows, or nullopt if it shows none.
  std::optional<LabelNumber> number(int textObject, const LabelSubject& subject);

  // From now on text() returns what `arrange` makes out of the texts of this kind, for example with line breaks.
  void arrangeTexts(int textObject, std::function<std::string(const std::string&)> arrange);

  // Returns the BgrDataType of the expression's result, or nullopt if it does not compile. Truth values count as texts.
  std::optional<int> dataTypeOf(int textObject) const;

 private:
  struct Anchor;
  std::unique_ptr<Anchor> anchor_;
};

// Compiles a display format for values of a BgrDataType. Returns nullopt if it is invalid.
std::optional<DisplayFormat> compileDisplayFormat(std::string_view displayFormat, int dataType);

// Formats a value by its own type. A display format that is invalid for that type counts as the general one, to which the limit applies.
std::string formatValue(const Value& value, std::string_view displayFormat = generalFormat, vm::DigitLimit limit = vm::allDigits);

}  // namespace vn::graph
