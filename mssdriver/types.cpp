#include "mssdriver/types.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "mssdriver/messages.h"
#include "mssdriver/query.h"
#include "platform/sqlserver/dblib.h"

namespace mss {
namespace {

using enum platform::sqlserver::TypeToken;

constexpr int maxCharLength = 8000;
constexpr int maxBinaryLength = 255;
constexpr int maxPrecision = 38;

// The length or precision that is proposed for a new column of any type that has one.
constexpr int proposedLength = 10;

struct DataType {
  DbServerType type = DbServerType::none;
  std::string_view name;
  DbValueType valueType = DbValueType::none;

  // A TypeToken of the server.
  int token = 0;

  // The greatest length or precision, or 0 if a declaration has none.
  int maximumLength = 0;

  bool hasLength() const { return maximumLength != 0; }
  bool isDecimal() const { return valueType == DbValueType::decimal; }
};

// A type with two tokens has two rows. The order matters: a lookup takes the first match, and the host receives the rows in this order.
constexpr DataType dataTypes[] = {
    {DbServerType::character, "char", DbValueType::character, charToken, maxCharLength},
    {DbServerType::varchar, "varchar", DbValueType::varchar, varCharToken, maxCharLength},
    {DbServerType::integer, "int", DbValueType::int32, intToken},
    {DbServerType::integer, "int", DbValueType::int32, nullableIntToken},
    {DbServerType::smallInt, "smallint", DbValueType::int16, smallIntToken},
    {DbServerType::tinyInt, "tinyint", DbValueType::uint8, tinyIntToken},
    {DbServerType::floatingPoint, "float", DbValueType::float64, floatToken},
    {DbServerType::floatingPoint, "float", DbValueType::float64, nullableFloatToken},
    {DbServerType::real, "real", DbValueType::float32, realToken},
    {DbServerType::text, "text", DbValueType::longText, textToken},
    {DbServerType::binary, "binary", DbValueType::binary, binaryToken, maxBinaryLength},
    {DbServerType::varbinary, "varbinary", DbValueType::binary, varBinaryToken, maxBinaryLength},
    {DbServerType::image, "image", DbValueType::binary, imageToken},
    {DbServerType::bit, "bit", DbValueType::bit, bitToken},
    {DbServerType::decimal, "decimal", DbValueType::decimal, decimalToken, maxPrecision},
    {DbServerType::decimal, "decimal", DbValueType::decimal, notNullDecimalToken, maxPrecision},
    {DbServerType::numeric, "numeric", DbValueType::decimal, numericToken, maxPrecision},
    {DbServerType::numeric, "numeric", DbValueType::decimal, notNullNumericToken, maxPrecision},
    {DbServerType::money, "money", DbValueType::money, moneyToken},
    {DbServerType::money, "money", DbValueType::money, nullableMoneyToken},
    {DbServerType::smallMoney, "smallmoney", DbValueType::money, smallMoneyToken},
    {DbServerType::dateTime, "datetime", DbValueType::dateTime, dateTimeToken},
    {DbServerType::dateTime, "datetime", DbValueType::dateTime, nullableDateTimeToken},
    {DbServerType::smallDateTime, "smalldatetime", DbValueType::dateTime, smallDateTimeToken},
    {DbServerType::timestamp, "timestamp", DbValueType::timestamp, varBinaryToken},
    {DbServerType::identityDecimal, "identity decimal", DbValueType::decimal, decimalToken, maxPrecision},
    {DbServerType::identityNumeric, "identity numeric", DbValueType::decimal, numericToken, maxPrecision},
    {DbServerType::identityInteger, "identity int", DbValueType::int32, intToken},
    {DbServerType::identitySmallInt, "identity smallint", DbValueType::int16, smallIntToken},
    {DbServerType::identityTinyInt, "identity tinyint", DbValueType::uint8, tinyIntToken},
};

// Being an identity is a property of the column; it is not part of the type's name in a declaration.
constexpr std::string_view identityPrefix = "identity ";

struct DefaultKeyword {
  std::string_view keyword;
  std::string_view storedText;
};

// The host offers these to the user, in this order. The last one stands for no default.
constexpr DefaultKeyword defaultKeywords[] = {
    {"USER", "(user_name(null))"},
    {"SYSTEM_USER", "(suser_name(null))"},
    {"SUSER_ID()", "(suser_id(null))"},
    {"USER_ID()", "(user_id(null))"},
    {"HOST_ID()", "(host_id())"},
    {"HOST_NAME()", "(host_name())"},
    {"DB_ID()", "(db_id(null))"},
    {"DB_NAME()", "(db_name(null))"},
    {"CURRENT_TIMESTAMP", "(getdate())"},
    {"NULL", "(null)"},
    {"", ""},
};

// Returns the first row whose `member` equals `key`, or a row of zeros.
template <typename Key>
DataType findDataType(Key DataType::*member, Key key) {
  const auto found = std::ranges::find(dataTypes, key, member);
  return found == std::end(dataTypes) ? DataType{} : *found;
}

// The words that newer servers have reserved since. The embedded server takes them as names, but accepts them in brackets too.
// clang-format off
constexpr std::string_view newerReservedWords[] = {
    "authorization", "browse", "cascade", "coalesce", "collate", "column", "contains", "containstable", "convert", "current_date",
    "current_time", "current_user", "distributed", "double", "errlvl", "escape", "except", "exit", "external", "file", "fillfactor",
    "freetext", "freetexttable", "function", "identity_insert", "intersect", "lineno", "merge", "national", "nocheck", "nullif", "of",
    "off", "offsets", "opendatasource", "openquery", "openrowset", "openxml", "option", "over", "percent", "pivot", "plan", "precision",
    "public", "read", "replication", "restrict", "revert", "rowcount", "rowguidcol", "rule", "schema", "securityaudit", "session_user",
    "some", "statistics", "system_user", "tablesample", "textsize", "top", "try_convert", "tsequal", "unpivot", "varying",
};
// clang-format on

bool canStartIdentifier(mbcs::Character character) {
  constexpr unsigned firstNationalLetter = 129;
  const bool isAsciiLetter = (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z');
  return isAsciiLetter || character == '_' || character >= firstNationalLetter;
}

bool canContinueIdentifier(mbcs::Character character) {
  return canStartIdentifier(character) || mbcs::isDigit(character) || character == '#' || character == '$';
}

}  // namespace

bool isPlainName(std::string_view name) {
  // A lone lead byte could combine with whatever follows the name in the statement.
  if (name.empty() || mbcs::endsWithLoneLeadByte(name) || !canStartIdentifier(mbcs::charAt(name, 0))) return false;

  for (std::size_t offset = 0; offset < name.size(); offset += mbcs::charSize(name, offset)) {
    if (!canContinueIdentifier(mbcs::charAt(name, offset))) return false;
  }
  return !platform::sqlserver::isReservedWord(name) &&
         std::ranges::none_of(newerReservedWords, [&](std::string_view word) { return vm::equalsIgnoringAsciiCase(word, name); });
}

std::string declarationOf(DbServerType type, int length, int scale) {
  const DataType dataType = findDataType(&DataType::type, type);
  std::string text(dataType.name.substr(dataType.name.starts_with(identityPrefix) ? identityPrefix.size() : 0));
  if (!dataType.hasLength()) return text;

  text += "(" + std::to_string(length);
  if (dataType.isDecimal()) text += "," + std::to_string(scale);
  return text + ")";
}

DbServerType serverTypeOfToken(int token) { return findDataType(&DataType::token, token).type; }
DbServerType serverTypeFor(DbValueType valueType) { return findDataType(&DataType::valueType, valueType).type; }
DbValueType valueTypeOf(DbServerType type) { return findDataType(&DataType::type, type).valueType; }
bool takesLength(DbServerType type) { return findDataType(&DataType::type, type).hasLength(); }

std::optional<DbServerType> identityVariantOf(DbServerType type) {
  const std::string name = std::string(identityPrefix) + std::string(findDataType(&DataType::type, type).name);
  const DbServerType variant = findDataType(&DataType::name, std::string_view(name)).type;
  return variant == DbServerType::none ? std::nullopt : std::optional(variant);
}

std::string defaultKeywordOf(std::string_view storedText) {
  const auto found = std::ranges::find(defaultKeywords, storedText, &DefaultKeyword::storedText);
  return std::string(found == std::end(defaultKeywords) ? storedText : found->keyword);
}

void typeOfToken(DbTransaction& block) { block.result = DbArgument(serverTypeOfToken(argumentOf(block, dbrequest::typeOfToken))); }
void valueTypeOfType(DbTransaction& block) { block.result = DbArgument(valueTypeOf(argumentOf(block, dbrequest::valueTypeOfType))); }

void maximumLength(DbTransaction& block) {
  block.result = findDataType(&DataType::type, argumentOf(block, dbrequest::maximumLength)).maximumLength;
}

void defaultLength(DbTransaction& block) { block.result = takesLength(argumentOf(block, dbrequest::defaultLength)) ? proposedLength : 0; }

void typeDeclaration(DbTransaction& block) {
  const auto [type, lengthAndScale] = argumentsOf(block, dbrequest::typeDeclaration);
  const int length = std::int16_t(lengthAndScale);
  const int scale = std::uint16_t(lengthAndScale >> 16);

  returnText(block, declarationOf(type, length, scale));
  if (block.resultText.empty()) block.result = 0;
}

void listTypes(DbTransaction& block) {
  static const std::vector<DbTypeListEntry> list = [] {
    std::vector<DbTypeListEntry> entries;
    for (const DataType& row : dataTypes)
      entries.push_back({std::string(row.name), row.type, row.valueType, row.hasLength(), row.isDecimal()});
    return entries;
  }();
  block.result = toDbArgument(&list);
}

void listDefaultKeywords(DbTransaction& block) {
  std::vector<std::string> keywords;
  for (const DefaultKeyword& row : defaultKeywords) keywords.emplace_back(row.keyword);
  returnList(block, std::move(keywords));
}

void checkName(DbTransaction& block) {
  const char* const name = argumentOf(block, dbrequest::checkName);
  block.returnCode = name && isPlainName(name) ? dbSuccess : dbNameNeedsQuotes;
}

}  // namespace mss
