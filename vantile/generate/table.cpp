#include "vantile/generate/table.h"

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "vantile/generate/editstyles.h"
#include "vantile/syntax/wordchoices.h"

namespace vn::generator {
namespace {

void writeType(Draft& draft, VnColumnType type) {
  using enum VnValueType;
  constexpr WordChoice<VnValueType> words[] = {{"char", character},      {"decimal", decimal}, {"number", number}, {"long", long_},
                                               {"ulong", ulong},         {"real", real},       {"date", date},     {"datetime", dateTime},
                                               {"timestamp", timestamp}, {"time", time}};
  draft << "\r\n\tcolumn=(type=" << wordFor(words, type.type);
  if (type.type == character || type.type == decimal) draft << "(" << type.size << ")";
}

// ---- Validation rules

// Returns the expression for the typed text as a value of the column, or an empty text if the column cannot have a rule.
std::string_view typedValueOf(const Field& field) {
  constexpr WordChoice<VnValueType> expressions[] = {{" gettext() ", VnValueType::character},
                                                     {" date(gettext()) ", VnValueType::date},
                                                     {" time(gettext()) ", VnValueType::time},
                                                     {" datetime(gettext()) ", VnValueType::dateTime}};
  return field.isNumeric() ? " real(gettext()) " : wordFor(expressions, field.type.type);
}

bool beginsName(char byte) { return vm::isAsciiLetter(byte) || !vm::isAscii(byte); }
bool continuesName(char byte) { return beginsName(byte) || vm::isDigit(byte) || byte == '_' || byte == '$'; }

// Writes a stored rule between quotes. Outside the rule's strings, each name that begins with "@" is replaced by `value`.
void writeRule(Draft& draft, std::string_view rule, std::string_view value) {
  char openQuote = 0;
  bool isEscaped = false;
  draft << "\"";
  while (!rule.empty()) {
    const char byte = rule[0];
    if (byte == '@' && !openQuote && rule.size() > 1 && beginsName(rule[1])) {
      rule.remove_prefix(1);
      while (!rule.empty() && continuesName(rule[0])) rule.remove_prefix(mbcs::charSize(rule, 0));
      draft << value;
      continue;
    }

    const bool isQuote = byte == '\'' || byte == '"';
    if (isQuote && !isEscaped && (!openQuote || openQuote == byte)) openQuote = openQuote ? 0 : byte;
    isEscaped = byte == '~' && !isEscaped;
    draft << (isQuote || byte == '~' ? "~" : "") << rule.substr(0, mbcs::charSize(rule, 0));
    rule.remove_prefix(mbcs::charSize(rule, 0));
  }
  draft << "\"";
}

void writeValidation(Draft& draft, const Field& field) {
  if (typedValueOf(field).empty()) return;

  if (!field.rule.empty()) writeRule(draft << " validation=", field.rule, typedValueOf(field));
  if (!field.ruleMessage.empty()) writeRule(draft << " validationmsg=", field.ruleMessage, " gettext() ");
}

// ---- The statement

void writeDescribedColumn(Draft& draft, Field& field, bool updates) {
  writeType(draft, field.type);
  writeValidation(draft, field);
  if (updates && field.isWritable) draft << " update=yes";
  if (field.isKey) draft << " key=yes";
  if (field.isIdentity) draft << " identity=yes";
  draft << " updatewhereclause = " << YesNo{field.isComparable};
  if (!field.initial.empty()) draft << " initial=" << Quoted{field.initial} << " ";
  if (field.editStyle) writeCodeTable(draft, *field.editStyle);

  field.name = draft.claimName(generatedName(field.origin, NameOf::column), NameOf::column);
  draft << " name=" << field.name << "  dbname=" << Quoted{field.dbName} << ")";
}

void writeGivenColumn(Draft& draft, const Field& field) {
  writeType(draft, field.type);
  draft << " name=" << field.name << " dbname=" << Quoted{field.name} << ")";
}

void writeSource(Draft& draft, const Fields& fields, const Request& request) {
  if (request.statement || fields.areDescribed) {
    draft << (fields.isProcedure ? "\r\n\tprocedure=" : "\r\n\tretrieve=") << Quoted{request.statement.value_or("")};
  } else if (draft.style.presentation == Presentation::nested) {
    draft << "\r\n\tunbound=\"yes\"";
  }
}

void writeArguments(Draft& draft, const std::vector<VnRetrieveArgument>& arguments) {
  constexpr WordChoice<VnType> types[] = {
      {"number", VNT_NUMBER}, {"string", VNT_CHAR}, {"datetime", VNT_DATETIME}, {"date", VNT_DATE}, {"time", VNT_TIME}};
  draft << "\r\narguments=(";
  for (const VnRetrieveArgument& argument : arguments) {
    draft << "(" << Quoted{argument.name} << ", " << wordFor(types, argument.type) << (argument.isList ? "list" : "");
    draft << (&argument == &arguments.back() ? "))" : "), ");
  }
}

void writeGroupSort(Draft& draft, const Fields& fields) {
  draft << " sort=\"";
  for (const int position : draft.style.groupColumns) {
    if (!fields.nameAt(position).empty()) draft << fields.nameAt(position) << " a ";
  }
  draft << "\"";
}

void writeCrosstab(Draft& draft, const CrosstabSettings& crosstab) {
  draft << "\r\ncrosstab(crosstabonly = yes band = foreground columns = " << Quoted{crosstab.columns}
        << " rows = " << Quoted{crosstab.rows};
  draft << " values = " << Quoted{crosstab.values} << " sourcenames = " << Quoted{crosstab.sourceNames} << ")";
}

}  // namespace

void writeTable(Draft& draft, Fields& fields, const Request& request) {
  const bool updates = !fields.updateTable.empty();
  draft << "\r\ntable(";
  for (Field& field : fields.all) {
    if (fields.areDescribed) {
      writeDescribedColumn(draft, field, updates);
    } else if (!field.isComputedField()) {
      writeGivenColumn(draft, field);
    }
  }

  writeSource(draft, fields, request);
  if (updates) draft << "\r\n\tupdate=" << Quoted{fields.updateTable} << " updatewhere=1 updatekeyinplace=yes";
  if (!request.arguments.empty()) writeArguments(draft, request.arguments);
  if (fields.areDescribed && draft.style.presentation == Presentation::group) writeGroupSort(draft, fields);
  draft << ")";
  if (!fields.areDescribed && draft.style.crosstab.crosstabOnly) writeCrosstab(draft, draft.style.crosstab);
}

}  // namespace vn::generator
