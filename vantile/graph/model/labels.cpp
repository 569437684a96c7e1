#include "vantile/graph/model/labels.h"

#include <array>
#include <utility>
#include <vector>

#include "hostapi/formats/arithmetic.h"
#include "hostapi/quoting.h"
#include "mbcs/mbcs.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/expr/formatting.h"
#include "vantile/graph/model/data.h"
#include "vantile/rows/ordering/accumulators.h"
#include "vantile/syntax/compiler.h"

namespace vn::graph {

namespace {

// The column numbers of the facts in an anchor that has all of them.
enum Fact {
  titleFact = 1,
  seriesTitleFact,
  categoryTitleFact,
  valueTitleFact,
  seriesFact,
  categoryFact,
  valueFact,
  sumForGraphFact,
  sumForSeriesFact,
  sumForCategoryFact,
  percentOfGraphFact,
  percentOfSeriesFact,
  percentOfCategoryFact,
  seriesPercentOfGraphFact,
  categoryPercentOfGraphFact,
  seriesCountFact,
  categoryCountFact,
  graphTypeFact,
  seriesNumberFact,
  categoryNumberFact,
  endOfFacts
};

// What a fact is about.
enum class Scope { graph, series, category, item };

struct FactColumn {
  std::string_view name;
  Scope scope;
  int dataType = BGR_DATA_NUMBER;

  // If this is set, the column has the type of that axis instead.
  std::optional<int> axisCode{};
};

// In the order of Fact.
constexpr FactColumn factColumns[endOfFacts - 1] = {
    {"title", Scope::graph, BGR_DATA_TEXT},
    {"seriesaxislabel", Scope::graph, BGR_DATA_TEXT},
    {"categoryaxislabel", Scope::graph, BGR_DATA_TEXT},
    {"valuesaxislabel", Scope::graph, BGR_DATA_TEXT},
    {.name = "series", .scope = Scope::series, .axisCode = BGR_SERIES_AXIS},
    {.name = "category", .scope = Scope::category, .axisCode = BGR_CATEGORY_AXIS},
    {.name = "value", .scope = Scope::item, .axisCode = BGR_VALUE_AXIS},
    {"sumforgraph", Scope::graph},
    {"sumforseries", Scope::series},
    {"sumforcategory", Scope::category},
    {"percentofgraph", Scope::item},
    {"percentofseries", Scope::item},
    {"percentofcategory", Scope::item},
    {"seriespercentofgraph", Scope::series},
    {"categorypercentofgraph", Scope::category},
    {"seriescount", Scope::graph},
    {"categorycount", Scope::graph},
    {"graphtype", Scope::graph},
    {"seriesnumber", Scope::series},
    {"categorynumber", Scope::category},
};

// Indexed by BgrDataType.
constexpr std::string_view columnTypeNames[] = {"", "char(255)", "number", "datetime", "date", "time"};

// Indexed by BgrTextObject.
constexpr std::string_view fieldNames[BGR_TEXT_OBJECT_COUNT] = {"",
                                                                "displaytitle",
                                                                "displayseriesLabel",
                                                                "displaycategoryLabel",
                                                                "displayvaluesLabel",
                                                                "displayseries",
                                                                "displaycategory",
                                                                "displayvalues",
                                                                "displaylegend",
                                                                "displaypie"};

constexpr std::string_view anchorStart =
    "release 3;\n"
    "vantile(units=0 timer_interval=0 color=1073741824 processing=0 print.documentname=\"\" print.orientation = 0 "
    "print.margin.left = 107 print.margin.right = 107 print.margin.top = 97 print.margin.bottom = 97 "
    "print.paper.source = 0 print.paper.size = 0 print.prompt=no )\n"
    " header(height=1 color=\"536870912\") \n"
    "summary(height=4 color=\"536870912\") \n"
    "footer(height=1 color=\"536870912\") \n"
    "detail(height=10 color=\"536870912\")\n"
    " table( ";
constexpr std::string_view fieldStart =
    "\n compute(band=detail color=\"0\" alignment=\"0\" border=\"0\" x=\"1835\" y=\"35\" height=\"52\" width=\"175\"";
constexpr std::string_view fieldEnd =
    "  font.face=\"Arial\" font.height=\"-8\" font.weight=\"400\" font.family=\"2\" font.pitch=\"2\" font.charset=\"0\" "
    "background.mode=\"2\" background.color=\"16777215\") ";

bool isAvailable(Scope scope, const Graph& graph, int textObject) {
  switch (textObject) {
    case BGR_TEXT_GRAPH:
    case BGR_TEXT_VALUE_LABELS:
    case BGR_TEXT_PIE_LABELS:
      return true;
    case BGR_TEXT_SERIES_LABELS:
      return scope == Scope::graph || scope == Scope::series;
    case BGR_TEXT_CATEGORY_LABELS:
      return scope == Scope::graph || scope == Scope::category;
    case BGR_TEXT_LEGEND:
      return isAvailable(scope, graph, graph.isPie() ? BGR_TEXT_CATEGORY_LABELS : BGR_TEXT_SERIES_LABELS);
    default:
      return scope == Scope::graph;
  }
}

std::string columnSyntax(const FactColumn& column, const Graph& graph) {
  const std::string type(columnTypeNames[column.axisCode ? graph.axes[*column.axisCode].dataType : column.dataType]);
  const std::string name(column.name);
  return "\n column=(type=" + type + " name=" + name + " dbname=\"" + name + "\" ) ";
}

std::string fieldSyntax(const TextFormat& text, std::string_view name) {
  return std::string(fieldStart) + " format=" + vm::quoteWithTildes(text.displayFormat) +
         " expression=" + vm::quoteWithTildes(text.expression) + " name=" + std::string(name) + std::string(fieldEnd);
}

bool isDefaultFormat(std::string_view displayFormat) {
  return mbcs::compareNoCase(displayFormat, generalFormat) == 0 || mbcs::compareNoCase(displayFormat, timeFormat) == 0;
}

// Formats the values of one type. Without a compiled format a text stays as it is.
class ValueFormatter {
 public:
  ValueFormatter(std::string_view displayFormat, int dataType) {
    if (!isDefaultFormat(displayFormat)) format_ = compileDisplayFormat(displayFormat, dataType);
    if (format_ || dataType == BGR_DATA_TEXT) return;

    format_ = compileDisplayFormat(dataType == BGR_DATA_TIME ? timeFormat : generalFormat, dataType);
    if (dataType == BGR_DATA_DATETIME) formatWithTime_ = compileDisplayFormat(defaultDateTimeMask, dataType);
  }

