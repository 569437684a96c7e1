#include "mssdriver/types.h"

#include "mbcs/mbcs.h"
#include "platform/sqlserver/dblib.h"

namespace mss {
namespace {

enum Code { character = 1, varchar, integer, smallInt, tinyInt, binary = 8, varbinary, decimal = 18, numeric, identityNumeric };

constexpr const char* names[] = {"",
                                 "char",
                                 "varchar",
                                 "int",
                                 "smallint",
                                 "tinyint",
                                 "float",
                                 "text",
                                 "binary",
                                 "varbinary",
                                 "image",
                                 "bit",
                                 "money",
                                 "datetime",
                                 "timestamp",
                                 "real",
                                 "smallmoney",
                                 "smalldatetime",
                                 "decimal",
                                 "numeric",
                                 "identity numeric",
                                 "identity decimal",
                                 "identity int",
                                 "identity smallint",
                                 "identity tinyint"};

struct DeclaredType {
  int code, valueType, maximumLength, defaultLength, token;
};
constexpr DeclaredType types[] = {
    {character, 1, 8000, 10, 47},
    {varchar, 2, 8000, 10, 39},
    {integer, 5, 0, 0, 56},
    {integer, 5, 0, 0, 38},
    {smallInt, 6, 0, 0, 52},
    {tinyInt, 11, 0, 0, 48},
    {6, 3, 0, 0, 62},
    {6, 3, 0, 0, 109},
    {15, 21, 0, 0, 59},
    {7, 14, 0, 0, 35},
    {binary, 15, 255, 10, 45},
    {varbinary, 15, 255, 10, 37},
    {10, 15, 0, 0, 34},
    {11, 16, 0, 0, 50},
    {decimal, 4, 38, 10, 106},
    {decimal, 4, 38, 10, 55},
    {numeric, 4, 38, 10, 108},
    {numeric, 4, 38, 10, 63},
    {12, 17, 0, 0, 60},
    {12, 17, 0, 0, 110},
    {16, 17, 0, 0, 122},
    {13, 9, 0, 0, 61},
    {13, 9, 0, 0, 111},
    {17, 9, 0, 0, 58},
    {14, 18, 0, 0, 37},
    {21, 4, 38, 10, 106},
    {identityNumeric, 4, 38, 10, 108},
    {22, 5, 0, 0, 56},
    {23, 6, 0, 0, 52},
    {24, 11, 0, 0, 48},
};

// 0 when there is no such type.
int answer(int DeclaredType::*wanted, int DeclaredType::*key, DbArgument value) {
  const auto* found = std::find_if(std::begin(types), std::end(types), [&](const DeclaredType& type) { return type.*key == value; });
  return found == std::end(types) ? 0 : found->*wanted;
}

}  // namespace

bool isPlainName(std::string_view name) {
  const auto belongs = [&](std::size_t at) {
    const mbcs::Character c = mbcs::charAt(name, at);
    const bool isLetter = (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' || c >= 129;
    return isLetter || (at > 0 && (mbcs::isDigit(c) || c == '#' || c == '$'));
  };
  for (std::size_t at = 0; at < name.size(); at += mbcs::charSize(name, at)) {
    if (!belongs(at)) return false;
  }
  return !name.empty() && !platform::sqlserver::isReservedWord(name);
}

std::string typeDeclaration(int code, int length, int scale) {
  constexpr int plainCodes[] = {numeric, decimal, integer, smallInt, tinyInt};  // of the identity types
  if (code >= identityNumeric && code < identityNumeric + 5) code = plainCodes[code - identityNumeric];
  if (code < 1 || code > numeric) return {};
  std::string text = names[code];
  const bool isExact = code == decimal || code == numeric;
  if (isExact || code == character || code == varchar || code == binary || code == varbinary) text += "(" + std::to_string(length);
  if (isExact) text += "," + std::to_string(scale);
  return text.find('(') == text.npos ? text : text + ")";
}

void typeOfToken(DbTransaction& block) { block.result = answer(&DeclaredType::code, &DeclaredType::token, block.arg1); }
void maximumLength(DbTransaction& block) { block.result = answer(&DeclaredType::maximumLength, &DeclaredType::code, block.arg1); }
void defaultLength(DbTransaction& block) { block.result = answer(&DeclaredType::defaultLength, &DeclaredType::code, block.arg1); }
void valueTypeOf(DbTransaction& block) { block.result = answer(&DeclaredType::valueType, &DeclaredType::code, block.arg1); }

void writeType(DbTransaction& block) {
  block.resultText = typeDeclaration(int(block.arg1), std::int16_t(block.arg2), int(block.arg2 >> 16 & 0xFFFF));
  if (!block.resultText.empty()) block.result = reinterpret_cast<DbArgument>(block.resultText.c_str());
}

void checkName(DbTransaction& block) {
  const auto* name = reinterpret_cast<const char*>(block.arg2);
  block.returnCode = name && isPlainName(name) ? 0 : 1;
}

void listTypes(DbTransaction& block) {
  static const std::vector<DbTypeListEntry> list = [] {
    std::vector<DbTypeListEntry> all;
    for (const DeclaredType& type : types)
      all.push_back({names[type.code], type.code, type.valueType, type.defaultLength != 0, type.valueType == 4});
    return all;
  }();
  block.result = reinterpret_cast<DbArgument>(&list);
}

}  // namespace mss
