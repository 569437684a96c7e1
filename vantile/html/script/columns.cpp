#include "vantile/html/script/columns.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <limits>
#include <optional>
#include <set>
#include <utility>
#include <variant>

#include "hostapi/formats/displayformat.h"
#include "hostapi/masks/editmask.h"
#include "hostapi/text.h"
#include "platform/text/codepage.h"
#include "vantile/expr/dependents.h"
#include "vantile/expr/expression.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/escape.h"
#include "vantile/html/pagenumbers.h"
#include "vantile/html/script/compiledformats.h"
#include "vantile/html/script/forms.h"
#include "vantile/html/script/translate.h"
#include "vantile/record/columns.h"
#include "vantile/render/celltext.h"
#include "vantile/render/editedtext.h"
#include "vantile/render/usablemask.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/maskkind.h"
#include "vantile/rows/validation.h"
#include "vantile/syntax/objectstatements.h"

namespace vn::html {

namespace {

using vm::DisplayFormat;
using FormatKind = DisplayFormat::Kind;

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
  FormatKind formatKind;
};

constexpr TypeRules textRules = {VnValueType::character, nullScript, nullScript, "VN_FormatString", "", FormatKind::text};

constexpr TypeRules typeRules[] = {
    {VnValueType::number, "VN_IsNumber", "parseFloat", "VN_FormatNumber", "", FormatKind::number},
    {VnValueType::decimal, "VN_IsNumber", "parseFloat", "VN_FormatNumber", "", FormatKind::number},
    {VnValueType::real, "VN_IsNumber", "parseFloat", "VN_FormatNumber", "", FormatKind::number},
    {VnValueType::long_, "VN_IsNumber", "parseInt", "VN_FormatNumber", "", FormatKind::number},
    {VnValueType::ulong, "VN_IsNonNegativeNumber", "parseInt", "VN_FormatNumber", "", FormatKind::number},
    {VnValueType::dateTime, "VN_IsDatetime", "VN_DatetimeParse", "VN_FormatDate", "[SHORTDATE] [TIME]", FormatKind::dateTime},
    {VnValueType::date, "VN_IsDate", "VN_DateParse", "VN_FormatDate", "[SHORTDATE]", FormatKind::dateTime},
    {VnValueType::time, "VN_IsTime", "VN_TimeParse", "VN_FormatDate", "[TIME]", FormatKind::dateTime},
};

const TypeRules& rulesOf(VnValueType type) {
  const auto* const found = std::ranges::find(typeRules, type, &TypeRules::type);
  return found == std::end(typeRules) ? textRules : *found;
}

ClientType resultTypeOf(const VnCompute& field) {
  const bool isCompiled = field.expression && field.expression->expression;
  return clientTypeOf(isCompiled ? field.expression->expression->type() : ResultType::unknown);
}

// Returns the length of the longest text, or the greatest number, that a column can hold. Other types have no limit of this kind; that of
// decimals is their number of digits.
std::optional<double> maximumOf(VnColumnType type) {
  if (type.type == VnValueType::character && type.size > 0) return type.size;
  if (type.type == VnValueType::real) return std::numeric_limits<float>::max();
  return std::nullopt;
}

// A format of an object, as the client gets it.
struct ClientFormat {
  // A string literal, the name of the function that computes the format, or "null".
  std::string script = std::string(nullScript);

  // The text of the format, unless a function computes it.
  std::string text{};

