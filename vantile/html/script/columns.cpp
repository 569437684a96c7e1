#include "vantile/html/script/columns.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <iterator>
#include <limits>
#include <optional>
#include <set>
#include <utility>
#include <variant>

#include "hostapi/masks/editmask.h"
#include "hostapi/text.h"
#include "platform/text/codepage.h"
#include "vantile/expr/dependents.h"
#include "vantile/expr/expression.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/escape.h"
#include "vantile/html/pagenumbers.h"
#include "vantile/html/script/forms.h"
#include "vantile/html/script/translate.h"
#include "vantile/record/columns.h"
#include "vantile/render/texts/usablemask.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/syntax/objectstatements.h"

namespace vn::html {

namespace {

constexpr std::string_view nullScript = "null";
constexpr std::string_view generalFormat = "[general]";

// Computed fields can refer to each other in long chains, which are followed by recursion.
constexpr int maxFieldDepth = 200;

// How the client reads and formats the values of one type.
struct TypeRules {
  VnValueType type;

  // The client functions that check a text and convert it to a value.
  std::string_view check;
  std::string_view conversion;

  // Without a default format, values without a format appear as they are.
  std::string_view formatFunction;
  std::string_view defaultFormat;
};

constexpr TypeRules textRules = {VnValueType::character, nullScript, nullScript, "VN_FormatString", ""};

constexpr TypeRules typeRules[] = {
    {VnValueType::number, "VN_IsNumber", "parseFloat", "VN_FormatNumber", ""},
    {VnValueType::decimal, "VN_IsNumber", "parseFloat", "VN_FormatNumber", ""},
    {VnValueType::real, "VN_IsNumber", "parseFloat", "VN_FormatNumber", ""},
    {VnValueType::long_, "VN_IsNumber", "parseInt", "VN_FormatNumber", ""},
    {VnValueType::ulong, "VN_IsNonNegativeNumber", "parseInt", "VN_FormatNumber", ""},
    {VnValueType::dateTime, "VN_IsDatetime", "VN_DatetimeParse", "VN_FormatDate", "[SHORTDATE] [TIME]"},
    {VnValueType::date, "VN_IsDate", "VN_DateParse", "VN_FormatDate", "[SHORTDATE]"},
    {VnValueType::time, "VN_IsTime", "VN_TimeParse", "VN_FormatDate", "[TIME]"},
};

const TypeRules& rulesOf(VnValueType type) {
  const auto* const found = std::ranges::find(typeRules, type, &TypeRules::type);
  return found == std::end(typeRules) ? textRules : *found;
}

ClientType resultTypeOf(const VnCompute& field) {
  const bool isCompiled = field.expression && field.expression->expression;
  return clientTypeOf(isCompiled ? field.expression->expression->type() : ResultType::unknown);
}

// Returns the length of the longest text, or the greatest number, that a column can hold. Other types have no limit of this kind.
std::optional<double> maximumOf(VnColumnType type) {
  if (type.type == VnValueType::character && type.size > 0) return type.size;
  if (type.type == VnValueType::real) return std::numeric_limits<float>::max();
  if (type.type == VnValueType::long_) return std::numeric_limits<std::int32_t>::max();
  if (type.type == VnValueType::ulong) return std::numeric_limits<std::uint32_t>::max();
  return std::nullopt;
}

// Returns the display format with the effect of a mask, or an empty text if there is none. A text mask has several placeholders for any
// character, and a format only "@". What is longer than the mask follows the last one.
std::string formatOfMask(std::string_view mask, vm::MaskKind kind) {
  std::string format;
  std::size_t behindLast = 0;
  for (const vm::MaskPiece& piece : vm::splitMask(mask, kind)) {
    if (piece.text == "jjj" && piece.isPlaceholder) return {};

    // Only these characters mean themselves in every format.
    const bool isPlain = piece.text == " " || piece.text == "/" || piece.text == "(" || piece.text == ")";
    if (!piece.isPlaceholder)
      format += (isPlain ? "" : "\\") + piece.text;
    else
      format += kind == vm::MaskKind::text ? "@" : piece.text;
    if (piece.isPlaceholder) behindLast = format.size();
  }
  return kind == vm::MaskKind::text && behindLast > 0 ? format.insert(behindLast, "[General]") : format;
}

// A mask that is an expression may be valid in some rows.
bool canHaveMask(const VnColumnObject& object, const VnEditMask& style, VnValueType type) {
  if (!style.mask || style.mask->expression) return bool(style.mask);
  return isUsableMask(style.mask->constant(), object.format ? object.format->constant() : std::string_view(), object, type);
}

class ColumnScripts {
 public:
  explicit ColumnScripts(PageWriter& page) : page_(page), dependents_(page.vantile) {}

