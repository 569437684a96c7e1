#include "vantile/generate/described.h"

#include <algorithm>
#include <cstddef>

#include "hostapi/database/kqselect.h"
#include "hostapi/database/sqlname.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/formats/digits.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/generate/editstyles.h"
#include "vantile/generate/givencolumns.h"
#include "vantile/record/messages.h"
#include "vantile/syntax/argumentreferences.h"
#include "vantile/syntax/statementtext.h"

namespace vn::generator {
namespace {

// The codes in the tables of extended attributes.
enum StoredCode { storedLeft = 23, storedRight, storedCentered, storedUpperCase = 27, storedLowerCase };

// Stored widths count in 32nds of the widest character of the system font.
int pixelsOfStoredWidth(int width) { return platform::Font().getTextMetrics().maxCharWidth * width / 32; }

struct TypeMapping {
  DbValueType from;
  VnValueType to;

  // The width in characters; 0 stands for the length of the column's buffer.
  int characters;
};

constexpr int numberWidth = 12;
constexpr int moneyWidth = 16;
constexpr int timestampWidth = 22;
constexpr TypeMapping typeMappings[] = {
    {DbValueType::character, VnValueType::character, 0},
    {DbValueType::varchar, VnValueType::character, 0},
    {DbValueType::longText, VnValueType::character, 0},
    {DbValueType::decimal, VnValueType::decimal, numberWidth},
    {DbValueType::money, VnValueType::decimal, moneyWidth},
    {DbValueType::float64, VnValueType::number, numberWidth},
    {DbValueType::bit, VnValueType::number, numberWidth},
    {DbValueType::int32, VnValueType::long_, numberWidth},
    {DbValueType::int16, VnValueType::long_, numberWidth},
    {DbValueType::uint8, VnValueType::long_, numberWidth},
    {DbValueType::longInteger, VnValueType::long_, numberWidth},
    {DbValueType::uint16, VnValueType::ulong, numberWidth},
    {DbValueType::uint32, VnValueType::ulong, numberWidth},
    {DbValueType::float32, VnValueType::real, numberWidth},
    {DbValueType::date, VnValueType::date, 12},
    {DbValueType::time, VnValueType::time, 10},
    {DbValueType::dateTime, VnValueType::dateTime, 22},
    {DbValueType::timestamp, VnValueType::timestamp, timestampWidth},
};

std::string defaultLiteral(VnType type, const vm::Transaction& database) {
  constexpr VnDateTime someDay{.microseconds = 0, .year = 90, .month = 6, .day = 14, .hour = 0, .minute = 0, .second = 0, .pad = 0};
  VnDateTime moment = someDay;
  if (type == VNT_DATE) moment.hour = VN_NO_HOUR;
  if (type == VNT_TIME) moment.year = VN_NO_YEAR;
  return type == VNT_NUMBER ? "0" : type == VNT_CHAR ? "'0'" : database.dateTimeLiteral(moment);
}

// What the database says about a statement.
struct ResultDescription {
  std::vector<DbColumnInfo> columns{};
  std::vector<DbTableInfo> tables{};

  // The tables as the statement names them.
  std::vector<vm::TableRef> references{};