  vm::FormattedValue format(const Cell& value, vm::DigitLimit limit) const {
    const std::string_view text = value.text();
    if (!format_) return {std::string(text)};
    if (value.isNull()) return format_->formatNull();
    if (!vn::isNull(text)) return format_->hasPlacesFor(text) ? format_->formatText(text) : vm::FormattedValue{std::string(text)};
    if (value.isDecimal()) return format_->formatDecimal(value.decimal(), limit);
    return vn::isNull(value.number()) ? formatDateTime(value.dateTime()) : format_->formatNumber(value.number(), limit);
  }

  // Only for formats of numbers.
  double shownNumber(double value) const { return format_->shownNumber(value); }

 private:
  vm::FormattedValue formatDateTime(const VnDateTime& value) const {
    const bool isWithinDay = hasTime(value) && (value.hour || value.minute || value.second || value.microseconds);
    return (formatWithTime_ && isWithinDay ? formatWithTime_ : format_)->formatDateTime(value);
  }

  std::optional<DisplayFormat> format_;

  // The general format shows only the date, so it would give all moments of a day the same text.
  std::optional<DisplayFormat> formatWithTime_;
};

// A text in the result refers to the value.
Cell viewOf(const Value& value) {
  const auto* text = std::get_if<std::string>(&value);
  return text ? Cell::text(*text) : toCell(value);
}

int dataTypeOfResult(ResultType type) {
  switch (type) {
    case ResultType::number:
      return BGR_DATA_NUMBER;
    case ResultType::date:
      return BGR_DATA_DATETIME;
    case ResultType::time:
      return BGR_DATA_TIME;
    default:
      return BGR_DATA_TEXT;
  }
}

Cell evaluateLabel(const Expression& expression, Evaluation& evaluation) {
  switch (dataTypeOfResult(expression.type())) {
    case BGR_DATA_NUMBER:
      return displayedNumber(expression, evaluation);
    case BGR_DATA_TEXT:
      return Cell::text(coerceToText(expression, evaluation, vm::readableDigits));
    default:
      return expression.dateTime(evaluation);
  }
}

Cell shareOf(double part, double whole) { return whole == 0 ? Cell() : Cell(vm::divideNumbers(part, whole)); }

// The single row of the anchor.
class FactRow : public CellReader {
 public:
  FactRow(const Graph& graph, const VnInstance& anchor) : graph_(graph), anchor_(anchor) {
    vm::NumberSum total;
    vm::NumberSum whole;
    for (const Series& series : graph.series) {
      total.add(seriesSums_.emplace_back(sumOf(series)));
      whole.add(seriesWholes_.emplace_back(wholeOf(series)));
    }
    graphWhole_ = whole.value();

    graphFacts_[titleFact] = Cell::text(graph.title);
    for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++)
      graphFacts_[seriesTitleFact + axisCode] = Cell::text(graph.axes[axisCode].title);
    graphFacts_[sumForGraphFact] = total.value();
    graphFacts_[seriesCountFact] = double(graph.series.size());
    graphFacts_[categoryCountFact] = double(graph.categories.size());
    graphFacts_[graphTypeFact] = double(definitionTypeOf(graph.type));
  }