  // These return the script that creates a column, and that of the objects that depend on it. An object can also depend on columns before
  // its own, so all columns are created first.
  std::string createColumn(int column);
  std::string defineDependents(int column);

 private:
  // These return the name of a client function, or "null".
  std::string defineExpression(std::string_view name, std::string_view role, const VnAttr& attribute, ClientType type);
  std::string includeFormatFunction(const TypeRules& rules, std::initializer_list<std::string_view> formats);

  // These return a string literal, the name of the function that computes the format, or "null". Without a format, the result is the
  // default one of the type.
  std::string defineFormat(std::string_view name, std::string_view role, const VnAttr& attribute, const TypeRules& rules);
  std::string defineMask(std::string_view name, const VnAttr& mask, const TypeRules& rules);

  // Writes a section that a translated expression needs, unless the page has it.
  void includeSection(std::string_view section);

  // In the script, an object with a period in its name is a member of another object.
  void defineParents(std::string_view name);

  void defineColumnObject(const VnColumnObject& object);
  void defineCodeTable(const VnColumnObject& object, bool mustBeListed);

  // Returns false if the client cannot compute the field.
  bool defineField(const VnCompute& field);
  bool defineFields(const std::vector<std::string>& names);

  PageWriter& page_;
  const Dependents dependents_;
  std::string script_;

