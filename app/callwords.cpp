#include "app/callwords.h"

#include <strings.h>

#include <algorithm>
#include <cstddef>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <span>
#include <sstream>

#include "app/arguments.h"
#include "app/encoding.h"
#include "app/failure.h"

namespace app {

namespace {

// The word must be valid for the kind; see WordKind::accepts.
using WordReader = ScriptValue (*)(const std::string& word);

struct WordKind {
  VmParameterKind kind;
  const char* description;

  // The type of a variable that is passed by reference.
  VmType type;

  bool (*accepts)(const std::string& word);
  WordReader read;
};

bool isAnyWord(const std::string&) { return true; }
bool isNoWord(const std::string&) { return false; }
bool isNumberWord(const std::string& word) { return ScriptValue::parseNumber(word).has_value(); }
bool isWholeNumberWord(const std::string& word) { return isNumberWord(word) && word.find_first_not_of("+-0123456789") == word.npos; }
bool isBooleanWord(const std::string& word) { return word == "true" || word == "false"; }
bool isFileWord(const std::string& word) { return word.size() > 1 && word.starts_with('@'); }
bool isMomentWord(const std::string& word) { return parseMoment(word).has_value(); }

ScriptValue readNumber(const std::string& word) { return *ScriptValue::parseNumber(word); }
ScriptValue readBoolean(const std::string& word) { return ScriptValue::number(VMT_BOOLEAN, word == "true"); }
ScriptValue readText(const std::string& word) { return ScriptValue::bytes(VMT_TEXT, toCodePage(word)); }
ScriptValue readMoment(const std::string& word) { return *parseMoment(word); }

ScriptValue readAny(const std::string& word) {
  if (isBooleanWord(word)) return readBoolean(word);
  return isNumberWord(word) ? readNumber(word) : readText(word);
}

ScriptValue readBlob(const std::string& word) {
  const std::string file = blobFileOf(word);
  std::error_code ignored;
  std::ifstream stream(file, std::ios::binary);
  if (!stream || std::filesystem::is_directory(file, ignored))
    throw Failure{"'" + file + "' cannot be read", "Check the name of the file."};
  return ScriptValue::bytes(VMT_BLOB, std::string(std::istreambuf_iterator<char>(stream), {}));
}

constexpr WordKind wordKinds[] = {
    {VMP_LONG, "a whole number", VMT_INT32, isWholeNumberWord, readNumber},
    {VMP_DOUBLE, "a number", VMT_NUMBER, isNumberWord, readNumber},
    {VMP_BOOLEAN, "true or false", VMT_BOOLEAN, isBooleanWord, readBoolean},
    {VMP_TEXT, "a text", VMT_TEXT, isAnyWord, readText},
    {VMP_BLOB, "@FILE", VMT_BLOB, isFileWord, readBlob},
    {VMP_DATETIME, "a date or time", VMT_DATETIME, isMomentWord, readMoment},
    {VMP_ENUMERATION, "a whole number", VMT_ENUMERATION, isWholeNumberWord, readNumber},
    {VMP_WINDOW, "a window's number", VMT_UINT32, isWholeNumberWord, readNumber},
    {VMP_OBJECT, "null", VMT_INT32, isNoWord, nullptr},
    {VMP_TRANSACTION, "a transaction", VMT_INT32, isNoWord, nullptr},
    {VMP_ANY, "any value", VMT_INT32, isAnyWord, readAny},
    {VMP_REMAINING, "any values", VMT_INT32, isAnyWord, readAny},
};

const WordKind& kindOf(const VmParameter& parameter) {
  return *std::ranges::find(wordKinds, VmParameterKind(parameter.kind), &WordKind::kind);
}

bool isByReference(const VmParameter& parameter) { return parameter.flags & VMP_BYREFERENCE; }

// A blob that is passed by reference needs the name of the file that receives it.
bool takesWord(const VmParameter& parameter) {
  return parameter.kind != VMP_TRANSACTION && (!isByReference(parameter) || parameter.kind == VMP_BLOB);
}

std::span<const VmParameter> parametersOf(const VmMethod& method) { return {method.parameters, std::size_t(method.parameterCount)}; }

// For example "VN_GetRowId takes: row (a whole number), [buffer (a whole number)]."
std::string usageOf(const VmMethod& method) {
  std::istringstream names(method.parameterNames);
  std::string list;
  for (const VmParameter& parameter : parametersOf(method)) {
    std::string name;
    names >> name;
    if (!takesWord(parameter)) continue;

    const std::string entry = name + " (" + kindOf(parameter).description + ")";
    list += (list.empty() ? "" : ", ") + (parameter.flags & VMP_OPTIONAL ? "[" + entry + "]" : entry);
  }
  return method.name + (list.empty() ? " takes no words." : " takes: " + list + ".");
}

void checkKind(const VmMethod& method, const VmParameter& parameter, const std::string& word) {
  const WordKind& kind = kindOf(parameter);
  const bool isNull = word == nullWord && !isByReference(parameter);
  if (!isNull && !kind.accepts(word)) throw Failure{"'" + word + "' is not " + kind.description, usageOf(method)};
}

}  // namespace

const VmMethod& findMethod(const std::string& name) {
  const std::string prefixed = "VN_" + name;
  for (int index = 0; const VmMethod* const method = vnGetMethod(index); index++) {
    if (strcasecmp(method->name, name.c_str()) == 0 || strcasecmp(method->name, prefixed.c_str()) == 0) return *method;
  }
  throw Failure{"there is no method '" + name + "'", "kqvne80.h lists the methods and their parameters."};
}

std::vector<CallParameter> matchWords(const VmMethod& method, Words words) {
  std::vector<CallParameter> matched;
  for (const VmParameter& parameter : parametersOf(method)) {
    std::size_t count = takesWord(parameter) ? 1 : 0;
    if (parameter.kind == VMP_REMAINING) count = words.size();
    if (count > words.size() && (parameter.flags & VMP_OPTIONAL)) break;
    if (count > words.size()) throw Failure{"there are too few words", usageOf(method)};

    for (const std::string& word : words.first(count)) checkKind(method, parameter, word);
    matched.push_back({parameter, words.first(count)});
    words = words.subspan(count);
  }
  if (!words.empty()) throw Failure{"there are too many words", usageOf(method)};
  return matched;
}

ScriptValue argumentFor(const CallParameter& matched) {
  const WordKind& kind = kindOf(matched.parameter);
  if (isByReference(matched.parameter) || matched.words[0] == nullWord) return ScriptValue::null(kind.type);
  return kind.read(matched.words[0]);
}

}  // namespace app