  void describe(const LabelSubject& subject, int textObject) {
    facts_ = graphFacts_;
    version_++;

    const Series* series = seriesAt(graph_, subject.series);
    if (series) describeSeries(*series, subject.series);
    if (subject.item >= 1 && !graph_.isScatter()) describeCategory(subject.item);
    if (series && itemAt(*series, subject.item)) describeItem(*series, subject);

    if (isNull(subject.tick)) return;
    if (textObject == BGR_TEXT_CATEGORY_LABELS)
      setCategory(subject.tick);
    else
      facts_[valueFact] = toCell(subject.tick);
  }

  long rowCount() const override { return 1; }
  const Cell* cells(long row) const override { return row == 0 ? facts_.data() : nullptr; }
  const Cell& originalCell(long, int column) const override { return facts_[column]; }
  Cell retrievalArgument(int) const override { return {}; }
  bool isNew(long) const override { return true; }
  bool isModified(long) const override { return true; }
  long version() const override { return version_; }

  Cell aggregateValue(const Aggregate& aggregate, long) const override {
    // An aggregate may name the computed field that contains it.
    if (isAggregating_) return {};

    isAggregating_ = true;
    Evaluation evaluation(anchor_, *this, 0);
    const std::unique_ptr<Accumulator> accumulator = makeAccumulator(aggregate);
    accumulator->add(evaluation);
    lastAggregate_ = toValue(accumulator->value(evaluation));
    isAggregating_ = false;
    return viewOf(lastAggregate_);
  }

 private:
  void describeSeries(const Series& series, int position) {
    facts_[seriesFact] = Cell::text(series.name);
    facts_[seriesNumberFact] = double(position);
    facts_[sumForSeriesFact] = seriesSums_[position - 1];
    facts_[seriesPercentOfGraphFact] = shareOf(seriesWholes_[position - 1], graphWhole_);
  }

  void describeCategory(int position) {
    vm::NumberSum sum;
    for (const Series& series : graph_.series) sum.add(numberAt(series, position));

    if (position <= std::ssize(graph_.categories)) setCategory(graph_.categories[position - 1]);
    facts_[categoryNumberFact] = double(position);
    facts_[sumForCategoryFact] = sum.value();
    facts_[categoryPercentOfGraphFact] = shareOf(categoryWhole(position), graphWhole_);
  }

  void describeItem(const Series& series, const LabelSubject& subject) {
    const Item& item = *itemAt(series, subject.item);
    if (graph_.isScatter()) facts_[categoryFact] = item.x;
    facts_[valueFact] = item.value;
    if (vn::isNull(item.value.number())) return;

    const double part = partAt(series, subject.item);
    facts_[percentOfGraphFact] = shareOf(part, graphWhole_);
    facts_[percentOfSeriesFact] = shareOf(part, seriesWholes_[subject.series - 1]);
    if (!graph_.isScatter()) facts_[percentOfCategoryFact] = shareOf(part, categoryWhole(subject.item));
  }

  // The percentages are shares of these sums. Those of a pie belong to its slices, so that they add up to 100.
  double partAt(const Series& series, int position) const {
    return graph_.isPie() ? sliceSizeAt(series, position) : numberAt(series, position);
  }

  double wholeOf(const Series& series) const {
    vm::NumberSum whole;
    for (int position = 1; position <= std::ssize(series.items); position++) whole.add(partAt(series, position));
    return whole.value();
  }

  double categoryWhole(int position) const {
    vm::NumberSum whole;
    for (const Series& series : graph_.series) whole.add(partAt(series, position));
    return whole.value();
  }

  // A category need not have the type of its axis: changing the graph's type makes the axis one of texts and keeps the categories.
  void setCategory(const Value& category) {
    const int axisType = graph_.axes[BGR_CATEGORY_AXIS].dataType;
    const auto* text = std::get_if<std::string>(&category);
    if (axisType == BGR_DATA_TEXT)
      category_ = text ? *text : formatValue(category, generalFormat, vm::readableDigits);
    else
      category_ = text ? parseValue(*text, axisType).value_or(Value{}) : category;
    facts_[categoryFact] = viewOf(category_);
  }