  // The fields that the client cannot compute, and those that are being defined.
  std::set<const VnObject*> undefinedFields_;
  int fieldDepth_ = 0;
};

std::string ColumnScripts::defineExpression(std::string_view name, std::string_view role, const VnAttr& attribute, ClientType type) {
  if (!attribute) return std::string(nullScript);

  const AttrValue& value = *attribute.operator->();
  const std::optional<Translation> translation = translate(value, type, page_.settings.hasModernScript);
  if (!translation || !defineFields(translation->fields)) {
    script_ +=
        "// could not generate " + std::string(role) + " expression function for " + std::string(name) + "\r\n" + sourceComment(value);
    return std::string(nullScript);
  }

  for (const std::string_view section : translation->sections) includeSection(section);
  std::string function = page_.settings.objectName + "_" + scriptName(name) + "_" + std::string(role);
  std::ranges::replace(function, '.', '_');
  page_.sections.expand(script_, "ExprFunction", {.b = translation->body, .s = function});
  return function;
}

void ColumnScripts::includeSection(std::string_view section) {
  if (section != pageValuesSection) return page_.sections.include(script_, section);

  const PageNumbers numbers(page_.view, rowsPerPage(page_.vantile));
  const long row = page_.rows.first;
  const double height = row < page_.view.rowCount() ? numbers.rowHeight(row) : nullNumber;
  const std::string rowHeight = isNull(height) ? std::string(nullScript) : std::to_string(toInt(height));
  page_.sections.include(
      script_, section, {.a = rowHeight, .numbers = {int(page_.view.rowCount()), toInt(numbers.page(row)), toInt(numbers.pageCount(row))}});
}

std::string ColumnScripts::defineFormat(std::string_view name, std::string_view role, const VnAttr& attribute, const TypeRules& rules) {
  std::string format(nullScript);
  if (attribute && attribute->expression) {
    format = defineExpression(name, role, attribute, ClientType::displayFormat);
  } else if (attribute && !attribute->constant().empty()) {
    const bool isGeneral = rules.defaultFormat.empty() && vm::equalsIgnoringAsciiCase(attribute->constant(), generalFormat);
    if (!isGeneral) format = scriptLiteral(attribute->constant());
  }
  return format == nullScript && !rules.defaultFormat.empty() ? scriptLiteral(rules.defaultFormat) : format;
}

std::string ColumnScripts::defineMask(std::string_view name, const VnAttr& mask, const TypeRules& rules) {
  if (mask->expression) return defineFormat(name, "dispformat", mask, rules);

  const std::string format = formatOfMask(mask->constant(), maskKindOf(rules.type));
  return format.empty() ? defineFormat(name, "dispformat", VnAttr(), rules) : scriptLiteral(format);
}

std::string ColumnScripts::includeFormatFunction(const TypeRules& rules, std::initializer_list<std::string_view> formats) {
  if (std::ranges::all_of(formats, [](std::string_view format) { return format == nullScript; })) return std::string(nullScript);

  page_.sections.include(script_, rules.formatFunction);
  return std::string(rules.formatFunction);
}

void ColumnScripts::defineParents(std::string_view name) {
  for (std::size_t end = name.find('.'); end != name.npos; end = name.find('.', end + 1)) {
    const std::string parent = page_.settings.objectName + ".gobs." + scriptName(name.substr(0, end));
    script_ += parent + " = " + parent + " || {};\r\n";
  }
}

void ColumnScripts::defineCodeTable(const VnColumnObject& object, bool mustBeListed) {
  const int column = object.column.value;
  page_.sections.include(script_, "VN_ShowCodeTableDisplayValue");
  const CodeTable* const codes = displayedCodesOf(page_.vantile, column);
  for (int i = 0; codes && i < codes->count(); i++) {
    const std::string display = scriptString(codes->displayOf(i));
    const std::string value = scriptString(codes->valueOf(i));
    page_.sections.expand(script_, "ColumnClassDisplayAndDataValues", {.column = column, .d = display, .e = value, .numbers = {i}});
  }
  const std::string_view check = mustBeListed ? "VN_IsValidDisplayOrDataValue" : nullScript;
  page_.sections.expand(script_, "CodeTableFunctions", {.column = column, .name = object.name, .d = check});
}

void ColumnScripts::defineColumnObject(const VnColumnObject& object) {
  if (!page_.scriptedObjects.insert(&object).second) return;

  const auto* const edit = std::get_if<VnEdit>(&object.style);
  const auto* const mask = std::get_if<VnEditMask>(&object.style);
  const VnValueType type = itemTypeOf(page_.vantile, object.column.value).type;
  std::string displayFormat(nullScript);
  std::string editFormat(nullScript);
  std::string formatFunction(nullScript);
  if (page_.settings.formatsValues) {
    const TypeRules& rules = rulesOf(type);
    const bool displaysMask = mask && !mask->useFormat && canHaveMask(object, *mask, type);
    displayFormat =
        displaysMask ? defineMask(object.name, mask->mask, rules) : defineFormat(object.name, "dispformat", object.format, rules);
    editFormat = defineFormat(object.name, "editformat", edit ? VnAttr(edit->format) : VnAttr(), rules);
    formatFunction = includeFormatFunction(rules, {displayFormat, editFormat});
  }

  const int rowOffset = object.rowInDetail - 1;
  const bool hasFocusRectangle = edit ? edit->focusRectangle : mask && mask->focusRectangle;
  defineParents(object.name);
  page_.sections.expand(
      script_, "DefineColumnGob",
      {.column = object.column.value,
       .name = object.name,
       .d = displayFormat,
       .e = editFormat,
       .s = formatFunction,
       .numbers = {rowOffset, int(regionOf(page_.vantile, object))},
       .flags = {requiresValue(object) && !page_.settings.holdsCriteria, emptyTextMeansNull(object.style, type), hasFocusRectangle}});
  if (edit && edit->codeTable) defineCodeTable(object, edit->validateCode);
  if (mask && mask->codeTable) defineCodeTable(object, /*mustBeListed=*/true);
}

bool ColumnScripts::defineFields(const std::vector<std::string>& names) {
  return std::ranges::all_of(names, [this](const std::string& name) {
    const auto* const field = cast<VnCompute>(page_.vantile.findObject(name));

    // Other expressions read a field with a condition as null.
    return field && resultTypeOf(*field) != ClientType::boolean && defineField(*field);
  });
}

bool ColumnScripts::defineField(const VnCompute& field) {
  if (page_.scriptedObjects.contains(&field)) return true;
  if (field.name.empty() || fieldDepth_ == maxFieldDepth || !undefinedFields_.insert(&field).second) return false;

  fieldDepth_++;
  const std::string function = defineExpression(field.name, "compute", field.expression, resultTypeOf(field));
  fieldDepth_--;
  if (function == nullScript) return false;

  std::string format(nullScript);
  std::string formatFunction(nullScript);
  if (page_.settings.formatsValues) {
    const TypeRules& rules = rulesOf(computedValueType(page_.vantile, field.expression));
    format = defineFormat(field.name, "dispformat", field.format, rules);
    formatFunction = includeFormatFunction(rules, {format});
  }
  defineParents(field.name);
  page_.sections.expand(
      script_, "DefineComputeGob",
      {.name = field.name, .b = function, .d = format, .s = formatFunction, .numbers = {-1, int(regionOf(page_.vantile, field))}});
  undefinedFields_.erase(&field);
  page_.scriptedObjects.insert(&field);
  return true;
}

std::string ColumnScripts::createColumn(int number) {
  const VnColumn& column = page_.vantile.table->columns[std::size_t(number) - 1];
  const VnColumnType type = itemTypeOf(page_.vantile, number);
  const TypeRules& rules = rulesOf(type.type);
  script_.clear();
  if (isDateTimeType(type.type)) page_.sections.include(script_, "DatetimeManagement");

  const VnAttr validation = page_.settings.validates ? VnAttr(column.validation) : VnAttr();
  const VnAttr validationMessage = page_.settings.validates ? VnAttr(column.validationMessage) : VnAttr();
  const std::string rule = defineExpression(column.name, "validate", validation, ClientType::boolean);
  const std::string message = defineExpression(column.name, "validateMsg", validationMessage, ClientType::text);
  const std::string displayedBy = column.object ? "'" + scriptName(column.object->name) + "'" : std::string(nullScript);
  page_.sections.expand(script_, "ColumnCreation", {.column = number});
  script_.append("'").append(column.name).append("',").append(rules.conversion).append(",").append(rules.check).append(",");
  script_ += rule + "," + message + ",null," + displayedBy + ");\r\n";
  if (const std::optional<double> maximum = maximumOf(type)) {
    char text[32];
    const std::string_view digits(text, std::to_chars(text, std::end(text), *maximum).ptr);
    page_.sections.expand(script_, "ColumnMaximum", {.column = number, .a = digits});
    if (type.type == VnValueType::character && platform::CodePage::active().maxCharSize() > 1)
      page_.sections.expand(script_, "ColumnCountsBytes", {.column = number});
  }
  return std::move(script_);
}

std::string ColumnScripts::defineDependents(int number) {
  script_.clear();
  for (const Dependents::Entry& entry : dependents_.ofColumn(number)) {
    if (const auto* const object = cast<VnColumnObject>(entry.object)) {
      defineColumnObject(*object);
      page_.sections.expand(script_, "DependentColumn", {.column = number, .name = object->name});
    } else if (const auto* const field = cast<VnCompute>(entry.object); field && page_.settings.computesFields && defineField(*field)) {
      page_.sections.expand(script_, "DependentCompute", {.column = number, .name = field->name});
    }
  }
  return std::move(script_);
}

}  // namespace

void writeColumnScripts(PageWriter& page) {
  ColumnScripts scripts(page);
  const int count = int(page.vantile.table->columns.size());
  for (int column = 1; column <= count; column++) page.markup.raw(scripts.createColumn(column));
  for (int column = 1; column <= count; column++) page.markup.raw(scripts.defineDependents(column));
}

}  // namespace vn::html
