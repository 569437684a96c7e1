#include "mssdriver/procedures/callrewrite.h"

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <span>
#include <vector>

#include "hostapi/database/sqltext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "mssdriver/dialect.h"
#include "mssdriver/query.h"
#include "mssdriver/types.h"

namespace mss {
namespace {

using Tokens = std::span<const std::string_view>;

constexpr std::string_view whiteSpace = " \t\r\n";
constexpr std::string_view fallbackType = "int";

// ---- Parsing ----

bool isSeparator(char c) { return c == '=' || c == ','; }
bool isVariable(std::string_view token) { return token.starts_with('@'); }
bool startsComment(std::string_view text) { return text.starts_with("--") || text.starts_with("/*"); }

// Returns the length of the token with which `text` begins, or nullopt if it has an unclosed quote.
std::optional<std::size_t> callTokenLength(std::string_view text) {
  if (isSeparator(text[0])) return 1;

  std::size_t end = 0;
  while (end < text.size() && !isSeparator(text[end]) && whiteSpace.find(text[end]) == text.npos && !startsComment(text.substr(end))) {
    if (text[end] == '\'' || text[end] == '"' || text[end] == '[') end = vm::findClosingQuote(text, end);
    if (end == text.npos) return std::nullopt;
    end += mbcs::charSize(text, end);
  }
  return end;
}

// Comments are dropped. Returns nullopt for an unclosed quote.
std::optional<std::vector<std::string_view>> splitCall(std::string_view text) {
  std::vector<std::string_view> tokens;
  while (!text.empty()) {
    if (whiteSpace.find(text[0]) != text.npos) {
      text.remove_prefix(1);
    } else if (startsComment(text)) {
      text.remove_prefix(vm::skipQuoted(text, 0));
    } else if (const auto length = callTokenLength(text)) {
      tokens.push_back(text.substr(0, *length));
      text.remove_prefix(tokens.back().size());
    } else {
      return std::nullopt;
    }
  }
  return tokens;
}

struct TextArgument {
  std::string_view parameter{};
  std::string_view value{};
  bool isOutput = false;
};

struct TextCall {
  std::string_view verb{};
  std::string_view statusVariable{};
  std::string_view procedure{};
  std::vector<TextArgument> arguments{};
};

// Removes `@name =` from the start of `tokens` and returns the name, or returns an empty text if they begin with something else.
std::string_view takeAssignedName(Tokens& tokens) {
  if (tokens.size() < 2 || !isVariable(tokens[0]) || tokens[1] != "=") return {};
  const std::string_view name = tokens[0];
  tokens = tokens.subspan(2);
  return name;
}

// Removes and returns the first token, unless there is none or it is a separator.
std::optional<std::string_view> takeOperand(Tokens& tokens) {
  if (tokens.empty() || isSeparator(tokens[0][0])) return std::nullopt;
  const std::string_view operand = tokens[0];
  tokens = tokens.subspan(1);
  return operand;
}

bool takeWord(Tokens& tokens, std::string_view word) {
  if (tokens.empty() || !vm::equalsIgnoringAsciiCase(tokens[0], word)) return false;
  tokens = tokens.subspan(1);
  return true;
}

std::optional<TextArgument> takeArgument(Tokens& tokens) {
  const std::string_view parameter = takeAssignedName(tokens);
  const auto value = takeOperand(tokens);
  if (!value) return std::nullopt;

  // An input that is a variable can only come from a batch that declares its own variables.
  const bool isOutput = takeWord(tokens, "output") || takeWord(tokens, "out");
  if (!isOutput && isVariable(*value) && !value->starts_with("@@")) return std::nullopt;
  return TextArgument{parameter, *value, isOutput};
}

std::optional<TextCall> parseCall(Tokens tokens) {
  TextCall call{.verb = tokens[0]};
  tokens = tokens.subspan(1);
  call.statusVariable = takeAssignedName(tokens);

  const auto procedure = takeOperand(tokens);
  if (!procedure) return std::nullopt;
  call.procedure = *procedure;

  while (!tokens.empty()) {
    if (!call.arguments.empty() && !takeWord(tokens, ",")) return std::nullopt;
    const auto argument = takeArgument(tokens);
    if (!argument) return std::nullopt;
    call.arguments.push_back(*argument);
  }
  return call;
}

// ---- Writing ----

// A statement that consists of a keyword and a list. It is left out if the list is empty.
struct ListStatement {
  std::string_view keyword;
  std::string items{};

  void add(const std::string& item) { items += (items.empty() ? "" : ",") + item; }
  std::string text() const { return items.empty() ? "" : std::string(keyword) + " " + items + " "; }
};

class CallBatch {
 public:
  CallBatch(const TextCall& call, const ParameterTypeLookup& lookUpType) : call_(call), lookUpType_(lookUpType) {
    callText_ = std::string(call.verb) + " ";
    if (!call.statusVariable.empty()) {
      addVariable(std::string(call.statusVariable), fallbackType);
      callText_ += std::string(call.statusVariable) + " = ";
    }
    callText_ += std::string(call.procedure) + " ";

    int position = 0;
    for (const TextArgument& argument : call.arguments) addArgument(argument, ++position);
  }

