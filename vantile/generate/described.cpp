#include "vantile/generate/described.h"

#include <algorithm>
#include <cstddef>

#include "hostapi/database/kqselect.h"
#include "hostapi/database/sqlname.h"
#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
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
constexpr TypeMapping typeMappings[] = {
    {DbValueType::character, VnValueType::character, 0},
    {DbValueType::varchar, VnValueType::character, 0},
    {DbValueType::longText, VnValueType::character, 0},
    {DbValueType::decimal, VnValueType::decimal, numberWidth},
    {DbValueType::money, VnValueType::decimal, numberWidth},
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
    {DbValueType::timestamp, VnValueType::timestamp, 0},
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
  const DbCatalogEntry* const format = findEntry(database, DbOperation::listFormats, stored.mask);
  field.format = format ? format->text : stored.mask;
}

// The qualifier may be empty.
std::string qualifiedName(const std::string& qualifier, const std::string& name) {
  return (qualifier.empty() ? "" : vm::asNamePart(qualifier) + ".") + vm::asNamePart(name);
}

Field fieldOf(const DbColumnInfo& column, const TypeMapping& type, int number, bool readsSeveralTables, const Style& style) {
  const std::string table = column.computed ? "" : column.tableName;
  const std::string tableLine = readsSeveralTables && !table.empty() ? table + "\r\n" : "";
  const bool namesTable = (readsSeveralTables || style.qualifiesNames) && style.presentation != Presentation::crosstab;

  Field field{.id = number, .type = columnTypeOf(column)};
  field.heading = asHeading(vm::textToHeading(tableLine + column.name));
  field.headingLines = readsSeveralTables ? 2 : 1;
  field.label = column.name.empty() ? "" : asHeading(vm::textToHeading(column.name)) + ":";
  field.characters = type.characters ? type.characters : column.bufferLength;
  field.origin = {column.name, namesTable ? table : "", number, column.computed};
  field.dbName = column.computed || column.name.empty() ? generatedName(field.origin, NameOf::column) : qualifiedName(table, column.name);
  field.isIdentity = column.identity;
  field.isComparable = column.valueType != DbValueType::longText;
  return field;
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
  }

  // Of some statements, such as one with DISTINCT, the server says of no column that it can be written.
  const bool hasWritableColumns = std::ranges::any_of(result.columns, isWritable);
  for (std::size_t i = 0; i < fields.all.size(); i++) {
    const DbColumnInfo& column = result.columns[i];
    fields.all[i].isWritable = hasWritableColumns ? isWritable(column) : !column.computedByServer && !lacksLetters(column);
  }

  fields.updateTable = findUpdateTable(database, result, fields.all, style);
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
  return {type->to, type->to == VnValueType::character ? std::max(column.bufferLength - 1, 0) : column.scale};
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