  bool isNull() const { return script == nullScript; }
};

ClientFormat constantFormat(std::string_view text) { return {scriptLiteral(text), std::string(text)}; }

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

// Returns the placeholders of a mask without its literals.
std::string placeholdersOf(std::string_view mask, vm::MaskKind kind) {
  std::string placeholders;
  for (const vm::MaskPiece& piece : vm::splitMask(mask, kind)) {
    if (piece.isPlaceholder) placeholders += piece.text;
  }
  return placeholders;
}

// Returns the format in which the user edits a value that the page shows in this one. Texts and dates keep their form, as in a window, and
// the parts of a date that it hides stay as they are. Numbers are edited without a format, except for percentages: 0.2 instead of 20%
// would be another number to the user.
ClientFormat formatForEditing(const ClientFormat& displayFormat, VnValueType type) {
  const TypeRules& rules = rulesOf(type);
  if (rules.formatKind == FormatKind::text) return displayFormat;

  const std::optional<DisplayFormat> compiled = DisplayFormat::compile(rules.formatKind, displayFormat.text);
  if (rules.formatKind == FormatKind::number) {
    const bool isPercentage = compiled && compiled->sections().front().isPercentage;
    return isPercentage ? displayFormat : ClientFormat();
  }

  return compiled ? displayFormat : constantFormat(rules.defaultFormat);
}

class ColumnScripts {
 public:
  explicit ColumnScripts(PageWriter& page) : page_(page), dependents_(page.vantile) {}

  // Returns the script of a column, and of the objects that depend on it.
  std::string scriptOf(int column);

 private:
  // These return the name of a client function, or "null".
  std::string defineExpression(std::string_view name, std::string_view role, const VnAttr& attribute, ClientType type);
  std::string includeFormatFunction(const TypeRules& rules, std::initializer_list<ClientFormat> formats);

  // Without a format, these return the default one of the type.
  ClientFormat defineFormat(std::string_view name, std::string_view role, const VnAttr& attribute, const TypeRules& rules);
  ClientFormat defineMask(std::string_view name, const VnAttr& mask, const TypeRules& rules);

  // Writes a section that a translated expression needs, unless the page has it.
  void includeSection(std::string_view section);

  // In the script, an object with a period in its name is a member of another object.
  void defineParents(std::string_view name);

  void defineColumnObject(const VnColumnObject& object);
  void defineCodeTable(const VnColumnObject& object, bool mustBeListed);

  // Writes what the object's edit style says about typed texts.
  void defineTyping(const VnColumnObject& object, VnValueType type);

  // Returns the name of a field on the page, which is a new one if the definition gives it none.
  std::string claimName(const VnCompute& field);

  // Returns false if the client cannot compute the field.
  bool defineField(const VnCompute& field);
  bool defineFields(const std::vector<std::string>& names);

  PageWriter& page_;
  const Dependents dependents_;
  std::string script_;

  // The fields that the client cannot compute, and those that are being defined.
  std::set<const VnObject*> undefinedFields_;
  int fieldDepth_ = 0;

  int generatedNameCount_ = 0;