  std::string text() const { return declarations_.text() + assignments_.text() + callText_ + results_.text(); }

 private:
  void addVariable(const std::string& name, std::string_view type) {
    declarations_.add(name + " " + std::string(type));
    results_.add(name);
  }

  void addArgument(const TextArgument& argument, int position) {
    if (position > 1) callText_ += ", ";
    if (!argument.parameter.empty()) callText_ += std::string(argument.parameter) + " = ";
    callText_ += argument.isOutput ? addOutput(argument, position) + " output " : std::string(argument.value) + " ";
  }

  // Returns the name of the variable that takes the argument's place.
  std::string addOutput(const TextArgument& argument, int position) {
    std::string variable(argument.value);
    if (!isVariable(variable)) {
      char generated[16];
      std::snprintf(generated, sizeof generated, "@P%03d", call_.statusVariable.empty() ? position : position + 1);
      variable = generated;
      assignments_.add(variable + " =" + std::string(argument.value));
    }

    const std::string type = lookUpType_(call_.procedure, argument.parameter, position);
    addVariable(variable, type.empty() ? fallbackType : type);
    return variable;
  }

  const TextCall& call_;
  const ParameterTypeLookup& lookUpType_;
  ListStatement declarations_{"DECLARE"};
  ListStatement assignments_{"SELECT"};
  std::string callText_;
  ListStatement results_{"SELECT"};
};

// ---- Types of parameters ----

// Splits a text like `sales..[my report];1` into its parts, as they are written and without the procedure's number.
std::vector<std::string> namePartsOf(std::string_view procedure) {
  std::vector<std::string> parts(1);
  for (std::size_t offset = 0; offset < procedure.size() && procedure[offset] != ';';) {
    const std::size_t end = std::max(vm::skipQuoted(procedure, offset), offset + mbcs::charSize(procedure, offset));
    if (procedure[offset] == '.') {
      parts.emplace_back();
    } else {
      parts.back() += procedure.substr(offset, end - offset);
    }
    offset = end;
  }
  return parts;
}

std::string declaredParameterType(DbTransaction& block, std::string_view procedure, std::string_view parameter, int position) {
  constexpr std::size_t partsWithDatabase = 3;
  const std::vector<std::string> parts = namePartsOf(procedure);
  const std::string database = parts.size() == partsWithDatabase ? identifier(vm::unquote(parts[0])) + ".." : "";
  std::string name = parts[0];
  for (std::size_t i = 1; i < parts.size(); i++) name += "." + parts[i];

  enum Field { nameField = 1, positionField, tokenField, lengthField, precisionField, scaleField };
  const std::string objectId = "object_id(" + literalOf(name) + ")";
  const std::string newerType(dialectOf(block).parameterType);
  const std::string sql = newerType.empty()
                              ? "select name, colid, type, length, prec, scale from " + database + "syscolumns where id = " + objectId
                              : "select c.name, c.colid, " + newerType + " from " + database + "syscolumns c, " + database +
                                    "systypes t where c.id = " + objectId + " and t.xusertype = c.xtype";
  const std::vector<Record> rows = query(block, sql, OnFailure::ignore).value_or(std::vector<Record>());

  auto row = std::ranges::find_if(rows, [&](const Record& r) { return vm::equalsIgnoringAsciiCase(r.text(nameField), parameter); });
  if (row == rows.end()) row = std::ranges::find_if(rows, [&](const Record& r) { return r.number(positionField) == position; });
  if (row == rows.end()) return "";
  if (!newerType.empty()) return row->text(tokenField);

  const long length = row->number(row->isNull(precisionField) ? lengthField : precisionField);
  return declarationOf(serverTypeOfToken(int(row->number(tokenField))), int(length), int(row->number(scaleField)));
}

}  // namespace

bool isProcedureCall(std::string_view sql) {
  const std::size_t start = sql.find_first_not_of(whiteSpace);
  return start != sql.npos && (vm::isKeywordAt(sql, start, "exec") || vm::isKeywordAt(sql, start, "execute"));
}

std::optional<std::string> rewriteCall(std::string_view sql, const ParameterTypeLookup& lookUpType) {
  if (!isProcedureCall(sql)) return std::nullopt;

  const auto tokens = splitCall(sql);
  const auto call = tokens ? parseCall(*tokens) : std::nullopt;
  if (!call || (call->statusVariable.empty() && std::ranges::none_of(call->arguments, &TextArgument::isOutput))) return std::nullopt;
  return CallBatch(*call, lookUpType).text();
}

std::optional<std::string> rewriteCall(DbTransaction& block, std::string_view sql) {
  return rewriteCall(sql, [&](std::string_view procedure, std::string_view parameter, int position) {
    return declaredParameterType(block, procedure, parameter, position);
  });
}

}  // namespace mss