  bool isProcedure = false;
};

// Returns nullopt if the statement cannot be converted or uses an argument that is not declared.
std::optional<std::string> describableSql(const vm::Transaction& database, const Request& request) {
  const std::optional<std::string> select = vm::selectToSql(request.statement.value_or(""), database);
  return select ? withDefaultArguments(withoutLineBreaks(*select), request.arguments, database) : std::nullopt;
}

// Returns nullopt if the database refuses the statement.
std::optional<ResultDescription> describeStatement(vm::Transaction& database, const std::string& sql) {
  const ProcedureCall call = parseProcedureCall(sql);
  ResultDescription result{.isProcedure = isProcedureCall(sql) || call.sql != sql};
  const bool isPrepared = result.isProcedure ? database.prepareProc(call.sql, call.resultSet) : database.prepareToDescribe(sql);
  if (!isPrepared || !database.describe()) return std::nullopt;

  if (!result.isProcedure) {
    result.tables = database.completeColumns();
    result.references = vm::referencedTables(sql);
  }
  result.columns = database.columns();
  database.cancel();
  return result;
}

const DbCatalogEntry* findEntry(vm::Transaction& database, DbOperation list, const std::string& name) {
  if (name.empty()) return nullptr;

  const std::span<const DbCatalogEntry> entries = database.entries(list);
  const auto entry =
      std::ranges::find_if(entries, [&](const DbCatalogEntry& candidate) { return mbcs::compareNoCase(candidate.name, name) == 0; });
  return entry == entries.end() ? nullptr : &*entry;
}

std::optional<int> alignmentOfCode(int code) {
  return code >= storedLeft && code <= storedCentered ? std::optional(code - storedLeft) : std::nullopt;
}

// In the definition, a tab would end the text and begin an expression.
std::string withoutTabs(std::string text) {
  std::ranges::replace(text, '\t', ' ');
  return text;
}

// These attributes hold for criteria too.
void addEditingAttributes(Field& field, const DbColumnAttributes& stored, vm::Transaction& database, const Style& style) {
  field.width = style.unitsX(pixelsOfStoredWidth(stored.width));
  field.initial = stored.initial;
  field.comment = withoutTabs(stored.comment);
  if (!stored.editStyle.empty()) field.editStyle = vm::findEditStyle(database.entries(DbOperation::listEditStyles), stored.editStyle);
  if (const DbCatalogEntry* rule = findEntry(database, DbOperation::listValidationRules, stored.pattern)) {
    field.rule = rule->text;
    field.ruleMessage = rule->extra;
  }
}

// Returns whether a stored mask consists of nothing but words. A format would need quotes around them, so it is the name of one that the
// catalog lacks. Dates are often written with letters of other alphabets behind their parts.
bool isNameOfFormat(std::string_view mask, VnValueType type) {
  const bool isDate = type == VnValueType::date || type == VnValueType::time || type == VnValueType::dateTime;
  const std::string_view marksOfFormats = isDate ? "'[\\;.:/," : "'[\\;0#@";
  const std::string_view partsOfDates = isDate ? "dmyhsft" : "";
  if (mbcs::findFirstOf(mask, marksOfFormats) != mbcs::npos) return false;

  bool hasPartOfDate = false;
  bool hasOtherAlphabet = false;
  for (std::size_t offset = 0; offset < mask.size(); offset += mbcs::charSize(mask, offset)) {
    const char c = vm::asciiLower(mask[offset]);
    const bool isPartOfDate = partsOfDates.find(c) != partsOfDates.npos;
    if (vm::isAsciiLetter(c) && !isPartOfDate) return true;
    hasPartOfDate |= isPartOfDate;
    hasOtherAlphabet |= static_cast<unsigned char>(c) >= 0x80;
  }
  return hasOtherAlphabet && !hasPartOfDate;
}

void addDisplayAttributes(Field& field, const DbColumnAttributes& stored, vm::Transaction& database, const Style& style) {
  if (!stored.heading.empty()) {
    field.heading = withoutTabs(stored.heading);
    field.headingLines = 1 + int(std::ranges::count(stored.heading, '\n'));
  }
  if (!stored.label.empty()) field.label = withoutTabs(stored.label);
  field.hasLabelOnRight = stored.labelPosition == storedRight;
  field.height = style.unitsY(pixelsOfStoredHeight(stored.height));
  field.alignment = alignmentOfCode(stored.justification).value_or(field.isNumeric() ? rightAligned : leftAligned);
  field.headingAlignment = alignmentOfCode(stored.headingPosition);
  field.textCase = stored.letterCase == storedUpperCase   ? TextCase::upper
                   : stored.letterCase == storedLowerCase ? TextCase::lower
                                                          : TextCase::any;
  field.isBitmap = stored.bitmap;

  // The attribute names a format of the catalog, or else is the format itself.
  if (const DbCatalogEntry* const format = findEntry(database, DbOperation::listFormats, stored.mask)) {
    field.format = format->text;
  } else if (!stored.mask.empty() && !isNameOfFormat(stored.mask, field.type.type)) {
    field.format = stored.mask;
  }
}

// The qualifier may be empty.
std::string qualifiedName(const std::string& qualifier, const std::string& name) {
  return (qualifier.empty() ? "" : vm::asNamePart(qualifier) + ".") + vm::asNamePart(name);
}

// The engine reads decimals of up to 18 digits, however many a sum of the database could have. A floating-point number has no precision of
// its own: people read 15 of its digits, and two of them are enough for cents.
void setDigits(Field& field, const DbColumnInfo& column) {
  const bool isFloat = column.valueType == DbValueType::float64 || column.valueType == DbValueType::float32;
  const bool isDecimal = column.valueType == DbValueType::decimal;
  const int precision = isFloat     ? vm::readableDigits.significant
                        : isDecimal ? std::min(column.precision, vm::Decimal::maxDigits)
                                    : column.precision;
  field.decimals = isFloat ? 2 : column.scale;
  field.wholeDigits = std::max(precision - field.decimals, 0);
}

// Decimals below each other have the same number of places, up to the second. Further places are shown only if they are used. Returns an
// empty text for the default format, which the values of a crosstab start with because they are sums.
std::string formatOfDecimal(const DbColumnInfo& column, Presentation presentation) {
  if (column.valueType == DbValueType::money) return "#,##0.00##";
  if (column.valueType != DbValueType::decimal || column.scale <= 0 || presentation == Presentation::crosstab) return {};

  constexpr int placesAlwaysShown = 2;
  std::string format = "0.";
  for (int place = 1; place <= column.scale; place++) format += place <= placesAlwaysShown ? '0' : '#';
  return format;
}

// Short texts can be codes, whose capitals are wider than the average character.
int charactersOf(const DbColumnInfo& column, const TypeMapping& type) {
  constexpr int longestCode = 36;
  constexpr int mostForCapitals = 3;
  if (type.characters > 0) return type.characters;
  return column.bufferLength + (column.bufferLength <= longestCode + 1 ? std::min(column.bufferLength / 2, mostForCapitals) : 0);
}

Field fieldOf(const DbColumnInfo& column, const TypeMapping& type, int number, bool readsSeveralTables, const Style& style) {
  const std::string table = column.computed ? "" : column.tableName;
  const std::string tableLine = readsSeveralTables && !table.empty() ? table + "\r\n" : "";
  const bool namesTable = (readsSeveralTables || style.qualifiesNames) && style.presentation != Presentation::crosstab;

  Field field{.id = number, .type = columnTypeOf(column)};
  field.heading = asHeading(vm::textToHeading(tableLine + column.name));
  field.headingLines = readsSeveralTables ? 2 : 1;
  field.label = column.name.empty() ? "" : asHeading(vm::textToHeading(column.name)) + ":";
  field.characters = charactersOf(column, type);
  if (field.isNumeric()) setDigits(field, column);
  field.origin = {column.name, namesTable ? table : "", number, column.computed};
  field.dbName = column.computed || column.name.empty() ? generatedName(field.origin, NameOf::column) : qualifiedName(table, column.name);
  if (!style.isQuery) field.format = formatOfDecimal(column, style.presentation);

  // A graph names its axes after the columns of the statement.
  if (column.computed && !column.name.empty() && style.presentation == Presentation::graph) field.dbName = column.name;
  field.isIdentity = column.identity;
  field.refusesEmptyText = column.refusesEmptyText;

  // The text of an identifier can have braces around it. If it is too long, it is refused as a whole, because its beginning is another
  // text.
  field.textLimit = column.refusesEmptyText ? 0 : field.type.size;
  field.isComparable = column.valueType != DbValueType::longText;
  return field;
}

bool isTable(Presentation presentation) { return presentation == Presentation::tabular || presentation == Presentation::group; }

// Returns whether check boxes and radio buttons have a place of their own. Elsewhere they are given as text.
bool showsMarks(Presentation presentation) { return isTable(presentation) || presentation == Presentation::form; }

// A new row is stored as it appears: with an empty box, unless the server has a default or the column can be null. Servers write a default
// in parentheses, as in ((1)), and some programs write cast(1 as bit), convert(bit, 1, 0) or 'true'. Each number but 0 is a yes.
std::string initialValueOfBit(std::string_view defaultText, DbNullSetting nullSetting) {
  std::string value;
  for (const char c : defaultText)
    if (std::string_view(" ()[]'").find(c) == std::string_view::npos) value += vm::asciiLower(c);

  const bool hasNoDefault = value.empty() || value == "null";
  if (hasNoDefault) return nullSetting == DbNullSetting::nullable ? "" : "0";

  constexpr std::string_view convert = "convertbit,";
  constexpr std::string_view cast = "cast";
  std::string_view constant = value;
  if (constant.starts_with(convert)) constant = constant.substr(convert.size(), constant.find(',', convert.size()) - convert.size());
  if (constant.starts_with(cast)) constant = constant.substr(cast.size(), constant.rfind("asbit") - cast.size());
  const bool isNumber = constant.find_first_not_of("+-.0123456789x") == constant.npos;
  return constant == "true" || (isNumber && constant.find_first_of("123456789") != constant.npos) ? "1" : "0";
}

void showAsYesOrNo(Field& field, const DbColumnInfo& column, Presentation presentation) {
  if (field.initial.empty()) field.initial = initialValueOfBit(column.defaultText, column.nullSetting);
  field.editStyle = editStyleOfBit(showsMarks(presentation));
  if (presentation != Presentation::crosstab) field.alignment = isTable(presentation) ? centered : leftAligned;
}

// Marks the key columns and returns true if all of them are among the fields.
bool markKeys(std::vector<Field>& fields, const std::vector<std::string>& keys) {
  std::vector<Field*> keyFields;
  for (const std::string& key : keys) {
    const auto field =
        std::ranges::find_if(fields, [&](const Field& candidate) { return mbcs::compareNoCase(candidate.origin.name, key) == 0; });
    if (field == fields.end() || field->type.type == VnValueType::timestamp) return false;
    keyFields.push_back(&*field);
  }
  for (Field* field : keyFields) field->isKey = true;
  return !keys.empty();
}

bool isWritable(const DbColumnInfo& column) { return column.updateCode == DbUpdateCode::updatable && !column.computedByServer; }

// Returns whether the name of a column has a "?" for a letter that the code page lacks, so that no statement can use it. The driver then
// says that the column cannot be written.
bool lacksLetters(const DbColumnInfo& column) { return !isWritable(column) && column.name.find('?') != std::string::npos; }

// Returns an empty text if the rows cannot be written back.
std::string findUpdateTable(vm::Transaction& database, const ResultDescription& result, std::vector<Field>& fields, const Style& style) {
  const bool mayUpdate =
      !style.isReport && style.presentation != Presentation::group && std::ranges::none_of(result.columns, &DbColumnInfo::computed);
  if (!mayUpdate || result.references.size() != 1 || result.references.front().isRepeated || result.tables.size() != 1) return {};

  const DbTableInfo& table = result.tables.front();
  if (!markKeys(fields, database.keyColumns(table.name, table.owner))) return {};
  for (std::size_t i = 0; i < fields.size(); i++)
    if (fields[i].isKey && lacksLetters(result.columns[i])) return {};

  // Whoever opens the definition may have a table of the same name, so an owner that the statement names is kept.
  return qualifiedName(result.references.front().owner, table.name);
}

bool isAmong(const std::vector<std::string>& names, const DbTableInfo& table, const DbColumnInfo& column) {
  const auto isThisColumn = [&](const std::string& name) { return mbcs::compareNoCase(name, column.name) == 0; };
  return !column.computed && column.tableName == table.name && std::ranges::any_of(names, isThisColumn);
}

// An empty text would have to be a key of the other table. A reference that allows nulls can be removed instead.
void markOptionalReferences(const vm::Transaction& database, const ResultDescription& result, std::vector<Field>& fields) {
  for (const DbTableInfo& table : result.tables) {
    const std::vector<std::string> names = database.foreignKeyColumns(table);
    for (std::size_t i = 0; i < fields.size(); i++) {
      const DbColumnInfo& column = result.columns[i];
      if (column.nullSetting == DbNullSetting::nullable && isAmong(names, table, column)) fields[i].refusesEmptyText = true;
    }
  }
}

bool standsForText(const vm::StoredEditStyle& style) { return style.flags & vm::StoredEditStyle::dropDownVantile || showsCodeTable(style); }

void markCodes(const vm::Transaction& database, const ResultDescription& result, std::vector<Field>& fields) {
  for (Field& field : fields) field.isCode = field.isIdentity || (field.editStyle && standsForText(*field.editStyle));

  for (const DbTableInfo& table : result.tables) {
    for (const auto& names : {database.keyColumns(table.name, table.owner), database.foreignKeyColumns(table)}) {
      for (std::size_t i = 0; i < fields.size(); i++)
        if (isAmong(names, table, result.columns[i])) fields[i].isCode = true;
    }
  }
}

std::optional<platform::LogFont> storedFont(const ResultDescription& result, DbTableInfo::Font which) {
  const auto table = std::ranges::find(result.tables, result.columns.front().tableName, &DbTableInfo::name);
  if (table == result.tables.end() || table->fonts[which].height == 0) return std::nullopt;

  platform::LogFont font = table->fonts[which];
  font.height = font.height < 0 ? fontHeightOfPoints(-font.height) : pixelsOfStoredHeight(font.height);
  return font;
}

FieldsOrError fieldsOf(vm::Transaction& database, const ResultDescription& result, const Style& style) {
  if (result.columns.size() > VnTable::maxColumns) return {.error = tooManyColumnsMessage()};

  Fields fields{.areDescribed = true, .isProcedure = result.isProcedure};
  for (const DbColumnInfo& column : result.columns) {
    const auto type = std::ranges::find(typeMappings, column.valueType, &TypeMapping::from);
    if (type == std::end(typeMappings)) return {.error = message(Message::needsEmbeddedSql, {column.name})};

    Field& field = fields.all.emplace_back(fieldOf(column, *type, int(fields.all.size()) + 1, result.references.size() > 1, style));
    addEditingAttributes(field, column.attributes, database, style);
    if (!style.isQuery) addDisplayAttributes(field, column.attributes, database, style);
    if (field.editStyle && hasMarks(*field.editStyle) && !showsMarks(style.presentation)) field.editStyle = textOfMarks(*field.editStyle);
    if (column.valueType == DbValueType::bit && !style.isQuery && field.format.empty() && !field.editStyle)
      showAsYesOrNo(field, column, style.presentation);
  }

  // Of some statements, such as one with DISTINCT, the server says of no column that it can be written.
  const bool hasWritableColumns = std::ranges::any_of(result.columns, isWritable);
  for (std::size_t i = 0; i < fields.all.size(); i++) {
    const DbColumnInfo& column = result.columns[i];
    fields.all[i].isWritable = hasWritableColumns ? isWritable(column) : !column.computedByServer && !lacksLetters(column);
  }

  fields.updateTable = findUpdateTable(database, result, fields.all, style);
  if (style.nilIsNull && !fields.updateTable.empty()) markOptionalReferences(database, result, fields.all);
  for (Field& field : fields.all) {
    if (style.nilIsNull && field.refusesEmptyText && field.editStyle) makeEmptyTextNull(*field.editStyle);
  }
  if (style.presentation == Presentation::group) markCodes(database, result, fields.all);
  if (!style.isQuery) {
    fields.dataFont = storedFont(result, DbTableInfo::dataFont);
    fields.headingFont = storedFont(result, DbTableInfo::headingFont);
    fields.labelFont = storedFont(result, DbTableInfo::labelFont);
  }
  return {std::move(fields)};
}

}  // namespace

FieldsOrError describedFields(vm::Transaction& database, const Request& request, const Style& style) {
  const std::string statement = request.statement.value_or("");
  if (statement.empty()) {
    const bool usesPendingResult = !request.statement && !database.columns().empty();
    return usesPendingResult ? fieldsOf(database, {.columns = database.columns()}, style)
                             : FieldsOrError{.error = message(Message::emptySelect)};
  }

  const std::optional<std::string> sql = describableSql(database, request);
  if (!sql) return {.error = message(Message::invalidSelectArguments)};

  const std::optional<ResultDescription> result = describeStatement(database, *sql);
  if (result && !result->columns.empty()) return fieldsOf(database, *result, style);

  // Nothing is cancelled here: the database may have refused because it is busy with another statement.
  const std::string reason = result ? message(Message::noResultColumns) : database.message();
  return {.error = message(Message::twoTexts, {reason, statement})};
}

std::optional<std::vector<DbColumnInfo>> describeColumns(vm::Transaction& database, const Request& request) {
  const std::optional<std::string> sql = describableSql(database, request);
  const std::optional<ResultDescription> result = sql && !sql->empty() ? describeStatement(database, *sql) : std::nullopt;
  return result && !result->columns.empty() ? std::optional(result->columns) : std::nullopt;
}

VnColumnType columnTypeOf(const DbColumnInfo& column) {
  const auto type = std::ranges::find(typeMappings, column.valueType, &TypeMapping::from);
  if (type == std::end(typeMappings)) return {VnValueType::blob};
  if (type->to != VnValueType::character) return {type->to, column.scale};

  // The driver describes a long text by the buffer for its beginning, but its length has no limit.
  return {type->to, column.valueType == DbValueType::longText ? 0 : std::max(column.bufferLength - 1, 0)};
}

std::optional<std::string> withDefaultArguments(std::string_view sql, const std::vector<VnRetrieveArgument>& arguments,
                                                const vm::Transaction& database) {
  const std::optional<std::vector<ArgumentReference>> references = argumentReferences(sql, arguments);
  if (!references) return std::nullopt;

  std::string result;
  std::size_t copied = 0;
  for (const ArgumentReference& reference : *references) {
    result.append(sql, copied, reference.begin - copied);
    result += defaultLiteral(arguments[reference.argument].type, database);
    copied = reference.end;
  }
  return result.append(sql, copied);
}

}  // namespace vn::generator
