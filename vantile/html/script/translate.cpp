#include "vantile/html/script/translate.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <utility>

#include "vantile/expr/expression.h"
#include "vantile/html/context/writecontext.h"
#include "vantile/html/escape.h"
#include "vantile/html/script/forms.h"

namespace vn::html {

namespace {

constexpr std::string_view nullValue = "null";
constexpr std::string_view falseValue = "false";
constexpr std::string_view lineEnd = "\r\n";

// A client expression. The statements that it needs have been written already.
struct ClientValue {
  std::string script;

  // A client condition that is true if the value is null. It is empty if the value is never null.
  std::string nullTest{};

  // The script is the name of a variable, which holds null if the value is null.
  bool isVariable = false;

  bool canBeNull() const { return !nullTest.empty(); }
};

std::string numberLiteral(double value) {
  const std::string text = plainValueText(value, VnValueType::number);
  return std::signbit(value) ? "(" + text + ")" : text;
}

std::string joinArguments(std::initializer_list<int> numbers) {
  std::string text;
  for (const int number : numbers) text += (text.empty() ? "" : ", ") + std::to_string(number);
  return text;
}

std::string dateTimeLiteral(const VnDateTime& value) {
  const std::string date = joinArguments({value.year, value.month, value.day});
  const std::string time = joinArguments({value.hour, value.minute, value.second, int(value.microseconds)});
  if (!hasTime(value)) return "(new VN_DateClass(" + date + "))";
  if (!hasDate(value)) return "(new VN_TimeClass(" + time + "))";
  return "(new VN_DatetimeClass(" + date + ", " + time + "))";
}

// Returns "+2", "-1" or an empty text.
std::string offsetText(int offset) { return (offset > 0 ? "+" : "") + (offset ? std::to_string(offset) : ""); }

bool isDateOrTime(ResultType type) { return type == ResultType::date || type == ResultType::time; }

void replaceAll(std::string& text, std::string_view searched, std::string_view replacement) {
  for (std::size_t at = 0; (at = text.find(searched, at)) != std::string::npos; at += replacement.size()) {
    text.replace(at, searched.size(), replacement);
  }
}

class Translator {
 public:
  Translator(bool hasModernScript, std::string comment) : hasModernScript_(hasModernScript) {
    translation_.body = indent() + std::move(comment);
    commentSize_ = translation_.body.size();
  }

  ClientValue translate(const Expression& node);

  // Returns the value as a text, as the "+" of texts needs it.
  ClientValue translateAsText(const Expression& node);

  // Writes the statements that assign the value, or null, to a variable.
  void assign(std::string_view variable, const ClientValue& value);

  // Returns nullopt if a part of the expression had no client form.
  std::optional<Translation> finish();

 private:
  ClientValue fail() {
    hasFailed_ = true;
    return {};
  }

  ClientValue translateNode(const Expression& node);
  ClientValue translateColumn(const Expression& node);
  ClientValue translateField(const Expression& node);
  ClientValue translateConcatenation(const Expression& node);
  ClientValue translateTextEquality(const Expression& node);
  ClientValue translateIf(const Expression& node);
  ClientValue translateIn(const Expression& node);
  ClientValue translateIsNull(const Expression& node);
  ClientValue translateFormatted(const Expression& node, std::string_view function);
  ClientValue translateForm(const Expression& node, const ClientForm& form);

  // Expands the pattern of a form. `translateOperand` returns the script of an operand.
  template <class TranslateOperand>
  std::string expandPattern(std::string_view pattern, const Expression& node, const TranslateOperand& translateOperand);

  // Writes the statement that defines a variable whose value may be null.
  ClientValue defineVariable(const std::string& name, const std::string& script);

  // Makes sure that a null value is represented by `replacement`, with a variable if need be.
  ClientValue settle(ClientValue value, std::string_view replacement);

  // Returns the name of a variable that holds the value or null.
  std::string variableFor(ClientValue value);

  static void addNullTest(ClientValue& value, const ClientValue& operand);

  std::string indent() const { return std::string(std::size_t(level_) * 4, ' '); }
  void writeLine(const std::string& line) { translation_.body.append(indent()).append(line).append(lineEnd); }
  void writeIndentedLine(const std::string& line) {
    level_++;
    writeLine(line);
    level_--;
  }

  std::string newName(std::string_view prefix);
  void needSections(std::string_view names);