  // The formats that the page has in their compiled form, behind the names of their functions.
  std::set<std::string> compiledFormats_;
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
  std::string function = page_.settings.objectName + "_" + std::string(name) + "_" + std::string(role);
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

ClientFormat ColumnScripts::defineFormat(std::string_view name, std::string_view role, const VnAttr& attribute, const TypeRules& rules) {
  ClientFormat format;
  if (attribute && attribute->expression) {
    format.script = defineExpression(name, role, attribute, ClientType::displayFormat);
  } else if (attribute && !attribute->constant().empty()) {
    const bool isGeneral = rules.defaultFormat.empty() && vm::equalsIgnoringAsciiCase(attribute->constant(), generalFormat);
    if (!isGeneral) format = constantFormat(attribute->constant());
  }
  return format.isNull() && !rules.defaultFormat.empty() ? constantFormat(rules.defaultFormat) : format;
}

ClientFormat ColumnScripts::defineMask(std::string_view name, const VnAttr& mask, const TypeRules& rules) {
  if (mask->expression) return defineFormat(name, "dispformat", mask, rules);

  const std::string format = formatOfMask(mask->constant(), maskKindOf(rules.type));
  return format.empty() ? defineFormat(name, "dispformat", VnAttr(), rules) : constantFormat(format);
}

std::string ColumnScripts::includeFormatFunction(const TypeRules& rules, std::initializer_list<ClientFormat> formats) {
  if (std::ranges::all_of(formats, &ClientFormat::isNull)) return std::string(nullScript);

  const std::string function(rules.formatFunction);
  page_.sections.include(script_, function);
  for (const ClientFormat& format : formats) {
    const std::optional<DisplayFormat> compiled = DisplayFormat::compile(rules.formatKind, format.text);
    if (!compiled || !compiledFormats_.insert(function + format.text).second) continue;
    const std::string text = scriptString(format.text);
    page_.sections.expand(script_, "CompiledFormat", {.b = compiledFormatScript(*compiled), .d = text, .s = function});
  }
  return function;
}

void ColumnScripts::defineParents(std::string_view name) {
  for (std::size_t end = name.find('.'); end != name.npos; end = name.find('.', end + 1)) {
    const std::string parent = page_.settings.objectName + ".gobs." + std::string(name.substr(0, end));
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
  const bool hasMask = mask && canHaveMask(object, *mask, type);
  ClientFormat displayFormat;
  ClientFormat editFormat;
  std::string formatFunction(nullScript);
  if (page_.settings.formatsValues) {
    const TypeRules& rules = rulesOf(type);
    const bool displaysMask = hasMask && !mask->useFormat;
    displayFormat =
        displaysMask ? defineMask(object.name, mask->mask, rules) : defineFormat(object.name, "dispformat", object.format, rules);
    if (edit && edit->format) {
      editFormat = defineFormat(object.name, "editformat", edit->format, rules);
    } else if (hasMask && !displaysMask) {
      editFormat = defineMask(object.name, mask->mask, rules);
    } else if (hasMask && rules.formatKind == FormatKind::dateTime) {
      editFormat = displayFormat;
    } else {
      editFormat = formatForEditing(displayFormat, type);
    }
    formatFunction = includeFormatFunction(rules, {displayFormat, editFormat});
  }

  const int rowOffset = object.rowInDetail - 1;
  const bool hasFocusRectangle = edit ? edit->focusRectangle : mask && mask->focusRectangle;
  defineParents(object.name);
  page_.sections.expand(
      script_, "DefineColumnGob",
      {.column = object.column.value,
       .name = object.name,
       .d = displayFormat.script,
       .e = editFormat.script,
       .s = formatFunction,
       .numbers = {rowOffset, int(regionOf(page_.vantile, object))},
       .flags = {requiresValue(object) && !page_.settings.holdsCriteria, emptyTextMeansNull(object.style, type), hasFocusRectangle}});
  defineTyping(object, type);
}

void ColumnScripts::defineTyping(const VnColumnObject& object, VnValueType type) {
  const auto* const edit = std::get_if<VnEdit>(&object.style);
  if (edit && edit->codeTable) defineCodeTable(object, edit->validateCode);
  if (const TextCase textCase = textCaseOf(object.style); textCase != TextCase::any)
    page_.sections.expand(script_, "LetterCase", {.name = object.name, .d = textCase == TextCase::upper ? "!" : "^"});

  // Without a format, the browser does not take more characters than the limit.
  const bool hasFormat = object.format || (edit && edit->format);
  if (const int limit = textLimitOf(object.style);
      limit > 0 && hasFormat && type == VnValueType::character && !page_.settings.holdsCriteria)
    page_.sections.expand(script_, "TextLimit", {.name = object.name, .numbers = {limit}});

  const auto* const mask = std::get_if<VnEditMask>(&object.style);
  const CodeTable* const codes = mask && mask->codeTable ? displayedCodesOf(page_.vantile, object.column.value) : nullptr;
  if (codes && codes->count() > 0) {
    defineCodeTable(object, /*mustBeListed=*/true);
    page_.sections.expand(script_, "ListedTextsOnly", {.name = object.name});
    return;
  }

  if (!mask || !canHaveMask(object, *mask, type) || mask->mask->expression) return;

  // The page cannot read a mask for which it has no format. Its users edit the whole value without a mask, which has no placeholders then.
  const std::string_view maskText = mask->mask->constant();
  const std::string placeholders = placeholdersOf(maskText, maskKindOf(type));
  const bool isReadable = !formatOfMask(maskText, maskKindOf(type)).empty();
  if (!placeholders.empty()) page_.sections.expand(script_, "MaskPlaceholders", {.name = object.name, .d = isReadable ? placeholders : ""});
}

bool ColumnScripts::defineFields(const std::vector<std::string>& names) {
  return std::ranges::all_of(names, [this](const std::string& name) {
    const auto* const field = cast<VnCompute>(page_.vantile.findObject(name));

    // Other expressions read a field with a condition as null.
    return field && resultTypeOf(*field) != ClientType::boolean && defineField(*field);
  });
}

std::string ColumnScripts::claimName(const VnCompute& field) {
  if (field.name.empty() && !page_.fieldNames.contains(&field)) {
    std::string name;
    do name = "no_name" + std::to_string(++generatedNameCount_);
    while (page_.vantile.findObject(name));
    page_.fieldNames.emplace(&field, std::move(name));
  }
  return objectName(page_, field);
}

bool ColumnScripts::defineField(const VnCompute& field) {
  if (page_.scriptedObjects.contains(&field)) return true;
  if (fieldDepth_ == maxFieldDepth || !undefinedFields_.insert(&field).second) return false;

  const std::string name = claimName(field);
  fieldDepth_++;
  const std::string function = defineExpression(name, "compute", field.expression, resultTypeOf(field));
  fieldDepth_--;
  if (function == nullScript) {
    page_.fieldNames.erase(&field);
    return false;
  }

  ClientFormat format;
  std::string formatFunction(nullScript);
  if (page_.settings.formatsValues) {
    const TypeRules& rules = rulesOf(computedValueType(page_.vantile, field.expression));
    format = defineFormat(name, "dispformat", field.format, rules);
    formatFunction = includeFormatFunction(rules, {format});
  }
  defineParents(name);
  page_.sections.expand(
      script_, "DefineComputeGob",
      {.name = name, .b = function, .d = format.script, .s = formatFunction, .numbers = {-1, int(regionOf(page_.vantile, field))}});
  undefinedFields_.erase(&field);
  page_.scriptedObjects.insert(&field);
  return true;
}

std::string ColumnScripts::scriptOf(int number) {
  const VnColumn& column = page_.vantile.table->columns[std::size_t(number) - 1];
  const VnColumnType type = itemTypeOf(page_.vantile, number);
  const TypeRules& rules = rulesOf(type.type);
  script_.clear();
  if (isDateTimeType(type.type)) page_.sections.include(script_, "DatetimeManagement");

  const VnAttr validation = page_.settings.validates ? VnAttr(column.validation) : VnAttr();
  const VnAttr validationMessage = page_.settings.validates ? VnAttr(column.validationMessage) : VnAttr();
  const std::string rule = defineExpression(column.name, "validate", validation, ClientType::boolean);
  const std::string message = defineExpression(column.name, "validateMsg", validationMessage, ClientType::text);
  const std::string displayedBy = column.object ? "'" + column.object->name + "'" : std::string(nullScript);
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
  if (type.type == VnValueType::decimal) page_.sections.expand(script_, "ColumnPlaces", {.column = number, .numbers = {type.size}});
  if (type.type == VnValueType::real) page_.sections.expand(script_, "ColumnIsReal", {.column = number});

  for (const Dependents::Entry& entry : dependents_.ofColumn(number)) {
    if (const auto* const object = cast<VnColumnObject>(entry.object)) {
      defineColumnObject(*object);
      page_.sections.expand(script_, "DependentColumn", {.column = number, .name = object->name});
    } else if (const auto* const field = cast<VnCompute>(entry.object); field && page_.settings.computesFields && defineField(*field)) {
      page_.sections.expand(script_, "DependentCompute", {.column = number, .name = objectName(page_, *field)});
    }
  }
  return std::move(script_);
}

}  // namespace

void writeColumnScripts(PageWriter& page) {
  ColumnScripts scripts(page);
  for (std::size_t column = 1; column <= page.vantile.table->columns.size(); column++) page.markup.raw(scripts.scriptOf(int(column)));
}

}  // namespace vn::html