  const Graph& graph_;
  const VnInstance& anchor_;
  std::vector<double> seriesSums_;
  std::vector<double> seriesWholes_;
  double graphWhole_ = 0;

  // Both are indexed by Fact.
  std::array<Cell, endOfFacts> graphFacts_;
  std::array<Cell, endOfFacts> facts_;
  long version_ = 0;

  // These own the texts to which cells refer.
  Value category_;
  mutable Value lastAggregate_;
  mutable bool isAggregating_ = false;
};

}  // namespace

std::string anchorSyntax(const Graph& graph, int textObject) {
  std::string syntax(anchorStart);
  for (const FactColumn& column : factColumns)
    if (isAvailable(column.scope, graph, textObject)) syntax += columnSyntax(column, graph);
  syntax += " ) ";
  for (int field = BGR_TEXT_TITLE; field < BGR_TEXT_OBJECT_COUNT; field++) syntax += fieldSyntax(graph.texts[field], fieldNames[field]);
  return syntax;
}

std::string_view anchorFieldName(int textObject) { return fieldNames[textObject]; }

struct Labels::Anchor {
  struct Field {
    // Null if the expression does not compile.
    ExpressionPtr expression{};
    std::optional<ValueFormatter> formatter{};
    std::function<std::string(const std::string&)> arrange{};
  };

  Anchor(const Graph& graph, std::unique_ptr<VnInstance> compiled)
      : graph(graph), vantile(std::move(compiled)), facts(graph, *vantile), evaluation(*vantile, facts, 0) {}

  Cell valueOf(int textObject, const LabelSubject& subject) {
    facts.describe(subject, textObject);
    evaluation.moveTo(0);
    return evaluateLabel(*fields[textObject].expression, evaluation);
  }

  const Graph& graph;
  std::unique_ptr<VnInstance> vantile;
  FactRow facts;
  Evaluation evaluation;
  std::array<Field, BGR_TEXT_OBJECT_COUNT> fields{};
};

Labels::Labels(const Graph& graph, const vm::HostReference& host) {
  // If a text holds a byte that no definition can contain, all expressions count as not compiled.
  std::unique_ptr<VnInstance> vantile = compileSyntax(anchorSyntax(graph), host).vantile;
  anchor_ = std::make_unique<Anchor>(graph, vantile ? std::move(vantile) : std::make_unique<VnInstance>());

  for (int textObject = BGR_TEXT_TITLE; textObject < BGR_TEXT_OBJECT_COUNT; textObject++) {
    Anchor::Field& field = anchor_->fields[textObject];
    field.expression = computedFieldExpression(*anchor_->vantile, mbcs::lower(fieldNames[textObject]));
    if (field.expression) field.formatter.emplace(graph.texts[textObject].displayFormat, dataTypeOfResult(field.expression->type()));
  }
}

Labels::~Labels() = default;

vm::FormattedValue Labels::text(int textObject, const LabelSubject& subject) {
  const Anchor::Field& field = anchor_->fields[textObject];
  if (!field.expression) return {anchor_->graph.texts[textObject].expression};

  vm::FormattedValue value = field.formatter->format(anchor_->valueOf(textObject, subject), vm::readableDigits);
  if (field.arrange) value.text = field.arrange(value.text);
  return value;
}

std::optional<LabelNumber> Labels::number(int textObject, const LabelSubject& subject) {
  if (dataTypeOf(textObject) != BGR_DATA_NUMBER) return std::nullopt;

  const double exact = anchor_->valueOf(textObject, subject).number();
  if (vn::isNull(exact)) return std::nullopt;
  return LabelNumber{exact, anchor_->fields[textObject].formatter->shownNumber(exact)};
}

void Labels::arrangeTexts(int textObject, std::function<std::string(const std::string&)> arrange) {
  anchor_->fields[textObject].arrange = std::move(arrange);
}

std::optional<int> Labels::dataTypeOf(int textObject) const {
  const ExpressionPtr& expression = anchor_->fields[textObject].expression;
  if (!expression) return std::nullopt;
  return dataTypeOfResult(expression->type());
}

std::optional<DisplayFormat> compileDisplayFormat(std::string_view displayFormat, int dataType) {
  using enum DisplayFormat::Kind;
  return DisplayFormat::compile(dataType == BGR_DATA_NUMBER ? number : isDateOrTimeType(dataType) ? dateTime : text, displayFormat);
}

std::string formatValue(const Value& value, std::string_view displayFormat, vm::DigitLimit limit) {
  if (isNull(value)) return {};
  return ValueFormatter(displayFormat, graph::dataTypeOf(value)).format(viewOf(value), limit).text;
}

}  // namespace vn::graph