  const bool hasModernScript_;
  bool hasFailed_ = false;
  bool readsOtherRows_ = false;
  unsigned nameCount_ = 0;
  int level_ = 1;
  Translation translation_;
  std::size_t commentSize_ = 0;
};

std::string Translator::newName(std::string_view prefix) {
  char number[16];
  const auto end = std::to_chars(number, std::end(number), nameCount_++, 16).ptr;
  std::string name(prefix);
  for (const char* digit = number; digit != end; digit++) name += *digit >= 'a' ? char(*digit - 'a' + 'A') : *digit;
  return name;
}

void Translator::needSections(std::string_view names) {
  while (!names.empty()) {
    const std::size_t size = std::min(names.find(' '), names.size());
    translation_.sections.push_back(names.substr(0, size));
    names.remove_prefix(std::min(size + 1, names.size()));
  }
}

void Translator::addNullTest(ClientValue& value, const ClientValue& operand) {
  if (!operand.canBeNull()) return;
  if (!value.nullTest.empty()) value.nullTest += " || ";
  value.nullTest += operand.nullTest;
}

void Translator::assign(std::string_view variable, const ClientValue& value) {
  const std::string assignment = std::string(variable) + " = ";
  if (!value.canBeNull()) return writeLine(assignment + value.script + ";");

  writeLine("if (" + value.nullTest + ")");
  writeIndentedLine(assignment + "null;");
  writeLine("else");
  writeIndentedLine(assignment + value.script + ";");
}

ClientValue Translator::settle(ClientValue value, std::string_view replacement) {
  if (value.isVariable || !value.canBeNull()) return value;

  const bool isNull = replacement == nullValue;
  const std::string name = newName(isNull ? "temp" : "bool_temp");
  writeLine("var " + name + ";");
  writeLine("if (" + value.nullTest + ")");
  writeIndentedLine(name + " = " + std::string(replacement) + ";");
  writeLine("else");
  writeIndentedLine(name + " = " + value.script + ";");
  return {.script = name, .nullTest = isNull ? name + " == null" : "", .isVariable = true};
}

std::string Translator::variableFor(ClientValue value) {
  value = settle(std::move(value), nullValue);
  if (value.isVariable) return value.script;

  std::string name = newName("temp");
  writeLine("var " + name + " = " + value.script + ";");
  return name;
}

ClientValue Translator::translate(const Expression& node) {
  if (hasFailed_) return {};

  ClientValue value = translateNode(node);
  return node.type() == ResultType::boolean ? settle(std::move(value), falseValue) : value;
}

ClientValue Translator::translateNode(const Expression& node) {
  switch (node.kind()) {
    case NodeKind::column:
      return translateColumn(node);
    case NodeKind::computedField:
      return translateField(node);
    case NodeKind::listItem:
      return translate(*node.operands[0]);
    default:
      break;
  }

  switch (node.code()) {
    case OpCode::literalNumber:
      return {numberLiteral(node.numberValue)};
    case OpCode::literalText:
      return {scriptLiteral(node.name)};
    case OpCode::literalDate:
    case OpCode::literalTime:
      needSections("DatetimeManagement");
      return {dateTimeLiteral(node.dateTimeValue)};
    case OpCode::concatenate:
      return translateConcatenation(node);
    case OpCode::textEqual:
      return translateTextEquality(node);
    case OpCode::ifNumber:
    case OpCode::ifText:
    case OpCode::ifDate:
    case OpCode::ifTime:
      return translateIf(node);
    case OpCode::inNumber:
    case OpCode::inText:
    case OpCode::inDate:
    case OpCode::inTime:
      return translateIn(node);
    case OpCode::isNullNumber:
    case OpCode::isNullText:
    case OpCode::isNullDateTime:
      return translateIsNull(node);
    case OpCode::stringFromNumber:
      return node.operands.size() == 1 ? translateAsText(*node.operands[0]) : translateFormatted(node, "VN_FormatNumber");
    case OpCode::stringFromText:
      return node.operands.size() == 1 ? translate(*node.operands[0]) : translateFormatted(node, "VN_FormatString");
    case OpCode::getText:
      return defineVariable(newName("temp"), "exprCtx.currentText");
    case OpCode::getRow:
      return {"(exprCtx.row" + offsetText(node.rowOffset) + " + 1)"};
    case OpCode::isRowModified:
    case OpCode::isRowNew:
    case OpCode::isSelected:
      // The client knows these only for the row being evaluated.
      if (!node.operands.empty()) return fail();
      break;
    default:
      break;
  }

  const ClientForm* const form = findClientForm(node.code());
  const bool isAvailable = form && (hasModernScript_ || !form->needsModernScript);
  return isAvailable ? translateForm(node, *form) : fail();
}

ClientValue Translator::defineVariable(const std::string& name, const std::string& script) {
  writeLine("var " + name + " = " + script + ";");
  return {.script = name, .nullTest = name + " == null", .isVariable = true};
}

ClientValue Translator::translateColumn(const Expression& node) {
  std::string row = "exprCtx.vn.rows[exprCtx.row]";
  if (node.rowOffset != 0) {
    readsOtherRows_ = true;
    needSections(pageValuesSection);
    row = "exprCtx.rowAt(" + std::to_string(node.rowOffset) + ")";
  }
  return defineVariable(newName("temp"), row + (node.readsOriginal ? "[0].original[" : "[") + std::to_string(node.index) + "]");
}

ClientValue Translator::translateField(const Expression& node) {
  translation_.fields.push_back(node.name);
  return defineVariable(newName("temp"), "exprCtx.vn.gobs." + scriptName(node.name) + ".compute(exprCtx)");
}

ClientValue Translator::translateAsText(const Expression& node) {
  if (node.type() == ResultType::number) {
    const std::string name = newName("temp");
    const std::string number = settle(translate(node), nullValue).script;
    return defineVariable(name, "VN_NumberToString(" + number + ")");
  }

  ClientValue value = translate(node);
  value.isVariable = false;
  if (isDateOrTime(node.type())) {
    // Without a valid format, the function uses the default format for the value's type.
    needSections("DatetimeManagement VN_FormatDate");
    value.script = "VN_FormatDate(null, " + value.script + ")";
  } else if (node.type() == ResultType::boolean) {
    value.script = "(" + value.script + ").toString()";
  }
  return value;
}

ClientValue Translator::translateConcatenation(const Expression& node) {
  ClientValue result{"("};
  for (const ExpressionPtr& operand : node.operands) {
    const ClientValue text = translateAsText(*operand);
    result.script += (result.script == "(" ? "" : " + ") + text.script;
    addNullTest(result, text);
  }
  result.script += ")";
  return result;
}

// The database pads texts with blanks, which must not matter when a column is compared with a literal.
ClientValue Translator::translateTextEquality(const Expression& node) {
  const auto hasKind = [&](NodeKind kind) {
    return std::ranges::any_of(node.operands, [kind](const ExpressionPtr& operand) { return operand->kind() == kind; });
  };
  if (!hasKind(NodeKind::column) || !hasKind(NodeKind::literal)) return translateForm(node, *findClientForm(node.code()));

  static constexpr ClientForm trimmedEquality{OpCode::textEqual, "(VN_RightTrim($1) == VN_RightTrim($2))", "VN_RightTrim"};
  return translateForm(node, trimmedEquality);
}

ClientValue Translator::translateIf(const Expression& node) {
  const std::string name = newName("cond_temp");
  const ClientValue condition = translate(*node.operands[0]);
  writeLine("var " + name + ";");
  writeLine("if (" + condition.script + ")");

  bool canBeNull = false;
  const auto writeBranch = [&](const Expression& branch) {
    level_++;
    writeLine("{");
    const ClientValue value = settle(translate(branch), nullValue);
    canBeNull |= value.canBeNull();
    writeLine(name + " = " + value.script + ";");
    writeLine("}");
    level_--;
  };
  writeBranch(*node.operands[1]);
  writeLine("else");
  writeBranch(*node.operands[2]);
  return {.script = name, .nullTest = canBeNull ? name + " == null" : ""};
}

ClientValue Translator::translateIn(const Expression& node) {
  const bool isNumber = node.code() == OpCode::inNumber;
  const auto comparedValue = [isNumber](const ClientValue& value) {
    return isNumber ? "VN_To15Digits(" + value.script + ")" : value.script;
  };

  ClientValue result = translate(*node.operands[0]);
  result.isVariable = false;
  const std::string tested = comparedValue(result);
  switch (node.code()) {
    case OpCode::inDate:
      needSections("DatetimeManagement VN_InByFunc VN_DatePartsCompare");
      result.script = "VN_InByFunc(" + tested + ", VN_DatePartsCompare";
      break;
    case OpCode::inTime:
      needSections("DatetimeManagement VN_InByFunc VN_TimeCompare");
      result.script = "VN_InByFunc(" + tested + ", VN_TimeCompare";
      break;
    default:
      needSections("VN_In");
      result.script = "VN_In(" + tested;
  }

  for (std::size_t i = 1; i < node.operands.size(); i++) {
    const ClientValue item = settle(translate(*node.operands[i]), nullValue);
    result.script += "," + comparedValue(item);
    addNullTest(result, item);
  }
  result.script += ")";
  return result;
}

ClientValue Translator::translateIsNull(const Expression& node) {
  const ClientValue operand = translate(*node.operands[0]);
  return {operand.canBeNull() ? "(" + operand.nullTest + ")" : std::string(falseValue)};
}

// A format may have a section for null, so the function is called for null values too.
ClientValue Translator::translateFormatted(const Expression& node, std::string_view function) {
  const ClientValue value = translate(*node.operands[0]);
  needSections(function);
  ClientValue result = translate(*node.operands[1]);
  result.isVariable = false;
  result.script = std::string(function) + "(" + result.script + ", " + settle(value, nullValue).script + ")";
  return result;
}

std::optional<Translation> Translator::finish() {
  if (hasFailed_) return std::nullopt;

  // The client object has to know this even if the branch that reads another row is not taken.
  if (readsOtherRows_) translation_.body.insert(commentSize_, indent() + "exprCtx.readsOtherRows = true;" + std::string(lineEnd));
  return std::move(translation_);
}

template <class TranslateOperand>
std::string Translator::expandPattern(std::string_view pattern, const Expression& node, const TranslateOperand& translateOperand) {
  std::string script;
  while (!pattern.empty()) {
    const char symbol = pattern.front();
    if (symbol == '$') {
      script += translateOperand(*node.operands[std::size_t(pattern[1] - '1')]);
      pattern.remove_prefix(2);
    } else if (symbol == '{') {
      const std::size_t end = pattern.find('}');
      const std::string_view choice = pattern.substr(1, end - 1);
      const std::size_t bar = std::min(choice.find('|'), choice.size());
      const bool isGiven = std::size_t(choice[choice.find('$') + 1] - '0') <= node.operands.size();
      const std::string_view chosen = isGiven ? choice.substr(0, bar) : choice.substr(std::min(bar + 1, choice.size()));
      script += expandPattern(chosen, node, translateOperand);
      pattern.remove_prefix(end + 1);
    } else {
      script += symbol;
      pattern.remove_prefix(1);
    }
  }
  return script;
}

ClientValue Translator::translateForm(const Expression& node, const ClientForm& form) {
  if (form.nullResult == NullResult::fromFunction) {
    // The function also accepts null operands, so only its result is tested.
    const std::string name = newName("temp");
    const auto settledOperand = [this](const Expression& operand) { return settle(translate(operand), nullValue).script; };
    const std::string call = expandPattern(form.pattern, node, settledOperand);
    needSections(form.sections);
    return defineVariable(name, call);
  }

  needSections(form.sections);
  ClientValue result;
  result.script = expandPattern(form.pattern, node, [&](const Expression& operand) {
    ClientValue value = translate(operand);
    if (form.nullResult == NullResult::forMissingTime && operand.type() == ResultType::date) {
      const std::string name = variableFor(std::move(value));
      value = {.script = name, .nullTest = name + " == null || " + name + " instanceof VN_DateClass"};
    }
    addNullTest(result, value);
    return value.script;
  });
  if (form.nullResult != NullResult::alsoFromFunction) return result;

  const std::string name = variableFor(std::move(result));
  return {.script = name, .nullTest = name + " == null", .isVariable = true};
}

}  // namespace

ClientType clientTypeOf(ResultType type) {
  if (type == ResultType::boolean) return ClientType::boolean;
  if (type == ResultType::number) return ClientType::number;
  return isDateOrTime(type) ? ClientType::dateTime : ClientType::text;
}

std::optional<Translation> translate(const AttrValue& value, ClientType type, bool hasModernScript) {
  // Every value can become a text.
  const bool isText = type == ClientType::text || type == ClientType::displayFormat;
  Translator translator(hasModernScript, sourceComment(value));

  if (value.expression) {
    if (!isText && clientTypeOf(value.expression->type()) != type) return std::nullopt;
    translator.assign("result", isText ? translator.translateAsText(*value.expression) : translator.translate(*value.expression));
  } else if (isText) {
    // Plain words stand for themselves, also where an expression is possible.
    translator.assign("result", {scriptLiteral(value.constantSize ? value.constant() : std::string_view(value.source))});
  } else if (type == ClientType::number && !isNull(value.number)) {
    translator.assign("result", {numberLiteral(value.number)});
  } else {
    return std::nullopt;
  }
  return translator.finish();
}

std::string sourceComment(const AttrValue& value) {
  std::string source = value.source;
  replaceAll(source, "*/", "* /");
  replaceAll(source, "</", "< /");
  replaceAll(source, "<!--", "< !--");
  return "/* " + source + " */" + std::string(lineEnd);
}

}  // namespace vn::html
