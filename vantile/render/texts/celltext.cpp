#include "vantile/render/texts/celltext.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <variant>

#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/children/lookup.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/expr/formatting.h"
#include "vantile/record/columns.h"
#include "vantile/record/instance.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/query/querystyle.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/valuekey.h"
#include "vantile/syntax/objectstatements.h"

namespace vn {

using namespace vm;

namespace {

using FormatKind = DisplayFormat::Kind;

constexpr std::string_view generalFormat = "[GENERAL]";

// How the values of one type are formatted.
struct TypeFormatting {
  VnValueType type;
  FormatKind formatKind;

  // This replaces a format that is empty or invalid.
  std::string_view defaultFormat;
};

constexpr TypeFormatting typeFormattings[] = {
    {VnValueType::character, FormatKind::text, ""},
    {VnValueType::timestamp, FormatKind::text, ""},
    {VnValueType::number, FormatKind::number, generalFormat},
    {VnValueType::real, FormatKind::number, generalFormat},
    {VnValueType::long_, FormatKind::number, generalFormat},
    {VnValueType::ulong, FormatKind::number, generalFormat},
    {VnValueType::decimal, FormatKind::number, generalFormat},
    {VnValueType::dateTime, FormatKind::dateTime, "[SHORTDATE] [TIME]"},
    {VnValueType::date, FormatKind::dateTime, "[SHORTDATE]"},
    {VnValueType::time, FormatKind::dateTime, "[TIME]"},
};

// Returns null for types that have no text, such as blobs.
const TypeFormatting* formattingOf(VnValueType type) {
  const auto* found = std::ranges::find(typeFormattings, type, &TypeFormatting::type);
  return found == std::end(typeFormattings) ? nullptr : found;
}

// Returns whether this is the format of a column that has none of its own: values look as the user's settings say.
bool isGeneralFormat(std::string_view format) { return mbcs::compareNoCase(format, generalFormat) == 0; }

// The compiled form of a "format" property. It is compiled again when the property's expression gives another text.
class CachedFormat {
 public:
  CachedFormat(const FormatAttr& attribute, const TypeFormatting& formatting) : attribute_(attribute), formatting_(&formatting) {
    compile(attribute_ ? attribute_->constant() : std::string_view());
  }

  // Returns null if the value is a string that is displayed as it is. Other types always have a format.
  const DisplayFormat* forRow(Evaluation& evaluation) {
    if (attribute_ && attribute_->expression) {
      const std::string_view source = evalText(attribute_, evaluation);
      if (source != source_) compile(source);
    }
    return compiled_ ? &*compiled_ : nullptr;
  }

 private:
  void compile(std::string_view source) {
    const FormatKind kind = formatting_->formatKind;
    source_ = source;
    compiled_.reset();
    if (kind == FormatKind::text && isGeneralFormat(source)) return;

    if (!source.empty()) compiled_ = DisplayFormat::compile(kind, source);
    if (!compiled_ && kind != FormatKind::text) compiled_ = DisplayFormat::compile(kind, formatting_->defaultFormat);
  }

  VnAttr attribute_;
  const TypeFormatting* formatting_;
  std::string source_;
  std::optional<DisplayFormat> compiled_;
};

// The compiled form of an "editmask.mask" property.
class CachedMask {
 public:
  CachedMask(const TextAttr& attribute, MaskKind kind) : attribute_(attribute), kind_(kind) {}

  // Returns null if the mask is invalid.
  const EditMask* forRow(Evaluation& evaluation) {
    const std::string_view source = evalText(attribute_, evaluation);
    if (!compiled_ || source != source_) {
      source_ = source;
      compiled_ = EditMask::compile(source, kind_);
    }
    return compiled_ ? &*compiled_ : nullptr;
  }

 private:
  VnAttr attribute_;
  MaskKind kind_;
  std::string source_;
  std::optional<EditMask> compiled_;
};

// Everything that is needed to convert the values of one object. The other members are unused if `formatting` is null.
struct ObjectFormatter {
  const TypeFormatting* formatting = nullptr;

  // The type of the table column whose values these are. Computed fields have none.
  VnColumnType type{};

  std::optional<CachedFormat> format{};
  std::optional<CachedMask> mask{};
  const CodeTable* codes = nullptr;
  bool isPassword = false;

  // The values are the texts of query mode, to which neither format nor mask applies.
  bool isCriterion = false;
};

// An evaluation creates the formatter of an object once and uses it for all rows.
struct FormatterCache {
  std::unordered_map<const VnObject*, ObjectFormatter> byObject;
};

VnValueType typeOfTableColumn(const VnInstance& vantile, int column) { return vantile.table->columns[std::size_t(column) - 1].type.type; }

bool readsCriteria(const Evaluation& evaluation) {
  return isInQueryMode(evaluation.vantile()) && &evaluation.rows() == evaluation.vantile().state.find<View>();
}

ObjectFormatter makeFormatter(const VnColumnObject& column, const Evaluation& evaluation) {
  const VnInstance& vantile = evaluation.vantile();
  const bool isCriterion = readsCriteria(evaluation);
  const VnColumnType type =
      isCriterion ? VnColumnType{VnValueType::character} : vantile.table->columns[std::size_t(column.column.value) - 1].type;
  ObjectFormatter formatter{.formatting = formattingOf(type.type), .type = type, .isCriterion = isCriterion};
  if (!formatter.formatting) return formatter;

  formatter.format.emplace(isCriterion ? FormatAttr() : column.format, *formatter.formatting);
  if (showsCodes(column.style)) formatter.codes = displayedCodesOf(vantile, column.column.value);
  formatter.isPassword = isPassword(column.style);
  if (showsMask(column)) formatter.mask.emplace(std::get<VnEditMask>(column.style).mask, maskKindOf(formatter.formatting->type));
  return formatter;
}

ObjectFormatter makeFormatter(const VnCompute& compute, const Evaluation& evaluation) {
  ObjectFormatter formatter{formattingOf(computedValueType(evaluation.vantile(), compute.expression))};
  if (formatter.formatting) formatter.format.emplace(compute.format, *formatter.formatting);
  return formatter;
}

template <class Object>
ObjectFormatter& formatterOf(const Object& object, Evaluation& evaluation) {
  auto& formatters = evaluation.caches.get<FormatterCache>().byObject;
  const auto found = formatters.find(&object);
  if (found != formatters.end()) return found->second;
  return formatters.emplace(&object, makeFormatter(object, evaluation)).first->second;
}

FormattedText storeIn(Evaluation& evaluation, FormattedValue formatted, FormattedText::Kind kind = FormattedText::Kind::text) {
  return {evaluation.storeText(std::move(formatted.text)), formatted.color, kind};
}

FormattedText::Kind kindOf(const TypeFormatting& formatting) {
  using enum FormattedText::Kind;
  return formatting.formatKind == FormatKind::text ? text : formatting.formatKind == FormatKind::number ? number : dateTime;
}

FormattedValue applyFormat(const DisplayFormat& format, const Cell& value, const TypeFormatting& formatting, DigitLimit limit) {
  if (value.isNull()) return format.formatNull();
  if (value.isDecimal()) return format.formatDecimal(value.decimal(), limit);
  if (formatting.formatKind == FormatKind::text) return format.formatText(value.text());
  return formatting.formatKind == FormatKind::number ? format.formatNumber(value.number(), limit) : format.formatDateTime(value.dateTime());
}

// Returns null if the cell shows the value as it is. It does so with a text that has more characters than its format has places.
const DisplayFormat* formatFor(ObjectFormatter& formatter, const Cell& value, Evaluation& evaluation) {
  const DisplayFormat* const format = formatter.format->forRow(evaluation);
  const bool isText = format && formatter.formatting->formatKind == FormatKind::text && !value.isNull();
  return isText && !format->hasPlacesFor(value.text()) ? nullptr : format;
}

FormattedText formatCell(ObjectFormatter& formatter, const Cell& value, Evaluation& evaluation, DigitLimit limit = allDigits) {
  const DisplayFormat* format = formatFor(formatter, value, evaluation);
  if (!format) return {withoutPadding(value.text(), formatter.type)};

  const Cell shown = withoutPadding(value, formatter.type);
  return storeIn(evaluation, applyFormat(*format, shown, *formatter.formatting, limit), kindOf(*formatter.formatting));
}

FormattedText formatString(ObjectFormatter& formatter, std::string_view text, Evaluation& evaluation) {
  const DisplayFormat* format = formatter.format->forRow(evaluation);
  if (!format) return {text};
  return storeIn(evaluation, isNull(text) ? format->formatNull() : format->formatText(text));
}

// Returns null if the evaluation is not on an existing row.
const Cell* itemOf(int column, Evaluation& evaluation) {
  const Cell* cells = evaluation.rows().cells(evaluation.row());
  return cells ? &cells[column] : nullptr;
}

// Returns null if the code table has no entry for the value. A definition may also list the values as the object's format writes them.
const std::string* findCodeText(const CodeTable* codes, const Cell& value, std::string_view formatted) {
  if (!codes || (value.isNull() && !formatted.empty())) return nullptr;

  std::optional<int> code = codes->findValue(value);
  if (!code && !value.isNull()) code = codes->findWrittenValue(formatted);
  return code ? &codes->displayOf(*code) : nullptr;
}

// The text of a value that has another type than the item, so that the item's format does not suit it.
std::string unformattedText(const LookupColumn& display, long row, DigitLimit limit) {
  const Cell value = display.value(row);
  const bool isDouble = display.type() == VnValueType::number && !value.isNull() && !value.isDecimal();
  return isDouble ? formatGeneralNumber(value.number(), limit) : display.text(row);
}

// Returns the text that the column's drop-down Vantile displays for the item, or nullopt if it has no row for it. The column's format
// applies if there is a formatter and the displayed value has the type of the item.
std::optional<FormattedText> findLookupText(const VnColumnObject& column, ObjectFormatter* formatter, Evaluation& evaluation,
                                            DigitLimit limit = allDigits) {
  const Lookup* const lookup = lookupOf(column);
  const Cell* const item = lookup && !readsCriteria(evaluation) ? itemOf(column.column.value, evaluation) : nullptr;
  if (!item) return std::nullopt;

  const VnValueType itemType = typeOfTableColumn(evaluation.vantile(), column.column.value);
  const std::optional<long> row = lookup->data.rowOfValue(*item, itemType);
  if (!row) return std::nullopt;

  const LookupColumn& display = lookup->display;
  if (!formatter || display.isComputed() || display.type() != itemType)
    return FormattedText{evaluation.storeText(unformattedText(display, *row, limit))};

  const Cell value = display.value(*row);
  if (value.isNull()) return FormattedText{};

  // An unformatted text points into the cell, so it is copied.
  FormattedText formatted = formatCell(*formatter, value, evaluation, limit);
  formatted.text = evaluation.storeText(std::string(formatted.text));
  return formatted;
}

// A criterion appears as it was typed or chosen. The sort row is blank where it does not sort.
FormattedText criterionDisplayText(const VnColumnObject& column, const ObjectFormatter& formatter, std::string_view text,
                                   Evaluation& evaluation) {
  if (text.empty()) return {};
  if (isSortRow(evaluation.vantile(), evaluation.row())) return {text.starts_with('(') ? "" : text};

  if (queryEditStyle(evaluation.vantile(), column, evaluation.row())) return {text};
  if (formatter.isPassword) return {evaluation.storeText(std::string(mbcs::charCount(text), '*'))};

  // A chosen value such as "OR" has been put in quotes.
  const std::string code = textOfCriterion(text);
  const Lookup* const lookup = lookupOf(column);
  const std::optional<long> listRow = lookup ? lookup->data.rowOfText(code) : std::nullopt;
  if (listRow) return {evaluation.storeText(lookup->display.text(*listRow))};

  const std::optional<int> entry = formatter.codes ? formatter.codes->findValue(UserText(code)) : std::nullopt;
  return {entry ? formatter.codes->displayOf(*entry) : text};
}

FormattedText columnDisplayText(const VnColumnObject& column, ObjectFormatter& formatter, Evaluation& evaluation, DigitLimit limit) {
  const Cell* value = itemOf(column.column.value, evaluation);
  if (!value || !formatter.formatting) return {};
  if (formatter.isCriterion) return criterionDisplayText(column, formatter, value->text(), evaluation);
  if (const std::optional<FormattedText> text = findLookupText(column, &formatter, evaluation, limit)) return *text;

  const EditMask* mask = formatter.mask ? formatter.mask->forRow(evaluation) : nullptr;
  const auto masked = [&] {
    return storeIn(evaluation, {mask->format(toDbValue(withoutPadding(*value, formatter.type), formatter.formatting->type))},
                   kindOf(*formatter.formatting));
  };
  if (mask && !formatter.codes) return masked();

  const FormattedText formatted = formatCell(formatter, *value, evaluation, limit);
  if (formatter.isPassword) return {evaluation.storeText(std::string(mbcs::charCount(formatted.text), '*')), formatted.color};
  if (const std::string* text = findCodeText(formatter.codes, *value, formatted.text)) return {*text, formatted.color};
  return mask ? masked() : formatted;
}

FormattedText computeDisplayText(const VnCompute& compute, Evaluation& evaluation, DigitLimit limit) {
  ObjectFormatter& formatter = formatterOf(compute, evaluation);
  if (!formatter.formatting) return {};

  const Expression& expression = *compute.expression->expression;
  switch (expression.type()) {
    case ResultType::boolean:
      return formatString(formatter, expression.boolean(evaluation) ? "true" : "false", evaluation);
    case ResultType::number:
      return formatCell(formatter, displayedNumber(expression, evaluation), evaluation, limit);
    case ResultType::date:
    case ResultType::time:
      return formatCell(formatter, expression.dateTime(evaluation), evaluation);
    default:
      return formatString(formatter, expression.text(evaluation), evaluation);
  }
}

}  // namespace

FormattedText displayText(const VnObject& object, Evaluation& evaluation) { return displayText(object, evaluation, readableDigits); }

FormattedText displayText(const VnObject& object, Evaluation& evaluation, DigitLimit limit) {
  if (const auto* column = cast<VnColumnObject>(&object))
    return columnDisplayText(*column, formatterOf(*column, evaluation), evaluation, limit);
  if (const auto* compute = cast<VnCompute>(&object)) return computeDisplayText(*compute, evaluation, limit);
  if (const auto* text = cast<VnText>(&object)) return {evalText(text->text, evaluation)};
  if (const auto* button = cast<VnButton>(&object)) return {evalText(button->text, evaluation)};
  if (const auto* box = cast<VnGroupBox>(&object)) return {evalText(box->text, evaluation)};
  return {};
}

FormattedText displayTextWithFormat(const VnColumnObject& column, std::string_view format, Evaluation& evaluation) {
  ObjectFormatter formatter = makeFormatter(column, evaluation);
  if (!formatter.formatting) return {};

  const AttrValue constant{.source = std::string(format), .constantSize = format.size()};
  formatter.format.emplace(FormatAttr(std::make_shared<const AttrValue>(constant)), *formatter.formatting);
  return columnDisplayText(column, formatter, evaluation, readableDigits);
}

FormattedText itemText(const VnObject& object, Evaluation& evaluation) {
  const auto* column = cast<VnColumnObject>(&object);
  if (!column) return displayText(object, evaluation, allDigits);

  const Cell* value = itemOf(column->column.value, evaluation);
  ObjectFormatter& formatter = formatterOf(*column, evaluation);
  return value && !value->isNull() && formatter.formatting ? formatCell(formatter, *value, evaluation) : FormattedText{};
}

std::string itemText(const VnObject& object, const Cell& value, Evaluation& evaluation, DigitLimit limit) {
  const auto* const compute = cast<VnCompute>(&object);
  ObjectFormatter& formatter = compute ? formatterOf(*compute, evaluation) : formatterOf(*cast<VnColumnObject>(&object), evaluation);
  return formatter.formatting ? std::string(formatCell(formatter, value, evaluation, limit).text) : "";
}

ShownItem shownItem(const VnColumnObject& column, Evaluation& evaluation) {
  const Cell* const value = itemOf(column.column.value, evaluation);
  ObjectFormatter& formatter = formatterOf(column, evaluation);
  if (!value || !formatter.formatting) return {};

  const DisplayFormat* const format = formatFor(formatter, *value, evaluation);
  if (!format) return {.text = std::string(value->text())};
  return {.text = applyFormat(*format, *value, *formatter.formatting, allDigits).text, .format = *format};
}

ShownItem editableItem(const VnColumnObject& column, Evaluation& evaluation) {
  // A blob has no text.
  const ObjectFormatter& formatter = formatterOf(column, evaluation);
  if (!formatter.formatting) return {};

  ShownItem shown = shownItem(column, evaluation);
  const Cell* const value = itemOf(column.column.value, evaluation);
  if (!value || value->isNull()) {
    shown.text.clear();
  } else if (formatter.isCriterion) {
    return {.text = std::string(value->text())};
  } else if (formatter.formatting->formatKind == FormatKind::text) {
    const std::string_view text = withoutPadding(value->text(), formatter.type);
    const std::string_view visible = trimTrailingBlanks(text);
    shown.text = shown.format && !visible.empty() ? shown.format->textForEditing(visible) : std::string(text);
  }
  return shown;
}

bool itemHasValue(const VnColumnObject& column, const std::string& written, Evaluation& evaluation, LetterCase letterCase) {
  const Cell* const value = itemOf(column.column.value, evaluation);
  if (!value || value->isNull()) return isNullValueText(written);

  const VnValueType type = typeOfTableColumn(evaluation.vantile(), column.column.value);
  const std::string criterion = readsCriteria(evaluation) ? textOfCriterion(value->text()) : "";
  const std::optional<std::string> itemKey = readsCriteria(evaluation) ? valueKey(UserText(criterion), type) : valueKey(*value, type);
  const std::optional<std::string> writtenKey = valueKey(ProgramText(written), type);
  if (itemKey && itemKey == writtenKey) return true;

  const std::string_view text = readsCriteria(evaluation) ? std::string_view(criterion) : itemText(column, evaluation).text;
  return letterCase == LetterCase::matters ? text == written : mbcs::compareNoCase(trimTrailingBlanks(text), written) == 0;
}

std::optional<int> codeOfItem(const VnColumnObject& column, Evaluation& evaluation) {
  const int number = column.column.value;
  const Cell* const value = itemOf(number, evaluation);
  const VnInstance& vantile = evaluation.vantile();
  const CodeTable* const codes = readsCriteria(evaluation) ? codeTableAt(vantile, number, evaluation.row()) : codeTableOf(vantile, number);
  if (!codes) return std::nullopt;
  if (!value || value->isNull()) return codes->findValue(Cell());
  if (readsCriteria(evaluation)) return codes->findValue(UserText(textOfCriterion(value->text())));

  const std::optional<int> code = codes->findValue(*value);
  return code ? code : codes->findWrittenValue(itemText(column, evaluation).text);
}

bool showsCodes(const VnEditStyle& style) {
  if (const auto* edit = std::get_if<VnEdit>(&style)) return edit->codeTable;
  if (const auto* mask = std::get_if<VnEditMask>(&style)) return mask->codeTable;
  return std::holds_alternative<VnDropDownList>(style);
}

bool showsMask(const VnColumnObject& column) {
  const auto* const style = std::get_if<VnEditMask>(&column.style);
  const bool prefersFormat = style && style->useFormat && column.format && !isGeneralFormat(column.format->constant());
  return style && style->mask && !prefersFormat;
}

std::string codeTableText(int column, const VnColumnObject* object, Evaluation& evaluation, DigitLimit limit) {
  const VnInstance& vantile = evaluation.vantile();
  const TypeFormatting* formatting = formattingOf(typeOfTableColumn(vantile, column));
  if (!formatting) return {};

  if (const auto* const shownBy = cast<VnColumnObject>(vantile.table->columns[std::size_t(column) - 1].object)) {
    ObjectFormatter* const formatter = object ? &formatterOf(*object, evaluation) : nullptr;
    if (const std::optional<FormattedText> text = findLookupText(*shownBy, formatter, evaluation)) return std::string(text->text);
  }

  const Cell& value = *itemOf(column, evaluation);
  const std::string formatted = object ? itemText(*object, value, evaluation, limit) : rawText(value, formatting->type);
  const std::string* text = findCodeText(displayedCodesOf(vantile, column), value, formatted);
  return text ? *text : formatted;
}

DbValue toDbValue(const Cell& value, VnValueType type) {
  const TypeFormatting* formatting = formattingOf(type);
  if (value.isNull() || !formatting) return {};

  if (value.isDecimal()) return value.decimal();
  if (formatting->formatKind == FormatKind::text) return std::string(value.text());
  return formatting->formatKind == FormatKind::number ? DbValue(value.number()) : DbValue(value.dateTime());
}

}  // namespace vn
